#pragma once
// Recognises what a plain solid is made of: the fillets that were put on its edges, and in which order.

#include "FaceGraph.h"

inline namespace kernel {

// Where a ball rolled along an edge: a round face between two groups of supports, tangent to both.
struct Bone {
  std::vector<TopoDS_Face> faces;        // more than one where the strip is split lengthwise
  std::vector<TopoDS_Face> supports[2];  // the same side first all along a ribbon
  std::vector<TopoDS_Edge> tracks[2];    // borders on the supports
  std::vector<TopoDS_Edge> ends;         // the other borders
  std::vector<TopoDS_Face> chamfers;     // that run over its end and would have to go first
  bool convex = false;                   // rounds an outer edge; otherwise it fills an inner corner
  bool backOfRib = false;                // took the place of a third face, between flat sides
  double radius = 0;                     // the greatest, where it varies
  double leastRadius = 0;
  int ribbon = -1;
};

// Bones that continue each other: what one fillet left behind.
struct Ribbon {
  std::vector<int> bones;  // in running order
  bool convex = false;
  bool closed = false;
  double radius = 0;  // the greatest, where it varies
  // Of a varying radius, as (share of the length, radius) from `start` on; else empty.
  std::vector<std::pair<double, double>> radii;
  gp_Pnt start;
};

// A corner patch where bones of several ribbons meet.
struct Joint {
  TopoDS_Face face;
  std::vector<int> bones;
  std::vector<int> steps;  // in which each bone was built, from 1; the corner was made in the last one
};

struct Fillets {
  std::vector<Bone> bones;
  std::vector<Ribbon> ribbons;
  std::vector<Joint> joints;
  // Pairs of ribbons: the first runs over the second, so it was built later.
  std::vector<std::pair<int, int>> over;
  // Pairs of ribbons that end on each other in a sharp edge: they were built in one go.
  std::vector<std::pair<int, int>> mitred;
  // Half rounds between parallel supports, where a third face was rolled away: the back of a rib, the end of a slot.
  // They belong to no ribbon and cannot be taken off like a fillet.
  std::vector<Bone> fullRounds;
};

// Between the known radii of a ribbon it changes smoothly.
double RadiusBetween(const std::vector<std::pair<double, double>>& radii, double share);

Fillets RecogniseFillets(const FaceGraph& graph);
Fillets RecogniseFillets(const TopoDS_Shape& solid);

// Ribbons that meet in joints or mitres come off and go on again together.
struct FilletStep {
  std::vector<int> ribbons;
  std::vector<TopoDS_Face> faces;  // their bones and the joints between them
};

// What has to come off before the given faces can move freely: the fillets that rest on them, and those that run over
// these. In the order of removal; to build them again, walk backwards.
std::vector<FilletStep> FilletsOn(const Fillets& fillets, const std::vector<TopoDS_Face>& supports);

}  // namespace kernel
