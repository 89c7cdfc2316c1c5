#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavDynChamferRibbon.h"

// Breaks edges of a solid. The left value of a ribbon is measured on its first support face.
class ZavIPJexDynAdvancedChamfer : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedChamfer(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void Append(const ZavDynChamferRibbon& ribbon) { _Ribbons.push_back(ribbon); }

 protected:
  ZavBody* Compute() override;  // refused: chamfers without any length

 private:
  ZavBody* _Body;
  std::vector<ZavDynChamferRibbon> _Ribbons;
};

inline std::unique_ptr<ZavIPJexDynAdvancedChamfer> ZavPJexCreateDynAdvancedChamfer(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedChamfer>(factory, data, body);
}
