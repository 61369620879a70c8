/*
 * Builds a stone knight, whole and in pieces, with his moves and two ways of breaking.
 * MakeStoneKnight makes one body plan, then a second in which the bones hang straight from the
 * root, and the same mason lays the same stones over both. The moves are posed on the first plan.
 * The smashes are reckoned on the second, where a bone can fly off without dragging others along.
 * Bone names tie it together: plans, stones and poses must all use the same ones.
 */
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/src/Figures/Biped.h"
#include "SampleData/Content/src/Figures/Moves.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr std::uint32_t Stone = 0xB4B0A6;
constexpr std::uint32_t Worn = 0x8C8A84;
constexpr std::uint32_t Slit = 0x141618;
constexpr std::uint32_t Ember = 0x80D0FF; // what wakes him

// Joints in the rest pose, with y up, his face towards +z and his right side at +x. The stones
// below are placed in this same space, so a joint that moves needs its stones moved too: the elbow
// is at y 1.47, and the upper arm ends at 1.48.
constexpr Proportions Build = { .m_hips = { 0, 1.12f, 0 },
                                .m_spine = { 0, 1.3f, 0 },
                                .m_chest = { 0, 1.52f, 0 },
                                .m_neck = { 0, 1.95f, 0.02f },
                                .m_head = { 0, 2.02f, 0.03f },
                                .m_shoulder = { 0.38f, 1.86f, 0 },
                                .m_elbow = { 0.46f, 1.47f, -0.02f },
                                .m_wrist = { 0.47f, 1.1f, 0.06f },
                                .m_hip = { 0.17f, 1.08f, 0 },
                                .m_knee = { 0.2f, 0.6f, 0.07f },
                                .m_ankle = { 0.2f, 0.12f, -0.02f },
                                .m_sole = 0.26f };

// Adds two bones to the plain biped. The sword hangs from the hand and follows it, while the
// shield hangs from the forearm but can be turned by itself, which the poses use to keep it
// upright.
BodyPlan MakePlan()
{
    BodyPlan knight = MakeBiped(Build);
    knight.Bone("Sword", "RightHand", { 0.47f, 1.02f, 0.1f });
    knight.Bone("Shield", "LeftForeArm", { -0.47f, 1.3f, 0.1f });
    return knight;
}

// The same bones, but nothing holds them together.
BodyPlan MakePieces(const BodyPlan& knight)
{
    BodyPlan pieces;
    // The bone without a parent is left out, since the new plan's own Root takes its place. The
    // others keep name and place, so Mason can work on either plan and the stones land in the same
    // spots.
    for (const SkeletonData::Bone& bone : knight.GetSkeleton().GetBones())
        if (bone.m_parent >= 0)
            pieces.Bone(bone.m_name, "Root", knight.GetPlace(bone.m_name));
    return pieces;
}

// Rain has run down him for ages.
std::uint32_t Weather(const Vec3& place, std::uint32_t colour)
{
    // The noise runs 7.5 times faster across than down (3 against 0.4), which draws it out into
    // upright streaks.
    const float streak = GetClouds(3 * (place.x + place.z), 0.4f * place.y, 13);
    // Noise up to 0.5 leaves the stone as it was, and from 0.8 on the stain reaches its full share
    // of 60 percent, so the stone's own colour still shows through.
    return MixColours(colour, 0x5C6450, 0.6f * SmoothRamp(streak, 0.5f, 0.8f));
}

// Each piece goes with one bone, for he must break.
class Mason
{
public:
    Mason(PackWriter& pack, const BodyPlan& plan) : m_shape(pack, plan) {}

    // All parts must be in the shape before it is written. The name given here is the one that the
    // level's SkinMesh has to use.
    void Write(const std::string& name)
    {
        AddTrunk();
        AddHelmet();
        for (const Side& side : { Left, Right })
        {
            AddArm(side);
            AddLeg(side);
        }
        AddShield();
        AddSword();
        m_shape.Write(name);
    }

private:
    // Stone on a single bone, streaked by Weather. The visor and the eyes go to m_shape directly,
    // and so stay free of streaks.
    Sculptor On(const std::string& bone) { return m_shape.On("rock", bone).Painted(Weather); }

