/*
 * Runs a dragon that stays in its place and breathes fire while the hero gets past it. Two state
 * machines run in each update: m_states is what it does, m_zones how far the hero has come, and
 * the zones change both the sweep of the head and the first machine. PostAnimUpdate stores the jaw
 * after the animation has posed it, and the next update takes from it the flame, the hits, the
 * fire effect and the glow of the pillars. Exploding braziers set off their neighbours, and one of
 * them brings the cycle in which the hero can get out.
 */
#include "Npc/Dragon.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "Entity/ExplodingBrazier.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string>

namespace
{
constexpr char JawBone[] = "jaw_01_env_JNT";
constexpr char FireName[] = "M01_VFX_Dragon_Fire";

Vec3 Level(const Vec3& way)
{
    // Without the height, directions compare only by their angle on the ground.
    return Vec3{ way.x, 0, way.z }.Normalized();
}

float GetHeading(const Vec3& way)
{
    // 0 along z and a quarter turn along x. So the sine gives x and the cosine z when Breathe goes
    // back from a heading to a direction.
    return std::atan2(way.x, way.z);
}

ExplodingBrazier* FindBrazier(const NameKey& name)
{
    return EntityRef<ExplodingBrazier>::Find((std::string(name.GetText()) + ":brazier_PU").c_str()).Get();
}

// Once, and not anew in each frame.
void SetRunning(GameEffect* effect, bool on)
{
    // Null is allowed, so callers can pass on what a search by name didn't find.
    if (!effect || effect->IsRunning() == on)
        return;
    if (on)
        effect->Start();
    else
        effect->Stop(true);
}
}

void SetExitObjectiveMarker(bool on)
{
    GameEffect* const marker = EntityRef<GameEffect>::Find("M01_LOC_ExitLevel_Objective").Get();
    if (!marker)
        return;
    // Taken away in both cases, so that turning it on twice doesn't leave two of them.
    PlayerMgr::RemoveObjectiveMarker(marker->m_handle);
    if (on)
    {
        marker->Start();
        PlayerMgr::AddObjectiveMarker(marker->m_handle);
    }
    else
        marker->Stop(true);
}

// ---- The head

float DragonHead::GetValue() const
{
    // Swings about the middle, down first. With a period of 9 between 0.2 and 1 it begins at 0.6,
    // is at 0.2 after 2.25 seconds and at 1 after 6.75. During the first second it is blended in
    // from m_from, so a new sweep doesn't make the head jump.
    const float seconds = UnscaledNow() - m_start;
    const float half = (m_high - m_low) / 2;
    const float value = m_low + half - std::sin(2 * Pi * seconds / m_period) * half;
    return std::lerp(m_from, value, std::clamp(seconds, 0.0f, 1.0f));
}

void DragonHead::Sweep(float period, float low, float high)
{
    // Read before the whole record is replaced, as it depends on the old sweep. A held head shows
    // no sweep, so m_from is kept instead of a value that ran on unseen. The trigger stays, and a
    // hold ends here.
    const float from = m_hold ? m_from : GetValue();
    *this = { m_trigger, period, low, high, false, UnscaledNow(), from };
}

void Dragon::SetTrigger(DragonTrigger trigger)
{
    m_head.m_trigger = trigger;
    // Passed on at once, without waiting for the next update.
    UpdateHeadMoveTree();
}

void Dragon::UpdateHeadMoveTree()
{
    if (!m_pAnimObj)
        return;
    // Indexed by the trigger, so the order must match the enum; null is for none.
    constexpr const char* triggers[] = { nullptr, "bAngry", "bWingFlap", "bSmashStuff", "bEndAttack" };
    static_assert(std::size(triggers) == static_cast<int>(DragonTrigger::Count));
    const auto set = [this](const char* name, float value)
    { m_pAnimObj->SetParamValue(m_pAnimObj->GetParamIndex(name), value); };
    if (const char* const trigger = triggers[static_cast<int>(m_head.m_trigger)])
        set(trigger, 1);
    set("MainLayerWeight", 1);
    set("HeadLayerWeight", m_head.m_hold ? 0.0f : 1.0f);
    // A held head has no weight in its layer, so its direction needs no value.
    if (m_head.m_hold)
        return;
    // Slows the head near both ends: 0, 0.5 and 1 stay as they are, while 0.25 becomes about 0.16.
    const float value = m_head.GetValue();
    set("dragonHeadDirection", value * value * (3 - 2 * value));
}

