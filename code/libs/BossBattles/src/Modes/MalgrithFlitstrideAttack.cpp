/*
 * Plays a duel in which Malgrith works through weighted sequences of steps from the settings.
 * NextStep takes a step from the current sequence and maps it to a state; EnterState sets up the
 * behaviours for it, and UpdateState runs it until it asks for another state or step. Several
 * steps share a state, so m_step keeps telling them apart while m_state changes. In each frame the
 * fight is watched first, then the guard is set, then the state runs and health is checked. Some
 * times are scaled and others unscaled, and each must be compared with its own clock.
 */
#include "BossBattles/FightGeometry.h"
#include "BossBattles/src/Behaviours/BehaviourBossAnimate.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossFaceTarget.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideArc.h"
#include "BossBattles/src/Behaviours/BehaviourBossGlowWand.h"
#include "BossBattles/src/Behaviours/BehaviourBossStrafe.h"
#include "BossBattles/src/Behaviours/BehaviourTimeLine.h"
#include "BossBattles/src/ModeStateSequence.h"
#include "BossModes.h"
#include "Camera/CameraMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr float StepRoom = 2;    // to the next thing ahead of him, else he gives an attack up
constexpr float WalkingRoom = 3; // that he needs to attack as he walks
constexpr float BodyRadius = 0.25f;
constexpr Vec3 RayHeight = { 0, 0.5f, 0 };
constexpr int AngryCasts = 25;
constexpr int FewestFannedCasts = 3;
constexpr float AbsorbPause = 10;
constexpr float AbsorbSeconds = 0.5f; // after the last spell that came
constexpr float FirstAbsorbSeconds = 1;
constexpr float AbsorbFillSeconds = 1.5f;
constexpr float AbsorbRadius = 1.5f;
constexpr float UsualRadius = 2;
constexpr float LongTauntSeconds = 5;
constexpr float IdleSeconds = 1;
constexpr float ReactionSeconds = 0.5f;
constexpr float CalmSeconds = 30; // without any spell of the hero, until he is angry
constexpr float LowHealth = 50;
constexpr float NearestPlace = 2;
constexpr float CloseMinDistance = 4;
constexpr float CloseMaxDistance = 10;

// One NaN makes the whole sum NaN, so a single test covers the three parts. Infinities of opposite
// sign are caught as well.
bool HasNaN(const Vec3& v)
{
    return std::isnan(v.x + v.y + v.z);
}

// Malgrith appears at one place after the other, attacks, takes the hero's spells in to hurl them back, and
// taunts him: only then can he be hurt badly. He is held at a last bit of health, with which the mode ends.
class MalgrithFlitstrideAttack : public BossMode
{
public:
    const char* GetName() const override { return "MalgrithFlitstrideAttack"; }
    void Enter(const BossSettings& settings) override;
    void Update(BossPhase phase) override;
    void UpdateStandalone(BossPhase phase) override;
    void Exit() override;

private:
    // What he is doing right now. Some of these, such as PUSH_BACK or REACTION, are reached only
    // from other states and have no step of their own.
    enum State
    {
        ATTACK,
        ABSORB,
        FIRE_BACK,
        BREAK_COVER,
        PUSH_BACK,
        TAUNT,
        FIRST_HIT, // a scene
        REACTION,
        STRAFE,
        DASH_AWAY,
        DASH_CLOSE,
    };
    // What a sequence can ask for. GetState folds these into fewer states, which look at m_step
    // again for the details.
    enum Step
    {
        STEP_ATTACK_STANDING,
        STEP_ATTACK_WALKING,
        STEP_ATTACK_ANGRY,
        STEP_BREAK_PLAYER_COVER,
        STEP_FLITSTRIDE_AWAY,
        STEP_TAUNT,
        STEP_LONG_TAUNT,
        STEP_GET_CLOSE,
        STEP_SIDE_STEP,
        STEP_BREAK_NEAREST_COVER,
        STEP_IDLE,
    };
    static constexpr EnumTable::Entry Steps[] = {
        { "AttackStanding", STEP_ATTACK_STANDING },
        { "AttackWalking", STEP_ATTACK_WALKING },
        { "AttackAngry", STEP_ATTACK_ANGRY },
        { "BreakPlayerCover", STEP_BREAK_PLAYER_COVER },
        { "FlitstrideAway", STEP_FLITSTRIDE_AWAY },
        { "Taunt", STEP_TAUNT },
        { "LongTaunt", STEP_LONG_TAUNT },
        { "GetClose", STEP_GET_CLOSE },
        { "SideStep", STEP_SIDE_STEP },
        { "BreakNearestCover", STEP_BREAK_NEAREST_COVER },
        { "Idle", STEP_IDLE },
    };
    static State GetState(int step);

    enum Guard
    {
        OPEN,
        GUARDED,
        ABSORBING,
        STAGED,
    };
    void SetVulnerability(Guard guard);
    Guard GetGuard() const;

    void ReadPlaces(const BossSettings& settings);
    void NextStep();
    void SkipStep() { m_skipsStep = true; } // at the next update
    void ChooseSequence();
    void DashAway(); // with another sequence in mind

    void Watch(); // the fight, in each frame
    void ReactToHit();
    void UpdateGlow();
    void DebugDraw() const;
    void CheckHealth();
    void UpdateState(State state);