    void AddTrunk()
    {
        // Pieces on different bones share no surface, so each reaches into the next to hide the
        // joint when he bends. The hips end at y 1.22 and the spine starts at 1.18; the spine ends
        // at 1.5 and the chest starts at 1.42.
        On("Hips").AddTube({ { { 0, 0.78f, 0 }, 0.36f, 0.3f, Worn },
                             { { 0, 0.95f, 0 }, 0.31f, 0.26f, Stone },
                             { { 0, 1.14f, 0 }, 0.25f, 0.2f, Stone },
                             { { 0, 1.22f, 0 }, 0.25f, 0.2f, Worn } },
                           12, 0.03f, 2);
        On("Spine").AddTube({ { { 0, 1.18f, 0 }, 0.22f, 0.17f, Worn },
                              { { 0, 1.34f, 0 }, 0.24f, 0.18f, Stone },
                              { { 0, 1.5f, 0 }, 0.27f, 0.2f, Worn } },
                            12, 0.02f, 2);
        On("Spine2").AddTube({ { { 0, 1.42f, 0.01f }, 0.28f, 0.21f, Worn },
                               { { 0, 1.62f, 0.03f }, 0.35f, 0.27f, Stone },
                               { { 0, 1.82f, 0.01f }, 0.36f, 0.24f, Stone },
                               { { 0, 1.94f, 0 }, 0.2f, 0.18f, Stone },
                               { { 0, 2.03f, 0.01f }, 0.16f, 0.16f, Worn } },
                             14, 0.02f, 3);
        // A ridge down his breast.
        On("Spine2").AddTube({ { { 0, 1.45f, 0.2f }, 0.03f, 0.02f, Worn },
                               { { 0, 1.64f, 0.3f }, 0.04f, 0.03f, Stone },
                               { { 0, 1.86f, 0.23f }, 0.03f, 0.02f, Worn } },
                             6);
    }

    void AddHelmet()
    {
        // The rim at y 2 lies below the top of the neck at 2.03, so no gap opens between helmet
        // and chest.
        On("Head").AddTube({ { { 0, 2, 0.03f }, 0.165f, 0.18f, Worn },
                             { { 0, 2.08f, 0.035f }, 0.17f, 0.19f, Stone },
                             { { 0, 2.26f, 0.03f }, 0.17f, 0.185f, Stone },
                             { { 0, 2.36f, 0.02f }, 0.12f, 0.13f, Stone },
                             { { 0, 2.4f, 0.02f }, 0.02f, 0.02f, Worn } },
                           12, 0.02f, 2);
        // A comb from brow to neck, and the cross of his visor.
        On("Head").AddTube({ { { 0, 2.28f, 0.2f }, 0.02f, 0.04f, Stone },
                             { { 0, 2.5f, 0.14f }, 0.03f, 0.1f, Stone },
                             { { 0, 2.54f, -0.08f }, 0.03f, 0.12f, Stone },
                             { { 0, 2.3f, -0.26f }, 0.025f, 0.1f, Worn },
                             { { 0, 2.02f, -0.28f }, 0.01f, 0.04f, Worn } },
                           8, 0.05f);
        // The bar of the visor at eye height. The upright below it spans y 2.03 to 2.21 and so
        // runs into the bar, whose lower edge is at 2.2.
        m_shape.On("skin", "Head").AddOval({ 0, 2.22f, 0.2f }, { 0.12f, 0.02f, 0.025f }, Slit);
        m_shape.On("skin", "Head").AddOval({ 0, 2.12f, 0.215f }, { 0.016f, 0.09f, 0.014f }, Slit);
        // The eyes lie on the bar and stand out just beyond it, at z 0.227 against 0.225, or the
        // dark slit would cover their glow.
        for (const Side& side : { Left, Right })
            m_shape.On("glow", "Head")
                .AddOval(side({ 0.055f, 2.22f, 0.215f }), { 0.022f, 0.009f, 0.012f }, Ember);
    }

