/*
 * Remembers, across edits of persistent bodies, what is needed to describe their results again.
 * Agents, which take part in creating declarative manifolds, are held in _Agents with at most one
 * per priority. Followers, which stand for contextual features, are sorted by kind into the
 * members of _Structures, which own them. In Morvanex mode _ContextualFeatureFollowers also lists
 * them by raw pointer, so the methods that clean by operator or by list end with
 * ForgetCleanedFollowers. The last part numbers the skins of offsets and records in offset
 * followers what an edit made of them.
 */
#include "ZavRiloInfra.h"

#include <algorithm>
#include <map>

#include "ZavDRepBehavior.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxJournalList.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavJexAdvancedStampUtilities.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyChecker.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBorderFacesFollower.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavSubdivisionRecognizer.h"
#include "ZavTopTools.h"

ZavRiloInfra::ZavRiloInfra(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration)
    : ZavPersistentCellInfra(&factory, configuration) {
  // Of the structures, only the fillet one gets a reorder tracker here; the chamfer structure
  // holds ribbons too, but without one.
  _Structures.fillet.CreateRibbonsReorderTracker(configuration);
}

// Only the base class part is copied. The members of this class are not in the initializer list,
// so agents and followers start as in a new object, and the tracker has to be created again.
ZavRiloInfra::ZavRiloInfra(const ZavRiloInfra& sharingCells) : ZavPersistentCellInfra(sharingCells) {
  _Structures.fillet.CreateRibbonsReorderTracker(GetSoftwareConfiguration());
}

ZavRiloInfra::~ZavRiloInfra() = default;

std::unique_ptr<ZavPersistentCellInfra> ZavRiloInfra::CloneWithSamePersistentCellFactory() {
  return std::unique_ptr<ZavRiloInfra>(new ZavRiloInfra(*this));
}

// --- Bodies -----------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavRiloInfra::AppendInputBody(ZavBody* body, ZavRiloPersistentCellInformer* informer,
                                                 bool checkLiveBody) {
  // Null and bodies without exact topology are refused before the base class registers anything.
  if (!body || !ZavTopTools::IsAHoxExactTopology(body)) return nullptr;
  ZavPersistentBody* input = ZavPersistentCellInfra::AppendInputBody(body, informer, checkLiveBody);
  // This has to follow the base call, which yields the persistent body that carries the skin
  // numbers. A null or non-live result is ignored there.
  AddTypesForDRepOffset(input);
  return input;
}

// The persistent body exists already, so its skins can be numbered before the base class takes it
// in. A body that is not live is refused with false and left unchanged.
bool ZavRiloInfra::AppendInputPersistentBody(ZavPersistentBody* body) {
  if (!IsPersistentBodyAlreadyLive(body)) return false;
  AddTypesForDRepOffset(body);
  return ZavPersistentCellInfra::AppendInputPersistentBody(body);
}

void ZavRiloInfra::RemoveBody(ZavPersistentBody*& body, bool alsoInputs) {
  // Agents without a cell follower are tied to no body and survive. The comparisons need the
  // caller's pointer as it came in, so they run before the base call, which takes it by reference
  // and may change it.
  if (!body) return;
  // Its persistent body may live on, but no agent will describe it any more.
  std::erase_if(_Agents, [&](const auto& agent) {
    const ZavPersistentCellCellFollower* follower = agent->GetCellFollower();
    return follower &&
           (follower->GetOutputPersistentBody() == body || follower->GetInputPersistentBodies().Contains(body));
  });
  // A protected body stays registered, although the agents that followed it are gone by now.
  if (!_BodiesNotToRemove.Contains(body)) ZavPersistentCellInfra::RemoveBody(body, alsoInputs);
}

// Many methods rely on this test before they dereference GetBody() and the live body behind it, so
// all three conditions matter.
bool ZavRiloInfra::IsPersistentBodyAlreadyLive(const ZavPersistentBody* body) const {
  return body && body->GetBody() && ZavLiveBody::GetLiveBody(body->GetBody());
}

