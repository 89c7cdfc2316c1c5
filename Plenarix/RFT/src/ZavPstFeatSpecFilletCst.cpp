#include "ZavPstFeatSpecFilletCst.h"

#include <algorithm>

#include "ZavHoxFeatSpecFilletCst.h"
#include "ZavIPJexDynAdvancedFillet.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRftContainer.h"

using Spec = ZavPstFeatSpecFilletCst;

void Spec::GetFeatureFaces(ZavListPtrZavPersistentFace& faces) const {
  faces.RemoveAll();
  for (const ZavRftRibbon& ribbon : _Ribbons) faces.AppendIfAbsent(ribbon.GetAllFaces());
}

bool Spec::Owns(const ZavListPtrZavPersistentFace& faces) const {
  return std::any_of(_Ribbons.begin(), _Ribbons.end(),
                     [&](const ZavRftRibbon& ribbon) { return !ribbon.strip.Intersection(faces).IsEmpty(); });
}

int Spec::SplitByConnectivity() const {
  ZavListPtrZavCell cells;
  for (const ZavRftRibbon& ribbon : _Ribbons) cells.AppendIfAbsent(ZavListPtrZavCell(ribbon.faces));
  const std::vector<std::vector<int>> sets = ZavBody::ConnectedSets(cells);
  if (sets.size() < 2) return 1;
  for (const std::vector<int>& places : sets) {
    const auto isInSet = [&](const ZavRftRibbon& ribbon) {
      return std::any_of(places.begin(), places.end(), [&](int place) { return cells[place + 1] == ribbon.faces[1]; });
    };
    Spec& set = GetContainer().CreatePersistentFilletSpec();
    set.SetRadius(_Radius);
    for (const ZavRftRibbon& ribbon : _Ribbons)
      if (isInSet(ribbon)) set.AddRibbon(ribbon);
  }
  return static_cast<int>(sets.size());
}

// Two sides may also meet in edges that were never round: those were there at the beginning.
static ZavListPtrZavEdge EdgesBetween(const ZavRftRibbon& ribbon, ZavPersistentBody* body,
                                      const ZavTopRftContainer& container) {
  const ZavPersistentCellInfra& infra = container.GetPersistentCellInfra();
  ZavListPtrZavFace first, second;
  infra.GetListOfPersistentFacesRepresentation(ribbon.firstSupports, body, first);
  infra.GetListOfPersistentFacesRepresentation(ribbon.secondSupports, body, second);
  ZavListPtrZavEdge edges, made;
  ZavRiloShapeUtilities::GetCommonBoundingEdges(first, second, edges);
  for (ZavEdge* edge : edges) {
    ZavListPtrZavCell before;
    infra.GetCellImages(edge, body, container.GetRootPersistentBody(), before);
    if (before.IsEmpty()) made.Append(edge);
  }
  return made.IsEmpty() ? edges : made;
}

ZavListPtrZavEdge Spec::GetSuperEdges(ZavRftRibbon& ribbon, ZavPersistentBody* body) const {
  ZavPersistentCellInfra& infra = GetContainer().GetPersistentCellInfra();
  ZavListPtrZavEdge edges;
  infra.GetListOfPersistentEdgesRepresentation(ribbon.superEdges, body, edges);
  if (!edges.IsEmpty()) return edges;
  edges = EdgesBetween(ribbon, body, GetContainer());
  infra.GetListOfPersistentEdgesInContainer(edges, body, ribbon.superEdges);
  return edges;
}

std::unique_ptr<ZavHoxFeatSpec> Spec::MakeSpec(ZavPersistentBody* body) {
  if (_Ribbons.empty() || _Radius < GetContainer().GetResolution()) ThrowInvalidInput();
  ZavListPtrZavEdge edges;
  for (ZavRftRibbon& ribbon : _Ribbons) {
    if (ribbon.kind != ZavRftRibbon::BetweenTwoSides) ThrowInvalidInput();
    const ZavListPtrZavEdge own = GetSuperEdges(ribbon, body);
    if (own.IsEmpty()) ThrowBadTopology();
    edges.AppendIfAbsent(own);
  }
  auto spec = std::make_unique<ZavHoxFeatSpecFilletCst>(body->GetBody());
  spec->SetSuperEdge(edges);
  spec->SetRadius(_Radius);
  return spec;
}

ZavPersistentBody* Spec::ApplySpec(const ZavHoxFeatSpec& spec, ZavPersistentBody* body) {
  const auto& fillet = static_cast<const ZavHoxFeatSpecFilletCst&>(spec);
  if (fillet.GetRadius() < GetContainer().GetResolution()) ThrowInvalidInput();
  ZavListPtrZavEdge edges;
  fillet.GetSuperEdge(edges);
  ZavHoxJournalList journal(GetContainer().GetConfiguration());
  const ZavTopData data(GetContainer().GetConfiguration(), &journal);
  ZavDynFilletRadius radius(fillet.GetRadius());
  const auto op = ZavPJexCreateDynAdvancedFillet(GetContainer().GetFactory(), &data, body->GetBody());
  op->Append(ZavDynEdgeFilletRibbon(edges, {&radius}, ZavDynEdgeFilletRibbon::Limited));
  return GetContainer().GetPersistentCellInfra().RunTopOperator(op.get(), {body});
}
