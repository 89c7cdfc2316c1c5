/*
 * Carries out the choice made for a body whose domains clash after an edit. The domains of the
 * body to test are sorted into untouched and modified ones, and the selected option decides
 * whether the modified ones leave as bodies of their own, are subtracted, intersected or united
 * with the rest. The outcome is then described against the body before the run and reported in two
 * journals, one for cells and one for bodies. The choice and the bodies come from a status object
 * that the implementation only refers to. Bodies for new systems are to be fetched after a run,
 * since each run starts by clearing them.
 */
#include "ZavRiloShapeSolveBodyClashOpe.h"

#include <algorithm>

#include "ClosedWireFilling.h"
#include "OperatorIdentifiers.h"
#include "SystemInputs.h"
#include "TraceNumbers.h"
#include "ZavDRepNavigator.h"
#include "ZavDynBoolean.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeExtVectorialOperator.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeSingleBooleanOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodyJournalUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynModifyFaceContext.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynRemoveFeatureSettings.h"

namespace {

// One Exchange serves both directions. Writing needs a status that is already set, while reading
// puts a fresh one in its place and fills it from the stream.
struct StatusInputs {
  static constexpr short Newest = 0;
  std::shared_ptr<ZavfynBodyClashStatus> status;  // what is written stays the caller's
  void Exchange(ZavOperatorRecord& record) {
    if (!record.IsReading()) return status->Stream(record.GetStream());
    status = std::make_shared<ZavfynBodyClashStatus>();
    status->UnStream(record.GetStream(), *record.GetFactory(), nullptr);
  }
};

// Both bounds are the dimension, so 1 to 1 gives the wires only, whereas 0 to 3 in SortDomains
// gives domains from points to volumes.
ZavListPtrZavDomain WiresOf(const ZavBody& body) {
  ZavListPtrZavDomain wires;
  body.GetDomains(1, 1, wires);
  return wires;
}

// Its edges may lie in any order.
bool IsLoop(const ZavDomain& wire) {
  ZavListPtrZavCell cells;
  wire.GetCells(cells, 1);
  ZavListPtrZavEdge edges, ordered;
  for (ZavCell* cell : cells) edges.Append(cell->GetAsEdge());
  ZavVertex *first = nullptr, *last = nullptr;
  // An open chain hands back its end vertex in first, while a closed one leaves it null. Edges
  // that cannot be put in order are no loop either.
  return ZavRiloShapeUtilities::OrderPseudoWireEdges(edges, ordered, &first, &last) && !first;
}

// There are two ways to build it, on its own or inside a live infra, and both end in Initialise.
// The status is dereferenced in the constructors, so it must not be null, and it has to outlive
// this object.
class SolveBodyClashImpl : public ZavRiloShapeExtVectorialOperator {
 public:
  using Bodies = ZavListPtrZavPersistentBody;
  SolveBodyClashImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies, ZavSoftwareConfiguration* configuration,
                     ZavfynBodyClashStatus* status)
      : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration), _Status(*status) {
    Initialise();
  }
  SolveBodyClashImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                     ZavRiloInfra& infra, ZavfynBodyClashStatus* status)
      : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration, infra), _Status(*status) {
    Initialise();
  }

  int RunPersistentOperator() override;
  void GetPersistentBodiesNecessaryForNextRun(Bodies& bodies) const override {
    _Status.GetPersistentBodies(bodies);
    ZavRiloShapeExtVectorialOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
  }
  // The bodies taken out are not part of the result that is set, so they are added here.
  // AppendIfAbsent keeps a body from being listed twice.
  void GetBodiesToHandOut(ZavListPtrZavBody& bodies) override {
    bodies.AppendIfAbsent(forNewSystems);
    ZavRiloShapeExtVectorialOperator::GetBodiesToHandOut(bodies);
  }
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeSolveBodyClash; }
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

  // Filled by TakeOut alone, so it stays empty for the options that combine domains.
  ZavListPtrZavBody forNewSystems;
  // Set only when the status was read from a record. It then keeps alive what _Status refers to,
  // and stays null when the caller owns the status.
  std::shared_ptr<ZavfynBodyClashStatus> owned;  // of a record

 private:
  void Initialise() {
    // Extract, SetSolution and RebuildAroundPatterns call Describe on what CastToModifyFaceContext
    // returns, so the context has to be of this kind before a run.
    ReplacePersistentContext(std::make_unique<ZavfynModifyFaceContext>(*this));
    ZavListPtrZavBody bodies;
    _Status.GetBodyList(bodies);
    for (ZavBody* body : bodies) GetPersistentCellInfra()->AppendInputBody(body);  // they stay the caller's
    // Comes after the loop, so that the bodies are known as inputs when the status makes
    // persistent ones from them.
    _Status.CreatePersistentBodies(GetPersistentCellInfra());
  }
  void SortDomains(const ZavBody& current, ZavListPtrZavDomain& untouched, ZavListPtrZavDomain& modified) const;
  ZavPersistentBody* Extract(const ZavListPtrZavDomain& domains, const char* name);
  void TakeOut(const ZavListPtrZavDomain& untouched, const std::vector<ZavListPtrZavDomain>& groups);
  ZavPersistentBody* Combine(const ZavListPtrZavDomain& untouched, const ZavListPtrZavDomain& modified, int option);
  ZavPersistentBody* RunPlainBoolean(ZavPersistentBody* part, ZavPersistentBody* tool, int option);
  ZavPersistentBody* RunBoolean(ZavPersistentBody* part, ZavPersistentBody* tool, int option);
  ZavPersistentBody* Unite(const ZavListPtrZavDomain& untouched, const ZavListPtrZavDomain& modified);
  ZavPersistentBody* PutTogether(const Bodies& pieces);
  ZavPersistentBody* RebuildAroundPatterns(ZavPersistentBody* united, const Bodies& pieces);
  ZavPersistentBody* DrawClosure(ZavPersistentBody* united);
  void SetSolution(ZavPersistentBody* result);

  ZavfynBodyClashStatus& _Status;
};

}  // namespace

