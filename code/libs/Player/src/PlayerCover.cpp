/*
 * Moves the hero while he is in cover: finds a wall, brings him to a hideout before it, slides him
 * along it, steps him out past an edge to aim and back, and lets him go. Enter sets the wall and
 * the hideout; after that Update, once a frame, surveys the wall, picks the sub-state, sets the
 * step and then his facing. Places are reckoned from m_hideout, not from where he stands, so the
 * wall is not lost while he leans out. The stored cover normal points into the wall, against the
 * surface's own.
 */
#include "GameUtils/CoverProbes.h"
#include "GameUtils/GameGeometry.h"
#include "Player/src/Hero.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float LowProbeHeight = 0.8f;
constexpr float HighProbeHeight = 1.6f;
constexpr float BodyHalfWidth = 0.3f;
constexpr float EdgeHalfWidth = 0.6f;
constexpr float NearEdgeHalfWidth = 0.9f;
constexpr float WallDistance = 0.4f;
// Twice his distance from the wall, so that a wall up to 0.4 farther off than it should be is
// still met.
constexpr float ProbeLength = 2 * WallDistance;
constexpr float PastTheEdge = 0.7f;
constexpr float SlideSpeed = 1.8f;
constexpr float LeastOrder = 0.3f; // that moves him

constexpr float EnterSeconds = 0.2f;
constexpr float StepSeconds = 0.15f;
constexpr float LeaveSeconds = 0.2f;
constexpr float PushAwaySeconds = 0.25f;

Vec3 GetAlongWall(const PlayerCover& cover, PlayerCoverSide side)
{
    // With the wall towards +z, right is +x. COVER_SIDE_NONE gives the right as well.
    const Vec3 right = WorldUp.Cross(cover.m_normal);
    return side == COVER_SIDE_LEFT ? -right : right;
}

Vec3 GetPlaceAt(const Vec3& wallPoint, const Vec3& toWall, float height)
{
    // The height is the caller's; the wall point gives only the level place.
    return Flattened(wallPoint - toWall * WallDistance) + WorldUp * height;
}

bool IsSolid(const Vec3& start, const Vec3& way)
{
    CoverRayHit hit;
    return CoverRayProbe(start, way, CELL_ANY, CoverRayMode::Solid, &hit);
}

bool MeetsWall(const Vec3& feet, const Vec3& toWall)
{
    return IsSolid(feet + WorldUp * LowProbeHeight, toWall * ProbeLength);
}

// From afar a flight of stairs looks like a wall too, and so does one beyond a pit.
bool CanHideAt(const CoverSurface& wall, float height)
{
    // The ground is sought from 0.8 above to 0.8 below his height and written into the place, so
    // the second wall test starts from the ground that he would really stand on. The order of the
    // two tests matters.
    Vec3 place = GetPlaceAt(wall.m_point, -wall.m_normal, height);
    return FindGround(place + WorldUp * LowProbeHeight, 2 * LowProbeHeight, &place.y) &&
           MeetsWall(place, -wall.m_normal);
}

bool FindCover(const Hero& hero, CoverSurface* out)
{
    if (hero.m_cover.m_disabled || hero.m_orders.m_coverForbidden || hero.IsCarried())
        return false;
    // Looks where he is ordered to go, or straight ahead without such an order. IsInReach and
    // Enter both ask here, so they judge by the same rules.
    const CoverProbe probe = { hero.GetPosition() + WorldUp * LowProbeHeight,
                               GetLevelDirection(hero.m_orders.m_move, hero.GetForward()),
                               hero.m_cover.m_reach, BodyHalfWidth, CELL_ANY };
    return EvaluateCoverPosition(probe, out, true) == CoverStatus::Usable &&
           CanHideAt(*out, hero.GetPosition().y);
}
}

bool PlayerCoverMotion::IsInReach(const Hero& hero)
{
    CoverSurface surface;
    return hero.GetState() == PLR_STATE_MOVE && FindCover(hero, &surface);
}

