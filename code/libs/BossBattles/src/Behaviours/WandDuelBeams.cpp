/*
 * Draws a duel's two beams and the ball at their meeting point by steering effects that are looked
 * up by name. Each beam lends its effect a pointer to a two-key path inside this object, so the
 * object must stay at its address from Start until End. In between, Place only rewrites the keys
 * and moves the balls and the sound. The sound object takes its id from the first ball, so the
 * balls must be found before it is registered.
 */
#include "WandDuelBeams.h"

#include "Audio/AudioManager.h"
#include "Base/CubicCurve.h"
#include "Vfx/VfxEffectHandle.h"

namespace
{
constexpr int LengthSteps = 30;

void StopForGood(const EntityRef<GameEffect>& reference)
{
    if (GameEffect* const effect = reference.Get())
        effect->Stop(true);
}

void StartAnew(const EntityRef<GameEffect>& reference)
{
    if (GameEffect* const effect = reference.Get(); effect && !effect->IsRunning())
        effect->Start();
}
}

// The particles' own thread would read the keys while they change: the effect is stepped with the frame.
void WandDuelBeams::Beam::Start(const char* name)
{
    m_effect = EntityRef<GameEffect>::Find(name);
    m_path = { m_keys, 2 };
    if (GameEffect* const effect = m_effect.Get())
    {
        effect->m_pProceduralCurve = &m_path;
        effect->Recreate();
        effect->KeepUpWithCamera();
        effect->Start();
    }
}

void WandDuelBeams::Beam::End()
{
    GameEffect* const effect = m_effect.Get();
    if (!effect)
        return;
    // The path lies in this object, so the effect and its handle must both let go of it. Clearing
    // only the effect's pointer would leave the handle with the old one.
    effect->m_pProceduralCurve = nullptr;
    if (VfxEffectHandle* const handle = effect->m_pEffect)
    {
        handle->m_flags &= ~VFX_SPLINE_PATH;
        handle->m_pPath = nullptr;
    }
    effect->Recreate();
    effect->Stop(true);
}

void WandDuelBeams::Beam::Place(const Vec3& start, const Vec3& startTangent, const Vec3& end,
                                const Vec3& endTangent)
{
    const float length =
        CubicCurve::FromTangents(start, startTangent, endTangent, end).EstimateLength(LengthSteps);
    // Both keys carry the length of the whole curve, estimated in 30 steps, and not their own
    // distance along it.
    m_keys[0] = { start, length, startTangent };
    m_keys[1] = { end, length, endTangent };
}

void WandDuelBeams::Start()
{
    m_heroBeam.Start("VFX_WandA");
    m_bossBeam.Start("VFX_WandB");
    m_balls[0] = EntityRef<GameEffect>::Find("VFX_CentralCore_Stage1");
    m_balls[1] = EntityRef<GameEffect>::Find("VFX_CentralCore_Stage2");
    m_ball = 0;
    StartAnew(m_balls[0]);
    AK::SoundEngine::RegisterGameObj(GetSoundObject(), "WandDuel");
    AudioManager::PostEventByName("LinkedWands_Loop", GetSoundObject());
}

void WandDuelBeams::End()
{
    // The stop event is posted to the sound object, so it has to come before that object is
    // unregistered.
    AudioManager::PostEventByName("LinkedWands_Loop_STOP", GetSoundObject());
    AK::SoundEngine::UnregisterGameObj(GetSoundObject());
    m_heroBeam.End();
    m_bossBeam.End();
    Stop();
}

void WandDuelBeams::Stop()
{
    for (const EntityRef<GameEffect>& effect :
         { m_heroBeam.m_effect, m_bossBeam.m_effect, m_balls[0], m_balls[1] })
        StopForGood(effect);
}

void WandDuelBeams::ChangeBall()
{
    StopForGood(m_balls[0]);
    StartAnew(m_balls[1]);
    // FollowBall asks the second ball from here on, while the sound object stays that of the
    // first. Start sets the index back to 0.
    m_ball = 1;
}

void WandDuelBeams::FollowBall(Vec3* point) const
{
    if (const GameEffect* const ball = m_balls[m_ball].Get(); ball && ball->IsRunning())
        ball->GetPosition(point);
}

void WandDuelBeams::Place(const WandBeam& hero, const WandBeam& boss, const Vec3& end)
{
    m_heroBeam.Place(hero.m_start, hero.m_startTangent, end, hero.m_endTangent);
    m_bossBeam.Place(boss.m_start, boss.m_startTangent, end, boss.m_endTangent);
    // The ball that is not shown moves too, so that ChangeBall starts the second one where the
    // first one was.
    for (const EntityRef<GameEffect>& ball : m_balls)
        if (GameEffect* const effect = ball.Get())
            effect->SetMatrix(MakeTranslation(end));
    AudioManager::SetPosition({ 0, 0, 1 }, end, GetSoundObject());
}

void WandDuelBeams::SetLook(float blend, std::uint32_t tint)
{
    for (const EntityRef<GameEffect>& ball : m_balls)
        if (GameEffect* const effect = ball.Get())
        {
            effect->SetBlend(blend);
            effect->SetTint(tint);
        }
}
