/*
 * Answers ray and volume queries against static, dynamic and BVH objects. After Init, a caller
 * takes a result record from a small pool, passes it to a query and gives it back. A ray goes to
 * the statics through the quad tree and to the other kinds cell by cell, while one visitor keeps
 * the nearest hit in the record. A volume query runs one template over three kinds of volume,
 * either in the cells it touches or over all objects, and appends what it meets to the record.
 */
#include "Physics/PhysIntersect.h"

#include "Physics/PolySoup.h"
#include "Physics/SpPortalMgr.h"
#include "Physics/src/World/PhysObjects.h"
#include "Physics/src/World/SpatialQuadTree.h"

#include <algorithm>
#include <cmath>

namespace
{
// The records live in the pool itself, and the list holds pointers to the free ones. Init must run
// before the first Take, because it is what puts the records on the list.
template<class Result>
class ResultPool
{
public:
    void Init(const char* tag)
    {
        m_lstFree.Init(tag, HEAP_LOCATION, Size);
        for (Result& record : m_records)
            Give(&record);
    }
    void Term() { m_lstFree.Reset(); }

    // Gives null once all five records are out. Records leave at the front and come back at the
    // end, so the one that has been free longest goes first.
    Result* Take()
    {
        Result** const first = m_lstFree.GetFirst();
        if (!first)
            return nullptr;
        // The pointer is copied out before Remove, as the list node that holds it is gone
        // afterwards.
        Result* const record = *first;
        m_lstFree.Remove(first);
        return record;
    }
    // Null is ignored, so the outcome of a failed Take can be passed back. A record must come back
    // only once, or the list would hand it to two callers.
    void Give(Result* record)
    {
        if (record)
            m_lstFree.PushBack(record);
    }

private:
    static constexpr int Size = 5;