int SolveBodyClashImpl::RunPersistentOperator() {
  // Without this, bodies of an earlier run would be handed out again.
  forNewSystems.RemoveAll();
  ZavPersistentBody* current = _Status.GetPersistentBodyToTest();
  if (!current || !current->GetBody()) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavDomain untouched, modified;
  SortDomains(*current->GetBody(), untouched, modified);

  const int option = _Status.GetSelectedClashOption();
  switch (option) {
    case ZavClashSolver_CreateOneSystem:
      // All modified domains form a single group here, so one body leaves however many there are.
      // In the next case the grouping decides: if it returns {A, B} and {C}, two bodies leave.
      TakeOut(untouched, {modified});
      return 0;
    case ZavClashSolver_CreateSeveralSystems:
      TakeOut(untouched, ZavfynBodyClashUtil::GroupDomainsByPattern(current->GetBody(), modified));
      return 0;
    case ZavClashSolver_Difference:
    case ZavClashSolver_Intersection:
      // Combine uses the bodies of both sides without a test, so neither may be empty. With one
      // side empty the other is kept whole, even for an intersection.
      if (!untouched.IsEmpty() && !modified.IsEmpty())
        SetSolution(Combine(untouched, modified, option));
      else  // there is nothing to combine
        SetSolution(Extract(untouched.IsEmpty() ? modified : untouched, "Clash_NotModified"));
      return 0;
    case ZavClashSolver_Union:
      SetSolution(Unite(untouched, modified));
      return 0;
    default:
      // No result is set on this path, though the return value is the same as after a solution.
      return 0;  // nothing was chosen
  }
}

// Domains that are to stay count as untouched.
void SolveBodyClashImpl::SortDomains(const ZavBody& current, ZavListPtrZavDomain& untouched,
                                     ZavListPtrZavDomain& modified) const {
  // The comparison needs an earlier body. Without one nothing can be shown to be unchanged, so all
  // domains start as modified.
  if (const ZavBody* before = _Status.GetBodyForComparing())
    ZavfynBodyClashUtil::SortDomainsByCells(before, &current, _Status.GetJournalBetweenBodies(), untouched, modified);
  else
    current.GetDomains(0, 3, modified);
  // Only domains that were found modified can move. With modified {A, B, C} and {B, D} to keep,
  // kept is {B}: untouched gains B, modified becomes {A, C}, and D has no effect.
  const ZavListPtrZavDomain kept = modified.Intersection(_Status.GetForceToKeepDomainList());
  untouched.Append(kept);
  modified.Remove(kept);
}

