// Interfaces that several operators answer.
#include "ZavIPJexAdvancedOperator.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPRiloRunnerOperator.h"
#include "ZavIPRiloShapeOperatorImpl.h"
#include "ZavIPRiloVectorialRunnerOperator.h"

// The root alone has no base, and queries find it through everything that derives from it.
const ZavHoxItfMetaClass ZavIPJexVirtual::ItfMetaClass(
    IID_ZavIPJexVirtual, nullptr, ZavHoxVirtual::StaticMetaClass(),
    [](ZavHoxVirtual& op, ZavHoxItfDestrBehavior behavior) -> ZavHoxVirtualItf* {
      return new ZavInterfaceObject<ZavIPJexVirtual>(op, behavior);
    },
    [](ZavHoxVirtualItf& other) -> ZavHoxVirtualItf* { return new ZavInterfaceObject<ZavIPJexVirtual>(other); });

ZAV_INTERFACE_META_CLASS(ZavIPJexTopOperator, ZavTopOperator, ZavTopOperatorItf<ZavIPJexTopOperator>)
ZAV_INTERFACE_META_CLASS(ZavIPJexPersistentOperator, ZavPersistentOperator,
                         ZavTopOperatorItf<ZavIPJexPersistentOperator>)
ZAV_INTERFACE_META_CLASS(ZavIPJexAdvancedOperator, ZavTopOperator, ZavTopOperatorItf<ZavIPJexAdvancedOperator>)

ZAV_INTERFACE_META_CLASS(ZavIPRiloShapeOperator, ZavRiloShapeOperator, ZavIPRiloShapeOperatorImpl)
ZAV_INTERFACE_META_CLASS(ZavIPRiloShapeVectorialOperator, ZavRiloShapeVectorialOperator,
                         ZavIPRiloShapeVectorialOperatorImpl)
ZAV_INTERFACE_META_CLASS(ZavIPRiloShapeModifyFaceOperator, ZavRiloShapeModifyFaceOperator,
                         ZavIPRiloShapeModifyFaceOperatorImpl)

ZAV_INTERFACE_OBJECT(ZavIPJexRunnerOperator, ZavRiloShapeOperator, ZavInterfaceObject)
ZAV_INTERFACE_OBJECT(ZavIPRiloRunnerOperator, ZavRiloShapeOperator, ZavInterfaceObject)
ZAV_INTERFACE_OBJECT(ZavIPRiloVectorialRunnerOperator, ZavRiloShapeModifyFaceOperator, ZavInterfaceObject)
