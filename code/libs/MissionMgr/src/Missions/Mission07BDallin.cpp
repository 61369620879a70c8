/*
 * Runs Dallin as a state machine of his own beside the mission's. StartCompanion puts it in Idle,
 * from where it passes through Active to GotoPosition, which sends him to the current area's place
 * while the hero may watch a movie and is then put in position, and on to ShootTarget, where he
 * holds cover and fights. The states keep nothing themselves: flags, times and the target position
 * are in Mission07BRecord, and m_stateTime is restarted by several states, each for its own wait.
 * On his arrival the mission itself is moved to M07B_STATE_COMBAT.
 */
#include "Camera/CameraMgr.h"
#include "Mission07B.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeTrack.h"

namespace
{
constexpr float CoverSearch = 10;

Mission07BRecord& Of(void* owner)
{
    // StartCompanion stores the owner as a MissionRecord pointer, so the void pointer has to go
    // back through that type before the step down to the derived record.
    return *static_cast<Mission07BRecord*>(static_cast<MissionRecord*>(owner));
}

int StateIdle(void* owner, std::int32_t phase)
{
    Mission07BRecord& mission = Of(owner);
    if (phase == STATE_ENTER)
        mission.m_stateTime = UnscaledNow();
    // Leaves on the first update whose clock is past the time of entry. Once he is across, GetArea
    // is null and he stays here.
    if (phase == STATE_UPDATE && UnscaledNow() > mission.m_stateTime && mission.GetArea())
        mission.SetCompanionState(DallinState::Active);
    return 0;
}

int StateActive(void* owner, std::int32_t phase)
{
    const Grimcloak2* const dallin = GetDallin();
    // Asked anew on each update, so this waits for as long as Dallin is absent or has no health.
    if (phase == STATE_UPDATE && dallin && dallin->m_health > 0)
        Of(owner).SetCompanionState(DallinState::GotoPosition);
    return 0;
}

void BeginMove(Mission07BRecord& mission, const BridgeArea& area)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    mission.m_stateTime = UnscaledNow();
    // StateGotoPosition reads these as the progress of the current move; a flag left from the last
    // area would skip its step.
    mission.m_moveStarted = mission.m_playerPlaced = mission.m_companionTeleported = false;
    if (Vec3 place; area.m_isSniping && GetLocatorPosition(area.m_pPlace, &place))
        CameraMgr::SetMissionFocus(place, 1);
    if (hero)
        hero->SetViewLimits(area.m_viewMinimum, area.m_viewMaximum, area.m_isSniping);
    // False also when the area has no movie or it doesn't start, and then WatchMovie lets the hero
    // be placed at once.
    mission.m_moviePlays = area.m_pMovie && PlayScreenMovie(area.m_pMovie);
}

void SendDallin(Mission07BRecord& mission, const BridgeArea& area, Grimcloak2& dallin)
{
    // The delay counts from BeginMove: entered at 100 with a delay of 2, the request goes out
    // once, on the first update after 102.
    if (mission.m_moveStarted || UnscaledNow() <= mission.m_stateTime + area.m_moveDelay)
        return;
    mission.m_moveStarted = true;
    if (GetLocatorPosition(area.m_pPlace, &mission.m_gotoPosition))
        dallin.RequestMoveToPos(mission.m_gotoPosition);
    KeepToCoverIn(&dallin, area.m_pTether);
}

// Half through the movie Dallin is put further on. True once it is over.
bool WatchMovie(Mission07BRecord& mission, const BridgeArea& area)
{
    constexpr int Achievement = 30;
    if (!mission.m_moviePlays)
        return true;
    CeMovie* const movie = CeFrontEndMgr::FindMovie(area.m_pMovie);
    const CePlayingMovie* const playing = movie ? CeFrontEndMgr::FindPlayingMovie(movie) : nullptr;
    // A movie that isn't found counts as over, which also keeps the next line from reading through
    // a null pointer.
    const bool isOver = !playing || playing->HasEnded();
    const bool isHalfOver = isOver || playing->m_time > movie->m_endTime / 2;
    // With an end time of 8 this happens past 4. Being over counts as half over, so the move isn't
    // lost if the movie ends between two updates; the exchange limits it to once per area.
    if (isHalfOver && area.m_pTeleport && !std::exchange(mission.m_companionTeleported, true))
        PlaceEntityAtLocator("NPC_M07b_Dallin", area.m_pTeleport);
    if (isOver)
    {
        // Later calls now return early, so the award is made once per movie.
        mission.m_moviePlays = false;
        PlayerStats::AwardAchievement(Achievement);
    }
    return isOver;
}

void PlaceHero(const BridgeArea& area)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    const PlayerState state = area.m_isSniping ? PLR_STATE_SNIPER : PLR_STATE_MOVE;
    if (hero->GetState() != state)
        hero->SetState(state);
    hero->m_sniperBlend = area.m_isSniping ? 1.0f : 0.0f;
    Vec3 position;
    if (!area.m_pHeroPlace || !GetLocatorPosition(area.m_pHeroPlace, &position))
        return;
    // Only the heading of the locator is kept: the first cross product gives a level right, the
    // second a level forward, so a tilted locator doesn't tilt the hero.
    const Vec3 right = WorldUp.Cross(GetLocatorMatrix(area.m_pHeroPlace).GetRow(2)).Normalized();
    const Vec3 forward = right.Cross(WorldUp).Normalized();
    Matrix44 matrix = MatrixIdentity;
    matrix.SetRow(0, right);
    matrix.SetRow(2, forward);
    matrix.SetTranslation(position);
    hero->m_worldMatrix = matrix;
    hero->SetFacingDirection(forward);
    hero->m_placementChanged = true;
}

