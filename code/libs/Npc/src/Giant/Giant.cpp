/*
 * Runs the giant: a state machine that walks paths, swings, throws a rock, stomps, rages and
 * falls. Animation events set m_cues between updates; Update lets the current state read them,
 * passes the chosen m_action to the animation as flags, and then clears them. Hits wear down
 * m_angerHealth rather than his life, and at zero he charges to the end of his path and rages
 * until he is calmed or time runs out. The rock is a spell plus a visible entity that UpdateRock
 * keeps together. Mission orders come in through calls such as WalkAlong and Kill, and once he
 * falls no other state is accepted.
 */
#include "Npc/Giant.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/Mission08A.h"
#include "PathMgr/Path.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <utility>

namespace
{
// The order ties each bone to the slot of the same index in m_bodyParts.
constexpr const char* BodyPartBones[] = { "RightArm", "LeftArm", "Spine2", "Head" };

// What changes with the difficulty. The key is looked up in the node's own data, and m_angerHealth
// serves where the node does not have it.
struct Level
{
    const char* m_pAngerKey;
    float m_angerHealth;
    float m_stompDamage; // to who stands as far away as it reaches
};
constexpr Level Levels[] = { // by the difficulty
    { "AngryStateHealthEasy", 360, 350 },
    { "AngryStateHealth", 300, 200 },
    { "AngryStateHealthHard", 330, 230 }
};
static_assert(std::size(Levels) == DIFFICULTY_COUNT);

// Runs on m_totalSeconds, while the pauses and the invulnerable time run on ScaledNow; the two
// must not be mixed in one comparison.
float GetSecondsIn(const StateMachine& state)
{
    return g_gameClock.m_totalSeconds - state.m_changeTime;
}

// The sign of the dot product decides. With forward (0, 0, 1) and the point at (3, 0, -1) from him
// it is -1, so behind; a point exactly at his side gives 0 and does not count.
bool IsBehind(const Giant& giant, const Vec3& point)
{
    return giant.GetForward().Dot(point - giant.GetPosition()) < 0;
}

void CreateEffect(const NameKey& name, const Matrix44& place)
{
    if (!name.IsNone())
        CreateEntityFromNode(LevelMgr::FindActiveNamedData(name), place, nullptr);
}
}

// The GIANT_STATE numbers pick from this table, so its order has to match theirs.
const StateFunction Giant::States[] = {
    RunState<&Giant::StateIdle>,
    RunState<&Giant::StateAttackMelee>,
    RunState<&Giant::StateAttackRanged>,
    RunState<&Giant::StateTraveling>,
    RunState<&Giant::StateRageTraveling>,
    RunState<&Giant::StateRage>,
    RunState<&Giant::StateFalling>,
    RunState<&Giant::StateAttackStomp>,
    RunState<&Giant::StateAttackStompAdvance>,
    RunState<&Giant::StateTaunt>,
    RunState<&Giant::StateIgnorantCharge>,
};

// ---- Set-up

bool Giant::Create(const NamedData* node, GDBHandle* out)
{
    Giant* const self = AllocEntity<Giant>("Entity:Giant");
    self->ReadSettings(*node);
    self->Init(*node, { .m_type = NPC_GIANT,
                        .m_agentRadius = 1,
                        .m_bodySize = { 1, 2, 1 },
                        .m_mass = BVHObj::InfiniteMass,
                        .m_health = 10, // nothing takes it from him
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_GIANT,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL });
    self->SetBodyCollision(true);
    // Hits go to OnHit, which takes them from the anger health and leaves the fixed health above
    // alone.
    self->m_pfnOnHit = OnHit;
    self->InitWalking(*node, 10, 10);
    self->m_sensor.m_useLineOfSight = self->m_sensor.m_perceptionOn = false;
    self->ListenToAnimation();
    self->StartStates(States, GIANT_STATE_IDLE);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Giant"), 3);
    self->m_targetable.m_pfnGetTopPoint = [](void* data, Vec3* out)
    {
        *out = static_cast<Giant*>(data)->m_top;
        return true;
    };
    self->m_targetable.m_pfnGetAimPoint = [](void* data, Vec3* out)
    {
        *out = static_cast<Giant*>(data)->m_chest;
        return true;
    };
    // Fills the head, chest, hand and foot points once now, since others may ask for them before
    // the first PostAnimUpdate.
    self->PlacePoints();
    self->CreateBodyParts();
    // He starts calm enough to be aimed at as a whole. This has to follow CreateBodyParts, or the
    // new parts would keep their own default until the first Update.
    self->SetBodyPartsTargetable(false);
    return FinishEntity(self, out);
}

