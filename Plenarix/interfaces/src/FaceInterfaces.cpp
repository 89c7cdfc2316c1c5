// Interfaces of the operators that edit the faces of bodies.
#include "ZavIPRiloExtrudeOpe.h"
#include "ZavIPRiloShapeCircularShapeOpe.h"
#include "ZavIPRiloShapeDraftFaceOpe.h"
#include "ZavIPRiloShapeEraseFaceOpe.h"
#include "ZavIPRiloShapeReplaceFaceOpe.h"
#include "ZavIPRiloShapeSplitOpe.h"
#include "ZavIPRiloShapeThicknessFaceOpe.h"
#include "ZavIPRiloShapeVariationalTransformCellOpe.h"
#include "ZavInterfaceObject.h"
#include "ZavRiloExtrudeOpe.h"
#include "ZavRiloShapeCircularShapeOpe.h"
#include "ZavRiloShapeDraftFaceOpe.h"
#include "ZavRiloShapeEraseFaceOpe.h"
#include "ZavRiloShapeReplaceFaceOpe.h"
#include "ZavRiloShapeSplitOpe.h"
#include "ZavRiloShapeThicknessFaceOpe.h"
#include "ZavRiloShapeVariationalTransformCellOpe.h"

namespace {

// Extrudes are moves too, and answer all that moves answer.
template <class Interface>
class TransformFaceItf : public ZavModifyFaceItf<Interface> {
  using Front = ZavRiloShapeTransformFaceOpe;

 public:
  using ZavModifyFaceItf<Interface>::ZavModifyFaceItf;
  ZavIPRiloShapeTransformFaceOpeMethods(ZAV_FORWARDED_METHOD)
};

}  // namespace

ZAV_INTERFACE_META_CLASS(ZavIPRiloShapeTransformFaceOpe, ZavRiloShapeTransformFaceOpe,
                         TransformFaceItf<ZavIPRiloShapeTransformFaceOpe>)
ZAV_INTERFACE_OBJECT(ZavIPRiloExtrudeOpe, ZavRiloExtrudeOpe, TransformFaceItf)

ZAV_INTERFACE_OBJECT(ZavIPRiloShapeCircularShapeOpe, ZavRiloShapeCircularShapeOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeDraftFaceOpe, ZavRiloShapeDraftFaceOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeEraseFaceOpe, ZavRiloShapeEraseFaceOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeReplaceFaceOpe, ZavRiloShapeReplaceFaceOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeSplitOpe, ZavRiloShapeSplitOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeThicknessFaceOpe, ZavRiloShapeThicknessFaceOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeVariationalTransformCellOpe, ZavRiloShapeVariationalTransformCellOpe,
                     ZavModifyFaceItf)
