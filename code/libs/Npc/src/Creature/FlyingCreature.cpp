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
    if (const NameKey name = std::exchange(m_tetherName, {}); !name.IsNone())
        FindAIRegion(name, &m_tether);
    Creature::Sense(selectors);
}

bool FlyingCreature::LeaveByExitPath()
{
    m_exitPathStarted = FollowNamedPath(m_exitPathName, PathType::OneWay, false);
    return m_exitPathStarted;
}
