/*
 * Lets mission events and tweak messages change the shared g_npcSwitches. One table serves both
 * steps: Declare announces its event names and Register attaches the handlers, then binds tweak
 * handlers to the addresses of further switches.
 */
#include "Npc/NpcAiEvents.h"

#include "Base/CommsMessageData.h"
#include "Npc/NpcSwitches.h"
#include "ceFrontEnd/GameEventManager.h"

NpcSwitches g_npcSwitches;

namespace
{
// The AI and firing switches are stored as "off" flags, so an enabling event writes false:
// NPCEnableAIFiring clears m_firingOff.
template<bool NpcSwitches::*Switch, bool Value>
void Set(const char*, CeScreen*)
{
    g_npcSwitches.*Switch = Value;
}

constexpr MissionEventEntry Events[] = {
    { "NPCEnableAIUpdate", Set<&NpcSwitches::m_aiOff, false> },
    { "NPCDisableAIUpdate", Set<&NpcSwitches::m_aiOff, true> },
    { "NPCEnableAIFiring", Set<&NpcSwitches::m_firingOff, false> },
    { "NPCDisableAIFiring", Set<&NpcSwitches::m_firingOff, true> },
};
}

void NpcAiEvents::Declare()
{
    for (const auto& [name, handler] : Events)
        GameEventManager::Declare(name);
}

void NpcAiEvents::Register()
{
    GameEventManager::RegisterTable(Events);

    NpcSwitches& s = g_npcSwitches;
    for (bool* value :
         { &s.m_ignoreHits, &s.m_keepAlive, &s.m_oneHitKills, &s.m_fixedFlyingSpeed, &s.m_showLegs,
           &s.m_showPaths, &s.m_showSenses, &s.m_showActions, &s.m_showShots, &s.m_showCover })
        MessageHandlerTable::Register(TweakBool, value);
    MessageHandlerTable::Register(TweakFloat, &s.m_flyingSpeed);
    MessageHandlerTable::Register(TweakInt, &s.m_selectedIndex);
}
