/*
 * Maps hashed event names to handlers and calls them with the event's data and the current screen.
 * Registering or declaring creates the table when needed, while firing and unregistering do
 * nothing for a name that is not there. A name that was once added keeps its entry until Shutdown
 * or a new Init.
 */
#include "ceFrontEnd/GameEventManager.h"

#include "Base/HashDict.h"
#include "Base/Names.h"
#include "GameDB/GameDBLock.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

static HashDict<GameEventFn> s_events;
static bool s_initialised;

static GameEventFn* FindOrAdd(const char* name)
{
    if (!s_initialised)
        GameEventManager::Init();
    const std::uint32_t hash = NameHash(name);
    return s_events.FindOrAdd(hash, hash);
}

static GameEventFn* Find(const char* name)
{
    const std::uint32_t hash = NameHash(name);
    return s_initialised ? s_events.Find(hash, hash) : nullptr;
}

void GameEventManager::Init()
{
    // A second Init therefore drops all the handlers registered so far.
    if (s_initialised)
        Shutdown();
    s_events.Init("CeFrontEndMgr:GameEventManager", HEAP_MAIN, 250, 8, 1024);
    s_initialised = true;
}

void GameEventManager::Shutdown()
{
    s_events.Clear();
    s_initialised = false;
}

bool GameEventManager::IsInitialised()
{
    return s_initialised;
}

void GameEventManager::Register(const char* name, GameEventFn handler)
{
    const GameDBLock lock; // missions register during a load, while the loading screen fires events
    *FindOrAdd(name) = handler;
}

void GameEventManager::Declare(const char* name)
{
    const GameDBLock lock;
    GameEventFn* handler = FindOrAdd(name);
    // Leaves a handler that is already set, so declaring and registering a name may come in either
    // order.
    if (!*handler)
        *handler = NullFunc;
}

void GameEventManager::RegisterTable(std::span<const MissionEventEntry> entries)
{
    for (const MissionEventEntry& entry : entries)
        Register(entry.m_pName, entry.m_pfnHandler);
}

void GameEventManager::UnregisterTable(std::span<const MissionEventEntry> entries)
{
    // The entry stays with a handler that does nothing, so firing the event later is harmless and
    // it can be registered again.
    for (const MissionEventEntry& entry : entries)
        if (GameEventFn* handler = Find(entry.m_pName))
            *handler = NullFunc;
}

void GameEventManager::Fire(const char* name, const char* data)
{
    if (const GameEventFn* handler = Find(name))
        (*handler)(data, CeFrontEndMgr::GetCurrentScreen());
}
