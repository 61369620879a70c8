#pragma once

#include "appkit/Files.h"
#include "appkit/Registry.h"

#include <string>
#include <windows.h>

// A mail program, registered on the machine as long as the object exists.
class MailProgram
{
public:
    MailProgram() : m_library(LoadLibraryW(Path().c_str()))
    {
        *Get<char>("g_message") = 0;
        SetRegistered(true);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).SetString(nullptr, L"Test");
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients + L"\\Test").SetString(L"DLLPath", Path());
    }
    ~MailProgram()
    {
        SetRegistered(m_wasRegistered);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).DeleteValue(nullptr);
        RegistryKey::Create(HKEY_LOCAL_MACHINE, Clients).DeleteSubKey(L"Test");
    }

    void SetRegistered(bool isRegistered) const
    {
        WriteProfileStringW(L"MAIL", L"MAPI", isRegistered ? L"1" : L"0");
    }
    void Answer(ULONG result) const { *Get<ULONG>("g_answer") = result; }
    std::string Message() const { return Get<char>("g_message"); }

private:
    template<class Type>
    Type* Get(const char* name) const
    {
        return reinterpret_cast<Type*>(reinterpret_cast<void*>(GetProcAddress(m_library, name)));
    }

    static std::wstring Path() { return ProgramFolder() + L"\\MailProgram.dll"; }

    inline static const std::wstring Clients = L"Software\\Clients\\Mail";

    bool m_wasRegistered = GetProfileIntW(L"MAIL", L"MAPI", 0) != 0;
    HMODULE m_library;
};
