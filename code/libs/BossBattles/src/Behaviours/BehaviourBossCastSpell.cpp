/*
 * Turns the events of an animation into the life of a spell: create, hold, aim, launch, cancel.
 * SetSpell or SetUp must come before Enter, which starts the charge and the animation. Each update
 * then handles creation, release and the end in that order, and returns false once the cast is
 * over. Between them, m_isHeld tells whether a release needs a new spell, and m_castsMade when the
 * limit is reached.
 */
#include "BehaviourBossCastSpell.h"

#include "GameSys/GameTimer.h"
#include "Spells/LiveSpell.h"

#include <cfloat>
#include <cstdlib>
#include <utility>

namespace
{
constexpr float FanStep = 0.25f;
constexpr int LastCasts = 5; // from which on the animation is told that the end is near
}

void BehaviourBossCastSpell::Init(BossContext* context)
{
    BossBehaviour::Init(context);
    m_kind = CYCLE;
    m_pAnimation = "IntoCast";
    m_layer = BOSS_LAYER_SPELL_CAST;
    m_fromWand = m_mayRelease = true;
    m_maxCasts = -1;
    m_fanHalfWidth = 0.5f;
    m_jitter = 0;
    m_pSpell = nullptr;
    m_aimsAtPosition = m_isFanned = false;
}

void BehaviourBossCastSpell::SetSpell(BossSpellUse use, SpellSettingsSet* set, const GDBHandle& target,
                                      const NameKey& name)
{
    m_target = target;
    m_pSpell = set->Choose(use, name);
    m_castsMade = 0;
    m_isFanned = m_aimsAtPosition = false;
    m_mayRelease = true;
    if (!m_pSpell)
        FATAL("Missing spell");
}

void BehaviourBossCastSpell::SetUp(BossSpellUse use, SpellSettingsSet* set, const char* animation,
                                   bool mayRelease)
{
    SetSpell(use, set, m_pContext->m_target.m_handle);
    m_pAnimation = animation;
    m_layer = BOSS_LAYER_MOTION;
    // This must follow SetSpell, which would switch it back on.
    m_mayRelease = mayRelease;
}

void BehaviourBossCastSpell::StartFan()
{
    m_isFanned = true;
    m_fanPosition = RandFloat(0, FanStep);
    if (RandChance(0.5f))
        m_fanPosition = 1 - m_fanPosition;
}

void BehaviourBossCastSpell::AimAt(const Vec3& point)
{
    m_aimPosition = point;
    m_aimsAtPosition = true;
}

float BehaviourBossCastSpell::GetChargeEnd() const
{
    return g_gameClock.m_totalSeconds + m_pSpell->m_chargeTime;
}

void BehaviourBossCastSpell::Enter()
{
    m_state = m_kind;
    Update(BOSS_ENTER);
    m_castsMade = 0;
    m_isHeld = m_hasCreated = false;
    if (m_layer != BOSS_LAYER_MOTION)
        m_pContext->FadeLayer(m_layer, 1, 0.4f);
    // Events left by an earlier animation could otherwise create or release a spell in the first
    // update.
    m_pContext->ClearAnimEvents();
}

void BehaviourBossCastSpell::Exit()
{
    Update(BOSS_LEAVE);
    if (m_layer != BOSS_LAYER_MOTION)
        m_pContext->FadeLayer(m_layer, 0, 0.07f);
}

bool BehaviourBossCastSpell::Update(BossPhase phase)
{
    if (!m_pSpell)
        return false;
    if (phase == BOSS_ENTER)
    {
        Recharge();
        m_pContext->BlendToState(m_layer, m_pAnimation);
    }
    if (phase == BOSS_LEAVE)
        m_pSpell->Cancel();
    if (phase != BOSS_UPDATE)
        return true;

    // The animation is let out of its charging loop when the time is up, or early when the held
    // spell is no longer live.
    if (g_gameClock.m_totalSeconds > m_chargeEnd || (m_isHeld && !m_pSpell->GetLiveSpell()))
        m_pContext->SetAnimFlag("bStopChargeCycle");
    // Creation goes first, so that a "Create" and a "Release" in the same update launch the spell
    // just made. A SINGLE cast never looks for a release.
    if (!UpdateCreation() || (m_state == CYCLE && !UpdateRelease()))
        return false;
    if (m_pContext->ConsumeAnimEvent("DestroySpell") && std::exchange(m_isHeld, false))
        m_pSpell->Cancel();
    if (m_pContext->ConsumeAnimEvent("CastFinished"))
        return false;
    if (m_state == CYCLE && m_pContext->ConsumeAnimEvent("CastResetFan"))
    {
        m_isFanned = true;
        m_fanPosition = 0;
    }
    // With a limit of 8 the flag is raised from 4 to 7 casts made; at 8 "bStopCycle" takes over.
    if (m_state == CYCLE && m_maxCasts != -1 && m_castsMade != m_maxCasts &&
        m_castsMade > m_maxCasts - LastCasts)
        m_pContext->SetAnimFlag("bStopSoon");
    if (IsCycleOver())
        m_pContext->SetAnimFlag("bStopCycle");
    return true;
}

