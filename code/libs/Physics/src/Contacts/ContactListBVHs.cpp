/*
 * Finds where kinematic bodies overlap other things, marks the bodies that are squeezed, and then
 * moves them apart, deepest overlap first. Each contact holds a link for either side, and the
 * links of one body form a chain that starts in the body itself. Generating builds these chains
 * anew, and both later stages walk them, so it has to come first. Rigid bodies take part as
 * obstacles only: their side of a contact has no body to move.
 */
#include "Physics/src/Contacts/ContactListBVHs.h"

#include "Physics/src/Contacts/MeshContacts.h"
#include "Physics/src/World/PhysObjects.h"

#include <cmath>
#include <ranges>

struct BVHContact;

// One body's part in a contact.
struct BVHContactLink
{
    BVHObj* m_pBody; // null for what is not moved
    BVHContact* m_pContact;
    BVHContactLink* m_pNext; // of the same body
    float m_sign;            // it gives way along the normal times this
};

struct BVHContact
{
    // How far the two still overlap. Move keeps it up to date without testing the shapes again.
    float m_depth;
    Vec3 m_normal;
    BVHContactLink m_sides[2];
    bool m_examined;
};

namespace
{
PooledList<BVHContact> s_lstContacts;

void AddContact(const ConvexContact& found, BVHObj* a, BVHObj* b)
{
    BVHContact* const contact = s_lstContacts.AddFront();
    *contact = { found.m_depth, found.m_normal, { { a, contact, nullptr, 1 }, { b, contact, nullptr, -1 } } };
    // The links lie inside the contact, so it must stay where it is while a chain runs through it.
    // Each goes in at the front: a body's chain runs from its newest contact to its oldest.
    for (BVHContactLink& side : contact->m_sides)
        if (side.m_pBody)
            side.m_pNext = std::exchange(side.m_pBody->m_pFirstContact, &side);
}

ConvexShape GetShape(const BVHObj& body)
{
    return ConvexShape::Make(body.m_shape, body.m_pDimensions, body.m_worldMatrix);
}

// Against a rigid or kinematic body; `moved` is that body again if it gives way too.
template<class Other>
void TestPair(BVHObj& body, Other& other, const float* otherDimensions, BVHObj* moved)
{
    if (!SpheresMeet(body.m_worldMatrix.GetTranslation(), body.m_boundingRadius,
                     other.m_worldMatrix.GetTranslation(), other.m_boundingRadius))
        return;
    body.m_touched = other.m_touched = true;
    const ConvexShape shape = ConvexShape::Make(other.m_shape, otherDimensions, other.m_worldMatrix);
    if (ConvexContact found; ConvexContactTest(GetShape(body), shape, { body.m_horizontalOnly }, &found))
        AddContact(found, &body, moved);
}

void TestKinematics(BVHObj& body, std::span<BVHObj* const> others)
{
    // Bodies of the same exclusion group pass through each other, except in group -1, whose
    // members meet everything.
    for (BVHObj* const other : others)
        if (body.m_exclusionGroup == -1 || body.m_exclusionGroup != other->m_exclusionGroup)
            TestPair(body, *other, other->m_pDimensions, other->m_infiniteMass ? nullptr : other);
}

void TestMeshes(BVHObj& body, std::span<StaticObj* const> objects)
{
    constexpr float SmallestMotion = 0.01f;
    const Vec3 heading = body.m_motion.Length() > SmallestMotion ? body.m_motion : Vec3{};
    const MeshContactQuery query = { GetShape(body), body.m_boundingRadius, heading, TRIANGLE_NO_BODIES,
                                     body.m_horizontalOnly };
    for (const StaticObj* const object : objects)
        query.Run(*object,
                  [&](const ConvexContact& found, std::int32_t) { AddContact(found, &body, nullptr); });
}

void Squeeze(BVHContact& contact)
{
    contact.m_examined = true;
    for (const BVHContactLink& side : contact.m_sides)
        if (side.m_pBody)
            side.m_pBody->m_squeezed = true;
}

// Among the body's later contacts, one that pushes it the other way.
BVHContact* FindOpposite(const BVHContactLink& link)
{
    constexpr float Opposite = -0.707f;
    // The sign turns the normal into the direction in which this body is pushed, whichever side of
    // the contact it is on. The limit is the cosine of 135 degrees: floor and ceiling give -1 and
    // squeeze, two walls at a right angle give 0 and do not.
    const Vec3 push = link.m_pContact->m_normal * link.m_sign;
    for (const BVHContactLink* later = link.m_pNext; later; later = later->m_pNext)
        if (!later->m_pContact->m_examined &&
            later->m_pContact->m_normal.Dot(push) * later->m_sign < Opposite)
            return later->m_pContact;
    return nullptr;
}

BVHContact* FindDeepest()
{
    // Overlaps up to this count as resolved, so rounding cannot keep the search going.
    constexpr float SmallestDepth = 1e-6f;
    BVHContact* deepest = nullptr;
    for (BVHContact& contact : s_lstContacts)
        if (contact.m_depth > (deepest ? deepest->m_depth : SmallestDepth))
            deepest = &contact;
    return deepest;
}

void Move(BVHObj& body, const Vec3& move)
{
    body.m_worldMatrix.SetTranslation(body.m_worldMatrix.GetTranslation() + move);
    // Every contact of the body feels the move. Going up by 0.3 takes a depth of 0.5 on the floor
    // down to 0.2, and makes one at the ceiling deeper by 0.3.
    for (const BVHContactLink* link = body.m_pFirstContact; link; link = link->m_pNext)
        link->m_pContact->m_depth -= move.Dot(link->m_pContact->m_normal) * link->m_sign;
}

void PushApart(BVHContact& contact)
{
    float inverseMass = 0;
    for (const BVHContactLink& side : contact.m_sides)
        if (side.m_pBody)
            inverseMass += side.m_pBody->m_inverseMass;
    // The lighter body gives way more. With inverse masses of 1 and 1/3 and a depth of 0.4, the
    // push is 0.3: the bodies move by 0.3 and 0.1. If neither can move, the division is not finite
    // and both stay.
    const float push = contact.m_depth / inverseMass;
    for (const BVHContactLink& side : contact.m_sides)
        if (side.m_pBody && std::isfinite(push))
            Move(*side.m_pBody, contact.m_normal * (side.m_sign * push * side.m_pBody->m_inverseMass));
    // Also done when nothing moved, or FindDeepest would return this contact for ever.
    contact.m_depth = 0;
}
}

