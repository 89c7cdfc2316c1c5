#pragma once
// What callers ask of a shape without changing it: how its faces and edges run, where points lie, how large everything
// is. Normals point out of the material of a solid. Questions without an answer (no point, no such edge) raise
// `KernelFailure`. What faces are made of: SurfaceFormKernel.h; how they meet: FaceGraph.h.

#include <Bnd_OBB.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Mat.hxx>
#include <gp_Pnt2d.hxx>

#include "ResultKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// ---- Faces and edges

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
Bnd_Box BoxOf(const TopoDS_Shape& shape);      // tight
Bnd_Box WideBoxOf(const TopoDS_Shape& shape);  // told sooner, and never too small
Bnd_OBB OrientedBoxOf(const TopoDS_Shape& shape);

}  // namespace kernel
