// Where an emitter is and how fast it moves: with its effect, or with the particle that carries it.
#include "Pfx/src/PfxLocal.h"

#include <optional>

namespace Pfx
{
namespace
{
// How far a time lies between the effect's last update and this one; nothing when it is not after the last.
std::optional<float> GetFrameFraction(const PfxEffect* effect, std::uint64_t time)
{
    const std::uint64_t previous = effect->m_prevUpdateTime;
    // Zero means that the effect has not been updated yet. The last test rules out an empty
    // interval and so a division by zero.
    if (previous == 0 || previous >= time || previous >= effect->m_updateTime)
        return std::nullopt;
    // With updates at 1,000,000 and 1,020,000, a time of 1,005,000 gives 0.25. Subtracting before
    // the conversion matters, as a float cannot hold large microsecond counts exactly.
    return static_cast<float>(time - previous) / static_cast<float>(effect->m_updateTime - previous);
}

Matrix44 BlendPlacements(const Matrix44& from, const Matrix44& to, float t)
{
    // One that only moves keeps its scale.
    Matrix44 result = to;
    // Rows 0 to 2 hold the axes. The way through quaternions, which carry no scale, is taken only
    // if one of them has changed.
    if (from.GetRow(0) != to.GetRow(0) || from.GetRow(1) != to.GetRow(1) || from.GetRow(2) != to.GetRow(2))
    {
        Quat first, second, between;
        QuatFromMatrix(from, &first);
        QuatFromMatrix(to, &second);
        QuatSlerp(second, first, &between, t);
        MatrixFromQuat(&result, between);
    }
    // Set last, because MatrixFromQuat has written to the result.
    result.SetTranslation(from.GetTranslation() + (to.GetTranslation() - from.GetTranslation()) * t);
    return result;
}

// Its emitters are updated before it.
PfxParticle GetParentAt(const PfxEmitter* emitter, std::uint64_t time)
{
    // At this point the parent is still where the last update left it. A copy is stepped forward,
    // so that its own emitter can step the real one later, and no bounds are gathered twice.
    PfxParticle parent = *emitter->m_pParentParticle;
    if (parent.m_lastTime < time)
        StepParticle(&parent, time, nullptr);
    return parent;
}

bool MovesWithEmitter(const PfxParticle& particle)
{
    // Asks the layer that the particle belongs to, not that of the emitter it carries.
    return !particle.m_pEmitter->m_pLayer->Has(PFX_LAYER_WORLD_SPACE);
}

Matrix44 GetPlacement(const PfxParticle& particle)
{
    Matrix44 matrix = GetRotation(particle.m_angles);
    matrix.SetTranslation(particle.m_position);
    return matrix;
}

// An emitter's matrix from that of what carries it and, for a particle, that of the space which this is in.
Matrix44 Carry(const PfxEmitter* emitter, const Matrix44& carrier, const Matrix44* space)
{
    if (!emitter->m_pLayer->Has(PFX_LAYER_POSITION_ONLY))
        return space ? carrier * *space : carrier;
    // Adds the positions and ignores all turning and scale. A carrier at (1, 0, 0) in a space at
    // (5, 0, 0) ends at (6, 0, 0) however that space is turned.
    return MakeTranslation(carrier.GetTranslation() + (space ? space->GetTranslation() : Vec3{}));
}

// True when it is still to be turned to the camera.
bool GetParticleSpace(const PfxEmitter* emitter, Matrix44* out)
{
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    const Matrix44* const target = emitter->m_pEffect->m_pTarget;
    *out = MatrixIdentity;
    // These particles hold world positions already, so only the target is applied and they are
    // never turned to the camera.
    if (layer.Has(PFX_LAYER_WORLD_SPACE))
    {
        if (target)
            *out = *target;
        return false;
    }
    // Layers that wrap the camera keep the identity here, without even the target.
    if (!layer.Has(PFX_LAYER_WRAPS_CAMERA))
    {
        GetEmitterMatrix(emitter, out);
        if (target)
            *out = *out * *target;
    }
    return layer.Has(PFX_LAYER_FACES_CAMERA);
}

// Replaces the three axes and keeps the position, so any scale is lost. The direction must not be
// zero, which both callers see to.
void TurnTowards(Matrix44* matrix, const Vec3& direction)
{
    const Vec3 forward = direction.Normalized();
    const Vec3 right = forward.Cross(WorldUp).Normalized();
    matrix->SetRow(0, right);
    matrix->SetRow(1, right.Cross(forward));
    matrix->SetRow(2, forward);
}
}

void GetEmitterMatrix(const PfxEmitter* emitter, Matrix44* out)
{
    const PfxParticle* const parent = emitter->m_pParentParticle;
    if (!parent)
    {
        *out = Carry(emitter, emitter->m_pEffect->m_world, nullptr);
        return;
    }
    Matrix44 space;
    // Follows the chain of carriers up to the effect. It ends early at a particle in world space,
    // whose position needs no further matrix.
    if (MovesWithEmitter(*parent))
        GetEmitterMatrix(parent->m_pEmitter, &space);
    *out = Carry(emitter, GetPlacement(*parent), MovesWithEmitter(*parent) ? &space : nullptr);
}

void GetEmitterMatrixAt(const PfxEmitter* emitter, Matrix44* out, std::uint64_t time)
{
    if (!emitter->m_pParentParticle)
    {
        const PfxEffect* const effect = emitter->m_pEffect;
        const std::optional<float> t = GetFrameFraction(effect, time);
        *out = Carry(emitter, t ? BlendPlacements(effect->m_prevWorld, effect->m_world, *t) : effect->m_world,
                     nullptr);
        return;
    }
    // The same chain as in GetEmitterMatrix, but with every carrier brought to the given time, so
    // births within a frame are spread along the path.
    const PfxParticle parent = GetParentAt(emitter, time);
    Matrix44 space;
    if (MovesWithEmitter(parent))
        GetEmitterMatrixAt(parent.m_pEmitter, &space, time);
    *out = Carry(emitter, GetPlacement(parent), MovesWithEmitter(parent) ? &space : nullptr);
}

Vec3 GetEmitterVelocityAt(const PfxEmitter* emitter, std::uint64_t time)
{
    if (!emitter->m_pParentParticle)
    {
        const PfxEffect* const effect = emitter->m_pEffect;
        const std::optional<float> t = GetFrameFraction(effect, time);
        // With 0 before, 10 now and a quarter of the frame gone, this gives 2.5.
        return t ? effect->m_prevVelocity + (effect->m_velocity - effect->m_prevVelocity) * *t
                 : effect->m_velocity;
    }
    const PfxParticle parent = GetParentAt(emitter, time);
    const Vec3 velocity = parent.m_velocity + GetOrbitVelocity(&parent);
    if (!MovesWithEmitter(parent))
        return velocity;
    Matrix44 space;
    GetEmitterMatrixAt(parent.m_pEmitter, &space, time);
    // The particle's velocity is in the space of its emitter, so it is turned into the world
    // before the emitter's own is added.
    return space.TransformDirection(velocity) + GetEmitterVelocityAt(parent.m_pEmitter, time);
}

void GetEmitterRenderMatrix(const PfxEmitter* emitter, Matrix44* out, const Matrix44& camera)
{
    if (!GetParticleSpace(emitter, out))
        return;
    // With the camera exactly at the emitter there is no direction to turn to, so the camera's own
    // rotation is used.
    if (const Vec3 away = out->GetTranslation() - camera.GetTranslation(); away.IsZero())
        MatrixCopyRotation(camera, out);
    else
        TurnTowards(out, away);
}

void GetEmitterDrawMatrix(const PfxEmitter* emitter, Matrix44* out, const Matrix44& camera)
{
    if (GetParticleSpace(emitter, out))
        FaceCameraForDraw(out, camera);
}

void FaceCameraForDraw(Matrix44* matrix, const Matrix44& camera)
{
    const Vec3 away = matrix->GetTranslation() - camera.GetTranslation();
    // Compares squares, so anything nearer than 0.1 units faces along a fixed axis.
    // GetEmitterRenderMatrix has no such margin, and the two can differ close to the camera.
    TurnTowards(matrix, away.LengthSquared() < 0.01f ? Vec3{ 0, 0, 1 } : away);
}
}