void Giant::ReadSettings(const NamedData& node)
{
    const Level& level = Levels[g_gameSettings.GetDifficulty()];
    // The maximum stays as read: half of it sets off the taunt, and a quarter of it is what he
    // gets back after a rage.
    m_angerHealth = m_maxAngerHealth = node.GetFloatDefault(level.m_pAngerKey, level.m_angerHealth);
    m_clubAttackDistance = node.GetFloatDefault("ClubAttackDistance", 5);
    m_clubAttackDamage = node.GetFloatDefault("ClubAttackDamage", 60);
    m_stompDistance = m_stompAttackDistance = node.GetFloatDefault("StompAttackDistance", 7);
    m_disarmDuration = node.GetFloatDefault("DisarmDuration", 10);
    m_minPause = node.GetFloatDefault("WaitAfterActionMinDuration", 0.5f);
    m_maxPause = node.GetFloatDefault("WaitAfterActionMaxDuration", 1.5f);
    m_invulnerableDuration = node.GetFloatDefault("InvulnerableDuration", 1);
    // With 0 here CanAttackAgain is false from the start, as the count of actions is not below it.
    m_actionsBeforeAdvance = node.GetInt("ConsecutiveActionsBeforeAdvance");
    m_stompEffect = node.GetStringOrNull("StompEffect");
    m_rockPickupEffect = node.GetStringOrNull("RockPickupEffect");
}

void Giant::ListenToAnimation()
{
    // Without an animation object no cue comes at all. StateFalling allows for that; an attack
    // would wait for its strike.
    AnimCommonInfo* const events = m_pAnimObj ? m_pAnimObj->m_pCommonInfo : nullptr;
    if (!events)
        return;
    // The sense is turned round: enabling the hit effect makes m_hitsGlanceOff false, disabling it
    // makes it true.
    m_pAnimObj->ListenTo("HitEffect_Enable", &m_hitsGlanceOff, false);
    m_pAnimObj->ListenTo("HitEffect_Disable", &m_hitsGlanceOff, true);
    m_pAnimObj->ListenTo("Cast_Create", &m_cues.m_grabs);
    m_pAnimObj->ListenTo("Cast_Release", &m_cues.m_throws);
    m_pAnimObj->ListenTo("Death_End", &m_cues.m_isDead);
    events->AddEventCallback(
        "MeleeAttack_Hit",
        [](void* data, const char* value, const char*)
        {
            Cues& cues = *static_cast<Cues*>(data);
            cues.m_strikes = true;
            // The value "0" or "1" names one side. No value, or one that does not begin with a
            // number, means that the blow covers both.
            if (!value || sscanf(value, "%d", &cues.m_side) != 1)
                cues.m_side = Cues::BothSides;
        },
        &m_cues);
    events->AddEventCallback(
        "Generic_Event",
        [](void* data, const char* value, const char*)
        {
            Cues& cues = *static_cast<Cues*>(data);
            // Or-ed in, so that a second event before the next Update does not wipe out what the
            // first one reported.
            cues.m_warns |= NameKey(value) == "SignalToDodge";
            cues.m_hasRoared |= NameKey(value) == "QuickRoarFinish";
        },
        &m_cues);
    events->AddEventCallback(
        "Camera_Shake",
        [](void*, const char* value, const char*)
        {
            float strength, seconds;
            // Both numbers are needed: "0.5;1.2" shakes with strength 0.5 for 1.2 seconds, while
            // "0.5" alone reads one number and does nothing.
            if (value && sscanf(value, "%f;%f", &strength, &seconds) == 2)
                CameraMgr::StartShake(strength, seconds);
        },
        nullptr);
}

