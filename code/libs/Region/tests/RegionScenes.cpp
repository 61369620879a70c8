/*
 * Checks what regions of different types share: the shapes that hold points and paths, what counts
 * as an entry, who triggers them, and how they behave while a dash is probed or an event removes
 * them. Entries are mostly read from s_notes, where noting regions leave their names. TakeNotes
 * returns that text and empties it, so a check sees only the entries since the last one.
 */
#include "RegionSceneTest.h"

#include "Player/PlayerFlitstride.h"

#include <algorithm>

namespace
{
class RegionScene : public RegionSceneTest
{
protected:
    LevelData::Node& Shape(const char* name, const char* shape, const Vec3& size, float degrees = 0)
    {
        return Region(name, "Region_None", Middle, size)
            .Change("Type", shape)
            .Unset("Position")
            .SetPlace(Middle, degrees);
    }
};
}

TEST_F(RegionScene, ShapesHoldPointsAndMeetPaths)
{
    // A negative size counts as its absolute value: the point at height 2 is inside.
    Shape("Box", "Box", { 2, -4, 2 });
    Shape("Plank", "Box", { 6, 1, 1 }, 90);
    Shape("Egg", "Sphere", { 2, 4, 2 });
    // The radius comes from the first size, 2 / 2 = 1, and the 9 is ignored. (0.7, 0.7) lies 0.99
    // from the axis, (0.8, 0.8) 1.13.
    Shape("Drum", "Cylinder", { 2, 4, 9 }, 130);
    Shape("Line", "Line", { 9, 9, 9 });
    Region("Relay", "Region").Set("Function", "Region_None");
    Region("Loop", "Region").Set("Function", "Region");
    Region("Fixed", "Region_CameraFixed");
    EnterYard();
    EXPECT_TRUE(Exists("Relay") && !Exists("Loop") && !Exists("Fixed"));

    const struct
    {
        const char* region;
        Vec3 point;
        bool inside;
    } points[] = {
        { "Box", { 1, 2, 1 }, true },
        { "Box", { 1.01f, 0, 0 }, false },
        { "Plank", { 0, 0, 2.9f }, true },
        { "Plank", { 1, 0, 0 }, false },
        { "Egg", { 0.9f, 0, 0 }, true },
        { "Egg", { 0, 1.9f, 0 }, true },
        { "Egg", { 1, 0, 0 }, false },
        { "Drum", { 0.7f, 1.9f, 0.7f }, true },
        { "Drum", { 0.8f, 0, 0.8f }, false },
        { "Drum", { 0, 2.1f, 0 }, false },
        { "Line", {}, false },
        { "Nothing", {}, false },
    };
    for (const auto& c : points)
        EXPECT_EQ(RegionMgr::IsPointInRegion(c.region, c.point), c.inside) << c.region << &c - points;

    // For paths the Egg is a ball with the radius of its largest half, 4 / 2 = 2, so 1.9 to the
    // side still meets it, though as a point x = 1 is already outside.
    const struct
    {
        const char* region;
        float from, to, beside;
        bool enters;
    } paths[] = {
        { "Box", -5, 5, 0, true },      { "Box", -5, -1.1f, 0, false },  { "Box", 0, 5, 0, false },
        { "Drum", -5, 0, 0.95f, true }, { "Drum", -5, 5, 1.05f, false }, { "Egg", -5, 5, 1.9f, true },
        { "Egg", -5, 5, 2.1f, false },  { "Line", -5, 5, 0, false },
    };
    // The end goes first and the start second. A path that starts inside does not enter, which is
    // why Box from 0 to 5 gives false.
    for (const auto& c : paths)
        EXPECT_EQ(Find<BaseRegion>(c.region)->IsPathInRegion({ c.beside, 0, c.to }, { c.beside, 0, c.from }),
                  c.enters)
            << c.region << &c - paths;
    EXPECT_TRUE(WasLogged("IsPathInRegion:: Not implemented"));
}

