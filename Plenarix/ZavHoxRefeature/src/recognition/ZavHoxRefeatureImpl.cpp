#include "ZavHoxRefeatureImpl.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "EditEffort.h"
#include "MeasuredOnce.h"
#include "QelCADFeatureTree.h"
#include "QelCADSplit.h"
#include "WorkOnce.h"
#include "ZavGeoFactory.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxOutput.h"
#include "ZavHoxTessBody.h"
#include "ZavHoxnull.h"
#include "ZavMassProperties.h"
#include "ZavMathOBB.h"
#include "ZavPersistentUtilities.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavRefeatureOrder.h"
#include "ZavRefeatureVolume.h"
#include "ZavTessPolyBodyBuilder.h"
#include "ZavTopSimpleForms.h"
#include "ZavfynProjectPilot.h"

namespace {

// Of work. Plain solids need a tenth; free forms that nothing explains would take minutes.
constexpr double MostSeconds = 2.5;           // for a whole run
constexpr double MostSecondsForMore = 0.4;    // to look for rougher features
constexpr double MostSecondsToBuild = 1.2;    // a tree again, to compare it with the solid
constexpr double MostSecondsToCompare = 0.3;  // to show where both differ
constexpr double SketchSag = 0.0005;  // of the mesh's size: a quarter of how far a feature may lie from the mesh

constexpr double NearEnough = 0.01;  // part of the volume by which rounded edges, which no feature makes, may be off

constexpr int MostDifferences = 3;    // steps towards the solid, where one has left something
constexpr double WorthAnother = 0.3;  // of what was off before: what is left after a step that is followed by another

constexpr unsigned MostSequences = 60000;  // that a search makes
constexpr std::size_t MostSearched = 100;  // candidates among which a second search does not take too long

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

// Of those that are among the candidates: splits that were tried on a finished tree are not.
ZavRefeatureVolume::Sequence PlacesOf(const QelCandidateList& features, const QelCandidateList& candidates) {
  ZavRefeatureVolume::Sequence places;
  for (const auto& feature : features)
    if (const auto at = std::find(candidates.begin(), candidates.end(), feature); feature && at != candidates.end())
      places.push_back(static_cast<unsigned>(at - candidates.begin()));
  return places;
}

// The area that a sequence explains, less some for what its features make and lose again.
double MeritOf(const QelFeatureSequence& sequence, const QelMeshPartition& partition) {
  const double cover = sequence.computeCurrentCoverArea(partition);
  const auto parameters = QelFeatureTreeInferenceParameters::getParametersFromCategory("Uniform");
  return cover - parameters.optimization.complexityWeight * sequence.computeComplexityTerm(cover);
}

}  // namespace

ZavHoxRefeatureImpl::ZavHoxRefeatureImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()), _Given(body), _Body(body) {
  SetTopData(data);
}

int ZavHoxRefeatureImpl::RunOperator() {
  _Outcome = {};
  _Recognition.reset();
  _TrianglesOf.clear();
  _SmallestExtrudeLength = -1;
  _MakesSolid = false;
  _KnownFaces = std::make_shared<QelFeatureDomainsComputation::Known>();
  struct Forms {
    ZavHoxRefeatureImpl& run;
    explicit Forms(ZavHoxRefeatureImpl& its) : run(its) { run.TakeSimpleForms(); }
    ~Forms() { run.DropSimpleForms(); }
  } const forms(*this);
  _Mesh = CreateMesh();
  if (!_Mesh) return 1;
  _KnownVolume = std::make_shared<ZavRefeatureVolume::Known>(*_Mesh);
  PassCheckpoint(5);
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) _PreferExtrude = false;

  const EditEffort effort(MostSeconds);
  const WorkOnce once;
  const MeasuredOnce faces;
  const double sag = SketchSag * _Mesh->computeBoundingSphere().second;
  _Recognition = std::make_unique<ZavRefeatureRecognition>(_Body, GetFactory(), GetTopData(), sag);
  _Recognition->SetTriangles(_TrianglesOf);
  _Recognition->RecognizeAllFeatures();
  _Recognition->UpdateFeaturesListBasedOnPreference(_PreferExtrude);
  _Recognition->RemoveRedundantExternalPadsWithDeco();
  _Outcome = CreateFeatureTree();
  if (!IsExact(_Outcome)) AddSmallSteps();
  if (RoughErrorOf(_Outcome) > NearEnough) BringNearer(FindUncoveredFaces());
  if (!IsExact(_Outcome)) AddOverlooked();
  if (!IsExact(_Outcome)) StartAnew();
  for (int i = 0; i < MostDifferences && !IsExact(_Outcome) && AddDifferences(); ++i) continue;
  FinishTree();
  CheckCoverage();
  NameGivenFaces();
  return 0;
}

