/*
 * Edits the number, spacing and state of pattern instances by keeping one instance as a model,
 * removing the others and repeating the model at the new places. Prepare settles which instance
 * stays, which number it gets and how the whole has to shift to keep its symmetry; both the
 * preview and the real edit start from it. ModifyWithFeatures keeps its working data in _Edited,
 * which the questions about instances that left and UpdateDeclaration read afterwards. Old and new
 * instance numbers differ as soon as instances are added or dropped at the beginning, so they are
 * translated throughout.
 */
#include "ZavPatternUpdater.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPlenarixBridge.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"

using Specification = ZavPatternManifoldSpecificationAttribute;

void ZavPatternUpdater::ComputeParameters() {
  for (ZavCellManifoldGroup* pattern : _Patterns)
    for (const auto& parameter :
         ZavfynManifoldEditorUtilities::CreateParameters(GetBody()->GetBody()->GetLiveBody(), pattern)) {
      // Remembered with the parameter, because Prepare asks for it later through GetKeptInstance,
      // which looks at changed parameters only.
      parameter->SetKeptInstance(GetSelectedInstance(pattern));
      _Parameters.push_back(parameter);
    }
}

// A ring all around begins anywhere. 0 for all others.
short ZavPatternUpdater::GetSelectedInstance(ZavCellManifoldGroup* pattern) const {
  const ZavCellManifoldPatternNavigator ring(GetBody()->GetBody()->GetLiveBody(), pattern);
  if (!ring.GetSpecification().IsFullCircle()) return 0;
  // The first selected manifold that belongs to the ring decides; a negative number means that it
  // does not belong to it.
  for (const ZavCellManifold* manifold : _Selected)
    if (const short instance = ring.GetInstanceOf(manifold); instance >= 0) return instance;
  return 0;
}

// Builds new working data on each call, so that ShowInstances can prepare a preview without
// disturbing what ModifyWithFeatures has stored in _Edited.
std::vector<std::unique_ptr<ZavPatternUpdater::Edited>> ZavPatternUpdater::GetEdited() const {
  std::vector<std::unique_ptr<Edited>> edited;
  for (ZavCellManifoldGroup* pattern : _Patterns) {
    ZavCellManifoldPatternNavigator navigator(GetBody()->GetBody()->GetLiveBody(), pattern);
    navigator.SetManifoldParameters(GetInfra().GetSpecInfra(), _NumOperatorId);
    if (navigator.PatternEditorContext()) edited.push_back(std::make_unique<Edited>(Edited{navigator}));
  }
  return edited;
}

ZavPersistentBody* ZavPatternUpdater::ModifyWithFeatures(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  _Edited = GetEdited();
  // Each pattern is edited on the result of the one before. After a failure body is null and the
  // remaining patterns are skipped, so their repeaters are not made.
  for (const auto& edited : _Edited)
    if (body) body = Modify(*edited, body, context);
  return body;
}

// Where instances would be that have no place is not known before the rest is edited.
ZavPersistentBody* ZavPatternUpdater::ShowInstances() const {
  ZavRiloInfra& infra = GetInfra();
  ZavListPtrZavPersistentBody instances;
  for (const auto& edited : GetEdited()) {
    if (!Prepare(*edited)) continue;
    ZavListPtrZavCell faces;
    edited->pattern.GetInstanceCells(edited->model, faces);
    ZavPersistentBody* model = infra.CreateExtractPersistentBody(GetBody(), faces);
    std::vector<short> active;
    // Without a model the list of active instances stays empty and the pattern adds nothing to the
    // preview.
    if (model) edited->pattern.GetActiveInstances_EditionMode(active);
    for (const short i : active)
      if (ZavPersistentBody* instance = infra.CreatePersistentBodyFromTransfo(model, edited->WayTo(i)))
        instances.Append(instance);
  }
  // Merging is for two or more bodies; a single one is returned as it is, and none gives null.
  if (instances.Size() < 2) return instances.IsEmpty() ? nullptr : instances[1];
  return infra.CreateNewPersistentBodyByMergingPersistentBodyList(instances);
}

short ZavPatternUpdater::GetKeptInstance(const ZavCellManifoldGroup* pattern) const {
  for (const auto& each : _Parameters)
    if (each->GetDeclarationCMG() == pattern && each->GetHasChanged()) return each->GetKeptInstance();
  return 0;
}

// Whether the last instances of a ring would come to stand over the first ones.
static bool GoesAroundTwice(const Specification& ring) {
  // Four instances at 90 degrees span 270 and pass. A fifth would span 360 and stand on the first,
  // so it is refused; the tolerance keeps rounding from letting it through.
  constexpr double Turn = 2 * std::numbers::pi, Tolerance = 1e-6;
  return ring.GetPatternType() == Specification::Rotation &&
         std::abs(ring.GetAngle()) * (ring.GetNumberOfInstances() - 1) > Turn - Tolerance;
}

