/*
 * Checks doors made of AnimPhysObj entities: how they swing, what their collision blocks, and
 * whether the floor under them can be walked. The tests write their props into the pack and level
 * of m_yard, enter it, then drive a door through OpenDoor, CloseDoor, DoorAction or Control and
 * let scene time run before probing it. All content has to be added before the yard is entered,
 * since entities are looked up by name afterwards. The fixture builds a door whose move tree has
 * just the states that a test lists, so that missing states can be tried too.
 */
#include "AnimMgr/AnimObj.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/tests/PropSceneTest.h"
#include "GameUtils/ProbeRay.h"
#include "SampleData/Formats/CompoundData.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/SkeletonData.h"

namespace
{
class DoorScene : public PropSceneTest
{
protected:
    // The sample's gate, played by a tree of these states. The gate must have been added.
    LevelData::Node& AddDoor(const std::string& name, const Vec3& position,
                             const std::vector<const char*>& states)
    {
        // The info holds what the tree refers to, so the tree is filled and written first and the
        // info after it.
        AnimInfoData info("doors/" + name + "_info", "props/gate");
        MoveTreeData tree(info);
        // Only the state called "Open" gets the opening clip. The others, "Close" and the jammed
        // ones included, show the idle clip, so these doors are told apart by state name and not
        // by pose.
        for (const std::string state : states)
            tree.Once(state, state == "Open" ? "props/gate/OpenIn" : "props/gate/Idle");
        tree.Write(m_yard.m_pack, "doors/" + name);
        info.Write(m_yard.m_pack);
        return m_yard.Entity(name, "AnimPhysObj", position)
            .SetText("PhysicsSkinMesh", "props/gate")
            .SetText("AnimFile", "Doors")
            .SetText("MoveTreeName", name)
            .Set("DoorControlsNav", true);
    }

    // Lets 0.3 seconds pass before it reads the name, so that a state just asked for has been
    // entered. A caller that checks something else afterwards therefore sees the door 0.3 seconds
    // later.
    static std::string GetPlayed(const AnimPhysObj& door)
    {
        Run(0.3f);
        return door.m_pAnimObj->GetCurrentStateName(-1);
    }
};
}

TEST_F(DoorScene, AGateSwingsAwayAndTakesItsCollisionAlong)
{
    // Turned so that its front looks along x.
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 2, 0, 1 }, 90);
    // IsWalkable is asked below. The tests here that ask it add the grid before they enter the
    // yard.
    AddGrid();
    EnterYard({ -3.5f, 2.2f, -1.5f }, { 2, 1.2f, 1 });
    AnimPhysObj& gate = *Find<AnimPhysObj>("Gate");
    const auto isShut = [] { return IsBlocked({ -2, 1, 1.5f }, { 6, 1, 1.5f }); };
    // Starts on the gate's middle line, z = 1, and looks both ways along z. Both rays must be
    // blocked, so a single leaf on that side is not enough.
    const auto hasLeafAt = [](float x) {
        return IsBlocked({ x, 1, 1 }, { x, 1, 4 }) && IsBlocked({ x, 1, 1 }, { x, 1, -2 });
    };
    EXPECT_TRUE(isShut() && gate.IsDoorClosed());
    EXPECT_FALSE(IsWalkable({ 2, 0, 1 }));
    ProbeRayHit ground;
    // The ray starts inside the shut leaf at height 0.8 and reaches down to -0.8. It must pass
    // over the leaf that holds its start and report the ground at height 0.
    ASSERT_TRUE(ProbeRay({ 2, 0.8f, 1.5f }, -WorldUp, 1.6f, CELL_ANY, &ground)) << "from within a leaf";
    EXPECT_NEAR(ground.m_point.y, 0, 0.01f);
    TakePicture("gate shut");

    // With side -1 the visitor stands at x = -1, the gate opens in and both leaves end near x =
    // 3.4. With side 1 he stands at x = 5, it opens out and they end near x = 0.6.
    for (const float side : { -1.0f, 1.0f })
    {
        const Vec3 visitor = { 2 + 3 * side, 0, 1 };
        gate.Control(true, &visitor);
        // Control has already started the opening, so a second request to open is refused.
        EXPECT_FALSE(gate.DoorAction(&visitor, DOOR_ACTION_OPEN_AWAY));
        Run(1.3f);
        EXPECT_EQ(gate.m_doorState, side > 0 ? DOOR_STATE_OPEN_OUT : DOOR_STATE_OPEN_IN);
        EXPECT_FALSE(isShut() || gate.IsDoorClosed() || hasLeafAt(2 + 1.4f * side));
        EXPECT_TRUE(hasLeafAt(2 - 1.4f * side));
        EXPECT_TRUE(IsWalkable({ 2, 0, 1 }));
        if (side > 0)
            TakePicture("gate open");

        gate.Control(false, &visitor);
        Run(1.3f);
        EXPECT_TRUE(isShut() && gate.IsDoorClosed());
        EXPECT_FALSE(IsWalkable({ 2, 0, 1 }));
    }
    // Two rounds of opening and closing give two of each sound. The refused requests add none.
    EXPECT_EQ(CountHeard("Play_Door"), 2);
    EXPECT_EQ(CountHeard("Play_Gate"), 2);

    // The gate is ended while it moves, just after its closing began. Neither its collision nor
    // its hold on the navigation may outlive it.
    gate.OpenDoor();
    Run(0.4f);
    gate.CloseDoor();
    KillEntity(false, "Gate");
    Run(0.3f);
    EXPECT_FALSE(isShut());
    EXPECT_TRUE(IsWalkable({ 2, 0, 1 }));
}

