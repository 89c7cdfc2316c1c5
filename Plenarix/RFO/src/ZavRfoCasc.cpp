/*
 * Finds pairs of fillet bundles that meet along a convex edge and records which is the upper and
 * which the lower one. CheckEdge classifies the edges of both faces, puts the smaller label on
 * side A, and picks a test by the edge counts at the two vertices and the pair of labels. A test
 * that succeeds hands the bundles and two support faces to Record, which links the bundles, so
 * later edges between the same two are skipped. ComputeResult then gathers the upper bundles and,
 * if there are several, keeps the topmost; Propagate works on that list and has to come last.
 */
#include "ZavRfoCasc.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "ZavHoxnull.h"
#include "ZavMathConstants.h"
#include "ZavRfoLists.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibVtx.h"

namespace {

struct Ends {  // what meets at a vertex of the edge, itself included
  int sharp = 0, smooth = 0;
  bool operator==(const Ends&) const = default;
};
// The first number counts sharp edges, the second smooth ones. Plain, for example, is the edge
// itself, one more sharp edge and one smooth edge.
constexpr Ends Plain{2, 1}, Step{2, 2}, Corner{3, 0}, Crossing{3, 1};

Ends EndsAt(const ZavTopRfoVtx* vertex) {
  // CountEdges fills smooth before sharp while Ends holds sharp first, hence the swapped order in
  // the return. CheckEdge computes the neighbourhood of both vertices before it asks for these
  // counts.
  int smooth, sharp, free;
  vertex->CountEdges(smooth, sharp, free);
  return {sharp, smooth};
}

// The same test from the other side.
ZavRfoMeeting Turned(const ZavRfoMeeting& meeting) {
  return {meeting.bundleB, meeting.bundleA, meeting.edge, meeting.faceB, meeting.faceA, meeting.b, meeting.a};
}

// The only smooth edge at a vertex; null when there is none or several.
ZavTopRfoEdg* SmoothEdgeAt(const ZavTopRfoVtx* vertex) {
  ZavListPtrZavTopRfoEdg smooth;
  vertex->GetKind2Edges(smooth);
  return smooth.Size() == 1 ? smooth[1] : nullptr;
}

bool HasLabel(const ZavTopRfoEdg* edge, const ZavTopRfoFac* face, int label) {
  return edge->HasFace(face) && edge->GetFaceLabel(face) == label;
}

// The plane on which a ribbon rests alone on one side; null when there is none.
ZavTopRfoFac* PlaneOfSide(const ZavRfoBone* bone, int side) {
  const bool alone = side == 1 ? bone->GetNbSupportFaces1() == 1 && bone->GetNbSupportRfoFacs1() == 1
                               : bone->GetNbSupportFaces2() == 1 && bone->GetNbSupportRfoFacs2() == 1;
  if (!alone) return nullptr;
  ZavTopRfoFac* face = side == 1 ? bone->GetSupportRfoFac1(1) : bone->GetSupportRfoFac2(1);
  return face->IsPlane() ? face : nullptr;
}

}  // namespace

