#pragma once

#include <string>

// What "<$APP.NAME>" in a text stands for, such as currentyear or exedirectory; the name in any case of
// letters. Empty when there is no such value.
std::wstring GetAppVariable(const std::wstring& name);
