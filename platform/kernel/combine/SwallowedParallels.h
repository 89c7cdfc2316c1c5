#pragma once
#include <TopoDS_Face.hxx>
#include <gp_XYZ.hxx>

#include "ParallelFaces.h"

inline namespace kernel {

// Tells which parallels lie nearer to other walls everywhere: no room ends at them. Teeth, letters and small rounds
// leave dozens behind a thick wall, and to cut these by all others takes most of the time.
class SwallowedParallels {
 public:
  SwallowedParallels(const TopoDS_Shape& solid, const ParallelFaces& parallels, double depth);

  bool Contain(const TopoDS_Face& parallel) const;  // false also where that cannot be told soon

 private:
  using Places = std::vector<gp_XYZ>;  // from the lowest x on
  static bool HasNear(const Places& places, const gp_XYZ& point, double most);

  const double _Depth;
  Places _OnWalls, _OnOpenings;
};

}  // namespace kernel
