/*
 * Cycles a boss through three behaviours: appearing, walking and vanishing. BOSS_ENTER installs
 * the behaviour of the current state, and BOSS_UPDATE runs it and then checks whether to move on.
 */
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideIn.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideOut.h"
#include "BossBattles/src/Behaviours/BehaviourBossGoToLocation.h"
#include "BossModes.h"
#include "GameSys/GameTimer.h"

namespace
{
constexpr float WalkSeconds = 4;

// He appears, walks straight on for a while, and vanishes, again and again.
class ModeBossPatrol : public BossMode
{
public:
    const char* GetName() const override { return "Patrol"; }

    void Enter(const BossSettings&) override
    {
        m_walk.Init(m_pContext);
        m_appear.Init(m_pContext);
        m_vanish.Init(m_pContext);
        m_state = Appearing;
        Update(BOSS_ENTER);
    }

    void Update(BossPhase phase) override
    {
        // The order must match the enum below, since the state serves as the index.
        BossBehaviour* const behaviours[] = { &m_appear, &m_walk, &m_vanish };
        if (phase == BOSS_ENTER)
        {
            SetBehaviour(behaviours[m_state], 2, 1);
            // Set on entering any state, but read only while walking.
            m_walkEnd = UnscaledNow() + WalkSeconds;
        }
        if (phase != BOSS_UPDATE)
            return;
        UpdateBehaviours();
        // The walk ends by the clock, the other two when their behaviour finishes. After
        // Vanishing, (2 + 1) % 3 gives 0, which is Appearing again.
        if (m_state == Walking ? UnscaledNow() > m_walkEnd : IsBehaviourFinished(behaviours[m_state]))
            SetState((m_state + 1) % std::size(behaviours));
    }

private:
    enum
    {
        Appearing,
        Walking,
        Vanishing,
    };

    BehaviourBossFlitstrideIn m_appear;
    BehaviourBossGoToLocation m_walk;
    BehaviourBossFlitstrideOut m_vanish;
    float m_walkEnd = 0;
};
}

BossMode* BossModes::MakePatrol()
{
    return Make<ModeBossPatrol>();
}
