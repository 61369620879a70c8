/*
 * Inflates a zlib file while a second thread reads ahead. Two blocks go round between the threads:
 * ReadAhead waits for m_pFree, fills the block and signals m_pReady; FeedNextBlock waits for
 * m_pReady and signals m_pFree when zlib has used the block up. Inflate does the work for both
 * Read and SkipToEnd, and m_progress records how the stream ended. Create starts the thread, and
 * Close has to stop it before any memory goes.
 */
#include "Base/CompressedData.h"

#include "Base/FileMgr.h"
#include "Base/MemMgr.h"
#include "Base/SysMgr.h"

#include <new>
#include <zlib.h>

namespace
{
// Large enough for the hand-over between the threads to cost next to nothing.
constexpr std::int32_t BlockSize = 1024 * 1024;

enum class Progress
{
    Inflating,
    Complete,
    CutShort,
    Damaged,
};

void* ZAlloc(void*, unsigned items, unsigned size)
{
    const std::size_t bytes = std::size_t(items) * size;
    return bytes == 0 ? nullptr : MemMgr::Alloc(32, bytes, "zAlloc from CompressedData", HEAP_MAIN);
}

void ZFree(void*, void* pointer)
{
    MemMgr::Free(pointer, HEAP_MAIN);
}

// A block of the file on its way from the reading thread to the inflating one. Only the side that has taken
// the matching semaphore touches it.
struct Block
{
    std::uint8_t* m_pData;
    std::int32_t m_size; // 0: the end of the file
    SysSemaphore* m_pFree;
    SysSemaphore* m_pReady;
};

// Create makes no other kind of CompressedData, which is what the casts down to Stream in the
// methods below rely on.
struct Stream : CompressedData
{
    z_stream m_z = {};
    Block m_blocks[2];
    int m_current = 0;
    bool m_hasBlock = false; // the current block belongs to the inflating side
    Progress m_progress = Progress::Inflating;
    OpenFile* m_pFile;
    SysThread* m_pThread;
    SysSemaphore* m_pQuit;
    SysSemaphore* m_pExited;
};

DWORD WINAPI ReadAhead(void* argument)
{
    Stream& stream = *static_cast<Stream*>(argument);
    // Both sides start with block 0 and alternate, so they agree on the next block without telling
    // each other.
    for (int current = 0;; current ^= 1)
    {
        Block& block = stream.m_blocks[current];
        block.m_pFree->Wait();
        // Close signals m_pQuit before m_pFree, so a thread woken by Close finds it here and does
        // not start another read.
        if (stream.m_pQuit->TryWait())
            break;
        block.m_size = stream.m_pFile->m_pOwner->FileRead(stream.m_pFile, block.m_pData, BlockSize);
        // Worked out before the signal, because from then on the block belongs to the other side.
        const bool atEnd = block.m_size <= 0;
        block.m_pReady->Signal();
        if (atEnd)
            break;
    }
    stream.m_pExited->Signal();
    return 0;
}

// Gives the inflater its next block; false at the end of the file.
bool FeedNextBlock(Stream& stream)
{
    if (stream.m_hasBlock)
    {
        stream.m_blocks[stream.m_current].m_pFree->Signal();
        stream.m_current ^= 1;
    }
    Block& block = stream.m_blocks[stream.m_current];
    // The thread ends after the empty block, so another wait would never return. Inflate prevents
    // that by leaving Progress::Inflating as soon as this function answers false.
    block.m_pReady->Wait();
    stream.m_hasBlock = true;
    stream.m_z.next_in = block.m_pData;
    stream.m_z.avail_in = block.m_size > 0 ? block.m_size : 0;
    return block.m_size > 0;
}
}

