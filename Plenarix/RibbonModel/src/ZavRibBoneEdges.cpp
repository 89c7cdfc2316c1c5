// What lies across the edges of a ribbon's faces.
#include <algorithm>
#include <utility>

#include "ZavCell.h"
#include "ZavHashTable.h"
#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRibBone.h"
#include "ZavRibJoin.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRibWir.h"

namespace {

// Where an edge meets the next one. Two arcs of one circle meet twice; the end of the first one counts.
ZavTopRibVtx* VertexBetween(const ZavTopRibEdg* edge, const ZavTopRibEdg* next) {
  // True when the vertex is one of the two ends of the next edge.
  const auto ends = [&](const ZavTopRibVtx* vertex) {
    return next->GetStVertex() == vertex || next->GetEnVertex() == vertex;
  };
  // With both ends shared, as with two arcs closing a circle, GetCommonVertex would leave it open
  // which one is meant, so the end vertex is taken here.
  return ends(edge->GetStVertex()) && ends(edge->GetEnVertex()) ? edge->GetEnVertex() : edge->GetCommonVertex(next);
}

// Takes both tangents at the shared vertex. Without such a vertex the result is 0, which
// MarkStretch reads as a turn back and GetMixedChainLabel as an angle below Steep.
double AngleBetween(const ZavTopRibEdg* edge, const ZavTopRibEdg* next) {
  const ZavTopRibVtx* vertex = VertexBetween(edge, next);
  return vertex ? edge->GetTangent(vertex).GetAngleTo(next->GetTangent(vertex)) : 0;
}

}  // namespace

// Callers use GetSkin() without another test after this, so a missing skin has to end in a throw
// here.
void ZavRibBone::RequireSkin() const {
  RequireInitialised();
  if (!GetSkin()) ZavHoxnull(), ThrowInvalidInput();
}

// Labels belong to a pair of edge and face. The face across, when it is not one of this ribbon's,
// keeps what it has for the edge.
void ZavRibBone::LabelOnOwnFaces(ZavTopRibEdg* edge, int label) const {
  for (int i = 1; i <= edge->GetNbFaces(); ++i)
    if (ContainsFace(edge->GetFace(i))) edge->SetFaceLabel(edge->GetFace(i), label);
}

// Labels the edges of one face, once per face. The order matters: each step reads labels or flags
// left by earlier ones. MarkFlatKeepEdges needs the internal labels and the support count,
// MarkEndEdges throws unless ComputeRingCapEdges and MarkFlatKeepWire have run, and LabelChains
// comes last because it takes what is still free between labelled edges. The steps that concern
// the whole ribbon carry their own guards, so calling them again for the next face is harmless.
void ZavRibBone::ClassifyFaceEdges(ZavTopRibFac* face) {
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
  // Below the GlbTyp level the search by face is what finds FlatKeep edges. From that level on the
  // search by wire does it, and the one by face joins in again once FlatKeepEdges is reached.
  if (!isTyped || Reaches(ZavHoxVersionLevel_RibFilOrder_FlatKeepEdges)) MarkFlatKeepEdges(face);
  if (isTyped) MarkEndEdges();
  LabelChains(face);
}

// --- What the ribbon has as a whole -----------------------------------------------------------------------------

void ZavRibBone::ComputeInternalEdges() {
  // A single face has no neighbour inside the ribbon, so there is nothing to look for.
  if (!_InternalEdges.IsEmpty() || GetRfoFacs().Size() == 1) return;
  ZavHashTable<ZavTopRibEdg> met;
  for (const ZavTopRibFac* face : GetRfoFacs()) {
    ZavListPtrZavTopRibEdg edges;
    face->GetEdges(edges, 1);
    // Insert fails for an edge that an earlier face has brought already. With faces A and B
    // sharing e, A inserts e, B fails to, and e is found to be internal.
    for (ZavTopRibEdg* edge : edges)
      if (!met.Insert(edge)) _InternalEdges.Append(edge);
  }
  for (ZavTopRibEdg* edge : _InternalEdges) LabelOnBothFaces(edge, Internal);
}

