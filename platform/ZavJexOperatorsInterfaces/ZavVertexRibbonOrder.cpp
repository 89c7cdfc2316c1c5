/*
 * Turns an order into readable text and into a record, and makes it again from such a record.
 * WriteInput and CreateFromStream must name the same fields in the same order, because the stream
 * takes the next field of a fitting kind even when its name differs. Each member is written
 * whichever constructor was used, so those left unset come back as null or empty. Objects are
 * recorded by tag and looked up in the factory on reading.
 */
#include "ZavVertexRibbonOrder.h"

#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

namespace {

// Null gives 0, so members that a constructor left unset can be dumped without a test.
unsigned long TagOf(const ZavCell* cell) {
  return cell ? cell->GetTag() : 0;
}

}  // namespace

// Groups are set apart by "then": edges 3 and 4 before edge 5 at vertex 12 give "Vertex 12 last
// edge 0 then 3 4 then 5".
void ZavVertexRibbonOrder::Dump(ZavHoxOutput& output) const {
  output << "  Vertex " << TagOf(_Vertex) << " last edge " << TagOf(_LastEdge);
  for (const ZavListPtrZavEdge& edges : _Edges) {
    output << " then";
    for (const ZavEdge* edge : edges) output << " " << TagOf(edge);
  }
  if (_EdgeForStopFaces) output << " edge " << TagOf(_EdgeForStopFaces) << " stops at";
  for (const ZavFace* face : _StopFaces) output << " " << TagOf(face);
  output << "\n";
}

void ZavVertexRibbonOrder::WriteInput(ZavMathStream& stream, const ZavGeoFactory*) const {
  stream.OpenWriteStreamHeader(1, "VertexRibbonOrder");
  stream.WriteObject(_Vertex, "Vertex");
  stream.WriteObject(_LastEdge, "LastEdge");
  // The number of groups goes first, since each group is a field of its own and the reader must
  // know how many to expect.
  stream.WriteLong(static_cast<int>(_Edges.size()), "ListsOfEdges");
  for (const ZavListPtrZavEdge& edges : _Edges) stream.WriteObjects(edges, "Edges");
  stream.WriteObject(_EdgeForStopFaces, "EdgeForStopFaces");
  stream.WriteObjects(_StopFaces, "StopFaces");
  stream.CloseWriteStreamHeader();
}

std::unique_ptr<ZavVertexRibbonOrder> ZavVertexRibbonOrder::CreateFromStream(ZavMathStream& stream,
                                                                             const ZavGeoFactory& factory) {
  stream.OpenReadStreamHeader(1, "VertexRibbonOrder");
  ZavVertex* vertex = stream.ReadObject<ZavVertex>(factory, "Vertex");
  // The vertex was read in a statement of its own because the order in which arguments are
  // evaluated is not fixed, while the fields have to be read in sequence.
  auto order = std::make_unique<ZavVertexRibbonOrder>(vertex, stream.ReadObject<ZavEdge>(factory, "LastEdge"));
  order->_Edges.resize(stream.ReadCount("ListsOfEdges"));
  for (ZavListPtrZavEdge& edges : order->_Edges) stream.ReadObjects(factory, edges, "Edges");
  order->_EdgeForStopFaces = stream.ReadObject<ZavEdge>(factory, "EdgeForStopFaces");
  stream.ReadObjects(factory, order->_StopFaces, "StopFaces");
  stream.CloseReadStreamHeader();
  return order;
}
