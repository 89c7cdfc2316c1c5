#include "ZavMinimalRibbonFinderOpe.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

class ZavMinimalRibbonFinderImpl : public ZavExtTopOperator {
 public:
  ZavMinimalRibbonFinderImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                             const ZavListPtrZavDeclarativeManifold& fillets)
      : ZavExtTopOperator(factory, configuration), _Body(body), _Fillets(fillets) {}

  static const ZavString Identifier;
  const ZavString* GetOperatorId() const override { return &Identifier; }

  int RunOperator() override {
    _Live = _Body->GetLiveBody();
    if (!_Live) return 1;
    minimal.RemoveAll();
    ZavListPtrZavJointFillet corners;
    for (ZavBoneFillet* bone : GetCandidates(corners)) {
      ZavListPtrZavJointFillet ends[2];
      ZavRiloFilletUtilities::GetJoints(bone, _Live, ends[0], ends[1]);
      const auto isReady = [&](const ZavListPtrZavJointFillet& end) {
        return end.IsEmpty() || (end.Size() == 1 && corners.Contains(end[1]));
      };
      if (!isReady(ends[0]) || !isReady(ends[1]) || !IsPlainRibbon(bone)) continue;
      if ((ends[0].IsEmpty() || ends[1].IsEmpty()) && RunsOnAtAnEnd(bone)) continue;
      minimal.AppendIfAbsent(bone);
      for (const ZavListPtrZavJointFillet& end : ends)
        for (ZavJointFillet* corner : end) minimal.AppendIfAbsent(corner);
    }
    return 0;
  }

  ZavListPtrZavDeclarativeManifold minimal;

 private:
  static constexpr int Tritangent = 2;

  ZavListPtrZavBoneFillet GetCandidates(ZavListPtrZavJointFillet& corners) const {
    ZavListPtrZavJointFillet joints;
    ZavListPtrZavBoneFillet bones, candidates;
    ZavRiloFilletUtilities::GetJointFillets(_Fillets, joints);
    ZavRiloFilletUtilities::GetBoneFillets(_Fillets, bones);
    for (ZavJointFillet* joint : joints) {
      ZavListPtrZavBoneFillet own;
      ZavRiloFilletUtilities::GetBones(joint, _Live, own);
      if (!IsCornerOfEquals(joint, own)) continue;
      corners.Append(joint);
      candidates.AppendIfAbsent(own.Intersection(bones));
    }
    for (ZavBoneFillet* bone : bones) {
      ZavListPtrZavJointFillet joint;
      bone->GetJoints(_Live, joint);
      if (joint.IsEmpty() && bone->GetKind() != Tritangent && ConvexityOf(bone) != 0) candidates.AppendIfAbsent(bone);
    }
    return candidates;
  }

  short ConvexityOf(const ZavBoneFillet* bone) const {
    return ZavRiloFilletUtilities::GetFilletBoneConvexity(bone, _Body);
  }

  // Up to three ribbons that round their edges alike, none of which was built over another one at the corner.
  bool IsCornerOfEquals(const ZavJointFillet* joint, const ZavListPtrZavBoneFillet& bones) const {
    if (bones.IsEmpty() || bones.Size() > 3 || ConvexityOf(bones[1]) == 0) return false;
    for (const ZavBoneFillet* bone : bones)
      if (bone->GetKind() == Tritangent || ConvexityOf(bone) != ConvexityOf(bones[1])) return false;
    ZavListPtrZavCellManifold ordered;
    std::vector<int> levels;
    joint->GetAdjacentBones(ordered, levels);
    const auto [lowest, highest] = std::minmax_element(levels.begin(), levels.end());
    if (levels.empty() || *lowest == *highest) return true;
    return std::none_of(bones.begin(), bones.end(), [&](const auto* bone) { return RestsOnAnotherAt(bone, joint); });
  }

  bool RestsOnAnotherAt(const ZavBoneFillet* bone, const ZavJointFillet* joint) const {
    ZavListPtrZavFace corner;
    joint->GetFaces(corner);
    ZavListPtrZavCellManifold supports, others;
    bone->GetSupports(supports, others);
    supports.Append(others);
    return std::any_of(supports.begin(), supports.end(), [&](const ZavCellManifold* support) {
      ZavListPtrZavFace faces;
      ZavListPtrZavVertex common;
      support->GetFaces(faces);
      ZavRiloShapeUtilities::GetCommonVertices(faces, corner, common);
      ZavDeclarativeManifold* feature = support->GetDeclarativeManifold();
      return feature && feature->GetAsBoneFillet() && !common.IsEmpty();
    });
  }

  static bool IsPlainRibbon(const ZavBoneFillet* bone) {
    ZavListPtrZavEdge tracks[2];
    ZavRiloBoneUtilities::GetBoneTracks(bone, tracks[0], tracks[1]);
    return std::all_of(std::begin(tracks), std::end(tracks), [](const ZavListPtrZavEdge& track) {
      return !track.IsEmpty() && ZavRiloShapeUtilities::AreAllEdgesConnected(track);
    });
  }

  // Another feature continues it smoothly across the whole of a free end.
  bool RunsOnAtAnEnd(const ZavBoneFillet* bone) const {
    std::vector<ZavListPtrZavEdge> ends;
    ZavRiloBoneUtilities::GetBoneEnds(bone, ends);
    return std::any_of(ends.begin(), ends.end(), [&](const ZavListPtrZavEdge& end) {
      return std::all_of(end.begin(), end.end(), [&](const ZavEdge* edge) {
        ZavListPtrZavFace sides;
        _Body->GetBnddFaces(edge, sides);
        return TopologicalBasic::GetGlobalSharpness(edge, _Body).IsSmooth() &&
               std::any_of(sides.begin(), sides.end(), [&](const ZavFace* side) {
                 const ZavDeclarativeManifold* feature = _Live->GetDeclarativeManifold(side);
                 return feature && feature != bone && feature->IsContextual() && !ZavCast<ZavJointFillet>(feature);
               });
      });
    });
  }

  ZavBody* _Body;
  ZavListPtrZavDeclarativeManifold _Fillets;
  const ZavLiveBody* _Live = nullptr;
};

const ZavString ZavMinimalRibbonFinderImpl::Identifier = "ZavMinimalRibbonFinderOpe";

ZavMinimalRibbonFinderOpe::ZavMinimalRibbonFinderOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                     std::unique_ptr<ZavMinimalRibbonFinderImpl> implementation)
    : ZavTopOperator(factory, data, std::move(implementation)) {}

void ZavMinimalRibbonFinderOpe::GetListOfMinimalRibbonDM(ZavListPtrZavDeclarativeManifold& ribbons) const {
  ribbons = static_cast<const ZavMinimalRibbonFinderImpl&>(*RequireExtensible()).minimal;
}

const ZavString* ZavMinimalRibbonFinderOpe::GetDefaultOperatorId() {
  return &ZavMinimalRibbonFinderImpl::Identifier;
}

std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavCreateMinimalRibbonFinderOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& fillets) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavMinimalRibbonFinderOpe>(
      factory, *data,
      std::make_unique<ZavMinimalRibbonFinderImpl>(factory, data->GetSoftwareConfiguration(), body, fillets));
}
