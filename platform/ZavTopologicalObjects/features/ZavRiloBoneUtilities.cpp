/*
 * Works out how fillets and chamfers lie on a body: their borders, ends, neighbours, caps and the
 * patches between them. Supports come from the feature's definition, and tracks are the borders
 * shared with those supports. Ends are the borders that are left, and the faces beyond the ends
 * limit the ribbon. Patches are found the other way round, by counting how many neighbours of a
 * face are ribbons. List results are mostly appended to what the caller passes in, which the
 * methods here use to collect from several features.
 */
#include "ZavRiloBoneUtilities.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "ZavLiveBody.h"
#include "ZavRiloChamferUtilities.h"
#include "ZavRiloFilletUtilities.h"
#include "ZavRiloShapeUtilities.h"

// Fillets meet their supports smoothly; what they only end on may be a support elsewhere.
static void GetTrack(const ZavListPtrZavFace& own, const ZavListPtrZavCellManifold& supports, bool smooth,
                     ZavListPtrZavEdge& track) {
  ZavListPtrZavFace side, onOwn, onSide;
  for (const ZavCellManifold* support : supports) support->GetFaces(side);
  ZavListPtrZavEdge common;
  // The three lists run in parallel: edge i lies between face i of the bone and face i of the
  // support, which is what the sharpness is measured from.
  ZavRiloShapeUtilities::GetCommonBoundingEdges(own, side, common, &onOwn, &onSide);
  for (int i = 1; i <= common.Size(); ++i)
    if (!smooth || TopologicalBasic::GetGlobalSharpness(common[i], onOwn[i], onSide[i]).IsSmooth())
      track.AppendIfAbsent(common[i]);
}

void ZavRiloBoneUtilities::GetSupports(const ZavDeclarativeManifold* bone, ZavListPtrZavCellManifold& first,
                                       ZavListPtrZavCellManifold& second) {
  // Features of other kinds leave both lists as they are, so callers may pass any feature and get
  // no supports.
  if (const auto* fillet = ZavCast<ZavBoneFillet>(bone))
    fillet->GetSupports(first, second);
  else if (const auto* chamfer = ZavCast<ZavBoneChamfer>(bone))
    chamfer->GetSupports(first, second);
}

void ZavRiloBoneUtilities::GetBoneTracks(const ZavDeclarativeManifold* bone, ZavListPtrZavEdge& first,
                                         ZavListPtrZavEdge& second) {
  if (!bone) return;
  ZavListPtrZavFace own;
  bone->GetFaces(own);
  ZavListPtrZavCellManifold firstSupports, secondSupports;
  GetSupports(bone, firstSupports, secondSupports);
  // A chamfer meets its supports at a sharp edge, so all its common edges count. A fillet keeps
  // the smooth ones.
  const bool smooth = bone->IsATypeOf(ZavTypeId_BoneFillet);
  GetTrack(own, firstSupports, smooth, first);
  GetTrack(own, secondSupports, smooth, second);
}

void ZavRiloBoneUtilities::GetBoneEnds(const ZavDeclarativeManifold* bone, std::vector<ZavListPtrZavEdge>& ends) {
  if (!bone) return;
  ZavListPtrZavFace own;
  bone->GetFaces(own);
  ZavListPtrZavEdge borders, tracks;
  ZavRiloShapeUtilities::GetBorders(own, borders);
  // Both sides go into one list, as all that matters here is which borders are not tracks.
  GetBoneTracks(bone, tracks, tracks);
  borders.Remove(tracks);
  // Connected edges form one end: an open strip usually yields two groups, a ribbon that closes on
  // itself none.
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(borders, ends);
}

void ZavRiloBoneUtilities::GetRelimitingCellManifolds(const ZavLiveBody* liveBody, const ZavDeclarativeManifold* bone,
                                                      ZavListPtrZavCellManifold& relimiting) {
  if (!liveBody || !bone) return;
  std::vector<ZavListPtrZavEdge> ends;
  GetBoneEnds(bone, ends);
  for (const ZavListPtrZavEdge& end : ends)
    for (const ZavEdge* edge : end) {
      ZavListPtrZavFace faces;
      liveBody->GetBody()->GetBnddFaces(edge, faces);
      // An end edge also bounds the bone itself, so the bone's own manifolds are left out. A
      // support can be among the results when the ribbon ends on it elsewhere.
      for (const ZavFace* face : faces)
        if (ZavCellManifold* beyond = liveBody->GetCellManifold(face);
            beyond && !bone->GetCellManifolds().Contains(beyond))
          relimiting.AppendIfAbsent(beyond);
    }
}

