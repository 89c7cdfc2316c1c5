#pragma once
// Recognises the chamfers of a plain solid.

#include "FaceGraph.h"

inline namespace kernel {

// A chamfer: a flat or conical strip that stands where two supports met in an edge, with sharp borders on both.
struct Bevel {
  std::vector<TopoDS_Face> faces;  // more than one where the edge ran on smoothly
  std::vector<TopoDS_Face> supports[2];
  std::vector<TopoDS_Edge> tracks[2];  // borders on the supports
  std::vector<TopoDS_Edge> ends;       // the other borders
  double lengths[2]{};                 // from the lost edge to the strip, on each support
  double angles[2]{};                  // between the strip and each support, in radians
  bool convex = false;                 // breaks an outer edge; otherwise it fills an inner corner
};

struct Chamfers {
  std::vector<Bevel> chamfers;
  struct Corner {
    TopoDS_Face face;
    std::vector<int> chamfers;
  };
  std::vector<Corner> corners;
};

Chamfers RecogniseChamfers(const FaceGraph& graph);

// How a face runs as a strip between others, however little it leaves of them: for those that are known to be chamfers.
std::vector<Bevel> FindStripsOf(const FaceGraph& graph, const TopoDS_Face& face);

// Also even strips along edges that are none of these, as they take more of a side than they leave, or lie beside
// others: who bevelled the edges takes them for chamfers, too. Sides of polygons are not among them.
std::vector<Bevel> FindLikelyChamfers(const FaceGraph& graph);

}  // namespace kernel
