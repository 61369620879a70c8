/*
 * Makes a big and a small spider, each with its mesh, clips, move tree and level attributes.
 * MakeFigure lays out the bones, WriteFigure shapes a skin around them, and the pose functions
 * bend the same plan into clips, which WriteMoves stores with the trees that play them. Both
 * spiders share the shape, the idle, the bite and the gait, and differ in size, colours and
 * speeds. Legs are known by number, so the order in which MakeFigure adds the limbs binds the
 * gaits, the curling and the lifted front legs.
 */
#include "SampleData/Content/src/Figures/Moves.h"

#include <cmath>

namespace
{
constexpr int LegCount = 8; // in pairs from the front, the left one first
const Vec3 BelowBelly = { 0, -0.4f, 0.2f };

struct SpiderLook
{
    std::uint32_t m_shell;
    std::uint32_t m_marks;
    std::uint32_t m_eyes;
};

// Pairs count from 0 but bone names from 1, so pair 0 gives the names ending in "Hip1", "Knee1"
// and "Tip1". The limbs and their skin both take names from here, and AddLeg relies on the order
// hip, knee, tip.
std::array<std::string, 3> GetLegBones(const Side& side, int pair)
{
    const std::string number = std::to_string(pair + 1);
    return { side + "Hip" + number, side + "Knee" + number, side + "Tip" + number };
}

BodyPlan MakeFigure(float size)
{
    static constexpr Vec3 Tips[] = {
        { 0.6f, 0, 1.25f }, { 1.08f, 0, 0.72f }, { 1.12f, 0, -0.1f }, { 0.85f, 0, -0.85f }
    };
    BodyPlan spider(size);
    spider.Bone("Body", "Root", { 0, 0.62f, 0.2f });
    spider.Bone("Abdomen", "Body", { 0, 0.66f, -0.05f });
    for (const Side& side : { Left, Right })
        spider.Bone(side + "Fang", "Body", side({ 0.08f, 0.58f, 0.6f }));
    // With the pair outside and the side inside, the left leg is number 2 * pair and the right one
    // 2 * pair + 1, which GetFall and LiftFrontLegs count on. Tips has four entries, so pair must
    // stay below 4.
    for (int pair = 0; pair < 4; ++pair)
        for (const Side& side : { Left, Right })
        {
            const Vec3 hip = { 0.17f, 0.6f, 0.44f - 0.15f * pair };
            // The knee stands 0.42 of the way from hip to tip, then gets a height of its own, well
            // above the hip's 0.6, so that the leg arches. Pair 0 has its knee at about { 0.35,
            // 1.08, 0.78 }; by the last pair the height is down to 0.96.
            Vec3 knee = Lerp(hip, Tips[pair], 0.42f);
            knee.y = 1.08f - 0.04f * pair;
            spider.Limb(GetLegBones(side, pair), "Body", { side(hip), side(knee), side(Tips[pair]) });
        }
    return spider;
}

void AddBody(Sculpture& shape, const SpiderLook& look)
{
    const std::uint32_t shell = look.m_shell, dark = Darken(shell, 0.55f);
    shape.On("chitin", "Body")
        .AddTube({ { { 0, 0.64f, -0.08f }, 0.06f, 0.05f, dark },
                   { { 0, 0.66f, 0.06f }, 0.2f, 0.13f, shell },
                   { { 0, 0.67f, 0.28f }, 0.24f, 0.15f, shell },
                   { { 0, 0.68f, 0.47f }, 0.19f, 0.15f, shell },
                   { { 0, 0.66f, 0.6f }, 0.13f, 0.12f, shell },
                   { { 0, 0.63f, 0.66f }, 0.06f, 0.07f, dark } },
                 14);
    // Bands across the back, which meet in its middle.
    const auto marks = [&](const Vec3& place, std::uint32_t colour)
    {
        // The value is the same along z = c + 0.8 * |x|, so each band is a chevron with its point
        // on the middle line and its arms running forward. Bands repeat every 2 * Pi / 22, about
        // 0.29 along z.
        const float band = std::sin(22 * (place.z - 0.8f * std::fabs(place.x)));
        // The ramps are multiplied, so a mark needs both a band value above 0.3 and a height above
        // 0.75; the belly keeps its own colour.
        return MixColours(colour, look.m_marks,
                          SmoothRamp(band, 0.3f, 0.8f) * SmoothRamp(place.y, 0.75f, 0.95f));
    };
    shape.On("fur", "Abdomen")
        .Painted(marks)
        .AddTube({ { { 0, 0.66f, -0.04f }, 0.05f, 0.05f, dark },
                   { { 0, 0.76f, -0.2f }, 0.26f, 0.22f, shell },
                   { { 0, 0.83f, -0.48f }, 0.4f, 0.35f, shell },
                   { { 0, 0.79f, -0.78f }, 0.32f, 0.28f, shell },
                   { { 0, 0.69f, -0.97f }, 0.12f, 0.11f, dark },
                   { { 0, 0.67f, -1.03f }, 0.03f, 0.03f, dark } },
                 20, 0.05f, 3);

    const Sculptor eyes = shape.On("glow", "Body");
    for (const Side& side : { Left, Right })
    {
        eyes.AddOval(side({ 0.05f, 0.72f, 0.625f }), { 0.034f, 0.034f, 0.026f }, look.m_eyes);
        eyes.AddOval(side({ 0.115f, 0.715f, 0.575f }), { 0.024f, 0.024f, 0.022f }, look.m_eyes);
        eyes.AddOval(side({ 0.065f, 0.79f, 0.555f }), { 0.02f, 0.018f, 0.02f }, look.m_eyes);
        eyes.AddOval(side({ 0.15f, 0.76f, 0.49f }), { 0.018f, 0.018f, 0.018f }, look.m_eyes);
        // The fang, its tip and the feeler all hang on this one bone, so Both("Fang", ...) in the
        // poses swings them together.
        const Sculptor fang = shape.On("chitin", side + "Fang");
        fang.AddTube({ { side({ 0.07f, 0.62f, 0.56f }), 0.05f, 0.06f, shell },
                       { side({ 0.08f, 0.53f, 0.68f }), 0.06f, 0.065f, shell },
                       { side({ 0.08f, 0.42f, 0.71f }), 0.045f, 0.05f, dark } },
                     8);
        fang.AddTube({ { side({ 0.085f, 0.43f, 0.71f }), 0.026f, 0.026f, 0x100C0A },
                       { side({ 0.075f, 0.32f, 0.73f }), 0.02f, 0.02f, 0x100C0A },
                       { side({ 0.04f, 0.23f, 0.68f }), 0.004f, 0.004f, 0x403028 } },
                     6);
        // A feeler beside it.
        shape.On("chitin", side + "Fang")
            .AddTube({ { side({ 0.14f, 0.6f, 0.54f }), 0.03f, 0.03f, shell },
                       { side({ 0.22f, 0.68f, 0.74f }), 0.03f, 0.03f, shell },
                       { side({ 0.18f, 0.5f, 0.9f }), 0.022f, 0.022f, look.m_marks },
                       { side({ 0.14f, 0.4f, 0.92f }), 0.01f, 0.01f, dark } },
                     6);
    }
}

void AddLeg(Sculpture& shape, const BodyPlan& spider, const SpiderLook& look,
            const std::array<std::string, 3>& bones)
{
    const Vec3 hip = spider.GetPlace(bones[0]);
    const Vec3 knee = spider.GetPlace(bones[1]);
    const Vec3 tip = spider.GetPlace(bones[2]);
    const std::uint32_t shell = look.m_shell, joint = look.m_marks, dark = Darken(shell, 0.5f);
    const Sculptor leg = shape.Along("chitin", { bones.begin(), bones.end() }, 0.03f);
    // The rings run from hip to tip in order. Those in the joint colour make two stripes, one at
    // the knee and one at 0.62 of the lower leg, where the tube also swells from 0.03 to 0.034.
    leg.AddTube({ Sculptor::Round(hip, 0.05f, dark), Sculptor::Round(Lerp(hip, knee, 0.4f), 0.066f, shell),
                  Sculptor::Round(Lerp(hip, knee, 0.85f), 0.046f, shell),
                  Sculptor::Round(knee, 0.056f, joint),
                  Sculptor::Round(Lerp(knee, tip, 0.12f), 0.046f, joint),
                  Sculptor::Round(Lerp(knee, tip, 0.3f), 0.044f, shell),
                  Sculptor::Round(Lerp(knee, tip, 0.55f), 0.03f, shell),
                  Sculptor::Round(Lerp(knee, tip, 0.62f), 0.034f, joint),
                  Sculptor::Round(Lerp(knee, tip, 0.75f), 0.02f, dark), Sculptor::Round(tip, 0.006f, dark) },
                8);
    // Bristles.
    for (const float along : { 0.2f, 0.34f, 0.48f })
    {
        const Vec3 root = Lerp(knee, tip, along);
        // Bristles point away from the body and slightly up. Flattening comes before Normalized,
        // so each reaches 0.12 outwards however steep the leg is.
        const Vec3 out = Flattened(tip - hip).Normalized() * 0.12f + WorldUp * 0.03f;
        leg.AddRod(root, root + out, 0.009f, 0.001f, dark);
    }
}

// Which legs move together.
float GetFall(int leg)
{
    const int pair = leg / 2;
    // Legs 0, 3, 4 and 7 get 0, 0.06, 0.12 and 0.18; legs 1, 2, 5 and 6 get 0.5, 0.56, 0.62 and
    // 0.68. Neighbours, along a side or across, are thus in opposite groups, and within a group
    // the legs follow one another from front to back.
    return ((leg + pair) % 2 ? 0.5f : 0) + 0.06f * pair;
}

Stride MakeStride(const BodyPlan& spider, float speed, float seconds)
{
    Stride stride = { .m_speed = speed, .m_seconds = seconds, .m_lift = 0.22f };
    for (int leg = 0; leg < LegCount; ++leg)
        stride.m_falls.push_back(GetFall(leg));
    // The plan is captured by reference, so it has to live until the stride has been used.
    stride.m_body = [&spider](float phase)
    {
        // The body sways once in a cycle but bobs twice, once for each group of four legs. All the
        // waves are whole, so phase 1 meets phase 0 without a jump.
        const float sway = std::sin(2 * Pi * phase);
        return BodyPose(spider)
            .Move("Body", { 0, 0.02f * std::cos(4 * Pi * phase), 0 })
            .Turn("Body", 2, 3 * sway, 2 * sway)
            .Turn("Abdomen", 3 * std::cos(4 * Pi * phase), -6 * sway);
    };
    return stride;
}

// All feet so far towards each other below the belly.
BodyPose Curl(BodyPose pose, const BodyPlan& spider, float share)
{
    // m_places[2] is the tip of the leg. For a tip at { 0.6, 0, 1.25 } and a share of 0.6 the step
    // is { -0.36, -0.24, -0.63 }; a share of 1 would aim all the feet at one point.
    for (int leg = 0; leg < LegCount; ++leg)
        pose = pose.Step(leg, (BelowBelly - spider.GetLegs()[leg].m_places[2]) * share);
    return pose;
}

// The way is given for leg 1, the right one; leg 0 gets it with x turned round, so that the two
// move as mirror images.
BodyPose LiftFrontLegs(const BodyPose& pose, const Vec3& way)
{
    return pose.Step(0, way.Scaled({ -1, 1, 1 })).Step(1, way);
}

AnimData MakeIdle(const BodyPlan& spider)
{
    return MakeCycle(4,
                     [&](float phase)
                     {
                         const float breath = std::sin(2 * Pi * phase);
                         // The sine is above zero from 0 to 0.25 and again from 0.5 to 0.75; the
                         // comparison, used as 0 or 1, drops the second stretch. So the left front
                         // foot taps once a cycle, highest at phase 0.125.
                         const float tap = std::max(0.0f, std::sin(4 * Pi * phase)) * (phase < 0.5f);
                         return BodyPose(spider)
                             .Move("Body", { 0, -0.04f + 0.015f * breath, 0 })
                             .Turn("Body", breath, 2 * std::sin(2 * Pi * phase + 1))
                             .Turn("Abdomen", 3 * breath)
                             .Both("Fang", -8 * std::fabs(std::sin(6 * Pi * phase)))
                             .Step(0, { 0, 0.16f * tap, 0.08f * tap });
                     });
}

// It rears, and strikes half-way.
AnimData MakeBite(const BodyPlan& spider)
{
    // The same -0.04 as MakeIdle has at phase 0, so the bite begins and ends at the height of the
    // idle.
    const BodyPose ready = BodyPose(spider).Move("Body", { 0, -0.04f, 0 });
    const BodyPose reared = LiftFrontLegs(BodyPose(spider)
                                              .Move("Body", { 0, 0.16f, -0.16f })
                                              .Turn("Body", -30)
                                              .Turn("Abdomen", 22)
                                              .Both("Fang", -55),
                                          { 0.1f, 1.05f, -0.1f });
    const BodyPose struck = LiftFrontLegs(BodyPose(spider)
                                              .Move("Body", { 0, -0.1f, 0.42f })
                                              .Turn("Body", 12)
                                              .Turn("Abdomen", -14)
                                              .Both("Fang", 30),
                                          { -0.1f, 0, 0.25f });
    // The struck pose comes twice, which holds the bite from 0.5 to 0.62. Both trees sound it at
    // 0.48, just ahead, so keys and marks have to move together.
    return MakeCycle({ { 0, ready }, { 0.34f, reared }, { 0.5f, struck }, { 0.62f, struck }, { 1, ready } });
}

AnimData MakeFlinch(const BodyPlan& spider)
{
    const BodyPose struck =
        BodyPose(spider).Move("Body", { 0, -0.12f, -0.12f }).Turn("Body", -12, 0, 10).Turn("Abdomen", 15);
    // The clip starts and ends in the pose that is taken off as its base, so it adds nothing at
    // either end and can be laid over another move without a jolt.
    return MakeAdditive(MakeAnim({ { 0, spider }, { 0.1f, struck }, { 0.45f, spider } }), spider);
}

void WriteFigure(PackWriter& pack, const BodyPlan& spider, const std::string& kind, const SpiderLook& look)
{
    Sculpture shape(pack, spider);
    AddBody(shape, look);
    for (int pair = 0; pair < 4; ++pair)
        for (const Side& side : { Left, Right })
            AddLeg(shape, spider, look, GetLegBones(side, pair));
    shape.Write(kind);
}

std::vector<MoveMarker> Steps(const std::string& sound)
{
    // 0 and 0.5 are where GetFall starts its two groups, so one sound stands for four feet.
    return { { "Audio", 0, sound }, { "Audio", 0.5f, sound } };
}
}

