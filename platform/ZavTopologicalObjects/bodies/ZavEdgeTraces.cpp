/*
 * Pairs edges that an edit reports as gone with edges of the result that have no known source.
 * Each edge is keyed by the two faces beside it, a lost edge in the bodies before and a made one
 * in the body after. The keys of the lost edges are then carried over to the images of their
 * faces, and where they agree with a made edge, a trace is appended to `images`. The null entries
 * stay beside the traces.
 */
#include "ZavEdgeTraces.h"

#include <algorithm>
#include <map>
#include <unordered_map>

using Image = ZavHoxJournalList::Images::value_type;
using Sides = std::pair<const ZavFace*, const ZavFace*>;

static Sides SidesOf(const ZavGeometry* edge, const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetBnddFaces(static_cast<const ZavEdge*>(edge), faces);
  // Ordered by address, so that two faces give the same key whichever comes first. Without exactly
  // two faces the key is the null pair.
  return faces.Size() == 2 ? Sides(std::minmax(faces[1], faces[2])) : Sides();
}

static bool IsLostEdge(const Image& image) {
  return !image.second && static_cast<const ZavCell*>(image.first)->GetDimension() == 1;
}

namespace {

class FaceImages {
 public:
  explicit FaceImages(const ZavHoxJournalList::Images& images) {
    for (const auto& [first, last] : images)
      if (last && static_cast<const ZavCell*>(last)->GetDimension() == 2)
        _Changed[first].push_back(static_cast<const ZavFace*>(last));
  }
  std::vector<Sides> Of(const Sides& sides) const {
    std::vector<Sides> now;
    for (const ZavFace* one : Of(sides.first))
      for (const ZavFace* other : Of(sides.second)) now.emplace_back(std::minmax(one, other));
    // A face cut into 2 beside one cut into 3 gives 6 pairs; most of them match no edge and drop
    // out later.
    return now;
  }

 private:
  std::vector<const ZavFace*> Of(const ZavFace* face) const {
    const auto changed = _Changed.find(face);
    // A face without a recorded image stands for itself, as one that the edit left alone must.
    return changed != _Changed.end() ? changed->second : std::vector{face};
  }
  std::unordered_map<const ZavGeometry*, std::vector<const ZavFace*>> _Changed;
};

}  // namespace

void ZavTraceEdges(const ZavListPtrZavBody& before, const ZavBody& after, const std::vector<ZavCell*>& made,
                   ZavHoxJournalList::Images& images) {
  if (made.empty() || std::ranges::none_of(images, IsLostEdge)) return;
  std::map<Sides, std::vector<ZavCell*>> found;
  for (ZavCell* edge : made) found[SidesOf(edge, after)].push_back(edge);
  std::map<Sides, std::vector<ZavGeometry*>> lost;
  for (const ZavBody* body : before)
    for (const Image& image : images)
      if (IsLostEdge(image)) lost[SidesOf(image.first, *body)].push_back(image.first);
  // Edges with the null key have no pair of faces in common, so they must not be matched through
  // it.
  lost.erase(Sides());

  const FaceImages now(images);
  ZavHoxJournalList::Images traces;
  for (const auto& [sides, olds] : lost)
    for (const Sides& there : now.Of(sides)) {
      const auto edges = found.find(there);
      // One old edge may trace to three new ones, or three old to one new; with two on each side
      // nothing tells which belongs to which.
      if (edges == found.end() || (olds.size() > 1 && edges->second.size() > 1)) continue;
      for (ZavGeometry* old : olds)
        for (ZavCell* edge : edges->second) traces.emplace_back(old, edge);
    }
  // Maps stand in the order of addresses.
  std::ranges::sort(traces, {},
                    [](const Image& trace) { return std::pair(trace.second->GetTag(), trace.first->GetTag()); });
  images.insert(images.end(), traces.begin(), traces.end());
}
