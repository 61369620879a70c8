/*
 * Runs the simulation step over the registered physics objects and owns the pools that dynamic
 * objects, compounds and single bodies live in. A step sorts the objects into four fixed lists,
 * moves the bodies, resolves the contacts of the rigid ones, then lets the kinematic BVH objects
 * give way, and last brings cell links and re-enable timers up to date. The lists are static
 * storage, so the spans in StepObjects hold only until the next gathering. Fractures come back
 * through OnCompoundFracture, which makes objects for the pieces and tells the owner by callback.
 */
#include "Physics/PhysicsMgr.h"

#include "Physics/CompdObj.h"
#include "Physics/SpPortalMgr.h"
#include "Physics/src/Contacts/ContactList.h"
#include "Physics/src/Contacts/ContactListBVHs.h"
#include "Physics/src/Geometry/Convex.h"
#include "Physics/src/World/PhysObjects.h"
#include "Physics/src/World/StepObjects.h"

#include <algorithm>
#include <new>

namespace
{
// Objects beyond its capacity are left out of the step.
template<class T, std::size_t Capacity>
struct StepList
{
    T m_items[Capacity];
    std::size_t m_count;

    // False when the list is full; the item is then dropped and the list stays as it was.
    bool Add(const T& item)
    {
        if (m_count == Capacity)
            return false;
        m_items[m_count++] = item;
        return true;
    }
    std::span<T> GetItems() { return { m_items, m_count }; }
};

PooledList<PhysObjDyn> s_lstDynamicObjs;
PooledList<CompdObj> s_lstCompounds;
PooledList<RigidBody> s_lstRigidBodies;
// May be null: TellOwner then tells nobody.
CompoundCallback s_pfnCompoundCallback;

StepList<DynamicEntry, 1024> s_dynamic;
StepList<StaticObj*, 1024> s_static;
StepList<BVHObj*, 1024> s_kinematic;
StepList<BVHObj*, 256> s_immovable;

// What lay on an obstacle that is none any more must fall.
void SetObstacle(StaticObj& object, bool isObstacle)
{
    // The exchange stores the new state and yields the old one, so contacts are removed only in
    // the step where the object stops being an obstacle, not in each step after it.
    if (std::exchange(object.m_wasObstacle, isObstacle) && !isObstacle)
        ContactList::RemoveWorldContacts(object.GetWorldBox());
}

// Its owner may have moved or shrunk it since the last step.
void SetObstacle(BVHObj& object, bool isObstacle)
{
    // This must come before the box is renewed: the contacts lie where the object was when it last
    // counted as an obstacle.
    if (std::exchange(object.m_wasObstacle, isObstacle) && !isObstacle)
        ContactList::RemoveWorldContacts(object.m_obstacleBox);
    // A cube around the bounding sphere, so it holds however the object is turned.
    if (const float radius = object.m_boundingRadius; isObstacle)
        object.m_obstacleBox = { object.m_worldMatrix.GetTranslation(), { radius, radius, radius } };
}

// Enters a body with the range of distances from the world origin that its bounding sphere spans.
// Spheres that touch have overlapping ranges, so the sorted list can rule out pairs by range
// alone. A centre at (3, 4, 0) with radius 2 gives 3 to 7; with radius 6 it gives 0 to 11, as a
// distance can't be negative.
void GatherDynamic(PhysObjDyn& object)
{
    if (!object.m_simulationEnabled)
        return;
    RigidBody& body = *object.m_pBody;
    // A compound's bounding centre is kept in its own frame and need not be its position.
    const Vec3 centre = object.m_pCompound
                            ? body.m_worldMatrix.TransformPoint(object.m_pCompound->m_boundingCentre)
                            : body.m_position;
    const float distance = centre.Length();
    const bool isProjectile =
        PhysFilter::OnlyGroups(COLLISION_GROUP_PROJECTILE, COLLISION_GROUP_LAST_PROJECTILE)
            .Accepts(object.m_collisionGroup, 0);
    s_dynamic.Add({ &body, std::max(0.0f, distance - body.m_boundingRadius), distance + body.m_boundingRadius,
                    TRIANGLE_NO_BODIES | (isProjectile ? TRIANGLE_NO_SHOTS : TRIANGLE_SKIP_NONE) });
}

void GatherStatic(StaticObj& object)
{
    // SetObstacle is called for a disabled object too, or its old contacts would stay.
    const bool isObstacle = object.m_simulationEnabled && object.m_pMesh;
    SetObstacle(object, isObstacle);
    if (isObstacle)
        s_static.Add(&object);
}

void GatherBVHs()
{
    bool isFull = false; // one list that overflows ends both
    ForEachObject<BVHObj>(
        [&](BVHObj& object)
        {
            // Cleared even for objects that take no part, so no mark is left from an earlier step.
            object.m_squeezed = false;
            const bool takesPart = object.m_simulationEnabled && !object.m_teleport && object.m_pDimensions;
            // Only infinite mass makes an obstacle; kinematic objects that move pass false here.
            SetObstacle(object, takesPart && object.m_infiniteMass);
            if (takesPart && !isFull)
                isFull = !(object.m_infiniteMass ? s_immovable.Add(&object) : s_kinematic.Add(&object));
        });
}

StepObjects GatherObjects()
{
    // The lists outlive the step, so they are emptied before the visitors add to them.
    s_dynamic.m_count = s_static.m_count = s_kinematic.m_count = s_immovable.m_count = 0;
    ForEachObject<PhysObjDyn>(GatherDynamic);
    std::ranges::sort(s_dynamic.GetItems(), {}, &DynamicEntry::m_nearest);
    ForEachObject<StaticObj>(GatherStatic);
    GatherBVHs();
    return { s_dynamic.GetItems(), s_static.GetItems(), s_kinematic.GetItems(), s_immovable.GetItems() };
}

// Goes through the pool and not the gathered list, so a body that found no place in the list is
// still integrated.
void IntegrateBodies(float seconds)
{
    for (PhysObjDyn& object : s_lstDynamicObjs)
    {
        RigidBody& body = *object.m_pBody;
        if (object.m_pCompound && body.m_immovable)
        {
            // Cleared in each step, so speed given to a fixed compound can't build up and be let
            // loose later.
            body.m_velocity = body.m_angularVelocity = {};
            continue;
        }
        body.Integrate(seconds);
        if (object.m_pCompound)
            object.m_pCompound->PlaceParts();
    }
}

void UpdateSleeping()
{
    for (PhysObjDyn& object : s_lstDynamicObjs)
    {
        object.m_pBody->UpdateSleepState();
        if (object.m_pCompound)
            object.m_pCompound->SyncPartsAwake();
    }
}

// Zero or less means that no timer runs. With 0.05 left and steps of 0.03, the first call leaves
// 0.02 and the second goes below zero, switches both flags on and sets -1.
void CountDownReenable(PhysObjDyn& object, float seconds)
{
    if (object.m_reenableSeconds <= 0)
        return;
    object.m_reenableSeconds -= seconds;
    if (object.m_reenableSeconds > 0)
        return;
    object.m_simulationEnabled = object.m_queryEnabled = true;
    object.m_reenableSeconds = -1;
}

// Finds the object that wraps the compound by a search through the pool; without one, or without a
// callback, nothing is told.
void TellOwner(FractureEvent event, const CompdObj* compound, PhysObjDyn* piece, const Vec3* point)
{
    for (PhysObjDyn& object : s_lstDynamicObjs)
        if (object.m_pCompound == compound && s_pfnCompoundCallback)
        {
            // The callback gets a copy of the handle, and the loop ends right after the call, so
            // it doesn't go on through a list that the callback may have changed.
            const GDBHandle owner = object.m_owner;
            s_pfnCompoundCallback(event, &owner, piece ? &object : nullptr, piece, point);
            return;
        }
}
}

