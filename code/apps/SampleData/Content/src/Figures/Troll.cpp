/*
 * Builds a troll: its skin, its moves and its attributes. MakeTroll passes one Sculpture through
 * AddBody, AddHead and AddLimbs, each of which adds to it, and writes it only when all are done.
 * The skin and the moves rest on the same body plan, so bone names and places must agree between
 * them. The hide bends over several bones at once, while boulders, jaw and eyes each ride on a
 * single bone.
 */
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/src/Figures/Biped.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
constexpr std::uint32_t Skin = 0x8A8C78;
constexpr std::uint32_t Shade = 0x565A4C;
constexpr std::uint32_t Moss = 0x55702C;
constexpr std::uint32_t Stone = 0x77787C;
constexpr std::uint32_t Tusk = 0xDCD2B0;

// It stoops, and its knuckles nearly touch the ground.
constexpr Proportions Build = { .m_hips = { 0, 1.05f, 0 },
                                .m_spine = { 0, 1.3f, 0.02f },
                                .m_chest = { 0, 1.7f, 0.1f },
                                .m_neck = { 0, 2.02f, 0.34f },
                                .m_head = { 0, 2.04f, 0.5f },
                                .m_shoulder = { 0.56f, 1.94f, 0.16f },
                                .m_elbow = { 0.86f, 1.28f, 0.06f },
                                .m_wrist = { 0.84f, 0.62f, 0.3f },
                                .m_hip = { 0.25f, 1, 0 },
                                .m_knee = { 0.34f, 0.56f, 0.16f },
                                .m_ankle = { 0.34f, 0.14f, -0.02f },
                                .m_sole = 0.34f };

// On all that faces the sky.
std::uint32_t Overgrow(const Vec3& place, std::uint32_t colour)
{
    // Height helps the moss along. Noise of 0.5 stays bare at y 1.7, where nothing is added, but
    // at 2.2 it gains 0.5, reaches 1 and is fully overgrown.
    const float growth = GetClouds(place.x, place.z + place.y, 12) + 0.5f * SmoothRamp(place.y, 1.7f, 2.2f);
    // The second ramp runs backwards: full up to z 0.1 and gone from 0.35 on, which keeps the
    // front bare. Only the place counts here, not the way the surface faces.
    return MixColours(colour, Moss, SmoothRamp(growth, 0.75f, 1) * SmoothRamp(place.z, 0.35f, 0.1f));
}

void AddBody(Sculpture& shape)
{
    // One tube over three bones, so the belly bends as a single surface without seams.
    shape.Along("rock", { "Hips", "Spine", "Spine2" }, 0.15f)
        .Painted(Overgrow)
        .AddTube({ { { 0, 0.84f, 0 }, 0.2f, 0.2f, Shade },
                   { { 0, 1, 0 }, 0.4f, 0.34f, Skin },
                   { { 0, 1.32f, 0.08f }, 0.47f, 0.44f, Skin },
                   { { 0, 1.65f, 0.08f }, 0.56f, 0.44f, Skin },
                   { { 0, 1.95f, 0.04f }, 0.6f, 0.4f, Skin },
                   { { 0, 2.17f, 0.02f }, 0.4f, 0.3f, Skin },
                   { { 0, 2.26f, 0.02f }, 0.12f, 0.1f, Skin } },
                 18, 0.05f, 3);
    // The boulders sit on one bone, since stone must not bend with the hide. They lie at negative
    // z, on the back, and are sunk partly into it.
    const Sculptor back = shape.On("rock", "Spine2").Painted(Overgrow);
    back.AddLump({ 0.05f, 2.2f, -0.16f }, { 0.26f, 0.2f, 0.22f }, Stone);
    back.AddLump({ -0.32f, 2.1f, -0.12f }, { 0.2f, 0.18f, 0.2f }, Stone);
    back.AddLump({ 0.38f, 2.02f, -0.16f }, { 0.17f, 0.16f, 0.17f }, Stone);
    back.AddLump({ -0.08f, 1.92f, -0.32f }, { 0.25f, 0.2f, 0.17f }, Stone);
    back.AddLump({ 0.22f, 1.68f, -0.3f }, { 0.16f, 0.16f, 0.12f }, Stone);
    // The cloth must stay outside the hide. At y 1 the hide measures 0.4 by 0.34 and the cloth
    // about 0.43 by 0.38. It isn't painted with Overgrow, so no moss grows on it.
    shape.Along("shroud", { "Hips" })
        .AddDrape({ { { 0, 1.12f, 0.02f }, 0.42f, 0.38f, 0x6A4A2C },
                    { { 0, 0.95f, 0 }, 0.43f, 0.38f, 0x5A3E26 },
                    { { 0, 0.52f, 0 }, 0.4f, 0.34f, 0x38281A } },
                  22, 0, 0.01f);
}