// ---- Making it

const StateFunction Dragon::States[] = {
    RunState<&Dragon::StateAsleep>,    RunState<&Dragon::StateWake>,  RunState<&Dragon::StateBreathe>,
    RunState<&Dragon::StateExitCycle>, RunState<&Dragon::StateSmash>,
};
const StateFunction Dragon::Zones[] = {
    RunState<&Dragon::ZoneStart>, RunState<&Dragon::ZoneFirst>,    RunState<&Dragon::ZoneSecond>,
    RunState<&Dragon::ZoneThird>, RunState<&Dragon::ZoneBraziers>,
};

bool Dragon::Create(const NamedData* node, GDBHandle* out)
{
    Dragon* const self = AllocEntity<Dragon>("Entity:Dragon");
    self->Init(*node, { .m_type = NPC_DRAGON,
                        .m_agentRadius = 0.5f,
                        .m_bodySize = { 1, 1, 1 },
                        .m_health = 100,
                        .m_pfnDestroy = Destroy,
                        .m_collisionGroup = COLLISION_GROUP_DRAGON,
                        .m_pSoundKind = "Creature" });
    self->StartStates(States, ASLEEP);
    // StartStates serves m_states, so the second machine is filled in by hand. -1 stands for no
    // state yet.
    self->m_zones = { .m_pOwner = self,
                      .m_previousState = -1,
                      .m_currentState = -1,
                      .m_stateCount = ZONE_COUNT,
                      .m_pStates = Zones };
    self->m_zones.SetState(ZONE_START);
    if (AnimObj* const animation = self->m_pAnimObj)
    {
        animation->ForceState(animation->GetLayerIndex("DragonHeadMoveTree"), "MoveHead");
        animation->ForceState(animation->GetLayerIndex("DragonMoveTree"), "Idle");
    }
    self->m_activationRegions = ReadReferences("DragonActivationRegions");
    self->m_safeZones = ReadReferences("DragonSafeZoneRegions");
    self->m_pillars = ReadReferences("M01_Dragon_Pillar_VFX");
    std::span<NameKey> braziers = ReadReferences("ExplodingBrazierNames");
    // The names are copied next to a flag for each, so their list can be freed below. The order of
    // the node stays, and matters: neighbours in the chain and the one that opens the way go by
    // index.
    self->m_braziers = AllocArray<Brazier>(static_cast<int>(braziers.size()), "Dragon_Brazier_Exploded");
    std::ranges::transform(braziers, self->m_braziers.begin(),
                           [](const NameKey& name) { return Brazier{ name }; });
    FreeArray(&braziers);
    self->m_callbacks.m_pfnUpdate = Update;
    self->m_callbacks.m_pfnPostAnimUpdate = PostAnimUpdate;
    self->RegisterTarget(TargetCategory::Evil, LevelMgr::FindActiveNamedData("Globals_Dragon"));
    return FinishEntity(self, out);
}

void Dragon::Destroy(void* data)
{
    Dragon* const self = static_cast<Dragon*>(data);
    // Fire and glow are entities of their own and would burn on without it. The pillars must go
    // dark before their names are freed.
    SetRunning(EntityRef<GameEffect>::Find(FireName).Get(), false);
    self->HeatPillars({}, false);
    FreeArray(&self->m_activationRegions);
    FreeArray(&self->m_safeZones);
    FreeArray(&self->m_braziers);
    FreeArray(&self->m_pillars);
    self->Shutdown();
}