    void EnterState();
    void StartAttack();
    void UpdateAttack();
    void UpdateAbsorption();
    bool AimAtCover(); // false when none is left
    void BreakNextCover();
    void StartTaunt();
    void UpdateTaunt();
    void StartDash();
    bool ChooseLocation(float minDistance, float maxDistance, Vec3* out);

    // When this returns false, the output must not be read.
    bool GetAimPoint(Vec3* out) const
    {
        return m_pContext->HasTarget() && TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, out);
    }
    bool IsLineOfSight(const Vec3& from) const; // to the target
    bool HasRoom(float distance) const;         // towards the target
    // Update clears the spell at its end, so a hit is seen in one update only.
    bool IsHit() const { return m_pContext->m_lastHitSpell != -1; }
    void Play(const char* animation, float seconds = 0); // once, or on to the end of the round
    void FaceHero() { AddBehaviour(&m_facePlayer, 2, 0); }

    BehaviourBossCastSpell m_cast;
    BehaviourBossCastSpell m_push;
    BehaviourBossFacePlayer m_facePlayer;
    BehaviourBossFaceTarget m_faceTarget;
    BehaviourBossAnimate m_animate;
    BehaviourBossAnimate m_load;
    BehaviourBossStrafe m_strafe;
    BehaviourBossFlitstrideArc m_arc;
    BehaviourTimeLine m_scene;
    BehaviourBossGlowWand m_tauntGlow;
    BehaviourBossGlowWand m_feetGlow;

    // As the settings have it.
    SpellSettingsSet m_spells;
    int m_castCount = 0;
    int m_ignivexCount = 0;
    float m_finishingHealth = 0;
    float m_dashDamage = 0;
    float m_guardedDamage = 0; // the share that he takes
    float m_minDistance = 0;
    float m_maxDistance = 0;
    float m_tauntSeconds = 0;
    float m_spreadInCover = 0;
    float m_spreadInOpen = 0;
    float m_giveUpChance = 0;
    float m_absorbChance = 0;
    float m_viewCone = 0;
    float m_stallSeconds = 0;
    float m_maxHeight = 0;
    float m_strafeSeconds = 0;
    const char* m_pFirstHitMovie = nullptr;
    const char* m_pTauntLine = nullptr;
    const char* m_pFilter = nullptr;
    const char* m_pTauntEffect = nullptr;
    const char* m_pFeetEffect = nullptr;
    std::optional<OrientedBox> m_region;
    static constexpr int MaxCovers = 32;
    static constexpr int MaxLocations = 64;
    int m_coversPerStep = 0;
    int m_coverCount = 0;
    const char* m_covers[MaxCovers] = {};
    int m_locationCount = 0;
    Vec3 m_locations[MaxLocations] = {};

    ModeStateSequence m_sequence;
    bool m_hasSequence = false;
    int m_step = -1;
    bool m_skipsStep = false;
    // The place he dashed to last, which the next choice leaves out; -1 excludes none.
    int m_location = -1;
    // Falling to this health makes him break off and dash; CheckHealth then moves it further down.
    float m_dashHealth = 0;
    float m_previousHeroHealth = -1;
    bool m_firstHitPending = false;
    // Set by a hit during a taunt and used up by the next dash away, which then takes off with the
    // hit animation.
    bool m_gotHit = false;
    bool m_mayAbsorb = false;
    // Drawn once per attack: whether losing sight of the hero makes him choose another sequence.
    bool m_mayGiveUp = false;
    int m_coversBroken = 0;
    float m_charge = 0; // of what he absorbs, 0 to 1

    float m_deadline = 0;     // ScaledNow
    float m_absorbEnd = 0;    // ScaledNow
    float m_lastAbsorb = 0;   // ScaledNow
    float m_nextReaction = 0; // ScaledNow
    float m_reactionEnd = 0;  // ScaledNow
    float m_strafeEnd = 0;    // UnscaledNow
    float m_lastSpell = 0;    // UnscaledNow
    float m_lastDamage = 0;   // UnscaledNow
};

// The default also takes -1, the step at the end of a sequence, so he dashes away between two
// sequences.
MalgrithFlitstrideAttack::State MalgrithFlitstrideAttack::GetState(int step)
{
    switch (step)
    {
    case STEP_ATTACK_STANDING:
    case STEP_ATTACK_WALKING:
    case STEP_ATTACK_ANGRY:
    case STEP_BREAK_PLAYER_COVER:
        return ATTACK;
    case STEP_TAUNT:
    case STEP_LONG_TAUNT:
    case STEP_IDLE:
        return TAUNT;
    case STEP_GET_CLOSE:
        return DASH_CLOSE;
    case STEP_SIDE_STEP:
        return STRAFE;
    case STEP_BREAK_NEAREST_COVER:
        return BREAK_COVER;
    default:
        return DASH_AWAY;
    }
}

