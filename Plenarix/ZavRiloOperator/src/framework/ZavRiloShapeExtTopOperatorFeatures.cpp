/*
 * Prepares the input bodies and the selected cells of an edit, and answers questions about the
 * features recorded on those bodies. The declarative settings come from the persistent context
 * when there is one. They steer ComputeDRepForInputBodies, which swaps inputs for bodies whose
 * features were recognised. The pattern and offset queries read the live bodies of the inputs, so
 * a swap can change their answers. Checks that refuse an edit leave an error in the infrastructure
 * and then throw.
 */
#include <algorithm>
#include <set>

#include "ZavCX_AuthorizedAnomaliesForHoxOperator.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"
#include "ZavDRepBehavior.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavWumBaseServices.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"

// --- Declarative representation of the inputs -------------------------------------------------------------------

int ZavRiloShapeExtTopOperator::GetDeclarativeApplication() const {
  return GetPersistentContext() ? GetPersistentContext()->GetDeclarativeApplication() : ZavDRepBehavior::None;
}

// A persistent context decides alone: if it has no behavior the answer is null, even where the
// operator has a behavior of its own.
static const ZavDRepBehavior* BehaviorOf(const ZavRiloShapeExtTopOperator& op) {
  return op.GetPersistentContext() ? op.GetPersistentContext()->GetDRepBehavior() : op.GetDRepBehavior();
}

