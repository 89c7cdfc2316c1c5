#pragma once
#include "ZavBodyOperator.h"
#include "ZavDynEdgeFilletRibbon.h"

class ZavRibbonsReorderTracker;

// Rounds edges of a solid. Ribbons that meet get a corner between them; each runs on over edges that continue it
// smoothly.
//
//   auto op = ZavPJexCreateDynAdvancedFillet(&factory, &data, body);
//   op->Append(ZavDynEdgeFilletRibbon({edge}, {&five}));
//   if (op->Run() == 0) rounded = op->GetResult();
class ZavIPJexDynAdvancedFillet : public ZavBodyOperator {
 public:
  ZavIPJexDynAdvancedFillet(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

  void Append(const ZavDynEdgeFilletRibbon& ribbon) { _Ribbons.push_back(ribbon); }
  // Learns the faces of each ribbon of a run; stays the caller's.
  void SetRibbonsReorderTracker(ZavRibbonsReorderTracker* tracker) { _Tracker = tracker; }

 protected:
  ZavBody* Compute() override;  // refused: radii that are chords, sections that are no circles

 private:
  ZavBody* _Body;
  std::vector<ZavDynEdgeFilletRibbon> _Ribbons;
  ZavRibbonsReorderTracker* _Tracker = nullptr;
};

inline std::unique_ptr<ZavIPJexDynAdvancedFillet> ZavPJexCreateDynAdvancedFillet(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data,
                                                                                 ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedFillet>(factory, data, body);
}
