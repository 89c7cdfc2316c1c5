/*
 * Measures volume face by face: the share of a face is the signed room between it and a reference
 * plane, mostly found by integrating along its border. FacesExchanged finds the faces that only
 * one of two shapes has, GainBetween takes the shares of the gone ones from those of the new ones,
 * and SolidChange keeps both results. Faces that both solids have would cancel out, so they need
 * no measuring.
 */
#include "GainKernel.h"

#include <Geom2d_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <TopTools_MapOfShape.hxx>

#include "AxialPlaces.h"
#include "Quadrature.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

// Enough to be right within a thousandth.
int PiecesOf(const BRepAdaptor_Curve& curve) {
  if (curve.GetType() == GeomAbs_Line) return 1;
  return curve.GetType() == GeomAbs_Circle || curve.GetType() == GeomAbs_Ellipse ? 2 : 8;
}

// The point of the plane below a corner of the face: files may place a plane half a kilometre away, where nothing is
// left of the digits that tell small areas apart.
gp_Pnt PointNear(const TopoDS_Face& face, const gp_Pln& plane) {
  const TopExp_Explorer corner(face, TopAbs_VERTEX);
  if (!corner.More()) return plane.Location();
  const gp_Pnt point = BRep_Tool::Pnt(TopoDS::Vertex(corner.Current()));
  const gp_Vec normal(plane.Axis().Direction());
  return point.Translated(normal * gp_Vec(point, plane.Location()).Dot(normal));
}

// All borders count, each by what lies to the left of it.
FaceShare ShareOfPlane(const TopoDS_Face& face, const gp_Pln& plane, const gp_Pln& from,
                       const TopTools_MapOfShape& without) {
  const gp_Vec up(from.Axis().Direction());
  gp_Vec normal(plane.Axis().Direction());
  // Makes the normal leave the material. A left-handed frame and a reversed face each turn it
  // round; both together cancel out.
  if (plane.Direct() == (face.Orientation() == TopAbs_REVERSED)) normal.Reverse();
  const gp_Vec slope = up - normal * up.Dot(normal);
  // u runs straight up the slope, so that the height changes with u alone. A level plane has no
  // such direction, and normalizing its zero vector would fail; any direction in the plane will do
  // there.
  const gp_Vec across = slope.Magnitude() > 1e-9 ? slope.Normalized() : gp_Vec(plane.XAxis().Direction());
  const gp_Vec along = normal.Crossed(across);
  const gp_Pnt origin = PointNear(face, plane);
  const double height = gp_Vec(from.Location(), origin).Dot(up), steepness = across.Dot(up);
  double moment = 0;
  FaceShare share;
  const auto follow = [&](const TopoDS_Edge& edge) {
    const BRepAdaptor_Curve curve(edge);
    const double sign = edge.Orientation() == TopAbs_REVERSED ? -1 : 1;
    Integrate(curve.FirstParameter(), curve.LastParameter(), PiecesOf(curve), [&](double t, double weight) {
      gp_Pnt point;
      gp_Vec tangent;
      curve.D1(t, point, tangent);
      const double u = gp_Vec(origin, point).Dot(across), dv = sign * weight * tangent.Dot(along);
      // By Green's theorem, u dv adds up to the area around the border, and u * u / 2 dv to the
      // integral of u over the face. With u from 0 to 2 and v from 0 to 3, the side at u = 2 gives
      // 2 * 3 = 6 and 4 / 2 * 3 = 6, the other sides nothing.
      share.area += u * dv;
      moment += u * u / 2 * dv;
    });
  };
  for (const TopoDS_Shape& wire : EachPart(face))
    for (TopoDS_Iterator edge(wire); edge.More() && !without.Contains(wire); edge.Next())
      if (!BRep_Tool::Degenerated(TopoDS::Edge(edge.Value()))) follow(TopoDS::Edge(edge.Value()));
  // The height is linear in u, so the two sums suffice. The last factor projects the face onto the
  // reference plane and is negative where it looks down: a level face of area 6 at height 5 gives
  // 30 or -30.
  share.volume = (height * share.area + steepness * moment) * normal.Dot(up);
  return share;
}

