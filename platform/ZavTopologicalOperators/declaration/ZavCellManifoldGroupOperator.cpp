/*
 * Carries out requests on groups of cell manifolds in two stages. Each public call only stores a
 * closure and the manifolds that it names. RunOperator checks that the body holds all of these,
 * and Compute then plays the closures in order on the live body of the result. As groups are
 * replaced and not edited, a closure still knows a group by the pointer it was given and asks
 * Current what stands for it now. Current reads the answer from _GroupJournal, which Replace and
 * Remove write as they work their way up through the parents.
 */
#include "ZavCellManifoldGroupOperator.h"

#include <algorithm>

#include "ZavCellManifoldsManager.h"
#include "ZavfynBodyUtil.h"

// --- Requests ---------------------------------------------------------------------------------------------------

void ZavCellManifoldGroupOperator::Append(const ZavListPtrZavManifold& named, Request request) {
  // Nothing is looked up here. The names are gathered so that RunOperator can refuse the whole run
  // before its first request is carried out.
  _Named.Append(named);
  _Requests.push_back(std::move(request));
}

static ZavListPtrZavManifold Join(const ZavListPtrZavCellManifold& manifolds,
                                  const ZavListPtrZavCellManifoldGroup& groups) {
  ZavListPtrZavManifold all;
  for (ZavCellManifold* each : manifolds) all.Append(each);
  for (ZavCellManifoldGroup* each : groups) all.Append(each);
  return all;
}

void ZavCellManifoldGroupOperator::AddGroup(const ZavListPtrZavCellManifold& manifolds,
                                            const ZavListPtrZavCellManifoldGroup& children,
                                            const ZavListPtrZavCellManifold& contextual,
                                            const std::vector<short>& contextualFlags,
                                            ZavManifoldAttribute* attribute) {
  ZavListPtrZavManifold named = Join(manifolds, children);
  for (ZavCellManifold* each : contextual) named.Append(each);
  // The closure copies this holder, so the attribute lives as long as the request is stored.
  const SharedPtr<ZavManifoldAttribute> kept(attribute);
  Append(named, [=, this](ZavLiveBody& live) {
    ZavListPtrZavCellManifoldGroup current;
    // An earlier request may have replaced a child or taken it away. The replacement goes in, a
    // child that is gone is left out, and one that is named twice goes in once.
    for (ZavCellManifoldGroup* child : children)
      if (ZavCellManifoldGroup* now = Current(child)) current.AppendIfAbsent(now);
    const auto group = std::make_shared<ZavCellManifoldGroup>(GetFactory(), 0, _Layer, manifolds, current);
    group->SetContextualCellManifolds(contextual, contextualFlags);
    group->SetManifoldAttribute(kept.get());
    live.AddGroup(group);
    _GroupJournal.ReportCreation({group.get()});
    _Added = group.get();
  });
}

void ZavCellManifoldGroupOperator::AddElementToGroup(ZavCellManifoldGroup* group,
                                                     const ZavListPtrZavManifold& elements) {
  ZavListPtrZavManifold named = elements;
  named.Append(group);
  Append(named, [=, this](ZavLiveBody& live) {
    ZavCellManifoldGroup* current = Current(group);
    if (!current) return;
    ZavListPtrZavCellManifold manifolds = current->GetCellManifolds();
    ZavListPtrZavCellManifoldGroup children = current->GetChildren();
    // An element is either a manifold or a group. The cast that does not fit gives null, and
    // Current answers null for null, so one of the two lines below passes each element by.
    for (ZavManifold* element : elements) {
      if (ZavCellManifold* manifold = ZavCast<ZavCellManifold>(element)) manifolds.AppendIfAbsent(manifold);
      if (ZavCellManifoldGroup* child = Current(ZavCast<ZavCellManifoldGroup>(element))) children.AppendIfAbsent(child);
    }
    // This also happens when every element was in the group already, so the group is another
    // object after the request in any case.
    Replace(live, current, manifolds, children);
  });
}

void ZavCellManifoldGroupOperator::RemoveElementFromGroup(ZavCellManifoldGroup* group, ZavManifold* element) {
  Append({group, element}, [=, this](ZavLiveBody& live) {
    ZavCellManifoldGroup* current = Current(group);
    if (!current) return;
    ZavListPtrZavCellManifold manifolds = current->GetCellManifolds();
    ZavListPtrZavCellManifoldGroup children = current->GetChildren();
    manifolds.Remove(ZavCast<ZavCellManifold>(element));
    // The children are compared by pointer, so it must be the group that stands there now, not the
    // one that was named.
    children.Remove(Current(ZavCast<ZavCellManifoldGroup>(element)));
    Replace(live, current, manifolds, children);
  });
}

void ZavCellManifoldGroupOperator::RemoveGroup(const ZavListPtrZavCellManifoldGroup& groups) {
  Append(Join({}, groups), [=, this](ZavLiveBody& live) {
    // Current is asked anew for each group. With a child and its parent named in this order,
    // removing the child replaces the parent, and the next step must remove that replacement.
    // _Recursive is read when the request runs, not when it is made.
    for (ZavCellManifoldGroup* group : groups) Remove(live, Current(group), _Recursive);
  });
}

