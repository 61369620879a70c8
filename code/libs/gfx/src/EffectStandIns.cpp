// Bodies for what others call already, until the screen effects, the light volumes and the shadow map are
// here: images pass through unchanged, and nothing is lit or shadowed.
#include "gfx/GfxBloom.h"
#include "gfx/GfxDOF.h"
#include "gfx/GfxHDR.h"
#include "gfx/GfxLensVignetteEffect.h"
#include "gfx/GfxParticleComposite.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxPreLight.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShadow.h"

// One object serves every caller: it is made on the first call and handed out by reference, so a
// value that one caller writes is what the next one reads.
GfxScreenState& Gfx::GetScreenState()
{
    static GfxScreenState state;
    return state;
}

void GfxPostProcess::InitSampler(GfxFilter, GfxSamplerEntry*, const char*) {}

void GfxPostProGaussianBlur::Init() {}
void GfxPostProGaussianBlur::Term() {}
void GfxPostProGaussianBlur::SetWeights(float) {}
void GfxPostProGaussianBlur::SetUVOffset(float, float) {}
void GfxPostProGaussianBlur::SelectShader() {}
// Its images are named by slots, not given as textures, so there is no input to hand back as the
// effects below do. A caller has to expect null.
GfxTexture* GfxPostProGaussianBlur::Render(std::int32_t, std::int32_t, float, float)
{
    return nullptr;
}

void GfxBloom::Init(const std::int32_t[3], const std::int32_t[3]) {}
void GfxBloom::Term() {}
// The very pointer that came in goes out again and the output slot is not drawn into. Callers must
// therefore go on with the returned texture, not with the one of the output slot.
GfxTexture* GfxBloom::Render(const GfxBloomSettings&, GfxTexture* input, std::int32_t)
{
    return input;
}
// Replaces the stored value, does not add to it: 0.1 set twice stays 0.1. Render above does not
// read it.
void GfxBloom::SetBrightness(float offset)
{
    Gfx::GetScreenState().m_brightness = offset;
}

void GfxDOF::Init() {}
void GfxDOF::Term() {}
// Of the two textures only the first, the image, comes back.
GfxTexture* GfxDOF::Render(const GfxDOFSettings&, GfxTexture* input, GfxTexture*, std::int32_t)
{
    return input;
}

void GfxFilmGrain::Init() {}
void GfxFilmGrain::Term() {}
GfxTexture* GfxFilmGrain::Render(const GfxFilmGrainState&, GfxTexture* input, std::int32_t)
{
    return input;
}

void GfxMotionBlur::Init() {}
void GfxMotionBlur::Term() {}
GfxTexture* GfxMotionBlur::Render(const GfxMotionBlurState&, GfxTexture* input, GfxTexture*, std::int32_t)
{
    return input;
}

void GfxHDR::Init() {}
void GfxHDR::Term() {}
// Gives no image back. What a caller can learn of it is the scalar below, which does not depend on
// these calls.
void GfxHDR::Render(const GfxHDRSettings&, GfxTexture*, float) {}
// The neutral factor: a colour multiplied by 1 stays as it is.
float GfxHDR::GetTonemapScalar()
{
    return 1;
}

void GfxLensVignetteEffect::Init() {}
void GfxLensVignetteEffect::Term() {}
// The settings are kept although Render draws nothing with them.
void GfxLensVignetteEffect::SetParams(const GfxLensVignetteSettings& settings)
{
    m_settings = settings;
}
void GfxLensVignetteEffect::Render(std::int32_t) {}

void GfxLUT::Init() {}
void GfxLUT::Term() {}
GfxTexture* GfxLUT::Render(const GfxLUTSettings&, const GfxLUTState&, float, GfxTexture* input, GfxTexture*,
                           std::int32_t)
{
    return input;
}
// No table is kept, and -1 stands for no slot. RemoveLUT ignores its argument, so handing it this
// -1 does no harm.
int GfxLUT::AddLUT(bool, GfxTexture*, float, bool)
{
    return -1;
}
void GfxLUT::RemoveLUT(int) {}
void GfxLUT::SetBaseLUTFromParam() {}
// Agrees with AddLUT: as no slot is ever given out, none can have been active.
int GfxLUT::ClearActiveLUT()
{
    return -1;
}
void GfxLUT::SetBlendTarget(float, float) {}

