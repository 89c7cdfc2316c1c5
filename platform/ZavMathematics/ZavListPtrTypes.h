#pragma once
#include "ZavListPtr.h"

// Short names of lists, for headers that need no more of a class than its name.
using ZavListPtrZavBody = ZavListPtr<class ZavBody>;
using ZavListPtrZavBoneChamfer = ZavListPtr<class ZavBoneChamfer>;
using ZavListPtrZavBoneFillet = ZavListPtr<class ZavBoneFillet>;
using ZavListPtrZavCell = ZavListPtr<class ZavCell>;
using ZavListPtrZavCellManifold = ZavListPtr<class ZavCellManifold>;
using ZavListPtrZavCellManifoldGroup = ZavListPtr<class ZavCellManifoldGroup>;
using ZavListPtrZavCellManifoldGroupLayer = ZavListPtr<class ZavCellManifoldGroupLayer>;
using ZavListPtrZavCellManifoldGroupNavigator = ZavListPtr<class ZavCellManifoldGroupNavigator>;
using ZavListPtrZavCurve = ZavListPtr<class ZavCurve>;
using ZavListPtrZavDRepLabelRequest = ZavListPtr<class ZavDRepLabelRequest>;
using ZavListPtrZavDRepSeed = ZavListPtr<class ZavDRepSeed>;
using ZavListPtrZavDeclarativeManifold = ZavListPtr<class ZavDeclarativeManifold>;
using ZavListPtrZavDeclarativeManifoldAgent = ZavListPtr<class ZavDeclarativeManifoldAgent>;
using ZavListPtrZavDomain = ZavListPtr<class ZavDomain>;
using ZavListPtrZavDynChamferRibbon = ZavListPtr<class ZavDynChamferRibbon>;
using ZavListPtrZavDynEdgeFilletRibbon = ZavListPtr<class ZavDynEdgeFilletRibbon>;
using ZavListPtrZavDynFilletRadius = ZavListPtr<class ZavDynFilletRadius>;
using ZavListPtrZavDynFilletRibbon = ZavListPtr<class ZavDynFilletRibbon>;
using ZavListPtrZavEdge = ZavListPtr<class ZavEdge>;
using ZavListPtrZavFace = ZavListPtr<class ZavFace>;
using ZavListPtrZavGeometry = ZavListPtr<class ZavGeometry>;
using ZavListPtrZavHoxDiagnosis = ZavListPtr<class ZavHoxDiagnosis>;
using ZavListPtrZavHoxVoBResult = ZavListPtr<class ZavHoxVoBResult>;
using ZavListPtrZavIHoxObject = ZavListPtr<class ZavIHoxObject>;
using ZavListPtrZavIPJexDRepGroup = ZavListPtr<class ZavIPJexDRepGroup>;
using ZavListPtrZavIPJexRunnerOperator = ZavListPtr<class ZavIPJexRunnerOperator>;
using ZavListPtrZavIPJexTopOperator = ZavListPtr<class ZavIPJexTopOperator>;
using ZavListPtrZavManifold = ZavListPtr<class ZavManifold>;
using ZavListPtrZavManifoldModification = ZavListPtr<class ZavManifoldModification>;
using ZavListPtrZavManifoldNavigator = ZavListPtr<class ZavManifoldNavigator>;
using ZavListPtrZavManifoldParameter = ZavListPtr<class ZavManifoldParameter>;
using ZavListPtrZavMathPlane = ZavListPtr<class ZavMathPlane>;
using ZavListPtrZavMathTransformation = ZavListPtr<class ZavMathTransformation>;
using ZavListPtrZavPJexDefeatureSelectionFilter = ZavListPtr<class ZavPJexDefeatureSelectionFilter>;
using ZavListPtrZavPersistentBody = ZavListPtr<class ZavPersistentBody>;
using ZavListPtrZavPersistentCell = ZavListPtr<class ZavPersistentCell>;
using ZavListPtrZavPersistentEdge = ZavListPtr<class ZavPersistentEdge>;
using ZavListPtrZavPersistentFace = ZavListPtr<class ZavPersistentFace>;
using ZavListPtrZavRiloContextualFeatureFollower = ZavListPtr<class ZavRiloContextualFeatureFollower>;
using ZavListPtrZavRiloShapeBodySystem = ZavListPtr<class ZavRiloShapeBodySystem>;
using ZavListPtrZavSurface = ZavListPtr<class ZavSurface>;
using ZavListPtrZavTopData = ZavListPtr<class ZavTopData>;
using ZavListPtrZavVariationalTransformation = ZavListPtr<class ZavVariationalTransformation>;
using ZavListPtrZavVertexRibbonOrder = ZavListPtr<class ZavVertexRibbonOrder>;
using ZavListPtrZavVertex = ZavListPtr<class ZavVertex>;
using ZavListPtrZavfynBodyPartitionSignature = ZavListPtr<class ZavfynBodyPartitionSignature>;
using ZavListPtrZavfynDispatchBodyInputData = ZavListPtr<class ZavfynDispatchBodyInputData>;

// Lists of lists: frames of bodies, groups of cells.
using ZavListPtrListPOfZavBody = ZavListPtr<ZavListPtrZavBody>;
using ZavListPtrListPOfZavCell = ZavListPtr<ZavListPtrZavCell>;
using ZavListPtrListPOfZavFace = ZavListPtr<ZavListPtrZavFace>;
