/*
 * Sends the hero in a short dash to a place that he can land on. A request is only noted in
 * s_dash; the next PlayerFlitstride::Update lays a route in fixed steps, shows him to the regions
 * along it, puts him back and takes the last place that they allow as the goal. From then on he
 * stays hidden at the start while the camera glides, until Land puts him at the goal in one move.
 * The two region lists tell where a dash may come down beyond a gap and where it may not pass.
 */
#include "Player/PlayerFlitstride.h"

#include "AnimMgr/AnimObj.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/GameGeometry.h"
#include "LevelMgr/LevelMgr.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerStats.h"
#include "Player/src/Hero.h"
#include "Player/src/PlayerDash.h"
#include "Region/RegionMgr.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace
{
constexpr float TravelSeconds = 0.3f;
constexpr float RestSeconds = 0.8f;
// A nearer goal is a refusal. So is a route without a landing, since its goal stays the start, at
// distance 0.
constexpr float ShortestDash = 1;

using RegionSet = PooledList<const BaseRegion*>;
RegionSet s_dashToRegions;
RegionSet s_noDashRegions;

struct Dash
{
    enum Phase
    {
        IDLE,
        REQUESTED,
        TRAVELLING,
    };

    Phase m_phase = IDLE;
    EntityRef<Player> m_hero;
    Vec3 m_direction = {};
    Vec3 m_start = {}; // where he stays while he travels: no region sees him on the way
    Vec3 m_goal = {};
    float m_elapsed = 0;
    float m_rest = 0; // until the next
    std::optional<Vec3> m_viewAtTakeOff;
};
Dash s_dash;

void Remove(RegionSet& regions, const BaseRegion* region)
{
    for (const BaseRegion*& listed : regions)
        if (listed == region)
            regions.Remove(&listed);
}

void Add(RegionSet& regions, const BaseRegion* region)
{
    Remove(regions, region);
    regions.PushBack(region);
}

bool IsInAny(RegionSet& regions, const Vec3& point)
{
    for (const BaseRegion* region : regions)
        if (region->ContainsPoint(point))
            return true;
    return false;
}

// The shift that keeps his body out of a wall that his way grazes.
Vec3 MakeRoom(const Vec3& centre, const Vec3& direction)
{
    // Level and square to his way, two radii to each side. A wall half a radius from the centre
    // shifts him by the other half, one farther than a radius by nothing, and equal walls on both
    // sides cancel out.
    const Vec3 reach = WorldUp.Cross(direction) * (2 * Hero::Radius);
    Vec3 shift = {};
    for (const Vec3& ray : { reach, -reach })
        if (RayQueryResult wall; FindObstacle(centre, ray, &wall))
        {
            const Vec3 normal = GetLevelDirection(wall.m_normal, {});
            shift += normal * std::max(Hero::Radius - (centre - wall.m_point).Dot(normal), 0.0f);
        }
    return shift;
}

// The steps of a dash, up to the last that he can land on.
struct Route
{
    static constexpr float StepLength = 0.2f;
    // At 0.2 a step this ends a route after 51.2, however long a distance is asked for.
    static constexpr int MaxSteps = 256;

    struct Step
    {
        Vec3 m_position;
        bool m_isLanding;
    };

    // Only the first m_count belong to the route, and the last of them is a landing. Steps written
    // after it, say over a gap with no far side, are left out by the count.
    Step m_steps[MaxSteps];
    int m_count = 0;

    Route(const Vec3& start, const Vec3& direction, float distance);
};

Route::Route(const Vec3& start, const Vec3& direction, float distance)
{
    constexpr float FlightHeight = 1.25f; // he crosses low cover
    constexpr float ProbeDepth = 10;
    constexpr float SameLevel = 0.5f;
    const auto isOnGrid = [](const Vec3& point) { return NavMgr::FindNavDataAt(CELL_ANY, point, SameLevel); };
    const bool keepsToGrids = isOnGrid(start);
    // The 0.01 keeps a quotient that rounding left at 2.9999 at 3 steps; 2.5 still gives 2.
    const int stepCount = std::min(static_cast<int>(distance / StepLength + 0.01f), MaxSteps);

    float level = start.y; // of the last landing
    bool isPastGap = false;
    for (int i = 0; i < stepCount; ++i)
    {
        Vec3 position = start + direction * (StepLength * (i + 1));
        position.y = level;
        const Vec3 above = position + WorldUp * FlightHeight;
        RayQueryResult obstacle;
        // From above the step before to a radius past this one, so that the front of his body has
        // to fit and not just its centre. An obstacle ends the route, but the landings before it
        // still count.
        if (FindObstacle(above - direction * StepLength, direction * (StepLength + Hero::Radius),
                         &obstacle) ||
            IsInAny(s_noDashRegions, position))
            return;

        const Vec3 aside = MakeRoom(above, direction);
        Vec3 ground = position + aside;
        const bool hasGround = FindGround(above + aside, ProbeDepth, &ground.y);
        // Once set it stays set: beyond a gap only a dash-to region makes a landing, at whatever
        // height its ground lies. With level at 2, ground at 1.6 can still be a landing, from
        // which the next step is measured; ground at 1.4 is a gap.
        isPastGap = isPastGap || !hasGround || ground.y < level - SameLevel;
        const bool isLanding = isPastGap
                                   ? hasGround && IsInAny(s_dashToRegions, ground)
                                   : ground.y <= level + SameLevel && (!keepsToGrids || isOnGrid(ground));
        m_steps[i] = { isLanding ? ground : position, isLanding };
        if (isLanding)
        {
            level = ground.y;
            m_count = i + 1;
        }
    }
}

// While it lives, the regions are shown a way and not a frame: their clocks stand, and what they say of a
// dash is about this one.
class RegionProbe
{
public:
    RegionProbe() : m_clock(g_gameClock), m_forbidden(std::exchange(PlayerFlitstride::Forbidden, false))
    {
        PlayerFlitstride::Interrupted = false;
        CopyStep({});
        RegionMgr::SetDashProbe(true);
    }
    // Forbidden gets back what it held before the probe; Interrupted keeps the probe's answer.
    ~RegionProbe()
    {
        RegionMgr::SetDashProbe(false);
        CopyStep(m_clock);
        PlayerFlitstride::Forbidden = m_forbidden;
    }

private:
    static void CopyStep(const GameTimer& from)
    {
        g_gameClock.m_stepMilliseconds = from.m_stepMilliseconds;
        g_gameClock.m_stepSeconds = from.m_stepSeconds;
        g_gameClock.m_scaledStepMilliseconds = from.m_scaledStepMilliseconds;
        g_gameClock.m_scaledStepSeconds = from.m_scaledStepSeconds;
    }

    const GameTimer m_clock;
    const bool m_forbidden;
};

// False when a region has ended him.
bool ShowHeroAt(const Vec3& position)
{
    // Asked anew each time, because a region shown the last step may have removed him.
    Player* const hero = s_dash.m_hero.Get();
    if (!hero)
        return false;
    hero->m_worldMatrix.SetTranslation(position);
    SpPortalMgr::UpdateObject(&hero->m_handle, hero->m_worldMatrix);
    return true;
}

// Where the regions on the route let him land: at its start when they refuse him.
Vec3 AskRegions(const Route& route)
{
    const RegionProbe probe;
    Vec3 goal = s_dash.m_start;
    for (int i = 0; i < route.m_count && ShowHeroAt(route.m_steps[i].m_position); ++i)
    {
        RegionMgr::Update();
        // Forbidden at one step refuses the whole dash. Interrupted waits for ground: raised at
        // step 5 in the air and still set at step 8, the next landing, it makes step 8 the goal.
        goal = PlayerFlitstride::Forbidden ? s_dash.m_start : route.m_steps[i].m_position;
        if (PlayerFlitstride::Forbidden || (PlayerFlitstride::Interrupted && route.m_steps[i].m_isLanding))
            break;
    }
    ShowHeroAt(s_dash.m_start);
    return goal;
}

void PlayDashEffect(const Hero& hero, const char* record)
{
    if (const NamedData* node = LevelMgr::FindActiveNamedData(record))
        hero.CreateEffect(node->GetText("FlitstrideEffect"), true);
}

void End()
{
    s_dash.m_phase = Dash::IDLE;
    RegionMgr::ClearActivationList();
}

void TakeOff(const Vec3& start)
{
    s_dash.m_start = start;
    s_dash.m_goal = AskRegions(Route(start, s_dash.m_direction, PlayerFlitstride::Distance));
    // Fetched only now: the regions may have ended him, or changed his state, while they were
    // asked.
    Player* const player = s_dash.m_hero.Get();
    if (!player)
        return End();
    Hero& hero = Hero::Of(player);
    if (!hero.IsFree() || hero.IsCarried() || Distance(start, s_dash.m_goal) < ShortestDash)
    {
        // No rest is set here, so he can ask again at once after a refusal.
        hero.PostSound("Play_Flitstride_Refused");
        return End();
    }

    // Before Place, which hides him and takes his body out of queries only while IsDashing holds.
    s_dash.m_phase = Dash::TRAVELLING;
    s_dash.m_elapsed = 0;
    s_dash.m_viewAtTakeOff.reset();
    hero.SetState(PLR_STATE_FLITSTRIDE);
    hero.m_casting.Cancel(hero);
    hero.PostSound("Play_Flitstride");
    PlayDashEffect(hero, "Flitstride_Take_Off");
    hero.Place();
}

void Land(Hero& hero)
{
    // Before End, which clears the list. End in turn comes before Place, so that Place shows him
    // and gives his body back.
    RegionMgr::PassThroughActivationList();
    End();
    s_dash.m_rest = RestSeconds;
    PlayerStats::Get().m_dashDistance += Distance(s_dash.m_start, s_dash.m_goal);

    hero.m_worldMatrix.SetTranslation(s_dash.m_goal);
    hero.m_movement.OnTeleported(hero);
    hero.m_pBody->m_teleport = true;
    hero.SetState(PLR_STATE_MOVE);
    hero.Place();
    if (hero.m_pAnimObj)
        hero.m_pAnimObj->SettleCloth();
    PlayDashEffect(hero, "Flitstride_Landing");
}
}