TEST_F(RegionScene, EntriesGoByDirectionFlipAndOnce)
{
    NotingRegion("A");
    NotingRegion("O").Set("TriggerOnce", "true");
    NotingRegion("R").Set("EntryDirection", "FromRedSide");
    // Flipped, so the hero is outside it while he stands at Away and enters by leaving. He does
    // not go back there, and F is noted once.
    NotingRegion("F", Away).Set("FlipInsideOutside", "Yes");
    Region("Plain", "Region_None");
    Region("Mute", "Region_GameEvent");
    EnterYard();
    EXPECT_FALSE(Exists("Mute"));
    const auto takeSorted = []
    {
        std::string notes = TakeNotes();
        std::ranges::sort(notes);
        return notes;
    };

    GoTo({ -2, 0, 0 });
    GoTo(Middle, 3);
    EXPECT_EQ(takeSorted(), "AFO");
    EXPECT_TRUE(RegionMgr::IsInRegion("Plain") && !RegionMgr::HasLeftRegion("Plain"));
    // From here he comes back from the +x side, the one R accepts, so R now notes him; O has had
    // its one entry.
    GoTo({ 2, 0, 0 });
    EXPECT_TRUE(!RegionMgr::IsInRegion("Plain") && RegionMgr::HasLeftRegion("Plain"));
    GoTo(Middle);
    EXPECT_EQ(takeSorted(), "AR");
}

TEST_F(RegionScene, OtherEntitiesTriggerAndCarryRegions)
{
    const char* const longName = "NPC_VELMIRA_FINALE:VELMIRA_FINALE";
    Marker(longName);
    Marker("Member");
    m_yard.Entity("Carrier", "Locator", { 10, 0, 0 });
    NotingRegion("L").Change("TriggeredBy", longName);
    NotingRegion("S").Change("TriggeredBy", "Spawner2Member");
    // Placed at 20 but carried to 10, so of the two visits below only the second makes a note.
    NotingRegion("C", { 20, 0, 0 }).Set("AttachedToEntity", "Carrier");
    EnterYard();

    CreateEntity(longName);
    CreateEntity("Member");
    Step();
    RegionMgr::SetRegionTriggeredBy("S", "Member");
    Step();
    Visit({ 20, 0, 0 });
    Visit({ 10, 0, 0 });
    EXPECT_EQ(TakeNotes(), "LSC");

    // The region must let go of an entity that is gone and find the new one of the same name,
    // which counts as a new entry.
    Remove(longName);
    Step();
    EXPECT_FALSE(RegionMgr::IsInRegion("L"));
    CreateEntity(longName);
    Step();
    EXPECT_EQ(TakeNotes(), "L");
}

TEST_F(RegionScene, ADashIsHeardAfterwardsAndTakesNoTime)
{
    NotingRegion("A");
    NotingRegion("N").Set("OnFlitstrideThroughType", "NEVER_TRIGGER");
    Region("Gone", "Region_None");
    Region("Here", "Region_None", Away).Set("EntryDirection", "FromRedSide");
    Region("Stop", "Region_None").Set("OnFlitstrideThroughType", "INTERRUPT_AND_TRIGGER");
    AddEvent(AddEventRegion(m_yard.m_level, "Timer", Away), "ON_ENTER", "PlaySFX")
        .Set("SFXName", "Late")
        .Set("EventDelay", 0.5f);
    EnterYard();

    // The probe makes some fifty updates, during which Late's 0.5 s must not run and A must not
    // note the hero. Stop's interrupt, however, shows at once.
    ProbeDash();
    EXPECT_TRUE(PlayerFlitstride::Interrupted && !PlayerFlitstride::Forbidden);
    EXPECT_FALSE(WasHeard("Late"));
    EXPECT_EQ(TakeNotes(), "");
    Step();
    EXPECT_TRUE(RegionMgr::IsInRegion("Here") && !RegionMgr::IsInRegion("Stop"));
    // Gone lay in the dash's way too and is removed before the list is gone through, so the list
    // has to cope with a region that no longer exists.
    Remove("Gone");
    RegionMgr::PassThroughActivationList();
    RegionMgr::ClearActivationList();
    // A now has him for one frame although he stands at Away, and N, set to NEVER_TRIGGER, adds no
    // note.
    Step();
    EXPECT_TRUE(RegionMgr::IsInRegion("A"));
    Step();
    EXPECT_FALSE(RegionMgr::IsInRegion("A"));
    EXPECT_EQ(TakeNotes(), "A");
}

