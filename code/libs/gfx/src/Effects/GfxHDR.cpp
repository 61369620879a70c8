// The brightness of the image is known as a histogram. Each frame counts the pixels of one of its buckets: a
// first pass marks them in the stencil buffer, a second one, inside an occlusion query, counts the marks. The
// count is read just before the bucket's next turn, when it has long been there.
#include "gfx/GfxHDR.h"

#include "gfx/Gfx.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "gfx/shaders/compiled/HDR.h"

#include <algorithm>
#include <cmath>
#include <d3d9.h>

namespace
{
constexpr int BucketCount = 16;

struct Bucket
{
    float m_lower; // luminance
    float m_upper;
    DWORD m_pixelCount;
    float m_scalar; // that the counted image was drawn with
    std::int32_t m_query;
    bool m_issued;
    float m_issuedScalar;
};
Bucket s_buckets[BucketCount];
int s_measured = -1; // the last bucket
int s_framesToWait;  // until all buckets tell of the scene that is seen now
float s_adaptedScalar = 1;
float s_scalar = 1;

GfxShader* s_shader;
GfxDB s_ring;
std::int32_t s_lumMin;
std::int32_t s_lumMax;
std::int32_t s_tonemapScalar;
GfxSamplerEntry s_scene;

// Null while the device is lost.
IDirect3DQuery9* GetQuery(const Bucket& bucket)
{
    return bucket.m_query == -1 ? nullptr : Gfx::GetOcclusionQuery(bucket.m_query);
}

void DrawQuad()
{
    const GfxViewport& viewport = Gfx::GetContext().m_viewport;
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, viewport.m_width, viewport.m_height);
}

void MeasureBucket(Bucket& bucket, GfxTexture* scene)
{
    GfxStateScope states({ { r_depthTestEnable, 0 },
                           { r_depthWriteEnable, 0 },
                           { r_alphaBlendEnable, 0 },
                           { r_alphaTestEnable, 1 },
                           { r_alphaFunc, GFX_CMP_GREATEREQUAL },
                           { r_alphaRef, 1 },
                           { r_colorWriteEnable, 0 },
                           { r_stencilTestEnable, 1 },
                           { r_stencilMask, 1 },
                           { r_stencilWriteMask, 1 },
                           { r_stencilRef, 1 },
                           { r_stencilFunc, GFX_CMP_ALWAYS },
                           { r_stencilPass, GFX_STENCILOP_REPLACE },
                           { r_stencilFail, GFX_STENCILOP_KEEP },
                           { r_stencilZFail, GFX_STENCILOP_KEEP } });
    Gfx::Clear(D3DCLEAR_STENCIL);

    Gfx::SetConst(s_lumMin, &bucket.m_lower);
    const float upper = bucket.m_upper < 1 ? bucket.m_upper : 10000;
    Gfx::SetConst(s_lumMax, &upper);
    GfxPostProcess::SetTexture(&s_scene, scene);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(s_shader);
    DrawQuad();

    Gfx::SetState(0, r_alphaTestEnable);
    Gfx::SetState(GFX_CMP_EQUAL, r_stencilFunc);
    Gfx::SetState(GFX_STENCILOP_KEEP, r_stencilPass);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pDepthStencilOnlyPS);
    IDirect3DQuery9* const query = GetQuery(bucket);
    if (query)
        query->Issue(D3DISSUE_BEGIN);
    DrawQuad();
    if (query)
        query->Issue(D3DISSUE_END);
    bucket.m_issued = query != nullptr;
    bucket.m_issuedScalar = s_scalar;
}

void Measure(GfxTexture* scene)
{
    s_measured = (s_measured + 1) % BucketCount;
    // The scene cannot be read while it is the target.
    Gfx::BeginTarget(-1);
    MeasureBucket(s_buckets[s_measured], scene);
    Gfx::EndTarget(-1);

    Bucket& next = s_buckets[(s_measured + 1) % BucketCount];
    IDirect3DQuery9* const query = GetQuery(next);
    if (!next.m_issued || !query)
        return;
    DWORD count;
    if (query->GetData(&count, sizeof count, 0) == S_OK)
    {
        next.m_pixelCount = count;
        next.m_scalar = next.m_issuedScalar;
    }
    next.m_issued = false;
}

