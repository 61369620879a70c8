#pragma once

#include <cstdint>
#include <cstdio>
#include <span>

class CompressedData;
class IFileMgr;

// Which search paths a name is tried under, in the order of their table.
enum FileMask : std::uint32_t
{
    FILES_AS_NAMED = 0, // none: the name as it stands
    FILES_GAME = 1,
    FILES_SOUND = 2,
    FILES_VIDEO = 4,
    FILES_ANYWHERE = 0xFFFFFFFF,
};

struct SearchPath
{
    const char* m_pPrefix; // ends with a backslash, or is empty
    std::uint32_t m_mask;
};

// A full path, with its NUL. A name that makes a longer one is not found.
constexpr int MaxFilePath = 512;

// One thread at a time uses an open file.
struct OpenFile
{
    FILE* m_pStream;
    char m_path[MaxFilePath];
    CompressedData* m_pCompressed; // inflates a ".gz" file; null for any other
    IFileMgr* m_pOwner;            // does everything else with the file

    struct
    {
        std::int32_t m_handle;
        std::int32_t m_size; // known only when it is read
        std::int32_t m_position;
    } m_onHost; // in place of the stream, for Comms_FileMgr
};

struct FileStat
{
    std::uint16_t m_mode;
    std::uint16_t m_linkCount;
    std::uint16_t m_userId;
    std::uint16_t m_groupId;
    std::int64_t m_size;
    std::int64_t m_accessTime; // seconds since 1970, as the other two
    std::int64_t m_modificationTime;
    std::int64_t m_statusTime;
};

enum FileKind : std::int32_t
{
    FILE_KIND_FILE = 1,
    FILE_KIND_FOLDER = 2,
};

struct FileFindData
{
    std::int64_t m_size;
    char m_name[MaxFilePath];
    FileKind m_kind;
};

struct FileSearch;

// Where files come from. Sizes and times are -1, and stats return -1, where there is no such file.
class IFileMgr
{
public:
    virtual ~IFileMgr() = default;
    virtual void Init() {}
    virtual void Shutdown() {}

    // For FileMgr::Open and FileMgr::Close, which callers use.
    virtual OpenFile* FileOpen(const char* name, const char* mode, std::uint32_t* sizeOut,
                               std::uint32_t mask) = 0;
    virtual bool FileClose(OpenFile* file) = 0;

    virtual bool FileExists(const char* name, std::uint32_t mask) = 0;
    virtual std::int64_t GetFileSize(const char* name, std::uint32_t mask) = 0;
    virtual std::int64_t GetFileTime(const char* name, std::uint32_t mask) = 0; // last modification
    virtual int GetFileStat(const char* name, FileStat* out, std::uint32_t mask) = 0;
    // Makes every folder of the path; its last part only when a separator follows it.
    virtual bool CreateDirHierarchy(const char* path) = 0;
    virtual bool PathIsDirectory(const char* name, std::uint32_t mask) = 0;

    // The pattern is taken as it stands. Null when nothing matches; else close the search.
    virtual FileSearch* FileFindFirst(const char* pattern, FileFindData* out) = 0;
    virtual bool FileFindNext(FileSearch* search, FileFindData* out) = 0;
    virtual bool FileFindClose(FileSearch* search) = 0;

    // From the start (whence 0), the position (1) or the end (2). 0 on success.
    virtual int FileSeek(OpenFile* file, std::int32_t offset, int whence) = 0;
    // The bytes read or written.
    virtual std::int32_t FileRead(OpenFile* file, void* buffer, std::int32_t count) = 0;
    virtual std::int32_t FileWrite(OpenFile* file, const void* data, std::int32_t count) = 0;
    // As fgets: the buffer, or null at the end of the file.
    virtual char* FileReadLine(OpenFile* file, char* buffer, int size) = 0;
    virtual std::int64_t FileTell(OpenFile* file) = 0;
    virtual bool FileEof(OpenFile* file) = 0;

    virtual std::int64_t GetSize(OpenFile* file) = 0;
    virtual std::int64_t GetTime(OpenFile* file) = 0;
    virtual int GetStat(OpenFile* file, FileStat* out) = 0;

protected:
    // The records of open files come from one list.
    OpenFile* AddOpenFile(const char* path);
    // Gives a copy of the record; false when it is not in the list.
    static bool RemoveOpenFile(OpenFile* file, OpenFile* removed);
};

// All file access of the game goes through the one active file manager. Any thread may open, close and
// search.
class FileMgr
{
public:
    // The files on disc. Once the heaps exist, before anything opens a file.
    static void Init();
    static void Shutdown();

    // Replaces the table of the game's data folders; kept by address.
    static void SetSearchPaths(std::span<const SearchPath> paths);
    static std::span<const SearchPath> GetSearchPaths();

    static IFileMgr* GetActive();
    // In place of the files on disc, during start-up. Its Init and Shutdown are the caller's.
    static void SetActive(IFileMgr* manager);

    // Null for a file that is not there. A name that ends in ".gz" is inflated while it is read, and then
    // only Read works on it, unless the mode holds an 'i'. The size is that of the file as it is stored.
    static OpenFile* Open(const char* name, std::uint32_t mask, const char* mode,
                          std::uint32_t* sizeOut = nullptr);
    static bool Close(OpenFile* file);

    // Reads on, whether the file is inflated or not. Returns the bytes read.
    static std::int32_t Read(OpenFile* file, void* buffer, std::int32_t count);
};
