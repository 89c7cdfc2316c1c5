/*
 * Keeps what one operation did to its input bodies, namely the copied and not copied inputs, the
 * result and the journal, and works out from them which input cells are left over and have to be
 * erased. Domain counts per dimension and the orders in the journal decide which cells those are,
 * and RunRemoveCells takes them out of a body system. The result can be replaced on the way, by
 * volumes made from its shells or by a merge with its mirrored copy. RunMirror has to come before
 * a removal that should follow the mirrors, and CreateVolumeWithClosedShell before
 * RemoveAbsorbedDomains, because they leave _Mirrors and _ClosedShells for those steps.
 */
#include "ZavfynDispatchBodyInputData.h"

#include <algorithm>

#include "ZavCellManifoldsManager.h"
#include "ZavDRepNavigator.h"
#include "ZavDynBoolean.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavJexMultiBodyMergerOpe.h"
#include "ZavLiveBody.h"
#include "ZavMathStream.h"
#include "ZavMathTransformation.h"
#include "ZavNewTopAssemble.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeSingleEraseFaceOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynBodyClashUtil.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynJournalUtil.h"
#include "ZavfynTrace.h"

namespace {

using Counts = std::array<int, 4>;

// Slot d holds the number of domains of dimension d over all the bodies together. Null bodies add
// nothing, so a missing result counts as four zeros.
Counts CountDomains(const ZavListPtrZavBody& bodies) {
  Counts counts{};
  for (int dimension = 0; dimension <= 3; ++dimension) {
    ZavListPtrZavDomain domains;
    for (const ZavBody* body : bodies)
      if (body) body->GetDomains(dimension, dimension, domains);
    counts[dimension] = domains.Size();
  }
  return counts;
}

// The last slot that is not zero wins, so {2, 0, 1, 0} gives 2. Four zeros leave the caller's
// value as it was, which is why callers start from 0. A null pointer ends the loop at once.
void GetHighest(const Counts& counts, int* dimension) {
  for (int i = 0; dimension && i <= 3; ++i)
    if (counts[i]) *dimension = i;
}

const char Rule[] = "  ---------------------  ---------------------\n";

void DumpBodies(ZavHoxOutput& output, const char* title, const ZavListPtrZavBody& bodies) {
  output << Rule << "  " << title << "\n";
  for (const ZavBody* body : bodies) output << "    tag " << (body ? body->GetTag() : 0) << "\n";
}

}  // namespace

// Lists count from 1, so candidates[1] is the first body left once nulls are gone: the result if
// there is one, else a copied input, else one that was not copied.
ZavBody* ZavfynDispatchBodyInputData::GetBodyForOperatorConstructor() const {
  ZavListPtrZavBody candidates{_Result};
  candidates.Append(_Copied);
  candidates.Append(_NotCopied);
  candidates.RemoveNulls();
  return candidates.IsEmpty() ? nullptr : candidates[1];
}

// Works on a copy of _Copied, so the nulls are dropped from the returned list and not from the
// members.
ZavListPtrZavBody ZavfynDispatchBodyInputData::GetInputs() const {
  ZavListPtrZavBody inputs = _Copied;
  inputs.Append(_NotCopied);
  inputs.RemoveNulls();
  return inputs;
}

