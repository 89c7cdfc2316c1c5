/*
 * Treats a connected set of faces as one skin, finds its border and divides it into ordered wires.
 * The faces must have their edges built beforehand; BuildWires then checks that they hang
 * together, CollectBorder separates border from internal edges, AddWire makes a wire of each
 * connected set, and OrderFaces may rearrange the faces along one of them. Queries about
 * neighbours, common edges and links walk these wires and look at the face across each edge. A
 * wire that is not manifold marks the skin as irregular, and SplitWire can replace a single such
 * wire by two.
 */
#include "ZavTopRibSki.h"

#include <algorithm>
#include <map>

#include "ZavBody.h"
#include "ZavHashTable.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavRibContainer.h"
#include "ZavRibLnkr.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRibWir.h"

ZavTopRibSki::ZavTopRibSki(ZavRibContainer* container, const ZavListPtrZavTopRibFac& faces, int mode)
    : ZavRibObj(container, Skin), _FacList(faces), _Mode(mode) {
  if (faces.IsEmpty()) ZavHoxnull();
  // Duplicates are taken out just to compare the sizes: a face listed twice throws and is not
  // quietly dropped.
  _FacList.RemoveDuplicates();
  if (_FacList.Size() != faces.Size() || (mode != Neighbour && mode != Apart)) ThrowInvalidInput();
}

bool ZavTopRibSki::HasSameFaces(const ZavListPtrZavTopRibFac& faces) const {
  return faces.Size() == _FacList.Size() && _FacList.IsSameSet(faces);
}
void ZavTopRibSki::SetRibbon(ZavRibRibbon* ribbon) {
  if (!ribbon) return ZavHoxnull();
  if (_Ribbon) ThrowInvalidInput();
  _Ribbon = ribbon;
}
void ZavTopRibSki::SetBundle(ZavRibBFil* bundle, bool force) {
  if (!bundle) return ZavHoxnull();
  // Without `force` a second bundle throws, even if it is the one already set.
  if (_BFil && !force) ThrowInvalidInput();
  _BFil = bundle;
}

// --- Wires ------------------------------------------------------------------------------------------------------

// Edges that one face of the skin has, and those that two have.
void ZavTopRibSki::CollectBorder() {
  if (!_BorderEdges.IsEmpty() || !_InternalEdges.IsEmpty()) return;
  // The second meeting of an edge fails to insert into `met` and moves it to `shared`. Two
  // four-sided faces with one common edge give 7 edges met and 1 shared, so 6 on the border.
  ZavHashTable<ZavTopRibEdg> met, shared;
  for (const ZavTopRibFac* face : _FacList) {
    ZavListPtrZavTopRibEdg edges;
    face->GetEdges(edges, 0);
    for (ZavTopRibEdg* edge : edges)
      if (!met.Insert(edge)) shared.Insert(edge);
  }
  _BorderEdges = met.GetList().Difference(shared.GetList());
  _InternalEdges = shared.GetList();
}

void ZavTopRibSki::BuildWires(bool& irregular) {
  irregular = _IrregularWires;
  // Once there are wires, a further call does no more than report the flag.
  if (!_Wires.IsEmpty()) return;
  ZavListPtrZavCell cells;
  for (const ZavTopRibFac* face : _FacList) cells.Append(face->GetCell());
  // The faces must form one connected piece, which is checked before any wire is created.
  if (ZavBody::ConnectedSets(cells).size() > 1) ThrowBadTopology();

  CollectBorder();
  cells.RemoveAll();
  for (const ZavTopRibEdg* edge : _BorderEdges) cells.Append(edge->GetCell());
  const std::vector<std::vector<int>> sets = ZavBody::ConnectedSets(cells);
  if (sets.empty()) ThrowBadTopology();
  for (const std::vector<int>& set : sets) {
    ZavListPtrZavTopRibEdg edges;
    // ConnectedSets counts places from 0, while the lists here count from 1.
    for (const int place : set) edges.Append(_BorderEdges[place + 1]);
    AddWire(edges);
  }
  irregular = _IrregularWires;
  // OrderFaces throws on an irregular skin, so the faces keep the order in which they were given.
  if (!irregular) OrderFaces();
}

