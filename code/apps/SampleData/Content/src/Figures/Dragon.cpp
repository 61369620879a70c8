/*
 * Builds one dragon and what goes with it: skeleton, mesh, animations, two layers of moves and two
 * effects. MakeDragon sets the order: the plan comes first, since shapes and poses find their
 * bones in it by name, then the mesh is filled and written, then the animations are gathered under
 * the names that the moves use. The poses build on each other: Stand starts from Spread, Roar from
 * Stand, and the flapping and the smash from Roar, so a change in one carries on to the next.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
constexpr char JawBone[] = "jaw_01_env_JNT";

constexpr std::uint32_t Scales = 0x7A3A24;
constexpr std::uint32_t Dark = 0x301A18;
constexpr std::uint32_t Belly = 0xC89A5C;
constexpr std::uint32_t Horn = 0xD8C8A4;
constexpr std::uint32_t Membrane = 0x9A4A30;
constexpr std::uint32_t Iron = 0x4A4C52;

struct Finger
{
    const char* m_pBone;
    Vec3 m_tip;
};
// Places on the right; a Side turns them into those of either wing. MakePlan and AddWing both read
// them, so bones and skin stay together when one is changed.
constexpr Vec3 Shoulder = { 0.75f, 4.1f, 0.9f };
constexpr Vec3 Elbow = { 2.2f, 5.2f, -0.3f };
constexpr Vec3 Wrist = { 3.3f, 5.9f, 0.9f };
constexpr Finger Fingers[] = { { "Finger1", { 7.6f, 5.7f, 0.2f } },
                               { "Finger2", { 7, 4.3f, -2.3f } },
                               { "Finger3", { 5, 3.2f, -3.9f } } };
constexpr Vec3 WingRoot = { 0.7f, 3.4f, -2.4f }; // where the skin meets the body

// The flame leaves the jaw along the bone's first axis, which is tilted up by nine degrees on the way.
Quat GetJawAxes()
{
    // Row 0 points ahead and 9 degrees down, about (0, -0.16, 0.99) before it is turned. Row 1 is
    // square to it, and the cross product completes a frame without mirroring, as a quaternion
    // cannot hold a mirrored one.
    const float down = 9 * DegreesToRadians;
    Matrix44 axes = MatrixIdentity;
    axes.SetRow(0, Turned({ 0, -std::sin(down), std::cos(down) }));
    axes.SetRow(1, Turned({ 0, std::cos(down), std::sin(down) }));
    axes.SetRow(2, axes.GetRow(0).Cross(axes.GetRow(1)));
    Quat rotation;
    QuatFromMatrix(axes, &rotation);
    return rotation;
}

BodyPlan MakePlan()
{
    BodyPlan dragon;
    dragon.Bone("Body", "Root", { 0, 3, -0.8f });
    // Left comes first, and on each side the hind leg before the foreleg. So the legs are 0 hind
    // left, 1 fore left, 2 hind right and 3 fore right; MakeSmash steps with 1 and 3.
    for (const Side& side : { Left, Right })
    {
        dragon.Limb({ side + "Haunch", side + "Hock", side + "HindFoot" }, "Body",
                    { side({ 0.95f, 2.8f, -2 }), side({ 1.45f, 1.7f, -1.1f }), side({ 1.35f, 0.3f, -2 }) },
                    0.9f);
        dragon.Limb({ side + "Arm", side + "ForeArm", side + "Foot" }, "Body",
                    { side({ 0.95f, 3, 1.3f }), side({ 1.4f, 1.8f, 0.6f }), side({ 1.3f, 0.3f, 1.5f }) },
                    0.9f);
        dragon.Bone(side + "Wing", "Body", side(Shoulder));
        dragon.Bone(side + "WingElbow", side + "Wing", side(Elbow));
        // The fingers share one joint at the wrist and hang from the elbow's bone, so they close
        // like a fan when the wing folds.
        for (const Finger& finger : Fingers)
            dragon.Bone(side + finger.m_pBone, side + "WingElbow", side(Wrist));
    }
    dragon.Chain("Neck", "Body",
                 { { 0, 3.5f, 1.9f },
                   { 0, 4.1f, 2.55f },
                   { 0, 4.8f, 2.95f },
                   { 0, 5.4f, 3.35f },
                   { 0, 5.85f, 3.95f },
                   { 0, 6, 4.65f } });
    dragon.Bone("Head", "Neck", { 0, 5.95f, 5.2f });
    dragon.Bone(JawBone, "Head", { 0, 5.72f, 5.45f }, GetJawAxes());
    std::vector<Vec3> tail;
    // The drop from bone to bone shrinks from 0.39 to 0.03, so the tail levels off: Tail1 lies 2.9
    // high, Tail8 1.43.
    for (int i = 0; i < 8; ++i)
        tail.push_back({ 0, 2.9f - 0.42f * i + 0.03f * i * i, -2.9f - 0.85f * i });
    dragon.Chain("Tail", "Body", tail);
    return dragon;
}

// Darker on its back, and light below.
std::uint32_t Shade(const Vec3& place, std::uint32_t colour)
{
    // Slanting bands: half the height counts along with the length, and the sine comes round every
    // 2 * Pi / 2.6, about 2.4 metres. At their strongest they go 0.65 of the way to Dark.
    const float stripe = std::sin(2.6f * (place.z + 0.5f * place.y));
    return MixColours(colour, Dark, 0.65f * SmoothRamp(stripe, 0.2f, 0.9f));
}

void AddTrunk(Sculpture& shape, const BodyPlan& dragon)
{
    // This ring lies inside the trunk, which reaches back to z = -2.9, so the two tubes overlap.
    std::vector<Sculptor::Section> tail = { { { 0, 3.05f, -2.2f }, 1, 1, Scales } };
    // One ring for each of the eight tail bones of MakePlan. The radius runs from 0.76 down to
    // 0.06; with a ninth bone it would fall below 0, so a longer tail needs a slower taper.
    for (int i = 1; i <= 8; ++i)
        tail.push_back(
            Sculptor::Round(dragon.GetPlace("Tail" + std::to_string(i)), 0.86f - 0.1f * i, Scales));
    tail.push_back(Sculptor::Round(tail.back().m_place + Vec3{ 0, 0.1f, -1 }, 0.01f, Dark));
    shape.Along("scales", { "Body", "Tail" }, 0.4f).Painted(Shade).AddTube(tail, 14, 0, 5);

    // The rings from z = 1.9 to 4.65 lie at or close to the six neck joints, so the neck has a
    // ring where it bends. They are written out here: whoever moves a joint in MakePlan must move
    // its ring too.
    const auto trunk = shape.Along("scales", { "Body", "Neck", "Head" }, 0.35f).Painted(Shade);
    trunk.AddTube({ { { 0, 3, -2.9f }, 0.5f, 0.5f, Scales },
                    { { 0, 3.1f, -2 }, 1.05f, 1.05f, Scales },
                    { { 0, 3.05f, -0.6f }, 1.15f, 1.2f, Scales },
                    { { 0, 3.15f, 0.9f }, 1.2f, 1.3f, Scales },
                    { { 0, 3.5f, 1.9f }, 0.85f, 0.95f, Scales },
                    { { 0, 4.15f, 2.55f }, 0.58f, 0.62f, Scales },
                    { { 0, 4.8f, 2.95f }, 0.48f, 0.5f, Scales },
                    { { 0, 5.4f, 3.35f }, 0.44f, 0.46f, Scales },
                    { { 0, 5.85f, 3.95f }, 0.42f, 0.42f, Scales },
                    { { 0, 6, 4.65f }, 0.42f, 0.42f, Scales },
                    { { 0, 5.98f, 5.1f }, 0.45f, 0.42f, Scales } },
                  18, 0, 6);
    // The plates of throat and chest.
    std::vector<Sculptor::Section> plates;
    const Vec3 throat[] = { { 0, 5.72f, 4.9f }, { 0, 5.62f, 4.2f }, { 0, 5.2f, 3.65f }, { 0, 4.6f, 3.3f },
                            { 0, 3.85f, 3 },    { 0, 3.05f, 2.5f }, { 0, 2.4f, 1.5f },  { 0, 2.2f, 0.2f },
                            { 0, 2.2f, -1.2f }, { 0, 2.4f, -2.4f } };
    // The plates widen from 0.3 to 0.84 at the seventh and keep that width. Darkened and plain
    // ones take turns.
    for (int i = 0; i < 10; ++i)
        plates.push_back(
            { throat[i], 0.3f + 0.09f * std::min(i, 6), 0.2f, i % 2 ? Belly : Darken(Belly, 0.6f) });
    shape.Along("chitin", { "Body", "Neck", "Head" }, 0.35f).AddTube(plates, 12, 0, 3);

    // A crest from its head to the end of its tail.
    const auto addSpike = [&](const std::string& bone, const Vec3& root, float height)
    {
        // The offsets scale with the height, so a spike keeps its form at each size; its tip leans
        // back by 0.75 of its height.
        shape.On("chitin", bone)
            .AddTube({ { root, 0.07f * height, 0.34f * height, Dark },
                       { root + Vec3{ 0, 0.45f, -0.2f } * height, 0.05f * height, 0.2f * height, Dark },
                       { root + Vec3{ 0, 1, -0.75f } * height, 0, 0, Horn } },
                     8);
    };
    const auto addCrest = [&](const char* chain, float above, float height)
    {
        for (const std::string& bone : dragon.GetBones(chain))
        {
            addSpike(bone, dragon.GetPlace(bone) + WorldUp * above, height);
            // The distance from the spine shrinks along with the spike as the body thins. On the
            // neck they go from 0.55 and 0.9 at the first bone to about 0.26 and 0.56 at the
            // sixth.
            above *= 0.86f;
            height *= 0.91f;
        }
    };
    addCrest("Neck", 0.55f, 0.9f);
    addCrest("Tail", 0.7f, 1);
    for (const float z : { 1.2f, 0.3f, -0.6f, -1.5f })
        addSpike("Body", { 0, 4.1f, z }, 1.05f);
}

void AddHead(Sculpture& shape)
{
    const Sculptor head = shape.On("scales", "Head").Painted(Shade);
    head.AddTube({ { { 0, 6, 4.9f }, 0.42f, 0.4f, Scales },
                   { { 0, 6.08f, 5.35f }, 0.52f, 0.36f, Scales },
                   { { 0, 6.02f, 5.9f }, 0.36f, 0.24f, Scales },
                   { { 0, 5.95f, 6.5f }, 0.3f, 0.18f, Scales },
                   { { 0, 5.94f, 6.85f }, 0.24f, 0.16f, Scales },
                   { { 0, 5.9f, 7 }, 0.1f, 0.07f, Dark } },
                 14, 0, 3);
    // What opens with the mouth belongs to JawBone: this tube, the oval in it and the lower teeth.
    // The upper teeth stay with Head.
    shape.On("scales", JawBone)
        .AddTube({ { { 0, 5.72f, 5.1f }, 0.34f, 0.16f, Belly },
                   { { 0, 5.66f, 5.6f }, 0.34f, 0.14f, Belly },
                   { { 0, 5.68f, 6.3f }, 0.24f, 0.1f, Belly },
                   { { 0, 5.72f, 6.78f }, 0.16f, 0.07f, Belly },
                   { { 0, 5.74f, 6.88f }, 0.06f, 0.03f, Dark } },
                 12, 0, 3);
    shape.On("skin", JawBone).AddOval({ 0, 5.78f, 6 }, { 0.2f, 0.05f, 0.62f }, 0xA02818);
    const auto addHorn = [&](const Vec3& root, const Vec3& middle, const Vec3& tip, float thickness)
    {
        shape.On("bark", "Head")
            .AddTube({ Sculptor::Round(root, thickness, Dark),
                       Sculptor::Round(middle, 0.7f * thickness, Horn), Sculptor::Round(tip, 0.01f, Horn) },
                     8, 0, 2);
    };
    for (const Side& side : { Left, Right })
    {
        addHorn(side({ 0.28f, 6.3f, 5.1f }), side({ 0.5f, 6.85f, 4.4f }), side({ 0.45f, 6.9f, 3.5f }), 0.16f);
        addHorn(side({ 0.42f, 6.05f, 5.05f }), side({ 0.8f, 6.1f, 4.6f }), side({ 0.95f, 6.2f, 4 }), 0.1f);
        addHorn(side({ 0.2f, 6.12f, 6.7f }), side({ 0.24f, 6.3f, 6.62f }), side({ 0.24f, 6.42f, 6.45f }),
                0.06f);
        shape.On("glow", "Head").AddOval(side({ 0.37f, 6.17f, 5.66f }), { 0.07f, 0.075f, 0.1f }, 0xFFB020);
        // Set farther out than the glowing oval, or it would vanish inside it.
        shape.On("skin", "Head").AddOval(side({ 0.425f, 6.17f, 5.69f }), { 0.022f, 0.07f, 0.03f }, 0x080404);
        for (int tooth = 0; tooth < 6; ++tooth)
        {
            // Six teeth follow the gum as it narrows, from 0.3 aside at the back to 0.16 at the
            // front. The third and the last are the long ones.
            const float along = tooth / 5.0f;
            const Vec3 gum = side({ std::lerp(0.3f, 0.16f, along), 5.86f, std::lerp(5.8f, 6.85f, along) });
            const float length = tooth == 5 || tooth == 2 ? 0.24f : 0.15f;
            shape.On("skin", "Head").AddRod(gum, gum - WorldUp * length, 0.035f, 0.004f, Horn);
            // The gum is on its side already, so just the offset goes through side, which makes it
            // 0.05 inwards on either. Lower teeth thus stand farther in and farther back than the
            // upper ones.
            const Vec3 below = gum + side({ -0.05f, -0.12f, -0.09f });
            shape.On("skin", JawBone).AddRod(below, below + WorldUp * (0.8f * length), 0.03f, 0.004f, Horn);
        }
    }
}

void AddLeg(Sculpture& shape, const BodyPlan& dragon, const std::array<std::string, 3>& bones, float thick)
{
    const Vec3 hip = dragon.GetPlace(bones[0]);
    const Vec3 knee = dragon.GetPlace(bones[1]);
    const Vec3 ankle = dragon.GetPlace(bones[2]);
    // Body has a part in the skinning, so the top ring, 0.3 above the hip, can blend into the
    // trunk instead of swinging with the thigh.
    shape.Along("scales", { "Body", bones[0], bones[1], bones[2] }, 0.15f)
        .Painted(Shade)
        .AddTube({ Sculptor::Round(hip + WorldUp * 0.3f, 0.9f * thick, Scales),
                   Sculptor::Round(Lerp(hip, knee, 0.4f), thick, Scales),
                   Sculptor::Round(knee, 0.6f * thick, Scales),
                   Sculptor::Round(Lerp(knee, ankle, 0.5f), 0.48f * thick, Scales),
                   Sculptor::Round(ankle, 0.4f * thick, Scales),
                   Sculptor::Round(ankle + Vec3{ 0, -0.12f, 0.25f }, 0.42f * thick, Scales) },
                 12, 0, 3);
    for (int toe = -1; toe <= 1; ++toe)
    {
        // The toes spread from 0.16 apart at the root to 0.32 at the end. With the ankle 0.3 high
        // they end at 0.1 and their claws at 0.01, just above the ground; a lower ankle in
        // MakePlan would sink them.
        const Vec3 root = ankle + Vec3{ 0.16f * toe, -0.12f, 0.2f };
        const Vec3 end = ankle + Vec3{ 0.32f * toe, -0.2f, 0.75f };
        shape.On("scales", bones[2])
            .AddTube({ Sculptor::Round(root, 0.15f, Scales),
                       Sculptor::Round(Lerp(root, end, 0.6f), 0.12f, Scales),
                       Sculptor::Round(end, 0.09f, Dark) },
                     8, 0, 2);
        shape.On("skin", bones[2])
            .AddRod(end, end + Vec3{ 0.04f * toe, -0.09f, 0.32f }, 0.075f, 0.005f, Horn);
    }
}

// The nearer a place is to one of the two lines, the more it goes with that bone.
SkinningAt Between(const std::string& boneA, const Vec3& fromA, const Vec3& toA, const std::string& boneB,
                   const Vec3& fromB, const Vec3& toB)
{
    const auto getDistance = [](const Vec3& place, const Vec3& from, const Vec3& to)
    {
        // Finds the nearest point between the two ends, which must differ. The added 0.001 keeps
        // the sum of both distances above 0 where the lines meet, as those of two fingers do at
        // the wrist.
        const Vec3 way = to - from;
        const float along = std::clamp((place - from).Dot(way) / way.Dot(way), 0.0f, 1.0f);
        return Distance(place, from + way * along) + 0.001f;
    };
    // Captures by value, as the function is called after Between has returned.
    return [=](const Vec3& place)
    {
        const float a = getDistance(place, fromA, toA);
        const float b = getDistance(place, fromB, toB);
        // At 0.1 from the first line and 0.3 from the second, a quarter goes to boneB. On a line
        // nearly everything goes to that line's bone, so two sheets that share a finger hold
        // together there.
        return Skinning(boneA).Towards(boneB, a / (a + b));
    };
}

void AddWing(Sculpture& shape, const Side& side)
{
    const auto arm = shape.Along("scales", { side + "Wing", side + "WingElbow" }, 0.1f);
    arm.AddTube({ Sculptor::Round(side(Shoulder), 0.3f, Scales),
                  Sculptor::Round(side(Lerp(Shoulder, Elbow, 0.5f)), 0.24f, Scales),
                  Sculptor::Round(side(Elbow), 0.17f, Scales), Sculptor::Round(side(Wrist), 0.15f, Scales) },
                10, 0, 2);
    shape.On("skin", side + "WingElbow")
        .AddRod(side(Wrist), side(Wrist + Vec3{ 0.1f, 0.5f, 0.35f }), 0.1f, 0.01f, Horn);
    for (const Finger& finger : Fingers)
        shape.On("scales", side + finger.m_pBone)
            .AddTube(
                { Sculptor::Round(side(Wrist), 0.11f, Scales),
                  Sculptor::Round(side(Lerp(Wrist, finger.m_tip, 0.5f) + WorldUp * 0.15f), 0.075f, Scales),
                  Sculptor::Round(side(finger.m_tip), 0.015f, Horn) },
                7, 0, 2);

    // The skin hangs between them, and is cut out at its edge.
    struct Rib
    {
        std::string m_bone;
        Vec3 m_from;
        Vec3 m_to;
    };
    // Four ribs make three sheets. The last rib runs from the upper arm to the flank and goes with
    // Body, so the inner edge of the skin stays with the trunk while the wing moves.
    std::vector<Rib> ribs;
    for (const Finger& finger : Fingers)
        ribs.push_back({ side + finger.m_pBone, side(Wrist), side(finger.m_tip) });
    ribs.push_back({ "Body", side(Lerp(Shoulder, Elbow, 0.4f)), side(WingRoot) });
    for (std::size_t i = 1; i < ribs.size(); ++i)
    {
        const Rib &a = ribs[i - 1], &b = ribs[i];
        constexpr int Columns = 9, Rows = 8;
        shape.Form("wing", Between(a.m_bone, a.m_from, a.m_to, b.m_bone, b.m_from, b.m_to))
            .AddSheet(Columns, Rows,
                      [&](int column, int row) -> Sculptor::Point
                      {
                          // From one rib to the next, across runs from 0 to 1, and sag is 0 at
                          // either rib and 1 half-way. There the sheet ends at 0.78 of its length,
                          // which cuts the hem into an arc, and its edge hangs 0.195 lower. As
                          // nothing sags on the ribs, neighbouring sheets meet there.
                          const float across = column / (Columns - 1.0f);
                          const float sag = std::sin(Pi * across);
                          const float down = (row / (Rows - 1.0f)) * (1 - 0.22f * sag);
                          const Vec3 place =
                              Lerp(Lerp(a.m_from, a.m_to, down), Lerp(b.m_from, b.m_to, down), across);
                          return { place - WorldUp * (0.25f * sag * down),
                                   MixColours(Membrane, Dark, 0.5f * down),
                                   0,
                                   { across, down } };
                      });
    }
}

// Its chain is broken, but not its collar.
void AddCollar(Sculpture& shape, const BodyPlan& dragon)
{
    // The collar is lined up with the way to the next joint but is rigid on Neck3, so it does not
    // bend with the scales under it.
    const Vec3 middle = dragon.GetPlace("Neck3");
    const Vec3 along = (dragon.GetPlace("Neck4") - middle).Normalized();
    shape.On("skin", "Neck3")
        .AddTube({ Sculptor::Round(middle - along * 0.16f, 0.56f, Iron), Sculptor::Round(middle, 0.6f, Iron),
                   Sculptor::Round(middle + along * 0.16f, 0.54f, Iron) },
                 16);
    // The links start 0.34 apart but are 0.4 long, so each overlaps the next by 0.06. They belong
    // to Neck3 as well and swing stiffly with it.
    for (int link = 0; link < 6; ++link)
    {
        const Vec3 top = middle + Vec3{ 0.06f * (link % 2), -0.5f - 0.34f * link, 0.35f };
        shape.On("skin", "Neck3")
            .AddRod(top, top - WorldUp * 0.4f, 0.08f, 0.08f, link % 2 ? Iron : Darken(Iron, 0.7f));
    }
}

// 0: folded along its back, 1: spread.
BodyPose Spread(const BodyPose& pose, float share)
{
    // The wing is modelled spread, so these are the angles of folding: at a share of 0 they count
    // in full, at 1 they vanish. With a spread of 1 the breath in Stand takes the share to 1.02,
    // which opens the wing slightly farther than modelled.
    const float fold = 1 - share;
    return pose.Both("Wing", 0, 38 * fold, -12 * fold)
        .Both("WingElbow", 0, -18 * fold, 30 * fold)
        .Both("Finger1", 25 * fold, 92 * fold, 38 * fold)
        .Both("Finger2", 14 * fold, 58 * fold, 28 * fold)
        .Both("Finger3", 0, 26 * fold, 16 * fold);
}

BodyPose Stand(const BodyPlan& dragon, float phase, float spread = 0.12f)
{
    // The sines go through whole periods, so phase 1 repeats phase 0 and the cycle closes. The
    // body rises and sinks by 0.05 while the feet stay, so the knees take up the breath.
    const float breath = std::sin(2 * Pi * phase);
    return Spread(dragon, spread + 0.02f * breath)
        .Move("Body", { 0, 0.05f * breath, 0 })
        .Turn("Head", 3 * breath, 5 * std::sin(2 * Pi * phase + 1))
        .Wave("Neck", phase, 0.6f, 1.5f, 2.5f)
        .Wave("Tail", phase, 0.7f, 1, 7);
}

BodyPose Lie(const BodyPlan& dragon, float phase)
{
    const float breath = std::sin(2 * Pi * phase);
    // The body sinks by about 1.75 over feet that stay, which folds the legs. Neck1 gets 62 of its
    // own and a sixth of the next 20, about 65 together. A yaw to the right swings what lies
    // behind to the left, so 55 on the neck and -70 on the tail both curl to the right.
    return Spread(dragon, 0)
        .Move("Body", { 0, -1.75f + 0.06f * breath, 0 })
        .Turn("Neck1", 62)
        .Turn("Neck", 20, 55)
        .Turn("Head", -20, 10)
        .Turn("Tail", 8, -70);
}

BodyPose Roar(const BodyPlan& dragon, float phase, float spread = 0.3f)
{
    // Five shakes a cycle; it takes a whole number for the end to meet the beginning. At phase 0
    // the shake is 0, so the smash, built from there, has the jaw open by 36.
    const float shake = std::sin(10 * Pi * phase);
    return Stand(dragon, phase, spread)
        .Turn("Neck", -12, 3 * shake)
        .Turn("Head", -8, 4 * shake)
        .Turn(JawBone, 36 + 4 * shake);
}

AnimData MakeFlapping(const BodyPlan& dragon)
{
    return MakeCycle(1.6f,
                     [&](float phase)
                     {
                         const float beat = std::cos(2 * Pi * phase); // 1: its wings are up
                         // The body is moved up by 0.6 when the wings are down and by 0.1 when
                         // they are up, as if the stroke lifted it. The elbow trails the shoulder
                         // by 0.9 radians, about 0.23 of the 1.6 seconds. The last turn takes back
                         // the -12 that Roar gives the neck, since turns add up.
                         return Roar(dragon, phase, 1)
                             .Move("Body", { 0, 0.35f - 0.25f * beat, -0.3f })
                             .Turn("Body", -14)
                             .Both("Wing", 0, 0, -38 * beat)
                             .Both("WingElbow", 0, 0, -16 * std::cos(2 * Pi * phase - 0.9f))
                             .Turn("Neck", 12);
                     });
}

AnimData MakeSmash(const BodyPlan& dragon)
{
    // The forefeet, legs 1 and 3, leave the ground and draw 0.3 inwards; the hind feet stay where
    // they stand.
    const BodyPose reared = Roar(dragon, 0, 0.7f)
                                .Move("Body", { 0, 0.7f, -0.7f })
                                .Turn("Body", -24)
                                .Step(1, { 0.3f, 2.6f, 0.9f })
                                .Step(3, { -0.3f, 2.3f, 0.8f })
                                .Turn("Neck", -15, -30);
    // It starts from Roar again, not from the reared pose, and has no steps, so the forefeet are
    // back on the ground.
    const BodyPose slammed = Roar(dragon, 0, 0.9f)
                                 .Move("Body", { 0, -0.7f, 0.5f })
                                 .Turn("Body", 10)
                                 .Turn("Neck", 62, 38)
                                 .Turn("Head", -25, 0, 20)
                                 .Turn("Tail", -25, 50);
    // These turns are differences from the slammed pose: the yaw given to the neck goes from 38 to
    // -38, the roll of the head from 20 to -20 and the yaw of the tail from 50 to -50.
    const BodyPose swept = slammed.Turn("Neck", -8, -76).Turn("Head", 0, 0, -40).Turn("Tail", 0, -100);
    // Two equal keys in a row hold a pose: the blow from 1.15 to 1.4 and the end of the sweep from
    // 2 to 2.3. Stand is taken at the same phase at both ends, as the cycle has to close.
    return MakeCycle({ { 0, Stand(dragon, 0) },
                       { 0.8f, reared },
                       { 1.15f, slammed },
                       { 1.4f, slammed },
                       { 2, swept },
                       { 2.3f, swept },
                       { 3.4f, Stand(dragon, 0) } });
}

// clang-format off
EffectData MakeFire() // against its own z
{
    // Flames, sparks and smoke leave at 17, 14 and 9. The smoke is the slowest and lives longest,
    // up to 1.8 seconds, so it trails behind the flames, and it rises as it goes.
    EffectData fire;
    AddFire(fire).Rate(110).Life(0.7f, 0.95f).Size(0.5f, 0.8f).Grow(2.6f).Fade(0.03f, 0.6f).Soft(0.3f)
        .At({}, { 0.1f, 0.1f, 0.1f }).Velocity({ 0, 0, -17 }, { 1.1f, 0.9f, 2 }).Drag(0.4f).Bright(0.4f);
    AddSparks(fire).Rate(60).Life(0.6f, 1.1f).Size({ 0.04f, 0.3f, 0 }).Velocity({ 0, 0.5f, -14 }, { 2.5f, 2, 3 }).Drag(0.5f);
    AddSmoke(fire, 0x70302820).Rate(14).Life(1.2f, 1.8f).Size(1, 1.4f).Grow(1.4f).Fade(0.3f, 0.4f)
        .Velocity({ 0, 1.6f, -9 }, { 1.2f, 0.6f, 2 }).Drag(0.6f).With(PFX_LAYER_LOW_RESOLUTION);
    fire.AddLight(0xFFA050, 2, 9);
    return fire;
}

EffectData MakeHotStone()
{
    // The sparks rise from around the stone, while the glow is given no velocity.
    EffectData stone;
    AddSparks(stone).Rate(16).Life(0.6f, 1.3f).At({}, { 0.8f, 1.2f, 0.8f }).Velocity({ 0, 1, 0 }, { 0.6f, 0.5f, 0.6f });
    stone.AddLayer("fx_glow").Rate(8).Life(0.5f).Size(3.5f).Colour(0x60FF7020).Fade(0.4f, 0.5f).Soft(0.8f);
    stone.AddLight(0xFF7030, 1.2f, 4);
    return stone;
}
// clang-format on
}

void MakeDragon(PackWriter& pack, LevelData& level)
{
    // The plan must outlive the sculpture and the poses: the one keeps a reference to it, the
    // others a pointer.
    const BodyPlan dragon = MakePlan();
    Sculpture shape(pack, dragon);
    AddTrunk(shape, dragon);
    AddHead(shape);
    AddCollar(shape, dragon);
    for (const Side& side : { Left, Right })
    {
        AddLeg(shape, dragon, { side + "Haunch", side + "Hock", side + "HindFoot" }, 0.72f);
        AddLeg(shape, dragon, { side + "Arm", side + "ForeArm", side + "Foot" }, 0.58f);
        AddWing(shape, side);
    }
    // Comes after the last shape, since it writes the mesh that the calls above have filled.
    shape.Write("Dragon");

    // The rows of the moves below ask for these animations by name, so a name changed here must
    // change there too.
    Animations anims = {
        { "lie", MakeCycle(6, [&](float phase) { return Lie(dragon, phase); }) },
        { "stand", MakeCycle(4, [&](float phase) { return Stand(dragon, phase); }) },
        { "roar", MakeCycle(2.5f, [&](float phase) { return Roar(dragon, phase); }) },
        { "flap", MakeFlapping(dragon) },
        { "smash", MakeSmash(dragon) },
    };
    std::vector<MoveNode> round; // from its left to its right
    for (const int yaw : { -75, 0, 75 })
    {
        const std::string name = "head_" + std::to_string(yaw);
        // It is 1 to either side and 0 ahead, so the neck bends by 27 when it points ahead and by
        // 19 when it is turned, shared among its six bones.
        const float aside = std::fabs(yaw) / 75.0f;
        // A single key makes a still pose. The creature at rest is subtracted from it, and the
        // difference can be added to whatever the main layer plays.
        anims[name] = MakeAdditive(MakeAnim({ { 0, BodyPose(dragon)
                                                       .Turn("Neck", 27 - 8 * aside, yaw)
                                                       .Turn("Head", -34)
                                                       .Turn(JawBone, 27) } }),
                                   dragon);
        round.emplace_back(name);
    }

    MoveLayer moves = { "DragonMoveTree",
                        { { "Idle", "lie", "bEndAttack", false, { { "Audio", 0.1f, "Play_Dragon_Breath" } } },
                          { "Awake", "stand" } } };
    // This goes for Idle and Awake; the held rows are set afterwards and keep the time that
    // MoveRow gives them.
    for (MoveRow& row : moves.m_rows)
        row.m_milliseconds = 1200;
    moves.m_heldRows = {
        { "Angry", "roar", "bAngry", false, { { "Audio", 0.02f, "Play_Dragon_Roar" } }, "Awake" },
        { "WingFlap",
          "flap",
          "bWingFlap",
          false,
          { { "Audio", 0.02f, "Play_Dragon_Roar" }, { "Audio", 0.1f, "Play_Dragon_Wings" } },
          "Awake" },
        { "SmashStuff",
          "smash",
          "bSmashStuff",
          false,
          { { "Audio", 0.1f, "Play_Dragon_Roar" }, { "Audio", 0.33f, "Play_Collapse" } },
          "Awake" },
    };
    // The second layer is marked additive because its three animations are differences; a layer of
    // whole poses must not be. It has a weight parameter of its own beside that of the main layer.
    WriteMoves(pack, "Dragon", dragon.GetSkeleton(), anims,
               { moves,
                 { "DragonHeadMoveTree",
                   { { "MoveHead", MoveNode::Blend("dragonHeadDirection", round) } },
                   { .m_weightParam = "HeadLayerWeight", .m_additive = true } } },
               { "MainLayerWeight" });

    MakeFire().Write(pack, "dragon_fire");
    MakeHotStone().Write(pack, "hot_stone");
    // The last name has to be the one under which the fire was written above.
    DefineEffect(level, "M01_VFX_Dragon_Fire", "dragon_fire")
        .Set("Creation", "Immediate")
        .Set("AudioStartEvent", "Play_DragonFire")
        .Set("AudioStopEvent", "Stop_DragonFire");
    DefineAttributes(level, "Dragon", 5);
}
