/*
 * Manages vertex and index buffers, each with a copy in main memory from which the device's buffer
 * can be filled again. Dynamic vertex buffers do not survive a device reset, so they are kept in a
 * list that ReleaseAllDynamic and RecreateAllDynamic walk around one. The list has to be
 * initialised before the first dynamic buffer is made. GfxDB builds on these as a ring: vertices
 * are written to the current buffer, and Bind attaches it and moves on to the next.
 */
#include "gfx/GfxBuffers.h"

#include "Base/PooledList.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxVertexDecl.h"

#include <cstring>
#include <d3d9.h>

namespace
{
// Guarded by Gfx::GetLock: loading threads make and free buffers while frames are drawn.
PooledList<GfxVB*> s_dynamicBuffers;

// "Gfx:VertexBuffer", or with a name "Gfx:VertexBuffer:name".
class Tag
{
public:
    Tag(const char* tag, const char* name)
    {
        // A longer text is cut to 127 characters.
        snprintf(m_text, sizeof m_text, "%s%s%s", tag, name ? ":" : "", name ? name : "");
    }
    operator const char*() const { return m_text; }

private:
    char m_text[128];
};

// Nested locks are allowed and each gives the same address, so an inner one tells it again.
template<class OsBuffer>
void* LockOsBuffer(OsBuffer* buffer, std::uint32_t* locked, DWORD flags)
{
    void* address = nullptr;
    if (!buffer || FAILED(buffer->Lock(0, 0, &address, flags)))
        return nullptr;
    // Direct3D counts locks. Dropping the extra one at once leaves exactly one open, so a single
    // Unlock ends it however often Lock was called.
    if (*locked)
        buffer->Unlock();
    *locked = 1;
    return address;
}

// Copies the first size bytes of the main memory copy to the device. It ends with Unlock, which
// also closes a lock that the caller had open.
template<class Buffer>
void UploadCopy(Buffer* buffer, std::uint32_t size)
{
    if (!buffer->m_pData)
        return;
    if (void* const address = buffer->Lock())
        memcpy(address, buffer->m_pData, size);
    buffer->Unlock();
}

template<class OsBuffer>
void UnlockOsBuffer(OsBuffer* buffer, std::uint32_t* locked)
{
    if (buffer && *locked)
        buffer->Unlock();
    *locked = 0;
}
}

// Without a record one is allocated, to be given back with Free. A record passed in stays the
// caller's, who ends it with Term and frees m_pData, as GfxDB does. Size 0 gives a record with
// neither copy nor device buffer.
GfxVB* GfxVB::Create(std::uint32_t size, bool dynamic, const char* name, GfxVB* record,
                     std::uint32_t alignment)
{
    if (!record)
        record = static_cast<GfxVB*>(MemMgr::Alloc(16, sizeof(GfxVB), Tag("Gfx:GfxVB", name), HEAP_MAIN));
    *record = {};
    record->m_size = size;
    record->m_static = !dynamic;
    if (size == 0)
        return record;
    void* const data = MemMgr::Alloc(alignment, size, Tag("Gfx:VertexBuffer", name), HEAP_VRAM);
    memset(data, 0, size);
    record->m_pData = data;
    SysLock lock(Gfx::GetLock()); // no device reset between the two
    record->CreateOsBuffer();
    record->Link();
    return record;
}

void GfxVB::CreateOsBuffer()
{
    IDirect3DVertexBuffer9* buffer = nullptr;
    // Direct3D restores managed buffers by itself after a reset. Dynamic ones must be in the
    // default pool, hence the list.
    const HRESULT result =
        Gfx::GetDevice()->CreateVertexBuffer(m_size, m_static ? 0 : D3DUSAGE_DYNAMIC, 0,
                                             m_static ? D3DPOOL_MANAGED : D3DPOOL_DEFAULT, &buffer, nullptr);
    // Without a device there is no buffer: a dynamic one comes with the reset.
    if (!m_static && (result == D3DERR_DEVICELOST || result == D3DERR_DEVICENOTRESET))
        return;
    if (FAILED(result))
        FATAL("Unable to create VB: err=%08x", static_cast<unsigned>(result));
    m_pOs = buffer;
    m_locked = 0;
    // Puts the main memory copy into the new buffer, so its content is back after a reset.
    Upload(m_size);
}

