#include "appkit/Files.h"

#include <windows.h>

std::optional<std::string> ReadWholeFile(const std::wstring& path)
{
    const HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return std::nullopt;
    std::optional<std::string> bytes(std::in_place);
    char part[0x10000];
    DWORD count = 0;
    bool isRead;
    while ((isRead = ReadFile(file, part, sizeof part, &count, nullptr)) && count > 0)
        bytes->append(part, count);
    CloseHandle(file);
    if (!isRead)
        return std::nullopt;
    return bytes;
}

bool WriteWholeFile(const std::wstring& path, std::string_view bytes)
{
    const std::wstring newPath = path + L".new";
    const HANDLE file = CreateFileW(newPath.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                                    FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    DWORD written = 0;
    const bool isWritten =
        WriteFile(file, bytes.data(), static_cast<DWORD>(bytes.size()), &written, nullptr) &&
        written == bytes.size();
    if (CloseHandle(file) && isWritten &&
        MoveFileExW(newPath.c_str(), path.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        return true;
    DeleteFileW(newPath.c_str());
    return false;
}

std::wstring ProgramPath()
{
    std::wstring path(MAX_PATH, L'\0');
    DWORD length;
    while ((length = GetModuleFileNameW(nullptr, path.data(), static_cast<DWORD>(path.size()))) ==
           path.size())
        path.resize(path.size() * 2);
    path.resize(length);
    return path;
}

std::wstring ProgramFolder()
{
    const std::wstring path = ProgramPath();
    return path.substr(0, path.rfind(L'\\'));
}
