#pragma once
#include <memory>

#include "ZavMathTransformation.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavfynRevolPrismData.h"

class ZavMathStream;
class ZavRiloInfra;

// Moves faces of a body. The fillets, chamfers and other features around them are taken off before and put back
// afterwards, with their values; the faces around the moved ones are extended or trimmed. A move that leaves no sound
// solid is refused: Run answers non-zero, there is no result, and the input is as it was. Every body stays in the
// caller's factory.
//
//   ZavDRepBehavior behavior(nullptr, ZavDRepBehavior::DirectEditing);
//   auto op = ZavCreateRiloShapeTransformFaceOpe(&factory, &topData, body, {face},
//   ZavMathTransformation(ZavMathVector(10, 0, 0))); op->SetDRepBehavior(&behavior); if (op->Run() == 0) result =
//   op->GetResult(); topData.GetJournal()->FindLasts(face, images);
class ZavRiloShapeTransformFaceOpe : public ZavRiloShapeModifyFaceOperator {
 public:
  using ZavRiloShapeModifyFaceOperator::ZavRiloShapeModifyFaceOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();

  // The next run starts from the input again.
  void SetMathTransformation(const ZavMathTransformation& transformation);
  void GetMathTransformation(ZavMathTransformation& transformation) const;
  // Other faces of the body, each list its own way.
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation);

  // --- Copies
  // ---------------------------------------------------------------------------------------------------------------
  void SetNbDuplicatedInstances(int count, bool drepPattern);  // default: none

  // --- Filling the gap as a prism or a revolution; each needs such a mode, given at creation
  // ----------------------------------
  void SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body);  // prisms only; null clears it
  void SetRevolModeAngle(double angle);                                          // radians
  void SetRevolParam(double angle, const ZavMathAxis& axis);                     // around its third direction
};

std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavCreateRiloShapeTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloInfra& infra,
    ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeTransformFaceOpe> ZavLoadRiloShapeTransformFace(ZavMathStream& stream, double scale = 1);
