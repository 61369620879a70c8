/*
 * Links the sound engine's stream manager to the game's file manager. Both devices turn an id or a
 * name into a path, open it with FileMgr and keep the OpenFile in the engine's descriptor, from
 * which later reads, writes and the close take it back. Reads go through AsyncFileMgr: the
 * blocking device waits for its request on the spot, while the deferred one keeps it in a list,
 * under a mutex, until Poll finds it done and calls the engine back.
 */
#include "AudioIOHooks.h"

#include "Base/FileMgr.h"
#include "Base/SysMgr.h"
#include "Base/Utils.h"

#include <iterator>
#include <utility>

namespace
{
constexpr std::uint32_t ReadPriority = 1;

OpenFile* GetFile(const AkFileDesc& file)
{
    return static_cast<OpenFile*>(file.m_pFile);
}

bool QueueRead(AsyncReadRequest* request, const AkFileDesc& file, void* buffer,
               const AkIOTransferInfo& transfer)
{
    return AsyncFileMgr::QueueRead(request, GetFile(file), buffer, transfer.m_requestedSize,
                                   static_cast<std::uint32_t>(transfer.m_filePosition), ReadPriority);
}
}

bool AudioIODevice::CreateDevice(const AkDeviceSettings& settings, AkSchedulerType scheduler,
                                 AK::StreamMgr::IAkLowLevelIOHook* hook)
{
    // The engine uses the hook as blocking or deferred according to the scheduler in the settings,
    // so the two must agree.
    if (settings.m_scheduler != scheduler)
        return false;
    if (!AK::StreamMgr::GetFileLocationResolver())
        AK::StreamMgr::SetFileLocationResolver(this);
    m_device = AK::StreamMgr::CreateDevice(settings, hook);
    return m_device != AK_INVALID_DEVICE_ID;
}

void AudioIODevice::DestroyDevice()
{
    if (AK::StreamMgr::GetFileLocationResolver() == this)
        AK::StreamMgr::SetFileLocationResolver(nullptr);
    AK::StreamMgr::DestroyDevice(std::exchange(m_device, AK_INVALID_DEVICE_ID));
}

AKRESULT AudioIODevice::Open(AkFileID id, AkOpenMode mode, const AkFileSystemFlags* flags, bool&,
                             AkFileDesc& file)
{
    Path path;
    return GetFullFilePath(id, flags, path) ? OpenPath(path, mode, file) : AK_Fail;
}

AKRESULT AudioIODevice::Open(const wchar_t* name, AkOpenMode mode, const AkFileSystemFlags* flags, bool&,
                             AkFileDesc& file)
{
    if (!name)
        return AK_InvalidParameter;
    Path path;
    return GetFullFilePath(name, flags, path) ? OpenPath(path, mode, file) : AK_Fail;
}

AKRESULT AudioIODevice::OpenPath(const wchar_t* path, AkOpenMode mode, AkFileDesc& file) const
{
    constexpr const char* Modes[] = { "rb", "ab", "wb", "ab+" };
    static_assert(std::size(Modes) == AK_OpenModeReadWrite + 1);

    char name[MaxPath];
    // The result is 0 when the converted path and its terminator don't fit, which can happen to a
    // path within MaxPath if some of its characters take two bytes.
    if (!WideCharToMultiByte(CP_ACP, 0, path, -1, name, sizeof name, nullptr, nullptr))
        return AK_Fail;
    // Cast to unsigned, a negative mode becomes huge, so one comparison keeps the index inside the
    // table at both ends.
    if (static_cast<std::size_t>(mode) >= std::size(Modes))
        return AK_InvalidParameter;
    std::uint32_t size = 0;
    OpenFile* const opened = FileMgr::Open(name, FILES_SOUND, Modes[mode], &size);
    if (!opened)
        return AK_FileNotFound;
    file = { .m_fileSize = size, .m_pFile = opened, .m_device = m_device };
    return AK_Success;
}

AKRESULT AudioIODevice::CloseFile(AkFileDesc& file)
{
    return FileMgr::Close(GetFile(file)) ? AK_Success : AK_Fail;
}

void AudioIOHookBlocking::GetDeviceDesc(AkDeviceDesc& description)
{
    description = { .m_device = m_device, .m_canWrite = true, .m_canRead = true };
    description.m_nameSize = static_cast<std::uint32_t>(
        WStrCopyN(std::size(description.m_name), description.m_name, L"Win32 Blocking") + 1);
}