void ZavTopRibSki::AddWire(const ZavListPtrZavTopRibEdg& edges) {
  // Below the SupportWrappers level a wire that exists already may be found again, hence the check
  // for a skin: a wire serves one skin only.
  ZavTopRibWir* wire = _Mode == Apart                         ? GetContainer()->CreateWireApart(edges)
                       : Reaches(ZavRfoLevel_SupportWrappers) ? GetContainer()->CreateTwinWire(edges)
                                                              : GetContainer()->FindOrCreateWire(edges);
  if (!wire || wire->HasSkin()) ThrowBadTopology();
  wire->SetSkin(this);
  bool failed, nonManifold;
  wire->ComputeOrderSafely(failed, nonManifold, 0);
  if (failed) ThrowBadTopology();
  // A wire that is not manifold does not stop the build; it marks the whole skin and goes without
  // its global convexity.
  if (nonManifold)
    _IrregularWires = true;
  else
    wire->ComputeGlobalConvexityChecked();
  _Wires.Append(wire);
  // Grows in step with _Wires, because IsInnerWire looks up its stored answer by the place of the
  // wire.
  _InnerWires.emplace_back();
}

// Edges of the wire from one to another, away from the vertex at which both end.
static ZavListPtrZavTopRibEdg FollowWire(const ZavTopRibWir& wire, ZavTopRibEdg* from, const ZavTopRibEdg* to,
                                         const ZavTopRibVtx* meeting) {
  // The first edge is entered in advance, so a walk that comes round again without reaching `to`
  // fails to insert an edge and throws where it would otherwise go on for ever.
  ZavHashTable<ZavTopRibEdg> followed(ZavListPtrZavTopRibEdg{from});
  ZavTopRibVtx* vertex = from->GetOtherVertex(meeting);
  for (const ZavTopRibEdg* last = from; last != to;) {
    vertex->ComputeNeighbourhood();
    const ZavListPtrZavTopRibEdg& around = vertex->GetEdges();
    const auto next = std::find_if(around.begin(), around.end(),
                                   [&](const ZavTopRibEdg* edge) { return edge != last && wire.ContainsEdge(edge); });
    if (next == around.end() || !followed.Insert(*next)) wire.ThrowBadTopology();
    vertex = (*next)->GetOtherVertex(vertex);
    last = *next;
  }
  return followed.GetList();
}

// Serves a skin whose single wire passes twice through one vertex, the only one that the two faces
// share. At that vertex each face has two edges, one next to the feature (near) and one not (far).
// Following the wire from near to near and from far to far gives the two new wires.
void ZavTopRibSki::SplitWire(const ZavTopRibFac* face1, const ZavTopRibFac* face2, const ZavRibFeature* feature) {
  if (!face1 || !face2 || !feature) return ZavHoxnull();
  ZavListPtrZavTopRibVtx common;
  if (_Wires.Size() != 1 || face1->GetCommonVertices(face2, common) != 1) ThrowInvalidInput();
  common[1]->ComputeNeighbourhood();
  struct Sides {
    ZavTopRibEdg *near, *far;
  };
  const auto sidesOn = [&](const ZavTopRibFac* face) -> Sides {
    ZavListPtrZavTopRibEdg edges;
    common[1]->GetEdgesOnFace(face, edges);
    if (edges.Size() != 2) ThrowBadTopology();
    const bool isNear1 = feature->Contains(edges[1]->GetOtherFace(face));
    // Exactly one of the two edges must lie next to the feature; with both or neither, near and
    // far could not be told apart.
    if (isNear1 == feature->Contains(edges[2]->GetOtherFace(face))) ThrowBadTopology();
    return isNear1 ? Sides{edges[1], edges[2]} : Sides{edges[2], edges[1]};
  };
  const Sides from = sidesOn(face1), to = sidesOn(face2);
  const ZavListPtrZavTopRibEdg near = FollowWire(*_Wires[1], from.near, to.near, common[1]),
                               far = FollowWire(*_Wires[1], from.far, to.far, common[1]);
  // What was derived from the old wire goes with it. The flag is cleared so that AddWire can show
  // whether the new pair is regular.
  _Wires.RemoveAll();
  _InnerWires.clear();
  _SeveralOuterWires.reset();
  _IrregularWires = false;
  AddWire(near), AddWire(far);
  if (_IrregularWires) ThrowBadTopology();
  _IrregularWires = true;  // the skin still touches itself
}

