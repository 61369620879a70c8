// The focus, and how keys, sticks and the pointer move it and press its button.
#include "CeFrontEndLocal.h"

#include "Base/Utils.h"
#include "GameSys/Input.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "ceFrontEnd/CeMath.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <optional>
#include <ranges>

namespace
{
// Wait between a hold link's first firing and its second. From then on the link may fire on every
// frame in which navigation runs.
constexpr int RepeatDelay = 300; // in milliseconds
constexpr float StickThreshold = 0.3f;
constexpr float StickDeadZoneSquared = 0.18f;

struct StickAxes
{
    int m_up; // actions
    int m_right;
};
constexpr StickAxes LeftStick = { ACTION_MENU_LEFT_STICK_Y, ACTION_MENU_LEFT_STICK_X };
constexpr StickAxes RightStick = { ACTION_MENU_RIGHT_STICK_Y, ACTION_MENU_RIGHT_STICK_X };

// ReadCodes overwrites the bit of each code listed here, so the stick can add its own codes only
// after this table has been read.
constexpr struct
{
    CeInputCode m_code;
    int m_action;
} ActionCodes[] = {
    { CE_INPUT_UP, ACTION_MENU_UP },
    { CE_INPUT_DOWN, ACTION_MENU_DOWN },
    { CE_INPUT_LEFT, ACTION_MENU_LEFT },
    { CE_INPUT_RIGHT, ACTION_MENU_RIGHT },
    { CE_INPUT_HOLD_UP, ACTION_MENU_HOLD_UP },
    { CE_INPUT_HOLD_DOWN, ACTION_MENU_HOLD_DOWN },
    { CE_INPUT_HOLD_LEFT, ACTION_MENU_HOLD_LEFT },
    { CE_INPUT_HOLD_RIGHT, ACTION_MENU_HOLD_RIGHT },
    { CE_INPUT_ACCEPT, ACTION_MENU_ACCEPT },
    { CE_INPUT_PAD_Y, ACTION_MENU_PAD_Y },
    { CE_INPUT_PAD_X, ACTION_MENU_PAD_X },
    { CE_INPUT_BACK, ACTION_MENU_BACK },
    { CE_INPUT_START, ACTION_MENU_START },
    { CE_INPUT_HOLD_ACCEPT, ACTION_MENU_HOLD_ACCEPT },
    { CE_INPUT_LEFT_SHOULDER, ACTION_MENU_LEFT_SHOULDER },
    { CE_INPUT_RIGHT_SHOULDER, ACTION_MENU_RIGHT_SHOULDER },
};

// Its buttons and movies may have been unloaded since: they are only compared.
struct Navigation
{
    std::bitset<CE_INPUT_CODE_COUNT> m_codes; // of this frame
    bool m_stickLeaned[4];                    // up, down, left, right
    // The hold code whose countdown runs, or -1 for none. The countdown has no meaning without it.
    int m_repeatCode = -1;
    int m_repeatCountdown;
    // Code of the link that fired last. FireLink compares it to tell a first firing from a repeat,
    // and Navigate sets it to 0 once nothing fires or waits.
    int m_lastCode = -1;
    CeMovie* m_pBlockingMovie; // no input while it plays
    CeMovie* m_pPressedMovie;  // no navigation while it plays
} s_navigation;

struct Pointer
{
    CeButton* m_pUnder;    // since it last moved
    CeButton* m_pLastLeft; // for no other button
    CeButton* m_pFocused;  // by it
    // Set by Reset and used up by the next hit test, which then finds nothing and leaves the other
    // fields alone.
    bool m_skipsHitTest;

