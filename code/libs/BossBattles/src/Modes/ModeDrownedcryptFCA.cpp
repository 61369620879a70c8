/*
 * Sends a water effect after the hero along a spline, with the boss himself hidden and serving
 * only as the moving point. Enter sets up the pursuit and starts the effect in the CLOUD slot;
 * Pursue then moves that effect to his position in each step and goes to rest when the follower
 * has finished.
 */
#include "BossModes.h"
#include "ChaseMode.h"
#include "Entity/GameEffect.h"
#include "LevelMgr/LevelMgr.h"

namespace
{
constexpr float RestSeconds = 10;

// Water comes after the hero. At the end of the spline it rests.
class ModeDrownedcryptFCA : public PursuitMode
{
public:
    ModeDrownedcryptFCA() : PursuitMode("DrownedcryptFCA") {}
    const char* GetName() const override { return "DcyFCA"; }
    void HandleEvent(const EventRecord&) override {} // nothing holds it up

    void Enter(const BossSettings& settings) override
    {
        const EntityRef<BezierSpline> spline = FindSpline(settings);
        if (!spline.Get())
            FATAL("DrownedcryptFCA::Enter - No spline specified for Water VFX!\n");
        StartPursuit(settings, spline, "MaxVFXDistance");
        HideBody();
        m_speed = GetFloatByLevel(settings, "Speed");
        m_follower.m_acceleration = GetFloatByLevel(settings, "Acceleration");

        const char* const water = GetEffectName(settings, "WaterVFX");
        // Checked before PlayEffect, since with the body hidden there would be nothing to see
        // without the effect.
        if (!water || !LevelMgr::FindActiveNamedData(water))
            FATAL("DrownedcryptFCA::Enter - Can't find Water VFX %s!\n", water ? water : "");
        PlayEffect(CLOUD, water);
        if (GameEffect* const effect = GetEffect(CLOUD))
            effect->SetBlend(1);
        m_prompt.Start("CHP_4_M06B_HSTR", 0, 1);
    }

private:
    void Pursue() override
    {
        // When following fails, the effect and the pace stay as they were.
        if (!FollowHero())
            return;
        MoveEffect(CLOUD, m_pContext->GetPosition());
        SetPace(1);
        if (IsBehaviourFinished(&m_follower))
            Rest(RestSeconds);
    }
};
}

BossMode* BossModes::MakeDrownedcryptFCA()
{
    return Make<ModeDrownedcryptFCA>();
}
