// Interfaces of the operators that round edges, and that complete and extend skins.
#include "ZavIPRiloShapeChamferOpe.h"
#include "ZavIPRiloShapeCloseOperator.h"
#include "ZavIPRiloShapeCornerFaceOpe.h"
#include "ZavIPRiloShapeExtrapolOpe.h"
#include "ZavIPRiloShapeFillOpe.h"
#include "ZavIPRiloShapeFilletOpe.h"
#include "ZavIPRiloShapeParallelOpe.h"
#include "ZavInterfaceObject.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavRiloShapeCloseOperator.h"
#include "ZavRiloShapeCornerFaceOpe.h"
#include "ZavRiloShapeExtrapolOpe.h"
#include "ZavRiloShapeFillOpe.h"
#include "ZavRiloShapeFilletOpe.h"
#include "ZavRiloShapeParallelOpe.h"

ZAV_INTERFACE_OBJECT(ZavIPRiloShapeFilletOpe, ZavRiloShapeFilletOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeChamferOpe, ZavRiloShapeChamferOpe, ZavModifyFaceItf)

ZAV_INTERFACE_OBJECT(ZavIPRiloShapeCloseOperator, ZavRiloShapeCloseOperator, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeCornerFaceOpe, ZavRiloShapeCornerFaceOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeExtrapolOpe, ZavRiloShapeExtrapolOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeFillOpe, ZavRiloShapeFillOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeParallelOpe, ZavRiloShapeParallelOpe, ZavModifyFaceItf)
