#pragma once

#include "Base/AsyncFileMgr.h"
#include "Base/DataMgr.h"
#include "Base/PooledList.h"

#include <cstdint>
#include <initializer_list>

struct OpenFile;

enum StreamReadState : std::int32_t
{
    STREAM_READ_RELEASE_PENDING = 0,
    STREAM_READ_FREE = 1,
    STREAM_READ_WAITING = 2, // to be queued
    STREAM_READ_QUEUED = 3,
    STREAM_READ_READY = 4,
};

struct StreamReadItem
{
    DataChunk* m_pBlock; // its m_pData holds the data, once the item is ready
    std::uint32_t m_offset;
    std::uint32_t m_extraBytes;
    AsyncReadRequest m_request;
    StreamReadState m_previousState;
    StreamReadState m_state;
};

// Fetches named blocks of one open pack file while the game runs. Main thread only, but for Close and Open
// during a level load.
class StreamDataMgr
{
public:
    void Init();
    void Term();

    // Opens a pack file and reads its headers; false when it is missing or damaged. The data may only ask for
    // these heaps. Close the last file first.
    bool Open(const char* name, std::initializer_list<MemHeapId> heaps);
    void Close();
    bool IsOpen() const { return m_pFile != nullptr; }

    // The item of that block, new or not; null when the file has no such block. The data has room for the
    // extra bytes behind it.
    StreamReadItem* Request(const char* name, int extraBytes = 0);
    void Update(); // once per frame
    // False while a read is going on, unless told to wait for it; Update then ends the release.
    bool ReleaseItem(bool wait, StreamReadItem* item);

private:
    DataMgr m_dataMgr; // the headers of the file
    PooledList<StreamReadItem> m_items;
    OpenFile* m_pFile = nullptr;
};
