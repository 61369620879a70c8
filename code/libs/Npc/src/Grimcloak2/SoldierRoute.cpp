// The ways that a soldier takes, the spells that come at him, and what he shouts.
#include "GameAudio/AudioDataLoader.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Nav/GameCoverPoint.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/SpPortalMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>

namespace
{
// Points on free ground come to lie on it; others stay as they are.
Vec3 PutOnGround(const Vec3& point)
{
    const int cell = SpPortalMgr::GetCellOfPoint(point, CELL_ANY);
    const NavData* const grid = NavMgr::FindNavDataNear(point, cell);
    NavCell ground;
    // WorldToCell must come before the walkability test, as it fills in the cell that the test
    // reads. Without a grid, off it or on a blocked cell, the point keeps its height.
    if (!grid || !grid->WorldToCell(point, &ground) || !grid->IsCellWalkable(ground))
        return point;
    return { point.x, grid->GetCellHeight(ground), point.z };
}

// Others may stand in his way in a fight, and beside whom he follows.
bool MindsOthers(const Soldier& soldier)
{
    return soldier.GetState() == GC2_STATE_COMBAT ||
           soldier.m_scriptedRequest.m_id == GC2_SCRIPTED_REQUEST_FOLLOWTOPOS;
}

bool IsNear(const Soldier& soldier, const Vec3& point)
{
    constexpr float Near = 2;
    return Distance(soldier.GetPosition(), point) < Near;
}

// One of four signs is enough: steering once turned him far off his path, the cover he is heading
// for or the next path point is nearer than 2, or his body box is not clear. The last does not
// count under a follow request.
bool MustTurnTightly(const Soldier& soldier)
{
    if (soldier.m_routeFailed)
        return true;
    const GameCoverPoint* const cover = EntityRef<GameCoverPoint>(soldier.m_coverPoint).Get();
    if (cover && soldier.m_actions.m_current == GC2_ACTION_GOTO_COVER &&
        IsNear(soldier, cover->m_cellPosition))
        return true;
    Vec3 next;
    if (soldier.m_navPath.GetCurrentPoint(&next) && IsNear(soldier, next))
        return true;
    return soldier.m_scriptedRequest.m_id != GC2_SCRIPTED_REQUEST_FOLLOWTOPOS && !soldier.m_bodyBoxClear;
}
}

// Fills the steering's direction and goal at once from the new path. False means either that no
// route was found or that he still rests after failed steering; in the second case the old path
// stays untouched.
bool Soldier::PlotRouteTo(const Vec3& point)
{
    if (g_gameClock.m_totalSeconds < m_nextRouteTime)
        return false;
    const Vec3 goal = PutOnGround(point);
    m_debug.m_routeFrom = GetPosition();
    m_debug.m_routeTo = goal;
    m_debug.m_pRouteFailure = nullptr;
    const bool found = m_navPath.PlanRoute(goal, true, &m_debug.m_pRouteFailure);
    m_navPath.Update(GetCell(), &m_steering.m_desiredDirection);
    // Cleared first, so that the goal of an earlier route cannot linger if the new path has no
    // current point.
    m_steering.m_goal = {};
    m_navPath.GetCurrentPoint(&m_steering.m_goal);
    return found;
}

NavPathStatus Soldier::FollowRoute(Vec3* direction)
{
    constexpr float LongestRest = 0.5f;
    constexpr float LeastCosine = 0.05f;
    const NavPathStatus status = m_navPath.Update(GetCell(), direction);
    Vec3 next;
    if (status != NavPathStatus::Moving || !MindsOthers(*this) || !m_navPath.GetCurrentPoint(&next))
        return status;

    // Caps the radius at the way still to go: 3 with the next point 1.5 ahead becomes 1.5.
    m_steering.m_radius = std::min(m_steering.m_radius, Distance(GetPosition(), next));
    m_steering.m_desiredDirection = *direction;
    m_steering.m_goal = next;
    SteeringMgr::Update(&m_handle);
    // Once raised, the flag stays up here and keeps his turns tight. For unit vectors, a cosine
    // under 0.05 is a turn of more than about 87 degrees from his path.
    m_routeFailed |= direction->Dot(m_steering.m_steeringDirection) < LeastCosine;
    if (m_steering.m_hasSteering)
    {
        *direction = m_steering.m_steeringDirection;
        return NavPathStatus::Moving;
    }
    // Steering found no way, so the path is dropped and PlotRouteTo refuses a new one for up to
    // half a second. Otherwise he could plan again on every frame.
    m_navPath.Reset();
    m_nextRouteTime = g_gameClock.m_totalSeconds + RandFloat(LongestRest, 0);
    m_debug.m_pRouteFailure = "Steering Fail";
    return NavPathStatus::Invalid;
}

// Not a mere getter: it also sets how fast the strafe angle rises and falls, at once in tight
// turns and over 1 otherwise.
float Soldier::GetTurnRate()
{
    constexpr float TightRate = 1000;
    constexpr float FreeRate = 360;
    const bool tight = MustTurnTightly(*this);
    m_movement.m_strafeAngle.m_riseTime = m_movement.m_strafeAngle.m_fallTime = tight ? 0 : 1;
    return tight ? TightRate : FreeRate;
}

bool Soldier::IsWithinArrivalRadius(const Vec3& point) const
{
    return Distance(GetPosition(), point) < m_navPath.m_arrivalRadius;
}

bool Soldier::IsSpellIncoming(const GDBHandle* caster) const
{
    constexpr float Radius = 1.5f;
    // A null or empty caster means spells by anyone. Those of his own side are skipped either way.
    const bool onlyByCaster = caster && !caster->IsNone();
    IncomingSpell earliest;
    return SpellsMgr::FindIncomingSpell(&earliest, { .m_centre = GetPosition(),
                                                     .m_radius = Radius,
                                                     .m_entity = onlyByCaster ? *caster : m_handle,
                                                     .m_onlyByEntity = onlyByCaster,
                                                     .m_skipSide = true,
                                                     .m_side = m_category });
}

void Soldier::TryCombatRemark()
{
    constexpr AkUniqueID SoldierTaunts = 0x749AFD9A;
    if (m_category == TargetCategory::Good)
        return;
    const TauntSettings& taunts = AudioDataLoader::GetTauntSettings();
    const float now = g_gameClock.m_totalSeconds;
    const float interval = RandFloat(taunts.m_enemyMaxTime, taunts.m_enemyMinTime);
    // Zero means that no time is set yet, so the first call just starts the clock: at 10 with an
    // interval of 4, he speaks no sooner than 14.
    if (m_nextChatterTime == 0)
        m_nextChatterTime = now + interval;
    if (now < m_nextChatterTime)
        return;
    const bool addressesTarget = HasTarget() && RandChance(taunts.m_probability);
    DialogueController::QueueCombatLine(
        SoldierTaunts, m_handle,
        addressesTarget ? DialogueController::GetSpeakerVoice(&m_sensed.m_handle) : 0,
        DialogueController::OccasionTaunt, 0);
    m_nextChatterTime = now + interval;
}
