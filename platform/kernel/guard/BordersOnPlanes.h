#pragma once
#include <BRep_CurveRepresentation.hxx>
#include <TopoDS_Edge.hxx>
#include <utility>
#include <vector>

inline namespace kernel {

// The kernel asks for the borders of flat faces again and again; unless they are stored, it projects them each time.
// While this lives, the edges of the shapes know where they run on their planes. It stands around algorithms that work
// on whole faces for long.
//
//   const BordersOnPlanes stored({solid});
//   ... run the algorithm
class BordersOnPlanes {
 public:
  explicit BordersOnPlanes(const std::vector<TopoDS_Shape>& shapes);
  BordersOnPlanes(const BordersOnPlanes&) = delete;
  ~BordersOnPlanes();

 private:
  std::vector<std::pair<TopoDS_Edge, Handle(BRep_CurveRepresentation)>> _Stored;
};

}  // namespace kernel