bool ZavRfoCasc::CheckEdge(ZavRibBFil* a, ZavRibBFil* b, ZavTopRfoEdg* edge) {
  if (!a || !b || !edge) return ZavHoxnull(), false;
  if (!edge->IsConvex()) ThrowInvalidInput();
  // Insert stands last, so an edge is entered as judged only if its bundles are not linked yet. An
  // edge that was judged before ends here, whatever came of it.
  if (a->IsCascadePrev(b) || b->IsCascadePrev(a) || !_Judged.Insert(edge)) return false;
  ZavRfoMeeting meeting;
  if (!meeting.Find(a, b, edge)) return false;

  ZavTopRfoVtx *start = edge->GetStVertex(), *end = edge->GetEnVertex();
  start->ComputeNeighbourhood(), end->ComputeNeighbourhood();
  if (start->IsFreeLinked() || end->IsFreeLinked()) return false;
  meeting.a->ClassifyFaceEdges(meeting.faceA);
  meeting.b->ClassifyFaceEdges(meeting.faceB);
  const int labelA = edge->GetFaceLabel(meeting.faceA), labelB = edge->GetFaceLabel(meeting.faceB);
  // The pairs below are compared with the sorted labels, so each has to name its smaller label
  // first; written the other way round it would never match. Turning the meeting keeps side A in
  // step with the first label of the pair.
  if (labelA > labelB) meeting = Turned(meeting);  // from here on the smaller label is on side A
  const std::pair<int, int> labels = std::minmax(labelA, labelB);
  const auto are = [&](std::initializer_list<std::pair<int, int>> pairs) {
    return std::find(pairs.begin(), pairs.end(), labels) != pairs.end();
  };
  const auto since = [&](int level, std::initializer_list<std::pair<int, int>> pairs) {
    return Reaches(level) && are(pairs);
  };

  constexpr int End = ZavRfoBone::End, Between = ZavRfoBone::EndBetweenInternals, Cap = ZavRfoBone::RingCap,
                Tangent = ZavRfoBone::TangentEnd;
  const Ends atStart = EndsAt(start), atEnd = EndsAt(end);
  const auto meet = [&](const Ends& one, const Ends& other) {
    return (atStart == one && atEnd == other) || (atStart == other && atEnd == one);
  };
  // The counts at both ends choose the group of tests and the labels the test within it; what is
  // not listed gives false. Counts of 3/0 and 2/1 with RingCap and TangentEnd, for example, lead
  // to CheckCorner, or to CheckSingleEdge below the CascadeCorners level.
  if (meet(Plain, Plain)) {
    if (are({{End, Cap}, {End, Tangent}})) return CheckStraight(meeting);
    if (are({{Between, Tangent}, {Tangent, Tangent}}) || since(ZavRfoLevel_CascadeEndOnInternals, {{End, Between}}) ||
        since(ZavRfoLevel_CascadeEndOnEnd, {{End, End}}))
      return CheckSingleEdge(meeting);
  } else if (meet(Step, Step)) {
    // The staircase is tried first and needs a vertex with four faces of the two bundles. An End
    // and EndBetweenInternals pair without one falls through to CheckSide.
    if ((since(ZavHoxVersionLevel_RibFilOrder_GlbTyp, {{End, Between}}) ||
         since(ZavRfoLevel_CascadeTangentSteps, {{Between, Tangent}})) &&
        (IsFourFaceVertex(start, meeting) || IsFourFaceVertex(end, meeting)))
      return CheckStaircase(meeting);
    if (are({{End, Between}})) return CheckSide(meeting);
  } else if (meet(Corner, Plain)) {
    if (are({{Cap, Tangent}}) || since(ZavRfoLevel_CascadeTangentCorners, {{Tangent, Tangent}}) ||
        since(ZavRfoLevel_CascadeMorePairs, {{End, Between}, {End, Cap}, {End, Tangent}, {Between, Tangent}}))
      return Reaches(ZavRfoLevel_CascadeCorners) ? CheckCorner(meeting) : CheckSingleEdge(meeting);
  } else if (meet(Crossing, Plain)) {
    if (are({{Cap, Tangent}}) || since(ZavRfoLevel_CascadeMorePairs, {{Between, Tangent}})) return CheckCross(meeting);
  }
  return false;
}

// Both supports are tested before anything is stored, so a missing one leaves neither an entry nor
// a half-made link. The links run both ways, and the order of the first two arguments decides
// which bundle is on top.
bool ZavRfoCasc::Record(ZavRibBFil* upper, ZavRibBFil* lower, ZavTopRfoFac* first, ZavTopRfoFac* second) {
  if (!first || !second) return ZavHoxnull(), false;
  _Found.push_back({upper, first, second});
  upper->AddCascadeNext(lower);
  lower->AddCascadePrev(upper);
  return true;
}

// The only support that touches a face of the ribbon, other than a given one. Two are ambiguous.
ZavTopRfoFac* ZavRfoCasc::FindSupportBeside(ZavRfoBone* bone, const ZavTopRfoFac* face, const ZavTopRfoFac* except) {
  // A side with two or more supports beside the face offers none. If the sides offer S1 and S2 and
  // except is S1, the answer is S2; without except the two would be an anomaly.
  ZavTopRfoFac* one = bone->CountSupportNeighbours1(face) == 1 ? bone->TakeSupportNeighbour1(face) : nullptr;
  ZavTopRfoFac* other = bone->CountSupportNeighbours2(face) == 1 ? bone->TakeSupportNeighbour2(face) : nullptr;
  if (one == except) one = nullptr;
  if (other == except) other = nullptr;
  if (one && other) AddAnomaly();
  return one && other ? nullptr : one ? one : other;
}

