#include "ZavTopMoveFaces.h"

#include <TopoDS.hxx>
#include <functional>
#include <optional>

#include "FormsAsideKernel.h"
#include "FormsInRoundsKernel.h"
#include "GainKernel.h"
#include "GroovesKernel.h"
#include "LeadFacesKernel.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkinBorderKernel.h"
#include "SwallowedWallKernel.h"
#include "SweepFacesKernel.h"
#include "ZavBevelsToKeep.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

static std::optional<KernelResult> MoveFormsUnlessRefused(const TopoDS_Shape& solid,
                                                          const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  try {
    return MoveForms(solid, faces, way);
  } catch (const KernelFailure&) {
    return {};
  }
}

static bool GoDeeper(const std::vector<TopoDS_Face>& faces, const gp_Vec& way) {
  return std::ranges::all_of(faces, [&](const TopoDS_Face& face) {
    return IsFlat(face) && gp_Vec(OutwardNormal(face, InnerParameter(face))) * way < 0;
  });
}

// A hole that opens at a side, say, is taken off and put there again: sorting out all faces costs more and fails
// sooner.
static KernelResult Shift(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& way,
                          const std::function<KernelResult(bool onlyOrderly)>& move) {
  const std::vector<TopoDS_Face> whole = WholeFormOf(solid, faces, way);
  if (!whole.empty()) try {
      return move(true);
    } catch (const KernelFailure&) {
      if (const auto moved = MoveFormsUnlessRefused(solid, whole, way)) return *moved;
    }
  try {
    return move(false);
  } catch (const KernelFailure&) {
    if (whole.empty())
      if (const auto moved = MoveFormsUnlessRefused(solid, faces, way)) return *moved;
    throw;  // this reason tells most
  }
}

// Edges and corners that lead the faces beside them. `way` leads from the body's cells to those of the solid.
std::vector<LedCell> ZavTopMoveFaces::FindLedCells(const BRepTools_History& way) const {
  std::vector<LedCell> led;
  for (const CellMove& each : _CellMoves) {
    ZavCheckCells(*_Body, each.cells);
    for (ZavCell* cell : each.cells) {
      const TopoDS_Shape image = ImageOf(ZavShapeOf(*cell), way);
      if (image.IsNull()) continue;
      led.push_back(Led(image, KernelTransformation(each.move)));
      if (each.places.empty()) continue;
      led.back().to.clear();
      for (const ZavMathPoint& place : each.places) led.back().to.push_back(KernelPoint(place));
    }
  }
  return led;
}

// One group of faces, with what stands in their way put aside, or taken along.
static KernelResult Moved(const TopoDS_Shape& solid, std::vector<TopoDS_Face> faces, const gp_Trsf& place,
                          const std::vector<BevelToKeep>& bevels, bool onlyOrderly) {
  std::ranges::copy(AroundGrooves(solid, bevels, faces), std::back_inserter(faces));
  const auto move = [&](bool orderly) { return MoveFaces(solid, faces, place, orderly, bevels); };
  if (place.Form() != gp_Translation) return move(onlyOrderly);
  const gp_Vec shift = place.TranslationPart();
  const auto moveBare = [&](const KernelResult& bare) {
    return MoveFaces(bare.shape, ImagesOf(faces, *bare.history), place, true, ImagesOf(bevels, *bare.history));
  };
  if (GoDeeper(faces, shift))
    if (const auto moved = ChangeWithWalls(solid, faces, moveBare)) return *moved;
  if (IsSkin(solid)) return move(onlyOrderly);
  if (const auto moved = ChangePastForms(solid, faces, shift, bevels, moveBare)) return *moved;
  return ChangeWithFormsAside(solid, faces, bevels, shift, moveBare,
                              [&] { return onlyOrderly ? move(true) : Shift(solid, faces, shift, move); });
}

KernelResult ZavTopMoveFaces::Move(const TopoDS_Shape& solid, const BRepTools_History& way) const {
  KernelResult result;
  result.shape = solid;
  const auto atStart = [&](const ZavListPtrZavFace& faces) { return ImagesOf(ZavFacesOf(*_Body, faces), way); };
  const auto now = [&](const ZavListPtrZavFace& faces) { return ImagesOf(atStart(faces), *result.history); };

  // Edges and corners are asked for where they were, before anything moves.
  std::vector<SurfaceChange> following;
  if (const std::vector<LedCell> led = FindLedCells(way); !led.empty()) {
    ZavListPtrZavFace others;
    for (const FaceMove& each : _Moves) others.Append(each.faces);
    for (const Surface& each : _Surfaces) others.Append(each.face);
    following = SurfacesLedBy(solid, led, atStart(others));
  }

  const std::vector<BevelToKeep> bevels = ImagesOf(ZavBevelsToKeep(*_Body, _BevelsFollow), way);
  for (const FaceMove& each : _Moves)
    if (const gp_Trsf place = KernelTransformation(each.move); place.Form() == gp_Translation && !IsSkin(solid))
      if (auto filled = WithClosingGroovesFilled(solid, bevels, atStart(each.faces), place.TranslationPart())) {
        BRepTools_History further(way);
        further.Merge(filled->history);
        filled->Then(Move(filled->shape, further));
        return *filled;
      }
  for (const FaceMove& each : _Moves) {
    const std::vector<BevelToKeep> beside = ImagesOf(bevels, *result.history);
    result.Then(Moved(result.shape, now(each.faces), KernelTransformation(each.move), beside, _OnlyOrderly));
  }
  if (!_Moves.empty()) {
    const std::vector<BevelToKeep> all = _BevelsFollow ? bevels : ImagesOf(ZavBevelsToKeep(*_Body), way);
    result = WithGroovesFilled(solid, result, all);
    for (const FaceMove& each : _Moves)
      if (const gp_Trsf place = KernelTransformation(each.move); place.Form() == gp_Translation && !IsSkin(solid))
        result = WithRampsCut(solid, result, all, atStart(each.faces), place.TranslationPart());
    if (!IsSkin(solid)) result = WithTeethCut(solid, result, all);
  }
  std::vector<SurfaceChange> changes;
  for (const Surface& each : _Surfaces)
    for (const TopoDS_Face& face : now({each.face})) changes.push_back({face, each.surface->GetKernel().surface});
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
  for (const CellMove& each : _CellMoves) {
    ZavCheckCells(*_Body, each.cells);
    for (const ZavCell* cell : each.cells) {
      border.push_back({ZavShapeOf(*cell), KernelTransformation(each.move)});
      if (!each.places.empty() || each.move.IsIdentity() || !StaysOnSkin(shape, border.back())) return {};
    }
  }
  return border;
}

ZavBody* ZavTopMoveFaces::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "MoveFaces", "TopOpIntBadTopology", [&] {
    const auto move = [&](const TopoDS_Shape& solid, const BRepTools_History& way) { return Move(solid, way); };
    const TopoDS_Shape& shape = ZavShapeOf(*_Body);
    if (const std::vector<BorderMove> border = FindBorderMoves(); !border.empty()) return MoveBorder(shape, border);
    try {
      return move(shape, BRepTools_History());
    } catch (const KernelFailure&) {  // on an open skin that is good for changes that leave the faces their neighbours
      if (!IsSkin(shape)) throw;
    }
    return WorkAsSolid(shape, move);
  });
}
