#include "registration/controls/GVFont.h"

#include "appkit/Files.h"
#include "appkit/Resources.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/ScriptDefaults.h"

#include <algorithm>
#include <memory>

namespace
{
// Without scaling texts keep the size in pixels that they have at 96 pixels to an inch.
Font MakeFont(const std::wstring& face, int points)
{
    const DisplaySettings& settings = DisplaySettings::Instance();
    return PointFont(settings.IsScaling() ? points * 10 : points * 960 / settings.m_dpiY, face);
}
}

GVFont::GVFont(GVStrStream& stream) : m_name(ReadScriptWord(stream)), m_colour(g_scriptDefaults.m_fontColour)
{
    std::wstring face = ReadScriptWord(stream);
    std::ranges::replace(face, L'_', L' ');
    const int size = stream.ReadNumber();
    const std::wstring alignment = ReadScriptWord(stream);
    m_horizontal = alignment.empty() ? 'L' : static_cast<char>(alignment[0]);
    m_vertical = alignment.size() > 1 ? static_cast<char>(alignment[1]) : '\0';

    m_font = MakeFont(face, size);
    if (g_scriptDefaults.m_fontWeight)
    {
        LOGFONTW description = Describe(m_font);
        description.lfWeight = g_scriptDefaults.m_fontWeight;
        m_font = Font(CreateFontIndirectW(&description));
    }
}

namespace
{
std::vector<std::unique_ptr<GVFont>> s_fonts;
}

const GVFont* GVFontMgr::AddFont(GVStrStream& stream)
{
    return s_fonts.emplace_back(std::make_unique<GVFont>(stream)).get();
}

const GVFont* GVFontMgr::FindFont(const std::wstring& name)
{
    const auto found = std::ranges::find(s_fonts, name, [](const auto& font) { return font->m_name; });
    return found == s_fonts.end() ? nullptr : found->get();
}

HFONT GetDefaultFont()
{
    static const Font s_font = MakeFont(L"MS Shell Dlg", 8);
    return s_font;
}

FontInstaller::~FontInstaller()
{
    for (const std::wstring& file : m_files)
    {
        RemoveFontResourceExW(file.c_str(), FR_PRIVATE, nullptr);
        DeleteFileW(file.c_str());
    }
}

bool FontInstaller::InstallResourceFont(const std::wstring& fileName)
{
    const std::span<const unsigned char> font = LoadData(L"FONTS", fileName.c_str());
    wchar_t folder[MAX_PATH + 1];
    const DWORD length = GetTempPathW(ARRAYSIZE(folder), folder);
    if (font.empty() || length == 0 || length >= ARRAYSIZE(folder))
        return false;

    const std::wstring path = folder + fileName;
    const std::string_view bytes(reinterpret_cast<const char*>(font.data()), font.size());
    if (!WriteWholeFile(path, bytes) || AddFontResourceExW(path.c_str(), FR_PRIVATE, nullptr) == 0)
        return false;
    m_files.push_back(path);
    return true;
}
