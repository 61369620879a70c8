/*
 * Opens, reads, searches and closes files through an exchangeable manager; Init selects the one
 * that works on the C runtime. FileMgr::Open passes a name to the active manager, whose FileOpen
 * has TryPaths put the search prefixes before it, and the stream becomes an entry in s_openFiles.
 * The entry remembers its owner, and later reads and the close go there, whichever manager is
 * active by then. s_pMutex guards the lists of open files and searches, but not the search paths
 * or the active manager. Init has to run before the first open and Shutdown after the last close.
 */
#include "Base/FileMgr.h"

#include "Base/CompressedData.h"
#include "Base/PooledList.h"
#include "Base/SysMgr.h"

#include <algorithm>
#include <cstring>
#include <direct.h>
#include <io.h>
#include <sys/stat.h>

struct FileSearch
{
    std::intptr_t m_handle;
};

namespace
{
// The order is the order of search: the first place whose mask shares a bit with the request and
// where the test succeeds wins.
constexpr SearchPath DataPaths[] = {
    { "data\\bin\\Game\\WINPC\\", FILES_GAME },
    { "data\\export\\renderinfo\\", FILES_GAME },
    { "data\\export\\audio\\WWise\\Gravenly_Threnlights\\GeneratedSoundBanks\\Windows\\", FILES_SOUND },
    { "data\\export\\video\\hd\\", FILES_VIDEO },
    { "", FILES_GAME }, // the working folder
};

std::span<const SearchPath> s_paths = DataPaths;
// Null before Init and after Shutdown.
IFileMgr* s_pActive;
SysMutex* s_pMutex; // for the two lists
PooledList<FileSearch> s_searches;
PooledList<OpenFile> s_openFiles;

bool MakeFullPath(char (&out)[MaxFilePath], const char* prefix, const char* name)
{
    // snprintf returns the length that the whole path needs, so a value of MaxFilePath or more
    // means it was cut. Such a path is refused, as it could name another file.
    const int length = snprintf(out, sizeof out, "%s%s", prefix, name);
    if (length < 0 || length >= MaxFilePath)
        return false;
    std::replace(out, out + length, '/', '\\');
    return true;
}

// Calls test(path) for each place where the name may be, until it answers true. A masked-out name is taken as
// it stands.
template<class Test>
bool TryPaths(const char* name, std::uint32_t mask, Test test)
{
    // The length limit holds on this branch too, because FileOpen copies the path into a buffer of
    // MaxFilePath.
    if (mask == FILES_AS_NAMED)
        return strlen(name) < MaxFilePath && test(name);
    char path[MaxFilePath];
    for (const SearchPath& place : s_paths)
        if ((place.m_mask & mask) && MakeFullPath(path, place.m_pPrefix, name) && test(path))
            return true;
    return false;
}

bool GetPathStat(const char* path, FileStat* out)
{
    // out is written only on success, so a failed try leaves the caller's data as it was.
    struct _stat64 stat;
    if (_stat64(path, &stat) != 0)
        return false;
    *out = { stat.st_mode,
             static_cast<std::uint16_t>(stat.st_nlink),
             static_cast<std::uint16_t>(stat.st_uid),
             static_cast<std::uint16_t>(stat.st_gid),
             stat.st_size,
             stat.st_atime,
             stat.st_mtime,
             stat.st_ctime };
    return true;
}

template<class T>
bool IsInList(PooledList<T>& list, const T* item)
{
    // Compares addresses and does not look into item, so a pointer that has left the list can be
    // asked about. The callers hold s_pMutex.
    for (const T& entry : list)
        if (&entry == item)
            return true;
    return false;
}

void FillFindData(FileFindData* out, const __finddata64_t& found)
{
    out->m_size = found.size;
    snprintf(out->m_name, sizeof out->m_name, "%s", found.name);
    out->m_kind = found.attrib & _A_SUBDIR ? FILE_KIND_FOLDER : FILE_KIND_FILE;
}

class Disc_FileMgr : public IFileMgr
{
public:
    OpenFile* FileOpen(const char* name, const char* mode, std::uint32_t* sizeOut,
                       std::uint32_t mask) override
    {
        FILE* stream = nullptr;
        char openedPath[MaxFilePath];
        // Keeps the path of the latest try; after a success that is the one that opened. With a
        // mode that creates files, the first matching place where creation works gets the file.
        const auto open = [&](const char* path)
        {
            strcpy(openedPath, path);
            return (stream = fopen(path, mode)) != nullptr;
        };
        if (!TryPaths(name, mask, open))
            return nullptr;

        FileStat stat;
        // The size is optional and cut to 32 bits. If the query fails, *sizeOut keeps its old
        // value and the open still succeeds.
        if (sizeOut && GetPathStat(openedPath, &stat))
            *sizeOut = static_cast<std::uint32_t>(stat.m_size);

        OpenFile* file = AddOpenFile(openedPath);
        file->m_pStream = stream;
        return file;
    }

