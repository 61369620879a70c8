// How a soldier takes hits: he flinches, staggers, falls or turns to stone.
#include "AnimMgr/AnimObj.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/PhysicsFromData.h"
#include "GameUtils/ProbeRay.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/NpcSwitches.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Region/CharacterDialogueRegion.h"
#include "Region/RegionMgr.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{
// The three keys from which HandleMessage plays a reaction line: Moan for a flinch, Cry for a
// stagger or a knock-down, LastCry for a death.
constexpr char Moan[] = "SML";
constexpr char Cry[] = "LRG";
constexpr char LastCry[] = "DEATH";

constexpr Vec3 FallingBodySize = { 0.1f, 0.7f, 0 };
constexpr Vec3 StaggeringBodySize = { 0.1f, 0.6f, 0 };

struct Fall
{
    KnockOutKind m_kinds[4]; // by the quadrant of the push
    // Scaled seconds before LieOrRise lets him rise or leave. StartFall replaces them for Killed
    // and for a drop from a balcony.
    float m_seconds;
    // He does not get up but leaves for good, and takes no more hits while he lies.
    bool m_isLast;
};

// One row for each KnockOutReason in the order of the enum; the assertion below checks their
// number, not their order. The kinds within a row follow the values of GetPushQuadrant.
constexpr Fall Falls[] = {
    { { KO_SMALL_FRONT_NO_GET_UP, KO_SMALL_BACK_NO_GET_UP, KO_SMALL_LEFT_NO_GET_UP,
        KO_SMALL_RIGHT_NO_GET_UP },
      -1, // a time of his own
      true },
    { { KO_LARGE_SPIN_FRONT, KO_LARGE_SPIN_BACK, KO_LARGE_SPIN_LEFT, KO_LARGE_SPIN_RIGHT }, 0, true },
    { { KO_SMALL_FALL, KO_SMALL_FALL, KO_SMALL_FALL, KO_SMALL_FALL }, 1.4f, true },
    { { KO_LARGE_FRONT, KO_LARGE_BACK, KO_LARGE_LEFT, KO_LARGE_RIGHT }, 3, false },
    { { KO_LARGE_FRONT, KO_LARGE_BACK, KO_LARGE_LEFT, KO_LARGE_RIGHT }, 0.5f, false },
    { { KO_SMALL_FRONT, KO_SMALL_BACK, KO_SMALL_LEFT, KO_SMALL_RIGHT }, 10, false },
    { { KO_LARGE_FRONT, KO_LARGE_BACK, KO_LARGE_LEFT, KO_LARGE_RIGHT }, 10, false },
};
static_assert(std::size(Falls) == static_cast<int>(KnockOutReason::Count));

const Fall& GetFall(const Soldier& soldier)
{
    return Falls[static_cast<int>(soldier.m_down.m_reason)];
}

bool IsFriend(const Soldier& soldier)
{
    return soldier.m_category == TargetCategory::Good;
}

// A friend who has lost his health gets up again.
bool RisesAgain(const Soldier& soldier)
{
    return soldier.m_type == GC2_TYPE_COMPANION || (IsFriend(soldier) && soldier.IsScripted());
}

bool IsByPlayer(const HitMessage& hit)
{
    return PlayerMgr::FindPlayer(hit.m_sender);
}

// Keeps the spells as bits: type 3 sets the value 8. A type outside the range is left out, as a
// shift by a negative number is undefined. Die hands the mask to AwardKill.
void NoteSpell(Soldier& soldier, const HitMessage& hit)
{
    if (hit.m_spellType >= 0 && hit.m_spellType < SPELL_COUNT)
        soldier.m_hit.m_byPlayer |= 1u << hit.m_spellType;
}

std::int32_t GetPushQuadrant(const Soldier& soldier, const Vec3& push)
{
    return static_cast<std::int32_t>(GetDirectionQuadrant(push, soldier.m_worldMatrix));
}

// ---- Which hits count

