/*
 * Gives callers one operator for chamfers on several domains, while the state lives in an
 * implementation object that most methods look up and forward to. When that lookup yields null,
 * the methods do nothing or return E_FAIL. Creation with edges also stores the values and hands
 * over one ribbon built from them. Loading from a stream goes through the same creation functions,
 * then puts back the recorded values, modes and ribbons. Results such as the bone matching are
 * read from the last run, so they need a run first.
 */
#include "ZavRiloShapeChamferOpe.h"

#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeChamferImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleChamferOpe.h"

using Front = ZavRiloShapeChamferOpe;
using Impl = ZavRiloShapeChamferImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeChamfer;
}

HRESULT Front::AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  // A front without an implementation answers E_FAIL, which AppendRibbons counts as a refusal like
  // any other status than S_OK.
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->AppendRibbon(ribbon, owner) : E_FAIL;
}

// Null entries are skipped and do not turn up among the refused. The refused list is added to, not
// emptied first, so a caller may gather the refusals of several calls in it.
void Front::AppendRibbons(const ZavListPtrZavDynChamferRibbon& ribbons, ZavListPtrZavDynChamferRibbon& refused) {
  for (ZavDynChamferRibbon* ribbon : ribbons)
    if (ribbon && AppendRibbon(ribbon) != S_OK) refused.Append(ribbon);
}

// The refusals are not reported here; a caller that must know them takes the form with two lists.
void Front::AppendRibbons(const ZavListPtrZavDynChamferRibbon& ribbons) {
  ZavListPtrZavDynChamferRibbon refused;
  AppendRibbons(ribbons, refused);
}

void Front::GetRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Without an implementation or a ribbon context the list stays as the caller gave it.
  if (implementation && implementation->GetRibbonContext())
    implementation->GetRibbonContext()->GetChamferRibbons(ribbons);
}

void Front::SetApproxChamferMode() {
  // This can switch the mode on but not off again; the loader sets the recorded flag on the
  // implementation itself.
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetApproxChamferMode(true);
}

void Front::SetRedoFeatureMode() {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetRedoFeatureMode(true);
}

HRESULT Front::GetBoneToRibbonMatching(ZavListPtrZavBoneChamfer& bones, ZavListPtrZavDynChamferRibbon& ribbons) const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  // Without a last run both lists stay untouched.
  if (!run) return E_FAIL;
  const HRESULT status = run->GetBoneToRibbonMatching(&ZavRiloShapeOperator::CastToSingleChamferOpe, bones, ribbons);
  // The second step runs whatever the matching returned, and it works on this front's own
  // implementation together with the run's. The caller still gets the status of the matching.
  ZavImplementationOf<Impl>(*this)->NameGivenOnes(*run, &ZavfynRibbonContext::GetChamferRibbons, ribbons);
  return status;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::Chamfer;

// Last step of both creation forms that take edges, and of loading a record without ribbons. A
// null front passes through as null, so callers need not test the result of the creation first.
static std::unique_ptr<Front> WithRibbon(std::unique_ptr<Front> front, const ZavListPtrZavEdge& edges,
                                         const ZavListPtrZavFace& supports, ZavDynTypeChamfer type, double left,
                                         double right, int propagation) {
  if (!front) return nullptr;
  Impl& implementation = *ZavImplementationOf<Impl>(*front);
  // The values and edges are stored on the implementation as well as in the ribbon, and they stay
  // there even if the ribbon is refused.
  implementation.SetValues(type, left, right, propagation);
  implementation.SetInputEdgesToModify(edges);
  auto ribbon = std::make_unique<ZavDynChamferRibbon>(edges, supports, type, left, right, propagation);
  // S_OK means the ribbon now belongs to the operator, so the local owner lets go of it. On any
  // other status the ribbon is destroyed here and the front is returned without it.
  if (front->AppendRibbon(ribbon.get()) == S_OK) ribbon.release();
  return front;
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                    const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports,
                                                    ZavDynTypeChamfer type, double left, double right,
                                                    int propagation) {
  return WithRibbon(ZavCreateRiloShapeChamferOpe(factory, data, body), edges, supports, type, left, right, propagation);
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                    ZavPersistentBody* body, ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
}

std::unique_ptr<Front> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                    ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                                    const ZavListPtrZavFace& supports, ZavDynTypeChamfer type,
                                                    double left, double right, ZavRiloInfra& infra, int propagation) {
  return WithRibbon(ZavCreateRiloShapeChamferOpe(factory, data, body, infra), edges, supports, type, left, right,
                    propagation);
}

std::unique_ptr<Front> ZavLoadRiloShapeChamfer(ZavMathStream& stream, double scale) {
  // The return type is spelled out because the lambda returns both nullptr and a unique_ptr, from
  // which no common type can be deduced.
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) -> std::unique_ptr<Front> {
    auto front = ZavCreateRiloShapeChamferOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return nullptr;
    // A record that lists no ribbons gets one made from its edges and values; otherwise the
    // recorded ones are appended further down. Doing both would chamfer the same edges twice.
    if (in.ribbons.read.empty())
      front = WithRibbon(std::move(front), in.edges, in.supports, in.type, in.left, in.right, in.propagation);
    Impl& implementation = *ZavImplementationOf<Impl>(*front);
    // Repeated for both kinds of record, since WithRibbon sets these values just for a record
    // without ribbons.
    implementation.SetValues(in.type, in.left, in.right, in.propagation);
    implementation.SetInputEdgesToModify(in.edges);
    implementation.SetApproxChamferMode(in.approximates);
    implementation.SetRedoFeatureMode(in.redoFeatureMode);
    // A ribbon that cannot be appended stops the load with an exception, so no front with part of
    // its ribbons is returned.
    if (!in.ribbons.AppendTo(*front)) ZAV_THROW(InvalidInputData);  // their edges are missing
    in.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeChamfer)