    Result m_records[Size];
    PooledList<Result*> m_lstFree;
};

ResultPool<RayQueryResult> s_rayResults;
ResultPool<VolumeQueryResult> s_volumeResults;

// With portal data loaded a query needs a real cell, numbered from 0; without it only the outside
// counts. CELL_ANY works in both cases.
bool IsSearchable(int cell)
{
    return cell == CELL_ANY || (SpPortalMgr::HasData() ? cell >= 0 : cell == CELL_OUTSIDE);
}

bool IsFinite(const Vec3& v)
{
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

bool Passes(const PhysObj& object, const PhysFilter& filter)
{
    return filter.Accepts(object.m_collisionGroup, object.m_collisionMask);
}

// The resource type picks the list, which is what makes the cast to Object hold. A visit must not
// take the object out of its cell: the walk reads m_pNext afterwards, and RemoveObject clears it.
template<class Object, class Visit>
void ForEachInCell(int cell, Visit&& visit)
{
    for (const GDBCellLink* link = SpPortalMgr::GetFirstObject(cell, ResTypeOf<Object>); link;
         link = link->m_pNext)
        visit(*static_cast<Object*>(link->m_pEntry->m_pData));
}

// The shape of a rigid or kinematic body, where it is.
struct Primitive
{
    PrimShape m_shape;
    const float* m_pDimensions;
    // A reference to the matrix of the body, so a Primitive must not outlive the body it was made
    // from.
    const Matrix44& m_transform;
    float m_boundingRadius;

    template<class Body>
    static Primitive Of(const Body& body, const float* dimensions)
    {
        return { body.m_shape, dimensions, body.m_worldMatrix, body.m_boundingRadius };
    }

    Vec3 GetCentre() const { return m_transform.GetTranslation(); }
    float GetRadius() const { return m_pDimensions[0]; }
    OrientedBox GetBox() const
    {
        // The box is centred on the origin of its own space, and the transform puts it in place.
        return Intersect::MakeOBB(m_transform,
                                  { {}, { m_pDimensions[0], m_pDimensions[1], m_pDimensions[2] } });
    }
    Cylinder GetCylinder() const
    {
        // The cylinder stands along the third row of the matrix; the dimensions are its radius and
        // then its half height.
        return { GetCentre(), m_transform.GetRow(2), GetRadius(), m_pDimensions[1] };
    }
    // Compares bounding spheres before any exact test. It is also the check for missing
    // dimensions, so it must come before the getters that read them.
    bool IsNear(const Vec3& point, float distance) const
    {
        return m_pDimensions && SpheresMeet(GetCentre(), m_boundingRadius, point, distance);
    }
};

// Keeps the nearest hit among the objects that it is called with.
class RayQuery
{
public:
    RayQuery(RayQueryResult& result, const Vec3& start, const Vec3& delta, const PhysFilter& filter,
             std::uint32_t triangleMask)
        : m_result(result), m_start(start), m_delta(delta), m_length(delta.Length()), m_filter(filter),
          m_triangleMask(triangleMask)
    {
    }

    void operator()(StaticObj& object) const
    {
        if (!object.m_pMesh || !Passes(object, m_filter))
            return;
        // The cast runs against the mesh where it stands now, so its transform is refreshed first.
        object.RefreshMeshTransform();
        const PolySoup& mesh = *object.m_pMesh;
        PolySoupHit hit;
        // TakeIfNearer comes last, since it already writes to the result; the object's details
        // follow only when the hit was accepted.
        if (!mesh.RayCast(m_start, m_delta, m_triangleMask, &hit) ||
            !TakeIfNearer(hit.m_fraction, hit.m_normal))
            return;
        SetObject(PHYS_STATIC, object, mesh.GetMaterial(hit.m_attribute), mesh.GetFlags(hit.m_attribute));
        m_result.m_cell = SpPortalMgr::GetObjectCell(&object.m_handle);
    }

    void operator()(PhysObjDyn& object) const
    {
        if (!object.m_queryEnabled || !Passes(object, m_filter))
            return;
        // Each body competes on its own, so the record ends with the nearest body of the object,
        // not the first one struck.
        for (RigidBody* const body : ShapedBodies(*object.m_pBody, ShapedBodies::MaxForQueries))
            if (RayTestShape(Primitive::Of(*body, body->m_dimensions)))
            {
                SetObject(PHYS_DYNAMIC, object, body->m_material, 0);
                m_result.m_pBody = body;
            }
    }

    void operator()(BVHObj& object) const
    {
        if (object.m_queryEnabled && Passes(object, m_filter) &&
            RayTestShape(Primitive::Of(object, object.m_pDimensions)))
            SetObject(PHYS_BVH, object, -1, 0);
    }

private:
    bool RayTestShape(const Primitive& shape) const
    {
        // Length 0 must go before the division below. The segment is then taken as a sphere around
        // its middle: a ray of length 10 becomes a sphere of radius 5.
        if (m_length == 0 || !shape.IsNear(m_start + m_delta * 0.5f, m_length / 2))
            return false;
        const Vec3 direction = m_delta * (1 / m_length);
        float distance = -1; // stays after a miss
        Vec3 normal = {};
        if (shape.m_shape == PRIM_SPHERE)
            Intersect::RaySphere(m_start, direction, shape.GetCentre(), shape.GetRadius(), &distance,
                                 &normal);
        else if (shape.m_shape == PRIM_BOX)
            Intersect::RayOBB(m_start, direction, shape.GetBox(), &distance, &normal);
        else if (shape.m_shape == PRIM_CYLINDER)
            Intersect::RayCylinder(m_start, direction, shape.GetCylinder(), &distance, &normal);
        // The tests know no end of the ray, so the range is checked here: distance 4 on a ray of
        // length 10 becomes fraction 0.4. A start inside a sphere or cylinder gives a negative
        // distance and counts as a miss, while a start inside a box counts as a hit at almost 0.
        return distance >= 0 && distance <= m_length && TakeIfNearer(distance / m_length, normal);
    }

    bool TakeIfNearer(float fraction, const Vec3& normal) const
    {
        // At equal fractions the earlier hit stays, so an object met again in a second cell
        // changes nothing.
        if (fraction >= m_result.m_fraction)
            return false;
        m_result.m_fraction = fraction;
        m_result.m_point = m_start + m_delta * fraction;
        m_result.m_normal = normal;
        return true;
    }

    void SetObject(PhysQueryKind kind, PhysObj& object, std::int32_t material, std::uint32_t flags) const
    {
        m_result.m_kind = kind;
        m_result.m_pObject = &object;
        m_result.m_material = material;
        m_result.m_triangleFlags = flags;
    }

    RayQueryResult& m_result;
    Vec3 m_start;
    Vec3 m_delta;
    float m_length;
    PhysFilter m_filter;
    std::uint32_t m_triangleMask;
};

void CastAtStatics(const RayQuery& query, const Vec3& start, const Vec3& delta)
{
    // Statics are searched without regard to cells: the tree needs only the ray.
    if (g_staticTree.IsBuilt())
        return g_staticTree.CollectRay(start, delta, query);

    // Entities look for the ground, and for their cell, while the location is still being made.
    ForEachObject<StaticObj>(
        [&](StaticObj& object)
        {
            if (object.m_insertAtBuild)
                query(object);
        });
}

// The three volumes: each tells whether it overlaps a mesh, a sphere, a box and a cylinder.

struct AlignedBoxVolume : Box
{
    // Half the diagonal, the radius of the sphere around the box: halves of 1, 2 and 2 give 3. The
    // rough test before the exact ones relies on it not being smaller.
    float GetReach() const { return m_half.Length(); }
    bool Meets(const PolySoup& mesh) const { return mesh.OverlapsAABB(*this); }
    bool Meets(const Vec3& centre, float radius) const
    {
        return Intersect::SphereAABB(centre, radius, *this);
    }
    bool Meets(const OrientedBox& box) const { return Intersect::OBBAABB(box, *this); }
    bool Meets(const Cylinder& cylinder) const { return Intersect::CylinderAABB(cylinder, *this); }
};

struct BoxVolume : OrientedBox
{
    // Only the test against a mesh uses the mask; the primitive shapes have no triangles to leave
    // out.
    std::uint32_t m_triangleMask;

    float GetReach() const { return m_half.Length(); }
    bool Meets(const PolySoup& mesh) const { return mesh.OverlapsOBB(*this, m_triangleMask); }
    bool Meets(const Vec3& centre, float radius) const { return Intersect::SphereOBB(centre, radius, *this); }
    bool Meets(const OrientedBox& box) const { return Intersect::OBBOverlap(box, *this); }
    bool Meets(const Cylinder& cylinder) const { return Intersect::CylinderOBB(cylinder, *this); }
};

struct SphereVolume
{
    // The name matters: VolumeQuery reads m_centre from its volume, and the two box volumes
    // inherit theirs.
    Vec3 m_centre;
    float m_radius;

    float GetReach() const { return m_radius; }
    bool Meets(const PolySoup& mesh) const { return mesh.OverlapsSphere(m_centre, m_radius); }
    bool Meets(const Vec3& centre, float radius) const
    {
        return SpheresMeet(centre, radius, m_centre, m_radius);
    }
    bool Meets(const OrientedBox& box) const { return Intersect::SphereOBB(m_centre, m_radius, box); }
    bool Meets(const Cylinder& cylinder) const
    {
        return Intersect::SphereCylinder(m_centre, m_radius, cylinder);
    }
};

template<class Volume>
struct VolumeQuery
{
    // The callers fill these members in order by braces, so a new member belongs behind those they
    // set.
    VolumeQueryResult& m_result;
    Volume m_volume;
    std::uint32_t m_kinds;
    PhysFilter m_filter;
    bool m_simulatedOnly = false;
    bool m_found = false;

    // Takes over the cell list and frees it, so the caller must not use it again. An object linked
    // into two of the cells is tested in both and can take up two hits.
    bool InCells(CellQueryList* cells)
    {
        for (const int cell : cells->GetCells())
            ForEachKind([&]<class Object>(PhysQueryKind kind)
                        { ForEachInCell<Object>(cell, [&](Object& object) { Test(kind, object); }); });
        SpPortalMgr::FreeCellList(cells);
        return m_found;
    }

    // Walks all objects of the wanted kinds, whatever their cell, so its cost grows with the
    // number of objects and not with the size of the volume.
    bool Everywhere()
    {
        ForEachKind([&]<class Object>(PhysQueryKind kind)
                    { ForEachObject<Object>([&](Object& object) { Test(kind, object); }); });
        return m_found;
    }

private:
    // The object type cannot be deduced from the argument, so it is handed to the visitor
    // explicitly. The bits in m_kinds decide which types are walked at all.
    template<class Visit>
    void ForEachKind(Visit visit) const
    {
        if (m_kinds & PHYS_STATIC)
            visit.template operator()<StaticObj>(PHYS_STATIC);
        if (m_kinds & PHYS_DYNAMIC)
            visit.template operator()<PhysObjDyn>(PHYS_DYNAMIC);
        if (m_kinds & PHYS_BVH)
            visit.template operator()<BVHObj>(PHYS_BVH);
    }

    template<class Object>
    void Test(PhysQueryKind kind, Object& object)
    {
        // The cheap checks on filter and flag stand before the geometry, which may have to go
        // through a mesh.
        if (!Passes(object, m_filter) || (m_simulatedOnly && !object.m_simulationEnabled) || !Meets(object))
            return;
        // Set even when the record is full: hits beyond MaxHits are dropped, but the query still
        // reports true.
        m_found = true;
        // Hits are appended after those already there. The count is reset when the record is
        // allocated, not by a query, so a record used twice gathers the hits of both.
        if (m_result.m_hitCount < VolumeQueryResult::MaxHits)
            m_result.m_hits[m_result.m_hitCount++] = { kind,
                                                       &object,
                                                       object.m_handle.m_id,
                                                       object.m_handle.m_pEntry,
                                                       object.m_collisionGroup,
                                                       object.m_collisionMask };
    }

    bool Meets(const StaticObj& object) const
    {
        object.RefreshMeshTransform();
        return object.m_pMesh && m_volume.Meets(*object.m_pMesh);
    }
    bool Meets(const PhysObjDyn& object) const
    {
        // Stops at the first body that meets the volume, so an object with several bodies is
        // recorded once per test.
        return std::ranges::any_of(ShapedBodies(*object.m_pBody, ShapedBodies::MaxForQueries),
                                   [&](const RigidBody* body)
                                   { return Meets(Primitive::Of(*body, body->m_dimensions)); });
    }
    bool Meets(const BVHObj& object) const { return Meets(Primitive::Of(object, object.m_pDimensions)); }
    bool Meets(const Primitive& shape) const
    {
        if (!shape.IsNear(m_volume.m_centre, m_volume.GetReach()))
            return false;
        if (shape.m_shape == PRIM_SPHERE)
            return m_volume.Meets(shape.GetCentre(), shape.GetRadius());
        if (shape.m_shape == PRIM_BOX)
            return m_volume.Meets(shape.GetBox());
        // Any other shape counts as not met.
        return shape.m_shape == PRIM_CYLINDER && m_volume.Meets(shape.GetCylinder());
    }
};

constexpr PhysFilter Obstacles = PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE);
}