bool IsOutOfReach(const Soldier& soldier)
{
    switch (soldier.GetState())
    {
    case GC2_STATE_KO:
        // After the other falls he can still be hit while he lies there.
        return GetFall(soldier).m_isLast || soldier.m_down.m_reason == KnockOutReason::FriendDown;
    case GC2_STATE_DEAD:
    case GC2_STATE_DISFLITSTRIDE:
    case GC2_STATE_PETRIFIED:
    case GC2_STATE_PRE_FLITSTRIDE:
        return true;
    default:
        return soldier.m_actions.m_current == GC2_ACTION_HOPFLITSTRIDE_TO_COVER || soldier.IgnoresHits();
    }
}

// More than a test: it moves the Tardivia time and takes the damage out of a giant rock's hit. So
// it has to run once for each hit, and before TakeDamage.
bool Accepts(Soldier& soldier, HitMessage& hit)
{
    if (IsOutOfReach(soldier))
        return false;
    if (soldier.m_type == GC2_TYPE_VEXHOLT && hit.m_spellType == SPELL_TARDIVIA)
    {
        constexpr float Immunity = 1;
        const float now = g_gameClock.m_scaledTotalSeconds;
        // Refused hits push the time on as well. Hits at 10, 10.8 and 11.5 set it to 11, 11.8 and
        // 12.5: the first counts, the other two come too early.
        if (std::exchange(soldier.m_hit.m_nextTardiviaTime, now + Immunity) > now)
            return false;
    }
    // A direct Aegisca is dropped once another hit has set m_thisFrame.
    if (hit.m_spellType == SPELL_AEGISCA && hit.m_mode == HIT_DIRECT && soldier.m_hit.m_thisFrame)
        return false;
    // A giant rock does no damage but skips the test of sides, so one from his own side can still
    // throw him down. Other hits from his own side end here.
    if (hit.m_spellType == SPELL_GIANT_ROCK)
        hit.m_bodyDamage = hit.m_headDamage = hit.m_shieldDamage = 0;
    else if (hit.m_senderSide == soldier.m_category)
        return false;
    // Friends also ignore the Wild side, its giant rocks included.
    return !(IsFriend(soldier) && hit.m_senderSide == TargetCategory::Wild);
}

void TakeDamage(Soldier& soldier, const HitMessage& hit)
{
    // Only Evil soldiers take head damage; another one who is hit in the head takes that of the
    // body.
    const bool isHeadHit = hit.IsHeadHit() && soldier.m_category == TargetCategory::Evil;
    soldier.m_health -= isHeadHit ? hit.m_headDamage : hit.m_bodyDamage;
    if (hit.m_spellType == SPELL_IGNIVEX && hit.m_mode == HIT_DIRECT)
        soldier.m_hit.m_lastIgnivexTime = g_gameClock.m_totalSeconds;
    // Tested before the one-hit switch below, so a head hit counts here only if its own damage was
    // enough to kill.
    if (isHeadHit && soldier.m_health <= 0 && IsByPlayer(hit))
        if (const CompanionDialogueRegion* const region = CompanionDialogueManager::PickRandomRegion())
            static_cast<const CharacterDialogueRegion*>(region->m_pOwner)->SendCombatEvent();

    if (g_npcSwitches.m_oneHitKills && hit.m_senderSide == TargetCategory::Good && !IsFriend(soldier))
        soldier.m_health = 0;
    // Comes last, so that it also overrules the one-hit switch: he is left with a health of 1.
    if (soldier.IsKeptAlive() && soldier.m_health <= 0)
        soldier.m_health = 1;
}

// ---- How he goes down

void KnockOut(Soldier& soldier, KnockOutReason reason, const Vec3& push)
{
    soldier.m_down.m_reason = reason;
    soldier.m_down.m_direction = push;
    soldier.m_down.m_setsMass = true;
    soldier.SetState(GC2_STATE_KO);
}

