// Which spell a soldier casts, and where he aims.
#include "AI/AIGeometry.h"
#include "GameDB/EntityRef.h"
#include "GameUtils/Difficulty.h"
#include "Nav/GameCoverPoint.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>

namespace
{
// Keeps a soldier's chosen spell in step with its attack slot and works out where each shot is
// sent. SelectAttack changes spell, and the start, stop and query methods then act on the slot
// that GetAttack finds for it. UpdateAttackSpell feeds an active spell with fresh aim from
// ComputeAim, which takes the target's aim point, may lift it over a wall, scatters it, leads the
// target and, for some soldiers, turns the shot into a miss. A spell without a slot gives a null
// attack, and each query has its own answer for that.
SpellAttackId GetAttackOf(SpellType spell)
{
    switch (spell)
    {
    case SPELL_TORPEX:
        return ATTACK_TORPEX;
    case SPELL_GLIMMEN:
        return ATTACK_GLIMMEN;
    case SPELL_DISARMIS:
        return ATTACK_DISARMIS;
    case SPELL_IGNIVEX:
        return ATTACK_IGNIVEX;
    case SPELL_DOLORIX:
        return ATTACK_DOLORIX;
    case SPELL_SAXIFEX:
        return ATTACK_SAXIFEX;
    case SPELL_VOLATILE_FLASK:
        return ATTACK_THROWN_POTION;
    default:
        return ATTACK_NONE;
    }
}

// ---- Aim

// To the left as the shot flies.
Vec3 GetSide(const Vec3& shot)
{
    return Vec3{ -shot.z, 0, shot.x }.Normalized();
}

// The chance that a shot goes over the wall that hides the target: it is greater for one who stands behind
// it.
float GetChanceOverWall(const Vec3& towardsWall, const Vec3& shot)
{
    // The wall's vector has to be of unit length for -0.7 to be a cosine: the shot must run
    // against it within about 45 degrees to get the higher chance.
    return towardsWall.Dot(shot.Normalized()) < -0.7f ? 0.75f : 0.25f;
}

// 0 for a target that is not hidden. One who leans out of his cover is aimed at where he shows himself.
float FindChanceOverWall(const GDBHandle& target, const Vec3& shot, Vec3* aim)
{
    if (const Grimcloak2* const other = EntityRef<Grimcloak2>(target).Get())
    {
        // Between soldiers only the hidden state counts. One who is at a cover but leaning out
        // gives 0, like one without a cover.
        const GameCoverPoint* const cover = EntityRef<GameCoverPoint>(other->m_coverPoint).Get();
        const bool isHidden = cover && Soldier::Of(other).GetCoverState() == GC2_COVER_HIDDEN;
        return isHidden ? GetChanceOverWall(cover->m_facing, shot) : 0;
    }
    const Player* const player = PlayerMgr::FindPlayer(target);
    if (!player || !player->IsInCover())
        return 0;
    if (player->IsInCoverSubState6To8())
    {
        // The one branch that moves the aim itself. The others leave it alone and just answer with
        // a chance.
        TargetMgr::GetTargetTopPoint(&target, aim);
        return 0;
    }
    return player->IsInCoverType2() ? GetChanceOverWall(player->m_cover.m_normal, shot) : 0;
}

void AimOverWall(const GDBHandle& target, Vec3* aim)
{
    // Starts as the present aim, so that the height still makes sense if no top point is written.
    Vec3 top = *aim;
    TargetMgr::GetTargetTopPoint(&target, &top);
    aim->y = std::max(top.y, aim->y) + RandFloat(0.3f, 0.15f);
}

// It grows with the heat of a beam, and is greatest at the beginning of a burst.
float GetSpread(const Soldier& soldier)
{
    const SpellAttack* const attack = soldier.GetAttack();
    const SpellType spell = soldier.m_actions.m_attackSpell;
    float growth = 0;
    // Only these two spells read the slot, and GetAttackOf knows both, so a null attack is never
    // followed here. A Torpex burst of 4 with 3 shots left gives 0.75.
    if (spell == SPELL_DOLORIX)
        growth = attack->m_heat.m_value / CooldownMeter::Full;
    else if (spell == SPELL_TORPEX && attack->m_burst.m_size > 0)
        growth = static_cast<float>(attack->m_burst.m_shotsLeft) / attack->m_burst.m_size;
    return soldier.m_actions.m_aimSpread + std::clamp(growth, 0.0f, 1.0f);
}

void SpreadAim(Vec3* aim, const Vec3& launch, float spread, bool isPrecise)
{
    constexpr float Width = 0.23f;
    // Difficulty scales the sideways scatter, but not the change in height further down.
    const Vec3 side = GetSide(*aim - launch) * (Width * GetDifficultySettings().m_enemyScatterAmount);
    if (!isPrecise)
    {
        *aim += side * RandFloat(spread, -spread);
        // A shot over the wall lands anywhere across the width. The other kind goes the full
        // spread to one side: with spread 2 and a scatter amount of 1 that is 0.46 left or right,
        // and up to 0.4 up or down.
        return;
    }
    *aim += side * (RandChance(0.5f) ? -spread : spread);
    aim->y += RandFloat(0.2f * spread, -0.2f * spread);
}

// Past the target's head or shoulder.
void AimPast(Vec3* aim, const Vec3& launch, Vec3* direction)
{
    const Vec3 side = -GetSide(*aim - launch);
    // Way 2 passes above, 0 and 1 pass on either side by at least 1. The direction is then taken
    // straight from the wand to the new point, which drops any lead.
    const int way = rand() % 3;
    if (way == 2)
        *aim += side * RandFloat(1, -1) + WorldUp * RandFloat(0.95f, 0.5f);
    else
        *aim += side * ((way == 1 ? -1 : 1) * RandFloat(1.5f, 1)) + WorldUp * RandFloat(0.25f, -1.5f);
    *direction = (*aim - launch).Normalized();
}
}

