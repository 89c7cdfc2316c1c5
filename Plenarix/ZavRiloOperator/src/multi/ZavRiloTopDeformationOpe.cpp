#include "ZavRiloTopDeformationOpe.h"

#include "DeformationSettings.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavRecordedTopoMap.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeMultiFrame.h"

namespace {

// Every domain goes through the same map.
class TopDeformationImpl : public ZavRiloShapeModifyFaceImpl, public DeformationSettingsOwner {
 public:
  TopDeformationImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies, ZavSoftwareConfiguration* configuration,
                     const ZavSpaceDeformationTopoMap* map)
      : ZavRiloShapeModifyFaceImpl(factory, bodies, configuration) {
    settings.map = {std::shared_ptr<void>(), map};
  }
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::RiloShapeTopDeformation; }
  void RequireDefinitionOfInputAndOutputObjects() override {
    AddInputBody(GetInputBody(), 33);
    if (settings.rigidZone) AddInputBody(settings.rigidZone, 32);
    RequireDefinitionOfOtherInputBodies();
  }
  // No record holds the map as it is.
  void Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) override {
    ZavRiloShapeModifyFaceImpl::Serve(request, runBefore);
    settings = static_cast<const TopDeformationImpl&>(request).settings;
  }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void CreateSingleOperators() override {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
      const ZavTopData data = CreateTopDataForSon();
      ZavPersistentBody* part = GetSingleInputPBodyWithLiveCheck(i);
      auto son = ZavCreateRiloSingleTopDeformationOpe(GetFactory(), &data, part, nullptr, &GetLiveInfra());
      dynamic_cast<DeformationSettingsOwner&>(*son->RequireExtensible()).settings = settings;
      AppendInteface(std::move(son), part);
    }
  }
  int RunVariationalBRepUpdate() override { return 0; }  // nothing is left to follow
};

void TopDeformationImpl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeModifyFaceImpl::WriteInput(stream);
  DeformationSettings recorded = settings;
  if (settings.map)
    recorded.map = ZavRecordedTopoMap::Create(*settings.map, *GetInputBody(), GetFactory()->GetResolution());
  ZavWriteLiveInputs(stream, recorded, *this);
}

void TopDeformationImpl::Dump(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::Dump(output);
  const std::string line(45, '-');
  output << line << "\n      LiveShapeDeformation \n" << line << "\n\n";
  if (GetInputBody()) output << "  InputBody = tag " << GetInputBody()->GetTag() << "\n\n";
  if (settings.rigidZone) output << " RigidBody= tag " << settings.rigidZone->GetTag() << "\n";
  output << "# -----------------------------\n";
}

}  // namespace

using Front = ZavRiloTopDeformationOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeTopDeformation;
}

std::unique_ptr<Front> ZavCreateRiloTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavSpaceDeformationTopoMap* map) {
  return ZavCreateRiloShape<Front, TopDeformationImpl>(0, factory, data, body, map);
}

std::unique_ptr<Front> ZavCreateRiloTopDeformationOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavSpaceDeformationMapDefine* definition) {
  return ZavCreateRiloTopDeformationOpe(factory, data, body, definition ? definition->GetTopoMap() : nullptr);
}

std::unique_ptr<Front> ZavLoadRiloShapeTopDeformation(ZavMathStream& stream, double scale) {
  return ZavLoadLiveOperator<Front, DeformationSettings>(stream, scale, [](auto& recorded, DeformationSettings& in) {
    const ZavSpaceDeformationTopoMap* const none = nullptr;
    auto front = ZavCreateRiloTopDeformationOpe(recorded.factory, &recorded.data, recorded.GetBody(), none);
    if (front) dynamic_cast<DeformationSettingsOwner&>(*front->RequireExtensible()).settings = in;
    return front;
  });
}
ZAV_REPLAY_LOADER(RiloShapeTopDeformation)
