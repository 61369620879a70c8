/*
 * Sends four spirits along their paths beside the hero, then plays out a timed ending. Level
 * events only raise flags in the shared record; the walking state takes them up at a later update.
 * Each update tends every spirit, including how far he may get from the hero, and then lets
 * UpdateEnd release them one by one, fade out and complete the mission. Register resets the record
 * and must precede Start, whose entry state goes straight on to walking. Loading a state also
 * disarms the hero.
 */
#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Entity/GameEffect.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/PathFollowNPC.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"
#include "Spells/SpellSelect.h"

#include <iterator>
#include <utility>

// The hero's last walk through the forest, without his spells, beside four spirits.
namespace
{
enum M11B_STATE : std::int32_t
{
    M11B_STATE_DISABLED = MISSION_DISABLED,
    M11B_STATE_COMPLETED = MISSION_COMPLETED,
    M11B_STATE_ENTRY = MISSION_ENTRY,
    M11B_STATE_FAIL,
    M11B_STATE_WALKING_TO_MALG,
    M11B_STATE_COUNT,
};

struct Spirit
{
    const char* m_pName;
    const char* m_pPath;
    const char* m_pEffect;
    float m_resumeDistance; // of his tether, while he is ahead; 10 times as far when he is not
    float m_stopDistance;
    float m_farResumeDistance;
    float m_farStopDistance;
    bool m_facesHero;
};
enum SpiritName
{
    EDRIC,
    WENNA,
    LORCAN,
    ORRIN,
    SPIRIT_COUNT,
};
// The rows stand in the order of SpiritName, whose values index them. The wide distances are 32
// and 52 against 3.2 and 5.2 for the first two, but 21 and 41 against 2.6 and 4.1 for the others.
constexpr Spirit Spirits[] = {
    { "Edric_Marwick", "EdricPath", "VFX_Ghost_Edric", 3.2f, 5.2f, 32, 52, true },
    { "Wenna_Marwick", "WennaPath", "VFX_Ghost_wenna", 3.2f, 5.2f, 32, 52, true },
    { "Lorcan", "LorcanPath", "VFX_Ghost_Lorcan", 2.6f, 4.1f, 21, 41, false },
    { "Orrin", "OrrinPath", "VFX_Ghost_Orrin", 2.6f, 4.1f, 21, 41, false },
};
static_assert(std::size(Spirits) == SPIRIT_COUNT);

struct Mission11BRecord : MissionRecord
{
    ScriptStep m_step;
    // Lowered once the spirit has been sent off. StateWalking does not clear these on entering, so
    // an entry that came early still counts.
    bool m_enters[SPIRIT_COUNT] = {};
    // Keeps UpdateSpirit from turning him to the hero again after LetGo.
    bool m_letGo[SPIRIT_COUNT] = {};
    bool m_endRequested = false;
    float m_endTime = 0; // of its beginning
};
Mission11BRecord s_mission;

PathFollowNPC* GetSpirit(int spirit)
{
    return EntityRef<PathFollowNPC>::Find(Spirits[spirit].m_pName).Get();
}

template<int Spirit>
void OnSpiritEnters(const char*, CeScreen*)
{
    s_mission.m_enters[Spirit] = true;
}

void OnStartCinematicEnd(const char*, CeScreen*)
{
    s_mission.m_endRequested = true;
}

constexpr MissionEventEntry Events[] = {
    { "M11B_EdricEntry", OnSpiritEnters<EDRIC> },      { "M11B_WennaEntry", OnSpiritEnters<WENNA> },
    { "M11B_LorcanEntry", OnSpiritEnters<LORCAN> },    { "M11B_OrrinEntry", OnSpiritEnters<ORRIN> },
    { "M11B_StartCinematicEnd", OnStartCinematicEnd },
};

void DisarmHero()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    hero->m_permissions.m_cast = hero->m_permissions.m_run = false;
    hero->m_loadout.Clear();
    hero->m_shieldAvailable = 0;
    // The selection screen should not stay open over the loadout emptied above.
    SpellSelect::CloseScreen();
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE)
        s_mission.m_states.SetState(M11B_STATE_WALKING_TO_MALG);
    return 0;
}

void SetTether(PathFollowNPC& npc, const Spirit& spirit, bool isAhead)
{
    // In each row the resume distance is less than the stop distance, so the far field gets the
    // smaller number: Edric, when ahead, has 3.2 here and 5.2 as the near one.
    npc.m_tetherFarDistance = isAhead ? spirit.m_resumeDistance : spirit.m_farResumeDistance;
    npc.m_tetherNearDistance = isAhead ? spirit.m_stopDistance : spirit.m_farStopDistance;
}

void SendSpirit(PathFollowNPC& npc, const Spirit& spirit)
{
    npc.m_pathType = PathType::OneWay;
    npc.SetPath(spirit.m_pPath);
    npc.m_tetherToActivePlayer = true;
    npc.m_tetherDistance = spirit.m_stopDistance;
    // He starts out as if he were ahead; UpdateSpirit corrects this in the same update if the
    // level has its marker.
    SetTether(npc, spirit, true);
}