ZavTopRibWir* ZavTopRibSki::GetWire(int i) const {
  if (i < 1 || i > _Wires.Size()) ThrowInvalidInput();
  return _Wires[i];
}

bool ZavTopRibSki::IsInnerWire(const ZavTopRibWir* wire) {
  const int place = _Wires.Locate(wire);
  if (place == 0) ThrowInvalidInput();
  std::optional<bool>& inner = _InnerWires[place - 1];
  if (!inner) {
    const ZavTopRibEdg* edge = wire->GetEdge(1);
    // The first edge speaks for the whole wire, and loop 1 of its face is taken as the outer one.
    inner = GetFaceInSkin(edge)->GetLoopOfEdge(edge) > 1;
  }
  return *inner;
}

bool ZavTopRibSki::HasSeveralOuterWires() {
  if (!_SeveralOuterWires) {
    // Open wires are not counted. If no closed outer wire is found, an anomaly is noted and the
    // answer is false; it is kept until SplitWire resets it.
    const auto count = std::count_if(_Wires.begin(), _Wires.end(),
                                     [&](const ZavTopRibWir* wire) { return !IsInnerWire(wire) && wire->IsClosed(); });
    if (count == 0) AddAnomaly();
    _SeveralOuterWires = count > 1;
  }
  return *_SeveralOuterWires;
}

// --- Faces and edges along them ---------------------------------------------------------------------------------

void ZavTopRibSki::OrderFaces() {
  if (_IrregularWires) ThrowInvalidInput();
  if (_Wires.IsEmpty()) return ZavHoxnull();
  // Which wires are most likely to meet every face, and in a useful order.
  const auto rank = [&](ZavTopRibWir* wire) {
    // A wire with fewer edges than there are faces cannot meet them all, so it goes last even when
    // closed: with 5 faces, a wire of 4 edges gets 5.
    return wire->GetNbEdges() < GetNbFaces() ? 5
           : wire->IsClosed()                ? 0
           : wire->IsGloballyConcave()       ? 1
           : wire->IsGloballyConvex()        ? 2
           : wire->HasGlobalSign()           ? 3
                                             : 4;
  };
  ZavListPtrZavTopRibWir wires = _Wires;
  wires.QuickSort([&](ZavTopRibWir* a, ZavTopRibWir* b) { return rank(a) - rank(b); });
  for (auto wire = wires.begin(); wire != wires.end() && !_FacesOrdered; ++wire) {
    ZavHashTable<ZavTopRibFac> met;
    for (const ZavTopRibEdg* edge : (*wire)->GetEdges()) met.Insert(GetFaceInSkin(edge));
    // The first wire that meets all the faces sets the order. If none does, the list stays as it
    // was and _FacesOrdered is not set.
    if (met.Size() != GetNbFaces()) continue;
    _FacList = met.GetList();
    _FacesOrdered = true;
  }
}

