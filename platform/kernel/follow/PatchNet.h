#pragma once
#include <Eigen/Core>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <array>
#include <utility>
#include <vector>

#include "ChangeKernel.h"

inline namespace kernel {

// The parameter at which each row of poles pulls most.
std::vector<double> PlacesOfPoles(const Handle(Geom_BSplineSurface) & surface, bool inU);

// What the unknowns of a patch say about a place on it: the share of each in the point and in its derivatives.
struct Share {
  double value = 0, u = 0, v = 0;
};
using Shares = std::vector<std::pair<int, Share>>;

// The functions of an even cubic spline over 0 to 1: the first that counts at a place, and four values.
struct Cubic {
  int first;
  std::array<double, 4> values;
};
// A free-form face that bends as a coarse net says, whatever number of poles it has itself.
class PatchNet {
 public:
  PatchNet(FaceChanges& changes, int face, int spans);

  const Handle(Geom_BSplineSurface) & Old() const { return _Old; }
  int first = 0;  // of its unknowns among those of all patches

  Shares At(const gp_Pnt2d& place) const;
  double Reach() const { return _Reach; }    // a length of its size
  double Length() const { return _Length; }  // of its longest border
  Handle(Geom_BSplineSurface) Shaped(const Eigen::VectorXd& moves) const;

  int Spans() const { return _Spans; }
  int Net() const { return _Spans + 3; }  // rows of it
  int Unknowns() const { return Net() * Net(); }

 private:
  struct Pole {
    Cubic u, v;  // its place in the net
    double weight;
  };
  const Pole& At(int u, int v) const { return _Poles[(u - 1) * _Old->NbVPoles() + v - 1]; }

  int _Spans;
  Handle(Geom_BSplineSurface) _Old;
  TColStd_Array1OfReal _UKnots, _VKnots;
  std::vector<Pole> _Poles;
  double _Reach = 0, _Length = 0;
};

}  // namespace kernel
