/*
 * Runs the fight along the battlements, the defence of a door while it is unlocked, and a second
 * door through which guards arrive. StateBattlements and StateBattlementsDoorHack each build a
 * short-lived helper, Fight or Siege, around the mission record on every update, so progress has
 * to be kept in the record and its m_step. UpdateDoorB3 is a separate machine that keeps its place
 * in m_doorState. It meets the fight through shared fields of the record: m_guysThroughDoor, set
 * by Fight, lets the second group of guards come, and m_wow[3] moves both of them on.
 */
#include "Camera/CameraMgr.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/HackDoor.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "Mission10A.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

namespace
{
constexpr float UsualTime = -1; // of a text
constexpr char DoorHackEntity[] = "M10A_LOC_B3_HackDoorEntity";
// Opened and shut by UpdateDoorB3 as guards come and go, and opened by FinishDoor for the way
// inside.
constexpr char KeepJoin[] = "NavJoin_Pt2b_Pt3";

// The cast is unchecked, so the state functions must be registered with a Mission10ARecord as
// their owner.
Mission10ARecord& Of(void* owner)
{
    return *static_cast<Mission10ARecord*>(owner);
}

Spawner2* FindSpawner(const char* name)
{
    return EntityRef<Spawner2>::Find(name).Get();
}

// ---- The fight along the battlements

enum Battlements // once each
{
    // Bits in m_step. NEST_MUSIC is 8 and PlayNestMusic adds the index of the nest, so 9 and 10
    // are taken too. A new flag belongs before NEST_MUSIC, or after leaving room for those two.
    FIRST_REINFORCED,
    FIRST_ALLEY_CLEARED,
    FRIENDS_RELEASED,
    FIRST_NEST_MANNED,
    ALLEY_SPAWNED,
    SECOND_REINFORCED,
    FAR_SIDE_STARTED,
    MIDWAVE_MUSIC,
    NEST_MUSIC, // and the next two
};

// Ties a spawner to the music that marks its defeat. The position in Nests matters: it selects the
// flag, and the first entry has a rule of its own.
struct Nest
{
    const char* m_pSpawner;
    const char* m_pMusic;
};
constexpr Nest Nests[] = {
    { "M10A_SPAWN_B1_3", "BattlementsBCombat_SniperNest1Clear" },
    { "M10A_SPAWN_B1_1_Snipers", "BattlementsBCombat_SniperNest2Clear" },
    { "M10A_SPAWN_HACK_2", "BattlementsBCombat_SniperNest3Clear" },
};

// One list for creating the attackers and for testing whether any are left, so the two cannot
// drift apart.
constexpr std::initializer_list<const char*> FarSideAttackers = {
    "M10A_SPAWN_B3_Far_1", "M10A_SPAWN_B3_Far_2", "M10A_SPAWN_B3_Far_3", "M10A_SPAWN_B3_Far_4"
};

// The switch decides which of two spawners opens the first alley. The places that clean up name
// both, so they need not know which one was used.
const char* GetFirstSpawner()
{
    return g_branchedSpawning ? "M10A_SPAWN_B1_1_LegItSpawner" : "M10A_SPAWN_B1_1";
}

// Built anew for each update, so a plain field added here would forget its value by the next turn.
// m_mission must be declared before m_step, whose reference is bound through it.
struct Fight
{
    Mission10ARecord& m_mission;
    ScriptStep& m_step = m_mission.m_step;

    // Called before the current step on each update, so a nest can fall in a later step than the
    // one that manned it and still be heard.
    void PlayNestMusic()
    {
        for (int i = 0; i < std::ssize(Nests); ++i)
        {
            // The first nest stops counting once the far side has begun, when its music would come
            // too late. The other two count at any time.
            const bool counts = i != 0 || !m_step.Has(FAR_SIDE_STARTED);
            if (counts && IsSpawnerDead(Nests[i].m_pSpawner) && m_step.Once(NEST_MUSIC + i))
                SetMusicState(Nests[i].m_pMusic);
        }
    }

    // Used both when the alley is won and when the hero leaves it unfinished, so the friends go on
    // in either case.
    void ClearFirstAlley()
    {
        MissionMgr::SetObjectiveText("CHP_8_M10C_FARB", UsualTime);
        m_mission.EndCompanionsCover();
        m_mission.SendCompanionsOn("M10A_LOC_B_T+VFollowPoint");
    }

