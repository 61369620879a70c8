/*
 * Keeps the shape, mass and place of an object that is moved by being handed transforms, and
 * records how far the latest one took it.
 */
#include "Physics/PhysObj.h"
#include "Physics/SpPortalMgr.h"
#include "Physics/src/World/PhysObjects.h"

#include <algorithm>

// The array is not copied, so it must stay valid as long as the object uses it. Null gives a
// radius of 0.
void BVHObj::SetShape(PrimShape shape, const float* dimensions)
{
    m_shape = shape;
    m_pDimensions = dimensions;
    ComputeBoundingRadius();
}

void BVHObj::SetTransform(const Matrix44& matrix)
{
    // Needs the old matrix, so it comes first. A teleport counts as no motion, for one call.
    m_motion = m_teleport ? Vec3{} : matrix.GetTranslation() - m_worldMatrix.GetTranslation();
    m_teleport = false;
    m_worldMatrix = matrix;
}

void BVHObj::MoveTo(const Matrix44& matrix)
{
    SetTransform(matrix);
    SpPortalMgr::UpdateObject(&m_handle, matrix);
}

void BVHObj::SetMass(float mass)
{
    constexpr float Lightest = 1e-6f;
    m_infiniteMass = mass >= InfiniteMass;
    m_inverseMass = m_infiniteMass ? 0 : 1 / std::max(Lightest, mass);
}

void BVHObj::ComputeBoundingRadius()
{
    m_boundingRadius = m_pDimensions ? GetBoundingRadius(m_shape, m_pDimensions) : 0;
}
