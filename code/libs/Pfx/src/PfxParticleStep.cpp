// What an update does to one particle.
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/Skeleton.h"

#include <cmath>

namespace Pfx
{
namespace
{
// 0 when that drag is off.
float GetDrag(const PfxEmitterParams& params, PfxParamFlags flag, float drag)
{
    // At 0.005 or less a drag counts as none. IntegrateDamped divides by the drag, and tiny values
    // would lose precision there, so Integrate takes the undamped formula at 0.
    return params.m_flags & flag && drag > 0.005f ? drag : 0;
}

// Exactly, for dv/dt = force - drag * v.
void IntegrateDamped(float drag, float seconds, Vec3* value, Vec3* velocity, const Vec3& force)
{
    // All particles of an emitter but the newborn ask for the same. Two threads step particles, but they take
    // turns.
    static float s_exponent = 0;
    // The share of the excess velocity that is left after the step: e to the power of s_exponent.
    // The two statics must change together, and they start as a matching pair, since e^0 is 1.
    static float s_left = 1;
    if (const float exponent = -drag * seconds; exponent != s_exponent)
    {
        s_exponent = exponent;
        s_left = static_cast<float>(std::exp(static_cast<double>(exponent)));
    }
    // The velocity settles at force / drag, and only what exceeds that decays. With drag 2, half a
    // second, no force and velocity 10, the exponent is -1 and s_left 0.368: the value gains 10 *
    // 0.632 / 2 = 3.16 and the velocity falls to 3.68. The drag must not be 0.
    const float inverse = 1 / drag;
    const Vec3 terminal = force * inverse;
    const Vec3 excess = *velocity - terminal;
    *value += excess * ((1 - s_left) * inverse) + terminal * seconds;
    *velocity = excess * s_left + terminal;
}

// Exact for a constant acceleration, as long as the value is moved first: it needs the velocity
// from the start of the step.
template<class T>
void Integrate(float seconds, T* value, T* velocity, const T& acceleration)
{
    *value += *velocity * seconds + acceleration * (0.5f * seconds * seconds);
    *velocity += acceleration * seconds;
}

inline void Integrate(float drag, float seconds, Vec3* value, Vec3* velocity, const Vec3& acceleration)
{
    if (drag > 0)
        IntegrateDamped(drag, seconds, value, velocity, acceleration);
    else
        Integrate(seconds, value, velocity, acceleration);
}

// 1 between the two, and down to 0 at both ends of the life.
float GetFade(float life, float fadeInEnd, float fadeOutStart)
{
    // An end that is switched off divides by nothing: with fadeInEnd at 0 no life is below it, and
    // with fadeOutStart at 1 none is above it. With 0.2 and 0.8, a life of 0.1 or 0.9 gives 0.5.
    if (life < fadeInEnd)
        return life / fadeInEnd;
    return life > fadeOutStart ? 1 - (life - fadeOutStart) / (1 - fadeOutStart) : 1;
}

// The next bone by index, not by hierarchy, and after the last one the first again. A root is
// stepped over, so that particles don't spread towards it: if bone 0 is the root, the last bone
// leads to bone 1.
int GetNextBone(const PfxEmitter* emitter, int bone)
{
    const Skeleton& skeleton = *emitter->m_pLayer->m_pSkeleton;
    const int next =
        bone + 1 < std::min(emitter->m_pAnimCtrl->m_boneCount, skeleton.m_boneCount) ? bone + 1 : 0;
    return skeleton.m_pBones[next].m_parent == -1 ? (next + 1) % skeleton.m_boneCount : next;
}

// False when it dies with its animation.
bool FollowBone(PfxParticle* particle, float age)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    AnimCtrl& ctrl = *emitter->m_pAnimCtrl;
    // The phase counts whole loops: at rate 30 and end frame 60, an age of 2 seconds gives 1, plus
    // the particle's own start. It rises for negative rates too. The max keeps an animation
    // without length from dividing by 0.
    float phase = std::abs(age * particle->m_animRate / std::max(ctrl.m_endFrame, 1)) + particle->m_animStart;
    const bool wraps = phase > particle->m_animLoops + LastPhase;
    if (wraps)
    {
        if (emitter->m_pLayer->Has(PFX_LAYER_DIES_WITH_ANIMATION))
            return false;
        ++particle->m_animLoops;
    }
    // Playing backwards mirrors the phase within the current loop. m_animLoops must have been
    // raised by now, or the step that wraps would be mirrored in the loop before.
    if (particle->m_animRate < 0)
        phase = particle->m_animLoops + LastPhase - phase;

