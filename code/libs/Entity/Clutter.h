#pragma once

#include "Base/Math.h"

// A prop.
struct Clutter
{
    static constexpr int Kind = 69;

    static void Terminate(void* data);
    void SetTransform(const Matrix44& matrix);
    void SetVisible(bool visible);
};
