/*
 * Builds a boss's animations from keyed poses and writes them to a pack under names that begin
 * with "villain/". Two base poses feed nearly everything: a variant takes a copy of one, replaces
 * a few body parts and keeps the rest. Lists of timed poses then become animations, played once or
 * as cycles, while the gaits are generated and, for casting on the move, get their upper body from
 * a keyed animation. The key times matter beyond their looks, because the move trees send their
 * events at fixed fractions of an animation's length. Whoever moves a key or changes a length must
 * check those fractions too.
 */
#include "SampleData/Content/src/Figures/VillainAnimations.h"

#include "SampleData/Content/Person.h"
#include "SampleData/Content/PersonPose.h"

namespace
{
// Upright, the chin raised, the free hand on his back.
const PersonPose Proud = PersonPose()
                             .Hips({ 0, -0.02f, 0 })
                             .Chest(-4, 4)
                             .Head(-3, -4)
                             .LeftArm(-24, 12, 84, 50)
                             .RightArm(16, 16, 36, 10)
                             .LeftFoot({ -0.14f, 0, -0.04f }, 0, -20)
                             .RightFoot({ 0.14f, 0, 0.05f }, 0, 12);
// The turns of pelvis, chest and head cancel out: -22 - 12 + 34 = 0, so the body stands sideways
// while the face stays to the front. Variants that turn the chest turn the head back by about as
// much. The casts end on this pose and "ready" begins on it, so one can follow the other without a
// jump.
const PersonPose Poised = PersonPose()
                              .Hips({ 0, -0.08f, 0 })
                              .Pelvis(2, -22)
                              .Chest(2, -12)
                              .Head(-4, 34)
                              .LeftArm(-20, 26, 70, 14)
                              .RightArm(70, 32, 24, 0, -24)
                              .LeftFoot({ -0.15f, 0, -0.2f }, 0, -45)
                              .RightFoot({ 0.13f, 0, 0.18f }, 0, 0);

// Holds only the pack it writes to. Write() runs the groups one after the other, and what they
// make leaves through Add().
class Animator
{
public:
    explicit Animator(PackWriter& pack) : m_pack(pack) {}
    void Write() const;

private:
    // The one place where the prefix is put before a name. Callers pass the bare name, while the
    // move trees ask for the full one, such as "villain/cast_1".
    void Add(const char* name, const AnimData& anim) const
    {
        anim.Write(m_pack, std::string("villain/") + name);
    }
    void Once(const char* name, const std::vector<PoseKey>& keys) const { Add(name, MakeAnim(keys)); }
    // The keys passed here begin and end on the same pose, so that a new round starts where the
    // last one stopped. Keep the two equal when changing either.
    void Cycle(const char* name, const std::vector<PoseKey>& keys) const { Add(name, MakeCycle(keys)); }

    void AddCasts() const;
    void AddRunningCasts() const;
    void AddTaunts() const;
    void AddSteps() const;
    void AddDuel() const;

