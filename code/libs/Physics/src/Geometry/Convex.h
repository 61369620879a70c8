#pragma once

#include "Physics/CollisionTypes.h"
#include "Physics/Matrix33.h"

#include <span>

struct ConvexShape;

// The point of a shape that lies farthest along a direction of length 1.
using SupportFunction = Vec3 (*)(const ConvexShape& shape, const Vec3& direction);
SupportFunction GetSupportFunction(PrimShape shape); // null for an unknown one

struct ConvexShape
{
    SupportFunction m_pfnSupport;
    const float* m_pDimensions; // of a triangle its vertices, in world space
    Matrix33 m_axes;
    Vec3 m_centre;
    Vec3 m_motion = {}; // a box also fills the room that it has just passed through

    static ConvexShape Make(PrimShape shape, const float* dimensions, const Matrix44& transform)
    {
        return { GetSupportFunction(shape), dimensions, Matrix33::AxesOf(transform),
                 transform.GetTranslation() };
    }
    static ConvexShape MakeTriangle(const Vec3 vertices[3])
    {
        return Make(PRIM_TRIANGLE, &vertices[0].x, MatrixIdentity);
    }
};

// The ways in which two shapes may be parted.
struct ConvexDirections
{
    bool m_horizontalOnly = false;
    Vec3 m_front = {};                 // no normal may point against it
    const Matrix33* m_pAxes = nullptr; // of the frame that the directions are fixed in; null: the world's
};

struct ConvexContact
{
    Vec3 m_pointOnA;
    Vec3 m_pointOnB;
    Vec3 m_normal; // moving A along it by the depth parts them
    float m_depth;
};

void InitConvexDirections();
std::span<const Vec3> GetConvexDirections(bool horizontalOnly);

// Whether two shapes overlap, and the shortest way apart among directions about 30 degrees from each other.
// Depths are good to a centimetre, and a smaller one may go unnoticed.
bool ConvexContactTest(const ConvexShape& a, const ConvexShape& b, const ConvexDirections& directions,
                       ConvexContact* out);
