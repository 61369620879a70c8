/*
 * Surrounds a test with running navigation managers, started after the base fixture's set-up and
 * stopped before its teardown.
 */
#pragma once

#include "Nav/tests/NavWorld.h"
#include "tests/support/DataTest.h"
#include "tests/support/Near.h"
#include "tests/support/TestSupport.h"

#include <ostream>

class NavTest : public DataTest, protected NavWorld
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        StartWorld();
    }
    void TearDown() override
    {
        StopWorld();
        DataTest::TearDown();
    }
};

/* GoogleTest finds this by argument-dependent lookup when it prints a cell. */
inline void PrintTo(const NavCell& cell, std::ostream* out)
{
    *out << "(" << cell.m_column << ", " << cell.m_row << ")";
}
