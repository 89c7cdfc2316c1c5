/*
 * Sorts features into kinds and picks from a list of candidates those of one kind: the first in a
 * fixed order of precedence that occurs among them. The value of project level 18 selects that
 * order; with values other than 1 and 2 nothing is picked. Kinds are worked out afresh for each
 * comparison, and a forced type takes precedence over what the feature itself shows.
 */
#include "ZavRiloComputeInterFeatureOrder.h"

#include <iterator>

#include "ZavCellManifoldGroup.h"
#include "ZavError.h"
#include "ZavFormManifoldAttribute.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavfynProjectPilot.h"

using Kind = ZavRiloFeatureKind;

static Kind KindOfGroup(const ZavCellManifoldGroup& group) {
  using Catalog = ZavCellManifoldGroupLayerCatalog;
  // The order of the tests settles groups that fit several kinds: one with the pattern attribute
  // is a Pattern even if it lies in the logo layer.
  if (group.GetManifoldAttribute<ZavPatternManifoldSpecificationAttribute>()) return Kind::Pattern;
  if (group.GetLayer() == Catalog::GetCellManifoldLogoLayer()) return Kind::Logo;
  const auto* form = group.GetManifoldAttribute<ZavFormManifoldAttribute>();
  if (form && form->GetForm().kind == ZavFormManifoldAttribute::Hole) return Kind::Hole;
  if (group.GetLayer() == Catalog::GetCellManifoldAdvancedStampLayer()) return Kind::AdvancedStamp;
  if (group.GetLayer() == Catalog::GetCellManifoldExtrusionLayer()) return Kind::Extrusion;
  return Kind::None;
}

Kind ZavRiloGetFeatureKind(ZavManifold* feature, const ZavManifoldForceTypes& forced) {
  if (!feature) ZAV_THROW(InvalidInternalData);
  static constexpr Kind kindsByType[] = {Kind::None, Kind::Fillet, Kind::Chamfer, Kind::Hole, Kind::Draft, Kind::Logo};
  // The first entry that contains the feature and has a type from 1 to 5 wins, so type 3 gives
  // Hole. An entry with type 0 or 6 is passed over, and later entries or the feature's own type
  // decide.
  for (const ZavManifoldForceTypeData& each : forced)
    if (each.manifolds.Contains(feature) && each.type > 0 && each.type < std::ssize(kindsByType))
      return kindsByType[each.type];
  if (const auto* group = ZavCast<ZavCellManifoldGroup>(feature)) return KindOfGroup(*group);
  if (feature->IsATypeOf(ZavTypeId_BoneFillet) || feature->IsATypeOf(ZavTypeId_JointFillet)) return Kind::Fillet;
  if (feature->IsATypeOf(ZavTypeId_BoneChamfer)) return Kind::Chamfer;
  if (feature->IsATypeOf(ZavTypeId_DraftManifold)) return Kind::Draft;
  return Kind::None;
}

Kind ZavRiloComputeInterFeatureOrder(const ZavListPtrZavManifold& features, const ZavManifoldForceTypes& forced,
                                     ZavListPtrZavManifold& next) {
  static constexpr Kind ribbonsAndPatterns[] = {Kind::Chamfer, Kind::Fillet, Kind::Pattern};
  static constexpr Kind all[] = {Kind::Logo, Kind::Chamfer,       Kind::Fillet,  Kind::Draft,
                                 Kind::Hole, Kind::AdvancedStamp, Kind::Pattern, Kind::Extrusion};
  next.RemoveAll();
  const auto choose = [&](const auto& kinds) {
    for (const Kind kind : kinds) {
      // With one fillet and two holes at level 2, Logo and Chamfer find nothing, Fillet fills the
      // list and the holes wait for a later call. Features of kind None match no entry and are
      // left out.
      for (ZavManifold* feature : features)
        if (ZavRiloGetFeatureKind(feature, forced) == kind) next.AppendIfAbsent(feature);
      if (!next.IsEmpty()) return kind;
    }
    return Kind::None;
  };
  const int level = GetFYNProjectLevel(18);
  return level == 1 ? choose(ribbonsAndPatterns) : level == 2 ? choose(all) : Kind::None;
}