bool PlayerCoverMotion::HasOutlook(const Hero& hero)
{
    // Low cover can be looked over anywhere, high cover only past an edge.
    return hero.m_cover.m_type == COVER_LOW || hero.m_cover.m_edge != COVER_SIDE_NONE;
}

bool PlayerCoverMotion::CanAim(const Hero& hero)
{
    const Vec3& order = hero.m_orders.m_move;
    const Vec3& toWall = hero.m_cover.m_normal;
    // Takes out the part of the order that presses him against the wall. With 0.9 into the wall
    // and 0.2 along it, 0.2 is left and he may aim; with 0.5 along it he may not, unless he has an
    // outlook.
    const Vec3 way = order - toWall * std::max(order.Dot(toWall), 0.0f);
    return HasOutlook(hero) || way.Length() < LeastOrder;
}

Vec3 PlayerCoverMotion::GetOutlookWandPosition(const Hero& hero) const
{
    // Where the wand would be once he has stepped out, for aiming while he still hides. At low
    // cover without an edge the outlook is zero, and this lies straight before the hideout.
    return m_hideout + m_outlook + WorldUp * Hero::WandHeight + hero.m_cover.m_normal * Hero::WandReach;
}

CoverProbe PlayerCoverMotion::MakeProbe(const Hero& hero, const Vec3& feet, float height,
                                        float halfWidth) const
{
    return { feet + WorldUp * height, hero.m_cover.m_normal, ProbeLength, halfWidth, CELL_ANY };
}

void PlayerCoverMotion::SetSubState(Hero& hero, PlayerCoverState subState)
{
    hero.m_cover.m_subState = subState;
    // Both clocks restart, since MoveTo and the leaving time count from the start of a sub-state.
    m_time = m_pushTime = 0;
}

bool PlayerCoverMotion::MoveTo(Hero& hero, const Vec3& place, float seconds) const
{
    // Taking a share of what is left keeps the pace even: over 0.15 seconds in frames of 0.05 he
    // goes a third, then half of the rest, then all of it. With zero seconds he arrives at once,
    // and nothing is divided by zero.
    const float left = seconds - m_time;
    const bool arrives = GetFrameSeconds() >= left;
    hero.m_movement.m_step = Flattened(place - hero.GetPosition()) * (arrives ? 1 : GetFrameSeconds() / left);
    return arrives;
}

void PlayerCoverMotion::Enter(Hero& hero)
{
    CoverSurface surface;
    // Cover is sought afresh here; if there is none, he goes back to moving.
    if (!FindCover(hero, &surface))
    {
        hero.SetState(PLR_STATE_MOVE);
        return;
    }
    PlayerCover& cover = hero.m_cover;
    cover.m_wanted = true;
    // Turned round before GetAlongWall is asked below, which needs the direction into the wall.
    cover.m_normal = -surface.m_normal;
    cover.m_point = surface.m_point;
    // The margin makes him face right when he comes almost straight at the wall.
    const bool facesLeft = hero.GetForward().Dot(GetAlongWall(cover, COVER_SIDE_LEFT)) > 0.1f;
    cover.m_side = facesLeft ? COVER_SIDE_LEFT : COVER_SIDE_RIGHT;
    m_hideout = GetPlaceAt(cover.m_point, cover.m_normal, hero.GetPosition().y);
    hero.m_movement.Stop(hero);
    SetSubState(hero, COVER_ENTER);
}

// By halving the stretch between a ray that meets the wall and one that does not.
float PlayerCoverMotion::FindEdgeDistance(const Hero& hero, const Vec3& along) const
{
    // Four halvings narrow 0.6 down to 0.0375. With the edge at 0.4 the tries are 0.3, 0.45, 0.375
    // and 0.4125, and 0.375 is returned: the farthest try that still met the wall.
    float wall = 0;
    float open = EdgeHalfWidth;
    for (int i = 0; i < 4; ++i)
    {
        const float middle = (wall + open) / 2;
        (MeetsWall(m_hideout + along * middle, hero.m_cover.m_normal) ? wall : open) = middle;
    }
    return wall;
}

