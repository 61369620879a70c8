#pragma once

#include <optional>
#include <string>
#include <string_view>

// The whole file as bytes; no value when it cannot be opened or read. Others may use it meanwhile.
std::optional<std::string> ReadWholeFile(const std::wstring& path);

// Whether a file or folder belongs to this user, the administrators or the system: to nobody, that is, who
// could gain something by what this user runs. False when it is not there.
bool HasTrustedOwner(const std::wstring& path);
// As ReadWholeFile, for a file with such an owner only.
std::optional<std::string> ReadTrustedFile(const std::wstring& path);

// Replaces the file, or creates it. It is written beside the old one first, which a failure (false) leaves
// as it was.
bool WriteWholeFile(const std::wstring& path, std::string_view bytes);

// The running program's file.
std::wstring ProgramPath();

// Its folder, without a backslash at its end.
std::wstring ProgramFolder();

// A program of Windows with its full path. By its name alone it would be looked for in other folders first.
std::wstring SystemProgram(const std::wstring& name);