void Soldier::SelectTypeAttackSpell()
{
    // Clears the flag alone. The slot of the former spell is stopped in SelectAttack, and just if
    // the spell really changes.
    m_actions.m_attackActive = false;
    m_actions.m_lastShotTime = m_actions.m_shotInterval = m_actions.m_aimSpread = 0;
    switch (m_type)
    {
    case GC2_TYPE_ELITE_DUELER:
    case GC2_TYPE_HEAVY_MG:
    case GC2_TYPE_HEAVY_MG_MOBILE:
    case GC2_TYPE_HEAVY_MG_WV:
        return SelectAttack(SPELL_DOLORIX);
    case GC2_TYPE_GRENADIER:
        return SelectAttack(SPELL_VOLATILE_FLASK);
    case GC2_TYPE_SNIPER:
        return SelectAttack(SPELL_SAXIFEX);
    case GC2_TYPE_ROCKET_LAUNCHER:
        return SelectAttack(SPELL_IGNIVEX);
    case GC2_TYPE_SCRIPTED:
        return SelectAttack(m_scriptedSpell);
    case GC2_TYPE_DEBUG:
        // Without a debug type he keeps the spell he had.
        if (m_debugType == DebugType::None)
            return;
        [[fallthrough]];
    default:
        return SelectAttack(SPELL_TORPEX);
    }
}

void Soldier::SelectAttack(SpellType spell, int descriptor)
{
    // Must come before the new spell is stored, since StopAttack finds its slot through
    // m_attackSpell. Choosing the same spell again lets a running attack go on.
    if (spell != m_actions.m_attackSpell)
        StopAttack();
    m_actions.m_attackSpell = spell;
    const SpellAttack* const attack = GetAttack();
    m_actions.m_attackDescriptor = descriptor >= 0 ? descriptor : attack ? attack->m_descriptor : 0;
}

