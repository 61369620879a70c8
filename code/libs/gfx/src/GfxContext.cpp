/*
 * Keeps the wanted Direct3D 9 state in memory and sends the device what differs from the state it
 * already holds. The setters write to s_context, s_values or s_samplers and mark the change;
 * CommitState, run before a clear, a target change or an ordinary draw, compares the marked items
 * with s_applied, makes the device calls and drops the marks. Render states and shader parameters
 * share one id space and one array of words. InitContext has to run before ResetContext, because
 * it drops the marks that ResetContext leaves for the first commit.
 */
#include "gfx/GfxContext.h"

#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"
#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <d3d9.h>

namespace
{
// One bit for each part of the context that is marked as a whole. Render states, parameters and
// samplers are marked singly in IdMask objects instead, so that a commit visits just those that
// were set.
enum Change : std::uint32_t
{
    CHANGE_TARGET_BEGUN = 1 << 0,
    CHANGE_TARGET_ENDED = 1 << 1,
    CHANGE_VIEWPORT = 1 << 2,
    CHANGE_SCISSOR = 1 << 3,
    CHANGE_STREAMS = 1 << 4,
    CHANGE_VERTEX_DECL = 1 << 5,
    CHANGE_VERTEX_SHADER = 1 << 6,
    CHANGE_PIXEL_SHADER = 1 << 7,
    CHANGE_INDEX_BUFFER = 1 << 8,
    CHANGE_PROJECTION = 1 << 9,
    CHANGE_VIEW = 1 << 10,
    CHANGE_VIEW_INVERSE = 1 << 11,
    CHANGE_WORLD = 1 << 12,
    CHANGE_CLIP_PLANE = 1 << 13,
};

// Values by the offsets of the parameter registry. Constants are uploaded in registers of 4 words: hence the
// words behind the last one.
struct ParamValues
{
    std::uint32_t m_words[Gfx::MaxParamWords + 3];
    // Words last stored for a parameter, at most its capacity. In s_applied a count of ~0u means
    // that the device's value is unknown, since no stored count can equal it.
    std::uint32_t m_counts[GfxContext::MaxParams];
};

// The stride takes part in the comparison because it comes from the vertex declaration: the same
// buffer at the same offset must be set again when a new format reads it with another stride.
struct AppliedStream
{
    IDirect3DVertexBuffer9* m_pBuffer;
    std::uint32_t m_offset;
    std::uint32_t m_stride;
    bool operator==(const AppliedStream&) const = default;
};

// What the device holds. Buffers are compared by their Direct3D side: a record may get a new one.
struct GfxAppliedState
{
    std::int32_t m_begunTarget;
    ParamValues m_values;
    GfxSamplerDesc m_samplers[GfxContext::MaxSamplers];
    IDirect3DVertexDeclaration9* m_pVertexDecl;
    AppliedStream m_streams[GfxContext::MaxStreams];
    IDirect3DIndexBuffer9* m_pIndexBuffer;
    // The shader pointers are not just compared: CommitShader and UploadInstanceConsts upload
    // through them, so a shader has to stay alive while it is recorded here.
    const GfxShader* m_pVertexShader;
    const GfxShader* m_pPixelShader;
};

GfxContext s_context;
// The wanted values. A render state's id is also the index of its word, so the first
// GfxRenderStateCount words are the render states and the parameters lie at their registered
// offsets.
ParamValues s_values;
GfxSamplerDesc s_samplers[GfxContext::MaxSamplers];
RECT s_scissor;
Vec4 s_clipPlane;
std::int32_t s_begunTarget;
std::int32_t s_endedTarget;
// View times projection as of the last commit. UploadInstanceConsts reads it between commits and
// so does not see a view or projection that was set since.
Matrix44 s_viewProjection;

GfxAppliedState s_applied;

// What was set since the last commit.
class IdMask
{
public:
    // Id 70, for example, is bit 6 of word 1. Ids have to lie in 0 to 319; nothing checks this
    // here.
    void Set(int id) { m_words[id / 64] |= 1ull << id % 64; }
    bool Has(int id) const { return m_words[id / 64] >> id % 64 & 1; }
    void Clear() { std::fill(std::begin(m_words), std::end(m_words), 0); }

