#pragma once
#include "ZavRiloShapeSingleCombineImpl.h"
#include "ZavfynSplitContext.h"

// Cuts one domain by all blades at once and keeps the sides that are asked for.
class ZavRiloShapeSingleSplitImpl : public ZavRiloShapeSingleCombineImpl, public ZavfynSplitContext::Receiver {
 public:
  using Modes = ZavfynSplitInputData::Modes;
  ZavRiloShapeSingleSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                              ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleSplitImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                              ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);
  bool IsSingleSplitImpl() const override { return true; }

  bool AppendSplitInputData(ZavPersistentBody* blade, const Modes& modes);
  void AppendSplitInputData(const ZavListPtrZavFace& faces, ZavBody* blade, const Modes& modes) override;
  // Domains of the result, or of a later body of the edit, on a side of some blade; appended. Only cuts that keep both
  // sides tell them apart.
  void GetSideDomains(bool first, ZavPersistentBody* body, ZavListPtrZavDomain& domains) const;

  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  void GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const override;

  struct Inputs {
    static constexpr short Newest = 1;
    std::vector<ZavfynSplitInputData::Data> blades;
    void Exchange(ZavOperatorRecord& record) {
      record.Section(1, [&] { record.Items(blades, "NbSplitInputData"); });
    }
  };
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRemoveFeature() override;
  int RunAllPassZavRiloShapeOperator() override;

 private:
  bool CutsThrough(int i, ZavPersistentBody* body, const ZavListPtrZavFace& faces);
  std::vector<int> FindEffectiveBlades(ZavPersistentBody* body);
  ZavPersistentBody* Cut(const std::vector<int>& blades, ZavPersistentBody* body);

  ZavfynSplitContext _Blades;
};
