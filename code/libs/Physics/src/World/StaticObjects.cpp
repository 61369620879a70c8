// The quad tree changes under the database's lock: the loading screen asks for the cells of its models while
// the loading thread is at work here.
#include "Base/SysMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/PolySoup.h"
#include "Physics/src/Contacts/ContactList.h"
#include "Physics/src/World/PhysObjects.h"
#include "Physics/src/World/SpatialQuadTree.h"

#include <cstring>
#include <new>

// Old contacts and the tree entry are both found through the world box, so they are removed while
// the old transform is still in place. The calls below take the same lock again, so the mutex has
// to allow nested locking by one thread.
void StaticObj::SetTransform(const Matrix44& transform)
{
    const SysLock lock(GameDB::GetMutex());
    if (m_wasObstacle && transform != m_transform)
        ContactList::RemoveWorldContacts(GetWorldBox());
    // RemoveFromQuadTree clears the flag, so it is saved first.
    const bool wasInTree = m_inQuadTree;
    PhysicsMgr::RemoveFromQuadTree(this);

    m_transform = transform;
    MatrixInverse(&m_inverseTransform, transform);

    if (wasInTree)
        PhysicsMgr::AddToQuadTree(this, m_atRoot);
    // This sets m_atRoot too, so the object stays at the root on later moves, even if it comes
    // back within the tree's box.
    if (wasInTree && !m_inQuadTree) // it has left the tree's box
        PhysicsMgr::AddToQuadTree(this, true);
}

void StaticObj::RefreshMeshTransform() const
{
    if (!m_pMesh || !m_pMesh->IsPlaced())
        return;
    m_pMesh->m_pBatches->m_world = m_transform;
    m_pMesh->m_pBatches->m_inverse = m_inverseTransform;
}

// The mesh works out the box from its own matrices, so this object's are copied into it first. The
// object must have a mesh.
Box StaticObj::GetWorldBox() const
{
    RefreshMeshTransform();
    return m_pMesh->GetWorldBox();
}

StaticObj* PhysicsMgr::CreateStaticObj(const char* name, bool insertAtBuild)
{
    StaticObj* const object =
        new (MemMgr::AllocChecked(sizeof(StaticObj), "PhysicsMgr:StaticObj", HEAP_LOCATION)) StaticObj;
    object->m_insertAtBuild = insertAtBuild;
    RegisterObject(object, name);
    return object;
}

PolySoup* PhysicsMgr::AttachPolySoup(StaticObj* object, const char* mesh)
{
    return object->m_pMesh = GameDB::FindData<PolySoup>(RESTYPE_POLYSOUP, mesh);
}

StaticObj* PhysicsMgr::CreateStaticObjOfMesh(const char* mesh, bool insertAtBuild)
{
    const char* const slash = strrchr(mesh, '/');
    StaticObj* const object = CreateStaticObj(slash ? slash + 1 : mesh, insertAtBuild);
    AttachPolySoup(object, mesh);
    return object;
}

void PhysicsMgr::DestroyStaticObj(StaticObj* object)
{
    // Both removals need the object's mesh and transform, so they come before it is freed.
    if (object->m_wasObstacle)
        ContactList::RemoveWorldContacts(object->GetWorldBox());
    RemoveFromQuadTree(object);
    GameDB::Remove(&object->m_handle);
    MemMgr::Free(object, HEAP_LOCATION);
}

void PhysicsMgr::BuildQuadTree()
{
    const SysLock lock(GameDB::GetMutex());
    if (g_staticTree.IsBuilt())
        return;
    // Objects that are not inserted at build count towards the bounds as well, so they fit if they
    // are added later without having moved.
    Bounds world;
    ForEachObject<StaticObj>(
        [&](const StaticObj& object)
        {
            if (object.m_pMesh)
                world.Add(object.GetWorldBox());
        });
    g_staticTree.Init(world, GameDB::GetEntries(RESTYPE_PHYSOBJ_STATIC).GetCount());
    ForEachObject<StaticObj>(
        [](StaticObj& object)
        {
            if (object.m_insertAtBuild)
                AddToQuadTree(&object);
        });
}

void PhysicsMgr::DiscardQuadTree()
{
    const SysLock lock(GameDB::GetMutex());
    g_staticTree.Term();
    // A flag left set would make the next RemoveFromQuadTree search a tree that has no root.
    ForEachObject<StaticObj>([](StaticObj& object) { object.m_inQuadTree = false; });
}

void PhysicsMgr::AddToQuadTree(StaticObj* object, bool atRoot)
{
    const SysLock lock(GameDB::GetMutex());
    // Taking the object out first keeps it from being listed twice. Without a tree or a mesh it
    // then simply stays out.
    RemoveFromQuadTree(object);
    if (!g_staticTree.IsBuilt() || !object->m_pMesh)
        return;
    object->m_atRoot = atRoot;
    if (atRoot)
        g_staticTree.InsertAtRoot(object);
    // Stays false when the box does not fit the root; SetTransform relies on that to fall back to
    // the root.
    object->m_inQuadTree = atRoot || g_staticTree.Insert(object, object->GetWorldBox());
}

void PhysicsMgr::RemoveFromQuadTree(StaticObj* object)
{
    const SysLock lock(GameDB::GetMutex());
    if (std::exchange(object->m_inQuadTree, false))
        g_staticTree.Remove(object, object->GetWorldBox());
}

void PhysicsMgr::OnPolySoupLoad(GDBResType type, const char* name, void* data, int)
{
    PolySoup* const mesh = static_cast<PolySoup*>(data);
    // Fixup comes before the mesh is registered, so a lookup by name cannot find it half prepared.
    mesh->Fixup();
    GameDB::Add(&mesh->m_handle, type, name, mesh);
}

void PhysicsMgr::OnPolySoupUnload(GDBResType, const char*, void* data, int)
{
    GameDB::Remove(&static_cast<PolySoup*>(data)->m_handle);
}
