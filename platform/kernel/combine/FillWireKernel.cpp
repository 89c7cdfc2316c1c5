/*
 * Closes a wire with faces, going from the simplest answer to the freest. FillWire tries a flat
 * face, part of a ball, the surfaces of the neighbouring faces run on, and then a free-form
 * filling, with two flat faces over a ridge as the last resort. The helpers mostly answer with
 * something empty where they do not fit, so control falls to the next attempt, while FillFreely
 * throws. Edges or faces to be met inside the border skip the other attempts. WallAround finds
 * contacts on a solid, and EndsAndSideOfSheet parts the border of a bent sheet into flat pieces by
 * trying runs of consecutive edges.
 */
#include "FillWireKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepLib_FindSurface.hxx>
#include <BRepOffsetAPI_MakeFilling.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <GeomConvert.hxx>
#include <GeomFill_BSplineCurves.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Edge.hxx>
#include <ShapeFix_Shape.hxx>
#include <TopoDS_Shell.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"
#include "WallKernel.h"

inline namespace kernel {

namespace {

bool IsSmooth(const FillingContact& contact) {
  return contact.continuity > 0 && !contact.face.IsNull();
}

// Whether every edge of the wire is to run on smoothly into a face.
bool IsSmoothAllAround(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  // An empty list has to be ruled out first, because all_of holds for it. The count is compared so
  // that an edge without a contact makes the answer false.
  return !contacts.empty() && std::ssize(contacts) == std::ranges::distance(EachEdge(wire)) &&
         std::ranges::all_of(contacts, IsSmooth);
}

// The edge as it runs around the face.
TopoDS_Edge EdgeOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  // IsSame ignores orientation, so what comes back is the face's own use of the edge, in its
  // direction. An edge the face does not have comes back as it was given.
  for (const TopoDS_Edge& each : EachEdge(face))
    if (each.IsSame(edge)) return each;
  return edge;
}

// Where a smooth lid over a circle begins: all around it leaves the faces this far outwards and upwards.
struct Rim {
  CurveForm circle;
  double outwards = 0, upwards = 0;
};

// Measures the angle at which the faces leave the circle and gives none unless it is the same all
// around. Needs at least one contact. Contacts that ask for more than tangency are refused, since
// a ball has a curvature of its own.
std::optional<Rim> RimOf(const std::vector<FillingContact>& contacts) {
  constexpr int Steps = 4;
  constexpr double MostAskew = 1e-3;
  Rim rim{FormOf(contacts[0].edge)};
  const gp_Dir up = rim.circle.frame.Direction();
  bool isFirst = true;
  for (const FillingContact& contact : contacts) {
    const CurveForm form = FormOf(contact.edge);
    if (form.kind != CurveKind::Circle || contact.continuity > 1 ||
        std::abs(form.radius - rim.circle.radius) > LengthTolerance ||
        form.frame.Location().Distance(rim.circle.frame.Location()) > LengthTolerance ||
        !form.frame.Direction().IsParallel(up, 1e-6))
      return {};
    // The direction around the face matters here: tangent cross outward normal then points out of
    // the face, to where the lid goes on. With the edge the other way round it would point back
    // into the face.
    const TopoDS_Edge edge = EdgeOn(contact.face, contact.edge);
    // Five points on an edge, at 0, 1/4, 1/2, 3/4 and 1. The first one of all sets the angle that
    // the others are held against.
    for (int i = 0; i <= Steps; i++) {
      const double at = ParameterAt(edge, double(i) / Steps);
      const gp_Dir ahead =
          gp_Vec(TangentAt(edge, at)).Crossed(OutwardNormal(contact.face, ParameterOn(contact.face, edge, at)));
      const gp_Dir out(gp_Vec(rim.circle.frame.Location(), BRepAdaptor_Curve(edge).Value(at)));
      if (isFirst) rim.outwards = ahead.Dot(out), rim.upwards = ahead.Dot(up), isFirst = false;
      if (std::hypot(ahead.Dot(out) - rim.outwards, ahead.Dot(up) - rim.upwards) > MostAskew) return {};
    }
  }
  return rim;
}

// Images of circles that run askew over a ball are approximations: how far off they are has to be measured.
void MatchImages(const RunningEdges& border) {
  for (const TopoDS_Edge& edge : border) {
    // BRepLib::SameParameter passes over edges that are already flagged, so the flag has to go
    // first.
    BRep_Builder().SameParameter(edge, Standard_False);
    BRepLib::SameParameter(edge, LengthTolerance);
  }
}

// A part of a ball over a circle, which the faces around meet smoothly, all at one angle: a face over each edge of the
// circle, up to the highest point. Its poles lie beside each of them. Null for other wires.
TopoDS_Shape DomeOver(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  // One closed edge has a single corner and so a single rib, which cannot bound a face on two
  // sides. Hence at least two edges.
  if (!IsSmoothAllAround(wire, contacts) || contacts.size() < 2) return {};
  const std::optional<Rim> rim = RimOf(contacts);
  // Where the faces lead on almost within the circle's plane, the division by the upwards part
  // below would give a ball of boundless size.
  if (!rim || std::abs(rim->upwards) < SmoothAngle) return {};
  // The ball's radius has to be square to the direction in which the faces leave. With radius 3,
  // outwards 0.6 and upwards 0.8, the centre lies 3 * 0.6 / 0.8 = 2.25 above the circle and the
  // ball's radius is hypot(3, 2.25) = 3.75, so the top is 6 above the circle. Outwards 0, as on a
  // straight tube, gives half a ball; a negative value puts the centre below and gives a flatter
  // cap.
  const double radius = rim->circle.radius, below = radius * rim->outwards / rim->upwards,
               ball = std::hypot(radius, below);
  const gp_Vec up = gp_Vec(rim->circle.frame.Direction()) * (rim->upwards > 0 ? 1 : -1);
  const gp_Pnt foot = rim->circle.frame.Location(),
               centre = foot.Translated(gp_Vec(rim->circle.frame.Direction()) * below);
  // Seen from the centre, the circle lies asin(outwards) below the ball's equator and the bottom
  // 90 degrees below it. The pole goes halfway between them, off the dome: for outwards 0 that is
  // 45 degrees down.
  const double lean = (M_PI / 2 + std::asin(std::clamp(rim->outwards, -1., 1.))) / 2;  // the pole's, below the circle
  const BRep_Builder builder;
  TopoDS_Vertex top;
  builder.MakeVertex(top, centre.Translated(up * ball), LengthTolerance);
  TopTools_IndexedMapOfShape corners;
  std::vector<TopoDS_Edge> ribs;
  // Ribs are kept by corner, with the index in the map one ahead of that in the list. Two
  // neighbouring faces thus get the same edge, which is what joins them in the shell.
  const auto ribAt = [&](const TopoDS_Vertex& corner) {  // from the circle to the top
    if (const int known = corners.FindIndex(corner)) return ribs[known - 1];
    corners.Add(corner);
    const gp_Pnt from = BRep_Tool::Pnt(corner);
    const gp_Vec ahead =
        gp_Vec(foot, from).Normalized() * rim->outwards + gp_Vec(rim->circle.frame.Direction()) * rim->upwards;
    return ribs.emplace_back(
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, ahead, BRep_Tool::Pnt(top)).Value(), corner, top).Edge());
  };
  TopoDS_Shell dome;
  builder.MakeShell(dome);
  for (const FillingContact& contact : contacts) {
    // Two faces that meet in an edge run along it in opposite directions, so the dome takes it
    // against the contact's face.
    const TopoDS_Edge edge = TopoDS::Edge(EdgeOn(contact.face, contact.edge).Reversed());
    const gp_Pnt middle = MiddlePoint(edge);
    const gp_Vec out = gp_Vec(foot, middle).Normalized();
    // The second direction is square to the pole and sets where the seam starts: downwards, away
    // from the face above this edge.
    const gp_Vec pole = out * std::cos(lean) - up * std::sin(lean), begin = out * -std::sin(lean) - up * std::cos(lean);
    TopoDS_Face like;
    const Handle(Geom_Surface) surface = new Geom_SphericalSurface(gp_Ax3(centre, pole, begin), ball);
    builder.MakeFace(like, surface, LengthTolerance);
    // The ball's own normal points away from its centre. Where the neighbour's normal points
    // towards the centre, the face is turned so that both show the same side.
    if (OutwardNormal(contact.face, middle).Dot(gp_Vec(centre, middle)) < 0) like.Reverse();
    const RunningEdges border{edge, ribAt(TopExp::LastVertex(edge, true)),
                              TopoDS::Edge(ribAt(TopExp::FirstVertex(edge, true)).Reversed())};
    const TopoDS_Face face = FaceWithBorders(
        like, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
    if (face.IsNull()) return {};
    MatchImages(border);
    // One bad face gives up the whole dome, as a shell with a gap would not close the wire.
    if (!BRepCheck_Analyzer(face).IsValid()) return {};
    builder.Add(dome, face);
  }
  return dome;
}