void MalgrithFlitstrideAttack::Enter(const BossSettings& settings)
{
    for (BossBehaviour* const behaviour : std::initializer_list<BossBehaviour*>{
             &m_cast, &m_push, &m_facePlayer, &m_faceTarget, &m_animate, &m_load, &m_strafe, &m_arc, &m_scene,
             &m_tauntGlow, &m_feetGlow })
        behaviour->Init(m_pContext);
    // The load animation has a layer to itself, so that its weight can follow the charge while the
    // other absorbing animation runs on.
    m_load.m_layer = BOSS_LAYER_ABSORB;
    m_feetGlow.m_place = BehaviourBossGlowWand::FEET;
    m_feetGlow.Enter();
    m_tauntGlow.Enter();

    // An absent movie and the text "None" both become null, so later code has one case to test.
    const auto getMovie = [&settings](const char* key)
    {
        const char* const text = settings.GetText(key);
        return text && strcmp(text, "None") != 0 ? text : nullptr;
    };
    m_spells.Read(settings);
    m_castCount = static_cast<int>(settings.GetFloat("MultiCastCount"));
    m_ignivexCount = static_cast<int>(settings.GetFloat("IgnivexCastCount"));
    m_finishingHealth = settings.GetFloat("FinishingHealth");
    m_dashDamage = settings.GetFloat("FlitstrideHealthLoss");
    m_guardedDamage = settings.GetFloat("InvulnerableDamageScale");
    m_minDistance = settings.GetFloat("MinFlitstrideDistance");
    m_maxDistance = settings.GetFloat("MaxFlitstrideDistance");
    m_tauntSeconds = settings.GetFloat("VulnerabilityDuration");
    m_pTauntEffect = settings.GetText("VFXDuringTaunt");
    m_spreadInCover = settings.GetFloat("ShotSpreadInCover");
    m_spreadInOpen = settings.GetFloat("ShotSpreadInOpen");
    m_giveUpChance = settings.GetFloat("FlitstrideNoLOSPercentage") / 100;
    m_viewCone = settings.GetFloat("FlitstrideCone");
    m_pFirstHitMovie = getMovie("FirstHitTimeline");
    m_absorbChance = settings.GetFloat("AegiscaPercentageChance");
    m_stallSeconds = settings.GetFloat("GameStallDuration");
    m_maxHeight = settings.GetFloat("FlitstrideMaxHeight");
    m_strafeSeconds = settings.GetFloat("StrafeDuration");
    m_pTauntLine = settings.GetText("TauntAudio");
    m_pFilter = settings.GetText("SequenceFilter");
    const float radius = settings.GetFloat("AegiscaRadius");
    // This radius holds until the first attack or absorption sets its own, and neither puts it
    // back.
    m_pContext->m_incomingSpellRadius = radius != 0 ? radius : UsualRadius;
    m_pFeetEffect = settings.GetText("FeetVFX");
    m_coversPerStep = settings.GetInt("DestructionCount");
    ReadPlaces(settings);
    m_sequence.Collect(GetName(), { Steps });

    const BossEntity& boss = *m_pContext->m_pBoss;
    // The members keep their values from an earlier run, so whatever steers the fight is set back
    // here.
    m_hasSequence = m_gotHit = m_mayAbsorb = m_mayGiveUp = false;
    m_firstHitPending = true;
    m_location = -1;
    m_previousHeroHealth = -1;
    // Far enough in the past that the pause between absorptions is over at once: even at time 0,
    // 100 seconds seem to have gone by.
    m_lastAbsorb = -100;
    m_nextReaction = m_deadline = 0;
    // Both waits begin now; otherwise he could be angry, or the fight count as stalled, from the
    // first choice on.
    m_lastSpell = m_lastDamage = UnscaledNow();
    // With 300 health, a loss of 50 and a finishing health of 20, the first dash comes at 250.
    // With 60 health it would be 10, so the finishing health of 20 is used instead.
    m_dashHealth = std::max(boss.m_health - m_dashDamage, m_finishingHealth);
    m_pContext->ShowHealthBar("CHP_MIS_MAL");
    // This chooses a sequence and sets a state, so the settings, places, collected sequences and
    // counters above must be ready before it.
    NextStep();
    m_reactionEnd = ScaledNow();
}

void MalgrithFlitstrideAttack::ReadPlaces(const BossSettings& settings)
{
    // If the region isn't found, the box stays empty rather than keeping that of an earlier run.
    m_region.reset();
    if (const RegionRecord* const region =
            RegionMgr::FindRegion(REGIONS_PLAIN, settings.GetText("FlitstrideRegion")))
        m_region = EntityRef<BaseRegion>(region->m_handle).Get()->GetBox();
    m_coverCount = m_locationCount = 0;
    // The same names occur repeatedly, one element for each cover or place, so the whole list is
    // walked instead of asking by key.
    for (const NamedDataElement& element : settings.m_elements)
    {
        const char* const name = settings.GetName(element);
        const char* const text = settings.GetText(element);
        if (text && strcmp(name, "DestructionTargets") == 0)
        {
            if (m_coverCount == MaxCovers)
                FATAL("Too many destuctables in this array");
            // Covers are kept by name and looked up each time he aims, whereas the places below
            // are turned into positions once.
            m_covers[m_coverCount++] = text;
        }
        GDBHandle handle;
        Matrix44 place;
        // Places beyond the 64th, and those whose entity or transform isn't found, are left out
        // silently; too many covers are fatal.
        if (text && strcmp(name, "Location") == 0 && m_locationCount < MaxLocations &&
            GameDB::Find(RESTYPE_ENTITY, text, &handle) && GameDB::GetTransform(&handle, &place))
            m_locations[m_locationCount++] = place.GetTranslation();
    }
}

