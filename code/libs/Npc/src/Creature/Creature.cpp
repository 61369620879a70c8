/*
 * Gives creatures their senses, their routes to chosen spots and their debug views. InitSenses
 * ties the sensor and the path to the creature; after that Sense, once a frame, refreshes the
 * current target and the centre of the given selectors. PlanToSpot then makes a route from what a
 * selector has settled on.
 */
#include "Npc/Creature.h"

#include "GameUtils/DebugShapes.h"
#include "Npc/NpcSwitches.h"
#include "gfx/GfxFont.h"

#include <cstdarg>
#include <cstdio>

void Creature::InitSenses(float acquireRange, float keepRange, bool flying, const Vec3* pivot)
{
    m_navPath.Init(&m_worldMatrix, m_handle, m_agent.m_radius, GetCell(), flying);
    m_pRoute = &m_navPath;
    // The sensor takes addresses, so a pivot must live as long as the creature. Without one it
    // senses from its own position.
    m_sensor.Init(m_handle, 360, acquireRange, &m_worldMatrix,
                  pivot ? pivot : m_worldMatrix.GetTranslationAddress(), keepRange, GetCell(), false);
    // Off here; a kind that needs it turns it on afterwards, as InitWalking does.
    m_sensor.m_perceptionOn = false;
}

void Creature::Sense(std::initializer_list<PositionSelectorSettings*> selectors)
{
    Update();
    m_sensor.Update(GetCell());
    m_currentTarget.CopyFromSensor(m_sensor);
    for (PositionSelectorSettings* const settings : selectors)
    {
        settings->m_pSquad = m_pSquad;
        // Null without a target. Otherwise it points at the tracked position, which must be copied
        // from the sensor first.
        settings->m_pCentre = m_currentTarget.m_handle.IsNone() ? nullptr : &m_currentTarget.m_position;
    }
}

bool Creature::GetTarget(void* data, GDBHandle* out)
{
    const TargetTrack& track = static_cast<Creature*>(data)->m_currentTarget;
    // A track that only remembers somebody doesn't count. The result is written in both cases, and
    // is empty when there is no target.
    const bool hasTarget = track.m_mode == TrackMode::Target && !track.m_handle.IsNone();
    *out = hasTarget ? track.m_handle : GDBHandle();
    return hasTarget;
}

Vec3 Creature::GetTargetTop() const
{
    Vec3 top = m_currentTarget.m_position;
    TargetMgr::GetTargetTopPoint(&m_currentTarget.m_handle, &top);
    return top;
}

bool Creature::PlanToSpot(PositionSelector* selector, SelectorResult* answer)
{
    Vec3 spot;
    // Leaves the answer as it was, so the caller can simply ask again in the next frame. Only a
    // plan that was really tried changes it.
    if (NavPlanToken || !selector->IsSettled() || !selector->GetPosition(&spot))
        return false;
    // A spot that no route leads to is taken from the selector.
    selector->m_hasSpot = m_navPath.PlanRoute(spot);
    *answer = selector->m_hasSpot ? SelectorResult::KeepSpot : SelectorResult::NoSpot;
    return selector->m_hasSpot;
}

bool Creature::DrawDebugViews(int index, std::initializer_list<const PositionSelector*> selectors)
{
    const NpcSwitches& switches = g_npcSwitches;
    // -1 selects all of them.
    if (switches.m_selectedIndex != -1 && switches.m_selectedIndex != index)
        return false;
    m_groundIK.m_debug = m_legIKKind == LEGIK_GROUND && switches.m_showLegs;
    if (switches.m_showPaths)
        m_navPath.DebugDraw();
    if (switches.m_showPaths && m_followingPath)
        m_follower.DebugDraw();
    if (switches.m_showSenses)
    {
        m_sensor.DebugDraw();
        for (const PositionSelector* selector : selectors)
        {
            selector->DebugDraw();
            selector->m_grid.DebugDraw();
        }
    }
    return switches.m_showActions;
}

void Creature::PrintDebugLine(int* line, const char* format, ...) const
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // Lines go down by 12 from 40: the first is at 40, the second at 52. The caller's counter goes
    // on by itself.
    if (PlaceDebugText(GetPosition(), 0xFF00FF00, 40 + 12 * (*line)++))
        GfxFont::Printf("%s", text);
}

void Creature::Shutdown()
{
    m_sensor.Release();
    NPC::Shutdown();
}
