/*
 * Works on files that lie on the host, by sending it one command message for each operation and
 * taking the answer of the send as the result: a handle, a size or a number of bytes. The host
 * knows a file by its handle; its size and position are kept on this side in m_onHost. Reads and
 * writes go in steps through TransferInSteps. Init has to come before the first read, which locks
 * the mutex made there.
 */
#include "Base/Comms_FileMgr.h"

#include "Base/CommsMessageData.h"
#include "Base/SysMgr.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr std::int32_t MaxReadStep = 32768;
constexpr std::int32_t MaxWriteStep = 800;

class Command : public CommsMessageData
{
public:
    explicit Command(const char* name) : CommsMessageData(m_memory, sizeof m_memory)
    {
        AddText("Command", name);
    }
    Command(const char* name, const OpenFile* file) : Command(name)
    {
        AddInt("FileHandle", file->m_onHost.m_handle);
    }
    // The base class works on m_memory, so a copy would go on using the buffer of the original.
    Command(const Command&) = delete;

    std::int32_t Send(void* data = nullptr, std::int32_t size = 0) const
    {
        return g_hostLink.m_pfnSend(*this, data, size);
    }

private:
    std::uint8_t m_memory[CommandCapacity + MaxWriteStep];
};

// Calls transfer(bytes done, size of the step), which answers with the bytes that went, until all have gone
// or none goes any more.
template<class Transfer>
std::int32_t TransferInSteps(OpenFile* file, std::int32_t count, std::int32_t maxStep, Transfer transfer)
{
    std::int32_t done = 0;
    while (done < count)
    {
        const std::int32_t step = std::min(count - done, maxStep);
        // An answer larger than the step is cut down to it, so `done` cannot pass `count`. With
        // 2000 bytes and steps of 800, the steps are 800, 800 and 400.
        const std::int32_t moved = std::min(transfer(done, step), step);
        // An error ends the loop like an end of file: the caller sees a smaller count, not the
        // negative answer.
        if (moved <= 0)
            break;
        done += moved;
    }
    file->m_onHost.m_position += done;
    return done;
}
}

void Comms_FileMgr::Init()
{
    m_pReadMutex = SysMgr::CreateMutex();
}

void Comms_FileMgr::Shutdown()
{
    SysMgr::CloseMutex(m_pReadMutex);
}

OpenFile* Comms_FileMgr::OpenPath(const char* prefix, const char* name, bool forWriting)
{
    char path[MaxFilePath];
    const int length = snprintf(path, sizeof path, "%s%s", prefix, name);
    // snprintf reports the length the whole path would have had, so a path that was cut off is
    // refused here and not opened under a wrong name.
    if (length < 0 || length >= MaxFilePath)
        return nullptr;
    Command open(forWriting ? "OpenWrite" : "OpenRead");
    const bool fits = open.AddText("FileName", path) && open.AddText("App", g_hostLink.m_pApplication) &&
                      open.AddText("Root", g_hostLink.m_pRoot);
    const std::int32_t handle = fits ? open.Send() : 0;
    if (handle == 0)
        return nullptr;

    OpenFile* file = AddOpenFile(path);
    // The handle must be in place before the next command, which takes it from the file.
    file->m_onHost.m_handle = handle;
    if (!forWriting)
        file->m_onHost.m_size = std::max(Command("Size", file).Send(), 0);
    return file;
}

OpenFile* Comms_FileMgr::FileOpen(const char* name, const char* mode, std::uint32_t* sizeOut,
                                  std::uint32_t mask)
{
    if (!strpbrk(mode, "rw") || strchr(mode, 'a'))
        return nullptr;
    const bool forWriting = strchr(mode, 'w');
    OpenFile* file = mask == FILES_AS_NAMED ? OpenPath("", name, forWriting) : nullptr;
    // The places are tried in their order, and the first that has the file wins; after that `file`
    // keeps the others from being opened.
    for (const SearchPath& place : FileMgr::GetSearchPaths())
        if (!file && (place.m_mask & mask))
            file = OpenPath(place.m_pPrefix, name, forWriting);
    if (file && sizeOut)
        *sizeOut = file->m_onHost.m_size;
    return file;
}

bool Comms_FileMgr::FileClose(OpenFile* file)
{
    // The entry leaves the list first, and the copy keeps the handle for the command. A file that
    // is not in the list sends nothing to the host.
    OpenFile closed;
    if (!RemoveOpenFile(file, &closed))
        return false;
    Command("Close", &closed).Send();
    return true;
}

std::int64_t Comms_FileMgr::GetFileSize(const char* name, std::uint32_t mask)
{
    std::uint32_t size;
    OpenFile* file = FileOpen(name, "r", &size, mask);
    if (!file)
        return -1;
    FileClose(file);
    return size;
}

int Comms_FileMgr::FileSeek(OpenFile* file, std::int32_t offset, int whence)
{
    auto& onHost = file->m_onHost;
    // The position is worked out here, so the host only ever gets an absolute one: -10 from the
    // end of 100 bytes becomes 90.
    onHost.m_position = offset + (whence == SEEK_CUR   ? onHost.m_position
                                  : whence == SEEK_END ? onHost.m_size
                                                       : 0);
    Command seek("Seek", file);
    seek.AddText("Position", "Location");
    seek.AddInt("Location", onHost.m_position);
    return seek.Send();
}

std::int32_t Comms_FileMgr::FileRead(OpenFile* file, void* buffer, std::int32_t count)
{
    const auto readStep = [&](std::int32_t done, std::int32_t step)
    {
        Command read("Read", file);
        read.AddInt("Size", step);
        // Held for one step at a time, so reads of other threads can go in between.
        SysLock lock(m_pReadMutex);
        return read.Send(static_cast<std::byte*>(buffer) + done, step);
    };
    return TransferInSteps(file, count, MaxReadStep, readStep);
}

std::int32_t Comms_FileMgr::FileWrite(OpenFile* file, const void* data, std::int32_t count)
{
    const auto writeStep = [&](std::int32_t done, std::int32_t step)
    {
        Command write("Write", file);
        // The data travels inside the message, which is why m_memory has room for MaxWriteStep on
        // top of the command. Reads pass their buffer beside the message and can take larger
        // steps.
        write.AddField(COMMS_DATA, "Data", static_cast<const std::byte*>(data) + done,
                       static_cast<std::uint16_t>(step));
        return write.Send();
    };
    return TransferInSteps(file, count, MaxWriteStep, writeStep);
}

char* Comms_FileMgr::FileReadLine(OpenFile* file, char* buffer, int size)
{
    if (size <= 0)
        return nullptr;
    // The zeros end the line, since the host is offered one byte less than the buffer has. They
    // also make an unanswered request read as an empty string, which returns nullptr.
    memset(buffer, 0, size);
    // The answer to this command is the new position in the file, not the length of the line.
    file->m_onHost.m_position = Command("ReadLine", file).Send(buffer, size - 1);
    return *buffer ? buffer : nullptr;
}
