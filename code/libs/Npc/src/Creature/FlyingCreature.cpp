/*
 * Reads what a flying creature needs from its node, and flies it about until it has to fight.
 * StartIdle clears the flags that FlyUntilFight then keeps from frame to frame.
 */
#include "Npc/FlyingCreature.h"

#include "LevelMgr/LevelMgr.h"

void FlyingCreature::InitFlying(const NamedData& node, float acquireRange, float keepRange)
{
    m_pathType = ParsePathType(node.GetText("PathType"));
    m_pathName = node.GetStringOrNull("Path");
    m_exitPathName = node.GetStringOrNull("IdleExitPath");
    m_tetherName = node.GetStringOrNull("TetherRegion");
    const NamedData* const pivot = LevelMgr::FindActiveNamedData(node.GetText("StaticSensorPivot"));
    const bool hasPivot = pivot && pivot->GetVector("Position", &m_sensorPivot);
    InitSenses(acquireRange, keepRange, true, hasPivot ? &m_sensorPivot : nullptr);
}

void FlyingCreature::Sense(std::initializer_list<PositionSelectorSettings*> selectors)
{
    // Looked up at the first Sense and not at set-up. The exchange empties the name, so it is done
    // once.
    if (const NameKey name = std::exchange(m_tetherName, {}); !name.IsNone())
        FindAIRegion(name, &m_tether);
    Creature::Sense(selectors);
}

void FlyingCreature::StartIdle()
{
    m_exitPathStarted = m_pathFlown = false;
}

// True when the fight shall begin: at once if no exit path can be followed, else when that path
// has ended. Once it has started, losing sight of the enemy doesn't call it back.
bool FlyingCreature::FlyUntilFight(bool seesEnemy, float acceleration, float maximumSpeed)
{
    if (seesEnemy && !m_exitPathStarted)
    {
        m_exitPathStarted = FollowNamedPath(m_exitPathName, PathType::OneWay, false);
        if (!m_exitPathStarted)
            return true;
    }
    // Begins the usual path again whenever it has ended, except a one-way path that is to be flown
    // once.
    if (!m_followingPath && !m_exitPathStarted && !m_pathFlown)
        m_pathFlown = FollowNamedPath(m_pathName, m_pathType, false) && m_pathType == PathType::OneWay &&
                      m_fliesOneWayPathOnce;

    if (m_followingPath)
        m_flight.Fly(GetPathFacing(), acceleration, maximumSpeed);
    else
        m_flight.Brake();
    return m_exitPathStarted && !m_followingPath;
}
