/*
 * Runs the second half of the bridge as a row of areas, each with a move, a fight and a short
 * pause before the next, until an event blows the bridge and the mission completes. The area index
 * ties it together: it picks the row of the table and Dallin's greatest health, decides whether
 * the hero snipes, and is saved with the game. Dallin's own state machine runs beside the script's
 * and leads from the move into the fight. At each update his health is checked first, and while he
 * lies dying both machines stand still.
 */
#include "Mission07B.h"

#include "Camera/CameraMgr.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Scripts.h"
#include "Spells/SpellSelect.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>

namespace
{
// Saving and loading share this name; if they differed, the area would be lost on loading.
constexpr char AreaVariable[] = "M07BDallinLocInfo";
constexpr char MaelisOfBridge[] = "NPC_M07b_Maelis";
constexpr char FailSlowMotion[] = "SLOW_MOTION_CONTROL";
constexpr char EmptyTether[] = "M07b_NME_A_EMPTY_TETHER";
constexpr float CoverSearch = 10;
constexpr float UsualTime = -1; // of a text

// Indexed by the area number. The last two rows name just the fields they use and leave the other
// pointers null, so code that reads a row must test them first.
constexpr BridgeArea AreaTable[] = {
    { "MARKER_M7b_Dallin1",
      { "SPAWNER_NME_A_GCC", "SPAWNER_NME_A_GCD" },
      "CoveredBridgeACombat_Start",
      "CoveredBridgeACombat_WaveEnd",
      "CoveredBridgeACombat_End",
      5.2f,
      "M07b_Dallin_move_to_1",
      "M07b_NME_A_DALLIN_TETHER",
      "MARKER_M7b_CorwenBridgeLoc1",
      nullptr,
      0.66f,
      3.5f,
      true },
    { "MARKER_M7b_Dallin2",
      { "SPAWNER_NME_B_GCC", "SPAWNER_NME_B_GCD" },
      "CoveredBridgeBCombat_Start",
      "CoveredBridgeBCombat_WaveEnd",
      "CoveredBridgeBCombat_End",
      0,
      "Timeline_Corwen_Walk_1",
      "M07b_NME_B_DALLIN_TETHER",
      "MARKER_M7b_CorwenBridgeLoc2",
      "MARKER_M7b_TP_Dallin2",
      3.8f,
      0.3f,
      true },
    { "MARKER_M7b_Dallin5",
      { "SPAWNER_NME_D_GCD", "SPAWNER_NME_D_GCDR" },
      "CoveredBridgeDCombat_Start",
      "CoveredBridgeDCombat_WaveEnd",
      "CoveredBridgeDCombat_End",
      0,
      "Timeline_Corwen_Walk_2",
      "M07b_NME_D_DALLIN_TETHER",
      "MARKER_M7b_CorwenBridgeLoc3",
      "MARKER_M7b_TP_Dallin5",
      5.4f,
      0.4f,
      true },
    { "MARKER_M7b_Dallin7",
      { "SPAWNER_NME_F_GC", "SPAWNER_NME_F_GCR" },
      "CoveredBridgeFCombat_Start",
      "CoveredBridgeFCombat_WaveEnd",
      "CoveredBridgeFCombat_End",
      0,
      "Timeline_Corwen_Walk_3",
      "M07b_NME_F_DALLIN_TETHER",
      "MARKER_M7b_CorwenBridgeLoc4",
      "MARKER_M7b_TP_Dallin7",
      0.6f,
      3.3f,
      true },
    { .m_pPlace = "MARKER_M7b_Dallin8",
      .m_pSpawners = { "SPAWNER_NME_G_GC_Crudwicks" },
      .m_pMovie = "M07a_Scripted_Event",
      .m_pTether = "M07b_NME_G_DALLIN_TETHER",
      .m_pHeroPlace = "MARKER_M7b_CorwenBridgeLoc5" },
    { .m_pPlace = "MARKER_M7b_Dallin9",
      .m_pTether = "M07b_NME_H_DALLIN_TETHER",
      .m_pTeleport = "MARKER_M7b_TP_Dallin9" },
};
// The greatest health values are counted by the same constant, so a new row needs it raised too.
static_assert(std::size(AreaTable) == Mission07BRecord::Areas);
constexpr int MaelisArea = 4; // she fights along, and he needs no more help

// The one record that all functions here work on; Register empties it before each use.
Mission07BRecord s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// He snipes until Maelis fights along.
void PrepareHero()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    // Areas 0 to 3 give the sniper's view, 4 and 5 free movement. LoadState must have replaced the
    // player before this runs, or the settings would go to the old one.
    const bool snipes = s_mission.m_areaIndex < MaelisArea;
    hero->m_loadout.AddSpell(SPELL_SAXIFEX, "Saxifex_Aldren");
    hero->m_loadout.SelectSpell(SPELL_SAXIFEX, true);
    hero->m_sniperBlend = snipes;
    hero->SetState(snipes ? PLR_STATE_SNIPER : PLR_STATE_MOVE);
}

