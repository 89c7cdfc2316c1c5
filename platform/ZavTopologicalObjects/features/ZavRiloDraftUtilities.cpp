/*
 * Reads, records and derives what is needed to change a draft or to take it off. Target values
 * come from the parameters of an edit with the draft's own as a fallback, the undrafted state is
 * stored on the draft itself, and neighbours are judged by their geometry. GetConeInfo is the
 * common test: it supplies the axis for the undrafted state and tells which fillets lean with the
 * sides. The search for rounds narrows in steps, from those beside the sides to those that rest on
 * them with both supports.
 */
#include "ZavRiloDraftUtilities.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynFaceUtil.h"

bool ZavRiloDraftUtilities::GetTargetDraftValues(const ZavDraftManifold* draft, ZavMathDirection& pulling,
                                                 double& angle, int numOperatorId, const ZavJexSpecInfra* specInfra) {
  if (!draft || !specInfra) return false;
  const ZavManifoldParameter* newAngle =
      specInfra->FindParameter(draft, ZavManifoldParameter::DraftAngle, numOperatorId);
  const ZavManifoldParameter* newPulling =
      specInfra->FindParameter(draft, ZavManifoldParameter::DraftDirection, numOperatorId);
  // One of the two parameters is enough. The value that is not edited, or whose parameter is of
  // another kind, is taken from the draft, so both outputs are filled whenever this returns true.
  if (!newAngle && !newPulling) return false;
  const auto* angleValue = newAngle ? newAngle->GetAs<ZavManifoldValue>() : nullptr;
  const auto* pullingValue = newPulling ? newPulling->GetAs<ZavManifoldVector>() : nullptr;
  angle = angleValue ? angleValue->GetValue() : draft->GetDraftAngle();
  pulling = pullingValue ? ZavMathDirection(pullingValue->GetValue()) : draft->GetPullingDirection();
  return true;
}

bool ZavRiloDraftUtilities::IsRemoveDraftDataSet(const ZavDraftManifold* draft) {
  return draft && draft->GetUndrafted();
}

bool ZavRiloDraftUtilities::GetRemoveDraftData(const ZavDraftManifold* draft, ZavMathDirection& direction,
                                               double& angle) {
  if (!IsRemoveDraftDataSet(draft)) return false;
  direction = draft->GetUndrafted()->direction, angle = draft->GetUndrafted()->angle;
  return true;
}

void ZavRiloDraftUtilities::SetRemoveDraftData(ZavDraftManifold* draft, const ZavMathDirection& direction,
                                               double angle) {
  if (draft) draft->SetUndrafted(ZavDraftManifold::Undrafted{direction, angle});
}

bool ZavRiloDraftUtilities::ComputeRemoveDraftData(const ZavBody* body, const ZavFace* face,
                                                   ZavMathDirection& direction, double& angle) {
  if (!body || !face) return false;
  // A cone gives its axis and half angle, a cylinder its axis and 0. A plane has no axis, so its
  // outward normal takes that place, with angle 0.
  if (GetConeInfo(face->GetSurface(), direction, angle, true)) return true;
  ZavMathVector normal;
  if (!face->GetSurface()->IsPlane() || !body->GetOutwardNormal(face, face->GetInnerParam(), normal)) return false;
  direction = normal;
  angle = 0;
  return true;
}

void ZavRiloDraftUtilities::GetRoundsLeaningWith(const ZavListPtrZavFace& sides, const ZavMathDirection& pulling,
                                                 const ZavBody* body, ZavListPtrZavDeclarativeManifold& rounds) {
  constexpr double Same = 1e-4;  // radians
  ZavListPtrZavFace beside;
  ZavListPtrZavDeclarativeManifold features;
  ZavRiloShapeUtilities::GetSmoothAdjacentFaces(sides, body, beside);
  beside.Append(sides);  // picked ones, too
  ZavRiloShapeUtilities::GetDeclManifolds(beside, body->GetLiveBody(), features);
  for (ZavDeclarativeManifold* feature : features) {
    ZavListPtrZavFace round;
    feature->GetFaces(round);
    // Every face of the round has to be a cone about the pulling direction. A cylinder does not
    // count here, so a round of constant radius that stands along the pulling direction is left
    // out.
    const bool leansAlong = std::all_of(round.begin(), round.end(), [&](const ZavFace* face) {
      ZavMathDirection axis;
      double angle = 0;  // that of the sides, on which it runs out smoothly
      return GetConeInfo(face->GetSurface(), axis, angle) && axis.IsParallel(pulling, Same);
    });
    if (feature->GetAsBoneFillet() && leansAlong) rounds.AppendIfAbsent(feature);
  }
}

