/*
 * Projects a world point to screen pixels, with clip w as third component, and rejects one outside
 * the Direct3D clip volume, where z runs from 0 to w, unless forced.
 */
#include "gfx/Gfx.h"

bool WorldToScreen(const Matrix44& projection, const Matrix44& view, Vec3* out, const Vec3& point, bool force)
{
    const Vec4 clip = (view * projection).Transform({ point.x, point.y, point.z, 1 });
    const bool inside = -clip.w <= clip.x && clip.x <= clip.w && -clip.w <= clip.y && clip.y <= clip.w &&
                        0 <= clip.z && clip.z <= clip.w;
    // A rejected point leaves out untouched.
    if (!inside && !force)
        return false;
    const float halfWidth = Gfx::GetScreenWidth() * 0.5f;
    const float halfHeight = Gfx::GetBackBufferHeight() * 0.5f;
    *out = { halfWidth + clip.x / clip.w * halfWidth, halfHeight - clip.y / clip.w * halfHeight, clip.w };
    return true;
}