void PhysicsMgr::Init()
{
    constexpr int FirstChunk = 64;
    constexpr int LaterChunks = 16;
    InitConvexDirections();
    ContactListBVHs::Init();
    ContactList::Init();
    s_lstDynamicObjs.Init("PhysicsMgr:PhysObjDyn Pool", HEAP_LOCATION, FirstChunk, LaterChunks);
    s_lstCompounds.Init("PhysicsMgr:CompdObj Pool", HEAP_LOCATION, FirstChunk, LaterChunks);
    s_lstRigidBodies.Init("PhysicsMgr:RigidBody Pool", HEAP_LOCATION, FirstChunk, LaterChunks);
    s_pfnCompoundCallback = nullptr;
}

void PhysicsMgr::Shutdown()
{
    DiscardQuadTree();
    // Pieces that broke off while nobody listened have no owner to destroy them.
    for (PhysObjDyn& object : s_lstDynamicObjs)
        DestroyDynamicObj(&object);
    // The pools go only now, because destroying an object hands its body back to them.
    s_lstDynamicObjs.Reset();
    s_lstCompounds.Reset();
    s_lstRigidBodies.Reset();
    ContactList::Term();
    ContactListBVHs::Term();
}

void PhysicsMgr::Step(float frameSeconds)
{
    // A long frame is cut short, and so slows the simulation. Written this way round, a NaN also
    // becomes MaxStepSeconds.
    const float seconds = frameSeconds < MaxStepSeconds ? frameSeconds : MaxStepSeconds;
    // Gathered in a pause too, so an obstacle that is switched off then still loses its contacts.
    const StepObjects objects = GatherObjects();
    if (seconds > 0)
    {
        IntegrateBodies(seconds);
        // Contacts are found at the new positions, and the groups built from them must last until
        // Resolve is done.
        ContactList::GenerateContacts(objects, seconds);
        ContactList::BuildGroups(objects.m_dynamic);
        ContactList::Resolve(seconds);
        ContactList::ReleaseGroups();

        // Kinematic bodies give way to where the rigid ones have come to lie.
        ContactListBVHs::Generate(objects);
        ContactListBVHs::Prune(objects.m_kinematic);
        ContactListBVHs::Resolve();
        UpdateSleeping(); // in a pause all that turns back at that moment would stay where it is
    }
    for (PhysObjDyn& object : s_lstDynamicObjs)
    {
        // Done in a pause as well, since an object may have been placed elsewhere by hand.
        SpPortalMgr::UpdateObject(&object.m_handle, object.m_pBody->m_worldMatrix);
        CountDownReenable(object, seconds);
    }
}

