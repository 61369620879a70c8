/*
 * Checks what spells look and sound like by comparing pictures of the running game with one of the
 * same view taken before anything was cast, and by listening to short stretches of sound. A
 * picture must differ enough to show the effect. Where spells follow one another, the scenes wait
 * until no spell effect is left, since a remnant would count towards the next picture.
 */
#include "GameUtils/GameUtils.h"
#include "Spells/tests/SpellSceneTest.h"
#include "tests/support/Recording.h"

namespace
{
class SpellLookScene : public SpellSceneTest
{
};
}

// Each crosses the hero's view from the right, and strikes a wall.
TEST_F(SpellLookScene, EachSpellOfTheHeroIsSeenAndHeard)
{
    m_yard.Wall({ 0, 0, 7 }, { 30, 6, 0.5f });
    EnterYard();
    Run(3.1f); // effects fade in after a load
    const Fighter& caster = Fighter::Spawn({ 8, 0, 1 }, TargetCategory::Good);
    const Vec3 target = { 1, 1.5f, 6.75f };
    const ScreenPicture calm = TakePicture("spells-none");

    for (const std::string name : { "Torpex", "Disarmis", "Ignivex", "Dolorix", "Tardivia", "Saxifex",
                                    "Wardlight", "VolatileFlask", "Pixletbane", "GloomDust", "StranguloGas" })
    {
        const GDBHandle spell =
            Launch(caster, SpellTypeByName(name.c_str()), (name + "_Aldren").c_str(), target);
        // Each look at the shot also sustains the spell, so waiting through this function keeps a
        // stream from ending early. It returns a copy of the first shot.
        const auto getShot = [&]
        {
            SpellsMgr::SustainSpell(&spell, 0);
            return Get(spell).GetShots().front();
        };
        EXPECT_GT(Listen(0.04f).GetPeak(), 0) << name;
        EXPECT_TRUE(IsGameEffectPlaying(getShot().m_effect)) << name;
        ASSERT_TRUE(RunUntil([&] { return getShot().m_spent; }));
        // Ends what would go on firing and keep effects alive. For a shot that has already been
        // launched it changes nothing.
        SpellsMgr::CancelSpell(&spell);
        // A spell with a blast is given longer to be heard.
        EXPECT_GT(Listen(Get(spell).m_pDescriptor->m_blastRadius > 0 ? 0.3f : 0.1f).GetPeak(), 0.005f)
            << name;
        EXPECT_GT(TakePicture("spell-" + name).GetDifference(calm, 40), 0.0005f) << name;
        EXPECT_TRUE(RunUntil([] { return CountSpellEffects() == 0; }, 4)) << name;
    }

    // So many glimpses have not misled the exposure.
    EXPECT_LT(TakePicture("spells-over").GetDifference(calm), 0.05f);

    Select(SPELL_DISARMIS);
    Hold(MouseButton::Left);
    Run(0.8f);
    EXPECT_GT(TakePicture("spell-charge").GetDifference(calm, 40), 0.0005f);
    // The mouse button is still held, so the shield has to come up out of a charge.
    Hold(VK_LSHIFT);
    Run(1);
    EXPECT_TRUE(Listen(0.3f).Has(329.6f)); // the shield's hum
    EXPECT_GT(TakePicture("spell-Aegisca").GetDifference(calm, 20), 0.02f);
}

