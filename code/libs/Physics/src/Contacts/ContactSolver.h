#pragma once

#include "Physics/Contact.h"

// The contacts of bodies that touch each other, directly or through others. Each such heap has the solver's
// turns to itself: were they shared, a busy world would leave some of its bodies to sink through the floor.
struct ContactGroup
{
    Contact* m_pFirst; // follow m_pNextInGroup
};

// Each takes the worst contact, again and again, until none is left or it has run out of turns. The first
// moves the bodies, the second pushes them.
void ResolvePenetrations(const ContactGroup& group, float seconds);
void ResolveVelocities(const ContactGroup& group);
