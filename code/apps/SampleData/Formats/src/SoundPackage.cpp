/*
 * Collects sound banks and streams and lays them out as one package: a header, a language table
 * with its names, a table for banks, one for streams, then the contents. The Add methods fill maps
 * keyed by id and language number, so a language gets its number when first used. GetBytes only
 * reads those maps, so it can be called again after more is added.
 */
#include "SampleData/Formats/SoundPackage.h"

#include "Audio/PackageFormat.h"
#include "SampleData/Formats/DataBlock.h"

#include <cctype>

namespace
{
constexpr std::uint32_t BlockSize = 16;

std::uint32_t GetSize(const DataBlock& block)
{
    return static_cast<std::uint32_t>(block.GetBytes().size());
}

// Returns the place of the count.
template<class Entry>
Place<std::uint32_t> AddTable(DataBlock& block, std::size_t count)
{
    const Place<std::uint32_t> start = block.Add<std::uint32_t>();
    block[start] = static_cast<std::uint32_t>(count);
    block.Add<Entry>(count);
    return start;
}

template<class Entry>
Place<Entry> GetFirstEntry(Place<std::uint32_t> table)
{
    // Rests on the entries following the count directly: a count at 28 puts the first entry at 32.
    return { (table + 1).m_offset };
}
}

std::uint32_t SoundPackage::GetLanguageId(const std::string& language)
{
    if (language.empty())
        return 0;
    std::u16string name;
    for (const unsigned char letter : language)
        name += static_cast<char16_t>(tolower(letter));
    // Numbers start at 1, as 0 stands for no language. An existing entry is kept, so "English" and
    // "english" share a number.
    return m_languages.emplace(name, m_languages.size() + 1).first->second;
}

void SoundPackage::AddBank(std::uint32_t id, std::vector<std::byte> bytes, const std::string& language)
{
    // A second bank with the same id and language replaces the first.
    m_banks[{ id, GetLanguageId(language) }] = std::move(bytes);
}

void SoundPackage::AddStream(std::uint32_t id, std::vector<std::byte> bytes, const std::string& language)
{
    m_streams[{ id, GetLanguageId(language) }] = std::move(bytes);
}

std::vector<std::byte> SoundPackage::GetBytes() const
{
    DataBlock package;
    const Place<PackageHeader> header = package.Add<PackageHeader>();

    const Place<std::uint32_t> languages = AddTable<PackageLanguage>(package, m_languages.size());
    Place<PackageLanguage> language = GetFirstEntry<PackageLanguage>(languages);
    for (const auto& [name, id] : m_languages)
    {
        // The copy includes the closing zero. The entry stores the distance from the table's
        // count, not from the package's start.
        const Place<char16_t> text = package.AddCopy(std::span(name.c_str(), name.size() + 1));
        package[language] = { text.m_offset - languages.m_offset, id };
        language = language + 1;
    }

    const Place<std::uint32_t> banks = AddTable<PackageFile>(package, m_banks.size());
    // Both tables get their full length here, so that the header can measure them before any
    // contents follow.
    const Place<std::uint32_t> streams = AddTable<PackageFile>(package, m_streams.size());
    package[header] = { .m_tag = PackageHeader::Tag,
                        .m_headerSize = GetSize(package) - PackageHeader::UncountedBytes,
                        .m_version = 1,
                        .m_languageMapSize = banks.m_offset - languages.m_offset,
                        .m_bankTableSize = streams.m_offset - banks.m_offset,
                        .m_streamTableSize = GetSize(package) - streams.m_offset };

    const auto addFiles = [&](const Files& files, Place<PackageFile> entry)
    {
        for (const auto& [key, bytes] : files)
        {
            package.Align(BlockSize);
            // The alignment makes the division by the block size exact: offset 160 is stored as
            // 10.
            const std::uint32_t start = package.AddCopy(bytes).m_offset;
            package[entry] = { key.first, BlockSize, bytes.size(), start / BlockSize, key.second };
            entry = entry + 1;
        }
    };
    addFiles(m_banks, GetFirstEntry<PackageFile>(banks));
    addFiles(m_streams, GetFirstEntry<PackageFile>(streams));
    return package.GetBytes();
}
