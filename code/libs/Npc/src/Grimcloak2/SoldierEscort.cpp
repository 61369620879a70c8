/*
 * Runs a scripted request as a state machine of six states. RequestEscortAlongPath stores the
 * settings, the path and the hero's first progress. After that each update of RequestStateEscort
 * measures where the two are, ends the request when the path is gone or has been walked to its
 * end, and otherwise runs the Guide method for the present state. Guide and Situation live for one
 * frame, while the Escort record carries state, times and progress on to the next.
 */
#include "Npc/src/Grimcloak2/Soldier.h"

#include "GameSys/GameTimer.h"
#include "Nav/NavData.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"

#include <cmath>
#include <iterator>

// A scripted soldier leads the hero along a path: he walks ahead, waits, looks round, and fetches him.
namespace
{
using Escort = ScriptedRequest::Escort;

constexpr float NearHero = 2;  // metres, as the next
constexpr float FarBehind = 8; // from there he runs back
constexpr float FarFromHero = 3;
constexpr float LineInterval = 30; // seconds
constexpr float Aligned = 0.9f;    // the cosine from which he no longer turns before he goes

// A negative setting means that none is given, while zero is a real one: OrElse(-1, 5) is 5,
// OrElse(0, 5) is 0.
float OrElse(float setting, float usual)
{
    return setting < 0 ? usual : setting;
}

// Where the two are, as one frame finds them. Distances are metres; progress runs from 0 to 1.
struct Situation
{
    Vec3 m_along; // the path's direction where the soldier is, level
    Vec3 m_toHero;
    Vec3 m_heroHead;
    float m_heroProgress;
    float m_progress;
    float m_heroOffPath;  // the hero from his nearest point of the path
    float m_toHeroOnPath; // the soldier from that point
    float m_fromStart;    // of the path, as the next
    float m_fromEnd;
    float m_distance; // between the two

    bool IsHeroAhead() const { return m_heroProgress > m_progress; }
};

// The hero's progress jumps where the path comes near itself: a leap counts only when he could have walked
// it.
bool AcceptsProgress(const Escort& escort, const Player& hero, const Vec3& onPath, float progress)
{
    constexpr float LargestStep = 0.2f;
    constexpr float HeightTolerance = 1;
    // From 0.30 a step to 0.45 passes at once, while one to 0.60 has to stand the walk test below,
    // as does every step when the setting asks for it.
    if (!escort.m_settings.m_walkableProgressOnly &&
        std::abs(progress - escort.m_playerProgress) <= LargestStep)
        return true;
    const Vec3 position = hero.GetPosition();
    const NavData* const grid = NavMgr::FindNavDataAt(hero.GetCell(), position, HeightTolerance);
    return grid && grid->IsLineWalkable(position, onPath);
}

// Also writes the escort's m_playerProgress, unless the leap is refused. Then the former progress
// stands, although the distances below are still taken to the new nearest point.
Situation Measure(const Soldier& soldier, Escort& escort, const Path& path, const Player& hero)
{
    Vec3 onPath = {};
    path.FindNearestPoint(hero.GetPosition(), &onPath);
    const float heroProgress = path.GetProgressAtPoint(onPath);
    if (AcceptsProgress(escort, hero, onPath, heroProgress))
        escort.m_playerProgress = heroProgress;
    PathFrame node = {};
    path.GetNode(path.FindNearestPoint(soldier.GetPosition()), &node);

    const Vec3 position = soldier.GetPosition();
    return { .m_along = GetLevelDirection(node.m_forward, soldier.GetForward()),
             .m_toHero = hero.GetPosition() - position,
             .m_heroHead = hero.m_headPosition,
             .m_heroProgress = escort.m_playerProgress,
             .m_progress = path.GetProgressAtPoint(position),
             .m_heroOffPath = Distance(hero.GetPosition(), onPath),
             .m_toHeroOnPath = Distance(position, onPath),
             .m_fromStart = Distance(position, path.GetPointAtDistance(0)),
             .m_fromEnd = Distance(position, path.GetPointAtDistance(1)),
             .m_distance = Distance(hero.GetPosition(), position) };
}

// One frame's decisions. Update gives the first four members in this order; the others are worked
// out from m_settings, which therefore has to be declared before them, as m_resume before m_near.
// With the usual values he waits from 5, resumes at 3, and m_near is 4. It holds references, so it
// must not outlive the frame.
struct Guide
{
    Soldier& m_soldier;
    Escort& m_escort;
    const EscortSettings& m_settings;
    const Situation& m_now;
    const float m_offset = m_settings.m_distanceOffset;
    const float m_wait = OrElse(m_settings.m_waitDistance, 5);
    const float m_resume = OrElse(m_settings.m_resumeDistance, 3);
    const float m_near = m_resume + 1; // the hero has caught up

