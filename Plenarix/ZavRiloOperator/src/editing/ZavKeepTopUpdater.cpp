/*
 * Lets a stamp keep its top or bottom where it is while the fillet there gets another radius, by
 * moving the wall of the stamp instead. Detection finds at which ends of a stamp each feature lies
 * and offers a value for each of those ends. For the values that are switched on, the way of each
 * wall face is worked out from the old rim and the new radius. One thick run then moves these
 * faces. The updater owns the stamp data, and the parameters merely point to it.
 */
#include "ZavKeepTopUpdater.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavThick.h"
#include "ZavfynAdvancedStampDetectionOpe.h"

using Key = ZavManifoldParameter::Key;

ZavKeepTopUpdater::ZavKeepTopUpdater(ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features,
                                     int numOperatorId)
    : ZavManifoldUpdater(body, features), _NumOperatorId(numOperatorId) {}
ZavKeepTopUpdater::~ZavKeepTopUpdater() = default;

// Features at different ends, or two at one end of a stamp, could not agree on what stays.
void ZavKeepTopUpdater::ComputeParameters() {
  const ZavTopData data(GetInfra().GetSoftwareConfiguration());
  // Both start out true and each feature can only clear them. The values survive if each feature
  // lies at exactly one end or each lies at both. One feature at the top and another at both ends
  // clears the two flags, and nothing is offered.
  bool allAtOneEnd = true, allAtBoth = true;
  ZavListPtrZavDeclarativeManifold walls;
  for (ZavDeclarativeManifold* feature : GetFeatures()) {
    const auto op = ZavCreateZavfynAdvancedStampDetectionOpe(GetInfra().GetFactory(), data, GetBody()->GetBody(),
                                                             feature->GetCellManifolds());
    const bool found = op->Run() == 0, atTop = found && op->IsOnTopAdvancedStamp(),
               atBottom = found && op->IsOnBottomAdvancedStamp();
    allAtOneEnd &= atTop != atBottom;
    allAtBoth &= atTop && atBottom;
    const auto offer = [&](Key key, std::unique_ptr<Stamp> stamp) {
      auto* keep = new ZavManifoldKeepTopValueImpl(key, feature, false);
      // The parameter gets a plain pointer, so the stamp has to stay in the member list for as
      // long as the parameter is used.
      keep->SetAdvancedStampData(stamp.get());
      _Parameters.push_back(SharedPtr<ZavManifoldParameter>::Take(keep));
      _Stamps.push_back(std::move(stamp));
    };
    if (atTop) offer(Key::KeepStampTop, op->GetTopAdvancedStampData());
    if (atBottom) offer(Key::KeepStampBottom, op->GetBottomAdvancedStampData());
    // A wall that is in the list already belongs to a feature handled before. Two features would
    // then decide about the same wall, so the offer is withdrawn for all of them.
    if ((atTop || atBottom) && !walls.AppendIfAbsent(_Stamps.back()->GetDraft())) allAtOneEnd = allAtBoth = false;
  }
  if (!allAtOneEnd && !allAtBoth) _Parameters.clear();
}

std::vector<const ZavfynAdvancedStampData*> ZavKeepTopUpdater::GetKeptStamps() const {
  std::vector<const Stamp*> kept;
  for (const auto& parameter : _Parameters) {
    // Relies on the list holding nothing but keep-top values, the one kind that ComputeParameters
    // puts there.
    const ZavManifoldKeepTopValueImpl* keep = parameter->GetAsKeepTopValue();
    if (keep->GetValue()) kept.push_back(keep->GetAdvancedStampData());
  }
  return kept;
}

ZavListPtrZavDeclarativeManifold ZavKeepTopUpdater::GetWalls() const {
  ZavListPtrZavDeclarativeManifold walls;
  for (const Stamp* stamp : GetKeptStamps()) walls.AppendIfAbsent(stamp->GetDraft());
  return walls;
}

// How far the wall has to move outwards for the new fillet to end where the old one did. That one rolls at its radius
// behind the rim, or before it in a corner; the wall has to touch it.
double ZavKeepTopUpdater::GetWayOfWall(const Stamp& stamp, ZavEdge* rim, ZavFace* wall, const ZavBody& body) const {
  // The rim and the faces of the top belong to the body before the edit, whereas the wall is a
  // face of the body being changed.
  const ZavBody& before = *GetBody()->GetBody();
  const ZavMathPoint end = rim->GetMiddlePoint();
  ZavListPtrZavFace around;
  before.GetBnddFaces(rim, around);
  around = around.Intersection(stamp.GetTopFaces());
  ZavSurParam at;
  ZavMathVector out, outOfWall;
  if (around.IsEmpty() || !around[1]->GetSurface()->GetParamOfPoint(end, at) ||
      !before.GetOutwardNormal(around[1], at, out))
    ZAV_THROW(InvalidInternalData);
  // The radius carries the sign of the fillet's convexity, so the centre below falls on the inner
  // or the outer side of the top and the same formula serves both.
  const double radius =
      ZavRiloFilletUtilities::GetFilletBoneConvexity(stamp.GetFillet(), &before) *
      ZavRiloFilletUtilities::GetTargetRadius(stamp.GetFillet(), _NumOperatorId, GetInfra().GetSpecInfra());
  const ZavMathPoint centre = end - out * radius;
  if (!wall->GetSurface()->GetParamOfPoint(centre, at) || !body.GetOutwardNormal(wall, at, outOfWall))
    ZAV_THROW(InvalidInternalData);
  // The wall has to be one radius away from the centre, measured along its outward normal. With
  // radius 3 and the wall 2 away, it moves outwards by 1; if it is 3 away already, it stays.
  return radius - (wall->GetSurface()->EvalPoint(at) - centre).Dot(outOfWall);
}

ZavPersistentBody* ZavKeepTopUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  const double resolution = infra.GetFactory()->GetResolution();
  std::vector<std::pair<ZavFace*, double>> ways;
  for (const Stamp* stamp : GetKeptStamps()) {
    ZavListPtrZavFace draft;
    stamp->GetDraft()->GetFaces(draft);
    for (const auto& [rim, faces] : stamp->GetRims())
      for (ZavFace* wall : GetFacesNow(faces.Intersection(draft), body)) {
        const double way = GetWayOfWall(*stamp, rim, wall, *body->GetBody());
        // A wall face may be reached from several rims but can move just once. Ways that agree
        // within the resolution are taken as one; others end the run with an error.
        const auto known = std::find_if(ways.begin(), ways.end(), [&](const auto& each) { return each.first == wall; });
        if (known == ways.end()) {
          ways.push_back({wall, way});
          continue;
        }
        if (std::abs(known->second - way) < resolution) continue;
        infra.SetLastError("TopOpInKeepTopBehavior_ERR_8930", ZavListPtrZavCell(draft));  // both ends cannot stay
        return nullptr;
      }
  }
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavThick thick(infra.GetFactory(), &data, body->GetBody());
  bool any = false;
  // Ways below a tenth of the resolution count as none. If no wall has to move, the thick operator
  // is not run and the body is returned as it came.
  for (const auto& [wall, way] : ways)
    if (std::abs(way) > resolution / 10) thick.Append({wall}, way), any = true;
  return any ? infra.RunTopOperator(&thick, {body}, context) : body;
}
