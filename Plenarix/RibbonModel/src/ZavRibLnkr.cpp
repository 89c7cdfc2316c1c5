/*
 * Decides, for two ribbon bundles that meet at an edge, which ribbon comes first, and records this
 * on both ribbons and both bundles. Each public reason follows the same path: Meet finds the two
 * ribbons and bars edges already judged for that reason, a test of its own picks the first ribbon,
 * and Link stores the pair in both directions. LinkRSCO differs in storing an equal rank with no
 * first. The judged edges are kept in members, one set for each reason, so asking again about an
 * edge gives false.
 */
#include "ZavRibLnkr.h"

#include <algorithm>

#include "HoxTkCompatCtx.h"
#include "ZavCell.h"
#include "ZavHoxnull.h"
#include "ZavRibBFil.h"
#include "ZavRibBone.h"
#include "ZavRibContainer.h"
#include "ZavRiloFilletOrderUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavTopRibEdg.h"
#include "ZavTopRibFac.h"
#include "ZavTopRibSki.h"
#include "ZavTopRibVtx.h"
#include "ZavTopRibWir.h"
#include "ZavfynProjectPilot.h"

// How a reason is recorded on ribbons and on bundles.
struct ZavRibLnkr::Kind {
  // Link calls the Lo functions on the first ribbon and its bundle with the other side as
  // argument, and the Hi functions on the other side with the first.
  void (ZavRibBone::*boneLo)(ZavRibBone*);
  void (ZavRibBone::*boneHi)(ZavRibBone*);
  void (ZavRibBFil::*bundleLo)(ZavRibBFil*);
  void (ZavRibBFil::*bundleHi)(ZavRibBFil*);
  bool (ZavRibBone::*isHi)(const ZavRibBone*) const;

  static const Kind step, ppln, trtg, sRad, ntch;
};
// Builds the five pointers from one name, in the order of the fields of Kind; a new kind therefore
// needs the Lo and Hi adders in both classes and the Hi query in ZavRibBone.
#define ZAV_LINK_KIND(Name)                                                                                         \
  {                                                                                                                 \
    &ZavRibBone::Add##Name##Lo, &ZavRibBone::Add##Name##Hi, &ZavRibBFil::Add##Name##Lo, &ZavRibBFil::Add##Name##Hi, \
        &ZavRibBone::Is##Name##Hi                                                                                   \
  }
const ZavRibLnkr::Kind ZavRibLnkr::Kind::step = ZAV_LINK_KIND(Step);
const ZavRibLnkr::Kind ZavRibLnkr::Kind::ppln = ZAV_LINK_KIND(Ppln);
const ZavRibLnkr::Kind ZavRibLnkr::Kind::trtg = ZAV_LINK_KIND(Trtg);
const ZavRibLnkr::Kind ZavRibLnkr::Kind::sRad = ZAV_LINK_KIND(SRad);
const ZavRibLnkr::Kind ZavRibLnkr::Kind::ntch = ZAV_LINK_KIND(Ntch);
#undef ZAV_LINK_KIND

ZavRibLnkr::ZavRibLnkr(ZavRibContainer* container)
    : ZavRibPhoto(container, container->GetModel().linker),
      _PhotoLevel(ZavMathDebug::integerGetEnv(container->GetModel().photoSetting)) {}

// False for an edge that was judged before, or that lies beside no two ribbons.
bool ZavRibLnkr::Meet(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge, Edges& judged, Meeting& meeting) const {
  if (!a || !b || !edge) return ZavHoxnull(), false;
  // The edge is entered before the search, so it counts as judged even when no two ribbons are
  // found.
  return judged.Insert(edge) && meeting.Find(a, b, edge);
}

bool ZavRibLnkr::IsLinked(const Meeting& meeting, const Kind& kind) {
  // Asks both ways, since either ribbon may have come first.
  return (meeting.a->*kind.isHi)(meeting.b) || (meeting.b->*kind.isHi)(meeting.a);
}

// Nothing without a first one.
bool ZavRibLnkr::Link(const Meeting& meeting, const Kind& kind, const ZavRibBone* first) {
  if (!first) return false;
  // The first one has to belong to the meeting: whatever is not meeting.a is taken for meeting.b.
  const bool isA = first == meeting.a;
  ZavRibBone *bone = isA ? meeting.a : meeting.b, *other = isA ? meeting.b : meeting.a;
  ZavRibBFil *bundle = isA ? meeting.bundleA : meeting.bundleB, *otherBundle = isA ? meeting.bundleB : meeting.bundleA;
  (bone->*kind.boneLo)(other);
  (other->*kind.boneHi)(bone);
  (bundle->*kind.bundleLo)(otherBundle);
  (otherBundle->*kind.bundleHi)(bundle);
  return true;
}

