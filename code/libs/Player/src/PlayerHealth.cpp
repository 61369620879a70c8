/*
 * Takes the hero's hits from his messages, lowers his health and picks his reaction, and lets
 * health grow back after a delay. ReceiveHits empties the queue through TakeHit, which only lowers
 * the number; Update sends him to PLR_STATE_DEAD once it is 0, and otherwise compares it with
 * m_lastHealth, so that a loss from elsewhere also restarts the delay.
 */
#include "GameUtils/Difficulty.h"
#include "GameUtils/TimedValues.h"
#include "Player/src/Hero.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <utility>

namespace
{
bool IsInvulnerable(const Player& hero)
{
    return hero.m_invulnerable || Player::Invincible;
}

// His own side cannot hurt him, but his own blasts can.
bool IsFriendlyFire(const Hero& hero, const HitMessage& hit)
{
    return hit.m_senderSide == TargetCategory::Good &&
           !(hit.m_mode == HIT_AREA && hit.m_sender.m_id == hero.m_handle.m_id);
}

void NoteHit(Hero& hero, const HitMessage& hit, bool blocked)
{
    hero.m_lastHit = { hit.m_sender, hit.m_senderPosition, hit.m_point, blocked, g_gameClock.m_totalSeconds };
}

void ThrowAwayFrom(Hero& hero, const Vec3& source, PlayerState state)
{
    hero.m_push = GetLevelDirection(hero.GetPosition() - source, {});
    hero.SetState(state);
}

bool Stagger(Hero& hero, const Vec3& source)
{
    const PlayerState state = hero.GetState();
    const bool isBeyondReach = state == PLR_STATE_DEAD || state == PLR_STATE_KNOCKED_DOWN ||
                               state == PLR_STATE_FLITSTRIDE || state == PLR_STATE_SNIPER ||
                               state == PLR_STATE_RIDE || state == PLR_STATE_PAIN_GRAB;
    // On false, React plays a flinch instead; GetHit then does nothing.
    if (isBeyondReach || IsInvulnerable(hero) || hero.IsShielding() || hero.IsInCover())
        return false;
    ThrowAwayFrom(hero, source, PLR_STATE_GETHIT);
    return true;
}

void React(Hero& hero, const HitMessage& hit)
{
    // A knock-down comes first and does not ask Stagger, so shield and cover do not hold it off.
    if (hit.m_flags & SPELL_FLAG_KNOCK_DOWN)
        ThrowAwayFrom(hero, hit.m_senderPosition, PLR_STATE_KNOCKED_DOWN);
    else if (!(hit.m_flags & SPELL_FLAG_FORCE_REACTION) || !Stagger(hero, hit.m_senderPosition))
        hero.m_animation.PlayFlinch(hero);
}

void TakeHit(Hero& hero, const HitMessage& hit)
{
    if (hero.m_dead || IsFriendlyFire(hero, hit))
        return;
    float damage = hit.m_bodyDamage * GetDifficultySettings().m_playerDamageMultiplier;
    // One scripted hit uses up the flag and skips the dash, the shield and invulnerability. A hit
    // turned away above leaves the flag set for the next.
    if (!std::exchange(hero.m_scriptedHit, false))
    {
        if (hero.IsDashing())
            return;
        // The shots that his shield stops never come here.
        if (hit.m_spellType == SPELL_MELEE && SpellsMgr::AbsorbHit(&hero.m_handle, hit))
            return NoteHit(hero, hit, true);
        // Only the damage goes: the hit is still noted, and he can still react.
        if (IsInvulnerable(hero))
            damage = 0;
    }

    NoteHit(hero, hit, false);
    if (damage > 0)
    {
        hero.m_health = std::max(hero.m_health - damage, 0.0f);
        hero.PostSound("Play_Player_Hit");
    }
    if (hero.m_health > 0 && hero.IsFree())
        React(hero, hit);
}

float GetRechargeFactor(const Hero& hero)
{
    const DifficultySettings& difficulty = GetDifficultySettings();
    // Cover counts before the shield; the two factors are not multiplied.
    if (hero.IsInCover())
        return difficulty.m_playerRegenSpeedUpFactorInCover;
    return hero.IsShielding() ? difficulty.m_playerRegenSpeedUpFactorInAegisca : 1;
}
}

void PlayerHealth::ReceiveHits(Hero& hero)
{
    for (HitMessage hit; ReceiveHit(&hero.m_handle, &hit);)
        TakeHit(hero, hit);
}

void PlayerHealth::Update(Hero& hero)
{
    if (hero.m_health <= 0 || hero.m_dead)
        return hero.SetState(PLR_STATE_DEAD);

    // The factor shortens the delay as well as the recharge: at 2, a delay of 4 is over in 2
    // seconds.
    const float seconds = GetFrameSeconds() * GetRechargeFactor(hero);
    if (hero.m_health < m_lastHealth)
        m_rechargeDelay = hero.m_difficultyFactor;
    else
        m_rechargeDelay = Approach(m_rechargeDelay, 0, seconds);

    RampValue health = { .m_value = hero.m_health,
                         .m_target = hero.m_maximumHealth,
                         .m_rate = hero.m_healthRechargeRate,
                         .m_active = m_rechargeDelay == 0 };
    health.Update(seconds);
    // Noted after the recharge, so that the next Update measures losses from here.
    hero.m_health = m_lastHealth = health.m_value;
}

void Player::GetHit(const Vec3& from)
{
    Stagger(Hero::Of(this), from);
}
