/*
 * Turns a set of faces into one surface with border edges, wires along that border, an order of
 * the faces and links to the surfaces around it. BuildWires drives this: it checks that the faces
 * are connected, separates border from internal edges, makes a wire from each connected set of
 * border edges and, if no wire touches itself, orders the faces along one of them. While a wire is
 * being ordered it may call back for the next border edge. _InnerWires runs parallel to _Wires, so
 * the two must grow and be cleared together. Answers about inner and outer wires are worked out on
 * first request and kept.
 */
#include "ZavTopRfoSki.h"

#include <algorithm>
#include <map>

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRfoBFil.h"
#include "ZavRfoBone.h"
#include "ZavRfoCasc.h"
#include "ZavRfoContainer.h"
#include "ZavRfoFeature.h"
#include "ZavRfoLnkr.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoVtx.h"
#include "ZavTopRfoWir.h"

ZavTopRfoSki::ZavTopRfoSki(ZavRfoContainer* container, const ZavListPtrZavTopRfoFac& faces, int mode)
    : ZavRfoObj(container, Skin), _FacList(faces), _Mode(mode) {
  if (faces.IsEmpty()) ZavHoxnull();
  // Removing duplicates serves as a test: if the size changes, a face was passed twice and the
  // input is refused. CollectBorder relies on this, since a repeated face would make its own
  // border edges look shared.
  _FacList.RemoveDuplicates();
  if (_FacList.Size() != faces.Size() || (mode != Neighbour && mode != Apart)) ThrowInvalidInput();
}

bool ZavTopRfoSki::HasSameFaces(const ZavListPtrZavTopRfoFac& faces) const {
  return faces.Size() == _FacList.Size() && _FacList.IsSameSet(faces);
}
// The ribbon can be set once; a second call throws, even with the same ribbon.
void ZavTopRfoSki::SetRibbon(ZavRfoRibbon* ribbon) {
  if (!ribbon) return ZavHoxnull();
  if (_Ribbon) ThrowInvalidInput();
  _Ribbon = ribbon;
}
// Unlike the ribbon, the bundle can be replaced, but a caller must ask for that with force.
// CheckLinks passes it on as the skin's side of a link.
void ZavTopRfoSki::SetBundle(ZavRfoBFil* bundle, bool force) {
  if (!bundle) return ZavHoxnull();
  if (_BFil && !force) ThrowInvalidInput();
  _BFil = bundle;
}

// --- Wires ------------------------------------------------------------------------------------------------------

// Edges that one face of the skin has, and those that two have.
void ZavTopRfoSki::CollectBorder() {
  // The split is made once and then reused, so callers may ask for it freely.
  if (!_BorderEdges.IsEmpty() || !_InternalEdges.IsEmpty()) return;
  ZavHashTable<ZavTopRfoEdg> met, shared;
  for (const ZavTopRfoFac* face : _FacList) {
    ZavListPtrZavTopRfoEdg edges;
    face->GetEdges(edges, 0);
    // Insert fails for an edge that is already in the table, which means a second face has it.
    // With faces having edges {a, b, c} and {c, d, e}, c lands in shared, leaving a, b, d, e as
    // border and c as internal.
    for (ZavTopRfoEdg* edge : edges)
      if (!met.Insert(edge)) shared.Insert(edge);
  }
  _BorderEdges = met.GetList().Difference(shared.GetList());
  _InternalEdges = shared.GetList();
}

// Later calls return at once with the stored irregular flag. The skin must be in one piece and
// have a border: separate groups of faces, or a closed surface without border edges, throw.
void ZavTopRfoSki::BuildWires(bool& irregular) {
  irregular = _IrregularWires;
  if (!_Wires.IsEmpty()) return;
  ZavListPtrZavCell cells;
  for (const ZavTopRfoFac* face : _FacList) cells.Append(face->GetCell());
  if (ZavBody::ConnectedSets(cells).size() > 1) ThrowBadTopology();

  CollectBorder();
  cells.RemoveAll();
  for (const ZavTopRfoEdg* edge : _BorderEdges) cells.Append(edge->GetCell());
  const std::vector<std::vector<int>> sets = ZavBody::ConnectedSets(cells);
  if (sets.empty()) ThrowBadTopology();
  for (const std::vector<int>& set : sets) {
    ZavListPtrZavTopRfoEdg edges;
    // Places in a set count from 0 and the lists from 1, so the set {0, 2} takes border edges 1
    // and 3.
    for (const int place : set) edges.Append(_BorderEdges[place + 1]);
    AddWire(edges);
  }
  irregular = _IrregularWires;
  // OrderFaces throws on irregular wires, so the faces then keep the order they were given in.
  if (!irregular) OrderFaces();
}

