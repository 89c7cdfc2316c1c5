/*
 * Reads the instances of a pattern from a tree of marked groups and works out where they stand,
 * both as stored and as edited. The pattern group carries the specification, its children carry
 * instance numbers, and groups below them name the reference manifolds they repeat.
 * SetManifoldParameters collects the edited values, from which PlaceOf and
 * CreateEditedSpecification derive places and a new specification, leaving the stored one as it
 * is. In edition mode the number of instances and the transformations follow the edited values,
 * while the groups still show the instances that exist in the body.
 */
#include "ZavCellManifoldPatternNavigator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ZavBody.h"
#include "ZavError.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"

bool ZavCellManifoldPatternNavigator::IsPattern(const ZavCellManifoldGroup* group) {
  return group && group->GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>();
}

ZavCellManifoldPatternNavigator::ZavCellManifoldPatternNavigator(ZavLiveBody* liveBody, ZavCellManifoldGroup* pattern)
    : _Live(liveBody),
      _Pattern(pattern),
      _Specification(pattern ? pattern->GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>() : nullptr) {
  if (!_Live || !_Specification) ZAV_THROW(InvalidInternalData);
}

int ZavCellManifoldPatternNavigator::GetPatternBuildingType() const {
  return _Specification->GetPatternBuildingType();
}
int ZavCellManifoldPatternNavigator::GetExplicitType() const {
  return _Specification->GetExplicitType();
}

// --- Instances --------------------------------------------------------------------------------------------------

short ZavCellManifoldPatternNavigator::GetNumberOfInstances() const {
  // The edited count can differ from the number of instance groups, so a loop up to it must expect
  // GetInstanceGroup to return null.
  return _EditionMode && _EditedCount ? *_EditedCount : _Specification->GetNumberOfInstances();
}

static short InstanceOf(const ZavCellManifoldGroup* group) {
  const auto* mark = group->GetManifoldAttribute<ZavPatternManifoldAttribute>();
  // Children of the pattern without an instance mark get -1, which the callers use to tell them
  // from instances.
  return mark ? mark->GetInstance() : -1;
}

// A negative number is refused, because it would otherwise match the children that have no
// instance mark.
ZavCellManifoldGroup* ZavCellManifoldPatternNavigator::GetInstanceGroup(short instance) const {
  for (ZavCellManifoldGroup* member : _Pattern->GetChildren())
    if (instance >= 0 && InstanceOf(member) == instance) return member;
  return nullptr;
}

void ZavCellManifoldPatternNavigator::GetInstanceCellManifolds(short instance,
                                                               ZavListPtrZavCellManifold& cellManifolds) const {
  if (const ZavCellManifoldGroup* group = GetInstanceGroup(instance)) group->GetAllCellManifolds(cellManifolds);
}

void ZavCellManifoldPatternNavigator::GetInstanceCells(short instance, ZavListPtrZavCell& cells, int dimension) const {
  ZavListPtrZavCellManifold manifolds;
  GetInstanceCellManifolds(instance, manifolds);
  // A negative dimension takes the cells of all manifolds.
  for (const ZavCellManifold* manifold : manifolds)
    if (dimension < 0 || manifold->GetDimension() == dimension) manifold->GetCells(cells);
}

short ZavCellManifoldPatternNavigator::GetInstanceOf(const ZavCellManifold* manifold) const {
  for (const ZavCellManifoldGroup* member : _Pattern->GetChildren())
    if (manifold && InstanceOf(member) >= 0 && member->Contains(manifold)) return InstanceOf(member);
  return -1;
}

short ZavCellManifoldPatternNavigator::GetInstanceOf(const ZavCell* cell) const {
  short instance = GetInstanceOf(_Live->GetCellManifold(cell));
  // An edge or vertex without an instance of its own takes one from the cells it bounds: a vertex
  // asks its edges, and these ask their faces, where the recursion ends.
  if (instance >= 0 || !cell || cell->GetDimension() > 1) return instance;
  ZavListPtrZavCell around;
  _Live->GetBody()->GetBoundedCells(cell, around);
  // The highest number wins, so an edge between faces of instances 0 and 2 belongs to 2. A
  // neighbour outside the pattern gives -1 and changes nothing.
  for (const ZavCell* each : around) instance = std::max(instance, GetInstanceOf(each));
  return instance;
}

