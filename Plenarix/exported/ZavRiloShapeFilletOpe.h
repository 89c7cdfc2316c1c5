#pragma once
#include <memory>

#include "ZavDynEdgeFilletRibbon.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavVertexRibbonOrder.h"

class ZavMathStream;
class ZavRiloInfra;

// Rounds edges of a body, or fills inner ones. A fillet runs on over edges that continue it without a corner, where a
// second one adds nothing; fillets that meet get a corner between them. Narrower ones that meet at the end of an edge
// run around its fillet afterwards. When one of them cannot be built, or its radius lies outside of what the kind of
// part allows, Run answers non-zero, there is no result, the last error tells why, and the input is as it was. A radius
// of zero leaves the edge sharp. Sections may be arcs of conics, but not at corners where three of them meet. On the
// walls of a hollowed body, whose other side follows, only round fillets that are given by their radius can be built.
//
//   ZavDynFilletRadius five(5);
//   auto op = ZavCreateRiloShapeFilletOpe(&factory, &data, body);
//   op->AppendRibbon(new ZavDynEdgeFilletRibbon({edge}, {&five}));
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeFilletOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeFilletOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeFilletOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;
  ZavRiloShapeFilletOpe* CastToFilletOpe() override { return this; }

  // Takes the ribbon, unless another operator owns it. E_FAIL for one that is no fillet on edges and for a second one
  // on the same edges; it stays the caller's.
  HRESULT AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner = nullptr);
  // Gives the ribbon on these edges new radii and deletes the given one.
  HRESULT UpdateRibbon(ZavDynFilletRibbon* ribbon);
  // Fillets that cannot be built in one go are built one by one. Default: on.
  HRESULT SetMultiRibbonSafeMode(bool safe);
  // Which fillets come last where several meet, and faces across their way at which they end: beyond these, and where
  // their surfaces go on, the edge stays sharp. Keeps copies. Default: all are built in one go, and end with their
  // edges.
  void SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders);
  // For fillets that replace those an edit took off: nothing else changes for them. Default: off.
  void SetRedoFeatureMode(bool redo);

  // After a run: the fillets of the result and, parallel to them, the ribbons that they came of.
  HRESULT GetBoneToRibbonMatching(ZavListPtrZavBoneFillet& bones, ZavListPtrZavDynFilletRibbon& ribbons) const;
};

std::unique_ptr<ZavRiloShapeFilletOpe> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavBody* body, const ZavListPtrZavEdge& edges = {});
std::unique_ptr<ZavRiloShapeFilletOpe> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body, ZavRiloInfra& infra);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeFilletOpe> ZavLoadRiloShapeFillet(ZavMathStream& stream, double scale = 1);
