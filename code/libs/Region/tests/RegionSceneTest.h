#pragma once

#include "GameUtils/GameUtils.h"
#include "Player/tests/HeroSceneTest.h"
#include "Region/RegionMgr.h"
#include "SampleData/Content/Regions.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <utility>

// A wide yard, in which the hero begins away from the regions. The game event "Note" is written down, and
// "Remove" ends the entity that its data names.
class RegionSceneTest : public HeroSceneTest
{
protected:
    static constexpr Vec3 Away = { 0, 0, -20 };
    static constexpr Vec3 Middle = {};

    RegionSceneTest() { m_yard.Floor(60, 60).Hero(Away); }

    void EnterYard()
    {
        Enter(m_yard);
        s_notes.clear();
        GameEventManager::Register("Note", [](const char* data, CeScreen*) { s_notes += data ? data : "!"; });
        GameEventManager::Register("Remove", [](const char* data, CeScreen*) { Remove(data); });
    }

    LevelData::Node& Region(const char* name, const char* type, const Vec3& position = Middle,
                            const Vec3& size = { 2, 3, 2 })
    {
        return AddRegion(m_yard.m_level, name, type, position, size);
    }
    // It notes its name at each entry.
    LevelData::Node& NotingRegion(const char* name, const Vec3& position = Middle,
                                  const Vec3& size = { 2, 3, 2 })
    {
        return Region(name, "Region_GameEvent", position, size)
            .Set("GameEvent", "Note")
            .Set("EventData", name);
    }
    // Made only when somebody asks for it.
    LevelData::Node& Marker(const char* name)
    {
        return m_yard.Entity(name, "Locator").Change("Creation", "Manual");
    }

    static void GoTo(const Vec3& position, int frames = 1)
    {
        Hero().m_worldMatrix.SetTranslation(position);
        Step(frames);
    }
    static void Visit(const Vec3& position = Middle)
    {
        GoTo(position);
        GoTo(Away);
    }

    // What the hero's dash does to regions: over the middle, and he still is where he was.
    static void ProbeDash()
    {
        const Vec3 place = Hero().GetPosition();
        RegionMgr::SetDashProbe(true);
        for (float z = -5; z < 5; z += 0.2f)
        {
            Hero().m_worldMatrix.SetTranslation({ 0, 0, z });
            RegionMgr::Update();
        }
        Hero().m_worldMatrix.SetTranslation(place);
        RegionMgr::SetDashProbe(false);
    }

    static GDBHandle GetHandle(const char* name) { return EntityRef<void>::Find(name).GetHandle(); }
    static void Remove(const char* name) { KillEntityByHandle(GetHandle(name)); }
    static std::string TakeNotes() { return std::exchange(s_notes, {}); }

    // A bolt along z, which has struck or passed the middle when this returns.
    static void Shoot(bool byHero = true, float seconds = 1)
    {
        Matrix44 wand = MatrixIdentity;
        wand.SetTranslation({ 0, 1, -10 });
        SpellCastParams params = { .m_caster = byHero ? Hero().m_handle : GDBHandle(),
                                   .m_casterKind = byHero ? PLAYER_ON_FOOT : NPC_GRIMCLOAK2,
                                   .m_side = byHero ? TargetCategory::Good : TargetCategory::Evil };
        params.m_aim.m_pLaunchMatrix = &wand;
        GDBHandle spell;
        ASSERT_TRUE(
            SpellsMgr::CastTorpex(&spell, SpellsMgr::FindSpellData("Torpex_Aldren", SPELL_TORPEX), params));
        SpellsMgr::LaunchSpell(&spell);
        Run(seconds);
    }

    Location m_yard;
    static inline std::string s_notes;
};
