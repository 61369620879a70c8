#pragma once

#include <string>
#include <windows.h>

// A program's command line, read argument by argument. Programs derive from it and take what they know in
// ParseParam.
class CommandLine
{
public:
    virtual ~CommandLine() = default;

    // Calls ParseParam for each argument behind the program's name. Blanks separate arguments and double
    // quotes group them, as for every Windows program: \" is a quote of the argument's own.
    void Parse(const wchar_t* commandLine = GetCommandLineW());

    // An argument without its leading '/' or '-'; `isFlag` tells whether it had one.
    virtual void ParseParam(const std::wstring& text, bool isFlag, bool isLast);

    // The first argument that was no flag, where ParseParam of this class was reached for it.
    const std::wstring& FileName() const { return m_fileName; }

private:
    std::wstring m_fileName;
};

// The command line as it was typed, behind the program's name and the blanks after it.
std::wstring CommandLineArguments(const wchar_t* commandLine = GetCommandLineW());
