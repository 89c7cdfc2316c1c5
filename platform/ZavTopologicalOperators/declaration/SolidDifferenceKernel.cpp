#include "SolidDifferenceKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepTools.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Pln.hxx>
#include <utility>

#include "CombineToolsKernel.h"
#include "FaceGraph.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

double MeasuredDifference(const GProp_GProps& one, const GProp_GProps& other) {
  const double volume = one.Mass();
  const gp_Mat inertia = one.MatrixOfInertia(), change = inertia - other.MatrixOfInertia();
  double most = 0, scale = 0;
  for (int row = 1; row <= 3; ++row)
    for (int column = 1; column <= 3; ++column) {
      most = std::max(most, std::abs(change(row, column)));
      scale = std::max(scale, std::abs(inertia(row, column)));
    }
  const double size = std::sqrt(scale / volume);  // about the largest half
  constexpr double Coarser = 0.1;                 // long bodies measure less exactly
  return std::max({std::abs(volume - other.Mass()) / volume,
                   Coarser * one.CentreOfMass().Distance(other.CentreOfMass()) / size, Coarser * most / scale});
}

bool IsVisiblyOff(const TopoDS_Shape& solid, const TopoDS_Shape& rebuilt) {
  constexpr double Visible = 1e-4;
  const GProp_GProps wanted = EnclosedBy(solid), made = EnclosedBy(rebuilt);
  const double volume = wanted.Mass(), aside = wanted.CentreOfMass().Distance(made.CentreOfMass());
  return std::max(std::abs(made.Mass() - volume) / volume, aside / std::cbrt(volume)) > Visible;
}

namespace {

using Places = std::vector<gp_Pnt>;
Places CornersAndFacesOf(const TopoDS_Shape& shape) {
  const FaceGraph graph(shape);
  Places places = graph.Points();
  for (int face = 0; face < graph.NbFaces(); ++face)
    places.push_back(PointAt(graph.Face(face), InnerParameter(graph.Face(face))));
  return places;
}
Places PlacesAllOver(const TopoDS_Shape& shape) {
  constexpr int Steps = 4;  // each way on a face
  Places places = CornersAndFacesOf(shape);
  for (TopExp_Explorer edge(shape, TopAbs_EDGE); edge.More(); edge.Next())
    places.push_back(MiddlePoint(TopoDS::Edge(edge.Current())));
  for (const TopoDS_Face& face : FacesIn(shape)) {
    double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
    BRepTools::UVBounds(face, u1, u2, v1, v2);
    for (int i = 0; i < Steps * Steps; ++i) {
      const gp_Pnt2d at(u1 + (i % Steps + 0.5) / Steps * (u2 - u1), v1 + (i / Steps + 0.5) / Steps * (v2 - v1));
      if (LocateInFace(face, at) < 0) places.push_back(PointAt(face, at));
    }
  }
  return places;
}
// Whether one of the places lies away from the faces of a solid. Most are at one of its corners, or far from most
// planes. In the middle of tori the kernel's search for nearest points misses some.
bool IsAnyBeside(const Places& places, const TopoDS_Shape& solid, double beside) {
  struct Face {
    TopoDS_Face face;
    Bnd_Box box;
    std::optional<gp_Pln> plane;
  };
  std::vector<Face> faces;
  for (const TopoDS_Face& face : FacesIn(solid)) {
    faces.push_back({face, WideBoxOf(face), {}});
    faces.back().box.Enlarge(beside);
    if (const BRepAdaptor_Surface surface(face, false); surface.GetType() == GeomAbs_Plane)
      faces.back().plane = surface.Plane();
  }
  const Places corners = FaceGraph(solid).Points();
  return std::ranges::any_of(places, [&](const gp_Pnt& place) {
    if (std::ranges::any_of(corners, [&](const gp_Pnt& corner) { return corner.Distance(place) < beside; }))
      return false;
    const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(place);
    return std::ranges::none_of(faces, [&](const Face& face) {
      return !face.box.IsOut(place) && (!face.plane || face.plane->Distance(place) < beside) &&
             (LocateInFace(face.face, place, beside) <= 0 || NearestPoints(vertex, face.face).distance < beside);
    });
  });
}

}  // namespace

// Whether one has a corner or a face away from those of the other: a piece too much or too little, however small.
bool HasBorderBeside(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double Beside = 0.01;  // mm
  return IsAnyBeside(CornersAndFacesOf(one), other, Beside);
}
// Measures of round faces with free borders may be wrong by some ten thousandths: whether the skins coincide all over
// tells more.
bool Coincide(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  return !IsAnyBeside(PlacesAllOver(one), other, LengthTolerance) &&
         !IsAnyBeside(PlacesAllOver(other), one, LengthTolerance);
}

int NbSolidsIn(const TopoDS_Shape& shape) {
  int count = 0;
  for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) ++count;
  return count;
}

double DifferenceBetween(const TopoDS_Shape& solid, const TopoDS_Shape& rebuilt, double same) {
  const GProp_GProps wanted = EnclosedBy(solid), made = EnclosedBy(rebuilt);
  const double difference = MeasuredDifference(wanted, made);
  constexpr double Surely = 1e-9;
  constexpr double Doubtful = 5;  // times as much: inertia is measured less exactly than volume and area
  // Where the kernel left a wall between two features, they enclose as much as one solid.
  if (NbSolidsIn(rebuilt) > NbSolidsIn(solid) || HasTornCorner(rebuilt)) return std::max(difference, Doubtful * same);
  // Files keep the planes of one side this far apart, in mm: where walls are thin, that is much of the volume.
  constexpr double OnAverage = 4e-6;
  const double area = MeasureArea(solid).amount, uneven = OnAverage * area / wanted.Mass();
  constexpr double Measured = 5e-5;  // by which measures may be wrong
  if (difference <= Surely || difference > Measured) return difference;
  if (difference > Doubtful * std::max(same, uneven))
    return OrNone([&] { return Coincide(solid, rebuilt); }) ? std::min(difference, same) : difference;
  if (OrNone([&] { return HasBorderBeside(solid, rebuilt) || HasBorderBeside(rebuilt, solid); }))
    return Doubtful * same + difference;
  if (difference <= same) return difference;
  const double others =
      std::max(std::abs(made.Mass() / wanted.Mass() - 1), std::abs(MeasureArea(rebuilt).amount / area - 1));
  return others <= std::max(same, uneven) ? std::min(others, same) : difference;
}

}  // namespace kernel
