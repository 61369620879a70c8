/*
 * Compares points by their distance, for EXPECT_TRUE, and prints both when they are too far apart.
 */
#pragma once

#include "Base/Math.h"

#include <gtest/gtest.h>

inline testing::AssertionResult IsNear(const Vec3& actual, const Vec3& expected, float tolerance = 1e-4f)
{
    // A distance that is not a number fails this comparison too, so such a point is never near.
    if (Distance(actual, expected) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual.x << ", " << actual.y << ", " << actual.z << " is not "
                                       << expected.x << ", " << expected.y << ", " << expected.z;
}

// To the millimetre.
inline testing::AssertionResult IsAt(const Vec3& actual, const Vec3& expected, float tolerance = 0.001f)
{
    return IsNear(actual, expected, tolerance);
}
