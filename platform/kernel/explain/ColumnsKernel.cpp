#include "ColumnsKernel.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Bnd_Box.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomProjLib.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <gp_Lin.hxx>

#include "BordersOnPlanes.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t Many = 12;  // columns
constexpr double Least = 1e-6;    // part of the piece that does not count
constexpr double Near = 1e-4;     // mm: corners so near to each other are one

class Corners {
 public:
  TopoDS_Vertex At(const gp_Pnt& place) {
    for (const TopoDS_Vertex& known : _All)
      if (BRep_Tool::Pnt(known).Distance(place) <= Near) return known;
    return _All.emplace_back(BRepBuilderAPI_MakeVertex(place));
  }

 private:
  std::vector<TopoDS_Vertex> _All;
};

SweptSheet FlatSheetThrough(const TopoDS_Face& face, const gp_Ax3& frame, double beyond) {
  const auto [left, right] = ExtentOf({face}, frame.Location(), frame.XDirection());
  const auto [low, high] = ExtentOf({face}, frame.Location(), frame.YDirection());
  const auto at = [&](double x, double y) {
    return frame.Location().Translated(gp_Vec(frame.XDirection()) * x + gp_Vec(frame.YDirection()) * y);
  };
  const gp_Pnt start = at(left - beyond, low - beyond);
  const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(start, at(right + beyond, low - beyond));
  return {BRepBuilderAPI_MakeWire(line), gp_Ax1(start, frame.YDirection()), high - low + 2 * beyond};
}

// The surface of a face and a little around it, but not beyond where it runs along the direction: there it comes back.
SweptSheet SheetThrough(const TopoDS_Face& face, const gp_Dir& along, double beyond) {
  const SurfaceForm form = FormOf(face);
  if (form.kind == SurfaceKind::Plane) return FlatSheetThrough(face, form.frame, beyond);
  FaceRange range(face);
  const bool isUp = OutwardNormal(face, range.At(0.5, 0.5)).Dot(along) > 0;
  const auto risesAt = [&](double u, double v) {
    return (isUp ? 1 : -1) * OutwardNormal(face, gp_Pnt2d(u, v)).Dot(along) > SmoothAngle;
  };
  const auto widen = [&](double& end, double step, const auto& risesThere) {
    for (int i = 0; i < 6; ++i, step /= 2)
      if (risesThere(end + step)) return void(end += step);
  };
  constexpr double Turn = 0.05;
  const bool isStraight = form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone;
  for (const double way : {-1., 1.}) {
    widen(way < 0 ? range.v1 : range.v2, way * (isStraight ? beyond : Turn), [&](double v) {
      return risesAt(range.u1, v) && risesAt((range.u1 + range.u2) / 2, v) && risesAt(range.u2, v);
    });
    widen(way < 0 ? range.u1 : range.u2, way * Turn, [&](double u) {
      return risesAt(u, range.v1) && risesAt(u, (range.v1 + range.v2) / 2) && risesAt(u, range.v2);
    });
  }
  Handle(Geom_Surface) whole = BRep_Tool::Surface(face);
  if (const auto part = Handle(Geom_RectangularTrimmedSurface)::DownCast(whole); !part.IsNull())
    whole = part->BasisSurface();
  const Handle(Geom_ElementarySurface) surface = Handle(Geom_ElementarySurface)::DownCast(whole);
  if (surface.IsNull()) throw KernelFailure("nothing can be swept to this surface", {face});
  const gp_Ax3& frame = surface->Position();
  const gp_Ax1 axis = frame.Direct() ? frame.Axis() : frame.Axis().Reversed();
  const TopoDS_Edge line = BRepBuilderAPI_MakeEdge(surface->UIso(range.u1), range.v1, range.v2);
  return {BRepBuilderAPI_MakeWire(line), axis, range.Turn(), true};
}

// How the faces of a piece lie to a direction.
class Sides {
 public:
  enum Side { Wall, Up, Down, Mixed };

