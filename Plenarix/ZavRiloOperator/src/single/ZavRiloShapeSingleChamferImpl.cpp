/*
 * Chamfers edges of a body by means of ribbons, which hold the edges, a type and two values that
 * are lengths or angles. AppendRibbon checks a ribbon against the declared limits before it is
 * taken. For the run, ribbons are rebuilt on the faces of the current body and given to one
 * chamfer operator; they can also be turned into bones or repeated on a reference body. Ribbons
 * travel as fillet ribbons and are cast back to chamfers without a check, which rests on the type
 * test in AppendRibbon.
 */
#include "ZavRiloShapeSingleChamferImpl.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "OperatorIdentifiers.h"
#include "TopologicalBasic.h"
#include "ZavChamferManifoldCreatorInfraContext.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavIPJexDynAdvancedChamfer.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeChamferOpe.h"
#include "ZavTopOpInError.h"

using Impl = ZavRiloShapeSingleChamferImpl;

static const ZavDynChamferRibbon& AsChamfer(const ZavDynFilletRibbon& ribbon) {
  return static_cast<const ZavDynChamferRibbon&>(ribbon);
}

ZavListPtrZavDynFilletRibbon Impl::GetRibbons() const {
  ZavListPtrZavDynChamferRibbon ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetChamferRibbons(ribbons);
  return ribbons;
}

HRESULT Impl::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  // The type is tested first because CheckRibbon casts without looking. E_INVALIDARG sets a value
  // outside the limits apart from the other failures, which give E_FAIL.
  if (!ribbon || ribbon->GetType() != ZavDynFilletRibbon::Chamfer) return E_FAIL;
  if (!CheckRibbon(*ribbon)) return E_INVALIDARG;
  return Append(ribbon, AsChamfer(*ribbon).GetEdge(), owner) ? S_OK : E_FAIL;
}

bool Impl::CheckRibbon(const ZavDynFilletRibbon& ribbon) {
  const ZavDynChamferRibbon& chamfer = AsChamfer(ribbon);
  const ZavDeclarativeContext* limits = GetDeclarativeContext();
  const ZavDynTypeChamfer type = chamfer.GetTypeChamfer();
  constexpr int LastExactType = 7;
  // Without a declarative context there are no limits to hold against, and types outside 0 to 7
  // are let through unchecked as well.
  if (!limits || type < 0 || type > LastExactType) return true;
  const ZavTolerance& tolerance = *GetFactory()->GetTolerance();
  const auto isRefused = [&](double value, bool isLength) {
    // Angles are given in degrees but compared in radians, so 45 is tested as about 0.785. Lengths
    // and angles each use their own tolerance.
    return isLength ? RefuseOutside(limits->GetChamferDist(), value, tolerance.GetResolution())
                    : RefuseOutside(limits->GetChamferAngle(), value * ZavDegreeToRadian, tolerance.GetEpsilonAngle());
  };
  return !isRefused(chamfer.GetLeftValue(), ZavDynChamferRibbon::IsLeftLength(type)) &&
         !isRefused(chamfer.GetRightValue(), ZavDynChamferRibbon::IsRightLength(type));
}

static bool RunsOn(const ZavEdge& edge, const ZavEdge& next, const ZavVertex* corner) {
  ZavMathVector one, other;
  if (!edge.GetTangentAtVertex(corner, one) || !next.GetTangentAtVertex(corner, other)) return false;
  // Tangents follow the direction of their edge. If one edge ends at the corner and the other
  // starts there, a smooth passage gives a product near 1. If both start or both end there it
  // gives about -1, and the sign is turned before the comparison.
  const bool inOneDirection = (edge.GetEndVertex() == corner) != (next.GetEndVertex() == corner);
  return one.Dot(other) * (inOneDirection ? 1 : -1) > std::cos(ZavSmoothAngle);
}

// A bevel goes around the rounds at the ends of its edge, or ends before them. While these are off it would end in
// their place.
bool Impl::RunsOnOverWhatCameOff(const ZavDynChamferRibbon& chamfer, ZavPersistentBody& body) const {
  const ZavBody* input = GetInputBody();
  // On the input body itself nothing has come off yet, so there is nothing to look for.
  if (GetRedoFeatureMode() || &body == GetInputPersistentBody()) return false;
  ZavListPtrZavEdge next;
  for (const ZavEdge* edge : chamfer.GetEdge())
    for (const ZavVertex* end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
      ZavListPtrZavEdge around;
      input->GetEdgesAround(end, around);
      // The search runs in the input body, where edges that came off are still found. Wanted are
      // sharp edges outside the chamfer that continue one of its edges without a bend.
      for (ZavEdge* each : around)
        if (!chamfer.GetEdge().Contains(each) && !TopologicalBasic::GetGlobalSharpness(each, input).IsSmooth() &&
            RunsOn(*edge, *each, end))
          next.AppendIfAbsent(each);
    }
  // Each neighbour is followed by its persistent identity from the input body into the current
  // one. No representation there means that the edge is gone, and one such edge is enough.
  return std::any_of(next.begin(), next.end(), [&](ZavEdge* edge) {
    ZavListPtrZavPersistentEdge identity;
    ZavListPtrZavEdge now;
    GetPersistentCellInfra()->GetListOfPersistentEdgesInContainer({edge}, GetInputPersistentBody(), identity);
    GetPersistentCellInfra()->GetListOfPersistentEdgesRepresentation(identity, &body, now);
    return now.IsEmpty();
  });
}

