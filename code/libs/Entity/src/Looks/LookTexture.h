#pragma once

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

struct GfxTexture;

// The node's "Texture"; null without one, and when it is not loaded.
inline GfxTexture* FindLookTexture(const NamedData& node)
{
    return GameDB::FindData<GfxTexture>(RESTYPE_TEXTURE, node.GetStringText("Texture"));
}
