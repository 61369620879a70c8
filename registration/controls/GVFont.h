#pragma once

#include "appkit/Gdi.h"
#include "registration/fields/GVStrStream.h"

#include <vector>

// A font that the page script defines: its look and how texts in it are aligned.
struct GVFont
{
    // Reads what follows the keyword FONT: name, face ('_' stands for a blank), size in points, alignment.
    explicit GVFont(GVStrStream& stream);

    std::wstring m_name;
    Font m_font;
    char m_horizontal = 'L'; // 'L', 'C' or 'R'
    char m_vertical = '\0';  // 'T', 'C' or none
    COLORREF m_colour;
};

// The fonts of all page scripts that have run. They last as long as the program.
class GVFontMgr
{
public:
    static const GVFont* AddFont(GVStrStream& stream);

    // The first with this name; null when there is none.
    static const GVFont* FindFont(const std::wstring& name);
};

// For texts that get no font from the page script: like that of every dialog.
HFONT GetDefaultFont();

// Fonts that the program brings along, for itself alone. They go with this object.
class FontInstaller
{
public:
    FontInstaller() = default;
    FontInstaller(const FontInstaller&) = delete;
    ~FontInstaller();

    // Installs the resource of type FONTS with this name, through a file in the folder for temporary files.
    bool InstallResourceFont(const std::wstring& fileName);

private:
    std::vector<std::wstring> m_files;
};
