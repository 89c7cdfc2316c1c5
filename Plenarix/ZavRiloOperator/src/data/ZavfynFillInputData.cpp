/*
 * Keeps the edges and inner edges of a fill with one tangency mode per edge, and turns them into a
 * filled body. Edge and mode lists run in parallel and are 1-based, so a change to one must be
 * matched in the other. ComputeFill first needs the merged input body, which records of one chain
 * can share, then hands edges, faces and modes to the topological fill operator. The same data can
 * be streamed, passed on to a receiving operator or dumped.
 */
#include "ZavfynFillInputData.h"

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopologicalAutomaticFill.h"
#include "ZavfynProjectPilot.h"

using Input = ZavfynFillInputData;

// _MadeMergedBody marks ownership: a record that borrowed _MergedBody from the first one of its
// chain must not remove it, or the body would be removed more than once.
Input::~ZavfynFillInputData() {
  ZavPersistentCellInfra* infra = _MadeMergedBody ? GetPersistentCellInfra() : nullptr;
  if (infra) infra->RemoveBody(_MergedBody);
}

// --- How smoothly -----------------------------------------------------------------------------------------------

static int SetMode(const ZavListPtrZavEdge& edges, ZavRawCollint& modes, const ZavEdge* edge, int mode) {
  // Position 0 stands for a null edge or one that is not in the list. An edge found at 3 while
  // modes holds 2 entries is refused as well, so the write stays in range.
  const int at = edge ? edges.Locate(edge) : 0;
  if (at < 1 || at > modes.Size()) return 0;
  modes[at] = mode;
  return 1;
}

int Input::SetTangencyMode(const ZavEdge* edge, int mode) {
  return SetMode(_Data.edges, _Data.modes, edge, mode);
}

int Input::SetInnerEdgeTangencyMode(ZavEdge* edge, int mode) {
  // Returning 1 means that an existing entry was changed. An unlisted edge is appended if the
  // versioning switch is on, yet the result is still 0. The comma keeps both appends under the
  // condition, so the two lists grow together.
  if (SetMode(_Data.innerEdges, _Data.innerModes, edge, mode)) return 1;
  if (edge && GetWeekVersioning("LiveFill_MirrorInnerEdges"))
    _Data.innerEdges.Append(edge), _Data.innerModes.Append(mode);
  return 0;
}

void Input::UpdateTangencyModes(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes,
                                const ZavListPtrZavEdge* innerEdges, const ZavRawCollint* innerModes) {
  // Inner edges are handled if both their lists are given; one without the other is ignored.
  const bool hasInner = innerEdges && innerModes;
  // The checks come before the first change, so a mismatch throws with the stored modes untouched.
  if (!ZavRiloShapeUtilities::AreSameLists(edges, _Data.edges) || edges.Size() != modes.Size() ||
      (hasInner && innerEdges->Size() != innerModes->Size()))
    ZAV_THROW(InvalidInternalData);
  for (int i = 1; i <= edges.Size(); ++i) SetTangencyMode(edges[i], modes[i]);
  for (int i = 1; hasInner && i <= innerEdges->Size(); ++i)
    SetInnerEdgeTangencyMode((*innerEdges)[i], (*innerModes)[i]);
}

// --- The fill ---------------------------------------------------------------------------------------------------

int Input::ComputeMergedInputBody() {
  // Returns 0 when a merged body is available and 1 when merging gave none. A second call keeps
  // the body it already has.
  if (_MergedBody) return 0;
  const Input* first = Next(GetChain(), nullptr);
  // The body of the first record is reused if that record has already merged. Both must list the
  // same input bodies, as otherwise the fill would run on the wrong geometry.
  if (first && first != this && first->_MergedBody) {
    if (!ZavRiloShapeUtilities::AreSameLists(first->_Data.bodies, _Data.bodies)) ZAV_THROW(InvalidInternalData);
    _MergedBody = first->_MergedBody;
    return 0;
  }
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  if (!infra) ZAV_THROW(InvalidInternalData);
  _MergedBody = infra->CreateNewPersistentBodyByMergingPersistentBodyList(_InputBodies);
  _MadeMergedBody = _MergedBody != nullptr;
  return _MergedBody ? 0 : 1;
}

