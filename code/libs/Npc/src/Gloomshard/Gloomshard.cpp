/*
 * Creates a hidden, non-targetable caster from level data and runs its attacks. Each frame Update
 * senses for a target, runs the idle, combat or dead state, and destroys the entity last if
 * removal was asked for. In combat an action clock alternates a resting spell with a weighted
 * random attack, and each attack casts through SpellsMgr, aimed at where the tracked target is
 * heading. An optional glow effect, found by name on the first update, serves both as warning
 * light and as launch point.
 */
#include "Npc/Gloomshard.h"

#include "AI/AIGeometry.h"
#include "Entity/EntityRecord.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/PhysObj.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace
{
int FindBeam()
{
    return SpellsMgr::FindSpellData("Dolorix_Gloomshard", SPELL_DOLORIX);
}
}

const StateFunction Gloomshard::States[] = {
    RunState<&Gloomshard::StateIdle>,
    RunState<&Gloomshard::StateCombat>,
    RunState<&Gloomshard::StateDead>,
};

// ---- Set-up

bool Gloomshard::Create(const NamedData* node, GDBHandle* out)
{
    // The node's indexed text holds the name of another node, and that one carries the phase's
    // settings.
    const auto getSet = [node](int phase)
    { return LevelMgr::FindActiveNamedData(node->GetText(NameKey::MakeIndexed("NPCAttributes", phase))); };
    Gloomshard* const self = AllocEntity<Gloomshard>("Entity:Gloomshard");
    self->Init(*node, { .m_type = NPC_GLOOMSHARD,
                        .m_bodySize = { 0.3f, 0.3f, 0.2f },
                        .m_health = 9999,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_GLOOMSHARD,
                        .m_collisionMask = COLLISION_NOT_GROUND | COLLISION_CREATURE,
                        .m_pSoundKind = "Creature" });
    self->SetVisible(false);
    self->m_pBody->m_simulationEnabled = self->m_pBody->m_queryEnabled = false;
    // The senses come from set 0 whatever the phase. With the defaults a target at 40 is too far
    // to acquire but near enough to keep.
    self->InitSenses(ReadSetting(getSet(0), "AcquireTargetDist", 30),
                     ReadSetting(getSet(0), "KeepTargetDist", 50), false);
    for (int i = 0; i < PhaseCount; ++i)
        self->ReadPhase(getSet(i), &self->m_phases[i]);
    // Has to follow the loop, since ReadPhase is what initialises the effects.
    self->m_phases[self->m_phase].m_effect.Start();
    self->m_shineName = node->GetStringOrNull("LocketShineEffect");
    self->StartStates(States, GLOOMSHARD_STATE_IDLE);

    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnDebugDraw = DebugDraw;
    // Static, so that the lambda passed to RegisterFriend can use it without a capture and still
    // convert to a plain function pointer.
    static constexpr auto isInCombat = [](void* data)
    { return static_cast<Gloomshard*>(data)->GetState() == GLOOMSHARD_STATE_COMBAT; };
    self->RegisterFriend([](void* data, bool) { return isInCombat(data); }, GetTarget);
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Gloomshard"));
    self->m_targetable.m_isTargetable = false;
    self->RegisterSquadMember(1.5f, GetTarget, isInCombat);
    return FinishEntity(self, out);
}

// Whatever the three attacks leave of 100 becomes the chance to idle: 30, 20 and 10 give { 40, 30,
// 20, 10 }. A sum above 100 leaves idling as the only choice. The order is that of the action
// numbers, because ChooseAction passes the picked index on as the action.
void Gloomshard::ReadPhase(const NamedData* set, Phase* phase)
{
    const float mortar = ReadSetting(set, "MortarAttackProbability", 0);
    const float missile = ReadSetting(set, "MissileAttackProbability", 0);
    const float beam = ReadSetting(set, "DolorixAttackProbability", 0);
    const float attacks = mortar + missile + beam;
    if (attacks <= 100)
        phase->m_chances = { 100 - attacks, mortar, missile, beam };
    else
        phase->m_chances = { 100 };
    phase->m_effect.InitFromNode(
        m_worldMatrix, set ? LevelMgr::FindActiveNamedData(set->GetText("GloomshardEffect")) : nullptr);
}

