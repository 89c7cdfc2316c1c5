#include "ZavfynDftrDefeatureEngine.h"

#include <algorithm>
#include <set>

#include "EditEffort.h"
#include "TopologicalBasic.h"
#include "WorkOnce.h"
#include "ZavDefeatureRunOptions.h"
#include "ZavError.h"
#include "ZavMathBox.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDftrDraftRecognizer.h"
#include "ZavfynDftrExtrusionRecognizer.h"
#include "ZavfynDftrHealingUtil.h"
#include "ZavfynDftrPairingManifolds.h"
#include "ZavfynDftrRibbonRecognizer.h"
#include "ZavfynDftrUtil.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

using FaceToRemove = ZavfynDftrFaceToRemove;
using Settings = ZavfynDefeatureSettings;

static constexpr const char* TooLong = "It would take too long.";

// Whatever is tried takes time of its own, however soon its searches end. With next to nothing left, none finds a way.
static bool IsSpent() {
  constexpr double Least = 0.03;
  return EditEffort::Left(EditEffort::Enough) < Least;
}

static bool IsDraft(const ZavfynDftrRecognizedFeature* feature) {
  return feature->GetKind() == ZavfynDftrFeatureKind::Draft;
}

static bool IsPending(const ZavfynDftrRecognizedFeature* feature) {
  return feature->GetStatus() == ZavfynDftrRecognizedFeature::Pending;
}

static bool IsLogo(const ZavfynDftrRecognizedFeature* feature) {
  return feature->GetKind() == ZavfynDftrFeatureKind::Logo;
}

// Where hundreds of features hang together, nearly every attempt costs seconds. What a run can do, it mostly does at
// first.
void ZavfynDftrDefeatureEngine::Run() {
  constexpr double Enough = 4;
  const EditEffort effort(Enough);
  const WorkOnce once;
  const ZavfynDftrWorkBody* input = _Current;
  Recognize();
  if (!GetDefeatureContext().IsRecognizeOnly()) {
    Features features = GetDefeatureContext().GetAll<ZavfynDftrRecognizedFeature>(), drafts;
    std::copy_if(features.begin(), features.end(), std::back_inserter(drafts), IsDraft);
    std::erase_if(features, [](const auto* feature) { return IsDraft(feature) || feature->IsKept(); });
    Name("DFTR::PreparedBody", [&] { Heal(); });
    if (GetDefeatureContext().GetSettings()[Settings::RemoveLogosSeparately]) {
      const auto others = std::stable_partition(features.begin(), features.end(), IsLogo);
      Name("DFTR::AfterRemoveManifolds", [&] { RemoveFeatures({features.begin(), others}); });
      features.erase(features.begin(), others);
    }
    if (GetDefeatureContext().GetSettings()[Settings::NRF])
      Name("DFTR::AfterRemoveManifolds", [&] { RemoveFeatures(features); });
    Name("DFTR::AfterRemoveAllPropagatedFaces", [&] { RemoveSingleFaces(); });
    Name("DFTR::AfterRemoveManifolds", [&] { RemoveDrafts(drafts); });
    Name("DFTR::AfterSimplification", [&] { MergeSplitEdges(*input); });
    if (_Current != input) GetDefeatureContext().PutName(_Current->GetPersistentBody(), "DFTR::DefeaturedBody");
  }
  _Current->SetStatus(ZavfynDftrWorkBody::Defeatured);
  CreateDebugBodies();
}

// Runs a stage, and names the body that it made.
template <class Stage>
void ZavfynDftrDefeatureEngine::Name(const char* name, const Stage& stage) {
  const ZavfynDftrWorkBody* before = _Current;
  stage();
  if (_Current != before) GetDefeatureContext().PutName(_Current->GetPersistentBody(), name);
}

void ZavfynDftrDefeatureEngine::Recognize() {
  const ZavDefeatureRunOptions& options = GetDefeatureContext().GetRunOptions();
  // The chain owns them.
  if (options.RecognizeFillets) new ZavfynDftrFilletRecognizer(*_Current);
  if (options.RecognizeChamfers) new ZavfynDftrChamferRecognizer(*_Current);
  if (options.RecognizeHoles) new ZavfynDftrHoleRecognizer(*_Current);
  if (options.RecognizeDraft) new ZavfynDftrDraftRecognizer(*_Current);
  if (options.RecognizeLogos) new ZavfynDftrLogoRecognizer(*_Current);
  if (options.RecognizeSlots) new ZavfynDftrSlotRecognizer(*_Current);
  for (ZavfynDftrFeatureRecognizer* recognizer : GetDefeatureContext().GetAll<ZavfynDftrFeatureRecognizer>()) {
    try {
      recognizer->Recognize();
    } catch (const ZavHoxInputError& error) {
      // A kind that cannot be recognised on this body does not keep the others.
      if (error.IsInterruption()) throw;
      FYNTraceMessage1Run(error.what());
    }
  }
  // They name features of this body, which the run replaces.
  if (!GetDefeatureContext().GetSettings()[Settings::DebugPairingManifolds])
    GetDefeatureContext().GetAdmin(ZavfynDefeatureContext::ManiPair)->DeleteAllObjects();
}

