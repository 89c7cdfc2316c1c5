#pragma once
#include <Bnd_Box.hxx>
#include <TopoDS_Shape.hxx>
#include <optional>
#include <vector>

#include "ZavCell.h"

struct ZavCell::Kernel {
  // The edges of a face loop after loop, and where each loop ends.
  struct Loops {
    std::vector<ZavEdge*> edges;
    std::vector<int> ends;
  };

  explicit Kernel(const TopoDS_Shape& forward) : shape(forward) {}

  TopoDS_Shape shape;  // forward and without location; null once no body uses the cell any more
  int uses = 0;
  short side = 0;                   // of a face: how the solid that took it in last uses it
  unsigned long mark = 0;           // of the walk that met it last
  unsigned long taken = 0;          // by which body last: the mark of its walk
  int place = 0;                    // among the cells of that body
  ZavGeometry* geometry = nullptr;  // surface or curve, once somebody asked
  std::vector<ZavCell*> border;     // what bounds it directly, once a body has taken it
  std::unique_ptr<Loops> loops;
  std::optional<Bnd_Box> box;
  std::optional<double> amount;  // area or volume
};
