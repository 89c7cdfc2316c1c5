#include "ZavRiloShapeDeclarativePatternUtilities.h"

#include "ZavDomain.h"
#include "ZavLiveBody.h"
#include "ZavRiloPatternFollower.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavRiloShapeUtilities.h"

int ZavRiloShapeDeclarativePatternUtilities::ClassifyFaces(const ZavListPtrZavFace& faces, const ZavLiveBody* reference,
                                                           const ZavPersistentCellInfra* infra,
                                                           const ZavPersistentBody* body) {
  const auto isWhole = [&](ZavRiloShapeSelectFacePropagateMode mode) {
    ZavListPtrZavFace selected;
    ZavRiloShapeSelectFaces(body, infra, faces, mode, selected);
    return selected.Size() == faces.Size();
  };
  const int kind = (isWhole(ZavRiloShapeSelectFacePropagateMode::Protrusion) ? 1 : 0) +
                   (isWhole(ZavRiloShapeSelectFacePropagateMode::Depression) ? 2 : 0);
  if ((kind != 1 && kind != 2) || !reference) return kind;
  ZavListPtrZavDomain domains;
  reference->GetBody()->GetDomains(2, 3, domains);
  const ZavDomain* first = domains.IsEmpty() ? nullptr : domains[1];
  return first && first->GetDimension() == 2 && first->IsClosed() ? 3 : kind;
}

int ZavRiloShapeDeclarativePatternUtilities::ClassifyPatternInstances(const ZavCellManifoldPatternNavigator& pattern,
                                                                      const ZavLiveBody* reference,
                                                                      const ZavPersistentCellInfra* infra,
                                                                      const ZavPersistentBody* body) {
  int count[4] = {};
  for (short instance = 0; instance < pattern.GetNumberOfInstances(); ++instance) {
    if (!pattern.IsActive(instance)) continue;
    ZavListPtrZavCell cells;
    pattern.GetInstanceCells(instance, cells, 2);
    ZavListPtrZavFace faces;
    for (ZavCell* cell : cells) faces.Append(cell->GetAsFace());
    ++count[ClassifyFaces(faces, reference, infra, body)];
  }
  if (count[1] > count[2] && count[1] > count[3]) return 1;
  return count[3] > count[1] && count[3] > count[2] ? 3 : 2;
}

int ZavRiloShapeDeclarativePatternUtilities::ClassifyPatternFaces(const ZavListPtrZavFace& faces,
                                                                  const ZavCellManifoldPatternNavigator& pattern,
                                                                  const ZavLiveBody* reference,
                                                                  const ZavPersistentCellInfra* infra,
                                                                  const ZavPersistentBody* body) {
  const int kind = ClassifyFaces(faces, reference, infra, body);
  return kind ? kind : ClassifyPatternInstances(pattern, reference, infra, body);
}

std::vector<std::unique_ptr<ZavRiloPatternFollower>> ZavRiloShapeDeclarativePatternUtilities::CreatePatternFollowers(
    const std::shared_ptr<ZavCellManifoldPatternNavigator>& pattern, ZavPersistentBody* body, int numOperatorId) {
  std::vector<std::unique_ptr<ZavRiloPatternFollower>> followers;
  std::vector<short> instances;
  if (pattern->GetInstancesToReconstruct(instances) != S_OK) return followers;
  for (const short instance : instances) {
    ZavCellManifoldGroup* group = pattern->GetInstanceGroup(instance);
    if (pattern->GetUpToDateStatus(group) < 0) continue;
    ZavListPtrZavFace faces;
    group->GetFaces(faces);
    const int mode = ClassifyPatternFaces(faces, *pattern, pattern->GetReferenceLiveBody(), body->GetInfra(), body);
    followers.push_back(std::make_unique<ZavRiloPatternFollower>(pattern->GetNetworkGroup(), group, instance, body,
                                                                 body->GetInfra(), mode));
    followers.back()->SetNumOperatorIdForFollowers(numOperatorId);
    followers.back()->SetPatternNavigator(pattern);
  }
  return followers;
}
