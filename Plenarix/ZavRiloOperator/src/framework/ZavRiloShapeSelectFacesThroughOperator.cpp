#include "ZavRiloShapeSelectFacesThroughOperator.h"

#include <algorithm>

#include "LibrarySwitches.h"
#include "ZavBody.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"

// True when two of the faces look at each other across free space.
static bool FaceEachOther(const ZavBody& body, const ZavListPtrZavFace& faces) {
  struct Sight {
    ZavMathPoint from;
    ZavMathVector to;
  };
  std::vector<Sight> sights;
  for (const ZavFace* face : faces) {
    Sight one{face->GetInnerPoint(), {}};
    if (!body.GetOutwardNormal(face, face->GetInnerParam(), one.to)) continue;
    for (const Sight& other : sights)
      if ((other.from - one.from).Dot(one.to) > 0 && (one.from - other.from).Dot(other.to) > 0) return true;
    sights.push_back(one);
  }
  return false;
}

HRESULT ZavRiloShapeSelectFacesThroughOperator(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                               const ZavListPtrZavFace& faces, ZavListPtrZavFace& selected) {
  using Mode = ZavRiloShapeSelectFacePropagateMode;
  if (!configuration || !body || !body->GetLiveBody()) return E_FAIL;
  selected.RemoveAll();
  for (ZavFace* face : faces) {
    ZavListPtrZavFace form{face};
    for (const Mode mode : {Mode::Depression, Mode::Protrusion}) {
      ZavListPtrZavFace found;
      if (ZavRiloShapeSelectFaces(body, {face}, mode, found) != S_OK || found.Size() < 2) continue;
      // The larger part of a body is what forms stand on. Rounds beside a face make no pocket.
      if (2 * found.Size() > body->GetNbCells(2) || (mode == Mode::Depression && !FaceEachOther(*body, found)))
        continue;
      if (form.Size() == 1 || found.Size() < form.Size()) form = found;
    }
    selected.AppendIfAbsent(form);
  }
  return S_OK;
}

ZavListPtrZavFace ZavFurtherFacesOfForms(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                         const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace forms;
  if (LibrarySwitches::WQX_AdvancedStamp == 3)
    ZavRiloShapeSelectFacesThroughOperator(configuration, body, faces, forms);
  return forms.Difference(faces);
}

// Whether two cylinders, cones or rings were turned about one axis, or a ball lies on that of the first.
static bool ShareAxis(const ZavFace* one, const ZavFace* other) {
  const auto isTurned = [](const ZavFace* face) {
    const int type = face->GetSurface()->GetCanonicalType();
    return type == ZavTypeId_Cylinder || type == ZavTypeId_Cone || type == ZavTypeId_Torus;
  };
  const bool isBall = other->GetSurface()->GetCanonicalType() == ZavTypeId_Sphere;
  ZavMathAxis first, second;
  if (!isTurned(one) || !(isBall || isTurned(other)) || !one->GetSurface()->GetAxisSystem(first) ||
      !other->GetSurface()->GetAxisSystem(second))
    return false;
  const ZavMathVector along = first.GetThirdDirection();
  return (isBall || along.IsParallel(second.GetThirdDirection(), ZavSmoothAngle)) &&
         along.Cross(second.GetOrigin() - first.GetOrigin()).Norm() < ZavResolution;
}

// Whether faces can be the end of a round form: a cone, or a dome or dent of less than half a ball. A larger ball is a
// form of its own, as on a lever.
static bool CanEndRound(const ZavListPtrZavFace& faces) {
  const ZavSurface& surface = *faces[1]->GetSurface();
  double radius = 0, area = 0;
  if (surface.GetCanonicalType() != ZavTypeId_Sphere) return surface.GetCanonicalType() == ZavTypeId_Cone;
  for (const ZavFace* face : faces) area += face->GetArea();
  return surface.GetRadius(radius) && area < 2 * ZavMathPI * radius * radius * (1 - ZavSmoothAngle);
}

ZavListPtrZavFace ZavRoundEndsOf(const ZavBody* body, const ZavListPtrZavFace& faces, bool onwards) {
  const auto besideOf = [&](const ZavListPtrZavFace& of) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(of), body, beside);
    return beside.Difference(of);
  };
  const auto wholeOf = [&](ZavFace* piece) {
    ZavListPtrZavFace pieces;
    ZavRiloShapeSelectFaces(body, {piece}, ZavRiloShapeSelectFacePropagateMode::SameSurface, pieces);
    return pieces;
  };
  ZavListPtrZavFace all = faces;
  for (int i = 1; i <= all.Size(); ++i) {
    ZavFace* round = all[i];
    if (round->GetSurface()->GetCanonicalType() == ZavTypeId_Torus) continue;  // a rim alone leads to no end
    const auto isNarrower = [&](const ZavFace* next) {
      double radius = 0, other = 0;
      return ShareAxis(round, next) && round->GetSurface()->GetRadius(radius) && next->GetSurface()->GetRadius(other) &&
             other < radius;
    };
    ZavListPtrZavFace rims, beside = besideOf({round});  // the border to its end may be rounded
    for (ZavFace* rim : beside)
      if (rim->GetSurface()->GetCanonicalType() == ZavTypeId_Torus && ShareAxis(round, rim))
        rims.AppendIfAbsent(wholeOf(rim));
    beside.AppendIfAbsent(besideOf(rims));
    for (ZavFace* next : beside) {
      if (all.Contains(next) || !ShareAxis(round, next)) continue;
      const ZavListPtrZavFace end = wholeOf(next);
      if (!CanEndRound(end)) continue;
      ZavListPtrZavFace beyond;
      const ZavListPtrZavFace around = besideOf(end);
      for (ZavFace* next : around.Difference(rims))
        if (!next->GetSurface()->IsSameAs(round->GetSurface())) beyond.Append(next);
      if (!std::all_of(beyond.begin(), beyond.end(), isNarrower)) continue;
      all.AppendIfAbsent(end);
      all.AppendIfAbsent(rims.Intersection(around));
      if (onwards) all.AppendIfAbsent(beyond);
    }
  }
  return all.Difference(faces);
}
