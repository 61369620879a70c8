/*
 * Steers a giant along the viaduct and moves the mission on after his fall. A state machine runs
 * him, and its states ignore their owner argument and work on the shared record g_mission08A.
 * Chase and Rocks lead through GoOn into Travel, the end of a path into Fight, and a fight the
 * hero has drawn away from into the next Travel. A giant found calm in Travel or Fight goes to
 * Defeated, which waits until his entity is gone. StartGiantControl sets the machine up and so
 * must come before SetControl. Both callbacks at the end use the path index too, for debris and
 * knights.
 */
#include "Mission08AGiant.h"

#include "Audio/AudioManager.h"
#include "Cast.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/DestructableCover.h"
#include "GameAudio/MusicConductor.h"
#include "MissionMgr/Mission08A.h"
#include "Nav/NavData.h"
#include "Nav/NavMgr.h"
#include "Npc/Giant.h"
#include "Npc/StoneKnight.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"

#include <algorithm>
#include <cstdio>
#include <string>

namespace
{
Mission08ARecord& s_mission = g_mission08A;

// Counts before it compares. From -1 the first call gives path 0 and Travel; index 4 still
// travels, though GetPath returns null for it, and only the step to 5 releases the giant.
void GoOn()
{
    s_mission.SetControl(++s_mission.m_pathIndex > Mission08ARecord::Paths ? GiantControl::Released
                                                                           : GiantControl::Travel);
}

bool IsIdle(const Giant* giant)
{
    return giant && giant->GetState() == GIANT_STATE_IDLE;
}

// Attacks ask for this, while Chase and Travel make do with idleness. A null giant is never ready,
// since IsIdle has already refused him.
bool IsReady(const Giant* giant)
{
    return IsIdle(giant) && !giant->IsBusy();
}

int StateChase(void*, std::int32_t phase)
{
    Giant* const giant = s_mission.GetGiant();
    if (phase == STATE_ENTER && giant)
        giant->m_attackAgainEnabled = false;
    if (phase == STATE_UPDATE && IsIdle(giant))
        GoOn();
    return 0;
}

int StateRocks(void*, std::int32_t phase)
{
    constexpr int Rocks = 3;
    Giant* const giant = s_mission.GetGiant();
    if (phase == STATE_ENTER)
        s_mission.m_rocksThrown = 0;
    if (phase != STATE_UPDATE || !IsIdle(giant))
        return 0;
    // The count rises when a throw begins, so at 3 the last rock may still be in his hand. Asking
    // for idleness first lets that throw end before he goes on.
    if (s_mission.m_rocksThrown >= Rocks)
        GoOn();
    else if (IsReady(giant))
    {
        giant->StartRockThrow();
        ++s_mission.m_rocksThrown;
    }
    return 0;
}

// At the place nearest to the hero, of those before him.
void DropSoldier()
{
    constexpr float Range = 31.6f;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    // Markers count from 1, so 0 can stand for none found.
    int nearest = 0;
    float best = Range;
    for (int i = 1; i <= 4; ++i)
    {
        char marker[24];
        snprintf(marker, sizeof marker, "M08A_GC_MARKER_%d", i);
        Vec3 place;
        if (!GetLocatorPosition(marker, &place))
            continue;
        const Vec3 way = place - hero->GetPosition();
        // A positive dot product puts the place ahead of the hero. As best shrinks with each find,
        // the last one kept is the nearest within 31.6.
        if (way.Dot(hero->GetForward()) > 0 && way.Length() < best)
        {
            best = way.Length();
            nearest = i;
        }
    }
    char name[32];
    // Markers 1 to 4 give the soldiers 1, 3, 5 and 7. The name made from 0 is dropped in the next
    // test, as is a soldier who already exists.
    snprintf(name, sizeof name, "M08A_GC_%d:NME_GCD_A_1_1", 2 * nearest - 1);
    if (nearest == 0 || Exists(name))
        return;
    CreateEntities({ name });
    if (Grimcloak2* const soldier = EntityRef<Grimcloak2>::Find(name).Get())
        soldier->SetForcedTarget(&hero->m_handle);
}

// Calm is tested before the path, so a giant beaten just as his path ends falls instead of
// starting a fight. One who is idle with path left is set going again.
int StateTravel(void*, std::int32_t phase)
{
    Giant* const giant = s_mission.GetGiant();
    Path* const path = s_mission.GetPath();
    if (!giant || phase == STATE_EXIT)
        return 0;
    if (phase == STATE_ENTER)
        giant->FollowPath(path);
    else if (giant->m_isCalm)
        s_mission.SetControl(GiantControl::Defeated);
    else if (!giant->HasPath())
    {
        s_mission.SetControl(GiantControl::Fight);
        DropSoldier();
    }
    else if (IsIdle(giant))
        giant->FollowPath(path);
    return 0;
}

int StateFight(void*, std::int32_t phase)
{
    Giant* const giant = s_mission.GetGiant();
    if (phase != STATE_UPDATE || !giant)
        return 0;
    if (giant->m_isCalm)
    {
        s_mission.SetControl(GiantControl::Defeated);
        return 0;
    }
    if (!IsReady(giant))
        return 0;
    // False for every distance when he has no target, so a giant without one doesn't use the club
    // and is free to go on.
    const auto isHeroWithin = [=](float distance)
    { return giant->HasTarget() && giant->m_currentTarget.m_distance < distance; };
    // The order decides. With a club distance of 10, a hero at 8 is clubbed. At 15 he gets a rock
    // if another attack is allowed, and is otherwise waited for once no path is left. From 20 on
    // the giant leaves for the next path.
    if (giant->IsAngry())
        giant->StartDisarmed();
    else if (isHeroWithin(giant->m_clubAttackDistance))
        giant->StartClubAttack();
    else if (giant->CanAttackAgain())
        giant->StartRockThrow();
    else if (giant->HasPath())
        giant->FollowPath(s_mission.GetPath());
    else if (!isHeroWithin(2 * giant->m_clubAttackDistance))
        GoOn();
    return 0;
}

// Over a railing that still stands, if there is one. True: to the hero's right.
bool ChooseRailing(int path)
{
    // The first path has no choice of side: it is railing 0, on the left.
    if (path < 1)
    {
        s_mission.m_fallRailing = 0;
        return false;
    }
    // Path 1 has the railings 2 and 3, path 3 has 6 and 7, and odd numbers are on the right. If 3
    // is chosen but broken, 2 is taken without a further test.
    const int side = rand() % 2;
    const bool isBroken = s_mission.m_railingBroken[side + 2 * path];
    s_mission.m_fallRailing = (isBroken ? 1 - side : side) + 2 * path;
    return s_mission.m_fallRailing % 2 != 0;
}

void BeginFall()
{
    MusicConductor::QueueEvent(AudioManager::GetIDFromString("Music_Combat_Sting"));
    if (s_mission.m_giantIndex == 0)
        CreateEntities({ "REG_Dialogue_VIA_GiantKill01", "M08A_REG_FLITSTRIDE_OUT_A" });
    else if (s_mission.m_giantIndex == 1)
        CreateEntities({ "REG_Dialogue_VIA_GiantKill02", "M08A_REG_FLITSTRIDE_OUT_C" });
    Giant* const giant = s_mission.GetGiant();
    if (!giant)
        return;
    // The last charge has index 4, beyond the paths, and falls as on index 3, with movie number 4.
    // An index of -1 becomes 0.
    const int path = std::clamp(s_mission.m_pathIndex, 0, Mission08ARecord::Paths - 1);
    const bool toRight = ChooseRailing(path);
    char movie[32];
    snprintf(movie, sizeof movie, "M08A_ETL_GiantDefeat_%c_%d", toRight ? 'R' : 'L', path + 1);
    PlayScreenMovie(movie);
    giant->Kill(toRight); // he faces the hero
}

void BreakRailing()
{
    constexpr const char* names[] = {
        "Bridge_Longrailing_wow_object4",         "Bridge_Longrailing_wow_object3",
        "Bridge_Longrailing_wow_object5",         "Bridge_Longrailing_wow_object2",
        "Bridge_Longrailing_wow_object6",         "Bridge_Longrailing_wow_object1",
        "Bridge_Longrailing_big_left_wow_object", "Bridge_Longrailing_big_right_wow_object1",
    };
    static_assert(std::size(names) == Mission08ARecord::Railings);
    // Emptied as it is read, so that StateDefeated breaks one railing for each fall. The caller
    // must have ruled out -1, which is no index into names.
    const int railing = std::exchange(s_mission.m_fallRailing, -1);
    if (DestructableCover* const cover = EntityRef<DestructableCover>::Find(names[railing]).Get())
        cover->m_eventPending = true;
    s_mission.m_railingBroken[railing] = true;
}

int StateDefeated(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        BeginFall();
    if (phase != STATE_UPDATE)
        return 0;
    // As long as his entity exists, only the railing is seen to. The wave changes in an update
    // that no longer finds him.
    if (const Giant* const giant = s_mission.GetGiant())
    {
        if (s_mission.m_fallRailing >= 0 && giant->m_hasFallen)
            BreakRailing();
        return 0;
    }
    if (s_mission.m_states.m_currentState == M08A_STATE_WAVE_1)
    {
        s_mission.m_states.SetState(M08A_STATE_WAVE_2);
        CreateEntities({ "M08A_REG_Save_2" });
    }
    else if (s_mission.m_states.m_currentState == M08A_STATE_WAVE_2)
    {
        s_mission.m_states.SetState(M08A_STATE_WAVE_3);
        CreateEntities({ "M08A_REG_Save_3" });
        s_mission.SetControl(GiantControl::Released);
    }
    return 0;
}

// Indexed by GiantControl, with nothing to run for Released. The assertion below checks the number
// of entries but not their order.
constexpr StateFunction States[] = {
    nullptr, StateChase, StateRocks, StateTravel, StateFight, StateDefeated
};
static_assert(std::size(States) == static_cast<std::size_t>(GiantControl::Count));

std::string GetGiantName(int index)
{
    return "M08A_GIANT_" + std::to_string(index + 1);
}

// For the callbacks, which don't come through the state machine and so can't take a live mission
// for granted.
bool IsRunning()
{
    return !s_mission.m_handle.IsNone() && GameDB::GetEntry(&s_mission.m_handle) &&
           s_mission.m_states.m_currentState > M08A_STATE_DISABLED;
}
}

