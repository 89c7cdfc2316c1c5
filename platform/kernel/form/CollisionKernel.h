#pragma once
// Finds out whether a changed solid has grown into itself.

#include <TopTools_DataMapOfShapeShape.hxx>
#include <map>
#include <set>
#include <unordered_map>

#include "FaceGraph.h"

inline namespace kernel {

// `next` holds the new faces and edges by the old ones, `rebuilt` the indices of those faces.

// Where each of the rebuilt faces has changed.
std::map<int, Bnd_Box> ChangedRegions(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                                      const std::set<int>& rebuilt);

// Holds the shape for certain when none of its edges bends by more than three quarters of a circle. Quick.
Bnd_Box RoughBox(const TopoDS_Shape& shape);

// Such boxes of the borders of faces, each made once for all who ask while they look at a change.
class RoughBoxes {
 public:
  const Bnd_Box& Of(const TopoDS_Shape& border) const;

 private:
  mutable std::unordered_map<const TopoDS_TShape*, Bnd_Box> _Known;
};

// Looks only where something has changed, and only at faces that do not border on each other.
bool FacesCollide(const FaceGraph& before, const TopTools_DataMapOfShapeShape& next,
                  const std::map<int, Bnd_Box>& regions, const RoughBoxes& boxes);

}  // namespace kernel
