// What Sevrine and Gorvath do in a fight, state by state.
#include "BossBattles/FightGeometry.h"
#include "Entity/DestructableCover.h"
#include "GameSys/GameTimer.h"
#include "ModeSevrineGorvathShared.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <cmath>
#include <cstdlib>

namespace
{
// Both CheckRepel and Repel compare with a strict less-than, so a hero at exactly 3.5 counts as
// far.
constexpr float RepelDistance = 3.5f;
constexpr float LongestRepel = 4; // seconds
constexpr float RepelAnimationSpeed = 1.4f;
constexpr float RoomToCast = 8; // from his chest to what hides the target
constexpr float CoverRadius = 3;

constexpr Vec3 RayHeight = { 0, 0.2f, 0 };
// The centre of the box tested by IsSpotFree and ChooseSideStep. With BodyLength the box reaches
// from 0.3 to 1.5 above the point he stands on, so level ground does not block it.
constexpr Vec3 BodyHeight = { 0, 0.9f, 0 };
constexpr float BodyWidth = 0.8f;
constexpr float BodyLength = 1.2f; // from there, half up and half down

// The rows follow the states from SIDE_STEP_LEFT to SIDE_STEP_RIGHT_BIG, because ChooseSideStep
// pairs row i with SIDE_STEP_LEFT + i. Its static_assert checks the number of rows but not their
// order.
constexpr struct
{
    const char* m_pAnimation;
    float m_distance; // to his right
} SideSteps[] = {
    { "SideStepLeft", -1.5f },
    { "SideStepLeftBig", -3 },
    { "SideStepRight", 1.5f },
    { "SideStepRightBig", 3 },
};

constexpr const char* LightCasts[] = { "SpellCastStart", "SpellCast1Start", "SpellCast2Start",
                                       "SpellCast3Start" };
constexpr const char* MediumCasts[] = { "DolorixAttackStart", "DolorixAttackStart2" };
// The order matters: PrepareSpell takes the entry at m_state - ATTACK_MULTI_1, so ATTACK_MULTI_2
// plays "SpellCastMultiple1". ChooseCast draws from the same list at random.
constexpr const char* MultiShotCasts[] = { "SpreadAttackStart", "SpellCastMultiple1", "SpellCastMultiple2" };

// Count is deduced from the list, so a name added there joins the draw without a change here.
template<std::size_t Count>
const char* PickOne(const char* const (&names)[Count])
{
    return names[RandIntBetween(0, Count - 1)];
}

// Null for a spell that is no attack.
const char* ChooseCast(BossSpellUse use)
{
    switch (use)
    {
    case SPELL_USE_ATTACK_LIGHT:
        return LightCasts[0];
    case SPELL_USE_ATTACK_MEDIUM:
        return PickOne(MediumCasts);
    case SPELL_USE_ATTACK_LARGE:
        return "MortarStart";
    case SPELL_USE_ATTACK_MULTI_SHOT:
        return PickOne(MultiShotCasts);
    case SPELL_USE_ATTACK_POTION:
        return "PotionThrowStart";
    default:
        return nullptr;
    }
}

// Sweeps the body box from half a width left of the point to half a width right of it. The test is
// made at BodyHeight above the point, so callers pass the spot for his feet.
bool IsSpotFree(const Vec3& point)
{
    constexpr Vec3 HalfWidth = { BodyWidth / 2, 0, 0 };
    return !IsBoxBlocked(point + BodyHeight - HalfWidth, point + BodyHeight + HalfWidth, BodyWidth,
                         BodyLength);
}

// Null when no cover has the centre of its present stage nearer than CoverRadius. It walks through
// all entity entries, a cost that PrepareSpell pays once on entering ATTACK_COVER.
const DestructableCover* FindCoverNear(const Vec3& point)
{
    const DestructableCover* nearest = nullptr;
    float distance = CoverRadius;
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
    {
        if (entry.m_subtype != DestructableCover::Kind)
            continue;
        const DestructableCover* const cover = static_cast<const DestructableCover*>(entry.m_pData);
        // Starting at CoverRadius makes one test serve as both limit and search for the nearest.
        // With centres at 2.5, 3.4 and 1.2, the first is taken, the second passed over and the
        // third returned.
        if (const float own = Distance(cover->GetStageCentre(cover->m_currentStage), point); own < distance)
        {
            nearest = cover;
            distance = own;
        }
    }
    return nearest;
}
}