// Both are false when there is nothing to aim at, and the cast ends.
bool BehaviourBossCastSpell::UpdateCreation()
{
    // One creation a run: later events of this kind are consumed and ignored, even after the spell
    // has been let go.
    if (!m_pContext->ConsumeAnimEvent("Create") || m_hasCreated)
        return true;
    m_hasCreated = m_isHeld = CreateSpell();
    return m_isHeld;
}

bool BehaviourBossCastSpell::UpdateRelease()
{
    if (!m_mayRelease ||
        !(m_pContext->ConsumeAnimEvent("Release") || m_pContext->ConsumeAnimEvent("CreateAndRelease")))
        return true;
    if (m_maxCasts == -1 || m_castsMade < m_maxCasts)
    {
        if (m_isHeld)
            ReAimHeldSpell();
        else if (!CreateSpell())
            return false;
        m_pSpell->Launch();
        m_isHeld = false;
    }
    ++m_castsMade;
    return true;
}

// Also keeps the spell going.
bool BehaviourBossCastSpell::IsCycleOver()
{
    // Sustain stands before m_isHeld so that it is called also when nothing is held. It is skipped
    // once a created spell is no longer live.
    return (m_hasCreated && !m_pSpell->GetLiveSpell()) || (!m_pSpell->Sustain(*m_pContext) && m_isHeld) ||
           (m_state == CYCLE && m_maxCasts != -1 && m_castsMade >= m_maxCasts);
}

bool BehaviourBossCastSpell::ComputeAim(Vec3* aimPoint, Vec3* direction)
{
    if (m_aimsAtPosition)
        *aimPoint = m_aimPosition;
    else if (!TargetMgr::GetTargetAimPoint(&m_target, aimPoint))
        return false;

    const Vec3 hand = (m_fromWand ? m_pContext->m_wandTip : m_pContext->m_leftHand).GetTranslation();
    SpreadAim(aimPoint, hand);
    const TargetTrack& track = m_pContext->m_target;
    // The velocity at hand is that of the boss's own target, so only for it is the shot led.
    // Otherwise, or when the prediction fails, it goes straight at the spread point.
    if (!m_aimsAtPosition && m_target.m_id == track.m_handle.m_id &&
        AimPredict(hand, *aimPoint, track.m_velocity, m_pSpell->GetSpeed(), m_pSpell->GetAcceleration(),
                   direction))
        return true;
    *direction = *aimPoint - hand;
    if (!direction->IsZero())
        direction->Normalize();
    return true;
}

void BehaviourBossCastSpell::SpreadAim(Vec3* aimPoint, const Vec3& hand)
{
    if (m_isFanned)
    {
        const Vec3 way = *aimPoint - hand;
        // Sideways on the level: with a half width of 0.5, positions 0, 0.25, 0.5, 0.75 and 1
        // shift the aim by -0.5, -0.25, 0, 0.25 and 0.5.
        if (way.LengthSquared() >= FLT_MIN)
            *aimPoint += Vec3{ way.z, 0, -way.x }.Normalized() * (m_fanHalfWidth * (2 * m_fanPosition - 1));
        m_fanPosition += FanStep;
        return;
    }
    const float jitter = std::exchange(m_jitter, 0.0f);
    if (jitter != 0)
        for (int axis = 0; axis < 3; ++axis)
            (*aimPoint)[axis] += rand() % 2 == 0 ? jitter : -jitter;
}

bool BehaviourBossCastSpell::CreateSpell()
{
    Vec3 aimPoint;
    Vec3 direction;
    if (!ComputeAim(&aimPoint, &direction))
        return false;
    m_pSpell->Cast(*m_pContext, direction, aimPoint);
    return true;
}

void BehaviourBossCastSpell::ReAimHeldSpell()
{
    Vec3 aimPoint;
    Vec3 direction;
    // The target may have moved since the spell was created. When no aim is found the spell is not
    // updated, but the caller still launches it.
    if (m_pSpell->GetLiveSpell() && ComputeAim(&aimPoint, &direction))
        m_pSpell->UpdateCast(*m_pContext, &direction, &aimPoint);
}
