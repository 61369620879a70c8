/*
 * Lets a fire pursue the hero along a spline, at a pace that falls as it takes damage. Enter
 * insists on a spline and a fire effect and starts the pursuit; Pursue then follows the hero,
 * lights the fire and keeps it aligned with the path.
 */
#include "BossModes.h"
#include "ChaseMode.h"
#include "Entity/GameEffect.h"

namespace
{
// Fire comes after the hero, who damps it with his spells.
class ModeWishingvaultFCA : public PursuitMode
{
public:
    ModeWishingvaultFCA() : PursuitMode("WishingvaultFCA") {}
    const char* GetName() const override { return "WVFCA"; }

    void Enter(const BossSettings& settings) override
    {
        const EntityRef<BezierSpline> spline = FindSpline(settings);
        if (!spline.Get())
            FATAL("WishingvaultFCA::Enter - No spline specified for fire VFX!\n");
        StartPursuit(settings, spline, "MaxVFXDistance");
        m_speed = GetFloatByLevel(settings, "Speed");
        m_follower.m_acceleration = GetFloatByLevel(settings, "Acceleration");
        m_recoveryRate = GetFloatByLevel(settings, "RecoveryRate");

        m_pFire = GetEffectName(settings, "FireVFX");
        if (!m_pFire)
            FATAL("WishingvaultFCA::Enter - No fire VFX specified!\n");
        PlayEffect(HERO_WAND, GetEffectName(settings, "WandVFX"));
        m_prompt.Start("CHP_4_M06B_RABF", 0, 1);
    }

private:
    void Pursue() override
    {
        if (!FollowHero())
            return;
        // The exchange empties the name, so the fire is lit and the body hidden just once, at the
        // first update in which FollowHero succeeds.
        if (const char* const fire = std::exchange(m_pFire, nullptr))
        {
            PlayEffect(CLOUD, fire);
            HideBody();
        }
        if (GameEffect* const effect = GetEffect(CLOUD))
            effect->SetMatrix(MakeFrame(m_pContext->m_splinePlace.m_tangent, m_pContext->GetPosition()));
        // No damage gives a pace of 1, and 100 brings it down to 0.
        SetPace((100 - m_damage) / 100);
    }

    const char* m_pFire = nullptr; // until it burns
};
}

BossMode* BossModes::MakeWishingvaultFCA()
{
    return Make<ModeWishingvaultFCA>();
}