// Hands the phase to the handler of the current state. States that differ only in detail share a
// handler, which looks at m_state again, so a new state needs its case here and often a branch
// there. A state without a case does nothing.
void ModeSevrineGorvathShared::RunState(BossPhase phase)
{
    switch (m_state)
    {
    case CHOOSE_SEQUENCE:
        return ChooseSequence(phase);
    case RUN_SEQUENCE:
        return RunSequence(phase);
    case FLITSTRIDE_FLY:
        return Fly(phase);
    case FLITSTRIDE_ATTACK:
        return FlyAndCast(phase);
    case FLITSTRIDE_SITE_TO_SITE:
    case FLITSTRIDE_FORWARD:
    case FLITSTRIDE_BACKWARD:
        return Hop(phase);
    case ATTACK:
    case ATTACK_LIGHT:
    case ATTACK_MEDIUM:
    case ATTACK_LARGE:
    case ATTACK_MULTI_1:
    case ATTACK_MULTI_2:
    case ATTACK_MULTI_3:
    case ATTACK_WALK:
    case ATTACK_POTION:
    case ATTACK_COVER:
        return Attack(phase);
    case TAUNT:
        return Taunt(phase);
    case BIG_HIT:
        return BigHit(phase);
    case SIDE_STEP:
    case SIDE_STEP_LEFT:
    case SIDE_STEP_LEFT_BIG:
    case SIDE_STEP_RIGHT:
    case SIDE_STEP_RIGHT_BIG:
        return SideStep(phase);
    case STRAFE:
        return Strafe(phase);
    case BLOCK:
        return Block(phase);
    case REPEL:
        return Repel(phase);
    case FALL:
        return Fall(phase);
    case HOP_OUT:
        return HopOut(phase);
    case HOP_MOVE:
        return HopMove(phase);
    case HOP_IN:
        return HopIn(phase);
    case QTE_CHOOSE:
        return ChooseQTE(phase);
    case QTE_OUT:
        return LeaveForQTE(phase);
    case QTE_IN:
        return AppearForQTE(phase);
    case QTE_SCENE:
        return PlayQTE(phase);
    case QTE_OUTCOME:
        return EndQTE(phase);
    }
}

// ---- What the states share

void ModeSevrineGorvathShared::Play(const char* animation)
{
    // Set anew each time because Fall turns the shared m_animate into a TIMED one; otherwise the
    // next taunt or step would inherit that.
    m_animate.m_kind = BehaviourBossAnimate::COUNTED;
    m_animate.m_pAnimation = animation;
    m_animate.m_cycles = 1;
    SetBody(&m_animate);
}

void ModeSevrineGorvathShared::ReturnWhenOver(const BossBehaviour& behaviour)
{
    if (IsOver(behaviour))
        Return();
}

// On true the state has already been changed by Gosub, so the caller has to return at once and
// leave its own behaviours alone. Repel finishes with EndSubMode, not Return, so the interrupted
// attack or taunt is not resumed from there.
bool ModeSevrineGorvathShared::CheckRepel()
{
    if (DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle) >= RepelDistance)
        return false;
    Gosub(REPEL);
    return true;
}

// Block and Repel call this on each update past their deadline, perhaps before the spell is cast
// or after it has gone, hence the test for a live one. The state itself ends later, when the
// behaviour is over.
void ModeSevrineGorvathShared::Drop(const BehaviourBossCastSpell& cast)
{
    if (cast.m_pSpell->GetLiveSpell())
        cast.m_pSpell->Cancel();
}

// ---- Dashes

void ModeSevrineGorvathShared::Fly(BossPhase phase)
{
    if (phase == BOSS_UPDATE)
        return ReturnWhenOver(m_arc);
    if (phase != BOSS_ENTER)
        return;
    SetBody(&m_arc);
    FaceHero();
    m_arc.m_destination = GetLocation();
    m_arc.m_pTakeOffAnimation = "FlitstrideOut";
    m_arc.m_pLandingAnimation = "FlitstrideIn";
    m_arc.m_takeOffAnimationSpeed = 1;
    // Without a region the box is not set here, and the flight uses what m_arc holds.
    if (const BaseRegion* const region = m_flyingRegion.Get())
        m_arc.m_box = region->GetBox();
    m_arc.m_maxHeight = m_arcHeight;
    m_arc.m_speed = RandFloat(m_minArcSpeed, m_maxArcSpeed);
}

