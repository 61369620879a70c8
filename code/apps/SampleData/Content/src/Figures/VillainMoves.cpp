// A boss's modes ask for a state, and wait for the events that it sends back as values of "Generic_Event".
// The last one comes from a state of its own: by then he can be asked for the same state again.
#include "SampleData/Content/src/Figures/VillainMoves.h"

#include "SampleData/Content/Person.h"
#include "SampleData/Content/src/Figures/FighterAnimations.h"
#include "SampleData/Content/src/Figures/FighterMoves.h"
#include "SampleData/Content/src/Figures/VillainAnimations.h"

namespace
{
struct Cue
{
    // A fraction of the state's length, not a time: at 0.5, an animation stretched to 2 seconds
    // sends its event after 1.
    float m_phase;
    // Not owned. The cues here point to literals and constants, which live as long as the program.
    const char* m_pEvent;
};

// A state that is played once.
struct Act
{
    const char* m_pState;
    // Either the bare name of an animation, which keeps its own length, or a node with a length in
    // seconds that stretches or shortens it.
    MoveNode m_anim;
    // Left empty for acts that need no event on the way; their end is still told by the state that
    // follows them.
    std::vector<Cue> m_cues = {};
};

constexpr char CastDone[] = "Finished"; // of a cast, or of one round of an animation
// This and the next two serve twice, as the name of a state and as the event which that state
// sends. The one above is only a state; it sends two events with other names.
constexpr char DashDone[] = "FlitstrideFinished";
constexpr char HitDone[] = "HitFinished";
constexpr char TauntDone[] = "TauntFinished";

// For shots that leave at once. Casts that charge first send "Create" and "Release" apart instead.
constexpr char Shoots[] = "CreateAndRelease";

std::vector<Cue> ShootAt(std::initializer_list<float> phases)
{
    std::vector<Cue> cues;
    for (const float phase : phases)
        cues.push_back({ phase, Shoots });
    return cues;
}

// The phases fit "villain/cast_1" to "villain/cast_3", which all have their drawn pose at 0.3 and
// their thrust at 0.45 of a length of 1.
const std::vector<Cue>& ChargeAndShoot()
{
    static const std::vector<Cue> cues = { { 0.28f, "Create" }, { 0.44f, "Release" } };
    return cues;
}

// Spreads the shots evenly from 0.2, with the last one before 0.9. For 6 they come at 0.2, 0.32,
// 0.43, 0.55, 0.67 and 0.78. The factor 0.7f comes first and makes the division one of floats; i /
// count alone would be 0 each time. A count of 0 gives no cues.
std::vector<Cue> ShootRound(int count)
{
    std::vector<Cue> cues;
    for (int i = 0; i < count; ++i)
        cues.push_back({ 0.2f + 0.7f * i / count, Shoots });
    return cues;
}

// Puts together one move tree. The constructor makes the resting state, the other basic moves and
// the four end states; the Add methods then hang further states on these, and Write() comes last.
// Both the full tree of motions and the small one for casts are built this way.
class VillainTree
{
public:
    // The first state is that in which he does nothing; the others are left for each other by their flags.
    VillainTree(AnimInfoData& info, const std::vector<MoveRow>& moves);
    void Write(PackWriter& pack, const std::string& name) const { m_tree.Write(pack, name); }

    void AddAct(const Act& act, const char* end = CastDone);
    void AddVolley(const std::string& state, const std::string& anim, const std::string& next, int most);
    void AddShield(const std::string& state, const char* anim);
    void AddCycle(const std::string& state, const char* anim, const char* sound = nullptr);
    void AddFalls();
    void AddFlight();
    void AddDuel();

private:
    static void AddCues(MoveTreeData::State& state, const std::vector<Cue>& cues)
    {
        for (const Cue& cue : cues)
            state.Marker("Generic_Event", cue.m_phase, cue.m_pEvent);
    }
    // Whatever he does, he can be told to stop.
    void StopForRest(const std::string& state) { m_tree.Link(state, m_rest, { .m_milliseconds = 400 }); }

