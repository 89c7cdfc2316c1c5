/*
 * Finds buttons, spherical tops that bulge out of a support or sink into it, starting from one
 * cell manifold that may be the top or a support. Compute first has the ribbons between them taken
 * off, then hands each candidate sphere to AnalyseTop, which looks for the circular rim and the
 * faces beyond it. Geometry is measured on the bared body, while the reported manifolds are traced
 * back to the input body. Results collect in _Buttons, and _Infra has to stay alive through the
 * analysis because it holds the history of the removal. The rest records, replays, prints and
 * compares inputs and results.
 */
#include "ZavRiloShapeButtonRecognizerOpe.h"

#include <algorithm>
#include <cmath>

#include "OperatorIdentifiers.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavMathConstants.h"
#include "ZavOperatorInputs.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynInputs.h"
#include "ZavfynRemoveFeatureSettings.h"

using Recognizer = ZavRiloShapeButtonRecognizerOpe;

Recognizer::ZavRiloShapeButtonRecognizerOpe(ZavGeoFactory* factory, ZavBody* body, const ZavTopData* data)
    : ZavRecognizerOperator(factory, data, body) {}

Recognizer::~ZavRiloShapeButtonRecognizerOpe() = default;

const ZavString* Recognizer::GetDefaultOperatorId() {
  return &OperatorIdentifiers::RiloShapeButtonRecognizer;
}

// A null cell or a body without a live body throws here, whereas a null manifold stored in _Input
// makes Compute end without buttons.
void Recognizer::SetInputCell(ZavCell* cell) {
  const ZavLiveBody* live = _Body->GetLiveBody();
  if (!cell || !live) ZAV_THROW(InvalidInternalData);
  _Input = live->GetCellManifold(cell);
}

static const ZavCanonicManifold* SphereOn(const ZavCellManifold* manifold) {
  // Null comes out for a null manifold and for any shape but a sphere, so the result serves both
  // as a test and as access to the sphere.
  const auto* feature = manifold ? ZavCast<ZavCanonicManifold>(manifold->GetDeclarativeManifold()) : nullptr;
  return feature && feature->IsSphere() ? feature : nullptr;
}

static ZavListPtrZavCellManifold GetNeighbours(const ZavLiveBody& live, ZavCellManifold* manifold) {
  ZavListPtrZavCellManifold around;
  live.GetCellManifoldsNeighbourhood({manifold}, around);
  return around;
}

// Without it, nothing has to be taken off to see that there is no button. A fillet may stand between the two.
static bool HasSphereNearby(const ZavLiveBody& live, ZavCellManifold* manifold) {
  // Reaches two steps far: to the neighbours, and through a neighbouring bone to its supports.
  // With plane, fillet and ball in a row, the fillet is the plane's neighbour and the ball turns
  // up among the fillet's supports.
  if (SphereOn(manifold)) return true;
  const ZavListPtrZavCellManifold around = GetNeighbours(live, manifold);
  return std::any_of(around.begin(), around.end(), [](const ZavCellManifold* next) {
    ZavListPtrZavCellManifold first, second;
    ZavRiloBoneUtilities::GetSupports(next->GetDeclarativeManifold(), first, second);
    first.Append(second);
    return SphereOn(next) || std::any_of(first.begin(), first.end(), SphereOn);
  });
}

// The sphere lies on the axis of what it stands on; every plane has an axis that does. Flat sides of a socket or slot
// lie within the ball.
static bool IsSupport(const ZavFace& face, const ZavMathPoint& centre, double radius) {
  ZavMathAxis system;
  // For a ball of radius 5, a plane whose inner point lies 3 from the centre is refused, and one
  // whose inner point lies 8 away is accepted.
  if (face.GetSurface()->IsPlane()) return face.GetInnerPoint().DistanceTo(centre) > radius;
  // A second sphere is refused before its axis is looked at. For other surfaces the axis counts as
  // an endless line, so the position of its origin along the line does not matter.
  return face.GetSurface()->GetCanonicalType() != ZavTypeId_Sphere && face.GetSurface()->GetAxisSystem(system) &&
         ZavMathLine(system.GetOrigin(), system.GetThirdDirection()).DistanceTo(centre) < 1e-3;
}

