// The stack of the screens that are shown, and the memory of their focus.
#include "CeFrontEndLocal.h"

#include "ceFrontEnd/CeGameLink.h"

#include <algorithm>
#include <ranges>

namespace
{
constexpr int RememberedScreens = 20;
constexpr int MaxFocusSearchDepth = 12;

struct RememberedFocus
{
    const CeScreen* m_pScreen;
    std::int32_t m_buttonName;
};

// A button without a focusable one within reach, at that depth or below.
struct FutileSearch
{
    const CeButton* m_pButton;
    int m_depth;
};

// Sorted by rising priority, the later shown after the earlier among equals, so the last entry is
// the top one. Only the first s_activeCount entries are valid.
CeActiveScreen s_active[CeFrontEndMgr::MaxActiveScreens];
int s_activeCount;
PooledList<RememberedFocus> s_lstFocus; // the latest first
PooledList<FutileSearch> s_lstFutile;   // of the search under way: there are too many ways through a grid

RememberedFocus* FindRemembered(const CeScreen* screen)
{
    for (RememberedFocus& focus : s_lstFocus)
        if (focus.m_pScreen == screen)
            return &focus;
    return nullptr;
}

// Depth-first search along the links for the nearest way out of a button that can't take the
// focus. A focusable start button is returned as it is, and a null one gives null.
CeButton* FindFocusable(CeButton* button, const CeButton* cameFrom, int depth)
{
    if (!button || button->m_focusable)
        return button;
    if (depth == MaxFocusSearchDepth)
        return nullptr;
    // A search that failed at depth 5 had 7 steps left, so one arriving at depth 7 must fail too.
    // One arriving at depth 3 can reach further and searches again.
    for (const FutileSearch& search : s_lstFutile)
        if (search.m_pButton == button && search.m_depth <= depth)
            return nullptr;
    // Skips only links to the button itself and straight back; longer rings are ended by the depth
    // limit.
    for (const CeNavLink& link : CeList(button->m_pLinks))
        if (link.m_pTarget != cameFrom && link.m_pTarget != button)
            if (CeButton* const found = FindFocusable(link.m_pTarget, button, depth + 1))
                return found;
    s_lstFutile.PushBack({ button, depth });
    return nullptr;
}

// The caller must have checked that there is room and that the screen is not in the stack already.
void Insert(CeScreen* screen, int priority)
{
    // The count is raised here, but `end` is still the old end. With priorities 1, 1, 3 a new 1
    // lands at index 2 and the 3 moves up.
    CeActiveScreen* const end = s_active + s_activeCount++;
    CeActiveScreen* const place =
        std::find_if(s_active, end, [&](const CeActiveScreen& entry) { return entry.m_priority > priority; });
    std::move_backward(place, end, end + 1);
    *place = { screen, nullptr, nullptr, priority, 255 };
}

// Also used for screens that are not in the stack: their movies are finished and the rest is
// skipped.
void Remove(CeScreen* screen)
{
    CeMovies::FinishOwnedBy(screen);
    CeActiveScreen* const entry = CeScreens::FindActive(screen);
    if (!entry)
        return;
    // The old count gives the end of the range to move; the entries above close the gap in order.
    std::move(entry + 1, s_active + s_activeCount--, entry);
    if (const auto release = g_frontEnd.m_hooks.m_pfnReleaseLink)
        for (CeGameLink& link : CeList(screen->m_pGameLinks))
            release(&link);
}

void StartMovies(CeScreen* screen, bool alternativeIntro)
{
    // The first keys of one may remove the screen again; a loop that started after that would never end.
    const auto play = [screen](CeMovie* movie, CePlayFlags flags, bool secondPool)
    {
        if (CeFrontEndMgr::IsScreenActive(screen))
            CeFrontEndMgr::PlayMovie(movie, flags, 0, secondPool, screen);
    };
    play(screen->m_pShowMovie, CE_PLAY_LOOPING, false);
    for (CeButton& button : CeList(screen->m_pButtons))
    {
        button.m_shownFocusable = 1;
        play(button.m_pShowMovie, CE_PLAY_LOOPING, false);
    }
    // A screen without an alternative intro plays its normal one even when the alternative was
    // asked for.
    const bool hasAlternative = alternativeIntro && screen->m_pAlternativeIntroMovie;
    play(hasAlternative ? screen->m_pAlternativeIntroMovie : screen->m_pIntroMovie, CE_PLAY_ONCE, true);
    play(screen->m_pIdleMovie, CE_PLAY_LOOPING, true);
}
}

void CeScreens::Init()
{
    s_activeCount = 0;
    InitFrontEndList(s_lstFocus, "CeFrontEndMgr:mButtonCache", RememberedScreens, 0);
    InitFrontEndList(s_lstFutile, "CeFrontEndMgr:FocusSearch", 64, 64);
}

void CeScreens::Shutdown()
{
    s_activeCount = 0;
    s_lstFocus.Reset();
    s_lstFutile.Reset();
}

void CeScreens::Reset()
{
    // Each call shortens the stack from the bottom, so the first entry is a new one every time.
    while (s_activeCount > 0)
        Remove(s_active[0].m_pScreen);
    s_lstFocus.RemoveAll();
}