    template<class Visit>
    void ForEach(Visit visit) const
    {
        // Dropping the lowest set bit on each turn visits the ids in ascending order: word 1 with
        // the bits 0 and 2 gives 64 and 66. The word is copied first, so a mark that a visit adds
        // to the same word is not seen in this pass.
        for (int word = 0; word < 5; ++word)
            for (std::uint64_t left = m_words[word]; left != 0; left &= left - 1)
                visit(word * 64 + std::countr_zero(left));
    }

private:
    std::uint64_t m_words[5];
    static_assert(GfxContext::MaxParams == 5 * 64);
};

std::uint32_t s_changes;
IdMask s_changedStates;
IdMask s_changedParams;
IdMask s_changedSamplers;

// Has to run before CommitShaders, so that the matrices derived here go out with the same commit,
// and before CommitClipPlane, which needs the new s_viewProjection.
void CommitMatrices()
{
    if (s_changes & (CHANGE_PROJECTION | CHANGE_VIEW))
        s_viewProjection = s_context.m_view * s_context.m_projection;
    // The product depends on three matrices, so a change of one is enough to renew it. When just
    // the world moved, the cached view-projection saves a multiplication.
    if (s_changes & (CHANGE_PROJECTION | CHANGE_VIEW | CHANGE_WORLD))
        Gfx::SetTransposed(Gfx::GetCommonParams().m_worldViewProj, s_context.m_world * s_viewProjection);
    if (s_changes & CHANGE_WORLD)
        Gfx::SetTransposed(Gfx::GetCommonParams().m_world, s_context.m_world);
    if (s_changes & CHANGE_VIEW_INVERSE)
        Gfx::SetTransposed(Gfx::GetCommonParams().m_viewInverse, s_context.m_viewInverse);
    if (s_changes & CHANGE_VIEW)
        Gfx::SetTransposed(Gfx::GetCommonParams().m_view, s_context.m_view);
    if (s_changes & CHANGE_PROJECTION)
        Gfx::SetTransposed(Gfx::GetCommonParams().m_projection, s_context.m_projection);
}

// Force skips the comparison but not the marks: a state that was not set since the last commit is
// not sent either way.
void CommitStates(IDirect3DDevice9* device, bool force)
{
    s_changedStates.ForEach(
        [&](int id)
        {
            const std::uint32_t value = s_values.m_words[id];
            if (value == s_applied.m_values.m_words[id] && !force)
                return;
            // Recorded even for a state without a Direct3D counterpart, which then costs no device
            // call.
            s_applied.m_values.m_words[id] = value;
            const GfxRenderStateInfo& info = Gfx::GetRenderStateInfos()[id];
            if (info.m_d3dState != 0)
                // A stored value that no enumeration knows was left untranslated.
                device->SetRenderState(static_cast<D3DRENDERSTATETYPE>(info.m_d3dState),
                                       value < info.m_vocabulary.size() ? info.m_vocabulary[value] : value);
        });
}

// The declaration supplies the strides, so a change of format alone also has to look at the
// streams again, and a change of streams needs the current declaration.
void CommitVertices(IDirect3DDevice9* device, bool force)
{
    if (s_changes & (CHANGE_STREAMS | CHANGE_VERTEX_DECL))
    {
        const GfxVertexDecl& decl = Gfx::GetVertexDecl(s_context.m_vertexDecl);
        if (decl.m_pOs != s_applied.m_pVertexDecl || force)
            device->SetVertexDeclaration(decl.m_pOs);
        s_applied.m_pVertexDecl = decl.m_pOs;
        for (int i = 0; i < GfxContext::MaxStreams; ++i)
        {
            // The records of streams that the format does not use may be gone.
            const GfxVertexStream& stream = s_context.m_streams[i];
            // A stride of 0 means that the format does not read this stream. The device and the
            // record both keep what they had for it.
            if (decl.m_strides[i] == 0 || !stream.m_pBuffer)
                continue;
            const AppliedStream wanted = { stream.m_pBuffer->m_pOs, stream.m_offset, decl.m_strides[i] };
            if (wanted != s_applied.m_streams[i] || force)
                device->SetStreamSource(i, wanted.m_pBuffer, wanted.m_offset, wanted.m_stride);
            s_applied.m_streams[i] = wanted;
        }
    }
}

// Without an index buffer in the context the device keeps the one it has, and s_applied goes on
// naming it.
void CommitIndexBuffer(IDirect3DDevice9* device, bool force)
{
    if (!(s_changes & CHANGE_INDEX_BUFFER) || !s_context.m_pIndexBuffer)
        return;
    IDirect3DIndexBuffer9* const buffer = s_context.m_pIndexBuffer->m_pOs;
    if (buffer != s_applied.m_pIndexBuffer || force)
        device->SetIndices(buffer);
    s_applied.m_pIndexBuffer = buffer;
}

// True when the parameter has the value that the current shaders were last given.
bool IsApplied(std::int32_t id)
{
    // What lies behind a texture's address may have changed.
    if (Gfx::GetParamInfo(id).m_kind == GFX_PARAM_TEXTURE)
        return false;
    // Compares bits, not numbers: 0.0 and -0.0 count as different and are sent again. The counts
    // come first because a shorter value could match the start of a longer one.
    const std::uint32_t offset = Gfx::GetParamOffset(id);
    const std::uint32_t count = s_values.m_counts[id];
    return count == s_applied.m_values.m_counts[id] &&
           memcmp(&s_values.m_words[offset], &s_applied.m_values.m_words[offset], count * 4) == 0;
}

// Binds the wanted shader if it is new and uploads its parameters. The second argument refers to
// the field in s_applied, so that the bind is recorded there. A null shader unbinds nothing: the
// applied one stays and still receives changed parameters.
void CommitShader(const GfxShader* wanted, const GfxShader*& applied, bool changed, bool force)
{
    const bool bind = changed && wanted && (wanted != applied || force);
    if (bind)
    {
        wanted->Bind();
        applied = wanted;
    }
    if (!applied)
        return;
    for (std::uint32_t i = 0; i < applied->m_bindingCount; ++i)
    {
        const std::int32_t id = applied->m_bindings[i].m_param;
        // A newly bound shader gets all its parameters, marked or not, since the registers may
        // hold what another shader put there. A shader that stays bound gets those that were set
        // and differ.
        if (bind || (s_changedParams.Has(id) && (force || !IsApplied(id))))
            applied->UploadParam(i, s_values.m_counts[id], &s_values.m_words[Gfx::GetParamOffset(id)]);
    }
}

void CommitShaders(bool force)
{
    CommitShader(s_context.m_pVertexShader, s_applied.m_pVertexShader, s_changes & CHANGE_VERTEX_SHADER,
                 force);
    CommitShader(s_context.m_pPixelShader, s_applied.m_pPixelShader, s_changes & CHANGE_PIXEL_SHADER, force);
    // Only now: both shaders may use the same parameter.
    s_changedParams.ForEach(
        [](int id)
        {
            // Parameters that neither shader uses are recorded as applied too. That does no harm
            // because binding another shader uploads all its parameters without asking IsApplied.
            const std::uint32_t offset = Gfx::GetParamOffset(id);
            const std::uint32_t count = s_values.m_counts[id];
            memcpy(&s_applied.m_values.m_words[offset], &s_values.m_words[offset], count * 4);
            s_applied.m_values.m_counts[id] = count;
        });
}

// Sends the fields of one stage that differ from the last ones sent, or all of them when forced.
// The raw fields are compared, before they are translated for Direct3D.
void CommitSampler(IDirect3DDevice9* device, int stage, bool force)
{
    // Indexed by the sampler's address mode; modes 2 and 4 both clamp. A mode of 5 or more is not
    // sent, and the device keeps its earlier one.
    constexpr std::uint32_t AddressModes[] = { D3DTADDRESS_WRAP, D3DTADDRESS_MIRROR, D3DTADDRESS_CLAMP,
                                               D3DTADDRESS_BORDER, D3DTADDRESS_CLAMP };
    const GfxSamplerDesc& wanted = s_samplers[stage];
    GfxSamplerDesc& applied = s_applied.m_samplers[stage];
    const auto send = [&](auto GfxSamplerDesc::*field, D3DSAMPLERSTATETYPE state, std::uint32_t value)
    {
        if (wanted.*field != applied.*field || force)
            device->SetSamplerState(stage, state, value);
    };
    const auto sendAddress = [&](int axis, D3DSAMPLERSTATETYPE state)
    {
        const std::uint32_t mode = wanted.m_address[axis];
        if ((mode != applied.m_address[axis] || force) && mode < std::size(AddressModes))
            device->SetSamplerState(stage, state, AddressModes[mode]);
    };
    sendAddress(0, D3DSAMP_ADDRESSU);
    sendAddress(1, D3DSAMP_ADDRESSV);
    sendAddress(2, D3DSAMP_ADDRESSW);
    send(&GfxSamplerDesc::m_borderColour, D3DSAMP_BORDERCOLOR, wanted.m_borderColour);
    // Direct3D takes the bias as the bits of a float in an integer argument, so converting the
    // number itself would give a wrong bias.
    send(&GfxSamplerDesc::m_mipLodBias, D3DSAMP_MIPMAPLODBIAS,
         std::bit_cast<std::uint32_t>(wanted.m_mipLodBias));
    // The filters are numbered as Direct3D's.
    static_assert(GFX_FILTER_NONE == +D3DTEXF_NONE && GFX_FILTER_POINT == +D3DTEXF_POINT &&
                  GFX_FILTER_LINEAR == +D3DTEXF_LINEAR);
    send(&GfxSamplerDesc::m_mipFilter, D3DSAMP_MIPFILTER, wanted.m_mipFilter);
    send(&GfxSamplerDesc::m_minFilter, D3DSAMP_MINFILTER, wanted.m_minFilter);
    send(&GfxSamplerDesc::m_magFilter, D3DSAMP_MAGFILTER, wanted.m_magFilter);
    send(&GfxSamplerDesc::m_maxMipLevel, D3DSAMP_MAXMIPLEVEL, wanted.m_maxMipLevel);
    send(&GfxSamplerDesc::m_maxAnisotropy, D3DSAMP_MAXANISOTROPY,
         wanted.m_maxAnisotropy <= 8 ? wanted.m_maxAnisotropy : 0);
    applied = wanted;
}

// Uses the view-projection of this commit, and just when a plane was set. After a change of view
// or projection the plane has to be set again. If the matrix has no inverse, the device's plane
// stays as it is.
void CommitClipPlane(IDirect3DDevice9* device)
{
    // Vertex shaders want planes in clip space.
    Matrix44 inverse;
    if (!(s_changes & CHANGE_CLIP_PLANE) || !MatrixInverse(&inverse, s_viewProjection))
        return;
    // Points go to clip space by the matrix, planes by the transpose of its inverse. With a scale
    // by 2, the plane x = 1, or (1, 0, 0, -1), becomes (0.5, 0, 0, -1), which is x = 2.
    MatrixTranspose(&inverse, inverse);
    const Vec4 plane = inverse.Transform(s_clipPlane);
    device->SetClipPlane(0, &plane.x);
}
}

