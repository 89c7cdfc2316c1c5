#include "RibbonCorners.h"

#include <cmath>

#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"

// 1 on an outer edge, -1 in an inner corner, 0 for what is no ribbon.
static short ConvexityOf(ZavDeclarativeManifold* feature) {
  if (feature && feature->GetAsBoneFillet()) return feature->GetAsBoneFillet()->GetDefinition().convexity;
  if (feature && feature->GetAsBoneChamfer()) return feature->GetAsBoneChamfer()->GetDefinition().convexity;
  return 0;
}

void RibbonCorners::VisitRibbonsOn(const ZavListPtrZavFace& faces, const ZavLiveBody& live, const Visit& visit) {
  for (ZavFace* carrier : faces) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell({carrier}), live.GetBody(), around);
    for (ZavFace* piece : around) {
      ZavDeclarativeManifold* ribbon = faces.Contains(piece) ? nullptr : live.GetDeclarativeManifold(piece);
      if (!ZavRiloBoneUtilities::IsRibbon(ribbon)) continue;
      ZavListPtrZavCellManifold sides[2];
      ZavRiloBoneUtilities::GetSupports(ribbon, sides[0], sides[1]);
      if (ZavfynFaceUtil::FacesOf(sides[0]).Contains(carrier) || ZavfynFaceUtil::FacesOf(sides[1]).Contains(carrier))
        visit(piece, carrier);
    }
  }
}

ZavListPtrZavFace RibbonCorners::WithWholeRibbons(const ZavLiveBody& live, ZavListPtrZavFace faces) {
  for (const ZavFace* face : ZavListPtrZavFace(faces))
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face); ZavRiloBoneUtilities::IsRibbon(feature)) {
      ZavListPtrZavFace whole;
      feature->GetFaces(whole);
      faces.AppendIfAbsent(whole);
    }
  return faces;
}

// Walls and floors of forms whose every edge has a ribbon, too, have only such beside them.
static bool IsSideOfRibbons(const ZavLiveBody& live, ZavFace* face) {
  bool isSide = false;
  RibbonCorners::VisitRibbonsOn({face}, live, [&](const ZavFace*, const ZavFace*) { isSide = true; });
  return isSide && face->GetSurface()->GetCanonicalType() != 0;  // later ribbons may run over what is left of a corner
}

// At a blunt corner the facet between three bevels reaches a side, too, and looks like a bevel over one of them. But
// all three end squarely there, whereas bevels that run on over others meet in mitres.
bool RibbonCorners::IsBluntFacet(const ZavLiveBody& live, ZavFace* face) {
  constexpr double Square = 0.05;
  ZavDeclarativeManifold* own = live.GetDeclarativeManifold(face);
  if (face->GetNbLoops() != 1 || (own && !own->GetAsBoneChamfer())) return false;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  const auto endsSquarely = [&](const ZavEdge* border, const ZavDeclarativeManifold* bevel) {
    ZavListPtrZavEdge tracks;
    ZavRiloBoneUtilities::GetBoneTracks(bevel, tracks, tracks);
    ZavMathVector along;
    for (ZavVertex* end : {border->GetStartVertex(), border->GetEndVertex()})
      for (const ZavEdge* track : tracks)
        if (track != border && (track->GetStartVertex() == end || track->GetEndVertex() == end) &&
            track->GetTangentAtVertex(end, along)) {
          const ZavMathVector across = border->GetEndVertex()->GetPoint() - border->GetStartVertex()->GetPoint();
          return std::abs(along.Dot(across)) < Square * along.Norm() * across.Norm();
        }
    return false;
  };
  int nbBevels = 0;
  for (const ZavEdge* border : borders) {
    ZavDeclarativeManifold* bevel = live.GetDeclarativeManifold(live.GetBody()->GetAdjacentFace(face, border));
    if (!bevel || !bevel->GetAsBoneChamfer()) continue;
    if (!endsSquarely(border, bevel)) return false;
    ++nbBevels;
  }
  return nbBevels == 3 && borders.Size() == 4;
}

