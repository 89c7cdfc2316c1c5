#pragma once
#include "ZavManifold.h"
#include "ZavRecordedBodyOperator.h"

// Finds among fillets those that can come off by themselves: plain ribbons that end freely or in a corner whose ribbons
// were all built in one go, and that nothing runs on from. The corners are listed with them.
//
//   auto op = ZavCreateMinimalRibbonFinderOpe(&factory, &data, body, fillets);
//   if (op->Run() == 0) op->GetListOfMinimalRibbonDM(first);
class ZavMinimalRibbonFinderOpe : public ZavRecordedBodyOperator {
 public:
  ZavMinimalRibbonFinderOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                            const ZavListPtrZavDeclarativeManifold& fillets)
      : ZavRecordedBodyOperator(factory, data, body), _Fillets(fillets) {}
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetOperatorId() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  int RunOperator() override;  // 1 for a body that nobody has described

  void GetListOfMinimalRibbonDM(ZavListPtrZavDeclarativeManifold& ribbons) const { ribbons = _Found; }

 protected:
  ZavBody* Compute() override;  // no body

 private:
  ZavListPtrZavDeclarativeManifold _Fillets, _Found;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavCreateMinimalRibbonFinderOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& fillets);
std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavLoadZavMinimalRibbonFinderOpe(ZavMathStream& stream, double scale = 1);