void Dragon::Update(void* data)
{
    Dragon* const self = static_cast<Dragon*>(data);
    self->NPC::Update();
    // They may have come after it.
    if (!std::exchange(self->m_pillarsDarkened, true))
        self->HeatPillars({}, false);
    // The head comes first, so a sweep that a state or zone begins below reaches the move tree in
    // the next update. A trigger doesn't wait, as SetTrigger passes it on itself.
    self->UpdateHeadMoveTree();
    self->m_states.Update();
    self->m_zones.Update();
    self->UpdateBrazierChain();
}

float Dragon::GetStateSeconds() const
{
    // Not slowed by the time scale, like the sweep of the head, so the two stay in step.
    return UnscaledNow() - m_states.m_changeTime;
}

// ---- What it does

void Dragon::StateAsleep(StatePhase phase)
{
    // Only the first region of the list wakes it; with an empty list it sleeps on.
    if (phase == STATE_UPDATE && !m_activationRegions.empty() &&
        RegionMgr::IsInRegion(m_activationRegions[0]))
        m_states.SetState(WAKE);
}

void Dragon::StateWake(StatePhase phase)
{
    if (phase == STATE_ENTER)
        SetTrigger(DragonTrigger::WingFlap);
    if (phase != STATE_UPDATE)
        return;
    // Flaps for 5 seconds, then half a second passes without a trigger before it begins to
    // breathe.
    if (m_head.m_trigger == DragonTrigger::WingFlap && GetStateSeconds() > 5)
        SetTrigger(DragonTrigger::None);
    if (m_head.m_trigger == DragonTrigger::WingFlap || GetStateSeconds() <= 5.5f)
        return;
    m_states.SetState(BREATHE);
    m_head.Sweep(9, 0.2f, 1);
    // Must follow Sweep, which sets this from the old sweep. The head shall come from the middle.
    m_head.m_from = 0.5f;
    SetTrigger(DragonTrigger::None);
}

void Dragon::StateBreathe(StatePhase phase)
{
    // Breathe multiplies the change since the last heading, so an old one would throw the flame
    // far aside in the first frame. On leaving, the other branch puts the fire out.
    if (phase == STATE_ENTER)
        m_heading = GetHeading(m_jaw.GetRow(0));
    else
        Breathe(phase == STATE_UPDATE);
}

void Dragon::StateExitCycle(StatePhase phase)
{
    constexpr float Cycle = 3.75f;
    constexpr float Pause = 2.25f; // in each
    constexpr float WayOutTime = 6;
    if (phase == STATE_ENTER)
    {
        m_head.Sweep(Pause, 0.25f, 0.28f);
        // On the scaled clock, whereas the cycle below runs on the unscaled one.
        m_exitTime = ScaledNow() + WayOutTime;
        SetExitObjectiveMarker(true);
    }
    if (phase == STATE_EXIT)
        SetExitObjectiveMarker(false);
    if (phase != STATE_UPDATE)
        return;
    // Pauses for 2.25 seconds of each 3.75 and burns for the other 1.5. At 3 seconds it burns, at
    // 4 it pauses again, as 0.25 is left over. The periods of the sweeps match, so the head makes
    // one full swing in each part.
    const bool burns = std::fmod(GetStateSeconds(), Cycle) >= Pause;
    // Only at a change: a sweep begun anew in each frame would never get on.
    if (m_breathes != burns)
    {
        if (burns)
            m_head.Sweep(1.5f, 0, 0.25f);
        else
            m_head.Sweep(Pause, 0.25f, 0.28f);
    }
    Breathe(burns);
    if (ScaledNow() > m_exitTime)
        m_states.SetState(BREATHE);
}

void Dragon::StateSmash(StatePhase phase)
{
    if (phase == STATE_ENTER)
    {
        SetTrigger(DragonTrigger::SmashStuff);
        m_head.m_hold = true;
    }
    else if (phase == STATE_EXIT)
    {
        // Ends the hold that began on entering, as Sweep clears it.
        m_head.Sweep(6, 0.45f, 1);
        m_head.m_from = 0.5f;
        SetTrigger(DragonTrigger::None);
    }
    else if (GetStateSeconds() > 3.5f) // a scene may have taken the trigger back by then
        m_states.SetState(BREATHE);
}

