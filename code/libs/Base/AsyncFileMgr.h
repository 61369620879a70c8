#pragma once

#include <cstdint>

struct OpenFile;
struct SysSemaphore;

// Owned by the caller, at a fixed address from QueueRead until ReleaseRequest returned true.
struct AsyncReadRequest
{
    SysSemaphore* m_pDone = nullptr; // null while nothing is pending
    std::int32_t m_bytesRead = 0;    // valid once the read is complete; nobody else looks for a short one

    bool IsPending() const { return m_pDone != nullptr; }
};

// Reads pieces of open files on a thread of its own, one after the other, the lowest priority value first.
// Any thread may call. A file with reads queued must not be used otherwise.
class AsyncFileMgr
{
public:
    static void Init();
    static void Shutdown();

    // False, with nothing pending, when 200 reads wait already: try again later. A file that is inflated
    // ignores the offset and reads on.
    static bool QueueRead(AsyncReadRequest* request, OpenFile* file, void* destination, std::uint32_t count,
                          std::uint32_t offset, std::uint32_t priority);

    // True once the read is complete or nothing is pending.
    static bool IsComplete(const AsyncReadRequest* request);
    // Waits for the read; true when there was no need to.
    static bool WaitForRequest(AsyncReadRequest* request);
    // Takes the read back, or ends it. False while it is being read, unless told to wait for that.
    static bool ReleaseRequest(AsyncReadRequest* request, bool wait);
    // Takes a queued read back without releasing the request; false when it has begun.
    static bool CancelRead(AsyncReadRequest* request);
};
