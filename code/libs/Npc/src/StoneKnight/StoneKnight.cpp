/*
 * Runs a stone knight who stands until told to walk, guards where his path ends, and breaks into
 * pieces when a giant beats him. WalkPath, Stop and SignalDodge steer him from outside, while the
 * state functions set m_action for Animate to show. SignalDodge and OnHit both record the kind of
 * swing in m_smashedBy, from which LeaveProp picks the broken prop. Animation events report when a
 * dodge runs and when the death has played out, and Decide and StateSmashed wait on them.
 */
#include "Npc/StoneKnight.h"

#include "AI/AIGeometry.h"
#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"
#include "PathMgr/Path.h"
#include "Physics/PhysObj.h"
#include "Spells/HitMessage.h"

#include <utility>

// Indexed by state number, so the order must be that of IDLE, WALK, GUARD and SMASHED.
const StateFunction StoneKnight::States[] = {
    RunState<&StoneKnight::StateIdle>,
    RunState<&StoneKnight::StateWalk>,
    RunState<&StoneKnight::StateGuard>,
    RunState<&StoneKnight::StateSmashed>,
};

// ---- Set-up

bool StoneKnight::Create(const NamedData* node, GDBHandle* out)
{
    StoneKnight* const self = AllocEntity<StoneKnight>("Entity:StoneKnight");
    self->Init(*node, { .m_type = NPC_STONE_KNIGHT,
                        .m_agentRadius = 1,
                        .m_bodySize = { 0.3f, 0.6f, 0.3f },
                        .m_mass = BVHObj::InfiniteMass,
                        .m_health = 100,
                        .m_collisionGroup = COLLISION_GROUP_STONE_KNIGHT,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_NOT_WALL });
    self->SetBodyCollision(true);
    self->m_pfnOnHit = OnHit;
    self->m_pathType = ParsePathType(node->GetText("PathType"));
    self->m_pathName = node->GetStringOrNull("Path");
    self->DrawDecisionTime();
    if (AnimObj* const animation = self->m_pAnimObj)
    {
        animation->ForceState(-1, "Idle");
        animation->ListenTo("Dodge_Start", &self->m_isDodging, true);
        animation->ListenTo("Dodge_End", &self->m_isDodging, false);
        // StateSmashed waits for this before it swaps him for his pieces.
        animation->ListenTo("Death_End", &self->m_isBroken);
    }
    self->StartStates(States, IDLE);

    self->m_callbacks.m_pfnUpdate = Update;
    self->RegisterTarget(TargetCategory::Good, LevelMgr::FindActiveNamedData("Globals_StoneKnight"));
    // Nobody can target him until StateWalk is entered; Stop takes that back.
    self->m_targetable.m_isTargetable = false;
    return FinishEntity(self, out);
}

// ---- The frame

void StoneKnight::Update(void* data)
{
    StoneKnight* const self = static_cast<StoneKnight*>(data);
    UpdateAndRunStates(self);
    self->Animate();
    if (self->m_removeRequest)
        self->Shutdown();
}

void StoneKnight::Animate()
{
    constexpr const char* Flags[] = { "bIdle", "bWalk", "bDefenceIdle", "bAttack", "bDodgeH", "bDodgeVL" };
    static_assert(std::size(Flags) == ActionCount);
    constexpr float BlendMilliseconds = 200;
    constexpr float TurnRate = 90; // degrees a second
    // On a path the following turns him. Keeping m_facing in step means that he doesn't swing back
    // to an old direction when the path ends.
    if (m_followingPath)
        m_facing = GetForward();
    else
        YawMatrixTowards(m_facing, &m_worldMatrix, TurnRate * g_gameClock.m_scaledStepSeconds, nullptr, 1);
    if (!m_pAnimObj)
        return;
    // The exchange clears the request, so one flinch is played for each time it is set.
    if (std::exchange(m_flinches, false))
        m_pAnimObj->RequestState(-1, "Flinch", BlendMilliseconds, 0);
    m_pAnimObj->SetParamFlag(Flags[m_action]);
}

// ---- Orders

void StoneKnight::WalkPath(Path* path)
{
    if (!path)
        return;
    if (GetState() != WALK)
        m_states.SetState(WALK);
    m_walkPath = path->m_handle;
}

void StoneKnight::Stop()
{
    m_states.SetState(IDLE);
    m_action = Stand;
    m_targetable.m_isTargetable = false;
}

void StoneKnight::SignalDodge(GiantSwing swing, float damage)
{
    if (GetState() != GUARD)
        return;
    // Strictly less, to agree with OnHit, where he survives with exactly 0: at 100 health he still
    // dodges a blow of 100, but only flinches before one of 101.
    if (m_health < damage) // he sees his end
    {
        m_smashedBy = swing;
        m_flinches = true;
        return;
    }
    if (swing != GIANT_SWING_NONE)
        m_action = swing == GIANT_SWING_VERTICAL ? SideStep : Duck;
    // A dodge starts the wait afresh, so that he doesn't strike right out of it.
    DrawDecisionTime();
    m_nearTime = ScaledNow();
}