void Giant::CreateBodyParts()
{
    static_assert(std::size(BodyPartBones) == std::tuple_size_v<decltype(m_bodyParts)>);
    for (std::size_t i = 0; i < m_bodyParts.size(); ++i)
    {
        // A bone that is not found leaves its slot empty, and SetBodyPartsTargetable passes over
        // empty slots.
        const int bone = m_pAnimObj ? m_pAnimObj->GetBoneIndex(BodyPartBones[i]) : -1;
        GDBHandle part;
        if (bone == -1 || !SpellCastingTarget::Create(nullptr, &part))
            continue;
        m_bodyParts[i] = part;
        m_bodyParts[i].Get()->Attach(m_handle, m_pAnimObj, bone);
    }
}

void Giant::Destroy(void* data)
{
    Giant* const self = static_cast<Giant*>(data);
    // The spell and the visible rock are separate from his own entity and would stay behind if
    // they were not ended here.
    SpellsMgr::CancelSpell(&self->m_rockSpell);
    KillEntityByHandle(self->m_rock.GetHandle());
    self->Shutdown();
}

// ---- The frame

void Giant::Update(void* data)
{
    Giant* const self = static_cast<Giant*>(data);
    self->Sense();
    self->m_states.Update();
    self->Animate();
    // Cleared after the states have read them, so each cue counts for one update. Those that
    // arrive from here on wait for the next.
    self->m_cues = {};
    // A hero who comes too close or slips behind cuts short whatever he is doing. The advance is
    // left out because it makes this check itself after a few seconds; otherwise he would stomp on
    // the spot and not get any farther.
    if (!self->m_isCalm && self->GetState() != GIANT_STATE_ATTACK_STOMP_ADVANCE && self->IsHeroInStompRange())
        self->StartStomp();
    // After all the state changes of this update, so that what can be aimed at fits the state he
    // is in now.
    self->SetBodyPartsTargetable(self->IsRaging());
    self->UpdateRock();
    // Has to stay last: Destroy shuts the entity down, and nothing may use self after it.
    if (self->m_removeRequest)
        Destroy(self);
}

void Giant::Animate()
{
    // One row for each action, indexed by m_action. Shorter rows are filled up with null, which
    // the loop below skips; the assertion catches an action added without its row.
    constexpr const char* Flags[][3] = {
        { "bIdle", "bNotWalk" },
        { "bWalk" },
        { "bAttackV", "bNotWalk" },
        { "bAttackH", "bNotWalk" },
        { "bStomp", "bNotWalk" },
        { "bRoar", "bNotWalk" },
        { "bQuickRoar", "bNotWalk" },
        { "bStunned", "bNotWalk", "bFallRight" },
        { "bStunned", "bNotWalk", "bFallLeft" },
        { "bThrow", "bNotWalk" },
        { "bCharge" },
    };
    static_assert(std::size(Flags) == ActionCount);
    constexpr float BlendMilliseconds = 200;
    // On a path the walking turns him, and m_facing just keeps up, so that when the path ends he
    // holds his last heading instead of turning back to an older one.
    if (m_followingPath)
        m_facing = GetForward();
    else
        Turn();
    if (!m_pAnimObj)
        return;
    // However many hits came since the last update, they ask for one reaction.
    if (std::exchange(m_gotHit, false))
        m_pAnimObj->RequestState(-1, "GetHit", BlendMilliseconds, 0);
    for (const char* flag : Flags[m_action])
        if (flag)
            m_pAnimObj->SetParamFlag(flag);
}

void Giant::PostAnimUpdate(void* data)
{
    Giant* const self = static_cast<Giant*>(data);
    // He is moved first, so that the points are taken from where he stands now.
    self->UpdateMovement();
    self->PlacePoints();
}

void Giant::PlacePoints()
{
    const auto find = [this](const char* bone, float heightWithoutPose)
    {
        // Without a fresh pose the index is -1, and the point is lifted by a fixed height from the
        // matrix that this index gives: 4 for the head, 0 for the foot.
        const int index = m_pAnimObj && m_pAnimObj->HasFreshPose() ? m_pAnimObj->GetBoneIndex(bone) : -1;
        Matrix44 place = GetBoneMatrix(index);
        if (index == -1)
            place.SetTranslation(place.GetTranslation() + WorldUp * heightWithoutPose);
        return place;
    };
    m_top = find("Head", 4).GetTranslation();
    m_chest = find("Spine2", 2.6666667f).GetTranslation();
    m_hand = TurnHalfRound(find("LeftHand", 1.3333334f));
    m_foot = find("RightFoot", 0);
}

