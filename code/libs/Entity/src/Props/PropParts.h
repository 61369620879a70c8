#pragma once

#include "Physics/Intersect.h"
#include "RenderMgr/RenderMgrModel.h"
#include "gfx/GfxMesh.h"

#include <initializer_list>
#include <span>

struct NamedData;
struct StaticObj;

// What several types of props do alike with their models, bodies and effects.

// In the order of the model's flags of visibility.
template<class Visit>
void ForEachMesh(const RenderMgrModel& model, Visit visit)
{
    if (const GfxMeshSet* const set = model.m_pMeshSet)
        for (const GfxMeshGroup& group : std::span(set->m_pGroups.Get(), set->m_groupCount))
            for (GfxMesh* const mesh :
                 std::span(group.m_pMeshList->m_pMeshes.Get(), group.m_pMeshList->m_meshCount))
                visit(*mesh);
}

// Outside the world until it is entered. Null without a name.
StaticObj* CreateStaticBody(const char* mesh, const GDBHandle& owner, int collisionGroup,
                            const Matrix44& world);
// Whether or not the quad tree is built yet, and wherever the body lies.
void EnterStaticBody(StaticObj* body, int cell, bool atRoot = false);

// The aim point of a target whose record has its place in m_matrix.
template<class Entity>
bool GetOwnerPosition(void* owner, Vec3* out)
{
    *out = static_cast<Entity*>(owner)->m_matrix.GetTranslation();
    return true;
}

// The level data of that name; null for none, and for "None".
const NamedData* FindEffectNode(const char* name);

// Debug text above a prop, which grows as the camera comes nearer.
struct LabelStyle
{
    float m_height;
    float m_sizeAtOneMetre; // in pixels, as the next two
    float m_smallest;       // a smaller one is left out
    float m_largest;
    std::uint32_t m_colour; // ARGB
    bool m_centred = false;
};
void DrawPropLabel(const Matrix44& world, const LabelStyle& style, std::initializer_list<const char*> lines);
