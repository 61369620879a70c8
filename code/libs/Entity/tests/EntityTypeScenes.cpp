// Every type of entity and camera, from level data that is of no use to it.
#include "Camera/tests/CameraSceneTest.h"
#include "Entity/CameraFixedObject.h"
#include "GameSys/EntityFactory.h"
#include "LevelMgr/LevelMgr.h"
#include "Region/EventRegion.h"

#include <cmath>
#include <string>
#include <vector>

namespace
{
enum Outcome
{
    Stays,
    Goes, // by itself, or it is never made
};

struct Expectation
{
    // Both constructors are implicit, so that a row of the table can give either an outcome or the
    // text of a report.
    Expectation(Outcome outcome) : m_outcome(outcome) {}
    Expectation(const char* fatal) : m_pFatal(fatal) {}

    Outcome m_outcome = Goes;
    const char* m_pFatal = nullptr; // the report that ends the program
};

// With no key but its name, and with all the names that it takes, each of something that does not exist.
// Meshes are not among them: the renderer ends the program for one that is named and missing.
const struct
{
    const char* m_pType;
    Expectation m_bare;
    // The two can differ. A "SplineCamera" without a spline key ends the program, while one whose
    // named spline is absent stays.
    Expectation m_lost;
    std::vector<const char*> m_names = {};
    // Keys of lists, written with the index 0 added to them.
    std::vector<const char*> m_lists = {};
    // Whether Provoke also sends an "Activate" event after the hit.
    bool m_takesEvents = false;
    const char* m_pFixedName = nullptr; // whatever its data says
} Types[] = {
    { "CubicBezier", "BezierSpline::Init - Spline It has no nodes!\n",
      "BezierSpline::Init - Spline It has no nodes!\n" },
    { "FollowCamera", Stays, Stays, { "FX_Reticule_Lockon" } },
    { "OrbexCamera", Stays, Stays },
    { "ShotCamera", Stays, Stays },
    { "SplineCamera",
      "SplineCamera::Init - no camera spline specified for It!\n",
      Stays,
      { "CameraSpline", "TargetSpline" } },
    { "WandDuelCamera", Stays, Stays },
    { "ZoomToEntityCamera", "Zoom camera has no entity to zoom into (It)!\n", Stays, { "Target" } },
    { "AnimatedObject", Stays, Stays, { "AnimatedGFF", "MovieName", "Dynamo", "FacsPoses" } },
    { "AnimLocator", Stays, Stays },
    { "AnimPhysObj", Stays, Stays, { "AnimFile", "MoveTreeName", "ControlType", "InitialState" } },
    { "CameraFixedObject", Stays, Stays },
    { "Chest", Stays, Stays, { "AnimFile", "MoveTreeName", "ChestEffect", "Pickup" } },
    { "Clutter",
      Stays,
      Stays,
      { "PhysicsMesh", "PolysoupMesh", "FractureEffect", "ExplodeEffect", "MaterialName" } },
    { "DestructableCover",
      Goes,
      Stays,
      { "ApplySheen" },
      { "PolysoupMesh", "ExitVFX", "Connected", "SpecificSpell", "StepToNextStage" },
      true },
    { "EntityTimer", Stays, Stays, {}, { "Entity" } },
    { "ExplodingBrazier", Stays, Stays, { "FlameEffect", "BurntOutEffect", "ExplodeEffect", "Pickup" } },
    { "FacsSyncEditor", Stays, Stays, { "AudioId" }, {}, false, "FacsSyncEditor" },
    { "GameEffect",
      Stays,
      Stays,
      { "EffectFilename", "PathAnim", "BezierPath", "OnScreen", "AudioStartEvent", "AudioStopEvent" },
      {},
      true },
    { "HackDoor",
      Stays,
      Stays,
      { "Door", "DoorEffect", "DoorOpenEffect", "DoorUnlocker", "NPCMarker", "NPCWatcher", "LinkedSpawner",
        "HUDName", "Dialog0", "OnCompletionGameEvent" } },
    { "HackDoorPuzzle", Stays, Stays },
    { "HealthVignette", Stays, Stays },
    { "HitBox", Stays, Stays, { "Owner", "Type" } },
    { "LABLight", Stays, Stays, { "LightType" } },
    { "Locator", Stays, Stays },
    { "LogicController", Stays, Stays, {}, { "Command" } },
    { "LUTControl", Stays, Stays, { "Texture" }, {}, true },
    { "Pickup",
      "Found pickup It of Pickup type None",
      Stays,
      { "Pickup", "GlowEffect", "CreateOnPickup", "LinkedData", "OnPickupAudioEvent" } },
    { "PlaceHolder", Stays, Stays },
    { "Probe", Stays, Stays },
    { "SlowMotionControl", Stays, Stays, { "SlowMotionVignette" }, {}, true },
    { "Entity_SpellCastTarget", Goes, Goes, {}, {}, false, "EntitySpellCastingTarget" },
    { "Switch", Stays, Stays, { "PersistentDataName" } },
    { "Terrain", Stays, Stays, { "CollisionMesh" }, { "NavigationMesh" } },
    { "Turret", Goes, Stays, { "Target", "ScriptedSpell", "KillWhenExpired" } },
    { "Vignette", Stays, Stays, { "Texture" } },
};

class EntityTypeScene : public CameraSceneTest
{
protected:
    static constexpr char Absent[] = "Nowhere/Absent";

