/*
 * Reads and writes whole files, judges a file by its owner and finds the paths of the program and
 * of system programs. Both readers go through Read, which opens the file once and, on request,
 * checks the owner on that same handle before it takes a byte. WriteWholeFile fills a second file
 * beside the target and then moves it over the target, so a failed write leaves the old content.
 * Failures come back as nullopt or false, without a reason.
 */
#include "appkit/Files.h"

#include <windows.h>

#include <aclapi.h>

namespace
{
bool IsThisUser(PSID sid)
{
    HANDLE token;
    if (!OpenProcessToken(GetCurrentProcess(), TOKEN_QUERY, &token))
        return false;
    // The answer is a TOKEN_USER whose Sid points to bytes stored behind it in the same buffer, so
    // room for the longest possible SID follows the structure.
    struct
    {
        TOKEN_USER m_user;
        BYTE m_sid[SECURITY_MAX_SID_SIZE];
    } answer;
    DWORD size;
    const bool isKnown = GetTokenInformation(token, TokenUser, &answer, sizeof answer, &size);
    CloseHandle(token);
    return isKnown && EqualSid(sid, answer.m_user.User.Sid);
}

bool IsOwnerTrusted(HANDLE file)
{
    PSID owner;
    PSECURITY_DESCRIPTOR descriptor;
    if (GetSecurityInfo(file, SE_FILE_OBJECT, OWNER_SECURITY_INFORMATION, &owner, nullptr, nullptr, nullptr,
                        &descriptor) != ERROR_SUCCESS)
        return false;
    // The owner points into the descriptor, so the descriptor is freed only after these tests. A
    // file without an owner fails them.
    const bool isTrusted =
        owner && (IsThisUser(owner) || IsWellKnownSid(owner, WinBuiltinAdministratorsSid) ||
                  IsWellKnownSid(owner, WinLocalSystemSid));
    LocalFree(descriptor);
    return isTrusted;
}

// The owner is asked of the open file, which nobody can exchange any more.
std::optional<std::string> Read(const std::wstring& path, bool checksOwner)
{
    const HANDLE file = CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return std::nullopt;
    std::optional<std::string> bytes(std::in_place);
    char part[0x10000];
    DWORD count = 0;
    // A refused owner makes this false, which skips the loop and yields nullopt with nothing read.
    bool isRead = !checksOwner || IsOwnerTrusted(file);
    // A successful read of 0 bytes is the end of the file; a failed read clears isRead, and the
    // part gathered so far is dropped. A file of 100000 bytes takes reads of 65536, 34464 and 0.
    while (isRead && (isRead = ReadFile(file, part, sizeof part, &count, nullptr)) && count > 0)
        bytes->append(part, count);
    CloseHandle(file);
    if (!isRead)
        return std::nullopt;
    return bytes;
}
}

std::optional<std::string> ReadWholeFile(const std::wstring& path)
{
    return Read(path, false);
}

std::optional<std::string> ReadTrustedFile(const std::wstring& path)
{
    return Read(path, true);
}

bool HasTrustedOwner(const std::wstring& path)
{
    // FILE_FLAG_BACKUP_SEMANTICS lets a folder be opened as well as a file, and READ_CONTROL is
    // enough to ask for the owner.
    const HANDLE file = CreateFileW(path.c_str(), READ_CONTROL, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_BACKUP_SEMANTICS, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    const bool isTrusted = IsOwnerTrusted(file);
    CloseHandle(file);
    return isTrusted;
}

bool WriteWholeFile(const std::wstring& path, std::string_view bytes)
{
    const std::wstring newPath = path + L".new";
    const HANDLE file = CreateFileW(newPath.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                                    FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    DWORD written = 0;
    // An empty text counts as written when 0 bytes were taken.
    const bool isWritten =
        WriteFile(file, bytes.data(), static_cast<DWORD>(bytes.size()), &written, nullptr) &&
        written == bytes.size();
    // The new file is open without sharing, so it must be closed before it can be moved. If any of
    // the three steps fails, it is deleted below.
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
    // A result equal to the buffer's size means that the path was cut off, so the buffer grows
    // from 260 to 520 characters and so on. A failure returns 0 and ends in an empty path.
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

std::wstring SystemProgram(const std::wstring& name)
{
    wchar_t folder[MAX_PATH] = L"";
    GetSystemDirectoryW(folder, MAX_PATH);
    return folder + (L'\\' + name);
}