void TurnToStone(Soldier& soldier, const HitMessage& hit)
{
    auto& stone = soldier.m_petrified;
    stone.m_startTime = g_gameClock.m_scaledTotalSeconds;
    stone.m_duration = hit.m_duration;
    stone.m_impulsePoint = hit.m_point;
    stone.m_impulseDirection = hit.m_impulse.Normalized();
    stone.m_crouched = soldier.GetCoverState() == GC2_COVER_HIDDEN;
    soldier.SetState(GC2_STATE_PETRIFIED);
}

bool FallsFromBalcony(const Soldier& soldier)
{
    const GC2_COVER cover = soldier.GetCoverState();
    Matrix44 balcony;
    // The range relies on the order of the enum and covers preparing, shooting and ending. The
    // balcony's matrix is not used; what counts is whether one is found.
    return g_grimcloakBalconyFalls && cover >= GC2_COVER_PREPARE_SHOOTING &&
           cover <= GC2_COVER_END_SHOOTING &&
           RegionMgr::FindBalconyCover(soldier.GetPosition(), &balcony, nullptr);
}

// The order of the tests is their rank: one who rises again, Ignivex, a cowboy death or a balcony,
// a blast without an owner, plain death. Ignivex together with a balcony thus gives KilledByMagic.
KnockOutReason ChooseReason(const Soldier& soldier, const HitMessage& hit, bool fallsFromBalcony)
{
    // Senders of blasts without an owner.
    constexpr std::int32_t NobodyTypes[] = { KIND_EXPLODING_BRAZIER, -1 };
    constexpr float SameFrame = 0.01f;
    if (RisesAgain(soldier))
        return hit.m_mode == HIT_AREA ? KnockOutReason::FriendKnockedDown : KnockOutReason::FriendDown;

    // With the clock at 20 and a step of 0.03, an Ignivex hit from 19.96 on still counts, even if
    // the hit that kills him is another one.
    const float frameStart = g_gameClock.m_totalSeconds - g_gameClock.m_stepSeconds;
    const bool isByIgnivex = soldier.m_hit.m_lastIgnivexTime >= frameStart - SameFrame;
    const bool isByBlast = hit.m_mode == HIT_AREA && std::ranges::count(NobodyTypes, hit.m_senderType) > 0;
    if (isByIgnivex)
        return KnockOutReason::KilledByMagic;
    if (soldier.m_cowboyDeath || fallsFromBalcony)
        return KnockOutReason::Dropped;
    return isByBlast ? KnockOutReason::KilledByMagic : KnockOutReason::Killed;
}

void Die(Soldier& soldier, const HitMessage& hit)
{
    if (hit.m_spellType == SPELL_SAXIFEX && !IsFriend(soldier) && !RisesAgain(soldier) &&
        !soldier.IsScripted())
        TurnToStone(soldier, hit);
    else if (soldier.GetState() == GC2_STATE_KO && soldier.m_states.GetRunningState() == GC2_STATE_KO &&
             !RisesAgain(soldier)) // he lies there already
    {
        soldier.m_leave.m_mode = DisflitstrideMode::ForGood;
        soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    }
    else
    {
        const bool fallsFromBalcony = !RisesAgain(soldier) && FallsFromBalcony(soldier);
        KnockOut(soldier, ChooseReason(soldier, hit, fallsFromBalcony), hit.m_impulse);
        // StartFall reads m_balconyFall and m_setsMass, so they have to be written before the
        // knock-out state is entered; KnockOut must only have asked for it. After a balcony fall
        // the body keeps the mass it has.
        soldier.m_balconyFall = soldier.m_balconyFall || fallsFromBalcony;
        soldier.m_down.m_setsMass = !fallsFromBalcony;
    }
    // Has to come before AwardKill, which takes the mask; the note in HandleMessage would be too
    // late for the killing spell.
    if (IsByPlayer(hit))
        NoteSpell(soldier, hit);
    soldier.AwardKill(hit, 0, soldier.m_hit.m_byPlayer);
}

