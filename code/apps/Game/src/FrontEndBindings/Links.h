#pragma once

#include "Base/Math.h"
#include "ceFrontEnd/CeGameLink.h"

// What the sources of the bindings share.

// The link that an object is, when it is one and is bound.
inline CeGameLink* AsBoundLink(CeObject* object)
{
    CeGameLink* const link =
        object && object->m_type == CE_OBJECT_MODEL ? static_cast<CeGameLink*>(object) : nullptr;
    return link && link->m_pBound ? link : nullptr;
}

// The kind of a link tells the type of its entity.
template<class Entity>
Entity* GetBound(const CeGameLink& link)
{
    return static_cast<Entity*>(link.m_pBound.Get());
}

// From the game's space to the front end's, and back.
Matrix44 MirrorInZ(const Matrix44& matrix);

// For the kinds that stand for render parameters; nothing for others.
void ApplyRenderLink(CeGameLink& link);
