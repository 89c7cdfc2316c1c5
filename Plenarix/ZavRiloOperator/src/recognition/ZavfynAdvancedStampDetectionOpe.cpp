/*
 * Looks for the fillets that round the top and bottom end of a drafted wall towards a plain
 * neighbouring side, and keeps at most one per end. Compute clears the last result and lets a
 * StampSearch go through the input manifolds, which writes straight into the two optional ends in
 * _Found. Both ends must belong to the same draft, and the first doubtful fillet empties both. The
 * inputs therefore have to be set before Compute, and the getters, which give out copies, show the
 * state of the last run. The rest writes, reads, dumps and compares these ends and the input
 * manifolds for replay.
 */
#include "ZavfynAdvancedStampDetectionOpe.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynInputs.h"

using Utilities = ZavRiloShapeUtilities;

namespace {

// Works for a single run: it holds references to the caller's two ends and fills them as it goes,
// so it must not outlive them. What one manifold yields limits what later ones may add.
class StampSearch {
 public:
  StampSearch(const ZavBody& body, ZavAdvancedStampEnds& found)
      : _Body(&body), _Live(body.GetLiveBody()), top(found.top), bottom(found.bottom) {}

  // Manifolds without a feature are skipped. A doubt also discards what earlier manifolds had
  // found, and the later ones are not looked at, so the result is never half of an ambiguous one.
  void Run(const ZavListPtrZavCellManifold& manifolds) {
    for (const ZavCellManifold* manifold : manifolds) {
      ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
      if (!feature || DetectOn(*feature)) continue;
      top.reset(), bottom.reset();
      break;
    }
  }

