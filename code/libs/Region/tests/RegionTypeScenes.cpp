/*
 * Puts regions of many types into a small level and checks what happens when the hero enters,
 * stays or leaves, or when a message reaches them. Each test first describes its level through
 * m_yard and Region and then calls EnterYard; only after that does it move the hero and look at
 * live objects. Results are read from the entities that exist, the hero's state, the texts on
 * screen, the graphics state and the notes that events append. TakeNotes is compared with a whole
 * string, so both the number and the order of the events count.
 */
#include "RegionSceneTest.h"

#include "AI/TargetMgr.h"
#include "Entity/GameEffect.h"
#include "GameUtils/CoverProbes.h"
#include "GameUtils/OnScreenText.h"
#include "Player/PlayerFlitstride.h"
#include "Region/CameraRegions.h"
#include "Region/CheckpointRegion.h"
#include "Region/SuppressionRegion.h"
#include "RenderMgr/RenderMgrComms.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/MovieWriter.h"
#include "SampleData/Formats/Picture.h"
#include "SoundEngine/SoundEngine.h"
#include "gfx/Gfx.h"
#include "gfx/GfxScreenState.h"

namespace
{
class RegionTypeScene : public RegionSceneTest
{
protected:
    static void AskToGo(const char* name)
    {
        // The message goes out by handle, and the step after it lets the region act on it, so a
        // caller can test Exists straight away.
        const GDBHandle region = GetHandle(name);
        const EventSysMessage message = { MESSAGE_DELETE_REGION, sizeof message };
        EventSys::Send(&region, &message);
        Step();
    }

    // Each notes its name when it starts, and lasts a second.
    void AddMovies(std::initializer_list<const char*> names)
    {
        // One package holds all the movies of a test. It goes into the yard's pack, so this has to
        // run before EnterYard.
        FrontEndPackage package;
        for (const char* name : names)
            MovieWriter(package, name).Fire("Note", name).Length(1);
        package.Write(m_yard.m_pack, "stings");
    }
};
}

// Own is tied to Maker by its own property, while Kept and Guest are tied to their regions through
// CreationList entries. Only Host has KillOnExit, so of the two listed entities Guest goes at each
// exit and Kept stays.
TEST_F(RegionTypeScene, EntitiesComeAndGoHoweverOftenHeWalksThrough)
{
    // No region here is called "Elsewhere", so the entity appears only if the names after the
    // first are considered too.
    Marker("Own").Change("Creation", "InRegion").SetItems("CreationRegion", { "Elsewhere", "Maker" });
    Marker("Kept");
    Marker("Guest");
    m_yard.Add("Keepers").Set("Type", "CreationList").SetItems("Entity", { "Kept" });
    m_yard.Add("Guests").Set("Type", "CreationList").SetItems("Entity", { "Guest" });
    Region("Maker", "Region_Creation");
    Region("Keeper", "Region_CreationList").Set("EntityList", "Keepers");
    Region("Host", "Region_CreationList").Set("EntityList", "Guests").Set("KillOnExit", true);
    // The two lists are read in pairs: "CreationList" with "Keepers", "SpawnerMembers" with "Own".
    // The first pair removes Kept, a member of that list. Own is a plain marker without members,
    // so the second pair must leave it alone.
    Region("Killer", "Region_KillObjects", { 10, 0, 0 })
        .SetItems("ObjectType", { "CreationList", "SpawnerMembers" })
        .SetItems("ObjectToKill", { "Keepers", "Own" });
    EnterYard();

    EXPECT_FALSE(Exists("Own") || Exists("Kept"));
    // The second round shows that Guest comes back after it was removed, and that entering again
    // is harmless for Kept, which is still there.
    for (int round = 0; round < 2; ++round)
    {
        GoTo(Middle);
        EXPECT_TRUE(Exists("Own") && Exists("Kept") && Exists("Guest"));
        GoTo(Away);
        EXPECT_TRUE(Exists("Kept") && !Exists("Guest"));
    }
    Visit({ 10, 0, 0 });
    EXPECT_TRUE(Exists("Own") && !Exists("Kept"));
    // Own has survived every exit so far; it has to go together with the region that made it.
    AskToGo("Maker");
    EXPECT_FALSE(Exists("Own") || Exists("Maker"));
}

