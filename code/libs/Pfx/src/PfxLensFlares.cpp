// Sprites on the line from a light through the centre of the screen. Whether the light can be seen is asked
// of the graphics processor with a single point; the answer is fetched two frames later, so nobody waits.
#include "Pfx/shaders/compiled/LensFlare.h"
#include "Pfx/src/PfxBuild.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"

#include <atomic>
#include <cmath>

namespace Pfx
{
namespace
{
constexpr int MaxFlares = 330;
constexpr std::uint32_t MaxSprites = 100; // of a frame
constexpr int QueriesPerFlare = 3;        // one for each frame that may be under way
constexpr std::uint32_t SpriteVertexDecl = 5;

// Serves the sprites and the query points alike, both already projected. The 24 bytes are 12 for
// the position, 4 for the colour and 8 for the texture coordinates, and must match the vertex
// declaration.
struct SpriteVertex
{
    Vec3 m_position;
    std::uint32_t m_colour;
    float m_u;
    float m_v;
};
static_assert(sizeof(SpriteVertex) == 24);

// The drawing side's; the main thread reads the pixels, and clears both for a new flare. A stale value only
// delays a change by a frame.
struct Query
{
    std::int32_t m_slot; // of the device; -1: none
    std::atomic<bool> m_issued;
    std::atomic<std::uint32_t> m_pixels;
};
using Queries = Query[QueriesPerFlare];

// The drawing side gets copies and the query pointer, not this struct, so a flare can be released
// while its last frame is still to be drawn.
struct PfxLensFlare
{
    bool m_everVisible;
    std::uint64_t m_lastSeen;
    std::uint64_t m_lastHidden;
    const PfxEffect* m_pEffect;
    const PfxLensFlareDefinition* m_pDefinition;
    Query* m_pQueries;
    float m_fadeFromHidden; // where it had got to when it came into sight
    float m_fadeFromVisible;
};

struct FlareDraw
{
    Query* m_pQueries;
    GfxSamplerEntry m_texture;
    std::uint32_t m_firstSprite;
    std::uint32_t m_spriteCount;
};

// One frame's flares. m_sources and m_flares share their index: point i is drawn for the queries
// of flare i.
struct Slot
{
    FlareDraw m_flares[MaxFlares];
    SpriteVertex m_sources[MaxFlares];
    std::uint32_t m_flareCount;
    int m_queryFrame;
    GfxVB* m_pSprites;
    std::uint32_t m_spriteCount;
};

PfxPool<PfxLensFlare> s_flares;
std::uint32_t s_peakFlares;
Queries s_queries[MaxFlares];
// A stack. With n flares in use the entries 0 to MaxFlares - n - 1 are free, so the first flare
// taken, which makes the count 1, gets entry 329.
Query* s_freeQueries[MaxFlares]; // as many as flares are free
int s_queryFrame;
Slot s_slots[3];
GfxDB s_sourceRing;
GfxShader* s_flareShader;
std::int32_t s_textureParam;

Vec3 GetSource(const PfxLensFlare& flare)
{
    const Vec3 position = flare.m_pEffect->m_world.GetTranslation();
    const Vec3& offset = flare.m_pDefinition->m_offset;
    if (!(flare.m_pDefinition->m_flags & PFX_FLARE_VIEW_OFFSET))
        return position + offset;
    // Here the offset is taken along axes that face the camera. With forward (0, 0, 1), right is
    // (-1, 0, 0) and the cross product gives (0, 1, 0). A positive z moves the source away from
    // the camera.
    const Vec3 forward = (position - GetCamera(nullptr).GetTranslation()).Normalized();
    const Vec3 right = Vec3{ -forward.z, 0, forward.x }.Normalized();
    return position + right * offset.x + right.Cross(forward).Normalized() * offset.y + forward * offset.z;
}

// What lies behind the camera lands beyond the far plane.
Vec3 Project(const Vec3& point, const Matrix44& viewProjection)
{
    const Vec4 clip = viewProjection.Transform({ point.x, point.y, point.z, 1 });
    // A w of 0 cannot be divided by. Depth 2 is past the far plane at 1, so the point draws no
    // pixels and the flare counts as hidden.
    return clip.w != 0 ? ToVec3(clip) * (1 / clip.w) : Vec3{ 0, 0, 2 };
}

// From 0 to 1; it goes on from where it is when the flare changes in the middle of a fade.
float UpdateFade(PfxLensFlare& flare, bool visible, std::uint64_t now)
{
    const std::uint64_t fadeIn = flare.m_pDefinition->m_fadeInMilliseconds * 1000;
    const std::uint64_t fadeOut = flare.m_pDefinition->m_fadeOutMilliseconds * 1000;
    flare.m_everVisible |= visible;
    if (visible)
    {
        // m_fadeFromHidden does not change while the flare is visible, so it is the level the fade
        // began at. With 0.4 there, a fade of 500 ms and 100 ms in sight, the result is 0.2 + 0.4
        // = 0.6. A fade of 0 ms fails the comparison and gives 1 without dividing by zero.
        const std::uint64_t shown = now - flare.m_lastHidden;
        flare.m_lastSeen = now;
        flare.m_fadeFromVisible =
            shown < fadeIn ? std::min(ToSeconds(shown) / ToSeconds(fadeIn) + flare.m_fadeFromHidden, 1.0f)
                           : 1;
        return flare.m_fadeFromVisible;
    }
    // The reverse: from 0.6, a fade-out of 1000 ms is down to 0.35 after 250 ms.
    const std::uint64_t hidden = now - flare.m_lastSeen;
    flare.m_lastHidden = now;
    flare.m_fadeFromHidden =
        flare.m_everVisible && hidden < fadeOut
            ? std::max(flare.m_fadeFromVisible - ToSeconds(hidden) / ToSeconds(fadeOut), 0.0f)
            : 0;
    return flare.m_fadeFromHidden;
}

std::uint32_t GetElementColour(const PfxLensFlareElement& element, float edgeness, float alphaScale)
{
    const auto mix = [&](int channel)
    {
        const float centre = GetChannel(element.m_centreColour, channel);
        return centre + std::trunc(edgeness * (GetChannel(element.m_edgeColour, channel) - centre));
    };
    // Alpha is clamped because its scale may exceed 1 and PutChannel keeps the low 8 bits: 300
    // would become 44. The other channels lie between two bytes already.
    return PutChannel(std::clamp(mix(ALPHA) * alphaScale, 0.0f, 255.0f), ALPHA) | PutChannel(mix(RED), RED) |
           PutChannel(mix(GREEN), GREEN) | PutChannel(mix(BLUE), BLUE);
}

// Appends one quad; the caller checks that there is room. An m_place of 1 is on the light, 0 the
// middle of the screen, -1 the mirrored point opposite the light.
void WriteSprite(Slot& slot, const PfxLensFlareElement& element, const Vec3& source, float angle,
                 std::uint32_t colour)
{
    const float sine = element.m_turns ? std::sin(angle) : 0;
    const float cosine = element.m_turns ? std::cos(angle) : 1;
    SpriteVertex* vertex =
        static_cast<SpriteVertex*>(slot.m_pSprites->m_pData.Get()) + 4 * slot.m_spriteCount++;
    for (const bool isRight : { true, false })
        for (const bool isTop : { true, false })
        {
            const float x = isRight ? element.m_halfWidth : -element.m_halfWidth;
            const float y = isTop ? element.m_halfHeight : -element.m_halfHeight;
            *vertex++ = { { source.x * element.m_place + x * cosine - y * sine,
                            source.y * element.m_place + x * sine + y * cosine, 0.5f },
                          colour,
                          isRight ? element.m_right : element.m_left,
                          isTop ? element.m_top : element.m_bottom };
        }
}

void WriteSprites(Slot& slot, const PfxLensFlareDefinition& definition, const Vec3& source, float fade)
{
    const float distance = std::hypot(source.x, source.y);
    const float aspect = static_cast<float>(Gfx::GetBackBufferHeight()) / Gfx::GetBackBufferWidth();
    // Reaches 1 at a distance equal to the screen's height over its width. At 1280 by 720 that is
    // 0.5625, so a light at distance 0.28125 is half way between the two brightnesses.
    const float edgeness = std::min(distance / aspect, 1.0f);
    const float intensity =
        ((1 - edgeness) * definition.m_centreBrightness + edgeness * definition.m_edgeBrightness) * fade;
    // Turns the top of a sprite towards the light: -pi/4 for a source at (0.5, 0.5), and pi/4 at
    // (-0.5, 0.5), where atan alone cannot tell left from right and half a turn is added.
    const float angle = (std::abs(source.x) > 0.0001f ? std::atan(source.y / source.x) - Pi / 2 : 0) +
                        (source.x < 0 ? Pi : 0);
    for (const PfxLensFlareElement& element : definition.m_elements.Get())
    {
        // The limit is the frame's, not the flare's: flares prepared after it is reached get no
        // sprites, but their visibility is still asked for.
        if (slot.m_spriteCount == MaxSprites)
            return;
        const auto [least, most] = element.m_alpha;
        // Falls with the element's distance from the light on the screen. With least 0.2, most 0.8
        // and the light 0.5 from the centre, an element at place 1 gets 0.8, at 0 gets 0.8 - 0.5 +
        // 0.2 = 0.5, and at -1 the sum is 0, raised to 0.2.
        const float alpha =
            std::min(std::max(most - distance * std::abs(1 - element.m_place) + least, least), most);
        WriteSprite(slot, element, source, angle, GetElementColour(element, edgeness, alpha * intensity));
    }
}

void PrepareFlare(Slot& slot, PfxLensFlare& flare, const Matrix44& viewProjection, std::uint64_t now)
{
    const Vec3 source = Project(GetSource(flare), viewProjection);
    slot.m_sources[slot.m_flareCount] = { source, 0xFFFFFFFF, 0, 0 };
    FlareDraw& draw = slot.m_flares[slot.m_flareCount++];
    draw.m_pQueries = flare.m_pQueries;
    GfxTexture* const texture = flare.m_pDefinition->m_pTexture;
    draw.m_texture.m_pTexture = texture ? texture : Gfx::GetDefaultSamplerEntry().m_pTexture.Get();
    draw.m_firstSprite = slot.m_spriteCount;
    // Looks at the query that this frame will issue again, so it holds the latest answer fetched.
    // A flare whose fade is 0 writes no sprites but keeps its point, or it could not come back
    // into sight.
    if (const float fade = UpdateFade(flare, flare.m_pQueries[s_queryFrame].m_pixels > 0, now); fade > 0)
        WriteSprites(slot, *flare.m_pDefinition, source,
                     fade * (1 - flare.m_pEffect->m_fade) * (1 - GetBuildSlot().m_fadeAmount));
    draw.m_spriteCount = slot.m_spriteCount - draw.m_firstSprite;
}

IDirect3DQuery9* GetOsQuery(const Query& query)
{
    // Without a device query m_pixels stays 0, so the flare is not shown.
    return query.m_slot != -1 ? Gfx::GetOcclusionQuery(query.m_slot) : nullptr;
}

void IssueQuery(Query& query, std::uint32_t sourceVertex)
{
    IDirect3DQuery9* const os = GetOsQuery(query);
    // The null test comes first, so that m_issued is not set for a query that does not exist. One
    // still waiting to be read is not begun again.
    if (!os || query.m_issued.exchange(true))
        return;
    os->Issue(D3DISSUE_BEGIN);
    Gfx::DrawPrimitive(1, GFX_PRIM_POINTLIST, sourceVertex);
    os->Issue(D3DISSUE_END);
}

// An answer that is not there yet leaves the one before.
void ReadQuery(Query& query)
{
    IDirect3DQuery9* const os = GetOsQuery(query);
    DWORD pixels;
    // The flag is cleared even if the answer is not ready, which lets the query be issued again.
    // If CreateLensFlares has cleared it before this, the old flare's answer is not fetched for
    // the new one.
    if (query.m_issued.exchange(false) && os && os->GetData(&pixels, sizeof pixels, 0) == S_OK)
        query.m_pixels = pixels;
}

void QueryVisibility(const Slot& slot)
{
    // The points are tested against the scene's depth but must leave no mark in the picture;
    // RenderLensFlares has already turned depth writes off.
    const GfxStateScope states({ { r_colorWriteEnable, 0 }, { r_depthTestEnable, 1 } });
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pDepthStencilOnlyPS);
    s_sourceRing.Write(slot.m_sources, slot.m_flareCount);
    if (s_sourceRing.Bind() == 0)
        return;
    for (std::uint32_t i = 0; i < slot.m_flareCount; ++i)
    {
        Query* const queries = slot.m_flares[i].m_pQueries;
        IssueQuery(queries[slot.m_queryFrame], i);
        // The next index is also the oldest: when query 0 is issued, query 1 dates from two frames
        // before.
        ReadQuery(queries[(slot.m_queryFrame + 1) % QueriesPerFlare]);
    }
}

void DrawSprites(const Slot& slot)
{
    if (slot.m_spriteCount == 0)
        return;
    slot.m_pSprites->Upload(slot.m_spriteCount * 4 * sizeof(SpriteVertex));
    Gfx::SetPixelShader(s_flareShader);
    Gfx::SetVertexDecl(SpriteVertexDecl);
    Gfx::SetVertexStream(0, slot.m_pSprites, 0);
    for (const FlareDraw& flare : std::span(slot.m_flares, slot.m_flareCount))
    {
        Gfx::SetTexture(s_textureParam, &flare.m_texture);
        for (std::uint32_t i = 0; i < flare.m_spriteCount; ++i)
            Gfx::DrawPrimitive(4, GFX_PRIM_TRIANGLESTRIP, (flare.m_firstSprite + i) * 4);
    }
}
}

