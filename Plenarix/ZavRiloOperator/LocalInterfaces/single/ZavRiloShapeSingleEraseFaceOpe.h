#pragma once
#include "ZavRiloShapeSingleEraseFaceImpl.h"
#include "ZavRiloShapeSingleFrame.h"

class ZavMathStream;

// Erases faces of one domain. Callers with whole bodies use the operator of the same name without "Single".
class ZavRiloShapeSingleEraseFaceOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleEraseFaceOpe, ZavRiloShapeSingleEraseFaceImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleEraseFaceOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleEraseFaceOpe* CastToSingleEraseFaceOpe() override { return this; }

  // --- Options: what they mean, and their defaults, stand in ZavRiloShapeEraseOptions ---------------------------
  void SetOptions(const ZavRiloShapeEraseOptions& options) {
    Change([&](auto& all) { all = options; });
  }
  void SetAllowDimensionChange(bool allow) {
    Change([&](auto& all) { all.allowDimensionChange = allow; });
  }
  void SetClosureMode(short mode) {
    Change([&](auto& all) { all.closureMode = mode; });
  }
  void SetAllowPartialErase(bool allow) {
    Change([&](auto& all) { all.allowPartialErase = allow; });
  }
  void SetStraightRemoval(bool straight) {
    Change([&](auto& all) { all.straightRemoval = straight; });
  }
  void SetKeepBoundaries(bool keep) {
    Change([&](auto& all) { all.keepBoundaries = keep; });
  }
  void SetAllowLocalRegularization(short level) {
    Change([&](auto& all) { all.allowLocalRegularization = level; });
  }
  void SetMaxDeviationAllowed(double deviation) {
    Change([&](auto& all) { all.maxDeviationAllowed = deviation; });
  }
  void SetAllowedDanglingFaceList(const ZavListPtrZavFace& faces) {
    Change([&](auto& all) { all.allowedDanglingFaces = faces; });
  }
  void AppendManifoldListToErase(const ZavListPtrZavManifold& manifolds) {
    Change([&](auto& all) { all.manifolds.Append(manifolds); });
  }

  // --- Further inputs -------------------------------------------------------------------------------------------
  void SetEdgeToEraseList(const ZavListPtrZavEdge& edges);
  void SetVertexToEraseList(const ZavListPtrZavVertex& vertices);
  // The domain was cut out of volumes that share walls; the walls that are its own.
  void SetFromNonManifoldLump(bool from);
  void AppendNonManifoldFaces(const ZavListPtrZavPersistentFace& faces);

  // --- After a run ----------------------------------------------------------------------------------------------
  bool GetClosureSuccess() const;
  bool GetDimensionChanged() const;
  void GetNotErasedFaces(ZavListPtrZavFace& faces) const;  // appends them

 private:
  template <class Action>
  void Change(const Action& action) {
    if (ZavRiloShapeSingleEraseFaceImpl* implementation = GetImpl()) action(implementation->options);
  }
};

// On a domain of a running edit: by features, whose faces are all selected, or by faces. Or on a plain body.
std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> ZavCreateRiloShapeSingleEraseFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavManifold& manifolds,
    ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavPersistentBody* body,
                                                                                     const ZavListPtrZavFace& faces,
                                                                                     ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> ZavCreateRiloShapeSingleEraseFaceOpe(ZavGeoFactory* factory,
                                                                                     const ZavTopData* data,
                                                                                     ZavBody* body,
                                                                                     const ZavListPtrZavFace& faces);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSingleEraseFaceOpe> ZavLoadRiloShapeSingleEraseFace(ZavMathStream& stream,
                                                                                double scale = 1);
