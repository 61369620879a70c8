/*
 * Plays a scripted fight in a small built level and checks that the friend gets into his cover
 * with shooting enabled and a target. The level gets its navigation, companion, locator, region
 * and soldiers before it is entered; only then are the characters looked up and adjusted.
 */
#include "MissionSceneTest.h"
#include "Npc/FriendMgr.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"

// The fight down the steps to the boathouse: the enemies stand lower than the hero and his friend.
class StepsScene : public MissionSceneTest
{
};

TEST_F(StepsScene, FromHisCoverTheFriendShootsAtThoseFurtherDown)
{
    constexpr char Tobbin[] = "Tobbin:TOBBIN_FINALE";
    constexpr char Gorvath[] = "Gorvath:NME_GCD_A_1_1";
    constexpr Vec3 HerosPlace = { 4, 0, -4 };
    constexpr Vec3 Cover = { 0, 0, -0.8f };
    constexpr float Below = -3;
    Location steps;
    steps.Floor(20, 20).Hero(HerosPlace).Script("mis_10d_brackenhallvarious_boathouse");
    // The second block starts at -3.5 and is 0.5 high, so its top, -3.5 + 0.5 = -3, is the
    // enemies' ground.
    steps.Wall({}, { 4, 1.1f, 0.5f }).Wall({ 0, Below - 0.5f, 25 }, { 20, 0.5f, 30 });
    AddNavigation(steps.m_pack, steps.m_level, "steps", { { -9, -1, -9 }, { 9, 3, 9 }, HerosPlace });
    AddCompanion(steps.m_pack, steps.m_level, Tobbin, { 0, 0, -5 }).Change("GrimcloakType", "Scripted");
    steps.Entity("M10D_LOC_TobbinCover_1", "Locator", Cover);
    AddRegion(steps.m_level, "M10D_REG_A_PlayerReachedFirstVantage", "Region_None", HerosPlace, { 3, 3, 3 });
    AddSoldier(steps.m_pack, steps.m_level, "Enemy", "Sniper", { 0, Below, 18 }, 180);
    AddSoldier(steps.m_pack, steps.m_level, Gorvath, "Cover", { 3, Below, 14 }, 180);
    Enter(steps);
    Find<Grimcloak2>("Enemy")->m_targetWeight = 0; // as spawners make those whom soldiers leave to the hero

    // Refills the hero's health at each check so that he outlasts the wait.
    const auto shoots = [&]
    {
        Hero().m_health = Hero().m_maximumHealth;
        const Grimcloak2* const tobbin = Find<Grimcloak2>(Tobbin);
        return tobbin->IsHiddenInCover() && tobbin->m_scriptedShootEnabled && tobbin->HasTarget();
    };
    EXPECT_TRUE(RunUntil(shoots, 15));
    // Gorvath stands nearer than the other enemy, z 14 against 18, yet must not be picked.
    EXPECT_FALSE(FriendMgr::IsTargetOfAnyNPC(&Find<Grimcloak2>(Gorvath)->m_handle)) << "he has a duel";
}
