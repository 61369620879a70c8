#include "registration/controls/GVDateField.h"

#include "registration/controls/DisplaySettings.h"
#include "registration/fields/Constraint.h"

#include <algorithm>
#include <cwchar>

namespace
{
int ToNumber(const std::wstring& text)
{
    return static_cast<int>(std::wcstol(text.c_str(), nullptr, 10));
}
}

GVDateField::GVDateField(GVStrStream& stream, GVWind& parent) : GVBasicWindow(stream, parent)
{
    SetFlags(stream.ReadHexNumber() | StandsForChildren);
    SetText(ReadOptionalTitle(stream));
    ChangeStyle(Handle(), 0, WS_TABSTOP);
    ChangeExtendedStyle(Handle(), 0, WS_EX_CONTROLPARENT);

    RECT area = {};
    GetClientRect(Handle(), &area);
    const int gap = ScaleToDisplay({ 0, 0, 5, 0 }).right;
    for (int part = Month; part <= Year; ++part)
    {
        ButtonOperands operands;
        operands.m_tag = "abcd";
        operands.m_rectangle = { (area.right + gap) * part / 3, area.top,
                                 (area.right + gap) * (part + 1) / 3 - gap, area.bottom };
        operands.m_id = part + 1;
        operands.m_command = 1; // none would switch it off
        operands.m_flags = GetFlags();
        m_parts[part] = new GVPopup(operands, *this);
    }
    FillDays(31);
}

void GVDateField::FillFromLists(const GVStringList& months, const GVStringList& years)
{
    m_parts[Month]->FillFromList(months);
    m_parts[Year]->FillFromList(years);
}

void GVDateField::FillDays(int days)
{
    if (m_parts[Day]->GetEntryCount() == days + 1)
        return;
    GVStringList list(StringTableMgr::GetText(L"Day", 1, "DFLD"));
    list.m_items.push_back(list.m_name); // stands for no choice
    for (int day = 1; day <= days; ++day)
        list.m_items.push_back(std::to_wstring(day));
    m_parts[Day]->FillFromList(list);
}

// Offers the days that the month has, and keeps the chosen day or the last before it.
void GVDateField::UpdateDays()
{
    const int month = m_parts[Month]->GetState();
    const int year = ToNumber(m_parts[Year]->GetText());
    const bool isLeapYear = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    constexpr int DaysInMonth[] = { 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31 };
    if (month >= 1 && month <= 12)
    {
        const int days = DaysInMonth[month - 1] + (month == 2 && isLeapYear);
        const int day = m_parts[Day]->GetState();
        FillDays(days);
        m_parts[Day]->SetState(std::min(day, days));
    }
    Broadcast(Notification::StateChanged, 0);
}

void GVDateField::SetConstraint(const std::shared_ptr<Constraint>& constraint)
{
    GVBasicWindow::SetConstraint(constraint);
    for (GVPopup* part : m_parts)
        part->SetConstraint(constraint);
}

void GVDateField::ApplyFont(const GVFont* font)
{
    for (GVPopup* part : m_parts)
        part->ApplyFont(font);
}

void GVDateField::SetTextAndRedraw(const std::wstring& text)
{
    GVStrStream stream(text);
    std::wstring pieces[3];
    for (std::wstring& piece : pieces)
    {
        while (!stream.AtEnd() && stream.Peek() != L'/')
            piece += stream.Get();
        stream.Get();
    }
    FillDays(31); // the days of the month before may have been fewer
    m_parts[Month]->SetStateFromText(pieces[Month]);
    m_parts[Day]->SetTextAndRedraw(pieces[Day]);
    m_parts[Year]->SetTextAndRedraw(pieces[Year]);
    UpdateDays();
}

std::wstring GVDateField::GetValue() const
{
    if (std::ranges::all_of(m_parts, [](const GVPopup* part) { return part->GetState() == 0; }))
        return {};
    return std::to_wstring(m_parts[Month]->GetState()) + L'/' + m_parts[Day]->GetText() + L'/' +
           m_parts[Year]->GetText();
}

void GVDateField::Notify(GVWind& sender, int code, LPARAM argument)
{
    if (code == Notification::EntryChosen)
        UpdateDays();
    GVBasicWindow::Notify(sender, code, argument);
    if (code == Notification::StateChanged)
        FireEvent(WindowEvent::Changed);
}

bool GVDateField::Validate()
{
    m_failedPart = -1;
    if (m_pConstraint)
    {
        // A date that was begun must be complete, required or not.
        const bool isRequired = (m_pConstraint->GetFlags() & Constraint::Required) || !GetValue().empty();
        const auto missing =
            std::ranges::find_if(m_parts, [](const GVPopup* part) { return part->GetState() == 0; });
        if (isRequired && missing != m_parts.end())
        {
            m_failedPart = static_cast<int>(missing - m_parts.begin());
            constexpr const wchar_t* Messages[] = { L"A selection must be made from the month list of %s.",
                                                    L"A selection must be made from the day list of %s.",
                                                    L"A selection must be made from the year list of %s." };
            m_pConstraint->ShowError(
                ExpandText(StringTableMgr::GetText(Messages[m_failedPart], 22 + m_failedPart, "CNST"),
                           { GetTagText() }),
                StringTableMgr::GetText(L"Required", 2, "CNST"));
            return false;
        }
        if ((m_pConstraint->GetFlags() & Constraint::NoFutureDate) && IsInFuture())
        {
            m_pConstraint->ReportError(32, GetTagText());
            m_failedPart = Month;
            return false;
        }
    }
    return FireEvent(WindowEvent::Validating);
}

// A part without a choice counts as today's.
bool GVDateField::IsInFuture() const
{
    SYSTEMTIME now;
    GetLocalTime(&now);
    const std::array<int, 3> today = { now.wYear, now.wMonth, now.wDay };
    std::array<int, 3> chosen = today;
    if (m_parts[Year]->GetState())
        chosen[0] = ToNumber(m_parts[Year]->GetText());
    if (m_parts[Month]->GetState())
        chosen[1] = m_parts[Month]->GetState();
    if (m_parts[Day]->GetState())
        chosen[2] = m_parts[Day]->GetState();
    return chosen > today;
}

LRESULT GVDateField::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_SETFOCUS)
        SetFocus(m_parts[std::max<int>(m_failedPart, Month)]->GetHandle());
    return GVBasicWindow::OnMessage(message, wParam, lParam);
}
