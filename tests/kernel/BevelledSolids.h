#pragma once
#include <BRepAlgoAPI_Cut.hxx>
#include <vector>

#include "BlendKernel.h"
#include "KernelSolids.h"

// Solids with bevels and rounds at edges of their choice, for the tests of what happens beside them.
namespace kernel_test {

struct Width {
  gp_Pnt at;
  double first, second = 0;  // none: the same; the first one on the face at `on`
  gp_Pnt on = {};
};

inline TopoDS_Shape Bevelled(const TopoDS_Shape& solid, const std::vector<Width>& widths) {
  std::vector<ChamferRibbon> ribbons;
  for (const Width& width : widths) {
    ribbons.push_back({{EdgeAt(solid, width.at)}, width.first, width.second});
    if (width.second) ribbons.back().faces = {FaceAt(solid, width.on)};
  }
  return Chamfer(solid, ribbons).shape;
}

inline TopoDS_Shape Rounded(const TopoDS_Shape& solid, const std::vector<gp_Pnt>& edges, double radius) {
  std::vector<FilletRibbon> ribbons;
  for (const gp_Pnt& edge : edges) ribbons.push_back({{EdgeAt(solid, edge)}, radius});
  return Fillet(solid, ribbons).shape;
}

// Both are the same solid: of one volume, and nothing of one lies outside the other.
inline void ExpectSame(const TopoDS_Shape& got, const TopoDS_Shape& wanted, const char* what) {
  EXPECT_TRUE(IsSolid(got, Volume(wanted), FaceCount(wanted), 1e-3)) << what;
  EXPECT_NEAR(Volume(BRepAlgoAPI_Cut(got, wanted)), 0, 1e-2) << what;
}

}  // namespace kernel_test
