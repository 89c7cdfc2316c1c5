#pragma once
#include <Bnd_Box.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <gp_Lin.hxx>
#include <memory>
#include <optional>
#include <vector>

#include "FlatRegionKernel.h"

inline namespace kernel {

// Tells where lines run through the faces of a shape; prepared once for many lines.
class Rays {
 public:
  explicit Rays(const TopoDS_Shape& shape);
  // Places along the line between two others, in order, each once.
  std::vector<double> Cross(const gp_Lin& line, double from, double to);

 private:
  struct Face {
    Bnd_Box box;
    std::unique_ptr<IntCurvesFace_Intersector> crossings;
    struct Flat {
      gp_Ax3 frame;
      FlatRegion region;
    };
    std::unique_ptr<Flat> flat;      // tells most crossings of a flat face, far sooner
    std::optional<gp_Dir> straight;  // along which a wall runs: such lines never cross it
    double cost = 0;                 // of a line, as work
  };
  std::vector<Face> _Faces;
};
// Of a solid that several ask about: prepared once in a run (see `WorkOnce`).
std::shared_ptr<Rays> RaysThrough(const TopoDS_Shape& solid);

}  // namespace kernel
