#pragma once

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "Base/Math.h"
#include "Base/Names.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "Pfx/PfxModes.h"

#include <cstdint>

struct AnimResource;
struct CeSpline;
struct CollisionImpactEffectType;
struct PfxBezierPath;
struct PfxSplinePath;
struct Skeleton;
struct VfxEffectHandle;

enum GameEffectFlags : std::uint32_t
{
    GAME_EFFECT_INFINITE = 0x1,
    GAME_EFFECT_RANDOM_DURATION = 0x2, // ends itself, as the next
    GAME_EFFECT_PLAY_ONCE = 0x4,
    GAME_EFFECT_PATH_ANIM = 0x8,
    GAME_EFFECT_BEZIER_PATH = 0x10,
    GAME_EFFECT_PROCEDURAL_PATH = 0x20,
    GAME_EFFECT_LOOP_PATH = 0x40,
    GAME_EFFECT_ON_BY_DEFAULT = 0x80,
    GAME_EFFECT_SOUND_AT_LEAD_PARTICLE = 0x100,
    GAME_EFFECT_LEVEL_PLACED = 0x200, // made by Create: it frees its own record
    GAME_EFFECT_SORTED = 0x400,       // among the blended meshes
    GAME_EFFECT_CULLED = 0x800,
    GAME_EFFECT_BY_SPELL = 0x8000,
    GAME_EFFECT_FRONT_END = 0x200000,
    GAME_EFFECT_VISIBLE_KILL = 0x400000, // its particles vanish when it is stopped
};

// What level data says of an effect. Its texts and pointers last as long as that data.
struct GameEffectDef
{
    NameKey m_name;
    float m_blend;
    std::uint32_t m_tint; // ARGB
    const char* m_pEffectFile;
    std::int32_t m_screen; // of a front-end effect; negative: behind it
    std::uint32_t m_flags; // GameEffectFlags
    PfxSortMode m_sortMode;
    PfxFadeMode m_fadeMode;
    float m_minDuration;
    float m_maxDuration;
    std::uint32_t m_startEvent; // 0: none, as the next
    std::uint32_t m_stopEvent;
    bool m_occludable;
    bool m_isEmitter;
    float m_fadeStart;
    float m_fadeEnd;
    AnimResource* m_pPathAnim;
    Skeleton* m_pPathSkeleton;
    std::int32_t m_pathBone;
    const PfxBezierPath* m_pBezierPath;
    bool m_useSystemTimer;
    bool m_updateThisFrame;
    bool m_objectiveMarker;

    void Init(const NamedData* node);
    bool Has(std::uint32_t flags) const { return m_flags & flags; }

    // A spline of the front end as particles follow it; null for null.
    static const PfxBezierPath* GetPath(const CeSpline* spline);
};

// A placed effect with its sound: an entity of its own, or part of an owner's record, which clears it and
// calls Init and Term. Effects of a limited duration end themselves. Without a loaded effect definition only
// the sound plays. Main thread.
struct GameEffect
{
    static constexpr int Kind = KIND_GAME_EFFECT;
    static inline char TweakName[] = "DisableGameEffects"; // the data of its two handlers

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;                 // its id is also that of its sound object
    VfxEffectHandle* m_pEffect;         // null when the effect definition is missing or disabled
    const GameEffectDef* m_pDefinition; // null before Init and after Term
    Vec3 m_scale;
    std::uint64_t m_startTime; // microseconds of the scaled game clock
    bool m_playing;
    bool m_started; // at least once
    bool m_soundOff;
    AnimCtrl m_pathCtrl;
    AnimOutput m_pathPose;
    const PfxBezierPath* m_pBezierPath;
    const PfxSplinePath* m_pProceduralCurve; // the owner sets it, then calls Recreate
    bool m_heldOff;                          // otherwise each frame starts it when it is stopped
    bool m_boxFade;
    float m_secondsLeft; // until it ends itself; 0: it stays
    std::uint32_t m_tint;
    Matrix44 m_placement; // as given to Init
    GameEffectDef m_ownDefinition;

    static bool Create(const NamedData* node, GDBHandle* out);
    static const CollisionImpactEffectType& GetImpactEffectType(); // impacts play these

    // The definition stays the caller's; null makes an effect that does nothing.
    void Init(const Matrix44& placement, const GameEffectDef* definition);
    // The same from level data, which null stands for the lack of.
    void InitFromNode(const Matrix44& placement, const NamedData* node);
    // Harmless twice, but one made by Create is gone afterwards.
    void Term();

    bool Start();    // false without an effect
    void PlayOnce(); // starts one that Create has made, and ends it once it has faded
    void Stop(bool holdOff);
    void Recreate(); // stopped, without particles
    void StopSound();
    bool IsPlaying() const; // started, and not yet faded away
    bool IsRunning() const; // and not stopped either

    void SetTransform(const Matrix44& matrix); // turned half round: effects face the other way
    void SetMatrix(const Matrix44& matrix);    // as it is
    void SetPosition(const Vec3& position);
    void GetPosition(Vec3* out) const; // untouched without an effect
    void ApplyScale();                 // to the matrix that was set last
    void KeepUpWithCamera();           // it shows each placement in the same frame, until Recreate
    void SetBlend(float blend);
    void SetTint(std::uint32_t colour);
    void SetBezierPath(const PfxBezierPath* path);

    // For those who keep one by its handle; none will do everywhere. Play makes it of that node and starts
    // it; Fade stops it for good, leaves no handle, and gives its last particles a moment.
    static constexpr float FadeTime = 0.5f;
    static GDBHandle Play(const NamedData* node, const Matrix44& place);
    static void Place(const GDBHandle& effect, const Matrix44& place); // as SetTransform
    static void Fade(GDBHandle* effect);

    void HandleEvent(const NameKey& event); // "Activate" or "Deactivate"; fatal otherwise
    // From a link of the front end, each frame. A null matrix or path leaves that as it is.
    void Drive(const Matrix44* matrix, float blend, std::uint32_t tint, bool on, const PfxBezierPath* path);
};
