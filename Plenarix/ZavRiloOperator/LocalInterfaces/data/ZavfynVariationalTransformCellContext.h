#pragma once
#include "ZavfynModifyFaceContext.h"
#include "ZavfynTransformFaceContext.h"

// What a variational move found out: the faces, edges and vertices that move, each group its own way.
class ZavfynVariationalTransformCellContext : public ZavfynModifyFaceContext {
 public:
  explicit ZavfynVariationalTransformCellContext(ZavPersistentExtTopOperator& op);
  ZavfynVariationalTransformCellContext* CastToVariationalTransformCellContext() override { return this; }

  using FaceLists = ZavfynInputs<ZavfynTransformFaceInputFaceList>;
  using CellLists = ZavfynInputs<ZavfynTransformFaceInputCellList>;
  FaceLists GetFaceLists() const { return FaceLists(GetAdmin(1)); }
  CellLists GetEdgeLists() const { return CellLists(GetAdmin(2)); }
  CellLists GetVertexLists() const { return CellLists(GetAdmin(3)); }
  void DeleteMoves();

  // Sorts the cells of one group by their dimensions.
  void RecordMove(const ZavListPtrZavCell& cells, const ZavMathTransformation& move,
                  const ZavfynRevolPrismData& filling, ZavPersistentBody* upTo);
  void Dump(ZavHoxOutput& output) const override;
};
