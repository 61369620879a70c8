/*
 * Formats texts, converts them between wide characters and a code page, and lowers their case.
 * Formatting and conversion both run twice, first to learn the length and then to fill a string of
 * just that size. A format or conversion that fails gives an empty text.
 */
#include "appkit/Text.h"

std::wstring FormatV(const wchar_t* format, va_list arguments)
{
    // Measured first: the C runtime's own functions, not the compiler's replacements, read %s as wide.
    va_list measured;
    // Measuring uses up an argument list, so it works on a copy and leaves the original for the
    // formatting.
    va_copy(measured, arguments);
    const int length = _vscwprintf(format, measured);
    va_end(measured);
    if (length <= 0)
        return {};
    std::wstring text(length, L'\0');
    // The extra character is the terminator, which lands on the one that the string keeps behind
    // its text.
    _vsnwprintf(text.data(), length + 1, format, arguments);
    return text;
}

std::wstring Format(const wchar_t* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::wstring text = FormatV(format, arguments);
    va_end(arguments);
    return text;
}

std::wstring Widen(std::string_view text, UINT codePage)
{
    const int size = static_cast<int>(text.size());
    // With the size given, no terminator is expected or counted. Empty text or a failure gives 0,
    // and the second call then has nothing to fill.
    std::wstring wide(MultiByteToWideChar(codePage, 0, text.data(), size, nullptr, 0), L'\0');
    MultiByteToWideChar(codePage, 0, text.data(), size, wide.data(), static_cast<int>(wide.size()));
    return wide;
}

std::string Narrow(std::wstring_view text, UINT codePage)
{
    const int size = static_cast<int>(text.size());
    std::string narrow(WideCharToMultiByte(codePage, 0, text.data(), size, nullptr, 0, nullptr, nullptr),
                       '\0');
    WideCharToMultiByte(codePage, 0, text.data(), size, narrow.data(), static_cast<int>(narrow.size()),
                        nullptr, nullptr);
    return narrow;
}

std::wstring LowerCase(std::wstring text)
{
    CharLowerBuffW(text.data(), static_cast<DWORD>(text.size()));
    return text;
}