// --- Fillets that end on each other -----------------------------------------------------------------------------

// Side A ends there, side B runs out.
bool ZavRfoCasc::CheckStraight(const ZavRfoMeeting& meeting) {
  constexpr double SameTurn = ZavMathPI / 24;
  Rail lower, upper;
  double angles[2] = {0, 0};
  for (const int i : {0, 1}) {
    ZavTopRfoVtx* vertex = i == 0 ? meeting.edge->GetStVertex() : meeting.edge->GetEnVertex();
    // Both vertices are Plain here, so each adds one sharp and one smooth edge to the one in
    // question. The sharp edge gives the angle of that end. The smooth one is a rail: at a support
    // of face A it is the lower rail, at one of face B the upper.
    for (ZavTopRfoEdg* edge : vertex->GetEdges()) {
      if (edge == meeting.edge) continue;
      if (!edge->HasSharpnessKind2()) angles[i] = edge->GetFacesAngle();
      if (!edge->HasSharpnessKind2()) continue;
      if (HasLabel(edge, meeting.faceA, ZavRfoBone::Support))
        lower = {edge, vertex};
      else if (HasLabel(edge, meeting.faceB, ZavRfoBone::Support))
        upper = {edge, vertex};
    }
  }
  // The limit is 7.5 degrees: 90 and 95 degrees are the same turn, 90 and 100 are not. A rail
  // missing on either side also ends the test.
  if (std::abs(angles[0] - angles[1]) <= SameTurn || !lower.edge || !upper.edge)
    return false;  // both steps turn the same way
  // The support across the upper rail is passed on as the one to leave out, so that the search
  // beside face B yields the other one.
  return RecordAlongRails(meeting, upper, lower, upper.edge->GetOtherFace(meeting.faceB));
}

// Side A ends there, side B lies between two faces of its own ribbon.
bool ZavRfoCasc::CheckSide(const ZavRfoMeeting& meeting) {
  Rail lower, upper;
  for (ZavTopRfoVtx* vertex : {meeting.edge->GetStVertex(), meeting.edge->GetEnVertex()})
    for (ZavTopRfoEdg* edge : vertex->GetEdges()) {
      if (edge == meeting.edge || !edge->HasSharpnessKind2() || HasLabel(edge, meeting.faceB, ZavRfoBone::Internal))
        continue;
      const bool isLower = HasLabel(edge, meeting.faceA, ZavRfoBone::Support);
      // Asks the bone and not face B, because at a vertex with two smooth edges the upper rail may
      // lie on the neighbouring face of the same ribbon.
      if (!isLower && meeting.b->GetEdgeLabel(edge) != ZavRfoBone::Support) continue;
      Rail& rail = isLower ? lower : upper;
      // A second rail for the same fillet makes the choice ambiguous, so the test gives up rather
      // than take the later one.
      if (rail.edge) return false;
      rail = {edge, vertex};
    }
  return lower.edge && upper.edge && RecordAlongRails(meeting, upper, lower, nullptr);
}

// The fillet of side B is the upper one when both run the same way.
bool ZavRfoCasc::RecordAlongRails(const ZavRfoMeeting& meeting, const Rail& upper, const Rail& lower,
                                  const ZavTopRfoFac* beside) {
  constexpr double SameWay = ZavMathPI / 9;
  const ZavTopRfoVtx* farEnd = upper.edge->GetOtherVertex(upper.vertex);
  // Compares the upper rail at its far end with the lower rail at the shared vertex; up to 20
  // degrees apart still counts as the same way, in either sense.
  if (!upper.edge->GetTangent(farEnd).IsParallel(lower.edge->GetTangent(lower.vertex), SameWay)) return false;
  ZavTopRfoFac* second = FindSupportBeside(meeting.b, meeting.faceB, beside);
  return second && Record(meeting.bundleB, meeting.bundleA, lower.edge->GetOtherFace(meeting.faceA), second);
}

