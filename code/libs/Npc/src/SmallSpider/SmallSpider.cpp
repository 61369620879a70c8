/*
 * Runs a spider that idles until it has a target, tries one leap at it, and then chases and bites.
 * Each frame Update senses, runs the current state and animates, in that order, since the states
 * set the m_action, m_facing and m_turnRate that UpdateAnimation uses. Animation events write
 * m_jumpAttacking, by which UpdateLeap follows the jump. Damage comes in through OnHit, outside
 * the state functions, and leads to StateDead, which asks for removal through m_removeRequest.
 */
#include "Npc/SmallSpider.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{
// Leaping reaches further than biting, so a spider that closes in gets to leap before it is near
// enough to bite.
constexpr float BiteReach = 1.5f;
constexpr float LeapReach = 3;

}

// Indexed by state number, so the order must match the SMALLSPIDER_STATE values, as must
// StateNames in DebugDraw.
const StateFunction SmallSpider::States[] = {
    RunState<&SmallSpider::StateIdle>,
    RunState<&SmallSpider::StateCombat>,
    RunState<&SmallSpider::StateDead>,
};

// ---- Set-up

bool SmallSpider::Create(const NamedData* node, GDBHandle* out)
{
    // Shared by all spiders and only counted up, so an index isn't used again after a spider is
    // gone.
    static std::int32_t s_count;
    const NamedData* const attributes = FindAttributes(*node);
    SmallSpider* const self = AllocEntity<SmallSpider>("Entity:SmallSpider");
    self->m_index = s_count++;
    self->m_attackDamage = ReadSetting(attributes, "AttackDamage", 5);
    self->m_xpKill = ReadSetting(attributes, "XpKill", 5);
    self->Init(*node, { .m_type = NPC_SMALL_SPIDER,
                        .m_agentRadius = 0.3f,
                        .m_bodySize = { 0.3f, 0.2f, 0.3f },
                        .m_health = ReadSetting(attributes, "Health", 20),
                        .m_pfnDestination = RouteDestination,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_SPIDER,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE,
                        .m_pSoundKind = "Creature",
                        .m_legIK = LEGIK_GROUND });
    self->m_snapToBody = true; // a swarm runs side by side, not into each other
    self->m_pfnOnHit = OnHit;
    self->InitWalking(*node, ReadSetting(attributes, "AcquireTargetDist", 50),
                      ReadSetting(attributes, "KeepTargetDist", 75));
    // With the sensor's line-of-sight switch off, a target may be tracked behind a wall; IsInReach
    // makes its own test before a leap or bite.
    self->m_sensor.m_useLineOfSight = self->m_sensor.m_perceptionOn = false;
    self->ListenToAnimation();
    self->StartStates(States, SMALLSPIDER_STATE_IDLE);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    static constexpr auto isInCombat = [](void* data)
    { return static_cast<SmallSpider*>(data)->GetState() == SMALLSPIDER_STATE_COMBAT; };
    // Outside combat this reports no target, even if the spider has one.
    static constexpr auto getTarget = [](void* data, GDBHandle* out)
    { return isInCombat(data) && GetTarget(data, out); };
    self->RegisterFriend([](void* data, bool) { return isInCombat(data); }, getTarget);
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_SmallSpider"));
    self->m_targetable.m_isTargetable = true;
    self->RegisterSquadMember(0.5f, getTarget, isInCombat);
    return FinishEntity(self, out);
}

void SmallSpider::ListenToAnimation()
{
    // Without an animated object no event marks the jump, and a leap then ends by the time limit
    // in UpdateLeap.
    if (!m_pAnimObj)
        return;
    m_pAnimObj->ListenTo("GetHit_End", &m_gotHit, false);
    m_pAnimObj->ListenTo("JumpAttack_Begin", &m_jumpAttacking, true);
    m_pAnimObj->ListenTo("JumpAttack_End", &m_jumpAttacking, false);
}

void SmallSpider::Destroy(void* data)
{
    static_cast<SmallSpider*>(data)->Shutdown();
}

// ---- The frame

