/*
 * Turns the stored form of a material into one that can be applied quickly, and applies it.
 * ResolveParams replaces name indices by parameter ids, points constants at their values and adds
 * what the shaders read but the material lacks. It also records in m_stateMask which render states
 * the material sets. Apply needs that work done; it hands textures and constants to Gfx and
 * reports the states it covered, so that the caller can reset the others.
 */
#include "gfx/GfxMtl.h"

#include "Base/Names.h"
#include "Base/Utils.h"
#include "gfx/GfxShader.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr char Prefix[] = "sp:";

// The parameter that a stored name stands for, or null for one that is no parameter.
const char* GetParamName(const NameTable& names, std::int32_t index)
{
    const char* const name = names.GetText(index);
    // "sp:t_colour" gives "t_colour"; a name without the prefix gives null.
    return name && StartsWith(name, Prefix) ? name + strlen(Prefix) : nullptr;
}

// Textures that are mostly seen at an angle.
std::uint32_t GetAnisotropy(const char* param, std::uint32_t otherwise)
{
    // Compares the beginning, so numbered names such as "t_colour2" match as well. A match
    // overrides the value stored with the material.
    if (StartsWith(param, "t_colour"))
        return 3;
    if (StartsWith(param, "t_normal") || StartsWith(param, "t_detail"))
        return 2;
    return otherwise;
}
}

std::byte* GfxMtl::ResolveParams(std::byte* values, const NameTable& names, MemHeapId heap)
{
    // Both arrays have a fixed size, and the loops below trust the counts.
    if (m_samplerCount > MaxSamplers || m_constCount > MaxConsts)
        FATAL("GFX:Material with %u textures and %u constants", m_samplerCount, m_constCount);
    m_cullMode = GFX_CULL_NONE;
    m_stateMask = 0;
    // Loaded first, because CompleteParams goes through the bindings of the shaders at the end.
    for (GfxShaderSet* set : { m_pShaderSet.Get(), m_pRigidShaderSet.Get() })
        if (set)
            set->Load(names, heap);

    for (std::uint32_t i = 0; i < m_samplerCount; ++i)
    {
        GfxSamplerEntry& entry = m_samplers[i];
        const char* const param = GetParamName(names, entry.m_param);
        if (!param)
        {
            // Apply skips entries with a negative id.
            entry.m_param = -1;
            continue;
        }
        // From here on m_param is an id and no longer a name index, so a material can be resolved
        // just once.
        entry.m_param = Gfx::RegisterShaderConst(param, GFX_PARAM_TEXTURE, 1);
        entry.m_sampler.m_maxAnisotropy = GetAnisotropy(param, entry.m_sampler.m_maxAnisotropy);
        if (!entry.m_pTexture)
            entry.m_pTexture = Gfx::GetDefaultSamplerEntry().m_pTexture;
        else if (!entry.m_pTexture->m_pOs)
            entry.m_pTexture->CreateFromMemory();
    }

    for (std::uint32_t i = 0; i < m_constCount; ++i)
    {
        GfxMtlConst& entry = m_consts[i];
        const char* const param = GetParamName(names, entry.m_param);
        if (!param)
        {
            entry.m_param = -1;
            continue;
        }
        entry.m_param = Gfx::RegisterShaderConst(param, entry.m_kind, entry.m_size);
        // Points into the caller's block without copying, so that block has to live as long as the
        // material.
        entry.m_pValue = values;
        if (entry.m_param < GfxRenderStateCount)
        {
            // Ids below GfxRenderStateCount are render states. Their stored value is translated in
            // place, so Apply can pass it on as it is.
            std::uint32_t* const state = reinterpret_cast<std::uint32_t*>(values);
            *state = Gfx::TranslateStoredState(entry.m_param, *state);
            NoteState(entry.m_param, *state);
        }
        // Sizes count units of 4 bytes: a constant of size 4 moves on by 16.
        values += entry.m_size * 4;
    }

    if (const GfxShaderSet* set = m_pShaderSet)
    {
        for (std::uint32_t i = 0; i < set->m_techniqueCount; ++i)
            for (std::uint32_t j = 0; j < set->m_pTechniques[i].m_passCount; ++j)
            {
                CompleteParams(set->m_pTechniques[i].m_pPasses[j].m_vertex);
                CompleteParams(set->m_pTechniques[i].m_pPasses[j].m_pixel);
            }
        CompleteParams(set->m_extra);
    }
    return values;
}

