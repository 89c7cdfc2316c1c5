#pragma once
#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// Edges as they run around faces, with the material on their left: each has a side on every face that it bounds. Leads
// around single faces and around groups of them.
class BorderSides {
 public:
  explicit BorderSides(const FaceGraph& graph);

  const std::vector<int>& Of(int link) const { return _OfLinks[link]; }  // two, as a rule
  int Of(int link, int face) const;
  int LinkOf(int side) const { return _Sides[side].link; }
  int FaceOf(int side) const { return _Sides[side].face; }
  int Across(int side) const;  // -1 on a free border, and where more than two faces meet
  int StartOf(int side) const { return EndsOf(side).first; }
  int EndOf(int side) const { return EndsOf(side).second; }
  bool IsForward(int side) const { return _Sides[side].isForward; }  // along its curve
  // The next border of a group of faces; `groups` has a number for each face.
  int Next(int side, const std::vector<int>& groups) const;

 private:
  struct Side {
    int link, face;
    bool isForward;
    int next = -1;  // around the face
  };
  std::pair<int, int> EndsOf(int side) const;
  void Follow(const std::vector<int>& border);

  const FaceGraph _Graph;
  std::vector<Side> _Sides;
  std::vector<std::vector<int>> _OfLinks;
};

}  // namespace kernel
