// Which cover a soldier takes, and whether he may shoot.
#include "AI/AIGeometry.h"
#include "AI/Squad.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Nav/GameCoverMgr.h"
#include "Npc/NpcSwitches.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>

namespace
{
constexpr float EyeHeight = 1.5f;

// Looks the handle up anew on each call and may give null, so callers test the result before use.
// ReserveCoverPoint is the exception, because IsCoverPointUsable has just proved that the point
// exists.
GameCoverPoint* FindPoint(const GDBHandle& cover)
{
    return EntityRef<GameCoverPoint>(cover).Get();
}

bool IsWithin(float value, float minimum, float maximum)
{
    return minimum <= value && value <= maximum;
}

// One region that holds the point is enough, so several regions together form one larger area.
// With no regions at all the loop finds nothing and the last line lets every point pass: a soldier
// without a tether may go anywhere.
bool IsInTether(PooledList<GDBHandle>& regions, const Vec3& point)
{
    for (const GDBHandle& region : regions)
        if (RegionMgr::IsPointInRegionByHandle(&region, point))
            return true;
    return regions.IsEmpty();
}

// His friends leave the hero room where he hides, and make way for him. Who has done what a script asked for
// stays where he is: he would look for no other cover.
bool IsHerosPlace(const Soldier& soldier, const Vec3& point)
{
    // Someone held up is given room around a spot half a metre in front of him, not around his own
    // position. If he stands at 0 and faces along x, a cover at x = 1 is 0.5 from that spot and is
    // refused, while one at x = -0.3 is 0.8 from it and stays free, unless he is in cover himself.
    constexpr float Room = 0.7f;
    constexpr float Arm = 0.5f;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const bool isDone = soldier.IsScripted() && soldier.m_scriptedRequest.m_id == GC2_SCRIPTED_REQUEST_NONE;
    if (soldier.m_category != TargetCategory::Good || isDone || !hero)
        return false;
    const Vec3 place = hero->GetPosition();
    return (hero->IsInCover() && Distance(place, point) < Room) ||
           (hero->IsHeldUp() && Distance(place + hero->m_facing * Arm, point) < Room);
}

bool FacesThreat(const GameCoverPoint& point, const Vec3& threat)
{
    // Measured to either side of the point's facing, so the threat must lie in a wedge of 90
    // degrees. Height is taken out first, and a threat on a higher floor is judged by its bearing
    // alone.
    constexpr float WidestAngle = 45;
    return HorizontalAngleBetween(Flattened(threat - point.m_position).Normalized(), point.m_facing) <=
           WidestAngle;
}

// Of the places found so far the best ones, the best first.
struct Candidates
{
    // A lower score is better, as scores are distances in metres with penalties added. The
    // preferred flag is compared before the score: a preferred cover with score 18 goes ahead of
    // one that is not and has score 2.
    struct Candidate
    {
        GDBHandle m_cover;
        float m_score = 0;
        bool m_isPreferred = false; // to all that are not, whatever their score
    };
    static constexpr int Most = 30;

    Candidate m_best[Most];
    int m_count = 0;

