#pragma once

#include "Camera/HealthBar.h"
#include "GameDB/EntityRef.h"
#include "Npc/Grimcloak2.h"

#include <array>

struct BossEntity;
struct Spawner2Wave;

// Those whom the missions' scripts order about. Whoever is missing, or gone, is skipped.

// ---- One soldier; all of these take null.

// He is scripted from now on, and has no request.
void TakeOver(Grimcloak2* soldier);
void SetSoldierType(Grimcloak2* soldier, GC2_TYPE type);
// These take him over first. Nothing without such a locator.
void SendTo(Grimcloak2* soldier, const char* locator, bool faceAsLocator = false);
void SendToCover(Grimcloak2* soldier, const char* locator);
void SendAlongPath(Grimcloak2* soldier, const char* path, const EscortSettings& settings);
void FollowHeroTo(Grimcloak2* soldier, const char* locator, float distance);
void LookAt(Grimcloak2* soldier, const Vec3& point); // while he has nothing else to do
void Shoot(Grimcloak2* soldier, bool on);            // a scripted one
void SetCannotBePushed(Grimcloak2* soldier);
void KeepToCoverIn(Grimcloak2* soldier, const char* region); // and in those that he has been given before
bool IsFree(const Grimcloak2* soldier);                      // a scripted one who has done what he was told
// Not in the hero's squad, and as far from him as he likes; or back to both.
void SetCompanionFollow(Grimcloak2* companion, bool follows);
// High cover to that side, as the locator stands and faces.
void TakeHighCover(Grimcloak2* soldier, const char* locator, GC2_TYPE side);

// ---- The two companions

struct Companions
{
    EntityRef<Grimcloak2> m_tobbin;
    EntityRef<Grimcloak2> m_velmira;

    void Find(const char* tobbin, const char* velmira);
    void FindOrMake(const char* tobbin, const char* velmira);
    // Either may be null.
    std::array<Grimcloak2*, 2> Get() const { return { m_tobbin.Get(), m_velmira.Get() }; }
    void SetType(GC2_TYPE type) const;
    void TakeOver() const;
    void SendTo(const char* tobbinLocator, const char* velmiraLocator) const;
    void SendToCover(const char* tobbinLocator, const char* velmiraLocator) const;
    void FollowHeroTo(const char* locator, float tobbinDistance, float velmiraDistance) const;
    void KnockBackFrom(const Vec3& point) const;
    bool AreInRegion(const char* region) const; // both; who is missing counts as there
    bool AreWithHeroIn(const char* region) const;
};

// The camera shakes for so many seconds; the hero and the companions stagger away from the locator, if there
// is one, unhurt.
void BlastAt(const char* locator, const Companions& companions, float shake, float seconds);

// ---- The enemies: living soldiers of the other side. Scripted characters and companions are none.

// Those that the game has made and not yet freed, less so many companions.
int CountEnemies(int companions);
// Both in the order in which they came. The first also visits those of the other side whom a script has taken
// over.
template<class Visit> // void(Grimcloak2&)
void ForEachHostile(Visit visit)
{
    for (TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
        if (Grimcloak2* const soldier = EntityRef<Grimcloak2>(target.m_handle).Get();
            soldier && soldier->m_health > 0)
            visit(*soldier);
}
template<class Visit>
void ForEachEnemy(Visit visit)
{
    ForEachHostile(
        [&](Grimcloak2& soldier)
        {
            if (!soldier.IsScripted())
                visit(soldier);
        });
}
bool IsAnyNPCInRegion(const char* region);
enum class Ahead
{
    NotBelow,    // by more than a metre
    NotTowardsX, // at any height, as the next
    Anywhere,
};
GDBHandle FindNearestNPCAhead(const Grimcloak2& searcher, Ahead where, const GDBHandle& spared = {});
Grimcloak2* GetWaveSoldier(Spawner2Wave* wave, int member);     // null when he is none, or gone
Grimcloak2* GetSpawnedSoldier(const char* spawner, int member); // of its current wave; likewise

// ---- The hero

// The five spells that the story has taught him by its later chapters.
void GiveStorySpells();
void LockPlayer(); // he takes no orders

// ---- Somebody's health, at the edge of the screen. Without him the bar is hidden.

void ShowHealth(HealthBarSlot slot, float health, float maximum, const char* nameTextId); // 0: hidden
void ShowHealthBar(HealthBarSlot slot, const NPC* npc, float maximum, const char* nameTextId);
void ShowBossBar(const NPC* boss, const char* nameTextId);
void HideBossBar();
