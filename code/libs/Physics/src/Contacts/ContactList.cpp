/*
 * Keeps the contacts of rigid bodies from step to step, adds those that each step finds, and hands
 * them to the solver in groups of bodies that touch. A contact lives in one list and is also
 * pointed to from the pair lists of its bodies, so adding and removing have to change both. Side A
 * has a body; a side B without one stands for whatever does not give way, meshes and immovable
 * obstacles alike. Generating comes first, then grouping, resolving and releasing, since grouping
 * leaves marks on contacts and bodies that must be gone before the next grouping.
 */
#include "Physics/src/Contacts/ContactList.h"

#include "Physics/CompdObj.h"
#include "Physics/src/Contacts/ContactSolver.h"
#include "Physics/src/Contacts/MeshContacts.h"
#include "Physics/src/World/PhysObjects.h"

#include <algorithm>
#include <new>

namespace
{
constexpr MemHeapId Heap = HEAP_LOCATION;
constexpr float MaxDrift = 0.1f; // between the two points of a contact

PooledList<Contact> s_lstContacts;
PooledList<RigidBodyContactEntry> s_lstBodies;
PooledList<ContactGroup> s_lstGroups;
// Goes up once in each GenerateContacts, so that a body can tell whether it was also tested in the
// step just before.
std::uint32_t s_step;

// A null `other` is a key like any other: what a body has against meshes and immovable obstacles
// shares a single pair.
RBResolveData* FindPair(const RigidBody& body, const RigidBody* other)
{
    for (RBResolveData& pair : body.m_pContacts->m_lstPairs)
        if (pair.m_pOther == other)
            return &pair;
    return nullptr;
}

// Does not check for room. The caller must know that the pair is not full, as AddContact does
// before it links.
void Link(Contact& contact, const RigidBody& body, RigidBody* other)
{
    RBResolveData* pair = FindPair(body, other);
    if (!pair)
        pair = body.m_pContacts->m_lstPairs.PushBack({ other });
    pair->m_contacts[pair->m_count++] = &contact;
}

void Unlink(Contact& contact, const RigidBody& body, const RigidBody* other)
{
    RBResolveData* const pair = FindPair(body, other);
    // std::remove closes the gap and keeps the order; the distance from the start to its result is
    // the new count.
    pair->m_count =
        std::remove(pair->m_contacts, pair->m_contacts + pair->m_count, &contact) - pair->m_contacts;
    // A pair in the list thus has at least one contact. RemoveBodyContacts reads the first without
    // asking, and BuildGroups takes an empty list to mean that nothing is touched.
    if (pair->m_count == 0)
        body.m_pContacts->m_lstPairs.Remove(pair);
}

void RemoveAndWake(Contact& contact)
{
    // Waking comes first, because the sides can no longer be read once the contact is removed. A
    // sleeper that rested on it has to notice that its support is gone.
    for (const ContactSide& side : contact.m_sides)
        if (side.m_pBody)
            side.m_pBody->Wake();
    ContactList::RemoveContact(&contact);
}

ContactSide MakeSide(RigidBody* body, const Vec3& point, std::int32_t material)
{
    if (!body)
        return { nullptr, nullptr, material, point, point };
    // A part of a compound never takes a push itself. The side names the compound's main body,
    // with the local point in that body's frame, because Contact::Update carries it along with
    // that body's matrix; the part is only remembered beside it.
    RigidBody* const main = body->m_pCompound ? body->m_pCompound : body;
    return { main, body->m_pCompound ? body : nullptr, material, point,
             main->m_inverseWorldMatrix.TransformPoint(point) };
}

// Of a full pair, the one that gives way to a deeper contact.
Contact* FindShallowest(const RBResolveData& pair)
{
    // Of equally shallow ones the last is taken, as the comparison lets equals through.
    Contact* shallowest = pair.m_contacts[0];
    for (Contact* const contact : pair.GetContacts())
        if (contact->m_resolve.m_penetration <= shallowest->m_resolve.m_penetration)
            shallowest = contact;
    return shallowest;
}

void RefreshKeptContacts(float seconds)
{
    for (Contact& contact : s_lstContacts)
    {
        contact.Update(seconds);
        const Vec3 drift = contact.m_sides[Contact::A].m_point - contact.m_sides[Contact::B].m_point;
        // Overlap and sideways slip count together: 0.06 along the normal and 0.09 across it give
        // 0.0036 + 0.0081 = 0.0117, above the limit of 0.01, and the contact goes. Written as a
        // negation, the test also drops a contact whose points are NaN.
        if (!(drift.LengthSquared() <= MaxDrift * MaxDrift))
        {
            RemoveAndWake(contact);
            continue;
        }
        for (const ContactSide& side : contact.m_sides)
            if (side.m_pBody)
                side.m_pBody->m_hasContact = true;
    }
}

// Two sleepers that lie as they did when they were last tested would only find the contact that they have.
void NoteWhetherSettled(const RigidBody& body)
{
    constexpr float Unmoved = 0.0005f;
    RigidBodyContactEntry& entry = *body.m_pContacts;
    float change = 0;
    // Sums the squared changes of the three axes and of the position, so turning counts as well as
    // moving.
    for (int row = 0; row < 4; ++row)
        change += (body.m_worldMatrix.GetRow(row) - entry.m_testedMatrix.GetRow(row)).LengthSquared();
    const bool movesItsParts = body.m_pCompound && body.m_pCompound->m_anchored;
    // A body that was left out of the previous step is tested afresh, even if it has not moved
    // since.
    entry.m_settled =
        !body.m_awake && !movesItsParts && entry.m_lastStep + 1 == s_step && change < Unmoved * Unmoved;
    entry.m_lastStep = s_step;
    // The matrix stays as it was while the body is settled, so slow creeping adds up. At 0.0002 a
    // step, the third step finds 0.0006, more than the 0.0005 allowed, and the body is tested
    // again.
    if (!entry.m_settled)
        entry.m_testedMatrix = body.m_worldMatrix;
}

ConvexShape GetShape(const RigidBody& body)
{
    return ConvexShape::Make(body.m_shape, body.m_dimensions, body.m_worldMatrix);
}

bool IsActive(const RigidBody& body)
{
    // A compound that is held in place counts as inactive even while awake.
    return body.m_awake && !(body.m_pCompound && (body.m_immovable || body.m_pCompound->m_anchored));
}

void TestBodies(RigidBody& a, RigidBody& b, float seconds)
{
    if (!SpheresMeet(a.m_position, a.m_boundingRadius, b.m_position, b.m_boundingRadius))
        return;
    // Set as soon as the bounding spheres meet, whether or not the shapes do.
    a.m_touched = b.m_touched = true;
    ConvexContact found;
    if (ConvexContactTest(GetShape(a), GetShape(b), {}, &found) &&
        ContactList::AddContact(found, &a, &b, b.m_material, seconds))
        a.m_hasContact = b.m_hasContact = true;
}

void TestDynamicPair(RigidBody& first, RigidBody& second, float seconds)
{
    if (!first.m_pCompound && !second.m_pCompound)
        return TestBodies(first, second, seconds);
    // Swaps the two so that the compound comes first. This happens once at most, as the swapped
    // call has a compound in front.
    if (!first.m_pCompound)
        return TestDynamicPair(second, first, seconds);
    if (second.m_pCompound && !IsActive(first) && !IsActive(second))
        return;
    const ShapedBodies others(second);
    // Each part meets each part: compounds of three and four make twelve tests, most of which
    // should end at the bounding spheres.
    for (RigidBody* const part : ShapedBodies(first))
        for (RigidBody* const other : others)
            TestBodies(*part, *other, seconds);
}

void TestDynamicPairs(std::span<const DynamicEntry> sorted, float seconds)
{
    // All bodies are noted before any pair is tested, because the loop below also reads the mark
    // of the later body.
    for (const DynamicEntry& entry : sorted)
        NoteWhetherSettled(*entry.m_pBody);
    for (auto entry = sorted.begin(); entry != sorted.end(); ++entry)
    {
        const bool settled = entry->m_pBody->m_pContacts->m_settled;
        // Relies on the entries being sorted by m_nearest. For a body that reaches from 2 to 5,
        // later ones that begin at 3 and 5 are tested, and the one at 6 ends the search, since
        // none behind it can begin sooner.
        for (auto later = entry + 1; later != sorted.end() && later->m_nearest <= entry->m_farthest; ++later)
            if (!settled || !later->m_pBody->m_pContacts->m_settled)
                TestDynamicPair(*entry->m_pBody, *later->m_pBody, seconds);
    }
}

void TestImmovable(RigidBody& body, BVHObj& obstacle, float seconds)
{
    if (!SpheresMeet(body.m_position, body.m_boundingRadius, obstacle.m_worldMatrix.GetTranslation(),
                     obstacle.m_boundingRadius))
        return;
    body.m_touched = obstacle.m_touched = true;
    const ConvexShape shape =
        ConvexShape::Make(obstacle.m_shape, obstacle.m_pDimensions, obstacle.m_worldMatrix);
    // The obstacle is not passed on as body B, so no push ever reaches it.
    if (ConvexContact found; ConvexContactTest(GetShape(body), shape, {}, &found))
        ContactList::AddContact(found, &body, nullptr, body.m_material, seconds);
}

void TestMeshes(RigidBody& body, std::span<StaticObj* const> objects, std::uint32_t skipMask, float seconds)
{
    constexpr float SmallestMotionSquared = 0.0001f;
    MeshContactQuery query = { GetShape(body), body.m_boundingRadius, {}, skipMask };
    // The limit is a length of 0.01 in one step. With steps of 1/60 second, a body slower than 0.6
    // per second is tested as if it stood still.
    if (const Vec3 motion = body.m_velocity * seconds; motion.LengthSquared() > SmallestMotionSquared)
        query.m_shape.m_motion = query.m_heading = motion;
    for (const StaticObj* const object : objects)
        query.Run(*object,
                  [&](const ConvexContact& found, std::int32_t material)
                  {
                      ContactList::AddContact(found, &body, nullptr, material, seconds);
                      body.m_hasContact = true;
                  });
}

// Shapes are tested only where a step ends. A small, fast body whose centre has gone through a triangle on
// the way is taken back to it, and finds its contact there.
void CatchAtMeshes(const DynamicEntry& entry, std::span<StaticObj* const> objects, float seconds)
{
    RigidBody& main = *entry.m_pBody;
    // Taken as the way the body has come in the last step: the rays below run from where each
    // shape was to where it is now.
    const Vec3 motion = main.m_velocity * seconds;
    float fraction = 1;
    for (const RigidBody* const body : ShapedBodies(main))
    {
        const Vec3 half = GetHalfExtents(body->m_shape, body->m_dimensions);
        // A shape that moves no farther than its thinnest half is left to the ordinary test. With
        // half extents of 0.5, 0.1 and 0.5, a motion of 0.08 is passed over and one of 0.3 casts a
        // ray.
        if (!(motion.Length() > std::min({ half.x, half.y, half.z })))
            continue;
        for (const StaticObj* const object : objects)
        {
            object->RefreshMeshTransform();
            if (PolySoupHit hit;
                object->m_pMesh->RayCast(body->m_position - motion, motion, entry.m_triangleSkipMask, &hit))
                fraction = std::min(fraction, hit.m_fraction);
        }
    }
    if (fraction == 1)
        return;
    // The earliest hit of any part takes the whole body back. With a motion of 2 and a hit at
    // 0.25, it returns by 1.5. The velocity stays, so the contact found there still has something
    // to stop.
    main.m_position -= motion * (1 - fraction);
    main.UpdateDerived();
    if (main.m_pCompound)
        main.m_pCompound->PlaceParts();
}

// Adds the contacts of the body, and of all that it touches through others.
void LabelGroup(RigidBodyContactEntry& first, ContactGroup& group)
{
    first.m_grouped = true;
    first.m_pNextToGroup = nullptr;
    // The waiting bodies form a stack threaded through their own entries, so nothing is allocated.
    // A body is marked before it is pushed, and so enters only once however many neighbours lead
    // to it.
    for (RigidBodyContactEntry* waiting = &first; waiting;)
    {
        RigidBodyContactEntry& entry = *std::exchange(waiting, waiting->m_pNextToGroup);
        group.m_awake |= entry.m_pBody->m_awake;
        for (const RBResolveData& pair : entry.m_lstPairs)
        {
            // A contact between two bodies is met from both of them; the mark lets only the first
            // meeting link it.
            for (Contact* const contact : pair.GetContacts())
                if (!std::exchange(contact->m_resolve.m_grouped, true))
                    contact->m_resolve.m_pNextInGroup = std::exchange(group.m_pFirst, contact);
            // The search does not go on through a null body: two stacks on the same floor stay two
            // groups.
            if (RigidBodyContactEntry* const other = pair.m_pOther ? pair.m_pOther->m_pContacts : nullptr;
                other && !std::exchange(other->m_grouped, true))
                other->m_pNextToGroup = std::exchange(waiting, other);
        }
    }
}
}