void FaceHero(PathFollowNPC& npc, const Player& hero)
{
    Vec3 way = hero.GetPosition() - npc.GetPosition();
    // Only the level direction counts, so that he does not tilt and the three rows stay at right
    // angles. A hero at (3, 2, 4) from him gives (3, 0, 4), of length 5, and so a forward of (0.6,
    // 0, 0.8).
    way.y = 0;
    // Straight above or below him there is no direction to normalise, so he keeps the facing he
    // has.
    if (way.Length() == 0)
        return;
    const Vec3 forward = way.Normalized();
    npc.m_worldMatrix.SetRow(0, WorldUp.Cross(forward));
    npc.m_worldMatrix.SetRow(1, WorldUp);
    npc.m_worldMatrix.SetRow(2, forward);
    npc.m_facingOverride = forward;
    npc.m_hasFacingOverride = true;
}

void UpdateSpirit(int index, const Player& hero)
{
    constexpr float PlaybackRate = 1.2f;
    constexpr float Ahead = 3;
    const Spirit& spirit = Spirits[index];
    PathFollowNPC* const npc = GetSpirit(index);
    // If he is not in the level yet, his entry flag stays raised and he is sent off once he is
    // found.
    if (!npc)
        return;
    if (npc->m_pAnimObj)
        npc->m_pAnimObj->SetPlaybackRate(PlaybackRate);
    if (std::exchange(s_mission.m_enters[index], false))
        SendSpirit(*npc, spirit);
    // At the very end he turns to his way.
    if (spirit.m_facesHero && !s_mission.m_letGo[index])
        FaceHero(*npc, hero);
    // The effect is an entity of its own and has to be carried to his place at each update.
    if (GameEffect* const ghost = EntityRef<GameEffect>::Find(spirit.m_pEffect).Get())
    {
        ghost->SetPosition(npc->GetPosition());
        ghost->KeepUpWithCamera();
    }
    // Ahead means nearer to the marker by at least 3. With the hero 23 away, a spirit at 20 gets
    // the tight distances and one at 21 the wide ones. Without the marker the distances stay as
    // they were.
    if (Vec3 goal; GetLocatorPosition("Distance_Marker", &goal))
        SetTether(*npc, spirit,
                  Distance(npc->GetPosition(), goal) + Ahead <= Distance(hero.GetPosition(), goal));
}

void LetGo(int spirit)
{
    // Set even if he is not found. Without it, FaceHero would raise the facing override again at
    // the next update.
    s_mission.m_letGo[spirit] = true;
    if (PathFollowNPC* const npc = GetSpirit(spirit))
    {
        npc->m_pathType = PathType::OneWay;
        npc->m_tetherToActivePlayer = false;
        npc->m_hasFacingOverride = false;
    }
}

void UpdateEnd()
{
    // Seconds since the request. If it came at 100, Orrin goes after 125, Lorcan after 126.1,
    // Edric after 126.4 and Wenna after 127.3. The fade starts after 138.5 and lasts 1.5, which
    // leads up to completion after 140.
    constexpr float times[] = { 25, 26.1f, 26.4f, 27.3f, 38.5f, 40 };
    constexpr int leaves[] = { ORRIN, LORCAN, EDRIC, WENNA };
    ScriptStep& step = s_mission.m_step;
    // A repeated request starts the whole sequence over from step 1.
    if (std::exchange(s_mission.m_endRequested, false))
    {
        s_mission.m_endTime = g_gameClock.m_totalSeconds;
        CreateEntities({ "FF_MusT_Ending" });
        step.m_step = 1;
    }
    // Step 0 means not begun and 7 means over. The range has to be tested before times is read at
    // step - 1.
    if (step.m_step < 1 || step.m_step > std::ssize(times) ||
        g_gameClock.m_totalSeconds <= s_mission.m_endTime + times[step.m_step - 1])
        return;
    // Steps 1 to 4 release one spirit each, 5 fades and 6 completes. Only one step is taken per
    // update, so none is skipped after a long frame.
    if (step.m_step <= std::ssize(leaves))
        LetGo(leaves[step.m_step - 1]);
    else if (step.m_step < std::ssize(times))
        FadeOut(1.5f);
    else
        s_mission.m_states.SetState(M11B_STATE_COMPLETED);
    ++step.m_step;
}

int StateWalking(void*, std::int32_t phase)
{
    constexpr float PlaybackRate = 1.2f;
    if (phase == STATE_ENTER)
    {
        // An end requested before the walk began does not count.
        s_mission.m_endRequested = false;
        s_mission.m_step = {};
    }
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (phase != STATE_UPDATE || !hero)
        return 0;
    // UpdateSpirit has its own constant for the same rate; change both to keep the hero and the
    // spirits in step.
    if (hero->m_pAnimObj)
        hero->m_pAnimObj->SetPlaybackRate(PlaybackRate);
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    for (int i = 0; i < SPIRIT_COUNT; ++i)
        UpdateSpirit(i, *hero);
    UpdateEnd();
    return 0;
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    DisarmHero();
}

// One entry for each state, in the order of the enum, as in StateNames. The assertion catches a
// missing entry but not two that are exchanged.
constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted, StateEntry,
                                     MissionCommon::StateFail, StateWalking };
static_assert(std::size(States) == M11B_STATE_COUNT);
constexpr const char* StateNames[] = { "M11B_STATE_DISABLED", "M11B_STATE_COMPLETED", "M11B_STATE_ENTRY",
                                       "M11B_STATE_FAIL", "M11B_STATE_WALKING_TO_MALG" };
constexpr MissionScript Script = {
    .m_pEntityName = "Mission11B", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void Mission11B::Register()
{
    // The flags and the step of an earlier run go first; Register then works on the fresh record.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnSaveState = MissionCommon::SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip });
}

void Mission11B::Start()
{
    s_mission.m_states.SetState(MISSION_ENTRY);
}