void InitLensFlares()
{
    s_flares.Init("Pfx:PfxLensFlare", "Pfx:LensFlareEffectsFree", "Pfx:LensFlareEffectsUsed", MaxFlares,
                  &s_peakFlares);
    s_sourceRing.Init("PfxLensFlare", SpriteVertexDecl, 0, MaxFlares, 4);
    for (Slot& slot : s_slots)
    {
        slot.m_flareCount = 0;
        slot.m_pSprites = GfxVB::Create(MaxSprites * 4 * sizeof(SpriteVertex), true, "Pfx");
        for (FlareDraw& flare : slot.m_flares)
            GfxTexture::InitSamplerEntry(&flare.m_texture);
    }
    s_flareShader = GfxShader::Create(Shaders::LensFlarePS, GFX_SHADER_PIXEL);
    s_textureParam = Gfx::RegisterShaderConst("g_LensFlareTex", GFX_PARAM_TEXTURE, 1);
    for (int i = 0; i < MaxFlares; ++i)
    {
        s_freeQueries[i] = s_queries[i];
        for (Query& query : s_queries[i])
            query.m_slot = Gfx::CreateOcclusionQuery();
    }
    // The first PrepareLensFlares steps this to 0.
    s_queryFrame = -1;
}

void TermLensFlares()
{
    // Flares may share a texture, so the pointer is cleared with the release and the next flare
    // skips it. The walk needs the pool, which is why s_flares.Term comes last.
    for (const PfxLensFlare* flare : s_flares)
        if (GfxTexture* const texture = flare->m_pDefinition->m_pTexture; texture && texture->m_pOs)
            std::exchange(texture->m_pOs, nullptr)->Release();
    for (const Slot& slot : s_slots)
        slot.m_pSprites->Free();
    s_sourceRing.Term();
    GfxShader::Destroy(s_flareShader);
    for (const Queries& queries : s_queries)
        for (const Query& query : queries)
            if (query.m_slot != -1)
                Gfx::ReleaseOcclusionQuery(query.m_slot);
    s_flares.Term();
}

