/*
 * Builds the animation clips of a fighter from hand-set body poses and writes them to a pack under
 * the prefix "fighter/". A few base poses are shared, and chained setters make variants of them
 * while the bases stay as they are. Short clips are lists of timed key poses, while turns, rolls
 * and flights are computed frame by frame from a progress t that runs from 0 to 1. Clips meant to
 * follow each other share the pose at the join, so changing one such pose means checking both
 * sides. The public entry at the end does nothing if the pack already holds the ready clip.
 */
#include "SampleData/Content/src/Figures/FighterAnimations.h"

#include "SampleData/Content/Person.h"
#include "SampleData/Content/PersonPose.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

namespace
{
constexpr float FramesPerSecond = 30;

// Where the feet stand when he is ready, so that turns can lift and set them.
struct Stance
{
    Vec3 m_left;
    float m_leftYaw;
    Vec3 m_right;
    float m_rightYaw;
};
// The left foot is set back and turned well out, the right one is in front. AddTurn and the
// stagger reckon from these numbers too, so changing them moves the feet there as well as in
// Ready.
constexpr Stance Guard = { { -0.16f, 0, -0.22f }, -48, { 0.13f, 0, 0.2f }, -2 };

// Replaces both feet of the pose and leaves the rest of the body alone, so any feet set before the
// call are lost.
PersonPose InStance(const PersonPose& pose, const Stance& stance = Guard)
{
    return pose.LeftFoot(stance.m_left, 0, stance.m_leftYaw).RightFoot(stance.m_right, 0, stance.m_rightYaw);
}

const PersonPose Standing = PersonPose()
                                .Hips({ 0, -0.025f, 0 })
                                .Chest(7, 4)
                                .Head(0, -2)
                                .LeftArm(6, 15, 26, 14)
                                .RightArm(12, 15, 34, 12)
                                .LeftFoot({ -0.16f, 0, -0.05f }, 0, -20)
                                .RightFoot({ 0.15f, 0, 0.06f }, 0, 10);
// Side on, with the wand before him and the free hand behind.
const PersonPose Ready = InStance(PersonPose()
                                      .Hips({ 0, -0.12f, -0.02f })
                                      .Pelvis(4, -26)
                                      .Chest(7, -12)
                                      .Head(-8, 36)
                                      .LeftArm(-22, 34, 62, 8)
                                      .RightArm(52, 66, 50, 2, -14));

// The chest brings most of the turn, and the arm the rest.
PersonPose Aim(float yaw, float up = 0)
{
    // At yaw 90 the chest turns to 54.8, which leaves 35.2 for the rest: the head gets 57.2 and
    // the arm 61.2, just under its limit of 62. At yaw 130 the arm would need 72.4 and is held at
    // 62.
    const float chest = 0.72f * yaw - 10;
    return Ready.Chest(4 - 0.3f * up, chest)
        .Head(-6 - 0.5f * up, std::clamp(yaw - chest + 22, -60.0f, 70.0f))
        .RightArm(87 + 0.7f * up, std::clamp(yaw - chest + 26, -20.0f, 62.0f), 12, 0, -30)
        .LeftArm(-24, 34, 58, 8);
}

// On his back, with the head towards -z when headTo is 0. headTo turns the whole body on the
// ground, so that one pose serves blows from the front and from both sides.
PersonPose Supine(float headTo = 0)
{
    // Hips are given as an offset from their rest height. With the 0.96 that AddRoll uses for it,
    // -0.83 leaves them 0.13 above the ground.
    return PersonPose()
        .Hips({ 0, -0.83f, -0.45f })
        .Pelvis(-88)
        .Chest(-2)
        .Head(-2, 25)
        .LeftArm(-10, 46, 16)
        .RightArm(-12, 64, 20, 0, -20)
        .LeftFoot({ -0.2f, 0, 0.4f }, -70, -25)
        .RightFoot({ 0.17f, 0, 0.24f }, -45, 20)
        .Placed({}, headTo);
}
// On his face with the legs towards -z, the opposite way round from the feet of Supine. It is used
// where the push is forwards.
const PersonPose Prone = PersonPose()
                             .Hips({ 0, -0.84f, 0.5f })
                             .Pelvis(87)
                             .Chest(4)
                             .Head(-14, 35)
                             .LeftArm(150, 30, 40)
                             .RightArm(120, 46, 60)
                             .LeftFoot({ -0.16f, 0.02f, -0.45f }, 80, -10)
                             .RightFoot({ 0.2f, 0.02f, -0.36f }, 80, 20);
// The halfway pose of getting up, and the base of the crouches behind a low cover.
const PersonPose Kneeling = PersonPose()
                                .Hips({ 0, -0.5f, -0.1f })
                                .Pelvis(16)
                                .Chest(22)
                                .Head(-18)
                                .LeftArm(35, 14, 70, 25)
                                .RightArm(42, 14, 66, 15)
                                .LeftFoot({ -0.15f, 0, 0.2f }, 0, -12)
                                .RightFoot({ 0.14f, 0, -0.24f }, 52, 12);

// One row describes everything that differs between the directions a blow can come from. Angles
// are in degrees and are scaled by a strength where they are used.
struct Blow
{
    // Becomes the end of the clip names, as in "stagger_front". It names the side the blow comes
    // from, so m_way points away from it.
    const char* m_pFrom;
    // Of length one along a single axis, so that multiplying it by a distance gives the
    // displacement directly.
    Vec3 m_way;   // it pushes him
    float m_bend; // of his chest, forwards
    float m_lean; // to the right
    // Yaw for Supine that swings the head round to the side he is pushed to: -88 for a push to +x,
    // 88 for one to -x. The row for the back leaves it at 0, because Lying picks Prone there.
    float m_headTo;
};
constexpr Blow Blows[] = {
    { "front", { 0, 0, -1 }, -20, 0, 0 },
    { "back", { 0, 0, 1 }, 26, 0, 0 },
    { "left", { 1, 0, 0 }, 4, 22, -88 },
    { "right", { -1, 0, 0 }, 4, -22, 88 },
};
// Only the counts are compared. Whoever adds or reorders directions must still match the names by
// hand.
static_assert(std::size(Blows) == std::size(BlowDirections));

// Only a push forwards drops him on his face; the other three put him on his back, with the head
// the way he was pushed.
PersonPose Lying(const Blow& blow)
{
    return blow.m_way.z > 0 ? Prone : Supine(blow.m_headTo);
}

// Keeps only a reference to the pack, so the pack must outlive it. The methods are const because
// they change the pack and not the animator itself.
class Animator
{
public:
    explicit Animator(PackWriter& pack) : m_pack(pack) {}
    void Write() const;

private:
    // The prefix is put on here, so callers pass bare names. The strafes do not go through this
    // method and must spell the prefix out.
    void Add(const std::string& name, const AnimData& anim) const { anim.Write(m_pack, "fighter/" + name); }
    // A clip with a single key at time 0, for poses that are held or blended with others.
    void Pose(const std::string& name, const PersonPose& pose) const { Add(name, MakeAnim({ { 0, pose } })); }
    // Begins and ends on `out`, so the loop closes without a jump. The way to `in` takes 45
    // percent of the time and the way back 55: for 3.2 seconds the turning point is at 1.44.
    void Breathe(const std::string& name, const PersonPose& out, const PersonPose& in, float seconds) const
    {
        Add(name, MakeCycle({ { 0, out }, { 0.45f * seconds, in }, { seconds, out } }));
    }
    void AddFrames(const std::string& name, int count,
                   const std::function<PersonPose(float t)>& getPose) const;

