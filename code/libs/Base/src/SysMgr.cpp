/*
 * Creates threads, mutexes, semaphores and queues on top of Win32 and keeps a record of each in a
 * pooled list. s_mutex guards these lists, since objects may be made and closed on different
 * threads. A SysQueue is put together from a mutex and two semaphores that come from the same
 * lists. Init must run before anything is created, and Shutdown closes what is left.
 */
#include "Base/SysMgr.h"

#include "Base/PooledList.h"
#include "Base/SysQueue.h"

namespace
{
constexpr const char* Tag = "SysMgr";

// Stands outside s_mutexes, because it has to exist before the first list entry and outlast the
// last.
SysMutex s_mutex;
PooledList<SysThread> s_threads;
PooledList<SysMutex> s_mutexes;
PooledList<SysSemaphore> s_semaphores;
PooledList<SysQueue> s_queues;
}

void SysSemaphore::Wait()
{
    WaitForSingleObject(m_handle, INFINITE);
}

bool SysSemaphore::TryWait()
{
    // A timeout of 0 takes one count if there is one and returns at once otherwise.
    return WaitForSingleObject(m_handle, 0) == WAIT_OBJECT_0;
}

void SysSemaphore::Signal()
{
    ReleaseSemaphore(m_handle, 1, nullptr);
}

void SysMgr::Init()
{
    InitializeCriticalSection(&s_mutex.m_section);
    s_threads.Init(Tag, HEAP_MAIN, 16);
    s_mutexes.Init(Tag, HEAP_MAIN, 256);
    s_semaphores.Init(Tag, HEAP_MAIN, 256);
    s_queues.Init(Tag, HEAP_MAIN, 64);
}

void SysMgr::Shutdown()
{
    // Queues go first, because Destroy closes their mutex and semaphores; the loops below would
    // otherwise close them before the queue does.
    for (SysQueue& queue : s_queues)
        SysQueue::Destroy(&queue);
    for (SysThread& thread : s_threads)
        CloseThread(&thread);
    for (SysMutex& mutex : s_mutexes)
        CloseMutex(&mutex);
    for (SysSemaphore& semaphore : s_semaphores)
        CloseSemaphore(&semaphore);
    s_threads.Reset();
    s_mutexes.Reset();
    s_semaphores.Reset();
    s_queues.Reset();
    // Last of all, as every Close function above locks it.
    DeleteCriticalSection(&s_mutex.m_section);
}

SysThread* SysMgr::StartThread(DWORD(WINAPI* entry)(void*), void* argument, std::int32_t scheduling,
                               std::uint32_t stackSize, const char* name)
{
    SysThread* thread;
    {
        // The lock covers the list alone, not the creation of the thread.
        SysLock lock(&s_mutex);
        thread = s_threads.PushFront({ nullptr, entry, argument, scheduling, stackSize, name });
    }
    thread->m_handle = CreateThread(nullptr, stackSize, entry, argument, 0, nullptr);
    if (!thread->m_handle)
        FATAL("Unable to create thread");
    SetThreadPriority(thread->m_handle, THREAD_PRIORITY_NORMAL);
    return thread;
}

SysMutex* SysMgr::CreateMutex()
{
    SysLock lock(&s_mutex);
    SysMutex* mutex = s_mutexes.AddFront();
    // Windows does not allow a critical section to be moved or copied once initialised, so it is
    // set up in place inside the list entry.
    InitializeCriticalSection(&mutex->m_section);
    return mutex;
}

SysSemaphore* SysMgr::CreateSemaphore(std::int32_t initialCount, std::int32_t maximumCount)
{
    SysLock lock(&s_mutex);
    return s_semaphores.PushFront(
        { initialCount, maximumCount, CreateSemaphoreA(nullptr, initialCount, maximumCount, nullptr) });
}

void SysMgr::CloseThread(SysThread* thread)
{
    SysLock lock(&s_mutex);
    // Closing the handle neither stops the thread nor waits for it.
    CloseHandle(thread->m_handle);
    s_threads.Remove(thread);
}

void SysMgr::CloseMutex(SysMutex* mutex)
{
    SysLock lock(&s_mutex);
    DeleteCriticalSection(&mutex->m_section);
    s_mutexes.Remove(mutex);
}

void SysMgr::CloseSemaphore(SysSemaphore* semaphore)
{
    SysLock lock(&s_mutex);
    CloseHandle(semaphore->m_handle);
    s_semaphores.Remove(semaphore);
}

SysQueue* SysQueue::Create()
{
    SysQueue* queue;
    {
        SysLock lock(&s_mutex);
        queue = s_queues.AddFront();
    }
    queue->m_head = queue->m_tail = 0;
    queue->m_pMutex = SysMgr::CreateMutex();
    // One semaphore counts the free slots and the other the filled ones, so a new queue starts
    // with all of its capacity free.
    queue->m_pFree = SysMgr::CreateSemaphore(Capacity, Capacity);
    queue->m_pItems = SysMgr::CreateSemaphore(0, Capacity);
    queue->m_pEntries = static_cast<SysQueueEntry*>(
        MemMgr::Alloc(16, (Capacity + 1) * sizeof(SysQueueEntry), "SysMgr:SysQueue", HEAP_MAIN));
    return queue;
}

// No thread may still be using the queue, since its mutex goes first.
void SysQueue::Destroy(SysQueue* queue)
{
    SysMgr::CloseMutex(queue->m_pMutex);
    SysMgr::CloseSemaphore(queue->m_pFree);
    SysMgr::CloseSemaphore(queue->m_pItems);
    MemMgr::Free(queue->m_pEntries, HEAP_MAIN);
    SysLock lock(&s_mutex);
    s_queues.Remove(queue);
}
