#pragma once

#include "appkit/Controls.h"
#include "registration/controls/GVControl.h"
#include "registration/fields/GVStrStream.h"

// The constructors read what follows the keyword that the class is made for.

// What the lines of most buttons have in common.
struct ButtonOperands
{
    explicit ButtonOperands(GVStrStream& stream);
    ButtonOperands() = default;

    FourCharCode m_tag;
    RECT m_rectangle = {}; // on this display
    int m_id = 0;
    int m_command = 0;
    unsigned m_flags = 0;
    std::wstring m_caption; // may go on with '^' and the bound value
};

// PUSHBUTTON. Without a command it is switched off.
class GVPushButton : public Button, public GVControl
{
public:
    static constexpr unsigned IsDefault = 0x8; // GVBasicDialog::SetDefaultButton is the caller's to call

    GVPushButton(GVStrStream& stream, GVWind& parent) : GVPushButton(ButtonOperands(stream), parent) {}

protected:
    GVPushButton(const ButtonOperands& operands, GVWind& parent);
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// CHECKBOX and RADIOBUTTON.
class GVStateButton : public Button, public GVControl
{
public:
    enum class Kind
    {
        CheckBox,
        RadioButton
    };
    GVStateButton(GVStrStream& stream, GVWind& parent, Kind kind)
        : GVStateButton(ButtonOperands(stream), parent, kind)
    {
    }

    bool IsCheckBox() const { return m_kind == Kind::CheckBox; }
    int GetState() const override;
    int SetState(int state) override;
    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    ValueAndAlt GetValueAndAlt() override;
    void SetAlignment(char horizontal, char vertical) override;
    void RefreshColours() override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    GVStateButton(const ButtonOperands& operands, GVWind& parent, Kind kind);

    Kind m_kind;
    Brush m_background;
};

// TOGGLEBUTTON: a picture that stays down. The pictures are the resources NAMEU and NAMED.
class GVToggleButton : public BitmapButton, public GVControl
{
public:
    static constexpr unsigned StaysDown = 0x1; // a click does not release it

    GVToggleButton(GVStrStream& stream, GVWind& parent);

    int SetState(int state) override;

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// CLEARBUTTON: an invisible place that can be clicked.
class GVClearButton : public Window, public GVControl
{
public:
    static constexpr unsigned HasHandCursor = 0x200000;
    static constexpr unsigned TakesFocus = 0x800000;

    GVClearButton(GVStrStream& stream, GVWind& parent) : GVClearButton(ButtonOperands(stream), parent) {}

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    GVClearButton(const ButtonOperands& operands, GVWind& parent);
};
