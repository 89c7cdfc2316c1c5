#include "ZavCellMappingInBodies.h"

#include "ZavBodiesMapping.h"

int ZavCellMappingInBodies::RunOperator() {
  _Images.clear();
  const auto mapping = ZavCreateBodiesMapping(_From, _To);
  if (!mapping) return 0;
  _Cells.RemoveDuplicates();
  for (ZavCell* cell : _Cells) {
    ZavListPtrZavCell images;
    mapping->GetNearestImages(cell, images);
    if (!images.IsEmpty()) _Images[cell] = images;
  }
  return 0;
}

void ZavCellMappingInBodies::GetMappingCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const {
  for (const ZavCell* cell : cells)
    if (const auto found = _Images.find(cell); found != _Images.end()) images.Append(found->second);
}
