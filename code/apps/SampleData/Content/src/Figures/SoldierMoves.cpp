// A soldier's states wait for the events of his animations, and for some of them without end. So each event
// comes again when its state is entered again, and links say that it is over where a state may be left early.
#include "SampleData/Content/src/Figures/SoldierMoves.h"

#include "SampleData/Content/Person.h"
#include "SampleData/Content/src/Figures/FighterAnimations.h"
#include "SampleData/Content/src/Figures/FighterMoves.h"

#include <array>

namespace
{
// Markers and links count in fractions of an animation, so this is its last moment.
constexpr float AtEnd = 1;

// What his code also knows; these animations do without.
constexpr const char* UnusedParams[] = {
    "TorpexLoco",
    "TorpexTiredness",
    "RelaxedStrafe",
    "StaggeredTurn",
    "bRunAndCast",
    "SpecialRelaxReadyBlend",
    "bAegiscaHit",
    "bHovrinOutof",
    "bTorpexReady",
    "bIgnivexCast",
    "bCastIdle",
    "bCastWalking",
    "bCastWalking_180",
    "bCastWalkingLeft_90",
    "bCastWalkingRight_90",
    "bCastWalkingLeft_45",
    "bCastWalkingRight_45",
};

// A state of the tree and the parameter that calls for it.
struct FlaggedState
{
    const char* m_pState;
    const char* m_pFlag;
};
// Where he moves freely: each is left for any other at once. In the first two he stands.
constexpr std::size_t StandingCount = 2;
// The order matters: those in which he stands have to be the first StandingCount, as AddFreeMoves
// tells them from the gaits by their place alone.
constexpr FlaggedState Free[] = {
    { "Idle", "bIdle" },        { "ReadyIdle", "bReadyIdle" },       { "Jog", "bJogging" },
    { "Sprint", "bSprinting" }, { "RunUnderFire", "bRunUnderFire" }, { "Strafe", "bStrafing" },
};
// In the order in which AddFreeMoves lists the animations for them.
constexpr FlaggedState Rolls[] = {
    { "Roll_Left", "bRollLeft" },
    { "Roll_Forward", "bRollForward" },
    { "Roll_Right", "bRollRight" },
};

// For either side: what he does in a low cover and in a high one differs in names alone.
struct CoverNames
{
    std::string m_kind; // "Low"
    std::string m_anim; // "fighter/low_"
};

// Gathers the states of the whole body and writes them as one tree. States are linked by name, and
// some links are made before the state they lead to: "Petrified" is linked to "Petrified_FallOver"
// first, which is added afterwards. A misspelt name is therefore nothing that the compiler can
// find.
class BodyTree
{
public:
    explicit BodyTree(AnimInfoData& info) : m_tree(info) {}
    void Write(PackWriter& pack);

private:
    void AddFreeMoves();
    void AddSpells();
    void AddCover(const CoverNames& cover);
    void AddBlows();
    void AddKnockOuts();
    void AddCurses();
    void AddGestures();

    MoveTreeData::State& AddGait(const char* name, MoveNode gait);
    // He arrives by a dash from here, whatever he was at.
    void LeaveByDash(const std::string& state);
    // Then he moves freely again.
    void LeaveAtEnd(const std::string& state);
    void LeaveAtOnce(const std::string& state);
    void LeaveForFreeMoves(const std::string& state, float from);