    // True once he faces that way; until then he does nothing else.
    bool TurnTo(const Vec3& direction)
    {
        if (m_soldier.GetForward().Dot(direction) >= Aligned)
            return true;
        // This only states a wish; the caller keeps its state and asks again in the next frame.
        m_soldier.m_movement.m_turnRate = m_soldier.GetTurnRate();
        m_soldier.m_movement.m_facingDir = direction;
        return false;
    }

    void SetGait()
    {
        constexpr GC2_MOVETREE_LOCO Gaits[] = { GC2_MOVETREE_LOCO_WALK, GC2_MOVETREE_LOCO_RUN,
                                                GC2_MOVETREE_LOCO_RUNUNDERFIRE };
        static_assert(std::size(Gaits) == EscortSettings::GaitCount);
        m_soldier.m_movement.SetLocoMode(Gaits[m_settings.m_gait]);
    }

    void SetGaitOrRun(float runsFrom)
    {
        SetGait();
        if (m_now.m_toHeroOnPath > m_offset + runsFrom)
            m_soldier.m_movement.SetLocoMode(GC2_MOVETREE_LOCO_RUN);
    }

    // Starts a walk along the path in a new state. The old walk is ended first, as the new one may
    // go the other way. Wait passes false for looks when he backs away, so that his head does not
    // track the hero then.
    void Follow(Escort::State state, PathStartDirection direction, bool looks = true)
    {
        constexpr float LookLimit = 45;
        m_escort.m_state = state;
        m_soldier.StopFollowingPath();
        m_soldier.FollowPath(m_escort.m_path.Get(), PathType::OneWay, true, direction);
        m_soldier.TrackHead(looks);
        m_soldier.m_lookAt.m_angleLimit = LookLimit;
        SetGait();
    }

    void Stop()
    {
        m_escort.m_state = Escort::Wait;
        // Both clocks start anew, so the lost time and the face delay in Wait count from this
        // stop.
        m_escort.m_waitStartTime = m_escort.m_playerNearTime = ScaledNow();
        m_soldier.StopFollowingPath();
        m_soldier.m_movement.Stand(GC2_MOVETREE_LOCO_READYIDLE);
    }

    void AskToStayClose()
    {
        constexpr float Patience = 10;
        // m_lastLineTime moves only when a line is really queued, so a failed draw of the chance
        // costs no waiting time.
        if (m_settings.m_stayCloseLine.IsNone() || !RandChance(m_settings.m_stayCloseChance) ||
            ScaledNow() - m_escort.m_lastLineTime <= LineInterval)
            return;
        DialogueController::QueueScriptedDialogue(m_settings.m_stayCloseLine, Patience);
        m_escort.m_lastLineTime = ScaledNow();
    }

    void StopForHero()
    {
        Stop();
        // Drops a turn that was asked for earlier; Wait turns him to the hero after its own delay.
        m_soldier.m_movement.m_facingDir = m_soldier.GetForward();
        AskToStayClose();
    }

    // He stands until he is told to start at once or to lead always, or until the hero is within 4
    // metres plus the offset or already ahead. Then he turns along the path, unless that is
    // switched off, and sets out.
    void Start()
    {
        constexpr float Beside = 4;
        const bool isReady = m_settings.m_startAtOnce || m_settings.m_mode == EscortSettings::LeadAlways ||
                             m_now.m_distance < m_offset + Beside || m_now.IsHeroAhead();
        if (isReady && (m_settings.m_noInitialTurn || TurnTo(m_now.m_along)))
            Follow(Escort::Lead, PathStartDirection::Forwards);
    }

