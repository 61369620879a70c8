/*
 * Carries out what mission scripts order of soldiers, the two companions and the hero, and answers
 * their questions about enemies. An order that needs a place looks it up first, then makes the
 * soldier scripted and then places the request, so a wrong name leaves him as he was. The methods
 * of Companions pass the work on to the functions for one soldier. Enemies are searched through
 * ForEachEnemy but counted from global totals. Health bars are filled by ShowHealth, to which the
 * other show functions lead.
 */
#include "Cast.h"

#include "AI/SquadMgr.h"
#include "Camera/CameraMgr.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "PathMgr/Path.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "ScriptTools.h"

#include <algorithm>
#include <cfloat>
#include <utility>

void TakeOver(Grimcloak2* soldier)
{
    if (!soldier)
        return;
    soldier->SetType(GC2_TYPE_SCRIPTED);
    soldier->ClearScriptedRequest();
}

void SetSoldierType(Grimcloak2* soldier, GC2_TYPE type)
{
    if (soldier)
        soldier->SetType(type);
}

void SendTo(Grimcloak2* soldier, const char* locator, bool faceAsLocator)
{
    Vec3 position;
    if (!soldier || !GetLocatorPosition(locator, &position))
        return;
    // Row 2 of the matrix serves as the direction in which the locator faces. It is passed on only
    // when asked for.
    const Vec3 facing = GetLocatorMatrix(locator).GetRow(2);
    TakeOver(soldier);
    soldier->RequestMoveToPos(position, faceAsLocator ? &facing : nullptr);
}

void SendToCover(Grimcloak2* soldier, const char* locator)
{
    Vec3 position;
    if (!soldier || !GetLocatorPosition(locator, &position))
        return;
    TakeOver(soldier);
    soldier->RequestMoveToCover(position);
}

void SendAlongPath(Grimcloak2* soldier, const char* name, const EscortSettings& settings)
{
    Path* const path = EntityRef<Path>::Find(name).Get();
    if (!soldier || !path)
        return;
    TakeOver(soldier);
    soldier->RequestEscortAlongPath(&settings, path);
}

void FollowHeroTo(Grimcloak2* soldier, const char* locator, float distance)
{
    Vec3 position;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!soldier || !hero || !GetLocatorPosition(locator, &position))
        return;
    // Only the type is set, unlike in SendTo: a request that he still has is not cleared first.
    soldier->SetType(GC2_TYPE_SCRIPTED);
    soldier->RequestFollowToPos(position, hero->m_handle, distance);
}

void LookAt(Grimcloak2* soldier, const Vec3& point)
{
    if (soldier)
        soldier->SetAimPoint(point);
}

void Shoot(Grimcloak2* soldier, bool on)
{
    if (soldier && soldier->IsScripted())
        soldier->m_scriptedShootEnabled = on;
}

void SetCannotBePushed(Grimcloak2* soldier)
{
    // The great mass keeps others from shoving him aside. Nothing here puts the old mass back.
    constexpr float Immovable = 100000;
    if (soldier && soldier->m_pBody)
        soldier->m_pBody->SetMass(Immovable);
}

void KeepToCoverIn(Grimcloak2* soldier, const char* region)
{
    GDBHandle handle;
    if (soldier && FindEntityHandle(&handle, region))
        soldier->AddCoverTetherRegion(handle);
}

bool IsFree(const Grimcloak2* soldier)
{
    // A null soldier is not free, so a script that waits for this must deal with a missing one
    // itself.
    return soldier && soldier->IsScripted() && !soldier->IsScriptedRequestBusy();
}

void SetCompanionFollow(Grimcloak2* companion, bool follows)
{
    if (!companion)
        return;
    companion->m_noTether = !follows;
    // He leaves whatever squad he is in, the hero's included, before he may be added below; so he
    // joins afresh and is not left in two.
    if (companion->m_pSquad)
        companion->m_pSquad->RemoveMember(&companion->m_handle);
    Squad* const squad = SquadMgr::GetPlayerSquad();
    if (squad && follows)
        squad->AddMember(companion->m_name);
    else if (squad) // who has just come may be listed in it, and join it yet
        squad->RemoveMemberByName(companion->m_name);
}

void TakeHighCover(Grimcloak2* soldier, const char* locator, GC2_TYPE side)
{
    Vec3 position = {};
    Quat rotation = QuatIdentity;
    // Without the locator not even the side is set, and he keeps his former type.
    if (!soldier || !GetCreationTransform(locator, &position, &rotation))
        return;
    soldier->SetType(side);
    soldier->SetObjectivePosition(position, &rotation);
}

void Companions::Find(const char* tobbin, const char* velmira)
{
    m_tobbin = EntityRef<Grimcloak2>::Find(tobbin);
    m_velmira = EntityRef<Grimcloak2>::Find(velmira);
}

void Companions::FindOrMake(const char* tobbin, const char* velmira)
{
    // They are made first, so that the lookup by name has something to find.
    CreateEntities({ tobbin, velmira });
    Find(tobbin, velmira);
}

void Companions::SetType(GC2_TYPE type) const
{
    for (Grimcloak2* companion : Get())
        SetSoldierType(companion, type);
}

void Companions::TakeOver() const
{
    // The prefix picks the function for one soldier; without it the name would mean this method.
    for (Grimcloak2* companion : Get())
        ::TakeOver(companion);
}

void Companions::SendTo(const char* tobbinLocator, const char* velmiraLocator) const
{
    ::SendTo(m_tobbin.Get(), tobbinLocator);
    ::SendTo(m_velmira.Get(), velmiraLocator);
}

void Companions::SendToCover(const char* tobbinLocator, const char* velmiraLocator) const
{
    ::SendToCover(m_tobbin.Get(), tobbinLocator);
    ::SendToCover(m_velmira.Get(), velmiraLocator);
}

