/*
 * Sorts links into groups by shared vertices: the first link met at a vertex is kept for it, and
 * later ones there join its group.
 */
#include "BorderLoopsKernel.h"

#include <unordered_map>

#include "GroupsKernel.h"

inline namespace kernel {

std::vector<std::vector<int>> BorderLoops(const FaceGraph& graph, const std::vector<int>& links) {
  Groups groups(links.size());
  std::unordered_map<int, int> atVertex;
  for (int i = 0; i < static_cast<int>(links.size()); ++i)
    for (int vertex : {graph.Links()[links[i]].start, graph.Links()[links[i]].end})
      if (const auto [place, added] = atVertex.emplace(vertex, i); !added) groups.Join(place->second, i);
  std::vector<std::vector<int>> loops = groups.Members();
  // The groups hold places in the list, which become link numbers here.
  for (std::vector<int>& loop : loops)
    for (int& member : loop) member = links[member];
  return loops;
}

}  // namespace kernel
