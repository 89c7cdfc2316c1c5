/*
 * Finds the surface that a free border edge can slide on, by trying several and keeping the best.
 * The candidates are what stands upright on the edge, a plane through it, and for each free edge
 * next to it a plane through both and what stands upright on that one. A candidate has to contain
 * the edge and cross its face clearly at five samples. The one that does the same for most
 * neighbours wins.
 */
#include "WallKernel.h"

#include <BRepLib_FindSurface.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <algorithm>

#include "SheetKernel.h"

namespace {

constexpr double ON_WALL = 1e-6;
// This is the cosine of about 26 degrees. The absolute value is compared, so it does not matter
// which way the normals point.
constexpr double ALONG = 0.9;  // of a wall's normal and that of its face: the two hardly cross

struct BorderEdge {
  TopoDS_Edge edge;
  TopoDS_Face face;
  gp_Dir NormalAt(double fraction) const {
    return OutwardNormal(face, ParameterOn(face, edge, ParameterAt(edge, fraction)));
  }
  gp_Pnt PointAt(double fraction) const {
    double first = 0, last = 0;
    // The fraction runs evenly in the parameter of the curve and not in its length.
    return BRep_Tool::Curve(edge, first, last)->Value(first + fraction * (last - first));
  }
};

// The ends themselves are left out, as a face may have no normal at a corner, such as the tip of a
// cone.
constexpr double FRACTIONS[] = {0.02, 0.25, 0.5, 0.75, 0.98};

bool LiesOn(const BorderEdge& border, const Sheet& wall) {
  return std::all_of(std::begin(FRACTIONS), std::end(FRACTIONS), [&](double fraction) {
    return std::abs(wall.FootOf(border.PointAt(fraction), {}).distance) < ON_WALL;
  });
}

bool CutsOff(const Sheet& wall, const BorderEdge& border) {
  return std::all_of(std::begin(FRACTIONS), std::end(FRACTIONS), [&](double fraction) {
    return std::abs(wall.FootOf(border.PointAt(fraction), {}).normal.Dot(border.NormalAt(fraction))) < ALONG;
  });
}

void AddPlane(const TopoDS_Shape& through, std::vector<Sheet>& walls) {
  // The last argument asks for planes only; other surfaces are not considered here.
  const BRepLib_FindSurface found(through, ON_WALL, true);
  if (!found.Found()) return;
  // The surface found is given relative to its location, which has to be applied to bring it into
  // the space of the edges.
  walls.emplace_back(Handle(Geom_Surface)::DownCast(found.Surface()->Transformed(found.Location().Transformation())));
}

// What stands upright on the face along its edge.
void AddUpright(const BorderEdge& border, std::vector<Sheet>& walls) {
  const CurveForm form = FormOf(border.edge);
  const gp_Dir up = border.NormalAt(0.5);
  if (form.kind == CurveKind::Line) {
    // The plane holds both the line and the normal of the face. For a line along x on a face that
    // looks up along z, its own normal is -y.
    walls.emplace_back(new Geom_Plane(border.PointAt(0.5), form.frame.Direction().Crossed(up)));
  } else if (form.kind == CurveKind::Circle && form.frame.Direction().IsParallel(up, 1e-9)) {
    // The rim of a round hole in a flat face is such a circle, and the cylinder of the hole stands
    // upright on it.
    walls.emplace_back(new Geom_CylindricalSurface(gp_Ax3(form.frame), form.radius));
  } else {
    double first = 0, last = 0;
    // The direction is the face's normal at the middle of the edge; on a curved face the wall is
    // exactly upright only there.
    walls.emplace_back(new Geom_SurfaceOfLinearExtrusion(BRep_Tool::Curve(border.edge, first, last), up));
  }
}

}  // namespace

Handle(Geom_Surface) WallOn(const FaceGraph& graph, int link) {
  const auto borderAt = [&](int at) { return BorderEdge{graph.Links()[at].edge, graph.Face(graph.Links()[at].first)}; };
  const BorderEdge border = borderAt(link);
  // Edges that share an end with this one and are free as well, which a link without a second face
  // tells.
  std::vector<BorderEdge> next;
  for (const TopoDS_Vertex& end : {TopExp::FirstVertex(border.edge), TopExp::LastVertex(border.edge)})
    for (int other : graph.LinksAt(end))
      if (other != link && graph.Links()[other].second < 0) next.push_back(borderAt(other));

  std::vector<Sheet> walls;
  AddUpright(border, walls);
  AddPlane(border.edge, walls);
  for (const BorderEdge& each : next) {
    TopoDS_Compound both;
    BRep_Builder().MakeCompound(both);
    BRep_Builder().Add(both, border.edge);
    BRep_Builder().Add(both, each.edge);
    AddPlane(both, walls);
    AddUpright(each, walls);
  }
  const Sheet* best = nullptr;
  // Starting at -1 lets a wall win that suits no neighbour. On a tie the earlier candidate stays,
  // so the upright on the edge itself comes first.
  long most = -1;
  for (const Sheet& wall : walls) {
    if (!LiesOn(border, wall) || !CutsOff(wall, border)) continue;
    const long along = std::count_if(next.begin(), next.end(),
                                     [&](const BorderEdge& each) { return LiesOn(each, wall) && CutsOff(wall, each); });
    if (along > most) most = along, best = &wall;
  }
  if (!best) throw KernelFailure("A free border cannot follow the change.", {border.edge});
  return best->Surface();
}