void ModeSevrineGorvathShared::FlyAndCast(BossPhase phase)
{
    if (phase == BOSS_UPDATE)
        return ReturnWhenOver(m_flight);
    if (phase != BOSS_ENTER)
        return;
    SetBody(&m_flight);
    FaceHero();
    m_flight.m_pVanishAnimation = "FlitstrideOut";
    m_flight.m_pAppearAnimation = "WalkSpellCast";
    m_flight.m_finishMode = BehaviourBossFlitstrideFly::AT_ONCE;
    m_flight.SetDestination(GetLocation());
}

// Low and short, and only where there is room.
void ModeSevrineGorvathShared::Hop(BossPhase phase)
{
    constexpr float Height = 0.2f;
    constexpr float TangentLength = 0.5f;
    if (phase == BOSS_UPDATE)
        return ReturnWhenOver(m_arc);
    if (phase != BOSS_ENTER)
        return;
    Vec3 place;
    // The place is chosen before m_arc becomes the body behaviour, so a refused hop returns
    // without having disturbed what his body was doing.
    if (!ChooseHop(&place))
        return Return();
    SetBody(&m_arc);
    m_arc.m_destination = place;
    m_arc.m_scatter = 0;
    m_arc.m_pTakeOffAnimation = m_arc.m_pLandingAnimation = "Idle";
    m_arc.m_takeOffAnimationSpeed = 1;
    m_arc.m_startTangent = m_arc.m_endTangent = (GetLocation() - place).Normalized() * TangentLength;
    m_arc.m_maxHeight = Height;
}

// One random try for each hop. Sideways hops land 1 to 4 from GetLocation(); the others go 3 to 6
// along the line to the target, and the negative range of FLITSTRIDE_BACKWARD turns that line
// round, so a draw of -4 takes him 4 away from the hero.
bool ModeSevrineGorvathShared::ChooseHop(Vec3* out) const
{
    if (m_state == FLITSTRIDE_SITE_TO_SITE)
        return FindPlaceAround(GetLocation(), 1, 4, out);
    if (!(m_state == FLITSTRIDE_FORWARD ? FindPlaceAhead(3, 6, out) : FindPlaceAhead(-6, -3, out)))
        return false;
    // FindPlaceAhead moves him on a level line at his present height, so the height of the ground
    // at the new place has to be put in afterwards.
    out->y = GroundHeightAt(*out, m_pContext->m_pBoss->GetCell());
    return true;
}

// Turns a vector of random length by a random angle about the vertical, then tests that single
// place. On false *out holds the rejected place and must not be used.
bool ModeSevrineGorvathShared::FindPlaceAround(const Vec3& centre, float minRadius, float maxRadius,
                                               Vec3* out) const
{
    *out = centre + RotateAboutVertical({ 0, 0, RandFloat(minRadius, maxRadius) }, RandFloat(0, 2 * Pi));
    return HasClearLine(centre + RayHeight, *out + RayHeight) && IsSpotFree(*out);
}

// Also false when the target has no aim point, in which case *out is not written. Negative
// distances lead away from the target.
bool ModeSevrineGorvathShared::FindPlaceAhead(float minDistance, float maxDistance, Vec3* out) const
{
    Vec3 target;
    if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &target))
        return false;
    const Vec3 place = m_pContext->GetPosition();
    // Flattened before it is normalized, so a target higher or lower than he is does not shorten
    // the hop.
    const Vec3 way = Flattened(target - place).Normalized();
    *out = place + way * RandFloat(minDistance, maxDistance);
    return HasClearLine(place + RayHeight, *out + RayHeight) && IsSpotFree(*out);
}

// A hop is three states linked by SetState: he vanishes, is moved and appears. HopIn alone calls
// Return, so the caller gets control back after the whole chain.
void ModeSevrineGorvathShared::HopOut(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_vanish.m_pAnimation = "FlitstrideOut";
        SetBody(&m_vanish);
    }
    else if (phase == BOSS_UPDATE && IsOver(m_vanish))
        SetState(HOP_MOVE);
}

