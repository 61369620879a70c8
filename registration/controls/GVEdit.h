#pragma once

#include "appkit/Controls.h"
#include "registration/controls/GVWind.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/KeyFilter.h"

#include <optional>

// EDIT: a field that the user types into, with several lines when the script makes it high enough.
class GVEdit : public Edit, public GVWind
{
public:
    static constexpr unsigned IsPassword = 0x2;
    static constexpr unsigned HasNoBorder = 0x2000;
    static constexpr unsigned StartsGroup = 0x4000;

    // Reads what follows the keyword. The flags are those of g_scriptDefaults. The first edit field of a page
    // starts a group of controls.
    GVEdit(GVStrStream& stream, GVWind& parent, bool startsGroup);

    // With a rectangle as the page script has it.
    GVEdit(FourCharCode tag, const RECT& rectangle, int id, unsigned flags, GVWind& parent);

    void SetConstraint(const std::shared_ptr<Constraint>& constraint) override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    virtual void OnGainFocus();

    // A character from the keyboard or the clipboard. False when the field does not take it.
    virtual bool OnCharacter(wchar_t c, LPARAM details);

private:
    void Paste();
};

// MASKEDIT: a field whose text always has the form of a mask. It takes nothing until it has a MaskConstraint.
class GVMaskEdit : public GVEdit
{
public:
    using GVEdit::GVEdit;

    void SetConstraint(const std::shared_ptr<Constraint>& constraint) override;
    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void OnGainFocus() override;
    bool OnCharacter(wchar_t c, LPARAM details) override;

private:
    wchar_t EmptyCharacter(int position) const;
    std::wstring CompleteText() const;
    void Erase(int start, int end);

    std::optional<KeyFilter> m_keyFilter;
};
