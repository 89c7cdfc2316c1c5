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
  // Prepared when a line first comes near it.
  struct Face {
    explicit Face(const TopoDS_Face& its);
    void Prepare();
    // Adds the crossings, or answers false: then only the kernel tells them.
    bool CrossFlat(const gp_Lin& line, double from, double to, std::vector<double>& places) const;
    bool CrossBent(const gp_Lin& line, double from, double to, std::vector<double>& places) const;
    void CrossAny(const gp_Lin& line, double from, double to, std::vector<double>& places);

    TopoDS_Face face;
    Bnd_Box box;
    struct Flat {
      gp_Ax3 frame;
      FlatRegion region;
    };
    struct Bent {
      Handle(BRepAdaptor_Surface) surface;
      BentRegion region;
      std::unique_ptr<IntCurvesFace_Intersector> whole = {};  // a free form as far as the face reaches
    };
    bool isPrepared = false;
    std::unique_ptr<Flat> flat;
    std::unique_ptr<Bent> bent;
    std::optional<gp_Dir> straight;  // along which a wall runs: such lines never cross it
    std::unique_ptr<IntCurvesFace_Intersector> crossings;
    double cost = 0;  // of a line, as work
  };
  std::vector<Face> _Faces;
};
// Of a solid that several ask about: prepared once in a run (see `WorkOnce`).
std::shared_ptr<Rays> RaysThrough(const TopoDS_Shape& solid);

}  // namespace kernel
