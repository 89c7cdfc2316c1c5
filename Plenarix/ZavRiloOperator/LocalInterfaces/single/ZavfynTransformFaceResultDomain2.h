#pragma once
#include "ZavfynTransformFaceResultDomain.h"

class ZavRiloShapeExtTopOperator;

// Answers the engine with live operators and with the services of the one that transforms the faces.
class ZavfynTransformFaceResultDomain2 : public ZavfynTransformFaceResultDomain {
 public:
  using ZavfynTransformFaceResultDomain::ZavfynTransformFaceResultDomain;
  // Null also for an angle that counts as none, and where nothing adjoins the neutral faces.
  ZavPersistentBody* DraftAdjacentFaces(ZavPersistentBody* body, const ZavListPtrZavFace& neutralFaces, double angle,
                                        const ZavMathVector& pulling, ZavHoxJournalList* journal = nullptr) override;
  bool HasBaseServicesData() const override;
  void TransferWumBaseServices(ZavPersistentOperator* op) const override;

 private:
  ZavfynTransformFaceContext& GetTFContextWithCheck() const;
  ZavRiloShapeExtTopOperator* GetLiveOperator() const;
};