    // Of this frame.
    CeButton* m_pHovered;
    bool m_hasLeft;
    bool m_clicked;
} s_pointer;

// Rebuilds the codes from the actions, then adds the left stick as a second direction pad. The
// stick sets bits but clears none, so a pressed key survives a resting stick.
void ReadCodes()
{
    auto& codes = s_navigation.m_codes;
    codes.reset();
    for (const auto& [code, action] : ActionCodes)
        codes[code] = Input::IsActionPressed(action);

    const float up = Input::GetActionAxis(LeftStick.m_up);
    const float right = Input::GetActionAxis(LeftStick.m_right);
    // Same order as the direction codes, because the index is added to CE_INPUT_UP or
    // CE_INPUT_HOLD_UP below. Both groups must stay consecutive as up, down, left, right.
    const float leans[] = { up, -up, -right, right };
    for (int i = 0; i < 4; ++i)
    {
        // A stick pushed to 0.5 upwards gives CE_INPUT_UP in the first frame and CE_INPUT_HOLD_UP
        // in those that follow. A diagonal can set two codes at once.
        const bool isLeaning = leans[i] > StickThreshold;
        const bool wasLeaning = std::exchange(s_navigation.m_stickLeaned[i], isLeaning);
        if (isLeaning)
            codes.set((wasLeaning ? CE_INPUT_HOLD_UP : CE_INPUT_UP) + i);
    }
}

// The range check comes first because indexing a bitset outside its size is undefined, and a
// link's code need not have a bit.
bool IsSet(int code)
{
    return code >= 0 && code < CE_INPUT_CODE_COUNT && s_navigation.m_codes[code];
}

bool IsStickCode(int code)
{
    return code >= CE_INPUT_LEFT_STICK && code <= CE_INPUT_RIGHT_STICK_STAY;
}

bool IsExtraCode(int code)
{
    return code >= CE_INPUT_FIRST_EXTRA && code <= CE_INPUT_LAST_EXTRA;
}

const CeNavLink* FindLink(Ptr32<CeNavLink> first, CeInputCode code)
{
    for (const CeNavLink& link : CeList(first))
        if (link.m_code == code)
            return &link;
    return nullptr;
}

// Compares addresses without reading through the wanted pointer, so a button that has been
// unloaded may be passed. Null gives false.
bool HasButton(const CeScreen& screen, const CeButton* wanted)
{
    for (const CeButton& button : CeList(screen.m_pButtons))
        if (&button == wanted)
            return true;
    return false;
}

// Goes from the last active entry to the first and takes the first screen that has something to
// operate. One with NO_INPUT is passed over, so a screen before it in the list can still get the
// input.
CeScreen* FindInputScreen()
{
    for (const CeActiveScreen& entry : CeScreens::GetActive() | std::views::reverse)
    {
        CeScreen* const screen = entry.m_pScreen;
        if ((screen->m_pDefaultFocus || screen->m_pBackMovie || screen->m_pLinks) &&
            !(screen->m_flags & CeScreen::NO_INPUT))
            return screen;
    }
    return nullptr;
}

void PlayPressed(CeMovie* movie, CeScreen* screen)
{
    if (!movie)
        return;
    s_navigation.m_pPressedMovie = movie;
    CeFrontEndMgr::PlayMovie(movie, CE_PLAY_ONCE, 0, false, screen);
}

// Passes over disabled buttons. A way that is longer than the screen has buttons runs in a ring.
CeButton* FollowLink(const CeScreen& screen, const CeNavLink& link)
{
    CeButton* target = link.m_pTarget;
    // The buttons merely count the steps. With three buttons and a link to B, where disabled B and
    // C point at each other, the steps test B, C and B again, then give up with null, and the
    // focus stays.
    for ([[maybe_unused]] const CeButton& button : CeList(screen.m_pButtons))
    {
        if (!target || target->m_focusable)
            return target;
        // Goes on in the same direction: a disabled button is left by its own link for the code
        // that led to it.
        const CeNavLink* const onward = FindLink(target->m_pLinks, link.m_code);
        target = onward ? onward->m_pTarget.Get() : nullptr;
    }
    return nullptr;
}

// Moves the focus, plays the link's movie and arms the repeat. A link may have a target, a movie
// or both.
void FireLink(CeScreen* screen, const CeNavLink& link)
{
    if (CeButton* const target = FollowLink(*screen, link))
        CeFrontEndMgr::SetFocus(screen, target);
    // The movie of an accept link stops all input until it ends. Those of other links stop
    // navigation alone, and the accept key still gets through.
    if (link.m_pMovie && link.m_code == CE_INPUT_ACCEPT)
        s_navigation.m_pBlockingMovie = link.m_pMovie;
    PlayPressed(link.m_pMovie, screen);

    const bool isHeld = link.m_code >= CE_INPUT_HOLD_UP && link.m_code <= CE_INPUT_HOLD_RIGHT;
    s_navigation.m_repeatCode = -1;
    // Only the first firing starts the countdown. Holding down fires at once, then after 300 ms;
    // that second time the code equals m_lastCode, so no new wait is set and the following frames
    // fire freely.
    if (isHeld && link.m_code != s_navigation.m_lastCode)
    {
        s_navigation.m_repeatCode = link.m_code;
        s_navigation.m_repeatCountdown = RepeatDelay;
    }
    s_navigation.m_lastCode = link.m_code;
}

// Each call takes the frame's time off the countdown, so this is more than a query. Letting go of
// the code drops the countdown to 0, and the next hold fires without waiting.
bool WaitsForRepeat(const CeNavLink& link, int milliseconds)
{
    if (link.m_code != s_navigation.m_repeatCode)
        return false;
    int& countdown = s_navigation.m_repeatCountdown;
    countdown = IsSet(link.m_code) ? std::max(countdown - milliseconds, 0) : 0;
    return countdown > 0;
}

// Gathers what one frame needs from the focused button's links and then the screen's. The first
// link that fires ends both scans, so a button's link outranks the screen's for the same code. The
// flags may then be incomplete, which does no harm as Navigate returns after firing.
struct LinkScan
{
    const CeNavLink* m_pFiring;
    bool m_hasStickLinks;
    bool m_hasExtraLinks;
    bool m_repeatPending;

