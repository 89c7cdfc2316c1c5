// Interfaces of the operators that work on whole bodies and on systems of them.
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavIPRiloShapeClashStatusOpe.h"
#include "ZavIPRiloShapeRunnerOpe.h"
#include "ZavIPRiloShapeSolveClashOpe.h"
#include "ZavIPRiloShapeSolveSystemOpe.h"
#include "ZavIPRiloShapeValidateOpe.h"
#include "ZavIPRiloTopDeformationOpe.h"
#include "ZavInterfaceObject.h"
#include "ZavRiloShapeClashStatusOpe.h"
#include "ZavRiloShapeRunnerOpe.h"
#include "ZavRiloShapeSolveClashOpe.h"
#include "ZavRiloShapeSolveSystemOpe.h"
#include "ZavRiloShapeValidateOpe.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavfynAutoPartitioningOpe.h"

ZAV_INTERFACE_OBJECT(ZavIPRiloShapeRunnerOpe, ZavRiloShapeRunnerOpe, ZavVectorialItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeSolveClashOpe, ZavRiloShapeSolveClashOpe, ZavVectorialItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeSolveSystemOpe, ZavRiloShapeSolveSystemOpe, ZavVectorialItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeValidateOpe, ZavRiloShapeValidateOpe, ZavLiveShapeItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeClashStatusOpe, ZavRiloShapeClashStatusOpe, ZavTopOperatorItf)

ZAV_INTERFACE_OBJECT(ZavIPRiloTopDeformationOpe, ZavRiloTopDeformationOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPJexfynAutoPartitioningOpe, ZavfynAutoPartitioningOpe, ZavTopOperatorItf)
