#pragma once

#include "Audio/PackageFormat.h"
#include "SoundEngine/StreamMgr.h"

#include <span>

struct OpenFile;

// The tables of a package, in the copy of its header.
class CAkFilePackageLUT
{
public:
    // False when a size, a count or an offset does not fit. The files may lie anywhere before `packageSize`;
    // those that do not are never found.
    bool Setup(std::span<const std::byte> header, std::uint64_t packageSize);
    bool IsCutShort() const;

    // The folder's name ends with a separator. Without that language, only files of all languages are found.
    AKRESULT SetCurrentLanguage(const wchar_t* folder);

    bool HasBanks() const { return !m_banks.empty(); }
    const PackageFile* LookupFile(AkFileID id, const AkFileSystemFlags& flags) const; // null when absent

private:
    const wchar_t* GetName(const PackageLanguage& language) const;
    bool HasName(const PackageLanguage& language) const;
    bool IsWhole(const PackageFile& file) const;

    std::uint16_t m_language = 0;
    std::uint64_t m_packageSize = 0;
    std::span<const std::byte> m_languageMap;
    std::span<const PackageLanguage> m_languages;
    std::span<const PackageFile> m_banks;
    std::span<const PackageFile> m_streams;
};

// A loaded package. It lies behind the copy of its header, in a memory pool of its own.
class CAkFilePackage
{
public:
    // Takes the file over, which stands at its start. Null, with the file closed, for what is no package.
    static CAkFilePackage* Create(OpenFile* file, std::uint64_t fileSize);
    void Destroy();

    CAkFilePackage* m_pNext = nullptr;
    CAkFilePackageLUT m_lut;
    OpenFile* m_pFile = nullptr; // for all reads
    std::uint32_t m_id = 0;

private:
    AkMemPoolId m_pool = AK_INVALID_POOL_ID;
    void* m_pBlock = nullptr;
};
