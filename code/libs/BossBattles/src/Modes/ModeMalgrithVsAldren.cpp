/*
 * Runs a chase in which a boss made of smoke follows the hero and slows as his damage mounts.
 * Enter reads the speeds and starts the effects, HandleEvent turns events into flags or damage,
 * and Pursue moves him and derives one pace from m_damage. That pace drives the tints, the trail's
 * blend and his speed, so look and movement agree. Once he is stopped, Pursue does nothing until
 * Enter clears the flag.
 */
#include "BossModes.h"
#include "ChaseMode.h"
#include "Entity/GameEffect.h"
#include "Region/EventRecord.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{
constexpr std::uint32_t White = 0xFFFFFF;
constexpr std::uint32_t HeroWandTint = 0x40000000 | White;
constexpr int BrightestFlicker = 32; // of 255

// He is pale while he is held up, and darkens as he gets faster.
constexpr Vec3 HeldColour = { 178, 255, 210 };
constexpr Vec3 FastColour = { 97, 160, 125 };
constexpr float HeldAlpha = 32;

// The pace is 1 at his usual speed, 0 when he is held up and 2 when nothing holds him.
std::uint32_t GetSmokeTint(float pace)
{
    // The tint is packed as alpha, red, green, blue from the top byte down. Pace 0 gives
    // 0x20B2FFD2, pace 1 gives 0xFFB2FFD2 and pace 2 gives 0xFF61A07D: alpha changes only up to 1,
    // colour only above it. Each channel must stay within 0 to 255, or it spills into its
    // neighbour.
    const Vec3 colour = Lerp(HeldColour, FastColour, std::max(pace - 1, 0.0f));
    const float alpha = std::lerp(HeldAlpha, 255.0f, std::min(pace, 1.0f));
    std::uint32_t tint = 0;
    for (const float channel : { alpha, colour.x, colour.y, colour.z })
        tint = tint << 8 | static_cast<std::uint32_t>(channel);
    return tint;
}

std::uint32_t GetHitsTint(float pace)
{
    // Only rolls of 0 to 32 out of 256 show, so the effect flickers faintly in about one call of
    // eight, and not at all above pace 1.
    const std::uint32_t alpha = rand() % 256;
    return pace <= 1 && alpha <= BrightestFlicker ? alpha << 24 | White : 0;
}

// Malgrith, a trail of smoke, chases the hero, who fights him off.
class ModeMalgrithVsAldren : public PursuitMode
{
public:
    ModeMalgrithVsAldren() : PursuitMode("MalgrithVsAldren") {}
    const char* GetName() const override { return "MalgrithVsAldren"; }

    void Enter(const BossSettings& settings) override
    {
        StartPursuit(settings, FindSpline(settings), "MaxMalgrithDistance");
        HideBody();
        m_follower.m_stopDistance = 0.5f;
        m_follower.m_acceleration = settings.GetFloat("Acceleration");
        m_speed = settings.GetFloat("Speed");
        // Gives pace 1 in the first Pursue, his usual speed.
        m_damage = 50;
        m_recoveryRate = settings.GetFloat("RecoveryRate");
        m_trailOffset = settings.GetFloat("TrailOffset");
        m_catchDistance = settings.GetFloat("CatchIdleDistance");
        m_isCatching = m_isStopped = false;

        const char* const trail = GetEffectName(settings, "TrailVFX");
        PlayEffect(CLOUD, trail);
        if (!GetEffect(CLOUD))
            FATAL("Trail VFX %s not found!\n", trail ? trail : "");
        PlayEffect(BOSS_WAND, GetEffectName(settings, "GrabVFX"));
        PlayEffect(HITS, GetEffectName(settings, "HitVFX"));
        PlayEffect(HERO_WAND, GetEffectName(settings, "WandVFX"));
        Tint(HERO_WAND, HeroWandTint);
        Tint(HITS, 0);
        m_prompt.Start("CHP_4_M06B_RABF2", 0, 1);
        m_prompt.m_acceptEither = true;
    }

    void HandleEvent(const EventRecord& event) override
    {
        if (event.m_action == "CatchAldren")
        {
            m_catchSpeed = event.m_value;
            m_isCatching = true;
            m_follower.m_stopDistance = m_catchDistance;
        }
        else if (event.m_action == "StopMalgrith")
        {
            m_isStopped = true;
            m_pContext->Hide(true); // now nothing of him is left in the way
        }
        else if (event.m_action == "MalgrithHit")
            TakeHit(event.m_value);
        else
            PursuitMode::HandleEvent(event);
    }

private:
    void Pursue() override
    {
        if (m_isStopped)
            return;
        FollowHero();
        const Vec3 position = m_pContext->GetPosition();
        // Damage 50 gives (100 - 50) / 50 = 1, damage 100 gives 0 and damage 0 gives 2.
        const float pace = (100 - m_damage) / 50;
        Tint(CLOUD, GetSmokeTint(pace));
        Tint(BOSS_WAND, GetSmokeTint(pace));
        Tint(HITS, GetHitsTint(pace));
        if (GameEffect* const trail = GetEffect(CLOUD))
            trail->SetBlend(pace);
        MoveEffect(CLOUD, position + WorldUp * m_trailOffset);
        MoveEffect(HITS, position);
        if (m_isCatching)
            m_isHit = false;
        SetPace(pace, m_isCatching ? m_catchSpeed : 0);
    }

    void Tint(EffectSlot slot, std::uint32_t colour) const
    {
        // A slot without an effect is passed over, so the wand and hit effects may be absent. The
        // trail may not: Enter stops with a fatal error.
        if (GameEffect* const effect = GetEffect(slot))
            effect->SetTint(colour);
    }

    float m_trailOffset = 0; // above his place
    float m_catchDistance = 0;
    float m_catchSpeed = 0;
    bool m_isCatching = false; // nothing holds him up below that speed any more
    bool m_isStopped = false;
};
}

BossMode* BossModes::MakeMalgrithVsAldren()
{
    return Make<ModeMalgrithVsAldren>();
}