    bool FileClose(OpenFile* file) override
    {
        // The entry leaves the list before its stream is closed, so fclose needs a copy and runs
        // outside the lock. A pointer that is not in the list gives false and touches no stream.
        OpenFile closed;
        if (!RemoveOpenFile(file, &closed))
            return false;
        fclose(closed.m_pStream);
        return true;
    }

    // True for a folder as well, since the query succeeds on both.
    bool FileExists(const char* name, std::uint32_t mask) override
    {
        FileStat stat;
        return GetFileStat(name, &stat, mask) == 0;
    }

    std::int64_t GetFileSize(const char* name, std::uint32_t mask) override
    {
        FileStat stat;
        return GetFileStat(name, &stat, mask) == 0 ? stat.m_size : -1;
    }

    std::int64_t GetFileTime(const char* name, std::uint32_t mask) override
    {
        FileStat stat;
        return GetFileStat(name, &stat, mask) == 0 ? stat.m_modificationTime : -1;
    }

    int GetFileStat(const char* name, FileStat* out, std::uint32_t mask) override
    {
        // Turns the answer into the C convention: 0 when found, -1 when no place has the name. The
        // size and time queries above pass that -1 on as their own result.
        return TryPaths(name, mask, [&](const char* path) { return GetPathStat(path, out); }) ? 0 : -1;
    }

    bool CreateDirHierarchy(const char* path) override
    {
        char folder[MaxFilePath];
        for (std::size_t i = 0; path[i] && i < MaxFilePath; ++i)
        {
            // Makes a folder at each separator but a leading one. What follows the last separator
            // is not made, so a file's path can be passed: a\b\c.txt makes a and a\b.
            if (i > 0 && (path[i] == '\\' || path[i] == '/'))
            {
                folder[i] = 0;
                // The result is ignored because _mkdir also fails on a folder that already exists,
                // and the deeper ones must still be tried.
                _mkdir(folder);
            }
            folder[i] = path[i];
        }
        return true;
    }

    bool PathIsDirectory(const char* name, std::uint32_t mask) override
    {
        FileStat stat;
        // Only the first place with the name counts: a file there hides a folder of the same name
        // further on.
        return GetFileStat(name, &stat, mask) == 0 && (stat.m_mode & _S_IFDIR);
    }

    // The pattern is used as it stands, without the search paths. The first match is already in
    // out on return, so a caller handles it before calling FileFindNext. Null means that nothing
    // was found and there is nothing to close.
    FileSearch* FileFindFirst(const char* pattern, FileFindData* out) override
    {
        __finddata64_t found;
        const std::intptr_t handle = _findfirst64(pattern, &found);
        if (handle == -1)
            return nullptr;
        FillFindData(out, found);
        SysLock lock(s_pMutex);
        return s_searches.PushFront({ handle });
    }

    bool FileFindNext(FileSearch* search, FileFindData* out) override
    {
        __finddata64_t found;
        if (_findnext64(search->m_handle, &found) != 0)
            return false;
        FillFindData(out, found);
        return true;
    }

    bool FileFindClose(FileSearch* search) override
    {
        SysLock lock(s_pMutex);
        if (!IsInList(s_searches, search))
            return false;
        // The handle lives in the entry, so it is closed before the entry is removed.
        _findclose(search->m_handle);
        s_searches.Remove(search);
        return true;
    }

    int FileSeek(OpenFile* file, std::int32_t offset, int whence) override
    {
        static_assert(SEEK_SET == 0 && SEEK_CUR == 1 && SEEK_END == 2);
        // Gives a nonzero result for any whence out of range, as a failed fseek does: 3 gives 1,
        // -1 gives -3.
        if (whence < SEEK_SET || whence > SEEK_END)
            return whence - 2;
        return fseek(file->m_pStream, offset, whence);
    }

    std::int32_t FileRead(OpenFile* file, void* buffer, std::int32_t count) override
    {
        // With an element size of 1 the result counts bytes; fewer than count means the end of the
        // file or an error.
        return static_cast<std::int32_t>(fread(buffer, 1, count, file->m_pStream));
    }

    std::int32_t FileWrite(OpenFile* file, const void* data, std::int32_t count) override
    {
        return static_cast<std::int32_t>(fwrite(data, 1, count, file->m_pStream));
    }

