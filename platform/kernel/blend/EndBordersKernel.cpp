/*
 * Prepares the borders at the ends of given edges, so that their curves can be followed beyond
 * where they end now. BordersBeside collects these borders as link numbers, which TurnArcs and
 * LengthenSplines then take together with the same graph. Both write into the stored curves of the
 * edges in place, so whatever shares such an edge sees the change. ExactEnds leaves the solid
 * alone and returns planes that stand more exactly along the edges' walls, for the caller to
 * apply.
 */
#include "EndBordersKernel.h"

#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Line.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Plane.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <numbers>

#include "EditEffort.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "StoredCurves.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// The same curve with later parameters; null where its kind has no such thing.
Handle(Geom2d_Curve) Later(const Handle(Geom2d_Curve) & curve, double shift) {
  // The bounds of a trimmed curve would no longer fit the new parameters, so only its basis goes
  // on; the edge keeps the range.
  if (const auto trimmed = Handle(Geom2d_TrimmedCurve)::DownCast(curve); !trimmed.IsNull())
    return Later(trimmed->BasisCurve(), shift);
  const Handle(Geom2d_Curve) later = Handle(Geom2d_Curve)::DownCast(curve->Copy());
  if (const auto line = Handle(Geom2d_Line)::DownCast(later); !line.IsNull()) {
    // Moved back by the shift, so that a point that was at 3 is at 5 after a shift of 2.
    line->Translate(gp_Vec2d(line->Direction()) * -shift);
  } else if (const auto circle = Handle(Geom2d_Circle)::DownCast(later); !circle.IsNull()) {
    // A circle that is not direct runs clockwise, so turning it back means the other sign.
    circle->Rotate(circle->Location(), circle->Circ2d().IsDirect() ? -shift : shift);
  } else if (const auto spline = Handle(Geom2d_BSplineCurve)::DownCast(later); !spline.IsNull()) {
    TColStd_Array1OfReal knots(1, spline->NbKnots());
    spline->Knots(knots);
    for (double& knot : knots) knot += shift;
    spline->SetKnots(knots);
  } else {
    return {};
  }
  return later;
}

// Gives the points of an arc later parameters without moving them. The images are all found before
// anything is written, so an arc with one that cannot follow, such as on a seam, stays untouched.
void Turn(const TopoDS_Edge& arc, const Handle(Geom_Circle) & circle, double shift) {
  BRep_ListOfCurveRepresentation& curves = StoredCurvesOf(arc);
  std::vector<Handle(Geom2d_Curve)> images;
  for (const Handle(BRep_CurveRepresentation) & curve : curves) {
    if (!curve->IsCurveOnSurface()) continue;
    images.push_back(curve->IsCurveOnClosedSurface() ? Handle(Geom2d_Curve)() : Later(curve->PCurve(), shift));
    if (images.back().IsNull()) return;
  }
  const Handle(Geom_Circle) turned = Handle(Geom_Circle)::DownCast(circle->Copy());
  turned->Rotate(turned->Axis(), -shift);
  double first = 0, last = 0;
  BRep_Tool::Range(arc, first, last);
  // Runs in step with the first loop: curves on surfaces are ranged ones, so the test below does
  // not skip any of them.
  auto image = images.begin();
  for (const Handle(BRep_CurveRepresentation) & curve : curves) {
    const Handle(BRep_GCurve) ranged = Handle(BRep_GCurve)::DownCast(curve);
    if (ranged.IsNull()) continue;  // a mesh, or a mark of smoothness
    if (curve->IsCurveOnSurface()) curve->PCurve(*image++);
    if (curve->IsCurve3D()) curve->Curve3D(turned);
    ranged->SetRange(first + shift, last + shift);
  }
}

// How far the ends of a longer curve may miss the old ones, where the edge has a smaller
// tolerance.
constexpr double CLOSE = 1e-6;

// Where the faces beside the border meet: along the old curve, and beyond its ends as far as asked.
class LongerBorder {
 public:
  LongerBorder(const FaceGraph& graph, int link, double length)
      : _Edge(TopoDS::Edge(graph.Edge(link).Oriented(TopAbs_FORWARD))),
        _Old(_Edge),
        _IsSmooth(KindOfEdge(graph, link) == EdgeKind::Smooth) {
    double first = 0, last = 0;
    // The task gathers what the result depends on, so that a kept result is found again only for
    // the same edge, curve, length and surfaces.
    _Task << _Edge << BRep_Tool::Curve(_Edge, first, last) << length;
    for (const int side : {graph.Links()[link].first, graph.Links()[link].second}) {
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(_Edge, graph.Face(side), first, last);
      TopLoc_Location place;
      _Sheets.emplace_back(BRep_Tool::Surface(graph.Face(side), place));
      // The sheets hold the bare surfaces, so a face with a placement would be measured in the
      // wrong place.
      if (!place.IsIdentity() || image.IsNull()) throw KernelFailure("The border has no image.", {_Edge});
      _Task << _Sheets.back().Surface();
      _Images.push_back(image);
    }
    // Turns the length into a step of the parameter by the speed of the curve at that end: a
    // length of 2 at a speed of 4 gives 0.5. The lower bound avoids a division by zero.
    for (const double end : {_Old.FirstParameter(), _Old.LastParameter()})
      _Beyond.push_back(length / std::max(_Old.DN(end, 1).Magnitude(), Precision::Confusion()));
  }

