#pragma once

#include "Base/Math.h"

// Cover that breaks in stages.
struct DestructableCover
{
    static constexpr int Kind = 106;

    bool m_cutSceneControlled;

    void SetTransform(const Matrix44& matrix); // turned half round
};
