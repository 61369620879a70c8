/*
 * Loads single chunks of a pack in the background. Open reads the headers, Request allocates a
 * chunk's memory and queues its read, and repeated calls of Update carry the items on until they
 * are ready. An item's m_state tells what it waits for; its data may be used once that is
 * STREAM_READ_READY. ReleaseItem ends an item, at once or through a later Update.
 */
#include "Base/StreamDataMgr.h"

#include "Base/FileMgr.h"

#include <cstring>

static constexpr std::uint32_t ReadPriority = 1;
static constexpr int UnreadByte = 0xAD;

static std::uint32_t GetRoundedSize(const DataChunk& block)
{
    // Rounds up to a multiple of 16: 20 becomes 32, and 32 stays.
    return (block.m_size + 15) & ~15u;
}

static void QueueRead(StreamReadItem& item, OpenFile* file)
{
    const DataChunk& block = *item.m_pBlock;
    const bool queued = AsyncFileMgr::QueueRead(&item.m_request, file, block.m_pData, block.m_size,
                                                item.m_offset, ReadPriority);
    // A refused read is no error; the item waits and the next Update tries again.
    item.m_state = queued ? STREAM_READ_QUEUED : STREAM_READ_WAITING;
}

void StreamDataMgr::Init()
{
    m_dataMgr.Init("", { HEAP_MAIN, 4096, 1024, 0x10000, 1024 });
    m_items.Init("StreamDataMgr:ReadList", HEAP_MAIN, 64, 32);
    m_pFile = nullptr;
}

void StreamDataMgr::Term()
{
    Close();
    m_items.Reset();
    m_dataMgr.Term();
}

bool StreamDataMgr::Open(const char* name, std::initializer_list<MemHeapId> heaps)
{
    OpenFile* file = FileMgr::Open(name, FILES_ANYWHERE, "rb");
    if (!file)
        return false;
    if (m_dataMgr.LoadHeaders_Pack(file, false, heaps) == 0)
    {
        FileMgr::Close(file);
        return false;
    }
    m_pFile = file;
    return true;
}

void StreamDataMgr::Close()
{
    // Pending reads use the file and the chunk memory, so they are released, with waiting, before
    // the file closes. ReleaseItem removes the current item, so the list's iteration must allow
    // for that.
    for (StreamReadItem& item : m_items)
        ReleaseItem(true, &item);
    if (m_pFile)
        FileMgr::Close(m_pFile);
    m_pFile = nullptr;
    m_dataMgr.Clear();
}

// Returns null if no pack is open or it has no such chunk. A second request for a chunk returns
// the same item, with no count kept, so one release ends it for all holders.
StreamReadItem* StreamDataMgr::Request(const char* name, int extraBytes)
{
    std::uint32_t offset;
    DataChunk* block = m_pFile ? m_dataMgr.FindChunk(name, &offset) : nullptr;
    if (!block)
        return nullptr;
    for (StreamReadItem& item : m_items)
        if (item.m_pBlock == block)
        {
            // The release had not gone through yet, so it is called off and the item goes on from
            // its former state.
            if (item.m_state == STREAM_READ_RELEASE_PENDING)
                item.m_state = item.m_previousState;
            return &item;
        }

    const std::uint32_t size = GetRoundedSize(*block);
    // The extra bytes lie behind the rounded size, and neither the fill nor the read touches them.
    block->m_pData = static_cast<std::byte*>(MemMgr::Alloc(
        block->m_alignment, size + extraBytes, "StreamDataMgr:Data", static_cast<MemHeapId>(block->m_heap)));
    memset(block->m_pData, UnreadByte, size);
    StreamReadItem* item = m_items.PushBack({ block, offset + block->m_gap });
    QueueRead(*item, m_pFile);
    return item;
}

void StreamDataMgr::Update()
{
    for (StreamReadItem& item : m_items)
    {
        switch (item.m_state)
        {
        case STREAM_READ_RELEASE_PENDING:
            ReleaseItem(false, &item);
            break;
        case STREAM_READ_WAITING:
            QueueRead(item, m_pFile);
            break;
        case STREAM_READ_QUEUED:
            if (!AsyncFileMgr::IsComplete(&item.m_request))
                break;
            AsyncFileMgr::ReleaseRequest(&item.m_request, false);
            // After a short read the whole chunk is read again, starting with the next Update.
            if (item.m_request.m_bytesRead != static_cast<std::int32_t>(item.m_pBlock->m_size))
            {
                item.m_state = STREAM_READ_WAITING;
                break;
            }
            m_dataMgr.RegisterChunk(item.m_pBlock);
            item.m_state = STREAM_READ_READY;
            break;
        default:
            break;
        }
    }
}

// Returns false if the request cannot be given up yet; the item then stays in the list and Update
// tries again. After true the item pointer is no longer valid.
bool StreamDataMgr::ReleaseItem(bool wait, StreamReadItem* item)
{
    if (!AsyncFileMgr::ReleaseRequest(&item->m_request, wait))
    {
        // Kept on the first refusal alone; a repeated one would store the pending state itself,
        // and Request could not bring the old one back.
        if (item->m_state != STREAM_READ_RELEASE_PENDING)
            item->m_previousState = item->m_state;
        item->m_state = STREAM_READ_RELEASE_PENDING;
        return false;
    }
    item->m_state = STREAM_READ_FREE;
    DataChunk* block = item->m_pBlock;
    // The memory goes after the request, because a read still under way would write into it.
    MemMgr::Free(block->m_pData, static_cast<MemHeapId>(block->m_heap));
    block->m_pData = nullptr;
    m_dataMgr.UnregisterChunk(block);
    m_items.Remove(item);
    return true;
}
