#include "BorderSides.h"

#include <TopoDS_Iterator.hxx>

inline namespace kernel {

BorderSides::BorderSides(const FaceGraph& graph)
    : _Graph(graph), _Next(2 * graph.Links().size(), -1), _Forward(2 * graph.Links().size()) {
  for (int face = 0; face < graph.NbFaces(); face++)
    for (TopoDS_Iterator wire(graph.Face(face)); wire.More(); wire.Next()) {
      std::vector<int> border;
      for (TopoDS_Iterator edge(wire.Value()); edge.More(); edge.Next()) {
        const int link = graph.FindLink(edge.Value());
        if (link < 0) continue;  // a pole
        if (graph.Links()[link].crowded || graph.Links()[link].first == graph.Links()[link].second)
          throw KernelFailure("More than two faces meet in an edge, or a face meets itself.", {edge.Value()});
        border.push_back(SideOf(link, face));
        _Forward[border.back()] = edge.Value().Orientation() == TopAbs_FORWARD;
      }
      Follow(border);
    }
}

// A border may pass a corner twice. It then goes on as it is written, as a rule.
void BorderSides::Follow(const std::vector<int>& border) {
  std::vector<bool> taken(border.size());
  for (size_t i = 0; i < border.size(); i++) {
    size_t next = (i + 1) % border.size();
    const size_t last = i;
    while (next != last && (taken[next] || StartOf(border[next]) != EndOf(border[i])))
      next = (next + 1) % border.size();
    if (taken[next] || StartOf(border[next]) != EndOf(border[i]))
      throw KernelFailure("The border of a face is open.", {_Graph.Face(FaceOf(border[i]))});
    taken[next] = true;
    _Next[border[i]] = border[next];
  }
}

int BorderSides::FaceOf(int side) const {
  const FaceGraph::Link& link = _Graph.Links()[LinkOf(side)];
  return side % 2 ? link.second : link.first;
}

int BorderSides::Across(int side) const {
  return _Graph.Links()[LinkOf(side)].second < 0 ? -1 : side ^ 1;
}

std::pair<int, int> BorderSides::EndsOf(int side) const {
  const FaceGraph::Link& link = _Graph.Links()[LinkOf(side)];
  return _Forward[side] ? std::pair(link.start, link.end) : std::pair(link.end, link.start);
}

int BorderSides::Next(int side, const std::vector<int>& groups) const {
  const int group = groups[FaceOf(side)];
  int next = Next(side);
  for (size_t steps = 0; Across(next) >= 0 && groups[FaceOf(Across(next))] == group; next = Next(Across(next)))
    if (steps++ > _Next.size()) throw KernelFailure("The border of some faces has no end.");
  return next;
}

}  // namespace kernel
