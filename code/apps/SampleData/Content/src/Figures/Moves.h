#pragma once

#include "SampleData/Content/src/Figures/BodyPlan.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/MoveTreeData.h"

#include <map>
#include <string>
#include <vector>

// The animations of a creature, by names without its own: "walk" is stored as "bigspider/walk".
using Animations = std::map<std::string, AnimData>;

// A layer with a move tree. The outputs of its rows and links are those animations.
struct MoveLayer
{
    struct Link
    {
        std::string m_from;
        std::string m_to;
        MoveLink m_link;
    };

    std::string m_name;
    std::vector<MoveRow> m_rows;
    LayerOptions m_options = {};
    std::vector<Link> m_links = {}; // go before those of the rows
    // Cycles that are left only when their own flag is no longer raised, whatever others are. Then the row
    // that they name follows, or the first.
    std::vector<MoveRow> m_heldRows = {};
};

// A flinch that is laid over all else, and starts again whenever its weight has been 0. Its state is
// "GetHit".
MoveLayer MakeGetHitLayer(const std::string& name, std::vector<MoveMarker> markers = {});

// Writes animations, move trees and layers; the skeleton lies in the pack under the kind's name. `parameters`
// are those that the code sets though no row reads them.
void WriteMoves(PackWriter& pack, const std::string& kind, const SkeletonData& skeleton,
                const Animations& animations, std::vector<MoveLayer> layers,
                const std::vector<std::string>& parameters = {});

// "<kind>_Attributes", and "Globals_<kind>", which lets it be targeted.
LevelData::Node& DefineAttributes(LevelData& level, const std::string& kind, float targetVolume = 1);

// An effect that plays once as soon as somebody makes it.
LevelData::Node& DefineBurst(LevelData& level, const std::string& name, const std::string& effect);

// The figures, with all that their types look up.
void MakeBigSpider(PackWriter& pack, LevelData& level);
void MakeDragon(PackWriter& pack, LevelData& level);
void MakeGiant(PackWriter& pack, LevelData& level);
void MakeGloomshard(PackWriter& pack, LevelData& level);
void MakeGloomshardSnake(PackWriter& pack, LevelData& level);
void MakeGrimcloakFlying(PackWriter& pack, LevelData& level);
void MakePixlet(PackWriter& pack, LevelData& level);
void MakeSessith(PackWriter& pack, LevelData& level);
void MakeSmallSpider(PackWriter& pack, LevelData& level);
void MakeStoneKnight(PackWriter& pack, LevelData& level);
void MakeTroll(PackWriter& pack, LevelData& level);
void MakeWillow(PackWriter& pack, LevelData& level);
void MakeWraithel(PackWriter& pack, LevelData& level);
// What only their types read.
void DescribeGiant(LevelData& level, LevelData::Node& node);
void DescribeGloomshard(LevelData& level, LevelData::Node& node);
void DescribeGloomshardSnake(LevelData& level, LevelData::Node& node);
void DescribeGrimcloakFlying(LevelData& level, LevelData::Node& node);
void DescribeSessith(LevelData& level, LevelData::Node& node);
