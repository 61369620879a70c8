// The movies that play: their start, their way through time, their fades and their end.
#include "CeFrontEndLocal.h"

#include "ceFrontEnd/CeMath.h"
#include "ceFrontEnd/CeTrack.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float FirstStep = 0.00001f; // ends at the start, so that keys there are passed
// Start takes this off the start time while m_earlyStart is set, so a start at 2 becomes one at
// 1.9999.
constexpr float EarlyStart = 0.0001f;
constexpr int MaxStartDepth = 16; // of movies that start each other by their first keys

struct StartRequest
{
    CeMovie* m_pMovie;
    bool m_loops;
};

// The walks go through the first pool and then the second, so records in the second are evaluated
// after those in the first.
PooledList<CePlayingMovie> s_pools[2];
PooledList<StartRequest> s_lstStartRequests;
// Update raises this and stamps each record with it as it is reached. A record whose stamp is
// already equal has had its turn, even if MoveToEnd puts it in the way of the walk again.
std::uint32_t s_updateNumber;
int s_startDepth;

template<class Visit>
void ForEachPlaying(Visit visit)
{
    for (PooledList<CePlayingMovie>& pool : s_pools)
        for (CePlayingMovie& playing : pool)
            visit(playing);
}

// Fills a record anew, for a first start and for Restart alike. Of the old contents the movie and
// the camera context are carried over; they are read while the new value is built, before it
// replaces the old one.
void Begin(CePlayingMovie* playing, int flags, float startTime, CeScreen* owner, float weight)
{
    CeMovie* const movie = playing->m_pMovie;
    const float time = movie->m_startTime + startTime;
    *playing = { .m_pMovie = movie,
                 .m_weight = weight,
                 .m_fadeSpeed = 1,
                 .m_time = time,
                 .m_state = CE_PLAYING,
                 .m_usesSuppliedTime = (flags & CE_PLAY_IN_GAME_TIME) != 0,
                 .m_pOwner = owner,
                 .m_pCameraContext = playing->m_pCameraContext,
                 .m_advancedIn = s_updateNumber };
    movie->m_time = time;
    // One flag is replaced and the movie's other flags stay. Advance reads it from the movie, not
    // from the record.
    movie->m_flags = (movie->m_flags & ~CeMovie::PlaysOnce) | (flags & CE_PLAY_ONCE ? CeMovie::PlaysOnce : 0);

    const CeCurrentScope current(owner ? owner : g_frontEnd.m_pCurrentScreen, playing);
    // The first step runs from just before the start up to the start. From 0 it begins at
    // -0.00001; at 1000 that difference rounds away, and nextafter gives about 999.99994 instead.
    CeTracks::Start(movie);
    // Late in a long movie the moment is lost in the rounding.
    movie->StepTracks(time, time, std::min(time - FirstStep, std::nextafter(time, -INFINITY)), weight);
}

CePlayingMovie* Start(CeMovie* movie, int flags, float startTime, bool secondPool, CeScreen* owner,
                      float weight)
{
    if (!movie || g_frontEnd.m_busy)
        return nullptr;
    // Begin steps the tracks, which may start further movies and come back here, so the depth
    // counts the starts that are still under way.
    if (s_startDepth == MaxStartDepth)
    {
        LogHook("Movies of %s start each other without end\n", GameDB::GetName(&movie->m_pPackage->m_handle));
        return nullptr;
    }
    // The record is in its pool before its tracks run, so a track that looks for the movie through
    // FindPlayingMovie already finds it.
    CePlayingMovie* const playing = s_pools[secondPool].PushBack({ .m_pMovie = movie });
    ++s_startDepth;
    Begin(playing, flags, g_frontEnd.m_earlyStart ? startTime - EarlyStart : startTime, owner, weight);
    --s_startDepth;
    return playing;
}

