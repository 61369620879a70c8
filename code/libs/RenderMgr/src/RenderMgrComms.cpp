/*
 * Turns text lists of named, typed values into render settings, point lights, effect LOD values
 * and global shader parameters. Parse fills a ParamSet whose slots are indices into the shared
 * name table s_names, and the sets of a location sit in s_infos, each with a weight. While
 * s_blending is on, UpdateBlend shifts the weights, mixes the sets into s_blended and pushes the
 * result to the shaders and to RenderMgr::GetSettings(). Front-end parameters skip the mixing and
 * are applied straight from s_frontEnd. Init has to come first, and loading a location clears the
 * names, so no index may be kept across it.
 */
#include "RenderMgr/RenderMgrComms.h"

#include "Base/CommsMessageData.h"
#include "Base/FileMgr.h"
#include "Base/Utils.h"
#include "GameDB/NamedData.h"
#include "GameSys/EngConfigMgr.h"
#include "RenderMgr/RenderParameters.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxShadow.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
// Bounds both the name table and the arrays of a ParamSet, so that every index GetNameIndex hands
// out fits a set.
constexpr int MaxParams = 128;
constexpr int MaxInfos = 8;
constexpr int MaxEffectLODs = 16;
constexpr std::int32_t NoInfo = -1;

struct Param
{
    GfxParamKind m_kind;
    int m_count;
    float m_floats[4];
    std::int32_t m_ints[4]; // bools too
    GfxTexture* m_pTexture;

    float GetFloat(int i) const { return m_kind == GFX_PARAM_FLOAT ? m_floats[i] : m_ints[i]; }
    // Floats lose their fraction towards zero: 2.9 gives 2 and -2.9 gives -2.
    std::int32_t GetInt(int i) const
    {
        return m_kind == GFX_PARAM_FLOAT ? static_cast<std::int32_t>(m_floats[i]) : m_ints[i];
    }
};

// The values of one file, by the indices of their names.
struct ParamSet
{
    Param m_params[MaxParams];
    // An entry of m_params counts only while its bit is set here; clearing the bits is enough to
    // empty a set.
    std::bitset<MaxParams> m_present;
};

struct RenderInfo
{
    std::int32_t m_id; // of its name
    // StepWeights keeps the sum of all weights at 1, unless all of them are zero.
    float m_weight;
    ParamSet m_set;
};

NameTable s_names;
// Only the first s_infoCount entries are in use.
RenderInfo s_infos[MaxInfos];
int s_infoCount;
// The id of the set that the weights move towards, not an index into s_infos.
std::int32_t s_current;
std::int32_t s_default;
float s_blendTime; // in seconds
bool s_blending;
std::uint64_t s_lastTime;

// The mix that is in force now. Tweaks and texture lookups go to this set, while the sets in
// s_infos keep the values as loaded.
ParamSet s_blended;
// Used only while LoadRenderParameters runs; blending does not read it.
ParamSet s_frontEnd;
const char* s_pPlayedLocation = "";
// What shaders are given of the textures: they read it whenever they draw.
// By the ids of the shaders' parameters, which stay the same through all locations.
GfxSamplerEntry s_samplers[GfxContext::MaxParams];

float s_effectLODs[MaxEffectLODs];
int s_effectLODCount;

// Words between blanks and line ends, which all count the same.
class Tokens
{
public:
    static constexpr std::size_t MaxLength = 511;

    // Keeps pointers into the text, which must outlive this object and need not end with a zero.
    Tokens(const char* text, std::size_t length) : m_pAt(text), m_pEnd(text + length) {}

    // The next word, cut to its first characters; empty at the end.
    const char* Next()
    {
        while (m_pAt < m_pEnd && IsBlank(*m_pAt))
            ++m_pAt;
        std::size_t length = 0;
        // A word that is too long is still consumed to its end, so its tail does not turn up as
        // the next word.
        for (; m_pAt < m_pEnd && !IsBlank(*m_pAt); ++m_pAt)
            if (length < MaxLength)
                m_word[length++] = *m_pAt;
        m_word[length] = 0;
        return m_word;
    }

private:
    // A zero byte counts as a blank too, so padding behind the text does not make a word.
    static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == 0; }

    const char* m_pAt;
    const char* m_pEnd;
    char m_word[MaxLength + 1];
};