void Giant::SetBodyPartsTargetable(bool on)
{
    for (const EntityRef<SpellCastingTarget>& part : m_bodyParts)
        if (SpellCastingTarget* const target = part.Get())
            target->m_target.m_isTargetable = target->m_target.m_isLockable = on;
    // The parts and the body as a whole are switched in opposite directions, so that spells aim at
    // one or the other.
    m_targetable.m_isTargetable = !on;
}

// ---- Questions and orders

bool Giant::IsRaging() const
{
    return GetState() == GIANT_STATE_RAGE_TRAVELING || GetState() == GIANT_STATE_RAGE;
}

bool Giant::IsAngry() const
{
    return !IsRaging() && m_angerHealth <= 0;
}

bool Giant::IsBusy() const
{
    // Any one of three keeps him busy: a spell not yet cleared, a rock still in the world, or a
    // pause that has not run out.
    return !m_rockSpell.IsNone() || !m_rock.GetHandle().IsNone() || ScaledNow() < m_pauseEnd;
}

bool Giant::CanAttackAgain() const
{
    // With m_actionsBeforeAdvance at 2, the second throw brings the count to 2 and the answer
    // becomes false, until a walk sets the count back to 0.
    return m_attackAgainEnabled && m_rock.GetHandle().IsNone() && m_actionCount < m_actionsBeforeAdvance;
}

bool Giant::HasPath() const
{
    return m_follower.m_path.Get();
}

void Giant::ChangeState(GiantState state)
{
    // The fall is final. Asking for the state he is already in does nothing, so its entry is not
    // run again and its time goes on.
    if (GetState() != GIANT_STATE_FALLING && GetState() != state)
        m_states.SetState(state);
}

void Giant::StartDisarmed()
{
    // Already raging: the time he has left is not started afresh.
    if (GetState() == GIANT_STATE_RAGE)
        return;
    // Above zero, so that IsAngry does not hold once he leaves the rage. StateRage writes its own
    // value if the time runs out.
    m_angerHealth = 100;
    ChangeState(GIANT_STATE_RAGE);
}

void Giant::WalkAlong(Path* path, GiantState state)
{
    // ChangeState would refuse during the fall, so the path is refused with it; he must not be
    // moved along while he falls.
    if (!path || GetState() == GIANT_STATE_FALLING)
        return;
    ChangeState(state);
    NPC::FollowPath(path, PathType::OneWay, true, PathStartDirection::Forwards);
}

void Giant::Kill(bool toHisLeft)
{
    // Set before the change, because the entry of StateFalling picks the action from it.
    m_fallsLeft = toHisLeft;
    ChangeState(GIANT_STATE_FALLING);
}

// Before he heeds the next order of his mission.
void Giant::Rest(float scale)
{
    // With the default pauses of 0.5 and 1.5, Rest(2) lasts between 1 and 3 seconds.
    m_pauseEnd = ScaledNow() + RandFloat(scale * m_minPause, scale * m_maxPause);
}

// ---- Paths

// One that has gone counts as walked to its end.
void Giant::ResumePath()
{
    // Takes up what PausePath put down; a path that was not paused is left as it is.
    if (!m_follower.m_started || !m_follower.m_paused)
        return;
    if (!HasPath())
        return StopFollowingPath();
    m_follower.m_paused = false;
    m_followingPath = true;
    m_follower.Start();
}

void Giant::PausePath()
{
    if (!m_follower.m_started)
        return;
    // m_started stays set, which is how ResumePath knows later that there is a path to go back to.
    m_follower.m_paused = true;
    m_followingPath = false;
}

bool Giant::IsAtPathEnd() const
{
    constexpr float Near = 2;
    const Path* const path = m_follower.m_path.Get();
    // Without a path the answer is false. After a stomp with a paused path that has gone, he thus
    // enters the advance, where ResumePath drops the path and the next update stops the action.
    return path && Distance(GetPosition(), path->GetPointAtDistance(1)) < Near;
}

