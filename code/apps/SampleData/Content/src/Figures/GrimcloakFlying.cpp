/*
 * Makes the moves of a person who flies: an idle that aims all round, hits and deaths from four
 * sides, and two still arm layers. Each pose starts from Fly and changes some parts of it. The
 * animations are collected by name in one map, the rows of the move trees refer to those names,
 * and WriteMoves puts both into the pack. The look, the effects, and the attributes in the level
 * complete the figure.
 */
#include "SampleData/Content/PersonPose.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/src/Figures/FighterEffects.h"
#include "SampleData/Content/src/Figures/Moves.h"
#include "SampleData/Formats/EffectData.h"

#include <cmath>

namespace
{
// He lies on the air, so high above his place, and looks ahead.
PersonPose Fly(float phase = 0)
{
    // Phase 0 gives no sway, which is the still pose that hits and deaths start from. The feet
    // sway against each other: at 1 their heights are 0.35 and 0.19, at -1 they are 0.25 and 0.29.
    const float sway = std::sin(2 * Pi * phase);
    return PersonPose()
        .Hips({ 0, -0.5f + 0.02f * sway, -0.1f })
        .Pelvis(66 + 2 * sway)
        .Chest(-10, 0, 2 * sway)
        .Head(-48)
        .LeftArm(-28 + 4 * sway, 24, 12)
        .RightArm(40, 12, 40)
        .LeftFoot({ -0.1f, 0.3f + 0.05f * sway, -1.13f }, 80)
        .RightFoot({ 0.1f, 0.24f - 0.05f * sway, -1.09f }, 75);
}

// Where the arm with the wand goes, and how far he turns after it.
struct Aim
{
    const char* m_pName;
    float m_swing;
    float m_spread;
    float m_twist;
};
constexpr Aim Behind = { "behind", -15, 25, 40 };
// From behind over left, ahead and right to behind again. Both ends are the same pose, so the
// blend covers the full circle without a jump at his back.
constexpr Aim Aims[] = {
    Behind, { "left", 130, -45, -50 }, { "ahead", 150, 0, 0 }, { "right", 115, 75, 25 }, Behind
};

AnimData MakeAim(const Aim& aim, float up)
{
    constexpr float Seconds = 1.2f;
    const auto pose = [&](float phase)
    {
        // The -10 and -48 repeat the values in Fly and have to follow them. For the aim ahead with
        // up at 45, the chest gets -19, the head -61.5 and the arm 177.
        return Fly(phase)
            .Chest(-10 - 0.2f * up, aim.m_twist)
            .Head(-48 - 0.3f * up, aim.m_twist)
            .RightArm(aim.m_swing + 0.6f * up, aim.m_spread, 8, 0, -25);
    };
    // The keys are the two extremes of the sway, at phases 0.25 and 0.75. The last equals the
    // first, so the cycle closes.
    return MakeCycle({ { 0, pose(0.25f) }, { Seconds / 2, pose(0.75f) }, { Seconds, pose(0.25f) } });
}

MoveNode AddAims(Animations& anims)
{
    std::vector<MoveNode> heights;
    for (const int up : { -45, 0, 45 })
    {
        std::vector<MoveNode> round;
        for (const Aim& aim : Aims)
        {
            // Gives names such as "left-45" and "ahead0". "behind" comes twice in each round and
            // merely writes the same animation again, so the 15 inputs need 12 animations.
            const std::string name = aim.m_pName + std::to_string(up);
            anims[name] = MakeAim(aim, up);
            round.emplace_back(name);
        }
        heights.push_back(MoveNode::Blend("AimDir_LR", round));
    }
    // The heights go in from -45 to 45, as the aims do in their order round him: the order of the
    // inputs is what gives the blend its direction.
    return MoveNode::Blend("AimDir_DU", heights);
}
}