    // A reference, not a copy: the pack has to outlive the animator, which here lasts for one call
    // of Write().
    PackWriter& m_pack;
};

void Animator::AddCasts() const
{
    Cycle("ready",
          { { 0, Poised }, { 0.8f, Poised.Hips({ 0, -0.095f, 0 }).Chest(4, -10) }, { 1.8f, Poised } });
    // The end of a cast, the weight forward and the arm out. Chest and head still turn by 22
    // together (-20 + 42), as in the pose it comes from, so the look stays on the target.
    const PersonPose thrust =
        Poised.Hips({ 0, -0.12f, 0.08f }).Chest(10, -20).Head(-10, 42).RightArm(86, 40, 4, 0, -30);
    const PersonPose drawn = Poised.Hips({ 0, -0.06f, -0.06f }).Chest(-8, 22).Head(2, 2);
    // The pose stands twice, at 0.45 and 0.65, to hold the arm out; with one key he would start to
    // sink back at once. The length is 1, and the events at the phases 0.28 and 0.44 come just
    // before the drawn pose at 0.3 and the thrust at 0.45.
    Once("cast_1", { { 0, Poised },
                     { 0.3f, drawn.RightArm(90, 40, 110, 0, 10) },
                     { 0.45f, thrust },
                     { 0.65f, thrust },
                     { 1, Poised } });
    Once("cast_2", { { 0, Poised },
                     { 0.3f, drawn.RightArm(60, 95, 40, -20, 10) },
                     { 0.45f, thrust.Chest(8, -34).Head(-8, 54) },
                     { 0.65f, thrust },
                     { 1, Poised } });
    Once("cast_3", { { 0, Poised },
                     { 0.3f, drawn.Chest(0, -30).Head(0, 54).RightArm(60, -20, 70, 40, 10) },
                     { 0.45f, thrust.Chest(6, 0).Head(-6, 24).RightArm(84, 70, 6, 0, -30) },
                     { 0.65f, thrust },
                     { 1, Poised } });
    // From his left to his right, a bolt at each step.
    const auto swept = [&](float yaw)
    {
        // Whatever yaw is, chest and head add up to (yaw - 22) + (44 - yaw) = 22. For -45 that is
        // -67 and 89, for 45 it is 23 and -1: the body and the arm sweep across while the face
        // keeps its direction.
        return Poised.Hips({ 0, -0.13f, 0.04f })
            .Chest(8, yaw - 22)
            .Head(-8, 44 - yaw)
            .RightArm(84, 36, 6, 0, -30);
    };
    // The five shots of the spread attack sit at the phases 0.3 to 0.74. With a length of 1.7 that
    // is 0.51 to 1.26, inside the turn between the keys at 0.5 and 1.3. Other key times would let
    // shots go before or after the sweep.
    Once("sweep", { { 0, Poised },
                    { 0.35f, swept(-45).RightArm(60, -10, 60, 30) },
                    { 0.5f, swept(-35) },
                    { 1.3f, swept(45) },
                    { 1.7f, Poised } });
    // Three thrusts at 0.4, 0.7 and 1 out of 1.4. The matching events at 0.28, 0.49 and 0.71 fall
    // at about 0.39, 0.69 and 0.99, each as the arm is nearly out. Only the arm differs between
    // the three times he draws back.
    Once("volley", { { 0, Poised },
                     { 0.25f, drawn.RightArm(96, 40, 100, 0, 10) },
                     { 0.4f, thrust },
                     { 0.55f, drawn.RightArm(60, 70, 60, 0, 10) },
                     { 0.7f, thrust },
                     { 0.85f, drawn.RightArm(120, 30, 80, 0, 20) },
                     { 1, thrust },
                     { 1.4f, Poised } });
    // A flask from the belt, overarm.
    const PersonPose reaching = Poised.Chest(6, 6).Head(4, 8).LeftArm(10, 10, 90, 50);
    // The left arm throws, as the right one holds the wand. The shot at phase 0.54 of 1.35 comes
    // at about 0.73, just before the arm is stretched out at 0.75.
    Once("throw",
         { { 0, Poised },
           { 0.3f, reaching },
           { 0.6f, Poised.Hips({ 0, -0.1f, -0.1f }).Chest(-14, -34).Head(0, 52).LeftArm(150, 30, 90, 0, 20) },
           { 0.75f, Poised.Hips({ 0, -0.14f, 0.1f }).Chest(22, 26).Head(-16, 0).LeftArm(84, 6, 6) },
           { 0.95f, Poised.Chest(16, 20).LeftArm(50, 4, 10) },
           { 1.35f, Poised } });
    // Both hands throw the foe back.
    const PersonPose gathered = Poised.Hips({ 0, -0.14f, -0.1f })
                                    .Chest(-6, 16)
                                    .Head(4, 8)
                                    .LeftArm(50, 20, 120, 30, 40)
                                    .RightArm(50, 20, 120, 30, 20);
    const PersonPose pushed = Poised.Hips({ 0, -0.16f, 0.14f })
                                  .Chest(16, 18)
                                  .Head(-14, 6)
                                  .LeftArm(92, 4, 4, 0, 60)
                                  .RightArm(92, 4, 4, 0, -20);
    Once("repel",
         { { 0, Poised }, { 0.45f, gathered }, { 0.6f, pushed }, { 0.9f, pushed }, { 1.25f, Poised } });
    // The same poses as the slow one in 0.8 instead of 1.25. The push does not come at the same
    // fraction, 0.32 / 0.8 = 0.4 against 0.6 / 1.25 = 0.48, which is why the two need different
    // event phases.
    Once("repel_fast",
         { { 0, Poised }, { 0.2f, gathered }, { 0.32f, pushed }, { 0.55f, pushed }, { 0.8f, Poised } });
    // Starts with the arm still raised, not on the usual pose, since it follows a held shield. It
    // ends on the usual one, from which "ready" goes on.
    Once("lower",
         { { 0, Poised.Hips({ 0, -0.15f, -0.03f }).RightArm(72, 10, 72, 42, 18) }, { 0.35f, Poised } });
    Once("flick", { { 0, Poised },
                    { 0.2f, Poised.RightArm(100, 60, 60, 0, 30) },
                    { 0.32f, thrust },
                    { 0.7f, Poised } });

    const PersonPose open = Poised.Hips({ 0, -0.08f, -0.04f })
                                .Chest(-12, 24)
                                .Head(-4, 2)
                                .LeftArm(60, 74, 24, -20, 30)
                                .RightArm(60, 78, 24, -20, 10);
    Cycle("absorb", { { 0, open },
                      { 0.3f, open.Chest(-8, 20).LeftArm(66, 60, 36, -10, 30).RightArm(66, 62, 36, -10, 10) },
                      { 0.6f, open } });
    const PersonPose full =
        open.Hips({ 0, -0.12f, 0 }).Chest(8, 22).LeftArm(70, 26, 80, 10, 40).RightArm(70, 26, 80, 10, 10);
    // A tremble: within 0.18 the chest shifts by one degree either way, and first the left arm,
    // then the right one, jerks by a few degrees. It is played over the upper body by a layer of
    // its own.
    Cycle("absorb_full", { { 0, full },
                           { 0.06f, full.Chest(9, 23).LeftArm(73, 28, 78, 10, 42) },
                           { 0.12f, full.Chest(7, 21).RightArm(73, 28, 78, 10, 12) },
                           { 0.18f, full } });
    // Swings between two guards and does not pass through the resting pose, so that a new round
    // goes straight on with the next parry.
    Cycle("parry", { { 0, Poised.RightArm(70, 66, 50, -10, 20) },
                     { 0.17f, Poised.Chest(4, -26).Head(-4, 46).RightArm(76, -4, 60, 30, 10) },
                     { 0.34f, Poised.RightArm(70, 66, 50, -10, 20) } });
}

// The legs run on, whatever the wand does.
void Animator::AddRunningCasts() const
{
    // One weight for each bone, read with the same index as the bones of a frame. Bones above 0
    // are taken from the cast, the others stay with the gait.
    const std::vector<float> isAbove = GetPersonSkeleton().GetMask("Spine");
    const PersonPose aimed =
        PersonPose().Chest(0, -34).Head(0, 34).RightArm(80, 34, 8, 0, -30).LeftArm(-20, 24, 70, 10);
    // Begins and ends on the same pose although it is played once: it is laid over gaits that
    // repeat, and a different end would make the arms jump at the seam.
    const AnimData arms = MakeAnim({ { 0, aimed },
                                     { 0.22f, aimed.Chest(-6, 4).Head(0, -2).RightArm(88, 50, 100, 0, 10) },
                                     { 0.36f, aimed.Chest(8, -40).Head(-4, 40) },
                                     { 0.6f, aimed } });
    // Stretches the arms over the whole gait, whatever the two lengths. With 10 arm frames and 20
    // gait frames, frame 7 takes 7 * 10 / 20 = 3. Multiplying first matters, as these are whole
    // numbers; and since frame stays below the gait's count, the index stays below that of the
    // arms.
    const auto add = [&](const char* name, const Gait& gait)
    {
        AnimData anim = MakeGait(gait);
        for (std::size_t frame = 0; frame < anim.m_frames.size(); ++frame)
            for (std::size_t bone = 0; bone < anim.m_frames[frame].size(); ++bone)
                if (isAbove[bone] > 0)
                    anim.m_frames[frame][bone] =
                        arms.m_frames[frame * arms.m_frames.size() / anim.m_frames.size()][bone];
        Add(name, anim);
    };
    add("run_cast", { .m_speed = Person::RunSpeed,
                      .m_frames = 20,
                      .m_stance = 0.27f,
                      .m_lift = 0.28f,
                      .m_crouch = 0.06f,
                      .m_lean = 10 });
    add("walk_cast", { .m_speed = Person::WalkSpeed, .m_frames = 28, .m_crouch = 0.04f, .m_lean = 4 });
}

void Animator::AddTaunts() const
{
    Cycle("stand", { { 0, Proud },
                     { 1.6f, Proud.Hips({ 0.01f, -0.024f, 0 }).Chest(-6, 8).Head(-1, -14) },
                     { 3.6f, Proud } });
    const PersonPose wide = Proud.Chest(-14).Head(-14).LeftArm(34, 66, 30, -30, 20).RightArm(34, 66, 30, -30);
    Cycle("taunt_arms", { { 0, Proud },
                          { 0.6f, wide },
                          { 1.1f, wide.Chest(-10, 8).Head(-10, 10) },
                          { 1.6f, wide.Chest(-14, -8).Head(-14, -10) },
                          { 2.4f, Proud } });
    // Only the bend of the hand changes from call to call. The keys switch it between -30 and 60
    // every 0.25, and the rest of the body stays still.
    const auto beckon = [](float hand)
    { return Proud.Chest(-2, 20).Head(4, -18).LeftArm(66, 10, 60, -10, hand); };
    Cycle("taunt_beckon", { { 0, Proud },
                            { 0.5f, beckon(-30) },
                            { 0.75f, beckon(60) },
                            { 1, beckon(-30) },
                            { 1.25f, beckon(60) },
                            { 1.5f, beckon(-30) },
                            { 2.1f, Proud } });
    // The chest's -26 is undone by the head's 26, so what is left is the argument alone: he shakes
    // his head by 14 to either side of the front while the arm keeps pointing.
    const auto point = [](float head)
    { return Proud.Chest(-2, -26).Head(-2, 26 + head).RightArm(82, 28, 4, 0, -30); };
    Cycle("taunt_point", { { 0, Proud },
                           { 0.5f, point(0) },
                           { 0.8f, point(-14) },
                           { 1.1f, point(14) },
                           { 1.4f, point(-14) },
                           { 1.8f, point(0) },
                           { 2.3f, Proud } });
    const PersonPose lips = Proud.Chest(4, 6).Head(10, -6).LeftArm(70, 6, 134, 30, 10);
    Cycle("kiss", { { 0, Proud },
                    { 0.5f, lips },
                    { 0.8f, lips },
                    { 1.2f, Proud.Chest(6, 10).Head(-4, -8).LeftArm(84, 20, 20, 0, 50) },
                    { 1.6f, Proud.Chest(6, 10).Head(-4, -8).LeftArm(84, 20, 20, 0, 50) },
                    { 2.2f, Proud } });
    // Chest and head always add up to -16: for -16 the head is at 0, for -8 at -8, for 14 at -30.
    // The chest heaves, but the face keeps its tilt even when he doubles over at the end.
    const auto laugh = [](float chest)
    { return Proud.Chest(chest).Head(-16 - chest).LeftArm(28, 16, 100, 60).RightArm(20, 30, 40); };
    Cycle("laugh", { { 0, Proud },
                     { 0.4f, laugh(-16) },
                     { 0.6f, laugh(-8) },
                     { 0.8f, laugh(-16) },
                     { 1, laugh(-8) },
                     { 1.2f, laugh(-16) },
                     { 1.5f, laugh(14) },
                     { 2.1f, Proud } });

    // Out of breath, and open to a blow.
    const PersonPose bent = Proud.Hips({ 0, -0.16f, -0.12f })
                                .Pelvis(18)
                                .Chest(32)
                                .Head(-10)
                                .LeftArm(36, 4, 20)
                                .RightArm(22, 18, 30);
    Cycle("recover", { { 0, bent }, { 0.45f, bent.Chest(24).Head(-14) }, { 0.9f, bent } });
    const PersonPose hit = Poised.Hips({ 0, -0.1f, -0.12f })
                               .Pelvis(-6, -10)
                               .Chest(-24, 20, 8)
                               .Head(-16, -6)
                               .LeftArm(30, 50, 40)
                               .RightArm(40, 70, 60);
    // Thrown back within 0.1, then folded forward: the second pose turns the chest from -24 to 24
    // and the head from -16 to 14, but keeps the arms of the blow.
    Once("struck", { { 0, Poised },
                     { 0.1f, hit },
                     { 0.35f, hit.Chest(24).Head(14).Hips({ 0, -0.2f, -0.08f }) },
                     { 0.9f, Poised } });
    const PersonPose seize = Proud.Hips({ 0, -0.2f, 0.25f })
                                 .Pelvis(14)
                                 .Chest(18, 24)
                                 .Head(-20, -14)
                                 .LeftArm(92, 4, 8, 0, -20)
                                 .LeftFoot({ -0.13f, 0, 0.4f }, 0, -6);
    Once("grab", { { 0, Poised },
                   { 0.3f, Poised.LeftArm(70, 30, 90).Chest(0, -20) },
                   { 0.5f, seize },
                   { 1, seize.LeftArm(80, 6, 60) },
                   { 1.5f, seize.LeftArm(80, 6, 70) } });
    // Into his cloak, and out of it.
    const PersonPose wrapped = Poised.Hips({ 0, -0.3f, 0 })
                                   .Chest(24, 40)
                                   .Head(20, 10)
                                   .LeftArm(80, 4, 120, 50)
                                   .RightArm(80, 4, 120, 50);
    // Ends wrapped up, on the very pose with which "appear" begins, so that the second picks up
    // what the first left. Change that pose for both or for neither.
    Once("vanish", { { 0, Poised }, { 0.3f, wrapped }, { 0.6f, wrapped } });
    Once("appear", { { 0, wrapped }, { 0.2f, wrapped }, { 0.7f, Poised } });
}

void Animator::AddSteps() const
{
    // The first entry has to name the pair: the type of the list comes from it, and the bare
    // braces after it are converted to that type.
    for (const auto& [name, way] : { std::pair("step_left", -1.5f),
                                     { "step_left_far", -3.0f },
                                     { "step_right", 1.5f },
                                     { "step_right_far", 3.0f } })
    {
        const float side = way < 0 ? -1 : 1;
        const float half = way / 2;
        // He leaps off one foot and lands on the other.
        const PersonPose off = Poised.Hips({ 0.05f * side, -0.2f, 0 }).Chest(8, -12, 10 * side);
        const PersonPose air = Poised.Hips({ 0, 0.02f, 0 })
                                   .Chest(4, -12, -8 * side)
                                   .LeftFoot({ -0.24f, 0.16f, -0.12f }, 20, -40)
                                   .RightFoot({ 0.24f, 0.16f, 0.1f }, 20);
        // The travel grows with the keys. For "step_left", way is -1.5: nothing until he leaps at
        // 0.12, -0.75 in the air, -1.425 on landing, -1.5 once he stands. The last key must carry
        // the whole way, or he would slide back while he straightens up.
        Once(name, { { 0, Poised },
                     { 0.12f, off },
                     { 0.3f, air.Travel({ half, 0, 0 }) },
                     { 0.48f, off.Travel({ 0.95f * way, 0, 0 }) },
                     { 0.7f, Poised.Travel({ way, 0, 0 }) } });
    }
    // The two differ in nothing but the heading, in degrees: 90 is to his right and 270 to his
    // left.
    for (const auto& [name, heading] : { std::pair("strafe_left", 270.0f), { "strafe_right", 90.0f } })
        Add(name, MakeGait({ .m_speed = Person::StrafeSpeed,
                             .m_frames = 20,
                             .m_heading = heading,
                             .m_stance = 0.45f,
                             .m_lift = 0.09f,
                             .m_crouch = 0.07f,
                             .m_lean = 3,
                             .m_armSwing = 8,
                             .m_elbow = 50 }));

    // Borne by the air, the cloak behind him.
    const PersonPose borne = Proud.Hips({ 0, 0.1f, 0 })
                                 .Pelvis(24)
                                 .Chest(14)
                                 .Head(-36)
                                 .LeftArm(-38, 30, 20)
                                 .RightArm(60, 20, 30)
                                 .LeftFoot({ -0.1f, 0.12f, -0.5f }, 70, -6)
                                 .RightFoot({ 0.1f, 0.16f, -0.24f }, 60);
    Cycle("fly",
          { { 0, borne },
            { 0.7f, borne.Hips({ 0.03f, 0.14f, 0 }).Chest(10, 6, 4).RightFoot({ 0.1f, 0.14f, -0.34f }, 66) },
            { 1.4f, borne } });
}

// Held by the other's spell, he leans with all his weight.
void Animator::AddDuel() const
{
    const PersonPose held = Poised.Hips({ 0, -0.18f, 0.06f })
                                .Chest(14, -4)
                                .Head(-14, 26)
                                .RightArm(84, 18, 16, 10, -26)
                                .LeftArm(80, -6, 50, 30);
    // A single key makes a still pose. The move tree mixes these five by how far and in which
    // direction the duel pushes him.
    Once("duel", { { 0, held } });
    Once("duel_up", { { 0, held.Hips({ 0, -0.1f, 0 })
                               .Chest(-8, -4)
                               .RightArm(112, 18, 16, 10, -20)
                               .LeftArm(104, -6, 50, 30) } });
    Once("duel_down",
         { { 0, held.Hips({ 0, -0.28f, 0.1f }).Chest(28, -4).Head(-28, 26).RightArm(64, 18, 16, 10, -26) } });
    // Left and right turn the chest 30 to either side of the -4 it has when held, to -34 and 26.
    // The head turns back by nearly as much, to 50 and 0 from 26, so he keeps his eyes on the
    // other.
    Once("duel_left", { { 0, held.Chest(14, -34, -10).Head(-14, 50, 6) } });
    Once("duel_right", { { 0, held.Chest(14, 26, 10).Head(-14, 0, -6) } });
}

void Animator::Write() const
{
    AddCasts();
    AddRunningCasts();
    AddTaunts();
    AddSteps();
    AddDuel();
}
}

void AddVillainAnimations(PackWriter& pack)
{
    // One animation stands for the whole set, so a second call does nothing. The name must be one
    // that Write() really makes; if "stand" is renamed there, it has to be renamed here.
    if (!pack.Has(RESTYPE_ANIM, "villain/stand"))
        Animator(pack).Write();
}
