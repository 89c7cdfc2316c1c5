/*
 * Finds candidate features of a body: it runs recognition agents over it, reads the forms they
 * report, and turns those with a usable profile into extrudes or revolves with limits and the
 * faces they explain. RecognizeWith carries one run from agents to candidates, and several
 * Recognize methods differ mainly in the agents they give it. Meanwhile the walls, cuts and pads
 * found are handed to _Splits, so surface splits can be sought only afterwards. Navigators and
 * temporary bodies are kept until destruction, since candidates go on using them.
 */
#include "ZavRefeatureRecognition.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>

#include "OperatorResult.h"
#include "RefeatureNotice.h"
#include "TopologicalBasic.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavBodyAnalyzer.h"
#include "ZavDeclarativeContext.h"
#include "ZavFormRecognizers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavMathBox.h"
#include "ZavMathConstants.h"
#include "ZavPersistentUtilities.h"
#include "ZavTopBoundary.h"
#include "ZavTopConstructionElementsForFeature.h"
#include "ZavTopSilhouette.h"
#include "ZavTopologicalAutomaticFill.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"

namespace {

constexpr int FeatureTreeApplication = 19;
constexpr std::size_t MostViews = 3;  // of a body, along its largest walls

Eigen::Vector3d E(const ZavMathVector& vector) {
  return {vector.GetX(), vector.GetY(), vector.GetZ()};
}
ZavListPtrZavFace FacesOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  // Manifolds of one form may share a face, which should count once.
  faces.RemoveDuplicates();
  return faces;
}
template <class Navigator, class Query>
ZavListPtrZavFace Ask(const Navigator& navigator, Query query) {
  ZavListPtrZavCellManifold manifolds;
  (navigator.*query)(manifolds);
  return FacesOf(manifolds);
}

bool IsFlat(const ZavFace* face) {
  return face->GetSurface()->IsPlane();
}
// Flat faces across a direction; the others are named in the trace.
ZavListPtrZavFace Across(const ZavListPtrZavFace& faces, const ZavMathVector& direction, const char* leaning,
                         const char* curved) {
  ZavListPtrZavFace across;
  for (ZavFace* face : faces) {
    ZavMathVector normal;
    // A face without a normal at its inner point is left out like a leaning one, and named with
    // the same text.
    if (IsFlat(face) && face->EvalNormal(face->GetInnerParam(), normal) && normal.IsParallel(direction, ZavSmoothAngle))
      across.Append(face);
    else
      WriteRefeatureNotice(face->GetTag(), IsFlat(face) ? leaning : curved);
  }
  return across;
}
ZavListPtrZavFace Across(const ZavListPtrZavFace& faces, const ZavMathVector& direction, const char* otherwise) {
  return Across(faces, direction, otherwise, otherwise);
}

struct Contour {
  explicit Contour(const ZavFormNavigator& feature) { feature.GetContourEdges(edges, isFlat); }
  // In a closed contour each vertex ends exactly two edges. A square has four corners with a count
  // of 2; without one of its edges two corners drop to 1, and it is open. An edge that closes on
  // itself counts twice at its one vertex. No edges at all also count as closed.
  bool IsClosed() const {
    std::map<const ZavVertex*, int> ends;
    for (const ZavEdge* edge : edges) ++ends[edge->GetStartVertex()], ++ends[edge->GetEndVertex()];
    return std::all_of(ends.begin(), ends.end(), [](const auto& end) { return end.second == 2; });
  }
  ZavListPtrZavEdge edges;
  bool isFlat = false;
};

// It covers the whole face on which it stands.
bool IsAttachedPad(const ZavFormNavigator& pad, const Contour& contour) {
  const ZavListPtrZavFace supports = Ask(pad, &ZavFormNavigator::GetExtrusionSupports);
  if (!contour.isFlat || contour.edges.IsEmpty() || supports.Size() != 1 || !IsFlat(supports[1]) ||
      !Ask(pad, &ZavFormNavigator::GetLateralFaces).IsEmpty())
    return false;
  ZavListPtrZavEdge rim;
  supports[1]->GetLoopEdges(1, rim);
  // Nothing of the contour may lie off the outer loop of the support. As supports has exactly one
  // face here, reading its first element is valid.
  return contour.edges.Difference(rim).IsEmpty();
}

void WritePadOrPocketNotices(const ZavCellManifoldPadPocketNavigatorInterface& form, bool isDirected) {
  const bool isPad = form.GetPadPocketType() == ZavCellManifoldPadPocketNavigatorInterface::Pad;
  const Contour contour(form);
  if (isPad && !isDirected && IsAttachedPad(form, contour)) WriteRefeatureNotice("PadPocket : Case of Attached Pad !");
  // Lateral faces show that a form runs out at the side, so it counts as open even where its
  // contour closes.
  if (!contour.IsClosed() || !Ask(form, &ZavFormNavigator::GetLateralFaces).IsEmpty())
    WriteRefeatureNotice(isPad ? "Morvanex : Pad on border" : "Morvanex : Open wall pocket");
  else if (!contour.isFlat)
    WriteRefeatureNotice("### Non-planar closed profile of Pad/Pocket --> Creating planar closed profile.. ");
}