TEST_F(RegionTypeScene, VolumesAreFoundByThoseWhoAsk)
{
    Region("Balcony", "Region_BalconyCover", { 0, 1, 0 });
    Region("NoCover", "Region_NoCover", { 5, 0, 0 });
    Region("NoDash", "Region_NoFlitstride", { 10, 0, 0 });
    Region("Aimless", "Region_SetObjective");
    EnterYard();

    Matrix44 axes;
    float height = 0;
    // A tenth of a unit in height decides here: the point at 0.6 belongs to the balcony and the
    // one at 0.5 does not.
    EXPECT_TRUE(RegionMgr::FindBalconyCover({ 0, 0.6f, 0 }, &axes, &height) && height == 3);
    EXPECT_FALSE(RegionMgr::FindBalconyCover({ 0, 0.5f, 0 }, &axes, nullptr));
    // The same point counts for the general query but not for the AI one, so the two cannot stand
    // in for each other.
    EXPECT_TRUE(IsPointInNoCoverRegion({ 5, 1, 0 }) && !IsPointInNoCoverRegionAI({ 5, 1, 0 }));
    // A deleted region must also drop out of the point query. Aimless was given no objective and
    // nobody asked it to go, yet it is expected to be gone as well.
    AskToGo("NoCover");
    EXPECT_FALSE(IsPointInNoCoverRegion({ 5, 1, 0 }) || Exists("Aimless"));
    GoTo({ 10, 0, 0 });
    EXPECT_TRUE(PlayerFlitstride::Forbidden);
}

TEST_F(RegionTypeScene, ACheckpointKnowsItsPlacesAndIsTakenOnce)
{
    m_yard.Add("Here").SetPlace({ 1, 2, 3 }, 0);
    // Three companions meet two locations, and the starts follow the locations: two entries. The
    // first takes its position from "Here"; "Nowhere" has no entity, so its entry stays in the
    // list with m_found false. "NONE" has to give the event id 0 and not the id of that word.
    AddCheckpoint(m_yard.m_level, "Halfway", { 5, 0, 0 })
        .SetItems("Companion", { "Ann", "Bob", "Cid" })
        .SetItems("Location", { "Here", "Nowhere" })
        .SetText("RespawnEvent", "NONE")
        .SetText("AudioResetEvent", "Hush");
    // A StartEnabled of 0.5 must not count as enabled: the hero visits this region too, and it is
    // still there afterwards.
    Region("Off", "Region_Checkpoint").Change("StartEnabled", 0.5f);
    EnterYard();

    // Read everything before the visits below, because taking the checkpoint removes the region
    // and leaves this reference dangling.
    CheckpointRegion& region = *RegionMgr::FindRegion<CheckpointRegion>("Halfway");
    EXPECT_EQ(region.m_spawnLocation.m_position, (Vec3{ 5, 0, 0 }));
    ASSERT_EQ(region.m_lstCompanionStarts.GetCount(), 2);
    EXPECT_EQ(region.m_lstCompanionStarts.GetFirst()->m_position, (Vec3{ 1, 2, 3 }));
    EXPECT_FALSE(region.m_lstCompanionStarts.GetLast()->m_found);
    EXPECT_TRUE(region.m_respawnEventId == 0 &&
                region.m_audioResetEventId == AK::SoundEngine::GetIDFromString("Hush"));
    Visit();
    Visit({ 5, 0, 0 });
    EXPECT_TRUE(Exists("Off") && !Exists("Halfway"));
    // Taking the checkpoint leaves a save behind, which must not reach other tests.
    ForgetSave();
}

TEST_F(RegionTypeScene, AnOfferToLookEndsOnce)
{
    m_yard.Add("Tower").SetPlace({ 0, 9, 9 }, 0);
    Region("Short", "Region_PointOfInterestCamera")
        .Set("Duration", 1)
        .Set("POIPosition", "Tower")
        .Set("FieldOfView", 45);
    Region("Long", "Region_PointOfInterestCamera", { 10, 0, 0 }).Set("Duration", 2);
    EnterYard();

    GoTo(Middle);
    EXPECT_TRUE(Hero().m_poi.m_requested && Hero().m_poi.m_position == (Vec3{ 0, 9, 9 }));
    // The level data holds degrees and the hero's offer radians: 45 degrees are about 0.785.
    EXPECT_NEAR(Hero().m_poi.m_fieldOfView, 0.785f, 0.001f);
    GoTo(Away);
    EXPECT_FALSE(Hero().m_poi.m_requested);
    GoTo({ 10, 0, 0 });
    // Long lasts 2 seconds, so it still offers after 1.5 and has ended after 2.5. The hero stays
    // inside all the while, so the time ends this offer and not an exit.
    Run(1.5f);
    EXPECT_TRUE(Hero().m_poi.m_requested) << "the first region's time is over, and so was its offer";
    Run(1);
    EXPECT_FALSE(Hero().m_poi.m_requested);
}

