/*
 * Builds a tree creature with a bending trunk and eight hanging boughs, and writes its shape,
 * moves and attributes. MakePlan lays out the bones, AddTrunk and AddBough clothe them, and Sway
 * and Lash pose the same plan for the clips. What ties these together is At, which places a point
 * from the number of a bough alone, so bones, wood and the direction of bending agree although
 * nothing is stored. The plan has to come first, and the shape is written once its parts are on.
 */
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
constexpr int BoughCount = 8;
constexpr std::uint32_t Bark = 0x6A5A48;
constexpr std::uint32_t Hollow = 0x1A1410;
constexpr std::uint32_t Leaves = 0x7C9A4A;
constexpr std::uint32_t Tips = 0xB0BC60;

std::string GetBough(int bough)
{
    return "Bough" + std::string(1, 'A' + bough);
}

// Outwards from the trunk, and so high.
Vec3 At(int bough, float out, float height)
{
    // The boughs stand 45 degrees apart. With noise from 0 to 1, each shifts by at most 0.35 of
    // that gap, so neighbours can't change places. Angle 0 points along z.
    const float angle = 2 * Pi * (bough + 0.35f * GetNoise(bough, 1)) / BoughCount;
    const float reach = 0.85f + 0.3f * GetNoise(bough, 2);
    return { out * reach * std::sin(angle), height * (0.94f + 0.1f * GetNoise(bough, 5)),
             out * reach * std::cos(angle) };
}

BodyPlan MakePlan()
{
    BodyPlan willow;
    willow.Chain("Trunk", "Root", { { 0, 0.4f, 0 }, { 0.12f, 1.6f, 0.05f }, { 0.05f, 2.9f, -0.05f } });
    for (int bough = 0; bough < BoughCount; ++bough)
        willow.Chain(GetBough(bough), "Trunk",
                     { At(bough, 0.35f, 3.8f), At(bough, 1.3f, 5.3f), At(bough, 2.5f, 6.1f),
                       At(bough, 3.6f, 5.9f), At(bough, 4.5f, 4.9f) });
    return willow;
}

void AddTrunk(Sculpture& shape)
{
    const Sculptor trunk = shape.Along("bark", { "Trunk" }, 0.5f);
    trunk.AddTube({ { { 0, -0.1f, 0 }, 1.35f, 1.25f, Bark },
                    { { 0.02f, 0.35f, 0 }, 0.98f, 0.92f, Bark },
                    { { 0.14f, 1.3f, 0.06f }, 0.74f, 0.7f, Bark },
                    { { 0.1f, 2.3f, 0 }, 0.68f, 0.72f, Bark },
                    { { 0.03f, 3.3f, -0.06f }, 0.78f, 0.74f, Bark },
                    { { 0, 4, -0.05f }, 0.62f, 0.6f, Bark },
                    { { 0, 4.4f, -0.05f }, 0.2f, 0.2f, Bark } },
                  18, 0.16f, 4);
    for (int root = 0; root < 9; ++root)
    {
        const float angle = 2 * Pi * (root + 0.5f * GetNoise(root, 7)) / 9;
        const float reach = 1.9f + 0.9f * GetNoise(root, 8);
        const Vec3 out = { std::sin(angle), 0, std::cos(angle) };
        // Roots belong to Root, so they stay put while Trunk sways. The last section lies 0.12
        // below zero, which sinks the tip into the ground.
        shape.On("bark", "Root")
            .AddTube({ Sculptor::Round(out * 0.6f + WorldUp * 0.7f, 0.34f, Bark),
                       Sculptor::Round(out * 1.15f + WorldUp * 0.24f, 0.26f, Bark),
                       Sculptor::Round(out * (0.75f * reach) + Vec3{ 0.15f, 0.1f, 0 }, 0.16f, Bark),
                       Sculptor::Round(out * reach - WorldUp * 0.12f, 0.04f, Bark) },
                     8, 0.15f, 2);
    }
    // Knots like a face, in which something glows.
    for (const Side& side : { Left, Right })
    {
        // The shift of 0.07 comes after the mirroring, so both knots move the same way and follow
        // the trunk, whose middle is about 0.08 off centre at this height.
        trunk.AddLump(side({ 0.3f, 2.62f, 0.6f }) + Vec3{ 0.07f, 0, 0 }, { 0.22f, 0.16f, 0.16f }, Bark, 0.2f);
        shape.On("skin", "Trunk2")
            .AddOval(side({ 0.28f, 2.52f, 0.68f }) + Vec3{ 0.07f, 0, 0 }, { 0.13f, 0.09f, 0.07f }, Hollow);
        shape.On("glow", "Trunk2")
            .AddOval(side({ 0.27f, 2.51f, 0.74f }) + Vec3{ 0.07f, 0, 0 }, { 0.045f, 0.035f, 0.025f },
                     0xE8FF70);
    }
    shape.On("skin", "Trunk2").AddOval({ 0.12f, 1.85f, 0.66f }, { 0.3f, 0.2f, 0.09f }, Hollow);
}

