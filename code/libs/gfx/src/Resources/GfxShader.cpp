/*
 * Wraps Direct3D 9 vertex and pixel shaders, reads from their bytecode which constants they take,
 * and chooses the pair to draw with. CreateOs makes the device shader and has BuildBindings turn
 * the constant table into bindings; UploadParam later takes the index of a binding to send a value
 * to its registers. A shader set turns its technique names into ids in Load, and Select looks for
 * those ids. Technique names, the override and the last selection are shared by the whole program,
 * so InitTechniques must run before a set is loaded.
 */
#include "gfx/GfxShader.h"

#include "Base/Names.h"
#include "Base/Utils.h"
#include "gfx/Gfx.h"
#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <bit>
#include <bitset>
#include <cstring>
#include <d3dx9.h>

// The Direct3D side of a shader. Default values of constants lie in the table.
struct osShader
{
    // Only the one that fits the shader's kind is made. The other stays null, and Term releases
    // what it finds set.
    IDirect3DVertexShader9* m_pVertexShader;
    IDirect3DPixelShader9* m_pPixelShader;
    ID3DXConstantTable* m_pConstants;
    // By binding. Where a bool lies is each shader's own affair, whatever its parameter was registered as.
    std::bitset<GfxShader::MaxBindings> m_boolsInFloats;
};

