#pragma once

#include "Base/MemMgr.h"
#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>

struct IDirect3DIndexBuffer9;
struct IDirect3DVertexBuffer9;

// A vertex buffer with a copy of its contents. Static buffers survive a device reset by themselves; dynamic
// ones are released before it and made again from their copies afterwards. Meshes hold such records as they
// were stored.
struct GfxVB
{
    std::uint32_t m_locked; // the address itself may lie above 4 GB
    Ptr32<void> m_pData;    // the copy, in HEAP_VRAM for buffers made by Create
    std::uint32_t m_size;   // in bytes
    Ptr32<IDirect3DVertexBuffer9> m_pOs;
    std::uint32_t m_static;

    // A buffer of zeros; write its copy, then Upload. Without a record one is allocated (HEAP_MAIN). The name
    // may be null; an alignment of 0 means 16.
    static GfxVB* Create(std::uint32_t size, bool dynamic, const char* name, GfxVB* record = nullptr,
                         std::uint32_t alignment = 0);

    // Makes the Direct3D buffer from the copy. Fatal when that fails.
    void CreateOsBuffer();

    // Puts a dynamic record in, or takes it out of, the list of those that a device reset makes again.
    // Create and Term do this themselves; stored records are linked by their loader.
    void Link();
    void Unlink();

    // Sends the first bytes of the copy to the device.
    void Upload(std::uint32_t size);

    // The whole Direct3D buffer, for writing past the copy. What the device still draws from must not be
    // overwritten. Locking a locked buffer gives the same address again; one Unlock ends it.
    void* Lock();
    void Unlock();

    void Release(); // the Direct3D buffer only
    void Term();    // unlinks it too; the copy and the record are their owner's to free
    void Free();    // Term, then the copy and the record of Create

    static void ReleaseAllDynamic();
    static void RecreateAllDynamic();
    static void InitDynamicList(MemHeapId heap, int nodesPerChunk, const char* name, int growth);
    static void ResetDynamicList();
};
static_assert(sizeof(GfxVB) == 20);

// An index buffer with a copy of its contents; it survives a device reset by itself.
struct GfxIB
{
    std::uint32_t m_locked;
    Ptr32<void> m_pData;
    std::uint32_t m_size; // in bytes
    std::uint32_t m_indexCount;
    Ptr32<IDirect3DIndexBuffer9> m_pOs;
    std::uint16_t m_format; // 0: 16 bits an index, 1: 32

    // Of 32-bit indices; the rest is as with GfxVB.
    static GfxIB* Create(std::uint32_t indexCount, const char* name);
    void CreateOsBuffer();
    void Upload(std::uint32_t size);

    void* Lock();
    void Unlock();

    void Release();
    void Free(); // what Create made
};
static_assert(sizeof(GfxIB) == 24);
static_assert(offsetof(GfxIB, m_pOs) == 16);

// A ring of dynamic vertex buffers, for vertices that are written every frame:
//
//     ring.Write(vertices, count);
//     if (const std::uint32_t drawn = ring.Bind())
//         Gfx::DrawPrimitive(drawn, GFX_PRIM_TRIANGLELIST, 0);
//
// A ring is used by one thread at a time.
class GfxDB
{
public:
    // Each of the buffers holds `capacity` vertices. The flags are kept for the owner. Returns the bytes of
    // a vertex.
    std::uint32_t Init(const char* name, std::uint32_t vertexDecl, std::uint32_t flags,
                       std::uint32_t capacity, std::uint32_t bufferCount);
    void Term();

    // Room for the vertices in the current buffer, or null when they do not fit. After writing them, Unlock
    // with the count keeps them.
    void* Lock(std::uint32_t vertexCount);
    void Unlock(std::uint32_t vertexCount);

    // False, and nothing written, when they do not fit.
    bool Write(const void* vertices, std::uint32_t vertexCount);
    bool WriteQuad(const void* fourVertices) { return Write(fourVertices, 4); }

    // Makes the current buffer the vertices of the next draw and moves on to the next buffer, which it
    // empties. Returns the vertices to draw; 0, and changes nothing, when there are none.
    std::uint32_t Bind();
    // Makes the buffer of the last Bind the vertices of the next draw again, after others were drawn.
    void Reattach();

    std::uint32_t GetFlags() const { return m_flags; }
    std::uint32_t GetUsedVertices() const; // in the current buffer

private:
    struct Buffer
    {
        GfxVB m_buffer;
        std::uint32_t m_usedBytes;
    };

    Buffer* m_pBuffers = nullptr;
    std::uint32_t m_bufferCount = 0;
    std::uint32_t m_current = 0;
    std::uint32_t m_vertexDecl = 0;
    std::uint32_t m_stride = 0;
    std::uint32_t m_flags = 0;
    std::uint32_t m_capacity = 0;
};
