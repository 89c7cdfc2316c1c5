#pragma once
#include <memory>

#include "ZavDynChamferRibbon.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavMathStream;
class ZavRiloInfra;

// Breaks edges of a body by chamfers, given by two lengths or by a length and an angle in degrees; two angles tell no
// size. The left value is measured on the support faces of a ribbon, or on either side without any. When a chamfer
// cannot be built, or its values lie outside of what the kind of part allows, Run answers non-zero or throws, there is
// no result, the last error tells why, and the input is as it was.
//
//   auto op = ZavCreateRiloShapeChamferOpe(&factory, &data, body, {edge}, {}, ZavDynChamfer_TwoLengths, 5, 5);
//   if (op->Run() == 0) result = op->GetResult();
//   op->GetBoneToRibbonMatching(chamfers, ribbons);
class ZavRiloShapeChamferOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeChamferOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeChamferOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeChamferOpe* CastToChamferOpe() override { return this; }

  // Takes the ribbon, unless another operator owns it. E_FAIL for one without edges and for a second one on the same
  // edges; it stays the caller's.
  HRESULT AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner = nullptr);
  // Those that it does not take are appended to the second list.
  void AppendRibbons(const ZavListPtrZavDynChamferRibbon& ribbons, ZavListPtrZavDynChamferRibbon& refused);
  void AppendRibbons(const ZavListPtrZavDynChamferRibbon& ribbons);
  void GetRibbons(ZavListPtrZavDynChamferRibbon& ribbons) const;  // appends them
  // Allows chamfers that only come near the asked values. Default: off.
  void SetApproxChamferMode();
  // For chamfers that replace those an edit took off: nothing else changes for them. Default: off.
  void SetRedoFeatureMode();

  // After a run: the chamfers of the result and, parallel to them, the ribbons that they came of. A ribbon on several
  // parts is there once for each.
  HRESULT GetBoneToRibbonMatching(ZavListPtrZavBoneChamfer& bones, ZavListPtrZavDynChamferRibbon& ribbons) const;
};

std::unique_ptr<ZavRiloShapeChamferOpe> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body);
std::unique_ptr<ZavRiloShapeChamferOpe> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavBody* body, const ZavListPtrZavEdge& edges,
                                                                     const ZavListPtrZavFace& supports,
                                                                     ZavDynTypeChamfer type, double left, double right,
                                                                     int propagation = 1);
std::unique_ptr<ZavRiloShapeChamferOpe> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavPersistentBody* body, ZavRiloInfra& infra);
std::unique_ptr<ZavRiloShapeChamferOpe> ZavCreateRiloShapeChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavPersistentBody* body,
                                                                     const ZavListPtrZavEdge& edges,
                                                                     const ZavListPtrZavFace& supports,
                                                                     ZavDynTypeChamfer type, double left, double right,
                                                                     ZavRiloInfra& infra, int propagation = 1);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeChamferOpe> ZavLoadRiloShapeChamfer(ZavMathStream& stream, double scale = 1);