// A free form that has lost its way leaves its border far behind.
bool LeavesBehind(const TopoDS_Face& face, const TopoDS_Wire& border) {
  // The border's box may be passed by half its diagonal on all sides: about 25 for a flat border
  // of 30 by 40.
  Bnd_Box around = BoxOf(border);
  around.Enlarge(std::sqrt(around.SquareExtent()) / 2);
  const Bnd_Box box = BoxOf(face);
  return around.IsOut(box.CornerMin()) || around.IsOut(box.CornerMax());
}

// No border needs a larger face than a circle of its length.
bool IsBlownUp(const TopoDS_Face& face, const TopoDS_Wire& border) {
  // A circle of length L has the area L * L / (4 * pi). A square of side 10 has length 40, so the
  // circle has about 127 and the limit is about 153, well above the 100 that the square needs.
  constexpr double Most = 1.2;
  const double length = MeasureLength(border).amount;
  return MeasureArea(face).amount > Most * length * length / (4 * M_PI);
}

// A plain blend between four edges, which get images on it. Null for other wires, and where it is not sound.
TopoDS_Face BlendBetween(const TopoDS_Wire& wire) {
  std::vector<Handle(Geom_BSplineCurve)> sides;
  for (const TopoDS_Edge& edge : EachEdge(wire)) {
    const auto [curve, first, last] = PieceOf(edge);
    if (curve.IsNull()) return {};
    sides.push_back(GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, first, last)));
  }
  // The blend below takes exactly four sides. An edge without a curve in space has already ended
  // the attempt above.
  if (sides.size() != 4) return {};
  return OrNone([&] {  // the ends of the edges may not be exactly at one place
    GeomFill_BSplineCurves blend;
    blend.Init(sides[0], sides[1], sides[2], sides[3], GeomFill_StretchStyle);
    // Which way round the wire bounds the surface from inside is not known beforehand. Both are
    // tried, and the one with a positive area and a sound face is taken.
    for (const TopoDS_Shape& border : {TopoDS_Shape(wire), wire.Reversed()}) {
      TopoDS_Face face;
      BRep_Builder().MakeFace(face, blend.Surface(), LengthTolerance);
      BRep_Builder().Add(face, border);
      for (const TopoDS_Edge& edge : EachEdge(wire)) {
        // The edges themselves are changed here, as they get images on the new surface. Callers
        // should pass a copy of a wire that others still use.
        ShapeFix_Edge().FixAddPCurve(edge, face, false);
        BRepLib::SameParameter(edge, 1e-5);
      }
      if (MeasureArea(face).amount > 0 && IsSound(face, [](auto&) { return false; })) return face;
    }
    return TopoDS_Face();
  });
}

