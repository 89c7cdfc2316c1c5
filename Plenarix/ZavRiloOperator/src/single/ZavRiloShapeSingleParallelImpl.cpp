/*
 * Computes one parallel body for each recorded input and merges them into a single result. Inputs
 * sit in a chain attached to the persistent context, where Append puts them and the run walks
 * through them in order. The first input that fails ends the run with an error on its cells.
 */
#include "ZavRiloShapeSingleParallelImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"

using Impl = ZavRiloShapeSingleParallelImpl;

Impl::ZavRiloShapeSingleParallelImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                     ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration, infra),
      _Inputs(GetPersistentContext()->AttachChainMaster("ParallelInput")) {}

void Impl::Append(const Input::Data& data, const ZavListPtrZavFace& support) {
  Input::Append(GetPersistentContext(), _Inputs.GetChain(), data, support);
}

ZavPersistentBody* Impl::Compute(Input& input) {
  input.SetInputPersistentBody(GetInputPersistentBody());
  const bool isOfFaces = input.GetData().type == Input::Faces;
  // Inputs made of faces are extracted inverted, others as a curve body; the parallel is computed
  // from that extract, so a failed extraction ends here with null.
  if (FAILED(isOfFaces ? input.CreateInvertedExtract() : input.CreateExtractedCurveBody())) return nullptr;
  return input.ComputeParallelResult(_BothSides);
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavPersistentBody parallels;
  for (Input& input : _Inputs) {
    if (ZavPersistentBody* parallel = Compute(input)) {
      parallels.Append(parallel);
      continue;
    }
    ZavListPtrZavCell cells;
    input.GetInputCells(cells);
    // An error left by the failed step is kept and cloned with the cells of this input; the
    // general one serves where no step has set any.
    if (infra.GetLastError())
      infra.SetLastError(infra.GetLastError()->Clone(), cells);
    else
      infra.SetLastError("TopOpIntInvalidInput", cells);
    return 1;
  }
  if (parallels.IsEmpty()) {
    // Without inputs the run still succeeds, with an empty completed body as its result rather
    // than null.
    ZavBody* nothing = GetFactory()->CreateBody();
    nothing->Completed();
    SetResultBeforeRedoFeature(infra.CreatePersistentBodyWithNoInfo(nothing));
  } else {
    SetResultBeforeRedoFeature(infra.CreateNewPersistentBodyByMergingPersistentBodyList(parallels));
  }
  return 0;
}

void Impl::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  // The extracts have to outlive this run along with what the base class keeps; inputs not yet
  // extracted have none to add.
  for (const Input& input : _Inputs)
    if (input.GetExtractedPersistentBody()) bodies.AppendIfAbsent(input.GetExtractedPersistentBody());
  ZavRiloShapeSingleSkinImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleParallel;
}