    MoveTreeData m_tree;
    // The state to which the others return when he is told to stop. It is the first row's name, so
    // the list of moves must not be empty.
    const std::string m_rest;
};

VillainTree::VillainTree(AnimInfoData& info, const std::vector<MoveRow>& moves)
    : m_tree(info), m_rest(moves[0].m_state)
{
    m_tree.AddRows(moves);
    for (const char* end : { CastDone, DashDone, HitDone, TauntDone })
    {
        // Casts as well as rounds of a cycle end in this state, so it sends both events, and a
        // mode that waits for either is answered. The other three end states send just their own
        // name.
        const std::vector<Cue> rounds = { { 0.01f, "CastFinished" }, { 0.01f, "CycleFinished" } };
        AddCues(m_tree.Loop(end, "villain/ready"),
                end == CastDone ? rounds : std::vector<Cue>{ { 0.01f, end } });
        // Rows are told apart by address, which works because the loop runs over references into
        // the same list; with copies the first row would be linked like the rest. That row is
        // reached by the unconditional link below and needs no flag.
        for (const MoveRow& move : moves)
            if (&move != &moves[0])
                m_tree.Link(end, move.m_state, { .m_if = move.m_flag });
        m_tree.Link(end, m_rest, { .m_milliseconds = 400, .m_always = true });
    }
    // A round that is waited for, though he has gone on to something else. The tree that rests has no say.
    for (const MoveRow& move : moves)
        if (!move.m_flag.empty())
            m_tree.Link(move.m_state, CastDone, { .m_milliseconds = 100, .m_if = "bStopCycle" });
}

// Sends the act's own events while it plays, then goes over to the end state, whose marker reports
// that it is done. "Grab", for instance, runs out, enters "Finished", and that sends
// "CastFinished" and "CycleFinished" right at its start.
void VillainTree::AddAct(const Act& act, const char* end)
{
    AddCues(m_tree.Once(act.m_pState, act.m_anim).Then(end, 0), act.m_cues);
    StopForRest(act.m_pState);
}

// One shot after the other until he is told to stop.
void VillainTree::AddVolley(const std::string& state, const std::string& anim, const std::string& next,
                            int most)
{
    // A chain of states, not a loop. With "AttackPlayerFast" and 5, the first state has the bare
    // name, the next four end in 1 to 4, and the fifth shot leads to "Finished". A mode asks only
    // for the bare name. Should most be 0, no state would be made at all.
    std::string shot = state;
    for (int i = 1; i <= most; ++i)
    {
        const std::string following = i == most ? CastDone : state + std::to_string(i);
        // Odd shots use the first animation and even ones the second, each squeezed into 0.6
        // seconds. The shot leaves at 0.46 of that, about 0.28 seconds in, just after the arm is
        // thrust out at 0.45.
        AddCues(m_tree.Once(shot, MoveNode(i % 2 == 1 ? anim : next, 0.6f)).Then(following, 50),
                { { 0.46f, Shoots } });
        // On each link of the chain, so that the stop works at whichever shot he has reached, not
        // only at the first or the last.
        m_tree.Link(shot, CastDone, { .m_milliseconds = 250, .m_if = "bStopCycle" });
        StopForRest(shot);
        shot = following;
    }
}

// Held until it is broken, or no longer wanted.
void VillainTree::AddShield(const std::string& state, const char* anim)
{
    // An upper bound: the hold runs out after this time and the shield is lowered even if neither
    // flag comes.
    constexpr float Longest = 10; // seconds
    const std::string hold = state + "_Hold";
    const std::string lower = state + "_Lower";
    // Three states follow each other: raise, hold, lower. The spell is created late in the first,
    // at 0.6, and destroyed at the start of the last. The time limit and both flags lead to the
    // lowering state, so the spell is ended there in either case.
    AddCues(m_tree.Once(state, anim).Then(hold, 100), { { 0.6f, "Create" } });
    m_tree.Once(hold, MoveNode("fighter/shield_hold", Longest)).Then(lower);
    for (const char* flag : { "bStopCycle", "bStopChargeCycle" })
        m_tree.Link(hold, lower, { .m_milliseconds = 100, .m_if = flag });
    AddCues(m_tree.Once(lower, "villain/lower").Then(CastDone, 0), { { 0.05f, "DestroySpell" } });
    for (const std::string& part : { state, hold, lower })
        StopForRest(part);
}

void VillainTree::AddCycle(const std::string& state, const char* anim, const char* sound)
{
    MoveTreeData::State& cycle = m_tree.Loop(state, anim);
    // Near the end of the round rather than on it, and sent again in each round as the state
    // loops. A mode can count rounds by it.
    AddCues(cycle, { { 0.97f, "CycleFinished" } });
    if (sound)
        cycle.Marker("Audio", 0.2f, sound);
    m_tree.Link(state, CastDone, { .m_milliseconds = 250, .m_if = "bStopCycle" });
    // These three states come from the rows given to the constructor. A tree that uses AddCycle()
    // must therefore have rows with these names; the small tree of casts has none and does without
    // cycles.
    for (const auto& [flag, move] :
         { std::pair("bWalk", "Walk"), { "bStrafing", "Strafe" }, { "bRun", "Run" } })
        m_tree.Link(state, move, { .m_if = flag });
    StopForRest(state);
}

void VillainTree::AddFalls()
{
    m_tree.Once("FallDownStart", "fighter/fall_front").Then("FallDownLanded", 0);
    // Stands between the fall and the lying so that "CycleFinished" is sent once on landing. On
    // the loop that follows, the same marker would come back with each round.
    AddCues(m_tree.Once("FallDownLanded", MoveNode("fighter/lie", 0.3f)).Then("FallDownCycle", 0),
            { { 0.01f, "CycleFinished" } });
    m_tree.Loop("FallDownCycle", "fighter/lie");
    m_tree.Once("FallDownEnd", "fighter/rise_front").Then(CastDone, 0);
    m_tree.Link("FallDownCycle", "FallDownEnd", { .m_if = "bStopCycle" });
    // Has no state to follow it, unlike the other falls: he stays down until he is told to rest.
    m_tree.Once("Death", "fighter/fall_front");
    for (const char* state : { "FallDownStart", "FallDownLanded", "FallDownCycle", "FallDownEnd", "Death" })
        StopForRest(state);
}

void VillainTree::AddDuel()
{
    // The directions go round clockwise from the top, and the first stands at the end again. That
    // closes the circle, so a push between left and up blends those two.
    const MoveNode pushed =
        MoveNode::Blend("Wand_Duel_Radial", { "villain/duel_up", "villain/duel_right", "villain/duel_down",
                                              "villain/duel_left", "villain/duel_up" });
    // The outer blend goes from the held pose to the pushed one. One parameter thus sets how far
    // he is pushed and the other sets where to.
    m_tree.Loop("Wand_Duel", MoveNode::Blend("Wand_Duel_Centering", { "villain/duel", pushed }));
    // The event at 0.45 of 0.7 comes at about 0.32, when the wand is thrust forward; then he is
    // back in the duel.
    AddCues(m_tree.Once("Wand_Flick", "villain/flick").Then("Wand_Duel"), { { 0.45f, "WandFlick" } });
    m_tree.Link("Wand_Duel", "Wand_Flick", { .m_if = "bFlick" });
    for (const char* state : { "Wand_Duel", "Wand_Flick" })
        StopForRest(state);
}

void VillainTree::AddFlight()
{
    m_tree.Loop("Flight_Cycle", "villain/fly");
    // Flight ends by the flag of the resting state. The plain link to rest that the other states
    // get is not added here.
    m_tree.Link("Flight_Cycle", m_rest, { .m_milliseconds = 400, .m_if = "bIdle" });
}

void AddMotion(PackWriter& pack, AnimInfoData& info)
{
    // Shared by walking, strafing and running, so the feet must touch the ground at the same
    // phases in all these animations.
    const std::vector<MoveMarker> steps = { { "FootDown", Person::LeftFootDown },
                                            { "FootDown", Person::RightFootDown } };
    // Idle has to stay first: the constructor takes the first row as the state of rest.
    VillainTree villain(
        info, { { "Idle", "villain/stand", "bIdle" },
                { "Walk", "fighter/walk", "bWalk", false, steps },
                { "ReadyIdle", "villain/ready", "bReadyIdle" },
                { "Strafe", BlendHeadings("Strafe_LeftRight", "fighter/strafe_"), "bStrafing", false, steps },
                { "Run", "fighter/run", "bRun", false, steps } });

    const MoveNode mortar("fighter/overhead", 1.5f);
    const std::vector<Cue> hurl = { { 0.05f, "Create" }, { 0.32f, "Release" } };
    const std::vector<Cue> throws = ShootAt({ 0.54f });
    const std::vector<Cue> pushes = ShootAt({ 0.47f });
    const std::vector<Cue> onTheMove = { { 0.2f, "Create" }, { 0.58f, "Release" } };
    const std::vector<Cue> three = ShootAt({ 0.28f, 0.49f, 0.71f });
    std::vector<Cue> fan = ShootAt({ 0.3f, 0.41f, 0.52f, 0.63f, 0.74f });
    // Put at the front to keep the phases rising, and at 0.26 it comes before the first shot at
    // 0.3.
    fan.insert(fan.begin(), { 0.26f, "CastResetFan" });
    for (const Act& cast :
         std::vector<Act>{ { "SpellCastStart", "villain/cast_1", ChargeAndShoot() },
                           { "SpellCast1Start", "villain/cast_1", ChargeAndShoot() },
                           { "SpellCast2Start", "villain/cast_2", ChargeAndShoot() },
                           { "SpellCast3Start", "villain/cast_3", ChargeAndShoot() },
                           { "SpellCastMultiple1", "villain/volley", three },
                           { "SpellCastMultiple2", MoveNode("villain/volley", 1), three },
                           { "SpreadAttackStart", "villain/sweep", fan },
                           { "DolorixAttackStart", MoveNode("fighter/channel", 1.4f), ShootRound(6) },
                           { "DolorixAttackStart2", MoveNode("fighter/channel", 2), ShootRound(9) },
                           { "MortarStart", mortar, hurl },
                           { "PotionThrowStart", "villain/throw", throws },
                           { "WalkSpellCast", "villain/walk_cast", onTheMove },
                           { "RunningCast", "villain/run_cast", onTheMove },
                           { "Torpex", "villain/volley", three },
                           { "Dolorix", MoveNode("fighter/channel", 1.4f), ShootRound(6) },
                           { "DolorixMaxima", MoveNode("fighter/channel", 2.4f), ShootRound(12) },
                           { "Ignivex", mortar, hurl },
                           { "Potion", "villain/throw", throws },
                           { "ThrowPlayerBack", "villain/repel", pushes },
                           { "ThrowPlayerBackFast", "villain/repel_fast", ShootAt({ 0.4f }) },
                           { "AbsorbFireBack", "villain/repel", pushes } })
        villain.AddAct(cast);
    villain.AddVolley("IntoCast", "villain/cast_1", "villain/cast_2", 25);
    // The same animation twice: he goes on walking, so there is no second cast to change to.
    villain.AddVolley("IntoWalkingCast", "villain/walk_cast", "villain/walk_cast", 25);
    villain.AddVolley("AttackPlayerFast", "villain/cast_3", "villain/cast_1", 5);
    villain.AddShield("IntoBlock", "fighter/shield");
    villain.AddShield("IntoRepel", "villain/repel_fast");

    for (const Act& act : std::vector<Act>{ { "GetHit", "villain/struck" },
                                            { "GetHitBig", "fighter/stagger_front" },
                                            { "SideStepLeft", "villain/step_left" },
                                            { "SideStepLeftBig", "villain/step_left_far" },
                                            { "SideStepRight", "villain/step_right" },
                                            { "SideStepRightBig", "villain/step_right_far" },
                                            { "Grab", "villain/grab" },
                                            { "Stumble", "person/stumble" },
                                            { "StumbleLeft", "fighter/stagger_right" },
                                            { "StumbleRight", "fighter/stagger_left" } })
        villain.AddAct(act);
    villain.AddAct({ "FlitstrideOut", "villain/vanish" }, DashDone);
    villain.AddAct({ "FlitstrideIn", "villain/appear" }, DashDone);
    villain.AddAct({ "DisarmisHit", "fighter/stagger_front" }, HitDone);
    // The same animation as "Taunt1", but played once, without a sound, and reported by an event
    // of its own.
    villain.AddAct({ "Taunt", "villain/taunt_arms" }, TauntDone);

    constexpr char Laughs[] = "Play_Villain_Laugh", Sneers[] = "Play_Villain_Sneer";
    villain.AddCycle("Taunt1", "villain/taunt_arms", Laughs);
    villain.AddCycle("Taunt2", "villain/taunt_beckon", Sneers);
    villain.AddCycle("Taunt3", "villain/taunt_point", Sneers);
    villain.AddCycle("TauntKiss", "villain/kiss", Sneers);
    villain.AddCycle("TauntLaugh", "villain/laugh", Laughs);
    for (const auto& [state, anim] : { std::pair("RecoverCycle", "villain/recover"),
                                       { "AbsorbShots", "villain/absorb" },
                                       { "Deflect", "villain/parry" },
                                       { "StrafeLeft", "villain/strafe_left" },
                                       { "StrafeRight", "villain/strafe_right" } })
        villain.AddCycle(state, anim);
    villain.AddFalls();
    villain.AddFlight();
    villain.AddDuel();
    villain.Write(pack, "villain/motion");
}
}

