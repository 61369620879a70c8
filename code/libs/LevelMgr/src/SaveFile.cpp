/*
 * Holds one save in a memory image and moves it to disk step by step. RequestWrite seals the image
 * with a checksum; Update then takes one step per call: copy the image to the write buffer, start
 * an overlapped write of the new file, wait for it and rename it over the old one. The copy frees
 * the image for the next save while the buffer is still being written. Read drains all this
 * through Finish before it loads and checks the file. Init must come first, since it sets the
 * sector size and both buffers.
 */
#include "SaveFile.h"

#include "Base/MemMgr.h"
#include "Base/Utils.h"
#include "Base/Windows.h"
#include "Game/AutosaveScreen.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/SaveMgr.h"

#include <cstring>
#include <zlib.h>

bool SaveFile::s_off;
bool SaveFile::s_damaged;

namespace
{
enum class WriterState
{
    Idle,
    Write,
    Complete,
};

wchar_t s_folder[MaxSavePath];
wchar_t s_path[MaxSavePath];
wchar_t s_newPath[MaxSavePath];

WriterState s_state;
std::byte* s_image;
std::byte* s_writeBuffer; // null when nothing can be written
std::size_t s_bytesPerSector;
std::size_t s_capacity;    // of the image and the write buffer
std::size_t s_requestSize; // of the image, in whole sectors; 0: no request
std::size_t s_writeSize;
HANDLE s_file = INVALID_HANDLE_VALUE;
OVERLAPPED s_overlapped;

// Also makes the folder, should it have gone.
bool MakePaths()
{
    return SaveMgr::MakeSavePath(L"auto.sav", s_folder, s_path) &&
           SaveMgr::MakeSavePath(L"auto.sav.new", s_folder, s_newPath);
}

std::size_t GetBytesPerSector()
{
    DWORD clusterSize, size, free, total;
    return MakePaths() && GetDiskFreeSpaceW(s_folder, &clusterSize, &size, &free, &total) ? size : 0;
}

std::size_t RoundToSectors(std::size_t size)
{
    // Rounds up: with 512-byte sectors, 1000 becomes (1000 + 511) / 512 * 512 = 1024, and 1024
    // stays. The sector size must not be 0.
    return (size + s_bytesPerSector - 1) / s_bytesPerSector * s_bytesPerSector;
}

void CloseHandles()
{
    if (s_file != INVALID_HANDLE_VALUE)
        CloseHandle(s_file);
    s_file = INVALID_HANDLE_VALUE;
    if (s_overlapped.hEvent)
        CloseHandle(s_overlapped.hEvent);
    s_overlapped = {};
}

bool StartWriting()
{
    if (!MakePaths())
        return false;
    // Unbuffered output takes only whole sectors from an aligned buffer. No sharing is allowed, so
    // the handle must be closed before the file can be renamed or deleted.
    s_file = CreateFileW(s_newPath, GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS,
                         FILE_FLAG_NO_BUFFERING | FILE_FLAG_OVERLAPPED | FILE_ATTRIBUTE_NORMAL, nullptr);
    s_overlapped.hEvent = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    if (s_file == INVALID_HANDLE_VALUE || !s_overlapped.hEvent)
        return false;
    AutosaveScreen::Start(g_realTimeClock.m_totalSeconds);
    // Both an immediate success and a pending write count as started; CompleteWriting collects the
    // result of either.
    return WriteFile(s_file, s_writeBuffer, static_cast<DWORD>(s_writeSize), nullptr, &s_overlapped) ||
           GetLastError() == ERROR_IO_PENDING;
}

bool CompleteWriting()
{
    DWORD written = 0;
    const bool isWritten =
        GetOverlappedResult(s_file, &s_overlapped, &written, TRUE) && written == s_writeSize;
    CloseHandles();
    return isWritten && MoveFileExW(s_newPath, s_path, MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH);
}

// The last save stays as it was.
void FailWriting()
{
    CloseHandles();
    DeleteFileW(s_newPath);
    SaveFile::s_off = true;
    // Drops a request that waits in the image, so Finish comes to an end without another try.
    s_requestSize = 0;
    s_state = WriterState::Idle;
}
}