// ---- How far he has got

bool Dragon::IsHeroInZone(int zone) const
{
    // A number beyond the list, also a negative one after the cast, is no zone, so a level with
    // fewer regions just never gets further.
    return static_cast<std::size_t>(zone) < m_safeZones.size() && RegionMgr::IsInRegion(m_safeZones[zone]);
}

void Dragon::ZoneStart(StatePhase phase)
{
    // The zones are passed in order, one at a time. Whoever reaches a later region first must
    // still come through this one before that counts.
    if (phase == STATE_UPDATE && IsHeroInZone(0))
        m_zones.SetState(ZONE_FIRST);
}

void Dragon::ZoneFirst(StatePhase phase)
{
    if (phase != STATE_UPDATE || !IsHeroInZone(1))
        return;
    m_zones.SetState(ZONE_SECOND);
    m_head.Sweep(7.5f, 0.2f, 1);
}

void Dragon::ZoneSecond(StatePhase phase)
{
    if (phase != STATE_UPDATE || !IsHeroInZone(2))
        return;
    m_zones.SetState(ZONE_THIRD);
    // Sweep ends a hold, so it comes before the state that begins one.
    m_head.Sweep(7, 0.45f, 1);
    m_states.SetState(SMASH);
}

void Dragon::ZoneThird(StatePhase phase)
{
    if (phase != STATE_UPDATE || !IsHeroInZone(3))
        return;
    m_zones.SetState(ZONE_BRAZIERS);
    // Both limits are the same, so the head moves to 0.63 within a second and stays there.
    m_head.Sweep(1.5f, 0.63f, 0.63f);
}

void Dragon::ZoneBraziers(StatePhase phase)
{
    // What the head does once the hero enters a region: it swings between m_low and the common
    // upper value.
    struct Change
    {
        const char* m_pRegion;
        float m_period;
        float m_low;
    };
    constexpr Change Changes[] = { { "M01_REG_DragonChange_1", 1.5f, 0.49f },
                                   { "M01_REG_DragonChange_2", 3, 0.63f } };
    constexpr float Towards = 0.63f;
    if (phase == STATE_ENTER)
        m_inChange[0] = m_inChange[1] = m_waits = false;
    if (phase != STATE_UPDATE)
        return;
    CheckBraziers();
    // Finds a region that he is in but wasn't before. Staying inside doesn't count again, as that
    // would restart the sweep in each frame.
    const auto entered = std::ranges::find_if(
        Changes, [&](const Change& change)
        { return !m_inChange[&change - Changes] && RegionMgr::IsInRegion(change.m_pRegion); });
    if (entered != std::end(Changes))
    {
        // Forgetting m_waits too lets the resting sweep begin again when he has left.
        m_inChange[0] = m_inChange[1] = m_waits = false;
        m_inChange[entered - Changes] = true;
        m_head.Sweep(entered->m_period, entered->m_low, Towards);
        RelightBraziers();
        if (m_states.m_currentState != BREATHE) // else its flame would begin anew
            m_states.SetState(BREATHE);
    }
    else if (m_states.m_currentState == EXIT_CYCLE)
        m_waits = false;
    else if (!m_inChange[0] && !m_inChange[1] && !std::exchange(m_waits, true))
        m_head.Sweep(3, Towards, Towards);
    // Only clears marks, never sets them, so a region can count again after he has left it.
    for (std::size_t i = 0; i < std::size(Changes); ++i)
        m_inChange[i] &= RegionMgr::IsInRegion(Changes[i].m_pRegion);
}

// ---- The fire

