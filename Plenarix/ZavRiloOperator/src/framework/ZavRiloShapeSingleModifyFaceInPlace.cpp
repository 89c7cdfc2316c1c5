// Edits that leave the features in place, for those that cannot come off or do not all return.

#include <algorithm>
#include <utility>

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynLiveContext.h"
#include "ZavfynLocalBuildServices.h"

// Whether a result is arranged as the input is: all faces are still there, and only those to modify and the ribbons
// around them changed their surface.
bool ZavRiloShapeSingleModifyFaceImpl::KeepsAllInPlace(ZavPersistentBody& result) const {
  const ZavBody* input = GetInputBody();
  // Equal counts do not settle it, since one face may go while another appears, so each face is
  // still followed below.
  if (result.GetBody()->GetNbCells(2) != input->GetNbCells(2)) return false;
  ZavListPtrZavFace faces;
  input->GetAllFaces(faces);
  ZavListPtrZavFace patches;
  ZavListPtrZavDeclarativeManifold features, ribbons;
  input->GetLiveBody()->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* each : features)
    if (ZavRiloBoneUtilities::IsRibbon(each)) ribbons.Append(each);
  ZavRiloBoneUtilities::GetPatches(*input->GetLiveBody(), ribbons, patches);
  return std::all_of(faces.begin(), faces.end(), [&](ZavFace* face) {
    if (result.GetBody()->Contains(face) || GetFacesToModify().Contains(face)) return true;
    const ZavDeclarativeManifold* feature = input->GetLiveBody()->GetDeclarativeManifold(face);
    ZavListPtrZavPersistentFace identity;
    CreatePersistentFacesList({face}, identity);
    ZavListPtrZavFace images;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(identity, &result, images);
    // No image means that the face vanished, two that it was split; either ends the test. The list
    // counts from 1, so images[1] is the single image.
    if (images.Size() != 1) return false;
    return ZavRiloBoneUtilities::IsRibbon(feature) || patches.Contains(face) ||
           images[1]->GetSurface()->IsSameAs(face->GetSurface());
  });
}

// Runs the edit with the input itself set as the body after removal, so that the passes start from
// one that still has its features. Callers find the outcome in _ResultBeforeRedoFeature; true only
// says that both steps returned 0.
bool ZavRiloShapeSingleModifyFaceImpl::EditWithFeaturesInPlace() {
  _InputPersistentBodyAfterRemove = GetInputPersistentBody();
  const struct Try {
    bool& on;
    // Clears the flag on every way out, a throw included; left on, it would carry over into later
    // runs.
    ~Try() { on = false; }
  } inPlace{_LeavesFeaturesInPlace = true};
  return Attempt([&] { return RunFirstPassSpecificPart() == 0 && RunAllPassZavRiloShapeOperator() == 0; });
}

// Fillets and chamfers that follow need not come off and return, which is quicker and loses none.
bool ZavRiloShapeSingleModifyFaceImpl::FeaturesCanStay() {
  // A later iteration, a local build level other than 0, a pattern to redo or an input without a
  // live body each rule the trial out.
  if (_FeaturesMustGo || _NumOfIterationInThisRun > 1 || ZavfynLocalBuildServices::GetLevel() || SomePatternToRedo() ||
      !GetInputBody()->GetLiveBody() || !MayLeaveFeaturesInPlace())
    return false;
  const ZavLiveBody& live = *GetInputBody()->GetLiveBody();
  bool ribbons = false;
  for (const ZavFace* face : GetFacesToModify()) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      const ZavFace* next = GetInputBody()->GetAdjacentFace(face, edge->GetAsEdge());
      ribbons |= next && ZavRiloBoneUtilities::IsRibbon(live.GetDeclarativeManifold(next));
    }
  }
  if (!ribbons) return false;
  const bool edited = EditWithFeaturesInPlace();
  // Remembered so that RunWithFeaturesInPlace does not repeat an edit that has already failed
  // here.
  _FeaturesCannotFollow = !edited;
  // Has to be read before the next line clears _ResultBeforeRedoFeature. An edit that works but
  // rearranges faces gives null here while _FeaturesCannotFollow stays false, so
  // RunWithFeaturesInPlace may still try it.
  _EditedInPlace = edited && KeepsAllInPlace(*_ResultBeforeRedoFeature) ? _ResultBeforeRedoFeature : nullptr;
  _ResultBeforeRedoFeature = _InputPersistentBodyAfterRemove = nullptr;
  _FeaturesStay = _EditedInPlace;
  GetLiveInfra().CleanLastError();
  return _FeaturesStay;
}