    void Lead()
    {
        m_soldier.m_movement.m_facingDir = m_now.m_along;
        // In a mode other than these two, or with the hero too far off in LeadNear, he leaves this
        // state at once: he stops if the hero is not ahead, and catches up if he is.
        if (m_settings.m_mode == EscortSettings::LeadAlways ||
            (m_settings.m_mode == EscortSettings::LeadNear && m_now.m_distance < m_offset + m_wait))
            SetGait();
        else if (!m_now.IsHeroAhead())
            Stop();
        else
        {
            // No Follow is needed: he already walks the path forwards, and only the state changes.
            m_escort.m_state = Escort::CatchUp;
            AskToStayClose();
        }
    }

    // The first branch that applies takes the frame, even if he only turns in it: backing away,
    // leading on, catching up, going back for a lost hero. If none applies, he holds his direction
    // and faces the hero once the delay is over.
    void Wait()
    {
        constexpr float OnPath = 5.5f;
        const float farthest = m_settings.m_waitDistance < 0 ? OnPath : m_wait + 1;
        // While this holds, the lost time does not run. With no offset and the usual settings the
        // limit is 5.5 metres if the hero is within 5.5 of the path, otherwise only 4.
        if (m_now.m_toHeroOnPath < m_offset + (m_now.m_heroOffPath < m_offset + OnPath ? farthest : m_near))
            m_escort.m_playerNearTime = ScaledNow();
        m_soldier.TrackHead(true);
        m_soldier.m_lookAt.SetTarget(m_now.m_heroHead, m_soldier.GetHeadPosition());

        if (MustBackAway())
        {
            // Away from the hero: back towards the start if he is ahead, on towards the end if
            // not.
            const Vec3 away = m_now.IsHeroAhead() ? -m_now.m_along : m_now.m_along;
            if (TurnTo(away))
                Follow(Escort::BackAway,
                       m_now.IsHeroAhead() ? PathStartDirection::Backwards : PathStartDirection::Forwards,
                       false);
        }
        else if (m_now.m_distance < m_offset + m_resume && !m_now.IsHeroAhead() &&
                 (m_settings.m_mode != EscortSettings::LeadAhead || m_now.m_heroProgress >= m_now.m_progress))
        {
            if (TurnTo(m_now.m_along))
                Follow(Escort::Lead, PathStartDirection::Forwards);
        }
        else if (m_now.IsHeroAhead() &&
                 m_now.m_toHeroOnPath > m_offset + OrElse(m_settings.m_catchUpDistance, NearHero))
        {
            if (TurnTo(m_now.m_along))
                Follow(Escort::CatchUp, PathStartDirection::Forwards);
        }
        else if (ScaledNow() - m_escort.m_playerNearTime > OrElse(m_settings.m_lostTime, 5))
        {
            if (TurnTo(-m_now.m_along))
                Follow(Escort::GoBack, PathStartDirection::Backwards);
        }
        else
            m_soldier.m_movement.m_facingDir =
                ScaledNow() - m_escort.m_waitStartTime > OrElse(m_settings.m_faceDelay, 1)
                    ? m_now.m_toHero
                    : m_soldier.GetForward();
    }

    // He does not step off either end of the path.
    bool HasRoom(const Vec3& way) const
    {
        return (m_soldier.GetForward().Dot(way) > 0 ? m_now.m_fromStart : m_now.m_fromEnd) >
               m_offset + NearHero;
    }

    bool MustBackAway() const
    {
        return m_settings.m_backAway && m_settings.m_mode == EscortSettings::LeadAhead &&
               m_now.m_distance < NearHero && HasRoom(m_now.m_along);
    }

    // With no offset and the usual settings he stops 3.5 metres from the hero's point if the hero
    // is 1 metre off the path. While he is still farther along than the hero he keeps going, and
    // runs if more than 8 metres remain.
    void GoBack()
    {
        if (m_now.m_heroOffPath < m_offset + NearHero && m_now.m_toHeroOnPath < m_offset + m_near)
            StopForHero();
        else if (m_now.m_progress > m_now.m_heroProgress)
            SetGaitOrRun(FarBehind);
        else if (m_settings.m_mode != EscortSettings::LeadAhead || m_now.m_toHeroOnPath > m_near - m_offset)
            StopForHero();
    }

