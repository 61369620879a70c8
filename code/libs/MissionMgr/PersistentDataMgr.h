#pragma once

#include "Base/IndexedPool.h"
#include "Base/Math.h"
#include "Base/Names.h"

#include <cstddef>
#include <cstdint>
#include <span>

enum PersistentChunkKind : std::int32_t
{
    CHUNK_GLOBAL = 1,
    CHUNK_MISSION = 4, // all others
};

enum class PersistentType : std::int32_t // in the order in which they are saved
{
    F32,
    S32,
    String,
    Mat44,
    Vec3,
    Count,
};

// Named variables that the save file keeps. A variable keeps the type that it was added with: under another
// type it is neither read nor written, except that F32 and S32 give each other their bits. Getters answer
// false and leave the output alone for that, and for an index that names nothing, such as -1.
class PersistentDataChunk
{
public:
    static constexpr std::size_t StringSize = 64; // with the NUL

    void Init(std::int32_t id, PersistentChunkKind kind);
    void Free();
    std::int32_t GetId() const { return m_id; } // the hash of its name

    // The index of that name. A new variable is zero, empty or the identity.
    int AddF32(const char* name) { return Add(name, PersistentType::F32); }
    int AddS32(const char* name) { return Add(name, PersistentType::S32); }
    int AddString(const char* name) { return Add(name, PersistentType::String); }
    int AddMat44(const char* name) { return Add(name, PersistentType::Mat44); }
    int AddVec3(const char* name) { return Add(name, PersistentType::Vec3); }
    int Find(const char* name) const { return m_names.Find(name); } // -1 when absent

    void SetF32(int index, float value);
    void SetS32(int index, std::int32_t value);
    void SetString(int index, const char* text); // cut to fit
    void SetMat44(int index, const Matrix44& matrix);
    void SetVec3(int index, const Vec3& v);

    bool GetF32(int index, float* out) const;
    bool GetS32(int index, std::int32_t* out) const;
    const char* GetString(int index) const;        // null in place of false
    bool GetMat44(int index, Matrix44* out) const; // also false for what is no place in the world
    bool GetVec3(int index, Vec3* out) const;

    std::uint32_t GetSaveSize() const;
    void Save(void* buffer) const;
    // The size of the saved chunk that the data begins with; 0 when it is damaged.
    static std::size_t CheckSaved(std::span<const std::byte> data, std::int32_t* idOut = nullptr);
    // By name: what the data does not name stays. False, and no change, for damaged data and that of another
    // chunk or kind.
    bool Load(std::span<const std::byte> data);

private:
    struct Variable
    {
        PersistentType m_type;
        std::byte m_value[StringSize];
    };

    int Add(const char* name, PersistentType type);
    Variable* FindAs(int index, PersistentType type) const;
    void Write(int index, PersistentType type, const void* value);
    bool Read(int index, PersistentType type, void* out) const;

    std::int32_t m_id;
    PersistentChunkKind m_kind;
    NameTable m_names;
    IndexedPool<Variable> m_variables; // by the index of the name
};

// The chunks: the global one, and one for each mission or script that has saved something. A pointer to one
// lasts until it is removed, or until the next load. Main thread, or the loading thread while a location is
// loaded.
class PersistentDataMgr
{
public:
    static void Init();
    static void Reset(); // Init follows, but for the end of the program

    static PersistentDataChunk* GetGlobalChunk();
    static PersistentDataChunk* FindChunk(std::int32_t id); // null when absent
    static PersistentDataChunk* FindOrAddChunk(std::int32_t id, PersistentChunkKind kind = CHUNK_MISSION);
    static void RemoveChunk(PersistentDataChunk* chunk); // nothing for null
    // In the first chunk that has it; else -1 and null.
    static int FindVariable(const char* name, PersistentDataChunk** chunkOut);
    static void IncrementVariable(const char* name); // nothing without such a number

    static std::uint32_t GetSaveSize(); // in bytes
    static int GetChunkCount();
    static void SaveChunks(void* buffer);
    static bool AreChunksSound(const void* buffer, int count, std::size_t size);
    static bool LoadChunks(const void* buffer, int count, std::size_t size); // nothing, and false, unless so
};
