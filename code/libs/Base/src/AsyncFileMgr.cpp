/*
 * Reads pieces of files on one worker thread while the callers go on. QueueRead gives the request
 * a completion semaphore and queues an entry; the worker pops it, reads, and signals that
 * semaphore, which IsComplete and WaitForRequest test and ReleaseRequest closes. A request without
 * a semaphore counts as complete.
 */
#include "Base/AsyncFileMgr.h"

#include "Base/FileMgr.h"
#include "Base/SysMgr.h"
#include "Base/SysQueue.h"

#include <atomic>

namespace
{
SysQueue* s_pQueue;
SysSemaphore* s_pWork; // something was queued, or the thread is to end
SysSemaphore* s_pQuit;
SysSemaphore* s_pExited;
SysThread* s_pThread;
std::atomic<std::uint32_t> s_sequence;

void ReadEntry(const SysQueueEntry& entry)
{
    // Read on without a seek where the last read stopped; a file that is inflated can do nothing else.
    OpenFile* file = entry.m_pFile;
    if (!file->m_pCompressed && file->m_pOwner->FileTell(file) != std::int64_t(entry.m_offset))
        file->m_pOwner->FileSeek(file, static_cast<std::int32_t>(entry.m_offset), SEEK_SET);
    entry.m_pRequest->m_bytesRead =
        FileMgr::Read(file, entry.m_pDestination, static_cast<std::int32_t>(entry.m_size));

    // From here on the caller may take the request away.
    entry.m_pRequest->m_pDone->Signal();
}

DWORD WINAPI Work(void*)
{
    // The thread sleeps only once the queue is empty, so several signals of s_pWork may merge into
    // one. Quit is tested before each entry; what is still queued then stays unread.
    while (!s_pQuit->TryWait())
    {
        SysQueueEntry entry;
        if (!s_pQueue->Pop(&entry))
            s_pWork->Wait();
        else if (entry.m_pDestination)
            ReadEntry(entry);
    }
    s_pExited->Signal();
    return 0;
}

void End(AsyncReadRequest* request)
{
    SysMgr::CloseSemaphore(request->m_pDone);
    request->m_pDone = nullptr;
}
}

void AsyncFileMgr::Init()
{
    s_pQueue = SysQueue::Create();
    s_pWork = SysMgr::CreateSemaphore(0, 1);
    s_pQuit = SysMgr::CreateSemaphore(0, 1);
    s_pExited = SysMgr::CreateSemaphore(0, 1);
    s_sequence = 0;
    s_pThread = SysMgr::StartThread(Work, nullptr, 1000, 16384, "AsyncFileMgr");
}

void AsyncFileMgr::Shutdown()
{
    // Quit comes before the wake-up: the other way round, the thread could wake, see no quit and
    // sleep again for good.
    s_pQuit->Signal();
    s_pWork->Signal();
    s_pExited->Wait();
    SysMgr::CloseThread(s_pThread);
    for (SysSemaphore* semaphore : { s_pWork, s_pQuit, s_pExited })
        SysMgr::CloseSemaphore(semaphore);
    SysQueue::Destroy(s_pQueue);
}

bool AsyncFileMgr::QueueRead(AsyncReadRequest* request, OpenFile* file, void* destination,
                             std::uint32_t count, std::uint32_t offset, std::uint32_t priority)
{
    request->m_bytesRead = 0;
    // Made before the push, as the worker may signal it at once.
    request->m_pDone = SysMgr::CreateSemaphore(0, 1);
    if (!s_pQueue->Push({ file, offset, count, destination, priority, request, s_sequence }))
    {
        End(request);
        return false;
    }
    ++s_sequence;
    s_pWork->Signal();
    return true;
}

bool AsyncFileMgr::IsComplete(const AsyncReadRequest* request)
{
    if (!request->m_pDone)
        return true;
    if (!request->m_pDone->TryWait())
        return false;
    request->m_pDone->Signal(); // stays visible
    return true;
}

// False means only that it had to wait; the read is complete either way.
bool AsyncFileMgr::WaitForRequest(AsyncReadRequest* request)
{
    if (IsComplete(request))
        return true;
    request->m_pDone->Wait();
    request->m_pDone->Signal();
    return false;
}

bool AsyncFileMgr::ReleaseRequest(AsyncReadRequest* request, bool wait)
{
    if (!request->m_pDone)
        return true;
    // A finished read, or one still in the queue, can end at once. One that the worker has taken
    // must be waited for, since it still writes to the destination and the request.
    if (!request->m_pDone->TryWait() && !CancelRead(request))
    {
        if (!wait)
            return false;
        request->m_pDone->Wait();
    }
    End(request);
    return true;
}

bool AsyncFileMgr::CancelRead(AsyncReadRequest* request)
{
    return s_pQueue->Remove(request);
}
