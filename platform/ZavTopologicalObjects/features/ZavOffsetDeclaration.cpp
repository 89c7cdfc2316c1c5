/*
 * Turns the declared skins into a tree of groups on the live body: one for each part, one for each
 * skin that has parts, one for the faces left over, and a root that carries the reference. Groups
 * are built from the leaves up, because each one takes its children when it is made. The root is
 * what the caller gets.
 */
#include "ZavOffsetDeclaration.h"

#include <cmath>

#include "ZavBody.h"
#include "ZavCellManifoldGroupUtilities.h"
#include "ZavGeoFactory.h"
#include "ZavLiveBody.h"

ZavCellManifoldGroup* ZavOffsetDeclaration::AddTo(ZavLiveBody& live,
                                                  const SharedPtr<ZavOffsetReference>& reference) const {
  using Groups = ZavListPtrZavCellManifoldGroup;
  const auto add = [&](const ZavListPtrZavCellManifold& own, const Groups& children, ZavManifoldAttribute* attribute) {
    return ZavCellManifoldGroupUtilities::AddGroup(live, ZavCellManifoldGroupLayerCatalog::GetCellManifoldOffsetLayer(),
                                                   own, children, SharedPtr<ZavManifoldAttribute>::Take(attribute));
  };
  const double resolution = live.GetBody()->GetFactory()->GetResolution();
  ZavListPtrZavCellManifold lateral;
  // Starts as all faces of the body; each part takes its members out, so what remains lies between
  // the skins.
  live.GetCellManifolds(2, lateral);
  Groups members;
  for (size_t skin = 0; skin < _Skins.size(); ++skin) {
    Groups parts;
    for (const Part& part : _Skins[skin]) {
      parts.Append(add(part.members, {},
                       new ZavOffsetReferenceManifoldAttribute(part.references, std::abs(part.distance) <= resolution,
                                                               part.distance)));
      lateral.Remove(part.members);
    }
    // A skin without parts gets no group, yet the others keep their numbers and the root still
    // counts it.
    if (!parts.IsEmpty()) members.Append(add({}, parts, new ZavOffsetManifoldAttribute(static_cast<short>(skin))));
  }
  if (!lateral.IsEmpty()) members.Append(add(lateral, {}, new ZavOffsetLateralFacesManifoldAttribute(_LateralKind)));
  auto* specification = new ZavOffsetManifoldSpecificationAttribute(static_cast<short>(_Skins.size()));
  specification->SetReferenceOffset(reference);
  return add({}, members, specification);
}
