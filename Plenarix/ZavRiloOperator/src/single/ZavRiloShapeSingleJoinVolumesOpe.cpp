/*
 * Merges the volumes of one body: the factory function hands the walls to an implementation as its
 * faces to modify, and the run passes them with the body to a merger, whose outcome becomes the
 * result before redo.
 */
#include "ZavRiloShapeSingleJoinVolumesOpe.h"

#include "ZavJexVolumeMergerOpe.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleCombineImpl.h"

namespace {

class JoinVolumesImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;

 protected:
  int RunAllPassZavRiloShapeOperator() override {
    ZavPersistentBody* body = GetInputPersistentBody();
    // The data given to the merger points to this journal, so the journal has to live until the
    // run is over.
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    const auto merger = ZavCreateJexVolumeMergerOpe(GetFactory(), &data, body->GetBody(), GetInputFacesToModify());
    ZavPersistentBody* joined = GetLiveInfra().RunTopOperator(merger.get(), {body}, GetPersistentContext());
    // A null body is recorded too; the return value 1 is what reports the failed run.
    SetResultBeforeRedoFeature(joined);
    return joined ? 0 : 1;
  }
};

}  // namespace

std::unique_ptr<ZavRiloShapeOperator> ZavCreateRiloShapeSingleJoinVolumesOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data,
                                                                             ZavPersistentBody* body,
                                                                             const ZavListPtrZavFace& walls,
                                                                             ZavRiloInfra& infra) {
  auto implementation = std::make_unique<JoinVolumesImpl>(factory, ZavListPtrZavPersistentBody{body},
                                                          data->GetSoftwareConfiguration(), infra);
  // The walls have to be set before the implementation is moved into the operator, as the local
  // pointer is empty afterwards.
  implementation->SetInputFacesToModify(walls);
  return std::make_unique<ZavRiloShapeOperator>(factory, *data, std::move(implementation));
}