void PhysIntersect::Init()
{
    s_rayResults.Init("PhysIntersect:rayQueryResultsPool_LST");
    s_volumeResults.Init("PhysIntersect:VolumeQueryResultPool_LST");
}

void PhysIntersect::Shutdown()
{
    s_rayResults.Term();
    s_volumeResults.Term();
}

RayQueryResult* PhysIntersect::AllocRayResult()
{
    // The reset clears what the previous user of the record left in it; null means that all
    // records are in use.
    RayQueryResult* const result = s_rayResults.Take();
    if (result)
        *result = {};
    return result;
}

void PhysIntersect::FreeRayResult(RayQueryResult* result)
{
    s_rayResults.Give(result);
}

VolumeQueryResult* PhysIntersect::AllocVolumeResult()
{
    VolumeQueryResult* const result = s_volumeResults.Take();
    // Resetting the count is enough, since entries at or beyond it are not valid.
    if (result)
        result->m_hitCount = 0;
    return result;
}

void PhysIntersect::FreeVolumeResult(VolumeQueryResult* result)
{
    s_volumeResults.Give(result);
}

bool PhysIntersect::RayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                            std::uint32_t kinds, const PhysFilter& filter, std::uint32_t triangleMask)
{
    // Leaves before the record is touched, so after a bad cell or a NaN or infinite input it still
    // holds its old contents.
    if (!IsSearchable(cell) || !IsFinite(start) || !IsFinite(delta))
        return false;
    // This value stands for no hit yet: any real fraction is smaller, and the return value below
    // is read from it.
    result->m_fraction = FLT_MAX;
    const RayQuery query(*result, start, delta, filter, triangleMask);
    if (kinds & PHYS_STATIC)
        CastAtStatics(query, start, delta);
    if (kinds & (PHYS_DYNAMIC | PHYS_BVH))
    {
        // Only the moving kinds need the cells along the segment, so a ray at statics alone never
        // asks for the list.
        CellQueryList* const cells = SpPortalMgr::GetCellsOnSegment(start, cell, start + delta);
        for (const int crossed : cells->GetCells())
        {
            if (kinds & PHYS_DYNAMIC)
                ForEachInCell<PhysObjDyn>(crossed, query);
            if (kinds & PHYS_BVH)
                ForEachInCell<BVHObj>(crossed, query);
        }
        SpPortalMgr::FreeCellList(cells);
    }
    return result->m_fraction != FLT_MAX;
}

