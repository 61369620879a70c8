#!/usr/bin/env bash
# Runs a program that holds the game in its own process: scene.sh PROGRAM.exe [ARGUMENTS]
# It gets a Wine prefix, a virtual display and a working folder of its own, so that several run side by side.
# Beside the folder of the program, "scene/sample" holds the sample data and "pictures" the pictures taken.
set -euo pipefail
tools=$(cd "$(dirname "$0")" && pwd)
program=$(realpath "$1")
shift
build=$(dirname "$(dirname "$program")")
template=$build/scene/template
sample=$build/scene/sample
mkdir -p "$build/scene" "$build/pictures"

prepare() {
    export WINEPREFIX=$template
    if [ ! -e "$template/complete" ]; then
        # There is no window manager, and Wine would wait for one.
        "$tools/wine.sh" reg add 'HKCU\Software\Wine\X11 Driver' /v Managed /d N /f >/dev/null 2>&1
        wineserver -k
        wineserver -w
        touch "$template/complete"
    fi
    if [ ! "$sample.written" -nt "$build/bin/SampleData.exe" ]; then
        rm -rf "$sample"
        "$tools/wine.sh" "$build/bin/SampleData.exe" "$sample"
        wineserver -k
        wineserver -w
        touch "$sample.written"
    fi
}
(
    flock 9
    prepare 9>&-
) 9>"$build/scene/lock"

own=$(mktemp -d "$build/scene/run.XXXXXX")
export WINEPREFIX=$own/wine SCENE_SAMPLE=Z:$sample SCENE_PICTURES=Z:$build/pictures
trap 'wineserver -k || true; rm -rf "$own"' EXIT
# Windows' own files, which no program changes, are shared.
mkdir -p "$WINEPREFIX/drive_c" "$own/game"
cp -al "$template/drive_c/windows" "$WINEPREFIX/drive_c/"
tar -C "$template" --exclude ./drive_c/windows -cf - . | tar -C "$WINEPREFIX" -xf -
cd "$own/game"
# Wine ends before its display does.
"$tools/display.sh" --virtual bash -c '"$@"; status=$?; wineserver -k; exit $status' - "$tools/wine.sh" "$program" "$@"
