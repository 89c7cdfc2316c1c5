#pragma once
#include "ZavInterfaceObject.h"

// The objects behind the interfaces that all live operators share, for libraries that bring live operators of their own
// and hand them out as interfaces.
//
//     return new ZavIPRiloShapeOperatorImpl(*op.release(), ZavHoxItfDestr_Delete);
class ZavIPRiloShapeOperatorImpl : public ZavLiveShapeItf<ZavIPRiloShapeOperator> {
 public:
  ZavIPRiloShapeOperatorImpl(ZavRiloShapeOperator& op, ZavHoxItfDestrBehavior behavior)
      : ZavLiveShapeItf(op, behavior) {}
  explicit ZavIPRiloShapeOperatorImpl(ZavHoxVirtualItf& other) : ZavLiveShapeItf(other) {}
  static const ZavHoxItfMetaClass& ZavIPRiloShapeOperator_MetaClass() { return ItfMetaClass; }
};

class ZavIPRiloShapeVectorialOperatorImpl : public ZavVectorialItf<ZavIPRiloShapeVectorialOperator> {
 public:
  ZavIPRiloShapeVectorialOperatorImpl(ZavRiloShapeVectorialOperator& op, ZavHoxItfDestrBehavior behavior)
      : ZavVectorialItf(op, behavior) {}
  explicit ZavIPRiloShapeVectorialOperatorImpl(ZavHoxVirtualItf& other) : ZavVectorialItf(other) {}
  static const ZavHoxItfMetaClass& ZavIPRiloShapeVectorialOperator_MetaClass() { return ItfMetaClass; }
};

class ZavIPRiloShapeModifyFaceOperatorImpl : public ZavModifyFaceItf<ZavIPRiloShapeModifyFaceOperator> {
 public:
  ZavIPRiloShapeModifyFaceOperatorImpl(ZavRiloShapeModifyFaceOperator& op, ZavHoxItfDestrBehavior behavior)
      : ZavModifyFaceItf(op, behavior) {}
  explicit ZavIPRiloShapeModifyFaceOperatorImpl(ZavHoxVirtualItf& other) : ZavModifyFaceItf(other) {}
  static const ZavHoxItfMetaClass& ZavIPRiloShapeModifyFaceOperator_MetaClass() { return ItfMetaClass; }
};