// ---- How he shows a hit that he survives. The answer is what he cries.

const char* Flinch(Soldier& soldier)
{
    soldier.m_movement.PlayHitReaction(HitReaction::Small,
                                       GetPushQuadrant(soldier, soldier.m_hit.m_direction), false);
    return Moan;
}

const char* Stagger(Soldier& soldier)
{
    soldier.SetState(GC2_STATE_GET_HIT);
    return Cry;
}

const char* React(Soldier& soldier, const HitMessage& hit, float formerHealth)
{
    const bool canReact = !soldier.m_cowboyDeath && !soldier.m_noReaction &&
                          soldier.m_scriptedRequest.m_id != GC2_SCRIPTED_REQUEST_RESERAVO;
    const bool isKnockDown = hit.m_flags & SPELL_FLAG_KNOCK_DOWN;
    const bool isDown = soldier.GetState() == GC2_STATE_KO || soldier.m_ko.m_active;
    soldier.m_hit.m_direction = hit.m_impulse;
    // Cleared for each hit, or a flag left from an earlier one would choose the animation of the
    // next stagger.
    soldier.m_hit.m_big = soldier.m_hit.m_forced = false;

    if (hit.m_spellType == SPELL_AEGISCA && canReact)
    {
        if (isKnockDown)
        {
            if (IsByPlayer(hit))
                MissionMgr::CountSpellEvent(SPELL_EVENT_QUICK_STUN, hit.m_spellType);
            KnockOut(soldier, KnockOutReason::KnockedByShield, hit.m_impulse);
            return Cry;
        }
        // Goes into the player's mask whoever the sender is.
        if (hit.m_flags & SPELL_FLAG_DEFLECTED)
            NoteSpell(soldier, hit);
        // Makes StateGetHit play the knock-back instead of the big hit reaction.
        soldier.m_hit.m_big = !isDown;
        return isDown ? Flinch(soldier) : Stagger(soldier);
    }

    // HIT_STAGGER staggers him at any health unless he is held, and even with the knock-down flag
    // it does not throw him down.
    soldier.m_hit.m_forced = hit.m_mode == HIT_STAGGER && canReact;
    if (isKnockDown && hit.m_mode != HIT_STAGGER)
    {
        if (!canReact)
            return Flinch(soldier);
        KnockOut(soldier, KnockOutReason::KnockedDown, hit.m_impulse);
        return Cry;
    }
    const float half = soldier.m_maxHealth / 2;
    // Out of 100, a hit from 60 to 45 crosses the half and is severe; the next one, from 45 to 30,
    // is not, unless it is forced.
    const bool isSevere = (formerHealth >= half && soldier.m_health < half) || soldier.m_hit.m_forced ||
                          hit.m_flags & SPELL_FLAG_FORCE_REACTION;
    // On the ground or holding cover he only flinches, as a stagger would put him into another
    // state.
    const bool isHeld = isDown || soldier.m_actions.m_running[GC2_ACTION_HOLD_COVER];
    return isSevere && canReact && !isHeld ? Stagger(soldier) : Flinch(soldier);
}

// ---- Knocked out

void StartFall(Soldier& soldier)
{
    auto& down = soldier.m_down;
    const Fall& fall = GetFall(soldier);
    soldier.SetVisible(true);
    soldier.DropEverything();
    soldier.m_ko.m_kind = fall.m_kinds[GetPushQuadrant(soldier, down.m_direction)];
    soldier.m_ko.Start();
    soldier.m_movement.ResetForKnockOut();

    constexpr float BalconyFallSeconds = 0.7f;
    down.m_startTime = g_gameClock.m_scaledTotalSeconds;
    down.m_fallSpeed = 0;
    down.m_duration = fall.m_seconds;
    // Killed draws its own time: with a minimum of 2 and a random part of 3 he lies between 2 and
    // 5 seconds. A drop without a balcony keeps the time of the table.
    if (down.m_reason == KnockOutReason::Killed)
        down.m_duration = RandFloat(down.m_minimumTime, down.m_minimumTime + down.m_randomTime);
    else if (down.m_reason == KnockOutReason::Dropped && soldier.m_balconyFall)
        down.m_duration = BalconyFallSeconds;

    if (BVHObj* const head = soldier.m_ko.m_pBody)
    {
        head->m_simulationEnabled = true; // walls stop it, and him
        if (down.m_setsMass)
            head->SetMass(soldier.m_bodyMass);
    }
    soldier.ResizeCollisionBody(FallingBodySize);
    if (fall.m_isLast || down.m_reason == KnockOutReason::FriendDown)
        soldier.TargetOff();
}

