#include "ZavHoxRefeatureImpl.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <ranges>
#include <tuple>

#include "EditEffort.h"
#include "MeasuredOnce.h"
#include "QelCADFeatureTree.h"
#include "QelCADSplit.h"
#include "WorkOnce.h"
#include "ZavError.h"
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
#include "ZavTopWithoutRounds.h"
#include "ZavfynProjectPilot.h"

namespace {

// Of work. Plain solids need a tenth; free forms that nothing explains would take minutes.
constexpr double MostSeconds = 3;                 // to find the tree
constexpr double MostSecondsToGive = 3.5;         // until the end, when what is left goes into building the tree
constexpr double LeastSecondsToFinish = 0.5;      // it, also where the search has used up all, or more
constexpr double MostSecondsForMore = 0.4;        // to look for rougher features
constexpr double MostSecondsForShortest = 1;      // to look for a tree with fewer features
constexpr double MostSecondsForStack = 3;         // to take it as a stack of layers
constexpr double MostSecondsForRelief = 4.5;      // or as it looks along one direction
constexpr double MostSecondsForLastWay = 2.5;     // the same for small solids, after all else
constexpr double MostSecondsWithoutRounds = 1.5;  // for the solid before its edges were rounded
constexpr double MostSecondsForPieces = 2;        // to explain where a tree that nearly gives the solid differs: of a
constexpr double MostSecondsForSome = 1.4;        // large one each takes longer, and there are more
constexpr double MostSecondsForMany = 1;          // of a very large one
constexpr double MostSecondsToBuild = 2.2;        // a tree again, to compare it with the solid
constexpr double MostSecondsOfThread = 3;         // to cut one into the solid
constexpr double MostSecondsToCompare = 0.3;      // to show where both differ
constexpr double SketchSag = 0.0005;  // of the mesh's size: a quarter of how far a feature may lie from the mesh

constexpr double UsualTriangles = 60000, ManyTriangles = 180000;
constexpr double WorkOfTriangle = 1e-5;  // beyond the usual ones
constexpr double WorkOfFace = 4e-3;      // for what comes before the search; counted at once where there are very many
constexpr double MostLonger = 3;         // times, where there are more

constexpr double NearEnough = 0.01;  // part of the volume by which rounded edges, which no feature makes, may be off

constexpr double FewPieces = 0.05;  // part of the volume by which a tree may be off that pieces complete
constexpr int MostRounds = 3;       // of steps towards the solid, where some have left something
constexpr int MostDifferences = 5;  // the same, for what each leaves

constexpr std::size_t ManyFaces = 30;  // of a solid: to choose among all that fits takes longer than layers do
constexpr std::size_t VeryManyFaces = 100;

constexpr std::size_t FewSteps = 8;  // that may be tried one by one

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

bool IsHole(const QelDigitizationProfileShape* feature) {
  if (const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(feature)) return extrude->GetHoleNavigatorItf();
  const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(feature);
  return revolve && revolve->GetHoleNavigatorItf();
}

// The area that a sequence explains, less some for what its features make and lose again.
double MeritOf(const QelFeatureSequence& sequence, const QelMeshPartition& partition) {
  const double cover = sequence.computeCurrentCoverArea(partition);
  const auto parameters = QelFeatureTreeInferenceParameters::getParametersFromCategory("Uniform");
  return cover - parameters.optimization.complexityWeight * sequence.computeComplexityTerm(cover);
}

using Origins = std::unordered_map<const ZavFace*, ZavFace*>;

// Of the faces that a step left of a body.
Origins OriginsOf(ZavHoxJournalList& journal, const ZavBody& before) {
  Origins origins;
  ZavListPtrZavFace faces;
  before.GetAllFaces(faces);
  for (ZavFace* face : faces) {
    ZavListPtrZavGeometry images;
    journal.FindLasts(face, images);
    if (images.IsEmpty()) images.Append(face);
    for (const ZavGeometry* image : images) origins[static_cast<const ZavFace*>(image)] = face;
  }
  return origins;
}

ZavListPtrZavFace OriginalsOf(const ZavListPtrZavFace& faces, const Origins& origins) {
  ZavListPtrZavFace originals;
  for (const ZavFace* face : faces)
    if (const auto found = origins.find(face); found != origins.end() && found->second)
      originals.AppendIfAbsent(found->second);
  return originals;
}

void NameOriginals(const QelCADFeatureTree& tree, const Origins& origins) {
  for (const auto& feature : tree.getFeatures()) {
    ZavListPtrZavFace own, deco, lateral;
    feature->GetFeatureBrepFaces(own), feature->SetFeatureBrepFaces(own = OriginalsOf(own, origins));
    feature->GetFeatureDecoBrepFaces(deco), feature->SetFeatureDecoBrepFaces(deco = OriginalsOf(deco, origins));
    feature->GetFeatureLateralBrepFaces(lateral);
    feature->SetFeatureLateralBrepFaces(lateral = OriginalsOf(lateral, origins));
  }
}

}  // namespace

