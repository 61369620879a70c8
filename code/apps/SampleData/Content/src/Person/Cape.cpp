/*
 * Builds the cloth of the cape as a grid of particles, one for each cape bone, and writes it to
 * the pack. AddCapeCloth lays out the particles, Weave ties them together with distances, links
 * and angles, and KeepInPlace and KeepOutOfBody then add planes and ellipsoids that go with bones
 * of the body. The order matters: Weave looks up the bones of the particles, and KeepOutOfBody
 * numbers the distances that Weave has made.
 */
#include "SampleData/Content/src/Person/Anatomy.h"
#include "SampleData/Formats/ClothData.h"

#include <cmath>
#include <numeric>

using namespace Anatomy;

namespace
{
// Numbers run down a whole column before the next begins, so the particle above is one less. If
// CapeRows were 4, column 1 and row 2 would give 1 * 4 + 2 = 6. AddCapeCloth has to push its
// particles in this same order.
int GetParticle(int column, int row)
{
    return column * CapeRows + row;
}

// The limits are shares of the distance between the two bones in the bind pose, so they follow the
// skeleton when it changes. Both particles must be in the cloth already.
void Join(ClothData& cloth, int a, int b, float shortest, float longest, std::uint32_t split)
{
    const auto& bones = GetPersonSkeleton().GetBones();
    const float length = Distance(bones[cloth.m_particles[a].m_bone].m_bind.GetTranslation(),
                                  bones[cloth.m_particles[b].m_bone].m_bind.GetTranslation());
    cloth.m_distances.push_back({ a, b, length * shortest, length * longest, split });
}

void Weave(ClothData& cloth)
{
    const float largestBend = 50 * DegreesToRadians;
    // Starts at 1 because each particle is tied to the one above it, and row 0 has none.
    for (int row = 1; row < CapeRows; ++row)
        for (int column = 0; column < CapeColumns; ++column)
        {
            const int particle = GetParticle(column, row);
            if (column > 0)
                Join(cloth, GetParticle(column - 1, row), particle, 0.9f, 1.05f, 2);
            // The lower end gives way, so that no speed can stretch it.
            Join(cloth, particle - 1, particle, 0.9f, 1, 0);
            cloth.m_links.push_back({ particle - 1, particle });
            // In row 1, particle - 2 would fall into the column before, or be -1 in the first.
            if (row > 1)
                cloth.m_angles.push_back(
                    { particle - 2, particle - 1, particle, std::cos(largestBend), std::sin(largestBend) });
        }
}

std::vector<std::int32_t> GetRows(int first, int last)
{
    std::vector<std::int32_t> particles;
    for (int column = 0; column < CapeColumns; ++column)
        for (int row = first; row <= last; ++row)
            particles.push_back(GetParticle(column, row));
    return particles;
}

// A cloth steps once in a frame, however long that is: in slow frames its wearer seems several times as fast
// to it. Whatever flings it then, these planes keep it behind him and below his shoulders.
void KeepInPlace(ClothData& cloth)
{
    constexpr float FacingBack = -90; // degrees about x
    constexpr float SlopingRoof = 150;
    const auto addPlane = [&](const std::string& bone, float degrees, const Vec4& offset, int first, int last)
    {
        cloth.m_shapes.push_back(
            { { CLOTH_SHAPE_PLANE, 0, GetBone(bone), 0, { 1 }, { degrees }, offset }, GetRows(first, last) });
    };
    addPlane("Spine3", FacingBack, { 0, 0, 0.02f }, 1, 1);
    addPlane("Hips", FacingBack, { 0, 0, -0.04f }, 2, CapeRows - 1);
    addPlane("Spine5", SlopingRoof, { 0, 0.03f, 0.12f }, 1, CapeRows - 1);
}

void KeepOutOfBody(ClothData& cloth)
{
    const std::vector<std::int32_t> loose = GetRows(1, CapeRows - 1);
    // The ellipsoids get the distances as well as the particles, by index. Before Weave this list
    // would be empty.
    std::vector<std::int32_t> edges(cloth.m_distances.size());
    std::iota(edges.begin(), edges.end(), 0);
    const auto addRound = [&](const std::string& bone, const Vec4& radii, const Vec4& offset)
    {
        cloth.m_shapes.push_back(
            { { CLOTH_SHAPE_ELLIPSOID, 0.1f, GetBone(bone), 0, radii, {}, offset }, loose, edges });
    };
    addRound("Spine3", { 0.3f, 0.22f, 0.16f }, { 0, -0.02f, 0 });
    addRound("Hips", { 0.34f, 0.36f, 0.22f }, { 0, -0.1f, 0 });
    for (const Side& side : { Left, Right })
    {
        // The longest radius lies on z, and the offset along it changes sign with the side.
        addRound(side + "UpLeg", { 0.2f, 0.22f, 0.32f }, { 0, 0, -0.27f * side.m_sign });
        addRound(side + "Leg", { 0.12f, 0.18f, 0.34f }, { 0, 0, -0.25f * side.m_sign });
    }
    cloth.m_shapes.push_back(
        { { CLOTH_SHAPE_PLANE, 0.5f, GetBone("Root"), 0, { 1 }, {}, { 0, 0.04f, 0 } }, loose });
}
}

void Anatomy::AddCapeCloth(PackWriter& pack, const std::string& name)
{
    ClothData cloth;
    AnimCloth& settings = cloth.m_settings;
    settings.m_inertia = 0.45f;
    settings.m_velocityRetention = 0.88f;
    settings.m_distanceIterations = 3;
    settings.m_wind = { 0.6f, 0, 0.8f, 0 };
    settings.m_windStrength = 2.5f;
    settings.m_turbulenceScale = { 0.3f, 0.3f, 0.3f, 0 };
    settings.m_windSpeed = 0.8f;
    settings.m_windOctaves = 2;
    settings.m_windLacunarity = 2;
    settings.m_windGain = 0.5f;
    for (int column = 0; column < CapeColumns; ++column)
        for (int row = 0; row < CapeRows; ++row)
        {
            // Row 0 gets the full 1, and the hold drops steeply below it, to 0.12 and then 0.015.
            const float pull = row == 0 ? 1 : row == 1 ? 0.12f : 0.015f;
            cloth.m_particles.push_back({ pull, row / (CapeRows - 1.0f), GetBone(GetCapeBone(column, row)) });
        }
    Weave(cloth);
    KeepInPlace(cloth);
    KeepOutOfBody(cloth);
    cloth.Write(pack, name);
}
