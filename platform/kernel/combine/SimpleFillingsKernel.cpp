/*
 * Fills a wire without free-form surfaces where the faces around it are to run on smoothly. One
 * way puts the wire on the surface that all its neighbours share; the other builds a dome of
 * spherical patches, one over each edge of a circle, that meet at a common top. Both need a smooth
 * contact for each edge and give a null shape where they do not apply, so that a caller can go on
 * to another filling. Faces are returned only after BRepCheck_Analyzer has accepted them.
 */
#include "SimpleFillingsKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <ShapeFix_Edge.hxx>
#include <TopoDS_Shell.hxx>

#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether every edge of the wire is to run on smoothly into a face.
bool IsSmoothAllAround(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  int edges = 0;
  for (TopExp_Explorer edge(wire, TopAbs_EDGE); edge.More(); edge.Next()) edges++;
  // Refusing an empty list here is what lets the callers read contacts[0] afterwards. The count
  // catches wires that have a contact along a part of them only.
  return !contacts.empty() && static_cast<int>(contacts.size()) == edges &&
         std::ranges::all_of(contacts,
                             [](const FillingContact& each) { return each.continuity > 0 && !each.face.IsNull(); });
}

gp_Pnt MiddleOf(const TopoDS_Wire& wire) {
  return MeasureLength(wire).centre;
}

// The edge as it runs around the face.
TopoDS_Edge EdgeOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  // IsSame ignores orientation, so the match carries the sense in which this face uses the edge.
  // An edge that the face lacks comes back as given.
  for (TopExp_Explorer each(face, TopAbs_EDGE); each.More(); each.Next())
    if (each.Current().IsSame(edge)) return TopoDS::Edge(each.Current());
  return edge;
}

// Where a smooth lid over a circle begins: all around it leaves the faces this far outwards and upwards.
struct Rim {
  CurveForm circle;
  // Parts of the unit vector that leads from a face on across the circle. The end of a cylinder
  // gives 0 and 1 or -1, a flat face around a round hole -1 and 0.
  double outwards = 0, upwards = 0;
};

std::optional<Rim> RimOf(const std::vector<FillingContact>& contacts) {
  constexpr int Steps = 4;
  constexpr double MostAskew = 1e-3;
  Rim rim{FormOf(contacts[0].edge)};
  const gp_Dir up = rim.circle.frame.Direction();
  bool isFirst = true;
  for (const FillingContact& contact : contacts) {
    const CurveForm form = FormOf(contact.edge);
    // All edges have to lie on one circle, whose axis may point either way. The angle at the
    // circle already fixes the ball, which leaves no freedom for a continuity above 1.
    if (form.kind != CurveKind::Circle || contact.continuity > 1 ||
        std::abs(form.radius - rim.circle.radius) > LengthTolerance ||
        form.frame.Location().Distance(rim.circle.frame.Location()) > LengthTolerance ||
        !form.frame.Direction().IsParallel(up, 1e-6))
      return {};
    const TopoDS_Edge edge = EdgeOn(contact.face, contact.edge);
    for (int i = 0; i <= Steps; i++) {
      const double at = ParameterAt(edge, double(i) / Steps);
      // Tangent times outward normal points away from the face only if the edge runs as this face
      // uses it, hence EdgeOn before.
      const gp_Dir ahead =
          gp_Vec(TangentAt(edge, at)).Crossed(OutwardNormal(contact.face, ParameterOn(contact.face, edge, at)));
      const gp_Dir out(gp_Vec(rim.circle.frame.Location(), BRepAdaptor_Curve(edge).Value(at)));
      if (isFirst) rim.outwards = ahead.Dot(out), rim.upwards = ahead.Dot(up), isFirst = false;
      // Each sample is compared with the very first one, not with its neighbour, so small changes
      // cannot add up around the circle.
      if (std::hypot(ahead.Dot(out) - rim.outwards, ahead.Dot(up) - rim.upwards) > MostAskew) return {};
    }
  }
  return rim;
}