bool ZavRfoCasc::CheckCross(const ZavRfoMeeting& meeting) {
  ZavTopRfoVtx *crossing = meeting.edge->GetStVertex(), *plain = meeting.edge->GetEnVertex();
  if (EndsAt(crossing) != Crossing) std::swap(crossing, plain);
  ZavTopRfoEdg *inner = SmoothEdgeAt(crossing), *rail = SmoothEdgeAt(plain);
  // One end has the counts 3/1 and the other 2/1, so each must have exactly one smooth edge;
  // anything else contradicts the counts.
  if (!inner || !rail) ThrowBadTopology();
  const bool isA = HasLabel(inner, meeting.faceA, ZavRfoBone::Internal);
  if (!isA && !HasLabel(inner, meeting.faceB, ZavRfoBone::Internal)) return false;
  // The fillet that goes on past the crossing, where the smooth edge is internal to it, becomes
  // side A. The rail at the plain end must then be a support edge of the other one.
  const ZavRfoMeeting sides = isA ? meeting : Turned(meeting);  // side A is the upper fillet
  if (!HasLabel(rail, sides.faceB, ZavRfoBone::Support)) return false;
  ZavListPtrZavTopRfoEdg supports;
  sides.faceA->GetEdgesWithLabel(supports, ZavRfoBone::Support);
  return supports.Size() == 1 &&
         Record(sides.bundleA, sides.bundleB, rail->GetOtherFace(sides.faceB), supports[1]->GetOtherFace(sides.faceA));
}

// A straight fillet under a longer one: one rests on a plane parallel to a support of the other, which only one end
// reaches.
bool ZavRfoCasc::CheckSingleEdge(const ZavRfoMeeting& meeting) {
  const bool cylinderA = meeting.faceA->IsCylinder(), cylinderB = meeting.faceB->IsCylinder();
  // Exactly one of the two faces must be a cylinder. Two cylinders are an ordinary no, none at all
  // is recorded as an anomaly.
  if (cylinderA == cylinderB) {
    if (!cylinderA) AddAnomaly();
    return false;
  }
  const ZavRfoMeeting sides = cylinderA ? meeting : Turned(meeting);  // side A is the straight one
  if (sides.b->GetNbFaces() < 2) return false;
  ZavTopRfoFac *planeB = PlaneOfSide(sides.b, 1), *otherB = PlaneOfSide(sides.b, 2);
  // True when both sides rest on a lone plane or neither does. Exactly one such plane is needed,
  // as it is the one compared with the supports of side A.
  if (!planeB == !otherB) return false;
  if (!planeB) planeB = otherB;
  ZavListPtrZavTopRfoFac parallel;
  for (const int side : {1, 2})
    if (ZavTopRfoFac* plane = PlaneOfSide(sides.a, side); plane && plane->IsParallelPlane(planeB, GetAngleTolerance()))
      parallel.Append(plane);
  if (parallel.Size() > 1) ThrowBadTopology();
  if (parallel.IsEmpty()) return false;
  // The parallel plane must touch the edge at one end alone; if both vertices or neither lie on
  // it, there is no upper and lower fillet to tell apart.
  if (meeting.edge->GetStVertex()->HasFace(parallel[1]) == meeting.edge->GetEnVertex()->HasFace(parallel[1]))
    return false;
  return Record(sides.bundleB, sides.bundleA, parallel[1], planeB);
}

// --- Corners ----------------------------------------------------------------------------------------------------

