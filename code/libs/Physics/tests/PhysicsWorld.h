/*
 * Builds and runs a small physics world for tests and benchmarks. Start registers the load
 * callbacks and initialises the managers, so it has to come before a pack is loaded; after that
 * the Add functions write meshes into packs, load them and make objects, and Simulate advances the
 * time. Stop destroys what is left and shuts down in the reverse order. The helpers that need no
 * state are static, so a scene that already runs the physics can use them alone.
 */
#pragma once

#include "Base/StreamMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Physics/src/World/PhysObjects.h"
#include "SampleData/Formats/CollisionMeshData.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <list>
#include <process.h>
#include <random>

inline Matrix44 At(const Vec3& position, const Quat& rotation = QuatIdentity)
{
    Matrix44 matrix;
    MatrixFromQuatPos(&matrix, rotation, position);
    return matrix;
}

inline Quat TurnedBy(float degrees, const Vec3& axis = WorldUp)
{
    return QuatFromAxisAngle(axis, degrees * DegreesToRadians);
}

// The same numbers in each run.
class Dice
{
public:
    // Shifting leaves 24 bits, which a float holds exactly, and the division brings them below 1.
    // A draw of 2^23 between 0 and 360 gives 180.
    float Between(float low, float high) { return low + (high - low) * (m_engine() >> 8) / (1 << 24); }
    Vec3 Within(float reach)
    {
        // Braces evaluate from left to right, so the draws keep their order with any compiler.
        return { Between(-reach, reach), Between(-reach, reach), Between(-reach, reach) };
    }
    Vec3 Size(float low, float high)
    {
        return { Between(low, high), Between(low, high), Between(low, high) };
    }
    Vec3 Direction() { return Within(1).Normalized(); }
    Quat Rotation()
    {
        // Drawn in a statement of its own, because the order in which function arguments are
        // evaluated is not fixed.
        const Vec3 axis = Direction();
        return TurnedBy(Between(0, 360), axis);
    }

private:
    std::mt19937 m_engine;
};

// The physics without a game around it, between Start and Stop. The data managers must be running.
class PhysicsWorld
{
public:
    void Start()
    {
        StreamMgr::RegisterLoadCallback(RESTYPE_POLYSOUP, PhysicsMgr::OnPolySoupLoad);
        StreamMgr::RegisterUnloadCallback(RESTYPE_POLYSOUP, PhysicsMgr::OnPolySoupUnload);
        StreamMgr::RegisterLoadCallback(RESTYPE_COMPOUNDOBJECTCD, PhysicsMgr::OnCompoundDataLoad);
        StreamMgr::RegisterUnloadCallback(RESTYPE_COMPOUNDOBJECTCD, PhysicsMgr::OnCompoundDataUnload);
        StreamMgr::RegisterLoadCallback(RESTYPE_PORTAL, SpPortalMgr::OnPortalLoad);
        StreamMgr::RegisterUnloadCallback(RESTYPE_PORTAL, SpPortalMgr::OnPortalUnload);
        SpPortalMgr::Init();
        PhysicsMgr::Init();
        PhysIntersect::Init();
    }

    void Stop()
    {
        PhysicsMgr::DiscardQuadTree(); // before the objects go, as at the end of a mission
        Clear();
        // Static objects go after the moving ones and before the managers shut down.
        ForEachObject<StaticObj>([](StaticObj& object) { PhysicsMgr::DestroyStaticObj(&object); });
        PhysIntersect::Shutdown();
        PhysicsMgr::Shutdown();
        SpPortalMgr::Shutdown();
    }

    // Of all that moves.
    static void Clear()
    {
        // The object is destroyed within its own visit, so ForEachObject must have its successor
        // in hand by then.
        ForEachObject<PhysObjDyn>([](PhysObjDyn& object) { PhysicsMgr::DestroyDynamicObj(&object); });
        ForEachObject<BVHObj>([](BVHObj& object) { PhysicsMgr::DestroyBVHObj(&object); });
    }

