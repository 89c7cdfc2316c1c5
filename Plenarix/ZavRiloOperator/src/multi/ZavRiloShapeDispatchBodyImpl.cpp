/*
 * Works the results of edits into body systems, where each entry is paired with the system at the
 * same position. The run takes all pairs through a fixed series of phases that remove, mirror,
 * absorb and insert bodies, and these change the systems in place. A second list keeps the systems
 * as they were, for the journals, the records and for restoring after an error. At the end the
 * difference between before and after becomes a journal of cells and one of bodies.
 */
#include "ZavRiloShapeDispatchBodyImpl.h"

#include "OperatorIdentifiers.h"
#include "SystemInputs.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynDispatchBodyInputData.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"

using Impl = ZavRiloShapeDispatchBodyImpl;

// systems is used twice: as the list that the run changes, and as the state from before that can
// be restored.
Impl::ZavRiloShapeDispatchBodyImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                   ZavSoftwareConfiguration* configuration, const Entries& entries,
                                   const Systems& systems, bool absorption, bool preview)
    : ZavRiloShapeExtVectorialOperator(factory, bodies, configuration),
      _Entries(entries),
      _Systems(systems),
      _InputSystems(systems),
      _Absorption(absorption) {
  SetPreviewMode(preview);
}

Impl::~ZavRiloShapeDispatchBodyImpl() {
  // Only entries held by _Read are cleaned up here. Those in _Entries are not touched.
  if (_Read) ZavfynBodySystemUtil::CleanList(_Read->entries);
}

int Impl::RunPersistentOperator() {
  // The loop below pairs the lists by position and dereferences every item, so a different length
  // or a null has to stop the run first.
  if (_Entries.Size() != _Systems.Size() || _Entries.Contains(nullptr) || _Systems.Contains(nullptr))
    ZAV_THROW(InvalidInternalData);
  std::vector<Pair> pairs;
  for (int i = 1; i <= _Systems.Size(); ++i) pairs.push_back({*_Entries[i], *_Systems[i], *_InputSystems.Get()[i]});

  // Phase by phase over all pairs, because several results may go into one system.
  const auto forSlots = [&](const auto& phase) {
    // The number of bodies is asked again in every phase. A pair whose count falls from 2 to 1 on
    // the way skips the remaining phases and gets its result through the loop for single bodies
    // below.
    for (Pair& pair : pairs)
      if (pair.system.GetNbBodies() > 1) phase(pair);
  };
  try {
    ZavfynLiveContext& context = *GetLiveContext();
    // Closed shells become volumes first, because later phases compare the domains by dimension.
    if (_CreateVolumes) forSlots([&](Pair& pair) { pair.entry.CreateVolumeWithClosedShell(context); });
    forSlots([](Pair& pair) { pair.system.RemoveConsumedBodies(pair.entry.GetCopiedBodies()); });
    forSlots([&](Pair& pair) { pair.entry.RunMirror(context, GetWumBaseServices()); });
    forSlots([&](Pair& pair) { RunNoCopyAbsorption(pair); });
    if (_Absorption) forSlots([&](Pair& pair) { RunLogicalAbsorption(pair); });
    // A preview leaves this phase out, so its result can keep cells that the real run removes.
    if (!GetPreviewMode()) forSlots([&](Pair& pair) { RunSolveDimensionDecrease(pair); });
    forSlots([&](Pair& pair) { InsertCurrentResultBodies(pair); });
    // With one body there is nothing to dispatch, and the result simply takes its place. Slots
    // count from 0, unlike the lists. Without a result the body stays.
    for (Pair& pair : pairs)
      if (pair.system.GetNbBodies() == 1 && pair.entry.GetResultBody())
        pair.system.SetBodyAtSlot(0, pair.entry.GetResultBody());
    CreateVectorialResult(pairs);
  } catch (const ZavError&) {
    // The phases may have changed some of the systems already, so they are all put back before the
    // error goes on to the caller. This covers errors from the making of the journals too.
    _InputSystems.RestoreTo(_Systems);
    throw;
  }
  return 0;
}

// --- Phases -----------------------------------------------------------------------------------------------------