// --- Notches ----------------------------------------------------------------------------------------------------

bool ZavRibLnkr::LinkNtch(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  if (edge && edge->HasSharpnessKind2()) ThrowInvalidInput();
  Meeting meeting;
  if (!Meet(a, b, edge, _Ntch, meeting)) return false;
  if (meeting.a->IsTritangent() || meeting.b->IsTritangent() || IsLinked(meeting, Kind::ntch)) return false;
  const bool notchA = meeting.a->IsNotchEdge(edge), notchB = meeting.b->IsNotchEdge(edge);
  // Only one ribbon can be the notched one: both at once is a topology error, and neither means no
  // notch. The ribbon without the notch comes first in the link.
  if (notchA && notchB) ThrowBadTopology();
  if (!notchA && !notchB) return false;
  ZavRibBone *notched = notchA ? meeting.a : meeting.b, *other = notchA ? meeting.b : meeting.a;
  if (!CheckNotch(notched, other, edge)) return false;
  if (_PhotoLevel == 1) {
    SetObjects({meeting.a, meeting.b}, 1);
    Extract();
    SaveAs("RFO_Notche_" + std::to_string(edge->GetCell()->GetTag()));
  }
  return Link(meeting, Kind::ntch, other);
}

// Both ends need exactly four edges. The faces around them are classified for whichever ribbon
// holds them before IsNotchVertex reads the labels.
bool ZavRibLnkr::CheckNotch(ZavRibBone* notched, ZavRibBone* other, const ZavTopRibEdg* edge) const {
  ZavTopRibVtx *start = edge->GetStVertex(), *end = edge->GetEnVertex();
  for (const ZavTopRibVtx* vertex : {start, end}) {
    if (vertex->GetNbEdges() != 4) return false;
    for (ZavTopRibFac* face : vertex->GetFaces())
      if (notched->ContainsFace(face))
        notched->ClassifyFaceEdges(face);
      else if (other->ContainsFace(face))
        other->ClassifyFaceEdges(face);
  }
  return IsNotchVertex(start, notched, other, edge) && IsNotchVertex(end, notched, other, edge);
}

// The other ribbon goes on and ends there, the notched one has its support.
bool ZavRibLnkr::IsNotchVertex(const ZavTopRibVtx* vertex, const ZavRibBone* notched, const ZavRibBone* other,
                               const ZavTopRibEdg* edge) const {
  // With four edges at the vertex and the common one skipped, the three left must fill the three
  // roles one each, since an edge takes only the first role that fits it.
  bool goesOn = false, ends = false, supports = false;
  for (const ZavTopRibEdg* each : vertex->GetEdges()) {
    if (each == edge) continue;
    const int label = other->GetEdgeLabel(each);
    if (label == ZavRibBone::Internal)
      goesOn = true;
    else if (label == ZavRibBone::EndBetweenInternals || label == ZavRibBone::RingCap || label == ZavRibBone::FlatKeep)
      ends = true;
    else if (notched->GetEdgeLabel(each) == ZavRibBone::Support)
      supports = true;
  }
  return goesOn && ends && supports;
}

// --- Parallel planes --------------------------------------------------------------------------------------------

bool ZavRibLnkr::LinkPpln(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  if (edge && edge->HasSharpnessKind2()) ThrowInvalidInput();
  Meeting meeting;
  if (!Meet(a, b, edge, _Ppln, meeting) || IsLinked(meeting, Kind::ppln)) return false;
  return Link(meeting, Kind::ppln, FindPplnWinner(meeting));
}