namespace
{
NameTable s_techniques;
std::int32_t s_mainTechnique;
std::int32_t s_unsupportedTechnique;

GfxShaderOverride s_override;

// The arguments of the last Select. When they come again unchanged, Select leaves the shaders as
// they are.
struct Selection
{
    const GfxShaderSet* m_pSet;
    std::int32_t m_technique;
    std::uint32_t m_pass;
    std::int32_t m_variant;
    bool operator==(const Selection&) const = default;
};
constexpr Selection NoSelection = { nullptr, -1, ~0u, 0 };
Selection s_selection = NoSelection;

// Default values lie in the table as they lie in the registers.
std::uint32_t GetDefaultWords(const D3DXCONSTANT_DESC& desc)
{
    // A bool register holds one word, the others four: three bools give 3 words, a matrix in four
    // float registers gives 16.
    return desc.RegisterSet == D3DXRS_BOOL ? desc.RegisterCount : 4 * desc.RegisterCount;
}

// Makes the value that the context takes of a render state's default, in the table, which is our own copy.
void ConvertStateDefault(const D3DXCONSTANT_DESC& desc)
{
    std::uint32_t value;
    memcpy(&value, desc.DefaultValue, sizeof value);
    // In a float register the default is stored as a float, so its bits are not the number: 2.0f
    // is 0x40000000 and must become 2 before it can be translated.
    if (desc.RegisterSet == D3DXRS_FLOAT4)
        value = static_cast<std::int32_t>(std::bit_cast<float>(value));
    const std::int32_t state = Gfx::FindShaderConst(desc.Name);
    // A name that is no known render state keeps its plain integer value.
    if (state >= 0 && state < GfxRenderStateCount)
        value = Gfx::TranslateStoredState(state, value);
    // AddBinding hands on this same pointer afterwards, so the word has to be converted before the
    // binding is stored and the default queued.
    memcpy(const_cast<void*>(desc.DefaultValue), &value, sizeof value);
}

struct Constant
{
    GfxParamKind m_kind = GFX_PARAM_NONE;
    std::uint32_t m_register = 0;
    std::uint32_t m_size = 0; // in words
};

// Takes the kind from the declared type and from the register set, since the compiler may place
// bools and integers in float registers. The kind then decides which device call UploadParam
// makes.
Constant Classify(ID3DXConstantTable* table, D3DXHANDLE handle, const D3DXCONSTANT_DESC& desc)
{
    const bool inFloats = desc.RegisterSet == D3DXRS_FLOAT4;
    // Bools and integers count four words to a register as well, the same ratio by which
    // UploadParam turns a count back into registers.
    const std::uint32_t words = 4 * desc.RegisterCount;
    switch (desc.Type)
    {
    case D3DXPT_BOOL:
        return { inFloats ? GFX_PARAM_FLOAT_BOOL : GFX_PARAM_BOOL, desc.RegisterIndex, words };
    case D3DXPT_INT:
        return { inFloats ? GFX_PARAM_FLOAT : GFX_PARAM_INT, desc.RegisterIndex, words };
    case D3DXPT_FLOAT:
        // A lone scalar is 1 word though it occupies a whole register; a float4 is 4 words and a
        // float4x4 in four registers is 16.
        return { StartsWith(desc.Name, "g_tiled_") ? GFX_PARAM_TILED_FLOAT : GFX_PARAM_FLOAT,
                 desc.RegisterIndex, desc.Class == D3DXPC_SCALAR && desc.RegisterCount == 1 ? 1 : words };
    case D3DXPT_SAMPLER:
    case D3DXPT_SAMPLER1D:
    case D3DXPT_SAMPLER2D:
    case D3DXPT_SAMPLER3D:
    case D3DXPT_SAMPLERCUBE:
        // For a sampler the register is the stage that SetTexture expects, and the size is the
        // plain number of registers, not four times that.
        return { GFX_PARAM_TEXTURE, table->GetSamplerIndex(handle), desc.RegisterCount };
    default:
        // Structures and other types are registered without a kind, at register 0 and with size 0.
        return {};
    }
}

void AddBinding(GfxShader* shader, D3DXHANDLE handle, const D3DXCONSTANT_DESC& desc)
{
    // The index of a binding is also its bit in m_boolsInFloats, which has no more than
    // MaxBindings places.
    if (shader->m_bindingCount == GfxShader::MaxBindings)
        FATAL("GFX:Shader with more than %d constants", GfxShader::MaxBindings);

    Constant constant;
    // Names with "r_" carry render states, not shader input. They keep the kind GFX_PARAM_NONE,
    // and only their default value matters.
    if (!StartsWith(desc.Name, "r_"))
        constant = Classify(shader->m_pOs->m_pConstants, handle, desc);
    else if (desc.DefaultValue)
        ConvertStateDefault(desc);

    const std::int32_t id = Gfx::RegisterShaderConst(desc.Name, constant.m_kind, constant.m_size, true);
    shader->m_pOs->m_boolsInFloats[shader->m_bindingCount] = constant.m_kind == GFX_PARAM_FLOAT_BOOL;
    shader->m_bindings[shader->m_bindingCount++] = { id, constant.m_register, desc.DefaultValue };
    // Render states pass this test too, with the word that ConvertStateDefault has just written. A
    // texture has no words to queue.
    if (constant.m_kind != GFX_PARAM_TEXTURE && desc.DefaultValue)
        Gfx::QueueGlobalParam(id, desc.DefaultValue, GetDefaultWords(desc));
}

// Lists the shader's constants in the order of its table, then notes where the common parameters
// ended up. Needs m_pOs and its constant table to be in place.
void BuildBindings(GfxShader* shader)
{
    shader->m_bindingCount = 0;
    ID3DXConstantTable* const table = shader->m_pOs->m_pConstants;
    D3DXCONSTANTTABLE_DESC tableDesc;
    // Without a table the shader keeps no bindings, and the three common ones stay at the -1 that
    // CreateOs gave them.
    if (!table || FAILED(table->GetDesc(&tableDesc)))
    {
        LogHook("GFX:A shader's code cannot be read\n");
        return;
    }
    for (UINT i = 0; i < tableDesc.Constants; ++i)
    {
        const D3DXHANDLE handle = table->GetConstant(nullptr, i);
        // D3DX may describe one constant several times, as with a sampler used in more than one
        // way. Each description gets a binding of its own, up to eight.
        D3DXCONSTANT_DESC descs[8];
        UINT count = std::size(descs);
        if (FAILED(table->GetConstantDesc(handle, descs, &count)))
            continue;
        for (UINT j = 0; j < std::min<UINT>(count, std::size(descs)); ++j)
            AddBinding(shader, handle, descs[j]);
    }

    // Gives the place of a parameter among the bindings, or -1 if this shader does not take it.
    const auto find = [&](std::int32_t param)
    {
        for (std::uint32_t i = 0; i < shader->m_bindingCount; ++i)
            if (shader->m_bindings[i].m_param == param)
                return static_cast<std::int32_t>(i);
        return -1;
    };
    shader->m_worldBinding = find(Gfx::GetCommonParams().m_world);
    shader->m_worldViewProjBinding = find(Gfx::GetCommonParams().m_worldViewProj);
    shader->m_lodBinding = find(Gfx::GetCommonParams().m_lod);
}

// Does the work for both ways of creation. Returns 0 after making the shader, or -1 if it already
// exists or has no bytecode.
std::int32_t CreateOs(GfxShader* shader, MemHeapId heap, const char* tag)
{
    shader->m_heap = heap;
    shader->m_worldBinding = shader->m_worldViewProjBinding = shader->m_lodBinding = -1;
    if (shader->m_pOs || !shader->m_pBytecode)
        return -1;

    osShader* const os = static_cast<osShader*>(MemMgr::Alloc(16, sizeof(osShader), tag, heap));
    *os = {};
    // Must be set before BuildBindings, which reaches the constant table through it.
    shader->m_pOs = os;
    const DWORD* const code = reinterpret_cast<const DWORD*>(shader->m_pBytecode.Get());
    if (shader->m_kind == GFX_SHADER_PIXEL)
        Gfx::GetDevice()->CreatePixelShader(code, &os->m_pPixelShader);
    else
        Gfx::GetDevice()->CreateVertexShader(code, &os->m_pVertexShader);
    D3DXGetShaderConstantTable(code, &os->m_pConstants);
    BuildBindings(shader);
    return 0;
}
}

