/*
 * Builds the shared pieces of move trees by nesting blends, one parameter choosing between left
 * and right and another between down and up.
 */
#include "SampleData/Content/src/Figures/FighterMoves.h"

void AddHeadTrackingTree(PackWriter& pack, AnimInfoData& info, const std::string& name)
{
    // Stretches the middle of the range: 0.14 becomes 0, 0.86 becomes 1, and 0.5 stays 0.5.
    const MoveSource sideways = MoveSource("HeadTrk_LeftRight").Through({ { 0.14f, 0 }, { 0.86f, 1 } });
    const MoveNode turn = MoveNode::Blend(
        sideways, { "person/look_left_add", "person/look_ahead_add", "person/look_right_add" });
    MoveTreeData head(info);
    head.Loop("HeadTracking",
              MoveNode::Blend("HeadTrk_UpDown", { "person/look_down_add", turn, "person/look_up_add" }));
    head.Write(pack, name);
}

MoveNode BlendHeadings(const char* param, const std::string& prefix)
{
    std::vector<MoveNode> round;
    // Nine entries for eight headings: 180 stands at both ends, so the blend closes, and 360 gives
    // "0" in the middle.
    for (int heading = 180; heading <= 540; heading += 45)
        round.emplace_back(prefix + std::to_string(heading % 360));
    return MoveNode::Blend(param, round);
}

MoveNode BlendAim()
{
    const MoveNode around =
        MoveNode::Blend("AimDir_LR", { "fighter/aim_-130", "fighter/aim_-65", "fighter/aim_0",
                                       "fighter/aim_65", "fighter/aim_130" });
    return MoveNode::Blend("AimDir_DU", { "fighter/aim_down", around, "fighter/aim_up" });
}