// Makes a body from some domains of the body to test. It returns null when no body comes of them,
// whereas a body that cannot be described from the current one is an error, since its cells could
// not be followed later.
ZavPersistentBody* SolveBodyClashImpl::Extract(const ZavListPtrZavDomain& domains, const char* name) {
  ZavPersistentBody* current = _Status.GetPersistentBodyToTest();
  ZavPersistentBody* body =
      ZavfynBodyClashUtil::CreatePersistentBodyFromDomains(domains, GetPersistentContext(), {current});
  if (!body) return nullptr;
  if (!GetPersistentContext()->CastToModifyFaceContext()->Describe(body, {current})) ZAV_THROW(InvalidInternalData);
  body->GetBody()->SetName(name);
  return body;
}

// --- Out into systems of their own ------------------------------------------------------------------------------

void SolveBodyClashImpl::TakeOut(const ZavListPtrZavDomain& untouched, const std::vector<ZavListPtrZavDomain>& groups) {
  // A group that yields no body is passed over.
  for (const ZavListPtrZavDomain& group : groups)
    if (ZavPersistentBody* body = Extract(group, "Clash_Modified")) forNewSystems.Append(body->GetBody());
  if (!untouched.IsEmpty()) return SetSolution(Extract(untouched, "Clash_NotModified"));
  // All of it went out: what is left is a body without anything in it, and the journal says so, too.
  ZavBody* const nothing = GetFactory()->CreateBody("Clash_Empty");
  nothing->Completed();
  // SetSolution is not used here, because it describes the result from the current body and an
  // empty one has nothing to describe. The cell journal is therefore an empty list.
  SetPersistentBodyResultAndLastJournalResult(GetPersistentCellInfra()->CreatePersistentBodyWithNoInfo(nothing),
                                              new ZavHoxJournalList(GetSoftwareConfiguration()));
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // Absorption with no body on the other side: the tested body ends without a successor.
  journal.Report(ZavJournal_Absorption, {_Status.GetBodyToTest()}, {});
  SetVectorialBodyJournal(&journal);
}

// --- Combined ---------------------------------------------------------------------------------------------------

ZavPersistentBody* SolveBodyClashImpl::RunBoolean(ZavPersistentBody* part, ZavPersistentBody* tool, int option) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto boolean = ZavCreateRiloShapeSingleBooleanOpe(GetFactory(), &data, part, tool, option, &GetLiveInfra());
  if (!boolean) ZAV_THROW(InvalidInternalData);
  boolean->SetKeepUntouchedDomains(true);
  ZavPersistentBody* result = nullptr;
  if (GetLiveInfra().RunSameInfraOperator(boolean.get(), result, GetPersistentContext()) != 0 || !result)
    ZAV_THROW(InternalOperator);
  return result;
}

// Changed domains that stay clear of the others are not what was to be solved: they join the result as they are.
ZavPersistentBody* SolveBodyClashImpl::Combine(const ZavListPtrZavDomain& untouched,
                                               const ZavListPtrZavDomain& modified, int option) {
  ZavPersistentBody* part = Extract(untouched, "Clash_NotModified");
  ZavListPtrZavDomain clashing;
  // Each domain is tried in a body of its own, which serves for this test only. If A meets the
  // part and B stays clear, an intersection gives the common piece of part and A, with B merged in
  // afterwards; B in the tool would have been lost.
  for (ZavDomain* domain : modified)
    if (ZavfynBodyClashUtil::ComputeClash(part->GetBody(), Extract({domain}, "Clash_MonoDom")->GetBody(),
                                          GetPersistentContext()))
      clashing.Append(domain);
  const ZavListPtrZavDomain others = modified.Difference(clashing);
  // Stays the result if nothing clashes; the changed domains are then simply merged with it.
  ZavPersistentBody* result = part;
  if (!clashing.IsEmpty()) {
    ZavPersistentBody* tool = Extract(clashing, "Clash_Modified");
    // Levels 0 and 1 take the plain way for volumes, level 2 and above the live one. Bodies that
    // are not volumes use the live one at each level.
    const bool isPlain = GetFYNProjectLevel(61) < 2 && _Status.GetBodyToTest()->IsVolumic();
    result = isPlain ? RunPlainBoolean(part, tool, option) : RunBoolean(part, tool, option);
  }
  if (others.IsEmpty()) return result;
  return GetPersistentCellInfra()->CreateNewPersistentBodyByMergingPersistentBodyList(
      {result, Extract(others, "Clash_Modified")});
}

