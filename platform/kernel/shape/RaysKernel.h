#pragma once
#include <BRepIntCurveSurface_Inter.hxx>
#include <gp_Lin.hxx>
#include <vector>

// Tells where lines run through the faces of a shape; prepared once for many lines.
class Rays {
 public:
  explicit Rays(const TopoDS_Shape& shape) { _Faces.Load(shape, 1e-7); }
  // Places along the line between two others, in order, each once.
  std::vector<double> Cross(const gp_Lin& line, double from, double to);

 private:
  BRepIntCurveSurface_Inter _Faces;
};
