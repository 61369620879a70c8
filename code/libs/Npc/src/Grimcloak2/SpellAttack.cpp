/*
 * Runs a soldier's attack with one kind of spell, from asking his squad for a turn to the end of
 * the casting animation. Init ties an attack to its row of traits and its settings, Start sets it
 * going, Update steps it each frame and Stop breaks it off. In between, a small state machine
 * waits for the turn and for the soldier's release, prepares if the spell needs it, casts and
 * finishes; a Torpex burst goes round between preparing and casting until its shots are spent. The
 * states share the soldier's movement flags with the animation, and m_castRequest tells them when
 * a shot may leave.
 */
#include "Npc/src/Grimcloak2/SpellAttack.h"

#include "AI/Squad.h"
#include "Entity/GameEffect.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cstdio>

using Movement = GrimcloakMoveTree;

// What sets one spell's attack apart from another's. The states read these rows instead of having
// a version for each spell, and a null member pointer means that there is nothing to wait for or
// to clear.
struct SpellAttackTraits
{
    SpellType m_spell;
    const char* m_pPrefix; // of its settings; null: it has none
    const char* m_pEnemySpell;
    const char* m_pFriendSpell;
    float m_shotInterval;
    // Added at random on top of m_shotInterval: for Torpex, 0.075 and 0.5 give gaps from 0.075 to
    // 0.575 seconds.
    float m_shotIntervalRange;

    void (*m_pfnAnimate)(Movement& movement); // with each shot
    bool Movement::*m_pCasting;               // until that animation ends
    float Movement::*m_pWeight;               // of its layer, which then fades; null: it has none
    bool m_launchesAtOnce;                    // else when the animation has come to the shot

    bool m_hasSignal;
    // Lets Fire run m_shotsToHit down before each cast.
    bool m_countsMisses;
    std::uint32_t m_flags; // of each cast
    // Added to a cast while m_shotsToHit is still above zero after the count; zero where a miss is
    // not flagged.
    std::uint32_t m_missFlag;
};

