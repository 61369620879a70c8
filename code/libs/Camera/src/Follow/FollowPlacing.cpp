// Where the follow camera stands: on its orbit, turned to what it is to look at, and clear of the walls.
#include "Camera/FollowCamera.h"

#include "AI/AIGeometry.h"
#include "Camera/CameraMgr.h"
#include "Camera/src/Aiming.h"
#include "Camera/src/CameraMath.h"
#include "GameUtils/DebugShapes.h"
#include "Physics/PhysIntersect.h"
#include "Player/Player.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace
{
// The thick ray in FindObstacle and the thin ones in KeepNearPlaneClear share this filter and
// these flags, so both agree on what counts as a wall.
constexpr PhysFilter Obstacles = PhysFilter::ExceptCharacters(COLLISION_INTANGIBLE);
constexpr std::uint32_t OpenTriangles = TRIANGLE_NO_BODIES | TRIANGLE_NO_CAMERA;
constexpr float Negligible = 0.000797f;

void Label(const Vec3& point, const char* text)
{
    if (g_cameraSwitches.m_debugText)
        DebugDrawText3D(point, text);
}

// How far the camera gets on the way from one point to another, if something stops it.
std::optional<Vec3> FindObstacle(const Vec3& from, const Vec3& to, int cell, const char* hitLabel,
                                 const char* stopLabel)
{
    constexpr float Radius = 0.15f;
    RayQueryResult hit;
    if (!PhysIntersect::ThickRayTest(&hit, from, to - from, cell, PHYS_ANY, Obstacles, OpenTriangles, Radius))
        return {};
    // The thick ray can touch something up to 0.15 beside the line. The hit is brought back onto
    // the segment, so the camera stops on its own line and not at the wall's surface.
    const Vec3 stop = ClosestPointOnSegment(from, to, hit.m_point);
    Label(hit.m_point, hitLabel);
    Label(stop, stopLabel);
    return stop;
}
}

// The steps depend on their order: the focus may turn the orbit before the wanted place is worked
// out, AvoidWalls sets the allowed distance that Lift reads and may ask for the cut that the
// smoothing uses up, and the near plane is cleared last because it works on the smoothed result.
void FollowCamera::Place(const Player& player, bool smooth)
{
    constexpr float Smoothing = 0.5f;
    const int cell = GetCell(player);
    m_offsetDirection = GetLevelDirection(m_offsetDirection, -player.GetForward());
    const Vec3 centre = player.GetPosition() + WorldUp * m_framing.m_baseHeight.Get();
    // A blend of 0 keeps the full side offset, 0.5 puts the target on the centre line and 1
    // mirrors it: an offset of 0.6 with a blend of 0.25 gives 0.3.
    const float side = m_framing.m_side.Get() * (1 - 2 * m_coverSideBlend);
    const Vec3 target = centre + m_offsetDirection.Cross(WorldUp) * side;

    Vec3 back = GetPitchedDirection();
    const Focus focus = TakeFocus();
    const bool lookingAtFocus = focus.m_weight > 0 && TurnToFocus(focus, player.GetPosition(), target);
    // TurnToFocus has changed the orbit direction and pitch, so the earlier value is stale. When
    // it returns false, its drift shows from the next call on.
    if (lookingAtFocus)
        back = GetPitchedDirection();
    const Vec3 wanted = target + back * m_framing.m_distance.Get();
    m_viewForward = -back;
    Label(centre, "O");
    Label(target, "T");
    Label(wanted, "C");

    const Vec3 position = Lift(centre, AvoidWalls(centre, wanted, cell), cell, lookingAtFocus);
    // A wall or the lack of room has moved the camera off its orbit, so the old direction would
    // miss the focus. It is aimed again from where it really stands, and the orbit follows.
    if (lookingAtFocus && Distance(position, wanted) > Negligible)
    {
        m_viewForward = (focus.m_point - position).Normalized();
        m_offsetDirection = GetLevelDirection(-m_viewForward, m_offsetDirection);
    }

    // The exchange stands first so that it runs each time. Behind m_targetSnap it could be
    // skipped, and an old cut would then make the view jump later.
    const float share = std::exchange(m_cut, false) || m_targetSnap || !smooth ? 1 : Smoothing;
    Approach(&m_smoothedForward, m_viewForward, share);
    Approach(&m_smoothedPosition, position, share);
    m_smoothedForward.Normalize();
    KeepNearPlaneClear(centre, cell);
}

Vec3 FollowCamera::GetPitchedDirection() const
{
    return m_offsetDirection * std::cos(m_pitch) + WorldUp * std::sin(m_pitch);
}

// The player's look-at wins over the mission's focus, and that over the camera's own. The
// mission's weight is cleared as it is taken, so one request serves one frame, but it stays
// pending while a look-at is set.
FollowCamera::Focus FollowCamera::TakeFocus()
{
    constexpr float PlayerWeight = 0.1f;
    if (g_aiming.m_playerLookAt)
        return { *g_aiming.m_playerLookAt, PlayerWeight };
    if (g_aiming.m_missionFocusWeight > 0)
        return { g_aiming.m_missionFocus, std::exchange(g_aiming.m_missionFocusWeight, 0) };
    return m_ownFocus;
}