void Giant::StateTraveling(StatePhase phase)
{
    if (phase == STATE_EXIT)
        return PausePath();
    if (phase == STATE_ENTER)
    {
        // A new walk lets him throw the full number of times again.
        m_actionCount = 0;
        return ResumePath();
    }
    m_action = Walk;
    // Looked at before the end of the path, so anger wins when both come in the same update.
    // Leaving pauses the path, and the raging walk takes it up where it was.
    if (IsAngry())
    {
        m_gotHit = true;
        ChangeState(GIANT_STATE_RAGE_TRAVELING);
    }
    else if (!m_followingPath)
    {
        // Dropped for good, not paused, so that no later walking state tries to resume it.
        StopFollowingPath();
        Rest(2);
        StopAction();
    }
}

void Giant::StateRageTraveling(StatePhase phase)
{
    if (phase == STATE_EXIT)
        return PausePath();
    if (phase == STATE_ENTER)
        return ResumePath();
    // He does not rage in earnest until the path is done. If there is none to resume, the first
    // update goes straight on to the rage.
    if (m_followingPath)
    {
        m_action = Charge;
        return;
    }
    StopFollowingPath();
    ChangeState(GIANT_STATE_RAGE);
}

void Giant::StateAttackStompAdvance(StatePhase phase)
{
    // For this long he walks on even with the hero in range. After that the hero's place decides
    // between another stomp and plain walking, which keeps the same path.
    constexpr float SecondsBeforeNextStomp = 3;
    if (phase == STATE_EXIT)
        return PausePath();
    if (phase == STATE_ENTER)
    {
        m_actionCount = 0;
        return ResumePath();
    }
    m_action = Walk;
    if (!m_followingPath)
    {
        StopFollowingPath();
        StopAction();
    }
    else if (GetSecondsIn(m_states) > SecondsBeforeNextStomp)
        ChangeState(IsHeroInStompRange() ? GIANT_STATE_ATTACK_STOMP : GIANT_STATE_TRAVELING);
}

void Giant::StateIgnorantCharge(StatePhase phase)
{
    if (phase == STATE_EXIT)
        return PausePath();
    if (phase == STATE_ENTER)
        return ResumePath();
    // Nothing in here leaves the state: at the end of the path he stands until an order, a hit or
    // a stomp moves him on.
    m_action = m_followingPath ? Charge : Stand;
    if (!m_followingPath)
        StopFollowingPath();
}

// ---- Attacks

void Giant::StateIdle(StatePhase phase)
{
    if (phase == STATE_ENTER)
        m_action = Stand;
}

void Giant::StateAttackMelee(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        m_swing = RandChance(0.5f) ? GIANT_SWING_VERTICAL : GIANT_SWING_HORIZONTAL;
        m_action = m_swing == GIANT_SWING_VERTICAL ? SwingDown : Sweep;
    }
    // The swing may end before the event that lets hits count again, and the flag would then
    // shield him in the next states.
    if (phase == STATE_EXIT)
        m_hitsGlanceOff = false;
    if (phase != STATE_UPDATE)
        return;
    // The warning goes to the mission ahead of the blow, with the kind of swing and its damage.
    if (m_cues.m_warns)
        Mission08A::OnGiantStomp(m_swing, m_clubAttackDamage);
    if (!m_cues.m_strikes)
        return;
    StrikeWithClub();
    if (m_cues.m_side == 0) // the left one is yet to come
        return;
    Rest();
    StopAction();
}

void Giant::StrikeWithClub() const
{
    // Indexed by m_swing; the first entry adds nothing when no swing is set.
    constexpr std::uint32_t Flags[] = { 0, GIANT_HIT_VERTICAL, GIANT_HIT_HORIZONTAL };
    Vec3 target;
    if (!HasTarget() || !TargetMgr::GetTargetPosition(&m_currentTarget.m_handle, &target))
        return;
    // Positive along his first axis is side 0, all else side 1. A target 2 units along that axis
    // is hit by a blow for side 0 or for both, and missed by one for side 1.
    const int side = m_worldMatrix.GetRow(0).Dot(target - GetPosition()) > 0 ? 0 : 1;
    if (m_cues.m_side == Cues::BothSides || m_cues.m_side == side)
        SendMeleeHit(m_currentTarget.m_handle, m_clubAttackDamage, SPELL_FLAG_KNOCK_DOWN | Flags[m_swing],
                     m_category);
}