    static bool IsBetter(const Candidate& a, const Candidate& b)
    {
        return a.m_isPreferred != b.m_isPreferred ? a.m_isPreferred : a.m_score < b.m_score;
    }
    // Keeps m_best sorted at all times, so that the array never needs a sort at the end.
    // Candidates that compare equal stay in the order in which they were offered, except that a
    // newcomer equal to the last one of a full list takes its place.
    void Offer(const Candidate& candidate)
    {
        if (m_count == Most)
        {
            if (IsBetter(m_best[Most - 1], candidate))
                return;
            // The last one is given up before the insertion. The shift below writes one element
            // past m_count, and with 30 still counted that would lie outside the array.
            --m_count;
        }
        Candidate* const place = std::upper_bound(m_best, m_best + m_count, candidate, IsBetter);
        std::move_backward(place, m_best + m_count, m_best + m_count + 1);
        *place = candidate;
        ++m_count;
    }
};

// Which way the cover faces to which he is sent, whoever has it now.
Vec3 GetFacingAt(const Vec3& place, float radius)
{
    const GameCoverPoint* nearest = nullptr;
    GridBoxIterator entries;
    for (const PointHashMap::Entry* entry =
             GameCoverMgr::GetPointHash().BeginBoxQuery(place, radius, &entries);
         entry; entry = entries.Next())
    {
        const GameCoverPoint* const point = static_cast<const GameCoverPoint*>(entry->m_pData);
        if (point->m_active && point->m_coverType == CoverType::Low &&
            (!nearest || Distance(point->m_position, place) < Distance(nearest->m_position, place)))
            nearest = point;
    }
    return nearest ? nearest->m_facing : Vec3{};
}

// Gives a score and a preference in one of two ways. Around an anchor it is the place that
// matters, and the soldier's own distance plays no part. Otherwise the nearest cover wins, with
// preference for those that bring him clearly closer to the ring. It judges only how good a cover
// is: whether he may have it is settled by WouldTake.
Candidates::Candidate Rate(const Soldier& soldier, const GameCoverPoint& point, const Vec3& facing)
{
    constexpr float Opposite = -0.5f;
    constexpr float LeastGain = 2;
    constexpr float Detour = 3; // he makes it for a better cover, where any would do
    const CoverSearch& search = soldier.m_actions.m_search;
    // How far a position is from the ring, inside or outside it alike. With a radius of 10,
    // positions 7 and 13 metres from the anchor both give 3. With a radius of 0, as in the CENTRE
    // rows, it is the plain distance to the anchor.
    const auto getRingDistance = [&](const Vec3& position)
    { return std::abs(Distance(position, search.m_anchor) - search.m_anchorRadius); };
    if (search.m_hasAnchor && search.m_aroundAnchor)
    {
        // Where the player stands the cover is not refused, only made 3 metres worse. One at 1
        // metre from the anchor then scores 4 and loses to a free one at 3.5 metres, but still
        // wins if the next is 5 metres off.
        const bool wouldWait = !facing.IsZero() && NPCCombat::IsPlayerStandingAt(point.m_position);
        // For unit vectors the limit of -0.5 admits facings up to 120 degrees from the wanted one,
        // so only covers on the far side lose the preference. A zero facing gives 0 and all are
        // preferred.
        return { point.m_handle, getRingDistance(point.m_position) + (wouldWait ? Detour : 0),
                 point.m_facing.Dot(facing) > Opposite };
    }
    // A cover turned away from the threat gets this far only with m_ignoreCoverAngle set, as
    // IsCoverPointUsable otherwise refuses it. It then counts as 3 metres farther off.
    const float detour = soldier.HasTarget() && !FacesThreat(point, soldier.m_sensed.m_position) ? Detour : 0;
    // The gain must exceed 2 metres, so that he doesn't favour a cover for a trifling step. With a
    // ring of 10 and the soldier 18 metres from the anchor he is 8 from the ring: a cover at 13
    // metres is 3 from it and preferred, one at 17 is 7 from it and is not.
    return { point.m_handle, Distance(point.m_position, soldier.GetPosition()) + detour,
             search.m_hasAnchor &&
                 getRingDistance(soldier.GetPosition()) - LeastGain > getRingDistance(point.m_position) };
}

// The cheap questions first: most points fail one of them.
bool WouldTake(Soldier& soldier, const GameCoverPoint& point)
{
    const Vec3& threat = soldier.m_sensed.m_position;
    return point.m_coverType == CoverType::Low &&
           NPCCombat::IsCoverPointValid(soldier, point.m_handle, threat) &&
           soldier.IsCoverPointUsable(point.m_handle, threat) &&
           (!soldier.m_pSquad ||
            soldier.m_pSquad->IsPositionValidForMember(&soldier.m_handle, point.m_position)) &&
           NPCCombat::IsCoverSafeFromVisibleTargets(soldier, point.m_handle);
}
}

