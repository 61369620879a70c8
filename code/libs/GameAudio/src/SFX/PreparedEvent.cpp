/*
 * Loads an event before playing it: Request starts the prepare, OnPrepared counts its success, and
 * PostWhenReady, called repeatedly, posts once per request as soon as that count is above zero.
 */
#include "GameAudio/PreparedEvent.h"

#include <utility>

bool PreparedEvent::Request(AudioCallbackRecord* record, AkUniqueID event)
{
    m_pRecord = record;
    // The flag is set either way. While a load is running or done, a further request only replaces
    // the record, and its event argument is not used.
    if (std::exchange(m_postRequested, true) || m_preparedCount > 0)
    {
        m_playingId = 0;
        return m_preparedCount > 0;
    }
    m_event = event;
    AudioManager::PrepareEvent(event, true, this, AK::SoundEngine::Preparation_Load, OnPrepared);
    return true;
}

void PreparedEvent::OnPrepared(AkUniqueID, AKRESULT result, AkMemPoolId, void* prepared)
{
    if (result == AK_Success)
        ++static_cast<PreparedEvent*>(prepared)->m_preparedCount;
}

void PreparedEvent::PostWhenReady()
{
    if (!m_postRequested || m_preparedCount == 0)
        return;
    m_playingId = AudioManager::PostEventWithCallback(m_pRecord, m_gameObject, m_event);
    m_postRequested = false;
}

void PreparedEvent::Release()
{
    constexpr AkTimeMs Fade = 1000;

    // Comes first, so that no late callback reaches this object after the release.
    AK::SoundEngine::CancelBankCallbackCookie(this);
    if (m_playingId != 0)
        AudioManager::StopEvent(m_event, m_gameObject, Fade);
    if (m_preparedCount > 0 || m_postRequested)
        AudioManager::UnprepareEvent(m_event, true);
    m_playingId = 0;
    m_preparedCount = 0;
    m_postRequested = false; // or the next request would wait for a prepare that nobody reports
}
