#pragma once

struct GDBHandle;
struct NamedData;
class CommsMessageData;

// A debugging aid: a figure that plays the soldier's animations, without his mind. Live tweaks say which; all
// previews of a location show the same. While there is one, the free camera is on.
class GcMovetreePreview
{
public:
    static bool Create(const NamedData* node, GDBHandle* out);
    static void RegisterTweaks(); // with the location managers' start: the tweaks begin anew

    // The handlers of the tweaks.
    static void OnLocoTypeTweak(const CommsMessageData& message, void* locoMode);
    static void OnDirectionTweak(const CommsMessageData& message, void* quadrant);
    static void OnTriggerTweak(const CommsMessageData& message, void* flag);
};