// Creates or finds the wire according to mode and level, then takes it over. A wire belongs to one
// skin, so one that already has a skin is refused, which can happen when FindOrCreateWire gives
// back an existing wire.
void ZavTopRfoSki::AddWire(const ZavListPtrZavTopRfoEdg& edges) {
  ZavTopRfoWir* wire = _Mode == Apart                         ? GetContainer()->CreateWireApart(edges)
                       : Reaches(ZavRfoLevel_SupportWrappers) ? GetContainer()->CreateTwinWire(edges)
                                                              : GetContainer()->FindOrCreateWire(edges);
  if (!wire || wire->HasSkin()) ThrowBadTopology();
  // Must come before the ordering: a wire that touches itself is ordered by asking its skin for
  // the next border edge.
  wire->SetSkin(this);
  bool failed, nonManifold;
  wire->ComputeOrderSafely(failed, nonManifold, 0);
  if (failed) ThrowBadTopology();
  // A non-manifold wire is not marked open or closed by the ordering, and the checked convexity
  // throws without that mark.
  if (nonManifold)
    _IrregularWires = true;
  else
    wire->ComputeGlobalConvexityChecked();
  _Wires.Append(wire);
  // An empty entry means that IsInnerWire has not judged this wire yet.
  _InnerWires.emplace_back();
}

// Edges of the wire from one to another, away from the vertex at which both end.
static ZavListPtrZavTopRfoEdg FollowWire(const ZavTopRfoWir& wire, ZavTopRfoEdg* from, const ZavTopRfoEdg* to,
                                         const ZavTopRfoVtx* meeting) {
  // The table gives the collected edges and also stops the walk if it runs in a circle without
  // reaching the target. If from and to are the same edge, the result is that edge alone.
  ZavHashTable<ZavTopRfoEdg> followed(ZavListPtrZavTopRfoEdg{from});
  ZavTopRfoVtx* vertex = from->GetOtherVertex(meeting);
  for (const ZavTopRfoEdg* last = from; last != to;) {
    vertex->ComputeNeighbourhood();
    const ZavListPtrZavTopRfoEdg& around = vertex->GetEdges();
    const auto next = std::find_if(around.begin(), around.end(),
                                   [&](const ZavTopRfoEdg* edge) { return edge != last && wire.ContainsEdge(edge); });
    if (next == around.end() || !followed.Insert(*next)) wire.ThrowBadTopology();
    vertex = (*next)->GetOtherVertex(vertex);
    last = *next;
  }
  return followed.GetList();
}