    void AddArm(const Side& side)
    {
        // Points are given for the side at +x, and side() puts them on the side being built. A
        // limb swells a little before its middle: the upper arm is 0.095 thick at the shoulder,
        // about 0.109 at 45 percent of the way and about 0.086 at the elbow.
        const auto limb = [&](const char* bone, const Vec3& from, const Vec3& to, float thickness)
        {
            On(side + bone)
                .AddTube({ Sculptor::Round(side(from), thickness, Worn),
                           Sculptor::Round(side(Lerp(from, to, 0.45f)), 1.15f * thickness, Stone),
                           Sculptor::Round(side(to), 0.9f * thickness, Worn) },
                         10, 0.03f, 2);
        };
        limb("Arm", { 0.38f, 1.88f, 0 }, { 0.45f, 1.48f, -0.02f }, 0.095f);
        limb("ForeArm", { 0.46f, 1.5f, -0.02f }, { 0.47f, 1.12f, 0.05f }, 0.09f);
        // Lumps over the shoulder and the elbow cover the places where two stiff pieces meet.
        On(side + "Arm").AddLump(side({ 0.41f, 1.89f, 0 }), { 0.18f, 0.15f, 0.18f }, Stone, 0.06f);
        On(side + "ForeArm").AddLump(side({ 0.47f, 1.47f, -0.03f }), { 0.1f, 0.09f, 0.1f }, Stone, 0.06f);
        On(side + "Hand").AddLump(side({ 0.47f, 1.03f, 0.07f }), { 0.075f, 0.09f, 0.085f }, Worn, 0.1f);
    }

    void AddLeg(const Side& side)
    {
        // The thigh ends at y 0.6 and the shin starts at 0.63, and the knee lump covers the
        // overlap from the front.
        On(side + "UpLeg")
            .AddTube({ Sculptor::Round(side({ 0.17f, 1.1f, 0 }), 0.13f, Worn),
                       Sculptor::Round(side({ 0.19f, 0.82f, 0.04f }), 0.135f, Stone),
                       Sculptor::Round(side({ 0.2f, 0.6f, 0.06f }), 0.1f, Worn) },
                     10, 0.03f, 2);
        On(side + "Leg")
            .AddTube({ Sculptor::Round(side({ 0.2f, 0.63f, 0.06f }), 0.1f, Worn),
                       Sculptor::Round(side({ 0.2f, 0.4f, 0.01f }), 0.12f, Stone),
                       Sculptor::Round(side({ 0.2f, 0.1f, -0.02f }), 0.08f, Worn) },
                     10, 0.03f, 2);
        On(side + "Leg").AddLump(side({ 0.2f, 0.62f, 0.13f }), { 0.09f, 0.1f, 0.08f }, Stone, 0.06f);
        // This tube runs from heel to toe, so the second radius of a ring is its height. The ring
        // at y 0.08 with radius 0.08 just touches the ground at y 0.
        On(side + "Foot")
            .AddTube({ { side({ 0.2f, 0.07f, -0.13f }), 0.07f, 0.06f, Worn },
                       { side({ 0.2f, 0.08f, 0.02f }), 0.095f, 0.08f, Stone },
                       { side({ 0.2f, 0.05f, 0.2f }), 0.09f, 0.045f, Stone },
                       { side({ 0.2f, 0.03f, 0.31f }), 0.03f, 0.02f, Worn } },
                     10, 0.03f);
    }

    // As high as his hip when it stands on the ground, with a sun in relief.
    void AddShield()
    {
        // The shield spans y 0.66 to 1.78, which is 1.12, the height of m_hips. It stands in front
        // of the forearm, at the x of its bone.
        const float x = -0.47f, z = 0.24f;
        On("Shield").AddTube({ { { x, 1.78f, z }, 0.2f, 0.03f, Worn },
                               { { x, 1.74f, z + 0.02f }, 0.33f, 0.045f, Stone },
                               { { x, 1.4f, z + 0.05f }, 0.36f, 0.05f, Stone },
                               { { x, 1, z + 0.03f }, 0.24f, 0.045f, Stone },
                               { { x, 0.66f, z }, 0.03f, 0.03f, Worn } },
                             14, 0.03f, 3);
        On("Shield").AddLump({ x, 1.4f, z + 0.09f }, { 0.1f, 0.1f, 0.06f }, Worn, 0.03f);
        for (int ray = 0; ray < 8; ++ray)
        {
            // Rays are 45 degrees apart. They start at 0.11, just outside the boss with its radius
            // of 0.1, and taper towards 0.22. Ray 2 points straight up, from y 1.51 to 1.62. Their
            // middle line is just under the shield's face, so about half of each ray stands out.
            const float angle = 2 * Pi * ray / 8;
            const Vec3 out = { std::cos(angle), std::sin(angle), 0 };
            const Vec3 middle = { x, 1.4f, z + 0.095f };
            On("Shield").AddRod(middle + out * 0.11f, middle + out * 0.22f, 0.03f, 0.006f, Worn);
        }
    }