// A point he has reserved himself passes, so he can check or reserve again the cover he is in. The
// threat is a parameter because IsCoverSafeFromVisibleTargets also asks about targets other than
// the one he has sensed. It matters only if he has a target and m_ignoreCoverAngle is off: then
// the point must face the threat and be at least 3 metres from it.
bool Soldier::IsCoverPointUsable(const GDBHandle& cover, const Vec3& threat)
{
    constexpr float LeastDistance = 3;
    const GameCoverPoint* const point = FindPoint(cover);
    if (!point || !point->m_active ||
        (!point->m_reservedBy.IsNone() && point->m_reservedBy.m_id != m_handle.m_id) ||
        !IsInTether(m_coverTetherRegions, point->m_position) || IsHerosPlace(*this, point->m_position))
        return false;
    if (!HasTarget() || m_ignoreCoverAngle)
        return true;
    return FacesThreat(*point, threat) && Distance(threat, point->m_position) >= LeastDistance;
}

// The check comes before the release, so on failure he keeps the cover he had. On success the
// soldier's m_coverPoint and the point's m_reservedBy name each other, and a manual cover set
// earlier no longer counts.
bool Soldier::ReserveCoverPoint(const GDBHandle& cover)
{
    if (!IsCoverPointUsable(cover, m_sensed.m_position))
        return false;
    const GDBHandle taken = cover; // it may be the field that is cleared now
    ReleaseCoverPoint();
    m_coverPoint = taken;
    FindPoint(taken)->m_reservedBy = m_handle;
    m_actions.m_cover.m_isManual = false;
    return true;
}

void Soldier::ReleaseCoverPoint()
{
    GameCoverPoint* const point = FindPoint(m_coverPoint);
    // The reservation is lifted only if it is still his. If someone else holds the point by now,
    // that claim stays and he merely forgets the handle.
    if (point && point->m_reservedBy.m_id == m_handle.m_id)
        point->m_reservedBy = {};
    m_coverPoint = {};
}

// Regions add up, since IsInTether accepts a point in any one of them: each call widens where he
// may go. The cover he already holds is not checked again here.
void Grimcloak2::AddCoverTetherRegion(const GDBHandle& region)
{
    Soldier::Of(this).m_coverTetherRegions.PushBack(region);
}

// Frees him of all bounds rather than barring all covers, because an empty list lets every point
// pass.
void Grimcloak2::ClearCoverTetherRegions()
{
    Soldier::Of(this).m_coverTetherRegions.RemoveAll();
}

// Describes a cover by its values alone, without a GameCoverPoint. Nothing is reserved, and
// m_coverPoint keeps what it held. A later success of ReserveCoverPoint turns the manual flag off
// again.
void Soldier::SetManualCover(int kind, const Vec3& position, const Vec3& cellPosition, const Vec3& facing)
{
    auto& cover = m_actions.m_cover;
    cover.m_isManual = true;
    cover.m_kind = kind;
    cover.m_position = position;
    cover.m_cellPosition = cellPosition;
    cover.m_facing = facing;
}

