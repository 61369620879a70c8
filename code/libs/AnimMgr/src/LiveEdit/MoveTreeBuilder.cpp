/*
 * Turns an edited document into a move tree allocated piece by piece on the main heap and swaps it
 * for the loaded tree of that name. ApplyDocument finds the old tree, lets CanMoveTree parse the
 * document and hands the model to TreeBuilder, which makes each state's nodes, then the links
 * between them, and at the end the sorted transitions. Nothing that plays is touched until the new
 * tree has passed IsSound; a refusal before that frees it again. Only then does ReplaceMoveTree
 * point the players and layers at the new tree and exchange the GameDB entry.
 */
#include "AnimMgr/src/LiveEdit/MoveTreeBuilder.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimLayers.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/src/AnimMemory.h"
#include "AnimMgr/src/LiveEdit/CanMoveTree.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace
{
using Node = CanMoveTree::Node;
using StateNode = CanMoveTree::StateNode;

// The builder raises its node counts without setting them first, so it relies on AnimAlloc handing
// out zeroed elements. HEAP_MAIN has to match the heap that FreeMoveTree names.
template<class T>
T* AllocArray(const char* tag, int count)
{
    return AnimAlloc<T>(tag, count, HEAP_MAIN);
}

template<class Visit>
void ForEachLayerOf(const MoveTree* tree, Visit visit)
{
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_LAYERS))
        for (AnimLayerDef& layer : static_cast<AnimLayersData*>(entry.m_pData)->GetLayers())
            if (layer.m_pSource.Get() == tree)
                visit(layer);
}

// Matches a tree whose full name contains the given text, with case mattering, so the caller
// lowers the text first. Among several matches the last one listed wins.
MoveTree* FindMoveTree(const char* name)
{
    MoveTree* last = nullptr;
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_MOVETREE))
        if (strstr(GameDB::GetName(entry.m_pOwner), name))
            last = static_cast<MoveTree*>(entry.m_pData);
    return last;
}

// By the path of its source file.
AnimResource* FindAnimation(CanName path, bool additive)
{
    constexpr char ArtFolder[] = "export/art/";
    // The folder is searched for with forward slashes, so backslashes go first. The search runs on
    // a lower-cased copy, which leaves the path's own case for the message below.
    std::replace(path.m_text, path.m_text + strlen(path), '\\', '/');
    CanName lower = path;
    char* const folder = strstr(_strlwr(lower.m_text), ArtFolder);
    if (!folder)
        FATAL("Animation <%s> not within export/art directory\n", path.m_text);
    // What follows the folder, less its extension, is the name: "D:\Work\Export\Art\Hero\Run.max"
    // gives "hero/run". The type's prefix then goes before it and, for an additive tree, "_add"
    // after it.
    char* const name = folder + strlen(ArtFolder);
    if (char* const extension = strrchr(name, '.'))
        *extension = '\0';

    char fullName[2 * sizeof path];
    snprintf(fullName, sizeof fullName, "%s%s%s", GameDB::GetPrefix(RESTYPE_ANIM), name,
             additive ? "_add" : "");
    GDBHandle anim;
    if (!GameDB::Find(fullName, &anim))
        FATAL("Unable to find anim: %s", fullName);
    return static_cast<AnimResource*>(GameDB::GetData(&anim));
}

// The values are x, y, x, y and so on.
StateCurve BuildCurve(const CanEntry* keys)
{
    const bool isPlain = keys && keys->GetText() == "None";
    // The count is rounded up to whole pairs: five values make three keys, the last without a y of
    // its own. The text "None" makes two keys, of which only the second is written, so the line
    // runs from the zeroed first key to (1, 1). A node without an entry gets an empty curve.
    const int count = isPlain ? 2 : keys ? (keys->m_valueCount + 1) / 2 : 0;
    const StateCurve curve = { AllocArray<CurveKey>("State:Curve", count), count };
    if (isPlain)
        curve.m_pKeys[1] = { 1, 1, 0 };
    else if (keys)
    {
        int i = 0;
        for (const CanValue* value = keys->m_pFirstValue; value; value = value->m_pNext, ++i)
            (i % 2 ? curve.m_pKeys[i / 2].y : curve.m_pKeys[i / 2].x) =
                strtof(CanName(value->m_text), nullptr);
    }
    Math_BuildCurve(curve.m_pKeys, count);
    return curve;
}

