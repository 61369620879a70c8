#include "registration/wizard/src/UpdateWorker.h"

#include "registration/fields/LangCode.h"
#include "registration/transport/Servers.h"
#include "registration/transport/XmlRpcCall.h"

#include <bit>
#include <cstring>
#include <thread>

namespace
{
constexpr int ClientRevision = 374;
constexpr int NoUpdateFault = 801;

struct InternetCloser
{
    void operator()(HINTERNET handle) const { CloseInternetHandle(handle); }
};
using InternetHandle = std::unique_ptr<void, InternetCloser>;

std::wstring ToText(const std::string& utf16)
{
    std::wstring text(utf16.size() / sizeof(wchar_t), L'\0');
    std::memcpy(text.data(), utf16.data(), text.size() * sizeof(wchar_t));
    return text.c_str(); // up to the first zero character
}

int GetChecksum(const std::wstring& text)
{
    std::uint32_t sum = 0;
    for (const wchar_t c : text)
        for (const unsigned byte : { c & 0xFF, c >> 8 })
            sum = std::rotl(sum + byte, 1);
    return static_cast<int>(sum);
}
}

UpdateWorker::UpdateWorker(const FieldList& fields, HWND dialog)
    : m_fields(fields), m_language(GetInterfaceLanguage().Text()), m_dialog(dialog)
{
}

std::shared_ptr<UpdateWorker> UpdateWorker::Start(const FieldList& fields, HWND dialog)
{
    GetServers(); // read on this thread
    const std::shared_ptr<UpdateWorker> worker(new UpdateWorker(fields, dialog));
    std::thread([worker] { worker->Run(); }).detach();
    return worker;
}

void UpdateWorker::Step(int percent, UpdateText text)
{
    m_percent += percent;
    if (!m_isStopped)
        PostMessageW(m_dialog, ProgressMessage, static_cast<WPARAM>(text), m_percent);
}

void UpdateWorker::Run()
{
    const UpdateText result = FetchScript();
    if (result == UpdateText::NoUpdates)
        m_percent = 100;
    Step(0, result);
    if (!m_isStopped)
        PostMessageW(m_dialog, m_script.empty() ? FinishedMessage : UpdateReadyMessage, 0, 0);
}

// The text to end with. Only a script that has come whole is kept.
UpdateText UpdateWorker::FetchScript()
{
    Step(0, UpdateText::Libraries);
    const std::optional<WebUrl> url = SplitConfidentialUrl(GetServers().m_updates);
    if (!url)
        return UpdateText::NoConnection;
    Step(5, UpdateText::Libraries);
    if (g_winInet.InternetAttemptConnect(0) != ERROR_SUCCESS)
        return UpdateText::NoConnection;
    Step(5, UpdateText::Connecting);
    const InternetHandle session(
        g_winInet.InternetOpenW(L"Enrolla", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0));
    if (!session)
        return UpdateText::NoConnection;
    Step(5, UpdateText::Connecting);
    const InternetHandle connection(g_winInet.InternetConnectW(
        session.get(), url->m_host.c_str(), url->m_port, nullptr, nullptr, INTERNET_SERVICE_HTTP, 0, 0));
    if (!connection)
        return UpdateText::NoConnection;
    Step(5, UpdateText::Checking);

    XmlRpcCall check(connection.get(), url->m_path, L"appUpdateCheck", url->m_isSecure);
    check.AddIntParam(ClientRevision);
    for (const FourCharCode tag : { FourCharCode("PROD"), FourCharCode("BlVr"), FourCharCode("VERS") })
        check.AddStringParam(m_fields.GetValue(tag));
    check.AddStringParam(m_language);
    if (!check.Call(false))
        return check.GetErrorCode() == NoUpdateFault ? UpdateText::NoUpdates : UpdateText::Failed;
    Step(10, UpdateText::Downloading);
    std::wstring id;
    if (m_isStopped || !check.GetStringResult(id))
        return UpdateText::NoUpdates;

    XmlRpcCall download(connection.get(), url->m_path, L"appUpdateDownload", url->m_isSecure);
    download.AddStringParam(id);
    if (!download.Call(false))
        return UpdateText::DownloadFailed;
    Step(30, UpdateText::Downloading);
    std::string bytes;
    if (m_isStopped || !download.GetBase64Result(bytes))
        return UpdateText::NoUpdates;

    XmlRpcCall verification(connection.get(), url->m_path, L"appUpdateChecksum", url->m_isSecure);
    verification.AddStringParam(id);
    if (!verification.Call(false))
        return UpdateText::DownloadFailed;
    Step(7, UpdateText::Verifying);
    int checksum;
    if (!verification.GetIntResult(checksum))
        return UpdateText::NoUpdates;
    const std::wstring script = ToText(bytes);
    if (checksum != GetChecksum(script))
        return UpdateText::VerificationFailed;
    if (script.empty())
        return UpdateText::NoUpdates;
    m_script = script;
    m_percent += 18;
    return UpdateText::Processing;
}