    void Scan(Ptr32<CeNavLink> first, int milliseconds)
    {
        for (const CeNavLink& link : CeList(first))
        {
            if (m_pFiring)
                return;
            if (IsStickCode(link.m_code))
                m_hasStickLinks = true;
            else if (IsExtraCode(link.m_code))
                m_hasExtraLinks = true;
            else if (WaitsForRepeat(link, milliseconds))
                m_repeatPending = true;
            else if (IsSet(link.m_code))
                m_pFiring = &link;
        }
    }
};

// How far the link's stick points away from it, in degrees; nothing while the stick rests.
std::optional<float> GetStickDeviation(const CeNavLink& link)
{
    const bool isLeft = link.m_code == CE_INPUT_LEFT_STICK || link.m_code == CE_INPUT_LEFT_STICK_STAY;
    const StickAxes& stick = isLeft ? LeftStick : RightStick;
    const float up = Input::GetActionAxis(stick.m_up);
    const float right = Input::GetActionAxis(stick.m_right);
    if (up * up + right * right < StickDeadZoneSquared)
        return std::nullopt;
    // Angles start at up and grow clockwise, so right is 90. With the stick at 10 and the link at
    // 350 the difference of -340 wraps to 20; the other way round 340 becomes 20 through the
    // minimum.
    const float difference = WrapAngle360(std::atan2(right, up) * RadiansToDegrees - link.m_angle);
    return std::min(difference, 360 - difference);
}

// Picks the link of the given button whose angle lies nearest to the stick, the earlier one on a
// tie. The caller must have checked that the screen is active, since its entry is used without a
// test.
bool NavigateByStick(CeScreen* screen, CeButton* from)
{
    const CeNavLink* winner = nullptr;
    float least = 360;
    bool focusStays = false;
    for (const CeNavLink& link : CeList(from->m_pLinks))
    {
        if (!IsStickCode(link.m_code) || !link.m_pTarget || !link.m_pTarget->m_focusable)
            continue;
        // Relies on both STAY codes coming after both plain stick codes in the enum.
        focusStays |= link.m_code >= CE_INPUT_LEFT_STICK_STAY;
        if (const std::optional<float> deviation = GetStickDeviation(link); deviation && *deviation < least)
        {
            least = *deviation;
            winner = &link;
        }
    }

    CeActiveScreen* const entry = CeScreens::FindActive(screen);
    CeButton* const focus = entry->m_pFocus;
    // With the stick at rest, a STAY link keeps the present focus; without one the focus goes back
    // to the button that steering started from.
    CeButton* const target = winner ? winner->m_pTarget.Get() : focusStays && focus ? focus : from;
    // A target without links could not steer any further. Remembering the starting button lets the
    // next frame steer by its links again; Navigate clears the field each time, so it has to be
    // set anew.
    if (!target->m_pLinks)
        entry->m_pAnalogReturn = from;
    CeFrontEndMgr::SetFocus(screen, target);
    if (winner)
        PlayPressed(winner->m_pMovie, screen);
    // A focus that stays where it is leaves the frame to the accept key.
    return target != focus || (winner && winner->m_pMovie);
}

// Returns true whenever there is a focus, even if no extra code is set, and UpdateInput then
// leaves out the accept key for this frame.
bool NavigateByExtraCodes(CeScreen* screen)
{
    const CeButton* const focus = CeFrontEndMgr::GetFocus(screen);
    if (!focus)
        return false;
    for (const CeNavLink& link : CeList(focus->m_pLinks))
        if (IsExtraCode(link.m_code) && IsSet(link.m_code))
        {
            PlayPressed(link.m_pMovie, screen);
            break;
        }
    return true;
}

void FollowPointer(CeScreen* screen)
{
    // The hit test covers the buttons of all shown screens, so the hovered one may belong to
    // another screen than this.
    CeButton* const hovered = HasButton(*screen, s_pointer.m_pHovered) ? s_pointer.m_pHovered : nullptr;
    // A click becomes the accept key over one of this screen's buttons, or anywhere if the screen
    // has an accept link of its own.
    if (s_pointer.m_clicked && (hovered || FindLink(screen->m_pLinks, CE_INPUT_ACCEPT)))
        s_navigation.m_codes.set(CE_INPUT_ACCEPT);
    if (!hovered || hovered == s_pointer.m_pFocused)
        return;
    // SetFocus is tested first so that it runs without a hook too. It also forgets the pointer's
    // focus on a change, which is why m_pFocused is written afterwards.
    if (const auto onFocus = g_frontEnd.m_hooks.m_pfnPointerFocus;
        CeFrontEndMgr::SetFocus(screen, hovered) && onFocus)
        onFocus(hovered, screen);
    s_pointer.m_pFocused = hovered;
}

// True when it has acted.
bool Navigate(CeScreen* screen, int milliseconds)
{
    if (CeFrontEndMgr::GetFocus(screen))
        FollowPointer(screen);
    CeActiveScreen* const entry = CeScreens::FindActive(screen);
    if (!entry)
        return true; // the new focus has closed it
    // Taken out of the entry so that it serves a single frame unless NavigateByStick stores it
    // again.
    CeButton* const analogReturn = std::exchange(entry->m_pAnalogReturn, nullptr);
    CeButton* const focus = entry->m_pFocus;

    LinkScan scan = {};
    if (focus)
        scan.Scan(focus->m_pLinks, milliseconds);
    scan.Scan(screen->m_pLinks, milliseconds);
    if (scan.m_pFiring)
    {
        FireLink(screen, *scan.m_pFiring);
        return true;
    }
    // Nothing fired and no repeat is pending, so the next hold counts as a first firing and gets
    // the full delay.
    if (!scan.m_repeatPending)
        s_navigation.m_lastCode = 0;

    // A remembered starting button goes before the focus, and needs no stick links found in this
    // scan.
    CeButton* const stickFrom = analogReturn ? analogReturn : scan.m_hasStickLinks ? focus : nullptr;
    if (stickFrom && NavigateByStick(screen, stickFrom))
        return true;
    return scan.m_hasExtraLinks && NavigateByExtraCodes(screen);
}

void PressFocusedButton(CeScreen* screen)
{
    const CeButton* const button = CeFrontEndMgr::GetFocus(screen);
    if (!button || !button->m_focusable || !button->m_pPressMovie)
        return;
    // Jumps a link's movie that is still running to its end before the press movie starts.
    if (CePlayingMovie* const pressed = CeFrontEndMgr::FindPlayingMovie(s_navigation.m_pPressedMovie))
        pressed->m_time = pressed->m_pMovie->GetLength();
    s_navigation.m_pBlockingMovie = button->m_pPressMovie;
    if (CePlayingMovie* const playing = CeFrontEndMgr::FindPlayingMovie(button->m_pPressMovie))
        CeMovies::Restart(playing, CE_PLAY_ONCE, screen);
    else
        CeFrontEndMgr::PlayMovie(button->m_pPressMovie, CE_PLAY_ONCE, 0, false, screen);
}

// The pointer takes the focus away when it leaves a button; it, or a direction, brings it back.
bool LoseOrRegainFocus(CeScreen* screen)
{
    // The focus is lost only if it is on the very button the pointer left. One that the keys have
    // moved elsewhere stays.
    if (const CeButton* const focus = CeFrontEndMgr::GetFocus(screen))
        return s_pointer.m_hasLeft && focus == s_pointer.m_pLastLeft &&
               CeFrontEndMgr::SetFocus(screen, nullptr);
    if (HasButton(*screen, s_pointer.m_pHovered))
        return CeFrontEndMgr::SetFocus(screen, s_pointer.m_pHovered);
    // Fresh presses count here, held directions do not. The true result ends the frame's input, so
    // the press that brings the focus back does not also move it.
    if (!IsSet(CE_INPUT_UP) && !IsSet(CE_INPUT_DOWN) && !IsSet(CE_INPUT_LEFT) && !IsSet(CE_INPUT_RIGHT))
        return false;
    // Since then the pointer may have left a button of another screen.
    const bool isOwn = HasButton(*screen, s_pointer.m_pLastLeft);
    return CeFrontEndMgr::SetFocus(screen,
                                   isOwn ? s_pointer.m_pLastLeft : CeScreens::FindFirstFocus(*screen, false));
}

// False when the screen takes no more input in this frame.
bool UpdateFocus(CeScreen* screen)
{
    for (CeButton& button : CeList(screen->m_pButtons))
        CeInput::ShowDisabled(&button, screen);
    CeButton* const focus = CeFrontEndMgr::GetFocus(screen);
    // Only the focus movie fades; the entry keeps its focus. Once the flag is gone, the SetFocus
    // call below fades the movie in again.
    if (screen->m_flags & CeScreen::INPUT_SUSPENDED)
    {
        if (focus)
            CeFrontEndMgr::FadeOutMovie(focus->m_pFocusMovie);
        return false;
    }
    CeFrontEndMgr::SetFocus(screen, focus);
    return !LoseOrRegainFocus(screen) && !CeFrontEndMgr::FindPlayingMovie(screen->m_pCloseMovie);
}

// Walks the outline upper right, lower right, lower left, upper left and rejects a point on the
// outer side of an edge. For an edge from (10, 0) to (10, 10), x = 12 at y = 5 gives 20 and is
// outside, x = 5 gives -50 and is inside. Points on an edge count as inside.
bool Contains(const CeRecordedButton& button, float x, float y)
{
    constexpr int Outline[] = { 0, 1, 3, 2, 0 };
    for (int i = 0; i < 4; ++i)
    {
        const auto& from = button.m_corners[Outline[i]];
        const auto& to = button.m_corners[Outline[i + 1]];
        if ((x - from.x) * (to.y - from.y) - (y - from.y) * (to.x - from.x) > 0)
            return false;
    }
    return true;
}

// Each share is the distance from the centre over the full size: 50 pixels right of the centre of
// a 200 pixel wide button gives 0.25. A size of 0 gives no tilt instead of a division by zero.
Quat GetTilt(const CeRecordedButton& button, float x, float y)
{
    const auto& [upperRight, lowerRight, upperLeft, lowerLeft] = button.m_corners;
    const float top = (upperLeft.y + upperRight.y) / 2;
    const float bottom = (lowerLeft.y + lowerRight.y) / 2;
    const float centre = (upperLeft.x + upperRight.x + lowerLeft.x + lowerRight.x) / 4;
    const auto share = [](float distance, float size)
    { return size != 0 ? std::clamp(distance / size, -1.0f, 1.0f) : 0; };
    return CeMath::FromEuler(
        { share(y - (top + bottom) / 2, bottom - top), share(x - centre, upperRight.x - upperLeft.x), 0 });
}
}

