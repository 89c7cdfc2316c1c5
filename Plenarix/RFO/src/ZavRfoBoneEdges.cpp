// What lies across the edges of a ribbon's faces.
#include <algorithm>
#include <utility>

#include "ZavCell.h"
#include "ZavHashTable.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRfoBone.h"
#include "ZavRfoJoin.h"
#include "ZavTopRfoEdg.h"
#include "ZavTopRfoFac.h"
#include "ZavTopRfoSki.h"
#include "ZavTopRfoVtx.h"
#include "ZavTopRfoWir.h"

namespace {

// Pi is 180 degrees, so pi / 360 is half a degree in radians, the tolerance where a caller names
// none.
constexpr double HalfDegree = ZavMathPI / 360;

// Two planes with parallel normals, whatever their sides.
bool AreParallelPlanes(ZavTopRfoFac* a, ZavTopRfoFac* b, double angle = HalfDegree) {
  return a->IsPlane() && b->IsPlane() && a->GetPlaneNormal().IsParallel(b->GetPlaneNormal(), angle);
}

// Where an edge meets the next one. Two arcs of one circle meet twice; the end of the first one counts.
ZavTopRfoVtx* VertexBetween(const ZavTopRfoEdg* edge, const ZavTopRfoEdg* next) {
  const auto ends = [&](const ZavTopRfoVtx* vertex) {
    return next->GetStVertex() == vertex || next->GetEnVertex() == vertex;
  };
  // The order of the arguments matters when both ends are shared. With edge running from V1 to V2
  // and next from V2 back to V1 the answer is V2; with the two swapped it is V1.
  return ends(edge->GetStVertex()) && ends(edge->GetEnVertex()) ? edge->GetEnVertex() : edge->GetCommonVertex(next);
}

double AngleBetween(const ZavTopRfoEdg* edge, const ZavTopRfoEdg* next) {
  const ZavTopRfoVtx* vertex = VertexBetween(edge, next);
  return vertex ? edge->GetTangent(vertex).GetAngleTo(next->GetTangent(vertex)) : 0;
}

}  // namespace

void ZavRfoBone::RequireSkin() const {
  RequireInitialised();
  if (!GetSkin()) ZavHoxnull(), ThrowInvalidInput();
}

// An edge holds one label per face. Writing just those on faces of this ribbon leaves untouched
// what a neighbouring ribbon has recorded for the same edge.
void ZavRfoBone::LabelOnOwnFaces(ZavTopRfoEdg* edge, int label) const {
  for (int i = 1; i <= edge->GetNbFaces(); ++i)
    if (ContainsFace(edge->GetFace(i))) edge->SetFaceLabel(edge->GetFace(i), label);
}

// The order of the steps matters because later ones read what earlier ones leave:
// CountSupportSides looks for Support labels, MarkFlatKeepEdges for that count and for Internal,
// MarkEndEdges throws unless the ring cap and flat keep flags are decided, and LabelChains judges
// the rest by its labelled neighbours. Results for the whole ribbon, such as the support edges,
// stay in fields and are not computed again once found.
void ZavRfoBone::ClassifyFaceEdges(ZavTopRfoFac* face) {
  if (!face) return ZavHoxnull();
  if (!GetRfoFacs().Contains(face)) ThrowInvalidInput();
  if (!_ClassifiedFaces.AppendIfAbsent(face)) return;
  ComputeInternalEdges();
  ComputeSupportEdges();
  ComputeRingCapEdges();
  LabelInnerLoops(face);
  CollectJointFaces();
  CountSupportSides(face);
  const bool isTyped = Reaches(ZavHoxVersionLevel_RibFilOrder_GlbTyp);
  if (isTyped) MarkFlatKeepWire();
  if (!isTyped || Reaches(ZavHoxVersionLevel_RibFilOrder_FlatKeepEdges)) MarkFlatKeepEdges(face);
  if (isTyped) MarkEndEdges();
  LabelChains(face);
}

// --- What the ribbon has as a whole -----------------------------------------------------------------------------