// Zero means that there is nothing to report: the check is switched off by reporting mode 1, the
// body passed, or its fault is excused by an input.
int ZavRiloInfra::CheckLiveBodyIfRequested(const ZavLiveBody* live) const {
  if (GetExpectedCellsReportingMode() == 1) return 0;
  const ZavLiveBodyChecker checker(GetSoftwareConfiguration(), GetDRepBehavior());
  const int fault = checker.CheckLiveBody(live);
  if (fault == 0) return 0;
  // A result is not blamed when an input was faulty already. With a result fault of 7, inputs that
  // check as 0 and 3 give 0, while inputs that check as 0 and 0 give 7. Inputs that are not live
  // excuse nothing.
  for (const ZavPersistentBody* input : GetInputPersistentBodies())
    if (IsPersistentBodyAlreadyLive(input) && checker.CheckLiveBody(ZavLiveBody::GetLiveBody(input->GetBody())) != 0)
      return 0;
  return fault;
}

ZavDeclarativeContext* ZavRiloInfra::GetDeclarativeContext() const {
  return GetDRepBehavior() ? GetDRepBehavior()->GetDeclarativeContext() : nullptr;
}

bool ZavRiloInfra::UseRematchProcess() const {
  return GetSoftwareConfiguration() && GetSoftwareConfiguration()->IsActive("RematchPersistentCells");
}

// The follower structures let go of the cell first, then the base class clears its own records of
// it.
void ZavRiloInfra::RemovePCellOfInternalDatas(ZavPersistentCell* cell) {
  for (auto* structure :
       {&_Structures.fillet, &_Structures.pattern, &_Structures.chamfer, &_Structures.offset, &_Structures.erased})
    structure->RemovePersistentCell(cell);
  ZavPersistentCellInfra::RemovePCellOfInternalDatas(cell);
}

// --- Agents -----------------------------------------------------------------------------------------------------

HRESULT ZavRiloInfra::AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent>&& agent) {
  // The agent is moved from only on success, so after E_FAIL the caller still owns it.
  if (!agent) return E_FAIL;
  // Priorities are unique among held agents: with one of priority 5 held, a second one of priority
  // 5 is refused.
  for (const auto& held : _Agents)
    if (held->GetPriority() == agent->GetPriority()) return E_FAIL;
  _Agents.push_back(std::move(agent));
  return S_OK;
}

HRESULT ZavRiloInfra::ReplaceAgent(const ZavDeclarativeManifoldAgent* held,
                                   std::unique_ptr<ZavDeclarativeManifoldAgent>&& replacement) {
  const auto found = std::find_if(_Agents.begin(), _Agents.end(), [&](const auto& each) { return each.get() == held; });
  // The order of the tests matters: held is dereferenced only once it has been found in _Agents,
  // so a stale pointer is merely compared. Equal priorities keep the priorities unique without a
  // new search.
  if (!replacement || found == _Agents.end() || held->GetPriority() != replacement->GetPriority()) return E_FAIL;
  *found = std::move(replacement);
  // The old agent was destroyed by the assignment, so the caller's held pointer must not be used
  // after S_OK.
  return S_OK;
}

// The answer stays owned by _Agents; it ends with the agent, for instance when RemoveBody drops it
// or a creation takes it.
ZavCellManifoldOffsetCreator* ZavRiloInfra::GetCellManifoldOffsetCreator() const {
  for (const auto& agent : _Agents)
    if (auto* creator = agent->GetAsCellManifoldOffsetCreator()) return creator;
  return nullptr;
}

ZavCellManifoldPatternCreator* ZavRiloInfra::GetCellManifoldPatternCreator() const {
  for (const auto& agent : _Agents)
    if (auto* creator = agent->GetAsCellManifoldPatternCreator()) return creator;
  return nullptr;
}

void ZavRiloInfra::SetImageSubdivMesh(ZavSubdivMesh* mesh, ZavBody* body) {
  // Only the first recognizer found gets the mesh, because the return leaves the loop. Without a
  // recognizer the call has no effect.
  for (const auto& agent : _Agents)
    if (ZavSubdivisionRecognizer* recognizer = agent->GetAsSubdivisionRecognizer())
      return recognizer->SetSubdivMesh(mesh, body);
}

