/*
 * Splits a command line into arguments for ParseParam, or gives back its untouched rest behind the
 * program's name.
 */
#include "appkit/CommandLine.h"

#include <shellapi.h>

void CommandLine::Parse(const wchar_t* commandLine)
{
    int count = 0;
    wchar_t** const arguments = CommandLineToArgvW(commandLine, &count);
    for (int i = 1; i < count; ++i)
    {
        const wchar_t* const text = arguments[i];
        const bool isFlag = *text == L'/' || *text == L'-';
        // isFlag counts as 1 and so skips the mark: "/s" arrives as "s", "file" stays whole.
        ParseParam(text + isFlag, isFlag, i == count - 1);
    }
    LocalFree(arguments);
}

void CommandLine::ParseParam(const std::wstring& text, bool isFlag, bool)
{
    if (!isFlag && m_fileName.empty())
        m_fileName = text;
}

std::wstring CommandLineArguments(const wchar_t* commandLine)
{
    // Quotes may stand anywhere in the program's name.
    bool isQuoted = false;
    for (; *commandLine && (isQuoted || *commandLine > L' '); ++commandLine)
        if (*commandLine == L'"')
            isQuoted = !isQuoted;
    // Tabs and other control characters count as blanks too. From "C:\My App\a.exe" /s, with its
    // quotes, /s remains.
    while (*commandLine && *commandLine <= L' ')
        ++commandLine;
    return commandLine;
}