  Sides(const FaceGraph& graph, const gp_Dir& direction) : _Graph(graph), _Direction(direction) {
    for (int face = 0; face < graph.NbFaces(); ++face) _Sides.push_back(SideOf(graph.Face(face)));
    for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link)
      if (NeedsCurtain(link)) _Open.push_back(link);
  }

  const gp_Dir& Direction() const { return _Direction; }
  bool AreClear() const { return std::ranges::find(_Sides, Mixed) == _Sides.end(); }
  // Edges with material straight above or below them: from there a wall has to go on through the piece, so that each
  // part has one surface above it and one below.
  const std::vector<int>& Open() const { return _Open; }

  // The whole piece, when one surface bounds it above and one below.
  std::optional<Column> AsColumn() const {
    const TopoDS_Face low = OnlyFace(Down), high = OnlyFace(Up);
    if (low.IsNull() || high.IsNull()) return {};
    const auto [from, to] = HeightsOfPoints();
    std::vector<TopoDS_Edge> outline;
    Corners corners;
    for (const FaceGraph::Link& link : _Graph.Links()) {
      if (link.second < 0) return {};
      if ((_Sides[link.first] == Up) == (_Sides[link.second] == Up)) continue;
      const TopoDS_Vertex start = corners.At(Flat(_Graph.PointOf(link.start), from)),
                          end = corners.At(Flat(_Graph.PointOf(link.end), from));
      if (start.IsSame(end)) continue;
      outline.push_back(Flattened(link.edge, start, end, from));
      if (outline.back().IsNull()) return {};
    }
    const TopoDS_Wire border = ClosedWireOf(outline);
    const TopoDS_Face profile = border.IsNull() ? TopoDS_Face() : FlatFaceIn(border);
    if (profile.IsNull()) return {};
    const auto endAt = [&](const TopoDS_Face& face) {
      return IsAcross(FormOf(face), _Direction) ? std::nullopt
                                                : std::optional(SheetThrough(face, _Direction, to - from));
    };
    return Column{{profile, _Direction, to - from}, {endAt(low), endAt(high)}};
  }

 private:
  Side SideOf(const TopoDS_Face& face) const {
    if (RunsAlong(face, _Direction)) return Wall;
    if (FormOf(face).kind == SurfaceKind::Plane)
      return OutwardNormal(face, InnerParameter(face)).Dot(_Direction) > 0 ? Up : Down;
    if (FormOf(face).kind == SurfaceKind::Free) return Mixed;
    bool isUp = false, isDown = false;
    for (const gp_Pnt2d& at : FaceRange(face).Grid({0.001, 0.25, 0.5, 0.75, 0.999})) {
      const double rise = OutwardNormal(face, at).Dot(_Direction);
      isUp = isUp || rise > SmoothAngle, isDown = isDown || rise < -SmoothAngle;
    }
    return isUp && isDown ? Mixed : isUp ? Up : Down;
  }
  bool NeedsCurtain(int link) const {
    const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
    if (second < 0) return false;
    const Side one = _Sides[first], other = _Sides[second];
    if (one == Wall && other == Wall) return false;
    if (one == other) return !OnSameSurface(_Graph.Face(first), _Graph.Face(second));
    return BendAt(_Graph, link) < -SmoothAngle;
  }
  TopoDS_Face OnlyFace(Side side) const {
    TopoDS_Face only;
    for (int face = 0; face < _Graph.NbFaces(); ++face) {
      if (_Sides[face] != side) continue;
      if (only.IsNull())
        only = _Graph.Face(face);
      else if (!OnSameSurface(only, _Graph.Face(face)))
        return {};
    }
    return only;
  }
  std::pair<double, double> HeightsOfPoints() const {
    std::vector<TopoDS_Face> faces;
    for (int face = 0; face < _Graph.NbFaces(); ++face) faces.push_back(_Graph.Face(face));
    return ExtentOf(faces, gp::Origin(), _Direction);
  }
  gp_Pnt Flat(const gp_Pnt& place, double height) const {
    return place.Translated(gp_Vec(_Direction) * (height - Along(place, _Direction)));
  }
  // Seen along the direction, or null.
  TopoDS_Edge Flattened(const TopoDS_Edge& edge, const TopoDS_Vertex& start, const TopoDS_Vertex& end,
                        double height) const {
    const gp_Pnt from = BRep_Tool::Pnt(start), to = BRep_Tool::Pnt(end);
    const gp_Lin line(from, gp_Dir(gp_Vec(from, to)));
    const auto isOn = [&](const auto& curve) {
      return std::ranges::all_of(std::array{0.2, 0.4, 0.5, 0.7, 0.9}, [&](double fraction) {
        return curve.Distance(Flat(PointAt(edge, fraction), height)) <= Near;
      });
    };
    if (isOn(line)) return BRepBuilderAPI_MakeEdge(start, end);
    const GC_MakeArcOfCircle arc(from, Flat(PointAt(edge, 0.5), height), to);
    if (arc.IsDone() && isOn(Handle(Geom_Circle)::DownCast(arc.Value()->BasisCurve())->Circ()))
      return BRepBuilderAPI_MakeEdge(arc.Value(), start, end);
    double first = 0, last = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
    const Handle(Geom_Curve) flat = GeomProjLib::ProjectOnPlane(
        new Geom_TrimmedCurve(curve, first, last), new Geom_Plane(Flat(from, height), _Direction), _Direction, true);
    // Both ends are only as near to the corners as surfaces meet in them.
    BRep_Builder builder;
    TopoDS_Edge made;
    builder.MakeEdge(made, flat, LengthTolerance / 10);
    for (const auto& [corner, at, way] : {std::tuple(start, flat->FirstParameter(), TopAbs_FORWARD),
                                          std::tuple(end, flat->LastParameter(), TopAbs_REVERSED)}) {
      const double apart = BRep_Tool::Pnt(corner).Distance(flat->Value(at));
      if (apart > 2 * LengthTolerance) return {};
      builder.UpdateVertex(corner, apart + Precision::Confusion());
      builder.Add(made, corner.Oriented(way));
    }
    builder.Range(made, flat->FirstParameter(), flat->LastParameter());
    return made;
  }

  FaceGraph _Graph;
  gp_Dir _Direction;
  std::vector<Side> _Sides;
  std::vector<int> _Open;
};

