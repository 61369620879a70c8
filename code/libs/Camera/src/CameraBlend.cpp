/*
 * Start records how the old view differs from the new camera's, and Step adds a shrinking share of
 * that to the camera's current view.
 */
#include "Camera/src/CameraBlend.h"

#include "Camera/src/CameraMath.h"

namespace
{
Quat GetRotation(const CameraView& view)
{
    Quat rotation;
    QuatFromMatrix(view.m_matrix, &rotation);
    return rotation;
}
}

void CameraBlend::Start(const CameraView& from, const CameraView& to, float seconds)
{
    const Quat target = GetRotation(to);
    // The conjugate undoes the target's turn, so the target times m_rotation gives the old
    // rotation.
    m_rotation = QuatMultiply({ -target.x, -target.y, -target.z, target.w }, GetRotation(from));
    m_offset = from.m_matrix.GetTranslation() - to.m_matrix.GetTranslation();
    m_fovOffset = from.m_fov - to.m_fov;
    m_duration = seconds;
    m_elapsed = 0;
    Step(to, 0);
}

void CameraBlend::Step(const CameraView& camera, float seconds)
{
    // A duration of 0 never runs.
    m_running = m_elapsed < m_duration;
    if (!m_running)
        return;
    const float weight = 1 - CosineEase(m_elapsed / m_duration);
    Quat turn;
    QuatSlerp(m_rotation, QuatIdentity, &turn, weight);
    MatrixFromQuatPos(&m_view.m_matrix, QuatMultiply(GetRotation(camera), turn),
                      camera.m_matrix.GetTranslation() + m_offset * weight);
    // From a fov of 1.2 to 0.8 the offset is 0.4, so a weight of 0.5 gives 1.0.
    m_view.m_fov = camera.m_fov + m_fovOffset * weight;
    m_elapsed += seconds;
}
