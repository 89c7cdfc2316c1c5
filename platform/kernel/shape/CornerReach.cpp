/*
 * Measures corners by the dot product with a unit direction, so the results are lengths: corners
 * at x = 2 and x = 5 give {2, 5} along x and {-5, -2} against it.
 */
#include "CornerReach.h"

#include "KernelBasics.h"

inline namespace kernel {

std::pair<double, double> CornerReach(const TopoDS_Shape& shape, const gp_Dir& along) {
  // Begins inside out, so that the first corner sets both ends. A shape without corners keeps low
  // above high.
  double low = RealLast(), high = RealFirst();
  for (TopExp_Explorer corner(shape, TopAbs_VERTEX); corner.More(); corner.Next()) {
    const double at = BRep_Tool::Pnt(TopoDS::Vertex(corner.Current())).XYZ() * along.XYZ();
    low = std::min(low, at), high = std::max(high, at);
  }
  return {low, high};
}

std::pair<double, double> CornerReach(const std::vector<TopoDS_Shape>& shapes, const gp_Dir& along) {
  double low = RealLast(), high = RealFirst();
  for (const TopoDS_Shape& shape : shapes) {
    const auto [from, to] = CornerReach(shape, along);
    // A shape without corners changes nothing here, as its ends are inside out.
    low = std::min(low, from), high = std::max(high, to);
  }
  return {low, high};
}

}  // namespace kernel
