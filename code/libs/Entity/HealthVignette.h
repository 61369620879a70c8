#pragma once

// The red edge of the screen, and the marks that tell where a hit came from.
struct HealthVignette
{
    static HealthVignette* GetCurrent(); // null without one in the location
    void UpdateScreenEffects();          // after the cameras
};
