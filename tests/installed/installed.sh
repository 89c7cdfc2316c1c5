#!/usr/bin/env bash
# installed.sh SOURCES BUILD LAUNCHER: installs the library and does with it what its users will: runs the program of the
# README, builds all examples, and compiles the lines of use in every header.
set -euo pipefail
folder=$2/installed  # always the same, so that the compiler's cache finds it again
rm -rf "$folder"
mkdir -p "$folder"/{readme,uses}
block() { sed -n "/^\`\`\`$1\$/,/^\`\`\`\$/{//!p;/^\`\`\`\$/q}" "$2/README.md"; }  # the first one
build() {
  { cmake -G Ninja -S "$1" -B "$2" -DCMAKE_PREFIX_PATH="$folder/copy" -DCMAKE_CXX_COMPILER_LAUNCHER="$launcher" &&
      cmake --build "$2"; } > "$folder/log" 2>&1 || { cat "$folder/log"; exit 1; }
}
launcher=$3

cmake --install "$2" --prefix "$folder/copy" > "$folder/log"
# A precompiled header knows its headers by their bytes, the compiler's cache takes those for the same whose comments
# alone have changed, and they would be included twice.
cat "$folder"/copy/include/Plenarix/*.h | sha256sum > "$folder/headers"
export CCACHE_EXTRAFILES=$folder/headers
awk -v to="$folder/uses" -f "$1/tests/installed/uses.awk" "$folder"/copy/include/Plenarix/*.h
build "$1/tests/installed" "$folder/build"

block cmake "$1" > "$folder/readme/CMakeLists.txt"
block cpp "$1" > "$folder/readme/wider.cpp"
build "$folder/readme" "$folder/readme/build"
"$folder/readme/build/wider" | tee "$folder/said"
grep -qx 'the volume is now 264000' "$folder/said"
