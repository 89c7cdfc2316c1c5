/*
 * Checks the outcome of a run against what was asked: cells that are to stay must not have moved,
 * and edges and corners that are to move must have arrived. Both checks walk the body followers,
 * compare the body before with the one after, and find what has become of a cell through its
 * images. Offending cells are collected first and then reported together in one error, followed by
 * a throw. The followers must already have their unified results, so the checks belong after the
 * run of the base class.
 */
#include <algorithm>

#include "ZavCurve.h"
#include "ZavGeoFactory.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeVariationalTransformCellImpl.h"
#include "ZavVariationalManager.h"
#include "ZavfynVariationalTransformCellContext.h"

using Impl = ZavRiloShapeVariationalTransformCellImpl;

// Some point of an edge is off the curve.
static bool Leaves(const ZavEdge& edge, const ZavCurve& curve, double tolerance) {
  const ZavCrvLimits limits = edge.GetLimits();
  // Three points stand for the whole edge: with limits 2 and 6 they lie at parameters 2, 4 and 6.
  // A point that has no parameter on the curve counts as off it.
  for (const double part : {0., 0.5, 1.}) {
    const ZavMathPoint point = edge.GetPointAt(limits.GetLow() + part * (limits.GetHigh() - limits.GetLow()));
    ZavMathPoint foot;
    double at = 0;
    if (!curve.GetParamOfPoint(point, at)) return true;
    curve.Eval(at, foot);
    if (foot.DistanceTo(point) > tolerance) return true;
  }
  return false;
}

// Faces and edges may have become larger or smaller where they are.
static bool HasStayed(ZavCell& cell, ZavCell& image, double tolerance) {
  if (&cell == &image) return true;
  if (ZavFace* face = cell.GetAsFace()) return face->GetSurface()->IsSameAs(image.GetAsFace()->GetSurface());
  if (ZavVertex* corner = cell.GetAsVertex())
    return corner->GetPoint().DistanceTo(image.GetAsVertex()->GetPoint()) <= tolerance;
  const ZavEdge *before = cell.GetAsEdge(), *after = image.GetAsEdge();
  // One edge lying on the curve of the other is enough, so an edge that was trimmed or extended in
  // place has stayed. A cell that is neither face, corner nor edge passes too.
  return !before || !Leaves(*before, *after->GetCurve(), tolerance) || !Leaves(*after, *before->GetCurve(), tolerance);
}

// What moves takes its surroundings along: whether the cells that are to stay did so shows at the end.
void Impl::RefuseLostFixedCells() {
  if (_FixOnlyIfPossible) return;
  ZavListPtrZavCell lost;
  for (ZavfynBodyFollower& follower : ZavfynInputs<ZavfynBodyFollower>(GetCellContext().GetBodyFollowers())) {
    ZavPersistentBody *before = follower.GetInputPersistentBody(), *after = follower.GetUnifyResult();
    if (!before || !after || before == after) continue;
    for (ZavCell* cell : FollowCells(_CellsToFix)) {
      if (!before->GetBody()->Contains(cell)) continue;
      ZavListPtrZavCell images;
      GetPersistentCellInfra()->GetCellImages(cell, before, after, images);
      // Without images none_of is true, so a fixed cell that has vanished is lost as well. If a
      // cell was split, one image in place is enough.
      if (std::none_of(images.begin(), images.end(),
                       [&](ZavCell* image) { return HasStayed(*cell, *image, GetFactory()->GetResolution()); }))
        lost.Append(cell);
    }
  }
  if (lost.IsEmpty()) return;
  const ZavVariationalError error("a cell that is to stay would have to follow", lost);
  GetPersistentCellInfra()->SetLastError(error.Clone(), lost);
  ZAV_THROW(InternalOperator);
}

// Whether what has become of an edge or a corner is where that should get.
static bool HasArrived(ZavCell& cell, const ZavMathTransformation& move, const ZavListPtrZavCell& images,
                       double tolerance) {
  if (const ZavVertex* corner = cell.GetAsVertex())
    return std::ranges::any_of(images, [&](ZavCell* image) {
      const ZavVertex* now = image->GetAsVertex();
      return now && now->GetPoint().DistanceTo(move * corner->GetPoint()) <= tolerance;
    });
  const ZavEdge& edge = *cell.GetAsEdge();
  const ZavCrvLimits limits = edge.GetLimits();
  // The middle parameter stands for the edge, 5 for limits 0 and 10. Its moved point has to lie on
  // the curve of some image, so the ends may have been trimmed or extended.
  const ZavMathPoint to = move * edge.GetPointAt((limits.GetLow() + limits.GetHigh()) / 2);
  return std::ranges::any_of(images, [&](ZavCell* image) {
    ZavMathPoint foot;
    double at = 0;
    const ZavCurve* curve = image->GetAsEdge()->GetCurve();
    return curve->GetParamOfPoint(to, at) && (curve->Eval(at, foot), true) && foot.DistanceTo(to) <= tolerance;
  });
}

// What lies on the border of a face that stays flat would end up where it was.
void Impl::RefuseMissedMoves() {
  ZavListPtrZavCell missed;
  for (ZavfynBodyFollower& follower : ZavfynInputs<ZavfynBodyFollower>(GetCellContext().GetBodyFollowers())) {
    ZavPersistentBody *before = follower.GetInputPersistentBody(), *after = follower.GetUnifyResult();
    if (!before || !after) continue;
    const auto check = [&](const auto& lists) {
      for (const auto& list : lists)
        for (ZavCell* cell : list.cells) {
          if (list.LeavesWall() || list.transformation.IsIdentity() || !before->GetBody()->Contains(cell)) continue;
          ZavListPtrZavCell images;
          GetPersistentCellInfra()->GetCellImages(cell, before, after, images);
          // A moving cell that has no image left is passed over here, while a fixed one would be
          // reported as lost.
          if (!images.IsEmpty() && !HasArrived(*cell, list.transformation, images, GetFactory()->GetResolution()))
            missed.Append(cell);
        }
    };
    check(GetCellContext().GetEdgeLists());
    check(GetCellContext().GetVertexLists());
  }
  if (missed.IsEmpty()) return;
  const ZavVariationalError error("a cell cannot get to its new place", missed);
  GetPersistentCellInfra()->SetLastError(error.Clone(), missed);
  ZAV_THROW(InternalOperator);
}