// Touches neither the device nor s_applied. The parameters are emptied here and keep their values
// through a later ResetContext.
void Gfx::InitContext()
{
    s_context = {};
    s_context.m_projection = s_context.m_view = s_context.m_viewInverse = s_context.m_world = MatrixIdentity;
    s_context.m_clearColour = 0xFF000000;
    s_context.m_clearDepth = 1;
    s_values = {};
    // The matrices were assigned directly, without their setters, so they have to be marked by
    // hand for the first commit to derive their parameters.
    s_changes = CHANGE_PROJECTION | CHANGE_VIEW | CHANGE_VIEW_INVERSE | CHANGE_WORLD;
    s_changedStates.Clear();
    s_changedParams.Clear();
    s_changedSamplers.Clear();
}

// Forgets what the device holds and marks the defaults to be sent again. The cleared record
// contains zeros rather than the device's real values, so a state whose default is zero needs a
// forced commit, such as BeginTarget's, to go out.
void Gfx::ResetContext()
{
    s_applied = {};
    // Zero would make target 0 look as if it had been begun already.
    s_applied.m_begunTarget = -1;
    // Records that were drawn with last may be gone.
    s_context.m_pVertexShader = s_context.m_pPixelShader = nullptr;
    std::fill(std::begin(s_context.m_streams), std::end(s_context.m_streams), GfxVertexStream());
    s_context.m_pIndexBuffer = nullptr;
    // These may be left over from a commit without a draw and would refer to the records just
    // dropped.
    s_changes &= ~(CHANGE_STREAMS | CHANGE_VERTEX_DECL | CHANGE_INDEX_BUFFER);

    const std::uint32_t width = GetBackBufferWidth();
    const std::uint32_t height = GetBackBufferHeight();
    SetViewport({ 0, 0, width, height, 0, 1 });
    SetScissor(0, 0, width, height);
    // Zeroes the render states but leaves the shader parameters behind them alone. The call below
    // then fills in the defaults of those that Direct3D knows.
    std::fill_n(s_values.m_words, GfxRenderStateCount, 0);
    ResetDefaultRenderStates();
}

