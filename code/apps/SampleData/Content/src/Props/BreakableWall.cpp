/*
 * Builds a low stone wall that breaks in stages, and places it in a level as a destructible
 * entity. Each row of Stages yields a mesh of standing and fallen stones, plus one collision box
 * while the middle still stands. AddBreakableWall writes meshes the pack lacks, then links every
 * stage to the entity under its index, along with the hits and the dust that lead to the next.
 */
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/src/Props/Joiner.h"
#include "SampleData/Formats/CollisionMeshData.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float Length = 3;
constexpr float Thickness = 0.45f;
constexpr int Courses = 5;
constexpr float Course = 0.2f; // whoever stands behind the wall casts over it
constexpr float StoneLength = 0.5f;

// The position in the table is the number of the stage, so the rows must run from whole to rubble.
// No courses in the middle marks the end: no collision, no cover and no further step.
constexpr struct Stage
{
    const char* m_pMesh;
    int m_coursesInMiddle;
    int m_coursesAtEnds;
    int m_fallenStones;
} Stages[] = {
    { "props/wall_whole", Courses, Courses, 0 },
    { "props/wall_breached", 3, Courses, 7 },
    { "props/wall_rubble", 0, 1, 26 },
};

// From -1 to 1.
float Vary(int stone, int what)
{
    // Each use takes its own `what`, 0 and 1 for standing stones and 2 to 6 for fallen ones, so
    // that the variations of a stone aren't tied to each other.
    return 2 * GetNoise(stone, what) - 1;
}

void LayStones(Joiner& joiner, const Stage& stage)
{
    constexpr float Joint = 0.018f;
    int stone = 0;
    for (int course = 0; course < Courses; ++course)
        for (float start = -(Length + course % 2 * StoneLength) / 2; start < Length / 2; start += StoneLength)
        {
            // Odd courses start at -1.75 and are cut off at -1.5, so they begin and end with half
            // a stone and the joints are staggered.
            const float left = std::max(start, -Length / 2);
            const float right = std::min(start + StoneLength, Length / 2);
            // 0 in the middle of the wall, nearing 1 at its ends. In the breached stage, a stone
            // centred at 0.75 gets 0.5, so 3 + 2 * 0.5 = 4 courses stand there.
            const float outwards = std::fabs(left + right) / Length;
            const float standing =
                stage.m_coursesInMiddle + (stage.m_coursesAtEnds - stage.m_coursesInMiddle) * outwards;
            // Counted even if the stone is left out, so that those still standing keep their
            // number, and with it their shift and turn, from stage to stage.
            ++stone;
            if (course < std::round(standing))
                joiner.Block(Joiner::Stone,
                             { (left + right) / 2, (course + 0.5f) * Course, 0.015f * Vary(stone, 0) },
                             { right - left - Joint, Course - Joint, Thickness },
                             TurnAbout(WorldUp, 2.5f * Vary(stone, 1)));
        }
    if (const float height = stage.m_coursesInMiddle * Course; height > 0) // the dark in the joints
        joiner.Block(Joiner::Iron, { 0, height / 2 - Joint, 0 },
                     { Length - 0.1f, height - 2 * Joint, Thickness - 0.1f });
}

void ScatterStones(Joiner& joiner, int count)
{
    for (int stone = 0; stone < count; ++stone)
    {
        const float size = 0.22f + 0.09f * Vary(stone, 2);
        const float side = stone % 2 ? 1.0f : -1.0f;
        // Stones alternate between both sides of the wall, later ones closer to its middle. The
        // low centre sinks them a little into the ground.
        const Vec3 place = { 1.2f * Vary(stone, 3), size * 0.15f,
                             side * (0.6f - 0.015f * stone + 0.25f * Vary(stone, 4)) };
        joiner.Block(Joiner::Stone, place, { size * 1.4f, size * 0.6f, size },
                     QuatMultiply(TurnAbout({ 1, 0, 0 }, 25 * Vary(stone, 5)),
                                  TurnAbout(WorldUp, 90 * Vary(stone, 6))));
    }
}

void WriteStage(PackWriter& pack, const Stage& stage)
{
    Joiner joiner(pack);
    LayStones(joiner.Begin(), stage);
    ScatterStones(joiner, stage.m_fallenStones);
    joiner.Write(stage.m_pMesh);
    if (stage.m_coursesInMiddle == 0)
        return;
    // A single box at the mean height: (3 + 5) * 0.2 / 2 = 0.8 for the breached wall, 1.0 for the
    // whole one.
    const float height = (stage.m_coursesInMiddle + stage.m_coursesAtEnds) * Course / 2;
    CollisionMeshData()
        .AddBox({ 0, height / 2, 0 }, { Length, height, Thickness }, { "COL_Stone" })
        .Write(pack, stage.m_pMesh);
}
}

LevelData::Node& AddBreakableWall(PackWriter& pack, LevelData& level, const std::string& name,
                                  const Vec3& position, float degrees, int hits)
{
    const std::string effect = name + "Dust"; // the wall starts it
    AddEffects(pack);
    DefineEffect(level, effect, "collapse", true).Set("AudioStartEvent", "Play_Collapse");
    LevelData::Node& node = AddEntityNode(level, name, "DestructableCover", position, degrees);
    node.Set("EasyActive", true).Set("MediumActive", true).Set("HardActive", true);
    for (int i = 0; i < std::ssize(Stages); ++i)
    {
        const Stage& stage = Stages[i];
        const auto key = [i](const char* text) { return NameKey::MakeIndexed(text, i); };
        if (!pack.Has(RESTYPE_MESH, stage.m_pMesh))
            WriteStage(pack, stage);
        node.Set(key("StaticMesh"), true).SetText(key("RenderMesh"), stage.m_pMesh);
        if (stage.m_coursesInMiddle > 0)
            node.SetText(key("PolysoupMesh"), stage.m_pMesh)
                .Set(key("UsefulCover"), true)
                .Set(key("NavMesh"), "CutAndRepairNavMesh")
                .Set(key("StepToNextStage"), "AfterHits")
                .Set(key("HitCount"), hits)
                .Set(key("ExitVFX"), effect);
    }
    return node;
}
