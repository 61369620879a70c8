/*
 * Times the animation work for crowds of figures with 64 bones each. A pack with a skeleton, two
 * cycles and a tree that blends them is written to disk, loaded and bound to every figure. Each
 * iteration then sets the blend parameter, advances time and runs the update, the transforms and
 * the skinning in that order. Setup and release stay outside the timed loop.
 */
#include "AnimMgr/AnimHandlers.h"
#include "AnimMgr/AnimMgr.h"
#include "AnimMgr/AnimObj.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "gfx/Gfx.h"
#include "tests/support/Ground.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace
{
constexpr int BoneCount = 64;
constexpr char PackPath[] = "figures.bin";

// Every bone swings, by up to some 30 degrees and in its own time.
AnimData MakeCycle(int frames, float offset)
{
    AnimData anim = { .m_cyclic = true, .m_rootBone = 0, .m_rootEnd = { { 0, 0, -1 } } };
    for (int frame = 0; frame < frames; ++frame)
    {
        std::vector<BoneLocal>& pose = anim.m_frames.emplace_back(BoneCount);
        // The root stops one step short of the end: with 30 frames the last is at -29/30, and
        // m_rootEnd gives the -1 at which the cycle closes.
        pose[0].m_translation.z = -float(frame) / frames;
        pose[1].m_translation.y = 0.1f;
        // The largest swing is 7 * 0.07 = 0.49 radians, about 28 degrees. The sine makes one full
        // turn per cycle, so the ends meet.
        for (int bone = 1; bone < BoneCount; ++bone)
            pose[bone].m_rotation =
                QuatFromAxisAngle(Vec3{ 1, float(bone % 3), float(bone % 5) }.Normalized(),
                                  bone % 8 * 0.07f * std::sin(6.283f * frame / frames + bone + offset));
    }
    return anim;
}

void SavePack()
{
    PackWriter pack;
    SkeletonData skeleton;
    // Bones 7, 15, 23 and so on hang from bone 1 and each starts a chain of up to eight, so the
    // skeleton has branches as well as depth.
    for (int bone = 0; bone < BoneCount; ++bone)
        skeleton.Add(std::to_string(bone), std::to_string(bone % 8 == 7 ? 1 : bone - 1),
                     { 0, 0.1f * bone, 0 });
    skeleton.Write(pack, "figure");
    MakeCycle(30, 0).Write(pack, "walk");
    MakeCycle(20, 1).Write(pack, "run");
    AnimInfoData info("figure", "figure");
    MoveTreeData tree(info);
    tree.Loop("Move", MoveNode::Blend("Speed", { "walk", "run" })).Marker("FootDown", 0.5f);
    tree.Write(pack, "figure");
    info.Write(pack);
    pack.Save(PackPath);
}

// From keys to skinning matrices. 100 should take at most 1.5 ms, and 1000 at most twelve times as long.
void FiguresBlendTwoAnimations(benchmark::State& state)
{
    const Ground ground;
    // The handlers have to be registered before the load, which calls them for each resource.
    AnimHandlers::Register();
    AnimMgr::Init();
    SavePack();
    StreamMgr::LoadFile(PackPath, HEAP_MAIN, HEAP_LOCATION_BIN);
    std::vector<AnimObj*> figures(state.range());
    for (AnimObj*& figure : figures)
    {
        figure = AnimMgr::CreateAnimObj("figure");
        figure->BindMoveTree("figure", nullptr);
    }

    std::int64_t time = 0;
    for (auto _ : state)
    {
        // The parameter runs from 0.1 to just under 0.9, so every figure has a real mix of both
        // cycles.
        for (std::size_t i = 0; i < figures.size(); ++i)
            figures[i]->SetParamValue(0, 0.1f + 0.8f * i / figures.size()); // each at a phase of its own
        time += 16;
        ++frameCounter;
        AnimMgr::Update(time, 16, time);
        AnimMgr::UpdateTransforms(time);
        AnimMgr::BuildSkinMatrices();
    }

    for (AnimObj* const figure : figures)
        figure->Release();
    AnimMgr::Shutdown();
}
BENCHMARK(FiguresBlendTwoAnimations)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
}
