#pragma once

#include "BossBattles/src/BossMode.h"
#include "BossBattles/src/SpellSettings.h"

// He casts a spell as the events of his animation say: "Create" puts it into the wand, "Release" or
// "CreateAndRelease" lets it go, "DestroySpell" ends it there, "CastFinished" is the end. In turn he raises
// the flags "bStopChargeCycle", "bStopSoon" and "bStopCycle" for the animation to leave its loops.
//
//     m_cast.SetUp(SPELL_USE_ATTACK, &m_spells, "IntoCast");
//     SetBehaviour(&m_cast, 2, 2);
class BehaviourBossCastSpell : public BossBehaviour
{
public:
    enum Kind
    {
        CYCLE,  // a spell for each "Release"
        SINGLE, // one that he holds until it ends
    };

    void Init(BossContext* context) override;
    void Enter() override;
    void Exit() override;
    bool Update(BossPhase phase) override;

    // Before it is applied. The spell goes to that target, without a fan. A set without such a spell is
    // fatal. The set stays the mode's.
    void SetSpell(BossSpellUse use, SpellSettingsSet* set, const GDBHandle& target, const NameKey& name = {});
    // The same, at the boss's target, and with that animation of his body.
    void SetUp(BossSpellUse use, SpellSettingsSet* set, const char* animation, bool mayRelease = true);
    void StartFan(); // its shots sweep to the side from about either edge
    void AimAt(const Vec3& point);
    void Recharge() { m_chargeEnd = GetChargeEnd(); } // he holds it for as long again

    Kind m_kind;
    const char* m_pAnimation;
    BossLayerId m_layer;
    bool m_fromWand;         // else from his left hand
    std::int32_t m_maxCasts; // -1: any number
    bool m_mayRelease;
    float m_fanHalfWidth;
    float m_jitter; // moves the next shot's aim by as much on each axis
    SpellSettings* m_pSpell = nullptr;

private:
    float GetChargeEnd() const;
    bool ComputeAim(Vec3* aimPoint, Vec3* direction);
    void SpreadAim(Vec3* aimPoint, const Vec3& hand);
    bool CreateSpell();
    void ReAimHeldSpell();
    bool UpdateCreation();
    bool UpdateRelease();
    bool IsCycleOver();

    GDBHandle m_target;
    Vec3 m_aimPosition = {};
    bool m_aimsAtPosition = false;
    bool m_isFanned = false;
    float m_fanPosition = 0; // 0 to 1 across it
    float m_chargeEnd = 0;
    std::int32_t m_castsMade = 0;
    bool m_isHeld = false;
    bool m_hasCreated = false;
};
