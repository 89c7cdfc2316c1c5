#include "SideSearch.h"

#include "TopologicalBasic.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"
#include "ZavLocalAnalysis2D.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPEdgeData.h"
#include "ZavfynProjectPilot.h"

using Utilities = ZavRiloShapeUtilities;

static constexpr int ManyFaces = 11;  // of one side, to be looked at more closely where that is switched on
static constexpr double Gentle = 30 * ZavDegreeToRadian;  // bends within one side
static constexpr double SharpConvex = 45 * ZavDegreeToRadian, SharpConcave = Gentle;

void SideSearch::HuntSides(ZavfynSweepableElementContext& context) const {
  ZavListPtrZavFace faces, selectedFillets;
  _Body.GetAllFaces(faces);
  ZavFaceHashTable done;
  for (ZavFace* seed : faces) {
    const Fillet* fillet = _Fillets.Find(seed);
    if (done.Contains(seed) || (fillet && !fillet->maySeed)) continue;
    const ZavListPtrZavFace selection = Select(seed);
    done.Insert(selection);
    if (fillet) selectedFillets.AppendIfAbsent(selection);
    const Groups groups = SplitByCurvature(selection);
    const auto kind = groups.size() > 1 ? ZavfynSweepableElementSide::PseudoSharp
                      : fillet          ? ZavfynSweepableElementSide::Fillet
                                        : ZavfynSweepableElementSide::Plain;
    for (const ZavListPtrZavFace& group : groups) context.AddSide(group, FindFilletsAround(group), kind);
  }
  context.RemoveStoppingFaces(selectedFillets);
}

// Fillets and other faces do not mix.
ZavListPtrZavFace SideSearch::Select(ZavFace* seed) const {
  ZavListPtrZavFace limits, selection;
  const bool isFillet = _Fillets.Contains(seed);
  if (isFillet) _Body.GetAllFaces(limits);
  for (const auto& [face, fillet] : _Fillets)
    if (!isFillet)
      limits.Append(face);
    else if (fillet.maySeed)
      limits.Remove(face);
  const double angle = Gentle + _Body.GetFactory()->GetTolerance()->GetEpsilonAngle();
  ZavRiloShapeSelectFacesWithAngleByConvexityPropagation(&_Body, {seed}, angle, angle, selection, &limits);
  return selection;
}

SideSearch::Groups SideSearch::SplitByCurvature(const ZavListPtrZavFace& faces) const {
  const ZavListPtrZavEdge sharp = GetSharpInternalEdges(faces);
  if (sharp.IsEmpty()) {
    const bool separates = faces.Size() >= ManyFaces && GetWeekVersioning("AP_CurvatureBasedSeparation", 0, false);
    return separates ? SeparateByCurvature(faces) : Groups{faces};
  }
  ZavListPtrZavFace around, first, second;
  _Body.GetBnddFaces(ChooseSplittingEdge(sharp), around);
  constexpr auto Among = ZavRiloShapeSelectFacePropagateMode::TangentAmong;
  ZavRiloShapeSelectFaces(&_Body, {around[1]}, Among, first, &faces);
  ZavRiloShapeSelectFaces(&_Body, {around[2]}, Among, second, &faces);
  if (Utilities::HaveCommonElements(first, second)) return {faces};
  Groups groups{first, second}, rest;
  Utilities::GetGroupsOfConnexFaces(faces.Difference(first).Difference(second), rest);
  for (const ZavListPtrZavFace& part : rest)
    for (const ZavListPtrZavFace& group : SplitByCurvature(part)) groups.push_back(group);
  return groups;
}

static double CurvatureAcross(const ZavEdge& edge, const ZavFace& face, double parameter) {
  ZavSurParam at;
  ZavMathVector along, normal;
  if (!edge.GetParamOnFace(&face, parameter, at) || !edge.GetTangentAt(parameter, along) ||
      !face.EvalNormal(at, normal))
    return 0;
  const auto bending = ZavHoxCreateLocalAnalysis2D(face, at);
  return bending ? std::abs(bending->GetNormalCurvature(normal.Cross(along))) : 0;
}

// Mean of both faces, in the middle and at the ends that do not lie on the border.
static double CurvatureAcross(const ZavEdge& edge, const ZavBody& body, const ZavListPtrZavVertex& border) {
  std::vector<double> places{(edge.GetLimits().GetLow() + edge.GetLimits().GetHigh()) / 2};
  for (ZavVertex* end : {edge.GetStartVertex(), edge.GetEndVertex()})
    if (!border.Contains(end)) places.push_back(edge.GetParamOfVertex(end));
  ZavListPtrZavFace sides;
  body.GetBnddFaces(&edge, sides);
  double sum = 0;
  for (const double place : places)
    for (const ZavFace* side : sides) sum += CurvatureAcross(edge, *side, place);
  return sum / (static_cast<double>(places.size()) * sides.Size());
}

