#pragma once
#include "ZavfynTransformFaceContext.h"

class ZavPersistentOperator;

// What the engine asks for beyond geometry while it works on one list of faces. There are no answers without a live
// operator, whose context makes domains of its own.
class ZavfynTransformFaceResultDomain : public ZavfynAlgoElt {
 public:
  ZavfynTransformFaceResultDomain(ZavfynTransformFaceInputFaceList* input, int number,
                                  ZavfynTransformFaceContext* context)
      : ZavfynAlgoElt(context, context ? context->GetResultDomains() : nullptr), _Input(input), _InputNumber(number) {}
  ZavfynTransformFaceContext* GetTFContext() const { return static_cast<ZavfynTransformFaceContext*>(GetContext()); }
  ZavfynTransformFaceInputFaceList* GetInputDomain() const { return _Input; }
  int GetInputNumber() const { return _InputNumber; }

  // Leans the faces around some others, which stay as they are. Null when nobody can.
  virtual ZavPersistentBody* DraftAdjacentFaces(ZavPersistentBody* body, const ZavListPtrZavFace& neutralFaces,
                                                double angle, const ZavMathVector& pulling,
                                                ZavHoxJournalList* journal = nullptr) {
    return nullptr;
  }
  // Whether the caller's data model says something of the body, and an operator that shall know it too.
  virtual bool HasBaseServicesData() const { return false; }
  virtual void TransferWumBaseServices(ZavPersistentOperator* op) const {}

 private:
  ZavfynTransformFaceInputFaceList* _Input;
  int _InputNumber;
};
