#pragma once

#include <array>
#include <string>
#include <string_view>

// One runtime package on the disc.
struct VCRedistRecord
{
    std::wstring m_productCode;
    std::wstring m_fileName;
    std::wstring m_cmdLine;

    bool IsPresent() const { return !m_fileName.empty() && !m_productCode.empty(); }
};

// Which VC++ runtime package belongs to which language, by language index; 0 is the default.
struct VCRedistCultureMap
{
    static constexpr int LanguageCount = 26;
    using Table = std::array<VCRedistRecord, LanguageCount>;

    // The packages of VC++ 2005, which every disc names alike.
    static VCRedistCultureMap ForVC8();

    // Reads "vcredist_culture_map.xml". Returns what is wrong with it, as a line for the log; empty when all
    // is well.
    std::wstring Parse(std::string_view text);

    Table m_packages32;
    Table m_packages64;
    bool m_has64Bit = false;
    bool m_alsoInstalls32Bit = false; // on 64-bit systems, after the 64-bit package
};
