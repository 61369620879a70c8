/*
 * Builds a small winged creature wholly in code and files it under "Pixlet". One BodyPlan is the
 * base for the rest: the skin is sculpted over its bones, and the animations are poses of the same
 * bones, so a bone's name must agree in all three places. The animations share a hover with
 * beating wings, to which small functions add their own movement. MakePixlet then ties them to a
 * move tree by name, and adds effects and attributes to the level.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
constexpr std::uint32_t Skin = 0x6A8A3A;
constexpr std::uint32_t Pale = 0xB8C070;
constexpr std::uint32_t Dark = 0x2A3A18;
constexpr std::uint32_t Lantern = 0xFFC040; // its belly glows
constexpr std::uint32_t Wing = 0xE0C8A0;

// Places are those in the resting body, not offsets from the parent: the forearm is at height
// 0.185 and its parent, the arm, at 0.235. A Side serves twice, as the prefix of a bone's name and
// as the function that puts a place on that side.
BodyPlan MakePlan()
{
    BodyPlan imp;
    imp.Bone("Body", "Root", { 0, 0.2f, 0 });
    imp.Bone("Belly", "Body", { 0, 0.17f, -0.01f });
    imp.Bone("Head", "Body", { 0, 0.26f, 0.015f });
    imp.Bone("Jaw", "Head", { 0, 0.275f, 0.02f });
    for (const Side& side : { Left, Right })
    {
        imp.Bone(side + "Ear", "Head", side({ 0.055f, 0.33f, 0 }));
        imp.Bone(side + "Arm", "Body", side({ 0.04f, 0.235f, 0.01f }));
        imp.Bone(side + "ForeArm", side + "Arm", side({ 0.075f, 0.185f, 0.02f }));
        imp.Bone(side + "Leg", "Belly", side({ 0.025f, 0.12f, 0 }));
        imp.Bone(side + "Shin", side + "Leg", side({ 0.035f, 0.06f, 0.025f }));
        imp.Bone(side + "Wing", "Body", side({ 0.02f, 0.24f, -0.04f }));
        imp.Bone(side + "HindWing", "Body", side({ 0.02f, 0.21f, -0.04f }));
    }
    return imp;
}

void AddBody(Sculpture& shape)
{
    // A skin laid along several bones bends with them, while parts put on a single bone stay
    // stiff. The lantern is of the second sort and swings as one piece with "Belly".
    shape.Along("skin", { "Belly", "Body", "Head" }, 0.02f)
        .AddTube({ { { 0, 0.13f, 0 }, 0.02f, 0.02f, Skin },
                   { { 0, 0.17f, 0 }, 0.034f, 0.03f, Skin },
                   { { 0, 0.22f, 0 }, 0.04f, 0.032f, Skin },
                   { { 0, 0.26f, 0.01f }, 0.018f, 0.018f, Skin },
                   { { 0, 0.29f, 0.015f }, 0.02f, 0.02f, Skin } },
                 10);
    shape.On("glow", "Belly")
        .AddTube({ { { 0, 0.165f, -0.015f }, 0.02f, 0.018f, 0xA06010 },
                   { { 0, 0.13f, -0.045f }, 0.042f, 0.04f, Lantern },
                   { { 0, 0.08f, -0.07f }, 0.038f, 0.036f, Lantern },
                   { { 0, 0.035f, -0.08f }, 0.008f, 0.008f, 0xA06010 } },
                 10);

    const Sculptor head = shape.On("skin", "Head");
    head.AddOval({ 0, 0.335f, 0.015f }, { 0.072f, 0.06f, 0.062f }, Skin);
    head.AddOval({ 0, 0.3f, 0.05f }, { 0.045f, 0.022f, 0.03f }, Dark); // behind its teeth
    shape.On("skin", "Jaw").AddOval({ 0, 0.282f, 0.035f }, { 0.05f, 0.02f, 0.045f }, Skin);
    // Five teeth above and five below, 0.016 apart. The lower ones are shifted by 0.008, half that
    // step, so they stand in the gaps of the upper ones: those reach down to 0.296 and these up to
    // 0.304. They hang on "Jaw" and so part from the upper row when it opens. z falls from 0.081
    // in the middle to 0.0778 at x = 0.032, which rounds the row.
    for (int tooth = -2; tooth <= 2; ++tooth)
    {
        const float x = 0.016f * tooth;
        const float z = 0.081f - 0.1f * std::fabs(x);
        head.AddRod({ x, 0.314f, z }, { x, 0.296f, z + 0.003f }, 0.0055f, 0.0005f, 0xF0E8D0);
        shape.On("skin", "Jaw")
            .AddRod({ x + 0.008f, 0.288f, z }, { x + 0.008f, 0.304f, z + 0.003f }, 0.005f, 0.0005f, 0xF0E8D0);
    }
    for (const Side& side : { Left, Right })
    {
        shape.On("glow", "Head")
            .AddOval(side({ 0.031f, 0.347f, 0.062f }), { 0.019f, 0.021f, 0.014f }, 0xFFF0A0);
        // The pupil lies a little ahead of the glowing eye, at z 0.075 against 0.062, or it would
        // vanish inside it.
        head.AddOval(side({ 0.028f, 0.347f, 0.075f }), { 0.006f, 0.012f, 0.003f }, 0x101008);
        shape.On("wing", side + "Ear")
            .AddLeaf(side({ 0.05f, 0.34f, 0 }), side({ 0.2f, 0.42f, -0.05f }), { 0.004f, 0.034f, 0.012f },
                     Skin, Pale);
    }
}

void AddLimbs(Sculpture& shape, const Side& side)
{
    // A round section of a limb, given for one side and put on the side in question, so that both
    // sides share the same numbers.
    const auto cut = [&](const Vec3& place, float thickness) -> Sculptor::Section {
        return { side(place), thickness, thickness, Skin };
    };
    shape.Along("skin", { side + "Arm", side + "ForeArm" }, 0.01f)
        .AddTube({ cut({ 0.035f, 0.235f, 0.01f }, 0.011f), cut({ 0.075f, 0.185f, 0.02f }, 0.009f),
                   cut({ 0.08f, 0.13f, 0.06f }, 0.007f), cut({ 0.08f, 0.115f, 0.07f }, 0.014f) },
                 6);
    shape.Along("skin", { side + "Leg", side + "Shin" }, 0.01f)
        .AddTube({ cut({ 0.02f, 0.13f, 0 }, 0.013f), cut({ 0.035f, 0.06f, 0.025f }, 0.009f),
                   cut({ 0.035f, 0, 0 }, 0.007f), cut({ 0.035f, -0.02f, 0.035f }, 0.008f) },
                 6);
    shape.On("wing", side + "Wing")
        .AddLeaf(side({ 0.015f, 0.24f, -0.04f }), side({ 0.34f, 0.4f, -0.12f }), { 0.02f, -0.055f, 0.01f },
                 Wing, 0xFFE8C0);
    shape.On("wing", side + "HindWing")
        .AddLeaf(side({ 0.015f, 0.21f, -0.04f }), side({ 0.27f, 0.17f, -0.14f }), { 0.005f, -0.045f, 0.01f },
                 Wing, 0xFFE8C0);
}

constexpr int BeatFrames = 4; // of its wings

// The pose at a moment, before any animation adds its own. The wings follow a sine that takes
// BeatFrames frames for a round, so at frames 0 to 3 it is 0, 1, 0 and -1. Front and hind wings
// get opposite signs and beat against each other. The head turns back by 0.8 of the pitch to keep
// looking ahead: at a pitch of 62 it turns by -49.6, which leaves it 12.4 from level.
BodyPose Hover(const BodyPlan& imp, float seconds, float pitch)
{
    const float beat = std::sin(2 * Pi * seconds * FramesPerSecond / BeatFrames);
    const float sway = std::sin(4 * seconds);
    return BodyPose(imp)
        .Turn("Body", pitch)
        .Turn("Head", -0.8f * pitch)
        .Both("Wing", 0, 10 * beat, -38 * beat)
        .Both("HindWing", 0, -10 * beat, 32 * beat)
        .Both("Ear", 0, 0, 8 * sway)
        .Both("Arm", -25 + 8 * sway)
        .Both("ForeArm", -30)
        .Both("Leg", 10 + 8 * sway, 0, -6)
        .Both("Shin", 25)
        .Turn("Belly", -8 * sway);
}

// Whole beats long; `getPose` gets the phase and what its wings do meanwhile.
AnimData MakeBeats(const BodyPlan& imp, int beats, float pitch,
                   const std::function<BodyPose(float phase, const BodyPose& hovering)>& getPose)
{
    // The length follows from the beats, so 12 of them take 48 frames. As the phase is turned back
    // into seconds for Hover, the wings beat equally fast in a short animation and a long one, and
    // a whole number of beats brings them back to where they began.
    const float seconds = beats * BeatFrames / FramesPerSecond;
    return MakeCycle(seconds,
                     [&](float phase) { return getPose(phase, Hover(imp, phase * seconds, pitch)); });
}

// Leans the hover to one side, for 4 beats or 16 frames. The head makes up for 0.7 of the roll:
// with 38 it turns back by 26.6. A roll of 0 leaves just the pitch, as "drift_back" uses it.
AnimData MakeDrift(const BodyPlan& imp, float pitch, float roll)
{
    return MakeBeats(
        imp, 4, pitch,
        [roll](float, const BodyPose& pose)
        { return pose.Turn("Body", 0, 0, roll).Turn("Head", 0, 0, -0.7f * roll).Both("Leg", 20); });
}

AnimData MakeBite(const BodyPlan& imp)
{
    return MakeBeats(imp, 6, 5,
                     [](float phase, const BodyPose& pose)
                     {
                         // The ramps with their limits swapped fall instead of rising. So `back`
                         // grows until 0.3 and is gone at 0.5, while `lunge` grows from 0.35 to
                         // 0.5, holds until 0.65 and is gone at 1. Both are 0 at either end of the
                         // cycle, where the body is thus in the plain hover.
                         const float back = SmoothRamp(phase, 0, 0.3f) * SmoothRamp(phase, 0.5f, 0.3f);
                         const float lunge = SmoothRamp(phase, 0.35f, 0.5f) * SmoothRamp(phase, 1, 0.65f);
                         return pose.Move("Body", { 0, 0.04f * back, 0.22f * lunge - 0.09f * back })
                             .Turn("Body", 45 * lunge - 30 * back)
                             .Turn("Head", 30 * back - 30 * lunge)
                             .Turn("Jaw", 48 * std::max(back, lunge) * (phase < 0.5f))
                             .Both("Arm", -70 * lunge - 40 * back);
                     });
}

// clang-format off
EffectData MakeMotes(std::uint32_t colour, float rate)
{
    EffectData motes;
    motes.AddLayer("fx_spark").InWorld().Rate(rate).Life(0.5f, 0.9f).Size(0.012f, 0.022f).At({ 0, 0.2f, 0 }, { 0.08f, 0.1f, 0.08f })
        .Velocity({ 0, -0.15f, 0 }, { 0.15f, 0.1f, 0.15f }).Colour(colour).Fade(0.1f, 0.4f).Bright(1);
    // The light takes a colour without the top byte: 0xFFFFD060 becomes 0xFFD060.
    motes.AddLight(colour & 0xFFFFFF, 0.6f, 1.5f);
    return motes;
}

// `speed` sets the size of the whole pop, not just how fast the sparks fly. With 1.5 the puffs
// scatter at 0.6 and the glow is 0.75 wide; with 4 they get 1.6 and 2.
EffectData MakePop(std::uint32_t colour, float speed)
{
    EffectData pop;
    AddSparks(pop).Burst(24).Life(0.2f, 0.5f).At({ 0, 0.2f, 0 }).Scatter(speed).Drag(2);
    pop.AddLayer("fx_puffs").InWorld().Flipbook(2, 2).Burst(8).Life(0.3f, 0.6f).Size(0.15f, 0.25f).Grow(0.6f).Spin(3)
        .At({ 0, 0.2f, 0 }).Scatter(0.4f * speed).Drag(3).Colour(colour).Fade(0, 0.2f);
    pop.AddLayer("fx_glow").Burst(1).Life(0.25f).Size(0.5f * speed).At({ 0, 0.2f, 0 }).Colour(colour).Fade(0, 0)
        .Light(PFX_LIGHT_OF_PARTICLE, colour & 0xFFFFFF, 1.2f, 1.5f);
    return pop;
}
// clang-format on
}

void MakePixlet(PackWriter& pack, LevelData& level)
{
    const BodyPlan imp = MakePlan();
    Sculpture shape(pack, imp);
    AddBody(shape);
    for (const Side& side : { Left, Right })
        AddLimbs(shape, side);
    shape.Write("Pixlet");

    const auto hover = [](float, const BodyPose& pose) { return pose; };
    // Pitch follows a cosine and roll a sine, so the body circles instead of rocking on one line,
    // once in each cycle. On the pitch of 20 that "reel" is made with, it goes from 6 to 34.
    const auto reel = [](float phase, const BodyPose& pose)
    {
        return pose.Turn("Body", 14 * std::cos(2 * Pi * phase), 0, 22 * std::sin(2 * Pi * phase))
            .Turn("Head", 20, 0, 15 * std::sin(2 * Pi * phase + 1))
            .Both("Ear", 0, 0, 35);
    };
    // Two full turns, so that the end of the cycle faces the same way as its start.
    const auto spin = [](float phase, const BodyPose& pose) {
        return pose.Turn("Body", 0, 720 * phase)
            .Turn("Head", 30)
            .Both("Arm", 0, 0, -70)
            .Both("Ear", 0, 0, 40);
    };
    // The same animation stands at both ends of the blend, so a direction that passes from the
    // highest value to the lowest goes on without a jump.
    const auto makeDrifts = [](const char* parameter, const char* first, const char* opposite) {
        return MoveNode::Blend(parameter, { first, "drift_right", opposite, "drift_left", first });
    };
    // "Idle" has to stay the first row: the held rows below name none to follow them, and so they
    // give way to the first.
    MoveLayer moves = { "PixletMoveTree",
                        { { "Idle",
                            MoveNode::Blend("Pixletbane", { "idle", "reel" }),
                            "bIdle",
                            false,
                            { { "Audio", 0.1f, "Play_Pixlet_Buzz" } } },
                          { "Strafe", makeDrifts("Strafe", "idle", "idle"), "bStrafe" },
                          { "Flying", "fly", "bFlying", false, { { "Audio", 0.1f, "Play_Pixlet_Buzz" } } },
                          { "Stunned", "spin", "", true, { { "PixletStun_End", 0.95f } }, "Idle" } } };
    // Both are cycles, so as long as the flag is up they go round again, and their last marker
    // comes again in each round.
    moves.m_heldRows = {
        { "Attack",
          "bite",
          "bAttack",
          false,
          { { "Audio", 0.1f, "Play_Pixlet_Giggle" },
            { "Audio", 0.5f, "Play_Pixlet_Bite" },
            { "PixletAttack_End", 0.95f } } },
        { "LongStrafe",
          makeDrifts("LongStrafe", "fly", "drift_back"),
          "bLongStrafe",
          false,
          { { "PixletLongStrafe", 0.95f } } },
    };
    // The names here must be those that the rows use, and "Pixlet" the one that the shape was
    // written under, where the skeleton is looked for. "idle" and "fly" are the same plain hover,
    // apart from their length and a pitch of 8 against 62.
    WriteMoves(pack, "Pixlet", imp.GetSkeleton(),
               { { "idle", MakeBeats(imp, 12, 8, hover) },
                 { "reel", MakeBeats(imp, 12, 20, reel) },
                 { "fly", MakeBeats(imp, 4, 62, hover) },
                 { "drift_left", MakeDrift(imp, 10, -38) },
                 { "drift_right", MakeDrift(imp, 10, 38) },
                 { "drift_back", MakeDrift(imp, -25, 0) },
                 { "bite", MakeBite(imp) },
                 { "spin", MakeBeats(imp, 9, 0, spin) } },
               { moves }, { "LocoLayerWeight", "Stun", "bStunned" });

    MakeMotes(0xFFFFD060, 10).Write(pack, "pixlet_motes");
    MakeMotes(0xFF80FF60, 60).Write(pack, "pixlet_bane");
    MakePop(0x90FFE090, 1.5f).Write(pack, "pixlet_emerge");
    MakePop(0xC0FFA040, 4).Write(pack, "pixlet_burst");
    // The second name is the one that the effect was written to the pack under; several level
    // names could share it.
    DefineEffect(level, "VFX_Pixlet_Idle", "pixlet_motes");
    DefineEffect(level, "VFX_Pixlet_GetHit", "pixlet_bane");
    DefineBurst(level, "VFX_Pixlet_Emerge", "pixlet_emerge").Set("AudioStartEvent", "Play_Pixlet_Giggle");
    DefineBurst(level, "VFX_Pixlet_Dead", "pixlet_burst").Set("AudioStartEvent", "Play_Pixlet_Burst");
    // The target volume is half the default of 1, as the creature is small.
    DefineAttributes(level, "Pixlet", 0.5f)
        .Set("Health", 20.0f)
        .Set("AttackDamage", 6.0f)
        .Set("DeathDamage", 10.0f)
        .Set("AcquireTargetDist", 20.0f)
        .Set("KeepTargetDist", 30.0f)
        .Set("ChanceOfAttack", 30.0f)
        .Set("XpKill", 5.0f);
}
