/*
 * Gives each render state and shader constant an id, a name and a stretch of words in one shared
 * value layout. InitParams enters the render states first, each under its index in the state
 * table, and then the constants that the device layer sets itself. A value passed to
 * QueueGlobalParam waits in a buffer of that layout until ApplyQueuedParams hands it to SetParam.
 * Registration, lookups by name and the queue run under the lock from GetLock.
 */
#include "Base/Names.h"
#include "Base/Utils.h"
#include "gfx/Gfx.h"
#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <bitset>
#include <cstring>

namespace
{
constexpr int MaxParams = GfxContext::MaxParams;
constexpr std::uint32_t BonePaletteSize = 64 * 12;

NameTable s_names;
GfxParamInfo s_infos[MaxParams];
std::uint32_t s_offsets[MaxParams + 1]; // one more: where the next parameter will begin
GfxCommonParams s_common;

struct QueuedParams
{
    // A count and its values mean something only while the bit of their id is set here.
    std::bitset<MaxParams> m_pending;
    std::uint32_t m_counts[MaxParams];
    std::uint32_t m_values[Gfx::MaxParamWords];
} s_queued;

void Enter(std::int32_t id, const char* name, GfxParamKind kind, std::uint32_t size, std::uint32_t words)
{
    // Checked before any write, because an id of MaxParams would make the last line write past the
    // end of s_offsets.
    if (id >= MaxParams || s_offsets[id] + words > Gfx::MaxParamWords)
        FATAL("GFX:No room for shader constant %s", name);
    const bool fromMaterial = !StartsWith(name, "g_") && !StartsWith(name, "o_");
    s_names.Insert(name, id);
    s_infos[id] = { id, kind, fromMaterial, size };
    // A running sum: 16 words at offset 100 put the next parameter at 116.
    s_offsets[id + 1] = s_offsets[id] + words;
}
}

void Gfx::InitParams()
{
    s_names.Init("Gfx:ShaderConstNames", HEAP_MAIN, 1024, 1024, MaxParams, MaxParams);
    s_queued.m_pending.reset();
    for (int id = 0; id < GfxRenderStateCount; ++id)
    {
        // Set for nameless ids too, so that state n lies at word n without gaps; s_offsets[0]
        // keeps its static zero.
        s_offsets[id + 1] = id + 1;
        if (const char* name = GetRenderStateInfos()[id].m_pName)
            Enter(id, name, GFX_PARAM_NONE, 0, 1);
    }
    RegisterShaderConst("g_alpha_test_constants", GFX_PARAM_FLOAT, 4);
    s_common.m_worldViewProj = RegisterShaderConst("o_worldViewProj", GFX_PARAM_FLOAT, 16);
    s_common.m_world = RegisterShaderConst("o_world", GFX_PARAM_FLOAT, 12);
    s_common.m_viewInverse = RegisterShaderConst("o_viewInverse", GFX_PARAM_FLOAT, 12);
    s_common.m_view = RegisterShaderConst("o_view", GFX_PARAM_FLOAT, 16);
    s_common.m_projection = RegisterShaderConst("o_projection", GFX_PARAM_FLOAT, 16);
    s_common.m_palette = RegisterShaderConst("g_mtxPalette", GFX_PARAM_FLOAT, BonePaletteSize);
    s_common.m_lod = RegisterShaderConst("g_LOD", GFX_PARAM_FLOAT, 4);
}

void Gfx::TermParams()
{
    s_names.Free();
}

const GfxCommonParams& Gfx::GetCommonParams()
{
    return s_common;
}

// A known name keeps its id, kind and place. With shrink its size can only fall: 16 registered
// again as 12 gives size 12, while the capacity stays 16.
std::int32_t Gfx::RegisterShaderConst(const char* name, GfxParamKind kind, std::uint32_t size, bool shrink)
{
    SysLock lock(GetLock());
    std::int32_t id = s_names.Find(name);
    if (id == -1)
    {
        id = s_names.GetNextFreeIndex();
        Enter(id, name, kind, size, size);
    }
    else if (shrink && !StartsWith(name, "r_"))
        s_infos[id].m_size = std::min(s_infos[id].m_size, size);
    return id;
}

std::int32_t Gfx::FindShaderConst(const char* name)
{
    SysLock lock(GetLock());
    return s_names.Find(name);
}

const GfxParamInfo& Gfx::GetParamInfo(std::int32_t id)
{
    return s_infos[id];
}

const char* Gfx::GetParamName(std::int32_t id)
{
    SysLock lock(GetLock());
    return s_names.GetText(id);
}

std::uint32_t Gfx::GetParamOffset(std::int32_t id)
{
    return s_offsets[id];
}

std::uint32_t Gfx::GetParamCapacity(std::int32_t id)
{
    return s_offsets[id + 1] - s_offsets[id];
}

void Gfx::QueueGlobalParam(std::int32_t id, const void* value, std::uint32_t count)
{
    SysLock lock(GetLock());
    // Counts are in words; a longer value would run into the next parameter.
    count = std::min(count, GetParamCapacity(id));
    memcpy(&s_queued.m_values[s_offsets[id]], value, count * 4);
    s_queued.m_counts[id] = count;
    s_queued.m_pending.set(id);
}

void Gfx::ApplyQueuedParams()
{
    SysLock lock(GetLock());
    if (s_queued.m_pending.none())
        return;
    // Goes by id, not by order of queueing; of several values queued for one id the last one
    // counts.
    for (int id = 0; id < MaxParams; ++id)
        if (s_queued.m_pending[id])
            SetParam(id, &s_queued.m_values[s_offsets[id]], s_queued.m_counts[id]);
    s_queued.m_pending.reset();
}
