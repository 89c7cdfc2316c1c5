#include "EditJudge.h"

#include <algorithm>
#include <cmath>

#include "ZavBodyChecker.h"
#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"

EditJudge::EditJudge(ZavRiloShapeSingleModifyFaceImpl& op)
    : _Op(op), _Input(*op.GetInputPersistentBody()), _Live(op.GetInputBody()->GetLiveBody()) {
  _Op.GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Op.GetPersistentFacesMeant(), &_Input, _Meant);
}

EditFaults EditJudge::FindFaults(ZavPersistentBody& result) const {
  EditFaults faults;
  faults.wrong = FindWhatIsWrong(result);
  if (faults.IsWrong() || !_Live || _Op.EditsZone()) return faults;  // a zone lacks the rest
  CompareFaces(result, faults);
  FindRoundedEdges(result, faults);
  _Op.JudgeFurther(result, faults);
  return faults;
}

std::string EditJudge::FindWhatIsWrong(ZavPersistentBody& result) const {
  const ZavBody& body = *result.GetBody();
  if (std::string fault = _Op.FindFaultOfResult(body); !fault.empty()) return fault;
  if (body.GetNbDomains() > 0 && _Op.MayHaveCrossingRibbons() && !ZavBodyChecker::IsValid(&body, _Op.GetInputBody()) &&
      ZavBodyChecker::IsValid(_Op.GetInputBody()))
    return "The fillets and chamfers that return would cross other faces.";
  return {};
}

EditJudge::Faces EditJudge::ImagesIn(ZavPersistentBody& body, const Faces& faces, ZavPersistentBody& from) const {
  Faces images;
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, &from, &body, images);
  return images;
}

// --- What was there before --------------------------------------------------------------------------------------

void EditJudge::CompareFaces(ZavPersistentBody& result, EditFaults& faults) const {
  Faces before, after;
  _Input.GetBody()->GetAllFaces(before);
  result.GetBody()->GetAllFaces(after);
  const ZavFaceHashTable here(after);
  ZavListPtrZavDeclarativeManifold ribbons;
  for (ZavFace* face : before) {
    if (here.Contains(face) || _Meant.Contains(face)) continue;
    ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(face);
    if (ZavRiloBoneUtilities::IsRibbon(feature)) {
      ribbons.AppendIfAbsent(feature);
      continue;
    }
    const Faces images = ImagesIn(result, {face}, _Input);
    if (images.IsEmpty())
      faults.gone.Append(face);
    else if (std::none_of(images.begin(), images.end(),
                          [&](const ZavFace* image) { return image->GetSurface()->IsSameAs(face->GetSurface()); }))
      faults.displaced.Append(face);
  }
  for (ZavDeclarativeManifold* ribbon : ribbons) CompareRibbon(*ribbon, result, faults);
}

// Sharp edges between what became of the two sides of a ribbon.
static bool IsEdgeThere(const ZavListPtrZavFace& one, const ZavListPtrZavFace& other, const ZavBody* body) {
  ZavListPtrZavEdge between;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(one, other, between);
  return std::any_of(between.begin(), between.end(), [&](const ZavEdge* edge) {
    constexpr int Smooth = 2;
    return ZavRiloShapeUtilities::GetEdgeContinuity(edge, body) < Smooth;
  });
}

static ZavListPtrZavFace FacesOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return faces;
}

void EditJudge::CompareRibbon(ZavDeclarativeManifold& ribbon, ZavPersistentBody& result, EditFaults& faults) const {
  Faces own;
  ribbon.GetFaces(own);
  const Faces now = ImagesIn(result, own, _Input);
  if (!now.IsEmpty()) {
    if (!HasItsSize(ribbon, now)) faults.resized.Append(own);
    return;
  }
  ZavListPtrZavCellManifold sides[2];
  ZavRiloBoneUtilities::GetSupports(&ribbon, sides[0], sides[1]);
  const Faces first = ImagesIn(result, FacesOf(sides[0]), _Input), second = ImagesIn(result, FacesOf(sides[1]), _Input);
  (IsEdgeThere(first, second, result.GetBody()) ? faults.lost : faults.gone).Append(own);
}