void AddHead(Sculpture& shape)
{
    // The neck starts inside the chest, at z 0.16, and shares the Spine2 bone with it, so the two
    // stay joined when the head turns.
    const Sculptor head = shape.Along("rock", { "Spine2", "Neck", "Head" }, 0.08f);
    head.AddTube({ { { 0, 2, 0.16f }, 0.3f, 0.24f, Skin },
                   { { 0, 2.05f, 0.42f }, 0.19f, 0.19f, Skin },
                   { { 0, 2.08f, 0.56f }, 0.2f, 0.19f, Skin },
                   { { 0, 2.06f, 0.72f }, 0.16f, 0.13f, Skin },
                   { { 0, 2.02f, 0.78f }, 0.08f, 0.06f, Skin } },
                 14, 0.03f, 2);
    head.AddTube({ Sculptor::Round({ -0.17f, 2.13f, 0.66f }, 0.03f, Shade),
                   Sculptor::Round({ 0, 2.15f, 0.76f }, 0.045f, Shade),
                   Sculptor::Round({ 0.17f, 2.13f, 0.66f }, 0.03f, Shade) },
                 8);
    head.AddTube({ { { 0, 2.1f, 0.74f }, 0.03f, 0.03f, Skin },
                   { { 0, 2.03f, 0.83f }, 0.055f, 0.05f, 0x9A8874 },
                   { { 0, 1.97f, 0.8f }, 0.05f, 0.03f, Shade } },
                 8);
    // The jaw is a piece of its own so that poses can open it. Its back end at z 0.46 lies under
    // the head, which hides the gap.
    const Sculptor jaw = shape.On("rock", "Jaw");
    jaw.AddTube({ { { 0, 1.95f, 0.46f }, 0.15f, 0.08f, Shade },
                  { { 0, 1.91f, 0.64f }, 0.18f, 0.08f, Skin },
                  { { 0, 1.91f, 0.78f }, 0.15f, 0.06f, Skin },
                  { { 0, 1.92f, 0.83f }, 0.06f, 0.03f, Skin } },
                12, 0.03f);
    for (const Side& side : { Left, Right })
    {
        // The tusks go with the jaw, not the head, or they would stay behind when the mouth opens.
        shape.On("skin", "Jaw")
            .AddTube({ Sculptor::Round(side({ 0.11f, 1.92f, 0.78f }), 0.028f, Tusk),
                       Sculptor::Round(side({ 0.14f, 2.02f, 0.83f }), 0.024f, Tusk),
                       Sculptor::Round(side({ 0.13f, 2.14f, 0.82f }), 0.003f, Tusk) },
                     7);
        shape.On("glow", "Head")
            .AddOval(side({ 0.075f, 2.085f, 0.785f }), { 0.026f, 0.018f, 0.016f }, 0xFFA030);
        shape.On("wing", "Head")
            .AddLeaf(side({ 0.17f, 2.08f, 0.5f }), side({ 0.42f, 2.16f, 0.36f }), { 0, 0.07f, 0.02f }, Skin,
                     Shade);
    }
}
}

void MakeTroll(PackWriter& pack, LevelData& level)
{
    const BodyPlan troll = MakeBiped(Build);
    Sculpture shape(pack, troll);
    AddBody(shape);
    AddHead(shape);
    // The limbs get the same hide, colours and moss as the body, so that they match where they
    // meet.
    for (const Side& side : { Left, Right })
        AddLimbs(shape, troll, side,
                 { .m_hide = "rock", .m_skin = Skin, .m_shade = Shade, .m_paint = Overgrow });
    shape.Write("Troll");

    // Every swing goes round once per cycle, so the end meets the start. The shifts of 1 and 2
    // keep hips and chest from moving in step with the breath. The jaw opens between 1 and 9
    // degrees and never passes its rest.
    const auto idle = [&](float phase)
    {
        const float breath = std::sin(2 * Pi * phase);
        return BodyPose(troll)
            .Move("Hips", { 0.03f * std::sin(2 * Pi * phase + 1), -0.04f + 0.015f * breath, 0 })
            .Turn("Spine2", -2.5f * breath, 3 * std::sin(2 * Pi * phase + 2))
            .Turn("Head", 3 * breath, 14 * std::sin(2 * Pi * phase))
            .Turn("Jaw", 5 + 4 * breath)
            .Both("Arm", 3 * breath, 0, -2 * breath);
    };
    // Thrown back from the rest pose, with open mouth and arms spread. It has to start from rest,
    // because the additive clip below is measured against that.
    const BodyPose struck = BodyPose(troll)
                                .Turn("Spine", -10, 12)
                                .Turn("Spine2", -12, 10)
                                .Turn("Head", -15)
                                .Turn("Jaw", 28)
                                .Both("Arm", -10, 0, -18);
    // The hit clip holds only its difference from the rest pose, so it can play on top of idle or
    // walk. It starts and ends at rest, where that difference is nothing, and so it comes and goes
    // without a jump. In the walk, the head's -6 undoes the spine's 6 and keeps the gaze level.
    WriteMoves(pack, "Troll", troll.GetSkeleton(),
               { { "idle", MakeCycle(4.5f, idle) },
                 { "walk", MakeTread(troll, BodyPose(troll).Turn("Spine", 6).Turn("Head", -6), 1.5f, 1.5f,
                                     0.16f, 20) },
                 { "get_hit_add",
                   MakeAdditive(MakeAnim({ { 0, troll }, { 0.12f, struck }, { 0.7f, troll } }), troll) } },
               { { "TrollMoveTree",
                   { { "Idle", "idle", "bIdle", false, { { "Audio", 0.2f, "Play_Troll_Breath" } } },
                     { "Walk",
                       "walk",
                       "bWalk",
                       false,
                       { { "Audio", 0, "Play_Troll_Step" }, { "Audio", 0.5f, "Play_Troll_Step" } } } } },
                 MakeGetHitLayer("TrollGetHitMoveTree", { { "Audio", 0.05f, "Play_Troll_Roar" } }) },
               { "LocoLayerWeight" });
    // A target is kept out to 35 but gained only within 20, so one that hovers near either limit
    // isn't won and lost by turns.
    DefineAttributes(level, "Troll", 2)
        .Set("Health", 300.0f)
        .Set("AttackDamage", 10.0f)
        .Set("AcquireTargetDist", 20.0f)
        .Set("KeepTargetDist", 35.0f)
        .Set("AttackProbability", 0.0f);
}
