#pragma once
#include "ZavMathTransformation.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynRevolPrismData.h"

#include <memory>

class ZavRiloInfra;
class ZavRiloShapeSingleTransformFaceImpl;

// Moves faces of one domain. Callers with whole bodies use the operator of the same name without "Single".
class ZavRiloShapeSingleTransformFaceOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleTransformFaceOpe* CastToSingleTransformFaceOpe() override { return this; }

  // The faces given at creation.
  void SetMathTransformation(const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data = {});
  // Further cells, each list its own way. Faces that were given before take the new move.
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {}, ZavPersistentBody* upToBody = nullptr);
  void AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {});
  void AppendOtherTransformation(const ZavListPtrZavVertex& vertices, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {});
  void AppendSurfaceResult(const ZavListPtrZavFace& faces, ZavSurface* surface, const ZavSurLimits& limits, short orientation);
  void AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin);
  void AppendAdditionalData(const ZavListPtrZavFace& faces, const std::vector<int>& data);

  // --- Options, all off by default ------------------------------------------------------------------------------------------
  void SetNbDuplicatedInstances(int count, bool drepPattern);
  void SetCloningMode(bool cloning);
  void SetIsoTopologicalBuildOnly(bool only);  // refuse results that are not arranged as the input is
  void SetPowerClosedMode(bool closed);
  void SetPatternPowerClosedMode(bool closed);  // switches the other on, never off
  void SetIntersectionSolving(bool solve);
  void SetTrustMatterSideMode(bool trust);
  void SetAlwaysWallForSmoothContact(bool wall);
  void SetNeedLaydownInitMode(bool need);
  void SetFromNonManifoldLump(bool from);
  void SetHasToReplicate();

  ZavRiloShapeSingleTransformFaceImpl* GetImpl() const;
};

// Faces of one domain of a running edit; or of a plain body.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloInfra* infra, const ZavfynRevolPrismData& revolPrism = {});
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, const ZavfynRevolPrismData& revolPrism = {});

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavLoadRiloShapeSingleTransformFace(ZavMathStream& stream, double scale = 1);
