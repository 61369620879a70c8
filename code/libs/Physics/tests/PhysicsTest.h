#pragma once

#include "Physics/tests/PhysicsWorld.h"
#include "tests/support/DataTest.h"

class PhysicsTest : public DataTest, protected PhysicsWorld
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        Start();
    }
    void TearDown() override
    {
        Stop();
        DataTest::TearDown();
    }
};

inline testing::AssertionResult IsNear(const Vec3& v, const Vec3& expected, float tolerance = 1e-4f)
{
    if (Distance(v, expected) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << v.x << ' ' << v.y << ' ' << v.z << " is not " << expected.x << ' '
                                       << expected.y << ' ' << expected.z;
}