bool ZavCellManifoldPatternNavigator::BelongsToPattern(const ZavCellManifold* manifold, short* instance) const {
  // Can be -1 although the result is true, for a manifold that lies in the pattern but in no
  // numbered instance.
  if (instance) *instance = GetInstanceOf(manifold);
  return manifold && _Pattern->Contains(manifold);
}

void ZavCellManifoldPatternNavigator::GetAllCellManifolds(ZavListPtrZavCellManifold& cellManifolds) const {
  _Pattern->GetAllCellManifolds(cellManifolds);
}

int ZavCellManifoldPatternNavigator::GetActivationStatus(short instance) const {
  // Reads the stored specification in edition mode too. Edited activations are found in the result
  // of CreateEditedSpecification.
  return _Specification->GetInstanceActivationStatus(instance);
}

HRESULT ZavCellManifoldPatternNavigator::GetInstancesToReconstruct(std::vector<short>& instances) const {
  for (short i = 0; i < GetNumberOfInstances(); ++i)
    if (IsActive(i) && GetInstanceGroup(i)) instances.push_back(i);
  return S_OK;
}

int ZavCellManifoldPatternNavigator::GetUpToDateStatus(const ZavCellManifoldGroup* instanceGroup) const {
  ZavListPtrZavCellManifold left;
  if (instanceGroup) instanceGroup->GetAllCellManifolds(left);
  // One manifold that is still in the live body is enough for 0. A null or empty group gives -1,
  // as does one whose manifolds are all gone.
  return std::any_of(left.begin(), left.end(), [&](const auto* each) { return _Live->Contains(each); }) ? 0 : -1;
}

bool ZavCellManifoldPatternNavigator::CheckActivationStatus(std::vector<short>& toAdd,
                                                            std::vector<short>& toRemove) const {
  // Compares what should be there with what is: an active instance without a group is to be added,
  // an inactive one with a group is to be removed. True means that both lists are empty, so they
  // should be passed in empty.
  for (short i = 0; i < GetNumberOfInstances(); ++i)
    if (IsActive(i) != (GetInstanceGroup(i) != nullptr)) (IsActive(i) ? toAdd : toRemove).push_back(i);
  return toAdd.empty() && toRemove.empty();
}

ZavMathTransformation ZavCellManifoldPatternNavigator::PlaceOf(short instance, bool edited) const {
  // Comes before the single step, because the instances of a grid do not follow from repeating one
  // step: at the end of a row the next one starts. Each call builds a whole edited specification.
  if (edited && _EditedGrid) return CreateEditedSpecification()->GetInstanceTransformation(instance);
  if (!edited || !_EditedStep) return _Specification->GetInstanceTransformation(instance);
  ZavMathTransformation place;
  // The step is applied once per instance before this one: instance 3 gets it three times, and
  // instance 0 keeps the default place.
  for (short i = 0; i < instance; ++i) place = *_EditedStep * place;
  return place;
}

HRESULT ZavCellManifoldPatternNavigator::GetInstanceTransformation(short instance,
                                                                   ZavMathTransformation& transformation) const {
  // In edition mode the range follows the edited count, so instances that do not exist yet have a
  // place as well.
  if (instance < 0 || instance >= GetNumberOfInstances()) return E_FAIL;
  transformation = PlaceOf(instance, _EditionMode);
  return S_OK;
}

ZavMathTransformation ZavCellManifoldPatternNavigator::GetTransformation(short from, short to) const {
  ZavMathTransformation back;
  // Goes back from the first instance to the start and then out to the second: with places at 10
  // and 30 along a line, the result is a move by 20. A place that cannot be inverted is an
  // internal error.
  if (PlaceOf(from, _EditionMode).GetInverse(back) != S_OK) ZAV_THROW(InvalidInternalData);
  return PlaceOf(to, _EditionMode) * back;
}

