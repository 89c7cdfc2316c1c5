#include <algorithm>
#include <numeric>

#include "EditEffort.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavHoxRefeatureLimits.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavRefeatureVolume.h"

// Ways from a tree that does not make the solid to one that does.

using namespace ZavHoxRefeatureLimits;

namespace {

constexpr double MostSecondsForShortest = 1;  // of work, to look for a tree with fewer features
constexpr int MostRounds = 3;                 // of steps towards the solid, where some have left something
constexpr std::size_t FewSteps = 8;           // that may be tried one by one
constexpr std::size_t MostSearched = 100;     // candidates among which a second search does not take too long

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

}  // namespace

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
  const bool isTold = [&] {
    try {
      return _Recognition->RecognizeRelief();
    } catch (const ZavError& error) {
      if (error.IsInterruption()) throw;
      return false;  // a border that cannot be measured, for example
    }
  }();
  if (!isTold && _Recognition->GetCandidates().size() == first) return false;
  Outcome outcome = CreateFeatureTree(false);
  static_cast<Attempt&>(outcome) = std::move(_Outcome);
  _Outcome = std::move(outcome);
  if (!isTold) return false;
  Attempt before = _Outcome;
  ZavRefeatureVolume::Sequence all(_Recognition->GetCandidates().size() - first);
  std::iota(all.begin(), all.end(), first);
  SetSequence(_Outcome, SequenceOf(_Outcome, all));
  _Outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*_Outcome.tree, *_Body);
  if (_Outcome.rebuilt->IsComplete() && IsExact(_Outcome)) return _IsInOrder = true;
  constexpr double NearlyExact = 1e-4;
  if (_Outcome.rebuilt->IsComplete() && DifferenceOf(_Outcome) <= NearlyExact && IsNearer(_Outcome, before))
    _IsInOrder = true;
  else
    static_cast<Attempt&>(_Outcome) = std::move(before);
  return false;
}

// Free forms come first: where bodies differ by some, it takes long to find out what else does.
bool ZavHoxRefeatureImpl::AddDifferences() {
  if (RoughErrorOf(_Outcome) > FewPieces) return false;
  const Temporary made(GetFactory(), RebuiltFrom(_Outcome)->CreateBody(*GetFactory()));
  if (!made.body) return false;
  _TakesFreeForms = _TakesFreeForms && AddDifferences(*made.body, true);
  return _TakesFreeForms || AddDifferences(*made.body, false);
}

bool ZavHoxRefeatureImpl::AddDifferences(const ZavBody& made, bool atFreeForms) {
  const QelCandidateList& candidates = _Recognition->GetCandidates();
  auto place = static_cast<unsigned>(candidates.size());
  const bool findsSome = [&] {
    constexpr double ToFind = 0.7;  // the rest is left to build them
    const EditEffort effort(ToFind * EditEffort::Left(MostSecondsToBuild));
    return _Recognition->RecognizeDifferences(made, atFreeForms);
  }();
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