  // False when it does not go on.
  bool Write() const {
    const Longer longer = FindOnce();
    if (longer.curve.IsNull()) return false;
    StoredCurvesOf(_Edge).Clear();
    const double tolerance = BRep_Tool::Tolerance(_Edge);
    BRep_Builder().UpdateEdge(_Edge, longer.curve, tolerance);
    // Flat faces need no stored image, as it can be found from the curve in space. The range is
    // set after the curves are in, so that it holds for the images too.
    for (const int side : {0, 1})
      if (!IsFlat(side)) BRep_Builder().UpdateEdge(_Edge, longer.images[side], _Sheets[side].Surface(), {}, tolerance);
    BRep_Builder().Range(_Edge, longer.first, longer.last);
    AdmitDeviation(_Edge);
    return true;
  }

 private:
  struct Longer {
    Handle(Geom_Curve) curve;
    Handle(Geom2d_Curve) images[2];
    double first = 0, last = 0;
  };

  // Fillets are tried in many orders, with the same borders at their ends.
  Longer FindOnce() const {
    constexpr size_t Most = 100;
    if (const auto known = std::static_pointer_cast<Longer>(_Task.Kept())) return *known;
    constexpr double Cost = 0.015;  // the faces beside it are free forms, most often
    EditEffort::Spend(Cost);
    // A failure leaves an empty result, which is kept as well, so that a border that does not go
    // on costs its effort only once.
    const auto longer = std::make_shared<Longer>(OrNone([&] { return Find(); }));
    _Task.Keep(longer, Most);
    return *longer;
  }

  Longer Find() const {
    const double from = _Old.FirstParameter() - _Beyond[0], to = _Old.LastParameter() + _Beyond[1];
    const CurvePiece whole = CurveThrough([&](double share) { return At(from + share * (to - from)); });
    // The new curve has parameters of its own, so the old ends are looked up on it. If it misses
    // one of them, the border would leave its corners, and the result is empty.
    const double first = NearestParameter(whole, _Old.Value(_Old.FirstParameter())),
                 last = NearestParameter(whole, _Old.Value(_Old.LastParameter()));
    for (const auto& [now, before] : {std::pair(first, _Old.FirstParameter()), std::pair(last, _Old.LastParameter())})
      if (whole.curve->Value(now).Distance(_Old.Value(before)) > std::max(BRep_Tool::Tolerance(_Edge), CLOSE))
        return {};
    const auto imageOn = [&](int side) {
      return IsFlat(side) ? Handle(Geom2d_Curve)() : ImageOn(_Sheets[side], whole, HintAt(side, Middle()));
    };
    return {whole.curve, {imageOn(0), imageOn(1)}, first, last};
  }

  bool IsFlat(int side) const { return _Sheets[side].Type() == GeomAbs_Plane; }
  double Middle() const { return (_Old.FirstParameter() + _Old.LastParameter()) / 2; }
  gp_Pnt2d HintAt(int side, double t) const { return _Images[side]->Value(t); }
  gp_Pnt At(double t) const {
    // Within the old range the clamp changes nothing and the old curve itself is used.
    const double end = std::clamp(t, _Old.FirstParameter(), _Old.LastParameter());
    if (t == end) return _Old.Value(t);
    if (_IsSmooth) return AlongRoundSide(end, t - end);
    gp_Pnt point;
    gp_Vec along, bend;
    _Old.D2(end, point, along, bend);
    // A guess from position, slope and bend at the end: for a step of 2, twice the slope and twice
    // the bend are added. MeetingPoint then looks for the place on both faces near it.
    const gp_Pnt near = point.Translated(along * (t - end) + bend * ((t - end) * (t - end) / 2));
    const auto met = MeetingPoint(near, {{&_Sheets[0], HintAt(0, end)}, {&_Sheets[1], HintAt(1, end)}}, {});
    if (!met) throw KernelFailure("The faces do not meet beyond their border.", {_Edge});
    return *met;
  }
  // Faces that touch tell little about where their border goes on. On a round one it mostly runs straight.
  gp_Pnt AlongRoundSide(double end, double way) const {
    // Relies on the order of the surface types in GeomAbs, where cylinder, cone, sphere and torus
    // follow the plane. If the first face is none of these, the second is taken, whatever it is.
    const int side = _Sheets[0].Type() != GeomAbs_Plane && _Sheets[0].Type() <= GeomAbs_Torus ? 0 : 1;
    gp_Pnt2d place;
    gp_Vec2d along, bend;
    _Images[side]->D2(end, place, along, bend);
    place.Translate(along * way + bend * (way * way / 2));
    return _Sheets[side].Surface()->Value(place.X(), place.Y());
  }