void LieOrRise(Soldier& soldier)
{
    if (!soldier.m_ko.m_active)
        soldier.MakeImmovable();
    soldier.m_movement.m_facingDir = soldier.GetForward();
    if (g_gameClock.m_scaledTotalSeconds - soldier.m_down.m_startTime <= soldier.m_down.m_duration)
        return;
    if (GetFall(soldier).m_isLast)
    {
        soldier.m_leave.m_mode = soldier.m_down.m_reason == KnockOutReason::KilledByMagic
                                     ? DisflitstrideMode::ForGoodByMagic
                                     : DisflitstrideMode::ForGood;
        return soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    }
    // Relies on the order of the enum: FriendDown and the reasons after it give him back his full
    // health.
    if (soldier.m_down.m_reason >= KnockOutReason::FriendDown)
        soldier.m_health = soldier.m_maxHealth;
    // Rising takes several updates: while the knock-out is active it is asked to get up, and once
    // it has ended an update makes him idle. Without health he stays down.
    if (soldier.m_ko.m_active)
        soldier.m_ko.m_kind = KO_GET_UP;
    else if (soldier.m_health > 0)
        soldier.SetState(GC2_STATE_IDLE);
}

// ---- Turned to stone

PhysObjDyn* CreateStatue(const Soldier& soldier)
{
    constexpr float Mass = 2;
    constexpr float Restitution = 0.2f;
    constexpr float Push = 0.8f;
    const auto& stone = soldier.m_petrified;
    const NamedData* const node = LevelMgr::FindActiveNamedData(
        stone.m_crouched ? "SaxifexedBodyCollision_Crouch" : "SaxifexedBodyCollision");
    Vec3 centreOffset;
    PhysObjDyn* const statue =
        node ? CreatePhysicsObjectFromData(*node, "SaxifexedGC2", soldier.m_handle, &centreOffset) : nullptr;
    if (!statue)
        return nullptr;
    statue->m_collisionGroup = COLLISION_GROUP_STATUE;
    Quat rotation;
    QuatFromMatrix(soldier.m_worldMatrix, &rotation);
    // Raised along his own up axis; FollowStatue takes the same height off again to find his feet.
    statue->SetTransform(soldier.GetPosition() + soldier.m_worldMatrix.GetRow(1) * stone.m_heightOffset,
                         rotation);
    if (RigidBody* const body = statue->m_pBody)
    {
        body->m_inverseMass = 1 / Mass;
        // Inertia and derived values depend on the mass, so they are worked out after it is set
        // and before the impulse.
        body->ComputeInertia();
        body->UpdateDerived();
        body->m_restitution = Restitution;
        // Only the level direction of the hit counts, as the y part is fixed. A push along x
        // becomes (1, 0.3, 0), at length 1 about (0.96, 0.29, 0), and times 0.8 about (0.77, 0.23,
        // 0).
        Vec3 push = Flattened(stone.m_impulseDirection).Normalized();
        push.y = 0.3f;
        body->ApplyImpulse(push.Normalized() * Push, stone.m_impulsePoint);
    }
    return statue;
}

