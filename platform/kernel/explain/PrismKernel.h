#pragma once
#include "FlatRegionKernel.h"
#include "ShapeQueriesKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

constexpr double ExactVolume = 1e-6;  // part of a volume that does not count
// The same for a thin piece, whose sides lie a hair beside where they should.
double NoVolumeOf(const TopoDS_Shape& piece);

// A flat face swept along a direction across it.
struct Prism {
  TopoDS_Face profile;
  gp_Dir direction;
  double depth = 0;

  TopoDS_Shape Solid() const;  // shares nothing with what the profile was taken from
  double Volume() const { return MeasureArea(profile).amount * depth; }
  double Start() const;  // where the profile lies along the direction
  // On which part of its surface a point lies.
  enum Place { Apart, Wall, Begin, End };
  Place Locate(const gp_Pnt& point) const;
  bool Holds(const gp_Pnt& point) const;  // in it or on its surface
  const FlatRegion& Region() const;       // of its profile, prepared by the first question

  mutable std::shared_ptr<const FlatRegion> region = {};  // copies share it
};

// With the faces of a body that lie on its surface.
Extrusion ExtrusionOf(const Prism& prism, bool adds, const FaceGraph& graph);
// The same for small prisms, which lie on faces without reaching their middles, or only beside them.
Extrusion SmallExtrusionOf(const Prism& prism, bool adds, const FaceGraph& graph);

std::pair<double, double> ReachAlong(const TopoDS_Shape& solid, const gp_Dir& direction);  // heights from the origin
// Pieces stay apart, seams stay, and so does what is given. Of several shapes, which may cross, all count together.
TopoDS_Shape Minus(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others);
TopoDS_Shape Overlap(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others);
inline TopoDS_Shape Minus(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  return Minus(a, std::vector{b});
}
inline TopoDS_Shape Overlap(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  return Overlap(a, std::vector{b});
}

// What one has and the other has not, and the other way round, for the price of one of them.
std::pair<TopoDS_Shape, TopoDS_Shape> BothDifferences(const TopoDS_Shape& one, const TopoDS_Shape& other);

// Edges that wind around a solid, as those of threads do, take the kernel far longer than it counts, whatever they are
// combined with: to be asked before what can be done without.
void SpendForLongEdges(const TopoDS_Shape& solid);

}  // namespace kernel
