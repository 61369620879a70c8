/*
 * Checks that event names match in any case, that the latest handler replaces the earlier one, and
 * that events which are unknown, only declared or unregistered are passed over without a call.
 */
#include "Base/MemMgr.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/support/TestSupport.h"

#include <string>

namespace
{
std::string s_calls;

void First(const char* data, CeScreen*)
{
    s_calls += std::string("first:") + data + ' ';
}
void Second(const char* data, CeScreen*)
{
    s_calls += std::string("second:") + data + ' ';
}
}

TEST(GameEventManager, CallsTheLatestHandlerAndKeepsItsEntryWithoutOne)
{
    MemMgr::Init();
    MemMgr::CreateHeap(0x10000, HEAP_MAIN, "MAIN");

    GameEventManager::Fire("ShowScreen", "early"); // nobody knows it yet
    GameEventManager::Register("ShowScreen", First);
    // Declaring a name that has a handler must not take the handler away.
    GameEventManager::Declare("ShowScreen");
    GameEventManager::Declare("Later");
    GameEventManager::Fire("SHOWSCREEN", "a");
    GameEventManager::Fire("Later", "b");

    // One name stands twice in the table, and its last entry must win.
    const MissionEventEntry table[] = { { "Later", First }, { "ShowScreen", Second }, { "Later", Second } };
    GameEventManager::RegisterTable(table);
    GameEventManager::Fire("Later", "c");
    GameEventManager::Fire("ShowScreen", "d");

    GameEventManager::UnregisterTable(table);
    GameEventManager::Fire("Later", "e");
    GameEventManager::Shutdown();
    // The events with "early", "b" and "e" must leave no trace.
    EXPECT_EQ(s_calls, "first:a second:c second:d ");
}