// Replaces the whole search, so nothing of an earlier setup lingers. The place is stored both as
// tether centre and as anchor, and the two flags decide which of them the later tests read; in the
// UNUSED rows neither is read.
void Soldier::SetCoverSearch(CoverSetup setup, const Vec3& place)
{
    enum Use
    {
        UNUSED,
        RING,   // he comes nearer to it if he can, but takes the nearest cover
        CENTRE, // he takes the cover nearest to it
        TETHER, // he keeps near it
    };
    struct Row
    {
        float m_threatMinimum;
        float m_soldierMinimum;
        float m_soldierMaximum;
        float m_moveLimit;
        Use m_place;
        // One column serves two uses, told apart by m_place. For MarksmanNearTarget the 10 is the
        // least distance from the tether's centre, with no upper limit. For CompanionNearHero the
        // cover must lie between 2.5 and 10 metres from it.
        float m_radius = 0; // of the ring, or the least from the tether's centre
        float m_tetherMaximum = CoverSearch::Unlimited;
    };
    constexpr float Unlimited = CoverSearch::Unlimited;
    // The row is picked by the number of the setup, so the rows must stand in the order of
    // CoverSetup. The assertion below catches a missing row but not two that are swapped.
    static constexpr Row Rows[] = {
        { 5, 0, Unlimited, 20, RING, 10 },                   // NearTarget
        { 5, 0, Unlimited, 20, CENTRE },                     // AtObjective
        { 5, 3, Unlimited, 20, RING, 10 },                   // FromHiding
        { 5, 3, Unlimited, 20, RING, 10 },                   // IntoRange
        { 15, 5, 60, Unlimited, UNUSED },                    // EliteNearTarget
        { 5, 5, 60, Unlimited, UNUSED },                     // EliteFarFromTarget
        { 5, 0, Unlimited, Unlimited, CENTRE },              // EliteAtObjective
        { 10, 5, 80, Unlimited, UNUSED },                    // EliteWide
        { 10, 0, Unlimited, Unlimited, TETHER, 10 },         // MarksmanNearTarget
        { 10, 0, Unlimited, Unlimited, CENTRE },             // MarksmanAtObjective
        { 2.5f, 0, Unlimited, Unlimited, TETHER, 2.5f, 10 }, // CompanionNearHero
        { 2.5f, 0, Unlimited, Unlimited, UNUSED },           // CompanionAnywhere
        { 0, 0, Unlimited, Unlimited, CENTRE },              // AtPlace
    };
    static_assert(std::size(Rows) == static_cast<std::size_t>(CoverSetup::Count));

    const Row& row = Rows[static_cast<int>(setup)];
    // IntoRange takes the present distance to the target as its upper limit, so he never moves
    // farther away from it: at 25 metres only covers from 5 to 25 metres from the threat will do.
    // The distance is fixed at this call and doesn't follow the target later.
    m_actions.m_search = {
        .m_threatMinimum = row.m_threatMinimum,
        .m_threatMaximum = setup == CoverSetup::IntoRange ? m_sensed.m_distance : Unlimited,
        .m_isTethered = row.m_place == TETHER,
        .m_tetherCentre = place,
        .m_tetherMinimum = row.m_radius,
        .m_tetherMaximum = row.m_tetherMaximum,
        .m_soldierMinimum = row.m_soldierMinimum,
        .m_soldierMaximum = row.m_soldierMaximum,
        .m_hasAnchor = row.m_place == RING || row.m_place == CENTRE,
        .m_anchor = place,
        .m_anchorRadius = row.m_radius,
        .m_aroundAnchor = row.m_place == CENTRE,
        .m_moveLimit = row.m_moveLimit,
    };
}

// Without a target this is true even for a cover that doesn't exist, which is why
// IsCoverPointValid looks the point up first. The limits come from the last SetCoverSearch and are
// inclusive.
bool NPCCombat::IsCoverPointInThreatRange(const Soldier& soldier, const GDBHandle& cover, const Vec3& threat)
{
    if (!soldier.HasTarget())
        return true;
    const GameCoverPoint* const point = FindPoint(cover);
    const CoverSearch& search = soldier.m_actions.m_search;
    return point &&
           IsWithin(Distance(threat, point->m_position), search.m_threatMinimum, search.m_threatMaximum) &&
           !IsAngleObtuse(point->m_position, soldier.GetPosition(), threat);
}

