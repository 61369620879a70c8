/*
 * Plans, throws and flies the boss's missiles in a fixed set of slots. A slot goes from None to
 * Planned in PlanVolley, to Flying in Throw, and back to None when the missile bursts, arrives or
 * is cleared. The curve is made in two parts: planning sets its inner control points, and the
 * throw sets its ends.
 */
#include "WandDuelMissiles.h"

#include "Audio/AudioManager.h"
#include "BossBattles/BossEntity.h"
#include "BossBattles/src/BossContext.h"
#include "Camera/CameraMgr.h"
#include "Entity/GameEffect.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/Player.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float FlightSeconds = 5;
constexpr float SafeShare = 0.2f; // of the flight, in which nothing destroys it
constexpr float TouchingPixels = 40;
constexpr float LeastHeight = 0.4f; // above the boss
constexpr float ShareOfWay = 0.33f; // from one point of the curve to the next

bool IsTouchedOnScreen(const Vec3& missile, const Vec3& ball)
{
    Vec3 there;
    Vec3 here;
    return CameraMgr::ProjectToScreen(missile, &there) && CameraMgr::ProjectToScreen(ball, &here) &&
           std::hypot(there.x - here.x, there.y - here.y) < TouchingPixels;
}
}

void WandDuelMissiles::Missile::Launch(const Matrix44& wandTip, const Vec3& target)
{
    m_effect = GameEffect::Play(LevelMgr::FindActiveNamedData("VFX_Missile"), wandTip);
    // Without an effect the slot is given up, and the missile counts neither as destroyed nor as
    // arrived.
    m_state = m_effect.IsNone() ? None : Flying;
    if (m_state == None)
        return;
    m_way.m_start = wandTip.GetTranslation();
    m_way.m_end = target;
    AK::SoundEngine::RegisterGameObj(m_effect.m_id, "Missile");
    AudioManager::SetPosition({ 0, 0, 1 }, m_way.m_start, m_effect.m_id);
    AudioManager::PostEventByName("LinkedWands_Attack", m_effect.m_id);
}

void WandDuelMissiles::Missile::End(const char* sound)
{
    // Only a flying missile owns a sound object and an effect. A planned one is just forgotten.
    if (m_state == Flying)
    {
        if (sound)
            AudioManager::PostEventByName(sound, m_effect.m_id);
        AK::SoundEngine::UnregisterGameObj(m_effect.m_id);
        GameEffect::Fade(&m_effect);
    }
    *this = {};
}

// The count is that of the slots looked at and must not exceed their number. With a count of 3 and
// the first slot still flying, two new missiles are planned.
void WandDuelMissiles::PlanVolley(const BossContext& context, const Player& hero, int count, float nearest,
                                  float farthest)
{
    const Matrix44& boss = context.m_pBoss->m_worldMatrix;
    const float step = ShareOfWay * Distance(context.GetPosition(), hero.GetPosition());
    for (int i = 0; i < count; ++i)
    {
        Missile& missile = m_missiles[i];
        if (missile.m_state == Missile::Flying)
            continue;
        const float side = RandFloat(nearest, farthest) * (RandChance(0.5f) ? 1 : -1);
        // At a distance of 10 the step is 3.3, so the control points lie 3.3 and 6.6 in front of
        // the boss, both equally far to the side.
        missile.m_way.m_startControl = boss.TransformPoint({ side, RandFloat(LeastHeight, farthest), step });
        missile.m_way.m_endControl = missile.m_way.m_startControl + boss.GetRow(2) * step;
        missile.m_state = Missile::Planned;
    }
}

void WandDuelMissiles::Throw(BossContext& context, const Player& hero)
{
    const auto next = std::ranges::find(m_missiles, Missile::Planned, &Missile::m_state);
    if (next == m_missiles.end())
        return;
    context.SetAnimFlag("bFlick");
    // The event is consumed because it counts for a tenth of a second, and merely asking for it
    // would launch another planned missile in the next frame.
    if (context.ConsumeAnimEvent("WandFlick"))
        next->Launch(context.m_wandTip, hero.m_headPosition);
}

WandDuelMissiles::Result WandDuelMissiles::Fly(const Vec3& ball)
{
    Result result = {};
    for (Missile& missile : m_missiles)
    {
        if (missile.m_state != Missile::Flying)
            continue;
        // A scaled step of 0.05 seconds adds 0.01, so a missile can be destroyed after one second,
        // at 0.2, and arrives after five.
        missile.m_u = std::min(missile.m_u + g_gameClock.m_scaledStepSeconds / FlightSeconds, 1.0f);
        const Vec3 place = missile.m_way.GetPoint(missile.m_u);
        GameEffect::Place(missile.m_effect, MakeTranslation(place));
        AudioManager::SetPosition({ 0, 0, 1 }, place, missile.m_effect.m_id);

        const bool isDestroyed = missile.m_u >= SafeShare && IsTouchedOnScreen(place, ball);
        if (!isDestroyed && missile.m_u < 1)
            continue;
        ++(isDestroyed ? result.m_destroyed : result.m_arrived);
        missile.End(isDestroyed ? "LinkedWands_Impact2" : "LinkedWands_Impact");
        GameEffect::Play(LevelMgr::FindActiveNamedData("VFX_MissileExplosion"), MakeTranslation(place));
    }
    return result;
}

void WandDuelMissiles::Clear()
{
    for (Missile& missile : m_missiles)
        missile.End();
}
