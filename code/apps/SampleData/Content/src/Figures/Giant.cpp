/*
 * Makes the giant: his body and club, his animations, the states that play them, the rock he
 * throws and the effects he leaves. MakeGiant first builds a BodyPlan, then sculpts shapes on its
 * bones, and uses the same plan for the poses from which the animations are made. The rows of the
 * move tree refer to animations by name and place their markers at fractions of a clip, so the key
 * times in the Make functions and the markers in the rows must be changed together. DescribeGiant
 * puts the names of two of the effects on a node.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"
#include "SampleData/Content/src/Figures/Biped.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
// Colours of shapes are red, green and blue only. Those of the effects further down have alpha in
// front.
constexpr std::uint32_t Skin = 0xB88C70;
constexpr std::uint32_t Shade = 0x8A5F4A;
constexpr std::uint32_t Fur = 0x6A4A30;
constexpr std::uint32_t Beard = 0x9A4A22;
constexpr std::uint32_t Wood = 0x5A4430;
constexpr std::uint32_t Iron = 0x50545C;

// Joints of the rest pose, with the limbs given for one side only. The shapes below are placed in
// the same space and not relative to the joints, so whoever moves a joint must move the shapes
// around it as well. The hide's hem, for instance, ends at 1.15, just above the knee at 1.08.
constexpr Proportions Build = { .m_hips = { 0, 2, 0 },
                                .m_spine = { 0, 2.35f, 0.03f },
                                .m_chest = { 0, 2.85f, 0.04f },
                                .m_neck = { 0, 3.62f, 0.06f },
                                .m_head = { 0, 3.85f, 0.14f },
                                .m_shoulder = { 0.84f, 3.42f, 0 },
                                .m_elbow = { 1.12f, 2.55f, -0.04f },
                                .m_wrist = { 1.16f, 1.75f, 0.12f },
                                .m_hip = { 0.38f, 1.95f, 0 },
                                .m_knee = { 0.46f, 1.08f, 0.12f },
                                .m_ankle = { 0.45f, 0.22f, -0.04f },
                                .m_sole = 0.55f };

void AddBody(Sculpture& shape)
{
    // The rings run from the bottom up and share three bones, so that the trunk bends smoothly
    // when Spine and Spine2 turn by different amounts.
    shape.Along("fur", { "Hips", "Spine", "Spine2" }, 0.2f)
        .AddTube({ { { 0, 1.7f, 0 }, 0.3f, 0.3f, Fur },
                   { { 0, 1.95f, 0.02f }, 0.62f, 0.52f, Fur },
                   { { 0, 2.2f, 0.1f }, 0.72f, 0.66f, Skin },
                   { { 0, 2.55f, 0.14f }, 0.76f, 0.72f, Skin }, // his belly
                   { { 0, 2.95f, 0.06f }, 0.8f, 0.6f, Skin },
                   { { 0, 3.35f, 0 }, 0.88f, 0.52f, Skin },
                   { { 0, 3.6f, 0 }, 0.6f, 0.38f, Skin },
                   { { 0, 3.74f, 0.03f }, 0.3f, 0.28f, Skin } },
                 20, 0.02f, 3);
    // The belt must stay outside the body. At height 2.12 the trunk is about 0.69 wide by
    // interpolation between its rings, and the belt is 0.74. Its upper edge is as wide as the
    // trunk's ring at 2.2, so no gap shows there.
    shape.Along("skin", { "Hips" })
        .AddTube({ { { 0, 2.02f, 0.05f }, 0.68f, 0.58f, 0x3A2A1C },
                   { { 0, 2.12f, 0.07f }, 0.74f, 0.66f, 0x4A3420 },
                   { { 0, 2.2f, 0.09f }, 0.72f, 0.64f, 0x3A2A1C } },
                 20);
    // The buckle sits on the front of the belt: the middle ring reaches 0.07 + 0.66 = 0.73, and
    // the buckle's centre is at 0.74.
    shape.On("skin", "Hips").AddOval({ 0, 2.12f, 0.74f }, { 0.17f, 0.15f, 0.05f }, Iron);
    // The top edge at 2.08 is tucked under the belt, which covers 2.02 to 2.2. It hangs from the
    // hips alone, so bending the spine does not pull it up.
    shape.Along("shroud", { "Hips" })
        .AddDrape({ { { 0, 2.08f, 0.06f }, 0.7f, 0.6f, Fur },
                    { { 0, 1.7f, 0.03f }, 0.72f, 0.6f, Fur },
                    { { 0, 1.15f, 0 }, 0.72f, 0.58f, Darken(Fur, 0.7f) } },
                  26, 0, 0.02f);
    // A hide over his shoulders.
    shape.Along("shroud", { "Spine", "Spine2" }, 0.2f)
        .AddDrape({ { { 0, 3.76f, 0 }, 0.34f, 0.32f, Fur },
                    { { 0, 3.58f, 0 }, 0.84f, 0.48f, Fur },
                    { { 0, 3.3f, -0.04f }, 1.08f, 0.64f, Fur },
                    { { 0, 2.85f, -0.08f }, 1.06f, 0.72f, Darken(Fur, 0.8f) } },
                  28, 0.16f, 0.02f);
}

void AddHead(Sculpture& shape)
{
    // Neck and skull are one tube over three bones, so there is no seam where the head turns on
    // the trunk.
    const Sculptor head = shape.Along("skin", { "Spine2", "Neck", "Head" }, 0.1f);
    head.AddTube({ { { 0, 3.55f, 0.04f }, 0.34f, 0.3f, Skin },
                   { { 0, 3.82f, 0.1f }, 0.29f, 0.29f, Skin },
                   { { 0, 4.05f, 0.16f }, 0.3f, 0.31f, Skin },
                   { { 0, 4.26f, 0.13f }, 0.26f, 0.28f, Skin },
                   { { 0, 4.4f, 0.09f }, 0.12f, 0.14f, Skin } },
                 16);
    head.AddTube({ Sculptor::Round({ -0.22f, 4.16f, 0.36f }, 0.05f, Shade),
                   Sculptor::Round({ 0, 4.13f, 0.47f }, 0.075f, Shade),
                   Sculptor::Round({ 0.22f, 4.16f, 0.36f }, 0.05f, Shade) },
                 8);
    head.AddTube({ { { 0, 4.1f, 0.44f }, 0.05f, 0.05f, Skin },
                   { { 0, 3.99f, 0.56f }, 0.09f, 0.09f, 0xC07858 },
                   { { 0, 3.93f, 0.5f }, 0.08f, 0.05f, Shade } },
                 9);
    // The mouth belongs to the head and the beard to the jaw, so the beard moves away from it when
    // Roar turns the jaw.
    shape.On("skin", "Head").AddOval({ 0, 3.86f, 0.4f }, { 0.13f, 0.06f, 0.06f }, 0x401810);
    // Places are written once, for positive x, and `side` gives them for either half of the face.
    for (const Side& side : { Left, Right })
    {
        shape.On("glow", "Head").AddOval(side({ 0.12f, 4.07f, 0.43f }), { 0.035f, 0.026f, 0.025f }, 0xF0F0D0);
        // The pupil has to stick out of the eyeball to be seen: its front is at 0.45 + 0.012 =
        // 0.462, that of the eyeball at 0.43 + 0.025 = 0.455. Move both together.
        shape.On("skin", "Head")
            .AddOval(side({ 0.12f, 4.065f, 0.45f }), { 0.016f, 0.018f, 0.012f }, 0x100808);
        // The skull is about 0.3 wide here, so an ear centred at 0.31 is half sunk into it.
        head.AddOval(side({ 0.31f, 4.02f, 0.12f }), { 0.05f, 0.1f, 0.07f }, Shade);
        // Braids in his beard, and a ring round each.
        shape.On("fur", "Jaw")
            .AddTube({ Sculptor::Round(side({ 0.16f, 3.82f, 0.36f }), 0.1f, Beard),
                       Sculptor::Round(side({ 0.2f, 3.5f, 0.52f }), 0.09f, Beard),
                       Sculptor::Round(side({ 0.2f, 3.2f, 0.6f }), 0.04f, Beard) },
                     8, 0.1f, 2);
        // At height 3.28 the braid has thinned to a radius of about 0.05, so the ring of 0.075
        // stands clear of it. Its centre follows the slant of the braid between the last two
        // points.
        shape.On("skin", "Jaw").AddOval(side({ 0.2f, 3.28f, 0.58f }), { 0.075f, 0.04f, 0.075f }, 0xC8A040);
    }
    shape.On("fur", "Jaw")
        .AddTube({ { { 0, 3.92f, 0.26f }, 0.27f, 0.2f, Beard },
                   { { 0, 3.7f, 0.38f }, 0.27f, 0.18f, Beard },
                   { { 0, 3.35f, 0.52f }, 0.2f, 0.13f, Beard },
                   { { 0, 2.95f, 0.68f }, 0.05f, 0.04f, Beard } },
                 14, 0.1f, 3);
    shape.On("fur", "Head")
        .AddTube({ Sculptor::Round({ 0, 4.36f, 0.04f }, 0.09f, Beard),
                   Sculptor::Round({ 0, 4.58f, -0.1f }, 0.1f, Beard),
                   Sculptor::Round({ 0, 4.5f, -0.42f }, 0.02f, Beard) },
                 8, 0.1f, 2);
}

// A tree, roots and all, with iron round its thick end.
void AddClub(Sculpture& shape)
{
    // All of the club lies along z at x 1.18 and height 1.5, just below the right wrist of the
    // rest pose. MakeGiant puts the bone on the same line, and the two must agree or the club
    // leaves his hand.
    const Sculptor club = shape.On("bark", "Club");
    club.AddTube({ Sculptor::Round({ 1.18f, 1.5f, -0.5f }, 0.07f, Wood),
                   Sculptor::Round({ 1.18f, 1.5f, 0 }, 0.09f, Wood),
                   Sculptor::Round({ 1.18f, 1.5f, 1 }, 0.13f, Wood),
                   Sculptor::Round({ 1.18f, 1.5f, 1.9f }, 0.25f, Wood),
                   Sculptor::Round({ 1.18f, 1.5f, 2.4f }, 0.3f, Wood),
                   Sculptor::Round({ 1.18f, 1.5f, 2.6f }, 0.2f, Wood) },
                 10, 0.12f, 3);
    // The wood is about 0.23 thick at the first band and 0.29 at the second, less than the iron's
    // middle ring of 0.33, so both bands cover it.
    for (const float z : { 1.75f, 2.25f })
    {
        shape.On("skin", "Club")
            .AddTube({ Sculptor::Round({ 1.18f, 1.5f, z - 0.08f }, 0.29f, Iron),
                       Sculptor::Round({ 1.18f, 1.5f, z }, 0.33f, Iron),
                       Sculptor::Round({ 1.18f, 1.5f, z + 0.08f }, 0.31f, Iron) },
                     12);
        for (int spike = 0; spike < 5; ++spike)
        {
            // Five spikes stand 72 degrees apart in the plane across the club. `out` has length 1,
            // so the spike starts at 0.28 from the axis, hidden under the iron, and ends at 0.28 +
            // 0.24 = 0.52.
            const Vec3 out = { std::cos(2 * Pi * spike / 5), std::sin(2 * Pi * spike / 5), 0 };
            const Vec3 root = Vec3{ 1.18f, 1.5f, z } + out * 0.28f;
            shape.On("skin", "Club").AddRod(root, root + out * 0.24f, 0.06f, 0.004f, Iron);
        }
    }
}

// The club lies on his shoulder.
BodyPose Stand(const BodyPlan& giant, float phase = 0)
{
    // Each sine makes one whole turn while the phase goes from 0 to 1, so the pose ends where it
    // began and the cycle has no jump. The added 1 and 2 keep hips, chest and head from swaying in
    // step.
    const float breath = std::sin(2 * Pi * phase);
    return BodyPose(giant)
        .Move("Hips", { 0.05f * std::sin(2 * Pi * phase + 1), -0.05f + 0.02f * breath, 0 })
        .Turn("Spine2", -2 * breath, 3 * std::sin(2 * Pi * phase + 2))
        .Turn("Head", 4 + 2 * breath, 10 * std::sin(2 * Pi * phase))
        .Turn("RightArm", -22, 0, -6)
        .Turn("RightForeArm", -112 + 3 * breath)
        .Turn("LeftArm", 4 * breath, 0, 8)
        .Turn("LeftForeArm", -18);
}

BodyPose Roar(const BodyPlan& giant, float phase)
{
    // Five shakes in a cycle, a whole number, so that the loop closes. A phase of 0.1 or 0.6 gives
    // no shake, and 0.35 gives a full one to one side; the quick roar is keyed with these three.
    const float shake = std::sin(10 * Pi * phase);
    return BodyPose(giant)
        .Move("Hips", { 0, -0.25f, 0 })
        .Turn("Spine2", -18, 3 * shake)
        .Turn("Head", -28, 5 * shake)
        .Turn("Jaw", 14)
        .Both("Arm", -30 + 3 * shake, 0, -62)
        .Both("ForeArm", -55, 0, -10);
}

// Lifts the club over his head, holds it there for a moment as a warning, and brings it down in a
// quarter of the time that he took to raise it and wait.
AnimData MakeSwingDown(const BodyPlan& giant)
{
    const BodyPose raised = BodyPose(giant)
                                .Move("Hips", { 0, 0, -0.15f })
                                .Turn("Spine", -12)
                                .Turn("Spine2", -12, 18)
                                .Turn("Head", 15)
                                .Turn("RightArm", -165, 0, -8)
                                .Turn("RightForeArm", -55)
                                .Turn("LeftArm", -60, 0, 25)
                                .Step(0, { 0, 0, 0.5f });
    // Spine and Spine2 bend him 58 degrees forward, and the head turns back by 30 so that he still
    // looks towards the blow.
    const BodyPose struck = BodyPose(giant)
                                .Move("Hips", { 0, -0.5f, 0.35f })
                                .Turn("Spine", 32)
                                .Turn("Spine2", 26, -14)
                                .Turn("Head", -30)
                                .Turn("RightArm", -78, 0, 4)
                                .Turn("RightForeArm", -8)
                                .Turn("RightHand", 62)
                                .Turn("LeftArm", 35, 0, 25)
                                .Step(0, { 0, 0, 0.8f });
    // The club lands at 1.25 of 2.4, which is 0.52 of the clip, where "AttackV" has its hit, sound
    // and shake. The first and last keys are the stand at phase 0, the pose with which the idle
    // cycle starts.
    return MakeAnim({ { 0, Stand(giant) },
                      { 0.8f, raised },
                      { 1, raised },
                      { 1.25f, struck },
                      { 1.6f, struck },
                      { 2.4f, Stand(giant) } });
}

// Swings the club level from his right to his left, with a wind-up that goes slightly further
// before it turns back.
AnimData MakeSweep(const BodyPlan& giant)
{
    // The turn is shared between hips, spine and chest as 0.3 + 0.3 + 0.4, which makes up the
    // whole of `yaw`. The head takes back 0.6 of it: at 100 degrees the chest has turned by 100
    // and the face by 40 only. `down` lowers the hips.
    const auto sweeping = [&](float yaw, float down)
    {
        return BodyPose(giant)
            .Move("Hips", { 0, -down, 0.1f })
            .Turn("Hips", 0, 0.3f * yaw)
            .Turn("Spine", 14, 0.3f * yaw)
            .Turn("Spine2", 0, 0.4f * yaw)
            .Turn("Head", -14, -0.6f * yaw)
            .Turn("RightArm", -52, 0, -22)
            .Turn("RightForeArm", -12)
            .Turn("RightHand", 72)
            .Turn("LeftArm", 10, 0, 45);
    };
    // The club crosses in front between 1 and 1.35, or 0.42 and 0.56 of the clip. Both hits of
    // "AttackH", at 0.47 and 0.54, must stay within that stretch, the right side first because the
    // swing begins there.
    return MakeAnim({ { 0, Stand(giant) },
                      { 0.8f, sweeping(95, 0.2f) },
                      { 1, sweeping(100, 0.2f) },
                      { 1.35f, sweeping(-70, 0.45f) },
                      { 1.6f, sweeping(-85, 0.4f) },
                      { 2.4f, Stand(giant) } });
}

AnimData MakeStomp(const BodyPlan& giant)
{
    // The hips go to the left, over the foot that stays on the ground, while the other is lifted
    // by 1.15. Both poses start from Stand, so the club remains on his shoulder.
    const BodyPose raised = Stand(giant)
                                .Move("Hips", { -0.3f, 0.1f, -0.1f })
                                .Turn("Hips", 0, 0, -8)
                                .Turn("Spine", -8, 0, 6)
                                .Step(1, { 0, 1.15f, 0.45f }, 10);
    // The foot comes down 0.45 ahead of its place in the rest pose, and the hips sink and follow
    // it so that his weight seems to land on it.
    const BodyPose down = Stand(giant)
                              .Move("Hips", { 0.1f, -0.4f, 0.2f })
                              .Turn("Spine", 18)
                              .Turn("Head", -12)
                              .Step(1, { 0.1f, 0, 0.45f });
    // The foot lands at 0.72 of 1.5, which is the 0.48 of the hit, sound and shake in "Stomp".
    return MakeAnim(
        { { 0, Stand(giant) }, { 0.55f, raised }, { 0.72f, down }, { 1, down }, { 1.5f, Stand(giant) } });
}

// The rock lies outside his left hand, and on it when he raises that arm to his side.
AnimData MakeThrow(const BodyPlan& giant)
{
    // No pose here turns the right arm, so the club stays on his shoulder as in Stand while the
    // left arm does the work.
    const BodyPose grasping = Stand(giant)
                                  .Move("Hips", { -0.2f, -0.85f, -0.1f })
                                  .Turn("Spine", 42, 0, -18)
                                  .Turn("Spine2", 20, 0, -14)
                                  .Turn("Head", -25)
                                  .Turn("LeftArm", -30, 0, 0)
                                  .Turn("LeftForeArm", 14);
    // The chest winds back by 28 degrees to the left and the head turns 25 against it, so he keeps
    // his eyes ahead.
    const BodyPose lifted = Stand(giant)
                                .Turn("Spine2", -10, -28, 8)
                                .Turn("Head", 0, 25)
                                .Turn("LeftArm", 0, 0, 112)
                                .Turn("LeftForeArm", 18, 0, 22);
    // Spine and chest now turn 28 + 42 = 70 degrees to the right, which swings the outstretched
    // left arm forward. The head gives back 55 of them.
    const BodyPose thrown = Stand(giant)
                                .Move("Hips", { 0, -0.15f, 0.35f })
                                .Turn("Spine", 14, 28)
                                .Turn("Spine2", 14, 42)
                                .Turn("Head", -15, -55)
                                .Turn("LeftArm", -30, 0, 96)
                                .Step(0, { 0, 0, 0.7f });
    // "Cast_Create" at 0.27 of 3 falls at 0.81, while the hand is held at the ground from 0.7 to
    // 0.9. "Cast_Release" at 0.68 falls at 2.04, just as the throw reaches its end at 2.05.
    // Shifting these keys without the markers would part the rock from the hand.
    return MakeAnim({ { 0, Stand(giant) },
                      { 0.7f, grasping },
                      { 0.9f, grasping },
                      { 1.5f, lifted },
                      { 1.8f, lifted },
                      { 2.05f, thrown },
                      { 2.3f, thrown },
                      { 3, Stand(giant) } });
}

// To that side, like a tree.
AnimData MakeFall(const BodyPlan& giant, float side)
{
    // `side` is 1 for the right and -1 for the left, and it multiplies whatever leans or moves
    // sideways, so both falls come from the same numbers.
    const BodyPose dazed = BodyPose(giant)
                               .Turn("Spine2", -10, 0, -12 * side)
                               .Turn("Head", -15, 0, -15 * side)
                               .Both("Arm", -30, 0, -50);
    // `share` is how far he has fallen. At 1 the hips have dropped by 1.4 from their height of 2,
    // moved 2 aside and rolled by 88 degrees; at 0.2 they have rolled by about 18.
    const auto toppling = [&](float share)
    {
        return BodyPose(giant)
            .Carry(1)
            .Move("Hips", Vec3{ 2 * side, -1.4f, 0 } * share)
            .Turn("Hips", 0, 0, 88 * side * share)
            .Turn("Head", 0, 0, 12 * side * share)
            .Both("Arm", -40 * (1 - share), 0, -50 + 25 * share);
    };
    // He hits the ground at 1.65 of 3, the 0.55 of the markers. Going back to 0.95 and again to 1
    // is a small bounce of about 4 degrees. The last key repeats the lying pose, so he ends on the
    // ground and not in the stand.
    return MakeAnim({ { 0, BodyPose(giant) },
                      { 0.7f, dazed },
                      { 1.2f, toppling(0.2f) },
                      { 1.65f, toppling(1) },
                      { 1.8f, toppling(0.95f) },
                      { 1.95f, toppling(1) },
                      { 3, toppling(1) } });
}

// clang-format off
EffectData MakeStompDust()
{
    EffectData dust;
    // The spread is 6 sideways and only 0.5 upwards, so the smoke rolls out along the ground.
    AddSmoke(dust, 0xB0C8BCA8).Burst(26).Life(0.8f, 1.5f).Size(0.7f, 1.1f).Grow(1.4f).Fade(0.05f, 0.3f).Soft(0.2f)
        .At({}, { 0.5f, 0.1f, 0.5f }).Velocity({ 0, 0.8f, 0 }, { 6, 0.5f, 6 }).Drag(3).With(PFX_LAYER_LOW_RESOLUTION);
    dust.AddLayer("").Mesh("fx_chip").InWorld().Burst(20).Life(0.6f, 1).Size(0.08f, 0.2f).Tumble(10)
        .Velocity({ 0, 4, 0 }, { 4, 1.5f, 4 }).Gravity(1);
    // A single quad, turned by a quarter about x to lie flat, and raised by 0.1 to keep it off the
    // ground.
    dust.AddLayer("fx_ring").As(PFX_ORIENTED_QUADS).Burst(1).Life(0.5f).Size(0.8f).Grow(14).At({ 0, 0.1f, 0 }).Turn({ Pi / 2, 0, 0 }).Colour(0x80FFE8C8).Fade(0, 0);
    return dust;
}

EffectData MakeRubble() // a rock bursts
{
    EffectData rubble;
    AddSmoke(rubble, 0xC0B8B0A8).Burst(22).Life(0.8f, 1.5f).Size(0.8f, 1.2f).Grow(1.1f).Fade(0.05f, 0.3f).Soft(0.2f)
        .Velocity({ 0, 1, 0 }, { 3, 1.5f, 3 }).Drag(2.5f).With(PFX_LAYER_LOW_RESOLUTION);
    // The chips start spread by 0.3 about the centre, well inside a rock of about 0.55, and seem
    // to come out of it.
    rubble.AddLayer("").Mesh("fx_chip").InWorld().Burst(34).Life(0.8f, 1.4f).Size(0.12f, 0.4f).Tumble(9)
        .At({}, { 0.3f, 0.3f, 0.3f }).Velocity({ 0, 4, 0 }, { 5, 3, 5 }).Gravity(1);
    return rubble;
}
// clang-format on

// What he throws, and what it leaves.
void AddRock(PackWriter& pack, LevelData& level)
{
    BodyPlan rock;
    Sculpture shape(pack, rock);
    // A plan without added bones has "Root" to hang the shape on.
    shape.On("rock", "Root").AddLump({}, { 0.55f, 0.5f, 0.6f }, 0x9A948C, 0.3f);
    shape.Write("giant_rock");
    // One key with the plan as it is: the rock has no movement of its own.
    MakeAnim({ { 0, rock } }).Write(pack, "giant_rock");
    // "SkinMesh" must be the name under which the shape was written above.
    level.Add("M08A_Giant_Rock")
        .Set("EntityType", "AnimatedObject")
        .SetText("SkinMesh", "giant_rock")
        .Set("Visible", 1.0f)
        .SetPlace({}, 0);
    MakeRubble().Write(pack, "giant_rubble");
    // Bursting in the air and on the ground look and sound alike, but are two names in the level.
    for (const char* name : { "M08A_Giant_Rock_Explode_Air", "M08A_Giant_Rock_Explode_Ground" })
        DefineBurst(level, name, "giant_rubble").Set("AudioStartEvent", "Play_Collapse");
}
}

// Order matters: the plan must have all its bones before shapes or poses use them, and the
// animations must exist before the rows that name them are written out.
void MakeGiant(PackWriter& pack, LevelData& level)
{
    BodyPlan giant = MakeBiped(Build);
    // AddClub needs this bone. No pose turns it, so the club goes rigidly with the right hand, and
    // its direction in a blow comes from the turns of arm, forearm and hand.
    giant.Bone("Club", "RightHand", { 1.18f, 1.5f, 0.1f });
    Sculpture shape(pack, giant);
    AddBody(shape);
    AddHead(shape);
    AddClub(shape);
    for (const Side& side : { Left, Right })
        AddLimbs(shape, giant, side,
                 { .m_hide = "skin", .m_skin = Skin, .m_shade = Shade, .m_arm = 0.2f, .m_leg = 0.17f });
    shape.Write("Giant");

    // Whole sine turns again, so the cycle closes. The head is 1 radian ahead of the trunk, about
    // a sixth of the cycle, which makes it loll.
    const auto dazed = [&](float phase)
    {
        return BodyPose(giant)
            .Move("Hips", { 0.12f * std::sin(2 * Pi * phase), -0.35f, 0 })
            .Turn("Spine", 16, 0, 7 * std::sin(2 * Pi * phase))
            .Turn("Head", 18, 0, 16 * std::sin(2 * Pi * phase + 1))
            .Both("Arm", -8);
    };
    // Made from the bare plan and not from Stand, because here the right arm holds the club up.
    // The trunk leans 28 degrees forward and the head lifts by 26, so he looks almost straight
    // ahead.
    const BodyPose charging = BodyPose(giant)
                                  .Turn("Spine", 20)
                                  .Turn("Spine2", 8)
                                  .Turn("Head", -26)
                                  .Turn("RightArm", -150, 0, -15)
                                  .Turn("RightForeArm", -60)
                                  .Turn("LeftArm", -20)
                                  .Turn("LeftForeArm", -60);
    // Only trunk, head and left arm react; the club stays on his shoulder.
    const BodyPose struck = Stand(giant)
                                .Turn("Spine", -14, 14)
                                .Turn("Spine2", -10)
                                .Turn("Head", -22, 12)
                                .Turn("LeftArm", -50, 0, 35);
    // The names on the left are the ones that the second column of the rows must use.
    const Animations anims = {
        { "idle", MakeCycle(4.5f, [&](float phase) { return Stand(giant, phase); }) },
        { "walk", MakeTread(giant, Stand(giant).Turn("Spine", 5), 2, 1.7f, 0.26f, 14) },
        { "charge", MakeTread(giant, charging, 5, 1, 0.5f, 12) },
        { "swing_down", MakeSwingDown(giant) },
        { "sweep", MakeSweep(giant) },
        { "stomp", MakeStomp(giant) },
        { "roar", MakeCycle(2, [&](float phase) { return Roar(giant, phase); }) },
        { "quick_roar", MakeAnim({ { 0, Stand(giant) },
                                   { 0.5f, Roar(giant, 0.1f) },
                                   { 0.9f, Roar(giant, 0.35f) },
                                   { 1.3f, Roar(giant, 0.6f) },
                                   { 2, Stand(giant) } }) },
        { "stunned", MakeCycle(2.4f, dazed) },
        { "fall_right", MakeFall(giant, 1) },
        { "fall_left", MakeFall(giant, -1) },
        { "throw", MakeThrow(giant) },
        { "get_hit", MakeAnim({ { 0, Stand(giant) }, { 0.15f, struck }, { 0.75f, Stand(giant) } }) },
    };

    // Two footfalls in a cycle, at its start and its middle, each with a shake just after it. Walk
    // and Charge share the list, so both gaits must set their feet down at these fractions.
    const std::vector<MoveMarker> tread = { { "Audio", 0, "Play_Giant_Step" },
                                            { "Camera_Shake", 0.01f, "0.35;0.25" },
                                            { "Audio", 0.5f, "Play_Giant_Step" },
                                            { "Camera_Shake", 0.51f, "0.35;0.25" } };
    // Both falls have the same markers, since MakeFall gives both the same key times. The row
    // names no state to follow, unlike the attacks, which go back to "Idle".
    const auto fall = [](const char* state, const char* anim, const char* flag) -> MoveRow
    {
        return { state,
                 anim,
                 flag,
                 true,
                 { { "Audio", 0.1f, "Play_Giant_Roar" },
                   { "MeleeAttack_Hit", 0.55f, "-1" },
                   { "Audio", 0.55f, "Play_Collapse" },
                   { "Camera_Shake", 0.55f, "2.5;0.8" },
                   { "Death_End", 0.97f } } };
    };
    // One that falls is stunned too, and does not get up.
    const std::vector<MoveRow> rows = {
        { "Idle", "idle", "bIdle" },
        { "Walk", "walk", "bWalk", false, tread },
        fall("FallRight", "fall_right", "bFallRight"),
        fall("FallLeft", "fall_left", "bFallLeft"),
        { "Charge", "charge", "bCharge", false, tread },
        { "AttackV",
          "swing_down",
          "bAttackV",
          true,
          { { "Audio", 0.05f, "Play_Giant_Grunt" },
            { "Generic_Event", 0.3f, "SignalToDodge" },
            { "HitEffect_Disable", 0.42f },
            { "MeleeAttack_Hit", 0.52f, "-1" },
            { "Audio", 0.52f, "Play_Giant_Club" },
            { "Camera_Shake", 0.52f, "1.8;0.5" },
            { "HitEffect_Enable", 0.66f } },
          "Idle" },
        { "AttackH",
          "sweep",
          "bAttackH",
          true,
          { { "Audio", 0.05f, "Play_Giant_Grunt" },
            { "Generic_Event", 0.3f, "SignalToDodge" },
            { "HitEffect_Disable", 0.42f },
            { "Audio", 0.45f, "Play_Giant_Swing" },
            { "MeleeAttack_Hit", 0.47f, "0" }, // whoever stands to his right
            { "MeleeAttack_Hit", 0.54f, "1" },
            { "HitEffect_Enable", 0.66f } },
          "Idle" },
        { "Stomp",
          "stomp",
          "bStomp",
          true,
          { { "Audio", 0.05f, "Play_Giant_Grunt" },
            { "MeleeAttack_Hit", 0.48f, "-1" },
            { "Audio", 0.48f, "Play_Collapse" },
            { "Camera_Shake", 0.48f, "2;0.6" } },
          "Idle" },
        { "Roar",
          "roar",
          "bRoar",
          false,
          { { "Audio", 0.02f, "Play_Giant_Roar" }, { "Camera_Shake", 0.05f, "0.5;1.5" } } },
        { "QuickRoar",
          "quick_roar",
          "bQuickRoar",
          true,
          { { "Audio", 0.15f, "Play_Giant_Roar" }, { "Generic_Event", 0.95f, "QuickRoarFinish" } },
          "Idle" },
        { "Throw",
          "throw",
          "bThrow",
          true,
          { { "Audio", 0.05f, "Play_Giant_Grunt" },
            { "Cast_Create", 0.27f },
            { "Audio", 0.27f, "Play_Break" },
            { "Audio", 0.62f, "Play_Giant_Swing" },
            { "Cast_Release", 0.68f } },
          "Idle" },
        { "Stunned", "stunned", "bStunned" },
        { "GetHit", "get_hit", "", true, { { "Audio", 0.05f, "Play_Giant_Grunt" } }, "Idle" },
    };
    // "bNotWalk" is not the flag of any row and comes in through this last list only.
    WriteMoves(pack, "Giant", giant.GetSkeleton(), anims, { { "GiantMoveTree", rows } }, { "bNotWalk" });

    AddRock(pack, level);
    MakeStompDust().Write(pack, "giant_stomp");
    DefineBurst(level, "VFX_Giant_Stomp", "giant_stomp");
    DefineBurst(level, "VFX_Giant_Pickup", "dust");
    DefineAttributes(level, "Giant", 3);
}

// The two effect names are those that MakeGiant defines in the level, so they must be spelled the
// same in both functions.
void DescribeGiant(LevelData&, LevelData::Node& node)
{
    node.Set("StompEffect", "VFX_Giant_Stomp")
        .Set("RockPickupEffect", "VFX_Giant_Pickup")
        .Set("RangedAttackEnabled", true)
        .Set("ConsecutiveActionsBeforeAdvance", 3);
}
