#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Rounds corners in the borders of open skins, each with a radius of its own. The arcs lie on the surfaces of the faces
// there.
//
// Corners that cannot be rounded, because an edge is too short or faces on different surfaces meet there, stay as they
// are, and the last warning names them. When none can be, Run answers non-zero, and there is no result. Bodies with
// volumes are refused.
//
//   auto op = ZavCreateRiloShapeCornerFaceOpe(&factory, &topData, skin);
//   op->AppendVertex(corner, 10);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeCornerFaceOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeCornerFaceOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeCornerFaceOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // Vertices that come again get the new radius.
  void AppendVertex(const ZavListPtrZavVertex& vertices, double radius);
  void AppendVertex(ZavVertex* vertex, double radius);
};

std::unique_ptr<ZavRiloShapeCornerFaceOpe> ZavCreateRiloShapeCornerFaceOpe(ZavGeoFactory* factory,
                                                                           const ZavTopData* data, ZavBody* body);

// The same by references.
inline auto ZavCreateRiloShapeCornerFaceOpe(ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body) {
  return ZavCreateRiloShapeCornerFaceOpe(&factory, &data, &body);
}

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeCornerFaceOpe> ZavLoadRiloShapeCornerFace(ZavMathStream& stream, double scale = 1);
