/*
 * Plays the duels that Gorvath and Sevrine fight by the same rules, first for both of them through
 * a test parameter and then for what each does alone. Either way the entity is called Gorvath;
 * GetMode decides which duel he fights. Before Enter, a test writes sequences of states for a
 * stage and a script that sets up spells and places. Afterwards Order selects the mode with a node
 * as its settings: one kind of node sets the stage, and Attack picks a sequence for it. Fight
 * instead leaves the repeating to the script.
 */
#include "AnimMgr/AnimObj.h"
#include "BossBattles/QTEManager.h"
#include "BossSceneTest.h"
#include "Camera/CameraMgr.h"
#include "GameSys/GameTimer.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Duels.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <set>

// The duels with Gorvath and with Sevrine, on the same ground. The hero stands where he is and cannot be
// hurt.
class DuelSceneTest : public BossSceneTest
{
protected:
    DuelSceneTest()
    {
        AddBossPlaces(m_yard.m_level, "Court", { std::begin(Places), std::end(Places) });
        m_yard.Add("Attack").Set("SubMode", "ChooseSequence");
    }

    // The level counts them from 1: Court1 is Places[0].
    static constexpr Vec3 Places[] = { { 6, 0, 2 }, { -6, 0, 2 }, { 0, 0, 6 }, { 0, 0, 0 } };

    // The constructor above cannot call this, as the derived part does not exist yet. So whatever
    // depends on the mode is written by the tests themselves.
    virtual const char* GetMode() const = 0;
    // The first letter is enough to tell the two modes apart.
    const char* GetLastStage() const { return GetMode()[0] == 'G' ? "Stage5" : "End2"; }

    void SetUp(ScriptData& script) const
    {
        DuelScript(script, "Gorvath", GetMode())
            .SetUp({ { "Torpex_Kestrin", "AttackLight" },
                     { "Dolorix_Kestrin_Light", "AttackMedium" },
                     { "Ignivex_Kestrin", "AttackLarge" },
                     { "Torpex_Kestrin", "AttackMultiShot" },
                     { "VolatileFlask_Kestrin", "AttackPotion" },
                     { "Aegisca_Kestrin", "Defend", 4 },
                     { "Aegisca_Kestrin", "Repel", 4 } },
                   "Court", 4);
    }
    void Sequence(const std::vector<std::string>& states, const char* stage = nullptr)
    {
        AddBossSequence(m_yard.m_level, GetMode(), "Court", stage ? stage : GetLastStage(), states);
    }
    // He goes through these states again and again, until he is beaten.
    void Fight(const std::vector<std::string>& states)
    {
        // Without a stage the sequence belongs to the last one, which the script sets below.
        Sequence(states);
        ScriptData script(m_yard.m_level, "Fight");
        SetUp(script);
        DuelScript duel(script, "Gorvath", GetMode());
        duel.SetStage(GetLastStage());
        script.Line("Label", "Round");
        duel.Attack();
        // Goes back to Round while his health is above 0, so a beaten boss leads to the end of the
        // script and not to another attack.
        script.Line("GotoIfNPCHealth", "Gorvath", "Greater", 0, "Round").Ending("End");
    }
    // The base class has to be named, because the Start below hides the one that takes a mode and
    // settings.
    void Order(const std::string& node) const { BossSceneTest::Start(GetMode(), node.c_str()); }
    void Start()
    {
        Enter(m_yard);
        // Done after Enter and on the current player, so it also holds when a test enters the yard
        // several times.
        Hero().m_invulnerable = 1;
    }
};

class DuelScene : public DuelSceneTest, public testing::WithParamInterface<const char*>
{
protected:
    const char* GetMode() const override { return GetParam(); }
};

INSTANTIATE_TEST_SUITE_P(, DuelScene, testing::Values("Gorvath", "Sevrine"),
                         [](const auto& info) { return info.param; });

