/*
 * Serves the sound engine's file opens from the loaded packages first and falls back to the hook
 * that the template derives from. LoadFilePackage opens a package through that hook, puts it at
 * the head of the shared list and leaves its file open. Both Open overloads search the list and,
 * on a hit, fill in a descriptor that borrows the package's file. A non-zero m_customParamSize
 * marks such a descriptor, and Close, GetBlockSize and Cancel test it to keep loose files apart.
 */
#pragma once

#include "AudioIOHooks.h"
#include "FilePackage.h"

#include <atomic>
#include <string>

// The loaded packages, the newest first. It only grows while the engine runs, so readers need no lock.
using PackageList = std::atomic<CAkFilePackage*>;

// A device that looks into the packages before it looks for a loose file.
template<class Hook>
class CAkFilePackageLowLevelIO : public Hook
{
public:
    explicit CAkFilePackageLowLevelIO(PackageList& packages) : m_packages(packages) {}

    // Success, or AK_InvalidLanguage for a package that is loaded but lacks the language.
    AKRESULT LoadFilePackage(const wchar_t* name)
    {
        bool syncOpen = true;
        AkFileDesc file;
        if (const AKRESULT result = Hook::Open(name, AK_OpenModeRead, nullptr, syncOpen, file);
            result != AK_Success)
            return result;
        CAkFilePackage* const package =
            CAkFilePackage::Create(static_cast<OpenFile*>(file.m_pFile), file.m_fileSize);
        // Create has closed the file already when it returns null, so nothing is left to close
        // here.
        if (!package)
            return AK_Fail;
        const AKRESULT result = package->m_lut.SetCurrentLanguage(this->GetLanguageFolder());
        package->m_pNext = m_packages;
        // The link to the older packages must be set before this store, because readers may walk
        // the list from the new head at once.
        m_packages = package;
        // The package stays in the list even when its language is missing, so its files of all
        // languages are still found.
        return result;
    }

    AKRESULT Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override
    {
        if (MayBePackaged(mode, flags) && FindPackaged(id, *flags, false, file))
            return AK_Success;
        return Hook::Open(id, mode, flags, syncOpen, file);
    }

    AKRESULT Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override
    {
        if (name && MayBePackaged(mode, flags) && flags->m_codec == AKCODECID_BANK)
        {
            // The id is the hash of the name up to its first dot: "Global.bnk" is looked up as
            // "Global".
            const std::string title(name, name + wcscspn(name, L"."));
            if (FindPackaged(AK::SoundEngine::GetIDFromString(title.c_str()), *flags, true, file))
                return AK_Success;
        }
        return Hook::Open(name, mode, flags, syncOpen, file);
    }

    // A packaged file shares its package's open file with others, so closing it must not close
    // that.
    AKRESULT Close(AkFileDesc& file) override { return IsPackaged(file) ? AK_Success : Hook::Close(file); }
    std::uint32_t GetBlockSize(const AkFileDesc& file) override
    {
        // The start of a packaged file is counted in these blocks: block 7 of 16 bytes each is
        // byte 112 of the package.
        return IsPackaged(file) ? file.m_customParamSize : 1;
    }

protected:
    // Relies on each packaged entry having a block size other than 0.
    static bool IsPackaged(const AkFileDesc& file) { return file.m_customParamSize != 0; }

private:
    static bool MayBePackaged(AkOpenMode mode, const AkFileSystemFlags* flags)
    {
        // The test for null comes first because callers dereference the flags once this returns
        // true.
        return mode == AK_OpenModeRead && flags && flags->m_company == 0;
    }

    bool FindPackaged(AkFileID id, const AkFileSystemFlags& flags, bool onlyAmongBanks,
                      AkFileDesc& file) const
    {
        // The newest package comes first, so its entry hides those of the same id in older ones.
        for (const CAkFilePackage* package = m_packages; package; package = package->m_pNext)
        {
            const PackageFile* const entry = package->m_lut.LookupFile(id, flags);
            if (!entry || (onlyAmongBanks && !package->m_lut.HasBanks()))
                continue;
            file = { .m_fileSize = static_cast<std::int64_t>(entry->m_size),
                     .m_sector = entry->m_startBlock,
                     .m_customParamSize = entry->m_blockSize,
                     .m_pFile = package->m_pFile,
                     .m_device = this->m_device };
            return true;
        }
        return false;
    }

    PackageList& m_packages;
};

using CAkFilePackageLowLevelIOBlocking = CAkFilePackageLowLevelIO<AudioIOHookBlocking>;

class CAkFilePackageLowLevelIODeferred : public CAkFilePackageLowLevelIO<AudioIOHookDeferred>
{
public:
    using CAkFilePackageLowLevelIO::CAkFilePackageLowLevelIO;

    // A package stays open, so its reads may run on.
    void Cancel(AkFileDesc& file, AkAsyncIOTransferInfo& transfer, bool cancelAll) override
    {
        if (!IsPackaged(file))
            AudioIOHookDeferred::Cancel(file, transfer, cancelAll);
    }
};
