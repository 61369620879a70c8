#pragma once

#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"

struct GfxTexture;

// The node's "Texture"; null without one, and when it is not loaded.
inline GfxTexture* FindLookTexture(const NamedData& node)
{
    const char* const name = node.GetStringText("Texture");
    GDBHandle texture;
    return name && GameDB::Find(RESTYPE_TEXTURE, name, &texture)
               ? static_cast<GfxTexture*>(GameDB::GetData(&texture))
               : nullptr;
}