void WriteNotchNotices(const ZavFormNavigator& notch) {
  WriteRefeatureNotice("Notch recognized");
  if (!Contour(notch).isFlat) WriteRefeatureNotice("Notch : Non-planar contour edges !");
  const ZavListPtrZavFace sides = Ask(notch, &ZavFormNavigator::GetLateralFaces);
  if (sides.Size() > 1) WriteRefeatureNotice("Notch : Multiple lateral faces !");
  if (!sides.IsEmpty() && !IsFlat(sides[1])) WriteRefeatureNotice("Notch : Non-planar lateral face !");
}

void WriteHoleNotices(const ZavFormNavigator& hole, bool isPlain) {
  if (!isPlain) WriteRefeatureNotice("### Advanced hole case ! ");
  if (!Ask(hole, &ZavFormNavigator::GetTransitionFaces).IsEmpty())
    WriteRefeatureNotice("Hole with transition faces  !");
  if (!isPlain || !Contour(hole).isFlat)
    WriteRefeatureNotice("### Non-planar closed profile of Hole --> Creating planar closed profile.. ");
}

}  // namespace

ZavRefeatureRecognition::ZavRefeatureRecognition(ZavBody* body, ZavGeoFactory* factory, const ZavTopData& data,
                                                 double sag)
    : _Body(body),
      _Factory(factory),
      _Profiles(factory, data, sag),
      _Splits(body, factory, _Profiles),
      _Known(std::make_shared<ZavFormRecognition>(*body)),
      _Size(body->GetBoundingBox().GetDiagonal()) {}

ZavRefeatureRecognition::~ZavRefeatureRecognition() {
  // The navigators were made on the live bodies, so they have to go while those still exist.
  _Navigators.clear();
  for (ZavBody* body : _TemporaryBodies) _Factory->Remove(body);
}

void ZavRefeatureRecognition::RecognizeAllFeatures(bool findsOpen) {
  // Set before the first pass, because RecognizeFeatures reads it to decide on stock and notches.
  _FindsOpen = findsOpen;
  // Turned forms, holes and notches are sought in this pass without a direction. The passes along
  // the pilots ask for pads and pockets alone.
  RecognizeFeatures(nullptr);
  const auto analyzer = ZavCreateBodyAnalyzer(_Factory, _Profiles.GetTopData().GetSoftwareConfiguration(), {_Body});
  // The analyzer gets the same recognition object that RecognizeWith hands to its agents, so the
  // pilot directions rest on the same forms.
  analyzer->SetRecognition(_Known);
  _Pilots = analyzer->GetPilotDirections(findsOpen);
  for (const ZavMathDirection& pilot : _Pilots) RecognizeFeatures(&pilot);
  const bool advancedPads = ZavGetEnvInteger("K3R_AdvancedPadRecog_1") != 0,
             advancedPockets = ZavGetEnvInteger("K3R_AdvancedPocketRecog_1") != 0;
  // This goes over all pilots once more, so forms of the plain passes may turn up again.
  // KeepOneOfEqualPads therefore has to come after it.
  if (advancedPads || advancedPockets)
    for (const ZavMathDirection& pilot : _Pilots) RecognizeFeatures(&pilot, advancedPads, advancedPockets);
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  if (ZavGetEnvInteger("K3R_RecogMorePocketsPlaneSupp") > 0)
    for (const ZavMathDirection& pilot : _Pilots)
      for (ZavFace* face : faces) FindAndCreatePocketWithPlanarSupport(face, pilot);
  // The outline from one side alone: to draw it takes long, and other sides hardly ever tell more.
  if (findsOpen && ZavGetEnvInteger("K3R_RecogMoreBasePads") > 1 && !_Pilots.empty() &&
      ShouldWeCheckSilhouetteBasedPads())
    RecognizeSilhouettePad(_Pilots.front());
  if (ZavGetEnvInteger("K3R_SPLIT") != 0) {
    // In front: of a split and a cut that explain the same, the split is never too small.
    QelCandidateList splits;
    // The splits work from the cuts, pads and limits that the passes above have handed to them, so
    // they have to come after those.
    _Splits.RecognizeSurfacicFeatures(splits);
    // Inserting in front shifts the places of all candidates found so far. Callers of the later
    // Recognize methods keep such places, so this belongs in the first recognition alone.
    _Candidates.insert(_Candidates.begin(), splits.begin(), splits.end());
  }
  KeepOneOfEqualPads();
}

