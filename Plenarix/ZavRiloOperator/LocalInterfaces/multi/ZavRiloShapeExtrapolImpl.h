/*
 * Takes requests to lengthen cells, keeps them in one list, and lets a son for each part concerned
 * do its share. Requests come in through the Receiver interface. The base class reaches the list
 * through GetCarriedInputs, makes the sons with CreateSon and fills them through HandOverOptions
 * and HandOver.
 */
#pragma once
#include "ZavCarriedInputs.h"
#include "ZavRiloShapeInputs.h"
#include "ZavRiloShapeInputsImpl.h"
#include "ZavfynLiveExtrapolContext.h"

// Extends skins and wires of whole bodies.
class ZavRiloShapeExtrapolImpl : public ZavRiloShapeInputsImpl, public ZavfynLiveExtrapolContext::Receiver {
 public:
  using Context = ZavfynLiveExtrapolContext;
  ZavRiloShapeExtrapolImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                           ZavSoftwareConfiguration* configuration);

  struct Extension : Context::Recorded {
    void Carry(ZavCarried& way);
  };
  Context::Options& GetOptions() { return _Options; }
  void AppendCells(const ZavListPtrZavCell& cells, double length, int type) override;
  void AppendEdgesUpToTarget(const ZavListPtrZavEdge& edges, ZavBody* target) override;

  const ZavCarriedList* GetCarriedInputs() const override { return &_Extensions; }

  struct Inputs {
    static constexpr short Newest = 7;
    Context::Options options;
    // The base type is enough here: Extension adds Carry but no data, so nothing is lost when only
    // the Recorded part is kept.
    std::vector<Context::Recorded> inputs;
    ZavRiloShapeModifyFaceInputs others;
    void Exchange(ZavOperatorRecord& record);
  };
  const ZavString* GetOperatorId() const override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  // Not null, so a run without extensions is refused.
  const char* GetReasonWithoutInputs() const override { return "There is no edge to extend."; }
  void GetToolBodies(ZavListPtrZavBody& bodies) const override;
  std::unique_ptr<ZavRiloShapeOperator> CreateSon(ZavPersistentBody* part) override;
  void HandOverOptions(ZavRiloShapeOperator& son) override;
  void HandOver(int i, const ZavListPtrZavCell& cells, ZavRiloShapeOperator& son) override;

 private:
  Context::Options _Options;
  ZavCarriedInputs<Extension> _Extensions;
};
