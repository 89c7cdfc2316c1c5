// Cuts that stand square on faces, along edges that are there already.

#include <numbers>

#include "CuttingMethods.h"
#include "TopologicalBasic.h"
#include "ZavBodyChecker.h"
#include "ZavJexTopoUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynSweepableElementContext.h"

using Utilities = ZavRiloShapeUtilities;
using TopoUtilities = ZavJexTopoUtilities;
using std::numbers::pi;

// Every connected chain makes a cutter of its own, which has to end on the walls of the band that it begins at. A
// second one may go beside it.
ZavBody* CuttingMethods::StandAlong(const Element& element, const Edges& edges, const Faces& standsOn, double besides) {
  std::vector<Edges> chains;
  Utilities::GetGroupsOfConnexEdges(edges, chains);
  ZavListPtrZavBody cutters;
  for (const Edges& chain : chains) {
    ZavBody* skin = _Maker.StandOn(standsOn, chain);
    // A chain that gives no skin is passed over; the others still make their cutters.
    if (!skin) continue;
    ZavListPtrZavVertex vertices;
    Utilities::GetVerticesFromEdges(chain, vertices);
    Faces walls;
    for (ZavFace* wall : element.GetRibbonFaces()) {
      ZavListPtrZavVertex ofWall;
      Utilities::GetVerticesFromFace(wall, ofWall);
      // One common vertex is enough, so a wall that only touches the tip of a chain counts as
      // well.
      if (Utilities::HaveCommonElements(ofWall, vertices)) walls.Append(wall);
    }
    Faces faces;
    // Both the second attempt and the slice beside the cutter start from these faces of the skin,
    // not from the finished cutter.
    skin->GetAllFaces(faces);
    ZavBody* cutter = _Maker.Finish(skin, walls);
    if (!cutter) cutter = _Maker.Finish(_Maker.GoOn(faces), walls);  // it has to go on sideways
    if (cutter && ZavBodyChecker::IsValid(cutter)) cutters.Append(cutter);
    // The slice lies on the side of the skin where the centre of the element is. It is attempted
    // even if the cutter itself failed or was not valid.
    if (besides > 0) cutters.Append(MakeSliceTowards(element, faces, *skin, besides));
  }
  return _Maker.Unite(cutters);
}

// --- What neighbours have drawn on the volume -------------------------------------------------------------------

ZavBody* CuttingMethods::CutFromDrawing(const Element& element) {
  Faces print;
  Edges edges = GetPrintedEdges(element, print);
  // The wall is tried only if neither end has printed faces. If there is a print but its edges all
  // lie on the borders of the ends, there is no cut.
  if (edges.IsEmpty() && print.IsEmpty()) edges = GetOppositeSidesOfWall(element, print);
  return edges.IsEmpty() ? nullptr : StandAlong(element, edges, print);
}

// Around what a neighbour has printed on an end. Of two ends the one with fewer printed faces counts, or else with the
// smaller ones.
CuttingMethods::Edges CuttingMethods::GetPrintedEdges(const Element& element, Faces& print) const {
  const Faces atStart = element.GetStartInterfaceIssueFaces(Element::InterfaceIssue),
              atTarget = element.GetTargetInterfaceIssueFaces(Element::InterfaceIssue);
  const auto areaOf = [](const Faces& faces) {
    double area = 0;
    for (const ZavFace* face : faces) area += face->GetArea();
    return area;
  };
  // With 3 printed faces at the start and 2 at the target, the target counts. With 2 at both, the
  // target counts only if its area is smaller by more than the tolerance, so a tie goes to the
  // start.
  const bool isTarget =
      !atTarget.IsEmpty() &&
      (atStart.IsEmpty() || atTarget.Size() < atStart.Size() ||
       (atTarget.Size() == atStart.Size() && ZavGetDefaultTolerance().IsGreater(areaOf(atStart), areaOf(atTarget))));
  print = isTarget ? atTarget : atStart;
  Edges edges;
  TopoUtilities::GetBorderEdges(print, edges);
  for (const End end : {Start, Target}) {
    Edges borders;
    TopoUtilities::GetBorderEdges(GetEnd(element, end), borders);
    // Edges on the border of either end are already there as outlines; what remains runs inside an
    // end.
    edges.Remove(borders);
  }
  return edges;
}

