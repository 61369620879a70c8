#!/usr/bin/env bash
# Installs what the build, the tests and the programs need on Debian 12, and brings the sources of the
# libraries that Debian has no Windows package for. Does nothing, quickly, when all of it is there.
set -euo pipefail
cd "$(dirname "$0")/.."

packages=(g++-mingw-w64-i686-posix g++-mingw-w64-x86-64-posix mingw-w64-tools libz-mingw-w64-dev googletest
    cmake ninja-build ccache wine wine64 xvfb libgl1 libglx-mesa0 libgl1-mesa-dri xdotool imagemagick
    fonts-dejavu-core fonts-lato fonts-liberation ghostscript zxing-cpp-tools pulseaudio pulseaudio-utils python3
    ca-certificates)
packages+=(libxi6) # without it Wine keeps a full-screen game's cursor in the middle of the display

root() { if [ "$(id -u)" = 0 ]; then "$@"; else sudo "$@"; fi; }

missing=()
for package in "${packages[@]}"; do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
done
if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing: ${missing[*]}"
    root apt-get update -qq
    root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
fi

# Source archives come through apt, which checks their signatures; an own list leaves the system's alone.
fetch_sources() { # SUITE NAME...
    local suite=$1 work uri name wanted=()
    shift
    for name in "$@"; do [ -d "build/deps/$name" ] || wanted+=("$name"); done
    [ ${#wanted[@]} -gt 0 ] || return 0
    echo "Fetching sources: ${wanted[*]}"

    work=$(mktemp -d)
    uri=$(apt-get indextargets --format '$(REPO_URI)' 'Created-By: Packages' | grep -m1 '/debian/\?$')
    mkdir -p "$work/lists/partial" "$work/src"
    echo "deb-src [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] $uri $suite main" >"$work/sources.list"
    local apt=(apt-get -qq -o Dir::Etc::sourcelist="$work/sources.list" -o Dir::Etc::sourceparts=/dev/null
        -o Dir::State::lists="$work/lists" -o Dir::Cache::srcpkgcache= -o Dir::Cache::pkgcache=)
    [ "$(id -u)" = 0 ] && apt+=(-o APT::Sandbox::User=root)
    "${apt[@]}" update
    (cd "$work/src" && "${apt[@]}" source --tar-only --download-only "${wanted[@]}")
    for name in "${wanted[@]}"; do
        mkdir "$work/$name"
        tar -xf "$work/src/$name"_*.tar.* -C "$work/$name" --strip-components=1
        mv "$work/$name" build/deps/
    done
    rm -rf "$work"
}

mkdir -p build/deps
fetch_sources bookworm benchmark expat xmlrpc-epi
fetch_sources trixie miniaudio # Debian 12 has it in no package