// A stopped record no longer looks at its movie, which may be unloaded before the next update.
void Stop(CePlayingMovie& playing)
{
    // The state changes before the tracks and the hook are called. If either of them stops this
    // movie again, that call returns here, and the end is told once.
    if (std::exchange(playing.m_state, CE_STOPPED) == CE_STOPPED)
        return;
    CeTracks::Stop(playing.m_pMovie);
    if (const auto onEnd = g_frontEnd.m_hooks.m_pfnMovieEnd; onEnd && playing.m_pCameraContext)
        onEnd(&playing);
}

void Finish(CePlayingMovie& playing)
{
    // The record stays in its pool until Retire, which calls Stop on it. Its tracks are therefore
    // stopped then and not here.
    playing.m_state = CE_FINISHED;
    playing.m_time = playing.m_pMovie->m_time = 0;
}

void StartFade(CePlayingMovie& playing, CePlayingState direction, float seconds)
{
    // The speed is weight per second: 0.5 seconds gives 2. The fade goes on from the present
    // weight, so one that starts halfway takes half the time. With no seconds the weight jumps,
    // and ApplyState ends the fade at the next update.
    playing.m_state = direction;
    if (seconds > 0)
        playing.m_fadeSpeed = 1 / seconds;
    else
        playing.m_weight = direction == CE_FADING_IN ? 1 : 0;
}

// Returns by how much the movie's time moves.
float ApplyState(CePlayingMovie& playing, float seconds)
{
    switch (playing.m_state)
    {
    case CE_FADING_IN:
        // The clamp yields exactly 1, which makes the comparison below reliable. The same holds
        // for 0 when fading out.
        playing.m_weight = std::min(playing.m_weight + seconds * playing.m_fadeSpeed, 1.0f);
        if (playing.m_weight == 1)
            playing.m_state = CE_PLAYING;
        return seconds;
    case CE_FADING_OUT:
        playing.m_weight = std::max(playing.m_weight - seconds * playing.m_fadeSpeed, 0.0f);
        if (playing.m_weight == 0)
            Finish(playing);
        return seconds;
    case CE_PAUSED:
        return 0;
    case CE_SEEKING:
        // The offset is used up by one update. After that the movie stands still until a new
        // offset is set.
        return std::exchange(playing.m_seekOffset, 0);
    default:
        return seconds;
    }
}

void Advance(CePlayingMovie& playing, float seconds)
{
    seconds = ApplyState(playing, seconds);
    CeMovie* const movie = playing.m_pMovie;
    // The record is asked whether it has ended before the movie is read, since ForgetPackage
    // leaves a stopped record without a movie. At weight 0 time does not move either.
    if (playing.HasEnded() || playing.m_weight == 0 || movie->GetLength() <= 0)
        return;

    const float oldTime = playing.m_time;
    float newTime = oldTime + seconds;
    if (movie->m_flags & CeMovie::PlaysOnce)
    {
        // The end is evaluated once before the movie finishes. With the end at 2, a step of 0.2
        // from 1.9 stops at 2 and runs the tracks there; the next step cannot move and finishes. A
        // step of 0, as in a pause, does not finish it.
        newTime = std::min(newTime, movie->m_endTime);
        if (newTime == oldTime && seconds != 0)
            return Finish(playing);
        playing.m_time = newTime;
    }
    else if (movie->m_endTime > 0)
        playing.m_time = CeMath::WrapTime(newTime, movie->m_endTime);
    else
        return;

    movie->m_time = playing.m_time;
    const CeCurrentScope current(playing.m_pOwner, &playing);
    // The tracks get the unwrapped time as well, which shows that the end was passed. With the end
    // at 2, a step of 0.2 from 1.9 passes 0.1 as the time, 2.1 as the new time and 1.9 as the old
    // one.
    movie->StepTracks(playing.m_time, newTime, oldTime, playing.m_weight);
}

void Retire(PooledList<CePlayingMovie>& pool)
{
    // The end of one movie may end others.
    for (CePlayingMovie* playing = pool.GetFirst(); playing;)
    {
        if (playing->m_state != CE_FINISHED && playing->m_state != CE_STOPPED)
        {
            playing = pool.GetNext(playing);
            continue;
        }
        Stop(*playing);
        pool.Remove(playing);
        // The walk begins again at the front, because the Stop above may have ended records that
        // were already passed.
        playing = pool.GetFirst();
    }
}