TEST_P(DuelScene, TheVillainFightsFromPlaceToPlaceAndFallsInTheLastStage)
{
    Fight({ "FlitstrideFly", "AttackLight", "SideStep", "AttackMedium", "Taunt", "Finish", "Strafe" });
    Start();
    std::set<std::string> seen;
    std::set<int> places;
    for (int frame = 0; frame < 2000; ++frame)
    {
        Step();
        // Eight letters merge the variants of a state: whatever begins with Flitstride counts as
        // Flitstri.
        seen.insert(GetState().substr(0, 8));
        for (int i = 0; i < std::ssize(Places); ++i)
            if (IsSeen() && IsIn("FlitstrideIn") && Distance(Get().GetPosition(), Places[i]) < 0.1f)
                places.insert(i);
    }
    for (const char* state : { "Flitstri", "SpellCas", "SideStep", "DolorixA", "Taunt" })
        EXPECT_TRUE(seen.lower_bound(state)->starts_with(state)) << state;
    EXPECT_FALSE(seen.contains("Strafe"));
    EXPECT_GE(places.size(), 3u);
    EXPECT_TRUE(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_visible);

    // The deadly hit comes in the middle of a cast, which has to be broken off for the fall.
    ASSERT_TRUE(RunUntil([] { return IsSeen() && IsIn("SpellCast"); }));
    Hit(2000);
    ASSERT_TRUE(RunUntil([] { return Get().IsModeFinished(); }));
    Run(4);
    EXPECT_EQ(GetState(), "FallDownCycle");
    TakePicture(std::string("fallen_") + GetParam());
    // He is lying now, so the check passes with his limbs taking hits instead of his body.
    ExpectWhole();
    EXPECT_EQ(GetEffects(), "");
}

TEST_P(DuelScene, WhateverIsCutShortLeavesNothingBehind)
{
    constexpr const char* States[] = {
        "FlitstrideFly",      "FlitstrideAttack", "FlitstrideSiteToSite",
        "FlitstrideForward",  "Attack",           "AttackLight",
        "AttackMedium",       "AttackLarge",      "AttackMulti1",
        "AttackMulti2",       "AttackMulti3",     "AttackWalk",
        "AttackCover",        "AttackPotion",     "Taunt",
        "SideStepLeftBig",    "SideStepRight",    "Strafe",
        "FlitstrideBackward",
    };
    for (const char* state : States)
    {
        // Each state gets a stage of its own name with just this sequence. The node Stage:Taunt,
        // for instance, sets that stage, and Attack then has nothing but Taunt to choose.
        Sequence({ state, "Finish" }, state);
        m_yard.Add(std::string("Stage:") + state).Set("SubMode", "SetStage").Set("StageFilter", state);
    }
    m_yard.Add("Hop")
        .Set("SubMode", "FlitstrideHop")
        .Set("FlitstrideArcMaxHeight", 3.0f)
        .Set("FlitstrideArcMinSpeed", 5.0f)
        .Set("FlitstrideArcMaxSpeed", 8.0f)
        .Set("FlyingRegion", "")
        .Set("BossFlitstrideLocationGroup", "Court")
        .Set("MinDistance", 4.0f)
        .Set("Weight", 1.0f);
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Cover", { 0, 0, -8 });
    ScriptData script(m_yard.m_level, "Fight");
    SetUp(script);
    Start();
    Run(0.5f);

    // Plays the order once to its end, which proves that it has one, and then leaves it after
    // 0.15, 0.85, 1.55, 2.25 and 2.95 seconds.
    const auto tryOut = [&](const std::string& what, const std::string& order)
    {
        Order(order);
        EXPECT_TRUE(RunUntil([] { return Get().IsModeFinished(); }, 15)) << what << GetState();
        for (float seconds = 0.15f; seconds < 3; seconds += 0.7f)
        {
            Order(order);
            Run(seconds);
            Select("Idle");
            ExpectWhole(what + " after " + std::to_string(seconds));
            for (const LiveSpell& spell : SpellsMgr::GetSpells())
                EXPECT_NE(spell.m_phase, SPELL_HELD) << what << seconds;
        }
    };
    for (const char* state : States)
    {
        Order(std::string("Stage:") + state);
        Step(2);
        tryOut(state, "Attack");
    }
    tryOut("Hop", "Hop");
    Order("Stage:AttackLight");
    Step(2);
    // With the hero 2 away from him, the same Attack makes him repel instead of cast.
    Hero().m_worldMatrix.SetTranslation(Get().GetPosition() + Vec3{ 0, 0, -2 });
    tryOut("Repel", "Attack");
    Run(4);
    // By now the shots in flight must have ended as well.
    EXPECT_EQ(GetEffects(), "");
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);
    EXPECT_EQ(g_gameClock.m_scale, 1);
}