    // Does its work once, however often it is called. FightFirstAlley calls it when the alley is
    // won, and FightAlongWalls on each turn, which covers a hero who went out early. The flag also
    // starts UpdateCompanionBattleAI in Update.
    void ReleaseFriends()
    {
        if (!m_step.Once(FRIENDS_RELEASED))
            return;
        if (m_mission.m_companionsInCover)
            m_mission.EndCompanionsCover();
        for (Grimcloak2* companion : m_mission.m_companions.Get())
        {
            SetCompanionFollow(companion, false);
            if (companion) // or he would stand in the open while a foe is at the side of his cover
                companion->m_ignoreCoverAngle = true;
        }
    }

    void FightFirstAlley()
    {
        constexpr char Reinforcement[] = "M10A_SPAWN_B1_1_Reinforce";
        const char* const first = GetFirstSpawner();
        const int enemies = m_mission.CountEnemies();
        // The reinforcement waits until the first group has come in full and at most three enemies
        // are left. A negative count holds it back.
        if (HaveAllCome(first) && enemies >= 0 && enemies <= 3 && m_step.Once(FIRST_REINFORCED))
        {
            CreateEntities({ Reinforcement });
            m_mission.PlayTrail(16);
        }
        if (!m_step.Has(FIRST_ALLEY_CLEARED))
            m_mission.UpdateCorridorCover("M10A_REG_A_EnemyProximityTest_2", "LOC_COVER_HL_Tobbin_1",
                                          "LOC_COVER_HR_Velmira_1");
        // The alley cannot be won before the reinforcement was sent, so beating the first group
        // alone does not end it.
        if (m_step.Has(FIRST_REINFORCED) && IsSpawnerBeaten(first) && IsSpawnerBeaten(Reinforcement) &&
            m_step.Once(FIRST_ALLEY_CLEARED))
        {
            ClearFirstAlley();
            TriggerDialogue("REG_Dialogue_HVa_SD05");
            SetMusicState("CorridorACombat_End");
            KillEntities({ "M10A_SPAWN_B1_1", "M10A_SPAWN_B1_1_LegItSpawner", Reinforcement });
            ReleaseFriends(); // or they would stand in the gateway for as long as he stays near it
        }

        // Kept in a variable because the answer is needed twice below and the region is to be
        // taken once.
        const bool isOutside = TakeRegion("M10A_REG_B1_OutOntoFirstAlley");
        if (isOutside)
        {
            KillEntities({ "M10A_SPAWN_A_2" });
            if (!m_step.Has(FIRST_ALLEY_CLEARED))
            {
                // Enemies still alive are let off their tethers when the hero goes out without
                // beating them, instead of being removed at once. SpawnAlley removes them later.
                for (const char* name : { first, Reinforcement })
                    if (Spawner2* const spawner = FindSpawner(name))
                        spawner->ClearCurrentWaveTethers();
                ClearFirstAlley();
            }
        }
        // m_wow[3] also ends this step, without the hero having taken the region.
        if (isOutside || m_mission.m_wow[3])
        {
            SetMusicState("BattlementsBCombat_DoorOpen");
            m_step.GoTo(1);
        }
    }

    // The roof group is tested before Once, so the flag is not used up while the group is still
    // off.
    void ManFirstNest()
    {
        if (!m_mission.m_roofGroups[ROOF_SNIPERS_1] || !m_step.Once(FIRST_NEST_MANNED))
            return;
        m_mission.PlayTrail(1);
        m_mission.PlayTrail(12);
        CreateEntities({ "M10A_SPAWN_B1_3" });
    }

    // Which enemies come depends on the roof groups: duellers and snipers are switched separately,
    // and with both off the alley stays empty apart from the first nest. Enemies left from an
    // unbeaten first alley are removed first.
    void SpawnAlley()
    {
        if (!IsHeroIn("M10A_REG_B1_Alley1Spawn") || !m_step.Once(ALLEY_SPAWNED))
            return;
        if (!m_step.Has(FIRST_ALLEY_CLEARED))
            KillSpawners({ "M10A_SPAWN_B1_1", "M10A_SPAWN_B1_1_LegItSpawner", "M10A_SPAWN_B1_1_Reinforce" });
        if (m_mission.m_roofGroups[ROOF_DUELLERS])
        {
            m_mission.PlayTrail(7);
            CreateEntities({ "M10A_SPAWN_B2_1" });
        }
        if (m_mission.m_roofGroups[ROOF_SNIPERS_2])
        {
            m_mission.PlayTrail(14);
            m_mission.PlayTrail(2);
            CreateEntities({ "M10A_SPAWN_B2_1_Snipers" });
        }
    }