    void AddSword()
    {
        // At rest the sword points forward along z through the hand, with the edges of its blade
        // up and down. The poses have to raise it.
        const float x = 0.47f, y = 1.02f;
        On("Sword").AddTube({ { { x, y, 0.26f }, 0.03f, 0.075f, Stone },
                              { { x, y, 0.9f }, 0.025f, 0.07f, Stone },
                              { { x, y, 1.5f }, 0.02f, 0.055f, Stone },
                              { { x, y, 1.72f }, 0.005f, 0.005f, Worn } },
                            6, 0.04f);
        // The crosspiece is 0.035 thick around z 0.24 and so hides the blunt start of the blade at
        // 0.26.
        On("Sword").AddRod({ x, y - 0.2f, 0.24f }, { x, y + 0.2f, 0.24f }, 0.035f, 0.035f, Worn);
        On("Sword").AddRod({ x, y, -0.12f }, { x, y, 0.24f }, 0.03f, 0.03f, Worn);
        On("Sword").AddLump({ x, y, -0.15f }, { 0.055f, 0.055f, 0.055f }, Stone, 0.05f);
    }

    Sculpture m_shape;
};

// As his maker left him: the sword upright before him.
BodyPose Salute(const BodyPlan& knight)
{
    // The first angles of arm and forearm add up to -90 degrees, which lifts the forward blade
    // upright. On the left, -8 and -12 tip the shield back and its own 18 undoes all but 2 degrees
    // of that.
    return BodyPose(knight)
        .Turn("RightArm", -18, 0, 14)
        .Turn("RightForeArm", -72, -22)
        .Turn("LeftArm", -8)
        .Turn("LeftForeArm", -12)
        .Turn("Shield", 18);
}

// The stance from which his fighting moves start and to which they return. Without a phase the
// sway is zero, and that still pose matches the start and end of the guard loop, so moves can join
// it without a jump.
BodyPose Guard(const BodyPlan& knight, float phase = 0)
{
    const float sway = std::sin(2 * Pi * phase);
    // The shield's 58 offsets spine, arm and forearm: 8 - 38 - 30 + 58 leaves about -2 degrees, so
    // it stays nearly upright while the arm is raised.
    return BodyPose(knight)
        .Move("Hips", { 0, -0.12f + 0.01f * sway, 0 })
        .Turn("Spine", 8, 22)
        .Turn("Spine2", 2 * sway, 6)
        .Turn("Head", -4, -26)
        .Turn("LeftArm", -38, 14, 4)
        .Turn("LeftForeArm", -30 + 2 * sway, 16)
        .Turn("Shield", 58, -8)
        .Turn("RightArm", -70, 0, -52)
        .Turn("RightForeArm", -78 + 3 * sway)
        .Step(0, { 0, 0, 0.28f })
        .Step(1, { 0.06f, 0, -0.18f });
}

AnimData MakeAttack(const BodyPlan& knight)
{
    // The wind-up builds on the guard, while the struck pose below starts from rest, so its angles
    // are whole ones and owe nothing to the guard.
    const BodyPose raised = Guard(knight)
                                .Move("Hips", { 0, 0.06f, -0.06f })
                                .Turn("Spine", -10, 16)
                                .Turn("RightArm", -75, 0, 30)
                                .Turn("RightForeArm", -10);
    const BodyPose struck = BodyPose(knight)
                                .Move("Hips", { 0, -0.24f, 0.3f })
                                .Turn("Spine", 26, -24)
                                .Turn("Spine2", 8, -14)
                                .Turn("Head", -24, 26)
                                .Turn("RightArm", -62, 0, 6)
                                .Turn("RightForeArm", -8)
                                .Turn("RightHand", 58)
                                .Turn("LeftArm", 15, 0, 25)
                                .Step(0, { 0, 0, 0.28f })
                                .Step(1, { 0.06f, 0, 0.55f });
    // Times are in seconds. The blow falls from 0.5 to 0.72, and the same pose at 0.72 and 0.95
    // holds him there before the slow way back. The sounds of the Attack move are timed to these
    // keys.
    return MakeCycle({ { 0, Guard(knight) },
                       { 0.5f, raised },
                       { 0.72f, struck },
                       { 0.95f, struck },
                       { 1.7f, Guard(knight) } });
}

