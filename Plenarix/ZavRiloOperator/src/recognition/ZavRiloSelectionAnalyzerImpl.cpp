/*
 * Decides whether move, draft, fillet and chamfer can work on the selected cells. Each answer
 * starts undecided, the checks can only turn an undecided answer into No, and what is still
 * undecided at the end becomes Yes. Dimensions are checked for all selections first, then the
 * features around the selected faces, edges and vertices are looked at. The selections and the
 * draft option are also written to records and dumps, so that a run can be replayed.
 */
#include "ZavRiloSelectionAnalyzerImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "TopologicalBasic.h"
#include "ZavCellManifoldGroup.h"
#include "ZavHoxOutput.h"
#include "ZavJexTopoUtilities.h"
#include "ZavLiveBody.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavTopOpInError.h"
#include "ZavfynInputs.h"

using Impl = ZavRiloSelectionAnalyzerImpl;

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::ZavRiloSelectionAnalyzer;
}

// The first decision stands, because only undecided answers are changed. If Move is already Yes
// since whole bodies are selected, a later Forbid({Move}) for a lone fillet has no effect.
void Impl::Forbid(std::initializer_list<Service> services) {
  for (const Service service : services)
    if (answers[service] == Undecided) answers[service] = No;
}

// Without selections this returns 1 and leaves the answers as they were.
int Impl::RunOperator() {
  if (selections.empty()) return 1;
  answers.fill(Undecided);
  bool isWhole = true;
  // The &= does not short-circuit, so each selection is checked and can forbid services or throw,
  // even after an earlier one turned out not to be whole.
  for (const Selection& selection : selections) isWhole &= CheckSelection(selection);
  // This must come before the feature analysis, which would otherwise be able to forbid moving a
  // whole body.
  if (isWhole) answers[Move] = Yes;
  for (const Selection& selection : selections) {
    AnalyzeFaceSelection(selection);
    AnalyzeEdgeSelection(selection);
  }
  std::replace(answers.begin(), answers.end(), Undecided, Yes);
  return 0;
}

// What the dimensions say. True when whole bodies are selected, which can always be moved.
bool Impl::CheckSelection(const Selection& selection) {
  const ZavBody& body = *selection.body;
  // Lists count from 1. The first cell alone gives the dimension for the whole selection; a null
  // first cell gives -1 and is refused below.
  const int dimension = selection.cells[1] ? selection.cells[1]->GetDimension() : -1;
  if (body.IsMixedDimension() || dimension < 0 || dimension > 2) throw ZavTopOpInError("TopOpInInvalidDimension");
  // The analysis that follows dereferences the live body without testing it, so a missing one has
  // to stop the run here.
  if (!body.GetLiveBody()) throw ZavTopOpInError("TopOpInNull");
  // A body without faces counts as whole whichever of its cells are selected: it can be moved, but
  // the other three services are ruled out.
  if (body.GetHighestDimension() < 2) return Forbid({Draft, Fillet, Chamfer}), true;
  if (dimension != 2) Forbid({Draft});
  // Together with the line above: faces (2) lose fillet and chamfer, edges (1) lose draft, and
  // vertices (0) lose all three.
  if (dimension != 1) Forbid({Fillet, Chamfer});
  ZavListPtrZavFace all;
  body.GetAllFaces(all);
  // Only the counts are compared: on a box with 6 faces, 6 selected faces make a whole body and 5
  // do not.
  return dimension == 2 && selection.cells.Size() >= all.Size();
}

// Answers whether the manifold of the face is in at least one group of the DRep group thread
// layer.
static bool IsGroupedByUser(const ZavLiveBody& live, const ZavFace* face) {
  ZavListPtrZavCellManifoldGroup groups;
  live.GetCellManifoldGroups(ZavCellManifoldGroupLayerCatalog::GetDRepGroupThreadLayer(), live.GetCellManifold(face),
                             groups);
  return !groups.IsEmpty();
}

// Handles the rules that depend on selected and neutral faces: move is refused for fillets and
// chamfers selected without a side, draft for faces that cannot be leaned or cannot serve as
// neutral.
void Impl::AnalyzeFaceSelection(const Selection& selection) {
  const ZavLiveBody& live = *selection.body->GetLiveBody();
  ZavListPtrZavFace selected, neutral;
  ZavRiloShapeUtilities::GetFaces(selection.cells, selected);
  ZavRiloShapeUtilities::GetFaces(selection.neutralCells, neutral);

  // A fillet goes where its sides go.
  for (const ZavFace* face : selected) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    if (!feature || (!feature->IsATypeOf(ZavTypeId_BoneFillet) && !feature->IsATypeOf(ZavTypeId_BoneChamfer))) continue;
    ZavListPtrZavCellManifold sides;
    ZavListPtrZavFace beside;
    feature->GetContextCellManifolds(sides);
    for (const ZavCellManifold* side : sides) side->GetFaces(beside);
    // One selected side is enough. With a fillet between faces A and B, selecting the fillet and A
    // leaves Move open, while selecting the fillet alone forbids it.
    if (beside.Intersection(selected).IsEmpty()) Forbid({Move});
  }

  ZavListPtrZavFace toLean = selected.Difference(neutral);
  // With the extension allowed and exactly one face selected, the faces adjacent to it are tested
  // in its place.
  if (allowExtendingForDraft && selected.Size() == 1) {
    toLean.RemoveAll();
    ZavJexTopoUtilities::FindAdjacentFacesToFaces(selected, selection.body, toLean);
  }
  for (const ZavFace* face : toLean) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    // Three things rule out a draft: the face is in a group, it already belongs to a draft, or it
    // has a free border edge on a surfacic body.
    if (IsGroupedByUser(live, face) || (feature && feature->IsATypeOf(ZavTypeId_DraftManifold)) ||
        (selection.body->IsSurfacic() && ZavJexTopoUtilities::HasFreeBorderEdge(face, selection.body)))
      Forbid({Draft});
  }
  for (const ZavFace* face : neutral) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    // Here an existing draft is no obstacle, but a fillet or chamfer is.
    if (IsGroupedByUser(live, face) ||
        (feature && (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_BoneChamfer))))
      Forbid({Draft});
  }
}