void PlayerDash::Init()
{
    s_dashToRegions.Init("FlitstrideToRegions", HEAP_MISSION, 16);
    s_noDashRegions.Init("NoFlitstrideRegions", HEAP_MISSION, 16);
    s_dash = {};
    PlayerFlitstride::Enabled = PlayerFlitstride::Forbidden = PlayerFlitstride::Interrupted = false;
    PlayerFlitstride::Distance = PlayerFlitstride::DefaultDistance;
}

void PlayerDash::Shutdown()
{
    s_dashToRegions.Reset();
    s_noDashRegions.Reset();
    s_dash = {};
}

// Not free, busy or resting, he gets no answer; only Forbidden gives the sound. Think clears that
// flag right after this call, so it tells what was set since the last Think that was not paused.
// The direction is fixed here, not at take-off.
void PlayerDash::Request(Hero& hero)
{
    if (!hero.IsFree() || s_dash.m_phase != Dash::IDLE || s_dash.m_rest > 0)
        return;
    if (PlayerFlitstride::Forbidden)
        return hero.PostSound("Play_Flitstride_Refused");
    s_dash.m_phase = Dash::REQUESTED;
    s_dash.m_hero = hero.m_handle;
    s_dash.m_direction = GetLevelDirection(hero.m_orders.m_move, GetPlayerFlatOrientation().GetRow(2));
}