bool ZavRefeatureRecognition::RecognizeMore(const ZavListPtrZavFace& unexplained) {
  if (ZavGetEnvInteger("K3R_RecogMoreBasePads") == 0 || ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) return false;
  if (!unexplained.IsEmpty()) WriteRefeatureNotice("Pad identification : Extrusion recognition on unrecognized faces");
  // New candidates start at this index, on which both the filter and the result below depend.
  const std::size_t before = _Candidates.size();
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  for (const ZavMathDirection& pilot : _Pilots)
    for (ZavFace* face : faces) CreateZezExtrudeWithSetOfFaces(face, pilot);
  // Just the first MostViews pilots get this more thorough pass. Of five pilots, the last two are
  // tried only face by face, in the loop above.
  if (ZavGetEnvInteger("K3R_RecogMoreBasePads") > 1)
    for (std::size_t i = 0; i < std::min(_Pilots.size(), MostViews); ++i) RecognizeFeatures(&_Pilots[i], true, true);
  if (ZavGetEnvInteger("K3R_SPLIT") != 0) {
    // Flat cuts are tried first on the faces that are still unexplained, then on those that
    // removing candidates explain.
    _Splits.RecognizeFlatCuts(unexplained, _Candidates);
    _Splits.RecognizeFlatCuts(GetExplainedFaces(Remove), _Candidates);
  }
  // Pads that gave way to preferred revolutions do not come back.
  const auto isNotPreferred = [&](const auto& candidate) {
    // A new pad goes if all its faces belong to a single pad that gave way: one with faces 1 and 2
    // goes when 1, 2 and 3 did, one with faces 1 and 4 stays. A pad without faces leaves an empty
    // difference, so it goes as well once any pad has given way.
    const auto* pad = dynamic_cast<const QelDigitizationExtrude*>(candidate.get());
    return pad && pad->getActionType() == Add &&
           std::any_of(_NotPreferredPads.begin(), _NotPreferredPads.end(), [&](const auto& whole) {
             return GetFacesOf(*pad).Difference(GetFacesOf(whole->getCADProfileSurface())).IsEmpty();
           });
  };
  // Taken after the last insertion, since a growing list may invalidate its iterators. The older
  // candidates in front of it are not filtered.
  const auto firstNew = _Candidates.begin() + static_cast<std::ptrdiff_t>(before);
  _Candidates.erase(std::remove_if(firstNew, _Candidates.end(), isNotPreferred), _Candidates.end());
  KeepOneOfEqualPads();
  return _Candidates.size() > before;
}

void ZavRefeatureRecognition::RecognizeFeatures(const ZavMathDirection* direction, bool advancedPads,
                                                bool advancedPockets) {
  const bool revolvesOnly = ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0;
  // Along a direction there are just pads and pockets to find, and with revolves alone neither is
  // wanted.
  if (direction && revolvesOnly) return;
  Agents agents;
  const auto ask = [&](auto agent) { agents.push_back(std::move(agent)); };
  if (!revolvesOnly) {
    auto pads = std::make_unique<ZavPadPocketManifoldCreator>();
    if (direction) pads->SetExtrusionDirection(*direction);
    if (advancedPads) pads->EnableSpecialPadRecognition();
    if (advancedPockets) pads->EnableSpecialPocketRecognition();
    pads->SetFindsRounded(ZavGetEnvInteger("K3R_RecogMorePads") != 0);
    // RecognizeMore comes here as well and works with the value of _FindsOpen that
    // RecognizeAllFeatures left.
    pads->SetFindsStock(_FindsOpen && ZavGetEnvInteger("K3R_RecogMoreBasePads") != 0);
    pads->SetFindsAttached(true);
    ask(std::move(pads));
  }
  if (!direction) {
    if (ZavGetEnvInteger("K3R_REVOLVE") != 0) ask(std::make_unique<ZavShaftsAndGroovesManifoldCreator>());
    if (!revolvesOnly) {
      auto holes = std::make_unique<ZavHoleManifoldCreator>();
      holes->SetFindsDrilled(true);
      ask(std::move(holes));
    }
    if (_FindsOpen && !revolvesOnly && ZavGetEnvInteger("K3R_NOTCH") != 0)
      ask(std::make_unique<ZavNotchManifoldCreator>());
  }
  RecognizeWith(std::move(agents), direction != nullptr);
}

bool ZavRefeatureRecognition::RecognizeWiderRibs() {
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) return false;
  // Success is told by the size of the list, since RecognizeWith returns nothing: a failed run and
  // one that finds no usable form both leave it as it was.
  const std::size_t before = _Candidates.size();
  Agents agents;
  auto ribs = std::make_unique<ZavPadPocketManifoldCreator>();
  ribs->FindOnlyWiderRibs();
  agents.push_back(std::move(ribs));
  RecognizeWith(std::move(agents), false);
  return _Candidates.size() > before;
}

bool ZavRefeatureRecognition::RecognizeSmallSteps() {
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) return false;
  const std::size_t before = _Candidates.size();
  Agents agents;
  auto steps = std::make_unique<ZavSmallStepManifoldCreator>();
  // Straight and turned steps follow the same settings as notches and revolves, so what is
  // switched off there does not come back as a small step.
  steps->SetFindsStraight(ZavGetEnvInteger("K3R_NOTCH") != 0);
  steps->SetFindsTurned(ZavGetEnvInteger("K3R_REVOLVE") != 0);
  agents.push_back(std::move(steps));
  RecognizeWith(std::move(agents), false);
  return _Candidates.size() > before;
}

bool ZavRefeatureRecognition::RecognizeStack() {
  if (ZavGetEnvInteger("K3R_RecogMoreBasePads") == 0 || ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) return false;
  // TakeStack notes the number of candidates before this call and takes all that follow as the
  // layers. They must therefore be appended, and not merged with older ones.
  const std::size_t before = _Candidates.size();
  Agents agents;
  agents.push_back(std::make_unique<ZavStackManifoldCreator>());
  RecognizeWith(std::move(agents), false);
  return _Candidates.size() > before;
}

