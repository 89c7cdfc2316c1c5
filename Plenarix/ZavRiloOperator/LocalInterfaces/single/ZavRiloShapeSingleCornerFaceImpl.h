#pragma once
#include "ZavRiloShapeSingleSkinImpl.h"
#include "ZavfynLiveCornerFaceContext.h"

// Rounds corners in the border of one skin, each with a radius of its own.
class ZavRiloShapeSingleCornerFaceImpl : public ZavRiloShapeSingleSkinImpl,
                                         public ZavfynLiveCornerFaceContext::Receiver {
 public:
  using Context = ZavfynLiveCornerFaceContext;
  ZavRiloShapeSingleCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                   ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                   ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

  void AppendVertex(ZavVertex* vertex, double radius) override { AppendVertices({vertex}, radius); }
  void AppendVertices(const ZavListPtrZavCell& vertices, double radius) override;

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<Context::Recorded> corners;
    void Exchange(ZavOperatorRecord& record) { ZavExchangeRunInputs(record, corners); }
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  ZavPersistentBody* Round(ZavCell* vertex, double radius, ZavPersistentBody* body);
  Context _Corners;
};