    void CatchUp()
    {
        if (!m_now.IsHeroAhead())
        {
            if (TurnTo(m_now.m_along))
                m_escort.m_state = Escort::Lead;
        }
        else if (m_settings.m_mode == EscortSettings::LeadAhead &&
                 m_now.m_toHeroOnPath < m_offset + OrElse(m_settings.m_catchUpDistance, NearHero))
        {
            Stop();
            AskToStayClose();
        }
        else
            SetGaitOrRun(FarFromHero);
    }

    void BackAway()
    {
        const bool forwards = m_soldier.m_follower.m_direction > 0;
        const Vec3 way = forwards ? m_now.m_along : -m_now.m_along;
        const bool hasPassedHero = forwards ? m_now.IsHeroAhead() : m_now.m_progress > m_now.m_heroProgress;
        // Only LeadAhead has this end. With an offset of 1 he starts to back away below 2 metres
        // and is far enough above 3.
        const bool isFarEnough =
            m_settings.m_mode == EscortSettings::LeadAhead && m_now.m_distance > m_offset + NearHero;
        if (HasRoom(way) && !hasPassedHero && !isFarEnough)
        {
            m_soldier.m_movement.m_facingDir = m_soldier.GetForward();
            m_soldier.m_movement.Stand(GC2_MOVETREE_LOCO_WALK);
        }
        else if (TurnTo(way))
            Stop();
    }
};

void Update(Soldier& soldier, Escort& escort)
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const Path* const path = escort.m_path.Get();
    // The state and its times stay as they are until he is free again and there is a hero.
    if (soldier.IsInterrupted() || !hero)
        return;
    if (!path)
        return soldier.EndScriptedRequest();
    const Situation now = Measure(soldier, escort, *path, *hero);
    const bool walks = escort.m_state == Escort::Lead || escort.m_state == Escort::GoBack ||
                       escort.m_state == Escort::CatchUp;
    // Following may also end at the start of the path, after he has gone back; the progress tells
    // the two ends apart.
    if (walks && !soldier.m_followingPath && now.m_progress > 0.5f)
        return soldier.EndScriptedRequest(); // he has led him there

    // Indexed by m_state, so the order has to be that of Escort::State, as for EscortNames in
    // SoldierDebug.cpp.
    constexpr void (Guide::*States[])() = { &Guide::Start,  &Guide::Lead,    &Guide::Wait,
                                            &Guide::GoBack, &Guide::CatchUp, &Guide::BackAway };
    Guide guide = { soldier, escort, escort.m_settings, now };
    (guide.*States[escort.m_state])();
}
}

// Entering saves his gait and leaving gives it back. The call ::Update means the function above,
// even if Soldier has a member of that name.
int Soldier::RequestStateEscort(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    Escort& escort = soldier.m_scriptedRequest.m_escort;
    if (phase == STATE_ENTER)
        escort.m_savedLocoMode = soldier.m_movement.m_locoMode;
    else if (phase == STATE_UPDATE)
        ::Update(soldier, escort);
    else
    {
        soldier.m_movement.SetLocoMode(static_cast<GC2_MOVETREE_LOCO>(escort.m_savedLocoMode));
        soldier.StopFollowingPath();
        // After a hit he finds out anew where he is.
        escort.m_state = Escort::Start;
    }
    return 0;
}

void Grimcloak2::RequestEscortAlongPath(const EscortSettings* settings, Path* path)
{
    Soldier& soldier = Soldier::Of(this);
    // If the request is refused, nothing is written here.
    if (!soldier.MakeRequest(GC2_SCRIPTED_ESCORT_ALONG_PATH))
        return;
    Escort& escort = soldier.m_scriptedRequest.m_escort;
    // Without settings the ones already stored stay in force.
    if (settings)
        escort.m_settings = *settings;
    escort.m_path = EntityRef<Path>(path ? path->m_handle : GDBHandle());
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Gives AcceptsProgress a value to measure the first step against.
    escort.m_playerProgress = path && hero ? path->GetProgressAtPoint(hero->GetPosition()) : 0;
}
