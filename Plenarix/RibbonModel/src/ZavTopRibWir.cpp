/*
 * Holds the edges of one wire, puts them in walking order and sums up their convexity.
 * ComputeOrder chains the edges from end to end by their shared vertices; where the vertices leave
 * more than one way on, it follows the border of the skin instead, which SetSkin must have
 * supplied. Whether the wire is closed is known only after a successful chaining, and
 * ComputeGlobalConvexityChecked depends on that. Convexity and vertices are computed once and then
 * kept.
 */
#include "ZavTopRibWir.h"

#include <algorithm>

#include "HoxTkCompatCtx.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRibModel.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"

ZavTopRibWir::ZavTopRibWir(ZavRibContainer* container, const ZavListPtrZavTopRibEdg& edges)
    : ZavRibObj(container, Wire), _EdgList(edges), _NbEdg(edges.Size()) {
  if (edges.IsEmpty()) ZavHoxnull();
}

void ZavTopRibWir::SetSkin(ZavTopRibSki* skin) {
  if (!skin) return ZavHoxnull();
  if (_Skin) ThrowInvalidInput();
  _Skin = skin;
}
void ZavTopRibWir::SetTwin(ZavTopRibWir* twin) {
  if (!twin) return ZavHoxnull();
  // The link is set once and in one direction: the other wire needs its own call to point back.
  if (_Twin || twin == this) ThrowInvalidInput();
  _Twin = twin;
}
bool ZavTopRibWir::IsTwinOf(const ZavTopRibWir* other) const {
  if (!other) return ZavHoxnull(), false;
  return _Twin == other;
}

// --- Content ----------------------------------------------------------------------------------------------------

ZavTopRibEdg* ZavTopRibWir::GetEdge(int i) const {
  // Positions count from 1, as everywhere in these lists.
  if (i < 1 || i > _EdgList.Size()) ThrowBadTopology();
  return _EdgList[i];
}
bool ZavTopRibWir::HasSameEdges(const ZavListPtrZavTopRibEdg& edges) const {
  return edges.Size() == _NbEdg && _EdgList.IsSameSet(edges);
}
bool ZavTopRibWir::HasFace(const ZavTopRibFac* face) const {
  if (!face) return ZavHoxnull(), false;
  return std::any_of(_EdgList.begin(), _EdgList.end(), [&](const ZavTopRibEdg* edge) { return edge->HasFace(face); });
}

void ZavTopRibWir::ComputeVertices() {
  ZavHashTable<ZavTopRibVtx> vertices;
  for (const ZavTopRibEdg* edge : _EdgList) vertices.Insert(edge->GetStVertex()), vertices.Insert(edge->GetEnVertex());
  _Vertices = vertices.GetList();
}

// Looks at all faces around the vertices of the wire, so it also finds a face that touches the
// wire in a single point, which HasFace does not.
bool ZavTopRibWir::HasFaceAtVertex(const ZavTopRibFac* face) {
  if (!face) return ZavHoxnull(), false;
  if (_Vertices.IsEmpty()) ComputeVertices();
  return std::any_of(_Vertices.begin(), _Vertices.end(), [&](ZavTopRibVtx* vertex) {
    // HasFace of a vertex does not check for completeness; without this call it would miss faces
    // not yet collected.
    vertex->ComputeNeighbourhood();
    return vertex->HasFace(face);
  });
}

ZavTopRibFac* ZavTopRibWir::GetOutsideFace(const ZavTopRibEdg* edge) const {
  if (!_Skin || !edge) return ZavHoxnull(), nullptr;
  if (edge->GetNbFaces() != 2) return nullptr;
  // On the border of a skin exactly one of the two faces belongs to it. If that is face 1, the
  // outside one is face 2.
  const bool inside1 = _Skin->ContainsFace(edge->GetFace(1)), inside2 = _Skin->ContainsFace(edge->GetFace(2));
  if (!inside1 && !inside2) ThrowBadTopology();
  if (inside1 && inside2) return ZavHoxnull(), nullptr;
  return edge->GetFace(inside1 ? 2 : 1);
}
ZavTopRibFac* ZavTopRibWir::GetInsideFace(const ZavTopRibEdg* edge) const {
  if (!_Skin || !edge || edge->GetNbFaces() != 2) return ZavHoxnull(), nullptr;
  const bool inside1 = _Skin->ContainsFace(edge->GetFace(1)), inside2 = _Skin->ContainsFace(edge->GetFace(2));
  if (inside1 && inside2) ThrowBadTopology();
  if (!inside1 && !inside2) return ZavHoxnull(), nullptr;
  return edge->GetFace(inside1 ? 1 : 2);
}

// --- Order ------------------------------------------------------------------------------------------------------

