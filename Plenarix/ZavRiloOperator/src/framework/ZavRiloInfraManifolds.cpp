// How the results of an edit get their declarative representation.

#include <algorithm>
#include <iterator>

#include "ZavCellManifoldGroup.h"
#include "ZavChamferManifoldCreatorInfraContext.h"
#include "ZavDRepBehavior.h"
#include "ZavDraftManifoldCreatorInfraContext.h"
#include "ZavError.h"
#include "ZavFilletManifoldCreatorInfraContext.h"
#include "ZavHoxJournalList.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavPersistentExtTopOperator.h"
#include "ZavPlenarixBridgeImpl.h"
#include "ZavRecognizerContext.h"
#include "ZavRiloInfra.h"
#include "ZavfynAgentInputDataCarrier.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"

std::unique_ptr<ZavPlenarixBridge> ZavRiloInfra::CreatePlenarixBridge() const {
  return std::make_unique<ZavPlenarixBridgeImpl>(GetSoftwareConfiguration());
}

// --- Agents that a creation takes -------------------------------------------------------------------------------

template <class Belongs>
ZavRiloInfra::Agents ZavRiloInfra::TakeAgents(Belongs belongs) {
  // The predicate is negated, so agents that belong go to the back and both groups keep their
  // order. From a, b, c, d with b and d belonging, _Agents keeps a, c and the caller gets b, d.
  const auto taken =
      std::stable_partition(_Agents.begin(), _Agents.end(), [&](const auto& agent) { return !belongs(*agent); });
  Agents agents(std::make_move_iterator(taken), std::make_move_iterator(_Agents.end()));
  // After the moves the tail holds only empty pointers; they must go before anyone walks through
  // _Agents again.
  _Agents.erase(taken, _Agents.end());
  return agents;
}

// The first held agent for which a cast answers; it is the caller's from now on.
template <class Agents, class Cast>
static std::unique_ptr<ZavDeclarativeManifoldAgent> TakeFirst(Agents& agents, Cast cast) {
  const auto found =
      std::find_if(agents.begin(), agents.end(), [&](const auto& agent) { return ((*agent).*cast)() != nullptr; });
  if (found == agents.end()) return nullptr;
  // Moved out before the erase, which would otherwise destroy the agent.
  auto agent = std::move(*found);
  agents.erase(found);
  return agent;
}

// Prefers a held creator, which leaves _Agents for good, and otherwise makes a new one, so the
// result is not null. The chamfer variant works the same way.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavRiloInfra::GetCellManifoldFilletCreator() {
  auto held = TakeFirst(_Agents, &ZavDeclarativeManifoldAgent::GetAsFilletManifoldCreatorInfraContext);
  return held ? std::move(held) : std::make_unique<ZavFilletManifoldCreatorInfraContext>();
}

std::unique_ptr<ZavDeclarativeManifoldAgent> ZavRiloInfra::GetCellManifoldChamferCreator() {
  auto held = TakeFirst(_Agents, &ZavDeclarativeManifoldAgent::GetAsChamferManifoldCreatorInfraContext);
  return held ? std::move(held) : std::make_unique<ZavChamferManifoldCreatorInfraContext>();
}

// Unlike for fillets and chamfers there is no fallback: null means that no draft creator is held,
// and PrepareAgents then goes without one.
std::unique_ptr<ZavDeclarativeManifoldAgent> ZavRiloInfra::GetCellManifoldDraftCreator() {
  return TakeFirst(_Agents, &ZavDeclarativeManifoldAgent::GetAsDraftManifoldCreatorInfraContext);
}

// Whether an agent was made for this very result.
static bool IsTiedTo(const ZavDeclarativeManifoldAgent& agent, const ZavListPtrZavPersistentBody& references,
                     const ZavPersistentBody* body) {
  // One shared input is enough, but the output must be this very body. Agents without a cell
  // follower are tied to nothing.
  const ZavPersistentCellCellFollower* follower = agent.GetCellFollower();
  return follower && follower->GetOutputPersistentBody() == body &&
         !follower->GetInputPersistentBodies().Intersection(references).IsEmpty();
}