TEST_F(RegionScene, AnEventMayRemoveItsOwnRegionAndThoseAroundIt)
{
    for (const char* name : { "1", "2", "3", "4" })
        Region(name, "Region_GameEvent").Set("GameEvent", "Sweep");
    AddEvent(AddEventRegion(m_yard.m_level, "Later", Middle), "ON_ENTER", "PlaySFX").Set("SFXName", "Later");
    EnterYard();
    // The first region to run removes all four, itself among them, while the update is still under
    // way. So x comes once, and Later must still have its turn.
    GameEventManager::Register("Sweep",
                               [](const char*, CeScreen*)
                               {
                                   s_notes += "x";
                                   for (const char* name : { "1", "2", "3", "4" })
                                       Remove(name);
                               });
    GoTo(Middle);
    EXPECT_EQ(TakeNotes(), "x");
    EXPECT_TRUE(WasHeard("Later")) << "the walk goes on";
}

TEST_F(RegionScene, EveryTypeIsDrawnAndCanBeRemovedWhileTheHeroEntersIt)
{
    const std::vector<std::string> types = {
        "Region_None",
        "Region_ActionTrigger",
        "Region_AnimPhysObjControl",
        "Region_FlitstrideTo",
        "Region_AudioTrigger",
        "Region_BalconyCover",
        "Region_CharacterDialogue",
        "Region_CoverRegion",
        "Region_CreationList",
        "Region_Creation",
        "EventRegion",
        "Region_GameEffectTrigger",
        "Region_GameEvent",
        "Region_KillObjects",
        "Region_LUT",
        "Region_NoFlitstride",
        "Region_NoCover",
        "Region_NoCoverAI",
        "Region_NPCGoto",
        "Region_ObjectiveText",
        "Region_PlayMovie",
        "Region_SetObjective",
        "Region_PointOfInterestCamera",
        "Region_StingCamera",
        "Region_SuppressObjects",
        "Region_SwitchRenderInfo",
        "Region_TriggerDialogue",
    };
    for (const std::string& type : types)
        Region(type.c_str(), type.c_str())
            .Set("GameEvent", "Note")
            .Set("ObjectiveText", "Text")
            .Set("Objective", "Goal")
            .Set("InteractionRequired", "True")
            .Set("InteractionType", "IT_TALK");
    // Its lists hold one entry more than types, and the last is the Reaper itself, at index
    // types.size(), so that it goes along with the others.
    Region("Reaper", "Region_KillObjects")
        .SetItems("ObjectType", std::vector<std::string>(types.size() + 1, "Entity"))
        .SetItems("ObjectToKill", types)
        .Set(NameKey::MakeIndexed("ObjectToKill", types.size()), "Reaper");
    Region("Egg", "Region_None", { 3, 0, -16 }).Change("Type", "Sphere").Set("Colour", int(0xFF00FF00));
    Region("Drum", "Region_None", Away).Change("Type", "Cylinder").Set("Colour", int(0xFFFFFF00));
    EnterYard();
    for (const std::string& type : types)
        EXPECT_TRUE(Exists(type.c_str())) << type;

    const ScreenPicture plain = TakePicture("regions-hidden");
    RegionMgr::ShowRegions = true;
    EXPECT_GT(TakePicture("regions").GetDifference(plain), 0.02f);
    RegionMgr::ShowRegions = false;

    GoTo(Middle, 3);
    for (const std::string& type : types)
        EXPECT_FALSE(Exists(type.c_str())) << type;
    EXPECT_FALSE(Exists("Reaper") || Hero().m_poi.m_requested);
}
