/*
 * Runs a boss as a state machine with four states: idle, noticing, repelling and shielding. Enter
 * loads distances, animation names and spells, then starts in Idle. On BOSS_UPDATE the tracking
 * and the current behaviours run first, and UpdateState then picks the next state from the hero's
 * distance and incoming spells. Both casting states share one cast behaviour and give way to
 * Noticing when it finishes.
 */
#include "BossBattles/FightGeometry.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossHeadTracking.h"
#include "BossModes.h"
#include "GameSys/GameTimer.h"

namespace
{
constexpr float Cone = 20;      // to either side, in which he lets the hero move
constexpr float NoticeEdge = 1; // beyond which he loses interest again
constexpr float ShieldSeconds = 2;

// He guards a way out: his eyes follow the hero, whom he throws back when he comes too near. He shields
// himself from spells.
class ModeBlockExit : public BossMode
{
public:
    const char* GetName() const override { return "BlockExit"; }

    void Enter(const BossSettings& settings) override
    {
        for (BossBehaviour* const behaviour :
             std::initializer_list<BossBehaviour*>{ &m_face, &m_cast, &m_head })
            behaviour->Init(m_pContext);
        m_spells.Read(settings);
        m_castDistance = settings.GetFloat("CastProximity");
        m_pCastAnimation = settings.GetText("CastAnimation");
        m_noticeDistance = settings.GetFloat("NoticeProximity");
        m_pNoticeAnimation = settings.GetText("NoticeAnimation");
        m_pIdleAnimation = settings.GetText("IdleAnimation");
        m_pContext->m_incomingSpellRadius = settings.GetFloat("AegiscaRadius");
        m_turnsBody = settings.GetInt("TrackPlayer") != 0;
        m_face.SetConeAngle(Cone);
        m_face.Enter();
        m_head.Enter();
        m_state = Idle;
        // This runs EnterState at once, so the animation names and spells must be read and the
        // state set before it.
        Update(BOSS_ENTER);
    }

    void Update(BossPhase phase) override
    {
        if (phase == BOSS_ENTER)
            EnterState();
        if (phase != BOSS_UPDATE)
            return;
        m_head.Update(phase);
        if (m_turnsBody)
            m_face.Update(phase);
        UpdateBehaviours();
        UpdateState(DistanceToTarget(m_pContext->GetPosition(), m_pContext->m_target.m_handle));
    }

    void Exit() override
    {
        // The speed goes back to 1 because EnterState may have left a random one behind.
        m_head.Exit();
        m_pContext->SetAnimSpeed(1);
    }

private:
    enum
    {
        Repelling,
        Noticing,
        Idle,
        Shielding,
    };

    // Idle and Noticing draw a random animation speed between 0.9 and about 1.11. Shielding
    // returns early and so skips the motion blend at the end, while Repelling reaches it and gets
    // the idle animation.
    void EnterState()
    {
        ClearBehaviours();
        m_timer = UnscaledNow();
        if (m_state == Repelling)
            Cast(SPELL_USE_REPEL, m_pCastAnimation, 4);
        else if (m_state == Shielding)
        {
            Cast(SPELL_USE_DEFEND, "IntoAegiscaCast", 3);
            m_timer += ShieldSeconds;
            return;
        }
        else
            m_pContext->SetAnimSpeed(RandFloat(0.9f, 1 / 0.9f));
        m_pContext->BlendToState(BOSS_LAYER_MOTION,
                                 m_state == Noticing ? m_pNoticeAnimation : m_pIdleAnimation);
    }

    void UpdateState(float distance)
    {
        const float now = UnscaledNow();
        const bool isNear = distance < m_castDistance;
        if (m_state == Repelling || m_state == Shielding)
        {
            // This is tested first, so a finished cast leads to Noticing even if the hero is far
            // away; Idle can follow from there.
            if (IsBehaviourFinished(&m_cast))
                return SetState(Noticing);
            // A repel runs until its cast finishes, whereas a shield can be cut short by a repel
            // below.
            if (m_state == Repelling)
                return;
            if (isNear && m_spells.Choose(SPELL_USE_REPEL))
                return SetState(Repelling);
            if (distance < m_noticeDistance || m_pContext->IsSpellIncoming())
            {
                // Each update with the hero in range or a spell incoming moves the end to two
                // seconds from now, so the shield is released only after two quiet seconds.
                m_timer = now + ShieldSeconds;
                m_cast.Recharge();
            }
            if (now > m_timer)
                m_pContext->SetAnimFlag("bStopChargeCycle"); // he lets the shield go
            return;
        }
        // Only Idle and Noticing get this far. The order sets what wins: a shield against an
        // incoming spell, then a repel at close range, then a shield at close range if no repel
        // can be chosen.
        const bool canShield = m_spells.Choose(SPELL_USE_DEFEND);
        if (canShield && m_pContext->IsSpellIncoming())
            return SetState(Shielding);
        if (isNear && m_spells.Choose(SPELL_USE_REPEL))
            return SetState(Repelling);
        if (isNear && canShield)
            return SetState(Shielding);
        if (m_state == Idle)
        {
            // With a notice distance of 10 he notices the hero below 10 but keeps his interest up
            // to 11, so a hero hovering at the edge doesn't make him flicker between states.
            // Beyond 11 he turns idle once the last two to three second delay has run out.
            if (!isNear && distance < m_noticeDistance)
                SetState(Noticing);
        }
        else if (distance < m_noticeDistance + NoticeEdge)
            m_timer = now + RandFloat(2, 3);
        else if (now > m_timer)
            SetState(Idle);
    }

    void Cast(BossSpellUse use, const char* animation, float priority)
    {
        m_cast.SetSpell(use, &m_spells, m_pContext->m_target.m_handle);
        m_cast.m_pAnimation = animation;
        SetBehaviour(&m_cast, priority, 2);
    }

    BehaviourBossFacePlayer m_face;
    BehaviourBossHeadTracking m_head;
    BehaviourBossCastSpell m_cast;
    SpellSettingsSet m_spells;
    const char* m_pIdleAnimation = nullptr;
    const char* m_pNoticeAnimation = nullptr;
    const char* m_pCastAnimation = nullptr;
    float m_castDistance = 0;
    float m_noticeDistance = 0;
    // While shielding, when the shield may drop; while noticing, when he loses interest.
    float m_timer = 0;        // on the game clock, unscaled
    bool m_turnsBody = false; // else only his head
};
}

BossMode* BossModes::MakeBlockExit()
{
    return Make<ModeBlockExit>();
}