// The work grows with the square of the number of edges: 32 of them make 496 pairs of corners for
// a ridge, and up to 960 runs for the ends of a sheet.
constexpr int MostEdgesToPart = 32;

// The explorer goes from edge to connected edge, so neighbours in the list share a corner. All
// that cuts the border into runs by index relies on this order.
RunningEdges BorderOf(const TopoDS_Wire& wire) {
  RunningEdges border;
  for (BRepTools_WireExplorer it(wire); it.More(); it.Next()) border.push_back(it.Current());
  return border;
}

// Null where a closed run of edges lies in no plane.
TopoDS_Face FlatFaceOver(const RunningEdges& closed) {
  BRepBuilderAPI_MakeWire wire;
  wire.Add(ListOf(closed));
  const TopoDS_Face face = PlanarFace(wire.Wire());
  // A run that is straight and closed by a straight edge encloses nothing, and the area test sorts
  // it out.
  if (face.IsNull() || !BRepCheck_Analyzer(face).IsValid() || MeasureArea(face).amount < LengthTolerance) return {};
  // The face is turned so that its border runs the way the given edges do. Faces on both sides of
  // a shared edge then fit together.
  return EdgeOn(face, closed[0]).Orientation() == closed[0].Orientation() ? face : TopoDS::Face(face.Reversed());
}

