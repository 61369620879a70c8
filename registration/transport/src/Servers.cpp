#include "registration/transport/Servers.h"

#include "appkit/Files.h"

#include <algorithm>

#include <windows.h>

Servers& GetServers()
{
    const auto read = [](const wchar_t* name, const wchar_t* builtIn)
    {
        wchar_t address[1024];
        GetPrivateProfileStringW(L"Servers", name, builtIn, address, std::size(address),
                                 (ProgramFolder() + L"\\Joinwell.ini").c_str());
        return std::wstring(address);
    };
    static Servers s_servers = {
        read(L"Redirect", L"https://www.trellwick.example/droplocs/default.rpc"),
        read(L"Registration", L"https://registration.trellwick.example/xmlrpc"),
        read(L"Accounts", L"https://registration.trellwick.example/hubwell/hubwellProxy.cgi"),
        read(L"Updates", L"https://updates.trellwick.example/lookups/resUpdate/"),
        read(L"Mailbox", L"registration@trellwick.example"),
        read(L"Telephone", L"1-800-555-0140"),
        read(L"DirectTelephone", L"1-555-555-0141"),
        read(L"IdKey", L"qwmzrtkvbnhxplgdcj"),
    };
    return s_servers;
}

bool IsWebAddress(std::wstring_view address)
{
    for (const std::wstring_view scheme : { L"http://", L"https://" })
        if (CompareStringOrdinal(address.data(), static_cast<int>(std::min(address.size(), scheme.size())),
                                 scheme.data(), static_cast<int>(scheme.size()), TRUE) == CSTR_EQUAL)
            return true;
    return false;
}
