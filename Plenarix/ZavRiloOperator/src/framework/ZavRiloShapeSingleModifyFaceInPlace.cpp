// Edits that leave the features in place, for those that cannot come off or do not all return.

#include <algorithm>
#include <utility>

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynLiveContext.h"

// Faces of the input that are still there.
int ZavRiloShapeSingleModifyFaceImpl::CountFacesThatStay(ZavPersistentBody* result) const {
  if (!result || !result->GetBody()) return 0;
  ZavListPtrZavFace faces;
  GetInputBody()->GetAllFaces(faces);
  ZavListPtrZavPersistentFace identities;
  CreatePersistentFacesList(faces, identities);
  return static_cast<int>(std::count_if(identities.begin(), identities.end(), [&](ZavPersistentFace* face) {
    ZavListPtrZavFace images;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation({face}, result, images);
    return !images.IsEmpty();
  }));
}

// The better of what the run gave and what comes of it when all features stay and follow.
int ZavRiloShapeSingleModifyFaceImpl::RunWithFeaturesInPlace(int status) {
  const bool isBared = _InputPersistentBodyAfterRemove && _InputPersistentBodyAfterRemove != GetInputPersistentBody();
  if (!_AllowRemoveRedoFeature || !(isBared || _FeaturesCannotGo) || IsLocalBuild() || SomePatternToRedo() ||
      GetInterruptionRequested() || !GetInputBody()->GetLiveBody() || !MayLeaveFeaturesInPlace())
    return status;
  const int stayed = status == 0 ? CountFacesThatStay(GetResultPersistentBody()) : 0;
  if (stayed == GetInputBody()->GetNbCells(2)) return status;

  // What the run said stays when this does not work either.
  ZavRiloInfra& infra = GetLiveInfra();
  const auto copyOf = [](const ZavError* message) { return message ? message->Clone() : std::unique_ptr<ZavError>(); };
  auto error = copyOf(infra.GetLastError()), warning = copyOf(infra.GetLastWarning());
  const ZavListPtrZavCell errorCells = infra.GetLastErrorCells(), warningCells = infra.GetLastWarningCells();
  ZavPersistentBody *const before = _ResultBeforeRedoFeature, *const after = _ResultAfterRedoFeature;
  StartOver();
  infra.CleanLastError();
  infra.SetLastWarning(std::unique_ptr<ZavError>());
  const bool isBetter = EditInPlace(stayed);
  StartOver();  // a further run takes the features off again
  if (isBetter) return 0;
  _ResultBeforeRedoFeature = before, _ResultAfterRedoFeature = after;
  infra.SetLastError(std::move(error), errorCells);
  infra.SetLastWarning(std::move(warning), warningCells);
  return status;
}

bool ZavRiloShapeSingleModifyFaceImpl::EditInPlace(int facesToBeat) {
  _InputPersistentBodyAfterRemove = GetInputPersistentBody();
  const bool edited = Attempt([&] { return RunFirstPassSpecificPart() == 0 && RunAllPassZavRiloShapeOperator() == 0; });
  if (!edited || CountFacesThatStay(_ResultBeforeRedoFeature) <= facesToBeat) return false;
  if (SetLastResult() != 0) return false;
  // What changed its form on the way is no longer the feature that it was.
  ZavListPtrZavCell deformed;
  GetPersistentCellInfra()->GetListOfPersistentCellsRepresentation(
      ZavListPtrZavPersistentCell(_PersistentFacesForNextRemoveFeature), GetResultPersistentBody(), deformed);
  if (!deformed.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningRedoFeatureLost_WNG_8807", deformed);
  return true;
}