TEST_F(RegionTypeScene, WhereTwoOffersToLookMeetTheLaterOneCounts)
{
    m_yard.Add("Tower").SetPlace({ 0, 9, 9 }, 0);
    Region("First", "Region_PointOfInterestCamera").Set("Duration", 60);
    Region("Second", "Region_PointOfInterestCamera", { 1.5f, 0, 0 })
        .Set("Duration", 60)
        .Set("POIPosition", "Tower");
    EnterYard();

    // He walks from First's centre to a point between the two and on past Second's centre. When
    // First is left behind, its exit must not withdraw the offer that Second has made since. The
    // durations of 60 seconds keep time out of it.
    GoTo(Middle);
    GoTo({ 0.8f, 0, 0 });
    GoTo({ 2, 0, 0 });
    EXPECT_TRUE(Hero().m_poi.m_requested && Hero().m_poi.m_position == (Vec3{ 0, 9, 9 }));
    GoTo(Away);
    EXPECT_FALSE(Hero().m_poi.m_requested);
}

TEST_F(RegionTypeScene, APointOfInterestIsNamedWhenHeLooksAtIt)
{
    m_yard.Add("Tower").SetPlace({ 9, 5, 9 }, 0);
    Region("View", "Region_PointOfInterestCamera")
        .Set("Duration", 60)
        .Set("POIPosition", "Tower")
        .Set("FieldOfView", 45)
        .SetText("POIText", "TOWER");
    EnterYard();

    // Being in the region must not be enough to name the tower; the text may come only after the
    // key has been held.
    GoTo(Middle, 10);
    EXPECT_FALSE(Find<POICameraRegion>("View")->m_lookedAt ||
                 OnScreenText::IsShown(OnScreenText::INFORMATION));
    Hold(VK_TAB);
    Run(0.5f);
    EXPECT_TRUE(Find<POICameraRegion>("View")->m_lookedAt &&
                OnScreenText::IsShown(OnScreenText::INFORMATION));
    Release(VK_TAB);
}

TEST_F(RegionTypeScene, StingsAndMoviesPlayOnceOrAfterEachExit)
{
    AddMovies({ "sting", "last", "again", "first" });
    Region("Sting", "Region_StingCamera").Set("Movie", "sting").Set("OptionallyActivated", true);
    Region("Last", "Region_StingCamera", { 20, 0, 0 }).Set("Movie", "last").Set("TriggerOnce", "true");
    Region("Again", "Region_PlayMovie", { 5, 0, 0 }).SetText("Movie", "again").Set("RepeatTrigger", true);
    Region("First", "Region_PlayMovie", { 10, 0, 0 }).SetText("Movie", "first");
    EnterYard();

    GoTo(Middle, 2);
    EXPECT_TRUE(RegionMgr::IsInRegion("Sting") && Hero().m_stingIconShown);
    // The probe comes before each step. If it passed for an exit, the following frame would be a
    // new entry, and the notes would hold more than two stings.
    for (int frame = 0; frame < 100; ++frame, Step())
        ProbeDash(); // which must not pass for his exit
    EXPECT_FALSE(RegionMgr::IsInRegion("Sting") || Hero().m_stingIconShown);
    GoTo(Away);
    Visit();
    // The hero never goes to x = 20, so the note "last" proves that the flag alone starts the
    // movie. TriggerOnce then removes the region.
    Find<StingCamera>("Last")->m_startRequested = true;
    Run(1.5f);
    EXPECT_EQ(TakeNotes(), "stingstinglast");
    EXPECT_FALSE(Exists("Last"));

    // In the first round the visits give "again", nothing, since that movie still plays, and
    // "first". The second round gives only "again", because First has no RepeatTrigger. The 1.5
    // seconds let the movies of one second end between the rounds.
    for (int round = 0; round < 2; ++round)
    {
        for (const float x : { 5, 5, 10 })
            Visit({ x, 0, 0 });
        Run(1.5f);
    }
    EXPECT_EQ(TakeNotes(), "againfirstagain");
}

