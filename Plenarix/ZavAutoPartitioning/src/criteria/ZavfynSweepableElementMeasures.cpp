// Closure, side, size, smoothness and thickness of sweepable elements.

#include "ZavDistanceBodyBody.h"
#include "ZavMathBox.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynModifyFaceUtil.h"
#include "ZavfynSweepableElement.h"

using Utilities = ZavRiloShapeUtilities;

void ZavfynSweepableElementSmooth::Compute() {
  _Smooth = GetSweepableElement().GetRibbonSides().Size() == 1;
}

void ZavfynSweepableElementSize::Compute() {
  _Size = GetSweepableElement().GetBoundingBox().GetDiagonal();
}

// Full diagonal of the oriented box: half lengths 3, 4 and 12 have the norm 13, which gives 26.
double ZavfynSweepableElementSize::GetOrientedSize() const {
  return 2 * GetSweepableElement().GetOrientedBox().GetHalfLengths().Norm();
}

void ZavfynSweepableElementThickness::Compute() {
  ZavListPtrZavEdge atStart, atTarget;
  GetSweepableElement().GetStartTargetMeetingEdges(atStart, atTarget);
  const auto distance = ZavHoxCreateDistanceBodyBodyOp(atStart, atTarget);
  // A run that fails yields 0, so 0 can mean touching ends as well as no measurement.
  _Thickness = distance->Run() == 0 ? distance->GetDistance() : 0;
}

void ZavfynSweepableElementSideType::Compute() {
  const ZavMathPoint centre = GetSweepableElement().GetCenter();
  int in = 0, out = 0;
  for (ZavFace* face : GetSweepableElement().GetRibbonFaces()) {
    const ZavMathVector towardsMaterial =
        ZavfynModifyFaceUtil::ComputeNormalVsShell(face, GetSweepableElement().GetBody());
    // A face whose normal is about square to the line from the centre stays below the resolution
    // and counts as out.
    const bool pointsAway = (face->GetInnerPoint() - centre).Dot(towardsMaterial) > GetTolerance().GetResolution();
    ++(pointsAway ? in : out);
  }
  // Each face has one vote whatever its area, and a tie of 2 to 2 gives false.
  _IsIn = in > out;
}

// --- Closure ----------------------------------------------------------------------------------------------------

// Where the band's border at one end stops; nowhere when it closes.
static ZavListPtrZavVertex FreeEnds(const ZavListPtrZavEdge& meeting, const ZavListPtrZavFace& contacts,
                                    const ZavListPtrZavFace& ribbon) {
  // The band can meet an end partly in edges and partly through contact faces. Only both together
  // form the whole border; either one alone would seem to stop where the other goes on.
  ZavListPtrZavEdge border = meeting, alongContacts;
  Utilities::GetCommonEdges(contacts, ribbon, alongContacts);
  border.AppendIfAbsent(alongContacts);
  ZavListPtrZavVertex ends;
  Utilities::GetExtremities(border, ends);
  return ends;
}

void ZavfynSweepableElementClosureType::Compute() {
  const ZavfynSweepableElement& element = GetSweepableElement();
  ZavListPtrZavEdge atStart, atTarget;
  ZavListPtrZavFace startContacts, targetContacts;
  element.GetStartTargetMeetingEdges(atStart, atTarget);
  element.GetContactFacesByEnd(startContacts, targetContacts);
  // Reset before the early returns below, which would otherwise leave the answer of an earlier
  // run.
  _IsClosed = false;
  _ClosingEdges.RemoveAll();

  ZavListPtrZavEdge meeting = atStart;
  meeting.AppendIfAbsent(atTarget);
  ZavListPtrZavFace contacts = startContacts;
  contacts.AppendIfAbsent(targetContacts);
  std::vector<ZavListPtrZavEdge> edgeGroups;
  std::vector<ZavListPtrZavFace> faceGroups;
  Utilities::GetGroupsOfConnexEdges(meeting, edgeGroups);
  Utilities::GetGroupsOfConnexFaces(contacts, faceGroups);
  // Two separate rings make 2 groups and go on. A single group means that start and target
  // contacts hang together, which counts as open, without closing edges.
  if (edgeGroups.size() + faceGroups.size() == 1) return;  // both ends in one

  const ZavListPtrZavFace ribbon = element.GetRibbonFaces();
  const ZavListPtrZavVertex startEnds = FreeEnds(atStart, startContacts, ribbon),
                            targetEnds = FreeEnds(atTarget, targetContacts, ribbon);
  _IsClosed = startEnds.IsEmpty() && targetEnds.IsEmpty();
  if (_IsClosed) return;
  ZavListPtrZavEdge borders;
  Utilities::GetBorders(ribbon, borders);
  // A closing edge leads from a free end at the start to one at the target, in either direction.
  // Meeting edges are left out because they run along the ends.
  for (ZavEdge* edge : borders.Difference(meeting)) {
    ZavVertex *first, *last;
    edge->GetExtremities(first, last);
    if ((startEnds.Contains(first) && targetEnds.Contains(last)) ||
        (startEnds.Contains(last) && targetEnds.Contains(first)))
      _ClosingEdges.Append(edge);
  }
}
