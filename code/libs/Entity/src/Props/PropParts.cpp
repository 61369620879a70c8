/*
 * Helpers shared by props. A static body enters the world in two steps, created with simulation
 * off and then entered, so a prop can finish setting it up in between. The others look up effect
 * data and draw debug labels.
 */
#include "Entity/src/Props/PropParts.h"

#include "Base/Names.h"
#include "GameUtils/DebugShapes.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cstring>

StaticObj* CreateStaticBody(const char* mesh, const GDBHandle& owner, int collisionGroup,
                            const Matrix44& world)
{
    if (!*mesh)
        return nullptr;
    StaticObj* const body = PhysicsMgr::CreateStaticObjOfMesh(mesh, false);
    body->m_owner = owner;
    body->m_collisionGroup = collisionGroup;
    body->m_simulationEnabled = false;
    body->SetTransform(world);
    return body;
}

void EnterStaticBody(StaticObj* body, int cell, bool atRoot)
{
    SpPortalMgr::AddObject(&body->m_handle, cell, body->m_transform);
    body->m_simulationEnabled = body->m_insertAtBuild = true;
    PhysicsMgr::AddToQuadTree(body, atRoot);
    // Falls back to the root if the first attempt left the body outside the tree.
    if (!body->m_inQuadTree)
        PhysicsMgr::AddToQuadTree(body, true);
}

const NamedData* FindEffectNode(const char* name)
{
    // The name may be empty but not null, as its first character is read.
    return *name && !NameKey(name).IsNone() ? LevelMgr::FindActiveNamedData(name) : nullptr;
}

void DrawPropLabel(const Matrix44& world, const LabelStyle& style, std::initializer_list<const char*> lines)
{
    const RenderCamera& camera = RenderMgr::GetCamera();
    const Vec3 point = world.GetTranslation() + WorldUp * style.m_height;
    Vec3 place;
    // The depth test must come before the division. With 40 pixels at one metre, depth 4 gives 10,
    // which a smallest size of 10 already leaves out.
    if (!WorldToScreen(camera.m_projection, camera.m_view, &place, point, false) || place.z <= 0 ||
        style.m_sizeAtOneMetre / place.z <= style.m_smallest)
        return;
    const int size = static_cast<int>(std::min(style.m_sizeAtOneMetre / place.z, style.m_largest));
    int y = static_cast<int>(place.y);
    for (const char* const line : lines)
    {
        const int indent = style.m_centred ? static_cast<int>(strlen(line)) * size / 2 : 0;
        PlaceDebugText(static_cast<int>(place.x) - indent, y, style.m_colour, size);
        // Passed as an argument, so a percent sign in the label is printed as it is.
        GfxFont::Printf("%s", line);
        y += size;
    }
}
