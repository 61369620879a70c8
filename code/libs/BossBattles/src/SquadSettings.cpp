/*
 * Keeps the list of soldiers for a fight and spawns them at flitstride locators, up to a number
 * alive at once. ReadMembers and ReadWave set the list and the wave; SpawnWave then picks a
 * locator and has SpawnNext bring the next member there, one soldier at a time. Members hold
 * handles that are looked up afresh at each use, so a soldier who is gone stops counting. The used
 * places carry over from wave to wave and go into each choice of locator.
 */
#include "SquadSettings.h"

#include "Entity/TemplateSpawn.h"
#include "GameUtils/GameUtils.h"
#include "Region/RegionMgr.h"

#include <algorithm>
#include <cstring>

void SquadSettings::ReadMembers(const BossSettings& settings)
{
    // Members without a soldier to be found are dropped, including those who never came.
    for (Member& member : m_lstMembers)
        if (EntityRef<Grimcloak2>(member.m_soldier).Get())
            member.m_isFormer = true;
        else
            m_lstMembers.Remove(&member);
    for (const NamedDataElement& element : settings.m_elements)
        if (strcmp(settings.GetName(element), "NPC") == 0)
            m_lstMembers.PushBack({ .m_template = settings.GetText(element) });
}

void SquadSettings::ReadWave(const BossSettings& settings)
{
    m_locationGroup = settings.GetText("BossFlitstrideLocationGroup");
    m_tetherRegion = settings.GetText("TetherRegion");
    m_maxAlive = settings.GetInt("MaxNumberInWave");
    m_rules.Read(settings);
}

void SquadSettings::SpawnWave(const Vec3& referencePoint)
{
    // Former members do not count: with m_maxAlive 3, one soldier of this list and one former one,
    // 2 are missing.
    int missing = m_maxAlive;
    for (const Member& member : m_lstMembers)
        missing -= !member.m_isFormer && EntityRef<Grimcloak2>(member.m_soldier).Get();
    if (missing <= 0)
        return;
    const FlitstrideSettings& rule = m_rules.Get(m_rules.ChooseWeighted());
    const FlitstrideLocationGroup* const group = FlitstrideLocationGroup::Find(m_locationGroup);
    if (!group)
        FATAL("Cannot find flitstride group %s", m_locationGroup.GetText());
    // A try that finds no fitting locator is used up too, so the loop ends after m_count tries at
    // the latest.
    for (int tries = group->m_count; missing > 0 && tries > 0; --tries)
    {
        const int index = group->ChooseLocator(
            rule, { .m_reference = referencePoint, .m_usedPlaces = { m_usedPlaces.data(), m_usedCount } });
        if (index < 0)
            continue;
        const Vec3 place = group->Get(index).m_position;
        if (!SpawnNext(place))
            return;
        AddUsedPlace(place);
        --missing;
    }
}

void SquadSettings::AddUsedPlace(const Vec3& place)
{
    // When all 20 places are taken, the oldest drops out and the count stays, so the new one lands
    // at index 19.
    if (m_usedCount == m_usedPlaces.size())
        std::shift_left(m_usedPlaces.begin(), m_usedPlaces.end(), 1);
    else
        ++m_usedCount;
    m_usedPlaces[m_usedCount - 1] = place;
}

void SquadSettings::AddSoldiersPlaces()
{
    ForEachSoldier([this](const Grimcloak2& soldier) { AddUsedPlace(soldier.GetPosition()); });
}

void SquadSettings::SetType(GC2_TYPE type)
{
    m_type = type;
    ForEachSoldier([type](Grimcloak2& soldier) { soldier.SetType(type); });
}

void SquadSettings::SendHome()
{
    ForEachSoldier([](Grimcloak2& soldier) { soldier.StartDisflitstride(); });
    // Without handles they no longer count as alive, but m_hasCome stays set, so they are not
    // spawned again.
    for (Member& member : m_lstMembers)
        member.m_soldier = {};
}

bool SquadSettings::SpawnNext(const Vec3& place)
{
    GDBHandle other;
    // Passes over a template whose name already has an entity, and goes on to the next member when
    // a spawn fails.
    for (Member& member : m_lstMembers)
        if (!member.m_hasCome && !FindEntityHandle(&other, member.m_template.GetText()) &&
            Spawn(&member, place))
            return true;
    return false;
}

bool SquadSettings::Spawn(Member* member, const Vec3& place) const
{
    TemplateSpawn spawn(member->m_template);
    Quat rotation = QuatIdentity;
    if (const NamedData* const node = spawn.GetNode())
        node->GetQuaternion("Rotation", &rotation);
    spawn.GiveVoice();
    spawn.Place(place, rotation);
    if (!spawn.Create(&member->m_soldier))
        return false;
    // Set only after Create has succeeded, so a member whose spawn failed can be tried again.
    member->m_hasCome = true;
    if (Grimcloak2* const soldier = EntityRef<Grimcloak2>(member->m_soldier).Get())
    {
        if (m_type)
            soldier->SetType(*m_type);
        if (const RegionRecord* const region = RegionMgr::FindRegion(REGIONS_PLAIN, m_tetherRegion))
            soldier->AddCoverTetherRegion(region->m_handle);
    }
    return true;
}