void SaveFile::Init()
{
    s_state = WriterState::Idle;
    s_requestSize = 0;
    s_damaged = false;
    s_bytesPerSector = GetBytesPerSector();
    s_off = s_bytesPerSector == 0;
    // The division in RoundToSectors needs a sector size other than 0. The image exists even with
    // saving off, so GetImage stays usable.
    s_capacity = s_off ? MaxSize : RoundToSectors(MaxSize);
    s_image = static_cast<std::byte*>(MemMgr::AllocChecked(s_capacity, "SaveMgr:m_pTempBuffer", HEAP_MAIN));
    s_writeBuffer = s_off ? nullptr
                          : static_cast<std::byte*>(MemMgr::Alloc(s_bytesPerSector, s_capacity,
                                                                  "SaveMgr::m_pFileWriteData", HEAP_MAIN));
}

void SaveFile::Shutdown()
{
    Finish();
    MemMgr::Free(s_image, HEAP_MAIN);
    if (s_writeBuffer)
        MemMgr::Free(s_writeBuffer, HEAP_MAIN);
    s_image = s_writeBuffer = nullptr;
}

void SaveFile::Finish()
{
    while (IsBusy())
    {
        Update();
        Sleep(5);
    }
}

bool SaveFile::IsBusy()
{
    return s_state != WriterState::Idle || s_requestSize != 0;
}

void SaveFile::Update()
{
    switch (s_state)
    {
    case WriterState::Idle:
        if (s_requestSize == 0)
            break;
        memcpy(s_writeBuffer, s_image, s_requestSize);
        s_writeSize = s_requestSize;
        s_requestSize = 0;
        s_state = WriterState::Write;
        break;
    case WriterState::Write:
        if (StartWriting())
            s_state = WriterState::Complete;
        else
            FailWriting();
        break;
    case WriterState::Complete:
        if (CompleteWriting())
            s_state = WriterState::Idle;
        else
            FailWriting();
        break;
    }
}

std::byte* SaveFile::GetImage()
{
    return s_image;
}

static std::uint32_t ComputeChecksum(const std::byte* image, std::size_t size)
{
    return adler32(1, reinterpret_cast<const Bytef*>(image) + SaveFile::HeaderOffset,
                   static_cast<uInt>(size - SaveFile::HeaderOffset));
}

bool SaveFile::RequestWrite(std::size_t size)
{
    if (s_off || !s_writeBuffer || size > MaxSize)
        return false;
    // A size of 1000 with 512-byte sectors gives 1024: bytes 1000 to 1023 are cleared, and the
    // checksum covers 4 to 1023, the same range Read checks by the file's size.
    const std::size_t wholeSize = RoundToSectors(size);
    memset(s_image + size, 0, wholeSize - size);
    const std::uint32_t checksum = ComputeChecksum(s_image, wholeSize);
    memcpy(s_image, &checksum, sizeof checksum);
    s_requestSize = wholeSize;
    // When idle, this copies the image at once. During a write the request waits in the image, and
    // a newer one replaces it.
    Update();
    return true;
}

bool SaveFile::Read(std::size_t* size)
{
    Finish(); // the file may be on its way
    if (!MakePaths())
        return false;
    *size = s_capacity;
    const FileReadResult result = ReadUserFile(s_path, s_image, size);
    if (result == FileReadResult::Missing)
        return false;
    std::uint32_t checksum;
    memcpy(&checksum, s_image, sizeof checksum);
    // The length test comes before the checksum, whose size less HeaderOffset would wrap around
    // for a file under 4 bytes.
    s_damaged = result != FileReadResult::Read || *size < HeaderOffset + sizeof(SaveFileContent) ||
                checksum != ComputeChecksum(s_image, *size);
    return !s_damaged;
}