// Every pattern creator gets a follower of its own, since the agent takes ownership of it. From
// then on RemoveBody and the creation methods see the agent as tied to these inputs and this
// output.
void ZavRiloInfra::UpdateSimplePatternCreatorCellFollower(const Bodies& inputs, ZavPersistentBody* output) {
  for (const auto& agent : _Agents)
    if (agent->GetAsCellManifoldPatternCreator())
      agent->SetCellFollower(std::make_unique<ZavPersistentCellCellFollower>(this, inputs, output));
}

// --- Followers --------------------------------------------------------------------------------------------------

// Where a feature waits until it is put back; null for kinds that nobody puts back.
static ZavBoneFollowerPersistentFaceStructure* StructureFor(ZavRiloContextualFeatureFollower& follower,
                                                            ZavRiloFollowerStructures& structures) {
  // Fillets and chamfers share one follower class, so the contextual manifold has to tell them
  // apart. A bone follower with another feature, or with none, gets no structure.
  if (const ZavRiloBoneFollower* bone = follower.GetAsBoneFollower()) {
    ZavDeclarativeManifold* feature = bone->GetContextualManifold();
    if (feature && feature->GetAsBoneFillet()) return &structures.fillet;
    if (feature && feature->GetAsBoneChamfer()) return &structures.chamfer;
    return nullptr;
  }
  if (follower.GetAsPatternFollower()) return &structures.pattern;
  if (follower.GetAsOffsetFollower()) return &structures.offset;
  if (follower.GetAsDraftFollower()) return &structures.draft;
  if (follower.GetAsAdvancedStampFollower()) return &structures.advancedStamp;
  if (follower.GetAsKeepTopFollower()) return &structures.keepTop;
  return nullptr;
}

void ZavRiloInfra::AddContextualFeatureFollowers(
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers) {
  for (auto& follower : followers) {
    ZavBoneFollowerPersistentFaceStructure* structure = follower ? StructureFor(*follower, _Structures) : nullptr;
    // Null followers and kinds without a structure are skipped; the latter are destroyed together
    // with the vector.
    if (!structure) continue;
    // The raw pointer must be noted before the move, which leaves the unique pointer empty.
    if (_MorvanexMode) _ContextualFeatureFollowers.Append(follower.get());
    structure->AddContextualFeatureFollower(std::move(follower));
  }
}

// Keeps only the pointers that some structure still owns. With A, B and C listed and only A and C
// still held, B goes. The listed pointers may already be dangling, so they are compared and not
// dereferenced.
void ZavRiloInfra::ForgetCleanedFollowers() {
  if (_ContextualFeatureFollowers.IsEmpty()) return;
  Followers alive, kept;
  // The erased structure counts as well: an erased ribbon has changed its place but still exists.
  // The loop relies on each call adding to alive.
  for (auto* structure : {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.offset,
                          &_Structures.draft, &_Structures.advancedStamp, &_Structures.keepTop, &_Structures.erased})
    structure->GetListOfContextualFollower(alive);
  for (auto* follower : _ContextualFeatureFollowers)
    if (alive.Contains(follower)) kept.Append(follower);
  _ContextualFeatureFollowers = kept;
}

// Keep-top followers and erased ribbons are not gathered; GetErasedRibbons answers for the latter.
void ZavRiloInfra::GetAllFollowerList(int numOperatorId, Followers& followers) const {
  for (auto* structure : {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.draft,
                          &_Structures.offset, &_Structures.advancedStamp})
    structure->GetListOfContextualFollower(numOperatorId, followers);
}

void ZavRiloInfra::GetOffsetFollowerList(int numOperatorId, Followers& followers) const {
  _Structures.offset.GetListOfContextualFollower(numOperatorId, followers);
}

