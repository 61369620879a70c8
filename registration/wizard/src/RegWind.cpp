#include "registration/wizard/RegWind.h"

#include "registration/controls/GVButtons.h"
#include "registration/controls/GVRegPage.h"
#include "registration/fields/Constraint.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/StringTables.h"
#include "registration/script/PageScriptBuilder.h"
#include "registration/transport/Servers.h"
#include "registration/wizard/MethodPage.h"
#include "registration/wizard/ResUpdateDialog.h"
#include "registration/wizard/UpdatedScript.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr int ProgramIcon = 128;
}

RegWind::RegWind(GVStrStream& stream, PageScriptBuilder& builder) : m_builder(builder)
{
    SetTag(FourCharCode(ReadScriptWord(stream)));
    RECT rectangle;
    rectangle.left = stream.ReadNumber();
    rectangle.top = stream.ReadNumber();
    rectangle.right = rectangle.left + stream.ReadNumber();
    rectangle.bottom = rectangle.top + stream.ReadNumber();
    SetFlags(stream.ReadHexNumber());
    stream.SkipBlanksInLine();
    const std::wstring title = ReadScriptLine(stream);

    m_settings.m_mailRecipient = GetServers().m_mailbox;
    UseDataFile(L"Enrollo.dat");

    Create(L"BASE", nullptr);
    SetWindow(*this);
    rectangle = ScaleToDisplay(rectangle);
    if (GetFlags() & IsSizeInside)
        AdjustWindowRectEx(&rectangle, GetWindowLongW(Handle(), GWL_STYLE), FALSE,
                           GetWindowLongW(Handle(), GWL_EXSTYLE));
    SetRect(rectangle);
    CentreOnScreen(Handle());
    SetText(title);
    SetWindowIcon(Handle(), LoadIconW(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(ProgramIcon)));
    SetTopmost(true);
}

RegWind::~RegWind()
{
    if (m_isOpened)
    {
        const GVStringList* const shared = FindList(L"privatePrefFields");
        WritePrivatePrefFile(shared ? shared->m_items : std::vector<std::wstring>{ L"SRNM" });
        SaveDataFile();
    }
    ClearPages(); // while the fields that they work with are still there
}

LRESULT RegWind::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message)
    {
    case WM_ERASEBKGND:
    {
        RECT area = {};
        GetClientRect(Handle(), &area);
        if (PaintPageBackground(reinterpret_cast<HDC>(wParam), m_background, area))
            return TRUE;
        break;
    }
    case WM_SETTINGCHANGE:
    case WM_SYSCOLORCHANGE:
        DisplaySettings::Instance().Refresh();
        RefreshColours();
        break;
    case LanguageChosenMessage:
        OnLanguageChosen();
        return 0;
    case UserLanguageMessage:
        if (GetUserLanguage() != GetInterfaceLanguage())
            ReloadLanguage(GetUserLanguage());
        return 0;
    }
    return Dialog::OnMessage(message, wParam, lParam);
}