ZavMathTransformation ZavCellManifoldPatternNavigator::GetUnitaryTransformation() const {
  return _EditionMode && _EditedStep ? *_EditedStep : _Specification->GetUnitaryTransformation();
}

// --- Reference --------------------------------------------------------------------------------------------------

ZavLiveBody* ZavCellManifoldPatternNavigator::GetReferenceLiveBody() const {
  return _Specification->GetReferencePattern();
}

ZavLiveBody* ZavCellManifoldPatternNavigator::CreateReferenceLiveBody() const {
  // Stays null when there is no reference, and is read only after Duplicate has succeeded. The
  // copy is made in the factory of the reference body.
  ZavBody* copy = nullptr;
  const ZavLiveBody* reference = GetReferenceLiveBody();
  return reference && reference->Duplicate(reference->GetBody()->GetFactory(), nullptr, copy) == S_OK
             ? copy->GetLiveBody()
             : nullptr;
}

void ZavCellManifoldPatternNavigator::GetReferenceCellManifolds(ZavListPtrZavCellManifold& references) const {
  if (const ZavLiveBody* reference = GetReferenceLiveBody()) reference->GetCellManifolds(2, references);
}

void ZavCellManifoldPatternNavigator::GetReferenceEdgeManifolds(ZavListPtrZavCellManifold& references) const {
  if (const ZavLiveBody* reference = GetReferenceLiveBody()) reference->GetCellManifolds(1, references);
}

// Groups inside the instances that name a manifold of the reference.
template <class Visit>
static void VisitImages(const ZavCellManifoldGroup* instance, const Visit& visit) {
  // Marks can lie at any depth, so each group is visited and then its own children. The mark of
  // the group passed in first is not looked at.
  for (const ZavCellManifoldGroup* images : instance->GetChildren()) {
    if (const auto* mark = images->GetManifoldAttribute<ZavPatternReferenceManifoldAttribute>())
      visit(*images, mark->GetReference());
    VisitImages(images, visit);
  }
}

ZavCellManifold* ZavCellManifoldPatternNavigator::GetReferenceCellManifold(const ZavCellManifold* manifold) const {
  ZavCellManifold* found = nullptr;
  for (const ZavCellManifoldGroup* instance : _Pattern->GetChildren())
    VisitImages(instance, [&](const ZavCellManifoldGroup& images, ZavCellManifold* reference) {
      // The first match is kept. The walk cannot be stopped from here, so later matches have to be
      // ignored.
      if (!found && images.GetCellManifolds().Contains(manifold)) found = reference;
    });
  return found;
}

void ZavCellManifoldPatternNavigator::GetReferenceCellManifoldImages(const ZavCellManifold* reference, short instance,
                                                                     ZavListPtrZavCellManifold& images) const {
  // A negative instance collects the images from all children of the pattern. A null reference
  // finds nothing, even where a mark names none.
  for (const ZavCellManifoldGroup* each : _Pattern->GetChildren())
    if (reference && (instance < 0 || InstanceOf(each) == instance))
      VisitImages(each, [&](const ZavCellManifoldGroup& group, const ZavCellManifold* of) {
        if (of == reference) images.AppendIfAbsent(group.GetCellManifolds());
      });
}

// --- Surroundings -----------------------------------------------------------------------------------------------

void ZavCellManifoldPatternNavigator::GetNeighbourFaces(ZavListPtrZavFace& faces) const {
  ZavListPtrZavCellManifold own, around;
  GetAllCellManifolds(own);
  _Live->GetCellManifoldsNeighbourhood(own, around);
  for (const ZavCellManifold* manifold : around) manifold->GetFaces(faces);
}

void ZavCellManifoldPatternNavigator::GetBaseRibbonCellManifolds(ZavListPtrZavCellManifold& ribbons) const {
  ZavListPtrZavCellManifold own;
  GetAllCellManifolds(own);
  for (ZavCellManifold* manifold : own) {
    const ZavDeclarativeManifold* feature = manifold->GetDeclarativeManifold();
    if (!feature || !feature->IsContextual()) continue;
    ZavListPtrZavCellManifold context;
    feature->GetContextCellManifolds(context);
    // A contextual feature counts as soon as one manifold of its context lies outside the pattern,
    // as where an instance meets its base. One whose context lies wholly within the pattern is
    // left out.
    if (!context.Difference(own).IsEmpty()) ribbons.AppendIfAbsent(manifold);
  }
}