    // The controller belongs to the emitter and serves all its particles, so the phase has to be
    // set anew for each, right before the pose is sampled.
    ctrl.SetPhase(phase, AnimCtrl::Loop, false);
    const Matrix44* const bones = SamplePose(ctrl, emitter->m_pAnimOutput);
    Vec3& position = particle->m_position;
    position = bones[particle->m_bone].GetTranslation();
    if (emitter->m_pLayer->m_boneInterpolate)
        position += (bones[GetNextBone(emitter, particle->m_bone)].GetTranslation() - position) *
                    particle->m_boneBlend;
    // The leap from the animation's end to its start is no motion. With both positions equal, the
    // velocity is zero for this step instead of pointing across the leap.
    if (wraps)
        particle->m_prevPosition = position;
    particle->m_velocity = position - particle->m_prevPosition; // only its direction counts
    return true;
}

// How far from the origin it was born tells where on the path it begins.
void PlaceOnPath(PfxParticle* particle)
{
    const PfxEffect* const effect = particle->m_pEmitter->m_pEffect;
    const float distance = particle->m_spawnPosition.Length();
    const float length = effect->m_pDefinition->m_pathLength;
    // Born 3 from the origin on a path of length 12, it begins at 0.25. Beyond the length it
    // begins at the end. A length of 0 is never divided by, since no distance is below it.
    const float fraction = distance == 0 || length < 0 ? 0 : distance < length ? distance / length : 1;
    particle->m_position = EvalEffectPath(effect, fraction).m_position;
}

// False when it dies.
bool Move(PfxParticle* particle, float seconds, float age, float life)
{
    // Picks one of three ways to move: along the path by life, with a bone by age, or freely by
    // velocity and acceleration. The first two set position and velocity anew and so ignore drag
    // and acceleration.
    PfxEmitter* const emitter = particle->m_pEmitter;
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    const bool follows = layer.m_boneEmission && !layer.m_boneBirthOnly;
    if (follows && !emitter->m_hasPathOrAnim)
        emitter->m_flags &= ~PFX_EMITTER_PATH_PLACEMENT;
    else
        emitter->m_flags |= PFX_EMITTER_PATH_PLACEMENT;

    // The path goes before the animation when an emitter has both.
    if (follows && emitter->m_hasPath)
    {
        const PathPoint point = EvalEffectPath(emitter->m_pEffect, life);
        particle->m_position = point.m_position;
        particle->m_velocity = point.m_tangent;
        return true;
    }
    if (follows && emitter->m_pAnimCtrl)
        return FollowBone(particle, age);

    const PfxEmitterParams& params = *emitter->m_pParams;
    const float drag = GetDrag(params, PFX_PARAM_VELOCITY_DRAG, params.m_velocityDrag);
    // Only in the first step, while m_lastTime is still the birth time; StepParticle moves it on
    // at its end. The placement replaces the position, so it has to come before the integration.
    if (emitter->m_hasPath && particle->m_lastTime == particle->m_birthTime &&
        (drag > 0 ? layer.m_boneBirthOnly != 0 : emitter->Has(PFX_EMITTER_PATH_PLACEMENT)))
        PlaceOnPath(particle);
    Integrate(drag, seconds, &particle->m_position, &particle->m_velocity, particle->m_acceleration);
    return true;
}

void Orbit(PfxParticle* particle, float seconds)
{
    if (particle->m_orbitVelocity == Vec3{} && particle->m_orbitAcceleration == Vec3{})
        return;
    // Starting from zero, the integration yields just this step's turn, while the orbit velocity
    // carries over to the next step.
    Vec3 angles = {};
    Integrate(seconds, &angles, &particle->m_orbitVelocity, particle->m_orbitAcceleration);
    OrbitParticle(particle, angles);
}

// The space that a particle in the world was born in, when it has kept it.
const Matrix44* GetBirthSpace(const PfxParticle* particle)
{
    return particle->Has(PFX_PARTICLE_IN_WORLD) ? particle->m_pSpawnMatrix : nullptr;
}

// What is `transform` within a space, seen from outside it.
Matrix44 Within(const Matrix44& space, const Matrix44& transform)
{
    // Read from left to right: into the space, transform, and out again. With a space moved to (5,
    // 0, 0) and a half turn about z, the point (6, 0, 0) becomes (1, 0, 0), then (-1, 0, 0), then
    // (4, 0, 0). The inversion holds only for a space without scale.
    Matrix44 inverse;
    MatrixInvertOrthonormal(&inverse, space);
    return inverse * transform * space;
}

void Spin(PfxParticle* particle, const PfxLayerDefinition& layer, const PfxEmitterParams& params,
          float seconds)
{
    Vec3 turn = {};
    Integrate(GetDrag(params, PFX_PARAM_SPIN_DRAG, params.m_spinDrag), seconds, &turn,
              &particle->m_spinVelocity, particle->m_spinAcceleration);
    // Shapes keep only their turn about y, the flat kinds only that about z. The velocity about
    // the other axes is still integrated, but has no effect here.
    if (params.m_flags & PFX_PARAM_SPIN_ONE_AXIS)
        turn = layer.IsShape() ? Vec3{ 0, turn.y, 0 } : Vec3{ 0, 0, turn.z };

    const Matrix44* const space = GetBirthSpace(particle);
    // Angles can simply be added up unless the turn belongs to a birth space; then the rotations
    // are multiplied and the angles read back. A zero turn skips that, since the round trip could
    // round the angles or express them differently.
    if (!space || !layer.IsRotatable())
        particle->m_angles += turn;
    else if (turn != Vec3{})
        particle->m_angles = GetAngles(GetRotation(particle->m_angles) * Within(*space, GetRotation(turn)));
}

void Grow(PfxParticle* particle, const PfxEmitterParams& params, float seconds)
{
    Vec3& size = particle->m_size;
    // Integrate overwrites the size, and the proportional case needs the old one.
    const Vec3 former = size;
    Integrate(GetDrag(params, PFX_PARAM_SIZE_DRAG, params.m_sizeDrag), seconds, &size,
              &particle->m_sizeVelocity, particle->m_sizeAcceleration);
    if (params.m_flags & PFX_PARAM_SIZE_PER_AXIS)
        return;
    if (params.m_flags & PFX_PARAM_SIZE_PROPORTIONAL)
    {
        // From (2, 4, 6), growth of x to 3 gives the ratio 1.5 and so (3, 6, 9). An x of 0 has no
        // ratio, and y and z then stay as they are.
        const float ratio = former.x != 0 ? size.x / former.x : 1;
        size = { size.x, former.y * ratio, former.z * ratio };
    }
    else
        size.y = size.z = size.x;
}

void UpdateParticleIntensity(PfxParticle* particle, const PfxEmitterParams& params, float seconds, float life)
{
    if (!(params.m_flags & PFX_PARAM_INTENSITY))
    {
        particle->m_intensity = particle->m_intensityBase = 0;
        return;
    }
    Integrate(seconds, &particle->m_intensityBase, &particle->m_intensityVelocity,
              particle->m_intensityAcceleration);
    // The faded value is kept apart from the base, which is what gets integrated. Fading the base
    // itself would compound from step to step.
    particle->m_intensity = particle->m_intensityBase *
                            GetFade(life, params.m_intensityFadeInEnd, params.m_intensityFadeOutStart);
}

void ApplyForces(PfxParticle* particle, float seconds)
{
    if (particle->m_gravityScale == 0 && particle->m_globalForceScale == 0)
        return;
    Vec3 force = particle->m_pEmitter->m_pEffect->m_force * particle->m_gravityScale +
                 g_pSystem->m_globalForce * particle->m_globalForceScale;
    if (!particle->Has(PFX_PARTICLE_IN_WORLD))
    {
        Matrix44 space;
        GetEmitterMatrix(particle->m_pEmitter, &space);
        // The dot products with the emitter's axes turn a force given in the world into the
        // emitter's space, where this particle's position and velocity are.
        force = { force.Dot(space.GetRow(0)), force.Dot(space.GetRow(1)), force.Dot(space.GetRow(2)) };
    }
    particle->m_position += force * (0.5f * seconds * seconds);
    particle->m_velocity += force * seconds;
}

// False when it dies.
bool Advance(PfxParticle* particle, float seconds, float age, float life)
{
    const PfxLayerDefinition& layer = *particle->m_pEmitter->m_pLayer;
    const PfxEmitterParams& params = *particle->m_pEmitter->m_pParams;
    // Move goes first because a path or a bone overwrites the position, which would undo the
    // orbit's turn and the forces.
    if (!Move(particle, seconds, age, life))
        return false;
    if (params.m_flags & PFX_PARAM_ORBIT)
        Orbit(particle, seconds);
    // With a fixed axis, m_angles holds that axis as a direction, as BuildAxisQuads reads it, so
    // it must not be spun.
    if (params.m_flags & (PFX_PARAM_SPIN_ONE_AXIS | PFX_PARAM_SPIN_THREE_AXES) && !layer.HasFixedAxis())
        Spin(particle, layer, params, seconds);
    Grow(particle, params, seconds);
    UpdateParticleIntensity(particle, params, seconds, life);
    particle->m_scrollU += std::max(layer.m_scrollSpeedU, 0.0f) * seconds;
    particle->m_scrollV += std::max(layer.m_scrollSpeedV, 0.0f) * seconds;
    // One that is put on its bone anew in every step has all its life's fall to make up for.
    ApplyForces(particle, layer.m_boneEmission ? age : seconds);
    return true;
}

void TurnFlipbook(PfxParticle* particle, const PfxLayerDefinition& layer, std::uint64_t now, float seconds)
{
    const float count = static_cast<float>(std::max(layer.m_flipbookColumns * layer.m_flipbookRows, 1u));
    float& frame = particle->m_frame;
    if (layer.Has(PFX_LAYER_FLIPBOOK_OVER_LIFE))
    {
        const std::uint64_t end = particle->m_birthTime + particle->m_lifetime;
        // Spreads the frames that are left over the time that is left, so any starting frame
        // reaches the end at death. With 16 frames, at frame 4 with 1 second left, a step of 0.25
        // seconds adds 12 * 0.25 and gives 7. This needs m_lastTime from before the step.
        frame = now < end ? frame + (count - frame) * seconds / ToSeconds(end - particle->m_lastTime) : count;
        // A frame must stay below the count, so the very end falls back to the last frame.
        if (frame > count - 1 + 0.99999f || frame >= count)
            frame = count - 1;
        return;
    }
    frame += particle->m_frameRate * seconds;
    // With 16 frames, 17.5 becomes 15 when clamped and 1.5 when looping.
    if (frame >= count)
        frame = layer.Has(PFX_LAYER_FLIPBOOK_CLAMPS) ? count - 1 : std::fmod(frame, count);
}

void AddToBounds(const PfxParticle* particle, bool isHead, Bounds* bounds)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    Vec3 centre = particle->m_position;
    // The head of a trail is still in its emitter's space, while the bounds here are gathered in
    // the world.
    if (isHead && emitter->m_pLayer->Has(PFX_LAYER_WORLD_SPACE))
    {
        Matrix44 space;
        GetEmitterMatrix(emitter, &space);
        centre = space.TransformPoint(centre);
    }
    const float radius = particle->m_size.Scaled(emitter->m_pParams->m_pivot).Length();
    const Vec3 reach = { radius, radius, radius };
    *bounds = { Vec3::Min(bounds->m_min, centre - reach), Vec3::Max(bounds->m_max, centre + reach) };
}