// Shows what was set last, whether or not it was committed.
const GfxContext& Gfx::GetContext()
{
    return s_context;
}

void Gfx::SetState(std::uint32_t value, GfxRenderState id)
{
    s_values.m_words[id] = value;
    s_changedStates.Set(id);
}

// Returns the value last set, which the device may not have yet.
std::uint32_t Gfx::GetState(GfxRenderState id)
{
    return s_values.m_words[id];
}

void Gfx::ResetDefaultRenderStates()
{
    BeginPerfEvent("ResetDefaultRenderStates");
    for (int id = 0; id < GfxRenderStateCount; ++id)
        if (const GfxRenderStateInfo& info = GetRenderStateInfos()[id]; info.m_d3dState != 0)
            SetState(info.m_default, static_cast<GfxRenderState>(id));
    SetState(0, r_fragmentGammaEnable);
    // The fields left out are zero, so textures wrap on all three axes, without a bias and from
    // mip level 0. Unlike in SetSampler, m_set stays 0.
    constexpr GfxSamplerDesc DefaultSampler = {
        .m_maxAnisotropy = 1,
        .m_minFilter = GFX_FILTER_LINEAR,
        .m_magFilter = GFX_FILTER_LINEAR,
        .m_mipFilter = GFX_FILTER_LINEAR,
    };
    for (int stage = 0; stage < GfxContext::MaxSamplers; ++stage)
    {
        s_samplers[stage] = DefaultSampler;
        s_changedSamplers.Set(stage);
    }
    D3DPERF_EndEvent();
}

