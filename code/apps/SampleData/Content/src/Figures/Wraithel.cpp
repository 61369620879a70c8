/*
 * Builds a legless, floating wraith in cloth, with its moves, three effects and attributes.
 * MakePlan sets the bones, AddClothes, AddHead and AddArm cover them, and Float gives the hovering
 * pose which the clips for idling, flying, strafing, kissing and being thrown turn further.
 * Several clips share the poses at their ends, so that one can follow another without a jump.
 * MakeWraithel keeps the order: plan, shape, clips with the rows that name them, then the effects
 * with the definitions that use them.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/Figures/Moves.h"
#include "SampleData/Formats/EffectData.h"

#include <cmath>

namespace
{
constexpr std::uint32_t Cloth = 0x46586A;
constexpr std::uint32_t Hem = 0x1E2A38;
constexpr std::uint32_t Bone = 0xC2CCBC;
constexpr std::uint32_t Hollow = 0x0A1014;
constexpr std::uint32_t Gleam = 0xA0F0FF;

BodyPlan MakePlan()
{
    // Places are measured in the whole figure, not from the parent, and a parent is made before
    // its children. The hips are only 0.2 up and the tail ends at -0.74, so the origin lies inside
    // the figure, not under it.
    BodyPlan wraith;
    wraith.Bone("Hips", "Root", { 0, 0.2f, 0 });
    wraith.Bone("Spine", "Hips", { 0, 0.45f, 0 });
    wraith.Bone("Chest", "Spine", { 0, 0.72f, 0.02f });
    wraith.Bone("Neck", "Chest", { 0, 0.93f, 0.05f });
    wraith.Bone("Head", "Neck", { 0, 1.03f, 0.09f });
    wraith.Bone("Jaw", "Head", { 0, 1.04f, 0.1f });
    for (const Side& side : { Left, Right })
    {
        wraith.Bone(side + "Arm", "Chest", side({ 0.19f, 0.86f, 0.03f }));
        wraith.Bone(side + "ForeArm", side + "Arm", side({ 0.27f, 0.45f, 0.05f }));
        wraith.Bone(side + "Hand", side + "ForeArm", side({ 0.3f, 0.06f, 0.14f }));
        wraith.Bone(side + "Claws", side + "Hand", side({ 0.3f, -0.04f, 0.18f }));
    }
    wraith.Chain("Tail", "Hips",
                 { { 0, 0.02f, -0.02f },
                   { 0, -0.18f, -0.08f },
                   { 0, -0.38f, -0.17f },
                   { 0, -0.57f, -0.28f },
                   { 0, -0.74f, -0.42f } });
    wraith.Chain("Veil", "Chest",
                 { { 0, 0.85f, -0.14f }, { 0, 0.6f, -0.24f }, { 0, 0.35f, -0.34f }, { 0, 0.1f, -0.44f } });
    return wraith;
}

void AddClothes(Sculpture& shape)
{
    shape.Along("shroud", { "Chest", "Spine", "Hips", "Tail" }, 0.12f)
        .AddDrape({ { { 0, 0.95f, 0.04f }, 0.09f, 0.08f, Cloth },
                    { { 0, 0.88f, 0.02f }, 0.22f, 0.13f, Cloth },
                    { { 0, 0.66f, 0.01f }, 0.19f, 0.13f, Cloth },
                    { { 0, 0.38f, 0 }, 0.14f, 0.11f, Cloth },
                    { { 0, 0.1f, -0.02f }, 0.17f, 0.14f, Cloth },
                    { { 0, -0.24f, -0.1f }, 0.2f, 0.15f, Cloth },
                    { { 0, -0.56f, -0.28f }, 0.16f, 0.12f, Hem },
                    { { 0, -0.86f, -0.52f }, 0.05f, 0.04f, Hem } },
                  20);
    // The last bone of the veil is at 0.1, but the cloth goes on to -0.3. Its lowest 0.4 has no
    // joint of its own and swings stiffly.
    shape.Along("shroud", { "Veil" }, 0.12f)
        .AddDrape({ { { 0, 0.93f, -0.05f }, 0.2f, 0.07f, Cloth },
                    { { 0, 0.7f, -0.2f }, 0.32f, 0.1f, Cloth },
                    { { 0, 0.35f, -0.34f }, 0.4f, 0.12f, Cloth },
                    { { 0, 0, -0.48f }, 0.42f, 0.12f, Hem },
                    { { 0, -0.3f, -0.62f }, 0.36f, 0.1f, Hem } },
                  18, 0.55f, 0.05f);
    // Bound to both chest and head, so the hood turns with the head while the collar stays on the
    // shoulders. At a height of 1.13 it reaches at least 0.195 forward, beyond the skull's 0.165.
    shape.Along("shroud", { "Chest", "Head" }, 0.08f)
        .AddDrape({ { { 0, 1.31f, 0 }, 0.02f, 0.02f, Cloth },
                    { { 0, 1.27f, 0.03f }, 0.1f, 0.13f, Cloth },
                    { { 0, 1.13f, 0.05f }, 0.145f, 0.18f, Cloth },
                    { { 0, 0.98f, 0.03f }, 0.16f, 0.17f, Cloth },
                    { { 0, 0.86f, 0 }, 0.25f, 0.16f, Cloth },
                    { { 0, 0.76f, -0.01f }, 0.29f, 0.17f, Hem } },
                  22, 0.2f, 0.01f);
}

void AddHead(Sculpture& shape)
{
    const Sculptor skull = shape.On("skin", "Head");
    skull.AddOval({ 0, 1.13f, 0.07f }, { 0.078f, 0.1f, 0.095f }, Bone);
    // The jaw has its own bone to drop by. The dark mouth below belongs to the head, so it stays
    // in place while the jaw opens.
    shape.On("skin", "Jaw")
        .AddTube({ { { 0, 1.075f, 0.05f }, 0.05f, 0.04f, Bone },
                   { { 0, 1.01f, 0.12f }, 0.045f, 0.035f, Bone },
                   { { 0, 0.955f, 0.15f }, 0.028f, 0.025f, Bone } },
                 10);
    skull.AddOval({ 0, 1.05f, 0.13f }, { 0.03f, 0.045f, 0.028f }, Hollow); // the mouth
    skull.AddOval({ 0, 1.095f, 0.165f }, { 0.012f, 0.018f, 0.008f }, Hollow);
    for (const Side& side : { Left, Right })
    {
        // Each layer has to reach further forward than the one behind, or it is hidden. With the
        // sizes as half-widths, the bone here comes to about 0.155, the dark socket to 0.167 and
        // the gleam to 0.171.
        skull.AddOval(side({ 0.034f, 1.135f, 0.145f }), { 0.025f, 0.026f, 0.022f }, Hollow);
        shape.On("glow", "Head").AddOval(side({ 0.033f, 1.135f, 0.163f }), { 0.011f, 0.011f, 0.008f }, Gleam);
    }
}

void AddArm(Sculpture& shape, const BodyPlan& wraith, const Side& side)
{
    const Vec3 shoulder = wraith.GetPlace(side + "Arm");
    const Vec3 elbow = wraith.GetPlace(side + "ForeArm");
    const Vec3 wrist = wraith.GetPlace(side + "Hand");
    const Vec3 knuckles = wraith.GetPlace(side + "Claws");
    // The tube runs on to the knuckles but isn't bound to the claws, so the palm stays firm when
    // only those curl.
    shape.Along("skin", { side + "Arm", side + "ForeArm", side + "Hand" }, 0.03f)
        .AddTube({ Sculptor::Round(shoulder, 0.04f, Bone),
                   Sculptor::Round(Lerp(shoulder, elbow, 0.5f), 0.028f, Bone),
                   Sculptor::Round(elbow, 0.032f, Bone),
                   Sculptor::Round(Lerp(elbow, wrist, 0.35f), 0.03f, Bone),
                   Sculptor::Round(wrist, 0.018f, Bone), Sculptor::Round(knuckles, 0.03f, Bone) },
                 8);
    // The sleeve widens from 0.05 to 0.17 and stops just short of the wrist. It isn't bound to the
    // hand, which can turn without dragging the cloth along.
    shape.Along("shroud", { side + "Arm", side + "ForeArm" }, 0.06f)
        .AddDrape({ Sculptor::Round(shoulder + Vec3{ 0, 0.05f, 0 }, 0.05f, Cloth),
                    Sculptor::Round(Lerp(shoulder, elbow, 0.3f), 0.07f, Cloth),
                    Sculptor::Round(elbow, 0.085f, Cloth),
                    Sculptor::Round(Lerp(elbow, wrist, 0.5f), 0.13f, Hem),
                    Sculptor::Round(Lerp(elbow, wrist, 0.95f), 0.17f, Hem) },
                  14, 0, 0.04f);
    for (int finger = 0; finger < 4; ++finger)
    {
        // Gives -1.5, -0.5, 0.5 and 1.5. These lie evenly about the middle, so the same offsets
        // serve both hands without mirroring. The outer fingers spread from 0.024 at the root to
        // 0.072 at the tip.
        const float spread = finger - 1.5f;
        const Vec3 root = knuckles + Vec3{ 0.016f * spread, 0, 0.01f };
        shape.Along("skin", { side + "Hand", side + "Claws" }, 0.02f)
            .AddTube({ Sculptor::Round(root, 0.012f, Bone),
                       Sculptor::Round(root + Vec3{ 0.022f * spread, -0.11f, 0.05f }, 0.011f, Bone),
                       Sculptor::Round(root + Vec3{ 0.032f * spread, -0.2f, 0.05f }, 0.008f, Hollow),
                       Sculptor::Round(root + Vec3{ 0.032f * spread, -0.27f, 0.01f }, 0.001f, Hollow) },
                     5);
    }
}

// Floats, with the arms swung ahead so far and bent as much.
BodyPose Float(const BodyPlan& wraith, float phase, float pitch, float arms, float elbows)
{
    const float sway = std::sin(2 * Pi * phase);
    // The head takes back 0.8 of the pitch it inherits from the hips, to keep looking ahead: a
    // pitch of 48 leaves it 9.6. The veil runs 0.2 of a cycle off the tail, so the two don't beat
    // together. Callers put further turns on the returned pose, often on the same bones.
    return BodyPose(wraith)
        .Move("Hips", { 0, 0.04f * sway, 0 })
        .Turn("Hips", pitch)
        .Turn("Head", -0.8f * pitch + 3 * sway, 4 * std::sin(2 * Pi * phase + 2))
        .Both("Arm", -arms + 4 * sway, 0, -14 - 3 * sway)
        .Both("ForeArm", -elbows - 5 * sway)
        .Both("Claws", -12 + 8 * std::sin(2 * Pi * phase + 1))
        .Wave("Tail", phase, 0.8f, 15, 6)
        .Wave("Veil", phase + 0.2f, 0.7f, 10, 3);
}

AnimData MakeFlight(const BodyPlan& wraith, float lean)
{
    // Each lean gets the same length and phases, so left, straight and right stay in step when
    // they are blended. The head takes back 0.6 of the lean: of 35 it keeps 14.
    return MakeCycle(1.2f,
                     [&](float phase)
                     {
                         return Float(wraith, phase, 48, 95, 25)
                             .Turn("Hips", 0, 0, lean)
                             .Turn("Head", 0, 0, -0.6f * lean)
                             .Turn("Veil", 30)
                             .Turn("Tail", 15);
                     });
}

// What it does with its body while it drifts that way.
AnimData MakeStrafe(const BodyPlan& wraith, float degrees)
{
    // Degrees count from ahead by way of the right: 0 gives (1, 0), 90 gives (0, 1) and 180 gives
    // (-1, 0). The pitch is thus full when going ahead, reversed when going back and none to the
    // sides, where the roll takes over.
    const float ahead = std::cos(degrees * DegreesToRadians);
    const float aside = std::sin(degrees * DegreesToRadians);
    return MakeCycle(1.6f,
                     [&](float phase)
                     {
                         return Float(wraith, phase, 16 * ahead, 30, 60)
                             .Turn("Hips", 0, 0, 18 * aside)
                             .Turn("Head", 0, 0, -12 * aside)
                             .Turn("Tail", 22 * ahead, 0, 25 * aside);
                     });
}

// clang-format off
EffectData MakeKiss() // from the victim's mouth to the wraith's, against its own z
{
    EffectData kiss;
    // Life and speed are matched. Puffs at 1.9 for 0.7 to 0.9 go about 1.3 to 1.7, and the sparks
    // below, at 2.2 for 0.6 to 0.8, go as far, so both streams end near the same place. Change
    // them together.
    kiss.AddLayer("fx_puffs").Flipbook(2, 2).Rate(26).Life(0.7f, 0.9f).Size(0.1f, 0.16f).Grow(0.12f).Spin(2).Soft(0.05f)
        .At({}, { 0.03f, 0.03f, 0.02f }).Velocity({ 0, 0, -1.9f }, { 0.12f, 0.12f, 0.2f })
        .Colours({ 0x00FFFFFF, 0xA0D0F4FF, 0xB060C8F0, 0x003070A0 }).Bright(0.6f);
    kiss.AddLayer("fx_spark").Rate(40).Life(0.6f, 0.8f).Size(0.015f, 0.03f).At({}, { 0.05f, 0.05f, 0.02f })
        .Velocity({ 0, 0, -2.2f }, { 0.1f, 0.1f, 0.3f }).Colour(0xFFC0F0FF).Fade(0.1f, 0.5f).Bright(1);
    kiss.AddLayer("fx_glow").Rate(10).Life(0.3f).Size(0.45f).Colour(0x5070D0FF).Fade(0.3f, 0.4f).Soft(0.2f);
    kiss.AddLight(0x80D0FF, 1.2f, 2.5f);
    return kiss;
}

EffectData MakeMist(std::uint32_t colour, float outwards) // it comes, or is hurt
{
    EffectData mist;
    // The last triple of Velocity is the spread: at 0.5 outwards the cloud hangs together, at 2.2
    // it flies apart. Burst emits the puffs at once, unlike the steady Rate of the kiss.
    mist.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Burst(18).Life(0.7f, 1.3f).Size(0.5f, 0.8f).Grow(0.7f).Spin(1)
        .At({ 0, 0.3f, 0 }, { 0.3f, 0.7f, 0.3f }).Velocity({ 0, 0.2f, 0 }, { outwards, 0.4f, outwards }).Drag(2)
        .Colour(colour).Fade(0.1f, 0.3f).Soft(0.1f);
    // A single flash, gone after 0.5, while even the shortest-lived puffs last 0.7.
    mist.AddLayer("fx_glow").Burst(1).Life(0.5f).Size(2.2f).At({ 0, 0.4f, 0 }).Colour(0x80A0E0FF).Fade(0.1f, 0.2f)
        .Soft(0.5f).Light(PFX_LIGHT_OF_PARTICLE, 0xA0D8FF, 1.2f, 1.5f);
    return mist;
}
// clang-format on
}

void MakeWraithel(PackWriter& pack, LevelData& level)
{
    const BodyPlan wraith = MakePlan();
    Sculpture shape(pack, wraith);
    AddClothes(shape);
    AddHead(shape);
    for (const Side& side : { Left, Right })
        AddArm(shape, wraith, side);
    shape.Write("Wraithel");

    // The same pose as idle at phase 0. The kiss and the knock set out from it, and the knock
    // comes back to it further behind.
    const BodyPose hovering = Float(wraith, 0, 4, 30, 60);
    const BodyPose reared = Float(wraith, 0.2f, -22, 115, 30).Both("Arm", 0, 0, -30).Turn("Jaw", 20);
    // 6 * Pi makes three shakes in a cycle; the number has to be whole for the loop to close. The
    // pose at phase 0 also ends kiss_into, so kiss takes over where that stops.
    const auto clasping = [&](float phase)
    {
        return Float(wraith, phase, 22, 78, 22)
            .Both("Arm", 0, 0, 16)
            .Both("Claws", -35)
            .Turn("Head", -8 + 3 * std::sin(6 * Pi * phase))
            .Turn("Jaw", 34 + 5 * std::sin(6 * Pi * phase));
    };
    // The keys below go back by 1 at 0.2, 2.2 at 0.7 and 2.4 at 1.2, so it is flung fast and then
    // slows. The clip ends 2.4 behind its start.
    const auto thrown = [&](float pitch, float back)
    {
        return Float(wraith, 0.4f, pitch, 70, 10)
            .Both("Arm", 0, 0, -40)
            .Turn("Tail", -50)
            .Travel({ 0, 0, -back });
    };
    // The rows refer to clips by these names. The strafe blend lists strafe_ahead both first and
    // last to close the circle, so that a course between left and ahead, from 270 to 360 degrees,
    // still has two neighbours to mix. Event times are shares of a clip: 0.95 in kiss_into, which
    // is 0.6 long, falls at 0.57. The row of the looping kiss sends SmallKissInto_End as well,
    // half-way through.
    WriteMoves(pack, "Wraithel", wraith.GetSkeleton(),
               { { "idle", MakeCycle(3, [&](float phase) { return Float(wraith, phase, 4, 30, 60); }) },
                 { "fly_left", MakeFlight(wraith, -35) },
                 { "fly", MakeFlight(wraith, 0) },
                 { "fly_right", MakeFlight(wraith, 35) },
                 { "strafe_ahead", MakeStrafe(wraith, 0) },
                 { "strafe_right", MakeStrafe(wraith, 90) },
                 { "strafe_back", MakeStrafe(wraith, 180) },
                 { "strafe_left", MakeStrafe(wraith, 270) },
                 { "kiss_into", MakeAnim({ { 0, hovering }, { 0.25f, reared }, { 0.6f, clasping(0) } }) },
                 { "kiss", MakeCycle(1, clasping) },
                 { "knock_back", MakeAnim({ { 0, hovering },
                                            { 0.2f, thrown(-50, 1) },
                                            { 0.7f, thrown(-30, 2.2f) },
                                            { 1.2f, hovering.Travel({ 0, 0, -2.4f }) } }) },
                 { "get_hit_add",
                   MakeAdditive(MakeAnim({ { 0, wraith },
                                           { 0.1f, BodyPose(wraith).Turn("Spine", -25).Turn("Head", -20) },
                                           { 0.6f, wraith } }),
                                wraith) } },
               { { "WraithelMoveTree",
                   { { "Idle", "idle", "bIdle" },
                     { "Flying", MoveNode::Blend("Banking", { "fly_left", "fly", "fly_right" }), "bFlying" },
                     { "Strafe",
                       MoveNode::Blend("Strafe", { "strafe_ahead", "strafe_right", "strafe_back",
                                                   "strafe_left", "strafe_ahead" }),
                       "bStrafe" },
                     { "KnockBack",
                       "knock_back",
                       "",
                       true,
                       { { "Audio", 0.01f, "Play_Wraithel_Hurt" }, { "KO_End", 0.95f } },
                       "Idle" },
                     { "SmallKissInto",
                       "kiss_into",
                       "",
                       true,
                       { { "Audio", 0.1f, "Play_Wraithel_Scream" }, { "SmallKissInto_End", 0.95f } },
                       "SmallKiss" },
                     { "SmallKiss",
                       "kiss",
                       "",
                       false,
                       { { "Audio", 0.05f, "Play_Wraithel_Drain" }, { "SmallKissInto_End", 0.5f } } } } },
                 MakeGetHitLayer("WraithelGetHitMoveTree") },
               { "LocoLayerWeight", "bKnockBack", "bEndSmallKiss" });

    // The definitions below find the effects by the names given here, so change both together.
    MakeKiss().Write(pack, "wraithel_kiss");
    MakeMist(0x9090B8D0, 0.5f).Write(pack, "wraithel_appear");
    MakeMist(0xB0FFF0C0, 2.2f).Write(pack, "wraithel_hurt");
    DefineEffect(level, "VFX_Wraithel_Kiss", "wraithel_kiss");
    DefineBurst(level, "VFX_Wraithel_Appear", "wraithel_appear").Set("AudioStartEvent", "Play_Wraithel_Moan");
    DefineBurst(level, "VFX_Wraithel_GetHit", "wraithel_hurt").Set("AudioStartEvent", "Play_Wraithel_Hurt");
    DefineAttributes(level, "Wraithel")
        .Set("Health", 100.0f)
        .Set("AttackDamage", 25.0f)
        .Set("AcquireTargetDist", 20.0f)
        .Set("KeepTargetDist", 30.0f)
        .Set("ChanceOfAttack", 40.0f)
        .Set("MinWaitDistance", 4.0f)
        .Set("XpKill", 10.0f);
}
