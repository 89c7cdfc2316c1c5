/*
 * Picks from given fillets the ribbons that can come off, together with the corners at their ends.
 * Compute first accepts corners whose ribbons were made at once, gathers candidates from these and
 * from ribbons without corners, and then tests the ends and the shape of each candidate. What
 * passes goes into _Found. With the complete option, Completion then reads that list and adds
 * corners at the ends of walls, so it must run after the main selection. The rest records the
 * input, prints, and compares a result with a recorded one.
 */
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
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

using Features = ZavListPtrZavDeclarativeManifold;

namespace {

constexpr int BackOfWall = 2;  // kind of a fillet

// Asked at every run.
struct Options {
  // Lets corners with one or two bones through as well as those with three, and takes equal steps
  // as enough proof that they were made at once.
  const bool robust = ZavGetEnvInteger("ZavMinimalRibbonFinder_Robustness") != 0;
  // Admits the back of a wall as a candidate when nothing given rests on it, and turns on
  // Completion.
  const bool complete = ZavGetEnvInteger("ZavMinimalRibbonFinder_CompleteMinimalRibbons") != 0;
};

// The supports of both sides are merged, and a bone that carries several of them is listed once.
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
bool IsMadeAtOnce(const ZavJointFillet& joint, const ZavListPtrZavBoneFillet& bones, bool robust) {
  constexpr int Most = 3;
  // Without robust exactly 3 bones are needed, with it 1 to 3. This also makes sure that there is
  // a first bone to read below.
  if (bones.Size() < (robust ? 1 : Most) || bones.Size() > Most || bones.Contains(nullptr)) return false;
  const short convexity = bones[1]->GetDefinition().convexity;
  for (const ZavBoneFillet* bone : bones)
    if (bone->GetKind() == BackOfWall || convexity == 0 || bone->GetDefinition().convexity != convexity) return false;
  ZavListPtrZavCellManifold adjacent;
  std::vector<int> order;
  joint.GetAdjacentBones(adjacent, order);
  // True when all steps are equal: 4, 4, 4 gives no unequal neighbours, while 4, 4, 5 stops at the
  // last pair.
  const bool sameStep = std::adjacent_find(order.begin(), order.end(), std::not_equal_to<>()) == order.end();
  // Without that shortcut, no bone may rest on another bone that reaches the corner itself, which
  // is tested by a shared vertex.
  return (robust && sameStep) || std::none_of(bones.begin(), bones.end(), [&](const ZavBoneFillet* bone) {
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
  // Only another bone fillet can stand in the way. A plain face beyond lets the ribbon end even
  // where it runs on smoothly, and so does having nothing beyond.
  return std::none_of(beyond.begin(), beyond.end(), [&](const ZavCellManifold* manifold) {
    ZavListPtrZavFace faces;
    manifold->GetFaces(faces);
    const ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
    return feature && feature->IsATypeOf(ZavTypeId_BoneFillet) &&
           ZavRiloShapeUtilities::GetFrontierContinuity(own, faces, live.GetBody()) == 2;
  });
}

enum class Shape { Other, PlainButForSteps, Plain };

// A plain ribbon runs smoothly into both of its sides. Where it ends on a sharp edge, it lies over a step.
Shape ShapeOf(const ZavBody& body, const ZavBoneFillet& bone, bool allowsSteps) {
  ZavListPtrZavEdge tracks[2];
  ZavListPtrZavFace faces;
  ZavRiloBoneUtilities::GetBoneTracks(&bone, tracks[0], tracks[1]);
  // Both sides need a track in one connected piece; a missing or broken one rules the ribbon out
  // before any face is looked at.
  for (const ZavListPtrZavEdge& track : tracks)
    if (track.IsEmpty() || !ZavRiloShapeUtilities::AreAllEdgesConnected(track)) return Shape::Other;
  bone.GetFaces(faces);
  int nbPlain = 0;
  for (ZavFace* face : faces) {
    ZavListPtrZavEdge border;
    ZavRiloShapeUtilities::GetBorders({face}, border);
    const auto isSharp = [&](const ZavEdge* edge) {
      return ZavRiloShapeUtilities::GetEdgeContinuity(edge, &body) == 1;
    };
    // Counts sides, not edges: several sharp edges of a face along the same track make one step,
    // so the count is 0, 1 or 2.
    const auto nbSteps = std::count_if(std::begin(tracks), std::end(tracks), [&](const ZavListPtrZavEdge& track) {
      const ZavListPtrZavEdge along = track.Intersection(border);
      return std::any_of(along.begin(), along.end(), isSharp);
    });
    if (nbSteps == 0) ++nbPlain;
    // A face that is sharp on both sides is refused even when steps are allowed.
    if (nbSteps > (allowsSteps ? 1 : 0)) return Shape::Other;
  }
  // Of three faces with one over a step, two are plain, which gives PlainButForSteps. At least one
  // plain face is needed, so a ribbon that lies over steps all along is Other.
  return nbPlain == 0 ? Shape::Other : nbPlain == faces.Size() ? Shape::Plain : Shape::PlainButForSteps;
}

bool HasNone(const Features& features, const Features& of) {
  return features.Intersection(of).IsEmpty();
}

// Corners at the end of a wall: its round back, which follows the sides, and two ribbons that come off with the corner
// although other ones still rest on them.
class Completion {
 public:
  Completion(const ZavLiveBody& live, Features& found) : _Live(live), _Found(found) {}

  void Run(const ZavListPtrZavJointFillet& joints) {
    // Collected apart and merged after the loop, so that each corner is judged against the same
    // _Found and the order of the joints does not matter.
    Features added;
    for (ZavJointFillet* joint : joints)
      if (Features corner; !_Found.Contains(joint) && ComesOff(*joint, corner)) added.AppendIfAbsent(corner);
    _Found.AppendIfAbsent(added);
  }

 private:
  // Fills corner before the last tests are done, so its content counts only when this returns
  // true.
  bool ComesOff(ZavJointFillet& joint, Features& corner) const {
    ZavListPtrZavBoneFillet bones, ribbons;
    ZavRiloFilletUtilities::GetBones(&joint, &_Live, bones);
    if (bones.Size() != 3 || bones.Contains(nullptr) || !HasNone(_Found, Features(bones))) return false;
    for (ZavBoneFillet* bone : bones)
      if (bone->GetKind() != BackOfWall) ribbons.Append(bone);
    // Of three bones, two must be left once the backs are taken out, so exactly one is a back. The
    // two must also share a convexity other than 0.
    if (ribbons.Size() != 2 || ribbons[1]->GetDefinition().convexity == 0 ||
        ribbons[1]->GetDefinition().convexity != ribbons[2]->GetDefinition().convexity)
      return false;
    // The back serves to recognize the place but is not added itself.
    corner = {&joint, ribbons[1], ribbons[2]};
    ZavJointFillet* others[2];
    // Both far ends are looked up before either is judged, since the test below must know whether
    // the ribbons meet again at one corner.
    for (const int i : {0, 1})
      if (!FindOtherEnd(*ribbons[i + 1], joint, others[i])) return false;
    for (const int i : {0, 1}) {
      ZavBoneFillet &ribbon = *ribbons[i + 1], &partner = *ribbons[2 - i];
      // At a far corner the ribbon must be among the last ones built, and its partner may share
      // that step only if it ends there too. At a free end, nothing related to the ribbon may have
      // been found already.
      const bool isClear = others[i] ? IsLastAt(*others[i], ribbon, others[0] == others[1] ? &partner : nullptr)
                                     : HasNone(_Found, RelatedTo(ribbon));
      if (!isClear || ShapeOf(*_Live.GetBody(), ribbon, true) == Shape::Other) return false;
      if (others[i]) corner.AppendIfAbsent(others[i]);
    }
    return true;
  }

  // Null for a free end. False when it is not clear where the ribbon ends, or somebody has taken the corner there.
  bool FindOtherEnd(const ZavBoneFillet& ribbon, const ZavJointFillet& joint, ZavJointFillet*& other) const {
    ZavListPtrZavJointFillet ends[2];
    ZavRiloFilletUtilities::GetJoints(&ribbon, &_Live, ends[0], ends[1]);
    other = nullptr;
    for (const ZavListPtrZavJointFillet& end : ends) {
      // More than one corner at an end leaves open where the ribbon stops.
      if (end.Size() > 1) return false;
      if (!end.IsEmpty() && end[1] != &joint) other = end[1];
    }
    return !other || !_Found.Contains(other);
  }

  // Whether the ribbon was among the last ones that were built at a corner: alone, with its partner, or with all.
  static bool IsLastAt(const ZavJointFillet& joint, const ZavBoneFillet& ribbon, const ZavBoneFillet* partner) {
    ZavListPtrZavCellManifold bones;
    std::vector<int> order;
    joint.GetAdjacentBones(bones, order);
    // The steps are read by the position of their bone, so both lists must have the same length.
    // An empty one has no latest step.
    if (bones.IsEmpty() || bones.Size() != static_cast<int>(order.size())) return false;
    const int latest = *std::max_element(order.begin(), order.end());
    ZavListPtr<const ZavDeclarativeManifold> last;
    // The bones count from 1 and the steps from 0. Steps 3, 5, 5 leave the second and third bone
    // in last.
    for (int i = 1; i <= bones.Size(); ++i)
      if (order[i - 1] == latest) last.AppendIfAbsent(bones[i]->GetDeclarativeManifold());
    const bool isAll = std::all_of(order.begin(), order.end(), [&](int step) { return step == latest; });
    // With 3, 5, 5 a ribbon of step 5 passes only if the other one is its partner; with 3, 3, 5
    // the third passes alone, and with 4, 4, 4 each one does.
    return last.Contains(&ribbon) && (last.Size() == 1 || isAll || (partner && last.Contains(partner)));
  }

  Features RelatedTo(const ZavBoneFillet& ribbon) const {
    Features related;
    ZavRiloShapeUtilities::GetDependencies(ribbon.GetCellManifolds(), &_Live, related);
    return related;
  }

  const ZavLiveBody& _Live;
  // The list of the operator itself, read by the tests and changed only at the end of Run.
  Features& _Found;
};

}  // namespace

const ZavString* ZavMinimalRibbonFinderOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavMinimalRibbonFinderOpe;
}

int ZavMinimalRibbonFinderOpe::RunOperator() {
  _Found.RemoveAll();
  // Compute dereferences the live body without a check, so a body that has none must be turned
  // away here.
  return _Body->GetLiveBody() ? ZavRecordedBodyOperator::RunOperator() : 1;
}

ZavBody* ZavMinimalRibbonFinderOpe::Compute() {
  const Options options;
  const ZavLiveBody& live = *_Body->GetLiveBody();
  ZavListPtrZavJointFillet joints, accepted;
  ZavListPtrZavBoneFillet candidates, given;
  ZavRiloFilletUtilities::GetJointFillets(_Fillets, joints);
  ZavRiloFilletUtilities::GetBoneFillets(_Fillets, given);
  for (ZavJointFillet* joint : joints) {
    ZavListPtrZavBoneFillet bones;
    ZavRiloFilletUtilities::GetBones(joint, &live, bones);
    if (!IsMadeAtOnce(*joint, bones, options.robust)) continue;
    accepted.Append(joint);
    // A corner may bring bones that were not given; these count when the corner is judged but do
    // not become candidates.
    candidates.AppendIfAbsent(bones.Intersection(given));
  }
  const auto jointsOf = [&](const ZavBoneFillet* bone, ZavListPtrZavJointFillet(&ends)[2]) {
    ZavRiloFilletUtilities::GetJoints(bone, &live, ends[0], ends[1]);
  };
  // The back of a wall goes only when nothing else that is to go rests on it.
  const auto isAlone = [&](const ZavBoneFillet* bone) {
    Features resting;
    ZavRiloShapeUtilities::GetDependencies(bone->GetCellManifolds(), &live, resting);
    return HasNone(resting, _Fillets);
  };
  for (ZavBoneFillet* bone : given) {
    ZavListPtrZavJointFillet ends[2];
    jointsOf(bone, ends);
    // Ribbons with a corner at either end can only have come in by the loop above. These have
    // none, and need a convexity other than 0.
    if (ends[0].IsEmpty() && ends[1].IsEmpty() && bone->GetDefinition().convexity != 0 &&
        (bone->GetKind() != BackOfWall || (options.complete && isAlone(bone))))
      candidates.AppendIfAbsent(bone);
  }
  for (ZavBoneFillet* bone : candidates) {
    ZavListPtrZavJointFillet ends[2];
    jointsOf(bone, ends);
    // An end may have no corner or one accepted corner. A corner that was refused above holds back
    // every ribbon that ends there.
    const bool isClear = std::all_of(std::begin(ends), std::end(ends), [&](const ZavListPtrZavJointFillet& end) {
      return end.Size() <= 1 && end.Difference(accepted).IsEmpty();
    });
    const bool hasFreeEnd = ends[0].IsEmpty() || ends[1].IsEmpty();
    // Only Plain passes here, whatever the option; a ribbon over steps can still come in through
    // Completion.
    if (!isClear || ShapeOf(*_Body, *bone, options.complete) != Shape::Plain ||
        (hasFreeEnd && !EndsFreely(live, *bone)))
      continue;
    _Found.AppendIfAbsent(bone);
    // A corner goes in with the first of its ribbons that passes, even if the others fail.
    for (const ZavListPtrZavJointFillet& end : ends) _Found.AppendIfAbsent(Features(end));
  }
  // Gets all joints, not just the accepted ones, and may add ribbons and far corners that are not
  // among the given fillets.
  if (options.complete) Completion(live, _Found).Run(joints);
  ZavListPtrZavFace faces;
  // In other modes the list stays empty, so there are no faces to colour.
  if (_Mode == 1) ZavRiloShapeUtilities::GetFaces(_Found, faces);
  ZavfynUtilDebug::PutColorOnList(faces, 0, 15, 0);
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
  // Used for writing and loading alike, so both sides of a record keep the same layout.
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
  Dump(output, "LIST OF MINIMAL RIBBONS");
}
void ZavMinimalRibbons::DumpRecorded(ZavHoxOutput& output) const {
  Dump(output, "EXPECTED LIST OF MINIMAL RIBBONS");
}
void ZavMinimalRibbons::Dump(ZavHoxOutput& output, const std::string& title) const {
  output << "\n"
         << title << "\n"
         << std::string(title.size(), '-') << "\n\n"
         << "  # Nb DeclarativeManifolds = " << ribbons.Size() << "\n";
  ZavDumpTags(output, "  SET SELECTED_DM   tag", ribbons);
}

// Compares as sets, so order plays no part, and prints only on a mismatch. With 7 and 12 found
// where 7 and 9 are recorded, it lists 9 with a minus and 12 with a plus.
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
    auto op = ZavCreateMinimalRibbonFinderOpe(recorded.factory, &recorded.data, recorded.GetBody(), inputs.fillets);
    // Creation gives null when the factory, data or body is missing, so the mode is set only on a
    // real operator.
    if (op) op->SetHoxMode(1);
    return op;
  });
}
ZAV_REPLAY_LOADER(ZavMinimalRibbonFinderOpe)
