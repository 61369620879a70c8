/*
 * Turns descriptions of animation states, transitions and layers into records in the blocks of a
 * PackWriter, with names replaced by indices. Parameters, events and values get their indices from
 * an AnimInfoData. Links keep state names until the tree is written, so a link may be made before
 * its target state exists. Writing a tree still adds the parameters its nodes read, so the
 * AnimInfoData has to be written after the trees that use it.
 */
#include "SampleData/Formats/MoveTreeData.h"

#include "AnimMgr/AnimCommonInfo.h"

#include <algorithm>
#include <stdexcept>

namespace
{
std::string MakeFullName(GDBResType type, const std::string& name)
{
    return GameDB::GetPrefix(type) + name;
}

// Returns the position of the name, adding it at the end if it is new; an empty name gives -1 and
// is not stored. With one stored name, a different one is not found, so the search gives 1, which
// is also where push_back then puts it.
int FindOrAdd(std::vector<std::string>& names, const std::string& name)
{
    if (name.empty())
        return -1;
    const int index = std::ranges::find(names, name) - names.begin();
    if (index == std::ssize(names))
        names.push_back(name);
    return index;
}

// Takes the nodes of states apart into the arrays of the stored form.
class NodeWriter
{
public:
    NodeWriter(DataBlock& data, AnimInfoData& info) : m_data(data), m_info(info) {}

    // AddNode first collects the state's whole tree of nodes in m_arrays. Node references count
    // from the start of the state's own arrays, so these must be emptied for each state.
    void Write(Place<MoveTree::State> state, const MoveNode& output)
    {
        m_arrays = {};
        m_data[state].m_output = AddNode(output);
        const Place<StateAnim> anims =
            AddArray(state, &MoveTree::State::m_pAnimData, &MoveTree::State::m_numAnims, m_arrays.m_anims);
        AddArray(state, &MoveTree::State::m_pBlend, &MoveTree::State::m_numBlends, m_arrays.m_blends);
        AddArray(state, &MoveTree::State::m_pSelect, &MoveTree::State::m_numSelects, m_arrays.m_selects);
        const Place<StateCurve> curves =
            AddArray(state, &MoveTree::State::m_pCurve, &MoveTree::State::m_numCurves, m_arrays.m_curves);
        // The names wait until here because their pointers sit in the records just copied, which
        // need a place in the block first.
        for (std::size_t i = 0; i < m_arrays.m_anims.size(); ++i)
            m_data.Refer(m_data[anims + i].m_pAnim, m_arrays.m_animNames[i]);
        for (std::size_t i = 0; i < m_arrays.m_curves.size(); ++i)
            AddArray(curves + i, &StateCurve::m_pKeys, &StateCurve::m_numKeys, m_arrays.m_curveKeys[i]);
    }

    // Sets the record's pointer and count together, so that the two agree.
    template<class Record, class T>
    Place<T> AddArray(Place<Record> record, Ptr32<T> Record::*pointer, std::int32_t Record::*count,
                      const std::vector<T>& items)
    {
        const Place<T> place = m_data.AddCopy(items);
        m_data.PointFrom(record, m_data[record].*pointer, place);
        m_data[record].*count = items.size();
        return place;
    }

private:
    template<class T>
    static NodeRef Append(MoveTreeNodeType type, std::vector<T>& nodes, const T& node)
    {
        nodes.push_back(node);
        return { type, static_cast<std::int32_t>(nodes.size()) - 1 };
    }

    // Fills in the inputs before the caller appends the record, so inputs come earlier in the
    // arrays than the node that uses them. The check stands before the loop, so too many inputs
    // throw before one is added.
    template<class T>
    T WithInputs(T record, const MoveNode& node)
    {
        if (node.m_inputs.size() > MaxNodeInputs)
            throw std::length_error("A node has too many inputs");
        for (const MoveNode& input : node.m_inputs)
            record.m_inputs[record.m_numInputs++] = AddNode(input);
        return record;
    }

    // Walks the tree depth first. For a blend of a with a blend of b and c, the animations get
    // indices 0, 1 and 2, the inner blend 0 and the outer blend 1. A type other than blend or
    // select is taken as an animation.
    NodeRef AddNode(const MoveNode& node)
    {
        if (node.m_type == MOVETREE_NODE_BLEND)
            return Append(node.m_type, m_arrays.m_blends,
                          WithInputs(StateBlend{ .m_weight = AddSource(node.m_source) }, node));
        // The number for m_selectVal is taken before the inputs are visited, but the record is
        // appended after them. In the first state, a select inside another therefore has number 1
        // at index 0, and the outer one number 0 at index 1.
        if (node.m_type == MOVETREE_NODE_SELECT)
            return Append(node.m_type, m_arrays.m_selects,
                          WithInputs(StateSelect{ .m_selectVal = m_selectCount++,
                                                  .m_source = AddSource(node.m_source) },
                                     node));
        // Pushed along with the record below, so that Write can match the two lists by index and
        // fill in the null pointer.
        m_arrays.m_animNames.push_back(MakeFullName(RESTYPE_ANIM, node.m_anim));
        return Append(node.m_type, m_arrays.m_anims,
                      { m_animCount++, nullptr, node.m_startFrame, node.m_seconds });
    }

