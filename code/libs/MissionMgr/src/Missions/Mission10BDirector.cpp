#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "Mission10B.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <utility>

namespace
{
constexpr int MaxBatch = 16;
constexpr int MostEnemies = 8;

bool IsOnWestFloor5()
{
    return IsHeroIn("M10B_REG_LocationTracker_Floor_5West_1") ||
           IsHeroIn("M10B_REG_LocationTracker_Floor_5West_2");
}

// Those far above him whom nobody sees.
void CullEnemies()
{
    constexpr float Above = 7;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return;
    std::array<GDBHandle, Grimcloak2::MaxSoldiers> left;
    std::size_t count = 0;
    const auto check = [&](const Grimcloak2& enemy)
    {
        if (enemy.GetPosition().y > hero->GetPosition().y + Above &&
            !IsPointOnScreen(enemy.GetPosition(), 1, 1) && count < left.size())
            left[count++] = enemy.m_handle;
    };
    ForEachEnemy(check);
    for (std::size_t i = 0; i < count; ++i)
        KillEntityByHandle(left[i]);
}
}

void StairDirector::Start(const StairRequest& request)
{
    m_request = request;
    m_wanted = request.m_count;
    m_attempts = m_spawned = 0;
    *m_spawner = '\0';
    if (request.m_west)
        m_side = STAIR_WEST;
    else if (IsHeroIn("M10B_REG_LocationTracker_East") && !g_mission10B.m_slowMotion)
        m_side = STAIR_EAST;
    else if (Exists("M10B_REG_LocationTracker_West"))
        m_side = STAIR_WEST;
    else if (!m_firstRequest || g_mission10B.m_restarted)
        m_side = STAIR_EAST;
    if (!m_firstRequest || g_mission10B.m_restarted)
        SetMusicState(rand() % 3 ? "MarbleStairs_CombatSting" : "MarbleStairs_CombatIntro");
    m_firstRequest = m_tensionSet = false;
}

void StairDirector::Stop()
{
    m_on = false;
    m_request.m_count = 0;
}

void StairDirector::TrackFloor()
{
    const auto isOn = [](int floor)
    {
        char name[48];
        if (floor == 5)
            return IsHeroIn("M10B_REG_LocationTracker_Floor_5East_1") ||
                   IsHeroIn("M10B_REG_LocationTracker_Floor_5East_2") || IsOnWestFloor5();
        snprintf(name, sizeof name, "M10B_REG_LocationTracker_Floor_%d", floor);
        return IsHeroIn(name);
    };
    for (int floor = TopFloor; floor >= 0; --floor)
        if (isOn(floor))
        {
            m_floor = floor;
            break;
        }
    m_newFloor |= m_floor < m_lowestFloor;
    m_lowestFloor = std::min(m_lowestFloor, m_floor);
}

void StairDirector::RequestForFloor()
{
    constexpr int LowestWithEnemies = 2;
    if (!m_newFloor || m_request.m_count > 0 || m_floor < LowestWithEnemies || m_floorUsed[m_floor])
        return;
    m_floorUsed[m_floor] = true;
    m_newFloor = false;
    const int most = g_mission10B.m_firstPairGone ? 8 : 6;
    int count = m_carryOver + 3;
    if (count < most)
        count += rand() % (most + 1 - count);
    Start({ .m_count = count, .m_kind = rand() % STAIR_ENEMY_COUNT, .m_west = IsOnWestFloor5() });
}

// One that was used before gives way to the next kind.
void StairDirector::ChooseSpawner()
{
    constexpr const char* kinds[] = { "HighCover", "Dueller", "Sniper" };
    const int floor = std::clamp(m_floor, 2, TopFloor);
    const bool hasNear =
        m_side == STAIR_EAST ? m_floor % 2 != 0 : m_floor == 2 || m_floor == 3 || m_floor == 5;
    const bool isNear = hasNear && IsHeroIn("M10B_REG_LocationTracker_Near");
    const auto name = [&]
    {
        snprintf(m_spawner, sizeof m_spawner, "M10B_SPAWN_%d_%s_%s%s", floor, kinds[m_request.m_kind],
                 m_side == STAIR_EAST ? "East" : "West", isNear ? "_Near" : "");
    };
    name();
    if (Exists(m_spawner))
    {
        m_request.m_kind = (m_request.m_kind + 1) % STAIR_ENEMY_COUNT;
        name();
    }
    CreateEntities({ m_spawner });
}

void StairDirector::End(int missing)
{
    m_carryOver = missing;
    m_request.m_count = m_attempts = 0;
}

