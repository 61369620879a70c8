#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

enum class CoverType : std::int32_t
{
    High = 1, // the same wall at both probe heights
    Low = 2,  // a wall to crouch behind and shoot over: the only type that soldiers use
};

enum CoverOpenSides : std::int32_t
{
    COVER_OPEN_AGAINST_SIDE_AXIS = 1,
    COVER_OPEN_ALONG_SIDE_AXIS = 2,
};

// A place beside a wall. The same record lies in "COVER:" blocks, which are used where they were loaded, and
// in the lists of cover regions. A new one has the values given here.
struct GameCoverPoint
{
    static constexpr std::int32_t HighKind = 2;
    static constexpr std::int32_t LowKind = 3;

    GDBHandle m_handle; // none while it is not registered
    Vec3 m_position = {};
    float m_unused0 = 0;
    Vec3 m_cellPosition = {}; // of the cell that it was made from
    float m_unused1 = 0;
    Vec3 m_facing = {}; // level, towards the wall
    float m_unused2 = 0;
    Vec3 m_sideAxis = {}; // along the wall
    float m_unused3 = 0;
    // Along the side axis and against it: where its run of cover goes on, in its own cover region and in a
    // linked one. Null in a block.
    Ptr32<GameCoverPoint> m_pRunNeighbours[2];
    Ptr32<GameCoverPoint> m_pLinkNeighbours[2];
    std::int32_t m_kind = LowKind;
    std::uint32_t m_unused4[5] = {};
    CoverType m_coverType = CoverType::Low;
    std::int32_t m_openSides = 0; // CoverOpenSides
    Vec3 m_basePosition = {};     // where the probes started from
    float m_unused5 = 0;
    Vec3 m_probeDirection = {};
    float m_unused6 = 0;
    float m_probeLength = 0;
    std::int32_t m_column = -1;
    std::int32_t m_row = -1;
    std::int32_t m_active = 1;
    GDBHandle m_reservedBy; // written and cleared by the character who holds it

    void Init() { *this = {}; }
    // Enters it in the database as an entity, so that characters can keep its handle.
    void Register(const char* name);
    void Unregister();
    static void OnGameDBTerminate(void* point);
    // For EntityRef.
    static bool Matches(const GDBEntry& entry) { return entry.m_pfnTerminate == OnGameDBTerminate; }
};
static_assert(sizeof(GameCoverPoint) == 176);
static_assert(offsetof(GameCoverPoint, m_facing) == 40);
static_assert(offsetof(GameCoverPoint, m_kind) == 88);
static_assert(offsetof(GameCoverPoint, m_coverType) == 112);
static_assert(offsetof(GameCoverPoint, m_probeLength) == 152);
static_assert(offsetof(GameCoverPoint, m_reservedBy) == 168);