void ZavRfoBone::ComputeInternalEdges() {
  if (!_InternalEdges.IsEmpty() || GetRfoFacs().Size() == 1) return;
  // The first face that lists an edge puts it into met; for the second one Insert fails, and that
  // makes the edge internal. With E shared by F1 and F2, F1 inserts E and F2 appends it to
  // _InternalEdges.
  ZavHashTable<ZavTopRfoEdg> met;
  for (const ZavTopRfoFac* face : GetRfoFacs()) {
    ZavListPtrZavTopRfoEdg edges;
    face->GetEdges(edges, 1);
    for (ZavTopRfoEdg* edge : edges)
      if (!met.Insert(edge)) _InternalEdges.Append(edge);
  }
  for (ZavTopRfoEdg* edge : _InternalEdges) LabelOnBothFaces(edge, Internal);
}

void ZavRfoBone::LabelInnerLoops(const ZavTopRfoFac* face) {
  if (!_InnerLoopEdges.IsEmpty()) return;
  for (int loop = 2; loop <= face->GetNbLoops(); ++loop) {
    ZavListPtrZavTopRfoEdg edges;
    face->GetEdges(edges, loop);
    _InnerLoopEdges.Append(edges);
  }
  for (ZavTopRfoEdg* edge : _InnerLoopEdges) LabelOnBothFaces(edge, InnerLoop);
}

void ZavRfoBone::LabelOnBothFaces(ZavTopRfoEdg* edge, int label) const {
  if (!edge->IsComplete() || edge->GetNbFaces() != 2) ThrowBadTopology();
  edge->SetFaceLabel(edge->GetFace(1), label);
  edge->SetFaceLabel(edge->GetFace(2), label);
}

// Sorts the border edges of the skin by the face on their outer side: an edge counts for the side
// whose support list holds that face.
void ZavRfoBone::ComputeSupportEdges() {
  if (!_Sides[0].edges.IsEmpty() || !_Sides[1].edges.IsEmpty()) return;
  RequireSkin();
  if (GetSkin()->GetNbWires() == 0) ThrowInvalidInput();
  for (int i = 1; i <= GetSkin()->GetNbWires(); ++i)
    for (ZavTopRfoEdg* edge : GetSkin()->GetWire(i)->GetEdges()) {
      if (edge->GetNbFaces() != 2) ThrowInvalidInput();
      const ZavTopRfoFac* across = GetSkin()->GetWire(i)->GetOutsideFace(edge);
      for (Side& side : _Sides) {
        if (!side.rfoFacs.Contains(across)) continue;
        side.edges.AppendIfAbsent(edge);
        LabelOnOwnFaces(edge, Support);
      }
    }
}

// A ring around a boss that rests on one plane only: its other border lies in planes parallel to that one.
void ZavRfoBone::ComputeRingCapEdges() {
  // The flag has three states. Unset means not yet examined; it turns false before the tests, so
  // that the early returns below leave a firm no, and true once all tests have passed.
  // MarkEndEdges throws while it is unset.
  if (_RingCap) return;
  RequireSkin();
  _RingCap = false;
  const auto nbSupports = [&](const Side& side) {
    return Reaches(ZavRfoLevel_SupportWrappers) ? side.rfoFacs.Size() : side.faces.Size();
  };
  const int nb1 = nbSupports(_Sides[0]), nb2 = nbSupports(_Sides[1]);
  // One side must have exactly one support and the other none: 0 and 1 pass in either order, 1 and
  // 1 or 0 and 2 do not.
  if (std::min(nb1, nb2) != 0 || std::max(nb1, nb2) != 1) return;
  const Side& side = _Sides[nb1 == 1 ? 0 : 1];
  // Below the SupportWrappers level the 1 came from faces, so rfoFacs may still be empty and is
  // tested before its first entry is read.
  if (side.rfoFacs.IsEmpty()) ThrowInvalidInput();
  ZavTopRfoFac* plane = side.rfoFacs[1];
  if (!plane->IsPlane() || !GetSkin()->HasSeveralOuterWires() || GetSkin()->GetNbWires() != 2) return;
  ZavTopRfoWir *wire1 = GetSkin()->GetWire(1), *wire2 = GetSkin()->GetWire(2);
  ZavTopRfoWir* smooth = wire1->IsGloballyKind2() ? wire1 : wire2->IsGloballyKind2() ? wire2 : nullptr;
  ZavTopRfoWir* cap = smooth == wire1 ? wire2 : wire1;
  if (!smooth || !cap->IsGloballyConvex()) return;

  const auto touchesCap = [&](const ZavTopRfoFac* face) {
    ZavListPtrZavTopRfoEdg edges;
    face->GetEdges(edges, 1);
    return std::any_of(edges.begin(), edges.end(), [&](const ZavTopRfoEdg* edge) {
      return cap->ContainsEdge(edge) && AreParallelPlanes(cap->GetOutsideFace(edge), plane, GetAngleTolerance());
    });
  };
  if (!std::all_of(GetRfoFacs().begin(), GetRfoFacs().end(), touchesCap)) return;
  _RingCap = true;
  for (ZavTopRfoEdg* edge : cap->GetEdges()) LabelOnOwnFaces(edge, RingCap);
}

