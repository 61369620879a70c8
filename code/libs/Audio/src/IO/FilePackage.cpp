/*
 * Loads the header of a sound package into memory and finds the files listed in it. Create reads
 * the header into a block of its own and puts the package object behind it in the same block;
 * Setup then checks the language, bank and stream tables and keeps views of them, without copies.
 * SetCurrentLanguage picks the language that LookupFile uses for language-specific files. The
 * views, and the entries LookupFile returns, last until Destroy frees the block.
 */
#include "FilePackage.h"

#include "Base/FileMgr.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <string>

namespace
{
std::uint32_t s_lastPackageId;

// A count and its entries. No bytes at all are an empty table.
template<class Entry>
bool ReadTable(std::span<const std::byte> bytes, std::span<const Entry>* out)
{
    *out = {};
    if (bytes.empty())
        return true;
    std::uint32_t count;
    if (bytes.size() < sizeof count)
        return false;
    memcpy(&count, bytes.data(), sizeof count);
    // Dividing the space avoids an overflow in count times size: with 100 bytes left and entries
    // of 20, a count of 5 passes and 6 fails.
    if (count > (bytes.size() - sizeof count) / sizeof(Entry))
        return false;
    *out = { reinterpret_cast<const Entry*>(bytes.data() + sizeof count), count };
    return true;
}
}

bool CAkFilePackageLUT::Setup(std::span<const std::byte> bytes, std::uint64_t packageSize)
{
    if (bytes.size() < sizeof(PackageHeader))
        return false;
    const auto& header = *reinterpret_cast<const PackageHeader*>(bytes.data());
    bytes = bytes.subspan(sizeof header);
    // The sum is taken in 64 bits, so it cannot wrap round to a small one; the cuts below rely on
    // it.
    if (header.m_version == 0 ||
        std::uint64_t(header.m_languageMapSize) + header.m_bankTableSize + header.m_streamTableSize >
            bytes.size())
        return false;

    m_packageSize = packageSize;
    m_languageMap = bytes.first(header.m_languageMapSize);
    bytes = bytes.subspan(header.m_languageMapSize);
    // A block size of 0 would pass for a loose file, and close the package with it.
    const auto hasBlocks = [](const PackageFile& file) { return file.m_blockSize != 0; };
    return ReadTable(m_languageMap, &m_languages) &&
           ReadTable(bytes.first(header.m_bankTableSize), &m_banks) &&
           ReadTable(bytes.subspan(header.m_bankTableSize, header.m_streamTableSize), &m_streams) &&
           std::ranges::all_of(m_languages,
                               [&](const PackageLanguage& language) { return HasName(language); }) &&
           std::ranges::all_of(m_banks, hasBlocks) && std::ranges::all_of(m_streams, hasBlocks);
}

const wchar_t* CAkFilePackageLUT::GetName(const PackageLanguage& language) const
{
    return reinterpret_cast<const wchar_t*>(m_languageMap.data() + language.m_nameOffset);
}

bool CAkFilePackageLUT::HasName(const PackageLanguage& language) const
{
    if (language.m_nameOffset >= m_languageMap.size())
        return false;
    // Whole characters left in the map; one of them must be the terminator. The offset was checked
    // above, so the subtraction cannot go below zero.
    const std::size_t room = (m_languageMap.size() - language.m_nameOffset) / sizeof(wchar_t);
    return std::wstring_view(GetName(language), room).find(L'\0') != std::wstring_view::npos;
}

bool CAkFilePackageLUT::IsWhole(const PackageFile& file) const
{
    const std::uint64_t start = std::uint64_t(file.m_startBlock) * file.m_blockSize;
    // With a package of 1000 bytes and blocks of 16, a file at block 50 starts at 800: a size of
    // 200 is whole, 201 is not.
    return start <= m_packageSize && file.m_size <= m_packageSize - start;
}

bool CAkFilePackageLUT::IsCutShort() const
{
    const auto isWhole = [&](const PackageFile& file) { return IsWhole(file); };
    return !std::ranges::all_of(m_banks, isWhole) || !std::ranges::all_of(m_streams, isWhole);
}

