#include "registration/wizard/RegWind.h"

#include "appkit/Backgrounder.h"
#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/controls/BetterDialog.h"
#include "registration/controls/StatusDialog.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/StringTables.h"
#include "registration/modem/ModemRegistration.h"
#include "registration/print/CPrintMeView.h"
#include "registration/transport/MAPIMailer.h"
#include "registration/transport/Servers.h"
#include "registration/transport/StreamRPCToNet.h"
#include "registration/wizard/CancelRegMgr.h"
#include "registration/wizard/Uninstall.h"

#include <algorithm>
#include <commdlg.h>

namespace
{
// Tells of a failure when the status dialog has closed: its last line is gone before anybody has read it.
struct FailureNotice
{
    FourCharCode m_table;
    const wchar_t* m_failure;
    const wchar_t* m_advice;
};
constexpr FailureNotice ModemNotice = { "MTIP", L"Your modem connection failed.",
                                        L"Please make sure your modem is connected and turned on.  Check any "
                                        L"dialing codes as necessary, and try again." };
constexpr FailureNotice InternetNotice = {
    "ITIP", L"Your Internet registration failed.",
    L"Please make sure your PC can connect to the Internet, and try again."
};

void ShowNotice(HWND owner, const FailureNotice& notice, bool hasOtherMethods)
{
    const auto text = [&notice](const wchar_t* defaultText, int number)
    { return StringTableMgr::GetText(defaultText, number, notice.m_table); };
    std::wstring message = text(notice.m_failure, 2) + L"\n\n" + text(notice.m_advice, 3);
    if (hasOtherMethods)
        message += L"\n\n" + text(L"Or, choose a different registration method.", 4);
    MessageBoxW(owner, message.c_str(), text(notice.m_failure, 1).c_str(), MB_ICONERROR);
}

std::wstring Message(const wchar_t* defaultText, int number)
{
    return StringTableMgr::GetText(defaultText, number, "RGWN");
}

std::wstring NotSentMessage()
{
    return Message(
        L"Your registration was not sent, please try again or choose a different registration method.", 7);
}

// "_nil" is the script's way to write no value.
void EmptyNilFields(FieldList& list)
{
    for (Field& field : list)
        if (field.m_value == L"_nil")
            field.m_value.clear();
}

// Empty when the user cancels.
std::wstring AskForFile(HWND owner, const std::wstring& suggestion)
{
    wchar_t path[1024];
    path[suggestion.copy(path, std::size(path) - 1)] = L'\0';
    OPENFILENAMEW dialog = { sizeof dialog, owner };
    dialog.lpstrFile = path;
    dialog.nMaxFile = std::size(path);
    dialog.Flags = OFN_OVERWRITEPROMPT | OFN_HIDEREADONLY | OFN_NOCHANGEDIR;
    return GetSaveFileNameW(&dialog) ? path : L"";
}
}

// True also when the user registers himself, on the web.
bool RegWind::SendRegistration(const std::wstring& methodCode)
{
    static constexpr struct
    {
        const wchar_t* m_code;
        wchar_t m_statusLetter;
        bool (RegWind::*m_pfnSend)();
        const FailureNotice* m_pNotice = nullptr; // null: the user has been told, or has cancelled
    } Methods[] = {
        { L";MDR", L'M', &RegWind::SendByModem, &ModemNotice }, // also for a code that nobody knows
        { L";EMR", L'E', &RegWind::SendByEmail },
        { L";BRR", L'B', &RegWind::PrintMailForm },
        { L";FMR", L'X', &RegWind::PrintFaxForm },
        { L";RPC", L'R', &RegWind::SendByXmlRpc, &InternetNotice },
    };
    FieldList choices = m_lists[SetFields];
    choices.Merge(m_lists[Alternatives]);
    const std::wstring code = methodCode.empty() ? choices.GetValue(";MTH") : methodCode;
    bool isSent = code == L";WEB";
    wchar_t letter = L'F';
    const FailureNotice* notice = nullptr;
    if (!isSent)
    {
        const auto found = std::ranges::find_if(Methods, [&](const auto& m) { return code == m.m_code; });
        const auto& method = found == std::end(Methods) ? Methods[0] : *found;
        g_isCancelled = false;
        m_hasServerTurnedPage = false;
        SetTopmost(false);
        isSent = (this->*method.m_pfnSend)();
        SetTopmost(true);
        if (!isSent && !g_isCancelled)
        {
            const std::wstring& backup = m_settings.m_backupMethod;
            if (!methodCode.empty() || backup.empty() || backup == code)
                notice = method.m_pNotice;
            else if (AltRegMethodDlg(AltRegMethodDlg::DefaultTemplate, Handle()).RunModal() == IDOK)
                return SendRegistration(backup);
        }
        if (isSent)
        {
            letter = method.m_statusLetter;
            FireEvent(WindowEvent::Registered);
            isSent = !m_hasServerTurnedPage; // else it goes on there
        }
        if (isSent)
            ShowSuccessPage();
        if (letter == L'R')
            OpenThankYouPage();
    }
    SetRegStatus(letter);
    SaveDataFile();
    if (notice)
        ShowNotice(Handle(), *notice, m_pMethodPage != nullptr);
    return isSent;
}