    MoveTreeData m_tree;
};

// The two steps are at the same fractions in all gaits. An animation for a new one has to put its
// feet down at those moments too, or the events would not fit what is seen.
MoveTreeData::State& BodyTree::AddGait(const char* name, MoveNode gait)
{
    return m_tree.Loop(name, std::move(gait))
        .Marker("FootDown", Person::LeftFootDown)
        .Marker("FootDown", Person::RightFootDown);
}

void BodyTree::LeaveByDash(const std::string& state)
{
    // The landing gets no link to itself, so a flag that is still raised does not start it over.
    // The link takes no time, as he is already elsewhere when it happens, and ends a turn that may
    // have been cut short.
    constexpr char Landing[] = "Flitstride";
    if (state != Landing)
        m_tree.Link(state, Landing,
                    { .m_milliseconds = 0, .m_if = "bFlitstride", .m_eventOnEnter = "Turn_End" });
}

void BodyTree::LeaveForFreeMoves(const std::string& state, float from)
{
    // A script's gesture may have cut short a turn, or his way out of cover.
    MoveLink link = { .m_from = from,
                      .m_window = from < 0 ? 0.0f : 1.0f,
                      .m_eventOnEnter = "Turn_End",
                      .m_eventOnExit = "Cover_Outof_End" };
    LeaveByDash(state);
    // One link serves for all six, with just the flag changed from round to round.
    for (const FlaggedState& next : Free)
    {
        link.m_if = next.m_pFlag;
        m_tree.Link(state, next.m_pState, link);
    }
}

// For states that play once. When the animation is over, the flag that is raised decides where he
// goes; the link with `m_always` catches the case that none is, and puts him in "ReadyIdle".
// Without it he could stay in the last frame.
void BodyTree::LeaveAtEnd(const std::string& state)
{
    LeaveForFreeMoves(state, AtEnd);
    m_tree.Link(state, "ReadyIdle",
                { .m_always = true,
                  .m_from = AtEnd,
                  .m_window = 1,
                  .m_eventOnEnter = "Turn_End",
                  .m_eventOnExit = "Cover_Outof_End" });
    m_tree.Link(state, "Idle", { .m_eventOnEnter = "Turn_End", .m_eventOnExit = "Cover_Outof_End" });
}

// For states that go round. Nothing here is unconditional, so he stays until a flag calls him
// elsewhere.
void BodyTree::LeaveAtOnce(const std::string& state)
{
    LeaveForFreeMoves(state, -1);
}

void BodyTree::AddFreeMoves()
{
    // A dash that found him in the middle of a fade has no landing to end it.
    m_tree.Loop("Idle", "fighter/stand").Marker("Flitstride_End", 0.5f);
    m_tree.Loop("ReadyIdle", MoveNode::Blend("StrafePose", { "fighter/ready", "fighter/ready_low" }))
        .Marker("Flitstride_End", 0.5f);
    // A blend within a blend: "Speed" goes from the walk to the run, and the run itself leans by
    // "Banking".
    const MoveNode run =
        MoveNode::Blend("Banking", { "fighter/run_bank_left", "fighter/run", "fighter/run_bank_right" });
    AddGait("Jog", MoveNode::Blend("Speed", { "fighter/walk", run }));
    AddGait("Sprint", "person/sprint");
    AddGait("RunUnderFire", "fighter/run_ducked");
    AddGait("Strafe", BlendHeadings("Strafe_Angle", "fighter/strafe_"));

    // From half a turn left to half a turn right, with the plain stance in the middle for no turn
    // at all.
    m_tree
        .Once("Turn", MoveNode::Blend("Turn_LeftRight",
                                      { "fighter/turn_left_180", "fighter/turn_left_90", "fighter/ready",
                                        "fighter/turn_right_90", "fighter/turn_right_180" }))
        .Marker("Turn_Begin", 0)
        .Marker("Turn_End", AtEnd);
    // `i` goes through Rolls in step with the animations, so both lists need the same length and
    // order.
    for (int i = 0; const char* anim : { "fighter/roll_left", "fighter/roll_ahead", "fighter/roll_right" })
        m_tree.Once(Rolls[i++].m_pState, anim).Marker("Dodge_Start", 0).Marker("Dodge_End", 0.95f);
    m_tree.Once("Flitstride", "fighter/land")
        .Marker("Audio", 0.02f, "Play_Soldier_Arrives")
        .Marker("Flitstride_End", AtEnd);

    // Links are added in the order dash, rolls, turn, other free moves. Each goes quicker the more
    // urgent it is: 0, 100, 150 and 250 milliseconds.
    for (const FlaggedState& from : Free)
    {
        LeaveByDash(from.m_pState);
        for (const FlaggedState& roll : Rolls)
            m_tree.Link(from.m_pState, roll.m_pState, { .m_milliseconds = 100, .m_if = roll.m_pFlag });
        // `from` refers into the array itself, so its address tells its index. A copy in the loop
        // would break this.
        if (&from < Free + StandingCount)
            m_tree.Link(from.m_pState, "Turn", { .m_milliseconds = 150, .m_if = "bTurnOnSpot" });
        // Thirty links, from each of the six to the five others. He has none to the state that he
        // is in, so a flag that stays raised does not restart it.
        for (const FlaggedState& to : Free)
            if (&from != &to)
                m_tree.Link(from.m_pState, to.m_pState, { .m_milliseconds = 250, .m_if = to.m_pFlag });
    }
    // A gait may cut the turn short at once, and then reports its end in its place. The standing
    // states are left out: he comes from one of them, and if its flag is still up it would stop
    // the turn as it begins. They have to wait for the links of LeaveAtEnd.
    for (const FlaggedState& gait : std::span(Free).subspan(StandingCount))
        m_tree.Link("Turn", gait.m_pState, { .m_if = gait.m_pFlag, .m_eventOnEnter = "Turn_End" });
    LeaveAtEnd("Turn");
    for (const FlaggedState& roll : Rolls)
        LeaveAtEnd(roll.m_pState);
    LeaveAtEnd("Flitstride");
}

void BodyTree::AddSpells()
{
    // Once for each shield: a second time would let it down.
    m_tree.Once("Aegisca_Casting", "fighter/shield").Marker("Aegisca_Active", AtEnd).Then("Aegisca_Hold", 0);
    m_tree.Loop("Aegisca_Hold", "fighter/shield_hold");
    LeaveAtOnce("Aegisca_Hold");

    m_tree.Loop("Ignivex_Signal", "fighter/signal");
    m_tree.Link("Ignivex_Signal", "ReadyIdle", { .m_if = "bCancelIgnivex" });
    m_tree.Once("Ignivex_Cast", "fighter/overhead").Marker("Cast_Create", 0.3f).Marker("Ignivex_End", AtEnd);
    LeaveAtEnd("Ignivex_Cast");

    // The flag for the end is heeded in both the first states, so a short unlocking need not reach
    // the hold.
    m_tree.Once("Reseravo_Into", "fighter/unlock").Marker("Cast_Create", 0.9f).Then("Reseravo_Hold");
    m_tree.Loop("Reseravo_Hold", "fighter/unlock_hold");
    m_tree.Once("Reseravo_Outof", "fighter/unlock_end").Marker("Cast_End", 0.5f);
    for (const char* state : { "Reseravo_Into", "Reseravo_Hold" })
        m_tree.Link(state, "Reseravo_Outof", { .m_if = "bReseravoOutof" });
    LeaveAtEnd("Reseravo_Outof");

    // Two names for the same aiming, both left as soon as a flag calls.
    for (const char* state : { "StandAndShoot", "StandAndShootOnSpot" })
    {
        m_tree.Loop(state, BlendAim());
        LeaveAtOnce(state);
    }
}

// With "Low" the states are "Into_LowCover", "Idle_LowCover", "LowCover_AimOut" and so on. He goes
// in and rests in the idle, leans out when the flag asks for it, aims, and returns to the idle by
// another flag. Each movement is a blend of a left and a right animation, such as
// "fighter/low_into_left", by the way he faces.
void BodyTree::AddCover(const CoverNames& cover)
{
    const auto eitherSide = [&](const char* anim)
    {
        return MoveNode::Blend("CoverFacing_LeftRight",
                               { cover.m_anim + anim + "left", cover.m_anim + anim + "right" });
    };
    const std::string into = "Into_" + cover.m_kind + "Cover";
    const std::string idle = "Idle_" + cover.m_kind + "Cover";
    const std::string out = cover.m_kind + "Cover_AimOut";
    const std::string aim = cover.m_kind + "Cover_Aim";
    const std::string back = cover.m_kind + "Cover_AimReturn";
    const std::string leave = cover.m_kind + "Cover_Leave";
    m_tree.Once(into, eitherSide("into_"))
        .Marker("Cover_Into_Start", 0)
        .Marker("Cover_Into_End", AtEnd)
        .Then(idle);
    m_tree.Loop(idle, eitherSide(""));
    m_tree.Once(out, eitherSide("out_")).Marker("Cover_AimOut_End", AtEnd).Then(aim, 100);
    // Only the middle half of "AimDir_LR" is used: 0.25 becomes 0 and gives -90 degrees, 0.5 gives
    // 0 degrees and 0.75 becomes 1 and gives 90. So 0.375 lies halfway between the first two.
    const auto aimFrom = [&](const std::string& side)
    {
        const std::string anim = cover.m_anim + "aim_" + side;
        return MoveNode::Blend(MoveSource("AimDir_LR").Through({ { 0.25f, 0 }, { 0.75f, 1 } }),
                               { anim + "_-90", anim + "_0", anim + "_90" });
    };
    // The marker comes again for a shot that begins while he still aims.
    m_tree.Loop(aim, MoveNode::Blend("CoverFacing_LeftRight", { aimFrom("left"), aimFrom("right") }))
        .Marker("Cover_AimOut_End", 0.5f);
    m_tree.Once(back, eitherSide("return_")).Marker("Cover_AimReturn_End", 0.85f).Then(idle);
    m_tree.Once(leave, eitherSide("leave_")).Marker("Cover_Outof_End", AtEnd);

    // `leave` is missing from the list on purpose of the loop: a link to itself would start it
    // again. The flag's name does not change with the kind, unlike those for aiming below.
    for (const std::string& state : { into, idle, out, aim, back })
    {
        LeaveByDash(state);
        m_tree.Link(state, leave, { .m_if = "bLowCoverOutOf" });
    }
    m_tree.Link(idle, out, { .m_milliseconds = 150, .m_if = "b" + cover.m_kind + "CoverAimOut" });
    // The return is open from the idle too. If he is told to return when he is already back, it
    // still plays and sends the event that is waited for.
    for (const std::string& state : { idle, aim })
        m_tree.Link(state, back, { .m_milliseconds = 150, .m_if = "b" + cover.m_kind + "CoverAimReturn" });
    LeaveAtEnd(leave);
}

void BodyTree::AddBlows()
{
    // The number goes with both markers of a blow, so that a start and an end can be matched. It
    // follows the order of BlowDirections from 1 on; AddFlinches starts at 11 to keep clear of
    // these.
    for (int id = 1; const std::string from : BlowDirections)
    {
        const std::string state = "hit_medium_" + from;
        const std::string value = std::to_string(id++);
        m_tree.Once(state, "fighter/stagger_" + from)
            .Marker("GetHit_Start", 0, value)
            .Marker("GetHit_End", 0.9f, value);
        LeaveAtEnd(state);
    }
}

// He lies where he fell until he is told to get up.
void BodyTree::AddKnockOuts()
{
    // The direction goes between the parts: "ko_small_" + "front" + "_nogetup" is a state that
    // plays "fighter/fall_front".
    struct Kind
    {
        std::string m_state; // before the direction
        std::string m_anim;
        std::string m_end = {};
    };
    const Kind kinds[] = {
        { "ko_small_", "fall_" },   { "ko_small_", "fall_", "_nogetup" }, { "ko_medium_", "fall_" },
        { "ko_large_", "thrown_" }, { "ko_large_spin_", "spun_" },
    };
    // The body is free of the ground at 0.3 and the knock-out is over at 0.9, but he moves on only
    // at the end.
    const auto addRise = [&](const std::string& state, const std::string& anim)
    {
        m_tree.Once(state, anim).Marker("KO_IK_End", 0.3f).Marker("KO_End", 0.9f);
        LeaveAtEnd(state);
    };
    m_tree.Once("KO_Bounce", "fighter/slump");
    addRise("GetUp_Slumped", "fighter/rise_slumped");
    // There is neither a following state nor a link at the end, so he stays in the last frame
    // until one of the two flags comes. Those named "_nogetup" get the same links as the others.
    const auto addFall = [&](const std::string& state, const std::string& anim, const std::string& rise)
    {
        m_tree.Once(state, anim).Marker("KO_IK_Begin", 0.8f).Marker("KO_IK_Stable", 0.98f);
        m_tree.Link(state, "KO_Bounce", { .m_if = "bKOBounce" });
        m_tree.Link(state, rise, { .m_if = "bGetUpFromKO" });
    };
    // For each direction the way up is made once and shared by its five falls. It has to begin in
    // the pose in which they end.
    for (const std::string from : BlowDirections)
    {
        const std::string rise = "GetUp_" + from;
        addRise(rise, "fighter/rise_" + from);
        for (const Kind& kind : kinds)
            addFall(kind.m_state + from + kind.m_end, "fighter/" + kind.m_anim + from, rise);
    }
    addFall("ko_small_fall", "fighter/thrown_back", "GetUp_back");
    addFall("StealthKO", "fighter/fall_back", "GetUp_back");
    // The state tells where he goes and the animation where the blow came from, so the two are
    // opposite: struck from the back, he falls forward.
    for (const auto& [state, from] : { std::pair("GetKOForward", "back"),
                                       { "GetKOBack", "front" },
                                       { "GetKOLeft", "right" },
                                       { "GetKORight", "left" } })
        addFall(state, "fighter/fall_" + std::string(from), "GetUp_" + std::string(from));
    m_tree.Link("KO_Bounce", "GetUp_Slumped", { .m_if = "bGetUpFromKO" });
    m_tree.Loop("Struggle_Against_Husklings", "fighter/writhe");
    // He lies on his front here, so he gets up as after a fall from there.
    m_tree.Link("Struggle_Against_Husklings", "GetUp_front", { .m_if = "bGetUpFromKO" });
}

// A petrified man has one link, to falling over, and from that none leads on. Neither gets the
// links for free moves, so no flag of a gait or a dash can wake him.
void BodyTree::AddCurses()
{
    for (const auto& [state, anim] :
         { std::pair("Petrified", "fighter/freeze"), { "PetrifiedCrouched", "fighter/freeze_crouched" } })
    {
        m_tree.Once(state, anim).Marker("Petrified_Done", AtEnd);
        m_tree.Link(state, "Petrified_FallOver", { .m_if = "bPetrifiedFallOver" });
    }
    m_tree.Once("Petrified_FallOver", "fighter/topple").Marker("Petrified_FallOver_Done", AtEnd);

    m_tree.Once("SaxifexShock", "fighter/startled")
        .Marker("Saxifex_Shock_Start", 0)
        .Marker("Saxifex_Shock_End", AtEnd);
    LeaveAtEnd("SaxifexShock");
}

// For scripts to ask for by name.
void BodyTree::AddGestures()
{
    // Those that play once report at the end and then let him go. The two below are held, report
    // near the end of each round and go on until a flag calls, or a script asks for another state.
    for (const auto& [state, anim] : { std::pair("Wave", "person/wave"), { "PickUp", "person/pick_up" } })
    {
        m_tree.Once(state, anim).Marker("Generic_Event", AtEnd);
        LeaveAtEnd(state);
    }
    for (const auto& [state, anim] : { std::pair("Cower", "person/cower"), { "Crouch", "person/crouch" } })
    {
        m_tree.Loop(state, anim).Marker("Generic_Event", 0.99f);
        LeaveAtOnce(state);
        m_tree.Link(state, "Idle");
    }
}

void BodyTree::Write(PackWriter& pack)
{
    AddFreeMoves();
    AddSpells();
    AddCover({ "Low", "fighter/low_" });
    AddCover({ "High", "fighter/high_" });
    // Changing sides exists for the low cover alone, so these states are added beside AddCover,
    // whose names "Idle_LowCover" and "LowCover_Leave" they use.
    for (const auto& [state, anim, flag] :
         { std::tuple("LowCover_LeftToRight", "fighter/low_turn_right", "bLowCoverLeftToRight"),
           { "LowCover_RightToLeft", "fighter/low_turn_left", "bLowCoverRightToLeft" } })
    {
        // He faces the other way from the middle on: the idle that he comes from has faded by then.
        m_tree.Once(state, anim).Marker("Cover_Turn_Begin", 0.5f).Then("Idle_LowCover", 100);
        m_tree.Link("Idle_LowCover", state, { .m_milliseconds = 100, .m_if = flag });
        m_tree.Link(state, "LowCover_Leave", { .m_if = "bLowCoverOutOf" });
    }
    AddBlows();
    AddKnockOuts();
    AddCurses();
    AddGestures();
    // Layers::Write looks for the tree under this very name.
    m_tree.Write(pack, "soldier/body");
}

// A state and what it plays, for the layers that AddPoses makes.
struct LayerState
{
    const char* m_pState;
    MoveNode m_output;
};

// What lies over the body: on some bones, and only while its weight lasts.
class Layers
{
public:
    Layers(PackWriter& pack, AnimInfoData& info) : m_pack(pack), m_info(info), m_layers(info) {}
    void Write();

private:
    // Writes a tree and lays it over those added before. The name serves for both, with "soldier/"
    // before it in the pack. The mask limits the layer to what belongs to `bone`.
    void Add(const std::string& name, const MoveTreeData& tree, const char* bone, const LayerOptions& options)
    {
        tree.Write(m_pack, "soldier/" + name);
        m_layers.AddTree(name, "soldier/" + name, GetPersonSkeleton().GetMask(bone), options);
    }
    void AddUpperBody(const std::string& name, const MoveTreeData& tree, const char* weight)
    {
        Add(name, tree, "Spine",
            { .m_weightParam = weight, .m_playMode = ANIMLAYER_RESTARTS, .m_modelSpace = true });
    }
    // States that he is put in by name.
    void AddPoses(const std::string& name, const std::vector<LayerState>& states, const char* weight)
    {
        // The states get no links at all, so the layer stays in one until another is asked for.
        MoveTreeData tree(m_info);
        for (const LayerState& state : states)
            tree.Loop(state.m_pState, state.m_output);
        AddUpperBody(name, tree, weight);
    }
    void AddTorpex();
    void AddDolorix();
    void AddDisarmis();
    void AddSaxifex();
    void AddFlinches();