 private:
  // False when it is in doubt which stamp it is.
  bool DetectOn(ZavDeclarativeManifold& feature) {
    // A fillet given as input is judged by itself; only for other features are the fillets that
    // depend on them gathered.
    if (ZavBoneFillet* fillet = feature.GetAsBoneFillet()) return Analyse(*fillet);
    ZavListPtrZavBoneFillet candidates = CandidatesOn(feature.GetCellManifolds());
    if (const ZavDraftManifold* draft = feature.GetAsDraftManifold()) KeepFlattest(*draft, candidates);
    for (ZavBoneFillet* fillet : candidates) {
      if (!Analyse(*fillet)) return false;
      // With both ends filled, the remaining candidates are not analysed, so they can no longer
      // raise a doubt.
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
    // Collects the bones that each joint fillet connects, so that they can be taken out of the
    // candidates in one step.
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
      // These lists count from 1. Any number of ends other than two leaves the value at 0, which
      // ranks the fillet among the flattest.
      if (ends.Size() == 2) {
        const ZavMathVector chord = ends[2]->GetPoint() - ends[1]->GetPoint();
        // The absolute value makes it irrelevant which end of the contact comes first.
        along = std::abs(chord.Normalized() * draft.GetPullingDirection());
      }
      steepness.emplace_back(along, fillet);
    }
    // Compares the steepness alone, and stable sorting keeps fillets of equal steepness in the
    // order in which they were found.
    std::stable_sort(steepness.begin(), steepness.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    fillets.RemoveAll();
    // The limit is relative to the flattest fillet: with 0, 0.4 and 0.8 it is 0.5, so the first
    // two stay and the third goes. Without fillets the body of the loop is not entered, so front()
    // is not called on an empty vector.
    for (const auto& [along, fillet] : steepness)
      if (along <= steepness.front().first + Tolerance) fillets.Append(fillet);
  }

  // The wall that a fillet rounds, when one of its sides is nothing but a draft and the other one is plain.
  static ZavDraftManifold* WallOf(const ZavListPtrZavCellManifold& side, const ZavListPtrZavCellManifold& other) {
    // Manifolds of the side that carry no feature are passed over, and several that belong to one
    // feature count once. The result is also null when that single feature is no draft.
    ZavListPtrZavDeclarativeManifold features, resting;
    for (const ZavCellManifold* manifold : side)
      if (manifold->GetDeclarativeManifold()) features.AppendIfAbsent(manifold->GetDeclarativeManifold());
    Utilities::GetContManifolds(other, resting);
    return features.Size() == 1 && resting.IsEmpty() && !other.IsEmpty() ? features[1]->GetAsDraftManifold() : nullptr;
  }

  // True means that the search may go on, whether the fillet was recorded or is simply of no
  // interest. False means a doubt, which makes Run drop everything.
  bool Analyse(ZavBoneFillet& fillet) {
    constexpr int ReplacesAFace = 2;
    if (!fillet.IsConstant() || fillet.GetDefinition().radiusType != 0 || fillet.GetKind() == ReplacesAFace)
      return true;
    ZavListPtrZavCellManifold first, second;
    fillet.GetSupports(first, second);
    ZavDraftManifold* draft = WallOf(first, second);
    // The plain side is the one opposite the wall. If the first side is not the wall, only the
    // second can still be, so the first is already taken as support before the second attempt.
    const ZavListPtrZavCellManifold support = draft ? second : first;
    if (!draft) draft = WallOf(second, first);
    if (!draft) return true;

    ZavListPtrZavFace round, wall, plain, topFaces;
    fillet.GetFaces(round);
    draft->GetFaces(wall);
    for (const ZavCellManifold* manifold : support) manifold->GetFaces(plain);
    ZavListPtrZavEdge rim;
    Utilities::GetCommonEdges(round, plain, rim);
    // Here the fillet has qualified by its supports but shares no edge with the plain side, so it
    // counts as a doubt and not as a fillet to skip.
    if (rim.IsEmpty()) return false;
    if (Utilities::IsFreeBorderFaces(wall, _Body)) return true;

    // Binds to the end itself, so that the emplace below fills the right one; the address then
    // tells which is the opposite end.
    std::optional<ZavfynAdvancedStampData>& end = IsAbove(round, wall, *draft) ? top : bottom;
    const std::optional<ZavfynAdvancedStampData>& otherEnd = &end == &top ? bottom : top;
    // Meeting the same fillet again, for instance through two input manifolds, is harmless. A
    // second fillet or another draft at an end already taken is a doubt.
    if (end) return end->GetFillet() == &fillet && end->GetDraft() == draft;
    if (otherEnd && otherEnd->GetDraft() != draft) return false;
    std::vector<ZavfynAdvancedStampData::Rim> rims;
    for (ZavEdge* edge : rim) {
      ZavListPtrZavFace around;
      _Body->GetBnddFaces(edge, around);
      ZavListPtrZavFace along = around.Intersection(round), walls;
      Utilities::GetSmoothAdjacentFaces(along, _Body, walls);  // it rests on these; at its ends others only meet it
      along.AppendIfAbsent(walls.Intersection(wall));
      rims.push_back({edge, along});
      // Only those plain faces that border the rim are kept, not all faces of the support.
      topFaces.AppendIfAbsent(around.Intersection(plain));
    }
    end.emplace(_Live, &fillet, draft, topFaces, std::move(rims));
    return true;
  }

  // Compares the points that are evaluated along with the average normals; the normals themselves
  // are not used. If the fillet lies at 10 and the wall at 6 along a pulling direction of length
  // 1, the difference of 4 means top, while a fillet at 2 gives -4 and means bottom. Equal
  // heights, within the resolution, count as top.
  bool IsAbove(const ZavListPtrZavFace& round, const ZavListPtrZavFace& wall, const ZavDraftManifold& draft) const {
    ZavMathVector normal;
    ZavMathPoint high, low;
    Utilities::EvalAverageNormal(round, _Body, normal, high);
    Utilities::EvalAverageNormal(wall, _Body, normal, low);
    return (high - low) * draft.GetPullingDirection() >= -_Body->GetFactory()->GetTolerance()->GetResolution();
  }

  const ZavBody* _Body;
  ZavLiveBody* _Live;
  std::optional<ZavfynAdvancedStampData>&top, &bottom;
};

}  // namespace

using Front = ZavfynAdvancedStampDetectionOpe;

const ZavString* Front::GetDefaultOperatorId() {
  return &OperatorIdentifiers::fynAdvancedStampDetection;
}

void Front::SetInputCellManifoldList(const ZavListPtrZavCellManifold& manifolds, bool append) {
  if (!append) _Manifolds.RemoveAll();
  _Manifolds.Append(manifolds);
}

ZavBody* Front::Compute() {
  // Comes before the test for a live body, so that without one both ends are empty instead of left
  // over from an earlier run.
  _Found = {};
  if (_Body->GetLiveBody()) StampSearch(*_Body, _Found).Run(_Manifolds);
  // No body results from a detection; the outcome is fetched through the two getters.
  return nullptr;
}

// The caller owns the copy, and gets null for an end that was not found.
static std::unique_ptr<ZavfynAdvancedStampData> CopyOf(const std::optional<ZavfynAdvancedStampData>& data) {
  return data ? std::make_unique<ZavfynAdvancedStampData>(*data) : nullptr;
}

std::unique_ptr<ZavfynAdvancedStampData> Front::GetTopAdvancedStampData() const {
  return CopyOf(_Found.top);
}
std::unique_ptr<ZavfynAdvancedStampData> Front::GetBottomAdvancedStampData() const {
  return CopyOf(_Found.bottom);
}

std::unique_ptr<Front> ZavCreateZavfynAdvancedStampDetectionOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body,
                                                                const ZavListPtrZavCellManifold& manifolds) {
  if (!factory || !data || !body) ZAV_THROW(InvalidInternalData);
  return std::make_unique<Front>(factory, data, body, manifolds);
}

// --- Records ----------------------------------------------------------------------------------------------------

