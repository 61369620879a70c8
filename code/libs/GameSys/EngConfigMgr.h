#pragma once

// The display and quality settings of "config.txt", texts by name. The case of a name does not count. Main
// thread only.
class EngConfigMgr
{
public:
    static void Init(const wchar_t* path); // without a path nothing is read or written
    static void Shutdown();

    static bool Read(); // false when there is no file yet; everything stays at its default then
    static bool Write();

    // False, and the outputs untouched, for a value that is absent or no such number.
    static bool GetInt(int* out, const char* key);
    static bool GetResolutionIdx(int* out);
    static bool GetResolution(int* width, int* height);
    static bool GetMSAA(const char** out); // the text stays the manager's
    static bool SetInt(const char* key, int value);

    // Brings quality, shadows and light prepass into their ranges, as far as they are set.
    static void NormaliseQuality();
};
