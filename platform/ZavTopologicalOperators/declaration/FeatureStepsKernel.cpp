/*
 * Applies two steps of a feature tree to the solid built so far: a cut along an extruded profile,
 * and the rounding of edges that are found by points near them. Each checks its input with Require
 * before the kernel works on it, and hands back a new shape while body is just read.
 */
#include "FeatureStepsKernel.h"

#include <BRepBuilderAPI_MakeWire.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Compound.hxx>
#include <algorithm>
#include <utility>

#include "BlendKernel.h"
#include "CombineKernel.h"
#include "FaceGraph.h"
#include "FeatureProfileKernel.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "ZavIPJexFeatureTree.h"
#include "ZavMathKernel.h"

inline namespace kernel {

TopoDS_Shape SplitBy(const TopoDS_Shape& body, const ZavIPJexDigitizationSplit& split) {
  ZavIPJexProfileSurface* surface = nullptr;
  split.GetSplitSurface(surface);
  ZavIPJexDigitizationExtrude* extrude = surface ? surface->GetAsDigitizationExtrude() : nullptr;
  Require(extrude, "it has no extruded surface");
  ZavMathVector direction;
  double first = 0, second = 0;
  extrude->GetDirection(direction), extrude->GetHeightLimits(first, second);
  constexpr double Beyond = 0.01;  // so that it reaches through the border of the solid
  BRepBuilderAPI_MakeWire border;
  TopTools_ListOfShape edges;
  for (const TopoDS_Edge& edge : ProfileEdgesOf(*extrude)) edges.Append(edge);
  Require(!edges.IsEmpty(), "it has no profile");
  border.Add(edges);
  const TopoDS_Shape skin = Extruded(border.Wire(), KernelDirection(direction), first + Beyond, second + Beyond);
  const SplitPieces pieces = SplitBySkin(body, skin);
  // With one side empty, keeping a side would give back either all that the skin should have
  // parted or none of it.
  Require(!pieces.below.empty() && !pieces.above.empty(), "its surface does not cut through");
  bool keepsRight = false;
  split.GetSideToKeep(keepsRight);
  TopoDS_Compound left;
  BRep_Builder().MakeCompound(left);
  // Pieces in apart stay whichever side is chosen, so the choice drops just one of below and
  // above.
  for (const auto* kept : {keepsRight ? &pieces.below : &pieces.above, &pieces.apart})
    for (const TopoDS_Shape& piece : *kept) BRep_Builder().Add(left, piece);
  return left;
}

TopoDS_Shape WithRounds(const TopoDS_Shape& body, const ZavIPJexDigitizationEdgeFillet& fillet) {
  const double radius = fillet.GetRadius();
  Require(AreFinite(radius) && radius > ZavResolution, "it has no radius");
  std::vector<std::vector<ZavMathPoint>> places;
  fillet.GetPlacesNearEdges(places);
  // Where simplifying yields nothing, body itself serves. The graph and Fillet must both work on
  // sharp, as the edges found belong to that shape.
  const KernelResult whole = OrNone([&] { return Simplify(body); });
  const TopoDS_Shape& sharp = whole.shape.IsNull() ? body : whole.shape;
  const FaceGraph graph(sharp);
  FilletRibbon ribbon{{}, radius};
  for (const auto& near : places) {
    // Starting at the tolerance makes farther edges fail instead of being taken as nearest. A
    // group of places gives one edge: at 0.5 and 0.2 of the tolerance, the second wins.
    double least = LengthTolerance;
    TopoDS_Edge nearest;
    for (const ZavMathPoint& each : near)
      for (const FaceGraph::Link& link : graph.Links())
        if (const gp_Pnt place = KernelPoint(each); !WideBoxOf(link.edge).IsOut(place))
          if (const double distance = ProjectOnEdge(link.edge, place).distance; distance < least)
            least = distance, nearest = link.edge;
    Require(!nearest.IsNull(), "there is no edge near its places");
    // Several groups may lead to the same edge, for instance when their edges are now parts of
    // one.
    AddOnce(ribbon.edges, nearest);
  }
  return Fillet(sharp, {ribbon}).shape;
}

}  // namespace kernel