void SmallSpider::Update(void* data)
{
    SmallSpider* const self = static_cast<SmallSpider*>(data);
    self->Sense();
    self->m_states.Update();
    self->UpdateAnimation();
    // Removal waits until the states and the animation are done with the spider, and nothing may
    // use it afterwards.
    if (self->m_removeRequest)
        Destroy(self);
}

void SmallSpider::UpdateAnimation()
{
    constexpr float BlendMilliseconds = 200;
    // Indexed by m_action. A null entry is an action without a flag of its own; KO and DEAD are
    // requested as named animation states further down.
    constexpr const char* Flags[] = { "bIdle",       "bWalk",          "bRun",         "bWalkBack",
                                      "bTurnLeft45", "bTurnRight45",   "bMeleeAttack", "bMeleeAttack",
                                      "bJumpAttack", "bJumpAttackHit", nullptr,        "bGetUp",
                                      nullptr };
    static_assert(std::size(Flags) == SMALLSPIDER_ACTION_COUNT);
    // The turn allowed in this step: at the rate of 360 set in combat, a step of 0.05 seconds
    // allows 18.
    const float limit = m_turnRate * g_gameClock.m_scaledStepSeconds;
    TurnMatrixTowards(m_facing, &m_worldMatrix, limit, limit, nullptr, nullptr, 1);
    Animate(Flags[m_action]);
    if (!m_pAnimObj)
        return;
    m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex("isSpitting"), m_spitValue);
    if (m_action == SMALLSPIDER_ACTION_KO)
        m_pAnimObj->RequestState(-1, "KO", BlendMilliseconds, 0);
    else if (m_action == SMALLSPIDER_ACTION_DEAD)
        m_pAnimObj->RequestState(-1, "Dead", BlendMilliseconds, 0.5f);
}

// ---- States

void SmallSpider::StateIdle(StatePhase phase)
{
    if (phase != STATE_UPDATE)
        return;
    m_action = SMALLSPIDER_ACTION_IDLE;
    // Facing where it already looks stops a turn left over from combat.
    m_facing = GetForward();
    if (HasTarget() && m_aiEnabled)
        m_states.SetState(SMALLSPIDER_STATE_COMBAT);
}

void SmallSpider::StateCombat(StatePhase phase)
{
    if (phase == STATE_UPDATE)
        return UpdateCombat();
    // Done on entry and on exit. A plan time of 0 lets Chase plan at once, and setting the leap
    // back to Ahead grants one leap for each time combat is entered.
    m_navPath.Reset();
    m_nextPlanTime = 0;
    m_leap = Leap::Ahead;
}

void SmallSpider::StateDead(StatePhase phase)
{
    constexpr float SecondsUntilRemoval = 2;
    if (phase == STATE_ENTER)
    {
        // Taken off the target list at once, so that nobody goes on aiming at the body while it
        // waits for removal.
        TargetMgr::UnregisterTarget(&m_handle);
        m_action = SMALLSPIDER_ACTION_DEAD;
    }
    // Entered at 10 seconds, it is removed once the time passes 12. Entry and exit set the request
    // to false.
    m_removeRequest = phase == STATE_UPDATE && UnscaledNow() - m_states.m_changeTime > SecondsUntilRemoval;
}

// ---- Combat

void SmallSpider::UpdateCombat()
{
    if (!HasTarget() || !m_aiEnabled)
        return m_states.SetState(SMALLSPIDER_STATE_IDLE);
    m_turnRate = 360;
    m_facing = m_currentTarget.m_direction;
    // Tested before the choice below, so a leap that starts now is already handled by UpdateLeap
    // in this frame. While it lasts there is neither biting nor chasing.
    if (m_leap == Leap::Ahead && IsInReach(LeapReach))
        StartLeap();
    if (m_leap != Leap::Ahead && m_leap != Leap::Over)
        UpdateLeap();
    else if (IsInReach(BiteReach))
        Bite();
    else
        Chase();
    // The direction to the target may point up or down; levelled, it doesn't pitch the body.
    m_facing = GetLevelDirection(m_facing, GetForward());
}

