#include "ZavfynDftrDefeatureEngine.h"

#include "ZavDefeatureImpl.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavPersistentCellInfra.h"
#include "ZavfynDftrDraftRecognizer.h"
#include "ZavfynDftrExtrusionRecognizer.h"
#include "ZavfynDftrHealingUtil.h"
#include "ZavfynDftrRibbonRecognizer.h"
#include "ZavfynTrace.h"

using FaceToRemove = ZavfynDftrFaceToRemove;

static bool IsDraft(const ZavfynDftrRecognizedFeature* feature) {
  return feature->GetKind() == ZavfynDftrFeatureKind::Draft;
}

void ZavfynDftrDefeatureEngine::Run() {
  const ZavfynDftrWorkBody* input = _Current;
  Recognize();
  if (!GetDefeatureContext().GetOwner().IsRecognizeOnly()) {
    Features features = GetDefeatureContext().GetAll<ZavfynDftrRecognizedFeature>(), drafts;
    std::copy_if(features.begin(), features.end(), std::back_inserter(drafts), IsDraft);
    std::erase_if(features, IsDraft);
    RemoveFeatures(features);
    RemovePickedFaces();
    StraightenDrafts(drafts);
    MergeSplitEdges(*input);
  }
  _Current->SetStatus(ZavfynDftrWorkBody::Defeatured);
}

void ZavfynDftrDefeatureEngine::Recognize() {
  const ZavDefeatureRunOptions& options = GetDefeatureContext().GetRunOptions();
  // The chain owns them.
  if (options.RecognizeFillets) new ZavfynDftrFilletRecognizer(*_Current);
  if (options.RecognizeChamfers) new ZavfynDftrChamferRecognizer(*_Current);
  if (options.RecognizeHoles) new ZavfynDftrHoleRecognizer(*_Current);
  if (options.RecognizeDraft) new ZavfynDftrDraftRecognizer(*_Current);
  if (options.RecognizeLogos) new ZavfynDftrLogoRecognizer(*_Current);
  if (options.RecognizeSlots) new ZavfynDftrSlotRecognizer(*_Current);
  for (ZavfynDftrFeatureRecognizer* recognizer : GetDefeatureContext().GetAll<ZavfynDftrFeatureRecognizer>()) {
    try {
      recognizer->Recognize();
    } catch (const ZavHoxInputError& error) {
      // A kind that cannot be recognised on this body does not keep the others.
      if (error.IsInterruption()) throw;
      FYNTraceMessage1Run(error.what());
    }
  }
}

ZavListPtrZavFace ZavfynDftrDefeatureEngine::GetFaces(const Features& features) const {
  ZavListPtrZavFace faces;
  for (const ZavfynDftrRecognizedFeature* feature : features)
    faces.Append(feature->GetFaces(_Current->GetPersistentBody(), false));
  faces.RemoveDuplicates();
  return faces;
}

// Most features stand alone and go quickly. Those beside ribbons that stay follow.
void ZavfynDftrDefeatureEngine::RemoveFeatures(const Features& features) {
  const ZavListPtrZavFace beside = _Current->GetFacesBesideRibbons(GetFaces(features));
  Features alone, others;
  for (ZavfynDftrRecognizedFeature* feature : features)
    (GetFaces({feature}).Intersection(beside).IsEmpty() ? alone : others).push_back(feature);
  RemoveFeatures(alone, true);
  std::copy_if(alone.begin(), alone.end(), std::back_inserter(others),
               [](const auto* feature) { return feature->GetStatus() == ZavfynDftrRecognizedFeature::Pending; });
  RemoveFeatures(others, false);
}

// All at once, or else in halves: a feature that cannot go does not keep the others.
void ZavfynDftrDefeatureEngine::RemoveFeatures(const Features& features, bool areAlone) {
  GetDefeatureContext().CheckInterruption(22308002);
  if (GetFaces(features).IsEmpty() || Remove(GetFaces(features), areAlone) || features.size() < 2) return;
  const auto middle = features.begin() + static_cast<std::ptrdiff_t>(features.size() / 2);
  RemoveFeatures({features.begin(), middle}, areAlone);
  RemoveFeatures({middle, features.end()}, areAlone);
}

void ZavfynDftrDefeatureEngine::StraightenDrafts(const Features& drafts) {
  for (const ZavfynDftrRecognizedFeature* draft : drafts) {
    GetDefeatureContext().CheckInterruption(22308003);
    ZavListPtrZavFace neutral;
    GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(
        draft->GetDraft().neutral, _Current->GetPersistentBody(), neutral);
    ZavfynDftrWorkBody* upright =
        _Current->Straighten(draft->GetFaces(_Current->GetPersistentBody(), false), neutral, draft->GetDraft().pulling);
    if (!upright) continue;
    _Current = upright;
    for (FaceToRemove* face : draft->GetFacesToRemove()) face->SetStatus(FaceToRemove::Removed);
  }
}

// Where a feature ended at an edge, the edge may be left in pieces. Faces that the run did not touch stay as they are.
void ZavfynDftrDefeatureEngine::MergeSplitEdges(const ZavfynDftrWorkBody& input) {
  if (GetDefeatureContext().GetSettings()[ZavfynDefeatureSettings::Healing] < 2) return;
  ZavListPtrZavFace before, after;
  input.GetBody()->GetAllFaces(before);
  _Current->GetBody()->GetAllFaces(after);
  if (ZavfynDftrWorkBody* merged = ZavfynDftrHealingUtil::SimplifyVertices(*_Current, after.Difference(before)))
    _Current = merged;
}

void ZavfynDftrDefeatureEngine::RemovePickedFaces() {
  GetDefeatureContext().CheckInterruption(22308001);
  const auto isAlone = [](const FaceToRemove& face) {
    return face.GetStatus() == FaceToRemove::Pending && !face.HasFeature();
  };
  Remove(FaceToRemove::GetFaces(GetDefeatureContext(), _Current->GetPersistentBody(), isAlone), false);
}

// Where ribbons do not return as they were, the faces go without touching them.
bool ZavfynDftrDefeatureEngine::Remove(const ZavListPtrZavFace& faces, bool isAlone) {
  ZavfynDftrWorkBody* erased = isAlone ? _Current->CloseOver(faces) : _Current->Erase(faces, false);
  if (!erased && !isAlone) erased = _Current->Erase(faces, true);
  if (!erased) return false;
  _Current = erased;
  FaceToRemove::UpdateAll(GetDefeatureContext(), _Current->GetPersistentBody());
  return true;
}