void RegWind::SetRegStatus(wchar_t letter)
{
    SetupProductKey();
    WriteRegStatus(letter);
    m_statusLetter = letter;
}

void RegWind::ShowSuccessPage()
{
    if (m_settings.m_successPage == "QUIT")
        PostQuitMessage(0);
    else
        ShowPage(FindPage(m_settings.m_successPage).value_or(GetPageCount() - 1));
}

// What is sent --------------------------------------------------------------------------------------------

void RegWind::ExcludeFields(FieldList& list) const
{
    for (const Field& field : m_unchecked)
        list.Remove(field.m_tag);
}

FieldList RegWind::GetProductFields() const
{
    FieldList fields = m_lists[Headers];
    EmptyNilFields(fields);
    ExcludeFields(fields);
    return WithoutPasswords(fields);
}

FieldList RegWind::GatherSendFields() const
{
    FieldList fields = GetProductFields();
    fields.Merge(m_lists[SetFields]);
    fields.Merge(m_lists[Alternatives]);
    CompleteFields(fields);
    return WithoutPasswords(fields);
}

// Blank and derived values.
void RegWind::CompleteFields(FieldList& fields) const
{
    EmptyNilFields(fields);
    for (Field& field : fields)
        if (field.m_value.empty())
            field.m_value = m_lists[Blanks].GetValue(field.m_tag);
    for (Field derived : m_lists[Derived])
    {
        SubstituteFieldsInPlace(derived.m_value, false);
        fields.SetField(derived);
    }
    ExcludeFields(fields);
}

// Ways to send it -----------------------------------------------------------------------------------------

bool RegWind::SendByXmlRpc()
{
    std::wstring registration;
    GatherSendFields().WriteTagged(registration, L'\t', FieldList::SkipInternal);

    bool isSent;
    {
        StatusDialog status(Handle());
        status.SetIcon(StatusDialog::InternetIcon);
        StreamRPCToNet server(&status.GetStatusText());
        isSent = server.Connect(m_settings.m_redirectUrl);
        if (isSent)
        {
            server.ShowStatusText(L"Sending your information.", 5);
            isSent = server.SendRegistration(registration);
        }
        if (isSent)
        {
            server.ShowStatusText(L"Receiving information.", 6);
            server.ShowStatusText(L"Registration sent...closing connection.", 7);
            HandleRegCommand(server.GetResult());
        }
        else
            server.ShowStatusText(L"Internet send failed.", 8);
        server.ShowStatus(L"");
    }
    if (!isSent)
        FireEvent(WindowEvent::SendingFailed);
    return isSent;
}

// The server's answer: a command, a colon and its argument.
void RegWind::HandleRegCommand(const std::wstring& answer)
{
    const std::size_t colon = answer.find(L':');
    if (colon != answer.npos && LowerCase(answer.substr(0, colon)) == L"newthanks")
        m_thankYouAddress = answer.substr(colon + 1);
}

void RegWind::OpenThankYouPage()
{
    const GVStringList* const list = FindList(L"thankyouURLs");
    std::wstring address = m_thankYouAddress;
    if (address.empty() && list && !list->m_items.empty())
        address = list->m_items.front();
    SubstituteFieldsInPlace(address, true);
    if (const std::size_t id = address.find(L"%u"); id != address.npos)
        address.replace(id, 3, EncodeFields(m_settings.m_fieldCode, WithoutPasswords(m_lists[SetFields])));
    if (!IsWebAddress(address))
        return;
    OpenAddress(address);
    Quit(); // once the command has been carried out
}

bool RegWind::SendByModem()
{
    FieldList fields = GatherSendFields();
    if (const GVWind* const modem = FindByTag("_MDM"))
        fields.SetField("CmDv", modem->GetValue());
    std::optional<std::vector<RemoteCommand>> commands;
    {
        StatusDialog status(Handle());
        commands = RegisterByModem(GetProductFields(), fields, status);
    }
    SetForegroundWindow(Handle());
    if (!commands)
    {
        if (!g_isCancelled)
            FireEvent(WindowEvent::SendingFailed);
        return false;
    }
    for (const RemoteCommand& command : *commands)
        ApplyRemoteCommand(command.m_command, command.m_tag, command.m_text);
    return true;
}

