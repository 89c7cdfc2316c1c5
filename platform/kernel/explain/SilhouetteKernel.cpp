#include "SilhouetteKernel.h"

#include <BOPAlgo_Tools.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepLib.hxx>
#include <ElCLib.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomProjLib.hxx>
#include <Geom_Plane.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <HLRAlgo_Projector.hxx>
#include <HLRBRep_Algo.hxx>
#include <HLRBRep_HLRToShape.hxx>
#include <TopoDS_Compound.hxx>
#include <gp_Lin.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceRange.h"
#include "FormOutlines.h"
#include "MeshKernel.h"
#include "OrNoneKernel.h"
#include "ProfilesKernel.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"
#include "SweptFeaturesKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double Sag = 1e-3, Step = 0.1;  // parts of the solid's size

// Views along several directions share it.
std::shared_ptr<const std::vector<FaceMesh>> RoughMeshOf(const TopoDS_Shape& solid, double size) {
  const WorkTask task = WorkTask("RoughMeshOf") << solid;
  auto mesh = std::static_pointer_cast<std::vector<FaceMesh>>(task.Kept());
  if (!mesh) task.Keep(mesh = std::make_shared<std::vector<FaceMesh>>(MeshOf(solid, Sag * size, Step * size)));
  return mesh;
}

double TurnOf(const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& c) {
  return gp_Vec2d(a, b).Crossed(gp_Vec2d(a, c));
}

// Roughly, which places of a plane a solid covers as seen along its normal: told by triangles, for thousands of places.
class Shade {
 public:
  Shade(const TopoDS_Shape& solid, const gp_Ax3& frame);
  bool Covers(const gp_Pnt& place) const;
  // Whether the solid goes on to either side of a line: then its outline does not run there.
  bool Hides(const TopoDS_Edge& line) const;
  // Whether it lies to one side alone, all along the line: then its outline runs there.
  bool EndsAt(const TopoDS_Edge& line) const;
  // Whether the solid goes on all around what is seen of the face.
  bool Hides(const TopoDS_Face& face) const;

 private:
  static constexpr int Cells = 100;  // each way
  using Triangle = std::array<gp_Pnt2d, 3>;
  gp_Pnt2d Flat(const gp_Pnt& point) const;
  std::array<int, 3> SidesOf(const TopoDS_Edge& line) const;  // at how many places 0, 1 or 2 sides are covered
  int CellAt(double place, double low, double high) const;

  const gp_Ax3 _Frame;
  double _Size = 0;      // of the solid
  gp_Pnt2d _Low, _High;  // corners of all triangles
  std::vector<Triangle> _Triangles;
  std::vector<std::vector<int>> _In;  // each cell
};

Shade::Shade(const TopoDS_Shape& solid, const gp_Ax3& frame)
    : _Frame(frame), _Low(1e100, 1e100), _High(-1e100, -1e100), _In(Cells * Cells) {
  _Size = std::sqrt(BoxOf(solid).SquareExtent());
  const auto mesh = RoughMeshOf(solid, _Size);
  for (const FaceMesh& face : *mesh)
    for (const auto& [a, b, c] : face.triangles) {
      const Triangle flat{Flat(face.points[a]), Flat(face.points[b]), Flat(face.points[c])};
      // Each place is covered from both sides: one of them will do.
      if (TurnOf(flat[0], flat[1], flat[2]) <= 0) continue;
      _Triangles.push_back(flat);
      for (const gp_Pnt2d& corner : flat) {
        _Low.SetCoord(std::min(_Low.X(), corner.X()), std::min(_Low.Y(), corner.Y()));
        _High.SetCoord(std::max(_High.X(), corner.X()), std::max(_High.Y(), corner.Y()));
      }
    }
  for (int i = 0; i < static_cast<int>(_Triangles.size()); ++i) {
    const auto& [a, b, c] = _Triangles[i];
    const auto [left, right] = std::minmax({a.X(), b.X(), c.X()});
    const auto [bottom, top] = std::minmax({a.Y(), b.Y(), c.Y()});
    for (int y = CellAt(bottom, _Low.Y(), _High.Y()); y <= CellAt(top, _Low.Y(), _High.Y()); ++y)
      for (int x = CellAt(left, _Low.X(), _High.X()); x <= CellAt(right, _Low.X(), _High.X()); ++x)
        _In[y * Cells + x].push_back(i);
  }
}

