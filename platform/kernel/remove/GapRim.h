#pragma once
// What lies around a gap: the faces beside removed ones, in the order in which they follow each other along it.

#include <Bnd_Box.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pnt.hxx>

#include "FaceNet.h"
#include "KernelBasics.h"

inline namespace kernel {

class GapRim {
 public:
  static constexpr int NONE = -1;

  struct Half {  // an edge as it runs around a face, seen from outside
    TopoDS_Edge edge;
    int loop = 0, next = 0;
    bool gone = false;  // it bounds the gap
  };
  struct Loop {
    int face = 0;
    TopoDS_Wire wire;
    int first = 0, count = 0;  // its halves
  };
  struct Stretch {  // where one face runs along the gap
    int face = 0;
    int arrive = NONE, leave = NONE;  // the halves before and after; none when the whole loop is gone
    std::vector<int> run = {};        // the halves that go
  };
  using Cycle = std::vector<Stretch>;  // once around

  GapRim(const FaceNet& net, const std::vector<int>& removed);

  // Empty when the rim cannot be followed: free or closed edges, poles.
  const std::vector<Cycle>& Cycles() const { return _Cycles; }
  const std::vector<Half>& Halves() const { return _Halves; }
  const std::vector<Loop>& Loops() const { return _Loops; }
  const std::set<int>& Removed() const { return _Removed; }
  const TopoDS_Face& Face(int face) const { return _Net.Face(face); }
  int Across(const TopoDS_Shape& edge, int face) const { return _Net.Across(edge, face); }

  const Handle(Geom_Surface) & SurfaceOf(int face) const;
  const std::vector<Handle(Geom_Curve)>& Crossings(int a, int b) const;
  const std::vector<double>& Crossings(const Handle(Geom_Curve) & curve, int face) const;  // parameters on the curve
  bool SameSurfaces(int a, int b) const;
  bool AreNeighbours(int a, int b) const;                // across an edge that stays or goes
  double Width() const;                                  // of the widest removed face, seen as a strip
  double Breadth() const;                                // the same for rounds across their edge, however short it is
  const std::vector<gp_Pnt>& SamplesOf(int face) const;  // points on its border that goes

 private:
  const Bnd_Box& Region() const;
  int LoopOf(int face, const TopoDS_Shape& edge);
  int AddLoop(int face, const TopoDS_Wire& wire);
  int FindHalf(int loop, const TopoDS_Shape& edge) const;
  bool IsBeyondTip(int face, const gp_Pnt& point) const;
  bool IsBeyondTip(int face, const Handle(Geom_Curve) & curve) const;
  int Before(int half) const;
  bool Read();
  bool Follow(int start, std::set<int>& seen);

  const FaceNet& _Net;
  std::set<int> _Removed;
  std::vector<Half> _Halves;
  std::vector<Loop> _Loops;
  std::vector<Cycle> _Cycles;
  mutable double _Width = -1;  // not measured yet
  mutable Bnd_Box _Region;
  mutable std::map<int, Handle(Geom_Surface)> _Surfaces;
  mutable std::map<std::pair<int, int>, std::vector<Handle(Geom_Curve)>> _Crossings;
  mutable std::map<std::pair<Handle(Geom_Curve), int>, std::vector<double>> _Piercings;
  mutable std::map<std::pair<int, int>, bool> _Same;
  mutable std::map<int, std::vector<gp_Pnt>> _Samples;
};

}  // namespace kernel