void Soldier::SetAttackSpellType(SpellType spell, int descriptor)
{
    // Remembered so that SelectTypeAttackSpell comes back to it for a scripted soldier.
    m_scriptedSpell = spell;
    SelectAttack(spell, descriptor);
}

const SpellAttack* Soldier::GetAttack() const
{
    const SpellAttackId id = GetAttackOf(m_actions.m_attackSpell);
    return id == ATTACK_NONE ? nullptr : &m_actions.m_attacks[id];
}

SpellAttack* Soldier::GetAttack()
{
    return const_cast<SpellAttack*>(std::as_const(*this).GetAttack());
}

void Soldier::StartAttack()
{
    m_actions.m_attackActive = true;
    if (SpellAttack* const attack = GetAttack())
        attack->Start();
}

void Soldier::StopAttack()
{
    m_actions.m_attackActive = false;
    if (SpellAttack* const attack = GetAttack())
        attack->Stop();
}

void Soldier::StopAllAttacks()
{
    m_actions.m_attackActive = false;
    // Reaches slots of spells he no longer has selected too, which StopAttack would not.
    for (SpellAttack& attack : m_actions.m_attacks)
        attack.Stop();
}

bool Soldier::IsAttackRunning() const
{
    const SpellAttack* const attack = GetAttack();
    // A spell without a slot counts as running, which keeps callers from starting a shot with it.
    // IsShooting answers no in the same case.
    return !attack || attack->m_running;
}

bool Soldier::IsShooting() const
{
    const SpellAttack* const attack = GetAttack();
    return attack && attack->m_running;
}

bool Soldier::IsAttackWaiting() const
{
    const SpellAttack* const attack = GetAttack();
    return !attack || attack->m_waiting;
}

void Soldier::ReleaseAttack()
{
    if (SpellAttack* const attack = GetAttack())
        attack->m_waiting = false;
}

bool Soldier::ComputeAim(Vec3* direction, Vec3* target)
{
    const GDBHandle& entity = m_sensed.m_handle;
    const Vec3 launch = m_wandMatrix.GetTranslation();
    const SpellType spell = m_actions.m_attackSpell;
    Vec3 aim;
    if (!TargetMgr::GetTargetAimPoint(&entity, &aim))
        return false;

    // Ignivex skips the whole wall test, so its aim is not moved to the top point of a leaning
    // player either.
    const bool goesOverWall =
        spell != SPELL_IGNIVEX && RandChance(FindChanceOverWall(entity, aim - launch, &aim));
    if (goesOverWall)
        AimOverWall(entity, &aim);
    if (const float spread = GetSpread(*this); spread > 0)
        SpreadAim(&aim, launch, spread, !goesOverWall);
    // Without an intercept there is no shot, and the caller's target stays unwritten.
    if (!ComputeInterceptDirection({}, m_sensed.m_velocity, aim - launch,
                                   SpellsMgr::GetLeadSpeed(m_actions.m_attackDescriptor, spell), direction))
        return false;
    // Comes last because it replaces the led direction. The count is kept in CountShotsToHit.
    if (m_shotsToHit > 0 && (m_type == GC2_TYPE_ROCKET_LAUNCHER || IsScripted()))
        AimPast(&aim, launch, direction);
    *target = aim;
    return true;
}

void Soldier::UpdateAttackSpell()
{
    // The forward vector stands whenever one of the tests below ends the update early.
    m_movement.m_aimVector = GetForward();
    const SpellAttack* const attack = GetAttack();
    Vec3 direction;
    Vec3 target;
    // ComputeAim is last as it needs the sensed target and draws new random numbers at each call.
    if (!m_actions.m_attackActive || !attack || !HasTarget() || !SpellsMgr::IsSpellActive(&attack->m_spell) ||
        !ComputeAim(&direction, &target))
        return;
    SpellsMgr::UpdateSpellCast(&attack->m_spell, { &m_worldMatrix, &m_wandMatrix, &direction, &target });
    m_movement.m_aimVector = m_sensed.m_direction;
}