void ContactListBVHs::Init()
{
    s_lstContacts.Init("Physics:ContactListBVHs:Contact list", HEAP_LOCATION, 1024);
}

void ContactListBVHs::Term()
{
    s_lstContacts.Reset();
}

void ContactListBVHs::Generate(const StepObjects& objects)
{
    s_lstContacts.RemoveAll();
    // All chains are emptied before the first test, since a test may already add a link to a body
    // further on.
    for (BVHObj* const body : objects.m_kinematic)
        body->m_pFirstContact = nullptr;

    for (std::size_t i = 0; i < objects.m_kinematic.size(); ++i)
    {
        BVHObj& body = *objects.m_kinematic[i];
        for (const DynamicEntry& entry : objects.m_dynamic)
            for (RigidBody* const other : ShapedBodies(*entry.m_pBody))
                TestPair(body, *other, other->m_dimensions, nullptr);
        // Starting behind the body itself, this meets each pair of kinematic bodies once.
        TestKinematics(body, objects.m_kinematic.subspan(i + 1));
        TestKinematics(body, objects.m_immovable);
        if (body.m_collidesWithStatics)
            TestMeshes(body, objects.m_static);
    }
}

void ContactListBVHs::Prune(std::span<BVHObj* const> bodies)
{
    constexpr float CrushingDepth = 1;
    // Only marks. No contact is taken out, so those of squeezed bodies are still resolved.
    for (const BVHObj* const body : std::views::reverse(bodies))
        for (const BVHContactLink* link = body->m_pFirstContact; link; link = link->m_pNext)
        {
            BVHContact& contact = *link->m_pContact;
            if (std::exchange(contact.m_examined, true))
                continue;
            // So deep an overlap counts as squeezing on its own, without a push from the other
            // side.
            if (contact.m_depth > CrushingDepth)
                Squeeze(contact);
            else if (BVHContact* const opposite = FindOpposite(*link))
            {
                Squeeze(contact);
                Squeeze(*opposite);
            }
        }
}

void ContactListBVHs::Resolve()
{
    // A body in too narrow a gap is pushed to and fro, each push deepening the other contact. The
    // limit ends that and leaves what overlap remains.
    constexpr int MaxResolutions = 256;
    for (int i = 0; i < MaxResolutions; ++i)
    {
        BVHContact* const deepest = FindDeepest();
        if (!deepest)
            return;
        PushApart(*deepest);
    }
}