void MalgrithFlitstrideAttack::Exit()
{
    BossMode::Exit();
    ClearBehaviours();
    m_feetGlow.Exit();
    m_tauntGlow.Exit();
    // Deflection, invulnerability and the damage share are written to the context and the entity,
    // which outlast the mode, so they are put back to normal here.
    SetVulnerability(OPEN);
    m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, 0, 1);
}

// ---- Steps

void MalgrithFlitstrideAttack::NextStep()
{
    // If the choice fails, the flag stays false and the next call tries again.
    if (!m_hasSequence)
        ChooseSequence();
    m_step = m_sequence.NextState();
    // Only the flag is dropped here. The step stays -1, which means a dash away, and the next
    // sequence is chosen when that is over.
    if (m_step == -1 && m_sequence.IsFinished())
        m_hasSequence = false;
    SetState(GetState(m_step));
}

// Starts again from the full set on each call, so conditions that held last time leave no trace.
// The current state and m_step aren't touched: the new sequence takes effect at the next NextStep.
void MalgrithFlitstrideAttack::ChooseSequence()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    const float now = UnscaledNow();
    m_sequence.Stop();
    m_sequence.ClearCandidates();
    m_sequence.AddAll();
    if (m_pFilter)
        m_sequence.FilterText(m_pFilter);
    // A missing hero counts as one with low health.
    m_sequence.FilterCondition("PlayerHealthLow", !hero || hero->m_health < LowHealth);
    m_sequence.FilterCondition("MalgrithAngry", now - m_lastSpell > CalmSeconds);
    m_sequence.FilterCondition("GameStalled", now - m_lastDamage > m_stallSeconds);
    m_sequence.FilterPlayerDistance(
        DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle));
    m_hasSequence = m_sequence.ChooseWeighted();
}

// Forgetting the hit has to come before the state is set, since StartDash would otherwise use the
// hit animation for take-off.
void MalgrithFlitstrideAttack::DashAway()
{
    m_gotHit = false;
    SetState(DASH_AWAY);
    ChooseSequence();
}

// ---- The frame

void MalgrithFlitstrideAttack::Update(BossPhase phase)
{
    // Taken before anything can change it, so the tests further down speak of the state in which
    // this update began.
    const State state = static_cast<State>(m_state);
    if (phase == BOSS_UPDATE)
    {
        // Health is clamped and hits are noted before the state runs, because the guard and the
        // state's own code build on both.
        Watch();
        if (DebugDisplay)
            DebugDraw();
        UpdateGlow();
    }
    // Leaving sets no guard: the state entered next brings its own, and Exit opens him.
    if (phase != BOSS_LEAVE)
        SetVulnerability(GetGuard());
    if (phase == BOSS_ENTER)
    {
        // Must come before EnterState, which may ask for the skip itself when it finds no cover or
        // no place to go.
        m_skipsStep = false;
        EnterState();
    }
    if (phase == BOSS_LEAVE && state == ABSORB)
        m_pContext->FadeLayer(BOSS_LAYER_ABSORB, 0, 0.2f);
    // The hit that ended the taunt must not be taken for a hit in the state that follows.
    if (phase == BOSS_LEAVE && state == TAUNT)
        m_pContext->m_lastHitSpell = -1;
    if (phase != BOSS_UPDATE)
        return;
    // A skipped state was never fully set up, so its update is passed over and the next step
    // begins instead.
    if (m_skipsStep)
        NextStep();
    else
        UpdateState(state);
    // Absorbing, firing back and dashing are not broken off for health. A loss from before them is
    // dealt with in the first update that begins in another state.
    if (state != ABSORB && state != FIRE_BACK && state != DASH_AWAY && state != DASH_CLOSE)
        CheckHealth();
    m_pContext->m_lastHitSpell = -1;
}

// No steps run here. He keeps his glow and can't be hurt, and the guard is set again on every
// call.
void MalgrithFlitstrideAttack::UpdateStandalone(BossPhase)
{
    UpdateGlow();
    SetVulnerability(STAGED);
}

void MalgrithFlitstrideAttack::Watch()
{
    const float now = UnscaledNow();
    BossEntity& boss = *m_pContext->m_pBoss;
    // Damage may have taken him below the last bit of health since the previous frame; lifting him
    // back here lets the mode end him itself.
    boss.m_health = std::max(boss.m_health, m_finishingHealth);
    if (m_pContext->IsSpellIncoming())
        m_lastSpell = now;
    ReactToHit();
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // A missing hero restarts the stall time too. He is remembered as -1, and as no health lies
    // below that, his return doesn't count as damage.
    if (!hero || hero->m_health < m_previousHeroHealth)
        m_lastDamage = now;
    m_previousHeroHealth = hero ? hero->m_health : -1;
}

