#!/usr/bin/env bash
# Runs a command on the user's display or, where there is none, on a virtual one: display.sh COMMAND...
# With --virtual always on a virtual one, so that tests leave the user's screen alone.
set -euo pipefail
if [ "$1" = --virtual ]; then
    shift
elif [ -n "${DISPLAY:-}" ]; then
    exec "$@"
fi
number=$(mktemp)
Xvfb -displayfd 3 -screen 0 "${SCREEN:-1280x720x24}" -nolisten tcp 3>"$number" 2>/dev/null &
server=$!
trap 'kill $server; rm -f "$number"' EXIT
until [ -s "$number" ]; do
    kill -0 $server
    sleep 0.05
done
DISPLAY=:$(cat "$number") "$@"
