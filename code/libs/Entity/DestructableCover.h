#pragma once

#include "AI/TargetMgr.h"
#include "Base/Names.h"
#include "Entity/EntityMgr.h"
#include "Entity/EntityModels.h"
#include "GameDB/EntityKind.h"
#include "Physics/Intersect.h"
#include "Spells/SpellType.h"

struct StaticObj;
struct TriggerBoxEvent;

// What ends the current stage.
enum CoverStepMode : std::int32_t
{
    COVER_STEP_AT_ONCE = 0, // before the first stage
    COVER_STEP_NEVER = 1,
    COVER_STEP_AFTER_HITS = 2,
    COVER_STEP_WHEN_ANIMATION_FINISHES = 3,
    COVER_STEP_ON_EVENT = 4,
    COVER_STEP_HEALTH_LESS_THAN = 5,
    COVER_STEP_AFTER_DELAY = 6, // it has ended, and is still shown
    COVER_STEP_ENDED = 7,       // after the last stage: the cover goes when its effects are over
    COVER_STEP_AFTER_HITS_OR_EVENT = 8,
};

struct CoverStage : EntityModels
{
    StaticObj* m_pBody = nullptr; // gone for good once the stage is left
    GDBHandle m_exitEffect;
    TriggerBoxEvent* m_pEvents = nullptr;
    std::int32_t m_eventCount = 0;
};

// A wall or a barricade that breaks in stages, each with its own look, its own collision, and its own rule
// for when it ends. It enters the first at its first update. Main thread.
struct DestructableCover
{
    static constexpr int Kind = KIND_DESTRUCTABLE_COVER;
    static constexpr int MaxStages = 6;
    static constexpr int MaxConnected = 16;

    // How many "AfterHits" stages of any cover have run out of hits. Missions reset it.
    static inline int HitStageCount = 0;

    Matrix44 m_matrix = MatrixIdentity; // with the scale
    EntityCallbacks m_callbacks = {};
    NameKey m_name;
    GDBHandle m_handle; // its id is also that of its sound object
    const NamedData* m_pNode = nullptr;
    Vec3 m_scale = { 1, 1, 1 };
    std::int32_t m_cell = -1;
    bool m_isEmitter = false;
    bool m_cutSceneControlled = false;
    bool m_forwardsHits = false;
    bool m_waitsForEffects = false;

    CoverStage m_stages[MaxStages];
    std::int32_t m_stageCount = 0;
    std::int32_t m_currentStage = -1; // the stage count after the last
    CoverStepMode m_stepMode = COVER_STEP_AT_ONCE;
    bool m_usefulCover = false;
    bool m_eventPending = false;
    float m_delayEnd = 0;

    float m_health = 0;
    float m_healthThreshold = 0;
    std::int32_t m_hitsLeft = 0;
    TargetCategory m_hitSide = TargetCategory::None; // whose hits count; none: all
    SpellType m_specificSpell = SPELL_MELEE;         // stands for any
    Targetable m_target;

    bool m_navCut = false;
    Box m_cutBox = {}; // in the world
    bool m_sheenIsAutomatic = false;
    bool m_sheenStarted = false;

    // False, without a message, for a cover that the difficulty leaves out.
    static bool Create(const NamedData* node, GDBHandle* out);

    // At once, without the effect, the events and the repair of the stage that is left. Nothing for a stage
    // below 0; one beyond the last ends the program.
    void GoToStage(int stage);
    void End(); // likewise past the last stage: for a cover that a saved game has as destroyed
    void DisableTarget() { m_target.m_isTargetable = false; } // for the rest of the stage

    // "FCAHighlight" starts the sheen, once. Any other event ends a stage that waits for one.
    void HandleEvent(const NameKey& event);
    void SetTransform(const Matrix44& matrix); // turned half round

    // Returns how many there are. The texts last as long as the level data.
    int GetConnectedNames(const char** names, int capacity) const;
    // Without such a stage, or without a model in it, these go by the cover's own place and scale.
    Vec3 GetStageCentre(int stage) const;
    float GetStageRadius() const; // of the current one
};