    // Writes the level data of one type. A bare node gets no more than its name and type. A lost
    // one also gets the absent name under each key in the type's row, plus the switches and values
    // that make the entity look those names up. The type is a template parameter because the
    // table's struct has no name.
    LevelData::Node& Describe(LevelData& level, const std::string& name, const auto& type, bool isLost)
    {
        LevelData::Node& node = level.Add(name).Set("EntityType", type.m_pType);
        if (!isLost)
            return node;
        node.SetText("Cell", Absent).Set("Position", Vec3{ 0, 0, 3 });
        for (const char* key : type.m_names)
            node.SetText(key, Absent);
        for (const char* key : type.m_lists)
            node.SetText(NameKey::MakeIndexed(key, 0), Absent);

        // What makes it use the names.
        for (const char* key : { "EasyActive", "MediumActive", "HardActive", "ForwardSpellImpacts",
                                 "FollowPath", "FrontendEffect", "DoorControlsNav", "StartEnabled" })
            node.Set(key, true);
        // These are values and not names. The probability of 100 makes a timer choose its absent
        // entity each time.
        return node.Set("NumberOfShots", 1)
            .Set("PhysicsObjectType", "CompoundObject")
            .Set(NameKey::MakeIndexed("NavMesh", 0), "CutNavMesh")
            .Set(NameKey::MakeIndexed("Probability", 0), 100.0f);
    }

    // Not every type is entered with the prefix of entities.
    static GDBHandle FindHandle(const std::string& name)
    {
        for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ENTITY))
            if (const char* const entered = GameDB::GetName(entry.m_pOwner);
                entered == name || entered == "ENT:" + name)
                return *entry.m_pOwner;
        return {};
    }

    // Sends a hit to the entity and, for the types marked so, an event. For an entity that has
    // gone the handle is empty and the hit is sent all the same.
    static void Provoke(const char* name, bool takesEvents)
    {
        const GDBHandle handle = FindHandle(name);
        HitMessage hit;
        hit.m_senderType = PLAYER_ON_FOOT;
        hit.m_impulseStrength = 10;
        EventSys::Send(&handle, &hit);
        if (EventRecord event = { .m_action = "Activate", .m_target = name }; takesEvents)
            EventRegion::TriggerEvent(&event);
    }

    // The program would have ended: nobody else clears up after a creation that broke off.
    static void DiscardHalfMade(const char* name)
    {
        GDBHandle handle;
        if (void* const record = FindEntity(name, &handle))
        {
            // The entry goes before the memory, so that the database does not point to a freed
            // record. The handle was filled in by FindEntity above.
            GameDB::Remove(&handle);
            MemMgr::Free(record, HEAP_MISSION);
        }
    }

    // Puts all types that do not end the program into one yard, then takes each through two lives:
    // one made by the load and one by CreateEntity. In both it is provoked, gets 0.3 seconds and
    // must then exist or be gone as the table says. The second lives are left running, so the
    // cameras and the picture at the end see them together.
    void MakeAllThatCanBeMade(bool isLost)
    {
        // "Locator" becomes "TheLocator". A type that enters itself under a fixed name has to be
        // looked up by that one.
        const auto getName = [](const auto& type)
        { return type.m_pFixedName ? type.m_pFixedName : std::string("The") + type.m_pType; };
        for (const auto& type : Types)
            if (!(isLost ? type.m_lost : type.m_bare).m_pFatal)
                Describe(m_yard.m_level, getName(type), type, isLost).Set("Creation", "Immediate");
        EnterYard();
        CameraFixedObject::Shown = true;

        for (const auto& type : Types)
        {
            const Expectation& expected = isLost ? type.m_lost : type.m_bare;
            if (expected.m_pFatal)
                continue;
            SCOPED_TRACE(type.m_pType);
            const std::string name = getName(type);
            for (const bool isMadeByTheLoad : { true, false })
            {
                Provoke(name.c_str(), type.m_takesEvents);
                Run(0.3f);
                EXPECT_EQ(!FindHandle(name).IsNone(), expected.m_outcome == Stays);
                // The second life is not ended here.
                if (!isMadeByTheLoad)
                    break;
                // Ends one entry at a time until the name is free, since CreateEntity ends the
                // program for a name that is still in use.
                while (!FindHandle(name).IsNone()) // a chest shares its name with its lid
                    KillEntityByHandle(FindHandle(name));
                Step(2);
                CreateEntity(name.c_str());
            }
        }
        for (const CameraType camera : { CAMERA_SHOT, CAMERA_WAND_DUEL, CAMERA_ORBEX, CAMERA_ZOOM_TO_ENTITY })
        {
            CameraMgr::ActivateByType(camera);
            Run(0.3f);
            // One NaN or infinity in either vector spoils its length and with it the sum, so a
            // single check covers all six components.
            EXPECT_TRUE(std::isfinite(Eye().Length() + Gaze().Length())) << camera;
        }
        TakePicture(isLost ? "entities that miss all" : "entities without keys");
    }
};
}

TEST_F(EntityTypeScene, WithoutKeysEachComesAndGoes)
{
    MakeAllThatCanBeMade(false);
}

TEST_F(EntityTypeScene, WithNamesOfAbsentThingsEachComesAndGoes)
{
    MakeAllThatCanBeMade(true);
}

TEST_F(EntityTypeScene, WhatCannotDoWithoutItsKeysSaysSo)
{
    // They share the name "It" because the expected reports quote it. No "Creation" key is set, so
    // they are made one by one below.
    for (const auto& type : Types)
        if (type.m_bare.m_pFatal)
            Describe(m_yard.m_level, "It", type, false);
    EnterYard();
    for (const NamedData* const node : LevelMgr::GetActiveNamedData())
        for (const auto& type : Types)
            if (node->StringEquals("Name", "It") && node->StringEquals("EntityType", type.m_pType))
            {
                EXPECT_FATAL(EntityFactory::Create(node, nullptr), type.m_bare.m_pFatal);
                // Needed before the next type, which will be made under the same name.
                DiscardHalfMade("It");
            }
}