// Of several inputs, those of the dimension in which the journal deleted cells count only when they held one of them,
// and those of other dimensions not at all.
ZavListPtrZavBody ZavfynDispatchBodyInputData::GetConcernedInputs() const {
  const ZavListPtrZavBody inputs = GetInputs();
  ZavListPtrZavCell deleted;
  // A single input needs no selection, so the journal is not asked and the empty list sends it
  // straight back. Several inputs all count as well when nothing was deleted.
  if (inputs.Size() > 1) ZavfynJournalUtil::OriginalCellListFromDeletion(_Journal.get(), deleted);
  if (deleted.IsEmpty()) return inputs;

  const auto byDimension = [](const ZavCell* a, const ZavCell* b) { return a->GetDimension() < b->GetDimension(); };
  const auto [low, high] = std::minmax_element(deleted.begin(), deleted.end(), byDimension);
  const int highest = (*high)->GetDimension();
  // If nothing but faces was deleted, volume bodies count beside surface bodies, since a volume
  // can lose faces too. With two faces deleted, a volume that holds one of them is kept, a skin
  // that holds neither is not, and a wire drops out by its dimension.
  const bool onlyFaces = (*low)->GetDimension() == 2 && highest == 2;
  ZavListPtrZavBody concerned;
  for (ZavBody* body : inputs) {
    const int dimension = body->GetHighestDimension();
    const auto isHeld = [&](const ZavCell* cell) { return body->Contains(cell); };
    if (dimension != highest && !(onlyFaces && dimension == 3)) continue;
    // A body of points passes without having to hold a deleted cell. It gets this far only if the
    // deleted cells are all vertices.
    if (dimension == 0 || std::any_of(deleted.begin(), deleted.end(), isHeld)) concerned.Append(body);
  }
  return concerned;
}

// True when two neighbouring dimensions changed in opposite directions. One shell that became one
// wire takes the counts from {0, 0, 1, 0} to {0, 1, 0, 0}, and the product for dimensions 1 and 2
// is 1 * -1, below zero. A change in one dimension alone gives products of 0 and therefore false.
// Either pointer may be null, and some callers want just the highest dimensions and ignore the
// return value.
bool ZavfynDispatchBodyInputData::CompareNbDomainsByDimension(int* highestInput, int* highestResult) const {
  const Counts before = CountDomains(GetConcernedInputs()), after = CountDomains({_Result});
  GetHighest(before, highestInput);
  GetHighest(after, highestResult);
  for (int i = 0; i < 3; ++i)
    if ((after[i] - before[i]) * (after[i + 1] - before[i + 1]) < 0) return true;
  return false;
}

// Index 0 leaves the brackets out of the title, and a null result prints as tag0.
void ZavfynDispatchBodyInputData::Dump(ZavHoxOutput& output, int index) const {
  output << "\n" << Rule << "  LiveShapeDispatchBodyInputData";
  if (index) output << "[" << index << "]";
  output << "\n";
  DumpBodies(output, "CopyInpyBodies", _Copied);
  DumpBodies(output, "NoCopyInpyBodies", _NotCopied);
  output << Rule << "  ResultBody = tag" << (_Result ? _Result->GetTag() : 0) << "\n" << Rule << "  _CMJournal\n";
  if (_Journal) _Journal->Dump(output);
}

static void Tell(const std::string& what) {
  FYNTraceMessage1Run("DispatchBodyInputData::" + what);
}

// UnStream reads in this same order, so a change here needs its counterpart there. The body
// written is _RecordedResult, which stays as it was when CreateVolumeWithClosedShell or RunMirror
// puts another body into _Result.
void ZavfynDispatchBodyInputData::Stream(ZavMathStream& stream) const {
  Tell("Stream");
  if (ZavHoxOutput* trace = GetFYNTraceOuput()) Dump(*trace);
  stream.WriteShort(1, "version");
  stream.WriteObjects(_Copied);
  stream.WriteObjects(_NotCopied);
  stream.WriteObject(_RecordedResult);
  ZavfynBodyUtil::StreamJournal(stream, _Journal.get());
}

void ZavfynDispatchBodyInputData::UnStream(ZavMathStream& stream, const ZavGeoFactory& factory,
                                           ZavSoftwareConfiguration* configuration) {
  Tell("UnStream");
  short version = -1;
  stream.ReadShort(version, "version");
  // Versions 0 and 1 are read alike. The check stands before the lists are cleared, so an unknown
  // version throws while the old contents are still in place.
  if (version != 0 && version != 1) ZAV_THROW(InvalidInternalData);
  _Copied.RemoveAll(), _NotCopied.RemoveAll();
  stream.ReadObjects(factory, _Copied);
  stream.ReadObjects(factory, _NotCopied);
  // Both members start from the same body, and the later steps replace _Result alone.
  _Result = _RecordedResult = stream.ReadObject<ZavBody>(factory);
  _Journal = ZavfynBodyUtil::UnStreamJournal(stream, &factory, configuration);
}