void ZavHoxRefeatureImpl::DumpOutput(ZavHoxOutput& output) {
  _Outcome.tree ? _Outcome.tree->Dump(output) : ZavExtTopOperator::DumpOutput(output);
}

void ZavHoxRefeatureImpl::TakeSimpleForms() {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto simplify = ZavCreateTopSimpleForms(GetFactory(), &data, _Given);
  if (!simplify || simplify->Run() != 0 || !simplify->GetResult()) return;
  _Body = simplify->GetResult();
  ZavListPtrZavFace faces;
  _Given->GetAllFaces(faces);
  for (ZavFace* face : faces) {
    ZavListPtrZavGeometry images;
    journal.FindLasts(face, images);
    if (images.IsEmpty()) images.Append(face);
    for (const ZavGeometry* image : images) _GivenOf[static_cast<const ZavFace*>(image)] = face;
  }
}

void ZavHoxRefeatureImpl::DropSimpleForms() {
  if (_Body != _Given) GetFactory()->Remove(_Body);
  _Body = _Given;
  _GivenOf.clear();
}

ZavListPtrZavFace ZavHoxRefeatureImpl::GivenFacesOf(const ZavListPtrZavFace& faces) const {
  if (_Body == _Given) return faces;
  ZavListPtrZavFace given;
  for (const ZavFace* face : faces)
    if (const auto found = _GivenOf.find(face); found != _GivenOf.end()) given.AppendIfAbsent(found->second);
  return given;
}

void ZavHoxRefeatureImpl::NameGivenFaces() {
  if (_Body == _Given) return;
  for (const auto& feature : _Outcome.model->getFeatures()) {
    ZavListPtrZavFace own, deco, lateral;
    feature->GetFeatureBrepFaces(own), feature->SetFeatureBrepFaces(GivenFacesOf(own));
    feature->GetFeatureDecoBrepFaces(deco), feature->SetFeatureDecoBrepFaces(GivenFacesOf(deco));
    feature->GetFeatureLateralBrepFaces(lateral), feature->SetFeatureLateralBrepFaces(GivenFacesOf(lateral));
  }
}

std::unique_ptr<QelMesh> ZavHoxRefeatureImpl::CreateMesh() {
  const double area = _Body->GetArea();
  if (!_Body->IsVolumic() || !(area > 0)) return ZavHoxnull(), nullptr;
  // As many triangles for every solid. One that is thinner than they are long gets shorter ones.
  double step = 0.0115 * std::sqrt(area / std::sqrt(3));
  const ZavMathOBB box = _Body->GetOrientedBox();
  const double size = 2 * box.GetHalfLengths().Norm();
  const ZavMathVector& half = box.GetHalfLengths();
  const double thickness = 2 * std::min({half.GetX(), half.GetY(), half.GetZ()});
  if (thickness < GetFactory()->GetResolution()) return ZavHoxnull(), nullptr;
  if (step > thickness) {
    constexpr double Finest = 0.25;  // of the usual step: a foil would get millions of triangles
    _SmallestExtrudeLength = thickness / 2;
    step = std::max(_SmallestExtrudeLength, Finest * step);
    ZavHoxOutput::GetOut() << "Tessellation Step updated with OBB check\n";
  }
  ZavHoxTessellateParam parameters(std::min(std::max(0.5, step / 2), SketchSag * size / 2));
  parameters.SetStep(step);
  ZavTessPolyBodyBuilder builder(*_Body, parameters);
  auto mesh = builder.Run();
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  for (ZavFace* face : faces) _TrianglesOf.emplace_back(face, builder.GetTrianglesOf(face));
  mesh->computeFaceBarycenters();
  mesh->computeFaceNormalsAndAreas(1e-8);
  return mesh;
}