// ---- Events

void OnBlowBridge(const char*, CeScreen*)
{
    SetState(M07B_STATE_BLOW_BRIDGE);
    s_mission.SetCompanionState(DallinState::Gone);
}

void OnSpawnCrudwicks(const char*, CeScreen*)
{
    // The event may come again or the spawner may exist already; the test keeps it from being
    // created twice.
    if (!Exists("SPAWNER_NME_G_GC_Crudwicks"))
        CreateEntities({ "SPAWNER_NME_G_GC_Crudwicks", "M7b_PROP_HOLE_COLLISION" });
}

void OnSpawnEnemyTrails(const char*, CeScreen*)
{
    PlayScreenMovie("M07b_GC_G_1_ETL");
}

void OnPullBackCamera(const char*, CeScreen*)
{
    PlayScreenMovie("M07b_Crudwick_to_corwen");
}

void OnDallinRunsUnderFire(const char* data, CeScreen*)
{
    // Null or empty data switches running under fire off, any other text switches it on.
    // StateEndCombat switches it off too.
    if (Grimcloak2* const dallin = GetDallin())
        dallin->m_runUnderFire = data && *data;
}

void OnMissionObjective(const char*, CeScreen*)
{
    MissionMgr::SetObjectiveText("CHP_5_M07B", UsualTime);
}

void OnSaxifexUnlocked(const char*, CeScreen*)
{
    if (!HasSeenCredits())
        OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_1_M01_YGPT", 4);
}

void OnSaxifexLesson(const char*, CeScreen*)
{
    CreateEntities({ "M07b_TRIGGER_A_Saxifex_text" });
}

void OnDefeatObjective(const char*, CeScreen*)
{
    MissionMgr::SetObjectiveText("CHP_2_M03A_HAR", UsualTime);
}

void OnClearObjective(const char*, CeScreen*)
{
    MissionMgr::ClearObjectiveText();
    OnScreenText::SetObjective(0);
}

constexpr MissionEventEntry Events[] = {
    { "M07B_BlowBridge", OnBlowBridge },
    { "SpawnCrudwickNME", OnSpawnCrudwicks },
    { "SpawnEnemyTrails", OnSpawnEnemyTrails },
    { "PullBackCam", OnPullBackCamera },
    { "DallinRunUnderFire", OnDallinRunsUnderFire },
    { "MissionObjective", OnMissionObjective },
    { "SaxifexUnlock", OnSaxifexUnlocked },
    { "SaxifexLearn", OnSaxifexLesson },
    { "DefeatNMEOBJ", OnDefeatObjective },
    { "ClearOBJ", OnClearObjective },
};

// ---- Dallin's health

void ReadHealthList()
{
    // An area without a value of its own takes the one before it. With 400 for area 0, none for
    // area 1 and 200 for area 2, the result is 400, 400, 200, or 1000, 1000, 500 on hard. Without
    // a list, or after a value of zero or less, 300 is used, which makes 750 on hard.
    constexpr float Usual = 300;
    const float scale = g_gameSettings.GetDifficulty() == DIFFICULTY_HARD ? 2.5f : 1;
    const NamedData* const node = LevelMgr::FindActiveNamedData("M7b_DallinHealthList");
    const bool isList = node && node->StringEquals("Type", "HealthList");
    float last = 0;
    for (int i = 0; i < Mission07BRecord::Areas; ++i)
    {
        const NameKey key = NameKey::MakeIndexed("Value", i);
        if (isList && node->Has(key))
            last = static_cast<float>(node->GetInt(key));
        s_mission.m_maxHealth[i] = std::floor((last > 0 ? last : Usual) * scale);
    }
}

