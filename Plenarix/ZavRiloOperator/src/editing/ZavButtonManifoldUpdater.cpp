/*
 * Lets the height and sphere radius of spherical buttons be edited, and lets a button be turned
 * into a plain sphere. Take recognizes the buttons and keeps their data in _Buttons,
 * ComputeParameters makes three parameters for each, and PropagateParameterChanges ties radius and
 * height together over the fixed edge circle. ModifyBRep then applies the changed sizes one after
 * another, each on the body the last one left, and handles removals at the end.
 */
#include "ZavButtonManifoldUpdater.h"

#include <algorithm>
#include <cmath>

#include "ZavBody.h"
#include "ZavDeclarativeOperator.h"
#include "ZavGeoFactory.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeButtonRecognizerOpe.h"
#include "ZavRiloShapeSingleCircularShapeOpe.h"
#include "ZavRiloShapeUtilities.h"

using Key = ZavManifoldParameter::Key;

std::unique_ptr<ZavButtonManifoldUpdater> ZavCreateButtonManifoldUpdater(
    ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features) {
  // Created with an empty list, because each feature must pass Take first; those that are no
  // buttons are silently left out.
  auto updater = ZavManifoldUpdater::Create<ZavButtonManifoldUpdater>(body, ZavListPtrZavDeclarativeManifold());
  for (ZavDeclarativeManifold* feature : features)
    if (updater) updater->Take(feature);
  return updater;
}

bool ZavButtonManifoldUpdater::Take(ZavDeclarativeManifold* feature) {
  const auto* sphere = ZavCast<ZavCanonicManifold>(feature);
  if (!sphere || !sphere->IsSphere() || !sphere->MayBeButton()) return false;
  ZavTopData data(GetInfra().GetSoftwareConfiguration());
  const auto op = ZavCreateRiloShapeButtonRecognizerOpe(GetInfra().GetFactory(), GetBody()->GetBody(), &data);
  op->SetInputCellManifold(feature->GetCellManifolds()[1]);
  op->Run();
  const ZavRiloShapeButtonData* button = op->GetResultButtonData();
  // Of more than half a ball the circle says too little.
  const double resolution = GetInfra().GetFactory()->GetResolution();
  // A circle of radius 4 on a sphere of radius 5 fits a cap of height 2 as well as one of height
  // 8. Caps are taken only while their height stays below the circle's radius by at least the
  // resolution, so the radius leads to one height.
  if (!button || button->GetButtonHeight() > button->GetCircularEdgeRadius() - resolution) return false;
  // The data is copied, as the recognizer that holds it ends with this method.
  _Buttons.push_back({feature, *button});
  return true;
}

void ZavButtonManifoldUpdater::ComputeParameters() {
  for (const auto& [feature, button] : _Buttons) {
    for (const auto& [key, value] : {std::pair{Key::ButtonRadius, button.GetSphereRadius()},
                                     std::pair{Key::ButtonHeight, button.GetButtonHeight()}})
      _Parameters.push_back(SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldValue(key, feature, value)));
    _Parameters.push_back(
        SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldBooleanValue(Key::ButtonRemoval, feature, false)));
  }
}

void ZavButtonManifoldUpdater::PropagateParameterChanges() {
  for (const auto& [feature, button] : _Buttons) {
    ZavManifoldValue *radius = nullptr, *height = nullptr;
    for (const auto& each : _Parameters) {
      // Both parameters are dereferenced below, so ComputeParameters must have run for these
      // buttons.
      if (each->GetDeclaration() != feature) continue;
      if (each->GetKey() == Key::ButtonRadius) radius = each->GetAsValue();
      if (each->GetKey() == Key::ButtonHeight) height = each->GetAsValue();
    }
    // The edge circle stays where it is. With a circle of radius 4, a sphere radius of 5 gives the
    // height 5 - sqrt(25 - 16) = 2, and the height 2 gives back (4 + 16) / 4 = 5. The max keeps
    // the root from becoming not-a-number when the radius is less than the circle's.
    const double square = std::pow(button.GetCircularEdgeRadius(), 2);
    Match(
        *radius, *height, [&](double r) { return r - std::sqrt(std::max(0.0, r * r - square)); },
        [&](double h) { return (h * h + square) / (2 * h); });
  }
}

// The caps stay, as plain spheres.
ZavPersistentBody* ZavButtonManifoldUpdater::RunNotAButton(ZavPersistentBody* body,
                                                           ZavfynPersistentContext* context) const {
  ZavListPtrZavDeclarativeManifold caps;
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    const auto* removal = parameter->GetAs<ZavManifoldBooleanValue>();
    if (!removal || !removal->GetValue()) continue;
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    // Earlier size changes may have replaced the faces, so the caps are looked up in the current
    // body.
    ZavRiloShapeUtilities::GetDeclManifolds(GetFacesNow(faces, body), body->GetBody()->GetLiveBody(), caps);
  }
  if (caps.IsEmpty()) return body;
  ZavRiloInfra& infra = GetInfra();
  const ZavTopData data(infra.GetSoftwareConfiguration());
  const auto op = ZavCreateDeclarativeOperator(infra.GetFactory(), data, body, &infra);
  op->IsNotAButton(caps);
  ZavPersistentBody* result = nullptr;
  return infra.RunSameInfraOperator(op.get(), result, context) == 0 ? result : nullptr;
}

ZavPersistentBody* ZavButtonManifoldUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavRiloInfra& infra = GetInfra();
  for (ZavManifoldParameter* parameter : GetChangedParameters()) {
    // Removals wait for RunNotAButton. Of a linked radius and height, one flagged by
    // GetHasChangedSystem is passed over, so the same change is not applied twice.
    if (parameter->GetKey() == Key::ButtonRemoval || parameter->GetHasChangedSystem()) continue;
    // Tested on each round, since body may by then be the result of the previous operator.
    if (!body->GetBody()->GetLiveBody() && infra.CreateManifolds(body, nullptr, context, {GetBody()}) == E_FAIL)
      return nullptr;
    const ZavTopData data(infra.GetSoftwareConfiguration());
    const auto op = ZavCreateRiloShapeSingleCircularShapeOpe(infra.GetFactory(), &data, body, &infra);
    op->GetImpl()->SetAllowRemoveRedoFeature(false);  // what would be in the way is off already
    ZavListPtrZavFace faces;
    parameter->GetDeclaration()->GetFaces(faces);
    // The search is expected to succeed, as ComputeParameters makes parameters only for features
    // in _Buttons.
    const auto button = std::find_if(_Buttons.begin(), _Buttons.end(),
                                     [&](const auto& each) { return each.first == parameter->GetDeclaration(); });
    // The sign tells the operator the side: a height of 2 is passed as 2 for a bump and as -2
    // otherwise.
    const double side = button->second.GetButtonSide() == ZavRiloShapeButtonData::Bump ? 1 : -1;
    op->AppendCircularShapeInputData(GetFacesNow(faces, body), side * parameter->GetAsValue()->GetValue(),
                                     parameter->GetKey() == Key::ButtonHeight ? ZavfynCircularShapeInputData::Height
                                                                              : ZavfynCircularShapeInputData::Radius);
    ZavPersistentBody* result = nullptr;
    // One failed step gives up the whole edit; the bodies made by earlier steps are not returned.
    if (infra.RunSameInfraOperator(op.get(), result, context) != 0 || !result) return nullptr;
    body = result;
  }
  return RunNotAButton(body, context);
}