void ZavRfoBone::CollectJointFaces() {
  for (const ZavRfoJoin* join : _Joins) _JointFaces.AppendIfAbsent(join->GetRfoFacs());
}

// --- Flat ends --------------------------------------------------------------------------------------------------

void ZavRfoBone::MarkFlatKeepEdges(ZavTopRfoFac* face) {
  if (!GetRfoFacs().Contains(face)) ThrowInvalidInput();
  // SupportSide holds a number of sides, as counted by CountSupportSides: 0, 1 or 2. Faces that
  // reach supports on one side alone go on.
  if (face->GetSupportSide() != 1) return;
  ZavListPtrZavTopRfoEdg edges;
  face->GetEdges(edges, 1);
  ZavTopRfoEdg *candidate = nullptr, *passed = nullptr;
  for (ZavTopRfoEdg* edge : edges) {
    if (edge->GetFaceLabel(face) != Unlabelled || edge->HasSharpnessKind2() ||
        face->GetPreviousEdge(edge)->GetFaceLabel(face) != Internal ||
        face->GetNextEdge(edge)->GetFaceLabel(face) != Internal)
      continue;
    // exchange hands back the earlier candidate: null for the first edge, which is then checked,
    // and non-null for the second, which ends the search. So at most one edge per face is
    // compared, and its pass survives a second candidate.
    if (std::exchange(candidate, edge)) break;
    const FlatKeepResult result = CheckFlatKeep(face, edge);
    if (result == FlatKeepResult::Passed) passed = edge;
    if (result == FlatKeepResult::Stop) break;
  }
  if (passed) passed->SetFaceLabel(face, FlatKeep);
}

// Compares what lies across the edge with what lies across the edges beyond its two internal neighbours.
ZavRfoBone::FlatKeepResult ZavRfoBone::CheckFlatKeep(const ZavTopRfoFac* face, const ZavTopRfoEdg* edge) const {
  ZavTopRfoFac* across = edge->GetOtherFace(face);
  if (!across) return ZavHoxnull(), FlatKeepResult::Stop;
  if (!across->IsPlane() && !across->IsBasicType6080004Or60e0004()) return FlatKeepResult::Failed;

  // Along the loop the edges are beforePrevious, an internal one, this edge, an internal one,
  // afterNext. In a loop of four, beforePrevious and afterNext are the same edge, opposite this
  // one.
  const ZavTopRfoEdg* afterNext = face->GetNextEdge(face->GetNextEdge(edge));
  const ZavTopRfoEdg* beforePrevious = face->GetPreviousEdge(face->GetPreviousEdge(edge));
  ZavTopRfoFac* reference = afterNext->GetFaceLabel(face) == Support ? afterNext->GetOtherFace(face) : nullptr;
  if (beforePrevious->GetFaceLabel(face) != Internal) {
    ZavTopRfoFac* other = beforePrevious->GetOtherFace(face);
    if (reference && other && other != reference) return FlatKeepResult::Stop;
    if (other) reference = other;
  }
  if (!reference) return FlatKeepResult::Stop;
  const bool fits = across->IsPlane()
                        ? AreParallelPlanes(across, reference)
                        : reference->IsBasicType6080004Or60e0004() && reference->HasSameBasicReference(across);
  return fits ? FlatKeepResult::Passed : FlatKeepResult::Stop;
}