// Its features are pads that end anywhere, which splits and rough pads do otherwise.
bool ZavRefeatureRecognition::RecognizeRelief() {
  if (ZavGetEnvInteger("K3R_SPLIT") == 0 || ZavGetEnvInteger("K3R_RecogMoreBasePads") == 0 ||
      ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0)
    return false;
  // TakeRelief also compares the sizes, and builds its tree from all that was added here, in the
  // order in which it was added.
  const std::size_t before = _Candidates.size();
  Agents agents;
  agents.push_back(std::make_unique<ZavReliefManifoldCreator>());
  RecognizeWith(std::move(agents), false);
  return _Candidates.size() > before;
}

bool ZavRefeatureRecognition::RecognizeDifferences(const ZavBody& made, bool atFreeForms) {
  if (ZavGetEnvInteger("K3R_REVOLVE_ONLY") != 0) return false;
  const std::size_t before = _Candidates.size();
  Agents agents;
  auto differences = std::make_unique<ZavDifferenceManifoldCreator>(made);
  differences->SetFindsTurned(ZavGetEnvInteger("K3R_REVOLVE") != 0);
  // AddDifferences asks with free forms first and falls back to a call without them, so one call
  // serves one of the two searches.
  differences->SetFindsFreeForms(atFreeForms);
  agents.push_back(std::move(differences));
  RecognizeWith(std::move(agents), false);
  return _Candidates.size() > before;
}

// Takes over the agents, runs them on the body and appends a candidate for each form that gives a
// valid profile. Directed runs are those along a pilot, whose pads are treated as reaching through
// the body.
void ZavRefeatureRecognition::RecognizeWith(Agents agents, bool isDirected) {
  ZavTopData& data = _Profiles.GetTopData();
  const auto context = SharedPtr<ZavDeclarativeContext>::Take(
      ZavDeclarativeContext::ZavCreateDeclarativeContext(ZavIndustry_None, data.GetSoftwareConfiguration(), _Factory));
  // Declared after the context to which it holds a plain pointer, so it is destroyed before it.
  const std::unique_ptr<ZavBRepToDRepOperator> op(
      ZavCreateBRepToDRepOperator(_Factory, &data, _Body, FeatureTreeApplication, context.get()));
  for (auto& agent : agents) {
    // All agents of all runs share one recognition of the body.
    agent->SetRecognition(_Known);
    op->AddDeclarativeManifoldAgent(std::move(agent));
  }
  // Up to here no member list has been changed, so a failed run leaves the earlier candidates,
  // navigators and bodies as they are.
  if (op->Run() != 0) return;
  ZavBody* live = op->GetResult();
  if (!live) return ZavHoxnull();
  // The live body has to outlast this method, because the navigators kept below were made on it.
  // The destructor removes it after them.
  _TemporaryBodies.Append(live);

  // One set of construction elements serves all forms of the run. ProfileOf points it at a form
  // before it is used.
  const auto elements = ZavCreateConstructionElementsForFeature(_Factory, &data, live->GetLiveBody());
  // Kept in a member because hole candidates store the address of their navigator, which is still
  // asked for when the tree is searched.
  _Navigators.push_back(
      ZavPJexCreateDRepNavigatorInterface(data.GetSoftwareConfiguration(), live)->GetGroupNavigators());
  // The order settles ties between candidates that explain the same: pads and pockets, turned ones, notches, holes.
  for (const auto& group : _Navigators.back())
    if (const auto* form = group->GetAsPadPocketNavigatorInterface())
      RecognizePadOrPocket(*form, isDirected, *elements);
  for (const auto& group : _Navigators.back())
    if (const auto* turned = group->GetAsShaftsAndGroovesNavigatorInterface())
      RecognizeShaftOrGroove(*turned, *elements);
  for (const auto& group : _Navigators.back())
    if (const auto* notch = group->GetAsNotchNavigatorInterface()) RecognizeNotch(*notch, *elements);
  for (const auto& group : _Navigators.back())
    if (auto* hole = group->GetAsHoleNavigatorInterface()) RecognizeHole(*hole, *elements);
}

void ZavRefeatureRecognition::RecognizeNotch(const ZavCellManifoldNotchNavigatorInterface& notch, Elements& elements) {
  WriteNotchNotices(notch);
  const auto candidate = AddExtrude(notch, ProfileOf(notch, elements), true, "Notch : ");
  if (!candidate) return;
  ZavListPtrZavFace faces = Ask(notch, &ZavFormNavigator::GetExtrusionFaces);
  // Remembered only once there is a candidate, unlike in RecognizeHole, where walls are noted in
  // any case.
  _Walls.AppendIfAbsent(faces);
  // The splits get the walls alone, so this comes before the end faces are appended.
  _Splits.AddCut(faces);
  faces.Append(Across(Ask(notch, &ZavFormNavigator::GetExtrusionEnds), notch.GetExtrusionDirection(),
                      " Non-Planar or Non-Orthogonal End of Notch"));
  candidate->SetFeatureBrepFaces(faces);
  candidate->SetFeatureLateralBrepFaces(Ask(notch, &ZavFormNavigator::GetLateralFaces));
  NoteLimits(notch, *candidate);
}

