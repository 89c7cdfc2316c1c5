/*
 * Cuts several bodies against each other into one result. The inputs are sorted by falling
 * dimension and folded into a running result: each pass runs one operator on that result and the
 * next body, or a group of like bodies, then searches the journal of the pass for cut faces on
 * offset walls. Such a face stops the run with an error. Body lists count from 1.
 */
#include "ZavRiloShapeSingleCompatibleImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavCompatibleForHox.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavfynInputs.h"
#include "ZavfynUtilDebug.h"

using Impl = ZavRiloShapeSingleCompatibleImpl;

void Impl::CheckBeforeRemoveFeature() {
  // The run reads bodies[1] and starts its loop at 2 without testing the size, so it relies on
  // this check.
  if (GetInputPersistentBodies().Size() < 2) ZAV_THROW(InvalidInputData);
}

// A wall that is cut on one side would have to be cut on the other one, too.
void Impl::RefuseCutWalls(const ZavHoxJournalList& journal) const {
  // Faces of an intermediate result can turn up here as well; the Contains test below leaves only
  // those of an original input.
  ZavListPtrZavFace cut;
  for (const ZavHoxJournalItem* item = journal.Next(nullptr); item; item = journal.Next(item))
    if (item->GetType() == ZavJournal_Subdivision || item->GetType() == ZavJournal_Merge)
      for (ZavGeometry* first : item->GetFirstObjs())
        if (auto* face = ZavCast<ZavFace>(first)) cut.AppendIfAbsent(face);
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) {
    ZavLiveBody* live = input->GetBody()->GetLiveBody();
    if (!live || cut.IsEmpty()) continue;
    for (const auto& wall : ZavDRepNavigator(live).GetCellManifoldOffsetNavigators())
      for (ZavFace* face : cut) {
        // Stays -1 unless the navigator sets a side, and a face without a side is let through.
        short skin = -1;
        if (!input->Contains(face) || !wall->BelongsToOffsetGroup(face, &skin) || skin < 0) continue;
        GetPersistentCellInfra()->SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8430", {face});
        ZAV_THROW(InvalidInternalData);
      }
  }
}

// Volumes first: what cuts them must not have cut each other loose before. Those of one kind cut each other at once, as
// the geometry kernel does not divide sheets that lie on each other where a third one stands on them.
int Impl::RunAllPassZavRiloShapeOperator() {
  ZavListPtrZavPersistentBody bodies = GetInputPersistentBodies();
  // A stable sort, so bodies of equal dimension keep the order in which they were given.
  std::stable_sort(bodies.begin(), bodies.end(), [](const auto* a, const auto* b) {
    return a->GetBody()->GetHighestDimension() > b->GetBody()->GetHighestDimension();
  });
  ZavPersistentBody* result = bodies[1];
  for (int i = 2; i <= bodies.Size() && result; ++i) {
    // New for each pass, so that RefuseCutWalls sees only the cuts just made.
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto cut = ZavCreateCompatibleForHox(GetFactory(), &data, result->GetBody(), bodies[i]->GetBody());
    if (_KeepsAll) cut->KeepAll();
    ZavListPtrZavPersistentBody together{result, bodies[i]};
    const auto isLike = [&](const ZavPersistentBody* body) {
      return _KeepsAll || body->GetBody()->IsVolumic() == result->GetBody()->IsVolumic();
    };
    // Moves i past each body it takes in. Take three volumes and a sheet with _KeepsAll off: at i
    // = 2 body 3 joins and i becomes 3, then the sheet is unlike the result and ends the group.
    // The first run cuts bodies 1 to 3, the second brings in the sheet. Both bodies[i] and its
    // successor must be like the result, else bodies[i] runs alone.
    while (i < bodies.Size() && isLike(bodies[i]) && isLike(bodies[i + 1])) {
      cut->Append(bodies[++i]->GetBody());
      together.Append(bodies[i]);
    }
    result = GetLiveInfra().RunTopOperator(cut.get(), together, GetPersistentContext());
    RefuseCutWalls(journal);
  }
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeSingleCompatible;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  // The replay loader rebuilds its body list from the recorded inputs, so each body has to be
  // added here.
  for (const ZavPersistentBody* input : GetInputPersistentBodies()) AddInputBody(input->GetBody(), 33);
  ZavRiloShapeSingleCombineImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeSingleCombineImpl::WriteInput(stream);
  ZavWriteLiveInputs(stream, Inputs{isFromReference}, *this);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::Dump(output);
  ZavDumpBanner(output, 29, "#     SingleCompatible          ");
  DumpReferenceEdition(output);
  output << " ---------- Compatible Input Body List -----------\n";
  ZavfynUtilDebug::DumpList(GetAllInputBodies(), "CompatibleInputBodyList", output);
  output << "#--------------------------------------------------#\n";
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeSingleCombineImpl::DumpOutput(output);
  DumpResultAndInputs(output, "Compatible");
}