// Count is in words of 4 bytes, and value has to hold that many. An id below 0 is ignored, so
// callers need not test for a missing parameter.
void Gfx::SetParam(std::int32_t id, const void* value, std::uint32_t count)
{
    if (id < 0)
        return;
    if (id < GfxRenderStateCount)
    {
        // A render state is one word, whatever the count. The copy avoids reading the caller's
        // data, perhaps a float, through a pointer of another type.
        std::uint32_t word;
        memcpy(&word, value, sizeof word);
        SetState(word, static_cast<GfxRenderState>(id));
        return;
    }
    // More words than the parameter has room for would run into its neighbour's. With a capacity
    // of 16, a count of 20 stores the first 16.
    count = std::min(count, GetParamCapacity(id));
    memcpy(&s_values.m_words[GetParamOffset(id)], value, count * 4);
    s_values.m_counts[id] = count;
    s_changedParams.Set(id);
}

// For values of the registered size: value has to hold that many words. The id is tested here as
// well because it is looked up before SetParam can reject it.
void Gfx::SetConst(std::int32_t id, const void* value)
{
    if (id >= 0)
        SetParam(id, value, GetParamInfo(id).m_size);
}

// Stores the address of the entry in one word, not its contents. The entry therefore has to stay
// alive and unchanged until the commit that uploads it.
void Gfx::SetTexture(std::int32_t id, const GfxSamplerEntry* entry)
{
    const Ptr32<const GfxSamplerEntry> address = entry;
    SetParam(id, &address, 1);
}

