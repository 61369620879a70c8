#include "registration/wizard/UpdatedScript.h"

#include "appkit/Files.h"
#include "appkit/Text.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/WizardNames.h"
#include "registration/survey/Versions.h"

#include <random>
#include <shlobj.h>

namespace
{
std::wstring GetFolder()
{
    return GetRegisteredProduct().m_key.GetString(UpdatesValue).value_or(std::wstring());
}

std::wstring GetScriptPath(const std::wstring& folder)
{
    return folder + L"\\pages" + GetInterfaceLanguage().Text() + L".dat";
}

// In UTF-16 with a byte-order mark: scripts are written in all alphabets.
bool WriteScript(const std::wstring& folder, const std::wstring& script)
{
    const std::wstring text = (script.starts_with(L'\xFEFF') ? L"" : L"\xFEFF") + script;
    if (!HasTrustedOwner(folder))
        return false;
    if (WriteWholeFile(GetScriptPath(folder),
                       { reinterpret_cast<const char*>(text.data()), text.size() * sizeof(wchar_t) }))
        return true;
    DeleteFileW(GetScriptPath(folder).c_str()); // a part of a script is worse than none
    return false;
}

// Where programs keep data for all users. Before Windows 2000 and Me there was no such place.
int GetDataFolderId()
{
    constexpr DWORD ShellWithUserData = 0x00040047;
    if (IsWindowsVersionAtLeast(4, 90, 5, 0, 0))
        return CSIDL_COMMON_APPDATA;
    return GetDllVersion(L"shell32.dll") >= ShellWithUserData ? CSIDL_APPDATA : CSIDL_WINDOWS;
}

// Empty when it cannot be made.
std::wstring MakeFolder(const FieldList& fields)
{
    wchar_t root[MAX_PATH];
    if (SHGetFolderPathW(nullptr, GetDataFolderId(), nullptr, SHGFP_TYPE_CURRENT, root) != S_OK)
        return {};
    const std::wstring product =
        std::wstring(root) + L'\\' + WizardFolder + L"\\Updates\\" + fields.GetValue("PROD");
    SHCreateDirectoryExW(nullptr, product.c_str(), nullptr);
    const std::wstring folder =
        product + L'\\' + Format(L"%s-%03X", fields.GetValue("BlVr").c_str(), std::random_device()() % 1000);
    return CreateDirectoryW(folder.c_str(), nullptr) ? folder : L"";
}
}

std::optional<std::wstring> ReadUpdatedScript()
{
    const std::wstring folder = GetFolder();
    const std::optional<std::string> bytes =
        HasTrustedOwner(folder) ? ReadTrustedFile(GetScriptPath(folder)) : std::nullopt;
    return bytes ? std::optional(DecodeScriptFile(*bytes)) : std::nullopt;
}

bool StoreUpdatedScript(const std::wstring& script, const FieldList& fields)
{
    if (GetFolder().empty() && GetRegisteredProduct().m_key.GetValue(UpdatesValue))
        return false; // an empty value keeps updates off this machine
    if (WriteScript(GetFolder(), script))
        return true;
    const std::wstring folder = MakeFolder(fields); // the old one is gone or another user's, if there was one
    return WriteScript(folder, script) && GetRegisteredProduct().m_key.SetString(UpdatesValue, folder);
}