// Reached both through the entity's destroy callback and from Update. The beam and the effects go
// before Shutdown, and self is not touched after it.
void Gloomshard::Destroy(void* data)
{
    Gloomshard* const self = static_cast<Gloomshard*>(data);
    self->ReleaseBeam();
    for (Phase& phase : self->m_phases)
        phase.m_effect.Term();
    self->Shutdown();
}

void Gloomshard::Update(void* data)
{
    Gloomshard* const self = static_cast<Gloomshard*>(data);
    // Not before: the location may make it later than the locket.
    if (const NameKey shine = std::exchange(self->m_shineName, {}); !shine.IsNone())
    {
        // The exchange has already cleared the name, so this lookup happens once, even if it finds
        // nothing.
        self->m_shine = EntityRef<GameEffect>::Find(shine.GetText());
        self->Shine(0);
    }
    // Sensing comes first so that the states act on this frame's target.
    self->Sense();
    self->m_states.Update();
    if (self->m_removeRequest)
        Destroy(self);
}

// ---- States

void Gloomshard::StateIdle(StatePhase phase)
{
    if (phase == STATE_UPDATE && HasTarget())
        m_states.SetState(GLOOMSHARD_STATE_COMBAT);
}

void Gloomshard::StateCombat(StatePhase phase)
{
    // Calls other than updates reset the fight. With idle queued, combat opens with a rest of 4 to
    // 5 seconds instead of an attack.
    if (phase != STATE_UPDATE)
    {
        ReleaseBeam();
        Shine(0);
        m_actions.End();
        m_actions.m_queued = GLOOMSHARD_ACTION_IDLE;
        return;
    }
    // Tested before any action runs, because the attacks read m_currentTarget.
    if (!HasTarget())
        return m_states.SetState(GLOOMSHARD_STATE_IDLE);
    if (m_actions.IsOver())
    {
        if (const int queued = m_actions.TakeQueued(); queued != ActionClock::None)
            StartAction(queued);
        else
            ChooseAction();
    }
    UpdateAction();
}

void Gloomshard::StateDead(StatePhase phase)
{
    constexpr float SecondsUntilRemoval = 5;
    // Assigned on each call, so a request stands only if the latest call was an update past the
    // delay.
    m_removeRequest =
        phase == STATE_UPDATE && g_gameClock.m_totalSeconds - m_states.m_changeTime > SecondsUntilRemoval;
}

// ---- Attacks

void Gloomshard::ChooseAction()
{
    // An attack queues a rest behind it. A picked idle queues nothing, so the next choice is
    // random again.
    StartAction(PickWeighted(m_phases[m_phase].m_chances));
    if (m_actions.m_action != GLOOMSHARD_ACTION_IDLE)
        m_actions.m_queued = GLOOMSHARD_ACTION_IDLE;
}

void Gloomshard::StartAction(int action)
{
    // Indexed by action: idle, mortar, missile, beam. These are upper limits, as CountShot can end
    // an action sooner.
    constexpr float Seconds[] = { 4, 7, 1, 7 };
    static_assert(std::size(Seconds) == GLOOMSHARD_ACTION_COUNT);
    const bool isIdle = action == GLOOMSHARD_ACTION_IDLE;
    ReleaseBeam();
    m_actions.Start(action, Seconds[action] + (isIdle ? RandFloat(0, 1) : 0));
    m_shotsFired = 0;
    // The cast drops the fraction, so 5.9 gives 5 shots. It must be set before FireMissiles, which
    // loops up to it.
    m_shotCount = static_cast<int>(RandFloat(3, 6));
    // Zero makes the first shot due at once.
    m_nextShotTime = 0;
    Shine(isIdle ? 0 : 1);
    if (action == GLOOMSHARD_ACTION_MISSILE)
        FireMissiles();
}

