#!/usr/bin/env bash
# Installs what the build needs and the machine lacks. Debian 12.
set -euo pipefail
packages=(g++ cmake ninja-build ccache lld libocct-modeling-algorithms-dev libocct-data-exchange-dev libtbb-dev libeigen3-dev
  nlohmann-json3-dev libgtest-dev libgmock-dev libbenchmark-dev)
missing=()
for package in "${packages[@]}"; do
  dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0
as_root=()
[ "$(id -u)" -eq 0 ] || as_root=(sudo)
"${as_root[@]}" apt-get update -q
DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -y -q --no-install-recommends "${missing[@]}"