const Node* FindNode(const StateNode& state, int id)
{
    for (int i = 0; i < state.m_arrNodes.GetCount(); ++i)
        if (state.m_arrNodes[i].m_id == id)
            return &state.m_arrNodes[i];
    return nullptr;
}

// Into a blend or select: a number becomes its source, a pose one of its inputs. False without such a port.
template<class Target>
bool Connect(Target* target, NodeRef* targetSource, const NodeRef& from, int port)
{
    if (from.m_type == MOVETREE_NODE_PARAM || from.m_type == MOVETREE_NODE_CURVE ||
        from.m_type == MOVETREE_NODE_RANDOM)
    {
        *targetSource = from;
        return true;
    }
    if (port < 0 || port >= MaxNodeInputs || target->m_numInputs == MaxNodeInputs)
        return false;
    target->m_inputs[port] = from;
    ++target->m_numInputs;
    return true;
}

// Every node must have been through AddNode before this, because a link copies the m_ref of its
// source node, index included. Links whose ends are not both in the state are passed over; a link
// that finds no port refuses the whole edit.
bool ConnectNodes(MoveTree::State* state, const StateNode& model)
{
    const CanName name(model.m_name);
    for (int i = 0; i < model.m_arrConnections.GetCount(); ++i)
    {
        const CanMoveTree::Link& link = model.m_arrConnections[i];
        const Node* const from = FindNode(model, link.m_transition.m_from);
        const Node* const to = FindNode(model, link.m_transition.m_to);
        if (!from || !to)
            continue;
        const int index = to->m_ref.m_index;
        switch (to->m_ref.m_type)
        {
        // With several links into the output, the last one stands.
        case MOVETREE_NODE_OUTPUT:
            state->m_output = from->m_ref;
            break;
        case MOVETREE_NODE_BLEND:
            if (!Connect(&state->m_pBlend[index], &state->m_pBlend[index].m_weight, from->m_ref,
                         link.m_toPort))
                return RefuseEdit("State %s: you are blending between more than %d animations!\n",
                                  name.m_text, MaxNodeInputs);
            break;
        case MOVETREE_NODE_SELECT:
            if (!Connect(&state->m_pSelect[index], &state->m_pSelect[index].m_source, from->m_ref,
                         link.m_toPort))
                return RefuseEdit("State %s: you have more than %d animations in the select array!\n",
                                  name.m_text, MaxNodeInputs);
            break;
        case MOVETREE_NODE_CURVE:
            state->m_pCurve[index].m_source = from->m_ref;
            break;
        default:
            break;
        }
    }
    return true;
}

// Fills one zeroed tree from one model, for a single use: node indices and resolved state numbers
// are written back into the model, and a second run would take those state numbers for ids. The
// tree stays the caller's to free or to install.
class TreeBuilder
{
public:
    TreeBuilder(MoveTree* tree, CanMoveTree* model, bool additive)
        : m_tree(*tree), m_model(*model), m_additive(additive)
    {
    }

