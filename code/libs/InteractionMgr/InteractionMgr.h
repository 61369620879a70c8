#pragma once

// What the hero can do here, and the prompt that says so.
class InteractionMgr
{
public:
    static void Init();
    static void Shutdown();
    static void UpdatePrompt(); // once a frame
    static void UnfocusCurrent();
};
