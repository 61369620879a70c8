/*
 * Estimates a body's mass from the name of its material and its volume.
 */
#include "Base/Utils.h"
#include "Physics/RigidBody.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>

bool GetMaterialDensity(float* density, const char* material)
{
    constexpr struct
    {
        const char* m_pKeyword;
        float m_density;
    } Materials[] = { { "wood", 600 }, { "stone", 2400 } };

    char name[64];
    CopyText(name, material);
    _strlwr(name);
    // The first match in the table wins, so a name with both keywords counts as wood.
    const auto found =
        std::ranges::find_if(Materials, [&](const auto& known) { return strstr(name, known.m_pKeyword); });
    *density = (found != std::end(Materials) ? found : Materials)->m_density;
    return found != std::end(Materials);
}

float ComputeMassFromVolume(float density, float volume)
{
    // Cubes of 0, 1 and 10 m count as cubes of 0.6, 1 and 4 m.
    const float edge = std::cbrt(volume);
    // For 8 cubic metres at 600, the edge of 2 m counts as 1.33 m, which gives about 1422 kg
    // instead of 4800.
    const float counted = edge > 1 ? 1 + (std::min(edge, 10.0f) - 1) * 3 / 9 : 0.4f * edge + 0.6f;
    return counted * counted * counted * density;
}
