#include "Entity/PlaceHolder.h"

#include "Entity/EntityRecord.h"
#include "RenderMgr/RenderMgrModel.h"

static void Term(void* data)
{
    PlaceHolder* const placeHolder = static_cast<PlaceHolder*>(data);
    placeHolder->m_pModel->Release();
    FreeEntity(placeHolder);
}

bool PlaceHolder::Create(const NamedData* node, GDBHandle* out)
{
    PlaceHolder* const placeHolder = AllocEntity<PlaceHolder>("Entity:PlaceHolder");
    EntityFactory::AddEntity(node, placeHolder, &placeHolder->m_handle, Kind, Term);
    placeHolder->m_pModel = CreateEntityModel(*node, ReadPlacement(*node));
    return FinishEntity(placeHolder, out);
}