void CreateLensFlares(const PfxEffect* effect)
{
    for (const PfxLensFlareDefinition& definition : effect->m_pDefinition->m_lensFlares.Get())
    {
        PfxLensFlare* const flare = definition.m_flags & PFX_FLARE_ENABLED ? s_flares.Take() : nullptr;
        if (!flare)
            continue;
        *flare = { .m_pEffect = effect,
                   .m_pDefinition = &definition,
                   .m_pQueries = s_freeQueries[MaxFlares - s_flares.GetCount()] };
        // What they saw was another flare.
        for (Query& query : std::span(flare->m_pQueries, QueriesPerFlare))
        {
            // A new flare has to start hidden: that first update sets m_lastHidden, from which the
            // fade-in is timed. With pixels left over, the time in sight would be counted from 0
            // and the fade skipped.
            query.m_issued = false;
            query.m_pixels = 0;
        }
        if (definition.m_pTexture && !definition.m_pTexture->m_pOs)
            definition.m_pTexture->CreateFromMemory();
    }
}

void ReleaseLensFlares(const PfxEffect* effect)
{
    for (PfxLensFlare* flare : s_flares)
        if (flare->m_pEffect == effect)
        {
            // Done before Give, while the count still includes this flare: with 5 in use it goes
            // to entry 325, just above the free ones at 0 to 324.
            s_freeQueries[MaxFlares - s_flares.GetCount()] = flare->m_pQueries;
            s_flares.Give(flare);
        }
}

