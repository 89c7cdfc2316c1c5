#pragma once
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleSplitImpl.h"

// Cuts one domain by blades.
//
//   auto op = ZavCreateRiloShapeSingleSplitOpe(&factory, &topData, body);
//   op->AppendSplitInputData(blade, {ZavDynSplit_FirstSide});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleSplitOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleSplitOpe, ZavRiloShapeSingleSplitImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleSplitOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleSplitOpe* CastToSingleSplitOpe() override { return this; }

  // For a blade that was given before, the modes are replaced.
  bool AppendSplitInputData(ZavPersistentBody* blade, const ZavfynSplitInputData::Modes& modes);
  bool AppendSplitInputData(ZavBody* blade, const ZavfynSplitInputData::Modes& modes);
  // Domains of the result on the side that the blades' normals point to, and on the other one; in place of the list.
  void GetPositiveDomainList(ZavListPtrZavDomain& domains) const;
  void GetNegativeDomainList(ZavListPtrZavDomain& domains) const;
};

std::unique_ptr<ZavRiloShapeSingleSplitOpe> ZavCreateRiloShapeSingleSplitOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data,
                                                                             ZavPersistentBody* body,
                                                                             ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleSplitOpe> ZavCreateRiloShapeSingleSplitOpe(ZavGeoFactory* factory,
                                                                             const ZavTopData* data, ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleSplitOpe> ZavLoadRiloShapeSingleSplit(ZavMathStream& stream, double scale = 1);
