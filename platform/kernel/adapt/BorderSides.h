#pragma once
#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// Edges as they run around faces, with the material on their left: each has a side on both of its faces. Leads around
// single faces and around groups of them.
class BorderSides {
 public:
  explicit BorderSides(const FaceGraph& graph);

  int SideOf(int link, int face) const { return 2 * link + (_Graph.Links()[link].first != face); }
  static int LinkOf(int side) { return side / 2; }
  int FaceOf(int side) const;
  int Across(int side) const;  // -1 on a free border
  int StartOf(int side) const { return EndsOf(side).first; }
  int EndOf(int side) const { return EndsOf(side).second; }
  bool IsForward(int side) const { return _Forward[side]; }  // along its curve
  int Next(int side) const { return _Next[side]; }
  // The next border of a group of faces; `groups` has a number for each face.
  int Next(int side, const std::vector<int>& groups) const;

 private:
  std::pair<int, int> EndsOf(int side) const;
  void Follow(const std::vector<int>& border);

  const FaceGraph _Graph;
  std::vector<int> _Next;
  std::vector<bool> _Forward;
};

}  // namespace kernel
