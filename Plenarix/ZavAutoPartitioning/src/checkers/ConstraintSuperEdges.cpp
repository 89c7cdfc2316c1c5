/*
 * Builds the super edges that constrain a sweepable body and finds the shortest of them. They come
 * first from edges shared by two sides of the first sweep direction, then from the borders of the
 * interfaces with neighbouring bodies. That order matters, since interface borders drop edges that
 * are already part of a super edge and may split the super edges found so far. The search for the
 * shortest runs on the finished list and can leave out ignored edges.
 */
#include "ConstraintSuperEdges.h"

#include <map>

#include "ZavMathConstants.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTolerance.h"

using Utilities = ZavRiloShapeUtilities;

namespace {

class Constraints {
 public:
  // An edge belongs to the first two sides that it bounds.
  void AddBordersOfSides(const ZavfynAPSweepableBody& body) {
    // Without a direction there are no sides to compare, and the list access below would have
    // nothing to return.
    if (!body.HasSweepDirection()) return;
    // Marks an edge that already has its pair. An edge of sides 2, 5 and 7 is stored as 2, goes
    // into {2, 5} and becomes -1, so side 7 adds nothing. Numbers start at 1 because 0 means not
    // met yet.
    constexpr int Done = -1;
    ZavHoxHashTableWithAssoc<ZavEdge, int> firstSides;
    std::map<std::pair<int, int>, ZavListPtrZavEdge> between;
    int number = 0;
    for (const ZavListPtrZavFace& side : body.GetSweepDirections()[1]->GetAllSides()) {
      ++number;
      ZavListPtrZavEdge borders;
      Utilities::GetBorders(side, borders);
      for (ZavEdge* edge : borders) {
        int& first = firstSides[edge];
        if (first > 0) between[{first, number}].Append(edge);
        first = first == 0 ? number : Done;
      }
    }
    // Two sides may touch in several separate places, and every connected group becomes a super
    // edge of its own.
    for (const auto& [sides, edges] : between) {
      std::vector<ZavListPtrZavEdge> groups;
      Utilities::GetGroupsOfConnexEdges(edges, groups);
      for (const ZavListPtrZavEdge& group : groups) superEdges.emplace_back(group);
    }
  }

  void AddBordersOfInterface(const ZavfynAPSweepableBody& body, const ZavfynAPSweepableBody& neighbour) {
    ZavListPtrZavEdge borders;
    Utilities::GetBorders(body.GetInterfaceFacesWith(&neighbour), borders);
    // Covers the sides as well as neighbours handled earlier, so an edge does not enter twice.
    for (const ZavfynAPSuperEdge& known : superEdges) borders.Remove(known.GetEdges());
    std::vector<ZavListPtrZavEdge> groups;
    Utilities::GetGroupsOfConnexEdges(borders, groups);
    for (const ZavListPtrZavEdge& group : groups) AddWire(group, neighbour);
  }

  std::vector<ZavfynAPSuperEdge> superEdges;

 private:
  void AddWire(const ZavListPtrZavEdge& edges, const ZavfynAPSweepableBody& neighbour) {
    ZavListPtrZavEdge ordered;
    ZavVertex *first = nullptr, *last = nullptr;
    Utilities::OrderPseudoWireEdges(edges, ordered, &first, &last);
    // A wire may end in the middle of an earlier curve, which then has to end there too. Null ends
    // are ignored.
    SplitAt(first), SplitAt(last);
    ZavVertex* at = first ? first : StartOfLoop(ordered);
    ZavListPtrZavEdge chain;
    for (ZavEdge* edge : ordered) {
      chain.Append(edge);
      at = at == edge->GetStartVertex() ? edge->GetEndVertex() : edge->GetStartVertex();
      // SplitAt stands first because it must run at every vertex: it also cuts the older curve
      // there.
      const bool isCut = SplitAt(at) || neighbour.CountFirstDirectionSidesAtVertex(at) > 2;
      // The last edge closes the chain even without a cut, so no edges are left over.
      if (!isCut && edge != ordered[ordered.Size()]) continue;
      superEdges.emplace_back(chain);
      chain.RemoveAll();
    }
  }

  static ZavVertex* StartOfLoop(const ZavListPtrZavEdge& ordered) {
    ZavVertex *start = ordered[1]->GetStartVertex(), *end = ordered[1]->GetEndVertex();
    // A single edge is compared with itself, which gives its start vertex.
    const ZavEdge* next = ordered[ordered.Size() > 1 ? 2 : 1];
    return end == next->GetStartVertex() || end == next->GetEndVertex() ? start : end;
  }

  // True when the vertex lies inside a curve, which then ends there.
  bool SplitAt(ZavVertex* vertex) {
    for (std::size_t i = 0; vertex && i < superEdges.size(); ++i) {
      if (!superEdges[i].GetInnerVertices().Contains(vertex)) continue;
      ZavfynAPSuperEdge before, after;
      if (superEdges[i].SplitAtVertex(vertex, before, after)) {
        superEdges[i] = before;
        superEdges.push_back(after);
      }
      return true;
    }
    return false;
  }
};

}  // namespace

std::vector<ZavfynAPSuperEdge> ComputeConstraintSuperEdges(const ZavfynAPSweepableBody& body) {
  Constraints constraints;
  constraints.AddBordersOfSides(body);
  for (const ZavfynAPSweepableBody* neighbour : body.GetNeighbourSweepableBodies())
    constraints.AddBordersOfInterface(body, *neighbour);
  return constraints.superEdges;
}

double FindSmallestConstraintSuperEdge(const std::vector<ZavfynAPSuperEdge>& superEdges,
                                       const ZavEdgeHashTable& ignored, ZavfynAPSuperEdge& smallest) {
  double least = ZavMathInfinite;
  for (const ZavfynAPSuperEdge& superEdge : superEdges) {
    if (superEdge.IsContainedIn(ignored)) continue;
    const double length = superEdge.GetLength();
    // Within the tolerance a slightly longer one may replace the smallest, but least itself never
    // grows, so small differences cannot add up. If nothing qualifies, the result is
    // ZavMathInfinite and smallest stays untouched.
    if (length > least && !ZavGetDefaultTolerance().IsEqual(length, least)) continue;  // the last of equal ones counts
    least = std::min(length, least);
    smallest = superEdge;
  }
  return least;
}
