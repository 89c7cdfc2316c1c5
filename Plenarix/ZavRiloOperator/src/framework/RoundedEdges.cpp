#include "RoundedEdges.h"

#include <algorithm>

#include "RibbonJudge.h"
#include "TopologicalBasic.h"
#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeUtilities.h"

RoundedEdges::Faces RoundedEdges::FindRibbons() const {
  Faces ribbons;
  ZavListPtrZavDeclarativeManifold features;
  if (_Live) _Live->GetDeclarativeManifolds(features);
  if (std::none_of(features.begin(), features.end(), ZavRiloBoneUtilities::IsRibbon)) return ribbons;
  ZavListPtrZavEdge before, after;
  _Edit.before.GetAllEdges(before);
  _Edit.after.GetAllEdges(after);
  const ZavHashTable<ZavEdge> here(after);
  for (ZavEdge* edge : before)
    if (!here.Contains(edge)) ribbons.AppendIfAbsent(FindInPlaceOf(edge));
  return ribbons;
}

RoundedEdges::Faces RoundedEdges::FindInPlaceOf(const ZavEdge* edge) const {
  Faces sides, around[2], ribbons;
  _Edit.before.GetBnddFaces(edge, sides);
  if (sides.Size() != 2 || !ZavRiloBoneUtilities::GetRibbons(_Edit.live, sides).IsEmpty()) return ribbons;
  const Faces now[2] = {_Edit.change.ImagesOf(sides[1]), _Edit.change.ImagesOf(sides[2])};
  if (now[0].IsEmpty() || now[1].IsEmpty() || RibbonJudge::IsEdgeThere(now[0], now[1], &_Edit.after) ||
      !RibbonJudge::IsSharp(edge, &_Edit.before) || IsAcrossEdited(sides))
    return ribbons;
  for (const int side : {0, 1})
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(now[side]), &_Edit.after, around[side]);
  for (ZavFace* ribbon : ZavRiloBoneUtilities::GetRibbons(_Live, around[0].Intersection(around[1]))) {
    const bool isRound = _Live->GetDeclarativeManifold(ribbon)->GetAsBoneFillet();
    if (isRound ? IsSharpBeside(ribbon, now)
                : IsOldBevel(ribbon, sides) || EndsAt(ribbon, now[0], edge) || EndsAt(ribbon, now[1], edge) ||
                      IsNew(ribbon))
      continue;
    Faces beside;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(_Edit.change.OriginsOf({ribbon})), &_Edit.before, beside);
    if (!beside.Contains(sides[1]) || !beside.Contains(sides[2])) ribbons.Append(ribbon);
  }
  return ribbons;
}

// An edge inside of a hollow gets a round as soon as the one outside, which is edited, is wider than the wall.
bool RoundedEdges::IsAcrossEdited(const Faces& sides) const {
  Faces around[2];
  for (const int side : {0, 1})
    ZavRiloShapeUtilities::GetAdjacentFaces(
        ZavListPtrZavCell(ZavRiloOffsetUtilities::GetOppositeFaces(*_Edit.before.GetLiveBody(), {sides[side + 1]})),
        &_Edit.before, around[side]);
  return !around[0].Intersection(around[1]).Intersection(_Edit.meant).IsEmpty();
}

// A round that is sharp beside one of them leaves the edge sharp: it runs on along it from somewhere else.
bool RoundedEdges::IsSharpBeside(ZavFace* ribbon, const Faces (&sides)[2]) const {
  return RibbonJudge::IsEdgeThere(sides[0], {ribbon}, &_Edit.after) ||
         RibbonJudge::IsEdgeThere(sides[1], {ribbon}, &_Edit.after);
}

bool RoundedEdges::IsOldBevel(ZavFace* bevel, const Faces& sidesBefore) const {
  return (sidesBefore.Intersection(_Edit.meant).IsEmpty() || IsRunInto(bevel)) && IsOnlyCut(bevel);
}

// A bevel that lies between its own sides as before has only run into faces that stay, as into a slot.
bool RoundedEdges::IsOnlyCut(ZavFace* bevel) const {
  const Faces origins = ZavRiloBoneUtilities::GetRibbons(_Edit.live, _Edit.change.OriginsOf({bevel}));
  return std::any_of(origins.begin(), origins.end(), [&](ZavFace* origin) {
    const RibbonChange was(*_Edit.live->GetDeclarativeManifold(origin), _Edit.change);
    return RibbonJudge::IsEdgeThere(was.sidesNow[0], {bevel}, &_Edit.after) &&
           RibbonJudge::IsEdgeThere(was.sidesNow[1], {bevel}, &_Edit.after);
  });
}

// What moves may run into a bevel that stays where it is and loses a part, as the side of a socket does at the end of a
// screw. One that gets longer would bevel more than before.
bool RoundedEdges::IsRunInto(ZavFace* bevel) const {
  double area = 0;
  for (const ZavFace* origin : _Edit.change.OriginsOf({bevel})) {
    if (!origin->GetSurface()->IsSameAs(bevel->GetSurface())) return false;
    area += origin->GetArea();
  }
  return bevel->GetArea() < area;
}

// A bevel bends at its borders as the edge did that it breaks. One that bends the other way beside a side, as the rim
// of a top does where the slope of a fin comes out of it, only ends there.
bool RoundedEdges::EndsAt(ZavFace* bevel, const Faces& side, const ZavEdge* edge) const {
  const short bend = TopologicalBasic::GetGlobalSharpness(edge, &_Edit.before).GetConvexity();
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({bevel}, borders);
  return bend != 0 && std::any_of(borders.begin(), borders.end(), [&](const ZavEdge* border) {
           Faces around;
           _Edit.after.GetBnddFaces(border, around);
           return !around.Intersection(side).IsEmpty() &&
                  TopologicalBasic::GetGlobalSharpness(border, &_Edit.after).GetConvexity() == -bend;
         });
}

// What moved faces leave behind may look like a bevel, as a side that goes on at a slant does.
bool RoundedEdges::IsNew(ZavFace* ribbon) const {
  Faces all;
  _Live->GetDeclarativeManifold(ribbon)->GetFaces(all);
  return _Edit.change.OriginsOf(all).IsEmpty();
}