// Edges that run across the ribbon's surface in the same direction as those along its only support.
void ZavRfoBone::MarkFlatKeepWire() {
  if (_FlatKeep) return;
  RequireSkin();
  _FlatKeep = false;
  // The two IsEmpty results are equal when both sides have supports or neither has, so exactly one
  // supported side goes on.
  if (_RingCap.value_or(false) || _Sides[0].rfoFacs.IsEmpty() == _Sides[1].rfoFacs.IsEmpty() ||
      GetSkin()->GetNbWires() != 1)
    return;
  const ZavListPtrZavTopRfoEdg& supportEdges = _Sides[_Sides[0].rfoFacs.IsEmpty() ? 1 : 0].edges;
  const auto direction = [&](const ZavTopRfoEdg* edge) {
    return edge->GetPCurve(ContainsFace(edge->GetFace(1)) ? 1 : 2).GetIsoDirection();
  };
  int common = 0;
  const ZavTopRfoWir* wire = GetSkin()->GetWire(1);
  for (const ZavTopRfoEdg* edge : wire->GetEdges()) {
    if (!supportEdges.Contains(edge)) continue;
    const int own = direction(edge);
    // The border edges at the support must share one direction, and 0 does not count as one.
    // Directions 1 and 1 leave common at 1; 1 and 2, or a 0, return with the flag still false.
    if (own == 0 || (common != 0 && own != common)) return;
    common = own;
  }
  _FlatKeep = true;
  // common stays 0 if the wire holds none of the support edges. The test against 0 then keeps
  // edges whose own direction is 0 from matching it.
  for (ZavTopRfoEdg* edge : wire->GetEdges())
    if (!supportEdges.Contains(edge) && !edge->HasSharpnessKind2() && common != 0 && direction(edge) == common)
      LabelOnOwnFaces(edge, FlatKeep);
}

// --- Ends between the support runs of a strip -------------------------------------------------------------------

void ZavRfoBone::MarkEndEdges() {
  if (_EndEdges) return;
  RequireSkin();
  if (!_RingCap || !_FlatKeep) ThrowInvalidInput();
  _EndEdges = false;
  // A ribbon with supports on one side alone is accepted if its flat keep wire was confirmed: the
  // FlatKeep edges then stand in for the second side.
  if (*_RingCap || ((_Sides[0].rfoFacs.IsEmpty() || _Sides[1].rfoFacs.IsEmpty()) && !*_FlatKeep) ||
      GetSkin()->GetNbWires() != 1)
    return;
  ZavListPtrZavTopRfoEdg stretches[2];
  if (!GetStretches(GetSkin()->GetWire(1)->GetEdges(), stretches) || stretches[0].IsEmpty() || stretches[1].IsEmpty())
    return;

  if (!stretches[0].Intersection(stretches[1]).IsEmpty()) return;
  // Kept in a variable so that the second stretch is tried even after the first has succeeded;
  // marked || MarkStretch(...) would skip it.
  const bool marked = MarkStretch(stretches[0], true);
  _EndEdges = MarkStretch(stretches[1], false) || marked;
}

