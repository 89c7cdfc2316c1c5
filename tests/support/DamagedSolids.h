#pragma once
#include <TopoDS_Shape.hxx>
#include <functional>
#include <vector>

// What files and programs hand over as a solid and is none, or hardly one.
struct DamagedSolid {
  const char* name;
  std::function<TopoDS_Shape()> make;
  double volume = 0;  // of those that enter for sure
};

const std::vector<DamagedSolid>& GetDamagedSolids();
