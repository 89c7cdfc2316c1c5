#include "ZavBoneFollowerPersistentFaceStructure.h"

#include <algorithm>

#include "ZavMathStream.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavRiloBoneFollower.h"

ZavBoneFollowerPersistentFaceStructure::ZavBoneFollowerPersistentFaceStructure() = default;
ZavBoneFollowerPersistentFaceStructure::~ZavBoneFollowerPersistentFaceStructure() = default;

void ZavBoneFollowerPersistentFaceStructure::AddContextualFeatureFollower(
    std::unique_ptr<ZavRiloContextualFeatureFollower> follower) {
  if (follower) _Followers.push_back(std::move(follower));
}

void ZavBoneFollowerPersistentFaceStructure::GetListOfContextualFollower(
    ZavListPtrZavRiloContextualFeatureFollower& followers) const {
  for (const auto& each : _Followers) followers.Append(each.get());
}

void ZavBoneFollowerPersistentFaceStructure::GetListOfContextualFollower(
    int numOperatorId, ZavListPtrZavRiloContextualFeatureFollower& followers) const {
  for (const auto& each : _Followers)
    if (each->GetNumOperatorIdForFollowers() == numOperatorId) followers.Append(each.get());
}

void ZavBoneFollowerPersistentFaceStructure::CleanFollowersForOperator(int numOperatorId) {
  std::erase_if(_Followers, [&](const auto& each) { return each->GetNumOperatorIdForFollowers() == numOperatorId; });
}

void ZavBoneFollowerPersistentFaceStructure::CleanFollowerList(
    const ZavListPtrZavRiloContextualFeatureFollower& followers) {
  std::erase_if(_Followers, [&](const auto& each) { return followers.Contains(each.get()); });
}

std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> ZavBoneFollowerPersistentFaceStructure::TakeFollowers(
    const ZavListPtrZavRiloContextualFeatureFollower& followers) {
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> taken;
  for (auto& each : _Followers)
    if (followers.Contains(each.get())) taken.push_back(std::move(each));
  std::erase(_Followers, nullptr);
  return taken;
}

ZavPersistentBody* ZavBoneFollowerPersistentFaceStructure::GetInitialBodyWithAllFeaturesForOperator(
    int numOperatorId) const {
  for (const auto& each : _Followers)
    if (each->GetNumOperatorIdForFollowers() == numOperatorId)
      return each->GetInitialPersistentBodyWithContextualFeature();
  return nullptr;
}

void ZavBoneFollowerPersistentFaceStructure::Stream(ZavMathStream& stream, int numOperatorId) const {
  ZavListPtrZavRiloContextualFeatureFollower followers;
  GetListOfContextualFollower(numOperatorId, followers);
  std::vector<const ZavRiloBoneFollower*> ribbons;
  for (ZavRiloContextualFeatureFollower* each : followers)
    if (const ZavRiloBoneFollower* ribbon = each->GetAsBoneFollower()) ribbons.push_back(ribbon);
  stream.WriteLong(static_cast<std::int32_t>(ribbons.size()), "NbFollowers");
  for (const ZavRiloBoneFollower* ribbon : ribbons) ribbon->Stream(stream);
}

std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> ZavBoneFollowerPersistentFaceStructure::ReadFollowers(
    ZavMathStream& stream, const ZavGeoFactory& factory, ZavPersistentCellInfra& infra) {
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  for (int left = stream.ReadCount("NbFollowers"); left > 0; --left)
    followers.push_back(ZavRiloBoneFollower::CreateFromStream(stream, factory, infra));
  return followers;
}

void ZavBoneFollowerPersistentFaceStructure::CleanNoMultiRunDatas() {
  _Sensitive.clear();
  _LimitingBodies.RemoveAll();
  _JointVertices.RemoveAll(), _JointEdges.RemoveAll();
  _FollowedCells.RemoveAll();
  _StoppedOnJoint = false;
}

void ZavBoneFollowerPersistentFaceStructure::RemovePersistentCell(const ZavPersistentCell* cell) {
  _FollowedCells.Remove(cell);
  for (const auto& each : _Followers) each->RemovePersistentCell(cell);
}

void ZavBoneFollowerPersistentFaceStructure::SetSensitiveDeclarativeManifolds(
    const ZavListPtrZavDeclarativeManifold& features, ZavPersistentBody* body) {
  std::erase_if(_Sensitive, [&](const Sensitive& each) { return each.body == body; });
  for (ZavDeclarativeManifold* feature : features) _Sensitive.push_back({feature, body});
}

void ZavBoneFollowerPersistentFaceStructure::GetSensitiveDeclarativeManifolds(
    ZavListPtrZavDeclarativeManifold& features) const {
  for (const Sensitive& each : _Sensitive) features.AppendIfAbsent(each.feature);
}

void ZavBoneFollowerPersistentFaceStructure::SetConstraintsForJointsShapeRecovery(const ZavListPtrZavCell& vertices,
                                                                                  const ZavListPtrZavCell& edges) {
  _JointVertices = vertices, _JointEdges = edges;
}

void ZavBoneFollowerPersistentFaceStructure::GetConstraintsForJointsShapeRecovery(ZavListPtrZavCell& vertices,
                                                                                  ZavListPtrZavCell& edges) const {
  vertices = _JointVertices, edges = _JointEdges;
}

void ZavBoneFollowerPersistentFaceStructure::CreateRibbonsReorderTracker(ZavSoftwareConfiguration* configuration) {
  _Tracker = std::make_unique<ZavRibbonsReorderTracker>(configuration);
}

void ZavBoneFollowerPersistentFaceStructure::DeleteRibbonsReorderTracker() {
  _Tracker.reset();
}