// On a border edge just one face belongs to the skin, so the answer is clear; on an internal edge
// the first of the two is given. An edge with neither face in the skin throws.
ZavTopRibFac* ZavTopRibSki::GetFaceInSkin(const ZavTopRibEdg* edge) const {
  if (!edge) return ZavHoxnull(), nullptr;
  for (int i = 1; i <= edge->GetNbFaces(); ++i)
    if (ContainsFace(edge->GetFace(i))) return edge->GetFace(i);
  ThrowBadTopology();
}

ZavTopRibEdg* ZavTopRibSki::GetNextBorderEdge(const ZavTopRibEdg* edge, ZavTopRibVtx* vertex, bool* ambiguous) {
  if (ambiguous) *ambiguous = false;
  if (!edge || !vertex) return ZavHoxnull(), nullptr;
  CollectBorder();
  vertex->ComputeNeighbourhood();
  ZavListPtrZavTopRibEdg candidates;
  for (ZavTopRibEdg* other : vertex->GetEdges())
    if (other != edge && _BorderEdges.Contains(other)) candidates.Append(other);
  if (candidates.Size() == 1) return candidates[1];
  // The border touches itself here; it goes on around the same face.
  if (ambiguous) *ambiguous = true;
  const ZavTopRibFac* face = GetFaceInSkin(edge);
  ZavListPtrZavTopRibEdg onFace;
  for (ZavTopRibEdg* other : candidates)
    if (GetFaceInSkin(other) == face) onFace.Append(other);
  // Where four border edges meet, three candidates remain and one of them must share the face of
  // `edge`. No candidate at all also ends here.
  if (onFace.Size() != 1) ThrowBadTopology();
  return onFace[1];
}

void ZavTopRibSki::GetNeighbourFacesAlong(const ZavTopRibWir* wire, ZavListPtrZavTopRibFac& faces) const {
  if (!wire) return ZavHoxnull();
  ZavHashTable<ZavTopRibFac> found;
  for (const ZavTopRibEdg* edge : wire->GetEdges()) {
    const bool inside1 = ContainsFace(edge->GetFace(1));
    // Takes the face on the far side from the skin. A free border has none and adds nothing to the
    // list.
    ZavTopRibFac* face = inside1 && edge->GetNbFaces() < 2 ? nullptr : edge->GetFace(inside1 ? 2 : 1);
    // An edge with the skin on both sides is internal and has no place in a border wire.
    if (face && inside1 && ContainsFace(face)) ThrowInvalidInput();
    if (face)
      found.Insert(face);
    else
      ZavHoxnull();
  }
  faces = found.GetList();
}

bool ZavTopRibSki::GetCommonEdges(const ZavTopRibSki* other, ZavListPtrZavTopRibEdg& edges) const {
  if (!other) return ZavHoxnull(), false;
  // This skin needs its wires, while the other is asked only for its faces.
  if (_Wires.IsEmpty()) ThrowInvalidInput();
  edges.RemoveAll();
  for (const ZavTopRibWir* wire : _Wires)
    for (ZavTopRibEdg* edge : wire->GetEdges()) {
      if (edge->GetNbFaces() != 2) continue;
      const ZavTopRibFac *face1 = edge->GetFace(1), *face2 = edge->GetFace(2);
      // Face 1 of an edge may lie in either skin, so both ways round are tried.
      if ((ContainsFace(face1) && other->ContainsFace(face2)) || (ContainsFace(face2) && other->ContainsFace(face1)))
        edges.Append(edge);
    }
  return !edges.IsEmpty();
}

void ZavTopRibSki::GetEndFacesList(ZavListPtrZavTopRibFac& ends, ZavListPtrZavTopRibFac* interior) const {
  ends.RemoveAll();
  if (interior) interior->RemoveAll();
  for (ZavTopRibFac* face : _FacList) {
    ZavListPtrZavTopRibFac neighbours;
    face->GetNeighbourFaces(neighbours, 1);
    // An end has fewer than two neighbours within the skin along its first loop. In a strip of
    // four faces the first and last are ends and the middle two interior; a ring of four has no
    // ends.
    if (neighbours.Intersection(_FacList).Size() < 2)
      ends.Append(face);
    else if (interior)
      interior->Append(face);
  }
}