GfxShader* GfxShader::Create(const std::uint32_t* bytecode, GfxShaderKind kind)
{
    GfxShader* const shader =
        static_cast<GfxShader*>(MemMgr::Alloc(16, sizeof(GfxShader), "Gfx:GfxShaderHeader:", HEAP_MAIN));
    *shader = {};
    CreateFromBytecode(bytecode, shader, kind);
    return shader;
}

// Only for shaders from Create, because the header itself goes back to HEAP_MAIN. Those that lie
// inside a pass or a set are ended with Term.
void GfxShader::Destroy(GfxShader* shader)
{
    if (!shader)
        return;
    shader->Term();
    MemMgr::Free(shader, HEAP_MAIN);
}

void GfxShader::CreateFromBytecode(const std::uint32_t* bytecode, GfxShader* shader, GfxShaderKind kind)
{
    // A shader that already exists keeps its code and kind, and CreateOs then returns without
    // making anything.
    if (!shader->m_pOs)
    {
        shader->m_pBytecode = bytecode;
        shader->m_kind = kind;
    }
    CreateOs(shader, HEAP_MAIN, "GfxShader:osShader2");
}

// For shaders whose bytecode and kind are already filled in, like those in the passes of a set.
std::int32_t GfxShader::CreateInPlace(MemHeapId heap)
{
    return CreateOs(this, heap, "GfxShader:osShader0");
}

void GfxShader::Term()
{
    osShader* const os = m_pOs;
    if (!os)
        return;
    if (os->m_pVertexShader)
        os->m_pVertexShader->Release();
    if (os->m_pPixelShader)
        os->m_pPixelShader->Release();
    if (os->m_pConstants)
        os->m_pConstants->Release();
    MemMgr::Free(os, m_heap);
    // Makes a second Term harmless and lets CreateOs build the shader again.
    m_pOs = nullptr;
}

// Needs m_pOs, which is read here without a test.
void GfxShader::Bind() const
{
    if (m_kind == GFX_SHADER_PIXEL)
        Gfx::GetDevice()->SetPixelShader(m_pOs->m_pPixelShader);
    else
        Gfx::GetDevice()->SetVertexShader(m_pOs->m_pVertexShader);
}

