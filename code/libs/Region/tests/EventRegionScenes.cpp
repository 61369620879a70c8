/*
 * Checks event regions from the level data that describes them to the sounds, messages and log
 * lines that come out. Each test first adds regions and events to the yard's level, then calls
 * EnterYard, and then moves the hero with GoTo and Visit or fires bolts with Shoot. Sounds serve
 * as counters: CountHeard tells how often the events with that sound went off.
 */
#include "RegionSceneTest.h"

#include "Entity/GameEffect.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "Region/EventRegion.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/MovieWriter.h"

namespace
{
class EventRegionScene : public RegionSceneTest
{
protected:
    LevelData::Node& Events(const char* name, const Vec3& position = Middle)
    {
        return AddEventRegion(m_yard.m_level, name, position);
    }
    static RegionEvent Sound(LevelData::Node& region, const char* when, const char* sound)
    {
        return AddEvent(region, when, "PlaySFX").Set("SFXName", sound);
    }
};
}

TEST_F(EventRegionScene, EventsFireOnEntryInsideAndExitUntilTheyAreSpent)
{
    LevelData::Node& always = Events("Always");
    Sound(always, "ON_ENTER", "In");
    Sound(always, "ON_INSIDE", "Stay");
    Sound(always, "ON_EXIT", "Out");
    LevelData::Node& once = Events("Once");
    Sound(once, "ON_ENTER", "InOnce").Set("OneShot", true);
    // Has no OneShot itself, yet it must stay unheard: once the entry event is spent, the first
    // exit is silent too.
    Sound(once, "ON_EXIT", "Never");
    EnterYard();

    // The frame of entry does not count as inside. Three frames in the middle give In once and
    // Stay twice; the Visit adds a second In and Out but no Stay, as he is there for one frame.
    GoTo(Middle, 3);
    GoTo(Away, 2);
    Visit();
    EXPECT_TRUE(CountHeard("In") == 2 && CountHeard("Stay") == 2 && CountHeard("Out") == 2);
    EXPECT_TRUE(CountHeard("InOnce") == 1 && !WasHeard("Never"));

    Find<EventRegion>("Always")->m_forcedInside = true;
    Step();
    EXPECT_EQ(CountHeard("In"), 3);
}

TEST_F(EventRegionScene, DelayedEventsWaitOnceAndEightAtMost)
{
    Sound(Events("Slow"), "ON_ENTER", "Slow").Set("EventDelay", 2);
    LevelData::Node& crowded = Events("Crowded", { 10, 0, 0 });
    for (int i = 0; i < 9; ++i)
        Sound(crowded, "ON_ENTER", "Many").Set("EventDelay", 0.1f);
    EnterYard();

    Visit();
    Run(1);
    // The first event is still waiting, so this entry must not queue a second: Slow is heard once
    // in the end.
    Visit();
    // Switching the region off does not call back what already waits.
    Find<EventRegion>("Slow")->m_active = false;
    Run(0.8f);
    EXPECT_FALSE(WasHeard("Slow"));
    Visit({ 10, 0, 0 });
    Run(2);
    EXPECT_TRUE(CountHeard("Slow") == 1 && CountHeard("Many") == 8);
    EXPECT_TRUE(WasLogged("No room for delayed event PlaySFX!"));
}

TEST_F(EventRegionScene, AMissingTargetSpendsAnEventButNeverArmsItAgain)
{
    LevelData::Node& region = Events("Sender");
    // Neither Activate may go out again once its target was missing, though this one has no
    // OneShot. On the second visit Missing exists, and would become active if one did.
    AddEvent(region, "ON_ENTER", "Activate", "Missing");
    AddEvent(region, "ON_ENTER", "Activate", "Missing").Set("OneShot", true).Set("EventDelay", 0.1f);
    Sound(region, "ON_ENTER", "Still");
    Events("Missing", { 10, 0, 0 }).Change("Creation", "Manual").Change("StartActive", false);
    EnterYard();

    Visit();
    Run(0.3f);
    CreateEntity("Missing");
    Visit();
    Run(0.3f);
    EXPECT_FALSE(Find<EventRegion>("Missing")->m_active);
    EXPECT_EQ(CountHeard("Still"), 2);
}