void ZavRiloInfra::GetListPatternFollowers(int numOperatorId, Followers& followers) const {
  // The number -1 stands for all operators: the list is emptied and then filled without a filter.
  // For other numbers it is not emptied here.
  if (numOperatorId != -1) return _Structures.pattern.GetListOfContextualFollower(numOperatorId, followers);
  followers.RemoveAll();
  _Structures.pattern.GetListOfContextualFollower(followers);
}

void ZavRiloInfra::CleanFollowersForOperator(int numOperatorId) {
  for (auto* structure : {&_Structures.pattern, &_Structures.fillet, &_Structures.chamfer, &_Structures.offset,
                          &_Structures.keepTop, &_Structures.draft, &_Structures.erased})
    structure->CleanFollowersForOperator(numOperatorId);
  // This must come after the loop, because it finds out what is gone by asking the structures what
  // they still hold.
  ForgetCleanedFollowers();
}

// Hands the followers of one operator to the caller instead of destroying them, from the same
// structures that CleanFollowersForOperator visits. PutFollowersBack is the way back.
std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> ZavRiloInfra::TakeFollowers(int numOperatorId) {
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> taken;
  for (auto* structure : {&_Structures.pattern, &_Structures.fillet, &_Structures.chamfer, &_Structures.offset,
                          &_Structures.keepTop, &_Structures.draft, &_Structures.erased}) {
    // A fresh list for each structure, so that it is asked only for followers it owns.
    Followers own;
    structure->GetListOfContextualFollower(numOperatorId, own);
    for (auto& follower : structure->TakeFollowers(own)) taken.push_back(std::move(follower));
  }
  return taken;
}

void ZavRiloInfra::PutFollowersBack(std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers) {
  for (auto& follower : followers) {
    // The erased flag goes before the kind: StructureFor would send an erased fillet back among
    // the active ones. The followers must not be null here. They are not listed again in
    // _ContextualFeatureFollowers, which TakeFollowers left as it was.
    auto* structure = follower->IsErased() ? &_Structures.erased : StructureFor(*follower, _Structures);
    if (structure) structure->AddContextualFeatureFollower(std::move(follower));
  }
}