    // Builds a chain from the parameter outward. In a state without curves so far, parameter 0
    // with two curves makes curve 0 read the parameter and curve 1 read curve 0; the result refers
    // to curve 1. An empty parameter name starts the chain at a random source with index -1.
    NodeRef AddSource(const MoveSource& source)
    {
        NodeRef ref = { source.m_param.empty() ? MOVETREE_NODE_RANDOM : MOVETREE_NODE_PARAM,
                        m_info.AddParam(source.m_param) };
        for (const std::vector<CurveKey>& keys : source.m_curves)
        {
            m_arrays.m_curveKeys.push_back(keys);
            ref = Append(MOVETREE_NODE_CURVE, m_arrays.m_curves, { .m_source = ref });
        }
        return ref;
    }

    // Of the state being written.
    struct Arrays
    {
        std::vector<StateAnim> m_anims;
        std::vector<std::string> m_animNames;
        std::vector<StateBlend> m_blends;
        std::vector<StateSelect> m_selects;
        std::vector<StateCurve> m_curves;
        std::vector<std::vector<CurveKey>> m_curveKeys;
    };

    DataBlock& m_data;
    AnimInfoData& m_info;
    Arrays m_arrays;
    // Runs on through the states, unlike the indices in m_arrays. If the first state has two
    // animations, the first one of the next state gets 2 here but index 0 in its array.
    int m_animCount = 0;
    int m_selectCount = 0;
};
}

AnimInfoData::AnimInfoData(std::string name, std::string skeleton, std::string rootBone)
    : m_name(std::move(name)), m_skeleton(std::move(skeleton)), m_rootBone(std::move(rootBone))
{
}

int AnimInfoData::AddParam(const std::string& name)
{
    return FindOrAdd(m_params, name);
}

int AnimInfoData::AddEvent(const std::string& name)
{
    return FindOrAdd(m_events, name);
}

int AnimInfoData::AddValue(const std::string& name)
{
    return FindOrAdd(m_values, name);
}

std::string AnimInfoData::GetFullName() const
{
    return MakeFullName(RESTYPE_ANIMMGR_INFO, m_name);
}

// Passes on the name lists as they stand now; a name added later is not in the block, although its
// index was handed out.
void AnimInfoData::Write(PackWriter& pack) const
{
    DataBlock& data = pack.Add(GetFullName());
    AnimMgrInfo& info = data[data.Add<AnimMgrInfo>()];
    data.Refer(info.m_pSkeleton, MakeFullName(RESTYPE_SKEL, m_skeleton));
    // copy adds no terminator. Stopping one short of the array cuts a longer name and leaves the
    // last byte as Add made it.
    m_rootBone.copy(info.m_rootBoneName, sizeof info.m_rootBoneName - 1);
    data.AddNames(m_params);
    data.AddNames(m_events);
    data.AddNames(m_values);
}

// Leaves this source unchanged, so several curved ones can start from it. The new curve goes last
// and so reads the result of the earlier ones.
MoveSource MoveSource::Through(std::vector<CurveKey> keys) const
{
    std::vector<float> scratch(keys.size());
    Math_BuildCurve(keys.data(), keys.size(), scratch.data());
    MoveSource curved = *this;
    curved.m_curves.push_back(std::move(keys));
    return curved;
}

MoveNode::MoveNode(std::string anim, float seconds, int startFrame)
    : m_anim(std::move(anim)), m_seconds(seconds), m_startFrame(startFrame)
{
}

MoveNode MoveNode::Blend(MoveSource weight, std::vector<MoveNode> inputs)
{
    MoveNode node = "";
    node.m_type = MOVETREE_NODE_BLEND;
    node.m_source = std::move(weight);
    node.m_inputs = std::move(inputs);
    return node;
}

MoveNode MoveNode::Select(MoveSource source, std::vector<MoveNode> inputs)
{
    MoveNode node = Blend(std::move(source), std::move(inputs));
    node.m_type = MOVETREE_NODE_SELECT;
    return node;
}

// Keeps the tree's address for Marker and Then, so the tree must stay in place while they are
// used.
MoveTreeData::State::State(MoveTreeData* tree, std::string name, MoveNode output, bool looped)
    : m_pTree(tree), m_name(std::move(name)), m_output(std::move(output)), m_looped(looped)
{
}

