/*
 * Closes a drawn wire on a body with faces. A run cuts the wire where it meets edges of the body,
 * lets paths grow from the pieces along further edges until they close, fills the closed ones and
 * joins the faces that pass the checks into one result with its journal. Queues carry the paths
 * from step to step, and the traces record how they grew and why they were given up. The
 * constructors set the wire, which a run needs; the front, the creation functions and the loader
 * are built around this implementation.
 */
#include "ZavRiloDrawClosureOpe.h"

#include <algorithm>
#include <deque>

#include "ClosedWireFilling.h"
#include "EdgePathTraces.h"
#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavHoxnull.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynContext.h"
#include "ZavfynEdgePath.h"
#include "ZavfynModifyFaceUtil.h"

namespace {

// Paths that wait for their turn, first come, first served.
using ZavRiloEdgePathQueue = std::deque<std::unique_ptr<ZavfynEdgePath>>;

// The queue must not be empty.
std::unique_ptr<ZavfynEdgePath> TakeFirst(ZavRiloEdgePathQueue& queue) {
  std::unique_ptr<ZavfynEdgePath> first = std::move(queue.front());
  queue.pop_front();
  return first;
}

// A null vertex counts as one without edges.
int CountEdgesAround(const ZavBody& body, const ZavVertex* vertex) {
  ZavListPtrZavEdge edges;
  if (vertex) body.GetEdgesAround(vertex, edges);
  return edges.Size();
}

struct NoInputs {  // the bodies are all
  static constexpr short Newest = 1;
  void Exchange(ZavOperatorRecord&) {}
};

class DrawClosureImpl : public ZavPersistentExtTopOperator {
 public:
  // Here the operator makes an infrastructure of its own and enters both bodies in it; the other
  // constructor takes persistent bodies with the infrastructure given. Either way the support
  // comes first and the wire second, and other methods rely on these numbers.
  DrawClosureImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body, ZavBody* wire)
      : ZavPersistentExtTopOperator(factory, ZavListPtrZavBody{body}, configuration,
                                    std::make_unique<ZavRiloInfra>(*factory, configuration)) {
    SetWire(AppendInputBody(wire));
  }
  DrawClosureImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavPersistentBody* body,
                  ZavPersistentBody* wire, ZavRiloInfra* infra)
      : ZavPersistentExtTopOperator(factory, ZavListPtrZavPersistentBody{body}, configuration, infra) {
    AppendInputPersistentBody(wire);
    SetWire(wire);
  }

  int RunPersistentOperator() override;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloDrawClosure; }
  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(GetInputBody(1), 32);
    AddInputBody(GetInputBody(2), 33);
    ZavPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
  }
  void WriteInput(ZavMathStream& stream) override {
    ZavPersistentExtTopOperator::WriteInput(stream);
    ZavWriteInputs(stream, NoInputs());
  }
  void Dump(ZavHoxOutput& output) override {
    ZavPersistentExtTopOperator::Dump(output);
    const std::string line = "# -----------------------------\n";
    output << line << "#     LiveDrawClosure          \n" << line << "\n";
    DumpInputBodies(output);
    if (_Wire) output << "DrawClosureInputWire " << _Wire->GetTag() << "\n";
  }
  void DumpOutput(ZavHoxOutput& output) override {
    ZavPersistentExtTopOperator::DumpOutput(output);
    output << " <----+----- Live DrawClosure OutputBody ----+----->\nDrawClosureOutputBody";
    if (GetResult()) output << " " << GetResult()->GetTag();
    output << "\n\n <-----+----- Live DrawClosure InputBody -----+----->\n";
    DumpInputBodies(output);
    output << "\n";
  }

  bool debugMode = false;

 private:
  void SetWire(ZavPersistentBody* body);
  void DumpInputBodies(ZavHoxOutput& output) const {
    output << "DrawClosureInputBody";
    for (const ZavPersistentBody* input : GetInputPersistentBodies()) output << " " << input->GetBody()->GetTag();
    output << "\n";
  }
  ZavListPtrZavBody SplitWire() const;
  void SearchClosedPaths(ZavRiloEdgePathQueue& open, ZavRiloEdgePathQueue& closed);
  ZavPersistentBody* Close(ZavfynEdgePath& path);
  ZavPersistentBody* PutTogether(const ZavListPtrZavPersistentBody& faces, const ZavRiloEdgePathQueue& marked);
  void SetClosure(ZavPersistentBody* result);
  ZavPersistentBody* Support() const { return GetInputPersistentBody(1); }

  ZavPersistentBody* _WireBody = nullptr;
  // Stays null when the wire body is not made of exactly one wire, and a run then returns 1.
  const ZavDomain* _Wire = nullptr;
  EdgePathTraces _Traces;  // of the last run
};

