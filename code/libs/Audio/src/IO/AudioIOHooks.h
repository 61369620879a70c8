/*
 * Declares the two devices through which the sound engine reads loose files. Both inherit opening
 * and path building from AudioIODevice and differ in how a read ends: the blocking one returns
 * with the data, the deferred one returns at once and reports through the transfer's callback.
 * Init must succeed before use, and Term undoes it.
 */
#pragma once

#include "Base/AsyncFileMgr.h"
#include "Base/PooledList.h"
#include "FileLocation.h"

struct SysMutex;

// What the sound engine's two devices share: loose files, opened through the game's file manager.
class AudioIODevice : public AK::StreamMgr::IAkFileLocationResolver, public CAkFileLocationBase
{
public:
    AKRESULT Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override;
    AKRESULT Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                  AkFileDesc& file) override;

protected:
    bool CreateDevice(const AkDeviceSettings& settings, AkSchedulerType scheduler,
                      AK::StreamMgr::IAkLowLevelIOHook* hook);
    void DestroyDevice();
    static AKRESULT CloseFile(AkFileDesc& file);

    // Written into each descriptor that OpenPath fills, so the engine knows which device the file
    // belongs to.
    AkDeviceID m_device = AK_INVALID_DEVICE_ID;

private:
    AKRESULT OpenPath(const wchar_t* path, AkOpenMode mode, AkFileDesc& file) const;
};

// Its reads wait for the game's reading thread.
class AudioIOHookBlocking : public AudioIODevice, public AK::StreamMgr::IAkIOHookBlocking
{
public:
    bool Init(const AkDeviceSettings& settings)
    {
        return CreateDevice(settings, AK_SCHEDULER_BLOCKING, this);
    }
    void Term() { DestroyDevice(); }

    AKRESULT Close(AkFileDesc& file) override { return CloseFile(file); }
    // With blocks of one byte, reads may start at any position and have any length.
    std::uint32_t GetBlockSize(const AkFileDesc&) override { return 1; }
    void GetDeviceDesc(AkDeviceDesc& description) override;
    void* GetDeviceData() override { return nullptr; }
    AKRESULT Read(AkFileDesc& file, void* buffer, const AkIOTransferInfo& transfer) override;
    AKRESULT Write(AkFileDesc& file, const void* data, const AkIOTransferInfo& transfer) override;
};

// Its reads are only queued, and complete on the main thread, in Poll.
class AudioIOHookDeferred : public AudioIODevice, public AK::StreamMgr::IAkIOHookDeferred
{
public:
    bool Init(const AkDeviceSettings& settings, MemHeapId heap);
    void Term(); // what is pending fails
    void Poll();

    AKRESULT Close(AkFileDesc& file) override { return CloseFile(file); }
    std::uint32_t GetBlockSize(const AkFileDesc&) override { return 1; }
    void GetDeviceDesc(AkDeviceDesc&) override {}
    void* GetDeviceData() override { return nullptr; }
    AKRESULT Read(AkFileDesc& file, AkAsyncIOTransferInfo& transfer) override;
    AKRESULT Write(AkFileDesc&, AkAsyncIOTransferInfo&) override { return AK_Fail; }
    void Cancel(AkFileDesc& file, AkAsyncIOTransferInfo& transfer, bool cancelAll) override;

private:
    // AsyncFileMgr works on the request inside the node, so a queued node must stay in place until
    // Complete releases it.
    struct PendingRead
    {
        AkAsyncIOTransferInfo* m_pTransfer;
        AsyncReadRequest m_request;
    };

    // Call with the mutex held; the reference is dead afterwards, as the node has been removed.
    void Complete(PendingRead& read, AKRESULT result);

    // The reads queued but not yet called back; m_pMutex guards them.
    PooledList<PendingRead> m_lstAsyncHandles;
    SysMutex* m_pMutex = nullptr;
};