TEST_F(DoorScene, TheHeroIsStoppedUntilItOpens)
{
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", {});
    m_yard.Hero({ 0.3f, 0, -2 });
    Enter(m_yard);
    const Player& hero = *Find<Player>("Aldren");
    Hold('W');
    Run(1.5f);
    // The gate stands at the origin and he walks towards it along z. Without a collision, 1.5
    // seconds of walking would have taken him past this mark.
    EXPECT_LT(hero.GetPosition().z, -0.2f);
    Find<AnimPhysObj>("Gate")->OpenDoor();
    EXPECT_TRUE(RunUntil([&] { return hero.GetPosition().z > 2; }, 4));
}

TEST_F(DoorScene, TheStatesOfItsTreeDecideWhatADoorCanDo)
{
    // This gate also brings in the props that AddDoor's trees play.
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 8 }).Set("InitialState", "OpenOut");
    AddDoor("plain", { -6, 0, 0 }, { "Idle", "Open", "Close" });
    AddDoor("jamming", { 0, 0, 0 }, { "Idle", "Open", "ClosingJammed", "Jammed", "JammedClosing", "Close" });
    AddDoor("lid", { 6, 0, 0 }, { "Idle", "Open" });
    AddGrid();
    EnterYard();

    // The rows build on each other: each door keeps the state that its earlier rows left it in.
    // "Gate" refuses to open at first because it already is open, and becomes passable only once
    // it has been closed and opened again. "plain" has no jammed states and refuses to jam, while
    // "lid" has no "Close" and so does not even open.
    const struct
    {
        const char* m_pDoor;
        DoorActionType m_action;
        bool m_isDone;
        const char* m_pPlayed;
        bool m_isPassable;
    } steps[] = {
        { "Gate", DOOR_ACTION_OPEN_IN, false, "OpenOut", false }, // every door begins as a blocker
        { "Gate", DOOR_ACTION_CLOSE_JAMMED, false, "OpenOut", false },
        { "Gate", DOOR_ACTION_CLOSE, true, "CloseOut", false },
        { "Gate", DOOR_ACTION_OPEN_AWAY, true, "OpenOut", true },
        { "plain", DOOR_ACTION_CLOSE, false, "Idle", false },
        { "plain", DOOR_ACTION_OPEN_OUT, true, "Open", true },
        { "plain", DOOR_ACTION_CLOSE_JAMMED, false, "Open", true },
        { "plain", DOOR_ACTION_CLOSE, true, "Close", false },
        { "jamming", DOOR_ACTION_CLOSE_JAMMED, true, "ClosingJammed", true },
        { "jamming", DOOR_ACTION_CLOSE, true, "Close", false },
        { "lid", DOOR_ACTION_OPEN_IN, false, "Idle", false },
    };
    for (const auto& step : steps)
    {
        // The trace is the row's index in the table.
        SCOPED_TRACE(&step - steps);
        AnimPhysObj& door = *Find<AnimPhysObj>(step.m_pDoor);
        EXPECT_EQ(door.DoorAction(nullptr, step.m_action), step.m_isDone);
        // This has to come before the walkable check, because GetPlayed gives the door the time to
        // act.
        EXPECT_EQ(GetPlayed(door), step.m_pPlayed);
        EXPECT_EQ(IsWalkable(door.m_position), step.m_isPassable);
    }
}