namespace
{
// The values index both States and the names in GetStateName, so all three must keep the same
// order.
enum State : std::int32_t
{
    STATE_WAIT_TURN,
    STATE_WAIT_RELEASE, // until the soldier is ready
    STATE_PREPARE,      // a warning, or the time between two shots of a burst
    STATE_CAST,
    STATE_FINISH,
    STATE_COUNT,
};

void AnimateBolt(Movement& movement)
{
    movement.m_castHold = false;
    movement.StartCastAnim();
}

// Raising m_castRequest holds the spell in his hand: UpdateCast launches it once the flag has
// dropped again. The other animations that raise it work the same way.
void AnimateDisarmis(Movement& movement)
{
    movement.m_disarmisCasting = movement.m_castRequest = true;
    movement.m_readyTime = Movement::ReadySeconds;
}

// Ends the request for the signal as it asks for the cast. UpdateCast may call this on many frames
// in a row, so it must do no harm when repeated.
void AnimateIgnivex(Movement& movement)
{
    movement.m_ignivexSignalRequest = false;
    movement.m_ignivexCastRequest = movement.m_ignivexActive = movement.m_castRequest = true;
    movement.m_readyTime = Movement::ReadySeconds;
}

void AnimateDolorix(Movement& movement)
{
    movement.m_dolorixCasting = movement.m_castRequest = true;
    movement.m_readyTime = Movement::ReadySeconds;
}

void AnimateSaxifex(Movement& movement)
{
    movement.m_saxifexCasting = movement.m_saxifexCastTrigger = movement.m_castRequest = true;
    movement.m_readyTime = Movement::ReadySeconds;
}

// Init picks a row by its SpellAttackId, so the rows must stand in that order. The flask has no
// animation, but still needs a function that does nothing, because Fire calls it without a test.
constexpr SpellAttackTraits Traits[] = {
    { .m_spell = SPELL_TORPEX,
      .m_pPrefix = "Torpex",
      .m_pEnemySpell = "Torpex_Grimcloak",
      .m_pFriendSpell = "Torpex_Aldren",
      .m_shotInterval = 0.075f,
      .m_shotIntervalRange = 0.5f,
      .m_pfnAnimate = AnimateBolt,
      .m_pCasting = &Movement::m_torpexCasting,
      .m_pWeight = &Movement::m_torpexAddWeight,
      .m_launchesAtOnce = true,
      .m_countsMisses = true },
    { .m_spell = SPELL_GLIMMEN,
      .m_pEnemySpell = "GlimmenMaxima_Aldren",
      .m_pFriendSpell = "GlimmenMaxima_Aldren",
      .m_pfnAnimate = AnimateBolt,
      .m_pCasting = &Movement::m_torpexCasting,
      .m_pWeight = &Movement::m_torpexAddWeight,
      .m_launchesAtOnce = true },
    { .m_spell = SPELL_DISARMIS,
      .m_pPrefix = "Disarmis",
      .m_pEnemySpell = "Disarmis_Grimcloak",
      .m_pFriendSpell = "Disarmis_Aldren",
      .m_shotInterval = 3,
      .m_shotIntervalRange = 3,
      .m_pfnAnimate = AnimateDisarmis,
      .m_pCasting = &Movement::m_disarmisCasting,
      .m_pWeight = &Movement::m_disarmisWeight,
      .m_flags = SPELL_FLAG_FORCE_REACTION },
    { .m_spell = SPELL_IGNIVEX,
      .m_pPrefix = "Ignivex",
      .m_pEnemySpell = "Ignivex_Grimcloak",
      .m_pFriendSpell = "Ignivex_Companion",
      .m_shotInterval = 6,
      .m_shotIntervalRange = 6,
      .m_pfnAnimate = AnimateIgnivex,
      .m_pCasting = &Movement::m_ignivexActive,
      .m_hasSignal = true,
      .m_countsMisses = true,
      .m_missFlag = SPELL_FLAG_MISS },
    { .m_spell = SPELL_DOLORIX,
      .m_pPrefix = "Dolorix",
      .m_pEnemySpell = "Dolorix_Grimcloak",
      .m_pFriendSpell = "Dolorix_Aldren",
      .m_shotInterval = 2,
      .m_shotIntervalRange = 1,
      .m_pfnAnimate = AnimateDolorix,
      .m_pCasting = &Movement::m_dolorixCasting,
      .m_pWeight = &Movement::m_dolorixWeight },
    { .m_spell = SPELL_SAXIFEX,
      .m_pPrefix = "Saxifex",
      .m_pEnemySpell = "Saxifex_Grimcloak_Cheap",
      .m_pFriendSpell = "Saxifex_Aldren",
      .m_shotInterval = 3,
      .m_shotIntervalRange = 3,
      .m_pfnAnimate = AnimateSaxifex,
      .m_pCasting = &Movement::m_saxifexCasting,
      .m_pWeight = &Movement::m_saxifexWeight,
      .m_hasSignal = true,
      .m_countsMisses = true,
      .m_missFlag = SPELL_FLAG_MISS },
    { .m_spell = SPELL_VOLATILE_FLASK,
      .m_pPrefix = "ThrownPotion",
      .m_pEnemySpell = "VolatileFlask_Grimcloak",
      .m_pFriendSpell = "VolatileFlask_Grimcloak",
      .m_shotInterval = 6,
      .m_shotIntervalRange = 6,
      .m_pfnAnimate = [](Movement&) {},
      .m_launchesAtOnce = true },
};
// Catches a missing or surplus row, but not two rows that have changed places.
static_assert(std::size(Traits) == ATTACK_COUNT);

// The spell used unless the settings name another. Heavy gunners get their own Dolorix whichever
// side they are on; otherwise Evil takes the enemy's spell and every other category the friend's.
const char* GetUsualSpell(const Soldier& soldier, const SpellAttackTraits& traits)
{
    if (traits.m_spell == SPELL_DOLORIX)
        switch (soldier.m_type)
        {
        case GC2_TYPE_HEAVY_MG:
        case GC2_TYPE_HEAVY_MG_WV:
            return "Dolorix_HeavyMG";
        case GC2_TYPE_HEAVY_MG_MOBILE:
            return "Dolorix_Mobile_HMG";
        default:
            break;
        }
    return soldier.m_category == TargetCategory::Evil ? traits.m_pEnemySpell : traits.m_pFriendSpell;
}

// A setting's name without its spell.
struct SettingReader
{
    const NamedData& m_settings;
    const char* m_pPrefix;