ZavHoxRefeatureImpl::ZavHoxRefeatureImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body)
    : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()), _Given(body), _Plain(body), _Body(body) {
  SetTopData(data);
}

ZavHoxRefeatureImpl::Temporary::~Temporary() {
  if (body) factory->Remove(body);
}

int ZavHoxRefeatureImpl::RunOperator() {
  RemoveAllWarnings();
  _Outcome = {};
  _Recognition.reset();
  _Sharp = {};
  _TrianglesOf.clear();
  _SmallestExtrudeLength = -1;
  _MakesSolid = _IsInOrder = false, _TakesFreeForms = true;
  _KnownFaces = std::make_shared<QelFeatureDomainsComputation::Known>();
  struct Forms {
    ZavHoxRefeatureImpl& run;
    explicit Forms(ZavHoxRefeatureImpl& its) : run(its) { run.TakeOffThreads(), run.TakeSimpleForms(); }
    ~Forms() { run.DropSimpleForms(); }
  } const forms(*this);
  _Mesh = CreateMesh();
  if (!_Mesh) return 1;
  _KnownVolume = std::make_shared<ZavRefeatureVolume::Known>(*_Mesh);
  PassCheckpoint(5);
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) _PreferExtrude = false;

  constexpr double Endless = 1e6;
  const EditEffort whole(Endless);  // counts, while others limit
  std::optional<EditEffort> effort(std::in_place, MostSeconds);
  EditEffort::Spend(WorkOfTriangle * std::max(0., double(_Mesh->getFaces().size()) - UsualTriangles));
  EditEffort::Spend(WorkOfFace * std::max(0., double(_TrianglesOf.size()) - double(VeryManyFaces)));
  const WorkOnce once;
  const MeasuredOnce faces;
  const double sag = SketchSag * _Mesh->computeBoundingSphere().second;
  _Recognition = std::make_unique<ZavRefeatureRecognition>(_Body, GetFactory(), GetTopData(), sag);
  _Recognition->SetTriangles(_TrianglesOf);
  const bool isLarge = _TrianglesOf.size() > ManyFaces, isVeryLarge = _TrianglesOf.size() > VeryManyFaces;
  _Recognition->RecognizeAllFeatures(!isVeryLarge);
  _Recognition->UpdateFeaturesListBasedOnPreference(_PreferExtrude);
  _Recognition->RemoveRedundantExternalPadsWithDeco();
  _Outcome = CreateFeatureTree();
  const bool isExact = IsExact(_Outcome);
  if (!isExact && _IsWithoutRounds) return 0;  // whoever took them off has other ways
  if (!isExact && !isVeryLarge && TakeWithoutRounds()) {
    CheckCoverage();
    NameGivenFaces();
    effort.reset(), AddThreads();
    return 0;
  }
  const bool findsSteps = (!isExact || MayBePieces()) && FindSmallSteps();
  const bool isShort = !isVeryLarge && (findsSteps || (isExact && HasSplits())) && TakeShortest();
  bool isDone = isExact || isShort;
  std::optional<Attempt> stack;  // that is nearly exact
  const auto restart = [&](double work) { effort.reset(), effort.emplace(work); };
  // Other features are easier to edit than a relief, but for very large solids they take too long to find.
  const bool hasRelief = isLarge && !isDone && _Recognition->CountRelief() > 0;
  const auto takeRelief = [&] {
    const double left = EditEffort::Left(MostSeconds);
    restart(MostSecondsForRelief), isDone = TakeRelief(), restart(left);
  };
  const auto takeStack = [&] {
    const double left = EditEffort::Left(MostSeconds), before = EditEffort::Worked();
    restart(hasRelief && !isVeryLarge ? MostSecondsForStack / 3 : MostSecondsForStack);
    isDone = isDone || TakeStack(stack, isVeryLarge, isVeryLarge && !hasRelief ? FewPieces : NearEnough);
    if (hasRelief && isVeryLarge && !isDone) takeRelief();
    restart(std::max(left - (EditEffort::Worked() - before), MostSecondsForMore));
  };
  const std::size_t withoutLayers = _Recognition->GetCandidates().size();
  if (isLarge) takeStack();
  // Whatever else would be found is hardly nearer than that.
  const bool isNear = isDone || (isVeryLarge && stack);
  if (!isNear && (findsSteps || RoughErrorOf(_Outcome) <= NearEnough)) {
    const EditEffort some(isVeryLarge ? MostSecondsForMany : MostSeconds);
    AddOverlooked(withoutLayers);
  }
  if (!isLarge && !IsExact(_Outcome)) takeStack();
  if (hasRelief && !isVeryLarge && !IsExact(_Outcome)) takeRelief();
  if (!isNear && !IsExact(_Outcome) && RoughErrorOf(_Outcome) > NearEnough) BringNearer(FindUncoveredFaces());
  if (stack && !IsExact(_Outcome) && IsNearer(*stack, _Outcome)) static_cast<Attempt&>(_Outcome) = std::move(*stack);
  const double forPieces = isVeryLarge ? MostSecondsForMany : isLarge ? MostSecondsForSome : MostSecondsForPieces;
  const double toGive = MostSecondsToGive - WorkOfFace * static_cast<double>(_TrianglesOf.size());
  restart(std::max(forPieces, toGive - EditEffort::Worked() - LeastSecondsToFinish));
  for (int i = 0; i < MostDifferences && !IsExact(_Outcome) && AddDifferences(); ++i) continue;
  if (!isLarge && !IsExact(_Outcome)) restart(MostSecondsForLastWay), TakeRelief();
  restart(std::max(toGive - EditEffort::Worked(), LeastSecondsToFinish));
  FinishTree();
  CheckCoverage();
  NameGivenFaces();
  effort.reset(), AddThreads();
  return 0;
}

