/*
 * Finds texts and raw data in the program's own resources. The first LoadText leaves the choice of
 * language to Windows, while the second looks up the table of the language it is given and tells a
 * missing block, nullopt, from a text left out of its block, which is empty.
 */
#include "appkit/Resources.h"

std::wstring LoadText(UINT id)
{
    const wchar_t* text = nullptr; // a buffer size of 0 asks for the text in place
    const int length = LoadStringW(GetModuleHandleW(nullptr), id, reinterpret_cast<wchar_t*>(&text), 0);
    // The text in place has no terminator, so its length must come along.
    return length > 0 ? std::wstring(text, length) : std::wstring();
}

std::optional<std::wstring> LoadText(UINT id, LANGID language)
{
    // Texts are stored in blocks of 16, each text behind its length.
    const HMODULE program = GetModuleHandleW(nullptr);
    const HRSRC block = FindResourceExW(program, MAKEINTRESOURCEW(6 /* RT_STRING */),
                                        MAKEINTRESOURCEW(id / 16 + 1), language);
    if (!block)
        return std::nullopt;
    const auto* text = static_cast<const wchar_t*>(LockResource(LoadResource(program, block)));
    const wchar_t* const end = text + SizeofResource(program, block) / sizeof(wchar_t);
    // Each step passes one length and its characters. Id 47 lies in block 47 / 16 + 1 = 3 behind
    // 15 others.
    for (UINT skip = id % 16; skip > 0 && text < end; --skip)
        text += 1 + *text;
    if (text >= end || text + 1 + *text > end)
        return std::wstring();
    return std::wstring(text + 1, *text);
}

std::span<const unsigned char> LoadData(const wchar_t* type, const wchar_t* name)
{
    const HMODULE program = GetModuleHandleW(nullptr);
    const HRSRC found = FindResourceW(program, name, type);
    if (!found)
        return {};
    const auto* bytes = static_cast<const unsigned char*>(LockResource(LoadResource(program, found)));
    // The bytes belong to the loaded program and are not to be freed.
    return { bytes, SizeofResource(program, found) };
}
