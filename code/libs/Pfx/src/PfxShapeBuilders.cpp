// The kinds of particles that have a body: tubes, cones, spheres and meshes. Each is made around its own y
// axis.
#include "Pfx/src/PfxBuild.h"

#include <cmath>

namespace Pfx
{
namespace
{
constexpr float FullTurn = 2 * Pi;

// Room for the largest of each.
constexpr int MaxCirclePoints = PfxWriter::MaxConeDivisions + 1;
constexpr int MaxVertices = (PfxWriter::MaxSphereDivisions + 1) * (PfxWriter::MaxSphereDivisions / 2 + 1);
static_assert(MaxVertices >= 2 * (PfxWriter::MaxTubeDivisions + 1) && MaxVertices >= MaxCirclePoints);
Vec3* s_circle;
PfxIonVertex* s_vertices;

// Level, of radius 1, from -x on; the last point closes it. Returns its divisions.
int BuildCircle(const PfxBuild& build, std::uint32_t maxDivisions)
{
    const int n = static_cast<int>(std::min(build.m_layer.m_divisions, maxDivisions));
    for (int i = 0; i < n; ++i)
        s_circle[i] = { -std::cos(FullTurn * i / n), 0, -std::sin(FullTurn * i / n) };
    s_circle[n] = s_circle[0];
    return n;
}

// From a particle's own space, in which the shape lies around the origin, to its emitter's. The pivot is a
// fraction of `extent`.
Matrix44 GetShapeMatrix(const PfxBuild& build, const PfxParticle& particle, const Vec3& extent)
{
    Matrix44 matrix = GetRotation(particle.m_angles);
    const Vec3 offset = (Vec3{ 0.5f, 0.5f, 0.5f } - build.m_params.m_pivot).Scaled(extent);
    matrix.SetTranslation(particle.m_position + matrix.TransformDirection(offset));
    return matrix;
}

// Makes one particle's vertices.
class Shape
{
public:
    Shape(const PfxBuild& build, const PfxParticle& particle, const Vec3& extent)
        : m_matrix(GetShapeMatrix(build, particle, extent)),
          m_look(particle, build.m_layer, build.GetViewFade(m_matrix.GetRow(1), m_matrix.GetTranslation())),
          m_isLit(build.IsLit())
    {
    }

    const PfxLook& GetLook() const { return m_look; }

