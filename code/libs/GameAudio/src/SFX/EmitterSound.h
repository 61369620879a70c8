#pragma once

#include "GameAudio/PreparedEvent.h"

struct NamedData;

// The event of an emitter, of either type: posted at once or when its media are ready, once or again and
// again. It stays where it is from Read until Term.
class EmitterSound
{
public:
    void Read(const NamedData& node, AudioObjectId object, bool mayRepeat);
    void Term(); // nobody is called back from then on

    bool HasEvent() const { return m_event != 0; }
    bool IsPlaying() const { return m_isPlaying; } // or waiting for its media
    bool IsRandom() const { return m_isRandom; }
    bool IsDue() const;

    void ScheduleNext(); // of a random one
    void Play();
    void Stop();
    void PostWhenReady();

private:
    static void OnEnd(AudioObjectId object, void* sound, AkCallbackType type, AkCallbackInfo* info);
    void CancelCallback();

    AudioObjectId m_object = 0;
    AkUniqueID m_event = 0;
    AudioCallbackRecord m_record = {};
    AkPlayingID m_playingId = 0;
    bool m_isPlaying = false;

    bool m_isRandom = false;
    float m_minInterval = 0;
    float m_maxInterval = 0;
    float m_nextTime = 0; // on the scaled game clock

    bool m_streamsAsRequired = false;
    PreparedEvent m_prepared;
};
