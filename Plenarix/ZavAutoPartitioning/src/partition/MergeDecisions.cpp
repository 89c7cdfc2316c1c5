#include "MergeDecisions.h"

#include <numbers>

#include "ZavError.h"
#include "ZavJexTopoUtilities.h"
#include "ZavTolerance.h"
#include "ZavfynAPSweepDirectionQualityData.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynEdgeUtil.h"
#include "ZavfynProjectPilot.h"

using Decisions = MergeDecisions;
using Direction = ZavfynAPSweepDirection;
using Directions = Decisions::Directions;
using Faces = Decisions::Faces;
using Utilities = ZavRiloShapeUtilities;
using std::numbers::pi;

// --- Geometry ---------------------------------------------------------------------------------------------------

namespace {

// Whichever sides of the faces the volumes lie on.
bool ContinueEachOther(const ZavEdge* edge, const ZavFace* a, const ZavFace* b, double most) {
  ZavSurParam onA, onB;
  ZavMathVector ofA, ofB;
  const double middle = edge->GetLimits().GetMiddle();
  if (!edge->GetParamOnFace(a, middle, onA) || !edge->GetParamOnFace(b, middle, onB)) return false;
  if (!a->EvalNormal(onA, ofA) || !b->EvalNormal(onB, ofB)) return false;
  const double angle = ofA.GetAngleTo(ofB);
  return std::min(angle, pi - angle) <= most;
}

bool AreSmoothlyConnected(const Faces& a, const Faces& b) {
  ZavListPtrZavEdge edges;
  Utilities::GetCommonEdges(a, b, edges);
  return !edges.IsEmpty() && std::all_of(edges.begin(), edges.end(), [&](ZavEdge* edge) {
    Faces ofA, ofB;
    ZavJexTopoUtilities::GetConnectedFaceHT(a, {edge}, ofA);
    ZavJexTopoUtilities::GetConnectedFaceHT(b, {edge}, ofB);
    return ofA.Size() == 1 && ofB.Size() == 1 && ContinueEachOther(edge, ofA[1], ofB[1], pi / 6);
  });
}

bool AreEndsSmooth(const Direction& a, const Direction& b) {
  return AreSmoothlyConnected(a.GetStartFaces(), b.GetStartFaces()) &&
         AreSmoothlyConnected(a.GetTargetFaces(), b.GetTargetFaces());
}

// The corners of a face at both ends of one of its edges.
bool GetCornerAngles(const ZavEdge* edge, const ZavFace* face, double (&angles)[2]) {
  ZavEdge *before = nullptr, *after = nullptr;
  if (!ZavfynEdgeUtil::GetAdjacentEdgesOnFace(edge, face, before, after)) return false;
  const bool isReversed = edge->GetOrientationOn(face) == -1;
  angles[0] =
      ZavfynAPUtilities::ComputeCornerAngleInFace(edge->GetStartVertex(), edge, isReversed ? after : before, face);
  angles[1] =
      ZavfynAPUtilities::ComputeCornerAngleInFace(edge->GetEndVertex(), edge, isReversed ? before : after, face);
  return true;
}

// Walls that run on into each other must not bend outwards where they meet.
bool AreRibbonsStraight(const Direction& a, const Direction& b, const Faces& between) {
  constexpr double Most = pi + ZavfynAPUtilities::Flat;
  const Faces ofA = a.GetRibbonFaces().Difference(between), ofB = b.GetRibbonFaces().Difference(between);
  ZavListPtrZavEdge edges;
  Faces onA, onB;
  Utilities::GetCommonBoundingEdges(ofA, ofB, edges, &onA, &onB);
  for (int i = 1; i <= edges.Size(); ++i) {
    if (!ContinueEachOther(edges[i], onA[i], onB[i], ZavGetDefaultTolerance().GetAngle())) continue;
    double atA[2], atB[2];
    if (!GetCornerAngles(edges[i], onA[i], atA) || !GetCornerAngles(edges[i], onB[i], atB)) return true;
    if (atA[0] + atB[0] >= Most || atA[1] + atB[1] >= Most) return false;
  }
  return true;
}

// Leaves the directions that have a partner. A partner may serve several.
template <class Fits>
void PairUp(Directions& first, Directions& second, Fits fits) {
  const Directions all = first, others = second;
  first.RemoveAll(), second.RemoveAll();
  for (Direction* direction : all)
    for (Direction* other : others) {
      if (!fits(*direction, *other)) continue;
      first.Append(direction), second.Append(other);
      break;
    }
}

bool IsBad(const ZavfynAPSweepableBody* volume) {
  double grade = 0;
  volume->GetBestQualityGrade(grade);
  return grade < 0.5 - ZavGetDefaultTolerance().GetResolution();
}

}  // namespace