using Entry = ZavfynDispatchBodyInputData;

// --- What the journal says --------------------------------------------------------------------------------------

static int DimensionOf(const ZavBody* body) {
  return body ? body->GetHighestDimension() : 0;
}

// The dimension is capped at 2, so for a volume the journal is asked about dimension 2 and not 3.
// A missing result is asked about as dimension 0.
bool Entry::IsOnlyCreation() const {
  return ZavfynJournalUtil::OnlyCreationOrder(_Journal.get(), std::min(DimensionOf(_Result), 2));
}

// A comparison of exactly 0 makes both this and IsModifyVsCreationOrder false, so neither can
// stand in for the negation of the other.
bool Entry::IsCreationVsModifyOrder() const {
  return ZavfynJournalUtil::CompareCreationOrderVsModifyOrder(_Journal.get(), std::min(DimensionOf(_Result), 2)) > 0;
}

bool Entry::IsModifyVsCreationOrder() const {
  return ZavfynJournalUtil::CompareCreationOrderVsModifyOrder(_Journal.get(), std::min(DimensionOf(_Result), 2)) < 0;
}

// Returns 1 when either journal is missing and nothing was copied, and 0 after copying.
int Entry::CopyCMJournalInto(ZavHoxJournalList* journal) const {
  if (!journal || !_Journal) return 1;
  _Journal->Duplicate(journal);
  return 0;
}

// Null means that there are no uncopied inputs. An empty journal means that there are some, but
// that no two neighbouring dimensions changed in opposite directions. Otherwise the cell manifolds
// of the uncopied live bodies are reported as absorbed, and a body that is not live adds nothing.
std::unique_ptr<ZavHoxJournalList> Entry::CreateNoCopyBodiesJournal(ZavSoftwareConfiguration* configuration) const {
  if (_NotCopied.IsEmpty()) return nullptr;
  auto journal = std::make_unique<ZavHoxJournalList>(configuration);
  if (!CompareNbDomainsByDimension(nullptr, nullptr)) return journal;
  for (const ZavBody* body : _NotCopied) {
    const ZavLiveBody* liveBody = ZavLiveBody::GetLiveBody(body);
    ZavListPtrZavCellManifold manifolds;
    if (liveBody) liveBody->GetCellManifolds(-1, manifolds);
    for (ZavCellManifold* manifold : manifolds) journal->Report(ZavJournal_Absorption, {manifold}, {});
  }
  journal->Tass();
  return journal;
}

// --- Cells that were left behind --------------------------------------------------------------------------------

// Volumes are not erased cell by cell.
static ZavListPtrZavCell OfDimension(const ZavListPtrZavCell& cells, int dimension) {
  // Asked for dimension 3 this gives an empty list even if there are volumes in cells, so a caller
  // whose highest input is a volume ends up with nothing to erase.
  ZavListPtrZavCell of;
  for (ZavCell* cell : cells)
    if (dimension < 3 && cell->GetDimension() == dimension) of.Append(cell);
  return of;
}

// Leaves cells untouched when the domain counts moved in opposite directions. Otherwise cells is
// replaced by the modified input cells of the highest input dimension.
void Entry::ComputeNoCopyAbsorption(ZavListPtrZavCell& cells) const {
  int highest = 0;
  if (CompareNbDomainsByDimension(&highest, nullptr)) return;
  ZavListPtrZavCell modified;
  ZavfynJournalUtil::OriginalCellListFromModification(_Journal.get(), modified);
  cells = OfDimension(modified, highest);
}