bool GfxMtl::HasParam(std::int32_t param) const
{
    // Looks through entries added by CompleteParams too, so a parameter read by several shaders is
    // added once.
    const auto isParam = [param](const auto& entry) { return entry.m_param == param; };
    return std::any_of(m_samplers, m_samplers + m_samplerCount, isParam) ||
           std::any_of(m_consts, m_consts + m_constCount, isParam);
}

void GfxMtl::NoteState(std::int32_t state, std::uint32_t value)
{
    // One bit for each state, so state ids have to stay below 64.
    m_stateMask |= 1ull << state;
    if (state == r_cullMode)
        m_cullMode = value;
}

// Adds what the shader reads of the material and the material does not give: the shader's own default or, for
// a texture, the texture that stands in for missing ones.
void GfxMtl::CompleteParams(const GfxShader& shader)
{
    for (std::uint32_t i = 0; i < shader.m_bindingCount; ++i)
    {
        const GfxShaderBinding& binding = shader.m_bindings[i];
        const GfxParamInfo& info = Gfx::GetParamInfo(binding.m_param);
        const bool isState = binding.m_param < GfxRenderStateCount;
        // Skips what is not the material's business, being neither a render state nor marked as
        // coming from it, and what it already has.
        if ((!isState && !info.m_fromMaterial) || HasParam(binding.m_param))
            continue;
        if (info.m_kind == GFX_PARAM_TEXTURE)
        {
            if (m_samplerCount == MaxSamplers)
                FATAL("GFX:Material without room for texture %s", Gfx::GetParamName(binding.m_param));
            // Copies the whole default entry, sampler settings included, and then gives it the id
            // of this texture.
            m_samplers[m_samplerCount] = Gfx::GetDefaultSamplerEntry();
            m_samplers[m_samplerCount++].m_param = binding.m_param;
        }
        else if (binding.m_pDefault)
        {
            if (m_constCount == MaxConsts)
                FATAL("GFX:Material without room for constant %s", Gfx::GetParamName(binding.m_param));
            // Refers to the default inside the shader, which must therefore stay loaded while the
            // material is in use. A constant without a default is left out.
            m_consts[m_constCount++] = { binding.m_param, info.m_kind, info.m_fromMaterial, info.m_size,
                                         binding.m_pDefault };
            if (isState)
                NoteState(binding.m_param, *static_cast<const std::uint32_t*>(binding.m_pDefault.Get()));
        }
    }
}

std::uint64_t GfxMtl::Apply(std::uint64_t stateMask) const
{
    for (std::uint32_t i = 0; i < m_samplerCount; ++i)
        if (m_samplers[i].m_param >= 0)
            Gfx::SetTexture(m_samplers[i].m_param, &m_samplers[i]);
    for (std::uint32_t i = 0; i < m_constCount; ++i)
    {
        const GfxMtlConst& entry = m_consts[i];
        if (entry.m_param < 0)
            continue;
        // Plain constants are set whatever the mask says. The comparison comes first so that their
        // larger ids do not reach the shift.
        if (entry.m_param >= GfxRenderStateCount || (stateMask >> entry.m_param & 1))
            Gfx::SetParam(entry.m_param, entry.m_pValue, entry.m_size);
    }
    // With states 0 and 3 in the material and 3 and 5 in the mask, this returns bit 3, and the
    // caller sees that state 5 was not set.
    return m_stateMask & stateMask;
}
