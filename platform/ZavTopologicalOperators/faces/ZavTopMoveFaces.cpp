/*
 * Moves faces, edges and corners, and puts faces on new surfaces, in one operation. Compute picks
 * the way: bodies without faces have their points moved, a skin's border may move alone, and the
 * rest goes through Move. Move shifts the groups of faces first and replaces surfaces afterwards,
 * following each face through the histories of the steps before.
 */
#include "ZavTopMoveFaces.h"

#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <optional>

#include "LeadFacesKernel.h"
#include "MoveOverFormsKernel.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"
#include "ZavUsedUpSides.h"

// Edges and corners that lead the faces beside them. `way` leads from the body's cells to those of the solid.
std::vector<LedCell> ZavTopMoveFaces::FindLedCells(const BRepTools_History& way) const {
  std::vector<LedCell> led;
  for (const CellMove& each : _CellMoves) {
    ZavCheckCells(*_Body, each.cells);
    for (ZavCell* cell : each.cells) {
      const TopoDS_Shape image = ImageOf(ZavShapeOf(*cell), way);
      // A cell that has not come through to the solid leads nothing and is passed over.
      if (image.IsNull()) continue;
      led.push_back(Led(image, KernelTransformation(each.move)));
      if (each.places.empty()) continue;
      // Places given for a new curve take over from the targets that came with the transformation.
      led.back().to.clear();
      for (const ZavMathPoint& place : each.places) led.back().to.push_back(KernelPoint(place));
    }
  }
  return led;
}

KernelResult ZavTopMoveFaces::Move(const TopoDS_Shape& solid, const BRepTools_History& way) const {
  const auto atStart = [&](const ZavListPtrZavFace& faces) { return ImagesOf(ZavFacesOf(*_Body, faces), way); };

  // Edges and corners are asked for where they were, before anything moves.
  std::vector<SurfaceChange> following;
  if (const std::vector<LedCell> led = FindLedCells(way); !led.empty()) {
    ZavListPtrZavFace others;
    for (const FaceMove& each : _Moves) others.Append(each.faces);
    for (const Surface& each : _Surfaces) others.Append(each.face);
    following = SurfacesLedBy(solid, led, atStart(others));
  }

  const std::vector<BevelToKeep> bevels = ImagesOf(ZavBevelsToKeep(*_Body, _BevelsFollow), way);
  // Worked out only if it is called for: all bevels, even when they need not follow. When they do
  // follow, the list above is already the right one.
  const auto all = [&] { return _BevelsFollow ? bevels : ImagesOf(ZavBevelsToKeep(*_Body), way); };
  std::vector<FacesToMove> groups;
  for (const FaceMove& each : _Moves) groups.push_back({atStart(each.faces), KernelTransformation(each.move)});
  KernelResult result = MoveOverForms(solid, groups, bevels, all, _OnlyOrderly, ImagesOf(ZavUsedUpSides(*_Body), way));
  std::vector<SurfaceChange> changes;
  // These faces belong to the body, so they take two steps: to the solid, then through the move
  // just made. A face that the move has split gets the surface on each piece.
  for (const Surface& each : _Surfaces)
    for (const TopoDS_Face& face : ImagesOf(atStart({each.face}), *result.history))
      changes.push_back({face, each.surface->GetKernel().surface});
  // The led faces were found on the solid itself, so one step is enough here.
  for (const SurfaceChange& each : following)
    for (const TopoDS_Face& face : ImagesOf(std::vector{each.face}, *result.history))
      changes.push_back({face, each.surface});
  if (!changes.empty())
    result.Then(ReplaceSurfaces(result.shape, changes, false, false, ImagesOf(bevels, *result.history)));
  return result;
}

// None unless there is nothing else to do. On a skin, what stays on its surfaces bends no face.
std::vector<BorderMove> ZavTopMoveFaces::FindBorderMoves() const {
  const TopoDS_Shape& shape = ZavShapeOf(*_Body);
  std::vector<BorderMove> border;
  if (!IsSkin(shape) || !_Moves.empty() || !_Surfaces.empty()) return border;
  ZavListPtrZavCell movedEnds;
  // The ends of all moved edges are gathered first, as a corner may be listed before the edge it
  // belongs to. Otherwise it would be moved twice.
  for (const CellMove& each : _CellMoves)
    for (ZavCell* cell : each.cells)
      if (cell->GetAsEdge()) cell->GetCells(0, movedEnds);
  for (const CellMove& each : _CellMoves) {
    ZavCheckCells(*_Body, each.cells);
    for (ZavCell* cell : each.cells) {
      if (cell->GetAsVertex() && movedEnds.Contains(cell)) continue;  // it goes with its edge
      border.push_back({ZavShapeOf(*cell), KernelTransformation(each.move)});
      // One cell that has places, does not move or would leave the skin is enough to give up the
      // border way for all; the empty list sends Compute on to Move.
      if (!each.places.empty() || each.move.IsIdentity() || !StaysOnSkin(shape, border.back())) return {};
    }
  }
  return border;
}

ZavBody* ZavTopMoveFaces::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "MoveFaces", "TopOpIntBadTopology", [&] {
    const auto move = [&](const TopoDS_Shape& solid, const BRepTools_History& way) { return Move(solid, way); };
    const TopoDS_Shape& shape = ZavShapeOf(*_Body);
    // The cells are those of the shape itself here, so an empty history will do.
    if (!TopExp_Explorer(shape, TopAbs_FACE).More()) return MovePointsOfWires(shape, FindLedCells(BRepTools_History()));
    if (const std::vector<BorderMove> border = FindBorderMoves(); !border.empty()) return MoveBorder(shape, border);
    try {
      return move(shape, BRepTools_History());
    } catch (const KernelFailure&) {  // on an open skin that is good for changes that leave the faces their neighbours
      // Only a skin gets a second try, made as a solid; for others the refusal stands.
      if (!IsSkin(shape)) throw;
    }
    return WorkAsSolid(shape, move);
  });
}