void Gloomshard::UpdateAction()
{
    constexpr float SecondsOfWarning = 2;
    // The glow comes on for the end of a rest, whatever is picked next. If that is another rest,
    // StartAction puts it out.
    if (m_actions.m_action == GLOOMSHARD_ACTION_IDLE && m_actions.GetTimeLeft() < SecondsOfWarning)
        Shine(1);
    else if (m_actions.m_action == GLOOMSHARD_ACTION_MORTAR && IsShotDue() && FireMortar())
    {
        // Reached only after a successful throw. A failed one is neither counted nor delayed, and
        // is tried again next frame.
        WaitForNextShot(0.25f, 0.5f);
        CountShot();
    }
    else if (m_actions.m_action == GLOOMSHARD_ACTION_BEAM)
        UpdateBeam();
}

bool Gloomshard::IsShotDue() const
{
    return g_gameClock.m_totalSeconds > m_nextShotTime;
}

// The range is added to the minimum: 0.25 and 0.5 wait between 0.25 and 0.75 seconds.
void Gloomshard::WaitForNextShot(float seconds, float range)
{
    m_nextShotTime = g_gameClock.m_totalSeconds + RandFloat(seconds, seconds + range);
}

void Gloomshard::CountShot()
{
    if (++m_shotsFired >= m_shotCount)
        m_actions.End();
}

// The aim is built from addresses of the caller's locals, so use the result while they are in
// scope.
SpellCastParams Gloomshard::MakeCast(const SpellAim& aim) const
{
    return { .m_caster = m_handle, .m_casterKind = m_npcType, .m_side = m_category, .m_aim = aim };
}

// Near where its victim will be.
bool Gloomshard::FireMortar()
{
    constexpr float Speed = 14;
    const TargetTrack& target = m_currentTarget;
    const Matrix44 launch = GetLaunchMatrix();
    const Vec3 direction = AimAt(target.m_direction * target.m_distance, Speed, target.m_direction);
    // Flight time is taken as distance over speed: a victim 28 away, moving at 3, is led by 6,
    // then scattered by up to 1 on each level axis.
    const Vec3 landing = target.m_position + target.m_velocity * (target.m_distance / Speed) +
                         Vec3{ RandFloat(-1, 1), 0, RandFloat(-1, 1) };
    GDBHandle flask;
    if (!SpellsMgr::CastThrownPotion(
            &flask, SpellsMgr::FindSpellData("VolatileFlask_Gloomshard", SPELL_VOLATILE_FLASK),
            MakeCast({ &launch, &launch, &direction, &landing })))
        return false;
    SpellsMgr::LaunchSpell(&flask);
    SpellsMgr::ReleaseSpell(&flask);
    return true;
}

// All at once, in a fan about the first.
void Gloomshard::FireMissiles()
{
    constexpr float HalfAngle = 4;
    const int descriptor = SpellsMgr::FindSpellData("Ignivex_Gloomshard", SPELL_IGNIVEX);
    const Matrix44 launch = GetLaunchMatrix();
    const Vec3 direction =
        AimAt(m_currentTarget.m_position + WorldUp - launch.GetTranslation(),
              SpellsMgr::GetSpellSpeed(SPELL_IGNIVEX, descriptor), m_currentTarget.m_direction);
    // A missile that fails to cast is skipped, not retried.
    for (int i = 0; i < m_shotCount; ++i)
    {
        const Vec3 way = i == 0 ? direction : RandomDirectionInCone(direction, HalfAngle);
        GDBHandle missile;
        if (SpellsMgr::CastIgnivex(&missile, descriptor, MakeCast({ &launch, &launch, &way })))
            SpellsMgr::LaunchSpell(&missile);
    }
}