TEST_F(DoorScene, ItsControlTypeDecidesWhatAVisitorDoes)
{
    const struct
    {
        const char* m_pType;
        const char* m_pPlayed[3]; // after he has left, has come and has left
    } cases[] = {
        { "Box", { "Idle", "Open", "Close" } },
        { "OpenBox", { "Open", "Close", "Open" } },
        { "OpenGate", { "Idle", "Close", "Close" } },
    };
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 8 });
    for (int i = 0; i < 3; ++i)
        AddDoor("d" + std::to_string(i) + "oor", { 5.0f * i, 0, 0 }, { "Idle", "Open", "Close" })
            .Set("ControlType", cases[i].m_pType);
    EnterYard();
    for (int i = 0; i < 3; ++i)
        for (int step = 0; step < 3; ++step)
        {
            AnimPhysObj& door = *Find<AnimPhysObj>(("d" + std::to_string(i) + "oor").c_str());
            // The visitor is absent, present and absent again. "OpenBox" turns the usual answer
            // round and starts by opening, while "OpenGate" waits for him, closes when he comes
            // and stays closed.
            door.Control(step == 1, nullptr);
            EXPECT_EQ(GetPlayed(door), cases[i].m_pPlayed[step]) << cases[i].m_pType << step;
        }
}

TEST_F(DoorScene, ItsBonesCarryAnyNumberOfParts)
{
    // The bars lie at heights 0.2 to 4, one box group for each.
    constexpr int Bars = 20;
    constexpr float Spacing = 0.2f;
    AddGate(m_yard.m_pack, m_yard.m_level, "Gate", { 0, 0, 12 });
    SkeletonData skeleton;
    skeleton.Add("Root", "", {}).Add("Left", "Root", { -1.5f, 0, 0 }).Add("Right", "Root", { 1.5f, 0, 0 });
    skeleton.Write(m_yard.m_pack, "grille");
    MeshSetData set;
    set.AddMesh()
        .AddBox({}, { 1, 1, 1 }, set.AddMaterial({ .m_textures = { { "t_colour", "grey" } } }))
        .SetBone(0);
    set.Write(m_yard.m_pack, "grille");
    CompoundData body;
    // Each group names two bones, one that the skeleton lacks and "Left" in capitals. The bars
    // swing only if the absent name is passed over and case is ignored. A bar is 1.5 wide around x
    // = -0.75, so it reaches from the bone at -1.5 to the middle.
    for (int bar = 1; bar <= Bars; ++bar)
        body.AddGroup("bar|Absent|LEFT|").AddBox({ -0.75f, bar * Spacing, 0 }, { 1.5f, 0.1f, 0.1f });
    body.Write(m_yard.m_pack, "grille_col");
    AddDoor("barred", {}, { "Idle", "Open", "Close" }).Change("PhysicsSkinMesh", "grille");
    EnterYard();

    Find<AnimPhysObj>("barred")->OpenDoor();
    Run(1.3f);
    for (int bar = 1; bar <= Bars; ++bar)
    {
        const float y = bar * Spacing;
        // A quarter turn about x = -1.5 lays each bar along z, from 0 to 1.5. That frees the ray
        // at x = -0.5 and blocks the one that runs along x at z = 1.
        EXPECT_FALSE(IsBlocked({ -0.5f, y, -2 }, { -0.5f, y, 2 })) << bar;
        EXPECT_TRUE(IsBlocked({ 0, y, 1 }, { -3, y, 1 })) << bar;
    }
}

TEST_F(DoorScene, WithoutAnAnimationItStandsWhereItIsPut)
{
    MeshSetData set;
    set.AddMesh().AddBox({ 0, 1, 0 }, { 2, 2, 0.2f },
                         set.AddMaterial({ .m_textures = { { "t_colour", "grey" } } }));
    set.Write(m_yard.m_pack, "slab");
    // The group names a bone although the slab has no skeleton. Its box must then follow the
    // entity itself.
    CompoundData()
        .AddGroup("slab|Hinge|")
        .AddBox({ 0, 1, 0 }, { 2, 2, 0.2f })
        .Write(m_yard.m_pack, "slab_col");
    m_yard.Entity("Slab", "AnimPhysObj", { 5, 0, 0 })
        .SetText("PhysicsSkinMesh", "slab")
        .Set("Scale", Vec3{ 2, 2, 2 })
        .Set("DoorControlsNav", 1);
    AddGrid();
    EnterYard();
    Run(0.5f);
    // Scaled by 2, the slab spans x from 3 to 7 and y from 0 to 4, so this ray near its corner
    // hits. Unscaled it would end at x = 6 and y = 2.
    EXPECT_TRUE(IsBlocked({ 6.8f, 3.8f, -2 }, { 6.8f, 3.8f, 2 }));
    EXPECT_FALSE(IsWalkable({ 6.8f, 0, 0 }));

    Find<AnimPhysObj>("Slab")->SetTransform(At({ -5, 0, 0 }));
    Step();
    // The scale has to survive the move: the slab now spans x from -7 to -3, where an unscaled one
    // would stop at -6.
    EXPECT_TRUE(IsBlocked({ -6.8f, 0.2f, -2 }, { -6.8f, 0.2f, 2 }));
    EXPECT_FALSE(IsBlocked({ 5, 1, -2 }, { 5, 1, 2 }));
}