// Closes a run by a straight edge, its last one.
RunningEdges ClosedStraight(RunningEdges run) {
  // The run must not be empty. Where it ends at the point where it began there is no line to build
  // and the conversion throws, so callers wrap this in OrNone.
  run.push_back(BRepBuilderAPI_MakeEdge(TopExp::LastVertex(run.back(), true), TopExp::FirstVertex(run[0], true)));
  return run;
}

// Two flat faces side by side, as over a ridge, where no smooth one has the wire's corners. None for other wires.
std::vector<TopoDS_Face> FacesOverRidge(const TopoDS_Wire& wire) {
  const RunningEdges border = BorderOf(wire);
  const int count = static_cast<int>(border.size());
  // Tries a ridge between each pair of corners. With four edges, first 1 and last 3 give edges 1
  // and 2 on one side and edges 3 and 0 on the other. The first pair with two flat faces wins.
  for (int first = 0; first < count && count <= MostEdgesToPart; first++)
    for (int last = first + 1; last < count; last++) {
      const std::vector<TopoDS_Face> faces = OrNone([&]() -> std::vector<TopoDS_Face> {
        const RunningEdges one = ClosedStraight({border.begin() + first, border.begin() + last});
        const TopoDS_Face face = FlatFaceOver(one);
        if (face.IsNull()) return {};
        RunningEdges other(border.begin() + last, border.end());
        other.insert(other.end(), border.begin(), border.begin() + first);
        // The same ridge edge, turned round, and not a new one: so the two faces share it.
        other.push_back(TopoDS::Edge(one.back().Reversed()));
        const TopoDS_Face beside = FlatFaceOver(other);
        return beside.IsNull() ? std::vector<TopoDS_Face>() : std::vector{face, beside};
      });
      if (!faces.empty()) return faces;
    }
  return {};
}

// An open end of a bent sheet: edges in one plane, from the first one on.
struct SheetEnd {
  // The run may pass the end of the border's list and go on at its start. The closed edges hold
  // the run and then the straight edge that closes it.
  int first = 0, count = 0;
  RunningEdges closed;
  TopoDS_Face face;
};

// The longest one that begins at this edge. What lies on a face of the sheet is no end of it.
std::optional<SheetEnd> EndFrom(int first, const RunningEdges& border, const std::vector<FillingContact>& contacts) {
  const int count = static_cast<int>(border.size());
  const auto liesOnSheet = [&](const TopoDS_Face& face, const RunningEdges& run) {
    return std::ranges::any_of(contacts, [&](const FillingContact& contact) {
      return std::ranges::any_of(run, [&](const TopoDS_Edge& edge) { return edge.IsSame(contact.edge); }) &&
             !contact.face.IsNull() && OnSameSurface(face, contact.face);
    });
  };
  // Going down from the longest run makes the first hit the longest. At least two edges stay
  // outside it, for the side or another end.
  for (int length = count - 2; length >= 1; length--) {
    RunningEdges run;
    for (int i = 0; i < length; i++) run.push_back(border[(first + i) % count]);
    const RunningEdges closed = OrNone([&] { return ClosedStraight(run); });
    const TopoDS_Face face = closed.empty() ? TopoDS_Face() : OrNone([&] { return FlatFaceOver(closed); });
    if (!face.IsNull() && !liesOnSheet(face, run)) return SheetEnd{first, length, closed, face};
  }
  return {};
}