ZavHoxRefeatureImpl::Outcome ZavHoxRefeatureImpl::CreateFeatureTree(bool searches) {
  PassCheckpoint(50);
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  Outcome outcome;
  auto parameters = QelFeatureTreeInferenceParameters::getParametersFromCategory("Uniform");
  parameters.optimization.rollOutBudget = MostSequences;
  outcome.inference = std::make_unique<QelFeatureTreeInference>(*_Mesh, parameters);
  const double shortest = _Recognition->GetSmallestExtrudeLength();
  if (shortest > 0 && (_SmallestExtrudeLength < 0 || shortest < _SmallestExtrudeLength))
    _SmallestExtrudeLength = shortest;
  outcome.inference->setSmallestExtrudeLength(_SmallestExtrudeLength);
  outcome.inference->setKnown(_KnownFaces);
  outcome.inference->SetPostProcessSplits(_Recognition->GetExtraSplits());
  QelFeatureSequence sequence;
  if (searches && !candidates.empty()) {
    sequence = outcome.inference->optimizeFeatureTree(candidates, {});
    outcome.domains = outcome.inference->getOptimization()->getElementaryFeaturesDomains();
  } else {
    outcome.domains = std::get<0>(outcome.inference->computeFeatureDomains(candidates, {}, {}, {}));
  }
  SetSequence(outcome, std::move(sequence));
  return outcome;
}

void ZavHoxRefeatureImpl::SetSequence(Outcome& outcome, QelFeatureSequence sequence) {
  outcome.sequence = std::move(sequence);
  outcome.model = outcome.inference->generateFeatureTree(outcome.sequence.getSequenceFeatures(),
                                                         outcome.sequence.getSequenceFillets());
  outcome.tree = std::make_unique<ZavFeatureTree>(outcome.model.get());
  outcome.rebuilt.reset();
  outcome.difference.reset(), outcome.roughError.reset();
}

void ZavHoxRefeatureImpl::BringNearer(const ZavListPtrZavFace& unexplained) {
  const QelCandidateList built = _Outcome.sequence.getSequenceFeatures();
  const double before = RoughErrorOf(_Outcome);
  const bool findsMore = [&] {
    const EditEffort effort(MostSecondsForMore);
    const bool findsRibs = _Recognition->RecognizeWiderRibs();
    return (!unexplained.IsEmpty() && _Recognition->RecognizeMore(unexplained)) || findsRibs;
  }();
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  Outcome outcome = CreateFeatureTree(findsMore && candidates.size() <= MostSearched);
  const ZavRefeatureVolume volume(_KnownVolume, candidates);
  // By volume, and where that tells no difference, by the faces that they explain.
  QelFeatureSequence best;
  double least = 1e100, most = 0;
  for (const ZavRefeatureVolume::Sequence& start :
       {PlacesOf(built, candidates), PlacesOf(outcome.sequence.getSequenceFeatures(), candidates), {}}) {
    const ZavRefeatureVolume::Sequence improved = volume.Improve(start);
    const double error = volume.GetError(improved);
    QelFeatureSequence sequence = SequenceOf(outcome, improved);
    const double merit = MeritOf(sequence, outcome.inference->getPartition());
    if (error > least + NearEnough || (error > least - NearEnough && merit <= most)) continue;
    best = std::move(sequence), least = error, most = merit;
  }
  if (least > before) return;
  SetSequence(outcome, std::move(best));
  if (!IsNearer(_Outcome, outcome)) _Outcome = std::move(outcome);
}