void ZavHoxRefeatureImpl::DumpOutput(ZavHoxOutput& output) {
  _Outcome.tree ? _Outcome.tree->Dump(output) : ZavExtTopOperator::DumpOutput(output);
}

void ZavHoxRefeatureImpl::TakeOffThreads() {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto takeOff = ZavCreateTopWithoutThreads(GetFactory(), &data, _Given);
  if (!takeOff || takeOff->Run() != 0 || !takeOff->GetResult()) return;
  _Body = _Plain = takeOff->GetResult();
  _Threads = takeOff->GetThreads();
  _GivenOf = OriginsOf(journal, *_Given);
}

void ZavHoxRefeatureImpl::AddThreads() {
  if (_Threads.empty()) return;
  const auto begun = RebuiltFrom(_Outcome);
  const auto threads = std::exchange(_Threads, {});
  for (const ZavTopWithoutThreads::Thread& thread : threads)
    if (const auto feature = _Recognition->CreateThread(thread)) _Outcome.model->addProfileSurfaceFeature(feature);
  _Outcome.tree = std::make_shared<ZavFeatureTree>(_Outcome.model.get());
  const EditEffort effort(MostSecondsOfThread * static_cast<double>(threads.size()));
  _Outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*_Outcome.tree, begun.get());
  if (!_MakesSolid || _Outcome.rebuilt->HasThreadsOf(*_Given)) return;
  _MakesSolid = false;
  if (GetWarningMode() != NoWarnings)
    WarnOf("TopOpInRefeatureOpePartialResult_WNG_9167", _Outcome.rebuilt->CreateDifferences(*_Given, *GetFactory()));
}