struct ParamType
{
    const char* m_pName;
    GfxParamKind m_kind;
    // How many words Parse takes as values after the type, and how many numbers BlendParam mixes.
    int m_count;
};
constexpr ParamType Types[] = {
    { "float4", GFX_PARAM_FLOAT, 4 }, { "float3", GFX_PARAM_FLOAT, 3 }, { "float", GFX_PARAM_FLOAT, 1 },
    { "bool", GFX_PARAM_BOOL, 1 },    { "int4", GFX_PARAM_INT, 4 },     { "int", GFX_PARAM_INT, 1 },
    { "tex", GFX_PARAM_TEXTURE, 1 },
};

const ParamType* FindType(const char* name)
{
    // Whole words are compared without regard to case, so "Float4" is found and "float" does not
    // catch "float4".
    for (const ParamType& type : Types)
        if (_stricmp(type.m_pName, name) == 0)
            return &type;
    return nullptr;
}

// -1 when there is no room for another name.
int GetNameIndex(const char* name)
{
    // Looked up first, so that a name already known still works when the table is full.
    const int index = s_names.Find(name);
    if (index != -1 || s_names.GetCount() == MaxParams)
        return index;
    return s_names.FindOrAdd(name);
}

// Reads entries of a name, a type and as many values as the type asks for: "a float3 1 2 3" stores
// three floats under the index of "a". Line ends carry no meaning. A name that comes twice keeps
// its last values, and the set is added to, not emptied first.
void Parse(const char* text, std::size_t length, ParamSet* set)
{
    Tokens tokens(text, length);
    char name[Tokens::MaxLength + 1];
    for (;;)
    {
        // Copied, because the next call of Next overwrites the word it returned. Both buffers have
        // the same size.
        strcpy(name, tokens.Next());
        const ParamType* const type = FindType(tokens.Next());
        if (!*name)
            return;
        if (!type)
        {
            LogHook("Render parameter %s has no known type\n", name);
            continue;
        }
        // Numbers that the type does not have stay zero, which Reader relies on when it reads four
        // values of a float3.
        Param param = { type->m_kind, type->m_count, {}, {}, nullptr };
        for (int i = 0; i < type->m_count; ++i)
        {
            const char* const value = tokens.Next();
            if (type->m_kind == GFX_PARAM_FLOAT)
                param.m_floats[i] = static_cast<float>(atof(value));
            else if (type->m_kind != GFX_PARAM_TEXTURE)
                param.m_ints[i] = atoi(value);
            else
            {
                param.m_pTexture = GameDB::FindData<GfxTexture>(RESTYPE_TEXTURE, value);
            }
        }
        // A texture that is not found leaves no entry, so whoever finds a present texture
        // parameter can use its pointer without a test.
        if (type->m_kind == GFX_PARAM_TEXTURE && !param.m_pTexture)
            continue;
        const int index = GetNameIndex(name);
        if (index == -1)
        {
            LogHook("WARNING: exceeded max global params count (%d): no %s\n", MaxParams, name);
            continue;
        }
        set->m_params[index] = param;
        set->m_present.set(index);
    }
}

// Null both for a name that no file has used and for one that this set lacks. The pointer leads
// into the set and sees later changes to it.
const Param* Find(const ParamSet& set, const char* name)
{
    const int index = s_names.Find(name);
    return index != -1 && set.m_present[index] ? &set.m_params[index] : nullptr;
}

// Alpha goes to the top byte: 255, 1, 2, 3 give 0xFF010203. Each part is cut to its low eight
// bits, not clamped, so 256 becomes 0.
std::uint32_t PackColour(std::uint32_t alpha, std::uint32_t red, std::uint32_t green, std::uint32_t blue)
{
    return (alpha & 255) << 24 | (red & 255) << 16 | (green & 255) << 8 | (blue & 255);
}

// Reads single values out of a set; what the set does not have stays as it is.
class Reader
{
public:
    // Only a reference is kept, so the set must live longer than the reader.
    explicit Reader(const ParamSet& set) : m_set(set) {}

    bool Has(const char* name) const { return Find(m_set, name); }
    // The count may be 4 at most, the size of the arrays in Param.
    void Read(const char* name, float* out, int count) const
    {
        if (const Param* param = Find(m_set, name))
            for (int i = 0; i < count; ++i)
                out[i] = param->GetFloat(i);
    }

