// Spells, and the props and regions that answer them.
#include "Entity/Clutter.h"
#include "Entity/ExplodingBrazier.h"
#include "Region/CoverRegion.h"
#include "SampleData/Content/Props.h"
#include "Spells/tests/SpellSceneTest.h"

#include <algorithm>

namespace
{
class SpellReceiverScene : public SpellSceneTest
{
protected:
    // Returns the node, so that a caller can go on setting keys of its own. The type is also
    // entered as the function.
    LevelData::Node& AddBox(const char* name, const char* type, const Vec3& position, const Vec3& size)
    {
        return m_yard.Entity(name, type, position).Set("Function", type).Set("Type", "Box").Set("Size", size);
    }
};
}

TEST_F(SpellReceiverScene, AnEventRegionCountsTheHerosShotsOnly)
{
    // Index 0 ties these keys together as one event of the region.
    const auto item = [](const char* key) { return NameKey::MakeIndexed(key, 0); };
    AddBox("Target", "EventRegion", { 0, 0, 8 }, { 3, 4, 0.2f })
        .Set("StartActive", true)
        .Set(item("Event"), "PlaySFX")
        .Set(item("SFXName"), "Play_Gate")
        .Set(item("EventAction"), "ON_SPELL")
        .Set(item("ValidSpells"), "ANY_PLAYER")
        .Set(item("NumSpells"), 3);
    m_yard.Wall({ 0, 0, 8.6f }, { 6, 4, 0.5f }); // each shot ends in the step that crosses the region
    EnterYard();
    SetFrameTime(100);
    const Fighter& soldier = Fighter::Spawn({ 3, 0, 0 });
    // The soldier shoots first in each round. If his shots counted, his second would be the third
    // in all, and the gate would be heard in the second round, before the check there.
    for (int shot = 0; shot < 3; ++shot)
    {
        Launch(soldier, SPELL_TORPEX, "Torpex_Grimcloak", { 0, 1, 8 });
        Run(1);
        EXPECT_FALSE(WasHeard("Play_Gate"));
        HeroCastsAt({ 0, 1, 8 }, 1);
    }
    EXPECT_EQ(CountHeard("Play_Gate"), 1);
}

TEST_F(SpellReceiverScene, ABlastSetsOffABrazierAndScattersWhatIsNear)
{
    AddBrazier(m_yard.m_pack, m_yard.m_level, "Brazier", { 0, 0, 12 });
    AddBarrel(m_yard.m_pack, m_yard.m_level, "Barrel", { -1.5f, 0, 12 });
    AddBox("Cover", "Region_CoverRegion", { 0, 0, 14 }, { 6, 1, 0.5f })
        .Set("StartEnabled", true)
        .Set("IgnivexOnly", 1.0f)
        .SetItems("ClutterObjects", { "Sandbag" })
        .Set("ClutterHitPoints", 1000.0f);
    EnterYard();
    const Fighter& soldier = Fighter::Spawn({ 1.5f, 0, 12 });
    const Fighter& companion = Fighter::Spawn({ 1.5f, 0, 11 }, TargetCategory::Good);
    const CoverRegion* const cover = Find<CoverRegion>("Cover");
    ASSERT_TRUE(cover);
    HeroCastsAt({ -2.8f, 0.4f, 14 });
    // A Torpex leaves the cover whole, as it is set to answer to Ignivex alone.
    EXPECT_EQ(cover->m_hitPoints, 1000);

    Select(SPELL_IGNIVEX);
    HeroCastsAt({ 0, BrazierHeight, 12 }, 2);
    EXPECT_EQ(Find<ExplodingBrazier>("Brazier")->m_health, 0);
    // One blast is the spell's and the other the brazier's. Neither is a direct hit, as he stands
    // 1.5 to the side of the line of fire.
    EXPECT_EQ(soldier.m_hits.size(), 2u);
    EXPECT_EQ(std::ranges::count(soldier.m_hits, HIT_AREA, &HitMessage::m_mode), 2);
    // It started at -1.5, so it was pushed away from the brazier.
    EXPECT_LT(Find<Clutter>("Barrel")->m_worldMatrix.GetTranslation().x, -2);
    EXPECT_LT(cover->m_hitPoints, 1000);
    // OnHit ignores hits from his own side. The brazier's blast must therefore either spare him or
    // carry the side of the hero who set it off.
    EXPECT_EQ(companion.m_health, 100);
}
