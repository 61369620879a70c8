// Tracks that make things happen: events, screens, other movies, quick-time events.
#include "TrackHandlers.h"
#include "ceFrontEnd/GameEventManager.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"

namespace
{
// The crossed keys as pointers to their real type, for a range-based for. Key must be the type
// that the kind's row in TrackJumpTable loads, since the cast does not check it.
template<class Key>
class CrossedKeys
{
public:
    CrossedKeys(const CeTrack& track, const TrackEvalState& state)
    {
        const CeTrackKey* keys[CeTrack::MaxCrossedKeys];
        // Collected once, before the loop body runs, so the set of keys stays the same whatever an
        // event or screen change does meanwhile.
        m_count = track.CollectCrossedKeys(state, keys);
        std::transform(keys, keys + m_count, m_keys,
                       [](const CeTrackKey* key) { return static_cast<const Key*>(key); });
    }

    const Key* const* begin() const { return m_keys; }
    const Key* const* end() const { return m_keys + m_count; }

private:
    // Only the first m_count entries are set.
    const Key* m_keys[CeTrack::MaxCrossedKeys];
    int m_count;
};

// The number belongs to the names of the movie being stepped, which for a nested track is the
// nested movie. The result can be null, and callers that need a text test for it.
const char* GetText(const TrackEvalState& state, std::int32_t name)
{
    return state.m_pMovie->m_pNames->GetText(name);
}

// An object given as target decides alone: if it is no screen the result is null, and the name is
// not tried. Without an object, a missing or empty name gives null too.
CeScreen* FindTargetScreen(const CeTargetTrack& track, const TrackEvalState& state)
{
    if (CeObject* const target = track.m_target.From(&track))
        return target->m_type == CE_OBJECT_SCREEN ? static_cast<CeScreen*>(target) : nullptr;
    const char* const name = GetText(state, track.m_screenName);
    return name && *name ? CeFrontEndMgr::FindScreen(name) : nullptr;
}
}

void TrackGameEvent(CeTargetTrack& track, const TrackEvalState& state)
{
    // A track with neither an object nor a screen name leaves m_pEventTarget as it was.
    for (const CeEventKey* key : CrossedKeys<CeEventKey>(track, state))
    {
        // For each key: the event before may have started movies with targets of their own.
        if (CeObject* const target = track.m_target.From(&track))
            g_frontEnd.m_pEventTarget = target;
        else if (track.m_screenName != 0)
            g_frontEnd.m_pEventTarget = FindTargetScreen(track, state);
        // Set before Fire, so that whatever handles the event finds the target and the extra text
        // already in place. Both are set even when the key has no event text.
        g_frontEnd.m_pEventExtraText = GetText(state, key->m_extra);
        if (const char* const event = GetText(state, key->m_event))
            GameEventManager::Fire(event, GetText(state, key->m_data));
    }
}

void TrackScreen(CeTargetTrack& track, const TrackEvalState& state)
{
    for (const CeWordKey* key : CrossedKeys<CeWordKey>(track, state))
    {
        const std::int32_t action = key->m_value;
        // Looked up for each key, because the key before may have changed the current screen.
        const CeActiveScreen* const current = CeScreens::FindActive(g_frontEnd.m_pCurrentScreen);
        // Copied before RemoveScreen, after which `current` is not used again. The new screen
        // takes the priority of the one it replaces or covers, or 0 if none was active.
        const int priority = current ? current->m_priority : 0;
        if (current)
            CeFrontEndMgr::RememberFocus(current->m_pFocus);
        // Opening and reopening leave the current screen in place, and removing shows no new one.
        // Any other action, CE_SCREEN_RETURN included, does both: it removes first and then
        // displays.
        if (action != CE_SCREEN_OPEN && action != CE_SCREEN_REOPEN)
            CeFrontEndMgr::RemoveScreen(g_frontEnd.m_pCurrentScreen);
        if (action != CE_SCREEN_REMOVE)
            CeFrontEndMgr::DisplayScreen(FindTargetScreen(track, state), priority,
                                         action == CE_SCREEN_RETURN || action == CE_SCREEN_REOPEN);
    }
}

void TrackScreenFlag(CeTargetTrack& track, const TrackEvalState& state)
{
    // When one step crosses several keys they apply in order, so the last one decides.
    for (const CeWordKey* key : CrossedKeys<CeWordKey>(track, state))
    {
        CeScreen* const screen = FindTargetScreen(track, state);
        // The target is the same for each key of the track, so the rest would find no screen
        // either.
        if (!screen)
            return;
        // The value tells whether input is allowed, the reverse of the flag: 0 suspends it and any
        // other value restores it.
        if (key->m_value == 0)
            screen->m_flags |= CeScreen::INPUT_SUSPENDED;
        else
            screen->m_flags &= ~CeScreen::INPUT_SUSPENDED;
    }
}

