#pragma once

#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"

// The right stick or the mouse, from -1 to 1, as the player's options have it.

inline float ApplyInvertLook(float axis)
{
    return g_gameSettings.m_invertLook ? -axis : axis;
}

inline float GetLookSensitivity()
{
    return g_gameSettings.m_lookSensitivity * 1.6f + 0.4f;
}

struct LookInput
{
    float x; // to the right
    float y; // upwards

    static LookInput Read()
    {
        return { Input::GetActionAxis(ACTION_VIEW_X), ApplyInvertLook(Input::GetActionAxis(ACTION_VIEW_Y)) };
    }
};
