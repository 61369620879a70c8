#pragma once

struct Matrix44;
struct Vec3;

// Read during the call only. What is null stays as it was.
struct SpellAim
{
    const Matrix44* m_pCasterMatrix = nullptr;
    const Matrix44* m_pLaunchMatrix = nullptr;
    const Vec3* m_pDirection = nullptr;      // of any length; zero counts as null
    const Vec3* m_pTargetPoint = nullptr;    // for thrown things and glows
    const Matrix44* m_pHandMatrix = nullptr; // where it glows while it is held; null: at the launch matrix
};
