/*
 * Gives each edge of a face a numbered side and links it to the side that follows around the wire.
 * The constructor first collects the sides of a wire, then Follow sets their successors from the
 * corners. Next uses both to run around a group: at an edge inside it, the walk crosses to the
 * other face and goes on there.
 */
#include "BorderSides.h"

#include <TopoDS_Iterator.hxx>
#include <algorithm>

#include "ShapeBasics.h"

inline namespace kernel {

BorderSides::BorderSides(const FaceGraph& graph) : _Graph(graph), _OfLinks(graph.Links().size()) {
  for (int face = 0; face < graph.NbFaces(); face++)
    for (const TopoDS_Shape& wire : EachPart(graph.Face(face))) {
      std::vector<int> border;
      for (const TopoDS_Shape& edge : EachPart(wire)) {
        const int link = graph.FindLink(edge);
        if (link < 0) continue;  // a pole
        // The size before the push below is the number that the new side gets.
        border.push_back(int(_Sides.size()));
        _OfLinks[link].push_back(border.back());
        _Sides.push_back({link, face, edge.Orientation() == TopAbs_FORWARD});
      }
      Follow(border);
    }
}

// A border may pass a corner twice. It then goes on as it is written, as a rule.
void BorderSides::Follow(const std::vector<int>& border) {
  std::vector<bool> taken(border.size());
  for (size_t i = 0; i < border.size(); i++) {
    const auto goesOn = [&](size_t next) { return !taken[next] && StartOf(border[next]) == EndOf(border[i]); };
    // The search starts right after the edge and wraps around, with the edge itself tried last: a
    // full circle alone in its wire follows itself.
    size_t next = (i + 1) % border.size();
    while (next != i && !goesOn(next)) next = (next + 1) % border.size();
    if (!goesOn(next)) throw KernelFailure("The border of a face is open.", {_Graph.Face(FaceOf(border[i]))});
    taken[next] = true;
    _Sides[border[i]].next = border[next];
  }
}

int BorderSides::Of(int link, int face) const {
  // The face must have a side on this link. On a seam, where it has two, the first is returned.
  return *std::ranges::find_if(Of(link), [&](int side) { return FaceOf(side) == face; });
}

int BorderSides::Across(int side) const {
  const std::vector<int>& both = Of(LinkOf(side));
  return both.size() != 2 ? -1 : both.front() == side ? both.back() : both.front();
}

std::pair<int, int> BorderSides::EndsOf(int side) const {
  const FaceGraph::Link& link = _Graph.Links()[LinkOf(side)];
  return IsForward(side) ? std::pair(link.start, link.end) : std::pair(link.end, link.start);
}

int BorderSides::Next(int side, const std::vector<int>& groups) const {
  const int group = groups[FaceOf(side)];
  int next = _Sides[side].next;
  // If faces 0 and 1 are in one group and share an edge, the walk reaches it on 0 and goes on with
  // what follows it on 1. More steps than there are sides mean that it runs in a circle.
  for (size_t steps = 0; Across(next) >= 0 && groups[FaceOf(Across(next))] == group; next = _Sides[Across(next)].next)
    if (steps++ > _Sides.size()) throw KernelFailure("The border of some faces has no end.");
  return next;
}

}  // namespace kernel
