/*
 * Takes constant-radius rounds beside given walls off a body and later rounds the sharp edges
 * again. The constructor gathers the faces to remove and notes for each round its radius and the
 * faces it rested on. TakeOff then closes the body over those faces, and PutBack looks up the
 * noted supports in a later sharp body and rounds the edges they share. The supports are kept as
 * persistent faces, because the body changes between the two steps.
 */
#include "ZavfynDftrCornerRounds.h"

#include <algorithm>

#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"

// Whether rounds meet in this piece: a curved one, or a ledge.
static bool IsBetween(const ZavListPtrZavFace& rounds, const ZavFace& face, const ZavBody& body) {
  // Smaller than every single round, not just than one of them. Only planes need this; a curved
  // face goes straight on to the border test.
  const bool isSmall = std::all_of(rounds.begin(), rounds.end(),
                                   [&](const ZavFace* round) { return face.GetArea() < round->GetArea(); });
  if (face.GetSurface()->IsPlane() && !isSmall) return false;
  ZavListPtrZavCell edges;
  face.GetCells(1, edges);
  double length = 0, shared = 0;
  for (ZavCell* cell : edges) {
    const ZavEdge* edge = cell->GetAsEdge();
    length += edge->GetLength();
    if (rounds.Contains(body.GetAdjacentFace(&face, edge))) shared += edge->GetLength();
  }
  // More than half of the border must touch rounds: of a border of 10, a shared length of 6 is
  // enough, 5 is not.
  return shared > 0.5 * length;
}

ZavfynDftrCornerRounds::ZavfynDftrCornerRounds(ZavfynDftrWorkBody& body, const ZavListPtrZavFace& walls) : _Body(body) {
  ZavListPtrZavDeclarativeManifold features;
  body.GetLiveBody()->GetDeclarativeManifolds(features);
  ZavListPtrZavFace rounds, around;
  for (ZavDeclarativeManifold* feature : features)
    if (const ZavBoneFillet* fillet = feature->GetAsBoneFillet(); fillet && fillet->IsConstant())
      fillet->GetFaces(rounds);
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(rounds), body.GetBody(), around);
  ZavListPtrZavFace all = rounds;
  // Tested against the rounds alone, not against the growing list, so the result does not depend
  // on the order of the faces, and one accepted piece does not pull in the next.
  for (ZavFace* face : around)
    if (IsBetween(rounds, *face, *body.GetBody())) all.Append(face);
  std::vector<ZavListPtrZavFace> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexFaces(all, groups);
  // A connected group goes as a whole as soon as one of its faces has a wall as neighbour, even if
  // other rounds in it lie away from the walls.
  for (const ZavListPtrZavFace& group : groups) {
    ZavListPtrZavFace beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(group), body.GetBody(), beside);
    if (!beside.Intersection(walls).IsEmpty()) _Faces.Append(group);
  }

  ZavPersistentCellInfra& infra = *body.GetDefeatureContext().GetPersistentCellInfra();
  for (const ZavDeclarativeManifold* feature : features) {
    const ZavBoneFillet* fillet = const_cast<ZavDeclarativeManifold*>(feature)->GetAsBoneFillet();
    ZavListPtrZavFace own;
    feature->GetFaces(own);
    if (!fillet || own.Intersection(_Faces).IsEmpty()) continue;
    ZavListPtrZavCellManifold first, second;
    fillet->GetSupports(first, second);
    // The reference stays valid only until the next emplace_back, so both support lists are filled
    // within this pass.
    Round& round = _Rounds.emplace_back(Round{fillet->GetRadius(), {}, {}});
    infra.GetListOfPersistentFacesInContainer(ZavfynFaceUtil::FacesOf(first), body.GetPersistentBody(),
                                              round.firstSupports);
    infra.GetListOfPersistentFacesInContainer(ZavfynFaceUtil::FacesOf(second), body.GetPersistentBody(),
                                              round.secondSupports);
  }
}

// Null without touching the body when the constructor recorded no round.
ZavfynDftrWorkBody* ZavfynDftrCornerRounds::TakeOff() {
  return _Rounds.empty() ? nullptr : _Body.CloseOver(_Faces);
}

ZavfynDftrWorkBody* ZavfynDftrCornerRounds::PutBack(ZavfynDftrWorkBody& sharp) const {
  const ZavPersistentCellInfra& infra = *sharp.GetDefeatureContext().GetPersistentCellInfra();
  std::vector<std::pair<ZavListPtrZavEdge, double>> rounds;
  ZavListPtrZavEdge all;
  for (const Round& round : _Rounds) {
    ZavListPtrZavFace first, second;
    infra.GetListOfPersistentFacesRepresentation(round.firstSupports, sharp.GetPersistentBody(), first);
    infra.GetListOfPersistentFacesRepresentation(round.secondSupports, sharp.GetPersistentBody(), second);
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetCommonBoundingEdges(first, second, edges);
    // Checked before edges already taken are removed: no common edge at all means that this round
    // cannot return, and the whole attempt is given up. An empty list after the removal only means
    // that an earlier round covers them, with its radius.
    if (edges.IsEmpty()) return nullptr;
    edges = edges.Difference(all);  // rounds that hung together may have become one
    all.Append(edges);
    if (!edges.IsEmpty()) rounds.push_back({edges, round.radius});
  }
  return sharp.Round(rounds);
}
