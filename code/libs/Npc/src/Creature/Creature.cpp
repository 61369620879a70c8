#include "Npc/src/Creature/Creature.h"

void Creature::InitSenses(float acquireRange, float keepRange, bool flying, const Vec3* pivot)
{
    m_navPath.Init(&m_worldMatrix, m_handle, m_agent.m_radius, GetCell(), flying);
    m_pRoute = &m_navPath;
    m_sensor.Init(m_handle, 360, acquireRange, &m_worldMatrix,
                  pivot ? pivot : m_worldMatrix.GetTranslationAddress(), keepRange, GetCell(), false);
    m_sensor.m_perceptionOn = false;
}

void Creature::Sense(std::initializer_list<PositionSelectorSettings*> selectors)
{
    Update();
    m_sensor.Update(GetCell());
    m_currentTarget = m_sensor.m_pCurrent ? *m_sensor.m_pCurrent : TargetTrack();
    for (PositionSelectorSettings* const settings : selectors)
    {
        settings->m_pSquad = m_pSquad;
        settings->m_pCentre = m_currentTarget.m_handle.IsNone() ? nullptr : &m_currentTarget.m_position;
    }
}

bool Creature::GetTarget(void* data, GDBHandle* out)
{
    const TargetTrack& track = static_cast<Creature*>(data)->m_currentTarget;
    const bool hasTarget = track.m_mode == TrackMode::Target && !track.m_handle.IsNone();
    *out = hasTarget ? track.m_handle : GDBHandle();
    return hasTarget;
}

bool Creature::PlanToSpot(const PositionSelector& selector, SelectorResult* answer)
{
    Vec3 spot;
    if (!selector.IsSettled() || !selector.GetPosition(&spot))
        return false;
    if (*answer == SelectorResult::NewSpot)
        *answer = SelectorResult::KeepSpot;
    return m_navPath.PlanRoute(spot);
}

void Creature::Shutdown()
{
    m_sensor.Release();
    NPC::Shutdown();
}