// Images of circles that run askew over a ball are approximations: how far off they are has to be measured.
void MatchImages(const RunningEdges& border) {
  for (const TopoDS_Edge& edge : border) {
    // With the flag set, BRepLib would take the edge as matched already and measure nothing.
    BRep_Builder().SameParameter(edge, Standard_False);
    BRepLib::SameParameter(edge, LengthTolerance);
  }
}

// The same for a torus, which begins at its outermost circle however it is turned: edges on both sides of that run on
// over it.
TopoDS_Face FillAcrossSeam(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  RunningEdges border;
  // This explorer follows the edges as they connect, which a run of edges needs. It stops where
  // the connection breaks, so a border shorter than the contacts is refused below.
  for (BRepTools_WireExplorer it(wire); it.More(); it.Next()) border.push_back(it.Current());
  const auto beside = std::ranges::find_if(
      contacts, [&](const FillingContact& contact) { return !border.empty() && contact.edge.IsSame(border[0]); });
  if (border.size() != contacts.size() || beside == contacts.end()) return {};
  // The new face has to use each edge against its neighbour. To turn the run, both the order and
  // each edge are reversed, or the edges would no longer follow one another.
  if (EdgeOn(beside->face, beside->edge).Orientation() == border[0].Orientation()) {
    std::ranges::reverse(border);
    for (TopoDS_Edge& edge : border) edge.Reverse();
  }
  TopoDS_Face like;
  BRep_Builder().MakeFace(like, WholeSurfaceOf(beside->face), LengthTolerance);
  like.Orientation(beside->face.Orientation());
  const TopoDS_Face face =
      FaceWithBorders(like, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
  return !face.IsNull() && BRepCheck_Analyzer(face).IsValid() ? face : TopoDS_Face();
}

}  // namespace

TopoDS_Shape FillOnCommonSurface(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  if (!IsSmoothAllAround(wire, contacts) || FormOf(contacts[0].face).kind == SurfaceKind::Free) return {};
  for (const FillingContact& contact : contacts)
    if (!OnSameSurface(contact.face, contacts[0].face)) return {};
  const auto sideOf = [&](const TopoDS_Shape& shape) {
    for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
      if (edge.Current().IsSame(contacts[0].edge)) return edge.Current().Orientation();
    return TopAbs_EXTERNAL;
  };
  // Taken forward, like the new face, so that the senses of the edge are compared on the same side
  // of the surface.
  const TopoDS_Face beside = TopoDS::Face(contacts[0].face.Oriented(TopAbs_FORWARD));
  TopoDS_Face face;
  // A seam through the new face would part its border in the surface's parameters, so the surface
  // begins opposite the middle of the wire.
  BRep_Builder().MakeFace(face, BegunOpposite(WholeSurfaceOf(beside), MiddleOf(wire)), LengthTolerance);
  BRep_Builder().Add(face, sideOf(wire) == sideOf(beside) ? wire.Reversed() : TopoDS_Shape(wire));
  // The check below needs the edges' curves on the new surface. Where it still fails, the border
  // may cross the seam, which the other way handles.
  for (const FillingContact& contact : contacts) ShapeFix_Edge().FixAddPCurve(contact.edge, face, false);
  return BRepCheck_Analyzer(face).IsValid() ? face : FillAcrossSeam(wire, contacts);
}

