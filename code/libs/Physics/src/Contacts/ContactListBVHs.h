#pragma once

#include "Physics/src/World/StepObjects.h"

// The contacts of kinematic bodies. They last for one step, and move nothing but those bodies.
class ContactListBVHs
{
public:
    static void Init();
    static void Term();

    // The stages of a step, in their order.
    static void Generate(const StepObjects& objects);
    static void Prune(std::span<BVHObj* const> bodies); // marks those that are squeezed
    static void Resolve();
};
