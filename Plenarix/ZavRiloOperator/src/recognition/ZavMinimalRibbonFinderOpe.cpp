#include "ZavMinimalRibbonFinderOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

using Features = ZavListPtrZavDeclarativeManifold;

namespace {

constexpr int BackOfWall = 2;  // kind of a fillet

Features GetSupportingBones(const ZavBoneFillet& bone) {
  ZavListPtrZavCellManifold first, second;
  bone.GetSupports(first, second);
  first.Append(second);
  Features bones;
  for (const ZavCellManifold* support : first)
    if (ZavDeclarativeManifold* feature = support->GetDeclarativeManifold(); feature && feature->GetAsBoneFillet())
      bones.AppendIfAbsent(feature);
  return bones;
}

bool ShareVertex(const ZavDeclarativeManifold& a, const ZavDeclarativeManifold& b) {
  ZavListPtrZavFace facesOfA, facesOfB;
  ZavListPtrZavVertex common;
  a.GetFaces(facesOfA);
  b.GetFaces(facesOfB);
  ZavRiloShapeUtilities::GetCommonVertices(facesOfA, facesOfB, common);
  return !common.IsEmpty();
}

// Its ribbons were built in one go, and so come off in one go.
bool IsMadeAtOnce(const ZavJointFillet& joint, const ZavListPtrZavBoneFillet& bones) {
  constexpr int Most = 3;
  if (bones.IsEmpty() || bones.Size() > Most || bones.Contains(nullptr)) return false;
  const short convexity = bones[1]->GetDefinition().convexity;
  for (const ZavBoneFillet* bone : bones)
    if (bone->GetKind() == BackOfWall || convexity == 0 || bone->GetDefinition().convexity != convexity) return false;
  ZavListPtrZavCellManifold adjacent;
  std::vector<int> order;
  joint.GetAdjacentBones(adjacent, order);
  const bool sameStep = std::adjacent_find(order.begin(), order.end(), std::not_equal_to<>()) == order.end();
  return sameStep || std::none_of(bones.begin(), bones.end(), [&](const ZavBoneFillet* bone) {
           const Features supporting = GetSupportingBones(*bone);
           return std::any_of(supporting.begin(), supporting.end(),
                              [&](const auto* support) { return ShareVertex(*support, joint); });
         });
}

// Where it has no corner, a ribbon must end: on something that it does not run smoothly into.
bool EndsFreely(const ZavLiveBody& live, const ZavBoneFillet& bone) {
  ZavListPtrZavCellManifold beyond;
  ZavRiloBoneUtilities::GetRelimitingCellManifolds(&live, &bone, beyond);
  ZavListPtrZavFace own;
  bone.GetFaces(own);
  return std::none_of(beyond.begin(), beyond.end(), [&](const ZavCellManifold* manifold) {
    ZavListPtrZavFace faces;
    manifold->GetFaces(faces);
    const ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
    return feature && feature->IsATypeOf(ZavTypeId_BoneFillet) &&
           ZavRiloShapeUtilities::GetFrontierContinuity(own, faces, live.GetBody()) == 2;
  });
}

bool IsPlainRibbon(const ZavBoneFillet& bone) {
  ZavListPtrZavEdge first, second;
  ZavRiloBoneUtilities::GetBoneTracks(&bone, first, second);
  return !first.IsEmpty() && !second.IsEmpty() && ZavRiloShapeUtilities::AreAllEdgesConnected(first) &&
         ZavRiloShapeUtilities::AreAllEdgesConnected(second);
}

}  // namespace

const ZavString* ZavMinimalRibbonFinderOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavMinimalRibbonFinderOpe;
}

int ZavMinimalRibbonFinderOpe::RunOperator() {
  _Found.RemoveAll();
  return _Body->GetLiveBody() ? ZavRecordedBodyOperator::RunOperator() : 1;
}

