#pragma once

#include "Base/Math.h"

#include <cstdint>

// A place that a movie moves.
struct AnimLocator
{
    static constexpr int Kind = 91;

    void SetTransform(const Matrix44& matrix, std::int32_t trackValue); // turned half round
};