// `data` and `scale` count only for a compound; a single body just has its simulation set up.
PhysObjDyn* PhysicsMgr::CreateDynamicObj(const char* name, bool compound, const CompdObjCreationData* data,
                                         const Vec3* scale)
{
    PhysObjDyn* const object = s_lstDynamicObjs.PushBack({});
    if (compound)
    {
        CompdObj* const body = new (s_lstCompounds.AddBack()) CompdObj();
        body->Init(data, scale);
        // The compound is passed both as body and as compound. The second pointer later decides
        // which pool the body goes back to.
        object->Init(name, body, body);
    }
    else
    {
        RigidBody* const body = s_lstRigidBodies.AddBack();
        body->InitSimulation();
        object->Init(name, body, nullptr);
    }
    return object;
}

void PhysicsMgr::DestroyDynamicObj(PhysObjDyn* object)
{
    if (CompdObj* const compound = object->m_pCompound)
    {
        compound->Term();
        s_lstCompounds.Remove(compound);
    }
    else
    {
        object->m_pBody->TermSimulation();
        s_lstRigidBodies.Remove(object->m_pBody);
    }
    // The database entry points at the object, so it goes before the object's memory returns to
    // the pool.
    GameDB::Remove(&object->m_handle);
    s_lstDynamicObjs.Remove(object);
}

const CompdObjCreationData* PhysicsMgr::FindCompoundData(const char* name)
{
    return GameDB::FindData<CompdObjCreationData>(RESTYPE_COMPOUNDOBJECTCD, name);
}

BVHObj* PhysicsMgr::CreateBVHObj(const char* name, bool collidesWithStatics)
{
    BVHObj* const object =
        new (MemMgr::AllocChecked(sizeof(BVHObj), "PhysicsMgr:BVHObj", HEAP_LOCATION)) BVHObj;
    object->m_collidesWithStatics = collidesWithStatics;
    // From here on ForEachObject finds the object, so its fields are set first.
    RegisterObject(object, name);
    return object;
}

void PhysicsMgr::DestroyBVHObj(BVHObj* object)
{
    // Drops the contacts of an obstacle while its last box can still be read.
    SetObstacle(*object, false);
    GameDB::Remove(&object->m_handle);
    MemMgr::Free(object, HEAP_LOCATION);
}

void PhysicsMgr::SetCompoundCallback(CompoundCallback callback)
{
    s_pfnCompoundCallback = callback;
}

// For a split it makes a compound without creation data, tells the owner about it and returns it
// to the caller. For other events it returns null and tells the owner of the compound, then that
// of the piece, if there is one, with the point.
CompdObj* PhysicsMgr::OnCompoundFracture(FractureEvent event, CompdObj* compound, CompdObj* piece,
                                         const Vec3* point)
{
    if (event == FRACTURE_SPLIT)
    {
        PhysObjDyn* const created = CreateDynamicObj("PhysMgr:NewCompdObj", true);
        TellOwner(event, compound, created, nullptr);
        return created->m_pCompound;
    }
    TellOwner(event, compound, nullptr, nullptr);
    if (piece)
        TellOwner(event, piece, nullptr, point);
    return nullptr;
}

void PhysicsMgr::OnCompoundDataLoad(GDBResType type, const char* name, void* data, int)
{
    GameDB::Add(&static_cast<CompdObjCreationData*>(data)->m_handle, type, name, data);
}

void PhysicsMgr::OnCompoundDataUnload(GDBResType, const char*, void* data, int)
{
    GameDB::Remove(&static_cast<CompdObjCreationData*>(data)->m_handle);
}