void CeInput::Reset()
{
    s_navigation = {};
    s_pointer = { .m_skipsHitTest = true };
}

void CeInput::ForgetPointerFocus()
{
    s_pointer.m_pFocused = nullptr;
}

// Has to come after UpdateInput, which reads these three. The hit test sets m_pHovered only on a
// move or click, so without this an old hover would keep taking the focus.
void CeInput::EndFrame()
{
    s_pointer.m_pHovered = nullptr;
    s_pointer.m_hasLeft = s_pointer.m_clicked = false;
}

void CeInput::ShowDisabled(CeButton* button, CeScreen* screen)
{
    CeMovie* const movie = button->m_pDisabledMovie;
    // Stores the new state while comparing it with the old, so the movie is touched only when the
    // button changes between enabled and disabled.
    if (!movie || std::exchange(button->m_shownFocusable, button->m_focusable) == button->m_focusable)
        return;
    if (!button->m_focusable)
        CeFrontEndMgr::PlayAtFullWeight(movie, screen);
    else if (CePlayingMovie* const playing = CeFrontEndMgr::FindPlayingMovie(movie))
    {
        playing->m_state = CE_HELD;
        playing->m_fadeSpeed = 1;
    }
}

// True only if the focus changed; false also when the screen is not active. A null button clears
// the focus.
bool CeFrontEndMgr::SetFocus(CeScreen* screen, CeButton* button)
{
    CeActiveScreen* const entry = CeScreens::FindActive(screen);
    if (!entry)
        return false;
    const CeButton* const former = std::exchange(entry->m_pFocus, button);
    if (former != button)
    {
        CeInput::ForgetPointerFocus(); // or a click on that one would press this one
        if (former)
            FadeOutMovie(former->m_pFocusMovie);
    }
    // Runs for an unchanged focus as well, which UpdateFocus relies on in each frame.
    if (button && button->m_pFocusMovie)
        FadeInMovie(button->m_pFocusMovie, screen, button->m_pFocusMovie->m_fadeInTime);
    return former != button;
}

