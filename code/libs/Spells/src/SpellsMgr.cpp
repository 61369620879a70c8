/*
 * Keeps the pool of live spells and takes each through its life: Cast adds one in the hand and
 * gives it an entity, later calls find it by handle to launch, sustain, release or cancel it, and
 * TerminateSpell frees it. A frame makes three passes over the pool. Update runs what is no longer
 * held, UpdateAfterMissions carries the results over to entities, effects and sensor inputs, and
 * LateUpdate cancels abandoned spells and removes faded ones. Init has to come before the first
 * cast, since it sets up the pool.
 */
#include "Spells/SpellsMgr.h"

#include "AI/SensorInputMgr.h"
#include "Audio/AudioManager.h"
#include "Behaviours.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameSys/EntityFactory.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "SoundEngine/SoundEngine.h"
#include "SpellDescriptors.h"
#include "SpellEffects.h"
#include "SpellFlight.h"
#include "SpellHits.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellSelect.h"

#include <algorithm>
#include <new>

namespace
{
// Compared with m_unattendedSeconds, which Update counts up in every phase.
constexpr float AbandonedAfter = 2;
constexpr float Loudness = 10;
constexpr float VisualIntensity = 1;

PooledList<LiveSpell> s_spells;

bool IsDescriptor(const NamedData& node)
{
    return node.StringEquals("Type", "Spell");
}

bool IsSpellEffect(const NamedData& node)
{
    return node.StringEquals("EntityType", "GameEffect") && node.StringEquals("Creation", "BySpell");
}

// Either matrix serves for the other when only one is given, and the identity serves when there is
// neither. The aim is a copy, so filling its gaps leaves the caller's untouched.
void TakeFirstAim(LiveSpell& spell, SpellAim aim)
{
    if (!aim.m_pCasterMatrix)
        aim.m_pCasterMatrix = aim.m_pLaunchMatrix;
    if (!aim.m_pLaunchMatrix)
        aim.m_pLaunchMatrix = aim.m_pCasterMatrix;
    spell.m_direction = (aim.m_pLaunchMatrix ? *aim.m_pLaunchMatrix : MatrixIdentity).GetRow(2).Normalized();
    spell.UpdateCast(aim);
    // Without a target point it aims at the end of its range, from where UpdateCast has left it:
    // at the origin, facing (0, 0, 1) with a range of 50, that is (0, 0, 50).
    if (!aim.m_pTargetPoint)
        spell.m_targetPoint = spell.GetPosition() + spell.m_direction * spell.m_pDescriptor->m_range;
}

void TakeParams(LiveSpell& spell, const SpellCastParams& params)
{
    const SpellDescriptor& tuning = *spell.m_pDescriptor;
    spell.m_caster = params.m_caster;
    spell.m_casterKind = params.m_casterKind;
    spell.m_side = params.m_side;
    // Added to the flags that Cast has already set from the traits, such as the forced reaction of
    // Disarmis; a plain assignment would lose them.
    spell.m_flags |= params.m_flags | (tuning.m_knockDown ? SPELL_FLAG_KNOCK_DOWN : 0u);
    spell.m_carrierVelocity = params.m_carrierVelocity;
    spell.m_throw.m_speed = params.m_throwSpeed;
    spell.m_throw.m_angle = params.m_throwAngle;
    // A negative duration or radius asks for the descriptor's value, while zero is taken as given:
    // with 5 in the descriptor, -1 becomes 5 and 0 stays 0.
    spell.m_light = {
        .m_target = params.m_target,
        .m_secondsLeft = params.m_lightDuration < 0 ? tuning.m_duration : params.m_lightDuration,
        .m_radius = params.m_lightRadius < 0 ? tuning.m_radius : params.m_lightRadius,
    };
    TakeFirstAim(spell, params.m_aim);
}

void Incant(const LiveSpell& spell)
{
    const NameKey& event = spell.m_pDescriptor->m_incantEvent;
    // Posted on the caster's id, so the words come from the caster and not from the spell's
    // entity.
    if (spell.m_flags & SPELL_FLAG_INCANT && !event.IsNone())
        AK::SoundEngine::PostEvent(AudioManager::GetIDFromString(event.GetText()), spell.m_caster.m_id);
}

void StoreTransform(const LiveSpell& spell)
{
    GameDB::GetEntry(&spell.m_handle)->m_transform = spell.m_transform;
}

void Present(LiveSpell& spell)
{
    StoreTransform(spell);
    GameEffect::Place(spell.m_heldEffect, spell.m_hand);
    spell.m_pOps->m_pfnPlaceEffects(spell);
    for (SpellShot& shot : spell.GetShots())
    {
        GameEffect::Place(shot.m_effect, MakeFacing(shot.m_position, shot.m_heading));
        // A spent shot's effect is first placed where the shot ended and fades from there.
        if (shot.m_spent)
            GameEffect::Fade(&shot.m_effect);
    }
    if (!spell.m_soundInput.IsNone())
        SensorInputMgr::UpdateSoundInput(&spell.m_soundInput, spell.GetPosition(), Loudness);
    if (!spell.m_visualInput.IsNone())
        SensorInputMgr::UpdateVisualInput(&spell.m_visualInput, spell.GetPosition(), nullptr, nullptr,
                                          VisualIntensity);
}

bool IsAbandoned(const LiveSpell& spell)
{
    // A spell without a caster can be abandoned only by the time; one with a caster also when that
    // entity's data is gone.
    return spell.m_unattendedSeconds >= AbandonedAfter ||
           (!spell.m_caster.IsNone() && !GetEntityData(spell.m_caster));
}
}

