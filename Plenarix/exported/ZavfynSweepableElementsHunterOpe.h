#pragma once
#include "ZavfynAnalysisOpe.h"
#include "ZavfynSweepableElementContext.h"

class ZavfynSweepableElementsHunterImpl;

enum class ZavfynAutoPartitioningDefeaturingMode {
  None = 0,         // fillets are faces like all others (default)
  Fillets = 1,      // sides run out into fillets
  OnlyFillets = 2,  // the same, but a body without fillets gives nothing
};

// Sorts the faces of a solid into the sides of possible sweeps, and finds the bands that run between two of them. What
// it gives is for the other operators of automatic partitioning; ZavfynPartitionQualityCheckerOpe runs all of them.
//
//   auto hunter = ZavCreatefynSweepableElementsHunterOpe(&factory, topData, *body);
//   if (hunter->Run() == 0) hunter->GetOutputContext()->GetSweepableElements();
class ZavfynSweepableElementsHunterOpe : public ZavfynAnalysisFront<ZavfynSweepableElementsHunterImpl> {
 public:
  using ZavfynAnalysisFront::ZavfynAnalysisFront;
  static const ZavString& GetDefaultOperatorId();

  void SetDefeaturingMode(ZavfynAutoPartitioningDefeaturingMode mode);
  std::unique_ptr<ZavfynSweepableElementContext> GetOutputContext();  // of the last run; null when called again
};

std::unique_ptr<ZavfynSweepableElementsHunterOpe> ZavCreatefynSweepableElementsHunterOpe(ZavGeoFactory* factory,
                                                                                         const ZavTopData& data,
                                                                                         ZavBody& body);
std::unique_ptr<ZavfynSweepableElementsHunterOpe> ZavCreatefynSweepableElementsHunterOpe(ZavGeoFactory* factory,
                                                                                         const ZavTopData& data,
                                                                                         ZavPersistentBody& body,
                                                                                         ZavPersistentCellInfra& infra);
std::unique_ptr<ZavfynSweepableElementsHunterOpe> ZavLoadfynSweepableElementsHunter(ZavMathStream& stream);
