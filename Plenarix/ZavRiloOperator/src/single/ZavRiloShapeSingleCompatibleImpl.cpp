#include "ZavRiloShapeSingleCompatibleImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavCompatibleForHox.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavfynInputs.h"
#include "ZavfynUtilDebug.h"

using Impl = ZavRiloShapeSingleCompatibleImpl;

// The other skins of an offset could not follow.
void Impl::CheckBeforeRemoveFeature() {
  if (GetInputPersistentBodies().Size() < 2) ZAV_THROW(InvalidInputData);
  for (const ZavPersistentBody* input : GetInputPersistentBodies())
    if (ZavLiveBody* live = input->GetBody()->GetLiveBody())
      if (ZavDRepNavigator(live).LiveBodyHasOffsets()) {
        GetLiveInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8430");
        ZAV_THROW(InvalidInternalData);
      }
}

// Volumes first: what cuts them must not have cut each other loose before.
int Impl::RunAllPassZavRiloShapeOperator() {
  ZavListPtrZavPersistentBody bodies = GetInputPersistentBodies();
  std::stable_sort(bodies.begin(), bodies.end(), [](const auto* a, const auto* b) {
    return a->GetBody()->GetHighestDimension() > b->GetBody()->GetHighestDimension();
  });
  ZavPersistentBody* result = bodies[1];
  for (int i = 2; i <= bodies.Size() && result; ++i) {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto cut = ZavCreateCompatibleForHox(GetFactory(), &data, result->GetBody(), bodies[i]->GetBody());
    if (_KeepsAll) cut->KeepAll();
    result = GetLiveInfra().RunTopOperator(cut.get(), {result, bodies[i]}, GetPersistentContext());
  }
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleCompatible;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) AddInputBody(input->GetBody());
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs());
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     SingleCompatible          ");
  output << "  _FromReferenceEdition = FALSE\n ---------- Compatible Input Body List -----------\n";
  ZavfynUtilDebug::DumpList(GetAllInputBodies(), "CompatibleInputBodyList", output);
  output << "#--------------------------------------------------#\n";
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::DumpOutput(output);
  DumpResultAndInputs(output, "Compatible");
}
