#include "ZavHoxRefeatureImpl.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

#include "EditEffort.h"
#include "MeasuredOnce.h"
#include "WorkOnce.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxRefeatureLimits.h"
#include "ZavHoxTessBody.h"
#include "ZavHoxnull.h"
#include "ZavMathOBB.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavRefeatureVolume.h"
#include "ZavTessPolyBodyBuilder.h"
#include "ZavfynProjectPilot.h"

using namespace ZavHoxRefeatureLimits;

namespace {

// Of work. Plain solids need a tenth; free forms that nothing explains would take minutes.
constexpr double MostSeconds = 3;              // to find the tree
constexpr double MostSecondsToGive = 3.5;      // until the end, when what is left goes into building the tree
constexpr double LeastSecondsToFinish = 0.5;   // it, also where the search has used up all, or more
constexpr double LeastSecondsToBuild = 1;      // a fair tree: without what is not built yet, the rest would be far off
constexpr double Fair = 0.1;                   // part of the volume
constexpr double MostSecondsForStack = 3;      // to take it as a stack of layers
constexpr double MostSecondsForRelief = 4.5;   // or as it looks along one direction
constexpr double MostSecondsForLastWay = 2.5;  // the same for small solids, after all else
constexpr double MostSecondsForPieces = 2;     // to explain where a tree that nearly gives the solid differs: of a
constexpr double MostSecondsForSome = 1.4;     // large one each takes longer, and there are more
constexpr double MostSecondsForMany = 1;       // of a very large one

constexpr double UsualTriangles = 60000, ManyTriangles = 180000;
constexpr double WorkOfTriangle = 1e-5;  // beyond the usual ones
constexpr double WorkOfFace = 4e-3;      // for what comes before the search; counted at once where there are very many
constexpr double MostLonger = 3;         // times, where there are more

constexpr std::size_t ManyFaces = 30;  // of a solid: to choose among all that fits takes longer than layers do
constexpr std::size_t VeryManyFaces = 100;

constexpr unsigned MostSequences = 60000;  // that a search makes

}  // namespace

ZavHoxRefeatureImpl::ZavHoxRefeatureImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()), _Given(body), _Plain(body), _Body(body) {
  SetTopData(data);
}

// One way after the other has its own work.
class ZavHoxRefeatureImpl::WorkLimit {
 public:
  void Start(double work) { End(), _Effort.emplace(work); }
  void End() { _Effort.reset(); }

 private:
  std::optional<EditEffort> _Effort;
};

int ZavHoxRefeatureImpl::RunOperator() {
  Begin();
  struct Forms {
    ZavHoxRefeatureImpl& run;
    explicit Forms(ZavHoxRefeatureImpl& its) : run(its) { run.TakeOffThreads(), run.TakeSimpleForms(); }
    ~Forms() { run.DropSimpleForms(); }
  } const forms(*this);
  const WorkOnce once;
  _Mesh = CreateMesh();
  if (!_Mesh) return 1;
  _KnownVolume = std::make_shared<ZavRefeatureVolume::Known>(*_Mesh);
  PassCheckpoint(5);

  constexpr double Endless = 1e6;
  const EditEffort whole(Endless);  // counts, while others limit
  WorkLimit limit;
  limit.Start(MostSeconds);
  EditEffort::Spend(WorkOfTriangle * std::max(0., double(_Mesh->getFaces().size()) - UsualTriangles));
  EditEffort::Spend(WorkOfFace * std::max(0., double(_TrianglesOf.size()) - double(VeryManyFaces)));
  const MeasuredOnce faces;
  RecognizeFeatures();
  const bool isExact = IsExact(_Outcome);
  if (!isExact && _IsWithoutRounds) return 0;  // whoever took them off has other ways
  if (isExact || IsVeryLarge() || !TakeWithoutRounds()) {
    TakeBestWay(isExact, limit);
    AddPieces(limit);
    FinishTree();
  }
  CheckCoverage();
  NameGivenFaces();
  limit.End(), AddThreads();
  return 0;
}

void ZavHoxRefeatureImpl::Begin() {
  RemoveAllWarnings();
  _Outcome = {};
  _Recognition.reset();
  _Sharp = {};
  _TrianglesOf.clear();
  _SmallestExtrudeLength = -1;
  _MakesSolid = _IsInOrder = false, _TakesFreeForms = true;
  _KnownFaces = std::make_shared<QelFeatureDomainsComputation::Known>();
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) _PreferExtrude = false;
}

bool ZavHoxRefeatureImpl::IsLarge() const {
  return _TrianglesOf.size() > ManyFaces;
}

bool ZavHoxRefeatureImpl::IsVeryLarge() const {
  return _TrianglesOf.size() > VeryManyFaces;
}

