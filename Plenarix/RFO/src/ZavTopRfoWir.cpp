/*
 * Holds a connected set of edges, puts them in walking order and sums up their convexity.
 * ComputeOrder first tries to chain the edges by their end vertices alone; if the wire touches
 * itself, it lets the skin choose the next edge at each vertex, so SetSkin has to come first.
 * Chaining also settles whether the wire is closed, and IsClosed and the checked convexity depend
 * on that. Inside and outside faces are likewise told apart by asking the skin.
 */
#include "ZavTopRfoWir.h"

#include <algorithm>

#include "HoxTkCompatCtx.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoVtx.h"

ZavTopRfoWir::ZavTopRfoWir(ZavRfoContainer* container, const ZavListPtrZavTopRfoEdg& edges)
    : ZavRfoObj(container, Wire), _EdgList(edges), _NbEdg(edges.Size()) {
  if (edges.IsEmpty()) ZavHoxnull();
}

void ZavTopRfoWir::SetSkin(ZavTopRfoSki* skin) {
  if (!skin) return ZavHoxnull();
  if (_Skin) ThrowInvalidInput();
  _Skin = skin;
}
// Links this side alone; for IsTwinOf to hold both ways, the twin needs its own call.
void ZavTopRfoWir::SetTwin(ZavTopRfoWir* twin) {
  if (!twin) return ZavHoxnull();
  if (_Twin || twin == this) ThrowInvalidInput();
  _Twin = twin;
}
bool ZavTopRfoWir::IsTwinOf(const ZavTopRfoWir* other) const {
  if (!other) return ZavHoxnull(), false;
  return _Twin == other;
}

// --- Content ----------------------------------------------------------------------------------------------------

ZavTopRfoEdg* ZavTopRfoWir::GetEdge(int i) const {
  if (i < 1 || i > _EdgList.Size()) ThrowBadTopology();
  return _EdgList[i];
}
bool ZavTopRfoWir::HasSameEdges(const ZavListPtrZavTopRfoEdg& edges) const {
  // Order does not matter, so a wire still matches after its edges have been reordered.
  return edges.Size() == _NbEdg && _EdgList.IsSameSet(edges);
}
bool ZavTopRfoWir::HasFace(const ZavTopRfoFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return std::any_of(_EdgList.begin(), _EdgList.end(), [&](const ZavTopRfoEdg* edge) { return edge->HasFace(face); });
}

void ZavTopRfoWir::ComputeVertices() {
  ZavHashTable<ZavTopRfoVtx> vertices;
  for (const ZavTopRfoEdg* edge : _EdgList) vertices.Insert(edge->GetStVertex()), vertices.Insert(edge->GetEnVertex());
  _Vertices = vertices.GetList();
}

// Also finds faces that touch the wire at a vertex without sharing an edge with it. It completes
// the vertices on the way, because HasFace would be false on an incomplete one.
bool ZavTopRfoWir::HasFaceAtVertex(const ZavTopRfoFac* face) {
  if (!face) return ZavHoxnull(), false;
  if (_Vertices.IsEmpty()) ComputeVertices();
  return std::any_of(_Vertices.begin(), _Vertices.end(), [&](ZavTopRfoVtx* vertex) {
    vertex->ComputeNeighbourhood();
    return vertex->HasFace(face);
  });
}

// An edge without two faces gives null quietly. One with no face in the skin throws, and one with
// both faces in it has no outside and gives null.
ZavTopRfoFac* ZavTopRfoWir::GetOutsideFace(const ZavTopRfoEdg* edge) const {
  if (!_Skin || !edge) return ZavHoxnull(), nullptr;
  if (edge->GetNbFaces() != 2) return nullptr;
  const bool inside1 = _Skin->ContainsFace(edge->GetFace(1)), inside2 = _Skin->ContainsFace(edge->GetFace(2));
  if (!inside1 && !inside2) ThrowBadTopology();
  if (inside1 && inside2) return ZavHoxnull(), nullptr;
  return edge->GetFace(inside1 ? 2 : 1);
}
// Here the strict case is the reverse: both faces in the skin throw, and neither gives null.
ZavTopRfoFac* ZavTopRfoWir::GetInsideFace(const ZavTopRfoEdg* edge) const {
  if (!_Skin || !edge || edge->GetNbFaces() != 2) return ZavHoxnull(), nullptr;
  const bool inside1 = _Skin->ContainsFace(edge->GetFace(1)), inside2 = _Skin->ContainsFace(edge->GetFace(2));
  if (inside1 && inside2) ThrowBadTopology();
  if (!inside1 && !inside2) return ZavHoxnull(), nullptr;
  return edge->GetFace(inside1 ? 1 : 2);
}

// --- Order ------------------------------------------------------------------------------------------------------

void ZavTopRfoWir::ComputeOrder(bool& nonManifold, int level) {
  if (_NbEdg == 0) ThrowInvalidInput();
  // A wire ordered at level 1 is ordered again for level 0, but not for level 2. A non-manifold
  // wire never becomes _Ordered through this path, so it is walked again on each call.
  if (!_Ordered || level < _OrderingLevel) {
    ZavListPtrZavTopRfoEdg chain;
    _NonManifold = !Chain(chain);
    if (_NonManifold) {
      FollowSkinBorder();
    } else {
      _EdgList = chain;
      StartAtChange();
      _Ordered = true;
      _OrderingLevel = level;
    }
  }
  nonManifold = _NonManifold;
}

// Turns a throw from the ordering into failed. In that case nonManifold stays false, as
// ComputeOrder sets it at its very end.
void ZavTopRfoWir::ComputeOrderSafely(bool& failed, bool& nonManifold, int level) {
  nonManifold = false;
  failed = !HoxTkCompatCtx().Run([&] { ComputeOrder(nonManifold, level); });
}

