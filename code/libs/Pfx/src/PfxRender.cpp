// Fills a frame's slot: which emitters are built, in which order their particles, and the records of their
// draws.
#include "Pfx/src/PfxBuild.h"

#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"

#include <bit>
#include <cmath>
#include <cstring>
#include <functional>

namespace Pfx
{
namespace
{
// Used in turn by frame number: one is filled for this frame while that of the frame before is
// drawn.
PfxVB* s_slots[3];
PfxParticle** s_sorted; // of the emitter that is being built

// The thread's effects are built with those of the frame before.
Matrix44 s_camera = MatrixIdentity;
Matrix44 s_view = MatrixIdentity;
Matrix44 s_projection = MatrixIdentity;
float s_fadeAmount;

// Indexed by m_renderType, so the order has to follow that enumeration; the assertion below checks
// just the count.
constexpr void (*Builders[])(PfxBuild&) = {
    BuildCameraQuads,   BuildOrientedQuads, BuildAxisQuads,     BuildAxisQuads,
    BuildOrientedChain, BuildFacingChain,   BuildFacingChain,   BuildTubes,
    BuildCones,         BuildSpheres,       BuildMeshInstances, BuildMeshInstances,
};
static_assert(std::size(Builders) == PFX_MESHES_ALT + 1);

PfxVB::Vertices CreateVertices(std::uint32_t capacity, std::uint32_t stride)
{
    // The rounding leaves at least 128 bytes beyond the last vertex: 128 bytes become 256, and 129
    // become 384.
    return { GfxVB::Create((capacity * stride + 255) & ~127u, true, "Pfx", nullptr, 128), capacity, stride,
             0 };
}

Vec3 GetFadePoint(const PfxEffect* effect, const Vec3& camera)
{
    switch (effect->m_fadeMode)
    {
    case PFX_FADE_BOUNDS_CENTRE:
        return effect->m_bounds.m_centre;
    case PFX_FADE_BOUNDS_NEAREST:
        return Intersect::ClosestPointOnAABB(effect->m_bounds, camera);
    case PFX_FADE_PATH_CENTRE:
        return effect->m_pathBounds.m_centre;
    case PFX_FADE_PATH_NEAREST:
        return Intersect::ClosestPointOnAABB(effect->m_pathBounds, camera);
    default:
        return effect->m_world.GetTranslation();
    }
}

Vec3 GetSortPoint(const PfxEffect* effect, const Vec3& camera)
{
    switch (effect->m_sortMode)
    {
    case PFX_SORT_BOUNDS_CENTRE:
        return effect->m_bounds.m_centre;
    case PFX_SORT_BOUNDS_NEAREST:
        return Intersect::ClosestPointOnAABB(effect->m_bounds, camera);
    default:
        return effect->m_world.GetTranslation();
    }
}

// Runs from 0 at the start distance to 1 at the end distance: with 10 and 30, a point 15 away
// gives 0.25. A negative start, or an end not beyond it, leaves 0, which also keeps the division
// from zero.
void UpdateEffectFade(PfxEffect* effect)
{
    const float start = effect->m_fadeStartDistance;
    const float end = effect->m_fadeEndDistance;
    effect->m_fade = 0;
    if (start < 0 || end <= start)
        return;
    const Vec3 camera = GetCamera(effect).GetTranslation();
    effect->m_fade =
        std::clamp((Distance(camera, GetFadePoint(effect, camera)) - start) / (end - start), 0.0f, 1.0f);
}

// What leaves the box before the camera comes in on its other side, and fades towards the sphere within it.
void WrapAroundCamera(PfxEmitter* emitter, const Matrix44& camera)
{
    const float radius = emitter->m_pParams->m_wrapRadius;
    if (!(radius > 0))
        return;
    // The box stays aligned to the axes when the camera turns; its centre moves, one radius along
    // the camera's third row.
    const Vec3 centre = camera.GetTranslation() + camera.GetRow(2) * radius;
    const float clearSquared = 0.64f * radius * 0.64f * radius;
    for (PfxParticle* particle : GetParticles(emitter))
    {
        if (!particle->Has(PFX_PARTICLE_ALIVE))
            continue;
        for (int axis = 0; axis < 3; ++axis)
        {
            const float low = centre[axis] - radius;
            // fmod keeps the sign, so what lies below needs a further side length: with a radius
            // of 10, -3 becomes 17 and 23 becomes 3. A particle several boxes away comes back in
            // one step.
            const float within = particle->m_position[axis] - low;
            if (within < 0 || within > 2 * radius)
                particle->m_position[axis] =
                    low + std::fmod(within, 2 * radius) + (within < 0 ? 2 * radius : 0);
        }
        // Squares are compared, which saves the root and bends the fade. With a radius of 10,
        // nothing fades within 6.4; at 8 the alpha is scaled by 1 - 23.04 / 59.04, about 0.61, and
        // from 10 on, in the corners of the box, by 0.
        const float beyond = (particle->m_position - centre).LengthSquared() - clearSquared;
        if (beyond > 0)
            particle->m_colour = GetParticleVertexColour(
                *particle, 1 - std::min(beyond / (radius * radius - clearSquared), 1.0f),
                emitter->m_pLayer->m_vertexFormat);
    }
}

bool IsBeyondLOD(const PfxLayerDefinition& layer, const Matrix44& matrix, const Matrix44& camera)
{
    // A layer whose index lies past the distances is drawn however far away it is. A distance that
    // is just reached counts as beyond.
    const std::span<const float> distances = g_pSystem->m_lodDistances;
    return layer.m_lodIndex < distances.size() &&
           Distance(camera.GetTranslation(), matrix.GetTranslation()) >= distances[layer.m_lodIndex];
}

// The living. The camera is in their space.
std::span<PfxParticle* const> SortParticles(const PfxEmitter* emitter, const Vec3& camera)
{
    // The result is a view of s_sorted, so it holds until the next call; BuildEmitter uses it up
    // before another emitter is sorted.
    PfxParticle** end = s_sorted;
    bool isNewestFirst = true;
    for (PfxParticle* particle : GetParticles(emitter))
        if (particle->Has(PFX_PARTICLE_ALIVE))
        {
            // Notes while gathering whether the birth times already fall or stay level, so that a
            // list in order needs no sort.
            isNewestFirst &= end == s_sorted || end[-1]->m_birthTime >= particle->m_birthTime;
            *end++ = particle;
        }
    const std::span<PfxParticle*> particles(s_sorted, end);

    const PfxParticleSort mode = emitter->m_pLayer->m_particleSort;
    if (mode == PFX_FARTHEST_FIRST)
    {
        for (PfxParticle* particle : particles)
            particle->m_viewDepth = (particle->m_position - camera).LengthSquared();
        // By its bits, which order what is not negative just as well, and anything broken too.
        std::ranges::sort(particles, std::greater(),
                          [](const PfxParticle* particle)
                          { return std::bit_cast<std::uint32_t>(particle->m_viewDepth); });
    }
    else if (mode != PFX_UNSORTED)
    {
        // The head of a trail shares its time with the particle that it has released.
        if (!isNewestFirst)
            std::ranges::sort(particles, std::greater(),
                              [](const PfxParticle* particle)
                              { return std::pair(particle->m_birthTime, particle->m_serial); });
        if (mode == PFX_OLDEST_FIRST)
            std::ranges::reverse(particles);
    }
    return particles;
}

std::uint16_t GetDrawFlags(const PfxLayerDefinition& layer)
{
    const GfxMtl& material = layer.m_material;
    const GfxTexture* const texture =
        material.m_samplerCount > 0 ? material.m_samplers[0].m_pTexture.Get() : nullptr;
    return (texture && texture->m_flags & PfxWarpTextureFlag ? PFX_DRAW_WARP : 0) |
           (layer.Has(PFX_LAYER_FLIPBOOK_BLENDS) ? PFX_DRAW_FRAME_BLEND : 0) |
           (layer.Has(PFX_LAYER_LOW_RESOLUTION) ? PFX_DRAW_LOW_RESOLUTION : 0) |
           (layer.Has(PFX_LAYER_DECAL) ? PFX_DRAW_DECAL : 0);
}

// Decals and weather have no place of their own: they come last.
PfxVBEffect* AddEffectRecord(PfxVB& slot, const PfxEffect* effect, const PfxLayerDefinition& firstLayer)
{
    const Vec3 camera = GetCamera(effect).GetTranslation();
    // The first layer of the effect that has drawn something decides this for the whole effect.
    const bool hasPlace = !firstLayer.Has(PFX_LAYER_DECAL | PFX_LAYER_WRAPS_CAMERA);
    // Taken before the emitter's own record is added, so m_first is the index of that emitter. The
    // effect's others must follow it without a gap, as the record holds just a start and a count.
    PfxVBEffect* const record = &slot.m_effects[slot.m_effectCount++];
    *record = { .m_first = slot.m_emitterCount,
                .m_sortDistance = hasPlace ? (GetSortPoint(effect, camera) - camera).LengthSquared() : 0,
                .m_bounds = effect->m_bounds,
                .m_hasBounds = effect->Has(PFX_EFFECT_BOUNDS_VALID),
                .m_pathBounds = effect->m_pathBounds,
                .m_hasPathBounds = effect->Has(PFX_EFFECT_HAS_PATH_BOUNDS) };
    return record;
}

// `first` and `count` are indices, or instances.
void AddEmitterRecord(PfxVB& slot, const PfxBuild& build, std::uint32_t first, std::uint32_t count)
{
    const PfxLayerDefinition& layer = build.m_layer;
    PfxEffect* const effect = build.m_emitter.m_pEffect;
    // An effect's record has at least one of an emitter, so where this has room, that has too.
    if (!effect->m_pRenderRecord)
        effect->m_pRenderRecord = AddEffectRecord(slot, effect, layer);
    ++effect->m_pRenderRecord->m_count;

    PfxVBEmitter& record = slot.m_emitters[slot.m_emitterCount++];
    // The record points to the layer's material and mesh set, so the layer has to outlive the
    // drawing of the slot.
    record = { .m_pMeshSet = layer.IsMesh() ? layer.m_pMeshSet.Get() : nullptr,
               .m_pMaterial = &layer.m_material,
               .m_primitive =
                   layer.IsChain() || layer.IsShape() ? GFX_PRIM_TRIANGLESTRIP : GFX_PRIM_TRIANGLELIST,
               .m_vertexFormat = layer.m_vertexFormat,
               .m_first = first,
               .m_count = count,
               .m_world = build.m_matrix,
               .m_flags = GetDrawFlags(layer) };
    if (effect->m_pProjection)
    {
        record.m_projection = *effect->m_pProjection;
        record.m_flags |= PFX_DRAW_OWN_PROJECTION;
    }
}

// Nothing when it has no particles, is too far away or the slot is full.
void BuildEmitter(PfxVB& slot, PfxEmitter* emitter)
{
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    // The formats are checked because PfxWriter picks its vertex buffer by them, and the render
    // type because it indexes Builders.
    if (emitter->m_particleCount == 0 || slot.m_emitterCount == PfxVB::MaxRecords ||
        (layer.m_vertexFormat != PFX_ION_BASIC && layer.m_vertexFormat != PFX_ION) ||
        layer.m_renderType >= std::size(Builders))
        return;
    const Matrix44& camera = GetCamera(emitter->m_pEffect);
    Matrix44 matrix;
    GetEmitterDrawMatrix(emitter, &matrix, camera);
    // Has to come before the sort, which measures depths from the positions that this changes.
    if (layer.Has(PFX_LAYER_WRAPS_CAMERA))
        WrapAroundCamera(emitter, camera);
    if (IsBeyondLOD(layer, matrix, camera))
        return;

    // The builders work in the emitter's space, so the camera is brought there. This inverse holds
    // just for a matrix without scale.
    Matrix44 inverse;
    MatrixInvertOrthonormal(&inverse, matrix);
    const Matrix44 localCamera = camera * inverse;
    PfxBuild build = { *emitter,
                       layer,
                       *emitter->m_pParams,
                       SortParticles(emitter, localCamera.GetTranslation()),
                       matrix,
                       localCamera,
                       PfxWriter(slot, layer.m_vertexFormat) };
    // A reference, so that after the builder has run it shows what was written: instances for
    // meshes, indices for the others. An emitter that wrote nothing, for want of living particles
    // or of room, gets no record.
    const std::uint32_t& used = layer.IsMesh() ? slot.m_instanceCount : slot.m_indexCount;
    const std::uint32_t first = used;
    Builders[layer.m_renderType](build);
    if (used > first)
        AddEmitterRecord(slot, build, first, used - first);
}

void PrepareEffectRender(PfxVB& slot, PfxEffect* effect)
{
    UpdateEffectFade(effect);
    for (PfxEmitter* emitter : GetEmitters(effect))
        BuildEmitter(slot, emitter);
}
}

void InitRender()
{
    for (PfxVB*& slot : s_slots)
    {
        slot = static_cast<PfxVB*>(MemMgr::Alloc(16, sizeof(PfxVB), "Pfx:PfxVB", HEAP_MAIN));
        memset(slot, 0, sizeof(PfxVB));
        // The order matters: PfxWriter takes index 0 for PFX_ION_BASIC and the next for the format
        // with normals.
        slot->m_vertices[0] = CreateVertices(0x8000, sizeof(PfxIonBasicVertex));
        slot->m_vertices[1] = CreateVertices(0x4000, sizeof(PfxIonVertex));
        slot->m_pIndices = GfxIB::Create(PfxVB::MaxIndices, "Pfx");
        // One behind, so that IsRenderFrameBegun says no until BeginRenderFrame has run; the zero
        // left by memset would match a counter of 0.
        slot->m_frame = frameCounter - 1;
    }
    s_sorted = static_cast<PfxParticle**>(
        MemMgr::Alloc(16, Pools::MaxParticles * sizeof(PfxParticle*), "Pfx:PfxParticlesSorted", HEAP_MAIN));
    s_camera = s_view = s_projection = MatrixIdentity;
    s_fadeAmount = 0;
    InitShapeBuilders();
    InitDraw();
}

void TermRender()
{
    for (PfxVB* slot : s_slots)
    {
        for (const PfxVB::Vertices& vertices : slot->m_vertices)
            vertices.m_pBuffer->Free();
        slot->m_pIndices->Free();
        MemMgr::Free(slot, HEAP_MAIN);
    }
    MemMgr::Free(s_sorted, HEAP_MAIN);
    TermShapeBuilders();
}

PfxVB& GetBuildSlot()
{
    // At frame 7 this is slot 1, and GetDrawSlot gives slot 0, which was filled at frame 6. A slot
    // is filled again three frames later, so its data stays in place for a while after the frame
    // that draws it.
    return *s_slots[frameCounter % 3];
}

PfxVB& GetDrawSlot()
{
    return *s_slots[(frameCounter - 1) % 3];
}

void BeginRenderFrame()
{
    PfxVB& slot = GetBuildSlot();
    slot.m_effectCount = slot.m_emitterCount = slot.m_instanceCount = slot.m_indexCount = 0;
    for (PfxVB::Vertices& vertices : slot.m_vertices)
        vertices.m_used = 0;
    slot.m_sent = false;
    slot.m_frame = frameCounter;
    g_pSystem->m_culledEffects = 0;
    // Of all: one may change its thread between the two runs that fill the slot, and be missed by both.
    for (PfxEffect* effect : g_pools.m_effects)
        effect->m_pRenderRecord = nullptr;
}

bool IsRenderFrameBegun()
{
    return GetBuildSlot().m_frame == frameCounter;
}

void SetViewMatrices(const Matrix44& camera, const Matrix44& view, const Matrix44& projection)
{
    s_camera = camera;
    GetBuildSlot().m_view = s_view = view;
    GetBuildSlot().m_projection = s_projection = projection;
    // SetFadeAmount has to be called before this for its value to reach the same frame.
    GetBuildSlot().m_fadeAmount = s_fadeAmount;
}

const Matrix44& GetCamera(const PfxEffect* effect)
{
    // An effect with a projection of its own is seen from the origin, and its distances are
    // measured from there. A null effect gets the shared camera.
    return effect && effect->m_pProjection ? MatrixIdentity : s_camera;
}

Matrix44 GetViewProjection()
{
    return s_view * s_projection;
}

void SetFadeAmount(float amount)
{
    s_fadeAmount = amount;
}

// Adds to what the slot holds, so BeginRenderFrame must have run for this frame; several runs with
// different masks can share one slot.
PfxVB& PrepareRender(std::uint32_t excludeMask)
{
    PfxVB& slot = GetBuildSlot();
    for (PfxEffect* effect : g_pools.m_effects)
    {
        if (effect->Has(excludeMask))
            continue;
        // Starts a new effect record in this run. One kept from an earlier run would no longer
        // have its emitters side by side, since those of other effects may have been added in
        // between.
        effect->m_pRenderRecord = nullptr;
        if (effect->m_culled)
            ++g_pSystem->m_culledEffects;
        else
            PrepareEffectRender(slot, effect);
    }
    return slot;
}
}
