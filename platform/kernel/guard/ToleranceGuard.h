#pragma once
#include <TopTools_IndexedMapOfShape.hxx>
#include <vector>

inline namespace kernel {

// Algorithms of the kernel raise tolerances of what they are given where they go astray, and sometimes where they do
// not. A guard puts them back unless the outcome is accepted.
class ToleranceGuard {
 public:
  explicit ToleranceGuard(const TopoDS_Shape& input);
  ToleranceGuard(const ToleranceGuard&) = delete;
  ~ToleranceGuard();
  bool HaveChanged() const;
  void Accept() { _Accepted = true; }

 private:
  TopTools_IndexedMapOfShape _Vertices, _Edges;
  std::vector<double> _Were;  // of the vertices, then of the edges
  bool _Accepted = false;
};

}  // namespace kernel
