/*
 * Removes cell manifold groups from a live body and adds new ones, in one run of a group operator
 * on a single layer. ReplicateParam widens the groups to remove by their replicated images; they
 * are then taken out with all their children before the groups in toCreate are added. The run
 * leaves two journals, one for the cells and one, _GroupJournal, for the groups. Both the request
 * and the group journal can be put into a record and read back.
 */
#include "ZavRiloShapeDRepGroupImpl.h"

#include <algorithm>
#include <vector>

#include "OperatorIdentifiers.h"
#include "ZavCellManifoldGroupOperator.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynInputs.h"

using Impl = ZavRiloShapeDRepGroupImpl;
using Catalog = ZavCellManifoldGroupLayerCatalog;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDRepGroupOpe;
}

int Impl::RunPersistentOperator() {
  ZavPersistentBody* input = GetInputPersistentBody();
  // An input that is not live yet is refused, not made live here.
  if (!GetLiveInfra().IsPersistentBodyAlreadyLive(input)) return 1;
  // Without this, a second run would add its faces to those of the first.
  _FacesToModify.RemoveAll();
  for (const ZavCellManifoldGroup* group : toRemove) group->GetFaces(_FacesToModify);
  // This has to come before the loop over toRemove below, which must also see the groups that
  // ReplicateParam adds.
  RunReplicator();

  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), journal.get());
  const auto op =
      ZavCreateCellManifoldGroupOperator(GetFactory(), &data, input->GetBody(), Catalog::GetDRepGroupThreadLayer());
  for (ZavCellManifoldGroup* group : toRemove) op->RemoveGroupWithAllChildren(group);
  for (const Group& group : toCreate)
    op->AddGroup(group.manifolds, {}, group.contextual, group.contextualFlags, group.attribute.get());
  ZavPersistentBody* result = GetLiveInfra().RunTopOperator(op.get(), {input}, GetPersistentContext());
  auto groups = std::make_shared<ZavHoxJournalList>(GetSoftwareConfiguration());
  // On failure the group journal is still replaced, by one without any reported groups, so that
  // none from an earlier run remains.
  if (result) op->FillCellManifoldGroupJournal(groups.get());
  groups->Tass();
  _GroupJournal = std::move(groups);
  SetPersistentBodyResultAndLastJournalResult(result, journal.release());
  return result ? 0 : 1;
}

// A group's image is one of the images of its members, each once. Others that only share a member stay.
bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  ZavListPtrZavCellManifold members;
  toRemove[i]->GetAllCellManifolds(members);
  std::vector<ZavListPtrZavCellManifold> images(members.Size());
  ZavListPtrZavCellManifoldGroup candidates;
  for (int k = 0; k < members.Size(); ++k) {
    // Images are kept apart for each member; one common list could not show that every member has
    // its image in a group. The list counts from 1, the vector from 0.
    navigator.ReplicateCellManifolds({members[k + 1]}, images[k]);
    for (const ZavCellManifold* image : images[k]) {
      ZavListPtrZavCellManifoldGroup groups;
      GetLiveBodyHox()->GetCellManifoldGroups(Catalog::GetDRepGroupThreadLayer(), image, groups);
      candidates.AppendIfAbsent(groups);
    }
  }
  const int before = toRemove.Size();
  for (ZavCellManifoldGroup* group : candidates) {
    ZavListPtrZavCellManifold own;
    group->GetAllCellManifolds(own);
    const auto hasOneOf = [&](const ZavListPtrZavCellManifold& among) { return !among.Intersection(own).IsEmpty(); };
    // Take members M1 and M2 with images {A1, A2} and {B1, B2}. Group {A1, B1} has two members and
    // meets both lists, so it joins toRemove. {A1, C} misses the second list and {A1, B1, C} is
    // too large, so both stay.
    if (own.Size() == members.Size() && std::ranges::all_of(images, hasOneOf)) toRemove.AppendIfAbsent(group);
  }
  // True only if the list grew: images that were in it already do not count.
  return toRemove.Size() > before;
}

// --- Records ----------------------------------------------------------------------------------------------------

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavRiloShapeModifyFaceImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Group::Exchange(ZavOperatorRecord& record) {
  record.Objects(manifolds, "Manifolds");
  record.Objects(contextual, "Context");
  record.Any(contextualFlags, "Flags");
  // The flag goes ahead of the attribute, because a reader must know whether one follows before it
  // touches the stream.
  bool follows = attribute.get() != nullptr;
  record.Flag(follows, "Attribute");
  if (!follows) return;
  if (record.IsReading())
    attribute = ZavManifoldAttribute::ReadAttribute(record.GetStream(), *record.GetFactory());
  else
    ZavManifoldAttribute::WriteAttribute(record.GetStream(), *attribute);
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Items(toCreate, "nbInputsCreation");
  record.CountedObjects(toRemove, "nbInputsDeletion");
  others.Exchange(record);
}

void Impl::Outputs::Exchange(ZavOperatorRecord& record) {
  // Records before 2 hold no group journal; groups is then left as it was.
  if (record.Before(2)) return;
  if (record.IsReading())
    groups = ZavfynBodyUtil::UnStreamJournal(record.GetStream(), record.GetFactory(), nullptr);
  else
    ZavfynBodyUtil::StreamJournal(record.GetStream(), groups.get());
}

void Impl::WriteInput(ZavMathStream& stream) {
  // The base class writes its part first, so a reader has to take the two parts in that order.
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{toCreate, toRemove, ZavRiloShapeInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeModifyFaceImpl::Dump(output);
  const std::string rule = "# " + std::string(45, '-') + "#\n", line = std::string(30, '-') + "\n";
  output << rule << "#     ZavRiloShapeDRepGroupOpe           #\n" << rule;
  int k = 0;
  for (const Group& group : toCreate) {
    output << line << " DRepGroup_CREATION #" << ++k << "\n" << line;
    for (const ZavCellManifold* manifold : group.manifolds) output << "  CellManifold#" << manifold->GetTag() << "\n";
  }
  k = 0;
  for (const ZavCellManifoldGroup* group : toRemove)
    output << line << " DRepGroup_REMOVE #" << ++k << "\n" << line << "  Group#" << group->GetTag() << "\n";
}