    // As ForEachLightParameter and ForEachImageParameter call it.
    void operator()(const char* name, float& out) const { Read(name, &out, 1); }
    void operator()(const char* name, float (&out)[2]) const { Read(name, out, 2); }
    void operator()(const char* name, Vec4& out) const { Read(name, &out.x, 4); }
    void operator()(const char* name, bool& out) const
    {
        if (const Param* param = Find(m_set, name))
            out = param->GetFloat(0) != 0;
    }
    void operator()(const char* name, std::int32_t& out) const
    {
        if (const Param* param = Find(m_set, name))
            out = param->GetInt(0);
    }
    // The file holds red, green, blue and alpha as fractions, in that order, hence index 3 for
    // alpha. A value of 0.5 becomes 127, since 127.5 is cut.
    void operator()(const char* name, std::uint32_t& colour) const
    {
        if (const Param* param = Find(m_set, name))
        {
            const auto getByte = [param](int i)
            { return static_cast<std::int32_t>(param->GetFloat(i) * 255); };
            colour = PackColour(getByte(3), getByte(0), getByte(1), getByte(2));
        }
    }
    // Here the file holds bytes from 0 to 255 instead of fractions, and one colour fills all nine
    // entries.
    void operator()(const char* name, std::uint32_t (&colours)[9]) const
    {
        if (const Param* param = Find(m_set, name))
            std::fill(std::begin(colours), std::end(colours),
                      PackColour(param->GetInt(3), param->GetInt(0), param->GetInt(1), param->GetInt(2)));
    }
    void operator()(const char* name, std::uint8_t (&colour)[4]) const
    {
        if (const Param* param = Find(m_set, name))
            for (int i = 0; i < 4; ++i)
                colour[i] = static_cast<std::uint8_t>(std::min(param->GetInt(i), 255));
    }

private:
    const ParamSet& m_set;
};

// A larger number is a lower quality: 2 is the one that shortens the view.
int GetQuality()
{
    int quality = 0;
    EngConfigMgr::GetInt(&quality, "quality");
    return quality;
}

// Large locations that the lowest quality shows only in part, behind fog.
const float* GetShortViewDistance()
{
    static constexpr struct
    {
        const char* m_pLocation;
        float m_distance;
    } Distances[] = {
        { "gr_dezerurizi", 200 }, { "hm_fennickvale", 110 }, { "hc_wv", 50 }, { "ff_gloamwood", 125 }
    };
    if (GetQuality() == 2)
        for (const auto& entry : Distances)
            if (strstr(s_pPlayedLocation, entry.m_pLocation))
                return &entry.m_distance;
    return nullptr;
}

// Needs the light to exist. A single one of the three parameters is enough to switch it on; the
// others then keep the values the light had.
void ApplyLight(const Reader& reader, int light, const char* position, const char* range, const char* colour)
{
    RenderPointLight* const target = RenderLights::GetGlobalLight(light);
    reader.Read(position, &target->m_position.x, 3);
    reader(range, target->m_outerRadius);
    reader.Read(colour, &target->m_colour.x, 3);
    // Only ever switches on. A light goes out again when LoadLocationRenderInfos resets it, so a
    // set without these names leaves it burning.
    target->m_enabled |= reader.Has(position) || reader.Has(range) || reader.Has(colour);
}

void ApplyLighting(const ParamSet& set, const float* shortView)
{
    const Reader reader(set);
    RenderSettings& settings = RenderMgr::GetSettings();
    ForEachLightParameter(settings, reader);
    // Mixing two directions by weight shortens the result: (1,0,0) and (0,1,0) at one half each
    // have a length of about 0.71. Normalizing restores the length of 1.
    if (reader.Has("g_keyLightDir"))
    {
        Vec4& light = settings.m_keyLightDir;
        Vec3 direction = { light.x, light.y, light.z };
        direction.Normalize();
        light = { direction.x, direction.y, direction.z, 0 };
    }
    // Follows the reading of the set, so that the short distance wins over the value in the file.
    if (reader.Has("g_fogKonst") && shortView)
    {
        settings.m_fogKonst.y = *shortView;
        settings.m_fogKonst.w = 1;
    }
    ApplyLight(reader, 0, "g_Light1Pos", "g_Light1Range", "g_Light1Colour");
    ApplyLight(reader, 1, "g_Light2Pos", "g_Light2Range", "g_Light2Colour");
}