void Gfx::SetSampler(std::uint32_t stage, const GfxSamplerDesc& sampler)
{
    if (stage >= GfxContext::MaxSamplers)
        FATAL("GFX:No texture stage %u", stage);
    s_samplers[stage] = sampler;
    s_samplers[stage].m_set = 1;
    s_changedSamplers.Set(stage);
}

void Gfx::SetProjectionMatrix(const Matrix44& projection)
{
    s_context.m_projection = projection;
    s_changes |= CHANGE_PROJECTION;
}

// Also replaces the inverse, so a caller with an inverse of its own has to call
// SetViewInverseMatrix after this. The shortcut for orthonormal matrices holds for views that
// rotate and move but do not scale.
void Gfx::SetViewMatrix(const Matrix44& view)
{
    s_context.m_view = view;
    s_changes |= CHANGE_VIEW;
    Matrix44 inverse;
    MatrixInvertOrthonormal(&inverse, view);
    SetViewInverseMatrix(inverse);
}

void Gfx::SetViewInverseMatrix(const Matrix44& viewInverse)
{
    s_context.m_viewInverse = viewInverse;
    s_changes |= CHANGE_VIEW_INVERSE;
}

void Gfx::SetWorldMatrix(const Matrix44& world)
{
    s_context.m_world = world;
    s_changes |= CHANGE_WORLD;
}

void Gfx::SetVertexShader(const GfxShader* shader)
{
    s_context.m_pVertexShader = shader;
    s_changes |= CHANGE_VERTEX_SHADER;
}

void Gfx::SetPixelShader(const GfxShader* shader)
{
    s_context.m_pPixelShader = shader;
    s_changes |= CHANGE_PIXEL_SHADER;
}

// Sets no mark, as a commit sends nothing for it; it is there for those who read the context.
void Gfx::SetTechnique(std::int32_t technique)
{
    s_context.m_technique = technique;
}

void Gfx::SetVertexDecl(std::uint32_t index)
{
    s_context.m_vertexDecl = index;
    s_changes |= CHANGE_VERTEX_DECL;
}

// The stream has to be below MaxStreams. With a null buffer the commit skips it, and the device
// keeps its old source.
void Gfx::SetVertexStream(int stream, GfxVB* buffer, std::uint32_t offset)
{
    s_context.m_streams[stream] = { buffer, offset };
    s_changes |= CHANGE_STREAMS;
}

void Gfx::SetIndexBuffer(GfxIB* buffer)
{
    s_context.m_pIndexBuffer = buffer;
    s_changes |= CHANGE_INDEX_BUFFER;
}

// Commits at once, and forced, so the hook runs even if this target was the last one begun and
// marked states go out even if they seem to be applied.
void Gfx::BeginTarget(std::int32_t target)
{
    s_begunTarget = target;
    s_changes |= CHANGE_TARGET_BEGUN;
    CommitState(-1, true);
}

// Runs the end hook at once, along with what else is marked. The record of the begun target stays
// as it is.
void Gfx::EndTarget(std::int32_t target)
{
    s_endedTarget = target;
    s_changes |= CHANGE_TARGET_ENDED;
    CommitState(-1, false);
}

void Gfx::SetViewport(const GfxViewport& viewport)
{
    s_context.m_viewport = viewport;
    s_changes |= CHANGE_VIEWPORT;
}

void Gfx::SetScissor(std::uint32_t left, std::uint32_t top, std::uint32_t width, std::uint32_t height)
{
    // Direct3D wants edges, not sizes: left 100 and width 200 give a right edge of 300, which is
    // itself outside.
    s_scissor = { LONG(left), LONG(top), LONG(left + width), LONG(top + height) };
    s_changes |= CHANGE_SCISSOR;
}

// Needs no mark because Clear reads the values itself.
void Gfx::SetClearValues(std::uint32_t colour, float depth)
{
    s_context.m_clearColour = colour;
    s_context.m_clearDepth = depth;
}

void Gfx::SetClipPlane(const Vec4& plane)
{
    s_clipPlane = plane;
    s_changes |= CHANGE_CLIP_PLANE;
}

