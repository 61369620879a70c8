#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

// The rooms of a location and the openings between them. Without portal data everything is in cell -1.
class SpPortalMgr
{
public:
    static void Init();
    static void Shutdown();

    static void AddObject(const GDBHandle* object, int cell, const Matrix44& transform);
    // Small moves are left out.
    static void UpdateObject(const GDBHandle* object, const Matrix44& transform);
    static void RemoveObject(GDBEntry* entry); // called by GameDB, under its mutex

    static int GetObjectCell(const GDBHandle* object);
    static int GetCellOfPoint(const Vec3& point, int hint);
    static bool IsCellVisible(int cell);

    static void OnPortalLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnPortalUnload(GDBResType type, const char* name, void* data, int heap);
};