void Giant::StateAttackStomp(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        // The stomp can break in while he holds the rock, and the new action has no throw that
        // would release it.
        LetGoOfRock();
        m_action = Stomp;
    }
    if (phase == STATE_EXIT)
        m_hitsGlanceOff = false; // of a swing that it cut short
    if (phase != STATE_UPDATE || !m_cues.m_strikes)
        return;
    StompOnHero();
    CreateEffect(m_stompEffect, m_foot);
    Rest();
    const int before = m_states.m_previousState;
    // An unfinished path comes first, so he gains ground between stomps. Otherwise he goes back to
    // what the stomp broke off, unless that was a stomp itself or there was no state before, where
    // going back would lead nowhere.
    if (m_follower.m_paused && !IsAtPathEnd())
        ChangeState(GIANT_STATE_ATTACK_STOMP_ADVANCE);
    else if (before >= 0 && before != GIANT_STATE_ATTACK_STOMP)
        ChangeState(static_cast<GiantState>(before));
    else
        StopAction();
}

bool Giant::IsHeroInStompRange() const
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Behind him counts at any distance, so running past does not get the hero out of reach.
    return hero && (Distance(hero->GetPosition(), GetPosition()) < m_stompDistance ||
                    IsBehind(*this, hero->GetPosition()));
}

// The closer, the worse; nobody gets past him.
void Giant::StompOnHero() const
{
    constexpr float DamageAtHisFeet = 700;
    constexpr std::uint32_t Flags = 0x3020080;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    const float distance = Distance(hero->GetPosition(), GetPosition());
    // On normal difficulty with a reach of 7, a hero at 3.5 has a share of 0.5 and takes 450,
    // halfway between 700 and 200. From 7 outwards it stays at 200. A reach of 0 gives share 1 and
    // avoids the division.
    const float share = m_stompDistance > 0 ? std::min(distance / m_stompDistance, 1.0f) : 1;
    const float damage =
        std::lerp(DamageAtHisFeet, Levels[g_gameSettings.GetDifficulty()].m_stompDamage, share);
    SendMeleeHit(hero->m_handle, IsBehind(*this, hero->GetPosition()) ? FLT_MAX : damage, Flags, m_category);
}

// ---- The rock

void Giant::StateAttackRanged(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        ++m_actionCount;
        m_action = Throw;
    }
    else if (phase == STATE_EXIT)
    {
        m_hitsGlanceOff = false;
        // A rock still in his hand would hang there after the state ends, so it is let go. One
        // already thrown flies on by itself.
        if (const LiveSpell* const rock = SpellsMgr::FindSpell(&m_rockSpell);
            rock && rock->m_phase == SPELL_HELD)
            LetGoOfRock();
    }
    else
    {
        // Grabbing comes before aiming and aiming before the launch, so a rock is aimed in the
        // update that takes it up, and leaves with the latest direction.
        if (m_cues.m_grabs)
            TakeUpRock();
        AimRock();
        if (!m_cues.m_throws)
            return;
        SpellsMgr::LaunchSpell(&m_rockSpell);
        Rest();
        StopAction();
    }
}

void Giant::TakeUpRock()
{
    constexpr char Name[] = "M08A_Giant_Rock";
    // One rock at a time, and none when there is no hero to throw it at.
    if (!m_rockSpell.IsNone() || !PlayerMgr::GetCurrentPlayer())
        return;
    const Matrix44 place = GetRockTransform();
    // The pickup effect belongs to a newly made rock; if one of that name is already there, it is
    // used without the effect.
    if (!FindEntity(Name) && CreateEntityIfAbsent(Name))
        CreateEffect(m_rockPickupEffect, place);
    m_rock = EntityRef<AnimatedObject>::Find(Name);
    Mission08A::OnRockLanded(place);
    m_rockSpin = {};
    SpellsMgr::CastThrownPotion(&m_rockSpell, SpellsMgr::FindSpellData("GiantRock", SPELL_GIANT_ROCK),
                                { .m_caster = m_handle,
                                  .m_casterKind = m_npcType,
                                  .m_side = m_category,
                                  .m_aim = { .m_pLaunchMatrix = &place },
                                  .m_flags = SPELL_FLAG_BLIND_FIRE });
}

