#pragma once

#include "Physics/Contact.h"
#include "Physics/Intersect.h"
#include "Physics/src/Geometry/Convex.h"
#include "Physics/src/World/StepObjects.h"

// The contacts of rigid bodies. The test of two shapes finds one point, so contacts are kept from step to
// step: a body comes to stand on those that it has gathered.
class ContactList
{
public:
    static void Init();
    static void Term();

    static RigidBodyContactEntry* AddBody(RigidBody* body);
    static void RemoveBody(RigidBodyContactEntry* entry);

    // Without body B it is a contact with the static world. Null when the pair has its fill of deeper ones.
    static Contact* AddContact(const ConvexContact& found, RigidBody* a, RigidBody* b, std::int32_t materialB,
                               float seconds);
    static void RemoveContact(Contact* contact);
    // These two wake the bodies that lose a contact.
    static void RemoveBodyContacts(RigidBody* body);
    static void RemoveWorldContacts(const Box& box);

    // The stages of a step, in their order.
    static void GenerateContacts(const StepObjects& objects, float seconds);
    static void BuildGroups(std::span<const DynamicEntry> bodies);
    static void Resolve(float seconds);
    static void ReleaseGroups();
};