// Lays a flinch over whatever he does, without changing the state. In the absorbing states he
// shows none.
void MalgrithFlitstrideAttack::ReactToHit()
{
    const float now = ScaledNow();
    if (!IsHit() && now > m_reactionEnd)
        m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, 0, 0.02f);
    if (!IsHit() || m_state == ABSORB || m_state == FIRE_BACK)
        return;
    const int spell = m_pContext->m_lastHitSpell;
    const bool isBig = spell == SPELL_DISARMIS || spell == SPELL_IGNIVEX;
    // The two big spells restart the flinch each time, others only after half a second. Small hits
    // at 0, 0.3 and 0.6 seconds start it at 0 and 0.6, but each one prolongs the layer, which
    // fades after 1.1.
    if (isBig || now > m_nextReaction)
    {
        m_pContext->BlendToState(BOSS_LAYER_GET_HIT, "GetHit");
        m_nextReaction = now + ReactionSeconds;
    }
    m_reactionEnd = now + ReactionSeconds;
    m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, isBig ? 0.5f : 0.25f, 0.1f);
}

// The names are chosen anew in each frame, with null during dashes, and both glows are updated
// even then so that they learn of it.
void MalgrithFlitstrideAttack::UpdateGlow()
{
    const bool isDark = m_state == DASH_AWAY || m_state == DASH_CLOSE;
    m_feetGlow.m_effectName = isDark ? nullptr : m_pFeetEffect;
    m_tauntGlow.m_effectName = isDark ? nullptr : m_pTauntEffect;
    m_feetGlow.Update(BOSS_UPDATE);
    m_tauntGlow.Update(BOSS_UPDATE);
}

void MalgrithFlitstrideAttack::DebugDraw() const
{
    const float now = UnscaledNow();
    PlaceDebugText(600, 100, 0xFFFFFFFF, 12);
    GfxFont::Printf("Health %f, quit seq at %f", m_pContext->m_pBoss->m_health, m_dashHealth);
    PlaceDebugText(100, 100, 0xFFFFFFFF, 14);
    GfxFont::Printf("BigAttack>%2.1f, Time=%2.1f", m_stallSeconds, now - m_lastDamage);
    PlaceDebugText(100, 120, 0xFFFFFFFF, 14);
    GfxFont::Printf("Angry Time=%2.1f", now - m_lastSpell);
}

// Sets three things together. Open, he takes full damage; guarded, he deflects from the front and
// takes a share, so 0.25 leaves a quarter. Absorbing, he is invulnerable but doesn't deflect, and
// staged he does both.
void MalgrithFlitstrideAttack::SetVulnerability(Guard guard)
{
    BossEntity& boss = *m_pContext->m_pBoss;
    m_pContext->m_deflectsFront = guard == GUARDED || guard == STAGED;
    boss.m_invulnerable = guard == ABSORBING || guard == STAGED;
    boss.m_damageMultiplier = guard == OPEN ? 1 : guard == GUARDED ? m_guardedDamage : 0;
}

// Follows the state and not the step, so he is open during an idle step as well, but guarded again
// in the reaction to a hit.
MalgrithFlitstrideAttack::Guard MalgrithFlitstrideAttack::GetGuard() const
{
    return m_state == TAUNT ? OPEN : m_state == ABSORB || m_state == FIRE_BACK ? ABSORBING : GUARDED;
}

void MalgrithFlitstrideAttack::CheckHealth()
{
    const float health = m_pContext->m_pBoss->m_health;
    if (health <= m_finishingHealth)
    {
        m_status = BossModeStatus::Finished;
        SetVulnerability(STAGED); // nobody holds him at that health any more
    }
    else if (health <= m_dashHealth)
    {
        // Counted from the health he has now, not from the old threshold. At 180 with a threshold
        // of 200 and a loss of 50 the next is 130, so one heavy blow causes a single dash.
        m_dashHealth = std::max(health - m_dashDamage, m_finishingHealth);
        // Asks the present state, as the update that has just run may already have started a dash
        // or the scene.
        if (m_state != DASH_AWAY && m_state != FIRST_HIT) // which ends with a dash
            SetState(DASH_AWAY);
        ChooseSequence();
    }
}

// ---- States

void MalgrithFlitstrideAttack::EnterState()
{
    // Unscaled, and so right for the strafe and the damage time; the other deadlines below ask for
    // the scaled time themselves.
    const float now = UnscaledNow();
    switch (m_state)
    {
    case ATTACK:
        return StartAttack();
    case ABSORB:
        // What follows is only added, so the behaviours of the attack have to go first.
        ClearBehaviours();
        FaceHero();
        m_animate.m_kind = BehaviourBossAnimate::TIMED; // as long as it takes
        m_animate.m_pAnimation = "AbsorbShots";
        // Lasts until the state is left, which the charge decides.
        m_animate.m_seconds = FLT_MAX;
        AddBehaviour(&m_animate, 3, 2);
        m_load.m_pAnimation = "AbsorbFullyLoaded";
        m_load.m_cycles = 1;
        AddBehaviour(&m_load, 3, 3);
        m_pContext->m_incomingSpellRadius = AbsorbRadius;
        // Gives the charge a first second to grow even if no further spell comes.
        m_absorbEnd = ScaledNow() + FirstAbsorbSeconds;
        m_charge = 0;
        return;
    case FIRE_BACK:
        m_cast.SetUp(SPELL_USE_ATTACK_LARGE, &m_spells, "AbsorbFireBack");
        // The attacks use the same cast and may have left a spread in it; what he hurls back flies
        // straight.
        m_cast.m_fanHalfWidth = 0;
        SetBehaviour(&m_cast, 2, 2);
        return FaceHero();
    case BREAK_COVER:
        m_coversBroken = 0;
        // Nothing is left to break. NextStep isn't called from within the entering of a state, so
        // the step ends at the next update.
        if (!AimAtCover())
            return SkipStep();
        SetBehaviour(&m_cast, 2, 2);
        return AddBehaviour(&m_faceTarget, 2, 0);
    case PUSH_BACK:
        m_push.SetUp(SPELL_USE_REPEL, &m_spells,
                     m_pContext->IsTargetNear() ? "ThrowPlayerBackFast" : "ThrowPlayerBack");
        SetBehaviour(&m_push, 4, 2);
        return FaceHero();
    case TAUNT:
        return StartTaunt();
    case FIRST_HIT:
        // The scene should not count towards a stalled fight, so the time without damage starts
        // over.
        m_lastDamage = now;
        m_scene.m_pMovie = m_pFirstHitMovie;
        SetBehaviour(&m_scene, 2, 1);
        return m_pContext->FadeLayer(BOSS_LAYER_GET_HIT, 0, 1);
    case REACTION:
        m_lastDamage = now;
        Play("GetHit");
        // This deadline ends the state, whether or not the animation is done.
        m_deadline = ScaledNow() + ReactionSeconds;
        return;
    case STRAFE:
        m_strafeEnd = now + m_strafeSeconds;
        m_strafe.m_target = m_pContext->m_target.m_handle;
        SetBehaviour(&m_strafe, 2, 1);
        return FaceHero();
    default:
        return StartDash();
    }
}