TEST_P(DuelScene, ALoadInTheMidstOfItBeginsAnew)
{
    Fight({ "FlitstrideFly", "AttackLarge", "AttackLight", "Taunt", "FlitstrideAttack" });
    // The yard is entered again at a different moment of the fight each time. Hit comes last in
    // the round, so that lowered health would show if it were carried over into the next one.
    for (const float seconds : { 0.6f, 1.1f, 2.3f, 3.4f, 7.1f })
    {
        Start();
        ExpectWhole();
        EXPECT_EQ(Get().m_health, Get().m_maxHealth);
        EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);
        Run(seconds);
        Hit(100);
    }
}

// What Gorvath alone does.
class GorvathDuelScene : public DuelSceneTest
{
protected:
    const char* GetMode() const override { return "Gorvath"; }
    // Counts spells that are fully there. One still held or already ending is left out, so a
    // shield counts when it can stop something.
    static int CountSpells(SpellType type)
    {
        int count = 0;
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            count += spell.m_type == type && spell.m_phase == SPELL_ACTIVE;
        return count;
    }
    static bool WaitForCast()
    {
        // Being seen is part of the condition, because the animation's state alone does not tell
        // whether he is hidden.
        return RunUntil([] { return IsSeen() && IsIn("SpellCast"); }, 20);
    }
};

TEST_F(GorvathDuelScene, ASpellIsBlockedFireThrowsHimDownAndWhoIsNearIsRepelled)
{
    Fight({ "FlitstrideFly", "AttackLight", "AttackLight", "AttackLight" });
    Start();
    ASSERT_TRUE(WaitForCast());
    const float health = Get().m_health;
    Shoot("Torpex_Aldren", SPELL_TORPEX);
    EXPECT_TRUE(RunUntil([] { return IsIn("IntoBlock"); }, 2));
    ASSERT_TRUE(RunUntil([] { return CountSpells(SPELL_AEGISCA) > 0; }, 1));
    const float blocked = Get().m_health;
    Shoot("Torpex_Aldren", SPELL_TORPEX);
    Run(0.4f);
    EXPECT_EQ(Get().m_health, blocked);
    // The first bolt may cost him up to 25, since the shield comes up only in answer to it. The
    // second is fired when the shield stands and must cost nothing.
    EXPECT_GE(blocked, health - 25);
    TakePicture("gorvath_blocks");

    ASSERT_TRUE(WaitForCast());
    Shoot("Ignivex_Aldren", SPELL_IGNIVEX);
    ASSERT_TRUE(RunUntil([] { return IsIn("FallDownCycle"); }, 3));
    TakePicture("gorvath_burnt");
    ASSERT_TRUE(RunUntil([] { return IsIn("FallDownEnd"); }, 4));

    const Vec3 away = Hero().GetPosition();
    // In the first round the hero stays near for a second, in the second he is gone after 0.02, so
    // the repelling loses its reason as it begins. Both must end with the boss moving on.
    for (const bool staysNear : { true, false })
    {
        ASSERT_TRUE(WaitForCast());
        Hero().m_worldMatrix.SetTranslation(Get().GetPosition() + Vec3{ 0, 0, -2 });
        // RunUntil comes first and so runs in both rounds; only the first one insists on the
        // result.
        EXPECT_TRUE(RunUntil([] { return IsIn("IntoRepel"); }, 1) || !staysNear);
        Run(staysNear ? 1 : 0.02f);
        if (staysNear)
            TakePicture("gorvath_repels");
        Hero().m_worldMatrix.SetTranslation(away);
        EXPECT_TRUE(RunUntil([] { return !IsSeen(); }, 6)); // on his way to another place
    }

    ASSERT_TRUE(WaitForCast());
    // The fire throws him down, and the deadly hit finds him lying. Otherwise he would be getting
    // up within the five seconds that follow.
    Hit(1, SPELL_IGNIVEX);
    Run(1);
    Hit(2000);
    Run(5);
    EXPECT_EQ(GetState(), "FallDownCycle"); // he has not got up again
}