// What surrounds the faces that shall go is about to be extended: it is made exact first.
void ZavfynDftrDefeatureEngine::Heal() {
  const Settings& settings = GetDefeatureContext().GetSettings();
  const auto isToGo = [](const FaceToRemove&) { return true; };
  const ZavListPtrZavFace faces = FaceToRemove::GetFaces(GetDefeatureContext(), _Current->GetPersistentBody(), isToGo);
  if (settings[Settings::CanonicDetectionAndReplacement]) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), _Current->GetBody(), around);
    ZavListPtrZavDeclarativeManifold features;
    for (const ZavFace* face : around) features.Append(_Current->GetLiveBody()->GetDeclarativeManifold(face));
    features.RemoveNulls();
    features.RemoveDuplicates();
    Name("DFTR::RunCanonicDetectionAndReplacement",
         [&] { Take(ZavfynDftrHealingUtil::RunCanonicDetectionAndReplacement(*_Current, features)); });
  }
  if (settings[Settings::Healing]) {
    const auto gaps = ZavfynDftrHealingUtil::AnalyseBorderGaps(*_Current->GetBody(), faces);
    Name("DFTR::AfterHealingTopo", [&] { Take(ZavfynDftrHealingUtil::HealWorkBody(*_Current, gaps)); });
  }
}

ZavListPtrZavFace ZavfynDftrDefeatureEngine::GetFaces(const Features& features) const {
  ZavListPtrZavFace faces;
  for (const ZavfynDftrRecognizedFeature* feature : features)
    faces.Append(feature->GetFaces(_Current->GetPersistentBody(), false));
  faces.RemoveDuplicates();
  return faces;
}

bool ZavfynDftrDefeatureEngine::IsEnough(const ZavListPtrZavFace& faces) const {
  if (!IsSpent()) return false;
  FaceToRemove::SetReason(GetDefeatureContext(), _Current->GetPersistentBody(), faces, TooLong);
  return true;
}

// Most features stand alone and go quickly. Those beside ribbons that stay follow.
void ZavfynDftrDefeatureEngine::RemoveFeatures(const Features& features) {
  const ZavListPtrZavFace beside = _Current->GetFacesUnderRibbons(GetFaces(features));
  Features alone, others;
  for (ZavfynDftrRecognizedFeature* feature : features)
    (GetFaces({feature}).Intersection(beside).IsEmpty() ? alone : others).push_back(feature);
  if (NeedsSplit()) RemoveFeaturesInSplitBody(alone);
  RemoveQuickly(alone);
  RemoveBesideRibbons(others, true);
  RemoveKindByKind(alone);
  {
    const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 2);  // what is left of them is hard
    RemoveFeatures(alone, true);
  }
  RemoveBesideRibbons(others, false);
  RemoveInTurn(features);
  RemoveWithPatience(features);
  std::copy_if(alone.begin(), alone.end(), std::back_inserter(others), IsPending);
  std::erase_if(others, [&](const auto* feature) { return IsTooMuch(*feature); });
  RemoveFeatures(others, false);
}

// What hangs together by the hundred on a large body, and does not go at once, takes all the time that others need.
bool ZavfynDftrDefeatureEngine::IsTooMuch(const ZavfynDftrRecognizedFeature& feature) const {
  constexpr int MostWork = 40000;  // faces of the feature and of the body
  const ZavListPtrZavFace faces = feature.GetFaces(_Current->GetPersistentBody(), false);
  if (faces.Size() * _Current->GetBody()->GetNbCells(2) <= MostWork) return false;
  FaceToRemove::SetReason(GetDefeatureContext(), _Current->GetPersistentBody(), faces, TooLong);
  return true;
}