AnimData MakeDodge(const BodyPlan& knight, const BodyPose& away)
{
    // He is away after 0.3 seconds, stays until 0.95 and is back in his guard at 1.5.
    return MakeAnim({ { 0, Guard(knight) }, { 0.3f, away }, { 0.95f, away }, { 1.5f, Guard(knight) } });
}

// Every piece flies as the blow takes it, and comes to lie.
AnimData MakeSmash(const BodyPlan& pieces, const std::function<Vec3(const Vec3& place)>& getSpeed)
{
    constexpr float Seconds = 2.5f;
    constexpr float Gravity = 9.8f;
    constexpr float Thickness = 0.12f; // of a piece that lies
    // The pose is reckoned afresh from the phase, with nothing carried over from one frame to the
    // next. The lambda refers to the caller's plan and speed, so it must not be kept beyond this
    // call.
    return MakeAnim(
        Seconds,
        [&](float phase)
        {
            BodyPose pose(pieces);
            const auto& bones = pieces.GetSkeleton().GetBones();
            // Bone 0 is the Root, which stays where it is.
            for (std::size_t i = 1; i < bones.size(); ++i)
            {
                const Vec3 place = pieces.GetPlace(bones[i].m_name);
                const Vec3 speed = getSpeed(place);
                // A piece that starts lower than it would lie has nowhere to fall. Without the
                // clamp, the root below could be taken of a negative number.
                const float drop = std::max(place.y - Thickness, 0.0f);
                // The later time at which height drop + speed.y * t - Gravity * t * t / 2 reaches
                // zero. A bone at y 1.52 with upward speed 0.744 drops 1.4 and lands after about
                // 0.62 seconds. With no drop and a downward speed this gives 0, and the piece only
                // slides.
                const float landing = (speed.y + std::sqrt(speed.y * speed.y + 2 * Gravity * drop)) / Gravity;
                // Time stops at the landing, which keeps the piece from sinking into the ground.
                const float time = std::min(Seconds * phase, landing);
                // After landing it slides on for half a second, covering as much ground as 0.25
                // seconds of flight would.
                const float slide = 0.25f * SmoothRamp(Seconds * phase, landing, landing + 0.5f);
                const Vec3 way =
                    speed * time - WorldUp * (0.5f * Gravity * time * time) + Flattened(speed) * slide;
                // The noise depends on the bone alone, so a piece keeps its spin from frame to
                // frame. Time and slide both come to a stop, and the turning stops with them.
                const float turn = 260 * (GetNoise(i, 3) - 0.5f) * (time + slide);
                pose = pose.Move(bones[i].m_name, way).Turn(bones[i].m_name, turn, 0.6f * turn, 0.8f * turn);
            }
            return pose;
        });
}

// He leaves his pieces, which his blow has flung that way.
void AddSmash(PackWriter& pack, LevelData& level, const std::string& way, const AnimData& anim)
{
    // The animation is written and looked up under this one name. It must not loop, or the pieces
    // would leap back together.
    const std::string name = "stoneknight/smash_" + way;
    anim.Write(pack, name);
    level.Add("M08A_StoneKnight_Smash_" + way)
        .Set("EntityType", "AnimatedObject")
        .SetText("SkinMesh", "StoneKnight_Pieces")
        .SetText("AnimatedGFF", name)
        .Set("AnimationLooped", false)
        .Set("Visible", 1.0f)
        .SetPlace({}, 0);
}
}

