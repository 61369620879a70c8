/*
 * Keeps the cover points of loaded blocks, gives them entities and makes the active ones findable
 * by place. Blocks arrive through the load callback and their points are used where they lie, so
 * both the hash and GameDB hold pointers into block memory. RegisterPoints must come before
 * DeactivateBlockedPoints, which switches off points without a handle, and BuildPointHash before
 * InsertActivePoints, as it empties the hash. Points of cover regions share the hash and displace
 * loaded points close to them.
 */
#include "Nav/GameCoverMgr.h"

#include "Base/CommsMessageData.h"
#include "Base/StreamMgr.h"
#include "GameSys/EntityFactory.h"
#include "GameUtils/DebugShapes.h"
#include "Nav/GameCoverCreation.h"
#include "Nav/NavMgr.h"
#include "Region/CoverRegion.h"
#include "Region/RegionMgr.h"
#include "gfx/GfxFont.h"

namespace
{
// One loaded block.
struct GameCoverPointsData
{
    GameCoverBlock* m_pBlock;
    // The checked count, 0 for a block that is refused; loops use this and not the block's own.
    std::uint32_t m_pointCount;

    void Load(const char* name, GameCoverBlock* block);
    void Release() const;

    template<class Visit>
    void ForEachPoint(Visit visit) const
    {
        // Points start right behind the header and are spaced by the stride stored in the block,
        // which may exceed the size of GameCoverPoint.
        for (std::uint32_t i = 0; i < m_pointCount; ++i)
            visit(*reinterpret_cast<GameCoverPoint*>(reinterpret_cast<std::byte*>(m_pBlock + 1) +
                                                     i * m_pBlock->m_stride));
    }
};

PooledList<GameCoverPointsData> s_sets;
PointHashMap s_hash;

template<class Visit>
void ForEachLoadedPoint(Visit visit)
{
    for (const GameCoverPointsData& set : s_sets)
        set.ForEachPoint(visit);
}

std::uint32_t CountPoints(const char* name, const GameCoverBlock* block)
{
    const std::size_t size = GameDB::GetDataMgr().GetChunkSize(name);
    // The header's fields may be read only once the chunk is known to hold them.
    if (size >= sizeof *block)
    {
        // Another version or marker, or an empty list, gives no points and no message.
        if (block->m_version != GameCoverBlock::Version ||
            block->m_listMarker != GameCoverBlock::ListMarker || block->m_count == 0)
            return 0;
        // Dividing avoids the overflow that count times stride could cause: 1000 bytes behind the
        // header at a stride of 100 allow 10 points, and a count of 11 is reported. The stride
        // test comes first and also rules out division by zero.
        if (block->m_stride >= sizeof(GameCoverPoint) &&
            block->m_count <= (size - sizeof *block) / block->m_stride)
            return block->m_count;
    }
    LogHook("GameCoverMgr: %s is damaged\n", name);
    return 0;
}

void GameCoverPointsData::Load(const char* name, GameCoverBlock* block)
{
    *this = { block, CountPoints(name, block) };
    // What a file holds in a handle names nothing of ours.
    ForEachPoint([](GameCoverPoint& point) { point.m_handle = point.m_reservedBy = {}; });
}

// Must run while the block's memory is still there, since it walks the points and withdraws the
// pointers that the hash and GameDB hold to them.
void GameCoverPointsData::Release() const
{
    ForEachPoint(
        [](GameCoverPoint& point)
        {
            s_hash.Remove(point.m_position);
            point.Unregister();
        });
}

void InsertIfActive(GameCoverPoint& point)
{
    if (point.m_active)
        s_hash.Insert(point.m_position, &point);
}

// Whose place a cover region has taken.
constexpr float CoverRegionScale = 1.75f;

bool AreSamePlace(const GameCoverPoint& a, const GameCoverPoint& b)
{
    constexpr float Radius = 0.5f;
    return Distance(a.m_position, b.m_position) <= Radius;
}

// Can only switch points off, so the results of several region points add up. The region point
// itself stays as it is.
void DeactivateLoadedPointsBeside(GameCoverPoint& regionPoint)
{
    ForEachLoadedPoint([&](GameCoverPoint& point)
                       { point.m_active = point.m_active && !AreSamePlace(point, regionPoint); });
}

void RemoveIfInactive(GameCoverPoint& point)
{
    if (!point.m_active)
        s_hash.Remove(point.m_position);
}
}

void GameCoverPoint::Register(const char* name)
{
    EntityFactory::AddEntityByName(name, -1, OnGameDBTerminate, &m_handle, this);
}

void GameCoverPoint::Unregister()
{
    GameDB::Remove(&m_handle);
    m_handle = {};
}

// Clears the handle but leaves m_active and the hash entry alone; the next DeactivateBlockedPoints
// takes care of those.
void GameCoverPoint::OnGameDBTerminate(void* point)
{
    static_cast<GameCoverPoint*>(point)->Unregister();
}