// Whether two of the faces end there, and leave next to nothing else of its border. Around the end of a pin, they are
// halves of one. The sides of a window or notch have outer edges with both.
static bool IsLedgeBetween(const ZavListPtrZavFace& faces, const ZavFace& face, const ZavBody& body) {
  constexpr double Most = 0.8;
  constexpr int MostEdges = 6;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  if (edges.Size() > MostEdges) return false;
  ZavListPtrZavFace ending;
  double length = 0, shared = 0;
  int convex = 0;
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    ZavFace* next = body.GetAdjacentFace(&face, edge);
    length += edge->GetLength();
    const auto sharpness = TopologicalBasic::GetGlobalSharpness(edge, &body);
    if (!faces.Contains(next) || sharpness.IsSmooth()) continue;
    shared += edge->GetLength();
    if (ending.Contains(next)) continue;
    ending.Append(next);
    convex += sharpness.GetConvexity();
  }
  const double size = face.GetBoundingBox().GetDiagonal();
  return ending.Size() == 2 && convex < 2 && !ending[1]->GetSurface()->IsSameAs(ending[2]->GetSurface()) &&
         shared > Most * length && std::all_of(ending.begin(), ending.end(), [&](const ZavFace* each) {
           return size < each->GetBoundingBox().GetDiagonal();
         });
}

// Whether the face only closes a corner that is round up to there, and sharp beyond: its other neighbours are the two
// sides of that round, and it looks the other way.
static bool IsLedgeBehind(const ZavListPtrZavFace& faces, const ZavFace& face, const ZavBody& body) {
  constexpr int MostEdges = 6;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  if (edges.Size() > MostEdges) return false;
  ZavListPtrZavFace ending, sides;
  int towards = 0, away = 0;
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    ZavFace* next = body.GetAdjacentFace(&face, edge);
    if (!next) return false;
    const int convexity = TopologicalBasic::GetGlobalSharpness(edge, &body).GetConvexity();
    int& known = faces.Contains(next) ? towards : away;
    if (convexity == 0 || (known != 0 && known != convexity)) return false;
    known = convexity;
    (faces.Contains(next) ? ending : sides).AppendIfAbsent(next);
  }
  const auto isThird = [&](const ZavFace* side) {
    return !side->GetSurface()->IsSameAs(sides[1]->GetSurface()) &&
           !side->GetSurface()->IsSameAs(sides[sides.Size()]->GetSurface());
  };
  if (ending.Size() != 1 || sides.IsEmpty() || towards != -away || std::ranges::any_of(sides, isThird)) return false;
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(ending[1], &body, around);
  return face.GetBoundingBox().GetDiagonal() < ending[1]->GetBoundingBox().GetDiagonal() &&
         std::all_of(sides.begin(), sides.end(), [&](const ZavFace* side) {
           return std::any_of(around.begin(), around.end(), [&](const ZavFace* other) {
             return other == side || other->GetSurface()->IsSameAs(side->GetSurface());
           });
         });
}

// Whether the face is the bend of a strip that runs on over the end of one of these, as the bevel at the mouth of a
// pocket does in its rounded corners. What was smooth beside it there stands on one side of the round each: the walls
// of a hole that reaches into the round stand on the same. That of a chamfer which is known follows by itself, unless
// its borders were rounded in turn.
static bool IsBendOver(const ZavListPtrZavFace& faces, ZavFace& face, const ZavBody& body) {
  constexpr double Largest = 3;  // times the round
  if (face.GetSurface()->IsPlane()) return false;
  ZavListPtrZavFace around, strip, behind, besideStrip;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell({&face}), &body, around);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({&face}, &body, strip);
  const ZavListPtrZavFace borders = strip.Intersection(faces);
  const ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(&face);
  if (borders.IsEmpty() && feature && feature->IsContextual()) return false;
  ZavListPtrZavFace below = around.Intersection(faces).Difference(strip);
  strip.Remove(borders);
  if (!borders.IsEmpty()) ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(borders), &body, behind);
  for (ZavFace* each : behind.Intersection(faces).Difference(borders))
    (ZavRiloShapeUtilities::AreConnected(each, strip) ? besideStrip : below).AppendIfAbsent(each);
  if (strip.Size() != 2 || below.Size() != 1 ||
      face.GetBoundingBox().GetDiagonal() > Largest * below[1]->GetBoundingBox().GetDiagonal())
    return false;
  ZavListPtrZavFace sides;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(below, &body, sides);
  sides.Remove(borders);
  const auto touch = [](const ZavFace* one, ZavFace* other) {
    return ZavRiloShapeUtilities::AreConnected(one, ZavListPtrZavFace{other});
  };
  const auto meet = [&](ZavFace* side, ZavFace* piece) {
    const auto isBetween = [&](const ZavFace* round) { return touch(round, side) && touch(round, piece); };
    return touch(piece, side) || std::ranges::any_of(besideStrip, isBetween);
  };
  const auto isUnderBoth = [&](ZavFace* side) {
    return std::ranges::all_of(strip, [&](ZavFace* piece) { return meet(side, piece); });
  };
  return std::ranges::none_of(sides, isUnderBoth) && std::ranges::all_of(strip, [&](ZavFace* piece) {
           return std::ranges::any_of(sides, [&](ZavFace* side) { return meet(side, piece); });
         });
}

