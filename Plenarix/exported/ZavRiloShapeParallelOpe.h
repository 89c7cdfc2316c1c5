#pragma once
#include <memory>

#include "ZavBody.h"
#include "ZavRiloShapeModifyFaceOperator.h"

// Makes curves beside edges and skins beside faces, at a distance, several times over. They are all there is in the
// result; the bodies that they run beside stay as they are.
//
// Skins lie outside of a solid when the distance is positive, and on the side of their normals beside a skin, of which
// all faces are taken. Curves lie on a support and run inside the face that they go around; negative distances turn
// both round. Where there is no room for one, Run answers non-zero, and there is no result.
//
//   auto op = ZavCreateRiloShapeParallelOpe(&factory, &topData);
//   op->AppendEdges(skin, rim, 10, 3, ZavListPtrZavCell{face});
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeParallelOpe : public ZavRiloShapeModifyFaceFront<ZavRiloShapeParallelOpe> {
 public:
  static constexpr const char* Name = "ZavRiloShapeParallelOpe";
  using ZavRiloShapeModifyFaceFront::ZavRiloShapeModifyFaceFront;
  static const ZavString& GetDefaultOperatorId();
  bool CreateOrUpdate(ZavMathStream& stream) override;

  // 1 for a new input; 0 for cells that came before, which get the new values, and for none. The edges of one input
  // have to be one wire.
  int AppendFaces(ZavBody* body, const ZavListPtrZavCell& faces, double offset, unsigned int count);
  int AppendEdges(ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count, ZavBody* support);
  int AppendEdges(ZavBody* body, const ZavListPtrZavCell& edges, double offset, unsigned int count,
                  const ZavListPtrZavCell& support);

  void SetBothSide(bool both);  // as many on the other side. Default: off
};

std::unique_ptr<ZavRiloShapeParallelOpe> ZavCreateRiloShapeParallelOpe(ZavGeoFactory* factory, const ZavTopData* data);

// From a record; null when it cannot be read. The stream's replay object keeps the recorded bodies.
std::unique_ptr<ZavRiloShapeParallelOpe> ZavLoadRiloShapeParallel(ZavMathStream& stream, double scale = 1);
