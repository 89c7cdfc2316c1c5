/*
 * Queues requests to form or dissolve groups of cell manifolds on a body, and checks a replayed
 * run against a recorded one. AppendGroup and RemoveGroup only fill the implementation's two
 * lists, toCreate and toRemove; the loader fills the same lists straight from a stream. For the
 * check, ValidateTopOutput has to run before ValidateOutput: it keeps the recorded body in
 * _Recorded, without which ValidateOutput can map no faces and returns false.
 */
#include "ZavRiloShapeDRepGroupOpe.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavBodiesMapping.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavOperatorInputs.h"
#include "ZavOperatorOutputs.h"
#include "ZavRiloShapeDRepGroupImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavTopCheckJournal.h"

using Front = ZavRiloShapeDRepGroupOpe;
using Impl = ZavRiloShapeDRepGroupImpl;

// Built on the first call, which builds the parent's metaclass before it, so the order in which
// static objects of different files start up does not matter.
ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeDRepGroupOpe",
                                          &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeDRepGroupOpe;
}

HRESULT Front::AppendGroup(const ZavListPtrZavCellManifold& manifolds, const ZavListPtrZavCellManifold& contextual,
                           const std::vector<short>& contextualFlags, ZavManifoldAttribute* attribute) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // Refused before anything is queued, so a failed call leaves toCreate as it was.
  if (!implementation || manifolds.IsEmpty() || manifolds.Contains(nullptr)) return E_FAIL;
  implementation->toCreate.push_back(
      {manifolds, contextual, contextualFlags, SharedPtr<ZavManifoldAttribute>(attribute)});
  return S_OK;
}

HRESULT Front::RemoveGroup(ZavCellManifoldGroup* group) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  // A group that is already in the list counts as a failure, so asking twice for the same one
  // gives E_FAIL the second time.
  return implementation && group && implementation->toRemove.AppendIfAbsent(group) ? S_OK : E_FAIL;
}

HRESULT Front::RemoveGroup(const ZavListPtrZavCellManifoldGroup& groups) {
  // Stops at the first group that fails, and those before it stay queued. With A, A, B the first A
  // is queued, the second fails and B is not reached. An empty list gives S_OK.
  return std::all_of(groups.begin(), groups.end(), [&](auto* group) { return RemoveGroup(group) == S_OK; }) ? S_OK
                                                                                                            : E_FAIL;
}

// --- Recorded results -------------------------------------------------------------------------------------------

void Front::WriteOutput(ZavMathStream& stream) const {
  if (const Impl* implementation = ZavImplementationOf<Impl>(*this))
    ZavWriteInputs(stream, implementation->GetOutputs());
}

void Front::DumpOutput(ZavMathStream& recorded, ZavHoxOutput& output, int level) const {
  if (level <= 0) return;
  Impl::Outputs outputs;
  // The recorded groups are read with the factory of the recorded body once that is known,
  // otherwise with the operator's own.
  const ZavGeoFactory* factory = _Recorded ? _Recorded->GetFactory() : GetFactory();
  if (ZavReadOutputs(recorded, *factory, outputs) >= 0 && outputs.groups) outputs.groups->Dump(output);
}

bool Front::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  // Without a journal, the body from an earlier call is kept.
  if (recorded) _Recorded = recorded->GetOutputBody();
  return ZavRiloShapeModifyFaceOperator::ValidateTopOutput(recorded, output);
}

// The faces of each group that is new or changed, and how many went.
static std::pair<std::vector<ZavListPtrZavFace>, int> OutcomeOf(const ZavHoxJournalList* groups) {
  std::vector<ZavListPtrZavFace> made;
  int gone = 0;
  // Next(nullptr) gives the first item. Without a journal the loop is skipped, and the outcome is
  // no groups and none gone.
  for (const ZavHoxJournalItem* item = groups ? groups->Next(nullptr) : nullptr; item; item = groups->Next(item)) {
    // An item with nothing after the run stands for a dissolved group and adds one. An item that
    // ends in two groups adds none here, but two lists of faces below.
    gone += item->GetLastObjs().IsEmpty();
    for (ZavGeometry* last : item->GetLastObjs())
      if (const auto* group = ZavCast<ZavCellManifoldGroup>(last)) group->GetFaces(made.emplace_back());
  }
  return {made, gone};
}

bool Front::ValidateOutput(ZavMathStream& recorded, ZavHoxOutput& output, int) {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  Impl::Outputs expected;
  const auto mapping = implementation && _Recorded ? ZavCreateBodiesMapping(_Recorded, GetResult()) : nullptr;
  // Uses _Recorded without a test: the check of mapping below comes first and ends the method if
  // there is no recorded body.
  const auto read = [&](ZavMathStream& before) {
    return ZavReadOutputs(before, *_Recorded->GetFactory(), expected) >= 0;
  };
  if (!mapping || !_Reference.CompareWith(recorded, read)) return false;
  auto [before, goneBefore] = OutcomeOf(expected.groups.get());
  // Recorded faces belong to another body, so each is replaced by its images in the result before
  // sets are compared. A divided face brings in all its pieces, and faces merged into one count
  // once.
  for (ZavListPtrZavFace& group : before) {
    ZavListPtrZavFace here;
    for (ZavFace* face : group) {
      ZavListPtrZavCell images;
      mapping->GetImages(face, images);
      for (ZavCell* image : images) here.AppendIfAbsent(image->GetAsFace());
    }
    group = here;
  }
  const auto [now, gone] = OutcomeOf(implementation->GetOutputs().groups.get());
  // Neither the order of the groups nor that of their faces matters: {F1, F2}, {F3} matches {F3},
  // {F2, F1}, but not {F1}, {F2, F3}. Dissolved groups have no faces left to compare, so their
  // number is compared.
  const bool isSame = goneBefore == gone &&
                      std::is_permutation(before.begin(), before.end(), now.begin(), now.end(),
                                          [](const auto& one, const auto& other) { return one.IsSameSet(other); });
  if (!isSame) output << "  Error : other groups were made or dissolved than were recorded\n";
  return isSame;
}

// --- Creation ---------------------------------------------------------------------------------------------------

static constexpr int TraceNumber = TraceNumbers::DRepGroup;

std::unique_ptr<Front> ZavCreateRiloShapeDRepGroupOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body);
}

std::unique_ptr<Front> ZavLoadRiloShapeDRepGroupOpe(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& inputs) {
    auto front = ZavCreateRiloShapeDRepGroupOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return front;
    Impl& implementation = *ZavImplementationOf<Impl>(*front);
    implementation.toCreate = std::move(inputs.toCreate);
    // The list is filled without RemoveGroup and its test for null, so nulls have to be dropped
    // here.
    inputs.toRemove.RemoveNulls();
    implementation.toRemove = inputs.toRemove;
    inputs.others.GiveTo(*front);
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeDRepGroupOpe)
