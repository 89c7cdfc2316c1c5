/*
 * Recognizes a stamp around one given cell manifold: a small top, the fillets or drafts that
 * border it, the drafts behind such fillets and the support. Compute lets Grow spread from the
 * input, FindDraftsBehindFillets get past the fillets and LeanAlike compare the walls, before the
 * collected faces are tested as a protrusion or a depression. Each stage reads what earlier ones
 * put into one ZavJexAdvancedStampLiveData, so their order matters. The outcome is left in
 * _Result, which stays empty when a test fails. The functions at the end record, reload and print
 * input and result.
 */
#include "ZavJexLocalAdvancedStampRecognizerOpe.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynInputs.h"

using Manifolds = ZavListPtrZavCellManifold;

// Null for a manifold without a feature as well as for one whose feature is no bone fillet, so the
// result serves both as a test and as access.
static ZavBoneFillet* FilletOf(const ZavCellManifold* manifold) {
  ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  return feature ? feature->GetAsBoneFillet() : nullptr;
}
static bool IsCorner(const ZavCellManifold* manifold) {
  const ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  return feature && feature->IsATypeOf(ZavTypeId_JointFillet);
}
static ZavDraftManifold* DraftOf(const ZavCellManifold* manifold) {
  ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
  return feature ? feature->GetAsDraftManifold() : nullptr;
}

// Goes on from a top over plain faces, up to fillets and drafts. False when the region gets too large for a top.
static bool Grow(const ZavLiveBody& live, ZavCellManifold* from, ZavJexAdvancedStampLiveData& stamp) {
  constexpr int LargestTop = 5;
  stamp.top = {from};
  // The list grows while it is walked, so its size is asked anew at every turn. Five plain
  // manifolds pass; a sixth keeps the loop going for one more turn, where the check returns false.
  for (int i = 1; i <= stamp.top.Size(); ++i) {
    if (stamp.top.Size() > LargestTop) return false;
    Manifolds beside;
    live.GetCellManifoldsNeighbourhood({stamp.top[i]}, beside);
    for (ZavCellManifold* manifold : beside) {
      // Corners neither extend the top nor border it; FindDraftsBehindFillets picks up those that
      // lie next to the fillets.
      if (IsCorner(manifold)) continue;
      (FilletOf(manifold) ? stamp.fillets : DraftOf(manifold) ? stamp.drafts : stamp.top).AppendIfAbsent(manifold);
    }
  }
  return true;
}

// With the corner patches between them.
static bool FindDraftsBehindFillets(const ZavLiveBody& live, ZavJexAdvancedStampLiveData& stamp) {
  constexpr double Same = ZavResolution;
  // Needs at least one fillet, which Compute has checked. The first radius stands for all, and it
  // is the one that is recorded.
  stamp.filletRadius = FilletOf(stamp.fillets[1])->GetRadius();
  for (const ZavCellManifold* manifold : stamp.fillets)
    if (std::abs(FilletOf(manifold)->GetRadius() - stamp.filletRadius) > Same) return false;
  Manifolds beside, corners;
  live.GetCellManifoldsNeighbourhood(stamp.fillets, beside);
  for (ZavCellManifold* manifold : beside) {
    if (DraftOf(manifold)) stamp.drafts.AppendIfAbsent(manifold);
    if (IsCorner(manifold)) corners.AppendIfAbsent(manifold);
  }
  // Added last, because the radius check above dereferences FilletOf for every entry and needs a
  // list of bone fillets only.
  stamp.fillets.AppendIfAbsent(corners);
  return true;
}

// The rounds in which walls run out, with the corner pieces between them, which touch no wall that is flat.
static ZavListPtrZavFace FindFoot(const ZavLiveBody& live, const Manifolds& beside) {
  const auto isRound = [](const ZavCellManifold* manifold) { return FilletOf(manifold) || IsCorner(manifold); };
  Manifolds rounds, around;
  for (ZavCellManifold* manifold : beside)
    if (isRound(manifold)) rounds.Append(manifold);
  live.GetCellManifoldsNeighbourhood(rounds, around);
  ZavListPtrZavFace foot;
  ZavRiloShapeUtilities::GetFaces(rounds, foot);
  for (ZavCellManifold* manifold : around) {
    Manifolds next;
    live.GetCellManifoldsNeighbourhood({manifold}, next);
    // A piece between two rounds touches both, so it counts 2 and joins the foot; a round that
    // leads away from just one of them counts 1 and stays out.
    if (isRound(manifold) && next.Intersection(rounds).Size() > 1) manifold->GetFaces(foot);
  }
  return foot;
}

// Needs a filled list. Each draft is compared with the first only: angles of 0.1000, 0.1008 and
// 0.0992 pass, although the last two are 0.0016 apart.
static bool LeanAlike(const Manifolds& drafts) {
  constexpr double Same = 1e-3;  // radians
  const auto isSame = [&](const ZavCellManifold* manifold) {
    const ZavDraftManifold &first = *DraftOf(drafts[1]), &other = *DraftOf(manifold);
    return std::abs(first.GetDraftAngle() - other.GetDraftAngle()) <= Same &&
           first.GetPullingDirection().IsParallel(other.GetPullingDirection(), Same);
  };
  return std::all_of(drafts.begin(), drafts.end(), isSame);
}

const ZavString* ZavJexLocalAdvancedStampRecognizerOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::LocalAdvancedStampRecognizer;
}

// The code of the base run is dropped: success, 0, depends only on whether a stamp was found.
int ZavJexLocalAdvancedStampRecognizerOpe::RunOperator() {
  ZavRecordedBodyOperator::RunOperator();
  return _Result ? 0 : 1;
}