void ZavHoxRefeatureImpl::AddSmallSteps() {
  const bool findsSome = [&] {
    const EditEffort effort(MostSecondsForMore);
    return _Recognition->RecognizeSmallSteps();
  }();
  if (!findsSome) return;
  Outcome outcome = CreateFeatureTree(false);
  static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);
  AddOverlooked();
}

bool ZavHoxRefeatureImpl::IsNearerWith(const std::vector<unsigned>& places, double mayLose) {
  Outcome& now = _Outcome;
  const double error = RoughErrorOf(now), difference = error > NearEnough ? 1 : DifferenceOf(now);
  Attempt before = std::move(static_cast<Attempt&>(now));
  SetSequence(now, SequenceOf(now, places));
  if (std::max(error, RoughErrorOf(now)) > NearEnough ? RoughErrorOf(now) < error
                                                      : DifferenceOf(now) < difference + mayLose)
    return true;
  static_cast<Attempt&>(now) = std::move(before);
  return false;
}

// The search goes by the faces that features explain, so small ones may seem not worth while. Those that leave the
// solid as it is fit into any tree: together, or else one after the other.
void ZavHoxRefeatureImpl::AddOverlooked() {
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  const double same = ZavRebuiltFeatureTree::GetSame(*_Body) / 2;
  const ZavRefeatureVolume volume(_KnownVolume, candidates);
  ZavRefeatureVolume::Sequence all = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates), more;
  for (unsigned place = 0; place < candidates.size(); ++place)
    if (std::ranges::find(all, place) == all.end() && volume.LeavesSolid(place)) more.push_back(place);
  if (more.empty()) return;
  std::ranges::copy(more, std::back_inserter(all));
  if (IsNearerWith(WithoutIdle(all, volume), -same) || more.size() < 2) return;
  const ZavRefeatureVolume::Sequence before = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates);
  const double difference = RoughErrorOf(_Outcome) > NearEnough ? 1 : DifferenceOf(_Outcome);
  for (const unsigned place : more) {
    if (IsExact(_Outcome) || EditEffort::IsSpent()) return;
    ZavRefeatureVolume::Sequence places = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates);
    places.push_back(place);
    IsNearerWith(places, -same);
  }
  // Many features for next to nothing only hide the others.
  if (RoughErrorOf(_Outcome) <= NearEnough && !IsExact(_Outcome) && DifferenceOf(_Outcome) > WorthAnother * difference)
    SetSequence(_Outcome, SequenceOf(_Outcome, before));
}

// Without features whose work the others do, as far as points and faces tell.
std::vector<unsigned> ZavHoxRefeatureImpl::WithoutIdle(std::vector<unsigned> places,
                                                       const ZavRefeatureVolume& volume) const {
  const double error = volume.GetError(places);
  for (std::size_t i = places.size(); i-- > 0;) {
    std::vector<unsigned> without = places;
    without.erase(without.begin() + static_cast<std::ptrdiff_t>(i));
    if (volume.GetError(without) > error) continue;
    ZavListPtrZavFace others;
    for (const unsigned place : without) others.Append(FacesOf(place));
    if (FacesOf(places[i]).Difference(others).IsEmpty()) places = std::move(without);
  }
  return places;
}

ZavListPtrZavFace ZavHoxRefeatureImpl::FacesOf(unsigned candidate) const {
  ZavListPtrZavFace faces;
  _Recognition->GetCandidates()[candidate]->getCADProfileSurface().GetFeatureBrepFaces(faces);
  return faces;
}

// Few rough features, with small ones after them, may do where those that explain most faces do not.
void ZavHoxRefeatureImpl::StartAnew() {
  if (EditEffort::IsSpent()) return;
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  const ZavRefeatureVolume::Sequence known = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates),
                                     places = ZavRefeatureVolume(_KnownVolume, candidates).Improve({});
  if (places.empty() || places == known) return;
  const double difference = DifferenceOf(_Outcome);
  Attempt before = std::move(static_cast<Attempt&>(_Outcome));
  SetSequence(_Outcome, SequenceOf(_Outcome, places));
  AddOverlooked();
  if (DifferenceOf(_Outcome) >= difference) static_cast<Attempt&>(_Outcome) = std::move(before);
}

