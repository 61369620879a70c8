// Puts a file into a program as a resource, such as a page script: AddText PROGRAM NAME FILE [TYPE]

#include "appkit/Files.h"

#include <windows.h>

#include <shellapi.h>

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    int count = 0;
    wchar_t** const arguments = CommandLineToArgvW(GetCommandLineW(), &count);
    if (count < 4)
        return 2;
    std::string text = ReadWholeFile(arguments[3]).value_or(std::string());
    const HANDLE update = BeginUpdateResourceW(arguments[1], FALSE);
    return !UpdateResourceW(update, count > 4 ? arguments[4] : L"TEXT", arguments[2], 0, text.data(),
                            static_cast<DWORD>(text.size())) ||
           !EndUpdateResourceW(update, FALSE);
}