// Both the stack and the focus memory hold plain pointers to screens, so they must let go of these
// before the package's memory does.
void CeScreens::ForgetPackage(const CePackage* package)
{
    for (CeScreen& screen : CeList(package->m_pScreens))
    {
        Remove(&screen);
        if (RememberedFocus* const focus = FindRemembered(&screen))
            s_lstFocus.Remove(focus);
    }
}

std::span<CeActiveScreen> CeScreens::GetActive()
{
    // The span looks straight into the array: entries shift and its length goes stale once a
    // screen is inserted or removed.
    return { s_active, s_active + s_activeCount };
}

CeActiveScreen* CeScreens::FindActive(const CeScreen* screen)
{
    for (CeActiveScreen& entry : GetActive())
        if (entry.m_pScreen == screen)
            return &entry;
    return nullptr;
}

CeButton* CeScreens::FindFirstFocus(const CeScreen& screen, bool returning)
{
    // The remembered button is matched by name and must be focusable now; otherwise the search
    // starts from the default one.
    if (const RememberedFocus* const focus = returning ? FindRemembered(&screen) : nullptr)
        for (CeButton& button : CeList(screen.m_pButtons))
            if (button.m_name == focus->m_buttonName && button.m_focusable)
                return &button;
    // Failures hold for one search only, since buttons may have become focusable since.
    s_lstFutile.RemoveAll();
    return FindFocusable(screen.m_pDefaultFocus, nullptr, 0);
}

// False means that the screen is not active at the end, or that a load kept it from being touched.
bool CeFrontEndMgr::DisplayScreen(CeScreen* screen, int priority, bool alternativeIntro)
{
    if (!screen || g_frontEnd.m_busy)
        return false;
    CeInput::ForgetPointerFocus();
    const CeCurrentScope current(screen, g_frontEnd.m_pCurrentMovie);
    // A screen shown again is taken out first, so it can't be in the stack twice, moves to its new
    // place and frees its slot before the limit is checked.
    Remove(screen);
    if (s_activeCount == MaxActiveScreens)
    {
        LogHook("Screen %s is not displayed: %d screens are active\n", screen->GetName(), MaxActiveScreens);
        return false;
    }
    Insert(screen, priority);
    screen->m_flags &= ~(CeScreen::INPUT_SUSPENDED | CeScreen::NO_INPUT);
    StartMovies(screen, alternativeIntro);
    if (!IsScreenActive(screen))
        return false;

    // Follows the movies, whose first keys may change what is focusable. The flag for the
    // alternative intro also asks for the remembered focus.
    SetFocus(screen, CeScreens::FindFirstFocus(*screen, alternativeIntro));
    for (CeButton& button : CeList(screen->m_pButtons))
        CeInput::ShowDisabled(&button, screen);
    ResolveGameLinks(screen->m_pGameLinks);
    ResolveGameLinks(screen->GetPackage()->m_pGameLinks);
    return true;
}

void CeFrontEndMgr::CloseScreen(CeScreen* screen)
{
    // With a closing movie the screen stays in the stack while it plays, and closing it again in
    // that time does not restart the movie.
    if (g_frontEnd.m_busy || !IsScreenActive(screen))
        return;
    if (!screen->m_pCloseMovie)
        Remove(screen);
    else if (!IsMoviePlaying(screen->m_pCloseMovie))
        PlayMovie(screen->m_pCloseMovie, CE_PLAY_ONCE, 0, screen->m_flags != 0, screen);
}

void CeFrontEndMgr::RemoveScreen(CeScreen* screen)
{
    // During a load an active screen stays, but one that is not active still has its movies
    // finished.
    if (screen && !(g_frontEnd.m_busy && IsScreenActive(screen)))
        Remove(screen);
}

bool CeFrontEndMgr::IsScreenActive(const CeScreen* screen)
{
    return CeScreens::FindActive(screen);
}

// Searches from the top down and passes over screens with neither a default focus nor a back
// movie, so a plain overlay leaves the input to the screen below.
CeScreen* CeFrontEndMgr::FindTopInputScreen()
{
    for (const CeActiveScreen& entry : CeScreens::GetActive() | std::views::reverse)
        if (entry.m_pScreen->m_pDefaultFocus || entry.m_pScreen->m_pBackMovie)
            return entry.m_pScreen;
    return nullptr;
}

CeButton* CeFrontEndMgr::GetFocus(const CeScreen* screen)
{
    const CeActiveScreen* const entry = CeScreens::FindActive(screen);
    return entry ? entry->m_pFocus : nullptr;
}

void CeFrontEndMgr::RememberFocus(const CeButton* button)
{
    if (!button)
        return;
    // One entry per screen, moved to the front when renewed. Only a new screen can push out the
    // last entry, the one renewed longest ago, once there are 20.
    if (RememberedFocus* const former = FindRemembered(g_frontEnd.m_pCurrentScreen))
        s_lstFocus.Remove(former);
    else if (s_lstFocus.GetCount() == RememberedScreens)
        s_lstFocus.Remove(s_lstFocus.GetLast());
    s_lstFocus.PushFront({ g_frontEnd.m_pCurrentScreen, button->m_name });
}
