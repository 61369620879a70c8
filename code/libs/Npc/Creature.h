#pragma once

#include "AI/PositionSelector.h"
#include "AI/TargetSensor.h"
#include "Base/Log.h"
#include "Nav/NavPath.h"
#include "Npc/NPC.h"

#include <initializer_list>

// What the creatures that choose a target and fight it have in common. A type derives from it; its Create is
// AllocEntity, NPC::Init, InitSenses, its own set-up and FinishEntity, its Update begins with Sense.
struct Creature : NPC
{
    TargetSensor m_sensor;
    TargetTrack m_currentTarget; // the sensor's track in this frame
    NavPath m_navPath;           // arrives within its own radius
    bool m_removeRequest = false;

    // The sensor without stimuli, and the path. It sees all round.
    void InitSenses(float acquireRange, float keepRange, bool flying, const Vec3* pivot = nullptr);
    // NPC::Update, then the sensor; the selectors look for places round the target, if there is one.
    void Sense(std::initializer_list<PositionSelectorSettings*> selectors = {});
    bool HasTarget() const { return m_currentTarget.m_mode == TrackMode::Target; }
    static bool GetTarget(void* creature, GDBHandle* out); // for friends, squads and scripts
    Vec3 GetTargetTop() const;                             // its position when it has no top point

    // A route to the spot that the selector wants, which is then no longer a new one; it is given up when no
    // route leads there. False also when the selector has none or holds him where he is, and when another
    // creature plans in this frame.
    bool PlanToSpot(PositionSelector* selector, SelectorResult* answer);

    // The debug views that are switched on. False when its words are not asked for; each of their lines
    // stands below the one before.
    bool DrawDebugViews(int index, std::initializer_list<const PositionSelector*> selectors);
    void PrintDebugLine(int* line, const char* format, ...) const PRINTF_LIKE(3);

    // Ends what Init began, and frees the record.
    void Shutdown();
};

// A row of a state table: a method that takes the phase.
template<auto Method>
int RunState(void* owner, std::int32_t phase)
{
    const auto call = [&]<class Owner>(void (Owner::*method)(StatePhase))
    { (static_cast<Owner*>(owner)->*method)(static_cast<StatePhase>(phase)); };
    call(Method);
    return 0;
}

// The attribute of an optional set. A set that lacks it means 0.
inline float ReadSetting(const NamedData* set, const char* key, float withoutSet)
{
    return set ? set->GetFloat(key) : withoutSet;
}
