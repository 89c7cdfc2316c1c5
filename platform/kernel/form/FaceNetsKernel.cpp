/*
 * Tells whether a face runs through itself or through another one. Each face is covered with a net
 * of points on its surface, whose meshes are compared in pairs where their boxes overlap. Where an
 * edge of one mesh pierces a triangle of the other, the two places are moved along the true
 * surfaces until they meet, and only a meeting inside both faces counts. The meshes point to their
 * nets, which must live as long as the search does.
 */
#include "FaceNetsKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <Bnd_Box.hxx>
#include <Eigen/Dense>
#include <TColStd_Array1OfReal.hxx>

#include "EditEffort.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// The parameters at which the lines of a net run, some to each span.
std::vector<double> LinesOf(const BRepAdaptor_Surface& surface, bool alongU) {
  constexpr int All = 80, FewestToSpan = 2, MostToSpan = 20;
  const int spans = alongU ? surface.NbUIntervals(GeomAbs_CN) : surface.NbVIntervals(GeomAbs_CN);
  TColStd_Array1OfReal knots(1, spans + 1);
  alongU ? surface.UIntervals(knots, GeomAbs_CN) : surface.VIntervals(knots, GeomAbs_CN);
  const bool isStraight =
      surface.GetType() == GeomAbs_BSplineSurface && (alongU ? surface.UDegree() : surface.VDegree()) == 1;
  // One span gets 20 parts and thus 21 lines, four spans get 81 lines in all. With 100 spans the
  // division gives 0, which is raised to 2, so there are 201. Spans of degree 1 make do with 2
  // parts.
  const int toSpan = std::clamp(All / spans, FewestToSpan, isStraight ? FewestToSpan : MostToSpan);
  std::vector<double> lines{knots.First()};
  for (int i = 1; i <= spans; i++)
    for (int part = 1; part <= toSpan; part++) lines.push_back(knots(i) + (knots(i + 1) - knots(i)) * part / toSpan);
  return lines;
}

// The points lie row by row, with v running fastest, as Mesh::Corner counts on. The surface is
// declared ahead of the lines because these are read from it, and members are set up in the order
// of their declaration.
struct Net {
  explicit Net(const TopoDS_Face& face)
      : face(face), surface(face), us(LinesOf(surface, true)), vs(LinesOf(surface, false)) {
    for (const double u : us)
      for (const double v : vs) points.push_back(surface.Value(u, v));
  }
  const TopoDS_Face face;
  const BRepAdaptor_Surface surface;
  const std::vector<double> us, vs;
  std::vector<gp_Pnt> points;
};

// One cell of a net, between two neighbouring lines each way. Its extent along x, low to high, is
// kept apart from the box for the sorting and the early stop in Cross.
struct Mesh {
  Mesh(const Net& net, int u, int v) : net(&net), u(u), v(v) {
    for (const int corner : {0, 1, 2, 3}) box.Add(Corner(corner));
    low = box.CornerMin().X(), high = box.CornerMax().X();
  }
  // 0 to 3: the second bit is along u.
  const gp_Pnt& Corner(int i) const { return net->points[(u + i / 2) * net->vs.size() + v + i % 2]; }
  gp_XY ParameterAt(int corner) const { return {net->us[u + corner / 2], net->vs[v + corner % 2]}; }
  const Net* net;
  int u, v;
  Bnd_Box box;
  double low, high;
};

// Neighbours do, also where the surface closes or ends in a point.
bool Touch(const Mesh& one, const Mesh& other) {
  constexpr double Near = 1e-5;
  // Runs through all 4 times 4 pairs of corners. They are compared in space, not by their numbers
  // in the net, which are far apart on the two sides of a seam.
  for (int i = 0; i < 16; i++)
    if (one.Corner(i / 4).Distance(other.Corner(i % 4)) < Near) return true;
  return false;
}

// Where the edge runs through the triangle: the share of the edge, then of the triangle's sides.
std::optional<gp_XYZ> Piercing(const gp_Pnt& from, const gp_Pnt& to, const std::array<gp_Pnt, 3>& triangle) {
  constexpr double Flat = 1e-12;
  const gp_Vec way(from, to), one(triangle[0], triangle[1]), other(triangle[0], triangle[2]), start(triangle[0], from);
  const gp_Vec across = way.Crossed(other), along = start.Crossed(one);
  // Zero where the edge runs along the plane of the triangle, or where a side has no length. It is
  // compared with the product of the three lengths, so the bound does not depend on size.
  const double size = one * across;
  if (std::abs(size) <= Flat * way.Magnitude() * one.Magnitude() * other.Magnitude()) return {};
  // For the triangle (0,0,0), (1,0,0), (0,1,0) and an edge from (0.25,0.25,1) to (0.25,0.25,-1),
  // size is 2 and the shares are 0.5, 0.25 and 0.25.
  const gp_XYZ shares(other * along / size, start * across / size, way * along / size);
  const bool isInside =
      shares.X() >= 0 && shares.X() <= 1 && shares.Y() >= 0 && shares.Z() >= 0 && shares.Y() + shares.Z() <= 1;
  return isInside ? std::optional(shares) : std::nullopt;
}