// What a particle's colour is multiplied by, or is: from 0 to 255.
struct Channels
{
    Vec3 m_rgb;
    float m_alpha;

    explicit Channels(std::uint32_t colour)
        : m_rgb{ GetChannel(colour, RED), GetChannel(colour, GREEN), GetChannel(colour, BLUE) },
          m_alpha(GetChannel(colour, ALPHA))
    {
    }
    void MoveTowards(const Channels& other, float t)
    {
        m_rgb += (other.m_rgb - m_rgb) * t;
        m_alpha += (other.m_alpha - m_alpha) * t;
    }
    void Multiply(const Channels& other)
    {
        // Divided by 255 so that white changes nothing: 128 times 128 gives about 64.
        const Vec3 product = m_rgb.Scaled(other.m_rgb);
        m_rgb = { product.x / 255, product.y / 255, product.z / 255 };
        m_alpha = m_alpha * other.m_alpha / 255;
    }
};

// Needs at least one key, with times in rising order. Before the first key and after the last,
// that key's colour holds.
Channels SampleColourKeys(const PfxEmitterParams& params, float life)
{
    const float* const times = params.m_colourKeyTimes;
    std::uint32_t next = 0;
    while (next < params.m_colourKeyCount && life > times[next])
        ++next;
    Channels key(params.m_colourKeys[next > 0 ? next - 1 : 0]);
    // Here life lies above the former time and not above the next, so the divisor is positive.
    // With times 0.2 and 0.6, a life of 0.3 is a quarter of the way.
    if (next > 0 && next < params.m_colourKeyCount)
        key.MoveTowards(Channels(params.m_colourKeys[next]),
                        (life - times[next - 1]) / (times[next] - times[next - 1]));
    return key;
}
}