TEST_F(GorvathDuelScene, WhileHeLiesABoltHitsHimWhereHeIsSeenAndNotWhereHeStood)
{
    Fight({ "FlitstrideFly", "AttackLight" });
    Start();
    ASSERT_TRUE(WaitForCast());
    Hit(1, SPELL_IGNIVEX);
    ASSERT_TRUE(RunUntil([] { return IsIn("FallDownCycle"); }, 3));

    const Vec3 feet = Get().GetPosition();
    const Vec3 head = GetContext().m_head.GetTranslation();
    // Points on the line from his feet to his head lie on his body whichever way he has fallen:
    // 0.3 of the way is the belly, 0.7 the chest.
    const Vec3 belly = Lerp(feet, head, 0.3f);
    const Vec3 chest = Lerp(feet, head, 0.7f);
    const struct
    {
        Vec3 m_from, m_target;
        bool m_isHit;
    } shots[] = {
        { { 0, 1.4f, -5 }, chest, true },          { { 5, 1.4f, 0 }, chest, true },
        { { -5, 1.4f, 0 }, belly, true },          { { 0, 1.4f, 5 }, belly, true },
        { { 5, 1.4f, 0 }, feet + WorldUp, false }, { { 0, 1.4f, -5 }, feet + WorldUp, false },
    };
    for (const auto& shot : shots)
    {
        const float health = Get().m_health;
        // The start is counted from his feet, as he may be at any of the places.
        Shoot("Torpex_Aldren", SPELL_TORPEX, feet + shot.m_from, shot.m_target);
        Run(0.2f);
        EXPECT_EQ(Get().m_health < health, shot.m_isHit) << &shot - shots;
    }
    // Had he got up during the shots, the results above would say nothing about a lying boss.
    EXPECT_EQ(GetState(), "FallDownCycle");
    ASSERT_TRUE(WaitForCast());
    // On his feet again, his body must take the hits and his limbs no longer.
    ExpectWhole();
}

TEST_F(GorvathDuelScene, TheLastHitFellsHimAlsoBetweenTwoOrdersAndNoneFromBeforeTheDuel)
{
    Sequence({ "Taunt" });
    m_yard.Add("Dismissal").Set("SubMode", "RemoveSquad");
    ScriptData script(m_yard.m_level, "Fight");
    SetUp(script);
    DuelScript(script, "Gorvath").SetStage(GetLastStage());
    Start();
    Run(0.5f);
    Select("Idle");
    // Fire that hits him while he idles must not throw him down when the duel begins: Attack has
    // to lead to the taunt.
    Hit(1, SPELL_IGNIVEX);
    Order("Attack");
    EXPECT_TRUE(RunUntil([] { return IsIn("Taunt"); }, 1));
    ASSERT_TRUE(RunUntil([] { return Get().IsModeFinished(); }, 10));
    // Falls between two orders, when the mode has finished. The next order has nothing to do with
    // fighting, and yet he has to fall.
    Hit(5000);
    Order("Dismissal");
    Run(5);
    EXPECT_EQ(GetState(), "FallDownCycle");
}

