#pragma once

#include "Base/FileMgr.h"

struct SysMutex;

// The files of the development host: every operation is a command over g_hostLink. Without a link no file is
// found. The host knows no times, folders or searches, and does not append.
class Comms_FileMgr : public IFileMgr
{
public:
    void Init() override;
    void Shutdown() override;

    OpenFile* FileOpen(const char* name, const char* mode, std::uint32_t* sizeOut,
                       std::uint32_t mask) override;
    bool FileClose(OpenFile* file) override;
    bool FileExists(const char* name, std::uint32_t mask) override { return GetFileSize(name, mask) >= 0; }
    std::int64_t GetFileSize(const char* name, std::uint32_t mask) override;

    int FileSeek(OpenFile* file, std::int32_t offset, int whence) override; // returns the host's answer
    std::int32_t FileRead(OpenFile* file, void* buffer, std::int32_t count) override;
    std::int32_t FileWrite(OpenFile* file, const void* data, std::int32_t count) override;
    char* FileReadLine(OpenFile* file, char* buffer, int size) override;
    std::int64_t FileTell(OpenFile* file) override { return file->m_onHost.m_position; }
    bool FileEof(OpenFile* file) override { return FileTell(file) >= GetSize(file); }
    std::int64_t GetSize(OpenFile* file) override { return file->m_onHost.m_size; }

    std::int64_t GetFileTime(const char*, std::uint32_t) override { return 0; }
    int GetFileStat(const char*, FileStat*, std::uint32_t) override { return -1; }
    bool CreateDirHierarchy(const char*) override { return false; }
    bool PathIsDirectory(const char*, std::uint32_t) override { return false; }
    FileSearch* FileFindFirst(const char*, FileFindData*) override { return nullptr; }
    bool FileFindNext(FileSearch*, FileFindData*) override { return false; }
    bool FileFindClose(FileSearch*) override { return false; }
    std::int64_t GetTime(OpenFile*) override { return -1; }
    int GetStat(OpenFile*, FileStat*) override { return -1; }

private:
    OpenFile* OpenPath(const char* prefix, const char* name, bool forWriting);

    SysMutex* m_pReadMutex = nullptr; // one block is under way at a time
};
