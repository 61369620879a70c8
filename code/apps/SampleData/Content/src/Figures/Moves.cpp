/*
 * Turns animations and layers of move rows into the files of one kind of creature, and has helpers
 * for common level entries. WriteMoves writes the animations first, then a tree for each layer,
 * then the list of layers. The info collects parameters on the way, so it is written last.
 */
#include "SampleData/Content/src/Figures/Moves.h"

#include "SampleData/Content/Effects.h"

#include <algorithm>
#include <cctype>

namespace
{
std::string ToLower(std::string text)
{
    // Through unsigned char, since tolower is undefined for negative values.
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return std::tolower(c); });
    return text;
}

void SetFolder(MoveNode& node, const std::string& folder)
{
    // Only animation nodes name an animation; a blend is followed down to its inputs. Every call
    // adds the folder again, so a node may pass here only once.
    if (node.m_type == MOVETREE_NODE_ANIMATION)
        node.m_anim = folder + node.m_anim;
    for (MoveNode& input : node.m_inputs)
        SetFolder(input, folder);
}
}

MoveLayer MakeGetHitLayer(const std::string& name, std::vector<MoveMarker> markers)
{
    return { name,
             { { "GetHit", "get_hit_add", "bGetHit", true, std::move(markers) } },
             { .m_weightParam = "GetHitLayerWeight", .m_playMode = ANIMLAYER_RESTARTS, .m_additive = true } };
}

void WriteMoves(PackWriter& pack, const std::string& kind, const SkeletonData& skeleton,
                const Animations& animations, std::vector<MoveLayer> layers,
                const std::vector<std::string>& parameters)
{
    const std::string folder = ToLower(kind) + "/";
    for (const auto& [name, anim] : animations)
        anim.Write(pack, folder + name);

    AnimInfoData info(folder + "info", kind);
    for (const std::string& parameter : parameters)
        info.AddParam(parameter);
    AnimLayersWriter writer(info);
    for (MoveLayer& layer : layers)
    {
        for (std::vector<MoveRow>* rows : { &layer.m_rows, &layer.m_heldRows })
            for (MoveRow& row : *rows)
            {
                // The layers came by value, so the caller's names stay bare.
                SetFolder(row.m_output, folder);
                info.AddParam(row.m_flag); // also where no other state can lead there
            }
        MoveTreeData tree(info);
        for (const auto& [from, to, link] : layer.m_links)
            tree.Link(from, to, link);
        // A held state is entered from any row that is not played once, while its flag is set.
        // Rows played once are not cut short by it.
        for (const MoveRow& row : layer.m_heldRows)
            for (const MoveRow& from : layer.m_rows)
                if (!from.m_once)
                    tree.Link(from.m_state, row.m_state, { .m_milliseconds = 120, .m_if = row.m_flag });
        tree.AddRows(layer.m_rows);
        for (const MoveRow& row : layer.m_heldRows)
        {
            MoveTreeData::State& state = tree.Loop(row.m_state, row.m_output);
            for (const MoveMarker& marker : row.m_markers)
                state.Marker(marker.m_event, marker.m_position, marker.m_value);
            // The way out opens when the flag is cleared. Without a state to go to, it is the
            // layer's first row, so such a layer must have one.
            tree.Link(row.m_state, row.m_then.empty() ? layer.m_rows[0].m_state : row.m_then,
                      { .m_milliseconds = row.m_milliseconds, .m_unless = row.m_flag });
        }
        const std::string name = folder + ToLower(layer.m_name);
        tree.Write(pack, name);
        std::vector<float> mask = skeleton.GetMask("Root");
        if (layer.m_options.m_additive)
            mask[0] = 0; // or it would stop the steps of the layers below
        writer.AddTree(layer.m_name, name, std::move(mask), layer.m_options);
    }
    writer.Write(pack, folder + "layers");
    info.Write(pack);
}

LevelData::Node& DefineBurst(LevelData& level, const std::string& name, const std::string& effect)
{
    return DefineEffect(level, name, effect, true).Set("DefaultState", "On");
}

LevelData::Node& DefineAttributes(LevelData& level, const std::string& kind, float targetVolume)
{
    // Makes two nodes, for "Gloomshard" Globals_Gloomshard and Gloomshard_Attributes. The second
    // is returned, so whatever the caller sets goes there.
    level.Add("Globals_" + kind).Set("SizeBodyTargetVolume", targetVolume).Set("Targetable", "TRUE");
    return level.Add(kind + "_Attributes");
}