// So many percent of the image are brighter.
float LuminanceAtPercent(float percent)
{
    double total = 0;
    for (const Bucket& bucket : s_buckets)
        total += bucket.m_pixelCount;
    double left = std::trunc(total * percent / 100);
    const Bucket* bucket = &s_buckets[BucketCount - 1];
    for (; bucket != s_buckets && bucket->m_pixelCount < left; --bucket)
        left -= bucket->m_pixelCount;
    const double share = bucket->m_pixelCount == 0 ? 0 : std::min(left / bucket->m_pixelCount, 1.0);
    return std::lerp(bucket->m_upper, bucket->m_lower, static_cast<float>(share));
}

float Limit(const GfxHDRSettings& settings, float scalar)
{
    return std::max(settings.m_minScalar, std::min(settings.m_maxScalar, scalar));
}

void Adapt(const GfxHDRSettings& settings, float seconds)
{
    const auto getFactor = [](float luminance, float percent)
    { return luminance / std::max(LuminanceAtPercent(percent), 0.0001f); };
    const float factor = std::max(getFactor(settings.m_luminanceA, settings.m_percentA),
                                  getFactor(settings.m_luminanceB, settings.m_percentB));
    // The counts are those of earlier frames: to apply the factor to the present scalar would overshoot.
    float countedScalar = 0;
    for (const Bucket& bucket : s_buckets)
        countedScalar += bucket.m_scalar / BucketCount;
    const float target = Limit(settings, countedScalar * factor);
    const float kept = std::pow(settings.m_adaptationSpeed, settings.m_adaptationConstant * seconds);
    s_adaptedScalar = std::lerp(target, s_adaptedScalar, kept);
}
}

void GfxHDR::Init()
{
    for (int i = 0; i < BucketCount; ++i)
    {
        const auto getBound = [](int step) { return std::pow(static_cast<float>(step) / BucketCount, 1.5f); };
        s_buckets[i] = { getBound(i), getBound(i + 1), 1, 1, Gfx::CreateOcclusionQuery(), false, 1 };
    }
    s_shader = GfxShader::Create(Shaders::LuminanceRangePS, GFX_SHADER_PIXEL);
    s_ring.Init("GfxHDR", 5, GFX_PRIM_TRIANGLESTRIP, 4, 4);
    s_lumMin = Gfx::RegisterShaderConst("g_LumMin", GFX_PARAM_FLOAT, 1);
    s_lumMax = Gfx::RegisterShaderConst("g_LumMax", GFX_PARAM_FLOAT, 1);
    s_tonemapScalar = Gfx::RegisterShaderConst("g_TonemapScalar", GFX_PARAM_FLOAT, 1);
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_scene, "g_Tex");
    ForgetScene();
}

void GfxHDR::Term()
{
    for (const Bucket& bucket : s_buckets)
        if (bucket.m_query != -1)
            Gfx::ReleaseOcclusionQuery(bucket.m_query);
    GfxShader::Destroy(s_shader);
    s_ring.Term();
}

void GfxHDR::Render(const GfxHDRSettings& settings, GfxTexture* scene, float seconds)
{
    if (!scene || !settings.m_enabled)
        ForgetScene();
    else
    {
        Measure(scene);
        if (s_framesToWait > 0)
        {
            --s_framesToWait;
            s_adaptedScalar = Limit(settings, s_adaptedScalar);
        }
        else
            Adapt(settings, seconds);
    }
    s_scalar = settings.m_enabled ? s_adaptedScalar : 1;
    Gfx::SetConst(s_tonemapScalar, &s_scalar);
    Gfx::ForgetShaderSelection();
}

// The dark buckets are counted first, so half a histogram would tell of a dark scene. It takes one round to
// measure all, and another to read them.
void GfxHDR::ForgetScene()
{
    s_framesToWait = 2 * BucketCount;
}

float GfxHDR::GetTonemapScalar()
{
    return s_scalar;
}
