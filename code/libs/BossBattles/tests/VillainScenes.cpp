/*
 * Stages two boss fights, each begun by one order, and checks their attacks, flights and ends, and
 * that cutting them short restores the boss. A fixture fills the yard with places, sequences and a
 * Fight node of settings; AddFight takes the list of states to go through and has to run before
 * Begin, which enters the yard. The tests then hurt the boss or move the hero, and wait with
 * RunUntil for the state or place that must follow. ExpectNothingLeft selects Idle and looks for
 * leftovers.
 */
#include "BossBattles/FlitstrideLocations.h"
#include "BossSceneTest.h"
#include "Camera/CameraMgr.h"
#include "SampleData/Content/Duels.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <set>

namespace
{
// Fights that a single order begins. The hero stands still and cannot be hurt.
class VillainScene : public BossSceneTest
{
protected:
    void Begin(const char* mode)
    {
        Enter(m_yard);
        Hero().m_invulnerable = 1;
        Start(mode, "Fight");
    }

    static void AddSpells(LevelData::Node& fight, const std::vector<DuelSpell>& spells)
    {
        for (const DuelSpell& spell : spells)
            AddSpell(fight, spell.m_spell, spell.m_use, spell.m_seconds);
    }

    static std::set<std::string> Watch(float seconds)
    {
        std::set<std::string> states;
        // The condition never holds, so RunUntil runs out the whole time and asks it along the
        // way; a state shorter than the gap between two askings can be missed.
        RunUntil(
            [&states]
            {
                states.insert(GetState());
                return false;
            },
            seconds);
        return states;
    }

    static void ExpectNothingLeft()
    {
        // Selecting Idle ends the mode. What belongs to the boss himself must be right at once,
        // while effects and spells in flight get 4 s to die away.
        Select("Idle");
        ExpectWhole();
        EXPECT_FALSE(Get().m_invulnerable || GetContext().m_deflectsFront);
        EXPECT_EQ(Get().m_damageMultiplier, 1);
        Run(4);
        EXPECT_EQ(GetEffects(), "");
        EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);
    }
};

class KestrinScene : public VillainScene
{
protected:
    static constexpr char Mode[] = "KestrinVsThornquistStage1";

    KestrinScene()
    {
        // The tests tell the stages apart by z alone: stage 1 is at 0, stage 2 at 6, and stages 3
        // and 4 lie from 8 to 12.
        AddGroup(1, { { 0, 0, 0 }, { 5, 0, 0 }, { -5, 0, 0 } });
        AddGroup(2, { { 6, 0, 6 }, { -6, 0, 6 } });
        AddGroup(3, { { 0, 0, 8 }, { 4, 0, 12 } });
        AddGroup(4, { { -4, 0, 12 }, { 8, 0, 12 } });
        AddRegion(m_yard.m_level, "There", "Region_None", { 0, 0, -10 }, { 4, 4, 4 });
    }

    void AddGroup(int stage, const std::vector<Vec3>& places)
    {
        const std::string locator = "Loc:KestrinFlitstrideStage" + std::to_string(stage) + "_";
        AddBossPlaces(m_yard.m_level, locator, places);
        std::vector<std::string> names;
        for (std::size_t i = 1; i <= places.size(); ++i)
            names.push_back(locator + std::to_string(i));
        m_yard.Add("Flitstride_Stage" + std::to_string(stage))
            .Set("Type", "BossFlitstrideLocationGroup")
            .SetItems("Location", names);
    }

    LevelData::Node& AddFight(const std::vector<std::string>& states)
    {
        for (int stage = 1; stage <= 4; ++stage)
            AddBossSequence(m_yard.m_level, Mode, "Flitstride_Stage" + std::to_string(stage), "", states);
        LevelData::Node& fight = m_yard.Add("Fight");
        AddSpells(fight, { { "Torpex_Kestrin", "Attack" },
                           { "Dolorix_Kestrin_Light", "Attack" },
                           { "Dolorix_Kestrin_Heavy", "Attack" },
                           { "Ignivex_Kestrin", "Attack" },
                           { "VolatileFlask_Kestrin", "Attack" },
                           { "Aegisca_Kestrin", "Defend", 1 } });
        // The damage in the tests depends on these: 550 left is below the 600 of stage 2, and hits
        // of 210 and 250 are above the 200 that forces a flight. The node is returned so that a
        // test can add keys of its own.
        return fight.Set("FlyingRegion", "")
            .Set("FlitstrideOutDuration", 0.1f)
            .Set("FlitstrideOutWaitDuration", 0.1f)
            .Set("FlitstrideDuration", 0.2f)
            .Set("FlitstrideInDuration", 0.2f)
            .Set("FlitstrideSpeed", 4.0f)
            .Set("KestrinHealthToProgressToStage2", 600)
            .Set("FlitstrideCone", 90.0f)
            .Set("FlitstrideMinDistanceStage1", 20.0f)
            .Set("FlitstrideMinDistanceStage2", 20.0f)
            .Set("TimeInVulnerableState", 2.0f)
            .Set("MaximumHitsInVulnerableState", 2)
            .Set("TimeDisarmisBreaksAegiscaFor", 3.0f)
            .Set("ForceFlitstrideDamage", 200)
            .Set("OutroTimeline", "")
            .Set("SpellType", "Torpex")
            .Set("AegiscaSucceedChance", 100);
    }