// Dialogs of other programs, such as the mail program's, would lie behind a topmost window.
void RegWind::SetTopmost(bool isTopmost)
{
    if (GetFlags() & IsTopmost)
        SetWindowPos(Handle(), isTopmost ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void RegWind::ShowMessage(const std::wstring& text)
{
    MessageBoxW(Handle(), text.c_str(), GetText().c_str(), MB_ICONINFORMATION | MB_TOPMOST);
}

bool RegWind::OnCommand(int id, int)
{
    // The dialog never closes by itself.
    if (id == IDCANCEL && m_settings.m_defaultCancelCommand)
        Notify(*this, m_settings.m_defaultCancelCommand, 0);
    return id == IDCANCEL;
}

// What the page script sets -------------------------------------------------------------------------------

bool RegWind::AddPage(GVRegPage& page)
{
    constexpr std::size_t MaxPages = 20;
    page.Show(false); // until its turn comes; the wizard need not start with the first one
    if (m_pages.size() == MaxPages)
    {
        ShowMessage(L"The page script has more than 20 pages. The others are left out.");
        return false;
    }
    m_pages.push_back(&page);
    if (auto* const methodPage = dynamic_cast<MethodPage*>(&page))
        m_pMethodPage = methodPage;
    return m_pages.size() > 1 || OnFirstPage();
}

// By now the script has set all that the data file and the registry are asked with.
bool RegWind::OnFirstPage()
{
    SetVersionHeaders();
    FindProductList();
    m_isNumberWanted = SetupRegNumber(m_numberMaker, m_lists[Headers], m_lists[SetFields], m_pProductList);
    return !LoadUpdatedScript();
}

bool RegWind::LoadUpdatedScript()
{
    if (m_settings.m_updateCheck == RegSettings::UpdateCheck::Never || std::exchange(m_hasReadUpdate, true))
        return false;
    SetupProductKey();
    const std::optional<std::wstring> text = ReadUpdatedScript();
    if (!text)
        return false;
    GVStrStream script(*text);
    RunUpdatedScript(script);
    if (m_pages.empty()) // the file is damaged
        m_builder.Reload(GetInterfaceLanguage());
    return true;
}

void RegWind::FindProductList()
{
    if (!m_pDataFile)
        return;
    m_pProductList = &m_pDataFile->GetPrefsList(FourCharCode(m_lists[Headers].GetValue("MFGR")),
                                                FourCharCode(m_lists[Headers].GetValue("PROD")));
    m_isSameProduct = m_pDataFile->IsSameProduct();
}

void RegWind::UseDataFile(const std::wstring& fileName)
{
    m_dataFileName = fileName;
    m_lists[Presets].RemoveAll();
    if (GetFlags() & StoresNothing)
        return;
    m_pDataFile = std::make_unique<RegFile>(fileName);
    m_pDataFile->ReadExistingFields();
    m_lists[Presets].Merge(m_pDataFile->GetMainList());
    if (!m_pages.empty())
        FindProductList();
}

void RegWind::SaveDataFile()
{
    if (!m_pDataFile)
        return;
    m_pDataFile->MergeIntoMain(m_lists[Presets]);
    m_pDataFile->StoreFields(m_lists[Headers]);
    m_pDataFile->Write();
}

void RegWind::KeepStoredEntries()
{
    if (m_pDataFile)
        for (const Field& stored : m_pDataFile->GetMainList())
        {
            const GVWind* const control = FindByTag(stored.m_tag);
            const auto* const button = dynamic_cast<const GVStateButton*>(control);
            if (button && button->IsCheckBox() && !m_boxes.Find(stored.m_tag))
                m_boxes.SetField(stored);
            // The command line of a reminder is as old as the reminder.
            if (m_isReminderRun && control && m_lists[Headers].Find(stored.m_tag))
                m_lists[Headers].SetField(stored);
        }
    for (const Field& box : m_boxes)
        if (IsRefused(box.m_tag))
            SetFieldValue(box.m_tag, L"0");
}

void RegWind::SetStartPages(int normal, int reminder, int external)
{
    m_normalStart = normal;
    m_reminderStart = reminder;
    m_externalStart = external;
}

void RegWind::SetupProductKey()
{
    const std::wstring name = MergedFields().GetValue(m_settings.m_productNameTag);
    const FieldList& headers = m_lists[Headers];
    if (!name.empty())
        OpenProductKey(FourCharCode(headers.GetValue("MFGR")), FourCharCode(headers.GetValue("PROD")),
                       headers.GetValue("VERS"), name);
}

void RegWind::RequestUserLanguage()
{
    if (!std::exchange(m_hasUserLanguage, true))
        PostMessageW(Handle(), UserLanguageMessage, 0, 0);
}

// Start-up ------------------------------------------------------------------------------------------------

bool RegWind::StartUp(const GVCommandLineInfo& commandLine)
{
    m_parameterText = commandLine.GetParameterText();
    SetupProductKey();
    m_isOpened = std::ranges::all_of(commandLine.GetSwitches(), [this](int mode) { return RunMode(mode); });
    return m_isOpened;
}

bool RegWind::RunMode(int mode)
{
    switch (mode)
    {
    case GVCommandLineInfo::Remind:
        m_isReminderRun = true;
        KeepStoredEntries();
        return IsReminderDue();
    case GVCommandLineInfo::Uninstall:
        DeleteReminder(GetReminder().m_name);
        Uninstall();
        return false;
    default:
        return true;
    }
}

void RegWind::ChooseFirstPage(int index)
{
    int start = m_normalStart;
    if (m_isReminderRun && m_reminderStart)
        start = m_reminderStart;
    if (m_hasExternalFields && m_externalStart)
        start = m_externalStart;
    if (index > 0)
        start = index;
    FireEvent(WindowEvent::PageShown);
    ShowPage(start, false);
    // A close box that does nothing looks like one.
    EnableMenuItem(GetSystemMenu(Handle(), FALSE), SC_CLOSE,
                   m_settings.m_defaultCancelCommand ? MF_ENABLED : MF_GRAYED);
    if (!(GetFlags() & StaysHidden))
    {
        ShowWindow(Handle(), SW_SHOW);
        if (CurrentPage())
            CurrentPage()->EnterPage();
    }
    CheckForUpdates();
}

// Once a run, unless the user does not want it.
void RegWind::CheckForUpdates()
{
    using enum RegSettings::UpdateCheck;
    if (m_settings.m_updateCheck == Never || m_hasCheckedForUpdates)
        return;
    const std::wstring question = StringTableMgr::GetText(
        L"Enrolla would like to check online for possible updates.  Is this OK?", 13, "RGWN");
    const std::wstring caption = StringTableMgr::GetText(L"Question", 14, "RGWN");
    if (m_settings.m_updateCheck == AskFirst &&
        MessageBoxW(Handle(), question.c_str(), caption.c_str(), MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    m_hasCheckedForUpdates = true;
    SetupProductKey();
    ResUpdateDialog(*this, MergedFields()).RunModal();
}

// Pages ---------------------------------------------------------------------------------------------------

GVRegPage* RegWind::CurrentPage() const
{
    return m_currentPage < 0 ? nullptr : m_pages[m_currentPage];
}

void RegWind::ShowPage(int index, bool isChecked)
{
    index = std::clamp(index, 0, std::max(GetPageCount() - 1, 0));
    if (index == m_currentPage || m_pages.empty())
        return;

    if (GVRegPage* const left = CurrentPage())
    {
        if (left == m_pMethodPage)
            EnterField({ ";MTH", m_pMethodPage->GetMethodCode() });
        if (!SavePage(isChecked && m_currentPage < index))
            return;
        m_previousPage = m_currentPage;
        for (GVWind* const child : left->GetChildren())
            child->OnPageEnter();
        left->Show(false);
        left->FireEvent(WindowEvent::PageLeft);
    }

    m_currentPage = index;
    GVRegPage& page = *m_pages[index];
    // Copies: a value that is set can run attachments, which collect the page's values anew.
    for (const FieldList& list : { FieldList(m_lists[Presets]), FieldList(m_lists[Headers]) })
        PushListToPage(list, page.IsFirstVisit());
    page.EndFirstVisit();
    RefreshSubstitutedTexts(page);
    page.Show(true);
    if (const std::wstring title = page.GetText(); !title.empty())
        SetText(title);
    if (IsWindowVisible(Handle())) // else the focus would activate a window that nobody sees
        page.EnterPage();
    page.FireEvent(WindowEvent::PageShown);
}

void RegWind::GoToPageByTag(FourCharCode tag, bool isChecked)
{
    ShowPage(FindPage(tag).value_or(0), isChecked);
}

std::optional<int> RegWind::FindPage(FourCharCode tag) const
{
    const auto found = std::ranges::find(m_pages, tag, &GVRegPage::GetTag);
    return found == m_pages.end() ? std::nullopt : std::optional(static_cast<int>(found - m_pages.begin()));
}

void RegWind::PushListToPage(const FieldList& list, bool isFirstVisit)
{
    for (const Field& field : list)
        if (field.m_tag[0] != '-')
            SetChildValue(field.m_tag, field.m_value, isFirstVisit);
}

void RegWind::SetChildValue(FourCharCode tag, const std::wstring& text, bool isFirstVisit)
{
    GVWind* const child = CurrentPage() ? CurrentPage()->FindByTag(tag) : nullptr;
    if (!child || (child->GetParent()->GetFlags() & StandsForChildren))
        return;
    if (isFirstVisit && ((child->GetFlags() & IsNeverRefilled) ||
                         ((child->GetFlags() & IsRefilledForSameProduct) && !m_isSameProduct)))
        return;
    // A country that is there already must not count as chosen anew: its rules would take back what the user
    // has changed since, such as his consent.
    if (isFirstVisit || child->GetValue() != text)
        child->SetTextAndRedraw(text);
}

void RegWind::RefreshSubstitutedTexts(GVWind& object)
{
    if (object.GetFlags() & KeepsInitialText)
        object.SetText(SubstituteText(object.GetInitialText(), false));
    if (!(object.GetFlags() & StandsForChildren))
        for (GVWind* const child : object.GetChildren())
            RefreshSubstitutedTexts(*child);
}

bool RegWind::SavePage(bool isChecked)
{
    GVRegPage* const page = CurrentPage();
    if (!page)
        return false;
    const GVErrorHandler& errorHandler = page->GetErrorHandler();
    FieldList values;
    bool isValid;
    {
        const QuietChecks quiet(QuietChecks::IsQuiet() || errorHandler.m_isActive);
        isValid = CollectValues(*page, values, isChecked);
    }
    if (isValid && page->IsFirstVisit()) // it is still being filled
        m_lists[SetFields].Merge(values);
    else if (isValid)
    {
        for (const Field& field : values)
            EnterField(field);
        m_lists[Presets].Merge(m_lists[SetFields]);
    }
    else if (errorHandler.m_isActive)
        ShowErrorPage(errorHandler.m_target);
    return isValid;
}

bool RegWind::CollectValues(GVWind& object, FieldList& list, bool isChecked)
{
    const FourCharCode tag = object.GetTag();
    if (const std::wstring name = StringTableMgr::GetFieldName(tag); !name.empty())
        object.SetDisplayName(name);
    if (isChecked && !m_unchecked.Find(tag) && !object.Validate())
    {
        if (!QuietChecks::IsQuiet())
            object.FocusAndSelect(0, -1);
        return false;
    }
    if (tag[0] != '-')
    {
        constexpr std::size_t MaxLength = 256; // of a field
        ValueAndAlt value = object.GetValueAndAlt();
        value.m_value.resize(std::min(value.m_value.size(), MaxLength));
        value.m_alternative.resize(std::min(value.m_alternative.size(), MaxLength));
        list.SetField(tag, value.m_value);
        // An alternative that no longer holds, such as that of a box which is not checked any more, must not
        // be sent.
        if (value.m_alternative.empty())
            m_lists[Alternatives].Remove(tag);
        else
            m_lists[Alternatives].SetField(tag, value.m_alternative);
    }
    return (object.GetFlags() & StandsForChildren) ||
           std::ranges::all_of(object.GetChildren(),
                               [&](GVWind* child) { return CollectValues(*child, list, isChecked); });
}

void RegWind::EnterField(const Field& field)
{
    m_lists[SetFields].SetField(field);
    if (m_lists[Headers].Find(field.m_tag))
        m_lists[Headers].SetField(field);
    m_entered.SetField(field.m_tag, {});
}

// The page tells in its head what the failed check would have said.
void RegWind::ShowErrorPage(FourCharCode target)
{
    const FourCharCode head = "-HDR";
    const GVWind* const message = FindByTag(head);
    const std::wstring text = message ? message->GetValue() : L"";
    GoToPageByTag(target, false);
    SetChildValue(head, text, false);
}

// "NXTC TAGS 3 4": to page 3 when the control is on, else to page 4.
void RegWind::FollowPageRule()
{
    const GVRegPage* const page = CurrentPage();
    if (!page || page->GetRuleList().empty())
        return;
    GVStrStream rule(page->GetRuleList().front());
    if (ReadScriptWord(rule) != L"NXTC")
        return;
    auto* const control = dynamic_cast<GVControl*>(CurrentPage()->FindByTag(ReadScriptTag(rule)));
    const int pageWhenOn = rule.ReadNumber();
    const int pageWhenOff = rule.ReadNumber();
    if (control)
        ShowPage(control->GetState() ? pageWhenOn : pageWhenOff);
}

// Other scripts -------------------------------------------------------------------------------------------

void RegWind::ClearPages()
{
    m_currentPage = -1;
    m_pMethodPage = nullptr;
    while (!m_pages.empty())
    {
        delete m_pages.back();
        m_pages.pop_back();
    }
    ClearConstraints();
    m_isNumberWanted = false;
    m_settings.m_reminderDialog = 0;
    m_lists[Derived].RemoveAll();
}

void RegWind::OnLanguageChosen()
{
    auto* const languages = dynamic_cast<GVControl*>(FindByTag(LanguageTag));
    if (!languages)
        return;
    const int choice = languages->GetState();
    const ValueAndAlt value = languages->GetValueAndAlt();
    const std::wstring& code = value.m_alternative.empty() ? value.m_value : value.m_alternative;
    ReloadLanguage(LangCode(code.substr(std::max<std::size_t>(code.size(), 2) - 2)));
    if (auto* const list = dynamic_cast<GVControl*>(FindByTag(LanguageTag)))
        list->SetState(choice);
}

void RegWind::ReloadLanguage(LangCode language)
{
    SetInterfaceLanguage(language);
    if (CurrentPage() && !SavePage(false))
        return;
    const int page = m_currentPage;
    // The user's choices stay, by their values: their texts mean nothing in the other language.
    m_lists[SetFields].Merge(m_lists[Alternatives]);
    FieldList entered;
    for (const Field& field : m_lists[SetFields])
        if (m_entered.Find(field.m_tag))
            entered.SetField(field);
    ClearPages();
    m_builder.Reload(language);
    // The new script has set its fields and run its rules, such as that of the country for the consent to
    // mail, and they run again when a page is filled. What the user has entered holds: it is filled in last,
    // in his order.
    for (const Field& field : entered)
    {
        EnterField(field);
        m_lists[Presets].Remove(field.m_tag);
        m_lists[Presets].SetField(field);
    }
    ShowPage(page, false);
}

void RegWind::RunUpdatedScript(GVStrStream& script)
{
    ClearPages();
    m_builder.Clear(); // its texts would be found before the new ones
    m_builder.Run(script);
}

bool RegWind::TryUpdate(const std::wstring& text)
{
    m_hasReadUpdate = true; // the stored script is older
    GVStrStream script(text);
    RunUpdatedScript(script);
    if (!m_pages.empty())
        return true;
    m_hasReadUpdate = false;
    ClearPages();
    m_builder.Reload(GetInterfaceLanguage());
    return false;
}

void RegWind::RunScriptText(const std::wstring& text)
{
    GVStrStream script(text);
    GVRegPage* const previous = m_builder.SetCurrentPage(CurrentPage());
    m_builder.Run(script, true);
    m_builder.SetCurrentPage(previous);
}
