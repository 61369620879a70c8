/*
 * Plays movies and offers points of interest as the hero walks into regions. Once created, a
 * region runs the base update in its own Update and then acts on m_inside. Point-of-interest
 * regions share one request slot on the player, and s_offering names its latest holder, so a
 * region that ends late doesn't wipe a newer offer. Sting cameras start a movie, poll it until it
 * ends, and then hold back until the wish to start has lapsed once.
 */
#include "Region/CameraRegions.h"

#include "Base/Utils.h"
#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "Npc/FriendMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMovies.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"

#include <utility>

namespace
{
GDBHandle s_offering; // the region whose point of interest the hero was offered last

void PlayIconMovie(bool on)
{
    PlayRegionMovie(CeFrontEndMgr::FindMovieAndBind(on ? "StingIconOn" : "StingIconOff"), MovieWithListener);
}

// Plays a movie at the first entry, or at each.
struct PlayMovieRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:PlayMovieRegion", REGIONS_PLAY_MOVIE, SERVES_SET_TRIGGER };

    NameKey m_movie;
    bool m_repeats = false;
    bool m_looped = false;
    bool m_played = false;

    bool Init(const NamedData& node)
    {
        m_movie = node.GetStringText("Movie");
        m_repeats = node.GetFloat("RepeatTrigger") != 0;
        m_looped = node.GetFloat("LoopedMovie") != 0;
        return true;
    }

    void Update()
    {
        BaseRegion::Update();
        // While a repeating region is empty, this rearms it for the next entry. Without m_repeats
        // nothing clears m_played, so the movie is started a single time.
        if (!m_inside && m_repeats)
            m_played = false;
        if (!m_inside || std::exchange(m_played, true))
            return;
        CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(m_movie.GetText());
        if (!m_repeats || !CeFrontEndMgr::IsMoviePlaying(movie))
            PlayRegionMovie(movie, m_looped ? MovieLooped : MovieWithListener);
    }

    void Term() { CeFrontEndMgr::StopMovie(CeFrontEndMgr::FindMovie(m_movie.GetText())); }
};
}

bool POICameraRegion::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<POICameraRegion>(node, out);
}

bool POICameraRegion::Init(const NamedData& node)
{
    m_poiName = ReadName(node, "POIPosition");
    CopyText(m_poiText, node.GetText("POIText"));
    m_fieldOfView = node.GetFloat("FieldOfView") * DegreesToRadians;
    m_duration = node.GetFloat("Duration");
    return true;
}

void POICameraRegion::PostCreate()
{
    if (!m_poiName.IsNone())
        GetCreationTransform(m_poiName, &m_poiPosition);
}

void POICameraRegion::Update()
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    BaseRegion::Update();
    // m_active takes on m_inside and the exchange yields the value of the last step, so only a
    // change from false to true opens an offer. Staying inside after the offer has run out doesn't
    // open a second one.
    if (!std::exchange(m_active, m_inside) && m_inside)
        BeginOffer(*player);
    // With a duration of 5, an offer made at 100 ends at the first update past 105, or sooner if
    // the hero leaves.
    if (m_endTime != NoOffer && (!m_inside || g_gameClock.m_totalSeconds > m_endTime))
        EndOffer(*player);
    // The look is still watched after the offer has run out, as long as no other region holds the
    // player's request.
    if (m_active && (!player->m_poi.m_requested || s_offering.m_id == m_handle.m_id))
        WatchTheLook();
}

void POICameraRegion::Term()
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (player && m_endTime != NoOffer)
        EndOffer(*player);
}

void POICameraRegion::BeginOffer(Player& player)
{
    constexpr int IconPriority = 10;
    player.m_poi = { true, m_poiPosition, m_fieldOfView };
    s_offering = m_handle;
    if (CeScreen* const screen = CeFrontEndMgr::FindScreen("StingIconScreen");
        !CeFrontEndMgr::IsScreenActive(screen))
        CeFrontEndMgr::DisplayScreen(screen, IconPriority);
    PlayIconMovie(true);
    m_textShown = false;
    m_endTime = g_gameClock.m_totalSeconds + m_duration;
}

