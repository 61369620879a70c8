#include "installer/InstallerPaths.h"

#include "appkit/Text.h"

InstallerPaths::InstallerPaths(const std::wstring& programFolder)
    : m_programFolder(programFolder), m_package(programFolder + L"\\autorun.dat"),
      m_autoRunFolder(programFolder + L"\\AutoRun"), m_supportFolder(programFolder + L"\\Support")
{
}

HBITMAP InstallerPaths::LoadAutoRunBitmap(const std::string& localeCode)
{
    Bitmap& picture = m_pictures[localeCode];
    const auto load = [&](const std::wstring& name)
    {
        const std::wstring path = m_autoRunFolder + L'\\' + name;
        picture = Bitmap(static_cast<HBITMAP>(
            LoadImageW(nullptr, path.c_str(), IMAGE_BITMAP, 0, 0, LR_LOADFROMFILE | LR_CREATEDIBSECTION)));
    };
    if (!picture && !localeCode.empty())
        load(Widen(localeCode, CP_UTF8) + L"_AutoRun.bmp");
    if (!picture)
        load(L"AutoRun.bmp");
    return picture;
}

HICON LoadProgramIcon()
{
    return LoadIconW(GetModuleHandleW(nullptr), MAKEINTRESOURCEW(128));
}
