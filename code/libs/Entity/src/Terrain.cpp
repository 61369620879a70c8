/*
 * Builds a piece of terrain from level data: a model, collision if a mesh is named, and the
 * navigation grids that go with it. Create works out one Placement, a position and a cell, and
 * each part is entered with it, so they all belong to the same cell. The parts are made once the
 * terrain has its handle, which the collision takes as its owner. Term gives back the model and
 * the collision.
 */
#include "Entity/Terrain.h"

#include "Entity/EntityRecord.h"
#include "GameDB/NamedDataItems.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"

#include <cstring>

namespace
{
// Where all that belongs to a piece of terrain goes.
struct Placement
{
    Matrix44 m_world;
    int m_cell;

    // In a location with cells, a name that is none of theirs leaves a thing out of all of them.
    void Enter(const GDBHandle& object) const
    {
        SpPortalMgr::AddObject(&object, m_cell, m_world);
        // The object is added first in any case, and taken out again if the cell is the outside
        // one although the location has cell data.
        if (GDBEntry* const entry = GameDB::GetEntry(&object);
            entry && m_cell == CELL_OUTSIDE && SpPortalMgr::HasData())
            SpPortalMgr::RemoveObject(entry);
    }
};

StaticObj* CreateCollision(const char* mesh, const GDBHandle& owner, const Placement& placement)
{
    StaticObj* const collision = PhysicsMgr::CreateStaticObjOfMesh(mesh, true);
    collision->m_owner = owner;
    collision->SetTransform(placement.m_world);
    placement.Enter(collision->m_handle);
    return collision;
}

void EnterNavigationGrids(const NamedData& node, const Placement& placement)
{
    const auto enter = [&](const NameKey& key)
    {
        constexpr std::size_t LongestPlaceholder = 8; // a grid's name is a path, and longer
        const char* const name = node.GetText(key);
        // A name of 8 characters is skipped without a search, one of 9 is looked up. A grid that
        // isn't found is passed over.
        if (GDBHandle grid;
            strlen(name) > LongestPlaceholder && GameDB::Find(RESTYPE_NAVMESHGRID, name, &grid))
            placement.Enter(grid);
    };
    // The key may hold a single name or numbered ones, so both forms are tried.
    enter("NavigationMesh");
    for (int i = 0, count = CountItems(node, "NavigationMesh"); i < count; ++i)
        enter(NameKey::MakeIndexed("NavigationMesh", i));
}

void Update(void* data)
{
    // Hides the model while navigation is being drawn, so that it doesn't cover the drawing.
    if (NavMgr::GetDebugSettings().m_mode != NavDrawMode::Off)
        static_cast<Terrain*>(data)->m_pModel->m_visible = false;
}

void Term(void* data)
{
    Terrain* const terrain = static_cast<Terrain*>(data);
    terrain->m_pModel->Release();
    // Collision is optional, whereas Create gives every terrain a model.
    if (terrain->m_pCollision)
        PhysicsMgr::DestroyStaticObj(terrain->m_pCollision);
    FreeEntity(terrain);
}
}

bool Terrain::Create(const NamedData* node, GDBHandle* out)
{
    Terrain* const terrain = AllocEntity<Terrain>("Entity:Terrain");
    EntityFactory::AddEntity(node, terrain, &terrain->m_handle, Kind, Term);

    const char* const cellName = node->GetText("Cell");
    Placement placement = { MatrixIdentity, SpPortalMgr::FindCell(cellName) }; // terrain is never turned
    // Only the translation is taken over; a rotation in the data has no effect.
    placement.m_world.SetTranslation(ReadPlacement(*node).GetTranslation());

    terrain->m_pModel = CreateEntityModel(*node, placement.m_world);
    // The comparison ignores case, so "SkyBox" counts as well.
    terrain->m_pModel->m_alwaysVisible = _stricmp(cellName, "skybox") == 0;
    placement.Enter(terrain->m_pModel->m_handle);
    if (const char* const mesh = node->GetText("CollisionMesh"); *mesh)
        terrain->m_pCollision = CreateCollision(mesh, terrain->m_handle, placement);
    EnterNavigationGrids(*node, placement);

    terrain->m_callbacks.m_pfnUpdate = Update;
    return FinishEntity(terrain, out);
}