// Neither switched off nor missing; there may be no room for it at present.
static bool IsOn(const Specification& pattern, short instance) {
  const int status = pattern.GetInstanceActivationStatus(instance);
  return status == Specification::Active || status == Specification::OutOfSupport;
}

// Whether instances are apart, as they are not with a spacing of nothing; and whether there are any.
static bool HavePlacesOfTheirOwn(const Specification& pattern, double resolution) {
  std::vector<ZavMathTransformation> places;
  for (short i = 0; i < pattern.GetNumberOfInstances(); ++i) {
    // Instances that are not on may share a place with others, as nothing is built there.
    if (!IsOn(pattern, i)) continue;
    const ZavMathTransformation place = pattern.GetInstanceTransformation(i);
    if (std::ranges::any_of(places, [&](const auto& other) { return place.IsSameAs(other, resolution); })) return false;
    places.push_back(place);
  }
  return !places.empty();
}

// The wanted instance or the next one that is there; rather one that stays than one that is switched off. -1 for none.
static short ChooseModel(const ZavCellManifoldPatternNavigator& old, const Specification& now, short wanted,
                         bool fromEnd) {
  // The first pass accepts only instances that are still on under their new number, the second any
  // that exists. From 5 to 3 with the last one wanted, shift is 2 and the search starts at 4,
  // which would become 2; if 4 is missing, 3 is tried next. Otherwise the search runs upwards.
  const short before = old.GetNumberOfInstances(), count = now.GetNumberOfInstances();
  const short shift = fromEnd ? before - count : 0;
  const auto stays = [&](int then) { return then >= 0 && then < count && IsOn(now, short(then)); };
  for (const bool mayGo : {false, true})
    for (short i = wanted; i >= 0 && i < before; i += fromEnd ? -1 : 1)
      if (old.GetInstanceGroup(i) && (mayGo || stays(i - shift))) return i;
  return -1;
}

// Which instance stays, and the number that it has then.
bool ZavPatternUpdater::Prepare(Edited& edited) const {
  const ZavCellManifoldPatternNavigator& old = edited.pattern;
  edited.specification = old.CreateEditedSpecification();
  const short before = old.GetNumberOfInstances(), count = edited.specification->GetNumberOfInstances();
  const short wanted = GetKeptInstance(old.GetNetworkGroup());
  const bool fromEnd = wanted > 0 && wanted == before - 1, fromWithin = wanted > 0 && !fromEnd;
  // New number = old number - shift. Keeping the last of 5 while going to 3 gives shift 2, so 4
  // becomes 2; growing from 3 to 5 gives -2, so 2 becomes 4 and the new ones come in front. From
  // within a ring, model 3 with 3 left gives shift 1 and becomes 2.
  const short model = edited.model = ChooseModel(old, *edited.specification, wanted, fromEnd);
  // Only rings begin within themselves, and any number will do there.
  edited.shift = fromEnd ? before - count : fromWithin ? std::max(0, model - count + 1) : 0;
  const short kept = model - edited.shift;
  // Nobody knows where further instances of a free pattern would stand.
  const bool isFree =
      edited.specification->GetPatternType() == Specification::General && !old.GetSpecification().GetGrid();
  // The order counts: kept has to be in range before its transformation is asked for, and
  // KeepSymmetry comes last because it works with the model and shift chosen above.
  return count >= 1 && model >= 0 && kept >= 0 && kept < count && !(isFree && count > before) &&
         !GoesAroundTwice(*edited.specification) &&
         HavePlacesOfTheirOwn(*edited.specification, GetInfra().GetFactory()->GetResolution()) &&
         edited.specification->GetInstanceTransformation(kept).GetInverse(edited.back) == S_OK && KeepSymmetry(edited);
}

// The middle of a row or a grid as it was and as it is to be, from the instance that stays.
static ZavMathVector GetWayOfMiddle(const ZavCellManifoldPatternNavigator& old, short model,
                                    const Specification& specification, short kept) {
  // Averages the places of the instances that are there, relative to the one that stays. A row at
  // 0, 10, 20 that keeps its first has its middle at 10; with five instances it is at 20. The
  // result is -10, the way the new row has to go for its middle to stay put.
  const auto middle = [](const auto& isThere, const auto& placeOf, short count, short from) {
    ZavMathVector sum;
    int places = 0;
    for (short i = 0; i < count; ++i)
      if (isThere(i)) sum = sum + placeOf(i).GetTranslation() - placeOf(from).GetTranslation(), ++places;
    return places > 0 ? sum * (1.0 / places) : sum;
  };
  const auto placeNow = [&](short i) { return specification.GetInstanceTransformation(i); };
  const auto placeBefore = [&](short i) { return old.GetSpecification().GetInstanceTransformation(i); };
  const auto isThere = [&](short i) { return IsOn(specification, i); };
  return middle([&](short i) { return old.GetInstanceGroup(i) != nullptr; }, placeBefore, old.GetNumberOfInstances(),
                model) -
         middle(isThere, placeNow, specification.GetNumberOfInstances(), kept);
}

