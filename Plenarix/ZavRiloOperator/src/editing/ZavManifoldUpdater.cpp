/*
 * Keeps the parameters of the features being edited on one body and answers what the updaters
 * built on it need to know: which parameters have changed, and which faces of another body stem
 * from given ones. ComputeParameters has to run first, because updating, sharing and listing all
 * walk the list that it fills.
 */
#include "ZavManifoldUpdater.h"

#include <algorithm>

#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"

bool ZavManifoldUpdater::IsLive(ZavPersistentBody* body) {
  return body && body->GetInfra() && body->GetInfra()->GetAsRiloInfra();
}

void ZavManifoldUpdater::ComputeParameters() {
  for (ZavDeclarativeManifold* feature : _Features)
    for (const auto& parameter : ZavfynManifoldEditorUtilities::CreateParameters(feature))
      _Parameters.push_back(parameter);
}

HRESULT ZavManifoldUpdater::UpdateParameters(const ZavManifoldParameter& parameter) {
  // One parameter that accepts the value is enough for S_OK, though the rest are still asked; an
  // empty list gives E_FAIL.
  HRESULT taken = E_FAIL;
  for (const auto& own : _Parameters)
    if (own->UpdateParameter(parameter) == S_OK) taken = S_OK;
  return taken;
}

bool ZavManifoldUpdater::ShareParameter(ZavManifoldParameter& parameter) {
  const auto own =
      std::ranges::find_if(_Parameters, [&](const auto& each) { return each->IsSameParameter(parameter); });
  // Swapping the pointer instead of copying the value lets later changes to the caller's object
  // show up in GetChangedParameters.
  if (own == _Parameters.end()) return false;
  *own = SharedPtr<ZavManifoldParameter>(&parameter);
  return true;
}

ZavRiloInfra& ZavManifoldUpdater::GetInfra() const {
  // IsLive must hold for _Body, as this follows the same pointers without testing them.
  return *_Body->GetInfra()->GetAsRiloInfra();
}

ZavListPtrZavManifoldParameter ZavManifoldUpdater::GetChangedParameters() const {
  ZavListPtrZavManifoldParameter changed;
  for (const auto& parameter : _Parameters)
    if (parameter->GetHasChanged()) changed.Append(parameter.get());
  return changed;
}

void ZavManifoldUpdater::Match(ZavManifoldValue& one, ZavManifoldValue& other, const Conversion& toOther,
                               const Conversion& toOne) {
  // Marking both values as propagated at the end makes a repeated call return early.
  const auto isNew = [](const ZavManifoldValue& each) { return each.GetHasChanged() && !each.GetPropagated(); };
  if (!isNew(one) && !isNew(other)) return;
  const bool isOneOlder = !isNew(one) || one.GetHasChangedSystem() ||
                          (one.GetHasChangedSimilar() ? one.IsNewerThan(other) : other.IsNewerThan(one));
  const bool isOtherLast = isNew(other) && !other.GetHasChangedSystem() && isOneOlder;
  if (isOtherLast)
    one.SetValue(toOne(other.GetValue()), ZavManifoldParameter::BySystem);
  else
    other.SetValue(toOther(one.GetValue()), ZavManifoldParameter::BySystem);
  one.SetPropagated(true);
  other.SetPropagated(true);
}

ZavListPtrZavFace ZavManifoldUpdater::GetFacesNow(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const {
  return ZavPersistentUtilities::FollowFaces(faces, _Body, body);
}
