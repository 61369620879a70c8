/*
 * Watches eleven spawners by name, turns their arrival and fall into music cues, and completes the
 * mission when the level asks for it. Everything runs in the entry state, in a fixed order:
 * WatchSpawners refreshes the group records and two shared flags, UpdateMusic reads them for each
 * of the four fights, and the camera shakes and the end follow. Event handlers only raise
 * requests, which UpdateEnd picks up. Register resets the shared record and must come before
 * Start. A saved checkpoint number selects the hint text.
 */
#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/Spawner2.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <algorithm>
#include <iterator>
#include <utility>

// The last stand on the stairs. The level sends the enemies; the script follows them with music and Velmira,
// until the great snake comes.
namespace
{
enum M13A_STATE : std::int32_t
{
    M13A_STATE_DISABLED = MISSION_DISABLED,
    M13A_STATE_COMPLETED = MISSION_COMPLETED,
    M13A_STATE_ENTRY = MISSION_ENTRY,
    M13A_STATE_FAILED,
    M13A_STATE_COUNT,
};

// The values index Spawners and the group records. A4 and E belong to no row of Music, yet they
// count in m_isAnyFighting and m_isAnyOpen and so can hold back a lull or an end cue.
enum WatchedGroup
{
    A,
    B,
    A1,
    A2,
    A3,
    A4,
    C,
    D,
    E,
    F,
    G,
    GROUP_COUNT,
};
constexpr const char* Spawners[] = { "A_SPAWNER",  "B_SPAWNER",  "A1_SPAWNER", "A2_SPAWNER",
                                     "A3_SPAWNER", "A4_SPAWNER", "C_SPAWNER",  "D_SPAWNER",
                                     "E_SPAWNER",  "F_SPAWNER",  "G_SPAWNER" };
static_assert(std::size(Spawners) == GROUP_COUNT);

constexpr char CheckpointVariable[] = "M13ACheckpoint";

// The music of a fight in two or three groups. Its cues are null where it has none.
struct FightMusic
{
    // A row of two leaves the third slot at zero, which is A, so nothing may be read beyond
    // m_groupCount.
    WatchedGroup m_groups[3];
    int m_groupCount;
    const char* m_pStart;
    const char* m_pStings[2]; // as the groups fall, but the last
    const char* m_pCount;     // a lull, and its end
    const char* m_pCountEnd;
    const char* m_pEnd;
};
constexpr FightMusic Music[] = {
    { { A, B }, 2, "13a_ACombat_Start", { "13a_ACombat_Sting" }, nullptr, nullptr, "13a_ACombat_End" },
    { { A1, A2, A3 },
      3,
      "13a_A1Combat_Start",
      { "13a_A1Combat_Sting1", "13a_A1Combat_Sting2" },
      "13a_A1Combat_Count",
      "13a_A1Combat_CountEnd",
      "13a_A1Combat_End" },
    { { C, D }, 2, "13a_CCombat_Start", { "13a_CCombat_Sting" }, nullptr, nullptr, "13a_CCombat_End" },
    { { F, G },
      2,
      "13a_FCombat_Start",
      { "13a_FCombat_Sting" },
      "13a_FCombat_Count",
      "13a_FCombat_CountEnd",
      "13a_FCombat_End" },
};

struct FightProgress
{
    bool m_engaged = false;
    // The count UpdateMusic last acted on. It lags behind while a fight of two waits for its
    // second group.
    int m_fallen = 0;
    bool m_counting = false;
    bool m_cleared = false;
};

struct Mission13ARecord : MissionRecord
{
    struct
    {
        bool m_seen = false;
        bool m_done = false; // for good
        // The wave index last seen while the group fought; WatchSpawners compares it to notice a
        // new wave.
        int m_wave = 0;

        bool IsActive() const { return m_seen && !m_done; }
        bool IsFinished() const { return m_seen && m_done; }
    } m_groups[GROUP_COUNT];
    FightProgress m_music[std::size(Music)];
    // Shared by all four fights, so that one beginning during another does not start the music
    // again.
    bool m_isMusicPlaying = false;
    bool m_isAnyFighting = false;
    bool m_isAnyOpen = false;