void ZavTopRibWir::ComputeOrder(bool& nonManifold, int level) {
  if (_NbEdg == 0) ThrowInvalidInput();
  // A stored order serves equal and higher levels. Ordered at level 2, a call with 3 returns at
  // once, while a call with 1 orders again.
  if (!_Ordered || level < _OrderingLevel) {
    ZavListPtrZavTopRibEdg chain;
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

void ZavTopRibWir::ComputeOrderSafely(bool& failed, bool& nonManifold, int level) {
  // Set beforehand, since ComputeOrder writes it only in its last line and may not get that far.
  nonManifold = false;
  failed = !HoxTkCompatCtx().Run([&] { ComputeOrder(nonManifold, level); });
}

// Walks from the end of the first edge to whichever edge has the same vertex, then on from its
// other end. With edges A-B, C-B and C-A the walk reaches B, C and A; A is still the start of the
// first edge, so the wire is closed. Returns false when the vertices alone do not give a clear
// way.
bool ZavTopRibWir::Chain(ZavListPtrZavTopRibEdg& chain) {
  // Ends that were walked over are cleared.
  std::vector<ZavTopRibVtx*> starts, ends;
  for (const ZavTopRibEdg* edge : _EdgList) starts.push_back(edge->GetStVertex()), ends.push_back(edge->GetEnVertex());
  const auto find = [](const std::vector<ZavTopRibVtx*>& in, const ZavTopRibVtx* vertex) {
    return static_cast<std::size_t>(std::find(in.begin(), in.end(), vertex) - in.begin());
  };
  const std::size_t none = starts.size();

  chain.Append(_EdgList[1]);
  ZavTopRibVtx* current = std::exchange(ends[0], nullptr);
  for (int k = 1; k <= _NbEdg; ++k) {
    const std::size_t atStart = find(starts, current), atEnd = find(ends, current);
    // The vertex is the start of one edge and the end of another, both still to be matched, so
    // there are two ways on.
    if (atStart != none && atEnd != none) return false;
    const bool found = atStart != none || atEnd != none;
    // After the last edge nothing needs to follow: an open wire simply finds no match here,
    // whereas earlier a missing match means that the edges are not connected.
    if (k == _NbEdg) {
      _Closed = found;
      return true;
    }
    if (!found) ThrowBadTopology();
    // The side without a match holds the size of the list, which is larger than any index, so the
    // minimum is the match.
    const std::size_t next = std::min(atStart, atEnd);
    current = std::exchange(atStart != none ? ends[next] : starts[next], nullptr);
    // The far end was cleared before, so this edge has already been walked.
    if (!current) return false;
    chain.Append(_EdgList[static_cast<int>(next) + 1]);
  }
  return true;
}

// Moves the beginning to the first edge that differs in kind from edge 1. In a closed wire of
// smooth, convex, smooth this gives convex, smooth, smooth, so the smooth run is no longer split.
// If all are alike, nothing moves.
void ZavTopRibWir::StartAtChange() {
  const auto isLike = [](const ZavTopRibEdg* a, const ZavTopRibEdg* b) {
    return a->IsFreeBorder() == b->IsFreeBorder() && a->HasSharpnessKind2() == b->HasSharpnessKind2() &&
           a->IsConvex() == b->IsConvex() && a->IsConcave() == b->IsConcave();
  };
  const auto change =
      std::find_if(_EdgList.begin(), _EdgList.end(), [&](ZavTopRibEdg* edge) { return !isLike(edge, _EdgList[1]); });
  if (change != _EdgList.end()) std::rotate(_EdgList.begin(), change, _EdgList.end());
}

void ZavTopRibWir::FollowSkinBorder() {
  if (!_Skin) return ZavHoxnull();
  ZavHashTable<ZavTopRibEdg> walked(ZavListPtrZavTopRibEdg{_EdgList[1]});
  ZavTopRibEdg* edge = _EdgList[1];
  ZavTopRibVtx* vertex = edge->GetEnVertex();
  for (int k = 2; k <= _NbEdg; ++k) {
    edge = _Skin->GetNextBorderEdge(edge, vertex);
    // Meeting an edge again before _NbEdg edges are found means that the border does not run
    // through the whole wire.
    if (!edge || !walked.Insert(edge)) ThrowBadTopology();
    vertex = edge->GetOtherVertex(vertex);
  }
  _EdgList = walked.GetList();
}

bool ZavTopRibWir::IsClosed() const {
  // Tests whether the answer is known, not what it is.
  if (!_Closed) return ZavHoxnull(), false;
  return *_Closed;
}

// --- Convexity --------------------------------------------------------------------------------------------------

void ZavTopRibWir::ComputeGlobalConvexity() {
  if (_GlobalCvxy != Unset) return;
  int free = 0, smooth = 0, convex = 0, concave = 0, undecided = 0;
  // Each edge counts once, under the first kind that fits, so the convexity of free and smooth
  // edges is not looked at.
  for (const ZavTopRibEdg* edge : _EdgList)
    ++(edge->IsFreeBorder()        ? free
       : edge->HasSharpnessKind2() ? smooth
       : edge->IsConvex()          ? convex
       : edge->IsConcave()         ? concave
                                   : undecided);
  const int all = _EdgList.Size();
  // The order of the cases matters. Two convex and one concave edge of three give Signed; with a
  // smooth one added, 2 + 1 is less than 4 and the result is WithBoth. Convex edges among smooth
  // or free ones, without concave ones, end as Mixed. A single undecided edge outweighs everything
  // else.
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

void ZavTopRibWir::ComputeGlobalConvexityChecked() {
  // Demands only that the walk has settled whether the wire is closed; an open wire passes.
  if (!_Closed) ThrowBadTopology();
  ComputeGlobalConvexity();
}

void ZavTopRibWir::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  out << "\n\n---------------------- Dump ZavTop" << GetModel().name << "Wir --------------"
      << "\n  _NbEdg      : " << _NbEdg;
  for (const ZavTopRibEdg* edge : _EdgList) edge->PrintShort();
  out << "\n  _Ordered   : " << _Ordered << "\n  _Closed    : " << _Closed.value_or(true)
      << "\n  _GlobalCvxy  = " << _GlobalCvxy;
}