bool StepParticle(PfxParticle* particle, std::uint64_t now, Bounds* bounds)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    const bool isTrail = emitter->Has(PFX_EMITTER_TRAIL);

    // A trail's end waits for the particle before it, so that the chain shortens smoothly. A time before the
    // birth wraps, and kills.
    const std::uint64_t age = now - particle->m_birthTime;
    if (age > std::uint64_t{ particle->m_lifetime } + (isTrail ? emitter->m_spawnInterval : 0))
    {
        particle->m_flags &= ~PFX_PARTICLE_ALIVE;
        return false;
    }
    const float life =
        age < particle->m_lifetime
            ? static_cast<float>(static_cast<double>(static_cast<std::uint32_t>(age)) / particle->m_lifetime)
            : 1;

    const bool isHead = isTrail && !particle->Has(PFX_PARTICLE_RELEASED);
    float seconds = 0;
    if (now > particle->m_lastTime)
    {
        // GetMotion and FollowBone take the motion from this, so it must be saved before anything
        // moves the particle.
        particle->m_prevPosition = particle->m_position;
        if (isHead)
        {
            const bool hasNext = emitter->m_nextSpawnTime > particle->m_birthTime;
            // The head's share of the way to the next spawn: 25 ms after birth with 100 ms between
            // spawns it is 0.25. GetChainPlace lets the texture grow with it. The head returns
            // early, with its m_lastTime unchanged.
            particle->m_trailParam =
                hasNext ? ToSeconds(age) / ToSeconds(emitter->m_nextSpawnTime - particle->m_birthTime) : 1;
            UpdateParticleColour(particle, life);
            return true;
        }
        seconds = ToSeconds(now - particle->m_lastTime);
        if (!Advance(particle, seconds, ToSeconds(age), life))
            return false;
    }

    UpdateParticleColour(particle, life);
    if (layer.Has(PFX_LAYER_FLIPBOOK))
        TurnFlipbook(particle, layer, now, seconds);
    if (bounds && !layer.Has(PFX_LAYER_WRAPS_CAMERA) && particle->Has(PFX_PARTICLE_ALIVE))
        AddToBounds(particle, isHead, bounds);
    // Set last, because Move and TurnFlipbook still read the former time.
    particle->m_lastTime = now;
    return true;
}