ZavDeclarativeContext* ZavRiloShapeExtTopOperator::GetDeclarativeContext() const {
  return BehaviorOf(*this) ? BehaviorOf(*this)->GetDeclarativeContext() : nullptr;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModeler() const {
  return BehaviorOf(*this) ? BehaviorOf(*this)->GetDeclarativeOriginModeler() : 0;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModelerFromInputBody(bool& found) const {
  found = false;
  int greatest = 0;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (const ZavBody* body : bodies) {
    const auto* options = body->GetLiveBody() ? body->GetLiveBody()->GetDRepOptions() : nullptr;
    if (!options) continue;
    // The first recorded value replaces the starting 0 instead of being compared with it, so a
    // lone -1 comes back as -1, while 1 and 3 give 3. The flag tells a recorded 0 from no record
    // at all.
    greatest = found ? std::max(greatest, options->originModeler) : options->originModeler;
    found = true;
  }
  return greatest;
}

int ZavRiloShapeExtTopOperator::GetDeclarativeOriginModelerForDRepOptions() const {
  bool found = false;
  const int recorded = GetDeclarativeOriginModelerFromInputBody(found);
  return found ? recorded : GetDeclarativeOriginModeler();
}

static bool IsMirror(const ZavWumBaseServices::Definition& definition) {
  return definition.kind == ZavWumBaseServices::MirrorKind && !definition.ignored;
}

bool ZavRiloShapeExtTopOperator::HasWumMirror() const {
  return _WumBaseServices &&
         std::any_of(_WumBaseServices->GetDefinitions().begin(), _WumBaseServices->GetDefinitions().end(), IsMirror);
}

// Takes the first mirror that is not ignored. When there is none, the caller's plane stays
// untouched, so it may be used only after a true return. A mirror without a plane throws rather
// than counting as absent.
bool ZavRiloShapeExtTopOperator::GetZavMathPlaneFromWumBaseServices(ZavMathPlane& plane) const {
  if (!_WumBaseServices) return false;
  for (const auto& definition : _WumBaseServices->GetDefinitions()) {
    if (!IsMirror(definition)) continue;
    if (!definition.plane) ZAV_THROW(InvalidInternalData);
    plane = *definition.plane;
    return true;
  }
  return false;
}

void ZavRiloShapeExtTopOperator::ComputeDRepForInputBodies() {
  // Other applications edit a plain solid as it is, without features, unless a switch asks for them. What is known
  // already stays known then: patterns, mirrors and drafts would not be found again.
  const int application = GetDeclarativeApplication();
  const bool isDirect = application == ZavDRepBehavior::DirectEditing ||
                        application == ZavDRepBehavior::DirectEditingOfImports ||
                        application == ZavDRepBehavior::Defeaturing;
  const bool describesAll = GetFYNProjectLevel(22) != 0 && GetDRepBehavior() && !IsSonRun();
  // What lies beyond a plane of symmetry changes alike only where as much is known of it.
  const bool mirrorsFeatures = HasWumMirror() && !IsSonRun() && GetInputBody() && GetInputBody()->GetLiveBody();
  if (!describesAll && !isDirect && !mirrorsFeatures) return;
  // Patterns win as soon as a mirror meets an input that has them, whatever the application.
  // Otherwise a direct edit or a full description uses its own application, and a mirror alone
  // falls back to DirectEditing.
  const int features = mirrorsFeatures && HasDRepPattern() ? int(ZavDRepBehavior::Patterns)
                       : isDirect || describesAll          ? application
                                                           : int(ZavDRepBehavior::DirectEditing);
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  for (int i = 1; i <= bodies.Size(); ++i) {
    const bool isPlain = !bodies[i]->GetLiveBody();
    const bool isOutdated = (describesAll || isDirect) && IsOutdatedBody(bodies[i]);
    // Being outdated matters only for a full description or a direct edit, so a mirror alone
    // leaves live bodies as they are. A plain body is recognised for a full description or a
    // mirror; in a direct edit without either it goes on only if it counts as outdated.
    if (!isOutdated && !(isPlain && (describesAll || mirrorsFeatures))) continue;
    if (!describesAll && !mirrorsFeatures && !_DirectEditingMode) ZAV_THROW(InvalidInputData);
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto recogniser = ZavCreateAdvancedBRepToDRepOperator(GetFactory(), &data, bodies[i], features,
                                                                GetDeclarativeContext(), GetDeclarativeOriginModeler());
    ZavBody* live = GetPersistentCellInfra()->RunTopOperatorWithoutCreatePersistentBody(recogniser.get());
    if (!live) continue;
    ZavHoxOutput& out = ZavHoxOutput::GetOut();
    out << "FYN INFO - A new DRep as been computed from the input body tag" << bodies[i]->GetTag();
    if (describesAll) out << ". The new one is Body tag" << live->GetTag();
    out << ".\n";
    ZavPersistentBody* replacement = GetPersistentCellInfra()->AppendInputBody(live);
    // The index is the 1-based place in the list read before the loop, so the inputs must keep
    // their number and order while they are replaced one by one.
    ReplaceInputPersistentBody(i, replacement);
  }
}

void ZavRiloShapeExtTopOperator::FillInInputFaceListWithCellManifoldData(ZavListPtrZavFace& faces,
                                                                         std::vector<ZavListPtrZavFace>* groups) {
  ZavListPtrZavBody bodies;
  if (_BodiesInSession)
    bodies = *_BodiesInSession;
  else
    GetRefInputBodies(bodies);
  ZavListPtrZavFace completed;
  bool anyLive = false;
  for (const ZavBody* body : bodies) {
    if (!body) ZAV_THROW(InvalidInternalData);
    const ZavLiveBody* live = body->GetLiveBody();
    // With a mirror no body passes here, so anyLive stays false and the selection reaches the
    // tangency step unchanged.
    if (!live || HasWumMirror()) continue;
    anyLive = true;
    for (const ZavFace* face : faces)
      if (const ZavCellManifold* manifold = live->GetCellManifold(face)) manifold->GetFaces(completed);
  }
  if (anyLive) {
    // Two selected faces of one manifold each bring in all of its faces, so F1 and F2 would
    // otherwise both stand there twice.
    completed.RemoveDuplicates();
    faces = completed;
  }
  FillInInputFaceListWithTangency(faces, groups);
}

// Keeps the cells that lie on the body, with the numbers that stand at the same places.
template <class Cell>
static void KeepLocal(const ZavBody* body, const ZavListPtr<Cell>& cells, const std::vector<int>* numbers,
                      ZavListPtr<Cell>& local, std::vector<int>* localNumbers) {
  if (!body) ZAV_THROW(InvalidInternalData);
  // The target list is emptied before the cells are read, so the two must not be the same list.
  // The numbers are only appended, so localNumbers must arrive empty to stay in step.
  local.RemoveAll();
  for (int i = 1; i <= cells.Size(); ++i) {
    // A repeated cell is refused and its number dropped with it: if E1 and E2 lie on the body,
    // cells E1, E2, E1 with numbers 5, 7, 9 give E1, E2 and 5, 7.
    if (!cells[i] || !body->Contains(cells[i]) || !local.AppendIfAbsent(cells[i])) continue;
    if (numbers && localNumbers) localNumbers->push_back(numbers->at(i - 1));
  }
}

void ZavRiloShapeExtTopOperator::GetLocalListOfEdgesToModify(const ZavPersistentBody* body, ZavListPtrZavEdge& local,
                                                             const ZavListPtrZavEdge* edges,
                                                             const std::vector<int>* numbers,
                                                             std::vector<int>* localNumbers) const {
  // The numbers belong to the places of the edges passed in, so they are ignored when the
  // operator's own _InputEdgesToModify is used instead.
  KeepLocal(GetPersistentCellInfra()->GetBodyFromPersistentBody(body), edges ? *edges : _InputEdgesToModify,
            edges ? numbers : nullptr, local, localNumbers);
}

void ZavRiloShapeExtTopOperator::GetLocalListOfVerticesToModify(const ZavPersistentBody* body,
                                                                ZavListPtrZavVertex& local,
                                                                const ZavListPtrZavVertex* vertices,
                                                                const std::vector<int>* numbers,
                                                                std::vector<int>* localNumbers) const {
  KeepLocal(GetPersistentCellInfra()->GetBodyFromPersistentBody(body), vertices ? *vertices : _InputVerticesToModify,
            vertices ? numbers : nullptr, local, localNumbers);
}

// --- Patterns and offsets ---------------------------------------------------------------------------------------

static bool AnyInput(const ZavRiloShapeExtTopOperator& op, bool (ZavDRepNavigator::*has)() const) {
  ZavListPtrZavBody bodies;
  op.GetRefInputBodies(bodies);
  // Plain bodies count as having none, and an empty input list gives false.
  return std::any_of(bodies.begin(), bodies.end(), [&](const ZavBody* body) {
    return body->GetLiveBody() && (ZavDRepNavigator(body->GetLiveBody()).*has)();
  });
}

bool ZavRiloShapeExtTopOperator::HasDRepPattern() const {
  return AnyInput(*this, &ZavDRepNavigator::LiveBodyHasPatterns);
}
bool ZavRiloShapeExtTopOperator::HasDRepOffset() const {
  return AnyInput(*this, &ZavDRepNavigator::LiveBodyHasOffsets);
}

// A direct edit may change one instance, which the others follow, or the whole pattern.
void ZavRiloShapeExtTopOperator::CheckOnlyOneInstanceIsTouched(bool* touchesPattern) {
  // Set before the early returns, so that the caller finds a defined value even when the check is
  // switched off or the body is plain.
  if (touchesPattern) *touchesPattern = false;
  if (GetFYNProjectLevel(55) == 0) return;
  const ZavBody* body = GetInputBodyWithCheck();
  if (!body->GetLiveBody()) return;
  for (const auto& pattern : ZavDRepNavigator(body->GetLiveBody()).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso) continue;
    std::set<short> instances;
    for (const ZavFace* face : _FacesToModify) {
      if (!face) ZAV_THROW(InvalidInternalData);
      if (const short instance = pattern->GetInstanceOf(face); instance >= 0) instances.insert(instance);
    }
    if (touchesPattern && !instances.empty()) *touchesPattern = true;
    short active = 0;
    for (short i = 0; i < pattern->GetNumberOfInstances(); ++i) active += pattern->IsActive(i);
    // With five active instances, touching one or all five passes, while touching two, three or
    // four is refused. Only the counts are compared. A pattern that no selected face touches
    // passes as well.
    if (instances.size() < 2 || static_cast<short>(instances.size()) == active) continue;
    ZavListPtrZavFace all;
    pattern->GetNetworkGroup()->GetFaces(all);
    GetPersistentCellInfra()->SetLastError("TopOpInDirectEditPatternInstancesLimitation_ERR_8417", all);
    ZAV_THROW(InternalOperator);
  }
}

void ZavRiloShapeExtTopOperator::UpdateTopologicalPatternReference() {
  if (!_UpdateTopologicalPatternReferenceAllowed) return;
  ZavRiloInfra& infra = GetLiveInfra();
  if (!GetResultPersistentBody()) return;
  ZavBody* result = infra.GetBodyFromPersistentBody(GetResultPersistentBody());
  if (!result) ZAV_THROW(InvalidInternalData);
  if (ZavRiloPatternUtilities::UpdatePatternReferences(result) != E_FAIL) return;
  infra.SetLastError("TopOpInNotConnectedPatternRefLiveOpe_ERR_8415");
  ZAV_THROW(InvalidInternalData);
}

void ZavRiloShapeExtTopOperator::GetParametersForDynFilteringOfAnomalies(
    ZavCX_AuthorizedAnomaliesForHoxOperator* anomalies) {
  if (!anomalies) return;
  ZavListPtrZavBody bodies;
  GetRefInputBodies(bodies);
  const bool mixed =
      std::any_of(bodies.begin(), bodies.end(), [](const ZavBody* body) { return body->IsMixedDimension(); });
  const int application = GetDeclarativeApplication();
  const bool direct =
      application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::DirectEditingOfImports;
  const bool several = bodies.Size() > 1 || (bodies.Size() == 1 && bodies[1]->GetNbDomains() > 1);
  // A mixed-dimension input always allows the anomalies. Otherwise a direct edit never does, and
  // the rest do only for several bodies or a single body of several domains. Defeaturing does not
  // count as direct here, unlike in ComputeDRepForInputBodies.
  if (!mixed && (direct || !several)) return;
  anomalies->AllowPreviewAnomalies();
}