FaceShare ShareOfRound(const TopoDS_Face& face, const gp_Pln& from) {
  const gp_Vec up(from.Axis().Direction());
  // Taken forward, so that the borders run to suit the surface's own normal, u x v. For a reversed
  // face the sign of the volume is turned at the end.
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  const BRepAdaptor_Surface surface(forward, false);
  const int pieces = surface.GetType() < GeomAbs_BezierSurface ? 1 : 4;
  constexpr int Winding = 8;  // where round faces meet
  std::optional<double> start;
  FaceShare share;
  for (const TopoDS_Edge& edge : EachEdge(forward)) {
    const auto [image, first, last] = ImageOn(forward, edge);
    if (image.IsNull()) continue;
    // Any fixed u can start the strips, since dv adds up to zero around closed borders; one on the
    // border keeps them short.
    if (!start) start = image->Value(first).X();
    const double sign = edge.Orientation() == TopAbs_REVERSED ? -1 : 1;
    const int parts = image->IsKind(STANDARD_TYPE(Geom2d_Line)) ? pieces : Winding;
    Integrate(first, last, parts, [&](double t, double weight) {
      gp_Pnt2d at;
      gp_Vec2d tangent;
      image->D1(t, at, tangent);
      const double dv = sign * weight * tangent.Y();
      if (std::abs(dv) < 1e-15) return;
      // On a cylinder, half a turn (3.14 / 4, cut to 0) stays at one piece, while a whole turn
      // (6.28 / 4, cut to 1) gets a second.
      const int turns = surface.IsUPeriodic() ? static_cast<int>(std::abs(at.X() - *start) / 4) : 0;
      const int across = pieces + turns;  // a whole turn takes two
      Integrate(*start, at.X(), across, [&](double u, double width) {
        gp_Pnt point;
        gp_Vec alongU, alongV;
        surface.D1(u, at.Y(), point, alongU, alongV);
        const gp_Vec normal = alongU.Crossed(alongV);
        share.area += normal.Magnitude() * width * dv;
        share.volume += gp_Vec(from.Location(), point).Dot(up) * normal.Dot(up) * width * dv;
      });
    });
  }
  if (face.Orientation() == TopAbs_REVERSED) share.volume = -share.volume;
  return share;
}

}  // namespace

bool IsFlat(const TopoDS_Face& face) {
  TopLoc_Location location;
  const Handle(Geom_Surface)& surface = BRep_Tool::Surface(face, location);
  if (!surface->IsKind(STANDARD_TYPE(Geom_RectangularTrimmedSurface)))
    return surface->DynamicType() == STANDARD_TYPE(Geom_Plane);
  return BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane;
}

bool LookAlike(const TopoDS_Face& one, const TopoDS_Face& other) {
  if (IsFlat(one) && IsFlat(other))
    return PlaneNear(one).Axis().Direction().Dot(PlaneNear(other).Axis().Direction()) > 0;
  // In a hole, the normal that leaves the material points back at the axis, against the way from
  // the axis to the surface.
  const auto isHollow = [](const TopoDS_Face& face) {
    const gp_Pnt2d anywhere(0, 0);
    return FromAxis(FormOf(face).frame.Axis(), PointAt(face, anywhere)).Dot(OutwardNormal(face, anywhere)) < 0;
  };
  const auto isRound = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Cylinder; };
  return !isRound(one) || !isRound(other) || isHollow(one) == isHollow(other);
}

bool IsUpright(const TopoDS_Face& face, const gp_Dir& up, double angle) {
  const BRepAdaptor_Surface surface(face, false);
  if (surface.GetType() == GeomAbs_Plane) return surface.Plane().Axis().Direction().IsNormal(up, angle);
  return surface.GetType() == GeomAbs_Cylinder && surface.Cylinder().Axis().Direction().IsParallel(up, angle);
}

