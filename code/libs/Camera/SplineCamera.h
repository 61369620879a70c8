#pragma once

#include <cstdint>

enum SplineCameraFlags : std::uint32_t
{
    SPLINE_CAMERA_FORCE_SPRINT = 0x8,
    SPLINE_CAMERA_DISABLE_COVER = 0x10,
    SPLINE_CAMERA_REVERSE = 0x80,
};

// A camera that travels along a spline.
struct SplineCamera
{
    std::uint32_t m_flags;

    static SplineCamera* GetActive(); // null while a camera of another type is
    bool IsAimingLeft() const;
};
