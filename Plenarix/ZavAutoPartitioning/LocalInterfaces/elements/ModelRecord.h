#pragma once
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavMathStream.h"

// Records of the model of sweepable volumes. Fields follow each other without names; what cannot be meant is refused.

inline void WriteModelVersion(ZavMathStream& stream, short version) {
  stream.WriteShort(version, "iVersion");
}
inline void ReadModelVersion(ZavMathStream& stream, short version) {
  short found = -1;
  if (!stream.ReadShort(found, "iVersion") || found != version) ZAV_THROW(InvalidInputData);
}

// Throws for a cell that the factory does not have.
template <class Cell>
ZavListPtr<Cell> ReadCells(ZavMathStream& stream, const ZavGeoFactory& factory) {
  ZavListPtr<Cell> cells;
  stream.ReadObjects(factory, cells);
  if (cells.Contains(nullptr)) ZAV_THROW(InvalidInputData);
  return cells;
}
