/*
 * Keeps the later blocks of long animations in memory only while they are in use. Asking for a
 * frame requests its block and the next one, and meanwhile yields the nearest earlier frame that
 * is there. Update takes in what the reader has delivered and prepares it, after which lookups can
 * use it. A cache for each of the two resource types holds its blocks in order of last use and
 * drops the oldest when its budget is exceeded. One mutex guards both caches, the reader and the
 * block states.
 */
#include "AnimMgr/StreamAnimMgr.h"

#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/src/Resources/FrameBlocks.h"
#include "Base/StreamDataMgr.h"
#include "Base/SysMgr.h"

#include <cstdio>

namespace
{
SysMutex* s_pMutex; // for everything below, and the blocks' states
StreamDataMgr s_reader;
// The clock by which Evict tells how long a block has gone unused.
std::uint32_t s_updateCount;

// The streamed blocks of one type of resource that are there or on their way.
template<class Resource, class Frame>
class BlockCache
{
public:
    void Init(const char* tag, const char* blockSuffix, std::uint32_t budget)
    {
        m_lstBlocks.Init(tag, HEAP_MAIN, 256);
        m_lstBlocks.Release(m_lstBlocks.AllocNode()); // the first chunk, before any frame needs it
        m_pBlockSuffix = blockSuffix;
        m_budget = budget;
        m_bytes = 0;
    }
    void Term() { m_lstBlocks.Reset(); }
    std::uint32_t GetBytes() const { return m_bytes; }

    // Returns the wanted frame, or the last one of the nearest earlier block that is ready. It
    // does not wait for a read.
    Frame* GetFrame(Resource* anim, int frame)
    {
        const int keysPerBlock = anim->m_keysPerBlock;
        // Frames past the end become the last slot: with 4 blocks of 8 keys, frame 40 becomes 31.
        frame = std::min(frame, anim->m_blockCount * keysPerBlock - 1);
        // A single block came with the resource and is not streamed, so its state needs no lock.
        if (anim->m_blockCount == 1)
            return FrameBlocks::GetFrame<Frame>(anim->m_pBlocks[0], frame);

        SysLock lock(s_pMutex);
        const int wanted = frame / keysPerBlock;
        int ready = wanted;
        // This ends at block 0 at the latest, which Relocate marks ready and which is not put in
        // the list.
        while (anim->m_pBlocks[ready].m_state != ANIM_BLOCK_READY)
            --ready;
        // The one whose frame is handed out first, lest it make room for the others.
        Use(anim, ready);
        if (wanted != ready)
            Use(anim, wanted);
        // Asking for the next block early gives its read time to finish before playback gets
        // there.
        if (wanted + 1 < anim->m_blockCount)
            Use(anim, wanted + 1);
        // With 8 keys per block, frame 21 is slot 5 of block 2. If only block 1 is ready, its slot
        // 7 is used, which is frame 15.
        return FrameBlocks::GetFrame<Frame>(anim->m_pBlocks[ready],
                                            ready == wanted ? frame % keysPerBlock : keysPerBlock - 1);
    }

    void BindArrivedBlocks()
    {
        for (Entry& entry : m_lstBlocks)
        {
            AnimFrameBlock& block = *entry.m_pBlock;
            if (block.m_state != ANIM_BLOCK_REQUESTED || entry.m_damaged ||
                block.m_pReadItem->m_state != STREAM_READ_READY)
                continue;
            const DataChunk& chunk = *block.m_pReadItem->m_pBlock;
            block.m_pFirstFrame = chunk.m_pData;
            // The size is compared first, since RelocateBlock walks m_size bytes. It replaces
            // distances by addresses in the data itself, so it may run only once for each arrival.
            entry.m_damaged = chunk.m_size < block.m_size || !entry.m_pAnim->RelocateBlock(&block);
            if (entry.m_damaged)
                LogHook("Block %d of the animation %s is damaged\n", block.m_index, entry.m_pAnim->m_name);
            else
                block.m_state = ANIM_BLOCK_READY;
        }
    }

    void Flush()
    {
        for (Entry& entry : m_lstBlocks)
            Drop(&entry);
    }

private:
    struct Entry
    {
        // Both pointers lead into the resource, which has to stay loaded until Evict or Flush has
        // dropped the entry.
        Resource* m_pAnim;
        AnimFrameBlock* m_pBlock;
        std::uint32_t m_lastUse; // the update count
        // Such a block is neither bound nor requested again until its entry is dropped, so lookups
        // keep falling back to an earlier block.
        bool m_damaged;          // it stays requested
    };

    void Use(Resource* anim, int index)
    {
        AnimFrameBlock* const block = &anim->m_pBlocks[index];
        // Absent blocks have no entry yet. Block 0 has none at all, so Touch must not be called
        // for it.
        if (block->m_state == ANIM_BLOCK_ABSENT)
            Request(anim, block);
        else if (index > 0)
            Touch(block);
    }

