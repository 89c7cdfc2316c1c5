#include "ZavfynDftrDraftRecognizer.h"

#include <algorithm>

#include "ZavDefeatureRunOptions.h"
#include "ZavMathConstants.h"
#include "ZavPersistentCellInfra.h"

using Context = ZavfynDefeatureContext;

void ZavfynDftrDraftRecognizer::Recognize() {
  GetDefeatureContext().CheckInterruption(22304001);
  ZavListPtrZavDeclarativeManifold features;
  GetWorkBody().GetLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavDraftManifold* draft = feature->GetAsDraftManifold();
    Faces faces, neutral;
    if (draft) draft->GetFaces(faces);
    const bool isWanted = GetRunOptions().SelectAllFacesFromDraft || IsPicked(faces);
    if (faces.IsEmpty() || !isWanted || IsFrozen(faces) || IsRejected(*draft)) continue;
    for (const ZavCellManifold* manifold : draft->GetNeutralCellManifolds()) manifold->GetFaces(neutral);
    if (neutral.IsEmpty()) continue;  // nothing tells where they stood
    ZavfynDftrRecognizedFeature::Draft definition{{}, draft->GetPullingDirection()};
    GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(
        neutral, GetWorkBody().GetPersistentBody(), definition.neutral);
    Record(faces)->SetDraft(definition);
  }
}

bool ZavfynDftrDraftRecognizer::IsRejected(const ZavDraftManifold& draft) const {
  const double angle = std::abs(draft.GetDraftAngle()) / ZavDegreeToRadian;
  return !PassesFilters<ZavDefeatureDraftSelectionFilter>([&](const ZavDefeatureDraftSelectionFilter& filter) {
    ZavMathDirection wanted;
    double tolerance = 0, thickness = 0;
    bool hasMax = false;
    if (!filter.angle.Holds(angle, angle, Context::AngleTolerance / ZavDegreeToRadian)) return false;
    if (filter.pulling.Get(wanted, tolerance)) {
      // A wall that leans outwards was pulled the other way.
      const ZavMathDirection pulled =
          draft.GetDraftAngle() < 0 ? -draft.GetPullingDirection() : draft.GetPullingDirection();
      if (pulled.GetAngleTo(wanted) > tolerance * ZavDegreeToRadian + Context::AngleTolerance) return false;
    }
    return !filter.walls.Get(hasMax, thickness) || !IsOnThinWall(draft, hasMax ? &thickness : nullptr);
  });
}

bool ZavfynDftrDraftRecognizer::IsOnThinWall(const ZavDraftManifold& draft, const double* maxThickness) const {
  const ZavListPtrZavDeclarativeManifold across = GetFeaturesAcrossWall(draft, maxThickness);
  return std::any_of(across.begin(), across.end(),
                     [](ZavDeclarativeManifold* other) { return other->GetAsDraftManifold() != nullptr; });
}