void AddVillainMoves(PackWriter& pack, const std::string& skeletonName)
{
    // The layers are written near the end, after the trees they play, so finding them means that
    // the trees are there too.
    if (pack.Has(RESTYPE_ANIMMGR_LAYERS, "villain/layers"))
        return;
    AddFighterAnimations(pack);
    AddVillainAnimations(pack);
    // Shared by the trees and the layers that follow, which is why it is written last, when they
    // have all had it in hand.
    AnimInfoData info("villain/info", skeletonName);
    // Nothing else here names these parameters, so they are added by hand.
    for (const char* param : { "LocoLayerWeight", "Strafe_BackForward", "bStopSoon" })
        info.AddParam(param);

    const SkeletonData& skeleton = GetPersonSkeleton();
    AnimLayersWriter layers(info);
    AddMotion(pack, info);
    layers.AddTree("MotionMoveTree", "villain/motion", skeleton.GetMask("Root"),
                   { .m_weightParam = "MotionLayerWeight" });

    // What he casts while he stands or walks on.
    VillainTree casts(info, { { "Nothing", "villain/ready" } });
    // Bears the same name as a state of the motion tree, but is a single charged cast here and a
    // chain of up to 25 shots there.
    casts.AddAct({ "IntoCast", "villain/cast_1", ChargeAndShoot() });
    casts.AddAct({ "Repel", "villain/repel", ShootAt({ 0.47f }) });
    casts.AddShield("IntoAegiscaCast", "fighter/shield");
    casts.Write(pack, "villain/casts");
    layers.AddTree("SpellCastMoveTree", "villain/casts", skeleton.GetMask("Spine"),
                   { .m_weightParam = "SpellCastLayerWeight", .m_modelSpace = true });

    // Makes a tree with one looping state, writes it and adds its layer. The state's name also
    // names the tree, as in "villain/GetHit", so it must differ from the other names written here,
    // such as "villain/motion".
    const auto addSmall = [&](const char* layer, const char* state, MoveNode anim, const char* bone,
                              const LayerOptions& options)
    {
        MoveTreeData tree(info);
        tree.Loop(state, std::move(anim)).Marker("Generic_Event", 0.97f, "CycleFinished");
        const std::string name = std::string("villain/") + state;
        tree.Write(pack, name);
        layers.AddTree(layer, name, skeleton.GetMask(bone), options);
    };
    addSmall("HandMoveTree", "Hands", "fighter/still", "RightHand",
             { .m_weightParam = "HandLayerWeight", .m_playMode = ANIMLAYER_OFF, .m_additive = true });
    AddHeadTrackingTree(pack, info, "villain/head");
    layers.AddTree(
        "HeadMoveTree", "villain/head", skeleton.GetMask("Neck"),
        { .m_weightParam = "HeadLayerWeight", .m_playMode = ANIMLAYER_PAUSES, .m_additive = true });
    addSmall("GetHitMoveTree", "GetHit", "fighter/flinch_front", "Spine",
             { .m_weightParam = "GetHitLayerWeight", .m_playMode = ANIMLAYER_RESTARTS, .m_additive = true });
    addSmall("AbsorbMoveTree", "AbsorbFullyLoaded", "villain/absorb_full", "Spine",
             { .m_weightParam = "AbsorbLayerWeight", .m_playMode = ANIMLAYER_PAUSES, .m_modelSpace = true });
    layers.Write(pack, "villain/layers");
    info.Write(pack);
}