void ZavTopRibSki::GetEndFaces(ZavTopRibFac*& first, ZavTopRibFac*& second, ZavListPtrZavTopRibFac* interior) const {
  ZavListPtrZavTopRibFac ends;
  GetEndFacesList(ends, interior);
  // A skin with one end leaves `second` null and a ring leaves both null. When a branching skin
  // has more than two ends, the first two are given.
  first = ends.Size() > 0 ? ends[1] : nullptr;
  second = ends.Size() > 1 ? ends[2] : nullptr;
  if (ends.Size() > 2) ZavHoxnull();
}

void ZavTopRibSki::Dump() {
  _DumpLevel = GetDumpLevel();
  if (_DumpLevel == 0) return;
  ZavHoxOutput::GetOut() << "\n\n---------------------- Dump ZavTop" << GetModel().name << "Ski --------------"
                         << "\n  NbFac      : " << _FacList.Size();
  // Each face prints according to the level stored by its own Dump, not the one set here.
  for (const ZavTopRibFac* face : _FacList) face->PrintShort();
}

// --- Edges between a skin and its neighbours, for those who judge which ribbon goes first -----------------------

namespace {
bool IsAny(const ZavTopRibEdg&) {
  return true;
}
bool IsConvex(const ZavTopRibEdg& edge) {
  return edge.IsConvex();
}
bool IsSharp(const ZavTopRibEdg& edge) {
  return !edge.HasSharpnessKind2();
}
bool IsSmooth(const ZavTopRibEdg& edge) {
  return edge.HasSharpnessKind2();
}
}  // namespace

// Hands the edges of a wire that lead to a bone to one method of the judge, with the bundle of
// this skin first and that of the bone second. The bundles are passed on as they are, null
// included.
template <class Judge>
void ZavTopRibSki::CheckLinks(const ZavTopRibWir* wire, Judge* judge,
                              bool (Judge::*link)(ZavRibBFil*, ZavRibBFil*, ZavTopRibEdg*),
                              bool (*concerns)(const ZavTopRibEdg&)) {
  if (!wire || !judge) return ZavHoxnull();
  for (ZavTopRibEdg* edge : wire->GetEdges()) {
    // Free borders are dropped before the filter is asked, because IsSmooth would accept them and
    // there is no face across to look at.
    if (edge->IsFreeBorder() || !concerns(*edge)) continue;
    const ZavTopRibFac* across = edge->GetOtherFace(GetFaceInSkin(edge));
    if (ContainsFace(across)) ThrowInvalidInput();
    const ZavRibBone* bone = across->GetRibbon() ? across->GetRibbon()->CastToBone() : nullptr;
    if (bone) (judge->*link)(_BFil, bone->GetBundle(), edge);
  }
}

void ZavTopRibSki::CheckCascLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetCascades(), &ZavRibCascades::CheckEdge, IsConvex);
}
void ZavTopRibSki::CheckNtchLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkNtch, IsSharp);
}
void ZavTopRibSki::CheckPplnLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkPpln, IsSharp);
}
void ZavTopRibSki::CheckRSCOLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkRSCO, IsSharp);
}
void ZavTopRibSki::CheckSRadLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkSRad, IsSharp);
}
// Looks at smooth edges, where the Ntch, Ppln, RSCO and SRad checks take the sharp ones and Trtg
// takes both.
void ZavTopRibSki::CheckStepLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkStep, IsSmooth);
}
void ZavTopRibSki::CheckTrtgLinks(const ZavTopRibWir* wire) {
  CheckLinks(wire, GetContainer()->GetLnkr(), &ZavRibLnkr::LinkTrtg, IsAny);
}
