#include "ZavRiloTopDeformationOpe.h"

#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeMultiFrame.h"

namespace {

// Every domain goes through the same map.
class TopDeformationImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  TopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies, ZavSoftwareConfiguration* configuration,
                     const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration), _Map(map) {}
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeTopDeformation; }

 protected:
  void CreateSingleOperators() override {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
      const ZavTopData data = CreateTopDataForSon();
      ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
      AppendInteface(ZavCreateRiloSingleTopDeformationOpe(GetFactory(), &data, part, _Map, &GetLiveInfra()), part);
    }
  }
  void TransfertInputToSingleOperators() override {}
  int RunVariationalBRepUpdate() override { return 0; }  // nothing is left to follow

 private:
  const ZavSpaceDeformationTopoMap* _Map;
};

}  // namespace

const ZavString& ZavRiloTopDeformationOpe::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeTopDeformation;
}

std::unique_ptr<ZavRiloTopDeformationOpe> ZavCreateRiloTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body,
                                                                         const ZavSpaceDeformationTopoMap* map) {
  return ZavCreateRiloShape<ZavRiloTopDeformationOpe, TopDeformationImpl>(0, factory, data, body, map);
}
