#include <algorithm>
#include <ranges>

#include "EditEffort.h"
#include "QelCADFeatureTree.h"
#include "QelCADSplit.h"
#include "ZavGeoFactory.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavHoxRefeatureLimits.h"
#include "ZavPersistentUtilities.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavRefeatureOrder.h"

// The end of a run: a tree that callers can build, and which faces belong to which of its features.

using namespace ZavHoxRefeatureLimits;

namespace {

constexpr double MostSecondsToCompare = 0.3;  // of work, to show where tree and solid differ

// Parts of a face's area. What is mostly made is looked at closely: the rest may be due to its mesh.
constexpr double MostlyMade = 0.95, MadeEnough = 0.995;

// Whether features built one after the other leave surface at a point. Regions of the mesh tell that for nearly all of
// it; near steps that are lower than their tolerance only the features themselves do.
bool IsOnSurface(const QelCandidateList& features, const Eigen::Vector3d& point, const Eigen::Vector3d& normal,
                 double tolerance) {
  enum { Outside, OnSurface, Inside } place = Outside;
  for (const auto& feature : features) {
    if (!feature) continue;
    const bool adds = feature->getActionType() == QelDigitizationProfileShape::Add;
    if (feature->coversPoint(point, tolerance) || feature->isLimitFace(point, normal, tolerance))
      place = place == (adds ? Outside : Inside) ? OnSurface : place;
    else if (feature->containsPoint(point, -tolerance))
      place = adds ? Inside : Outside;
  }
  return place == OnSurface;
}

}  // namespace

// Faces that belong to no feature or, unless the tree makes the solid, do not lie on what it makes.
ZavListPtrZavFace ZavHoxRefeatureImpl::FindUncoveredFaces() const {
  ZavListPtrZavFace seen, uncovered;
  for (const auto& feature : _Outcome.model->getFeatures()) {
    ZavListPtrZavFace faces;
    feature->GetFeatureBrepFaces(faces);
    for (ZavFace* face : faces) seen.AppendIfAbsent(face);
  }
  if (_MakesSolid) {
    ZavListPtrZavFace faces;
    _Body->GetAllFaces(faces);
    return faces.Difference(seen);
  }
  std::vector<char> isMade(_Mesh->getFaces().size());
  for (const unsigned region :
       _Outcome.sequence.getSequenceDomains().getDomainRegions(QelFeatureDomains::PositiveCover))
    if (region < GetPartition().size())
      for (const unsigned triangle : GetPartition()[region]->getFaceIndices()) isMade[triangle] = true;
  const double tolerance = 2 * SketchSag * _Mesh->computeBoundingSphere().second;
  for (const auto& [face, triangles] : _TrianglesOf) {
    double area = 0, made = 0;
    for (unsigned triangle = triangles.first; triangle < triangles.second; ++triangle) {
      area += _Mesh->getFaceArea(triangle);
      if (isMade[triangle]) made += _Mesh->getFaceArea(triangle);
    }
    for (unsigned triangle = triangles.first; triangle < triangles.second && made >= MostlyMade * area; ++triangle)
      if (!isMade[triangle] && IsOnSurface(_Outcome.sequence.getSequenceFeatures(), _Mesh->getFaceBarycenter(triangle),
                                           _Mesh->getFaceNormal(triangle), tolerance))
        made += _Mesh->getFaceArea(triangle);
    if (!seen.Contains(face) || made < MadeEnough * area) uncovered.Append(face);
  }
  return uncovered;
}

QelFeatureSequence ZavHoxRefeatureImpl::InOrder(const ZavRefeatureOrder& order) const {
  const auto sorted = [&](auto list) {
    const auto before = list;
    for (std::size_t i = 0; i < std::min(list.size(), order.places.size()); ++i) list[i] = before[order.places[i]];
    return list;
  };
  QelFeatureSequence sequence = _Outcome.sequence;
  sequence.setSequenceFeatures(sorted(sequence.getSequenceFeatures()));
  sequence.setSequenceFeaturesIdx(sorted(sequence.getSequenceFeaturesIdx()));
  sequence.setSequenceFeaturesDomains(sorted(sequence.getSequenceFeaturesDomains()));
  return sequence;
}

