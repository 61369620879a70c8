#pragma once

#include "AI/TargetMgr.h"
#include "Base/Names.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"

struct RenderMgrModel;

// Casts one kind of spell at a named entity in a steady rhythm, and goes when its shots are used up. It
// misses on purpose at first, and while the hero is in cover and shortly after. Main thread.
struct Turret
{
    static constexpr int Kind = KIND_TURRET;
    static inline bool ShowShots = false; // a live tweak

    // Missions write these three at any time.
    NameKey m_targetName;
    bool m_enabled = false;
    bool m_alwaysMiss = false;

    NameKey m_name;
    NameKey m_spell;
    NameKey m_killWhenExpired;
    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle; // its id is also that of its sound object
    RenderMgrModel* m_pModel = nullptr;
    Matrix44 m_matrix = MatrixIdentity;
    Targetable m_target;

    float m_shotInterval = 0;
    float m_lastShotTime = 0;
    Vec3 m_lastShotPoint = {};
    std::int32_t m_shotsLeft = 0; // below 0: without end
    float m_horizontalSpread = 0; // of a hit, to either side, as the next
    float m_heightSpread = 0;

    std::int32_t m_missesLeft = 0;
    std::int32_t m_missesAfterCover = 0;
    bool m_hitIfStationary = false;
    bool m_heroWasStationary = false; // from the shot before until now

    static bool Create(const NamedData* node, GDBHandle* out);
};
