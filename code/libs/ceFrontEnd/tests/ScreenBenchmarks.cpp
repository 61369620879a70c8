#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeFrontEndRender.h"
#include "gfx/Gfx.h"
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

namespace
{
// A table of 14 buttons with five texts each, all from variables: nearly as many glyphs as a frame can hold.
void AddFullScreen(PackWriter& pack)
{
    AddScreenBasics(pack);
    AddFont(pack, "table", RasteriseFont("Times New Roman", 24));
    AddStringTable(pack, "table", { { "CELL", L"Wave [NUMBER1]of thorns, To" } });
    FrontEndPackage package;
    ScreenWriter screen(package, "Table");
    std::vector<ButtonWriter> rows;
    for (int row = 0; row < 14; ++row)
    {
        ButtonWriter button = screen.Button(std::to_string(row), { 0, 3.2f - row * 0.5f }, { 12, 0.45f });
        button.Highlight(button.Texture(ObjectWriter::White).Colour(ScreenColour(0)), ScreenColour(0x404080));
        for (int column = 0; column < 5; ++column)
            button.Text({ column * 2.4f - 4.8f, 0 }, "CELL", GetFontName("table", 24))
                .Wrap(2.3f)
                .From(std::to_string(row * 5 + column));
        rows.push_back(button);
    }
    screen.Chain(rows);
    package.Write(pack, "table");
}

// The main thread's share of a frame; it should stay below 0.5 ms.
void UpdatesTheFullestScreen(benchmark::State& state)
{
    Scene::Start();
    Location room;
    AddFullScreen(room.Floor(5, 5).Hero({}).m_pack);
    Scene::Enter(room);
    CeFrontEndMgr::DisplayScreen(CeFrontEndMgr::FindScreen("Table"), 0);
    Scene::Step(2);
    for (std::int64_t clock = 0; auto _ : state)
    {
        frameCounter += 6; // a new frame in the same slots of everything else
        CeFrontEndMgr::Update(clock += 33, 0.033f);
    }
    state.counters["vertices"] = CeFrontEndRender::GetVertexCount();
    Scene::Leave();
}
BENCHMARK(UpdatesTheFullestScreen)->Iterations(2000)->Unit(benchmark::kMillisecond);
}
