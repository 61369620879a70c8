#pragma once

#include <cstdarg>
#include <cstdio>

// Every engine message goes through one of these three functions. They are plain globals, replaced only
// during start-up, before any worker thread runs; the functions themselves may be called from any thread.

#define PRINTF_LIKE(formatIndex) __attribute__((format(__MINGW_PRINTF_FORMAT, formatIndex, formatIndex + 1)))

// Warnings and errors that the program survives.
extern void (*LogHook)(const char* format, ...) PRINTF_LIKE(1);

// Errors that it does not survive. Never returns. Call it through FATAL, which notes the place.
extern void (*FatalHook)(const char* format, ...) __attribute__((noreturn)) PRINTF_LIKE(1);

// Reports a failed assertion.
extern int (*AssertHook)(const char* file, int line);

// Where the last fatal error was raised; the fatal-error screen prints it.
struct FatalLocation
{
    int m_line;
    const char* m_file;
};
extern FatalLocation g_fatalLocation;

#define FATAL(...) (g_fatalLocation = { __LINE__, __FILE__ }, FatalHook(__VA_ARGS__))

// The defaults write to the debugger output and to standard output; a message is cut to 1023 characters.
void DefaultLog(const char* format, ...) PRINTF_LIKE(1);
[[noreturn]] void DefaultFatal(const char* format, ...) PRINTF_LIKE(1);
int DefaultAssert(const char* file, int line);

// Formats as DefaultLog does, for hooks of one's own.
void WriteLogV(const char* format, va_list arguments);

// The shared empty function: the default of every callback slot that has no function of its own, whatever
// its signature. Slots of one signature hold the same address, so they can be compared with NullFunc.
namespace Detail
{
template<class Result, class... Args>
Result EmptyFunction(Args...)
{
    return Result();
}

template<class Result, class... Args>
Result EmptyVariadicFunction(Args..., ...)
{
    return Result();
}

template<class Result, class... Args>
using FunctionPointer = Result (*)(Args...);
template<class Result, class... Args>
using VariadicFunctionPointer = Result (*)(Args..., ...);
}

struct NullFunction
{
    template<class Result, class... Args>
    constexpr operator Detail::FunctionPointer<Result, Args...>() const
    {
        return &Detail::EmptyFunction<Result, Args...>;
    }
    template<class Result, class... Args>
    constexpr operator Detail::VariadicFunctionPointer<Result, Args...>() const
    {
        return &Detail::EmptyVariadicFunction<Result, Args...>;
    }
};
inline constexpr NullFunction NullFunc;
