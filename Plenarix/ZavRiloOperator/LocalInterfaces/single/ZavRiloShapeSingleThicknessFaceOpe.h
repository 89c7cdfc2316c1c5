#pragma once
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleThicknessFaceImpl.h"

// Offsets faces of one domain, hollows it or thickens it.
//
//   auto op = ZavCreateRiloShapeSingleThicknessFaceOpe(&factory, &topData, body);
//   op->AppendThicknessFaceInputData({top}, 5);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleThicknessFaceOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleThicknessFaceOpe, ZavRiloShapeSingleThicknessFaceImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleThicknessFaceOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleThicknessFaceOpe* CastToSingleThicknessFaceOpe() override { return this; }

  // Outwards when positive. Faces that were given before get the new value; hollowing takes no notice of it.
  void AppendThicknessFaceInputData(const ZavListPtrZavFace& faces, double value);
  void SetOptions(const ZavRiloShapeThicknessOptions& options);
  bool GetUpToSurfaceSuccess() const;
};

std::unique_ptr<ZavRiloShapeSingleThicknessFaceOpe> ZavCreateRiloShapeSingleThicknessFaceOpe(ZavGeoFactory* factory,
                                                                                             const ZavTopData* data,
                                                                                             ZavPersistentBody* body,
                                                                                             ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleThicknessFaceOpe> ZavCreateRiloShapeSingleThicknessFaceOpe(ZavGeoFactory* factory,
                                                                                             const ZavTopData* data,
                                                                                             ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleThicknessFaceOpe> ZavLoadRiloShapeSingleThicknessFace(ZavMathStream& stream,
                                                                                        double scale = 1);