void BeginFailure()
{
    // From now on WatchHealth calls Fail instead of this. The time is kept apart from the flag
    // because it also shows later that the failure has already begun once.
    s_mission.m_failing = true;
    s_mission.m_failTime = UnscaledNow();
    CameraMgr::ActivateByType(CAMERA_ZOOM_TO_ENTITY);
    SlowMotionControl* const clock = EntityRef<SlowMotionControl>::Find(FailSlowMotion).Get();
    if (clock && !clock->IsActive())
        clock->Activate();
    SpellSelect::CloseScreen();
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.m_cast = false;
}

void Fail()
{
    // Called at each update while he lies dying, it does nothing until more than 4 seconds have
    // passed since BeginFailure.
    constexpr float Delay = 4;
    if (UnscaledNow() - s_mission.m_failTime <= Delay)
        return;
    MissionMgr::TriggerMissionFailed();
    // The flag goes but the fail time stays, so WatchHealth neither fails the mission twice nor
    // begins the failure anew.
    s_mission.m_failing = false;
    SlowMotionControl* const clock = EntityRef<SlowMotionControl>::Find(FailSlowMotion).Get();
    if (clock && clock->IsActive())
        clock->Deactivate();
}

void CallForHelp(const Grimcloak2& dallin, float maximum)
{
    // With a maximum of 300 the limits are 180, 90 and 30. At a health of 80 the first two are
    // passed, so the level is 2 and its line is spoken, even if level 1 was skipped.
    constexpr float shares[] = { 0.6f, 0.3f, 0.1f };
    int level = s_mission.m_helpLevel;
    for (int i = 0; i < 3; ++i)
        if (dallin.m_health < shares[i] * maximum)
            level = std::max(level, i + 1);
    // The level only rises within an area, so regaining health and losing it again does not repeat
    // a line. EnterNextArea sets it back to 0.
    if (level == s_mission.m_helpLevel)
        return;
    s_mission.m_helpLevel = level;
    constexpr const char* lines[] = { "Dallin_Helpme_Corwen_lvl01", "Dallin_Helpme_Corwen_lvl02",
                                      "Dallin_Helpme_Corwen_lvl03" };
    // The level has just risen from at least 0, so it is 1 or more and the index is valid.
    DialogueController::QueueLine(lines[level - 1], dallin.m_handle.m_id);
}

// False while he lies dying: then everything else stands still.
bool WatchHealth()
{
    Grimcloak2* const dallin = GetDallin();
    // Past this limit his death no longer fails the mission. The limit also keeps the index into
    // the health values in range, as the area number can reach Areas.
    if (dallin && s_mission.m_areaIndex < MaelisArea)
    {
        if (dallin->m_health <= 0)
        {
            if (s_mission.m_failing)
                Fail();
            else if (s_mission.m_failTime == 0)
                BeginFailure();
            return false;
        }
        const float maximum = s_mission.m_maxHealth[s_mission.m_areaIndex];
        const float regeneration = g_gameSettings.GetDifficulty() == DIFFICULTY_HARD ? 50 : 20; // per second
        CallForHelp(*dallin, maximum);
        // In a step of 0.05 seconds he regains 1 point, or 2.5 on hard. The minimum also brings
        // him down when a new area has a lower maximum than the health he carries over.
        dallin->m_health = std::min(dallin->m_health + regeneration * g_gameClock.m_stepSeconds, maximum);
    }
    const bool needsHelp = s_mission.m_areaIndex < MaelisArea;
    ShowHealthBar(HEALTH_BAR_FRIEND, needsHelp ? dallin : nullptr,
                  needsHelp ? s_mission.m_maxHealth[s_mission.m_areaIndex] : 0, "CHP_MIS_DAL");
    return true;
}

// ---- The battle

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        OnScreenText::ShowObjective(OnScreenText::INFORMATION, "CHP_5_M07B", 10);
    if (phase == STATE_UPDATE)
        SetState(M07B_STATE_MOVING);
    return 0;
}

void SetMaelisFighting()
{
    Grimcloak2* const maelis = EntityRef<Grimcloak2>::Find(MaelisOfBridge).Get();
    Vec3 place;
    if (!maelis)
        return;
    // LoadState has taken her out of the targets; she becomes one again only when her fight
    // begins.
    SetTargetEnabled(maelis->m_handle, true);
    if (GetLocatorPosition("MARKER_M7b_MaelisBattleLocator", &place))
        maelis->RequestHoldCover(place, CoverSearch);
    Shoot(maelis, true);
}

struct AreaEnemies
{
    int m_remaining = 0;
    int m_spawned = 0;
    // Starts true because each spawner found can only clear it: an area with no spawner, like the
    // last one, counts as over at once.
    bool m_isOver = true;
};

