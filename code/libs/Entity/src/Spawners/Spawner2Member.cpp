/*
 * Brings a single member into the world and tells later whether it is gone or dead. Spawn creates
 * the entity from a template, notes its handle, name and kind, enters fighters into the squad and
 * gives soldiers their settings. The queries rest on that handle and kind alone, so they still
 * work after the entity has disappeared. Their argument decides what a member without a handle
 * counts as.
 */
#include "AI/Squad.h"
#include "Entity/GameEffect.h"
#include "Entity/Spawner2.h"
#include "Entity/TemplateSpawn.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Grimcloak2.h"
#include "Region/RegionMgr.h"

namespace
{
// Soldiers and spiders fight, and die. Anything else is only made.
bool Fights(int kind)
{
    return kind == NPC_GRIMCLOAK2 || kind == NPC_SMALL_SPIDER;
}

// Unless somebody else has it by now, the name of one who is gone keeps no place in the squad.
void GiveBackPlace(Squad& squad, const NameKey& name)
{
    if (GDBHandle other; !name.IsNone() && !FindEntityHandle(&other, name.GetText()))
        squad.RemoveMemberByName(name);
}

void SetUpSoldier(const Spawner2Member& member, Grimcloak2& soldier, const Spawner2SquadSettings& settings,
                  std::span<const NameKey> tetherRegions)
{
    // Names without a region are passed over.
    for (const NameKey& name : tetherRegions)
        if (const RegionRecord* const region = RegionMgr::FindRegion(REGIONS_PLAIN, name))
            soldier.AddCoverTetherRegion(region->m_handle);
    if (!settings.m_spawnedTarget.IsNone())
        soldier.SetForcedTarget(&settings.m_spawnedTarget);
    for (const NameKey& region : member.m_triggeredRegions)
        RegionMgr::SetRegionTriggeredBy(region, soldier.m_name);
    // The flags are only ever switched on, so what the soldier has already stays. CowboyShort sets
    // both this one and the next.
    soldier.m_cowboyDeath |= member.m_death != Spawner2Member::Death::Usual;
    soldier.m_balconyFall |= member.m_death == Spawner2Member::Death::CowboyShort;
    if (member.m_closeObjective)
        soldier.SetNearSelectorMode(1);
    if (member.m_notTargetable)
        soldier.m_targetWeight = 0;
    soldier.m_noReaction |= member.m_noReaction;
}
}

void Spawner2Member::Spawn(const Spawner2SquadSettings& settings, std::span<const NameKey> tetherRegions)
{
    Squad* const squad = settings.m_squad.Get();
    // The old name must be given back before m_name takes the new one below.
    if (squad)
        GiveBackPlace(*squad, m_name);
    {
        // The inner block matters: at its end the destructor restores the template and passes on
        // the objective, before the soldier is set up.
        TemplateSpawn spawn(m_template);
        NamedData* const node = spawn.GetNode();
        if (!node)
            return;
        if (GDBHandle other; node->StringEquals("EntityType", "Grimcloak2"))
        {
            // Many soldiers can share a template, so each gets a name of its own. Others get one
            // only if the template's name is already in use.
            spawn.GiveName();
            spawn.GiveVoice();
        }
        else if (FindEntityHandle(&other, m_template.GetText()))
            spawn.GiveName(); // squads know their members by name
        spawn.Place(m_position, m_rotation);
        spawn.Override("ObjectivePosition", m_objectivePosition);
        spawn.Override("FlitstrideType", m_flitstrideType);
        if (!spawn.Create(&m_handle))
            return;
        m_name = spawn.GetName();
    }
    const GDBEntry* const entry = GameDB::GetEntry(&m_handle);
    if (!entry)
        return;
    // Kept because IsGone needs the kind when there is no entry left to ask.
    m_kind = entry->m_subtype;
    if (squad && Fights(m_kind))
        squad->AddMember(m_name);
    if (Grimcloak2* const soldier = GetGrimcloak2())
        SetUpSoldier(*this, *soldier, settings, tetherRegions);
}

Grimcloak2* Spawner2Member::GetGrimcloak2() const
{
    return EntityRef<Grimcloak2>(m_handle).Get();
}

bool Spawner2Member::HasSpecialArrival() const
{
    return !m_flitstrideType.IsNone() || m_template == "Cover_HL_1:NME_C_HL_1" ||
           m_template == "Cover_HR_2:NME_C_HR_2";
}

bool Spawner2Member::IsGone(bool ifNotSpawned) const
{
    if (m_handle.IsNone())
        return ifNotSpawned;
    // A fighter is gone when its entity is. Other things count as gone once they have been made,
    // except an effect, which has to finish playing.
    if (Fights(m_kind))
        return !GameDB::GetEntry(&m_handle);
    return m_kind != GameEffect::Kind || !IsGameEffectPlaying(m_handle);
}

bool Spawner2Member::IsHealthZero(bool ifNotSpawned) const
{
    if (m_handle.IsNone() || !Fights(m_kind))
        return IsGone(ifNotSpawned);
    const NPC* const npc = NPC::Find(m_handle);
    // A dead fighter whose body still lies there has no health left but isn't gone yet, so this
    // turns true earlier than IsGone.
    return !npc || npc->m_health <= 0;
}

bool Spawner2Member::IsDead() const
{
    return IsHealthZero(false);
}