// Until there is a place for him.
void ModeSevrineGorvathShared::HopMove(BossPhase phase)
{
    // When ChooseLocation finds nothing the state stays as it is and asks again on the next
    // update. He has vanished by then, so he stays away until a place turns up.
    if (phase != BOSS_UPDATE || !ChooseLocation())
        return;
    m_pContext->m_pBoss->m_worldMatrix.SetTranslation(GetLocation());
    SetState(HOP_IN);
}

void ModeSevrineGorvathShared::HopIn(BossPhase phase)
{
    if (phase == BOSS_UPDATE)
        return ReturnWhenOver(m_appear);
    if (phase != BOSS_ENTER)
        return;
    m_appear.m_pAnimation = "FlitstrideIn";
    SetBody(&m_appear);
    FaceHero();
}

// ---- Attacks

void ModeSevrineGorvathShared::Attack(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        return StartAttack();
    // The repel comes before the block and the end of the cast: a hero who is too near interrupts
    // the attack in any case.
    if (phase != BOSS_UPDATE || CheckRepel())
        return;
    const bool isOver = IsOver(m_cast);
    IncomingSpell spell;
    // Gorvath alone breaks off a cast to block, and not for SPELL_IGNIVEX. An incoming spell wins
    // over a cast that ended in this same update.
    if (m_villain == GORVATH && m_pContext->FindIncomingSpell(&spell) && spell.m_type != SPELL_IGNIVEX)
        Gosub(BLOCK);
    else if (isOver)
        Return();
}

// Every refusal leads to Return, so an attack that cannot be made is skipped and the caller goes
// on.
void ModeSevrineGorvathShared::StartAttack()
{
    Vec3 target;
    if (!TargetMgr::GetTargetAimPoint(&m_pContext->m_target.m_handle, &target))
        return Return();
    const Vec3 chest = Lerp(m_pContext->GetPosition(), m_pContext->m_head.GetTranslation(), 0.5f);
    float room = 0;
    const bool isInSight = HasClearLine(target, chest, &room);
    // A hidden target is no reason to give up while there is room: at 7.9 he returns, at 8 he
    // casts all the same. PrepareSpell learns through isInSight that the target is hidden.
    if (!isInSight && room < RoomToCast)
        return Return();
    SetBehaviour(&m_cast, 2, 2);
    if (!PrepareSpell(target, isInSight))
        return Return();
    // For ATTACK_COVER, PrepareSpell has already turned him to the cover, and facing the hero
    // would undo that.
    if (m_state != ATTACK_COVER)
        FaceHero();
}

