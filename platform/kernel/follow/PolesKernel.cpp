/*
 * Gives a spherical face new poles when a neighbouring face is about to move away from the pole it
 * touches. WithPolesAside collects the unchanged spheres concerned and lets a Turner rebuild them
 * as shells of one or two faces on a turned sphere. The swaps of faces and the copies of edges go
 * into the same BRepTools_ReShape, so pieces and neighbours go on sharing their edges. They take
 * effect together when StepOf gets the solid and that context at the end.
 */
#include "PolesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Wire.hxx>

#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// This is 135 degrees. A piece then reaches at most 67.5 degrees of longitude from its middle, and
// its new poles lie 90 degrees from there, which leaves 22.5 degrees on either side.
constexpr double Widest = 0.75 * ZavMathPI;  // of a piece that leaves room for poles beside it

// Whether the border of a changing face ends in a pole of its neighbour, which has to grow beyond it.
bool LeavesPole(const FaceChanges& changes, int changing, int sphere, const TopoDS_Edge& border) {
  const TopoDS_Face &face = changes.graph.Face(changing), &next = changes.graph.Face(sphere);
  const gp_Pnt inside = PointAt(next, InnerParameter(next));
  for (TopExp_Explorer it(next, TopAbs_EDGE); it.More(); it.Next()) {
    if (!BRep_Tool::Degenerated(TopoDS::Edge(it.Current()))) continue;
    const TopoDS_Vertex pole = TopExp::FirstVertex(TopoDS::Edge(it.Current()));
    if (!pole.IsSame(TopExp::FirstVertex(border)) && !pole.IsSame(TopExp::LastVertex(border))) continue;
    const gp_Pnt at = BRep_Tool::Pnt(pole);
    // Both the move and the inside of the sphere are measured along the normal of the changing
    // face. With the inside at +3 and a move of -2 the product is negative: the face leaves the
    // sphere behind, which has to follow beyond its pole. With a move of +2 the sphere is merely
    // cut shorter.
    const gp_Vec normal = OutwardNormal(face, at), way(at, changes.Of(changing)->carry(at));
    if (std::abs(way.Dot(normal)) > Precision::Confusion() && way.Dot(normal) * gp_Vec(at, inside).Dot(normal) < 0)
      return true;
  }
  return false;
}

std::set<int> SpheresToTurn(const FaceChanges& changes) {
  const FaceGraph& graph = changes.graph;
  std::set<int> spheres;
  for (const auto& [face, change] : changes.All())
    for (int link : graph.LinksOf(face)) {
      const int next = graph.Across(link, face);
      if (next >= 0 && !changes.Of(next) && FormOf(graph.Face(next)).kind == SurfaceKind::Sphere &&
          KindOfEdge(graph, link) != EdgeKind::Smooth && LeavesPole(changes, face, next, graph.Links()[link].edge))
        spheres.insert(next);
    }
  return spheres;
}

class Turner {
 public:
  explicit Turner(BRepTools_ReShape& context) : _Context(context) {}
  // The face on other spheres; null when its borders are not what is expected.
  TopoDS_Shape Turned(const TopoDS_Face& face);

 private:
  using Border = std::vector<TopoDS_Edge>;  // as it runs around the face in the solid
  TopoDS_Edge CopyOf(const TopoDS_Edge& edge);
  TopoDS_Face PieceWith(const std::vector<Border>& borders, double middle);

  BRepTools_ReShape& _Context;
  gp_Sphere _Sphere;
  bool _Outwards = true;  // the material lies within the sphere
};

// Edges of the input get no new images.
TopoDS_Edge Turner::CopyOf(const TopoDS_Edge& edge) {
  // The context is asked for the forward edge, so two faces that use an edge in opposite
  // directions still find the same copy. The copy takes over the old vertices, and images added
  // later go onto it.
  const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
  TopoDS_Shape copy = _Context.Value(forward);
  if (copy.IsSame(forward)) {
    copy = forward.EmptyCopied();
    for (TopoDS_Iterator end(forward); end.More(); end.Next()) BRep_Builder().Add(copy, end.Value());
    _Context.Replace(forward, copy);
  }
  return TopoDS::Edge(copy.Oriented(edge.Orientation()));
}

TopoDS_Face Turner::PieceWith(const std::vector<Border>& borders, double middle) {
  const BRep_Builder builder;
  const gp_Ax3& old = _Sphere.Position();
  const auto towards = [&](double u) {
    return gp_Dir(gp_Vec(old.XDirection()) * std::cos(u) + gp_Vec(old.YDirection()) * std::sin(u));
  };
  // The new axis lies in the old equator, a quarter turn from the middle of the piece, and u = 0
  // lies opposite that middle. For a middle of 0 the poles come onto the old Y axis and the middle
  // gets the parameters (pi, 0), away from the seam and both poles.
  const gp_Ax3 frame(_Sphere.Location(), towards(middle + ZavMathPI / 2), towards(middle + ZavMathPI));
  const Handle(Geom_SphericalSurface) surface = new Geom_SphericalSurface(frame, _Sphere.Radius());
  const Sheet sheet(surface);
  TopoDS_Face piece;
  builder.MakeFace(piece, surface, Precision::Confusion());
  for (const Border& border : borders) {
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (const TopoDS_Edge& edge : border) {
      CurvePiece curve;
      curve.curve = BRep_Tool::Curve(edge, curve.first, curve.last);
      const gp_Pnt half = curve.curve->Value((curve.first + curve.last) / 2);
      AddImage(edge, ImageOn(sheet, curve, sheet.FootOf(half, {ZavMathPI, 0}).parameter), surface, {});
      // In a cavity the face is reversed below, which turns its edges round once more; storing
      // them reversed makes them run as before in the solid.
      builder.Add(wire, edge.Oriented(_Outwards ? edge.Orientation() : TopAbs::Reverse(edge.Orientation())));
    }
    wire.Closed(true);
    builder.Add(piece, wire);
  }
  return TopoDS::Face(piece.Oriented(_Outwards ? TopAbs_FORWARD : TopAbs_REVERSED));
}

