#include "MissionMgr/PersistentDataMgr.h"

#include "Base/PooledList.h"
#include "MissionMgr/MissionMgr.h"

namespace
{
PooledList<PersistentDataChunk> s_chunks; // the global one first

std::span<const std::byte> AsBytes(const void* buffer, std::size_t size)
{
    return { static_cast<const std::byte*>(buffer), size };
}
}

void PersistentDataMgr::Init()
{
    s_chunks.Init("SaveGame::PersistentData_LST", HEAP_MAIN, 4, 2);
    PersistentDataChunk* global = FindOrAddChunk(NameHash("GLOBAL"), CHUNK_GLOBAL);
    MissionMgr::AddGlobalVariables();
    global->AddS32("SeenInCourthouse");
}

void PersistentDataMgr::Reset()
{
    for (PersistentDataChunk& chunk : s_chunks)
        chunk.Free();
    s_chunks.Reset();
}

PersistentDataChunk* PersistentDataMgr::GetGlobalChunk()
{
    return s_chunks.GetFirst();
}

PersistentDataChunk* PersistentDataMgr::FindChunk(std::int32_t id)
{
    for (PersistentDataChunk& chunk : s_chunks)
        if (chunk.GetId() == id)
            return &chunk;
    return nullptr;
}

PersistentDataChunk* PersistentDataMgr::FindOrAddChunk(std::int32_t id, PersistentChunkKind kind)
{
    PersistentDataChunk* chunk = FindChunk(id);
    if (!chunk)
    {
        chunk = s_chunks.AddBack();
        chunk->Init(id, kind);
    }
    return chunk;
}

void PersistentDataMgr::RemoveChunk(PersistentDataChunk* chunk)
{
    if (!chunk)
        return;
    chunk->Free();
    s_chunks.Remove(chunk);
}

void PersistentDataMgr::IncrementVariable(const char* name)
{
    PersistentDataChunk* chunk;
    const int variable = FindVariable(name, &chunk);
    if (std::int32_t count; chunk && chunk->GetS32(variable, &count) && count < INT32_MAX)
        chunk->SetS32(variable, count + 1);
}

int PersistentDataMgr::FindVariable(const char* name, PersistentDataChunk** chunkOut)
{
    for (PersistentDataChunk& chunk : s_chunks)
        if (const int index = chunk.Find(name); index >= 0)
        {
            *chunkOut = &chunk;
            return index;
        }
    *chunkOut = nullptr;
    return -1;
}

std::uint32_t PersistentDataMgr::GetSaveSize()
{
    std::uint32_t size = 0;
    for (const PersistentDataChunk& chunk : s_chunks)
        size += chunk.GetSaveSize();
    return size;
}

int PersistentDataMgr::GetChunkCount()
{
    return s_chunks.GetCount();
}

void PersistentDataMgr::SaveChunks(void* buffer)
{
    std::byte* at = static_cast<std::byte*>(buffer);
    for (const PersistentDataChunk& chunk : s_chunks)
    {
        chunk.Save(at);
        at += chunk.GetSaveSize();
    }
}

bool PersistentDataMgr::AreChunksSound(const void* buffer, int count, std::size_t size)
{
    std::span<const std::byte> rest = AsBytes(buffer, size);
    for (; count > 0; --count)
    {
        const std::size_t chunkSize = PersistentDataChunk::CheckSaved(rest);
        if (chunkSize == 0)
            return false;
        rest = rest.subspan(chunkSize);
    }
    return count == 0 && rest.empty();
}

bool PersistentDataMgr::LoadChunks(const void* buffer, int count, std::size_t size)
{
    if (!AreChunksSound(buffer, count, size))
        return false;
    for (std::span<const std::byte> rest = AsBytes(buffer, size); !rest.empty();)
    {
        std::int32_t id = 0;
        const std::size_t chunkSize = PersistentDataChunk::CheckSaved(rest, &id);
        FindOrAddChunk(id)->Load(rest);
        rest = rest.subspan(chunkSize);
    }
    return true;
}