bool ZavHoxRefeatureImpl::AddDifferences() {
  if (RoughErrorOf(_Outcome) > NearEnough) return false;
  ZavBody* made = RebuiltFrom(_Outcome)->CreateBody(*GetFactory());
  if (!made) return false;
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  auto place = static_cast<unsigned>(candidates.size());
  const bool findsSome = [&] {
    const EditEffort effort(MostSecondsForMore);
    return _Recognition->RecognizeDifferences(*made);
  }();
  GetFactory()->Remove(made);
  if (!findsSome) return false;
  Outcome outcome = CreateFeatureTree(false);
  ZavRefeatureVolume::Sequence places = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates);
  for (; place < candidates.size(); ++place) places.push_back(place);
  SetSequence(outcome, SequenceOf(outcome, places));
  const double before = DifferenceOf(_Outcome), now = DifferenceOf(outcome);
  if (now < before) _Outcome = std::move(outcome);
  return now < WorthAnother * before;
}

QelFeatureSequence ZavHoxRefeatureImpl::SequenceOf(const Outcome& outcome, const std::vector<unsigned>& places) const {
  QelFeatureSequence sequence;
  for (const unsigned place : places)
    sequence.addFeatureToSequence(_Recognition->GetCandidates()[place], place, outcome.domains.at(place),
                                  outcome.inference->getPartition());
  return sequence;
}

// By points, which take a tenth of what it takes to build the features.
double ZavHoxRefeatureImpl::RoughErrorOf(Outcome& outcome) const {
  if (!outcome.roughError) {
    QelCandidateList features = outcome.sequence.getSequenceFeatures();
    std::erase(features, nullptr);
    outcome.roughError = ZavRefeatureVolume(_KnownVolume, features).GetError(PlacesOf(features, features));
  }
  return *outcome.roughError;
}

bool ZavHoxRefeatureImpl::IsExact(Outcome& outcome) const {
  return RoughErrorOf(outcome) <= NearEnough && DifferenceOf(outcome) <= ZavRebuiltFeatureTree::GetSame(*_Body);
}

bool ZavHoxRefeatureImpl::IsNearer(Outcome& one, Outcome& other) const {
  const double error = RoughErrorOf(one), otherError = RoughErrorOf(other);
  if (std::min(error, otherError) > NearEnough || std::abs(error - otherError) > NearEnough) return error < otherError;
  return DifferenceOf(one) < DifferenceOf(other);
}

std::shared_ptr<const ZavRebuiltFeatureTree> ZavHoxRefeatureImpl::RebuiltFrom(Outcome& outcome) {
  if (!outcome.rebuilt) outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*outcome.tree);
  return outcome.rebuilt;
}

double ZavHoxRefeatureImpl::DifferenceOf(Outcome& outcome) const {
  const EditEffort effort(MostSecondsToBuild);
  if (!outcome.difference) outcome.difference = RebuiltFrom(outcome)->GetDifference(*_Body);
  return *outcome.difference;
}

const QelMeshPartition& ZavHoxRefeatureImpl::GetPartition() const {
  static const QelMeshPartition none;
  return _Outcome.inference ? _Outcome.inference->getPartition() : none;
}