void GfxVB::Link()
{
    SysLock lock(Gfx::GetLock());
    if (!m_static)
        s_dynamicBuffers.PushFront(this);
}

void GfxVB::Unlink()
{
    SysLock lock(Gfx::GetLock());
    if (m_static)
        return;
    // By reference, because Remove needs the address of the element in the list, not of a copy.
    for (GfxVB*& buffer : s_dynamicBuffers)
        if (buffer == this)
        {
            s_dynamicBuffers.Remove(&buffer);
            return;
        }
}

void* GfxVB::Lock()
{
    // NOOVERWRITE spares the wait for the GPU in return for a promise: the caller must not touch
    // vertices that a pending draw still reads.
    return LockOsBuffer(m_pOs.Get(), &m_locked, m_static ? 0 : D3DLOCK_NOOVERWRITE);
}

void GfxVB::Unlock()
{
    UnlockOsBuffer(m_pOs.Get(), &m_locked);
}

void GfxVB::Upload(std::uint32_t size)
{
    UploadCopy(this, size);
}

void GfxVB::Release()
{
    if (m_pOs)
        m_pOs->Release();
    m_pOs = nullptr;
    m_locked = 0;
}

void GfxVB::Term()
{
    // Leaves the list first, so that a reset on another thread cannot make the buffer anew after
    // its release. The main memory copy stays.
    Unlink();
    Release();
}

void GfxVB::Free()
{
    Term();
    if (m_pData)
        MemMgr::Free(m_pData, HEAP_VRAM);
    MemMgr::Free(this, HEAP_MAIN);
}

void GfxVB::ReleaseAllDynamic()
{
    // The buffers stay in the list with their copies, which is all that RecreateAllDynamic needs.
    SysLock lock(Gfx::GetLock());
    for (GfxVB* buffer : s_dynamicBuffers)
        buffer->Release();
}

void GfxVB::RecreateAllDynamic()
{
    SysLock lock(Gfx::GetLock());
    for (GfxVB* buffer : s_dynamicBuffers)
        buffer->CreateOsBuffer();
}

void GfxVB::InitDynamicList(MemHeapId heap, int nodesPerChunk, const char* name, int growth)
{
    s_dynamicBuffers.Init(name, heap, nodesPerChunk, growth);
}

void GfxVB::ResetDynamicList()
{
    s_dynamicBuffers.Reset();
}

GfxIB* GfxIB::Create(std::uint32_t indexCount, const char* name)
{
    GfxIB* const record =
        static_cast<GfxIB*>(MemMgr::Alloc(16, sizeof(GfxIB), Tag("Gfx:GfxIB", name), HEAP_MAIN));
    *record = {};
    record->m_indexCount = indexCount;
    // Indices take 4 bytes, to match format 1, which CreateOsBuffer turns into INDEX32: 300
    // indices need 1200 bytes.
    record->m_size = indexCount * 4;
    record->m_format = 1;
    if (indexCount == 0)
        return record;
    void* const data = MemMgr::Alloc(16, record->m_size, Tag("Gfx:IndexBuffer", name), HEAP_VRAM);
    memset(data, 0, record->m_size);
    record->m_pData = data;
    // Managed, so it needs neither the list nor the lock that GfxVB::Create takes.
    record->CreateOsBuffer();
    return record;
}

void GfxIB::CreateOsBuffer()
{
    IDirect3DIndexBuffer9* buffer = nullptr;
    const HRESULT result = Gfx::GetDevice()->CreateIndexBuffer(
        m_size, 0, m_format == 0 ? D3DFMT_INDEX16 : D3DFMT_INDEX32, D3DPOOL_MANAGED, &buffer, nullptr);
    if (FAILED(result))
        FATAL("Unable to create IB: %08x", static_cast<unsigned>(result));
    m_pOs = buffer;
    m_locked = 0;
    Upload(m_size);
}

void* GfxIB::Lock()
{
    return LockOsBuffer(m_pOs.Get(), &m_locked, 0);
}

void GfxIB::Unlock()
{
    UnlockOsBuffer(m_pOs.Get(), &m_locked);
}

void GfxIB::Upload(std::uint32_t size)
{
    UploadCopy(this, size);
}

void GfxIB::Release()
{
    if (m_pOs)
        m_pOs->Release();
    m_pOs = nullptr;
    m_locked = 0;
}