// Sharp edges that run on without a corner are one end.
bool ZavRfoBone::MarkStretch(const ZavListPtrZavTopRfoEdg& edges, bool mayTurnBack) {
  const auto outside = [&](const ZavTopRfoEdg* edge) { return edge->GetOtherFace(GetSkinFaceOfEdge(edge)); };
  for (int i = 1; i <= edges.Size(); ++i) {
    // One smooth or already labelled edge refuses the whole stretch. Labels are written in a
    // second loop, after all edges have passed, so a refused stretch is never half marked.
    if (edges[i]->HasSharpnessKind2() || GetEdgeLabel(edges[i]) != Unlabelled) return false;
    if (i == 1 || outside(edges[i]) == outside(edges[i - 1])) continue;
    // Tangents point away from both edges, so that they are opposite where one edge continues the other.
    const double angle = AngleBetween(edges[i - 1], edges[i]);
    // Near pi means straight on. With a tolerance of 0.01 the limit is about 3.1316, so 3.14
    // passes and 3.0 is a corner. An angle near 0, where the border turns back on itself, passes
    // if mayTurnBack is set.
    if (angle <= ZavMathPI - GetAngleTolerance() && !(mayTurnBack && angle < GetAngleTolerance())) return false;
  }
  for (ZavTopRfoEdg* edge : edges) edge->SetFaceLabel(GetSkinFaceOfEdge(edge), End);
  return true;
}

// Walks around a border that runs along one side, over an end, along the other side and back over the other end. False
// when it has more sides than that.
bool ZavRfoBone::GetStretches(const ZavListPtrZavTopRfoEdg& wire, ZavListPtrZavTopRfoEdg (&stretches)[2]) const {
  // For a wire S1, E1, S2, E2 with supports on different sides, S1 opens run 1, E1 is collected,
  // S2 opens run 2 and stores E1 in stretches[0], E2 is collected, and S1, met again, opens run 3,
  // stores E2 in stretches[1] and returns true as the opener.
  const ZavTopRfoEdg* opener = nullptr;
  ZavListPtrZavTopRfoEdg collected, met;  // the opening edge of each kind of run
  int nbRuns = 0, run = Unlabelled;
  const auto isSameKind = [&](const ZavTopRfoEdg* a, const ZavTopRfoEdg* b) {
    return GetEdgeLabel(a) == GetEdgeLabel(b) && _Sides[0].edges.Contains(a) == _Sides[0].edges.Contains(b);
  };
  // Two rounds, because the wire may start inside an end. For E1b, S2, E2, S1, E1a the first edge
  // is not collected, as no run is open yet; in the second round E1b follows E1a, and that end
  // comes out whole and in order.
  for (int i = 0; i < 2 * wire.Size(); ++i) {
    ZavTopRfoEdg* edge = wire[i % wire.Size() + 1];
    const int label = GetEdgeLabel(edge);
    if (label != Support && label != FlatKeep) {
      run = Unlabelled;
      if (nbRuns > 0) collected.Append(edge);
      continue;
    }
    if (std::exchange(run, label) == label) continue;
    if (++nbRuns > 3) return false;
    if (nbRuns > 1) stretches[nbRuns - 2] = collected;
    collected.RemoveAll();
    if (edge == opener) return true;
    if (!opener) opener = edge;
    if (std::any_of(met.begin(), met.end(), [&](const ZavTopRfoEdg* other) { return isSameKind(edge, other); }))
      return i >= wire.Size();
    met.Append(edge);
  }
  return true;
}

// --- Edges of one face ------------------------------------------------------------------------------------------

void ZavRfoBone::CountSupportSides(ZavTopRfoFac* face) const {
  ZavListPtrZavTopRfoEdg edges;
  face->GetEdges(edges, 1);
  const auto touches = [&](const Side& side) {
    return std::any_of(edges.begin(), edges.end(), [&](const ZavTopRfoEdg* edge) {
      return edge->GetFaceLabel(face) == Support && side.rfoFacs.Contains(edge->GetOtherFace(face));
    });
  };
  face->SetSupportSide(touches(_Sides[0]) + touches(_Sides[1]));
}

