/*
 * Finds an AI agent a place to stand around a centre point and holds on to it until it is reached
 * or no longer serves. Update drives this: it tests where the agent stands, then the spot already
 * held, and only if a change is needed does SearchNewPosition build a grid of points, reject the
 * unfit ones and draw one at random from a shortlist. FindFault holds the distance, squad, tether
 * and sight rules for the agent's own place, a held spot and a grid point alike. Init must run
 * first, since the other methods read the agent and settings through the pointers it stores.
 */
#include "AI/PositionSelector.h"

#include "AI/AIGeometry.h"
#include "AI/Squad.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Nav/NavMgr.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>

// Assigning the whole object puts members not named here, such as m_pOwnerTransform, back to their
// defaults. That must happen before ResetRechooseTime, which reads m_pSettings, and before
// m_grid.Init, whose result it would wipe out. The grid does not free an earlier array, so Release
// has to come before a second Init.
void PositionSelector::Init(const AIAgent* agent, const PositionSelectorSettings* settings,
                            const GDBHandle& owner, const SpatialGridSettings& gridSettings,
                            float requiredHeadroom)
{
    *this = { .m_pAgent = agent,
              .m_owner = owner,
              .m_pSettings = settings,
              .m_gridSettings = gridSettings,
              .m_requiredHeadroom = requiredHeadroom };
    ResetRechooseTime();
    m_grid.Init(gridSettings.m_layers, gridSettings.m_rows, gridSettings.m_columns);
}

void PositionSelector::Release()
{
    m_grid.Release();
}

// The result is a length of time that Update compares with m_validTime, not a moment on the game
// clock.
void PositionSelector::ResetRechooseTime()
{
    m_rechooseTime = m_pSettings->m_rechooseBase + RandFloat(m_pSettings->m_rechooseRange, 0);
}

// NewSpot means a search has just succeeded, KeepSpot that an earlier spot still holds, and NoSpot
// everything else, arrival included.
SelectorResult PositionSelector::Update(int cell)
{
    m_cell = cell;
    if (!m_pSettings->m_pCentre)
    {
        m_hasSpot = false;
        return SelectorResult::NoSpot;
    }
    // Has to precede the validity tests, because the sight ray starts in this cell.
    m_centreCell = SpPortalMgr::GetCellOfPoint(*m_pSettings->m_pCentre, m_centreCell);
    m_currentValid = IsCurrentPositionValid();
    // Only time spent in a valid place with no spot to go to adds up; an invalid place or a held
    // spot sets it back to zero.
    m_validTime = m_currentValid && !m_hasSpot ? m_validTime + g_gameClock.m_scaledStepSeconds : 0;

    if (m_hasSpot)
    {
        const bool arrived = Distance(m_spot, *m_pAgent->m_pPosition) < m_pAgent->m_radius;
        // An uncommitted spot is dropped as soon as the present place is valid again. A committed
        // one lasts until arrival or until the spot itself fails.
        m_hasSpot = !arrived && (m_commit || !m_currentValid) && IsPositionValid(m_spot);
        if (arrived)
            return SelectorResult::NoSpot;
        if (m_hasSpot)
            return SelectorResult::KeepSpot;
    }

    // Moves an agent on although its place is still good, once it has stood there longer than the
    // drawn limit.
    const bool forced = m_pSettings->m_rechooseEnabled && m_validTime > m_rechooseTime;
    if (forced)
        ResetRechooseTime();
    if ((forced || !m_currentValid) && SearchNewPosition(forced))
        return SelectorResult::NewSpot;
    m_spot = {};
    return SelectorResult::NoSpot;
}

// Without a spot, out is left untouched.
bool PositionSelector::GetPosition(Vec3* out) const
{
    if (m_hasSpot)
        *out = m_spot;
    return m_hasSpot;
}

