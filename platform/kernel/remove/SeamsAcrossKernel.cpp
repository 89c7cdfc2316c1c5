/*
 * Carries seams of cylinders and cones on across a gap. Where two halves of one surface meet in a
 * seam that ends at the gap, other faces of that surface around the gap are split at the same
 * angle. Neighbours and seams are collected once from the given solid; the splits then follow one
 * another, each on the result of the last, and without any the solid comes back as it was.
 */
#include "SeamsAcrossKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRep_Tool.hxx>
#include <ShapeUpgrade_FaceDivide.hxx>
#include <ShapeUpgrade_ShapeDivide.hxx>
#include <ShapeUpgrade_SplitSurface.hxx>
#include <TopExp.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <numbers>
#include <optional>
#include <set>

#include "DivideClosedKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

class SplitAt : public ShapeUpgrade_SplitSurface {
 public:
  explicit SplitAt(double turn) : _Turn(turn) {}
  // The sequence already holds the first and last bounds, so the new value goes between them and
  // the order stays rising: 0 and 3 with a turn of 1 become 0, 1, 3.
  void Compute(const Standard_Boolean) override { myUSplitValues->InsertBefore(2, _Turn); }

 private:
  const double _Turn;
};

// Leaves all faces but one as they are.
class DivideOne : public ShapeUpgrade_FaceDivide {
 public:
  explicit DivideOne(const TopoDS_Face& face) : _Only(face) {}
  // The divider offers each face of the solid in turn; false means that this one was not changed.
  // IsSame ignores orientation.
  Standard_Boolean Perform() override { return myFace.IsSame(_Only) && ShapeUpgrade_FaceDivide::Perform(); }

 private:
  const TopoDS_Face _Only;
};

KernelResult DividedAt(const TopoDS_Shape& solid, const TopoDS_Face& face, double turn) {
  const Handle(DivideOne) tool = new DivideOne(face);
  tool->SetSplitSurfaceTool(new SplitAt(turn));
  ShapeUpgrade_ShapeDivide divider(solid);
  divider.SetSplitFaceTool(tool);
  return DivideBy(divider, solid);
}

bool IsRound(const TopoDS_Face& face) {
  const GeomAbs_SurfaceType type = BRepAdaptor_Surface(face, false).GetType();
  return type == GeomAbs_Cylinder || type == GeomAbs_Cone;
}

// How far round its surface a face meets the plane through the axis in which a point lies; nothing when it does not.
std::optional<double> TurnInside(const TopoDS_Face& face, const gp_Pnt& point) {
  constexpr double NARROW = 1e-4;  // a strip of less is none
  const FaceRange range(face);
  // The angle is first brought down to the start of the range or below, then up into the first
  // turn from there: for a face from 3 to 6, a point at -2 becomes 4.28 and lies inside.
  double turn = ProjectOnSurface(face, point).parameter.X();
  while (turn > range.u1) turn -= 2 * std::numbers::pi;
  while (turn < range.u1) turn += 2 * std::numbers::pi;
  if (turn < range.u1 + NARROW || turn > range.u2 - NARROW) return {};
  return turn;
}

}  // namespace

KernelResult WithSeamsAcross(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& gap) {
  KernelResult result;
  result.shape = solid;
  const FaceGraph graph(solid);
  std::set<int> around, seams;
  TopTools_MapOfShape corners;
  for (const TopoDS_Face& face : gap) {
    TopExp::MapShapes(face, corners);
    for (const int link : graph.LinksOf(graph.FindFace(face))) around.insert(graph.Across(link, graph.FindFace(face)));
  }
  for (const TopoDS_Face& face : gap) around.erase(graph.FindFace(face));
  around.erase(-1);
  std::erase_if(around, [&](int face) { return !IsRound(graph.Face(face)); });
  for (const int half : around)
    for (const int link : graph.LinksOf(half))
      if (const int other = graph.Across(link, half); other > half && around.contains(other)) seams.insert(link);

  for (const int link : seams) {
    const FaceGraph::Link& seam = graph.Links()[link];
    const TopoDS_Face& half = graph.Face(seam.first);
    const TopoDS_Vertex ends[] = {TopExp::FirstVertex(seam.edge), TopExp::LastVertex(seam.edge)};
    // Exactly one end must touch the gap: a seam with both ends there, or none, does not lead away
    // from it.
    if (corners.Contains(ends[0]) == corners.Contains(ends[1]) || !OnSameSurface(half, graph.Face(seam.second)))
      continue;
    for (const int beyond : around) {
      if (beyond == seam.first || beyond == seam.second || !OnSameSurface(half, graph.Face(beyond))) continue;
      // An earlier seam may have split this face already, so its present pieces are tried. A piece
      // that already ends at this angle is left alone by the margin in TurnInside.
      for (const TopoDS_Face& piece : ImagesOf(std::vector{graph.Face(beyond)}, *result.history))
        if (const auto turn = TurnInside(piece, BRep_Tool::Pnt(ends[0])))
          result.Then(DividedAt(result.shape, piece, *turn));
    }
  }
  return result;
}

}  // namespace kernel
