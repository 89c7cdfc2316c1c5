#!/usr/bin/env bash
# Builds and runs the benchmarks. Arguments go to each of them (Google Benchmark flags).
set -euo pipefail
cd "$(dirname "$0")/.."
scripts/setup.sh
cmake --preset bench
cmake --build --preset bench
for program in build/bench/bench/bench_*; do "$program" "$@"; done