  // Has to stay before _Old, which is built from it, as members are initialized in the order of
  // their declaration.
  const TopoDS_Edge _Edge;
  const BRepAdaptor_Curve _Old;
  const bool _IsSmooth;  // the faces touch, which tells little about where the border goes on
  std::vector<Sheet> _Sheets;
  std::vector<Handle(Geom2d_Curve)> _Images;
  std::vector<double> _Beyond;  // of its parameters
  WorkTask _Task{"LongerBorder"};
};

}  // namespace

std::vector<int> BordersBeside(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges, double reach) {
  TopTools_IndexedMapOfShape passed, corners;
  for (const TopoDS_Edge& edge : edges) {
    passed.Add(edge);
    TopExp::MapShapes(edge, TopAbs_VERTEX, corners);
  }
  // The number of corners is taken before the walk adds more, so distances count from the ends of
  // the given edges alone and the walk cannot creep on. A border that leads out of reach is still
  // collected, but not what follows it.
  const auto isNear = [&, ends = corners.Extent()](const TopoDS_Vertex& corner) {
    for (int i = 1; i <= ends; i++)
      if (BRep_Tool::Pnt(corner).Distance(BRep_Tool::Pnt(TopoDS::Vertex(corners(i)))) < reach) return true;
    return false;
  };
  std::vector<int> borders;
  for (int i = 1; i <= corners.Extent(); i++)
    for (const int link : graph.LinksAt(TopoDS::Vertex(corners(i)))) {
      const TopoDS_Edge& edge = graph.Edge(link);
      if (passed.Contains(edge)) continue;
      passed.Add(edge);
      borders.push_back(link);
      for (const TopoDS_Vertex& end : {TopExp::FirstVertex(edge), TopExp::LastVertex(edge)})
        if (!corners.Contains(end) && isNear(end)) corners.Add(end);
    }
  return borders;
}

void TurnArcs(const FaceGraph& graph, const std::vector<int>& borders) {
  constexpr double Clear = 1;  // radians between an arc and the beginning of its circle
  for (const int link : borders) {
    const TopoDS_Edge& arc = graph.Edge(link);
    TopLoc_Location place;
    double first = 0, last = 0;
    const Handle(Geom_Circle) circle = Handle(Geom_Circle)::DownCast(BRep_Tool::Curve(arc, place, first, last));
    // The middle of the arc goes to pi: one from 0 to 1 then runs from about 2.64 to 3.64. One
    // from 2 to 4 is clear already, and for a full circle from 0 the shift is zero.
    if (!circle.IsNull() && (first < Clear || last > 2 * std::numbers::pi - Clear))
      Turn(arc, circle, std::numbers::pi - (first + last) / 2);
  }
}

bool LengthenSplines(const FaceGraph& graph, const std::vector<int>& borders, double length) {
  bool any = false;
  for (const int link : borders) {
    const FaceGraph::Link& border = graph.Links()[link];
    if (border.second < 0 || BRep_Tool::Degenerated(border.edge) ||
        BRepAdaptor_Curve(border.edge).GetType() != GeomAbs_BSplineCurve)
      continue;
    // With |= the call is made for each remaining border, even after one has succeeded.
    any |= OrNone([&] { return LongerBorder(graph, link, length).Write(); });  // else it stays as it is
  }
  return any;
}

std::vector<SurfaceChange> ExactEnds(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges) {
  constexpr double Least = 1e-15, Most = 1e-9;  // of an error, in radians
  std::map<int, gp_Vec> normals;                // of the planes that have some
  for (const TopoDS_Edge& edge : edges) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
    if (link.second < 0 || FormOf(edge).kind != CurveKind::Line) continue;
    const gp_Vec along(TangentAt(edge, ParameterAt(edge, 0.5)));
    for (const int side : {link.first, link.second}) {
      const SurfaceForm wall = FormOf(graph.Face(side));
      if (wall.kind != SurfaceKind::Plane) continue;
      // Lies in the wall, square to the edge. An end face that is square to the edge has no part
      // of its normal along it.
      const gp_Vec across = gp_Vec(wall.frame.Direction()).Crossed(along);
      for (const TopoDS_Vertex& corner : EachVertex(edge))
        for (const int end : graph.FacesAt(corner)) {
          const SurfaceForm form = FormOf(graph.Face(end));
          if (end == link.first || end == link.second || form.kind != SurfaceKind::Plane) continue;
          const auto known = normals.find(end);
          // Starts from the normal as corrected so far, so that what several walls ask for adds
          // up.
          const gp_Vec normal = known == normals.end() ? gp_Vec(form.frame.Direction()) : known->second;
          const double error = normal.Dot(across);
          // Takes out the part along `across`: a normal of (1e-10, 0, 1) with `across` along x
          // becomes (0, 0, 1). A larger error counts as a real slant and stays.
          if (std::abs(error) > Least && std::abs(error) < Most) normals[end] = normal - error * across;
        }
    }
  }
  std::vector<SurfaceChange> ends;
  // The plane turns about an inner point of its face, so it hardly moves: at 1e-9 radians, a
  // corner 1000 away shifts by 1e-6.
  for (const auto& [end, normal] : normals)
    ends.push_back({graph.Face(end), new Geom_Plane(InnerPoint(graph.Face(end)), normal)});
  return ends;
}

}  // namespace kernel
