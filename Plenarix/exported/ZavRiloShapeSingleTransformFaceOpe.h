#pragma once
#include <memory>
#include <vector>

#include "ZavMathTransformation.h"
#include "ZavRiloShapeDRepPatternLevel.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynRevolPrismData.h"

class ZavCrvLimits;
class ZavCurve;
class ZavHoxJournalList;
class ZavMathPoint;
class ZavRiloInfra;
class ZavRiloShapeSingleTransformFaceImpl;

// Moves cells of one domain, copies them, or puts the domain onto another body. Callers with whole bodies use the
// operator of the same name without "Single".
class ZavRiloShapeSingleTransformFaceOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;
  // Takes over what another operator recorded, for who has opened the record himself and knows its version.
  void ReadInput(ZavMathStream& stream, short version);
  ZavRiloShapeSingleTransformFaceOpe* CastToSingleTransformFaceOpe() override { return this; }

  // --- What changes. Cells that were given before take the new change. ------------------------------------------
  // The faces given at creation.
  void SetMathTransformation(const ZavMathTransformation& transformation, const ZavfynRevolPrismData& data = {});
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {}, ZavPersistentBody* upToBody = nullptr);
  // Flat faces beside moved edges and vertices lean so that these get to their places. Edges on the border of a skin
  // can also leave walls behind or go up to a body; in their surface they just make the skin larger or smaller.
  void AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {}, ZavPersistentBody* upToBody = nullptr);
  // No corner goes up to a body: throws for one.
  void AppendOtherTransformation(const ZavListPtrZavVertex& vertices, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {}, ZavPersistentBody* upToBody = nullptr);
  void AppendSurfaceResult(const ZavListPtrZavFace& faces, ZavSurface* surface, const ZavSurLimits& limits,
                           short orientation);
  // The skin, or some of its faces, takes the place of the faces. A journal from the body to the skin tells which face
  // gets which surface, so that the faces stay the same ones.
  void AppendSkinResult(const ZavListPtrZavFace& faces, ZavBody* skin, const ZavListPtrZavFace& skinFaces = {},
                        const ZavHoxJournalList* journal = nullptr);
  void AppendSkinResult(const ZavListPtrZavFace& faces, ZavPersistentBody* skin,
                        const ZavListPtrZavFace& skinFaces = {}, const ZavHoxJournalList* journal = nullptr);
  // Throws without curve or limits. A negative orientation runs against the curve.
  void AppendEdgeCurveResult(const ZavListPtrZavEdge& edges, ZavCurve* curve, const ZavCrvLimits* limits,
                             short orientation);
  void AppendPointResult(ZavVertex* vertex, const ZavMathPoint& point);
  // 0 when the cells were given before.
  int AppendAdditionalData(const ZavListPtrZavCell& cells, const std::vector<int>& data);

  // --- Copies: each one step of the move farther on -------------------------------------------------------------
  void SetNbDuplicatedInstances(int count, bool drepPattern);
  void SetCloningMode(bool cloning);  // the moved faces are copied once; the journal names a moved domain as a copy

  // --- Putting the domain onto another body ---------------------------------------------------------------------
  void SetFixedBodyForPasteMode(ZavBody* body);  // null: the domain is moved, and that is all
  void SetFixedPersistentBodyForPasteMode(ZavPersistentBody* body);
  void SetExplicitPasteType(int type);         // 1 depression, 2 protrusion, 3 beside the body; else as it fits
  void SetTryToCloseForPasteMode(bool close);  // skins are closed first. Default: yes
  void SetInputForInstances(const std::vector<ZavMathTransformation>& transformations, const std::vector<int>& numbers);

  // --- Options, all off by default ------------------------------------------------------------------------------
  void SetIsoTopologicalBuildOnly(bool only);  // refuse results that are not arranged as the input is
  // A skin that is edited becomes a volume; the second one also closes it after copies of its faces, and switches the
  // first one on, never off.
  void SetPowerClosedMode(bool closed);
  void SetPatternPowerClosedMode(bool closed);
  void SetIntersectionSolving(bool solve);        // a domain put beside the fixed body: both are cut where they meet
  void SetTrustMatterSideMode(bool trust);        // the normals of new skins point out of the material
  void SetAlwaysWallForSmoothContact(bool wall);  // smooth neighbours stay, with a wall up to the moved faces
  void SetNeedLaydownInitMode(bool need);         // new skins are made long enough for the body first
  void SetHasToReplicate();                       // other instances of a pattern take the same change
  void SetFromNonManifoldLump(bool from);
  void SetPBodyToExtrapolateForRefPattern(ZavPersistentBody* body);   // made as long as the edited body
  void SetToKeepPCellList(const ZavListPtrZavPersistentCell& cells);  // refuse results without them

  // --- After a run ----------------------------------------------------------------------------------------------
  void ComputeTransformedDomainList(ZavListPtrZavDomain& domains) const;
  ZavRiloShapeDRepPatternLevel GetSingleDRepPatternLevel() const;
  void GetListOfMovingCellAreaOnInput(std::vector<ZavListPtrZavCell>& areas, ZavListPtrZavCell& cells) const;
  void GetExtrapolatedPersistentBodies(ZavListPtrZavPersistentBody& bodies) const;  // skins that were made longer

  ZavRiloShapeSingleTransformFaceImpl* GetImpl() const;
};

// Faces of one domain of a running edit; or of a plain body.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, ZavRiloInfra* infra, const ZavfynRevolPrismData& revolPrism = {});
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,
    const ZavMathTransformation& transformation, const ZavfynRevolPrismData& revolPrism = {});

// The domain goes onto a fixed body, which may be null; in a running edit, or on plain bodies.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, ZavPersistentBody* fixedBody,
    const ZavMathTransformation& transformation, ZavRiloInfra* infra, int pasteType);
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* fixedBody,
    const ZavMathTransformation& transformation, int pasteType);
// The same at every instance of a pattern.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* fixedBody,
    const std::vector<ZavMathTransformation>& instances, const std::vector<int>& numbers, int pasteType);
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavCreateRiloShapeSingleTransformFaceOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* fixedBody,
    const ZavListPtrZavMathTransformation& instances, const ZavListValShort& numbers, int pasteType);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeSingleTransformFaceOpe> ZavLoadRiloShapeSingleTransformFace(ZavMathStream& stream,
                                                                                        double scale = 1);
