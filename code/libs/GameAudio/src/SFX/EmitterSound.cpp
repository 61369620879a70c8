/*
 * Carries one emitter sound from Read to Term. Play posts it at once or, for a streamed one,
 * requests its media, after which PostWhenReady has to be called. OnEnd marks the sound as ended
 * and lets a random one pick its next time, which IsDue compares with the game clock.
 */
#include "EmitterSound.h"

#include "GameDB/NamedData.h"
#include "GameSys/GameTimer.h"

#include <cstdlib>

void EmitterSound::Read(const NamedData& node, AudioObjectId object, bool mayRepeat)
{
    m_object = m_prepared.m_gameObject = object;
    m_event = AudioManager::GetIDFromString(node.GetText("AudioEventName"));
    // The record carries this object's address, which is why it may not move.
    m_record = { OnEnd, this, AK_EndOfEvent };
    m_streamsAsRequired = node.StringEquals("StreamAsRequired", "true");
    m_isRandom = mayRepeat && node.StringEquals("TriggerRandomly", "true");
    m_minInterval = node.GetFloat("MinTriggerTime");
    m_maxInterval = node.GetFloat("MaxTriggerTime");
}

void EmitterSound::Term()
{
    CancelCallback();
    m_prepared.Release();
}

bool EmitterSound::IsDue() const
{
    return g_gameClock.m_scaledTotalSeconds > m_nextTime;
}

void EmitterSound::ScheduleNext()
{
    if (!m_isRandom)
        return;
    const float spread = m_maxInterval - m_minInterval;
    const float share = spread != 0 ? static_cast<float>(rand()) / RAND_MAX : 0;
    // With limits of 5 and 15 and a share of 0.5, the next time is 10 seconds away.
    m_nextTime = g_gameClock.m_scaledTotalSeconds + m_minInterval + share * spread;
}

void EmitterSound::Play()
{
    if (!g_audioSwitches.m_emittersOn)
        return;
    // Otherwise the end of an earlier sound would mark the new one as ended.
    CancelCallback();
    if (m_streamsAsRequired)
        m_prepared.Request(&m_record, m_event);
    else
        m_playingId = AudioManager::PostEventWithCallback(&m_record, m_object, m_event);
    // A streamed sound counts as playing from its request on.
    m_isPlaying = m_streamsAsRequired || m_playingId != 0;
}

void EmitterSound::Stop()
{
    if (!m_isPlaying)
        return;
    m_isPlaying = false;
    // Cancelled before the stop, so that this end does not schedule another sound.
    CancelCallback();
    if (m_streamsAsRequired)
        m_prepared.Release();
    else
        AudioManager::StopEvent(m_event, m_object);
}

void EmitterSound::PostWhenReady()
{
    m_prepared.PostWhenReady();
}

void EmitterSound::CancelCallback()
{
    if (const AkPlayingID playing = m_streamsAsRequired ? m_prepared.m_playingId : m_playingId)
        AK::SoundEngine::CancelEventCallback(playing);
    m_playingId = 0;
}

void EmitterSound::OnEnd(AudioObjectId, void* userData, AkCallbackType, AkCallbackInfo*)
{
    EmitterSound& sound = *static_cast<EmitterSound*>(userData);
    sound.m_isPlaying = false;
    sound.ScheduleNext();
    // Last: without an id, Term on the loading thread would not wait for this call.
    sound.m_playingId = sound.m_prepared.m_playingId = 0;
}
