#pragma once

#include "Physics/Contact.h"

// The contacts of bodies that touch each other, directly or through others.
struct ContactGroup
{
    Contact* m_pFirst; // follow m_pNextInGroup
    bool m_awake;      // any of its bodies
};

void InitContactSolver(MemHeapId heap);
void TermContactSolver();

// Each takes the worst contact, again and again, until none is left or it has run out of turns. The first
// moves the bodies, the second pushes them.
void ResolvePenetrations(const ContactGroup& group, int turns, float seconds);
void ResolveVelocities(const ContactGroup& group, int turns);
