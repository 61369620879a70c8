#pragma once

// The lists of what is drawn after the opaque scene, filled by the effects.
class GfxMB
{
public:
    // Built and freed around every change of location, which gives back what play made them grow. The
    // effects' thread must be idle.
    static void InitDeferredLists();
    static void TermDeferredLists();
    // Empties the lists of the frame that is not drawn.
    static void RecycleDeferredLists();
};
