#pragma once

#include <string>
#include <string_view>

// Looks for a switch anywhere in a program's arguments and copies its value: a text in double quotes (two of
// them stand for one) or everything up to the next blank, cut to `size` - 1 characters. Without a value
// `value` stays as it is; another switch of the installer's programs is no value.
bool GetSwitch(std::wstring_view arguments, std::wstring_view name, std::wstring* value = nullptr,
               size_t size = 0);

// The value as GetSwitch reads it back whole: in quotes where it needs them.
std::wstring QuoteSwitchValue(const std::wstring& value);

// Makes the folder of the property INSTALLLOCATION, if msiexec's arguments hold it, end in a backslash. They
// never grow beyond `maxLength` characters.
void EndInstallLocation(std::wstring& arguments, size_t maxLength);