TopoDS_Shape Turner::Turned(const TopoDS_Face& face) {
  const BRepAdaptor_Surface adaptor(face, false);
  _Sphere = adaptor.Sphere();
  const gp_Pnt inside = PointAt(face, InnerParameter(face));
  _Outwards = gp_Vec(_Sphere.Location(), inside).Dot(OutwardNormal(face, inside)) > 0;
  double left = 0, right = 0, low = 0, high = 0;
  BRepTools::UVBounds(face, left, right, low, high);

  std::vector<Border> borders;
  TopoDS_Vertex poles[2];
  for (TopExp_Explorer wire(face, TopAbs_WIRE); wire.More(); wire.Next()) {
    Border& border = borders.emplace_back();
    for (TopExp_Explorer it(wire.Current(), TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      if (!BRep_Tool::Degenerated(edge)) {
        border.push_back(edge);
        continue;
      }
      const TopoDS_Vertex pole = TopExp::FirstVertex(edge);
      const gp_Vec up(_Sphere.Location(), BRep_Tool::Pnt(pole));
      poles[up.Dot(_Sphere.Position().Direction()) > 0 ? 1 : 0] = pole;
    }
  }
  const BRep_Builder builder;
  TopoDS_Shell pieces;
  builder.MakeShell(pieces);
  const auto copied = [&](const Border& border) {
    Border copies;
    for (const TopoDS_Edge& edge : border) copies.push_back(CopyOf(edge));
    return copies;
  };
  const double middle = (left + right) / 2;
  if (right - left <= Widest) {
    for (Border& border : borders) border = copied(border);
    builder.Add(pieces, PieceWith(borders, middle));
    return pieces;
  }

  // From pole to pole, between two meridians: another one divides it.
  if (borders.size() != 1 || poles[0].IsNull() || poles[1].IsNull()) return {};
  // No edge has been copied yet, nor is one before the check below has passed, so a face given up
  // here leaves nothing in the context.
  Border sides[2];
  for (const TopoDS_Edge& edge : borders[0]) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, first, last);
    const double u = image->Value((first + last) / 2).X();
    if (std::min(std::abs(u - left), std::abs(u - right)) > 1e-6) return {};
    sides[std::abs(u - left) < std::abs(u - right) ? 0 : 1].push_back(edge);
  }
  const Handle(Geom_Curve) meridian = Handle(Geom_SphericalSurface)(new Geom_SphericalSurface(_Sphere))->UIso(middle);
  TopoDS_Edge seam;
  builder.MakeEdge(seam, meridian, Precision::Confusion());
  builder.Add(seam, poles[0].Oriented(TopAbs_FORWARD));
  builder.Add(seam, poles[1].Oriented(TopAbs_REVERSED));
  // A meridian has the latitude as its parameter, so it runs from the lower pole at -pi/2 to the
  // upper one at pi/2.
  builder.Range(seam, -ZavMathPI / 2, ZavMathPI / 2);
  const bool upwards = face.Orientation() != TopAbs_REVERSED;  // around the piece on the left
  // Half a ball from 0 to 180 degrees is cut at 90 and gives pieces with middles at 45 and 135.
  // The seam is the right border of the left piece and the left border of the other, so they use
  // it in opposite directions.
  for (int side : {0, 1}) {
    Border border = copied(sides[side]);
    border.push_back(TopoDS::Edge(seam.Oriented(upwards == (side == 0) ? TopAbs_FORWARD : TopAbs_REVERSED)));
    builder.Add(pieces, PieceWith({border}, side == 0 ? (left + middle) / 2 : (middle + right) / 2));
  }
  return pieces;
}

}  // namespace

std::optional<KernelResult> WithPolesAside(const FaceChanges& changes, const TopoDS_Shape& solid) {
  const Handle(BRepTools_ReShape) context = new BRepTools_ReShape;
  Turner turner(*context);
  bool isTurned = false;
  for (int sphere : SpheresToTurn(changes)) {
    const TopoDS_Face& face = changes.graph.Face(sphere);
    const TopoDS_Shape pieces = turner.Turned(face);
    if (pieces.IsNull()) continue;
    context->Replace(face, pieces);
    isTurned = true;
  }
  if (!isTurned) return {};
  return StepOf(solid, *context);
}

}  // namespace kernel