    // At a place of that stage.
    static bool IsAtStage(float leastZ, float mostZ)
    {
        const float z = Get().GetPosition().z;
        // A hidden boss counts as nowhere. Half a unit is allowed either way: IsAtStage(8, 12)
        // takes z between 7.5 and 12.5.
        return IsSeen() && z > leastZ - 0.5f && z < mostZ + 0.5f;
    }
};

class MalgrithScene : public VillainScene
{
protected:
    static constexpr char Mode[] = "MalgrithFlitstrideAttack";

    // The state is not enough: the taunt counts only while he takes full damage, and so the hits
    // that follow cost him exactly their number.
    static bool IsTaunting() { return Get().m_damageMultiplier == 1 && IsIn("Taunt1"); }

    // The one sequence is tagged Open, so another filter, such as Never, leaves him without one.
    // Without hasPlaces the court is still in the level, but the fight names none of it.
    void AddFight(const std::vector<std::string>& states, const char* filter = "Open", bool hasPlaces = true,
                  const char* firstHitMovie = "None")
    {
        AddBossPlaces(m_yard.m_level, "Court", { { 6, 0, 2 }, { -6, 0, 2 }, { 0, 0, 6 }, { 0, 0, 0 } });
        AddBossSequence(m_yard.m_level, Mode, "Court", "Open", states);
        LevelData::Node& fight = m_yard.Add("Fight");
        AddSpells(fight, { { "Torpex_Kestrin", "Attack" },
                           { "Ignivex_Kestrin", "AttackLarge" },
                           { "Torpex_Kestrin", "Repel" } });
        for (const char* place : { "Court1", "Court2", "Court3", "Court4" })
            if (hasPlaces)
                fight.Set("Location", place);
        // The tests reckon with some of these: 0.25 is the damage multiplier while he is not open
        // to harm, a loss of 400 sends him away, and 50 is where his health stops.
        for (const auto& [key, value] :
             std::initializer_list<std::pair<const char*, float>>{ { "MultiCastCount", 3 },
                                                                   { "IgnivexCastCount", 1 },
                                                                   { "FinishingHealth", 50 },
                                                                   { "FlitstrideHealthLoss", 400 },
                                                                   { "InvulnerableDamageScale", 0.25f },
                                                                   { "MinFlitstrideDistance", 5 },
                                                                   { "MaxFlitstrideDistance", 25 },
                                                                   { "VulnerabilityDuration", 2 },
                                                                   { "ShotSpreadInCover", 1 },
                                                                   { "ShotSpreadInOpen", 0.5f },
                                                                   { "FlitstrideNoLOSPercentage", 50 },
                                                                   { "FlitstrideCone", 1 },
                                                                   { "AegiscaPercentageChance", 1 },
                                                                   { "GameStallDuration", 20 },
                                                                   { "FlitstrideMaxHeight", 3 },
                                                                   { "StrafeDuration", 1 },
                                                                   { "AegiscaRadius", 0 } })
            fight.Set(key, value);
        for (const char* key : { "VFXDuringTaunt", "FeetVFX" })
            fight.Set(key, "FX_Taunt_Glow");
        fight.Set("FirstHitTimeline", firstHitMovie)
            .Set("TauntAudio", "")
            .Set("SequenceFilter", filter)
            .Set("FlitstrideRegion", "")
            .Set("DestructionCount", 1)
            .Set("DestructionTargets", "Cover");
    }
};
}

