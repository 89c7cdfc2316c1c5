/*
 * Projects a solid's rough triangles onto a plane and tells from them which places of that plane
 * the solid covers. The constructor keeps the triangles that turn counter-clockwise, finds their
 * box and then lists each triangle in the grid cells that it may touch. `Covers` searches only the
 * cell of a place, and `SidesOf` asks it on both sides of a line for `Hides` and `EndsAt`.
 */
#include "ShadeKernel.h"

#include "KernelBasics.h"
#include "MeshKernel.h"
#include "ShapeQueriesKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double Sag = 1e-3, Step = 0.1;  // parts of the solid's size

// Views along several directions share it.
std::shared_ptr<const std::vector<FaceMesh>> RoughMeshOf(const TopoDS_Shape& solid, double size) {
  // The size is no part of the key, so it must follow from the solid alone, as the diagonal of its
  // box does.
  const WorkTask task = WorkTask("RoughMeshOf") << solid;
  auto mesh = std::static_pointer_cast<std::vector<FaceMesh>>(task.Kept());
  if (!mesh) task.Keep(mesh = std::make_shared<std::vector<FaceMesh>>(MeshOf(solid, Sag * size, Step * size)));
  return mesh;
}

// Twice the signed area: positive when a, b, c turn counter-clockwise, so (0,0), (1,0), (0,1) give
// 1.
double TurnOf(const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& c) {
  return gp_Vec2d(a, b).Crossed(gp_Vec2d(a, c));
}

}  // namespace

Shade::Shade(const TopoDS_Shape& solid, const gp_Ax3& frame)
    : _Frame(frame), _Low(1e100, 1e100), _High(-1e100, -1e100), _In(Cells * Cells) {
  _Size = std::sqrt(BoxOf(solid).SquareExtent());
  const auto mesh = RoughMeshOf(solid, _Size);
  for (const FaceMesh& face : *mesh)
    for (const auto& [a, b, c] : face.triangles) {
      const Triangle flat{Flat(face.points[a]), Flat(face.points[b]), Flat(face.points[c])};
      // Each place is covered from both sides: one of them will do.
      if (TurnOf(flat[0], flat[1], flat[2]) <= 0) continue;
      _Triangles.push_back(flat);
      for (const gp_Pnt2d& corner : flat) {
        _Low.SetCoord(std::min(_Low.X(), corner.X()), std::min(_Low.Y(), corner.Y()));
        _High.SetCoord(std::max(_High.X(), corner.X()), std::max(_High.Y(), corner.Y()));
      }
    }
  // Cells are shares of the final box, so this has to wait until all corners are known. A triangle
  // goes into each cell that its own box touches.
  for (int i = 0; i < static_cast<int>(_Triangles.size()); ++i) {
    const auto& [a, b, c] = _Triangles[i];
    const auto [left, right] = std::minmax({a.X(), b.X(), c.X()});
    const auto [bottom, top] = std::minmax({a.Y(), b.Y(), c.Y()});
    for (int y = CellAt(bottom, _Low.Y(), _High.Y()); y <= CellAt(top, _Low.Y(), _High.Y()); ++y)
      for (int x = CellAt(left, _Low.X(), _High.X()); x <= CellAt(right, _Low.X(), _High.X()); ++x)
        _In[y * Cells + x].push_back(i);
  }
}

gp_Pnt2d Shade::Flat(const gp_Pnt& point) const {
  const gp_Vec from(_Frame.Location(), point);
  return {from * gp_Vec(_Frame.XDirection()), from * gp_Vec(_Frame.YDirection())};
}

int Shade::CellAt(double place, double low, double high) const {
  // The upper border would give cell 100 and is put into 99.
  return std::clamp(static_cast<int>((place - low) / (high - low) * Cells), 0, Cells - 1);
}

bool Shade::Covers(const gp_Pnt& place) const {
  const gp_Pnt2d at = Flat(place);
  // With no triangle kept, the box is still inside out and each place is refused here.
  if (at.X() < _Low.X() || at.Y() < _Low.Y() || at.X() > _High.X() || at.Y() > _High.Y()) return false;
  const auto& cell = _In[CellAt(at.Y(), _Low.Y(), _High.Y()) * Cells + CellAt(at.X(), _Low.X(), _High.X())];
  return std::ranges::any_of(cell, [&](int i) {
    const auto& [a, b, c] = _Triangles[i];
    return TurnOf(a, b, at) >= 0 && TurnOf(b, c, at) >= 0 && TurnOf(c, a, at) >= 0;
  });
}

std::array<int, 3> Shade::SidesOf(const TopoDS_Edge& line) const {
  const double aside = 2 * Sag * _Size;
  std::array<int, 3> places{};
  for (const double fraction : {0.03, 0.15, 0.27, 0.38, 0.5, 0.62, 0.73, 0.85, 0.97}) {
    const double parameter = ParameterAt(line, fraction);
    // The step shrinks with the sine of the angle between line and normal: along the normal both
    // probes fall on one place.
    const gp_Vec across = gp_Vec(TangentAt(line, parameter)).Crossed(gp_Vec(_Frame.Direction())) * aside;
    const gp_Pnt place = BRepAdaptor_Curve(line).Value(parameter);
    ++places[Covers(place.Translated(across)) + Covers(place.Translated(-across))];
  }
  return places;
}

bool Shade::Hides(const TopoDS_Edge& line) const {
  const auto [none, one, both] = SidesOf(line);
  // All nine places must be covered on both sides.
  return none + one == 0;
}

bool Shade::EndsAt(const TopoDS_Edge& line) const {
  const auto [none, one, both] = SidesOf(line);
  return none + both == 0;
}

}  // namespace kernel
