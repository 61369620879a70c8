#pragma once

// The hero's camera.
struct FollowCamera
{
    static FollowCamera* Find(); // null when the location has none

    void SetDistanceOverride(float distance); // 0: its own
    void SetYawLimits(float minimum, float maximum, bool on);
    void SetTargetFov(float fieldOfView); // of a point of interest that is looked at
};