    void Request(Resource* anim, AnimFrameBlock* block)
    {
        char name[512];
        // Block 3 of "walk" is read as "walk:3:frames". A name that was cut short could be that of
        // other data, so it is not requested.
        const int length =
            snprintf(name, sizeof name, "%s:%d:%s", anim->m_name, block->m_index, m_pBlockSuffix);
        StreamReadItem* const item = length < int(sizeof name) ? s_reader.Request(name) : nullptr;
        // Two animations of one name would share the data, which is prepared in place.
        if (!item || Find([item](const AnimFrameBlock& other) { return other.m_pReadItem == item; }))
            return;
        // Room is made before the new entry is in the list. If too little can be dropped, the
        // budget is exceeded rather than the request refused.
        Evict(block->m_size);
        block->m_pReadItem = item;
        block->m_state = ANIM_BLOCK_REQUESTED;
        m_bytes += block->m_size;
        m_lstBlocks.PushFront({ anim, block, s_updateCount, false });
    }

    void Touch(const AnimFrameBlock* block)
    {
        Entry* const entry = Find([block](const AnimFrameBlock& other) { return &other == block; });
        entry->m_lastUse = s_updateCount;
        // Moving the entry to the front keeps the list in order of use, so Evict need only look at
        // the end.
        m_lstBlocks.Unlink(m_lstBlocks.GetNode(entry));
        m_lstBlocks.LinkFront(m_lstBlocks.GetNode(entry));
    }

    // Makes room, as far as it can: controllers may still hold frames of the blocks that were used lately.
    void Evict(std::uint64_t size)
    {
        constexpr std::uint32_t UpdatesInUse = 2;
        // A block last used in update 10 can go from update 12 on. The unsigned difference stays
        // right when the count wraps around, and the 64-bit size keeps the sum from doing so.
        while (m_bytes + size > m_budget && !m_lstBlocks.IsEmpty() &&
               s_updateCount - m_lstBlocks.GetLast()->m_lastUse >= UpdatesInUse)
            Drop(m_lstBlocks.GetLast());
    }

    void Drop(Entry* entry)
    {
        AnimFrameBlock& block = *entry->m_pBlock;
        s_reader.ReleaseItem(true, block.m_pReadItem);
        block.m_pReadItem = nullptr;
        block.m_state = ANIM_BLOCK_ABSENT;
        m_bytes -= block.m_size;
        m_lstBlocks.Remove(entry);
    }

    template<class Matches>
    Entry* Find(Matches matches)
    {
        for (Entry& entry : m_lstBlocks)
            if (matches(*entry.m_pBlock))
                return &entry;
        return nullptr;
    }

    PooledList<Entry> m_lstBlocks; // the one that was used last comes first
    const char* m_pBlockSuffix = nullptr;
    std::uint32_t m_budget = 0;
    // Counts blocks from their request on, not from their arrival.
    std::uint32_t m_bytes = 0;
};

BlockCache<AnimResource, AnimFrame> s_animBlocks;
BlockCache<FacsAnimResource, FacsFrame> s_facsBlocks;
}

void StreamAnimMgr::Init()
{
    s_pMutex = SysMgr::CreateMutex();
    s_animBlocks.Init("StreamAnimMgr:m_streamAnimBlockLst", "frames", AnimBudget);
    s_facsBlocks.Init("StreamAnimMgr:m_streamAnimFacsBlockLst", "facsframes", FacsBudget);
    s_reader.Init();
}

void StreamAnimMgr::Shutdown()
{
    s_reader.Term();
    s_animBlocks.Term();
    s_facsBlocks.Term();
    SysMgr::CloseMutex(std::exchange(s_pMutex, nullptr));
}

void StreamAnimMgr::Open(const char* name)
{
    SysLock lock(s_pMutex);
    if (!s_reader.IsOpen())
        s_reader.Open(name, { HEAP_ANIM, HEAP_FACS });
}

void StreamAnimMgr::Update()
{
    SysLock lock(s_pMutex);
    // The count goes up first, then the reader takes in data, so blocks that arrive now are bound
    // in the same update.
    ++s_updateCount;
    s_reader.Update();
    s_animBlocks.BindArrivedBlocks();
    s_facsBlocks.BindArrivedBlocks();
}

void StreamAnimMgr::FlushAll()
{
    SysLock lock(s_pMutex);
    // The blocks hand their read items back to the reader, so this comes before it closes.
    s_animBlocks.Flush();
    s_facsBlocks.Flush();
    s_reader.Close();
}

// The frame may go with its block from the second update after the last request for it, or at once
// in FlushAll, so callers should ask again in each update.
AnimFrame* StreamAnimMgr::GetAnimFrame(AnimResource* anim, int frame)
{
    return s_animBlocks.GetFrame(anim, frame);
}

FacsFrame* StreamAnimMgr::GetFacsFrame(FacsAnimResource* anim, int frame)
{
    return s_facsBlocks.GetFrame(anim, frame);
}

std::uint32_t StreamAnimMgr::GetAnimBytes()
{
    SysLock lock(s_pMutex);
    return s_animBlocks.GetBytes();
}

std::uint32_t StreamAnimMgr::GetFacsBytes()
{
    SysLock lock(s_pMutex);
    return s_facsBlocks.GetBytes();
}
