#pragma once

#include "appkit/Files.h"
#include "appkit/Gdi.h"
#include "installer/InstallLog.h"

#include <map>

// Where the disc's files lie, seen from the running program, and what both programs keep for a whole run: the
// log and the menu's pictures.
class InstallerPaths
{
public:
    explicit InstallerPaths(const std::wstring& programFolder = ProgramFolder());

    const std::wstring m_programFolder; // without a backslash at its end
    const std::wstring m_package;
    const std::wstring m_autoRunFolder;
    const std::wstring m_supportFolder;

    InstallLog m_log; // closed, with its last lines, with this object

    // The picture of a language, or the one for all languages; null when the disc has neither. It lasts as
    // long as this object.
    HBITMAP LoadAutoRunBitmap(const std::string& localeCode);

private:
    std::map<std::string, Bitmap> m_pictures;
};

// The running program's icon; Windows frees it.
HICON LoadProgramIcon();
