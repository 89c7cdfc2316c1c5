/*
 * Turns each face of a solid into triangles not much longer than a given step. Flat faces with
 * only outward corners become fans, the others go to the kernel's mesher together, and a grid
 * stands in where that leaves a face empty. These meshes are kept with their sag for later calls.
 * A copy is then divided to the step; the new points lie on the old triangles, so the sag still
 * holds.
 */
#include "MeshKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <Poly_Triangulation.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopoDS_Compound.hxx>

#include "Cells.h"
#include "FlatRegionKernel.h"
#include "GuardedKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double MostBent = 0.4;  // from one triangle to the next, where the sag allows for more

// Divides triangles until none is longer than wanted. A long thin one becomes a row of short ones: halves of it would
// be as thin, and by far more.
class Division {
 public:
  Division(FaceMesh& mesh, double longest) : _Mesh(mesh), _Longest(longest) {}

  void Run() {
    // The list is taken out first, since new triangles go into the member meanwhile. Corners are
    // only turned in a cycle, which keeps the sense of the triangle. One left whole still fits
    // divided neighbours: its sides are too short to get points from either.
    for (const auto& [a, b, c] : std::exchange(_Mesh.triangles, {})) {
      // From the corner between the longer two sides to the shortest one.
      const double ab = LengthOf(a, b), bc = LengthOf(b, c), ca = LengthOf(c, a);
      if (std::max({ab, bc, ca}) <= _Longest)
        _Mesh.triangles.push_back({a, b, c});
      else if (bc <= ab && bc <= ca)
        Divide(a, b, c);
      else
        ca <= ab ? Divide(b, c, a) : Divide(c, a, b);
    }
  }

 private:
  using Line = std::vector<unsigned>;  // of points

  double LengthOf(unsigned a, unsigned b) const { return _Mesh.points[a].Distance(_Mesh.points[b]); }

  // With a limit of 1, a length of 2.5 makes three pieces, with new points at 1/3 and 2/3. From a
  // point to itself the line is that point alone.
  Line LineBetween(unsigned a, unsigned b) {
    Line line{a};
    const int pieces = a == b ? 0 : std::max(1, static_cast<int>(std::ceil(LengthOf(a, b) / _Longest)));
    for (int i = 1; i < pieces; ++i) {
      line.push_back(static_cast<unsigned>(_Mesh.points.size()));
      const double part = double(i) / pieces;
      _Mesh.points.push_back(_Mesh.points[a].XYZ() * (1 - part) + _Mesh.points[b].XYZ() * part);
    }
    if (pieces > 0) line.push_back(b);
    return line;
  }
  // Neighbours share the points between them.
  Line SideBetween(unsigned a, unsigned b) {
    const auto [known, isNew] = _Sides.try_emplace(std::minmax(a, b));
    // Made from the lower index whichever way it is asked for, so both neighbours get the same
    // points and no gap opens.
    if (isNew) known->second = LineBetween(std::min(a, b), std::max(a, b));
    Line side = known->second;
    if (a > b) std::reverse(side.begin(), side.end());
    return side;
  }

