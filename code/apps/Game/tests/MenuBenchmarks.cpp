#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "gfx/Gfx.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// The main thread's share of a frame with that page over the sky and the main menu; it should stay below 0.5
// ms.
void UpdatesAMenuPage(benchmark::State& state, const char* page)
{
    Scene::Start();
    Scene::Step();
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("FE_MM_SCN"), 0);
    CeScreen* const screen = CeFrontEndMgr::FindScreen(page);
    CeFrontEndMgr::DisplayScreen(screen, 0);
    Scene::Run(1);
    for (std::int64_t clock = 0; auto _ : state)
    {
        frameCounter += 6; // a new frame in the same slots of everything else
        CeFrontEndMgr::Update(clock += 33, 0.033f);
    }
    state.counters["vertices"] = CeFrontEndRender::GetVertexCount();
    CeFrontEndMgr::RemoveScreen(screen);
}
BENCHMARK_CAPTURE(UpdatesAMenuPage, keys, "PM_OPTCON_SCN")->Iterations(2000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdatesAMenuPage, controls, "FE_CC_SCN")->Iterations(2000)->Unit(benchmark::kMillisecond);
}