void ZavRiloDraftUtilities::GetRoundsLeaningBetween(const ZavListPtrZavFace& sides, const ZavMathDirection& pulling,
                                                    const ZavBody* body, ZavListPtrZavDeclarativeManifold& rounds) {
  ZavListPtrZavDeclarativeManifold beside;
  GetRoundsLeaningWith(sides, pulling, body, beside);
  for (ZavDeclarativeManifold* round : beside) {
    ZavListPtrZavCellManifold supports[2];
    ZavRiloBoneUtilities::GetSupports(round, supports[0], supports[1]);
    // Both supports must share a face with the sides; a round that leans on them with one support
    // and on something else with the other is dropped.
    if (std::ranges::none_of(
            supports, [&](const auto& side) { return ZavfynFaceUtil::FacesOf(side).Intersection(sides).IsEmpty(); }))
      rounds.AppendIfAbsent(round);
  }
}

void ZavRiloDraftUtilities::GetRoundsDraftedWith(const ZavDraftManifold* draft, const ZavBody* body,
                                                 ZavListPtrZavDeclarativeManifold& rounds) {
  ZavListPtrZavFace faces;
  draft->GetFaces(faces);
  GetRoundsLeaningWith(faces, draft->GetPullingDirection(), body, rounds);
}

HRESULT ZavRiloDraftUtilities::GetNeutralCandidates(const ZavBody* body, const ZavDraftManifold* draft,
                                                    ZavListPtrZavCellManifold& candidates) {
  const ZavLiveBody* live = body ? body->GetLiveBody() : nullptr;
  if (!live || !live->Contains(draft)) return E_FAIL;
  constexpr double Crossing = 0.7;  // an edge within 45 degrees of the pulling direction is no hinge
  ZavListPtrZavFace drafted;
  draft->GetFaces(drafted);
  for (ZavFace* face : drafted) {
    ZavListPtrZavCell edges;
    face->GetCells(1, edges);
    for (ZavCell* edge : edges) {
      const ZavFace* beyond = body->GetAdjacentFace(face, edge->GetAsEdge());
      if (!beyond || drafted.Contains(beyond)) continue;
      const ZavMathVector chord =
          edge->GetAsEdge()->GetEndVertex()->GetPoint() - edge->GetAsEdge()->GetStartVertex()->GetPoint();
      // The chord between the end vertices stands for the edge. One of length 10 at 60 degrees to
      // the pulling direction gives 5 < 7, and its neighbour is taken; at 30 degrees it gives 8.7
      // and is passed over.
      if (std::abs(chord * draft->GetPullingDirection()) < Crossing * chord.Norm())
        candidates.AppendIfAbsent(live->GetCellManifold(beyond));
    }
  }
  return S_OK;
}

bool ZavRiloDraftUtilities::GetConeInfo(const ZavSurface* surface, ZavMathDirection& axis, double& angle,
                                        bool alsoCylinder) {
  ZavMathAxis system;
  ZavMathPoint apex;
  double halfAngle = 0;
  const bool cylinder = alsoCylinder && surface && surface->GetCanonicalType() == ZavTypeId_Cylinder;
  // The cylinder test comes first, so GetCone is not asked for one and the half angle stays 0. On
  // failure axis and angle keep what the caller had in them.
  if (!surface || !surface->GetAxisSystem(system) || !(cylinder || surface->GetCone(apex, halfAngle))) return false;
  axis = system.GetThirdDirection();
  angle = halfAngle;
  return true;
}
