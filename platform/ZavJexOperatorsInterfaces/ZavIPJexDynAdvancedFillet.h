#pragma once
#include "ZavBodyOperator.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavVertexRibbonOrder.h"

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
  // Ribbons that cannot be built in one go are built one by one. Default: on.
  void SetMultiRibbonSafeMode(bool safe) { _Safe = safe; }
  // Which ribbons come last at a vertex, and so run over the others. They stay the caller's. Default: all in one go.
  void SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders) { _Orders = orders; }

 protected:
  ZavBody* Compute() override;  // refused: chords beside curved faces

 private:
  ZavBody* _Body;
  std::vector<ZavDynEdgeFilletRibbon> _Ribbons;
  ZavListPtrZavDynFilletVertexRibbonOrder _Orders;
  ZavRibbonsReorderTracker* _Tracker = nullptr;
  bool _Safe = true;
};

inline std::unique_ptr<ZavIPJexDynAdvancedFillet> ZavPJexCreateDynAdvancedFillet(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data,
                                                                                 ZavBody* body) {
  return ZavCreateBodyOperator<ZavIPJexDynAdvancedFillet>(factory, data, body);
}
