#!/usr/bin/env bash
# Builds both targets and runs every test: ./test.sh [CTEST ARGUMENTS]
set -euo pipefail
cd "$(dirname "$0")"
tools/setup.sh
tools/build.sh i686
tools/build.sh x86_64
tools/wine.sh wineboot >/dev/null 2>&1 # makes the prefix before tests run side by side
tools/display.sh --virtual ctest --test-dir build/x86_64 --output-on-failure -j "$(nproc)" "$@"
