#pragma once

#include "gfx/Gfx.h"

#include <cstdint>

struct GfxTexture;

// The textures that the passes draw into. Sizes are those of the back buffer unless they are told.
enum RenderTargetSlot : std::int32_t
{
    RT_BACK_BUFFER = 0,
    RT_SHADOW_MAP = 1,     // 3648 x 1216; while there are shadows
    RT_SCENE = 2,          // multisampled when that is on
    RT_SCENE_RESOLVED = 3, // only with multisampling
    RT_PERSP_DEPTH = 4,
    RT_NORMALS = 5, // these three while the lights have a pass of their own
    RT_LIGHT_DEPTH = 6,
    RT_LIGHT = 7,
    RT_REFRACTION = 8, // 512 x 512, as the next one
    RT_REFLECTION = 9,
    RT_FULL_A = 10, // for screen effects, which read one and write the other
    RT_FULL_B = 11,
    RT_HALF_A = 12,
    RT_HALF_B = 13,
    RT_HALF_FLOAT = 14,
    RT_QUARTER_A = 15,
    RT_QUARTER_B = 16,
    RT_QUARTER_FLOAT_A = 17,
    RT_QUARTER_FLOAT_B = 18,
    RT_EIGHTH_A = 19,
    RT_EIGHTH_B = 20,
    RT_SIXTEENTH_A = 21,
    RT_SIXTEENTH_B = 22,
    RT_HALF_PARTICLES = 23,
    RT_HALF_DEPTH = 24,
    RT_COUNT = 25,
};

// They live as long as the device, which makes them anew after a reset. Drawing into them goes through
// Gfx::BeginTarget and EndTarget.
class RenderTargets
{
public:
    // Tells the device layer of them; before there is a device.
    static void InstallHooks();

    static void CreateAll();
    static void ReleaseAll();
    static void Begin(std::int32_t slot); // -1 is the back buffer, as everywhere
    static void End(std::int32_t slot);

    // Its texture as shaders take it; null for the back buffer and for unknown slots. m_pOs is null while the
    // target does not exist.
    static GfxTexture* GetRecord(std::int32_t slot);
    // False, with an empty rectangle, while the target does not exist.
    static bool GetRect(std::int32_t slot, std::uint32_t request, GfxRect* rect, bool* valid);

    static bool IsMultisampled();
    // The scene's image, for the screen effects.
    static RenderTargetSlot GetSceneSlot() { return IsMultisampled() ? RT_SCENE_RESOLVED : RT_SCENE; }

    // Makes and frees those that a frame may do without, between two frames: nothing may be drawn meanwhile.
    static void SetOptionalTargets(bool shadowMap, bool lights);
};