bool ZavRfoCasc::CheckCorner(const ZavRfoMeeting& meeting) {
  ZavTopRfoVtx *corner = meeting.edge->GetStVertex(), *plain = meeting.edge->GetEnVertex();
  if (EndsAt(corner) != Corner) std::swap(corner, plain);
  const ZavTopRfoEdg* rail = SmoothEdgeAt(plain);
  if (!rail) ThrowBadTopology();
  // The rail must belong to exactly one of the two faces. That face is the lower fillet and
  // becomes side B.
  if (rail->HasFace(meeting.faceA) == rail->HasFace(meeting.faceB)) return false;
  const ZavRfoMeeting sides = rail->HasFace(meeting.faceB) ? meeting : Turned(meeting);  // side A is the upper fillet
  const int nb1 = sides.a->CountSupportNeighbours1(sides.faceA), nb2 = sides.a->CountSupportNeighbours2(sides.faceA);
  // With one support beside the face on each side, the corner is judged like a single edge.
  // Otherwise one support in all is required: 1 and 0 go on, 0 and 0 or 2 and 0 do not.
  if (nb1 == 1 && nb2 == 1) return CheckSingleEdge(meeting);
  if (nb1 + nb2 != 1) return false;
  ZavTopRfoFac* support = nb1 == 1 ? sides.a->GetSupportRfoFac1(1) : sides.a->GetSupportRfoFac2(1);
  if (!sides.a->IsSoleSupport(support) || corner->GetNbFaces() != 3) return false;
  ZavTopRfoFac* third = nullptr;
  for (ZavTopRfoFac* face : corner->GetFaces())
    if (face != meeting.faceA && face != meeting.faceB) third = face;
  ZavTopRfoFac* lowerSupport = rail->GetOtherFace(sides.faceB);
  // Both supports must be parallel to the third face at the corner, and ten times more closely
  // than the usual tolerance asks. Being parallel to the same face, the two lie parallel to each
  // other as well.
  const double same = GetAngleTolerance() / 10;
  return third && lowerSupport->IsParallelPlane(third, same) && support->IsParallelPlane(third, same) &&
         Record(sides.bundleA, sides.bundleB, lowerSupport, support);
}

// --- Staircases: several sharp edges in a row between the two fillets -------------------------------------------

bool ZavRfoCasc::IsFourFaceVertex(const ZavTopRfoVtx* vertex, const ZavRfoMeeting& meeting) {
  const ZavListPtrZavTopRfoFac& faces = vertex->GetFaces();
  return faces.Size() == 4 && std::all_of(faces.begin(), faces.end(), [&](const ZavTopRfoFac* face) {
           ZavRfoBone* bone = face->GetRibbon() ? face->GetRibbon()->CastToBone() : nullptr;
           return bone && (meeting.bundleA->Contains(bone) || meeting.bundleB->Contains(bone));
         });
}

ZavTopRfoEdg* ZavRfoCasc::FindNextStep(const ZavTopRfoVtx* stepVertex, const ZavTopRfoEdg* from) {
  const ZavListPtrZavTopRfoEdg& around = stepVertex->GetEdges();
  // The result is dereferenced without a test, so the vertex must have passed IsStepVertex: its
  // two sharp edges mean that there is another one besides from.
  return *std::find_if(around.begin(), around.end(),
                       [&](const ZavTopRfoEdg* edge) { return edge != from && !edge->HasSharpnessKind2(); });
}

bool ZavRfoCasc::IsStepVertex(const ZavTopRfoVtx* vertex, const ZavRfoMeeting& meeting) const {
  int nbSharp = 0, smoothA = 0, smoothB = 0;
  for (const ZavTopRfoEdg* edge : vertex->GetEdges()) {
    if (edge->GetNbFaces() != 2) return false;
    ZavRfoBone* bones[2];
    for (const int i : {0, 1}) {
      const ZavRfoRibbon* ribbon = edge->GetFace(i + 1)->GetRibbon();
      bones[i] = ribbon ? const_cast<ZavRfoRibbon*>(ribbon)->CastToBone() : nullptr;
      if (!bones[i]) return false;
    }
    const bool inA = meeting.bundleA->Contains(bones[0]), inB = meeting.bundleB->Contains(bones[0]);
    if (edge->HasSharpnessKind2()) {
      // A smooth edge has to stay within one ribbon of the two bundles. A sharp one counts as a
      // step just when its faces belong to different bundles.
      if (bones[0] != bones[1] || (!inA && !inB)) return false;
      ++(inA ? smoothA : smoothB);
    } else if ((inA && meeting.bundleB->Contains(bones[1])) || (inB && meeting.bundleA->Contains(bones[1]))) {
      ++nbSharp;
    }
  }
  return nbSharp == 2 && smoothA == 1 && smoothB == 1;
}

