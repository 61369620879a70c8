/*
 * Writes shader sets into a pack, with a table of techniques that point to passes and on to vertex
 * and pixel bytecode. AddShaderSet stores one set as separate parts that refer to each other by
 * name. AddMaterialShaders looks up the named materials in its tables and hands them to
 * AddMaterialSet, which calls AddShaderSet once for rigid and once for skinned meshes.
 */
#include "SampleData/Formats/ShaderData.h"

#include "RenderMgr/shaders/compiled/Material.h"
#include "RenderMgr/shaders/compiled/Water.h"
#include "gfx/GfxShader.h"

#include <map>

// Makes one part for the technique list, one for each technique's pass and one for each different
// bytecode, then the resource that refers to the list. The rigid "plain" set has 11 techniques, 8
// different pixel shaders and 1 vertex shader, so it takes 1 + 11 + 9 = 21 parts.
void AddShaderSet(PackWriter& pack, const std::string& name, const std::vector<TechniqueData>& techniques)
{
    const std::string owner = "SHDR/" + name;
    // The key is the address of the bytecode, not its content, so equal code in two arrays would
    // be stored twice. The map lasts for one call, so two sets do not share their code parts.
    std::map<const std::uint32_t*, std::string> codes; // each once
    const auto referToCode = [&](PackPart& part, GfxShader& shader, std::span<const std::uint32_t> bytecode)
    {
        std::string& code = codes[bytecode.data()];
        // An empty name means that the map has just made the entry and the code still has to be
        // added.
        if (code.empty())
        {
            PackPart added = pack.AddPart(owner);
            added.m_data.AddCopy(bytecode);
            code = added.m_name;
        }
        part.m_data.Refer(shader.m_pBytecode, code);
    };

    // This part stays open while the loop adds others and is written to in between, so AddPart
    // must leave the data of earlier parts in place.
    PackPart list = pack.AddPart(owner);
    const Place<GfxTechnique> first = list.m_data.Add<GfxTechnique>(techniques.size());
    for (std::size_t i = 0; i < techniques.size(); ++i)
    {
        PackPart part = pack.AddPart(owner);
        const Place<GfxPass> pass = part.m_data.Add<GfxPass>();
        part.m_data[pass].m_vertex.m_kind = GFX_SHADER_VERTEX;
        part.m_data[pass].m_pixel.m_kind = GFX_SHADER_PIXEL;
        referToCode(part, part.m_data[pass].m_vertex, techniques[i].m_vertexShader);
        referToCode(part, part.m_data[pass].m_pixel, techniques[i].m_pixelShader);

        // Looked up by place for each technique; first + i is the slot reserved for it in the
        // list, which keeps the order of the input.
        GfxTechnique& technique = list.m_data[first + i];
        technique.m_passCount = 1;
        technique.m_variant = techniques[i].m_variant;
        list.m_data.Refer(technique.m_pPasses, part.m_name);
        list.m_data.Refer(technique.m_name, techniques[i].m_name);
        pack.AddBasicName(techniques[i].m_name);
    }

    DataBlock& data = pack.Add(RESTYPE_SHADER, name);
    const Place<GfxShaderSet> set = data.Add<GfxShaderSet>();
    data[set].m_techniqueCount = static_cast<std::uint32_t>(techniques.size());
    data.Refer(data[set].m_pTechniques, list.m_name);
}

namespace
{
struct PixelShader
{
    const char* m_pTechnique;
    std::span<const std::uint32_t> m_code;
};

// An entry that gives just the pixel shaders gets the two standard vertex shaders. Only "flapping"
// replaces them.
struct MaterialShaders
{
    std::span<const PixelShader> m_pixelShaders;
    std::span<const std::uint32_t> m_rigid = Shaders::MaterialVS;
    std::span<const std::uint32_t> m_skinned = Shaders::SkinnedMaterialVS;
};

// For rigid and for skinned meshes.
void AddMaterialSet(PackWriter& pack, const std::string& name, const MaterialShaders& shaders)
{
    for (const bool skinned : { false, true })
    {
        std::vector<TechniqueData> techniques;
        // Both sets get the same techniques and pixel shaders and differ in the vertex shader
        // alone. "plain" gives the sets "plain" and "plain_skinned".
        for (const PixelShader& shader : shaders.m_pixelShaders)
            techniques.push_back(
                { shader.m_pTechnique, skinned ? shaders.m_skinned : shaders.m_rigid, shader.m_code });
        AddShaderSet(pack, skinned ? name + "_skinned" : name, techniques);
    }
}
}

