#!/usr/bin/env bash
# Builds and starts one of the programs: ./run.sh [thornmere|joinwell|setup|autorun] [ARGUMENTS]
set -euo pipefail
cd "$(dirname "$0")"
program=${1:-thornmere}
[ $# -gt 0 ] && shift
case $program in
    thornmere) target=Thornmere ;;
    *)
        echo "usage: ./run.sh [thornmere]" >&2
        exit 2
        ;;
esac
tools/setup.sh
tools/build.sh x86_64 $target
bin=$PWD/build/x86_64/bin
mkdir -p build/sample
cd build/sample
exec ../../tools/display.sh ../../tools/wine.sh "$bin/$target.exe" "$@"