// It hangs from the bough, as two strips across each other.
void AddStrand(Sculpture& shape, const std::string& bone, const Vec3& top, float length)
{
    constexpr int Rows = 6;
    const float turn = 6 * GetNoise(static_cast<int>(100 * top.x), static_cast<int>(100 * top.z));
    for (const float angle : { turn, turn + Pi / 2 })
    {
        const Vec3 side = Vec3{ std::sin(angle), 0, std::cos(angle) } * 0.36f;
        const Vec3 out = Flattened(top) * 0.09f;
        shape.On("leaves", bone)
            .AddSheet(2, Rows,
                      [&](int column, int row) -> Sculptor::Point
                      {
                          const float down = row / (Rows - 1.0f);
                          // Columns 0 and 1 become +1 and -1, the two edges. Half the width
                          // shrinks from 0.36 to 0.144 at the bottom. The outward drift grows with
                          // the square of the way down, so a strand leaves the bough straight and
                          // swings out below.
                          return { top + side * ((1 - 2 * column) * (1 - 0.6f * down)) + out * down * down -
                                       WorldUp * (length * down),
                                   MixColours(Leaves, Tips, down),
                                   0.12f * down,
                                   { float(column), length * down } };
                      });
    }
}

void AddBough(Sculpture& shape, const BodyPlan& willow, int bough)
{
    const std::vector<std::string> bones = willow.GetBones(GetBough(bough));
    std::vector<Sculptor::Section> wood = { Sculptor::Round(At(bough, 0.05f, 3.4f), 0.36f, Bark) };
    // Five bones get radii of 0.3, 0.245, 0.19, 0.135 and 0.08. A seventh would fall below zero,
    // so a longer chain needs a smaller step.
    for (std::size_t i = 0; i < bones.size(); ++i)
        wood.push_back(Sculptor::Round(willow.GetPlace(bones[i]), 0.3f - 0.055f * i, Bark));
    wood.push_back(Sculptor::Round(At(bough, 5.1f, 3.2f), 0.012f, Tips));
    shape.Along("bark", { GetBough(bough) }, 0.25f).AddTube(wood, 9, 0.15f, 2);

    for (std::size_t i = 1; i < bones.size(); ++i)
        for (int strand = 0; strand < 3; ++strand)
        {
            const Vec3 from = willow.GetPlace(bones[i]);
            const Vec3 to = i + 1 < bones.size() ? willow.GetPlace(bones[i + 1]) : At(bough, 4.9f, 4);
            const float wild = GetNoise(10 * bough + static_cast<int>(i), strand);
            // Strands sit at 1/6, 1/2 and 5/6 of the way, which keeps them evenly spaced across
            // the joints too, before the noise moves them.
            const Vec3 top = Lerp(from, to, (strand + 0.5f) / 3) +
                             Vec3{ 0.8f * (wild - 0.5f), 0.1f, 0.8f * (GetNoise(strand, 9 + bough) - 0.5f) };
            // The length is chosen so that the lower end comes to 1.7 + 1.6 * wild, however high
            // the bough is. From 6, with wild at 0.5, a strand is 3.5 long and ends at 2.5.
            AddStrand(shape, bones[i], top, top.y - 1.7f - 1.6f * wild);
        }
}