void MalgrithFlitstrideAttack::UpdateState(State state)
{
    // Each case returns, and void() stands for doing nothing in this frame.
    switch (state)
    {
    case ATTACK:
        return UpdateAttack();
    case ABSORB:
        return UpdateAbsorption();
    case FIRE_BACK:
        if (m_pContext->IsTargetVeryNear())
            return DashAway();
        return IsOver(m_cast) ? NextStep() : void();
    case BREAK_COVER:
        return IsOver(m_cast) ? BreakNextCover() : void();
    case PUSH_BACK:
        return IsOver(m_push) || m_pContext->IsTargetVeryNear() ? DashAway() : void();
    case TAUNT:
        return UpdateTaunt();
    case FIRST_HIT:
        return IsOver(m_scene) ? DashAway() : void();
    case REACTION:
        UpdateBehaviours();
        return ScaledNow() > m_deadline ? NextStep() : void();
    case STRAFE:
        UpdateBehaviours();
        // m_step is still the side step here, so the attack that follows has the values of an
        // ordinary standing one.
        if (m_pContext->IsSpellIncoming() || m_pContext->IsTargetNear())
            return SetState(ATTACK);
        return UnscaledNow() > m_strafeEnd ? NextStep() : void();
    // Both dashes end here. One that found no place has asked for a skip and doesn't get this far.
    default:
        return IsOver(m_arc) ? NextStep() : void();
    }
}

// The animation behaviour is shared by several states, so both its kind and its length are written
// each time; absorbing, for one, leaves an endless length behind.
void MalgrithFlitstrideAttack::Play(const char* animation, float seconds)
{
    m_animate.m_kind = seconds > 0 ? BehaviourBossAnimate::TIMED : BehaviourBossAnimate::COUNTED;
    m_animate.m_pAnimation = animation;
    m_animate.m_cycles = 1;
    m_animate.m_seconds = seconds;
    SetBehaviour(&m_animate, 2, 1);
}

// Also entered after a failed absorption or a broken-off strafe. m_step is unchanged then, so an
// angry attack resumes as an angry one, with its casts and chances set anew.
void MalgrithFlitstrideAttack::StartAttack()
{
    const bool breaksCover = m_step == STEP_BREAK_PLAYER_COVER;
    // Without 3 units of room towards the hero he casts standing, though the step asks for
    // walking.
    const bool walks = m_step == STEP_ATTACK_WALKING && HasRoom(WalkingRoom);
    m_cast.SetUp(breaksCover ? SPELL_USE_ATTACK_LARGE : SPELL_USE_ATTACK, &m_spells,
                 breaksCover ? "ThrowPlayerBack"
                 : walks     ? "IntoWalkingCast"
                             : "IntoCast");
    // Reads the spell that SetUp has chosen, so it must come after it. Being angry outweighs the
    // spell's own count: an angry attack has 25 casts even with Ignivex.
    m_cast.m_maxCasts = breaksCover                                ? 1
                        : m_step == STEP_ATTACK_ANGRY              ? AngryCasts
                        : m_cast.m_pSpell->m_type == SPELL_IGNIVEX ? m_ignivexCount
                                                                   : m_castCount;
    const bool isInSight = IsLineOfSight(m_pContext->m_head.GetTranslation());
    // One or two casts go straight. From three on they are spread, by one width if he sees the
    // hero and another if he doesn't.
    m_cast.m_fanHalfWidth = m_cast.m_maxCasts < FewestFannedCasts ? 0
                            : isInSight                           ? m_spreadInOpen
                                                                  : m_spreadInCover;
    SetBehaviour(&m_cast, 2, 2);
    FaceHero();
    // Both chances are drawn here and not in UpdateAttack, where a draw in every frame would make
    // even a small chance almost certain.
    m_mayGiveUp = RandChance(m_giveUpChance);
    // The pause counts from the start of the last absorption: after one at 100 seconds the next
    // can't be allowed before 110.
    m_mayAbsorb = ScaledNow() - m_lastAbsorb >= AbsorbPause && RandChance(m_absorbChance);
    m_pContext->m_incomingSpellRadius = AbsorbRadius;
}

