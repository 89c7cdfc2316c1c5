/*
 * Fills holes bounded by edges and merges the fillings into one result body. The holes live in a
 * chain attached to the persistent context, and each computes its own filling during the run; one
 * failure ends the run without a result. The bodies given along with the holes are kept in
 * _Bodies, so that they are reported as inputs and as needed for the next run.
 */
#include "ZavRiloShapeSingleFillImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavRiloInfra.h"

using Impl = ZavRiloShapeSingleFillImpl;

Impl::ZavRiloShapeSingleFillImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                 ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra)
    : ZavRiloShapeSingleSkinImpl(factory, bodies, configuration, infra),
      _Holes(GetPersistentContext()->AttachChainMaster("FillInputData")) {}

void Impl::AppendInputData(const ZavfynFillInputData::Data& hole, const ZavListPtrZavPersistentBody& bodies) {
  // A hole is recognised by its first edge alone. If {a, b, c} is known and {b, c} comes in, b is
  // found, so only the tangency modes are updated and the bodies passed with the call are not
  // used. A hole without edges matches nothing and is added.
  const auto hasFirstEdge = [&](const ZavfynFillInputData& each) {
    return !hole.edges.IsEmpty() && each.GetData().edges.Contains(hole.edges[1]);
  };
  if (ZavfynFillInputData* known = _Holes.Find(hasFirstEdge))
    return known->UpdateTangencyModes(hole.edges, hole.modes, &hole.innerEdges, &hole.innerModes);
  // Inner edges and their modes go in pairs. Checking this before the allocation leaves the chain
  // as it was when the call throws.
  if (hole.innerEdges.Size() != hole.innerModes.Size()) ZAV_THROW(InvalidInternalData);
  auto* added = new ZavfynFillInputData(GetPersistentContext(), _Holes.GetChain(), hole);  // the chain owns it
  added->SetInputPersistentBodies(bodies);
  _Bodies.AppendIfAbsent(bodies);
}

int Impl::RunAllPassZavRiloShapeOperator() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavPersistentBody fillings;
  for (ZavfynFillInputData& hole : _Holes) {
    ZavPersistentBody* filling = hole.ComputeFill(options.flatFaceMode, options.type);
    if (!filling) {
      // The error is set again with the edges of this hole, so that it points to the hole that
      // could not be filled.
      if (infra.GetLastError())
        infra.SetLastError(infra.GetLastError()->Clone(), ZavListPtrZavCell(hole.GetData().edges));
      return 1;
    }
    fillings.Append(filling);
  }
  // A run without holes counts as failed, as there is nothing to merge.
  if (fillings.IsEmpty()) return 1;
  SetResultBeforeRedoFeature(infra.CreateNewPersistentBodyByMergingPersistentBodyList(fillings));
  return 0;
}

// --- Upkeep -----------------------------------------------------------------------------------------------------

void Impl::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  for (const ZavfynFillInputData& hole : _Holes)
    if (hole.GetMergedInputBody()) bodies.AppendIfAbsent(hole.GetMergedInputBody());
  bodies.AppendIfAbsent(_Bodies);
  ZavRiloShapeSingleSkinImpl::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Impl::GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const {
  ZavRiloShapeSingleSkinImpl::GetLocalInputPersistentBodyList(bodies);
  bodies.AppendIfAbsent(_Bodies);
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleFill;
}