// --- While the pattern itself is edited -------------------------------------------------------------------------

// A ring that is full stays full, however many instances it gets.
static std::optional<double> GetAngleOfFullRing(const ZavPatternManifoldSpecificationAttribute& ring, int count) {
  constexpr double Turn = 2 * std::numbers::pi, Tolerance = 1e-6;
  // Six instances at 60 degrees make a full turn, so eight of them get 45 degrees each. Four at 30
  // degrees make 120, and the empty result leaves the angle as it was. The sign, and so the
  // direction, is kept.
  const double all = std::abs(ring.GetAngle()) * ring.GetNumberOfInstances();
  if (count < 1 || std::abs(all - Turn) > Tolerance) return {};
  return std::copysign(Turn / count, ring.GetAngle());
}

void ZavCellManifoldPatternNavigator::SetManifoldParameters(const ZavJexSpecInfra* specInfra, int numOperatorId) {
  using Specification = ZavPatternManifoldSpecificationAttribute;
  ZavListPtrZavManifoldParameter parameters;
  if (specInfra) specInfra->GetParameterList(_Pattern, numOperatorId, parameters);
  // Each call starts afresh, so a value that is no longer among the parameters falls back to the
  // stored one.
  _EditedCount.reset(), _EditedTranslation.reset(), _EditedAngle.reset(), _EditedStep.reset();
  _EditedActivation.clear(), _EditedGrid.reset();
  for (const ZavManifoldParameter* parameter : parameters) {
    // Parameters that are unchanged or inactive leave the stored value in force.
    if (!parameter->GetHasChanged() || !parameter->GetActive()) continue;
    // A count too large for a short, such as 40000, becomes 0 instead of wrapping round to a wrong
    // number.
    if (const auto* count = parameter->GetAs<ZavManifoldIntValue>())
      if (count->GetKey() == ZavManifoldParameter::PatternCount)
        _EditedCount = std::in_range<short>(count->GetValue()) ? static_cast<short>(count->GetValue()) : 0;  // no count
    if (const auto* step = parameter->GetAs<ZavManifoldVector>()) {
      _EditedTranslation = step->GetValue();
      // Fetched for the first vector only, so that a second one does not undo what the first has
      // set. A pattern without a grid leaves it empty.
      if (!_EditedGrid) _EditedGrid = _Specification->GetGrid();
      if (_EditedGrid) (step->GetId() == 1 ? _EditedGrid->inRow : _EditedGrid->toNextRow) = step->GetValue();
    }
    if (const auto* angle = parameter->GetAs<ZavManifoldValue>()) _EditedAngle = angle->GetValue();
    if (const auto* one = parameter->GetAs<ZavManifoldPatternActivationInstanceValue>())
      _EditedActivation[one->GetValue().GetInstance()] = one->GetValue().GetActivationMode();
  }
  if (_EditedCount && !_EditedGrid) _EditedGrid = _Specification->GetGrid();  // it grows row by row
  // The steps are derived after the loop, because they may depend on several parameters, which can
  // come in any order.
  const int type = _Specification->GetPatternType();
  // An angle that was edited itself takes precedence. The full ring is kept only when the count
  // alone has changed.
  if (type == Specification::Rotation && _EditedCount && !_EditedAngle)
    _EditedAngle = GetAngleOfFullRing(*_Specification, *_EditedCount);
  // Where neither this case nor the next applies, the step stays empty, and PlaceOf uses the grid
  // or the stored places.
  if (type == Specification::Translation && _EditedTranslation)
    _EditedStep = ZavMathTransformation(*_EditedTranslation);
  if (type == Specification::Rotation && _EditedAngle)
    _EditedStep = ZavMathTransformation(_Specification->GetAxis(), *_EditedAngle);
}

