/*
 * Builds two snakes from one set of functions; they differ in size, colours, and in the effects
 * and names that one of them adds. WriteSnake makes the skeleton, the skin over it and two layers
 * of moves. The lower layer holds still poses of the whole body. The upper one adds swaying,
 * strikes and flinches to them, which is why its animations are stored as differences from the
 * resting plan. The bones' names tie all this together, and the Describe functions hand some of
 * them on to the level.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/Figures/Moves.h"
#include "SampleData/Formats/EffectData.h"

#include <cmath>

namespace
{
// The plan and the skin both count with this. The skin's radius shrinks by 0.027 from bone to
// bone, from 0.17 to 0.035 at the sixth; with more than seven bones it would fall below 0. With
// none, the tip of the tail would have no section to start from.
constexpr int TailBones = 6;

// What sets one snake apart from the other. The size goes to the BodyPlan alone; the places in the
// code below are the same for both.
struct SnakeLook
{
    float m_size;
    std::uint32_t m_back;
    std::uint32_t m_marks;
    std::uint32_t m_belly;
    std::uint32_t m_eyes;
};

// It lies in a coil, out of which its neck rises, leans back and comes ahead.
BodyPlan MakePlan(float size)
{
    BodyPlan snake(size);
    // The bones of a chain are numbered from 1, so these are "Neck1" to "Neck6". Poses may turn
    // the chain by its bare name or a single bone by its number.
    snake.Chain("Neck", "Root",
                { { 0, 0.42f, -0.3f },
                  { 0, 0.75f, -0.52f },
                  { 0, 1.12f, -0.6f },
                  { 0, 1.48f, -0.52f },
                  { 0, 1.76f, -0.3f },
                  { 0, 1.9f, -0.02f } });
    snake.Bone("Head", "Neck", { 0, 1.92f, 0.24f });
    snake.Bone("Jaw", "Head", { 0, 1.89f, 0.26f });
    std::vector<Vec3> tail;
    // The tail runs off to one side, from x = 0.2 to 1.8, sinks from 0.16 to 0.05 as it gets
    // thinner, and wriggles by up to 0.14 in z.
    for (int i = 0; i < TailBones; ++i)
        tail.push_back({ 0.2f + 0.32f * i, 0.16f - 0.022f * i, -0.86f + 0.14f * std::sin(1.3f * i) });
    snake.Chain("Tail", "Root", tail);
    return snake;
}

// Round and round on the ground, and up into the neck.
std::vector<Sculptor::Section> MakeCoil(std::uint32_t colour)
{
    // The loop below includes its upper limit, so there are 27 sections and `along` reaches 1. The
    // three places after it lead on to the root of the neck.
    constexpr int Sections = 26;
    std::vector<Sculptor::Section> coil;
    for (int i = 0; i <= Sections; ++i)
    {
        const float along = float(i) / Sections;
        // From half a turn to two and a quarter, while the radius shrinks from 0.8 to 0.42. So the
        // coil starts at x = 0, z = -0.85, close to where the tail begins, and ends at x = 0.42, z
        // = -0.05. It lies flat for the first 0.4 of its way and then climbs from 0.17 to 0.47,
        // over its own outer ring.
        const float angle = 2 * Pi * (0.5f + 1.75f * along);
        const float radius = std::lerp(0.8f, 0.42f, along);
        const float height = 0.17f + 0.3f * SmoothRamp(along, 0.4f, 1);
        coil.push_back(
            Sculptor::Round({ radius * std::sin(angle), height, -0.05f + radius * std::cos(angle) },
                            std::lerp(0.17f, 0.2f, along), colour));
    }
    // Bridges the gap from the coil's end to "Neck1" at { 0, 0.42, -0.3 }. Whoever moves that bone
    // or the end of the coil has to move these too.
    for (const Vec3& place : { Vec3{ 0.32f, 0.46f, -0.24f }, { 0.14f, 0.43f, -0.34f }, { 0, 0.41f, -0.3f } })
        coil.push_back(Sculptor::Round(place, 0.19f, colour));
    return coil;
}

void AddBody(Sculpture& shape, const BodyPlan& snake, const SnakeLook& look)
{
    // Diamonds along its back.
    const auto marks = [&](const Vec3& place, std::uint32_t colour)
    {
        // Above 0.55 the pattern runs up the neck by height; below, it runs round the coil by
        // angle, with nine marks to the circle. The angle jumps by a full turn behind the snake,
        // but the sine's absolute value is the same on both sides of the jump, so no seam shows.
        const float along = place.y > 0.55f ? 9 * place.y : 4.5f * std::atan2(place.x, place.z);
        // Small values get the colour of the marks, and from 0.6 on the skin keeps its own. On the
        // neck the distance from the middle is added: where the sine is 0, a mark starts to fade
        // at x = 0.15 and is gone at 0.2, and further along it is narrower, which makes the
        // diamond. The coil adds a fixed 0.3 instead and gets bands.
        const float diamond = std::fabs(std::sin(along)) + (place.y > 0.55f ? 3 * std::fabs(place.x) : 0.3f);
        return MixColours(look.m_marks, colour, SmoothRamp(diamond, 0.45f, 0.6f));
    };
    // Bound to "Root" alone, so the coil lies still whatever the neck and tail do.
    shape.On("scales", "Root").Painted(marks).AddTube(MakeCoil(look.m_back), 14, 0, 4);

    std::vector<Sculptor::Section> tail;
    for (int i = 0; i < TailBones; ++i)
        tail.push_back(Sculptor::Round(snake.GetPlace("Tail" + std::to_string(i + 1)), 0.17f - 0.027f * i,
                                       i % 2 ? look.m_marks : look.m_back));
    // A last, almost pointed section beyond the last bone closes the tail.
    tail.push_back(Sculptor::Round(tail.back().m_place + Vec3{ 0.3f, 0.02f, 0 }, 0.005f, look.m_marks));
    shape.Along("scales", { "Tail" }, 0.1f).AddTube(tail, 12, 0, 4);

    const std::uint32_t back = look.m_back;
    const auto neck = shape.Along("scales", { "Neck", "Head" }, 0.12f);
    neck.Painted(marks).AddTube({ { { 0, 0.38f, -0.27f }, 0.17f, 0.17f, back },
                                  { { 0, 0.58f, -0.42f }, 0.2f, 0.19f, back },
                                  { { 0, 0.78f, -0.53f }, 0.19f, 0.17f, back },
                                  { { 0, 1.12f, -0.6f }, 0.2f, 0.14f, back },
                                  { { 0, 1.42f, -0.55f }, 0.34f, 0.1f, back }, // its hood
                                  { { 0, 1.68f, -0.38f }, 0.36f, 0.09f, back },
                                  { { 0, 1.86f, -0.12f }, 0.2f, 0.1f, back },
                                  { { 0, 1.93f, 0.14f }, 0.13f, 0.1f, back } },
                                18, 0, 4);
    // The plates of its belly, a little before the rest.
    std::vector<Sculptor::Section> belly;
    // An arc that follows the front of the neck from about y = 0.73 to 1.87. At the angle 0 it is
    // at z = -0.52, while the middle of the neck is at -0.6. The width is 0.1 at both ends and
    // 0.18 from 0.6 to 0.7 of the way, where the hood is. Every other section is darker, which
    // draws the plates.
    for (int i = 0; i <= 20; ++i)
    {
        const float along = i / 20.0f;
        const float angle = std::lerp(-0.55f, 1.35f, along);
        belly.push_back({ { 0, 1.13f + 0.76f * std::sin(angle), 0.1f - 0.62f * std::cos(angle) },
                          0.1f + 0.08f * SmoothRamp(along, 0.3f, 0.6f) * SmoothRamp(along, 1, 0.7f),
                          0.07f,
                          i % 2 ? look.m_belly : Darken(look.m_belly, 0.7f) });
    }
    shape.Along("skin", { "Neck", "Head" }, 0.12f).AddTube(belly, 12);
}

// What must move with the mouth hangs on "Jaw": its floor and the tongue. Eyes and fangs hang on
// "Head" and stay when it opens.
void AddHead(Sculpture& shape, const SnakeLook& look)
{
    shape.On("scales", "Head")
        .AddTube({ { { 0, 1.93f, 0.08f }, 0.11f, 0.09f, look.m_back },
                   { { 0, 1.96f, 0.24f }, 0.17f, 0.1f, look.m_back },
                   { { 0, 1.95f, 0.42f }, 0.14f, 0.085f, look.m_back },
                   { { 0, 1.92f, 0.58f }, 0.09f, 0.055f, look.m_back },
                   { { 0, 1.9f, 0.64f }, 0.04f, 0.025f, look.m_marks } },
                 14, 0, 3);
    shape.On("scales", "Jaw")
        .AddTube({ { { 0, 1.87f, 0.14f }, 0.12f, 0.04f, look.m_belly },
                   { { 0, 1.85f, 0.32f }, 0.14f, 0.04f, look.m_belly },
                   { { 0, 1.85f, 0.54f }, 0.08f, 0.03f, look.m_belly },
                   { { 0, 1.86f, 0.6f }, 0.03f, 0.015f, look.m_belly } },
                 12, 0, 3);
    shape.On("skin", "Jaw").AddOval({ 0, 1.885f, 0.36f }, { 0.1f, 0.012f, 0.17f }, 0x902028);
    for (const Side& side : { Left, Right })
    {
        shape.On("glow", "Head")
            .AddOval(side({ 0.115f, 1.985f, 0.4f }), { 0.022f, 0.024f, 0.03f }, look.m_eyes);
        shape.On("skin", "Head")
            .AddOval(side({ 0.131f, 1.985f, 0.412f }), { 0.008f, 0.022f, 0.006f }, 0x080808);
        shape.On("skin", "Head")
            .AddTube({ Sculptor::Round(side({ 0.055f, 1.9f, 0.55f }), 0.014f, 0xF0E8D0),
                       Sculptor::Round(side({ 0.055f, 1.83f, 0.56f }), 0.011f, 0xF0E8D0),
                       Sculptor::Round(side({ 0.055f, 1.77f, 0.53f }), 0.001f, 0xF0E8D0) },
                     6);
        // A forked tongue.
        shape.On("skin", "Jaw")
            .AddRod({ 0, 1.885f, 0.5f }, side({ 0.03f, 1.87f, 0.82f }), 0.008f, 0.002f, 0x301018);
    }
}

// So far from how it rises: to its left or right, and down.
BodyPose Sway(const BodyPlan& snake, float phase, float aside, float down)
{
    // The head turns against the neck, so it keeps looking more or less ahead from wherever the
    // neck has carried it. For 50 aside and 55 down, the neck gets 50 and 33, and the head -40 and
    // -38.5. The slow sway of 8 is likewise taken back in full. The jaw opens twice in a round,
    // and the lower bound of 0 keeps it from closing into the skull.
    const float sway = std::sin(2 * Pi * phase);
    return BodyPose(snake)
        .Turn("Neck", 0.6f * down, aside + 8 * sway, 0.25f * aside)
        .Turn("Neck1", 0.3f * down, 0.3f * aside)
        .Turn("Head", -0.7f * down + 4 * sway, -0.8f * aside - 8 * sway)
        .Turn("Jaw", 6 * std::max(0.0f, std::sin(4 * Pi * phase)))
        .Wave("Neck", phase, 0.8f, 1.5f, 4)
        .Wave("Tail", phase, 1, 0, 9);
}

// The order matters for the rows: the first position is where the snake returns after a strike,
// and the flinch is added after the loop so that it does not get the slow blend of the positions.
void WriteSnake(PackWriter& pack, const std::string& kind, const SnakeLook& look)
{
    const BodyPlan snake = MakePlan(look.m_size);
    Sculpture shape(pack, snake);
    AddBody(shape, snake, look);
    AddHead(shape, look);
    shape.Write(kind);

    Animations anims;
    std::vector<MoveRow> positions;
    // The first entry spells out its type, from which the plain braces of the others are read.
    for (const auto& [name, flag, aside, down] : { std::tuple("tc", "bTopCenter", 0, -12),
                                                   { "tl", "bTopLeft", -55, -12 },
                                                   { "tr", "bTopRight", 55, -12 },
                                                   { "bl", "bBottomLeft", -50, 55 },
                                                   { "bc", "bBottomCenter", 0, 60 },
                                                   { "br", "bBottomRight", 50, 55 } })
    {
        const std::string anim = std::string("sway_") + name;
        anims[anim] = MakeAdditive(
            MakeCycle(3.2f, [&](float phase) { return Sway(snake, phase, aside, down); }), snake);
        positions.push_back({ std::string("Idle_") + name, anim, flag });
        // Slow, because the head has a long way to go from one position to another.
        positions.back().m_milliseconds = 700;
    }
    positions[0].m_markers = { { "Audio", 0.1f, "Play_Sessith_Hiss" } };

    const BodyPose coiled = BodyPose(snake).Turn("Neck", -45).Turn("Head", 42).Turn("Jaw", 12);
    // All its length shoots ahead.
    const BodyPose struck = BodyPose(snake).Turn("Neck1", 104).Turn("Neck", -100).Turn("Jaw", 62);
    const BodyPose hurt = BodyPose(snake).Turn("Neck", -30, 20, 25).Turn("Head", -25, 0, -25).Turn("Jaw", 50);
    const auto add = [&](const char* name, const std::vector<BodyKey>& keys)
    { anims[name] = MakeAdditive(MakeAnim(keys), snake); };
    // Both begin and end in the resting plan, where the difference is zero, so they add nothing at
    // either end. The strike takes 1.15 seconds: the head is fully out at 0.56, and the marker
    // "MeleeAttack_Hit" at 0.49 of the length comes at about 0.563.
    add("strike", { { 0, snake }, { 0.4f, coiled }, { 0.56f, struck }, { 0.68f, struck }, { 1.15f, snake } });
    add("get_hit", { { 0, snake }, { 0.12f, hurt }, { 0.35f, hurt }, { 0.8f, snake } });
    positions.push_back(
        { "GetHit",
          "get_hit",
          "bGetHit",
          true,
          { { "GetHit_Start", 0.02f }, { "Audio", 0.03f, "Play_Sessith_Hurt" }, { "GetHit_End", 0.95f } },
          "Idle_tc" });

    // How the whole body lies.
    std::vector<MoveRow> lies;
    for (const auto& [name, pose] :
         { std::pair("base_pose", BodyPose(snake)),
           { "bookshelf_room_pose",
             BodyPose(snake).Move("Neck1", { 0, 0.25f, 0 }).Turn("Neck", -30).Turn("Head", 30) },
           { "cot_room_pose", BodyPose(snake).Turn("Neck", 25, 0, 25).Turn("Head", -25, 0, -20) },
           { "gloomshard_pose1", BodyPose(snake).Turn("Neck", 18, -20, -12).Turn("Head", -15, 15) },
           { "gloomshard_pose2", BodyPose(snake).Turn("Neck", -20).Turn("Head", 20) },
           { "gloomshard_pose3", BodyPose(snake).Turn("Neck", 18, 20, 12).Turn("Head", -15, -15) } })
    {
        // A single key makes a still pose. These are not turned into differences, since they are
        // what the upper layer is added to.
        anims[name] = MakeAnim({ { 0, pose } });
        lies.push_back({ name, name });
    }

    MoveLayer moves = { "SessithMoveTree",
                        positions,
                        { .m_weightParam = "MainLayerWeight", .m_additive = true } };
    moves.m_heldRows = { { "Strike",
                           "strike",
                           "bStrike",
                           false,
                           { { "Audio", 0.1f, "Play_Sessith_Hiss" },
                             { "Audio", 0.46f, "Play_Sessith_Bite" },
                             { "MeleeAttack_Hit", 0.49f },
                             { "Strike_End", 0.97f } } } };
    // The poses go before the moves, which are additive and need something beneath them.
    // "PoseLayerWeight" is listed because neither layer here names it.
    WriteMoves(pack, kind, snake.GetSkeleton(), anims, { { "SessithPoseMoveTree", lies }, moves },
               { "PoseLayerWeight" });
}

LevelData::Node& DefineSnake(LevelData& level, const std::string& kind)
{
    return DefineAttributes(level, kind)
        .Set("Health", 200.0f)
        .Set("AttackDamage", 12.0f)
        .Set("AttackProb", 35.0f)
        .Set("CombatPosIntStart", 2.5f)
        .Set("CombatPosIntRange", 2.0f)
        .Set("Termination", "ZeroHealth");
}

// clang-format off
EffectData MakeSmoulder(float length) // along its z, either way
{
    // The top byte of the colours goes 00, 90, 60, 00, so a puff appears from nothing, is densest
    // early on and fades out again.
    EffectData smoulder;
    smoulder.AddLayer("fx_puffs").Flipbook(2, 2).Rate(14).Life(0.5f, 0.8f).Size(0.5f, 0.7f).Spin(1).Soft(0.1f)
        .At({ 0, 0, 0 }, { 0.4f, 0.4f, length }).Velocity({ 0, 0.25f, 0 }, { 0.1f, 0.1f, 0.1f })
        .Colours({ 0x00FFFFFF, 0x9060FFA0, 0x602080A0, 0x00102040 }).Bright(0.5f);
    return smoulder;
}

EffectData MakeEyes()
{
    // A glow for each eye, but one light for both.
    EffectData eyes;
    for (const float x : { -0.24f, 0.24f })
        eyes.AddLayer("fx_glow").Rate(12).Life(0.25f).Size(0.3f).At({ x, 0.12f, 0.34f }).Colour(0xA080FFB0).Fade(0.3f, 0.4f);
    eyes.AddLight(0x80FFB0, 0.8f, 2);
    return eyes;
}
// clang-format on
}

void MakeSessith(PackWriter& pack, LevelData& level)
{
    WriteSnake(pack, "Sessith",
               { .m_size = 1.25f,
                 .m_back = 0x3C5A34,
                 .m_marks = 0x18241A,
                 .m_belly = 0xC8B878,
                 .m_eyes = 0xFFC020 });
    DefineSnake(level, "Sessith");
}

void DescribeSessith(LevelData&, LevelData::Node& node)
{
    node.SetText("HeadName", "Head");
}

void MakeGloomshardSnake(PackWriter& pack, LevelData& level)
{
    // The effects written next are for this snake alone.
    WriteSnake(
        pack, "GloomshardSnake",
        { .m_size = 1.9f, .m_back = 0x1C2A30, .m_marks = 0x3CA078, .m_belly = 0x4A7868, .m_eyes = 0x80FFB0 });
    MakeSmoulder(0.25f).Write(pack, "snake_smoulder");
    MakeEyes().Write(pack, "snake_eyes");
    for (const char* name : { "VFX_GloomshardSnake_Neck", "VFX_GloomshardSnake_Tail1" })
        DefineEffect(level, name, "snake_smoulder");
    DefineEffect(level, "VFX_GloomshardSnake_Eyes", "snake_eyes");
    DefineBurst(level, "FX_IgnivexGloomshardImpact", "blast");
    DefineSnake(level, "GloomshardSnake");
}

void DescribeGloomshardSnake(LevelData&, LevelData::Node& node)
{
    // These must be bones of MakePlan. If the chains there get shorter or another name, the texts
    // here have to follow: "Neck6" is the last of its chain.
    node.Set("SessithType", "GloomshardSnake")
        .Set("LowerBodyPose", "GloomshardPose2")
        .SetText("HeadName", "Head")
        .SetText("NeckUpperName", "Neck6")
        .SetText("NeckMiddleName", "Neck5")
        .SetText("NeckLowerName", "Neck3")
        .SetText("NeckBaseName", "Neck1")
        .SetText("TailName", "Tail3");
}
