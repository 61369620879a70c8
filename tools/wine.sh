#!/usr/bin/env bash
# Runs a 64-bit Windows program: wine.sh PROGRAM.exe [ARGUMENTS]
# The Wine prefix is WINEPREFIX, or one in the build folder that is made at the first use.
set -euo pipefail
top=$(cd "$(dirname "$0")/.." && pwd)
export WINEPREFIX=${WINEPREFIX:-$top/build/wine}
export WINEDLLOVERRIDES=${WINEDLLOVERRIDES:-"mscoree=;mshtml="} # else Wine looks for downloads
export WINEDEBUG=${WINEDEBUG:--all}
case ${LC_ALL:-${LC_CTYPE:-${LANG:-}}} in
    *[Uu][Tt][Ff]*) ;;
    *) export LC_ALL=C.UTF-8 ;; # else Wine finds no file whose name is not plain ASCII
esac
wine=(/usr/lib/wine/wine64) # the plain "wine" prefers a 32-bit loader
# The loader's heap, placed at random, can lie on a page that Windows programs need: such a start fails
# without a word.
setarch -R true 2>/dev/null && wine=(setarch -R "${wine[@]}")

if [ ! -e "$WINEPREFIX/prepared" ]; then
    mkdir -p "$(dirname "$WINEPREFIX")"
    (
        flock 9
        [ -e "$WINEPREFIX/prepared" ] && exit
        "${wine[@]}" wineboot -i
        # Crashes end with a backtrace on the console, not with a dialog that nobody closes.
        "${wine[@]}" reg add 'HKCU\Software\Wine\WineDbg' /v ShowCrashDialog /t REG_DWORD /d 0 /f
        # A virtual display has no window manager. Wine waits 2 s for its answer whenever a window closes.
        for tests in Appkit Installer Registration; do
            "${wine[@]}" reg add "HKCU\\Software\\Wine\\AppDefaults\\${tests}Tests.exe\\X11 Driver" /v Managed /d N /f
        done
        touch "$WINEPREFIX/prepared"
    ) 9>"$WINEPREFIX.lock" >/dev/null 2>&1
fi
if [ "${1:-}" = wineboot ]; then
    # Started without a display, the desktop has no windows for as long as programs follow each other in it.
    "${wine[@]}" "$@"
    exec timeout 10 wineserver -w
fi
if [ -p /dev/stdout ] && [ -z "${LIVE_OUTPUT:-}" ]; then
    # Wine's services keep the output of the program that happened to start them, for as long as any program
    # runs. Whoever reads it from a pipe must not wait for them, unless he reads it line by line (LIVE_OUTPUT).
    output=$(mktemp)
    errors=$(mktemp) # Wine's own remarks, which are no part of the program's output
    trap 'rm -f "$output" "$errors"' EXIT
    status=0
    "${wine[@]}" "$@" >"$output" 2>"$errors" || status=$?
    # Wine kills a process that is still there a second after its program has ended, and the exit code is lost.
    # On a busy machine the graphics driver can take that long to leave. A test's last line still has the verdict.
    if [ $status = 137 ] && [[ $(tail -n 1 "$output") == '[  PASSED  ] '* ]]; then
        status=0
    fi
    # And a program that has crashed ends with 0.
    if [ $status = 0 ] && [[ " $*" == *' --gtest_filter='* ]] && ! grep -q '^\[  PASSED  \] ' "$output"; then
        status=1
    fi
    cat "$output"
    cat "$errors" >&2
    exit $status
fi
exec "${wine[@]}" "$@"