bool ZavPatternUpdater::KeepSymmetry(Edited& edited) const {
  std::vector<ZavRiloShapeHyperNavigator::OwnImage> mirrors;
  for (const ZavRiloShapeHyperNavigator& mirror : _Mirrors)
    if (const auto image = mirror.GetOwnImage(edited.pattern.GetNetworkGroup())) mirrors.push_back(*image);
  const Specification &old = edited.pattern.GetSpecification(), &now = *edited.specification;
  const short kept = edited.model - edited.shift;
  if (old.GetPatternType() != Specification::Rotation) {
    for (const auto& mirror : mirrors) {
      // Only the part of the way along the normal matters to this mirror; moving within its plane
      // changes nothing. Dividing by the square of the normal lets it have any length.
      const ZavMathVector way = GetWayOfMiddle(edited.pattern, edited.model, now, kept);
      edited.aside =
          ZavMathTransformation(mirror.normal * (way.Dot(mirror.normal) / mirror.normal.Dot(mirror.normal))) *
          edited.aside;
    }
    return true;
  }
  // In a full ring a plane can go through an instance or between two of them.
  std::optional<double> turn;
  for (const auto& mirror : mirrors) {
    // Such a plane lies across the axis, and turning about the axis does not affect it.
    if (mirror.normal.IsParallel(old.GetAxis().GetDirection())) continue;
    // The mirror plane lies halfway between the first instance and its image, here as an angle
    // from the model. If instance 0 goes to 3 at steps of 30 degrees, the plane is at 45 degrees
    // from model 0.
    const double plane = (mirror.imageOfFirst / 2.0 - edited.model) * old.GetAngle();
    const bool isFull = now.IsFullCircle();
    const double half = now.GetAngle() / 2;
    const auto toNearest = [&](double angle) { return angle - std::round(angle / half) * half; };
    // For an open arc this is the old plane less the new middle: 45 degrees against six instances
    // at 30, whose middle is at 75, gives a turn of -30. A full ring has a plane every half step,
    // so the nearest is taken: 45 degrees with steps of 60 leaves -15.
    const double own = isFull ? toNearest(plane) : plane - (now.GetNumberOfInstances() - 1 - 2 * kept) * half;
    constexpr double Tolerance = 1e-6;
    const double off = turn ? own - *turn : 0;
    // One turn has to suit all mirrors. In a full ring, turns that differ by whole half steps are
    // equally good; otherwise the edit is refused.
    if (std::abs(isFull ? toNearest(off) : off) > Tolerance) return false;
    if (!turn) turn = own;
  }
  if (turn) edited.aside = ZavMathTransformation(old.GetAxis(), *turn);
  return true;
}

ZavPersistentBody* ZavPatternUpdater::Modify(Edited& edited, ZavPersistentBody* body,
                                             ZavfynPersistentContext* context) const {
  if (!Prepare(edited)) {
    GetInfra().SetLastError("TopOpInLivePatternInstancesNumberKOLiveOpe_ERR_8441");
    return nullptr;
  }
  const short before = edited.pattern.GetNumberOfInstances(), shift = edited.shift, kept = edited.model - shift;
  edited.repeater = std::make_unique<ZavRiloPatternRepeater>(edited.pattern, GetBody(), edited.model, context);
  // The others have to go first, so that the places tested below are not taken by instances about
  // to be replaced.
  if (!edited.repeater->RemoveOthers(body)) return nullptr;
  ZavRiloPatternRepeater::Places places;
  ZavListPtrZavCell lost;
  // The model is rebuilt like the rest if the whole pattern shifts, and goes for good if its new
  // number is switched off.
  const bool leaves = !edited.aside.IsIdentity() || !IsOn(*edited.specification, kept);
  edited.numbers = {{edited.model, kept}};
  for (short i = 0; i < edited.specification->GetNumberOfInstances(); ++i) {
    const int status = edited.specification->GetInstanceActivationStatus(i);
    if ((i == kept && !leaves) || !IsOn(*edited.specification, i)) continue;
    const ZavMathTransformation way = edited.WayTo(i);
    const bool fits = edited.repeater->HasPlace(way);
    // Stored in the specification, so that the later questions and the new declaration know which
    // instances found no room.
    edited.specification->SetInstanceActivationStatus(i, fits ? Specification::Active : Specification::OutOfSupport);
    const bool isOld = i + shift >= 0 && i + shift < before;
    // An old instance that does not fit is compared with a copy at its present place. If even that
    // fails, the test cannot judge this instance.
    if (!fits && isOld && edited.pattern.GetInstanceGroup(i + shift) &&
        !edited.repeater->HasPlace(edited.pattern.GetTransformation(edited.model, i + shift))) {
      // It stands where no copy could, so that this tells nothing.
      GetInfra().SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8806");
      return nullptr;
    }
    // An old instance counts as lost if it was there. A new one counts only if it was to be
    // active, not if it was already known to be out of support; the cells of the model stand for
    // it in the warning.
    if (!fits && (isOld ? edited.pattern.GetInstanceGroup(i + shift) != nullptr : status == Specification::Active))
      edited.pattern.GetInstanceCells(isOld ? i + shift : edited.model, lost);  // new ones have no cells of their own
    if (!fits) continue;
    // Numbers in front of the old ones would be negative, so they are mirrored to the end: with 3
    // before and shift -2, the new instances 0 and 1 get 4 and 3, while 2 to 4 keep the old 0 to
    // 2. No number is used twice.
    const short number = i + shift >= 0 ? i + shift : before - 1 - (i + shift);  // new ones come after the old ones
    places.push_back({number, way});
    edited.numbers[number] = i;
  }
  lost.RemoveDuplicates();
  if (!lost.IsEmpty()) GetInfra().SetLastWarning("TopOpInWarningPatternInstancesLost", lost);
  return edited.repeater->Repeat(places, leaves);
}

