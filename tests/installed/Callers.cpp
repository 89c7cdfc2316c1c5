// Calls by the other forms that some functions have: with references or pointers, bytes for yes and no, and lists whose
// elements are handed over. They are compiled and not run.
#include "Caller.h"
#include "ZavDeclarativeOperator.h"
#include "ZavDefeatureOpe.h"
#include "ZavIPJexDeclOpeItfBldr.h"
#include "ZavIPJexDeclarativeOperator.h"
#include "ZavIPJexfynAutoPartitioningOpe.h"
#include "ZavManifoldEditor.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloSelectionAnalyzerOpe.h"
#include "ZavRiloShapeAutoMirrorOpe.h"
#include "ZavRiloShapeButtonRecognizerOpe.h"
#include "ZavRiloShapeDRepGroupOpe.h"
#include "ZavRiloShapeSingleTransformFaceOpe.h"
#include "ZavfynAdvancedStampDetectionOpe.h"

using namespace caller;

// Two more objects that are declared and not defined, of types that only the calls below need.
// Those calls stand in lambdas that nothing invokes. As none of them is generic, the compiler
// still checks every call in full, so a function form that disappears or changes its parameters
// breaks the build here.
extern ZavHoxOutput output;
extern ZavIPJexDeclOpeItfBldr& builder;

auto withReferences = [] {
  // These must be `unsigned char`: a non-const reference to a byte does not bind to a `bool`.
  unsigned char isCovered = 0, differs = 0;
  ZavCreateManifoldEditor(factory, data, *body)->IsSelectionFullyCovered(manifolds, isCovered);
  ZavCreateZavfynAdvancedStampDetectionOpe(&factory, &topData, body, manifolds)->ReadReferenceOutput(stream);
  ZavDefeatureRunCounts().Map(ZavDefeatureRunCounts(), differs);
};

auto withLists = [](const ZavListPtrZavMathTransformation& places, const ZavListValShort& numbers) {
  ZavListPtrZavMathPlane planes;
  ZavCreateRiloShapeAutoMirrorOpe(&factory, body, faces, &topData)->GetPlaneOfSymmetryList(planes);
  // The same method in two forms: with the faces to look at, and with nothing but the list to
  // fill.
  ZavCreateRiloMirrorUtilities(body)->ComputePlaneOfSymmetryList(faces, planes);
  ZavCreateRiloMirrorUtilities(body)->ComputePlaneOfSymmetryList(planes);
  ZavRiloShapeButtonData* first = nullptr;
  ZavListPtr<ZavRiloShapeButtonData> buttons;
  const auto recogniser = ZavCreateRiloShapeButtonRecognizerOpe(&factory, body, &data);
  recogniser->GetResultButtonData(first);
  recogniser->GetResultButtonDataList(buttons);
  ZavCreateRiloShapeSingleTransformFaceOpe(&factory, &data, body, target, places, numbers, 0)->ReadInput(stream, 16);
};

// The operators come as parameters, so the lambda needs no call that creates them.
auto withLevels = [](ZavDefeatureOpe& defeature, ZavRiloShapeDRepGroupOpe& groups,
                     ZavIPJexfynAutoPartitioningOpe& partitioning, ZavRiloSelectionAnalyzerOpe& analyzer) {
  defeature.DumpOutput(stream, output, 1);
  groups.DumpOutput(stream, output, 1);
  groups.ReadReferenceOutput(stream);
  analyzer.ReadReferenceOutput(stream);
  // At run time a false first answer would skip the second call, but both are compiled.
  return defeature.ValidateOutput(stream, output, 1) && partitioning.ValidateOutput(stream, output, 1);
};

// The parameter hides `caller::feature`, which points to another type, a ZavIPJexFeature.
auto throughInterfaces = [](const ZavManifold* feature) {
  ZavIPJexDeclarativeOperator* declares = builder.CreateDeclarativeOperator(&factory, &topData, body);
  declares->AppendRequest(feature, ZavJexDeclarativeRequest_ChangeContext, &manifolds);
};
