/*
 * Puts people into a level: each gets a model and skeleton of its own in the pack and a node that
 * names them, while all share one move tree. The other Add functions end in AddCharacter, which
 * returns the node so that callers can set what makes it a bystander, a walker or a guide. Walkers
 * and guides go through AddOnPath, which first adds the path that their node refers to by name.
 */
#include "SampleData/Content/People.h"

#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/PathData.h"

#include <cmath>

namespace
{
// Idle, Walk, Talk and Panic are linked to each other by flags, 15 links in all, as a state gets
// no link to itself: Walk skips both bWalk and bJogging. The three states added last get no link
// here.
void WriteMoveTree(PackWriter& pack, const std::string& skeleton)
{
    AnimInfoData info("folk/info", skeleton);
    MoveTreeData tree(info);
    tree.Loop("Idle", "person/idle");
    tree.Loop("Walk", "person/walk");
    tree.Loop("Talk", "person/wave");
    tree.Loop("Panic", "person/cower");
    const std::pair<const char*, const char*> wishes[] = {
        { "bPanic", "Panic" },  { "bTalk", "Talk" }, { "bWalk", "Walk" },
        { "bJogging", "Walk" }, { "bIdle", "Idle" },
    };
    // The state is a string, so that the comparison below is of text and not of two pointers.
    for (const std::string from : { "Idle", "Walk", "Talk", "Panic" })
        for (const auto& [flag, to] : wishes)
            if (from != to)
                tree.Link(from, to, { .m_milliseconds = 250, .m_if = flag });

    tree.Loop("StandWithVelmira", "person/crouch");
    tree.Once("Prone", "person/die");
    tree.Loop("Hover", "person/shield");
    tree.Write(pack, "folk/moves");
    info.Write(pack);
}

LevelData::Node& AddOnPath(PackWriter& pack, LevelData& level, const std::string& name, const char* type,
                           const PersonLook& look, const std::vector<Vec3>& points)
{
    const std::string path = name + "_Path";
    DescribePath(level.Add(path).Set("EntityType", "Path").Set("Creation", "Immediate"), points);
    // Needs two points or more. The first is the starting place and the second gives the heading:
    // a step along z is 0 degrees, one along x is 90.
    const Vec3 ahead = points[1] - points[0];
    return AddCharacter(pack, level, name, type, look, points[0],
                        std::atan2(ahead.x, ahead.z) * RadiansToDegrees)
        .Set("Path", path);
}
}

LevelData::Node& AddCharacter(PackWriter& pack, LevelData& level, const std::string& name, const char* type,
                              const PersonLook& look, const Vec3& position, float degrees)
{
    AddPerson(pack, name, look);
    // Written once for a pack, with the first person's name as its skeleton. AddPerson writes the
    // same bones under every name, so the tree fits the others too.
    if (!pack.Has(RESTYPE_ANIMMGR_MOVETREE, "folk/moves"))
        WriteMoveTree(pack, name);
    return level.Add(name)
        .Set("EntityType", type)
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .SetText("SkinMesh", name)
        .SetText("FacsPoses", Person::FacsPoses)
        .SetText("AnimFile", "folk")
        .SetText("MoveTreeName", "moves");
}

LevelData::Node& AddBystander(PackWriter& pack, LevelData& level, const std::string& name,
                              const PersonLook& look, const Vec3& position, float degrees)
{
    const std::string manners = name + "_Manners";
    level.Add(manners)
        .Set("StopAndTalk", "Yes")
        .Set("RandChanceOfTalking", 1.0f)
        .Set("RandTalkTimeMin", 4.0f)
        .Set("RandTalkTimeMax", 6.0f);
    return AddCharacter(pack, level, name, "NeutralNPC", look, position, degrees)
        .Set("NPCAttributes", manners);
}

LevelData::Node& AddWalker(PackWriter& pack, LevelData& level, const std::string& name,
                           const PersonLook& look, const std::vector<Vec3>& points)
{
    return AddOnPath(pack, level, name, "NeutralNPC", look, points).Set("PathType", "PingPongPath");
}

LevelData::Node& AddGuide(PackWriter& pack, LevelData& level, const std::string& name, const PersonLook& look,
                          const std::vector<Vec3>& points, float tether)
{
    return AddOnPath(pack, level, name, "PathFollowNPC", look, points)
        .Set("PathType", "OneWayPath")
        .Set("EndOfPathBehavior", "Kill")
        .Set("TetherToActivePlayer", "True")
        .Set("TetherDistance", tether);
}
