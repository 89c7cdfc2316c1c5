// Where all faces are in order but for borders that cross, as beside engraved letters that a side gets over.

#include <numbers>

#include "BordersKernel.h"
#include "KernelBasics.h"
#include "NecksKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "Reintersection.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"
#include "VanishedWallsKernel.h"

inline namespace kernel {

// The ends of the necks that close, on the borders as they were. Nothing where others than these have changed there.
std::vector<NeckEnd> Reintersection::NecksThatClose() const {
  std::vector<NeckEnd> ends;
  for (const int face : _Work.crossed) {
    const TopoDS_Face& old = changes.graph.Face(face);
    const auto before = [&](const TopoDS_Edge& edge) {
      for (const int link : changes.graph.LinksOf(face)) {
        const TopoDS_Edge& known = changes.Link(link).edge;
        const TopoDS_Shape* next = _Work.Next().Seek(known);
        if (next ? next->IsSame(edge) : known.IsSame(edge)) return changes.graph.EdgeOn(link, face);
      }
      return TopoDS_Edge();
    };
    for (const BorderCrossing& crossing : BorderCrossingsOf(TopoDS::Face(_Work.Next().Find(old)))) {
      NeckEnd end{old, {}, {}};
      for (const int side : {0, 1}) {
        end.borders[side] = before(crossing.edges[side]);
        if (end.borders[side].IsNull()) return {};
        double first = 0, last = 0, from = 0, to = 0;
        BRep_Tool::Range(crossing.edges[side], first, last);
        BRep_Tool::Range(end.borders[side], from, to);
        end.at[side] = std::lerp(from, to, (crossing.at[side] - first) / (last - first));
      }
      ends.push_back(end);
    }
  }
  return ends;
}

// For a solid that was made of this one, with its faces changed alike.
FollowRules Reintersection::WhereAllHaveFollowed() const {
  FollowRules next = rules;
  next.isComplete = true;
  return next;
}

// Lets the faces of a solid change as those of another one do that it was made of.
void Reintersection::ChangeAs(Reintersection& other, const BRepTools_History& steps) {
  for (const auto& [face, change] : other.changes.All())
    for (const TopoDS_Face& image : ImagesOf(std::vector{other.changes.graph.Face(face)}, steps)) {
      changes.Set(FaceOf(image), change);
      if (other.changes.bevels.contains(face)) changes.bevels.insert(FaceOf(image));
    }
  for (const auto& [face, change] : other.changes.All())
    for (const int link : other.changes.graph.LinksOf(face))
      for (const TopoDS_Edge& image : ImagesOf(std::vector{other.changes.Link(link).edge}, steps)) {
        const int now = changes.graph.FindLink(image);
        other.changes.IsSmooth(link) ? changes.TakeAsSmooth(now) : changes.TakeAsSharp(now);
      }
  bevels = kernel::ImagesOf(other.bevels, steps);
}

// The edges between the halves of a ring.
std::vector<TopoDS_Edge> Reintersection::SeamsOfCrossed() const {
  std::vector<TopoDS_Edge> seams;
  for (const int face : _Work.crossed)
    for (const int link : changes.graph.LinksOf(face))
      if (!IsFlat(changes.graph.Face(face)) &&
          OnSameSurface(changes.graph.Face(face), changes.graph.Face(changes.graph.Across(link, face))))
        seams.push_back(changes.Link(link).edge);
  return seams;
}

std::optional<KernelResult> Reintersection::WithNecksClosed() {
  constexpr size_t MostEnds = 16;
  constexpr double NearlyRound = 1.99 * std::numbers::pi;  // as a ring that is open now was before
  if (IsOpen() || !_Gone.empty() || !_Work.LostCorners().empty() || _Work.crossed.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    const std::vector<NeckEnd> ends = NecksThatClose();
    if (ends.size() > MostEnds) return {};
    auto [divided, necks] = WithNecksApart(_Solid, ends);
    if (necks.empty()) return {};
    Reintersection closing(divided.shape, WhereAllHaveFollowed());
    closing.ChangeAs(*this, *divided.history);
    std::set<int> touched;
    const auto closes = [&](const TopoDS_Face& neck) { return closing.Swallow(closing.FaceOf(neck), touched); };
    if (!std::ranges::all_of(necks, closes)) return {};
    closing._Gone = closing._Work.Reshape();
    const std::optional<KernelResult> closed = closing.Orderly();
    if (!closed || !ChangeIsSound(_Solid, closed->shape)) return {};
    divided.Then(*closed);
    const std::vector<TopoDS_Edge> seams = ImagesOf(SeamsOfCrossed(), *divided.history);
    if (!seams.empty()) divided.Then(WithoutSeams(divided.shape, seams, NearlyRound));
    return divided;
  });
}

std::optional<KernelResult> Reintersection::WithLowWallsPassed(bool onlyByBevels) {
  if (IsOpen()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult lower = WithoutLowWalls(_Solid, changes, onlyByBevels);
    if (lower.shape.IsNull()) return {};
    Reintersection ending(lower.shape, WhereAllHaveFollowed());
    ending.ChangeAs(*this, *lower.history);
    ending._Gone = ending._Work.Reshape();
    const std::optional<KernelResult> ended = ending.Orderly();
    if (!ended || !ChangeIsSound(_Solid, ended->shape)) return {};
    lower.Then(*ended);
    return lower;
  });
}

}  // namespace kernel
