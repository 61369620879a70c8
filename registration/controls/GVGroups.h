#pragma once

#include "appkit/Window.h"
#include "registration/controls/GVControl.h"
#include "registration/fields/GVStrStream.h"

// Windows that hold other controls of a page. The constructors read what follows the keyword that the class
// is made for; the controls of the lines up to ENDGROUP are then created in the group.

// A title in double quotes, as some of these lines have one; else empty, and nothing is read.
std::wstring ReadOptionalTitle(GVStrStream& stream);

// The plain holder: tag, rectangle, control id.
class GVBasicWindow : public Window, public GVWind
{
public:
    GVBasicWindow(GVStrStream& stream, GVWind& parent);
};

// BASICGROUP: keeps controls together, to hide or show them at once. It has no value.
class GVBasicGroup : public GVBasicWindow
{
public:
    static constexpr unsigned IsHidden = 0x20000;  // at first
    static constexpr unsigned IsNoStop = 0x800000; // Tab passes by it

    GVBasicGroup(GVStrStream& stream, GVWind& parent);

    // All members exist.
    virtual void EndGroup() {}

    void SetTextAndRedraw(const std::wstring&) override {}
    std::wstring GetValue() const override { return {}; }

protected:
    // The controls in it that have a state; captions and the like are none.
    std::vector<GVControl*> GetMembers() const;
};

// A group whose members depend on each other. The focus enters it at the member that is on, or the first.
class GVMemberGroup : public GVBasicGroup
{
public:
    static constexpr unsigned SelectsFirst = 0x1; // EndGroup selects the first member

    using GVBasicGroup::GVBasicGroup;

    void EndGroup() override;
    void Notify(GVWind& sender, int code, LPARAM argument) override;

protected:
    virtual void OnMemberChanged(GVControl& member, bool isOn) = 0;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
};

// CHECKGROUP: check boxes of which some number must be checked, and no more than another.
class GVChkGroupWindow : public GVMemberGroup
{
public:
    GVChkGroupWindow(GVStrStream& stream, GVWind& parent);

    bool Validate() override;

protected:
    void OnMemberChanged(GVControl& member, bool isOn) override;

private:
    int CountChecked() const;

    int m_minimum;
    int m_maximum;
};

// GROUP: radio buttons, whose choice is the group's value.
class GVGroupWindow : public GVMemberGroup
{
public:
    static constexpr unsigned HasTagAsValue = 0x4; // the selected member's tag is the value, not its text

    using GVMemberGroup::GVMemberGroup;

    GVControl* GetSelected() const { return m_pSelected; } // null: none
    int GetSelectedIndex() const;                          // among the members, -1: none

    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
    ValueAndAlt GetValueAndAlt() override;
    bool Validate() override;

protected:
    void OnMemberChanged(GVControl& member, bool isOn) override;

private:
    GVControl* m_pSelected = nullptr;
};

// MULTIGROUP: its value is the values of all members in a row.
class GVMultiGroup : public GVBasicGroup
{
public:
    static constexpr unsigned HasNoBorder = 0x2000;

    GVMultiGroup(GVStrStream& stream, GVWind& parent);

    void SetTextAndRedraw(const std::wstring& text) override;
    std::wstring GetValue() const override;
};
