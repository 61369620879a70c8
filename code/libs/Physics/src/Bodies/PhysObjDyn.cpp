/*
 * Ties a simulated body, single or compound, to a named object and enters it in the cell where it
 * is placed.
 */
#include "Physics/CompdObj.h"
#include "Physics/PhysObj.h"
#include "Physics/SpPortalMgr.h"
#include "Physics/src/World/PhysObjects.h"

void PhysObjDyn::Init(const char* name, RigidBody* body, CompdObj* compound)
{
    m_pBody = body;
    m_pCompound = body->m_pCompound = compound;
    // Reset leaves a body without gravity, so it gets it here.
    body->m_gravity = RigidBody::DefaultGravity;
    RegisterObject(this, name);
}

void PhysObjDyn::SetTransform(const Vec3& position, const Quat& orientation)
{
    if (m_pCompound)
        m_pCompound->SetTransform(position, orientation);
    else
    {
        // Set first, because SetOrientation builds the matrices from both.
        m_pBody->m_position = position;
        m_pBody->SetOrientation(orientation);
    }
    SpPortalMgr::AddObject(&m_handle, SpPortalMgr::GetCellOfPoint(position), m_pBody->m_worldMatrix);
}

void PhysObjDyn::SetBoxShape(const Vec3& halfExtents)
{
    // A local array will do, since RigidBody::SetShape copies the dimensions.
    const float dimensions[] = { halfExtents.x, halfExtents.y, halfExtents.z };
    m_pBody->SetShape(PRIM_BOX, dimensions);
}

void PhysObjDyn::SetSphereShape(float radius)
{
    m_pBody->SetShape(PRIM_SPHERE, &radius);
}

void PhysObjDyn::SetCylinderShape(float radius, float halfLength)
{
    const float dimensions[] = { radius, halfLength };
    m_pBody->SetShape(PRIM_CYLINDER, dimensions);
}
