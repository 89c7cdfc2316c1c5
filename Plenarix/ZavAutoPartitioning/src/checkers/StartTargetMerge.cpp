/*
 * Finds start and target ends of different elements that could be merged into one, and returns
 * them as groups of sides. Ends are numbered first, so that the pairwise comparison of elements
 * works on small integers and can reuse earlier answers. Two ends fit when they share border edges
 * that are slightly convex on the body, and a merge is taken up only if the match is unambiguous.
 * The results of each element are then joined with groups that already hold one of their sides.
 */
#include "StartTargetMerge.h"

#include <array>
#include <map>

#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSweepableElementContext.h"

namespace {

using Sides = ZavfynSweepableElementSide::Sides;

bool IsUnclear(const Sides& sides) {
  return std::any_of(sides.begin(), sides.end(), [](const auto* side) { return !side->HasValidNeighbourhood(); });
}

// Many elements run to the same end, so each is looked at once.
class Ends {
 public:
  explicit Ends(const ZavBody* body) : _Body(body) {}

  // The number is the position in _Sides, and _Borders must grow in step with it.
  int NumberOf(const Sides& sides) {
    const auto known = std::find(_Sides.begin(), _Sides.end(), sides);
    if (known != _Sides.end()) return static_cast<int>(known - _Sides.begin());
    _Sides.push_back(sides);
    _Borders.emplace_back();  // without any it meets nothing
    // Ends whose sides all have a valid neighbourhood keep an empty border and so are never
    // merged.
    if (IsUnclear(sides))
      ZavRiloShapeUtilities::GetBorders(ZavfynSweepableElementSide::GetFaces(sides), _Borders.back());
    return static_cast<int>(_Sides.size()) - 1;
  }
  const Sides& SidesOf(int end) const { return _Sides[end]; }

  bool CanMerge(int a, int b) {
    // The smaller number goes first, so (5, 2) finds the answer stored for (2, 5). The entry
    // starts as false and is worked out once.
    const auto [known, isNew] = _CanMerge.emplace(std::minmax(a, b), false);
    if (isNew && !_Borders[a].IsEmpty() && !_Borders[b].IsEmpty()) {
      const ZavListPtrZavEdge common = _Borders[a].Intersection(_Borders[b]);
      known->second = !common.IsEmpty() && ZavfynAPUtilities::AreSlightlyConvex(common, _Body);
    }
    return known->second;
  }

 private:
  const ZavBody* _Body;
  std::vector<Sides> _Sides;
  std::vector<ZavListPtrZavEdge> _Borders;
  std::map<std::pair<int, int>, bool> _CanMerge;
};

// Only where it is clear which end continues which.
void AddMerges(const std::array<int, 2>& own, const std::array<int, 2>& other, Ends& ends,
               ZavfynSideHashTable (&merged)[2]) {
  bool can[2][2];
  for (int i : {0, 1})
    for (int j : {0, 1}) can[i][j] = ends.CanMerge(own[i], other[j]);
  for (int i : {0, 1})
    for (int j : {0, 1}) {
      // If the start could merge with both ends of the other element, can[0][0] and can[0][1] are
      // both true and neither is used. The same holds when both own ends fit one end of the other.
      if (!can[i][j] || can[i][1 - j] || can[1 - i][j]) continue;
      merged[i].Insert(ends.SidesOf(own[i]));
      merged[i].Insert(ends.SidesOf(other[j]));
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
  Ends ends(context.GetBody());
  // Index 0 is the start and index 1 the target, in step with merged below.
  std::vector<std::array<int, 2>> ofElements;
  for (const ZavfynSweepableElement* element : context.GetSweepableElements())
    ofElements.push_back({ends.NumberOf(element->GetStartSides()), ends.NumberOf(element->GetTargetSides())});
  std::vector<ZavfynSideHashTable> groups;
  // An interruption ends the search early, and the groups found so far are still returned.
  for (std::size_t i = 0; i < ofElements.size() && !context.IsInterrupted(false, -1); ++i) {
    ZavfynSideHashTable merged[2];
    // Starting at i + 1 compares every pair of elements once.
    for (std::size_t j = i + 1; j < ofElements.size(); ++j) AddMerges(ofElements[i], ofElements[j], ends, merged);
    // A side on both lists ties them together, so they go on as one. The emptied second list is
    // skipped by AddMergeGroup.
    if (!merged[0].Intersection(merged[1]).IsEmpty()) {
      merged[0].Insert(merged[1]);
      merged[1].RemoveAll();
    }
    for (const ZavfynSideHashTable& sides : merged) AddMergeGroup(sides, groups);
  }
  return groups;
}