// False only when there is a centre, the last Update found the present place valid and no
// committed spot is held.
bool PositionSelector::IsSettled() const
{
    return !m_pSettings->m_pCentre || !m_currentValid || (m_hasSpot && m_commit);
}

// Null for a place that will do.
const char* PositionSelector::FindFault(const Vec3& point, float margin, bool standsThere) const
{
    // The margin narrows the allowed band at both ends: distances of 4 to 10 with a margin of 0.5
    // leave 4.5 to 9.5, and a band narrower than two margins lets nothing through. The text
    // returned names the first rule broken. Without a centre no rule applies and every point
    // passes.
    const PositionSelectorSettings& settings = *m_pSettings;
    if (!settings.m_pCentre)
        return nullptr;
    const float distance = Distance(point, *settings.m_pCentre);
    if (distance > settings.m_maxDistance - margin)
        return "inside";
    if (distance < settings.m_minDistance + margin)
        return "outside";
    // For the place where the agent stands, the squad reads the position from the agent and
    // ignores point.
    if (Squad* const squad = settings.m_pSquad;
        squad && !(standsThere ? squad->IsCurrentPositionValidForMember(&m_owner)
                               : squad->IsPositionValidForMember(&m_owner, point)))
        return "squad";
    if (settings.m_pTether && !settings.m_pTether->ContainsPoint(point))
        return "tether";
    // The sight test comes last, so a ray is cast only for points that pass all the other rules.
    return PassesSightTest(point) ? nullptr : "los";
}

// The reason is written only on failure, so a caller may read it only after a false answer.
bool PositionSelector::IsPositionValid(const Vec3& point, const char** reason) const
{
    const char* const fault = FindFault(point, m_pAgent->m_radius, false);
    if (fault && reason)
        *reason = fault;
    return !fault;
}

// Judged with the margin of the agent's claim, where other points are judged with its radius.
bool PositionSelector::IsCurrentPositionValid() const
{
    return !FindFault(*m_pAgent->m_pPosition, m_pAgent->GetClaim().m_margin, true);
}

bool PositionSelector::PassesSightTest(const Vec3& point) const
{
    constexpr float EyeHeight = 1.5f;
    const Vec3 centre = *m_pSettings->m_pCentre;
    // A point on the centre would give a ray of no length.
    if (m_pSettings->m_sightMode == SightMode::Any || point == centre)
        return true;
    RayQueryResult hit = {};
    // Only the start is raised. The offset between the two points is the same at any height, so
    // the ray runs 1.5 above the straight line from centre to point.
    const bool hidden =
        PhysIntersect::RayTest(&hit, centre + WorldUp * EyeHeight, point - centre, m_centreCell, PHYS_STATIC);
    // A hit counts as hidden. Hidden mode needs the hit, and otherwise the line must be clear.
    return hidden == (m_pSettings->m_sightMode == SightMode::Hidden);
}

// A place high above the ground, as those of flyers are, has no grid under it and is not judged.
bool PositionSelector::HasRoomAt(const Vec3& point) const
{
    constexpr float GroundTolerance = 1;
    const NavData* const grid = NavMgr::FindNavDataAt(m_cell, point, GroundTolerance);
    if (!grid)
        return true;
    const NavGridProjection* const own = NavMgr::FindGridProjection(m_owner.m_id);
    NavCell cell;
    // A required headroom of zero or less skips the ceiling test. The comparison is strict: a
    // floor at 2 and a ceiling at 4 do not meet a requirement of 2.
    return grid->WorldToCell(point, &cell) && grid->IsCellUsable(cell, own ? &own->m_mask : nullptr) &&
           (m_requiredHeadroom <= 0 ||
            grid->GetCeilingHeight(cell) - grid->GetCellHeight(cell) > m_requiredHeadroom);
}