    // Waits until wave 0 is fully spawned and its member 0 has died. If the duellers were not sent
    // there is no such spawner and no reinforcement. It is called in steps 1 and 2, so the hero
    // may move on before that first death.
    void ReinforceAlley()
    {
        Spawner2* const alley = FindSpawner("M10A_SPAWN_B2_1");
        const Spawner2Wave* const wave = alley ? alley->GetWave(0) : nullptr;
        if (!m_step.Has(ALLEY_SPAWNED) || !wave || !wave->IsFullySpawned() || !wave->IsMemberDead(0) ||
            !m_step.Once(SECOND_REINFORCED))
            return;
        m_mission.PlayTrail(10);
        m_mission.PlayTrail(11);
        CreateEntities({ "M10A_SPAWN_B2_1_Reinforce" });
    }

    // The helpers run in any order of events, each behind its own flag or region. The step ends
    // when the hero reaches the last region, whatever has been beaten by then.
    void FightAlongWalls()
    {
        ReleaseFriends();
        ManFirstNest();
        SpawnAlley();
        ReinforceAlley();
        if (!IsHeroIn("M10A_REG_B1_Alley1SpawnBeneathGuy"))
            return;
        MissionMgr::ShowInfoText("CHP_8_M10C_UACG", UsualTime);
        CreateEntities({ "M10A_REG_B2_FakeFireTarget_1", "M10A_TURRET_B2_Turret_1", "M10A_SPAWN_B2_2" });
        m_step.GoTo(2);
    }

    void GoThroughHole()
    {
        ReinforceAlley();
        if (TakeRegion("M10A_REG_B2_GuysThroughDoor"))
        {
            // Read by UpdateDoorB3, which holds back its second group of guards until this is set.
            m_mission.m_guysThroughDoor = true;
            KillEntities({ "M10A_SPAWN_B2_1", "M10A_SPAWN_B2_1_Reinforce" });
        }
        // The blast does not depend on the region above, so the hero can reach it first.
        if (!IsHeroIn("M10A_REG_B2_HoleExplosion"))
            return;
        KillSpawners({ "M10A_SPAWN_B2_2" });
        BlastAt("M10A_LOC_B_HitFromPos_1", {}, 2.5f, 1.5f);
        CreateEntities({ "M10A_OBJ_2", "M10A_SPAWN_B2_3" });
        m_mission.PlayTrail(15);
        CreateEntities({ "M10A_SPAWN_B2_3_Sniper" });
        m_mission.PlayTrail(4);
        // There is no step 3; the switch in Update goes from 2 to 4.
        m_step.GoTo(4);
    }

    // Sends the four far groups once and ends when the hero gets to the door. The music between
    // them marks a pause but is not needed for going on.
    void FightFarSide()
    {
        if (IsHeroIn("M10A_REG_B3_FarSideAttack") && m_step.Once(FAR_SIDE_STARTED))
        {
            CreateEntities(FarSideAttackers);
            KillSpawners({ "M10A_SPAWN_B1_4", "M10A_SPAWN_B2_3_Sniper" });
        }
        // They are still to come when their spawners are there.
        if (m_step.Has(FAR_SIDE_STARTED) && m_mission.CountEnemies() == 0 &&
            std::ranges::none_of(FarSideAttackers, HasSpawnerMembersLeft) && m_step.Once(MIDWAVE_MUSIC))
            SetMusicState("BattlementsBCombat_Midwave");
        if (!IsHeroIn("M10A_REG_B3_DoorHackStart"))
            return;
        KillEntities({ "M10A_OBJ_2", "M10A_SPAWN_B2_1_Snipers", "M10A_SPAWN_B1_3", "M10A_SPAWN_B2_3" });
        // Undoes what ReleaseFriends set, so that both friends follow again and mind the angle of
        // their cover before the next state begins.
        for (Grimcloak2* companion : m_mission.m_companions.Get())
        {
            SetCompanionFollow(companion, true);
            if (companion)
                companion->m_ignoreCoverAngle = false;
        }
        // The state is set before the checkpoint is saved, the same order as for the checkpoint at
        // the end of the great hall.
        m_mission.m_states.SetState(M10A_STATE_BATTLEMENTS_DOOR_HACK);
        MissionMgr::SaveCheckpointAt("M10A_REG_Checkpoint_3");
    }

