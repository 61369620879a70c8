#pragma once

#include "Base/Math.h"

struct CameraView
{
    Matrix44 m_matrix;
    float m_fov;
};

// The way from one camera's view to another's. What eases away is the difference between them at the switch,
// so the view follows the new camera's own motion from the start.
class CameraBlend
{
public:
    void Start(const CameraView& from, const CameraView& to, float seconds);
    void Stop() { m_running = false; }
    // Makes this frame's view of the new camera's, or stops; then lets the time pass.
    void Step(const CameraView& camera, float seconds);

    bool IsRunning() const { return m_running; }
    float GetRemainingTime() const { return m_running ? m_duration - m_elapsed : 0; }
    const CameraView& GetView() const { return m_view; }

private:
    bool m_running = false;
    float m_duration = 0;
    float m_elapsed = 0;
    Quat m_rotation = QuatIdentity; // these three lead from the new view to the old
    Vec3 m_offset = {};
    float m_fovOffset = 0;
    CameraView m_view = {};
};