// The commit comes first because the device clears the current target within its viewport. The
// stencil value is 0.
void Gfx::Clear(std::uint32_t flags)
{
    CommitState(-1, false);
    GetDevice()->Clear(0, nullptr, flags, s_context.m_clearColour, s_context.m_clearDepth, 0);
}

// A base vertex of -1 means that no draw follows; other values just say that one does, so a draw
// cannot use -1 itself. The marks are tested after the target hooks have run, so what a hook sets
// goes out with this same commit.
void Gfx::CommitState(std::int32_t baseVertex, bool force)
{
    IDirect3DDevice9* const device = GetDevice();
    if (s_changes & CHANGE_TARGET_ENDED)
        GetRenderTargetHooks().m_pfnEnd(s_endedTarget);
    if (s_changes & CHANGE_TARGET_BEGUN && (s_begunTarget != s_applied.m_begunTarget || force))
    {
        // Sets the viewport and the scissor rectangle too.
        GetRenderTargetHooks().m_pfnBegin(s_begunTarget);
        s_applied.m_begunTarget = s_begunTarget;
    }
    CommitMatrices();
    // Comes after the hook of the new target, whose own viewport would otherwise replace the one
    // that was asked for.
    if (s_changes & CHANGE_VIEWPORT)
    {
        const GfxViewport& viewport = s_context.m_viewport;
        const D3DVIEWPORT9 d3dViewport = { viewport.m_x,      viewport.m_y,    viewport.m_width,
                                           viewport.m_height, viewport.m_minZ, viewport.m_maxZ };
        device->SetViewport(&d3dViewport);
    }
    if (s_changes & CHANGE_SCISSOR)
        device->SetScissorRect(&s_scissor);
    CommitStates(device, force);
    CommitIndexBuffer(device, force);
    // Without a draw the vertices stay pending.
    std::uint32_t pending = s_changes & (CHANGE_STREAMS | CHANGE_VERTEX_DECL);
    if (baseVertex != -1)
    {
        CommitVertices(device, force);
        pending = 0;
    }
    CommitShaders(force);
    // After the shaders, whose textures bring their sampler states.
    s_changedSamplers.ForEach([&](int stage) { CommitSampler(device, stage, force); });
    CommitClipPlane(device);

    ++GetFrameStats().m_commits;
    // Keeps the marks of the vertices when there was no draw, so that the next draw still sets
    // them.
    s_changes = pending;
    s_changedStates.Clear();
    s_changedParams.Clear();
    s_changedSamplers.Clear();
}

// Vertices that do not complete a primitive are left out: 7 in a triangle list give 2. An unknown
// type gives 0, which the drawing functions take as nothing to draw.
std::uint32_t Gfx::GetPrimitiveCount(GfxPrimitiveType type, std::uint32_t count)
{
    switch (type)
    {
    case GFX_PRIM_POINTLIST:
        return count;
    case GFX_PRIM_LINELIST:
        return count / 2;
    case GFX_PRIM_TRIANGLELIST:
        return count / 3;
    case GFX_PRIM_QUADS:
        return count / 4;
    case GFX_PRIM_TRIANGLESTRIP:
    case GFX_PRIM_TRIANGLEFAN:
        // The first triangle takes 3 vertices and each further one adds 1, so 5 give 3. The
        // maximum keeps counts of 0 and 1 from wrapping round to a huge unsigned number.
        return std::max(count, 2u) - 2;
    }
    return 0;
}

static D3DPRIMITIVETYPE GetD3DPrimitiveType(GfxPrimitiveType type)
{
    // The order has to match the numbers of GfxPrimitiveType. The entry 0 is a type that Direct3D
    // 9 cannot draw, and callers skip the draw for it.
    constexpr D3DPRIMITIVETYPE types[] = { D3DPT_POINTLIST,     D3DPT_LINELIST,      D3DPT_TRIANGLELIST,
                                           D3DPT_TRIANGLESTRIP, D3DPRIMITIVETYPE(0), D3DPT_TRIANGLEFAN };
    return type < std::size(types) ? types[type] : D3DPRIMITIVETYPE(0);
}

