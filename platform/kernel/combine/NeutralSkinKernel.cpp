#include "NeutralSkinKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <TopoDS_Compound.hxx>

#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "KernelBasics.h"
#include "RuledSkinKernel.h"
#include "ShapeQueriesKernel.h"
#include "WiresKernel.h"

inline namespace kernel {

namespace {

// Whether the lines that run along a wall are those on which v is the same; else u is.
bool RunsAlongU(const TopoDS_Face& face, const gp_Pnt2d& at, const gp_Dir& pull) {
  const SurfaceDerivatives slopes = FirstDerivatives(face, at);
  const auto steepness = [&](const gp_Vec& slope) {
    return slope.Magnitude() < 1e-12 ? 0 : std::abs(slope.Normalized().Dot(pull));
  };
  return steepness(slopes.u) < steepness(slopes.v);
}

// Half way between foot and head of a side, in its middle.
gp_Pnt2d HalfWayUp(const TopoDS_Face& face, const gp_Dir& pull) {
  const FaceRange range(face);
  const BRepTopAdaptor_FClass2d border(face, 1e-9);
  gp_Pnt2d inside = range.At(0.5, 0.5);
  if (border.Perform(inside, false) != TopAbs_IN) inside = InnerParameter(face);
  const int up = RunsAlongU(face, inside, pull) ? 2 : 1;
  double ends[2] = {up == 1 ? range.u1 : range.v1, up == 1 ? range.u2 : range.v2};
  for (double& end : ends)
    for (double in = inside.Coord(up); std::abs(end - in) > 1e-9;) {
      gp_Pnt2d at = inside;
      at.SetCoord(up, (in + end) / 2);
      (border.Perform(at, false) == TopAbs_IN ? in : end) = at.Coord(up);
    }
  inside.SetCoord(up, (ends[0] + ends[1]) / 2);
  return inside;
}

// The line of the surface that runs along the wall through a place of the face, from one end of the face to the other.
TopoDS_Edge LineAlong(const TopoDS_Face& face, const gp_Pnt2d& through, const gp_Dir& pull) {
  const bool alongU = RunsAlongU(face, through, pull);
  const FaceRange range(face);
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  const Handle(Geom_Curve) line = alongU ? surface->VIso(through.Y()) : surface->UIso(through.X());
  return BRepBuilderAPI_MakeEdge(line, alongU ? range.u1 : range.v1, alongU ? range.u2 : range.v2);
}

// On a side of several faces, the line goes on from each to the next where it leaves it.
TopoDS_Wire LineAlong(const std::vector<TopoDS_Face>& side, const gp_Dir& pull) {
  const FaceGraph graph(CompoundOf(side));
  const auto largest = std::max_element(side.begin(), side.end(), [](const auto& a, const auto& b) {
    return MeasureArea(a).amount < MeasureArea(b).amount;
  });
  std::vector<TopoDS_Shape> lines(graph.NbFaces());
  std::vector<int> reached{graph.FindFace(*largest)};
  lines[reached[0]] = LineAlong(*largest, HalfWayUp(*largest, pull), pull);
  for (size_t i = 0; i < reached.size(); i++)
    for (const int link : graph.LinksOf(reached[i])) {
      const int next = graph.Across(link, reached[i]);
      if (next < 0 || !lines[next].IsNull()) continue;
      const gp_Pnt at = NearestPoints(lines[reached[i]], graph.Links()[link].edge).onSecond;
      lines[next] = LineAlong(graph.Face(next), ProjectOnSurface(graph.Face(next), at).parameter, pull);
      reached.push_back(next);
    }
  std::erase_if(lines, [](const TopoDS_Shape& line) { return line.IsNull(); });
  return TopoDS::Wire(JoinWires(lines, LengthTolerance).shape);
}

}  // namespace

KernelResult NeutralSkin(const std::vector<TopoDS_Face>& side, const std::vector<TopoDS_Face>& otherSide,
                         const gp_Dir& pull) {
  if (side.empty() || otherSide.empty()) throw KernelFailure("the wall has no two sides");
  return SkinBetween(LineAlong(side, pull), LineAlong(otherSide, pull));
}

}  // namespace kernel
