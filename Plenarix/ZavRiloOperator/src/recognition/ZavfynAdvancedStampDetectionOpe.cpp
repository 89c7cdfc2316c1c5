#include "ZavfynAdvancedStampDetectionOpe.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeUtilities.h"

using Utilities = ZavRiloShapeUtilities;

class ZavfynAdvancedStampDetectionImpl : public ZavRiloShapeExtTopOperator {
 public:
  ZavfynAdvancedStampDetectionImpl(ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration,
                                   const ZavListPtrZavCellManifold& manifolds)
      : ZavRiloShapeExtTopOperator(factory, ZavListPtrZavBody{body}, configuration), _Manifolds(manifolds) {}
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynAdvancedStampDetection; }
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>&) override {}

  int RunPersistentOperator() override {
    top.reset(), bottom.reset();
    _Body = GetInputBodyWithCheck();
    _Live = _Body->GetLiveBody();
    if (!_Live) return 0;
    for (const ZavCellManifold* manifold : _Manifolds) {
      ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
      if (!feature || DetectOn(*feature)) continue;
      top.reset(), bottom.reset();
      break;
    }
    return 0;
  }

  std::optional<ZavfynAdvancedStampData> top, bottom;

 private:
  // False when it is in doubt which stamp it is.
  bool DetectOn(ZavDeclarativeManifold& feature) {
    if (ZavBoneFillet* fillet = feature.GetAsBoneFillet()) return Analyse(*fillet);
    ZavListPtrZavBoneFillet candidates = CandidatesOn(feature.GetCellManifolds());
    if (const ZavDraftManifold* draft = feature.GetAsDraftManifold()) KeepFlattest(*draft, candidates);
    for (ZavBoneFillet* fillet : candidates) {
      if (!Analyse(*fillet)) return false;
      if (top && bottom) break;
    }
    return true;
  }

  // Fillets that rest on the manifolds and end in no corner.
  ZavListPtrZavBoneFillet CandidatesOn(const ZavListPtrZavCellManifold& manifolds) const {
    ZavListPtrZavDeclarativeManifold resting;
    Utilities::GetDependencies(manifolds, _Live, resting);
    ZavListPtrZavBoneFillet fillets, cornered;
    ZavListPtr<ZavJointFillet> joints;
    ZavRiloFilletUtilities::GetBoneFillets(resting, fillets);
    ZavRiloFilletUtilities::GetJointFillets(resting, joints);
    for (const ZavJointFillet* joint : joints) ZavRiloFilletUtilities::GetBones(joint, _Live, cornered);
    fillets.Remove(cornered);
    return fillets;
  }

  // Of the fillets around a wall, those whose contact with it runs most nearly across the pulling direction.
  static void KeepFlattest(const ZavDraftManifold& draft, ZavListPtrZavBoneFillet& fillets) {
    constexpr double Tolerance = 0.5;
    std::vector<std::pair<double, ZavBoneFillet*>> steepness;
    for (ZavBoneFillet* fillet : fillets) {
      ZavListPtrZavFace wall, round;
      draft.GetFaces(wall);
      fillet->GetFaces(round);
      ZavListPtrZavEdge contact;
      ZavListPtrZavVertex ends;
      Utilities::GetCommonEdges(wall, round, contact);
      Utilities::GetExtremities(contact, ends);
      double along = 0;  // a closed rim lies across
      if (ends.Size() == 2) {
        const ZavMathVector chord = ends[2]->GetPoint() - ends[1]->GetPoint();
        along = std::abs(chord.Normalized() * draft.GetPullingDirection());
      }
      steepness.emplace_back(along, fillet);
    }
    std::stable_sort(steepness.begin(), steepness.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    fillets.RemoveAll();
    for (const auto& [along, fillet] : steepness)
      if (along <= steepness.front().first + Tolerance) fillets.Append(fillet);
  }

  // The wall that a fillet rounds, when one of its sides is nothing but a draft and the other one is plain.
  static ZavDraftManifold* WallOf(const ZavListPtrZavCellManifold& side, const ZavListPtrZavCellManifold& other) {
    ZavListPtrZavDeclarativeManifold features, resting;
    for (const ZavCellManifold* manifold : side)
      if (manifold->GetDeclarativeManifold()) features.AppendIfAbsent(manifold->GetDeclarativeManifold());
    Utilities::GetContManifolds(other, resting);
    return features.Size() == 1 && resting.IsEmpty() && !other.IsEmpty() ? features[1]->GetAsDraftManifold() : nullptr;
  }

  bool Analyse(ZavBoneFillet& fillet) {
    constexpr int ReplacesAFace = 2;
    if (!fillet.IsConstant() || fillet.GetDefinition().radiusType != 0 || fillet.GetKind() == ReplacesAFace)
      return true;
    ZavListPtrZavCellManifold first, second;
    fillet.GetSupports(first, second);
    ZavDraftManifold* draft = WallOf(first, second);
    const ZavListPtrZavCellManifold support = draft ? second : first;
    if (!draft) draft = WallOf(second, first);
    if (!draft) return true;

    ZavListPtrZavFace round, wall, plain, topFaces;
    fillet.GetFaces(round);
    draft->GetFaces(wall);
    for (const ZavCellManifold* manifold : support) manifold->GetFaces(plain);
    ZavListPtrZavEdge rim;
    Utilities::GetCommonEdges(round, plain, rim);
    if (rim.IsEmpty()) return false;
    if (Utilities::IsFreeBorderFaces(wall, _Body)) return true;

    std::optional<ZavfynAdvancedStampData>& end = IsAbove(round, wall, *draft) ? top : bottom;
    const std::optional<ZavfynAdvancedStampData>& otherEnd = &end == &top ? bottom : top;
    if (end) return end->GetFillet() == &fillet && end->GetDraft() == draft;
    if (otherEnd && otherEnd->GetDraft() != draft) return false;
    std::vector<ZavfynAdvancedStampData::Rim> rims;
    for (ZavEdge* edge : rim) {
      ZavListPtrZavFace around;
      _Body->GetBnddFaces(edge, around);
      ZavListPtrZavFace along = around.Intersection(round), walls;
      Utilities::GetConnectedFaces(along, _Body, walls);
      along.AppendIfAbsent(walls.Intersection(wall));
      rims.push_back({edge, along});
      topFaces.AppendIfAbsent(around.Intersection(plain));
    }
    end.emplace(_Live, &fillet, draft, topFaces, std::move(rims));
    return true;
  }

  bool IsAbove(const ZavListPtrZavFace& round, const ZavListPtrZavFace& wall, const ZavDraftManifold& draft) const {
    ZavMathVector normal;
    ZavMathPoint high, low;
    Utilities::EvalAverageNormal(round, _Body, normal, high);
    Utilities::EvalAverageNormal(wall, _Body, normal, low);
    return (high - low) * draft.GetPullingDirection() >= -GetFactory()->GetTolerance()->GetResolution();
  }

  ZavListPtrZavCellManifold _Manifolds;
  const ZavBody* _Body = nullptr;
  ZavLiveBody* _Live = nullptr;
};