struct Place {
  const Net* net;
  gp_XY at;
  gp_XY Range() const { return {net->us.back() - net->us.front(), net->vs.back() - net->vs.front()}; }
  // Stops at the ends of the net, so the surface is not evaluated beyond the range of the face.
  void Move(const gp_XY& way) {
    at = {std::clamp(at.X() + way.X(), net->us.front(), net->us.back()),
          std::clamp(at.Y() + way.Y(), net->vs.front(), net->vs.back())};
  }
  bool IsInside() const {
    constexpr double Border = 1e-3;  // faces that touch smoothly cannot be told apart beside it
    return LocateInFace(net->face, gp_Pnt2d(at), Border) < 0;
  }
};

// Nets lie a little beside their surfaces. Whether two places near these are one point, inside of the faces.
bool Meet(std::array<Place, 2> places) {
  constexpr int MostSteps = 20;
  constexpr double Exactly = 1e-9, Same = 1e-4;  // of the whole range
  for (int step = 0; step < MostSteps; step++) {
    gp_Pnt points[2];
    Eigen::Matrix<double, 3, 4> slopes;
    for (const int i : {0, 1}) {
      gp_Vec u, v;
      places[i].net->surface.D1(places[i].at.X(), places[i].at.Y(), points[i], u, v);
      // The slopes are those for a step through the whole range, which puts u and v on one scale.
      // The second surface counts negatively, so that the steps of both together close the gap.
      const gp_XY range = places[i].Range() * (i ? -1 : 1);
      u *= range.X(), v *= range.Y();
      slopes.col(2 * i) << u.X(), u.Y(), u.Z();
      slopes.col(2 * i + 1) << v.X(), v.Y(), v.Z();
    }
    const gp_Vec gap(points[0], points[1]);
    if (gap.Magnitude() < Exactly) {
      // On a single net both places can slide into the same point, where there is no gap but no
      // crossing either.
      const gp_XY apart = places[0].at - places[1].at, range = places[0].Range();
      const bool areOne = places[0].net == places[1].net && std::abs(apart.X()) < Same * range.X() &&
                          std::abs(apart.Y()) < Same * range.Y();
      return !areOne && places[0].IsInside() && places[1].IsInside();
    }
    // Three equations for four unknowns: the smallest step is taken, which keeps the places near
    // where the nets crossed. It also exists where the surfaces are parallel.
    const Eigen::Vector4d way =
        slopes.completeOrthogonalDecomposition().solve(Eigen::Vector3d(gap.X(), gap.Y(), gap.Z()));
    for (const int i : {0, 1}) places[i].Move(gp_XY(way[2 * i], way[2 * i + 1]).Multiplied(places[i].Range()));
  }
  // Places that have not met by now are no crossing.
  return false;
}

// Whether an edge of the first runs through the second.
bool Pierces(const Mesh& one, const Mesh& other) {
  // The four sides and the diagonal from 1 to 2, each against the two triangles on either side of
  // that diagonal in the other mesh. Edges of the other mesh are not tried, so Cross asks in both
  // orders.
  for (const auto& [from, to] : {std::pair(0, 1), {0, 2}, {1, 3}, {2, 3}, {1, 2}})
    for (const int third : {0, 3}) {
      const auto shares =
          Piercing(one.Corner(from), one.Corner(to), {other.Corner(third), other.Corner(1), other.Corner(2)});
      if (!shares) continue;
      const gp_XY first = one.ParameterAt(from), origin = other.ParameterAt(third);
      // The shares found in space are applied to the parameters, which is exact only for flat,
      // even meshes; Meet starts from there and corrects it.
      const Place places[] = {{one.net, first + (one.ParameterAt(to) - first) * shares->X()},
                              {other.net, origin + (other.ParameterAt(1) - origin) * shares->Y() +
                                              (other.ParameterAt(2) - origin) * shares->Z()}};
      if (Meet({places[0], places[1]})) return true;
    }
  return false;
}

// One net with itself, or two with each other.
bool Cross(const std::vector<const Net*>& nets) {
  constexpr double ForEach = 1e-6;  // of work
  std::vector<Mesh> meshes;
  for (const Net* net : nets)
    for (int u = 0; u + 1 < int(net->us.size()); u++)
      for (int v = 0; v + 1 < int(net->vs.size()); v++) meshes.emplace_back(*net, u, v);
  EditEffort::Spend(ForEach * double(meshes.size()));
  std::ranges::sort(meshes, {}, &Mesh::low);
  // Two nets are compared with each other only, not each with itself. Within one net, meshes that
  // share a corner are left out, as they would meet there without a crossing.
  const auto mayCross = [&](const Mesh& one, const Mesh& other) {
    return !one.box.IsOut(other.box) && (nets.size() > 1 ? one.net != other.net : !Touch(one, other));
  };
  for (auto one = meshes.begin(); one != meshes.end(); ++one)
    for (auto other = one + 1; other != meshes.end() && other->low <= one->high; ++other)
      if (mayCross(*one, *other) && (Pierces(*one, *other) || Pierces(*other, *one))) return true;
  return false;
}

}  // namespace

bool RunsThroughItself(const TopoDS_Face& face) {
  const Net net(face);
  return Cross({&net});
}

bool RunThroughEachOther(const TopoDS_Face& one, const TopoDS_Face& other) {
  const Net first(one), second(other);
  return Cross({&first, &second});
}

}  // namespace kernel
