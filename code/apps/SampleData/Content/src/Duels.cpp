/*
 * Turns a boss's fight into level data and script lines. The free functions add places and
 * sequences as nodes; DuelScript appends orders to the script it was given. Each order is opened
 * by Begin, filled by With and closed by End, which also makes the script wait for it, so orders
 * run one after another. A fight needs SetUp first, then a stage, and then as many attacks as it
 * likes.
 */
#include "SampleData/Content/Duels.h"

void AddBossPlaces(LevelData& level, const std::string& group, const std::vector<Vec3>& places)
{
    std::vector<std::string> names;
    for (const Vec3& place : places)
    {
        // The size is read before the push, so numbers begin at 1: Court1, Court2. The bare name
        // is left for the group.
        names.push_back(group + std::to_string(names.size() + 1));
        level.Add(names.back())
            .Set("EntityType", "Locator")
            .Set("Creation", "Immediate")
            .SetPlace(place, 180);
    }
    level.Add(group).Set("Type", "BossFlitstrideLocationGroup").SetItems("Location", names);
}

// A sequence is chosen by its stage, which must be the text that SetStage puts into StringFilter.
LevelData::Node& AddBossSequence(LevelData& level, const std::string& boss, const std::string& places,
                                 const std::string& stage, const std::vector<std::string>& states)
{
    return level.Add("")
        .Set("Type", "BossStateSequence")
        .Set("BossType", boss)
        .Set("BossFlitstrideLocationGroup", places)
        .SetItems("Filter", { stage })
        .Set("Weighting", 1.0f)
        .SetItems("State", states);
}

ScriptData& DuelScript::Begin(const char* order)
{
    // Returns the script, so that each With that follows belongs to this line.
    return m_script.Line("SetBossMode", m_mode).With("SubMode", order);
}

void DuelScript::End()
{
    // The boss goes in before the wait is begun; a With after End would land on the wait.
    m_script.With("Boss", m_boss).Line("WaitForBossModeFinished", m_boss);
}

void DuelScript::SetUp(const std::vector<DuelSpell>& spells, const std::string& places, float minDistance,
                       float maxDistance)
{
    Begin("SetSpells");
    for (const DuelSpell& spell : spells)
        m_script.With("Spell", spell.m_spell)
            .With("ChargeTime", spell.m_seconds)
            .With("Probability", 1)
            .With("SpellUse", spell.m_use);
    End();

    // The time on the floor begins with the fall, which takes nearly two seconds.
    Begin("SetGlobals")
        .With("FirstHitTimeline", "")
        .With("FirstTauntTimeline", "")
        .With("FirstTauntTimeline1", "")
        .With("BlockHoldDuration", 2.8f)
        .With("BlockSafeHoldDuration", 1.6f)
        .With("OnFloorTime", 2.6f)
        .With("GroundRepeat", 0);
    End();
    // Included here, so that the boss has somewhere to fly before his first attack.
    SetPlaces(places, minDistance, maxDistance);
}

void DuelScript::SetPlaces(const std::string& places, float minDistance, float maxDistance)
{
    Begin("SetFlitstride")
        .With("FlitstrideArcMaxHeight", 3.0f)
        .With("FlitstrideArcMinSpeed", 9.0f)
        .With("FlitstrideArcMaxSpeed", 13.0f)
        .With("FlyingRegion", "")
        .With("BossFlitstrideLocationGroup", places)
        .With("MinDistance", minDistance)
        .With("MaxDistance", maxDistance)
        .With("FOVCone", 180.0f)
        .With("InLos", 1)
        .With("Weight", 1.0f);
    End();
}

void DuelScript::SetStage(const std::string& stage)
{
    Begin("SetSequenceFilters")
        .With("UseFilterString", 1)
        .With("UsePlayerInCover", 1)
        .With("UseDistanceToPlayer", 1)
        .With("StringFilter", stage);
    End();
}

void DuelScript::CallSquad(const DuelSquad& squad)
{
    Begin("SetSquadMembers");
    for (const std::string& soldier : squad.m_soldiers)
        m_script.With("NPC", soldier);
    End();
    Begin("SetSquadWave")
        .With("BossFlitstrideLocationGroup", squad.m_places)
        .With("TetherRegion", "")
        .With("MaxNumberInWave", squad.m_most)
        .With("MinDistance", 6.0f)
        .With("InLos", 1)
        .With("Weight", 1.0f);
    End();
    // The orders above just describe the wave; this one brings it in.
    RefillSquad();
}

void DuelScript::RefillSquad()
{
    Begin("SpawnSquadWave");
    End();
}

void DuelScript::RemoveSquad()
{
    Begin("RemoveSquad");
    End();
}

void DuelScript::Attack()
{
    Begin("ChooseSequence");
    End();
}