void ZavRiloInfra::CleanPatternFollowersForOperator(int numOperatorId) {
  _Structures.pattern.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanOffsetFollowersForOperator(int numOperatorId) {
  _Structures.offset.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanKeepTopFollowersForOperator(int numOperatorId) {
  _Structures.keepTop.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanPatternFollowers(const Followers& followers) {
  _Structures.pattern.CleanFollowerList(followers);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanRibbonFollowers(const Followers& followers) {
  // The list may mix fillets, chamfers and erased ribbons, so each of the three structures is
  // given the whole of it.
  _Structures.fillet.CleanFollowerList(followers);
  _Structures.chamfer.CleanFollowerList(followers);
  _Structures.erased.CleanFollowerList(followers);
  ForgetCleanedFollowers();
}

// Moves ribbons out of the active structures without destroying them, so
// _ContextualFeatureFollowers needs no update. The flag lets PutFollowersBack find the erased
// structure again.
void ZavRiloInfra::EraseRibbons(const Followers& followers) {
  for (auto* structure : {&_Structures.fillet, &_Structures.chamfer})
    for (auto& ribbon : structure->TakeFollowers(followers)) {
      ribbon->SetErased();
      _Structures.erased.AddContextualFeatureFollower(std::move(ribbon));
    }
}

void ZavRiloInfra::GetErasedRibbons(int numOperatorId, Followers& followers) const {
  _Structures.erased.GetListOfContextualFollower(numOperatorId, followers);
}

// Answers by kind alone: an erased fillet still gets the fillet structure, not the erased one.
ZavBoneFollowerPersistentFaceStructure* ZavRiloInfra::GetRibbonStructure(ZavRiloContextualFeatureFollower& ribbon) {
  return StructureFor(ribbon, _Structures);
}

void ZavRiloInfra::CleanStructures() {
  for (auto* structure :
       {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.offset, &_Structures.draft})
    structure->CleanNoMultiRunDatas();
}

// Adds to what the list already holds, each body once and without nulls.
void ZavRiloInfra::GetPersistentBodiesFromFollowersForOperator(int numOperatorId, Bodies& bodies) const {
  const auto append = [&](ZavPersistentBody* body) {
    if (body) bodies.AppendIfAbsent(body);
  };
  for (auto* structure :
       {&_Structures.fillet, &_Structures.pattern, &_Structures.chamfer, &_Structures.offset, &_Structures.erased}) {
    // Limiting bodies are taken whatever the operator number; only the followers below are
    // filtered by it.
    for (ZavPersistentBody* body : structure->GetRemoveFeaturePersistentLimitingBodies()) append(body);
    Followers followers;
    structure->GetListOfContextualFollower(numOperatorId, followers);
    for (const ZavRiloContextualFeatureFollower* follower : followers) {
      append(follower->GetInitialPersistentBodyWithContextualFeature());
      append(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  }
  // Followers of border faces live outside _Structures and therefore need their own filter.
  for (const auto& follower : _BorderFacesFollowers)
    if (follower->GetNumOperatorIdForFollowers() == numOperatorId) append(follower->GetOtherPersistentBody());
}

void ZavRiloInfra::InputShapeUpdateInAdvancedStampFollowers(ZavRiloShapeExtTopOperator* op, int numOperatorId) {
  if (!op) return;
  Followers followers;
  _Structures.advancedStamp.GetListOfContextualFollower(numOperatorId, followers);
  // StructureFor sends a follower to this structure only if the cast answers, so its result is
  // dereferenced untested.
  for (ZavRiloContextualFeatureFollower* follower : followers)
    ZavJexAdvancedStampUtilities::UpdateFollowerInputShape(*follower->GetAsAdvancedStampFollower(), *op);
}

void ZavRiloInfra::AppendBorderFacesFollowerList(std::unique_ptr<ZavRiloBorderFacesFollower> follower) {
  if (follower) _BorderFacesFollowers.push_back(std::move(follower));
}

// Replaces the content of the list; the followers remain owned by this object.
void ZavRiloInfra::GetBorderFacesFollowerList(ZavListPtr<ZavRiloBorderFacesFollower>& followers) const {
  followers.RemoveAll();
  for (const auto& follower : _BorderFacesFollowers) followers.Append(follower.get());
}

// --- Offsets: skins at constant distances from a reference ------------------------------------------------------

// The cells of each skin carry its number, counted from 1, so that it is known what their images belong to.
void ZavRiloInfra::AddTypesForDRepOffset(ZavPersistentBody* body) {
  if (!IsPersistentBodyAlreadyLive(body)) return;
  for (const auto& offset : ZavDRepNavigator(body->GetBody()->GetLiveBody()).GetCellManifoldOffsetNavigators())
    for (short skin = 0; skin < offset->GetNumberOfSkins(); ++skin) {
      ZavListPtrZavCellManifold manifolds;
      offset->GetSkinCellManifolds(skin, manifolds);
      for (const ZavCellManifold* manifold : manifolds)
        for (ZavCell* cell : manifold->GetCells()) {
          ZavListPtrZavPersistentCell identity;
          // One cell is asked for, and these lists count from 1, so identity[1] is its persistent
          // cell. The cell must therefore be represented in the body.
          GetListOfPersistentCellsInContainer({cell}, body, identity);
          // Navigator indices start at 0: the cells of skin 0 carry 1, those of skin 2 carry 3.
          SetRepresentationOfPersistentCellInContainerFromList(identity[1], body, {cell}, {skin + 1});
        }
    }
}

// The one manifold of the new reference that all of these manifolds of an offset repeat; null when there is none, or
// several.
static ZavCellManifold* CommonReference(const ZavCellManifoldOffsetNavigator& offset,
                                        const ZavListPtrZavGeometry& manifolds,
                                        const ZavHoxJournalList& referenceJournal) {
  // If the first manifold leads to R1 and R2 and the second only to R2, the answer is R2. If they
  // lead to R1 and R2 separately, nothing is left and the answer is null, as it is for an empty
  // list.
  ZavListPtrZavGeometry common;
  for (int i = 1; i <= manifolds.Size(); ++i) {
    ZavListPtrZavCellManifold references;
    offset.GetReferenceCellManifold(ZavCast<ZavCellManifold>(manifolds[i]), references);
    ZavListPtrZavGeometry images;
    for (ZavCellManifold* reference : references) referenceJournal.FindLasts(reference, images);
    // The first round takes its images as they are, because an intersection with the still empty
    // list would stay empty.
    common = i == 1 ? images : common.Intersection(images);
  }
  return common.Size() == 1 ? ZavCast<ZavCellManifold>(common[1]) : nullptr;
}

// Works in two passes: first each skin gets a follower, reused or new, then the edit journal tells
// which created cells belong to which manifold of the new reference.
void ZavRiloInfra::UpdateDRepOffsetFollowers(std::shared_ptr<ZavCellManifoldOffsetNavigator> offset,
                                             ZavPersistentBody* initial, ZavPersistentBody* current,
                                             ZavPersistentBody* result, const ZavHoxJournalList* editJournal,
                                             const ZavHoxJournalList* referenceJournal, int numOperatorId) {
  if (!offset || !initial || !current || !editJournal || !referenceJournal) return;
  Followers known;
  GetOffsetFollowerList(numOperatorId, known);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> made;
  std::map<short, ZavRiloOffsetFollower*> followerOf;
  ZavListPtrZavCellManifoldGroup skins;
  std::vector<short> numbers;
  offset->GetAllSkins(skins, numbers);
  for (int i = 1; i <= skins.Size(); ++i) {
    const short number = numbers[i - 1];
    // A reference into the map, so the assignments below fill its entry. A number seen for the
    // first time starts as null.
    ZavRiloOffsetFollower*& follower = followerOf[number];
    for (ZavRiloContextualFeatureFollower* each : known)
      if (each->GetAsOffsetFollower()->GetSkin() == skins[i]) follower = each->GetAsOffsetFollower();
    if (!follower) {
      follower = new ZavRiloOffsetFollower(offset->GetNetworkGroup(), skins[i], number, initial, this);
      // Ownership passes to made, while the map keeps plain pointers; these stay valid when the
      // unique pointers are moved at the end.
      made.emplace_back(follower);
      follower->SetOffsetNavigator(offset);
    }
    // Reused followers are set up again too, so that they refer to the journal and initial body of
    // this edit.
    follower->SetOldRefNewRefJournal(referenceJournal);
    follower->SetNumOperatorIdForFollowers(numOperatorId);
    follower->SetInitialBodyWithoutContextualFeature(initial);
  }

  for (const ZavHoxJournalItem* item = editJournal->Next(nullptr); item; item = editJournal->Next(item)) {
    const ZavListPtrZavGeometry& firsts = item->GetFirstObjs();
    short skin = -1;
    // The call also writes the skin number. With no first objects all_of is true and skin stays
    // -1, but CommonReference then returns null and the item is skipped.
    const bool inOffset = std::all_of(firsts.begin(), firsts.end(), [&](const ZavGeometry* first) {
      return offset->BelongsToOffsetGroup(ZavCast<ZavCellManifold>(first), &skin);
    });
    const ZavCellManifold* created =
        item->GetLastObjs().Size() == 1 ? ZavCast<ZavCellManifold>(item->GetLastObjs()[1]) : nullptr;
    ZavCellManifold* reference = inOffset && created ? CommonReference(*offset, firsts, *referenceJournal) : nullptr;
    // Testing with contains keeps the lookup below from inserting a null follower for an unknown
    // skin.
    if (!reference || !followerOf.contains(skin)) continue;
    ZavRiloOffsetFollower& follower = *followerOf[skin];
    follower.AppendOffsetValue(offset->GetOffsetValue(skin));
    follower.SetCMReferenceLinkedWithCreatedCells(reference, created->GetCells());
  }
  // Only new followers are handed over; the known ones are already in the offset structure.
  AddContextualFeatureFollowers(std::move(made));
}