void ContactList::Init()
{
    s_lstContacts.Init("Physics:ContactList:Contacts_LST", Heap, 1024);
    s_lstGroups.Init("Physics:ContactList::ContactGroups_LST", Heap, 64);
    s_lstBodies.Init("Physics:ContactList:RigidBodyContacts_LST", Heap, 64);
    InitContactSolver(Heap);
}

void ContactList::Term()
{
    // The pair lists are reset while the entries that hold them still exist.
    for (RigidBodyContactEntry& entry : s_lstBodies)
        entry.m_lstPairs.Reset();
    s_lstContacts.Reset();
    s_lstGroups.Reset();
    s_lstBodies.Reset();
    TermContactSolver();
}

// The caller has to store the entry in the body's m_pContacts, through which everything here
// reaches it.
RigidBodyContactEntry* ContactList::AddBody(RigidBody* body)
{
    constexpr int Neighbours = 16;
    RigidBodyContactEntry* const entry = new (s_lstBodies.AddFront()) RigidBodyContactEntry{ body };
    entry->m_lstPairs.Init("Physics:ContactList:RBResolveData_LST", Heap, Neighbours);
    entry->m_lstPairs.Release(entry->m_lstPairs.AllocNode()); // so that no step has to
    return entry;
}

// Frees the pairs but not the contacts in them. RemoveBodyContacts must have run before, or the
// contacts and the neighbours' pairs would go on pointing to this body.
void ContactList::RemoveBody(RigidBodyContactEntry* entry)
{
    entry->m_lstPairs.Reset();
    s_lstBodies.Remove(entry);
}