void DrawClosureImpl::SetWire(ZavPersistentBody* body) {
  _WireBody = body;
  ReplacePersistentContext(std::make_unique<ZavfynPersistentContext>(GetFactory(), this, GetSoftwareConfiguration()));
  ZavListPtrZavDomain domains;
  if (body && body->GetBody()) body->GetBody()->GetDomains(1, 1, domains);
  if (domains.Size() == 1 && domains[1]->IsWire()) _Wire = domains[1];
}

int DrawClosureImpl::RunPersistentOperator() {
  if (!Support() || !Support()->GetBody()) ZAV_THROW(InvalidInternalData);
  if (!_Wire) return 1;
  ZavRiloEdgePathQueue open, closed, marked;
  _Traces = EdgePathTraces(debugMode);
  const ZavListPtrZavBody pieces = SplitWire();
  for (const ZavBody* piece : pieces) {
    auto path = std::make_unique<ZavfynEdgePath>(Support(), GetPersistentCellInfra());
    const bool isFine = path->InitFromWire(piece->GetDomain(1));
    _Traces.Grow(*path);
    isFine ? open.push_back(std::move(path)) : _Traces.GiveUp(*path, EdgePathTraces::InitialPath);
  }
  SearchClosedPaths(open, closed);
  // The pieces are temporary bodies made by SplitWire, needed until the search is over.
  for (ZavBody* piece : pieces) GetFactory()->Remove(piece, 0);
  if (debugMode) {
    ZavHoxOutput::GetOut() << "--> Closed EdgesPath Candidates for auto-fill drawClosure :\n";
    for (const auto& path : closed) path->Dump(ZavHoxOutput::GetOut());
  }

  ZavListPtrZavPersistentBody faces;
  while (!closed.empty()) {
    std::unique_ptr<ZavfynEdgePath> path = TakeFirst(closed);
    // A path that gives no face is passed over, and the others can still make a closure. If none
    // gives one, the run still returns 0, with a null result.
    if (ZavPersistentBody* face = Close(*path)) faces.Append(face);
    // Kept for the test of coplanar paths in PutTogether, which needs them after their faces are
    // made.
    if (path->IsMarked() && path->IsClosedOnMatterSide()) marked.push_back(std::move(path));
  }
  _Traces.Write(ZavHoxOutput::GetOut());
  SetClosure(PutTogether(faces, marked));
  return 0;
}

// --- The drawn wire ---------------------------------------------------------------------------------------------

// Cut where it meets edges of the body. What sticks out from the first such place is left out.
ZavListPtrZavBody DrawClosureImpl::SplitWire() const {
  const ZavBody& body = *Support()->GetBody();
  ZavListPtrZavBody pieces;
  ZavListPtrZavCell cells, pack;
  _Wire->GetCells(cells, 1);
  ZavListPtrZavEdge drawn, edges;
  for (ZavCell* cell : cells) drawn.Append(cell->GetAsEdge());
  ZavVertex *start = nullptr, *end = nullptr;
  // Edges that cannot be put in order give no pieces, hence no paths and no closure.
  if (!ZavRiloShapeUtilities::OrderPseudoWireEdges(drawn, edges, &start, &end)) return pieces;
  ZavVertex* at = start;
  for (int i = 1; at && i <= edges.Size(); ++i) {
    pack.Append(edges[i]);
    // Steps to the far end of the edge, whichever way the edge runs.
    at = edges[i]->GetStartVertex() == at ? edges[i]->GetEndVertex() : edges[i]->GetStartVertex();
    const bool isEnd = i == edges.Size();
    // Two edges of the wire meet at an inner vertex but only one ends at the last, hence the two
    // limits. An inner vertex with three edges of the body around it is a cut, one with two is
    // not; at the end two are enough.
    if (CountEdgesAround(body, at) <= (isEnd ? 1 : 2)) continue;
    // Matters for the first stretch, as later ones start at a cut. With four edges, a loose start
    // and cuts behind the first and the third, the first edge is dropped and the second and third
    // make a piece. The fourth, if its end is loose, never reaches a cut and is left out too.
    if (CountEdgesAround(body, start) > 1) pieces.Append(ZavfynBodyUtil::CreateBodyByExtract(pack));
    pack.RemoveAll();
    start = at;
  }
  return pieces;
}