// Picks the spell, the animation and the aim for the current state. The animation is settled in
// two steps: first by the use of the spell drawn, then by the state, which may overrule it. False
// only when ATTACK_COVER finds no cover near the target.
bool ModeSevrineGorvathShared::PrepareSpell(const Vec3& target, bool isInSight)
{
    // Indexed by m_state - ATTACK, so the rows must keep the order of the states; the
    // static_assert below notices a missing row but not a swapped one.
    constexpr BossSpellUse Uses[] = {
        SPELL_USE_ANY_WEIGHTED,      // ATTACK
        SPELL_USE_ATTACK_LIGHT,      // ATTACK_LIGHT
        SPELL_USE_ATTACK_MEDIUM,     // ATTACK_MEDIUM
        SPELL_USE_ATTACK_LARGE,      // ATTACK_LARGE
        SPELL_USE_ATTACK_MULTI_SHOT, // ATTACK_MULTI_1
        SPELL_USE_ATTACK_MULTI_SHOT, // ATTACK_MULTI_2
        SPELL_USE_ATTACK_MULTI_SHOT, // ATTACK_MULTI_3
        SPELL_USE_ATTACK_LIGHT,      // ATTACK_WALK
        SPELL_USE_ATTACK_POTION,     // ATTACK_POTION
        SPELL_USE_ATTACK_LARGE,      // ATTACK_COVER
    };
    static_assert(std::size(Uses) == TAUNT - ATTACK);
    m_cast.SetUp(Uses[m_state - ATTACK], &m_spells, m_cast.m_pAnimation);
    // SPELL_USE_ANY_WEIGHTED can bring a spell of another use than the state names, so the use is
    // read from the chosen spell. When ChooseCast gives null, the animation passed to SetUp stays.
    if (const char* const cast = ChooseCast(m_cast.m_pSpell->m_use))
        m_cast.m_pAnimation = cast;
    m_cast.m_fromWand = m_state != ATTACK_POTION;

    const bool isInCover = m_pContext->m_playerInCover;
    const Vec3 way = target - m_pContext->GetPosition();
    switch (m_state)
    {
    case ATTACK_LIGHT:
        if (m_villain == GORVATH)
            m_cast.m_pAnimation = PickOne(LightCasts);
        break;
    case ATTACK_LARGE:
        if (m_villain == GORVATH && isInCover)
            m_cast.AimAt(target + WorldUp * RandFloat(0.35f, 0.55f)); // over the wall
        break;
    case ATTACK_MULTI_1:
    case ATTACK_MULTI_2:
    case ATTACK_MULTI_3:
        static_assert(std::size(MultiShotCasts) == ATTACK_WALK - ATTACK_MULTI_1);
        m_cast.m_pAnimation = MultiShotCasts[m_state - ATTACK_MULTI_1];
        break;
    case ATTACK_WALK:
        m_cast.m_pAnimation = "WalkSpellCast";
        break;
    case ATTACK_POTION:
        // The aim is moved 2 further along the level line from him to the target and 5.5 up, so
        // that the potion clears the cover. With the target in sight the normal aim is kept.
        if (isInCover && !isInSight)
            m_cast.AimAt(target + GetLevelDirection(way, {}) * 2 + WorldUp * 5.5f); // down behind it
        break;
    case ATTACK_COVER:
    {
        const DestructableCover* const cover = FindCoverNear(target);
        if (!cover)
            return false;
        m_cast.AimAt(cover->GetStageCentre(cover->m_currentStage));
        m_faceTarget.m_target = cover->m_handle;
        AddBehaviour(&m_faceTarget, 2, 0);
        break;
    }
    }
    return true;
}

// ---- Taunts and hits

void ModeSevrineGorvathShared::Taunt(BossPhase phase)
{
    constexpr const char* GorvathsTaunts[] = { "Taunt1", "Taunt2", "Taunt3" };
    constexpr const char* SevrinesTaunts[] = { "TauntKiss", "TauntLaugh" };
    if (phase == BOSS_ENTER)
    {
        m_pContext->m_lastHitSpell = -1;
        // m_tauntStingTried is set only after PlaySting has succeeded. Until then each of
        // Sevrine's taunts tries again, with SECOND_TAUNT once FIRST_TAUNT is marked in
        // m_stingsTried.
        const bool isScene = m_villain == SEVRINE && !m_tauntStingTried &&
                             PlaySting(m_stingsTried[FIRST_TAUNT] ? SECOND_TAUNT : FIRST_TAUNT);
        m_tauntStingTried |= isScene;
        // A null animation means that a sting plays in place of the taunt; the first update sees
        // it and returns.
        Play(isScene ? nullptr : m_villain == GORVATH ? PickOne(GorvathsTaunts) : PickOne(SevrinesTaunts));
    }
    if (phase != BOSS_UPDATE)
        return;
    if (!m_animate.m_pAnimation)
        Return();
    else if (CheckRepel())
        return;
    else if (IsHit())
        SetState(BIG_HIT);
    else
        ReturnWhenOver(m_animate);
}

void ModeSevrineGorvathShared::BigHit(BossPhase phase)
{
    if (phase == BOSS_ENTER)
        Play("GetHitBig");
    else if (phase == BOSS_UPDATE)
        ReturnWhenOver(m_animate);
}

