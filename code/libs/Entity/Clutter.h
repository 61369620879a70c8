#pragma once

#include "Base/Names.h"
#include "Entity/ClutterMotion.h"
#include "Entity/EntityMgr.h"
#include "Entity/NavFootprint.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

#include <span>

struct PhysObjDyn;
struct RenderMgrModel;
struct StaticObj;

// A crate, a barrel, a rock: a model that follows a simulated body, or stands with a collision mesh, or has
// no physics because a cover region stands in for it. What breaks off a compound lives on as a prop of the
// same name. Main thread.
struct Clutter
{
    static constexpr int Kind = KIND_CLUTTER;

    GDBHandle m_handle; // its id is also that of its sound object
    EntityCallbacks m_callbacks = {};
    const NamedData* m_pNode = nullptr;
    NameKey m_name;

    const char* m_pMeshName = "";
    RenderMgrModel* m_pModel = nullptr;
    std::span<std::uint8_t> m_meshVisible;
    Matrix44 m_worldMatrix = MatrixIdentity; // with the scale
    Matrix44 m_modelToBody = MatrixIdentity; // the same in the frame of the body

    PhysObjDyn* m_pBody = nullptr; // at most one of these two
    StaticObj* m_pStaticBody = nullptr;
    NavFootprint m_footprint; // of a static one
    bool m_repairNavWhenDeleted = false;
    bool m_ignivexOnly = false; // no other spell moves it
    const NamedData* m_pFractureEffect = nullptr;

    GDBHandle m_coverRegion;
    const NamedData* m_pExplodeEffect = nullptr;
    bool m_deleteRequested = false;

    bool m_restRecorded = false; // until it has first come to rest, it is silent
    Vec3 m_restPosition = {};
    ClutterMotion m_motion;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* data);

    void SetTransform(const Matrix44& matrix);
    void SetVisible(bool visible);
    void RepairNavMesh() const;

    // The region sees the prop's hits first, and is destroyed when the prop is moved from its place.
    void JoinCoverRegion(const GDBHandle& region);
    // When the region is destroyed. A prop with an explode effect plays it, and goes at its next update.
    void LeaveCoverRegion(bool explode = true);
};