void Petrify(Soldier& soldier)
{
    auto& stone = soldier.m_petrified;
    soldier.DropEverything();
    soldier.TargetOff();
    soldier.m_movement.Petrify(!stone.m_crouched);
    soldier.m_ko.m_active = false;
    soldier.m_ko.m_kind = KO_NONE;
    stone.m_effect = StartEffect("FX_SaxifexNPCPersist", soldier.m_worldMatrix);
    // His own bodies are switched off before the statue is made, which has a body of its own.
    soldier.SetCollisionEnabled(false);
    // Has to be set before CreateStatue, which places the statue by it.
    stone.m_heightOffset = stone.m_crouched ? 0.5f : 0.9f;
    stone.m_blend = 1;
    stone.m_pStatue = CreateStatue(soldier);
    soldier.m_legIKOn = false;
}
}

void Soldier::HandleMessage(HitMessage* hit)
{
    if (!Accepts(*this, *hit))
        return;
    const float formerHealth = m_health;
    TakeDamage(*this, *hit);
    // Stays if he dies; React puts another in its place if he survives.
    const char* cry = LastCry;
    if (m_health <= 0)
        Die(*this, *hit);
    else
        cry = React(*this, *hit, formerHealth);
    DialogueController::PlayReactionLine(cry, &m_handle);
    if (IsByPlayer(*hit))
    {
        m_hitByPlayer = true;
        NoteSpell(*this, *hit);
    }
    // Set last, so that Accepts sees only the hits that came before this one.
    m_hit.m_thisFrame = true;
}

// A stagger without a hit message: he loses no health and no reaction line is played here. One who
// is dead, down, stone or on his way out is left alone, and so is one who is hopping to cover.
void Grimcloak2::KnockBackFrom(const Vec3& point)
{
    Soldier& soldier = Soldier::Of(this);
    switch (GetState())
    {
    case GC2_STATE_DEAD:
    case GC2_STATE_KO:
    case GC2_STATE_PETRIFIED:
    case GC2_STATE_DISFLITSTRIDE:
        return;
    default:
        if (soldier.m_actions.m_current == GC2_ACTION_HOPFLITSTRIDE_TO_COVER)
            return;
        soldier.m_hit.m_direction = (GetPosition() - point).Normalized();
        soldier.m_hit.m_big = soldier.m_hit.m_forced = false;
        soldier.m_hit.m_thisFrame = true;
        soldier.SetState(GC2_STATE_GET_HIT);
    }
}

// False without a soldier, an attack or a live spell. A spell of kind 3 blocks in every phase but
// the ending, one of kind 2 only while it is held.
bool Grimcloak2::IsAttackSpellBlocking(const Grimcloak2* soldier)
{
    const SpellAttack* const attack = soldier ? Soldier::Of(soldier).GetAttack() : nullptr;
    const LiveSpell* const spell = attack ? SpellsMgr::FindSpell(&attack->m_spell) : nullptr;
    constexpr std::int32_t SparedWhenHeld = 2, SparedUntilItEnds = 3; // what its descriptor says
    return spell && ((spell->m_pDescriptor->m_kind == SparedUntilItEnds && spell->m_phase != SPELL_ENDING) ||
                     (spell->m_pDescriptor->m_kind == SparedWhenHeld && spell->m_phase == SPELL_HELD));
}

void Soldier::SetCollisionEnabled(bool on)
{
    m_pBody->m_simulationEnabled = on;
    m_pBody->m_queryEnabled = on && m_ragdoll.m_bodyCount == 0; // else his head and limbs are hit
    if (m_ko.m_pBody)
    {
        m_ko.m_pBody->m_simulationEnabled = false;
        m_ko.m_pBody->m_queryEnabled = on;
    }
    for (int i = 0; i < m_ragdoll.m_bodyCount; ++i)
        m_ragdoll.m_bodies[i].m_pObject->m_queryEnabled = on;
}

