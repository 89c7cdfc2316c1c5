#pragma once
// The borders of a face, seen in its surface parameters.

#include <Bnd_Box.hxx>
#include <Bnd_Box2d.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pnt2d.hxx>
#include <vector>

#include "CollisionKernel.h"

inline namespace kernel {

// One closed border. Curves are followed in steps, which is enough to tell on which side a distant point lies.
class Border {
 public:
  Border(const TopoDS_Face& face, const TopoDS_Wire& wire);

  // How often it runs around the point, counted with the material on its left.
  int TurnsAround(const gp_Pnt2d& point) const;
  double Area() const;  // negative for a hole
  const Bnd_Box2d& Box() const { return _Box; }
  const gp_Pnt2d& Start() const { return _Pieces.front().line.front(); }

  struct Piece {
    TopoDS_Edge edge;
    std::vector<gp_Pnt2d> line;
    double cut = 0;  // how far the curve may run beside the line, as the steps cut corners
    Bnd_Box2d box = {};
  };
  const std::vector<Piece>& Pieces() const { return _Pieces; }

 private:
  std::vector<Piece> _Pieces;
  Bnd_Box2d _Box;
};

std::vector<Border> BordersOf(const TopoDS_Face& face);

// Whether borders of a face cross or touch each other, or have changed sides: a hole outside, an outline turned inside
// out. `changed` tells which edges may be at fault and `region` where; the others are right among themselves.
bool BordersCross(const TopoDS_Face& face, const std::vector<TopoDS_Edge>& changed, const Bnd_Box& region,
                  const RoughBoxes& boxes = {});

// Where two borders of a face cross that have no corner in common.
struct BorderCrossing {
  TopoDS_Edge edges[2];
  double at[2];  // on their curves
};
std::vector<BorderCrossing> BorderCrossingsOf(const TopoDS_Face& face);

// Whether one border of a flat face runs right through another one, as where a corner gets over a notch. The kernel's
// own check does not see it beside arcs.
bool BordersCutOthers(const TopoDS_Face& flat);

}  // namespace kernel