    float Get(const char* name, float defaultValue) const
    {
        // "ThrownPotion" and "ShotIntervalAverage" make the longest key read here, 31 characters,
        // so 64 leaves room. The prefix must not be null, which Init checks before it makes a
        // reader.
        char key[64];
        snprintf(key, sizeof key, "%s%s", m_pPrefix, name);
        return m_settings.GetFloatDefault(key, defaultValue);
    }
};

// ---- The warning

float GetSignalDuration(const SpellAttack& attack)
{
    constexpr float IgnivexSeconds = 2;
    return attack.m_pTraits->m_spell == SPELL_SAXIFEX ? attack.m_pSoldier->m_saxifexSignalSeconds
                                                      : IgnivexSeconds;
}

void StartSignal(SpellAttack& attack)
{
    constexpr std::uint32_t ScriptedTint = 0xFF2065CC;
    constexpr std::uint32_t EnemyTint = 0xFFFF5C56;
    Soldier& soldier = *attack.m_pSoldier;
    Movement& movement = soldier.m_movement;
    if (attack.m_pTraits->m_spell == SPELL_SAXIFEX)
        movement.StartSaxifexSignal();
    else
    {
        movement.m_ignivexSignalRequest = movement.m_ignivexActive = movement.m_castRequest = true;
        movement.m_ignivexCastRequest = false;
        movement.m_readyTime = Movement::ReadySeconds;
    }
    // The countdown does not depend on the effect: if the effect cannot be found, the warning
    // still runs its full time unseen.
    attack.m_signal.m_secondsLeft = GetSignalDuration(attack);
    attack.m_signal.m_effect = StartEffect("FX_SaxifexSignal", soldier.m_wandMatrix);
    if (GameEffect* const effect = EntityRef<GameEffect>(attack.m_signal.m_effect).Get())
    {
        effect->KeepUpWithCamera();
        effect->SetTint(soldier.IsScripted() ? ScriptedTint : EnemyTint);
    }
}

// True once it has lasted long enough. It grows until then.
bool UpdateSignal(SpellAttack& attack)
{
    SpellAttack::Signal& signal = attack.m_signal;
    signal.m_secondsLeft -= g_gameClock.m_scaledStepSeconds;
    if (GameEffect* const effect = EntityRef<GameEffect>(signal.m_effect).Get())
    {
        effect->SetTransform(attack.m_pSoldier->m_wandMatrix);
        // Grows from 0 to 1: with Ignivex's 2 seconds and 1.5 left, the blend is 0.25. The clamp
        // keeps it at 1 while a marksman waits on after the time is up.
        effect->SetBlend(std::clamp(1 - signal.m_secondsLeft / GetSignalDuration(attack), 0.0f, 1.0f));
    }
    return signal.m_secondsLeft <= 0;
}

// ---- The shot

void CountMiss(const SpellAttack& attack)
{
    Soldier& soldier = *attack.m_pSoldier;
    const bool isIgnivex = attack.m_pTraits->m_spell == SPELL_IGNIVEX;
    // In a script, a new target starts the count afresh; Ignivex keeps its count across targets.
    if (!isIgnivex && soldier.IsScripted() && soldier.m_sensed.m_handle.m_id != soldier.m_lastShotTarget.m_id)
    {
        soldier.m_shotsToHit = soldier.m_startShotsToHit;
        soldier.m_lastShotTarget = soldier.m_sensed.m_handle;
    }
    if (soldier.m_shotsToHit > 0)
        --soldier.m_shotsToHit;
    // Comes after the countdown and so overrides it. While the player stays in cover the count is
    // refilled at each shot, and with m_coverShotsToHit above zero it never runs out.
    if (soldier.m_shootTargetInCover &&
        soldier.m_type == (isIgnivex ? GC2_TYPE_ROCKET_LAUNCHER : GC2_TYPE_SNIPER) &&
        soldier.IsTargetPlayerInCover())
        soldier.m_shotsToHit = soldier.m_coverShotsToHit;
}

std::uint32_t GetCastFlags(const SpellAttack& attack, int descriptor)
{
    const Soldier& soldier = *attack.m_pSoldier;
    const SpellAttackTraits& traits = *attack.m_pTraits;
    // Measured from the shot before, so Fire must set m_lastShotTime only after these flags are
    // made. Otherwise no time would seem to have passed and he would not speak the incantation.
    const float sinceShot = g_gameClock.m_totalSeconds - soldier.m_actions.m_lastShotTime;
    const bool speaks = traits.m_spell != SPELL_GLIMMEN && traits.m_spell != SPELL_VOLATILE_FLASK &&
                        sinceShot > SpellsMgr::GetReIncantTime(descriptor, traits.m_spell);
    return traits.m_flags | (soldier.m_shotsToHit > 0 ? traits.m_missFlag : 0) |
           (speaks ? SPELL_FLAG_INCANT : 0u);
}

// Beyond the target or before it.
void ScatterThrow(Vec3* target, const Vec3& direction)
{
    // Between 1 and 2 along the aim, forwards or back with equal chance, so the aim point itself
    // is always left.
    const float distance = RandFloat(2, 1);
    *target += direction * (RandChance(0.5f) ? distance : -distance);
}

// False if he has no target, cannot aim or the cast is refused; Cast then calls the attack off.
// The animation and the shot time come last, so a failed cast touches neither.
bool Fire(SpellAttack& attack)
{
    Soldier& soldier = *attack.m_pSoldier;
    const SpellAttackTraits& traits = *attack.m_pTraits;
    SpellsMgr::CancelSpell(&attack.m_spell); // one that never left his hand
    attack.m_spell = {};
    if (!soldier.HasTarget())
        return false;
    if (traits.m_countsMisses)
        CountMiss(attack);
    Vec3 direction;
    Vec3 target;
    if (!soldier.ComputeAim(&direction, &target))
        return false;
    if (traits.m_spell == SPELL_VOLATILE_FLASK)
        ScatterThrow(&target, direction);

    const SoldierActions& actions = soldier.m_actions;
    // If this is the soldier's current attack, his actions may have chosen another descriptor, and
    // theirs is used; otherwise the one found by Init.
    const int descriptor = soldier.GetAttack() == &attack ? actions.m_attackDescriptor : attack.m_descriptor;
    // The aim points at the two locals above, which are gone once Fire returns.
    const SpellCastParams params = {
        .m_caster = soldier.m_handle,
        .m_casterKind = soldier.m_npcType,
        .m_side = soldier.m_category,
        .m_aim = { &soldier.m_worldMatrix, &soldier.m_wandMatrix, &direction, &target },
        .m_target = soldier.m_sensed.m_handle,
        .m_flags = GetCastFlags(attack, descriptor),
        .m_lightDuration = soldier.m_lightDuration,
        .m_lightRadius = soldier.m_lightRadius,
    };
    if (!SpellsMgr::Cast(traits.m_spell, &attack.m_spell, descriptor, params))
        return false;
    traits.m_pfnAnimate(soldier.m_movement);
    soldier.m_actions.m_lastShotTime = g_gameClock.m_totalSeconds;
    return true;
}

// ---- States

SpellAttack& AttackOf(void* owner)
{
    return *static_cast<SpellAttack*>(owner);
}

// A soldier without a squad needs no turn, so there is nothing to give back.
void GiveTurnBack(const SpellAttack& attack)
{
    if (Squad* const squad = attack.m_pSoldier->m_pSquad)
        squad->RemoveAttacker(&attack.m_pSoldier->m_handle);
}

// Whether nothing is left to be seen of his last cast.
bool IsAtRest(const SpellAttack& attack)
{
    const Movement& movement = attack.m_pSoldier->m_movement;
    const SpellAttackTraits& traits = *attack.m_pTraits;
    return !(traits.m_pCasting && movement.*traits.m_pCasting) &&
           !(traits.m_pWeight && movement.*traits.m_pWeight != 0);
}

// He lowers his wand.
void CallOff(const SpellAttack& attack)
{
    Movement& movement = attack.m_pSoldier->m_movement;
    if (attack.m_pTraits->m_pCasting)
        movement.*attack.m_pTraits->m_pCasting = false;
    movement.m_castRequest = movement.m_castHold = false;
}

// Goes back to the first state but does not run on: with m_running false, Update leaves the
// machine alone until the next Start.
void End(SpellAttack& attack)
{
    attack.m_running = false;
    GiveTurnBack(attack);
    attack.m_states.SetState(STATE_WAIT_TURN);
}

// With the default settings, the time to the next burst falls between 2 and 3 seconds and the size
// is drawn from 5 and 7.
void DrawBurst(SpellAttack::Burst& burst)
{
    burst.m_secondsToNext = RandFloat(burst.m_interval + burst.m_intervalRange, burst.m_interval);
    burst.m_size = burst.m_shotsLeft = RandIntBetween(burst.m_minimumSize, burst.m_maximumSize);
}

int WaitTurn(void* owner, std::int32_t phase)
{
    SpellAttack& attack = AttackOf(owner);
    const bool isBeam = attack.m_pTraits->m_spell == SPELL_DOLORIX;
    // The beam waits out its heat and the last animation before it asks for a turn, so it does not
    // keep a comrade from attacking meanwhile.
    if (phase != STATE_UPDATE || (isBeam && (attack.m_heat.m_draining || !IsAtRest(attack))))
        return 0;
    const Soldier& soldier = *attack.m_pSoldier;
    // A refusal is not final: he stays in this state and asks again on the next update.
    if (soldier.m_pSquad && !soldier.m_pSquad->AddAttacker(&soldier.m_handle))
        return 0;
    if (attack.m_pTraits->m_spell == SPELL_TORPEX)
        DrawBurst(attack.m_burst);
    attack.m_states.SetState(STATE_WAIT_RELEASE);
    return 0;
}

// Holds the attack until m_waiting is cleared from outside. Spells with a warning and Torpex go on
// to prepare, the rest cast straight away.
int WaitRelease(void* owner, std::int32_t phase)
{
    SpellAttack& attack = AttackOf(owner);
    const bool prepares = attack.m_pTraits->m_hasSignal || attack.m_pTraits->m_spell == SPELL_TORPEX;
    if (phase == STATE_ENTER)
        attack.m_waiting = true;
    else if (phase == STATE_UPDATE && !attack.m_waiting)
        attack.m_states.SetState(prepares ? STATE_PREPARE : STATE_CAST);
    else if (phase == STATE_EXIT)
    {
        attack.m_waiting = false;
        attack.m_burst.m_secondsSinceShot = attack.m_burst.m_nextShotInterval; // the first leaves at once
    }
    return 0;
}

// Leads to one shot at most per update. Time left over is dropped rather than carried into the
// next gap.
void WaitForNextShot(SpellAttack& attack)
{
    SpellAttack::Burst& burst = attack.m_burst;
    burst.m_secondsSinceShot += g_gameClock.m_scaledStepSeconds;
    if (burst.m_secondsSinceShot <= burst.m_nextShotInterval)
        return;
    burst.m_secondsSinceShot = 0;
    burst.m_nextShotInterval =
        RandFloat(attack.m_shotInterval + attack.m_shotIntervalRange, attack.m_shotInterval);
    // Taken off before the cast, so UpdateCast sees what remains: a burst of 5 goes 4, 3, 2, 1, 0
    // and ends after the fifth shot. A size of 0 still gives one shot, and the floor keeps the
    // count from going negative.
    if (--burst.m_shotsLeft < 0)
        burst.m_shotsLeft = 0;
    attack.m_states.SetState(STATE_CAST);
}

// Serves two ends: a spell with a signal shows its warning here, while Torpex waits between shots.
// The effect is stopped on exit.
int Prepare(void* owner, std::int32_t phase)
{
    SpellAttack& attack = AttackOf(owner);
    if (!attack.m_pTraits->m_hasSignal)
    {
        if (phase == STATE_UPDATE)
            WaitForNextShot(attack);
        return 0;
    }
    if (phase == STATE_ENTER)
        StartSignal(attack);
    else if (phase == STATE_EXIT)
        StopGameEffect(attack.m_signal.m_effect);
    // A marksman then waits for his chance.
    else if (UpdateSignal(attack) &&
             (attack.m_pTraits->m_spell != SPELL_SAXIFEX || NPCCombat::CanFire(*attack.m_pSoldier)))
        attack.m_states.SetState(STATE_CAST);
    return 0;
}

// False once the beam has ended, or another spell is on its way.
bool IsStillCasting(SpellAttack& attack, bool isLaunched)
{
    const SustainResult result = SpellsMgr::SustainSpell(&attack.m_spell, 0);
    if (attack.m_pTraits->m_spell != SPELL_DOLORIX)
        return !isLaunched;
    CooldownMeter& heat = attack.m_heat;
    if (result == SustainResult::Fired)
    {
        // With m_maxShots at 10, each shot adds a tenth of Full. At Full the meter starts to
        // drain, which ends the beam here and bars the next one in WaitTurn. A maximum of 0 means
        // that shots add no heat.
        if (heat.m_maxShots > 0)
            heat.m_value += CooldownMeter::Full / heat.m_maxShots;
        heat.m_lastUse = g_gameClock.m_totalSeconds;
        heat.m_draining |= heat.m_value >= CooldownMeter::Full;
    }
    return result != SustainResult::Ended && !heat.m_draining;
}

void UpdateCast(SpellAttack& attack)
{
    const SpellAttackTraits& traits = *attack.m_pTraits;
    const bool isLaunched = traits.m_launchesAtOnce || !attack.m_pSoldier->m_movement.m_castRequest;
    if (isLaunched)
    {
        // Noted before the launch and never cleared here, so one spell that was active is enough
        // for a whole burst. Start resets it.
        attack.m_hasFlown |= SpellsMgr::IsSpellActive(&attack.m_spell);
        SpellsMgr::LaunchSpell(&attack.m_spell);
    }
    if (IsStillCasting(attack, isLaunched))
    {
        if (traits.m_spell == SPELL_IGNIVEX) // the end of its signal may have called this cast off
            traits.m_pfnAnimate(attack.m_pSoldier->m_movement);
        return;
    }
    if (traits.m_spell == SPELL_DOLORIX)
        SpellsMgr::ReleaseSpell(&attack.m_spell);
    // m_shotsLeft is looked at only for Torpex, the one spell for which DrawBurst fills it.
    const bool goesOn = traits.m_spell == SPELL_TORPEX && attack.m_burst.m_shotsLeft > 0;
    attack.m_states.SetState(goesOn ? STATE_PREPARE : STATE_FINISH);
}

int Cast(void* owner, std::int32_t phase)
{
    SpellAttack& attack = AttackOf(owner);
    Soldier& soldier = *attack.m_pSoldier;
    const bool isBeam = attack.m_pTraits->m_spell == SPELL_DOLORIX;
    if (phase == STATE_ENTER)
    {
        // Only an elite dueler's first beam gets this spread; later beams and other types aim with
        // 0. It must be set before Fire, which works out the aim.
        constexpr float FirstBeamSpread = 0.75f;
        if (isBeam)
            soldier.m_actions.m_aimSpread =
                attack.m_firstBeam && soldier.m_type == GC2_TYPE_ELITE_DUELER ? FirstBeamSpread : 0;
        if (!Fire(attack))
            CallOff(attack);
    }
    else if (phase == STATE_UPDATE)
        UpdateCast(attack);
    else if (isBeam)
        soldier.m_movement.m_dolorixCasting = attack.m_firstBeam = false;
    return 0;
}

// Most spells keep the squad's turn until their animation has faded. The beam gives it back on its
// first update here, because WaitTurn makes it wait for the fade before the next one.
int Finish(void* owner, std::int32_t phase)
{
    SpellAttack& attack = AttackOf(owner);
    Movement& movement = attack.m_pSoldier->m_movement;
    const SpellType spell = attack.m_pTraits->m_spell;
    if (phase == STATE_ENTER && spell == SPELL_TORPEX)
        movement.m_castHold = movement.m_torpexCasting = false;
    else if (phase == STATE_UPDATE && (spell == SPELL_DOLORIX || IsAtRest(attack)))
        End(attack);
    return 0;
}

constexpr StateFunction States[STATE_COUNT] = { WaitTurn, WaitRelease, Prepare, Cast, Finish };
}