AreaEnemies CountAreaEnemies(const BridgeArea& area)
{
    AreaEnemies enemies;
    for (const char* name : area.m_pSpawners)
        if (const Spawner2* const spawner = name ? EntityRef<Spawner2>::Find(name).Get() : nullptr)
        {
            enemies.m_remaining += spawner->GetRemainingCount();
            // Counts the members of all waves that have been given an entity, while the remaining
            // number comes from the spawner itself. StateCombat compares the two.
            for (const Spawner2Wave& wave : spawner->m_waves)
                for (const Spawner2Member& member : wave.m_members)
                    enemies.m_spawned += !member.m_handle.IsNone();
            enemies.m_isOver &= spawner->IsFinished();
        }
    return enemies;
}

// In the first area one soldier after the other takes the sniper's place.
class SniperRotation
{
public:
    // StateCombat builds this anew at each update, so the plain pointers to soldiers are not kept
    // from one update to the next. How far the rotation has come is read from the soldiers' own
    // types and states.
    explicit SniperRotation(const BridgeArea& area)
    {
        for (const char* name : area.m_pSpawners)
            if (const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
                spawner && spawner->m_pCurrentWave)
                for (const Spawner2Member& member : spawner->m_pCurrentWave->m_members)
                    if (Grimcloak2* const soldier = member.GetGrimcloak2())
                        Add(*soldier);
    }

    void Update()
    {
        // One soldier of some other kind in the current waves is enough to stop the rotation.
        if (m_hasOthers || !GetLocatorPosition(Place, &m_place))
            return;
        // The order of these cases is the rotation: while somebody is scripted nobody else is
        // sent, then soldiers in cover are dealt with, and a sniper is sent only when neither kind
        // is left.
        if (Count(&IsScripted) > 0)
            ReleaseArrived();
        else if (const int covers = Count(&IsCover); covers > 0)
        {
            // Waits until all of them rest, then moves the one farthest from the hero. There is at
            // least one cover soldier here, so the search cannot return null.
            if (Count(&IsResting) == covers)
                SetEmptyTether(*FindFarthest(&IsCover, GetHeroPosition()));
        }
        else if (Grimcloak2* const sniper = FindFarthest(&IsSniper, m_place);
                 sniper && Distance(sniper->GetPosition(), m_place) > FarFromPlace)
            SendToPlace(*sniper);
    }

private:
    static constexpr char Place[] = "MARKER_M7b_Sniper";
    static constexpr int MaxSoldiers = 8;
    static constexpr float FarFromPlace = 4;
    using Test = bool (*)(const Grimcloak2&);

    static bool IsScripted(const Grimcloak2& soldier) { return soldier.IsScripted(); }
    static bool IsCover(const Grimcloak2& soldier)
    {
        return soldier.m_type == GC2_TYPE_COVER || soldier.m_type == GC2_TYPE_ELITE_COVER;
    }
    static bool IsSniper(const Grimcloak2& soldier) { return soldier.m_type == GC2_TYPE_SNIPER; }
    static bool IsResting(const Grimcloak2& soldier)
    {
        return IsCover(soldier) && soldier.GetState() == GC2_STATE_SCRIPTED;
    }

    void Add(Grimcloak2& soldier)
    {
        // Noted before the limit is tested, so a soldier beyond the eighth still counts for this
        // flag although he is not stored.
        m_hasOthers |= !IsScripted(soldier) && !IsCover(soldier) && !IsSniper(soldier);
        if (m_count < MaxSoldiers)
            m_soldiers[m_count++] = &soldier;
    }
    int Count(Test test) const
    {
        return static_cast<int>(std::count_if(m_soldiers, m_soldiers + m_count,
                                              [=](const Grimcloak2* soldier) { return test(*soldier); }));
    }
    Grimcloak2* FindFarthest(Test test, const Vec3& point) const
    {
        // Stays null when nobody passes the test; of two equally far the earlier one is kept.
        Grimcloak2* farthest = nullptr;
        for (int i = 0; i < m_count; ++i)
            if (test(*m_soldiers[i]) && (!farthest || Distance(m_soldiers[i]->GetPosition(), point) >
                                                          Distance(farthest->GetPosition(), point)))
                farthest = m_soldiers[i];
        return farthest;
    }
    static Vec3 GetHeroPosition()
    {
        const Player* const hero = PlayerMgr::GetCurrentPlayer();
        return hero ? hero->GetPosition() : Vec3{};
    }
    static void SetEmptyTether(Grimcloak2& soldier)
    {
        soldier.ClearCoverTetherRegions();
        KeepToCoverIn(&soldier, EmptyTether);
    }
    void ReleaseArrived()
    {
        Quat rotation = QuatIdentity;
        GetCreationTransform(Place, &m_place, &rotation);
        for (int i = 0; i < m_count; ++i)
            if (IsFree(m_soldiers[i]))
            {
                m_soldiers[i]->SetObjectivePosition(m_place, &rotation);
                // The type decides whether the next update takes him for a cover soldier or a
                // sniper, and so which case follows.
                m_soldiers[i]->SetType(m_soldiers[i]->m_defaultType);
                KeepToCoverIn(m_soldiers[i], EmptyTether);
            }
    }
    void SendToPlace(Grimcloak2& sniper)
    {
        // His old cover regions go before he is sent off; ReleaseArrived gives him the new one
        // when he is there.
        sniper.ClearCoverTetherRegions();
        TakeOver(&sniper);
        sniper.RequestMoveToPos(m_place);
        Shoot(&sniper, true);
    }