CompressedData* CompressedData::Create(OpenFile* file)
{
    Stream* stream = new (MemMgr::Alloc(16, sizeof(Stream), "FileMgr:CompressedData", HEAP_MAIN)) Stream;
    stream->m_z.zalloc = ZAlloc;
    stream->m_z.zfree = ZFree;
    // inflateInit already allocates, so the two functions must be set before it.
    if (inflateInit(&stream->m_z) != Z_OK)
        FATAL("Can't Init zlib");
    for (Block& block : stream->m_blocks)
    {
        block.m_pData = static_cast<std::uint8_t*>(
            MemMgr::Alloc(16, BlockSize, "FileMgr:CompressedFileBuffer", HEAP_MAIN));
        // Both blocks start out free and not ready, so the reading thread has the first turn.
        block.m_pFree = SysMgr::CreateSemaphore(1, 1);
        block.m_pReady = SysMgr::CreateSemaphore(0, 1);
    }
    stream->m_pFile = file;
    stream->m_pQuit = SysMgr::CreateSemaphore(0, 1);
    stream->m_pExited = SysMgr::CreateSemaphore(0, 1);
    // Comes last, because the thread uses the file, the blocks and the semaphores at once.
    stream->m_pThread = SysMgr::StartThread(ReadAhead, stream, 1000, 16384, "File_Read_Compressed_Data");
    return stream;
}

std::int32_t CompressedData::Inflate(void* destination, std::int32_t count)
{
    Stream& stream = *static_cast<Stream*>(this);
    stream.m_z.next_out = static_cast<std::uint8_t*>(destination);
    stream.m_z.avail_out = count;
    while (stream.m_z.avail_out > 0 && stream.m_progress == Progress::Inflating)
    {
        // The first call has no input yet and answers Z_BUF_ERROR, which fetches the first block.
        // That code is therefore no fault here.
        const int result = inflate(&stream.m_z, Z_NO_FLUSH);
        if (result == Z_STREAM_END)
            stream.m_progress = Progress::Complete;
        else if (result == Z_BUF_ERROR) // nothing left of the last block
            stream.m_progress = FeedNextBlock(stream) ? Progress::Inflating : Progress::CutShort;
        else if (result != Z_OK)
            stream.m_progress = Progress::Damaged;
    }
    return count - static_cast<std::int32_t>(stream.m_z.avail_out);
}

std::int32_t CompressedData::Read(void* destination, std::int32_t count)
{
    // Damage is fatal here, while a file that is cut short merely gives fewer bytes than asked
    // for.
    const std::int32_t copied = Inflate(destination, count);
    if (static_cast<Stream*>(this)->m_progress == Progress::Damaged)
        FATAL("Zlib error");
    return copied;
}

std::uint64_t CompressedData::SkipToEnd()
{
    std::uint64_t size = 0;
    std::byte skipped[4096];
    // Ends at damage too, without a FATAL; IsIntact tells the difference afterwards.
    while (const std::int32_t count = Inflate(skipped, sizeof skipped))
        size += count;
    return size;
}

bool CompressedData::IsIntact() const
{
    // zlib reports the end of the stream only after its checksum has matched. A caller who has
    // read exactly all the data may not have got that far; SkipToEnd goes the rest of the way.
    return static_cast<const Stream*>(this)->m_progress == Progress::Complete;
}

void CompressedData::Close(CompressedData* data)
{
    Stream* stream = static_cast<Stream*>(data);
    inflateEnd(&stream->m_z);

    // The thread wakes wherever it waits, or has ended already.
    stream->m_pQuit->Signal();
    for (Block& block : stream->m_blocks)
        block.m_pFree->Signal();
    // Until then the thread may still be reading into a block, so nothing it uses can be freed
    // earlier.
    stream->m_pExited->Wait();

    for (Block& block : stream->m_blocks)
    {
        SysMgr::CloseSemaphore(block.m_pFree);
        SysMgr::CloseSemaphore(block.m_pReady);
        MemMgr::Free(block.m_pData, HEAP_MAIN);
    }
    SysMgr::CloseSemaphore(stream->m_pQuit);
    SysMgr::CloseSemaphore(stream->m_pExited);
    SysMgr::CloseThread(stream->m_pThread);
    MemMgr::Free(stream, HEAP_MAIN);
}
