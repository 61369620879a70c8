/*
 * Checks that the animations of the creatures have the names and send the events listed here for
 * each kind. One test runs for each entry of the table: it puts the creature in a yard, looks up
 * the layers, states, parameters and bones, and then plays each move until its events have come. A
 * puppet stands in for the creature's code and raises the parameters frame by frame. A second test
 * measures how far a troll walks while its flinch layer is on.
 */
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/tests/Puppet.h"
#include "tests/scene/SceneTest.h"

#include <cctype>
#include <vector>

namespace
{
// A move that the code waits for: it ends with the events.
struct Wait
{
    // Without one the move counts as accepted from the first frame, and the flag alone has to
    // start it.
    const char* m_pRequest; // a state of the first layer, perhaps null
    const char* m_pFlag;    // raised until then, perhaps null
    const char* m_pOther;   // raised all the time, as what goes on beside it
    // All of them have to be heard within one round, in whatever order. The first also names the
    // move in the message of a failure.
    std::vector<const char*> m_events;
    // The second round shows that the figure came back from the move and can start it again.
    int m_rounds = 2; // 1: nobody returns from it
};

// What the code asks the animation of a kind for.
struct Kind
{
    // Names the creature, the path of its layers and the test itself, so it may hold only letters,
    // digits and underscores.
    const char* m_pName;
    std::vector<const char*> m_layers;
    std::vector<const char*> m_states; // of any layer
    std::vector<const char*> m_parameters;
    std::vector<const char*> m_bones;
    std::vector<Wait> m_waits;
};

// The braces of a wait hold request, flag, other, events and rounds. The last one of
// GrimcloakFlying asks for "DeathFront", raises no flag, keeps "MainLayerWeight" up, waits for
// "Death_End" and does so once, as nobody gets up from a death.
const Kind Kinds[] = {
    { "BigSpider", {}, { "Idle", "Walk" }, { "Speed", "bIdle", "bWalk", "bMeleeAttack" }, {}, {} },
    { "Dragon",
      { "DragonMoveTree", "DragonHeadMoveTree" },
      { "Idle", "MoveHead" },
      { "MainLayerWeight", "HeadLayerWeight", "dragonHeadDirection", "bAngry", "bEndAttack", "bWingFlap",
        "bSmashStuff" },
      { "jaw_01_env_JNT" },
      {} },
    { "Giant",
      {},
      { "Idle", "GetHit" },
      { "bIdle", "bWalk", "bAttackV", "bAttackH", "bStomp", "bRoar", "bQuickRoar", "bNotWalk", "bStunned",
        "bFallRight", "bFallLeft", "bThrow", "bCharge" },
      { "RightArm", "LeftArm", "Spine2", "Head", "LeftHand", "RightFoot" },
      { { nullptr, "bAttackV", "bNotWalk", { "Generic_Event", "MeleeAttack_Hit", "HitEffect_Enable" } },
        { nullptr, "bAttackH", "bNotWalk", { "Generic_Event", "MeleeAttack_Hit", "HitEffect_Enable" } },
        { nullptr, "bStomp", "bNotWalk", { "MeleeAttack_Hit", "Camera_Shake" } },
        { nullptr, "bThrow", "bNotWalk", { "Cast_Create", "Cast_Release" } },
        { nullptr, "bQuickRoar", "bNotWalk", { "Generic_Event" } },
        { nullptr, "bFallLeft", "bStunned", { "MeleeAttack_Hit", "Death_End" }, 1 } } },
    { "GrimcloakFlying",
      { "GrimcloakFlyingMoveTree", "GrimcloakFlyingArmPoseMoveTree", "GrimcloakFlyingArmPoseAddMoveTree" },
      { "Idle", "HitReactFront", "HitReactLeft", "HitReactBack", "HitReactRight", "DeathFront", "DeathBack",
        "DeathLeft", "DeathRight" },
      { "Banking", "AimDir_LR", "AimDir_DU", "MainLayerWeight", "ArmPoseLayerWeight", "ArmPoseAddLayerWeight",
        "bTorpex01" },
      { "Hips", "accesory01_end" },
      { { "HitReactLeft", nullptr, "MainLayerWeight", { "GetHit_End" } },
        { "DeathFront", nullptr, "MainLayerWeight", { "Death_End" }, 1 } } },
    { "Pixlet",
      { "PixletMoveTree" },
      { "Idle", "Attack", "Strafe", "LongStrafe", "Flying", "Stunned" },
      { "LocoLayerWeight", "Strafe", "LongStrafe", "Stun", "Pixletbane", "bIdle", "bAttack", "bStrafe",
        "bStunned", "bLongStrafe", "bFlying" },
      {},
      { { nullptr, "bAttack", "bLongStrafe", { "PixletAttack_End" } },
        { nullptr, "bLongStrafe", "bStrafe", { "PixletLongStrafe" } },
        { "Stunned", nullptr, nullptr, { "PixletStun_End" } } } },
    { "Sessith",
      { "SessithMoveTree", "SessithPoseMoveTree" },
      { "Idle_tc", "base_pose", "bookshelf_room_pose", "cot_room_pose", "gloomshard_pose1",
        "gloomshard_pose2", "gloomshard_pose3" },
      { "MainLayerWeight", "PoseLayerWeight", "bTopLeft", "bTopCenter", "bTopRight", "bBottomLeft",
        "bBottomCenter", "bBottomRight", "bStrike", "bGetHit" },
      { "Head", "Neck6", "Neck5", "Neck3", "Neck1", "Tail3" },
      { { nullptr, "bStrike", "MainLayerWeight", { "MeleeAttack_Hit", "Strike_End" } },
        { nullptr, "bGetHit", "MainLayerWeight", { "GetHit_Start", "GetHit_End" } } } },
    { "SmallSpider",
      { "SmallSpiderMoveTree", "SmallSpiderGetHitMoveTree" },
      { "Idle", "Walk", "KO", "Dead" },
      { "LocoLayerWeight", "GetHitLayerWeight", "isSpitting", "bIdle", "bWalk", "bRun", "bWalkBack",
        "bMeleeAttack", "bJumpAttack", "bJumpAttackHit", "bGetUp", "bGetHit", "bTurnLeft45", "bTurnRight45" },
      {},
      { { nullptr, "bJumpAttack", nullptr, { "JumpAttack_Begin", "JumpAttack_End" } },
        { nullptr, "isSpitting", nullptr, { "Throw_Potion" } },
        { nullptr, "GetHitLayerWeight", "bRun", { "GetHit_End" } } } },
    { "StoneKnight",
      {},
      { "Idle", "Flinch" },
      { "bIdle", "bWalk", "bAttack", "bDefenceIdle", "bDodgeH", "bDodgeVL", "bFlinch" },
      {},
      { { nullptr, "bDodgeH", nullptr, { "Dodge_Start", "Dodge_End" } },
        { nullptr, "bDodgeVL", nullptr, { "Dodge_Start", "Dodge_End" } },
        { "Flinch", nullptr, "bDefenceIdle", { "Death_End" } } } },
    { "Troll",
      { "TrollMoveTree", "TrollGetHitMoveTree" },
      { "Idle", "Walk" },
      { "LocoLayerWeight", "GetHitLayerWeight", "bIdle", "bGetHit", "bWalk" },
      {},
      {} },
    { "Willow",
      { "WillowMoveTree", "WillowGetHitMoveTree" },
      { "Idle", "MeleeAttack" },
      { "LocoLayerWeight", "GetHitLayerWeight", "bIdle", "bGetHit", "bMeleeAttack" },
      {},
      { { nullptr, "bMeleeAttack", nullptr, { "MeleeAttack_Hit", "MeleeAttack_End" } } } },
    { "Wraithel",
      { "WraithelMoveTree", "WraithelGetHitMoveTree" },
      { "Idle", "KnockBack", "SmallKissInto" },
      { "LocoLayerWeight", "GetHitLayerWeight", "Banking", "Strafe", "bIdle", "bFlying", "bGetHit",
        "bKnockBack", "bEndSmallKiss", "bStrafe" },
      { "Head" },
      { { "SmallKissInto", nullptr, nullptr, { "SmallKissInto_End" } },
        { "KnockBack", nullptr, nullptr, { "KO_End" } } } },
};

// GoogleTest finds this by the namespace of Kind and prints the name in its messages; otherwise it
// would show the bytes of the struct.
void PrintTo(const Kind& kind, std::ostream* out)
{
    *out << kind.m_pName;
}

// Empty, but a suite cannot mix TEST_F and TEST_P on one fixture, so the walk has its own.
class CreatureFigureWalkScene : public SceneTest
{
};

class CreatureFigureScene : public SceneTest, public testing::WithParamInterface<Kind>
{
};
}

