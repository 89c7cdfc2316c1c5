/*
 * Stores groups of vertices, a radius with each group, and passes them to operators made for parts
 * of the bodies. AppendVertices fills the list, GetCarriedInputs shows it to the base class, and
 * HandOver gives a son the cells of group i. The record holds these groups and no further options.
 */
#pragma once
#include "ZavCarriedInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynLiveCornerFaceContext.h"

// Rounds corners in the borders of skins of whole bodies.
class ZavRiloShapeCornerFaceImpl : public ZavRiloShapeInputsImpl {
 public:
  using Context = ZavfynLiveCornerFaceContext;
  ZavRiloShapeCornerFaceImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration);

  struct Corners : Context::Recorded {
    void Carry(ZavCarried& way) { way.Edited(cells); }
  };
  // One radius holds for the whole call: corners of radius 2 and of radius 5 take two calls.
  void AppendVertices(const ZavListPtrZavCell& vertices, double radius);

  const ZavCarriedList* GetCarriedInputs() const override { return &_Corners; }

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<Corners> corners;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  const char* GetReasonWithoutInputs() const override { return "There is no corner to round."; }
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;

 private:
  ZavCarriedInputs<Corners> _Corners;
};