void ZavCellManifoldGroupOperator::RemoveGroupWithAllChildren(ZavCellManifoldGroup* group) {
  Append({group}, [=, this](ZavLiveBody& live) { Remove(live, Current(group), true); });
}

// RunOperator leaves the requests in place, so another run without this call would carry them out
// again.
void ZavCellManifoldGroupOperator::ClearInputs() {
  _Named.RemoveAll();
  _Requests.clear();
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavCellManifoldGroupOperator::RunOperator() {
  _Added = nullptr;
  // Current would otherwise follow reports of the run before.
  _GroupJournal.RemoveAll();
  const ZavLiveBody* live = _Body->GetLiveBody();
  // A body without a live body fails the check, and so does a group that only an earlier request
  // of this run would make.
  const bool known =
      live && std::all_of(_Named.begin(), _Named.end(), [&](ZavManifold* each) { return live->Contains(each); });
  return known ? ZavBodyOperator::RunOperator() : 1;
}

ZavBody* ZavCellManifoldGroupOperator::Compute() {
  ZavBody* result = _Body;
  if (!_InPlace) {
    ZavListPtrZavDomain domains;
    ZavfynBodyUtil::GetAllDomains(_Body, domains);
    result = ZavfynBodyUtil::CreateBodyWithDomains(domains, GetFactory());
    // This must come before the requests, since they look for groups and their parents in the live
    // body of the result, not in that of _Body.
    ZavCellManifoldsManager(result, {_Body}).CreateImageManifolds();
  }
  for (const Request& request : _Requests) request(*result->GetLiveBody());
  return result;
}

// What stands for a group after earlier requests of the same run; null when it is gone.
ZavCellManifoldGroup* ZavCellManifoldGroupOperator::Current(ZavCellManifoldGroup* group) const {
  ZavListPtr<ZavHoxJournalItem> items;
  if (group) _GroupJournal.SearchReportsAbout(group, items);
  // Follows the chain to its end: with reports A to B and B to C, A gives C. Reports that have the
  // group only as their outcome are passed over. A group without any report stands for itself.
  for (const ZavHoxJournalItem* item : items)
    if (item->GetFirstObjs().Contains(group))
      return item->GetLastObjs().IsEmpty() ? nullptr : Current(ZavCast<ZavCellManifoldGroup>(item->GetLastObjs()[1]));
  return group;
}

static ZavListPtrZavCellManifoldGroup ParentsOf(const ZavLiveBody& live, ZavCellManifoldGroup* group) {
  ZavListPtrZavCellManifoldGroup all, parents;
  // The parents are found by searching all groups of the live body, and only direct ones count.
  live.GetCellManifoldGroups(all);
  for (ZavCellManifoldGroup* each : all)
    if (each->GetChildren().Contains(group)) parents.Append(each);
  return parents;
}

// Groups may be shared with other bodies, so they never change. Those that hold the group follow it.
void ZavCellManifoldGroupOperator::Replace(ZavLiveBody& live, ZavCellManifoldGroup* group,
                                           const ZavListPtrZavCellManifold& manifolds,
                                           const ZavListPtrZavCellManifoldGroup& children) {
  // The copy keeps the group's own layer, which need not be asked of _Layer.
  const auto changed = std::make_shared<ZavCellManifoldGroup>(GetFactory(), 0, group->GetLayer(), manifolds, children);
  changed->SetContextualCellManifolds(group->GetContextualCellManifolds(), group->GetContextualFlags());
  for (const auto& attribute : group->GetManifoldAttributes()) changed->SetManifoldAttribute(attribute.get());
  const ZavListPtrZavCellManifoldGroup parents = ParentsOf(live, group);
  live.AddGroup(changed);
  live.RemoveGroup(group);
  _GroupJournal.ReportModification(group, changed.get());
  // Each parent is copied with the new group in the place of the old one, and so on upwards. When
  // G lies in P and P in Q, a change of G makes three new groups and three reports.
  for (ZavCellManifoldGroup* parent : parents) {
    ZavListPtrZavCellManifoldGroup siblings;
    for (ZavCellManifoldGroup* child : parent->GetChildren()) siblings.Append(child == group ? changed.get() : child);
    Replace(live, parent, parent->GetCellManifolds(), siblings);
  }
}

void ZavCellManifoldGroupOperator::Remove(ZavLiveBody& live, ZavCellManifoldGroup* group, bool withChildren) {
  if (!group) return;
  // The parents stay even if this leaves them empty.
  for (ZavCellManifoldGroup* parent : ParentsOf(live, group)) {
    ZavListPtrZavCellManifoldGroup siblings = parent->GetChildren();
    siblings.Remove(group);
    Replace(live, parent, parent->GetCellManifolds(), siblings);
  }
  live.RemoveGroup(group);
  _GroupJournal.Report(ZavJournal_Absorption, {group}, {});
  if (!withChildren) return;
  // A child may have been replaced or removed since, hence Current. It also leaves any other group
  // that holds it.
  for (ZavCellManifoldGroup* child : group->GetChildren()) Remove(live, Current(child), true);
}
