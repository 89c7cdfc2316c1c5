#pragma once
#include <vector>

#include "ZavBodyOperator.h"
#include "ZavDynChamferRibbon.h"

class ZavRibbonsReorderTracker;

// Breaks edges of a solid. The left value of a ribbon is measured on its support faces.
class ZavIPJexDynAdvancedChamfer : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedChamfer(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}
  void Append(const ZavDynChamferRibbon& ribbon) { _Ribbons.push_back(ribbon); }
  // Lengths that cannot be built may be up to a hundredth shorter, as where a chamfer would use up a face. Off unless
  // set.
  void SetApproximate(bool approximate = true) { _Approximate = approximate; }
  // For bevels that are put back: what ended at the wall below them, such as a rib, goes on up to them. Off unless set.
  void SetFillGrooves(bool fill = true) { _FillGrooves = fill; }
  // Learns the faces of each ribbon of a run; stays the caller's.
  void SetRibbonsReorderTracker(ZavRibbonsReorderTracker* tracker) { _Tracker = tracker; }

 protected:
  ZavBody* Compute() override;  // refused: chamfers without any length

 private:
  ZavBody* _Body;
  std::vector<ZavDynChamferRibbon> _Ribbons;
  bool _Approximate = false;
  bool _FillGrooves = false;
  ZavRibbonsReorderTracker* _Tracker = nullptr;
};

inline std::unique_ptr<ZavIPJexDynAdvancedChamfer> ZavPJexCreateDynAdvancedChamfer(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedChamfer>(factory, data, body);
}