Contact* ContactList::AddContact(const ConvexContact& found, RigidBody* a, RigidBody* b,
                                 std::int32_t materialB, float seconds)
{
    const Matrix33 basis = Matrix33::AxesOf(MakeFrame(found.m_normal));
    const Matrix33 columns = basis.Transposed();
    Contact fresh = {
        .m_sides = { MakeSide(a, found.m_pointOnA, a->m_material), MakeSide(b, found.m_pointOnB, materialB) },
        .m_basis = basis,
        .m_basisColumns = { columns.m_x, columns.m_y, columns.m_z },
        .m_restitution = RigidBody::DefaultRestitution,
    };
    for (const ContactSide& side : fresh.m_sides)
        if (side.m_pBody)
            fresh.m_restitution = std::min(fresh.m_restitution, side.m_pBody->m_restitution);
    // Must come before the search, which compares penetrations that are only known after this.
    fresh.Update(seconds);

    RigidBody* const bodyA = fresh.m_sides[Contact::A].m_pBody;
    RigidBody* const bodyB = fresh.m_sides[Contact::B].m_pBody;
    if (const RBResolveData* const pair = FindPair(*bodyA, bodyB))
    {
        // Overwriting in place keeps the links of both bodies valid, but also replaces the
        // contact's place in a group. Contacts may therefore be added only while no groups stand.
        for (Contact* const kept : pair->GetContacts())
            if (kept->IsSame(fresh))
                return &(*kept = fresh);
        if (pair->m_count == RBResolveData::MaxContacts)
        {
            Contact* const shallowest = FindShallowest(*pair);
            // An equally deep newcomer wins, and takes over the slot without any new linking.
            if (fresh.m_resolve.m_penetration < shallowest->m_resolve.m_penetration)
                return nullptr;
            return &(*shallowest = fresh);
        }
    }
    Contact* const contact = s_lstContacts.PushBack(fresh);
    Link(*contact, *bodyA, bodyB);
    if (bodyB)
        Link(*contact, *bodyB, bodyA);
    return contact;
}

