#include "MeshKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRep_Tool.hxx>
#include <Poly_Triangulation.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <algorithm>
#include <map>

#include "GuardedKernel.h"

inline namespace kernel {

namespace {

// Cuts triangles in two at their longest sides until these are short. Neighbours share the new points.
void Refine(FaceMesh& mesh, double longest) {
  std::map<std::pair<unsigned, unsigned>, unsigned> middles;
  std::vector<std::array<unsigned, 3>> open = std::move(mesh.triangles);
  mesh.triangles.clear();
  while (!open.empty()) {
    const std::array<unsigned, 3> triangle = open.back();
    open.pop_back();
    const auto length = [&](int side) {
      return mesh.points[triangle[side]].SquareDistance(mesh.points[triangle[(side + 1) % 3]]);
    };
    const int side = length(0) >= length(1) ? (length(0) >= length(2) ? 0 : 2) : (length(1) >= length(2) ? 1 : 2);
    if (length(side) <= longest * longest) {
      mesh.triangles.push_back(triangle);
      continue;
    }
    const unsigned a = triangle[side], b = triangle[(side + 1) % 3], c = triangle[(side + 2) % 3];
    const auto [middle, isNew] = middles.try_emplace(std::minmax(a, b), static_cast<unsigned>(mesh.points.size()));
    if (isNew) mesh.points.push_back((mesh.points[a].XYZ() + mesh.points[b].XYZ()) / 2);
    open.push_back({a, middle->second, c});
    open.push_back({middle->second, b, c});
  }
}

}  // namespace

std::vector<FaceMesh> MeshOf(const TopoDS_Shape& solid, double sag, double step) {
  const TopoDS_Shape copy = BRepBuilderAPI_Copy(solid, false, false).Shape();  // the solid itself keeps no triangles
  try {
    OCC_CATCH_SIGNALS
    BRepMesh_IncrementalMesh(copy, sag, false, 0.2);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure("the solid cannot be meshed", {solid});
  }
  TopTools_IndexedMapOfShape faces;
  TopExp::MapShapes(copy, TopAbs_FACE, faces);
  std::vector<FaceMesh> meshes;
  for (int i = 1; i <= faces.Extent(); ++i) {
    TopLoc_Location place;
    const Handle(Poly_Triangulation) triangles = BRep_Tool::Triangulation(TopoDS::Face(faces(i)), place);
    if (triangles.IsNull()) throw KernelFailure("a face cannot be meshed", {solid});
    FaceMesh& mesh = meshes.emplace_back();
    for (int node = 1; node <= triangles->NbNodes(); ++node)
      mesh.points.push_back(triangles->Node(node).Transformed(place.Transformation()));
    for (int triangle = 1; triangle <= triangles->NbTriangles(); ++triangle) {
      int a = 0, b = 0, c = 0;
      triangles->Triangle(triangle).Get(a, b, c);
      if (faces(i).Orientation() == TopAbs_REVERSED) std::swap(b, c);
      mesh.triangles.push_back({unsigned(a - 1), unsigned(b - 1), unsigned(c - 1)});
    }
    Refine(mesh, 1.5 * step);
  }
  return meshes;
}

}  // namespace kernel