// --- Ways to close it -------------------------------------------------------------------------------------------

void DrawClosureImpl::SearchClosedPaths(ZavRiloEdgePathQueue& open, ZavRiloEdgePathQueue& closed) {
  // The number of ways can grow with every edge. In larger bodies the first ones are enough.
  constexpr int ManyDomains = 5, FewPaths = 100, MostPaths = 100000;
  const ZavBody& body = *Support()->GetBody();
  // The lower limit takes effect only once a closed path is known. With five domains the search
  // stops after 100 paths if one has closed by then; if not, it goes on until one does, the queue
  // is empty or 100000 have been taken.
  const int enough = body.GetNbDomains() >= ManyDomains ? FewPaths : MostPaths;
  for (int taken = 1; !open.empty() && taken <= MostPaths; ++taken) {
    std::unique_ptr<ZavfynEdgePath> path = TakeFirst(open);
    ZavListPtrZavEdge around, candidates;
    // A path that is no longer alive gets no candidates and is therefore given up below.
    if (path->IsAlive()) {
      body.GetEdgesAround(path->GetCurrentVertex(), around);
      path->GetCandidateNextEdges(around, candidates);
    }
    if (candidates.IsEmpty()) _Traces.GiveUp(*path, EdgePathTraces::ClosedPath);
    // Read now, because the path is moved from at the last candidate.
    const unsigned id = path->GetId();
    for (int i = 1; i <= candidates.Size(); ++i) {
      // Each candidate but the last extends a copy, and the last takes the path itself. It has to
      // be the last, since the copies must be made from the path before an edge is added. Three
      // candidates cost two copies.
      auto next = i == candidates.Size() ? std::move(path) : std::make_unique<ZavfynEdgePath>(*path);
      if (next->AcceptsNextEdge(candidates[i])) next->UpdateLineMode(candidates[i], candidates);
      next->AddEdge(candidates[i]);
      _Traces.Grow(*next, id);
      if (!next->IsClosed()) {
        open.push_back(std::move(next));
        continue;
      }
      // The same loop can be reached in more than one way. The path found first stays and is
      // marked, and the later one is dropped, so one face is made for them.
      const auto same =
          std::find_if(closed.begin(), closed.end(), [&](const auto& each) { return next->IsSameAs(each.get()); });
      if (same == closed.end()) {
        closed.push_back(std::move(next));
      } else {
        (*same)->SetMarked(true);
        _Traces.GiveUp(*next, EdgePathTraces::DuplicatePath);
      }
    }
    if (taken >= enough && !closed.empty()) break;
  }
  open.clear();
}

// --- Faces over them --------------------------------------------------------------------------------------------

ZavPersistentBody* DrawClosureImpl::Close(ZavfynEdgePath& path) {
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  ZavListPtrZavCell edges;
  path.GetEdgesAsCells(edges);
  ZavPersistentBody* wire = infra.CreateExtractPersistentBody(Support(), edges);
  ZavPersistentBody* face = wire ? FillClosedWire(wire, *GetPersistentContext()) : nullptr;
  // The face has to pass two tests, and failing either removes it from the infrastructure and
  // records the reason. Setting it to null also keeps a face that failed the first test out of the
  // second.
  if (face && !path.CloseWithHalfLines(face))
    infra.RemoveBody(face), face = nullptr, _Traces.GiveUp(path, EdgePathTraces::MatterLine);
  if (face) {
    // The comma matters: the matter side must be checked before the path is asked whether it
    // closes on that side.
    const bool fits =
        path.SetClosureBody(face) == S_OK && (path.CheckMatterSide(Support()), path.IsClosedOnMatterSide());
    if (!fits) infra.RemoveBody(face), face = nullptr, _Traces.GiveUp(path, EdgePathTraces::MatterSide);
  }
  // Without a face the extracted wire serves nothing more. With one it stays, as the face was made
  // from it.
  if (!face) infra.RemoveBody(wire);
  return face;
}

