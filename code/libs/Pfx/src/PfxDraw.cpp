// The drawing side of the particles.
#include "Pfx/src/PfxBuild.h"

#include "gfx/GfxBuffers.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

namespace Pfx
{
namespace
{
// InitDraw fills both samplers and both ids below, so it has to run before the first DrawEmitter.
GfxSamplerEntry s_colour;
GfxSamplerEntry s_depth;
std::int32_t s_drawParam;
std::int32_t s_blendTechnique;

// Says whose matrices a draw uses. OfFrame takes those stored in the draw slot; the other two keep
// what the context holds. OfFrame comes first, so the zero-initialised static starts there.
enum class Camera
{
    OfFrame,
    OfContext,
    OfContextMirrored,
} s_camera;

// Where the material says nothing.
constexpr GfxStateValue DefaultStates[] = {
    { r_alphaBlendEnable, 1 },
    { r_separateAlphaBlendEnable, 0 },
    { r_alphaTestEnable, 0 },
    { r_alphaRef, 0 },
    { r_cullMode, GFX_CULL_CCW },
    { r_blendSrcColor, GFX_BLEND_SRCALPHA },
    { r_blendDstColor, GFX_BLEND_INVSRCALPHA },
    { r_blendOpColor, GFX_BLENDOP_ADD },
    { r_depthWriteEnable, 0 },
    { r_depthTestEnable, 1 },
};

// Laid over the material, so its own colour blend gives way to plain alpha blending. The target's
// alpha is multiplied by one minus the source's: from 1, two layers of alpha 0.25 leave 0.75 and
// then 0.5625.
constexpr GfxStateValue SeparateAlphaStates[] = {
    { r_alphaBlendEnable, 1 },
    { r_separateAlphaBlendEnable, 1 },
    { r_blendSrcColor, GFX_BLEND_SRCALPHA },
    { r_blendDstColor, GFX_BLEND_INVSRCALPHA },
    { r_blendOpColor, GFX_BLENDOP_ADD },
    { r_blendSrcAlpha, GFX_BLEND_ZERO },
    { r_blendDstAlpha, GFX_BLEND_INVSRCALPHA },
    { r_blendOpAlpha, GFX_BLENDOP_ADD },
};

void SetStates(std::span<const GfxStateValue> states)
{
    for (const GfxStateValue& state : states)
        Gfx::SetState(state.m_value, state.m_state);
}

// Particles are drawn between meshes and between the front end's screens, which must find the context as they
// left it.
class ContextGuard
{
public:
    // Takes its copy before anything is changed, so it must be constructed ahead of the first
    // SetCamera or SetState of a draw.
    ContextGuard() : m_view(Gfx::GetContext().m_view), m_projection(Gfx::GetContext().m_projection)
    {
        for (int state = 0; state < GfxRenderStateCount; ++state)
            m_states[state] = Gfx::GetState(static_cast<GfxRenderState>(state));
    }
    ~ContextGuard()
    {
        // Writes back only the states that differ now, so a draw that changed three of them costs
        // three calls.
        for (int state = 0; state < GfxRenderStateCount; ++state)
            if (const auto id = static_cast<GfxRenderState>(state); Gfx::GetState(id) != m_states[state])
                Gfx::SetState(m_states[state], id);
        SetCamera(m_view, m_projection);
    }

    static void SetCamera(const Matrix44& view, const Matrix44& projection)
    {
        if (view != Gfx::GetContext().m_view)
            Gfx::SetViewMatrix(view);
        if (projection != Gfx::GetContext().m_projection)
            Gfx::SetProjectionMatrix(projection);
    }

private:
    Matrix44 m_view;
    Matrix44 m_projection;
    std::uint32_t m_states[GfxRenderStateCount];
};

// The first geometry record of a slot uploads everything for all the records that share it. While
// m_sent stays set, later calls return at once, so vertices written after that call would not be
// uploaded.
void SendGeometry(PfxVB& slot)
{
    if (std::exchange(slot.m_sent, true))
        return;
    for (const PfxVB::Vertices& vertices : slot.m_vertices)
        if (vertices.m_used > 0)
            vertices.m_pBuffer->Upload(vertices.m_used * vertices.m_stride);
    slot.m_pIndices->Upload(slot.m_indexCount * sizeof(std::uint32_t));
}

// The order matters, as each layer overrides the one before: defaults, then the material, then
// separate alpha. The cull mode is turned last because it must start from whatever the others
// settled on.
void ApplyMaterial(const GfxMtl& material, bool separateAlpha)
{
    SetStates(DefaultStates);
    const std::uint64_t statesSet = material.Apply(~0ull);
    // The shift picks the bit numbered r_alphaBlendEnable out of the mask that Apply returned. A
    // material without that bit keeps its states even when separateAlpha is asked for.
    if (separateAlpha && statesSet >> r_alphaBlendEnable & 1)
        SetStates(SeparateAlphaStates);
    // A mirrored view reverses the winding of every triangle, so the culled side is swapped: the
    // default CCW becomes CW. Without it the front faces would vanish. Two-sided materials need no
    // change.
    if (const std::uint32_t cull = Gfx::GetState(r_cullMode);
        s_camera == Camera::OfContextMirrored && cull != GFX_CULL_NONE)
        Gfx::SetState(cull == GFX_CULL_CW ? GFX_CULL_CCW : GFX_CULL_CW, r_cullMode);
}

// Frame blending wins over a global override, which in turn wins over the technique of the
// context.
void SelectShaders(const PfxVBEmitter& record)
{
    const GfxShaderOverride& override = Gfx::GetShaderOverride();
    if (record.m_flags & PFX_DRAW_FRAME_BLEND)
        GfxShader::Select(record.m_pMaterial->m_pShaderSet, s_blendTechnique, 0, -1);
    else if (override.m_pSet)
        GfxShader::Select(override.m_pSet, override.m_technique, 0, -1);
    else
        GfxShader::Select(record.m_pMaterial->m_pShaderSet, Gfx::GetContext().m_technique, 0, -1);
}
}

void InitDraw()
{
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_colour, "g_t_Cbuffer");
    s_colour.m_sampler.m_mipFilter = GFX_FILTER_LINEAR;
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_depth, "g_t_Zbuffer");
    // Both texture axes. Past the edge, a coordinate of 1.1 reads the colour at 0.9 but the depth
    // at 0.1.
    for (int axis = 0; axis < 2; ++axis)
    {
        s_colour.m_sampler.m_address[axis] = GFX_ADDRESS_MIRROR;
        s_depth.m_sampler.m_address[axis] = GFX_ADDRESS_WRAP;
    }
    s_drawParam = Gfx::RegisterShaderConst("g_pfxDraw", GFX_PARAM_FLOAT, 4);
    s_blendTechnique = Gfx::GetTechniqueId("MainBlend");
}