bool ZavPatternUpdater::Edited::HasLeft(short before) const {
  const auto now = numbers.find(before);
  // An old number without an entry was dropped or found no place. The model has an entry in any
  // case, so its status has to be asked as well.
  return now == numbers.end() || !IsOn(*specification, now->second);
}

bool ZavPatternUpdater::HasLeft(const ZavDeclarativeManifold& feature) const {
  ZavListPtrZavFace faces;
  feature.GetFaces(faces);
  return std::ranges::any_of(_Edited, [&](const auto& edited) {
    // The first face stands for the whole feature. A feature without faces, or outside the
    // pattern, gets a negative number and has not left.
    const short before = faces.IsEmpty() ? -1 : ZavRiloPatternUtilities::GetInstanceOf(edited->pattern, *faces[1]);
    return before >= 0 && edited->HasLeft(before);
  });
}

ZavListPtrZavFace ZavPatternUpdater::GetFacesThatLeft() const {
  ZavListPtrZavFace faces;
  for (const auto& edited : _Edited)
    for (short i = 0; i < edited->pattern.GetNumberOfInstances(); ++i)
      if (edited->HasLeft(i)) faces.Append(ZavRiloPatternUtilities::GetFacesWithRibbons(edited->pattern, i));
  return faces;
}

// What came along from the input tells of the old pattern.
void ZavPatternUpdater::UpdateDeclaration(ZavPersistentBody* result) {
  // Needs a successful ModifyWithFeatures before it, as the repeater and the numbers come from
  // there.
  ZavLiveBody& live = *result->GetBody()->GetLiveBody();
  const std::unique_ptr<ZavPlenarixBridge> bridge = GetInfra().CreatePlenarixBridge();
  for (const auto& edited : _Edited) {
    std::vector<ZavListPtrZavFace> instances(edited->specification->GetNumberOfInstances());
    ZavListPtrZavCellManifoldGroup outdated;
    for (const auto& [instance, faces] : edited->repeater->GetInstances(result)) {
      // The repeater counts in its own numbers; the new declaration wants the edited ones. Places
      // without an instance keep an empty list.
      instances[edited->numbers.at(instance)] = faces;
      for (const ZavFace* face : faces)
        if (ZavCellManifoldGroup* group = ZavRiloPatternUtilities::GetPatternGroup(live, live.GetCellManifold(face)))
          outdated.AppendIfAbsent(group);
    }
    bool isClean = true;
    // Groups are collected once each and deleted before the new pattern is declared over the same
    // faces. If a deletion fails, this throws instead of leaving old and new declarations side by
    // side.
    for (ZavCellManifoldGroup* group : outdated)
      isClean &= bridge->RunGroupOperator_DeletePatternGroup(result->GetBody(), group, nullptr) == S_OK;
    if (!isClean) ZAV_THROW(InvalidInternalData);
    if (ZavRiloPatternUtilities::DeclarePattern(live, instances, edited->specification)) continue;
    ZavListPtrZavCell cells;  // they have run into each other, and too little is left of some
    for (const ZavListPtrZavFace& instance : instances) cells.Append(instance);
    // A pattern that cannot be declared costs a warning, not the result: the solid stays as
    // edited.
    GetInfra().SetLastWarning("TopOpInWarningPatternCreationLiveOpe_WNG_8434", cells);
  }
}