// --- Volumes that cannot be swept -------------------------------------------------------------------------------

bool Decisions::IsUnsweepable(const Interface& interface) {
  return interface.bodies.Size() == 2 && !interface.bodies[1]->HasSweepDirection() &&
         !interface.bodies[2]->HasSweepDirection();
}

bool Decisions::IsOfLowQuality(const Interface& interface) {
  if (interface.bodies.Size() != 2) return false;
  const auto isBad = [](const Body* volume) { return !volume->HasSweepDirection() || IsBad(volume); };
  return isBad(interface.bodies[1]) && isBad(interface.bodies[2]);
}

// --- Side by side -----------------------------------------------------------------------------------------------

// The targets must lie on the outside, or all on one neighbour: they take the mesh of the start.
bool Decisions::HaveMixedTargets(const Direction& a, const Direction& b, const Group& pair) const {
  Faces targets = a.GetTargetFaces();
  targets.Append(b.GetTargetFaces());
  Group others;
  bool isFree = false;
  for (const Interface* interface : _Interfaces) {
    if (!targets.Contains(interface->face)) continue;
    isFree = isFree || interface->bodies.Size() == 1;
    if (interface->bodies.Size() > 1) others.AppendIfAbsent(interface->bodies.Difference(pair));
  }
  return others.Size() > 1 || (isFree && !others.IsEmpty());
}

static bool HasRibbonGrade(const Direction& direction) {
  if (!direction.GetQualityData()) ZAV_THROW(InvalidInternalData);
  return direction.GetQualityData()->ribbonMaxDivergenceGrade > ZavGetDefaultTolerance().GetEpsilonAngle();
}

// Elsewhere than at the wall between them.
static bool TouchElsewhere(const ZavfynAPSweepableBody& body, const ZavListPtr<ZavfynAPSweepableBody>& group,
                           const Faces& between) {
  const auto edgesOf = [](const Faces& faces) {
    ZavListPtrZavEdge edges;
    Utilities::GetEdgesFromFaces(faces, edges);
    return edges;
  };
  Faces ofGroup;
  for (const auto* member : group) ofGroup.AppendIfAbsent(member->GetFaces());
  const ZavListPtrZavEdge own = edgesOf(body.GetFaces()).Difference(edgesOf(between));
  const ZavListPtrZavEdge others = edgesOf(ofGroup).Difference(edgesOf(ofGroup.Intersection(body.GetFaces())));
  return Utilities::HaveCommonElements(own, others);
}

bool Decisions::IsRibbonCompatible(const Interface& interface) {
  if (interface.bodies.Size() != 2 || _Processed.Contains(interface.face)) return false;
  Body *first = interface.bodies[1], *second = interface.bodies[2];
  const Faces between = first->GetInterfaceFacesWith(second);
  Directions ofFirst = first->GetBestSweepDirectionsWithRibbonFaces(between),
             ofSecond = second->GetBestSweepDirectionsWithRibbonFaces(between);
  PairUp(ofFirst, ofSecond, [&](const Direction& a, const Direction& b) {
    return AreEndsSmooth(a, b) && !HaveMixedTargets(a, b, {first, second});
  });
  if (ofFirst.IsEmpty()) return false;
  if (GetWeekVersioning("AP_AutoMergeQuality") && ofFirst.Size() == 1 &&
      (!HasRibbonGrade(*ofFirst[1]) || !HasRibbonGrade(*ofSecond[1])))
    return false;
  Table table;
  table[first] = ofFirst;
  table[second] = ofSecond;
  if (!AgreeOn(table, first, second, between)) return false;
  const Group *groupOfFirst = GetGroup(first), *groupOfSecond = GetGroup(second);
  if (groupOfSecond && TouchElsewhere(*first, *groupOfSecond, between)) return false;
  if (groupOfFirst && TouchElsewhere(*second, *groupOfFirst, between)) return false;
  for (Body* body : {first, second}) PropagateInGroup(body, table);
  Accept(table, first, second, between);
  return true;
}