// Where a filling would have to bend far out of the wire's own plane, the kernel gives a sharp one instead.
bool RunsOnSmoothly(const TopoDS_Face& filling, const FillingContact& contact) {
  constexpr double MostBend = 0.05;
  const gp_Pnt middle = MiddlePoint(contact.edge);
  // The bound is in radians, about 3 degrees. Opposite normals count as parallel too, so it does
  // not matter which way the filling faces. Only the middle of the edge is looked at.
  return OutwardNormal(filling, middle).IsParallel(OutwardNormal(contact.face, middle), MostBend);
}

// The faces around a hole in them lead into it: what fills it goes on smoothly from them all. Empty for other borders,
// as the end of a tube.
std::vector<FillingContact> SmoothContacts(const TopoDS_Wire& wire, std::vector<FillingContact> contacts) {
  // The cosine of 60 degrees: a face may lead at most that far away from the direction to the
  // middle. At the end of a straight round tube the faces lead along the axis, which gives 0, so
  // nothing is returned.
  constexpr double Inwards = 0.5;  // of what leads to the middle
  const gp_Pnt middle = MeasureLength(wire).centre;
  for (FillingContact& contact : contacts) {
    if (contact.face.IsNull()) return {};
    const TopoDS_Edge edge = EdgeOn(contact.face, contact.edge);
    const double at = ParameterAt(edge, 0.5);
    const gp_Vec ahead =
        gp_Vec(TangentAt(edge, at)).Crossed(OutwardNormal(contact.face, ParameterOn(contact.face, edge, at)));
    if (ahead.Dot(gp_Vec(MiddlePoint(edge), middle).Normalized()) < Inwards) return {};
    // Only raises what was asked for: a contact with continuity 2 keeps it. The list is a copy, so
    // the caller's contacts stay as they are.
    contact.continuity = std::max(contact.continuity, 1);
  }
  return contacts;
}

KernelResult FillFreely(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                        const std::vector<FillingContact>& through) {
  return Guarded("the wire cannot be filled", {wire}, [&] {
    const bool isFree = through.empty() && std::ranges::none_of(contacts, IsSmooth);
    // The blend puts images on its edges, so it works on a copy and the given wire stays
    // untouched. ImagesOf leads the history from the wire to the copy's edges.
    BRepBuilderAPI_Copy own(wire);
    const TopoDS_Face blend = isFree ? BlendBetween(TopoDS::Wire(own.Shape())) : TopoDS_Face();
    BRepOffsetAPI_MakeFilling filling;
    const auto add = [&](const FillingContact& contact, bool isBorder) {
      if (!IsSmooth(contact))
        filling.Add(contact.edge, GeomAbs_C0, isBorder);
      else
        filling.Add(contact.edge, contact.face, contact.continuity > 1 ? GeomAbs_G2 : GeomAbs_G1, isBorder);
    };
    for (const TopoDS_Edge& edge : EachEdge(wire)) {
      // The wire decides which edges bound the filling. One without a contact, or with one that is
      // not smooth, is only met in position.
      const auto found = std::ranges::find_if(contacts, [&](auto& c) { return c.edge.IsSame(edge); });
      add(found == contacts.end() ? FillingContact{edge} : *found, true);
    }
    for (const FillingContact& each : through) add(each, false);
    // The blend serves as a measure: if it has area 100, a filling above 102 counts as astray and
    // the blend is taken instead. It also stands in where the filling fails.
    filling.Build();
    // Between edges that bend much the kernel's fillings can lose their way.
    if (!blend.IsNull() &&
        (!filling.IsDone() || MeasureArea(filling.Shape()).amount > 1.02 * MeasureArea(blend).amount))
      return OutcomeOf({wire}, blend, ImagesOf(own));
    if (!filling.IsDone()) throw KernelFailure("the wire cannot be filled", {wire});
    KernelResult result = OutcomeOf({wire}, filling);
    const auto faceOf = [](const TopoDS_Shape& shape) {
      return TopoDS::Face(TopExp_Explorer(shape, TopAbs_FACE).Current());
    };
    // The area is compared with the circle's only for free fillings, as one that has to follow
    // faces smoothly may need to bulge.
    if (LeavesBehind(faceOf(result.shape), wire) || (isFree && IsBlownUp(faceOf(result.shape), wire)))
      throw KernelFailure("the wire cannot be filled", {wire});
    if (!IsSound(faceOf(result.shape), [](auto&) { return false; })) {
      ShapeFix_Shape repair(result.shape);
      repair.Perform();
      const Handle(ShapeBuild_ReShape) changes = repair.Context();
      // The repair can replace cells, so its changes are added as a further step; otherwise the
      // history would still point to the cells before it.
      result.Then(StepOf({result.shape}, repair.Shape(),
                         {[&](const TopoDS_Shape& cell) { return ListOf({changes->Apply(cell)}); }, {}}));
    }
    if (!NewFacesAreSound(wire, result.shape)) throw KernelFailure("the wire cannot be filled", {wire});
    // Comes last, so that it judges the face that is handed out, after the repair.
    for (const FillingContact& contact : contacts)
      if (IsSmooth(contact) && !RunsOnSmoothly(faceOf(result.shape), contact))
        throw KernelFailure("no face fills the wire that smoothly", {contact.edge});
    return result;
  });
}

}  // namespace