// Whether the face lies behind the bend of another strip, and bends with it. It may end where that ends, at another
// face.
static bool IsBendBehind(const ZavListPtrZavFace& bends, ZavFace& face, const ZavBody& body) {
  constexpr double Largest = 3;  // times the other one
  if (face.GetSurface()->IsPlane()) return false;
  ZavListPtrZavFace around, strip, sides;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell({&face}), &body, around);
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces({&face}, &body, strip);
  const ZavListPtrZavFace other = around.Intersection(bends);
  if (other.Size() != 1 || face.GetBoundingBox().GetDiagonal() > Largest * other[1]->GetBoundingBox().GetDiagonal())
    return false;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(other, &body, sides);
  strip.Remove(bends), sides.Remove(bends), sides.Remove(&face);
  return !strip.IsEmpty() && sides.Size() == strip.Size() &&
         std::all_of(strip.begin(), strip.end(),
                     [&](const ZavFace* each) { return ZavRiloShapeUtilities::AreConnected(each, sides); });
}

// Whether the face is a piece of a bevel between two others, as wide as these. It may be too short to be recognised, or
// bend a little.
static bool IsPieceOfBevel(const ZavListPtrZavFace& bevels, const ZavFace& face, const ZavBody& body) {
  constexpr double Smooth = 10 * ZavDegreeToRadian, Widening = 1.5;
  const ZavDeclarativeManifold* feature = body.GetLiveBody()->GetDeclarativeManifold(&face);
  if (feature && feature->IsContextual()) return false;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  ZavListPtrZavFace beside, sides, around;
  std::vector<double> widths;
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    ZavFace* next = body.GetAdjacentFace(&face, edge);
    const bool isSmooth = TopologicalBasic::GetGlobalSharpness(edge, &body, Smooth).IsSmooth();
    if (!next || bevels.Contains(next) != isSmooth) return false;
    (isSmooth ? beside : sides).AppendIfAbsent(next);
    if (isSmooth) widths.push_back(edge->GetLength());
  }
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(beside), &body, around);
  return beside.Size() == 2 && widths.size() == 2 && std::ranges::max(widths) < Widening * std::ranges::min(widths) &&
         sides.Size() == 2 && sides.Difference(around).IsEmpty();
}

// Where a wall begins to lean, the rounds of its corners part and leave a ledge between them, and so does a corner that
// gets sharp. It goes with them, unless the caller keeps it. What is left of a floor beside a hole looks alike, and so
// does the top of a narrow bar between the chamfers that rest on it.
ZavListPtrZavFace ZavfynDftrDefeatureEngine::WithLedges(const ZavListPtrZavFace& faces) const {
  const ZavBody& body = *_Current->GetBody();
  ZavListPtrZavFace ribbons, bevels, around, all = faces;
  ZavListPtrZavCellManifold supports;
  for (ZavFace* face : faces) {
    ZavDeclarativeManifold* feature = _Current->GetLiveBody()->GetDeclarativeManifold(face);
    if (!feature || !feature->IsContextual()) continue;
    ribbons.Append(face);
    if (const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer())
      bevels.Append(face), chamfer->GetContextCellManifolds(supports);
  }
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ribbons), &body, around);
  ZavListPtrZavFace known = faces;
  for (const ZavCellManifold* support : supports) support->GetFaces(known);
  around.Remove(known);
  for (ZavFace* face : around.Difference(GetDefeatureContext().GetStoppingFacesIn(_Current->GetPersistentBody())))
    if (IsLedgeBetween(ribbons, *face, body) || IsLedgeBehind(ribbons, *face, body) ||
        IsBendOver(ribbons, *face, body) || IsPieceOfBevel(bevels, *face, body))
      all.Append(face);
  return all;
}