static bool AnyCoplanar(const ZavRiloEdgePathQueue& paths) {
  // Looks at each pair once, so three paths need at most three comparisons.
  for (std::size_t i = 0; i < paths.size(); ++i)
    for (std::size_t j = i + 1; j < paths.size(); ++j)
      if (paths[i]->IsCoplanarWith(paths[j].get())) return true;
  return false;
}

ZavPersistentBody* DrawClosureImpl::PutTogether(const ZavListPtrZavPersistentBody& faces,
                                                const ZavRiloEdgePathQueue& marked) {
  // A single face needs no joining and is returned as it is.
  if (faces.Size() < 2) return faces.IsEmpty() ? nullptr : faces[1];
  // Faces that lie on each other cannot be sewn.
  return AnyCoplanar(marked) ? ZavfynModifyFaceUtil::CallMultiBodyMerger(faces, GetPersistentContext())
                             : ZavfynModifyFaceUtil::CallAssembleShell(faces, GetPersistentContext());
}

void DrawClosureImpl::SetClosure(ZavPersistentBody* result) {
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  if (result) {
    // Filled first, because the loop below searches it for what is already reported about the
    // vertices of the wire.
    GetPersistentCellInfra()->FillHoxJournal(result, journal.get(), GetInputPersistentBodies());
    ZavListPtrZavVertex vertices;
    _WireBody->GetBody()->GetAllVertices(vertices);
    for (ZavVertex* vertex : vertices) {
      ZavListPtr<ZavHoxJournalItem> items;
      journal->SearchReportsAbout(vertex, items);
      // A vertex of the drawn wire that is neither reported nor present in the result would
      // otherwise vanish without a word in the journal.
      if (items.IsEmpty() && !result->GetBody()->Contains(vertex)) journal->ReportDeletion(vertex);
    }
  }
  // Set even when there is no result, with an empty journal, which passes out of the hands of the
  // unique pointer here.
  SetPersistentBodyResultAndLastJournalResult(result, journal.release());
}

}  // namespace

// --- Front ------------------------------------------------------------------------------------------------------

using Front = ZavRiloDrawClosureOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  // Built at the first call and shared by later ones.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloDrawClosureOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}
const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloDrawClosure;
}
void Front::SetDebugMode() {
  // The cast holds because the creation functions below give the front a DrawClosureImpl.
  if (auto* implementation = static_cast<DrawClosureImpl*>(RequireExtensible())) implementation->debugMode = true;
}

std::unique_ptr<Front> ZavCreateRiloDrawClosureOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                   ZavBody* wire) {
  // A null argument is reported through ZavHoxnull and gives a null operator instead of an
  // exception.
  if (!factory || !data || !body || !wire) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<DrawClosureImpl>(factory, data->GetSoftwareConfiguration(), body, wire));
}

std::unique_ptr<Front> ZavCreateRiloDrawClosureOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                   ZavPersistentBody* body, ZavPersistentBody* wire,
                                                   ZavRiloInfra* infra) {
  if (!factory || !data || !body || !wire || !infra) return ZavHoxnull(), nullptr;
  return std::make_unique<Front>(
      factory, *data, std::make_unique<DrawClosureImpl>(factory, data->GetSoftwareConfiguration(), body, wire, infra));
}

std::unique_ptr<Front> ZavLoadRiloDrawClosure(ZavMathStream& stream, double scale) {
  // The record holds nothing beyond the bodies: number 1 is the support and number 2 the wire, as
  // the constructors entered them.
  return ZavLoadOperator<Front, NoInputs>(stream, scale, [](auto& recorded, NoInputs&) {
    auto front =
        ZavCreateRiloDrawClosureOpe(recorded.factory, &recorded.data, recorded.GetBody(1), recorded.GetBody(2));
    // A replayed operator runs in debug mode, so its closed paths are written out.
    if (front) front->SetDebugMode();
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloDrawClosure)
