#!/usr/bin/env bash
# live_edit.sh PROGRAM: a solid that it wrote can be edited again; one that is cut off anywhere, or lacks a line, is
# refused.
set -euo pipefail
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

"$1" --out "$folder/block.brep" > "$folder/faces"
"$1" "$folder/block.brep" --face 100,32.5,20 --move 10,0,0 | grep -x 'after: volume 255742.9210 faces 9 fillets 1'
refuses() {
  status=0
  "$1" "$2" 2> "$folder/refusal" || status=$?
  grep -x "live_edit: cannot read $2" "$folder/refusal"
  [ $status = 1 ]
}
for size in 900 2500 4000; do
  head -c $size "$folder/block.brep" > "$folder/damaged.brep"
  refuses "$1" "$folder/damaged.brep"
done
"$1" --out "$folder/block.step" > "$folder/faces"
sed '0,/EDGE_LOOP/{/EDGE_LOOP/d}' "$folder/block.step" > "$folder/damaged.step"
refuses "$1" "$folder/damaged.step"