SharedPtr<ZavPatternManifoldSpecificationAttribute> ZavCellManifoldPatternNavigator::CreateEditedSpecification() const {
  using Specification = ZavPatternManifoldSpecificationAttribute;
  const int building = _Specification->GetPatternBuildingType(), type = _Specification->GetPatternType();
  // A count that was not edited is the stored one, so the result is complete even if just an
  // activation or a step has changed.
  const short count = _EditedCount.value_or(_Specification->GetNumberOfInstances());
  // The first case that applies decides: a single row or an edited translation, then an edited
  // angle, then a grid of several rows. With none of them the stored specification is copied. For
  // several rows the step given here is provisional, as each instance gets its own place below.
  SharedPtr<Specification> edited;
  // A grid that fits into its first row is a plain translation: with a row length of 4, three
  // instances need only the step within the row, while six need a second row.
  const bool isOneRow = _EditedGrid && count <= _EditedGrid->rowLength;
  if (isOneRow || (type == Specification::Translation && _EditedTranslation))
    edited = SharedPtr<Specification>::Take(
        new Specification(count, isOneRow ? _EditedGrid->inRow : *_EditedTranslation, building));
  else if (type == Specification::Rotation && _EditedAngle)
    edited =
        SharedPtr<Specification>::Take(new Specification(count, *_EditedAngle, _Specification->GetAxis(), building));
  else if (_EditedGrid)
    edited =
        SharedPtr<Specification>::Take(new Specification(count, ZavMathTransformation(_EditedGrid->inRow), building));
  else
    edited = SharedPtr<Specification>::Take(new Specification(*_Specification));
  // Matters for the copy, which still has the stored count. The other cases were created with the
  // new one.
  edited->SetNumberOfInstances(count);
  // Rows are filled one after another: with a row length of 4, instance 6 stands two steps along
  // the row and one row further. The count must be set before this.
  for (short i = 0; _EditedGrid && !isOneRow && i < count; ++i)
    edited->SetInstanceTransformation(i, ZavMathTransformation(_EditedGrid->inRow * (i % _EditedGrid->rowLength) +
                                                               _EditedGrid->toNextRow * (i / _EditedGrid->rowLength)));
  // The constructors used above for changed patterns receive neither of these two, so they are
  // carried over by hand.
  edited->SetExplicitType(_Specification->GetExplicitType());
  edited->SetReferencePattern(_Specification->GetReferencePattern());
  for (short i = 0; i < count; ++i) {
    // An edited activation comes first. Otherwise an instance beyond the stored count starts
    // active, and an old one keeps its status: growing from 4 to 6 makes 4 and 5 new, and the
    // stored specification is not asked about them.
    const auto asked = _EditedActivation.find(i);
    const bool isNew = i >= _Specification->GetNumberOfInstances();
    const int status = asked != _EditedActivation.end() ? asked->second
                       : isNew                          ? Specification::Active
                                                        : GetActivationStatus(i);
    edited->SetInstanceActivationStatus(i, status);
  }
  return edited;
}

void ZavCellManifoldPatternNavigator::GetActiveInstances_EditionMode(std::vector<short>& instances) const {
  // Built from the edited values whether or not edition mode is on, so the answer can differ from
  // GetInstancesToReconstruct, which also asks for an existing group.
  const auto edited = CreateEditedSpecification();
  for (short i = 0; i < edited->GetNumberOfInstances(); ++i)
    if (edited->GetInstanceActivationStatus(i) == ZavPatternManifoldSpecificationAttribute::Active)
      instances.push_back(i);
}

ZavMathTransformation ZavCellManifoldPatternNavigator::GetEditionTransformation(short instance) const {
  ZavMathTransformation back;
  // Leads from the stored place of an instance to its edited one, regardless of edition mode. When
  // a step along a line grows from 10 to 12, instance 3 moves from 30 to 36, and the result is a
  // move by 6.
  if (PlaceOf(instance, false).GetInverse(back) != S_OK) ZAV_THROW(InvalidInternalData);
  return PlaceOf(instance, true) * back;
}