std::unique_ptr<ZavTopOperator> Impl::CreateRibbonOperator(const ZavTopData& data, ZavPersistentBody& body, Jobs& jobs,
                                                           ZavRibbonsReorderTracker& tracker) {
  // Null here means that there is nothing to do and is not an error; an operator that cannot be
  // created throws instead.
  if (jobs.empty()) return nullptr;
  auto op = ZavPJexCreateDynAdvancedChamfer(GetFactory(), &data, body.GetBody());
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetApproximate(_ApproxChamferMode);
  op->SetFillGrooves(GetRedoFeatureMode());
  op->SetRibbonsReorderTracker(&tracker);
  for (const Job& job : jobs) {
    const ZavDynChamferRibbon& chamfer = AsChamfer(*job.ribbon);
    if (RunsOnOverWhatCameOff(chamfer, body)) {
      ZavTopOpInError error("TopOpIntBadTopology");  // with the rounds it could not be built either
      error.AddReason("the edges cannot be chamfered with these lengths");
      // The error is set together with the edges before the throw, so the failure can be traced to
      // them. A clone is handed over because the local error ends with this scope.
      GetPersistentCellInfra()->SetLastError(error.Clone(), ZavListPtrZavCell(chamfer.GetEdge()));
      ZAV_THROW(InvalidInternalData);
    }
    ZavListPtrZavFace supports;
    // The supports of a job are known on the input body, while the operator works on the current
    // one, so their images there have to be found first.
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(job.supports, GetInputPersistentBody(), &body,
                                                                supports);
    op->Append(ZavDynChamferRibbon(job.edges, supports, chamfer.GetTypeChamfer(), chamfer.GetLeftValue(),
                                   chamfer.GetRightValue(), chamfer.GetPropagationType()));
  }
  return op;
}

std::shared_ptr<ZavDeclarativeManifold> Impl::CreateBone(const ZavDynFilletRibbon& ribbon, const Sides& sides) {
  const ZavDynChamferRibbon& chamfer = AsChamfer(ribbon);
  ZavBoneChamfer::Definition definition;
  definition.firstSupports = sides.first, definition.secondSupports = sides.second;
  definition.type = ZavRiloRibbonUtilities::ConvertZavDynChamferRibbonTypeByBoneChamferType(chamfer.GetTypeChamfer());
  definition.firstValue = chamfer.GetLeftValue(), definition.secondValue = chamfer.GetRightValue();
  const bool isLength[2] = {ZavDynChamferRibbon::IsLeftLength(chamfer.GetTypeChamfer()),
                            ZavDynChamferRibbon::IsRightLength(chamfer.GetTypeChamfer())};
  // A mixed pair is brought into the order length, angle. With an angle of 30 on the left and a
  // length of 5 on the right, firstValue becomes 5 and secondValue 30. Two values of one kind keep
  // their type and order.
  if (isLength[0] != isLength[1]) definition.type = ZavDynChamfer_LengthAngle;  // whichever was told first
  if (isLength[1] && !isLength[0]) std::swap(definition.firstValue, definition.secondValue);
  return std::make_shared<ZavBoneChamfer>(GetFactory(), 0, ZavListPtrZavCellManifold(), std::move(definition));
}

std::unique_ptr<ZavDeclarativeManifoldAgent> Impl::CreateAgent(
    const ZavListPtr<ZavRiloContextualFeatureFollower>& followers) const {
  auto agent = std::make_unique<ZavChamferManifoldCreatorInfraContext>();
  agent->SetChamferBoneFollowers(followers);
  return agent;
}

ZavBoneFollowerPersistentFaceStructure& Impl::GetFollowerStructure() const {
  return *GetLiveInfra().GetChamferStructure();
}

void Impl::Repeat(const ZavDynFilletRibbon& ribbon, const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports,
                  const Reference& reference) {
  const ZavDynChamferRibbon& chamfer = AsChamfer(ribbon);
  // Created for the first ribbon and kept in reference, so that the following ribbons go to the
  // same operator.
  if (!reference.op)
    reference.op = ZavCreateRiloShapeChamferOpe(GetFactory(), &reference.data, &reference.body, GetLiveInfra());
  ZavRiloShapeChamferOpe* op = reference.op->CastToChamferOpe();
  if (!op) ZAV_THROW(InvalidInternalData);
  auto same = std::make_unique<ZavDynChamferRibbon>(edges, supports, chamfer.GetTypeChamfer(), chamfer.GetLeftValue(),
                                                    chamfer.GetRightValue(), chamfer.GetPropagationType());
  // Ownership passes to the operator only on S_OK. A refused ribbon stays with the unique_ptr, is
  // deleted here, and the repetition goes on without it.
  if (op->AppendRibbon(same.get()) == S_OK) same.release();
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleChamfer;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (ZavEdge* edge : GetInputEdgesToModify()) AddInputObject(edge);
  ZavRiloShapeSingleRibbonsImpl::RequireDefinitionOfInputAndOutputObjects();
}
