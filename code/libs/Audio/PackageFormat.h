#pragma once

#include <cstdint>

// A sound package, little-endian:
//
//     header | language map | table of banks | table of streamed files | the files
//
// The map and both tables begin with the number of their entries. The map's entries are followed by the
// names, in lower case and UTF-16, and are sorted by them; those of the tables are sorted by file, then by
// language.

struct PackageHeader
{
    static constexpr std::uint32_t Tag = 0x4B504B41; // "AKPK"
    static constexpr std::uint32_t UncountedBytes = 8;

    std::uint32_t m_tag;
    std::uint32_t m_headerSize; // from the next field to the end of the tables
    std::uint32_t m_version;    // not 0
    std::uint32_t m_languageMapSize;
    std::uint32_t m_bankTableSize;
    std::uint32_t m_streamTableSize;
};
static_assert(sizeof(PackageHeader) == 24);

struct PackageLanguage
{
    std::uint32_t m_nameOffset; // from the start of the map
    std::uint32_t m_id;         // only its low 16 bits count
};
static_assert(sizeof(PackageLanguage) == 8);

#pragma pack(push, 4)
struct PackageFile
{
    std::uint32_t m_id;
    std::uint32_t m_blockSize;
    std::uint64_t m_size;
    std::uint32_t m_startBlock;
    std::uint32_t m_language; // 0: of all languages
};
#pragma pack(pop)
static_assert(sizeof(PackageFile) == 24 && alignof(PackageFile) == 4);