AKRESULT AudioIOHookBlocking::Read(AkFileDesc& file, void* buffer, const AkIOTransferInfo& transfer)
{
    // Lives on the stack, so the function may not return before the request is finished and
    // released.
    AsyncReadRequest request;
    if (!QueueRead(&request, file, buffer, transfer))
        return AK_Fail;
    AsyncFileMgr::WaitForRequest(&request);
    AsyncFileMgr::ReleaseRequest(&request, true);
    // A short read is still a success. With no bytes at all, only the end of an uncompressed file
    // is accepted.
    if (request.m_bytesRead > 0)
        return AK_Success;
    OpenFile* const opened = GetFile(file);
    return !opened->m_pCompressed && opened->m_pOwner->FileEof(opened) ? AK_Success : AK_Fail;
}

AKRESULT AudioIOHookBlocking::Write(AkFileDesc& file, const void* data, const AkIOTransferInfo& transfer)
{
    OpenFile* const opened = GetFile(file);
    if (opened->m_pCompressed)
        return AK_Success;
    const auto size = static_cast<std::int32_t>(transfer.m_requestedSize);
    // Each transfer brings its own position, so the file is moved there before the write.
    opened->m_pOwner->FileSeek(opened, static_cast<std::int32_t>(transfer.m_filePosition), SEEK_SET);
    return opened->m_pOwner->FileWrite(opened, data, size) == size ? AK_Success : AK_Fail;
}

bool AudioIOHookDeferred::Init(const AkDeviceSettings& settings, MemHeapId heap)
{
    if (!CreateDevice(settings, AK_SCHEDULER_DEFERRED_LINED_UP, this))
        return false;
    m_lstAsyncHandles.Init("AkDefaultIOHookDeferred::m_lstAsyncHandles", heap,
                           static_cast<int>(settings.m_maxConcurrentIO));
    m_lstAsyncHandles.Release(m_lstAsyncHandles.AllocNode()); // now: later the banks may have filled the heap
    m_pMutex = SysMgr::CreateMutex();
    return true;
}

void AudioIOHookDeferred::Term()
{
    {
        SysLock lock(m_pMutex);
        for (PendingRead& read : m_lstAsyncHandles)
            Complete(read, AK_Fail);
        m_lstAsyncHandles.Reset();
    }
    SysMgr::CloseMutex(std::exchange(m_pMutex, nullptr));
    DestroyDevice();
}

AKRESULT AudioIOHookDeferred::Read(AkFileDesc& file, AkAsyncIOTransferInfo& transfer)
{
    SysLock lock(m_pMutex);
    // A full list refuses the read at once; the engine hears of it from the result, not from a
    // callback.
    if (m_lstAsyncHandles.GetFreeCount() == 0)
        return AK_Fail;
    // Added before it is queued, because the request lies in the node and must stay there until
    // the reading is done.
    PendingRead* const read = m_lstAsyncHandles.PushBack({ &transfer });
    if (QueueRead(&read->m_request, file, transfer.m_pBuffer, transfer))
        return AK_Success;
    m_lstAsyncHandles.Remove(read);
    return AK_Fail;
}

// The request first: once it is called back, the engine may free the buffer.
void AudioIOHookDeferred::Complete(PendingRead& read, AKRESULT result)
{
    // Copied out, since the node is given up before the callback needs it.
    AkAsyncIOTransferInfo* const transfer = read.m_pTransfer;
    AsyncFileMgr::ReleaseRequest(&read.m_request, true);
    m_lstAsyncHandles.Remove(&read);
    transfer->m_pfnCallback(transfer, result);
}

void AudioIOHookDeferred::Poll()
{
    SysLock lock(m_pMutex);
    // The callbacks run on the polling thread, with the mutex held.
    for (PendingRead& read : m_lstAsyncHandles)
        if (AsyncFileMgr::IsComplete(&read.m_request))
            Complete(read, read.m_request.m_bytesRead > 0 ? AK_Success : AK_Fail);
}

void AudioIOHookDeferred::Cancel(AkFileDesc&, AkAsyncIOTransferInfo& transfer, bool cancelAll)
{
    if (!cancelAll)
        return;
    SysLock lock(m_pMutex);
    // Poll may have completed the transfer already; then nothing matches and it is not called back
    // twice.
    for (PendingRead& read : m_lstAsyncHandles)
        if (read.m_pTransfer == &transfer)
            Complete(read, AK_Fail);
}
