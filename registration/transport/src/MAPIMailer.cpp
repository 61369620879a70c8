#include "registration/transport/MAPIMailer.h"

#include "appkit/Text.h"
#include "registration/fields/StringTables.h"

#include <mapi.h>
#include <windows.h>

namespace
{
constexpr wchar_t MailLibrary[] = L"MAPI32.DLL";
constexpr std::size_t MaxLength = 256;

// Null, and the user told why, when there is none.
LPMAPISENDMAIL GetSendMail()
{
    static const HMODULE s_library = LoadLibraryW(MailLibrary);
    const auto sendMail = s_library ? reinterpret_cast<LPMAPISENDMAIL>(
                                          reinterpret_cast<void*>(GetProcAddress(s_library, "MAPISendMail")))
                                    : nullptr;
    if (!sendMail)
        MessageBoxW(GetActiveWindow(),
                    s_library ? L"Mail system DLL is invalid." : L"Unable to load mail system support.",
                    nullptr, MB_OK | MB_ICONEXCLAMATION);
    return sendMail;
}
}

bool MAPIMailer::IsAvailable()
{
    if (m_isAvailable < 0)
        m_isAvailable = GetProfileIntW(L"MAIL", L"MAPI", 0) != 0 &&
                        SearchPathW(nullptr, MailLibrary, nullptr, 0, nullptr, nullptr) != 0;
    return m_isAvailable;
}

void MAPIMailer::SetAddresses(const std::wstring& senderName, const std::wstring& recipientAddress,
                              const std::wstring& subject)
{
    m_sender = senderName.substr(0, MaxLength);
    m_recipient = recipientAddress.substr(0, MaxLength);
    m_subject = subject.substr(0, MaxLength);
}

bool MAPIMailer::Send()
{
    if (!IsAvailable() || m_sender.empty() || m_recipient.empty() || m_subject.empty())
        return false;
    const LPMAPISENDMAIL sendMail = GetSendMail();
    if (!sendMail)
        return false;

    std::string sender = Narrow(m_sender);
    std::string recipient = Narrow(m_recipient);
    std::string address = "SMTP:" + recipient;
    std::string subject = Narrow(m_subject);
    std::string type = "IPM.Note";
    std::string date = "1998/03/15 10:12"; // mail programs put the real one in its place
    MapiRecipDesc from = { 0, MAPI_ORIG, sender.data(), nullptr, 0, nullptr };
    MapiRecipDesc to = { 0, MAPI_TO, recipient.data(), address.data(), 0, nullptr };
    MapiMessage message = {};
    message.lpszSubject = subject.data();
    message.lpszNoteText = m_body.data();
    message.lpszMessageType = type.data();
    message.lpszDateReceived = date.data();
    message.lpOriginator = &from;
    message.nRecipCount = 1;
    message.lpRecips = &to;

    const HWND focus = GetFocus();
    const HWND owner = GetActiveWindow();
    EnableWindow(owner, FALSE);
    SetFocus(nullptr);
    const ULONG result = sendMail(0, reinterpret_cast<ULONG_PTR>(owner), &message, MAPI_LOGON_UI, 0);
    ReleaseCapture();
    EnableWindow(owner, TRUE);
    SetActiveWindow(owner);
    SetFocus(focus);

    if (result != SUCCESS_SUCCESS && result != MAPI_USER_ABORT && result != MAPI_E_LOGIN_FAILURE)
        MessageBoxW(owner, StringTableMgr::GetText(L"Email submission attempt failed.", 16, "RGWN").c_str(),
                    nullptr, MB_OK | MB_ICONEXCLAMATION);
    return result == SUCCESS_SUCCESS;
}