    Grimcloak2* m_soldiers[MaxSoldiers] = {};
    int m_count = 0;
    bool m_hasOthers = false;
    Vec3 m_place = {};
};

void BeginCombat()
{
    const BridgeArea* const area = s_mission.GetArea();
    if (!area)
        return;
    if (area->m_pStartMusic)
        SetMusicState(area->m_pStartMusic);
    if (s_mission.m_areaIndex == MaelisArea)
        SetMaelisFighting();
    // An area without music for the half counts as already done, so StateCombat does not pass a
    // null name on.
    s_mission.m_waveMusicDone = !area->m_pHalfMusic;
}

int StateCombat(void*, std::int32_t phase)
{
    const BridgeArea* const area = s_mission.GetArea();
    if (phase == STATE_ENTER)
        BeginCombat();
    // After the last area there is no row, and nothing below may run without one.
    if (!area || phase == STATE_ENTER)
        return 0;
    if (phase == STATE_EXIT)
    {
        // The index still names the area just fought, since EnterNextArea raises it only in the
        // next state.
        if (area->m_pEndMusic)
            SetMusicState(area->m_pEndMusic);
        if (Player* const hero = PlayerMgr::GetCurrentPlayer())
            hero->SetViewLimits(0, 0, false);
        return 0;
    }
    const AreaEnemies enemies = CountAreaEnemies(*area);
    // With 8 spawned the limit is 8 / 2 + 2 = 6, so the music changes at 5 remaining; with 7 the
    // division rounds down and it changes at 4.
    if (!s_mission.m_waveMusicDone && enemies.m_remaining < enemies.m_spawned / 2 + 2)
    {
        SetMusicState(area->m_pHalfMusic);
        s_mission.m_waveMusicDone = true;
    }
    const Grimcloak2* const dallin = GetDallin();
    // Even with all enemies gone, the fight goes on until Dallin has finished the attack he is
    // making.
    if (enemies.m_isOver && !(dallin && dallin->IsActionRunning(GC2_ACTION_SHOOTING)))
        SetState(M07B_STATE_END_COMBAT);
    if (s_mission.m_areaIndex == 0)
        SniperRotation(*area).Update();
    return 0;
}

void EnterNextArea()
{
    // After the last area the index stays at Areas and no state is set, so the script waits in
    // END_COMBAT until the event blows the bridge.
    if (++s_mission.m_areaIndex >= Mission07BRecord::Areas)
        return;
    s_mission.m_helpLevel = 0;
    if (Grimcloak2* const dallin = GetDallin())
        dallin->ClearCoverTetherRegions();
    SetState(M07B_STATE_MOVING);
    s_mission.SetCompanionState(DallinState::GotoPosition);
}

int StateEndCombat(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        // A fresh step starts the pause of one second and lets Once(0) pass again for this area.
        s_mission.m_step = {};
        if (Grimcloak2* const dallin = GetDallin())
            dallin->m_runUnderFire = false;
    }
    // Once matters most after the last area, where the state goes on updating and the index would
    // otherwise keep rising.
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > 1 && s_mission.m_step.Once(0))
        EnterNextArea();
    if (phase != STATE_EXIT)
        return 0;
    // On the usual way out the index has already been raised, so after area 0 the checkpoint is
    // M7b_SavePoint1 and the area saved is the one about to begin. Places without such an entity
    // save nothing.
    char checkpoint[32];
    snprintf(checkpoint, sizeof checkpoint, "M7b_SavePoint%d", s_mission.m_areaIndex);
    if (Exists(checkpoint))
        MissionMgr::SaveCheckpointAt(static_cast<const char*>(checkpoint));
    return 0;
}

