// Bodies for what others call already, until the device layer itself is here.
#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"

std::uint32_t frameCounter;
std::uint32_t frameParity;

static GfxContext s_context;
static GfxParamInfo s_paramInfo;
static GfxSamplerEntry s_defaultEntry;
static GfxBuiltInShaders s_builtIn;
static GfxShaderOverride s_override;
static GfxFrameStats s_stats;
static GfxRenderTargetHooks s_hooks;
static GfxDisplayMode s_mode;
static GfxVertexDecl s_decl;

namespace Gfx
{
std::span<const std::uint32_t> GetStateVocabulary(int)
{
    return {};
}
const GfxVertexDecl& GetVertexDecl(std::uint32_t)
{
    return s_decl;
}
const GfxSamplerEntry& GetDefaultSamplerEntry()
{
    return s_defaultEntry;
}
const GfxBuiltInShaders& GetBuiltInShaders()
{
    return s_builtIn;
}
std::int32_t GetTechniqueId(const char*)
{
    return 0;
}
void SetShaderOverride(const GfxShaderOverride&) {}
const GfxShaderOverride& GetShaderOverride()
{
    return s_override;
}
const GfxContext& GetContext()
{
    return s_context;
}
std::int32_t RegisterShaderConst(const char*, GfxParamKind, std::uint32_t, bool)
{
    return GfxRenderStateCount;
}
const GfxParamInfo& GetParamInfo(std::int32_t)
{
    return s_paramInfo;
}
const char* GetParamName(std::int32_t)
{
    return "";
}
void QueueGlobalParam(std::int32_t, const void*, std::uint32_t) {}
void SetState(std::uint32_t, GfxRenderState) {}
std::uint32_t GetState(GfxRenderState)
{
    return 0;
}
void ResetDefaultRenderStates() {}
void SetParam(std::int32_t, const void*, std::uint32_t) {}
void SetConst(std::int32_t, const void*) {}
void SetTexture(std::int32_t, const GfxSamplerEntry*) {}
void SetSampler(std::uint32_t, const GfxSamplerDesc&) {}
void SetProjectionMatrix(const Matrix44&) {}
void SetProjectionMatrixAlt(const Matrix44&) {}
void SetViewMatrix(const Matrix44&) {}
void SetViewInverseMatrix(const Matrix44&) {}
void SetWorldMatrix(const Matrix44&) {}
void SetVertexShader(const GfxShader*) {}
void SetPixelShader(const GfxShader*) {}
void SetTechnique(std::int32_t) {}
void SetVertexDecl(std::uint32_t) {}
void SetVertexStream(int, GfxVB*, std::uint32_t) {}
void SetIndexBuffer(GfxIB*) {}
void ForgetShaderSelection() {}
void BeginTarget(std::int32_t) {}
void EndTarget(std::int32_t) {}
void SetViewport(const GfxViewport&) {}
void SetScissor(std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t) {}
void SetClearValues(std::uint32_t, float) {}
void SetClipPlane(const Vec4&) {}
void Clear(std::uint32_t) {}
void CommitState(std::int32_t, bool) {}
void DrawPrimitive(std::uint32_t, GfxPrimitiveType, std::uint32_t) {}
void DrawIndexedPrimitive(GfxPrimitiveType, std::int32_t, std::uint32_t, std::uint32_t, std::uint32_t) {}
bool UploadInstanceConsts(const Matrix44&, const Vec4&)
{
    return false;
}
long DrawIndexedCommitted(GfxPrimitiveType, std::uint32_t, std::uint32_t, std::uint32_t)
{
    return 0;
}
std::uint32_t GetPrimitiveCount(GfxPrimitiveType, std::uint32_t)
{
    return 0;
}

bool InitWindow(HINSTANCE, const char*, int)
{
    return true;
}
HWND GetWindow()
{
    return nullptr;
}
bool HasFocus()
{
    return false;
}
void Init() {}
void Shutdown() {}
void SetWindowDestroyCallback(void (*)()) {}
void PumpMessages() {}
void CheckDevice() {}
DeviceState GetDeviceState()
{
    return DeviceState::Lost;
}
void BeginFrame(bool) {}
void EndFrame() {}
bool IsFrameFinished()
{
    return true;
}
GfxFrameStats& GetFrameStats()
{
    return s_stats;
}
IDirect3DDevice9* GetDevice()
{
    return nullptr;
}
const char* GetErrorText(long)
{
    return "";
}
void SetRenderTargetHooks(const GfxRenderTargetHooks& hooks)
{
    s_hooks = hooks;
}
const GfxRenderTargetHooks& GetRenderTargetHooks()
{
    return s_hooks;
}
std::uint32_t GetScreenWidth()
{
    return 1280;
}
bool IsWideScreen()
{
    return true;
}
std::uint32_t GetBackBufferWidth()
{
    return 1280;
}
std::uint32_t GetBackBufferHeight()
{
    return 720;
}
float GetAspectRatio()
{
    return 16.0f / 9.0f;
}
bool GetFrameBufferRect(GfxRect*, bool*, std::int32_t)
{
    return false;
}
int GetDisplayModeCount()
{
    return 0;
}
const GfxDisplayMode& GetDisplayMode(int)
{
    return s_mode;
}
void RequestDisplayMode(int) {}
void SetModeChangeCallback(void (*)()) {}
void SetBonePalette(std::uint32_t, const Matrix44* const*, const std::uint16_t*) {}
std::int32_t CreateOcclusionQuery()
{
    return -1;
}
std::int32_t CreateTimestampQuery()
{
    return -1;
}
void ReleaseOcclusionQuery(std::int32_t) {}
void ReleaseTimestampQuery(std::int32_t) {}
IDirect3DQuery9* GetOcclusionQuery(std::int32_t)
{
    return nullptr;
}
IDirect3DQuery9* GetTimestampQuery(std::int32_t)
{
    return nullptr;
}
std::uint64_t GetTimestampFrequency()
{
    return 0;
}
void BeginPerfEvent(const char*, ...) {}
SysMutex* GetLock()
{
    static SysMutex* const s_lock = SysMgr::CreateMutex();
    return s_lock;
}
}