// The flat ends come first in the answer and the side that joins them last. Empty where there are
// fewer than two ends, where they overlap, or where the side is not flat.
std::vector<TopoDS_Face> EndsAndSideOfSheet(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  const RunningEdges border = BorderOf(wire);
  const int count = static_cast<int>(border.size());
  if (count > MostEdgesToPart) return {};
  std::vector<SheetEnd> ends;
  for (int first = 0; first < count; first++)
    if (const auto end = EndFrom(first, border, contacts)) ends.push_back(*end);
  // Positions are counted from the other end's start, around the list. Of 8 edges, a run of 2 from
  // edge 1 lies 2 ahead of a run of 4 from edge 7, and 2 + 2 <= 4, so it is within. Equal runs do
  // not drop each other.
  const auto isWithin = [&](const SheetEnd& end, const SheetEnd& other) {
    const int ahead = (end.first - other.first + count) % count;
    return end.count < other.count && ahead + end.count <= other.count;
  };
  std::vector<SheetEnd> whole;
  for (const SheetEnd& end : ends)
    if (std::ranges::none_of(ends, [&](const SheetEnd& other) { return isWithin(end, other); })) whole.push_back(end);
  std::vector<TopoDS_Face> faces;
  RunningEdges side;
  // Walks once around from the first end. With 8 edges and ends of 3 from edges 0 and 4, the side
  // becomes the first closing edge, edge 3, the second closing edge and edge 7.
  int next = whole.empty() ? 0 : whole[0].first;
  for (const SheetEnd& end : whole) {
    if (end.first < next) return {};  // they share edges
    side.insert(side.end(), border.begin() + next, border.begin() + end.first);
    // The side has the closing edge in place of the end's own edges, turned round because the
    // end's face uses it the other way.
    side.push_back(TopoDS::Edge(end.closed.back().Reversed()));
    faces.push_back(end.face);
    next = end.first + end.count;
  }
  // The last end may run past the list's end and reach into the first one, which the check in the
  // loop cannot see.
  if (whole.size() < 2 || next > count + whole[0].first) return {};
  for (; next < count + whole[0].first; next++) side.push_back(border[next % count]);
  faces.push_back(OrNone([&] { return FlatFaceOver(side); }));
  return faces.back().IsNull() ? std::vector<TopoDS_Face>() : faces;
}

TopoDS_Face PlanarFace(const TopoDS_Wire& wire) {
  // A negative tolerance lets the finder use that of the edges themselves, and the last argument
  // admits planes only.
  const BRepLib_FindSurface finder(wire, -1, Standard_True);
  if (!finder.Found()) return {};
  BRepBuilderAPI_MakeFace maker(wire, Standard_True);
  return maker.IsDone() ? maker.Face() : TopoDS_Face();
}

