#include "SymmetryKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepLib.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <Eigen/Dense>
#include <ranges>

#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "MarksKernel.h"
#include "OneSurface.h"
#include "PointSearchKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Faces that go on on one surface, by their area.
Marks PatchesOf(const FaceGraph& graph) {
  Groups groups(graph.NbFaces());
  for (const FaceGraph::Link& link : graph.Links())
    if (PartsOneSurface(graph, link)) groups.Join(link.first, link.second);
  Marks marks;
  for (const std::vector<int>& patch : groups.Members()) {
    const Measure all = MeasureArea(CompoundOf(patch | std::views::transform([&](int i) { return graph.Face(i); })));
    marks.push_back({all.centre, {}, all.amount, 0});
  }
  return marks;
}

constexpr double Beside = 5 * NearMark;  // borders lie less exactly than surfaces

// Edges of wires and where skins end. Solids have none.
std::vector<TopoDS_Edge> OpenBordersOf(const TopoDS_Shape& body) {
  std::vector<TopoDS_Edge> borders = FreeEdges(body);
  for (TopExp_Explorer edge(body, TopAbs_EDGE, TopAbs_FACE); edge.More(); edge.Next())
    borders.push_back(TopoDS::Edge(edge.Current()));
  return borders;
}

// The same, by their length.
Marks StretchesOf(const std::vector<TopoDS_Edge>& borders) {
  const std::vector<MarkedEdge> marked(borders.begin(), borders.end());
  std::vector<const MarkedEdge*> all;
  for (const MarkedEdge& each : marked) all.push_back(&each);
  Marks marks = MarksOf(all);
  for (Mark& mark : marks) mark.point.Translate(mark.towards);  // arcs of one circle lie apart
  return marks;
}

// Of sheets that lie in one plane, and of wires, the insides of faces say little.
class Outline {
 public:
  explicit Outline(const std::vector<TopoDS_Edge>& borders) : _Borders(borders) {
    for (const TopoDS_Edge& border : borders) {
      for (double share : {0.1, 0.45, 0.8}) _Places.push_back(PointAt(border, share));
      _Boxes.push_back(WideBoxOf(border));
      _Boxes.back().Enlarge(Beside);
    }
  }
  bool IsKeptBy(const gp_Trsf& motion) const {
    return std::ranges::all_of(_Places, [&](const gp_Pnt& place) { return Has(place.Transformed(motion)); });
  }

 private:
  bool Has(const gp_Pnt& point) const {
    for (size_t i = 0; i < _Borders.size(); ++i)
      if (!_Boxes[i].IsOut(point) && ProjectOnEdge(_Borders[i], point).distance <= Beside) return true;
    return false;
  }

  const std::vector<TopoDS_Edge>& _Borders;
  std::vector<Bnd_Box> _Boxes;
  std::vector<gp_Pnt> _Places;
};

// A skin with places all over it. Faces are looked at when they are asked for: most planes are none after a few.
class Skin {
 public:
  explicit Skin(const FaceGraph& graph) : _Graph(graph), _Parts(graph.NbFaces()) {
    for (int i = 0; i < graph.NbFaces(); ++i) {
      _Boxes.push_back(WideBoxOf(graph.Face(i)));
      _Boxes.back().Enlarge(NearMark);
    }
  }
  bool IsKeptBy(const gp_Trsf& motion) {
    for (int i = 0; i < _Graph.NbFaces(); ++i)
      for (const gp_Pnt& place : PartOf(i).places)
        if (!Has(place.Transformed(motion))) return false;
    return true;
  }

