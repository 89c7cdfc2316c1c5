/*
 * Deforms one body by a given map, within a base class that can take features off before and redo
 * them after. CheckBeforeRun settles which faces are modified and whether features may come off,
 * RunAllPassZavRiloShapeOperator deforms the body that is left and hands it back for the redo, and
 * RunPersistentOperator wraps the whole run to warn of gaps. These steps share the settings, which
 * must be filled before the run. The two functions at the end create the operator for a plain or a
 * persistent body.
 */
#include <algorithm>

#include "DeformationSettings.h"
#include "ZavDRepBehavior.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloTopDeformationOpe.h"
#include "ZavfynLiveContext.h"

namespace {

class SingleTopDeformationImpl : public ZavRiloShapeSingleModifyFaceImpl, public DeformationSettingsOwner {
 public:
  SingleTopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                           ZavSoftwareConfiguration* configuration, const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration) {
    Take(map);
  }
  SingleTopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                           ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                           const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeSingleModifyFaceImpl(factory, bodies, configuration, infra) {
    Take(map);
  }
  bool NeverDealWithPatternReference() const override { return true; }
  int RunPersistentOperator() override;

 protected:
  void CheckBeforeRun() override;
  bool MayLeaveFeaturesInPlace() const override { return true; }
  // Only what cannot come off is deformed with the rest.
  std::vector<EditWay> GetWays() const override {
    std::vector<EditWay> ways = ZavRiloShapeSingleModifyFaceImpl::GetWays();
    // Moves FollowInPlace behind the other ways and keeps their order: A, FollowInPlace, B becomes
    // A, B, FollowInPlace. A plain partition could reorder the others.
    std::stable_partition(ways.begin(), ways.end(), [](EditWay way) { return way != &EditWays::FollowInPlace; });
    return ways;
  }
  Expectation GetExpectation() const override { return {.mayGape = settings.strategy.tolerance > 0}; }
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;
  // With the features as the map leaves them, or without those that came off already.
  void RunOnlyMovingFacesForBestResult() override { RunWithoutFeaturesForBestResult(); }

 private:
  void Take(const ZavSpaceDeformationTopoMap* map) {
    // Aliases an empty shared pointer, so the map is neither counted nor deleted here; the caller
    // must keep it alive until the run is over.
    settings.map = {std::shared_ptr<void>(), map};
    SetAllowPatternRemoveRedo(false);  // the map puts every instance where it belongs
  }
  std::vector<ZavListPtrZavFace> FindRigidZones(ZavPersistentBody* body);
};

// In direct editing a body is deformed with all that is on it. Elsewhere, and around what is rigid, fillets are built
// anew.
void SingleTopDeformationImpl::CheckBeforeRun() {
  ZavListPtrZavFace faces, all;
  GetInputBody()->GetAllFaces(all);
  for (const ZavListPtrZavFace& zone : settings.GetRigidZones()) faces.Append(zone.Intersection(all));
  const bool asItIs = faces.IsEmpty() && GetDeclarativeApplication() == ZavDRepBehavior::DirectEditing;
  // Three cases: without rigid faces in direct editing, removal is switched off and no faces are
  // set; with rigid faces, those alone are set; otherwise all faces of the body are.
  SetAllowRemoveRedoFeature(!asItIs);
  if (!asItIs) SetInputFacesToModify(faces.IsEmpty() ? all : faces);
}

// As they are on a later body.
std::vector<ZavListPtrZavFace> SingleTopDeformationImpl::FindRigidZones(ZavPersistentBody* body) {
  std::vector<ZavListPtrZavFace> zones;
  for (const ZavListPtrZavFace& zone : settings.GetRigidZones()) {
    ZavListPtrZavFace now;
    for (ZavFace* face : zone) {
      ZavListPtrZavCell images;
      if (GetInputBody()->Contains(face))
        GetPersistentCellInfra()->GetCellImages(face, GetInputPersistentBody(), body, images);
      // A face that was split gives several images, and merged faces can share one, hence the test
      // for duplicates.
      for (ZavCell* image : images) now.AppendIfAbsent(image->GetAsFace());
    }
    // A zone without any image is dropped, so three zones may come back as two, and positions need
    // not match those in the settings.
    if (!now.IsEmpty()) zones.push_back(now);
  }
  return zones;
}

int SingleTopDeformationImpl::RunAllPassZavRiloShapeOperator() {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavPersistentBody* body = GetInputPersistentBodyAfterRemove();
  const auto deform = ZavPJexCreateTopDeformation(GetFactory(), &data, settings.map.get(), body->GetBody());
  deform->SetGeometricalApply(settings.geometricalApply);
  deform->SetApproxStrategy(settings.strategy);
  // The zones are given on the input body, while features may have come off this one, so they must
  // be traced to it first.
  deform->SetRigidZones(FindRigidZones(body), settings.rigidTogether);
  if (settings.showsProgress) deform->SetProgressCallback(GetPersistentContext()->CreateAChildProgressBar(40, 60));
  ZavPersistentBody* result = GetPersistentCellInfra()->RunTopOperator(deform.get(), {body}, GetPersistentContext());
  SetResultBeforeRedoFeature(result);
  return result ? 0 : 1;
}

int SingleTopDeformationImpl::RunPersistentOperator() {
  const int status = ZavRiloShapeSingleModifyFaceImpl::RunPersistentOperator();
  // Open edges are sought only after a run that succeeded, and the warning leaves the status as it
  // is.
  const ZavListPtrZavEdge open = status == 0 && settings.warnsOfGaps ? FindOpenEdges(*this) : ZavListPtrZavEdge();
  if (!open.IsEmpty())
    GetPersistentCellInfra()->SetLastWarning("TopOpInWarningNewGapLiveDeformation", ZavListPtrZavCell(open));
  return status;
}

}  // namespace

using Front = ZavRiloSingleTopDeformationOpe;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloSingleTopDeformationOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

std::unique_ptr<Front> ZavCreateRiloSingleTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* body, const ZavSpaceDeformationTopoMap* map) {
  return ZavCreateRiloShape<Front, SingleTopDeformationImpl>(0, factory, data, body, map);
}

std::unique_ptr<Front> ZavCreateRiloSingleTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavPersistentBody* body,
                                                            const ZavSpaceDeformationTopoMap* map,
                                                            ZavRiloInfra* infra) {
  // The infrastructure goes before the map here, as in the constructor, though this function takes
  // them the other way round.
  return ZavCreateRiloShape<Front, SingleTopDeformationImpl>(0, factory, data, body, infra, map);
}