// As it was done at first: without a live operator.
ZavPersistentBody* SolveBodyClashImpl::RunPlainBoolean(ZavPersistentBody* part, ZavPersistentBody* tool, int option) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  // Whatever is not a difference becomes an intersection, so a union must not be sent here.
  // Combine is reached with these two options only.
  const auto type =
      option == ZavClashSolver_Difference ? ZavDynBooleanType::Difference : ZavDynBooleanType::Intersection;
  const auto boolean = ZavCreateDynBoolean(GetFactory(), &data, type, part->GetBody(), tool->GetBody());
  // Both bodies are named as parents, so that the cells of the result can be traced back to part
  // and tool.
  ZavPersistentBody* result =
      GetPersistentCellInfra()->RunTopOperator(boolean.get(), {part, tool}, GetPersistentContext());
  if (!result) ZAV_THROW(InternalOperator);
  return result;
}

ZavPersistentBody* SolveBodyClashImpl::Unite(const ZavListPtrZavDomain& untouched,
                                             const ZavListPtrZavDomain& modified) {
  Bodies pieces;
  const ZavBody* current = _Status.GetPersistentBodyToTest()->GetBody();
  // Modified groups go in first and the untouched domains last. PutTogether relies on this order
  // when it picks part and tool.
  for (const ZavListPtrZavDomain& group : ZavfynBodyClashUtil::GroupDomainsByPattern(current, modified))
    pieces.Append(Extract(group, "Clash_Modified"));
  if (!untouched.IsEmpty()) pieces.Append(Extract(untouched, "Clash_NotModified"));
  // Taken from the pieces before they are united, as the test below is about what uniting added.
  const bool areSkins = std::all_of(pieces.begin(), pieces.end(),
                                    [](const auto* piece) { return ZavfynBodyUtil::IsSurfacic(piece->GetBody()); });
  ZavPersistentBody* united = PutTogether(pieces);
  // Skins alone must not give a body that also has wires. The edges of these wires are attached to
  // the error before the throw, so that they can be shown with it.
  if (areSkins && ZavfynBodyUtil::IsMixedDimensionWithLineic(united->GetBody())) {
    ZavListPtrZavCell edges;
    for (const ZavDomain* wire : WiresOf(*united->GetBody())) wire->GetCells(edges, 1);
    GetPersistentCellInfra()->SetLastError("TopOpInAutoIntersectionErrorLiveOpe_ERR_8419", edges);
    ZAV_THROW(InternalOperator);
  }
  return DrawClosure(united);
}

// Chooses the way to unite by the number and kind of pieces: a single piece is returned as it is,
// two volumes can use a boolean, skins can be joined with a tolerance, and the rest is merged. An
// empty list is refused first, since areAll would hold for it.
ZavPersistentBody* SolveBodyClashImpl::PutTogether(const Bodies& pieces) {
  const auto areAll = [&](bool (*is)(const ZavBody*)) {
    return std::all_of(pieces.begin(), pieces.end(), [&](const auto* piece) { return is(piece->GetBody()); });
  };
  if (pieces.IsEmpty()) ZAV_THROW(InvalidInternalData);
  if (pieces.Size() == 1) return pieces[1];
  // pieces[2] is the part and pieces[1] the tool. With one modified group and some untouched
  // domains, the untouched body is thus the part that the changed one is added to. Three or more
  // volumes, or level 0, go to the merger instead.
  if (pieces.Size() == 2 && areAll(&ZavfynBodyUtil::IsVolumic) && GetFYNProjectLevel(61) > 0)
    return RunBoolean(pieces[2], pieces[1], ZavClashSolver_Union);
  ZavPersistentBody* united = nullptr;
  if (_Status.IsCallJoinEnabled() && areAll(&ZavfynBodyUtil::IsSurfacic)) {
    // The factor scales the resolution of the factory: a factor of 10 with a resolution of 0.001
    // joins edges within 0.01.
    const double tolerance = _Status.GetCallJoinToleranceFactor() * GetFactory()->GetResolution();
    united = ZavfynModifyFaceUtil::CallAssembleShell(pieces, GetPersistentContext(), &tolerance);
  } else {
    united = ZavfynModifyFaceUtil::CallMultiBodyMerger(pieces, GetPersistentContext());
  }
  if (!united) ZAV_THROW(InternalOperator);
  return areAll(&ZavfynBodyUtil::IsVolumic) ? RebuildAroundPatterns(united, pieces) : united;
}