// Falls back in two steps. Without an entry, both texture and sampler come from the default entry;
// an entry whose texture is missing or not yet created borrows only the default texture and keeps
// its own sampler.
static void UploadTexture(std::uint32_t sampler, const GfxSamplerEntry* entry)
{
    const GfxSamplerEntry& fallback = Gfx::GetDefaultSamplerEntry();
    if (!entry)
        entry = &fallback;
    const GfxTexture* texture = entry->m_pTexture;
    if (!texture || !texture->m_pOs)
        texture = fallback.m_pTexture;
    Gfx::GetDevice()->SetTexture(sampler, texture->m_pOs);
    Gfx::SetSampler(sampler, entry->m_sampler);
}

void GfxShader::UploadParam(std::uint32_t binding, std::uint32_t count, const void* value) const
{
    IDirect3DDevice9* const device = Gfx::GetDevice();
    const std::uint32_t start = m_bindings[binding].m_register;
    // Counts are in words and round up to whole registers: 1 and 4 give 1, 5 gives 2, 16 gives 4,
    // and 0 still sends one.
    const std::uint32_t registers = std::max((count + 3) / 4, 1u);
    const bool pixel = m_kind == GFX_SHADER_PIXEL;
    const auto floats = static_cast<const float*>(value);
    const auto integers = static_cast<const int*>(value);
    const GfxParamKind kind = Gfx::GetParamInfo(m_bindings[binding].m_param).m_kind;
    // The parameter is registered as a true bool, but this shader keeps it in a float register.
    // The integer becomes 1.0 or 0.0 in the first component, with zeros in the rest.
    if (kind == GFX_PARAM_BOOL && m_pOs->m_boolsInFloats[binding])
    {
        const float truth[4] = { integers[0] ? 1.0f : 0.0f };
        pixel ? device->SetPixelShaderConstantF(start, truth, 1)
              : device->SetVertexShaderConstantF(start, truth, 1);
        return;
    }
    switch (kind)
    {
    case GFX_PARAM_TEXTURE:
        // The value is a 32-bit pointer to the entry, not the entry itself.
        UploadTexture(start, *static_cast<const Ptr32<const GfxSamplerEntry>*>(value));
        break;
    case GFX_PARAM_TILED_FLOAT:
        // Tiled floats are sent to pixel shaders only; for a vertex shader the call has no effect.
        if (!pixel)
            break;
        [[fallthrough]];
    case GFX_PARAM_FLOAT:
    case GFX_PARAM_FLOAT_BOOL:
        if (pixel)
            device->SetPixelShaderConstantF(start, floats, registers);
        else
            device->SetVertexShaderConstantF(start, floats, registers);
        break;
    case GFX_PARAM_BOOL:
        if (pixel)
            device->SetPixelShaderConstantB(start, integers, registers);
        else
            device->SetVertexShaderConstantB(start, integers, registers);
        break;
    case GFX_PARAM_INT:
        if (pixel)
            device->SetPixelShaderConstantI(start, integers, registers);
        else
            device->SetVertexShaderConstantI(start, integers, registers);
        break;
    case GFX_PARAM_NONE:
        break;
    }
}

// Finds the technique, then the pass, and sets both shaders. If the technique is missing, the
// set's "Unsupported" one takes its place, and after that the built-in pair.
void GfxShader::Select(GfxShaderSet* set, std::int32_t technique, std::uint32_t pass, std::int32_t variant)
{
    GfxFrameStats& stats = Gfx::GetFrameStats();
    const Selection selection = { set, technique, pass, variant };
    if (selection == s_selection)
    {
        ++stats.m_repeatedSelections;
        return;
    }
    ++stats.m_shaderSelections;
    s_selection = selection;

    const GfxTechnique* found = nullptr;
    // The first match wins, and a variant of -1 fits any request. With variants -1 and 2 in that
    // order, a request for 2 gets the -1 entry, so special variants must come first.
    for (std::uint32_t i = 0; set && i < set->m_techniqueCount && !found; ++i)
    {
        const GfxTechnique& candidate = set->m_pTechniques[i];
        if (candidate.m_name == technique && (candidate.m_variant == -1 || candidate.m_variant == variant))
            found = &candidate;
    }
    if (!found)
    {
        // A failed search is not remembered, so the same request searches again next time.
        s_selection = NoSelection;
        found = set ? set->m_pUnsupported.Get() : nullptr;
    }
    // A pass past the end means the last one: pass 5 of 2 gives index 1. The test for zero passes
    // comes first, as 0 - 1 would wrap round.
    const GfxPass* const chosen =
        found && found->m_passCount > 0 ? &found->m_pPasses[std::min(pass, found->m_passCount - 1)] : nullptr;
    // A pass may have come without its code.
    const bool isWhole = chosen && chosen->m_vertex.m_pOs && chosen->m_pixel.m_pOs;
    // Both shaders are replaced even if only one lacks its code, so a pass's shader is not paired
    // with a built-in one.
    const GfxBuiltInShaders& builtIn = Gfx::GetBuiltInShaders();
    Gfx::SetVertexShader(isWhole ? &chosen->m_vertex : builtIn.m_pObjectTextureVS);
    Gfx::SetPixelShader(isWhole ? &chosen->m_pixel : builtIn.m_pMaterialColourPS);
}