// What is joined already has to go the same way.
void Decisions::PropagateInGroup(Body* start, Table& table) {
  const Group* group = GetGroup(start);
  if (!group) return;
  constexpr int MostSteps = 1000;
  Group changed{start};
  const auto directionsOf = [&](Body* body) {
    return table.Contains(body) ? table.Locate(body) : body->GetSweepDirections();
  };
  for (int step = 0; !changed.IsEmpty() && step < MostSteps; ++step) {
    Body* body = changed[1];
    changed.Remove(body);
    for (Body* member : *group) {
      if (member == body || body->GetInterfaceFacesWith(member).IsEmpty()) continue;
      Directions own = directionsOf(body), others = directionsOf(member);
      const int before = own.Size(), othersBefore = others.Size();
      PairUp(own, others, AreEndsSmooth);
      if (own.Size() != before) changed.AppendIfAbsent(body);
      if (others.Size() != othersBefore) changed.AppendIfAbsent(member);
      table[body] = own, table[member] = others;
    }
  }
}

// --- One after the other ----------------------------------------------------------------------------------------

bool Decisions::IsStartTargetCompatible(const Interface& interface, const Faces& inconsistent) {
  if (interface.bodies.Size() != 2 || _Processed.Contains(interface.face)) return false;
  Body *first = interface.bodies[1], *second = interface.bodies[2];
  const Faces between = first->GetInterfaceFacesWith(second);
  if (Utilities::HaveCommonElements(between, inconsistent)) return false;
  Directions ofFirst = first->GetBestSweepDirectionsWithStartTargetFaces(between),
             ofSecond = second->GetBestSweepDirectionsWithStartTargetFaces(between);
  PairUp(ofFirst, ofSecond, [&](const Direction& a, const Direction& b) {
    const auto meets = [&](const Faces& end, const Faces& other) {
      return end.IsSameSet(between) && other.IsSameSet(between);
    };
    return (meets(a.GetStartFaces(), b.GetTargetFaces()) || meets(a.GetTargetFaces(), b.GetStartFaces())) &&
           AreSmoothlyConnected(a.GetRibbonFaces(), b.GetRibbonFaces());
  });
  if (ofFirst.IsEmpty()) return false;
  Table table;
  table[first] = ofFirst;
  table[second] = ofSecond;
  if (!AgreeOn(table, first, second, between)) return false;
  const auto facesWith = [&](Body* body) {
    Faces faces = body->GetFaces();
    if (const Group* group = GetGroup(body))
      for (const Body* member : *group) faces.AppendIfAbsent(member->GetFaces());
    return faces;
  };
  if (!facesWith(first).Intersection(facesWith(second)).Difference(between).IsEmpty()) return false;
  Accept(table, first, second, between);
  return true;
}

// --- Decisions --------------------------------------------------------------------------------------------------

Decisions::Group* Decisions::GetGroup(const Body* body) {
  const auto holds = [&](const Group& group) { return group.Contains(body); };
  const auto found = std::find_if(_Groups.begin(), _Groups.end(), holds);
  return found == _Groups.end() ? nullptr : &*found;
}

// With each other and with all neighbours.
bool Decisions::AgreeOn(Table& table, Body* first, Body* second, const Faces& between) {
  if (ZavfynSweepDirectionCheckerOpe::CheckDirectionTable(table)) return false;
  Directions ofFirst = table[first], ofSecond = table[second];
  if (ofFirst.Size() != ofSecond.Size()) return !ofFirst.IsEmpty() && !ofSecond.IsEmpty();
  for (int i = ofFirst.Size(); i > 0; --i)
    if (!AreRibbonsStraight(*ofFirst[i], *ofSecond[i], between)) ofFirst.RemoveAt(i), ofSecond.RemoveAt(i);
  table[first] = ofFirst, table[second] = ofSecond;
  return !ofFirst.IsEmpty();
}

void Decisions::Accept(const Table& table, Body* first, Body* second, const Faces& between) {
  _Processed.Insert(between);
  for (const auto& [body, directions] : table) {
    Directions kept = directions;
    kept.RemoveDuplicates();
    body->SetSweepDirections(kept);
  }
  Group *ofFirst = GetGroup(first), *ofSecond = GetGroup(second);
  if (ofFirst && ofSecond) {
    if (ofFirst == ofSecond) return;
    ofFirst->Append(*ofSecond);
    _Groups.erase(_Groups.begin() + (ofSecond - _Groups.data()));
  } else if (ofFirst || ofSecond) {
    (ofFirst ? ofFirst : ofSecond)->AppendIfAbsent(Group{first, second});
  } else {
    _Groups.push_back({first, second});
  }
}