// Replaces a single wire that passes twice through one vertex by two wires that each pass through
// it once. The two faces must meet at exactly one vertex, and the feature tells which of their
// edges there belong together.
void ZavTopRfoSki::SplitWire(const ZavTopRfoFac* face1, const ZavTopRfoFac* face2, const ZavRfoFeature* feature) {
  if (!face1 || !face2 || !feature) return ZavHoxnull();
  ZavListPtrZavTopRfoVtx common;
  if (_Wires.Size() != 1 || face1->GetCommonVertices(face2, common) != 1) ThrowInvalidInput();
  common[1]->ComputeNeighbourhood();
  struct Sides {
    ZavTopRfoEdg *near, *far;
  };
  const auto sidesOn = [&](const ZavTopRfoFac* face) -> Sides {
    ZavListPtrZavTopRfoEdg edges;
    common[1]->GetEdgesOnFace(face, edges);
    // At the shared vertex a face must have two edges, exactly one of them with a face of the
    // feature on its other side. That one is near, the other far; two alike would leave no way to
    // pair the edges.
    if (edges.Size() != 2) ThrowBadTopology();
    const bool isNear1 = feature->Contains(edges[1]->GetOtherFace(face));
    if (isNear1 == feature->Contains(edges[2]->GetOtherFace(face))) ThrowBadTopology();
    return isNear1 ? Sides{edges[1], edges[2]} : Sides{edges[2], edges[1]};
  };
  // Both walks need the old wire, so they come before _Wires is cleared. One runs from the near
  // edge of face1 to the near edge of face2, the other does the same for the far edges, and each
  // ends back at the shared vertex.
  const Sides from = sidesOn(face1), to = sidesOn(face2);
  const ZavListPtrZavTopRfoEdg near = FollowWire(*_Wires[1], from.near, to.near, common[1]),
                               far = FollowWire(*_Wires[1], from.far, to.far, common[1]);
  _Wires.RemoveAll();
  _InnerWires.clear();
  // This answer was counted on the old wire and has to be worked out again.
  _SeveralOuterWires.reset();
  _IrregularWires = false;
  AddWire(near), AddWire(far);
  if (_IrregularWires) ThrowBadTopology();
  // Each new wire is regular by itself, but with the flag set BuildWires goes on reporting the
  // skin as irregular and OrderFaces goes on refusing it.
  _IrregularWires = true;  // the skin still touches itself
}

ZavTopRfoWir* ZavTopRfoSki::GetWire(int i) const {
  if (i < 1 || i > _Wires.Size()) ThrowInvalidInput();
  return _Wires[i];
}

// The first edge decides for the whole wire: it is inner if that edge lies on a loop numbered
// above 1 in its face of the skin. The answer is kept in _InnerWires, whose index is one less than
// the place in _Wires.
bool ZavTopRfoSki::IsInnerWire(const ZavTopRfoWir* wire) {
  const int place = _Wires.Locate(wire);
  if (place == 0) ThrowInvalidInput();
  std::optional<bool>& inner = _InnerWires[place - 1];
  if (!inner) {
    const ZavTopRfoEdg* edge = wire->GetEdge(1);
    inner = GetFaceInSkin(edge)->GetLoopOfEdge(edge) > 1;
  }
  return *inner;
}

// Open wires do not count. Two closed wires on loop 1 of their faces give true; with one of them
// on loop 2 the count is 1 and the answer false. A count of 0 is noted as an anomaly and also
// gives false.
bool ZavTopRfoSki::HasSeveralOuterWires() {
  if (!_SeveralOuterWires) {
    const auto count = std::count_if(_Wires.begin(), _Wires.end(),
                                     [&](const ZavTopRfoWir* wire) { return !IsInnerWire(wire) && wire->IsClosed(); });
    if (count == 0) AddAnomaly();
    _SeveralOuterWires = count > 1;
  }
  return *_SeveralOuterWires;
}

// --- Faces and edges along them ---------------------------------------------------------------------------------

void ZavTopRfoSki::OrderFaces() {
  if (_IrregularWires) ThrowInvalidInput();
  if (_Wires.IsEmpty()) return ZavHoxnull();
  // Which wires are most likely to meet every face, and in a useful order.
  const auto rank = [&](ZavTopRfoWir* wire) {
    // Each edge yields one face of the skin, so a wire with 3 edges cannot meet 4 faces and goes
    // last.
    return wire->GetNbEdges() < GetNbFaces() ? 5
           : wire->IsClosed()                ? 0
           : wire->IsGloballyConcave()       ? 1
           : wire->IsGloballyConvex()        ? 2
           : wire->HasGlobalSign()           ? 3
                                             : 4;
  };
  // A copy is sorted, because reordering _Wires would break its match with _InnerWires.
  ZavListPtrZavTopRfoWir wires = _Wires;
  wires.QuickSort([&](ZavTopRfoWir* a, ZavTopRfoWir* b) { return rank(a) - rank(b); });
  for (auto wire = wires.begin(); wire != wires.end() && !_FacesOrdered; ++wire) {
    ZavHashTable<ZavTopRfoFac> met;
    for (const ZavTopRfoEdg* edge : (*wire)->GetEdges()) met.Insert(GetFaceInSkin(edge));
    // The order is taken from the first wire that meets all the faces, and a face met several
    // times appears once. If no wire does, _FacList stays as it was.
    if (met.Size() != GetNbFaces()) continue;
    _FacList = met.GetList();
    _FacesOrdered = true;
  }
}