// Resets the whole attack, then takes each value from the settings, with the traits as fallback.
// The state machine keeps a pointer to this very object, so a copy or a moved attack would still
// drive the old one; call Init again at the new place.
void SpellAttack::Init(Soldier* soldier, SpellAttackId id, const NamedData& settings)
{
    *this = { .m_pTraits = &Traits[id],
              .m_pSoldier = soldier,
              .m_states = { .m_pOwner = this,
                            .m_previousState = -1,
                            .m_currentState = -1,
                            .m_stateCount = STATE_COUNT,
                            .m_pStates = States } };
    NameKey spell = GetUsualSpell(*soldier, *m_pTraits);
    // Without a prefix, as for Glimmen, no settings are read and the usual spell stands.
    if (m_pTraits->m_pPrefix)
    {
        const SettingReader reader = { settings, m_pTraits->m_pPrefix };
        m_shotInterval = reader.Get("ShotIntervalAverage", m_pTraits->m_shotInterval);
        m_shotIntervalRange = reader.Get("ShotIntervalRange", m_pTraits->m_shotIntervalRange);
        char key[64];
        snprintf(key, sizeof key, "%sSubTypeName", m_pTraits->m_pPrefix);
        spell = settings.GetNameKeyDefault(key, spell);
        if (id == ATTACK_TORPEX)
        {
            m_burst.m_interval = reader.Get("BurstIntervalAverage", 2);
            m_burst.m_intervalRange = reader.Get("BurstIntervalRange", 1);
            m_burst.m_minimumSize = static_cast<int>(reader.Get("BurstSizeMin", 5));
            m_burst.m_maximumSize = static_cast<int>(reader.Get("BurstSizeMax", 7));
        }
    }
    m_descriptor = SpellsMgr::FindSpellData(spell, m_pTraits->m_spell);
    if (id == ATTACK_DOLORIX)
        InitSpellCastRequest(SPELL_DOLORIX, &m_heat, spell);
}

