#pragma once
#include "ZavfynTransformFaceContext.h"

// The heart of direct editing: gives faces of a body their new places and lets everything around them follow.
class ZavfynTransformFaceEngine {
 public:
  explicit ZavfynTransformFaceEngine(ZavfynTransformFaceContext& context) : _Context(context) {}

  // 0 on success. On failure the infrastructure's last error names the faces that stood in the way.
  int RunAllPassZavRiloShapeOperator(ZavPersistentBody*& result);
  // Features that kept the move from succeeding: their removal may help.
  const ZavListPtrZavPersistentFace& GetPersistentFacesForNextRemoveFeature() const { return _InTheWay; }
  // Only the moved faces, for a run that is interrupted.
  ZavPersistentBody* RunOnlyMovingFacesForBestResult(ZavHoxJournalList* journal);
  // True when every face of the body moves the same way.
  bool IsFullDomainMove(ZavMathTransformation& transformation) const;

 private:
  ZavListPtrZavFace FacesInWorkBody(const ZavListPtrZavFace& faces) const;
  void FindFeaturesInTheWay();

  ZavfynTransformFaceContext& _Context;
  ZavListPtrZavPersistentFace _InTheWay;
};
