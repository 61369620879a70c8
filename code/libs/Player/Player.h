#pragma once

#include "Base/Names.h"
#include "Entity/CharacterBody.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameSys/StateMachine.h"
#include "GameUtils/LookAtCtrl.h"
#include "Spells/SpellCastControl.h"
#include "Spells/SpellLoadout.h"

#include <cstdint>

struct AnimPoseOverride;
struct Inventory;
struct NamedData;

using PlayerKind = EntityKind; // PLAYER_ON_FOOT or PLAYER_SIDECAR

enum PlayerState : std::int32_t
{
    PLR_STATE_MOVE = 0,
    PLR_STATE_SNIPER = 1, // stands, aims and casts until a script says otherwise
    PLR_STATE_GETHIT = 3,
    PLR_STATE_DEAD = 4,
    PLR_STATE_KNOCKED_DOWN = 6,
    PLR_STATE_COVER2 = 7,
    PLR_STATE_FLITSTRIDE = 8,
    PLR_STATE_RIDE = 9, // of the side car
    PLR_STATE_SET_EXPLOSIVE = 10,
    PLR_STATE_PAIN_GRAB = 13, // plays m_action until a script says otherwise
    PLR_STATE_COUNT,
};

enum PlayerLocomotion : std::int32_t
{
    LOCO_IDLE = 0,
    LOCO_WALK = 1,
    LOCO_RUN = 3,
    LOCO_SPRINT = 5,
    LOCO_TIMELINE = 7,
};

enum PlayerCoverState : std::int32_t
{
    COVER_ENTER = 0,
    COVER_HIDDEN = 1,
    COVER_STEP_OUT = 6,
    COVER_AIM = 7,
    COVER_STEP_BACK = 8,
    COVER_LEAVE = 14,
    COVER_BREAK = 15, // not by his own wish
};

enum PlayerCoverType : std::int32_t
{
    COVER_HIGH = 1,
    COVER_LOW = 2,
};

enum PlayerCoverSide : std::int32_t // as seen by one who faces the wall
{
    COVER_SIDE_NONE = 0,
    COVER_SIDE_LEFT = 1,
    COVER_SIDE_RIGHT = 2,
};

enum KnockDownPhase : std::int32_t
{
    KNOCK_DOWN_NONE = 0,
    KNOCK_DOWN_FALL = 1,
    KNOCK_DOWN_LIE = 2,
    KNOCK_DOWN_RISE = 3,
};

enum TimedModeState : std::int32_t
{
    TIMED_MODE_OFF = 0,
    TIMED_MODE_STARTING = 1,
    TIMED_MODE_ON = 2,
};

// What the game's frame, the cameras and the saves call of the player. Empty slots are null.
struct PlayerCallbackRecord
{
    void* m_pOwner;
    void (*m_pfnThink)(void* owner, std::int32_t requestPending);
    void (*m_pfnAnimUpdate)(void* owner);
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnAttachCamera)(void* owner); // activates his follow camera
    void (*m_pfnReadStats)(void* owner);    // from the mission states, after every load
    void (*m_pfnWriteStats)(void* owner);   // before the mission states are saved
    std::int32_t m_busy;                    // in an action that a pause must wait for
    void (*m_pfnAfterThink)(void* owner);
    void (*m_pfnLiveEdit)(void* owner, NamedData* node);
};

// What scripts and dialogue allow the player to do.
struct PlayerPermissions
{
    bool m_cast = true;
    bool m_run = true;  // off: he walks, and does not dash
    bool m_move = true; // off: he also stays in his cover
    bool m_sprint = true;
};

// While a cut-scene's track has him, he neither moves nor falls by himself, and nothing pushes him.
struct PlayerTimeline
{
    bool m_active = false;
    bool m_allowAiming = false;
};

// What the scripts and regions of a chase ask of him.
struct PlayerChase
{
    bool m_handsFull = false; // no aiming or casting
    bool m_noCasting = false;
    bool m_forceSprint = false;
    bool m_forceCower = false;
    NameKey m_pendingAnimation;
};

struct PlayerCover
{
    // Valid in PLR_STATE_COVER2 only.
    PlayerCoverState m_subState = COVER_ENTER;
    PlayerCoverType m_type = COVER_LOW;
    PlayerCoverSide m_side = COVER_SIDE_RIGHT; // to which he slid last
    PlayerCoverSide m_edge = COVER_SIDE_NONE;  // on which the wall ends
    Vec3 m_normal = {};                        // level, from him to the wall
    Vec3 m_point = {};                         // on the wall

    float m_reach = 1.5f;  // from which he takes cover
    bool m_wanted = false; // clear it, and he leaves his cover
    bool m_disabled = false;
    bool m_iconAllowed = true;
    bool m_iconWanted = false;
};

struct PlayerLastHit
{
    GDBHandle m_attacker;
    Vec3 m_source = {};
    Vec3 m_point = {};
    bool m_blocked = false;
    float m_time = -1; // on the game clock, unscaled
};

// The luck of a potion, which lasts a while.
struct PlayerTimedMode
{
    TimedModeState m_state = TIMED_MODE_OFF;
    float m_endTime = 0;
    GDBHandle m_effect;
};

struct PlayerExplosive
{
    Matrix44 m_place = MatrixIdentity;
    GDBHandle m_heldEffect;
    bool m_placed = false;
};

// An animation that a script plays on him.
struct PlayerAction
{
    static constexpr std::int32_t PainGrab = 93;

    std::int32_t m_index = -1;
    float m_startTime = 0;
    float m_blend = 0;
};