void ZavHoxRefeatureImpl::TakeSimpleForms() {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto simplify = ZavCreateTopSimpleForms(GetFactory(), &data, _Plain);
  if (!simplify || simplify->Run() != 0 || !simplify->GetResult()) return;
  _Body = simplify->GetResult();
  Origins origins = OriginsOf(journal, *_Plain);
  if (_Plain != _Given)
    for (auto& [face, origin] : origins) {
      const auto given = _GivenOf.find(origin);
      origin = given == _GivenOf.end() ? nullptr : given->second;
    }
  _GivenOf = std::move(origins);
}

void ZavHoxRefeatureImpl::DropSimpleForms() {
  if (_Body != _Plain) GetFactory()->Remove(_Body);
  if (_Plain != _Given) GetFactory()->Remove(_Plain);
  _Body = _Plain = _Given;
  for (const ZavTopWithoutThreads::Thread& thread : std::exchange(_Threads, {}))  // of a run that did not end
    for (ZavBody* body : {thread.profile, thread.guide, thread.ends[0], thread.ends[1]})
      if (body) GetFactory()->Remove(body);
  _GivenOf.clear();
}

ZavListPtrZavFace ZavHoxRefeatureImpl::GivenFacesOf(const ZavListPtrZavFace& faces) const {
  return _Body == _Given ? faces : OriginalsOf(faces, _GivenOf);
}

void ZavHoxRefeatureImpl::NameGivenFaces() {
  if (_Body != _Given) NameOriginals(*_Outcome.model, _GivenOf);
}

bool ZavHoxRefeatureImpl::TakeWithoutRounds() {
  const EditEffort effort(MostSecondsWithoutRounds);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto sharpen = ZavCreateTopWithoutRounds(GetFactory(), &data, _Body);
  try {
    if (!sharpen || sharpen->Run() != 0 || !sharpen->GetResult()) return false;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return false;  // it takes too long
  }
  Temporary sharp(GetFactory(), sharpen->GetResult());
  ZavHoxRefeatureImpl run(GetFactory(), GetTopData(), sharp.body);
  run.SetWarningMode(NoWarnings), run._PreferExtrude = _PreferExtrude, run._IsWithoutRounds = true;
  if (run.RunOperator() != 0 || !run._MakesSolid) return false;
  QelFilletList fillets;
  for (const ZavTopWithoutRounds::Round& round : sharpen->GetRounds()) {
    QelCADEdgeFillet::PointLists places;
    for (const auto& edge : round.places) {
      places.emplace_back();
      for (const ZavMathPoint& place : edge) places.back().emplace_back(place.GetX(), place.GetY(), place.GetZ());
    }
    fillets.push_back(std::make_shared<QelDigitizationFillet>());
    fillets.back()->setPointsNearEdge(places), fillets.back()->setRadius(round.radius);
  }
  const auto begun = run._Outcome.rebuilt;
  QelFeatureSequence sequence = run._Outcome.sequence;
  sequence.setSequenceFillets(fillets);
  run.SetSequence(run._Outcome, std::move(sequence));
  run._Outcome.begun = begun;
  if (DifferenceOf(run._Outcome) > ZavRebuiltFeatureTree::GetSame(*_Body)) return false;
  NameOriginals(*run._Outcome.model, OriginsOf(journal, *_Body));
  for (std::size_t i = 0; i < fillets.size(); ++i) {
    ZavListPtrZavFace faces = sharpen->GetRounds()[i].faces;
    fillets[i]->SetFeatureBrepFaces(faces);
  }
  std::swap(_Sharp, sharp);
  std::swap(_Mesh, run._Mesh), std::swap(_Recognition, run._Recognition), std::swap(_Outcome, run._Outcome);
  return _MakesSolid = true;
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
  if (IsNearer(_Outcome, outcome)) static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);  // it knows the new candidates, too
  if (!IsExact(_Outcome)) AddOverlooked(candidates.size());
}