gp_Pnt2d Shade::Flat(const gp_Pnt& point) const {
  const gp_Vec from(_Frame.Location(), point);
  return {from * gp_Vec(_Frame.XDirection()), from * gp_Vec(_Frame.YDirection())};
}

int Shade::CellAt(double place, double low, double high) const {
  return std::clamp(static_cast<int>((place - low) / (high - low) * Cells), 0, Cells - 1);
}

bool Shade::Covers(const gp_Pnt& place) const {
  const gp_Pnt2d at = Flat(place);
  if (at.X() < _Low.X() || at.Y() < _Low.Y() || at.X() > _High.X() || at.Y() > _High.Y()) return false;
  const auto& cell = _In[CellAt(at.Y(), _Low.Y(), _High.Y()) * Cells + CellAt(at.X(), _Low.X(), _High.X())];
  return std::ranges::any_of(cell, [&](int i) {
    const auto& [a, b, c] = _Triangles[i];
    return TurnOf(a, b, at) >= 0 && TurnOf(b, c, at) >= 0 && TurnOf(c, a, at) >= 0;
  });
}

std::array<int, 3> Shade::SidesOf(const TopoDS_Edge& line) const {
  const double aside = 2 * Sag * _Size;
  std::array<int, 3> places{};
  for (const double fraction : {0.03, 0.15, 0.27, 0.38, 0.5, 0.62, 0.73, 0.85, 0.97}) {
    const double parameter = ParameterAt(line, fraction);
    const gp_Vec across = gp_Vec(TangentAt(line, parameter)).Crossed(gp_Vec(_Frame.Direction())) * aside;
    const gp_Pnt place = BRepAdaptor_Curve(line).Value(parameter);
    ++places[Covers(place.Translated(across)) + Covers(place.Translated(-across))];
  }
  return places;
}

bool Shade::Hides(const TopoDS_Edge& line) const {
  const auto [none, one, both] = SidesOf(line);
  return none + one == 0;
}

bool Shade::EndsAt(const TopoDS_Edge& line) const {
  const auto [none, one, both] = SidesOf(line);
  return none + both == 0;
}

bool Shade::Hides(const TopoDS_Face& face) const {
  const double aside = 2 * Sag * _Size;
  return std::ranges::all_of(FaceRange(face).Grid({0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1}), [&](auto& at) {
    const gp_Pnt place = PointAt(face, at);
    return std::ranges::all_of(std::array{_Frame.XDirection(), _Frame.YDirection()}, [&](const gp_Dir& across) {
      return Covers(place.Translated(gp_Vec(across) * aside)) && Covers(place.Translated(gp_Vec(across) * -aside));
    });
  });
}

// Lines and arcs come as free curves, which take far longer to work with.
TopoDS_Edge Plain(const TopoDS_Edge& edge) {
  const BRepAdaptor_Curve curve(edge);
  const gp_Pnt start = curve.Value(curve.FirstParameter()), end = curve.Value(curve.LastParameter());
  const CurveKind kind = FormOf(edge, 1e-5).kind;
  if (start.Distance(end) > LengthTolerance && kind == CurveKind::Line) return BRepBuilderAPI_MakeEdge(start, end);
  if (start.Distance(end) > LengthTolerance && kind == CurveKind::Circle)
    if (const GC_MakeArcOfCircle arc(start, curve.Value(ParameterAt(edge, 0.5)), end); arc.IsDone())
      return BRepBuilderAPI_MakeEdge(arc.Value());
  return edge;
}