// So that it is evaluated after all that it is to be blended over.
void MoveToEnd(CePlayingMovie* playing)
{
    for (PooledList<CePlayingMovie>& pool : s_pools)
        for (CePlayingMovie& other : pool)
            if (&other == playing)
            {
                // The record is relinked, not copied, so pointers to it stay good. It moves to the
                // end of its own pool and does not change pools. The walk is left at once, as the
                // list under it has changed.
                pool.Unlink(pool.GetNode(playing));
                return pool.LinkBack(pool.GetNode(playing));
            }
}

bool IsRequested(const CeMovie* movie)
{
    for (const StartRequest& request : s_lstStartRequests)
        if (request.m_pMovie == movie)
            return true;
    return false;
}
}

void CeMovies::Init()
{
    InitFrontEndList(s_pools[0], "CeFrontEndMgr:PlayingMovieList", 32, 16);
    InitFrontEndList(s_pools[1], "CeFrontEndMgr:PlayingMovieList2", 16, 16);
    InitFrontEndList(s_lstStartRequests, "CeFrontEndMgr:m_RequestMovieStart", 16, 16);
}

void CeMovies::Shutdown()
{
    s_lstStartRequests.Reset();
    for (PooledList<CePlayingMovie>& pool : s_pools)
        pool.Reset();
}

void CeMovies::Reset()
{
    // The records are stopped here but stay in their pools until the next Update retires them.
    ForEachPlaying(Stop);
}

void CeMovies::ForgetPackage(const CePackage* package)
{
    ForEachPlaying(
        [package](CePlayingMovie& playing)
        {
            if (!playing.m_pMovie || playing.m_pMovie->m_pPackage != package)
                return;
            // Stop comes first because it still hands the movie to the tracks; after it the
            // pointer can be dropped.
            Stop(playing);
            playing.m_pMovie = nullptr; // another may come to lie there
        });
    for (StartRequest& request : s_lstStartRequests)
        if (request.m_pMovie->m_pPackage == package)
            s_lstStartRequests.Remove(&request);
}

void CeMovies::Update(float realSeconds, float gameSeconds)
{
    // Tracks start and reorder records meanwhile: each moves once, and those that they start not yet.
    ++s_updateNumber;
    for (PooledList<CePlayingMovie>& pool : s_pools)
        for (CePlayingMovie* playing = pool.GetFirst(); playing; playing = pool.GetNext(playing))
            if (std::exchange(playing->m_advancedIn, s_updateNumber) != s_updateNumber)
                Advance(*playing, playing->m_usesSuppliedTime ? gameSeconds : realSeconds);
    // Records are removed after both walks are over, so that no walk stands on a record that has
    // gone.
    for (PooledList<CePlayingMovie>& pool : s_pools)
        Retire(pool);
}

void CeMovies::Restart(CePlayingMovie* playing, int flags, CeScreen* owner)
{
    // The same record is used again from the movie's start at full weight, so pointers to it stay
    // good. Nothing happens while the front end is busy.
    if (!g_frontEnd.m_busy)
        Begin(playing, flags, 0, owner, 1);
}

void CeMovies::FinishOwnedBy(const CeScreen* screen)
{
    const GameDBLock lock;
    ForEachPlaying(
        [screen](CePlayingMovie& playing)
        {
            // This marks the record and no more. The tracks are stopped when the next Update
            // retires it.
            if (playing.m_pOwner == screen && playing.m_state != CE_STOPPED)
                playing.m_state = CE_FINISHED;
        });
}

std::span<PooledList<CePlayingMovie>> CeMovies::GetPools()
{
    return s_pools;
}

CePlayingMovie* CeFrontEndMgr::PlayMovie(CeMovie* movie, int flags, float startTime, bool secondPool,
                                         CeScreen* owner)
{
    return Start(movie, flags, startTime, secondPool, owner, 1);
}