void MakeStoneKnight(PackWriter& pack, LevelData& level)
{
    const BodyPlan knight = MakePlan();
    const BodyPlan pieces = MakePieces(knight);
    // Both skins have the same stones and differ only in how their bones hang, so the broken
    // knight can take the place of the whole one.
    Mason(pack, knight).Write("StoneKnight");
    Mason(pack, pieces).Write("StoneKnight_Pieces");

    // The head tips back by 20 against the spine's 34, so he keeps looking ahead from under the
    // raised shield.
    const BodyPose ducked = Guard(knight)
                                .Move("Hips", { 0, -0.38f, -0.05f })
                                .Turn("Spine", 34)
                                .Turn("Head", -20)
                                .Turn("LeftForeArm", -40);
    // Hips and both feet go towards -x, his shield side, and the spine leans along.
    const BodyPose aside = Guard(knight)
                               .Move("Hips", { -0.6f, -0.1f, 0 })
                               .Turn("Spine", 0, 0, -16)
                               .Step(0, { -0.85f, 0, 0 })
                               .Step(1, { -0.45f, 0, 0 });
    const BodyPose shaken =
        Guard(knight).Turn("Spine", -16, 10).Turn("Spine2", -14, 0, 12).Turn("Head", -18, 0, 14);
    const std::vector<MoveMarker> grinding = { { "Audio", 0, "Play_StoneKnight_Step" },
                                               { "Audio", 0.5f, "Play_StoneKnight_Step" } };
    // Both dodges share their markers. Marker times are shares of the clip, so on 1.5 seconds the
    // dodge lasts from 0.03 to about 1.43.
    const auto dodge = [](const char* state, const char* anim, const char* flag) -> MoveRow
    {
        return {
            state,
            anim,
            flag,
            true,
            { { "Dodge_Start", 0.02f }, { "Audio", 0.03f, "Play_StoneKnight_Step" }, { "Dodge_End", 0.95f } }
        };
    };
    // Each row names a clip from the list before it. In the attack of 1.7 seconds, the swing at
    // 0.3 sounds at 0.51, as the blow starts, and the strike at 0.42 sounds at 0.71, as it lands.
    // The flinch sends Dodge_End early, because a dodge that it cuts short won't reach its own.
    WriteMoves(
        pack, "StoneKnight", knight.GetSkeleton(),
        { { "idle", MakeAnim({ { 0, Salute(knight) } }) },
          { "walk", MakeTread(knight, Salute(knight), 1.3f, 1.3f, 0.12f, 8) },
          { "guard", MakeCycle(3, [&](float phase) { return Guard(knight, phase); }) },
          { "attack", MakeAttack(knight) },
          { "duck", MakeDodge(knight, ducked) },
          { "sidestep", MakeDodge(knight, aside) },
          { "flinch", MakeAnim({ { 0, Guard(knight) }, { 0.12f, shaken }, { 0.5f, Guard(knight) } }) } },
        { { "StoneKnightMoveTree",
            { { "Idle", "idle", "bIdle" },
              { "Walk", "walk", "bWalk", false, grinding },
              { "DefenceIdle", "guard", "bDefenceIdle" },
              { "Attack",
                "attack",
                "bAttack",
                false,
                { { "Audio", 0.3f, "Play_Giant_Swing" }, { "Audio", 0.42f, "Play_StoneKnight_Strike" } } },
              dodge("DodgeH", "duck", "bDodgeH"),
              dodge("DodgeVL", "sidestep", "bDodgeVL"),
              // It may cut a dodge short.
              { "Flinch",
                "flinch",
                "bFlinch",
                true,
                { { "Dodge_End", 0.02f }, { "Audio", 0.02f, "Play_Break" }, { "Death_End", 0.95f } },
                "DefenceIdle" } } } });

    AddSmash(pack, level, "Vertical",
             MakeSmash(pieces,
                       [](const Vec3& place) -> Vec3 {
                           // The halves part to either side, faster the farther out they are: x
                           // -0.47 gives about -2.9. The extra 0.8 moves pieces on the middle line
                           // too, and those at x 0 go to +x. Higher pieces get more speed forward.
                           return { 4.5f * place.x + (place.x < 0 ? -0.8f : 0.8f), 1.2f - 0.3f * place.y,
                                    0.8f * place.y };
                       }));
    AddSmash(pack, level, "Horizontal",
             MakeSmash(pieces,
                       [](const Vec3& place) -> Vec3
                       {
                           // The blow sweeps what is high towards -x. Below y 0.5 there is no
                           // push, from 1.6 on it is the full 3.2, and the piece's own x spreads
                           // them a little. A head at y 2.02 gets -3.2 sideways, 2 up and about
                           // -1.2 back.
                           return { -3.2f * SmoothRamp(place.y, 0.5f, 1.6f) + place.x,
                                    0.4f + 1.6f * SmoothRamp(place.y, 0.9f, 2), -0.6f * place.y };
                       }));
    DefineAttributes(level, "StoneKnight");
}