// For good when he is beaten, else until he has rested. Who is beaten while he rests stays down as well.
void ModeSevrineGorvathShared::Fall(BossPhase phase)
{
    const float now = UnscaledNow();
    if (phase == BOSS_ENTER)
    {
        m_pContext->m_lastHitSpell = -1;
        // Reads the flag and clears it in one go, so that a later fall is a resting one unless
        // m_falls is set again.
        const bool isForGood = std::exchange(m_falls, false);
        Play(!isForGood && PlaySting(FIRST_HIT) ? "FallDownCycle" : "FallDownStart");
        if (isForGood)
            return;
        // Overrides what Play has just set: a resting fall lasts m_floorSeconds, while a fall for
        // good ends with its animation.
        m_animate.m_kind = BehaviourBossAnimate::TIMED;
        m_animate.m_seconds = m_floorSeconds;
        m_floorEnd = now + m_floorSeconds;
    }
    if (phase != BOSS_UPDATE)
        return;
    // TIMED marks the resting fall. In a fall for good m_floorEnd is not set, so it must not be
    // looked at.
    const bool isBeatenNow = m_animate.m_kind == BehaviourBossAnimate::TIMED && IsHit() && IsBeaten();
    if (isBeatenNow && now > m_floorEnd)
    {
        m_falls = true;
        SetState(FALL);
    }
    else if (isBeatenNow || IsOver(m_animate))
        EndSubMode();
}

// ---- Steps

void ModeSevrineGorvathShared::SideStep(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        const char* const step = ChooseSideStep();
        Play(step);
        // Play has already made m_animate the body behaviour with no animation. It is stopped here
        // so that the next update can find it over and return.
        if (!step)
            StopBehaviour(&m_animate);
    }
    else if (phase == BOSS_UPDATE)
        ReturnWhenOver(m_animate);
}

// Null when the step wanted is blocked; a draw does not fall back on the other side.
const char* ModeSevrineGorvathShared::ChooseSideStep() const
{
    static_assert(std::size(SideSteps) == STRAFE - SIDE_STEP_LEFT);
    constexpr int Share = 25; // of 100; where two meet, the second is tried after the first
    const Vec3 from = m_pContext->GetPosition() + BodyHeight;
    const Vec3 right = m_pContext->m_pBoss->m_worldMatrix.GetRow(0);
    const int draw = rand() % 101;
    for (int i = 0; i < std::ssize(SideSteps); ++i)
    {
        // The draw runs from 0 to 100 and both ends of a share belong to it. A draw of 60 allows
        // only row 2, "SideStepRight"; a draw of 50 tries row 1 and, if that is blocked, row 2. A
        // state that names its step ignores the draw.
        const bool isWanted = m_state == SIDE_STEP ? draw >= i * Share && draw <= (i + 1) * Share
                                                   : m_state == SIDE_STEP_LEFT + i;
        if (isWanted && !IsBoxBlocked(from, from + right * SideSteps[i].m_distance, BodyWidth, BodyLength))
            return SideSteps[i].m_pAnimation;
    }
    return nullptr;
}

// Two moves without a pause, within 2 of GetLocation(), while he keeps facing the hero.
void ModeSevrineGorvathShared::Strafe(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_moveAround.m_target = m_pContext->m_target.m_handle;
        m_moveAround.m_minWait = m_moveAround.m_maxWait = 0;
        m_moveAround.m_centre = GetLocation();
        m_moveAround.m_maxRadius = 2;
        m_moveAround.m_arrivalDistance = 0.5f;
        m_moveAround.m_movesLeft = 2;
        SetBehaviour(&m_moveAround, 1, 1);
        FaceHero();
    }
    else if (phase == BOSS_UPDATE)
        ReturnWhenOver(m_moveAround);
}

// ---- Shields. Each ends the sub-mode: the fight goes on with another sequence.

void ModeSevrineGorvathShared::Block(BossPhase phase)
{
    const float now = UnscaledNow();
    if (phase == BOSS_ENTER)
    {
        m_block.SetUp(SPELL_USE_DEFEND, &m_spells, "IntoBlock", false);
        SetBehaviour(&m_block, 3, 2);
        FaceHero();
        // Two deadlines: m_blockEnd is fixed, while m_safeEnd moves on as long as spells are
        // coming. With 5 and 1 seconds, a block begun at 0 and last threatened at 3 is dropped
        // just after 4; under steady fire it is dropped just after 5.
        m_blockEnd = now + m_blockSeconds;
        m_safeEnd = now + m_safeBlockSeconds;
    }
    if (phase != BOSS_UPDATE)
        return;
    // Read before Drop, so a shield dropped in this update ends the state in a later one at the
    // earliest.
    const bool isOver = IsOver(m_block);
    if (m_pContext->IsSpellIncoming())
        m_safeEnd = now + m_safeBlockSeconds;
    if (now > m_blockEnd || now > m_safeEnd)
        Drop(m_block);
    if (isOver)
        EndSubMode();
}