    void AddStances() const;
    void AddGaits() const;
    void AddTurn(const std::string& name, float degrees) const;
    void AddRoll(const std::string& name, const Vec3& way) const;
    void AddCasts() const;
    void AddUnlocking() const;
    void AddBlow(const Blow& blow) const;
    void AddCurses() const;
    void AddCover(const std::string& kind, const std::string& side, const PersonPose& hidden,
                  const Vec3& outside) const;
    void AddCovers() const;
    void AddAdditives() const;

    PackWriter& m_pack;
};

// Samples getPose at even steps and stores whole skeletons, for motion that keys cannot describe
// well. `count` is the number of steps and must be above zero, since it is the divisor.
void Animator::AddFrames(const std::string& name, int count,
                         const std::function<PersonPose(float t)>& getPose) const
{
    AnimData anim = { .m_rootBone = GetPersonSkeleton().Find("Root") };
    // Both ends are included, so 24 steps give 25 frames and the last is taken at exactly t = 1.
    // The cast to float keeps the division from being cut to whole numbers.
    for (int frame = 0; frame <= count; ++frame)
        anim.m_frames.push_back(getPose(float(frame) / count).GetBones());
    Add(name, anim);
}

void Animator::AddStances() const
{
    Breathe("stand", Standing, Standing.Hips({ 0.01f, -0.03f, 0 }).Chest(4, 9).Head(3, -12), 3.2f);
    Breathe("ready", Ready, Ready.Hips({ 0, -0.14f, -0.01f }).RightArm(55, 64, 54, 2, -14), 1.6f);
    // The same feet and pelvis as Ready, with the body bent lower and the arms drawn in.
    const PersonPose low = Ready.Hips({ 0, -0.16f, -0.03f })
                               .Chest(14, -16)
                               .Head(-14, 40)
                               .RightArm(26, 22, 50, 10, -14)
                               .LeftArm(32, 12, 96, 34);
    Breathe("ready_low", low, low.Hips({ 0, -0.18f, -0.02f }).Chest(12, -13), 1.6f);
}

// Speeds come from Person rather than from numbers here, so the strides are built for the speeds
// the character is defined with.
void Animator::AddGaits() const
{
    const auto addGait = [&](const std::string& name, const Gait& gait) { Add(name, MakeGait(gait)); };
    addGait("walk", { .m_speed = Person::WalkSpeed,
                      .m_frames = 28,
                      .m_crouch = 0.03f,
                      .m_lean = 7,
                      .m_armSwing = 16,
                      .m_elbow = 42 });
    // Kept in a variable because the two banked runs differ from it only in m_bank. Each call
    // writes its clip at once, so changing the bank afterwards does not touch those already added.
    Gait run = { .m_speed = Person::RunSpeed,
                 .m_frames = 20,
                 .m_stance = 0.27f,
                 .m_lift = 0.28f,
                 .m_crouch = 0.07f,
                 .m_lean = 15,
                 .m_armSwing = 30,
                 .m_elbow = 84 };
    addGait("run", run);
    run.m_bank = -10;
    addGait("run_bank_left", run);
    run.m_bank = 10;
    addGait("run_bank_right", run);
    addGait("run_ducked", { .m_speed = Person::RunSpeed,
                            .m_frames = 18,
                            .m_stance = 0.3f,
                            .m_lift = 0.2f,
                            .m_crouch = 0.2f,
                            .m_lean = 42,
                            .m_armSwing = 16,
                            .m_elbow = 104 });
    // This helper takes the pack and a name prefix and bypasses Add, which is why "fighter/" is
    // written out here.
    AddGaitAround(m_pack, "fighter/strafe_",
                  { .m_speed = Person::StrafeSpeed,
                    .m_frames = 18,
                    .m_stance = 0.42f,
                    .m_lift = 0.1f,
                    .m_crouch = 0.09f,
                    .m_lean = 6,
                    .m_armSwing = 10,
                    .m_elbow = 56 });
}

// A foot stands still while the body turns over it, and steps a quarter turn at a time.
void Animator::AddTurn(const std::string& name, float degrees) const
{
    // Rounded to the nearest quarter: 180 gives 2 and 90 gives 1. Below 45 degrees it would be 0,
    // and the feet would never step after the body.
    const int quarters = std::lround(std::fabs(degrees) / 90);
    // How far a foot has turned over the ground by t. It gains one quarter per step and keeps
    // still between steps; `start` says where in each quarter the step begins, and it lasts 0.45
    // of that quarter.
    const auto getFootYaw = [=](float t, float start)
    {
        float yaw = 0;
        for (int quarter = 0; quarter < quarters; ++quarter)
            yaw += degrees / quarters *
                   SmoothRamp(t, (quarter + start) / quarters, (quarter + start + 0.45f) / quarters);
        return yaw;
    };
    // Height of the foot over the same windows in which getFootYaw turns it: an arc that peaks at
    // 0.07 in mid-step and is 0 while the foot stands. The two windows must stay equal, or the
    // foot would slide on the ground.
    const auto getLift = [=](float t, float start)
    {
        const float step = (t * quarters - std::floor(t * quarters) - start) / 0.45f;
        return step > 0 && step < 1 ? 0.07f * std::sin(Pi * step) : 0;
    };
    // The foot on the side he turns to goes first. For 180 degrees the right foot steps from t =
    // 0.025 to 0.25, the left from 0.25 to 0.475, and the same again half a clip later, so there
    // is always one foot on the ground.
    const float leftFirst = degrees < 0 ? 0.05f : 0.5f;
    const float rightFirst = 0.55f - leftFirst;
    AddFrames(name, 8 + 8 * quarters,
              [&](float t)
              {
                  const float body = degrees * Smoothstep(t);
                  // Rotates a foot about the spot he stands on, by the same angle that is added to
                  // the yaw of that foot.
                  const auto place = [&](const Vec3& foot, float yaw, float lift)
                  {
                      const float angle = yaw * DegreesToRadians;
                      return Vec3{ foot.x * std::cos(angle) + foot.z * std::sin(angle), lift,
                                   foot.z * std::cos(angle) - foot.x * std::sin(angle) };
                  };
                  // Travel turns the whole figure by `body`, feet included, so that turn is taken
                  // off again. Before its step a foot gets -body and so stays still on the ground.
                  // At t = 1 both differences are 0, and he is back in the Ready stance, facing
                  // the new way.
                  const float left = getFootYaw(t, leftFirst) - body;
                  const float right = getFootYaw(t, rightFirst) - body;
                  return Ready.Travel({}, body)
                      .LeftFoot(place(Guard.m_left, left, getLift(t, leftFirst)), 0, Guard.m_leftYaw + left)
                      .RightFoot(place(Guard.m_right, right, getLift(t, rightFirst)), 0,
                                 Guard.m_rightYaw + right);
              });
}

// Over the shoulder, tucked up, and on to his feet again.
void Animator::AddRoll(const std::string& name, const Vec3& way) const
{
    constexpr float Distance = 2.6f;
    constexpr float Radius = 0.4f; // of the ball that he makes
    constexpr float HipsFromMiddle = 0.15f;
    // Height of the hips in the rest pose. The path below is worked out from the ground up, and
    // subtracting this turns it into the offset that Hips expects.
    const float hipsAtRest = 0.96f;
    AddFrames(name, 24,
              [&](float t)
              {
                  // Rises over the first quarter and falls again from 0.72 to 1, the second ramp
                  // running backwards. It is 0 at both ends, so the clip begins and ends standing.
                  const float tuck = SmoothRamp(t, 0, 0.25f) * SmoothRamp(t, 1, 0.72f);
                  // The turn starts before he is fully tucked and ends at 0.85, while he is
                  // already unfolding. It must come to a whole 360, or he would not end upright.
                  const float turn = 360 * SmoothRamp(t, 0.12f, 0.85f);
                  const float along = std::sin(turn * DegreesToRadians);
                  const float upright = std::cos(turn * DegreesToRadians);
                  // The hips circle the middle of the ball, 0.4 above the ground. Upright they are
                  // at 0.25, upside down at 0.55, and after a quarter turn level with the middle
                  // and 0.15 behind it.
                  const Vec3 hips =
                      way * (-HipsFromMiddle * along) + WorldUp * (Radius - HipsFromMiddle * upright);
                  // The feet go round with the body, below the hips and a little ahead of them.
                  const auto getFoot = [&](float aside)
                  {
                      constexpr float Ahead = 0.26f, Below = 0.26f;
                      Vec3 foot = hips - way * (Below * along) - WorldUp * (Below * upright);
                      // Ahead is along z. In a roll ahead this offset has to go round with the
                      // body; in a sideways roll it lies along the axis of the turn and stays as
                      // it is.
                      foot += way.z != 0 ? way * (Ahead * upright) - WorldUp * (Ahead * along)
                                         : Vec3{ 0, 0, Ahead };
                      // The same for the sideways offset, which turns only in a sideways roll.
                      // Multiplying by way.x cancels the sign of `way`, so the left foot stays on
                      // the left whichever way he rolls.
                      foot += way.x != 0 ? way * (aside * way.x * upright) - WorldUp * (aside * way.x * along)
                                         : Vec3{ aside, 0, 0 };
                      // Lowered by 0.08 and stopped at the ground, so that the feet do not sink
                      // into it at the bottom of the circle.
                      return Vec3{ foot.x, std::max(foot.y - 0.08f, 0.0f), foot.z };
                  };
                  const PersonPose tucked = PersonPose()
                                                .Hips(hips - WorldUp * hipsAtRest)
                                                .Pelvis(way.z * turn, 0, way.x * turn)
                                                .Chest(60)
                                                .Head(35)
                                                .LeftArm(70, 12, 110, 30)
                                                .RightArm(70, 12, 100, 30)
                                                .LeftFoot(getFoot(-0.12f), 0)
                                                .RightFoot(getFoot(0.12f), 0);
                  // Carries the same turn as the tucked pose, so that mixing the two changes only
                  // how far he is curled up and never pulls the rotation back.
                  const PersonPose standing = Ready.Pelvis(way.z * turn, -26, way.x * turn);
                  return PersonPose::Mix(standing, tucked, tuck).Travel(way * (Distance * Smoothstep(t)));
              });
}

void Animator::AddCasts() const
{
    // The angle goes into the name with its sign, as in "aim_-90". Whoever looks these clips up
    // has to use the same set of angles.
    for (const int yaw : { -130, -90, -65, 0, 65, 90, 130 })
        Pose("aim_" + std::to_string(yaw), Aim(yaw));
    Pose("aim_down", Aim(0, -45));
    Pose("aim_up", Aim(0, 45));

    const PersonPose guarded = Ready.Hips({ 0, -0.16f, -0.05f })
                                   .Chest(10, -6)
                                   .Head(2, 28)
                                   .RightArm(72, 10, 72, 42, 18)
                                   .LeftArm(64, 8, 66, 34, 50);
    const PersonPose swept =
        Ready.Chest(-4, 22).Head(2, 4).RightArm(70, 62, 40, -20, 20).LeftArm(30, 10, 70, 30);
    // Ends held on `guarded`, where the loop "shield_hold" begins, so the one can run on into the
    // other. Repeating a pose in two keys is how a clip stands still between them.
    Add("shield", MakeAnim({ { 0, Ready }, { 0.14f, swept }, { 0.36f, guarded }, { 0.5f, guarded } }));
    Breathe("shield_hold", guarded, guarded.Hips({ 0, -0.175f, -0.04f }).Chest(8, -4), 0.9f);

    // The wand circles over his head while the light at its tip grows: time to seek cover.
    const PersonPose raised = Ready.Hips({ 0, -0.06f, -0.04f })
                                  .Chest(-12, 10)
                                  .Head(2, 14)
                                  .RightArm(158, 18, 30, 0, 10)
                                  .LeftArm(48, 18, 40, 10);
    Add("signal", MakeCycle({ { 0, raised },
                              { 0.25f, raised.RightArm(150, 34, 34, 0, 14) },
                              { 0.5f, raised.RightArm(142, 16, 40, 0, 18) },
                              { 0.75f, raised.RightArm(152, 4, 34, 0, 12) },
                              { 1, raised } }));
    // Hips, Chest, Head and LeftArm replace what Aim has set; only its right arm and the stance
    // below remain.
    const PersonPose hurled =
        Aim(0, 8).Hips({ 0, -0.17f, 0.1f }).Chest(12, -24).Head(-10, 42).LeftArm(-46, 30, 30);
    // Starts from `raised`, the pose at which the "signal" loop opens and closes.
    Add("overhead", MakeAnim({ { 0, raised },
                               { 0.16f, raised.Chest(-20, 16).RightArm(172, 14, 46, 0, 20) },
                               { 0.3f, hurled },
                               { 0.55f, hurled },
                               { 0.9f, Ready } }));

    const PersonPose sighting = Ready.Hips({ 0, -0.1f, -0.04f })
                                    .Chest(2, -38)
                                    .Head(-4, 60)
                                    .RightArm(84, 64, 6, 0, -30)
                                    .LeftArm(80, 4, 52, 46);
    Breathe("sniper_aim", sighting, sighting.Hips({ 0, -0.104f, -0.04f }), 2);
    Add("sniper_shot",
        MakeAnim(
            { { 0, sighting },
              { 0.08f, sighting.Hips({ 0, -0.1f, -0.1f }).Chest(-12, -34).RightArm(112, 46, 34, 0, -10) },
              { 0.5f, sighting.RightArm(92, 52, 12, 0, -24) },
              { 0.9f, sighting } }));

    const PersonPose channelling =
        Aim(0, 8).Hips({ 0, -0.15f, 0.05f }).Chest(12, -14).LeftArm(78, -4, 40, 20);
    // A quick tremble of the wand arm alone, five times a second, around the pose of a steady
    // stream.
    Add("channel", MakeCycle({ { 0, channelling },
                               { 0.07f, channelling.RightArm(96, 38, 12, 0, -27) },
                               { 0.14f, channelling.RightArm(91, 40, 12, 0, -32) },
                               { 0.2f, channelling } }));

    const PersonPose wound = Ready.Chest(-6, 30).Head(0, 0).RightArm(64, 78, 62, -10, 10).LeftArm(70, 14, 20);
    // Charge, hold and release join at `wound`. Charge starts from the forward aim and release
    // comes back to it, so the three can follow an ordinary aim.
    Add("disarm_charge", MakeAnim({ { 0, Aim(0) }, { 0.4f, wound } }));
    Pose("disarm_hold", wound);
    const PersonPose slashed =
        Aim(0).Hips({ 0, -0.16f, 0.06f }).Chest(10, -44).Head(-6, 64).RightArm(74, 8, 6, 0, -30);
    Add("disarm_release",
        MakeAnim({ { 0, wound }, { 0.14f, slashed }, { 0.4f, slashed }, { 0.7f, Aim(0) } }));
}

void Animator::AddUnlocking() const
{
    const PersonPose working = PersonPose()
                                   .Hips({ 0, -0.09f, 0.02f })
                                   .Chest(10, -12)
                                   .Head(4, 12)
                                   .RightArm(74, 18, 34, 10, -20)
                                   .LeftArm(66, 6, 50, 22, 30)
                                   .LeftFoot({ -0.14f, 0, -0.12f }, 0, -24)
                                   .RightFoot({ 0.13f, 0, 0.14f }, 0, 2);
    // Opens on Standing and not on Ready, as do the way back and the pose between: this is done
    // out of a fight. All three clips meet at `working`.
    Add("unlock", MakeAnim({ { 0, Standing }, { 0.5f, working } }));
    Add("unlock_hold", MakeCycle({ { 0, working },
                                   { 0.4f, working.RightArm(82, 22, 30, 0, -10) },
                                   { 0.8f, working.RightArm(76, 30, 30, -10, -24) },
                                   { 1.2f, working.RightArm(66, 22, 38, 4, -30) },
                                   { 1.6f, working } }));
    Add("unlock_end", MakeAnim({ { 0, working }, { 0.5f, Standing } }));
}

void Animator::AddBlow(const Blow& blow) const
{
    const std::string from = blow.m_pFrom;
    // Bends a pose by the row of the blow, with the chest taking the most. At strength 1 a blow
    // from the front gives pelvis -7, chest -20 and head -14. It overwrites pelvis, chest, head
    // and arms but leaves hips and feet, so later setters in a chain can still correct it.
    const auto struck = [&](const PersonPose& pose, float strength)
    {
        return pose.Pelvis(0.35f * blow.m_bend * strength, 0, 0.4f * blow.m_lean * strength)
            .Chest(blow.m_bend * strength, 0, blow.m_lean * strength)
            .Head(0.7f * blow.m_bend * strength, 0, 0.5f * blow.m_lean * strength)
            .LeftArm(30, 44, 50)
            .RightArm(26, 46, 46);
    };
    // He is pushed back two steps, and catches himself. A planted foot stays where it is.
    const PersonPose upright = InStance(PersonPose().Hips({ 0, -0.06f, 0 }));
    const Vec3 way = blow.m_way;
    const Stance braced = { Guard.m_left + way * 0.1f, -30, Guard.m_right + way * 0.1f, 10 };
    // In the second key the figure has moved 0.12 along `way` and the left foot is put back by the
    // same 0.12, so it stays planted while the right one lifts and steps. If one of these numbers
    // changes, the other has to follow. He ends 0.65 from where he began.
    Add("stagger_" + from,
        MakeAnim({ { 0, Ready },
                   { 0.1f, struck(upright, 1)
                               .Travel(way * 0.12f)
                               .LeftFoot(Guard.m_left - way * 0.12f, 0, -48)
                               .RightFoot(Guard.m_right + way * 0.12f + WorldUp * 0.06f, 20) },
                   { 0.28f, struck(InStance(upright, braced), 0.9f)
                                .Hips(way * 0.1f - WorldUp * 0.14f)
                                .Travel(way * 0.42f) },
                   { 0.5f, struck(InStance(upright, braced), 0.4f)
                               .Hips({ 0, -0.18f, 0 })
                               .Chest(20)
                               .Head(6)
                               .Travel(way * 0.62f) },
                   { 0.85f, Ready.Travel(way * 0.65f) } }));

    const PersonPose lying = Lying(blow);
    const PersonPose buckling = struck(upright, 1.1f).Hips(way * 0.22f - WorldUp * 0.36f);
    // Passes the lying pose at 0.72 with chest and head raised a little and then settles. It ends
    // on `lying`, where the matching rise begins.
    Add("fall_" + from, MakeAnim({ { 0, Ready },
                                   { 0.1f, struck(upright, 1.2f) },
                                   { 0.34f, buckling },
                                   { 0.62f, PersonPose::Mix(buckling, lying, 0.9f) },
                                   { 0.72f, lying.Chest(6).Head(8) },
                                   { 0.95f, lying } }));

    // Off his feet; `turns` is how often he goes round on the way.
    const auto addFlight = [&](const std::string& name, float distance, float turns)
    {
        // `turns` has to be whole, or he would lie at a different angle from the one "rise_"
        // starts with.
        AddFrames(name + from, 30,
                  [&](float t)
                  {
                      const float flight = SmoothRamp(t, 0.04f, 0.5f);
                      // Runs over the same stretch as `flight`, from 0.04 to 0.5, with its top of
                      // 0.75 at t = 0.27. The clamp keeps him on the ground before and after.
                      const float height = 0.75f * std::sin(Pi * std::clamp((t - 0.04f) / 0.46f, 0.0f, 1.0f));
                      // He is fully in the lying pose by 0.42, shortly before he touches down at
                      // 0.5.
                      PersonPose pose =
                          PersonPose::Mix(struck(Ready, 1.4f), lying, SmoothRamp(t, 0.02f, 0.42f));
                      pose = pose.Placed({ 0, height, 0 }, 360 * turns * flight);
                      // The last quarter of the way is slid along the ground, beginning just
                      // before he lands so that he does not stop in between. Of 2.2 he flies 1.65
                      // and slides 0.55.
                      const float slide = 0.25f * SmoothRamp(t, 0.45f, 0.9f);
                      return pose.Travel(way * (distance * (0.75f * flight + slide)));
                  });
    };
    addFlight("thrown_", 2.2f, 0);
    addFlight("spun_", 2.8f, 1);

    // From his face he pushes himself up on hands and knees; from his back he sits up first. After
    // a blow from the side he has by then turned part of the way back: 0.6 of -88 is -52.8, and
    // Kneeling brings him to face ahead.
    const PersonPose seated = way.z > 0 ? Kneeling.Hips({ 0, -0.62f, 0.1f })
                                              .Pelvis(60)
                                              .Chest(10)
                                              .Head(-35)
                                              .LeftArm(80, 14, 10)
                                              .RightArm(80, 14, 10)
                                        : PersonPose()
                                              .Hips({ 0, -0.8f, -0.42f })
                                              .Pelvis(-35)
                                              .Chest(25)
                                              .Head(10)
                                              .LeftArm(-45, 25, 25)
                                              .RightArm(-45, 25, 25)
                                              .LeftFoot({ -0.17f, 0, 0.14f }, -15)
                                              .RightFoot({ 0.17f, 0, 0.06f }, -10)
                                              .Placed({}, 0.6f * blow.m_headTo);
    Add("rise_" + from, MakeAnim({ { 0, lying }, { 0.45f, seated }, { 0.85f, Kneeling }, { 1.3f, Ready } }));
}

void Animator::AddCurses() const
{
    // Stone creeps over him in the middle of a gesture.
    const PersonPose warding = Ready.Hips({ 0, -0.16f, -0.08f })
                                   .Chest(-8, 10)
                                   .Head(-14, 12)
                                   .RightArm(64, 26, 104, 24, 20)
                                   .LeftArm(88, 8, 92, 40, 40);
    // Ends on `warding`, from which "topple" starts, so a figure frozen standing can fall over
    // without a jump.
    Add("freeze", MakeAnim({ { 0, Ready }, { 0.25f, warding } }));
    const PersonPose cowering =
        Kneeling.Chest(30).Head(-20).LeftArm(100, 16, 104, 30).RightArm(88, 18, 96, 24);
    Add("freeze_crouched", MakeAnim({ { 0, Kneeling }, { 0.25f, cowering } }));
    // The same pose that "topple" ends in.
    Pose("lie", Supine());
    // Whom a wall has stopped in his flight slides down and sits before it.
    const PersonPose slumped = PersonPose()
                                   .Hips({ 0, -0.83f, -0.05f })
                                   .Pelvis(-14)
                                   .Chest(26, 8)
                                   .Head(30, -12)
                                   .LeftArm(8, 24, 20)
                                   .RightArm(4, 30, 24, 0, -10)
                                   .LeftFoot({ -0.2f, 0, 0.78f }, -52, -22)
                                   .RightFoot({ 0.16f, 0, 0.7f }, -46, 16);
    // Begins with the hips 0.38 higher and the trunk bent back, then sinks and folds forwards into
    // `slumped`, from which "rise_slumped" goes on.
    Add("slump", MakeAnim({ { 0, slumped.Hips({ 0, -0.45f, -0.1f }).Chest(-12).Head(-20) },
                            { 0.3f, slumped.Chest(6).Head(4) },
                            { 0.55f, slumped } }));
    Add("rise_slumped", MakeAnim({ { 0, slumped }, { 0.6f, Kneeling }, { 1.1f, Ready } }));
    Add("topple",
        MakeAnim(
            { { 0, warding }, { 0.5f, PersonPose::Mix(warding, Supine(), 0.6f) }, { 0.75f, Supine() } }));

    // A cutting curse has passed his ear.
    const PersonPose ducking = Ready.Hips({ 0.04f, -0.3f, -0.08f })
                                   .Pelvis(14, -10)
                                   .Chest(26, 14, 12)
                                   .Head(16, 10, 10)
                                   .LeftArm(104, 24, 112, 30)
                                   .RightArm(70, 24, 96, 20);
    Add("startled", MakeAnim({ { 0, Ready },
                               { 0.16f, ducking },
                               { 0.5f, ducking.Chest(28, 10, 10) },
                               { 0.8f, ducking.Hips({ 0, -0.2f, -0.05f }).Chest(14, 0, 4).Head(-6, 30) },
                               { 1.1f, Ready } }));
    Add("writhe", MakeCycle({ { 0, ducking }, { 0.2f, ducking.Chest(14, -14, -10) }, { 0.4f, ducking } }));

    // Out of the mist on one knee, and up.
    const PersonPose landing =
        Kneeling.Hips({ 0, -0.56f, -0.06f }).Chest(34).Head(-30).RightArm(20, 50, 30).LeftArm(58, 12, 12);
    // Drops from a higher crouch into the landing within 0.12 seconds, stays there until 0.35, and
    // then rises.
    Add("land", MakeAnim({ { 0, landing.Hips({ 0, -0.3f, -0.04f }) },
                           { 0.12f, landing },
                           { 0.35f, landing },
                           { 0.75f, Ready } }));
}

// Hidden, out to shoot, back again.
void Animator::AddCover(const std::string& kind, const std::string& side, const PersonPose& hidden,
                        const Vec3& outside) const
{
    // `outside` shifts the whole figure to where he can shoot. The clips out and back use the pose
    // for yaw 0, so they join the forward aim exactly.
    const auto aimOut = [&](float yaw)
    {
        constexpr float Up = 8; // his wand stays above a low wall
        return Aim(yaw, Up).Hips({ 0, -0.05f, -0.02f }).Placed(outside);
    };
    const PersonPose exposed = aimOut(0);
    // Breathing leans just 3 percent of the way towards the exposed pose, so he hardly leaves his
    // cover.
    Breathe(kind + side, hidden, PersonPose::Mix(hidden, exposed, 0.03f), 2.6f);
    Add(kind + "into_" + side,
        MakeAnim({ { 0, Ready }, { 0.4f, PersonPose::Mix(Ready, hidden, 0.8f) }, { 0.7f, hidden } }));
    Add(kind + "out_" + side, MakeAnim({ { 0, hidden }, { 0.4f, exposed } }));
    for (const int yaw : { -90, 0, 90 })
        Pose(kind + "aim_" + side + "_" + std::to_string(yaw), aimOut(yaw));
    Add(kind + "return_" + side, MakeAnim({ { 0, exposed }, { 0.4f, hidden } }));
    Add(kind + "leave_" + side, MakeAnim({ { 0, hidden }, { 0.45f, Ready } }));
}

// The cover lies ahead, its face 0.25 from where he stands.
void Animator::AddCovers() const
{
    const PersonPose hiding = Kneeling.Hips({ 0, -0.6f, -0.1f }).Pelvis(28).Chest(34).Head(-40);
    // Left is -1 and right is 1, so multiplying by `side` mirrors turns and offsets.
    for (const float side : { -1.0f, 1.0f })
    {
        const std::string name = side < 0 ? "left" : "right";
        // With a shoulder to the wall, looking along it.
        const PersonPose crouched = hiding.Head(-40, -12 * side).Placed({ 0, 0, -0.08f }, 88 * side);
        // Both sides come up at the same spot, a little further back: he shoots over a low cover,
        // not past it.
        AddCover("low_", name, crouched, { 0, 0, -0.16f });

        // With his back to a pillar, and out beside it.
        const PersonPose behind = PersonPose()
                                      .Hips({ 0, -0.05f, 0 })
                                      .Chest(-2)
                                      .Head(0, -50 * side)
                                      .RightArm(28, 10, 118, 20)
                                      .LeftArm(4, 14, 24, 10)
                                      .Placed({ 0, 0, 0.06f }, 172 * side);
        AddCover("high_", name, behind, { 0.62f * side, 0, -0.1f });
    }
    const auto turn = [&](float side) { return hiding.Placed({ 0, 0, -0.12f }, 88 * side); };
    // Changes sides behind the low cover: the left clip starts facing right and ends facing left.
    // The middle key makes him pass through facing the cover, with an added step back.
    for (const float side : { -1.0f, 1.0f })
        Add(side < 0 ? "low_turn_left" : "low_turn_right",
            MakeAnim(
                { { 0, turn(-side) }, { 0.25f, turn(0).Placed({ 0, 0, -0.22f }) }, { 0.5f, turn(side) } }));
}

void Animator::AddAdditives() const
{
    // An unposed figure as the base: these clips are laid over other motion, so the values are
    // differences and not a stance of their own.
    const PersonPose still;
    Add("still", MakeAdditive(MakeAnim({ { 0, still } })));
    // Each bolt is thrown in a way of its own.
    const PersonPose flicks[] = {
        still.Chest(4, -14).RightArm(2, 9, -4, 10, 26),
        still.Chest(0, 16).RightArm(8, 46, 6, 10, 22),
        still.Chest(0, -20).RightArm(8, -26, 6, 10, 22),
        still.Chest(8, -4).RightArm(44, 9, 2, 10, 40),
    };
    // Numbered from 1, so the clips are "flick_1" to "flick_4". They open with the arm already
    // drawn back and fade out to `still`, leaving nothing on the pose beneath.
    for (int i = 0; const PersonPose& flick : flicks)
        Add("flick_" + std::to_string(++i),
            MakeAdditive(MakeAnim({ { 0, still.Chest(-4, 6).RightArm(-6, 9, 46, 10, 8) },
                                    { 0.09f, flick },
                                    { 0.2f, flick },
                                    { 0.42f, still } })));
    for (const Blow& blow : Blows)
        for (const auto& [name, strength] : { std::pair("flinch_", 0.8f), { "push_", 1.4f } })
        {
            const PersonPose hit =
                still.Chest(blow.m_bend * strength, 8, blow.m_lean * strength)
                    .Head(0.8f * blow.m_bend * strength, -10, 0.6f * blow.m_lean * strength)
                    .LeftArm(14, 24, 40)
                    .RightArm(4, 20, 26);
            // The conversion to std::string is needed, since two plain character pointers cannot
            // be added.
            Add(name + std::string(blow.m_pFrom),
                MakeAdditive(MakeAnim({ { 0, still }, { 0.08f, hit }, { 0.18f, hit }, { 0.45f, still } })));
        }
}

// Each call writes clips of its own and needs nothing from the others, so their order here is
// free. What has to be unique is the names.
void Animator::Write() const
{
    AddStances();
    AddGaits();
    AddTurn("turn_left_180", -180);
    AddTurn("turn_left_90", -90);
    AddTurn("turn_right_90", 90);
    AddTurn("turn_right_180", 180);
    AddRoll("roll_left", { -1, 0, 0 });
    AddRoll("roll_right", { 1, 0, 0 });
    AddRoll("roll_ahead", { 0, 0, 1 });
    AddCasts();
    AddUnlocking();
    for (const Blow& blow : Blows)
        AddBlow(blow);
    AddCurses();
    AddCovers();
    AddAdditives();
}
}

// One clip stands for the whole set: a pack that has "fighter/ready" is left alone, so new or
// changed clips reach only a pack without it.
void AddFighterAnimations(PackWriter& pack)
{
    if (!pack.Has(RESTYPE_ANIM, "fighter/ready"))
        Animator(pack).Write();
}
