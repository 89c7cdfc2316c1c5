#pragma once
#include <memory>

#include "HRESULT.h"
#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavTopologicalFillType.h"

// Fills holes with new faces: a flat one in a flat border, else what is missing of the faces around. Where that is not
// known, as over a round corner, a free form goes on smoothly from them. The new faces are all there is in the result;
// the bodies around stay as they are.
//
// The edges of a hole are one closed wire, of one body or of several that touch there. Holes that share a body come
// with the same bodies, also those that only one of them touches. Other lists are refused at once, and so are edges and
// modes that are not equally many. A hole that nothing fills makes Run answer non-zero, and there is no result.
//
//   auto op = ZavCreateRiloShapeFillOpe(&factory, &topData);
//   op->AppendEdgeSet({tube}, rim, {0, 0});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeFillOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeFillOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeFillOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // One mode for each edge: the new face meets the one beside it (0), leaves it tangent (1) or with the same curvature
  // (2). It passes through the inner edges, which have modes of their own. 1 for a new hole; the same edges again only
  // get new modes, and give 0.
  int AppendEdgeSet(const ZavListPtrZavBody& bodies, const ZavListPtrZavEdge& edges, const ZavRawCollint& modes,
                    const ZavListPtrZavEdge* innerEdges = nullptr, const ZavRawCollint* innerModes = nullptr);
  // New modes for edges that were appended. E_FAIL when one was not: then none changes.
  HRESULT Update(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes);
  HRESULT UpdateInnerEdges(const ZavListPtrZavEdge& edges, const ZavRawCollint& modes);

  void SetTopologicalFillType(ZavTopologicalFillType type);  // default: the one given at creation
  void SetFlatFaceMode(int mode);                            // other than 0 (default): only planes will do
  // Changes nothing: holes in cylinders and other simple surfaces get these anyway. Kept in records.
  void SetCanonicalDetection(bool detect);
};

std::unique_ptr<ZavRiloShapeFillOpe> ZavCreateRiloShapeFillOpe(
    ZavGeoFactory* factory, const ZavTopData* data,
    ZavTopologicalFillType type = ZavTopologicalFillType_autofill_level1);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeFillOpe> ZavLoadRiloShapeFill(ZavMathStream& stream, double scale = 1);
