#pragma once
// Which parts of a solid's faces are seen along a direction from either side.

#include "FaceGraph.h"
#include "GroupsKernel.h"

inline namespace kernel {

struct SeenPart {
  TopoDS_Face face, whole;  // the whole one is that of the solid
  bool isUp = false;        // it looks along the direction, otherwise against it
};
// All but the walls. What turns over is parted there; neighbours share their edges. Nothing where a face cannot be
// parted.
std::vector<SeenPart> PartsSeenAlong(const FaceGraph& graph, const gp_Dir& direction);

// How many there will be about, in a small part of the time, and how many ends of features they make at least.
struct SeenCount {
  std::size_t parts = 0, ends = 0;
};
SeenCount CountSeen(const FaceGraph& graph, const gp_Dir& direction);

// Which parts hang together as one end of a feature.
struct SeenEnds {
  Groups least;  // only free forms with those beside them
  Groups most;   // whatever can: fewer have to be built
};
SeenEnds EndsOf(const std::vector<SeenPart>& parts, const gp_Dir& direction);

}  // namespace kernel
