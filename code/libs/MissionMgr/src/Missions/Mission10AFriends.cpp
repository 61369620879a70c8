/*
 * Runs the companions' fighting on the battlements as a state machine. UpdateCompanionBattleAI
 * puts a short-lived Friend over each living companion, while what must last (state, start time,
 * post, returning mark) stays in the mission's m_slots. The usual round is to choose a post, go
 * there, then alternate between cover and firing. A near enemy breaks this off for free fighting,
 * and a hero who gets too far ahead draws the companion after him.
 */
#include "Mission10A.h"
#include "Player/PlayerMgr.h"

#include <cstdio>

// On the battlements each friend fights from posts near the hero, and runs after him when he goes on.
namespace
{
constexpr float EnemyNear = 7.5f; // metres, as the next
constexpr float Leash = 12.5f;
constexpr float Rejoined = 6.5f;
constexpr float Patience = 3; // seconds
// Inside this region posts are not used: Choose leads to SpecialCase, where the companion keeps to
// the hero.
constexpr char NoPosts[] = "M10A_REG_B2_SpecialCase";

// Made afresh for each update, so m_heroDistance is a snapshot. The order of members matters:
// m_slot is initialised from m_mission and m_index, m_heroDistance from m_soldier and m_hero.
struct Friend
{
    Mission10ARecord& m_mission;
    int m_index;
    Grimcloak2& m_soldier;
    const Player& m_hero;
    CompanionBattleSlot& m_slot = m_mission.m_slots[m_index];
    float m_heroDistance = LevelDistance(m_soldier.GetPosition(), m_hero.GetPosition());

    // Restarts the clock too, so HasPassed measures from entry unless a state resets m_time
    // itself, as Guard and FightOn do.
    void GoTo(CompanionBattleSlot::State state)
    {
        m_slot.m_state = state;
        m_slot.m_time = g_gameClock.m_totalSeconds;
    }
    bool HasPassed(float seconds) const { return g_gameClock.m_totalSeconds > m_slot.m_time + seconds; }

    // Who follows stays behind the hero on the way to the court. While the hero hides at its side, or the way
    // is shut, that would be for ever.
    bool HasRejoined() const { return m_heroDistance < Rejoined || HasPassed(Patience); }

    // Leaves out enemies more than 1 below the companion, so that those on a lower level neither
    // drive him from his post nor become targets. Those above him count at any height.
    template<class Visit>
    void ForEachEnemyHere(Visit visit) const
    {
        constexpr float Below = 1;
        ForEachEnemy(
            [&](Grimcloak2& enemy)
            {
                if (enemy.GetPosition().y >= m_soldier.GetPosition().y - Below)
                    visit(enemy);
            });
    }

    // The height test is against the companion, not the place, even when a distant post is asked
    // about.
    bool IsEnemyNear(const Vec3& place) const
    {
        bool isNear = false;
        ForEachEnemyHere([&](const Grimcloak2& enemy)
                         { isNear |= LevelDistance(enemy.GetPosition(), place) < EnemyNear; });
        return isNear;
    }
    bool IsEnemyNear() const { return IsEnemyNear(m_soldier.GetPosition()); }

    void Drop()
    {
        Shoot(&m_soldier, false);
        m_soldier.SetForcedTarget(nullptr);
        m_soldier.ClearScriptedRequest();
    }

    void Engage()
    {
        Drop();
        m_slot.m_post = {}; // he may go back to it
        m_soldier.SetType(GC2_TYPE_COMPANION);
        GoTo(CompanionBattleSlot::Engaged);
    }

    void FollowHero()
    {
        ::FollowHeroTo(&m_soldier, "M10A_LOC_Checkpoint_3_Aldren", m_index == 0 ? -3.5f : -5.5f);
        m_slot.m_returning = true;
    }

    void Return()
    {
        Drop();
        FollowHero();
        GoTo(CompanionBattleSlot::Return);
    }

    void Rejoin()
    {
        m_slot.m_returning = false;
        m_soldier.SetType(GC2_TYPE_SCRIPTED);
        GoTo(CompanionBattleSlot::Choose);
    }