void ZavRefeatureRecognition::RecognizePadOrPocket(const ZavCellManifoldPadPocketNavigatorInterface& form,
                                                   bool isDirected, Elements& elements) {
  // Whatever is not a pad counts as removing.
  const bool removes = form.GetPadPocketType() != ZavCellManifoldPadPocketNavigatorInterface::Pad;
  WritePadOrPocketNotices(form, isDirected);
  const auto candidate = AddExtrude(form, ProfileOf(form, elements), removes);
  if (!candidate) return;
  if (const double angle = form.GetDraftAngle(); angle != 0) {
    WriteRefeatureNotice("PadPocket : Case of Constant Draft with angle = ", angle);
    candidate->setIsDrafted(true), candidate->setDraftAngle(angle);
    // The origin of the profile plane was moved to a point within the outline by CreateForExtrude,
    // so the neutral point lies inside the profile.
    candidate->setNeutralFacePoint(candidate->getProfile()->getPlane()->unprojectPoint({0, 0}));
  }
  // CreateEnds is not told which form is meant: it works on the one that ProfileOf made current.
  // No other call of ProfileOf may come between the two.
  SetEnds(*candidate, elements);
  const ZavMathDirection& direction = form.GetExtrusionDirectionForApp();
  ZavListPtrZavFace faces = Ask(form, &ZavFormNavigator::GetExtrusionFaces);
  _Walls.AppendIfAbsent(faces);
  // Cuts are handed over from every run, pads only from directed ones. As with notches, this
  // precedes the end faces, so that the splits see walls alone.
  if (removes)
    _Splits.AddCut(faces);
  else if (isDirected)
    _Splits.AddPad(faces, direction);
  faces.Append(Across(Ask(form, &ZavFormNavigator::GetExtrusionEnds), direction,
                      " Non-Planar or Non-Orthogonal End of Pad/Pocket"));
  if (isDirected && !removes) {  // it reaches through the body: where it begins and comes out is a part of it
    faces.Append(Ask(form, &ZavFormNavigator::GetExtrusionSupports));
    faces.Append(Ask(form, &ZavFormNavigator::GetExtrusionExits));
    candidate->setIsExternalPad(true);
  }
  // The same face may have come as an end and as a support or an exit.
  faces.RemoveDuplicates();
  candidate->SetFeatureBrepFaces(faces);
  candidate->SetFeatureDecoBrepFaces(Ask(form, &ZavFormNavigator::GetTransitionFaces));
  candidate->SetFeatureLateralBrepFaces(Ask(form, &ZavFormNavigator::GetLateralFaces));
  // The supports and exits of a directed pad are already among its own faces, so they do not serve
  // as its limits.
  if (!isDirected) NoteLimits(form, *candidate);
}

void ZavRefeatureRecognition::SetEnds(QelDigitizationExtrude& candidate, Elements& elements) {
  const auto ends = elements.CreateEnds();
  // The flag is also the index: true reads ends[1] and sets the first limit, false reads ends[0]
  // and sets the second.
  for (const bool isFirst : {true, false}) {  // the first limit is the one ahead
    const auto& end = ends[isFirst];
    // Without an end body the limit stays as AddExtrude set it, by length.
    if (!end) continue;
    _TemporaryBodies.Append(end->profile);
    candidate.setLimitingFeature(CreateSheet(*end), QelCADProfileSurface::UpToSurface, isFirst, 0);
  }
}

// Makes the surface at which an extrude ends by sweeping an open profile, either straight along
// the axis or around it. It is marked as Surface, so it neither adds nor removes material.
std::shared_ptr<QelCADProfileSurface> ZavRefeatureRecognition::CreateSheet(const Elements::End& end) {
  const ZavMathDirection& along = end.axis.GetDirection();
  if (!end.isTurned) {
    const auto sheet = std::make_shared<QelDigitizationExtrude>(_Profiles.CreateForSplit(end.profile, along), false);
    sheet->setActionType(QelDigitizationProfileShape::Surface);
    sheet->setExtrudeDirection(E(along)), sheet->setExtrudeLengths(end.amount, 0);
    return sheet;
  }
  ZavListPtrZavVertex ends;
  end.profile->GetAllVertices(ends);
  // The vertex farthest from the axis gives the plane of the profile. Its normal is the arm
  // crossed with the axis, so the plane is parallel to both.
  ZavMathVector outwards;
  for (const ZavVertex* one : ends)
    if (const ZavMathVector arm = one->GetPoint() - end.axis.Project(one->GetPoint()); arm.Norm() > outwards.Norm())
      outwards = arm;
  const auto sheet =
      std::make_shared<QelDigitizationRevolve>(_Profiles.CreateForSplit(end.profile, outwards.Cross(along)));
  sheet->setActionType(QelDigitizationProfileShape::Surface);
  // For a turned end the amount is an angle in radians, as setLimitValues takes it; for the
  // straight one above it is a length.
  sheet->setAxis(E(end.axis.GetOrigin() - ZavMathPoint()), E(along)), sheet->setLimitValues(0, end.amount);
  return sheet;
}