 private:
  // Flat faces know their borders in space only; a copy keeps what would be projected for every place anew.
  static TopoDS_Face WithFlatBorders(const TopoDS_Face& face) {
    if (BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Plane) return face;
    const TopoDS_Face copy = TopoDS::Face(BRepBuilderAPI_Copy(face, false).Shape());
    for (const TopoDS_Edge& edge : EachEdge(copy)) BRepLib::BuildPCurveForEdgeOnPlane(edge, copy);
    return copy;
  }
  struct Part {
    explicit Part(const TopoDS_Face& whole) : face(WithFlatBorders(whole)), borders(face, 1e-9) {
      constexpr double Bend = 0.002;  // of polygons for round borders, at most
      double from, to, low, high;
      BRepTools::UVBounds(face, from, to, low, high);
      blur = Bend * std::max(to - from, high - low);
      if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(BRep_Tool::Surface(face)); !spline.IsNull())
        search.emplace(spline);
    }
    bool IsInside(const gp_Pnt2d& at) const { return borders.TestOnRestriction(at, blur) == TopAbs_IN; }
    bool Has(const gp_Pnt& point) const {
      const std::optional<gp_Pnt2d> at = FootOf(point);
      return at && (IsInside(*at) || LocateInFace(face, *at, Beside) <= 0);  // polygons leave out what bulges
    }
    // Nothing for a point beside the surface: what lies nearest to it there would take far longer to find.
    std::optional<gp_Pnt2d> FootOf(const gp_Pnt& point) const {
      if (search) return search->Find(point, NearMark);
      const SurfaceFoot foot = ProjectOnSurface(face, point);
      return foot.distance <= NearMark ? std::optional(foot.parameter) : std::nullopt;
    }
    TopoDS_Face face;
    std::optional<PointSearch> search;  // of a free form
    BRepTopAdaptor_FClass2d borders;    // polygons, made once: most places lie well inside or outside
    double blur;
    std::vector<gp_Pnt> places;
  };

  const Part& PartOf(int i) {
    if (_Parts[i]) return *_Parts[i];
    const TopoDS_Face& face = _Graph.Face(i);
    Part& part = *(_Parts[i] = std::make_unique<Part>(face));
    const gp_Pnt2d inner = InnerParameter(face);
    part.places.push_back(PointAt(face, inner));
    for (int link : _Graph.LinksOf(i)) {
      const TopoDS_Edge edge = _Graph.EdgeOn(link, i);
      const gp_Pnt2d border = ParameterOn(face, edge, ParameterAt(edge, 0.4));
      const gp_Pnt2d between((inner.XY() + border.XY()) / 2);
      part.places.push_back(PointAt(face, border));
      if (part.IsInside(between)) part.places.push_back(PointAt(face, between));
    }
    return part;
  }
  bool Has(const gp_Pnt& point) {
    for (int i = 0; i < _Graph.NbFaces(); ++i) {
      if (_Boxes[i].IsOut(point)) continue;
      if (PartOf(i).Has(point)) return true;
    }
    return false;
  }

  const FaceGraph& _Graph;
  std::vector<Bnd_Box> _Boxes;
  std::vector<std::unique_ptr<Part>> _Parts;
};

gp_Trsf MirrorAt(const gp_Pln& plane) {
  gp_Trsf mirror;
  mirror.SetMirror(plane.Position().Ax2());
  return mirror;
}

// The smallest set of marks that a mirror about `axis` (or, without one, through the centre) could only swap among
// themselves.
Marks RarestMarks(const Marks& marks, const gp_Pnt& centre, const std::optional<gp_Dir>& axis,
                  const std::optional<gp_Pnt>& fixed) {
  std::map<std::array<long long, 5>, Marks> classes;
  const auto round = [](double value) { return std::llround(value / (4 * NearMark) + 0.3); };
  for (const Mark& mark : marks) {
    const gp_Vec from(centre, mark.point);
    const double height = axis ? from * gp_Vec(*axis) : 0;
    const double distance = axis ? from.Crossed(gp_Vec(*axis)).Magnitude() : from.Magnitude();
    if (distance <= NearMark) continue;
    const double toFixed = fixed ? mark.point.Distance(*fixed) : 0;
    if (fixed && gp_Vec(centre, *fixed).Crossed(from).Magnitude() <= NearMark * from.Magnitude()) continue;
    classes[{round(height), round(distance), round(mark.length), round(mark.radius), round(toFixed)}].push_back(mark);
  }
  const auto rarest =
      std::ranges::min_element(classes, [](auto& a, auto& b) { return a.second.size() < b.second.size(); });
  return rarest == classes.end() ? Marks() : rarest->second;
}

// Main axes are as exact as the integrals behind them; corners that are images of each other tell better.
gp_Pln Adjusted(const gp_Pln& plane, const std::vector<gp_Pnt>& corners) {
  const gp_Trsf mirror = MirrorAt(plane);
  gp_XYZ across, middles;
  int pairs = 0;
  for (const gp_Pnt& corner : corners) {
    const double side = gp_Vec(plane.Location(), corner) * gp_Vec(plane.Axis().Direction());
    if (side <= Beside) continue;
    const gp_Pnt there = corner.Transformed(mirror);
    const auto image = std::ranges::min_element(
        corners, [&](const gp_Pnt& a, const gp_Pnt& b) { return a.SquareDistance(there) < b.SquareDistance(there); });
    if (image->Distance(there) > Beside) continue;
    across += corner.XYZ() - image->XYZ();
    middles += (corner.XYZ() + image->XYZ()) / 2;
    ++pairs;
  }
  return pairs ? gp_Pln(gp_Pnt(middles / pairs), gp_Dir(across)) : plane;
}

