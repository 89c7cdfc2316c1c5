/*
 * Swaps flat faces of a solid for given ones whose edges match theirs, and moves the round faces
 * beside them onto surfaces for which the given edges already have images. `Take` looks up
 * candidates by their surface, pairs their edges with those of the given face, and turns the swap
 * down where an earlier one has claimed a cell for something else. What passes is noted in
 * `_Exchanged`, which later calls consult, and `Result` applies all notes together, so it comes
 * after the last `Take`.
 */
#include "GivenFacesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_Plane.hxx>

#include "Cells.h"
#include "FaceGraph.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

constexpr double Same = 1e-6;  // mm, and surface parameters

// They lie evenly about the middle, so that the points in reverse order are those of the reversed
// edge: what was at 0.3 is then at 0.7. `Reversed` relies on this.
constexpr std::array Shares{0., 0.3, 0.7, 1.};  // of an edge, by which it is told from others

struct Run {
  // Shares are taken of the parameter range, not of the length: a range from 2 to 12 is sampled at
  // 2, 5, 9 and 12. An edge without a curve in space keeps all its points at the origin.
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
  const TopTools_IndexedMapOfShape edges = CellsIn(face, TopAbs_EDGE);
  std::vector<Run> runs;
  for (int i = 1; i <= edges.Extent(); i++) runs.emplace_back(TopoDS::Edge(edges(i).Oriented(TopAbs_FORWARD)));
  return runs;
}

// None unless both faces have the same border.
Pairs PairsOf(const TopoDS_Face& face, const TopoDS_Face& given) {
  // Keyed by the X of the point at 0.3, so that an edge is compared with few others. Both
  // directions go in, since the given face may run its edges the other way.
  std::multimap<double, Run> places;
  for (const Run& run : RunsOf(given))
    for (const Run& way : {run, run.Reversed()}) places.emplace(way.points[1].X(), way);
  const std::vector<Run> runs = RunsOf(face);
  // A given border of four edges makes eight entries. Without this count, a face whose edges are
  // just a part of the given border would pass.
  if (2 * runs.size() != places.size()) return {};
  Pairs pairs;
  for (const Run& run : runs) {
    // Points closer than `Same` differ by less than that in X, too, so a match cannot lie outside
    // this window.
    auto found = places.lower_bound(run.points[1].X() - Same);
    while (found != places.end() && found->first < run.points[1].X() + Same && !found->second.IsSame(run)) ++found;
    // The search may also have stopped because it left the window, so the entry it stands on is
    // compared once more. One edge without a partner turns the whole face down.
    if (found == places.end() || !found->second.IsSame(run)) return {};
    pairs.emplace_back(run.edge, found->second.edge);
  }
  return pairs;
}

// Two of these are equal when they share the surface object and the location; equal geometry in
// two objects does not count.
struct Placed {
  Handle(Geom_Surface) surface;
  TopLoc_Location location;
  static Placed Of(const TopoDS_Face& face) {
    Placed placed;
    placed.surface = BRep_Tool::Surface(face, placed.location);
    return placed;
  }
  gp_Pnt At(const gp_Pnt2d& at) const { return surface->Value(at.X(), at.Y()).Transformed(location); }
  bool operator==(const Placed& other) const { return surface == other.surface && location == other.location; }
};

// The surface on which a given edge already runs as the one that it replaces does on a face. None when there is none.
std::optional<Placed> SurfaceOf(const TopoDS_Edge& own, const TopoDS_Edge& edge, const TopoDS_Face& face) {
  double first = 0, last = 0;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
  if (image.IsNull()) return {};
  const Placed here = Placed::Of(face);
  const auto isSame = [&](const BRep_GCurve& known, const Placed& there) {
    if (there.surface->DynamicType() != here.surface->DynamicType()) return false;
    return std::ranges::all_of(Shares, [&](double share) {
      // Two surfaces can share the edge and still part beside it. Hence the places compared in
      // space lie 0.1 off the image in both parameters, while the images themselves are compared
      // on the edge.
      const gp_Pnt2d at = image->Value(first + share * (last - first)), beside = at.XY() + gp_XY(0.1, 0.1);
      // A given edge that matched in reverse arrives reversed, but its image still runs along its
      // own curve: the place at 0.3 of the old edge is then at 0.7 of this one.
      const double along = own.Orientation() == TopAbs_FORWARD ? share : 1 - share;
      return known.PCurve()->Value(known.First() + along * (known.Last() - known.First())).Distance(at) < Same &&
             Run::AreClose(there.At(beside), here.At(beside));
    });
  };
  const auto& inner = static_cast<const BRep_TEdge&>(*own.TShape());
  for (BRep_ListIteratorOfListOfCurveRepresentation it(inner.Curves()); it.More(); it.Next()) {
    if (!it.Value()->IsCurveOnSurface()) continue;
    // An edge stores the location of a surface relative to its own, so both are needed to tell
    // where the surface stands.
    const Placed there{it.Value()->Surface(), own.Location() * it.Value()->Location()};
    if (isSame(static_cast<const BRep_GCurve&>(*it.Value()), there)) return there;
  }
  return {};
}

