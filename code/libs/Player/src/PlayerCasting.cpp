#include "Camera/CameraMgr.h"
#include "Entity/CrowdMgr.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameSettings.h"
#include "Physics/PhysIntersect.h"
#include "Player/src/Hero.h"
#include "Player/src/PlayerItems.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellSelect.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

namespace
{
constexpr float AfterCastSeconds = 1;
constexpr float FarAhead = 100;

bool HasHandFree(const Hero& hero)
{
    const PlayerState state = hero.GetState();
    return hero.IsFree() || state == PLR_STATE_SNIPER || state == PLR_STATE_RIDE;
}

bool IsBehindCover(const Hero& hero)
{
    return hero.IsInCover() && hero.m_cover.m_subState < COVER_LEAVE;
}

// The tip of his wand, unless that would spend the spell on his own cover, or sticks through a wall.
Vec3 GetLaunchPoint(const Hero& hero)
{
    if (IsBehindCover(hero) && hero.m_cover.m_subState != COVER_AIM && !hero.IsShielding())
        return hero.m_coverMotion.GetOutlookWandPosition(hero);
    const Vec3 chest = hero.GetPointAbove(Hero::WandHeight);
    const Vec3 tip = hero.m_wandMatrix.GetTranslation();
    RayQueryResult hit;
    return !hero.IsCarried() && FindObstacle(chest, tip - chest, &hit) ? chest : tip;
}

constexpr float CoverReach = 3; // as far as it may be in the way of an aim along it

bool IsBlockedNearby(const Vec3& start, const Vec3& way)
{
    RayQueryResult hit;
    return FindObstacle(start, way.Normalized() * std::min(way.Length() * 1.1f, CoverReach), &hit);
}

// The view may rest on his own cover, or pass over it where his wand's line does not. A spell that bursts
// would throw him down there: it flies as much higher as it must.
Vec3 PassOverCover(const Vec3& start, const Vec3& way, const Vec3& ahead)
{
    Vec3 over = way.Length() < CoverReach ? Flattened(ahead) : way;
    const float fall = over.y;
    for (const float share : { 0.75f, 0.5f, 0.25f, 0.0f })
        if (fall < 0 && IsBlockedNearby(start, over))
            over.y = fall * share;
    return over.Normalized();
}

std::uint32_t GetCoverFlags(const Hero& hero)
{
    if (!IsBehindCover(hero))
        return 0;
    return hero.m_aiming ? SPELL_FLAG_FROM_COVER : SPELL_FLAG_FROM_COVER | SPELL_FLAG_BLIND_FIRE;
}
}

void PlayerCasting::Learn(Player& hero, const char* spell)
{
    const int typeLength = static_cast<int>(strcspn(spell, "_"));
    char name[GameDB::MaxName];
    snprintf(name, sizeof name, "%.*s", typeLength, spell);
    const SpellType type = SpellTypeByName(name);
    snprintf(name, sizeof name, "%s%s", spell, spell[typeLength] ? "" : "_Aldren");
    if (type == SPELL_AEGISCA)
        hero.m_shieldAvailable = true;
    else if (type != SPELL_MELEE)
        hero.m_loadout.AddSpell(type, name);
}

void PlayerCasting::GiveFirstSpells(Hero& hero)
{
    const int count = CountItems(*hero.m_pNode, "Spell");
    for (int i = 0; i < count; ++i)
        Learn(hero, hero.m_pNode->GetText(NameKey::MakeIndexed("Spell", i)));
    if (count > 0)
        return;
    if (g_gameSettings.m_storyProgress == NameHash("credits"))
        hero.m_loadout.GiveAllPlayerSpells();
    else
        Learn(hero, "Torpex");
}

bool PlayerCasting::IsBusy(const Hero& hero) const
{
    return hero.m_castControl.m_state != CAST_IDLE || m_afterCast > 0;
}

bool PlayerCasting::FacesView(const Hero& hero) const
{
    // Without leave to cast, the view may be a cut-scene's.
    const PlayerOrders& orders = hero.m_orders;
    return !orders.m_fleeing && (hero.m_aiming || hero.m_duelStance || (orders.m_mayCast && IsBusy(hero)));
}

PlayerCasting::Shot PlayerCasting::GetShot(const Hero& hero) const
{
    constexpr float Nearest = 0.1f;
    const Vec3 start = GetLaunchPoint(hero);
    const Matrix44* const view = CameraMgr::GetActiveCameraMatrix();
    const Vec3* const aimPoint = m_isAimedForHim ? &m_givenTarget : CameraMgr::GetActiveCameraAimPoint();
    const Vec3 ahead = m_isAimedForHim ? m_givenDirection : view ? view->GetRow(2) : hero.GetForward();

    Shot shot = { MatrixIdentity, ahead, aimPoint ? *aimPoint : start + ahead * FarAhead };
    // What lies between the camera and his wand is not shot at backwards. In a chase the camera may face him.
    const Vec3 way = shot.m_target - start;
    if ((hero.m_orders.m_inChase || m_isAimedForHim ? way.Length() : way.Dot(ahead)) > Nearest)
        shot.m_direction = way;
    if (IsBehindCover(hero) && IsBlockedNearby(start, way))
    {
        shot.m_direction = PassOverCover(start, way, ahead);
        shot.m_target = start + shot.m_direction * FarAhead;
    }
    shot.m_direction.Normalize();
    MatrixFromForward(&shot.m_launch, shot.m_direction);
    shot.m_launch.SetTranslation(start);
    return shot;
}