TEST_F(GorvathDuelScene, SoldiersComeOnceEachWhereNobodyIs)
{
    std::vector<std::string> soldiers;
    for (const char* name : { "First", "Second", "Third" })
    {
        DefineSoldier(m_yard.m_pack, m_yard.m_level, name);
        soldiers.push_back(name);
    }
    // Kept out of the list, so that he can come only after the node Others has named him.
    DefineSoldier(m_yard.m_pack, m_yard.m_level, "Fourth");
    m_yard.Add("Others").Set("SubMode", "SetSquadMembers").Set("NPC", "Fourth");
    // Even the two nearest of these are 10 apart, so a distance above 4 shows that two soldiers
    // did not get the same place.
    AddBossPlaces(m_yard.m_level, "Squad", { { 8, 0, 8 }, { -8, 0, 8 }, { 0, 0, 1 }, { 0, 0, 14 } });
    m_yard.Add("Wave").Set("SubMode", "SpawnSquadWave");
    m_yard.Add("Dismissal").Set("SubMode", "RemoveSquad");
    ScriptData script(m_yard.m_level, "Fight");
    SetUp(script);
    DuelScript(script, "Gorvath").CallSquad({ soldiers, "Squad", 2 });
    Start();
    ASSERT_TRUE(RunUntil([] { return Exists("Second"); }));
    // Two may be there at a time, so the third has to wait until one has fallen.
    EXPECT_TRUE(Exists("First") && !Exists("Third"));
    EXPECT_GT(Distance(Find<Grimcloak2>("First")->GetPosition(), Find<Grimcloak2>("Second")->GetPosition()),
              4);
    // Third has not come yet and must come with this type, as is checked below.
    EXPECT_TRUE(Get().SetSquadType(GC2_TYPE_ELITE_COVER));

    Hit(1000, SPELL_TORPEX, "First");
    ASSERT_TRUE(RunUntil([] { return !Exists("First"); }, 30));
    for (int wave = 0; wave < 30; ++wave) // more places than it remembers
    {
        Order("Wave");
        Step(2);
    }
    // First has had his turn and does not come again, however many waves are ordered.
    ASSERT_TRUE(Exists("Third") && !Exists("First"));
    EXPECT_EQ(Find<Grimcloak2>("Third")->m_type, GC2_TYPE_ELITE_COVER);
    Run(2);
    TakePicture("gorvath_squad");
    for (const char* order : { "Others", "Wave", "Dismissal" })
    {
        // Looks before it gives the order. Naming Fourth does not bring him yet; the wave does, so
        // he is there when it is Dismissal's turn.
        EXPECT_EQ(Exists("Fourth"), order[0] == 'D');
        Order(order);
        Step(2);
    }
    EXPECT_TRUE(RunUntil([] { return !Exists("Second") && !Exists("Third") && !Exists("Fourth"); }, 10));
}

TEST_F(GorvathDuelScene, AQuickTimeEventIsStagedWhereTheHeroIsAndHurtsTheLoser)
{
    FrontEndPackage package;
    ScreenWriter prompt(package, "Prompt");
    prompt.Movie("Prompt_WinMovie");
    prompt.Movie("Prompt_FailMovie");
    MovieWriter::Qte event = { .m_name = "Dodge" };
    event.m_screen = "Prompt";
    MovieWriter(package, "Dodge").At(0.5f).QuickTimeEvent(event, 1.5f).Length(3);
    MovieWriter(package, "Won").Length(1);
    package.Write(m_yard.m_pack, "fight");
    // The hero stands at z -10, inside There and far from Elsewhere.
    AddRegion(m_yard.m_level, "There", "Region_None", { 0, 0, -10 }, { 4, 4, 4 });
    AddRegion(m_yard.m_level, "Elsewhere", "Region_None", { 0, 0, 20 }, { 4, 4, 4 });
    for (const char* region : { "There", "Elsewhere" })
        m_yard.Add(std::string("Event ") + region)
            .Set("SubMode", "DoQTE")
            .Set("BossLocation", "Court1")
            .Set("Region", region)
            .Set("Text", "")
            .Set("Timeline", "Dodge")
            .Set("QTEResult", "Dodge")
            .Set("Win", "Won")
            .Set("Damage", 300)
            .Set("Fail", "None")
            .Set("PlayerDamage", 40);
    ScriptData script(m_yard.m_level, "Fight");
    SetUp(script);
    Start();
    Run(0.5f);
    Order("Event Elsewhere");
    Step(2);
    // With the hero outside the region the event is passed over, and the mode finishes within two
    // frames.
    EXPECT_TRUE(Get().IsModeFinished());

    for (const bool wins : { true, false })
    {
        Get().m_health = 1000;
        const float health = Hero().m_health = Hero().m_maximumHealth;
        // Only the loser is to be hurt, so the hero can be hurt only in the round that he loses.
        Hero().m_invulnerable = wins;
        Order("Event There");
        ASSERT_TRUE(RunUntil([] { return g_qteActive; }, 5));
        EXPECT_LT(Distance(Get().GetPosition(), Places[0]), 0.1f);
        Get().m_codeControlled = false; // as a timeline's tracks have him
        // In the other round no key is pressed, and the event is lost by running out.
        if (wins)
            Press('2');
        ASSERT_TRUE(RunUntil([] { return Get().IsModeFinished(); }, 5));
        Get().m_codeControlled = true;
        Step(2);
        // Winning takes the event's 300 from the boss, 1000 - 300 = 700. Losing leaves him as he
        // is and hurts the hero.
        EXPECT_EQ(Get().m_health, wins ? 700 : 1000);
        EXPECT_EQ(Hero().m_health < health, !wins);
    }
}

