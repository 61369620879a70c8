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

void GVBasicGroup::SelectFirst()
{
    const auto first =
        std::ranges::find_if(GetChildren(), [](GVWind* child) { return dynamic_cast<GVControl*>(child); });
    if ((GetFlags() & SelectsFirst) && first != GetChildren().end())
        (*first)->SetTextAndRedraw(L"1");
}

bool GVBasicGroup::PassFocus(int code)
{
    if (code != Notification::FocusBefore && code != Notification::FocusBehind)
        return false;
    const HWND next =
        GetNextDlgTabItem(GetParent()->GetHandle(), GetHandle(), code == Notification::FocusBefore);
    if (next && next != GetHandle())
        SetFocus(next);
    return true;
}

GVChkGroupWindow::GVChkGroupWindow(GVStrStream& stream, GVWind& parent) : GVBasicGroup(stream, parent)
{
    m_minimum = stream.ReadNumber();
    m_maximum = stream.ReadNumber();
}

int GVChkGroupWindow::CountChecked() const
{
    return static_cast<int>(std::ranges::count_if(GetChildren(),
                                                  [](const GVWind* child)
                                                  {
                                                      const auto* member =
                                                          dynamic_cast<const GVControl*>(child);
                                                      return member && member->GetState() != 0;
                                                  }));
}

void GVChkGroupWindow::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (PassFocus(code))
        return;
    if (code != Notification::StateChanged)
    {
        GVBasicGroup::Notify(sender, code, argument);
        return;
    }
    auto* const member = dynamic_cast<GVControl*>(&sender);
    if (!member || CountChecked() <= m_maximum)
        return;
    MessageBeep(MB_ICONASTERISK);
    const bool wasMuted = member->SetMuted(true);
    member->SetState(0);
    member->SetMuted(wasMuted);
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

LRESULT GVChkGroupWindow::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SETFOCUS)
        SetFocus(GetNextDlgGroupItem(Handle(), nullptr, FALSE));
    return GVBasicGroup::OnMessage(message, wParam, lParam);
}

int GVGroupWindow::GetSelectedIndex() const
{
    int index = 0;
    for (GVWind* child : GetChildren())
    {
        const auto* const member = dynamic_cast<GVControl*>(child);
        if (member && member == m_pSelected)
            return index;
        index += member != nullptr;
    }
    return -1;
}

void GVGroupWindow::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (PassFocus(code))
        return;
    if (code != Notification::StateChanged)
    {
        GVBasicGroup::Notify(sender, code, argument);
        return;
    }
    auto* const member = dynamic_cast<GVControl*>(&sender);
    if (!member || !argument || member == m_pSelected)
        return;
    if (m_pSelected)
        m_pSelected->SetState(0);
    m_pSelected = member;
    Broadcast(Notification::MemberSelected, reinterpret_cast<LPARAM>(&sender));
}

void GVGroupWindow::SetTextAndRedraw(const std::wstring& text)
{
    for (GVWind* child : GetChildren())
    {
        GVWind* const found =
            GetFlags() & HasTagAsValue ? child->FindByTag(FourCharCode(text)) : child->FindByText(text);
        if (auto* const member = dynamic_cast<GVControl*>(found))
        {
            if (member != m_pSelected)
                member->SetState(1); // which tells Notify
            return;
        }
    }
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

LRESULT GVGroupWindow::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SETFOCUS)
        SetFocus(m_pSelected ? m_pSelected->GetHandle() : GetNextDlgGroupItem(Handle(), nullptr, FALSE));
    return GVBasicGroup::OnMessage(message, wParam, lParam);
}

GVMultiGroup::GVMultiGroup(GVStrStream& stream, GVWind& parent) : GVBasicGroup(stream, parent)
{
    if (!(GetFlags() & HasNoBorder))
        AddBorder();
}

void GVMultiGroup::SetTextAndRedraw(const std::wstring& text)
{
    for (std::size_t start = 0; start < text.size();)
    {
        const auto named = std::ranges::find_if(GetChildren(),
                                                [&](GVWind* child)
                                                {
                                                    const std::wstring name = child->GetText();
                                                    return !name.empty() && dynamic_cast<GVControl*>(child) &&
                                                           text.compare(start, name.size(), name) == 0;
                                                });
        if (named == GetChildren().end())
            return;
        dynamic_cast<GVControl&>(**named).SetState(1);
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
