/*
 * Collects what a caller wants from a declarative operation on one body: features not to be taken
 * for a given kind, groups that are not patterns, navigators to redeclare and requests to change a
 * context. The setters store all this in the ZavDeclarativeExtTopOperator handed to the base class
 * and do nothing when there is none. The two creation functions at the end build that
 * implementation together with the operator, for a ZavBody or a ZavPersistentBody.
 */
#include "ZavDeclarativeOperator.h"

#include <algorithm>

#include "ZavDeclarativeExtTopOperator.h"
#include "ZavHoxnull.h"
#include "ZavRiloDraftUtilities.h"

ZavDeclarativeOperator::ZavDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData& data,
                                               std::unique_ptr<ZavDeclarativeExtTopOperator> implementation)
    : ZavRiloShapeModifyFaceOperator(factory, data, std::move(implementation)) {}

ZavHoxVirtualMetaClass& ZavDeclarativeOperator::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavDeclarativeOperator", &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}

// The cast is unchecked: it holds because the constructor takes no other kind of implementation. A
// null pointer stays null through it, which is why the callers test the result.
ZavDeclarativeExtTopOperator* ZavDeclarativeOperator::Implementation() const {
  return static_cast<ZavDeclarativeExtTopOperator*>(GetLiveImplementation());
}

// Nulls and features of other kinds are skipped silently. A feature that fits two kinds, or comes
// again in a later call, is still listed once.
static void AppendOfKind(const ZavListPtrZavDeclarativeManifold& features, std::initializer_list<int> kinds,
                         ZavListPtrZavDeclarativeManifold& list) {
  for (ZavDeclarativeManifold* feature : features)
    if (feature && std::any_of(kinds.begin(), kinds.end(), [&](int kind) { return feature->IsATypeOf(kind); }))
      list.AppendIfAbsent(feature);
}

void ZavDeclarativeOperator::IsNotAFillet(const ZavListPtrZavDeclarativeManifold& features) {
  if (auto* own = Implementation())
    AppendOfKind(features, {ZavTypeId_BoneFillet, ZavTypeId_JointFillet}, own->notFillets);
}
void ZavDeclarativeOperator::IsNotAChamfer(const ZavListPtrZavDeclarativeManifold& features) {
  if (auto* own = Implementation()) AppendOfKind(features, {ZavTypeId_BoneChamfer}, own->notChamfers);
}
void ZavDeclarativeOperator::IsNotAButton(const ZavListPtrZavDeclarativeManifold& features) {
  if (auto* own = Implementation())
    AppendOfKind(features, {ZavTypeId_ButtonManifold, ZavTypeId_SphereManifold}, own->notButtons);
}
void ZavDeclarativeOperator::IsNotADraft(const ZavListPtrZavDeclarativeManifold& features) {
  if (auto* own = Implementation()) AppendOfKind(features, {ZavTypeId_DraftManifold}, own->notDrafts);
}
// Unlike the feature lists, groups are not filtered by kind. The whole list is appended first, so
// nulls from the caller have to be removed afterwards.
void ZavDeclarativeOperator::IsNotAPattern(const ZavListPtrZavCellManifoldGroup& groups) {
  auto* implementation = Implementation();
  if (!implementation) return;
  implementation->notPatterns.AppendIfAbsent(groups);
  implementation->notPatterns.RemoveNulls();
}
void ZavDeclarativeOperator::RedeclareDRep(const ZavListPtrZavManifoldNavigator& navigators) {
  auto* implementation = Implementation();
  if (!implementation) return;
  implementation->navigators.AppendIfAbsent(navigators);
  implementation->navigators.RemoveNulls();
}

// Accepts a change of context with a manifold and at least one context manifold. Otherwise it
// returns E_FAIL and stores nothing.
HRESULT ZavDeclarativeOperator::AppendRequest(const ZavManifold* manifold, short type,
                                              const ZavListPtrZavCellManifold& context) {
  auto* implementation = Implementation();
  if (!implementation || !manifold || type != ZavJexDeclarativeRequest_ChangeContext || context.IsEmpty())
    return E_FAIL;
  implementation->requests.push_back({const_cast<ZavManifold*>(manifold), type, context});
  return S_OK;
}

// The configuration must be present but does not influence the candidates, which come from the
// body and the draft.
HRESULT ZavDeclarativeOperator::GetContextCandidates(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                                     const ZavDeclarativeManifold* draft,
                                                     ZavListPtrZavCellManifold& candidates) {
  if (!configuration || !body || !draft) return E_FAIL;
  return ZavRiloDraftUtilities::GetNeutralCandidates(body, ZavCast<ZavDraftManifold>(draft), candidates);
}

bool ZavDeclarativeOperator::IsContextCandidate(ZavSoftwareConfiguration* configuration, const ZavBody* body,
                                                const ZavDeclarativeManifold* draft, const ZavCellManifold* manifold) {
  ZavListPtrZavCellManifold candidates;
  // A null manifold is ruled out before the candidates are computed. Comparing with S_OK means
  // that another success code, such as S_FALSE, also counts as no.
  return manifold && GetContextCandidates(configuration, body, draft, candidates) == S_OK &&
         candidates.Contains(manifold);
}

std::unique_ptr<ZavDeclarativeOperator> ZavCreateDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body) {
  // The comma operator evaluates ZavHoxnull() and discards its value, so the function returns
  // null.
  if (!factory || !data || !data->GetSoftwareConfiguration() || !body) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavDeclarativeOperator>(
      factory, *data,
      std::make_unique<ZavDeclarativeExtTopOperator>(factory, ZavListPtrZavBody{body},
                                                     data->GetSoftwareConfiguration()));
}

// Here the infrastructure is a required input as well, since the implementation takes it by
// reference.
std::unique_ptr<ZavDeclarativeOperator> ZavCreateDeclarativeOperator(ZavGeoFactory* factory, const ZavTopData& data,
                                                                     ZavPersistentBody* body, ZavRiloInfra* infra) {
  if (!factory || !data.GetSoftwareConfiguration() || !body || !infra) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavDeclarativeOperator>(
      factory, data,
      std::make_unique<ZavDeclarativeExtTopOperator>(factory, ZavListPtrZavPersistentBody{body},
                                                     data.GetSoftwareConfiguration(), *infra));
}