    ScriptStep m_step;
    bool m_endRequested = false;
    bool m_shortEndRequested = false;
    // Negative until it begins.
    float m_endTime = -1; // of the first frame of it; likewise the next
    float m_shortEndTime = -1;
    int m_checkpoint = 0; // 1: saved, 2: and the third fight was over
};
Mission13ARecord s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

void OnStartEndSequence(const char*, CeScreen*)
{
    s_mission.m_endRequested = true;
}

void OnEndMission(const char*, CeScreen*)
{
    s_mission.m_shortEndRequested = true;
}

constexpr MissionEventEntry Events[] = {
    { "M13_StartEndSequence", OnStartEndSequence },
    { "M13_WiiEndMission", OnEndMission },
};

// ---- The spawners

void FreeVelmira()
{
    if (Grimcloak2* const velmira = EntityRef<Grimcloak2>::Find("NPC_VELMIRA_FINALE:VELMIRA_FINALE").Get())
    {
        // If she is not in the level, nothing is remembered; the next occasion in WatchSpawners
        // tries again.
        velmira->ClearScriptedRequest();
        velmira->SetType(GC2_TYPE_COMPANION);
    }
}

void WatchSpawners()
{
    // Both flags are built anew from all groups and are complete only after the loop, so the music
    // has to be updated afterwards.
    s_mission.m_isAnyFighting = s_mission.m_isAnyOpen = false;
    for (int i = 0; i < GROUP_COUNT; ++i)
    {
        auto& group = s_mission.m_groups[i];
        const Spawner2* const spawner = EntityRef<Spawner2>::Find(Spawners[i]).Get();
        const bool fights =
            spawner && spawner->m_pCurrentWave && !spawner->m_pCurrentWave->AreAllMembersGone();
        // The first sighting only records the group, even if it has no wave yet. The test for
        // being done starts with the next update.
        if (spawner && !group.m_seen)
        {
            group.m_seen = true;
            group.m_wave = spawner->m_currentWaveIndex;
            if (i == A || i == A1 || i == C)
                FreeVelmira();
        }
        else if (group.IsActive())
        {
            const int lastWave = group.m_wave;
            // A spawner that is gone or has nobody left keeps its last index. The test also
            // ensures that the pointer is not null.
            if (fights)
                group.m_wave = spawner->m_currentWaveIndex;
            // The second wave of A1, caught at the one update in which the index becomes 1.
            if (i == A1 && group.m_wave == 1 && group.m_wave != lastWave)
                FreeVelmira();
            // A group that is done is no longer active and does not get here again, so it stays
            // done even if its spawner sends more.
            group.m_done = !fights;
        }
        // Such a late wave still counts as fighting, but no longer as open.
        s_mission.m_isAnyFighting |= group.m_seen && fights;
        s_mission.m_isAnyOpen |= group.IsActive();
    }
}

bool IsEngaged(const FightMusic& music)
{
    const auto& groups = s_mission.m_groups;
    // A fight of two begins with its first group, and only while that one is active. A fight of
    // three begins with whichever group is seen first; that test reads the whole array and suits
    // only rows with three groups.
    if (music.m_groupCount == 2)
        return groups[music.m_groups[0]].IsActive();
    return std::ranges::any_of(music.m_groups, [&](WatchedGroup group) { return groups[group].m_seen; });
}

void UpdateMusic(const FightMusic& music, FightProgress& progress)
{
    const auto play = [](const char* cue)
    {
        if (cue)
            SetMusicState(cue);
    };
    if (!progress.m_engaged && IsEngaged(music))
    {
        progress.m_engaged = true;
        // While the music of another fight is on, this one joins in without its start cue.
        if (!std::exchange(s_mission.m_isMusicPlaying, true))
            play(music.m_pStart);
    }
    const std::span groups(music.m_groups, music.m_groupCount);
    const int fallen = static_cast<int>(std::ranges::count_if(
        groups, [](WatchedGroup group) { return s_mission.m_groups[group].IsFinished(); }));
    // Of two, the second may still be on its way: its arrival is the turn then.
    const bool goesOn =
        groups.size() > 2 ||
        std::ranges::any_of(groups, [](WatchedGroup group) { return s_mission.m_groups[group].IsActive(); });
    // The exchange waits for goesOn. With A done and B not there yet, m_fallen stays 0; when B
    // arrives it becomes 1 and the first sting plays. If two of three fall in the same update,
    // only the second sting plays, at index 2 - 1. The last fall is left to the end cue, which
    // also keeps the index within m_pStings. Groups stay done, so a change means that fallen is at
    // least 1.
    if (goesOn && std::exchange(progress.m_fallen, fallen) != fallen && fallen < music.m_groupCount)
        play(music.m_pStings[fallen - 1]);

    // The lull needs all watched groups to be quiet, not just those of this fight.
    const bool isLull =
        music.m_pCount && progress.m_engaged && !progress.m_cleared && !s_mission.m_isAnyFighting;
    // Clearing the fight also ends a lull, one update later. The second condition keeps
    // m_pCountEnd from following the end cue then.
    if (std::exchange(progress.m_counting, isLull) != isLull && (isLull || !progress.m_cleared))
        play(isLull ? music.m_pCount : music.m_pCountEnd);
    if (progress.m_cleared || fallen < music.m_groupCount)
        return;
    progress.m_cleared = true;
    // The next fight may play its start cue again. The end cue is left out while any group is
    // still open, even one without music.
    s_mission.m_isMusicPlaying = false;
    if (!s_mission.m_isAnyOpen)
        play(music.m_pEnd);
}

// ---- The end

enum Happenings
{
    FIRST_FAKE_FIGHT, // and three more
    // The four fake fights use 0 to 3 in m_step, so this must not be less than 4.
    END_BEGUN = 4,
    SNAKE_CAME,
};

void ShakeAtFakeFights()
{
    constexpr const char* regions[] = { "REG_Soundfx_HC_SHDm_Fake_FCa01", "REG_Soundfx_HC_SHDm_Fake_FCa02",
                                        "REG_Soundfx_HC_SHDm_Fake_FCa03", "REG_Soundfx_HC_SHDm_Fake_FCa04" };
    // The place is tested first, so that a number is used up only when the hero is really there.
    for (int i = 0; i < 4; ++i)
        if (IsHeroIn(regions[i]) && s_mission.m_step.Once(FIRST_FAKE_FIGHT + i))
            CameraMgr::StartShake(2, 2);
}

void BeginEnd()
{
    s_mission.m_endTime = UnscaledNow();
    CreateEntities({ "Sessith_Camera_Activation_Zone", "VFX_GH_Dust_Fall_EndMission" });
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The zone and the dust come in any case; the stumble needs both the hero and the marker.
    if (Vec3 point; hero && GetLocatorPosition("F_Marker_Sessith_Stumble", &point))
    {
        hero->GetHit(point);
        hero->m_cover.m_wanted = false;
    }
}

void UpdateEnd()
{
    constexpr float ShortFade = 1.5f;
    constexpr float SnakeTime = 2.5f;
    constexpr float Length = 5;
    // The short way out: requested at 200, it fades and completes the mission after 201.5. It runs
    // independently of the longer end below.
    if (s_mission.m_shortEndRequested)
    {
        if (s_mission.m_shortEndTime < 0)
        {
            s_mission.m_shortEndTime = UnscaledNow();
            FadeOut(ShortFade);
        }
        if (UnscaledNow() > s_mission.m_shortEndTime + ShortFade)
            SetState(M13A_STATE_COMPLETED);
    }
    if (!s_mission.m_endRequested)
        return;
    // BeginEnd has to set m_endTime before the tests below read it; measured from the initial -1,
    // both times could have passed already.
    if (s_mission.m_step.Once(END_BEGUN))
        BeginEnd();
    // With a beginning at 200, the snake comes after 202.5 and the mission completes after 205.
    // The time is tested before Once, which would otherwise be used up too early.
    if (UnscaledNow() > s_mission.m_endTime + SnakeTime && s_mission.m_step.Once(SNAKE_CAME))
        CreateEntities({ "Sessith", "REG_Dialogue_HC_SHDm_SD02" });
    if (UnscaledNow() > s_mission.m_endTime + Length)
        SetState(M13A_STATE_COMPLETED);
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        GiveStorySpells();
        MissionMgr::StartChallengeTimer();
        s_mission.m_step = {};
        s_mission.m_endRequested = s_mission.m_shortEndRequested = false;
    }
    if (phase != STATE_UPDATE)
        return 0;
    WatchSpawners();
    for (std::size_t i = 0; i < std::size(Music); ++i)
        UpdateMusic(Music[i], s_mission.m_music[i]);
    ShakeAtFakeFights();
    UpdateEnd();
    return 0;
}

