#pragma once

#include "Base/Math.h"

#include <cstdint>

struct AnimObj;

// All animation objects. Main thread only, except DebugDraw.
class AnimMgr
{
public:
    // Started again with every location.
    static void Init();

    // Registered under its name; see AnimObj how to release it.
    static AnimObj* CreateAnimObj(const char* name);

    // The clocks are the game's, in milliseconds: its total, its scaled step, its scaled total.
    static void Update(std::int64_t total, std::int64_t scaledStep, std::int64_t scaledTotal);
    static void UpdateTransforms(std::int64_t total);
    // After every change of poses in a frame.
    static void BuildSkinMatrices();

    // Every cloth starts anew at its bones, as after a lost device.
    static void ResetAllCloth();
    // Frees what waits for its release countdown; at the end of a game, when nothing is drawn any more.
    static void FreeReleased();

    static void DebugDraw(const Matrix44& view, const Matrix44& projection); // on the render thread
};