void ZavRfoBone::LabelChains(ZavTopRfoFac* face) const {
  ZavListPtrZavTopRfoEdg edges, free;
  face->GetEdges(edges, 1);
  for (ZavTopRfoEdg* edge : edges) {
    const int label = edge->GetFaceLabel(face);
    if (label == Internal || label == End || label == FlatKeep ||
        (label == RingCap && Reaches(ZavHoxVersionLevel_RibFilOrder_GlbTyp)))
      continue;
    if (_JointFaces.Contains(edge->GetOtherFace(face)))
      edge->SetFaceLabel(face, AtJoint);
    else if (!edge->HasSharpnessKind2())
      free.Append(edge);
  }
  while (!free.IsEmpty()) {
    ZavListPtrZavTopRfoEdg chain{free[1]};
    free.RemoveAt(1);
    // One walk for both directions, from the seed chain[1] to the first neighbour that is not in
    // free, which is returned. Each step takes an edge out of free, so the walk ends even in a
    // loop that is free all round.
    const auto extend = [&](ZavTopRfoEdg* (ZavTopRfoFac::*step)(const ZavTopRfoEdg*) const) {
      ZavTopRfoEdg* edge = (face->*step)(chain[1]);
      for (; free.Remove(edge); edge = (face->*step)(edge)) chain.Append(edge);
      return edge;
    };
    const ZavTopRfoEdg* after = extend(&ZavTopRfoFac::GetNextEdge);
    // Edges found backwards are appended after those found forwards. In a loop of six with 1, 2
    // and 6 free the seed is 1, the chain becomes 1, 2, 6, after is 3 and before is 5.
    const ZavTopRfoEdg* before = extend(&ZavTopRfoFac::GetPreviousEdge);
    // Unless the whole loop is free, before and after were not in free, or they would have joined
    // the chain. No other chain relabels them, so the order of the chains makes no difference.
    LabelChain(face, chain, before, after);
  }
}

void ZavRfoBone::LabelChain(const ZavTopRfoFac* face, const ZavListPtrZavTopRfoEdg& chain, const ZavTopRfoEdg* before,
                            const ZavTopRfoEdg* after) const {
  const int a = before->GetFaceLabel(face), b = after->GetFaceLabel(face);
  const auto isPair = [&](int one, int other) { return (a == one && b == other) || (a == other && b == one); };
  ZavTopRfoFac* reference = nullptr;  // a plane: chain edges along parallel ones are tangent ends
  int label = OtherEnd;
  if (isPair(Support, Support) || isPair(Support, FlatKeep))
    label = End;
  else if (isPair(Internal, Internal))
    label = EndBetweenInternals;
  else if (isPair(Internal, Support))
    label = GetMixedChainLabel(face, chain, a == Support ? before : after, a == Support ? after : before, reference);

  const auto liesAlongReference = [&](const ZavTopRfoEdg* edge) {
    ZavTopRfoFac* across = edge->GetOtherFace(face);
    return reference && across && AreParallelPlanes(across, reference);
  };
  int firstAlong = 0, lastAlong = 0, nbAlong = 0;
  bool hasRingCap = false;
  for (int i = 1; i <= chain.Size(); ++i) {
    if (chain[i]->GetFaceLabel(face) == RingCap) {
      hasRingCap = true;
      continue;
    }
    const bool along = liesAlongReference(chain[i]);
    chain[i]->SetFaceLabel(face, along ? TangentEnd : label);
    if (!along) continue;
    if (nbAlong++ == 0) firstAlong = i;
    lastAlong = i;
  }
  const int nb1 = GetNbSupportRfoFacs1(), nb2 = GetNbSupportRfoFacs2();
  // With one support in all, gaps are filled: in a chain of five where edges 2 and 4 lie along the
  // reference, edge 3 changes from End to TangentEnd.
  if (!reference || hasRingCap || nbAlong < 2 || std::min(nb1, nb2) != 0 || std::max(nb1, nb2) != 1) return;
  for (int i = firstAlong + 1; i < lastAlong; ++i)
    if (chain[i]->GetFaceLabel(face) == End) chain[i]->SetFaceLabel(face, TangentEnd);
}