// Finds the faces on one side of a rim that can be run on over it, and pairs each rim edge with
// its face there. Empty where a rim edge is not in the solid or has a face on one side only.
std::vector<FillingContact> WallAround(const TopoDS_Shape& solid, const TopoDS_Wire& rim) {
  const FaceGraph whole(solid);
  TopTools_MapOfShape edges;
  std::vector<TopoDS_Shape> beside;
  for (const TopoDS_Edge& edge : EachEdge(rim)) {
    const int link = whole.FindLink(edge);
    if (link < 0 || whole.Links()[link].second < 0) return {};
    edges.Add(edge);
    for (const int face : {whole.Links()[link].first, whole.Links()[link].second})
      AddCell<TopoDS_Shape>(beside, whole.Face(face));
  }
  const FaceGraph near(CompoundOf(beside));
  // Taken apart along the rim, the neighbouring faces fall into its sides. The first side whose
  // faces can be continued over the rim is taken.
  for (const std::vector<int>& side : PiecesOf(near, edges)) {
    const FaceGraph wall(ShellOf(FacesOf(near, side)));
    if (ContinuedFaces(wall, rim).empty()) continue;
    std::vector<FillingContact> contacts;
    // The wall holds only one side of the rim, so the face wanted is the link's first.
    for (const TopoDS_Edge& edge : EachEdge(rim))
      contacts.push_back({edge, wall.Face(wall.Links()[wall.FindLink(edge)].first)});
    return contacts;
  }
  return {};
}

KernelResult FillWire(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts,
                      const std::vector<FillingContact>& through) {
  CheckGiven({wire});
  if (!BRep_Tool::IsClosed(wire)) throw KernelFailure("the wire is not closed", {wire});
  // For fillings built without a history of their own: each edge of the wire is recorded as the
  // origin of all the new faces.
  const auto simple = [&](const TopoDS_Shape& filling) {
    const auto grownOut = [&](const TopoDS_Shape& cell) {
      return cell.ShapeType() == TopAbs_EDGE ? ListOf(FacesIn(filling)) : TopTools_ListOfShape();
    };
    return OutcomeOf({wire}, filling, {{}, grownOut});
  };
  if (!through.empty()) return FillFreely(wire, contacts, through);
  const bool isSmooth = std::ranges::any_of(contacts, IsSmooth);
  const TopoDS_Face flat = PlanarFace(wire);
  // A flat face cannot promise a smooth passage, so it is taken only where no contact asks for
  // one.
  if (!isSmooth && !flat.IsNull()) return simple(flat);
  // Free forms over circles come out flat, sharp or not at all, depending on the radius.
  if (const TopoDS_Shape dome = DomeOver(wire, contacts); !dome.IsNull()) return simple(dome);
  std::vector<TopoDS_Shape> beside;
  for (const FillingContact& contact : contacts)
    if (!contact.face.IsNull() && !HasCell(beside, contact.face)) beside.push_back(contact.face);
  const std::vector<TopoDS_Face> rest = ContinuedFaces(FaceGraph(CompoundOf(beside)), wire);
  if (!rest.empty()) return simple(ShellOf(rest));
  // Tries more than was asked for, tangency to all the faces around. If that fails, the contacts
  // are used as given below.
  if (const std::vector<FillingContact> smooth = SmoothContacts(wire, contacts); !smooth.empty())
    if (const KernelResult filling = OrNone([&] { return FillFreely(wire, smooth, {}); }); !filling.shape.IsNull())
      return filling;
  try {
    return FillFreely(wire, contacts, {});
  } catch (const KernelFailure&) {
    // Flat faces over a ridge meet their neighbours at any angle, so they are no answer to a
    // smooth contact. Where there are none, the failure of the free form is passed on as it was.
    const std::vector<TopoDS_Face> faces = isSmooth ? std::vector<TopoDS_Face>() : FacesOverRidge(wire);
    if (faces.empty()) throw;
    return simple(ShellOf(faces));
  }
}

}  // namespace kernel
