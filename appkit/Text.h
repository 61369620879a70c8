#pragma once

#include <cstdarg>
#include <string>
#include <string_view>
#include <windows.h>

// UTF-16 texts are std::wstring throughout the installer and the registration wizard.

// Formats with the platform's wide meaning: %s takes a wide string, %S a narrow one.
std::wstring Format(const wchar_t* format, ...);
std::wstring FormatV(const wchar_t* format, va_list arguments);

std::wstring Widen(std::string_view text, UINT codePage = CP_ACP);
std::string Narrow(std::wstring_view text, UINT codePage = CP_ACP);

std::wstring LowerCase(std::wstring text);