// A plain hole becomes an extrude, any other a revolve whose profile holds its steps. Both keep
// the navigator, by which IsHole tells holes from ordinary cuts.
void ZavRefeatureRecognition::RecognizeHole(ZavHoleNavigator& hole, Elements& elements) {
  const bool isPlain = hole.GetDeclarativeType() == ZavDeclarativeType_PlainHole;
  WriteHoleNotices(hole, isPlain);
  // The profile may be null. Then the Add methods write a notice and return null, but the walls
  // and the cut below have been noted all the same.
  ZavBody* profile = ProfileOf(hole, elements);
  ZavListPtrZavFace faces = Ask(hole, &ZavFormNavigator::GetExtrusionFaces);
  _Walls.AppendIfAbsent(faces);
  faces.Append(Ask(hole, &ZavFormNavigator::GetTransitionFaces));
  // Transition faces belong to the cut, the ends do not, hence the order of these appends.
  _Splits.AddCut(faces);
  faces.Append(Across(Ask(hole, &ZavFormNavigator::GetExtrusionEnds), hole.GetAxis().GetDirection(),
                      " Non-Orthogonal Planar End of Hole", " Non-Planar End of Hole"));
  if (isPlain) {
    if (const auto candidate = AddExtrude(hole, profile, true)) {
      candidate->SetHoleNavigatorItf(&hole);
      candidate->SetFeatureBrepFaces(faces);
      NoteLimits(hole, *candidate);
    }
  } else if (const auto candidate = AddRevolve(hole.GetAxis(), profile, true)) {
    // AddRevolve notes no length, so the depth is noted here. For a plain hole AddExtrude has done
    // so.
    NoteLength(hole.GetDepth());
    candidate->SetHoleNavigatorItf(&hole);
    candidate->SetFeatureBrepFaces(faces);
    NoteLimits(hole, *candidate);
  }
}

void ZavRefeatureRecognition::RecognizeShaftOrGroove(const ZavCellManifoldShaftsAndGroovesNavigatorInterface& turned,
                                                     Elements& elements) {
  ZavListPtrZavFace limits = Ask(turned, &ZavCellManifoldShaftsAndGroovesNavigatorInterface::GetLimitFaces);
  constexpr double Whole = 360 - 1e-6;
  // A turn is partial in itself only if no faces limit it and its angle falls short of 360 degrees
  // by more than the tolerance. Both this kind and the one with limit faces depend on the setting.
  const bool isPart = limits.IsEmpty() && turned.GetAngle() < Whole;
  if ((isPart || !limits.IsEmpty()) && ZavGetEnvInteger("K3R_PartialRevolves") == 0) return;
  const bool removes = turned.GetType() != ZavCellManifoldShaftsAndGroovesNavigatorInterface::Shaft;
  ZavBody* profile = ProfileOf(turned, elements);
  if (!profile) return WriteRefeatureNotice("### Profile creation failed for revolve : pContructElemsForFeature ! ");
  const auto candidate = AddRevolve(turned.GetAxis(), profile, removes);
  if (!candidate) return;
  // Elsewhere the limits are cut off a whole turn.
  if (isPart) candidate->setLimitValues(0, turned.GetAngle() * std::numbers::pi / 180);
  ZavListPtrZavFace faces = Ask(turned, &ZavCellManifoldShaftsAndGroovesNavigatorInterface::GetRevolutionFaces);
  _Walls.AppendIfAbsent(faces);
  if (removes) {
    _Splits.AddCut(faces);
  } else {
    // A shaft with limit faces stays a whole turn, so the splits have to learn of those faces to
    // be able to cut it there.
    _Splits.AddLimits(limits);
    _Splits.AddPad(faces, turned.GetAxis().GetDirection());
  }
  faces.Append(Ask(turned, &ZavCellManifoldShaftsAndGroovesNavigatorInterface::GetCapFaces));
  candidate->SetFeatureBrepFaces(faces);
  candidate->SetFeatureLateralBrepFaces(limits);
}

ZavBody* ZavRefeatureRecognition::ProfileOf(const ZavFormNavigator& feature, Elements& elements) {
  // The navigator has to be set before Run, and it stays current afterwards, which SetEnds makes
  // use of.
  elements.SetCurrentDRepNavigator(&feature);
  ZavBody* profile = elements.Run() == 0 ? elements.GetResult() : nullptr;
  // The profile now belongs to this object, which removes it on destruction, so callers must not
  // remove it. A failed run gives null.
  if (profile) _TemporaryBodies.Append(profile);
  return profile;
}

// The border of a skin, which goes.
ZavBody* ZavRefeatureRecognition::TakeBoundary(ZavBody* skin) {
  ZavBody* border = ResultOf(ZavCreateTopBoundary(_Factory, &_Profiles.GetTopData(), skin));
  // The skin is removed even if no border came out of it, so a caller must not touch it
  // afterwards. A null skin is left alone here.
  if (skin) _Factory->Remove(skin);
  if (border) _TemporaryBodies.Append(border);
  return border;
}

ZavListPtrZavFace ZavRefeatureRecognition::GetWallsAround(const ZavFace* face, const ZavMathDirection& direction,
                                                          int convexity, bool isClosed) {
  // Gives 1 for a face across the direction, 0 for a wall along it, and 2 where there is no
  // normal. That 2 fails both tests below, so such a face is neither base nor wall.
  const auto turnOf = [&](const ZavFace* one) {
    ZavMathVector normal;
    return _Body->GetOutwardNormal(one, one->GetInnerParam(), normal) ? std::abs(normal.Dot(direction)) : 2;
  };
  ZavListPtrZavFace walls;
  if (!face->GetSurface()->IsPlane() || std::abs(turnOf(face) - 1) > 1e-6) return walls;
  ZavListPtrZavEdge rim;
  face->GetLoopEdges(1, rim);
  // Goes around the outer loop and collects the neighbours that run along the direction and meet
  // the face with the wanted convexity. If the rim has to be closed, one edge without such a wall
  // gives an empty list; otherwise that edge is passed over.
  for (const ZavEdge* edge : rim) {
    ZavFace* wall = _Body->GetAdjacentFace(face, edge);
    if (wall && turnOf(wall) < ZavSmoothAngle &&
        TopologicalBasic::GetGlobalSharpness(edge, _Body).GetConvexity() == convexity)
      walls.AppendIfAbsent(wall);
    else if (isClosed)
      return {};
  }
  return walls;
}

