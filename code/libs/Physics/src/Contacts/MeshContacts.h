#pragma once

#include "Physics/PhysObj.h"
#include "Physics/src/Geometry/Convex.h"
#include "Physics/src/World/PolySoupTriangles.h"

// A rigid or kinematic body that looks for its contacts with static meshes.
struct MeshContactQuery
{
    ConvexShape m_shape;
    float m_boundingRadius;
    Vec3 m_heading; // triangles that it moves away from are left out
    std::uint32_t m_triangleSkipMask;
    bool m_horizontalOnly = false;

    // Calls add(ConvexContact, material of the triangle) for each triangle that the body is in.
    template<class Add>
    void Run(const StaticObj& object, Add add) const
    {
        object.RefreshMeshTransform();
        const PolySoup& mesh = *object.m_pMesh;
        const Box box = { m_shape.m_centre, { m_boundingRadius, m_boundingRadius, m_boundingRadius } };
        AnyTriangleNear(mesh, box, m_triangleSkipMask,
                        [&](const Triangle& triangle, std::uint8_t attribute, const PolySoupBatch* frame)
                        {
                            if (ConvexContact contact; TestTriangle(triangle, frame, &contact))
                                add(contact, mesh.GetMaterial(attribute));
                            return false;
                        });
    }

    bool TestTriangle(const Triangle& triangle, const PolySoupBatch* frame, ConvexContact* out) const;
};