// The order is the priority: absorbing comes before giving up for lack of room, then the end of
// the casts, then the hero's nearness.
void MalgrithFlitstrideAttack::UpdateAttack()
{
    Vec3 aim;
    if (m_mayAbsorb && m_pContext->IsSpellIncoming())
    {
        m_lastAbsorb = ScaledNow();
        return SetState(ABSORB);
    }
    if (!HasRoom(StepRoom))
    {
        // The hit is forgotten, so a dash away in the next step takes off as usual.
        m_gotHit = false;
        return NextStep();
    }
    if (IsOver(m_cast))
        return NextStep();
    // Asked before the wider test, so that a hero at very close range makes him dash rather than
    // push.
    if (m_pContext->IsTargetVeryNear())
        return DashAway();
    if (m_pContext->IsTargetNear())
        return SetState(PUSH_BACK);
    // The aim point is asked for because the line of sight is also false without a target, which
    // is no reason to give up. Clearing the flag lets this happen once per attack.
    if (m_mayGiveUp && GetAimPoint(&aim) && !IsLineOfSight(m_pContext->m_head.GetTranslation()))
    {
        m_mayGiveUp = m_gotHit = false;
        ChooseSequence(); // for after this attack
    }
}

void MalgrithFlitstrideAttack::UpdateAbsorption()
{
    UpdateBehaviours();
    if (m_pContext->IsTargetVeryNear())
        return DashAway();
    const float now = ScaledNow();
    const float step = g_gameClock.m_scaledStepSeconds;
    if (m_pContext->IsSpellIncoming())
        m_absorbEnd = now + AbsorbSeconds;
    // The charge fills in 1.5 seconds and drains in 1. If no further spell comes, it rises for one
    // second to 0.67, drains in another 0.67, and he is back to attacking after about 1.67
    // seconds.
    m_charge += now <= m_absorbEnd ? step / AbsorbFillSeconds : -step;
    // A full charge is hurled back, an empty one leads back to the attack that was broken off.
    if (m_charge > 1)
        return SetState(FIRE_BACK);
    if (m_charge < 0)
        return SetState(ATTACK);
    m_pContext->FadeLayer(BOSS_LAYER_ABSORB, m_charge, 1);
}

// The one that lies most ahead of him.
bool MalgrithFlitstrideAttack::AimAtCover()
{
    const BossEntity& boss = *m_pContext->m_pBoss;
    GDBHandle chosen;
    Vec3 place = {};
    // Below -1, the smallest cosine there is, so that even a cover right behind him is taken when
    // it is the only one.
    float best = -2;
    for (const char* const name : std::span(m_covers, m_coverCount))
    {
        GDBHandle handle;
        Matrix44 matrix;
        if (!GameDB::Find(RESTYPE_ENTITY, name, &handle) || !GameDB::GetTransform(&handle, &matrix))
            continue;
        // Raised by half a unit, so that he aims above the spot where the cover stands.
        const Vec3 centre = matrix.GetTranslation() + RayHeight;
        Vec3 way = centre - boss.GetPosition();
        way.Normalize();
        if (const float ahead = boss.GetForward().Dot(way); ahead > best)
        {
            best = ahead;
            chosen = handle;
            place = centre;
        }
    }
    // Reached with nothing chosen when the list is empty or no cover in it could be found.
    if (chosen.IsNone())
        return false;
    // The cast still holds what the last attack gave it, so animation, layer, count and spread are
    // all set here. Spell and facing get the same target.
    m_cast.SetSpell(SPELL_USE_ATTACK_LARGE, &m_spells, chosen);
    m_cast.AimAt(place);
    m_cast.m_pAnimation = "IntoCast";
    m_cast.m_layer = BOSS_LAYER_MOTION;
    m_cast.m_maxCasts = 1;
    m_cast.m_fanHalfWidth = 0;
    m_faceTarget.m_target = chosen;
    return true;
}

void MalgrithFlitstrideAttack::BreakNextCover()
{
    // The cast just finished is counted first. With 3 covers per step he casts three times; with 0
    // or 1 he still casts once, since the first cast comes before this test.
    if (++m_coversBroken < m_coversPerStep && AimAtCover())
        return ResetBehaviour(&m_cast);
    m_gotHit = false;
    NextStep();
}

void MalgrithFlitstrideAttack::StartTaunt()
{
    // A hit from before the taunt must not count as one during it.
    m_pContext->m_lastHitSpell = -1;
    if (m_step == STEP_IDLE)
    {
        Play("Idle");
        // Idling ends by this time, not by its animation.
        m_deadline = ScaledNow() + IdleSeconds;
    }
    else
    {
        // A duration of 0 in the settings makes Play run the animation once instead.
        Play("Taunt1", m_step == STEP_LONG_TAUNT ? LongTauntSeconds : m_tauntSeconds);
        if (m_pTauntLine)
            DialogueController::QueueLine(m_pTauntLine, m_pContext->m_pBoss->m_handle.m_id);
    }
    FaceHero();
}

