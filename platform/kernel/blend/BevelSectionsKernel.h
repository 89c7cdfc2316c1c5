#pragma once
// Where a bevel along a chain of edges meets the faces beside it.

#include <gp_GTrsf.hxx>

#include "BlendKernel.h"
#include "FaceGraph.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

// How far from the edge a bevel meets the faces on the left and on the right of it.
struct Widths {
  double left, right;

  double On(int side) const { return side == 0 ? left : right; }
  double Most() const { return std::max(left, right); }
  double Least() const { return std::min(left, right); }
  bool IsSame(const Widths& other) const {
    return std::abs(left - other.left) < LengthTolerance && std::abs(right - other.right) < LengthTolerance;
  }
};

// The face of a link on which the ribbon's length is measured.
int MeasuredFace(const FaceGraph& graph, const ChamferRibbon& ribbon, int link);
// Nothing where the ribbon tells an angle, and that of the edge changes along it or is too small for one.
std::optional<Widths> WidthsBeside(const FaceGraph& graph, const ChamferRibbon& ribbon, const TopoDS_Edge& edge);
// The same where all edges of the chain agree.
std::optional<Widths> WidthsAlong(const FaceGraph& graph, const ChamferRibbon& ribbon,
                                  const std::vector<TopoDS_Edge>& chain);

// A triangle across the edge: one side is the bevel, a little longer than between its sides, and the last corner lies
// beyond the edge.
using Section = std::array<gp_Pnt, 3>;

// A piece of the chain that has one surface on each side all along. Runs from 0 to 1. `from` and `to` are shares of its
// edge; where that is endless, they may lie beyond it.
class Stretch {
 public:
  using Sides = std::array<TopoDS_Face, 2>;  // left and right of the chain

  Stretch(const TopoDS_Edge& edge, const Sides& sides, const Widths& widths, double from = 0, double to = 1);

  const TopoDS_Edge& Edge() const { return _Edge; }
  const Sides& Beside() const { return _Sides; }
  double Size() const { return MeasureLength(_Edge).amount * (_To - _From); }
  // Whether it can be asked for what lies before 0 and after 1.
  bool IsEndless() const { return _Curve.GetType() <= GeomAbs_Ellipse; }

  gp_Pnt PointAt(double at) const { return _Curve.Value(Parameter(at)); }
  gp_Vec Along(double at) const { return TangentAt(_Edge, Parameter(at)); }
  // Where the bevel meets a side: its width from the edge, square to it.
  gp_Pnt RailAt(int side, double at) const;
  Section SectionAt(double at) const;

  // Whether the edge is bent so tightly that the bevel has no border on one of its sides.
  bool IsPinched() const;
  // The axis of an arc around which the section turns as it is.
  std::optional<gp_Ax1> Axis() const;
  // The axis of an arc that is bent tighter than the bevel is wide, so that this reaches beyond it, or almost there.
  std::optional<gp_Ax1> AxisWithin() const;

 private:
  double ShareAt(double at) const;  // of the edge's curve
  double Parameter(double at) const { return ParameterAt(_Edge, ShareAt(at)); }

  TopoDS_Edge _Edge;
  BRepAdaptor_Curve _Curve;
  Sides _Sides;
  Widths _Widths;
  double _From, _To;
  std::vector<Sheet> _Sheets;
  std::vector<bool> _IsTurned;  // whether the surface's own normal points into the material
};

Stretch::Sides SidesOf(const FaceGraph& graph, const TopoDS_Edge& edge);

// The chain in stretches. Around a corner the bevel can still meet the side that the edge has left behind, or already
// the next one.
std::vector<Stretch> StretchesOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, const Widths& widths);

bool EndsAtItsStart(const std::vector<TopoDS_Edge>& chain);
bool IsRing(const std::vector<TopoDS_Edge>& chain);  // the same without a bend

// A flat side that leans a little, while all that lies across its edges runs along one direction. Pushed along that, it
// is square to them: there corners are true arcs, and a bevel can end in its tip.
struct Slope {
  std::vector<Stretch> upright;  // of the chain, on the side as it is then
  gp_GTrsf lean;                 // from there to where it is
};

// Nothing where the chain has no such side, or this leans so much that a bevel would get another width.
std::optional<Slope> SlopeUnder(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain, const Widths& widths);

}  // namespace kernel