ZavBody* ZavJexLocalAdvancedStampRecognizerOpe::Compute() {
  // Cleared before any early return, so that no stamp of an earlier run can pass for the result of
  // this one.
  _Result.reset();
  _Analyzed.RemoveAll();
  const ZavLiveBody* live = _Body->GetLiveBody();
  if (!live || !_Input || FilletOf(_Input) || DraftOf(_Input)) return nullptr;
  ZavJexAdvancedStampLiveData stamp;
  const bool isSmall = Grow(*live, _Input, stamp);
  // Set before the further tests, so that a refused stamp still shows what Grow reached.
  _Analyzed = stamp.GetStampCellManifolds();
  // Exactly one of the two lists must be filled: fillets, with the drafts to be found behind them,
  // or drafts that meet the top directly. Both or none ends the search.
  if (!isSmall || stamp.fillets.IsEmpty() == stamp.drafts.IsEmpty()) return nullptr;
  if (!stamp.fillets.IsEmpty() && !FindDraftsBehindFillets(*live, stamp)) return nullptr;
  if (stamp.drafts.IsEmpty() || !LeanAlike(stamp.drafts)) return nullptr;

  // Walls that lead on to a single face all around stand on that.
  const Manifolds all = stamp.GetStampCellManifolds();
  live->GetCellManifoldsNeighbourhood(all, stamp.support);
  ZavListPtrZavFace faces, whole;
  ZavRiloShapeUtilities::GetFaces(all, faces);
  // With 6 stamp faces, a body of 7 is refused because 6 + 1 >= 7, while one of 8 goes on.
  if (faces.Size() + 1 >= _Body->GetNbCells(2)) return nullptr;  // it stands on nothing: a whole body
  // Walls may run out in rounds, and these in the face that all of it stands on.
  const ZavListPtrZavFace foot = FindFoot(*live, stamp.support);
  faces.AppendIfAbsent(foot);
  // Only the numbers of faces are compared. From 9 faces the selection must again give 9; with a
  // foot, 10 will do too, the tenth being the face beneath it.
  const auto isWhole = [&](ZavRiloShapeSelectFacePropagateMode mode) {
    const bool found = ZavRiloShapeSelectFaces(_Body, faces, mode, whole) == S_OK;
    return found && (whole.Size() == faces.Size() || (!foot.IsEmpty() && whole.Size() == faces.Size() + 1));
  };
  const bool isForm = isWhole(ZavRiloShapeSelectFacePropagateMode::Protrusion) ||
                      isWhole(ZavRiloShapeSelectFacePropagateMode::Depression);
  if (!isForm) return nullptr;
  // The support is kept only when it is a single manifold met without rounds. Otherwise it is
  // emptied, and the stamp still counts as found.
  if (stamp.support.Size() != 1 || !foot.IsEmpty()) stamp.support.RemoveAll();
  _Analyzed = all;
  _Analyzed.AppendIfAbsent(stamp.support);
  _Result = stamp;
  return nullptr;
}

std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> ZavCreateJexLocalAdvancedStampRecognizerOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavCellManifold* manifold) {
  // A null manifold is let through here; Compute then stops at once and the run returns 1.
  if (!factory || !data || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavJexLocalAdvancedStampRecognizerOpe>(factory, data, body, manifold);
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

struct Inputs {
  static constexpr short Newest = 1;
  ZavCellManifold* manifold = nullptr;
  ZavRiloShapeInputs others;  // of an operator that knows no mirrors
  // Serves writing and loading alike, so the order of these calls is the layout of the record.
  void Exchange(ZavOperatorRecord& record) {
    record.Object(manifold);
    others.Exchange(record);
  }
};

}  // namespace

void ZavJexLocalAdvancedStampRecognizerOpe::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Input, {}});
}

void ZavJexLocalAdvancedStampRecognizerOpe::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  ZavDumpBanner(output, 38, "#    Local AdvancedStamp Recognizer     ");
  output << "Input CellManifold tag :\n";
  if (_Input) output << _Input->GetTag() << "\n\n";
}

// A flag goes first to tell whether a stamp follows; without one nothing else is exchanged.
void ZavLocalAdvancedStamp::Exchange(ZavOperatorRecord& record) {
  bool isStamp = stamp.has_value();
  record.Flag(isStamp, "");
  if (!isStamp) return;
  // A stamp that is there is used as it is; an empty one is created first, so that loading has
  // something to fill.
  ZavJexAdvancedStampLiveData& data = stamp ? *stamp : stamp.emplace();
  for (Manifolds* part : {&data.top, &data.fillets, &data.drafts, &data.support}) record.Objects(*part);
  record.Double(data.filletRadius, "FilletRadius");
}

void ZavLocalAdvancedStamp::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 33, "#  Local AdvancedStamp Recognizer  ");
  if (!stamp) return;
  ZavDumpTags(output, "Top :", stamp->top);
  ZavDumpTags(output, "Fillets :", stamp->fillets);
  ZavDumpTags(output, "Drafts :", stamp->drafts);
  ZavDumpTags(output, "Support :", stamp->support);
  output << "Fillet radius : " << stamp->filletRadius << "\n";
}

std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> ZavLoadLocalAdvancedStampRecognizer(ZavMathStream& stream,
                                                                                           double scale) {
  return ZavLoadOperator<ZavJexLocalAdvancedStampRecognizerOpe, Inputs>(
      stream, scale, [](auto& recorded, Inputs& inputs) {
        // The other inputs are loaded along with the manifold but are not passed on.
        return ZavCreateJexLocalAdvancedStampRecognizerOpe(recorded.factory, &recorded.data, recorded.GetBody(),
                                                           inputs.manifold);
      });
}
ZAV_REPLAY_LOADER(LocalAdvancedStampRecognizer)