bool PlayerCasting::Cast(Hero& hero, const SpellSlot& spell, bool hold)
{
    const Shot shot = GetShot(hero);
    return hero.m_castControl.Cast({ .m_type = spell.m_type,
                                     .m_descriptor = spell.m_descriptor,
                                     .m_aim = shot.GetAim(hero),
                                     .m_flags = GetCoverFlags(hero),
                                     .m_target = m_isAimedForHim ? GDBHandle() : CameraMgr::GetAimedEntity(),
                                     .m_hold = hold });
}

void PlayerCasting::CastSelected(Hero& hero, bool hold)
{
    const SpellSlot spell = hero.m_loadout.m_current;
    if (!Cast(hero, spell, hold))
        return;
    m_held = hold ? Button::Cast : Button::None;
    m_afterCast = AfterCastSeconds;
    if (hero.m_castControl.m_state != CAST_CHARGING)
        hero.m_animation.PlayCast(hero);
    PlayerItems::OnSpellCast(hero, spell.m_type);
    CrowdMgr::OnPlayerCast();
}

void PlayerCasting::CastAt(Hero& hero, const Vec3& point, const Vec3& direction)
{
    if (hero.m_castControl.m_state != CAST_IDLE)
        return;
    m_isAimedForHim = true;
    m_givenTarget = point;
    m_givenDirection = direction;
    CastSelected(hero, false);
}

void PlayerCasting::RaiseShield(Hero& hero)
{
    const int descriptor = SpellsMgr::FindSpellData("Aegisca_Aldren", SPELL_AEGISCA);
    if (descriptor < 0 || hero.m_castControl.IsReloading(SPELL_AEGISCA))
        return;
    Cancel(hero);
    if (Cast(hero, { SPELL_AEGISCA, descriptor }, true))
        m_held = Button::Shield;
}

void PlayerCasting::Cancel(Hero& hero)
{
    hero.m_castControl.CancelCurrentSpell();
    *this = {};
}

void PlayerCasting::UpdateButtons(Hero& hero)
{
    const PlayerOrders& orders = hero.m_orders;
    SpellCastControl& control = hero.m_castControl;
    const bool handFree = HasHandFree(hero);
    const bool canShoot = handFree && (!IsBehindCover(hero) || PlayerCoverMotion::HasOutlook(hero));
    hero.m_aiming = orders.m_aim && canShoot && !hero.IsShielding();

    if (orders.m_shield && handFree && !hero.IsShielding())
        RaiseShield(hero);
    if (orders.m_cast && canShoot && control.m_state == CAST_IDLE)
        CastSelected(hero, true);

    const bool isHeld =
        m_held == Button::Shield ? orders.m_shield && handFree : orders.m_castHeld && canShoot;
    if (m_held == Button::None || isHeld)
        return;
    if (control.m_state == CAST_CHARGING)
        hero.m_animation.PlayCast(hero);
    control.Release();
    m_held = Button::None;
}

void PlayerCasting::Update(Hero& hero)
{
    if (hero.m_spellToSelect != SPELL_NONE)
        hero.m_loadout.SelectSpell(static_cast<SpellType>(std::exchange(hero.m_spellToSelect, SPELL_NONE)),
                                   true);
    if (hero.m_orders.m_mayCast)
        SpellSelect::Update(&hero.m_loadout);

    if (hero.m_castControl.m_state == CAST_IDLE)
    {
        m_isAimedForHim = false;
        m_afterCast = Approach(m_afterCast, 0, GetFrameSeconds());
    }
    UpdateButtons(hero);
    hero.m_castControl.Update(GetFrameSeconds(), 1);
}

void PlayerCasting::UpdateSpells(Hero& hero) const
{
    const Shot shot = GetShot(hero);
    hero.m_castControl.UpdateSpells(shot.GetAim(hero));
}

bool Player::KnowsSpell(int spellType) const
{
    return spellType == SPELL_AEGISCA ? m_shieldAvailable
                                      : m_loadout.HasSpell(static_cast<SpellType>(spellType));
}

void Player::CastSpellAtPoint(const Vec3& point, const Vec3& direction)
{
    if (GetState() != PLR_STATE_DEAD && GetState() != PLR_STATE_KNOCKED_DOWN)
        Hero::Of(this).m_casting.CastAt(Hero::Of(this), point, direction);
}