// What Sevrine alone does.
class SevrineDuelScene : public DuelSceneTest
{
protected:
    const char* GetMode() const override { return "Sevrine"; }
    static bool IsPlaying(const char* movie)
    {
        return CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(movie));
    }
};

TEST_F(SevrineDuelScene, HerFirstTauntsAndTheFirstHitAreShownOnceInAGame)
{
    FrontEndPackage package;
    for (const char* movie : { "Taunt", "Second taunt", "First hit" })
        MovieWriter(package, movie).Length(1);
    package.Write(m_yard.m_pack, "fight");
    // Close before the hero at z -10, so that he can take cover behind it.
    m_yard.Wall({ 0, 0, -8.75f }, { 4, 1.1f, 0.5f });
    m_yard.Add("Globals")
        .Set("SubMode", "SetGlobals")
        .Set("FirstHitTimeline", "First hit")
        .Set("FirstTauntTimeline", "Taunt")
        .Set("FirstTauntTimeline1", "Second taunt")
        .Set("BlockHoldDuration", 1.0f)
        .Set("BlockSafeHoldDuration", 1.0f)
        .Set("OnFloorTime", 1.0f)
        .Set("GroundRepeat", 0);
    // Stage2 has only the taunt and Stage3 only the attack, so the stage decides what Attack will
    // do.
    for (const auto& [stage, state] : { std::pair("Stage2", "Taunt"), { "Stage3", "AttackLight" } })
    {
        Sequence({ state }, stage);
        m_yard.Add(stage)
            .Set("SubMode", "SetSequenceFilters")
            .Set("UseFilterString", 1)
            .Set("UsePlayerInCover", 0)
            .Set("UseDistanceToPlayer", 0)
            .Set("StringFilter", stage);
    }
    ScriptData script(m_yard.m_level, "Fight");
    SetUp(script);
    Start();
    Run(0.5f);
    Order("Globals");
    PersistentDataChunk* const chunk = PersistentDataMgr::FindOrAddChunk(1);
    // Saved before any of the movies has been shown, so the chunk cannot tell that they were.
    // Loading it below must not bring them back all the same.
    Get().SaveState(chunk, "Her");
    Press(VK_SPACE);
    ASSERT_TRUE(Hero().IsInCover());
    // The first two taunts play a movie each, the third is an ordinary one without. The hero has
    // to leave his cover for them, and 1.3 seconds outlast a movie of 1.
    for (const char* scene : { "Taunt", "Second taunt", "" })
    {
        Order("Stage2");
        Order("Attack");
        Run(0.3f);
        EXPECT_TRUE(!*scene || IsPlaying(scene)) << scene;
        EXPECT_FALSE(Hero().IsInCover());
        Run(1);
    }
    EXPECT_TRUE(IsIn("TauntKiss") || IsIn("TauntLaugh")) << GetState();

    Order("Stage3");
    Order("Attack");
    ASSERT_TRUE(RunUntil([] { return IsIn("SpellCast"); }, 2));
    for (int hit = 0; hit < 10; ++hit)
        Hit(1);
    // Shoot goes past the hero's own casting, so the time of his last cast is entered by hand.
    Hero().m_castControl.m_lastCastRealTime = g_realTimeClock.m_totalSeconds;
    Shoot("Torpex_Aldren", SPELL_TORPEX);
    EXPECT_TRUE(RunUntil([] { return IsPlaying("First hit"); }, 1));
    // When the movie plays, no spell may be left in the air.
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);

    Order("Stage2"); // in a game that was saved meanwhile, none of them comes again
    Get().RestoreState(chunk, "Her");
    Order("Attack");
    Run(0.3f);
    EXPECT_FALSE(IsPlaying("Taunt") || IsPlaying("Second taunt"));
}