// Rims may be rounded and bevelled, or bevelled twice. Of the strips that lean on these faces, only the nearest come
// along by themselves.
ZavListPtrZavFace ZavfynDftrDefeatureEngine::WithBends(const ZavListPtrZavFace& faces) const {
  const auto isAny = [](const FaceToRemove&) { return true; };
  const ZavListPtrZavFace asked = FaceToRemove::GetFaces(GetDefeatureContext(), _Current->GetPersistentBody(), isAny),
                          kept = GetDefeatureContext().GetStoppingFacesIn(_Current->GetPersistentBody());
  ZavListPtrZavFace leaning = faces.Difference(asked), around, bends = faces, all = faces;
  leaning.AppendIfAbsent(_Current->GetRibbonsOn(faces).Difference(asked).Difference(kept));
  bends.AppendIfAbsent(leaning);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(leaning), _Current->GetBody(), around);
  for (ZavFace* face : around.Difference(bends).Difference(kept))
    if (IsBendBehind(bends, *face, *_Current->GetBody())) all.Append(face);
  return all;
}

// All at once, or else what is left in halves: a feature that cannot go does not keep the others. It takes much longer
// to fail than to succeed, so that the last two are not tried together, nor any again of which none could go.
void ZavfynDftrDefeatureEngine::RemoveFeatures(const Features& features, bool areAlone) {
  GetDefeatureContext().CheckInterruption(22308002);
  const ZavListPtrZavFace faces = WithLedges(GetFaces(features));
  if (faces.IsEmpty() || IsEnough(faces)) return;
  const bool areLastTwo = !areAlone && features.size() == 2;
  const bool isAccepted = !areLastTwo && Remove(faces, areAlone);
  Features left;
  std::copy_if(features.begin(), features.end(), std::back_inserter(left), IsPending);
  if (features.size() < 2 || (isAccepted && (areAlone || left.size() == features.size()))) {
    for (const ZavfynDftrRecognizedFeature* feature : left)
      if (!areAlone && !IsSpent()) RemoveWithMouths(*feature);
    return;
  }
  const auto middle = left.begin() + static_cast<std::ptrdiff_t>(left.size() / 2);
  RemoveFeatures({left.begin(), middle}, areAlone);
  RemoveFeatures({middle, left.end()}, areAlone);
}

// The mouth of a hole may be bevelled by a free form, which no recogniser knows. It lies between the hole and a single
// surface all around, and goes with the hole.
void ZavfynDftrDefeatureEngine::RemoveWithMouths(const ZavfynDftrRecognizedFeature& feature) {
  if (feature.GetKind() != ZavfynDftrFeatureKind::Hole) return;
  const ZavBody* body = _Current->GetBody();
  const ZavListPtrZavFace own = feature.GetFaces(_Current->GetPersistentBody(), false);
  ZavListPtrZavFace around, free, all = own;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(own), body, around);
  for (ZavFace* face : around.Difference(GetDefeatureContext().GetStoppingFacesIn(_Current->GetPersistentBody())))
    if (face->GetSurface()->GetCanonicalType() == 0) free.Append(face);
  std::vector<ZavListPtrZavFace> mouths;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(free, mouths);
  for (const ZavListPtrZavFace& mouth : mouths) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(mouth), body, beside);
    beside = beside.Difference(own);
    if (!beside.IsEmpty() && std::ranges::all_of(beside, [&](const ZavFace* face) {
          return face->GetSurface()->IsSameAs(beside[1]->GetSurface());
        }))
      all.Append(mouth);
  }
  if (all.Size() > own.Size()) RemoveAtOnce(all, false);
}

// The ribbons of these features, each with the corners in which it ends, as far as they are to go.
std::vector<ZavListPtrZavPersistentFace> ZavfynDftrDefeatureEngine::GetRibbons(const Features& features) const {
  const ZavListPtrZavFace all = GetFaces(features);
  ZavListPtrZavDeclarativeManifold ribbons;
  ZavRiloShapeUtilities::GetDeclManifolds(all, _Current->GetLiveBody(), ribbons);
  std::vector<ZavListPtrZavPersistentFace> identities;
  for (ZavDeclarativeManifold* ribbon : ribbons) {
    if (!ribbon->GetAsBoneFillet() && !ribbon->GetAsBoneChamfer()) continue;
    ZavListPtrZavFace faces, around;
    ribbon->GetFaces(faces);
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), _Current->GetBody(), around);
    for (ZavFace* face : around.Intersection(all))
      if (ZavDeclarativeManifold* corner = _Current->GetLiveBody()->GetDeclarativeManifold(face);
          corner && corner->GetAsJointFillet())
        faces.Append(face);
    GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(
        faces, _Current->GetPersistentBody(), identities.emplace_back());
  }
  return identities;
}

