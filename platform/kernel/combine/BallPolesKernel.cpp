/*
 * Tests with sample points whether the balls among some bodies were really cut, and retries a
 * combination with whole balls turned about their centres. Both tests take points on spherical
 * faces and compare where these should lie after the operation with where the outcome has them.
 * The retry does not call the tests: it judges an attempt by ChangeIsSound and by whether the
 * given function fails, so that function can run a test itself and throw. The history that comes
 * back starts at the given shapes even when turned balls were used.
 */
#include "BallPolesKernel.h"

#include <BRepPrimAPI_MakeSphere.hxx>
#include <list>
#include <optional>
#include <ranges>

#include "Cells.h"
#include "CompoundKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"

inline namespace kernel {

namespace {

constexpr double BESIDE = 0.01;  // nearer to a border nothing is clear

// Lays a 4 by 4 grid over the parameters of each spherical face and keeps those of its nine inner
// nodes that lie within the face. A solid without spherical faces gives no points, and then
// nothing speaks against the outcome.
std::vector<gp_Pnt> PointsOnBalls(const TopoDS_Shape& solid) {
  constexpr int Steps = 4;
  std::vector<gp_Pnt> points;
  for (const TopoDS_Face& face : EachFace(solid)) {
    if (BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Sphere) continue;
    double low[2], high[2];
    BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
    for (int i = 1; i < Steps; i++)
      for (int j = 1; j < Steps; j++) {
        const gp_Pnt2d at(low[0] + (high[0] - low[0]) * i / Steps, low[1] + (high[1] - low[1]) * j / Steps);
        if (LocateInFace(face, at) < 0) points.push_back(PointAt(face, at));
      }
  }
  return points;
}

// The ball that a solid is as a whole.
std::optional<gp_Sphere> BallOf(const TopoDS_Shape& solid) {
  // A second shell would be a void inside, which a newly made ball would fill.
  if (solid.ShapeType() != TopAbs_SOLID || solid.NbChildren() != 1) return {};
  std::optional<gp_Sphere> ball;
  for (const TopoDS_Face& face : EachFace(solid)) {
    const BRepAdaptor_Surface surface(face, false);
    if (surface.GetType() != GeomAbs_Sphere) return {};
    const gp_Sphere sphere = surface.Sphere();
    if (!ball) ball = sphere;
    if (ball->Location().Distance(sphere.Location()) + std::abs(ball->Radius() - sphere.Radius()) > LengthTolerance)
      return {};
  }
  return ball;
}

}  // namespace

bool BallsAreCombined(BooleanKind kind, const TopoDS_Shape& a, const TopoDS_Shape& b, const TopoDS_Shape& outcome) {
  SolidLocator result(outcome);
  // In an empty outcome a point counts as outside, so the intersection of two balls that lie apart
  // passes.
  const bool isEmpty = !TopExp_Explorer(outcome, TopAbs_FACE).More();
  const auto fits = [&](const TopoDS_Shape& one, const TopoDS_Shape& other, bool isTaken) {
    const std::vector<gp_Pnt> points = PointsOnBalls(one);
    SolidLocator place(other);
    return std::ranges::all_of(points, [&](const gp_Pnt& point) {
      const int before = place.Locate(point, BESIDE);
      if (before == 0) return true;
      const bool isIn = before < 0;
      // A point of one body inside the other gets buried by a union (-1) and borders an
      // intersection (0). In a difference it is cut away if it belongs to a (1), but borders the
      // hollow if it belongs to b (0), which is why isTaken shares the values of an intersection.
      const int expected = kind == BooleanKind::Union                     ? (isIn ? -1 : 0)
                           : kind == BooleanKind::Intersection || isTaken ? (isIn ? 0 : 1)
                                                                          : (isIn ? 1 : 0);
      return (isEmpty ? 1 : result.Locate(point, BESIDE)) == expected;
    });
  };
  return fits(b, a, true) && fits(a, b, false);
}

bool BallsPartCells(const std::vector<TopoDS_Shape>& solids, const TopoDS_Shape& cells) {
  std::list<SolidLocator> places;
  for (const TopoDS_Shape& cell : EachSolid(cells)) places.emplace_back(cell);
  for (const TopoDS_Shape& solid : solids)
    for (const gp_Pnt& point : PointsOnBalls(solid)) {
      bool isBorder = false;
      for (SolidLocator& place : places) {
        const int found = place.Locate(point, BESIDE);
        // A point within a cell shows that the ball did not divide that cell. One on no cell's
        // border, below, shows that this part of the ball got lost.
        if (found < 0) return false;
        isBorder |= found == 0;
      }
      if (!isBorder) return false;
    }
  return true;
}

KernelResult WithBallsTurned(const std::vector<TopoDS_Shape>& shapes,
                             const std::function<KernelResult(const std::vector<TopoDS_Shape>&)>& combine) {
  if (std::ranges::none_of(shapes, [](const TopoDS_Shape& shape) { return BallOf(shape).has_value(); }))
    return combine(shapes);
  const auto isSound = [](const std::vector<TopoDS_Shape>& these, const KernelResult& result) {
    return ChangeIsSound(CompoundOf(these), result.shape);
  };
  // Once the loop below is reached, at least one of these is set: an outcome that is not sound, or
  // the failure to throw again.
  std::optional<KernelResult> plain;
  std::exception_ptr reason;
  try {
    OCC_CATCH_SIGNALS
    plain = combine(shapes);
    if (isSound(shapes, *plain)) return *plain;
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    reason = std::current_exception();
  } catch (const KernelFailure&) {
    reason = std::current_exception();
  }
  for (const gp_XYZ& way : {gp_XYZ(0.3, 0.2, 1), gp_XYZ(1, 0.3, 0.2), gp_XYZ(0.2, 1, 0.3), gp_XYZ(0.6, -0.7, 0.5),
                            gp_XYZ(1, 0, 0), gp_XYZ(0, 1, 0), gp_XYZ(0, 0, 1)}) {
    // Starts from the given shapes for each way, so that a failed attempt leaves nothing behind.
    std::vector<TopoDS_Shape> turned = shapes;
    NCollection_DataMap<TopoDS_Shape, TopTools_ListOfShape, TopTools_ShapeMapHasher> images;
    for (TopoDS_Shape& shape : turned)
      if (const std::optional<gp_Sphere> ball = BallOf(shape)) {
        // The last direction must be parallel to none of the ways, as gp_Ax2 raises an error then.
        const gp_Ax2 frame(ball->Location(), way, gp_XYZ(1, 0.7, -0.44));
        const TopoDS_Shape next = ToNormalForm(BRepPrimAPI_MakeSphere(frame, ball->Radius()).Solid()).shape;
        // With the poles elsewhere no old face matches a single new one, so each leads to all
        // faces of the new ball.
        for (const TopoDS_Face& face : EachFace(shape)) images.Bind(face, ListOf(CellListOf(next, TopAbs_FACE)));
        shape = next;
      }
    const auto combined = OrNone([&] { return std::optional(combine(turned)); });
    if (!combined || !isSound(turned, *combined)) continue;
    const auto imagesOf = [&](const TopoDS_Shape& cell) {
      const TopTools_ListOfShape* faces = images.Seek(cell);
      return faces ? *faces : TopTools_ListOfShape();
    };
    // The step from old balls to turned ones has to come first, as the history of the combination
    // knows only the turned ones.
    KernelResult result = StepOf(shapes, CompoundOf(turned), {imagesOf, {}});
    result.Then(*combined);
    return result;
  }
  if (reason) std::rethrow_exception(reason);
  return *plain;  // others may take it
}

}  // namespace kernel