int Soldier::StateKO(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    if (phase == STATE_ENTER)
        StartFall(soldier);
    else if (phase == STATE_UPDATE)
        LieOrRise(soldier);
    else
    {
        if (soldier.m_ko.m_pBody)
            soldier.m_ko.m_pBody->m_simulationEnabled = false;
        soldier.MakeImmovable();
        soldier.ResizeCollisionBody(BodySize);
        soldier.TargetOn();
    }
    return 0;
}

int Soldier::StateGetHit(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    GrimcloakMoveTree& movement = soldier.m_movement;
    movement.m_facingDir = soldier.GetForward();
    if (phase == STATE_ENTER)
    {
        soldier.SetVisible(true);
        soldier.DropEverything();
        if (soldier.m_hit.m_big)
            movement.PlayKnockBack();
        else
            movement.PlayHitReaction(HitReaction::Big, GetPushQuadrant(soldier, soldier.m_hit.m_direction),
                                     !soldier.m_hit.m_forced);
        soldier.MakeMovable();
        soldier.ResizeCollisionBody(StaggeringBodySize);
    }
    else if (phase == STATE_UPDATE && !movement.m_hitLayerActive && !movement.m_bigHit &&
             !movement.m_knockBack)
    {
        // Reached once the hit layer, the big hit and the knock-back are all over.
        if (soldier.m_type == GC2_TYPE_VEXHOLT)
            soldier.m_actions.m_duelState = DuelState::WantsShield;
        soldier.SetState(GC2_STATE_IDLE);
    }
    else if (phase == STATE_EXIT)
    {
        soldier.MakeImmovable();
        soldier.ResizeCollisionBody(BodySize);
    }
    return 0;
}

int Soldier::StatePetrified(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    const auto& stone = soldier.m_petrified;
    if (phase == STATE_ENTER)
        ::Petrify(soldier);
    else if (phase == STATE_EXIT)
        StopGameEffect(stone.m_effect);
    else if (g_gameClock.m_scaledTotalSeconds > stone.m_startTime + stone.m_duration)
        soldier.SetState(GC2_STATE_DISFLITSTRIDE);
    return 0;
}

int Soldier::StateSaxifexShock(void* owner, std::int32_t phase)
{
    Soldier& soldier = Of(owner);
    if (phase == STATE_ENTER)
    {
        soldier.DropEverything();
        soldier.m_movement.m_shockRequest = true;
        // Cleared here, or an end left over from the last shock would finish this one at its first
        // update.
        soldier.m_movement.m_shockEnded = false;
    }
    else if (phase == STATE_UPDATE && soldier.m_movement.m_shockEnded)
        soldier.SetState(GC2_STATE_IDLE);
    else if (phase == STATE_EXIT)
    {
        soldier.m_movement.m_shockRequest = false; // a hit may have come before it
        soldier.m_nearMiss.m_nextTime = g_gameClock.m_scaledTotalSeconds + soldier.m_nearMiss.m_cooldown;
    }
    return 0;
}

void Soldier::FollowStatue()
{
    constexpr float SettleTime = 1;
    constexpr float StillSpeed = 0.3f;
    constexpr float StillTurn = 0.1f;
    constexpr float StillBlend = 0.1f;
    auto& stone = m_petrified;
    const Matrix44 former = m_worldMatrix;
    m_worldMatrix = stone.m_pStatue->m_pBody->m_worldMatrix;
    // GetPosition already reads the matrix copied above, so this goes from the statue's position
    // down its own up axis to his feet.
    m_worldMatrix.SetTranslation(GetPosition() - m_worldMatrix.GetRow(1) * stone.m_heightOffset);
    m_legIKOn = false;

    // Once it lies, it does not tremble.
    const float step = g_gameClock.m_scaledStepSeconds;
    // Both limits are per second and scaled by the step: in 0.02 seconds he must have moved less
    // than 0.006. Nothing in this function raises the blend again; Petrify sets it back to 1 for
    // the next statue.
    if (g_gameClock.m_scaledTotalSeconds > stone.m_startTime + SettleTime &&
        Distance(GetPosition(), former.GetTranslation()) < step * StillSpeed &&
        Distance(GetForward(), former.GetRow(2)) < step * StillTurn)
        stone.m_blend = StillBlend;
    if (stone.m_blend >= 1)
        return;
    Quat from, to, rotation;
    QuatFromMatrix(former, &from);
    QuatFromMatrix(m_worldMatrix, &to);
    QuatSlerp(to, from, &rotation, stone.m_blend);
    // At a blend of 0.1 he goes a tenth of the way to the statue's place in a frame, so small
    // jolts hardly show.
    MatrixFromQuatPos(&m_worldMatrix, rotation, Lerp(former.GetTranslation(), GetPosition(), stone.m_blend));
}

