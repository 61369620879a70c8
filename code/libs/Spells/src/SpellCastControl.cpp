/*
 * Runs one caster's spell from the request to the launch, as a small state machine beside the
 * spell's own phases. Casting picks the first state; updates then move on by animation cues or,
 * failing those, by time, and releasing the button launches or cancels. The aim comes separately
 * through UpdateSpells, which paints targets and scatters the direction. Each type has a heat
 * meter that shots fill and time drains: it widens the spread and, for some types, bars casting
 * until it has drained. Init must come before the rest and Shutdown at the end, since the
 * animation holds pointers to the cue flags.
 */
#include "Spells/SpellCastControl.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "Behaviours.h"
#include "Camera/CameraMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Npc/Grimcloak2.h"
#include "Player/Player.h"
#include "SpellHits.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// About 11.5 degrees to either side of the aim.
constexpr float PaintingCosine = 0.98f;
constexpr float AsGoodAsFull = 99.9f; // a sum of equal shares may fall just short

bool IsType(SpellType type)
{
    return type >= 0 && type < SPELL_COUNT;
}

// The others can always be cast, and only scatter when they are hot.
bool MustReload(SpellType type)
{
    return type == SPELL_DISARMIS || type == SPELL_IGNIVEX || type == SPELL_TARDIVIA ||
           type == SPELL_SAXIFEX || type == SPELL_AEGISCA;
}

SpellCastState GetFirstState(const LiveSpell& spell, bool isHeld)
{
    if (spell.m_type == SPELL_AEGISCA)
        return CAST_SHIELD_RAISING;
    // Only something to charge or targets to paint make holding worthwhile; everything else is
    // released at once.
    const bool charges = spell.m_pDescriptor->m_chargeTime > 0 || spell.m_pDescriptor->m_maxTargets > 0;
    return isHeld && charges ? CAST_CHARGING : CAST_RELEASING;
}

bool IsPainted(const LiveSpell& spell, const GDBHandle& target)
{
    return std::ranges::count(std::span(spell.m_targets, spell.m_targetCount), target.m_id,
                              &GDBHandle::m_id) > 0;
}

bool RefusesPaint(const GDBHandle& target)
{
    const Grimcloak2* const soldier = EntityRef<Grimcloak2>(target).Get();
    return soldier && Grimcloak2::IsAttackSpellBlocking(soldier);
}

void SetCue(void* cue, const char*, const char*)
{
    *static_cast<bool*>(cue) = true;
}
}

void SpellCastControl::Init(const GDBHandle& owner, AnimObj* animation, int ownerKind)
{
    *this = {};
    m_owner = owner;
    m_ownerKind = ownerKind;
    m_pAnimation = animation;
    // Comes last, because it reaches the events through the animation set above.
    SetEventCallbacks(true);
}

void SpellCastControl::Shutdown()
{
    CancelCurrentSpell();
    // Must run while the animation is still known; afterwards its events could no longer be found
    // to take the callbacks off.
    SetEventCallbacks(false);
    m_pAnimation = nullptr;
}

void SpellCastControl::SetEventCallbacks(bool on)
{
    // Without an animation no cue ever comes, and the cast time alone moves the states on.
    AnimCommonInfo* const events = m_pAnimation ? m_pAnimation->m_pCommonInfo : nullptr;
    if (!events)
        return;
    // Two events share the cast flag, so whichever comes first while releasing launches the spell.
    for (const auto& [event, cue] :
         { std::pair("Cast_Create", &m_castCue), std::pair("Cast_Release", &m_castCue),
           std::pair("Aegisca_Active", &m_shieldCue) })
        if (on)
            events->AddEventCallback(event, SetCue, cue);
        else
            events->RemoveEventCallback(event, SetCue);
}