    StreamPack* Load(const PackWriter& pack)
    {
        // The process id keeps test programs that run at the same time apart, the count the packs
        // of one world.
        const std::string name = "physics" + std::to_string(_getpid()) + "-" + std::to_string(++m_packCount);
        const std::string path = (std::filesystem::temp_directory_path() / name).string();
        pack.Save(path);
        StreamPack* const loaded = StreamMgr::LoadFile(path.c_str(), HEAP_MAIN, HEAP_LOCATION_BIN);
        // The file goes at once, so LoadFile must have read all of it when it returns.
        std::filesystem::remove(path);
        return loaded;
    }

    static StaticObj* AddStatic(const std::string& mesh, const Matrix44& world = MatrixIdentity,
                                int cell = CELL_OUTSIDE)
    {
        // A name without a mesh is allowed: the object then exists but has no triangles.
        StaticObj* const object = PhysicsMgr::CreateStaticObjOfMesh(mesh.c_str(), true);
        object->SetTransform(world);
        SpPortalMgr::AddObject(&object->m_handle, cell, world);
        return object;
    }

    StaticObj* AddStatic(const CollisionMeshData& mesh, const Matrix44& world = MatrixIdentity,
                         int cell = CELL_OUTSIDE)
    {
        // Load raises the count, so the next mesh gets a new name: "meshes/0", then "meshes/1".
        const std::string name = "meshes/" + std::to_string(m_packCount);
        PackWriter pack;
        mesh.Write(pack, name);
        Load(pack);
        return AddStatic(name, world, cell);
    }

    StaticObj* AddBlock(const Vec3& centre, const Vec3& size, const CollisionSurface& surface = {},
                        int cell = CELL_OUTSIDE)
    {
        // The size is the full one, unlike the half sizes that a box gets in AddBody and
        // AddKinematic. The mesh is built around the origin and the object carries the place.
        return AddStatic(CollisionMeshData().AddBox({}, size, surface), At(centre), cell);
    }

    // Two triangles at height 0, with nothing under them.
    StaticObj* AddFloor()
    {
        return AddStatic(CollisionMeshData().AddQuad({ -50, 0, 50 }, { 100, 0, 0 }, { 0, 0, -100 }));
    }

    static PhysObjDyn* AddBody(PrimShape shape, const Vec3& dimensions, const Vec3& position,
                               const Quat& orientation = QuatIdentity)
    {
        PhysObjDyn* const object = PhysicsMgr::CreateDynamicObj("body");
        // A mass of 100.
        object->m_pBody->m_inverseMass = 1 / 100.0f;
        object->m_pBody->SetShape(shape, &dimensions.x);
        object->SetTransform(position, orientation);
        return object;
    }

    // Of half a metre.
    static PhysObjDyn* AddCrate(const Vec3& position, const Quat& orientation = QuatIdentity)
    {
        return AddBody(PRIM_BOX, { 0.25f, 0.25f, 0.25f }, position, orientation);
    }

    BVHObj* AddKinematic(PrimShape shape, const Vec3& dimensions, const Matrix44& world, float mass = 1)
    {
        BVHObj* const object = PhysicsMgr::CreateBVHObj("kinematic", true);
        // The shape is given a pointer to the numbers, so they are kept here as long as the world.
        // A list does not move its elements when it grows, which a vector would.
        object->SetShape(shape, &m_dimensions.emplace_back(dimensions).x);
        object->SetMass(mass);
        object->MoveTo(world);
        return object;
    }

    static void Simulate(float seconds, float step = 1 / 60.0f)
    {
        // A step above the maximum is counted as the maximum, so that the number of steps still
        // covers the time. Rounding absorbs float error: 0.1 s in steps of 1/60 s makes 6.
        for (long steps = std::lround(seconds / std::min(step, PhysicsMgr::MaxStepSeconds)); steps > 0;
             --steps)
            PhysicsMgr::Step(step);
    }

    static int CountAwake()
    {
        int count = 0;
        ForEachObject<PhysObjDyn>([&](const PhysObjDyn& object) { count += object.m_pBody->m_awake; });
        return count;
    }

private:
    int m_packCount = 0;
    std::list<Vec3> m_dimensions;
};
