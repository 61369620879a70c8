/*
 * Carries a spell through its phases: held, active, ending. What differs between types is left to
 * the functions in its ops table, while this code keeps the phase, the caster's aim, the stimuli
 * and the fading of effects. Launching leaves the held phase once; ending only marks the spell and
 * lets go of what it holds, and frees nothing. Calls from the caster also reset the time for which
 * the spell has been unattended.
 */
#include "Spells/LiveSpell.h"

#include "AI/SensorInputMgr.h"
#include "Behaviours.h"
#include "Entity/GameEffect.h"
#include "SpellFlight.h"
#include "SpellHits.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t StimulusChannels = 1;

bool PassesFilters(const LiveSpell& spell, const IncomingSpellQuery& query)
{
    const bool isByEntity = IsSameEntity(spell.m_caster, query.m_entity);
    // The flag works both ways: set, it admits only the entity's own spells; clear, it shuts them
    // out.
    return isByEntity == query.m_onlyByEntity && !(query.m_skipSide && spell.m_side == query.m_side) &&
           (query.m_type == SPELL_ANY || query.m_type == spell.m_type) &&
           (query.m_descriptor == -1 || query.m_descriptor == spell.m_descriptor);
}

void CreateStimuli(LiveSpell& spell)
{
    const SpellTraits traits = GetSpellTraits(spell.m_type);
    // The sound's name decides for both stimuli, so a type has to name both or neither.
    if (!traits.m_pSoundInput)
        return;
    SensorInputMgr::CreateSoundInput(&spell.m_soundInput, traits.m_pSoundInput, &spell.m_caster,
                                     StimulusChannels);
    SensorInputMgr::CreateVisualInput(&spell.m_caster, &spell.m_visualInput, traits.m_pVisualInput,
                                      StimulusChannels);
}
}

bool LiveSpell::Matches(const GDBEntry& entry)
{
    return IsSpellKind(entry.m_subtype) && entry.m_pfnTerminate == &TerminateSpell;
}

// Improves a result that may already hold another spell's time, so one result can be passed
// through many spells and must start with a late time. True means that a shot of this spell comes
// in, even if another is earlier.
bool LiveSpell::QueryIncoming(IncomingSpell* result, const IncomingSpellQuery& query) const
{
    if (!PassesFilters(*this, query))
        return false;
    bool isIncoming = false;
    for (const SpellShot& shot : GetShots())
    {
        Vec3 direction = shot.GetVelocity();
        const float speed = direction.Normalize();
        if (speed == 0)
            direction = shot.m_heading;
        float distance;
        if (shot.m_spent ||
            !FindSphereEntry(shot.m_position, direction, query.m_centre, query.m_radius, &distance) ||
            distance > m_pDescriptor->m_range - shot.m_distance)
            continue;
        isIncoming = true;
        // One that is still gathering speed is sooner there than its speed says.
        const float time = distance / std::max({ speed, m_pDescriptor->m_speed / 2, FLT_EPSILON });
        if (time < result->m_time)
            *result = { time, m_type, m_handle };
    }
    return isIncoming;
}

void LiveSpell::UpdateCast(const SpellAim& aim)
{
    // Counts as attention even when the spell no longer takes an aim. Below, each missing part of
    // the aim leaves the last value in force, and so does a zero direction.
    m_unattendedSeconds = 0;
    if (!DependsOnCaster())
        return;
    if (aim.m_pCasterMatrix)
        m_casterPosition = aim.m_pCasterMatrix->GetTranslation();
    if (aim.m_pLaunchMatrix)
    {
        m_transform = *aim.m_pLaunchMatrix;
        m_hand = aim.m_pHandMatrix ? *aim.m_pHandMatrix : m_transform;
    }
    if (aim.m_pDirection && !aim.m_pDirection->IsZero())
        m_direction = aim.m_pDirection->Normalized();
    if (aim.m_pTargetPoint)
        m_targetPoint = *aim.m_pTargetPoint;
}

void LiveSpell::Launch()
{
    m_unattendedSeconds = 0;
    if (m_phase != SPELL_HELD)
        return;
    // The phase changes before the type's own launch, because that may depend on it: a glow picks
    // the place of its effect by whether it is still held.
    m_phase = SPELL_ACTIVE;
    GameEffect::Fade(&m_heldEffect);
    CreateStimuli(*this);
    m_pOps->m_pfnLaunch(*this);
}

SustainResult LiveSpell::Sustain(float charge)
{
    m_unattendedSeconds = 0;
    const SustainResult result = m_pOps->m_pfnSustain(*this, charge);
    // A shot fired by this very call is reported before the end is, so the last shot of a stream
    // is not lost to the caller.
    return result == SustainResult::Waiting && m_phase == SPELL_ENDING ? SustainResult::Ended : result;
}

void LiveSpell::Release()
{
    m_pOps->m_pfnRelease(*this);
}

void LiveSpell::Cancel()
{
    if (DependsOnCaster())
        End();
}

void LiveSpell::End()
{
    m_phase = SPELL_ENDING;
    GameEffect::Fade(&m_heldEffect);
    GameEffect::Fade(&m_activeEffect);
    if (m_throw.m_targetable.m_pOwner)
        TargetMgr::UnregisterTarget(&m_handle);
    // Once cleared, a second call does not unregister the target again.
    m_throw.m_targetable = {};
}

bool LiveSpell::DependsOnCaster() const
{
    // A held spell of any type needs its caster; an active one only if its ops say so, and an
    // ending one never does.
    return m_phase == SPELL_HELD || (m_phase == SPELL_ACTIVE && m_pOps->m_staysWithCaster);
}

SustainResult SustainNothing(LiveSpell&, float)
{
    return SustainResult::Waiting;
}

void ReleaseByLaunching(LiveSpell& spell)
{
    spell.Launch();
}

void PlaceNoEffects(LiveSpell&) {}