void Companions::FollowHeroTo(const char* locator, float tobbinDistance, float velmiraDistance) const
{
    ::FollowHeroTo(m_tobbin.Get(), locator, tobbinDistance);
    ::FollowHeroTo(m_velmira.Get(), locator, velmiraDistance);
}

void Companions::KnockBackFrom(const Vec3& point) const
{
    for (Grimcloak2* companion : Get())
        if (companion)
            companion->KnockBackFrom(point);
}

bool Companions::AreInRegion(const char* region) const
{
    // One companion who is present and outside is enough for a no. With both missing the answer is
    // yes.
    for (const Grimcloak2* companion : Get())
        if (companion && !RegionMgr::IsPointInRegion(region, companion->GetPosition()))
            return false;
    return true;
}

bool Companions::AreWithHeroIn(const char* region) const
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The hero, unlike the companions, has to exist: without him the answer is no.
    return hero && RegionMgr::IsPointInRegion(region, hero->GetPosition()) && AreInRegion(region);
}

void BlastAt(const char* locator, const Companions& companions, float shake, float seconds)
{
    if (Vec3 point; GetLocatorPosition(locator, &point))
    {
        if (Player* const hero = PlayerMgr::GetCurrentPlayer())
            hero->GetHit(point);
        companions.KnockBackFrom(point);
    }
    CameraMgr::StartShake(shake, seconds);
}

int CountEnemies(int companions)
{
    // Plain arithmetic on totals, with no walk over the targets: 12 made, 3 scripted and 2
    // companions leave 7.
    return g_grimcloakCount - g_scriptedNpcCount - companions;
}

bool IsAnyNPCInRegion(const char* region)
{
    bool found = false;
    // The walk cannot be broken off, so the results are gathered with |=; a plain assignment would
    // keep only the last enemy's.
    ForEachEnemy([&](const Grimcloak2& enemy)
                 { found |= RegionMgr::IsPointInRegion(region, enemy.GetPosition()); });
    return found;
}

GDBHandle FindNearestNPCAhead(const Grimcloak2& searcher, Ahead where, const GDBHandle& spared)
{
    // In metres: with NotBelow, an enemy 1.5 lower is passed over and one 0.5 lower still counts.
    constexpr float Below = 1;
    const Vec3 origin = searcher.GetPosition();
    GDBHandle nearest;
    float best = FLT_MAX;
    const auto compare = [&](const Grimcloak2& enemy)
    {
        const Vec3 way = enemy.GetPosition() - origin;
        const float distance = way.Length();
        const bool isBelow = where == Ahead::NotBelow && way.y < -Below;
        const bool isTowardsX = where == Ahead::NotTowardsX && way.x > 0;
        const bool isSpared = enemy.m_handle.m_id == spared.m_id;
        // Ahead is the whole half-space before him, as a dot product of 0, straight to the side,
        // still passes. Of two at the same distance the later one wins. If nobody fits, the handle
        // stays empty.
        if (!isSpared && !isBelow && !isTowardsX && distance <= best && way.Dot(searcher.GetForward()) >= 0)
        {
            best = distance;
            nearest = enemy.m_handle;
        }
    };
    ForEachEnemy(compare);
    return nearest;
}

Grimcloak2* GetWaveSoldier(Spawner2Wave* wave, int member)
{
    // A null wave is allowed, so GetSpawnedSoldier can pass on a spawner that has no current wave.
    const Spawner2Member* const soldier = wave ? wave->GetMember(member) : nullptr;
    return soldier ? soldier->GetGrimcloak2() : nullptr;
}

Grimcloak2* GetSpawnedSoldier(const char* name, int member)
{
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    return spawner ? GetWaveSoldier(spawner->m_pCurrentWave, member) : nullptr;
}

void GiveStorySpells()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    constexpr std::pair<SpellType, const char*> spells[] = {
        { SPELL_DISARMIS, "Disarmis_Aldren" }, { SPELL_IGNIVEX, "Ignivex_Aldren" },
        { SPELL_SAXIFEX, "Saxifex_Aldren" },   { SPELL_DOLORIX, "Dolorix_Aldren" },
        { SPELL_TARDIVIA, "Tardivia_Aldren" },
    };
    for (const auto& [type, descriptor] : spells)
        hero->m_loadout.AddSpell(type, descriptor);
}

void LockPlayer()
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_cinematicLock = true;
}

void ShowHealth(HealthBarSlot slot, float health, float maximum, const char* nameTextId)
{
    HealthBar& bar = CameraMgr::GetHealthBar(slot);
    const bool shows = maximum > 0;
    // Besides hiding an empty bar, this guards std::clamp, whose upper bound must not lie below
    // the lower one.
    if (shows)
        CameraMgr::SetHealthBar(slot, std::clamp(health, 0.0f, maximum), maximum);
    // The exchange stores the new visibility and returns the old, so the name is set only as the
    // bar comes into view. To change the name of a visible bar, hide it first.
    if (!std::exchange(bar.m_visible, shows) && shows)
        bar.SetName(nameTextId);
}

void ShowHealthBar(HealthBarSlot slot, const NPC* npc, float maximum, const char* nameTextId)
{
    // Zeros stand for a missing character; ShowHealth takes the maximum of 0 as an order to hide.
    ShowHealth(slot, npc ? npc->m_health : 0, npc ? maximum : 0, nameTextId);
}

void ShowBossBar(const NPC* boss, const char* nameTextId)
{
    ShowHealthBar(HEALTH_BAR_BOSS, boss, boss ? boss->m_maxHealth : 0, nameTextId);
}

void HideBossBar()
{
    CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_visible = false;
}
