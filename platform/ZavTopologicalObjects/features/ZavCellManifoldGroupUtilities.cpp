/*
 * Adds cell manifold groups to a live body and takes them out again, as a whole tree or by layer.
 */
#include "ZavCellManifoldGroupUtilities.h"

#include "ZavBody.h"
#include "ZavLiveBody.h"

ZavCellManifoldGroup* ZavCellManifoldGroupUtilities::AddGroup(ZavLiveBody& live, const ZavCellManifoldGroupLayer* layer,
                                                              const ZavListPtrZavCellManifold& manifolds,
                                                              const ZavListPtrZavCellManifoldGroup& children,
                                                              const SharedPtr<ZavManifoldAttribute>& attribute) {
  const auto group =
      std::make_shared<ZavCellManifoldGroup>(live.GetBody()->GetFactory(), 0, layer, manifolds, children);
  if (attribute) group->SetManifoldAttribute(attribute.get());
  live.AddGroup(group);
  return group.get();
}

void ZavCellManifoldGroupUtilities::RemoveGroupWithAllChildren(ZavLiveBody& live, ZavCellManifoldGroup* group) {
  // Copied before the removal, so that the walk over the children does not read the group after it
  // was handed to RemoveGroup.
  const ZavListPtrZavCellManifoldGroup children = group->GetChildren();
  live.RemoveGroup(group);
  for (ZavCellManifoldGroup* child : children) RemoveGroupWithAllChildren(live, child);
}

void ZavCellManifoldGroupUtilities::RemoveGroups(ZavLiveBody& live, const ZavCellManifoldGroupLayer* layer) {
  // The matching groups are removed while walking this separate list, and their children are not
  // followed as RemoveGroupWithAllChildren does.
  ZavListPtrZavCellManifoldGroup groups;
  live.GetCellManifoldGroups(groups);
  for (ZavCellManifoldGroup* group : groups)
    if (group->GetLayer() == layer) live.RemoveGroup(group);
}
