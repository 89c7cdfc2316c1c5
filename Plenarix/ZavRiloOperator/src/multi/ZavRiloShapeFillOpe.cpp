/*
 * Public side of the operator that fills holes. It is created without a body, because the bodies
 * come with the holes given to AppendEdgeSet. Without an Impl the setters do nothing,
 * AppendEdgeSet returns 0 and the updates return E_FAIL. Set puts recorded options, holes and
 * other inputs into a front, for a newly loaded operator as well as for CreateOrUpdate.
 */
#include "ZavRiloShapeFillOpe.h"

#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeFillImpl.h"
#include "ZavRiloShapeMultiFrame.h"

using Front = ZavRiloShapeFillOpe;
using Impl = ZavRiloShapeFillImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeFill;
}

int Front::AppendEdgeSet(const ZavListPtrZavBody& bodies, const ZavListPtrZavEdge& edges, const ZavRawCollint& modes,
                         const ZavListPtrZavEdge* innerEdges, const ZavRawCollint* innerModes) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  ZavfynFillInputData::Data hole{bodies, edges, modes};
  // Inner edges count only if their modes come too; with one of the two pointers null, the hole
  // has no inner edges.
  if (innerEdges && innerModes) hole.innerEdges = *innerEdges, hole.innerModes = *innerModes;
  // 1 stands for a new hole. 0 also comes back when a known hole had its modes updated, so it need
  // not mean a failure.
  return implementation && implementation->AppendEdgeSet(hole) ? 1 : 0;
}

HRESULT Front::Update(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->Update(edges, modes, false) : E_FAIL;
}
HRESULT Front::UpdateInnerEdges(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->Update(edges, modes, true) : E_FAIL;
}

void Front::SetTopologicalFillType(ZavTopologicalFillType type) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->options.type = type;
}
void Front::SetFlatFaceMode(int mode) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->options.flatFaceMode = mode;
}
void Front::SetCanonicalDetection(bool detect) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->options.canonicalDetection = detect;
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<Front> ZavCreateRiloShapeFillOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                 ZavTopologicalFillType type) {
  auto front = ZavCreateRiloShapeWithoutBody<Front, Impl>(factory, data);
  if (front) front->SetTopologicalFillType(type);
  return front;
}

static void Set(Front& front, Impl::Inputs& inputs) {
  Impl* implementation = ZavImplementationOf<Impl>(front);
  if (!implementation) return;
  // The options replace the front's own, whereas the holes go through the same AppendEdgeSet as a
  // caller's. A recorded hole that is already known therefore gets its modes updated and is not
  // doubled.
  implementation->options = inputs.options;
  for (const ZavfynFillInputData::Data& hole : inputs.holes) implementation->AppendEdgeSet(hole);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeFill(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(
      stream, scale,
      [](auto& recorded, auto& inputs) {
        // No fill type is given here, as the recorded one comes in with the options in Set.
        auto front = ZavCreateRiloShapeFillOpe(recorded.factory, &recorded.data);
        if (front) Set(*front, inputs);
        return front;
      },
      false);
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](auto& inputs) { return Set(*this, inputs), true; });
}
ZAV_REPLAY_LOADER(RiloShapeFill)