int StateGotoPosition(void* owner, std::int32_t phase)
{
    constexpr float AtPlace = 3;
    Mission07BRecord& mission = Of(owner);
    const BridgeArea* const area = mission.GetArea();
    Grimcloak2* const dallin = GetDallin();
    if (phase == STATE_EXIT && dallin)
        dallin->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
    if (!area || phase == STATE_EXIT)
        return 0;
    if (phase == STATE_ENTER)
    {
        BeginMove(mission, *area);
        return 0;
    }
    if (dallin)
        SendDallin(mission, *area, *dallin);
    if (!mission.m_playerPlaced)
    {
        if (!WatchMovie(mission, *area))
            return 0;
        PlaceHero(*area);
        mission.m_playerPlaced = true;
    }
    // Until SendDallin has run, m_gotoPosition may still be the last area's place, so the distance
    // counts only after m_moveStarted.
    if (!mission.m_moveStarted || !IsFree(dallin) ||
        Distance(dallin->GetPosition(), mission.m_gotoPosition) >= AtPlace)
        return 0;
    if (mission.m_states.m_currentState != M07B_STATE_COMBAT)
        mission.m_states.SetState(M07B_STATE_COMBAT);
    dallin->RequestHoldCover(mission.m_gotoPosition, CoverSearch);
    mission.SetCompanionState(DallinState::ShootTarget);
    return 0;
}

void DrawShotInterval(Mission07BRecord& mission)
{
    mission.m_shotInterval = RandFloat(5, 10);
    mission.m_stateTime = UnscaledNow();
}

void ChooseSpell(Grimcloak2& dallin)
{
    struct Choice
    {
        SpellType m_spell;
        const char* m_pDescriptor;
    };
    constexpr Choice ignivex = { SPELL_IGNIVEX, "Ignivex_Dallin" };
    constexpr Choice dolorix = { SPELL_DOLORIX, "Dolorix_Dallin" };
    constexpr Choice torpex = { SPELL_TORPEX, "Torpex_Dallin" };
    // Repeats are the weights: remainder 0 gives Ignivex, 1 or 2 Dolorix and 3 to 5 Torpex, so
    // one, two and three chances in six.
    constexpr Choice choices[] = { ignivex, dolorix, dolorix, torpex, torpex, torpex };
    const Choice& choice = choices[rand() % std::size(choices)];
    dallin.SetAttackSpell(choice.m_spell, SpellsMgr::FindSpellData(choice.m_pDescriptor, choice.m_spell));
}

int StateShootTarget(void* owner, std::int32_t phase)
{
    // Areas count from 0, so he may be asked to raise Aegisca in the first four, but not in areas
    // 4 and 5.
    constexpr int LastShieldedArea = 3;
    Mission07BRecord& mission = Of(owner);
    Grimcloak2* const dallin = GetDallin();
    if (!dallin)
        return 0;
    if (phase == STATE_ENTER)
    {
        DrawShotInterval(mission);
        Shoot(dallin, true);
    }
    if (phase == STATE_EXIT)
        dallin->ClearScriptedRequest();
    if (phase != STATE_UPDATE || UnscaledNow() <= mission.m_stateTime + mission.m_shotInterval)
        return 0;
    const bool shields = dallin->IsActionRunning(GC2_ACTION_AEGISCA);
    // A shot under way is left to finish. The interval isn't redrawn here, so the next update asks
    // again.
    if (dallin->IsActionRunning(GC2_ACTION_SHOOTING) && !shields)
        return 0;
    if (dallin->GetState() == GC2_STATE_SCRIPTED || shields || mission.m_areaIndex > LastShieldedArea)
    {
        if (shields)
            dallin->RequestHoldCover(mission.m_gotoPosition, CoverSearch);
        ChooseSpell(*dallin);
    }
    else
        dallin->RequestAegisca();
    DrawShotInterval(mission);
    return 0;
}

// Indexed by DallinState, so the order must follow the enum; the assertion below checks only the
// count.
constexpr StateFunction States[] = { StateIdle,         StateActive,      nullptr, // he needs no target
                                     StateGotoPosition, StateShootTarget, nullptr };
static_assert(std::size(States) == static_cast<std::size_t>(DallinState::Count));
}

void Mission07BRecord::StartCompanion()
{
    // No state is current yet at -1. The machine must be filled in before SetCompanionState uses
    // it.
    m_companionState = { .m_pOwner = static_cast<MissionRecord*>(this),
                         .m_previousState = -1,
                         .m_currentState = -1,
                         .m_stateCount = std::size(States),
                         .m_pStates = States };
    SetCompanionState(DallinState::Idle);
}
