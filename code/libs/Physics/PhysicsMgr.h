#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Physics/PhysObj.h"

struct CompdObjCreationData;

enum FractureEvent
{
    FRACTURE_SPLIT = 0, // `piece`, still empty, is about to break off `source`: the owner must take it over
    // The owner's compound has other groups now; a piece is told where a hit broke it off.
    FRACTURE_CHANGED = 1,
};
using CompoundCallback = void (*)(FractureEvent event, const GDBHandle* owner, PhysObjDyn* source,
                                  PhysObjDyn* piece, const Vec3* point);

// The physics world of a location. Main thread, or the loading thread while a location is loaded. Whoever
// creates an object destroys it, before Shutdown.
class PhysicsMgr
{
public:
    // A longer frame moves the world by this much only.
    static constexpr float MaxStepSeconds = 0.03f;

    static void Init();
    static void Shutdown();
    static void Step(float seconds);

    // Without `insertAtBuild`, rays find it only after AddToQuadTree.
    static StaticObj* CreateStaticObj(const char* name, bool insertAtBuild);
    static PolySoup* AttachPolySoup(StaticObj* object, const char* mesh); // null when it is not loaded
    // Both in one, named as the mesh's file.
    static StaticObj* CreateStaticObjOfMesh(const char* mesh, bool insertAtBuild);
    static void DestroyStaticObj(StaticObj* object); // takes it out of the quad tree too

    // A compound without data is empty; without a scale it has the size of its data.
    static PhysObjDyn* CreateDynamicObj(const char* name, bool compound = false,
                                        const CompdObjCreationData* data = nullptr,
                                        const Vec3* scale = nullptr);
    static void DestroyDynamicObj(PhysObjDyn* object);
    static const CompdObjCreationData* FindCompoundData(const char* name); // null when it is not loaded

    static BVHObj* CreateBVHObj(const char* name, bool collidesWithStatics);
    static void DestroyBVHObj(BVHObj* object);

    // Sorts the location's static objects, once they are all there. The mission's end discards the tree.
    // While there is none, rays try all objects that a build would insert.
    static void BuildQuadTree();
    static void DiscardQuadTree();
    // Every ray tries the objects at the root: for those that will move far. Another object stays out when it
    // does not lie within the box of all that were there at the build.
    static void AddToQuadTree(StaticObj* object, bool atRoot = false);
    static void RemoveFromQuadTree(StaticObj* object);

    static void SetCompoundCallback(CompoundCallback callback); // Init clears it
    // Tells the owners; a split returns the new, empty compound.
    static CompdObj* OnCompoundFracture(FractureEvent event, CompdObj* compound, CompdObj* piece = nullptr,
                                        const Vec3* point = nullptr);

    static void OnPolySoupLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnPolySoupUnload(GDBResType type, const char* name, void* data, int heap);
    static void OnCompoundDataLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnCompoundDataUnload(GDBResType type, const char* name, void* data, int heap);
};
