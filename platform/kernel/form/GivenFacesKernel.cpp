#include "GivenFacesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Plane.hxx>
#include <Geom_Surface.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "FaceGraph.h"

inline namespace kernel {

namespace {

constexpr double Same = 1e-6;  // mm, and surface parameters

constexpr std::array Shares{0., 0.3, 0.7, 1.};  // of an edge, by which it is told from others

struct Run {
  explicit Run(const TopoDS_Edge& edge) : edge(edge) {
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    for (size_t i = 0; i < Shares.size() && !curve.IsNull(); i++)
      points[i] = curve->Value(first + Shares[i] * (last - first));
  }
  bool IsSame(const Run& other) const { return std::ranges::equal(points, other.points, AreClose); }
  Run Reversed() const {
    Run other = *this;
    other.edge.Reverse();
    std::ranges::reverse(other.points);
    return other;
  }
  static bool AreClose(const gp_Pnt& a, const gp_Pnt& b) { return a.Distance(b) < Same; }

  TopoDS_Edge edge;
  std::array<gp_Pnt, Shares.size()> points;
};

// An edge, forward, with the given one that runs the same way in its place.
using Pairs = std::vector<std::pair<TopoDS_Edge, TopoDS_Edge>>;

std::vector<Run> RunsOf(const TopoDS_Face& face) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(face, TopAbs_EDGE, edges);
  std::vector<Run> runs;
  for (int i = 1; i <= edges.Extent(); i++) runs.emplace_back(TopoDS::Edge(edges(i).Oriented(TopAbs_FORWARD)));
  return runs;
}

// None unless both faces have the same border.
Pairs PairsOf(const TopoDS_Face& face, const TopoDS_Face& given) {
  std::multimap<double, Run> places;
  for (const Run& run : RunsOf(given))
    for (const Run& way : {run, run.Reversed()}) places.emplace(way.points[1].X(), way);
  const std::vector<Run> runs = RunsOf(face);
  if (2 * runs.size() != places.size()) return {};
  Pairs pairs;
  for (const Run& run : runs) {
    auto found = places.lower_bound(run.points[1].X() - Same);
    while (found != places.end() && found->first < run.points[1].X() + Same && !found->second.IsSame(run)) ++found;
    if (found == places.end() || !found->second.IsSame(run)) return {};
    pairs.emplace_back(run.edge, found->second.edge);
  }
  return pairs;
}

// The surface on which a given edge already runs as the one that it replaces does on a face. Null when there is none.
Handle(Geom_Surface) SurfaceOf(const TopoDS_Edge& own, const TopoDS_Edge& edge, const TopoDS_Face& face) {
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  if (image.IsNull()) return {};
  const auto isSame = [&](const BRep_GCurve& known) {
    return known.Surface()->DynamicType() == surface->DynamicType() && std::ranges::all_of(Shares, [&](double share) {
             const gp_Pnt2d here = image->Value(first + share * (last - first)), beside = here.XY() + gp_XY(0.1, 0.1);
             const double there = own.Orientation() == TopAbs_FORWARD ? share : 1 - share;
             return known.PCurve()->Value(known.First() + there * (known.Last() - known.First())).Distance(here) <
                        Same &&
                    Run::AreClose(known.Surface()->Value(beside.X(), beside.Y()),
                                  surface->Value(beside.X(), beside.Y()));
           });
  };
  const auto& inner = static_cast<const BRep_TEdge&>(*own.TShape());
  for (BRep_ListIteratorOfListOfCurveRepresentation it(inner.Curves()); it.More(); it.Next())
    if (it.Value()->IsCurveOnSurface() && it.Value()->Location().IsIdentity() &&
        isSame(static_cast<const BRep_GCurve&>(*it.Value())))
      return it.Value()->Surface();
  return {};
}

// The same face on a surface that is the same, too.
void PutOn(const TopoDS_Face& itself, const Handle(Geom_Surface) & surface) {
  const TopoDS_Face face = TopoDS::Face(itself.Oriented(TopAbs_FORWARD));  // else both sides of a seam are swapped
  const BRep_Builder builder;
  const TopLoc_Location here;
  for (const Run& run : RunsOf(face)) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(run.edge, face, first, last);
    const double tolerance = BRep_Tool::Tolerance(run.edge);
    if (BRep_Tool::IsClosed(run.edge, face))
      builder.UpdateEdge(run.edge, image,
                         BRep_Tool::CurveOnSurface(TopoDS::Edge(run.edge.Reversed()), face, first, last), surface, here,
                         tolerance);
    else
      builder.UpdateEdge(run.edge, image, surface, here, tolerance);
    builder.Range(run.edge, surface, here, first, last);
  }
  builder.UpdateFace(face, surface, here, BRep_Tool::Tolerance(face));
}

bool IsPlane(const TopoDS_Face& face) {
  return BRep_Tool::Surface(face)->DynamicType() == STANDARD_TYPE(Geom_Plane);
}

class Exchange {
 public:
  explicit Exchange(const TopoDS_Shape& solid) : _Solid(solid), _Graph(solid) {
    for (int face = 0; face < _Graph.NbFaces(); face++)
      if (IsPlane(_Graph.Face(face))) _Flat.emplace(BRep_Tool::Surface(_Graph.Face(face)).get(), face);
  }

  // Faces keep their planes, whatever else is made anew.
  void Take(const TopoDS_Face& given) {
    const auto [begin, end] = _Flat.equal_range(BRep_Tool::Surface(given).get());
    for (auto each = begin; each != end; ++each) {
      const TopoDS_Face& face = _Graph.Face(each->second);
      const Pairs pairs = PairsOf(face, given);
      if (pairs.empty() || !LetNeighboursFollow(each->second, pairs)) continue;
      for (const auto& [edge, own] : pairs) {
        for (const auto end : {&TopExp::FirstVertex, &TopExp::LastVertex}) Replace(end(edge, true), end(own, true));
        _Exchanged.Replace(edge, own);
      }
      return Replace(face, given);
    }
  }
  TopoDS_Shape Result() { return _Exchanged.Apply(_Solid); }

 private:
  void Replace(const TopoDS_Shape& old, const TopoDS_Shape& next) {
    if (!old.IsSame(next)) _Exchanged.Replace(old.Oriented(TopAbs_FORWARD), next.Oriented(TopAbs_FORWARD));
  }

  // Round neighbours need the edges' images: those that the given edges have lie on other surfaces, which are the same.
  bool LetNeighboursFollow(int face, const Pairs& pairs) const {
    std::vector<std::pair<TopoDS_Face, Handle(Geom_Surface)>> moves;
    for (const auto& [edge, own] : pairs) {
      const int beside = _Graph.Across(_Graph.FindLink(edge), face);
      if (beside < 0) return false;
      if (IsPlane(_Graph.Face(beside))) continue;
      const Handle(Geom_Surface) surface = SurfaceOf(own, edge, _Graph.Face(beside));
      if (surface.IsNull()) return false;
      if (surface != BRep_Tool::Surface(_Graph.Face(beside))) moves.emplace_back(_Graph.Face(beside), surface);
    }
    for (const auto& [neighbour, surface] : moves)
      if (surface != BRep_Tool::Surface(neighbour)) PutOn(neighbour, surface);
    return true;
  }

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  std::multimap<const Geom_Surface*, int> _Flat;
  BRepTools_ReShape _Exchanged;
};

}  // namespace

TopoDS_Shape WithGivenFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& given) {
  Exchange exchange(solid);
  for (const TopoDS_Face& face : given)
    if (face.Location().IsIdentity()) exchange.Take(face);
  return exchange.Result();
}

}  // namespace kernel