// Cast hands this to the entity factory with the spell as its data, hence the untyped pointer.
void TerminateSpell(void* data)
{
    LiveSpell& spell = *static_cast<LiveSpell*>(data);
    SpellEffects::Terminate(&spell.m_heldEffect);
    SpellEffects::Terminate(&spell.m_activeEffect);
    for (SpellShot& shot : spell.GetShots())
        SpellEffects::Terminate(&shot.m_effect);
    spell.End();
    SensorInputMgr::DestroySoundInput(&spell.m_soundInput);
    SensorInputMgr::DestroyVisualInput(&spell.m_visualInput);
    GameDB::Remove(&spell.m_handle);
    // Comes last, as it gives up the spell's place in the pool and the lines above still read from
    // it.
    s_spells.Remove(&spell);
}

void SpellsMgr::Init()
{
    s_spells.Init("SpellsMgr:m_lstSpells", HEAP_LOCATION, 16);
    SpellEffects::Init();
}

void SpellsMgr::Shutdown()
{
    SpellSelect::CloseScreen();
    // Has to come before the reset and the effects' shutdown, because ending a spell uses both the
    // list and its effects.
    TerminateAllSpells();
    s_spells.Reset();
    SpellEffects::Shutdown();
    SpellDescriptors::Clear();
}

void SpellsMgr::Update()
{
    const float seconds = g_gameClock.m_scaledStepSeconds;
    SpellFlight::BeginPass();
    for (LiveSpell& spell : s_spells)
    {
        // Done at the start of the next frame, so a shot spent during an update is still there
        // when Present fades its effect.
        SpellFlight::ForgetSpentShots(spell);
        spell.m_unattendedSeconds += seconds;
        // An ending spell begins to fade only when its last shot is gone. Until then its fading
        // time stands still and LateUpdate keeps it, so shots already in the air can still land.
        if (spell.m_phase == SPELL_ACTIVE)
            spell.m_activeSeconds += seconds;
        else if (spell.m_phase == SPELL_ENDING && spell.m_shotCount == 0)
            spell.m_fadingSeconds += seconds;
        // Ending spells are updated too, so operations that mind only active ones have to check
        // the phase themselves, as the thrown ones do.
        if (spell.m_phase != SPELL_HELD)
            spell.m_pOps->m_pfnUpdate(spell, seconds);
    }
}

void SpellsMgr::UpdateAfterMissions()
{
    for (LiveSpell& spell : s_spells)
        Present(spell);
}

void SpellsMgr::LateUpdate()
{
    // An abandoned spell is cancelled here and not removed in the same pass; removal waits until
    // it has faded for the full FadeTime. Spells that don't depend on their caster skip the first
    // test and go on alone.
    for (LiveSpell& spell : s_spells)
        if (spell.DependsOnCaster() && IsAbandoned(spell))
            spell.Cancel();
        else if (spell.m_fadingSeconds >= GameEffect::FadeTime)
            TerminateSpell(&spell);
    SpellSelect::ExpireScreen();
}

void SpellsMgr::CreateBySpellEffects()
{
    // Live spells point straight at their descriptors, so they must be gone before those are
    // cleared and read anew from the level.
    TerminateAllSpells();
    SpellDescriptors::Clear();
    SpellEffects::ForgetAll();
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
        if (IsDescriptor(*node))
            SpellDescriptors::Add(*node);
        else if (IsSpellEffect(*node))
            SpellEffects::Define(node);
}

void SpellsMgr::OnLiveEdit(NamedData* node)
{
    if (IsDescriptor(*node))
        SpellDescriptors::Reload(*node);
    else if (IsSpellEffect(*node))
        SpellEffects::Define(node);
}

bool SpellsMgr::Cast(SpellType type, GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    const SpellDescriptor* const tuning = GetDescriptor(descriptor, type);
    const SpellTraits traits = GetSpellTraits(type);
    // Refuses without a place for the handle, a descriptor, operations for the type, or room in
    // the pool. The handle is emptied then, so that the caller doesn't go on with an older
    // spell's.
    if (!out || !tuning || !traits.m_pOps || s_spells.GetCount() == MaxSpells)
    {
        if (out)
            *out = {};
        return false;
    }

    // AddBack gives the storage and the placement new runs the constructor in it.
    LiveSpell& spell = *new (s_spells.AddBack()) LiveSpell;
    // Taken from the descriptor, while the traits above were chosen by the type asked for.
    spell.m_type = tuning->m_type;
    spell.m_descriptor = descriptor;
    spell.m_pDescriptor = tuning;
    spell.m_pOps = traits.m_pOps;
    spell.m_flags = traits.m_flags;
    // Needs the descriptor and the flags from above: it reads the one and adds to the other.
    TakeParams(spell, params);
    // Fills in m_handle, by which StoreTransform then finds the entity, so the two can't change
    // places.
    EntityFactory::AddEntityByName(tuning->m_name, traits.m_kind, TerminateSpell, &spell.m_handle, &spell);
    StoreTransform(spell);
    spell.m_heldEffect = SpellEffects::Start(tuning->m_heldEffect, spell.m_hand);
    Incant(spell);
    *out = spell.m_handle;
    return true;
}