void MakeGrimcloakFlying(PackWriter& pack, LevelData& level)
{
    PersonLook look = GetSoldierLook("EliteDueler");
    look.m_robe = 0x1E2A3E;
    look.m_cape = 0x7A2A20;
    look.m_trim = 0xB0B8C8;
    AddPerson(pack, "GrimcloakFlying", look);
    AddFighterEffects(pack, level);

    Animations anims;
    std::vector<MoveRow> rows = { { "Idle", AddAims(anims) } };
    // The first tuple sets the type for the bare braces after it.
    for (const auto& [side, pitch, roll] :
         { std::tuple("Front", -30, 0), { "Back", 25, 0 }, { "Left", 0, 45 }, { "Right", 0, -45 } })
    {
        const PersonPose struck = Fly()
                                      .Pelvis(66 + pitch, 0, roll)
                                      .Chest(pitch, 0, roll)
                                      .Head(-20)
                                      .LeftArm(60, 70, 40)
                                      .RightArm(70, 70, 50);
        const std::string hit = std::string("hit_") + side, death = std::string("death_") + side;
        anims[hit] = MakeAnim({ { 0, Fly() }, { 0.12f, struck }, { 0.6f, Fly() } });
        // The struck pose is const, so these calls return changed copies and its other parts carry
        // over. From the left, with a roll of 45, he has rolled 135 at 0.6 and 90 at the end.
        // Unlike a hit, a death does not lead back to Fly.
        anims[death] =
            MakeAnim({ { 0, Fly() },
                       { 0.15f, struck },
                       { 0.6f, struck.Pelvis(66 + 4 * pitch, 60, 3 * roll).LeftArm(120, 60, 20) },
                       { 1, struck.Pelvis(-20 + 2 * pitch, 120, 2 * roll).LeftArm(150, 40, 10) } });
        rows.push_back(
            { std::string("HitReact") + side, hit, "", true, { { "GetHit_End", 0.95f } }, "Idle" });
        rows.push_back({ std::string("Death") + side,
                         death,
                         "",
                         true,
                         { { "Audio", 0.02f, "Play_Soldier_Leaves" }, { "Death_End", 0.95f } } });
    }
    anims["arm"] = MakeAnim({ { 0, Fly() } });
    anims["arm_add"] = MakeAdditive(MakeAnim({ { 0, PersonPose() } }));
    // The names in the rows are still bare here; WriteMoves puts the folder before them and before
    // the animations alike.
    WriteMoves(pack, "GrimcloakFlying", GetPersonSkeleton(), anims,
               { { "GrimcloakFlyingMoveTree", rows, { .m_weightParam = "MainLayerWeight" } },
                 { "GrimcloakFlyingArmPoseMoveTree",
                   { { "Idle", "arm" } },
                   { .m_weightParam = "ArmPoseLayerWeight" } },
                 { "GrimcloakFlyingArmPoseAddMoveTree",
                   { { "Idle", "arm_add" } },
                   { .m_weightParam = "ArmPoseAddLayerWeight", .m_additive = true } } },
               { "Banking", "bTorpex01" });

    DefineBurst(level, "FX_Flitstride_Take_Off_Flying", "fighter_goes")
        .Set("AudioStartEvent", "Play_Soldier_Leaves");
    // Refers by name to the burst defined just above.
    level.Add("Flitstride_Take_Off_Flying").Set("FlitstrideEffect", "FX_Flitstride_Take_Off_Flying");
    DefineAttributes(level, "GrimcloakFlying")
        .Set("Health", 30.0f)
        .Set("Accuracy", 35.0f)
        .Set("SevenMarwicksType", 0.0f)
        .Set("FlyAheadChance", 30.0f)
        .Set("FlyBehindChance", 20.0f)
        .Set("MovementSpeed", 10.0f)
        .Set("XpKill", 20.0f);
}

void DescribeGrimcloakFlying(LevelData&, LevelData::Node& node)
{
    node.SetText("FacsPoses", Person::FacsPoses).Set("GcEffect", "FX_Flitstride_Travelling_Side");
}
