#pragma once
#include <TopoDS_Wire.hxx>
#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// A border of a flat face, with smooth rounds all along, that isn't a circle: around the foot or the top of a neck, the
// mouth or the floor of a pocket. What they round can be swept around it, as a ring.
struct RoundedBorder {
  std::vector<int> rounds;  // faces of the graph, with the balls between them
  std::vector<int> balls;
  gp_Ax3 ground;       // the plane of the flat face
  TopoDS_Wire border;  // null where only a part of it is round
  // Square to that plane, they bound the ring: the border itself, or one in the rounds where these meet in balls, which
  // have no fourth side along it; around a foot or a floor, where the ring goes on in the walls, also one in the middle
  // of these. None where that of another border does for this one.
  std::vector<TopoDS_Wire> outlines;
};
// Walls that lean can lead away from balls at any height: they are left out unless asked for.
std::vector<RoundedBorder> FindRoundedBorders(const FaceGraph& graph, bool alsoLeaning = false);
// Where balls lie only between some of the rounds beside a flat face: a strip with these can be swept along them. Its
// outline is open and goes on straight at both ends; `ringed` balls need none.
std::vector<RoundedBorder> FindRoundedCorners(const FaceGraph& graph, const std::vector<bool>& ringed);

}  // namespace kernel