bool SpellsMgr::CastTorpex(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_TORPEX, out, descriptor, params);
}

bool SpellsMgr::CastDisarmis(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_DISARMIS, out, descriptor, params);
}

bool SpellsMgr::CastIgnivex(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_IGNIVEX, out, descriptor, params);
}

bool SpellsMgr::CastDolorix(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_DOLORIX, out, descriptor, params);
}

bool SpellsMgr::CastSaxifex(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_SAXIFEX, out, descriptor, params);
}

bool SpellsMgr::CastGlimmen(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_GLIMMEN, out, descriptor, params);
}

bool SpellsMgr::CastThrownPotion(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    // Asks for the flask's traits, which all thrown types share; the live spell's own type then
    // comes from the descriptor.
    return Cast(SPELL_VOLATILE_FLASK, out, descriptor, params);
}

bool SpellsMgr::CastAegisca(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_AEGISCA, out, descriptor, params);
}

bool SpellsMgr::CastReseravo(GDBHandle* out, int descriptor, const SpellCastParams& params)
{
    return Cast(SPELL_RESERAVO, out, descriptor, params);
}

LiveSpell* SpellsMgr::FindSpell(const GDBHandle* spell)
{
    // Null for a null pointer as well as for a spell that is gone, so the calls below do nothing
    // with an old handle.
    return spell ? EntityRef<LiveSpell>(*spell).Get() : nullptr;
}

bool SpellsMgr::IsSpellActive(const GDBHandle* spell)
{
    // True for as long as the spell exists, so one that is still held or already fading counts
    // too, not just one in SPELL_ACTIVE.
    return FindSpell(spell);
}

PooledList<LiveSpell>& SpellsMgr::GetSpells()
{
    return s_spells;
}

void SpellsMgr::UpdateSpellCast(const GDBHandle* handle, const SpellAim& aim)
{
    if (LiveSpell* const spell = FindSpell(handle))
        spell->UpdateCast(aim);
}

void SpellsMgr::LaunchSpell(const GDBHandle* handle)
{
    if (LiveSpell* const spell = FindSpell(handle))
        spell->Launch();
}

SustainResult SpellsMgr::SustainSpell(const GDBHandle* handle, float charge)
{
    LiveSpell* const spell = FindSpell(handle);
    // A spell that is gone counts as ended, which a caller needn't tell apart from one that has
    // just stopped.
    return spell ? spell->Sustain(charge) : SustainResult::Ended;
}

void SpellsMgr::ReleaseSpell(const GDBHandle* handle)
{
    if (LiveSpell* const spell = FindSpell(handle))
        spell->Release();
}

void SpellsMgr::CancelSpell(const GDBHandle* handle)
{
    if (LiveSpell* const spell = FindSpell(handle))
        spell->Cancel();
}

void SpellsMgr::TerminateAllSpells()
{
    // Takes the current spell out of the list inside the loop, so the list's iteration has to bear
    // that.
    for (LiveSpell& spell : s_spells)
        TerminateSpell(&spell);
    SpellEffects::TerminateEnding();
}

bool SpellsMgr::FindIncomingSpell(IncomingSpell* out, const IncomingSpellQuery& query)
{
    *out = {};
    bool isAnyIncoming = false;
    // The |= doesn't stop at the first true, so each spell is asked and can still change the
    // result.
    for (const LiveSpell& spell : s_spells)
        isAnyIncoming |= spell.QueryIncoming(out, query);
    return isAnyIncoming;
}

void SpellsMgr::CollectSpellsCrossingSphere(PooledList<GDBHandle>* list, const Vec3& centre, float radius)
{
    IncomingSpell earliest;
    // Only the yes or no is used here. Handles are added to whatever the list already holds.
    for (const LiveSpell& spell : s_spells)
        if (spell.QueryIncoming(&earliest, { .m_centre = centre, .m_radius = radius }))
            list->PushBack(spell.m_handle);
}

// Spells of the good side and the player's own are no threat, and spent shots are passed over:
// with one shot 12 away and a spent one at 7, the result is 12. FLT_MAX means that nothing is in
// the air.
float SpellsMgr::GetNearestThreatDistance(const Vec3& position, int, const GDBHandle* player)
{
    float nearest = FLT_MAX;
    for (const LiveSpell& spell : s_spells)
    {
        if (spell.m_side == TargetCategory::Good || (player && IsSameEntity(spell.m_caster, *player)))
            continue;
        for (const SpellShot& shot : spell.GetShots())
            if (!shot.m_spent)
                nearest = std::min(nearest, Distance(position, shot.m_position));
    }
    return nearest;
}
