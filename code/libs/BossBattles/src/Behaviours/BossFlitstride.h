#pragma once

#include "BossBattles/src/BossMode.h"

#include <optional>

// What the ways to flitstride have in common: he vanishes in an effect, and appears in one. Cut short at any
// moment, he is seen again where he is, feels the ground, and leaves no effect.
class BossFlitstride : public BossBehaviour
{
public:
    void Exit() override;

protected:
    enum EffectSlot
    {
        TAKE_OFF,
        TRAVELLING,
        LANDING,
        EFFECT_COUNT,
    };

    // At the boss, or there and turned as he is, if this location has a flitstride of that name.
    void PlayEffect(EffectSlot slot, const char* name, const std::optional<Vec3>& position = {});
    void PlaceEffect(EffectSlot slot, const Vec3& position);
    void EndEffect(EffectSlot slot);
    bool IsEffectPlaying(EffectSlot slot) const;

    void MoveBoss(const Vec3& position);
    void Vanish(bool staysTargetable = false);
    void Appear(); // where he is by then
    // Both are harmless twice.
    void LeaveGround();
    void ReturnToGround();
    bool Finish(); // what Update answers with; he stays hidden if he is

private:
    GDBHandle m_effects[EFFECT_COUNT];
    bool m_hasHiddenHim = false;
    bool m_hasLeftGround = false;
    bool m_wasSolid = false;
};