// An arc that is seen edge on runs to and fro on a line: all that it shows is how far. Nothing for other edges.
std::optional<TopoDS_Edge> DrawEdgeOn(const TopoDS_Edge& edge, const gp_Ax3& frame) {
  constexpr int Steps = 16;
  const BRepAdaptor_Curve curve(edge);
  if (curve.GetType() == GeomAbs_Line) return {};
  const auto at = [&](double fraction) {
    const gp_Pnt place = curve.Value(ParameterAt(edge, fraction));
    const gp_Vec sight(frame.Direction());
    return place.Translated(sight * -gp_Vec(frame.Location(), place).Dot(sight));
  };
  gp_Vec along;
  for (int i = 1; i <= Steps; ++i)
    if (const gp_Vec way(at(0), at(double(i) / Steps)); way.Magnitude() > along.Magnitude()) along = way;
  if (along.Magnitude() <= LengthTolerance) return {};
  const gp_Lin line(at(0), along);
  double ends[2] = {0, 0};
  for (const int side : {-1, 1}) {
    const auto reach = [&](double fraction) { return side * ElCLib::Parameter(line, at(fraction)); };
    double farthest = 0;
    for (int i = 0; i <= Steps; ++i) {
      const double fraction = double(i) / Steps;
      if (line.Distance(at(fraction)) > LengthTolerance) return {};
      if (reach(fraction) > reach(farthest)) farthest = fraction;
    }
    for (double step = 0.5 / Steps; step > 1e-9; step /= 2)
      for (const double next : {farthest - step, farthest + step})
        if (next >= 0 && next <= 1 && reach(next) > reach(farthest)) farthest = next;
    ends[side > 0] = side * reach(farthest);
  }
  return BRepBuilderAPI_MakeEdge(line, ends[0], ends[1]);
}

// How a place of a face looks from afar along a direction: 1 from behind, -1 from the front, 0 edge on.
int SideOf(const gp_Dir& outwards, const gp_Dir& sight) {
  constexpr double EdgeOn = 1e-4;
  const double turn = outwards.Dot(sight);
  return std::abs(turn) <= EdgeOn ? 0 : turn > 0 ? 1 : -1;
}

// Whether the solid may end at an edge as seen along the direction: nowhere else do two faces turn away.
bool MayBeOutline(const FaceGraph& graph, int link, const gp_Dir& sight) {
  const auto& [edge, first, second, start, end, crowded] = graph.Links()[link];
  if (second < 0 || crowded) return true;
  for (const double fraction : {0.05, 0.3, 0.5, 0.7, 0.95}) {
    const double at = ParameterAt(edge, fraction);
    const auto sideOf = [&](const TopoDS_Face& face, const TopoDS_Shape& border) {
      return SideOf(OutwardNormal(face, ParameterOn(face, TopoDS::Edge(border), at)), sight);
    };
    const int side = sideOf(graph.Face(first), edge), other = sideOf(graph.Face(second), edge.Reversed());
    if (side * other <= 0 && BendAt(graph, link, fraction) >= -SmoothAngle) return true;
  }
  return false;
}

// Whether a bent face may turn away within itself.
bool MayHaveOutline(const TopoDS_Face& face, const gp_Dir& sight) {
  if (FormOf(face).kind == SurfaceKind::Plane || RunsAlong(face, sight)) return false;
  bool isSeen[3] = {false, false, false};
  for (const gp_Pnt2d& at : FaceRange(face).Grid({0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1}))
    if (const auto side = OrNone([&] { return std::optional(SideOf(OutwardNormal(face, at), sight)); }))
      isSeen[*side + 1] = true;
  return isSeen[1] || (isSeen[0] && isSeen[2]);
}

// Where bent faces turn away. The kernel's drawing would also tell what hides what, which can take it for ever.
TopoDS_Shape BentOutlines(const std::vector<TopoDS_Face>& faces, const gp_Ax3& frame) {
  TopoDS_Compound bent = CompoundOf({});
  for (const TopoDS_Face& face : faces)
    if (MayHaveOutline(face, frame.Direction())) BRep_Builder().Add(bent, face);
  if (bent.NbChildren() == 0) return {};
  const Handle(HLRBRep_Algo) view = new HLRBRep_Algo;
  view->Add(bent);
  view->Projector(HLRAlgo_Projector(frame.Ax2()));
  view->Update();
  const TopoDS_Shape lines = HLRBRep_HLRToShape(view).OutLineVCompound();
  if (lines.IsNull()) return {};
  BRepLib::BuildCurves3d(lines);
  gp_Trsf intoPlace;
  intoPlace.SetTransformation(frame);
  return BRepBuilderAPI_Transform(lines, intoPlace.Inverted(), true).Shape();
}