gp_Pln PlaneNear(const TopoDS_Face& face) {
  const bool isFlat = IsFlat(face);  // then any point of the surface will do
  const gp_Pnt2d at = isFlat ? gp_Pnt2d(0, 0) : InnerParameter(face);
  const TopoDS_Shape corner = TopExp_Explorer(face, TopAbs_VERTEX).Current();
  return gp_Pln(isFlat ? BRep_Tool::Pnt(TopoDS::Vertex(corner)) : PointAt(face, at), OutwardNormal(face, at));
}

// Only flat faces heed the wires to leave out, and their area then lacks these, too. The
// uncertainty is a fraction of the volume, by the kind of surface: a share of -2000 on a cylinder
// may be off by 0.2.
FaceShare ShareOf(const TopoDS_Face& face, const gp_Pln& from, const TopTools_MapOfShape& without) {
  constexpr double FlatOnes = 1e-6, RoundOnes = 1e-4, FreeForms = 1e-3;
  const BRepAdaptor_Surface surface(face, false);
  const bool isFlat = surface.GetType() == GeomAbs_Plane;
  FaceShare share = isFlat ? ShareOfPlane(face, surface.Plane(), from, without) : ShareOfRound(face, from);
  share.uncertain = std::abs(share.volume) * (isFlat                               ? FlatOnes
                                              : surface.GetType() <= GeomAbs_Torus ? RoundOnes
                                                                                   : FreeForms);
  return share;
}

double AreaOf(const TopoDS_Face& face) {
  return IsFlat(face) ? ShareOf(face, PlaneNear(face)).area : MeasureArea(face).amount;
}

double RoughAreaOf(const TopoDS_Face& face) {
  return std::abs(ShareOf(face, gp_Pln()).area);
}

gp_Vec DirectedAreaOf(const TopoDS_Face& face) {
  if (IsFlat(face)) return gp_Vec(OutwardNormal(face, gp_Pnt2d(0, 0))) * RoughAreaOf(face);
  std::optional<gp_Pnt> from;
  gp_Vec sum;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (BRep_Tool::Degenerated(edge)) continue;
    const double half = edge.Orientation() == TopAbs_REVERSED ? -0.5 : 0.5;
    const BRepAdaptor_Curve curve(edge);
    // Around closed borders the tangents add up to zero, so any point can serve as the origin; one
    // on the border keeps the products small.
    if (!from) from = curve.Value(curve.FirstParameter());
    const int pieces = curve.GetType() == GeomAbs_Line ? 1 : 8;
    Integrate(curve.FirstParameter(), curve.LastParameter(), pieces, [&](double t, double width) {
      gp_Pnt point;
      gp_Vec tangent;
      curve.D1(t, point, tangent);
      sum += gp_Vec(*from, point).Crossed(tangent) * (half * width);
    });
  }
  return sum;
}

Gain GainBetween(std::vector<TopoDS_Face> gone, std::vector<TopoDS_Face> come, const gp_Pln& from) {
  // Those whose other side is level with them all along the way up neither gain nor lose anything.
  const auto isUpright = [&](const TopoDS_Face& face) { return IsUpright(face, from.Axis().Direction()); };
  // This has to come before the wires are gathered. A wire shared only with an upright face would
  // otherwise be left out of the other face, with nothing to balance it.
  std::erase_if(gone, isUpright), std::erase_if(come, isUpright);
  // A wire that an old and a new flat face share lies in the plane of both and adds the same to
  // each, so leaving it out of both changes nothing.
  TopTools_MapOfShape borders, same;  // holes that stay need not be looked at
  for (const TopoDS_Face& face : gone)
    for (const TopoDS_Shape& wire : EachPart(face)) borders.Add(wire);
  for (const TopoDS_Face& face : come)
    for (const TopoDS_Shape& wire : EachPart(face))
      if (borders.Contains(wire)) same.Add(wire);
  Gain gain;
  const auto add = [&](const std::vector<TopoDS_Face>& faces, int sign) {
    for (const TopoDS_Face& face : faces) {
      const FaceShare share = ShareOf(face, from, same);
      // A lid of area 6 that rises from height 0 to 2 takes away 0 and adds 12. Uncertainties add
      // up whatever the sign, because errors need not cancel.
      gain.amount += sign * share.volume;
      gain.uncertain += share.uncertain;
    }
  };
  add(gone, -1), add(come, 1);
  return gain;
}