// Mostly their neighbours just close the gap, and the ribbons beside them get a corner.
bool ZavfynDftrDefeatureEngine::CloseOver(const ZavListPtrZavFace& faces, bool quick) {
  const ZavListPtrZavFace all = WithBends(WithLedges(faces));
  const bool isFree = _Current->GetFacesUnderRibbons(all).IsEmpty();
  return Take(isFree ? _Current->CloseOver(all, quick) : _Current->CloseWithRibbons(all, quick));
}

// The rounds of a hundred slots whose rims stay round, or bevelled: one by one, each would be judged on the whole body.
void ZavfynDftrDefeatureEngine::RemoveBesideRibbons(const Features& features, bool quick) {
  constexpr size_t Few = 4;  // they are tried alone soon
  GetDefeatureContext().CheckInterruption(22308002);
  if (features.size() < Few || IsSpent()) return;
  if (CloseOver(GetFaces(features), quick)) {
    Features left;
    std::copy_if(features.begin(), features.end(), std::back_inserter(left), IsPending);
    if (4 * left.size() <= 3 * features.size()) RemoveBesideRibbons(left, quick);  // there was no time for more
    return;
  }
  const EditEffort effort(EditEffort::Left(EditEffort::Enough) / 2);
  const auto middle = features.begin() + static_cast<std::ptrdiff_t>(features.size() / 2);
  RemoveBesideRibbons({features.begin(), middle}, quick);
  RemoveBesideRibbons({middle, features.end()}, quick);
}

// It takes much longer to fail than to succeed: whatever goes at once no longer shares the work with what may not.
void ZavfynDftrDefeatureEngine::RemoveQuickly(const Features& features) {
  const ZavListPtrZavFace faces = GetFaces(features).Difference(_Current->GetFacesTakingOthers());
  if (faces.IsEmpty() || IsSpent() || CloseOver(faces, true)) return;
  if (const ZavListPtrZavFace harmless = _Current->TakeHarmless(); !harmless.IsEmpty()) CloseOver(harmless, true);
}

// Of what hangs together, as the rounds in a slot with the bevels at its mouths, one kind may clear the way for others.
void ZavfynDftrDefeatureEngine::RemoveKindByKind(const Features& features) {
  using Kind = ZavfynDftrFeatureKind;
  std::set<Kind> kinds;
  for (const auto* feature : features)
    if (IsPending(feature)) kinds.insert(feature->GetKind());
  if (kinds.size() < 2) return;  // it was tried
  for (const Kind kind : {Kind::Chamfer, Kind::Fillet, Kind::Hole}) {
    Features alike;
    std::copy_if(features.begin(), features.end(), std::back_inserter(alike),
                 [&](const auto* feature) { return feature->GetKind() == kind; });
    RemoveQuickly(alike);
  }
}

// What does not go together with the others often goes alone, or ribbon by ribbon, and clears the way for its
// neighbours. It takes much longer to fail than to succeed: nothing gets much, nor another turn unless something beside
// it has changed. Most of the work is left to those that need more.
void ZavfynDftrDefeatureEngine::RemoveInTurn(const Features& features) {
  constexpr double Enough = 0.2;  // of work
  const double kept = std::min(1., EditEffort::Left(EditEffort::Enough) * 2 / 3);
  constexpr double ForEachFace = 3e-5;  // whatever is tried on a body
  std::set<std::vector<const ZavFace*>> tried;
  const auto remove = [&](const ZavListPtrZavFace& faces) {
    GetDefeatureContext().CheckInterruption(22308002);
    if (faces.IsEmpty() || IsSpent()) return false;
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(faces), _Current->GetBody(), around);
    std::vector<const ZavFace*> place(faces.begin(), faces.end());
    place.insert(place.end(), around.begin(), around.end());
    if (!tried.insert(place).second) return false;
    const EditEffort effort(EditEffort::Left(EditEffort::Enough) > kept ? Enough : 0);
    EditEffort::Spend(ForEachFace * _Current->GetBody()->GetNbCells(2));
    return CloseOver(faces);
  };
  for (bool goesOn = true; std::exchange(goesOn, false);) {
    for (ZavfynDftrRecognizedFeature* feature : features) goesOn = remove(GetFaces({feature})) || goesOn;
    for (const ZavListPtrZavPersistentFace& ribbon : GetRibbons(features)) {
      ZavListPtrZavFace faces;
      GetDefeatureContext().GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(
          ribbon, _Current->GetPersistentBody(), faces);
      goesOn = remove(faces) || goesOn;
    }
  }
}