void ZavRibBone::LabelInnerLoops(const ZavTopRibFac* face) {
  if (!_InnerLoopEdges.IsEmpty()) return;
  // Loop 1 is the one the other methods here walk as the border of the face, so inner loops start
  // at 2.
  for (int loop = 2; loop <= face->GetNbLoops(); ++loop) {
    ZavListPtrZavTopRibEdg edges;
    face->GetEdges(edges, loop);
    _InnerLoopEdges.Append(edges);
  }
  for (ZavTopRibEdg* edge : _InnerLoopEdges) LabelOnBothFaces(edge, InnerLoop);
}

// For edges with this ribbon's label on either side. Anything but a complete edge with exactly two
// faces is thrown out before a label is set.
void ZavRibBone::LabelOnBothFaces(ZavTopRibEdg* edge, int label) const {
  if (!edge->IsComplete() || edge->GetNbFaces() != 2) ThrowBadTopology();
  edge->SetFaceLabel(edge->GetFace(1), label);
  edge->SetFaceLabel(edge->GetFace(2), label);
}

void ZavRibBone::ComputeSupportEdges() {
  // IsNotchEdge calls this too, ahead of the classification, so the work must not depend on who
  // comes first.
  if (!_Sides[0].edges.IsEmpty() || !_Sides[1].edges.IsEmpty()) return;
  RequireSkin();
  if (GetSkin()->GetNbWires() == 0) ThrowInvalidInput();
  for (int i = 1; i <= GetSkin()->GetNbWires(); ++i)
    for (ZavTopRibEdg* edge : GetSkin()->GetWire(i)->GetEdges()) {
      // One face lies in the skin and one outside. With any other number, "across" would have no
      // single meaning.
      if (edge->GetNbFaces() != 2) ThrowInvalidInput();
      const ZavTopRibFac* across = GetSkin()->GetWire(i)->GetOutsideFace(edge);
      // There is no break after a hit: a face listed on both sides puts the edge into the edges of
      // both.
      for (Side& side : _Sides) {
        if (!side.rfoFacs.Contains(across)) continue;
        side.edges.AppendIfAbsent(edge);
        LabelOnOwnFaces(edge, Support);
      }
    }
}

// A ring around a boss that rests on one plane only: its other border lies in planes parallel to that one.
void ZavRibBone::ComputeRingCapEdges() {
  // The optional has three states: empty means not examined yet, and a stored false also stops a
  // second examination.
  if (_RingCap) return;
  RequireSkin();
  // Set before the tests, so that each early return below leaves a definite answer. MarkEndEdges
  // relies on one being there.
  _RingCap = false;
  const auto nbSupports = [&](const Side& side) {
    return Reaches(ZavRfoLevel_SupportWrappers) ? side.rfoFacs.Size() : side.faces.Size();
  };
  const int nb1 = nbSupports(_Sides[0]), nb2 = nbSupports(_Sides[1]);
  // Exactly one support in total: counts of 1 and 0 go on, 1 and 1 fail the first test, 2 and 0
  // the second.
  if (std::min(nb1, nb2) != 0 || std::max(nb1, nb2) != 1) return;
  const Side& side = _Sides[nb1 == 1 ? 0 : 1];
  // The count may come from the plain faces, so the wrapper list can still be empty although the
  // count is 1.
  if (side.rfoFacs.IsEmpty()) ThrowInvalidInput();
  ZavTopRibFac* plane = side.rfoFacs[1];
  if (!plane->IsPlane() || !GetSkin()->HasSeveralOuterWires() || GetSkin()->GetNbWires() != 2) return;
  ZavTopRibWir *wire1 = GetSkin()->GetWire(1), *wire2 = GetSkin()->GetWire(2);
  // One border must be of kind 2 all along, and the other is then the cap. If neither is, smooth
  // is null and the next test leaves.
  ZavTopRibWir* smooth = wire1->IsGloballyKind2() ? wire1 : wire2->IsGloballyKind2() ? wire2 : nullptr;
  ZavTopRibWir* cap = smooth == wire1 ? wire2 : wire1;
  if (!smooth || !cap->IsGloballyConvex()) return;

  // True when the outer loop of the face has an edge on the cap border beyond which lies a plane
  // parallel to the support.
  const auto touchesCap = [&](const ZavTopRibFac* face) {
    ZavListPtrZavTopRibEdg edges;
    face->GetEdges(edges, 1);
    return std::any_of(edges.begin(), edges.end(), [&](const ZavTopRibEdg* edge) {
      return cap->ContainsEdge(edge) && cap->GetOutsideFace(edge)->IsParallelPlane(plane, GetAngleTolerance());
    });
  };
  // One face that does not reach the cap is enough to reject the whole ring, and no label has been
  // set by then.
  if (!std::all_of(GetRfoFacs().begin(), GetRfoFacs().end(), touchesCap)) return;
  _RingCap = true;
  for (ZavTopRibEdg* edge : cap->GetEdges()) LabelOnOwnFaces(edge, RingCap);
}