TEST_F(RegionTypeScene, EffectsRenderInfosAndTextsFollowHim)
{
    for (const char* name : { "Once", "While" })
        DefineEffect(m_yard.m_level, name, "torch").Change("Creation", "Immediate");
    // Entries of the same index describe one effect. Once is switched on at the entry, killed at
    // the exit and, as a one-shot, stays off in the second round. While runs only as long as he is
    // inside, although its exit action is "None". "Missing" names no effect, and the shorter lists
    // have no entry for it; neither may disturb the other two.
    Region("Effects", "Region_GameEffectTrigger")
        .SetItems("Effect", { "Once", "While", "Missing" })
        .SetItems("EnterAction", { "On", "None", "On" })
        .SetItems("ExitAction", { "Kill", "None" })
        .SetItems("InsideAction", { "None", "On" })
        .SetItems("OneShot", { "true", "false" });
    m_yard.Add("DuskInfo").Set("Type", "RenderInfoTriggered");
    Region("Dusk", "Region_SwitchRenderInfo").Set("RenderInfoTriggered", "DuskInfo");
    Region("Help", "Region_ObjectiveText")
        .Set("ObjectiveText", "HELP")
        .Set("TextType", "Help")
        .Set("KillOnExit", true);
    // Without a text there is nothing to show, and the region is expected to be gone once the yard
    // is entered.
    Region("Blank", "Region_ObjectiveText");
    EnterYard();
    EXPECT_FALSE(Exists("Blank"));

    for (const bool first : { true, false })
    {
        GoTo(Middle, 3);
        EXPECT_EQ(Find<GameEffect>("Once")->IsRunning(), first);
        EXPECT_TRUE(Find<GameEffect>("While")->IsRunning() &&
                    OnScreenText::IsShown(OnScreenText::INFORMATION));
        GoTo(Away, 3);
        EXPECT_FALSE(Find<GameEffect>("Once")->IsRunning() || Find<GameEffect>("While")->IsRunning());
        EXPECT_FALSE(OnScreenText::IsShown(OnScreenText::INFORMATION));
    }
    // Unlike the effects and the text, the render info stays in force after he has left.
    EXPECT_EQ(RenderMgrComms::GetCurrentRenderInfo(), GameDB::GetNameId("DuskInfo"));
}

TEST_F(RegionTypeScene, ATextLeavesWithItsOwnRegionOnly)
{
    for (const float x : { -5, 5 })
        Region(x < 0 ? "Left" : "Right", "Region_ObjectiveText", { x, 0, 0 })
            .Set("ObjectiveText", "HELP")
            .Set("TextType", "Help")
            .Set("KillOnExit", true);
    EnterYard();
    // Both regions show the same text, so the text itself cannot tell whose it is. Going straight
    // from one to the other, the exit from the first must not clear what the second shows. The way
    // back tries the two regions in the opposite order.
    for (const float x : { -5, 5, -5 })
    {
        GoTo({ x, 0, 0 });
        EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::INFORMATION)) << x;
    }
    GoTo(Away);
    EXPECT_FALSE(OnScreenText::IsShown(OnScreenText::INFORMATION));
}

TEST_F(RegionTypeScene, ATargetFiresAtEachHitUntilAHitRemovesIt)
{
    Region("Target", "Region_Targetable").Set("GameEvent", "Note").Set("TargetType", "Evil");
    EnterYard();
    const GDBHandle target = GetHandle("Target");
    TargetCategory side;
    EXPECT_TRUE(TargetMgr::GetTargetCategory(&target, &side) && side == TargetCategory::Evil);
    Shoot();
    EXPECT_EQ(TakeNotes(), "!");

    // This handler takes over "Note" from here on. The first hit makes "x"; the second makes "xx"
    // and removes the target from within its own event; the third must add nothing.
    GameEventManager::Register("Note",
                               [](const char*, CeScreen*)
                               {
                                   if ((s_notes += "x") == "xx")
                                       Remove("Target");
                               });
    // The hits are sent to the handle and not to a pointer, since the region goes away during the
    // loop.
    const HitMessage hit;
    for (int i = 0; i < 3; ++i)
        EventSys::Send(&target, &hit);
    Step();
    EXPECT_EQ(TakeNotes(), "xx");
    EXPECT_FALSE(TargetMgr::FindTarget(&target));
}