ZavBody* ZavMinimalRibbonFinderOpe::Compute() {
  const ZavLiveBody& live = *_Body->GetLiveBody();
  ZavListPtrZavJointFillet joints, accepted;
  ZavListPtrZavBoneFillet candidates, given;
  ZavRiloFilletUtilities::GetJointFillets(_Fillets, joints);
  ZavRiloFilletUtilities::GetBoneFillets(_Fillets, given);
  for (ZavJointFillet* joint : joints) {
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBones(joint, &live, bones);
    if (!IsMadeAtOnce(*joint, bones)) continue;
    accepted.Append(joint);
    candidates.AppendIfAbsent(bones.Intersection(given));
  }
  const auto jointsOf = [&](const ZavBoneFillet* bone, ZavListPtrZavJointFillet(&ends)[2]) {
    ZavRiloFilletUtilities::GetJoints(bone, &live, ends[0], ends[1]);
  };
  for (ZavBoneFillet* bone : given) {
    ZavListPtrZavJointFillet ends[2];
    jointsOf(bone, ends);
    if (ends[0].IsEmpty() && ends[1].IsEmpty() && bone->GetDefinition().convexity != 0) candidates.AppendIfAbsent(bone);
  }
  for (ZavBoneFillet* bone : candidates) {
    ZavListPtrZavJointFillet ends[2];
    jointsOf(bone, ends);
    const bool isClear = std::all_of(std::begin(ends), std::end(ends), [&](const ZavListPtrZavJointFillet& end) {
      return end.Size() <= 1 && end.Difference(accepted).IsEmpty();
    });
    const bool hasFreeEnd = ends[0].IsEmpty() || ends[1].IsEmpty();
    if (!isClear || !IsPlainRibbon(*bone) || (hasFreeEnd && !EndsFreely(live, *bone))) continue;
    _Found.AppendIfAbsent(bone);
    for (const ZavListPtrZavJointFillet& end : ends) _Found.AppendIfAbsent(Features(end));
  }
  return nullptr;
}

std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavCreateMinimalRibbonFinderOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body,
                                                                           const Features& fillets) {
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavMinimalRibbonFinderOpe>(factory, data, body, fillets);
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

struct Inputs {
  static constexpr short Newest = 1;
  Features fillets;
  void Exchange(ZavOperatorRecord& record) { record.Objects(fillets); }
};

}  // namespace

void ZavMinimalRibbonFinderOpe::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Fillets});
}

void ZavMinimalRibbonFinderOpe::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  output << "\n-----------------------------------------------\n"
         << "              MinimalRibbonFinder              \n"
         << "-----------------------------------------------\n"
         << "SET MyBody   tag" << _Body->GetTag() << "\n\nBEGIN MINIMAL_RIBBON_FINDER\n  INITBODY     MyBody\n\n";
  if (!_Fillets.IsEmpty()) {
    output << "  # _ListOfInputDM.Size() = " << _Fillets.Size() << "\n";
    ZavDumpTags(output, "  SET INPUT_DM  tag", _Fillets);
    output << "\n";
  }
  output << "  COMPUTE      0\nEND MINIMAL_RIBBON_FINDER\n\n";
}

void ZavMinimalRibbons::Dump(ZavHoxOutput& output) const {
  output << "\nLIST OF MINIMAL RIBBONS\n-----------------------\n\n"
         << "  # Nb DeclarativeManifolds = " << ribbons.Size() << "\n";
  ZavDumpTags(output, "  SET SELECTED_DM   tag", ribbons);
}

bool ZavMinimalRibbons::Matches(const ZavMinimalRibbons& recorded, ZavHoxOutput& output) const {
  if (ribbons.IsSameSet(recorded.ribbons)) return true;
  output << "\nZavMinimalRibbonFinderImpl::ValidateOutput() MISMATCH - MINIMAL RIBBON DM\n";
  for (const ZavDeclarativeManifold* missing : recorded.ribbons.Difference(ribbons))
    output << "- DM_" << missing->GetTag() << " does not belong to the list of minimal ribbons\n";
  for (const ZavDeclarativeManifold* added : ribbons.Difference(recorded.ribbons))
    output << "+ DM_" << added->GetTag() << " does not belong to the list of expected minimal ribbons\n";
  output << "\n";
  return false;
}

std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavLoadZavMinimalRibbonFinderOpe(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<ZavMinimalRibbonFinderOpe, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    return ZavCreateMinimalRibbonFinderOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.fillets);
  });
}
ZAV_REPLAY_LOADER(ZavMinimalRibbonFinderOpe)