// Needed when shaders were set by other means: Select would otherwise take equal arguments to mean
// that its own are still bound.
void Gfx::ForgetShaderSelection()
{
    s_selection = NoSelection;
}

void GfxShaderSet::LoadTechnique(GfxTechnique* technique, const NameTable& names, MemHeapId heap)
{
    // Until here m_name is a key into the names that came with the set; from here on it is the
    // program-wide id that Select compares, or -1 without a text.
    const char* const name = names.GetText(technique->m_name);
    technique->m_name = name ? Gfx::GetTechniqueId(name) : -1;
    for (std::uint32_t i = 0; i < technique->m_passCount; ++i)
    {
        technique->m_pPasses[i].m_vertex.CreateInPlace(heap);
        technique->m_pPasses[i].m_pixel.CreateInPlace(heap);
    }
}

void GfxShaderSet::TermTechnique(GfxTechnique* technique)
{
    for (std::uint32_t i = 0; i < technique->m_passCount; ++i)
    {
        technique->m_pPasses[i].m_vertex.Term();
        technique->m_pPasses[i].m_pixel.Term();
    }
}

void GfxShaderSet::Load(const NameTable& names, MemHeapId heap)
{
    if (m_loaded)
        return;
    m_pMain = m_pUnsupported = nullptr;
    for (std::uint32_t i = 0; i < m_techniqueCount; ++i)
    {
        GfxTechnique* const technique = &m_pTechniques[i];
        LoadTechnique(technique, names, heap);
        // Of several techniques with the same name the first is kept. The pointer leads into the
        // set's own array.
        if (technique->m_name == s_mainTechnique && !m_pMain)
            m_pMain = technique;
        if (technique->m_name == s_unsupportedTechnique && !m_pUnsupported)
            m_pUnsupported = technique;
    }
    m_extra.CreateInPlace(heap);
    m_loaded = 1;
}

void GfxShaderSet::Term()
{
    if (!m_loaded)
        return;
    for (std::uint32_t i = 0; i < m_techniqueCount; ++i)
        TermTechnique(&m_pTechniques[i]);
    m_extra.Term();
    m_loaded = 0;
}

void Gfx::InitTechniques()
{
    s_techniques.Init("Gfx::GenericStringTable", HEAP_MAIN, 1024, 1024, 1024, 1024);
    // Load compares against these two ids, so they have to exist before any set is loaded.
    s_unsupportedTechnique = s_techniques.FindOrAdd("Unsupported");
    s_mainTechnique = s_techniques.FindOrAdd("Main");
    s_override = {};
    ForgetShaderSelection();
}

void Gfx::TermTechniques()
{
    s_techniques.Free();
}

std::int32_t Gfx::GetTechniqueId(const char* name)
{
    // FindOrAdd may add to the table, so even a lookup needs the lock.
    SysLock lock(GetLock());
    return s_techniques.FindOrAdd(name);
}

void Gfx::SetShaderOverride(const GfxShaderOverride& override)
{
    s_override = override;
}

const GfxShaderOverride& Gfx::GetShaderOverride()
{
    return s_override;
}