    float GetDistanceToHero(const Vec3& post) const { return LevelDistance(post, m_hero.GetPosition()); }

    // In a fight he does not leave the hero for one.
    bool IsFree(const Vec3& post) const
    {
        return m_mission.CountEnemies() == 0 || (GetDistanceToHero(post) < Leash && !IsEnemyNear(post));
    }

    // But for his own the nearest free one to the hero, or zero; while the hero is on the near side, one
    // ahead of him.
    Vec3 FindOtherPost() const
    {
        constexpr int Posts = 6;
        const bool isOnNearSide = IsHeroIn("M10A_REG_E_AldrenOnNearSide");
        const Vec3 hero = m_hero.GetPosition();
        // Zero stands for none yet, so the first free post is taken without a comparison. With
        // free posts 9, 7 and 8 from the hero, the second then wins, provided on the near side
        // that its z is beyond the hero's.
        Vec3 best = {};
        for (int i = 1; i <= Posts; ++i)
        {
            char name[48];
            snprintf(name, sizeof name, "M10A_LOC_Baby%s_%i", m_index == 0 ? "Tobbin" : "Velmira", i);
            Vec3 post;
            if (!GetLocatorPosition(name, &post) || post == m_slot.m_post || !IsFree(post))
                continue;
            const bool isBetter =
                GetDistanceToHero(post) < GetDistanceToHero(best) && (!isOnNearSide || post.z > hero.z);
            if (best.IsZero() || isBetter)
                best = post;
        }
        return best;
    }

    // The hero is too far from it, and there is a nearer one, or none. Who left it for less would only come
    // back.
    bool IsPostLeftBehind(float leash) const
    {
        // Example: a post 11 from the hero, with the leash at 9.5, is left for one at 8. With no
        // other post it is kept, as 11 is within the full Leash of 12.5.
        const float distance = GetDistanceToHero(m_slot.m_post);
        if (distance <= leash)
            return false;
        const Vec3 other = FindOtherPost();
        return other.IsZero() ? distance > Leash : GetDistanceToHero(other) < distance;
    }

    void PickPost()
    {
        constexpr float Radius = 2.5f; // all of the near side of its wall
        // m_post still names the last post here unless Engage cleared it, so a post he has just
        // given up is not picked again at once.
        const Vec3 post = FindOtherPost();
        if (post.IsZero())
            return Engage(); // from any cover about him
        // Drop must come before the new request, since it clears the scripted one.
        Drop();
        m_soldier.SetType(GC2_TYPE_SCRIPTED);
        m_soldier.RequestHoldCover(post, Radius);
        m_slot.m_post = post;
        GoTo(CompanionBattleSlot::GoToPost);
    }

    // The way there may be long: he gives it up only while he stands about.
    void GoToPost()
    {
        // Reaching cover counts first, then a near enemy. After 3 seconds a companion standing
        // about goes after a hero beyond 12.5, or else chooses again; one still busy chooses again
        // only if his post has been left behind.
        const bool standsAbout = !m_soldier.IsInterrupted();
        if (m_soldier.IsHiddenInCover())
            GoTo(CompanionBattleSlot::AtPost);
        else if (IsEnemyNear())
            Engage();
        else if (HasPassed(Patience) && standsAbout && m_heroDistance > Leash)
            Return();
        else if (HasPassed(Patience) && (standsAbout || IsPostLeftBehind(Leash)))
            GoTo(CompanionBattleSlot::Choose);
    }

    void StandAtPost()
    {
        if (IsEnemyNear())
            return Engage();
        if (!HasPassed(Patience))
            return;
        const bool areEnemiesAbout = m_mission.CountEnemies() > 0;
        if (areEnemiesAbout)
            GoTo(CompanionBattleSlot::Guard);
        else if (IsPostLeftBehind(Leash))
            GoTo(CompanionBattleSlot::Choose);
    }