// True when the result has a lower highest dimension than the inputs, as when a skin (2) leaves
// only a wire (1). The cells are then the input faces that are gone. True can come with an empty
// list, for instance when the highest input is a volume, and on false the list is not touched.
bool Entry::FindDimensionDecrease(ZavListPtrZavCell& cells) const {
  int highest = 0, highestResult = 0;
  CompareNbDomainsByDimension(&highest, &highestResult);
  if (highest <= highestResult) return false;
  ZavListPtrZavCell gone;
  // The journal is asked differently here: without copied inputs for the cells that were not kept,
  // and otherwise for the deleted ones alone.
  if (_Copied.IsEmpty())
    ZavfynJournalUtil::OriginalCellListFromNoKeep(_Journal.get(), gone);
  else
    ZavfynJournalUtil::OriginalCellListFromDeletion(_Journal.get(), gone);
  cells = OfDimension(gone, highest);
  return true;
}

// Collects input cells of the highest input dimension that the result has taken up, such as the
// edge of a wire that grew into a skin. Three sources feed the list: cells the journal did not
// keep, cells something was created from, and cells of the result that the journal does not report
// as made.
bool Entry::FindLogicalAbsorption(ZavfynPersistentContext& context, ZavListPtrZavCell& cells,
                                  bool alsoSameDimension) const {
  int highest = 0, highestResult = 0;
  CompareNbDomainsByDimension(&highest, &highestResult);
  // A wire (1) that became a skin (2) passes without further tests. If the dimension fell, or
  // stayed equal without alsoSameDimension, there must be uncopied inputs and modification must
  // outweigh creation in the journal.
  if (highest > highestResult || (highest == highestResult && !alsoSameDimension)) {
    if (_NotCopied.IsEmpty() || !IsModifyVsCreationOrder()) return false;
  }
  ZavListPtrZavCell changed, grownOut, made;
  ZavfynJournalUtil::OriginalCellListFromNoKeep(_Journal.get(), changed);
  ZavfynJournalUtil::OriginalCellListFromCreation(_Journal.get(), grownOut);
  cells = OfDimension(changed, highest), grownOut = OfDimension(grownOut, highest);
  // Result cells are looked at only if the journal already gave a candidate. They join the list
  // when they outnumber the made ones, after the made ones are taken out.
  if (_Result && !(cells.IsEmpty() && grownOut.IsEmpty())) {
    ZavListPtrZavCell rest;
    _Result->GetAllCells(-1, rest);
    rest = OfDimension(rest, highest);
    ZavfynJournalUtil::ResultCellListFromCreationOrModification(_Journal.get(), made);
    if (rest.Size() > made.Size()) rest.Remove(made), cells.AppendIfAbsent(rest);
  }
  // Where modification prevails, the changed cells are taken as they are. The cells that something
  // grew out of go through the filter in both cases.
  if (!IsModifyVsCreationOrder()) FilterCellsAgainstResult(context, cells);
  FilterCellsAgainstResult(context, grownOut);  // the border of a face that was made of it, but no skin beside it
  cells.AppendIfAbsent(grownOut);
  return true;
}

// Keeps the cells that lie on the result with all their vertices, or inside it.
void Entry::FilterCellsAgainstResult(ZavfynPersistentContext& context, ZavListPtrZavCell& cells) const {
  ZavListPtrZavVertex vertices;
  if (_Result) _Result->GetAllVertices(vertices);
  const double tolerance = _Result ? _Result->GetFactory()->GetResolution() : 0;
  // The cell's own vertices are compared with those of the result, either as the same object or as
  // twins within the factory's resolution. A vertex stands for itself. A cell without vertices
  // fails here, because all_of on an empty list would otherwise be true, and so does each cell
  // when there is no result.
  const auto isOnResult = [&](ZavCell* cell) {
    ZavListPtrZavCell ends;
    cell->GetDimension() == 0 ? ends.Append(cell) : cell->GetCells(0, ends);
    return !ends.IsEmpty() && std::all_of(ends.begin(), ends.end(), [&](ZavCell* end) {
      return std::any_of(vertices.begin(), vertices.end(), [&](const ZavVertex* vertex) {
        return vertex == end || ZavfynJournalUtil::AreTwinVertices(vertex, end->GetAsVertex(), tolerance);
      });
    });
  };
  const auto isInResult = [&](ZavCell* cell) {
    if (!_Result || !_Result->IsVolumic()) return false;
    // The test needs a body, so the cell is extracted into a temporary one that is removed from
    // the context again whatever the answer.
    ZavBody* alone = ZavfynBodyUtil::CreateBodyByExtract({cell});
    const bool inside = alone && ZavfynBodyClashUtil::RelimitByVolume(alone, _Result, &context);
    context.Remove(alone);
    return inside;
  };
  ZavListPtrZavCell kept;
  // The vertex comparison goes first, so the temporary body is built only for cells that fail it.
  for (ZavCell* cell : cells)
    if (isOnResult(cell) || isInResult(cell)) kept.Append(cell);
  cells = kept;
}