// Approximates a thick ray by three thin ones around it. The middle itself is not cast, so
// something thinner than the gaps can pass between them, and the point reported lies on one of the
// outer rays.
bool PhysIntersect::ThickRayTest(RayQueryResult* result, const Vec3& start, const Vec3& delta, int cell,
                                 std::uint32_t kinds, const PhysFilter& filter, std::uint32_t triangleMask,
                                 float radius)
{
    // The offsets are about one unit long and are scaled by the radius: with radius 2 the second
    // lies at 1.414 and -1.414.
    constexpr Vec3 Around[] = { { 0, 1, 0 }, { 0.707f, -0.707f, 0 }, { -0.707f, -0.707f, 0 } };
    const Matrix44 frame = MakeFrame(delta.Normalized());

    RayQueryResult nearest = { .m_fraction = FLT_MAX };
    for (const Vec3& side : Around)
    {
        RayQueryResult hit;
        // All three rays share the same delta, so their fractions can be compared directly.
        if (RayTest(&hit, start + frame.TransformDirection(side * radius), delta, cell, kinds, filter,
                    triangleMask) &&
            hit.m_fraction < nearest.m_fraction)
            nearest = hit;
    }
    // The caller's record is written only after a hit; a miss on all three rays leaves it as it
    // was.
    if (nearest.m_pObject)
        *result = nearest;
    return nearest.m_pObject != nullptr;
}