    // Fires for 3 seconds at a target, then goes back to AtPost for 3 more unless an enemy comes
    // near, so cover and fire alternate. Without a target he holds fire and stays in this state.
    void Guard()
    {
        if (IsEnemyNear())
            return Engage();
        bool hasTarget = m_soldier.HasTarget();
        if (!hasTarget)
        {
            // A dot product of 0.5 is 60 degrees from his facing. Of several enemies within it,
            // the last one visited stays the target.
            constexpr float Ahead = 0.5f;
            ForEachEnemyHere(
                [&](const Grimcloak2& enemy)
                {
                    const Vec3 way = (enemy.GetPosition() - m_soldier.GetPosition()).Normalized();
                    if (way.Dot(m_soldier.GetForward()) < Ahead)
                        return;
                    m_soldier.SetForcedTarget(&enemy.m_handle);
                    hasTarget = true;
                });
            if (hasTarget)
                m_slot.m_time = g_gameClock.m_totalSeconds;
        }
        Shoot(&m_soldier, hasTarget);
        constexpr float ShorterLeash = 3;
        if (IsPostLeftBehind(Leash - (m_index == 0 ? ShorterLeash : 0)))
            return GoTo(CompanionBattleSlot::Choose);
        if (hasTarget && HasPassed(Patience))
        {
            Shoot(&m_soldier, false);
            m_soldier.SetForcedTarget(nullptr);
            GoTo(CompanionBattleSlot::AtPost);
        }
    }

    // Each update with an enemy near renews m_time, so patience runs from the last such moment.
    // After that he goes for a free post; if there is none he follows a hero who is too far away,
    // or fights on where he is.
    void FightOn()
    {
        const bool isLeftBehind = m_heroDistance > Leash;
        if (IsEnemyNear())
            m_slot.m_time = g_gameClock.m_totalSeconds;
        else if ((isLeftBehind || HasPassed(Patience)) && !FindOtherPost().IsZero())
            Rejoin();
        else if (isLeftBehind)
            Return();
    }

    // Between 6.5 and 12.5 nothing changes, which keeps him from switching to and fro at one
    // distance. The type test and m_returning keep the requests from being repeated on every
    // update.
    void StayWithHero()
    {
        if (!IsHeroIn(NoPosts))
        {
            m_soldier.ClearScriptedRequest();
            m_soldier.ClearCoverTetherRegions();
            return Rejoin();
        }
        if (m_heroDistance < Rejoined && m_soldier.m_type != GC2_TYPE_COMPANION)
        {
            m_slot.m_returning = false;
            m_soldier.SetType(GC2_TYPE_COMPANION);
            KeepToCoverIn(&m_soldier, NoPosts);
        }
        else if (m_heroDistance > Leash && !m_slot.m_returning)
        {
            m_soldier.ClearCoverTetherRegions();
            FollowHero();
        }
    }

    void Update()
    {
        switch (m_slot.m_state)
        {
        case CompanionBattleSlot::Choose:
            return GoTo(IsHeroIn(NoPosts) ? CompanionBattleSlot::SpecialCase : CompanionBattleSlot::PickPost);
        case CompanionBattleSlot::PickPost:
            return PickPost();
        case CompanionBattleSlot::GoToPost:
            return GoToPost();
        case CompanionBattleSlot::AtPost:
            return StandAtPost();
        case CompanionBattleSlot::Guard:
            return Guard();
        case CompanionBattleSlot::Return:
            if (HasRejoined())
                Rejoin();
            return;
        case CompanionBattleSlot::Engaged:
            return FightOn();
        case CompanionBattleSlot::SpecialCase:
            return StayWithHero();
        }
    }
};
}

void Mission10ARecord::UpdateCompanionBattleAI()
{
    // Without a hero, or for a companion who is missing or dead, the slot stays as it was.
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const std::array<Grimcloak2*, Friends> companions = m_companions.Get();
    for (int i = 0; i < Friends; ++i)
        if (hero && companions[i] && companions[i]->m_health > 0)
            Friend{ *this, i, *companions[i], *hero }.Update();
}
