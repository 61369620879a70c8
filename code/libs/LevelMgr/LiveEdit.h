#pragma once

class CommsMessageData;
struct NamedData;

// What the editor Liveform may do to the level data of the running game. Its z axis points the other way. A
// message that cannot be read changes nothing. Main thread, between frames; LevelMgr::Init registers the
// three handlers.
class LiveEdit
{
public:
    // "Value": type, node, attribute and value, as in "vector Gate Position 1, 0, 5". Whatever was made from
    // the node then reads it again.
    static void OnValueMessage(const CommsMessageData& message, void* = nullptr);
    // A field for each attribute of a new node, with type and value. The node goes with the location.
    static void OnCreateMessage(const CommsMessageData& message, void* = nullptr);
    // The first field: the name of an entity.
    static void OnDeleteMessage(const CommsMessageData& message, void* = nullptr);

    // The change of a value message alone. Returns the node, also when it lacks the attribute.
    static NamedData* SetValue(const CommsMessageData& message);
};
