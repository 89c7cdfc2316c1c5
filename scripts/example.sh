#!/usr/bin/env bash
# Moves one face of the built-in solid and tells what became of it. Arguments go to live_edit.
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/setup.sh >&2
cmake --preset release >/dev/null
cmake --build --preset release --target live_edit >&2
[ $# -gt 0 ] || set -- --face 100,32.5,20 --move 10,0,0
build/release/examples/live_edit "$@"
