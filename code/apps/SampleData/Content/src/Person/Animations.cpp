/*
 * Makes the body animations of the sample person from hand-set poses and writes them to a pack.
 * Each group function fills its part of a map, whose keys become the resource names after person/.
 * Poses are derived from other poses, so a change to AtEase, Crouched or a named pose inside a
 * function reaches every animation built on it. Several animations begin on the pose where another
 * ends, which lets them follow each other without a jump. AddPersonAnimations writes the map, then
 * the animations of the face.
 */
#include "SampleData/Content/PersonPose.h"
#include "SampleData/Content/src/Person/Anatomy.h"

#include <map>

namespace
{
using Animations = std::map<std::string, AnimData>;

// Left is negative x. The feet are staggered in z, one 0.04 ahead and the other 0.03 behind.
const PersonPose AtEase = PersonPose().LeftFoot({ -0.13f, 0, 0.04f }).RightFoot({ 0.13f, 0, -0.03f });

void AddGaits(Animations& anims)
{
    // One setting serves three directions, with just the heading changed between the calls. A foot
    // stands for 0.42 of the cycle, so for at least 0.16 of it neither foot is down.
    Gait stepping = { .m_speed = Person::StrafeSpeed,
                      .m_frames = 18,
                      .m_stance = 0.42f,
                      .m_lift = 0.11f,
                      .m_crouch = 0.07f,
                      .m_lean = 6,
                      .m_armSwing = 14,
                      .m_elbow = 45 };
    for (const auto& [name, heading] :
         { std::pair("strafe_right", 90), { "walk_back", 180 }, { "strafe_left", 270 } })
    {
        stepping.m_heading = heading;
        anims[name] = MakeGait(stepping);
    }
    anims["walk"] = MakeGait({ .m_speed = Person::WalkSpeed, .m_frames = 28 });
    anims["run"] = MakeGait({ .m_speed = Person::RunSpeed,
                              .m_frames = 20,
                              .m_stance = 0.27f,
                              .m_lift = 0.3f,
                              .m_crouch = 0.05f,
                              .m_lean = 11,
                              .m_armSwing = 38,
                              .m_elbow = 80 });
    anims["sprint"] = MakeGait({ .m_speed = Person::SprintSpeed,
                                 .m_frames = 16,
                                 .m_stance = 0.22f,
                                 .m_lift = 0.42f,
                                 .m_crouch = 0.07f,
                                 .m_lean = 20,
                                 .m_armSwing = 55,
                                 .m_elbow = 88 });
    anims["crouch_walk"] = MakeGait({ .m_speed = Person::CrouchSpeed,
                                      .m_frames = 28,
                                      .m_crouch = 0.33f,
                                      .m_lean = 45,
                                      .m_armSwing = 12,
                                      .m_elbow = 70 });
}

// The first and last keys are the same pose, so the loop closes without a jump. The breath goes in
// for 45 percent of the time and out for 55: of 3.6 seconds, 1.62 and 1.98.
AnimData Breathe(const PersonPose& out, const PersonPose& in, float seconds)
{
    return MakeCycle({ { 0, out }, { 0.45f * seconds, in }, { seconds, out } });
}

// The head tips back against the forward bend of pelvis and chest. Crouching, cowering and getting
// up all use this pose, so a change shows in all three.
const PersonPose Crouched = PersonPose()
                                .Hips({ 0, -0.52f, -0.14f })
                                .Pelvis(25)
                                .Chest(25)
                                .Head(-35)
                                .LeftArm(45, 14, 65, 30)
                                .RightArm(40, 14, 85, 15)
                                .LeftFoot({ -0.15f, 0, 0.14f }, 0, -15)
                                .RightFoot({ 0.14f, 0, -0.2f }, 50, 15);

void AddRests(Animations& anims)
{
    anims["idle"] = Breathe(AtEase.Chest(2).Head(-1),
                            AtEase.Hips({ 0.012f, -0.01f, 0 })
                                .Pelvis(0, 0, -1)
                                .Chest(-1.5f, 2, 2)
                                .Head(1, -5)
                                .LeftArm(2, 11, 18, 10)
                                .RightArm(3, 11, 20, 10),
                            3.6f);
    anims["crouch"] = Breathe(Crouched, Crouched.Chest(21).Head(-32, 6), 3);
    const PersonPose cowering = Crouched.Head(20).LeftArm(115, 20, 120, 35).RightArm(115, 20, 120, 35);
    anims["cower"] = Breathe(cowering, cowering.Chest(29, 3), 0.6f);
    anims["cover_high"] = MakeAnim({ { 0, AtEase.Hips({ 0, -0.07f, -0.03f })
                                              .Chest(4, 15)
                                              .Head(0, 40)
                                              .LeftArm(-10, 14, 15)
                                              .RightArm(15, 8, 125, 15) } });
}

void AddSpellcasting(Animations& anims)
{
    // The wand's shoulder leads; the spread makes up for that turn, so that the wand points straight ahead.
    const PersonPose duelling = PersonPose()
                                    .Hips({ 0, -0.05f, 0 })
                                    .LeftArm(15, 16, 70, 30)
                                    .LeftFoot({ -0.15f, 0, -0.16f }, 0, -30)
                                    .RightFoot({ 0.13f, 0, 0.18f }, 0, 0);
    // Chest and arm share the elevation, 0.3 and 0.7 of it, which add up to the whole: for 45
    // degrees up, the chest bends back 13.5 and the arm goes from 76 to 107.5. The head adds half,
    // 22.5, and its yaw of 25 undoes the chest's -25.
    const auto aim = [&](float up)
    { return duelling.Chest(-0.3f * up, -25).Head(-0.5f * up, 25).RightArm(76 + 0.7f * up, 25, 14, 0, -30); };
    anims["aim_down"] = MakeAnim({ { 0, aim(-45) } });
    anims["aim"] = MakeAnim({ { 0, aim(0) } });
    anims["aim_up"] = MakeAnim({ { 0, aim(45) } });

    // Here and in the thrust, chest and head yaw by opposite amounts, so that the face stays
    // forwards while the shoulder is drawn back and then driven on.
    const PersonPose drawn =
        duelling.Hips({ 0, -0.04f, -0.05f }).Chest(-7, 15).Head(5, -15).RightArm(95, 30, 105, 0, 10);
    const PersonPose thrust = aim(0)
                                  .Hips({ 0, -0.09f, 0.08f })
                                  .Chest(9, -32)
                                  .Head(-7, 32)
                                  .RightArm(97, 32, 2, 0, -30)
                                  .LeftArm(-25, 22, 45, 20);
    // The thrust is keyed twice to hold it from 0.27 to 0.4 seconds. Both ends are the level aim,
    // so the cast can start from that pose and fall back to it.
    anims["cast"] =
        MakeAnim({ { 0, aim(0) }, { 0.13f, drawn }, { 0.27f, thrust }, { 0.4f, thrust }, { 0.67f, aim(0) } });

    const PersonPose guarded = duelling.Hips({ 0, -0.11f, -0.03f })
                                   .Chest(8)
                                   .Head(4)
                                   .RightArm(65, 12, 65, 45, 15)
                                   .LeftArm(60, 10, 60, 35, 50);
    anims["shield"] = Breathe(guarded, guarded.Chest(6, 2), 1.2f);
}

void AddMishaps(Animations& anims)
{
    const PersonPose struck = AtEase.Hips({ 0, -0.06f, -0.09f })
                                  .Pelvis(-5)
                                  .Chest(-16, 14)
                                  .Head(-14, -10)
                                  .LeftArm(35, 32, 55)
                                  .RightArm(25, 38, 45);
    const PersonPose hunched = AtEase.Hips({ 0, -0.09f, -0.07f })
                                   .Pelvis(8)
                                   .Chest(20)
                                   .Head(5)
                                   .LeftArm(22, 5, 95, 65)
                                   .RightArm(10, 14, 35);
    anims["get_hit"] = MakeAnim({ { 0, AtEase }, { 0.1f, struck }, { 0.3f, hunched }, { 0.65f, AtEase } });

    const PersonPose tripped = AtEase.Hips({ 0, -0.14f, 0.12f })
                                   .Pelvis(25, 0, 6)
                                   .Chest(20)
                                   .Head(-30)
                                   .LeftArm(70, 45, 25)
                                   .RightArm(-30, 50, 20);
    // The right foot is lifted behind at 0.2 seconds, planted ahead at 0.45 and lifted again on
    // its way back, so that it steps and does not slide. The left one keeps its place from AtEase.
    anims["stumble"] =
        MakeAnim({ { 0, AtEase },
                   { 0.2f, tripped.RightFoot({ 0.13f, 0.18f, -0.4f }, 60) },
                   { 0.45f, tripped.Hips({ 0, -0.25f, 0.18f }).RightFoot({ 0.15f, 0, 0.45f }) },
                   { 0.75f, hunched.RightFoot({ 0.13f, 0.08f, 0.2f }) },
                   { 1, AtEase } });

    const PersonPose seated = PersonPose()
                                  .Hips({ 0, -0.8f, -0.42f })
                                  .Pelvis(-35)
                                  .Chest(25)
                                  .Head(10)
                                  .LeftArm(-45, 25, 25)
                                  .RightArm(-45, 25, 25)
                                  .LeftFoot({ -0.17f, 0, 0.14f }, -15)
                                  .RightFoot({ 0.17f, 0, 0.06f }, -10);
    // The hip joint rests at 0.96, so lowering it by 0.83 leaves it 0.13 above the ground, with
    // the pelvis tipped back almost flat.
    const PersonPose lying = PersonPose()
                                 .Hips({ 0, -0.83f, -0.45f })
                                 .Pelvis(-88)
                                 .Chest(-2)
                                 .Head(-2, 25)
                                 .LeftArm(-10, 40, 12)
                                 .RightArm(-12, 62, 14, 0, -25)
                                 .LeftFoot({ -0.2f, 0, 0.41f }, -70, -25)
                                 .RightFoot({ 0.18f, 0, 0.3f }, -45, 20);
    const PersonPose flung = struck.Hips({ 0, -0.3f, -0.32f })
                                 .Pelvis(-45)
                                 .Chest(10)
                                 .LeftArm(80, 40, 30)
                                 .RightArm(70, 45, 30)
                                 .LeftFoot({ -0.15f, 0.25f, 0.3f }, -40);
    // Chest and head are still bent up at 0.53 seconds and settle by 0.8. The last pose is the one
    // where get_up begins; the death ends on it too.
    anims["knock_down"] = MakeAnim({ { 0, AtEase },
                                     { 0.1f, struck },
                                     { 0.3f, flung },
                                     { 0.53f, lying.Chest(18).Head(20) },
                                     { 0.8f, lying } });
    anims["get_up"] = MakeAnim({ { 0, lying }, { 0.4f, seated }, { 0.8f, Crouched }, { 1.3f, AtEase } });
    const PersonPose sagging = hunched.Hips({ 0.03f, -0.4f, -0.2f }).Chest(25, 10, 8).Head(25);
    anims["die"] = MakeAnim({ { 0, AtEase },
                              { 0.13f, struck },
                              { 0.5f, hunched },
                              { 0.9f, sagging },
                              { 1.15f, seated },
                              { 1.5f, lying } });
}

void AddGestures(Animations& anims)
{
    const PersonPose reaching = AtEase.Hips({ 0, -0.47f, -0.17f })
                                    .Pelvis(45)
                                    .Chest(35, 20)
                                    .Head(-15)
                                    .LeftArm(90, 8, 5)
                                    .RightArm(25, 22, 70);
    const PersonPose holding = AtEase.Head(18, -12).LeftArm(22, 6, 95, 25);
    anims["pick_up"] = MakeAnim(
        { { 0, AtEase }, { 0.5f, reaching }, { 0.6f, reaching }, { 1, holding }, { 1.25f, AtEase } });

    // The wave holds the arm up and changes one angle, between -35 and 15 degrees every 0.25
    // seconds. It starts and ends at ease, so the Talk state can loop it.
    const auto raised = [](float inwards) { return AtEase.Chest(0, 0, 4).LeftArm(110, 35, 65, inwards); };
    anims["wave"] = MakeAnim({ { 0, AtEase },
                               { 0.35f, raised(-35) },
                               { 0.6f, raised(15) },
                               { 0.85f, raised(-35) },
                               { 1.1f, raised(15) },
                               { 1.5f, AtEase } });

    const auto look = [](float pitch, float yaw) {
        // Just the head is set, on a plain PersonPose, so the stance of AtEase is no part of the
        // layer. A yaw turns right, hence -65 for left; a pitch bends forwards, hence 35 for down.
        return MakeAdditive(MakeAnim({ { 0, PersonPose().Head(pitch, yaw) } }));
    };
    anims["look_left_add"] = look(0, -65);
    anims["look_ahead_add"] = look(0, 0);
    anims["look_right_add"] = look(0, 65);
    anims["look_down_add"] = look(35, 0);
    anims["look_up_add"] = look(-35, 0);
}

// The groups do not read each other's entries, so their order is free. A name used twice would
// keep just the later animation.
Animations MakeAnimations()
{
    Animations anims;
    AddGaits(anims);
    AddRests(anims);
    AddSpellcasting(anims);
    AddMishaps(anims);
    AddGestures(anims);
    return anims;
}
}

void AddPersonAnimations(PackWriter& pack, const AnimStream& stream)
{
    // Built on the first call and kept for further packs. The names matter elsewhere: AddPerson
    // looks for person/idle to tell whether a pack has these, and the move tree plays several by
    // name.
    static const Animations anims = MakeAnimations();
    for (const auto& [name, anim] : anims)
        anim.Write(pack, "person/" + name, stream);
    Anatomy::AddFaceAnimations(pack, stream);
}