void Impl::RunNoCopyAbsorption(Pair& pair) {
  // The search is skipped only if both conditions hold; an entry with bodies that were not copied
  // always gets it.
  if (pair.entry.GetNotCopiedBodies().IsEmpty() && pair.entry.CompareNbDomainsByDimension(nullptr, nullptr)) return;
  ZavListPtrZavCell cells;
  pair.entry.ComputeNoCopyAbsorption(cells);
  if (!cells.IsEmpty()) pair.entry.RunRemoveCells(*GetLiveContext(), cells, pair.system, true);
}

void Impl::RunLogicalAbsorption(Pair& pair) {
  ZavfynDispatchBodyInputData& entry = pair.entry;
  // Absorbed domains go first, so that the comparison in the next line sees what is left.
  entry.RemoveAbsorbedDomains(*GetLiveContext(), pair.system);
  const bool absorbs = entry.CompareNbDomainsByDimension(nullptr, nullptr) && !entry.IsResultMixedDimension();
  // In a preview with both levels at 0 the body is only marked as invalid, and no cells are
  // searched or removed.
  if (absorbs && GetPreviewMode() && GetFYNProjectLevel(76) == 0 && GetFYNProjectLevel(27) == 0)
    return GetPersistentCellInfra()->SetInvalidBodyDetected(3);
  // An entry whose result has mixed dimensions does not absorb, even if the comparison is true. It
  // goes on only if IsCreationVsModifyOrder holds.
  if (!absorbs && !entry.IsCreationVsModifyOrder()) return;
  ZavListPtrZavCell cells;
  if (entry.FindLogicalAbsorption(*GetLiveContext(), cells, !entry.GetCopiedBodies().IsEmpty()) && !cells.IsEmpty())
    entry.RunRemoveCells(*GetLiveContext(), cells, pair.system, true);
}

// Edges stand for the wires that they are a part of, faces for all of their surface.
static void Widen(ZavListPtrZavCell& cells, const ZavBody& body) {
  // The first cell decides how the whole list is treated, so the list must not be empty; the
  // caller checks that. Cells that are neither faces nor edges stay as they are.
  if (cells[1]->GetAsFace()) {
    ZavListPtrZavFace faces, selected;
    ZavRiloShapeUtilities::GetFaces(ZavListPtrZavGeometry(cells), faces);
    ZavRiloShapeSelectFaces(&body, faces, ZavRiloShapeSelectFacePropagateMode::SameSurface, selected);
    // The list is replaced only if the selection changed its size. With 2 faces chosen on a
    // surface of 5, the selection has 5 and replaces them.
    if (selected.Size() != faces.Size()) cells = ZavListPtrZavCell(selected);
  } else if (cells[1]->GetAsEdge()) {
    ZavListPtrZavCell whole;
    ZavListPtrZavDomain wires;
    body.GetDomains(1, 1, wires);
    for (const ZavDomain* wire : wires)
      for (const ZavCell* cell : cells)
        if (wire->Contains(cell)) {
          wire->GetCells(whole, 1);
          break;
        }
    // Edges that lie in no domain of dimension 1 find no wire, and the list is then left alone.
    if (!whole.IsEmpty()) cells = whole;
  }
}

void Impl::RunSolveDimensionDecrease(Pair& pair) {
  ZavListPtrZavCell cells;
  // The order matters: FindDimensionDecrease fills cells, and is asked only for entries that do
  // nothing but create.
  if (!pair.entry.IsOnlyCreation() || !pair.entry.FindDimensionDecrease(cells) || cells.IsEmpty()) return;
  // Without a chosen body the cells are removed just as they were found.
  if (const ZavBody* body = pair.entry.ChooseRemovalDimension(cells, pair.system)) Widen(cells, *body);
  pair.entry.RunRemoveCells(*GetLiveContext(), cells, pair.system, false);
}

void Impl::InsertCurrentResultBodies(Pair& pair) {
  ZavBody* result = pair.entry.GetResultBody();
  if (!result) return;
  int highestInput = 0, highestResult = 0;
  // The call also fills in both dimensions, which the lines below need.
  const bool changesDimension = pair.entry.CompareNbDomainsByDimension(&highestInput, &highestResult);
  if (!_DispatchDomains) return pair.system.SetBodyOfDimension(result, highestInput);
  // True only when the dimension rises by exactly one in a system whose clash is solved, for
  // example from 2 to 3. A step from 1 to 3 does not fit.
  const bool fits = pair.system.IsClashSolved() && changesDimension && highestResult == highestInput + 1;
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  pair.system.DispatchResultBody(result, GetSoftwareConfiguration(), *GetFactory(), fits, journal.get());
  // The journal of the dispatch joins that of the entry, which CreateVectorialResult reads later.
  // In all other cases it is dropped at the end of this method.
  if (fits && pair.entry.GetJournal()) pair.entry.GetJournal()->InsertJournal(std::move(journal));
}

