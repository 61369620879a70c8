/*
 * Creates a dynamic physics object from a data node. The node's type leads either to a compound
 * built from stored collision data or to a single body with a simple shape, whose mass follows
 * from its volume and material. Both ways report the offset of the object's centre in unscaled
 * units.
 */
#include "GameUtils/PhysicsFromData.h"

#include "GameDB/NamedData.h"
#include "Physics/PhysicsMgr.h"
#include "gfx/GfxMesh.h"

#include <optional>
#include <span>
#include <string_view>

namespace
{
struct Shape
{
    PrimShape m_kind;
    // Half extents for a box, the radius for a sphere, radius and half length for a cylinder. The
    // data gives full sizes, hence the halving in ReadShape().
    Vec3 m_dimensions;
    Vec3 m_centre = {};
};

std::optional<Shape> ReadMeshBounds(const NamedData& node, const Vec3& scale)
{
    const GfxMeshSet* const set = GameDB::FindData<GfxMeshSet>(RESTYPE_MESH, node.GetText("RenderMesh"));
    if (!set)
        return {};
    Bounds bounds;
    for (const GfxMesh* const mesh : std::span(set->m_pMeshes.Get(), set->m_meshCount))
        bounds.Add(mesh->GetBox());
    const Box box = bounds.GetBox();
    // Abs() keeps the half extents positive under a mirroring scale. The centre is left unscaled,
    // to match what CreateCompound() reports.
    return Shape{ PRIM_BOX, box.m_half.Scaled(scale.Abs()), box.m_centre };
}

std::optional<Shape> ReadShape(const NamedData& node, std::string_view type, const Vec3& scale)
{
    if (type == "MeshBounds")
        return ReadMeshBounds(node, scale);
    if (type == "Box")
        return Shape{ PRIM_BOX,
                      Vec3{ node.GetFloat("SizeX"), node.GetFloat("SizeY"), node.GetFloat("SizeZ") } * 0.5f };
    if (type == "Sphere")
        return Shape{ PRIM_SPHERE, { node.GetFloat("Radius"), 0, 0 } };
    if (type == "Cylinder")
        return Shape{ PRIM_CYLINDER, { node.GetFloat("Radius"), node.GetFloat("Length") / 2, 0 } };
    // An unknown type gives no shape, and so no object.
    return {};
}

PhysObjDyn* CreateSingleBody(const NamedData& node, const char* name, const Shape& shape, Vec3* centreOffset)
{
    PhysObjDyn* const object = PhysicsMgr::CreateDynamicObj(name);
    RigidBody& body = *object->m_pBody;
    body.SetShape(shape.m_kind, &shape.m_dimensions.x);
    float density;
    GetMaterialDensity(&density, node.GetText("MaterialSwitch"));
    // The volume comes from the shape, so SetShape() has to come first.
    body.m_inverseMass = 1 / ComputeMassFromVolume(density, body.GetVolume());
    body.ComputeInertia();
    *centreOffset = shape.m_centre;
    return object;
}

PhysObjDyn* CreateCompound(const NamedData& node, const Vec3& scale, Vec3* centreOffset)
{
    const char* const name = node.GetText("PhysicsMesh");
    const CompdObjCreationData* const data = PhysicsMgr::FindCompoundData(name);
    if (!data)
        return nullptr;
    PhysObjDyn* const object = PhysicsMgr::CreateDynamicObj(name, true, data, &scale);
    // Takes the scale out again: a position of 3 at scale 2 gives 1.5. An axis scaled to 0 gives 0
    // instead of dividing by it.
    for (int axis = 0; axis < 3; ++axis)
        (*centreOffset)[axis] = scale[axis] != 0 ? object->m_pBody->m_position[axis] / scale[axis] : 0;
    return object;
}
}

// Returns null if the type is unknown or its mesh or compound data is not found; centreOffset is
// then left untouched.
PhysObjDyn* CreatePhysicsObjectFromData(const NamedData& node, const char* name, const GDBHandle& owner,
                                        Vec3* centreOffset)
{
    Vec3 scale = { 1, 1, 1 };
    node.GetVector("Scale", &scale);
    const std::string_view type = node.GetText("PhysicsObjectType");

    PhysObjDyn* object = nullptr;
    if (type == "CompoundObject")
        object = CreateCompound(node, scale, centreOffset);
    else if (const std::optional<Shape> shape = ReadShape(node, type, scale))
        object = CreateSingleBody(node, name, *shape, centreOffset);
    if (object)
        object->m_owner = owner;
    return object;
}