// Two cylinders inside corners, on parallel planes: the one whose plane does not reach the edge ends on the other.
ZavRibBone* ZavRibLnkr::FindPplnWinner(const Meeting& meeting) {
  if (!meeting.edge->IsConvex() || meeting.a->IsConvexBone() || meeting.b->IsConvexBone() ||
      !meeting.faceA->IsCylinder() || !meeting.faceB->IsCylinder())
    return nullptr;
  using Planes = ZavListPtrZavTopRibFac;
  // Collects the planes that support a ribbon on its two sides; a failing GetOnlySupport on either
  // side, or no plane at all, rules the pair out.
  const auto getPlanes = [](ZavRibBone* bone, const ZavTopRibFac* face, Planes& planes) {
    for (const int side : {1, 2}) {
      ZavTopRibFac* support;
      if (!bone->GetOnlySupport(side, face, support)) return false;
      if (support && support->IsPlane()) planes.Append(support);
    }
    return !planes.IsEmpty();
  };
  Planes planesA, planesB;
  if (!getPlanes(meeting.a, meeting.faceA, planesA) || !getPlanes(meeting.b, meeting.faceB, planesB)) return nullptr;
  ZavTopRibFac *planeA = nullptr, *planeB = nullptr;
  for (ZavTopRibFac* ofA : planesA)
    for (ZavTopRibFac* ofB : planesB) {
      if (!ofA->GetPlaneNormal().IsParallel(ofB->GetPlaneNormal(), GetAngleTolerance())) continue;
      // A second parallel pair would leave the choice open, so it is noted as an anomaly and
      // neither ribbon wins.
      if (planeA) return AddAnomaly(), nullptr;
      planeA = ofA, planeB = ofB;
    }
  if (!planeA) return nullptr;

  ZavTopRibVtx *start = meeting.edge->GetStVertex(), *end = meeting.edge->GetEnVertex();
  start->ComputeNeighbourhood(), end->ComputeNeighbourhood();
  const bool startA = start->HasFace(planeA), endA = end->HasFace(planeA), startB = start->HasFace(planeB),
             endB = end->HasFace(planeB);
  // No decision when one plane holds both ends of the edge, or both planes hold the same end. If
  // planeA holds just the start and planeB neither end, meeting.b comes first.
  if ((startA && endA) || (startB && endB) || (startA && startB) || (endA && endB)) return nullptr;
  return startA || endA ? meeting.b : startB || endB ? meeting.a : nullptr;
}

// --- Same rank, and radii ---------------------------------------------------------------------------------------

bool ZavRibLnkr::LinkRSCO(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  if (edge && edge->HasSharpnessKind2()) ThrowInvalidInput();
  // Bundles already known to be of equal rank are turned away before Meet, so this edge is not
  // marked as judged.
  if (a && b && (a->IsRSCO(b) || b->IsRSCO(a))) return false;
  Meeting meeting;
  if (!Meet(a, b, edge, _RSCO, meeting) || !ZavRiloFilletOrderUtilities::HaveSamePriorityForCriteriaRSCO(
                                               GetSoftwareConfiguration(), GetInputBody(), meeting.a->GetBoneFillet(),
                                               meeting.b->GetBoneFillet(), GetResolution()))
    return false;
  // Equal rank has no direction, so each side records the other.
  meeting.a->AddRSCO(meeting.b), meeting.b->AddRSCO(meeting.a);
  a->AddRSCO(b), b->AddRSCO(a);
  return true;
}

bool ZavRibLnkr::LinkSRad(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  if (edge && edge->HasSharpnessKind2()) ThrowInvalidInput();
  Meeting meeting;
  if (!Meet(a, b, edge, _SRad, meeting) || IsLinked(meeting, Kind::sRad) || meeting.a->IsVariableRadius() ||
      meeting.b->IsVariableRadius())
    return false;
  // The smaller radius comes first if the gap is at least 100 times the resolution: at a
  // resolution of 0.001, radii 5 and 5.05 stay unlinked, while 5 and 8 put the 5 first.
  const double difference = meeting.b->GetRadius() - meeting.a->GetRadius();
  if (std::abs(difference) < 100 * GetResolution()) return false;
  return Link(meeting, Kind::sRad, difference > 0 ? meeting.a : meeting.b);
}

// --- Smooth transitions -----------------------------------------------------------------------------------------

bool ZavRibLnkr::LinkStep(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  // Takes only the edges that LinkNtch, LinkPpln, LinkRSCO and LinkSRad refuse.
  if (edge && !edge->HasSharpnessKind2()) ThrowInvalidInput();
  Meeting meeting;
  if (!Meet(a, b, edge, _Step, meeting) || IsLinked(meeting, Kind::step)) return false;
  // Ordering the two pointers gives one key for the pair whichever comes first, so ribbons that
  // meet along several edges are decided at the first of them only.
  const std::pair<const ZavRibBone*, const ZavRibBone*> pair = std::minmax(meeting.a, meeting.b, std::less<>());
  if (!_StepPairs.insert(pair).second) return false;
  return Link(meeting, Kind::step, FindStepWinner(meeting.a, meeting.b));
}

