/*
 * Finds the direction and angle that describe a draft: those an operator asks for, those stored on
 * the manifold for undrafting, or those read off a face's geometry. The getters tell success by
 * their result and write direction and angle only then. ComputeRemoveDraftData measures values in
 * the form that SetRemoveDraftData stores and GetRemoveDraftData returns, but storing them is up
 * to the caller.
 */
#include "ZavRiloDraftUtilities.h"

#include "ZavBody.h"
#include "ZavJexSpecInfra.h"

bool ZavRiloDraftUtilities::GetTargetDraftValues(const ZavDraftManifold* draft, ZavMathDirection& pulling, double& angle,
                                                 int numOperatorId, const ZavJexSpecInfra* specInfra) {
  if (!draft || !specInfra) return false;
  const ZavManifoldParameter* newAngle = specInfra->FindParameter(draft, ZavManifoldParameter::DraftAngle, numOperatorId);
  const ZavManifoldParameter* newPulling = specInfra->FindParameter(draft, ZavManifoldParameter::DraftDirection, numOperatorId);
  if (!newAngle && !newPulling) return false;
  const auto* angleValue = newAngle ? newAngle->GetAs<ZavManifoldValue>() : nullptr;
  const auto* pullingValue = newPulling ? newPulling->GetAs<ZavManifoldVector>() : nullptr;
  // Each value falls back to the draft's own separately, so a new angle alone keeps the present
  // pulling direction.
  angle = angleValue ? angleValue->GetValue() : draft->GetDraftAngle();
  pulling = pullingValue ? ZavMathDirection(pullingValue->GetValue()) : draft->GetPullingDirection();
  return true;
}

bool ZavRiloDraftUtilities::IsRemoveDraftDataSet(const ZavDraftManifold* draft) { return draft && draft->GetUndrafted(); }

bool ZavRiloDraftUtilities::GetRemoveDraftData(const ZavDraftManifold* draft, ZavMathDirection& direction, double& angle) {
  if (!IsRemoveDraftDataSet(draft)) return false;
  direction = draft->GetUndrafted()->direction, angle = draft->GetUndrafted()->angle;
  return true;
}

void ZavRiloDraftUtilities::SetRemoveDraftData(ZavDraftManifold* draft, const ZavMathDirection& direction, double angle) {
  if (draft) draft->SetUndrafted(ZavDraftManifold::Undrafted{direction, angle});
}

bool ZavRiloDraftUtilities::ComputeRemoveDraftData(const ZavBody* body, const ZavFace* face, ZavMathDirection& direction,
                                                   double& angle) {
  if (!body || !face) return false;
  if (GetConeInfo(face->GetSurface(), direction, angle, true)) return true;
  ZavMathVector normal;
  // A plane has no axis, so its outward normal serves instead; the body is needed to tell on which
  // side the material lies. Other surfaces give false.
  if (!face->GetSurface()->IsPlane() || !body->GetOutwardNormal(face, face->GetInnerParam(), normal)) return false;
  direction = normal;
  angle = 0;
  return true;
}

bool ZavRiloDraftUtilities::GetConeInfo(const ZavSurface* surface, ZavMathDirection& axis, double& angle, bool alsoCylinder) {
  ZavMathAxis system;
  ZavMathPoint apex;
  double halfAngle = 0;
  const bool cylinder = alsoCylinder && surface && surface->GetCanonicalType() == ZavTypeId_Cylinder;
  // For an accepted cylinder GetCone is not called, so the half angle keeps its 0.
  if (!surface || !surface->GetAxisSystem(system) || !(cylinder || surface->GetCone(apex, halfAngle))) return false;
  axis = system.GetThirdDirection();
  angle = halfAngle;
  return true;
}