void ZavRibBone::CollectJointFaces() {
  // This runs again for each classified face; AppendIfAbsent keeps the list from growing with
  // repeats.
  for (const ZavRibJoin* join : _Joins) _JointFaces.AppendIfAbsent(join->GetRfoFacs());
}

// --- Flat ends --------------------------------------------------------------------------------------------------

void ZavRibBone::MarkFlatKeepEdges(ZavTopRibFac* face) {
  if (!GetRfoFacs().Contains(face)) ThrowInvalidInput();
  // The value is the number of sides touched, 0 to 2, as CountSupportSides stores it, and not the
  // number of a side.
  if (face->GetSupportSide() != 1) return;
  ZavListPtrZavTopRibEdg edges;
  face->GetEdges(edges, 1);
  ZavTopRibEdg *candidate = nullptr, *passed = nullptr;
  for (ZavTopRibEdg* edge : edges) {
    // A candidate is an unlabelled edge, not of sharpness kind 2, with an internal edge directly
    // before and after it.
    if (edge->GetFaceLabel(face) != Unlabelled || edge->HasSharpnessKind2() ||
        face->GetPreviousEdge(edge)->GetFaceLabel(face) != Internal ||
        face->GetNextEdge(edge)->GetFaceLabel(face) != Internal)
      continue;
    // The exchange gives back null for the first candidate and that candidate for the second, so
    // at most one edge of the loop reaches CheckFlatKeep.
    if (std::exchange(candidate, edge)) break;
    const FlatKeepResult result = CheckFlatKeep(face, edge);
    if (result == FlatKeepResult::Passed) passed = edge;
    if (result == FlatKeepResult::Stop) break;
  }
  if (passed) passed->SetFaceLabel(face, FlatKeep);
}

// Compares what lies across the edge with what lies across the edges beyond its two internal neighbours.
ZavRibBone::FlatKeepResult ZavRibBone::CheckFlatKeep(const ZavTopRibFac* face, const ZavTopRibEdg* edge) const {
  ZavTopRibFac* across = edge->GetOtherFace(face);
  if (!across) return ZavHoxnull(), FlatKeepResult::Stop;
  if (!across->IsPlane() && !across->IsBasicType6080004Or60e0004()) return FlatKeepResult::Failed;

  // The edges in question lie in the order beforePrevious, internal, edge, internal, afterNext.
  const ZavTopRibEdg* afterNext = face->GetNextEdge(face->GetNextEdge(edge));
  const ZavTopRibEdg* beforePrevious = face->GetPreviousEdge(face->GetPreviousEdge(edge));
  // The two directions are not treated alike: afterNext has to be a support edge, while
  // beforePrevious may carry any label but Internal.
  ZavTopRibFac* reference = afterNext->GetFaceLabel(face) == Support ? afterNext->GetOtherFace(face) : nullptr;
  if (beforePrevious->GetFaceLabel(face) != Internal) {
    ZavTopRibFac* other = beforePrevious->GetOtherFace(face);
    // Two different faces beyond the neighbours give nothing definite to compare with.
    if (reference && other && other != reference) return FlatKeepResult::Stop;
    if (other) reference = other;
  }
  if (!reference) return FlatKeepResult::Stop;
  // A plane fits a parallel reference. Another surface fits when the reference is of the same
  // group of types and shares its basic reference.
  const bool fits = across->IsPlane()
                        ? across->IsParallelPlane(reference)
                        : reference->IsBasicType6080004Or60e0004() && reference->HasSameBasicReference(across);
  return fits ? FlatKeepResult::Passed : FlatKeepResult::Stop;
}