Path* Mission08ARecord::GetPath() const
{
    if (m_pathIndex < 0 || m_pathIndex >= Paths)
        return nullptr;
    return EntityRef<Path>::Find(("M08A_GIANT_PATH_" + std::to_string(m_pathIndex + 1)).c_str()).Get();
}

Giant* Mission08ARecord::GetGiant() const
{
    return m_giantIndex < 0 ? nullptr : EntityRef<Giant>::Find(GetGiantName(m_giantIndex).c_str()).Get();
}

void Mission08ARecord::StartGiantControl()
{
    m_giantControl = { .m_pOwner = static_cast<MissionRecord*>(this),
                       .m_previousState = -1,
                       .m_currentState = -1,
                       .m_stateCount = std::size(States),
                       .m_pStates = States };
    SetControl(GiantControl::Released);
}

void Mission08ARecord::BringNextGiant()
{
    // At index 2 the third giant has come, and nothing changes any more. Otherwise the path index
    // goes back to -1, so that GoOn starts the new giant on path 0.
    constexpr int Giants = 3;
    if (m_giantIndex + 1 >= Giants)
        return;
    ++m_giantIndex;
    m_pathIndex = -1;
    CreateEntities({ GetGiantName(m_giantIndex).c_str() });
}

// He tears it out of the bridge, and what lies there afterwards is cover.
void Mission08A::OnRockLanded(const Matrix44& place)
{
    constexpr float Above = 1.5f;
    constexpr float Tolerance = 3;
    constexpr float Sunk = 0.05f;
    // One heap for each path index: index 0 gives debris 1, and -1, before the first path, debris
    // 0. A later rock at the same index adds nothing.
    const std::string name = "M08A_Giant_Rock_Debris_" + std::to_string(s_mission.m_pathIndex + 1);
    if (!IsRunning() || Exists(name.c_str()))
        return;
    CreateEntities({ name.c_str() });
    AnimPhysObj* const debris = EntityRef<AnimPhysObj>::Find(name.c_str()).Get();
    if (!debris)
        return;
    // Raised before the search for ground. If a cell is found, its height less 0.05 replaces this
    // one; if not, the heap stays 1.5 above the landing place.
    Vec3 position = place.GetTranslation() + WorldUp * Above;
    const Giant* const giant = s_mission.GetGiant();
    const NavData* const ground =
        NavMgr::FindNavDataAt(giant ? giant->GetCell() : CELL_OUTSIDE, position, Tolerance);
    if (NavCell cell; ground && ground->WorldToCell(position, &cell))
        position.y = ground->GetCellHeight(cell) - Sunk;
    // Starting from the identity drops the rock's rotation and keeps only its position.
    Matrix44 matrix = MatrixIdentity;
    matrix.SetTranslation(position);
    debris->SetTransform(matrix);
    debris->DoorAction(nullptr, DOOR_ACTION_OPEN_AWAY);
}

void Mission08A::OnGiantStomp(GiantSwing swing, float damage)
{
    // Groups count against the paths: a stomp on path 0 warns the knights L_4 and R_4, one on path
    // 3 L_1 and R_1. The test below rules out -1, which would give 5.
    const int group = Mission08ARecord::Paths - s_mission.m_pathIndex;
    if (!IsRunning() || s_mission.m_pathIndex < 0)
        return;
    for (const char* side : { "L_", "R_" })
        if (StoneKnight* const knight =
                EntityRef<StoneKnight>::Find(("M08A_StoneKnight_" + (side + std::to_string(group))).c_str())
                    .Get())
            knight->SignalDodge(swing, damage);
}
