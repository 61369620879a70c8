// Takes the place of a program that a tested one starts (msiexec, an installer, the game). Writes its
// arguments as a line to the file NAME.exe.calls beside it, and ends with the number in NAME.exe.exit, else
// 0.

#include "appkit/CommandLine.h"
#include "appkit/Files.h"
#include "appkit/Text.h"

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    wchar_t name[MAX_PATH];
    GetModuleFileNameW(nullptr, name, MAX_PATH);
    const std::wstring program = name;
    const std::string calls = ReadWholeFile(program + L".calls").value_or("");
    WriteWholeFile(program + L".calls", calls + Narrow(CommandLineArguments(), CP_UTF8) + '\n');
    return std::atoi(ReadWholeFile(program + L".exit").value_or("0").c_str());
}