bool SpellCastControl::Cast(const SpellCastRequest& request)
{
    const SpellType type = request.m_type;
    const SpellDescriptor* const tuning = SpellsMgr::GetDescriptor(request.m_descriptor, type);
    SpellCastParams params = { .m_caster = m_owner, .m_casterKind = m_ownerKind, .m_flags = request.m_flags };
    if (m_state != CAST_IDLE || !tuning || GetSpellTraits(type).m_pOps == &GlowOps ||
        !TargetMgr::GetTargetCategory(&m_owner, &params.m_side))
        return false;

    // The heat belongs to one descriptor at a time: another one of the same type starts cold, with
    // its own limits. Types without such values leave the meter's defaults in place.
    if (Heat& heat = m_heat[type]; heat.m_descriptor != request.m_descriptor)
    {
        heat = { request.m_descriptor, {} };
        CooldownMeter& meter = heat.m_meter;
        SpellsMgr::GetSpellCastValues(request.m_descriptor, type, &meter.m_maxShots, &meter.m_drainTime,
                                      &meter.m_holdTime);
    }
    if (IsReloading(type))
        return false;

    // The scattered aim may point at this variable, so it has to live until the cast below is
    // done.
    Vec3 direction;
    params.m_aim = Scatter(request.m_aim, { type, request.m_descriptor }, &direction);
    params.m_carrierVelocity = m_carrierVelocity;
    // The incantation is spoken again only after a long enough pause since the last cast that
    // succeeded.
    if (m_secondsSinceCast >= tuning->m_reIncantTime)
        params.m_flags |= SPELL_FLAG_INCANT;
    if (!SpellsMgr::Cast(type, &m_spell, request.m_descriptor, params))
        return false;

    // The cast has just succeeded, so the spell is there. Its type is read back from it, as a
    // thrown spell may get another than was asked for.
    const LiveSpell& spell = *SpellsMgr::FindSpell(&m_spell);
    m_currentType = spell.m_type;
    m_buttonDown = request.m_hold;
    m_secondsSinceCast = 0;
    SetState(GetFirstState(spell, request.m_hold));
    // A shield does not count as the last cast, so the record of the last other spell and its
    // target survives it.
    if (type != SPELL_AEGISCA)
    {
        m_lastCastType = spell.m_type;
        m_lastCastSpell = m_spell;
        m_lastCastTarget = request.m_target;
        m_lastCastRealTime = g_realTimeClock.m_totalSeconds;
    }
    return true;
}

void SpellCastControl::Release()
{
    // While releasing, the cast goes on, but the cleared button lets a stream fire just one shot.
    // A stream or shield already in use is cancelled.
    m_buttonDown = false;
    if (m_state == CAST_CHARGING)
        SetState(CAST_RELEASING);
    else if (m_state != CAST_RELEASING)
        CancelCurrentSpell();
}

void SpellCastControl::CancelCurrentSpell()
{
    if (LiveSpell* const spell = SpellsMgr::FindSpell(&m_spell))
    {
        spell->Cancel();
        // A broken shield is already ending, so the cancel does nothing to it, but it must be
        // asked before the handle is dropped. Full heat then bars a new shield until the meter has
        // drained.
        if (spell->m_shield.m_broken)
            AddHeat(SPELL_AEGISCA, CooldownMeter::Full);
    }
    m_spell = {};
    m_currentType = SPELL_NONE;
    SetState(CAST_IDLE);
}

void SpellCastControl::Update(float seconds, float rateFactor)
{
    m_secondsSinceCast += seconds;
    m_carrierSeconds += seconds;
    m_stateSeconds += seconds;
    for (Heat& heat : m_heat)
        heat.m_meter.Update(seconds, rateFactor);

    // A spell that ended by itself is tidied up here in the next update. Without a spell this also
    // runs, which keeps the state idle and clears cues left by other animations.
    if (LiveSpell* const spell = SpellsMgr::FindSpell(&m_spell); spell && spell->m_phase != SPELL_ENDING)
        UpdateState(*spell);
    else
        CancelCurrentSpell();
}