// False for a point that is nearer than the player: the camera then only drifts round.
bool FollowCamera::TurnToFocus(const Focus& focus, const Vec3& player, const Vec3& target)
{
    const Vec3 toFocus = focus.m_point - m_smoothedPosition;
    if (Distance(player, m_smoothedPosition) > toFocus.Length())
    {
        const Vec3 back = (target - focus.m_point).Normalized();
        m_offsetDirection = GetLevelDirection(
            InterpolateFacingDirection(m_offsetDirection, back, focus.m_weight), m_offsetDirection);
        Approach(&m_pitch, GetElevation(back), focus.m_weight);
        return false;
    }
    m_smoothedForward = InterpolateFacingDirection(m_smoothedForward, toFocus.Normalized(), focus.m_weight);
    // The point that the turned view now looks at, as far off as the focus. The orbit is laid on
    // the line from it through the target, so that the camera has both before it.
    const Vec3 back = target - (m_smoothedPosition + m_smoothedForward * toFocus.Length());
    m_offsetDirection = GetLevelDirection(back, m_offsetDirection);
    m_pitch = GetElevation(back);
    return true;
}

// In at once, and out again slowly.
Vec3 FollowCamera::AvoidWalls(const Vec3& centre, const Vec3& wanted, int cell)
{
    constexpr float ReturnShare = 0.05f;
    constexpr float LongestGlide = 1.5f;
    const float full = Distance(centre, wanted);
    // Without a length there is no direction to test, and the division by it below would fail.
    if (full == 0)
    {
        m_allowedDistance = 0;
        return centre;
    }
    const std::optional<Vec3> stop = FindObstacle(centre, wanted, cell, "i", "p");
    const float free = stop ? Distance(centre, *stop) : full;
    // Once the wall is gone this stays set until the full distance is regained, which keeps the
    // glide going. From 1 with 4 free, the next step gives 1.15. While it is clear, changes of
    // framing are followed at once.
    m_blocked = stop || (m_blocked && m_allowedDistance < full - Negligible);
    // From 4 in to 2 is further than a glide may go, so Place jumps there; from 4 to 3 it is
    // smoothed.
    if (stop && m_allowedDistance - free > LongestGlide)
        m_cut = true;
    if (m_blocked && m_allowedDistance < free)
        Approach(&m_allowedDistance, free, ReturnShare);
    else
        m_allowedDistance = free;

    const Vec3 position = centre + (wanted - centre) * (m_allowedDistance / full);
    Label(position, "n");
    return position;
}

// Close to him the camera rises, to look over his head.
Vec3 FollowCamera::Lift(const Vec3& centre, const Vec3& position, int cell, bool lookingAtFocus)
{
    constexpr float LiftBegins = 1;
    constexpr float LiftIsFull = 0.5f;
    // 0 from a distance of 1 outwards, 1 from 0.5 inwards, and 0.5 at 0.75.
    const float closeness =
        std::clamp((LiftBegins - m_allowedDistance) / (LiftBegins - LiftIsFull), 0.0f, 1.0f);
    Approach(&m_lift, (m_framing.m_closeHeight.Get() - m_framing.m_baseHeight.Get()) * closeness, 0.8f);
    if (lookingAtFocus || std::abs(m_lift) <= Negligible)
    {
        // Exactly zero matters: HoldAimedPoint only probes while there is no lift at all.
        m_lift = 0;
        return position;
    }
    const Vec3 lifted = position + WorldUp * m_lift;
    Label(lifted, "l");
    // AvoidWalls tested the way to the unlifted place only, so a ceiling has to be looked for
    // separately.
    return FindObstacle(centre, lifted, cell, "I", "P").value_or(lifted);
}

// The smoothed camera lags behind the place that was found free, and that place may touch a wall. So the eye
// and the near plane's corners are carried out from the centre once more, and stop short of what they meet.
void FollowCamera::KeepNearPlaneClear(const Vec3& centre, int cell)
{
    constexpr float Gap = 0.03f; // more than a shake moves the view
    const Vec3 way = m_smoothedPosition - centre;
    float length = way.Length();
    const Vec3 direction = way.Normalized();
    const auto carry = [&](const Vec3& offset)
    {
        RayQueryResult hit;
        const Vec3 start = centre + offset;
        // The ray reaches only Gap beyond the present length, so each hit can shorten it and never
        // lengthen it. With a length of 2, a hit at 1.5 leaves 1.47, and the next corner is tested
        // up to 1.5.
        if (PhysIntersect::RayTest(&hit, start, direction * (length + Gap), cell, PHYS_ANY, Obstacles,
                                   OpenTriangles))
            length = std::max(Distance(start, hit.m_point) - Gap, 0.0f);
    };
    carry({});
    for (const Vec3& corner : GetNearPlaneCorners(m_smoothedForward, m_fov))
        carry(corner);
    m_smoothedPosition = centre + direction * length;
}