// Collects the agents for one result. Creators for the followed features and agents tied to the
// result are used up, while the remaining held agents and the extra ones are cloned, so they can
// serve later results too.
ZavRiloInfra::Agents ZavRiloInfra::PrepareAgents(const Bodies& references, ZavPersistentBody* body, int numOperatorId,
                                                 const ZavListPtr<ZavDeclarativeManifoldAgent>& extraAgents) {
  Agents agents;
  // An agent for features that this edit took off and put back: it learns which ones, and which cells stand for them
  // now.
  const auto append = [&](std::unique_ptr<ZavDeclarativeManifoldAgent> agent,
                          const ZavBoneFollowerPersistentFaceStructure& structure, auto tell) {
    // Happens for drafts when no creator is held.
    if (!agent) return;
    auto cells = std::make_unique<ZavPersistentCellCellFollower>(this, references, body);
    // The created cells come from the whole structure, whereas the followers below are limited to
    // the given operator.
    cells->SetCreatedCells(structure.GetFollowedPersistentCells());
    agent->SetCellFollower(std::move(cells));
    Followers followers;
    structure.GetListOfContextualFollower(numOperatorId, followers);
    tell(*agent, followers);
    agents.push_back(std::move(agent));
  };
  if (GetWQXDRepDraft() != 0)
    append(GetCellManifoldDraftCreator(), _Structures.draft, [](auto& agent, const Followers& followers) {
      agent.GetAsDraftManifoldCreatorInfraContext()->SetDraftManifoldFollowers(followers);
    });
  append(GetCellManifoldChamferCreator(), _Structures.chamfer, [](auto& agent, const Followers& followers) {
    agent.GetAsChamferManifoldCreatorInfraContext()->SetChamferBoneFollowers(followers);
  });
  append(GetCellManifoldFilletCreator(), _Structures.fillet, [](auto& agent, const Followers& followers) {
    agent.GetAsFilletManifoldCreatorInfraContext()->AddFilletBoneFollowers(followers);
  });
  agents.push_back(std::make_unique<ZavCanonicAdvancedRecognizer>());

  // By now the creators above have left _Agents, so they cannot be picked a second time here. What
  // remains after this step is cloned.
  Agents tied = TakeAgents([&](const auto& agent) { return IsTiedTo(agent, references, body); });
  std::move(tied.begin(), tied.end(), std::back_inserter(agents));
  for (const auto& held : _Agents) agents.push_back(held->Clone());
  for (const ZavDeclarativeManifoldAgent* extra : extraAgents)
    if (extra) agents.push_back(extra->Clone());
  return agents;
}

// --- Creation ---------------------------------------------------------------------------------------------------

std::unique_ptr<ZavPersistentCellsBasedCellManifoldsManager> ZavRiloInfra::CreateCellManifoldManager(
    const Bodies& references, ZavPersistentBody* body) {
  auto manager = std::make_unique<ZavPersistentCellsBasedCellManifoldsManager>(this, references, body);
  manager->SetTypeChangeAllowedDeclarativeManifolds(_TypeChangeAllowed);
  return manager;
}

// Whoever reads a journal expects cells or cell manifolds, not both.
static bool NamesOneKind(const ZavHoxJournalList& journal) {
  // Both sides of each item count: cell to cell passes, cell to manifold fails, and so does an
  // object of any other kind. An empty journal passes.
  bool cells = false, manifolds = false;
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item))
    for (const ZavListPtrZavGeometry* objects : {&item->GetFirstObjs(), &item->GetLastObjs()})
      for (const ZavGeometry* object : *objects) {
        const bool isCell = ZavCast<ZavCell>(object);
        if (!isCell && !ZavCast<ZavCellManifold>(object)) return false;
        (isCell ? cells : manifolds) = true;
      }
  return !cells || !manifolds;
}