// Picks the one body of the system from which the cells are to be erased, or null if there are no
// cells. With several bodies the slot is the dimension plus one, so faces (2) lead to GetBody(3)
// and edges (1) to GetBody(2).
ZavBody* Entry::ChooseRemovalDimension(const ZavListPtrZavCell& cells, const ZavRiloShapeBodySystem& system) const {
  if (cells.IsEmpty()) return nullptr;
  if (!cells[1]) ZAV_THROW(InvalidInternalData);
  int dimension = cells[1]->GetDimension();
  const auto differs = [&](const ZavBody* body) { return DimensionOf(body) != DimensionOf(_Copied[1]); };
  // If the copied inputs differ in dimension, the cells may as well, and the lowest one decides.
  // Otherwise the first cell speaks for the others. The lambda's _Copied[1] is reached only when
  // the list has entries.
  if (std::any_of(_Copied.begin(), _Copied.end(), differs))
    for (const ZavCell* cell : cells) dimension = std::min(dimension, cell->GetDimension());
  if (dimension > 2) ZAV_THROW(InvalidInternalData);
  return system.GetNbBodies() == 1 ? system.GetBody(1) : system.GetBody(dimension + 1);
}

// Calls for every mirror that counts.
template <class Do>
static void ForEachMirror(const ZavWumBaseServices* services, Do act) {
  if (!services) return;
  for (const ZavMathPlane* mirror : services->GetMirrorPlanes()) act(*mirror);
}

// Erases the cells, with their mirror images, from the body that ChooseRemovalDimension picks, and
// puts what is left back into the system. Cells that this body does not hold are skipped. The
// mirrors come from RunMirror, and without them just the given cells go.
void Entry::RunRemoveCells(ZavfynPersistentContext& context, const ZavListPtrZavCell& cells,
                           ZavRiloShapeBodySystem& system, bool forgetDeletions) {
  ZavBody* body = ChooseRemovalDimension(cells, system);
  if (!body) return;
  ZavListPtrZavCell inBody;
  for (ZavCell* cell : cells)
    if (body->Contains(cell)) inBody.Append(cell);
  ForEachMirror(_Mirrors, [&](const ZavMathPlane& mirror) {
    // The input is passed as a copy because inBody is also the list that receives the images.
    ZavRiloMirrorUtilities({body}).MirrorCells(ZavListPtrZavCell(inBody), mirror, inBody);
  });
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  ZavListPtrZavVertex vertices;
  for (ZavCell* cell : inBody) {
    if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
    if (ZavEdge* edge = cell->GetAsEdge()) edges.Append(edge);
    if (ZavVertex* vertex = cell->GetAsVertex()) vertices.Append(vertex);
  }
  if (faces.IsEmpty() && edges.IsEmpty() && vertices.IsEmpty()) return;

  ZavSoftwareConfiguration* configuration = context.GetSoftwareConfiguration();
  auto journal = std::make_unique<ZavHoxJournalList>(configuration);
  const ZavTopData data(configuration, journal.get());
  // The operator takes the faces when it is created, while edges and vertices are set afterwards,
  // and only if there are some.
  const auto erase = ZavCreateRiloShapeSingleEraseFaceOpe(context.GetFactory(), &data, body, faces);
  if (!erase) ZAV_THROW(InvalidInternalData);
  erase->SetDRepBehavior(context.GetDRepBehavior());
  if (!edges.IsEmpty()) erase->SetEdgeToEraseList(edges);
  if (!vertices.IsEmpty()) erase->SetVertexToEraseList(vertices);
  erase->SetClosureMode(0);
  // A failed run returns before the system is touched, so the body stays in it and the previous
  // _RemovalJournal stays valid.
  if (erase->Run() != 0) return;
  ZavBody* rest = erase->GetResult();
  // The old body leaves first, then its remainder is dispatched. If everything was erased there is
  // no remainder and nothing replaces the body.
  system.RemoveBody(body);
  if (rest) system.DispatchResultBody(rest, configuration, *context.GetFactory());
  FYNTraceMessage1Run("Remove Domains Done");
  if (!_ClosedShells.IsEmpty()) return;  // the volumes hold what was removed
  // Has to happen before Tass and before the journal is handed over to _RemovalJournal, whose
  // readers would otherwise still find the deletions.
  if (forgetDeletions) ZavfynJournalUtil::RemoveDeletionOrder(journal.get());
  journal->Tass();
  Tell("RunRemoveCells");
  if (ZavHoxOutput* trace = GetFYNTraceOuput()) journal->Dump(*trace);
  _RemovalJournal = std::move(journal);
}