long GfxTexture::CreateFromMemory()
{
    return -1;
}
GfxTexture* GfxTexture::CreateLuminance(std::uint32_t, std::uint32_t)
{
    return nullptr;
}
void GfxTexture::LevelSize(std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t*,
                           std::uint32_t*)
{
}
std::uint32_t GfxTexture::TexelBits(std::uint32_t)
{
    return 0;
}
std::uint32_t GfxTexture::GetD3DFormat(std::uint32_t)
{
    return 0;
}
void GfxTexture::InitSamplerEntry(GfxSamplerEntry*) {}

GfxVB* GfxVB::Create(std::uint32_t, bool, const char*, GfxVB* record, std::uint32_t)
{
    return record;
}
void GfxVB::CreateOsBuffer() {}
void GfxVB::Link() {}
void GfxVB::Unlink() {}
void* GfxVB::Lock()
{
    return nullptr;
}
void GfxVB::Unlock() {}
void GfxVB::Release() {}
void GfxVB::Term() {}
void GfxVB::Free() {}

GfxIB* GfxIB::Create(std::uint32_t, const char*)
{
    return nullptr;
}
void GfxIB::CreateOsBuffer() {}
void* GfxIB::Lock()
{
    return nullptr;
}
void GfxIB::Unlock() {}
void GfxIB::Release() {}
void GfxIB::Free() {}

std::uint32_t GfxDB::Init(const char*, std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t)
{
    return 0;
}
void GfxDB::Term() {}
void* GfxDB::Lock(std::uint32_t)
{
    return nullptr;
}
void GfxDB::Unlock(std::uint32_t) {}
void GfxDB::Write(const void*, std::uint32_t) {}
void* GfxDB::WriteQuad(const void*)
{
    return nullptr;
}
std::uint32_t GfxDB::Bind()
{
    return 0;
}
void GfxDB::Rebind() {}
std::uint32_t GfxDB::GetUsedVertices() const
{
    return 0;
}

GfxShader* GfxShader::Create(const std::uint32_t*, GfxShaderKind)
{
    return nullptr;
}
void GfxShader::Destroy(GfxShader*) {}
std::int32_t GfxShader::CreateInPlace(MemHeapId)
{
    return -1;
}
void GfxShader::Term() {}
void GfxShader::Select(GfxShaderSet*, std::int32_t, std::uint32_t, std::int32_t) {}
void GfxShaderSet::Load(const NameTable&, MemHeapId) {}
void GfxShaderSet::Term() {}

void GfxFont::SetCursor(int, int) {}
void GfxFont::SetColour(std::uint8_t, std::uint8_t, std::uint8_t, std::uint8_t) {}
void GfxFont::SetCharSize(int, int) {}
void GfxFont::Printf(const char*, ...) {}
void GfxFont::Print(const char*, std::size_t) {}
void GfxFont::GetTextExtent(const char*, int* width, int* height)
{
    *width = *height = 0;
}