// An explorer, and a map of shapes, would take several times as long on large solids.
template <class Visit>
static void VisitFaces(const TopoDS_Shape& shape, const Visit& visit) {
  if (shape.IsNull()) return;
  if (shape.ShapeType() == TopAbs_FACE) return visit(shape);
  for (const TopoDS_Shape& child : EachPart(shape)) VisitFaces(child, visit);
}

static FacesOfTwo Compared(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  // One face can stand in several places, such as both ends of a swept profile.
  using Stand = std::pair<const TopoDS_TShape*, int>;
  // A face is known by its shared geometry and its place, not by its orientation: one that was
  // merely turned round counts as kept.
  const auto standOf = [](const TopoDS_Shape& face) {
    return Stand(face.TShape().get(), face.Location().IsIdentity() ? 0 : face.Location().HashCode(IntegerLast()));
  };
  const auto standsIn = [&](const TopoDS_Shape& shape) {
    std::vector<Stand> faces;
    VisitFaces(shape, [&](const TopoDS_Shape& face) { faces.push_back(standOf(face)); });
    std::ranges::sort(faces);
    return faces;
  };
  const auto onlyIn = [&](const TopoDS_Shape& shape, const std::vector<Stand>& others) {
    std::vector<TopoDS_Face> faces;
    VisitFaces(shape, [&](const TopoDS_Shape& face) {
      if (!std::binary_search(others.begin(), others.end(), standOf(face))) faces.push_back(TopoDS::Face(face));
    });
    return faces;
  };
  return {onlyIn(before, standsIn(after)), onlyIn(after, standsIn(before))};
}

// Whoever checks an edit asks about the same two solids. Other shapes may still be under construction.
FacesOfTwo FacesExchanged(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  const auto isSolid = [](const TopoDS_Shape& shape) { return !shape.IsNull() && shape.ShapeType() == TopAbs_SOLID; };
  if (!isSolid(before) || !isSolid(after)) return Compared(before, after);
  const WorkTask task = WorkTask("FacesExchanged") << before << after;
  // The cast is unchecked, so whatever is kept under this task name has to be a FacesOfTwo.
  auto exchanged = std::static_pointer_cast<FacesOfTwo>(task.Kept());
  if (!exchanged) task.Keep(exchanged = std::make_shared<FacesOfTwo>(Compared(before, after)));
  return *exchanged;
}

static bool IsThread(const TopoDS_Face& face) {
  constexpr int MostEdges = 4;
  if (face.NbChildren() != 1 || TopoDS_Iterator(face).Value().NbChildren() > MostEdges) return false;
  constexpr double Longest = 1e6;  // of all that is modelled
  const double area = RoughAreaOf(face);
  // The first test spares the box for faces too large to be threads at any length. The second asks
  // for a mean width below 1e-7: 50 long and 1e-8 wide makes 5e-7, less than 50 * 1e-7 = 5e-6.
  return area < Precision::Confusion() * Longest &&
         area < Precision::Confusion() * std::sqrt(BoxOf(face).SquareExtent());
}

bool HasNewThreads(const FacesOfTwo& exchanged) {
  // If a thread is among the faces that are gone, one that has come may be just its changed
  // successor, so it does not count as new.
  return std::ranges::any_of(exchanged.come, IsThread) && std::ranges::none_of(exchanged.gone, IsThread);
}

SolidChange::SolidChange(const TopoDS_Shape& before, const TopoDS_Shape& after)
    : before(before), after(after), exchanged(FacesExchanged(before, after)) {
  for (const TopoDS_Face& face : exchanged.gone)
    for (const TopoDS_Shape& wire : EachPart(face)) oldBorders.Add(wire);
}

const Gain& SolidChange::GainNear(const TopoDS_Face& face) const {
  // Only the first call measures; later ones get the same gain whatever face they name. The
  // reference lives as long as this object, and the first call writes to it although the method is
  // const.
  if (!_Gain) _Gain = GainBetween(exchanged.gone, exchanged.come, PlaneNear(face));
  return *_Gain;
}

}  // namespace kernel