void PlayerDash::Abort(const Hero& hero)
{
    if (hero.IsDashing())
        End();
}

bool Hero::IsDashing() const
{
    return PlayerFlitstride::IsDashing() && s_dash.m_hero.Is(m_handle);
}

void PlayerFlitstride::Update()
{
    s_dash.m_rest = Approach(s_dash.m_rest, 0, GetFrameSeconds());
    if (s_dash.m_phase == Dash::IDLE)
        return;
    // A request whose hero is gone falls through to End. On the way his position has to equal
    // m_start exactly, because the dash itself leaves him there until Land.
    Player* const hero = s_dash.m_hero.Get();
    if (hero && s_dash.m_phase == Dash::REQUESTED)
        return TakeOff(hero->GetPosition());
    // Death and scripts cut it short.
    if (!hero || hero->GetState() != PLR_STATE_FLITSTRIDE || hero->GetPosition() != s_dash.m_start)
        return End();
    s_dash.m_elapsed += GetFrameSeconds();
    if (s_dash.m_elapsed >= TravelSeconds)
        Land(Hero::Of(hero));
}

bool PlayerFlitstride::IsDashing()
{
    return s_dash.m_phase == Dash::TRAVELLING;
}

void PlayerFlitstride::DriveCamera(Matrix44* view)
{
    if (!IsDashing())
        return;
    if (!s_dash.m_viewAtTakeOff)
        s_dash.m_viewAtTakeOff = view->GetTranslation();
    // With this frame's step, which Update has yet to add: the view arrives with him.
    const float t = std::min((s_dash.m_elapsed + GetFrameSeconds()) / TravelSeconds, 1.0f);
    // Start and goal give only the offset, so the view keeps its distance from him. At 0.15 of 0.3
    // seconds t is 0.5, and the view is half way.
    view->SetTranslation(*s_dash.m_viewAtTakeOff + (s_dash.m_goal - s_dash.m_start) * Smoothstep(t));
}

void PlayerFlitstride::AddFlitstrideToRegion(const BaseRegion* region)
{
    Add(s_dashToRegions, region);
}

void PlayerFlitstride::AddNoFlitstrideRegion(const BaseRegion* region)
{
    Add(s_noDashRegions, region);
}

void PlayerFlitstride::RemoveFlitstrideToRegion(const BaseRegion* region)
{
    Remove(s_dashToRegions, region);
}

void PlayerFlitstride::RemoveNoFlitstrideRegion(const BaseRegion* region)
{
    Remove(s_noDashRegions, region);
}