// The same face on a surface that is the same, too.
void PutOn(const TopoDS_Face& itself, const Placed& there) {
  const TopoDS_Face face = TopoDS::Face(itself.Oriented(TopAbs_FORWARD));  // else both sides of a seam are swapped
  const BRep_Builder builder;
  // Images are found by the surface that the face has at the moment. So all edges get theirs for
  // the new surface first, and the face changes over last; the other way round, the old images
  // would not be found.
  for (const Run& run : RunsOf(face)) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(run.edge, face, first, last);
    const double tolerance = BRep_Tool::Tolerance(run.edge);
    // A seam has two images on the face, one for each direction, and both must be handed over in
    // one call.
    if (BRep_Tool::IsClosed(run.edge, face))
      builder.UpdateEdge(run.edge, image,
                         BRep_Tool::CurveOnSurface(TopoDS::Edge(run.edge.Reversed()), face, first, last), there.surface,
                         there.location, tolerance);
    else
      builder.UpdateEdge(run.edge, image, there.surface, there.location, tolerance);
    builder.Range(run.edge, there.surface, there.location, first, last);
  }
  builder.UpdateFace(face, there.surface, there.location, BRep_Tool::Tolerance(face));
}

// Goes by the exact type: a flat spline surface or a trimmed plane counts as round here.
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
  void Take(const TopoDS_Face& own, const TopoDS_Face& given) {
    // `own` lends nothing but its surface, so the face may have got new borders since. Several
    // faces can lie on that surface; the first whose border matches the given one is taken.
    const auto [begin, end] = _Flat.equal_range(BRep_Tool::Surface(own).get());
    for (auto each = begin; each != end; ++each) {
      const TopoDS_Face& face = _Graph.Face(each->second);
      const Pairs borders = PairsOf(face, given);
      std::vector<std::pair<TopoDS_Shape, TopoDS_Shape>> cells(borders.begin(), borders.end());
      // Corners go along with their edges. The ends are taken by direction, so that the start of
      // an edge meets the start of a given one that runs reversed on its curve.
      for (const auto& [edge, next] : borders)
        for (const auto end : {&TopExp::FirstVertex, &TopExp::LastVertex})
          cells.emplace_back(Forward(end(edge, true)), Forward(end(next, true)));
      const auto isFree = [&](const auto& cell) {  // a face beside it may have brought cells of its own
        return !_Exchanged.IsRecorded(cell.first) || _Exchanged.Value(cell.first).IsSame(cell.second);
      };
      // The neighbours come last in this condition because that step changes faces in place: by
      // then nothing else can turn the swap down.
      if (borders.empty() || !std::ranges::all_of(cells, isFree) || !LetNeighboursFollow(each->second, borders))
        continue;
      cells.emplace_back(Forward(face), Forward(given));
      for (const auto& [cell, next] : cells)
        if (!cell.IsSame(next)) _Exchanged.Replace(cell, next);
      return;
    }
  }
  KernelResult Result() { return StepOf(_Solid, _Exchanged); }

 private:
  static TopoDS_Shape Forward(const TopoDS_Shape& cell) { return cell.Oriented(TopAbs_FORWARD); }

  // Round neighbours need the edges' images: those that the given edges have lie on other surfaces, which are the same.
  bool LetNeighboursFollow(int face, const Pairs& pairs) const {
    // Moves are gathered first and made after the loop, so that a refusal at a late edge leaves
    // all neighbours as they were.
    std::vector<std::pair<TopoDS_Face, Placed>> moves;
    for (const auto& [edge, own] : pairs) {
      const int beside = _Graph.Across(_Graph.FindLink(edge), face);
      if (beside < 0) return false;
      // Planes need no stored image, since the kernel can project an edge onto them when asked.
      if (IsPlane(_Graph.Face(beside))) continue;
      const std::optional<Placed> there = SurfaceOf(own, edge, _Graph.Face(beside));
      if (!there) return false;
      moves.emplace_back(_Graph.Face(beside), *there);
    }
    for (const auto& [neighbour, there] : moves)
      if (!(there == Placed::Of(neighbour))) PutOn(neighbour, there);
    return true;
  }

  const TopoDS_Shape _Solid;
  const FaceGraph _Graph;
  std::multimap<const Geom_Surface*, int> _Flat;
  BRepTools_ReShape _Exchanged;
};

}  // namespace

KernelResult WithGivenFaces(const TopoDS_Shape& solid, const std::vector<GivenFace>& given) {
  Exchange exchange(solid);
  // Faces that differ from the solid's own are taken first. One that is the solid's own comes
  // later and is refused where a cell of it has already been exchanged for another.
  for (const bool isOther : {true, false})  // what the solid has itself gives way
    for (const GivenFace& face : given)
      if (face.given.IsSame(face.own) != isOther && !face.given.Location().Transformation().IsNegative())
        exchange.Take(face.own, face.given);
  return exchange.Result();
}

}  // namespace kernel
