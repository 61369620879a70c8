/*
 * Builds chests with a hinged lid and floating tokens to pick up, and adds their nodes to a level.
 * The first AddChest for a pack writes the skeleton, the skinned mesh, the hollow collision body
 * and the lid's animations with their move tree; later calls find the mesh and add only nodes. The
 * skeleton ties these together, since mesh and animations both look up their bones in it by name.
 * AddFinds lays out a row of pickups through AddPickup.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/src/Props/Joiner.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/CompoundData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/SkeletonData.h"

namespace
{
const std::string Chest = "props/chest";
const std::string Token = "props/token";
constexpr Vec3 ChestSize = { 1.1f, 0.55f, 0.7f };
constexpr float LidHeight = 0.16f;
constexpr std::uint32_t Gold = 0xFFFFC860;

// Planks with two iron bands around them.
void AddBanded(Joiner& joiner, float bottom, float height)
{
    const float middle = bottom + height / 2;
    joiner.Block(Joiner::Planks, { 0, middle, 0 }, { ChestSize.x, height, ChestSize.z });
    // The bands are 0.02 higher and 0.03 deeper than the planks, so they stand proud by 0.01 above
    // and below and by 0.015 in front and behind.
    for (const float x : { -0.35f, 0.35f })
        joiner.Block(Joiner::Iron, { x, middle, 0 }, { 0.09f, height + 0.02f, ChestSize.z + 0.03f });
}

void WriteLidTree(PackWriter& pack, const SkeletonData& skeleton)
{
    constexpr float Wide = 100;
    constexpr int Frames = 20;
    constexpr struct
    {
        const char* m_pState;
        float m_from;
        float m_to;
    } Swings[] = { { "Idle", 0, 0 }, { "Open", 0, Wide }, { "Close", Wide, 0 } };

    AnimInfoData info(Chest + "/info", Chest);
    MoveTreeData tree(info);
    for (const auto& [name, from, to] : Swings)
    {
        AnimData swing;
        // The loop includes frame 20, so a swing has 21 frames and ends exactly on its last angle;
        // frame 10 of Open is at 50 degrees. Each frame starts as the rest pose, and only the
        // lid's rotation is replaced.
        for (int frame = 0; frame <= Frames; ++frame)
            swing.m_frames.emplace_back(skeleton.GetRestPose())[skeleton.Find("Lid")].m_rotation =
                TurnAbout({ 1, 0, 0 }, from + (to - from) * frame / Frames);
        swing.Write(pack, Chest + "/" + name);
        MoveTreeData::State& state = tree.Once(name, Chest + "/" + name);
        // Idle goes from 0 to 0 and so gets no sound.
        if (from != to)
            state.Marker("Audio", 0.1f, "Play_Door");
    }
    tree.Write(pack, Chest + "/tree");
    info.Write(pack);
}

void WriteChest(PackWriter& pack)
{
    SkeletonData skeleton;
    skeleton.Add("Root", "", {});
    // The bone sits on the top edge at +z, opposite the lock at -z, so the lid turns about its
    // hinge and not about its middle.
    skeleton.Add("Lid", "Root", { 0, ChestSize.y, ChestSize.z / 2 });
    skeleton.Write(pack, Chest);

    Joiner joiner(pack);
    // SetBone takes what was added since its last call, so the order matters: first the box, bound
    // to Root, then lid and lock, bound to Lid. A piece added before the wrong call would swing
    // with the lid or stay behind.
    AddBanded(joiner.Begin(), 0, ChestSize.y);
    joiner.SetBone(skeleton.Find("Root"));
    AddBanded(joiner, ChestSize.y + 0.01f, LidHeight);
    joiner.Block(Joiner::Iron, { 0, ChestSize.y, -ChestSize.z / 2 }, { 0.14f, 0.2f, 0.05f });
    joiner.SetBone(skeleton.Find("Lid")).Write(Chest);

    // Hollow, since the hero must see the point half a metre above its foot to open it; and higher than he
    // steps.
    constexpr float Height = 0.6f;
    constexpr float Board = 0.05f;
    CompoundData body("COL_Wood");
    body.AddGroup("box|Root|");
    // Each pass adds one wall across x and one across z, moved in by half a board so that the
    // outer faces keep to the chest's size.
    for (const float side : { -0.5f, 0.5f })
        body.AddBox({ side * (ChestSize.x - Board), Height / 2, 0 }, { Board, Height, ChestSize.z })
            .AddBox({ 0, Height / 2, side * (ChestSize.z - Board) }, { ChestSize.x, Height, Board });
    // The filling ends at 0.4, below the point he has to see, while the walls around it go up to
    // 0.6.
    body.AddBox({ 0, 0.2f, 0 }, { ChestSize.x - Board, 0.4f, ChestSize.z - Board })
        .Write(pack, Chest + "_col");
    WriteLidTree(pack, skeleton);
}
}

LevelData::Node& AddChest(PackWriter& pack, LevelData& level, const std::string& name, const char* item,
                          const Vec3& position, float degrees)
{
    if (!pack.Has(RESTYPE_MESH, Chest))
        WriteChest(pack);
    DefineEffect(level, name + "Gleam", "bolt", false, Gold);
    return AddEntityNode(level, name, "Chest", position, degrees)
        .SetText("PhysicsSkinMesh", Chest)
        .SetText("AnimFile", Chest)
        .SetText("MoveTreeName", "Tree")
        .Set("ChestEffect", name + "Gleam")
        .Set("ChestEffectOffset", WorldUp * (ChestSize.y + 0.2f))
        .Set("Pickup", item);
}

LevelData::Node& AddPickup(PackWriter& pack, LevelData& level, const std::string& name, const char* item,
                           const Vec3& position)
{
    // Two six-sided cones, base to base: 0.4 high and 0.13 in radius at the middle.
    if (!pack.Has(RESTYPE_MESH, Token))
        Joiner(pack).Begin().Turned(Joiner::Gem, { { 0, 0.2f }, { 0.13f, 0 }, { 0, -0.2f } }, 6).Write(Token);
    DefineEffect(level, name + "Glow", "bolt", false, Gold).Set("DefaultState", "On");
    // The token floats one unit above the given position, so callers pass a place on the floor.
    return AddEntityNode(level, name, "Pickup", position + WorldUp)
        .SetText("RenderMesh", Token)
        .Set("GlowEffect", name + "Glow")
        .Set("Pickup", item)
        .Set("Autopickup", true)
        .Set("Proximity", 1.5f);
}

void AddFinds(PackWriter& pack, LevelData& level, std::initializer_list<const char*> items, const Vec3& first,
              const Vec3& step)
{
    Vec3 place = first;
    // The third item lies at first + 2 * step. Nodes are named after their items, so an item
    // listed twice would give the same name twice.
    for (const char* item : items)
    {
        AddPickup(pack, level, std::string("Find_") + item, item, place);
        place = place + step;
    }
}