static void CountDraw(std::uint32_t primitiveCount, std::uint32_t vertexCount)
{
    GfxFrameStats& stats = Gfx::GetFrameStats();
    ++stats.m_drawCalls;
    stats.m_primitives += primitiveCount;
    stats.m_vertices += vertexCount;
}

void Gfx::DrawPrimitive(std::uint32_t vertexCount, GfxPrimitiveType type, std::uint32_t startVertex)
{
    // Commits even if nothing turns out to be drawn. The 0 says that a draw follows, so the
    // vertices are set as well.
    CommitState(0, false);
    const D3DPRIMITIVETYPE d3dType = GetD3DPrimitiveType(type);
    const std::uint32_t primitiveCount = GetPrimitiveCount(type, vertexCount);
    if (d3dType == 0 || primitiveCount == 0)
        return;
    GetDevice()->DrawPrimitive(d3dType, startVertex, primitiveCount);
    CountDraw(primitiveCount, vertexCount);
}

// Draws with what the device holds, without a commit. The indices have to lie in 0 to vertexCount
// - 1, counted from the base vertex. Having nothing to draw is a success.
static HRESULT DrawIndexed(GfxPrimitiveType type, std::int32_t baseVertex, std::uint32_t startIndex,
                           std::uint32_t indexCount, std::uint32_t vertexCount)
{
    const D3DPRIMITIVETYPE d3dType = GetD3DPrimitiveType(type);
    const std::uint32_t primitiveCount = Gfx::GetPrimitiveCount(type, indexCount);
    if (d3dType == 0 || primitiveCount == 0)
        return D3D_OK;
    CountDraw(primitiveCount, vertexCount);
    return Gfx::GetDevice()->DrawIndexedPrimitive(d3dType, baseVertex, 0, vertexCount, startIndex,
                                                  primitiveCount);
}

void Gfx::DrawIndexedPrimitive(GfxPrimitiveType type, std::int32_t baseVertex, std::uint32_t startIndex,
                               std::uint32_t indexCount, std::uint32_t vertexCount)
{
    CommitState(baseVertex, false);
    const HRESULT result = DrawIndexed(type, baseVertex, startIndex, indexCount, vertexCount);
    if (FAILED(result))
        FATAL("Error drawing indexed primitive: %s\n", GetErrorText(result));
}

// For repeated draws after one commit, with UploadInstanceConsts supplying what differs between
// them. State set since that commit is not seen, and a failure is left to the caller.
long Gfx::DrawIndexedCommitted(GfxPrimitiveType type, std::uint32_t startIndex, std::uint32_t indexCount,
                               std::uint32_t vertexCount)
{
    return DrawIndexed(type, 0, startIndex, indexCount, vertexCount);
}

// Writes one instance's values straight to the bound shaders, past s_values. Returns false, with
// nothing uploaded, unless a commit has bound both a vertex and a pixel shader.
bool Gfx::UploadInstanceConsts(const Matrix44& world, const Vec4& lod)
{
    const GfxShader* const shaders[] = { s_applied.m_pVertexShader, s_applied.m_pPixelShader };
    if (!shaders[0] || !shaders[1])
        return false;
    Matrix44 worldColumns;
    Matrix44 worldViewProjColumns;
    MatrixTranspose(&worldColumns, world);
    MatrixTranspose(&worldViewProjColumns, world * s_viewProjection);
    for (const GfxShader* shader : shaders)
    {
        if (shader->m_worldBinding != -1)
            shader->UploadParam(shader->m_worldBinding, 12, &worldColumns);
        if (shader->m_worldViewProjBinding != -1)
            shader->UploadParam(shader->m_worldViewProjBinding, 16, &worldViewProjColumns);
        if (shader->m_lodBinding != -1)
            shader->UploadParam(shader->m_lodBinding, 4, &lod);
    }
    // The next commit puts the context's own values back.
    const GfxCommonParams& common = GetCommonParams();
    for (const std::int32_t id : { common.m_world, common.m_worldViewProj, common.m_lod })
    {
        // Both steps are needed: the mark makes the next commit look at the parameter, and the
        // impossible count makes IsApplied fail even if the context's value has not changed.
        s_applied.m_values.m_counts[id] = ~0u;
        s_changedParams.Set(id);
    }
    return true;
}