// Only what a surface tells by itself: cylinders and tori. The round back of a wall is as wide as that.
bool EditJudge::HasItsSize(ZavDeclarativeManifold& ribbon, const Faces& now) const {
  const ZavBoneFillet* fillet = ribbon.GetAsBoneFillet();
  if (!fillet || !fillet->IsConstant() || ZavRiloFilletUtilities::IsBackOfWall(fillet)) return true;
  const double wanted = ZavRiloFilletUtilities::GetTargetRadius(fillet, _Op.GetNumOperatorId(),
                                                                _Op.GetPersistentCellInfra()->GetSpecInfra());
  return std::all_of(now.begin(), now.end(), [&](const ZavFace* face) {
    double major = 0, radius = 0;
    const ZavSurface* surface = face->GetSurface();
    if (!surface->GetTorus(major, radius) && !surface->GetRadius(radius)) return true;
    return std::abs(radius - wanted) <= 1e-3 * std::max(1., wanted);
  });
}

// --- What was not there before ----------------------------------------------------------------------------------

// Ribbons on an edge that had none.
void EditJudge::FindRoundedEdges(ZavPersistentBody& result, EditFaults& faults) const {
  const ZavLiveBody* live = result.GetBody()->GetLiveBody();
  if (!live) return;
  Faces before, after;
  _Input.GetBody()->GetAllFaces(before);
  result.GetBody()->GetAllFaces(after);
  const ZavFaceHashTable old(before);
  ZavListPtrZavDeclarativeManifold fresh, known;
  for (ZavFace* face : after) {
    ZavDeclarativeManifold* feature = old.Contains(face) ? nullptr : live->GetDeclarativeManifold(face);
    if (feature && (feature->GetAsBoneFillet() || feature->GetAsBoneChamfer()) &&
        ImagesIn(_Input, {face}, result).IsEmpty())
      fresh.AppendIfAbsent(feature);
  }
  if (fresh.IsEmpty()) return;
  _Live->GetDeclarativeManifolds(known);
  for (ZavDeclarativeManifold* ribbon : fresh) {
    ZavListPtrZavCellManifold sides[2];
    ZavRiloBoneUtilities::GetSupports(ribbon, sides[0], sides[1]);
    const Faces first = ImagesIn(_Input, FacesOf(sides[0]), result),
                second = ImagesIn(_Input, FacesOf(sides[1]), result);
    // It may have lost its name, and stand where one was before.
    const bool stood = std::any_of(known.begin(), known.end(), [&](const ZavDeclarativeManifold* other) {
      if (!ZavRiloBoneUtilities::IsRibbon(other)) return false;
      ZavListPtrZavCellManifold beside[2];
      ZavRiloBoneUtilities::GetSupports(other, beside[0], beside[1]);
      const Faces one = FacesOf(beside[0]), two = FacesOf(beside[1]);
      const auto meet = [](const Faces& a, const Faces& b) { return !a.Intersection(b).IsEmpty(); };
      return (meet(one, first) && meet(two, second)) || (meet(one, second) && meet(two, first));
    });
    if (!stood && !first.IsEmpty() && !second.IsEmpty()) ribbon->GetFaces(faults.roundedEdges);
  }
}

// --- Which result is better -------------------------------------------------------------------------------------

bool EditFaults::AreLessThan(const EditFaults& other) const {
  if (IsWrong() != other.IsWrong()) return !IsWrong();
  const auto changed = [](const EditFaults& faults) { return faults.roundedEdges.Size() + faults.resized.Size(); };
  if (changed(*this) != changed(other)) return changed(*this) < changed(other);
  const auto missing = [](const EditFaults& faults) {
    return faults.lost.Size() + faults.gone.Size() + faults.displaced.Size();
  };
  return missing(*this) < missing(other);
}