// With what it runs on into sideways, as a keyhole does. Just the hole where that is wider, has a floor of its own, as
// a slot, leads out of the part, or is to stay.
static ZavListPtrZavFace WithRestOfOpening(const ZavListPtrZavFace& hole, const ZavListPtrZavFace& kept,
                                           const ZavBody& body) {
  constexpr double Level = 0.98;  // the cosine of an angle
  const auto radiusOf = [](const ZavFace* face) {
    double radius = 0;
    const bool isRound = face->GetSurface()->GetCanonicalType() == ZavTypeId_Cylinder;
    return isRound && face->GetSurface()->GetRadius(radius) ? radius : 0;
  };
  const ZavFace* const wall = *std::ranges::max_element(hole, {}, radiusOf);
  const double widest = radiusOf(wall);
  ZavMathAxis axes;
  if (widest == 0 || !wall->GetSurface()->GetAxisSystem(axes)) return hole;
  const auto isLevel = [&](const ZavFace* face) {
    ZavMathPlane plane;
    return face->GetSurface()->GetPlane(plane) &&
           std::abs(plane.GetNormal().Dot(ZavMathVector(axes.GetThirdDirection()))) > Level;
  };
  ZavListPtrZavFace all = hole;
  for (int known = 0; known < all.Size();) {
    known = all.Size();
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(all), &body, around);
    for (ZavFace* next : around.Difference(all)) {
      ZavListPtrZavEdge outline;
      next->GetLoopEdges(1, outline);
      const auto isOwn = [&](const ZavEdge* edge) { return all.Contains(body.GetAdjacentFace(next, edge)); };
      if (isLevel(next) && !std::ranges::all_of(outline, isOwn)) continue;
      const bool isFloor = isLevel(next) && next->GetBoundingBox().GetDiagonal() > widest;
      if (isFloor || kept.Contains(next) || radiusOf(next) > widest + ZavResolution) return hole;
      all.Append(next);
    }
  }
  return all.Size() < body.GetNbCells(2) ? all : hole;
}

// Long chains of rounds go as a whole, or not at all.
void ZavfynDftrDefeatureEngine::RemoveWithPatience(const Features& features) {
  constexpr double ForEach = 1.4;  // of work
  for (ZavfynDftrRecognizedFeature* feature : features) {
    GetDefeatureContext().CheckInterruption(22308002);
    const EditEffort effort(ForEach);
    const ZavListPtrZavFace faces = GetFaces({feature});
    if (faces.IsEmpty() || IsSpent() || Take(_Current->CloseOver(WithLedges(faces)))) continue;
    if (feature->GetKind() != ZavfynDftrFeatureKind::Hole) continue;
    const ZavListPtrZavFace all = WithRestOfOpening(
        faces, GetDefeatureContext().GetStoppingFacesIn(_Current->GetPersistentBody()), *_Current->GetBody());
    if (all.Size() > faces.Size()) Take(_Current->CloseOver(all));
  }
}

bool ZavfynDftrDefeatureEngine::NeedsSplit() const {
  const ZavBody& body = *_Current->GetBody();
  return GetDefeatureContext().GetSettings()[Settings::ForceSplitBody] && body.IsVolumic() && body.GetNbDomains() == 1;
}

// Cuts the body in pieces, takes off in each the features that lie wholly in it, and joins the pieces again. Whatever
// does not succeed leaves the features to the whole body.
void ZavfynDftrDefeatureEngine::RemoveFeaturesInSplitBody(const Features& features) {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  using Util = ZavfynDftrUtil;
  const Util::Box box =
      context.GetSettings()[Settings::ForceSplitBody] > 1 ? Util::Box::Oriented : Util::Box::AlongAxes;
  const Util::Bodies tools = Util::CreateSplittingBodies(context, *_Current->GetPersistentBody(), box);
  Util::Bodies pieces = Util::SplitByTools(context, _Current->GetPersistentBody(), tools), defeatured;
  Util::RemoveBodies(context, tools);
  if (pieces.Size() < 2) return;

  ZavListPtrZavFace removed;
  for (ZavPersistentBody* piece : pieces) {
    context.CheckInterruption(22308002);
    ZavListPtrZavFace here;
    for (ZavfynDftrRecognizedFeature* feature : features) {
      const ZavListPtrZavFace faces = GetFaces({feature});
      if (std::all_of(faces.begin(), faces.end(), [&](const ZavFace* face) { return piece->Contains(face); }))
        here.Append(faces);
    }
    here.RemoveDuplicates();
    ZavfynDftrWorkBody* erased = nullptr;
    if (!here.IsEmpty() && context.RunCreateManifolds(piece, nullptr, {_Current->GetPersistentBody()}) == S_OK)
      erased = (new ZavfynDftrWorkBody(context, piece))->CloseOver(here);  // the chain owns it
    if (erased) {
      context.PutName(erased->GetPersistentBody(), "DFTR::DefeaturedSplitBody");
      removed.Append(here);
    }
    defeatured.Append(erased ? erased->GetPersistentBody() : piece);
  }
  if (removed.IsEmpty()) return Util::RemoveBodies(context, pieces);
  Take(_Current->Accept(removed, Util::MergeBodies(context, defeatured)));
}