void UpdateParticleColour(PfxParticle* particle, float lifeFraction)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    const PfxEmitterParams& params = *emitter->m_pParams;
    // Starts from the base colour each time, so tint, keys and fades never pile up over the steps.
    Channels colour(particle->m_baseColour);
    if (particle->m_tintWeight > 0.0001f)
    {
        // The weight blends from white, which changes nothing, to the full tint. At weight 0.5 a
        // tint channel of 0 gives 127.5 and halves the colour.
        Channels tint(0xFFFFFFFF);
        tint.MoveTowards(Channels(emitter->m_pEffect->m_tint), particle->m_tintWeight);
        colour.Multiply(tint);
    }
    if (params.m_colourKeyCount > 0)
        colour.Multiply(SampleColourKeys(params, lifeFraction));

    colour.m_alpha *=
        (1 - emitter->m_pEffect->m_fade) * GetFade(lifeFraction, params.m_fadeInEnd, params.m_fadeOutStart);
    // The first particles of a trail fade in by serial: with a count of 4, serials 0 to 3 get 0,
    // 0.25, 0.5 and 0.75, so the trail has no hard end.
    if (emitter->Has(PFX_EMITTER_TRAIL) && particle->m_serial < params.m_trailFadeCount)
        colour.m_alpha *=
            static_cast<float>(particle->m_serial) / static_cast<float>(params.m_trailFadeCount);
    particle->m_colour = PutChannel(colour.m_alpha, ALPHA) | PutChannel(colour.m_rgb.x, RED) |
                         PutChannel(colour.m_rgb.y, GREEN) | PutChannel(colour.m_rgb.z, BLUE);
}

