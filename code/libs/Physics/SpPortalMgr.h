#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Physics/CollisionTypes.h"
#include "Physics/Intersect.h"

#include <cstdint>
#include <span>

struct SpPortalMgrData;

struct CellQueryList
{
    static constexpr int Capacity = 513;

    std::int32_t m_count;
    std::int32_t m_cells[Capacity];

    std::span<const std::int32_t> GetCells() const { return { m_cells, m_cells + m_count }; }
};

// The rooms of a location, the openings between them and the resources that stand in each. Without portal
// data everything is in CELL_OUTSIDE.
//
// The loading screen moves its models while a location is loaded, so the lists change under the database's
// lock. The gatherings and the walk from the camera are for the thread that runs the world.
class SpPortalMgr
{
public:
    static inline bool m_bShowCameraCell = false;       // for the cameras, which print their cell
    static inline bool m_bOpenCameraCellPortals = true; // the camera's neighbours show wherever it looks

    static void Init();
    static void Shutdown();

    // Both leave every object in no cell. The second leaves no lists to enter either.
    static void SetData(SpPortalMgrData* data);
    static void ReleaseData();
    static bool HasData();
    static int GetCellCount();

    static int FindCell(const char* name);    // CELL_OUTSIDE when there is none of that name
    static const char* GetCellName(int cell); // null for the outside
    // For the "Cell" of an entity: outside without a name, the cell of the position for an unknown one.
    static int GetNamedCell(const char* nameOrNull, const Vec3& position);
    // The cell of the static object under the point; the hint when there is none within 99.5 m.
    static int GetCellOfPoint(const Vec3& point, int hint = CELL_OUTSIDE);
    static Box GetCellBounds(int cell); // around its static objects

    // Resources that are gone are ignored. A number that is no cell stands for the outside.
    static void AddObject(const GDBHandle* object, int cell, const Matrix44& transform);
    // Finds the new cell itself. An object that is in a cell stays as it is within 2.8 cm of its stored
    // place.
    static void UpdateObject(const GDBHandle* object, const Matrix44& transform);
    static void RemoveObject(GDBEntry* entry);
    static int GetObjectCell(const GDBHandle* object);
    // The head of a cell's list, the latest first: follow m_pNext.
    static const GDBCellLink* GetFirstObject(int cell, GDBResType type);

    // Give each list back with FreeCellList. For CELL_ANY they hold all cells.
    static CellQueryList* AllocCellList(int cell); // empty for a cell of the portal data
    static void FreeCellList(CellQueryList* list);
    static CellQueryList* GetCellAndNeighbours(int cell); // one entry for each portal
    // The cell, and those behind its portals, on and on, whose bounds the shape reaches.
    static CellQueryList* GetCellsOnSegment(const Vec3& start, int cell, const Vec3& end);
    static CellQueryList* GetCellsInBox(int cell, const Box& box);
    static CellQueryList* GetCellsInBox(int cell, const OrientedBox& box);
    static CellQueryList* GetCellsInSphere(int cell, const Vec3& centre, float radius);

    // The active camera calls it each frame. From the outside it changes nothing.
    static void FindVisibleCells(int cameraCell, const Matrix44& view, const Matrix44& projection);
    // The outside is visible only where there are no portals.
    static bool IsCellVisible(int cell);

    static void OnPortalLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnPortalUnload(GDBResType type, const char* name, void* data, int heap);
};