// ---- States

void StoneKnight::StateIdle(StatePhase phase)
{
    if (phase != STATE_ENTER)
        return;
    m_facing = GetForward(); // he may have been put somewhere else
    m_action = Stand;
}

void StoneKnight::StateWalk(StatePhase phase)
{
    // Also the way out when entry found no path at all: he then guards where he stands.
    if (phase == STATE_UPDATE && !m_followingPath)
        m_states.SetState(GUARD);
    // Needed when he leaves before the path's end, by Stop or by being smashed; otherwise he would
    // go on being moved along it.
    if (phase == STATE_EXIT && m_followingPath)
        StopFollowingPath();
    if (phase != STATE_ENTER)
        return;
    m_action = Walk;
    m_targetable.m_isTargetable = true;
    // A path named in his data goes before one handed to WalkPath, which is used only if the named
    // one can't be followed.
    if (FollowNamedPath(m_pathName, m_pathType, false))
        return;
    if (Path* const path = m_walkPath.Get())
        FollowPath(path, PathType::OneWay, true, PathStartDirection::Forwards);
    m_walkPath.Clear();
}

void StoneKnight::StateGuard(StatePhase phase)
{
    if (phase == STATE_ENTER)
        m_action = Defend;
    else if (phase == STATE_UPDATE)
        Decide();
}

void StoneKnight::Decide()
{
    constexpr float Near = 4.5f;
    constexpr float ChanceToStrike = 0.8f;
    Vec3 target;
    // While an animation change is still pending, a new action could cut into it.
    if (!m_isDodging && m_pAnimObj && m_pAnimObj->HasPendingState())
        return;
    // Once the dodge has begun, the action goes back to Defend, so that the dodge flag isn't
    // raised again when it ends.
    if (m_isDodging || !TargetMgr::GetTargetPosition(&m_guardTarget, &target))
    {
        m_action = Defend;
        return;
    }
    if (Distance(GetPosition(), target) >= Near)
        return;
    // Zero means that the wait hasn't started; it begins when the target first comes near.
    if (m_nearTime == 0)
        m_nearTime = ScaledNow();
    // With an interval of 1.5 and a wait begun at 10 seconds, he decides once the time passes
    // 11.5: four times in five to strike, otherwise to defend.
    if (ScaledNow() - m_nearTime <= m_decisionInterval)
        return;
    m_action = RandChance(ChanceToStrike) ? Strike : Defend;
    m_nearTime = ScaledNow();
    DrawDecisionTime();
}

void StoneKnight::DrawDecisionTime()
{
    // Drawn anew for each wait, so that his blows don't fall into an even beat.
    m_decisionInterval = RandFloat(0.5f, 2.5f);
}

// ---- His end

void StoneKnight::OnHit(NPC* npc, HitMessage* hit)
{
    StoneKnight* const self = static_cast<StoneKnight*>(npc);
    // Only a giant's melee blows hurt him; anything else leaves his health as it is.
    if (hit->m_senderType != NPC_GIANT || hit->m_spellType != SPELL_MELEE)
        return;
    self->m_health -= hit->m_bodyDamage;
    if (self->m_health >= 0)
        return;
    self->m_health = 0;
    // With neither flag set, the swing that SignalDodge may have recorded stands.
    if (hit->m_flags & GIANT_HIT_HORIZONTAL)
        self->m_smashedBy = GIANT_SWING_HORIZONTAL;
    else if (hit->m_flags & GIANT_HIT_VERTICAL)
        self->m_smashedBy = GIANT_SWING_VERTICAL;
    self->m_flinches = true;
    self->m_states.SetState(SMASHED);
}

void StoneKnight::StateSmashed(StatePhase phase)
{
    // He stays until the death animation reports its end; without an animated object nothing would
    // report it, so he goes at once.
    if (phase != STATE_UPDATE || (m_pAnimObj && !m_isBroken))
        return;
    m_removeRequest = true;
    LeaveProp();
}

// His pieces, as the blow has flung them.
void StoneKnight::LeaveProp() const
{
    if (m_smashedBy == GIANT_SWING_NONE)
        return;
    const char* const name = m_smashedBy == GIANT_SWING_VERTICAL ? "M08A_StoneKnight_Smash_Vertical"
                                                                 : "M08A_StoneKnight_Smash_Horizontal";
    // The prop is found by name, so a second one isn't made while the first is there.
    if (FindEntity(name))
        return;
    CreateEntityIfAbsent(name);
    if (AnimatedObject* const prop = EntityRef<AnimatedObject>::Find(name).Get())
    {
        Matrix44 place = TurnHalfRound(m_worldMatrix);
        // The knight's matrix doesn't hold the prop's own scale, so it is worked in before the
        // prop takes the matrix over.
        ScaleAxes(&place, prop->m_scale);
        prop->SetTransform(place);
        prop->m_removeWhenFinished = true;
    }
}