// The side at which the wall ends within the probe's width; with both, the one he faces. In the corner of a
// room, where another wall begins, it does not end.
PlayerCoverSide PlayerCoverMotion::FindEdge(const Hero& hero, float halfWidth) const
{
    const PlayerCover& cover = hero.m_cover;
    const CoverProbeResult wall = ProbeCoverPoint(MakeProbe(hero, m_hideout, LowProbeHeight, halfWidth));
    // Tested at 1.6, so low things beside him do not count as another wall.
    const auto isFree = [&](PlayerCoverSide side)
    { return !IsSolid(m_hideout + WorldUp * HighProbeHeight, GetAlongWall(cover, side) * halfWidth); };
    // The probe names its sides as the wall sees them.
    const bool endsRight = !wall.m_left.m_found && isFree(COVER_SIDE_RIGHT);
    const bool endsLeft = !wall.m_right.m_found && isFree(COVER_SIDE_LEFT);
    // Equal means that the wall ends on both sides or on neither.
    if (endsLeft == endsRight)
        return endsLeft ? cover.m_side : COVER_SIDE_NONE;
    return endsLeft ? COVER_SIDE_LEFT : COVER_SIDE_RIGHT;
}

// Renews what he knows of the wall at his hideout. False when it is gone.
bool PlayerCoverMotion::Survey(Hero& hero)
{
    PlayerCover& cover = hero.m_cover;
    CoverRayHit wall;
    // Starts from the hideout, so it holds good while he is stepping out or aiming.
    if (!CoverRayProbe(m_hideout + WorldUp * LowProbeHeight, cover.m_normal * ProbeLength, CELL_ANY,
                       CoverRayMode::Solid, &wall))
        return false;
    cover.m_point = wall.m_point;
    // Cover counts as high if the check succeeds at 1.6 above his feet.
    const bool isHigh = CheckCoverClearance(MakeProbe(hero, m_hideout, HighProbeHeight, BodyHalfWidth));
    cover.m_type = isHigh ? COVER_HIGH : COVER_LOW;
    cover.m_edge = FindEdge(hero, EdgeHalfWidth);

    const Vec3 along = GetAlongWall(cover, cover.m_edge);
    // With an edge distance of 0.375 he steps 1.075 to the side.
    m_outlook =
        cover.m_edge == COVER_SIDE_NONE ? Vec3() : along * (FindEdgeDistance(hero, along) + PastTheEdge);
    return true;
}

// Where he rests near an edge; else his own back would hide who is there.
void PlayerCoverMotion::LookOutPastEdge(Hero& hero) const
{
    PlayerCover& cover = hero.m_cover;
    // The wider probe changes only the side he faces. m_edge stays as it was, so it gives him no
    // outlook to aim from.
    const PlayerCoverSide edge =
        cover.m_edge != COVER_SIDE_NONE ? cover.m_edge : FindEdge(hero, NearEdgeHalfWidth);
    if (edge != COVER_SIDE_NONE)
        cover.m_side = edge;
}

void PlayerCoverMotion::Slide(Hero& hero)
{
    constexpr float LongestStride = 0.03f; // so that he stops at the same place in frames of any length
    PlayerCover& cover = hero.m_cover;
    // Positive is to his right, negative to his left.
    const float order = hero.m_orders.m_move.Dot(GetAlongWall(cover, COVER_SIDE_RIGHT));
    if (std::fabs(order) < LeastOrder)
        return LookOutPastEdge(hero);
    cover.m_side = order < 0 ? COVER_SIDE_LEFT : COVER_SIDE_RIGHT;

    CoverSurface surface = { cover.m_point, -cover.m_normal };
    // A frame of a thirtieth of a second makes 0.06, which is two strides. The first stride that
    // fails ends the slide, and the hideout stays at the last good place.
    for (float left = SlideSpeed * GetFrameSeconds(); left > 0; left -= LongestStride)
    {
        const Vec3 next = m_hideout + GetAlongWall(cover, cover.m_side) * std::min(left, LongestStride);
        const float belowProbe = LowProbeHeight - g_coverTweaks.m_probeHeight;
        if (CheckCoverAtPosition(MakeProbe(hero, next, belowProbe, BodyHalfWidth), &surface, true) !=
            CoverMove::Continues)
            return;
        // The next stride runs along the new normal, so he follows a wall that bends.
        cover.m_normal = -surface.m_normal;
        // Puts him back at 0.4 from the wall: if it is 0.5 ahead of the new place, he moves 0.1
        // towards it.
        m_hideout = next + cover.m_normal * ((surface.m_point - next).Dot(cover.m_normal) - WallDistance);
        m_sliding = true;
    }
}