// The front end keeps the mip map bias that was set before, whatever its file says.
void ApplyImage(const ParamSet& set, bool frontEnd, const float* shortView)
{
    RenderSettings& settings = RenderMgr::GetSettings();
    const float mipMapBias = settings.m_mipMapBias;
    // Back to the defaults first, so that a set without LOD scales does not inherit those of the
    // set applied before.
    settings.m_lodScales = RenderSettings().m_lodScales;
    ForEachImageParameter(settings, Reader(set));
    // The number comes from a text file, so it is held between one cascade and the most that
    // GfxShadow supports.
    settings.m_shadowCascades = std::clamp(settings.m_shadowCascades, 1, GfxShadow::MaxCascades);
    if (frontEnd)
        settings.m_mipMapBias = mipMapBias;
    if (shortView)
        settings.m_cameraFar = *shortView;
}

// The names must be numbered from 0 without a gap: with VFX_LOD_0, VFX_LOD_1 and VFX_LOD_3, only
// two are taken. A set with no VFX_LOD_0 leaves the earlier list in force.
void ApplyEffectLODs(const ParamSet& set)
{
    const Reader reader(set);
    int count = 0;
    char name[32];
    for (; count < MaxEffectLODs; ++count)
    {
        snprintf(name, sizeof name, "VFX_LOD_%d", count);
        if (!reader.Has(name))
            break;
        reader(name, s_effectLODs[count]);
    }
    if (count > 0)
        s_effectLODCount = count;
}

void ApplySettings(const ParamSet& set, bool frontEnd)
{
    const float* const shortView = frontEnd ? nullptr : GetShortViewDistance();
    ApplyLighting(set, shortView);
    ApplyImage(set, frontEnd, shortView);
    ApplyEffectLODs(set);
}

// The global parameters of the shaders that have one of these names. Those that RenderSettings has a form of
// its own for come with every frame.
void BindShaderParam(int index, const Param& param, bool registerNew)
{
    const char* const name = s_names.GetText(index);
    if (param.m_kind == GFX_PARAM_TEXTURE)
    {
        // Registering gives the name an id even if no shader has asked for it yet; otherwise only
        // names already known are bound.
        const std::int32_t id =
            registerNew ? Gfx::RegisterShaderConst(name, GFX_PARAM_TEXTURE, 1) : Gfx::FindShaderConst(name);
        if (id == -1)
            return; // no shader reads it
        GfxSamplerEntry sampler = {};
        GfxTexture::InitSamplerEntry(&sampler);
        // Repeating addresses would bring in texels from the opposite edge at the borders of cube
        // faces and volumes.
        if (param.m_pTexture->m_flags & (GFX_TEXTURE_CUBE | GFX_TEXTURE_VOLUME))
            std::fill(std::begin(sampler.m_sampler.m_address), std::end(sampler.m_sampler.m_address),
                      GFX_ADDRESS_CLAMP_TO_EDGE);
        sampler.m_pTexture = param.m_pTexture;
        s_samplers[id] = sampler; // at once: a frame may be drawn with it now
        // What is queued is the address of the entry, not its contents. That is why the entries
        // are static, and why ForgetTexture can take a texture away without queueing anything.
        const Ptr32<GfxSamplerEntry> address = &s_samplers[id];
        Gfx::QueueGlobalParam(id, &address, 1);
        return;
    }
    const std::int32_t id = Gfx::FindShaderConst(name);
    // Ids below this count do not belong to shader parameters. An unknown name, with its id of -1,
    // leaves here as well.
    if (id < GfxRenderStateCount)
        return;
    for (const char* own : { "g_keyLightDir", "g_ClearColor", "g_fogKonst" })
        if (strcmp(name, own) == 0)
            return;
    const void* const values =
        param.m_kind == GFX_PARAM_FLOAT ? static_cast<const void*>(param.m_floats) : param.m_ints;
    // Param holds four numbers, so no more are passed even if the shader declares a larger
    // parameter.
    Gfx::QueueGlobalParam(id, values, std::min<std::uint32_t>(Gfx::GetParamInfo(id).m_size, 4));
}

void BindShaderParams(const ParamSet& set, bool registerNew)
{
    for (int i = 0; i < MaxParams; ++i)
        if (set.m_present[i])
            BindShaderParam(i, set.m_params[i], registerNew);
}

RenderInfo* FindInfo(std::int32_t id)
{
    RenderInfo* const end = s_infos + s_infoCount;
    RenderInfo* const found =
        std::find_if(s_infos, end, [id](const RenderInfo& info) { return info.m_id == id; });
    return found == end ? nullptr : found;
}

