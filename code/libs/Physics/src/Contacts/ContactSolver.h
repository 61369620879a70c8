#pragma once

#include "Physics/Contact.h"

// Contacts that are resolved together. With a contact it holds all others of the same bodies.
struct ContactGroup
{
    Contact* m_pFirst; // follow m_pNextInGroup
};

// Each takes the worst contact, again and again, until none is left or it has run out of turns. The first
// moves the bodies, the second pushes them.
void ResolvePenetrations(const ContactGroup& group, float seconds);
void ResolveVelocities(const ContactGroup& group, float seconds);
