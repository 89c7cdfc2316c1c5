#pragma once
// What callers ask of a shape without changing it: what its faces and edges are made of, how they meet, where points
// lie, how large everything is. Normals point out of the material of a solid. Questions without an answer (no point, no
// such edge) raise `KernelFailure`.

#include <Bnd_OBB.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <gp_Ax3.hxx>
#include <gp_Mat.hxx>
#include <gp_Pnt2d.hxx>
#include <numbers>

#include "ResultKernel.h"

inline namespace kernel {

constexpr double LengthTolerance = 1e-3;
constexpr double SmoothAngle = std::numbers::pi / 360;  // faces that bend less at their edge are smooth there

// ---- Geometry

enum class SurfaceKind { Plane, Cylinder, Cone, Sphere, Torus, Free };

struct SurfaceForm {
  SurfaceKind kind = SurfaceKind::Free;
  gp_Ax3 frame;            // main direction: the normal of a plane, else the axis; a sphere has its centre as origin
  double radius = 0;       // of a cone at the frame's origin; of a torus that of the circle its tube runs along
  double minorRadius = 0;  // of the torus' tube
  double halfAngle = 0;    // of a cone; its radius grows along the axis when positive
};

// Sees through free-form surfaces that are one of the simple kinds within the tolerance, as other systems export them.
SurfaceForm FormOf(const TopoDS_Face& face, double tolerance = LengthTolerance);
bool SameSurface(const SurfaceForm& a, const SurfaceForm& b, double tolerance = LengthTolerance);
// Also true for two faces on one free-form surface.
bool OnSameSurface(const TopoDS_Face& a, const TopoDS_Face& b, double tolerance = LengthTolerance);

enum class CurveKind { Line, Circle, Ellipse, Free };

struct CurveForm {
  CurveKind kind = CurveKind::Free;
  gp_Ax2 frame;  // of a line: direction and a point; else the axis and the centre
  double radius = 0, minorRadius = 0;
};

CurveForm FormOf(const TopoDS_Edge& edge, double tolerance = LengthTolerance);

// Normal and bending of a face at surface parameters. Curvatures count along the outward normal: negative where the
// material bulges outwards.
struct SurfacePoint {
  gp_Pnt point;
  gp_Dir normal;
  gp_Dir direction[2];    // principal directions
  double curvature[2]{};  // along them
  double CurvatureAlong(const gp_Dir& tangent) const;
};
SurfacePoint EvaluateFace(const TopoDS_Face& face, const gp_Pnt2d& at);
gp_Dir OutwardNormal(const TopoDS_Face& face, const gp_Pnt2d& at);
gp_Dir OutwardNormal(const TopoDS_Face& face, const gp_Pnt& near);

gp_Pnt2d InnerParameter(const TopoDS_Face& face);  // strictly inside the face, never in a hole
gp_Pnt PointAt(const TopoDS_Face& face, const gp_Pnt2d& at);
// Where an edge runs on one of its faces; on a seam its orientation tells the side.
gp_Pnt2d ParameterOn(const TopoDS_Face& face, const TopoDS_Edge& edge, double parameter);
double ParameterAt(const TopoDS_Edge& edge, double fraction);  // 0 and 1 are the ends of its curve
gp_Pnt MiddlePoint(const TopoDS_Edge& edge);
gp_Dir TangentAt(const TopoDS_Edge& edge, double parameter);  // along the edge as it is oriented

// ---- Places

int LocateInFace(const TopoDS_Face& face, const gp_Pnt& point,
                 double tolerance = LengthTolerance);  // -1 in, 0 border, 1 out
int LocateInFace(const TopoDS_Face& face, const gp_Pnt2d& at, double tolerance = LengthTolerance);
int LocateInSolid(const TopoDS_Shape& solid, const gp_Pnt& point, double tolerance = LengthTolerance);

struct Nearest {
  double distance = 0;
  gp_Pnt onFirst, onSecond;
};
Nearest NearestPoints(const TopoDS_Shape& first, const TopoDS_Shape& second);

struct EdgeFoot {
  double distance = 0, parameter = 0;
  gp_Pnt point;
};
EdgeFoot ProjectOnEdge(const TopoDS_Edge& edge, const gp_Pnt& point);  // never beyond the ends

struct SurfaceFoot {
  double distance = 0;
  gp_Pnt2d parameter;
  gp_Pnt point;
};
SurfaceFoot ProjectOnSurface(const TopoDS_Face& face, const gp_Pnt& point);  // the face's borders do not matter

// ---- Measures

struct Measure {
  double amount = 0;  // mm, mm2 or mm3
  gp_Pnt centre;
  gp_Mat inertia;  // about the centre, for density 1
};
Measure MeasureLength(const TopoDS_Shape& shape);
Measure MeasureArea(const TopoDS_Shape& shape);
Measure MeasureVolume(const TopoDS_Shape& shape);
Bnd_Box BoxOf(const TopoDS_Shape& shape);  // tight
Bnd_OBB OrientedBoxOf(const TopoDS_Shape& shape);

// ---- How faces meet

// Faces and edges of a shape with their neighbours, gathered once in linear time; indices count from 0.
class FaceGraph {
 public:
  // An edge between two faces. Its vertices are numbered along its curve; both are one on a closed edge. On a free
  // border `second` is -1, on the seam of a closed face both are the same. Degenerate edges are left out. Where more
  // than two faces meet, `crowded` is set and the first two are named.
  struct Link {
    TopoDS_Edge edge;  // as it runs around the first face
    int first = -1, second = -1;
    int start = -1, end = -1;  // numbers of its vertices
    bool crowded = false;
  };

  explicit FaceGraph(const TopoDS_Shape& shape);

  int NbFaces() const { return static_cast<int>(_Around.size()); }
  const TopoDS_Face& Face(int face) const;
  int FindFace(const TopoDS_Shape& face) const { return _Faces.FindIndex(face) - 1; }  // -1 when it is not there
  int FindLink(const TopoDS_Shape& edge) const { return _Edges.FindIndex(edge) - 1; }
  const std::vector<Link>& Links() const { return _Links; }
  const std::vector<int>& LinksOf(int face) const { return _Around[face]; }
  int Across(int link, int face) const;          // the face on the other side, -1 on a free border
  TopoDS_Edge EdgeOn(int link, int face) const;  // as it runs around that face, with the material on its left
  std::vector<int> LinksAt(const TopoDS_Vertex& vertex) const;
  const gp_Pnt& PointOf(int vertex) const { return _Points[vertex]; }  // by its number

 private:
  TopTools_IndexedMapOfShape _Faces, _Edges, _Vertices;
  std::vector<gp_Pnt> _Points;  // of the vertices
  std::vector<Link> _Links;
  std::vector<std::vector<int>> _Around, _AtVertex;
};

// The turn of the outward normal from one face to the other at a parameter of their common edge, in radians: positive
// on a convex edge, negative on a concave one. The material fills pi minus this angle.
double BendAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second, double parameter);
double BendAt(const FaceGraph& graph, int link, double fraction = 0.5);  // 0 and 1 are the edge's ends

