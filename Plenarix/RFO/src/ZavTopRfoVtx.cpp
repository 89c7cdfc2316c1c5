/*
 * Wraps a body vertex and finds the edges and faces around it within one shell. The vertex has two
 * states: at first it knows just the edges its neighbours have handed to it through AddEdge, and
 * after ComputeNeighbourhood it has the full lists. Most queries go through GetEdges or GetFaces
 * and throw in the first state, so ComputeNeighbourhood has to be called before them.
 */
#include "ZavTopRfoVtx.h"

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRfoContainer.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopTools.h"

ZavTopRfoVtx::ZavTopRfoVtx(ZavRfoContainer* container, ZavVertex* vertex)
    : ZavRfoObj(container, Vertex), _Cell(vertex) {}

void ZavTopRfoVtx::AddEdge(ZavTopRfoEdg* edge) {
  if (!edge) return ZavHoxnull();
  ZavVertex *start, *end;
  edge->GetCell()->GetExtremities(start, end);
  // The edge must start or end at this vertex and must be new to it; a repeated edge throws, so
  // callers test HasEdge first.
  if ((start != _Cell && end != _Cell) || !_Edges.AppendIfAbsent(edge)) ThrowBadTopology();
}

void ZavTopRfoVtx::ComputeNeighbourhood() {
  if (_IsComplete) return;
  ZavListPtrZavEdge around, edgeCells;
  GetInputBody()->GetEdgesAround(_Cell, around);
  ZavHashTable<ZavFace> faceCells;
  for (ZavEdge* cell : around) {
    ZavListPtrZavFace faces;
    // Edges that touch the vertex but belong to another shell are left out, and so are their
    // faces.
    if (!ZavTopTools::GetBnddFacesOnShell(cell, GetShell(), GetInputBody(), 2, faces)) continue;  // of another shell
    edgeCells.Append(cell);
    faceCells.Insert(faces);
  }
  if (edgeCells.Size() < 2) ThrowBadTopology();

  ZavListPtrZavTopRfoFac faces;
  for (ZavFace* cell : faceCells) faces.Append(GetContainer()->GetOrCreateFac(cell));
  ZavListPtrZavTopRfoEdg edges;
  for (ZavEdge* cell : edgeCells) edges.Append(CollectEdge(cell));
  // The full list replaces edges added earlier by neighbours. The lists are stored once everything
  // has been found, and the flag is set last, so a throw on the way leaves the vertex incomplete.
  _Edges = edges, _Faces = faces;
  _IsComplete = true;
}

ZavTopRfoEdg* ZavTopRfoVtx::CollectEdge(ZavEdge* cell) {
  ZavVertex *start, *end;
  cell->GetExtremities(start, end);
  // An edge that starts and ends at the same vertex has no other vertex to walk on to, so it is
  // refused.
  if (start == end) {
    ZavHoxOutput::GetOut() << "\nError - pb near Vertex " << _Cell->GetTag() << "\n";
    ThrowBadTopology();
  }
  ZavTopRfoEdg* edge = GetContainer()->GetOrCreateEdg(cell);
  // The far vertex is told about this edge but not completed, which keeps the work from spreading
  // through the whole body. This vertex is not told, since ComputeNeighbourhood collects the edge
  // itself.
  const auto wrap = [&](ZavVertex* vertex) {
    if (vertex == _Cell) return this;
    ZavTopRfoVtx* other = GetContainer()->GetOrCreateVtx(vertex);
    if (!other->HasEdge(edge)) other->AddEdge(edge);
    return other;
  };
  // An edge reached earlier from its other end already has its vertices, and they are kept.
  if (!edge->HasStVertex()) edge->SetStVertex(wrap(start));
  if (!edge->HasEnVertex()) edge->SetEnVertex(wrap(end));
  edge->BuildFaces();
  return edge;
}

void ZavTopRfoVtx::RequireComplete() const {
  if (!_IsComplete) ThrowBadTopology();
}

int ZavTopRfoVtx::GetNbEdges() const {
  return GetEdges().Size();
}
int ZavTopRfoVtx::GetNbFaces() const {
  return GetFaces().Size();
}
const ZavListPtrZavTopRfoEdg& ZavTopRfoVtx::GetEdges() const {
  return RequireComplete(), _Edges;
}
const ZavListPtrZavTopRfoFac& ZavTopRfoVtx::GetFaces() const {
  return RequireComplete(), _Faces;
}

// Works on an incomplete vertex too, where false may just mean that the edge has not been
// collected yet. CollectEdge needs this for the far vertex.
bool ZavTopRfoVtx::HasEdge(const ZavTopRfoEdg* edge) const {
  if (!edge) return ZavHoxnull(), false;
  return _Edges.Contains(edge);
}
bool ZavTopRfoVtx::HasFace(const ZavTopRfoFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return _Faces.Contains(face);
}

void ZavTopRfoVtx::GetEdgesOnFace(const ZavTopRfoFac* face, ZavListPtrZavTopRfoEdg& edges) const {
  edges.RemoveAll();
  for (ZavTopRfoEdg* edge : GetEdges())
    if (edge->HasFace(face)) edges.Append(edge);
}

void ZavTopRfoVtx::CountEdges(int& smooth, int& sharp, int& free) const {
  smooth = sharp = free = 0;
  // Free borders are tested first, so each edge is counted once and the three numbers add up to
  // GetNbEdges.
  for (const ZavTopRfoEdg* edge : GetEdges())
    ++(edge->IsFreeBorder() ? free : edge->HasSharpnessKind2() ? smooth : sharp);
}

void ZavTopRfoVtx::GetKind2Edges(ZavListPtrZavTopRfoEdg& edges) const {
  edges.RemoveAll();
  for (ZavTopRfoEdg* edge : GetEdges())
    if (!edge->IsFreeBorder() && edge->HasSharpnessKind2()) edges.Append(edge);
}

bool ZavTopRfoVtx::IsFreeLinked() const {
  const ZavListPtrZavTopRfoEdg& edges = GetEdges();
  return std::any_of(edges.begin(), edges.end(), [](const ZavTopRfoEdg* edge) { return edge->IsFreeBorder(); });
}

void ZavTopRfoVtx::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTopRfoVtx --------------------"
      << "\n  tag objet   : " << GetObjectTag() << "\n  tag Vertex  : " << _Cell->GetTag();
  for (const ZavTopRfoEdg* edge : _Edges) edge->PrintShort();
  for (const ZavTopRfoFac* face : _Faces) face->PrintShort();
  // The lists are read directly and -1 stands for unknown, so an incomplete vertex can be dumped
  // without a throw.
  out << "\n  _IsFreeLinked            : " << (_IsComplete ? static_cast<int>(IsFreeLinked()) : -1)
      << "\n  _IsComplete              : " << _IsComplete << "\n  _IsOrdered               : " << false
      << "\n  _IsReady                 : " << _IsComplete;
}

void ZavTopRfoVtx::PrintShort() const {
  if (_DumpLevel != 0) ZavHoxOutput::GetOut() << "\n Vertex[" << _Cell->GetTag() << "]";
}