bool IsPlain(const TopoDS_Edge& edge) {
  return BRepAdaptor_Curve(edge).GetType() <= GeomAbs_Ellipse;
}

// All lines on which the outline of the solid may run, in the plane. With `isPlain`, one that surely does and is no
// line or arc is refused: to work out the rest would take long, for nothing.
TopoDS_Shape DrawingOf(const TopoDS_Shape& solid, const gp_Ax3& frame, bool isPlain) {
  const Shade shade(solid, frame);
  const FaceGraph graph(solid);
  const Handle(Geom_Plane) plane = new Geom_Plane(frame);
  std::vector<std::array<gp_Pnt, 3>> known;  // walls have the same line at either end
  TopoDS_Compound drawing = CompoundOf({});
  const auto add = [&](const TopoDS_Edge& edge) {
    const BRepAdaptor_Curve curve(edge);
    const auto at = [&](double fraction) { return curve.Value(ParameterAt(edge, fraction)); };
    const std::array<gp_Pnt, 3> line{at(0), at(0.5), at(1)};
    const auto isSame = [&](const std::array<gp_Pnt, 3>& other) {
      return line[1].Distance(other[1]) <= LengthTolerance &&
             std::min(line[0].Distance(other[0]) + line[2].Distance(other[2]),
                      line[0].Distance(other[2]) + line[2].Distance(other[0])) <= LengthTolerance;
    };
    if (std::ranges::any_of(known, isSame)) return;
    known.push_back(line);
    if (shade.Hides(edge)) return;
    const TopoDS_Edge drawn = Plain(edge);
    if (isPlain && !IsPlain(drawn) && shade.EndsAt(edge)) throw KernelFailure("its outline is a free form", {solid});
    BRep_Builder().Add(drawing, drawn);
  };
  for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link) {
    const TopoDS_Edge& edge = graph.Edge(link);
    const CurveForm form = FormOf(edge);
    const bool isPoint =
        form.kind == CurveKind::Line && form.frame.Direction().IsParallel(frame.Direction(), SmoothAngle);
    if (isPoint || !MayBeOutline(graph, link, frame.Direction())) continue;
    if (const std::optional<TopoDS_Edge> line = DrawEdgeOn(edge, frame)) {
      add(*line);
      continue;
    }
    const auto [curve, first, last] = PieceOf(edge);
    add(BRepBuilderAPI_MakeEdge(
        GeomProjLib::ProjectOnPlane(new Geom_TrimmedCurve(curve, first, last), plane, frame.Direction(), true)));
  }
  std::vector<TopoDS_Face> others;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (FormOf(graph.Face(face)).kind != SurfaceKind::Free)
      others.push_back(graph.Face(face));
    else if (MayHaveOutline(graph.Face(face), frame.Direction()) && !shade.Hides(graph.Face(face)))
      for (const TopoDS_Edge& line : OutlinesOnForm(graph.Face(face), frame)) add(line);
  const TopoDS_Shape bent = BentOutlines(others, frame);
  for (const TopoDS_Edge& edge : EachEdge(bent)) add(edge);
  return drawing;
}

// Its plane lies where the solid begins.
gp_Ax3 FrameAt(const TopoDS_Shape& solid, const gp_Dir& direction, double& height) {
  const auto [low, high] = ReachAlong(solid, direction);
  height = high - low;
  return {gp_Pnt(direction.XYZ() * low), direction};
}

}  // namespace

// The kernel may look for half a second for where two free lines cross that run close to each other.
static bool HasManyFreeCrossings(const TopoDS_Shape& drawing) {
  constexpr int Many = 8;
  std::vector<Bnd_Box> lines;
  for (const TopoDS_Edge& edge : EachEdge(drawing))
    if (!IsPlain(edge)) lines.push_back(WideBoxOf(edge));
  int pairs = 0;
  for (std::size_t i = 0; i < lines.size() && pairs < Many; ++i)
    pairs += static_cast<int>(std::count_if(lines.begin(), lines.begin() + static_cast<std::ptrdiff_t>(i),
                                            [&](const Bnd_Box& other) { return !other.IsOut(lines[i]); }));
  return pairs >= Many;
}