    // After a failure, the tree can only be freed.
    bool BuildMoveTree()
    {
        m_tree.m_pInfo = m_model.m_pInfo;
        m_tree.m_stateNames.Init("MoveTreeData:m_stateNames", HEAP_MAIN, 1024, 1024, 1024, 1024);
        // The count is set before the states are built, so FreeMoveTree can walk them all after a
        // refusal halfway; the untouched ones are still zeroed.
        m_tree.m_numStates = m_model.m_arrStates.GetCount();
        m_tree.m_pStates = AllocArray<MoveTree::State>("MoveTree:m_pStates", m_tree.m_numStates);
        for (int i = 0; i < m_tree.m_numStates; ++i)
            if (!BuildState(&m_tree.m_pStates[i], m_model.m_arrStates[i]))
                return false;
        return BuildTransitions() &&
               (m_tree.IsSound() || RefuseEdit("A move tree needs a state, and no node may feed itself!"));
    }

private:
    bool BuildState(MoveTree::State* state, const StateNode& model)
    {
        const CanName name(model.m_name);
        const int nodeCount = model.m_arrNodes.GetCount();
        state->m_nameIndex = m_tree.m_stateNames.FindOrAdd(name);
        state->m_looped = model.m_looped;
        // Each kind gets room for all the nodes, because the split by type is not known yet: five
        // nodes give five slots in each of the four arrays, and the state's counts tell how many
        // are used.
        state->m_pAnimData = AllocArray<StateAnim>("State:m_pAnimData", nodeCount);
        state->m_pBlend = AllocArray<StateBlend>("State:m_pBlend", nodeCount);
        state->m_pSelect = AllocArray<StateSelect>("State:m_pSelect", nodeCount);
        state->m_pCurve = AllocArray<StateCurve>("State:m_pCurve", nodeCount);
        state->m_numMarkers = model.m_arrMarkers.GetCount();
        state->m_pMarker = AllocArray<StateMarker>("State:m_pMarker", state->m_numMarkers);
        for (int i = 0; i < state->m_numMarkers; ++i)
            state->m_pMarker[i] = model.m_arrMarkers[i];

        bool hasOutput = false;
        for (int i = 0; i < nodeCount; ++i)
        {
            Node& node = model.m_arrNodes[i];
            node.m_ref.m_index = AddNode(state, node);
            hasOutput |= node.m_ref.m_type == MOVETREE_NODE_OUTPUT;
        }
        return ConnectNodes(state, model) &&
               (hasOutput || RefuseEdit("State %s: you need to set an output node!\n", name.m_text));
    }

    // Returns the index by which others refer to it.
    int AddNode(MoveTree::State* state, const Node& node)
    {
        const CanName value(node.m_pValue ? node.m_pValue->GetText() : "");
        switch (node.m_ref.m_type)
        {
        case MOVETREE_NODE_ANIMATION:
            // Two numbers are given out: m_animCount runs through the whole tree and picks the
            // player's AnimCtrl, while the returned index counts within the state. If the first
            // state has two animations, the first one of the next state has control 2 and index 0.
            state->m_pAnimData[state->m_numAnims] = { m_animCount++, FindAnimation(value, m_additive),
                                                      node.m_startFrame, node.m_overrideLength };
            return state->m_numAnims++;
        case MOVETREE_NODE_BLEND:
            return state->m_numBlends++;
        case MOVETREE_NODE_SELECT:
            state->m_pSelect[state->m_numSelects].m_selectVal = m_selectCount++;
            return state->m_numSelects++;
        case MOVETREE_NODE_CURVE:
            state->m_pCurve[state->m_numCurves] = BuildCurve(node.m_pValue);
            return state->m_numCurves++;
        case MOVETREE_NODE_PARAM:
            return m_model.m_pInfo->m_paramNames.Find(value);
        default:
            return -1;
        }
    }

    bool BuildTransitions()
    {
        const int count = m_model.m_arrTransitions.GetCount();
        const int stateCount = m_tree.m_numStates;
        for (int i = 0; i < count; ++i)
        {
            MoveTreeTransition& transition = m_model.m_arrTransitions[i].m_transition;
            transition.m_from = m_model.ResolveStateId(transition.m_from);
            transition.m_to = m_model.ResolveStateId(transition.m_to);
            if (transition.m_from < 0 || transition.m_to < 0)
                return RefuseEdit("Invalid Transition");
        }
        // Has to precede the copy below, since IndexTransitions takes a state's transitions as one
        // unbroken run.
        SortTransitions();

        m_tree.m_numTransitions = count;
        m_tree.m_pTransitions = AllocArray<MoveTreeTransition>("MoveTree:m_pTransitions", count);
        m_tree.m_pGraph = AllocArray<std::int32_t>("MoveTree:m_pGraph", stateCount * stateCount);
        for (int i = 0; i < count; ++i)
            m_tree.m_pTransitions[i] = m_model.m_arrTransitions[i].m_transition;
        MoveTree::IndexTransitions(std::span(m_tree.m_pTransitions.Get(), count), m_tree.GetStates(),
                                   m_tree.m_pGraph);
        return true;
    }

