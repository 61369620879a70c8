/*
 * Holds a boss in the idle locomotion while two glow behaviours run side by side. Enter starts
 * both and then fills in their effect names, and each later phase goes to both alike.
 */
#include "BossBattles/src/Behaviours/BehaviourBossGlowWand.h"
#include "BossModes.h"

namespace
{
// He stands, with an effect at his feet and one on his wand if the script names them.
class ModeBossIdle : public BossMode
{
public:
    const char* GetName() const override { return "Idle"; }

    void Enter(const BossSettings& settings) override
    {
        m_pContext->m_locomotion = BOSS_IDLE;
        for (BehaviourBossGlowWand* const glow : { &m_feetGlow, &m_wandGlow })
        {
            glow->Init(m_pContext);
            glow->Enter();
        }
        // Place and blend are set for the feet only; the wand glow keeps its defaults.
        m_feetGlow.m_place = BehaviourBossGlowWand::FEET;
        m_feetGlow.m_blend = 1;
        // Without any elements in the settings the effect names stay as they were, though both
        // glows have already been entered.
        if (settings.m_elements.empty())
            return;
        m_feetGlow.m_effectName = settings.GetText("FeetVFX");
        m_wandGlow.m_effectName = settings.GetText("WandVFX");
    }

    void Update(BossPhase phase) override
    {
        m_feetGlow.Update(phase);
        m_wandGlow.Update(phase);
    }

    void UpdateStandalone(BossPhase phase) override { Update(phase); }

    void Exit() override
    {
        m_feetGlow.Exit();
        m_wandGlow.Exit();
    }

private:
    BehaviourBossGlowWand m_feetGlow;
    BehaviourBossGlowWand m_wandGlow;
};
}

BossMode* BossModes::MakeIdle()
{
    return Make<ModeBossIdle>();
}
