#pragma once

struct NamedData;

// Replaces the names of screens by those of their variants for narrow and small displays. Main thread only.
class ScreenMapper
{
public:
    // From the global data's "RemapScreens", which must stay loaded; without it no name changes.
    static void Init(const NamedData* table);
    static void Shutdown();

    static const char* RemapScreenName(const char* name); // for the display as it is now
    static const char* RemapScreenName(const char* name, unsigned displayWidth, bool isWide);
};
