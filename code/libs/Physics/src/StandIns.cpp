// Bodies for what others call already, until the physics is here: nothing moves, and every query misses.
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"

#include <cmath>

void RigidBody::ComputeInertia() {}
void RigidBody::ApplyImpulse(const Vec3&, const Vec3&) {}
// These setters drop their arguments, so a transform or shape given to a PhysObjDyn cannot be read
// back from it.
void PhysObjDyn::SetTransform(const Vec3&, const Quat&) {}
void PhysObjDyn::SetBoxShape(const Vec3&) {}
void PhysObjDyn::SetSphereShape(float) {}
void PhysObjDyn::SetCylinderShape(float, float) {}

// Unlike its PhysObjDyn counterpart this one keeps the matrix, but it does not touch the bounding
// radius.
void BVHObj::SetTransform(const Matrix44& matrix)
{
    m_worldMatrix = matrix;
}
void BVHObj::ComputeBoundingRadius()
{
    // Without dimensions the radius stays as it was. A cylinder reaches farthest at its rim:
    // radius 3 and half height 4 give 5.
    if (m_pDimensions)
        m_boundingRadius =
            m_shape == PRIM_CYLINDER ? std::hypot(m_pDimensions[0], m_pDimensions[1]) : m_pDimensions[0];
}

void PhysicsMgr::Init() {}
void PhysicsMgr::Shutdown() {}
void PhysicsMgr::Step(float) {}
void PhysicsMgr::BuildQuadTree() {}
void PhysicsMgr::DiscardQuadTree() {}

PhysObjDyn* PhysicsMgr::CreateDynamicObj(const char*, bool, void*, const Vec3*)
{
    // Object and body share one block, so one allocation makes both and one free releases both.
    struct Object : PhysObjDyn
    {
        RigidBody m_ownBody;
    };
    Object* object =
        static_cast<Object*>(MemMgr::Alloc(16, sizeof(Object), "PhysicsMgr:PhysObjDyn Pool", HEAP_LOCATION));
    *object = {};
    // The pointer leads into the object itself, so it must be set after the reset above, and a
    // bytewise copy of the object would still point at the old body.
    object->m_pBody = &object->m_ownBody;
    object->m_pBody->m_worldMatrix = MatrixIdentity;
    object->m_pBody->m_orientation = QuatIdentity;
    return object;
}
void PhysicsMgr::DestroyDynamicObj(PhysObjDyn* object)
{
    // Releases the body with the object, since it lies in the same block; no destructor runs.
    MemMgr::Free(object, HEAP_LOCATION);
}
BVHObj* PhysicsMgr::CreateBVHObj(const char*, bool collidesWithStatics)
{
    BVHObj* object =
        static_cast<BVHObj*>(MemMgr::Alloc(16, sizeof(BVHObj), "PhysicsMgr:BVHObj", HEAP_LOCATION));
    *object = {};
    object->m_collisionGroup = -1;
    object->m_worldMatrix = MatrixIdentity;
    object->m_collidesWithStatics = collidesWithStatics;
    return object;
}
void PhysicsMgr::DestroyBVHObj(BVHObj* object)
{
    MemMgr::Free(object, HEAP_LOCATION);
}

// The loaded data is neither kept nor changed by these callbacks.
void PhysicsMgr::OnPolySoupLoad(GDBResType, const char*, void*, int) {}
void PhysicsMgr::OnPolySoupUnload(GDBResType, const char*, void*, int) {}
void PhysicsMgr::OnCompoundDataLoad(GDBResType, const char*, void*, int) {}
void PhysicsMgr::OnCompoundDataUnload(GDBResType, const char*, void*, int) {}

// Leaves the float unwritten, so a caller may read it only after a true result.
bool GetMaterialDensity(float*, const char*)
{
    return false;
}
float ComputeMassFromVolume(float density, float volume)
{
    // Large things count as much lighter than solid ones.
    const float edge = std::cbrt(volume);
    // The factor grows with the edge and meets at 1 from both sides. Edge 0.5 gives 0.8 and a mass
    // of 0.512 times the density; edge 10 gives 4 and thus 64 times. Beyond 10 the mass stays the
    // same, and volume 0 still leaves 0.216 times the density.
    const float factor = edge > 1 ? 1 + (std::fmin(edge, 10.0f) - 1) * 3 / 9 : 0.4f * edge + 0.6f;
    return factor * factor * factor * density;
}

void PhysIntersect::Init() {}
void PhysIntersect::Shutdown() {}
RayQueryResult* PhysIntersect::AllocRayResult()
{
    // Callers get null here as they would from an empty pool, and must cope with it.
    return nullptr;
}
void PhysIntersect::FreeRayResult(RayQueryResult*) {}
VolumeQueryResult* PhysIntersect::AllocVolumeResult()
{
    return nullptr;
}
void PhysIntersect::FreeVolumeResult(VolumeQueryResult*) {}
bool PhysIntersect::RayTest(RayQueryResult*, const Vec3&, const Vec3&, int, std::uint32_t, const PhysFilter&,
                            std::uint32_t)
{
    // The result record is left untouched, so its fields mean nothing after this.
    return false;
}
bool PhysIntersect::ThickRayTest(RayQueryResult*, const Vec3&, const Vec3&, int, std::uint32_t,
                                 const PhysFilter&, std::uint32_t, float)
{
    return false;
}
bool PhysIntersect::SphereQueryType(VolumeQueryResult*, PhysQueryKind, const Vec3&, float, int, int,
                                    std::uint32_t)
{
    return false;
}
bool PhysIntersect::BoxQueryType(VolumeQueryResult*, PhysQueryKind, const Vec3&, const Vec3[3], const Vec3&,
                                 std::uint32_t)
{
    return false;
}

void SpPortalMgr::Init() {}
void SpPortalMgr::Shutdown() {}
void SpPortalMgr::AddObject(const GDBHandle*, int, const Matrix44&) {}
void SpPortalMgr::UpdateObject(const GDBHandle*, const Matrix44&) {}
void SpPortalMgr::RemoveObject(GDBEntry*) {}
int SpPortalMgr::GetObjectCell(const GDBHandle*)
{
    // No object is in a cell as far as callers can tell, and the same answer serves for points
    // below.
    return -1;
}
int SpPortalMgr::GetCellOfPoint(const Vec3&, int)
{
    return -1;
}
bool SpPortalMgr::IsCellVisible(int)
{
    // Calling every cell visible keeps callers from hiding anything.
    return true;
}
void SpPortalMgr::OnPortalLoad(GDBResType, const char*, void*, int) {}
void SpPortalMgr::OnPortalUnload(GDBResType, const char*, void*, int) {}
