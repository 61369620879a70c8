#include "registration/wizard/RegWind.h"

#include "registration/controls/GVControl.h"
#include "registration/fields/Constraint.h"
#include "registration/fields/StringTables.h"
#include "registration/fields/TextEncodings.h"
#include "registration/script/PageScriptBuilder.h"
#include "registration/wizard/AppVariables.h"

#include <algorithm>
#include <shellapi.h>

namespace
{
// What buttons ask for; page scripts know these numbers. Those that only turn pages are below.
enum Command
{
    QuitCommand = 809,
    SendCommand = 810,
    CancelCommand = 811,
    CancelWithReminderCommand = 812,
    DeclineCommand = 813,
    RemindLaterCommand = 819,
    RegisterOnWebCommand = 823,
    CheckAndSendCommand = 824,
    RegisteredOnWebCommand = 825,
    OpenAddressCommand = 826,
    CancelOrQuitCommand = 827, // no question once a registration was tried
    PreviousPageCommand = 2000,
    NextPageCommand = 2001,
    GoToPageCommand = 2002,
    CheckAndGoToPageCommand = 2003,
    LastPageCommand = 2006, // the one that was left last
    FollowRuleCommand = 2011,
    StepOnCommand = 2013,
    CloseCommand = 2999
};

// How far the relative commands turn the pages.
std::optional<int> GetPageStep(int command)
{
    static constexpr int Steps[][2] = {
        { 2000, -1 }, { 2004, -2 }, { 2005, 2 },  { 2007, -3 }, { 2008, 3 },   { 2009, -5 }, { 2010, 5 },
        { 2012, -1 }, { 2014, -4 }, { 2015, 4 },  { 2018, -6 }, { 2020, 6 },   { 2021, -7 }, { 2022, 7 },
        { 2023, -8 }, { 2024, 8 },  { 2025, -9 }, { 2026, 9 },  { 2027, -10 }, { 2028, 10 }
    };
    for (const auto& [known, step] : Steps)
        if (command == known)
            return step;
    return std::nullopt;
}

bool IsNumber(const std::wstring& text)
{
    return !text.empty() && std::ranges::all_of(text, [](wchar_t c) { return c >= L'0' && c <= L'9'; });
}

// Puts values in the place of references between angle brackets. `getValue` gets what stands between them and
// gives nothing for what is no reference.
template<class GetValue>
std::wstring ReplaceReferences(std::wstring text, GetValue getValue)
{
    std::size_t position = 0;
    for (;;)
    {
        const std::size_t open = text.find(L'<', position);
        const std::size_t close = text.find(L'>', position);
        if (open == text.npos || close == text.npos)
            return text;
        std::optional<std::wstring> value;
        if (open < close)
            value = getValue(text.substr(open + 1, close - open - 1));
        if (value)
            text.replace(open, close + 1 - open, *value);
        position = value ? open + value->size() : close + 1; // a value's own brackets stay
    }
}

std::optional<std::wstring> GetReferredField(const std::wstring& reference, const FieldList& fields,
                                             bool isUrlEncoded)
{
    if (reference.size() != 4)
        return std::nullopt;
    const std::wstring value = fields.GetValue(FourCharCode(reference));
    return isUrlEncoded ? UrlEncode(value) : value;
}

std::optional<std::wstring> GetReferredVariable(std::wstring name, bool isUrlEncoded)
{
    constexpr std::wstring_view Prefix = L"$APP.";
    constexpr std::wstring_view RawSuffix = L":raw";
    if (!name.starts_with(Prefix) || name.size() == Prefix.size())
        return std::nullopt;
    name.erase(0, Prefix.size());
    const bool isRaw = name.ends_with(RawSuffix);
    if (isRaw)
        name.resize(name.size() - RawSuffix.size());
    const std::wstring value = GetAppVariable(name);
    return isUrlEncoded && !isRaw ? UrlEncode(value) : value;
}

std::wstring Substitute(const std::wstring& text, const FieldList& fields, bool isUrlEncoded)
{
    return ReplaceReferences(text,
                             [&](const std::wstring& reference)
                             {
                                 const auto field = GetReferredField(reference, fields, isUrlEncoded);
                                 return field ? field : GetReferredVariable(reference, isUrlEncoded);
                             });
}
}

