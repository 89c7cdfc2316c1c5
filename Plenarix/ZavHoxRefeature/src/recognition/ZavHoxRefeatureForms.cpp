/*
 * Lets recognition work on a simplified body and leads its faces back to the given solid. _Given
 * loses its threads to become _Plain, which gets simple forms to become _Body; a step that fails
 * leaves the body as it was. _GivenOf leads from faces of _Body to those of _Given, so threads
 * have to come off before simple forms are taken. TakeWithoutRounds runs a second recognition on a
 * sharp-edged body and adds the rounds as fillets. DropSimpleForms removes the bodies in between
 * when the run ends.
 */
#include <algorithm>
#include <unordered_map>
#include <utility>

#include "EditEffort.h"
#include "QelCADFeatureTree.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxRefeatureImpl.h"
#include "ZavRebuiltFeatureTree.h"
#include "ZavTopSimpleForms.h"
#include "ZavTopWithoutRounds.h"

// The solid in simpler forms: without its threads and its rounded edges, and with planes and cylinders for splines.

namespace {

constexpr double MostSecondsWithoutRounds = 1.5;  // of work, for the solid before its edges were rounded
constexpr double MostSecondsOfThread = 3;         // to cut one into the solid

using Origins = std::unordered_map<const ZavFace*, ZavFace*>;

// Of the faces that a step left of a body.
Origins OriginsOf(ZavHoxJournalList& journal, const ZavBody& before) {
  Origins origins;
  ZavListPtrZavFace faces;
  before.GetAllFaces(faces);
  for (ZavFace* face : faces) {
    ZavListPtrZavGeometry images;
    journal.FindLasts(face, images);
    // A face without images in the journal counts as unchanged and is its own origin.
    if (images.IsEmpty()) images.Append(face);
    // A face cut in two gives two entries with the same origin. Where two faces became one, the
    // later one in the list overwrites the earlier.
    for (const ZavGeometry* image : images) origins[static_cast<const ZavFace*>(image)] = face;
  }
  return origins;
}

// Faces without an origin drop out, and an origin with several pieces is listed once.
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

// Ownership of a body: whichever way TakeWithoutRounds is left, the sharp body goes unless it was
// swapped into _Sharp.
ZavHoxRefeatureImpl::Temporary::~Temporary() {
  if (body) factory->Remove(body);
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
  // Has to be built before the threads join the model, as the new tree starts from it.
  const auto begun = RebuiltFrom(_Outcome);
  // Emptying _Threads keeps DropSimpleForms from removing the bodies of these threads.
  const auto threads = std::exchange(_Threads, {});
  for (const ZavTopWithoutThreads::Thread& thread : threads)
    if (const auto feature = _Recognition->CreateThread(thread)) _Outcome.model->addProfileSurfaceFeature(feature);
  _Outcome.tree = std::make_shared<ZavFeatureTree>(_Outcome.model.get());
  // Grows with the number of threads: four get 12 seconds of work.
  const EditEffort effort(MostSecondsOfThread * static_cast<double>(threads.size()));
  _Outcome.rebuilt = std::make_shared<const ZavRebuiltFeatureTree>(*_Outcome.tree, begun.get());
  // Where the tree did not make the solid even without threads, FinishTree has already dealt with
  // the warning.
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
  // Chains the two maps, from _Body over _Plain to _Given. A face that the first step does not
  // know gets a null origin, which OriginalsOf skips.
  if (_Plain != _Given)
    for (auto& [face, origin] : origins) {
      const auto given = _GivenOf.find(origin);
      origin = given == _GivenOf.end() ? nullptr : given->second;
    }
  _GivenOf = std::move(origins);
}

void ZavHoxRefeatureImpl::DropSimpleForms() {
  // The comparisons matter because a step that did nothing leaves two pointers to one body: it
  // must be removed once, and _Given not at all.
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

// Comes after CheckCoverage, which compares the features' faces with those of _Body, and before
// DropSimpleForms clears the map.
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
    // An interruption has to end the whole run; any other ZavError only means that this way is
    // given up.
    if (error.IsInterruption()) throw;
    return false;  // it takes too long
  }
  Temporary sharp(GetFactory(), sharpen->GetResult());
  ZavHoxRefeatureImpl run(GetFactory(), GetTopData(), sharp.body);
  // With _IsWithoutRounds the inner run stops early when its first tree is not exact, and an exact
  // one skips this method, so runs do not nest further.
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
  // SetSequence resets rebuilt and begun, so the solid built without fillets is saved here and set
  // again afterwards, for the fillets to go on from it.
  const auto begun = run._Outcome.rebuilt;
  QelFeatureSequence sequence = run._Outcome.sequence;
  sequence.setSequenceFillets(fillets);
  run.SetSequence(run._Outcome, std::move(sequence));
  run._Outcome.begun = begun;
  // Asked of this object, not of the inner run, so the tree with fillets is compared with the
  // rounded _Body. DifferenceOf also makes sure that rebuilt is set before it is used in the
  // second condition.
  if (DifferenceOf(run._Outcome) > ZavRebuiltFeatureTree::GetSame(*_Body) ||
      run._Outcome.rebuilt->IsVisiblyOff(*_Plain))
    return false;
  // The inner run has named faces of the sharp body; this leads them to _Body, and NameGivenFaces
  // later leads them on to _Given.
  NameOriginals(*run._Outcome.model, OriginsOf(journal, *_Body));
  for (std::size_t i = 0; i < fillets.size(); ++i) {
    ZavListPtrZavFace faces = sharpen->GetRounds()[i].faces;
    fillets[i]->SetFeatureBrepFaces(faces);
  }
  // The sharp body must live as long as the recognition made on it, so both change owner together.
  std::swap(_Sharp, sharp);
  std::swap(_Mesh, run._Mesh), std::swap(_Recognition, run._Recognition), std::swap(_Outcome, run._Outcome);
  return _MakesSolid = true;
}
