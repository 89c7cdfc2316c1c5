#!/usr/bin/env bash
# fuzz.sh [SECONDS] [FIRST]: feeds damaged records and feature trees to their readers, a minute long unless told otherwise.
# What it finds is repeated with the number that it names as FIRST.
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/setup.sh
cmake --preset release
cmake --build --preset release --target fuzz
build/release/tests/fuzz "${1:-60}" "${@:2}"