void StairDirector::UpdateRequest()
{
    if (m_request.m_count < 1)
        return;
    ++m_attempts;
    const int room = MostEnemies - g_mission10B.CountEnemies();
    if (room <= 0)
    {
        if (m_attempts > MaxPatience)
            End(m_wanted - m_spawned);
        return;
    }
    if (!*m_spawner)
        ChooseSpawner();
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(m_spawner).Get();
    Spawner2Wave* const wave = spawner ? spawner->m_pCurrentWave : nullptr;
    const int memberCount = wave ? wave->GetMemberCount() : 0;
    if (memberCount < std::min(m_request.m_count, room))
        m_request.m_count = memberCount;
    if (m_request.m_count < 1)
        return End(0);

    Spawner2Member* free[MaxBatch];
    int freeCount = 0;
    for (Spawner2Member& member : wave->m_members)
    {
        const bool isThere = !member.m_handle.IsNone() && GameDB::GetEntry(&member.m_handle);
        const bool isSeen = !member.HasSpecialArrival() && !m_request.m_allowInView &&
                            IsPointOnScreen(member.m_position, 1, 1);
        if (!isThere && !isSeen && freeCount < MaxBatch)
            free[freeCount++] = &member;
    }
    const int batch = std::min({ m_request.m_count, room, freeCount });
    for (int i = 0; i < batch; ++i)
    {
        std::swap(free[i], free[i + rand() % (freeCount - i)]);
        free[i]->Spawn(*wave->m_pSettings, wave->m_tetherRegions);
    }
    m_spawned += batch;
    m_request.m_count -= batch;
    if (m_request.m_count < 1)
        End(0);
}

void StairDirector::Update()
{
    if (!m_on)
        return;
    TrackFloor();
    CullEnemies();
    RequestForFloor();
    if (!m_tensionSet && m_request.m_count < 1 && m_floor != TopFloor && g_mission10B.CountEnemies() < 1)
    {
        SetMusicState("MarbleStairs_Tension");
        m_tensionSet = true;
    }
    UpdateRequest();
}

// ---- The stairs themselves

namespace
{
// Now and then, as long as nothing else shakes them.
void RumbleStairs(Mission10BRecord& mission)
{
    constexpr float Pause = 2;
    if (UnscaledNow() < mission.m_rumbleEnd || rand() % 60)
        return;
    if (!CameraMgr::IsShaking())
        CameraMgr::StartShake(1, rand() % 4 ? 0.5f : 1);
    AudioManager::PostEventByName("MSGHC_PlayCameraShake");
    mission.m_rumbleEnd = UnscaledNow() + Pause;
    for (int i = 1; i <= 16; ++i)
    {
        char name[32];
        snprintf(name, sizeof name, "VFX_Rumble_Dust_%i", i);
        StartPlacedEffect(name);
    }
}

// He may dash further from the top, and does it in slow motion.
void WatchDashFromTop(Mission10BRecord& mission)
{
    constexpr float FarDash = 12;
    const bool isDashing = PlayerFlitstride::IsDashing();
    const bool isAtTop =
        IsHeroIn("M10B_REG_HeroFlitstrideAtTop") && IsLocatorOnScreen("M10B_HeroFlitstrideCanSee", 1, 1);
    PlayerFlitstride::Distance = isAtTop ? FarDash : mission.m_savedDashDistance;
    if (isAtTop && isDashing && !mission.m_slowMotion && !mission.m_slowMotionDone)
    {
        SetTimeScale(true, 0.3f, 0.3f);
        mission.m_slowMotion = true;
    }
    if (!mission.m_slowMotion || isDashing)
        return;
    ResetTimeScale(0);
    mission.m_slowMotion = false;
    mission.m_slowMotionDone = true;
    KillEntities({ "M10B_REG_NoFlitstride_2", "M10B_REG_NoFlitstride_3" });
}
}

int Mission10BRecord::CountEnemies() const
{
    const auto companions = m_companions.Get();
    return ::CountEnemies(static_cast<int>(companions.size() - std::ranges::count(companions, nullptr)));
}

void Mission10BRecord::UpdateStairs()
{
    RumbleStairs(*this);
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (m_stumblePending && hero && !PlayerFlitstride::IsDashing())
    {
        m_stumblePending = false;
        if (Vec3 point; GetLocatorPosition("M10A_LOC_B_HitFromPos", &point))
            hero->GetHit(point);
    }
    WatchDashFromTop(*this);
    m_director.Update();
}

void Mission10BRecord::AimCompanion(Grimcloak2* companion) const
{
    if (!companion)
        return;
    if (!companion->HasTarget())
    {
        const GDBHandle nearest = FindNearestNPCAhead(*companion, Ahead::NotTowardsX);
        if (nearest.IsNone())
            return Shoot(companion, false);
        companion->SetForcedTarget(&nearest);
    }
    Shoot(companion, true);
}

void Mission10BRecord::WatchLoopingSpawner(const char* name, const char* dialogue, Grimcloak2* companion)
{
    constexpr int ManyKills = 4;
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get();
    Spawner2Wave* const wave = spawner ? spawner->m_pCurrentWave : nullptr;
    for (int i = 0; wave && companion && i < wave->GetMemberCount(); ++i)
    {
        const Grimcloak2* const soldier = GetWaveSoldier(wave, i);
        if (!soldier)
            continue;
        if (soldier->m_health > 0)
            companion->SetForcedTarget(&soldier->m_handle);
        else if (soldier->m_hitByPlayer &&
                 !std::ranges::count(m_counted, soldier->m_handle.m_id, &GDBHandle::m_id))
        {
            m_counted[m_companionKills++ % m_counted.size()] = soldier->m_handle;
            if (m_companionKills >= ManyKills)
                TriggerDialogue(dialogue);
        }
    }
}
