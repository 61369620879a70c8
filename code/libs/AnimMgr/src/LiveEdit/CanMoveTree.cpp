/*
 * Turns the parsed entries of an editor's document into pools of states, transitions, nodes, links
 * and markers. Load checks the declared parameters, then reads the parts in document order, and a
 * refusal further down comes back up as false, except from a state's own links. Event names and
 * tested flags become indices in the game data's tables, while ids stay as they are until
 * ResolveStateId is asked. State names and node values keep pointing into the document, which has
 * to live as long as they are used.
 */
#include "AnimMgr/src/LiveEdit/CanMoveTree.h"

#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimMgr.h"

#include <algorithm>

namespace
{
constexpr int PoolChunk = 16;

// In the order of MoveTreeNodeType and MoveTreeRule.
constexpr CanTextView NodeTypeNames[] = { "Animation",   "Blend Array", "Select Array", "Control Named Param",
                                          "Curve Param", "Random",      "Output" };
constexpr CanTextView RuleNames[] = { "None", "Always", "IsTrue", "IsFalse" };

int FindWord(std::span<const CanTextView> words, CanTextView word)
{
    // The position doubles as the enum's value, so a list and its enum have to change together. -1
    // stands for a word that is not in the list.
    const auto found = std::ranges::find(words, word);
    return found == words.end() ? -1 : found - words.begin();
}

// One of the two kinds of parameter that a document declares.
struct ParamKind
{
    // The list under Attributes to which this kind applies, followed by the type that its values
    // must declare.
    CanTextView m_list;
    CanTextView m_type;
    const char* m_pWrongType;
    const char* m_pUnknown;
};
constexpr ParamKind ParamKinds[] = {
    { "ControlParamArray", "float", "Control name param %s is not a float",
      "You can't add the new control param %s without building the game data" },
    { "StateSwitchesArray", "bool", "State switche %s is not a bool",
      "You can't add the new state switch %s without building the game data" },
};

bool CheckParam(const CanEntry& element, const ParamKind& kind, const NameTable& known)
{
    // A nameless element passes unchecked. Otherwise the order of the checks decides which message
    // shows: no value, wrong type, then unknown name.
    const CanEntry* const nameEntry = element.GetChildren().Find("Name");
    if (!nameEntry)
        return true;
    const CanName name(nameEntry->GetText());
    const CanEntry* const value = element.GetChildren().Find("Value");
    if (!value)
        return RefuseEdit("Failed to find a value for %s", name.m_text);
    if (value->m_type != kind.m_type)
        return RefuseEdit(kind.m_pWrongType, name.m_text);
    // An edit can use the parameters that the game data has, but new ones need a build, so an
    // unknown name is refused rather than added.
    return known.Find(name) >= 0 || RefuseEdit(kind.m_pUnknown, name.m_text);
}

void LoadNode(const CanEntry& element, CanMoveTree::StateNode* state)
{
    const CanEntry* const typeEntry = element.GetChildren().Find("Type");
    // A comment makes no node, and neither does an element without a type.
    if (!typeEntry || typeEntry->GetText() == "Comment")
        return;
    const auto type = static_cast<MoveTreeNodeType>(FindWord(NodeTypeNames, typeEntry->GetText()));
    // Unlike an unknown parameter, an unknown type just leaves a line in the log; the node is
    // added all the same.
    if (type == MOVETREE_NODE_NONE)
        LogHook("Unknown node type %s in the state %s\n", CanName(typeEntry->GetText()).m_text,
                CanName(state->m_name).m_text);

    CanMoveTree::Node& node = *state->m_arrNodes.Add() = { { type } };
    // Starts at the Type entry, so keys that stand before it in the element are not read.
    for (const CanEntry& key : CanEntry::Iterator{ typeEntry })
    {
        if (key.m_name == "ID")
            node.m_id = key.GetInt();
        else if (key.m_name == "Value")
            node.m_pValue = &key;
        else if (key.m_name == "OverrideLength")
            node.m_overrideLength = key.GetFloat();
        else if (key.m_name == "StartFrame")
            node.m_startFrame = key.GetInt();
        else if (key.m_name == "Looped" && type == MOVETREE_NODE_OUTPUT)
            state->m_looped = key.GetBool();
    }
}
}

bool RefuseEdit(const char* format, ...)
{
    // A longer text is cut to 255 characters.
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // Passed as an argument, so that a percent sign in a name from the document is not read as a
    // format again.
    AnimMgr::ShowMessage(AnimMgr::EditMessageSeconds, "%s", text);
    return false;
}

