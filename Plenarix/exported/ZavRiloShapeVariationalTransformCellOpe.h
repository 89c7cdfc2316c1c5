#pragma once
#include <initializer_list>
#include <memory>

#include "ZavMathTransformation.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeModifyFaceOperator.h"
#include "ZavfynRevolPrismData.h"

class ZavRiloInfra;

// Moves faces, edges and vertices, each group its own way, and lets the rest of the body follow as it must. Flat faces
// beside moved edges and vertices lean; on skins, borders that stay in their surface make it larger or smaller, and
// edges can leave walls behind or go up to a body. What would need constraints to be solved is refused by name.
//
//   auto move = ZavCreateRiloShapeVariationalTransformCellOpe(&factory, &data, block, {edge}, outwards);
//   if (move->Run() == 0) result = move->GetResult();
class ZavRiloShapeVariationalTransformCellOpe
    : public ZavRiloShapeModifyFaceFront<ZavRiloShapeVariationalTransformCellOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeVariationalTransformCellOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // --- Moves; the next run takes the newest ones, from the input again ------------------------------------------
  void SetMathTransformation(const ZavMathTransformation& transformation);  // of the cells given at creation
  // Cells that were given before take the new move.
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                 const ZavfynRevolPrismData& data = {}, ZavPersistentBody* upToBody = nullptr);
  void AppendOtherTransformation(const ZavListPtrZavFace& faces, const ZavMathTransformation& transformation,
                                 ZavRiloShapeRevolPrismMode mode, double angle);
  void AppendOtherTransformation(const ZavListPtrZavEdge& edges, const ZavMathTransformation& transformation);

  // --- Filling the gap behind faces, while the ones around them stay; refused for edges and vertices -----------
  void SetUpToBody(const ZavMathTransformation& transformation, ZavBody* body);  // null clears it
  void SetRevolPrismMode(ZavRiloShapeRevolPrismMode mode, double angle = 0, const ZavMathAxis* axis = nullptr);
  void SetRevolPrismData(const ZavfynRevolPrismData& data);
  HRESULT SetBothSideParam(bool bothSides, const ZavMathPlane& plane);  // E_FAIL without mode

  // --- How ------------------------------------------------------------------------------------------------------
  void SetNoTopologicalBuild();                // only finds out what moves: there is no result. Default: builds it
  void SetIsoTopologicalBuildOnly(bool only);  // refuses results that are not arranged as the input is. Default: no
  // Works on another body than the input, to which the journal leads; the cells may be those of either.
  void AppendWorkBody(ZavBody* body, const ZavHoxJournalList* journal);
  void AppendPersistentWorkBody(ZavPersistentBody* body);
  // Earlier bodies of the same infrastructure and, in parallel, what they have become: cells may be named on either.
  void SetAssociatedPersistentBodyListForCellTracker(const ZavListPtr<ZavPersistentBody>& inputs,
                                                     const ZavListPtr<ZavPersistentBody>& outputs);
  void SetAllBodySystemsInSession(const ZavListPtrZavRiloShapeBodySystem& systems);  // stay the caller's
  // New values for features of the input, which get them before anything moves; see ZavManifoldModification. 1 for an
  // empty list, else 0.
  int AppendManifoldModification(const ZavListPtrZavManifoldModification& changes);
  // Names for features of the result, or names that go. E_FAIL for an empty list. A value that is named is also given.
  HRESULT AppendDRepLabelRequest(const ZavListPtrZavDRepLabelRequest& requests);
  HRESULT RemoveDRepLabelRequest(const ZavListPtrZavDRepLabelRequest& requests);

  // --- After a run: what moved, with what had to follow. Groups count from 0; wrong numbers throw ---------------
  int GetNbMovingAreas() const;
  int GetNbMovingEdges() const;
  int GetNbMovingVertices() const;
  void GetDataFromMovingArea(int i, ZavListPtrZavFace& faces, ZavMathTransformation& transformation) const;
  void GetDataFromMovingEdges(int i, ZavListPtrZavEdge& edges, ZavMathTransformation& transformation) const;
  void GetDataFromMovingVertices(int i, ZavListPtrZavVertex& vertices, ZavMathTransformation& transformation) const;
  bool GetImpactDetected() const;  // a body had to be changed
};

// Moves the cells.
std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCell& cells,
    const ZavMathTransformation& transformation, ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);
std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavCell& cells,
    const ZavMathTransformation& transformation, ZavRiloInfra& infra,
    ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);
// Keeps the cells where they are, while others move; with `ifPossible` they may follow all the same.
std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCell& cells, bool ifPossible,
    ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None);
std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavCell& cells,
    ZavRiloInfra& infra);
// With {} they move, by nothing yet: it would be taken for `ifPossible`.
inline std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavCreateRiloShapeVariationalTransformCellOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCell& cells,
    std::initializer_list<int>, ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None) {
  return ZavCreateRiloShapeVariationalTransformCellOpe(factory, data, body, cells, ZavMathTransformation(), mode);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeVariationalTransformCellOpe> ZavLoadRiloShapeVariationalTransformCell(ZavMathStream& stream,
                                                                                                  double scale = 1);