AKRESULT CAkFilePackageLUT::SetCurrentLanguage(const wchar_t* folder)
{
    // Stays 0 when the language isn't found, so an earlier choice doesn't linger.
    m_language = 0;
    if (!*folder)
        return AK_Success;

    // The folder's last character, taken to be its separator, is dropped and the rest made lower
    // case: French/ is looked up as french.
    std::wstring name(folder, wcslen(folder) - 1);
    for (wchar_t& letter : name)
        if (letter >= L'A' && letter <= L'Z')
            letter += L'a' - L'A';
    const auto getName = [&](const PackageLanguage& language)
    { return std::wstring_view(GetName(language)); };
    // Finds a name only if the package lists its languages sorted by it.
    const auto found = std::ranges::lower_bound(m_languages, std::wstring_view(name), {}, getName);
    if (found == m_languages.end() || getName(*found) != name)
        return AK_InvalidLanguage;
    m_language = static_cast<std::uint16_t>(found->m_id);
    return AK_Success;
}

const PackageFile* CAkFilePackageLUT::LookupFile(AkFileID id, const AkFileSystemFlags& flags) const
{
    const std::span<const PackageFile> table =
        flags.m_codec == AKCODECID_BANK && HasBanks() ? m_banks : m_streams;
    using Key = std::pair<std::uint32_t, std::uint32_t>;
    const auto getKey = [](const PackageFile& file) { return Key(file.m_id, file.m_language); };
    const Key key(id, flags.m_isLanguageSpecific ? m_language : 0);
    // The table must be sorted by id, then language: (5, 0), (5, 2), (6, 0). An entry that runs
    // past the package's end counts as not found.
    const auto found = std::ranges::lower_bound(table, key, {}, getKey);
    return found != table.end() && getKey(*found) == key && IsWhole(*found) ? &*found : nullptr;
}

// Takes over the file: on failure it is closed here and the result is null.
CAkFilePackage* CAkFilePackage::Create(OpenFile* file, std::uint64_t fileSize)
{
    // Positions are 32-bit and signed from here on, and an inflated file's size is not known.
    fileSize = file->m_pCompressed ? INT32_MAX : std::min<std::uint64_t>(fileSize, INT32_MAX);

    constexpr std::int32_t Start = PackageHeader::UncountedBytes;
    PackageHeader start = {};
    AkMemPoolId pool = AK_INVALID_POOL_ID;
    std::uint32_t recordOffset = 0;
    if (FileMgr::Read(file, &start, Start) == Start && start.m_tag == PackageHeader::Tag &&
        start.m_headerSize != 0 && start.m_headerSize <= fileSize - Start)
    {
        // Rounded up to a multiple of 16 so that the object behind the header is aligned: 100
        // becomes 112. The header size is below 2^31 here, so the sum cannot wrap.
        recordOffset = (Start + start.m_headerSize + 15) & ~15u;
        const std::uint32_t size = recordOffset + sizeof(CAkFilePackage);
        pool = AK::MemoryMgr::CreatePool(size, size, AkMalloc | AkFixedSizeBlocksMode, 1);
    }
    if (pool == AK_INVALID_POOL_ID)
    {
        FileMgr::Close(file);
        return nullptr;
    }

    auto* const block = static_cast<std::byte*>(AK::MemoryMgr::GetBlock(pool));
    auto* const package = new (block + recordOffset) CAkFilePackage;
    package->m_pFile = file;
    package->m_pool = pool;
    package->m_pBlock = block;

    // With file, pool and block recorded, Destroy can undo everything from here on.
    const auto rest = static_cast<std::int32_t>(start.m_headerSize);
    memcpy(block, &start, Start);
    if (FileMgr::Read(file, block + Start, rest) != rest ||
        !package->m_lut.Setup({ block, Start + start.m_headerSize }, fileSize))
    {
        package->Destroy();
        return nullptr;
    }
    package->m_id = ++s_lastPackageId;
    return package;
}

void CAkFilePackage::Destroy()
{
    // Copied out, as the object lies in the block released below.
    const AkMemPoolId pool = m_pool;
    FileMgr::Close(m_pFile);
    AK::MemoryMgr::ReleaseBlock(pool, m_pBlock);
    AK::MemoryMgr::DestroyPool(pool);
}