// Of several circles around a ball the largest one is the rim; its arcs may border several supports. No supports where
// there are two rims: it is no button.
static ZavMathCircle FindRim(const ZavBody& body, const ZavListPtrZavFace& ball, const ZavCanonicManifold& sphere,
                             ZavListPtrZavFace& supports) {
  constexpr double Same = ZavResolution;
  ZavListPtrZavEdge border;
  ZavRiloShapeUtilities::GetBorders(ball, border);
  ZavMathCircle rim;
  // With circles of radius 5, 8 and 5 in this order, the first becomes the rim, the second
  // replaces it and drops the supports found so far, and the third is skipped. An empty support
  // list also means that no rim has been chosen yet, which is why the radius of rim is not read in
  // that case.
  for (ZavEdge* edge : border) {
    ZavMathCircle circle;
    ZavListPtrZavFace beyond;
    ZavRiloShapeUtilities::GetAdjacentFaces(edge, &body, beyond);
    // Taking the ball's own faces away leaves what lies across the edge. Exactly one such face is
    // needed, since beyond[1] is then the sole candidate for a support; these lists count from 1.
    beyond.Remove(ball);
    if (beyond.Size() != 1 || !IsSupport(*beyond[1], sphere.GetAxis().GetOrigin(), sphere.GetRadius()) ||
        !ZavRiloShapeUtilities::GetCircle(edge, circle))
      continue;
    if (!supports.IsEmpty() && circle.GetRadius() < rim.GetRadius() - Same) continue;
    if (supports.IsEmpty() || circle.GetRadius() > rim.GetRadius() + Same) rim = circle, supports.RemoveAll();
    // At this point the circle is as large as the rim within Same, so a different centre means a
    // second rim. The emptied list is what tells AnalyseTop to give up.
    if (circle.GetCenter().DistanceTo(rim.GetCenter()) > Same) return supports.RemoveAll(), rim;
    supports.AppendIfAbsent(beyond[1]);
  }
  return rim;
}

// The ribbons that were taken off between some of these.
static ZavListPtrZavCellManifold RibbonsBetween(const ZavListPtrZavCellManifold& sides, const ZavRiloInfra& infra) {
  // A ribbon counts when each of its two support lists shares a manifold with the given sides; a
  // ribbon that leads from the button to some other shape is left out. Followers that are no bones
  // are passed over.
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(1, followers);
  ZavListPtrZavCellManifold ribbons;
  for (ZavRiloContextualFeatureFollower* follower : followers) {
    const ZavRiloBoneFollower* ribbon = follower->GetAsBoneFollower();
    if (!ribbon) continue;
    ZavListPtrZavCellManifold first, second;
    ZavRiloBoneUtilities::GetSupports(ribbon->GetBoneManifold(), first, second);
    if (!first.Intersection(sides).IsEmpty() && !second.Intersection(sides).IsEmpty())
      ribbons.Append(ribbon->GetBoneManifold()->GetCellManifolds());
  }
  return ribbons;
}

void Recognizer::AnalyseTop(ZavPersistentBody* input, ZavPersistentBody* bared, ZavCellManifold* top,
                            const ZavCellManifold* support) {
  const ZavBody& body = *bared->GetBody();
  // Dereferenced without a test: both calls in Compute pass a manifold for which SphereOn has just
  // succeeded.
  const ZavCanonicManifold& sphere = *SphereOn(top);
  const ZavMathPoint& centre = sphere.GetAxis().GetOrigin();
  ZavListPtrZavFace faces, supports;
  top->GetFaces(faces);
  const ZavMathCircle rim = FindRim(body, faces, sphere, supports);
  if (supports.IsEmpty()) return;
  ZavListPtrZavCellManifold supportManifolds;
  body.GetLiveBody()->GetCellManifolds(supports, supportManifolds);
  // When the search started from a support, a neighbouring sphere whose rim lies on something else
  // is not a button of that support.
  if (support && !supportManifolds.Contains(support)) return;

  // Faces of the bared body are traced to the faces they came from, and these are turned into
  // manifolds of the input body, the ones the caller knows.
  const auto onInput = [&](const ZavListPtrZavFace& now) {
    ZavListPtrZavFace before;
    ZavListPtrZavCellManifold manifolds;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(now, bared, input, before);
    input->GetBody()->GetLiveBody()->GetCellManifolds(before, manifolds);
    return manifolds;
  };
  const ZavListPtrZavCellManifold topBefore = onInput(faces);
  ZavListPtrZavCellManifold supportsBefore = onInput(supports), all = topBefore;
  // The ribbons are looked up between top and supports together, as a ribbon has one side on each.
  // They are then reported among the supports, so a search that starts from a ribbon can be
  // matched to its button too.
  all.Append(supportsBefore);
  supportsBefore.AppendIfAbsent(RibbonsBetween(all, *_Infra));
  ZavMathVector outward;
  body.GetOutwardNormal(faces[1], faces[1]->GetInnerParam(), outward);
  // The sign tells whether the outward normal points away from the centre. With the centre at the
  // origin and an inner point (0, 0, 5), the normal (0, 0, 1) gives 5 and a bump, while (0, 0, -1)
  // gives -5 and a dimple.
  const bool bulges = (faces[1]->GetInnerPoint() - centre).Dot(outward) > 0;
  _Buttons.emplace_back(topBefore, supportsBefore,
                        bulges ? ZavRiloShapeButtonData::Bump : ZavRiloShapeButtonData::Dimple, centre,
                        sphere.GetRadius(), rim);
}