void Giant::AimRock() const
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const Matrix44 place = GetRockTransform();
    // With no hero he aims straight ahead from the rock, and the spell gets a direction but no
    // target.
    const Vec3 target = hero ? hero->GetPosition() : place.GetTranslation() + GetForward();
    const Vec3 direction = target - place.GetTranslation();
    SpellsMgr::UpdateSpellCast(&m_rockSpell, { &place, &place, &direction, hero ? &target : nullptr });
}

// It bursts where it is.
void Giant::LetGoOfRock()
{
    if (LiveSpell* const rock = SpellsMgr::FindSpell(&m_rockSpell))
    {
        // Also makes ShowRockBurst choose the burst in the air, which is not sunk into the ground.
        rock->m_inAir = true;
        ThrownPotionSpell::Release(rock);
    }
}

Matrix44 Giant::GetRockTransform() const
{
    constexpr float OutsideHand = 0.5f;
    Matrix44 place = m_hand;
    // Half a unit against the hand's first axis brings the rock out of the palm; the quarter turn
    // that follows changes how it lies, not where it is.
    place.SetTranslation(place.GetTranslation() - place.GetRow(0) * OutsideHand);
    Matrix44 turn = MatrixIdentity;
    MatrixSetRotationXYZ(&turn, 0, 0, -Pi / 2);
    return turn * place;
}

// What is seen of it follows the spell, and goes with it.
void Giant::UpdateRock()
{
    constexpr Vec3 SpinRate = { Pi / 4, Pi / 2, 0 };
    if (m_rockSpell.IsNone() && m_rock.GetHandle().IsNone())
        return;
    const LiveSpell* const spell = SpellsMgr::FindSpell(&m_rockSpell);
    // Over when the spell is gone or ending. The burst needs the spell's position, so it is shown
    // just in the second case. Clearing both handles is what lets IsBusy become false again.
    if (!spell || spell->m_phase == SPELL_ENDING)
    {
        if (spell)
            ShowRockBurst(*spell);
        KillEntityByHandle(m_rock.GetHandle());
        m_rock.Clear();
        m_rockSpell = {};
        return;
    }
    AnimatedObject* const rock = m_rock.Get();
    if (!rock)
        return;
    Matrix44 place = GetRockTransform();
    // Until the launch it sits in his hand, then it takes the spell's place. The spin is for show:
    // after 2 scaled seconds it is a quarter of a turn (90 degrees) round x and 180 degrees round
    // y.
    if (spell->m_phase == SPELL_ACTIVE)
    {
        m_rockSpin += SpinRate * g_gameClock.m_scaledStepSeconds;
        Matrix44 turn = MatrixIdentity;
        MatrixSetRotationXYZ(&turn, m_rockSpin.x, m_rockSpin.y, 0);
        place = turn * spell->m_transform;
    }
    // The matrix is built anew each time without the entity's scale, so the scale has to be put
    // back.
    ScaleAxes(&place, rock->m_scale);
    rock->SetTransform(place);
}

void Giant::ShowRockBurst(const LiveSpell& rock)
{
    constexpr float GroundDepth = 1.2f;
    const char* const name = rock.m_inAir ? "M08A_Giant_Rock_Explode_Air" : "M08A_Giant_Rock_Explode_Ground";
    // While a burst of this name is still there, no second one is made.
    if (FindEntity(name))
        return;
    Matrix44 turn;
    MatrixRotationX(&turn, Pi / 2);
    const Vec3 position = rock.GetPosition() - WorldUp * (rock.m_inAir ? 0 : GroundDepth);
    CreateEffect(name, turn * MakeFrame(rock.m_direction, position));
}

// ---- Rage, and his end