// The first of an attack sets out beside its victim, and those after it from where the last has got to.
bool Gloomshard::CastBeam()
{
    // Each axis gets 3 to 4 either way, so the beam starts about 4.2 to 5.7 from its victim.
    const auto drawSide = [] { return RandFloat(3, 4) * (RandChance(0.5f) ? 1.0f : -1.0f); };
    if (m_shotsFired == 0)
        m_beamOffset = { drawSide(), 0, drawSide() };
    const Matrix44 launch = GetLaunchMatrix();
    const Vec3 direction = AimBeam(launch.GetTranslation());
    if (!SpellsMgr::CastDolorix(&m_beam, FindBeam(), MakeCast({ &launch, &launch, &direction })))
        return false;
    SpellsMgr::LaunchSpell(&m_beam);
    return true;
}

// With no beam held, casts one when due; otherwise sustains it, draws its offset in and aims it
// again. The wait runs from the cast, so after a long beam the next is due at once.
void Gloomshard::UpdateBeam()
{
    constexpr float ClosingSpeed = 8;
    if (m_beam.IsNone())
    {
        if (IsShotDue() && CastBeam())
            WaitForNextShot(0.5f, 0.5f);
        return;
    }
    if (SpellsMgr::SustainSpell(&m_beam, 0) == SustainResult::Ended)
    {
        m_beam = {};
        return CountShot();
    }
    // Shrinks the offset without turning it: a length of 5 and a step of 0.05 seconds give 4.6.
    // The length test avoids dividing by zero.
    if (const float length = m_beamOffset.Length(); length > 0)
        m_beamOffset *= std::max(length - ClosingSpeed * g_gameClock.m_scaledStepSeconds, 0.0f) / length;
    const Matrix44 launch = GetLaunchMatrix();
    const Vec3 direction = AimBeam(launch.GetTranslation());
    SpellsMgr::UpdateSpellCast(&m_beam, { &launch, &launch, &direction });
}

void Gloomshard::ReleaseBeam()
{
    SpellsMgr::ReleaseSpell(&m_beam);
    m_beam = {};
}

Vec3 Gloomshard::AimBeam(const Vec3& launchPoint) const
{
    const Vec3 way = m_currentTarget.m_position + m_beamOffset + WorldUp - launchPoint;
    return AimAt(way, SpellsMgr::GetLeadSpeed(FindBeam(), SPELL_DOLORIX), way);
}

// The direction is preset to the fallback, which stands if no intercept is written over it.
Vec3 Gloomshard::AimAt(const Vec3& toTarget, float speed, const Vec3& unsolved) const
{
    Vec3 direction = unsolved;
    ComputeInterceptDirection({}, m_currentTarget.m_velocity, toTarget, speed, &direction);
    return direction;
}

void Gloomshard::Shine(float blend)
{
    if (GameEffect* shine = m_shine.Get())
        shine->SetBlend(blend);
}

// Resolves the glow on each call, so shots follow it as it moves and fall back to a raised point
// if it is gone.
Matrix44 Gloomshard::GetLaunchMatrix() const
{
    constexpr float Height = 1.5f; // of one that does not shine
    if (const GameEffect* shine = m_shine.Get())
        return shine->m_placement;
    Matrix44 matrix = m_worldMatrix;
    matrix.SetTranslation(GetPosition() + WorldUp * Height);
    return matrix;
}

void Gloomshard::DebugDraw(void* data)
{
    constexpr const char* StateNames[] = { "IDLE", "COMBAT", "DEAD" };
    // Checks the length only; the names must be kept in enum order by hand.
    static_assert(std::size(StateNames) == GLOOMSHARD_STATE_COUNT);
    constexpr const char* ActionNames[] = { "IDLE", "MORTAR ATTACK", "MISSILE ATTACK", "BEAM ATTACK" };
    static_assert(std::size(ActionNames) == GLOOMSHARD_ACTION_COUNT);
    Gloomshard* const self = static_cast<Gloomshard*>(data);
    if (!self->DrawDebugViews(-1, {}))
        return;
    int line = 0;
    self->PrintDebugLine(&line, "GLK %s", StateNames[self->GetState()]);
    self->PrintDebugLine(&line, "Action: %s", ActionNames[self->m_actions.m_action]);
    self->PrintDebugLine(&line, "Health: %d", static_cast<int>(self->m_health));
}
