#pragma once
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeTransformFaceOpe.h"

// Sweeps faces of one or several bodies all the same way, as prisms or revolutions. Where a skin and a volume belong
// together, the faces of the skin become a solid that is joined to the volume, or taken out of it when they go into its
// material; the skin is used up. All options are those of moved faces.
//
//   auto extrude = ZavCreateRiloExtrudeOpe(&factory, &data, outwards, ZavRiloShapeRevolPrismMode_Prism);
//   extrude->AppendExtrude({face}, {skin, block});
//   if (extrude->Run() == 0) result = extrude->GetResult();
class ZavRiloExtrudeOpe : public ZavRiloShapeTransformFaceOpe {
 public:
  using ZavRiloShapeTransformFaceOpe::ZavRiloShapeTransformFaceOpe;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // Only before the first run. The bodies are those that hold the faces, and what belongs to them.
  void AppendExtrude(const ZavListPtrZavFace& faces, const ZavListPtrZavBody& bodies);
  // Which skin belongs to which volume. Default: the last skin to the last volume. The systems stay the caller's.
  void AppendFeatures(const ZavListPtrZavRiloShapeBodySystem& systems);
  // Takes over what another extrude recorded, for who reads the rest of the record himself: its header is open, and its
  // version known. `first`: the record that makes an operator, not one that changes it.
  void ReadInput(ZavMathStream& stream, short version, unsigned char first);
};

// Faces and bodies follow. Null without mode; only straight ways end on a body.
std::unique_ptr<ZavRiloExtrudeOpe> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           const ZavMathTransformation& transformation,
                                                           ZavRiloShapeRevolPrismMode mode, ZavBody* upTo = nullptr);
std::unique_ptr<ZavRiloExtrudeOpe> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavBody* body, const ZavListPtrZavFace& faces,
                                                           const ZavMathTransformation& transformation,
                                                           ZavRiloShapeRevolPrismMode mode);
std::unique_ptr<ZavRiloExtrudeOpe> ZavCreateRiloExtrudeOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                           ZavPersistentBody* body, const ZavListPtrZavFace& faces,
                                                           const ZavMathTransformation& transformation,
                                                           ZavRiloInfra& infra, ZavRiloShapeRevolPrismMode mode);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloExtrudeOpe> ZavLoadRiloExtrude(ZavMathStream& stream, double scale = 1);
