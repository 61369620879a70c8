#include "registration/transport/HubwellClient.h"

#include "appkit/Text.h"
#include "registration/fields/StringTables.h"
#include "registration/transport/XmlRpcCall.h"

#include <xmlrpc.h>

namespace
{
constexpr int RefusedFault = 100; // its text says why

const wchar_t* const s_texts[] = {
    L"",
    L"Checking for Internet connection.",
    L"Unable to open an Internet connection.",
    L"Attempting to connect to Internet.",
    L"",
    L"Validating your Orvo Master Account info.",
    L"Downloading Orvo Master Account details.",
    L"Closing connection.",
    L"Orvo Master Account lookup failed.",
    L"Error",
    L"",
    L"To complete your registration, your computer needs to go online.\n\n"
    L"Do you want to connect to the Internet?",
    L"Unable to verify Orvo Master Account info.  The error from the server was:\n\n%s",
    L"A temporary processing error occurred.  Please try again in a few minutes.",
    L"Incorrect password.",
    L"No such user.",
    L"Creating your Orvo Master Account.",
    L"Receiving result.",
    L"Your password is too short.",
    L"Your password is too long.",
    L"Password cannot contain spaces.",
    L"The email address you specified is already taken.",
    L"Your age is too young.",
    L"Your age is unrealistic.",
};

// What the service says, in the user's language where it is known.
std::wstring MapServerError(const std::wstring& text)
{
    static const struct
    {
        const wchar_t* m_error;
        int m_text;
    } s_errors[] = {
        { L"INVALID_PASSWORD", 14 },
        { L"NO_SUCH_USER", 15 },
        { L"VALIDATION_FAILED: TOO_SHORT in password", 18 },
        { L"VALIDATION_FAILED: TOO_LONG in password", 19 },
        { L"VALIDATION_FAILED: SPACES_NOT_ALLOWED in password", 20 },
        { L"VALIDATION_FAILED: DUPLICATE_VALUE in email", 21 },
        { L"VALIDATION_FAILED: TOO_YOUNG in dob", 22 },
        { L"VALIDATION_FAILED: NOT_REALISTIC in dob", 23 },
    };
    for (const auto& error : s_errors)
        if (text == error.m_error)
            return HubwellClient::GetText(error.m_text);
    return text;
}

// True when the call brought an answer. The reason of a refusal goes into the result.
bool Perform(XmlRpcCall& call, FieldList& result)
{
    call.SetHeader(L"Hubwell-RequestorID", L"Cfkzgfrqw-Srcdbir");
    if (call.Call(true))
        return true;
    if (call.GetErrorCode() == RefusedFault)
        result.SetField("EROR", MapServerError(call.GetErrorText()));
    return false;
}

std::wstring ToIsoDate(const std::wstring& monthDayYear)
{
    int numbers[3] = {};
    std::size_t start = 0;
    for (int& number : numbers)
    {
        number = _wtoi(monthDayYear.c_str() + start);
        const std::size_t slash = monthDayYear.find(L'/', start);
        start = slash == monthDayYear.npos ? monthDayYear.size() : slash + 1;
    }
    return Format(L"%04d-%02d-%02d", numbers[2], numbers[0], numbers[1]);
}
}

HubwellClient::HubwellClient(Displayer* displayer, const std::wstring& url)
    : ServerConnection(displayer, "HUBW", 11), m_url(SplitConfidentialUrl(url))
{
}

std::wstring HubwellClient::GetText(int index)
{
    return StringTableMgr::GetText(s_texts[index], index, "HUBW");
}

bool HubwellClient::Connect()
{
    return OpenSession() && m_url && ConnectTo(m_url->m_host, m_url->m_port);
}

FieldList HubwellClient::GetUserInfo(const std::wstring& email, const std::wstring& password)
{
    FieldList result;
    XmlRpcCall call(m_connection, m_url->m_path, L"getUserInfo", m_url->m_isSecure);
    call.AddStringParam(email);
    call.AddStringParam(password);
    std::map<std::wstring, std::wstring> account;
    if (!Perform(call, result) || !call.GetStructResult(account))
        return result;

    const auto flag = [&account](const wchar_t* name)
    { return _wcsicmp(account[name].c_str(), L"true") == 0 ? L"1" : L"0"; };
    std::wstring language = account.contains(L"language") ? account[L"language"] : L"EN";
    CharUpperW(language.data());
    result.SetField("BDOB", account[L"dob"]);
    result.SetField("PLNG", language);
    result.SetField("CTRY", account[L"country"]);
    result.SetField("NEMA", flag(L"globalOptin"));
    result.SetField("YSNL", flag(L"thirdPartyOptin"));
    result.SetField("HBID", account[L"userId"]);
    return result;
}

FieldList HubwellClient::CreateUser(const FieldList& fields)
{
    const auto flag = [&fields](FourCharCode tag)
    { return fields.GetValue(tag) == L"1" ? L"true" : L"false"; };
    const std::pair<const char*, std::wstring> members[] = {
        { "email", fields.GetValue("EMAL") },          { "password", fields.GetValue("PASS") },
        { "dob", ToIsoDate(fields.GetValue("BDOB")) }, { "country", fields.GetValue("CTRY") },
        { "language", fields.GetValue("PLNG") },       { "globalOptin", flag("NEMA") },
        { "thirdPartyOptin", flag("YSNL") },
    };
    const XMLRPC_VALUE account = XMLRPC_CreateVector(nullptr, xmlrpc_vector_struct);
    for (const auto& [name, value] : members)
        XMLRPC_VectorAppendString(account, name, Narrow(value, CP_UTF8).c_str(), 0);

    FieldList result;
    XmlRpcCall call(m_connection, m_url->m_path, L"createUser", m_url->m_isSecure);
    call.AddValueParam(account);
    std::wstring id;
    if (Perform(call, result) && call.GetStringResult(id))
        result.SetField("HBID", id);
    return result;
}
