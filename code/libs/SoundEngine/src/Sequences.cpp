/*
 * Plays items queued on a playing id one after another. Hosts lock the playlist, fill it and
 * unlock it; StartNextItem takes the front item when the sequence is playing, unlocked and without
 * a current item. It runs after each successful change through ChangeSequence and again from
 * UpdateSequence, which also notices when an item's voices are gone.
 */
#include "Engine.h"

#include <algorithm>
#include <utility>

using namespace AK::Internal;
namespace DynamicSequence = AK::SoundEngine::DynamicSequence;

namespace
{
void StartNextItem(Engine& engine, Playing& playing)
{
    Sequence& sequence = *playing.m_sequence;
    DynamicSequence::Playlist& playlist = sequence.m_playlist;
    if (sequence.m_isLocked || !sequence.m_isPlaying || sequence.m_hasItem || playlist.m_count == 0)
        return;
    const AkUniqueID node = playlist.m_items[0].m_audioNode;
    // The range uses the old count and the count then drops: A, B, C with count 3 becomes B, C
    // with count 2.
    std::shift_left(playlist.m_items, playlist.m_items + playlist.m_count--, 1);
    // Set even if no voice comes of the item; the count of voices is then 0 and the next
    // UpdateSequence moves on.
    sequence.m_hasItem = true;
    // UpdateVoices keeps the larger position, so the last item's would otherwise hide this one's.
    playing.m_position = 0;
    StartVoice(engine, playing, Choose(engine, node, playing.m_pObject.get()), 0);
}

template<class Call>
AKRESULT ChangeSequence(AkPlayingID id, Call call)
{
    return WithEngine(AK_Fail,
                      [&](Engine& engine)
                      {
                          Playing* const playing = FindIn(engine.m_playing, id);
                          // Once closed, a sequence takes no more changes; only UnlockPlaylist
                          // still works on it.
                          if (!playing || !playing->m_sequence || playing->m_sequence->m_isClosed)
                              return AK_Fail;
                          call(engine, *playing);
                          StartNextItem(engine, *playing);
                          return AK_Success;
                      });
}
}

void AK::Internal::UpdateSequence(Engine& engine, Playing& playing)
{
    Sequence& sequence = *playing.m_sequence;
    if (sequence.m_hasItem && playing.m_voiceCount == 0)
    {
        // A closed sequence can still play what is queued, but no longer reports the end of its
        // items.
        if (!sequence.m_isClosed)
            engine.m_eventNotices.push_back({ playing.m_id, AK_EndOfDynamicSequenceItem });
        sequence.m_hasItem = false;
    }
    StartNextItem(engine, playing);
}

AKRESULT DynamicSequence::Playlist::Enqueue(AkUniqueID audioNode, AkTimeMs delay, void* customInfo)
{
    if (m_count == MaxItems)
        return AK_Fail;
    m_items[m_count++] = { audioNode, delay, customInfo };
    return AK_Success;
}

AkPlayingID DynamicSequence::Open(AkGameObjectID object, std::uint32_t flags, AkCallbackFunc callback,
                                  void* cookie)
{
    return WithEngine(AK_INVALID_PLAYING_ID,
                      [&](Engine& engine)
                      {
                          Playing* const playing = AddPlaying(engine, 0, object, flags, callback, cookie);
                          if (!playing)
                              return AK_INVALID_PLAYING_ID;
                          playing->m_sequence.emplace();
                          return playing->m_id;
                      });
}

DynamicSequence::Playlist* DynamicSequence::LockPlaylist(AkPlayingID id)
{
    Playlist* playlist = nullptr;
    ChangeSequence(id,
                   [&](Engine&, Playing& playing)
                   {
                       // A second lock gets null. While the caller holds the pointer, the flag
                       // keeps StartNextItem off the playlist and EndPlayingIds from ending the
                       // id.
                       if (!std::exchange(playing.m_sequence->m_isLocked, true))
                           playlist = &playing.m_sequence->m_playlist;
                   });
    return playlist;
}

AKRESULT DynamicSequence::UnlockPlaylist(AkPlayingID id)
{
    // Also when it was closed meanwhile: its end waits for this.
    return WithEngine(AK_Fail,
                      [&](Engine& engine)
                      {
                          Playing* const playing = FindIn(engine.m_playing, id);
                          if (!playing || !playing->m_sequence)
                              return AK_Fail;
                          // Nothing starts here; the next frame's UpdateSequence takes the first
                          // item.
                          playing->m_sequence->m_isLocked = false;
                          return AK_Success;
                      });
}

AKRESULT DynamicSequence::Play(AkPlayingID id, AkTimeMs, AkCurveInterpolation)
{
    return ChangeSequence(id, [](Engine&, Playing& playing) { playing.m_sequence->m_isPlaying = true; });
}

AKRESULT DynamicSequence::Stop(AkPlayingID id, AkTimeMs fade, AkCurveInterpolation)
{
    return ChangeSequence(id,
                          [&](Engine& engine, Playing& playing)
                          {
                              // With this off, the StartNextItem that follows takes nothing. The
                              // playlist keeps its items, and a later Play goes on with the next
                              // one once the faded voices are gone.
                              playing.m_sequence->m_isPlaying = false;
                              for (PlayingVoice& voice : engine.m_voices)
                                  if (&voice.m_playing == &playing)
                                      voice.m_voice.Stop(fade);
                          });
}

AKRESULT DynamicSequence::Close(AkPlayingID id)
{
    // Stops nothing. The id ends once no item is current and the playlist is unlocked.
    return ChangeSequence(id, [](Engine&, Playing& playing) { playing.m_sequence->m_isClosed = true; });
}