// Not through a wall.
bool SmallSpider::IsInReach(float range) const
{
    // With a body height value of 0.2 the line starts 0.4 above the spider's position, clear of
    // small bumps in the ground. The distance is compared first, so the line is tested only for
    // targets within range.
    const Vec3 eye = GetPosition() + WorldUp * (2 * m_bodySize.y);
    return m_currentTarget.m_distance < range && TargetMgr::HasLineOfSight(eye, GetTargetTop(), GetCell());
}

void SmallSpider::Chase()
{
    constexpr float SecondsBetweenPlans = 1;
    // Planning at most once a second spares the cost of a new route every frame. In between, the
    // spider runs to where the target was at the last plan.
    if (!NavPlanToken && UnscaledNow() >= m_nextPlanTime)
    {
        m_nextPlanTime = UnscaledNow() + SecondsBetweenPlans;
        m_navPath.PlanRoute(m_currentTarget.m_position);
    }
    m_action = WalkRoute() ? SMALLSPIDER_ACTION_RUN : SMALLSPIDER_ACTION_IDLE;
}

// As often as its animation snaps: half-way through each second.
void SmallSpider::Bite()
{
    // The exchange tells whether it was biting already. Only the first frame of a bout sets the
    // timer: begun at 10 seconds, it strikes at 10.5, 11.5 and 12.5.
    if (std::exchange(m_action, SMALLSPIDER_ACTION_MELEE_ATTACK) != SMALLSPIDER_ACTION_MELEE_ATTACK)
        m_nextBiteTime = UnscaledNow() + 0.5f;
    if (UnscaledNow() < m_nextBiteTime)
        return;
    // Counted from the time that was due and not from now, so late frames don't push the rhythm
    // out of step with the animation.
    m_nextBiteTime += 1;
    Strike();
}

void SmallSpider::StartLeap()
{
    m_leap = Leap::TakingOff;
    m_leapTime = UnscaledNow();
    // A flag left from an earlier jump would otherwise pass for the take-off of this one.
    m_jumpAttacking = false;
    m_action = SMALLSPIDER_ACTION_JUMP_ATTACK;
}

void SmallSpider::UpdateLeap()
{
    constexpr float LongestLeap = 1.5f;
    if (m_leap == Leap::TakingOff && m_jumpAttacking)
        m_leap = Leap::Flying;
    // Moving on to Struck in the same step keeps the leap to a single strike, however many frames
    // it stays within reach.
    if (m_leap == Leap::Flying && m_jumpAttacking && IsInReach(BiteReach))
    {
        m_leap = Leap::Struck;
        m_action = SMALLSPIDER_ACTION_JUMP_ATTACK_HIT;
        Strike();
    }
    // During take-off a false flag means that the jump hasn't begun, so it counts as landing only
    // in the later stages. The time limit ends a leap whose events don't come.
    const bool hasLanded = m_leap != Leap::TakingOff && !m_jumpAttacking;
    if (hasLanded || UnscaledNow() - m_leapTime > LongestLeap)
        m_leap = Leap::Over;
}

void SmallSpider::Strike()
{
    SendMeleeHit(m_currentTarget.m_handle, m_attackDamage, 0, m_category);
}

void SmallSpider::OnHit(NPC* npc, HitMessage* hit)
{
    SmallSpider* const self = static_cast<SmallSpider*>(npc);
    // Hits from its own side do nothing. One that is already dead is skipped too, so the kill is
    // awarded once.
    if (hit->m_senderSide == TargetCategory::Evil || self->m_health <= 0)
        return;
    // Held at 0: a hit of 8 on 5 health leaves 0, not -3.
    self->m_health = std::max(self->m_health - hit->m_bodyDamage, 0.0f);
    self->m_gotHit = true;
    if (self->m_health > 0)
        return;
    self->AwardKill(*hit, static_cast<int>(self->m_xpKill));
    self->m_states.SetState(SMALLSPIDER_STATE_DEAD);
}

void SmallSpider::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "DEAD" };
    static_assert(std::size(StateNames) == SMALLSPIDER_STATE_COUNT);
    SmallSpider* const self = static_cast<SmallSpider*>(data);
    if (!self->DrawDebugViews(self->m_index, {}))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "State: %s", StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "Health: %2.2f", self->m_health);
}
