/*
 * Stands in the level as a model with an optional text. Create sets up the model and keeps the
 * node's text, and the update callback draws it while ShowLabels is on, so a change of the flag
 * also affects placeholders that already exist.
 */
#include "Entity/PlaceHolder.h"

#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "Entity/src/Props/PropParts.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"

namespace
{
void DrawLabel(void* owner)
{
    constexpr LabelStyle Style = {
        .m_height = 1.5f, .m_sizeAtOneMetre = 128, .m_smallest = 8, .m_largest = 24, .m_colour = 0xFFFFFFC8
    };
    const PlaceHolder& placeHolder = *static_cast<PlaceHolder*>(owner);
    if (PlaceHolder::ShowLabels && *placeHolder.m_pLabel)
        DrawPropLabel(placeHolder.m_pModel->m_world, Style, { placeHolder.m_pLabel });
}

void Term(void* data)
{
    PlaceHolder* const placeHolder = static_cast<PlaceHolder*>(data);
    // There is no test for null: this and DrawLabel both count on the model that Create made.
    placeHolder->m_pModel->Release();
    FreeEntity(placeHolder);
}
}

bool PlaceHolder::Create(const NamedData* node, GDBHandle* out)
{
    PlaceHolder* const placeHolder = AllocEntity<PlaceHolder>("Entity:PlaceHolder");
    EntityFactory::AddEntity(node, placeHolder, &placeHolder->m_handle, Kind, Term);
    // One flag serves all placeholders; each Create registers it again, at the same address.
    MessageHandlerTable::Register(TweakBool, &ShowLabels);
    placeHolder->m_pLabel = node->GetText("IWillBeA");

    const Matrix44 world = ReadPlacement(*node);
    placeHolder->m_pModel = CreateEntityModel(*node, world);
    EnterModel(*placeHolder->m_pModel, ReadCell(*node, world));
    SpPortalMgr::UpdateObject(&placeHolder->m_handle, world);
    placeHolder->m_callbacks.m_pfnUpdate = DrawLabel;
    return FinishEntity(placeHolder, out);
}
