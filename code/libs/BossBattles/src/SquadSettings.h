#pragma once

#include "Base/PooledList.h"
#include "BossBattles/src/BossSettings.h"
#include "BossBattles/src/FlitstrideSettingsArray.h"
#include "Npc/Grimcloak2.h"

#include <array>
#include <optional>

// The soldiers whom a boss calls in, wave by wave. Each of them comes once, at a locator where neither he nor
// anybody else has been lately.
class SquadSettings
{
public:
    SquadSettings() { m_lstMembers.Init("SquadSettings:m_lstMembers", HEAP_MISSION, 8); }
    SquadSettings(const SquadSettings&) = delete;
    ~SquadSettings() { m_lstMembers.Reset(); }

    // Each "NPC" is a soldier's template. Those who are there already stay, beyond the number of a wave.
    void ReadMembers(const BossSettings& settings);
    void ReadWave(const BossSettings& settings);

    // As many as the wave lacks. Their distances count from the reference point.
    void SpawnWave(const Vec3& referencePoint);
    void AddUsedPlace(const Vec3& place); // where nobody is to appear for a while
    void AddSoldiersPlaces();             // the same for where they are

    void SetType(GC2_TYPE type); // of those who come later too
    void SendHome();

private:
    struct Member
    {
        NameKey m_template;
        bool m_hasCome = false;
        GDBHandle m_soldier;
        bool m_isFormer = false;
    };

    template<class Visit> // void(Grimcloak2&)
    void ForEachSoldier(Visit visit)
    {
        for (const Member& member : m_lstMembers)
            if (Grimcloak2* const soldier = EntityRef<Grimcloak2>(member.m_soldier).Get())
                visit(*soldier);
    }
    bool SpawnNext(const Vec3& place); // false when nobody is left
    bool Spawn(Member* member, const Vec3& place) const;

    PooledList<Member> m_lstMembers;
    FlitstrideSettingsArray m_rules;
    NameKey m_locationGroup;
    NameKey m_tetherRegion; // in which they take cover; none: anywhere
    std::int32_t m_maxAlive = 0;
    std::optional<GC2_TYPE> m_type; // none: the templates'

    std::array<Vec3, 20> m_usedPlaces; // the oldest first
    std::size_t m_usedCount = 0;
};
