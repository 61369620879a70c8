#include "Camera/CameraMgr.h"
#include "Entity/CrowdMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameSettings.h"
#include "Physics/PhysIntersect.h"
#include "Player/src/Hero.h"
#include "Player/src/PlayerItems.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellSelect.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cfloat>
#include <cstdio>
#include <cstring>
#include <utility>

namespace
{
constexpr float AfterCastSeconds = 1;
constexpr float FarAhead = 100;
constexpr float HeadHeight = 1.7f; // above all cover that he looks over

bool HasHandFree(const Hero& hero)
{
    const PlayerState state = hero.GetState();
    return hero.IsFree() || state == PLR_STATE_SNIPER || state == PLR_STATE_RIDE;
}

bool IsBehindCover(const Hero& hero)
{
    return hero.IsInCover() && hero.m_cover.m_subState < COVER_LEAVE;
}

bool LooksPastCover(const Hero& hero)
{
    return IsBehindCover(hero) && PlayerCoverMotion::HasOutlook(hero);
}

// The tip of his wand, unless that sticks through a wall. While he hides, where it is as he looks out.
Vec3 GetHand(const Hero& hero)
{
    if (LooksPastCover(hero) && hero.m_cover.m_subState != COVER_AIM && !hero.IsShielding())
        return hero.m_coverMotion.GetOutlookWandPosition(hero);
    const Vec3 chest = hero.GetPointAbove(Hero::WandHeight);
    const Vec3 tip = hero.m_wandMatrix.GetTranslation();
    RayQueryResult hit;
    return !hero.IsCarried() && FindObstacle(chest, tip - chest, &hit) ? chest : tip;
}

// Where the view passes his head on its way to the target. A camera that does not follow him may look past
// him from afar: then it is his head.
Vec3 GetPointBesideHead(const Hero& hero, const Vec3& eye, const Vec3& target)
{
    constexpr float Farthest = 1.5f;
    const Vec3 head = hero.GetPointAbove(HeadHeight);
    const Vec3 way = target - eye;
    const Vec3 level = Flattened(way);
    const float share = (head - eye).Dot(level) / std::max(level.LengthSquared(), FLT_EPSILON);
    const Vec3 passed = eye + way * std::clamp(share, 0.0f, 1.0f);
    return Distance(passed, head) < Farthest ? passed : head;
}

bool IsWayFree(const Vec3& start, const Vec3& target)
{
    constexpr PhysFilter OthersThings =
        PhysFilter::ExceptGroups(COLLISION_GROUP_PLAYER, COLLISION_GROUP_LIMB,
                                 COLLISION_INTANGIBLE | COLLISION_NO_AIM | COLLISION_NO_SPELLS);
    constexpr float Skin = 0.1f; // of the target, which is not in its own way
    Vec3 way = target - start;
    const float length = way.Normalize() - Skin;
    RayQueryResult hit;
    return length <= 0 || !PhysIntersect::RayTest(&hit, start, way * length, CELL_ANY, PHYS_ANY, OthersThings,
                                                  TRIANGLE_NO_SHOTS);
}

bool IsOnFriend()
{
    const GDBHandle aimed = CameraMgr::GetAimedEntity();
    TargetCategory side;
    return TargetMgr::GetTargetCategory(&aimed, &side) && side == TargetCategory::Good;
}

// Does the reticule rest on what he hides behind? A spell that bursts there would throw him down.
bool IsOnOwnCover(const Hero& hero, const Vec3& target)
{
    constexpr float Reach = 3;
    constexpr float Unevenness = 0.1f;
    constexpr float Depth = 0.8f; // of a wall that is a thing of its own, not terrain
    if (!LooksPastCover(hero) || Distance(target, hero.GetPointAbove(Hero::WandHeight)) > Reach)
        return false;
    const GDBHandle aimed = CameraMgr::GetAimedEntity();
    const GDBEntry* const entity = aimed.IsNone() ? nullptr : GameDB::GetEntry(&aimed);
    if (!entity || entity->m_subtype == KIND_TERRAIN)
        return true;
    const float depth = (target - hero.m_cover.m_point).Dot(hero.m_cover.m_normal);
    return !IsNPCKind(entity->m_subtype) && depth > -Unevenness && depth < Depth;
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

// From his hand to what the reticule is on. Where the view passes over what his hand cannot reach over, from
// beside his head, along the view; so too on a friend, whom the spell passes on its way to what is behind
// him, and on what is close: from his hand it would fly across the view, and glance off a wall before him.
PlayerCasting::Shot PlayerCasting::GetShot(const Hero& hero) const
{
    constexpr float Nearest = 0.1f;
    constexpr float Close = 2;
    const Vec3 hand = GetHand(hero);
    Vec3 start = hand;
    const Matrix44* const view = CameraMgr::GetActiveCameraMatrix();
    const Vec3* const aimPoint = m_isAimedForHim ? &m_givenTarget : CameraMgr::GetActiveCameraAimPoint();
    const Vec3 ahead = m_isAimedForHim ? m_givenDirection : view ? view->GetRow(2) : hero.GetForward();
    Vec3 target = aimPoint ? *aimPoint : start + ahead * FarAhead;

    // What lies between the camera and him is not shot at backwards. In a chase the camera may face him.
    const auto isAhead = [&](const Vec3& from)
    {
        const Vec3 way = target - from;
        return (hero.m_orders.m_inChase || m_isAimedForHim ? way.Length() : way.Dot(ahead)) > Nearest;
    };
    if (view && aimPoint && !m_isAimedForHim && !hero.IsShielding())
    {
        Vec3 beside = GetPointBesideHead(hero, view->GetTranslation(), target);
        if (IsOnOwnCover(hero, target))
        {
            beside.y = std::max(beside.y, hero.GetPointAbove(HeadHeight).y);
            target = beside + Flattened(ahead).Normalized() * FarAhead;
        }
        const bool isClose = Distance(start, target) < Close;
        if (isAhead(beside) && (isClose || IsOnFriend() || !isAhead(start) || !IsWayFree(start, target)))
            start = beside;
    }

    Shot shot = { MatrixIdentity, MatrixIdentity, (isAhead(start) ? target - start : ahead).Normalized(),
                  target };
    MatrixFromForward(&shot.m_launch, shot.m_direction);
    shot.m_hand = shot.m_launch;
    shot.m_hand.SetTranslation(hand);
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
    const bool canAim = handFree && (!IsBehindCover(hero) || PlayerCoverMotion::CanAim(hero));
    hero.m_aiming = orders.m_aim && canAim && !hero.IsShielding();

    if (orders.m_shield && handFree && !hero.IsShielding())
        RaiseShield(hero);
    if (orders.m_cast && handFree && control.m_state == CAST_IDLE)
        CastSelected(hero, true);

    const bool isHeld = handFree && (m_held == Button::Shield ? orders.m_shield : orders.m_castHeld);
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

    // First: the time of a new cast begins with the next frame, when his hand is on its way up.
    hero.m_castControl.Update(GetFrameSeconds(), 1);
    if (hero.m_castControl.m_state == CAST_IDLE)
    {
        m_isAimedForHim = false;
        m_afterCast = Approach(m_afterCast, 0, GetFrameSeconds());
    }
    UpdateButtons(hero);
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
