#include "ZavRiloRibbonUtilities.h"

#include "ZavCell.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"

namespace {

const ZavDynEdgeFilletRibbon* AsFillet(const ZavDynFilletRibbon* ribbon) {
  return ribbon && ribbon->GetType() == ZavDynFilletRibbon::EdgeFillet
             ? static_cast<const ZavDynEdgeFilletRibbon*>(ribbon)
             : nullptr;
}

const ZavDynChamferRibbon* AsChamfer(const ZavDynFilletRibbon* ribbon) {
  return ribbon && ribbon->GetType() == ZavDynFilletRibbon::Chamfer ? static_cast<const ZavDynChamferRibbon*>(ribbon)
                                                                    : nullptr;
}

template <class Ribbon>
Ribbon* FindEquivalent(const ZavDynFilletRibbon* ribbon, const ZavListPtr<Ribbon>& ribbons) {
  for (Ribbon* candidate : ribbons)
    if (ZavRiloRibbonUtilities::AreRibbonsOnSameInputs(candidate, ribbon)) return candidate;
  return nullptr;
}

}  // namespace

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRiloRibbonUtilities::GetPiece(const ZavDynEdgeFilletRibbon& ribbon,
                                                                         const ZavListPtrZavEdge& edges) {
  auto piece = std::make_unique<ZavDynEdgeFilletRibbon>(ribbon);
  piece->SetSupport(edges);
  if (ribbon.GetRadii().Size() == 1 && !ribbon.IsVariable()) return piece;
  ZavListPtrZavCell places = edges;
  for (const ZavEdge* edge : edges) edge->GetCells(0, places);
  ZavListPtrZavDynFilletRadius radii;
  for (ZavDynFilletRadius* radius : ribbon.GetRadii())
    if (radius && places.Contains(radius->GetLocation())) radii.Append(radius);
  if (radii.IsEmpty()) return nullptr;
  piece->SetRadii(radii);
  return piece;
}

bool ZavRiloRibbonUtilities::AllRadiiNull(const ZavDynEdgeFilletRibbon* ribbon, const ZavGeoFactory& factory) {
  if (!ribbon) return false;
  const ZavTolerance& tolerance = factory.GetTolerance() ? *factory.GetTolerance() : ZavGetDefaultTolerance();
  ZavToleranceError(tolerance);
  for (const ZavDynFilletRadius* radius : ribbon->GetRadii())
    if (radius && !tolerance.IsZero(radius->GetRadius())) return false;
  return true;
}

bool ZavRiloRibbonUtilities::AreRibbonsInputs(const ZavDynFilletRibbon* ribbon, const ZavListPtrZavEdge& edges) {
  if (const auto* chamfer = AsChamfer(ribbon)) return chamfer->GetEdge().IsSameSet(edges);
  if (const auto* fillet = AsFillet(ribbon)) return edges.Difference(fillet->GetSupport()).IsEmpty();
  return false;
}

bool ZavRiloRibbonUtilities::AreRibbonsOnSameInputs(const ZavDynFilletRibbon* a, const ZavDynFilletRibbon* b) {
  if (AsChamfer(a) && AsChamfer(b)) return AsChamfer(a)->GetEdge().IsSameSet(AsChamfer(b)->GetEdge());
  if (AsFillet(a) && AsFillet(b)) return AsFillet(a)->GetSupport().IsSameSet(AsFillet(b)->GetSupport());
  return false;
}

bool ZavRiloRibbonUtilities::EquivalentChamferRibbonInList(const ZavDynFilletRibbon* ribbon,
                                                           const ZavListPtrZavDynChamferRibbon& ribbons) {
  return FindEquivalent(ribbon, ribbons) != nullptr;
}

ZavDynEdgeFilletRibbon* ZavRiloRibbonUtilities::EquivalentEdgeFilletRibbonInList(
    const ZavDynFilletRibbon* ribbon, const ZavListPtrZavDynEdgeFilletRibbon& ribbons) {
  return FindEquivalent(ribbon, ribbons);
}

ZavLiveTypeChamfer ZavRiloRibbonUtilities::ConvertZavDynChamferRibbonTypeByBoneChamferType(ZavDynTypeChamfer type) {
  return type >= 1 && type <= 7 ? static_cast<ZavLiveTypeChamfer>(type) : ZavLiveChamfer_TwoLengths;
}

void ZavRiloRibbonUtilities::UpdateRibbon(ZavDynFilletRibbon* target, const ZavDynFilletRibbon* source) {
  if (!target || !source || target->GetType() != source->GetType()) ZAV_THROW(InvalidInternalData);
  const ZavDynEdgeFilletRibbon* from = AsFillet(source);
  if (!from) return;

  auto* to = static_cast<ZavDynEdgeFilletRibbon*>(target);
  const ZavListPtrZavDynFilletRadius &radii = to->GetRadii(), &values = from->GetRadii();
  if (radii.Size() != values.Size() || radii.Contains(nullptr) || values.Contains(nullptr))
    ZAV_THROW(InvalidInternalData);
  for (int i = 1; i <= radii.Size(); ++i) radii[i]->SetRadius(values[i]->GetRadius());
  to->SetIsVanished(from->GetIsVanished());
  to->SetFilletRadiusType(from->GetRadiusType());
  to->SetFilletSectionType(from->GetFilletSectionType(), from->GetConicParameter());
}
