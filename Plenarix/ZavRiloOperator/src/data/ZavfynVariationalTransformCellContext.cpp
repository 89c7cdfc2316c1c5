/*
 * Records moves of cells, sorted by dimension into three chains: faces in chain 1, edges in 2 and
 * vertices in 3. RecordMove adds to them and DeleteMoves empties them, so both depend on the same
 * chain numbers.
 */
#include "ZavfynVariationalTransformCellContext.h"

#include "ZavHoxOutput.h"

using Context = ZavfynVariationalTransformCellContext;

Context::ZavfynVariationalTransformCellContext(ZavPersistentExtTopOperator& op) : ZavfynModifyFaceContext(op) {
  for (const char* chain : {"IFList", "IEList", "IVList"}) AttachChainMaster(chain);
  SetKind(3);
}

void Context::DeleteMoves() {
  for (int chain = 1; chain <= 3; ++chain) ZavfynAlgoElt::DeleteAllObjects(GetAdmin(chain));
}

void Context::RecordMove(const ZavListPtrZavCell& cells, const ZavMathTransformation& move,
                         const ZavfynRevolPrismData& filling, ZavPersistentBody* upTo) {
  ZavListPtrZavFace faces;
  for (ZavCell* cell : cells)
    if (ZavFace* face = cell->GetAsFace()) faces.Append(face);
  if (!faces.IsEmpty()) {
    auto* list = new ZavfynTransformFaceInputFaceList(this, GetAdmin(1));  // the chain owns it
    list->faces = list->given = faces;
    list->transformation = move, list->revolPrism = filling, list->upToBody = upTo;
  }
  // Edges and vertices get lists of their own with the same move. Two faces and one vertex give
  // one face list in chain 1 and one cell list in chain 3; nothing is created for the absent
  // edges.
  for (const int dimension : {1, 0}) {
    ZavListPtrZavCell thin;
    for (ZavCell* cell : cells)
      if (cell->GetDimension() == dimension) thin.Append(cell);
    if (thin.IsEmpty()) continue;
    auto* list = new ZavfynTransformFaceInputCellList(this, GetAdmin(dimension == 1 ? 2 : 3));
    list->cells = thin, list->transformation = move, list->revolPrism = filling, list->upToBody = upTo;
  }
}

void Context::Dump(ZavHoxOutput& output) const {
  const std::string line = "# -----------------------------\n";
  output << line << "#     VariationalTransformCell \n" << line << "\n";
}
