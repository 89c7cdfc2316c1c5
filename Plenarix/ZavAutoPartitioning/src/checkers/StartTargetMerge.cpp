#include "StartTargetMerge.h"

#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSweepableElementContext.h"

namespace {

using Sides = ZavfynSweepableElementSide::Sides;

struct End {
  const Sides& sides;
  ZavListPtrZavEdge borders;
};

bool IsUnclear(const Sides& sides) {
  return std::any_of(sides.begin(), sides.end(), [](const auto* side) { return !side->HasValidNeighbourhood(); });
}

End EndOf(const Sides& sides) {
  ZavListPtrZavEdge borders;
  if (IsUnclear(sides)) ZavRiloShapeUtilities::GetBorders(ZavfynSweepableElementSide::GetFaces(sides), borders);
  return {sides, borders};  // without borders it meets nothing
}

bool CanMerge(const End& a, const End& b, const ZavBody* body) {
  const ZavListPtrZavEdge common = a.borders.Intersection(b.borders);
  return !common.IsEmpty() && ZavfynAPUtilities::AreSlightlyConvex(common, body);
}

// Only where it is clear which end continues which.
void AddMerges(const End (&own)[2], const End (&other)[2], const ZavBody* body, ZavfynSideHashTable (&merged)[2]) {
  bool can[2][2];
  for (int i : {0, 1})
    for (int j : {0, 1}) can[i][j] = CanMerge(own[i], other[j], body);
  for (int i : {0, 1})
    for (int j : {0, 1}) {
      if (!can[i][j] || can[i][1 - j] || can[1 - i][j]) continue;
      merged[i].Insert(own[i].sides);
      merged[i].Insert(other[j].sides);
    }
}

void AddMergeGroup(const ZavfynSideHashTable& sides, std::vector<ZavfynSideHashTable>& groups) {
  if (sides.IsEmpty()) return;
  for (ZavfynSideHashTable& group : groups) {
    if (group.Intersection(sides).IsEmpty()) continue;
    group.Insert(sides);
    return;
  }
  groups.push_back(sides);
}

}  // namespace

std::vector<ZavfynSideHashTable> FindStartTargetMerges(ZavfynSweepableElementContext& context) {
  std::vector<std::pair<End, End>> ends;
  for (const ZavfynSweepableElement* element : context.GetSweepableElements())
    ends.emplace_back(EndOf(element->GetStartSides()), EndOf(element->GetTargetSides()));
  std::vector<ZavfynSideHashTable> groups;
  for (std::size_t i = 0; i < ends.size() && !context.IsInterrupted(false, -1); ++i) {
    ZavfynSideHashTable merged[2];
    for (std::size_t j = i + 1; j < ends.size(); ++j)
      AddMerges({ends[i].first, ends[i].second}, {ends[j].first, ends[j].second}, context.GetBody(), merged);
    if (!merged[0].Intersection(merged[1]).IsEmpty()) {
      merged[0].Insert(merged[1]);
      merged[1].RemoveAll();
    }
    for (const ZavfynSideHashTable& sides : merged) AddMergeGroup(sides, groups);
  }
  return groups;
}
