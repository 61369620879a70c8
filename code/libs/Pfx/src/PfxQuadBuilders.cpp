// The flat kinds of particles: a quad for each, or one chain through all of an emitter's.
#include "Pfx/src/PfxBuild.h"

#include <cfloat>
#include <cmath>

namespace Pfx
{
namespace
{
// Left bottom, left top, right bottom, right top.
using Corners = std::array<Vec3, 4>;

// `right` and `up` span the quad.
Corners GetCorners(const Vec3& position, const Vec3& right, const Vec3& up, const Vec3& pivot)
{
    // The pivot is the point of the quad, as a fraction of its sides, that lies on the position:
    // 0.5 and 0.5 centre it.
    const Vec3 first = position - right * pivot.x - up * pivot.y;
    return { first, first + up, first + right, first + right + up };
}

// Normals that lean outwards, so that a flat puff is lit like a ball.
Corners GetCornerDirections(const Corners& corners, const Vec3& normal)
{
    const Vec3 down = (corners[0] - corners[1]).Normalized();
    const Vec3 left = normal.Cross(down).Normalized();
    return { (normal + down + left).Normalized(), (normal - down + left).Normalized(),
             (normal + down - left).Normalized(), (normal - down - left).Normalized() };
}

void WriteQuad(PfxBuild& build, const PfxParticle& particle, const Corners& corners, float fade)
{
    const PfxLook look(particle, build.m_layer, fade);
    const PfxTexCoords leftTop = look.GetTexCoords(0, 0);
    const PfxTexCoords rightBottom = look.GetTexCoords(1, 1);
    // Takes the horizontal parts from one corner and the vertical parts from the other, for both
    // sets of coordinates, so two lookups serve four corners.
    const auto combine = [](const PfxTexCoords& u, const PfxTexCoords& v) {
        return PfxTexCoords{ u[0], v[1], u[2], v[3] };
    };
    PfxIonVertex vertices[4] = { look.MakeVertex(corners[0], combine(leftTop, rightBottom)),
                                 look.MakeVertex(corners[1], leftTop),
                                 look.MakeVertex(corners[2], rightBottom),
                                 look.MakeVertex(corners[3], combine(rightBottom, leftTop)) };
    if (build.IsLit())
    {
        const Vec3 up = corners[1] - corners[0];
        // Taken from the finished corners, so it fits whatever way the caller turned the quad.
        const Vec3 normal = up.Cross(corners[3] - corners[0]).Normalized();
        const Vec3 binormal = look.FlipBinormal(up.Normalized());
        const Corners normals = build.m_layer.Has(PFX_LAYER_ROUNDED_NORMALS)
                                    ? GetCornerDirections(corners, normal)
                                    : Corners{ normal, normal, normal, normal };
        for (int i = 0; i < 4; ++i)
        {
            vertices[i].m_normal = normals[i];
            vertices[i].m_binormal = binormal;
        }
    }
    build.m_writer.WriteQuad(vertices);
}

// Spares the work on particles that would be dropped.
bool HasRoomForQuad(const PfxBuild& build)
{
    return build.m_writer.HasRoom(4, 6);
}

bool IsBeyondNearDistance(const PfxBuild& build, const Vec3& point)
{
    // Depth along the camera's third axis, not the straight distance, so the limit is a plane in
    // front of the camera.
    return (point - build.m_camera.GetTranslation()).Dot(build.m_camera.GetRow(2)) >=
           build.m_layer.m_nearDistance;
}

Vec3 GetMotion(const PfxParticle& particle)
{
    if (particle.m_lastTime != particle.m_birthTime)
        return particle.m_position - particle.m_prevPosition;
    constexpr std::uint64_t LookAhead = 10'000; // a newborn has not moved yet
    // Steps a copy, so the real particle keeps its state and its time, and passes no bounds, so
    // the guess doesn't enlarge them.
    PfxParticle later = particle;
    StepParticle(&later, particle.m_lastTime + LookAhead, nullptr);
    return later.m_position - particle.m_position;
}

// A particle stretched along an axis and turned about it towards the camera.
struct Streak
{
    Corners m_corners;
    float m_fade;
};

Streak GetStreak(const PfxBuild& build, const PfxParticle& particle, const Vec3& position,
                 const Vec3& direction)
{
    const Vec3 axis = direction.Normalized();
    // It narrows as the camera looks along it.
    Vec3 side = (build.m_camera.GetTranslation() - position).Normalized().Cross(axis);
    if (build.m_params.m_flags & PFX_PARAM_VIEW_ANGLE)
    {
        // The length of the cross product is the sine of the angle between view and axis: at 30
        // degrees the streak is half as wide. A minimum of 0.7 would hold it at 0.7 times its
        // size.
        const float width = side.Normalize();
        side *= std::max(width, build.m_params.m_minViewWidth);
    }
    const Vec3 up = axis * particle.m_size.y;
    const Vec3& pivot = build.m_params.m_pivot;
    // The fade is judged at the middle of the streak, wherever the pivot puts its ends.
    return { GetCorners(position, side * particle.m_size.x, up, pivot),
             build.GetViewFade(axis, position + up * (0.5f - pivot.y)) };
}

// The head of a trail in the world is still in its emitter's space.
PfxParticle GetChainLink(const PfxBuild& build, const PfxParticle& particle)
{
    // Changes only a copy; the head itself has to stay in the emitter's space until it is
    // released.
    PfxParticle link = particle;
    if (!particle.Has(PFX_PARTICLE_RELEASED) && build.m_layer.Has(PFX_LAYER_WORLD_SPACE))
    {
        Matrix44 space;
        GetEmitterMatrix(&build.m_emitter, &space);
        ParticleToWorld(&link, space);
    }
    return link;
}

float GetChainPlace(const PfxBuild& build, const PfxParticle& particle)
{
    // The head's texture place moves on as it ages. At scale 1, serial 5 goes from 4.25 at
    // m_trailParam 0.25 to 5 at 1, which is just where serial 6 begins at 0, so the texture
    // doesn't jump when a new head appears.
    return (static_cast<float>(particle.m_serial) - 1 + particle.m_trailParam) *
           build.m_layer.m_chainTextureScale;
}

struct ChainPair
{
    Vec3 m_left;
    Vec3 m_right;
    Vec3 m_normal;
    Vec3 m_binormal;
    float m_fade;
};

void WritePair(PfxBuild& build, const PfxParticle& particle, const ChainPair& pair)
{
    // Whole repeats are left out, or half floats would soon be too coarse.
    const float start = std::trunc(GetChainPlace(build, *build.m_particles[0]));
    // The same whole number is taken from every pair, so the pattern stays put: with the first
    // link at 130.5, one at 132.25 gets 2.25. Serial 0 is held at 0, since its place could be
    // negative.
    const float along = particle.m_serial == 0 ? 0 : GetChainPlace(build, particle) - start;
    const PfxLook look(particle, build.m_layer, pair.m_fade);
    PfxIonVertex vertices[2] = { look.MakeVertex(pair.m_left, look.GetTexCoords(along, 0)),
                                 look.MakeVertex(pair.m_right, look.GetTexCoords(along, 1)) };
    if (build.IsLit())
        for (PfxIonVertex& vertex : vertices)
        {
            // The chains hand over plain cross products and edges, whose length depends on the
            // particle's size, so they are brought to unit length here.
            vertex.m_normal = pair.m_normal.Normalized();
            vertex.m_binormal = look.FlipBinormal(pair.m_binormal.Normalized());
        }
    build.m_writer.WritePair(vertices);
}
}

void BuildCameraQuads(PfxBuild& build)
{
    for (const PfxParticle* particle : build.m_particles)
    {
        if (!HasRoomForQuad(build))
            return;
        Vec3 right = build.m_camera.GetRow(0);
        Vec3 up = build.m_camera.GetRow(1);
        if (const float angle = particle->m_angles.z; angle != 0)
        {
            const float sine = std::sin(angle);
            const float cosine = std::cos(angle);
            // Both new axes need the old `right`, so it may only be replaced after `up` is done.
            const Vec3 turnedRight = up * sine + right * cosine;
            up = up * cosine - right * sine;
            right = turnedRight;
        }
        const Corners corners = GetCorners(particle->m_position, right * particle->m_size.x,
                                           up * particle->m_size.y, build.m_params.m_pivot);
        // One corner stands for the whole quad, which faces the camera, so all its corners have
        // the same depth.
        if (IsBeyondNearDistance(build, corners[0]))
            WriteQuad(build, *particle, corners, 1);
    }
}

void BuildOrientedQuads(PfxBuild& build)
{
    const Vec3& pivot = build.m_params.m_pivot;
    for (const PfxParticle* particle : build.m_particles)
    {
        if (!HasRoomForQuad(build))
            return;
        const Matrix44 turn = GetRotation(particle->m_angles);
        const Vec3& size = particle->m_size;
        // GetCorners handles only x and y of the pivot. For z the quad moves along its own normal:
        // not at all at 0.5, and by 2 at pivot 0 and size 4.
        const Vec3 position = particle->m_position + turn.GetRow(2) * ((0.5f - pivot.z) * size.z);
        WriteQuad(build, *particle,
                  GetCorners(position, turn.GetRow(0) * size.x, turn.GetRow(1) * size.y, pivot), 1);
    }
}

void BuildAxisQuads(PfxBuild& build)
{
    const bool isRounded = build.IsLit() && build.m_layer.Has(PFX_LAYER_ROUNDED_NORMALS);
    for (const PfxParticle* particle : build.m_particles)
    {
        if (!HasRoomForQuad(build))
            return;
        // A layer with a fixed axis keeps that axis in m_angles; otherwise the streak points along
        // the particle's motion.
        const auto [corners, fade] =
            GetStreak(build, *particle, particle->m_position,
                      build.m_layer.HasFixedAxis() ? particle->m_angles : GetMotion(*particle));
        // GetCornerDirections normalises this edge, and an edge without length has no direction.
        if (isRounded && Distance(corners[0], corners[1]) <= FLT_MIN)
            continue;
        // A streak can reach from near the camera far into the scene, so it is kept as long as one
        // corner is far enough away.
        if (std::ranges::any_of(corners,
                                [&](const Vec3& corner) { return IsBeyondNearDistance(build, corner); }))
            WriteQuad(build, *particle, corners, fade);
    }
}

void BuildOrientedChain(PfxBuild& build)
{
    // A strip needs two pairs before it encloses any area.
    if (build.m_emitter.m_particleCount < 2)
        return;
    const Vec3& pivot = build.m_params.m_pivot;
    for (const PfxParticle* particle : build.m_particles)
    {
        const PfxParticle link = GetChainLink(build, *particle);
        const Matrix44 turn = GetRotation(link.m_angles);
        const Vec3 across = turn.GetRow(0) * link.m_size.x;
        const Vec3 left = link.m_position + turn.TransformDirection({ -link.m_size.x * pivot.x, pivot.y,
                                                                      (pivot.z - 1) * link.m_size.z });
        const Vec3 normal = across.Cross(link.m_velocity);
        // A link at rest, or one moving along its own width, has no cross product. It gets a fixed
        // normal, as WritePair could not normalise a zero one.
        WritePair(build, link,
                  { left, left + across, normal == Vec3{} ? Vec3{ 0, 0, 1 } : normal, -across, 1 });
    }
}

void BuildFacingChain(PfxBuild& build)
{
    if (build.m_emitter.m_particleCount < 2)
        return;
    for (const PfxParticle* particle : build.m_particles)
    {
        // The head of an emitter with a path is pinned to the path's start, so the chain seems to
        // grow out of it. EvalEffectPath gives that point directly, so the head is not taken
        // through the emitter's matrix.
        const bool beginsPath = !particle->Has(PFX_PARTICLE_RELEASED) && build.m_emitter.m_hasPath;
        const PfxParticle link = beginsPath ? *particle : GetChainLink(build, *particle);
        const Vec3 position =
            beginsPath ? EvalEffectPath(build.m_emitter.m_pEffect, 0).m_position : link.m_position;
        const auto [corners, fade] =
            GetStreak(build, link, position, build.m_layer.HasFixedAxis() ? link.m_angles : link.m_velocity);
        // Of the streak only the bottom edge goes into the chain; its upward edge serves just to
        // find the normal.
        const Vec3 across = corners[2] - corners[0];
        WritePair(build, link,
                  { corners[0], corners[2], across.Cross(corners[1] - corners[0]), across, fade });
    }
}
}