    void Update()
    {
        PlayNestMusic();
        if (m_step.Has(FRIENDS_RELEASED))
            m_mission.UpdateCompanionBattleAI();
        // The flag is asked before the region, so once the incidentals exist the region is left
        // alone and they are not created twice.
        if (!m_mission.m_incidentalsCreated && TakeRegion("M10A_REG_B_TriggerIncidentalBattlers"))
            m_mission.CreateIncidentals();
        switch (m_step.m_step)
        {
        case 0:
            return FightFirstAlley();
        case 1:
            return FightAlongWalls();
        case 2:
            return GoThroughHole();
        case 4:
            return FightFarSide();
        }
    }
};

// ---- The door that Velmira opens, while the hero and Tobbin hold the court

enum DoorHack // once each
{
    // Bits in m_step, counted from 0 like those of Battlements. EnterBattlements resets m_step on
    // entering either state, which keeps the flags of one from being read as those of the other.
    TOBBIN_SENT,
    TOBBIN_IN_POSITION,
    TOBBIN_SENT_AGAIN,
    HACK_BEGUN,
    FIRST_TRAIL,
    COVER_MOVED,
    WALL_BLOWN,
    WAVES_CLEARED,
    TOBBIN_AT_DOOR,
    THIRD_WAVE_PENDING, // these two are set and cleared
    TOBBIN_FIRES,
};

// Looks up the friends and the door afresh on each update, so the pointers hold for one turn only.
// Any of the three can be null; the door is, until Begin has created it.
struct Siege
{
    Mission10ARecord& m_mission;
    ScriptStep& m_step = m_mission.m_step;
    Grimcloak2* m_tobbin = m_mission.m_companions.m_tobbin.Get();
    Grimcloak2* m_velmira = m_mission.m_companions.m_velmira.Get();
    HackDoor* m_door = EntityRef<HackDoor>::Find(DoorHackEntity).Get();

    // Once can set a flag but not clear it, hence this. For TOBBIN_FIRES, which is 10, on adds the
    // bit 1u << 10 = 1024, and off masks out that bit and keeps the rest.
    void Set(int flag, bool on)
    {
        m_step.m_done = on ? m_step.m_done | 1u << flag : m_step.m_done & ~(1u << flag);
    }

    // Places run from 1 to 4 in the calls below. The fixed part of the name has 32 characters, so
    // with one digit and the terminator it takes 34 of the 48. Without Tobbin or the locator he
    // keeps his former order.
    void SendTobbinToCover(int place)
    {
        char name[48];
        snprintf(name, sizeof name, "M10A_LOC_B3_HackDoorTobbinCover_%i", place);
        Vec3 position;
        if (!m_tobbin || !GetLocatorPosition(name, &position))
            return;
        constexpr float Radius = 1;
        TakeOver(m_tobbin);
        m_tobbin->RequestHoldCover(position, Radius);
    }

    // He shoots at whoever is ahead of him, or rests.
    void LetTobbinFire(bool on)
    {
        // The flag outlives this turn, and HoldCourt goes on finding him targets while it is set.
        // Clearing the forced target on the way to rest keeps him from holding on to an old one.
        Set(TOBBIN_FIRES, on);
        if (!on && m_tobbin)
            m_tobbin->SetForcedTarget(nullptr);
        Shoot(m_tobbin, on);
    }

    static void SetHealth(Grimcloak2* soldier, float health)
    {
        if (soldier)
            soldier->m_health = soldier->m_maxHealth = health;
    }

    // Clears what the fight before left behind, fire, forced target and scripted request, before
    // Tobbin is taken over for his new part. The door is created here too, so step 1 is the first
    // that can find it.
    void Begin()
    {
        constexpr float Protected = 1500;
        for (Grimcloak2* companion : { m_tobbin, m_velmira })
            if (companion)
            {
                Shoot(companion, false);
                companion->SetForcedTarget(nullptr);
                companion->ClearScriptedRequest();
            }
        TakeOver(m_tobbin);
        SetCompanionFollow(m_tobbin, false);
        CreateEntities({ DoorHackEntity, "M10A_COVER_REG_B_Hack3" });
        for (Grimcloak2* companion : { m_tobbin, m_velmira })
            if (companion) // or he would cross to the foes' side of his wall
                companion->m_ignoreCoverAngle = true;
        // Lasts until FinishDoor sets her back to 100.
        SetHealth(m_velmira, Protected);
        m_step.GoTo(1);
    }

