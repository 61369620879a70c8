#pragma once

#include "GameDB/GameDBLock.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "ceFrontEnd/CePackage.h"
#include "ceFrontEnd/CeScreen.h"

#include <optional>
#include <span>
#include <utility>

class CeStoredBlock;

// What the sources of the manager know of each other.

struct CeActiveScreen
{
    CeScreen* m_pScreen;
    CeButton* m_pFocus;
    CeButton* m_pAnalogReturn; // from where a stick led to a button without links
    int m_priority;
    float m_alpha; // to 255
};

struct CeFrontEndState
{
    CeFrontEndHooks m_hooks;
    bool m_busy;
    bool m_inUpdate;
    bool m_earlyStart;
    bool m_screensHidden;

    CeScreen* m_pCurrentScreen;
    CePlayingMovie* m_pCurrentMovie;
    CeObject* m_pEventTarget;
    const char* m_pEventExtraText;
};
extern CeFrontEndState g_frontEnd;

// While the front end is busy the loading thread takes packages and fonts away and stops movies, always
// under the database's lock.
inline std::optional<GameDBLock> KeepLoadOut()
{
    return g_frontEnd.m_busy ? std::optional<GameDBLock>(std::in_place) : std::nullopt;
}

// Makes a screen and a movie the current ones for a scope.
class CeCurrentScope
{
public:
    CeCurrentScope(CeScreen* screen, CePlayingMovie* movie)
        : m_pScreen(std::exchange(g_frontEnd.m_pCurrentScreen, screen)),
          m_pMovie(std::exchange(g_frontEnd.m_pCurrentMovie, movie))
    {
    }
    ~CeCurrentScope()
    {
        g_frontEnd.m_pCurrentScreen = m_pScreen;
        g_frontEnd.m_pCurrentMovie = m_pMovie;
    }

private:
    CeScreen* m_pScreen;
    CePlayingMovie* m_pMovie;
};

// The first answer that is not null, of the loaded resources of a type in the order of their loading.
template<class Resource, class Ask>
auto AskResources(GDBResType type, Ask ask) -> decltype(ask(std::declval<Resource&>()))
{
    const GameDBLock lock;
    for (const GDBEntry& entry : GameDB::GetEntries(type))
        if (const auto answer = ask(*static_cast<Resource*>(entry.m_pData)))
            return answer;
    return {};
}

template<class Resource, class Visit>
void ForEachResource(GDBResType type, Visit visit)
{
    const GameDBLock lock;
    for (const GDBEntry& entry : GameDB::GetEntries(type))
        visit(*static_cast<Resource*>(entry.m_pData));
}

// Null for data that its load has refused.
GDBHandle* FindHandleOf(GDBResType type, const void* data);

// With its first chunk, so that no frame has to wait for it.
template<class T>
void InitFrontEndList(PooledList<T>& list, const char* name, int firstChunk, int growth)
{
    list.Init(name, HEAP_MAIN, firstChunk, growth);
    list.Release(list.AllocNode());
}

// Ties the links of a list to the game anew.
void ResolveGameLinks(Ptr32<CeGameLink> first);

namespace CeScreens
{
void Init();
void Shutdown();
void Reset();
void ForgetPackage(const CePackage* package);

// From the bottom up. Whatever starts a movie may change them.
std::span<CeActiveScreen> GetActive();
CeActiveScreen* FindActive(const CeScreen* screen);
CeButton* FindFirstFocus(const CeScreen& screen, bool returning);
}

namespace CeMovies
{
void Init();
void Shutdown();
void Reset();
void ForgetPackage(const CePackage* package);

void Update(float realSeconds, float gameSeconds);
void Restart(CePlayingMovie* playing, int flags, CeScreen* owner);
void FinishOwnedBy(const CeScreen* screen);
std::span<PooledList<CePlayingMovie>> GetPools();
}

namespace CeRequests
{
void Init();
void Shutdown();
void Clear();
}

namespace CeInput
{
void Reset();
void ForgetPointerFocus();
void EndFrame();
void ShowDisabled(CeButton* button, CeScreen* screen);
}

namespace CeTracks
{
void Shutdown();
void Load(CeStoredBlock& block, CeMovie* movie);
bool NestingEnds(const CeMovie& movie, int depth = 0); // false for one that contains itself
void Start(CeMovie* movie);
void Stop(CeMovie* movie);
}