// A bough bends down by so much, and to its side.
BodyPose Bend(const BodyPose& pose, int bough, float down, float aside)
{
    // Splits the bend over two axes by the way the bough points: with out at (0.6, 0, 0.8) and
    // down at 10, the first turn gets 8 and the third 6.
    const Vec3 out = Flattened(At(bough, 1, 0)).Normalized();
    return pose.Turn(GetBough(bough), down * out.z, aside, down * out.x);
}

// Phase enters only through sines and cosines of whole turns, so 0 and 1 give the same pose and
// the idle loop closes. The offsets for each bough keep them from moving in step.
BodyPose Sway(const BodyPlan& willow, float phase)
{
    BodyPose pose =
        BodyPose(willow).Turn("Trunk", std::sin(2 * Pi * phase), 0, 1.5f * std::cos(2 * Pi * phase));
    for (int bough = 0; bough < BoughCount; ++bough)
        pose = Bend(pose, bough, 4 * std::sin(2 * Pi * (phase + 0.13f * bough)),
                    4 * std::cos(2 * Pi * (phase + 0.2f * bough)));
    return pose;
}

// All boughs at once, while the trunk turns.
BodyPose Lash(const BodyPlan& willow, float down, float aside, float twist)
{
    BodyPose pose = BodyPose(willow).Turn("Trunk", 0, twist);
    for (int bough = 0; bough < BoughCount; ++bough)
        pose = Bend(pose, bough, down, aside);
    return pose;
}
}

void MakeWillow(PackWriter& pack, LevelData& level)
{
    const BodyPlan willow = MakePlan();
    Sculpture shape(pack, willow);
    AddTrunk(shape);
    for (int bough = 0; bough < BoughCount; ++bough)
        AddBough(shape, willow, bough);
    shape.Write("Willow");

    // Starts and ends on the pose with which idle begins. The boughs draw back, linger, then cross
    // from -58 to 34 within 0.23.
    const AnimData attack = MakeCycle({ { 0, Sway(willow, 0) },
                                        { 0.6f, Lash(willow, -55, -20, -30) },
                                        { 0.75f, Lash(willow, -58, -20, -32) },
                                        { 0.98f, Lash(willow, 34, 45, 40) },
                                        { 1.25f, Lash(willow, 28, 70, 62) },
                                        { 2.2f, Sway(willow, 0) } });
    // Taken as a difference from the resting plan, and at rest at both ends, so it can be laid
    // over another clip without a jump.
    const AnimData shudder = MakeAdditive(MakeAnim({ { 0, willow },
                                                     { 0.1f, Lash(willow, -8, 12, 4) },
                                                     { 0.25f, Lash(willow, 6, -10, -3) },
                                                     { 0.5f, willow } }),
                                          willow);
    MoveLayer moves = { "WillowMoveTree",
                        { { "Idle", "idle", "bIdle", false, { { "Audio", 0.1f, "Play_Willow_Creak" } } } } };
    // Event times are shares of the clip. Of 2.2, 0.36 is 0.79, as the lash sets off, and 0.44 is
    // 0.97, just before the key at 0.98. Change them along with the keys of the attack.
    moves.m_heldRows = { { "MeleeAttack",
                           "attack",
                           "bMeleeAttack",
                           false,
                           { { "Audio", 0.05f, "Play_Willow_Groan" },
                             { "Audio", 0.36f, "Play_Willow_Lash" },
                             { "MeleeAttack_Hit", 0.44f },
                             { "MeleeAttack_End", 0.96f } } } };
    WriteMoves(pack, "Willow", willow.GetSkeleton(),
               { { "idle", MakeCycle(6, [&](float phase) { return Sway(willow, phase); }) },
                 { "attack", attack },
                 { "get_hit_add", shudder } },
               { moves, MakeGetHitLayer("WillowGetHitMoveTree") }, { "LocoLayerWeight" });
    DefineAttributes(level, "Willow", 3)
        .Set("Health", 300.0f)
        .Set("AcquireTargetDist", 10.0f)
        .Set("KeepTargetDist", 15.0f);
}
