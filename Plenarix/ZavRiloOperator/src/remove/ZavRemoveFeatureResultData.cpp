/*
 * Sorts the faces given to a feature removal into removed and failed, and adds the corner patches
 * around them that were not listed. ComputeSuccessAndFailureInputBodyFaces decides by looking each
 * input face up in the result through its persistent faces, and may run once per object. The lists
 * hold faces of the input body, which is why the colouring shows that body and hides the result.
 * Dump needs the computed lists, and besides writing them it colours the faces and makes named
 * bodies.
 */
#include "ZavRemoveFeatureResultData.h"

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynUtilDebug.h"

// The corner patches that go when the faces go, without these: also those where they meet ribbons that nobody picked.
static ZavListPtrZavFace JointsOf(const ZavBody* body, const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace selected, beside;
  if (faces.IsEmpty()) return selected;
  ZavRiloShapeSelectFaces(body, faces, ZavRiloShapeSelectFacePropagateMode::Joints, selected);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), body, beside);
  const ZavLiveBody* live = body->GetLiveBody();
  // Without a live body no face has a feature, and the propagation above decides alone.
  for (ZavFace* face : beside)
    if (const auto feature = live ? live->GetDeclarativeManifold(face) : nullptr;
        feature && feature->GetAsJointFillet())
      selected.AppendIfAbsent(face);
  // A patch that was itself in faces is already booked as removed or failed.
  selected.Remove(faces);
  return selected;
}

void ZavRemoveFeatureResultData::ComputeSuccessAndFailureInputBodyFaces(ZavPersistentCellInfra* infra,
                                                                        ZavPersistentBody* input,
                                                                        ZavPersistentBody* result,
                                                                        const ZavListPtrZavFace& inputFaces) {
  // A second call throws, as the lists would mix two runs.
  if (_Computed || !infra || !input || !result || inputFaces.Contains(nullptr)) ZAV_THROW(InvalidInternalData);
  _Infra = infra, _Input = input, _Result = result;
  for (ZavFace* face : inputFaces) {
    ZavListPtrZavPersistentFace persistent;
    ZavListPtrZavFace now;
    infra->GetListOfPersistentFacesInContainer({face}, input, persistent);
    // No representation in the result means that the face is gone; one still found there counts as
    // failed.
    infra->GetListOfPersistentFacesRepresentation(persistent, result, now);
    (now.IsEmpty() ? _PersistentRemoved : _PersistentFailed).Append(persistent);
    (now.IsEmpty() ? _Removed : _Failed).Append(face);
  }
  const ZavBody* body = infra->GetBodyFromPersistentBody(input);
  // These two lists are inferred from the input body and not looked up in the result. A patch
  // between a removed and a failed face is in both joint sets; the Difference calls give it to
  // _AdditionalRemoved, so no face ends up in two of the four lists.
  _AdditionalRemoved = JointsOf(body, _Removed).Difference(_Failed);
  _AdditionalFailed = JointsOf(body, _Failed).Difference(_AdditionalRemoved).Difference(_Removed);
  _Computed = true;
}

void ZavRemoveFeatureResultData::ColorizeRemovedFailureAndSuccessFace(bool createBodies) const {
  // With _Infra still null, before the computation, the colour calls get empty lists, but asking
  // for bodies throws.
  const ZavBody* body = _Infra ? _Infra->GetBodyFromPersistentBody(_Input) : nullptr;
  if (body) ZavHoxDebug::NoShow(_Infra->GetBodyFromPersistentBody(_Result)), ZavHoxDebug::Show(body);
  ZavfynUtilDebug::PutColorOnList(_Failed, 12, 0, 0);
  ZavfynUtilDebug::PutColorOnList(_Removed, 0, 12, 0);
  ZavfynUtilDebug::PutColorOnList(_AdditionalFailed, 7, 0, 0);
  ZavfynUtilDebug::PutColorOnList(_AdditionalRemoved, 0, 7, 0);
  if (!createBodies) return;
  if (!body) ZAV_THROW(InvalidInternalData);
  const std::pair<const ZavListPtrZavFace&, const char*> parts[] = {{_Failed, "RF_Failure"},
                                                                    {_AdditionalFailed, "RF_AddFailure"},
                                                                    {_Removed, "RF_Success"},
                                                                    {_AdditionalRemoved, "RF_AddSuccess"}};
  for (const auto& [faces, name] : parts)
    if (!faces.IsEmpty()) ZavfynUtilDebug::PutNameOnBody(ZavfynBodyUtil::CreateBodyByExtract(faces, body), name);
}

void ZavRemoveFeatureResultData::Dump(ZavHoxOutput& output) const {
  if (!_Computed) {
    output << "Error - ZavRemoveFeatureResultData not computed !\n";
    return;
  }
  const int total = _Failed.Size() + _Removed.Size();
  const auto share = [&](const ZavListPtrZavFace& faces) {
    // Adding 0.5 before the cut rounds to the nearest: 2 of 3 is 66.67, then 67.17, hence 67. A
    // total of 0 gives 0 rather than a division by zero.
    return total ? static_cast<int>(faces.Size() * 100.0 / total + 0.5) : 0;
  };
  output << "\n---------------RemoveFeatureResultData"
         << "-------------------------------------------------------------------------\n"
         << "Nb RemovedFailureFaces = " << _Failed.Size() << " / " << total << "   " << share(_Failed)
         << "%    (red color)\n"
         << "Nb RemovedSuccessFaces = " << _Removed.Size() << " / " << total << "   " << share(_Removed)
         << "%    (green color)\n"
         << "Nb AdditionalFailureFaces = " << _AdditionalFailed.Size() << "    (dark red color: Joint Fillet)\n"
         << "Nb AdditionalRemovedFaces = " << _AdditionalRemoved.Size() << "    (dark green color: Joint Fillet)\n"
         << "Remark : Often the Joint Fillet are not in the the inupt face list. They will be removed automatically "
            "with the "
            "Fillets.\n"
         << "----------------------------\n";
  if (!_Failed.IsEmpty()) ZavfynUtilDebug::DumpList(_Failed, "RemovedFailureFace", output);
  if (!_Removed.IsEmpty()) ZavfynUtilDebug::DumpList(_Removed, "RemovedSuccessFace", output);
  ColorizeRemovedFailureAndSuccessFace(true);
}