void Dragon::PostAnimUpdate(void* data)
{
    constexpr float Tilt = Pi / 20;
    Dragon* const self = static_cast<Dragon*>(data);
    self->UpdateCollisionBody(); // it never moves
    Matrix44& jaw = self->m_jaw;
    // Without an animation, -1 is asked for instead of a bone.
    jaw = self->GetBoneMatrix(self->m_pAnimObj ? self->m_pAnimObj->GetBoneIndex(JawBone) : -1);
    const Vec3 along = jaw.GetRow(0);
    const Vec3 across = jaw.GetRow(1);
    // Tilts the jaw by 9 degrees about its third axis. Both rows are made from the copies above,
    // since the first would otherwise already be turned when the second is worked out.
    jaw.SetRow(0, along * std::cos(Tilt) + across * std::sin(Tilt));
    jaw.SetRow(1, across * std::cos(Tilt) - along * std::sin(Tilt));
}

void Dragon::Breathe(bool on)
{
    constexpr float Lag = 12.5f; // frames behind the jaw
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero || hero->m_kind != PLAYER_ON_FOOT)
        return;
    const Vec3 mouth = m_jaw.GetTranslation();
    // In a pause the flame stays where it is.
    if (g_gameClock.m_stepSeconds > 0 || !on)
    {
        const float heading = GetHeading(m_jaw.GetRow(0));
        // The flame trails by 12.5 times the turn since the last update: at 0.01 radians a frame
        // it is 0.125 behind. The remainder takes the shorter way round, so passing from Pi to -Pi
        // is no full turn. In a pause the turn would be 0 and the flame would leap to the jaw,
        // hence the condition above.
        const float flame = heading - Lag * std::remainder(heading - m_heading, 2 * Pi);
        m_flameWay = { std::sin(flame), 0, std::cos(flame) };
        m_heading = heading;
    }
    if (on && IsInFlame(*hero, mouth))
        BurnHero(*hero, mouth);
    m_breathes = on;
    DriveFire(m_jaw, on);
    HeatPillars(mouth, on);
}

bool Dragon::IsInFlame(const Player& hero, const Vec3& mouth) const
{
    constexpr float Range = 14;
    constexpr float TooNear = 11;
    constexpr float Width = 0.03f;
    constexpr int NeedsCover = 3; // a zone that protects only whoever hides in it
    // Comes before the zones, so none of them protects him this close.
    if (Distance(hero.GetPosition(), GetPosition()) < TooNear)
        return true;
    const Vec3 way = hero.GetPosition() - mouth;
    // Within 14 of the mouth, and with a cosine over 0.97, which is about 14 degrees to either
    // side on the ground.
    if (way.Length() >= Range || 1 - m_flameWay.Dot(Level(way)) >= Width)
        return false;
    // Any zone that he stands in protects him, but the one with index 3 only while he is also in
    // cover.
    for (int i = 0; i < std::ssize(m_safeZones); ++i)
        if (IsHeroInZone(i) && (i != NeedsCover || hero.IsInCover()))
            return false;
    return true;
}

void Dragon::BurnHero(const Player& hero, const Vec3& mouth) const
{
    HitMessage hit;
    // Sent anew in each update that finds him in the flame.
    hit.m_bodyDamage = hit.m_headDamage = 1000;
    hit.m_shieldDamage = 5000;
    hit.m_senderPosition = mouth;
    hit.m_sender = m_handle;
    hit.m_senderType = m_npcType;
    hit.m_senderSide = TargetCategory::Wild;
    hit.m_spellType = SPELL_MELEE;
    EventSys::Send(&hero.m_handle, &hit);
}

void Dragon::DriveFire(const Matrix44& jaw, bool on)
{
    GameEffect* const fire = EntityRef<GameEffect>::Find(FireName).Get();
    if (!fire)
        return;
    // The third axis of the effect points back, away from where the jaw blows. The others come
    // from cross products, so the three are at right angles.
    const Vec3 back = -jaw.GetRow(0).Normalized();
    const Vec3 right = jaw.GetRow(1).Cross(back).Normalized();
    Matrix44 place = MatrixIdentity;
    place.SetRow(0, right);
    place.SetRow(1, back.Cross(right));
    place.SetRow(2, back);
    place.SetTranslation(jaw.GetTranslation());
    // Placed before it is started, so it doesn't begin at its old place.
    fire->SetMatrix(place);
    SetRunning(fire, on);
}