// Edges that run across the ribbon's surface in the same direction as those along its only support.
void ZavRibBone::MarkFlatKeepWire() {
  // As with _RingCap, an empty optional means not examined, and false is stored before the tests
  // that can return.
  if (_FlatKeep) return;
  RequireSkin();
  _FlatKeep = false;
  // The two IsEmpty results are equal when both sides have supports or neither has. Only a ribbon
  // resting on one side goes on.
  if (_RingCap.value_or(false) || _Sides[0].rfoFacs.IsEmpty() == _Sides[1].rfoFacs.IsEmpty() ||
      GetSkin()->GetNbWires() != 1)
    return;
  const ZavListPtrZavTopRibEdg& supportEdges = _Sides[_Sides[0].rfoFacs.IsEmpty() ? 1 : 0].edges;
  // An edge has a parameter curve for each of its faces; the one wanted belongs to the face in
  // this ribbon.
  const auto direction = [&](const ZavTopRibEdg* edge) {
    return edge->GetPCurve(ContainsFace(edge->GetFace(1)) ? 1 : 2).GetIsoDirection();
  };
  int common = 0;
  const ZavTopRibWir* wire = GetSkin()->GetWire(1);
  for (const ZavTopRibEdg* edge : wire->GetEdges()) {
    if (!supportEdges.Contains(edge)) continue;
    const int own = direction(edge);
    // A support edge without a direction, or two that disagree, ends the search with _FlatKeep
    // still false. Directions 1, 1 pass with common 1; directions 1, 2 do not.
    if (own == 0 || (common != 0 && own != common)) return;
    common = own;
  }
  _FlatKeep = true;
  // The test of common against 0 matters when no support edge lies on the wire: otherwise edges
  // without a direction would match each other.
  for (ZavTopRibEdg* edge : wire->GetEdges())
    if (!supportEdges.Contains(edge) && !edge->HasSharpnessKind2() && common != 0 && direction(edge) == common)
      LabelOnOwnFaces(edge, FlatKeep);
}

// --- Ends between the support runs of a strip -------------------------------------------------------------------

void ZavRibBone::MarkEndEdges() {
  if (_EndEdges) return;
  RequireSkin();
  // Both flags must have been worked out, whatever their value; this guards the order of calls in
  // ClassifyFaceEdges.
  if (!_RingCap || !_FlatKeep) ThrowInvalidInput();
  _EndEdges = false;
  // Two runs are needed to have ends between them: either supports on both sides, or one side with
  // supports and flat-keep edges opposite.
  if (*_RingCap || ((_Sides[0].rfoFacs.IsEmpty() || _Sides[1].rfoFacs.IsEmpty()) && !*_FlatKeep) ||
      GetSkin()->GetNbWires() != 1)
    return;
  ZavListPtrZavTopRibEdg stretches[2];
  if (!GetStretches(GetSkin()->GetWire(1)->GetEdges(), stretches) || stretches[0].IsEmpty() || stretches[1].IsEmpty())
    return;

  // An edge in both stretches would belong to two ends at once, so neither is marked.
  if (!stretches[0].Intersection(stretches[1]).IsEmpty()) return;
  const bool marked = MarkStretch(stretches[0], true);
  // The call stands to the left of the || so that it runs even when the first stretch was marked.
  // The other way round the second end would be left out.
  _EndEdges = MarkStretch(stretches[1], false) || marked;
}