    // By their source, the most urgent first; equal ones stay in the document's order.
    void SortTransitions()
    {
        const auto& links = m_model.m_arrTransitions;
        // The priority is negated so that the higher one sorts first: from state 0, priorities 5
        // and 1 give (0, -5) before (0, -1).
        const auto getKey = [&](int i)
        { return std::pair(links[i].m_transition.m_from, -links[i].m_priority); };
        for (int next = 1; next < links.GetCount(); ++next)
            for (int i = next; i > 0 && getKey(i) < getKey(i - 1); --i)
                std::swap(links[i], links[i - 1]);
    }

    MoveTree& m_tree;
    CanMoveTree& m_model;
    const bool m_additive;
    int m_animCount = 0;
    int m_selectCount = 0;
};

// Frees what TreeBuilder allocated, finished or not, from the inside out because each array is
// reached through the one freed after it. It does not suit a tree set up by MoveTree::Load, whose
// arrays lie inside one stored image.
void FreeMoveTree(MoveTree* tree)
{
    for (MoveTree::State& state : tree->GetStates())
    {
        for (StateCurve& curve : state.GetCurves())
            AnimFree(curve.m_pKeys, HEAP_MAIN);
        AnimFree(state.m_pAnimData, HEAP_MAIN);
        AnimFree(state.m_pBlend, HEAP_MAIN);
        AnimFree(state.m_pSelect, HEAP_MAIN);
        AnimFree(state.m_pCurve, HEAP_MAIN);
        AnimFree(state.m_pMarker, HEAP_MAIN);
    }
    tree->m_stateNames.Free();
    AnimFree(tree->m_pStates, HEAP_MAIN);
    AnimFree(tree->m_pTransitions, HEAP_MAIN);
    AnimFree(tree->m_pGraph, HEAP_MAIN);
    AnimFree(tree, HEAP_MAIN);
}

void TerminateMoveTree(void* data)
{
    MoveTree* const tree = static_cast<MoveTree*>(data);
    GameDB::Remove(&tree->m_handle);
    FreeMoveTree(tree);
}

void ReplaceMoveTree(MoveTree* oldTree, MoveTree* newTree)
{
    const auto replace = [&](MoveTreeCtrl* ctrl)
    {
        if (ctrl && ctrl->GetTree() == oldTree)
            ctrl->ChangeTree(newTree);
    };
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ))
    {
        const AnimObj& object = *static_cast<AnimObj*>(entry.m_pData);
        replace(object.m_pMoveTreeCtrl);
        if (object.m_pAnimLayersCtrl)
            for (const AnimLayer& layer : object.m_pAnimLayersCtrl->GetLayers())
                replace(layer.m_pMoveTreeCtrl);
    }
    ForEachLayerOf(oldTree, [&](AnimLayerDef& layer) { layer.m_pSource = newTree; });

    // One from an earlier edit is freed; one from a pack stays there.
    const CanName fullName(GameDB::GetName(&oldTree->m_handle));
    // Name and handle are copied out, because Terminate may free the tree that holds them.
    const GDBHandle oldHandle = oldTree->m_handle;
    GameDB::Terminate(&oldHandle);
    GameDB::Remove(&oldHandle);
    // The new tree takes the full name of the old one, so the next edit finds it, and brings
    // TerminateMoveTree along, so that edit can free it.
    GameDB::Add(&newTree->m_handle, RESTYPE_ANIMMGR_MOVETREE, fullName, newTree, -1, TerminateMoveTree);
}
}

void MoveTreeBuilder::ApplyDocument(const CanEntry& document)
{
    CanName name(document.GetText());
    MoveTree* const oldTree = FindMoveTree(_strlwr(name.m_text));
    if (!oldTree || !oldTree->m_pInfo || !oldTree->m_pInfo->IsLoaded())
        return;
    bool additive = false;
    // One additive layer is enough to make the whole tree use the "_add" animations.
    ForEachLayerOf(oldTree, [&](const AnimLayerDef& layer) { additive |= layer.m_additive == 1; });

    CanMoveTree model(oldTree->m_pInfo);
    if (!model.Load(document))
        return;
    MoveTree* const newTree = AllocArray<MoveTree>("MoveTreeDataLiveTweak", 1);
    if (!TreeBuilder(newTree, &model, additive).BuildMoveTree())
        return FreeMoveTree(newTree);
    ReplaceMoveTree(oldTree, newTree);
    AnimMgr::ShowMessage(AnimMgr::EditMessageSeconds, "Updated %s", name.m_text);
}