int StateBlowBridge(void*, std::int32_t phase)
{
    constexpr float Delay = 8.5f;
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > Delay)
        SetState(M07B_STATE_COMPLETED);
    return 0;
}

// ---- The script

void Update(void* owner)
{
    // The health check must come first: returning here is what stops both the script and Dallin's
    // machine.
    if (!WatchHealth())
        return;
    MissionCommon::Update(owner);
    s_mission.m_companionState.Update();
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    SaveNumber(s_mission, AreaVariable, s_mission.m_areaIndex);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // The upper bound is Areas itself, not the last row, because that value means that all areas
    // are done. The index must be set before the hero and Dallin's health are prepared from it.
    s_mission.m_areaIndex = std::clamp(LoadNumber(s_mission, AreaVariable), 0, Mission07BRecord::Areas);
    ReadHealthList();
    CreateEntities({ "EntityZoomCameraDallin" });
    CreateEntityList("M07b_Create_Bombardment");
    MissionMgr::ReplacePlayer("Player_Corwen");
    PrepareHero();
    // Needs the list read above. A loaded game starts him with the full health of the area,
    // whatever he had before.
    if (Grimcloak2* const dallin = GetDallin(); dallin && s_mission.GetArea())
        dallin->m_health = s_mission.m_maxHealth[s_mission.m_areaIndex];
    // The saved number holds only the area, so Dallin's state has to be derived from the mission's
    // state.
    if (s_mission.m_states.m_currentState == M07B_STATE_BLOW_BRIDGE)
        s_mission.SetCompanionState(DallinState::Gone);
    // True in the last area and after it, so what the finish needs is there again after loading.
    if (s_mission.m_areaIndex >= Mission07BRecord::Areas - 1)
        CreateEntities({ "M7B_POI_LEVEL_FINISH", "M7B_CRE_OBJ_MARKER_1", "REG_Dialogue_CBbSD46",
                         "M07b_TRIG_CUTSCENE_CS08_1", "M7b_PROP_HOLE_COLLISION", "M7a_Maelis_GOTO_Pos",
                         "M7B_KILL_OBJ_TEXT" });
    if (const Grimcloak2* const maelis = EntityRef<Grimcloak2>::Find(MaelisOfBridge).Get())
        SetTargetEnabled(maelis->m_handle, false);
}

void Terminate(void* owner)
{
    // WatchHealth shows the bar and will not run any more to take it away.
    CameraMgr::GetHealthBar(HEALTH_BAR_FRIEND).m_visible = false;
    MissionCommon::Terminate(owner);
}

// The positions are the M07B_STATE values, and the names below must keep the same order. MOVING
// has no function, so its end must come from elsewhere.
constexpr StateFunction States[] = {
    nullptr,     StateEntry,     nullptr, // Dallin leads on to the fight
    StateCombat, StateEndCombat, StateBlowBridge, MissionCommon::StateCompleted,
};
static_assert(std::size(States) == M07B_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M07B_STATE_DISABLED",   "M07B_STATE_ENTRY",       "M07B_STATE_MOVING",    "M07B_STATE_COMBAT",
    "M07B_STATE_END_COMBAT", "M07B_STATE_BLOW_BRIDGE", "M07B_STATE_COMPLETED",
};
constexpr MissionScript Script = { .m_pEntityName = "Mission07B",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_completedState = M07B_STATE_COMPLETED,
                                   .m_pfnTerminate = Terminate };
}

const BridgeArea* Mission07BRecord::GetArea() const
{
    // Null once all areas are done, which callers must test for.
    return m_areaIndex < Areas ? &AreaTable[m_areaIndex] : nullptr;
}

Grimcloak2* GetDallin()
{
    return EntityRef<Grimcloak2>::Find("NPC_M07b_Dallin").Get();
}

void Mission07B::Register()
{
    // Clears what an earlier run left behind; with an old fail time WatchHealth would not begin a
    // new failure. It must come before Register and StartCompanion, or it would wipe out what they
    // set up.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip });
    s_mission.StartCompanion();
}

void Mission07B::Start()
{
    SetState(M07B_STATE_ENTRY);
}
