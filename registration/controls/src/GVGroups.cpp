#include "registration/controls/GVGroups.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/fields/Constraint.h"

#include <algorithm>

GVBasicWindow::GVBasicWindow(GVStrStream& stream, GVWind& parent) : GVWind(&parent)
{
    SetTag(ReadScriptTag(stream));
    const RECT rectangle = ScaleToDisplay(ReadRect(stream));
    Create({}, WS_CHILD | WS_VISIBLE, 0, rectangle, parent.GetHandle(), stream.ReadNumber());
    SetWindow(*this);
}

std::wstring ReadOptionalTitle(GVStrStream& stream)
{
    stream.SkipBlanksInLine();
    return stream.Peek() == L'"' ? ReadScriptToken(stream) : std::wstring();
}

GVBasicGroup::GVBasicGroup(GVStrStream& stream, GVWind& parent) : GVBasicWindow(stream, parent)
{
    SetFlags(stream.ReadHexNumber());
    SetText(ReadOptionalTitle(stream));
    if (!(GetFlags() & IsNoStop))
    {
        ChangeStyle(GetHandle(), 0, WS_TABSTOP);
        ChangeExtendedStyle(GetHandle(), 0, WS_EX_CONTROLPARENT);
    }
    if (GetFlags() & IsHidden)
        Show(false);
}

std::vector<GVControl*> GVBasicGroup::GetMembers() const
{
    std::vector<GVControl*> members;
    for (GVWind* child : GetChildren())
    {
        if (auto* const member = dynamic_cast<GVControl*>(child))
            members.push_back(member);
    }
    return members;
}

void GVMemberGroup::EndGroup()
{
    const std::vector<GVControl*> members = GetMembers();
    if ((GetFlags() & SelectsFirst) && !members.empty())
        members.front()->SetTextAndRedraw(L"1");
}

void GVMemberGroup::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (code == Notification::FocusBefore || code == Notification::FocusBehind)
    {
        const HWND next =
            GetNextDlgTabItem(GetParent()->GetHandle(), GetHandle(), code == Notification::FocusBefore);
        if (next && next != GetHandle())
            SetFocus(next);
    }
    else if (code != Notification::StateChanged)
        GVBasicGroup::Notify(sender, code, argument);
    else if (auto* const member = dynamic_cast<GVControl*>(&sender))
        OnMemberChanged(*member, argument);
}

LRESULT GVMemberGroup::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    const std::vector<GVControl*> members = message == WM_SETFOCUS ? GetMembers() : std::vector<GVControl*>();
    if (!members.empty())
    {
        const auto chosen = std::ranges::find_if(members, &GVControl::GetState);
        SetFocus((chosen == members.end() ? members.front() : *chosen)->GetHandle());
    }
    return GVBasicGroup::OnMessage(message, wParam, lParam);
}

GVChkGroupWindow::GVChkGroupWindow(GVStrStream& stream, GVWind& parent) : GVMemberGroup(stream, parent)
{
    m_minimum = stream.ReadNumber();
    m_maximum = stream.ReadNumber();
}

int GVChkGroupWindow::CountChecked() const
{
    return static_cast<int>(std::ranges::count_if(GetMembers(), &GVControl::GetState));
}

// A check too many is taken back, and nobody hears of it.
void GVChkGroupWindow::OnMemberChanged(GVControl& member, bool)
{
    if (CountChecked() <= m_maximum)
        return;
    MessageBeep(MB_ICONASTERISK);
    const bool wasMuted = member.SetMuted(true);
    member.SetState(0);
    member.SetMuted(wasMuted);
}

bool GVChkGroupWindow::Validate()
{
    if (CountChecked() >= m_minimum)
        return true;
    const std::wstring name = StringTableMgr::GetFieldName(GetTag());
    const std::wstring message =
        m_minimum == 1
            ? ExpandText(StringTableMgr::GetText(L"You must select at least one choice from the %s group.",
                                                 20, "CNST"),
                         { name })
            : ExpandText(StringTableMgr::GetText(L"You must select at least %d choices from the %s group.",
                                                 21, "CNST"),
                         { m_minimum, name });
    ShowCheckMessage(message, StringTableMgr::GetText(L"Required", 2, "CNST"));
    return false;
}

int GVGroupWindow::GetSelectedIndex() const
{
    const std::vector<GVControl*> members = GetMembers();
    const auto selected = std::ranges::find(members, m_pSelected);
    return selected == members.end() ? -1 : static_cast<int>(selected - members.begin());
}

void GVGroupWindow::OnMemberChanged(GVControl& member, bool isOn)
{
    if (!isOn || &member == m_pSelected)
        return;
    if (m_pSelected)
        m_pSelected->SetState(0);
    m_pSelected = &member;
    Broadcast(Notification::MemberSelected, reinterpret_cast<LPARAM>(static_cast<GVWind*>(&member)));
}

void GVGroupWindow::SetTextAndRedraw(const std::wstring& text)
{
    if (text.empty())
        return; // a member without a text is not meant
    const std::vector<GVControl*> members = GetMembers();
    const auto named = std::ranges::find_if(members,
                                            [&](const GVControl* member) {
                                                return GetFlags() & HasTagAsValue
                                                           ? member->GetTag() == FourCharCode(text)
                                                           : member->GetText() == text;
                                            });
    if (named != members.end() && *named != m_pSelected)
        (*named)->SetState(1); // which tells OnMemberChanged
}

std::wstring GVGroupWindow::GetValue() const
{
    if (!m_pSelected)
        return {};
    return GetFlags() & HasTagAsValue ? m_pSelected->GetTag().Text() : m_pSelected->GetValue();
}

GVWind::ValueAndAlt GVGroupWindow::GetValueAndAlt()
{
    return { GetValue(), m_pSelected ? m_pSelected->GetValueAndAlt().m_alternative : std::wstring() };
}

bool GVGroupWindow::Validate()
{
    if (m_pConstraint && (m_pConstraint->GetFlags() & Constraint::Required) && GetValue().empty())
    {
        const std::wstring name = StringTableMgr::GetFieldName(GetTag());
        ShowCheckMessage(
            name.empty()
                ? StringTableMgr::GetText(L"A choice must be made from the required radio group.", 15, "CNST")
                : ExpandText(StringTableMgr::GetText(L"Please specify your %s.", 19, "CNST"), { name }),
            StringTableMgr::GetText(L"Required", 2, "CNST"));
        return false;
    }
    return FireEvent(WindowEvent::Validating);
}

GVMultiGroup::GVMultiGroup(GVStrStream& stream, GVWind& parent) : GVBasicGroup(stream, parent)
{
    if (!(GetFlags() & HasNoBorder))
        AddBorder();
}

void GVMultiGroup::SetTextAndRedraw(const std::wstring& text)
{
    const std::vector<GVControl*> members = GetMembers();
    for (std::size_t start = 0; start < text.size();)
    {
        const auto isNext = [&](const GVControl* member)
        {
            const std::wstring name = member->GetText();
            return !name.empty() && text.compare(start, name.size(), name) == 0;
        };
        const auto named = std::ranges::find_if(members, isNext);
        if (named == members.end())
            return;
        (*named)->SetState(1);
        start += (*named)->GetText().size();
    }
}

std::wstring GVMultiGroup::GetValue() const
{
    std::wstring values;
    for (const GVWind* member : GetChildren())
        values += member->GetValue();
    return values;
}
