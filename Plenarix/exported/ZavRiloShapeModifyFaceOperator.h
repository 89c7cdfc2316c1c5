#pragma once
#include "ZavRiloShapeOperator.h"

// Front of the direct edits that callers use: they cut their input into domains and edit each. One body comes back for
// every body that was edited; GetBodyResults has them, GetResult puts them together.
//
//   op->AddSelectedCellsFromBody({otherFace}, otherBody);
//   if (op->Run() == 0) op->GetBodyResults(bodies);
class ZavRiloShapeModifyFaceOperator : public ZavRiloShapeVectorialOperator {
 public:
  using ZavRiloShapeVectorialOperator::ZavRiloShapeVectorialOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  // Cells of a further body, edited like the others. Throws after the first run, and for cells that the body lacks.
  void AddSelectedCellsFromBody(const ZavListPtrZavCell& cells, ZavBody* body);
  bool IsInMultiBodiesContext() const { return true; }  // whatever its bodies are
  void SetNoSplitInDomains();                           // the body is edited as a whole. Default: domain by domain
};

// Gives a front its run-time class.
//
//     class ZavRiloShapeSplitOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeSplitOpe> {
//      public:
//       static constexpr const char* Name = "ZavRiloShapeSplitOpe";
//       using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
template <class Front>
class ZavRiloShapeModifyFaceFront : public ZavRiloShapeModifyFaceOperator {
 public:
  using ZavRiloShapeModifyFaceOperator::ZavRiloShapeModifyFaceOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass() {
    static ZavHoxVirtualMetaClass metaClass(Front::Name, &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
    return metaClass;
  }
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

 protected:
  bool HasWorkers() const override { return true; }
};
