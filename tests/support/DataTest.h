#pragma once

#include "tests/support/Ground.h"

#include <gtest/gtest.h>

// Small heaps, files, resources and data packs, as the game's start-up brings them up. Each test must leave
// the heaps empty.
class DataTest : public testing::Test
{
protected:
    void SetUp() override
    {
        MemMgr::Init();
        SysMgr::Init();
        MemMgr::CreateHeap(32 << 20, HEAP_MAIN, "MAIN");
        (m_videoRegion ? MemMgr::CreateHeap : MemMgr::CreateBudgetHeap)(1 << 20, HEAP_VRAM, "VRAM");
        MemMgr::CreateHeap(1 << 20, HEAP_ANIM, "ANIM HEAP");
        MemMgr::CreateHeap(m_locationBinSize, HEAP_LOCATION_BIN, "LOCATION BIN HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_LOCATION, "LOCATION HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_MISSION, "MISSION HEAP");
        MemMgr::CreateHeap(4 << 20, HEAP_MAIN1, "MAIN1 HEAP");
        StartDataManagers();
    }

    void TearDown() override
    {
        StopDataManagers();
        SysMgr::Shutdown();
        for (const MemHeapId heap :
             { HEAP_MAIN, HEAP_VRAM, HEAP_ANIM, HEAP_LOCATION_BIN, HEAP_LOCATION, HEAP_MISSION, HEAP_MAIN1 })
            EXPECT_EQ(MemMgr::GetUsed(heap), 0u) << "left in heap " << heap;
        MemMgr::Shutdown();
    }

    std::uint32_t m_locationBinSize = 16 << 20;
    bool m_videoRegion = false; // video memory in one piece, as no heap of the game has it
};