// Sharp edges that run on without a corner are one end.
bool ZavRibBone::MarkStretch(const ZavListPtrZavTopRibEdg& edges, bool mayTurnBack) {
  const auto outside = [&](const ZavTopRibEdg* edge) { return edge->GetOtherFace(GetSkinFaceOfEdge(edge)); };
  // All edges are examined before the first label is set, so a stretch is marked whole or not at
  // all.
  for (int i = 1; i <= edges.Size(); ++i) {
    if (edges[i]->HasSharpnessKind2() || GetEdgeLabel(edges[i]) != Unlabelled) return false;
    // Edges with the same face beyond them belong together whatever their angle.
    if (i == 1 || outside(edges[i]) == outside(edges[i - 1])) continue;
    // Tangents point away from both edges, so that they are opposite where one edge continues the other.
    const double angle = AngleBetween(edges[i - 1], edges[i]);
    // With a tolerance of 0.01, an angle of 3.14 passes as running on and 1.57 is a corner. An
    // angle of 0.005 passes only where turning back is allowed.
    if (angle <= ZavMathPI - GetAngleTolerance() && !(mayTurnBack && angle < GetAngleTolerance())) return false;
  }
  for (ZavTopRibEdg* edge : edges) edge->SetFaceLabel(GetSkinFaceOfEdge(edge), End);
  return true;
}

// Walks around a border that runs along one side, over an end, along the other side and back over the other end. False
// when it has more sides than that.
bool ZavRibBone::GetStretches(const ZavListPtrZavTopRibEdg& wire, ZavListPtrZavTopRibEdg (&stretches)[2]) const {
  const ZavTopRibEdg* opener = nullptr;
  ZavListPtrZavTopRibEdg collected, met;  // the opening edge of each kind of run
  int nbRuns = 0, run = Unlabelled;
  // Support runs differ by whether their edge belongs to side 0, and a FlatKeep run differs from
  // both by its label.
  const auto isSameKind = [&](const ZavTopRibEdg* a, const ZavTopRibEdg* b) {
    return GetEdgeLabel(a) == GetEdgeLabel(b) && _Sides[0].edges.Contains(a) == _Sides[0].edges.Contains(b);
  };
  // The wire may start in the middle of an end, so it is walked twice. For E1 S2 E2 S1, E1 is
  // passed over at first; S2 opens, S1 closes the stretch E2, and in the second round S2 closes
  // the stretch E1.
  for (int i = 0; i < 2 * wire.Size(); ++i) {
    ZavTopRibEdg* edge = wire[i % wire.Size() + 1];
    const int label = GetEdgeLabel(edge);
    if (label != Support && label != FlatKeep) {
      run = Unlabelled;
      // Before the first run there is no side this edge could follow, so it waits for the second
      // round.
      if (nbRuns > 0) collected.Append(edge);
      continue;
    }
    // The same label as on the edge just before means that the run goes on. An end in between has
    // reset run, so the next side counts as new.
    if (std::exchange(run, label) == label) continue;
    // Two sides give runs 1 and 2, and run 3 is the first one met again. A fourth means more
    // sides.
    if (++nbRuns > 3) return false;
    // Run 2 closes the first stretch and run 3 the second, hence the shift by 2.
    if (nbRuns > 1) stretches[nbRuns - 2] = collected;
    collected.RemoveAll();
    if (edge == opener) return true;
    if (!opener) opener = edge;
    if (std::any_of(met.begin(), met.end(), [&](const ZavTopRibEdg* other) { return isSameKind(edge, other); }))
      return i >= wire.Size();
    met.Append(edge);
  }
  // Also reached with too few runs; the caller tests for empty stretches itself.
  return true;
}

// --- Edges of one face ------------------------------------------------------------------------------------------

void ZavRibBone::CountSupportSides(ZavTopRibFac* face) const {
  ZavListPtrZavTopRibEdg edges;
  face->GetEdges(edges, 1);
  const auto touches = [&](const Side& side) {
    return std::any_of(edges.begin(), edges.end(), [&](const ZavTopRibEdg* edge) {
      return edge->GetFaceLabel(face) == Support && side.rfoFacs.Contains(edge->GetOtherFace(face));
    });
  };
  // Adds two truth values, so the result is 0, 1 or 2 sides.
  face->SetSupportSide(touches(_Sides[0]) + touches(_Sides[1]));
}