// Where a feature ended at an edge, the edge may be left in pieces. Faces that the run did not touch stay as they are.
void ZavfynDftrDefeatureEngine::MergeSplitEdges(const ZavfynDftrWorkBody& input) {
  if (GetDefeatureContext().GetSettings()[Settings::Healing] < 2) return;
  ZavListPtrZavFace before, after;
  input.GetBody()->GetAllFaces(before);
  _Current->GetBody()->GetAllFaces(after);
  Take(ZavfynDftrHealingUtil::SimplifyVertices(*_Current, after.Difference(before)));
}

// Those that were picked and belong to no feature; where features are not removed as such, theirs too.
void ZavfynDftrDefeatureEngine::RemoveSingleFaces() {
  GetDefeatureContext().CheckInterruption(22308001);
  const bool alsoOfFeatures = !GetDefeatureContext().GetSettings()[Settings::NRF];
  const auto isAlone = [&](const FaceToRemove& face) {
    return face.GetStatus() == FaceToRemove::Pending && (alsoOfFeatures || !face.HasFeature());
  };
  const auto left = [&] {
    return FaceToRemove::GetFaces(GetDefeatureContext(), _Current->GetPersistentBody(), isAlone);
  };
  Remove(left().Difference(_Current->GetFacesUnderRibbons(left())), true);
  Remove(left(), false);
}

// What takes others with it holds nothing back: it is tried alone.
bool ZavfynDftrDefeatureEngine::Remove(const ZavListPtrZavFace& faces, bool isAlone) {
  const ZavListPtrZavFace rest = faces.Difference(_Current->GetFacesTakingOthers());
  if (RemoveAtOnce(rest.IsEmpty() ? faces : rest, isAlone)) return true;
  const ZavListPtrZavFace harmless = _Current->TakeHarmless();
  return !harmless.IsEmpty() && RemoveAtOnce(harmless, isAlone);
}

// Ribbons that lean on the faces mostly just get a corner where these were. Else they come off and return; and where
// they do not return as they were, the faces go without touching them.
bool ZavfynDftrDefeatureEngine::RemoveAtOnce(const ZavListPtrZavFace& faces, bool isAlone) {
  if (isAlone) return Take(_Current->CloseOver(faces));
  const bool onlyStraight = GetDefeatureContext().GetSettings()[Settings::DisableRemoveRedo];
  const bool areUnderRibbons = !_Current->GetFacesUnderRibbons(faces).IsEmpty();
  if (areUnderRibbons && Take(_Current->CloseWithRibbons(WithBends(faces)))) return true;
  if (!onlyStraight && Take(_Current->Erase(faces, false))) return true;
  return (onlyStraight || areUnderRibbons) && Take(_Current->Erase(faces, true));
}

// Goes on with a newer body. False for null.
bool ZavfynDftrDefeatureEngine::Take(ZavfynDftrWorkBody* next) {
  if (!next) return false;
  _Current = next;
  FaceToRemove::UpdateAll(GetDefeatureContext(), _Current->GetPersistentBody());
  return true;
}

// One for each feature, on the input: "FILLET1_REMOVED".
void ZavfynDftrDefeatureEngine::CreateDebugBodies() const {
  const ZavfynDefeatureContext& context = GetDefeatureContext();
  if (!context.HasDebugNames()) return;
  for (const ZavfynDftrPairingManifolds* pair : context.GetAll<ZavfynDftrPairingManifolds>())
    pair->CreatePairingDebugBody();
  ZavPersistentBody* input = context.GetOwner().GetInputPersistentBody();
  for (const ZavfynDftrRecognizedFeature* feature : context.GetAll<ZavfynDftrRecognizedFeature>()) {
    feature->ColorFaces(input);
    const ZavListPtrZavCell faces(feature->GetFaces(input));
    const bool isGone = feature->GetStatus() == ZavfynDftrRecognizedFeature::Removed;
    ZavfynUtilDebug::PutNameOnBody(
        ZavPersistentUtilities(context.GetFactory()).CreateBodyFromCellPack(faces),
        feature->GetName() + std::to_string(feature->GetNumber()) + (isGone ? "_REMOVED" : ""));
  }
}
