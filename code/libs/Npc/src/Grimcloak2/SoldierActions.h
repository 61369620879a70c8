#pragma once

#include "GameDB/GameDB.h"
#include "GameSys/StateMachine.h"
#include "Npc/Grimcloak2.h"
#include "Npc/src/Grimcloak2/SpellAttack.h"

#include <array>
#include <cfloat>

// What a soldier does in a fight, chosen by his type.
enum SoldierBehaviour : std::int32_t
{
    BEHAVIOUR_DUELER = 0,
    BEHAVIOUR_ELITE_DUELER = 1,
    BEHAVIOUR_COVER = 2,
    BEHAVIOUR_ELITE_COVER = 3,
    BEHAVIOUR_HIGH_COVER = 4,
    BEHAVIOUR_SNIPER = 5,
    BEHAVIOUR_ROCKET_LAUNCHER = 6,
    BEHAVIOUR_HEAVY_MG = 7,
    BEHAVIOUR_HEAVY_MG_MOBILE = 8,
    BEHAVIOUR_HEAVY_MG_SPARE = 9, // no type has it
    BEHAVIOUR_HEAVY_MG_WV = 10,
    BEHAVIOUR_COMPANION = 11,
    BEHAVIOUR_VEXHOLT = 12,
    BEHAVIOUR_DEBUG = 13,
    BEHAVIOUR_COUNT,
};

enum class MoveGait : std::int32_t
{
    Walk,
    Run,
    Strafe,
};

// Of duelers and the Vexholt.
enum class DuelState : std::int32_t
{
    Start,
    ToObjective,
    Fighting,
    Close, // the Vexholt: shooting
    Shielding,
    Melee,
    WantsShield, // the Vexholt's alone
};

// What he looks for when he takes cover. Most take a place, which is given.
enum class CoverSetup
{
    NearTarget,      // the target's position
    AtObjective,     // the objective's
    FromHiding,      // the target's: he must leave the one that he has, as in the next
    IntoRange,       // the target's
    EliteNearTarget, // without a place, as the next
    EliteFarFromTarget,
    EliteAtObjective,    // the objective's
    EliteWide,           // without a place
    MarksmanNearTarget,  // the target's
    MarksmanAtObjective, // the objective's
    CompanionNearHero,   // the hero's
    CompanionAnywhere,   // without a place
    AtPlace,             // of a request
    Count,
};

// Which cover a soldier looks for. Distances are metres.
struct CoverSearch
{
    static constexpr float Unlimited = FLT_MAX;

    float m_threatMinimum = 10; // of the cover from his target, and the next
    float m_threatMaximum = Unlimited;
    bool m_isTethered = false;
    Vec3 m_tetherCentre = {};
    float m_tetherMinimum = 0;
    float m_tetherMaximum = 0;
    float m_soldierMinimum = 2; // from himself, and the next
    float m_soldierMaximum = 20;
    bool m_hasAnchor = false; // a ring that he prefers to be near
    Vec3 m_anchor = {};
    float m_anchorRadius = 0;
    bool m_aroundAnchor = false;   // he searches there, and takes the nearest to the ring
    float m_moveLimit = Unlimited; // of his way there
};

// What he is at. Each action has its running flag and a little state of its own; times are the game clock's
// unscaled ones unless said.
struct SoldierActions
{
    SoldierBehaviour m_behaviour = BEHAVIOUR_DUELER;
    GC2_ACTION m_current = GC2_ACTION_NONE;
    GC2_ACTION m_pending = GC2_ACTION_NONE; // to be started next; none: nothing is
    float m_startTime = 0;
    float m_duration = 0;
    bool m_lock = false; // until he has left his cover
    float m_shotInterval = 0;
    float m_lastShotTime = 0;
    float m_meleeCooldownUntil = 0;

    // Behaviours
    DuelState m_duelState = DuelState::Start;
    float m_duelWait = 0;
    std::int32_t m_eliteCoverHits = 0;
    std::int32_t m_highCoverState = 0; // 0 start, 1 on his way, 2 at his place, 3 as a cover soldier
    float m_holdStartTime = 0;         // of a companion, and the next
    float m_holdLength = 0;

    std::array<bool, GC2_ACTION_SHOOTING> m_running = {}; // by action; those of attacks are the attacks' own
    bool m_holdImmovable = false;
    struct
    {
        bool m_hasPoint = false;
        Vec3 m_point = {};
    } m_face; // GC2_ACTION_HOLD_SCRIPTED
    MoveGait m_objectiveGait = MoveGait::Strafe;
    bool m_dodgeStarted = false;
    struct
    {
        Vec3 m_point = {};
        float m_travelled = 0;
        Vec3 m_lastPosition = {};
    } m_melee;
    bool m_waitForPlayer = false; // GC2_ACTION_GOTO_COVER
    struct
    {
        StateMachine m_states = {};
        float m_attackMinimum = 5; // distances
        float m_attackMaximum = 15;
        float m_threatSeconds = 0;
        bool m_isManual = false;
        std::int32_t m_kind = 0; // 0 and 1 high, to the left or right; 3 low
        Vec3 m_position = {};
        Vec3 m_cellPosition = {};
        Vec3 m_facing = {};
        float m_peekMinimum = 3;
        float m_peekRange = 3;
        float m_peekSeconds = 0;
        float m_nextPeek = 0;
        float m_holdSeconds = 12; // before he looks for another; only elite soldiers do
    } m_cover;                    // GC2_ACTION_HOLD_COVER
    struct
    {
        std::int32_t m_descriptor = -1;
        GDBHandle m_spell;
        bool m_isUp = false;
    } m_shield; // GC2_ACTION_AEGISCA
    struct
    {
        bool m_holdOnArrival = false;
        bool m_isSet = false;
        Vec3 m_target = {};
        MoveGait m_gait = MoveGait::Run;
    } m_move; // GC2_ACTION_MOVE_TO_POS

    CoverSearch m_search;

    // Attacks
    bool m_attackActive = false;
    SpellType m_attackSpell = SPELL_TORPEX;
    std::int32_t m_attackDescriptor = -1;
    float m_aimSpread = 0; // added to that of his shots
    std::array<SpellAttack, ATTACK_COUNT> m_attacks;
};
