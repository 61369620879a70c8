/*
 * Keeps numbered models in a grid before the active camera while the shared switch Shown is on,
 * and hides them otherwise. Update places them after physics each frame, and ReadKeys takes a new
 * scale from live edits, which the next placing applies.
 */
#include "Entity/CameraFixedObject.h"

#include "Base/CommsMessageData.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cstdio>

namespace
{
constexpr float Ahead = 3;
constexpr float ColumnSpacing = 1.5f;

void PlaceBeforeCamera(CameraFixedObject& object)
{
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    int number;
    // The limit of nine digits keeps the number within an int. Without a camera or a matching name
    // the old matrix stays.
    if (!camera || std::sscanf(object.m_name.GetText(), "fixedcameraobject%9d", &number) != 1)
        return;
    // Number 5 gives column 2 and row 0: 2.25 across, -0.5 up and 3 ahead in camera space. The
    // object takes its place from the camera but not its turn.
    const int column = (number - 1) / 2;
    const int row = (number - 1) % 2;
    object.m_matrix = MatrixIdentity;
    for (int axis = 0; axis < 3; ++axis)
        object.m_matrix.m[axis][axis] = object.m_scale[axis];
    object.m_matrix.SetTranslation(
        camera->TransformPoint({ (column - 0.5f) * ColumnSpacing, row - 0.5f, Ahead }));
}

void Update(void* owner)
{
    CameraFixedObject& object = *static_cast<CameraFixedObject*>(owner);
    if (CameraFixedObject::Shown)
        PlaceBeforeCamera(object);
    object.m_pModel->m_visible = CameraFixedObject::Shown;
    object.m_pModel->SetTransform(object.m_matrix);
}

void ReadKeys(void* owner, NamedData* node)
{
    CameraFixedObject& object = *static_cast<CameraFixedObject*>(owner);
    if (node->StringEquals("Name", object.m_name))
        node->GetVector("Scale", &object.m_scale);
}

void Term(void* data)
{
    CameraFixedObject* const object = static_cast<CameraFixedObject*>(data);
    // Before FreeEntity, as the pointer lies in the entity.
    object->m_pModel->Release();
    FreeEntity(object);
}
}

bool CameraFixedObject::Create(const NamedData* node, GDBHandle* out)
{
    MessageHandlerTable::Register(TweakBool, &Shown);
    // Each new object hides all of them again.
    Shown = false;
    CameraFixedObject* const object = AllocEntity<CameraFixedObject>("Entity:CameraFixedObject");
    EntityFactory::AddEntity(node, object, &object->m_handle, Kind, Term);
    object->m_name = node->GetStringOrNull("Name");
    node->GetVector("Scale", &object->m_scale);
    object->m_pModel = CreateEntityModel(*node, object->m_matrix);
    object->m_pModel->m_visible = false;
    object->m_callbacks = { .m_pfnPostPhysicsUpdate = Update, .m_pfnLiveEdit = ReadKeys };
    return FinishEntity(object, out);
}