  void Divide(unsigned top, unsigned left, unsigned right) {
    const Line down = SideBetween(top, left), beside = SideBetween(top, right);
    const std::size_t rows = std::max(down.size(), beside.size()) - 1;
    Line above{top};
    for (std::size_t row = 1; row <= rows; ++row) {
      // Rounds to the nearest point. With five pieces on one side and three on the other, rows 1
      // to 5 end at points 1, 1, 2, 2 and 3 of the latter.
      const auto at = [&](const Line& side) { return side[(row * (side.size() - 1) + rows / 2) / rows]; };
      Line line = row == rows ? SideBetween(left, right) : LineBetween(at(down), at(beside));
      Fill(above, line);
      above = std::move(line);
    }
  }
  void Fill(const Line& above, const Line& below) {
    for (std::size_t i = 0, k = 0; i + 1 < above.size() || k + 1 < below.size();) {
      // Goes on along the line whose next piece has its middle earlier, compared in whole numbers.
      // One piece above two gives three triangles: below, above, below.
      const bool goesOnBelow = i + 1 == above.size() || (k + 1 < below.size() && (2 * k + 1) * (above.size() - 1) <=
                                                                                     (2 * i + 1) * (below.size() - 1));
      const unsigned next = goesOnBelow ? below[++k] : above[i + 1];
      const unsigned from = goesOnBelow ? below[k - 1] : below[k];
      // Two rows can end at the same point of the side with fewer pieces; a triangle would then
      // have a corner twice.
      if (above[i] != from && above[i] != next && from != next) _Mesh.triangles.push_back({above[i], from, next});
      if (!goesOnBelow) ++i;
    }
  }

  FaceMesh& _Mesh;
  const double _Longest;
  std::map<std::pair<unsigned, unsigned>, Line> _Sides;
};

}  // namespace

// What the kernel makes of a face; with its own orientation. Where its border touches itself that is nothing: then the
// middles of a grid tell what lies in it.
static FaceMesh TrianglesOf(const TopoDS_Face& face) {
  FaceMesh mesh;
  TopLoc_Location place;
  if (const Handle(Poly_Triangulation) known = BRep_Tool::Triangulation(face, place); !known.IsNull()) {
    for (int node = 1; node <= known->NbNodes(); ++node)
      mesh.points.push_back(known->Node(node).Transformed(place.Transformation()));
    for (int triangle = 1; triangle <= known->NbTriangles(); ++triangle) {
      int a = 0, b = 0, c = 0;
      known->Triangle(triangle).Get(a, b, c);
      mesh.triangles.push_back({unsigned(a - 1), unsigned(b - 1), unsigned(c - 1)});
    }
    return mesh;
  }
  constexpr unsigned Steps = 64;
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  const auto at = [&](double i, double k) { return gp_Pnt2d(u1 + i / Steps * (u2 - u1), v1 + k / Steps * (v2 - v1)); };
  const BentRegion region(face, BRepAdaptor_Surface(face, false));
  const auto isOutside = [&](const gp_Pnt2d& place) {
    const int side = region.Locate(place);
    return (side == 0 ? LocateInFace(face, place) : side) > 0;
  };
  // Places outside get points too, though no triangles, so that an index follows from `i` and `k`
  // alone: for 1 and 2 the corner is 67, and the next one along `u` 132.
  for (unsigned i = 0; i <= Steps; ++i)
    for (unsigned k = 0; k <= Steps; ++k) {
      mesh.points.push_back(PointAt(face, at(i, k)));
      if (i == Steps || k == Steps || isOutside(at(i + 0.5, k + 0.5))) continue;
      const unsigned corner = i * (Steps + 1) + k, next = corner + Steps + 1;
      mesh.triangles.push_back({corner, next, next + 1});
      mesh.triangles.push_back({corner, next + 1, corner + 1});
    }
  return mesh;
}

