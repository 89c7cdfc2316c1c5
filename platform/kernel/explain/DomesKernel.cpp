/*
 * Finds the spherical faces of a solid and describes the material to turn off beyond them,
 * together with the bars from which to start. DomesOf gathers faces of one ball into groups and
 * tries up to three wall directions with each. CutBeyond measures a group around the axis through
 * the centre of the ball and draws the closed outline of a revolution. A direction gets its bar
 * only if at least one ball gave a cut along it.
 */
#include "DomesKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <gp_Lin.hxx>

#include "HollowsKernel.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SilhouetteKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double Beyond = 0.1;  // of the size

// From the ball to beyond an end of the solid, as wide as its faces. Nothing where these face both ways.
std::optional<Revolution> CutBeyond(const std::vector<TopoDS_Face>& faces, const gp_Dir& along,
                                    const std::pair<double, double>& reach) {
  const SurfaceForm ball = FormOf(faces[0]);
  const gp_Pnt& centre = ball.frame.Location();
  const gp_Ax1 axis(centre, along);
  double widest = 0;
  // Exactly one of each pair may end up above zero. The sign of the others then fixes which half
  // of the ball is meant and to which end the cut runs.
  int up = 0, down = 0, above = 0, below = 0;  // places that face so, or lie there
  for (const TopoDS_Face& face : faces) {
    std::vector<gp_Pnt> places{InnerPoint(face)};
    for (const TopoDS_Edge& edge : EachEdge(face))
      for (const double fraction : {0., 0.25, 0.5, 0.75, 1.}) places.push_back(PointAt(edge, fraction));
    for (const gp_Pnt& place : places) {
      widest = std::max(widest, gp_Lin(axis).Distance(place));
      ++(gp_Vec(centre, place).Dot(gp_Vec(along)) > 0 ? above : below);
      ++(OutwardNormal(face, place).Dot(along) > 0 ? up : down);
    }
  }
  // The cut is made a tenth wider than the faces, but at most halfway to the equator. With radius
  // 10, faces 6 wide give 6.6, and faces 9.5 wide give 9.75 instead of 10.45.
  const double radius = ball.radius, rim = std::min(widest * (1 + Beyond), (widest + radius) / 2);
  if (std::min(up, down) > 0 || std::min(above, below) > 0 || rim > radius - LengthTolerance) return {};
  const double side = above > 0 ? 1 : -1, more = Beyond * (reach.second - reach.first);
  const double atRim = side * std::sqrt(radius * radius - rim * rim), from = Along(centre, along);
  // Heights count from the centre of the ball here, hence the subtraction of its own height.
  const double end = up > 0 ? std::max(reach.second - from, atRim) + more : std::min(reach.first - from, atRim) - more;
  const gp_Dir out = gp_Ax3(centre, along).XDirection();
  const auto at = [&](double x, double height) { return centre.Translated(gp_Vec(out) * x + gp_Vec(along) * height); };
  const auto onBall = [&](double x) { return at(x, side * std::sqrt(radius * radius - x * x)); };
  Revolution cut;
  cut.axis = axis, cut.start = out, cut.angle = 2 * ZavMathPI, cut.faces = faces;
  // For a dome of radius 10 with rim 6.6, centred at height 0 on a solid from 0 to 10, the outline
  // runs along the ball from (0, 10) to (6.6, 7.51), up to (6.6, 11), in to (0, 11) and back down
  // the axis.
  cut.profile =
      ClosedWireOf({BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(onBall(0), onBall(rim / 2), onBall(rim)).Value()),
                    BRepBuilderAPI_MakeEdge(onBall(rim), at(rim, end)),
                    BRepBuilderAPI_MakeEdge(at(rim, end), at(0, end)), BRepBuilderAPI_MakeEdge(at(0, end), onBall(0))});
  if (SoundFaceIn(cut.profile).IsNull()) return {};
  return cut;
}

}  // namespace

Domes DomesOf(const TopoDS_Shape& solid, const FaceGraph& graph) {
  std::vector<std::vector<TopoDS_Face>> balls;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const TopoDS_Face& own = graph.Face(face);
    if (FormOf(own).kind != SurfaceKind::Sphere) continue;
    // Hollow and solid parts of one ball face opposite ways, so together they would fail the test
    // in CutBeyond.
    const auto isSame = [&](const auto& other) {
      return OnSameSurface(own, other[0]) && IsHollow(own) == IsHollow(other[0]);
    };
    const auto known = std::ranges::find_if(balls, isSame);
    (known == balls.end() ? balls.emplace_back() : *known).push_back(own);
  }
  Domes domes;
  if (balls.empty()) return domes;
  constexpr std::size_t Most = 3;
  std::vector<WallDirection> directions = WallDirections(graph);
  if (directions.size() > Most) directions.resize(Most);
  for (const WallDirection& one : directions) {
    const std::size_t before = domes.cuts.size();
    const std::pair<double, double> reach = ReachAlong(solid, one.direction);
    for (const auto& faces : balls)
      if (auto cut = OrNone([&] { return CutBeyond(faces, one.direction, reach); }))
        domes.cuts.push_back(std::move(*cut));
    // The bar is left out where nothing would be cut from it.
    if (domes.cuts.size() == before) continue;
    if (const auto bar = OrNone([&] { return HullAlong(solid, one.direction); }))
      domes.bars.push_back(ExtrusionOf(*bar, true, graph));
  }
  return domes;
}

}  // namespace kernel