// The tie-breaks apply only if HasStepPriority leaves the pair undecided and neither ribbon is
// tritangent or of variable radius. The first that separates them wins: smaller radius, then a
// single face beyond the ring, then convexity, the last two only from their data levels on.
ZavRibBone* ZavRibLnkr::FindStepWinner(ZavRibBone* a, ZavRibBone* b) const {
  bool undecided = false;
  const ZavBoneFillet* first = ZavRiloFilletOrderUtilities::HasStepPriority(
      GetSoftwareConfiguration(), GetInputBody(), a->GetBoneFillet(), b->GetBoneFillet(), undecided);
  if (first) return first == a->GetBoneFillet() ? a : b;
  if (!undecided || a->IsTritangent() || b->IsTritangent() || a->IsVariableRadius() || b->IsVariableRadius())
    return nullptr;
  const double difference = b->GetRadius() - a->GetRadius();
  if (std::abs(difference) > 10 * GetResolution()) return difference > 0 ? a : b;
  if (!Reaches(ZavRfoLevel_StepTieBreaks)) return nullptr;
  const int supportsA = CountFacesBeyond(a, b), supportsB = CountFacesBeyond(b, a);
  // One face against several decides: counts 1 and 3 give a, 2 and 3 go on to the convexity test,
  // and a 0 means that the rings cannot be compared.
  if (supportsA > 0 && supportsB > 0 && (supportsA == 1) != (supportsB == 1)) return supportsA == 1 ? a : b;
  if (!Reaches(ZavRfoLevel_StepConvexity) || a->IsConvexBone() == b->IsConvexBone()) return nullptr;
  return a->IsConvexBone() ? a : b;
}

// Of two rings that share a border: how many faces lie across the other border of the first. 0 when they are no such
// rings.
int ZavRibLnkr::CountFacesBeyond(const ZavRibBone* ring, const ZavRibBone* other) {
  const ZavTopRibSki *skin = ring->GetSkin(), *otherSkin = other->GetSkin();
  if (!skin || !otherSkin || skin->GetNbWires() != 2 || otherSkin->GetNbWires() != 2) return 0;
  for (int i = 1; i <= 2; ++i)
    for (int k = 1; k <= 2; ++k) {
      if (!skin->GetWire(i)->IsTwinOf(otherSkin->GetWire(k))) continue;
      ZavListPtrZavTopRibFac beyond;
      // A ring has two wires, so 3 - i is the one that is not shared: 2 for 1, and 1 for 2.
      skin->GetNeighbourFacesAlong(skin->GetWire(3 - i), beyond);
      return beyond.Size();
    }
  return 0;
}

// --- Tritangent ribbons -----------------------------------------------------------------------------------------

bool ZavRibLnkr::LinkTrtg(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) {
  Meeting meeting;
  if (!Meet(a, b, edge, _Trtg, meeting) || IsLinked(meeting, Kind::trtg)) return false;
  // With just one tritangent ribbon, the other comes first, whatever the data level.
  if (meeting.a->IsTritangent() != meeting.b->IsTritangent())
    return Link(meeting, Kind::trtg, meeting.a->IsTritangent() ? meeting.b : meeting.a);
  if (!Reaches(ZavRfoLevel_LikeTritangents) || !meeting.a->IsTritangent()) return false;
  bool linked = false;
  // A failed Run is noted as an anomaly; the result is whatever the lambda had set by then.
  if (!HoxTkCompatCtx().Run([&] { linked = LinkTritangentPair(meeting); })) AddAnomaly();
  return linked;
}

// The one that ends on the side of the other.
bool ZavRibLnkr::LinkTritangentPair(const Meeting& meeting) {
  // The label of both edges beside the common one; 0 when they differ.
  const auto labelBeside = [&](ZavRibBone* bone, ZavTopRibFac* face) {
    // The labels read next belong to this classification, so it has to run first.
    bone->ClassifyFaceEdges(face);
    const int before = face->GetPreviousEdge(meeting.edge)->GetFaceLabel(face),
              after = face->GetNextEdge(meeting.edge)->GetFaceLabel(face);
    return before == after ? before : 0;
  };
  const int labelA = labelBeside(meeting.a, meeting.faceA), labelB = labelBeside(meeting.b, meeting.faceB);
  // Opposed labels decide: the ribbon whose two neighbouring edges are End comes first if those of
  // the other are both Support. Any other mix, 0 included, links nothing.
  if (labelA == ZavRibBone::End && labelB == ZavRibBone::Support) return Link(meeting, Kind::trtg, meeting.a);
  if (labelB == ZavRibBone::End && labelA == ZavRibBone::Support) return Link(meeting, Kind::trtg, meeting.b);
  return false;
}