void Giant::OnHit(NPC* npc, HitMessage* hit)
{
    constexpr float Delay = 0.3f; // others that come with the first count too
    Giant* const self = static_cast<Giant*>(npc);
    const GiantState state = self->GetState();
    const bool slows = hit->m_spellType == SPELL_TARDIVIA;
    // His own spells do not hurt him, and once calm he no longer reacts to hits.
    if (hit->m_sender.m_id == self->m_handle.m_id || self->m_isCalm || self->IsInvulnerable())
        return;
    // In the rage itself one spell counts, the slowing one, which calms him. Other hits do
    // nothing, as the next check returns before any anger is taken.
    if (state == GIANT_STATE_RAGE)
        self->m_isCalm = slows;
    if (self->IsRaging())
        return;

    const float half = self->m_maxAngerHealth / 2;
    // Taken before the damage, so that he taunts on the hit that crosses the half. Of 300, a hit
    // of 20 at 160 leaves 140 and sets it off; the next one starts below 150 and does not. A hit
    // that empties it brings the rage instead.
    const bool wasPatient = self->m_angerHealth > half;
    self->m_angerHealth = std::max(self->m_angerHealth - hit->m_bodyDamage, 0.0f);
    self->m_gotHit = true;
    if (self->IsAngry())
        self->ChangeState(GIANT_STATE_RAGE_TRAVELING);
    else if (wasPatient && self->m_angerHealth <= half)
        self->StartTaunt();
    // A slowing spell shields him at once, others after the delay. A hit at 10 sets the start to
    // 10.3; one at 10.1 still counts and does not move it; with the default duration he is then
    // shielded from 10.3 until just before 11.3.
    if (slows)
        self->m_invulnerableStart = ScaledNow();
    else if (self->m_invulnerableStart <= ScaledNow())
        self->m_invulnerableStart = ScaledNow() + Delay;
}

bool Giant::IsInvulnerable() const
{
    constexpr float TooNear = 8;
    const GiantState state = GetState();
    // Negative while the start still lies ahead, and hits count for as long as it is.
    const float seconds = ScaledNow() - m_invulnerableStart;
    if (state == GIANT_STATE_TAUNT || state == GIANT_STATE_FALLING || m_hitsGlanceOff ||
        (seconds >= 0 && seconds < m_invulnerableDuration))
        return true;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // From close up nothing counts except during the rage, when the hero has to be able to calm
    // him at any distance.
    return state != GIANT_STATE_RAGE && hero && Distance(hero->GetPosition(), GetPosition()) < TooNear;
}

void Giant::StateTaunt(StatePhase phase)
{
    if (phase == STATE_ENTER)
        m_action = QuickRoar;
    else if (phase == STATE_EXIT)
        m_hitsGlanceOff = false;
    else if (m_cues.m_hasRoared)
    {
        Rest();
        StopAction();
    }
}

void Giant::StateRage(StatePhase phase)
{
    constexpr float AngerHealthAfterwards = 0.25f; // of the whole
    if (phase == STATE_ENTER)
        m_action = Roar;
    if (phase != STATE_UPDATE)
        return;
    // Repeated each update, so that no animation event can shield him from the spell that calms
    // him.
    m_hitsGlanceOff = false;
    // Once calm he stays in this state without limit. If not, he waits out m_disarmDuration, gets
    // a quarter back, 75 of 300, and stops; being below half already, he does not taunt again.
    if (m_isCalm || GetSecondsIn(m_states) <= m_disarmDuration)
        return;
    m_angerHealth = AngerHealthAfterwards * m_maxAngerHealth;
    Rest();
    StopAction();
}

void Giant::StateFalling(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        m_hasFallen = false;
        m_action = m_fallsLeft ? FallLeft : FallRight;
    }
    if (phase != STATE_UPDATE)
        return;
    // In the fall the strike cue means that he has landed. It lasts for one update, so it is
    // gathered into a flag that stays.
    m_hasFallen |= m_cues.m_strikes;
    // Without an animation object the end of the death is not reported, so he goes at the first
    // update of the fall. Update reads the request in the same frame.
    m_removeRequest = m_cues.m_isDead || !m_pAnimObj;
}
