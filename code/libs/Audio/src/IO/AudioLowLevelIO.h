#pragma once

#include "FilePackageLowLevelIO.h"

// The sound engine's way to its files: two devices over the same packages, and the choice between them.
class AudioLowLevelIO : public AK::StreamMgr::IAkFileLocationResolver
{
public:
    enum class Routing
    {
        Added,
        UnderWay, // that bank has a route already
        Full,
    };

    // Main thread, between the stream manager's start and the engine's, and the other way round. A device
    // that cannot be made ends the program.
    void Init(MemHeapId heap, const AkDeviceSettings& blocking, const AkDeviceSettings& deferred,
              const char* languageFolder);
    void Term();
    void Poll() { m_deferred.Poll(); } // main thread, once a frame

    // One thread at a time. False when it is refused; a ninth one is passed over.
    bool AddPackage(const char* name);

    // Which device is to open a bank. The route goes when the file is open, or has failed to open twice. Any
    // thread may call.
    Routing AddRoute(AkUniqueID bank, bool deferred);
    void RemoveRoute(AkUniqueID bank);

    AKRESULT Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override;
    AKRESULT Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override;

    static void AsyncUnloadCallback(AkUniqueID bank, AKRESULT result, AkMemPoolId pool, void* cookie);

private:
    struct BankRoute
    {
        AkUniqueID m_bank;
        bool m_isDeferred;
        std::int32_t m_openCount;
    };

    BankRoute* FindRoute(AkUniqueID bank); // under the mutex
    AudioIODevice& ChooseDevice(AkFileID id, const AkFileSystemFlags* flags);
    void CountOpen(AkFileID id, AKRESULT result);

    PackageList m_packages = nullptr;
    int m_packageCount = 0;
    CAkFilePackageLowLevelIOBlocking m_blocking{ m_packages };
    CAkFilePackageLowLevelIODeferred m_deferred{ m_packages };

    PooledList<BankRoute> m_lstBanks;
    SysMutex* m_pBanksMutex = nullptr; // never held across a call of the engine or a device
};

extern AudioLowLevelIO g_audioIO;