// Where a body with patterns changed beside them, its fillets are built anew, so that all instances still look the
// same.
ZavPersistentBody* SolveBodyClashImpl::RebuildAroundPatterns(ZavPersistentBody* united, const Bodies& pieces) {
  ZavPersistentBody* described = united;
  // Rebuilding is an extra on top of a valid union, so here and in the steps below a failure gives
  // back united instead of throwing.
  if (!GetPersistentContext()->CastToModifyFaceContext()->Describe(described, pieces)) return united;
  ZavLiveBody* live = described->GetBody()->GetLiveBody();
  if (!live || !ZavDRepNavigator(live).LiveBodyHasPatterns()) return united;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // The journal relates the pieces to the united body, and the changed faces are then read from
  // it.
  GetPersistentCellInfra()->FillHoxJournal(described, &journal, pieces);
  ZavListPtrZavFace changed;
  ZavfynBodyJournalUtil::CollectChangedFaces(&journal, GetPersistentContext(), changed, 1);
  // One changed face within a pattern is enough to leave the body alone; only changes wholly
  // beside the patterns go on.
  if (changed.IsEmpty() || ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(changed, live)) return united;
  ZavListPtrZavPersistentFace identities;
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(changed, described, identities);
  const ZavfynRemoveFeatureSettings settings(GetNumOperatorId(), GetPersistentContext());
  ZavPersistentBody* bared = GetLiveInfra().RemoveFeature(described, identities, settings);
  // If nothing was removed there is nothing to build again.
  if (!bared || bared == described) return united;
  // Starts from the bared body and gives the described one as reference, since that still has the
  // features which were removed.
  ZavPersistentBody* redone = GetLiveInfra().RedoFeature(bared, GetNumOperatorId(), {described});
  return redone ? redone : united;
}

// Wires that close with the edit become faces.
ZavPersistentBody* SolveBodyClashImpl::DrawClosure(ZavPersistentBody* united) {
  // Works on bodies of wires only: with a face or volume in it, the highest dimension is above 1.
  if (!_Status.IsDrawClosureEnabled() || united->GetBody()->GetHighestDimension() != 1) return united;
  const ZavListPtrZavDomain before = WiresOf(*_Status.GetBodyToTest()), now = WiresOf(*united->GetBody());
  ZavListPtrZavDomain closed, open;
  // Only wires that the tested body did not have are looked at, so a loop that was there before
  // stays a wire.
  for (ZavDomain* wire : now.Difference(before)) (IsLoop(*wire) ? closed : open).Append(wire);
  // There must be fewer new wires than wires before. With three before and one loop and one open
  // wire new, 3 is more than 2 and the loop is filled; with one before and one new loop, 1 is not
  // more than 1 and the body stays as it is.
  if (closed.IsEmpty() || before.Size() <= closed.Size() + open.Size()) return united;
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  // Holds the wires that were there before as well as the new open ones, so that none is lost from
  // the result.
  const ZavListPtrZavDomain rest = now.Difference(closed);
  Bodies parts;
  for (ZavDomain* wire : closed) {
    ZavPersistentBody* alone = infra.CreateNewPersistentBodyWithDomainList({wire}, {united});
    ZavPersistentBody* face = FillClosedWire(alone, *GetPersistentContext());
    // A loop that cannot be filled stays in the result as a wire.
    parts.Append(face ? face : alone);
  }
  if (!rest.IsEmpty()) parts.Append(infra.CreateNewPersistentBodyWithDomainList(rest, {united}));
  // There is at least one part here, because closed is not empty.
  return parts.Size() == 1 ? parts[1] : infra.CreateNewPersistentBodyByMergingPersistentBodyList(parts);
}