enum class EdgeKind { Smooth, Convex, Concave, Mixed };  // over the whole edge; mixed: convex here, concave there
EdgeKind KindOfEdge(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second,
                    double smoothAngle = SmoothAngle);
EdgeKind KindOfEdge(const FaceGraph& graph, int link, double smoothAngle = SmoothAngle);

// 0 when the faces only meet, 1 when they are tangent, 2 when their curvature runs on too.
int ContinuityAt(const TopoDS_Edge& edge, const TopoDS_Face& first, const TopoDS_Face& second,
                 double smoothAngle = SmoothAngle);

// Faces that hang together without crossing one of the edges.
std::vector<std::vector<int>> PiecesOf(const FaceGraph& graph, const TopTools_MapOfShape& edges = {});
// Faces reached from the given ones across smooth edges; the given ones come first.
std::vector<TopoDS_Face> SmoothFaces(const FaceGraph& graph, const std::vector<TopoDS_Face>& from);
// Sharp edges that run on from the given one without a bend: what a fillet of it takes along. In running order.
std::vector<TopoDS_Edge> SmoothChain(const FaceGraph& graph, const TopoDS_Edge& from);
// Neighbours that continue a face on its own surface, itself first: both halves of a hole.
std::vector<TopoDS_Face> ContinuedFace(const FaceGraph& graph, const TopoDS_Face& face);

std::vector<TopoDS_Edge> FreeEdges(const TopoDS_Shape& shape);  // those that bound one face only
std::vector<TopoDS_Shape> Lumps(const TopoDS_Shape& shape);     // its solids, or else its shells, faces, wires or edges

}  // namespace kernel
