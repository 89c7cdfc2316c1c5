/*
 * Public side of an operator that erases faces from a shape, together with edges, vertices and
 * manifolds if these are given. The setters look up the operator's Impl and write into it or its
 * options, and have no effect when there is none. The result getters read from the last run
 * instead, so they say something only once the operator has run. The creation functions end in
 * ZavCreateRiloShape, and those for manifolds work out the faces first. The loader uses the same
 * creation and setters on recorded input.
 */
#include "ZavRiloShapeEraseFaceOpe.h"

#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeEraseFaceImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeUtilities.h"

using Front = ZavRiloShapeEraseFaceOpe;
using Impl = ZavRiloShapeEraseFaceImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeEraseFace;
}

// --- Inputs and options -----------------------------------------------------------------------------------------

void Front::SetEdgeToEraseList(const ZavListPtrZavEdge& edges) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetInputEdgesToModify(edges);
}
void Front::SetVertexToEraseList(const ZavListPtrZavVertex& vertices) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetInputVerticesToModify(vertices);
}

// Gives the action the implementation's options by reference, so that it can change them in place.
// Without an implementation the action is not called at all.
template <class Action>
static void Change(const Front& front, const Action& action) {
  if (Impl* implementation = ZavImplementationOf<Impl>(front)) action(implementation->options);
}

void Front::AppendManifoldListToErase(const ZavListPtrZavManifold& manifolds) {
  // Manifolds add up over several calls, whereas the dangling faces below are replaced by each
  // call.
  Change(*this, [&](auto& options) { options.manifolds.Append(manifolds); });
}
void Front::SetClosureMode(short mode) {
  Change(*this, [&](auto& options) { options.closureMode = mode; });
}
void Front::SetAllowDimensionChange(bool allow) {
  Change(*this, [&](auto& options) { options.allowDimensionChange = allow; });
}
void Front::SetAllowPartialErase(bool allow) {
  Change(*this, [&](auto& options) { options.allowPartialErase = allow; });
}
void Front::SetKeepBoundaries(bool keep) {
  Change(*this, [&](auto& options) {
    // Keeping the boundaries is taken up only if a change of dimension is already allowed, so
    // SetAllowDimensionChange(true) has to come first. Otherwise keep = true leaves the old value
    // as it is, while keep = false is accepted at any time.
    if (!keep || options.allowDimensionChange) options.keepBoundaries = keep;
  });
}
void Front::SetAllowedDanglingFaceList(const ZavListPtrZavFace& faces) {
  Change(*this, [&](auto& options) { options.allowedDanglingFaces = faces; });
}
void Front::SetStraightRemoval(bool straight) {
  Change(*this, [&](auto& options) { options.straightRemoval = straight; });
}
void Front::SetAllowLocalRegularization(short level) {
  Change(*this, [&](auto& options) { options.allowLocalRegularization = level; });
}
void Front::SetMaxDeviationAllowed(double deviation) {
  Change(*this, [&](auto& options) { options.maxDeviationAllowed = deviation; });
}

bool Front::GetDimensionChanged() const {
  // Without a last run the answer is false, so false alone does not tell an unchanged dimension
  // from an operator that has not run.
  const Impl* run = ZavLastRunOf<Impl>(*this);
  return run && run->GetDimensionChanged();
}
bool Front::GetClosureSuccess() const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  return run && run->GetClosureSuccess();
}
void Front::GetNotErasedFaces(ZavListPtrZavFace& faces) const {
  // Cleared first, so that the caller gets an empty list and not its old contents when there is no
  // last run.
  faces.RemoveAll();
  if (const Impl* run = ZavLastRunOf<Impl>(*this)) faces = run->GetNotErasedFaces();
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::EraseFace;

std::unique_ptr<Front> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, faces);
}

std::unique_ptr<Front> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                      ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                      ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra, faces);
}

// The faces of the features are selected with them.
template <class Body, class... Infra>
static std::unique_ptr<Front> CreateOnManifolds(ZavGeoFactory* factory, const ZavTopData* data, Body* body,
                                                const ZavListPtrZavManifold& manifolds, Infra&... infra) {
  ZavListPtrZavFace faces;
  ZavRiloShapeUtilities::GetFaces(manifolds, faces);
  auto front = ZavCreateRiloShapeEraseFaceOpe(factory, data, body, faces, infra...);
  // Creation has selected the faces, but the manifolds themselves still have to reach the options.
  // A null front is passed on to the caller.
  if (front) front->AppendManifoldListToErase(manifolds);
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavListPtrZavManifold& manifolds) {
  return CreateOnManifolds(factory, data, body, manifolds);
}

std::unique_ptr<Front> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                      ZavPersistentBody* body, const ZavListPtrZavManifold& manifolds,
                                                      ZavRiloInfra& infra) {
  return CreateOnManifolds(factory, data, body, manifolds, infra);
}

std::unique_ptr<Front> ZavLoadRiloShapeEraseFace(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeEraseFaceOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.faces);
    if (!front) return front;
    front->SetEdgeToEraseList(inputs.edges);
    front->SetVertexToEraseList(inputs.vertices);
    // Puts in the recorded options as a whole, in place of those set so far. The condition in
    // SetKeepBoundaries is not applied, so keepBoundaries comes back just as it was recorded.
    Change(*front, [&](auto& options) { options = inputs; });
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeEraseFace)
