// Which reticule shows, and in what colour.
#include "AI/TargetMgr.h"
#include "Camera/CameraMgr.h"
#include "Camera/src/Aiming.h"
#include "Entity/ExplodingBrazier.h"
#include "Player/Player.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t White = 0xFFFFFF;
constexpr std::uint32_t EnemyColour = 0xFF503C;
constexpr std::uint32_t FriendColour = 0x7EE57E;
constexpr float UsualAlpha = 120;

struct SpellReticule
{
    SpellType m_spell;
    ReticuleState m_state;
    std::uint32_t m_colour;
    bool m_showsReload;
};

// GetSpellReticule searches this by the current spell; a spell without a row gets PlainReticule.
constexpr SpellReticule SpellReticules[] = {
    { SPELL_TORPEX, RETICULE_TORPEX, 0x78C8FF, false },
    { SPELL_DISARMIS, RETICULE_DISARMIS, 0xFFDF43, true },
    { SPELL_IGNIVEX, RETICULE_IGNIVEX, 0x1866DA, true },
    { SPELL_DOLORIX, RETICULE_BURSTIO, 0x5DDEFD, false },
    { SPELL_TARDIVIA, RETICULE_TARDIVIA, 0x333BCF, true },
    { SPELL_SAXIFEX, RETICULE_SAXIFEX, 0x94C9FF, true },
};
constexpr SpellReticule PlainReticule = { SPELL_NONE, RETICULE_FORCED_WALK, White, false };

// A player who may not cast gets the plain reticule whatever the spell. The result refers to a
// constant table, so it may be kept.
const SpellReticule& GetSpellReticule(const Player& player)
{
    for (const SpellReticule& row : SpellReticules)
        if (player.m_permissions.m_cast && row.m_spell == player.m_loadout.m_current.m_type)
            return row;
    return PlainReticule;
}

// None for what is dead, and for an enemy that is not to be aimed at.
TargetCategory GetAimedCategory(const GDBHandle& entity)
{
    const TargetEntry* const target = TargetMgr::FindTarget(&entity);
    if (!target || target->m_pTargetable->GetHealth() <= 0)
        return TargetCategory::None;
    // A friend counts even when it is not targetable, so that it can still be shown in the
    // friend's colour.
    const bool counts = target->m_pTargetable->m_isTargetable || target->m_category == TargetCategory::Good;
    return counts ? target->m_category : TargetCategory::None;
}

// The heat itself is the blend, followed at once with a smoothing of 1. The opacity stays at 10
// until the heat falls below 0.2, then goes down with it: 5 at a heat of 0.1.
ReticuleLook GetReloadLook(float heat)
{
    constexpr float Alpha = 10;
    constexpr float FadeOutHeat = 0.2f;
    const float alpha = Alpha * std::min(heat / FadeOutHeat, 1.0f);
    return { White, heat, 1, alpha, alpha };
}

// From 0 at the spell's least spread to 1 at the most that a reticule shows.
float GetSpreadBlend(const Player& player)
{
    constexpr float FullSpread = 10;
    const SpellSlot& spell = player.m_loadout.m_current;
    const float spread = std::clamp(player.m_castControl.GetSpread(spell), 0.0f, FullSpread);
    const float least = player.m_castControl.GetMinSpread(spell);
    // A spread of 6 with a least of 2 gives 4 / 8, or 0.5. A least spread of 10 or more leaves no
    // range to divide by and gives 0.
    return least < FullSpread ? (spread - least) / (FullSpread - least) : 0;
}

ReticuleLook GetSpellLook(const Aiming& aiming, const SpellReticule& spell)
{
    // Here the blend carries the number of targets and can pass 1. Both opacities are equal, so
    // the formula in Reticule::UpdateEffects still gives 120 for any count.
    if (spell.m_state == RETICULE_TARDIVIA)
        return { spell.m_colour, static_cast<float>(aiming.m_multiTargetCount), 0.5f, UsualAlpha,
                 UsualAlpha };

    ReticuleLook look = { spell.m_colour, GetSpreadBlend(*aiming.m_request.m_pPlayer), 0.5f, 20, UsualAlpha };
    // The plain reticule, and a disarming spell aimed at a brazier, keep their own colour whatever
    // is aimed at.
    const bool isHarmless =
        spell.m_state == RETICULE_FORCED_WALK ||
        (spell.m_state == RETICULE_DISARMIS && aiming.m_aimedEntityType == ExplodingBrazier::Kind);
    const TargetCategory aimed = isHarmless ? TargetCategory::None : GetAimedCategory(aiming.m_aimedEntity);
    if (aimed == TargetCategory::Evil)
    {
        look.m_colour = EnemyColour;
        // An enemy also lifts the limit on opacity, so the reticule stands out more as well as
        // changing colour.
        look.m_alphaLimit = 255;
    }
    else if (aimed == TargetCategory::Good)
        look.m_colour = FriendColour;
    return look;
}
}

void Aiming::UpdateReticule(Reticule& reticule) const
{
    const Matrix44* const view = CameraMgr::GetActiveCameraMatrix();
    // Hiding returns before anything reads the player or the view.
    if (!view || !m_request.m_reticuleWanted || g_cameraSwitches.m_suppressReticule)
        return reticule.SetState(RETICULE_HIDDEN);

    const Vec3 eye = view->GetTranslation();
    const Vec3 direction =
        CameraMgr::IsAimingSplineCameraActive() ? view->GetRow(2) : (m_request.m_point - eye).Normalized();
    // This is an offset from the eye, not a place in the world; the eye is handed to UpdateEffects
    // separately.
    const Matrix44 place = MakeTranslation(direction * m_request.m_distance);

    const SpellCastControl& casting = m_request.m_pPlayer->m_castControl;
    const SpellReticule& spell = GetSpellReticule(*m_request.m_pPlayer);
    const bool isReloading = spell.m_showsReload && casting.IsReloading(spell.m_spell);
    // The state goes first, because a change resets the fade and blend that UpdateEffects then
    // works from. Reloading replaces only the reticules whose row asks for it.
    reticule.SetState(isReloading ? RETICULE_RELOAD : spell.m_state);
    reticule.UpdateEffects(
        place, eye, isReloading ? GetReloadLook(casting.GetHeat(spell.m_spell)) : GetSpellLook(*this, spell));
}
