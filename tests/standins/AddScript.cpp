// Puts a page script into a copy of the registration wizard: AddScript PROGRAM LANGUAGE SCRIPT
// The script is a file in UTF-8.

#include "appkit/CommandLine.h"
#include "appkit/Files.h"
#include "appkit/Text.h"

#include <shellapi.h>

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    int count = 0;
    wchar_t** const arguments = CommandLineToArgvW(GetCommandLineW(), &count);
    if (count != 4)
        return 2;
    const std::wstring name = std::wstring(L"PAGES") + arguments[2];
    std::wstring script = L'\xFEFF' + Widen(ReadWholeFile(arguments[3]).value_or(std::string()), CP_UTF8);
    const HANDLE update = BeginUpdateResourceW(arguments[1], FALSE);
    return !UpdateResourceW(update, L"TEXT", name.c_str(), 0, script.data(),
                            static_cast<DWORD>(script.size() * sizeof(wchar_t))) ||
           !EndUpdateResourceW(update, FALSE);
}