TEST_F(SpellLookScene, WhatOnlyOthersCastIsSeenToo)
{
    EnterYard();
    Run(3.1f);
    const Fighter& caster = Fighter::Spawn({ 2, 0, 4 });
    const Fighter& foe = Fighter::Spawn({ 8, 0, 4 }, TargetCategory::Good);
    const Vec3 target = { 0.6f, 0.3f, 6 };
    const ScreenPicture calm = TakePicture("others-none");
    const auto getChange = [&](const std::string& name)
    { return TakePicture("others-" + name).GetDifference(calm, 20); };

    for (const auto& [type, name] :
         { std::pair(SPELL_GLIMMEN, "Glimmen_Aldren"), std::pair(SPELL_RESERAVO, "Reseravo_Velmira"),
           std::pair(SPELL_GIANT_ROCK, "GiantRock") })
    {
        // Cast and not launched, so that the picture shows the spell while it is still held.
        const GDBHandle spell = Cast(caster, type, name, target);
        Sustain(spell, 0.5f);
        EXPECT_GT(getChange(name), 0.003f) << name;
        SpellsMgr::ReleaseSpell(&spell); // the glows go out, the rock flies and bursts
        EXPECT_TRUE(RunUntil([] { return CountSpellEffects() == 0; }, 4)) << name;
    }

    const GDBHandle shield = Launch(caster, SPELL_AEGISCA, "Aegisca_Grimcloak", {});
    // The foe's spell breaks the shield, and the picture taken afterwards must show the pieces.
    Launch(foe, SPELL_DISARMIS, "Disarmis_Grimcloak", caster.GetChest());
    Sustain(shield, 1);
    Run(0.2f);
    EXPECT_GT(getChange("shattered"), 0.02f);
    EXPECT_TRUE(WasHeard("Play_Aegisca_Hit"));
    EXPECT_TRUE(RunUntil([] { return CountSpellEffects() == 0; }, 2));
}

TEST_F(SpellLookScene, TheSelectionScreenMarksTheChoiceAlsoOfAPotion)
{
    EnterYard();
    SpellLoadout& loadout = Hero().m_loadout;
    loadout.GiveAllPlayerSpells();
    loadout.AddSpell(SPELL_PIXLETBANE, "Pixletbane_Aldren");
    Hero().m_permissions.m_cast = false; // no reticule changes with the choice
    Run(1);
    const auto show = [&](SpellType type)
    {
        loadout.SelectSpell(type, false);
        return TakePicture("spell-choice-" + std::to_string(type));
    };
    // The pictures are compared with another choice and not with an empty screen, so what differs
    // is the mark moving from one entry to the next.
    const ScreenPicture lastWithAKey = show(SPELL_SAXIFEX);
    EXPECT_GT(show(SPELL_TARDIVIA).GetDifference(lastWithAKey, 40), 0.003f);
    EXPECT_GT(show(SPELL_PIXLETBANE).GetDifference(lastWithAKey, 40), 0.003f);
}

TEST_F(SpellLookScene, TheReticuleShowsHowFarAReloadHasCome)
{
    m_yard.Wall({ 0, 0, 7 }, { 30, 6, 0.5f });
    EnterYard();
    Run(3.1f);
    Select(SPELL_IGNIVEX);
    // Without permission to cast there is no reticule, which gives a picture of the bare
    // background to measure against.
    Hero().m_permissions.m_cast = false;
    Step(2);
    const ScreenPicture bare = TakePicture("reload-none");
    Hero().m_permissions.m_cast = true;
    // How far above the middle of the screen something is drawn.
    const auto getReach = [&](const char* name)
    {
        SpellsMgr::TerminateAllSpells(); // their light would count too
        Step(2);
        const ScreenPicture picture = TakePicture(name);
        const auto getBlue = [](const ScreenPicture& of, float y) { return int(of.At(0.5f, y) & 255); };
        float y = 0.3f;
        while (y < 0.5f && getBlue(picture, y) < getBlue(bare, y) + 40)
            y += 0.002f;
        return 0.5f - y;
    };

    HeroCastsAt({ 0, 20, 20 }, 0.3f);
    const float early = getReach("reload-early");
    Run(1.8f);
    const float late = getReach("reload-late");
    // The reticule must still be there, or a reach of 0 would pass the next check as well.
    EXPECT_GT(late, 0.02f);
    EXPECT_LT(late, 0.75f * early);
}
