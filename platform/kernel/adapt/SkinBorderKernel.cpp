/*
 * Moves free edges and corners of a skin by letting its faces grow or shrink. The main way
 * thickens the skin into a solid, moves the walls that stand along its border, and has the skin
 * taken back from the result. If that fails for a single edge, the skin is extended or shortened
 * there instead. Each attempt has to leave a sound skin if it was sound before, and a failure of
 * both is reported at the first cell.
 */
#include "SkinBorderKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <TopTools_MapOfShape.hxx>

#include "ExtendKernel.h"
#include "FaceGraph.h"
#include "LeadFacesKernel.h"
#include "OffsetSkinKernel.h"
#include "OrNoneKernel.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"

inline namespace kernel {

bool StaysOnSkin(const TopoDS_Shape& skin, const BorderMove& move) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndUniqueAncestors(skin, move.cell.ShapeType(), TopAbs_FACE, around);
  const TopTools_ListOfShape* faces = around.Seek(move.cell);
  // No faces means that the skin does not have the cell. A corner where two faces meet is refused
  // as well, even if it would stay on both.
  if (!faces || faces->Extent() != 1) return false;
  const LedCell led = Led(move.cell, move.motion);
  return std::ranges::all_of(led.to, [&](const gp_Pnt& point) {
    return ProjectOnSurface(TopoDS::Face(faces->First()), point).distance < LengthTolerance;
  });
}

namespace {

// The walls that a thickened skin has along its border lead the edges and corners there.
KernelResult MoveWalls(const TopoDS_Shape& solid, const TopTools_MapOfShape& own, const BRepTools_History& way,
                       const std::vector<BorderMove>& moves) {
  TopTools_IndexedDataMapOfShapeListOfShape around;
  TopExp::MapShapesAndAncestors(solid, TopAbs_EDGE, TopAbs_FACE, around);
  // Both kinds of key share one map: an edge leads to its faces, a vertex to its edges.
  TopExp::MapShapesAndUniqueAncestors(solid, TopAbs_VERTEX, TopAbs_EDGE, around);
  const auto isWall = [&](const TopoDS_Shape& face) { return !own.Contains(face); };
  KernelResult result{solid};
  std::vector<LedCell> led;
  for (const BorderMove& move : moves) {
    const TopoDS_Shape cell = ImageOf(move.cell, way);
    const TopTools_ListOfShape* next = around.Seek(cell);
    if (!next) throw KernelFailure("the border cannot be moved", {move.cell});
    for (const TopoDS_Shape& each : *next) {
      if (cell.ShapeType() == TopAbs_VERTEX) {
        const TopTools_ListOfShape& faces = around.FindFromKey(each);
        // Of the edges at a corner, only those between two walls are led; the border's own edges
        // have a face of the skin beside them.
        if (std::all_of(faces.begin(), faces.end(), isWall)) led.push_back(Led(each, move.motion));
      } else if (isWall(each)) {
        // Moves before this one may have replaced the wall, so its present images are what has to
        // move.
        const std::vector<TopoDS_Face> wall = ImagesOf(std::vector{TopoDS::Face(each)}, *result.history);
        result.Then(MoveFaces(result.shape, wall, move.motion));
      }
    }
  }
  // What leads from corners is gathered first, so that the surfaces it changes are replaced in one
  // step.
  if (!led.empty()) result.Then(ReplaceSurfaces(result.shape, SurfacesLedBy(result.shape, led)));
  return result;
}

KernelResult MoveThickened(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves) {
  const double thickness = std::sqrt(BoxOf(skin).SquareExtent()) / 10;
  return WorkAsSolid(
      skin,
      [&](const TopoDS_Shape& solid, const BRepTools_History& way) {
        TopTools_MapOfShape own;
        // The solid's faces are told apart by their images: what does not come from a face of the
        // skin counts as a wall.
        for (const TopoDS_Face& face : EachFace(skin)) own.Add(ImageOf(face, way));
        return MoveWalls(solid, own, way, moves);
      },
      [&](const TopoDS_Shape& shape) { return Thicken(shape, 0, thickness); });
}

// By how far the middle of an edge gets away from the faces.
KernelResult GrowAt(const TopoDS_Shape& skin, const BorderMove& move) {
  const FaceGraph graph(skin);
  const int link = graph.FindLink(move.cell), face = graph.Links()[link].first;
  const TopoDS_Edge edge = graph.EdgeOn(link, face);
  const gp_Pnt middle = MiddlePoint(edge);
  // Points away from the face, within its surface. With a tangent along x and a normal along z
  // this is -y, and a shift by (4, -3, 0) gives a length of 3; a negative length shrinks the face.
  // What the motion does along the edge is lost.
  const gp_Vec out = gp_Vec(TangentAt(edge, ParameterAt(edge, 0.5))).Crossed(OutwardNormal(graph.Face(face), middle));
  const double length = gp_Vec(middle, middle.Transformed(move.motion)) * out;
  return ExtendSkin(skin, {edge}, {.length = length, .propagates = false});
}

}  // namespace

KernelResult MoveBorder(const TopoDS_Shape& skin, const std::vector<BorderMove>& moves) {
  // A skin that is unsound from the start is not held to this check afterwards.
  const bool wasSound = BRepCheck_Analyzer(skin).IsValid();
  const auto attempt = [&](const auto& way) {
    return OrNone([&] {
      const KernelResult moved = way();
      return !wasSound || BRepCheck_Analyzer(moved.shape).IsValid() ? moved : KernelResult();
    });
  };
  KernelResult moved = attempt([&] { return MoveThickened(skin, moves); });
  // Needs at least one move.
  const BorderMove& first = moves.front();
  if (moved.shape.IsNull() && moves.size() == 1 && first.cell.ShapeType() == TopAbs_EDGE)
    moved = attempt([&] { return GrowAt(skin, first); });
  if (moved.shape.IsNull()) throw KernelFailure("the faces cannot follow their border", {first.cell});
  return moved;
}

}  // namespace kernel
