/*
 * Wraps the choice of the next features in an operator and adds a function that runs it and
 * reports the outcome as an HRESULT. The constructor puts the features and forced types into the
 * Implementation, the run collects those of the first kind in the order that occurs, and
 * GetNextFeatures returns them, so it has something to give only after a run. The order depends on
 * the project level and, at level 2, on the configuration as well.
 */
#include "ZavRiloInterFeatureOrderOpe.h"

#include <iterator>
#include <memory>

#include "HoxTkCompatCtx.h"
#include "OperatorIdentifiers.h"
#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavHoxVersionLevel.h"
#include "ZavHoxnull.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavfynProjectPilot.h"

using Kind = ZavRiloFeatureKind;

static Kind KindOfGroup(const ZavCellManifoldGroup& group) {
  using Catalog = ZavCellManifoldGroupLayerCatalog;
  if (group.GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>()) return Kind::Pattern;
  if (group.GetLayer() == Catalog::GetCellManifoldLogoLayer()) return Kind::Logo;
  const auto* form = group.GetManifoldAttribute<ZavFormManifoldAttribute>();
  // This test comes before those for the stamp and extrusion layers, so a group in the extrusion
  // layer whose form is a hole counts as Hole.
  if (form && form->GetForm().kind == ZavFormManifoldAttribute::Hole) return Kind::Hole;
  if (group.GetLayer() == Catalog::GetCellManifoldAdvancedStampLayer()) return Kind::AdvancedStamp;
  if (group.GetLayer() == Catalog::GetCellManifoldExtrusionLayer()) return Kind::Extrusion;
  return Kind::None;
}

Kind ZavRiloGetFeatureKind(ZavManifold* feature, const ZavManifoldForceTypes& forced) {
  // A null entry in the feature list throws and thereby ends the run, provided the order is not
  // empty.
  if (!feature) ZAV_THROW(InvalidInternalData);
  static constexpr Kind kindsByType[] = {Kind::None, Kind::Fillet, Kind::Chamfer, Kind::Hole, Kind::Draft, Kind::Logo};
  for (const ZavManifoldForceTypeData& each : forced)
    if (each.manifolds.Contains(feature) && each.type > 0 && each.type < std::ssize(kindsByType))
      return kindsByType[each.type];
  if (const auto* group = ZavCast<ZavCellManifoldGroup>(feature)) return KindOfGroup(*group);
  if (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_JointFillet)) return Kind::Fillet;
  if (feature->IsATypeOf(ZavTypeId_BoneChamfer)) return Kind::Chamfer;
  if (feature->IsATypeOf(ZavTypeId_DraftManifold)) return Kind::Draft;
  return Kind::None;
}

namespace {

std::vector<Kind> GetOrder(const ZavSoftwareConfiguration* configuration) {
  switch (GetFYNProjectLevel(18)) {
    case 1:
      return {Kind::Chamfer, Kind::Fillet, Kind::Pattern};
    case 2:
      break;
    default:
      // An empty order is no failure: the run returns 0 and next stays empty.
      return {};
  }
  std::vector<Kind> order = {Kind::Chamfer, Kind::Fillet,        Kind::Draft,   Kind::Hole,
                             Kind::Logo,    Kind::AdvancedStamp, Kind::Pattern, Kind::Extrusion};
  // From this level on logos go ahead of chamfers; below it they wait until no chamfer, fillet,
  // draft or hole is left. The later Logo entry may stay, since a logo would already have ended
  // the search at the first one.
  if (GetHoxLevel(configuration, "LiveInterFeatureOrder") >= ZavHoxVersionLevel_LiveInterFeatureOrder_LogoFirst)
    order.insert(order.begin(), Kind::Logo);
  return order;
}

struct Implementation : ZavExtTopOperator {
  using ZavExtTopOperator::ZavExtTopOperator;
  int RunOperator() override {
    next.RemoveAll();
    for (const Kind kind : GetOrder(GetSoftwareConfiguration())) {
      for (ZavManifold* feature : features)
        if (ZavRiloGetFeatureKind(feature, forced) == kind) next.AppendIfAbsent(feature);
      // Stopping here keeps the result to a single kind: with a draft and a hole, only the draft
      // is returned.
      if (!next.IsEmpty()) break;
    }
    return 0;
  }
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::ZavRiloInterFeatureOrderOpe; }

  ZavListPtrZavManifold features, next;
  ZavManifoldForceTypes forced;
};

}  // namespace

ZavRiloInterFeatureOrderOpe::ZavRiloInterFeatureOrderOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                         const ZavListPtrZavManifold& features,
                                                         const ZavManifoldForceTypes& forced)
    : ZavTopOperator(factory, data, std::make_unique<Implementation>(factory, data.GetSoftwareConfiguration())) {
  // The extensible operator is the Implementation passed to the base just above, which makes the
  // cast valid.
  auto& inputs = static_cast<Implementation&>(*RequireExtensible());
  inputs.features = features;
  inputs.forced = forced;
}

const ZavListPtrZavManifold& ZavRiloInterFeatureOrderOpe::GetNextFeatures() const {
  return static_cast<const Implementation&>(*RequireExtensible()).next;
}

HRESULT ZavRiloComputeInterFeatureOrder(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                                        const ZavListPtrZavManifold& features, ZavListPtrZavManifold& next,
                                        const ZavManifoldForceTypes& forced) {
  // Emptied before the checks, so a caller gets no stale features along with E_FAIL.
  next.RemoveAll();
  if (!factory || !configuration || !body) return ZavHoxnull(), E_FAIL;
  ZavRiloInterFeatureOrderOpe order(factory, ZavTopData(configuration), features, forced);
  if (!HoxTkCompatCtx().Run([&] { order.Run(); })) return E_FAIL;
  next = order.GetNextFeatures();
  // S_OK with an empty list means that no feature had a kind in the order.
  return S_OK;
}