// A border edge has one face in the skin, so the answer is unique. For an internal edge it is the
// first of its two faces, and an edge foreign to the skin throws.
ZavTopRfoFac* ZavTopRfoSki::GetFaceInSkin(const ZavTopRfoEdg* edge) const {
  if (!edge) return ZavHoxnull(), nullptr;
  for (int i = 1; i <= edge->GetNbFaces(); ++i)
    if (ContainsFace(edge->GetFace(i))) return edge->GetFace(i);
  ThrowBadTopology();
}

ZavTopRfoEdg* ZavTopRfoSki::GetNextBorderEdge(const ZavTopRfoEdg* edge, ZavTopRfoVtx* vertex, bool* ambiguous) {
  if (ambiguous) *ambiguous = false;
  if (!edge || !vertex) return ZavHoxnull(), nullptr;
  CollectBorder();
  vertex->ComputeNeighbourhood();
  ZavListPtrZavTopRfoEdg candidates;
  for (ZavTopRfoEdg* other : vertex->GetEdges())
    if (other != edge && _BorderEdges.Contains(other)) candidates.Append(other);
  // With four border edges at the vertex, three candidates remain and the one on the same face as
  // the given edge is taken. No candidate at all also sets ambiguous, and then throws.
  if (candidates.Size() == 1) return candidates[1];
  // The border touches itself here; it goes on around the same face.
  if (ambiguous) *ambiguous = true;
  const ZavTopRfoFac* face = GetFaceInSkin(edge);
  ZavListPtrZavTopRfoEdg onFace;
  for (ZavTopRfoEdg* other : candidates)
    if (GetFaceInSkin(other) == face) onFace.Append(other);
  if (onFace.Size() != 1) ThrowBadTopology();
  return onFace[1];
}

// Takes the face on the far side of each edge, once per face. An edge whose only face is in the
// skin adds nothing, and an edge with both faces in the skin throws, as it is no border.
void ZavTopRfoSki::GetNeighbourFacesAlong(const ZavTopRfoWir* wire, ZavListPtrZavTopRfoFac& faces) const {
  if (!wire) return ZavHoxnull();
  ZavHashTable<ZavTopRfoFac> found;
  for (const ZavTopRfoEdg* edge : wire->GetEdges()) {
    const bool inside1 = ContainsFace(edge->GetFace(1));
    ZavTopRfoFac* face = inside1 && edge->GetNbFaces() < 2 ? nullptr : edge->GetFace(inside1 ? 2 : 1);
    if (face && inside1 && ContainsFace(face)) ThrowInvalidInput();
    if (face)
      found.Insert(face);
    else
      ZavHoxnull();
  }
  faces = found.GetList();
}

// The wires must have been built. An edge counts if one of its two faces is in this skin and the
// other in the second one, whichever way round.
bool ZavTopRfoSki::GetCommonEdges(const ZavTopRfoSki* other, ZavListPtrZavTopRfoEdg& edges) const {
  if (!other) return ZavHoxnull(), false;
  if (_Wires.IsEmpty()) ThrowInvalidInput();
  edges.RemoveAll();
  for (const ZavTopRfoWir* wire : _Wires)
    for (ZavTopRfoEdg* edge : wire->GetEdges()) {
      if (edge->GetNbFaces() != 2) continue;
      const ZavTopRfoFac *face1 = edge->GetFace(1), *face2 = edge->GetFace(2);
      if ((ContainsFace(face1) && other->ContainsFace(face2)) || (ContainsFace(face2) && other->ContainsFace(face1)))
        edges.Append(edge);
    }
  return !edges.IsEmpty();
}