bool ZavHoxRefeatureImpl::FindSmallSteps() {
  const bool findsSome = [&] {
    const EditEffort effort(MostSecondsForMore);
    return _Recognition->RecognizeSmallSteps();
  }();
  if (!findsSome) return false;
  Outcome outcome = CreateFeatureTree(false);
  static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);
  return true;
}

bool ZavHoxRefeatureImpl::IsNearerWith(const std::vector<unsigned>& places) {
  Attempt before = _Outcome;
  SetSequence(_Outcome, places, before);
  if (IsNearer(_Outcome, before)) return true;
  static_cast<Attempt&>(_Outcome) = std::move(before);
  return false;
}

// The search goes by the faces that features explain, so small ones may seem not worth while. Those that leave the
// solid as it is fit into any tree, also into one that began with something else.
void ZavHoxRefeatureImpl::AddOverlooked(std::size_t among) {
  QelCandidateList candidates = _Recognition->GetCandidates();
  candidates.resize(std::min(among, candidates.size()));
  const ZavRefeatureVolume volume(_KnownVolume, candidates);
  ZavRefeatureVolume::Sequence fitting;
  for (unsigned place = 0; place < candidates.size(); ++place)
    if (volume.LeavesSolid(place)) fitting.push_back(place);
  const ZavRefeatureVolume::Sequence known = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates),
                                     start = volume.FindStart(known, fitting);
  ZavRefeatureVolume::Sequence together = start;
  std::ranges::copy(fitting, std::back_inserter(together));
  if (volume.GetError(together) > FewPieces) return;
  Attempt before = _Outcome;
  if (start != known) SetSequence(_Outcome, SequenceOf(_Outcome, start));
  // What was put on may reach beyond the solid: another cut takes that off.
  for (int i = 0; i < MostRounds && AddHelpful(fitting) && !IsExact(_Outcome); ++i) continue;
  if (start != known && !IsNearer(_Outcome, before)) static_cast<Attempt&>(_Outcome) = std::move(before);
}

bool ZavHoxRefeatureImpl::AddHelpful(ZavRefeatureVolume::Sequence places) {
  const ZavRefeatureVolume::Sequence known =
      PlacesOf(_Outcome.sequence.getSequenceFeatures(), _Recognition->GetCandidates());
  std::erase_if(places, [&](unsigned place) { return std::ranges::find(known, place) != known.end(); });
  if (places.empty()) return false;
  const auto model = _Outcome.inference->generateFeatureTree(SequenceOf(_Outcome, places).getSequenceFeatures(), {});
  auto helpful = RebuiltFrom(_Outcome)->FindHelpful(ZavFeatureTree(model.get()), *_Body);
  for (; !helpful.empty(); helpful.resize(helpful.size() / 2)) {
    ZavRefeatureVolume::Sequence all = known, more;
    for (const std::size_t place : helpful) more.push_back(places[place]);
    std::ranges::sort(more);  // as they were found
    std::ranges::copy(more, std::back_inserter(all));
    if (IsNearerWith(all)) return true;
  }
  return places.size() <= FewSteps && AddThinOne(known, places);
}

// Places on lines miss what is thin, such as what a turn took off the ends of ribs: only the kernel tells.
bool ZavHoxRefeatureImpl::AddThinOne(const ZavRefeatureVolume::Sequence& known,
                                     const ZavRefeatureVolume::Sequence& places) {
  const Attempt before = _Outcome;
  for (const unsigned place : places) {
    if (EditEffort::IsSpent()) break;
    ZavRefeatureVolume::Sequence all = known;
    all.push_back(place);
    SetSequence(_Outcome, all, before);
    if (IsExact(_Outcome)) return true;
  }
  static_cast<Attempt&>(_Outcome) = before;
  return false;
}

