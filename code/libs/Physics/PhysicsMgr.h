#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct BVHObj;
struct PhysObjDyn;

// The physics world of a location. Main thread, or the loading thread while a location is loaded.
class PhysicsMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Step(float seconds);

    // Sorts the location's static objects, once they are all there. The mission's end discards the tree.
    static void BuildQuadTree();
    static void DiscardQuadTree();

    static PhysObjDyn* CreateDynamicObj(const char* name, bool compound, void* compoundData,
                                        const Vec3* scale);
    static void DestroyDynamicObj(PhysObjDyn* object);
    static BVHObj* CreateBVHObj(const char* name, bool collidesWithStatics);
    static void DestroyBVHObj(BVHObj* object);

    static void OnPolySoupLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnPolySoupUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnCompoundDataLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnCompoundDataUnload(GDBResType type, const char* name, void* data, int heap);
};

// From the material's name; false, and the density untouched, when no keyword is in it. In kg per cubic
// metre.
bool GetMaterialDensity(float* density, const char* material);
float ComputeMassFromVolume(float density, float volume);