Measure MeasureOf(const TopoDS_Shape& body) {
  if (TopExp_Explorer(body, TopAbs_SOLID).More()) return MeasureVolume(body);
  return TopExp_Explorer(body, TopAbs_FACE).More() ? MeasureArea(body) : MeasureLength(body);
}

// Tries mirrors through the centre of a body, and keeps those that leave it as it is.
class MirrorSearch {
 public:
  explicit MirrorSearch(const TopoDS_Shape& body)
      : _Graph(body), _Skin(_Graph), _Borders(OpenBordersOf(body)), _Outline(_Borders), _Measure(MeasureOf(body)) {
    for (const TopoDS_Shape& corner : CellListOf(body, TopAbs_VERTEX))
      _Corners.push_back(BRep_Tool::Pnt(TopoDS::Vertex(corner)));
  }

  // A mirror plane stands across a main axis of inertia. Where two moments are equal, many directions are main axes.
  std::vector<gp_Pln> Run() {
    Eigen::Matrix3d inertia;
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) inertia(i, j) = _Measure.inertia(i + 1, j + 1);
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(inertia);
    const Eigen::Vector3d moments = solver.eigenvalues();
    const auto axisOf = [&](int i) {
      const Eigen::Vector3d axis = solver.eigenvectors().col(i);
      return gp_Dir(axis.x(), axis.y(), axis.z());
    };
    const auto areEqual = [&](int i) { return moments(i + 1) - moments(i) < 1e-4 * moments(2); };
    const bool low = areEqual(0), high = areEqual(1);
    if (low || high)
      for (const gp_Dir& across : {gp::DX(), gp::DY(), gp::DZ()}) Consider(gp_Vec(across));
    if (low && high)
      ConsiderAllAround();
    else if (low || high)
      ConsiderAround(axisOf(low ? 2 : 0));
    for (int i = 0; i < 3; ++i) Consider(gp_Vec(axisOf(i)));
    return std::move(_Planes);
  }

 private:
  void Consider(const gp_Vec& normal) {
    if (normal.Magnitude() < 1e-6) return;
    const gp_Pln plane = Adjusted(gp_Pln(_Measure.centre, gp_Dir(normal)), _Corners);
    const bool isKnown = std::ranges::any_of(_Planes, [&](const gp_Pln& other) {
      return other.Axis().Direction().IsParallel(plane.Axis().Direction(), SmoothAngle);
    });
    const gp_Trsf mirror = MirrorAt(plane);
    if (!isKnown && _Outline.IsKeptBy(mirror) && _Skin.IsKeptBy(mirror)) _Planes.push_back(plane);
  }

  // Mirrors that swap the first mark with another one.
  void ConsiderSwaps(const Marks& among) {
    for (const Mark& mark : among) Consider(gp_Vec(among[0].point, mark.point));
  }

  void ConsiderAround(const gp_Dir& axis) {
    const Marks among = RarestMarks(AllMarks(), _Measure.centre, axis, {});
    ConsiderSwaps(among);
    if (!among.empty()) Consider(gp_Vec(axis).Crossed(gp_Vec(_Measure.centre, among[0].point)));
  }

  void ConsiderAllAround() {
    const Marks marks = AllMarks(), first = RarestMarks(marks, _Measure.centre, {}, {});
    ConsiderSwaps(first);
    if (first.empty()) return;
    const Marks second = RarestMarks(marks, _Measure.centre, {}, first[0].point);  // the first stays where it is
    ConsiderSwaps(second);
    if (second.empty()) return;
    Consider(gp_Vec(_Measure.centre, first[0].point).Crossed(gp_Vec(_Measure.centre, second[0].point)));
  }

  Marks AllMarks() const {
    Marks marks = PatchesOf(_Graph);
    const Marks stretches = StretchesOf(_Borders);
    marks.insert(marks.end(), stretches.begin(), stretches.end());
    return marks;
  }

  const FaceGraph _Graph;
  Skin _Skin;
  const std::vector<TopoDS_Edge> _Borders;
  const Outline _Outline;
  const Measure _Measure;
  std::vector<gp_Pnt> _Corners;
  std::vector<gp_Pln> _Planes;
};

}  // namespace

std::vector<gp_Pln> SymmetryPlanes(const TopoDS_Shape& body) {
  return MirrorSearch(body).Run();
}

}  // namespace kernel
