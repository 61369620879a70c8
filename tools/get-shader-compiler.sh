#!/usr/bin/env bash
# Brings a shader compiler that knows shader model 3 (HLSL to Direct3D 9 bytecode) into build/shader-compiler:
# Debian 12's own vkd3d-compiler does not. The packages come through apt, which checks their signatures; the
# installed system stays as it is.
set -euo pipefail
cd "$(dirname "$0")/.."
target=$PWD/build/shader-compiler
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

uri=$(apt-get indextargets --format '$(REPO_URI)' 'Created-By: Packages' | grep -m1 '/debian/\?$')
mkdir -p "$work"/{state/lists/partial,cache/archives/partial,root}
echo "deb [signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] $uri sid main" >"$work/sources.list"
apt=(apt-get -qq -o Dir::Etc::sourcelist="$work/sources.list" -o Dir::Etc::sourceparts=/dev/null
    -o Dir::State="$work/state" -o Dir::State::status=/var/lib/dpkg/status -o Dir::Cache="$work/cache"
    -o APT::Architecture=amd64 -o APT::Architectures::=amd64)
[ "$(id -u)" = 0 ] && apt+=(-o APT::Sandbox::User=root)
"${apt[@]}" update
(cd "$work" && "${apt[@]}" download vkd3d-compiler libvkd3d-shader1 libvkd3d1 libvkd3d-utils1 libc6)
for package in "$work"/*.deb; do dpkg -x "$package" "$work/root"; done

mkdir -p "$target"
cp -L "$work"/root/usr/lib/x86_64-linux-gnu/{ld-linux-x86-64.so.2,libc.so.6,libm.so.6} \
    "$work"/root/usr/lib/x86_64-linux-gnu/libvkd3d{,-shader,-utils}.so.1 "$target/"
cp "$work/root/usr/bin/vkd3d-compiler" "$target/"