// Needs a centre, which SearchNewPosition has checked. The first test that fails supplies the
// label.
void PositionSelector::RejectCandidates()
{
    const PositionSelectorSettings& settings = *m_pSettings;
    const Vec3 ownPosition = *m_pAgent->m_pPosition;
    for (SpatialGrid::Cell& cell : m_grid.GetCells())
    {
        if (!cell.m_valid)
            continue;
        // Left unset here, because it is read only in the branch where IsPositionValid has failed
        // and so has written it.
        const char* reason;
        if (!HasRoomAt(cell.m_position))
            cell.Reject("inv. nav off");
        else if (settings.m_behindCheck && IsAngleObtuse(cell.m_position, ownPosition, *settings.m_pCentre))
            cell.Reject("behind");
        else if (!IsPositionValid(cell.m_position, &reason))
            cell.Reject(reason);
        else if (Distance(cell.m_position, ownPosition) < settings.m_minOwnerDistance + m_pAgent->m_radius)
            cell.Reject("too close rent");
    }
}

// Fills the shortlist, and then lets each further place replace the worst of it if it is better.
template<class IsBetter, class FindWorst>
void PositionSelector::KeepBest(int count, IsBetter isBetter, FindWorst findWorst)
{
    // The worst place is looked for only once the list is full, so the span holds no unset
    // entries. The count must be at least 1, as SelectPosition ensures. With room for two and the
    // nearest wanted, distances 5, 3 and 4 give {5, 3} and then {4, 3}.
    for (const SpatialGrid::Cell& cell : m_grid.GetCells())
    {
        if (!cell.m_valid)
            continue;
        if (m_shortlistCount < count)
            m_shortlist[m_shortlistCount++] = cell.m_position;
        else if (Vec3& worst = findWorst(std::span(m_shortlist, count)); isBetter(cell.m_position, worst))
            worst = cell.m_position;
    }
}

// Of equally far places, the last one kept makes room.
void PositionSelector::KeepNearest(const Vec3& reference, int count)
{
    const auto isNearer = [&](const Vec3& a, const Vec3& b)
    { return Distance(a, reference) < Distance(b, reference); };
    // With isNearer as the ordering, the maximum is the farthest place kept.
    KeepBest(count, isNearer,
             [&](std::span<Vec3> kept) -> Vec3&
             { return *std::max_element(kept.rbegin(), kept.rend(), isNearer); });
}

// Of equally near places, the first one kept makes room.
void PositionSelector::KeepFarthest(const Vec3& reference, int count)
{
    const auto isFarther = [&](const Vec3& a, const Vec3& b)
    { return Distance(a, reference) > Distance(b, reference); };
    // With isFarther as the ordering, the maximum is the nearest place kept.
    KeepBest(count, isFarther,
             [&](std::span<Vec3> kept) -> Vec3&
             { return *std::max_element(kept.begin(), kept.end(), isFarther); });
}

// Takes places in grid order until the list is full, without ranking them. The absolute value
// accepts both directions of the axis: a half angle of 60 asks for a cosine of at least 0.5 either
// way, which gives two opposite wedges.
void PositionSelector::KeepAlong(const Vec3& axis, float halfAngle, int count)
{
    const Vec3 line = Flattened(axis).Normalized();
    const float leastCosine = std::cos(halfAngle * DegreesToRadians);
    for (const SpatialGrid::Cell& cell : m_grid.GetCells())
        if (cell.m_valid && m_shortlistCount < count &&
            std::abs(Flattened(cell.m_position - *m_pSettings->m_pCentre).Normalized().Dot(line)) >=
                leastCosine)
            m_shortlist[m_shortlistCount++] = cell.m_position;
}

