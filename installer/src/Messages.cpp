#include "installer/Messages.h"

#include "appkit/Resources.h"
#include "appkit/Text.h"

std::wstring LoadMessage(UINT id, LANGID language)
{
    for (const LANGID tried : { language ? language : LANGID(1), LANGID(2057), LANGID(4105) })
        if (const auto text = LoadText(id, tried))
            return *text;
    return {};
}

std::wstring LoadMessage(UINT id, LANGID language, const std::wstring& placeholder, const std::wstring& value)
{
    std::wstring text = LoadMessage(id, language);
    if (const size_t place = text.find(placeholder); place != text.npos)
        text.replace(place, placeholder.size(), value);
    return text;
}

int ShowMessage(HWND owner, const std::wstring& text, const std::wstring& caption, UINT type)
{
    const int button =
        MessageBoxW(owner ? owner : GetForegroundWindow(), text.c_str(), caption.c_str(), type);
    // The foreground window may be another program's. When it closes, the message goes with it.
    return button > 0 ? button : MessageBoxW(nullptr, text.c_str(), caption.c_str(), type);
}

int ShowDiscPrompt(const InstallerPaths& paths, LANGID language, const std::wstring& displayName)
{
    const std::wstring text =
        Format(LoadMessage(MessageInsertDisc, language).c_str(),
               displayName.empty() ? L"1" : displayName.c_str(), paths.m_programFolder[0]);
    // Without an owner: the window in front may be another program's, which would be locked meanwhile.
    return MessageBoxW(nullptr, text.c_str(), displayName.empty() ? L" " : displayName.c_str(), MB_OKCANCEL);
}

bool VerifyPresence(InstallerPaths& paths, const std::wstring& file, UINT quitQuestion, LANGID language,
                    const std::wstring& displayName)
{
    paths.m_log.Write(L"Verifying presence of: " + file);
    paths.m_log.Flush();
    while (!FileExists(paths.m_programFolder, file))
    {
        if (ShowDiscPrompt(paths, language, displayName) != IDCANCEL)
            continue;
        if (ShowMessage(nullptr, LoadMessage(quitQuestion, language),
                        displayName.empty() ? L" " : displayName,
                        MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
        {
            paths.m_log.Write(L"Unable to locate: " + file);
            return false;
        }
    }
    return true;
}

bool FileExists(const std::wstring& folder, const std::wstring& path)
{
    const bool isAbsolute = (path.size() > 1 && path[1] == L':') || path.starts_with(L"\\\\");
    const std::wstring file = folder.empty() || isAbsolute ? path : folder + L'\\' + path;
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(file.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return false;
    FindClose(search);
    return true;
}
