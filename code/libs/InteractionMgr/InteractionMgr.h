#pragma once

struct GDBHandle;

// What the hero can do here, and the prompt that says so.
class InteractionMgr
{
public:
    static void Init();
    static void Shutdown();
    static void UpdatePrompt(); // once a frame
    static void UnfocusCurrent();
    static void Unregister(const GDBHandle* owner); // nothing when it offers nothing
};