void RegWind::Notify(GVWind& sender, int code, LPARAM)
{
    switch (code)
    {
    // Sending, or not.
    case SendCommand:
    case CheckAndSendCommand:
        if (SavePage(code == CheckAndSendCommand) && SendRegistration())
            OnRegistered();
        break;
    case RegisterOnWebCommand:
        if (SavePage(true))
        {
            ShowNextPage();
            OpenAddress(SubstituteText(m_settings.m_webSite, true));
        }
        break;
    case RegisteredOnWebCommand:
        SetRegStatus(L'I');
        DeleteReminder(GetReminder().m_name);
        FireEvent(WindowEvent::Registered);
        Quit();
        break;
    case CancelOrQuitCommand:
        if (m_statusLetter)
        {
            Quit();
            break;
        }
        [[fallthrough]];
    case CancelCommand:
    case CancelWithReminderCommand:
        if (OnCancelRegistration(code == CancelWithReminderCommand))
            Quit();
        break;
    case DeclineCommand:
        DeleteReminder(GetReminder().m_name);
        SetRegStatus(L'N');
        Quit();
        break;
    case RemindLaterCommand:
        SetupProductKey();
        RemindLater(GetReminder(), m_settings.m_reminderDays);
        Quit();
        break;
    case QuitCommand:
    case CloseCommand:
        Quit();
        break;

    case OpenAddressCommand:
    {
        const std::wstring address = sender.GetBoundValue();
        OpenAddress(SubstituteText(address.empty() ? sender.GetValue() : address, true));
        break;
    }
    case Notification::EntryChosen:
        if (sender.GetTag() == LanguageTag)
            PostMessageW(Handle(), LanguageChosenMessage, 0, 0);
        break;

    // Pages.
    case NextPageCommand:
    case StepOnCommand:
        ShowNextPage();
        break;
    case GoToPageCommand:
    case CheckAndGoToPageCommand:
        if (SavePage(code == CheckAndGoToPageCommand))
            GoToBoundPage(sender);
        break;
    case LastPageCommand:
        if (m_previousPage >= 0)
            ShowPage(m_previousPage);
        break;
    case FollowRuleCommand:
        StoreRegNumber();
        if (m_numberMaker.Check())
            FollowPageRule();
        break;
    default:
        if (const std::optional<int> step = GetPageStep(code))
            ShowPage(m_currentPage + *step);
    }
}

// What the user has entered is stored when the window goes.
void RegWind::Quit()
{
    SavePage(false);
    PostQuitMessage(0);
}

void RegWind::OpenAddress(const std::wstring& address)
{
    ShellExecuteW(nullptr, L"open", address.c_str(), nullptr, L"", SW_SHOWNOACTIVATE);
}

void RegWind::ShowNextPage()
{
    if (m_currentPage + 1 >= GetPageCount())
        return;
    // The first step needs no number yet.
    if (!m_isNumberStored || m_numberMaker.Check())
        ShowPage(m_currentPage + 1);
    StoreRegNumber();
}

void RegWind::StoreRegNumber()
{
    if (m_isNumberStored || !m_isNumberWanted)
        return;
    m_lists[Headers].SetField(m_numberTag, m_numberMaker.GetNumber());
    m_lists[SetFields].SetField(m_numberTag, m_numberMaker.GetNumber());
    m_isNumberStored = true;
}

// What the sender is bound to is a page's index or tag.
void RegWind::GoToBoundPage(GVWind& sender)
{
    const std::wstring target = sender.GetBoundValue();
    if (IsNumber(target))
        ShowPage(_wtoi(target.c_str()), false);
    else
        GoToPageByTag(FourCharCode(target), false);
}

