#pragma once

#include "Nav/GameCoverPoint.h"
#include "Nav/PointHashMap.h"

struct CoverRegion;

// The head of a "COVER:" block; its GameCoverPoint records follow.
struct GameCoverBlock
{
    static constexpr std::uint32_t Version = 2;
    static constexpr std::uint32_t ListMarker = 1;

    std::uint32_t m_version;
    std::uint32_t m_listMarker;
    std::uint32_t m_count;
    std::uint32_t m_stride;
};
static_assert(sizeof(GameCoverBlock) == 16);

// The points where soldiers take cover. Once a location's entities are there: register, deactivate, build,
// insert. When a cover region comes later: deactivate, insert. Main thread, or the loading thread while a
// location is loaded.
class GameCoverMgr
{
public:
    static void Init();
    static void Shutdown();

    static void RegisterPoints();
    static void DeactivateBlockedPoints(); // in no-cover regions, or where a cover region makes its own
    static void EndPointsOf(CoverRegion& region); // its cover is destroyed: until the next load they stay off
    static void BuildPointHash();
    static void InsertActivePoints(); // those that are not in it yet
    static void UnregisterPoints();   // ends all reservations, too

    // Its entries' data are GameCoverPoint records. Cover regions remove their own.
    static PointHashMap& GetPointHash();

    static void DebugDrawTouched(const Vec3& point, float radius);

    // A block of another version, or a damaged one, has no points.
    static void OnCoverDataLoaded(GDBResType type, const char* name, void* data, int heap);
    static void OnCoverDataUnloaded(GDBResType type, const char* name, void* data, int heap);
};