void SpellCastControl::SetState(SpellCastState state)
{
    if (m_state == CAST_CHARGING && IsHeroKind(m_ownerKind))
        CameraMgr::SetMultiTargetCount(0);
    m_state = state;
    m_stateSeconds = 0;
    // A cue that came in the old state must not count in the new one: one heard while charging
    // would otherwise launch the spell as soon as the button is released.
    m_castCue = m_shieldCue = false;
}

void SpellCastControl::UpdateState(LiveSpell& spell)
{
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    const bool isTimeUp = m_stateSeconds + TimeTolerance >= tuning.m_castTime;
    switch (m_state)
    {
    case CAST_IDLE:
        break;
    case CAST_CHARGING:
        // The charge is the share of the charge time: 0.5 of 2 seconds gives 0.25, and the bolt
        // itself cuts it off at 1. A spell that only paints targets has no charge time to divide
        // by.
        spell.Sustain(tuning.m_chargeTime > 0 ? m_stateSeconds / tuning.m_chargeTime : 0);
        break;
    case CAST_RELEASING:
        if (m_castCue || isTimeUp)
            Launch(spell);
        break;
    case CAST_STREAMING:
        // Each later shot of a stream heats as it is fired. When the stream runs out, its ending
        // phase is noticed by the next update.
        if (spell.Sustain(0) == SustainResult::Fired)
            AddShotHeat(spell.m_type);
        break;
    case CAST_SHIELD_RAISING:
        if (m_shieldCue || isTimeUp)
        {
            // For a shield, releasing means launching: only now does it protect.
            spell.Release();
            SetState(CAST_SHIELDING);
        }
        break;
    case CAST_SHIELDING:
        // There is nothing to charge or fire; the call only shows that the caster still attends to
        // it.
        spell.Sustain(0);
        break;
    }
}

void SpellCastControl::Launch(LiveSpell& spell)
{
    spell.Launch();
    // Counts the first shot, or a whole volley as one. A stream's own report of that shot is
    // therefore thrown away below, or it would heat twice.
    AddShotHeat(spell.m_type);
    // It gives itself back once, however often it was activated.
    if (IsHeroKind(m_ownerKind) && spell.m_pDescriptor->m_shotCamera && !IsScenery(m_lastCastTarget) &&
        CameraMgr::GetActiveCameraType() == CAMERA_FOLLOW)
        CameraMgr::ActivateByType(CAMERA_SHOT);

    // Only a stream whose button is still down stays under control. If it was let go, the cancel
    // below ends the stream after this one shot.
    if (spell.m_pOps == &StreamOps && m_buttonDown)
    {
        spell.Sustain(0); // it tells of the first shot, whose heat is counted
        SetState(CAST_STREAMING);
    }
    else
        CancelCurrentSpell(); // what flies goes on
}

void SpellCastControl::AddShotHeat(SpellType type)
{
    // A limit of 8 shots makes each an eighth of the full heat. Without a limit the type never
    // heats.
    if (const float maxShots = m_heat[type].m_meter.m_maxShots; maxShots > 0)
        AddHeat(type, CooldownMeter::Full / maxShots);
}

void SpellCastControl::AddHeat(SpellType type, float heat)
{
    CooldownMeter& meter = m_heat[type].m_meter;
    meter.m_lastUse = g_gameClock.m_totalSeconds;
    meter.m_value += heat;
    if (meter.m_value >= AsGoodAsFull)
    {
        meter.m_value = CooldownMeter::Full;
        // Types that must reload are refused from here on until the meter stops draining; the
        // others only scatter at their widest.
        meter.m_draining = true;
    }
}