// Of a chain between an edge at a support and one inside the ribbon.
int ZavRfoBone::GetMixedChainLabel(const ZavTopRfoFac* face, const ZavListPtrZavTopRfoEdg& chain,
                                   const ZavTopRfoEdg* atSupport, const ZavTopRfoEdg* internal,
                                   ZavTopRfoFac*& reference) const {
  const ZavTopRfoEdg *next = face->GetNextEdge(atSupport), *previous = face->GetPreviousEdge(atSupport);
  const bool chainFollows = chain.Contains(next);
  if (!chainFollows && !chain.Contains(previous)) ThrowBadTopology();
  const double angle = AngleBetween(atSupport, chainFollows ? next : previous);
  constexpr double Steep = ZavMathPI / 3;
  // Steep is 60 degrees, so 30 and 150 give TangentEnd, while 90 goes on to the tests below.
  if (angle < Steep || angle > ZavMathPI - Steep) return TangentEnd;
  if (!Reaches(ZavRfoLevel_MixedChains)) return OtherEnd;
  if (chain.Size() > 1) {
    // With the chain after the support edge the loop runs atSupport, chain, internal, beyond. If a
    // plane support lies across beyond, it becomes the reference; a chain of one edge gets none.
    const ZavTopRfoEdg* beyond = chainFollows ? face->GetNextEdge(internal) : face->GetPreviousEdge(internal);
    ZavTopRfoFac* across = beyond->GetFaceLabel(face) == Support ? beyond->GetOtherFace(face) : nullptr;
    if (across && across->IsPlane()) reference = across;
  }
  return End;
}

// --- Questions --------------------------------------------------------------------------------------------------

int ZavRfoBone::GetEdgeLabel(const ZavTopRfoEdg* edge) const {
  if (!edge) return ZavHoxnull(), 0;
  std::optional<int> label;
  for (int i = 1; i <= edge->GetNbFaces(); ++i) {
    const ZavTopRfoFac* face = edge->GetFace(i);
    if (!ContainsFace(face)) continue;
    // An internal edge has two faces in this ribbon, and both must carry the same label, as there
    // would be no single answer otherwise.
    if (label && *label != edge->GetFaceLabel(face)) ThrowBadTopology();
    label = edge->GetFaceLabel(face);
  }
  return label.value_or(Unlabelled);
}

ZavTopRfoFac* ZavRfoBone::GetSkinFaceOfEdge(const ZavTopRfoEdg* edge) const {
  if (!GetSkin()) return ZavHoxnull(), nullptr;
  return GetSkin()->GetFaceInSkin(edge);
}

bool ZavRfoBone::IsNotchEdge(ZavTopRfoEdg* edge) {
  if (!edge || !GetSkin()) return ZavHoxnull(), false;
  if (edge->HasSharpnessKind2()) ThrowInvalidInput();
  ComputeSupportEdges();
  for (ZavTopRfoFac* face : GetRfoFacs()) ClassifyFaceEdges(face);
  const int nb1 = _Sides[0].edges.Size(), nb2 = _Sides[1].edges.Size();
  // Both sides need support edges, and one of them at least two: 1 and 1 or 0 and 3 end here, 1
  // and 2 go on.
  if (std::min(nb1, nb2) == 0 || std::max(nb1, nb2) == 1) return false;
  const int label = edge->GetFaceLabel(GetSkinFaceOfEdge(edge));
  if (label != End && label != TangentEnd) return false;
  // A notch is an edge from whose ends the border leads to the same side: 1 and 1 is true, 1 and 2
  // runs across the ribbon, and 0 never counts.
  const int reached = ReachedSupportSide(edge, edge->GetStVertex());
  return reached != 0 && reached == ReachedSupportSide(edge, edge->GetEnVertex());
}

// Follows the border from one end of the edge; 0 when it meets itself or comes back first.
int ZavRfoBone::ReachedSupportSide(ZavTopRfoEdg* edge, ZavTopRfoVtx* from) const {
  constexpr int MostSteps = 1001;
  ZavTopRfoEdg* current = edge;
  for (int step = 0; step < MostSteps; ++step) {
    bool ambiguous;
    current = GetSkin()->GetNextBorderEdge(current, from, &ambiguous);
    if (!current || ambiguous) return 0;
    if (GetEdgeLabel(current) == Support) {
      if (_Sides[0].edges.Contains(current)) return 1;
      if (_Sides[1].edges.Contains(current)) return 2;
      ThrowBadTopology();
    }
    if (current == edge) return 0;
    from = current->GetOtherVertex(from);
  }
  return 0;
}