bool NPCCombat::IsCoverPointValid(const Soldier& soldier, const GDBHandle& cover, const Vec3& threat)
{
    const GameCoverPoint* const point = FindPoint(cover);
    if (!point || !IsCoverPointInThreatRange(soldier, cover, threat))
        return false;
    const CoverSearch& search = soldier.m_actions.m_search;
    const Vec3 position = soldier.GetPosition();
    if (search.m_isTethered && (!IsWithin(Distance(point->m_position, search.m_tetherCentre),
                                          search.m_tetherMinimum, search.m_tetherMaximum) ||
                                IsAngleObtuse(point->m_position, position, search.m_tetherCentre)))
        return false;
    // A straight line is never longer than the route, so a point beyond the move limit can be
    // dropped here without planning one. CanReachCoverPoint later holds the route itself to the
    // same limit.
    const float distance = Distance(position, point->m_position);
    return IsWithin(distance, search.m_soldierMinimum, search.m_soldierMaximum) &&
           distance <= search.m_moveLimit;
}

bool NPCCombat::CanReachCoverPoint(Soldier& soldier, const GDBHandle& cover)
{
    const GameCoverPoint* const point = FindPoint(cover);
    if (!point)
        return false;
    const int cell = SpPortalMgr::GetCellOfPoint(point->m_position, CELL_ANY);
    const float limit = soldier.m_actions.m_search.m_moveLimit;
    Vec3 start = soldier.GetPosition();
    Vec3 end = point->m_position;
    // Without a limit any route will do. Otherwise the route must keep within the limit: a cover
    // 15 metres away in a straight line fails a limit of 20 if the way round the wall is 25.
    if (limit == CoverSearch::Unlimited)
        return NavMgr::PlotRoute(&start, soldier.GetCell(), cell, &end, nullptr);
    NavRoute route;
    NavPath::InitNodeList(&route, HEAP_MISSION, false);
    const bool found = NavPath::PlanRouteWithin(end, &route, start, soldier.GetCell(), cell, limit);
    // The route serves only to answer the question, so it is emptied whether or not one was found.
    route.Reset();
    return found;
}

// Puts him at the cover in thought: it gathers the targets available from there, lets the sensor
// choose among them and asks whether the cover would also do against that one. If there is none,
// or its position can't be had, the cover passes.
bool NPCCombat::IsCoverSafeFromVisibleTargets(Soldier& soldier, const GDBHandle& cover)
{
    const GameCoverPoint* const point = FindPoint(cover);
    if (!point)
        return false;
    PooledList<GDBHandle>& visible = TargetMgr::GetScratchList();
    soldier.m_targetSensor.GatherAvailableTargetsFrom(
        &visible, { point->m_position, point->m_position, point->m_facing });
    GDBHandle worst;
    Vec3 threat;
    const bool isThreatened = soldier.m_targetSensor.ChooseBestTarget(visible, soldier.m_sensed.m_handle,
                                                                      point->m_position, &worst) &&
                              TargetMgr::GetTargetPosition(&worst, &threat);
    // The list is borrowed from TargetMgr and has to be handed back empty. It is cleared only
    // after the choice has read it, and before either result is returned.
    visible.RemoveAll();
    return !isThreatened ||
           (soldier.IsCoverPointUsable(cover, threat) && IsCoverPointInThreatRange(soldier, cover, threat));
}

// Works in two passes: WouldTake and Rate fill the list of candidates, then the first that can be
// reached wins. Routes are thus planned for at most 30 points, and a reachable cover that didn't
// make the list is not found. The out handle is written only on success. Nothing is reserved here;
// that takes ReserveCoverPoint.
bool NPCCombat::FindBestCoverPoint(Soldier& soldier, GDBHandle* out, float radius)
{
    const CoverSearch& search = soldier.m_actions.m_search;
    Candidates candidates;
    // Where any cover would do, he keeps to the side of the wall to which he is sent.
    const Vec3 facing =
        soldier.m_ignoreCoverAngle && search.m_aroundAnchor ? GetFacingAt(search.m_anchor, radius) : Vec3{};
    GridBoxIterator entries;
    for (const PointHashMap::Entry* entry = GameCoverMgr::GetPointHash().BeginBoxQuery(
             search.m_aroundAnchor ? search.m_anchor : soldier.GetPosition(), radius, &entries);
         entry; entry = entries.Next())
    {
        const GameCoverPoint& point = *static_cast<const GameCoverPoint*>(entry->m_pData);
        if (WouldTake(soldier, point))
            candidates.Offer(Rate(soldier, point, facing));
    }
    for (const Candidates::Candidate& candidate : std::span(candidates.m_best, candidates.m_count))
        if (CanReachCoverPoint(soldier, candidate.m_cover))
        {
            *out = candidate.m_cover;
            return true;
        }
    return false;
}