// A flat face between straight lines without a corner that leads inwards, as most are: the kernel's mesher takes a
// hundred times as long for one. Nothing for any other face.
static FaceMesh FanOf(const TopoDS_Face& face) {
  FaceMesh mesh;
  if (face.NbChildren() != 1 || BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Plane) return {};
  // Taken forward, because `MeshWithin` turns the triangles of reversed faces later; otherwise
  // they would be turned twice.
  const TopoDS_Shape border = TopoDS_Iterator(face.Oriented(TopAbs_FORWARD)).Value();
  for (BRepTools_WireExplorer edge(TopoDS::Wire(border)); edge.More(); edge.Next()) {
    if (BRepAdaptor_Curve(edge.Current()).GetType() != GeomAbs_Line) return {};
    mesh.points.push_back(BRep_Tool::Pnt(edge.CurrentVertex()));
  }
  const std::size_t corners = mesh.points.size();
  // The explorer can stop before it has passed each edge; then the corners are not the whole
  // outline.
  if (corners < 3 || static_cast<int>(corners) != border.NbChildren()) return {};
  const auto turnAt = [&](std::size_t corner) {
    const gp_Pnt &before = mesh.points[corner], &at = mesh.points[(corner + 1) % corners];
    return gp_Vec(before, at).Crossed(gp_Vec(at, mesh.points[(corner + 2) % corners]));
  };
  gp_Vec normal;
  for (std::size_t i = 2; i < corners; ++i)
    normal += gp_Vec(mesh.points[0], mesh.points[i - 1]).Crossed(gp_Vec(mesh.points[0], mesh.points[i]));
  // `normal` is twice the area, so the limit grows with the face. In a square of side 2 each turn
  // gives 4 * 8 = 32. A corner within a straight line gives 0 and is refused, as the fan could get
  // a triangle without area there.
  for (std::size_t i = 0; i < corners; ++i)
    if (turnAt(i) * normal <= 1e-9 * normal.SquareMagnitude()) return {};
  for (unsigned i = 2; i < corners; ++i) mesh.triangles.push_back({0, i - 1, i});
  return mesh;
}

static std::vector<FaceMesh> MeshWithin(const TopoDS_Shape& solid, double sag) {
  const TopoDS_Shape copy = BRepBuilderAPI_Copy(solid, false, false).Shape();  // the solid itself keeps no triangles
  const TopTools_IndexedMapOfShape faces = CellsIn(copy, TopAbs_FACE);
  std::vector<FaceMesh> meshes;
  TopoDS_Compound others;
  BRep_Builder().MakeCompound(others);
  // The compound shares its faces with the copy, so `TrianglesOf` finds there what the mesher
  // makes.
  for (int i = 1; i <= faces.Extent(); ++i)
    if (meshes.emplace_back(FanOf(TopoDS::Face(faces(i)))).triangles.empty()) BRep_Builder().Add(others, faces(i));
  try {
    OCC_CATCH_SIGNALS
    if (others.NbChildren() > 0) BRepMesh_IncrementalMesh(others, sag, false, MostBent);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
    throw KernelFailure("the solid cannot be meshed", {solid});
  }
  for (int i = 1; i <= faces.Extent(); ++i) {
    const TopoDS_Face& face = TopoDS::Face(faces(i));
    FaceMesh& mesh = meshes[i - 1];
    if (mesh.triangles.empty()) mesh = TrianglesOf(face);
    if (mesh.triangles.empty()) throw KernelFailure("a face cannot be meshed", {solid});
    if (face.Orientation() == TopAbs_REVERSED)
      for (auto& [first, second, third] : mesh.triangles) std::swap(second, third);
  }
  return meshes;
}

std::vector<FaceMesh> MeshOf(const TopoDS_Shape& solid, double sag, double step) {
  struct Known {
    double sag;
    std::vector<FaceMesh> meshes;
  };
  const WorkTask task = WorkTask("MeshOf") << solid;  // free forms take seconds
  auto known = std::static_pointer_cast<const Known>(task.Kept());
  // A finer mesh serves a coarser wish: one made for 0.1 also does for 0.2, while 0.05 makes a new
  // one that takes its place.
  if (!known || known->sag > sag) {
    const auto made = std::make_shared<Known>(Known{sag, MeshWithin(solid, sag)});
    task.Keep(made);
    known = made;
  }
  // Copied, because the division works in place and the kept meshes must not depend on the step.
  // With a step of 10 the limit is 11: a side of 10.8 stays whole, one of 12 becomes two of 6.
  std::vector<FaceMesh> meshes = known->meshes;
  for (FaceMesh& mesh : meshes) Division(mesh, 1.1 * step).Run();
  return meshes;
}

}  // namespace kernel
