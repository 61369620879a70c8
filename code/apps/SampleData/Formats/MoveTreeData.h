#pragma once

// Writes move trees, layer sets and the names that they share:
//
//     AnimInfoData info("hero/info", "Aldren"); // its own name, and the skeleton's
//     MoveTreeData body(info);
//     body.Loop("Idle", "person/idle"); // the first state is the one that it starts in
//     body.Loop("Move", MoveNode::Blend("Speed", { "person/walk", "person/run" })).Marker("FootDown", 0.5f);
//     body.Once("Cast", "person/cast").Marker("Audio", 0.4f, "Play_Cast").Then("Idle");
//     body.Link("Idle", "Move", { .m_milliseconds = 150, .m_if = "Moving" });
//     body.Write(pack, "hero/body");
//
//     AnimLayersWriter layers(info);
//     layers.AddTree("Body", "hero/body", skeleton.GetMask("Root"));
//     layers.AddTree("Arms", "hero/arms", skeleton.GetMask("Spine"), { .m_weightParam = "ArmsWeight" });
//     layers.Write(pack, "hero/layers");
//
//     info.Write(pack); // last: the others add their names to it

#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/MoveTree.h"
#include "SampleData/Formats/PackWriter.h"

#include <deque>
#include <string>
#include <vector>

class AnimInfoData
{
public:
    AnimInfoData(std::string name, std::string skeleton, std::string rootBone = "Root");

    // Each returns the name's index, and adds it when it is new; -1 for an empty one.
    int AddParam(const std::string& name);
    int AddEvent(const std::string& name);
    int AddValue(const std::string& name);

    std::string GetFullName() const;
    void Write(PackWriter& pack) const;

private:
    std::string m_name;
    std::string m_skeleton;
    std::string m_rootBone;
    std::vector<std::string> m_params;
    std::vector<std::string> m_events;
    std::vector<std::string> m_values;
};

// A number from 0 to 1: a parameter by its name, or chance, each perhaps through a curve.
struct MoveSource
{
    MoveSource(const char* param) : m_param(param) {}
    static MoveSource Random() { return ""; }
    MoveSource Through(std::vector<CurveKey> keys) const; // x and y

    std::string m_param;
    std::vector<std::vector<CurveKey>> m_curves;
};

// What makes a pose: an animation by its name, or a blend or choice of other nodes.
struct MoveNode
{
    MoveNode(const char* anim) : m_anim(anim) {}
    MoveNode(std::string anim, float seconds = 0, int startFrame = 0); // 0 seconds: its own length
    static MoveNode Blend(MoveSource weight, std::vector<MoveNode> inputs);
    static MoveNode Select(MoveSource source, std::vector<MoveNode> inputs);

    MoveTreeNodeType m_type = MOVETREE_NODE_ANIMATION;
    std::string m_anim;
    float m_seconds = 0;
    int m_startFrame = 0;
    MoveSource m_source = "";
    std::vector<MoveNode> m_inputs;
};

// Without m_always, m_if or m_unless it is taken only on the way to a requested state. A state that no
// transitions lead to is faded to directly when it is requested.
struct MoveLink
{
    std::uint32_t m_milliseconds = 200;
    bool m_always = false;
    std::string m_if = {}; // a parameter
    std::string m_unless = {};
    float m_from = -1; // the phase of the source at which it may start; -1: any
    float m_window = 0;
    float m_startPhase = 0;
    bool m_inSync = false;
    bool m_holdFirstFrame = false;
    std::string m_eventOnEnter = {};
    std::string m_eventOnExit = {};
};

struct MoveMarker
{
    std::string m_event;
    float m_position = 0;
    std::string m_value = {};
};

// A state of a character whose code raises a flag in each frame for as long as it wants that state.
struct MoveRow
{
    std::string m_state;
    MoveNode m_output;
    std::string m_flag = {}; // none: it comes only when it is requested
    bool m_once = false;
    std::vector<MoveMarker> m_markers = {};
    std::string m_then = {};  // of one played once: goes on to that state by itself
    std::string m_after = {}; // the flag counts in that state only
    std::uint32_t m_milliseconds = 200;
};

// An "ANMMGR_MVTREE:" resource.
class MoveTreeData
{
public:
    class State
    {
    public:
        State& Marker(const std::string& event, float position, const std::string& value = {});
        // Goes on to that state by itself, at that phase.
        State& Then(const std::string& state, std::uint32_t milliseconds = 200, float from = 1);

    private:
        friend MoveTreeData;
        State(MoveTreeData* tree, std::string name, MoveNode output, bool looped);

        MoveTreeData* m_pTree;
        std::string m_name;
        MoveNode m_output;
        bool m_looped;
        std::vector<StateMarker> m_markers;
    };

    explicit MoveTreeData(AnimInfoData& info) : m_info(info) {}
    MoveTreeData(const MoveTreeData&) = delete;

    State& Loop(const std::string& name, MoveNode output);
    State& Once(const std::string& name, MoveNode output); // rests at its end
    // Of two flags that are raised together, that of the earlier row wins. Every cycle is left for a flag at
    // once; a row that is played once, at its end, and only when it has a flag itself:
    //
    //     tree.AddRows({ { "Idle", "spider/idle", "bIdle" },
    //                    { "Walk", "spider/walk", "bWalk", false, { { "FootDown", 0.5f } } },
    //                    { "Bite", "spider/bite", "bMeleeAttack", true, { { "Attack", 0.4f } } },
    //                    { "KO", "spider/fall", "", true },
    //                    { "GetUp", "spider/rise", "bGetUp", true, {}, "Idle", "KO" } });
    void AddRows(const std::vector<MoveRow>& rows);
    // Of those from one state, the one that was added first is tried first.
    void Link(const std::string& from, const std::string& to, const MoveLink& link = {});

    void Write(PackWriter& pack, const std::string& name) const;

private:
    struct NamedLink
    {
        std::string m_from;
        std::string m_to;
        MoveTreeTransition m_transition;
    };
    std::vector<MoveTreeTransition> GetSortedTransitions() const;

    AnimInfoData& m_info;
    std::deque<State> m_states;
    std::vector<NamedLink> m_links;
};

struct LayerOptions
{
    std::string m_weightParam = {}; // none: always 1
    AnimLayerPlayMode m_playMode = ANIMLAYER_ALWAYS;
    bool m_additive = false;
    bool m_modelSpace = false;
};

// An "ANMMGR_LAYERS:" resource. Each layer's mask has the layer's name.
class AnimLayersWriter
{
public:
    explicit AnimLayersWriter(AnimInfoData& info) : m_info(info) {}

    void AddTree(const std::string& name, const std::string& tree, std::vector<float> mask,
                 const LayerOptions& options = {});
    void AddAnim(const std::string& name, const std::string& anim, std::vector<float> mask,
                 const LayerOptions& options = {});

    void Write(PackWriter& pack, const std::string& name) const;

private:
    struct Layer
    {
        AnimLayerDef m_def;
        std::string m_source;
        std::vector<float> m_mask;
    };
    void Add(const std::string& name, AnimLayerType type, std::string source, std::vector<float> mask,
             const LayerOptions& options);

    AnimInfoData& m_info;
    std::vector<std::string> m_names;
    std::vector<Layer> m_layers;
};