    // The directions may have any length; x and y are its place in the picture.
    PfxIonVertex MakeVertex(const Vec3& point, const Vec3& normal, const Vec3& binormal, float x,
                            float y) const
    {
        PfxIonVertex vertex = m_look.MakeVertex(m_matrix.TransformPoint(point), m_look.GetTexCoords(x, y));
        if (m_isLit)
        {
            vertex.m_normal = m_matrix.TransformDirection(normal.Normalized());
            vertex.m_binormal = m_matrix.TransformDirection(m_look.FlipBinormal(binormal.Normalized()));
        }
        return vertex;
    }

private:
    Matrix44 m_matrix;
    PfxLook m_look;
    bool m_isLit;
};

// At the place of its birth, with its axis across the line of sight.
PfxParticle TurnToCamera(const PfxBuild& build, PfxParticle particle)
{
    if (!build.m_layer.Has(PFX_LAYER_FACES_CAMERA) || !particle.m_pSpawnMatrix)
        return particle;
    const Vec3 origin = particle.m_pSpawnMatrix->GetTranslation();
    const Matrix44 space = MakeFrame((origin - build.m_camera.GetTranslation()).Normalized(), origin);
    ParticleToWorld(&particle, space);
    return particle;
}
}

void InitShapeBuilders()
{
    s_circle = static_cast<Vec3*>(
        MemMgr::Alloc(32, MaxCirclePoints * sizeof(Vec3), "Pfx:gpPrimPositions", HEAP_MAIN));
    s_vertices = static_cast<PfxIonVertex*>(
        MemMgr::Alloc(32, MaxVertices * sizeof(PfxIonVertex), "Pfx:gpPrimVerts", HEAP_MAIN));
}

void TermShapeBuilders()
{
    MemMgr::Free(s_circle, HEAP_MAIN);
    MemMgr::Free(s_vertices, HEAP_MAIN);
}

// The size is the radius at the bottom, the height, and the radius at the top.
void BuildTubes(PfxBuild& build)
{
    const int n = BuildCircle(build, PfxWriter::MaxTubeDivisions);
    if (n == 0)
        return;
    PfxIonVertex* const bottomRail = s_vertices;
    PfxIonVertex* const topRail = s_vertices + n + 1;
    for (const PfxParticle* original : build.m_particles)
    {
        const PfxParticle particle = TurnToCamera(build, *original);
        const auto [bottomRadius, height, topRadius] = particle.m_size;
        const float width = ((topRadius - bottomRadius) * 2 + bottomRadius) * 2;
        const Shape shape(build, particle, { width, height, width });
        for (int i = 0; i <= n; ++i)
        {
            const Vec3 bottom = s_circle[i] * bottomRadius - WorldUp * (height / 2);
            const Vec3 top = s_circle[i] * topRadius + WorldUp * (height / 2);
            const float x = static_cast<float>(i) / n;
            bottomRail[i] = shape.MakeVertex(bottom, s_circle[i], top - bottom, x, 1);
            topRail[i] = shape.MakeVertex(top, s_circle[i], top - bottom, x, 0);
        }
        build.m_writer.WriteRibbon(bottomRail, topRail, n);
    }
}

// The size is the radius and the height. The picture lies on it as seen from above, a circle in the texture.
void BuildCones(PfxBuild& build)
{
    const int n = BuildCircle(build, PfxWriter::MaxConeDivisions);
    if (n == 0)
        return;
    for (const PfxParticle* particle : build.m_particles)
    {
        const float radius = particle->m_size.x;
        const Vec3 apex = WorldUp * (particle->m_size.y / 2);
        const Shape shape(build, *particle, { radius, particle->m_size.y, radius });
        const float aspect = shape.GetLook().GetAspect();
        const float reachX = 0.5f * std::min(1 / aspect, 1.0f);
        const float reachY = 0.5f * std::min(aspect, 1.0f);
        for (int i = 0; i < n; ++i)
        {
            const Vec3& outwards = s_circle[i];
            const Vec3 rim = outwards * radius - apex;
            s_vertices[i] = shape.MakeVertex(rim, outwards, apex - rim, 0.5f - outwards.x * reachX,
                                             0.5f - outwards.z * reachY);
        }
        s_vertices[n] = shape.MakeVertex(apex, WorldUp, { -1, 0, 0 }, 0.5f, 0.5f);
        build.m_writer.WriteCone(s_vertices, n);
    }
}

// The size is the diameters.
void BuildSpheres(PfxBuild& build)
{
    const int n = BuildCircle(build, PfxWriter::MaxSphereDivisions);
    const int bands = n / 2;
    if (bands == 0)
        return;
    for (const PfxParticle* particle : build.m_particles)
    {
        const Shape shape(build, *particle, particle->m_size);
        const Vec3 radii = particle->m_size * 0.5f;
        PfxIonVertex* vertex = s_vertices;
        for (int row = 0; row <= bands; ++row)
        {
            // Half of the circle serves as a meridian, from the bottom pole up.
            const bool isPole = row == 0 || row == bands;
            const float sine = s_circle[row].x;
            const float cosine = isPole ? 0 : -s_circle[row].z;
            for (int i = 0; i <= n; ++i)
            {
                const Vec3 point = (s_circle[i] * cosine + WorldUp * sine).Scaled(radii);
                const Vec3 upwards = WorldUp * cosine - s_circle[i] * sine;
                *vertex++ = shape.MakeVertex(point, isPole ? WorldUp * sine : point, upwards,
                                             static_cast<float>(i) / n, 1 - static_cast<float>(row) / bands);
            }
        }
        build.m_writer.WriteSphere(s_vertices, n);
    }
}

// The size scales the mesh.
void BuildMeshInstances(PfxBuild& build)
{
    if (!build.m_layer.m_pMeshSet)
        return;
    for (const PfxParticle* particle : build.m_particles)
    {
        Matrix44 matrix = GetShapeMatrix(build, *particle, particle->m_size);
        for (int axis = 0; axis < 3; ++axis)
            matrix.SetRow(axis, matrix.GetRow(axis) * particle->m_size[axis]);
        build.m_writer.WriteInstance(matrix * build.m_matrix);
    }
}
}
