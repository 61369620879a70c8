#pragma once

#include "SoundEngine/SoundEngine.h"

// How the sound engine reaches its files: the game supplies a resolver that opens them and devices that read
// them. The engine calls both on its worker and on threads that load a bank, with no lock of its own held.

using AkDeviceID = std::uint32_t;
using AkFileID = std::uint32_t;

constexpr AkDeviceID AK_INVALID_DEVICE_ID = 0xFFFFFFFF;

enum AkOpenMode
{
    AK_OpenModeRead = 0,
    AK_OpenModeWrite = 1,
    AK_OpenModeWriteOverwrite = 2,
    AK_OpenModeReadWrite = 3,
};

enum AkCodecId : std::uint32_t
{
    AKCODECID_BANK = 0,
    AKCODECID_PCM = 1,
    AKCODECID_XMA = 3,
    AKCODECID_VORBIS = 4,
};

enum AkSchedulerType : std::uint32_t
{
    AK_SCHEDULER_BLOCKING = 1,
    AK_SCHEDULER_DEFERRED_LINED_UP = 2,
};

struct AkFileSystemFlags
{
    std::uint32_t m_company; // 0: a file of the engine's own
    AkCodecId m_codec;
    bool m_isLanguageSpecific;
    bool m_isAutomaticStream; // the caller will wait for each read
};

struct AkFileDesc
{
    std::int64_t m_fileSize;
    std::uint32_t m_sector; // where it begins, in blocks of the device's GetBlockSize
    std::uint32_t m_customParamSize;
    void* m_pCustomParam;
    void* m_pFile;
    AkDeviceID m_device;
};

struct AkIOTransferInfo
{
    std::uint64_t m_filePosition; // the sector's bytes included
    std::uint32_t m_requestedSize;
};

struct AkAsyncIOTransferInfo : AkIOTransferInfo
{
    void* m_pBuffer;
    void (*m_pfnCallback)(AkAsyncIOTransferInfo* transfer, AKRESULT result); // takes no lock
    void* m_pCookie;
};

struct AkDeviceDesc
{
    AkDeviceID m_device;
    bool m_canWrite;
    bool m_canRead;
    wchar_t m_name[16];
    std::uint32_t m_nameSize; // with its terminator
};

struct AkStreamMgrSettings
{
    std::uint32_t m_memorySize;
};

struct AkDeviceSettings
{
    std::uint32_t m_ioMemorySize;
    std::uint32_t m_granularity; // the bytes of one read of a stream
    AkSchedulerType m_scheduler;
    std::uint32_t m_maxConcurrentIO;
};

namespace AK::StreamMgr
{
class IAkFileLocationResolver
{
public:
    virtual ~IAkFileLocationResolver() = default;
    // The flags may be null. Every open is synchronous, and says so in `syncOpen`.
    virtual AKRESULT Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool& syncOpen,
                          AkFileDesc& file) = 0;
    virtual AKRESULT Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags,
                          bool& syncOpen, AkFileDesc& file) = 0;
};

class IAkLowLevelIOHook
{
public:
    virtual ~IAkLowLevelIOHook() = default;
    virtual AKRESULT Close(AkFileDesc& file) = 0;
    virtual std::uint32_t GetBlockSize(const AkFileDesc& file) = 0;
    virtual void GetDeviceDesc(AkDeviceDesc& description) = 0;
    virtual void* GetDeviceData() = 0;
};

// Reads report no count, so the engine never asks past a file's size.
class IAkIOHookBlocking : public IAkLowLevelIOHook
{
public:
    virtual AKRESULT Read(AkFileDesc& file, void* buffer, const AkIOTransferInfo& transfer) = 0;
    virtual AKRESULT Write(AkFileDesc& file, const void* data, const AkIOTransferInfo& transfer) = 0;
};

// A transfer that was accepted stays where it is until its callback.
class IAkIOHookDeferred : public IAkLowLevelIOHook
{
public:
    virtual AKRESULT Read(AkFileDesc& file, AkAsyncIOTransferInfo& transfer) = 0;
    virtual AKRESULT Write(AkFileDesc& file, AkAsyncIOTransferInfo& transfer) = 0;
    virtual void Cancel(AkFileDesc& file, AkAsyncIOTransferInfo& transfer, bool cancelAll) = 0;
};

// All of these on the main thread, while the engine itself does not run.

void GetDefaultSettings(AkStreamMgrSettings& settings);
void GetDefaultDeviceSettings(AkDeviceSettings& settings);

bool Create(const AkStreamMgrSettings& settings);
void Destroy(); // after the devices have completed or dropped their transfers

void SetFileLocationResolver(IAkFileLocationResolver* resolver);
IAkFileLocationResolver* GetFileLocationResolver();

// The hook is of the kind that the scheduler names. AK_INVALID_DEVICE_ID on failure.
AkDeviceID CreateDevice(const AkDeviceSettings& settings, IAkLowLevelIOHook* hook);
AKRESULT DestroyDevice(AkDeviceID device);
}