void Dragon::HeatPillars(const Vec3& mouth, bool on)
{
    constexpr float Width = 0.2f;
    for (const NameKey& name : m_pillars)
        if (GameEffect* const glow = EntityRef<GameEffect>::Find(name.GetText()).Get())
        {
            Vec3 position = mouth;
            glow->GetPosition(&position);
            // Off, this darkens them all and the mouth isn't used, which is why callers may pass
            // an empty one. On, those within about 37 degrees of the flame glow, however far away
            // they are.
            SetRunning(glow, on && 1 - m_flameWay.Dot(Level(position - mouth)) < Width);
        }
}

// ---- The braziers

void Dragon::RelightBraziers()
{
    for (const Brazier& each : m_braziers)
        if (ExplodingBrazier* const brazier = FindBrazier(each.m_name))
            brazier->Relight();
}

void Dragon::CheckBraziers()
{
    constexpr int OpensTheWay = 2;
    constexpr float NewChain = 4;
    for (Brazier& each : m_braziers)
    {
        const ExplodingBrazier* const brazier = FindBrazier(each.m_name);
        if (!brazier)
            continue;
        // Full health means that it burns again, so its next explosion shall count. Between the
        // two, m_exploded keeps one explosion from counting in each update.
        if (each.m_exploded && brazier->m_health == ExplodingBrazier::FullHealth)
            each.m_exploded = false;
        // During the exit cycle no explosion is noted. One that is still out when it ends is noted
        // then.
        if (each.m_exploded || m_states.m_currentState == EXIT_CYCLE || brazier->m_health != 0)
            continue;
        if (&each - m_braziers.data() == OpensTheWay)
            m_states.SetState(EXIT_CYCLE);
        each.m_exploded = true;
        m_lastExplosion = ScaledNow();
        // A chain that began over 4 seconds ago is past. If it began at 10, an explosion at 13
        // belongs to it and one at 14.5 begins a new one.
        if (ScaledNow() - m_chainStart > NewChain)
            m_chainStart = ScaledNow();
    }
}

// One sets off its neighbours. All of them burn again soon, also those that are out already.
void Dragon::UpdateBrazierChain()
{
    constexpr float Delay = 0.7f;
    constexpr float Longest = 4;
    constexpr float RechargeTime = 5;
    // The next link comes 0.7 seconds after the last explosion, and only in the first 4 seconds of
    // a chain, which keeps it from running on for ever.
    if (ScaledNow() - m_lastExplosion <= Delay || ScaledNow() - m_chainStart >= Longest ||
        !PlayerMgr::GetCurrentPlayer())
        return;
    // For the first brazier, i - 1 wraps round to a huge number, which fails the test and gives
    // null, like the one past the end.
    const auto find = [this](std::size_t i)
    { return i < m_braziers.size() ? FindBrazier(m_braziers[i].m_name) : nullptr; };
    const auto hasExploded = [](const ExplodingBrazier* brazier)
    { return brazier && brazier->m_health == 0; };
    for (std::size_t i = 0; i < m_braziers.size(); ++i)
    {
        ExplodingBrazier* const brazier = find(i);
        // Only the neighbours are asked, not the brazier itself. If number 1 is out, 0 and 2 are
        // hit; once those are out, 1 is hit as well and gets the new recharge time.
        if (!brazier || (!hasExploded(find(i - 1)) && !hasExploded(find(i + 1))))
            continue;
        HitMessage hit;
        // As much as its full health, so one hit is enough.
        hit.m_bodyDamage = ExplodingBrazier::FullHealth;
        hit.m_sender = m_handle;
        hit.m_senderType = PLAYER_ON_FOOT;
        EventSys::Send(&brazier->m_handle, &hit);
        // Makes the next link wait its turn again.
        m_lastExplosion = ScaledNow();
        brazier->m_rechargeTime = RechargeTime;
    }
}