TEST_F(EventRegionScene, ActionsAndMessagesReachTheWorld)
{
    PlaceEffect(m_yard.m_level, "Flame", "torch", Middle);
    PlaceEffect(m_yard.m_level, "Ember", "torch", Middle);
    Events("Sleeper", { 10, 0, 0 }).Change("StartActive", false);
    m_yard.Entity("Deaf", "Locator");
    LevelData::Node& region = Events("Sender");
    AddEvent(region, "ON_ENTER", "Activate", "Sleeper");
    AddEvent(region, "ON_ENTER", "Dance", "Sleeper");
    AddEvent(region, "ON_ENTER", "Activate", "Deaf");
    AddEvent(region, "ON_ENTER", "Deactivate", "Flame");
    AddEvent(region, "ON_ENTER", "TurnOffVFX").Set("VFXName", "Ember");
    AddEvent(region, "ON_ENTER", "TurnOffVFX").Set("VFXName", std::string(124, 'x'));
    // What these set at entry the next three undo at exit, so in the loop below each flag must
    // equal inside.
    for (const char* action : { "EnableDOF", "EnableForceFCACower", "PlayerDisableFCASpellcasting" })
        AddEvent(region, "ON_ENTER", action);
    for (const char* action : { "DisableDOF", "DisableForceFCACower", "PlayerEnableFCASpellcasting" })
        AddEvent(region, "ON_EXIT", action);
    EnterYard();

    for (const bool inside : { true, false })
    {
        GoTo(inside ? Middle : Away, 2);
        EXPECT_EQ(RenderMgr::GetSettings().m_dof.m_enabled, inside);
        EXPECT_TRUE(Hero().m_chase.m_forceCower == inside && Hero().m_chase.m_noCasting == inside);
    }
    EXPECT_TRUE(Find<EventRegion>("Sleeper")->m_active);
    EXPECT_FALSE(Find<GameEffect>("Flame")->IsRunning() || Find<GameEffect>("Ember")->IsRunning());
    for (const char* message :
         { "Unknown event Dance sent to Sleeper!", "Unknown entity type", "string too long!" })
        EXPECT_TRUE(WasLogged(message)) << message;
}

TEST_F(EventRegionScene, ABossCommandHasItsCastsOneLevelDeeper)
{
    LevelData::Node& region = Events("Orders");
    AddEvent(region, "ON_EXIT", "BossCommand", "Boss").Set("Command", "Sing");
    AddEvent(region, "ON_EXIT", "BossCommand", "Boss").Set("Command", "CastAtTargets");
    // The indices are the event, then the cast, then -1 as the end. Sing is event 0, so these
    // casts belong to event 1, the second.
    for (const int cast : { 0, 1 })
    {
        const int indices[] = { 1, cast, -1 };
        region.Set(NameKey::MakeIndexed("Target", indices), cast ? "Left" : "Right");
        region.Set(NameKey::MakeIndexed("Spell", indices), "Torpex");
    }
    EnterYard();
    EXPECT_TRUE(WasLogged("Unknown BossCommand Sing set"));

    EventRecord event;
    // Reads event 1 straight from the level data. The command takes the place of BossCommand as
    // m_action, and the record has to be freed by the caller.
    EventRegion::ReadEvent(*LevelMgr::FindActiveNamedData("Orders"), &event, 1);
    ASSERT_EQ(event.m_casts.size(), 2u);
    EXPECT_TRUE(event.m_action == "CastAtTargets" && event.m_casts[1].m_target == "Left");
    event.Free();
}

