/*
 * Passes the settings and questions of a face erase on to its implementation, and builds the
 * operator for its callers. Without an implementation the setters do nothing, the two yes/no
 * questions answer false and the list of faces left over gets no additions. Creation starts from
 * manifolds, from faces of a persistent body or from faces of a plain body; the manifold form goes
 * through the face form. A replay uses the plain form, then restores the recorded settings before
 * it hands the operator back.
 */
#include "ZavRiloShapeSingleEraseFaceOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeSingleEraseFaceOpe;
using Impl = ZavRiloShapeSingleEraseFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleEraseFace;
}

// The faces around these edges count as selected when the result is judged, so a connected group
// of vanished faces that includes one of them is not listed as lost.
void Front::SetEdgeToEraseList(const ZavListPtrZavEdge& edges) {
  if (Impl* implementation = GetImpl()) implementation->SetInputEdgesToModify(edges);
}
void Front::SetVertexToEraseList(const ZavListPtrZavVertex& vertices) {
  if (Impl* implementation = GetImpl()) implementation->SetInputVerticesToModify(vertices);
}
void Front::SetFromNonManifoldLump(bool from) {
  if (Impl* implementation = GetImpl()) implementation->fromNonManifoldLump = from;
}
// Adds to what earlier calls gave. As soon as the list holds a face, the check for erased faces
// that came back is skipped.
void Front::AppendNonManifoldFaces(const ZavListPtrZavPersistentFace& faces) {
  if (Impl* implementation = GetImpl()) implementation->nonManifoldFaces.Append(faces);
}

bool Front::GetClosureSuccess() const {
  const Impl* implementation = GetImpl();
  return implementation && implementation->GetClosureSuccess();
}
// Unless the closure mode is NoClosure, the implementation takes true for a hole and counts all
// selected faces as left over.
bool Front::GetDimensionChanged() const {
  const Impl* implementation = GetImpl();
  return implementation && implementation->GetDimensionChanged();
}
// Appends, so what the caller's list already holds stays in it.
void Front::GetNotErasedFaces(ZavListPtrZavFace& faces) const {
  if (const Impl* implementation = GetImpl()) faces.Append(implementation->GetNotErasedFaces());
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::EraseFace;

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body,
                                                            const ZavListPtrZavManifold& manifolds,
                                                            ZavRiloInfra* infra) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(manifolds, faces);
  auto front = ZavCreateRiloShapeSingleEraseFaceOpe(factory, data, body, faces, infra);
  // The faces alone do not tell which manifolds were named, so these are handed over as well.
  if (front) front->AppendManifoldListToErase(manifolds);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                            ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleEraseFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front =
        ZavCreateRiloShapeSingleEraseFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
    // A failed creation ends here with null, before the settings below would dereference it.
    if (!front) return front;
    front->SetOptions(inputs);
    front->SetFromNonManifoldLump(inputs.fromNonManifoldLump);
    front->SetEdgeToEraseList(inputs.edges);
    front->SetVertexToEraseList(inputs.vertices);
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSingleEraseFace)
