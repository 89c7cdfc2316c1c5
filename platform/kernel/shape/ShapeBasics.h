#pragma once
// What most algorithms ask of shapes, in short: loops over their cells, places on them, and lists of them.

#include <Geom2d_Curve.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS_Shell.hxx>
#include <initializer_list>

#include "EachCell.h"
#include "KernelBasics.h"

inline namespace kernel {

gp_Pnt InnerPoint(const TopoDS_Face& face);  // the one at `InnerParameter`
gp_Pnt PointAt(const TopoDS_Edge& edge, double fraction);
double Along(const gp_Pnt& point, const gp_Dir& direction);  // how far it lies that way from the origin
double HeightOver(const gp_Ax1& axis, const gp_Pnt& point);  // and from the place of an axis, or of a plane
inline double HeightOver(const gp_Ax3& frame, const gp_Pnt& point) {
  return HeightOver(frame.Axis(), point);
}
bool AreOneAxis(const gp_Ax1& one, const gp_Ax1& other);  // whether both run along one line, in whichever direction

inline gp_Trsf ShiftBy(const gp_Vec& way) {
  gp_Trsf shift;
  shift.SetTranslation(way);
  return shift;
}

struct CurvePiece;
CurvePiece PieceOf(const TopoDS_Edge& edge);  // null when it has none, as at a pole

// How an edge runs on a face, in the parameters of its surface. Null where the face does not tell.
struct ImagePiece {
  Handle(Geom2d_Curve) curve;
  double first = 0, last = 0;
  gp_Pnt2d Middle() const { return curve->Value((first + last) / 2); }
};
ImagePiece ImageOn(const TopoDS_Face& face, const TopoDS_Edge& edge);

std::vector<TopoDS_Shape> CellListOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind);  // each once

template <class Shapes = std::initializer_list<TopoDS_Shape>>
TopTools_ListOfShape ListOf(const Shapes& shapes) {  // as the kernel's builders take them
  TopTools_ListOfShape list;
  for (const TopoDS_Shape& shape : shapes) list.Append(shape);
  return list;
}

template <class Faces>
TopoDS_Shell ShellOf(Faces&& faces) {
  TopoDS_Shell shell;
  BRep_Builder().MakeShell(shell);
  for (const TopoDS_Shape& face : faces) BRep_Builder().Add(shell, face);
  return shell;
}

}  // namespace kernel