// What the look button turns the view to.
struct PlayerPointOfInterest
{
    bool m_requested = false;
    Vec3 m_position = {};
    float m_fieldOfView = 0;
};

// The hero, on foot or in the side car: all that others see of him. Only Create makes one. Anyone may write
// m_worldMatrix: he is there at his next Think. Times are those of the scaled game clock unless said. Main
// thread, or the loading thread while a location is loaded.
struct Player : CharacterBody
{
    static constexpr std::int32_t Cloaked = 2; // of m_cloakState

    // For missions, which set them before he exists. PlayerMgr::Init restores them.
    static inline bool Invincible = false;
    static inline float BodyHeightOffset = 0.5f; // of his body's underside: the highest step that he takes
    static inline bool FollowsGround = true;

    NameKey m_name;
    PlayerKind m_kind = PLAYER_ON_FOOT;
    const NamedData* m_pNode = nullptr; // his level data
    PlayerCallbackRecord m_callbacks = {};
    EntityCallbacks m_entityCallbacks = {};
    StateMachine m_state = {};

    // Body
    Vec3 m_velocity = {};
    Vec3 m_facing = { 0, 0, 1 }; // which he turns towards
    float m_speed = 0;           // 1 is the sprint's
    float m_turnRate = 720;      // degrees per second
    PlayerLocomotion m_locomotion = LOCO_IDLE;
    bool m_placementChanged = false; // counts as a write of m_worldMatrix
    bool m_keepsPlacement = false;   // at a restore; else he is put at the start locator

    // Control
    bool m_cinematicLock = false; // no orders at all
    bool m_held = false;          // no walking; the rest works
    bool m_restarting = false;
    bool m_duelStance = false; // he always faces the view
    std::int32_t m_shieldAvailable = 1;
    PlayerPermissions m_permissions;
    PlayerTimeline m_timeline;
    PlayerChase m_chase;
    PlayerCover m_cover;

    // Health
    float m_health = 0; // at 0 he dies, whoever lowered it
    float m_maximumHealth = 0;
    float m_healthRechargeRate = 0; // per second
    float m_difficultyFactor = 0;   // seconds from the last damage until the recharge
    std::int32_t m_invulnerable = 0;
    bool m_scriptedHit = false; // the next hit passes every protection
    bool m_dead = false;
    std::int32_t m_missionFailed = 0; // the way he died shows its mark before the restart
    KnockDownPhase m_knockDownPhase = KNOCK_DOWN_NONE;
    PlayerLastHit m_lastHit;
    float m_targetBias = 1.5f; // enemies take him for so many times nearer than he is
    std::int32_t m_experience = 0;
    std::int32_t m_killCount = 0;

    // Spells and items
    SpellLoadout m_loadout;
    std::int32_t m_spellToSelect = SPELL_NONE; // a SpellType, for his next Think
    SpellCastControl m_castControl;
    bool m_aiming = false;
    float m_sniperBlend = 0;
    Matrix44 m_wandMatrix = MatrixIdentity; // at its tip; the forward row is where it points
    Inventory* m_pInventory = nullptr;
    PlayerTimedMode m_timedMode;
    std::int32_t m_cloakState = 0;
    PlayerExplosive m_explosive;

    // Appearance
    bool m_visible = true;
    bool m_legIkDisabled = false;
    PlayerAction m_action;
    LookAtCtrl m_lookAt;
    Vec3 m_headPosition = {};
    PlayerPointOfInterest m_poi;
    bool m_stingIconShown = false;

    static bool Create(const NamedData* node, GDBHandle* out);
    static bool Matches(const GDBEntry& entry); // for EntityRef<Player>: of either kind

    PlayerState GetState() const { return static_cast<PlayerState>(m_state.m_currentState); }
    void SetState(int state); // ignored once he is dead
    bool IsInCover() const { return GetState() == PLR_STATE_COVER2; }
    bool IsInCoverType2() const { return IsInCover() && m_cover.m_type == COVER_LOW; }
    bool IsInCoverSubState6To8() const // he shows himself, to aim
    {
        return IsInCover() && m_cover.m_subState >= COVER_STEP_OUT && m_cover.m_subState <= COVER_STEP_BACK;
    }

    bool IsHeldUp() const; // he walks, or slides along his cover, and somebody or something is in the way

    bool KnowsSpell(int spellType) const;
    int GetLastCastSpellType() const { return m_castControl.m_lastCastType; }
    // The selected spell, whatever his permissions; nothing while he is dead or knocked down.
    void CastSpellAtPoint(const Vec3& point, const Vec3& direction);
    // He staggers away from there, unhurt; not while anything protects him.
    void GetHit(const Vec3& from);

    void SetFacingDirection(const Vec3& direction); // its level part; nothing when that is zero
    void PlaceAtStartLocator();                     // nothing when the location has none

    void EnterTimelineControl();
    // From a track, whose matrices face the other way. The requests may be null.
    void ApplyFrontEndLink(bool moves, const Matrix44& matrix, AnimPoseOverride* requests);
    void SetAction(int index);
    void StartSetExplosive(const Matrix44& place);
    void StopHeldCharge();
    void TriggerFCAAnimation(const NameKey& name); // unless one is pending

    // The type is an InventoryItemType, the name that of the item's info record.
    void AddInventoryItem(int count, int type, const NameKey& name);
    void SetTimedMode(bool on);
    void UpdateCoverIcon(); // shows what m_cover.m_iconWanted says

    // Of his follow camera: another distance (0: its own), and limits of its yaw in radians.
    void RestartBlendTimers(float distance);
    void SetViewLimits(float minimum, float maximum, bool on);
};
