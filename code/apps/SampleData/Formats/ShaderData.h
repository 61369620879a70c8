#pragma once

#include "SampleData/Formats/PackWriter.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct TechniqueData
{
    std::string m_name;
    std::span<const std::uint32_t> m_vertexShader; // bytecode
    std::span<const std::uint32_t> m_pixelShader;
    std::int32_t m_variant = -1;
};

// A "SHDR:" resource.
void AddShaderSet(PackWriter& pack, const std::string& name, const std::vector<TechniqueData>& techniques);

// The shader sets of the game's materials: "plain" (t_colour), "detailed" (also t_normal, t_specular,
// t_detail, t_baked and t_environment), "unlit" and "water" (t_normal: its ripples), each also for skinned
// meshes as "plain_skinned" and so on. Only when named: "wrinkled" (plain, with t_wrinkles, t_wrinkles0 and
// t_wrinkles1) and "flapping" (plain; the first of the second coordinates is how far a vertex may move).
// Those that the pack has already stay as they are.
void AddMaterialShaders(PackWriter& pack,
                        const std::vector<std::string>& names = { "plain", "detailed", "unlit", "water" });