void ContactList::RemoveContact(Contact* contact)
{
    const RigidBody* const a = contact->m_sides[Contact::A].m_pBody;
    const RigidBody* const b = contact->m_sides[Contact::B].m_pBody;
    Unlink(*contact, *a, b);
    if (b)
        Unlink(*contact, *b, a);
    s_lstContacts.Remove(contact);
}

void ContactList::RemoveBodyContacts(RigidBody* body)
{
    // The pair is fetched anew each time, as removing its last contact removes the pair as well.
    while (const RBResolveData* const pair = body->m_pContacts->m_lstPairs.GetFirst())
        RemoveAndWake(*pair->m_contacts[0]);
}

void ContactList::RemoveWorldContacts(const Box& box)
{
    for (Contact& contact : s_lstContacts)
        if (const ContactSide& world = contact.m_sides[Contact::B];
            !world.m_pBody && Intersect::SphereAABB(world.m_point, MaxDrift, box))
            RemoveAndWake(contact);
}

void ContactList::GenerateContacts(const StepObjects& objects, float seconds)
{
    // The order matters: bodies are taken back to meshes before kept contacts are moved along with
    // them, and these are up to date before new ones are compared with them.
    ++s_step;
    for (const DynamicEntry& entry : objects.m_dynamic)
        if (IsActive(*entry.m_pBody))
            CatchAtMeshes(entry, objects.m_static, seconds);
    RefreshKeptContacts(seconds);
    TestDynamicPairs(objects.m_dynamic, seconds);
    for (const DynamicEntry& entry : objects.m_dynamic)
    {
        RigidBody& main = *entry.m_pBody;
        if (main.m_pCompound && main.m_immovable)
            continue;
        for (RigidBody* const body : ShapedBodies(main))
        {
            for (BVHObj* const obstacle : objects.m_immovable)
                TestImmovable(*body, *obstacle, seconds);
            // Sleepers are not tested against meshes, but stand on the contacts they have kept.
            if (IsActive(main))
                TestMeshes(*body, objects.m_static, entry.m_triangleSkipMask, seconds);
        }
    }
}