ZavBody* Recognizer::Compute() {
  // Cleared ahead of the early returns, so that a run without a find does not leave the buttons of
  // the run before. The returned body is null on each path; the result is _Buttons.
  _Buttons.clear();
  ZavLiveBody* live = _Body->GetLiveBody();
  if (!_Input || !live || !HasSphereNearby(*live, _Input)) return nullptr;
  _Infra = std::make_unique<ZavRiloInfra>(*GetFactory(), GetSoftwareConfiguration());
  ZavDRepBehavior behavior(nullptr, ZavDRepBehavior::DirectEditing);
  _Infra->SetDRepBehavior(&behavior);
  ZavPersistentBody* input = _Infra->AppendInputBody(_Body);
  // Stays equal to the input body if the removal yields nothing or fails, and the analysis then
  // runs on the body as it is. This covers a button without ribbons.
  ZavPersistentBody* bared = input;
  ZavListPtrZavFace faces, now;
  ZavListPtrZavPersistentFace identities;
  _Input->GetFaces(faces);
  _Infra->GetListOfPersistentFacesInContainer(faces, input, identities);
  ZavfynRemoveFeatureSettings settings(1);
  settings.SetAllowPatternRemoveRedo(false);  // or caps in a row would go themselves
  try {
    if (ZavPersistentBody* result = _Infra->RemoveFeature(input, identities, settings)) bared = result;
  } catch (const ZavError& error) {
    // An interruption has to reach the caller; other errors only mean that nothing could be taken
    // off.
    if (error.IsInterruption()) throw;
  }
  // The behavior is a local object while _Infra is a member that outlives this call, so the
  // pointer is withdrawn before the function returns.
  _Infra->SetDRepBehavior(nullptr);
  // The faces of the input manifold have to be found again on the bared body. If none of them
  // survived the removal, start stays empty and there is no button.
  ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(faces, input, bared, now);
  ZavListPtrZavCellManifold start;
  const ZavLiveBody& bare = *bared->GetBody()->GetLiveBody();
  bare.GetCellManifolds(now, start);
  if (start.IsEmpty()) return nullptr;
  // A sphere is taken as the top and may have any support. Otherwise the start is taken as a
  // support, and each spherical neighbour has to prove that it stands on it.
  if (SphereOn(start[1])) return AnalyseTop(input, bared, start[1], nullptr), nullptr;
  for (ZavCellManifold* next : GetNeighbours(bare, start[1]))
    if (SphereOn(next)) AnalyseTop(input, bared, next, start[1]);
  return nullptr;
}

std::unique_ptr<Recognizer> ZavCreateRiloShapeButtonRecognizerOpe(ZavGeoFactory* factory, ZavBody* body,
                                                                  const ZavTopData* data) {
  if (!factory || !body || !data) ZAV_THROW(InvalidInternalData);
  return std::make_unique<Recognizer>(factory, body, data);
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {

// Shared by WriteInput and the loader at the end, so that both sides agree on what is stored and
// in which order.
struct Inputs {
  static constexpr short Newest = 2;
  ZavCellManifold* manifold = nullptr;
  void Exchange(ZavOperatorRecord& record) { record.Object(manifold); }
};

}  // namespace

void Recognizer::WriteInput(ZavMathStream& stream) {
  ZavRecordedBodyOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{_Input});
}