    // Tobbin is sent a second after Begin, and the step does not end before that, even if the door
    // is already unlocking. The hold then keeps the door from finishing until FinishDoor releases
    // it.
    void AwaitUnlocking()
    {
        if (m_step.GetSeconds() > 1 && m_step.Once(TOBBIN_SENT))
            SendTobbinToCover(1);
        if (!m_step.Has(TOBBIN_SENT) || !m_door || m_door->m_state != HackDoor::UNLOCKING)
            return;
        CreateEntities({ "M10A_COVER_REG_B_Hack1", "M10A_COVER_REG_B_Hack2" });
        if (m_velmira)
            m_velmira->m_ignoreCoverAngle = false;
        MissionMgr::SetObjectiveText("CHP_1_M01_QV", UsualTime);
        m_door->m_hold = true;
        m_step.GoTo(2);
    }

    // Sees to it that Tobbin and the hero end up in different places. Once Tobbin is hidden, his
    // place counts as settled and its region goes. If the hero stands in that region first, Tobbin
    // is sent to place 4 instead, once.
    void PlaceTobbin()
    {
        const Player* const hero = PlayerMgr::GetCurrentPlayer();
        const bool isHidden = m_tobbin && m_tobbin->IsHiddenInCover();
        if (isHidden && m_step.Once(TOBBIN_IN_POSITION))
        {
            // SendWaves removes this objective when the hack begins, so it is not brought back
            // after that.
            if (!m_step.Has(HACK_BEGUN))
                CreateEntities({ "M10A_OBJ_2a" });
            KillEntities({ "M10A_REG_B_TobbinInPosition" });
        }
        if (!m_step.Has(TOBBIN_IN_POSITION) && hero && !isHidden &&
            RegionMgr::IsPointInRegion("M10A_REG_B_TobbinInPosition", hero->GetPosition()) &&
            m_step.Once(TOBBIN_SENT_AGAIN))
            SendTobbinToCover(4); // the hero has his place
        if (m_step.Has(TOBBIN_IN_POSITION) && TakeRegion("M10A_REG_B_AldrenInPosition"))
            KillEntities({ "M10A_OBJ_2a" });
    }

    // Follows the progress of the door, with each threshold acted on once. In a single turn
    // several can be passed, so the blocks stand in the order of their thresholds.
    void SendWaves(float progress)
    {
        if (progress > 0.15f && m_step.Once(HACK_BEGUN))
        {
            KillEntities({ "M10A_OBJ_2a" });
            SetMusicState("BattlementsBCombat_HackBegin");
            m_mission.PlayTrail(3);
            CreateEntities({ "M10A_SPAWN_HACK_1" });
            m_mission.PlayTrail(6);
            CreateEntities({ "M10A_SPAWN_HACK_2" });
            // Going to the step it is already in restarts its clock, from which the 5 below is
            // counted. The flags survive this, or HACK_BEGUN would be lost.
            m_step.GoTo(2); // for its time
        }
        if (m_step.Has(HACK_BEGUN) && m_step.GetSeconds() > 5 && m_step.Once(FIRST_TRAIL))
        {
            LetTobbinFire(true);
            m_mission.PlayTrail(0);
        }
        if (progress > 0.62f && m_step.Once(COVER_MOVED))
        {
            LetTobbinFire(false);
            // If the second group still has members he goes to place 3 and the move to place 2 is
            // kept pending; otherwise he goes to place 2 directly.
            const bool isSecondLeft = HasSpawnerMembersLeft("M10A_SPAWN_HACK_2");
            SendTobbinToCover(isSecondLeft ? 3 : 2);
            Set(THIRD_WAVE_PENDING, isSecondLeft);
        }
        // The pending move is settled when the second group is gone. He goes to place 2 only if
        // the third group still has members to fight.
        if (m_step.Has(THIRD_WAVE_PENDING) && !HasSpawnerMembersLeft("M10A_SPAWN_HACK_2"))
        {
            Set(THIRD_WAVE_PENDING, false);
            if (HasSpawnerMembersLeft("M10A_SPAWN_HACK_3"))
                SendTobbinToCover(2);
        }
        // Repeated on each turn from just above 0.69 until the wall goes just above 0.75, so the
        // shaking builds up to the blast.
        if (progress > 0.69f && !m_step.Has(WALL_BLOWN))
            CameraMgr::StartShake(0.4f, 0.3f);
        if (progress > 0.75f && m_step.Once(WALL_BLOWN))
        {
            LetTobbinFire(true);
            CreateEntities({ "M10A_REG_B_POI" });
            BlastAt("M10A_LOC_B_POI", {}, 0.4f, 0.3f);
            PlayScreenMovie("06_wall_blow_out_ETL");
            SetNavJoinState(true, "NavJoin_Pt2c_Pt2b");
            CreateEntities({ "M10A_SPAWN_HACK_3" });
            KillEntities({ "M10A_REG_E_NoFlitstride_4" });
        }
    }

