/*
 * Builds a two-legged figure in three steps: a skeleton from its proportions, flesh around the
 * limbs, and a walk. The steps meet in the names of the bones, put together from a side and a
 * part, as in LeftArm, so a bone renamed in MakeBiped must be renamed in the others too. Sizes are
 * taken from the skeleton's own distances, so limbs and stride fit a figure of any size.
 */
#include "SampleData/Content/src/Figures/Biped.h"

#include <cmath>

BodyPlan MakeBiped(const Proportions& proportions, float size)
{
    BodyPlan biped(size);
    // Each bone is added after the one it hangs from; keep that order when adding more.
    biped.Bone("Hips", "Root", proportions.m_hips);
    // The left comes first, which makes it the leg that GetLegs()[0] returns further down. Arms
    // are added as plain bones, not as limbs.
    for (const Side& side : { Left, Right })
        biped.Limb({ side + "UpLeg", side + "Leg", side + "Foot" }, "Hips",
                   { side(proportions.m_hip), side(proportions.m_knee), side(proportions.m_ankle) },
                   proportions.m_sole);
    biped.Bone("Spine", "Hips", proportions.m_spine);
    biped.Bone("Spine2", "Spine", proportions.m_chest);
    biped.Bone("Neck", "Spine2", proportions.m_neck);
    biped.Bone("Head", "Neck", proportions.m_head);
    // Shares the head's place, so the two turn about the same point.
    biped.Bone("Jaw", "Head", proportions.m_head);
    for (const Side& side : { Left, Right })
    {
        biped.Bone(side + "Arm", "Spine2", side(proportions.m_shoulder));
        biped.Bone(side + "ForeArm", side + "Arm", side(proportions.m_elbow));
        biped.Bone(side + "Hand", side + "ForeArm", side(proportions.m_wrist));
    }
    return biped;
}

static void AddArm(Sculpture& shape, const BodyPlan& biped, const Side& side, const Brawn& brawn)
{
    const std::uint32_t skin = brawn.m_skin, shade = brawn.m_shade;
    const Vec3 shoulder = biped.GetPlace(side + "Arm");
    const Vec3 elbow = biped.GetPlace(side + "ForeArm");
    const Vec3 wrist = biped.GetPlace(side + "Hand");
    // The unit for the whole arm: with 0.3 as m_arm and an upper arm of 0.4 it is 0.12, and the
    // wrist's 0.85 becomes about 0.1.
    const float thick = brawn.m_arm * Distance(shoulder, elbow);
    // One tube over three bones, so that elbow and wrist bend without a gap. It starts 0.8 inwards
    // of the shoulder, where the trunk hides its open end.
    shape.Along(brawn.m_hide, { side + "Arm", side + "ForeArm", side + "Hand" }, 0.5f * thick)
        .Painted(brawn.m_paint)
        .AddTube({ Sculptor::Round(shoulder + side({ -0.8f, 0.2f, 0 }) * thick, 1.3f * thick, skin),
                   Sculptor::Round(shoulder + side({ 0.4f, -0.5f, 0 }) * thick, 1.45f * thick, skin),
                   Sculptor::Round(Lerp(shoulder, elbow, 0.6f), 1.05f * thick, skin),
                   Sculptor::Round(elbow, thick, shade),
                   Sculptor::Round(Lerp(elbow, wrist, 0.4f), 1.25f * thick, skin),
                   Sculptor::Round(wrist, 0.85f * thick, skin),
                   Sculptor::Round(wrist + Vec3{ 0, -0.95f, 0.4f } * thick, 1.05f * thick, skin),
                   Sculptor::Round(wrist + Vec3{ 0, -1.65f, 0.65f } * thick, 0.65f * thick, shade) },
                 12, 0.04f, 2);
    for (int finger = -1; finger <= 1; ++finger)
    {
        // Starts at -1.6, just inside the palm, which ends at -1.65. The three lie evenly about
        // the middle, so they need no mirroring.
        const Vec3 knuckle = wrist + Vec3{ 0.6f * finger, -1.6f, 0.8f } * thick;
        shape.On(brawn.m_hide, side + "Hand")
            .AddTube({ Sculptor::Round(knuckle, 0.37f * thick, skin),
                       Sculptor::Round(knuckle + Vec3{ 0.06f * finger, -0.86f, 0.26f } * thick, 0.34f * thick,
                                       skin),
                       Sculptor::Round(knuckle + Vec3{ 0.06f * finger, -1.3f, -0.26f } * thick, 0.23f * thick,
                                       shade) },
                     7);
    }
}

