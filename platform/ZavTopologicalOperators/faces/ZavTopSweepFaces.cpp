/*
 * Turns a move and its filling data into one FaceSweep, then sweeps either faces or free edges
 * along it. WayOf settles the direction or the axis with its angle; Compute adds the mirror plane,
 * the limit and the flags. Edges take precedence: faces count only when no edges are set.
 */
#include "ZavTopSweepFaces.h"

#include "OperatorKernel.h"
#include "SweepFacesKernel.h"
#include "ZavMathKernel.h"

static gp_Ax1 KernelLine(const ZavMathPoint& origin, const ZavMathVector& direction) {
  return gp_Ax1(KernelPoint(origin), KernelVector(direction));
}

// The way that a move stands for. A prism knows no turns, a revolution nothing else.
static FaceSweep WayOf(const ZavMathTransformation& move, const ZavfynRevolPrismData& filling) {
  FaceSweep way;
  if (filling.mode != ZavRiloShapeRevolPrismMode_Revolution) {
    if (!move.IsTranslation()) ZAV_THROW(InvalidInputData);
    way.along = KernelVector(move.GetTranslation());
    way.draft = filling.draftOutwards ? -filling.draftAngle : filling.draftAngle;
    way.draftFromEnd = filling.draftFromEnd;
    if (filling.draftDirection) way.pull = gp_Dir(KernelVector(*filling.draftDirection));
    return way;
  }
  way.angle = filling.angle;
  // A transformation cannot tell a full turn from none, so a given angle and axis go before the
  // move.
  if (filling.angle && filling.axis) {
    way.axis = KernelLine(filling.axis->GetOrigin(), filling.axis->GetThirdDirection());
    return way;
  }
  ZavMathLine line;
  double angle = 0;
  if (!move.IsRotation(1e-9, angle, line)) ZAV_THROW(InvalidInputData);
  way.axis = KernelLine(line.GetOrigin(), line.GetDirection());
  // The move's angle only fills in for a missing one: with 0 in the filling and a move that turns
  // by 1.2, the sweep turns by 1.2; with 3 in the filling it stays 3.
  if (!filling.angle) way.angle = angle;
  return way;
}

ZavBody* ZavTopSweepFaces::Compute() {
  FaceSweep way = WayOf(_Move, _Filling);
  if (_Filling.bothSides) way.mirror = gp_Pln(KernelAxes(*_Filling.bothSides));
  way.keepSeams = _Filling.keepInitialFaces;
  way.solidFromSkin = _Filling.requireVolumicResult;
  way.keepRest = _Filling.keepDanglingFaces;
  if (_Limit) way.upTo = ZavShapeOf(*_Limit);
  return ZavRunAlgorithm(*this, {_Body}, "SweepFaces", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape& shape = ZavShapeOf(*_Body);
    if (_Edges.IsEmpty()) return SweepFaces(shape, ZavFacesOf(*_Body, _Faces), way);
    ZavCheckCells(*_Body, ZavListPtrZavCell(_Edges));
    std::vector<TopoDS_Edge> edges;
    for (const ZavEdge* edge : _Edges) edges.push_back(ZavEdgeOf(*edge));
    return SweepBorder(shape, edges, way);
  });
}