void TrackMovieControl(CeMovieControlTrack& track, const TrackEvalState& state)
{
    using Key = CeMovieControlKey;
    for (const Key* key : CrossedKeys<Key>(track, state))
    {
        // Without a movie of its own the track controls the one it belongs to.
        CePlayingMovie* const playing =
            CeFrontEndMgr::FindPlayingMovie(track.m_pMovie ? track.m_pMovie.Get() : state.m_pMovie);
        // The range test relies on PAUSE_HERE being the first action and JUMP_TO the last. A new
        // action has to lie between them.
        if (!playing || playing->HasEnded() || key->m_action < Key::PAUSE_HERE ||
            key->m_action > Key::JUMP_TO)
            continue;
        // Pausing here takes the key's own time, the other actions the time they name in
        // m_movieTime. A jump resumes a paused movie but leaves any other state alone; the rest
        // pause it.
        playing->m_time = key->m_action == Key::PAUSE_HERE ? key->m_time : key->m_movieTime;
        if (key->m_action != Key::JUMP_TO)
            playing->m_state = CE_PAUSED;
        else if (playing->m_state == CE_PAUSED)
            playing->m_state = CE_PLAYING;
    }
}

void TrackSubMovie(CeSubMovieTrack& track, const TrackEvalState& state)
{
    CeMovie* const movie = track.m_pMovie;
    // A loop over a movie without length has nothing to wrap into. The other timings can do with a
    // length of 0.
    if (!movie || (track.m_timing == CE_TIMING_LOOP && movie->GetLength() <= 0))
        return;
    const float length = movie->GetLength();
    // The curve maps the fraction of the track's duration to another fraction, and the clamp keeps
    // the result within the duration. Half of a duration of 6 with a curve value of 0.25 gives
    // 1.5.
    const auto getLocalTime = [&](float movieTime)
    {
        const float time = movieTime - track.m_start;
        const CeCurve* const curve = track.m_timeCurve.From(&track);
        return curve ? std::clamp(curve->Evaluate(time / state.m_duration), 0.0f, 1.0f) * state.m_duration
                     : time;
    };
    // Scaling fits the whole nested movie into the track: local time 3 of 6 with a length of 10
    // gives 5. Apart from looping and scaling, the movie plays at its own speed and holds at its
    // end.
    const auto getNestedTime = [&](float time)
    {
        return track.m_timing == CE_TIMING_LOOP    ? CeMath::WrapTime(time, length)
               : track.m_timing == CE_TIMING_SCALE ? time * length / state.m_duration
                                                   : std::min(time, length);
    };
    const float localNew = getLocalTime(state.m_newTime);
    const float localOld = getLocalTime(state.m_oldTime);
    const float time = movie->m_startTime + getNestedTime(localNew);
    const float oldTime = movie->m_startTime + getNestedTime(localOld);
    // Time that falls while the local time rises means a wrap; a curve that runs backwards lowers
    // both and is no loop. With a length of 4, a step from 3.5 to 4.5 arrives at 0.5, and 4.5 is
    // passed on as the new time, from which CollectCrossedKeys sees the loop.
    const bool hasLooped = track.m_timing == CE_TIMING_LOOP && time < oldTime && localNew > localOld;
    movie->StepTracks(time, hasLooped ? oldTime + (localNew - localOld) : time, oldTime,
                      GetTrackWeight(track, track.m_weight, state), state);
}

void TrackRenderParams(CeTrack& track, const TrackEvalState& state)
{
    // Only the last crossed key counts, so a long step loads one set and not each one it passed.
    const char* name = nullptr;
    for (const CeWordKey* key : CrossedKeys<CeWordKey>(track, state))
        name = GetText(state, key->m_value);
    if (const auto load = g_frontEnd.m_hooks.m_pfnLoadRenderParams; load && name)
        load(name);
}

void TrackQte(CeQteTrack& track, const TrackEvalState& state)
{
    // An earlier track of this step may have stopped the movie: nothing would end an event that began now.
    if (g_frontEnd.m_pCurrentMovie && g_frontEnd.m_pCurrentMovie->m_state == CE_STOPPED)
        return;
    // Called in each evaluated step, not just on crossed keys. The window is given in the track's
    // local time, like the time beside it.
    if (const auto update = g_frontEnd.m_hooks.m_pfnUpdateQte)
        update(&track.m_description, state.m_localTime, track.m_windowStart,
               track.m_windowStart + track.m_windowLength, *state.m_pMovie->m_pNames, state.m_pMovie);
}