static void AddLeg(Sculpture& shape, const BodyPlan& biped, const Side& side, const Brawn& brawn)
{
    const std::uint32_t skin = brawn.m_skin, shade = brawn.m_shade;
    const Vec3 hip = biped.GetPlace(side + "UpLeg");
    const Vec3 knee = biped.GetPlace(side + "Leg");
    const Vec3 ankle = biped.GetPlace(side + "Foot");
    // Measured from hip to ankle, the whole leg, where an arm goes by its upper half alone.
    const float thick = brawn.m_leg * Distance(hip, ankle);
    // The hips are among the bones, so the top of the thigh moves with the trunk.
    shape.Along(brawn.m_hide, { "Hips", side + "UpLeg", side + "Leg", side + "Foot" }, 0.4f * thick)
        .AddTube({ Sculptor::Round(hip + WorldUp * (0.3f * thick), 1.05f * thick, skin),
                   Sculptor::Round(Lerp(hip, knee, 0.45f), 1.25f * thick, skin),
                   Sculptor::Round(knee, 0.9f * thick, shade),
                   Sculptor::Round(Lerp(knee, ankle, 0.4f), 0.95f * thick, skin),
                   Sculptor::Round(ankle, 0.72f * thick, skin),
                   Sculptor::Round(ankle - WorldUp * (0.7f * ankle.y), 0.7f * thick, skin) },
                 12, 0.03f, 2);
    const float sole = biped.GetLegs()[0].m_sole;
    const Sculptor foot = shape.On(brawn.m_hide, side + "Foot");
    // The heights take the ground to be at 0, so that ankle.y is the ankle's height. The middle
    // ring lies at 0.6 of it and reaches 0.58 down, which leaves 0.02 under the sole; the front
    // ring and the toes come out the same.
    foot.AddTube(
        { { ankle + Vec3{ 0, -0.45f * ankle.y, -0.35f * sole }, 0.5f * thick, 0.5f * ankle.y, shade },
          { ankle + Vec3{ 0, -0.4f * ankle.y, 0.15f * sole }, 0.78f * thick, 0.58f * ankle.y, skin },
          { ankle + Vec3{ 0, -0.52f * ankle.y, 0.7f * sole }, 0.88f * thick, 0.46f * ankle.y, skin } },
        10, 0.03f);
    for (int toe = -1; toe <= 1; ++toe)
        foot.AddOval(ankle + Vec3{ 0.52f * thick * toe, -0.58f * ankle.y, 0.86f * sole },
                     { 0.31f * thick, 0.4f * ankle.y, 0.26f * sole }, shade);
}

void AddLimbs(Sculpture& shape, const BodyPlan& biped, const Side& side, const Brawn& brawn)
{
    AddArm(shape, biped, side, brawn);
    AddLeg(shape, biped, side, brawn);
}

// Lays the walk over a posture: each moment starts from that pose and adds its own moves and
// turns. The feet fall half a cycle apart.
AnimData MakeTread(const BodyPlan& biped, const BodyPose& posture, float speed, float seconds, float lift,
                   float armSwing)
{
    // The height of the left hip, by which the sway and the bobbing are scaled.
    const float legLength = biped.GetLegs()[0].m_places[0].y;
    return MakeGait(biped, { .m_speed = speed,
                             .m_seconds = seconds,
                             .m_falls = { 0, 0.5f },
                             .m_lift = lift,
                             .m_body = [&, legLength](float phase)
                             {
                                 const float left = std::cos(2 * Pi * phase);     // 1: its left foot is ahead
                                 const float standing = std::sin(2 * Pi * phase); // 1: on the left one
                                 // Runs twice in a cycle, once for each step: 1 as a foot lands,
                                 // -1 as the legs pass.
                                 const float fall = std::cos(4 * Pi * phase);
                                 // The hips sink by 0.075 of the leg's length at a landing and by
                                 // 0.025 between. Chest and head turn against the hips: 6, -10 and
                                 // 5 leave 1 degree, so the face stays ahead. The arms swing in
                                 // opposite directions.
                                 return posture
                                     .Move("Hips",
                                           Vec3{ -0.05f * standing, -0.05f - 0.025f * fall, 0 } * legLength)
                                     .Turn("Hips", 2 * fall, 6 * left, -4 * standing)
                                     .Turn("Spine2", -2 * fall, -10 * left, 6 * standing)
                                     .Turn("Head", -3 * fall, 5 * left, -3 * standing)
                                     .Turn("LeftArm", armSwing * left)
                                     .Turn("RightArm", -armSwing * left);
                             } });
}
