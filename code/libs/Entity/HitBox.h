#pragma once

#include "Base/Math.h"

// An unseen box that spells can hit.
struct HitBox
{
    static constexpr int Kind = 92;

    void SetTransform(const Matrix44& matrix);
};