bool ZavRfoCasc::CheckStaircase(const ZavRfoMeeting& meeting) {
  constexpr int Between = ZavRfoBone::EndBetweenInternals;
  const int labelA = meeting.edge->GetFaceLabel(meeting.faceA), labelB = meeting.edge->GetFaceLabel(meeting.faceB);
  if (labelA == labelB || (labelA != Between && labelB != Between)) return false;
  const ZavRfoMeeting sides = labelA == Between ? meeting : Turned(meeting);  // side A is the upper fillet
  ZavListPtrZavTopRfoEdg edges;
  sides.faceA->GetEdges(edges, 0);
  if (edges.Size() != 4) return false;

  // From the first edge both ways, as long as the steps go on.
  ZavListPtrZavTopRfoEdg steps{meeting.edge};
  ZavListPtrZavTopRfoVtx ends;
  for (ZavTopRfoVtx* vertex : {meeting.edge->GetStVertex(), meeting.edge->GetEnVertex()}) {
    const ZavTopRfoEdg* edge = meeting.edge;
    // The neighbourhood is computed for each new vertex before IsStepVertex reads its edges. The
    // walk stops at the first vertex that is no step, which is kept in ends; a row that comes back
    // to a step it already holds is bad topology.
    for (vertex->ComputeNeighbourhood(); IsStepVertex(vertex, meeting); vertex->ComputeNeighbourhood()) {
      ZavTopRfoEdg* next = FindNextStep(vertex, edge);
      if (!steps.AppendIfAbsent(next)) ThrowBadTopology();
      vertex = next->GetOtherVertex(vertex);
      edge = next;
    }
    ends.Append(vertex);
  }
  if (steps.Size() < 2) return false;

  ZavTopRfoFac *upperSupport = nullptr, *lowerSupport = nullptr;
  for (ZavTopRfoEdg* step : steps) {
    // Marks the steps as judged, so that CheckEdge does not start again from another step of the
    // same staircase.
    _Judged.Insert(step);
    ZavRfoMeeting at;
    if (!at.Find(sides.bundleA, sides.bundleB, step)) return false;
    at.a->ClassifyFaceEdges(at.faceA), at.b->ClassifyFaceEdges(at.faceB);
    ZavListPtrZavTopRfoEdg rails;
    at.faceA->GetEdgesWithLabel(rails, ZavRfoBone::Support);
    if (rails.Size() != 1) ThrowBadTopology();
    ZavTopRfoFac* support = rails[1]->GetOtherFace(at.faceA);
    // The upper fillet must rest on one and the same face along all steps. The lower support is
    // instead read from rails that touch an end of the row, since the rails in between belong to
    // the steps.
    if (upperSupport && upperSupport != support) ThrowBadTopology();
    upperSupport = support;
    rails.RemoveAll();
    at.faceB->GetEdgesWithLabel(rails, ZavRfoBone::Support);
    for (const ZavTopRfoEdg* rail : rails)
      if (ends.Contains(rail->GetStVertex()) || ends.Contains(rail->GetEnVertex()))
        lowerSupport = rail->GetOtherFace(at.faceB);
  }
  return Record(sides.bundleA, sides.bundleB, lowerSupport, upperSupport);
}

// --- The outcome ------------------------------------------------------------------------------------------------

void ZavRfoCasc::ComputeResult() {
  // The result can be built once; a second call with a filled list throws.
  if (!_Result.IsEmpty()) ThrowInvalidInput();
  for (const Found& found : _Found) _Result.AppendIfAbsent(found.upper);
  if (_Result.Size() < 2) return;
  const auto isOnTop = [&](const ZavRibBFil* upper) {
    // Takes the first entry of this upper bundle, which exists because _Result was filled from
    // _Found. The bundle stays if nothing is linked above it and its second face is not the first
    // face of any entry.
    const auto own =
        std::find_if(_Found.begin(), _Found.end(), [&](const Found& found) { return found.upper == upper; });
    return !upper->HasCascadePrev() &&
           std::none_of(_Found.begin(), _Found.end(), [&](const Found& found) { return found.first == own->second; });
  };
  ZavListPtrZavRibBFil top;
  for (ZavRibBFil* upper : _Result)
    if (isOnTop(upper)) top.Append(upper);
  _Result = top;
}

void ZavRfoCasc::Propagate() {
  for (ZavRibBFil* bundle : _Result)
    if (!bundle->IsEmpty()) bundle->PropagateCascade();
}