// Does not look for duplicates; the caller does. The default set starts with the whole weight, the
// others with none, and if several are defaults the last one becomes the current set.
RenderInfo* AddInfo(std::int32_t id, bool isDefault)
{
    if (s_infoCount == MaxInfos)
        FATAL("Maximum render infos reached, can have at most %d per location", MaxInfos);
    RenderInfo* const info = &s_infos[s_infoCount++];
    info->m_id = id;
    info->m_weight = isDefault;
    // The old values may stay in m_params, as nothing reads them without their bit.
    info->m_set.m_present.reset();
    if (isDefault)
        s_current = s_default = id;
    return info;
}

// Stands in for a location that brings no set of its own. Without the file there is no set at all,
// and the blend then yields no parameters.
void LoadDefaultParameters()
{
    constexpr char Name[] = "globalParameters.txt";
    std::uint32_t size = 0;
    const std::uint32_t mask =
        FileMgr::GetActive()->FileExists(Name, FILES_AS_NAMED) ? FILES_AS_NAMED : FILES_ANYWHERE;
    OpenFile* const file = FileMgr::Open(Name, mask, "rb", &size);
    if (!file)
        return;
    // The extra byte keeps the request above zero for an empty file.
    char* const text = static_cast<char*>(MemMgr::Alloc(16, size + 1, "RenderParameters", HEAP_MAIN));
    const std::int32_t length = FileMgr::Read(file, text, static_cast<std::int32_t>(size));
    FileMgr::Close(file);
    // A failed read may give a negative length, which is taken as an empty text. Parse keeps no
    // pointer into the text, so it can be freed right after.
    Parse(text, std::max(length, 0), &AddInfo(0, true)->m_set);
    MemMgr::Free(text, HEAP_MAIN);
}

// "$(project)/export/" leads to the folder that the packs' files are named from.
void ParseFile(const char* path, ParamSet* set)
{
    constexpr char Root[] = "$(project)/export/";
    if (StartsWith(path, Root))
        path += strlen(Root);
    char fullName[GameDB::MaxName];
    GDBHandle file;
    if (!GameDB::MakeResourceName(RESTYPE_FILE, fullName, sizeof fullName, path) ||
        !GameDB::Find(fullName, &file))
        return;
    Parse(static_cast<const char*>(GameDB::GetData(&file)), GameDB::GetDataMgr().GetChunkSize(fullName), set);
}

// Moves the weights towards the current set. False when the others had none left.
bool StepWeights(float step)
{
    // Summed before any weight changes, since each share below is measured against the old total.
    float others = 0;
    for (const RenderInfo& info : std::span(s_infos, s_infoCount))
        if (info.m_id != s_current)
            others += info.m_weight;
    float total = 0;
    for (RenderInfo& info : std::span(s_infos, s_infoCount))
    {
        if (info.m_id == s_current)
            info.m_weight = std::min(info.m_weight + step, 1.0f);
        else if (others > 0)
            info.m_weight = std::max(info.m_weight - info.m_weight / others * step, 0.0f);
        total += info.m_weight;
    }
    // Clamping can push the sum away from 1, so it is restored here. The 1 avoids a division by
    // zero when no set has any weight.
    for (RenderInfo& info : std::span(s_infos, s_infoCount))
        info.m_weight /= total > 0 ? total : 1;
    return others > 0;
}

// Numbers mix by the weights, of anything else the heaviest one counts.
void BlendParam(int index)
{
    const RenderInfo* first = nullptr;
    const RenderInfo* leading = nullptr;
    float sums[4] = {};
    int count = 0;
    for (const RenderInfo& info : std::span(s_infos, s_infoCount))
    {
        // Sets without weight must not count, or a parameter that only they have would show up in
        // the mix.
        if (info.m_weight <= 0 || !info.m_set.m_present[index])
            continue;
        if (count++ == 0)
            first = &info;
        if (!leading || info.m_weight > leading->m_weight)
            leading = &info;
        for (int i = 0; i < 4; ++i)
            sums[i] += info.m_set.m_params[index].GetFloat(i) * info.m_weight;
    }
    s_blended.m_present[index] = count > 0;
    if (count == 0)
        return;
    Param& out = s_blended.m_params[index];
    const GfxParamKind kind = first->m_set.m_params[index].m_kind;
    // A parameter that only one set has is taken whole, not scaled: 10 at a weight of 0.3 stays 10
    // instead of fading to 3.
    if (count == 1 || (kind != GFX_PARAM_FLOAT && kind != GFX_PARAM_INT))
    {
        out = leading->m_set.m_params[index];
        return;
    }
    out = first->m_set.m_params[index];
    for (int i = 0; i < out.m_count; ++i)
    {
        out.m_floats[i] = sums[i];
        // Rounds to the nearest integer: 2 and 5 at one half each sum to 3.5 and give 4.
        out.m_ints[i] = static_cast<std::int32_t>(std::floor(sums[i] + 0.5f));
    }
}