void AddMaterialShaders(PackWriter& pack, const std::vector<std::string>& names)
{
    using namespace Shaders;
    // Main and MainLAB have to stay the first two entries, because the wrinkled table below skips
    // them by position.
    static const PixelShader Plain[] = {
        { "Main", PlainPS },
        { "MainLAB", PlainLabPS },
        { "ColourTex", ColourTexPS },
        { "VertexColour", VertexColourPS },
        { "PerspDepth", DepthPS },
        { "ShadowmapDepth", DepthPS },
        { "ShadowmapDepth_Opaque", DepthPS },
        { "LP_NxyzE", PlainNormalClippedPS },
        { "LP_NxyzE_Opaque", PlainNormalPS },
        { "LP_NxyzBlend", NormalBlendPS },
        { "Unsupported", ColourTexPS },
    };
    // Several techniques ending in LAB use the same code as their plain namesake. MainLAB and
    // AllLighting_LAB have shaders of their own.
    static const PixelShader Detailed[] = {
        { "Main", DetailedPS },
        { "MainLAB", DetailedLabPS },
        { "ColourTex", ColourTexPS },
        { "WorldSpaceNormal", WorldSpaceNormalPS },
        { "WorldSpaceNormal_LAB", WorldSpaceNormalPS },
        { "SpecAndReflMaskTex", SpecAndReflMaskTexPS },
        { "SpecExpReflClarityTex", SpecExpReflClarityTexPS },
        { "DetailTex", DetailTexPS },
        { "AmbientOcclusionTex", AmbientOcclusionTexPS },
        { "BakedShadowTex", BakedShadowTexPS },
        { "VertexColour", VertexColourPS },
        { "StaticLighting", StaticLightingPS },
        { "StaticLighting_LAB", StaticLightingPS },
        { "Rim", RimPS },
        { "SpecAndReflFresnel", SpecAndReflFresnelPS },
        { "SpecAndRefl", SpecAndReflPS },
        { "SpecAndRefl_LAB", SpecAndReflPS },
        { "NDotLDiffuseLighting", NDotLDiffuseLightingPS },
        { "NDotLDiffuseLighting_LAB", NDotLDiffuseLightingPS },
        { "AllLighting", AllLightingPS },
        { "AllLighting_LAB", AllLightingLabPS },
        { "PerspDepth", DepthPS },
        { "ShadowmapDepth", DepthPS },
        { "ShadowmapDepth_Opaque", DepthPS },
        { "LP_NxyzE", DetailedNormalClippedPS },
        { "LP_NxyzE_Opaque", DetailedNormalPS },
        { "LP_NxyzBlend", NormalBlendPS },
        { "Unsupported", ColourTexPS },
    };
    static const PixelShader Unlit[] = {
        { "Main", UnlitPS },
        { "MainLAB", UnlitPS },
        { "PerspDepth", DepthPS },
        { "ShadowmapDepth", DepthPS },
        { "LP_NxyzE", PlainNormalClippedPS },
        { "Unsupported", UnlitPS },
    };
    // This table has no ShadowmapDepth entry, so a water set offers no technique of that name.
    static const PixelShader Water[] = {
        { "Main", WaterPS },        { "MainLAB", WaterPS },
        { "PerspDepth", DepthPS },  { "LP_NxyzE_Opaque", WaterNormalPS },
        { "Unsupported", WaterPS },
    };
    std::vector<PixelShader> wrinkled = { { "Main", WrinkledPS }, { "MainLAB", WrinkledLabPS } };
    // The size is 2 here, so copying starts at the third entry of Plain: 2 own techniques and 9
    // copied ones make 11.
    wrinkled.insert(wrinkled.end(), Plain + wrinkled.size(), std::end(Plain));
    // The entries hold spans, not copies. The wrinkled vector must therefore be complete before
    // this point and must not grow afterwards, or its span would point to freed memory.
    const std::map<std::string, MaterialShaders> sets = {
        { "plain", { Plain } },       { "detailed", { Detailed } },
        { "unlit", { Unlit } },       { "water", { Water } },
        { "wrinkled", { wrinkled } }, { "flapping", { Plain, FlappingVS, SkinnedFlappingVS } },
    };
    // A name already in the pack is skipped, and its skinned set with it, as the two are added
    // together. A name that is neither in the pack nor in the table makes at() throw
    // std::out_of_range.
    for (const std::string& name : names)
        if (!pack.Has(RESTYPE_SHADER, name))
            AddMaterialSet(pack, name, sets.at(name));
}