CanMoveTree::CanMoveTree(AnimMgrInfo* info) : m_pInfo(info)
{
    m_arrStates.Init("CanMoveTree::m_arrStates", HEAP_MAIN, PoolChunk);
    m_arrStateMapping.Init("CanMoveTree::m_arrStateMapping", HEAP_MAIN, PoolChunk);
    m_arrTransitions.Init("CanMoveTree::m_arrTransitions", HEAP_MAIN, PoolChunk);
}

CanMoveTree::~CanMoveTree()
{
    // The pools inside the states are reached through m_arrStates, so they are reset before it
    // goes.
    for (int i = 0; i < m_arrStates.GetCount(); ++i)
    {
        m_arrStates[i].m_arrNodes.Reset();
        m_arrStates[i].m_arrConnections.Reset();
        m_arrStates[i].m_arrMarkers.Reset();
    }
    m_arrStates.Reset();
    m_arrStateMapping.Reset();
    m_arrTransitions.Reset();
}

bool CanMoveTree::Load(const CanEntry& document)
{
    // Checked before the states are read, so a document with a bad parameter is refused before its
    // marker values are added to the info.
    const CanEntry* const attributes = document.GetChildren().Find("Attributes");
    if (attributes && !CheckAttributes(*attributes))
        return false;
    // The first refusal ends the reading. What was read by then stays in the pools until the
    // destructor.
    for (const CanEntry& part : document.GetChildren())
        if ((part.m_name == "Child" && !LoadStates(part)) ||
            (part.m_name == "Links" && !LoadLinks(part, &m_arrTransitions)))
            return false;
    return true;
}

bool CanMoveTree::CheckAttributes(const CanEntry& attributes) const
{
    for (const CanEntry& list : attributes.GetChildren())
        for (const ParamKind& kind : ParamKinds)
            if (list.m_name == kind.m_list)
                for (const CanEntry& element : list.GetChildren())
                    if (!CheckParam(element, kind, m_pInfo->m_paramNames))
                        return false;
    return true;
}

bool CanMoveTree::LoadStates(const CanEntry& list)
{
    for (const CanEntry& element : list.GetChildren())
    {
        const CanEntry* const type = element.GetChildren().Find("Type");
        if (!type)
            return RefuseEdit("No type found!");
        if (type->GetText() == "State")
        {
            if (!LoadState(element))
                return false;
        }
        else if (type->GetText() == "StateReference")
        {
            const CanEntry* const id = CanEntry::Iterator{ type }.Find("ID");
            const CanEntry* const name = CanEntry::Iterator{ type }.Find("Value");
            if (!id || !name)
                break;
            *m_arrStateMapping.Add() = { id->GetInt(), name->GetText() };
        }
        else if (type->GetText() != "Comment")
            return RefuseEdit("Only use states/comments in the first layer!");
    }
    return true;
}

bool CanMoveTree::LoadState(const CanEntry& element)
{
    // The state is cleared before its pools are set up, and they are set up before a key can add
    // to them.
    StateNode& state = *m_arrStates.Add() = {};
    state.m_arrNodes.Init("StateNode:m_arrNodes", HEAP_MAIN, PoolChunk);
    state.m_arrConnections.Init("StateNode:m_arrConnections", HEAP_MAIN, PoolChunk);
    state.m_arrMarkers.Init("StateNode:m_arrMarkers", HEAP_MAIN, PoolChunk);
    for (const CanEntry& key : element.GetChildren())
    {
        if (key.m_name == "Value")
            state.m_name = key.GetText();
        else if (key.m_name == "ID")
            state.m_id = key.GetInt();
        else if (key.m_name == "Links")
            LoadLinks(key, &state.m_arrConnections); // a fault there only ends the list
        else if (key.m_name == "Child")
            for (const CanEntry& node : key.GetChildren())
                LoadNode(node, &state);
        else if (key.m_name == "Markers")
            for (const CanEntry& marker : key.GetChildren())
                if (!LoadMarker(marker, state.m_arrMarkers.Add()))
                    return false;
    }
    return true;
}

