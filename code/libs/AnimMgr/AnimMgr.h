#pragma once

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/MemMgr.h"

#include <cstdint>

class CommsMessageData;
struct AnimObj;

// All animation objects. Main thread only, except DebugDraw; the thread that loads a location may start and
// stop it and make objects, while the passes rest.
class AnimMgr
{
public:
    static constexpr MemHeapId Heap = HEAP_LOCATION;    // of objects and controllers
    static constexpr MemHeapId PoseHeap = HEAP_MISSION; // of their poses and cloth particles
    static constexpr float EditMessageSeconds = 5;

    // Started again with every location.
    static void Init();
    static void Shutdown(); // with FreeReleased

    // Registered under its name, which others may have too.
    static AnimObj* CreateAnimObj(const char* name);

    // The clocks are the game's, in milliseconds: its total, its scaled step, its scaled total.
    static void Update(std::int64_t total, std::int64_t scaledStep, std::int64_t scaledTotal);
    static void UpdateTransforms(std::int64_t total);
    // After every change of poses in a frame.
    static void BuildSkinMatrices();

    // While set, pose overrides hold their frame instead of blending into the next: for the frames in which a
    // key track cuts (KeyTrackSample::m_stepped). The front end clears it in each of its updates.
    static void SetStepKey(bool stepped);
    static bool IsStepKey();

    // Every cloth starts anew at its bones, as after a lost device.
    static void ResetAllCloth();
    // Frees what waits for its release countdown; at the end of a game, when nothing is drawn any more.
    static void FreeReleased();

    // The editor's changes to move trees and to the bone masks of layers, each a document in "String".
    static void HandleMoveTreeLiveTweak(const CommsMessageData& message, void* unused);
    static void HandleBoneMaskTweak(const CommsMessageData& message, void* unused);

    // A line on the screen, for that long.
    static void ShowMessage(float seconds, const char* format, ...) PRINTF_LIKE(2);

    // The debug overlay. Its texts, once in each frame that is drawn, name the state of the described object.
    static void SetDescribedObject(const AnimObj* object);
    static void DebugPrint();
    // Its skeletons and cloths, on the render thread. The caller tells which object a render model shows.
    using GetShownObject = const AnimObj* (*)(const void* model);
    static void DebugDraw(const Matrix44& view, const Matrix44& projection, GetShownObject getShownObject);

private:
    static void Free(AnimObj* object);
};