static std::vector<TopoDS_Face> ShadowOf(const TopoDS_Shape& solid, const gp_Ax3& frame, bool isPlain) {
  const TopoDS_Shape drawing = DrawingOf(solid, frame, isPlain);
  TopoDS_Shape wires, cells;
  if (HasManyFreeCrossings(drawing) || BOPAlgo_Tools::EdgesToWires(drawing, wires) != 0 ||
      !BOPAlgo_Tools::WiresToFaces(wires, cells))
    return {};
  const std::shared_ptr<Rays> rays = RaysThrough(solid);
  const Bnd_Box box = BoxOf(solid);
  const double largest = box.SquareExtent();
  const double farAway = std::sqrt(largest) + frame.Location().Distance(box.CornerMin());
  std::vector<TopoDS_Shape> covered;
  for (const TopoDS_Face& cell : EachFace(cells)) {
    if (MeasureArea(cell).amount > largest) continue;  // everything outside
    const gp_Lin sight(InnerPoint(cell), frame.Direction());
    if (!rays->Cross(sight, -farAway, farAway).empty()) covered.push_back(cell);
  }
  if (covered.empty()) return {};
  SurfaceMerger merger(covered.size() > 1 ? GeneralFuse(covered).shape : covered[0]);
  merger.Build();
  return FacesIn(merger.Shape());
}

std::vector<TopoDS_Face> SilhouetteOf(const TopoDS_Shape& solid, const gp_Ax3& frame) {
  return OrNone([&] { return ShadowOf(solid, frame, false); });
}

static bool HasPlainBorder(const TopoDS_Shape& face) {
  return std::ranges::all_of(EachEdge(face), [](const TopoDS_Edge& edge) { return IsPlain(edge); });
}

// Of lines and arcs alone, else nothing: prisms with free-form walls take the kernel very long to cut with.
static std::vector<TopoDS_Face> PlainSilhouetteOf(const TopoDS_Shape& solid, const gp_Ax3& frame) {
  std::vector<TopoDS_Face> shadow = OrNone([&] { return ShadowOf(solid, frame, true); });
  return std::ranges::all_of(shadow, HasPlainBorder) ? shadow : std::vector<TopoDS_Face>();
}

// Drawing a solid takes the kernel long, with the square of its faces.
static bool IsSimpleEnough(const TopoDS_Shape& solid) {
  constexpr int MostFaces = 200;
  return std::ranges::distance(EachFace(solid)) <= MostFaces;
}

std::optional<Prism> HullAlong(const TopoDS_Shape& solid, const gp_Dir& direction) {
  if (!IsSimpleEnough(solid)) return {};
  double height = 0;
  const std::vector<TopoDS_Face> shadow = PlainSilhouetteOf(solid, FrameAt(solid, direction, height));
  if (shadow.size() != 1) return {};
  const TopoDS_Face outline = FlatFaceIn(BRepTools::OuterWire(shadow[0]));
  return outline.IsNull() ? std::nullopt : std::optional(Prism{outline, direction, height});
}

std::vector<Prism> GapsAlong(const TopoDS_Shape& solid, const TopoDS_Shape& stock, const gp_Dir& direction) {
  if (!IsSimpleEnough(solid)) return {};
  double height = 0;
  const gp_Ax3 frame = FrameAt(stock, direction, height);
  const std::vector<TopoDS_Face> own = PlainSilhouetteOf(solid, frame);
  if (own.empty()) return {};
  const std::vector<TopoDS_Face> all = SilhouetteOf(stock, frame);
  if (all.size() != 1) return {};
  return OrNone([&] {
    TopoDS_Shape rest = all[0];
    for (const TopoDS_Face& shadow : own) rest = Minus(rest, shadow);
    std::vector<Prism> gaps;
    for (const TopoDS_Face& face : EachFace(rest))
      if (face.NbChildren() == 1 && HasPlainBorder(face)) gaps.push_back({face, direction, height});
    return gaps;
  });
}

}  // namespace kernel