void ZavRibBone::LabelChains(ZavTopRibFac* face) const {
  ZavListPtrZavTopRibEdg edges, free;
  face->GetEdges(edges, 1);
  for (ZavTopRibEdg* edge : edges) {
    const int label = edge->GetFaceLabel(face);
    // These labels are final and also serve as the borders of chains. Ring cap edges count among
    // them from the GlbTyp level on; below it they may join a chain.
    if (label == Internal || label == End || label == FlatKeep ||
        (label == RingCap && Reaches(ZavHoxVersionLevel_RibFilOrder_GlbTyp)))
      continue;
    // All joint labels are set in this loop, before LabelChain reads the labels beside a chain.
    if (_JointFaces.Contains(edge->GetOtherFace(face)))
      edge->SetFaceLabel(face, AtJoint);
    else if (!edge->HasSharpnessKind2())
      free.Append(edge);
  }
  // Each round takes at least one edge out of free, so this ends.
  while (!free.IsEmpty()) {
    ZavListPtrZavTopRibEdg chain{free[1]};
    free.RemoveAt(1);
    // Steps away from the first chain edge as long as Remove finds the edge in free, and returns
    // the first one that was not. If the whole loop is free, that is an edge of the chain itself.
    const auto extend = [&](ZavTopRibEdg* (ZavTopRibFac::*step)(const ZavTopRibEdg*) const) {
      ZavTopRibEdg* edge = (face->*step)(chain[1]);
      for (; free.Remove(edge); edge = (face->*step)(edge)) chain.Append(edge);
      return edge;
    };
    const ZavTopRibEdg* after = extend(&ZavTopRibFac::GetNextEdge);
    // Starts again from chain[1], so the edges before it land at the back of the list. In a loop
    // of 1 to 6 with 6, 1 and 2 free, the chain is 1, 2, 6, with 3 after and 5 before.
    const ZavTopRibEdg* before = extend(&ZavTopRibFac::GetPreviousEdge);
    LabelChain(face, chain, before, after);
  }
}

