#pragma once

struct GDBHandle;
struct PhysObj;
struct Vec3;

// What the hero can do here, and the prompt that says so.
class InteractionMgr
{
public:
    static void Init();
    static void Shutdown();
    // The hero calls these two in every frame, and the next two when his button is pressed.
    static void SetHero(const Vec3& position, const Vec3& forward, const PhysObj* body, bool allowed);
    static void Update();
    static bool HasUsableFocus(); // on an offer that is not of IT_NONE
    static void ActivateCurrent();
    static void UpdatePrompt(); // once a frame
    static void UnfocusCurrent();
    static void Unregister(const GDBHandle* owner); // nothing when it offers nothing
};