// A player who is in cover doesn't count, however near he is. Without a player the answer is no.
bool NPCCombat::IsPlayerStandingAt(const Vec3& place)
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    return player && !player->IsInCover() && Distance(player->GetPosition(), place) < 1;
}

// Measures from the cover and not from where the soldier is now, so it can be asked before he goes
// there. The limits are those in m_cover, apart from the threat limits of the search.
bool NPCCombat::IsInAttackRange(const Soldier& soldier, const GDBHandle& cover)
{
    const GameCoverPoint* const point = FindPoint(cover);
    const auto& range = soldier.m_actions.m_cover;
    return point &&
           (!soldier.HasTarget() || IsWithin(Distance(point->m_position, soldier.m_sensed.m_position),
                                             range.m_attackMinimum, range.m_attackMaximum));
}

// The offset moves the start of the ray away from where he stands, so a shot can be tested from a
// spot beside him. Range is still judged by the sensed distance, which the offset doesn't change,
// with 2 metres to spare: a spell of 20 metres passes up to 22. Each call also overwrites the
// debug record, blocked or not.
bool NPCCombat::HasClearShot(Soldier& soldier, const Vec3& offset)
{
    constexpr float RangeMargin = 2;
    const Vec3 start = soldier.GetPosition() + offset + WorldUp * EyeHeight;
    const Vec3 delta = soldier.m_sensed.m_position + WorldUp * EyeHeight - start;
    RayQueryResult hit;
    const bool isBlocked =
        PhysIntersect::RayTest(&hit, start, delta, soldier.m_wandCell, PHYS_STATIC, {}, TRIANGLE_NO_SHOTS);
    auto& debug = soldier.m_debug;
    debug.m_shotTested = true;
    debug.m_shotBlocked = isBlocked;
    debug.m_shotFrom = start;
    debug.m_shotDelta = delta;
    debug.m_shotHit = hit.m_point;
    const SoldierActions& actions = soldier.m_actions;
    return !isBlocked &&
           (!soldier.HasTarget() ||
            soldier.m_sensed.m_distance <=
                SpellsMgr::GetSpellRange(actions.m_attackDescriptor, actions.m_attackSpell) + RangeMargin);
}

bool NPCCombat::IsAimWithinFacing(const Soldier& soldier)
{
    // For unit vectors this is 60 degrees to either side of straight ahead. A zero direction
    // passes, as there is then nothing to turn to.
    constexpr float LeastCosine = 0.5f;
    const Vec3& direction = soldier.m_sensed.m_direction;
    return direction.IsZero() || direction.Dot(soldier.GetForward()) >= LeastCosine;
}

// Asks about target, facing, the switch and time, but not about walls: that is left to
// HasClearShot. After a shot at 10 seconds with an interval of 2 he may fire once the clock is
// past 12, not at 12 exactly.
bool NPCCombat::CanFire(const Soldier& soldier)
{
    return soldier.HasTarget() && IsAimWithinFacing(soldier) && !g_npcSwitches.m_firingOff &&
           g_gameClock.m_totalSeconds > soldier.m_actions.m_lastShotTime + soldier.m_actions.m_shotInterval;
}

void NPCCombat::TryStartAttack(Soldier& soldier, float interval, float extraInterval)
{
    if (soldier.IsAttackRunning() || !CanFire(soldier))
        return;
    soldier.StartAttack();
    // Drawn after the attack has begun, so it governs the wait for the next one; CanFire has
    // judged this attack by the interval drawn before.
    soldier.m_actions.m_shotInterval = RandFloat(interval + extraInterval, interval);
}
