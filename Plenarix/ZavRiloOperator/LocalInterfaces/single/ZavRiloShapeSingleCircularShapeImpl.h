#pragma once
#include "ZavBulges.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynCircularShapeContext.h"

// Gives faces with a round border the form of a cap, on one domain. Fillets along the border come off and return.
class ZavRiloShapeSingleCircularShapeImpl : public ZavRiloShapeSingleModifyFaceImpl,
                                            public ZavfynCircularShapeContext::Receiver {
 public:
  ZavRiloShapeSingleCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                      ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleCircularShapeImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                      ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

  void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode) override;

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<ZavfynCircularShapeInputData::Data> shapes;
    void Exchange(ZavOperatorRecord& record) {
      record.Section(1, [&] { record.Items(shapes, "NbCircularShapeInputData"); });
    }
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  Expectation GetExpectation() const override { return {.mayComeAnywhere = true}; }
  void TreatmentBeforeRemoveFeature() override { GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false); }
  int RunFirstPassSpecificPart() override { return 0; }
  int RunAllPassZavRiloShapeOperator() override;
  bool AllowMirrorBodySewing() const override { return false; }  // images are inputs of their own
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override {}  // all instances are edited at once

 private:
  bool AddBulges(int input, ZavPersistentBody* body, std::vector<ZavBulge>& bulges);
  double GetHeightOver(const ZavMathCircle& circle, int input) const;
  ZavPersistentBody* BuildCap(const ZavBulge& bulge, ZavPersistentBody* body);
  ZavPersistentBody* BulgeWholeCircles(const std::vector<ZavBulge>& bulges, ZavPersistentBody* body);
  bool ComputeCircleOfBorders(const ZavListPtrZavFace& faces, const ZavBody* body, ZavMathCircle& circle) const;
  ZavfynCircularShapeContext _Shapes;
};
