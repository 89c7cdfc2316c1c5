#pragma once
// What goes along with removed faces, as it is nothing without them: the top of a boss whose side goes, or the patch
// between two rounds.

#include "FaceNet.h"

inline namespace kernel {

// The faces, first with the islands that nothing else holds, as the top of a boss; then, each time, with the faces that
// begin there and reach no farther, as those of a hole that ends within the boss.
std::vector<int> WithIslands(const FaceNet& net, std::vector<int> faces);

// Closes a gap with more and more of these. `close` answers something empty where it fails; `faces` are then as before.
template <class Close>
auto CloseWithIslands(const FaceNet& net, std::vector<int>& faces, const Close& close) -> decltype(close(faces)) {
  for (std::vector<int> less = faces;;) {
    const std::vector<int> more = WithIslands(net, less);
    if (more.size() == less.size()) return {};
    if (auto closed = close(more)) return faces = more, closed;
    less = more;
  }
}

// The faces with the patches in which they end smoothly, where these have a point: between two rounds that meet in a
// corner, such a patch cannot go on.
std::vector<int> WithPointedEnds(const FaceNet& net, std::vector<int> faces);

}  // namespace kernel