    // Works through the end in order: waves gone, Tobbin at the door, door released, door done.
    // The flag for the waves is kept, so later turns do not depend on the spawners again.
    void FinishDoor()
    {
        if (IsSpawnerGone("M10A_SPAWN_HACK_1") && IsSpawnerGone("M10A_SPAWN_HACK_2") &&
            IsSpawnerGone("M10A_SPAWN_HACK_3"))
            m_step.Once(WAVES_CLEARED);
        if (m_step.Has(WAVES_CLEARED) && m_step.Once(TOBBIN_AT_DOOR))
        {
            // Only if the locator exists is he given a walk, and his fire is stopped before he
            // sets out.
            TakeOver(m_tobbin);
            if (Exists("M10A_LOC_B3_HackDoorNPCPos_Tobbin"))
            {
                SetCompanionFollow(m_tobbin, true);
                LetTobbinFire(false);
                SendTo(m_tobbin, "M10A_LOC_B3_HackDoorNPCPos_Tobbin", true);
            }
        }
        else if (m_step.Has(TOBBIN_AT_DOOR) && m_door && (!m_tobbin || !m_tobbin->IsScriptedRequestBusy()))
            m_door->m_release = true;
        // With no door at all, the step ends as if the hack were done.
        if (m_door && m_door->m_state != HackDoor::DONE)
            return;
        SetHealth(m_velmira, 100);
        SetNavJoinState(true, KeepJoin);
        KillEntities({ "M10A_OBJ_2a", "M10A_REG_E_NoFlitstride_2", "M10A_REG_NoFlitstrideInDoor" });
        CreateEntities({ "M10A_OBJ_3" });
        m_step.GoTo(4);
    }

    void HoldCourt()
    {
        // Keeps him supplied with targets: one he has is kept, otherwise the nearest NPC ahead is
        // forced on him. The order to shoot is renewed each turn.
        if (m_step.Has(TOBBIN_FIRES) && m_tobbin)
        {
            if (GDBHandle target; !m_tobbin->HasTarget())
                if (target = FindNearestNPCAhead(*m_tobbin, Ahead::NotBelow); !target.IsNone())
                    m_tobbin->SetForcedTarget(&target);
            Shoot(m_tobbin, true);
        }
        PlaceTobbin();
        // A missing door counts as full progress, so the waves come instead of being waited for
        // without end.
        SendWaves(m_door ? m_door->GetUnlockProgress() : 1);
        FinishDoor();
    }

    // Sends the friends in one after the other, the second entry at 0.4 and the first at 0.7. A
    // tracker already active is not started again.
    void GoInside()
    {
        constexpr const char* goals[] = { "M10A_LOC_C_TobbinGoto_1", "M10A_LOC_C_VelsaGoto_1" };
        constexpr float after[] = { 0.7f, 0.4f };
        for (int i = 0; i < Mission10ARecord::Friends; ++i)
            if (GotoTracker& tracker = m_mission.m_trackers[i];
                !tracker.m_active && m_step.GetSeconds() > after[i])
                tracker = { .m_active = true, .m_pLocator = goals[i] };
        if (!IsHeroIn("M10A_REG_C_InsideAfterDoorHack") && !IsHeroIn("M10A_REG_C_InsideAfterDoorHack1"))
            return;
        m_mission.m_completeTime = g_gameClock.m_totalSeconds;
        FadeOut(0.2f);
        m_mission.m_states.SetState(M10A_STATE_COMPLETE);
        TriggerDialogue("REG_Dialogue_HVa_SD13");
        SetMusicState("BattlementsBCombat_End");
        KillEntities({ "M10A_OBJ_3", "M10A_REG_C_InsideAfterDoorHack", "M10A_REG_C_InsideAfterDoorHack1" });
        // Step 5 has no case in Update, so the ending is not repeated if this state is updated
        // once more.
        m_step.GoTo(5);
    }

