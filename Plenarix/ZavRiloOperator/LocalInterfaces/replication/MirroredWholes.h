#pragma once
#include <array>
#include <unordered_map>
#include <vector>

#include "ZavBody.h"

// Finds images of what users take for one cell: the faces around a hole, the arcs of a circle. Both sides of a mirror
// may be split in other places, and other things may be cut out of them: only the outline has to be the same.
class MirroredWholes {
 public:
  MirroredWholes(const ZavListPtrZavBody& bodies, double tolerance);
  // All cells of the whole that is the image of the one that a face or an edge belongs to. Nothing without one.
  ZavListPtrZavCell GetImages(const ZavCell* cell, const ZavMathTransformation& mirror) const;

 private:
  struct Whole {
    double length;  // of the outline, the same on both sides
    ZavListPtrZavCell cells;
    ZavListPtrZavEdge outline;
  };
  void AddFaces(const ZavBody& body);
  void AddEdges(const ZavBody& body);
  bool IsImage(const Whole& whole, const Whole& candidate, const ZavMathTransformation& mirror) const;
  ZavListPtrZavCell GetImageOfBall(const Whole& ball, const ZavMathTransformation& mirror) const;

  double _Tolerance;
  std::array<std::vector<Whole>, 3> _Wholes;  // by dimension and length
  std::unordered_map<const ZavCell*, size_t> _Places;
};