int ZavRiloInfra::CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal,
                                  ZavfynPersistentContext* context, const ManifoldCreation& how) {
  if (!GetBodyFromPersistentBody(body)) {
    // Without a body there is no result to describe, and the held agents are dropped so that they
    // do not reach a later one.
    _Agents.clear();
    return E_FAIL;
  }
  const ZavPersistentExtTopOperator* op = context ? context->GetPersistentExtTopOperator() : nullptr;
  const ZavfynAgentInputDataCarrier* carrier = op ? GetAgentInputDataCarrier(op) : nullptr;
  // An empty list means all input bodies of this object.
  const Bodies& references = how.references.IsEmpty() ? GetInputPersistentBodies() : how.references;

  const auto manager = CreateCellManifoldManager(references, body);
  manager->SetGlobalTransformation(how.transformation);
  ZavRecognizerContext limits(GetSoftwareConfiguration(),
                              ZavRecognizerParams(GetSoftwareConfiguration(), GetFactory()));
  limits.InitWithDeclarativeContext(GetDeclarativeContext());
  // With noStructures set, the manager runs without agents and those in _Agents stay untouched.
  // Without an operator the number 0 selects the followers.
  if (!carrier || !carrier->noStructures)
    for (auto& agent : PrepareAgents(references, body, op ? op->GetNumOperatorId() : 0, how.extraAgents)) {
      // An agent that brings its own recognizer context keeps it; the others share this one.
      if (!agent->GetRecognizerContext()) agent->SetRecognizerContext(&limits);
      manager->AddAgent(std::move(agent));
    }

  // The changes are collected in a local journal first, so a failed creation leaves the caller's
  // journal as it was.
  ZavHoxJournalList made(GetSoftwareConfiguration());
  if (manager->CreateImageManifolds(&made) != S_OK) return E_FAIL;
  if (how.notUpToDate) manager->GetNotUpToDateDeclarativeManifolds(*how.notUpToDate);
  if (!journal) return S_OK;
  // A journal that led to the given representations already is continued.
  if (!how.livifications) journal->RemoveAll();
  made.Duplicate(journal);
  if (how.livifications) journal->Tass();
  // A mixed journal makes the call fail although the manifolds have been created; callers such as
  // CreatePersistentLiveBodyFromTransfo then remove the body.
  return NamesOneKind(*journal) ? S_OK : E_FAIL;
}

int ZavRiloInfra::CreateManifolds(ZavPersistentBody*& body, ZavHoxJournalList* journal,
                                  ZavfynPersistentContext* context, const Bodies& references,
                                  const ZavListPtr<ZavLiveBody>* livifications,
                                  const ZavMathTransformation* transformation, bool isLastRun) {
  ManifoldCreation how;
  how.references = references;
  how.livifications = livifications;
  how.transformation = transformation;
  return CreateManifolds(body, journal, context, how);
}

// Does real work only if a held agent makes patterns or offsets, or an input has groups or a
// persistent name; otherwise it returns S_OK and leaves the body alone. Each input has to be live,
// or it throws.
HRESULT ZavRiloInfra::CreateManifoldGroupsAndLabels(ZavPersistentBody* body, int, const Bodies& inputs,
                                                    ZavfynAgentInputDataCarrier*) {
  if (!IsPersistentBodyAlreadyLive(body)) return E_FAIL;
  const auto makesGroups = [](ZavDeclarativeManifoldAgent& agent) {
    return agent.GetAsCellManifoldPatternCreator() || agent.GetAsCellManifoldOffsetCreator();
  };
  bool needed = std::any_of(_Agents.begin(), _Agents.end(), [&](const auto& agent) { return makesGroups(*agent); });
  const ZavJexDRepLabelUtilities labels(GetSoftwareConfiguration());
  for (const ZavPersistentBody* input : inputs) {
    if (!IsPersistentBodyAlreadyLive(input)) ZAV_THROW(InvalidInternalData);
    ZavListPtrZavCellManifoldGroup groups;
    input->GetBody()->GetLiveBody()->GetCellManifoldGroups(groups);
    needed |= !groups.IsEmpty() || labels.HasPersistentName(input->GetBody()->GetLiveBody()) == S_OK;
  }
  if (!needed) return S_OK;

  ZavLiveBody* live = body->GetBody()->GetLiveBody();
  ZavListPtrZavCellManifoldGroup present;
  live->GetCellManifoldGroups(present);
  // Walks a separate list, because RemoveGroup changes the live body meanwhile. Groups whose layer
  // keeps them survive; the others make room for the images created below.
  for (ZavCellManifoldGroup* group : present)
    if (!group->GetLayer()->KeepsGroups()) live->RemoveGroup(group);

  const auto manager = CreateCellManifoldManager(inputs, body);
  // Only group makers tied to this result are used up; other agents stay held for their own
  // results.
  for (auto& agent : TakeAgents([&](auto& each) { return makesGroups(each) && IsTiedTo(each, inputs, body); }))
    manager->AddAgent(std::move(agent));
  return manager->CreateImageManifoldGroups();
}