// Chooses one label from the labels of the two edges that border the chain, in either order, and
// then corrects single edges that lie along a reference plane. Pairs not named here, such as a
// joint and a support, give OtherEnd.
void ZavRibBone::LabelChain(const ZavTopRibFac* face, const ZavListPtrZavTopRibEdg& chain, const ZavTopRibEdg* before,
                            const ZavTopRibEdg* after) const {
  const int a = before->GetFaceLabel(face), b = after->GetFaceLabel(face);
  const auto isPair = [&](int one, int other) { return (a == one && b == other) || (a == other && b == one); };
  ZavTopRibFac* reference = nullptr;  // a plane: chain edges along parallel ones are tangent ends
  int label = OtherEnd;
  if (isPair(Support, Support) || isPair(Support, FlatKeep))
    label = End;
  else if (isPair(Internal, Internal))
    label = EndBetweenInternals;
  else if (isPair(Internal, Support))
    label = GetMixedChainLabel(face, chain, a == Support ? before : after, a == Support ? after : before, reference);

  const auto liesAlongReference = [&](const ZavTopRibEdg* edge) {
    ZavTopRibFac* across = edge->GetOtherFace(face);
    return reference && across && across->IsParallelPlane(reference);
  };
  int firstAlong = 0, lastAlong = 0, nbAlong = 0;
  bool hasRingCap = false;
  for (int i = 1; i <= chain.Size(); ++i) {
    // A ring cap edge keeps its label, and its presence also rules out the filling in below.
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
  if (!reference || hasRingCap || nbAlong < 2 || std::min(nb1, nb2) != 0 || std::max(nb1, nb2) != 1) return;
  // On a single support, edges enclosed by tangent ends take part in them: TangentEnd, End,
  // TangentEnd becomes three times TangentEnd.
  for (int i = firstAlong + 1; i < lastAlong; ++i)
    if (chain[i]->GetFaceLabel(face) == End) chain[i]->SetFaceLabel(face, TangentEnd);
}

// Of a chain between an edge at a support and one inside the ribbon.
int ZavRibBone::GetMixedChainLabel(const ZavTopRibFac* face, const ZavListPtrZavTopRibEdg& chain,
                                   const ZavTopRibEdg* atSupport, const ZavTopRibEdg* internal,
                                   ZavTopRibFac*& reference) const {
  const ZavTopRibEdg *next = face->GetNextEdge(atSupport), *previous = face->GetPreviousEdge(atSupport);
  // The chain may leave the support edge in either direction; the walk past the internal edge
  // below has to go the same way.
  const bool chainFollows = chain.Contains(next);
  if (!chainFollows && !chain.Contains(previous)) ThrowBadTopology();
  const double angle = AngleBetween(atSupport, chainFollows ? next : previous);
  constexpr double Steep = ZavMathPI / 3;
  // Steep is 60 degrees, so 30 or 150 gives a tangent end, while 90 goes on.
  if (angle < Steep || angle > ZavMathPI - Steep) return TangentEnd;
  if (!Reaches(ZavRfoLevel_MixedChains)) return OtherEnd;
  if (chain.Size() > 1) {
    // One edge further than the internal one. If that is a support edge along a plane, the plane
    // becomes the reference LabelChain compares with.
    const ZavTopRibEdg* beyond = chainFollows ? face->GetNextEdge(internal) : face->GetPreviousEdge(internal);
    ZavTopRibFac* across = beyond->GetFaceLabel(face) == Support ? beyond->GetOtherFace(face) : nullptr;
    if (across && across->IsPlane()) reference = across;
  }
  return End;
}

// --- Questions --------------------------------------------------------------------------------------------------

int ZavRibBone::GetEdgeLabel(const ZavTopRibEdg* edge) const {
  if (!edge) return ZavHoxnull(), 0;
  std::optional<int> label;
  for (int i = 1; i <= edge->GetNbFaces(); ++i) {
    const ZavTopRibFac* face = edge->GetFace(i);
    if (!ContainsFace(face)) continue;
    // An edge inside the ribbon has two own faces and needs the same label on both, or there would
    // be no single answer.
    if (label && *label != edge->GetFaceLabel(face)) ThrowBadTopology();
    label = edge->GetFaceLabel(face);
  }
  return label.value_or(Unlabelled);
}

ZavTopRibFac* ZavRibBone::GetSkinFaceOfEdge(const ZavTopRibEdg* edge) const {
  if (!GetSkin()) return ZavHoxnull(), nullptr;
  return GetSkin()->GetFaceInSkin(edge);
}

bool ZavRibBone::IsNotchEdge(ZavTopRibEdg* edge) {
  if (!edge || !GetSkin()) return ZavHoxnull(), false;
  if (edge->HasSharpnessKind2()) ThrowInvalidInput();
  ComputeSupportEdges();
  // The label read below depends on every face having been classified; faces already done return
  // at once.
  for (ZavTopRibFac* face : GetRfoFacs()) ClassifyFaceEdges(face);
  const int nb1 = _Sides[0].edges.Size(), nb2 = _Sides[1].edges.Size();
  // Both sides need support edges and one of them more than one: 2 and 1 go on, 1 and 1 or 3 and 0
  // do not.
  if (std::min(nb1, nb2) == 0 || std::max(nb1, nb2) == 1) return false;
  const int label = edge->GetFaceLabel(GetSkinFaceOfEdge(edge));
  if (label != End && label != TangentEnd) return false;
  const int reached = ReachedSupportSide(edge, edge->GetStVertex());
  // The edge is a notch when the border leads to the same side from both of its ends. An ordinary
  // end joins side 1 to side 2.
  return reached != 0 && reached == ReachedSupportSide(edge, edge->GetEnVertex());
}

// Follows the border from one end of the edge; 0 when it meets itself or comes back first.
int ZavRibBone::ReachedSupportSide(ZavTopRibEdg* edge, ZavTopRibVtx* from) const {
  // Bounds the walk in case the border runs into a cycle that does not contain the starting edge.
  constexpr int MostSteps = 1001;
  ZavTopRibEdg* current = edge;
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
    // The next step must leave by the far end; from the same vertex the walk would turn round.
    from = current->GetOtherVertex(from);
  }
  return 0;
}