TEST_F(EventRegionScene, SpellsAreCountedByCasterAndDifficulty)
{
    LevelData::Node& region = Events("Mark");
    const auto count = [&](const char* sound, const char* filter, int spells)
    {
        Sound(region, "ON_SPELLS", sound)
            .Set("ValidSpells", filter)
            .Set("NumSpells", spells)
            .Set("SpellScaleHard", 1.5f);
    };
    count("Own", "ANY_PLAYER", 3);
    count("Foe", "ANY_ENEMY", 1);
    count("Any", "ANY", 2);
    count("Named", "Torpex", 1);
    EnterYard();

    // The hero's two spells leave Own one short of 3. Any goes off at the second spell and keeps
    // the third as 1 of the next 2.
    for (const bool byHero : { true, false, true })
        Shoot(byHero);
    EXPECT_TRUE(CountHeard("Own") == 0 && CountHeard("Foe") == 1 && CountHeard("Any") == 1);
    // A count already begun keeps its old goal: the next shot completes Own at 3 and Any at 2.
    // Only then does the scale tell, 3 * 1.5 = 4.5, so Own needs five more shots.
    g_gameSettings.SetDifficulty(2);
    Shoot();
    EXPECT_TRUE(CountHeard("Own") == 1 && CountHeard("Any") == 2);
    for (int shot = 0; shot < 5; ++shot)
    {
        EXPECT_EQ(CountHeard("Own"), 1);
        Shoot();
    }
    EXPECT_TRUE(CountHeard("Own") == 2 && !WasHeard("Named"));
}

TEST_F(EventRegionScene, SpellsThatArriveInFramesThatFollowEachOtherAllCount)
{
    Sound(Events("Mark"), "ON_SPELLS", "Own").Set("ValidSpells", "ANY_PLAYER").Set("NumSpells", 2);
    EnterYard();
    for (const bool byHero : { false, true, true })
    {
        // With 0 seconds Shoot returns while the bolt is still on its way, so the three fly one
        // frame apart and arrive that way.
        Shoot(byHero, 0);
        Step();
    }
    Run(1);
    EXPECT_EQ(CountHeard("Own"), 1);
}

TEST_F(EventRegionScene, ItStartsATimelineAndMakesTheHeroCastAndStagger)
{
    FrontEndPackage package;
    MovieWriter(package, "Collapse").Fire("Note", "timeline").Length(1);
    package.Write(m_yard.m_pack, "timelines");
    LevelData::Node& region = Events("Stage");
    AddEvent(region, "ON_ENTER", "StartTimeline").Set("Timeline", "Collapse");
    AddEvent(region, "ON_ENTER", "StartTimeline").Set("Timeline", "Missing");
    AddEvent(region, "ON_ENTER", "PanCameraToTarget").Set("TargetObject", "Stage"); // no spline camera is on
    // Nobody presses a button in this test, so no spell may appear within the second after he
    // enters.
    AddEvent(region, "ON_ENTER", "PlayerCastSpell").Set("RequireButtonPress", true);
    AddEvent(Events("Cast", { 10, 0, 0 }), "ON_ENTER", "PlayerCastSpell");
    AddEvent(Events("Blow", { 20, 0, 0 }), "ON_ENTER", "PlayerHitReaction");
    EnterYard();
    const auto isCasting = [] { return !SpellsMgr::GetSpells().IsEmpty(); };

    GoTo(Middle);
    EXPECT_FALSE(RunUntil(isCasting, 1));
    EXPECT_EQ(TakeNotes(), "timeline");
    GoTo({ 10, 0, 0 });
    EXPECT_TRUE(RunUntil(isCasting, 1));
    Run(1);
    GoTo({ 20, 0, 0 }, 2);
    EXPECT_EQ(Hero().GetState(), PLR_STATE_GETHIT);
    EXPECT_TRUE(RunUntil([] { return Hero().GetState() != PLR_STATE_GETHIT; }, 5));
}

TEST_F(EventRegionScene, AnyOfTheTriggersKindCountsUntilItIsGone)
{
    // Only lends its type, as it stands outside the region. Other is a Locator as well, and so
    // counts in its place.
    m_yard.Entity("Sample", "Locator", { 20, 0, 0 });
    Marker("Other");
    LevelData::Node& region = Events("Any").Change("TriggeredBy", "Sample").Set("AnyByType", true);
    Sound(region, "ON_ENTER", "In");
    Sound(region, "ON_EXIT", "Out");
    EnterYard();

    CreateEntity("Other");
    Step(3);
    // Removal inside the region has to count as leaving, or Out would not be heard.
    Remove("Other");
    Step(5);
    EXPECT_TRUE(CountHeard("In") == 1 && CountHeard("Out") == 1);
}
