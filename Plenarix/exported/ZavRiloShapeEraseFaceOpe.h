#pragma once
#include <memory>

#include "ZavCell.h"
#include "ZavManifold.h"
#include "ZavRiloShapeModifyFaceOperator.h"

class ZavMathStream;
class ZavRiloInfra;

// Takes faces off a body: holes, pockets, bosses, fillets, or any faces whose neighbours can close the gap when they
// are extended. Fillets and chamfers around them that still have an edge to run along come back. Also takes off edges
// and vertices: what they separate becomes one where it continues on the same surface or curve, else it goes too.
//
// An erase that would leave a gap is refused unless an option says what else to do: Run answers non-zero, there is no
// result, and the input is as it was. Who picks one half of a hole picks all of it. Of all faces, no cell is left.
//
//   const ZavTopData data;
//   auto op = ZavCreateRiloShapeEraseFaceOpe(&factory, &data, body, {face});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeEraseFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeEraseFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeEraseFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();

  // --- What else goes; each call replaces the list of the call before -------------------------------------------
  void SetEdgeToEraseList(const ZavListPtrZavEdge& edges);
  void SetVertexToEraseList(const ZavListPtrZavVertex& vertices);
  void AppendManifoldListToErase(const ZavListPtrZavManifold& manifolds);  // features; adds to those there are

  // --- Gaps -----------------------------------------------------------------------------------------------------
  // 0: always leave a hole. 1 (default): close the gap, and leave a hole where that fails. 2: only close. In a volume a
  // hole needs the next option.
  void SetClosureMode(short mode);
  // A volume may become a skin, and volumes may become one where the walls between them go. Default: no.
  void SetAllowDimensionChange(bool allow);
  void SetAllowPartialErase(bool allow);  // faces that cannot go stay, and are told below; default: no
  void SetKeepBoundaries(bool keep);  // wires around erased areas of skins; only while a skin may result. Default: no

  // --- Fillets and chamfers -------------------------------------------------------------------------------------
  // Exactly the selected ones go, whatever rests on them; default: no. Both names say the same.
  void SetStraightRemoval(bool straight);
  void SetStraightRibbonRemoval(bool straight) { SetStraightRemoval(straight); }

  // --- Small steps ----------------------------------------------------------------------------------------------
  // A step goes as well when the faces on both sides nearly continue each other: the smaller one moves onto the surface
  // of the larger one, by no more than the deviation. 0: gaps are closed exactly. Default: 1.
  void SetAllowLocalRegularization(short level);
  void SetMaxDeviationAllowed(double deviation);  // mm; default: a hundred times the factory's resolution

  // Without effect: any face may stay without neighbours.
  void SetAllowedDanglingFaceList(const ZavListPtrZavFace& faces);

  // --- After a run ----------------------------------------------------------------------------------------------
  virtual bool GetDimensionChanged() const;                // somewhere
  virtual bool GetClosureSuccess() const;                  // everywhere
  void GetNotErasedFaces(ZavListPtrZavFace& faces) const;  // replaces the list; faces of the input
};

std::unique_ptr<ZavRiloShapeEraseFaceOpe> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body, const ZavListPtrZavFace& faces);
std::unique_ptr<ZavRiloShapeEraseFaceOpe> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavBody* body,
                                                                         const ZavListPtrZavManifold& manifolds);
// On a body of a larger edit.
std::unique_ptr<ZavRiloShapeEraseFaceOpe> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavPersistentBody* body,
                                                                         const ZavListPtrZavFace& faces,
                                                                         ZavRiloInfra& infra);
std::unique_ptr<ZavRiloShapeEraseFaceOpe> ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                         ZavPersistentBody* body,
                                                                         const ZavListPtrZavManifold& manifolds,
                                                                         ZavRiloInfra& infra);

// The same by references.
inline auto ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                           const ZavListPtrZavFace& faces) {
  return ZavCreateRiloShapeEraseFaceOpe(&factory, &data, &body, faces);
}
inline auto ZavCreateRiloShapeEraseFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body,
                                           const ZavListPtrZavManifold& manifolds) {
  return ZavCreateRiloShapeEraseFaceOpe(&factory, &data, &body, manifolds);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeEraseFaceOpe> ZavLoadRiloShapeEraseFace(ZavMathStream& stream, double scale = 1);