void ZavHoxRefeatureImpl::KeepOnly(const std::vector<int>& features,
                                   std::shared_ptr<const ZavRebuiltFeatureTree> begun) {
  const QelFeatureSequence all = _Outcome.sequence;
  std::vector<std::size_t> places;  // of the tree, which has none for a candidate that the search left out
  for (std::size_t i = 0; i < all.getSequenceFeatures().size(); ++i)
    if (all.getSequenceFeatures()[i]) places.push_back(i);
  QelFeatureSequence kept;
  const std::vector<unsigned>& numbers = all.getSequenceFeaturesIdx();
  for (const int feature : features) {
    const std::size_t i = places.at(feature);
    kept.addFeatureToSequence(all.getSequenceFeatures()[i], i < numbers.size() ? numbers[i] : 0,
                              all.getSequenceFeaturesDomains().at(i), GetPartition());
  }
  SetSequence(_Outcome, std::move(kept));
  _Outcome.begun = std::move(begun);
}

void ZavHoxRefeatureImpl::MakeBuildable() {
  const auto builtOf = [&](const ZavRebuiltFeatureTree& rebuilt) {
    const int count = static_cast<int>(_Outcome.model->getFeatures().size());
    std::vector<int> built;
    for (int place = 0; place < count; ++place)
      if (!rebuilt.GetUnbuilt().contains(place)) built.push_back(place);
    return built;
  };
  if (_Outcome.rebuilt && _Outcome.rebuilt->GetFailed().empty() && builtOf(*_Outcome.rebuilt).empty())
    _Outcome.rebuilt.reset();  // the search had no work left for it
  const auto begun = RebuiltFrom(_Outcome);
  const std::vector<int> built = builtOf(*begun);
  if (begun->IsComplete() || built.empty()) return;  // a single feature tells more than none
  if (begun->GetFailed().size() < begun->GetUnbuilt().size()) {
    const Attempt before = _Outcome;
    const double error = RoughErrorOf(_Outcome);
    std::vector<int> all = built;
    std::ranges::set_difference(begun->GetUnbuilt(), std::views::keys(begun->GetFailed()), std::back_inserter(all));
    KeepOnly(all, begun);
    if (RoughErrorOf(_Outcome) <= error + NearEnough) {
      const auto rebuilt = RebuiltFrom(_Outcome);
      if (!rebuilt->IsComplete()) KeepOnly(builtOf(*rebuilt), rebuilt);
      return;
    }
    static_cast<Attempt&>(_Outcome) = before;
  }
  KeepOnly(built, begun);
}

void ZavHoxRefeatureImpl::FinishTree() {
  const EditEffort effort(MostSecondsToBuild);
  // Candidates that came later cut the mesh into other regions.
  const QelCandidateList &features = _Outcome.sequence.getSequenceFeatures(),
                         &candidates = _Recognition->GetCandidates();
  if (const auto places = PlacesOf(features, candidates);
      places.size() == features.size() && candidates.size() == _Outcome.domains.size())
    _Outcome.sequence = SequenceOf(_Outcome, places);
  if (const ZavRefeatureOrder order(_Outcome.sequence.getSequenceFeatures()); order.isSure && !_Outcome.rebuilt)
    SetSequence(_Outcome, InOrder(order));
  MakeBuildable();
  auto rebuilt = RebuiltFrom(_Outcome);
  const Attempt before = _Outcome;  // has the features that the rebuilt solid asks again when it has to become sound
  const ZavRefeatureOrder order(_Outcome.sequence.getSequenceFeatures());
  if (!_IsInOrder && !std::ranges::is_sorted(order.places)) {
    SetSequence(_Outcome, InOrder(order));
    const auto other = order.isSure ? nullptr : RebuiltFrom(_Outcome);
    if (other &&
        (other->IsComplete() < rebuilt->IsComplete() ||
         other->GetDifference(*_Body) > rebuilt->GetDifference(*_Body) + ZavRebuiltFeatureTree::GetSame(*_Body)))
      static_cast<Attempt&>(_Outcome) = before;
    else if (other)
      rebuilt = other;
  }
  _MakesSolid =
      (rebuilt->IsSameAs(*_Body) || (_Body != _Plain && rebuilt->IsSameAs(*_Plain))) && !rebuilt->IsVisiblyOff(*_Plain);
  if (_MakesSolid)
    NameFacesMade();
  else if (GetWarningMode() != NoWarnings)
    WarnOf("TopOpInRefeatureOpePartialResult_WNG_9167", ShowDifferences(*rebuilt));
}

