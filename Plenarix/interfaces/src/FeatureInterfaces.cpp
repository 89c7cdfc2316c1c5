// Interfaces of the operators that find, declare and change features.
#include "ZavBRepToDRepOperator.h"
#include "ZavContextualRedoOpe.h"
#include "ZavContextualRemoveOpe.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDefeatureOpe.h"
#include "ZavIPJexBRepToDRepOperator.h"
#include "ZavIPJexContextualRedo.h"
#include "ZavIPJexContextualRemove.h"
#include "ZavIPJexDeclarativeOperator.h"
#include "ZavIPJexDefeatureOpe.h"
#include "ZavIPJexManifoldEditor.h"
#include "ZavIPJexRefeatureOpe.h"
#include "ZavIPRiloSelectionAnalyzerOpe.h"
#include "ZavIPRiloShapeAdvancedStampOpe.h"
#include "ZavIPRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavIPRiloShapeDRepGroupOpe.h"
#include "ZavIPRiloShapePatternDRepCreatorOpe.h"
#include "ZavInterfaceObject.h"
#include "ZavManifoldEditor.h"
#include "ZavRefeatureOpe.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAdvancedStampOpe.h"
#include "ZavRiloShapeDRepDependencyUpdaterOpe.h"
#include "ZavRiloShapeDRepGroupOpe.h"
#include "ZavRiloShapePatternDRepCreatorOpe.h"

ZAV_INTERFACE_OBJECT(ZavIPJexDeclarativeOperator, ZavDeclarativeOperator, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPJexManifoldEditor, ZavManifoldEditor, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeDRepGroupOpe, ZavRiloShapeDRepGroupOpe, ZavModifyFaceItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeDRepDependencyUpdaterOpe, ZavRiloShapeDRepDependencyUpdaterOpe, ZavLiveShapeItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapeAdvancedStampOpe, ZavRiloShapeAdvancedStampOpe, ZavLiveShapeItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloShapePatternDRepCreatorOpe, ZavRiloShapePatternDRepCreatorOpe, ZavTopOperatorItf)

ZAV_INTERFACE_OBJECT(ZavIPJexBRepToDRepOperator, ZavBRepToDRepOperator, ZavTopOperatorItf)
ZAV_INTERFACE_OBJECT(ZavIPRiloSelectionAnalyzerOpe, ZavRiloSelectionAnalyzerOpe, ZavTopOperatorItf)
ZAV_INTERFACE_OBJECT(ZavIPJexContextualRemove, ZavContextualRemoveOpe, ZavTopOperatorItf)
ZAV_INTERFACE_OBJECT(ZavIPJexContextualRedo, ZavContextualRedoOpe, ZavTopOperatorItf)
ZAV_INTERFACE_OBJECT(ZavIPJexDefeatureOpe, ZavDefeatureOpe, ZavTopOperatorItf)
ZAV_INTERFACE_OBJECT(ZavIPJexRefeatureOpe, ZavRefeatureOpe, ZavTopOperatorItf)
