/*
 * Owns the builders and persistent specs and hands out references to them. Factory, configuration
 * and resolution come from the cell infrastructure passed to the constructor. Specs are numbered
 * from 1 in their stored order, so dropping one moves up those behind it.
 */
#include "ZavTopRftContainer.h"

#include <algorithm>

#include "ZavGeoFactory.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPstFeatSpecHoleBasic.h"
#include "ZavTopOpIntError.h"

using Container = ZavTopRftContainer;

Container::ZavTopRftContainer(ZavPersistentCellInfra& infra, ZavPersistentBody* root) : _Infra(infra), _Root(root) {}

ZavGeoFactory* Container::GetFactory() const {
  return _Infra.GetFactory();
}
ZavSoftwareConfiguration* Container::GetConfiguration() const {
  return _Infra.GetSoftwareConfiguration();
}
double Container::GetResolution() const {
  return GetFactory()->GetResolution();
}

ZavBldFeatSpecFilletCst& Container::CreateFilletBuilder() {
  // The builder has its own allocation, so the reference outlives later additions, but not
  // ClearBuilders.
  return *_FilletBuilders.emplace_back(std::make_unique<ZavBldFeatSpecFilletCst>(*this));
}

ZavBldFeatSpecHoleBasic& Container::CreateHoleBuilder() {
  return *_HoleBuilders.emplace_back(std::make_unique<ZavBldFeatSpecHoleBasic>(*this));
}

void Container::ClearBuilders() {
  _HoleBuilders.clear();
  _FilletBuilders.clear();
}

ZavPstFeatSpecFilletCst& Container::CreatePersistentFilletSpec() {
  auto spec = std::make_unique<ZavPstFeatSpecFilletCst>(*this);
  // Taken before the move, which empties the pointer but leaves the object in place.
  ZavPstFeatSpecFilletCst& created = *spec;
  _Specs.push_back(std::move(spec));
  return created;
}

void Container::CreatePersistentHoleSpec(const ZavRftHole& hole) {
  _Specs.push_back(std::make_unique<ZavPstFeatSpecHoleBasic>(*this, hole));
}

ZavPstFeatSpec& Container::GetPersistentSpec(int index) const {
  // Index 1 reads slot 0; 0 throws.
  if (index < 1 || index > GetNbPersistentSpecs())
    throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
  return *_Specs[static_cast<std::size_t>(index) - 1];
}

void Container::SplitFilletSpec(ZavPstFeatSpecFilletCst& spec) {
  if (spec.SplitByConnectivity() < 2) return;
  // This destroys `spec`, so callers must not use their reference after a split into two or more.
  std::erase_if(_Specs, [&](const auto& each) { return each.get() == &spec; });
}