// A face over each edge of the circle, up to the highest point of the ball. Its poles lie beside each of them.
TopoDS_Shape DomeOver(const TopoDS_Wire& wire, const std::vector<FillingContact>& contacts) {
  // A single edge around the circle begins and ends at one corner, so both ribs of its patch would
  // be the same.
  if (!IsSmoothAllAround(wire, contacts) || contacts.size() < 2) return {};
  const std::optional<Rim> rim = RimOf(contacts);
  // Faces that meet the circle flat have no upward part, and the division below would make the
  // ball endless.
  if (!rim || std::abs(rim->upwards) < SmoothAngle) return {};
  // The centre lies on the axis where its line to the circle is square to the direction of the
  // faces. With radius 3, outwards 0.8 and upwards 0.6, below is 4 and the ball's radius 5, so the
  // top is 9 above the circle.
  const double radius = rim->circle.radius, below = radius * rim->outwards / rim->upwards,
               ball = std::hypot(radius, below);
  const gp_Vec up = gp_Vec(rim->circle.frame.Direction()) * (rim->upwards > 0 ? 1 : -1);
  const gp_Pnt foot = rim->circle.frame.Location(),
               centre = foot.Translated(gp_Vec(rim->circle.frame.Direction()) * below);
  // The pole is square to the middle of the patch, as seen from the centre. For outwards 0.8 the
  // circle lies at -53 degrees and the top at 90, so the middle is at 18 and the pole at -72.
  const double lean = (M_PI / 2 + std::asin(std::clamp(rim->outwards, -1., 1.))) / 2;  // the pole's, below the circle
  const BRep_Builder builder;
  TopoDS_Vertex top;
  builder.MakeVertex(top, centre.Translated(up * ball), LengthTolerance);
  TopTools_IndexedMapOfShape corners;
  std::vector<TopoDS_Edge> ribs;
  const auto ribAt = [&](const TopoDS_Vertex& corner) {  // from the circle to the top
    // Neighbouring patches have to share the rib at their common corner, so each is made once. The
    // map counts from 1, with 0 for unknown, the ribs from 0.
    if (const int known = corners.FindIndex(corner)) return ribs[known - 1];
    corners.Add(corner);
    const gp_Pnt from = BRep_Tool::Pnt(corner);
    // Starts the arc in the direction in which the faces arrive, which makes it a great circle of
    // the ball.
    const gp_Vec ahead =
        gp_Vec(foot, from).Normalized() * rim->outwards + gp_Vec(rim->circle.frame.Direction()) * rim->upwards;
    return ribs.emplace_back(
        BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, ahead, BRep_Tool::Pnt(top)).Value(), corner, top).Edge());
  };
  TopoDS_Shell dome;
  builder.MakeShell(dome);
  for (const FillingContact& contact : contacts) {
    const TopoDS_Edge edge = TopoDS::Edge(EdgeOn(contact.face, contact.edge).Reversed());
    const gp_Pnt middle = MiddlePoint(edge);
    const gp_Vec out = gp_Vec(foot, middle).Normalized();
    // The second direction points away from the middle of the patch, which puts the sphere's seam
    // on its far side.
    const gp_Vec pole = out * std::cos(lean) - up * std::sin(lean), begin = out * -std::sin(lean) - up * std::cos(lean);
    TopoDS_Face like;
    const Handle(Geom_Surface) surface = new Geom_SphericalSurface(gp_Ax3(centre, pole, begin), ball);
    builder.MakeFace(like, surface, LengthTolerance);
    // The sphere's own normal points away from its centre. Around a hollow the faces look inwards,
    // and the patch has to follow them.
    if (OutwardNormal(contact.face, middle).Dot(gp_Vec(centre, middle)) < 0) like.Reverse();
    // Along the circle, up from the end of the edge to the top, and down again to its start.
    const RunningEdges border{edge, ribAt(TopExp::LastVertex(edge, true)),
                              TopoDS::Edge(ribAt(TopExp::FirstVertex(edge, true)).Reversed())};
    const TopoDS_Face face = FaceWithBorders(
        like, {}, {border}, [&](const gp_Pnt& point) { return ProjectOnSurface(like, point).parameter; });
    if (face.IsNull()) return {};
    // Comes after the edges have got their images on this patch and before the check, which judges
    // how well they match.
    MatchImages(border);
    if (!BRepCheck_Analyzer(face).IsValid()) return {};
    builder.Add(dome, face);
  }
  return dome;
}

}  // namespace kernel