void GfxParticleComposite::Init() {}
void GfxParticleComposite::Term() {}
void GfxParticleComposite::Draw(float, float, GfxTexture*) {}

void GfxPreLight::Init() {}
void GfxPreLight::SetViewports(const GfxRect*, int) {}
void GfxPreLight::Term() {}
// The answer is constant, so a caller may ask once or every frame. The passes below may be called
// regardless; they do nothing.
bool GfxPreLight::IsEnabled()
{
    return false;
}
void GfxPreLight::ClearNormals() {}
void GfxPreLight::BeginNormals() {}
void GfxPreLight::EndNormals() {}
void GfxPreLight::BeginNormalDecals() {}
void GfxPreLight::EndNormalDecals() {}
void GfxPreLight::BeginLights(const Matrix44&, GfxTexture*, GfxTexture*, const Matrix44&) {}
void GfxPreLight::DrawDirectional(const DirLightValues&) {}
void GfxPreLight::DrawPoint(const PointLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::DrawSpot(const SpotLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::DrawStrip(const StripLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::EndLights() {}
void GfxPreLight::BeginVolumeDebug() {}
void GfxPreLight::EndVolumeDebug() {}
void GfxPreLight::DrawPointVolumeDebug(const PointLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::DrawSpotVolumeDebug(const SpotLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::DrawStripVolumeDebug(const StripLightValues&, const FrustumPlane[6], const Vec3&, float) {}
void GfxPreLight::DrawDebugViews(GfxTexture*, GfxTexture*, GfxTexture*) {}

void GfxShadow::Init() {}
void GfxShadow::Term() {}
void GfxShadow::SetSplits(const float*, int) {}
// The two results are filled in all the same, so that the caller does not go on with uninitialised
// matrices.
void GfxShadow::SetupCascades(const GfxShadowCamera&, const Vec3&, const Matrix44&, const Matrix44&, int,
                              Matrix44* lightView, Matrix44 projections[MaxCascades])
{
    *lightView = MatrixIdentity;
    // Writes MaxCascades matrices whatever the other arguments are, so the caller's array must
    // have room for that many.
    std::fill_n(projections, MaxCascades, MatrixIdentity);
}
void GfxShadow::BeginShadowMap() {}
void GfxShadow::SetCascade(const Matrix44&, float, int, float) {}
// Null for every index: test it before reading planes.
const FrustumPlane* GfxShadow::GetCascadePlanes(int)
{
    return nullptr;
}
const std::uint8_t* GfxShadow::GetCascadePlaneMask(int)
{
    return nullptr;
}
// Lies outside the cascade indexes, which start at 0, and fits the null planes and mask above.
int GfxShadow::GetCurrentCascade()
{
    return -1;
}
void GfxShadow::DrawDebugView() {}
void GfxShadow::DrawCascadeFrustumDebug(int, GfxUtils&) {}
void GfxShadow::DrawCascadeBoxDebug(int, GfxUtils&) {}

void GfxShadowSimple::Init() {}
void GfxShadowSimple::Term() {}
void GfxShadowSimple::SetTexture(GfxTexture*) {}
void GfxShadowSimple::Draw(const Matrix44&, const Matrix44&, const Matrix44&, const Vec3&, const Vec3&, float)
{
}

void GfxSheen::Init() {}
void GfxSheen::Term() {}
// Every object gets the same -1, so handles cannot tell objects apart here. Start and Stop accept
// it without effect, and IsActive answers false for it.
GfxSheenHandle GfxSheen::RegisterSheenObject(std::uint32_t, float, float, int)
{
    return -1;
}
void GfxSheen::UnregisterAll() {}
void GfxSheen::Start(GfxSheenHandle) {}
void GfxSheen::Stop(GfxSheenHandle) {}
bool GfxSheen::IsActive(GfxSheenHandle)
{
    return false;
}
void GfxSheen::Update() {}
// There is no array behind this, so it must not be indexed.
GfxMtl* GfxSheen::GetMaterials()
{
    return nullptr;
}
void GfxSheen::SetShaderParams(const GfxSheenState&, GfxSheenHandle, const Matrix44&, const Matrix44&) {}