// Faces that belong to no feature or, unless the tree makes the solid, do not lie on what it makes.
ZavListPtrZavFace ZavHoxRefeatureImpl::FindUncoveredFaces() const {
  ZavListPtrZavFace seen, uncovered;
  for (const auto& feature : _Outcome.model->getFeatures()) {
    ZavListPtrZavFace faces;
    feature->GetFeatureBrepFaces(faces);
    seen.AppendIfAbsent(faces);
  }
  if (_MakesSolid) {
    ZavListPtrZavFace faces;
    _Body->GetAllFaces(faces);
    return faces.Difference(seen);
  }
  std::vector<char> isMade(_Mesh->getFaces().size());
  for (const unsigned region :
       _Outcome.sequence.getSequenceDomains().getDomainRegions(QelFeatureDomains::PositiveCover))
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

void ZavHoxRefeatureImpl::LeaveOut(const std::map<int, std::string>& features) {
  const QelFeatureSequence& all = _Outcome.sequence;
  QelFeatureSequence rest;
  int place = 0;  // in the tree, which has none for a candidate that the search left out
  for (std::size_t i = 0; i < all.getSequenceFeatures().size(); ++i) {
    const auto& feature = all.getSequenceFeatures()[i];
    if (!feature || features.contains(place++)) continue;
    const std::vector<unsigned>& numbers = all.getSequenceFeaturesIdx();
    rest.addFeatureToSequence(feature, i < numbers.size() ? numbers[i] : 0, all.getSequenceFeaturesDomains().at(i),
                              GetPartition());
  }
  SetSequence(_Outcome, std::move(rest));
}

void ZavHoxRefeatureImpl::FinishTree() {
  const EditEffort effort(MostSecondsToBuild);
  const ZavRefeatureOrder order(_Outcome.sequence.getSequenceFeatures());
  const QelFeatureSequence before = _Outcome.sequence;
  auto rebuilt = RebuiltFrom(_Outcome);
  if (!std::is_sorted(order.places.begin(), order.places.end())) {
    SetSequence(_Outcome, InOrder(order));
    const auto other = order.isSure ? nullptr : RebuiltFrom(_Outcome);
    if (other && other->GetDifference(*_Body) > rebuilt->GetDifference(*_Body) + ZavRebuiltFeatureTree::GetSame(*_Body))
      SetSequence(_Outcome, before);
    else if (other)
      rebuilt = other;
  }
  // A single feature tells more than none, even where the kernel cannot build it.
  if (const std::size_t failed = rebuilt->GetFailed().size();
      failed > 0 && failed < _Outcome.model->getFeatures().size()) {
    LeaveOut(rebuilt->GetFailed());
    rebuilt = RebuiltFrom(_Outcome);
  }
  _MakesSolid = rebuilt->IsSameAs(*_Body);
  if (_MakesSolid)
    NameFacesMade();
  else if (GetWarningMode() != NoWarnings)
    WarnOf("TopOpInRefeatureOpePartialResult_WNG_9167", ShowDifferences(*rebuilt));
}

ZavListPtrZavBody ZavHoxRefeatureImpl::ShowDifferences(const ZavRebuiltFeatureTree& rebuilt) const {
  const EditEffort effort(MostSecondsToCompare);
  return rebuilt.CreateDifferences(*_Body, *GetFactory());
}

// Recognition may have found a feature by some of its faces only.
void ZavHoxRefeatureImpl::NameFacesMade() {
  const double tolerance = 2 * SketchSag * _Mesh->computeBoundingSphere().second;
  for (ZavFace* face : FindUncoveredFaces()) {
    ZavMathVector normal;
    if (!_Body->GetOutwardNormal(face, face->GetInnerParam(), normal)) continue;
    const ZavMathVector from = face->GetInnerPoint() - ZavMathPoint();
    const Eigen::Vector3d place(from.GetX(), from.GetY(), from.GetZ()),
        out(normal.GetX(), normal.GetY(), normal.GetZ());
    for (const auto& feature : _Outcome.sequence.getSequenceFeatures()) {
      if (!feature) continue;
      const bool isSplit = feature->getActionType() == QelDigitizationProfileShape::Surface;  // without an inside
      if (!(isSplit ? feature->coversPoint(place, tolerance)
                    : feature->coversPoint(place, out, tolerance) || feature->isLimitFace(place, out, tolerance)))
        continue;
      ZavListPtrZavFace faces;
      feature->getCADProfileSurface().GetFeatureBrepFaces(faces);
      faces.AppendIfAbsent(face);
      feature->getCADProfileSurface().SetFeatureBrepFaces(faces);
      break;
    }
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
