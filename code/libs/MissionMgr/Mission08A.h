#pragma once

struct Matrix44;

// The giants on the viaduct. They tell their mission what they have done; nothing when it does not run.
struct Mission08A
{
    static void Register();
    static void Start();

    static void OnRockLanded(const Matrix44& place);
    static void OnGiantStomp(float damage, int kind);
};
