#pragma once
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynLiveCornerFaceContext.h"

// Rounds corners in the borders of skins of whole bodies.
class ZavRiloShapeCornerFaceImpl : public ZavRiloShapeInputsImpl {
 public:
  using Context = ZavfynLiveCornerFaceContext;
  ZavRiloShapeCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration);

  void AppendVertices(const ZavListPtrZavCell& vertices, double radius);

  int GetNbInput() const override { return _Corners.GetNbInputData(); }
  bool NeedPatternReplicator() const override { return true; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override;

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<Context::Recorded> corners;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override { return "There is no corner to round."; }
  void GetInputCells(int i, ZavListPtrZavCell& cells) const override { cells = _Corners.GetInputData(i)->data.cells; }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;

 private:
  Context _Corners;
};