    void Update()
    {
        switch (m_step.m_step)
        {
        case 0:
            return Begin();
        case 1:
            return AwaitUnlocking();
        case 2:
            return HoldCourt();
        case 4:
            return GoInside();
        }
    }
};

// ---- The door "M10A_DOOR_B3_Door", through which two groups of guards come

constexpr int GroupSize = 3;

// Numbers the guards 0 to 5 over two groups of three. Guard 4 gives 4 / 3 + 1 = 2 and 4 % 3 + 1 =
// 2, so M10A_SPAWN_B2_2_2.
std::string GetGuardSpawner(int guard)
{
    return "M10A_SPAWN_B" + std::to_string(guard / GroupSize + 1) + "_2_" +
           std::to_string(guard % GroupSize + 1);
}

// Group 0 covers guards 0 to 2 and group 1 guards 3 to 5. It touches the spawners only; the
// entries in m_guards are moved on by CountDoorGuards.
void SpawnGuards(int group, bool on)
{
    for (int i = 0; i < GroupSize; ++i)
    {
        const std::string name = GetGuardSpawner(group * GroupSize + i);
        if (on)
            CreateEntities({ name.c_str() });
        else
            KillEntities({ name.c_str() });
    }
}

// How many of a group are on their way through it; -1 while some are still to come, and none is.
int CountDoorGuards(Mission10ARecord& mission, int group)
{
    using Guard = Mission10ARecord::Guard;
    // Each call also moves the guards on, from Pending through Alive to Gone, and one guard can
    // make both moves in one call. With one pending and none alive the answer is -1, with one
    // pending and one alive it is 1, and with three gone it is 0.
    int alive = 0;
    bool isPending = false;
    for (int i = group * GroupSize; i < (group + 1) * GroupSize; ++i)
    {
        Guard& guard = mission.m_guards[i];
        const std::string name = GetGuardSpawner(i);
        if (guard == Guard::Pending && HaveAllCome(name.c_str()))
            guard = Guard::Alive;
        if (guard == Guard::Alive)
        {
            const std::string checker = name + "_CHECKER";
            Spawner2* const spawner = FindSpawner(name.c_str());
            const Spawner2Wave* const wave = spawner ? spawner->GetWave(0) : nullptr;
            // He is done with when his wave is missing, when he is dead, or when the hero is in
            // the region with his name and _CHECKER. That region is then removed with him.
            if (!wave || wave->IsMemberDead(0) || IsHeroIn(checker.c_str()))
            {
                guard = Guard::Gone;
                KillEntities({ checker.c_str() });
            }
        }
        alive += guard == Guard::Alive;
        isPending |= guard == Guard::Pending;
    }
    // Keeping -1 apart from 0 stops UpdateDoorB3 from shutting the door between two guards.
    return alive == 0 && isPending ? -1 : alive;
}

// What locations have beside the guards, under names much like theirs.
void CleanUpDoor(const Mission10ARecord& mission)
{
    // For guard 4 this gives M10A_Spawn_B1_2_2. The temporary string lives until the call has
    // returned, so the pointer from c_str holds for as long as it is used.
    for (int i = 0; i < Mission10ARecord::DoorGuards; ++i)
        if (mission.m_guards[i] == Mission10ARecord::Guard::Alive)
            KillSpawners({ ("M10A_Spawn_B1_" + std::to_string(i / GroupSize + 1) + "_" +
                            std::to_string(i % GroupSize + 1))
                               .c_str() });
    KillEntities({ "M10A_SPAWN_B2_1_1_CHECKER", "M10A_SPAWN_B2_1_2_CHECKER", "M10A_SPAWN_B2_1_3_CHECKER",
                   "M10A_SPAWN_B2_2_1_CHECKER", "M10A_SPAWN_B2_2_2_CHECKER", "M10A_SPAWN_B2_2_3_CHECKER" });
}
}

void Mission10ARecord::CreateIncidentals()
{
    // Callers test this flag first; the function itself would create them again.
    m_incidentalsCreated = true;
    CreateEntities({ "Incidental_Student_1:LS_Student_M_4", "Incidental_Student_2:LS_Student_M_4",
                     "Incidental_Grabblin_1:LS_Grabblin_2", "Incidental_Grabblin_2:LS_Grabblin_2" });
}