bool ZavHoxRefeatureImpl::MayBePieces() const {
  constexpr int Some = 3, Many = 24;  // what one turn leaves of the corners of a bar, or of ribs
  const auto isStraight = [](const auto& feature) {
    return dynamic_cast<const QelDigitizationExtrude*>(feature.get()) && !IsHole(feature.get());
  };
  const auto pieces = std::ranges::count_if(_Outcome.sequence.getSequenceFeatures(), isStraight);
  return pieces >= Some && pieces <= Many;
}

bool ZavHoxRefeatureImpl::HasSplits() const {
  return std::ranges::any_of(_Outcome.sequence.getSequenceFeatures(), [](const auto& feature) {
    return feature && feature->getActionType() == QelDigitizationProfileShape::Surface;
  });
}

// What was turned about an axis may have left many pieces, each of which is explained by a feature of its own. And one
// cut may do what several splits did.
bool ZavHoxRefeatureImpl::TakeShortest() {
  constexpr std::size_t Many = 7;  // features
  constexpr int MostTries = 8;
  constexpr double Thin = 2e-3;  // part of the solid that points hardly tell
  const EditEffort effort(MostSecondsForShortest);
  const bool isExact = IsExact(_Outcome), hasSplits = HasSplits();
  const std::size_t most = isExact ? _Outcome.sequence.getSequenceFeatures().size() - 1 : Many;
  const Attempt before = _Outcome;
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  ZavRefeatureVolume::Sequence holes = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates);  // that stay
  std::erase_if(holes, [&](unsigned place) { return !IsHole(candidates[place].get()); });
  const auto isTurned = [&](unsigned place) {
    return dynamic_cast<const QelDigitizationRevolve*>(candidates[place].get()) != nullptr;
  };
  const ZavRefeatureVolume volume(_KnownVolume, candidates);
  ZavRefeatureVolume::Sequence broken;  // that the kernel cannot build, or that only do what a hole does
  for (unsigned place = 0; place < candidates.size() && isExact; ++place)
    if (std::ranges::any_of(holes, [&](unsigned hole) { return hole != place && volume.AreAlike(hole, place); }) &&
        std::ranges::find(holes, place) == holes.end())
      broken.push_back(place);
  int tries = 0;
  for (std::size_t length = 1; length <= std::min(Many, most) && tries < MostTries; ++length) {
    const std::size_t alreadyBroken = broken.size();
    for (const auto& places : volume.FindOfLength(length, broken)) {
      if (isExact &&
          std::ranges::any_of(holes, [&](unsigned hole) { return std::ranges::find(places, hole) == places.end(); }))
        continue;
      ++tries;
      SetSequence(_Outcome, SequenceOf(_Outcome, places));
      if (IsExact(_Outcome)) {
        if (hasSplits || std::ranges::any_of(places, isTurned)) return true;
        continue;  // other ways find these sooner
      }
      for (const auto& [place, reason] : RebuiltFrom(_Outcome)->GetFailed()) broken.push_back(places[place]);
      if (broken.size() > alreadyBroken) break;
      if (length < most && RoughErrorOf(_Outcome) < Thin && AddThinTurn(places)) return true;
    }
    if (broken.size() > alreadyBroken) --length;  // once more without them
  }
  static_cast<Attempt&>(_Outcome) = before;
  return false;
}

// What a turn takes off narrow edges lies between the points.
bool ZavHoxRefeatureImpl::AddThinTurn(const ZavRefeatureVolume::Sequence& known) {
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  ZavRefeatureVolume::Sequence turns;
  for (unsigned place = 0; place < candidates.size(); ++place)
    if (dynamic_cast<const QelDigitizationRevolve*>(candidates[place].get()) &&
        std::ranges::find(known, place) == known.end())
      turns.push_back(place);
  return turns.size() <= FewSteps && AddThinOne(known, turns);
}

