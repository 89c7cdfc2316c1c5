#include "GapGain.h"

#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <optional>

#include "CheckLimits.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double HALF_TURN = 2.8;  // nearly: beyond it neighbours may meet anywhere

using Neighbours = TopTools_IndexedDataMapOfShapeListOfShape;

bool IsSmooth(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  return faces.Extent() == 2 &&
         KindOfEdge(edge, TopoDS::Face(faces.First()), TopoDS::Face(faces.Last())) == EdgeKind::Smooth;
}

// The room between a rounded edge and its two sides, made longer until they meet. Nothing for a face that is no such
// round, as a bevel, which is smooth only where it goes on.
std::optional<double> RoomBehindRound(const TopoDS_Face& face, double area, const Neighbours& around,
                                      const TopTools_MapOfShape& removed) {
  std::vector<SurfacePoint> places;
  int smooth = 0;
  bool goesOn = true;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    const TopTools_ListOfShape& beside = around.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge)) continue;
    if (IsSmooth(edge, beside)) {
      smooth++;
      goesOn = goesOn && removed.Contains(beside.First()) && removed.Contains(beside.Last());
    }
    // Where the round goes on in a ring, its ends say nothing about its sides.
    if (beside.Extent() == 2 && OnSameSurface(TopoDS::Face(beside.First()), TopoDS::Face(beside.Last()))) continue;
    places.push_back(EvaluateFace(face, ParameterOn(face, edge, ParameterAt(edge, 0.5))));
  }
  if (smooth < 2 || (smooth == 2 && goesOn)) return {};
  double radius = 0, turn = 0;
  for (const SurfacePoint& place : places) {
    const double bend = std::max(std::abs(place.curvature[0]), std::abs(place.curvature[1]));
    if (bend < 1e-9) return {};
    radius = std::max(radius, 1 / bend);
    for (const SurfacePoint& other : places) turn = std::max(turn, place.normal.Angle(other.normal));
  }
  if (turn > HALF_TURN || turn < 1e-3) return {};
  return area * radius * (std::tan(turn / 2) - turn / 2) / turn;
}

// The half round end of a pad or a slot, between flat sides that stay: they can run on, but not go back. 1 where it
// bulges, -1 where it is hollow, 0 for any other face.
int EndBetweenSides(const TopoDS_Face& face, const Neighbours& around, const TopTools_MapOfShape& removed) {
  std::vector<std::pair<gp_Pnt, gp_Dir>> sides;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    const TopTools_ListOfShape& beside = around.FindFromKey(edge);
    if (BRep_Tool::Degenerated(edge) || !IsSmooth(edge, beside)) continue;
    const TopoDS_Face& side = TopoDS::Face(beside.First().IsSame(face) ? beside.Last() : beside.First());
    if (removed.Contains(side) || !IsFlat(side)) continue;
    const gp_Pnt point = MiddlePoint(edge);
    const gp_Dir normal = OutwardNormal(side, point);
    for (const auto& [other, opposite] : sides) {
      if (!normal.IsOpposite(opposite, SmoothAngle)) continue;
      const gp_Pnt2d inside = InnerParameter(face);
      const gp_Vec out(gp_Pnt((point.XYZ() + other.XYZ()) / 2), PointAt(face, inside));
      return out.Dot(gp_Vec(OutwardNormal(face, inside))) > 0 ? 1 : -1;
    }
    sides.emplace_back(point, normal);
  }
  return 0;
}

}  // namespace

bool GapGainIsPlausible(const std::vector<TopoDS_Face>& removed, const std::vector<TopoDS_Face>& gone,
                        const std::vector<TopoDS_Face>& come) {
  if (removed.empty()) return true;
  const gp_Pnt2d inside = InnerParameter(removed.front());
  const gp_Pln from(PointAt(removed.front(), inside), OutwardNormal(removed.front(), inside));
  const Gain gain = GainBetween(gone, come, from);

  Neighbours neighbours;
  for (const TopoDS_Face& face : gone) TopExp::MapShapesAndAncestors(face, TopAbs_EDGE, TopAbs_FACE, neighbours);
  TopTools_MapOfShape all;
  for (const TopoDS_Face& face : removed) all.Add(face);
  if (std::ranges::any_of(removed, [&](const TopoDS_Face& face) {
        return EndBetweenSides(face, neighbours, all) * gain.amount < -gain.uncertain;
      }))
    return false;
  Bnd_Box others;  // walls of pockets and the like: there is no more room than around them all
  double room = 0, width = 0;
  for (const TopoDS_Face& face : removed) {
    const double area = ShareOf(face, from).area;
    if (const std::optional<double> behind = RoomBehindRound(face, area, neighbours, all)) {
      room += *behind;
      continue;
    }
    const Bnd_Box box = BoxOf(face);
    others.Add(box);
    width = std::max(width, area / std::sqrt(box.SquareExtent()));
  }
  if (!others.IsVoid()) {
    others.Enlarge(width);
    const gp_XYZ extent = others.CornerMax().XYZ() - others.CornerMin().XYZ();
    room += extent.X() * extent.Y() * extent.Z();
  }
  return std::abs(gain.amount) < gain.uncertain + CheckLimits::Generous * room;
}

}  // namespace kernel