void CeFrontEndMgr::UpdateInput(int milliseconds)
{
    // Read even when no screen takes input, so that m_stickLeaned keeps up and a stick held since
    // earlier does not look freshly pushed.
    ReadCodes();
    CeScreen* const screen = FindInputScreen();
    Input::SetFrontEndTakesInput(screen);
    if (screen && !UpdateFocus(screen))
        return;

    // Done before the tests below, so a movie that has ended frees the input in this same frame.
    for (CeMovie** movie : { &s_navigation.m_pBlockingMovie, &s_navigation.m_pPressedMovie })
        if (!IsMoviePlaying(*movie))
            *movie = nullptr;
    if (!screen || s_navigation.m_pBlockingMovie)
        return;

    // While a pressed movie plays, the back key and Navigate are skipped. The accept key is still
    // handled, but a click is not, as FollowPointer is what turns it into that key.
    if (!s_navigation.m_pPressedMovie)
    {
        if (screen->m_pBackMovie && IsSet(CE_INPUT_BACK))
        {
            s_navigation.m_pBlockingMovie = screen->m_pBackMovie;
            PlayMovie(screen->m_pBackMovie, CE_PLAY_ONCE, 0, false, screen);
            return;
        }
        if (Navigate(screen, milliseconds))
            return;
    }
    if (IsSet(CE_INPUT_ACCEPT))
        PressFocusedButton(screen);
}