void OrbitParticle(PfxParticle* particle, const Vec3& angles)
{
    Matrix44 turn = GetRotation(angles);
    // The pivot lies within the birth space, so its matrix is applied first and the space around
    // it second. GetOrbitVelocity combines the two in the same order.
    if (particle->m_pPivotMatrix)
        turn = Within(*particle->m_pPivotMatrix, turn);
    if (const Matrix44* const space = GetBirthSpace(particle))
        turn = Within(*space, turn);
    particle->m_position = turn.TransformPoint(particle->m_position);
    particle->m_velocity = turn.TransformDirection(particle->m_velocity);
    // The acceleration turns along with the velocity, or the particle's course would bend away
    // from the orbit.
    particle->m_acceleration = turn.TransformDirection(particle->m_acceleration);
}

Vec3 GetOrbitVelocity(const PfxParticle* particle)
{
    if (!(particle->m_pEmitter->m_pLayer->m_paramKeys.m_pItems->m_flags & PFX_PARAM_ORBIT))
        return {};
    Matrix44 orbit = particle->m_pPivotMatrix ? *particle->m_pPivotMatrix : MatrixIdentity;
    if (const Matrix44* const space = GetBirthSpace(particle))
        orbit = orbit * *space;
    Matrix44 toOrbit;
    // The speed of a turning point is the cross product of angular velocity and position, both in
    // the orbit's space; the result is then turned back out. An orbit velocity of (0, 0, 2) at (3,
    // 0, 0) gives (0, 6, 0).
    MatrixInvertOrthonormal(&toOrbit, orbit);
    return orbit.TransformDirection(
        particle->m_orbitVelocity.Cross(toOrbit.TransformPoint(particle->m_position)));
}
}
