/*
 * Keeps one effect at the chosen place on the boss and swaps it whenever m_effectName differs from
 * the name being played. Update works out the place, fades the old effect and plays the new one if
 * needed, then hands the living effect its blend and transform.
 */
#include "BehaviourBossGlowWand.h"

#include "Entity/GameEffect.h"
#include "GameUtils/GameGeometry.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"

#include <algorithm>

namespace
{
constexpr float BodyHeight = 1;
constexpr float FeetDepth = 0.2f;
constexpr float ShareToHero = 0.1f;
constexpr float FarthestToHero = 1;
}

void BehaviourBossGlowWand::Enter()
{
    m_currentName = {};
}

void BehaviourBossGlowWand::Exit()
{
    GameEffect::Fade(&m_effect);
    // The wanted name goes too, so it must be set again before another run shows anything.
    m_effectName = m_currentName = {};
}

bool BehaviourBossGlowWand::Update(BossPhase phase)
{
    if (phase != BOSS_UPDATE)
        return true;
    const Matrix44 place = MakeTranslation(GetPlace());
    if (m_effectName != m_currentName)
    {
        GameEffect::Fade(&m_effect);
        m_currentName = m_effectName;
        if (!m_effectName.IsNone())
            m_effect = GameEffect::Play(LevelMgr::FindActiveNamedData(m_effectName), place);
        // The new effect has not been given a blend yet; zero here makes any other m_blend reach
        // it below.
        m_currentBlend = 0;
    }
    if (GameEffect* const effect = EntityRef<GameEffect>(m_effect).Get())
    {
        if (m_blend != m_currentBlend)
            effect->SetBlend(m_currentBlend = m_blend);
        effect->SetTransform(place);
    }
    return true;
}

Vec3 BehaviourBossGlowWand::GetPlace() const
{
    if (m_place == WAND_TIP)
        return m_pContext->m_wandTip.GetTranslation();
    if (m_place == BODY)
        return m_pContext->GetPosition() + WorldUp * BodyHeight;
    const Vec3 feet = m_pContext->GetPosition() - WorldUp * FeetDepth;
    const Matrix44* const hero = GetPlayerMatrix(PlayerMgr::GetContext());
    if (!hero || hero->GetTranslation() == feet)
        return feet;
    Vec3 way = hero->GetTranslation() - feet;
    const float distance = way.Normalize();
    // A tenth of the way, but at most 1: a hero 5 away gives 0.5, one 30 away gives 1.
    return feet + way * std::min(ShareToHero * distance, FarthestToHero);
}
