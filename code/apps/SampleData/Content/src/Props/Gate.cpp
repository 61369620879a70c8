/*
 * Builds a gate with two leaves and the posts beside it, and places them in a level. WriteGate
 * makes one skinned mesh in which each leaf has its own bone at its hinge, together with the
 * collision, the swing animations and the move tree that plays them. AddGate writes all this once
 * per pack, then adds two solid posts and a door entity that refers to the shared files by name.
 */
#include "SampleData/Content/Props.h"
#include "SampleData/Content/src/Props/Joiner.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/CompoundData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/SkeletonData.h"

#include <cmath>

namespace
{
// Names the mesh, the skeleton and the entity's files alike, and is the prefix for everything else
// the gate writes.
const std::string Gate = "props/gate";
const std::string Post = "props/gate_post";
constexpr float LeafWidth = 1.5f;
constexpr float LeafHeight = 2.3f;
constexpr float PostWidth = 0.6f;

// On the side of that sign. Its boards rise towards the middle of the gate.
void AddLeaf(Joiner& joiner, float side)
{
    constexpr int Boards = 6;
    constexpr float Board = LeafWidth / Boards;
    constexpr float Rails[] = { 0.45f, 1.7f };
    for (int i = 0; i < Boards; ++i)
    {
        const float x = (i + 0.5f) * Board;
        // Highest at the middle of the gate: the first board, at x = 0.125, is nearly 2.3 high,
        // the last, at 1.375, about 1.96.
        const float height = LeafHeight - 0.18f * x * x;
        // The boards end 0.04 above the ground. Depths grow from boards (0.07) to rails (0.13) to
        // studs (0.16), so each shows on both faces of the one before.
        joiner.Block(Joiner::Planks, { side * x, 0.04f + height / 2, 0 }, { Board - 0.012f, height, 0.07f });
        for (const float y : Rails)
            joiner.Block(Joiner::Iron, { side * x, y, 0 }, { 0.04f, 0.04f, 0.16f },
                         TurnAbout({ 0, 0, 1 }, 45));
    }
    const float middle = side * LeafWidth / 2;
    for (const float y : Rails)
        joiner.Block(Joiner::Iron, { middle, y, 0 }, { LeafWidth - 0.02f, 0.11f, 0.13f });
    // The brace runs from the lower rail to the upper one, between the centres of the outermost
    // boards. Its angle is measured from the vertical, hence atan2(run, rise); with 1.25 for both
    // it is 45 degrees. That result is in radians, while TurnAbout takes degrees.
    const float rise = Rails[1] - Rails[0];
    const float run = LeafWidth - Board;
    joiner.Block(Joiner::Timber, { middle, Rails[0] + rise / 2, 0 },
                 { 0.13f, std::hypot(rise, run) - 0.08f, 0.12f },
                 QuatFromAxisAngle({ 0, 0, 1 }, side * std::atan2(run, rise)));
    joiner.Block(Joiner::Iron, { side * 0.13f, 1.1f, 0 }, { 0.04f, 0.26f, 0.2f });
}

// The angles are towards z.
void WriteSwing(PackWriter& pack, const SkeletonData& skeleton, const std::string& name, float from, float to)
{
    constexpr int Frames = 30;
    AnimData swing;
    for (int frame = 0; frame <= Frames; ++frame)
    {
        const float time = static_cast<float>(frame) / Frames;
        const float degrees = from + (to - from) * Smoothstep(time);
        // Starting from the rest pose keeps the hinges in place, as only the rotations of the two
        // leaves are replaced.
        std::vector<BoneLocal>& pose = swing.m_frames.emplace_back(skeleton.GetRestPose());
        // The hinges are on opposite sides, so the leaves need opposite signs to swing the same
        // way.
        pose[skeleton.Find("Left")].m_rotation = TurnAbout(WorldUp, -degrees);
        pose[skeleton.Find("Right")].m_rotation = TurnAbout(WorldUp, degrees);
    }
    swing.Write(pack, name);
}

void WriteMoveTree(PackWriter& pack, const SkeletonData& skeleton)
{
    constexpr float Wide = 88;
    // Each closing swing starts at the angle where its opening swing ends, so nothing jumps
    // between them. Idle holds still at 0 and has no sound, which is why the marker depends on the
    // pointer.
    constexpr struct
    {
        const char* m_pState;
        float m_from;
        float m_to;
        const char* m_pSound;
    } Swings[] = {
        { "Idle", 0, 0, nullptr },
        { "OpenIn", 0, Wide, "Play_Door" },
        { "OpenOut", 0, -Wide, "Play_Door" },
        { "CloseIn", Wide, 0, "Play_Gate" },
        { "CloseOut", -Wide, 0, "Play_Gate" },
    };
    AnimInfoData info(Gate + "/info", Gate);
    MoveTreeData tree(info);
    for (const auto& swing : Swings)
    {
        const std::string animation = Gate + "/" + swing.m_pState;
        WriteSwing(pack, skeleton, animation, swing.m_from, swing.m_to);
        MoveTreeData::State& state = tree.Once(swing.m_pState, animation);
        if (swing.m_pSound)
            state.Marker("Audio", 0.12f, swing.m_pSound);
    }
    tree.Write(pack, Gate + "/tree");
    info.Write(pack);
}

void WriteGate(PackWriter& pack)
{
    SkeletonData skeleton;
    skeleton.Add("Root", "", {});
    Joiner joiner(pack);
    joiner.Begin();
    CompoundData body("COL_Wood");
    // The root is added before, since both leaves name it as their parent. Each bone sits at the
    // outer edge of its leaf, 1.5 from the middle, and its name also goes into the collision
    // group, so renaming one means changing WriteSwing too.
    for (const auto& [bone, side] : { std::pair<std::string, float>("Left", -1), { "Right", 1 } })
    {
        skeleton.Add(bone, "Root", { side * LeafWidth, 0, 0 });
        AddLeaf(joiner, side);
        joiner.SetBone(skeleton.Find(bone));
        body.AddGroup("leaf|" + bone + "|")
            .AddBox({ side * LeafWidth / 2, LeafHeight / 2, 0 }, { LeafWidth, LeafHeight, 0.16f });
    }
    skeleton.Write(pack, Gate);
    joiner.Write(Gate);
    body.Write(pack, Gate + "_col");
    WriteMoveTree(pack, skeleton);
}

void WritePost(PackWriter& pack)
{
    constexpr float Top = 2.52f;
    Joiner joiner(pack);
    joiner.Begin();
    joiner.Block(Joiner::Stone, { 0, Top / 2, 0 }, { PostWidth, Top, PostWidth });
    joiner.Block(Joiner::Stone, { 0, Top + 0.06f, 0 }, { PostWidth + 0.14f, 0.12f, PostWidth + 0.14f });
    joiner.Turned(
        Joiner::Stone,
        { { 0, 0.5f }, { 0.12f, 0.46f }, { 0.19f, 0.34f }, { 0.16f, 0.2f }, { 0.08f, 0.14f }, { 0.2f, 0 } },
        10, { 0, Top + 0.12f, 0 });
    joiner.WriteSolid(Post, "COL_Stone");
}
}

LevelData::Node& AddGate(PackWriter& pack, LevelData& level, const std::string& name, const Vec3& position,
                         float degrees)
{
    // The gate's mesh stands for the posts as well, because both are always written together.
    if (!pack.Has(RESTYPE_MESH, Gate))
    {
        WriteGate(pack);
        WritePost(pack);
    }
    // From the middle of the gate to the middle of a post, 1.5 + 0.3 = 1.8, turned along with the
    // gate so that the posts stay at the hinges.
    const Vec3 toPost = RotateAboutVertical({ LeafWidth + PostWidth / 2, 0, 0 }, degrees * DegreesToRadians);
    AddSolidNode(level, name + "PostLeft", Post, position - toPost);
    AddSolidNode(level, name + "PostRight", Post, position + toPost);
    return AddEntityNode(level, name, "AnimPhysObj", position, degrees)
        .SetText("PhysicsSkinMesh", Gate)
        .SetText("AnimFile", Gate)
        .SetText("MoveTreeName", "Tree")
        .Set("ControlType", "Door")
        .Set("DoorControlsNav", true);
}