// --- What became of what ----------------------------------------------------------------------------------------

void Impl::CreateVectorialResult(const std::vector<Pair>& pairs) {
  ZavHoxJournalList bodies(GetSoftwareConfiguration());
  FillInWorkCMJournal(nullptr);
  for (const Pair& pair : pairs) {
    ZavListPtrZavBody before, now;
    pair.before.AppendBodies(before);
    pair.system.AppendBodies(now);
    // Only bodies that were not there before are passed along. With A and B before and B and C
    // now, that is C.
    FillInWorkCMJournal(pair.entry.GetJournal(), now.Difference(before));
    if (!pair.entry.IsOnlyCreation())
      if (const auto unused = pair.entry.CreateNoCopyBodiesJournal(GetSoftwareConfiguration())) {
        ZavHoxJournalList cells(GetSoftwareConfiguration());
        // The journal made for bodies that were not copied speaks of cell manifolds and has to be
        // turned into one of cells before it can join the others.
        ZavRiloShapeUtilities::CreateJournalOfCellsFromJournalOfCellManifolds(unused.get(), &cells);
        FillInWorkCMJournal(&cells);
      }
    FillInWorkCMJournal(pair.entry.GetRemovalJournal());
    if (auto changes = pair.before.CreateSystemJournal(pair.system, pair.entry, GetSoftwareConfiguration()))
      bodies.InsertJournal(std::move(changes));
  }
  // The work journal is given away here, so everything that adds to it has to come before.
  SetJournalForLastResult(TakeWorkCMJournal().release(), false);
  if (!bodies.IsEmpty()) SetVectorialBodyJournal(&bodies);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDispatchBody;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  ZavListPtrZavBody bodies;
  ZavfynBodySystemUtil::GetBodyList(_Entries, bodies);
  // The systems from before the run are declared as input, because _Systems holds the results once
  // the run has changed it.
  ZavfynBodySystemUtil::GetBodyList(_InputSystems.Get(), bodies);
  for (ZavBody* body : bodies) AddInputBody(body, 33);
  ZavRiloShapeExtVectorialOperator::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  ZavMathStream& stream = record.GetStream();
  if (record.IsReading())
    ZavfynBodySystemUtil::UnStreamList(entries, stream, *record.GetFactory(), nullptr);
  else
    ZavfynBodySystemUtil::StreamList(entries, stream);
  systems.Exchange(record);
  record.Flag(absorption, "");
  // Each later field was added at the end with its own version, which keeps older records
  // readable. A record of version 1 stops after preview, and createVolumes then keeps its initial
  // value. A new field has to follow the same pattern.
  if (record.Since(1)) record.Flag(preview, "");
  if (record.Since(2)) record.Flag(createVolumes, "");
  if (record.Since(3)) others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeExtVectorialOperator::WriteInput(stream);
  // The systems from before are written, not _Systems, so a record made after the run still holds
  // what the run started from.
  WriteSystemInputs(stream, Inputs{_Entries, _InputSystems, _Absorption, GetPreviewMode(), _CreateVolumes,
                                   ZavRiloShapeInputs(*this)});
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line = "# -----------------------------\n";
  const auto text = [](bool flag) { return flag ? "TRUE\n" : "FALSE\n"; };
  output << line << "#     DispatchBody            \n"
         << line << "  AbsorptionMode = " << text(_Absorption) << "  PreviewMode   = " << text(GetPreviewMode())
         << "  CreateVolumeMode   = " << text(_CreateVolumes);
  ZavfynBodySystemUtil::DumpList(_Entries, output);
  ZavfynBodySystemUtil::DumpList(_InputSystems.Get(), output);
  ZavRiloShapeExtVectorialOperator::Dump(output);
}

void Impl::DumpOutput(ZavHoxOutput& output) {
  ZavRiloShapeExtVectorialOperator::DumpOutput(output);
  output << "\n--- Result Body System ---\n";
  ZavfynBodySystemUtil::DumpList(_Systems, output);
  output << "\n--- Input Body System ---\n";
  ZavfynBodySystemUtil::DumpList(_InputSystems.Get(), output);
}
