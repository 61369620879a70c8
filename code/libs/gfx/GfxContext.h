#pragma once

#include "Base/Math.h"
#include "gfx/GfxRenderState.h"
#include "gfx/GfxTexture.h"

#include <cstdint>

// What the next draw will use: render states, shader parameters, matrices, textures, shaders, vertices,
// render target. Everything is set by the functions below and reaches the device only with the next draw (or
// CommitState), and only where it differs from what the device holds.
//
// Every frame begins with the default render states and without shaders and vertices; parameters and matrices
// stay. The context belongs to the thread that draws: the render thread during its frame, otherwise the main
// thread.

struct IDirect3DDevice9;
struct GfxIB;
struct GfxShader;
struct GfxShaderSet;
struct GfxVB;

// Render states and shader parameters share one space of ids: first the render states, then the parameters
// in the order in which their names were first registered.
enum GfxParamKind : std::int32_t
{
    GFX_PARAM_NONE,
    GFX_PARAM_FLOAT,
    GFX_PARAM_BOOL,
    GFX_PARAM_TEXTURE,
    GFX_PARAM_INT,
    GFX_PARAM_TILED_FLOAT, // named "g_tiled_..."
    GFX_PARAM_FLOAT_BOOL,  // a bool that the shader keeps in float registers
};

struct GfxParamInfo
{
    std::int32_t m_id;
    GfxParamKind m_kind;
    std::uint32_t m_fromMaterial; // 1 unless the name begins with "g_" or "o_", the renderer's own
    std::uint32_t m_size;         // in words of 4 bytes
};

enum GfxPrimitiveType : std::uint32_t
{
    GFX_PRIM_POINTLIST,
    GFX_PRIM_LINELIST,
    GFX_PRIM_TRIANGLELIST,
    GFX_PRIM_TRIANGLESTRIP,
    GFX_PRIM_QUADS, // never drawn: Direct3D 9 has none
    GFX_PRIM_TRIANGLEFAN,
};

struct GfxViewport
{
    std::uint32_t m_x;
    std::uint32_t m_y;
    std::uint32_t m_width;
    std::uint32_t m_height;
    float m_minZ;
    float m_maxZ;
};

struct GfxVertexStream
{
    GfxVB* m_pBuffer;
    std::uint32_t m_offset; // in bytes
};

// For reading; set the fields through the functions.
struct GfxContext
{
    static constexpr int MaxParams = 320;
    static constexpr int MaxSamplers = 16;
    static constexpr int MaxStreams = 3;

    Matrix44 m_projection;
    Matrix44 m_view;
    Matrix44 m_viewInverse;
    Matrix44 m_world;
    GfxViewport m_viewport;
    const GfxShader* m_pVertexShader;
    const GfxShader* m_pPixelShader;
    std::uint32_t m_vertexDecl;
    GfxVertexStream m_streams[MaxStreams];
    GfxIB* m_pIndexBuffer;
    std::uint32_t m_clearColour; // ARGB
    float m_clearDepth;
    std::int32_t m_technique; // what materials draw with: "Main" at first
};

namespace Gfx
{
const GfxContext& GetContext();

// The parameter registry. Any thread may register; ids and infos stay valid until shutdown.

// The id of a parameter, which is entered when the name is new. With `shrink`, a known parameter takes the
// given size if that is smaller. Fatal when the registry is full.
std::int32_t RegisterShaderConst(const char* name, GfxParamKind kind, std::uint32_t size,
                                 bool shrink = false);
std::int32_t FindShaderConst(const char* name); // -1 when no shader has it
const GfxParamInfo& GetParamInfo(std::int32_t id);
const char* GetParamName(std::int32_t id);

// Sets a parameter at the beginning of the next frame; the value is copied. For threads that do not draw,
// and for the defaults of shaders.
void QueueGlobalParam(std::int32_t id, const void* value, std::uint32_t count);

// States and parameters.

void SetState(std::uint32_t value, GfxRenderState id);
std::uint32_t GetState(GfxRenderState id);
void ResetDefaultRenderStates();

// `count` words of 4 bytes; more than the parameter holds are left out. An id below GfxRenderStateCount sets
// that render state from the first word. Nothing for -1, the id of a name that no shader has.
void SetParam(std::int32_t id, const void* value, std::uint32_t count);
void SetConst(std::int32_t id, const void* value);       // as many words as registered
inline void SetConst(std::int32_t id, const Vec4& value) // of at most 4 words
{
    SetConst(id, &value);
}
inline void SetTransposed(std::int32_t id, const Matrix44& matrix) // shaders take a matrix by its columns
{
    Matrix44 columns;
    MatrixTranspose(&columns, matrix);
    SetConst(id, &columns);
}
void SetTexture(std::int32_t id, const GfxSamplerEntry* entry);

// The sampler states of one texture stage. Textures bring their own with them.
void SetSampler(std::uint32_t stage, const GfxSamplerDesc& sampler);

// Matrices. They reach the shaders as "o_world", "o_view", "o_viewInverse", "o_projection" and
// "o_worldViewProj".

void SetProjectionMatrix(const Matrix44& projection);
void SetViewMatrix(const Matrix44& view);               // a rotation with a translation
void SetViewInverseMatrix(const Matrix44& viewInverse); // in place of the one that SetViewMatrix made
void SetWorldMatrix(const Matrix44& world);

// Shaders and vertices. The records must live until they have been drawn with.

void SetVertexShader(const GfxShader* shader);
void SetPixelShader(const GfxShader* shader);
void SetTechnique(std::int32_t technique);
void SetVertexDecl(std::uint32_t index);
void SetVertexStream(int stream, GfxVB* buffer, std::uint32_t offset);
void SetIndexBuffer(GfxIB* buffer);

// Makes the next GfxShader::Select choose anew, after shaders were set directly.
void ForgetShaderSelection();

// Targets, by their index in the render-target manager; -1 is the back buffer. Both act at once. A target's
// texture can be read after EndTarget.

void BeginTarget(std::int32_t target);
void EndTarget(std::int32_t target);

void SetViewport(const GfxViewport& viewport);
void SetScissor(std::uint32_t left, std::uint32_t top, std::uint32_t width, std::uint32_t height);
void SetClearValues(std::uint32_t colour, float depth);
void SetClipPlane(const Vec4& plane); // in world space; r_clipPlaneEnable turns it on

// Clears the current target with the clear values (and stencil 0): a combination of D3DCLEAR_ flags.
void Clear(std::uint32_t flags);

// Drawing.

// Sends what has changed. A base vertex of -1 leaves the vertex declaration and the streams for a later
// commit; `force` also sends what the device already holds.
void CommitState(std::int32_t baseVertex, bool force);

// These commit first.
void DrawPrimitive(std::uint32_t vertexCount, GfxPrimitiveType type, std::uint32_t startVertex);
void DrawIndexedPrimitive(GfxPrimitiveType type, std::int32_t baseVertex, std::uint32_t startIndex,
                          std::uint32_t indexCount, std::uint32_t vertexCount);

// For many instances of one mesh after one commit: the instance's matrices and its "g_LOD" go straight to the
// current shaders, then the draw. False when there is no current vertex or pixel shader.
bool UploadInstanceConsts(const Matrix44& world, const Vec4& lod);
long DrawIndexedCommitted(GfxPrimitiveType type, std::uint32_t startIndex, std::uint32_t indexCount,
                          std::uint32_t vertexCount); // the HRESULT

std::uint32_t GetPrimitiveCount(GfxPrimitiveType type, std::uint32_t count); // of vertices or indices
}