// The two sides of the largest printed wall that run across the sweep, where something meets them.
CuttingMethods::Edges CuttingMethods::GetOppositeSidesOfWall(const Element& element, Faces& wall) const {
  const Faces printed = element.GetRibbonInterfaceIssueFaces(Element::GridPatternLack);
  if (printed.IsEmpty()) return {};
  ZavFace* largest = *std::max_element(printed.begin(), printed.end(), [](const ZavFace* a, const ZavFace* b) {
    return ZavGetDefaultTolerance().IsGreater(b->GetArea(), a->GetArea());
  });
  const std::vector<Edges> sides = ZavfynAPUtilities::GetSidesOfFace(largest);
  // Opposite sides are found by counting two further, which needs exactly four sides around a
  // single loop. Otherwise the wall stays unset and no edges come back.
  if (sides.size() != 4 || largest->GetNbLoops() != 1) return {};
  wall = {largest};
  const ZavMathVector along = element.GetAxis().GetThirdDirection();
  int across = 0;
  // Larger than any possible deviation, which is a quarter turn at most, so the first side is
  // taken to begin with.
  double best = pi;
  for (int side = 0; side < 4; ++side) {
    ZavMathVector direction;
    for (const ZavEdge* edge : sides[side]) {
      const ZavMathVector chord = edge->GetEndVertex()->GetPoint() - edge->GetStartVertex()->GetPoint();
      // A side may consist of several edges. Chords that run against the loop are turned round, so
      // that the sum gives the direction of the whole side instead of cancelling out.
      direction += edge->GetOrientationOn(largest) == -1 ? -chord : chord;
    }
    // How far the side is from square to the sweep: 85 and 95 degrees both give 5, while 10
    // degrees gives 80. On a rectangular wall opposite sides tie, and the slack keeps the earlier
    // one.
    const double off = std::abs(direction.GetAngleTo(along) - pi / 2);
    if (off < best - ZavGetDefaultTolerance().GetEpsilonAngle()) best = off, across = side;
  }
  Edges edges;
  // If side 3 is the best, the opposite one is (3 + 2) % 4 = 1.
  for (const int side : {across, (across + 2) % 4})
    for (ZavEdge* edge : sides[side]) {
      Faces around;
      _Partition.GetBnddFaces(edge, around);
      // The partition is asked here, not the volume, because neighbouring pieces meet the wall
      // only there. An edge with more than two faces counts even if it is smooth.
      if (around.Size() > 2 ||
          TopologicalBasic::GetGlobalSharpness(edge, &_Partition).GetKind() == ZavTopSharpness::Sharp)
        edges.Append(edge);
    }
  return edges;
}

// --- Fillets ----------------------------------------------------------------------------------------------------

ZavBody* CuttingMethods::CutAlongFillets(const Element& element, bool onlyConcave, double besides) {
  Faces ends = element.GetStartFaces(), fillets;
  ends.AppendIfAbsent(element.GetTargetFaces());
  Utilities::GetFaces(onlyConcave ? element.GetConcaveContactCells() : element.GetContactCells(), fillets);
  Edges edges;
  Utilities::GetCommonEdges(ends, fillets, edges);
  // Fillet faces of the band count whatever onlyConcave says, provided that an end runs into them
  // smoothly.
  TopoUtilities::GetCommonSmoothEdges(ends, element.GetFilletRibbonFaces(), &_Volume, edges);
  return edges.IsEmpty() ? nullptr : StandAlong(element, edges, ends, besides);
}

ZavBody* CuttingMethods::CutAlongNeighbourFillets(const Element& element) {
  Faces fillets;
  Utilities::GetFaces(element.GetConcaveContactCells(), fillets);
  Edges ofFillets, ofBand;
  TopoUtilities::GetBorderEdges(fillets, ofFillets);
  TopoUtilities::GetBorderEdges(element.GetRibbonFaces(), ofBand);
  // The cutter stands on the band here, not on the ends, so it starts at the seam between band and
  // fillet.
  const Edges edges = ofFillets.Intersection(ofBand);
  return edges.IsEmpty() ? nullptr : StandAlong(element, edges, element.GetRibbonFaces());
}

// --- Borders of the ends ----------------------------------------------------------------------------------------

// Where an end runs on smoothly, meets something at an inner corner, or bends off by 45 to 80 degrees.
ZavBody* CuttingMethods::CutAtBorders(const Element& element) {
  constexpr double Least = pi / 4, Most = 4 * pi / 9;
  Edges ofBand, edges;
  TopoUtilities::GetBorderEdges(element.GetRibbonFaces(), ofBand);
  Faces ends = element.GetStartFaces();
  ends.AppendIfAbsent(element.GetTargetFaces());
  for (const End end : {Start, Target}) {
    Edges borders;
    TopoUtilities::GetBorderEdges(GetEnd(element, end), borders);
    // Edges shared with the band are left out, as they are the element's own outline and not a
    // place where the end goes on.
    for (ZavEdge* edge : borders.Difference(ofBand)) {
      Faces around;
      _Volume.GetBnddFaces(edge, around);
      // The bend is measured between the first and the second face, so there must be exactly two.
      if (around.Size() != 2) continue;
      const ZavTopSharpness meeting = TopologicalBasic::GetGlobalSharpness(edge, &_Volume);
      double bend = 0;
      TopologicalBasic::GetAngle(edge, around[1], around[2], edge->GetLimits().GetMiddle(), bend);
      const double slack = ZavGetDefaultTolerance().GetEpsilonAngle();
      // The slack leaves out the limits themselves: a bend of 60 degrees counts, one of exactly 45
      // does not. An edge between the two ends is seen twice but must be added once.
      if (meeting.IsSmooth() || meeting.GetConvexity() == -1 || (bend > Least + slack && bend < Most - slack))
        edges.AppendIfAbsent(edge);
    }
  }
  return edges.IsEmpty() ? nullptr : StandAlong(element, edges, ends);
}