void Recognizer::Dump(ZavHoxOutput& output) {
  ZavRecordedBodyOperator::Dump(output);
  ZavDumpBanner(output, 26, "#     ButtonRecognizer      ");
  output << "\n";
  if (_Input) output << "# Input CellManifold : " << _Input->GetTag() << "\n# --------------------------\n";
}

void ZavRiloShapeButtons::Exchange(ZavOperatorRecord& record) {
  const int count = record.Count(static_cast<int>(buttons.size()), "");
  if (record.Before(2)) return;  // they named the buttons only
  // One loop serves both directions: writing fills the locals from the button, reading fills them
  // from the record and appends a button at the end. The order of the record calls is the stored
  // format, so changing it breaks existing records.
  for (int i = 0; i < count; ++i) {
    ZavListPtrZavCellManifold top, supports;
    ZavMathPoint centre;
    ZavMathPlane rim;
    double radius = 0, rimRadius = 0;
    int side = ZavRiloShapeButtonData::Bump;
    if (!record.IsReading()) {
      const ZavRiloShapeButtonData& button = buttons[i];
      top = button.GetTopCellManifoldList(), supports = button.GetSupportCellManifoldList();
      side = button.GetButtonSide(), centre = button.GetSphereCenter(), radius = button.GetSphereRadius();
      rim = button.GetCircularEdgePlane(), rimRadius = button.GetCircularEdgeRadius();
    }
    record.Objects(top);
    record.Objects(supports);
    record.Short(side, "Side");
    record.Point(centre, "SphereCenter");
    record.Length(radius, "SphereRadius");
    record.Plane(rim, "Rim");
    record.Length(rimRadius, "RimRadius");
    // The rim is stored as a plane and a radius and put together again as a circle here.
    if (record.IsReading()) buttons.emplace_back(top, supports, side, centre, radius, ZavMathCircle(rim, rimRadius));
  }
}

void ZavRiloShapeButtons::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 27, "#      ButtonRecognizer      ");
  output << "\n# Number of Button Data : ";
  DumpButtons(output);
  output << "# ---------------------------\n";
}

void ZavRiloShapeButtons::DumpRecorded(ZavHoxOutput& output) const {
  output << "# Number of Button Data in Reference : ";
  DumpButtons(output);
}

void ZavRiloShapeButtons::DumpButtons(ZavHoxOutput& output) const {
  output << static_cast<int>(buttons.size()) << "\n";
  for (const ZavRiloShapeButtonData& button : buttons) {
    ZavDumpTags(output, "Top :", button.GetTopCellManifoldList());
    ZavDumpTags(output, "Supports :", button.GetSupportCellManifoldList());
    output << "Side : " << button.GetButtonSide() << "\nSphere : " << button.GetSphereCenter() << " "
           << button.GetSphereRadius() << "\nRim : " << button.GetCircularEdgeCenter() << " "
           << button.GetCircularEdgeRadius() << "\n";
  }
}

bool ZavRiloShapeButtons::Matches(const ZavRiloShapeButtons& recorded, ZavHoxOutput&) const {
  // The order of the buttons does not matter, but their number does: the form with both ends given
  // returns false for lists of different length.
  return std::is_permutation(buttons.begin(), buttons.end(), recorded.buttons.begin(), recorded.buttons.end(),
                             [](const auto& a, const auto& b) { return a.IsEquivalentTo(b); });
}

std::unique_ptr<Recognizer> ZavLoadRiloShapeButtonRecognizer(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Recognizer, Inputs>(stream, scale, [](auto& recorded, Inputs& inputs) {
    auto op = ZavCreateRiloShapeButtonRecognizerOpe(recorded.factory, recorded.GetBody(), &recorded.data);
    // The manifold is set apart from the creation, because the factory function takes only the
    // body and refuses null arguments.
    op->SetInputCellManifold(inputs.manifold);
    return op;
  });
}
ZAV_REPLAY_LOADER(RiloShapeButtonRecognizer)