void ModeSevrineGorvathShared::Repel(BossPhase phase)
{
    const float now = ScaledNow();
    if (phase == BOSS_ENTER)
    {
        ClearBehaviours();
        FaceHero();
        m_repel.SetUp(SPELL_USE_REPEL, &m_spells, "IntoRepel", false);
        // The condition keeps the repel from beginning once the hero has moved off.
        AddBehaviour(&m_repel, 4, 2, [](const BossContext& context) { return context.IsTargetNear(); });
        m_pContext->SetAnimSpeed(RepelAnimationSpeed);
        m_repelEnd = now + LongestRepel;
        m_farRepelEnd = now + m_safeBlockSeconds;
    }
    // Also done on leaving, so that the faster animation does not outlast a repel that is cut
    // short from elsewhere.
    if (phase == BOSS_LEAVE)
        m_pContext->SetAnimSpeed(1);
    if (phase != BOSS_UPDATE)
        return;
    // The behaviours are advanced before the check below, so that IsBehaviourRunning tells the
    // result of this update.
    UpdateBehaviours();
    const bool isNear =
        DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle) < RepelDistance;
    // The distance is measured anew each time and picks the deadline. With m_safeBlockSeconds at
    // 1.5, a repel begun at 10 may last until 14 while the hero is near; if he steps back at 12,
    // it is dropped at once, as 11.5 has passed.
    if (now > (isNear ? m_repelEnd : m_farRepelEnd))
        Drop(m_repel);
    if (!IsBehaviourRunning(&m_repel)) // it is over, or the hero has gone before it began
    {
        m_wasHit = true;
        m_pContext->SetAnimSpeed(1);
        EndSubMode();
    }
}

// ---- Quick-time events

void ModeSevrineGorvathShared::ChooseQTE(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return;
    // The place chosen here is used by all the later QTE states without a null check, so they must
    // be entered through this one.
    m_pQTE = m_qtePlaces.FindFree();
    if (m_pQTE)
        SetState(QTE_OUT);
    else
        EndSubMode();
}

void ModeSevrineGorvathShared::LeaveForQTE(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_vanish.m_pAnimation = "FlitstrideOut";
        SetBody(&m_vanish);
    }
    else if (phase == BOSS_UPDATE && IsOver(m_vanish))
        SetState(QTE_IN);
}

void ModeSevrineGorvathShared::AppearForQTE(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_pContext->m_pBoss->m_worldMatrix.SetTranslation(m_pQTE->m_position);
        SetBody(&m_appear);
        FaceHero();
    }
    else if (phase == BOSS_UPDATE && IsOver(m_appear))
        SetState(QTE_SCENE);
}

void ModeSevrineGorvathShared::PlayQTE(BossPhase phase)
{
    if (phase == BOSS_ENTER)
    {
        m_scene.m_pMovie = m_pQTE->m_pMovie;
        SetBehaviour(&m_scene, 2, 2);
    }
    // Marked on leaving, whatever the outcome was, so a scene that is cut short uses up its place
    // too.
    if (phase == BOSS_LEAVE)
        m_pQTE->m_isUsed = true;
    if (phase != BOSS_UPDATE)
        return;
    // The outcome is asked for before the end of the scene. With an outcome movie the damage waits
    // for EndQTE; without one it is dealt as soon as the scene is over. Each path deals it once.
    if (const char* const movie = m_qteDamage.TakeOutcome(*m_pQTE))
    {
        m_scene.PlayNext(movie);
        SetState(QTE_OUTCOME);
    }
    else if (IsOver(m_scene))
    {
        m_qteDamage.Deal(*m_pContext->m_pBoss);
        EndSubMode();
    }
}

void ModeSevrineGorvathShared::EndQTE(BossPhase phase)
{
    if (phase != BOSS_UPDATE || !IsOver(m_scene))
        return;
    m_qteDamage.Deal(*m_pContext->m_pBoss);
    EndSubMode();
}