// Passing the last time again makes the elapsed time zero. With a positive blend time the weights
// therefore do not move, and the new sets take effect at once with the weights they were given.
void StartBlend()
{
    s_blending = true;
    s_blended.m_present.reset();
    RenderMgrComms::UpdateBlend(s_lastTime);
}
}

void RenderMgrComms::Init()
{
    s_names.Init("RenderMgrComms:GlobalParamNames", HEAP_MAIN, 16384, 16384, MaxParams, MaxParams);
    s_infoCount = 0;
    s_current = s_default = NoInfo;
    s_blendTime = 1;
    s_blending = false;
    s_lastTime = 0;
    s_blended.m_present.reset();
    s_frontEnd.m_present.reset();
    s_effectLODCount = 0;
    MessageHandlerTable::Register(OnParameterTweak, nullptr);
}

// Changes a float parameter of the mix while the program runs. It must already be present, and the
// next blend overwrites the change because the loaded sets are not touched.
void RenderMgrComms::OnParameterTweak(const CommsMessageData& message, void*)
{
    const char* const owner = message.GetString("Name");
    const char* const name = message.GetString("Param");
    const char* const text = message.GetString("Value");
    if (!owner || !name || !text || strcmp(owner, "Global") != 0 || !Find(s_blended, name))
        return;
    const int index = s_names.Find(name);
    Param& param = s_blended.m_params[index];
    if (param.m_kind != GFX_PARAM_FLOAT)
        return;
    float v[4];
    // A leading bracket is skipped. "[1,2,3]" for a float4 changes the first three numbers and
    // keeps the fourth; text without a number gives a count of 0 or less and changes nothing.
    const int count = sscanf(text + (*text == '['), "%f,%f,%f,%f", &v[0], &v[1], &v[2], &v[3]);
    std::copy_n(v, std::clamp(count, 0, param.m_count), param.m_floats);
    BindShaderParam(index, param, false);
    // The mix is applied again for lights and effect LODs only; image settings wait for the next
    // blend.
    ApplyLighting(s_blended, GetShortViewDistance());
    ApplyEffectLODs(s_blended);
}

void RenderMgrComms::Shutdown()
{
    s_names.Free();
}

// Only the pointer is kept, so the text must stay valid until another name is set.
void RenderMgrComms::SetPlayedLocation(const char* name)
{
    s_pPlayedLocation = name;
}

void RenderMgrComms::LoadLocationRenderInfos(PooledList<NamedData*>& levelData)
{
    if (!RenderLights::GetGlobalLight(0))
        return; // nothing is drawn: a tool or a test loads the data
    // Nothing of the last location's stays: neither names, nor textures, nor its lights.
    s_infoCount = 0;
    s_blended.m_present.reset();
    // The indices start afresh from here, so the sets that used the old ones have been emptied
    // above.
    s_names.Clear();
    for (GfxSamplerEntry& sampler : s_samplers)
        sampler.m_pTexture = nullptr;
    for (int i = 0; i < 2; ++i)
        RenderLights::GetGlobalLight(i)->m_enabled = false;
    for (const NamedData* node : levelData)
    {
        const bool isDefault = node->StringEquals("Type", "RenderInfo");
        if (!isDefault && !node->StringEquals("Type", "RenderInfoTriggered"))
            continue;
        const std::int32_t id = GameDB::GetNameId(node->GetText("Name"));
        // If a name comes twice, the first node wins and its file is the only one read.
        if (FindInfo(id))
            continue;
        RenderInfo* const info = AddInfo(id, isDefault);
        // A node without a path still gets its set, empty, so it can be made current like the
        // others.
        if (const NameKey path = node->GetStringOrNull("RenderInfo"); *path.GetText())
            ParseFile(path.GetText(), &info->m_set);
    }
    if (s_infoCount == 0)
        LoadDefaultParameters();
    StartBlend();
}

