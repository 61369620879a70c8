#!/usr/bin/env bash
# Configures (once) and builds: build.sh i686|x86_64|benchmark [TARGET...]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=$1
shift
[ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"build/configure-$preset.log" 2>&1 ||
    { cat "build/configure-$preset.log"; exit 1; }
cmake --build --preset "$preset" ${1:+--target "$@"}
