#!/usr/bin/env bash
# Builds and starts one of the programs: ./run.sh [thornmere|joinwell|setup|autorun] [ARGUMENTS]
set -euo pipefail
cd "$(dirname "$0")"
program=${1:-thornmere}
[ $# -gt 0 ] && shift
case $program in
    thornmere) target=Thornmere ;;
    joinwell)
        target=Joinwell
        [ $# -gt 0 ] || set -- /PRNM=Thornmere /WHPR=Thornmere # as its shortcut does
        ;;
    setup) target=OrvoSetup ;;
    autorun) target=autorun ;;
    *)
        echo "usage: ./run.sh [thornmere|joinwell|setup|autorun]" >&2
        exit 2
        ;;
esac
tools/setup.sh
# One display for everything: Wine's desktop keeps the one that it was started on.
[ -n "${DISPLAY:-}" ] || exec tools/display.sh ./run.sh "$program" "$@"
bin=$PWD/build/x86_64/bin
folder=build/sample
mkdir -p $folder
case $program in
    setup | autorun)
        tools/build.sh x86_64 autorun OrvoSetup MakePackage Thornmere SampleData
        folder=build/sample/disc
        installer/disc/make_disc.py $folder "$bin"
        bin=$PWD/$folder
        ;;
    thornmere)
        tools/build.sh x86_64 $target SampleData
        if [ ! $folder/written -nt "$bin/SampleData.exe" ]; then
            tools/wine.sh "$bin/SampleData.exe" $folder
            touch $folder/written
        fi
        ;;
    *) tools/build.sh x86_64 $target ;;
esac
top=$PWD
cd $folder
exec "$top/tools/wine.sh" "$bin/$target.exe" "$@"
