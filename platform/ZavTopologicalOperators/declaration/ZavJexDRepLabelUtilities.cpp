/*
 * Keeps names as labels in the live body itself, so this class has no state and each call works on
 * the list that GetLabels returns. A label joins a name, one manifold and the keys of single
 * values; a name given to several manifolds is stored as one label for each. The queries walk that
 * list in its order, so where several labels fit, the first one answers.
 */
#include "ZavJexDRepLabelUtilities.h"

#include <algorithm>

#include "ZavBody.h"

HRESULT ZavJexDRepLabelUtilities::PushLabelRequest(ZavLiveBody* live, const std::string& name,
                                                   const ZavListPtr<ZavManifold>& manifolds,
                                                   const std::vector<int>& parameterKeys) const {
  if (!live || name.empty() || manifolds.IsEmpty()) return E_FAIL;
  const auto ofLive = [&](const ZavManifold* manifold) { return live->Contains(manifold); };
  // Checked for all manifolds before any label changes, so a refused request leaves the old
  // holders of the name in place.
  if (!std::all_of(manifolds.begin(), manifolds.end(), ofLive)) return E_FAIL;
  std::erase_if(live->GetLabels(), [&](const auto& label) { return label.name == name; });
  for (ZavManifold* manifold : manifolds) live->GetLabels().push_back({name, manifold, parameterKeys});
  return S_OK;
}

HRESULT ZavJexDRepLabelUtilities::RemoveLabelRequest(ZavLiveBody* live, const ZavListPtr<ZavManifold>& manifolds,
                                                     const std::vector<int>& parameterKeys) const {
  if (!live) return E_FAIL;
  const auto isGone = [&](ZavLiveBody::Label& label) {
    if (!manifolds.Contains(label.manifold)) return false;
    if (parameterKeys.empty()) return true;
    const auto named = std::erase_if(label.parameterKeys, [&](int key) {
      return std::find(parameterKeys.begin(), parameterKeys.end(), key) != parameterKeys.end();
    });
    // With keys {1, 2} and a request for {2}, the label stays with {1}; a request for {1, 2}
    // empties it and it goes. A label without keys names the whole manifold: nothing is erased
    // from it, named is 0, and it stays.
    return named > 0 && label.parameterKeys.empty();
  };
  bool any = false;
  // Has to be asked before the erasing, which takes away the very labels that it looks for.
  for (const ZavLiveBody::Label& label : live->GetLabels()) any |= manifolds.Contains(label.manifold);
  std::erase_if(live->GetLabels(), isGone);
  return any ? S_OK : E_FAIL;
}

HRESULT ZavJexDRepLabelUtilities::HasPersistentName(const ZavLiveBody* live) const {
  return live && !live->GetLabels().empty() ? S_OK : S_FALSE;
}

void ZavJexDRepLabelUtilities::GetPublishedManifoldList(const ZavLiveBody* live,
                                                        ZavListPtr<ZavManifold>& manifolds) const {
  if (!live) return;
  for (const ZavLiveBody::Label& label : live->GetLabels()) manifolds.AppendIfAbsent(label.manifold);
}

bool ZavJexDRepLabelUtilities::IsPublishedManifold(const ZavLiveBody* live, const ZavManifold* manifold,
                                                   std::vector<int>* parameterKeys) const {
  bool found = false;
  if (!live) return found;
  for (const ZavLiveBody::Label& label : live->GetLabels()) {
    if (label.manifold != manifold) continue;
    found = true;
    if (parameterKeys)
      parameterKeys->insert(parameterKeys->end(), label.parameterKeys.begin(), label.parameterKeys.end());
  }
  return found;
}

std::string ZavJexDRepLabelUtilities::GetDRepName(const ZavLiveBody* live, const ZavManifold* manifold) const {
  if (live)
    for (const ZavLiveBody::Label& label : live->GetLabels())
      if (label.manifold == manifold) return label.name;
  return {};
}

ZavManifold* ZavJexDRepLabelUtilities::GetManifold(const std::string& name, const ZavListPtrZavBody& bodies,
                                                   ZavBody** body) const {
  for (ZavBody* each : bodies)
    if (const ZavLiveBody* live = ZavLiveBody::GetLiveBody(each))
      for (const ZavLiveBody::Label& label : live->GetLabels())
        if (label.name == name) {
          // Written only on a match; when nothing is found, the caller's variable keeps what it
          // held.
          if (body) *body = each;
          return label.manifold;
        }
  return nullptr;
}
