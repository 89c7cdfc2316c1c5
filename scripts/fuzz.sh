#!/usr/bin/env bash
# fuzz.sh [SECONDS] [FIRST]: feeds damaged records, models and feature trees to their readers and runs what these accept, a
# minute long unless told otherwise; then hands damaged solids and senseless values to every operator, which takes a few
# minutes. What it finds is repeated with the number that it names: as FIRST, or by build/release/tests/damaged NUMBER
# NUMBER, and arguments likewise.
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/setup.sh
cmake --preset release
cmake --build --preset release --target fuzz damaged arguments
failed=0
build/release/tests/fuzz "${1:-60}" "${@:2}" || failed=1
build/release/tests/damaged || failed=1
build/release/tests/arguments || failed=1
exit $failed
