#pragma once

#include <cstdint>

enum GiantSwing : std::int32_t;
struct Matrix44;

// The giants on the viaduct. They tell their mission what they do; nothing happens when it does not run.
struct Mission08A
{
    static void Register();
    static void Start();

    static void OnRockLanded(const Matrix44& place);          // in his hand
    static void OnGiantStomp(GiantSwing swing, float damage); // before his club comes down
};