// Of one whom his knock-out does not keep on it.
void Soldier::FallToTheGround()
{
    constexpr float ProbeHeight = 0.8f;
    constexpr float Gravity = 9.8f;
    const float seconds = g_gameClock.m_scaledStepSeconds;
    // The speed grows before it is used: with steps of 0.1 seconds he drops 0.098 in the first and
    // 0.196 in the second.
    m_down.m_fallSpeed += Gravity * seconds;
    const float drop = m_down.m_fallSpeed * seconds;
    Vec3 feet = GetPosition() - WorldUp * drop;
    ProbeRayHit ground;
    // The ray starts 0.8 above his feet and ends where this step would put them, so he does not
    // fall past the ground between two frames, and ground a little above his feet lifts him.
    if (ProbeRay(GetPosition() + WorldUp * ProbeHeight, -WorldUp, ProbeHeight + drop, GetCell(), &ground))
    {
        feet = ground.m_point;
        // Otherwise the speed would go on growing while he lies on the ground.
        m_down.m_fallSpeed = 0;
    }
    m_worldMatrix.SetTranslation(feet);
}

bool Soldier::IsListening() const
{
    if (GetState() != GC2_STATE_COMBAT || m_movement.m_hitLayerActive)
        return false;
    switch (m_actions.m_current)
    {
    case GC2_ACTION_HOLD_AND_SHOOT:
    case GC2_ACTION_HOLD:
    case GC2_ACTION_GOTO_OBJECTIVE:
    case GC2_ACTION_GOTO_COVER:
        return true;
    default:
        return m_actions.m_current == GC2_ACTION_HOLD_COVER && GetCoverState() == GC2_COVER_SHOOTING;
    }
}

// By three spheres beside and about his head.
void Soldier::TestNearMiss()
{
    constexpr float Soon = 0.1f; // seconds; a shot that is only aimed at him startles nobody
    // A change of state already asked for goes first, or the shock would take its place.
    const bool isFree = !m_states.m_changePending && (GetState() == GC2_STATE_IDLE || IsListening());
    if (!isFree || m_cowboyDeath || m_noReaction || g_gameClock.m_scaledTotalSeconds < m_nearMiss.m_nextTime)
        return;
    // The middle comes first. The first sphere with a shot about to arrive decides, and the rest
    // are not tried.
    for (const float side : { 0.0f, -1.0f, 1.0f })
    {
        IncomingSpell shot;
        if (SpellsMgr::FindIncomingSpell(&shot, { .m_centre = GetNearMissPoint(side),
                                                  .m_radius = m_nearMiss.m_radius,
                                                  .m_entity = m_handle,
                                                  .m_skipSide = true,
                                                  .m_side = m_category,
                                                  .m_type = SPELL_SAXIFEX }) &&
            shot.m_time < Soon)
            return SetState(GC2_STATE_SAXIFEX_SHOCK);
    }
}

// The side goes along the first axis of his matrix, so the points turn with him: 0 is level with
// the middle of his head, -1 and 1 lie m_side away on either hand.
Vec3 Soldier::GetNearMissPoint(float side) const
{
    return GetHeadPosition() + WorldUp * m_nearMiss.m_up +
           m_worldMatrix.GetRow(0) * (side * m_nearMiss.m_side);
}