// --- Copies -----------------------------------------------------------------------------------------------------

static ZavPersistentBody* Drop(ZavPersistentCellInfra& infra, ZavPersistentBody* body) {
  // Lets a failing caller remove its unfinished body and return null in one expression. RemoveBody
  // can change only the local copy of the pointer.
  infra.RemoveBody(body);
  return nullptr;
}

// The new body is built from the domains of the old one, which is passed along as its source.
// Returns null if there is no body.
ZavPersistentBody* ZavRiloInfra::CreatePersistentBodyWithSameCells(ZavPersistentBody* body) {
  if (!GetBodyFromPersistentBody(body)) return nullptr;
  ZavListPtrZavDomain domains;
  body->GetBody()->GetDomains(0, 3, domains);
  return CreateNewPersistentBodyWithDomainList(domains, {body});
}

ZavPersistentBody* ZavRiloInfra::DuplicateLivePersistentBody(ZavPersistentBody* body,
                                                             ZavfynPersistentContext* context) {
  ZavPersistentBody* copy = CreatePersistentBodyWithSameCells(body);
  // The new body has no representation yet, so the original serves as the only reference. If that
  // fails, the copy is removed rather than returned half described.
  return copy && CreateManifolds(copy, nullptr, context, Bodies{body}) == S_OK ? copy : Drop(*this, copy);
}

ZavPersistentBody* ZavRiloInfra::DuplicateLivePersistentBody(ZavPersistentBody* body,
                                                             const ZavListPtrZavDeclarativeManifold& notShared,
                                                             ZavListPtrZavDeclarativeManifold& notSharedImages,
                                                             ZavHoxJournalList* journal) {
  // Emptied first, so that the caller finds no stale images after a failure.
  notSharedImages.RemoveAll();
  ZavPersistentBody* copy = CreatePersistentBodyWithSameCells(body);
  if (!copy) return nullptr;
  const auto manager = CreateCellManifoldManager({body}, copy);
  // Must be set before CreateImageManifolds, which decides what the copy shares.
  manager->SetDeclarativeManifoldsNotToBeShared(notShared);
  ZavHoxJournalList made(GetSoftwareConfiguration());
  if (manager->CreateImageManifolds(&made) != S_OK) return Drop(*this, copy);
  // Follows each manifold of a feature to its images and from there to the feature they belong to.
  // Two manifolds of a fillet whose images belong to the same new fillet yield it once.
  for (const ZavDeclarativeManifold* feature : notShared) {
    ZavListPtrZavCellManifold images;
    for (ZavCellManifold* own : feature->GetCellManifolds()) manager->GetImages(own, images);
    for (const ZavCellManifold* image : images)
      if (ZavDeclarativeManifold* same = image->GetDeclarativeManifold()) notSharedImages.AppendIfAbsent(same);
  }
  if (journal) made.Duplicate(journal);
  return copy;
}

ZavPersistentBody* ZavRiloInfra::CreatePersistentLiveBodyFromTransfo(ZavPersistentBody* body,
                                                                     const ZavMathTransformation& transformation,
                                                                     ZavfynPersistentContext* context,
                                                                     ZavHoxJournalList* journal) {
  ZavPersistentBody* moved = CreatePersistentBodyFromTransfo(body, transformation);
  // The manager gets the same transformation as the geometry, with the unmoved body as the only
  // reference. A null moved skips the creation and ends in Drop as well.
  return moved && CreateManifolds(moved, journal, context, Bodies{body}, nullptr, &transformation) == S_OK
             ? moved
             : Drop(*this, moved);
}