void PrepareLensFlares(std::uint64_t gameTime)
{
    Slot& slot = s_slots[frameCounter % 3];
    // Emptied before the device is checked, so that old flares are not drawn from this slot while
    // the device cannot be used.
    slot.m_flareCount = slot.m_spriteCount = 0;
    if (Gfx::GetDeviceState() != DeviceState::Usable)
        return;
    // The slot keeps its own copy, as s_queryFrame may have moved on by the time the slot is
    // drawn.
    slot.m_queryFrame = s_queryFrame = (s_queryFrame + 1) % QueriesPerFlare;
    const Matrix44 viewProjection = GetViewProjection();
    for (PfxLensFlare* flare : s_flares)
        if (flare->m_pEffect->m_playState == PfxPlayState::Playing)
            PrepareFlare(slot, *flare, viewProjection, gameTime);
}

void RenderLensFlares()
{
    // At frameCounter 7 this is slot 0, while PrepareLensFlares fills slot 1.
    const Slot& slot = s_slots[(frameCounter - 1) % 3];
    if (slot.m_flareCount == 0)
        return;
    // Source and destination are both added in full, so the sprites brighten what is there. The
    // depth comparison is of use to QueryVisibility, which turns the test on for its points.
    const GfxStateScope states({ { r_depthWriteEnable, 0 },
                                 { r_depthTestEnable, 0 },
                                 { r_depthFunc, GFX_CMP_LESSEQUAL },
                                 { r_cullMode, GFX_CULL_NONE },
                                 { r_alphaTestEnable, 0 },
                                 { r_alphaBlendEnable, 1 },
                                 { r_blendOpColor, GFX_BLENDOP_ADD },
                                 { r_blendOpAlpha, GFX_BLENDOP_ADD },
                                 { r_blendSrcColor, GFX_BLEND_ONE },
                                 { r_blendDstColor, GFX_BLEND_ONE } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    QueryVisibility(slot);
    DrawSprites(slot);
    Gfx::ForgetShaderSelection();
}
}
