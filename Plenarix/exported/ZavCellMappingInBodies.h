#pragma once
#include <unordered_map>

#include "ZavBody.h"
#include "ZavTopData.h"

// Finds the edges and faces of one body that lie where those of another one are, for bodies that know nothing of each
// other. A cell without counterpart gets the nearest ones: compare their places.
//
//   ZavCellMappingInBodies mapping(body, otherBody, data, edges);
//   mapping.RunOperator();
//   mapping.GetMappingCells(edges, cells);
class ZavCellMappingInBodies {
 public:
  // Cells that the first body does not hold are ignored.
  ZavCellMappingInBodies(ZavBody* from, ZavBody* to, const ZavTopData& data, const ZavListPtrZavCell& cells)
      : _From(from), _To(to), _Cells(cells) {}
  virtual ~ZavCellMappingInBodies() = default;

  int RunOperator();  // 0, also when nothing was found
  // Appends what stands for the cells, in their order.
  void GetMappingCells(const ZavListPtrZavCell& cells, ZavListPtrZavCell& images) const;

 private:
  ZavBody *_From, *_To;
  ZavListPtrZavCell _Cells;
  std::unordered_map<const ZavCell*, ZavListPtrZavCell> _Images;
};