TEST_F(KestrinScene, HeGoesThroughHisAttacksAndFallsToTheLastSpellOfAll)
{
    AddFight({ "Attack_Random", "SideStepLeft", "Attack_Torpex", "Attack_Ignivex", "FlitstrideSiteToSite",
               "Attack_Dolorix", "SideStepRight", "Attack_Potion", "Attack_DolorixMaxima" });
    Begin(Mode);
    EXPECT_FALSE(Hero().m_permissions.m_sprint);
    const std::set<std::string> seen = Watch(30);
    for (const char* state :
         { "SideStepLeft", "Torpex", "Ignivex", "Dolorix", "SideStepRight", "Potion", "DolorixMaxima" })
        EXPECT_TRUE(seen.contains(state)) << state;
    EXPECT_TRUE(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_visible);
    TakePicture("kestrin");

    ASSERT_TRUE(RunUntil([] { return IsAtStage(0, 0); }, 5));
    Hit(Get().m_health - 550);
    EXPECT_TRUE(RunUntil([] { return IsAtStage(6, 6); }, 5));
    ASSERT_TRUE(RunUntil([] { return !IsIn("Flitstride"); }, 5));
    // 550 less 1000 is about -450: he lives on below zero and goes to the last places, until the
    // spell shot below sets his health to -100000.
    Hit(1000);
    ASSERT_TRUE(RunUntil([] { return IsAtStage(8, 12); }, 5));
    ASSERT_TRUE(RunUntil([] { return IsIn("Torpex") || IsIn("Potion") || IsIn("SideStep"); }, 10));
    EXPECT_GT(Get().m_health, -1000);
    Shoot("Torpex_Aldren", SPELL_TORPEX);
    EXPECT_TRUE(RunUntil([] { return Get().m_health == -100000; }, 3));
    ExpectNothingLeft();
    EXPECT_TRUE(Hero().m_permissions.m_sprint);
}

TEST_F(KestrinScene, HeBlocksWhatHeExpectsFleesFromWhoComesNearAndStagesEvents)
{
    AddFight({ "Attack_Torpex", "Attack_Torpex" })
        .Set("BossLocation", "Loc:KestrinFlitstrideStage2_1")
        .Set("Region", "There")
        .Set("Text", "")
        .Set("Timeline", "");
    Begin(Mode);
    ASSERT_TRUE(RunUntil([] { return IsIn("Torpex"); }, 5));
    Run(0.6f);
    Shoot("Torpex_Aldren", SPELL_TORPEX);
    EXPECT_TRUE(RunUntil([] { return IsIn("IntoBlock"); }, 2));
    TakePicture("kestrin_blocks");
    // Set by hand while he blocks, in place of being hit by such a spell; the block must break
    // into DisarmisHit.
    GetContext().m_lastHitSpell = SPELL_AEGISCA;
    EXPECT_TRUE(RunUntil([] { return IsIn("DisarmisHit"); }, 1));

    const Vec3 away = Hero().GetPosition();
    ASSERT_TRUE(RunUntil([] { return IsIn("Torpex"); }, 8));
    // 3 units away is near enough to drive him off. The hero is put back afterwards so that the
    // next flights come from damage and not from his nearness.
    Hero().m_worldMatrix.SetTranslation(Get().GetPosition() + Vec3{ 0, 0, -3 });
    EXPECT_TRUE(RunUntil([] { return !IsSeen(); }, 2));
    Hero().m_worldMatrix.SetTranslation(away);
    bool wasThere = false; // where an event waits for the hero: every other flight may lead there
    for (int flight = 0; flight < 2; ++flight)
    {
        ASSERT_TRUE(RunUntil([] { return IsIn("Torpex"); }, 8));
        Hit(210);
        // The |= waits for the second flight even when the first one led there; with || a first
        // success would skip the wait.
        wasThere |= RunUntil([] { return IsAtStage(6, 6); }, 2);
    }
    EXPECT_TRUE(wasThere);
    // Seven cuts, from 0.2 s to 3.8 s into the fight, each from a fresh start.
    for (float seconds = 0.2f; seconds < 4; seconds += 0.6f)
    {
        Start(Mode, "Fight");
        Run(seconds);
        Select("Idle");
        ExpectWhole("after " + std::to_string(seconds));
    }
    ExpectNothingLeft();
}

TEST_F(KestrinScene, WithoutAnyPlaceLeftHeAppearsWhereHeWas)
{
    AddFight({ "FlitstrideSiteToSite", "Attack_Torpex" });
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Cover", { 12, 0, 12 });
    Begin(Mode);
    for (int stage = 1; stage <= 4; ++stage)
        for (int i = 1; i <= 3; ++i)
            FlitstrideLocationGroup::MarkUnavailable(
                ("Loc:KestrinFlitstrideStage" + std::to_string(stage) + "_" + std::to_string(i)).c_str());
    Run(1);
    const Vec3 place = Get().GetPosition();
    // More than the 200 that forces a flight; with each place marked he must come back within 0.1
    // of where he was.
    Hit(250);
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 5));
    ASSERT_TRUE(RunUntil([] { return IsSeen(); }, 5));
    EXPECT_LT(Distance(Get().GetPosition(), place), 0.1f);
}