// Follows the faces of the closed shells back through the journal to the geometry they first came
// from, and erases those input cells. True says that there were closed shells, not that something
// was erased.
bool Entry::RemoveAbsorbedDomains(ZavfynPersistentContext& context, ZavRiloShapeBodySystem& system) {
  if (_ClosedShells.IsEmpty()) return false;
  ZavListPtrZavCell cells, inputs;
  for (const ZavDomain* shell : _ClosedShells) shell->GetCells(cells, 2);
  ZavListPtrZavGeometry firsts;
  ZavfynJournalUtil::FindAllFirstGeometryFromLast(_Journal.get(), cells, firsts);
  ZavRiloShapeUtilities::GetCells(firsts, inputs);
  RunRemoveCells(context, inputs, system, false);
  return true;
}

// --- Volumes of shells ------------------------------------------------------------------------------------------

// The volume that shells of a body enclose together, with what its faces mean; null when they leave a gap.
static ZavBody* CloseShells(const ZavListPtrZavDomain& shells, ZavBody* body, const ZavfynPersistentContext& context) {
  ZavBody* skin = ZavRiloShapeUtilities::CreateNewBodyWithDomainList(shells, {});
  ZavHoxJournalList journal(context.GetSoftwareConfiguration());
  const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
  ZavBody* volume = nullptr;
  try {
    // A ZavError, a failed run and a result that is not a volume all end in null. Other exceptions
    // pass through to the caller.
    const auto close = ZavPJexCreateNewTopAssemble(context.GetFactory(), &data, {skin});
    if (close && close->Run() == 0) volume = close->GetResult();
  } catch (const ZavError&) {  // shells that do not close stay shells
  }
  if (volume && !volume->IsVolumic()) context.GetFactory()->Remove(volume), volume = nullptr;
  // The new volume takes over the manifolds of the original body by way of the operator's journal.
  // This is needed only if that body is live.
  if (volume && ZavLiveBody::GetLiveBody(body))
    ZavCellManifoldsManager(volume, {body}, &journal).CreateImageManifolds();
  context.GetFactory()->Remove(skin);
  return volume;
}

// Whether a volume lies within another one.
static bool Holds(const ZavBody& outer, const ZavBody& inner) {
  ZavListPtrZavVertex corners;
  // The corners stand for the whole body, and each must give a negative Locate. A body without
  // corners counts as not held.
  inner.GetAllVertices(corners);
  return !corners.IsEmpty() &&
         std::ranges::all_of(corners, [&](const ZavVertex* corner) { return outer.Locate(corner->GetPoint()) < 0; });
}

