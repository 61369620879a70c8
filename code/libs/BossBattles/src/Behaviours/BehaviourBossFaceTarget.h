/*
 * Points the boss's facing at m_target on each update, and leaves it alone when the handle is
 * empty or has no entry.
 */
#pragma once

#include "BossBattles/src/BossMode.h"

// He faces an entity, wherever it goes. It never finishes.
class BehaviourBossFaceTarget : public BossBehaviour
{
public:
    void Enter() override {}
    void Exit() override {}
    bool Update(BossPhase phase) override
    {
        const GDBEntry* const entry = m_target.IsNone() ? nullptr : GameDB::GetEntry(&m_target);
        if (phase != BOSS_UPDATE || !entry)
            return true;
        const Vec3 way = entry->m_transform.GetTranslation() - m_pContext->GetPosition();
        // Closer than about 0.32 he keeps his facing, as small moves would swing the direction
        // widely.
        if (way.LengthSquared() > 0.1f)
            m_pContext->m_facing = way.Normalized();
        return true;
    }

    GDBHandle m_target;
};
