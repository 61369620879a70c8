/*
 * Leads a creature on foot along its path or its route, and turns it. WalkPath and WalkRoute only
 * set m_facing and say whether it moves; Turn, called after the states, does the turning.
 */
#include "Npc/WalkingCreature.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "GameSys/GameTimer.h"

void WalkingCreature::InitWalking(const NamedData& node, float acquireRange, float keepRange)
{
    m_pathType = ParsePathType(node.GetText("PathType"));
    m_pathName = node.GetStringOrNull("Path");
    m_facing = GetForward();
    InitSenses(acquireRange, keepRange, false);
    m_sensor.m_useLineOfSight = m_sensor.m_perceptionOn = true;
    if (m_pAnimObj)
        m_pAnimObj->ForceState(-1, "Idle");
}

bool WalkingCreature::WalkPath(bool upright)
{
    // A path that has ended is begun again here.
    if (!m_followingPath)
        FollowNamedPath(m_pathName, m_pathType, upright);
    // Without a path it faces where it already looks, and so doesn't turn.
    m_facing = m_followingPath ? GetPathFacing() : GetForward();
    return m_followingPath && !m_follower.m_paused && !m_follower.IsWaiting();
}

bool WalkingCreature::WalkRoute()
{
    Vec3 way;
    // The way is taken over only while it moves; otherwise the facing that the caller set remains.
    const bool isMoving = m_navPath.Update(GetCell(), &way) == NavPathStatus::Moving;
    if (isMoving)
        m_facing = way;
    return isMoving;
}

void WalkingCreature::Turn()
{
    // At 90 degrees a second, a frame of a thirtieth of a second allows 3 degrees. The scaled step
    // makes it turn slower in slow motion.
    YawMatrixTowards(m_facing, &m_worldMatrix, m_turnRate * g_gameClock.m_scaledStepSeconds, nullptr, 1);
}

void WalkingCreature::Animate(const char* flag)
{
    if (!m_pAnimObj)
        return;
    m_pAnimObj->SetParamFlag(flag);
    m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("LocoLayerWeight"), 1);
    m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("GetHitLayerWeight"), m_gotHit);
}

void WalkingCreature::StandUpright()
{
    // Keeps the heading and the place, and drops the tilt.
    m_worldMatrix = MakeFrame(GetLevelDirection(GetForward(), { 0, 0, 1 }), GetPosition());
}