// A name that is missing is silently skipped by the code: the creature would stand still, or wait for ever.
TEST_P(CreatureFigureScene, ItsAnimationsHaveAllThatItsCodeNames)
{
    const Kind& kind = GetParam();
    std::string layers = kind.m_pName + std::string("/layers");
    // "BigSpider" becomes "bigspider/layers". The cast is needed because std::tolower is undefined
    // for negative characters.
    for (char& c : layers)
        c = std::tolower(static_cast<unsigned char>(c));
    Location yard;
    yard.Floor(20, 20).Hero({ 0, 0, -9 });
    AddEffects(yard.m_pack);
    AddCreature(yard.m_pack, yard.m_level, kind.m_pName, "Beast", {}).Change("Creation", "Manual");
    Enter(yard);

    Puppet beast(kind.m_pName, layers.c_str());
    // A missing name gives a negative index. These checks go on after a failure, so one run
    // reports all the names that are missing.
    for (const char* layer : kind.m_layers)
        EXPECT_GE(beast->GetLayerIndex(layer), 0) << layer;
    for (const char* state : kind.m_states)
    {
        int found = -1;
        // Goes through the layers until one knows the state or there are no more of them. The
        // table does not say which layer a state belongs to, so it may move to another without a
        // change here.
        for (int layer = 0; found < 0 && beast->GetMoveTreeCtrl(layer); ++layer)
            found = beast->GetStateIndex(layer, state);
        EXPECT_GE(found, 0) << state;
    }
    for (const char* parameter : kind.m_parameters)
        EXPECT_GE(beast->GetParamIndex(parameter), 0) << parameter;
    for (const char* bone : kind.m_bones)
        EXPECT_GE(beast->GetBoneIndex(bone), 0) << bone;

    for (const Wait& wait : kind.m_waits)
        for (int round = 0; round < wait.m_rounds; ++round)
        {
            // Lets the figure settle in its idle state, before the first move and again between
            // rounds, so that each round starts from the same place. The flag is raised anew for
            // every frame.
            for (int frame = 0; frame < 25; ++frame)
            {
                beast.Raise("bIdle");
                Step();
            }
            // Drops what was heard so far. Otherwise the events of the previous round would end
            // this one at once.
            beast.Forget();
            bool isAccepted = !wait.m_pRequest;
            EXPECT_TRUE(RunUntil(
                [&]
                {
                    // Asks again each frame until the state is accepted, and never after that,
                    // since a new request could start the move over.
                    isAccepted = isAccepted || beast->RequestState(-1, wait.m_pRequest, 200, 0);
                    // The figure is kept idle as long as the request is refused. The flag and the
                    // one beside it may be null, so the puppet has to put up with a null name.
                    beast.Raise(isAccepted ? wait.m_pFlag : "bIdle");
                    beast.Raise(wait.m_pOther);
                    // The move is over once every event has come since Forget. If one is missing,
                    // the run ends at its limit and the message names the round.
                    return std::ranges::all_of(wait.m_events,
                                               [&](const char* event) { return beast.HasHeard(event); });
                },
                8))
                << wait.m_events[0] << ", round " << round;
        }
}

