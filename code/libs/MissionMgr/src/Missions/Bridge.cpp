/*
 * Finds out how far the hero has come over the bridge, and carries out the walking rule and the
 * level events that both battles share. IsForcedToWalk only answers; nothing changes until
 * SetForcedWalk is called. The event handlers ignore their arguments and act on entities found by
 * name.
 */
#include "Bridge.h"

#include "Entity/Spawner2.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"

#include <cstring>
#include <iterator>

int FindBridgeSection(const char* region)
{
    // The index is the section, so the order matters: FarSideSection, 6, is M7a_REG_B_GCC_3. An
    // entry put in before it would move the far side.
    constexpr const char* regions[] = {
        "M7a_REG_OT_A_1",  "M7a_REG_PD_G_1",  "M7a_REG_PD_N_1",  "M7a_REG_PD_N_2",  "M7a_REG_PD_N_3",
        "M7a_REG_PD_N_4",  "M7a_REG_B_GCC_3", "M7a_REG_PD_N_5",  "M7a_REG_PD_N_6",  "M7a_REG_PD_N_7",
        "M7a_REG_PD_N_8",  "M7a_REG_PD_N_9",  "M7a_REG_PD_N_10", "M7a_REG_PD_N_11", "M7a_REG_PD_N_12",
        "M7a_REG_PD_N_13", "M7a_REG_PD_N_14", "M7a_REG_PD_N_15", "M7a_REG_PD_N_16", "M7a_REG_PD_N_17",
        "M7a_REG_PD_N_18", "M7a_REG_PD_N_19", "M7a_REG_PD_N_20", "M7a_REG_PD_N_21", "M7a_OS_TEXT_IGNIVEX",
    };
    static_assert(std::size(regions) == BridgeSectionCount);
    // A null region skips the loop and gives -1.
    for (int i = 0; i < BridgeSectionCount && region; ++i)
        if (_stricmp(regions[i], region) == 0)
            return i;
    return -1;
}

bool IsForcedToWalk()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero && RegionMgr::IsPointInRegion("M7a_REG_FORCE_WALK", hero->GetPosition());
}

void SetForcedWalk(bool on)
{
    // Turning it off grants both permissions, whatever they were before.
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.m_cast = hero->m_permissions.m_run = !on;
}

void RelaxBridgeCompanions()
{
    for (const char* name : { CorwenName, MaelisName })
        if (Grimcloak2* const companion = EntityRef<Grimcloak2>::Find(name).Get())
            companion->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
}

void OnKillSnipers(const char*, CeScreen*)
{
    // ForEachEnemy would pass over soldiers whom a script already has; these must die too.
    ForEachHostile(
        [](Grimcloak2& enemy)
        {
            // TakeOver clears his scripted request, so it goes before the kill.
            TakeOver(&enemy);
            enemy.RequestKill();
        });
    if (Spawner2* const spawner = EntityRef<Spawner2>::Find("M7a_SPAWNER_NME_A_GCS_1").Get())
    {
        spawner->m_stopAfterWave = true;
        spawner->RequestKillForCurrentWave();
    }
}

void OnGrimcloakTrails(const char*, CeScreen*)
{
    CreateEntities({ "A0_REG_VFX_GC_Atack_0" });
}

void OnRockExplodes(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_E_ROCK_EX" });
}

void OnRockBlows(const char*, CeScreen*)
{
    CreateEntities({ "VFX_Rock_explode_Movie", "M07a_TRIG_ROCKBLOW_POI" });
}
