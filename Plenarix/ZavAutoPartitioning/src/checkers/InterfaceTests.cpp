/*
 * Tests whether the interface faces on a swept element leave its sides and ends usable. Ribbon
 * sides that are split into several faces and touch an interface must consist of four-cornered
 * faces. Start and target are checked separately, and one usable end is enough. What fails is
 * recorded as an issue on the element, so the tests change the elements although they are const
 * themselves.
 */
#include "InterfaceTests.h"

#include <numbers>

#include "ZavfynAPUtilities.h"

using Side = ZavfynSweepableElementSide;
using std::numbers::pi;

// One loop with exactly four corners, none of them re-entrant. Vertices that only one face of the side and two sides of
// the element touch may bend twice as much without being a corner.
static bool IsQuadrangularFace(const ZavFace& face, const Side& side, const ZavfynSweepableElement& element) {
  constexpr double Flat = ZavfynAPUtilities::Flat;
  if (face.GetNbLoops() != 1) return false;
  ZavListPtrZavEdge edges;
  face.GetLoopEdges(1, edges);
  int corners = 0;
  for (int i = 1; i <= edges.Size(); ++i) {
    // The modulo closes the loop: with four edges, the fourth is followed by 4 % 4 + 1 = 1.
    const ZavEdge *edge = edges[i], *next = edges[i % edges.Size() + 1];
    // The vertex where the loop leaves the edge, which depends on how the face uses the edge.
    ZavVertex* vertex = edge->GetOrientationOn(&face) == -1 ? edge->GetStartVertex() : edge->GetEndVertex();
    const bool isAtRim = side.CountFacesAtVertex(vertex) == 1 && element.CountSidesAtVertex(vertex) == 2;
    const double flat = isAtRim ? 2 * Flat : Flat;
    const double turn = ZavfynAPUtilities::ComputeOrientedAngleInLoop(vertex, edge, next, &face);
    // Angles near 0 or 2 * pi run straight on. Outside that margin, 3 * pi / 2 counts as a corner
    // while pi / 2 is re-entrant and rejects the face.
    if (turn <= flat || turn >= 2 * pi - flat) continue;
    if (turn < pi - ZavGetDefaultTolerance().GetEpsilonAngle()) return false;
    ++corners;
  }
  return corners == 4;
}

bool InterfaceTests::CheckRibbonSides(const ZavfynSweepableElementGroup& group) const {
  bool arePrintable = true;
  for (ZavfynSweepableElement* element : group.GetSweepableElements())
    for (Side* side : element->GetRibbonSides()) {
      const ZavListPtrZavFace& faces = side->GetFaces();
      const auto isInterface = [&](const ZavFace* face) { return _Interfaces.Contains(face); };
      // A side of one face, or one without any interface face, needs no grid pattern.
      if (faces.Size() < 2 || std::none_of(faces.begin(), faces.end(), isInterface)) continue;
      ZavListPtrZavFace quadrangular;
      for (ZavFace* face : faces)
        if (IsQuadrangularFace(*face, *side, *element)) quadrangular.Append(face);
      if (quadrangular.Size() == faces.Size()) continue;
      // The loop goes on, so that every failing side gets its issue and not just the first.
      arePrintable = false;
      // The faces handed over are those that did pass as quadrangular.
      element->AddSideInterfaceIssue(side, ZavfynSweepableElement::GridPatternLack, quadrangular);
    }
  return arePrintable;
}

// Those that touch another volume than the first one does.
ZavListPtrZavFace InterfaceTests::GetFacesOfOtherNeighbours(const ZavListPtrZavFace& faces) const {
  const ZavBody* first = nullptr;
  ZavListPtrZavFace others;
  for (ZavFace* face : faces) {
    const auto holds = [&](const ZavBody* body) { return body->Contains(face); };
    const auto neighbour = std::find_if(_Neighbours.begin(), _Neighbours.end(), holds);
    // A face without a neighbour neither counts nor sets the first volume. For faces touching A,
    // nothing, B and A, the third alone is returned.
    if (neighbour == _Neighbours.end()) continue;
    if (!first) first = *neighbour;
    if (*neighbour != first) others.Append(face);
  }
  return others;
}

bool InterfaceTests::CheckEnd(const ZavListPtrZavFace& end, ZavListPtrZavFace& issues) const {
  // An empty end fails without issues, and a single face passes even if it is an interface.
  if (end.Size() < 2) return !end.IsEmpty();
  const ZavListPtrZavFace printed = end.Intersection(_Interfaces.GetList());
  if (printed.IsEmpty()) return true;
  // If 2 of 3 faces are interfaces, both are issues. If all 3 are, the end is still fine as long
  // as they touch the same volume.
  issues = printed.Size() < end.Size() ? printed : GetFacesOfOtherNeighbours(end);
  return issues.IsEmpty();
}

bool InterfaceTests::CheckStartTarget(const ZavfynSweepableElementGroup& group, bool& mayStartBeTarget,
                                      bool& mayTargetBeTarget) const {
  // Looks at the first element alone, so the group must not be empty. Issues of one end are
  // recorded even when the other makes the result true.
  ZavfynSweepableElement& element = *group.GetSweepableElements()[1];
  ZavListPtrZavFace startIssues, targetIssues;
  mayStartBeTarget = CheckEnd(element.GetStartFaces(), startIssues);
  mayTargetBeTarget = CheckEnd(element.GetTargetFaces(), targetIssues);
  if (!startIssues.IsEmpty()) element.AddStartInterfaceIssue(ZavfynSweepableElement::InterfaceIssue, startIssues);
  if (!targetIssues.IsEmpty()) element.AddTargetInterfaceIssue(ZavfynSweepableElement::InterfaceIssue, targetIssues);
  return mayStartBeTarget || mayTargetBeTarget;
}