MoveTreeData::State& MoveTreeData::State::Marker(const std::string& event, float position,
                                                 const std::string& value)
{
    m_markers.push_back({ m_pTree->m_info.AddEvent(event), m_pTree->m_info.AddValue(value), position });
    return *this;
}

MoveTreeData::State& MoveTreeData::State::Then(const std::string& state, std::uint32_t milliseconds,
                                               float from)
{
    m_pTree->Link(m_name, state,
                  { .m_milliseconds = milliseconds, .m_always = true, .m_from = from, .m_window = 1 });
    return *this;
}

MoveTreeData::State& MoveTreeData::Loop(const std::string& name, MoveNode output)
{
    return m_states.emplace_back(State(this, name, std::move(output), true));
}

MoveTreeData::State& MoveTreeData::Once(const std::string& name, MoveNode output)
{
    return m_states.emplace_back(State(this, name, std::move(output), false));
}

// Adds the states first, then links pairs of rows from this call. Take Idle (looped, no flag), Run
// (looped, flagged) and Hit (once, flagged, then Idle), with m_after empty. Idle gets links to Run
// and Hit, Run to Hit, and Hit to Run and, unconditionally, to Idle. Run gets none to Idle, which
// has no flag.
void MoveTreeData::AddRows(const std::vector<MoveRow>& rows)
{
    for (const MoveRow& row : rows)
    {
        State& state = row.m_once ? Once(row.m_state, row.m_output) : Loop(row.m_state, row.m_output);
        for (const MoveMarker& marker : row.m_markers)
            state.Marker(marker.m_event, marker.m_position, marker.m_value);
    }
    for (const MoveRow& from : rows)
    {
        for (const MoveRow& to : rows)
        {
            // A row with m_after is reached by its flag from that state alone. Without it, a
            // source must be looped or have a flag of its own.
            const bool counts =
                to.m_after.empty() ? !from.m_once || !from.m_flag.empty() : to.m_after == from.m_state;
            if (to.m_flag.empty() || !counts || &from == &to)
                continue;
            MoveLink link = { .m_milliseconds = to.m_milliseconds, .m_if = to.m_flag };
            if (from.m_once)
            {
                link.m_from = 1;
                link.m_window = 1;
            }
            Link(from.m_state, to.m_state, link);
        }
        // Comes after the row's flagged links, and the stable sort on writing keeps it behind
        // them.
        if (!from.m_then.empty())
            Link(from.m_state, from.m_then,
                 { .m_milliseconds = from.m_milliseconds, .m_always = true, .m_from = 1, .m_window = 1 });
    }
}

// m_always wins over m_if, and m_if over m_unless. With just m_unless set, the rule is ISFALSE and
// its name gives the parameter; with both names empty the parameter is -1.
void MoveTreeData::Link(const std::string& from, const std::string& to, const MoveLink& link)
{
    const MoveTreeRule rule = link.m_always            ? MOVETREE_RULE_ALWAYS
                              : !link.m_if.empty()     ? MOVETREE_RULE_ISTRUE
                              : !link.m_unless.empty() ? MOVETREE_RULE_ISFALSE
                                                       : MOVETREE_RULE_NONE;
    m_links.push_back({ from,
                        to,
                        { .m_rule = rule,
                          .m_flagParam = m_info.AddParam(link.m_if.empty() ? link.m_unless : link.m_if),
                          .m_syncStart = link.m_from,
                          .m_syncWindow = link.m_window,
                          .m_startPhase = link.m_startPhase,
                          .m_durationMs = link.m_milliseconds,
                          .m_stayInSync = link.m_inSync,
                          .m_holdFirstFrame = link.m_holdFirstFrame,
                          .m_eventOnEnter = m_info.AddEvent(link.m_eventOnEnter),
                          .m_eventOnExit = m_info.AddEvent(link.m_eventOnExit) } });
}

// Replaces state names by indices into m_states. If two states share a name, the first is taken.
std::vector<MoveTreeTransition> MoveTreeData::GetSortedTransitions() const
{
    const auto findState = [this](const std::string& name) -> int
    {
        const auto found = std::ranges::find(m_states, name, &State::m_name);
        if (found == m_states.end())
            throw std::invalid_argument("A transition names the unknown state " + name);
        return found - m_states.begin();
    };
    std::vector<MoveTreeTransition> transitions;
    for (const NamedLink& link : m_links)
    {
        MoveTreeTransition& transition = transitions.emplace_back(link.m_transition);
        transition.m_from = findState(link.m_from);
        transition.m_to = findState(link.m_to);
    }
    // Brings the transitions of a state together but keeps the order in which they were linked:
    // sources 1, 0, 1 become 0, 1, 1, with the two of state 1 in their old order.
    std::ranges::stable_sort(transitions, {}, &MoveTreeTransition::m_from);
    return transitions;
}