void MakeBigSpider(PackWriter& pack, LevelData& level)
{
    const BodyPlan spider = MakeFigure(1);
    WriteFigure(pack, spider, "BigSpider", { .m_shell = 0x4A342A, .m_marks = 0xB87838, .m_eyes = 0xFFB030 });
    // "creep" and "walk" have no separate states: the Walk node blends them by "Speed", and their
    // strides are made for speeds of 1.1 and 3.
    WriteMoves(
        pack, "BigSpider", spider.GetSkeleton(),
        { { "idle", MakeIdle(spider) },
          { "creep", MakeGait(spider, MakeStride(spider, 1.1f, 1)) },
          { "walk", MakeGait(spider, MakeStride(spider, 3, 0.6f)) },
          { "bite", MakeBite(spider) } },
        { { "BigSpiderMoveTree",
            { { "Idle", "idle", "bIdle" },
              { "Walk", MoveNode::Blend("Speed", { "creep", "walk" }), "bWalk", false,
                Steps("Play_Spider_Step") },
              { "MeleeAttack",
                "bite",
                "bMeleeAttack",
                false,
                { { "Audio", 0.2f, "Play_Spider_Hiss" }, { "Audio", 0.48f, "Play_Spider_Bite" } } } } } });
    DefineAttributes(level, "BigSpider")
        .Set("Health", 100.0f)
        .Set("AttackDamage", 10.0f)
        .Set("AcquireTargetDist", 15.0f)
        .Set("KeepTargetDist", 25.0f);
}