TEST_F(RegionTypeScene, ATargetIsHitWhereItWasPlacedThoughHeWalksThroughIt)
{
    Region("Target", "Region_Targetable", Middle, { 0.4f, 3, 0.4f }).Set("GameEvent", "Note");
    EnterYard();
    // Steps of 0.1 through a box 0.4 wide put him inside it for several moves, so he cannot skip
    // over it. The shot afterwards shows that the target has not been pushed from its place.
    for (float x = -1; x < 1; x += 0.1f)
        GoTo({ x, 0, 0 });
    GoTo(Away);
    Shoot();
    EXPECT_EQ(TakeNotes(), "!");
}

TEST_F(RegionTypeScene, OnlyTheHerosFireSuppresses)
{
    Region("Nest", "Region_SuppressObjects", { 0, 0, 10 })
        .Set("SuppressionTime", 1)
        .Set("SuppressionInvulnerableTime", 1);
    EnterYard();
    const SuppressionRegion& nest = *Find<SuppressionRegion>("Nest");
    Shoot(false);
    EXPECT_EQ(nest.m_hitCount, 0);

    Shoot(true, 0);
    // This pins the exact frame: not begun after four steps, begun after the fifth.
    Step(4);
    EXPECT_FALSE(nest.HasSuppressionBegun());
    Step();
    EXPECT_TRUE(nest.HasSuppressionBegun());
    // One second of suppression and one of invulnerability make two. After 1.9 the suppression
    // itself is over, but the count still stands at 5, so this shot has added nothing. Another 0.2
    // passes the end, and the region listens again from zero.
    Shoot(true, 1.9f);
    EXPECT_TRUE(!nest.HasSuppressionBegun() && nest.m_hitCount == 5);
    Run(0.2f);
    EXPECT_TRUE(nest.m_timer == SuppressionRegion::Listening && nest.m_hitCount == 0);
}

TEST_F(RegionTypeScene, AGradingFadesTowardsItsBoundary)
{
    // The texture is a cube, 32 slices of 32 by 32. Its colour does not matter, because only the
    // weights are checked.
    AddVolumeTexture(m_yard.m_pack, "grey",
                     std::vector(32, Picture(32, 32, [](int, int) { return 0xFF808080u; })));
    const auto addGrading = [&](const char* name, const char* shape, float x, const Vec3& size, float range)
    {
        Region(name, "Region_LUT", Middle, size)
            .Change("Type", shape)
            .Change("Position", Vec3{ x, 0.5f, 0 })
            .SetText("Texture", "grey")
            .Set("AmountToApply", 0.8f)
            .Set("FadeRange", range);
    };
    addGrading("Ball", "Sphere", -20, { 8, 8, 8 }, 0.25f);
    addGrading("Sharp", "Sphere", -10, { 2, 2, 8 }, 0);
    addGrading("Long", "Sphere", 0, { 2, 2, 8 }, 0.5f);
    addGrading("Box", "Box", 10, { 8, 8, 8 }, 1);
    EnterYard();

    // Ball reaches 4 units and fades over the outer quarter, from 3 to 4, so 3.5 gives 0.5. Box
    // fades over its whole half width of 4: 3 units off in x leave 0.25 and 1 unit in z leaves
    // 0.75, and the smaller one counts. Sharp and Long have the same size and differ in FadeRange
    // alone, yet at 3 units the one applies fully and the other not at all.
    const struct
    {
        Vec3 place;
        float fade;
    } cases[] = {
        { { -20, 0, 2.9f }, 1 }, { { -20, 0, 3.5f }, 0.5f }, { { -10, 0, 3 }, 1 }, { { 0, 0, 3 }, 0 },
        { { 10, 0, 0 }, 1 },     { { 13, 0, 1 }, 0.25f },    { Away, 0 }
    };
    for (const auto& c : cases)
    {
        GoTo(c.place);
        ProbeDash();
        float weight = 0;
        // The sum over all slots makes the check independent of which slot a grading has taken.
        for (const GfxLUTSlot& slot : Gfx::GetScreenState().m_lut.m_slots)
            weight += slot.m_weight;
        EXPECT_NEAR(weight, 0.8f * c.fade, 0.02f) << &c - cases;
    }
}