void ZavHoxRefeatureImpl::RecognizeFeatures() {
  const double sag = SketchSag * _Mesh->computeBoundingSphere().second;
  _Recognition = std::make_unique<ZavRefeatureRecognition>(_Body, GetFactory(), GetTopData(), sag);
  _Recognition->SetTriangles(_TrianglesOf);
  _Recognition->RecognizeAllFeatures(!IsVeryLarge());
  _Recognition->UpdateFeaturesListBasedOnPreference(_PreferExtrude);
  _Recognition->RemoveRedundantExternalPadsWithDeco();
  _Outcome = CreateFeatureTree();
}

void ZavHoxRefeatureImpl::TakeBestWay(bool isExact, WorkLimit& limit) {
  const bool findsSteps = (!isExact || MayBePieces()) && FindSmallSteps();
  const bool isShort = !IsVeryLarge() && (findsSteps || (isExact && HasSplits())) && TakeShortest();
  const std::size_t withoutLayers = _Recognition->GetCandidates().size();
  std::optional<Attempt> stack;  // that is nearly exact
  // Other features are easier to edit than a relief, but for very large solids they take too long to find.
  const bool hasRelief = IsLarge() && !isExact && !isShort && _Recognition->CountRelief() > 0;
  const bool isDone = isExact || isShort || (IsLarge() && TakeLayers(stack, hasRelief, limit));
  // Whatever else would be found is hardly nearer than that.
  const bool isNear = isDone || (IsVeryLarge() && stack);
  if (!isNear && (findsSteps || RoughErrorOf(_Outcome) <= NearEnough)) {
    const EditEffort some(IsVeryLarge() ? MostSecondsForMany : MostSeconds);
    AddOverlooked(withoutLayers);
  }
  if (!IsLarge() && !IsExact(_Outcome)) TakeLayers(stack, false, limit);
  if (hasRelief && !IsVeryLarge() && !IsExact(_Outcome)) TakeRelief(limit);
  if (!isNear && !IsExact(_Outcome) && RoughErrorOf(_Outcome) > NearEnough) BringNearer(FindUncoveredFaces());
  if (stack && !IsExact(_Outcome) && IsNearer(*stack, _Outcome)) static_cast<Attempt&>(_Outcome) = std::move(*stack);
}

bool ZavHoxRefeatureImpl::TakeLayers(std::optional<Attempt>& stack, bool hasRelief, WorkLimit& limit) {
  const double left = EditEffort::Left(MostSeconds), before = EditEffort::Worked();
  limit.Start(hasRelief ? MostSecondsForStack / 3 : MostSecondsForStack);
  const bool isDone = TakeStack(stack, IsVeryLarge(), IsVeryLarge() && !hasRelief ? FewPieces : NearEnough) ||
                      (hasRelief && IsVeryLarge() && TakeRelief(limit));
  limit.Start(std::max(left - (EditEffort::Worked() - before), MostSecondsForMore));
  return isDone;
}

bool ZavHoxRefeatureImpl::TakeRelief(WorkLimit& limit) {
  const double left = EditEffort::Left(MostSeconds);
  limit.Start(MostSecondsForRelief);
  const bool isDone = TakeRelief();
  limit.Start(left);
  return isDone;
}

void ZavHoxRefeatureImpl::AddPieces(WorkLimit& limit) {
  const double forPieces = IsVeryLarge() ? MostSecondsForMany : IsLarge() ? MostSecondsForSome : MostSecondsForPieces;
  const double toGive = MostSecondsToGive - WorkOfFace * static_cast<double>(_TrianglesOf.size());
  limit.Start(std::max(forPieces, toGive - EditEffort::Worked() - LeastSecondsToFinish));
  for (int i = 0; i < MostDifferences && !IsExact(_Outcome) && AddDifferences(); ++i) continue;
  if (!IsLarge() && !IsExact(_Outcome)) limit.Start(MostSecondsForLastWay), TakeRelief();
  const bool isBuilt = _Outcome.rebuilt && _Outcome.rebuilt->IsComplete();
  const double least = isBuilt || RoughErrorOf(_Outcome) > Fair ? LeastSecondsToFinish : LeastSecondsToBuild;
  limit.Start(std::max(toGive - EditEffort::Worked(), least));
}

void ZavHoxRefeatureImpl::DumpOutput(ZavHoxOutput& output) {
  _Outcome.tree ? _Outcome.tree->Dump(output) : ZavExtTopOperator::DumpOutput(output);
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
  const auto meshWith = [&](double longest) {
    ZavHoxTessellateParam parameters(std::min(std::max(0.5, step / 2), SketchSag * size / 2));
    parameters.SetStep(longest);
    auto builder = std::make_unique<ZavTessPolyBodyBuilder>(*_Body, parameters);
    auto made = builder->Run();
    return std::pair(std::move(builder), std::move(made));
  };
  auto [builder, mesh] = meshWith(step);
  // The narrow strips of long round faces, as profiles have hundreds of, may do with longer triangles.
  const double excess = double(mesh->getFaces().size()) / ManyTriangles;
  if (excess > 1) std::tie(builder, mesh) = meshWith(step * std::min(excess, MostLonger));
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  for (ZavFace* face : faces) _TrianglesOf.emplace_back(face, builder->GetTrianglesOf(face));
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
  outcome.tree = std::make_shared<ZavFeatureTree>(outcome.model.get());
  outcome.rebuilt.reset(), outcome.begun.reset();
  outcome.difference.reset(), outcome.roughError.reset();
}