void ZavRiloBoneUtilities::GetCapFaces(const ZavLiveBody& live, const ZavDeclarativeManifold* bone,
                                       const ZavListPtrZavFace& others, ZavListPtrZavFace& caps) {
  const ZavBody& body = *live.GetBody();
  const auto* fillet = ZavCast<ZavBoneFillet>(bone);
  const short convexity = fillet
                              ? ZavRiloFilletUtilities::GetFilletBoneConvexity(fillet, &body)
                              : ZavRiloChamferUtilities::GetChamferBoneConvexity(ZavCast<ZavBoneChamfer>(bone), &body);
  // Without a known convexity there is no opposite bend to look for, so no caps are reported.
  if (convexity == 0) return;
  ZavListPtrZavCellManifold supports, secondSupports, relimiting;
  GetSupports(bone, supports, secondSupports);
  supports.AppendIfAbsent(secondSupports);
  GetRelimitingCellManifolds(&live, bone, relimiting);
  ZavListPtrZavFace own, candidates;
  bone->GetFaces(own);
  // The other faces count as part of the ribbon, so a cap may border on them too.
  own.AppendIfAbsent(others);
  ZavListPtrZavFace leanedOn;
  for (const ZavCellManifold* support : supports) support->GetFaces(leanedOn);
  // A cap may touch the ribbon, the other faces and the supports. One neighbour outside this list
  // means that the face belongs to the surrounding shape.
  ZavListPtrZavFace allowed = own;
  allowed.AppendIfAbsent(leanedOn);
  // For a convexity of 1 this looks for edges of -1 and the reverse. Smooth edges, with neither
  // sign, do not match.
  const auto bendsOtherwise = [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, &body).GetConvexity() == -convexity;
  };
  for (const ZavCellManifold* beyond : relimiting) beyond->GetFaces(candidates);
  // Candidates are the faces beyond the ends. The bend is read from the first edge that a
  // candidate shares with the ribbon, and no edge between it and a support may bend the same way.
  for (ZavFace* candidate : candidates) {
    ZavListPtrZavFace around;
    ZavListPtrZavEdge common, besideSupports;
    ZavRiloShapeUtilities::GetAdjacentFaces(candidate, &body, around);
    ZavRiloShapeUtilities::GetCommonBoundingEdges({candidate}, own, common);
    ZavRiloShapeUtilities::GetCommonBoundingEdges({candidate}, leanedOn, besideSupports);
    // The top of a boss in a corner also touches nothing but the round and its supports, but ends one of them.
    if (!common.IsEmpty() && bendsOtherwise(common[1]) && around.Difference(allowed).IsEmpty() &&
        std::none_of(besideSupports.begin(), besideSupports.end(), bendsOtherwise))
      caps.AppendIfAbsent(candidate);
  }
}

bool ZavRiloBoneUtilities::IsRibbon(const ZavDeclarativeManifold* feature) {
  return feature && (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_JointFillet) ||
                     feature->IsATypeOf(ZavTypeId_BoneChamfer));
}

ZavListPtrZavFace ZavRiloBoneUtilities::GetRibbons(const ZavLiveBody* live, const ZavListPtrZavFace& faces) {
  ZavListPtrZavFace ribbons;
  // Without a live body nothing is known to be a ribbon, and the result is empty.
  for (ZavFace* face : faces)
    if (live && IsRibbon(live->GetDeclarativeManifold(face))) ribbons.Append(face);
  return ribbons;
}

ZavListPtrZavFace ZavRiloBoneUtilities::GetRibbonsOn(const ZavLiveBody& live, const ZavListPtrZavFace& sides) {
  ZavListPtrZavDeclarativeManifold features;
  live.GetDeclarativeManifolds(features);
  ZavListPtrZavFace ribbons;
  for (const ZavDeclarativeManifold* feature : features) {
    ZavListPtrZavCellManifold supports[2];
    // Features that are neither fillets nor chamfers come back without supports, share no face
    // with the sides and so drop out.
    GetSupports(feature, supports[0], supports[1]);
    ZavListPtrZavFace own;
    for (const auto& side : supports)
      for (const ZavCellManifold* support : side) support->GetFaces(own);
    if (!own.Intersection(sides).IsEmpty()) feature->GetFaces(ribbons);
  }
  return ribbons;
}

bool ZavRiloBoneUtilities::IsPatch(const ZavLiveBody& live, ZavFace* face) {
  const ZavBody& body = *live.GetBody();
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(face, &body, around);
  const int ribbons = GetRibbons(&live, around).Size();
  // A patch joins ribbons at a corner, so it needs three neighbours with two ribbons among them,
  // and must not be a ribbon itself.
  if (around.Size() < 3 || ribbons < 2 || IsRibbon(live.GetDeclarativeManifold(face))) return false;
  // Where a ribbon of an outer edge runs against one of an inner edge, a free form fills the corner.
  const bool isFreeForm = face->GetSurface()->GetCanonicalType() == 0;
  const auto others = around.Size() - ribbons;
  // Three ribbons and nothing else around make a patch of any surface. Three ribbons and one other
  // face do so at once for a free form alone.
  if (others == 0 || (isFreeForm && others == 1)) return true;
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces({face}, borders);
  // In the remaining cases a curved face still counts if it runs smoothly into everything around
  // it. A plane does not: it may well be a wall between fillets.
  return !face->GetSurface()->IsPlane() && std::all_of(borders.begin(), borders.end(), [&](const ZavEdge* edge) {
    return TopologicalBasic::GetGlobalSharpness(edge, &body).IsSmooth();
  });
}