std::vector<gp_Dir> DirectionsOf(const FaceGraph& graph) {
  constexpr std::size_t Enough = 12;
  std::vector<gp_Dir> found, normals;
  const auto add = [&](const gp_Dir& direction) {
    const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(direction, NearlySameDirection); };
    if (found.size() < Enough && std::ranges::none_of(found, isSame)) found.push_back(direction);
  };
  for (const WallDirection& one : WallDirections(graph)) add(one.direction);
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (const SurfaceForm form = FormOf(graph.Face(face)); form.kind != SurfaceKind::Free) add(form.frame.Direction());
  return found;
}

std::vector<TopoDS_Shape> CutAlong(const TopoDS_Shape& piece, const FaceGraph& graph, const std::vector<int>& edges,
                                   const gp_Dir& direction) {
  const gp_Vec reach = gp_Vec(direction) * (2 * std::sqrt(BoxOf(piece).SquareExtent()));
  TopTools_ListOfShape curtains;
  for (const int link : edges) {
    const TopoDS_Shape edge = BRepBuilderAPI_Copy(graph.Edge(link).Moved(ShiftBy(reach * -0.5))).Shape();
    curtains.Append(BRepPrimAPI_MakePrism(edge, reach).Shape());
  }
  BRepAlgoAPI_Splitter splitter;
  TopTools_ListOfShape pieces;
  pieces.Append(piece);
  splitter.SetArguments(pieces);
  splitter.SetTools(curtains);
  splitter.SetNonDestructive(true);
  const BordersOnPlanes stored({piece});
  BuildInTime(splitter);
  std::vector<TopoDS_Shape> cells;
  if (splitter.IsDone())
    for (const TopoDS_Shape& cell : EachSolid(splitter.Shape())) cells.push_back(cell);
  return cells;
}

}  // namespace

Extrusion ExtrusionOf(const Column& column, bool adds, const FaceGraph& graph) {
  Extrusion swept = SmallExtrusionOf(column.prism, adds, graph);
  swept.between = column.between;
  return swept;
}

std::vector<Column> ColumnsOf(const TopoDS_Shape& piece) {
  const FaceGraph graph(piece);
  std::vector<Sides> ways;
  for (const gp_Dir& direction : DirectionsOf(graph))
    if (Sides sides(graph, direction); sides.AreClear() && sides.Open().size() <= Many)
      ways.push_back(std::move(sides));
  std::ranges::stable_sort(ways, {}, [](const Sides& way) { return way.Open().size(); });
  constexpr std::size_t MostWays = 6;
  if (ways.size() > MostWays) ways.erase(ways.begin() + MostWays, ways.end());
  const double whole = MeasureVolume(piece).amount;
  for (const Sides& sides : ways) {
    if (sides.Open().empty()) {
      if (const std::optional<Column> column = OrNone([&] { return sides.AsColumn(); })) return {*column};
      continue;
    }
    std::vector<Column> columns;
    const bool areAll = OrNone([&] {
      const std::vector<TopoDS_Shape> cells = CutAlong(piece, graph, sides.Open(), sides.Direction());
      if (cells.size() > Many) return false;
      for (const TopoDS_Shape& cell : cells) {
        if (MeasureVolume(cell).amount <= Least * whole) continue;
        const FaceGraph own(cell);
        const std::optional<Column> column = Sides(own, sides.Direction()).AsColumn();
        if (!column) return false;
        columns.push_back(*column);
      }
      return !columns.empty();
    });
    if (areAll) return columns;
  }
  return {};
}

}  // namespace kernel
