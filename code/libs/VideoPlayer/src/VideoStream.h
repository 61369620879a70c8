#pragma once

#include "Base/AsyncFileMgr.h"

#include <cstddef>
#include <cstdint>

// Reads a file from its start through a buffer of two halves: one is being filled while the other is read.
class VideoStream
{
public:
    static constexpr std::uint32_t HalfSize = 512 << 10;

    // Again for the same file, or for another. The file is not to be used otherwise, or closed, until Stop.
    void StartStreaming(OpenFile* file);
    void Stop(); // frees the buffer

    // Fewer bytes than asked for only at the end of the file. Without a destination they are skipped.
    std::uint32_t ReadBytes(void* destination, std::uint32_t count);
    void SkipBytes(std::uint32_t count) { ReadBytes(nullptr, count); }

private:
    void QueueNextRead();
    bool SwitchHalves();

    OpenFile* m_pFile = nullptr;
    std::uint32_t m_nextOffset = 0;
    AsyncReadRequest m_request;
    std::byte* m_pBuffer = nullptr;
    std::byte* m_pFilling = nullptr; // the half that the request writes to
    const std::byte* m_pUnread = nullptr;
    std::uint32_t m_unreadCount = 0;
};