void RegWind::ApplyRemoteCommand(FourCharCode command, FourCharCode tag, const std::wstring& text)
{
    const int page = m_currentPage;
    if (command == "SETF")
        SetChildValue(tag, text, false);
    else if (command == "HIDF" || command == "SHOF")
        ShowChild(tag, command == "SHOF");
    else if (command == "NSCR" || command == "PSCR")
        Broadcast(command == "NSCR" ? NextPageCommand : PreviousPageCommand, 0);
    else if (command == "TCMD")
        RunScriptText(text);
    if (m_currentPage != page)
        m_hasServerTurnedPage = true;
}

// Fields --------------------------------------------------------------------------------------------------

const GVStringList* RegWind::FindList(const std::wstring& name) const
{
    return m_builder.FindList(name);
}

FieldList RegWind::MergedFields() const
{
    FieldList fields = m_lists[SetFields];
    fields.Merge(m_lists[Headers]);
    fields.Merge(m_lists[Alternatives]);
    return fields;
}

std::wstring RegWind::GetFieldValue(FourCharCode tag)
{
    SavePage(false);
    return MergedFields().GetValue(tag);
}

void RegWind::OnBoxClicked(FourCharCode tag, bool isTicked)
{
    m_boxes.SetField(tag, isTicked ? L"1" : L"0");
}

bool RegWind::IsRefused(FourCharCode tag) const
{
    const Field* const box = m_boxes.Find(tag);
    return box && (box->m_value.empty() || box->m_value[0] == L'0');
}

void RegWind::SetFieldValue(FourCharCode tag, const std::wstring& text)
{
    for (const ListKind kind : { SetFields, Presets, Headers })
        if (m_lists[kind].Find(tag))
            m_lists[kind].SetField(tag, text);
    m_lists[Alternatives].Remove(tag); // it belongs to the old value
}

void RegWind::StoreField(FourCharCode tag, const std::wstring& value)
{
    EnterField({ tag, value });
    m_lists[Alternatives].Remove(tag);
    if (m_boxes.Find(tag))
        m_boxes.SetField(tag, value);
}

void RegWind::ClearField(FourCharCode tag, bool isRemoved)
{
    if (GVWind* const control = FindByTag(tag))
        control->Clear();
    if (isRemoved)
        for (const ListKind kind : { SetFields, Presets, Headers, Alternatives })
            m_lists[kind].Remove(tag);
}

void RegWind::SetFlagField(FourCharCode tag, bool isSet)
{
    if (isSet)
        m_unchecked.SetField(tag, L"1");
    else
        m_unchecked.Remove(tag);
}

void RegWind::EnableConstraint(const std::wstring& name, bool isRequired)
{
    constexpr unsigned required = Constraint::Required;
    if (const auto constraint = FindConstraint(name))
        constraint->SetFlags(isRequired ? required : 0, isRequired ? 0 : required);
}

std::wstring RegWind::SubstituteText(const std::wstring& text, bool isUrlEncoded)
{
    if (text.find(L'<') == text.npos)
        return text;
    SavePage(false);
    return Substitute(text, WithoutPasswords(MergedFields()), isUrlEncoded);
}

std::wstring RegWind::SubstituteForComparison(const std::wstring& text)
{
    if (text.find(L'<') == text.npos)
        return text; // such as the many countries that attachments compare with
    SavePage(false);
    return Substitute(text, MergedFields(), false);
}

void RegWind::SubstituteFieldsInPlace(std::wstring& text, bool isUrlEncoded) const
{
    const FieldList fields = WithoutPasswords(MergedFields());
    text = ReplaceReferences(text, [&](const std::wstring& reference)
                             { return GetReferredField(reference, fields, isUrlEncoded); });
}

void RegWind::SubstituteList(GVStringList& list) const
{
    for (std::wstring& item : list.m_items)
        SubstituteFieldsInPlace(item, false);
}

void RegWind::SetOutputOrder(const GVStringList& tags)
{
    m_outputOrder.RemoveAll();
    for (const std::wstring& tag : tags.m_items)
        m_outputOrder.SetField(FourCharCode(tag), L"");
}
