#!/usr/bin/env bash
# readme.sh SOURCES BUILD: installs the library and runs the program of the README with it, as its readers will.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
block() { sed -n "/^\`\`\`$1\$/,/^\`\`\`\$/p" "$2/README.md" | sed '1d;$d'; }

cmake --install "$2" --prefix "$folder/installed" > "$folder/log"
block cmake "$1" > "$folder/CMakeLists.txt"
block cpp "$1" > "$folder/wider.cpp"
cmake -S "$folder" -B "$folder/build" -DCMAKE_PREFIX_PATH="$folder/installed" >> "$folder/log"
cmake --build "$folder/build" >> "$folder/log" || { cat "$folder/log"; exit 1; }
"$folder/build/wider" | tee "$folder/said"
grep -qx 'the volume is now 264000' "$folder/said"