bool CeFrontEndMgr::StopMovie(CeMovie* movie)
{
    const GameDBLock lock;
    CePlayingMovie* const playing = FindPlayingMovie(movie);
    if (playing)
        Stop(*playing);
    // True also for a record that had ended already but has not been retired yet.
    return playing;
}

// A movie that was started again has its ended record until the next update: the running one counts.
CePlayingMovie* CeFrontEndMgr::FindPlayingMovie(CeMovie* movie)
{
    if (!movie)
        return nullptr;
    const GameDBLock lock;
    CePlayingMovie* found = nullptr;
    ForEachPlaying(
        [&](CePlayingMovie& playing)
        {
            // Of several running records the first one found is kept. An ended one is returned if
            // there is no other.
            if (playing.m_pMovie == movie && (!found || (found->HasEnded() && !playing.HasEnded())))
                found = &playing;
        });
    return found;
}

bool CeFrontEndMgr::IsMoviePlaying(CeMovie* movie)
{
    const GameDBLock lock;
    const CePlayingMovie* const playing = FindPlayingMovie(movie);
    return playing && !playing->HasEnded();
}

void CeFrontEndMgr::FadeInMovie(CeMovie* movie, CeScreen* screen, float seconds)
{
    if (CePlayingMovie* const playing = FindPlayingMovie(movie))
    {
        MoveToEnd(playing);
        // A movie that is fading out turns round from the weight it has reached, while one that
        // plays or is already fading in is left alone.
        if (playing->m_state != CE_PLAYING && playing->m_state != CE_FADING_IN)
            StartFade(*playing, CE_FADING_IN, seconds);
        return;
    }
    CePlayingMovie* const started =
        Start(movie, CE_PLAY_LOOPING, 0, !screen || screen->m_flags == 0, screen, 0);
    // Begin has set the state to playing at weight 0, so the fade is set afterwards. The first
    // keys may have ended the movie meanwhile, and then it must not be revived.
    if (started && !started->HasEnded())
        StartFade(*started, CE_FADING_IN, seconds);
}

void CeFrontEndMgr::FadeOutMovie(CeMovie* movie)
{
    CePlayingMovie* const playing = FindPlayingMovie(movie);
    // A record is found for a movie that is not null, so reading the fade time from the movie
    // needs no check of its own.
    if (playing && !playing->HasEnded() && playing->m_state != CE_FADING_OUT)
        StartFade(*playing, CE_FADING_OUT, movie->m_fadeOutTime);
}

void CeFrontEndMgr::PlayAtFullWeight(CeMovie* movie, CeScreen* screen)
{
    if (CePlayingMovie* const playing = FindPlayingMovie(movie))
    {
        playing->m_state = CE_PLAYING;
        playing->m_fadeSpeed = 1;
    }
    else
        PlayMovie(movie, CE_PLAY_LOOPING, 0, true, screen);
}

CeMovie* CeFrontEndMgr::RequestMovieStart(const char* name, bool loops)
{
    const GameDBLock lock;
    CeMovie* const movie = FindMovie(name);
    // The movie is returned even if nothing is queued, because it already plays or waits. Null
    // means that the name was not found.
    if (movie && !IsMoviePlaying(movie) && !IsRequested(movie))
        s_lstStartRequests.PushBack({ movie, loops });
    return movie;
}

void CeFrontEndMgr::ProcessMovieStartRequests()
{
    ForEachResource<CePackage>(RESTYPE_FRONTEND,
                               [](CePackage& package) { ResolveGameLinks(package.m_pGameLinks); });
    while (StartRequest* const first = s_lstStartRequests.GetFirst())
    {
        // The request is copied and removed before the movie starts, since its first keys may
        // queue more. Those are handled by this same loop.
        const StartRequest request = *first;
        s_lstStartRequests.Remove(first);
        // Asked again, because an earlier request or another caller may have started the movie
        // since it was queued.
        if (!IsMoviePlaying(request.m_pMovie))
            PlayMovie(request.m_pMovie,
                      CE_PLAY_IN_GAME_TIME | (request.m_loops ? CE_PLAY_LOOPING : CE_PLAY_ONCE), 0, false,
                      nullptr);
    }
}