// Walks from the end of edge 1, finding the current vertex among the starts and ends and leaving
// by the other end of that edge. For edges 1-2, 3-2, 3-1 it goes from 2 to 3 to 1, where the start
// of edge 1 is found again, so the wire is closed. Returns false if the wire touches itself.
bool ZavTopRfoWir::Chain(ZavListPtrZavTopRfoEdg& chain) {
  // Ends that were walked over are cleared.
  std::vector<ZavTopRfoVtx*> starts, ends;
  for (const ZavTopRfoEdg* edge : _EdgList) starts.push_back(edge->GetStVertex()), ends.push_back(edge->GetEnVertex());
  const auto find = [](const std::vector<ZavTopRfoVtx*>& in, const ZavTopRfoVtx* vertex) {
    return static_cast<std::size_t>(std::find(in.begin(), in.end(), vertex) - in.begin());
  };
  const std::size_t none = starts.size();

  chain.Append(_EdgList[1]);
  ZavTopRfoVtx* current = std::exchange(ends[0], nullptr);
  for (int k = 1; k <= _NbEdg; ++k) {
    const std::size_t atStart = find(starts, current), atEnd = find(ends, current);
    // A vertex still listed on both sides has more than one way on.
    if (atStart != none && atEnd != none) return false;
    const bool found = atStart != none || atEnd != none;
    if (k == _NbEdg) {
      _Closed = found;
      return true;
    }
    // The walk ran out before all edges were used, so they do not form one chain.
    if (!found) ThrowBadTopology();
    const std::size_t next = std::min(atStart, atEnd);
    current = std::exchange(atStart != none ? ends[next] : starts[next], nullptr);
    // The far end was cleared by an earlier step, so the walk has come back to an edge it already
    // used.
    if (!current) return false;
    chain.Append(_EdgList[static_cast<int>(next) + 1]);
  }
  return true;
}

// Starts the wire where the kind of edge changes, so that on a closed wire a run of like edges is
// not cut in two. With kinds A A B B A the result is B B A A A; if all edges are alike nothing
// moves.
void ZavTopRfoWir::StartAtChange() {
  const auto isLike = [](const ZavTopRfoEdg* a, const ZavTopRfoEdg* b) {
    return a->IsFreeBorder() == b->IsFreeBorder() && a->HasSharpnessKind2() == b->HasSharpnessKind2() &&
           a->IsConvex() == b->IsConvex() && a->IsConcave() == b->IsConcave();
  };
  const auto change =
      std::find_if(_EdgList.begin(), _EdgList.end(), [&](ZavTopRfoEdg* edge) { return !isLike(edge, _EdgList[1]); });
  if (change != _EdgList.end()) std::rotate(_EdgList.begin(), change, _EdgList.end());
}

void ZavTopRfoWir::FollowSkinBorder() {
  if (!_Skin) return ZavHoxnull();
  ZavHashTable<ZavTopRfoEdg> walked(ZavListPtrZavTopRfoEdg{_EdgList[1]});
  ZavTopRfoEdg* edge = _EdgList[1];
  ZavTopRfoVtx* vertex = edge->GetEnVertex();
  for (int k = 2; k <= _NbEdg; ++k) {
    edge = _Skin->GetNextBorderEdge(edge, vertex);
    // Coming back to a walked edge before all are placed means that the border does not run
    // through the whole wire.
    if (!edge || !walked.Insert(edge)) ThrowBadTopology();
    vertex = edge->GetOtherVertex(vertex);
  }
  _EdgList = walked.GetList();
}

bool ZavTopRfoWir::IsClosed() const {
  // Tests whether the answer is known, not what it is; before a successful chaining the result is
  // false.
  if (!_Closed) return ZavHoxnull(), false;
  return *_Closed;
}

// --- Convexity --------------------------------------------------------------------------------------------------

void ZavTopRfoWir::ComputeGlobalConvexity() {
  if (_GlobalCvxy != Unset) return;
  int free = 0, smooth = 0, convex = 0, concave = 0, undecided = 0;
  for (const ZavTopRfoEdg* edge : _EdgList)
    ++(edge->IsFreeBorder()        ? free
       : edge->HasSharpnessKind2() ? smooth
       : edge->IsConvex()          ? convex
       : edge->IsConcave()         ? concave
                                   : undecided);
  const int all = _EdgList.Size();
  // The order of the tests matters: one undecided edge outweighs the rest, then come wires of a
  // single kind. One convex and two concave edges give Signed; two concave and a smooth one give
  // WithConcave; two convex and a smooth one give Mixed.
  _GlobalCvxy = undecided                 ? Undecided
                : free == all             ? Free
                : smooth == all           ? Smooth
                : convex == all           ? Convex
                : concave == all          ? Concave
                : convex + concave == all ? Signed
                : concave && convex       ? WithBoth
                : concave                 ? WithConcave
                                          : Mixed;
}

void ZavTopRfoWir::ComputeGlobalConvexityChecked() {
  // Requires that the wire has been chained; an open wire passes as well as a closed one.
  if (!_Closed) ThrowBadTopology();
  ComputeGlobalConvexity();
}

void ZavTopRfoWir::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTopRfoWir --------------"
      << "\n  _NbEdg      : " << _NbEdg;
  for (const ZavTopRfoEdg* edge : _EdgList) edge->PrintShort();
  // A wire whose closure is not known yet is printed as closed.
  out << "\n  _Ordered   : " << _Ordered << "\n  _Closed    : " << _Closed.value_or(true)
      << "\n  _GlobalCvxy  = " << _GlobalCvxy;
}