// Along the edges from border to border over which the faces bend most.
SideSearch::Groups SideSearch::SeparateByCurvature(const ZavListPtrZavFace& faces) const {
  ZavListPtrZavEdge borders, inner, split;
  ZavListPtrZavVertex corners;
  Utilities::GetBorders(faces, borders);
  Utilities::GetVerticesFromEdges(borders, corners);
  Utilities::GetInternalEdges(faces, inner);
  const auto countEnds = [&](const ZavListPtrZavEdge& chain) {
    int ends = 0;
    for (const ZavEdge* edge : chain)
      ends += corners.Contains(edge->GetStartVertex()) + corners.Contains(edge->GetEndVertex());
    return ends;
  };
  std::vector<ZavListPtrZavEdge> chains;
  Utilities::GetGroupsOfConnexEdges(inner, chains);
  double most = 0;
  for (const ZavListPtrZavEdge& chain : chains) {
    if (countEnds(chain) < 2) continue;
    double sum = 0;
    for (const ZavEdge* edge : chain) sum += CurvatureAcross(*edge, _Body, corners);
    if (const double mean = sum / chain.Size(); mean > most + ZavResolution) most = mean, split = chain;
  }
  Groups groups;
  ZavListPtrZavFace left = faces;
  while (!left.IsEmpty()) {
    Utilities::PropagateFacesAmongFaces({left[1]}, faces, groups.emplace_back(), split);
    left.Remove(groups.back());
  }
  return groups;
}

ZavListPtrZavEdge SideSearch::GetSharpInternalEdges(const ZavListPtrZavFace& faces) const {
  const double more = _Body.GetFactory()->GetTolerance()->GetEpsilonAngle();
  ZavListPtrZavEdge edges, sharp;
  Utilities::GetInternalEdges(faces, edges);
  for (ZavEdge* edge : edges) {
    const short convexity = TopologicalBasic::GetGlobalSharpness(edge, &_Body).GetConvexity();
    if (convexity == 0) continue;
    const double angle = (convexity == 1 ? SharpConvex : SharpConcave) + more;
    if (TopologicalBasic::GetGlobalSharpness(edge, &_Body, angle).GetKind() == ZavTopSharpness::Sharp)
      sharp.Append(edge);
  }
  return sharp;
}

ZavEdge* SideSearch::ChooseSplittingEdge(const ZavListPtrZavEdge& edges) const {
  std::vector<ZavfynAPEdgeData> candidates;
  for (ZavEdge* edge : edges) {
    ZavListPtrZavFace faces;
    _Body.GetBnddFaces(edge, faces);
    const ZavShell* shell = _Body.GetShell(faces[1]);  // a neighbour may hold the face the other way round
    double atStart = 0, atEnd = 0;
    TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetLow(), atStart, shell);
    TopologicalBasic::GetAngle(edge, faces[1], faces[2], edge->GetLimits().GetHigh(), atEnd, shell);
    candidates.push_back({edge, (atStart + atEnd) / 2, edge->GetLength()});
  }
  const ZavTolerance& tolerance = *_Body.GetFactory()->GetTolerance();
  std::stable_sort(candidates.begin(), candidates.end(),
                   [&](auto& a, auto& b) { return ZavfynAPEdgeData::IsLess(a, b, tolerance); });
  return candidates.back().edge;
}

// Those that run out into the side, with the rest of each feature and its corners.
ZavfynSweepableElementSideStoppingZone SideSearch::FindFilletsAround(const ZavListPtrZavFace& side) const {
  ZavfynSweepableElementSideStoppingZone zone;
  if (_Fillets.Size() == 0) return zone;
  ZavListPtrZavFace smooth, widened;
  Utilities::GetConnectedFacesProvidedSharpness(side, &_Body, 2, smooth);
  for (ZavFace* face : smooth) {
    const Fillet* fillet = _Fillets.Find(face);
    if (!fillet) continue;
    zone.Add(face, fillet->shape);
    if (const ZavCellManifold* manifold = _Features->GetCellManifold(face)) manifold->GetFaces(widened);
    ZavDeclarativeManifold* feature = _Features->GetDeclarativeManifold(face);
    ZavBoneFillet* bone = feature ? feature->GetAsBoneFillet() : nullptr;
    ZavListPtrZavJointFillet corners;
    ZavRiloFilletUtilities::GetJoints(bone, _Features, corners, corners);
    for (const ZavJointFillet* corner : corners) corner->GetFaces(widened);
  }
  for (ZavFace* face : widened) zone.Add(face);  // those that are there stay as they are
  return zone;
}