// Faces of the input that are still there; less those that came from nowhere.
int ZavRiloShapeSingleModifyFaceImpl::CountFacesThatStay(ZavPersistentBody* result) const {
  if (!result || !result->GetBody()) return 0;
  ZavListPtrZavFace faces;
  GetInputBody()->GetAllFaces(faces);
  ZavListPtrZavPersistentFace identities;
  CreatePersistentFacesList(faces, identities);
  const auto stays = std::count_if(identities.begin(), identities.end(), [&](ZavPersistentFace* face) {
    ZavListPtrZavFace images;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation({face}, result, images);
    return !images.IsEmpty();
  });
  // Surplus faces of the result count against it. With 10 faces in the input, 9 of them with
  // images, and 11 in the result, the score is 9 - 1 = 8; with 9 in the result nothing is taken
  // off and it is 9.
  return static_cast<int>(stays) - std::max(0, result->GetBody()->GetNbCells(2) - faces.Size());
}

bool ZavRiloShapeSingleModifyFaceImpl::CanRunInPlace() const {
  return _AllowRemoveRedoFeature && !IsLocalBuild() && !SomePatternToRedo() && !GetInterruptionRequested() &&
         GetInputBody()->GetLiveBody();
}

int ZavRiloShapeSingleModifyFaceImpl::RunWithFeaturesInPlace(int status) {
  const bool isBared = _InputPersistentBodyAfterRemove && _InputPersistentBodyAfterRemove != GetInputPersistentBody();
  if (!(isBared || _FeaturesCannotGo) || _FeaturesCannotFollow || !CanRunInPlace() || !MayLeaveFeaturesInPlace())
    return status;
  // A failed run scores 0, so an in-place edit then wins with a score of 1 or more, if its result
  // passes the check.
  const int stayed = status == 0 ? CountFacesThatStay(GetResultPersistentBody()) : 0;
  return stayed == GetInputBody()->GetNbCells(2) ? status : RunInPlace(status, stayed);
}

int ZavRiloShapeSingleModifyFaceImpl::RunInPlace(int status, int facesToBeat) {
  // What the run said stays when this does not work either.
  ZavRiloInfra& infra = GetLiveInfra();
  const auto copyOf = [](const ZavError* message) { return message ? message->Clone() : std::unique_ptr<ZavError>(); };
  // Clones, because the messages in the infra are cleared before the trial and put back if it
  // brings nothing better.
  auto error = copyOf(infra.GetLastError()), warning = copyOf(infra.GetLastWarning());
  const ZavListPtrZavCell errorCells = infra.GetLastErrorCells(), warningCells = infra.GetLastWarningCells();
  ZavPersistentBody *const before = _ResultBeforeRedoFeature, *const after = _ResultAfterRedoFeature;
  StartOver();
  infra.CleanLastError();
  infra.SetLastWarning(std::unique_ptr<ZavError>());
  const bool isBetter = EditInPlace(facesToBeat);
  StartOver();  // a further run takes the features off again
  if (isBetter) return 0;
  _ResultBeforeRedoFeature = before, _ResultAfterRedoFeature = after;
  infra.SetLastError(std::move(error), errorCells);
  infra.SetLastWarning(std::move(warning), warningCells);
  return status;
}

bool ZavRiloShapeSingleModifyFaceImpl::EditInPlace(int facesToBeat) {
  const bool edited = EditWithFeaturesInPlace();
  // A tie keeps the earlier run: if that one scored 8, a trial with 8 is dropped and one with 9
  // goes on.
  if (!edited || CountFacesThatStay(_ResultBeforeRedoFeature) <= facesToBeat) return false;
  if (SetLastResult() != 0 || !CheckResult()) return false;
  // What changed its form on the way is no longer the feature that it was.
  ZavListPtrZavCell deformed;
  GetPersistentCellInfra()->GetListOfPersistentCellsRepresentation(
      ZavListPtrZavPersistentCell(_PersistentFacesForNextRemoveFeature), GetResultPersistentBody(), deformed);
  if (!deformed.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", deformed);
  return true;
}