// A closed skin inside another one bounds a void there, and one inside that void a volume again.
static void HollowOut(ZavListPtrZavBody& volumes, const ZavfynPersistentContext& context) {
  // Depths are measured on this untouched copy, because entries of volumes are replaced during the
  // loop. Nothing is removed from volumes until the end, so positions in both lists match.
  const ZavListPtrZavBody whole = volumes;
  const auto depthOf = [&](const ZavBody* inner) {
    return std::ranges::count_if(whole, [&](auto* each) { return each != inner && Holds(*each, *inner); });
  };
  ZavListPtrZavBody voids;
  for (ZavBody* hole : whole) {
    const auto depth = depthOf(hole);
    // Depth is the number of other volumes around this one, and odd depths are voids. For three
    // nested boxes A, B and C the depths are 0, 1 and 2: B is cut out of A, C stays a volume, and
    // the list ends as A without B, and C.
    if (depth % 2 == 0) continue;
    // The holder whose depth is one less is the one directly around the void, not one further out.
    const auto outer =
        std::ranges::find_if(whole, [&](auto* each) { return Holds(*each, *hole) && depthOf(each) == depth - 1; });
    // A reference into the list, so a second void in the same volume is cut from the result of the
    // first cut.
    ZavBody*& around = volumes[whole.Locate(*outer)];
    ZavHoxJournalList journal(context.GetSoftwareConfiguration());
    const ZavTopData data(context.GetSoftwareConfiguration(), &journal);
    const auto cut = ZavCreateDynBoolean(context.GetFactory(), &data, ZavDynBooleanType::Difference, around, hole);
    if (cut->Run() != 0 || !cut->GetResult()) ZAV_THROW(InternalOperator);
    if (ZavLiveBody::GetLiveBody(around))
      ZavCellManifoldsManager(cut->GetResult(), {around, hole}, &journal).CreateImageManifolds();
    around = cut->GetResult();
    voids.Append(hole);
  }
  volumes.Remove(voids);
}

// Turns the closed shells of the result into volumes, one for each shell, and keeps the other
// domains beside them. If one group does not close, the new parts are removed and _Result stays as
// it was.
void Entry::CreateVolumeWithClosedShell(ZavfynPersistentContext& context) {
  if (!_Result) return;
  if (!context.GetFactory()) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavDomain closed, open, rest;
  for (int i = 1; i <= _Result->GetNbDomains(); ++i) {
    ZavDomain* domain = _Result->GetDomain(i);
    (!domain->IsShell() ? rest : domain->IsClosed() ? closed : open).Append(domain);
  }
  // Open shells are tried together only if the result consists of nothing else and comes from a
  // single copied surface body with no more domains than there are shells. One input shell that
  // ended as two open ones qualifies, since 1 <= 2.
  const bool mayCloseTogether = closed.IsEmpty() && rest.IsEmpty() && open.Size() >= 2 && _Copied.Size() == 1 &&
                                ZavfynBodyUtil::IsSurfacic(_Copied[1]) && _Copied[1]->GetNbDomains() <= open.Size();
  if (closed.IsEmpty() && !mayCloseTogether) return;

  std::vector<ZavListPtrZavDomain> groups;
  for (ZavDomain* shell : closed) groups.push_back({shell});
  (mayCloseTogether ? groups.emplace_back() : rest).Append(open);
  ZavListPtrZavBody parts;
  for (const ZavListPtrZavDomain& group : groups) parts.Append(CloseShells(group, _Result, context));
  const bool isClosed = !parts.Contains(nullptr);
  // Must come before the remaining domains are appended, because those are not volumes and cannot
  // hold or be cut.
  if (isClosed && parts.Size() > 1) HollowOut(parts, context);
  if (!rest.IsEmpty()) parts.Append(ZavRiloShapeUtilities::CreateNewBodyWithDomainList(rest, {_Result}));
  ZavBody* all = !isClosed           ? nullptr
                 : parts.Size() == 1 ? parts[1]
                                     : ZavRiloShapeUtilities::CreateNewBodyByMergingBodyList(parts);
  // A single part is itself the new result and must survive this clean-up.
  for (ZavBody* part : parts)
    if (part != all) context.Remove(part);
  if (!all) return;
  // These are domains of the former result, which is not removed here. If open shells closed
  // together the list is empty, and RemoveAbsorbedDomains then has nothing to do.
  _ClosedShells = closed;
  _Result = all;
  if (ZavPersistentCellInfra* infra = context.GetPersistentCellInfra())
    infra->SetLastWarning("TopOpInWarningLiveDispatchBodyOpe_WNG_8447");
}

