/*
 * Gives spell tests a yard and short ways to cast, launch, sustain and look up spells. A test
 * describes its spells in the yard, enters it, then casts through the hero's own loadout or
 * directly through the spell manager on behalf of an NPC. The direct way returns a handle, with
 * which the other helpers find the spell again after the scene has run.
 */
#pragma once

#include "Entity/GameEffect.h"
#include "Player/tests/HeroSceneTest.h"
#include "Spells/SpellsMgr.h"
#include "Spells/tests/Fighter.h"

// A wide yard with the hero at its origin, who faces along z.
class SpellSceneTest : public HeroSceneTest
{
protected:
    SpellSceneTest() { m_yard.Floor(100, 100).Hero({}); }

    void EnterYard()
    {
        Enter(m_yard);
        Run(0.2f);
    }

    LevelData::Node& Describe(const char* name, const char* type)
    {
        return m_yard.Add(name).Set("Type", "Spell").Set("EntityType", type);
    }

    // His own of that type.
    static void Select(SpellType type)
    {
        Hero().m_loadout.GiveAllPlayerSpells();
        Hero().m_loadout.SelectSpell(type, true);
    }

    static void HeroCastsAt(const Vec3& point, float thenRun = 0.7f)
    {
        Hero().CastSpellAtPoint(point, (point - Where()).Normalized());
        Run(thenRun);
    }

    // A held spell, from the middle of his body.
    static GDBHandle Cast(const NPC& caster, SpellType type, const char* descriptor, const Vec3& target,
                          SpellCastParams params = {})
    {
        Matrix44 wand = MatrixIdentity;
        wand.SetTranslation(caster.GetPosition() + WorldUp);
        const Vec3 direction = target - wand.GetTranslation();
        // These four fields replace whatever the caller passed; the rest of params goes through as
        // given. The aim points at locals of this call, so its pointers mean nothing once the call
        // returns.
        params.m_caster = caster.m_handle;
        params.m_casterKind = caster.m_npcType;
        params.m_side = caster.m_category;
        params.m_aim = { &caster.m_worldMatrix, &wand, &direction, &target };
        GDBHandle spell;
        EXPECT_TRUE(SpellsMgr::Cast(type, &spell, SpellsMgr::FindSpellData(descriptor, type), params))
            << descriptor;
        return spell;
    }

    static GDBHandle Launch(const NPC& caster, SpellType type, const char* descriptor, const Vec3& target,
                            const SpellCastParams& params = {})
    {
        const GDBHandle spell = Cast(caster, type, descriptor, target, params);
        SpellsMgr::LaunchSpell(&spell);
        return spell;
    }

    // While its caster attends to it.
    static void Sustain(const GDBHandle& spell, float seconds)
    {
        RunUntil([&] { return SpellsMgr::SustainSpell(&spell, 0) == SustainResult::Ended; }, seconds);
    }

    static LiveSpell& Get(const GDBHandle& spell)
    {
        // Throws where there is no spell, which ends the test at once. Fetch the reference again
        // after frames have run, for the spell may be gone by then.
        LiveSpell* const found = SpellsMgr::FindSpell(&spell);
        return found ? *found : throw std::runtime_error("The spell is gone");
    }

    static bool RunUntilEnding(const GDBHandle& spell, float seconds = 10)
    {
        // Get throws if the spell vanishes before a check sees it in its ending phase.
        return RunUntil([&] { return Get(spell).m_phase == SPELL_ENDING; }, seconds);
    }

    static int CountSpellEffects()
    {
        int count = 0;
        // The type test comes first, since the cast to GameEffect holds only for entries that pass
        // it; each match adds 1.
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
            count += IsEntityOfType<GameEffect>(entry) &&
                     static_cast<const GameEffect*>(entry.m_pData)->m_pDefinition->Has(GAME_EFFECT_BY_SPELL);
        return count;
    }

    static Vec3 HerosChest() { return Where() + WorldUp; }

    Location m_yard;
};