TEST_F(MalgrithScene, HeIsHurtWhileHeTauntsAndEndsAtHisLastBitOfHealth)
{
    AddFight({ "AttackStanding", "Taunt", "SideStep", "AttackWalking", "BreakNearestCover", "Idle",
               "GetClose", "BreakPlayerCover", "LongTaunt", "AttackAngry" });
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Cover", { 10, 0, 6 });
    Begin(Mode);
    std::set<std::string> seen;
    std::set<float> multipliers;
    // Like Watch, but the multiplier is gathered too. The set must hold just 0.25 and 1, which a
    // float stores exactly, so the sets can be compared without a tolerance.
    RunUntil(
        [&]
        {
            seen.insert(GetState());
            multipliers.insert(Get().m_damageMultiplier);
            return false;
        },
        40);
    for (const char* state : { "IntoCast", "Taunt1", "IntoWalkingCast", "ThrowPlayerBack", "FlitstrideIn" })
        EXPECT_TRUE(seen.contains(state)) << state;
    EXPECT_EQ(multipliers, (std::set<float>{ 0.25f, 1 }));
    TakePicture("malgrith");

    ASSERT_TRUE(RunUntil(IsTaunting, 40));
    // Full damage takes 1200 to 1100 and brings a mere GetHit; the 400 after it reaches
    // FlitstrideHealthLoss, and he flees with 700 left. The 2000 is held at 50 and ends the mode,
    // and a second one changes nothing more.
    Hit(100);
    EXPECT_EQ(Get().m_health, 1100);
    EXPECT_TRUE(RunUntil([] { return IsIn("GetHit"); }, 1));
    ASSERT_TRUE(RunUntil(IsTaunting, 40));
    Hit(400);
    EXPECT_TRUE(RunUntil([] { return !IsSeen(); }, 3));
    ASSERT_TRUE(RunUntil(IsTaunting, 40));
    Hit(2000);
    EXPECT_TRUE(RunUntil([] { return Get().IsModeFinished(); }, 1));
    Hit(2000);
    EXPECT_EQ(Get().m_health, 50);
    ExpectNothingLeft();
}

TEST_F(MalgrithScene, TheFirstHitHasItsSceneHoweverHardItIs)
{
    FrontEndPackage package;
    // The package goes into the yard's pack before Begin enters the yard, or the movie could not
    // be found.
    MovieWriter(package, "FirstHit").Length(1);
    package.Write(m_yard.m_pack, "fight");
    AddFight({ "Taunt" }, "Open", true, "FirstHit");
    Begin(Mode);
    ASSERT_TRUE(RunUntil(IsTaunting, 10));
    Hit(400); // after which he flitstrides anyway
    EXPECT_TRUE(
        RunUntil([] { return CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie("FirstHit")); }, 1));
    EXPECT_TRUE(RunUntil([] { return !IsSeen(); }, 3));
}

TEST_F(MalgrithScene, HeTakesSpellsInAndHurlsThemBack)
{
    AddFight({ "AttackAngry" });
    Begin(Mode);
    ASSERT_TRUE(RunUntil([] { return IsIn("IntoCast"); }, 5));
    Run(0.5f);
    const float health = Get().m_health;
    // Each try shoots and then runs 0.2 s itself, so shots keep coming until he takes one in.
    // Together they must cost him less than 20 health.
    RunUntil(
        []
        {
            Shoot("Torpex_Aldren", SPELL_TORPEX);
            Run(0.2f);
            return IsIn("AbsorbFireBack");
        },
        6);
    EXPECT_TRUE(IsIn("AbsorbFireBack"));
    TakePicture("malgrith_fires_back");
    EXPECT_GT(Get().m_health, health - 20);
    // Ten cuts, from 0.2 s to 4.7 s; a spell is shot just before each, so that Idle is selected
    // while it is on its way.
    for (float seconds = 0.2f; seconds < 5; seconds += 0.5f)
    {
        Start(Mode, "Fight");
        Run(seconds);
        Shoot("Torpex_Aldren", SPELL_TORPEX);
        Select("Idle");
        ExpectWhole("after " + std::to_string(seconds));
    }
    ExpectNothingLeft();
}

TEST_F(MalgrithScene, WithoutPlacesAndSequencesHeStandsAndWaits)
{
    // No sequence fits the filter and no place is named, so the mode has nothing to play and must
    // still keep him in sight.
    AddFight({ "Taunt" }, "Never", false);
    Enter(m_yard);
    Start(Mode, "Fight");
    Run(2);
    EXPECT_TRUE(IsSeen());
    ExpectNothingLeft();
}
