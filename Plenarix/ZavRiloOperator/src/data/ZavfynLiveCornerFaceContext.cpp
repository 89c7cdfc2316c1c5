/*
 * Passes recorded vertex lists with their value to a corner face operator, one vertex at a time,
 * and dumps the vertex chain.
 */
#include "ZavfynLiveCornerFaceContext.h"

#include "ZavRiloShapeUtilities.h"

using Context = ZavfynLiveCornerFaceContext;

// An operator that is no Receiver, or data of another type, is skipped without an error.
void ZavfynLiveCornerFaceInputData::AppendTo(ZavPersistentOperator& op) const {
  auto* receiver = ZavGetReceiver<Context::Receiver>(op);
  if (receiver && data.type == Vertices) receiver->AppendVertices(data.cells, data.value);
}

void Context::Receiver::AppendVertices(const ZavListPtrZavCell& cells, double value) {
  ZavListPtrZavVertex vertices;
  ZavRiloShapeUtilities::GetVertices(cells, vertices);
  for (ZavVertex* vertex : vertices) AppendVertex(vertex, value);
}

void Context::Dump(ZavHoxOutput& output) const {
  ZavDumpBanner(output, 30, "#     LiveCornerFaceContext       ");
  output << "\x95"
            " InputVertexList : \n";
  GetAdmin(1)->DumpChain(output);
  output << "\n";
}
