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
    const Fighter& caster = Fighter::Spawn({ 6, 0, 1 }, TargetCategory::Good);
    const Vec3 target = { -2, 1.5f, 6.75f };
    const ScreenPicture calm = TakePicture("spells-none");

    for (const std::string name : { "Torpex", "Disarmis", "Ignivex", "Dolorix", "Tardivia", "Saxifex",
                                    "Wardlight", "VolatileFlask", "Pixletbane", "GloomDust", "StranguloGas" })
    {
        const GDBHandle spell =
            Launch(caster, SpellTypeByName(name.c_str()), (name + "_Aldren").c_str(), target);
        const auto getShot = [&]
        {
            SpellsMgr::SustainSpell(&spell, 0);
            return Get(spell).GetShots().front();
        };
        EXPECT_GT(Listen(0.04f).GetPeak(), 0) << name;
        EXPECT_TRUE(IsGameEffectPlaying(getShot().m_effect)) << name;
        ASSERT_TRUE(RunUntil([&] { return getShot().m_spent; }));
        SpellsMgr::CancelSpell(&spell);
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
    Hold(VK_LSHIFT);
    Run(1);
    EXPECT_TRUE(Listen(0.3f).Has(329.6f)); // the shield's hum
    EXPECT_GT(TakePicture("spell-Aegisca").GetDifference(calm, 20), 0.02f);
}