void MakeSmallSpider(PackWriter& pack, LevelData& level)
{
    constexpr float Size = 0.42f;
    const BodyPlan spider = MakeFigure(Size);
    WriteFigure(pack, spider, "SmallSpider",
                { .m_shell = 0x2C2638, .m_marks = 0x7848A0, .m_eyes = 0x90FF60 });

    const BodyPose crouched = BodyPose(spider).Move("Body", { 0, -0.2f, -0.1f }).Turn("Body", -8);
    // Poses in the air, with way as the distance covered so far. As in MakeBite, a negative pitch
    // rears the body and a positive one dips it: the leap goes from -25 to 5.
    const auto leaping = [&](float height, float pitch, float way)
    {
        return LiftFrontLegs(BodyPose(spider)
                                 .Carry(1)
                                 .Move("Body", { 0, height, 0 })
                                 .Turn("Body", pitch)
                                 .Both("Fang", -55)
                                 .Travel({ 0, 0, way }),
                             { -0.1f, 0.4f, 0.3f });
    };
    // The last key of "jump" travels the same 5.4, so the spider straightens up where it came
    // down; the two numbers have to change together.
    const BodyPose landed = crouched.Travel({ 0, 0, 5.4f });
    const BodyPose thrownBack =
        BodyPose(spider).Carry(1).Move("Body", { 0, 0.35f, 0 }).Turn("Body", -35).Travel({ 0, 0, -0.9f });
    // Like the leap, the throw and the tumble, this pose has Carry(1); those with the feet on the
    // ground do without it.
    const BodyPose onItsBack =
        Curl(BodyPose(spider).Carry(1).Move("Body", { 0, -0.24f, 0 }).Turn("Body", 0, 0, 180), spider, 0.6f);
    // Half-way over, at 90 degrees. It is the step between standing and lying in "fall", "rise"
    // and "die".
    const BodyPose tumbling =
        Curl(BodyPose(spider).Carry(1).Move("Body", { 0, 0.4f, 0 }).Turn("Body", 0, 0, 90), spider, 0.2f);
    const BodyPose spitting = BodyPose(spider)
                                  .Move("Body", { 0, 0.1f, 0.25f })
                                  .Turn("Body", -14)
                                  .Turn("Abdomen", 35)
                                  .Both("Fang", -60);

    Stride backwards = MakeStride(spider, 1.2f, 0.5f);
    backwards.m_heading = 180;
    // A speed close to zero keeps the steps on the spot. The one clip serves both TurnLeft45 and
    // TurnRight45.
    const AnimData turning = MakeGait(spider, MakeStride(spider, 0.01f, 0.4f));
    // JumpAttackHit can break into JumpAttack before its mark at 0.75, so it carries a
    // JumpAttack_End of its own at 0.05; without that, a leap cut short would end with no such
    // mark. The link in the last list lets it in, over 80 milliseconds.
    MoveLayer moves = {
        "SmallSpiderMoveTree",
        { { "Idle", "idle", "bIdle" },
          { "Walk", "walk", "bWalk", false, Steps("Play_SmallSpider_Step") },
          { "Run", "run", "bRun", false, Steps("Play_SmallSpider_Step") },
          { "WalkBack", "walk_back", "bWalkBack" },
          { "TurnLeft45", "turn", "bTurnLeft45" },
          { "TurnRight45", "turn", "bTurnRight45" },
          { "MeleeAttack", "bite", "bMeleeAttack", false, { { "Audio", 0.48f, "Play_SmallSpider_Bite" } } },
          { "JumpAttack",
            "jump",
            "bJumpAttack",
            true,
            { { "Audio", 0.1f, "Play_SmallSpider_Hiss" },
              { "JumpAttack_Begin", 0.25f },
              { "JumpAttack_End", 0.75f } } },
          // It may cut the leap short.
          { "JumpAttackHit",
            "jump_hit",
            "bJumpAttackHit",
            true,
            { { "Audio", 0.02f, "Play_SmallSpider_Bite" }, { "JumpAttack_End", 0.05f } } },
          { "Spit",
            "spit",
            "isSpitting",
            true,
            { { "Audio", 0.3f, "Play_SmallSpider_Hiss" }, { "Throw_Potion", 0.5f } } },
          { "KO", "fall", "", true },
          { "GetUp", "rise", "bGetUp", true, {}, "Idle", "KO" },
          { "Dead", "die", "", true, { { "Audio", 0.02f, "Play_SmallSpider_Death" } } } },
        {},
        { { "JumpAttack", "JumpAttackHit", { .m_milliseconds = 80, .m_if = "bJumpAttackHit" } } }
    };
    // Clips that follow one another share a pose: "fall" ends in onItsBack, where "rise" begins,
    // and "jump_hit" starts in the air because it breaks into a leap. The nodes in moves find the
    // clips by these names, so a rename has to be made in both places.
    WriteMoves(
        pack, "SmallSpider", spider.GetSkeleton(),
        { { "idle", MakeIdle(spider) },
          { "walk", MakeGait(spider, MakeStride(spider, 1.4f, 0.5f)) },
          { "run", MakeGait(spider, MakeStride(spider, 3.6f, 0.3f)) },
          { "walk_back", MakeGait(spider, backwards) },
          { "turn", turning },
          { "bite", MakeBite(spider) },
          { "jump", MakeAnim({ { 0, spider },
                               { 0.2f, crouched },
                               { 0.35f, leaping(1, -25, 1.6f) },
                               { 0.5f, leaping(1.1f, 5, 3.6f) },
                               { 0.65f, landed },
                               { 0.85f, BodyPose(spider).Travel({ 0, 0, 5.4f }) } }) },
          { "jump_hit", MakeAnim({ { 0, leaping(0.8f, 0, 0) },
                                   { 0.25f, thrownBack },
                                   { 0.45f, crouched.Travel({ 0, 0, -1.6f }) },
                                   { 0.6f, BodyPose(spider).Travel({ 0, 0, -1.6f }) } }) },
          { "spit", MakeAnim({ { 0, spider }, { 0.3f, crouched }, { 0.45f, spitting }, { 0.8f, spider } }) },
          { "fall", MakeAnim({ { 0, spider }, { 0.2f, tumbling }, { 0.4f, onItsBack } }) },
          { "rise", MakeAnim({ { 0, onItsBack }, { 0.25f, tumbling }, { 0.5f, spider } }) },
          { "die", MakeAnim({ { 0, spider },
                              { 0.15f, tumbling },
                              { 0.35f, onItsBack },
                              { 0.8f, Curl(onItsBack, spider, 0.25f) } }) },
          { "get_hit_add", MakeFlinch(spider) } },
        { moves, MakeGetHitLayer("SmallSpiderGetHitMoveTree", { { "GetHit_End", 0.95f } }) },
        { "LocoLayerWeight" });
    // As with the big spider, KeepTargetDist is 10 above AcquireTargetDist.
    DefineAttributes(level, "SmallSpider", 0.5f)
        .Set("Health", 20.0f)
        .Set("AttackDamage", 5.0f)
        .Set("AcquireTargetDist", 20.0f)
        .Set("KeepTargetDist", 30.0f)
        .Set("XpKill", 5.0f);
}