void GameCoverMgr::Init()
{
    // The list has to exist before the callbacks are registered, because they add to it.
    s_sets.Init("GameCoverMgr::m_coverPoints", HEAP_LOCATION, 1024, 32);
    StreamMgr::RegisterLoadCallback(RESTYPE_COVER, OnCoverDataLoaded);
    StreamMgr::RegisterUnloadCallback(RESTYPE_COVER, OnCoverDataUnloaded);
    MessageHandlerTable::Register(TweakInt, &g_coverSettings.m_traceIndex);
    MessageHandlerTable::Register(TweakFloat, &g_coverSettings.m_openSideLowProbeLength);
    MessageHandlerTable::Register(TweakFloat, &g_coverSettings.m_probeHalfWidth);
}

void GameCoverMgr::Shutdown()
{
    StreamMgr::UnregisterLoadCallback(RESTYPE_COVER, OnCoverDataLoaded);
    StreamMgr::UnregisterUnloadCallback(RESTYPE_COVER, OnCoverDataUnloaded);
    // Walks the sets, so it has to precede their Reset.
    UnregisterPoints();
    s_sets.Reset();
}

// Numbers run on across blocks: with blocks of 3 and 2 points, the second gets 3 and 4. Every
// loaded point becomes active again, so earlier deactivations are lost.
void GameCoverMgr::RegisterPoints()
{
    int number = 0;
    ForEachLoadedPoint(
        [&](GameCoverPoint& point)
        {
            char name[64];
            snprintf(name, sizeof name, "GameCoverPointsData_%d", number++);
            point.Unregister();
            point.Register(name);
            point.m_active = true;
        });
}

// Works m_active out afresh, then lets the region points clear more of it, and last takes the
// inactive ones out of the hash. A point that has become active again is not put back; that takes
// InsertActivePoints.
void GameCoverMgr::DeactivateBlockedPoints()
{
    ForEachLoadedPoint(
        [](GameCoverPoint& point)
        {
            point.m_active = !point.m_handle.IsNone() && // else it has ended
                             !RegionMgr::FindRegionAt(REGIONS_NO_COVER_AI, point.m_position) &&
                             !IsPointInCoverRegion(point.m_position, CoverRegionScale);
        });
    CoverRegion::ForEachPoint(DeactivateLoadedPointsBeside);
    ForEachLoadedPoint(RemoveIfInactive);
}

// Ends points for good, unlike a deactivation: without a handle they stay inactive until
// RegisterPoints gives them a new one.
void GameCoverMgr::EndPointsOf(CoverRegion& region)
{
    ForEachLoadedPoint(
        [&](GameCoverPoint& point)
        {
            bool isEnded = region.IsPointInBox(point.m_position, CoverRegionScale);
            for (const GameCoverPoint& own : region.m_lstCoverPoints)
                isEnded = isEnded || AreSamePlace(point, own);
            if (isEnded)
                point.Unregister();
        });
}

void GameCoverMgr::BuildPointHash()
{
    constexpr float CellSize = 10;
    constexpr float GridHeight = 10;
    // Starting from zero keeps the world's origin inside the box. A grid from x = 100 with 40
    // columns of 0.5 gives a range of 0 to 120. Without grids there is no extent, and Init does
    // nothing.
    Vec3 low = {};
    Vec3 high = {};
    for (const NavData* grid : NavMgr::GetGrids())
    {
        const Vec3 first = grid->m_origin;
        const Vec3 last =
            first + Vec3{ grid->m_columns * grid->m_cellSize, GridHeight, grid->m_rows * grid->m_cellSize };
        low = Vec3::Min(low, first);
        high = Vec3::Max(high, last);
    }
    s_hash.Clear();
    s_hash.Init(low, CellSize, high - low, HEAP_LOCATION);
}

void GameCoverMgr::InsertActivePoints()
{
    ForEachLoadedPoint(InsertIfActive);
    CoverRegion::ForEachPoint(InsertIfActive);
}

void GameCoverMgr::UnregisterPoints()
{
    ForEachLoadedPoint(
        [](GameCoverPoint& point)
        {
            point.m_reservedBy = {};
            point.Unregister();
        });
    s_hash.Clear();
}

PointHashMap& GameCoverMgr::GetPointHash()
{
    return s_hash;
}

// Counts what the touched cells hold without testing distances, so points beyond the radius can be
// included.
void GameCoverMgr::DebugDrawTouched(const Vec3& point, float radius)
{
    constexpr std::uint32_t TouchedColour = 0xFFFF0000;
    int count = 0;
    GridBoxIterator entries;
    for (auto* entry = s_hash.BeginBoxQuery(point, radius, &entries); entry; entry = entries.Next(), ++count)
    {
        const Vec3& position = static_cast<const GameCoverPoint*>(entry->m_pData)->m_position;
        DebugDrawBall(position + WorldUp, 0.25f, TouchedColour);
    }
    s_hash.DebugDrawCells(point, radius);
    PlaceDebugText(100, 200);
    GfxFont::Printf("Cover touched: %d", count);
}

void GameCoverMgr::OnCoverDataLoaded(GDBResType, const char* name, void* data, int)
{
    s_sets.PushBack({})->Load(name, static_cast<GameCoverBlock*>(data));
}

void GameCoverMgr::OnCoverDataUnloaded(GDBResType, const char*, void* data, int)
{
    // The block is recognised by its address. Release comes before Remove because it needs the
    // set's entry.
    for (GameCoverPointsData& set : s_sets)
        if (set.m_pBlock == data)
        {
            set.Release();
            s_sets.Remove(&set);
        }
}