bool PositionSelector::SelectPosition(SelectionMode mode, Vec3* out)
{
    // The settings may ask for more than the shortlist array can hold.
    const int count = std::min(m_pSettings->m_maxCandidates, MaxCandidates);
    m_shortlistCount = 0;
    if (count <= 0)
        return false;
    switch (mode)
    {
    case SelectionMode::NearestToOwner:
        KeepNearest(*m_pAgent->m_pPosition, count);
        break;
    case SelectionMode::FarthestFromOwner:
        KeepFarthest(*m_pAgent->m_pPosition, count);
        break;
    case SelectionMode::NearestToCentre:
        KeepNearest(*m_pSettings->m_pCentre, count);
        break;
    case SelectionMode::FarthestFromCentre:
        KeepFarthest(*m_pSettings->m_pCentre, count);
        break;
    case SelectionMode::AlongOwnerRight:
        // A missing transform leaves the shortlist empty, so the selection fails and out keeps its
        // value.
        if (m_pOwnerTransform)
            KeepAlong(m_pOwnerTransform->GetRow(0), 45, count);
        break;
    case SelectionMode::AlongFrameForward:
        if (m_pSettings->m_pFrameTransform)
            KeepAlong(m_pSettings->m_pFrameTransform->GetRow(2), 60, count);
        break;
    }
    if (m_shortlistCount == 0)
        return false;
    *out = m_shortlist[rand() % m_shortlistCount];
    return true;
}

bool PositionSelector::SearchNewPosition(bool forced)
{
    if (!m_pSettings->m_pCentre)
        return false;
    SpatialGridSettings layout = m_gridSettings;
    // Spreads the points over the full width of the allowed circle. A maximum distance of 10 with
    // 5 columns and 5 rows gives a spacing of 4, so the points lie at -8, -4, 0, 4 and 8 from the
    // centre.
    if (layout.m_spacing <= 0)
        layout.m_spacing = 2 * m_pSettings->m_maxDistance / std::max({ layout.m_columns, layout.m_rows, 1 });
    // Cleared before the first step that can fail, so that a failed search leaves no old spot in
    // force.
    m_hasSpot = false;
    if (!m_grid.Build(m_centreCell, *m_pSettings->m_pCentre, layout))
        return false;
    RejectCandidates();
    if (!SelectPosition(m_pSettings->m_selectionMode, &m_spot))
        return false;
    m_hasSpot = true;
    // A forced search starts from a valid place, and without the commitment the next Update would
    // drop the spot for that very reason.
    m_commit = m_pSettings->m_commitToSpot || forced;
    return true;
}

// The shortlist and the verdict on the present place date from the last search and Update, while
// the spot is tested afresh here.
void PositionSelector::DebugDraw() const
{
    constexpr std::uint32_t Green = 0xFF00FF00;
    constexpr std::uint32_t Red = 0xFFFF0000;
    constexpr std::uint32_t SpotColour = 0xFF008000;
    const auto printAnswer =
        [](const Vec3& place, int pixelsLower, bool answer, const char* yes, const char* no)
    {
        if (PlaceDebugText(place, answer ? Green : Red, pixelsLower))
            GfxFont::Printf("%s", answer ? yes : no);
    };

    const Vec3 position = *m_pAgent->m_pPosition;
    DebugDrawCircle(position, m_pAgent->m_radius, 0xFFFF00FF);
    printAnswer(position, 20, m_currentValid, "Curr:Valid", "Curr:Invalid");
    printAnswer(position, 10, m_hasSpot, "Obj:Exists", "Obj:None");
    for (int i = 0; i < m_shortlistCount; ++i)
        DebugDrawCube(m_shortlist[i], 0.1f, 0xFFFFFF00);
    if (m_hasSpot)
    {
        DebugDrawCube(m_spot, 0.1f, SpotColour);
        DebugDrawCircle(m_spot, m_pAgent->m_radius, SpotColour);
        DrawDebugLine(m_spot, position, SpotColour);
        printAnswer(m_spot, -20, IsPositionValid(m_spot), "Obj:Valid", "Obj:Invalid");
    }
    if (const Vec3* const centre = m_pSettings->m_pCentre)
    {
        DebugDrawCircle(*centre, m_pSettings->m_maxDistance, Green);
        DebugDrawCircle(*centre, m_pSettings->m_minDistance, Red);
    }
}
