#pragma once
#include "ZavfynSweepableElementSide.h"

// A set of sides, walked in the order of insertion.
class ZavfynSideHashTable : public ZavHashTable<ZavfynSweepableElementSide> {
 public:
  using ZavHashTable::ZavHashTable;
  ZavListPtrZavFace GetFaces() const { return ZavfynSweepableElementSide::GetFaces(GetList()); }
};