void MalgrithFlitstrideAttack::UpdateTaunt()
{
    const bool isOver = IsOver(m_animate);
    // While idle he answers neither hits nor the hero's approach.
    if (m_step == STEP_IDLE)
        return ScaledNow() > m_deadline ? NextStep() : void();
    // Hits are looked at before the end of the taunt, so one that lands in its last frame still
    // counts.
    if (!IsHit())
    {
        if (isOver)
            return NextStep();
        return m_pContext->IsTargetNear() ? SetState(PUSH_BACK) : void();
    }
    DialogueController::PlayReactionLine("LRG", &m_pContext->m_pBoss->m_handle);
    // The movie is tested first, so the pending flag is used up only if there is a scene to show.
    // It is shown once each time the mode is entered.
    if (m_pFirstHitMovie && std::exchange(m_firstHitPending, false))
        return SetState(FIRST_HIT);
    m_gotHit = true;
    SetState(REACTION);
}

// ---- Dashes

void MalgrithFlitstrideAttack::StartDash()
{
    const bool isAway = m_state == DASH_AWAY;
    // Without a target, a camera or any listed place there is nowhere to go, and the step is
    // skipped at the next update.
    if (!ChooseLocation(isAway ? m_minDistance : CloseMinDistance, isAway ? m_maxDistance : CloseMaxDistance,
                        &m_arc.m_destination))
        return SkipStep();
    m_arc.m_box = m_region;
    m_arc.m_maxHeight = isAway ? m_maxHeight : 0;
    // The exchange is reached only for a dash away, so a dash towards the hero leaves the
    // remembered hit for a later one.
    m_arc.m_pTakeOffAnimation = isAway && std::exchange(m_gotHit, false) ? "GetHit" : "FlitstrideOut";
    m_arc.m_pLandingAnimation = isAway ? "FlitstrideIn" : nullptr;
    SetBehaviour(&m_arc, 2, 1);
    FaceHero();
}

// The nearest place within those distances from which he will see the hero, and the camera him; else the
// nearest of all such, or any.
bool MalgrithFlitstrideAttack::ChooseLocation(float minDistance, float maxDistance, Vec3* out)
{
    Vec3 aim;
    const Matrix44* const camera = CameraMgr::GetActiveCameraMatrix();
    // The count must not be 0, because the last resort below divides by it.
    if (!GetAimPoint(&aim) || !camera || m_locationCount == 0)
        return false;
    // Where his head is in relation to his position. Added to each place, it shows what he would
    // see when standing there.
    const Vec3 head = m_pContext->m_head.GetTranslation() - m_pContext->GetPosition();
    int chosen = -1;
    int fallback = -1;
    float nearest = FLT_MAX;
    float nearestOfAll = FLT_MAX;
    for (int i = 0; i < m_locationCount; ++i)
    {
        const Vec3 place = m_locations[i] + head;
        const float distance = Distance(place, aim);
        // The distance is tested for 0 before it divides. The last term turns the angle from the
        // camera's view into 0 straight ahead, 0.5 at the side and 1 behind, so a cone of 0.25
        // lets 60 degrees pass.
        if (i == m_location || distance == 0 || !IsLineOfSight(place) ||
            0.5f - 0.5f * camera->GetRow(2).Dot((place - aim) * (1 / distance)) > m_viewCone)
            continue;
        // The second choice ignores the wanted distances but keeps more than 2 units away from the
        // hero.
        if (distance > NearestPlace && distance < nearestOfAll)
        {
            nearestOfAll = distance;
            fallback = i;
        }
        if (minDistance <= distance && distance <= maxDistance && distance < nearest)
        {
            nearest = distance;
            chosen = i;
        }
    }
    // With limits of 4 and 10, places at 3, 6 and 12 give the one at 6; if only 3 and 12 pass the
    // tests, it is 3. If none passes, any place is drawn, even the one he is at.
    m_location = chosen >= 0 ? chosen : fallback >= 0 ? fallback : rand() % m_locationCount;
    *out = m_locations[m_location];
    return true;
}

// Without a target there is no line of sight, so callers that must tell a hidden hero from a
// missing one ask for the aim point as well.
bool MalgrithFlitstrideAttack::IsLineOfSight(const Vec3& from) const
{
    Vec3 aim;
    if (!GetAimPoint(&aim))
        return false;
    if (HasNaN(from))
        FATAL("Nans in Position A");
    if (HasNaN(aim))
        FATAL("Nans in Position B");
    return HasClearLine(from, aim);
}

// Without a target there is room, so that an attack isn't given up for that reason.
bool MalgrithFlitstrideAttack::HasRoom(float distance) const
{
    Vec3 aim;
    if (!GetAimPoint(&aim))
        return true;
    const Vec3 start = m_pContext->GetPosition() + RayHeight;
    Vec3 way = aim - start;
    way.Normalize();
    // The line has the thickness of his body and runs half a unit above his position, so narrow
    // gaps count as blocked. Things beyond the distance don't matter, even if they hide the hero.
    return HasClearLine(start, start + way * distance, nullptr, BodyRadius);
}
}

// The class itself is local to this file; others can only get it here, as a BossMode.
BossMode* BossModes::MakeMalgrithFlitstrideAttack()
{
    return Make<MalgrithFlitstrideAttack>();
}