void POICameraRegion::EndOffer(Player& player)
{
    // The offer is closed before its holder is checked. If a newer region has since taken the
    // player's m_poi, the icon and that request stay as they are.
    m_endTime = NoOffer;
    if (s_offering.m_id != m_handle.m_id)
        return;
    PlayIconMovie(false);
    player.m_poi = {};
}

void POICameraRegion::WatchTheLook()
{
    constexpr float TextSeconds = 4;
    if (CameraMgr::IsPlayerLookingAt())
    {
        m_lookedAt = true;
        // The text isn't shown again while m_textShown is set. A new offer clears it, and so does
        // looking away once no information text is on screen.
        if (*m_poiText && !std::exchange(m_textShown, true))
            OnScreenText::ShowObjective(OnScreenText::INFORMATION, m_poiText, TextSeconds);
    }
    else if (!OnScreenText::IsShown(OnScreenText::INFORMATION))
        m_textShown = false;
}

bool StingCamera::Create(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<StingCamera>(node, out);
}

bool StingCamera::Init(const NamedData& node)
{
    m_movie = ReadName(node, "Movie");
    m_updateListener = node.GetFloat("UpdateListener") != 0;
    m_interruptCombat = node.GetFloat("InterruptCombat") != 0;
    m_optionallyActivated = node.GetFloat("OptionallyActivated") != 0;
    m_firesAtEntry = false; // in a fight it waits
    return true;
}

void StingCamera::Update()
{
    BaseRegion::Update();
    m_hasLeft = false;              // only a sting that has played spends it
    if (RegionMgr::IsDashProbeOn()) // it lets nobody in: that is no exit
        return;
    // A playing sting does nothing but wait for its movie to end. Afterwards m_waitForExit bars a
    // new start until WantsToStart has been false for a step, because the hero left or, without
    // m_interruptCombat, because he is dead or targeted.
    if (m_playing)
    {
        if (!CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(m_movie.GetText())))
            Finish();
    }
    else if (!WantsToStart())
        m_waitForExit = false;
    else if (!m_waitForExit)
        Start();
}

bool StingCamera::WantsToStart() const
{
    if (!m_inside && !m_startRequested)
        return false;
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    return m_interruptCombat || !player ||
           !(player->m_dead || FriendMgr::IsTargetOfAnyNPC(&player->m_handle));
}

void StingCamera::Start()
{
    // The request is spent before the movie is looked up, so one for a movie that can't be found
    // isn't tried again.
    m_startRequested = false;
    CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(m_movie.GetText());
    if (!movie)
        return;
    m_playing = true;
    if (m_inside)
        NoteFired();
    // A movie that is already running is adopted rather than restarted, and Finish follows when it
    // ends.
    if (!CeFrontEndMgr::IsMoviePlaying(movie))
        PlayRegionMovie(movie, m_updateListener ? MovieWithListener : MovieOnce);
    ShowIcon(true);
}

void StingCamera::Finish()
{
    m_playing = false;
    m_waitForExit = true;
    m_inside = false;
    ShowIcon(false);
    if (m_triggerOnce)
        Remove();
}

void StingCamera::Term()
{
    if (m_playing)
        ShowIcon(false);
}

void StingCamera::ShowIcon(bool on) const
{
    if (!m_optionallyActivated)
        return;
    PlayIconMovie(on);
    if (Player* const player = PlayerMgr::GetCurrentPlayer())
        player->m_stingIconShown = on;
}

void StingCamera::DebugDraw() const
{
    BaseRegion::DebugDraw();
    if (!SpPortalMgr::m_bShowCameraCell)
        return;
    const int cell = SpPortalMgr::GetObjectCell(&m_handle);
    const char* const name = SpPortalMgr::GetCellName(cell);
    DebugPrint3D(GetPosition() + WorldUp, "Sting Cam cell = %d (%s)", cell, name ? name : "");
}

bool CreatePlayMovieRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<PlayMovieRegion>(node, out);
}
