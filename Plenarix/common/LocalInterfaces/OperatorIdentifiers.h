#pragma once
#include "ZavString.h"

// What names an operator in traces and records; "ZavLoad" and the identifier make the name of the function that loads
// it from a record. Every operator answers the constant of its own name here: return
// &OperatorIdentifiers::RiloShapeSplit;
// clang-format off
#define ZAV_OPERATOR_IDENTIFIERS(X)                                                                                   \
  X(DeclarativeOperator) X(ZavDefeatureOpe) X(RiloCreateBorderFaces) X(RiloDrawClosure) X(RiloExtrude)                \
  X(ZavRiloInterFeatureOrderOpe) X(RiloReplicator) X(RiloPatternReplicator) X(RiloOffsetReplicator) X(RiloRedoFeature) \
  X(ZavRiloRemoveAdvancedStamp) X(ZavRiloRemoveChamfer) X(ZavRiloRemoveDraft) X(RiloRemoveFeature)                    \
  X(ZavRiloRemoveFillet) X(RiloShapeAdvancedStamp) X(RiloShapeAutoMirror) X(RiloShapeButtonRecognizer)                \
  X(RiloShapeChamfer) X(RiloShapeCircularShape) X(RiloShapeClashStatus) X(RiloShapeCleanGeom) X(RiloShapeClose)       \
  X(RiloShapeComputeClash) X(RiloShapeCornerFace) X(RiloShapeDRepDependencyUpdater) X(RiloShapeDRepGroupOpe)          \
  X(RiloShapeDispatchBody) X(RiloShapeDraftFace) X(RiloShapeEraseFace) X(RiloShapeExtrapol) X(RiloShapeFill)          \
  X(RiloShapeFillet) X(RiloShapeMirrorNavigator) X(RiloShapeParallel) X(RiloShapePatternDRepCreator)                  \
  X(RiloShapeReplaceFace) X(RiloShapeRunner) X(RiloShapeSingleBoolean) X(RiloShapeSingleChamfer)                      \
  X(RiloShapeSingleCircularShape) X(RiloShapeSingleClose) X(RiloShapeSingleCompatible) X(RiloShapeSingleCornerFace)   \
  X(RiloShapeSingleDraftFace) X(RiloShapeSingleEraseFace) X(RiloShapeSingleExtrapol) X(RiloShapeSingleFill)           \
  X(RiloShapeSingleFillet) X(RiloShapeSingleParallel) X(RiloShapeSingleSplit) X(RiloShapeSingleThicknessFace)         \
  X(RiloShapeSingleTransformFace) X(RiloShapeSolveBodyClash) X(RiloShapeSolveClash) X(RiloShapeSolveSystem)           \
  X(RiloShapeSplit) X(RiloShapeThicknessFace) X(RiloShapeTransformFace) X(RiloShapeValidate)                          \
  X(RiloShapeVariationalTransformCell) X(RiloShapeTopDeformation) X(LocalAdvancedStampRecognizer) X(ManifoldEditor)   \
  X(SingleManifoldEditor) X(ZavDraftGroupRecognizerOpe) X(ZavRiloSelectionAnalyzer) X(ZavMinimalRibbonFinderOpe)      \
  X(fynAdvancedStampDetection) X(RibFilOrder) X(IntraFeatureOrder) X(RenovateMeshBRep) X(fynAutoPartitioning)         \
  X(fynAutoPartitioningQualityChecker) X(fynSweepableElementsSawyer) X(fynSweepableElementsHunter) \
  X(fynSweepabilityChecker) X(fynSweepDirectionChecker) X(fynAPSweepableBodyQualityChecker) X(fynPartitionQualityChecker) \
  X(Refeaturing)
// clang-format on

namespace OperatorIdentifiers {
#define ZAV_DECLARE(identifier) extern const ZavString identifier;
ZAV_OPERATOR_IDENTIFIERS(ZAV_DECLARE)
#undef ZAV_DECLARE
}  // namespace OperatorIdentifiers
