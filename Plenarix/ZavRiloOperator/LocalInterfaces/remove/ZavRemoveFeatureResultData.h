#pragma once
#include "ZavPersistentCell.h"

class ZavHoxOutput;
class ZavPersistentCellInfra;

// What became of the faces that a removal of features was asked to take off. The caller hands an empty one to the
// removal and reads it afterwards. All faces are those of the body before the removal.
//
//   ZavRemoveFeatureResultData outcome;
//   infra.RemoveFeature(body, faces, settings, nullptr, &outcome);
//   outcome.GetInputBodyRemovedFailureFaceList(stillThere);
class ZavRemoveFeatureResultData {
 public:
  // Once for each record; null bodies, a null face and a second time are internal errors.
  void ComputeSuccessAndFailureInputBodyFaces(ZavPersistentCellInfra* infra, ZavPersistentBody* input,
                                              ZavPersistentBody* result, const ZavListPtrZavFace& inputFaces);
  bool IsComputed() const { return _Computed; }

  // These replace the caller's list. Additional faces are corner patches that go with the fillets among the input
  // faces.
  void GetInputBodyRemovedSuccessFaceList(ZavListPtrZavFace& faces) const { faces = _Removed; }
  void GetInputBodyRemovedFailureFaceList(ZavListPtrZavFace& faces) const { faces = _Failed; }
  void GetInputBodyAdditionalRemovedFaceList(ZavListPtrZavFace& faces) const { faces = _AdditionalRemoved; }
  void GetInputBodyAdditionalFailureFaceList(ZavListPtrZavFace& faces) const { faces = _AdditionalFailed; }

  // Removed faces green, the others red; on request also a body of each of the four lists, for whoever watches.
  void ColorizeRemovedFailureAndSuccessFace(bool createBodies) const;
  void Dump(ZavHoxOutput& output) const;

 private:
  bool _Computed = false;
  ZavListPtrZavPersistentFace _PersistentRemoved, _PersistentFailed;
  ZavListPtrZavFace _Removed, _Failed, _AdditionalRemoved, _AdditionalFailed;
  ZavPersistentCellInfra* _Infra = nullptr;
  ZavPersistentBody* _Input = nullptr;
  ZavPersistentBody* _Result = nullptr;
};
