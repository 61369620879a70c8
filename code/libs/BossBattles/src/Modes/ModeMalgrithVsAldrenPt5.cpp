#include "BossBattles/src/Behaviours/BehaviourBossWandDuel.h"
#include "BossModes.h"

namespace
{
// The end of the last duel: wand against wand, also while a timeline has him.
class ModeMalgrithVsAldrenPt5 : public BossMode
{
public:
    const char* GetName() const override { return "MalgrithVsAldrenPt5"; }

    void Enter(const BossSettings& settings) override
    {
        m_duel.Init(m_pContext);
        m_duel.ReadSettings(settings);
        SetBehaviour(&m_duel, 2, 1);
    }
    void Update(BossPhase phase) override
    {
        if (phase == BOSS_UPDATE)
            UpdateBehaviours();
    }
    void UpdateStandalone(BossPhase phase) override { Update(phase); }

private:
    BehaviourBossWandDuel m_duel;
};
}

BossMode* BossModes::MakeMalgrithVsAldrenPt5()
{
    return Make<ModeMalgrithVsAldrenPt5>();
}
