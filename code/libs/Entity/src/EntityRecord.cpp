#include "Entity/EntityRecord.h"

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

RenderMgrModel* CreateEntityModel(const NamedData& node, const Matrix44& world)
{
    const char* const mesh = node.GetText("RenderMesh");
    RenderMgrModel* const model = RenderMgr::CreateModel(mesh);
    model->SetMesh(mesh);
    model->SetTransform(world);
    return model;
}
