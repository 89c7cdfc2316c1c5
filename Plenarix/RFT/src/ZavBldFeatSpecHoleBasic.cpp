/*
 * Measures a plain hole along its axis and names its faces on the persistent body. The axis is
 * first moved to begin where it meets the support face; depth and the reach of the walls are then
 * taken from that start, so the order of these steps has to stay.
 */
#include "ZavBldFeatSpecHoleBasic.h"

#include <algorithm>

#include "ZavDRepNavigatorInterface.h"
#include "ZavGeoFactory.h"
#include "ZavIntersectionCrvSur.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavTopRftContainer.h"

// A hole without ends passes too, as all_of holds for an empty list. There has to be exactly one
// support face, because Build takes the first as the one in which the hole begins.
bool ZavBldFeatSpecHoleBasic::IsBasicHole(const ZavHoleNavigator& hole) {
  const ZavListPtrZavFace ends = FacesOf(hole.GetForm().ends);
  return hole.GetDeclarativeType() == ZavDeclarativeType_PlainHole && FacesOf(hole.GetForm().supports).Size() == 1 &&
         std::all_of(ends.begin(), ends.end(), [](const ZavFace* end) { return end->GetSurface()->IsPlane(); });
}

// Where the axis meets a face, nearest to a place on it. The contour lies elsewhere on faces that lean or are curved.
static ZavMathPoint Meeting(const ZavMathLine& axis, const ZavFace& face, double place, double size,
                            ZavGeoFactory& factory) {
  // Reaches as far as size to both sides of the place, so a face that leans is met before or
  // behind it. The factory makes this line, and it is removed again once the points are read.
  ZavCurve* line = factory.CreateLine(axis.EvalPoint(place - size), axis.EvalPoint(place + size));
  const auto intersection = ZavCreateIntersection(line, face.GetSurface());
  // Stays the answer when the intersection fails or finds nothing nearer than size. With place 10,
  // size 50 and points at 4 and 12, the distances are 6 and 2, and the one at 12 wins.
  ZavMathPoint meeting = axis.EvalPoint(place);
  double nearest = size;
  if (intersection && intersection->Run() == 0)
    for (const auto& each : intersection->GetPoints())
      if (const double distance = std::abs(axis.GetParam(each.point) - place); distance < nearest)
        nearest = distance, meeting = each.point;
  factory.Remove(line);
  return meeting;
}

void ZavBldFeatSpecHoleBasic::Build(const ZavManifoldNavigator& navigator, const ZavLiveBody&,
                                    ZavPersistentBody* body) {
  const ZavCellManifoldGroupNavigator* group = navigator.GetAsGroupNavigator();
  const ZavHoleNavigator* hole = group ? group->GetAsHoleNavigatorInterface() : nullptr;
  if (!hole || !IsBasicHole(*hole)) ThrowInvalidInput();
  const ZavFormManifoldAttribute::Form& form = hole->GetForm();
  const double size = body->GetBody()->GetBoundingBox().GetDiagonal();
  ZavGeoFactory& factory = *GetContainer().GetFactory();
  const ZavMathPoint mouth = Meeting(form.axis, *FacesOf(form.supports)[1], 0, size, factory);
  _Hole.axis = ZavMathLine(mouth, form.axis.GetDirection());
  _Hole.diameter = hole->GetDiameter(), _Hole.depth = hole->GetDepth(), _Hole.type = hole->GetDeclarativeType(),
  _Hole.clog = hole->GetClogType();
  // The moved axis begins at the mouth, so the parameter of the point on the floor is the depth
  // itself. Without a floor the recognised depth stays.
  if (const ZavListPtrZavFace floor = FacesOf(form.ends); !floor.IsEmpty())
    _Hole.depth = _Hole.axis.GetParam(Meeting(_Hole.axis, *floor[1], _Hole.depth, size, factory));
  const ZavMathDirection along = _Hole.axis.GetDirection();
  // Puts the mouth on the same scale as the extents of the walls, which are measured along this
  // direction.
  const double start = ZavMathVector(mouth - ZavMathPoint()).Dot(along);
  for (const ZavFace* wall : FacesOf(form.walls)) {
    double from = 0, to = 0;
    if (!wall->GetExtentAlong(along, from, to)) continue;
    // With start 5, depth 10 and a wall from 3 to 16, above becomes 2 and below 1. A wall that
    // ends short gives a negative number, which leaves the value as it was, 0 at least.
    _Hole.above = std::max(_Hole.above, start - from), _Hole.below = std::max(_Hole.below, to - start - _Hole.depth);
  }

  const auto identify = [&](const ZavListPtrZavCellManifold& manifolds, ZavListPtrZavPersistentFace& identities) {
    GetContainer().GetPersistentCellInfra().GetListOfPersistentFacesInContainer(FacesOf(manifolds), body, identities);
  };
  identify(form.walls, _Hole.walls), identify(form.supports, _Hole.supports);
  identify(form.ends, _Hole.clogs), identify(form.exits, _Hole.exits);
}