void ContactList::BuildGroups(std::span<const DynamicEntry> bodies)
{
    for (const DynamicEntry& body : bodies)
        if (RigidBodyContactEntry& entry = *body.m_pBody->m_pContacts;
            !entry.m_grouped && !entry.m_lstPairs.IsEmpty())
            LabelGroup(entry, *s_lstGroups.PushBack({}));
}

void ContactList::Resolve(float seconds)
{
    // Each group has turns of its own, or a busy world would leave some bodies to sink through the floor; but
    // the more groups need them, the fewer each gets.
    constexpr int MostTurns = 256;
    constexpr int FewestTurns = 96;
    constexpr int SharedTurns = 8 * MostTurns;
    int busyGroups = 0;
    for (const ContactGroup& group : s_lstGroups)
        busyGroups += group.m_awake;
    // Up to 8 busy groups get the full 256 turns each, 10 get 204, and from 22 on the lower limit
    // of 96 holds. Sleeping groups are resolved too but do not count here, so the divisor could
    // otherwise be zero.
    const int turns = std::clamp(SharedTurns / std::max(busyGroups, 1), FewestTurns, MostTurns);
    for (const ContactGroup& group : s_lstGroups)
    {
        // Penetrations come first, because moving the bodies changes the levers from which the
        // velocities are worked out.
        ResolvePenetrations(group, turns, seconds);
        ResolveVelocities(group, turns);
    }
}

void ContactList::ReleaseGroups()
{
    // The marks are reached through the groups, so they are cleared before the groups go. One left
    // behind would keep its contact out of the next grouping.
    for (const ContactGroup& group : s_lstGroups)
        for (Contact* contact = group.m_pFirst; contact; contact = contact->m_resolve.m_pNextInGroup)
            contact->m_resolve.m_grouped = false;
    for (RigidBodyContactEntry& entry : s_lstBodies)
        entry.m_grouped = false;
    s_lstGroups.RemoveAll();
}
