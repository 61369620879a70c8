// The game's benchmarks; tools/benchmark.sh builds and runs them. Each lies beside the tests of its library.
// It brings up what it needs, as a test does: the ground (tests/support/Ground.h) or the whole game
// (tests/scene/Scene.h). Each has a process of its own.
#include "tests/scene/Scene.h"

#include <benchmark/benchmark.h>

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv))
        return 2;
    benchmark::RunSpecifiedBenchmarks();
    Scene::End();
    return 0;
}
