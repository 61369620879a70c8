#include "Entity/Terrain.h"

#include "Entity/EntityRecord.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cstring>

static void Term(void* data)
{
    Terrain* const terrain = static_cast<Terrain*>(data);
    terrain->m_pModel->Release();
    FreeEntity(terrain);
}

bool Terrain::Create(const NamedData* node, GDBHandle* out)
{
    Terrain* const terrain = AllocEntity<Terrain>("Entity:Terrain");
    EntityFactory::AddEntity(node, terrain, &terrain->m_handle, Kind, Term);
    Matrix44 world = MatrixIdentity; // terrain is never turned
    world.SetTranslation(ReadPlacement(*node).GetTranslation());
    terrain->m_pModel = CreateEntityModel(*node, world);
    terrain->m_pModel->m_alwaysVisible = _stricmp(node->GetText("Cell"), "skybox") == 0;
    return FinishEntity(terrain, out);
}