// Does nothing while the attack is under way, so it can be called repeatedly without cutting a
// burst short.
void SpellAttack::Start()
{
    if (m_running)
        return;
    m_running = true;
    m_hasFlown = false;
    m_states.SetState(STATE_WAIT_TURN);
}

// Can break off at any point. It does not change the state, so it does by hand what leaving a
// state would do: it stops the warning and clears m_waiting. The next Start moves the machine back
// to the beginning.
void SpellAttack::Stop()
{
    GiveTurnBack(*this);
    StopGameEffect(m_signal.m_effect);
    SpellsMgr::CancelSpell(&m_spell);
    m_running = m_waiting = false;
    CallOff(*this);
}

void SpellAttack::Update()
{
    // Runs even when the attack does not, so the beam cools between attacks; WaitTurn holds it
    // back while the heat drains.
    if (m_pTraits->m_spell == SPELL_DOLORIX)
        m_heat.Update(g_gameClock.m_scaledStepSeconds, 1);
    if (m_running && g_gameClock.m_stepSeconds > 0) // no shot leaves during a pause
        m_states.Update();
}

const char* SpellAttack::GetStateName() const
{
    static constexpr const char* Names[STATE_COUNT] = { "TorpexStateWaitBurst", "TorpexStateWaitUser",
                                                        "TorpexStateWaitShoot", "TorpexStateCasting",
                                                        "TorpexStateCasting" };
    // Empty before the first Start, when the state is still -1. Casting and finishing share one
    // name.
    return m_states.m_currentState >= 0 ? Names[m_states.m_currentState] : "";
}
