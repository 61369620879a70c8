#pragma once

#include "Physics/CompdObj.h"
#include "Physics/PhysObj.h"

#include <type_traits>

// For those inside the physics who go through its objects.

template<class Object>
inline constexpr GDBResType ResTypeOf = std::is_same_v<Object, StaticObj>    ? RESTYPE_PHYSOBJ_STATIC
                                        : std::is_same_v<Object, PhysObjDyn> ? RESTYPE_PHYSOBJ_DYNAMIC
                                                                             : RESTYPE_PHYSOBJ_BVH;

// In the order in which they were made.
template<class Object, class Visit>
void ForEachObject(Visit visit)
{
    for (const GDBEntry& entry : GameDB::GetEntries(ResTypeOf<Object>))
        visit(*static_cast<Object*>(entry.m_pData));
}

template<class Object>
void RegisterObject(Object* object, const char* name)
{
    char fullName[GameDB::MaxName];
    GameDB::MakeResourceName(ResTypeOf<Object>, fullName, sizeof fullName, name);
    GameDB::Add(&object->m_handle, ResTypeOf<Object>, fullName, object);
}

// The bodies that have a shape: a single body itself, or the first parts of a compound.
class ShapedBodies
{
public:
    static constexpr int MaxForContacts = 256;
    static constexpr int MaxForQueries = 128;

    explicit ShapedBodies(RigidBody& body, int limit = MaxForContacts)
    {
        m_bodies[0] = &body;
        m_count = body.m_pCompound ? body.m_pCompound->GatherParts(m_bodies, limit) : 1;
    }
    RigidBody* const* begin() const { return m_bodies; }
    RigidBody* const* end() const { return m_bodies + m_count; }

private:
    RigidBody* m_bodies[MaxForContacts];
    int m_count;
};

inline bool SpheresMeet(const Vec3& a, float radiusA, const Vec3& b, float radiusB)
{
    const float reach = radiusA + radiusB;
    return (a - b).LengthSquared() <= reach * reach;
}

float GetBoundingRadius(PrimShape shape, const float* dimensions); // 0 for an unknown shape
Vec3 GetHalfExtents(PrimShape shape, const float* dimensions);     // in its own frame
Box GetShapeBox(PrimShape shape, const float* dimensions, const Matrix44& transform);
