/*
 * Keeps edited parameters in lists by operator number and finds those that concern a feature or a
 * group. Queries narrow down in steps: the list of a number, then what belongs to an owner, then
 * the active parameter of a key. Results are appended to the caller's list as plain pointers,
 * while the lists here hold the counts that keep the parameters alive.
 */
#include "ZavJexSpecInfra.h"

#include <algorithm>

#include "ZavCellManifoldGroup.h"

ZavJexSpecInfra::ZavJexSpecInfra() = default;
ZavJexSpecInfra::~ZavJexSpecInfra() = default;

static void AppendOnce(std::vector<SharedPtr<ZavManifoldParameter>>& list, ZavManifoldParameter* parameter) {
  // Compares addresses, so two different parameters with the same key both stay.
  if (parameter && std::none_of(list.begin(), list.end(), [&](const auto& each) { return each.get() == parameter; }))
    list.emplace_back(parameter);
}

bool ZavJexSpecInfra::BelongsTo(const ZavManifoldParameter& parameter, const ZavManifold* owner) const {
  const ZavDeclarativeManifold* feature = parameter.GetDeclaration();
  // The test of owner comes first because a null owner would otherwise match a parameter without a
  // declaration. With S set as secondary of F, a parameter declared on F is found for F and for S.
  return owner && (feature == owner || parameter.GetDeclarationCMG() == owner ||
                   (feature && GetParameterSecondaryDM(feature) == owner));
}

void ZavJexSpecInfra::AppendParameter(int numOperatorId, ZavManifoldParameter* parameter) {
  AppendOnce(_Parameters[numOperatorId], parameter);
}

void ZavJexSpecInfra::CleanParameters(int numOperatorId) {
  // Other numbers that were given the same parameters keep them, since their lists hold counts of
  // their own.
  _Parameters.erase(numOperatorId);
}

void ZavJexSpecInfra::GetParameterList(int numOperatorId, ZavListPtrZavManifoldParameter& parameters) const {
  const auto found = _Parameters.find(numOperatorId);
  if (found == _Parameters.end()) return;
  for (const auto& each : found->second) parameters.Append(each.get());
}

void ZavJexSpecInfra::GetParameterList(const ZavManifold* owner, int numOperatorId,
                                       ZavListPtrZavManifoldParameter& parameters) const {
  ZavListPtrZavManifoldParameter all;
  GetParameterList(numOperatorId, all);
  for (ZavManifoldParameter* each : all)
    if (BelongsTo(*each, owner)) parameters.Append(each);
}

const ZavManifoldParameter* ZavJexSpecInfra::FindParameter(const ZavManifold* owner, int key, int numOperatorId) const {
  ZavListPtrZavManifoldParameter own;
  GetParameterList(owner, numOperatorId, own);
  // Where several active parameters have the key, the one appended first wins.
  for (const ZavManifoldParameter* each : own)
    if (each->GetKey() == key && each->GetActive()) return each;
  return nullptr;
}

void ZavJexSpecInfra::SetSecondaryNumOperatorId(const ZavListPtrZavManifoldParameter& parameters, int numOperatorId) {
  for (ZavManifoldParameter* each : parameters) AppendParameter(numOperatorId, each);
}

void ZavJexSpecInfra::SetSecondaryNumOperatorId(const ZavManifold* owner, int key, int numOperatorId) {
  // Collected first and appended afterwards: the list of numOperatorId may be among those walked
  // here, and growing it would invalidate the iterators of the loop. A parameter listed under 3
  // and 5 is collected twice, but AppendOnce lets it in once.
  ZavListPtrZavManifoldParameter wanted;
  for (const auto& [number, parameters] : _Parameters)
    for (const auto& each : parameters)
      if (each->GetKey() == key && BelongsTo(*each, owner)) wanted.Append(each.get());
  SetSecondaryNumOperatorId(wanted, numOperatorId);
}

void ZavJexSpecInfra::SetParameterSecondaryDM(const ZavDeclarativeManifold* feature,
                                              ZavDeclarativeManifold* secondary) {
  _Secondary[feature] = secondary;
}

ZavDeclarativeManifold* ZavJexSpecInfra::GetParameterSecondaryDM(const ZavDeclarativeManifold* feature) const {
  const auto found = _Secondary.find(feature);
  return found == _Secondary.end() ? nullptr : found->second;
}

void ZavJexSpecInfra::GetManifoldParamList(int numOperatorId, Source source,
                                           ZavListPtrZavManifoldParameter& parameters) const {
  const auto found = _Published.find({numOperatorId, source});
  if (found == _Published.end()) return;
  for (const auto& each : found->second) parameters.Append(each.get());
}