void SpellCastControl::UpdateSpells(const SpellAim& aim)
{
    // Comes before the search for a spell, so that the velocity is already known when the next
    // cast begins.
    if (aim.m_pCasterMatrix && (m_ownerKind == PLAYER_SIDECAR || m_ownerKind == NPC_GRIMCLOAK_FLYING))
        TrackCarrier(*aim.m_pCasterMatrix);
    LiveSpell* const spell = SpellsMgr::FindSpell(&m_spell);
    if (!spell)
        return;
    spell->m_carrierVelocity = m_carrierVelocity;
    // The aim is given twice. Painting needs the true direction, which the spell has after this
    // call; the second call replaces it with the scattered one that shots take.
    spell->UpdateCast(aim);
    if (m_state == CAST_CHARGING)
        PaintTarget(*spell); // by the true aim
    Vec3 direction;
    spell->UpdateCast(Scatter(aim, { spell->m_type, spell->m_descriptor }, &direction));
}

// The result may point at `direction`.
SpellAim SpellCastControl::Scatter(const SpellAim& aim, const SpellSlot& slot, Vec3* direction) const
{
    const float spread = GetSpread(slot);
    if (spread <= 0 || !aim.m_pDirection || aim.m_pDirection->IsZero())
        return aim;
    *direction = RandomDirectionInCone(aim.m_pDirection->Normalized(), RandFloat(0, spread));
    SpellAim scattered = aim;
    scattered.m_pDirection = direction;
    return scattered;
}

void SpellCastControl::TrackCarrier(const Matrix44& caster)
{
    // The mean velocity since the last call: 3 units in 0.1 seconds give 30 per second. The first
    // call has no earlier position and only records one, and without time passed the old velocity
    // stays.
    if (m_hasCarrierPosition && m_carrierSeconds > 0)
        m_carrierVelocity = (caster.GetTranslation() - m_carrierPosition) * (1 / m_carrierSeconds);
    m_carrierPosition = caster.GetTranslation();
    m_hasCarrierPosition = true;
    m_carrierSeconds = 0;
}

void SpellCastControl::PaintTarget(LiveSpell& spell)
{
    // This is the check that keeps the targets below within the descriptor's number.
    if (spell.m_targetCount >= spell.m_pDescriptor->m_maxTargets)
        return;
    const TargetEntry* const target =
        TargetMgr::FindBestTargetInCone({ .m_eye = spell.GetPosition(),
                                          .m_direction = spell.m_direction,
                                          .m_cell = CELL_ANY,
                                          .m_maxDistance = spell.m_pDescriptor->m_range,
                                          .m_minCosine = PaintingCosine,
                                          .m_needsLineOfSight = true,
                                          .m_needsLockable = true },
                                        nullptr);
    // One target at most is added by a call. If the best one in the cone is painted already or
    // refuses, no second best is sought.
    if (!target || IsPainted(spell, target->m_handle) || RefusesPaint(target->m_handle))
        return;
    spell.m_targets[spell.m_targetCount++] = target->m_handle;
    if (IsHeroKind(m_ownerKind))
        CameraMgr::SetMultiTargetCount(spell.m_targetCount);
}

bool SpellCastControl::IsReloading(SpellType type) const
{
    return MustReload(type) && m_heat[type].m_meter.m_draining;
}

float SpellCastControl::GetHeat(SpellType type) const
{
    // The type is checked first because it is an index into the meters; one outside the table
    // counts as cold.
    return IsType(type) ? m_heat[type].m_meter.m_value / CooldownMeter::Full : 0;
}

float SpellCastControl::GetSpread(const SpellSlot& slot) const
{
    const SpellDescriptor* const tuning = SpellsMgr::GetDescriptor(slot.m_descriptor, slot.m_type);
    // The spread grows evenly with the heat: between 1 and 5, half heat gives 3. The heat is that
    // of the type, whichever descriptor is asked about.
    return tuning ? std::lerp(tuning->m_minSpread, tuning->m_maxSpread, GetHeat(slot.m_type)) : 0;
}

float SpellCastControl::GetMinSpread(const SpellSlot& slot) const
{
    const SpellDescriptor* const tuning = SpellsMgr::GetDescriptor(slot.m_descriptor, slot.m_type);
    // The spread when cold, whatever the heat is now.
    return tuning ? tuning->m_minSpread : 0;
}