// NoInfo leads back to the default set. An unknown id keeps the current set, yet the new blend
// time still applies and blending is switched on.
void RenderMgrComms::SetCurentRenderInfo(std::int32_t id, float blendSeconds)
{
    if (id == NoInfo)
        s_current = s_default;
    else if (FindInfo(id))
        s_current = id;
    else
        LogHook("WARNING: RenderMgrComms::SetCurentRenderInfo was passed an unknown render info\n");
    s_blendTime = blendSeconds;
    s_blending = true;
}

std::int32_t RenderMgrComms::GetCurrentRenderInfo()
{
    return s_current;
}

// Returns true when the settings were written anew, false when no blend was running and nothing
// was touched.
bool RenderMgrComms::UpdateBlend(std::uint64_t now)
{
    if (!s_blending)
        return false;
    // With a blend time of zero or less the full step moves all the weight to the current set in
    // one call.
    float step = 1;
    if (s_blendTime > 0)
    {
        const double elapsed = static_cast<double>(static_cast<std::int64_t>(now - s_lastTime));
        // Two calls with the same time leave the weights alone and avoid a division by zero.
        step = elapsed == 0 ? 0 : static_cast<float>(1000 / (elapsed * s_blendTime));
    }
    s_lastTime = now;
    s_blending = StepWeights(step);

    for (int i = 0; i < MaxParams; ++i)
        BlendParam(i);
    BindShaderParams(s_blended, false);
    ApplySettings(s_blended, false);
    RenderResources::FindShadowNoiseTexture();
    // Comes after ApplySettings, which has just overwritten the settings that the quality adapts.
    RenderMgr::ApplyQualitySettings();
    return true;
}

// Works on the settings it is given and leaves the mix alone, so it can be repeated without adding
// up.
void RenderMgrComms::AdaptToQuality(RenderSettings* settings)
{
    if (GetShortViewDistance())
    {
        const Vec4& fog = settings->m_fogColour;
        const auto getByte = [](float value) { return static_cast<std::int32_t>(value * 255); };
        // Whatever lies beyond the shortened view shows the clear colour, so it is made equal to
        // the fog to hide the edge.
        settings->m_clearColour = PackColour(255, getByte(fog.x), getByte(fog.y), getByte(fog.z));
    }
    // These tunnels are lit by their images alone, too brightly for the simple materials.
    if (GetQuality() >= 1 && strstr(s_pPlayedLocation, "hc_dcy_tunnels"))
        settings->m_iblColour = { 0.1025f, 0.10407667f, 0.105f, 0 };
}

void RenderMgrComms::LoadRenderParameters(std::size_t length, const char* text)
{
    s_frontEnd.m_present.reset();
    Parse(text, length, &s_frontEnd);
    // Names are registered here, so a texture gets its id even before a shader that reads it is
    // known.
    BindShaderParams(s_frontEnd, true);
    ApplySettings(s_frontEnd, true);
}

// Null when the name is absent from the mix or belongs to a number.
GfxTexture* RenderMgrComms::GetTextureParam(const char* name)
{
    const Param* const param = Find(s_blended, name);
    return param && param->m_kind == GFX_PARAM_TEXTURE ? param->m_pTexture : nullptr;
}

// Takes the texture out of the samplers and of the sets, so that a later blend does not bring it
// back. It must not be null: parameters that are numbers hold null as their texture and would be
// dropped too.
void RenderMgrComms::ForgetTexture(const GfxTexture* texture)
{
    for (GfxSamplerEntry& sampler : s_samplers)
        if (sampler.m_pTexture == texture)
            sampler.m_pTexture = nullptr;
    if (GfxTexture*& gradient = RenderMgr::GetSettings().m_lensVignettes[0].m_pTexture; gradient == texture)
        gradient = nullptr; // a movie's
    const auto forgetIn = [texture](ParamSet& set)
    {
        for (int i = 0; i < MaxParams; ++i)
            if (set.m_present[i] && set.m_params[i].m_pTexture == texture)
                set.m_present.reset(i);
    };
    forgetIn(s_blended);
    for (RenderInfo& info : std::span(s_infos, s_infoCount))
        forgetIn(info.m_set);
}

// A view of the static array: later parameters change its values in place, but not the length
// already handed out.
std::span<const float> RenderMgrComms::GetEffectLODs()
{
    return { s_effectLODs, static_cast<std::size_t>(s_effectLODCount) };
}