void ZavHoxRefeatureImpl::SetSequence(Outcome& outcome, const std::vector<unsigned>& places, const Attempt& before) {
  SetSequence(outcome, SequenceOf(outcome, places));
  const QelCandidateList& first = before.sequence.getSequenceFeatures();
  const QelCandidateList& all = outcome.sequence.getSequenceFeatures();
  const bool goesOn = first.size() <= all.size() && std::equal(first.begin(), first.end(), all.begin());
  if (goesOn && before.rebuilt && before.rebuilt->IsComplete()) outcome.begun = before.rebuilt;
}

QelFeatureSequence ZavHoxRefeatureImpl::SequenceOf(const Outcome& outcome, const std::vector<unsigned>& places) const {
  QelFeatureSequence sequence;
  for (const unsigned place : places)
    sequence.addFeatureToSequence(_Recognition->GetCandidates()[place], place, outcome.domains.at(place),
                                  outcome.inference->getPartition());
  return sequence;
}

// By points, which take a tenth of what it takes to build the features, but do not know surfaces at which some end, and
// windows in their profiles.
double ZavHoxRefeatureImpl::RoughErrorOf(Attempt& outcome) const {
  if (!outcome.roughError) {
    QelCandidateList features = outcome.sequence.getSequenceFeatures();
    std::erase(features, nullptr);
    const auto isUnknown = [](const auto& feature) {
      const auto [first, second] = feature->getCADProfileSurface().getUpToSurfaceModes();
      const ZavBody* profile = feature->getDigitizationProfile()->getProfileBody();
      return first || second || (profile && profile->GetNbDomains() > 1);
    };
    if (std::ranges::any_of(features, isUnknown)) return *(outcome.roughError = DifferenceOf(outcome));
    outcome.roughError = ZavRefeatureVolume(_KnownVolume, features).GetError(PlacesOf(features, features));
  }
  return *outcome.roughError;
}

bool ZavHoxRefeatureImpl::IsExact(Attempt& outcome) const {
  return RoughErrorOf(outcome) <= FewPieces && DifferenceOf(outcome) <= ZavRebuiltFeatureTree::GetSame(*_Body);
}

// What is missing in one place and too much in another may balance each other, which points tell.
bool ZavHoxRefeatureImpl::IsNearer(Attempt& one, Attempt& other) const {
  constexpr double Visible = 5e-4;
  const double error = RoughErrorOf(one), otherError = RoughErrorOf(other);
  constexpr double Broken = 0.3;  // features that meet badly may leave the kernel hardly anything
  if (std::max(error, otherError) <= FewPieces && std::max(DifferenceOf(one), DifferenceOf(other)) > Broken)
    return DifferenceOf(one) < DifferenceOf(other);
  if (std::min(error, otherError) > NearEnough || std::abs(error - otherError) > NearEnough) return error < otherError;
  if (IsExact(one) || IsExact(other) || std::abs(error - otherError) <= Visible)
    return DifferenceOf(one) < DifferenceOf(other);
  return error < otherError;
}

std::shared_ptr<const ZavRebuiltFeatureTree> ZavHoxRefeatureImpl::RebuiltFrom(Attempt& outcome) {
  if (!outcome.rebuilt)
    outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*outcome.tree, outcome.begun.get());
  return outcome.rebuilt;
}

double ZavHoxRefeatureImpl::DifferenceOf(Attempt& outcome) const {
  const EditEffort effort(MostSecondsToBuild);
  if (!outcome.difference) {
    outcome.difference = RebuiltFrom(outcome)->GetDifference(*_Body);
    // Simple forms may lie farther from the solid than the features that were drawn.
    if (_Body != _Plain)
      outcome.difference = std::min(*outcome.difference, RebuiltFrom(outcome)->GetDifference(*_Plain));
  }
  return *outcome.difference;
}

const QelMeshPartition& ZavHoxRefeatureImpl::GetPartition() const {
  static const QelMeshPartition none;
  return _Outcome.inference ? _Outcome.inference->getPartition() : none;
}

ZavRefeatureVolume::Sequence ZavHoxRefeatureImpl::PlacesOf(const QelCandidateList& features,
                                                           const QelCandidateList& candidates) {
  ZavRefeatureVolume::Sequence places;
  for (const auto& feature : features)
    if (const auto at = std::find(candidates.begin(), candidates.end(), feature); feature && at != candidates.end())
      places.push_back(static_cast<unsigned>(at - candidates.begin()));
  return places;
}