// Two marks that always agree, unless the record is damaged.
static bool Exchange(ZavOperatorRecord& record, std::optional<ZavfynAdvancedStampData>& end, const char* key,
                     const char* dataKey) {
  // One routine serves both directions: these values are what gets written, and a reading record
  // replaces them. The order of the calls is thus the format of the record.
  bool isThere = end.has_value(), hasData = isThere;
  record.Flag(isThere, key);
  record.Flag(hasData, dataKey);
  // Without data nothing more follows in the record, and the marks agree only if the first one is
  // false as well.
  if (!hasData) return !isThere;
  ZavBoneFillet* fillet = end ? end->GetFillet() : nullptr;
  ZavDraftManifold* draft = end ? end->GetDraft() : nullptr;
  ZavListPtrZavFace faces = end ? end->GetTopFaces() : ZavListPtrZavFace();
  std::vector<ZavfynAdvancedStampData::Rim> rims = end ? end->GetRims() : std::vector<ZavfynAdvancedStampData::Rim>();
  record.Object(fillet);
  record.Object(draft);
  record.Objects(faces);
  // When reading, the count comes from the record, and the loop then fills the empty entries made
  // here.
  rims.resize(record.Count(static_cast<int>(rims.size()), ""));
  for (ZavfynAdvancedStampData::Rim& rim : rims) {
    record.Object(rim.edge);
    record.Objects(rim.faces);
  }
  // Only reading changes the end. It is rebuilt without a live body, even if the first mark denies
  // it; the return value then reports the contradiction.
  if (record.IsReading()) end.emplace(nullptr, fillet, draft, faces, std::move(rims));
  return isThere;
}

void ZavAdvancedStampEnds::Exchange(ZavOperatorRecord& record) {
  const bool topAgrees = ::Exchange(record, top, "IsOnTopAdvStamp", "StreamTopData");
  // The call has to stand left of the &&: the other way round, a top that disagrees would leave
  // the bottom part unread.
  isCoherent = ::Exchange(record, bottom, "IsOnBottomAdvStamp", "StreamBottomData") && topAgrees;
}

static void Dump(ZavHoxOutput& output, const std::optional<ZavfynAdvancedStampData>& end) {
  if (!end) return void(output << "NULL\n");
  if (end->GetFillet()) output << "Fillet : " << end->GetFillet()->GetTag() << "\n";
  if (end->GetDraft()) output << "Draft : " << end->GetDraft()->GetTag() << "\n";
  ZavDumpTags(output, "Support :", end->GetTopFaces());
}

void ZavAdvancedStampEnds::Dump(ZavHoxOutput& output) const {
  Dump(output, "#     AdvancedStamp Detection");
}
void ZavAdvancedStampEnds::DumpRecorded(ZavHoxOutput& output) const {
  Dump(output, "#     AdvancedStamp Detection (ref)");
}
void ZavAdvancedStampEnds::Dump(ZavHoxOutput& output, const char* title) const {
  ZavDumpBanner(output, 26, title);
  output << "\nIsOnTopAdvancedStamp ? " << top.has_value() << "\n\nIsOnBottomAdvancedStamp ? " << bottom.has_value()
         << "\n\nTop AdvancedStampData : \n";
  ::Dump(output, top);
  output << "Bottom AdvancedStampData : \n";
  ::Dump(output, bottom);
}

// Only ends are compared, by fillet, draft and the set of top faces; their order does not matter
// and differing rims are not reported.
bool ZavAdvancedStampEnds::Matches(const ZavAdvancedStampEnds& recorded, ZavHoxOutput& output) const {
  if (!recorded.isCoherent) {
    output << "ERROR Validate Output : Incoherence between boolean and data in reference \n";
    return false;
  }
  const auto agree = [&](const auto& found, const auto& expected, const char* flag, const char* data) {
    const bool both = found && expected;
    if (found.has_value() == expected.has_value() &&
        (!both || (found->GetFillet() == expected->GetFillet() && found->GetDraft() == expected->GetDraft() &&
                   found->GetTopFaces().IsSameSet(expected->GetTopFaces()))))
      return true;
    // Names the flag when only one of the two has this end, and the data when both have it but
    // differ.
    output << "ERROR Validate Output : reference and result '" << (both ? data : flag) << "' are not the same.\n";
    return false;
  };
  // A mismatch at the top ends the comparison, so the bottom is then not reported.
  return agree(top, recorded.top, "IsOnTopAdvStamp", "TopAdvStampData") &&
         agree(bottom, recorded.bottom, "IsOnBotAdvStamp", "BotAdvStampData");
}

namespace {

struct Inputs {
  static constexpr short Newest = 1;
  ZavListPtrZavCellManifold manifolds;
  void Exchange(ZavOperatorRecord& record) { record.Objects(manifolds); }
};

}  // namespace

// The part of the base class goes first into the stream, followed by the manifolds.
void Front::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Manifolds});
}

void Front::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  ZavDumpBanner(output, 26, "#     AdvancedStamp Detection");
  ZavDumpTags(output, "\n_InputCMList", _Manifolds);
}

// Goes through the same creating function as a normal call, so a missing factory, data or body
// throws here too.
std::unique_ptr<Front> ZavLoadfynAdvancedStampDetection(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    return ZavCreateZavfynAdvancedStampDetectionOpe(recorded.factory, recorded.data, recorded.GetBody(),
                                                    inputs.manifolds);
  });
}
ZAV_REPLAY_LOADER(fynAdvancedStampDetection)