// Common end of the paths that leave a body with content. The result is described from the current
// body first, because the cell journal is filled from that description.
void SolveBodyClashImpl::SetSolution(ZavPersistentBody* result) {
  ZavPersistentBody* current = _Status.GetPersistentBodyToTest();
  if (!GetPersistentContext()->CastToModifyFaceContext()->Describe(result, {current})) ZAV_THROW(InvalidInternalData);
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(result, cells.get(), {current});
  // Has to come before the release below, which gives the list away.
  ZavfynJournalUtil::CompleteMinimalValidJournal(cells.get(), {current->GetBody()}, result->GetBody());
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
  ZavHoxJournalList bodies(GetSoftwareConfiguration());
  // Tells at the level of whole bodies that the tested one became the result, beside the cell
  // journal set above.
  bodies.ReportModification(_Status.GetBodyToTest(), result->GetBody());
  SetVectorialBodyJournal(&bodies);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

void SolveBodyClashImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(_Status.GetBodyToTest(), 33);
  AddInputBody(_Status.GetBodyForComparing(), 34);
  ZavRiloShapeExtVectorialOperator::RequireDefinitionOfInputAndOutputObjects();
}

void SolveBodyClashImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtVectorialOperator::WriteInput(stream);
  // The shared pointer is built with an empty owner, so it points to _Status without counting or
  // deleting it. The status follows the inputs of the base class in the stream.
  WriteSystemInputs(stream, StatusInputs{{std::shared_ptr<void>(), &_Status}});
}

void SolveBodyClashImpl::Dump(ZavHoxOutput& output) {
  // Calls ZavPersistentExtTopOperator directly, unlike the other overrides, so a Dump of the
  // nearer base class would be passed over.
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  output << line << "#     SolveBodyClash            \n" << line << "\n";
  _Status.Dump(output);
}

void SolveBodyClashImpl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeExtVectorialOperator::DumpOutput(output);
  // Gives the number and then the tags, for example "_BodyForNewSystem (2) 12 15".
  output << "_BodyForNewSystem (" << forNewSystems.Size() << ")";
  for (const ZavBody* body : forNewSystems) output << " " << body->GetTag();
  output << "\n";
}

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloShapeSolveBodyClashOpe;
static constexpr int TraceNumber = TraceNumbers::SolveBodyClash;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeSolveBodyClashOpe",
                                          &ZavRiloShapeVectorialOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSolveBodyClash;
}
// Adds to the list of the caller without clearing it. Before a run, or if nothing was taken out,
// it adds nothing.
void Front::GetBodiesForNewSystems(ZavListPtrZavBody& bodies) const {
  if (const auto* implementation = static_cast<SolveBodyClashImpl*>(RequireExtensible()))
    bodies.Append(implementation->forNewSystems);
}

// Stops the creation of an operator from a status that has no body, before an implementation is
// built on it.
static ZavBody* BodyOf(const ZavfynBodyClashStatus& status) {
  ZavBody* body = status.GetBodyForOperatorConstructor();
  if (!body) ZAV_THROW(InvalidInputData);
  return body;
}

std::unique_ptr<Front> ZavCreateRiloShapeSolveBodyClashOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavfynBodyClashStatus& status) {
  return ZavCreateRiloShape<Front, SolveBodyClashImpl>(TraceNumber, factory, data, BodyOf(status), &status);
}

std::unique_ptr<Front> ZavCreateRiloShapeSolveBodyClashOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavfynBodyClashStatus& status, ZavPersistentBody* body,
                                                           ZavRiloInfra* infra) {
  // Called for its check alone; the operator is built on the persistent body that was passed in.
  BodyOf(status);
  return ZavCreateRiloShape<Front, SolveBodyClashImpl>(TraceNumber, factory, data, body, infra, &status);
}

std::unique_ptr<Front> ZavLoadRiloShapeSolveBodyClash(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, StatusInputs>(stream, scale, [](auto& recorded, StatusInputs& in) {
    auto front = ZavCreateRiloShapeSolveBodyClashOpe(recorded.factory, &recorded.data, *in.status);
    // The implementation has only a reference to the status. Sharing it here keeps it alive once
    // the inputs of the record are gone.
    if (front) static_cast<SolveBodyClashImpl*>(front->RequireExtensible())->owned = in.status;
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeSolveBodyClash)
