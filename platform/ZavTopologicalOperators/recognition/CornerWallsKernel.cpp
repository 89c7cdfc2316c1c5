#include "CornerWallsKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <algorithm>
#include <map>

#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SweepCells.h"

inline namespace kernel {

// How many corners there are when three edges meet in each; else 0.
static size_t CountPlainCorners(const FaceGraph& graph) {
  std::map<int, int> nbEdges;  // by vertex
  for (const FaceGraph::Link& link : graph.Links()) {
    if (link.second < 0 || link.crowded || link.start == link.end) return 0;
    ++nbEdges[link.start], ++nbEdges[link.end];
  }
  const bool arePlain = std::all_of(nbEdges.begin(), nbEdges.end(), [](const auto& each) { return each.second == 3; });
  return arePlain ? nbEdges.size() : 0;
}

// All walls that end on a face meet in one line, which goes from the middle through that face. So each is flat,
// whatever the faces are.
std::vector<TopoDS_Face> FindCornerWalls(const TopoDS_Shape& solid) {
  constexpr size_t MostCorners = 16;
  constexpr double Narrowest = 1 * ZavDegreeToRadian, Widest = 170 * ZavDegreeToRadian;
  const FaceGraph graph(solid);
  const size_t nbCorners = CountPlainCorners(graph);
  if (nbCorners == 0 || nbCorners > MostCorners) return {};
  const gp_Pnt middle = MeasureVolume(solid).centre;
  std::vector<gp_Vec> lines;  // by face
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const gp_Vec out(middle, MeasureArea(graph.Face(face)).centre);
    if (out.Magnitude() < LengthTolerance) return {};
    lines.push_back(out.Normalized());
  }
  const double reach = 10 * std::sqrt(BoxOf(solid).SquareExtent());  // past the edge, also from a wide corner
  std::vector<CutSurface> surfaces;
  for (const FaceGraph::Link& link : graph.Links()) {
    const gp_Vec &one = lines[link.first], &other = lines[link.second];
    if (const double angle = one.Angle(other); angle < Narrowest || angle > Widest) return {};
    BRepBuilderAPI_MakePolygon border(middle, middle.Translated(reach * one), middle.Translated(reach * other), true);
    const TopoDS_Face wall = BRepBuilderAPI_MakeFace(border.Wire(), true);
    surfaces.push_back({FormOf(wall), {}, 0, wall});
  }
  const CutSolid cut = CutApart(solid, surfaces);
  const bool hasBlocks = cut.pieces.size() == nbCorners && cut.walls.size() == surfaces.size();
  return hasBlocks ? cut.walls : std::vector<TopoDS_Face>();
}

}  // namespace kernel