bool ZavRiloBoneUtilities::LeadsRibbonsOn(const ZavLiveBody& live, ZavFace* face) {
  constexpr double Small = 0.25;
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(face, live.GetBody(), around);
  const ZavListPtrZavFace ribbons = GetRibbons(&live, around);
  // At least two ribbons must each have more than four times the area of the face. A face of 2
  // beside ribbons of 10 and 9 passes, but with 10 and 8 it fails, since 2 is not less than 0.25 *
  // 8.
  return face->GetSurface()->GetCanonicalType() == 0 && !live.GetDeclarativeManifold(face) &&
         std::count_if(ribbons.begin(), ribbons.end(),
                       [&](const ZavFace* ribbon) { return face->GetArea() < Small * ribbon->GetArea(); }) > 1;
}

// What is left of a patch that a later ribbon ran over: that leans on it then.
static bool IsRestOfPatch(const ZavLiveBody& live, const ZavFace* face) {
  ZavListPtrZavFace around;
  ZavRiloShapeUtilities::GetAdjacentFaces(face, live.GetBody(), around);
  return face->GetSurface()->GetCanonicalType() == 0 &&
         std::all_of(around.begin(), around.end(), [&](const ZavFace* other) {
           const ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(other);
           if (!ZavRiloBoneUtilities::IsRibbon(feature)) return false;
           // Compared with the area of the whole feature, not just the neighbouring face, because
           // a ribbon may be split into many small faces.
           ZavListPtrZavFace own;
           feature->GetFaces(own);
           double area = 0;
           for (const ZavFace* each : own) area += each->GetArea();
           return face->GetArea() < area / 4;
         });
}

void ZavRiloBoneUtilities::GetPatches(const ZavLiveBody& live, const ZavListPtrZavDeclarativeManifold& ribbons,
                                      ZavListPtrZavFace& patches) {
  // Collected over all ribbons before any face is judged, so that a support of one ribbon is not
  // taken for a patch beside another.
  ZavListPtrZavFace own, beside, leanedOn;
  for (const ZavDeclarativeManifold* ribbon : ribbons) {
    ZavListPtrZavCellManifold supports[2];
    ribbon->GetFaces(own);
    GetSupports(ribbon, supports[0], supports[1]);
    for (const auto& side : supports)
      for (const ZavCellManifold* support : side) support->GetFaces(leanedOn);
  }
  ZavRiloShapeUtilities::GetAdjacentFaces(own, live.GetBody(), beside);
  // A face that some ribbon leans on is normally a wall, even with ribbons around it. It is
  // accepted just as the small rest of a patch.
  for (ZavFace* face : beside)
    if (IsPatch(live, face) && (!leanedOn.Contains(face) || IsRestOfPatch(live, face))) patches.AppendIfAbsent(face);
}

void ZavRiloBoneUtilities::GetRibbonsAtPatches(const ZavLiveBody& live, const ZavDeclarativeManifold* bone,
                                               ZavListPtrZavDeclarativeManifold& ribbons) {
  ZavListPtrZavFace patches, around;
  // The list type wants a pointer that is not const; the feature is merely read.
  GetPatches(live, {const_cast<ZavDeclarativeManifold*>(bone)}, patches);
  for (const ZavFace* patch : patches) ZavRiloShapeUtilities::GetAdjacentFaces(patch, live.GetBody(), around);
  // The ribbons around the patches include the bone itself, which is skipped. Joints are left out
  // as well, so the result holds fillet and chamfer bones.
  for (const ZavFace* other : around)
    if (ZavDeclarativeManifold* feature = live.GetDeclarativeManifold(other);
        feature && feature != bone && (feature->GetAsBoneFillet() || feature->GetAsBoneChamfer()))
      ribbons.AppendIfAbsent(feature);
}

bool ZavRiloBoneUtilities::ChangeDRepContext(ZavDeclarativeManifold* feature,
                                             const ZavListPtrZavCellManifold& context) {
  ZavDraftManifold* draft = feature ? feature->GetAsDraftManifold() : nullptr;
  // The context of a draft is its neutral manifolds, and the new list replaces them. For any other
  // feature, or null, nothing changes and the result is false.
  if (draft) draft->SetNeutralCellManifolds(context);
  return draft != nullptr;
}

double ZavRiloBoneUtilities::ComputeLength(const ZavDeclarativeManifold* bone) {
  ZavListPtrZavEdge tracks[2];
  GetBoneTracks(bone, tracks[0], tracks[1]);
  double length = 0;
  // Around a bend the two sides differ: quarter circles of radius 10 and 12 measure 15.7 and 18.8,
  // and the longer one counts. A side without a track adds 0, so one side is enough, and a null
  // bone has length 0.
  for (const ZavListPtrZavEdge& track : tracks) {
    double own = 0;
    for (const ZavEdge* edge : track) own += edge->GetLength();
    length = std::max(length, own);
  }
  return length;
}