// Collects the faces around each selected cell: those at the edge itself, or at all the edges that
// meet in a vertex. A selected face yields no edges, so nothing is decided for it here.
void Impl::AnalyzeEdgeSelection(const Selection& selection) {
  const ZavLiveBody& live = *selection.body->GetLiveBody();
  for (ZavCell* cell : selection.cells) {
    ZavListPtrZavFace around;
    ZavListPtrZavEdge edges;
    if (ZavEdge* edge = cell->GetAsEdge()) edges.Append(edge);
    if (const ZavVertex* vertex = cell->GetAsVertex()) selection.body->GetEdgesAround(vertex, edges);
    for (const ZavEdge* edge : edges) selection.body->GetBnddFaces(edge, around);
    // Edges that meet in a vertex share faces, so the same face may have been collected more than
    // once.
    around.RemoveDuplicates();
    if (!around.IsEmpty()) AnalyzeCellNeighbourhood(live, cell, around);
    // An edge can be rounded or cut only between exactly two faces that meet sharply; a sheet
    // border with 1 face fails. The count is tested first, so sharpness is asked only where there
    // are two sides. For dimension 1, edges[1] is the selected edge itself.
    if (cell->GetDimension() == 1 &&
        (around.Size() != 2 || TopologicalBasic::GetGlobalSharpness(edges[1], selection.body).IsSmooth()))
      Forbid({Fillet, Chamfer});
  }
}

// Edges along which a fillet or a chamfer meets its sides belong to it.
void Impl::AnalyzeCellNeighbourhood(const ZavLiveBody& live, const ZavCell* cell, const ZavListPtrZavFace& around) {
  for (const ZavFace* face : around) {
    const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    if (!feature) continue;
    // Next to a chamfer, any selected edge or vertex is refused; next to a fillet, only one that
    // lies on its tracks.
    if (feature->IsATypeOf(ZavTypeId_BoneChamfer)) Forbid({Move, Fillet, Chamfer});
    if (!feature->IsATypeOf(ZavTypeId_BoneFillet)) continue;
    ZavListPtrZavEdge track, other;
    ZavRiloBoneUtilities::GetBoneTracks(feature, track, other);
    track.Append(other);
    // The cell may be an edge or a vertex, so it is compared with the track edge and with both of
    // its ends.
    const auto holds = [&](const ZavEdge* edge) {
      return edge == cell || edge->GetStartVertex() == cell || edge->GetEndVertex() == cell;
    };
    if (std::any_of(track.begin(), track.end(), holds)) Forbid({Move, Fillet, Chamfer});
  }
}

// --- Records ----------------------------------------------------------------------------------------------------

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  for (const Selection& selection : selections) AddInputBody(selection.body);
  ZavExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

// Reading and writing share this function, so the order of the calls is the layout of the record.
// A selection recorded as not existing is left as it was, without a body being read.
void Impl::Selection::Exchange(ZavOperatorRecord& record) {
  bool exists = true;
  record.Flag(exists, "SelectionExists");
  if (!exists) return;
  record.Section(1, [&] {
    if (record.GetVersion() > 1) ZAV_THROW(InvalidInternalData);
    record.Object(body);
    record.Objects(cells);
    // The neutral cells are optional: the flag tells the reader whether their list comes next.
    bool follow = !neutralCells.IsEmpty();
    record.Flag(follow, "");
    if (follow) record.Objects(neutralCells);
  });
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  record.Items(selections, "Size");
  record.Flag(allowExtendingForDraft, "AllowExtendingForDraft");
}

void Impl::WriteInput(ZavMathStream& stream) {
  SetFullyDefinedForInputAndOutputObjects(false);  // more may have been selected since the last record
  ZavExtTopOperator::WriteInput(stream);
  ZavWriteInputs(stream, Inputs{selections, allowExtendingForDraft});
}

static void DumpCells(ZavHoxOutput& output, const char* name, const ZavListPtrZavCell& cells) {
  output << name;
  for (const ZavCell* cell : cells) output << " " << cell->GetTag();
  output << "\n";
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavDumpBanner(output, 59, "#             ZavRiloSelectionAnalyzerOpe                #");
  ZavExtTopOperator::Dump(output);
  output << "\n_AllowExtendingForDraft = " << allowExtendingForDraft
         << "\n_UserSelectionList.Size() = " << static_cast<int>(selections.size()) << "\n\n";
  int i = 0;
  for (const Selection& selection : selections) {
    output << "#UserSelection[" << ++i << "]\n _Body = tag" << selection.body->GetTag() << "\n";
    DumpCells(output, "CellList", selection.cells);
    if (!selection.neutralCells.IsEmpty()) DumpCells(output, "NeutralCells", selection.neutralCells);
  }
}
