#pragma once

struct NameKey;

// How often each of the last ten dialogue regions has begun its conversation, since the mission was loaded.
// Names are kept by address. Main thread, or the loading thread while a location is loaded.
class RegionTriggerHistory
{
public:
    static void Reset();
    static void Add(const NameKey& region); // an eleventh takes the place of the oldest
    static int GetCount(const NameKey& region);
};