void DrawEmitter(const PfxVBEmitter* record, GfxTexture* colour, GfxTexture* depth, bool separateAlpha)
{
    if (!record)
        return;
    PfxVB& slot = GetDrawSlot();
    const bool hasOwnProjection = record->m_flags & PFX_DRAW_OWN_PROJECTION;
    // With another camera such a record is skipped before the guard has copied anything.
    if (hasOwnProjection && s_camera != Camera::OfFrame)
        return; // it is not in the world
    // Lives until the function returns, so the early return of the mesh path restores the context
    // too.
    const ContextGuard guard;
    // An identity view means that these vertices are already relative to the camera. When neither
    // branch runs, the matrices of the other camera stay in place.
    if (hasOwnProjection)
        ContextGuard::SetCamera(MatrixIdentity, record->m_projection);
    else if (s_camera == Camera::OfFrame)
        ContextGuard::SetCamera(slot.m_view, slot.m_projection);

    // The scene's depth means something only to the camera that it was drawn with.
    const bool hasDepth = depth && !hasOwnProjection && s_camera == Camera::OfFrame;
    // The first component is what is left after fading, so a fade of 0.25 sends 0.75. The second
    // tells the shader whether depth may be used, the third is zero for a record with its own
    // projection.
    Gfx::SetConst(s_drawParam,
                  Vec4{ 1 - slot.m_fadeAmount, hasDepth ? 1.0f : 0.0f, hasOwnProjection ? 0.0f : 1.0f, 0 });

    if (record->m_pMeshSet)
    {
        // Solid, unless their materials say otherwise.
        Gfx::SetState(1, r_depthWriteEnable);
        // For meshes m_first and m_count select instance matrices, while further down they are
        // passed to the indexed draw.
        for (const Matrix44& world : std::span(slot.m_instances + record->m_first, record->m_count))
            record->m_pMeshSet->Draw(world);
        return;
    }

    SendGeometry(slot);
    // The slot keeps one vertex array per format, numbered from PFX_ION_BASIC, so that format
    // itself uses array 0.
    const PfxVB::Vertices& vertices = slot.m_vertices[record->m_vertexFormat - PFX_ION_BASIC];
    Gfx::SetVertexDecl(record->m_vertexFormat);
    Gfx::SetVertexStream(0, vertices.m_pBuffer, 0);
    Gfx::SetIndexBuffer(slot.m_pIndices);
    Gfx::SetWorldMatrix(record->m_world);
    ApplyMaterial(*record->m_pMaterial, separateAlpha);
    if (colour)
        GfxPostProcess::SetTexture(&s_colour, colour);
    if (depth)
        GfxPostProcess::SetTexture(&s_depth, depth);
    SelectShaders(*record);
    // Fewer than three indices cannot make a triangle.
    if (record->m_count >= 3)
        Gfx::DrawIndexedPrimitive(record->m_primitive, 0, record->m_first, record->m_count, vertices.m_used);
}

void DebugDrawBounds()
{
    // Reads the effect records of the draw slot, not the live effects, and draws each box only if
    // the record has it.
    const PfxVB& slot = GetDrawSlot();
    for (const PfxVBEffect& effect : std::span(slot.m_effects, slot.m_effectCount))
    {
        if (effect.m_hasBounds)
            GfxUtils::DrawBoxLocked(effect.m_bounds.m_centre, effect.m_bounds.m_half, 0xFF00FF00);
        if (effect.m_hasPathBounds)
            GfxUtils::DrawBoxLocked(effect.m_pathBounds.m_centre, effect.m_pathBounds.m_half, 0xFFFF0000);
    }
}

// Scopes do not nest: the destructor goes back to OfFrame and not to the camera found on entry.
OtherCameraScope::OtherCameraScope(bool mirrored)
{
    s_camera = mirrored ? Camera::OfContextMirrored : Camera::OfContext;
}

OtherCameraScope::~OtherCameraScope()
{
    s_camera = Camera::OfFrame;
}
}