void MoveTreeData::Write(PackWriter& pack, const std::string& name) const
{
    std::vector<std::string> names;
    std::vector<MoveTree::State> records;
    for (const State& state : m_states)
    {
        records.push_back(
            { .m_nameIndex = static_cast<std::int32_t>(names.size()), .m_looped = state.m_looped });
        names.push_back(state.m_name);
    }
    // Done before pack.Add, so an unknown state name throws before a block is added. A node with
    // too many inputs throws later, when the block is already there.
    const std::vector<MoveTreeTransition> transitions = GetSortedTransitions();
    std::vector<std::int32_t> graph(records.size() * records.size());
    // Has to run before the records and the graph are copied below. The graph has an entry for
    // each pair of states, so three states give nine.
    MoveTree::IndexTransitions(transitions, records, graph.data());

    DataBlock& data = pack.Add(RESTYPE_ANIMMGR_MOVETREE, name);
    const Place<MoveTree> tree = data.Add<MoveTree>();
    data.Refer(data[tree].m_pInfo, m_info.GetFullName());
    data.AddNames(names);
    const Place<std::int32_t> graphPlace = data.AddCopy(graph);
    data.PointFrom(tree, data[tree].m_pGraph, graphPlace);
    // One writer serves the whole tree, because its counts must run on from state to state.
    NodeWriter writer(data, m_info);
    writer.AddArray(tree, &MoveTree::m_pTransitions, &MoveTree::m_numTransitions, transitions);
    const Place<MoveTree::State> states =
        writer.AddArray(tree, &MoveTree::m_pStates, &MoveTree::m_numStates, records);
    for (std::size_t i = 0; i < m_states.size(); ++i)
    {
        writer.Write(states + i, m_states[i].m_output);
        writer.AddArray(states + i, &MoveTree::State::m_pMarker, &MoveTree::State::m_numMarkers,
                        m_states[i].m_markers);
    }
}

void AnimLayersWriter::AddTree(const std::string& name, const std::string& tree, std::vector<float> mask,
                               const LayerOptions& options)
{
    Add(name, ANIMLAYER_MOVETREE, MakeFullName(RESTYPE_ANIMMGR_MOVETREE, tree), std::move(mask), options);
}

void AnimLayersWriter::AddAnim(const std::string& name, const std::string& anim, std::vector<float> mask,
                               const LayerOptions& options)
{
    Add(name, ANIMLAYER_ANIM, MakeFullName(RESTYPE_ANIM, anim), std::move(mask), options);
}

void AnimLayersWriter::Add(const std::string& name, AnimLayerType type, std::string source,
                           std::vector<float> mask, const LayerOptions& options)
{
    // m_blendMask is the layer's own index, read before the name is pushed: the third layer gets
    // 2. Write lists the same names again for the masks, so both share that index. The mask's size
    // must be read before it is moved below.
    const AnimLayerDef def = { .m_layerType = type,
                               .m_numBoneWeights = static_cast<std::int32_t>(mask.size()),
                               .m_blendMask = static_cast<std::int32_t>(m_names.size()),
                               .m_additive = options.m_additive,
                               .m_modelSpace = options.m_modelSpace,
                               .m_playMode = options.m_playMode,
                               .m_weightParam = m_info.AddParam(options.m_weightParam) };
    m_names.push_back(name);
    m_layers.push_back({ def, std::move(source), std::move(mask) });
}

void AnimLayersWriter::Write(PackWriter& pack, const std::string& name) const
{
    DataBlock& data = pack.Add(RESTYPE_ANIMMGR_LAYERS, name);
    const Place<AnimLayersData> set = data.Add<AnimLayersData>();
    data.Refer(data[set].m_pInfo, m_info.GetFullName());
    data.AddNames(m_names);
    data.AddNames(m_names); // of the masks
    const Place<AnimLayerDef> defs = data.Add<AnimLayerDef>(m_layers.size());
    data.PointFrom(set, data[set].m_pLayers, defs);
    for (std::size_t i = 0; i < m_layers.size(); ++i)
    {
        const Place<float> weights = data.AddCopy(m_layers[i].m_mask);
        // The whole record is assigned first; after the two calls below, it would overwrite the
        // pointers they set.
        AnimLayerDef& def = data[defs + i] = m_layers[i].m_def;
        data.PointFrom(defs + i, def.m_pBoneWeights, weights);
        data.Refer(def.m_pSource, m_layers[i].m_source);
    }
}