    char* FileReadLine(OpenFile* file, char* buffer, int size) override
    {
        return fgets(buffer, size, file->m_pStream);
    }

    std::int64_t FileTell(OpenFile* file) override { return ftell(file->m_pStream); }
    // Turns true only after a read has run into the end, not on reaching the last byte.
    bool FileEof(OpenFile* file) override { return feof(file->m_pStream) != 0; }

    // m_path is the full path that opened, so these three skip the search. They ask the disc, not
    // the stream: for a .gz file the size is the packed one.
    std::int64_t GetSize(OpenFile* file) override { return GetFileSize(file->m_path, FILES_AS_NAMED); }
    std::int64_t GetTime(OpenFile* file) override { return GetFileTime(file->m_path, FILES_AS_NAMED); }
    int GetStat(OpenFile* file, FileStat* out) override
    {
        return GetFileStat(file->m_path, out, FILES_AS_NAMED);
    }
};

Disc_FileMgr s_disc;

bool IsCompressedName(const char* name)
{
    const std::size_t length = strlen(name);
    // Ignores case and needs something before the suffix: A.GZ counts, a bare .gz does not.
    return length > 3 && _stricmp(name + length - 3, ".gz") == 0;
}
}

OpenFile* IFileMgr::AddOpenFile(const char* path)
{
    SysLock lock(s_pMutex);
    OpenFile* file = s_openFiles.PushFront({});
    snprintf(file->m_path, sizeof file->m_path, "%s", path);
    // FileMgr::Close and FileMgr::Read go by this field, which ties the file to the manager that
    // opened it.
    file->m_pOwner = this;
    return file;
}

bool IFileMgr::RemoveOpenFile(OpenFile* file, OpenFile* removed)
{
    SysLock lock(s_pMutex);
    if (!IsInList(s_openFiles, file))
        return false;
    *removed = *file;
    s_openFiles.Remove(file);
    return true;
}

void FileMgr::Init()
{
    // The mutex and lists must exist before a manager can be reached through s_pActive; Shutdown
    // takes them down in the opposite direction, the mutex last.
    s_pMutex = SysMgr::CreateMutex();
    s_searches.Init("FileMgr:SearchHandles", HEAP_MAIN, 4);
    s_openFiles.Init("FileMgr:OpenedFiles", HEAP_MAIN, 16);
    s_pActive = &s_disc;
}

void FileMgr::Shutdown()
{
    s_pActive = nullptr;
    s_searches.Reset();
    s_openFiles.Reset();
    SysMgr::CloseMutex(s_pMutex);
}

void FileMgr::SetSearchPaths(std::span<const SearchPath> paths)
{
    // A span does not own its elements, so the caller's array has to outlive its use here.
    s_paths = paths;
}

std::span<const SearchPath> FileMgr::GetSearchPaths()
{
    return s_paths;
}

IFileMgr* FileMgr::GetActive()
{
    return s_pActive;
}

void FileMgr::SetActive(IFileMgr* manager)
{
    // Files that are already open keep their own manager; the change affects later calls to Open.
    s_pActive = manager;
}

OpenFile* FileMgr::Open(const char* name, std::uint32_t mask, const char* mode, std::uint32_t* sizeOut)
{
    if (!*name)
        return nullptr;

    // The 'i' is ours: the C runtime does not know it.
    char streamMode[8];
    std::size_t length = 0;
    // "rbi" becomes "rb". At most 7 characters are kept, which leaves room for the closing zero.
    for (const char* at = mode; *at && length < sizeof streamMode - 1; ++at)
        if (*at != 'i')
            streamMode[length++] = *at;
    streamMode[length] = 0;

    OpenFile* file = s_pActive->FileOpen(name, streamMode, sizeOut, mask);
    // An 'i' in the mode leaves a .gz file packed, so that Read returns its raw bytes.
    if (file && !strchr(mode, 'i') && IsCompressedName(name))
        file->m_pCompressed = CompressedData::Create(file);
    return file;
}

bool FileMgr::Close(OpenFile* file)
{
    // The compressed reader was created on this file, so it goes first, while the entry is still
    // in the list; FileClose removes the entry.
    if (file->m_pCompressed)
    {
        CompressedData::Close(file->m_pCompressed);
        file->m_pCompressed = nullptr;
    }
    return file->m_pOwner->FileClose(file);
}

std::int32_t FileMgr::Read(OpenFile* file, void* buffer, std::int32_t count)
{
    return file->m_pCompressed ? file->m_pCompressed->Read(buffer, count)
                               : file->m_pOwner->FileRead(file, buffer, count);
}