ZavfynAdvancedStampDetectionOpe::ZavfynAdvancedStampDetectionOpe(
    ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavfynAdvancedStampDetectionImpl> implementation)
    : ZavRiloShapeOperator(factory, data, std::move(implementation)) {}

ZavfynAdvancedStampDetectionImpl& ZavfynAdvancedStampDetectionOpe::Implementation() const {
  return static_cast<ZavfynAdvancedStampDetectionImpl&>(*GetLiveImplementation());
}

static std::unique_ptr<ZavfynAdvancedStampData> CopyOf(const std::optional<ZavfynAdvancedStampData>& data) {
  return data ? std::make_unique<ZavfynAdvancedStampData>(*data) : nullptr;
}

bool ZavfynAdvancedStampDetectionOpe::IsOnTopAdvancedStamp() const {
  return Implementation().top.has_value();
}
bool ZavfynAdvancedStampDetectionOpe::IsOnBottomAdvancedStamp() const {
  return Implementation().bottom.has_value();
}
std::unique_ptr<ZavfynAdvancedStampData> ZavfynAdvancedStampDetectionOpe::GetTopAdvancedStampData() const {
  return CopyOf(Implementation().top);
}
std::unique_ptr<ZavfynAdvancedStampData> ZavfynAdvancedStampDetectionOpe::GetBottomAdvancedStampData() const {
  return CopyOf(Implementation().bottom);
}

std::unique_ptr<ZavfynAdvancedStampDetectionOpe> ZavCreateZavfynAdvancedStampDetectionOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body, const ZavListPtrZavCellManifold& manifolds) {
  if (!factory || !body) ZAV_THROW(InvalidInternalData);
  return std::make_unique<ZavfynAdvancedStampDetectionOpe>(
      factory, data,
      std::make_unique<ZavfynAdvancedStampDetectionImpl>(factory, body, data.GetSoftwareConfiguration(), manifolds));
}