ZavPersistentBody* Input::ComputeFill(int flatFaceMode, ZavTopologicalFillType type) {
  if (ComputeMergedInputBody() != 0) return nullptr;
  ZavfynPersistentContext* context = GetPersistentContext();
  ZavPersistentCellInfra* infra = GetPersistentCellInfra();
  ZavBody* body = _MergedBody->GetBody();
  if (!body) return nullptr;
  ZavHoxJournalList journal(context->GetSoftwareConfiguration());
  const ZavTopData data(context->GetSoftwareConfiguration(), &journal);
  const auto fill = ZavCreateTopologicalAutomaticFill(context->GetFactory(), &data, body, _Data.edges);
  if (!fill) return nullptr;
  const auto setContinuity = [&](const ZavListPtrZavEdge& edges, const ZavRawCollint& modes) {
    for (int i = 1; i <= edges.Size(); ++i) {
      // A continuity needs one definite support face. An edge bounded by no face or by two gets
      // none, and neither does an edge without a mode.
      ZavListPtrZavFace faces;
      if (edges[i]) body->GetBnddFaces(edges[i], faces);
      if (faces.Size() == 1 && i <= modes.Size()) fill->SetContinuity(edges[i], faces[1], modes[i]);
    }
  };
  fill->SetInnerEdges(_Data.innerEdges);
  setContinuity(_Data.edges, _Data.modes);
  setContinuity(_Data.innerEdges, _Data.innerModes);
  fill->SetFlatFaceMode(flatFaceMode);
  fill->SetFillType(type);
  return infra->RunTopOperator(fill.get(), {_MergedBody}, context);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

short Input::Data::Exchange(ZavOperatorRecord& record) {
  // The order of these calls is the stream layout. Version 1 ends after the modes, so reading it
  // leaves the inner lists as they were.
  const short version = record.Version(2);
  if (version < 1) ZAV_THROW(InvalidInternalData);
  record.Objects(bodies);
  record.Objects(edges);
  record.Any(modes);
  if (version < 2) return version;
  record.Objects(innerEdges);
  record.Any(innerModes);
  return version;
}

void Input::WriteInputData(ZavMathStream& stream) const {
  ZavOperatorRecord record(stream);
  // Exchange serves both directions and is not const, so writing works on a copy.
  Data(_Data).Exchange(record);
}

void Input::ReadRecord(ZavMathStream& stream, const ZavGeoFactory& factory, double scale) {
  ZavOperatorRecord record(stream, factory, scale);
  _Data.Exchange(record);
}

void Input::AppendTo(ZavPersistentOperator& op) const {
  auto* receiver = ZavGetReceiver<Receiver>(op);
  if (!receiver) ZAV_THROW(InvalidInternalData);
  receiver->AppendEdgeSet(_Data);
}

static void DumpEdges(ZavHoxOutput& output, const char* title, const ZavListPtrZavEdge& edges,
                      const ZavRawCollint& modes) {
  output << " \x95" << title << "\n";
  for (int i = 1; i <= edges.Size(); ++i) {
    output << "\tEdge Tag =" << (edges[i] ? edges[i]->GetTag() : 0) << "    Tangency Mode = ";
    // A mode outside G0 to G2, or a missing one, leaves the text after the equals sign blank.
    if (i <= modes.Size() && modes[i] >= Input::G0 && modes[i] <= Input::G2) output << "G" << modes[i];
    output << "\n";
  }
}

void Input::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  if (_Data.bodies.IsEmpty() && _Data.edges.IsEmpty()) return;
  ZavfynStreamableAlgoElt::DumpObj(output, level, mode);
  output << " \x95 Input Bodies List \n";
  for (const ZavBody* body : _Data.bodies) output << "\tBodyTag = " << (body ? body->GetTag() : 0) << "\n";
  DumpEdges(output, " Selected Edge List + Tangency Mode ", _Data.edges, _Data.modes);
  if (!_Data.innerEdges.IsEmpty())
    DumpEdges(output, " Inner Edge List + Tangency Mode ", _Data.innerEdges, _Data.innerModes);
}
