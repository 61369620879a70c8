/*
 * Turns reads of whole halves into a plain run of bytes. Each switch hands the filled half to
 * ReadBytes and queues a read into the other, until a read comes back short.
 */
#include "VideoPlayer/src/VideoStream.h"

#include "Base/MemMgr.h"

#include <algorithm>
#include <cstring>

void VideoStream::StartStreaming(OpenFile* file)
{
    AsyncFileMgr::ReleaseRequest(&m_request, true);
    if (!m_pBuffer)
        m_pBuffer =
            static_cast<std::byte*>(MemMgr::Alloc(32, 2 * HalfSize, "VideoPlayer:FileBuffer", HEAP_MISSION));
    m_pFile = file;
    m_nextOffset = 0;
    m_unreadCount = 0;
    QueueNextRead();
}

void VideoStream::Stop()
{
    // The request goes first, as its read writes into the buffer.
    AsyncFileMgr::ReleaseRequest(&m_request, true);
    if (m_pBuffer)
        MemMgr::Free(m_pBuffer, HEAP_MISSION);
    *this = {};
}

std::uint32_t VideoStream::ReadBytes(void* destination, std::uint32_t count)
{
    std::uint32_t done = 0;
    while (done < count && (m_unreadCount != 0 || SwitchHalves()))
    {
        // With 300 bytes unread, a call for 1000 copies 300, switches halves and copies 700.
        const std::uint32_t piece = std::min(count - done, m_unreadCount);
        if (destination)
            memcpy(static_cast<std::byte*>(destination) + done, m_pUnread, piece);
        m_pUnread += piece;
        m_unreadCount -= piece;
        done += piece;
    }
    return done;
}

void VideoStream::QueueNextRead()
{
    // A fresh stream has no half yet and begins with the first.
    m_pFilling = m_pFilling == m_pBuffer ? m_pBuffer + HalfSize : m_pBuffer;
    if (!AsyncFileMgr::QueueRead(&m_request, m_pFile, m_pFilling, HalfSize, m_nextOffset, 0))
        FATAL("Error adding read request to AsyncFileManager\n");
    m_nextOffset += HalfSize;
}

// False at the end of the file.
bool VideoStream::SwitchHalves()
{
    if (!m_request.IsPending())
        return false;
    AsyncFileMgr::WaitForRequest(&m_request);
    m_pUnread = m_pFilling;
    m_unreadCount = std::max(m_request.m_bytesRead, 0);
    AsyncFileMgr::ReleaseRequest(&m_request, true);
    // A short half is the last. A file that ends exactly on a half takes one more read, of 0
    // bytes, to find its end; a negative count ends the stream in the same way.
    if (m_unreadCount == HalfSize)
        QueueNextRead();
    return m_unreadCount != 0;
}