void ZavTopRfoSki::GetEndFacesList(ZavListPtrZavTopRfoFac& ends, ZavListPtrZavTopRfoFac* interior) const {
  ends.RemoveAll();
  if (interior) interior->RemoveAll();
  for (ZavTopRfoFac* face : _FacList) {
    ZavListPtrZavTopRfoFac neighbours;
    face->GetNeighbourFaces(neighbours, 1);
    // In a strip of three faces the outer two have one neighbour in the skin and are ends, while
    // the middle one has two. A lone face is an end; a ring of four has none.
    if (neighbours.Intersection(_FacList).Size() < 2)
      ends.Append(face);
    else if (interior)
      interior->Append(face);
  }
}

// Missing ends come back as null: both for a ring, the second for a lone face. With more than two
// ends the first two are still returned.
void ZavTopRfoSki::GetEndFaces(ZavTopRfoFac*& first, ZavTopRfoFac*& second, ZavListPtrZavTopRfoFac* interior) const {
  ZavListPtrZavTopRfoFac ends;
  GetEndFacesList(ends, interior);
  first = ends.Size() > 0 ? ends[1] : nullptr;
  second = ends.Size() > 1 ? ends[2] : nullptr;
  if (ends.Size() > 2) ZavHoxnull();
}

void ZavTopRfoSki::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput::GetOut() << "\n\n---------------------- Dump ZavTopRfoSki --------------"
                         << "\n  NbFac      : " << _FacList.Size();
  for (const ZavTopRfoFac* face : _FacList) face->PrintShort();
}

// --- Edges between a skin and its neighbours, for those who judge which ribbon goes first -----------------------

namespace {
bool IsAny(const ZavTopRfoEdg&) {
  return true;
}
bool IsConvex(const ZavTopRfoEdg& edge) {
  return edge.IsConvex();
}
bool IsSharp(const ZavTopRfoEdg& edge) {
  return !edge.HasSharpnessKind2();
}
// IsSharp is the exact opposite, so an edge passes one of the two tests and never both.
bool IsSmooth(const ZavTopRfoEdg& edge) {
  return edge.HasSharpnessKind2();
}
}  // namespace

// Walks the wire and calls the judge's link method for edges that pass the filter and have a
// bone's ribbon across them. The skin's bundle goes first and the neighbour's second, and what the
// link returns is not used.
template <class Judge>
void ZavTopRfoSki::CheckLinks(const ZavTopRfoWir* wire, Judge* judge,
                              bool (Judge::*link)(ZavRfoBFil*, ZavRfoBFil*, ZavTopRfoEdg*),
                              bool (*concerns)(const ZavTopRfoEdg&)) {
  if (!wire || !judge) return ZavHoxnull();
  for (ZavTopRfoEdg* edge : wire->GetEdges()) {
    // Free borders are dropped before the face on the other side is asked for.
    if (edge->IsFreeBorder() || !concerns(*edge)) continue;
    const ZavTopRfoFac* across = edge->GetOtherFace(GetFaceInSkin(edge));
    if (ContainsFace(across)) ThrowInvalidInput();
    const ZavRfoBone* bone = across->GetRibbon() ? across->GetRibbon()->CastToBone() : nullptr;
    if (bone) (judge->*link)(_BFil, bone->GetBundle(), edge);
  }
}

void ZavTopRfoSki::CheckCascLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetCasc(), &ZavRfoCasc::CheckEdge, IsConvex);
}
void ZavTopRfoSki::CheckNtchLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkNtch, IsSharp);
}
void ZavTopRfoSki::CheckPplnLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkPpln, IsSharp);
}
void ZavTopRfoSki::CheckRSCOLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkRSCO, IsSharp);
}
void ZavTopRfoSki::CheckSRadLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkSRad, IsSharp);
}
void ZavTopRfoSki::CheckStepLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkStep, IsSmooth);
}
// The one check without a filter on the kind of edge; free borders are still skipped.
void ZavTopRfoSki::CheckTrtgLinks(const ZavTopRfoWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRfoLnkr::LinkTrtg, IsAny);
}
