#!/usr/bin/env bash
# Compiles the shaders: compile-shaders.sh [--check]
#
# A shader file lies in the folder "shaders" of the library that draws with it. Each of its functions whose
# name ends in VS or PS becomes a vertex or pixel shader of that name (shader model 3); what several files
# share stands in .hlsli files, included as C++ headers are: #include "gfx/shaders/VertexOut.hlsli". The
# compiled forms are kept in the repository, so that a plain build needs no shader compiler:
# gfx/shaders/Font.hlsl gives compiled/Font.h beside it, for
#
#     #include "gfx/shaders/compiled/Font.h"
#     GfxShader::Create(Shaders::FontPS, GFX_SHADER_PIXEL);
#
# Their names must differ, over all files. Only files that changed are compiled. With --check nothing is: it
# fails when a header is out of date.
set -euo pipefail
cd "$(dirname "$0")/../code/libs"
tools=../../tools
compiler=../../build/shader-compiler

# The file with all that it includes.
print_source() {
    cat "$1"
    local included
    for included in $(sed -n 's/^#include "\(.*\)".*/\1/p' "$1"); do print_source "$included"; done
}

compile() { # FILE ENTRY PROFILE
    "$compiler/ld-linux-x86-64.so.2" --library-path "$compiler" "$compiler/vkd3d-compiler" \
        -x hlsl -b d3dbc -p "$3" -e "$2" -o "$bytecode" "$1"
    printf '\ninline constexpr std::uint32_t %s[] = {\n' "$2"
    od -An -v -t x4 -w32 "$bytecode" | sed 's/ \([0-9a-f]*\)/ 0x\1,/g; s/^ /    /'
    printf '};\n'
}

bytecode=$(mktemp)
trap 'rm -f "$bytecode" "$bytecode.h"' EXIT
status=0
for file in $(find * -path '*/shaders/*.hlsl' | LC_ALL=C sort); do
    header=$(dirname "$file")/compiled/$(basename "$file" .hlsl).h
    stamp=$(print_source "$file" | sha1sum | cut -c1-16)
    grep -qs "stamp $stamp" "$header" && continue
    if [ "${1:-}" = --check ]; then
        echo "$header is out of date: run tools/compile-shaders.sh" >&2
        status=1
        continue
    fi
    [ -x "$compiler/vkd3d-compiler" ] || $tools/get-shader-compiler.sh
    echo "$file"
    {
        echo "// Made from $(basename "$file") by tools/compile-shaders.sh: do not edit. stamp $stamp"
        printf '#pragma once\n\n#include <cstdint>\n\nnamespace Shaders\n{'
        for entry in $(sed -nE 's/^[a-zA-Z0-9_]+ +([a-zA-Z0-9_]+(VS|PS))\(.*/\1/p' "$file"); do
            case $entry in
                *VS) compile "$file" "$entry" vs_3_0 ;;
                *PS) compile "$file" "$entry" ps_3_0 ;;
            esac
        done
        echo '}'
    } >"$bytecode.h"
    mkdir -p "$(dirname "$header")"
    mv "$bytecode.h" "$header"
done
repeated=$(find * -path '*/shaders/compiled/*.h' -exec grep -hoE '[A-Za-z0-9]+(VS|PS)\[\]' {} + | sort | uniq -d)
if [ -n "$repeated" ]; then
    echo "shaders with the same name: $repeated" >&2
    status=1
fi
exit $status
