/*
 * Builds the surroundings of one vertex within its shell: the edges that meet there and the faces
 * beside them, as wrapper objects obtained from the container. ComputeNeighbourhood does the work
 * once and, through CollectEdge, also links each edge to the wrappers of its two end vertices.
 * Those other vertices then know some of their edges before their own neighbourhood is computed.
 * Counts and edge queries go through GetEdges and GetFaces, which refuse an incomplete vertex, so
 * ComputeNeighbourhood has to come first.
 */
#include "ZavTopRibVtx.h"

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRibContainer.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopTools.h"

ZavTopRibVtx::ZavTopRibVtx(ZavRibContainer* container, ZavVertex* vertex)
    : ZavRibObj(container, Vertex), _Cell(vertex) {}

// Refuses an edge that does not end at this vertex, and one that is already listed, so callers
// check HasEdge first.
void ZavTopRibVtx::AddEdge(ZavTopRibEdg* edge) {
  if (!edge) return ZavHoxnull();
  ZavVertex *start, *end;
  edge->GetCell()->GetExtremities(start, end);
  if ((start != _Cell && end != _Cell) || !_Edges.AppendIfAbsent(edge)) ThrowBadTopology();
}

void ZavTopRibVtx::ComputeNeighbourhood() {
  if (_IsComplete) return;
  ZavListPtrZavEdge around, edgeCells;
  GetInputBody()->GetEdgesAround(_Cell, around);
  ZavHashTable<ZavFace> faceCells;
  for (ZavEdge* cell : around) {
    ZavListPtrZavFace faces;
    if (!ZavTopTools::GetBnddFacesOnShell(cell, GetShell(), GetInputBody(), 2, faces)) continue;  // of another shell
    edgeCells.Append(cell);
    // Neighbouring edges around the vertex share faces; the table keeps such a face once.
    faceCells.Insert(faces);
  }
  if (edgeCells.Size() < 2) ThrowBadTopology();

  ZavListPtrZavTopRibFac faces;
  for (ZavFace* cell : faceCells) faces.Append(GetContainer()->GetOrCreateFac(cell));
  ZavListPtrZavTopRibEdg edges;
  for (ZavEdge* cell : edgeCells) edges.Append(CollectEdge(cell));
  // The full lists replace whatever neighbours had added through AddEdge. They are stored only at
  // the end, so a throw above leaves the vertex incomplete and its own lists as they were.
  _Edges = edges, _Faces = faces;
  _IsComplete = true;
}

ZavTopRibEdg* ZavTopRibVtx::CollectEdge(ZavEdge* cell) {
  ZavVertex *start, *end;
  cell->GetExtremities(start, end);
  if (start == end) {
    ZavHoxOutput::GetOut() << "\nError - pb near Vertex " << _Cell->GetTag() << "\n";
    ThrowBadTopology();
  }
  ZavTopRibEdg* edge = GetContainer()->GetOrCreateEdg(cell);
  const auto wrap = [&](ZavVertex* vertex) {
    // This vertex gets its edges from ComputeNeighbourhood, so only the vertex at the other end is
    // told about the edge.
    if (vertex == _Cell) return this;
    ZavTopRibVtx* other = GetContainer()->GetOrCreateVtx(vertex);
    if (!other->HasEdge(edge)) other->AddEdge(edge);
    return other;
  };
  // For an edge from A to B, computing A sets both ends and adds the edge to B. When B is computed
  // later, both ends are present and nothing is added twice.
  if (!edge->HasStVertex()) edge->SetStVertex(wrap(start));
  if (!edge->HasEnVertex()) edge->SetEnVertex(wrap(end));
  edge->BuildFaces();
  return edge;
}

void ZavTopRibVtx::RequireComplete() const {
  if (!_IsComplete) ThrowBadTopology();
}

int ZavTopRibVtx::GetNbEdges() const {
  return GetEdges().Size();
}
int ZavTopRibVtx::GetNbFaces() const {
  return GetFaces().Size();
}
const ZavListPtrZavTopRibEdg& ZavTopRibVtx::GetEdges() const {
  return RequireComplete(), _Edges;
}
const ZavListPtrZavTopRibFac& ZavTopRibVtx::GetFaces() const {
  return RequireComplete(), _Faces;
}

// Works on an incomplete vertex too, because CollectEdge asks it of neighbours that may know only
// some of their edges.
bool ZavTopRibVtx::HasEdge(const ZavTopRibEdg* edge) const {
  if (!edge) return ZavHoxnull(), false;
  return _Edges.Contains(edge);
}
bool ZavTopRibVtx::HasFace(const ZavTopRibFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return _Faces.Contains(face);
}

void ZavTopRibVtx::GetEdgesOnFace(const ZavTopRibFac* face, ZavListPtrZavTopRibEdg& edges) const {
  edges.RemoveAll();
  for (ZavTopRibEdg* edge : GetEdges())
    if (edge->HasFace(face)) edges.Append(edge);
}

void ZavTopRibVtx::CountEdges(int& smooth, int& sharp, int& free) const {
  smooth = sharp = free = 0;
  // A free border counts as free whatever its sharpness, so the three numbers add up to
  // GetNbEdges.
  for (const ZavTopRibEdg* edge : GetEdges())
    ++(edge->IsFreeBorder() ? free : edge->HasSharpnessKind2() ? smooth : sharp);
}

void ZavTopRibVtx::GetKind2Edges(ZavListPtrZavTopRibEdg& edges) const {
  edges.RemoveAll();
  for (ZavTopRibEdg* edge : GetEdges())
    if (!edge->IsFreeBorder() && edge->HasSharpnessKind2()) edges.Append(edge);
}

bool ZavTopRibVtx::IsFreeLinked() const {
  const ZavListPtrZavTopRibEdg& edges = GetEdges();
  return std::any_of(edges.begin(), edges.end(), [](const ZavTopRibEdg* edge) { return edge->IsFreeBorder(); });
}

void ZavTopRibVtx::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTop" << GetModel().name << "Vtx --------------------"
      << "\n  tag objet   : " << GetObjectTag() << "\n  tag Vertex  : " << _Cell->GetTag();
  for (const ZavTopRibEdg* edge : _Edges) edge->PrintShort();
  for (const ZavTopRibFac* face : _Faces) face->PrintShort();
  // IsFreeLinked would throw on an incomplete vertex, hence -1 there.
  out << "\n  _IsFreeLinked            : " << (_IsComplete ? static_cast<int>(IsFreeLinked()) : -1)
      << "\n  _IsComplete              : " << _IsComplete << "\n  _IsOrdered               : " << false
      << "\n  _IsReady                 : " << _IsComplete;
}

void ZavTopRibVtx::PrintShort() const {
  if (_DumpLevel != 0) ZavHoxOutput::GetOut() << "\n Vertex[" << _Cell->GetTag() << "]";
}
