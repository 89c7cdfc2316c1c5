/*
 * Maps cells of one body to their nearest images in another and traces the pairs. RunOperator has
 * to come first, as GetMappingCells merely reads the _Images it fills.
 */
#include "ZavCellMappingInBodies.h"

#include "ZavBodiesMapping.h"
#include "ZavHoxOutput.h"

int ZavCellMappingInBodies::RunOperator() {
  _Images.clear();
  const auto mapping = ZavCreateBodiesMapping(_From, _To);
  if (!mapping) return 0;
  _Cells.RemoveDuplicates();
  ZavHoxOutput& out = ZavHoxOutput::GetOut();
  const std::string bodies =
      "from body1 " + std::to_string(_From->GetTag()) + " to body2 " + std::to_string(_To->GetTag()) + "\n";
  out << "\nCellMapping: Following Cells to map " << bodies;
  for (const ZavCell* cell : _Cells) out << " " << cell->GetTag() << " ";
  out << "\nMapped Cells " << bodies;
  for (ZavCell* cell : _Cells) {
    ZavListPtrZavCell images;
    mapping->GetNearestImages(cell, images);
    // A cell without image gets no entry, so GetMappingCells passes over it.
    if (!images.IsEmpty()) _Images[cell] = images;
    for (const ZavCell* image : images) out << cell->GetTag() << " -->  " << image->GetTag() << " \n";
  }
  return 0;
}

// Appends in the order of cells and leaves duplicates in, as when two cells share an image.
void ZavCellMappingInBodies::GetMappingCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const {
  for (const ZavCell* cell : cells)
    if (const auto found = _Images.find(cell); found != _Images.end()) images.Append(found->second);
}
