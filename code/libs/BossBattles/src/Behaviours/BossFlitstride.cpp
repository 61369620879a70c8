/*
 * Shared steps for vanishing, travelling and appearing, with the bookkeeping to undo them at any
 * moment. Flags remember whether he is hidden and off the ground, so Exit restores only what is
 * still outstanding. Each effect slot holds one effect, and a new one fades its predecessor.
 */
#include "BossFlitstride.h"

#include "Entity/GameEffect.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"

#include <utility>

void BossFlitstride::Exit()
{
    // The derived behaviour gets its leave phase first, while the effects and flags are still as
    // it left them.
    Update(BOSS_LEAVE);
    for (GDBHandle& effect : m_effects)
        GameEffect::Fade(&effect);
    ReturnToGround();
    if (m_hasHiddenHim)
        Appear();
}

void BossFlitstride::PlayEffect(EffectSlot slot, const char* name, const std::optional<Vec3>& position)
{
    const NamedData* const node = LevelMgr::FindActiveNamedData(name);
    EndEffect(slot);
    Matrix44 place = m_pContext->m_pBoss->m_worldMatrix;
    place.SetTranslation(position.value_or(place.GetTranslation()));
    if (node)
        m_effects[slot] =
            GameEffect::Play(LevelMgr::FindActiveNamedData(node->GetText("FlitstrideEffect")), place);
}

void BossFlitstride::PlaceEffect(EffectSlot slot, const Vec3& position)
{
    GameEffect::Place(m_effects[slot], MakeTranslation(position));
}

void BossFlitstride::EndEffect(EffectSlot slot)
{
    GameEffect::Fade(&m_effects[slot]);
}

bool BossFlitstride::IsEffectPlaying(EffectSlot slot) const
{
    return IsGameEffectPlaying(m_effects[slot]);
}

void BossFlitstride::MoveBoss(const Vec3& position)
{
    m_pContext->m_pBoss->m_worldMatrix.SetTranslation(position);
}

void BossFlitstride::Vanish(bool staysTargetable)
{
    m_hasHiddenHim = true;
    m_pContext->Hide(staysTargetable);
}

void BossFlitstride::Appear()
{
    m_hasHiddenHim = false;
    BossEntity& boss = *m_pContext->m_pBoss;
    // MoveBoss changes only the world matrix, so model and body are brought to his present place
    // before he is shown.
    boss.SetModelTransform(boss.GetDisplayMatrix());
    boss.UpdateCollisionBody();
    m_pContext->Show();
}

void BossFlitstride::LeaveGround()
{
    // A second call must not get past this: it would record the collision already switched off as
    // the state to restore.
    if (std::exchange(m_hasLeftGround, true))
        return;
    m_wasSolid = m_pContext->m_pBoss->m_snapToBody;
    m_pContext->m_pBoss->SetBodyCollision(false);
    m_pContext->LiftFeet();
}

void BossFlitstride::ReturnToGround()
{
    if (!std::exchange(m_hasLeftGround, false))
        return;
    m_pContext->m_pBoss->SetBodyCollision(m_wasSolid);
    m_pContext->LowerFeet();
}

bool BossFlitstride::Finish()
{
    // With the flag cleared, Exit no longer calls Appear, which is how he can stay hidden after
    // the end.
    m_hasHiddenHim = false;
    return false;
}
