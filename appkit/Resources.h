#pragma once

#include <optional>
#include <span>
#include <string>
#include <windows.h>

// The running program's own resources. Resource names here may also be numbers: MAKEINTRESOURCEW(id).

// The string resource in the language that Windows chooses for the user; empty when there is none.
std::wstring LoadText(UINT id);

// The string resource in one language. A table kept under the primary language alone (German as 7) answers
// for all its countries. No text when that language has no table with this id; an id that its table leaves
// out gives an empty text.
std::optional<std::wstring> LoadText(UINT id, LANGID language);

// A resource's bytes, which last as long as the program; empty when there is none. Binary types of one's own
// are named by text ("TEXT", "FONTS"), Windows' own by number.
std::span<const unsigned char> LoadData(const wchar_t* type, const wchar_t* name);