void ZavRefeatureRecognition::RecognizeOnFlatFace(ZavFace* face, const ZavListPtrZavFace& walls, bool removes) {
  // The walls of a pad may be those of another one that has more beside them.
  if (walls.IsEmpty() || (removes && walls.Difference(GetExplainedFaces(Remove)).IsEmpty())) return;
  // From the face along its walls: a pocket rises from its floor, a pad goes down from its top.
  ZavMathVector outwards;
  // The normal points out of the material, so it leads up from the floor of a pocket, and its
  // opposite leads down from the top of a pad.
  _Body->GetOutwardNormal(face, face->GetInnerParam(), outwards);
  const ZavMathVector along = removes ? outwards : -outwards;
  // Measures from the face to the farthest point of the given faces. For a pad with its top at z =
  // 10 and walls down to z = 4, along is -z: the walls end at -4, the face lies at -10, and the
  // depth is 6.
  const auto reachOf = [&](const ZavListPtrZavFace& faces) {
    double from = 0, to = 0, end = -1e100;
    for (const ZavFace* one : faces)
      if (one->GetExtentAlong(along, from, to)) end = std::max(end, to);
    return end - (face->GetInnerPoint() - ZavMathPoint()).Dot(along);
  };
  const double depth = reachOf(walls);
  // Anything shallower than this is not worth a candidate, and a negative reach ends here as well.
  if (depth < 0.1) return;
  ZavBody* profile = CopyRim(face);
  const auto candidate = profile ? AddExtrude(along, depth, profile, removes) : nullptr;
  if (!candidate) return;
  // A wall that a pad shares with something wider does not tell where the pad ends.
  ZavListPtrZavFace own;
  // A wall counts as the pad's own if the middle of each edge of its outer loop lies on the
  // candidate, within the sag and the resolution. One that runs on sideways beyond the pad fails.
  for (ZavFace* wall : walls) {
    ZavListPtrZavEdge edges;
    wall->GetLoopEdges(1, edges);
    if (std::all_of(edges.begin(), edges.end(), [&](const ZavEdge* edge) {
          return candidate->coversPoint(E(edge->GetMiddlePoint() - ZavMathPoint()), _Profiles.GetSag() + ZavResolution);
        }))
      own.Append(wall);
  }
  // The first depth went by all walls and may be too great because of a shared one. With no wall
  // of its own the pad keeps that depth.
  if (!removes && !own.IsEmpty()) candidate->setExtrudeLengths(reachOf(own), 0);
  // The last element is the candidate itself, which AddExtrude has just appended, so it is left
  // out of the comparison. For the same reason pop_back takes away the duplicate and nothing else.
  if (std::any_of(_Candidates.begin(), _Candidates.end() - 1, [&](const auto& known) {
        const auto* extrude = dynamic_cast<const QelDigitizationExtrude*>(known.get());
        return extrude && known->getActionType() == candidate->getActionType() && IsSameSolid(*candidate, *extrude);
      }))
    return _Candidates.pop_back();
  SetFacesOn(*candidate);
}

// Of a copy: filling a rim may widen its edges.
ZavBody* ZavRefeatureRecognition::CopyRim(ZavFace* face) {
  ZavBody* own = ZavPersistentUtilities(_Factory).CreateBodyFromCellPack({face});
  // The fill works on this duplicate and on edges taken from it, so what it widens does not belong
  // to the analysed body.
  ZavBody* skin = ZavfynBodyUtil::DuplicateBody(own, _Factory);
  ZavListPtrZavFace faces;
  skin->GetAllFaces(faces);
  ZavListPtrZavEdge edges;
  faces[1]->GetLoopEdges(1, edges);
  ZavBody* rim =
      TakeBoundary(ResultOf(ZavCreateTopologicalAutomaticFill(_Factory, &_Profiles.GetTopData(), skin, edges)));
  // Both helpers can go only now, since the fill needs the duplicate and its edges. The filled
  // skin has been removed by TakeBoundary, and the rim is kept by it.
  _Factory->Remove(skin);
  _Factory->Remove(own);
  return rim;
}

void ZavRefeatureRecognition::SetFacesOn(QelDigitizationExtrude& candidate) const {
  // The tolerance grows with the diagonal of the body: a body ten times as large is allowed ten
  // times the distance.
  const double tolerance = ZavResolution * _Size;
  ZavListPtrZavFace all, own;
  _Body->GetAllFaces(all);
  for (ZavFace* face : all) {
    ZavMathVector normal;
    if (!_Body->GetOutwardNormal(face, face->GetInnerParam(), normal)) continue;
    const Eigen::Vector3d place = E(face->GetInnerPoint() - ZavMathPoint()), out = E(normal);
    // One inner point and its outward normal decide for the whole face, which belongs to the
    // candidate if it lies on its sides or on one of its limits. Faces without a normal have been
    // skipped.
    if (candidate.coversPoint(place, out, tolerance) || candidate.isLimitFace(place, out, tolerance)) own.Append(face);
  }
  candidate.SetFeatureBrepFaces(own);
}