void PlayerCoverMotion::UpdateHidden(Hero& hero)
{
    constexpr float AwayFromWall = -0.5f;
    const PlayerOrders& orders = hero.m_orders;
    // The push must last without a break; one frame of a weaker order starts the count again.
    m_pushTime = orders.m_move.Dot(hero.m_cover.m_normal) < AwayFromWall ? m_pushTime + GetFrameSeconds() : 0;
    if (m_pushTime >= PushAwaySeconds)
        return SetSubState(hero, COVER_LEAVE);
    Slide(hero);
    // Zero seconds asks for the whole way in this frame, since Slide has already limited it.
    MoveTo(hero, m_hideout, 0);
}

void PlayerCoverMotion::Update(Hero& hero)
{
    PlayerCover& cover = hero.m_cover;
    m_sliding = false;
    if (cover.m_subState == COVER_HIDDEN) // where he really is: something may have held him up
        m_hideout = hero.GetPosition();
    // Sub-states before COVER_LEAVE still need the wall. An order for cover lets him go, but not
    // while he is still on his way in.
    if (cover.m_subState < COVER_LEAVE)
    {
        if (!cover.m_wanted || cover.m_disabled || !Survey(hero))
            SetSubState(hero, COVER_BREAK);
        else if (hero.m_orders.m_cover && cover.m_subState != COVER_ENTER)
            SetSubState(hero, COVER_LEAVE);
    }
    // Turning back halfway is allowed: the new sub-state has its full time again and starts from
    // where he is. While he enters or leaves, aiming changes nothing here.
    const bool aims = hero.m_orders.m_aim && CanAim(hero) && !hero.IsShielding();
    if (aims && (cover.m_subState == COVER_HIDDEN || cover.m_subState == COVER_STEP_BACK))
        SetSubState(hero, COVER_STEP_OUT);
    else if (!aims && (cover.m_subState == COVER_STEP_OUT || cover.m_subState == COVER_AIM))
        SetSubState(hero, COVER_STEP_BACK);

    // Kept for the comparison below: when a case moves on to another sub-state, the clock stays at
    // zero for that one's first frame.
    const PlayerCoverState subState = cover.m_subState;
    switch (subState)
    {
    case COVER_ENTER:
    case COVER_STEP_BACK:
        if (MoveTo(hero, m_hideout, subState == COVER_ENTER ? EnterSeconds : StepSeconds))
            SetSubState(hero, COVER_HIDDEN);
        break;
    case COVER_HIDDEN:
        UpdateHidden(hero);
        break;
    case COVER_STEP_OUT:
        if (MoveTo(hero, m_hideout + m_outlook, StepSeconds))
            SetSubState(hero, COVER_AIM);
        break;
    case COVER_AIM:
        break;
    case COVER_LEAVE:
    case COVER_BREAK:
        hero.SetFacingDirection(hero.m_orders.m_move);
        if (m_time >= LeaveSeconds)
            hero.SetState(PLR_STATE_MOVE);
        break;
    }
    if (cover.m_subState == subState)
        m_time += GetFrameSeconds();

    // The view comes first. Otherwise the current sub-state is asked, not the copy, so that he is
    // no longer turned along the wall in the frame in which he starts to leave.
    if (hero.m_casting.FacesView(hero))
        hero.m_facing = GetPlayerFlatOrientation().GetRow(2);
    else if (cover.m_subState < COVER_LEAVE)
        hero.m_facing = GetAlongWall(cover, cover.m_side);
}
