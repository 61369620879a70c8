#pragma once

#include "Base/Windows.h"

#include <cstdint>

// The threads, mutexes and semaphores that the game's threads share. They come from pools, so that making
// and closing one allocates nothing. Any thread may make and close them.

struct SysThread
{
    HANDLE m_handle;
    DWORD(WINAPI* m_pfnEntry)(void* argument);
    void* m_pArgument;
    std::int32_t m_scheduling; // kept for reference, like the name
    std::uint32_t m_stackSize; // in bytes
    const char* m_pName;
};

// Its owner may lock it again. No kernel call as long as nobody has to wait.
struct SysMutex
{
    CRITICAL_SECTION m_section;

    void Lock() { EnterCriticalSection(&m_section); }
    void Unlock() { LeaveCriticalSection(&m_section); }
};

struct SysSemaphore
{
    std::int32_t m_initialCount;
    std::int32_t m_maximumCount;
    HANDLE m_handle;

    void Wait();
    bool TryWait(); // takes it only when it is signalled now
    void Signal();
};

// Holds a mutex for a scope.
class SysLock
{
public:
    explicit SysLock(SysMutex* mutex) : m_pMutex(mutex) { mutex->Lock(); }
    ~SysLock() { m_pMutex->Unlock(); }
    SysLock(const SysLock&) = delete;
    SysLock& operator=(const SysLock&) = delete;

private:
    SysMutex* m_pMutex;
};

class SysMgr
{
public:
    // Before the heaps exist: the pools take their first memory at their first use.
    static void Init();
    // After all worker threads have ended.
    static void Shutdown();

    // A thread that runs at once, at normal priority.
    static SysThread* StartThread(DWORD(WINAPI* entry)(void* argument), void* argument,
                                  std::int32_t scheduling, std::uint32_t stackSize, const char* name);
    static SysMutex* CreateMutex();
    // The handshakes of the worker threads (kick, done, quit, exited) count 0 of 1.
    static SysSemaphore* CreateSemaphore(std::int32_t initialCount, std::int32_t maximumCount);

    static void CloseThread(SysThread* thread);
    static void CloseMutex(SysMutex* mutex);
    static void CloseSemaphore(SysSemaphore* semaphore);
};
