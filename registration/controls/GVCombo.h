#pragma once

#include "appkit/Controls.h"
#include "registration/controls/GVControl.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/StringTables.h"

// COMBO: a drop-down list, with or without an edit field.
class GVCombo : public ComboBox, public GVControl
{
public:
    static constexpr unsigned IsEditable = 0x1;
    static constexpr unsigned HasValues = 0x4; // entries are a shown text, '^' and a value

    // Reads what follows the name of the list, and fills the box.
    GVCombo(GVStrStream& stream, GVWind& parent, const GVStringList& list);

    // With rectangles as the page script has them, and no entries.
    GVCombo(FourCharCode tag, const RECT& rectangle, int id, GVWind& parent);

    // Replaces all entries and selects the first, which stands for no choice.
    virtual void FillFromList(const GVStringList& list);

    int GetState() const override;
    int SetState(int state) override;
    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    ValueAndAlt GetValueAndAlt() override;
    std::wstring GetBoundValue() override;
    bool Validate() override;

protected:
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void CreateBox(const RECT& rectangle, int id);
    void WidenList();

    std::wstring m_blankValue;
    std::vector<std::wstring> m_values;
};
