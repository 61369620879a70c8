#pragma once

#include <optional>
#include <string>
#include <string_view>

// The whole file as bytes; no value when it cannot be opened or read. Others may use it meanwhile.
std::optional<std::string> ReadWholeFile(const std::wstring& path);

// Replaces the file, or creates it. It is written beside the old one first, which a failure (false) leaves
// as it was.
bool WriteWholeFile(const std::wstring& path, std::string_view bytes);

// The running program's file.
std::wstring ProgramPath();

// Its folder, without a backslash at its end.
std::wstring ProgramFolder();
