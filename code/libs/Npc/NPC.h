#pragma once

#include "Base/Math.h"

struct AnimObj;

// What the record of every NPC begins with.
struct NPC
{
    Matrix44 m_worldMatrix;
    AnimObj* m_pAnimObj; // null without a skeleton

    void SetVisible(bool visible);
};
