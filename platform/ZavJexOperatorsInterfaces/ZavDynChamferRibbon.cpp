/*
 * Describes a chamfer on edges and writes, reads and dumps it. The type decides which of the two
 * values is a length, and reading scales just those. Stream and UnStream must name the same fields
 * in the same order.
 */
#include "ZavDynChamferRibbon.h"

#include "ZavCell.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"

// Together with IsRightLength this sorts the types: 0 has two lengths, 4 and 9 only a right one, 1
// and 8 none.
bool ZavDynChamferRibbon::IsLeftLength(ZavDynTypeChamfer type) {
  return type == 0 || type == 2 || type == 3 || (type >= 5 && type <= 7);
}

bool ZavDynChamferRibbon::IsRightLength(ZavDynTypeChamfer type) {
  return type == 0 || type == 4 || type == 9;
}

void ZavDynChamferRibbon::Dump(ZavHoxOutput& output) const {
  output << "  Chamfer on edges";
  for (const ZavEdge* edge : _Edges) output << " " << (edge ? edge->GetTag() : 0);
  output << "\n    Type = " << _Type << ", Left = " << _Left << ", Right = " << _Right
         << ", Propagation = " << _Propagation << "\n";
}

void ZavDynChamferRibbon::Stream(const ZavGeoFactory*, ZavMathStream& stream, int) const {
  stream.OpenWriteStreamHeader(1, "ChamferRibbon");
  stream.WriteObjects(_Edges, "Edges");
  stream.WriteObjects(_Supports, "Supports");
  stream.WriteLong(_Type, "Type");
  stream.WriteDouble(_Left, "Left");
  stream.WriteDouble(_Right, "Right");
  stream.WriteLong(_Propagation, "Propagation");
  stream.CloseWriteStreamHeader();
}

void ZavDynChamferRibbon::UnStream(const ZavGeoFactory& factory, ZavMathStream& stream, int, double scale) {
  // Filled apart and assigned at the end, so an exception on the way leaves this ribbon as it was.
  ZavDynChamferRibbon read;
  std::int32_t type = read._Type;
  stream.OpenReadStreamHeader(1, "ChamferRibbon");
  stream.ReadObjects(factory, read._Edges, "Edges");
  stream.ReadObjects(factory, read._Supports, "Supports");
  stream.ReadLong(type, "Type");
  stream.ReadDouble(read._Left, "Left");
  stream.ReadDouble(read._Right, "Right");
  stream.ReadLong(read._Propagation, "Propagation");
  stream.CloseReadStreamHeader();
  read._Type = static_cast<ZavDynTypeChamfer>(type);
  // Has to wait for the type, since angles must not be scaled: type 2 with 5 and 45 at scale 1000
  // becomes 5000 and 45.
  if (IsLeftLength(read._Type)) read._Left *= scale;
  if (IsRightLength(read._Type)) read._Right *= scale;
  *this = read;
}
