/*
 * Starts the physics after the data managers for each test and stops it before they go.
 */
#pragma once

#include "Physics/tests/PhysicsWorld.h"
#include "tests/support/DataTest.h"
#include "tests/support/Near.h"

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