// ---- The script

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    // The first save gives 1, and one made after group C is done gives 2. The maximum keeps a 2
    // that was loaded, since the group records themselves are not saved here.
    s_mission.m_checkpoint = std::max(s_mission.m_checkpoint, s_mission.m_groups[C].IsFinished() ? 2 : 1);
    SaveNumber(s_mission, CheckpointVariable, s_mission.m_checkpoint);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    s_mission.m_checkpoint = LoadNumber(s_mission, CheckpointVariable);
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_targetBias = 1;
}

std::span<const char* const> GetHintTexts(void*)
{
    // Static, because the returned span still points into the array after the function has
    // returned.
    static constexpr const char* Texts[] = { "CHP_12_QVT_TCEBM", "CHP_12_QVT_IPD", "CHP_12_QVT_IFBL" };
    // Checkpoint 0 gives the first text, 1 the second and 2 the third. The clamp keeps any other
    // loaded number inside the array.
    return std::span(Texts).subspan(std::clamp(s_mission.m_checkpoint, 0, 2), 1);
}

// Neither the disabled nor the failed state has a function. The order is that of the enum and must
// match StateNames.
constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted, StateEntry, nullptr };
static_assert(std::size(States) == M13A_STATE_COUNT);
constexpr const char* StateNames[] = { "M13A_STATE_DISABLED", "M13A_STATE_COMPLETED", "M13A_STATE_ENTRY",
                                       "M13A_STATE_FAILED" };
constexpr MissionScript Script = { .m_pEntityName = "mis_13A_maelisslaststand_stairs",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events };
}

void Mission13A::Register()
{
    // Also sets both end times back to -1, on which UpdateEnd relies for the short end. Register
    // then works on the fresh record.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnGetHintTexts = GetHintTexts });
}

void Mission13A::Start()
{
    SetState(MISSION_ENTRY);
}
