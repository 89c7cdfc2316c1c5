#include "IslandsKernel.h"

#include "FaceGraph.h"
#include "GainKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

EachEdge OutlineOf(const FaceNet& net, int face) {
  return EachEdge(BRepTools::OuterWire(net.Face(face)));
}

// Whether removed faces are all that is around one, as the side of a boss around its top.
bool HangsOn(const FaceNet& net, const std::set<int>& removed, int face) {
  return std::ranges::all_of(OutlineOf(net, face), [&](const TopoDS_Edge& edge) {
    const int other = net.Across(edge, face);
    return other == face || removed.contains(other);
  });
}

// Such a face with a sharp outline. Between bevels, a facet is none.
bool IsEnd(const FaceNet& net, const std::set<int>& removed, int face) {
  constexpr double Blunt = 0.9;  // radians
  return HangsOn(net, removed, face) && std::ranges::none_of(OutlineOf(net, face), [&](const TopoDS_Edge& edge) {
           return KindOfEdge(edge, net.Face(face), net.Face(net.Across(edge, face)), Blunt) == EdgeKind::Smooth;
         });
}

// What hangs together with a face, other than over removed ones; nothing where that leads out of their room.
std::set<int> FormWithin(const FaceNet& net, const std::set<int>& removed, const Bnd_Box& room, int start) {
  std::vector<int> open{start};
  std::set<int> form;
  while (!open.empty()) {
    const int face = open.back();
    open.pop_back();
    if (face < 0 || removed.contains(face) || !form.insert(face).second) continue;
    const Bnd_Box own = BoxOf(net.Face(face));
    if (room.IsOut(own.CornerMin()) || room.IsOut(own.CornerMax())) return {};
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) open.push_back(net.Across(edge, face));
  }
  return form;
}

// Faces beside the removed ones that reach no farther than these, as a hole in the top of a boss that ends within it.
// The rest of a pin that ran into the boss stands on other ground as well, and stays.
std::vector<int> BesideWithin(const FaceNet& net, const std::set<int>& removed) {
  Bnd_Box room;
  for (const int face : removed) room.Add(BoxOf(net.Face(face)));
  room.Enlarge(LengthTolerance);
  std::set<int> beside, within;
  for (const int face : removed)
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) beside.insert(net.Across(edge, face));
  for (const int face : beside)
    if (!within.contains(face)) within.merge(FormWithin(net, removed, room, face));
  std::erase_if(within, [&](int face) { return !beside.contains(face); });
  return {within.begin(), within.end()};
}

// Whether a face closes the gap with the sides that begin beyond it, as the underside of a tray does without its
// rounds. What is beyond the side of a boss or pocket looks the same way as its end.
bool MeetsSides(const FaceNet& net, const std::set<int>& removed, int face) {
  constexpr double Aslant = 0.3;
  if (!IsFlat(net.Face(face))) return false;
  const gp_Dir out = OutwardNormal(net.Face(face), InnerPoint(net.Face(face)));
  bool isBetween = false;
  for (const TopoDS_Edge& border : OutlineOf(net, face)) {
    const int round = net.Across(border, face);
    for (const TopoDS_Edge& edge : EachEdge(net.Face(round))) {
      const int side = BRep_Tool::Degenerated(edge) ? face : net.Across(edge, round);
      if (side == face || side < 0 || removed.contains(side)) continue;
      if (OutwardNormal(net.Face(side), MiddlePoint(edge)).Dot(out) > Aslant) return false;
      isBetween = true;
    }
  }
  return isBetween;
}

// The islands that nothing but the removed faces holds: the top of a boss, with a smaller boss on it.
std::vector<int> IslandsOn(const FaceNet& net, const std::set<int>& removed) {
  const auto isHeld = [&](int face) {
    return !HangsOn(net, removed, face) && std::ranges::any_of(EachEdge(net.Face(face)), [&](const TopoDS_Edge& edge) {
      return removed.contains(net.Across(edge, face));
    });
  };
  std::vector<int> islands;
  std::set<int> seen = removed;
  for (const int face : removed)
    for (const TopoDS_Edge& border : EachEdge(net.Face(face))) {
      const int start = net.Across(border, face);
      if (start < 0 || !HangsOn(net, removed, start) || !seen.insert(start).second) continue;
      if (MeetsSides(net, removed, start)) continue;
      std::vector<int> island{start};
      for (size_t i = 0; i < island.size(); i++)
        for (const TopoDS_Edge& edge : OutlineOf(net, island[i]))
          if (const int next = net.Across(edge, island[i]); next >= 0 && seen.insert(next).second)
            island.push_back(next);
      if (std::ranges::none_of(island, isHeld)) islands.insert(islands.end(), island.begin(), island.end());
    }
  return islands;
}

}  // namespace

std::vector<int> WithIslands(const FaceNet& net, std::vector<int> faces) {
  const std::set<int> removed(faces.begin(), faces.end());
  const bool hasEnd = std::ranges::any_of(removed, [&](int face) { return IsEnd(net, removed, face); });
  const std::vector<int> more = hasEnd ? BesideWithin(net, removed) : IslandsOn(net, removed);
  faces.insert(faces.end(), more.begin(), more.end());
  return faces;
}

std::vector<int> WithPointedEnds(const FaceNet& net, std::vector<int> faces) {
  constexpr double Rough = 0.1;  // radians: files fit such patches in as well as they can
  const std::set<int> removed(faces.begin(), faces.end());
  const auto isPointed = [&](int face) {
    return !IsFlat(net.Face(face)) &&
           std::ranges::any_of(EachEdge(net.Face(face)), [](const auto& edge) { return BRep_Tool::Degenerated(edge); });
  };
  std::set<int> ends;
  for (const int face : removed)
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face)))
      if (const int other = net.Across(edge, face); other >= 0 && !removed.contains(other) && !ends.contains(other))
        if (isPointed(other) && RoughAreaOf(net.Face(other)) < RoughAreaOf(net.Face(face)) &&
            KindOfEdge(edge, net.Face(face), net.Face(other), Rough) == EdgeKind::Smooth)
          ends.insert(other);
  faces.insert(faces.end(), ends.begin(), ends.end());
  return faces;
}

}  // namespace kernel
