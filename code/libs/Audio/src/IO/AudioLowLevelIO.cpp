/*
 * Receives the stream manager's opens and passes each to the blocking or the deferred device. A
 * caller can fix the device for a bank beforehand with AddRoute; Open follows that route, and
 * CountOpen drops it once the bank is open or has failed twice. Without a route the file system
 * flags decide. Packages are loaded through the blocking device into one list that both devices
 * share, and stay there until Term destroys them.
 */
#include "AudioLowLevelIO.h"

#include "Audio/AudioMemoryMap.h"
#include "Base/SysMgr.h"
#include "Base/Utils.h"

#include <cstring>
#include <utility>

AudioLowLevelIO g_audioIO;

namespace
{
constexpr int MaxRoutes = 25;
constexpr int OpensOfABank = 2; // in the language's folder, then outside it
}

void AudioLowLevelIO::Init(MemHeapId heap, const AkDeviceSettings& blocking, const AkDeviceSettings& deferred,
                           const char* languageFolder)
{
    m_lstBanks.Init("AudioLowLevelIO::m_lstBanks", heap, MaxRoutes);
    m_lstBanks.Release(m_lstBanks.AllocNode()); // now: later the banks may have filled the heap
    m_pBanksMutex = SysMgr::CreateMutex();

    // Must come before the devices: the first one would otherwise register itself, and opens would
    // go to it without a look at the routes.
    AK::StreamMgr::SetFileLocationResolver(this);
    if (!m_blocking.Init(blocking))
        FATAL("AudioLowLevelIO::Init() - Failed to create blocking IO device!");
    if (!m_deferred.Init(deferred, heap))
        FATAL("AudioLowLevelIO::Init() - Failed to create deferred IO device!");

    CAkFileLocationBase::Path folder;
    WidenStrN(std::size(folder), folder, languageFolder);
    m_blocking.SetLanguageFolder(folder);
    m_deferred.SetLanguageFolder(folder);
    m_packageCount = 0;
}

void AudioLowLevelIO::Term()
{
    if (AK::StreamMgr::GetFileLocationResolver() == this)
        AK::StreamMgr::SetFileLocationResolver(nullptr);
    m_blocking.Term();
    m_deferred.Term(); // before the packages: a pending read may be in one of their files
    while (CAkFilePackage* const package = m_packages)
    {
        // The next package is read first, because Destroy frees the memory that the package itself
        // lies in.
        m_packages = package->m_pNext;
        package->Destroy();
    }
    m_lstBanks.Reset();
    SysMgr::CloseMutex(std::exchange(m_pBanksMutex, nullptr));
}

bool AudioLowLevelIO::AddPackage(const char* name)
{
    if (!name)
        return false;
    if (m_packageCount == AudioMemoryInit::MaxPackages)
        return true;
    // A name of 259 characters still fits with its terminator; 260 is refused.
    if (strlen(name) >= CAkFileLocationBase::MaxPath)
        return false;

    CAkFileLocationBase::Path wide;
    WidenStrN(std::size(wide), wide, name);
    const AKRESULT result = m_blocking.LoadFilePackage(wide);
    // A package without the current language is kept, as its files that belong to no language can
    // still be found.
    if (result != AK_Success && result != AK_InvalidLanguage)
        return false;
    ++m_packageCount;
    if (m_packages.load()->m_lut.IsCutShort())
        LogHook("Audio package %s is cut short: the files past its end are left out\n", name);
    return true;
}

AudioLowLevelIO::BankRoute* AudioLowLevelIO::FindRoute(AkUniqueID bank)
{
    for (BankRoute& route : m_lstBanks)
        if (route.m_bank == bank)
            return &route;
    return nullptr;
}

AudioLowLevelIO::Routing AudioLowLevelIO::AddRoute(AkUniqueID bank, bool deferred)
{
    // Search and insertion share one lock, so two threads cannot both add a route for the same
    // bank.
    SysLock lock(m_pBanksMutex);
    if (FindRoute(bank))
        return Routing::UnderWay;
    if (m_lstBanks.GetCount() == MaxRoutes)
        return Routing::Full;
    m_lstBanks.PushBack({ bank, deferred, 0 });
    return Routing::Added;
}

void AudioLowLevelIO::RemoveRoute(AkUniqueID bank)
{
    SysLock lock(m_pBanksMutex);
    if (BankRoute* const route = FindRoute(bank))
        m_lstBanks.Remove(route);
}

AudioIODevice& AudioLowLevelIO::ChooseDevice(AkFileID id, const AkFileSystemFlags* flags)
{
    SysLock lock(m_pBanksMutex);
    const BankRoute* const route = FindRoute(id);
    // A route overrides the flags. Without one, only automatic streams go to the blocking device,
    // and an open without flags goes to the deferred one.
    if (route ? route->m_isDeferred : !(flags && flags->m_isAutomaticStream))
        return m_deferred;
    return m_blocking;
}

void AudioLowLevelIO::CountOpen(AkFileID id, AKRESULT result)
{
    SysLock lock(m_pBanksMutex);
    BankRoute* const route = FindRoute(id);
    // A first failure counts 1 and leaves the route, so the second try reaches the same device;
    // the second counts 2 and ends it, as a success does at any count.
    if (route && (++route->m_openCount == OpensOfABank || result == AK_Success))
        m_lstBanks.Remove(route);
}

AKRESULT AudioLowLevelIO::Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                               AkFileDesc& file)
{
    // Tells the engine that the open is finished on return, not at some later time.
    syncOpen = true;
    const AKRESULT result = ChooseDevice(id, flags).Open(id, mode, flags, syncOpen, file);
    CountOpen(id, result);
    return result;
}

AKRESULT AudioLowLevelIO::Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags,
                               bool& syncOpen, AkFileDesc& file)
{
    syncOpen = true;
    return ChooseDevice(0, flags).Open(name, mode, flags, syncOpen, file); // routes go by id only
}

void AudioLowLevelIO::AsyncUnloadCallback(AkUniqueID bank, AKRESULT result, AkMemPoolId, void*)
{
    char text[256];
    if (result == AK_Success)
        snprintf(text, sizeof text, "AudioLowLevelIO::AsyncUnloadCallback() - Async bank unloaded: %u", bank);
    else
        snprintf(text, sizeof text,
                 "AudioLowLevelIO::AsyncUnloadCallback() - Async bank unload FAILED: %u, error code %u\n",
                 bank, result);
    AK::Monitor::PostString(text, result == AK_Success ? AK::Monitor::ErrorLevel_Message
                                                       : AK::Monitor::ErrorLevel_Error);
}
