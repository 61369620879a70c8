#pragma once

#include "Base/PooledList.h"

#include <cstddef>
#include <cstdint>
#include <span>

class CommsMessageData;
struct GfxTexture;
struct NamedData;
struct RenderSettings;

// The render parameters: named values that set the RenderSettings, the two lights of the location and the
// shaders' global parameters. Each location has a default set and others that its regions and missions switch
// to, each in a text file; the front end brings its own. Main thread.
class RenderMgrComms
{
public:
    static void Init();
    static void Shutdown();

    // From the level data in force; "globalParameters.txt" stands in for a location without any.
    static void LoadLocationRenderInfos(PooledList<NamedData*>& levelData);
    // Blends to the set of that name (GameDB::GetNameId), -1 for the default one.
    static void SetCurentRenderInfo(std::int32_t id, float blendSeconds);
    static std::int32_t GetCurrentRenderInfo();
    // Once a frame; microseconds of the scaled game clock. False when no blend runs.
    static bool UpdateBlend(std::uint64_t now);

    // Some locations look different at low quality: for the settings that a frame is drawn with.
    static void AdaptToQuality(RenderSettings* settings);
    static void SetPlayedLocation(const char* name); // empty without a mission; the text is not copied

    // The front end's sets, which apply at once.
    static void LoadRenderParameters(std::size_t length, const char* text);

    // From the development host: "Name" is "Global", and the current parameter "Param" takes the numbers of
    // "Value", until the next blend.
    static void OnParameterTweak(const CommsMessageData& message, void* = nullptr);

    // A texture of the current parameters, or null.
    static GfxTexture* GetTextureParam(const char* name);
    // Before a texture goes.
    static void ForgetTexture(const GfxTexture* texture);
    // The distances at which effects change to their next level of detail; at most 16.
    static std::span<const float> GetEffectLODs();
};