// Entry shared by both states, either of which may be the first to run. The exchange makes the
// fires a matter of the first entry, while the reset of m_step happens on each.
void Mission10ARecord::EnterBattlements()
{
    m_step = {};
    if (!std::exchange(m_battlementsEntered, true))
        CreateEntities({ "Pt1_VFX_CRE_C_Fire", "Pt1_VFX_CRE_C_2" });
    if (!m_braziersCreated)
    {
        CreateBraziers();
        CreateEntities({ "VFX_TimelineActivator_GC_1", "VFX_TimelineActivator_GC_2" });
    }
}

int Mission10ARecord::StateBattlements(void* owner, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        Of(owner).EnterBattlements();
    else if (phase == STATE_UPDATE)
        Fight{ Of(owner) }.Update();
    return 0;
}

int Mission10ARecord::StateBattlementsDoorHack(void* owner, std::int32_t phase)
{
    Mission10ARecord& mission = Of(owner);
    if (phase == STATE_ENTER)
    {
        mission.EnterBattlements();
        // Needed when the hero passed by the region in the fight, or when the mission is taken up
        // in this state.
        if (!mission.m_incidentalsCreated)
            mission.CreateIncidentals();
    }
    else if (phase == STATE_UPDATE)
        Siege{ mission }.Update();
    return 0;
}

// Lets two groups through, opening the door once a guard has arrived and shutting it when the last
// is gone or dead. m_wow[3] passes over the first group, and leaving the far side region cuts the
// sequence short. Without the door entity nothing moves, and m_doorState waits where it is.
void Mission10ARecord::UpdateDoorB3()
{
    enum // of m_doorState
    {
        Waiting,
        FirstArriving,
        FirstThrough,
        Closing,
        AwaitingSecond,
        SecondSpawning,
        SecondArriving,
        SecondThrough,
        ClosingForGood,
        Closed,
        Done,
    };
    AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find("M10A_DOOR_B3_Door").Get();
    if (!door)
        return;
    const bool hasLeft = RegionMgr::HasLeftRegion("M10A_REG_B3_FarSideAttack");
    // The join is shut along with the door, so that nobody plans a path through it.
    const auto close = [&](int next)
    {
        door->CloseDoor();
        SetNavJoinState(false, KeepJoin);
        m_doorState = next;
    };
    switch (m_doorState)
    {
    case Waiting:
        if (m_doorOpenEvent)
        {
            SpawnGuards(0, true);
            SetNavJoinState(true, KeepJoin);
            m_doorState = FirstArriving;
        }
        else if (m_wow[3])
            m_doorState = AwaitingSecond;
        break;
    case FirstArriving:
    case FirstThrough:
    {
        // A count of -1 neither opens nor shuts the door, as some guards are still on their way.
        const int count = CountDoorGuards(*this, 0);
        if (m_doorState == FirstArriving && count > 0)
        {
            door->OpenDoor();
            m_doorState = FirstThrough;
        }
        else if (m_doorState == FirstThrough && count == 0)
            m_doorState = Closing;
        // Comes after the count and overrules it: the group is removed and the door goes to
        // Closed, past the second group.
        if (hasLeft)
        {
            SpawnGuards(0, false);
            close(Closed);
        }
        break;
    }
    case Closing:
        close(AwaitingSecond);
        break;
    case AwaitingSecond:
        if (m_guysThroughDoor)
            m_doorState = SecondSpawning;
        break;
    case SecondSpawning:
        SpawnGuards(1, true);
        SetNavJoinState(true, KeepJoin);
        m_doorState = SecondArriving;
        // The count is first asked in the same turn as the spawning.
        [[fallthrough]];
    case SecondArriving:
        if (CountDoorGuards(*this, 1) > 0)
        {
            door->OpenDoor();
            m_doorState = SecondThrough;
        }
        else if (hasLeft)
        {
            SpawnGuards(1, false);
            close(Closing);
        }
        break;
    case SecondThrough:
        if (CountDoorGuards(*this, 1) == 0)
            m_doorState = ClosingForGood;
        if (hasLeft)
        {
            SpawnGuards(0, false);
            SpawnGuards(1, false);
            door->CloseDoor(); // the join stays: the friends may be on their way in
            m_doorState = Closed;
        }
        break;
    case ClosingForGood:
        close(Closed);
        break;
    case Closed:
        // The clean-up waits for the door to be fully shut. Done has no case, so it happens once.
        if (door->IsDoorClosed())
        {
            CleanUpDoor(*this);
            m_doorState = Done;
        }
        break;
    }
}
