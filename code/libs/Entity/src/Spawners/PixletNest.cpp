/*
 * Keeps a model with a box body that can be destroyed by hits. Create takes the size of the body
 * from the model and registers both body and target at the same m_matrix. Each Update puts the
 * body back there, takes the waiting hits off m_health, and ends the nest once nothing is left.
 */
#include "Entity/PixletNest.h"

#include "Entity/EntityRecord.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Spells/HitMessage.h"

namespace
{
constexpr float InverseMass = 0.01f;

void Term(void* owner)
{
    PixletNest* const nest = static_cast<PixletNest*>(owner);
    nest->m_pModel->Release();
    PhysicsMgr::DestroyBVHObj(nest->m_pBody);
    TargetMgr::UnregisterTarget(&nest->m_handle);
    FreeEntity(nest);
}

void Update(void* owner)
{
    PixletNest& nest = *static_cast<PixletNest*>(owner);
    nest.m_pBody->MoveTo(nest.m_matrix); // what touches it pushes it
    for (HitMessage hit; ReceiveHit(&nest.m_handle, &hit);)
        nest.m_health = hit.m_spellType == SPELL_PIXLETBANE ? 0 : nest.m_health - hit.m_bodyDamage;
    // Term frees the nest, so nothing may touch it after this.
    if (nest.m_health <= 0)
        Term(&nest);
}

void CreateBody(PixletNest& nest, const char* name, int cell)
{
    BVHObj* const body = nest.m_pBody = PhysicsMgr::CreateBVHObj(name, false);
    body->m_owner = nest.m_handle;
    body->m_infiniteMass = false;
    body->m_inverseMass = InverseMass;
    // The shape is read as three floats from x on, so y and z must follow it directly in memory.
    body->SetShape(PRIM_BOX, &nest.m_bodyHalfExtents.x);
    body->MoveTo(nest.m_matrix);
    SpPortalMgr::AddObject(&body->m_handle, cell, nest.m_matrix);
}
}

bool PixletNest::Create(const NamedData* node, GDBHandle* out)
{
    PixletNest* const nest = AllocEntity<PixletNest>("Entity:PixletNest");
    EntityFactory::AddEntity(node, nest, &nest->m_handle, Kind, Term);
    nest->m_matrix = ReadPlacement(*node);
    nest->m_health = node->GetFloat("Health");
    // Made without a placement so that its box can be measured along its own axes; the body gets
    // its rotation from MoveTo, and a box measured after turning would count it twice.
    nest->m_pModel = CreateEntityModel(*node, MatrixIdentity);
    nest->m_bodyHalfExtents = nest->m_pModel->m_box[0].m_half; // before it is turned
    nest->m_pModel->SetTransform(nest->m_matrix);
    const int cell = ReadCell(*node, nest->m_matrix);
    EnterModel(*nest->m_pModel, cell);
    CreateBody(*nest, node->GetText("Name"), cell);
    nest->m_target = { .m_pOwner = nest, .m_pHealth = &nest->m_health, .m_pTransform = &nest->m_matrix };
    TargetMgr::RegisterTarget(&nest->m_handle, &nest->m_target, TargetCategory::Evil);
    nest->m_callbacks = { .m_pfnUpdate = Update };
    return FinishEntity(nest, out);
}