void GfxIB::Free()
{
    Release();
    if (m_pData)
        MemMgr::Free(m_pData, HEAP_VRAM);
    MemMgr::Free(this, HEAP_MAIN);
}

// The capacity is in vertices and holds for each buffer, not for the ring. The stride is that of
// the declaration's first stream, and is returned.
std::uint32_t GfxDB::Init(const char* name, std::uint32_t vertexDecl, std::uint32_t flags,
                          std::uint32_t capacity, std::uint32_t bufferCount)
{
    *this = {};
    m_vertexDecl = vertexDecl;
    m_stride = Gfx::GetVertexDecl(vertexDecl).m_strides[0];
    m_flags = flags;
    m_capacity = capacity;
    m_bufferCount = bufferCount;
    m_pBuffers =
        static_cast<Buffer*>(MemMgr::AllocChecked(bufferCount * sizeof(Buffer), "GfxDB:Data:", HEAP_MAIN));
    char bufferName[64];
    snprintf(bufferName, sizeof bufferName, "GfxDB:%s", name);
    for (std::uint32_t i = 0; i < bufferCount; ++i)
    {
        GfxVB::Create(capacity * m_stride, true, bufferName, &m_pBuffers[i].m_buffer);
        m_pBuffers[i].m_usedBytes = 0;
    }
    return m_stride;
}

void GfxDB::Term()
{
    for (std::uint32_t i = 0; i < m_bufferCount; ++i)
    {
        GfxVB& buffer = m_pBuffers[i].m_buffer;
        // Term and not Free: the records lie inside the m_pBuffers array, which is freed as a
        // whole below.
        buffer.Term();
        if (buffer.m_pData)
            MemMgr::Free(buffer.m_pData, HEAP_VRAM);
    }
    if (m_pBuffers)
        MemMgr::Free(m_pBuffers, HEAP_MAIN);
    *this = {};
}

void* GfxDB::Lock(std::uint32_t vertexCount)
{
    if (m_bufferCount == 0)
        return nullptr;
    Buffer& buffer = m_pBuffers[m_current];
    // With room for 128 vertices of 32 bytes and 3200 bytes used, 100 are taken and 28 still fit.
    // A larger request gets null, and nothing moves on to the next buffer by itself.
    if (vertexCount > m_capacity - buffer.m_usedBytes / m_stride)
        return nullptr;
    void* const start = buffer.m_buffer.Lock();
    return start ? static_cast<char*>(start) + buffer.m_usedBytes : nullptr;
}

void GfxDB::Unlock(std::uint32_t vertexCount)
{
    Buffer& buffer = m_pBuffers[m_current];
    buffer.m_buffer.Unlock();
    // Counts what was really written, which may be less than was asked of Lock. The next Lock
    // continues behind it.
    buffer.m_usedBytes += vertexCount * m_stride;
}

// Writes all the vertices or none.
bool GfxDB::Write(const void* vertices, std::uint32_t vertexCount)
{
    void* const room = Lock(vertexCount);
    if (!room)
        return false;
    memcpy(room, vertices, vertexCount * m_stride);
    Unlock(vertexCount);
    return true;
}

std::uint32_t GfxDB::GetUsedVertices() const
{
    return m_bufferCount == 0 ? 0 : m_pBuffers[m_current].m_usedBytes / m_stride;
}

std::uint32_t GfxDB::Bind()
{
    const std::uint32_t vertexCount = GetUsedVertices();
    if (vertexCount == 0)
        return 0;
    // Moves on before attaching, so Reattach looks one buffer back: in a ring of 3, going from 2
    // to 0 attaches (0 + 3 - 1) % 3 = 2. The ring must be long enough for the GPU to be done with
    // a buffer when its turn comes again, as nothing waits for it.
    m_current = (m_current + 1) % m_bufferCount;
    m_pBuffers[m_current].m_usedBytes = 0;
    Reattach();
    return vertexCount;
}

// Attaches the buffer of the last Bind again, for a further draw from the same vertices.
void GfxDB::Reattach()
{
    Gfx::SetVertexDecl(m_vertexDecl);
    Gfx::SetVertexStream(0, &m_pBuffers[(m_current + m_bufferCount - 1) % m_bufferCount].m_buffer, 0);
}
