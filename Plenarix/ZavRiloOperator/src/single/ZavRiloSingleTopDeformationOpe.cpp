#include "ZavRiloInfra.h"
#include "ZavRiloShapeFrame.h"
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavRiloTopDeformationOpe.h"

namespace {

class SingleTopDeformationImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  SingleTopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                           ZavSoftwareConfiguration* configuration, const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration), _Map(map) {}
  SingleTopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                           ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra,
                           const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeSingleCombineImpl(factory, bodies, configuration, infra), _Map(map) {}

 protected:
  int RunAllPassZavRiloShapeOperator() override {
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    const ZavTopData data(GetSoftwareConfiguration(), &journal);
    ZavPersistentBody* body = GetInputPersistentBody();
    const auto deform = ZavPJexCreateTopDeformation(GetFactory(), &data, _Map, body->GetBody());
    ZavPersistentBody* result = GetPersistentCellInfra()->RunTopOperator(deform.get(), {body}, GetPersistentContext());
    SetResultBeforeRedoFeature(result);
    return result ? 0 : 1;
  }

 private:
  const ZavSpaceDeformationTopoMap* _Map;
};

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
  return ZavCreateRiloShape<Front, SingleTopDeformationImpl>(0, factory, data, body, infra, map);
}