// --- Mirrors ----------------------------------------------------------------------------------------------------

void Entry::RunMirror(ZavfynPersistentContext& context, const ZavWumBaseServices* services) {
  // Stored ahead of the early returns, because RunRemoveCells uses the mirrors even when no copy
  // is merged here.
  _Mirrors = services;
  if (!services || !_Result || !IsOnlyCreation()) return;
  ZavLiveBody* liveBody = ZavLiveBody::GetLiveBody(_Result);
  if (liveBody && ZavDRepNavigator(liveBody).LiveBodyHasPatterns()) return;
  ZavListPtrZavGeometry objects;
  ZavfynJournalUtil::OnlyFromNothing(_Journal.get(), objects);
  ZavListPtrZavCell all;
  ZavRiloShapeUtilities::GetCells(objects, all);
  ZavListPtrZavCell created = OfDimension(all, 2);
  // Edges are followed only if no face was created from.
  if (created.IsEmpty()) created = OfDimension(all, 1);

  const ZavRiloMirrorUtilities inputs(GetInputs());
  constexpr int MostPasses = 200;  // mirrors at odd angles never come to an end
  bool isComplete = false;
  // Repeats the mirrors until a whole pass finds no new image. With two perpendicular planes, one
  // face becomes two at the first mirror and four at the second, and the second pass finds nothing
  // new and ends the loop.
  for (int pass = 0; pass < MostPasses && !isComplete; ++pass) {
    isComplete = true;
    ForEachMirror(services, [&](const ZavMathPlane& mirror) {
      ZavListPtrZavCell images;
      if (!inputs.MirrorCells(created, mirror, images) || images.Difference(created).IsEmpty()) return;
      isComplete = false;
      created.AppendIfAbsent(images);
      // The result is merged with a copy only if it lacks this symmetry. The images join the list
      // in either case, so that the other mirrors see them.
      if (!ZavRiloMirrorUtilities::IsSymmetric(_Result, mirror)) AddMirroredCopy(context, mirror);
    });
  }
}

void Entry::AddMirroredCopy(ZavfynPersistentContext& context, const ZavMathPlane& mirror) {
  ZavSoftwareConfiguration* configuration = context.GetSoftwareConfiguration();
  ZavHoxJournalList journal(configuration);
  const ZavTopData data(configuration, &journal);
  ZavBody* copy = ZavfynBodyUtil::TransformBody(_Result, ZavMathTransformation(mirror), context.GetFactory());
  const auto merger = ZavCreateJexMultiBodyMergerOpe(context.GetFactory(), &data, {_Result, copy});
  // If the merge fails, the copy is removed and both _Result and the journal stay unchanged.
  ZavBody* both = merger && merger->Run() == 0 ? merger->GetResult() : nullptr;
  context.Remove(copy);
  if (!both) return;

  ZavListPtrZavGeometry made;
  const bool isOfCells = ZavRiloShapeUtilities::IsAJournalOfCells(_Journal.get());
  if (!isOfCells || ZavLiveBody::GetLiveBody(_Result))
    ZavCellManifoldsManager(both, {_Result}, &journal).CreateImageManifolds();
  ZavListPtrZavCell cells;
  both->GetAllCells(-1, cells);
  for (ZavCell* cell : cells) {
    if (cell->GetDimension() == 3 || _Result->Contains(cell)) continue;
    // The journal has to stay of one kind, so either cells or their manifolds are reported.
    // Several cells can share a manifold, and AppendIfAbsent reports it once.
    ZavGeometry* object = isOfCells ? cell : static_cast<ZavGeometry*>(both->GetLiveBody()->GetCellManifold(cell));
    if (object) made.AppendIfAbsent(object);
  }
  for (ZavGeometry* object : made) _Journal->ReportCreation({object});
  // Comes last, because the loop above tells new cells from old ones by asking the former _Result.
  _Result = both;
}