// Its code leaves the layer of the flinch on, once it was hit.
TEST_F(CreatureFigureWalkScene, AHitTrollWalksOn)
{
    Location yard;
    yard.Floor(20, 20).Hero({ 0, 0, -9 });
    AddEffects(yard.m_pack);
    AddCreature(yard.m_pack, yard.m_level, "Troll", "Beast", {}).Change("Creation", "Manual");
    Enter(yard);

    Puppet troll("Troll", "troll/layers");
    float way = 0;
    for (int frame = 0; frame < 100; ++frame)
    {
        // Both are raised in every frame: the walk, and the weight of the layer that would cover
        // it if that layer held the body still.
        troll.Raise("bWalk");
        troll.Raise("GetHitLayerWeight");
        Step();
        Vec3 step;
        Quat turn;
        troll->GetRootMotion(&step, &turn);
        // Adds up the lengths of the steps, so it measures the path and not the distance from the
        // start; a turn does not shorten it.
        way += step.Length();
    }
    // Between 2.6 and 3.4 in 100 frames, about 0.03 for each. A troll held in place by the flinch
    // would stay near 0.
    EXPECT_NEAR(way, 2 * 1.5f, 0.4f);
}

// The names of the tests come from the table, so a failure shows the creature instead of a number.
// GoogleTest wants them unique, so no two kinds may share a name.
INSTANTIATE_TEST_SUITE_P(All, CreatureFigureScene, testing::ValuesIn(Kinds),
                         [](const auto& kind) { return std::string(kind.param.m_pName); });
