#pragma once

#include "AI/BallisticArc.h"
#include "AI/TargetMgr.h"
#include "GameDB/EntityKind.h"
#include "Spells/SpellAim.h"
#include "Spells/SpellDescriptor.h"

#include <cfloat>
#include <span>

struct LiveSpell;

enum SpellPhase : std::int32_t
{
    SPELL_HELD,   // in the hand; a shield that is being raised; a wand light; an unlock
    SPELL_ACTIVE, // flying, streaming, shielding, shining
    SPELL_ENDING, // it does nothing new, and goes half a second after its last shot
};

enum class SustainResult
{
    Ended,
    Waiting,
    Fired, // a shot of a stream has left since the last call
};

struct SpellShot
{
    Vec3 m_position = {};
    Vec3 m_previousPosition = {}; // before this frame's step
    Vec3 m_origin = {};
    Vec3 m_heading = {}; // of length 1
    float m_speed = 0;
    Vec3 m_carrierVelocity = {};
    float m_distance = 0; // flown, of its range
    std::int32_t m_bounces = 0;
    GDBHandle m_target; // which it turns towards
    GDBHandle m_effect;
    bool m_spent = false; // in this frame

    Vec3 GetVelocity() const
    {
        return m_carrierVelocity + m_heading * (m_speed + m_carrierVelocity.Length());
    }
};

// Is anything on its way into this sphere?
struct IncomingSpellQuery
{
    Vec3 m_centre = {};
    float m_radius = 0;
    GDBHandle m_entity;
    bool m_onlyByEntity = false; // else its spells do not count
    bool m_skipSide = false;     // those of m_side do not count
    TargetCategory m_side = TargetCategory::Good;
    SpellType m_type = SPELL_ANY;
    std::int32_t m_descriptor = -1; // -1: any
};

struct IncomingSpell
{
    float m_time = FLT_MAX; // until it arrives
    SpellType m_type = SPELL_NONE;
    GDBHandle m_spell;
};

// A behaviour: bolt, stream, shield, thrown or glow. Others call these through SpellsMgr.
struct SpellOps
{
    bool m_staysWithCaster;                // also when active: it takes his aim, and ends with him
    void (*m_pfnLaunch)(LiveSpell& spell); // of a held one, which is active by then
    SustainResult (*m_pfnSustain)(LiveSpell& spell, float charge);
    void (*m_pfnRelease)(LiveSpell& spell);
    void (*m_pfnUpdate)(LiveSpell& spell, float seconds);
    void (*m_pfnPlaceEffects)(LiveSpell& spell); // those of its own, beside the hand's and the shots'
};

// A spell from its cast until its effects have faded: an entity of the database. A pointer to it is good
// until SpellsMgr::LateUpdate or TerminateAllSpells; keep its handle. Main thread only.
struct LiveSpell
{
    static constexpr int MaxShots = 32; // in the air at once

    GDBHandle m_handle;
    SpellType m_type = SPELL_NONE;
    SpellPhase m_phase = SPELL_HELD;
    std::int32_t m_descriptor = -1;
    const SpellDescriptor* m_pDescriptor = nullptr;
    const SpellOps* m_pOps = nullptr;

    GDBHandle m_caster; // he may be gone
    std::int32_t m_casterKind = -1;
    TargetCategory m_side = TargetCategory::Good;
    std::uint32_t m_flags = 0; // SpellFlags

    // The launch matrix while it is held, then at its first shot, where it stays after the hit. A stream, a
    // shield and an unlock stay with their caster.
    Matrix44 m_transform = MatrixIdentity;
    Vec3 m_direction = {}; // of length 1: the aim, then the flight's
    bool m_inAir = false;  // a thrown thing has burst high above the ground

    // The rest is the spells' own.
    Matrix44 m_hand = MatrixIdentity; // where it glows while it is held
    Vec3 m_casterPosition = {};
    Vec3 m_targetPoint = {};
    Vec3 m_carrierVelocity = {};
    float m_charge = 0;
    GDBHandle m_targets[SpellDescriptor::MaxVolley]; // of a volley
    std::int32_t m_targetCount = 0;
    float m_activeSeconds = 0;
    float m_unattendedSeconds = 0; // since its caster last called
    float m_fadingSeconds = 0;
    GDBHandle m_heldEffect;
    GDBHandle m_activeEffect; // of a shield or glow
    GDBHandle m_soundInput;
    GDBHandle m_visualInput;

    struct Stream
    {
        float m_untilNextShot = 0;
        std::int32_t m_shotsFired = 0;
        bool m_hasUnreportedShot = false;
    } m_stream;
    struct Shield
    {
        float m_damageTaken = 0;
        bool m_broken = false;
    } m_shield;
    struct Throw
    {
        float m_speed = 0;
        float m_angle = 0;
        BallisticArc m_arc = {};
        Targetable m_targetable;
    } m_throw;
    struct Light
    {
        GDBHandle m_target;
        float m_secondsLeft = 0;
        float m_radius = 0;
        bool m_hasArrived = false;
    } m_light;

    std::int32_t m_shotCount = 0;
    SpellShot m_shots[MaxShots];

    static bool Matches(const GDBEntry& entry); // for EntityRef<LiveSpell>

    // Those that fly, or have struck in this frame; the oldest first.
    std::span<SpellShot> GetShots() { return { m_shots, static_cast<std::size_t>(m_shotCount) }; }
    std::span<const SpellShot> GetShots() const { return { m_shots, static_cast<std::size_t>(m_shotCount) }; }

    // True when the straight path of a flying shot, over the range that it has left, meets the sphere; walls
    // do not count. The result is replaced when this spell arrives earlier.
    bool QueryIncoming(IncomingSpell* result, const IncomingSpellQuery& query) const;

    // What SpellsMgr's operations of these names do.
    void UpdateCast(const SpellAim& aim);
    void Launch();
    SustainResult Sustain(float charge);
    void Release();
    void Cancel();

    void End(); // whatever its phase; its shots fly on
    bool DependsOnCaster() const;
    Vec3 GetPosition() const { return m_transform.GetTranslation(); }
};

class ThrownPotionSpell
{
public:
    // A held or flying thing bursts where it is. Nothing for null, or any other spell.
    static void Release(LiveSpell* spell);
};