bool ZavHoxRefeatureImpl::TakeStack(std::optional<Attempt>& nearly, bool addsPieces, double mostError) {
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  const auto first = static_cast<unsigned>(candidates.size());
  if (!_Recognition->RecognizeStack()) return false;
  Outcome outcome = CreateFeatureTree(false);
  static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);
  Attempt before = _Outcome;
  ZavRefeatureVolume::Sequence layers(candidates.size() - first), fitting;
  std::iota(layers.begin(), layers.end(), first);
  SetSequence(_Outcome, SequenceOf(_Outcome, layers));
  const ZavRefeatureVolume volume(_KnownVolume, candidates);
  for (unsigned place = 0; place < first; ++place)
    if (volume.LeavesSolid(place)) fitting.push_back(place);
  ZavRefeatureVolume::Sequence together = layers;  // a wide bore may be most of what the layers have too much
  std::ranges::copy(fitting, std::back_inserter(together));
  if (volume.GetError(together) <= mostError) {
    for (int i = 0; i < MostRounds && !IsExact(_Outcome) && AddHelpful(fitting); ++i)
      if (addsPieces && RoughErrorOf(_Outcome) <= NearEnough) break;  // they tell the rest sooner
    for (int i = 0; addsPieces && i < MostDifferences && !IsExact(_Outcome) && AddDifferences(); ++i) continue;
    if (IsExact(_Outcome)) return true;
    nearly = _Outcome;
  }
  static_cast<Attempt&>(_Outcome) = std::move(before);
  return false;
}

bool ZavHoxRefeatureImpl::TakeRelief() {
  const auto first = static_cast<unsigned>(_Recognition->GetCandidates().size());
  if (!_Recognition->RecognizeRelief()) return false;
  Outcome outcome = CreateFeatureTree(false);
  static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);
  Attempt before = _Outcome;
  ZavRefeatureVolume::Sequence all(_Recognition->GetCandidates().size() - first);
  std::iota(all.begin(), all.end(), first);
  SetSequence(_Outcome, SequenceOf(_Outcome, all));
  _Outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*_Outcome.tree, *_Body);
  if (_Outcome.rebuilt->IsComplete() && IsExact(_Outcome)) return _IsInOrder = true;
  static_cast<Attempt&>(_Outcome) = std::move(before);
  return false;
}

// Free forms come first: where bodies differ by some, it takes long to find out what else does.
bool ZavHoxRefeatureImpl::AddDifferences() {
  if (RoughErrorOf(_Outcome) > FewPieces) return false;
  _TakesFreeForms = _TakesFreeForms && AddDifferences(true);
  return _TakesFreeForms || AddDifferences(false);
}

bool ZavHoxRefeatureImpl::AddDifferences(bool atFreeForms) {
  ZavBody* made = RebuiltFrom(_Outcome)->CreateBody(*GetFactory());
  if (!made) return false;
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  auto place = static_cast<unsigned>(candidates.size());
  const bool findsSome = [&] {
    constexpr double ToFind = 0.7;  // the rest is left to build them
    const EditEffort effort(ToFind * EditEffort::Left(MostSecondsToBuild));
    return _Recognition->RecognizeDifferences(*made, atFreeForms);
  }();
  GetFactory()->Remove(made);
  if (!findsSome) return false;
  Outcome outcome = CreateFeatureTree(false);
  ZavRefeatureVolume::Sequence places = PlacesOf(_Outcome.sequence.getSequenceFeatures(), candidates);
  for (; place < candidates.size(); ++place) places.push_back(place);
  SetSequence(outcome, places, _Outcome);
  const bool isNearer = IsNearer(outcome, _Outcome);
  if (!isNearer) static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);  // it knows the new candidates, too
  return isNearer;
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
  _MakesSolid = rebuilt->IsSameAs(*_Body) || (_Body != _Plain && rebuilt->IsSameAs(*_Plain));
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
