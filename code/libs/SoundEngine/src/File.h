#pragma once

#include "SoundEngine/StreamMgr.h"

namespace AK::Internal
{
// A bank or a stream, opened through the host's resolver. One thread at a time, never under the engine's
// lock.
class File
{
public:
    File() = default;
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() { Close(); }

    AKRESULT Open(AkFileID id, const AkFileSystemFlags& flags);
    void Close();

    std::uint32_t GetSize() const { return static_cast<std::uint32_t>(m_description.m_fileSize); }
    std::uint32_t GetGranularity() const { return m_granularity; }
    bool IsDeferred() const { return m_isDeferred; }

    // Of a file on a blocking device.
    bool Read(std::uint32_t offset, void* buffer, std::uint32_t size);

    // Of a file on a deferred device, all of it. The caller has filled the buffer and the callback.
    bool BeginRead(AkAsyncIOTransferInfo& transfer);
    void CancelRead(AkAsyncIOTransferInfo& transfer); // a device may leave it running

private:
    std::uint64_t GetPosition(std::uint32_t offset);

    AkFileDesc m_description = {};
    StreamMgr::IAkLowLevelIOHook* m_pDevice = nullptr; // null while closed
    std::uint32_t m_granularity = 0;
    bool m_isDeferred = false;
};
}
