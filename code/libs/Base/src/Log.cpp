/*
 * Sends log lines, fatal errors and failed asserts to the debugger through replaceable hooks; the
 * log and fatal defaults share WriteLogV, which also prints to stdout.
 */
#include "Base/Log.h"

#include <cstdlib>
#include <initializer_list>
#include <windows.h>

void (*LogHook)(const char* format, ...) = DefaultLog;
void (*FatalHook)(const char* format, ...) __attribute__((noreturn)) = DefaultFatal;
int (*AssertHook)(const char* file, int line) = DefaultAssert;
FatalLocation g_fatalLocation;

void WriteLogV(const char* format, va_list arguments)
{
    char text[1024];
    // Longer text is cut to 1023 characters and the terminating zero.
    vsnprintf(text, sizeof text, format, arguments);
    OutputDebugStringA(text);
    fputs(text, stdout);
    // _exit need not flush stdout, so a fatal message could be lost without this.
    fflush(stdout);
}

void DefaultLog(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    WriteLogV(format, arguments);
    va_end(arguments);
}

void DefaultFatal(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    WriteLogV(format, arguments);
    va_end(arguments);
    _exit(1); // other threads still run, so nothing that they use may be taken down
}

int DefaultAssert(const char* file, int line)
{
    char number[16];
    snprintf(number, sizeof number, "%d", line);
    for (const char* piece :
         { "*** ASSERT IN FILE ", file, " AT LINE ", static_cast<const char*>(number), " ***\n" })
        OutputDebugStringA(piece);
    // With no debugger attached, the breakpoint exception would normally end the process.
    if (IsDebuggerPresent())
        DebugBreak();
    return 1;
}