ZavListPtrZavBody ZavHoxRefeatureImpl::ShowDifferences(const ZavRebuiltFeatureTree& rebuilt) const {
  const EditEffort effort(MostSecondsToCompare);
  return rebuilt.CreateDifferences(*_Body, *GetFactory());
}

// Recognition may have found a feature by some of its faces only. What is narrower than sketches are exact belongs to
// the same feature as a face beside it.
void ZavHoxRefeatureImpl::NameFacesMade() {
  const double tolerance = 2 * SketchSag * _Mesh->computeBoundingSphere().second;
  QelCandidateList features = _Outcome.sequence.getSequenceFeatures();
  std::erase(features, nullptr);
  const auto facesOf = [](const auto& feature) {
    ZavListPtrZavFace faces;
    feature->getCADProfileSurface().GetFeatureBrepFaces(faces);
    return faces;
  };
  for (ZavFace* face : FindUncoveredFaces()) {
    ZavMathVector normal;
    if (!_Body->GetOutwardNormal(face, face->GetInnerParam(), normal)) continue;
    const ZavMathVector from = face->GetInnerPoint() - ZavMathPoint();
    const Eigen::Vector3d place(from.GetX(), from.GetY(), from.GetZ()),
        out(normal.GetX(), normal.GetY(), normal.GetZ());
    auto own = std::ranges::find_if(features, [&](const auto& feature) {
      const bool isSplit = feature->getActionType() == QelDigitizationProfileShape::Surface;  // without an inside
      return isSplit ? feature->coversPoint(place, tolerance)
                     : feature->coversPoint(place, out, tolerance) || feature->isLimitFace(place, out, tolerance);
    });
    if (own == features.end()) {
      ZavListPtrZavEdge rim;
      face->GetLoopEdges(1, rim);
      own = std::ranges::find_if(features, [&](const auto& feature) {
        const ZavListPtrZavFace faces = facesOf(feature);
        ZavListPtrZavFace ends;
        feature->getCADProfileSurface().GetFeatureDecoBrepFaces(ends);
        return ends.Contains(face) || std::any_of(rim.begin(), rim.end(), [&](const ZavEdge* edge) {
                 return faces.Contains(_Body->GetAdjacentFace(face, edge));
               });
      });
    }
    if (own == features.end()) continue;
    ZavListPtrZavFace faces = facesOf(*own);
    faces.AppendIfAbsent(face);
    (*own)->getCADProfileSurface().SetFeatureBrepFaces(faces);
  }
  for (const auto& feature : _Outcome.model->getFeatures())
    if (const auto* split = dynamic_cast<const QelCADSplit*>(feature.get())) {
      ZavListPtrZavFace faces;
      split->getSplitSurface()->GetFeatureBrepFaces(faces);
      feature->SetFeatureBrepFaces(faces);
    }
}

// Every face should belong to one feature.
void ZavHoxRefeatureImpl::CheckCoverage() {
  ZavListPtrZavFace seen, twice;
  for (const auto& feature : _Outcome.model->getFeatures()) {
    ZavListPtrZavFace faces;
    feature->GetFeatureBrepFaces(faces);
    for (ZavFace* face : faces)
      if (!seen.AppendIfAbsent(face)) twice.AppendIfAbsent(face);
  }
  WarnOf("TopOpInRefeatureOpePartialResult_WNG_9165", FindUncoveredFaces());
  WarnOf("TopOpInRefeatureOpePartialResult_WNG_9166", twice);
}

void ZavHoxRefeatureImpl::WarnOf(const char* key, const ZavListPtrZavFace& faces) {
  if (faces.IsEmpty() || GetWarningMode() == NoWarnings) return;
  WarnOf(key, ZavListPtrZavBody{ZavPersistentUtilities(GetFactory()).CreateBodyFromCellPack(GivenFacesOf(faces))});
}

void ZavHoxRefeatureImpl::WarnOf(const char* key, const ZavListPtrZavBody& bodies) {
  const auto warning = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis(key));
  warning->SetLocation(bodies);
  AppendWarning(warning.get());
}