bool CanMoveTree::LoadMarker(const CanEntry& element, StateMarker* marker) const
{
    *marker = {};
    // Position, event and value are optional and keep their defaults when absent. An event has to
    // exist in the game data already, but a new value is added to the info.
    if (const CanEntry* const position = element.GetChildren().Find("PositionPercent"))
        marker->m_position = position->GetFloat();
    const CanEntry* const attributes = element.GetChildren().Find("Attributes");
    if (!attributes)
        return true;
    const CanEntry* const event = attributes->GetChildren().Find("UserEvent");
    if (event && !FindEvent(*event, &marker->m_event))
        return false;
    if (const CanEntry* const value = attributes->GetChildren().Find("UserValue"))
        marker->m_value = m_pInfo->m_valueNames.FindOrAdd(CanName(value->GetText()));
    return true;
}

bool CanMoveTree::FindEvent(const CanEntry& entry, std::int32_t* event) const
{
    const CanName name(entry.GetText());
    *event = m_pInfo->m_eventNames.Find(name);
    // On a failure *event already holds -1, so callers go by the result.
    return *event >= 0 ||
           RefuseEdit("You can't add the event %s without building the game data", name.m_text);
}

bool CanMoveTree::LoadLinks(const CanEntry& list, IndexedPool<Link>* links) const
{
    for (const CanEntry& element : list.GetChildren())
    {
        // Begins with the defaults, so a link without a Duration blends for 1000 ms.
        Link& link = *links->Add() = {};
        for (const CanEntry& key : element.GetChildren())
        {
            if (key.m_name == "To")
                link.m_transition.m_to = key.GetInt();
            else if (key.m_name == "From")
                link.m_transition.m_from = key.GetInt();
            else if (key.m_name == "ToPort")
                link.m_toPort = key.GetInt();
            else if (key.m_name == "BlendRules" && !LoadBlendRules(key, &link))
                return false;
        }
    }
    return true;
}

bool CanMoveTree::LoadBlendRules(const CanEntry& rules, Link* link) const
{
    MoveTreeTransition& transition = link->m_transition;
    // Duration comes in seconds: 0.25 becomes 250 ms, a negative one 0, and 4e9 is the most, which
    // still fits 32 unsigned bits. An event named None leaves its field at the default.
    for (const CanEntry& key : rules.GetChildren())
    {
        const CanTextView name = key.m_name;
        // A word that is not a rule counts as the first one, None.
        if (name == "Rules")
            transition.m_rule = static_cast<MoveTreeRule>(std::max(FindWord(RuleNames, key.GetText()), 0));
        else if (name == "FlagToTest")
        {
            const CanName flag(key.GetText());
            transition.m_flagParam = m_pInfo->m_paramNames.Find(flag);
            // An unknown flag is no reason to refuse the edit; the index stays negative.
            if (transition.m_flagParam < 0)
                LogHook("Unknown control param %s\n", flag.m_text);
        }
        else if (name == "Duration")
            transition.m_durationMs = key.GetFloat() > 0 ? std::min(key.GetFloat() * 1000, 4e9f) : 0;
        else if (name == "Priority")
            link->m_priority = key.GetFloat();
        else if (name == "SyncStartBlend")
            transition.m_syncStart = key.GetFloat();
        else if (name == "SyncWindow")
            transition.m_syncWindow = key.GetFloat();
        else if (name == "StartNewAnim")
            transition.m_startPhase = key.GetFloat();
        else if (name == "StayInSync")
            transition.m_stayInSync = key.GetBool();
        else if (name == "HoldFirstFrame")
            transition.m_holdFirstFrame = key.GetBool();
        else if ((name == "EventOnEnter" || name == "EventOnExit") && key.GetText() != "None" &&
                 !FindEvent(key,
                            name == "EventOnEnter" ? &transition.m_eventOnEnter : &transition.m_eventOnExit))
            return false;
    }
    // Only IsTrue and IsFalse test a flag. This waits until the loop is over because Rules may
    // come after FlagToTest.
    if (transition.m_rule != MOVETREE_RULE_ISTRUE && transition.m_rule != MOVETREE_RULE_ISFALSE)
        transition.m_flagParam = -1;
    return true;
}

int CanMoveTree::ResolveStateId(int id) const
{
    // A state's own id wins over a reference with the same id.
    for (int state = 0; state < m_arrStates.GetCount(); ++state)
        if (m_arrStates[state].m_id == id)
            return state;
    // With a reference of id 7 named Run and a state Run at place 2, id 7 gives 2. A reference
    // whose name fits no state is passed over.
    for (int i = 0; i < m_arrStateMapping.GetCount(); ++i)
        for (int state = 0; state < m_arrStates.GetCount(); ++state)
            if (m_arrStateMapping[i].m_id == id && m_arrStateMapping[i].m_name == m_arrStates[state].m_name)
                return state;
    return -1;
}