bool ZavRefeatureRecognition::ShouldWeCheckSilhouetteBasedPads() const {
  double area = 0;
  // This depends on the candidates found so far, so it has to be asked after the other passes.
  // With 49 of 100 units of area explained the outline is drawn, with 50 it is not.
  for (const ZavFace* face : GetExplainedFaces()) area += face->GetArea();
  return area < 0.5 * _Body->GetArea();
}

void ZavRefeatureRecognition::RecognizeSilhouettePad(const ZavMathDirection& direction) {
  ZavListPtrZavFace faces;
  _Body->GetAllFaces(faces);
  double low = 1e100, high = -1e100, from = 0, to = 0;
  // The extent of all faces gives both the plane of the outline and the length of the pad. Faces
  // from 2 to 5 and from 3 to 9 put the plane at 2 and make the pad 7 long.
  for (const ZavFace* face : faces)
    if (face->GetExtentAlong(direction, from, to)) low = std::min(low, from), high = std::max(high, to);
  const ZavMathPlane plane(ZavMathPoint() + direction * low, direction);
  ZavBody* outline = TakeBoundary(ResultOf(ZavCreateTopSilhouette(_Factory, &_Profiles.GetTopData(), _Body, plane)));
  if (!outline) return;
  const auto pad = AddExtrude(direction, high - low, outline, false);
  if (!pad) return;  // one can look through the body
  SetFacesOn(*pad);
}

// Appends an extrude that runs from the plane of its profile by depth along the direction. Without
// a valid profile it returns null and leaves the list and the smallest length unchanged.
std::shared_ptr<QelDigitizationExtrude> ZavRefeatureRecognition::AddExtrude(const ZavMathDirection& direction,
                                                                            double depth, ZavBody* profile,
                                                                            bool removes, const std::string& name) {
  const auto sketch = _Profiles.CreateForExtrude(profile, direction, removes, name);
  if (!sketch) return nullptr;
  auto candidate = std::make_shared<QelDigitizationExtrude>(sketch, false);
  candidate->setActionType(removes ? Remove : Add);
  candidate->setExtrudeDirection(E(direction));
  candidate->setExtrudeLengths(depth, 0);
  // It has to be the last element, as RecognizeOnFlatFace relies on that to take back a duplicate.
  // The list and the caller share the candidate, so faces and limits set later show in both.
  _Candidates.push_back(candidate);
  NoteLength(depth);
  return candidate;
}

std::shared_ptr<QelDigitizationRevolve> ZavRefeatureRecognition::AddRevolve(const ZavMathLine& axis, ZavBody* profile,
                                                                            bool removes) {
  const auto sketch = _Profiles.CreateForRevolve(profile, axis, removes);
  if (!sketch) return nullptr;
  auto candidate = std::make_shared<QelDigitizationRevolve>(sketch);
  candidate->setActionType(removes ? Remove : Add);
  candidate->setAxis(E(axis.GetOrigin() - ZavMathPoint()), E(axis.GetDirection()));
  // A whole turn to begin with; RecognizeShaftOrGroove narrows it for a partial one.
  candidate->setLimitValues(0, 2 * std::numbers::pi);
  _Candidates.push_back(candidate);
  return candidate;
}

void ZavRefeatureRecognition::NoteLength(double length) {
  // A negative value means that none has been noted yet. After that 5 is taken, 8 changes nothing
  // and 3 replaces it. Lengths of zero or less are ignored.
  if (length > 0 && (_SmallestExtrudeLength < 0 || length < _SmallestExtrudeLength)) _SmallestExtrudeLength = length;
}

void ZavRefeatureRecognition::NoteLimits(const ZavFormNavigator& feature,
                                         QelDigitizationProfileShape& candidate) const {
  if (ZavGetEnvInteger("K3R_SKETCH_AND_UPTO") == 0) return;
  // Of several faces the last one counts.
  const auto trianglesOf = [&](const ZavListPtrZavFace& faces) {
    std::vector<unsigned> last;
    for (const ZavFace* face : faces)
      for (const auto& [own, range] : _Triangles) {
        // A face with an empty range is skipped, so it does not wipe out the triangles of one
        // before it.
        if (own != face || range.first == range.second) continue;
        last.resize(range.second - range.first);
        // The range excludes its end: from 10 to 14 it gives the triangles 10, 11, 12 and 13.
        std::iota(last.begin(), last.end(), range.first);
      }
    return last;
  };
  const ZavListPtrZavFace supports = Ask(feature, &ZavFormNavigator::GetExtrusionSupports);
  // Supports bound the feature where it begins, exits where it comes out. Either list may be empty
  // if the form has no such faces or none of them has triangles.
  candidate.setInfUpToFaces(trianglesOf(supports));
  candidate.setSupUpToFaces(trianglesOf(Ask(feature, &ZavFormNavigator::GetExtrusionExits)));
  // A sketch needs a flat base, so only supports that are plane and across the axis are taken
  // here, while the lower limit above takes them all.
  candidate.setInfSketchSupportFaces(
      trianglesOf(Across(supports, feature.GetAxis().GetDirection(), " Non-Planar or Non-Orthogonal Support")));
}