// What fills the corner of three ribbons of which some are erased: two that stay meet in a mitre without it, one runs
// on.
static void AppendFilledCorners(const ZavLiveBody& live, const ZavListPtrZavFace& erased, ZavListPtrZavFace& corners) {
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell(ZavRiloBoneUtilities::GetRibbons(&live, erased)),
                                          live.GetBody(), beside);
  ZavListPtrZavFace withLastRibbon;
  for (ZavFace* face : beside.Difference(erased)) {
    ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(face);
    if (RibbonCorners::IsBluntFacet(live, face)) {
      corners.AppendIfAbsent(face);
      continue;
    }
    const bool fillsCorner = (feature && feature->GetAsJointFillet()) ||
                             (ZavRiloBoneUtilities::IsPatch(live, face) && !IsSideOfRibbons(live, face));
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(face, live.GetBody(), around);
    const int nbRibbons = ZavRiloBoneUtilities::GetRibbons(&live, around).Size();
    around.Remove(erased);
    const int nbStaying =
        ZavRiloBoneUtilities::GetRibbons(&live, around).Size();  // between unequal ones there is a side
    const bool isOfSkin = nbRibbons == 3 && !live.GetBody()->IsVolumic();
    if (fillsCorner && (nbStaying == 2 || around.Size() == 2 || (nbStaying < 2 && isOfSkin)))
      corners.AppendIfAbsent(face);
    if (fillsCorner && nbStaying < 2) withLastRibbon.Append(face);
  }
  // On solids a corner also goes by itself with the last but one of its ribbons, unless all go at once.
  if (!corners.IsEmpty()) corners.AppendIfAbsent(withLastRibbon);
}

bool RibbonCorners::TurnsOnTheSpot(const ZavLiveBody& live, const ZavFace& piece, const ZavFace& carrier) {
  ZavDeclarativeManifold* ribbon = live.GetDeclarativeManifold(&piece);
  return ribbon->GetAsBoneFillet() && ConvexityOf(ribbon) != ConvexityOf(live.GetDeclarativeManifold(&carrier));
}

bool RibbonCorners::Find(const ZavLiveBody& live, const ZavListPtrZavFace& erased, ZavListPtrZavFace& corners) {
  bool found = true;
  VisitRibbonsOn(erased, live, [&](ZavFace* piece, const ZavFace* carrier) {
    if (IsBluntFacet(live, piece)) return;
    ZavListPtrZavFace own, around;
    live.GetDeclarativeManifold(piece)->GetFaces(own);
    ZavRiloShapeUtilities::GetAdjacentFaces(ZavListPtrZavCell({piece}), live.GetBody(), around);
    found = found && !TurnsOnTheSpot(live, *piece, *carrier) && around.Intersection(own).Size() == 2;
    corners.AppendIfAbsent(piece);
  });
  AppendFilledCorners(live, erased, corners);
  return found;
}

ZavListPtrZavFace RibbonCorners::GetUppermost(const ZavLiveBody& live, const ZavListPtrZavFace& erased) {
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetDeclManifolds(ZavRiloBoneUtilities::GetRibbons(&live, erased), &live, features);
  ZavListPtrZavFace uppermost, carriers;
  for (const ZavDeclarativeManifold* feature : features) {
    ZavListPtrZavCellManifold sides[2];
    ZavRiloBoneUtilities::GetSupports(feature, sides[0], sides[1]);
    sides[0].Append(sides[1]);
    const ZavListPtrZavFace below =
        ZavRiloBoneUtilities::GetRibbons(&live, ZavfynFaceUtil::FacesOf(sides[0]).Intersection(erased));
    if (below.IsEmpty()) continue;
    feature->GetFaces(uppermost);
    carriers.AppendIfAbsent(below);
  }
  uppermost.Remove(WithWholeRibbons(live, carriers));
  return uppermost;
}
