#pragma once

#include "Spells/LiveSpell.h"

struct HitMessage;
struct NamedData;

struct SpellCastParams
{
    GDBHandle m_caster;
    std::int32_t m_casterKind = 0; // the sender type of its hits
    TargetCategory m_side = TargetCategory::Good;
    // A missing matrix is the other one, a missing direction the launch matrix's forward row, a missing
    // target point that at the spell's range.
    SpellAim m_aim;
    GDBHandle m_target;          // where a launched light goes
    std::uint32_t m_flags = 0;   // SpellFlags
    Vec3 m_carrierVelocity = {}; // of a caster in flight
    float m_throwSpeed = 28;     // at most
    float m_throwAngle = 20;     // degrees
    float m_lightDuration = -1;  // below 0: the descriptor's, as the next
    float m_lightRadius = -1;
};

// The tuning of all spells, and the spells that live. A spell is cast, held while its caster aims, and
// launched:
//
//     GDBHandle spell;
//     if (SpellsMgr::CastTorpex(&spell, SpellsMgr::FindSpellData("Torpex_Grimcloak", SPELL_TORPEX), params))
//         SpellsMgr::LaunchSpell(&spell);
//
// A handle may be kept: once its spell is gone it finds nothing, and operations on it do nothing. A held
// spell, a stream and a shield end when their caster is gone, or has not called for two seconds. Main thread,
// or the loading thread while a location is loaded.
class SpellsMgr
{
public:
    static constexpr int MaxSpells = 128;

    static void Init(); // the last of the world managers
    static void Shutdown();

    // The three passes of a frame: shots move and strike; effects are placed; what has ended is freed.
    static void Update();
    static void UpdateAfterMissions();
    static void LateUpdate();

    // Ends all spells, and reads the descriptors and the spells' effects from the level data in force.
    static void CreateBySpellEffects();
    static void OnLiveEdit(NamedData* node);

    static int FindSpellData(const NameKey& name, SpellType type);               // -1 when there is none
    static const SpellDescriptor* GetDescriptor(int descriptor, SpellType type); // null for a bad index
    // The most shots, the cooldown and its delay. False, and the outputs untouched, for a bad index and types
    // without such values. Tardivia's are written, though the answer is false.
    static bool GetSpellCastValues(int descriptor, SpellType type, float* first, float* second, float* third);
    static float GetSpellRange(int descriptor, SpellType type); // 0 or -1 without one
    // These three give 0 for a bad index.
    static float GetSpellSpeed(SpellType type, int descriptor);
    static float GetLeadSpeed(int descriptor, SpellType type); // to aim ahead of a target with
    static float GetReIncantTime(int descriptor, SpellType type);

    // A held spell; a thrown one takes its descriptor's type. False, and no handle, when too many live, for a
    // bad index and for a type that nobody casts.
    static bool Cast(SpellType type, GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastTorpex(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastDisarmis(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastIgnivex(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastDolorix(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastSaxifex(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastGlimmen(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastThrownPotion(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastAegisca(GDBHandle* out, int descriptor, const SpellCastParams& params);
    static bool CastReseravo(GDBHandle* out, int descriptor, const SpellCastParams& params);

    static LiveSpell* FindSpell(const GDBHandle* spell); // null when it is gone
    static bool IsSpellActive(const GDBHandle* spell);   // it exists, in whatever phase
    static PooledList<LiveSpell>& GetSpells();           // the oldest first

    static void UpdateSpellCast(const GDBHandle* spell, const SpellAim& aim);
    static void LaunchSpell(const GDBHandle* spell); // only a held one
    // A held bolt takes the charge, from 0 to 1. A stream fires when its next shot is due.
    static SustainResult SustainSpell(const GDBHandle* spell, float charge);
    // Ends a stream or a held glow, and launches anything else.
    static void ReleaseSpell(const GDBHandle* spell);
    static void CancelSpell(const GDBHandle* spell); // what flies goes on
    static void TerminateAllSpells();                // at once, with their effects; nothing is hit

    // Resets `out`, which then tells of the earliest.
    static bool FindIncomingSpell(IncomingSpell* out, const IncomingSpellQuery& query);
    static void CollectSpellsCrossingSphere(PooledList<GDBHandle>* list, const Vec3& centre, float radius);
    // To the nearest flying shot of another side than the player's; FLT_MAX without one.
    static float GetNearestThreatDistance(const Vec3& position, int view, const GDBHandle* player);

    // For a blow that came by the mailbox. True when the owner's shield has taken it; a shield that it is too
    // much for ends, and lets it through.
    static bool AbsorbHit(const GDBHandle* owner, const HitMessage& hit);
};