bool RegWind::SendByEmail()
{
    const FieldList fields = GatherSendFields();
    const std::string body = Narrow(Message(L"Please do not edit this file. \nDo not remove >BeginFields, "
                                            L">EndFields tags.  \n\nThank you.\n\n",
                                            9),
                                    CP_UTF8) +
                             MakeBase64Section(fields);
    const std::wstring& recipient = m_settings.m_mailRecipient;
    MAPIMailer mailer;
    std::wstring path;
    if (!m_settings.m_usesMailClient || !mailer.IsAvailable())
    {
        path = AskForFile(Handle(), ExpandText(Message(L"EMail to %s.txt", 11), { recipient }));
        if (path.empty())
            return false;
        if (!WriteWholeFile(path, body))
        {
            ShowMessage(NotSentMessage());
            return false;
        }
    }
    if (!m_settings.m_usesMailClient)
    {
        ShowMessage(ExpandText(Message(L"The file %%s has been saved.\n\n"
                                       L"Please attach this file to an email and send the email to %s",
                                       8),
                               { path, recipient }));
        return true;
    }

    const std::wstring name = m_lists[SetFields].GetValue("LNAM");
    const std::wstring sender = name.empty() ? L"Unknown" : name;
    mailer.SetAddresses(sender, recipient, sender + L' ' + fields.GetValue("PROD") + L" Registration");
    mailer.SetBody(body);
    const bool isSent = mailer.Send();
    if (!isSent)
        ShowMessage(NotSentMessage());
    return isSent;
}

bool RegWind::PrintForm(bool isMailForm)
{
    FieldList fields = GatherSendFields();
    AddOutputOrderFields(fields);
    const CPrintMeView form(fields, isMailForm);
    if (!form.HasRoom())
        ShowMessage(NotSentMessage());
    return form.Print(Handle());
}

void RegWind::AddOutputOrderFields(FieldList& list) const
{
    for (const Field& field : m_outputOrder)
        if (!list.Find(field.m_tag))
            list.SetField(field);
    list.Reorder(m_outputOrder);
}

// After sending, or instead -------------------------------------------------------------------------------

void RegWind::OnRegistered()
{
    if (m_pProductList)
        MarkItemRegistered(m_lists[Headers], *m_pProductList);
    WritePrivatePrefFile({ L"SRNM" });
    DeleteReminder(GetReminder().m_name);
    if (m_settings.m_cleanup & RegSettings::AfterSending)
        Uninstall();
}

// The fields with these tags go into a file of another program, if the command line names one.
void RegWind::WritePrivatePrefFile(const std::vector<std::wstring>& tags) const
{
    const std::wstring path = m_lists[Headers].GetValue("pvPR");
    if (path.empty())
        return;
    FieldList fields;
    for (const std::wstring& tag : tags)
        fields.SetField(FourCharCode(tag), m_lists[SetFields].GetValue(FourCharCode(tag)));
    std::wstring text;
    WithoutPasswords(fields).WriteTagged(text, L'\r');
    WritePrefFile(path, text);
}

ReminderShortcut RegWind::GetReminder() const
{
    ReminderShortcut reminder{ m_settings.m_reminderTitle, m_parameterText, m_settings.m_productNameTag };
    SubstituteFieldsInPlace(reminder.m_name, false);
    return reminder;
}

// False: the user registers after all.
bool RegWind::OnCancelRegistration(bool isReminderOnly)
{
    SetupProductKey();
    const int chosenTemplate = m_settings.m_reminderDialog;
    CancelRegMgr dialog(chosenTemplate ? chosenTemplate : CancelRegMgr::DefaultTemplate, Handle(),
                        GetReminder(), m_settings.m_reminderDays);
    if (m_statusLetter)
        dialog.SetStatusLetter(m_statusLetter);
    if (isReminderOnly)
        dialog.HideCancel();
    const CancelRegMgr::Outcome outcome = dialog.Ask();
    if (outcome == CancelRegMgr::Outcome::Exit && (m_settings.m_cleanup & RegSettings::AfterRefusal))
        Uninstall();
    return outcome != CancelRegMgr::Outcome::RegisterNow;
}

void RegWind::Uninstall()
{
    RemoveProgram();
    DeleteRegistryKeys();
    if (m_settings.m_cleanup & RegSettings::WithDataFile)
        PurgeDataFile(m_dataFileName);
}