    // Both are borrowed and must outlive this object. All trees share the one AnimInfoData.
    PackWriter& m_pack;
    AnimInfoData& m_info;
    AnimLayersWriter m_layers;
};

// Each bolt of a burst has the next way of throwing, which leads to all others.
void Layers::AddTorpex()
{
    MoveTreeData tree(m_info);
    for (const std::string number : { "1", "2", "3", "4" })
        tree.Once("Torpex_0" + number, "fighter/flick_" + number)
            .Marker("Cast_Create", 0.1f)
            .Marker("Cast_End", 0.9f);
    // Twelve links, none from a state to itself: a flag that is still raised cannot throw the same
    // bolt twice, and two bolts in a row need different numbers.
    for (const std::string from : { "1", "2", "3", "4" })
        for (const std::string to : { "1", "2", "3", "4" })
            if (from != to)
                tree.Link("Torpex_0" + from, "Torpex_0" + to,
                          { .m_milliseconds = 50, .m_if = "bTorpex0" + to });
    Add("GcTorpexAddMoveTree", tree, "Spine",
        { .m_weightParam = "TorpexAddLayerWeight", .m_playMode = ANIMLAYER_RESTARTS, .m_additive = true });
}

void Layers::AddDolorix()
{
    // One round is stretched over this time, so the markers come at 0.24 and 5.88 seconds. The end
    // is thus reported even if nobody stops the beam.
    constexpr float LongestBeam = 6; // seconds
    MoveTreeData tree(m_info);
    tree.Loop("Dolorix", MoveNode("fighter/channel", LongestBeam))
        .Marker("Cast_Create", 0.04f)
        .Marker("Dolorix_End", 0.98f);
    AddUpperBody("GrimcloakDolorix", tree, "DolorixLayerWeight");
}

// When its weight is gone, the layer begins again with the state that it is in: that must be the first.
void Layers::AddDisarmis()
{
    MoveTreeData tree(m_info);
    // A ring of three states: charge, hold for 0.3 seconds, release, and back to the charge
    // without a fade. The flag below merely shortens the hold; without it the release comes by
    // itself.
    tree.Once("Disarmis_Charge", "fighter/disarm_charge").Then("Disarmis_Charge_Cycle", 50);
    tree.Once("Disarmis_Charge_Cycle", MoveNode("fighter/disarm_hold", 0.3f)).Then("Disarmis_Release", 50);
    tree.Once("Disarmis_Release", "fighter/disarm_release")
        .Marker("Cast_Create", 0.18f)
        .Marker("Disarmis_End", AtEnd)
        .Then("Disarmis_Charge", 0);
    tree.Link("Disarmis_Charge_Cycle", "Disarmis_Release",
              { .m_milliseconds = 50, .m_if = "bDisarmisRelease" });
    AddUpperBody("GrimcloakDisarmisMoveTree", tree, "DisarmisLayerWeight");
}

void Layers::AddSaxifex()
{
    constexpr float Patience = 5; // seconds, for a shot that never comes: so long he waits for its end
    MoveTreeData tree(m_info);
    // With a round of 5 seconds, both ends are reported at about 4.85 and 4.9. A shot sends its
    // own end and goes back to this state, where the wait starts afresh.
    tree.Loop("SaxifexSignal", MoveNode("fighter/sniper_aim", Patience))
        .Marker("Cast_End", 0.97f)
        .Marker("Saxifex_End", 0.98f);
    tree.Once("SaxifexCast", "fighter/sniper_shot")
        .Marker("Cast_Create", 0.06f)
        .Marker("Saxifex_End", 0.95f)
        .Then("SaxifexSignal");
    tree.Link("SaxifexSignal", "SaxifexCast", { .m_milliseconds = 50, .m_if = "bSaxifexCast" });
    AddUpperBody("GrimcloakSaxifexMoveTree", tree, "SaxifexLayerWeight");
}

// A blow that lands while he still is in the state of the last one would be lost, and its end with it. So the
// end is told by a state of its own, from which he can flinch again.
void Layers::AddFlinches()
{
    struct Flinch
    {
        std::string m_state;
        std::string m_anim;
        std::string m_flag;
    };
    // In the order of BlowDirections, as `i` below goes through both together; it starts at 0
    // again for the second kind.
    constexpr const char* Flags[] = { "bGetHitFront", "bGetHitBack", "bGetHitLeft", "bGetHitRight" };
    std::vector<Flinch> flinches;
    for (const auto& [kind, anim] : { std::pair("hit_push_", "push_"), { "hit_small_", "flinch_" } })
        for (int i = 0; const std::string from : BlowDirections)
            flinches.push_back({ kind + from, "fighter/" + (anim + from), Flags[i++] });

    MoveTreeData tree(m_info);
    // Eight flinches get the numbers 11 to 18, the pushes first. A flinch and its "_end" state
    // share one number, so the end can be matched to its start.
    for (int id = 11; const Flinch& flinch : flinches)
    {
        const std::string value = std::to_string(id++);
        tree.Once(flinch.m_state, flinch.m_anim)
            .Marker("GetHit_Start", 0, value)
            .Then(flinch.m_state + "_end", 0);
        // The marker is at 0, so the end is reported as soon as this state is entered.
        tree.Loop(flinch.m_state + "_end", MoveNode("fighter/still", 0.5f)).Marker("GetHit_End", 0, value);
    }
    // From either state of each of the eight flinches to the four small ones, 64 links in all.
    // Here a state may lead to itself, as the same blow can land twice. No link leads to the
    // pushes, though they carry flags as well.
    for (const Flinch& from : flinches)
        for (const Flinch& to : flinches)
            if (to.m_state.starts_with("hit_small"))
                for (const std::string end : { "", "_end" })
                    tree.Link(from.m_state + end, to.m_state, { .m_milliseconds = 60, .m_if = to.m_flag });
    Add("GrimcloakGetHitMoveTree", tree, "Spine",
        { .m_weightParam = "GetHitLayerWeight", .m_playMode = ANIMLAYER_RESTARTS, .m_additive = true });
}

void Layers::Write()
{
    // The body is the lowest layer and has the mask of "Root", so the others have a whole pose to
    // lie on. Keep it first.
    BodyTree(m_info).Write(m_pack);
    m_layers.AddTree("GrimcloakLocoMoveTree", "soldier/body", GetPersonSkeleton().GetMask("Root"),
                     { .m_weightParam = "LocoLayerWeight" });
    AddPoses("GcCombatIdleTorpexMoveTree", { { "Ready", "fighter/ready" } }, "CombatIdleTorpexLayerWeight");
    AddPoses("GcTorpexArmPoseMoveTree", { { "Aim", BlendAim() } }, "TorpexArmPoseLayerWeight");
    AddTorpex();
    AddDolorix();
    AddDisarmis();
    AddSaxifex();
    AddFlinches();
    AddPoses("GrimcloakInvestigatingMoveTree", { { "Investigating", "fighter/stand" } }, "HovrinLayerWeight");

    // His hands have no fingers to move.
    MoveTreeData hand(m_info);
    hand.Loop("Grip", "fighter/still");
    Add("GrimcloakHandMoveTree", hand, "RightHand",
        { .m_weightParam = "HandLayerWeight", .m_playMode = ANIMLAYER_OFF, .m_additive = true });

    // The angle in the animation is not the one in the state's name: 45 goes with 65, and 180 with
    // 130. Left is negative.
    AddPoses("GrimcloakCastMoveTree",
             { { "Stand_01", "fighter/aim_0" },
               { "Walk", "fighter/aim_0" },
               { "Walk_Left_45", "fighter/aim_-65" },
               { "Walk_Left_90", "fighter/aim_-90" },
               { "Walk_Right_45", "fighter/aim_65" },
               { "Walk_Right_90", "fighter/aim_90" },
               { "Walk_180", "fighter/aim_130" } },
             "CastLayerWeight");
    AddPoses("GrimcloakCastCoverMoveTree",
             { { "LowCover_Shoot", "fighter/aim_0" }, { "HighCover_Shoot", "fighter/aim_0" } },
             "CastCoverLayerWeight");

    // These have to be added by hand, and before AddSoldierMoves writes the info.
    for (const char* param : UnusedParams)
        m_info.AddParam(param);
    // This tree is written by the helper, so it is added to the layers directly and not through
    // Add, which would write one itself.
    AddHeadTrackingTree(m_pack, m_info, "soldier/head");
    m_layers.AddTree(
        "GcHeadTrackingMoveTree", "soldier/head", GetPersonSkeleton().GetMask("Neck"),
        { .m_weightParam = "HeadTrackingLayerWeight", .m_playMode = ANIMLAYER_PAUSES, .m_additive = true });
    m_layers.Write(m_pack, "soldier/layers");
}
}

void AddSoldierMoves(PackWriter& pack, const std::string& skeleton)
{
    // The moves are shared, so just the first call writes them. The skeleton named in a later one
    // has no effect.
    if (pack.Has(RESTYPE_ANIMMGR_LAYERS, "soldier/layers"))
        return;
    AddFighterAnimations(pack);
    // Filled while the trees and layers are made, and therefore written last.
    AnimInfoData info("soldier/info", skeleton);
    Layers(pack, info).Write();
    info.Write(pack);
}