bool PhysIntersect::AABBQuery(VolumeQueryResult* result, int cell, const Box& box)
{
    VolumeQuery<AlignedBoxVolume> query = { *result, { box }, PHYS_ANY, Obstacles };
    query.m_simulatedOnly = true;
    // The cell is checked first, so no cell list is taken that nobody would free.
    return IsSearchable(cell) && query.InCells(SpPortalMgr::GetCellsInBox(cell, box));
}

bool PhysIntersect::BoxQuery(VolumeQueryResult* result, int cell, const OrientedBox& box)
{
    // BVH objects are left out here, and the triangle mask narrows what counts in a static mesh.
    VolumeQuery<BoxVolume> query = {
        *result, { box, TRIANGLE_NO_BODIES }, PHYS_STATIC | PHYS_DYNAMIC, Obstacles
    };
    return IsSearchable(cell) && query.InCells(SpPortalMgr::GetCellsInBox(cell, box));
}

bool PhysIntersect::SphereQuery(VolumeQueryResult* result, int cell, const Vec3& centre, float radius)
{
    // The filter lets through the head and limb groups alone, so this finds parts of characters
    // and not obstacles.
    VolumeQuery<SphereVolume> query = { *result,
                                        { centre, radius },
                                        PHYS_ANY,
                                        PhysFilter::OnlyGroups(COLLISION_GROUP_HEAD, COLLISION_GROUP_LIMB) };
    return IsSearchable(cell) && query.InCells(SpPortalMgr::GetCellsInSphere(cell, centre, radius));
}

bool PhysIntersect::BoxQueryType(VolumeQueryResult* result, std::uint32_t kinds, const OrientedBox& box,
                                 std::uint32_t mask)
{
    // Needs no cell, as it searches everywhere; the mask alone decides which objects count, and no
    // triangles are skipped.
    return VolumeQuery<BoxVolume>{ *result, { box, TRIANGLE_SKIP_NONE }, kinds, PhysFilter::Only(mask) }
        .Everywhere();
}

bool PhysIntersect::SphereQueryType(VolumeQueryResult* result, std::uint32_t kinds, const Vec3& centre,
                                    float radius, const PhysFilter& filter)
{
    return VolumeQuery<SphereVolume>{ *result, { centre, radius }, kinds, filter }.Everywhere();
}
