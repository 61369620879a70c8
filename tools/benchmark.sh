#!/usr/bin/env bash
# Builds the benchmarks, optimised and without the traps for undefined behaviour, and runs those whose names
# match: benchmark.sh [REGULAR EXPRESSION]
set -euo pipefail
cd "$(dirname "$0")/.."
tools/setup.sh
tools/build.sh benchmark Benchmarks SampleData >build/benchmark.log || { cat build/benchmark.log; exit 1; }
program=build/benchmark/bin/Benchmarks.exe

# A process for each family: some bring up the whole game, others a few of its managers.
families=$(tools/wine.sh $program --benchmark_list_tests "--benchmark_filter=${1:-.}" | tr -d '\r' | cut -d/ -f1 | uniq)
for family in $families; do
    tools/scene.sh $program "--benchmark_filter=^$family(/|\$)" --benchmark_color=false 2>&1 |
        tr -d '\r' | grep -vE '^(-+$|Benchmark  |[0-9-]+T|Running |Run on |CPU Caches|  L[0-9] |Load Average|\*\*\*WARN)'
done
