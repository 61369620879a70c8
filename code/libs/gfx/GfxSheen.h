#pragma once

#include "Base/Math.h"

#include <array>
#include <bitset>
#include <cstdint>

using GfxSheenHandle = std::int32_t; // -1: none

// What one frame shows of a highlight.
struct GfxSheenObject
{
    float m_startTime;
    float m_duration; // in seconds
    float m_pulse;    // 0 to 1, and the next
    float m_fade;
    float m_strength;       // how narrow it is
    std::uint32_t m_colour; // ARGB; 0 in a free slot
    std::int32_t m_mode;    // 1: turns with the pulse
};

struct GfxSheenState
{
    static constexpr int MaxObjects = 96;
    std::array<GfxSheenObject, MaxObjects> m_objects = {};
    std::bitset<MaxObjects> m_active;
};

// The highlights that run over things worth a look. Objects register once and start their highlight whenever
// they want; the locations' managers free them all when they stop. Main thread.
class GfxSheen
{
public:
    static void Init();
    static void Term();

    // -1 when all slots are taken, or when a value would show nothing.
    static GfxSheenHandle RegisterSheenObject(std::uint32_t colour, float duration, float strength, int mode);
    static void UnregisterAll();
    // An active highlight goes on as it is.
    static void Start(GfxSheenHandle handle);
    static void Stop(GfxSheenHandle handle);
    static bool IsActive(GfxSheenHandle handle);
    static void Update(); // once per game frame

    // The drawing side. Between the two, meshes are drawn as highlights, whatever their materials say, when
    // their materials may set no render states (GfxMeshDraw::m_stateMask).
    static void BeginDraw();
    static void EndDraw();
    static void SetShaderParams(const GfxSheenState& state, GfxSheenHandle handle, const Matrix44& world);
};
