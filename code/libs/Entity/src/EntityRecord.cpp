/*
 * Helpers that turn an entity's level data into matrices, render models, cells and reference
 * lists. Scale lives in the lengths of matrix rows 0 to 2, so ScaleAxes multiplies it in and
 * WithoutScale takes it out by normalizing them.
 */
#include "Entity/EntityRecord.h"

#include "GameDB/NamedDataItems.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrModel.h"

Matrix44 ReadPlacement(const NamedData& node)
{
    Vec3 position = {};
    Quat rotation = QuatIdentity;
    node.GetVector("Position", &position);
    node.GetQuaternion("Rotation", &rotation);
    Matrix44 matrix;
    MatrixFromQuatPos(&matrix, rotation, position);
    return matrix;
}

// Multiplies what is already there: a scale of { 2, 1, 1 } doubles row 0, and a second call would
// make it four times as long.
void ScaleAxes(Matrix44* matrix, const Vec3& scale)
{
    for (int axis = 0; axis < 3; ++axis)
        matrix->SetRow(axis, matrix->GetRow(axis) * scale[axis]);
}

Matrix44 ReadScaledPlacement(const NamedData& node, Vec3* scale)
{
    *scale = { 1, 1, 1 };
    node.GetVector("Scale", scale);
    Matrix44 placement = ReadPlacement(node);
    ScaleAxes(&placement, *scale);
    return placement;
}

Matrix44 WithoutScale(Matrix44 matrix)
{
    for (int axis = 0; axis < 3; ++axis)
        matrix.SetRow(axis, matrix.GetRow(axis).Normalized());
    return matrix;
}

RenderMgrModel* CreateEntityModel(const NamedData& node, const Matrix44& world)
{
    return CreateEntityModel(node.GetText("RenderMesh"), world);
}

RenderMgrModel* CreateEntityModel(const char* mesh, const Matrix44& world)
{
    RenderMgrModel* const model = RenderMgr::CreateModel(mesh);
    // An empty mesh name is passed on as null.
    model->SetMesh(*mesh ? mesh : nullptr);
    model->SetTransform(world);
    return model;
}

std::span<NameKey> ReadReferences(const char* list)
{
    const NamedData* const node = LevelMgr::FindActiveNamedData(list);
    // A missing list counts as 0 items, so the loop below does not touch the null node.
    const std::span<NameKey> names = AllocArray<NameKey>(node ? CountItems(*node, "Reference") : 0, list);
    for (std::size_t i = 0; i < names.size(); ++i)
        names[i] = node->GetStringOrNull(NameKey::MakeIndexed("Reference", static_cast<int>(i)));
    return names;
}

int ReadCell(const NamedData& node, const Matrix44& world)
{
    return SpPortalMgr::GetNamedCell(node.GetText("Cell", nullptr), world.GetTranslation());
}

// Takes the matrix stored in the model, so the model's transform must be set before.
void EnterModel(const RenderMgrModel& model, int cell)
{
    SpPortalMgr::AddObject(&model.m_handle, cell, model.m_world);
}