CeButton* CeFrontEndMgr::PointerHitTest(float x, float y, bool clicked, bool moved)
{
    if (std::exchange(s_pointer.m_skipsHitTest, false))
        return nullptr;
    const float height = static_cast<float>(Gfx::GetBackBufferHeight());
    const float pixelX = x * static_cast<float>(Gfx::GetBackBufferWidth());
    // x and y are fractions of the back buffer, and y is scaled about the middle for aspects other
    // than 16:9. With 4:3 and a height of 768 the factor is 0.75, so y = 0 gives 96 and y = 1
    // gives 672.
    const float pixelY = (y - 0.5f) * height * Gfx::GetAspectRatio() / (16.0f / 9) + height / 2;

    CeButton* hit = nullptr;
    // The last shown button under the pointer wins. There is no early exit, because the buttons
    // that are not hit need their tilt put back.
    for (const CeRecordedButton& shown : CeFrontEndRender::GetShownButtons())
    {
        CeButton* const button = shown.m_pButton;
        const bool isInside = Contains(shown, pixelX, pixelY);
        if (isInside)
            hit = button;
        if (button->m_flags & CeButton::TiltsFirstChild && button->m_pChild)
            button->m_pChild->m_rotation = isInside ? GetTilt(shown, pixelX, pixelY) : QuatIdentity;
    }

    if (clicked || moved)
    {
        // Going straight from one button to another is not leaving. m_pUnder must be read here
        // before it is overwritten below.
        s_pointer.m_hasLeft = s_pointer.m_pUnder && !hit;
        if (s_pointer.m_hasLeft)
            s_pointer.m_pLastLeft = s_pointer.m_pUnder;
        s_pointer.m_pUnder = s_pointer.m_pHovered = hit;
    }
    s_pointer.m_clicked = clicked;
    return hit;
}
