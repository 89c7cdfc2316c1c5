#include "RemoveFacesKernel.h"

#include <BRepBuilderAPI_MakeSolid.hxx>
#include <exception>

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceNet.h"
#include "FaceRange.h"
#include "GapCellsKernel.h"
#include "GapKernel.h"
#include "HopelessGaps.h"
#include "IslandsKernel.h"
#include "KernelRemover.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
#include "OpeningsKernel.h"
#include "OutcomeKernel.h"
#include "PlainGapsKernel.h"
#include "RemovalCheck.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SkinAsSolidKernel.h"
#include "SkinRemovalKernel.h"
#include "SurfaceFormKernel.h"
#include "ToleranceGuard.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

struct Group {  // connected faces of a net
  std::vector<int> faces;
  bool isBlocked = false;                              // what closes the gap runs through other faces
  bool isTwisted = false;                              // or across itself
  bool hasRunOut = false;                              // of time
  std::vector<Handle(TopoDS_TShape)> triedAmong = {};  // the edges that ended there when no way was found
  double triedWith = 0;                                // the share of the work that it had
};

// Those of the faces around that end at some connected ones: they tell how the gap closes.
std::vector<Handle(TopoDS_TShape)> EdgesEndingAt(const FaceNet& net, const std::vector<int>& faces) {
  TopTools_MapOfShape corners;
  std::set<int> around;
  for (const int face : faces)
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) {
      around.insert(net.Across(edge, face));
      for (const TopoDS_Vertex& corner : EachVertex(edge)) corners.Add(corner);
    }
  std::vector<Handle(TopoDS_TShape)> ending;
  for (const int face : around)
    if (face >= 0)
      for (const TopoDS_Edge& edge : EachEdge(net.Face(face)))
        if (corners.Contains(TopExp::FirstVertex(edge)) || corners.Contains(TopExp::LastVertex(edge)))
          ending.push_back(edge.TShape());
  std::ranges::sort(ending, {}, [](const auto& edge) { return edge.get(); });
  return ending;
}

// None at all where a face belongs to another solid.
std::set<int> NumbersIn(const FaceNet& net, const std::vector<TopoDS_Face>& faces) {
  std::set<int> numbers;
  for (const TopoDS_Face& face : faces) numbers.insert(net.FindFace(face));
  return numbers.contains(-1) ? std::set<int>() : numbers;
}

std::vector<Group> GroupsOf(const FaceNet& net, std::set<int> waiting) {
  std::vector<Group> groups;
  while (!waiting.empty()) {
    Group group{{*waiting.begin()}};
    std::vector<int>& faces = group.faces;
    waiting.erase(waiting.begin());
    for (size_t i = 0; i < faces.size(); i++)
      for (const TopoDS_Edge& edge : EachEdge(net.Face(faces[i])))
        if (const int other = net.Across(edge, faces[i]); waiting.erase(other)) faces.push_back(other);
    groups.push_back(group);
  }
  return groups;
}

HopelessGaps::Gap GapOf(HopelessGaps::By by, const FaceNet& net, const std::vector<int>& faces) {
  std::set<int> around;
  for (const int face : faces)
    for (const TopoDS_Edge& edge : EachEdge(net.Face(face))) around.insert(net.Across(edge, face));
  around.erase(-1);
  return HopelessGaps::GapOf(by, FacesOf(net, faces), FacesOf(net, {around.begin(), around.end()}));
}

// Whether a gap only closes as nothing is left of the solid.
bool TakesAll(const FaceNet& net, const Group& group, const ClosedGap& closed) {
  std::set<int> gone(group.faces.begin(), group.faces.end());
  for (const auto& [face, by] : closed.faces)
    if (by.IsNull()) gone.insert(face);
  for (int face = 0; face < net.NbFaces(); face++)
    if (!gone.contains(face) && !net.Face(face).IsNull()) return false;
  return true;
}

bool MovesFaces(const FaceNet& net, const ClosedGap& closed) {
  return std::ranges::any_of(closed.faces, [&](const auto& face) {
    return !face.second.IsNull() && HasLeftItsPlace(net.Face(face.first), face.second);
  });
}

// What many groups have in common goes in one step. `drop` takes their faces and tells which are gone.
template <class Drop>
std::vector<Group> Without(const std::vector<Group>& groups, const Drop& drop) {
  std::vector<std::vector<int>> faces;
  for (const Group& group : groups) faces.push_back(group.faces);
  const std::vector<bool> gone = drop(faces);
  std::vector<Group> left;
  for (size_t i = 0; i < groups.size(); i++)
    if (!gone[i]) left.push_back(groups[i]);
  return left;
}

constexpr double Little = 0.05;  // of the work that is left
constexpr double Half = 0.5, Most = 0.8;
// For each of so many gaps.
double ShareOfEach(size_t gaps, double most) {
  return std::max(0.2, most / static_cast<double>(gaps));
}

// Runs a search that may take no more than this share of the work that is left, so that it does not keep others from
// theirs. Its answer is empty when that is not enough. What has run out in this edit is not searched again, unless it
// gets much more.
template <class Search>
auto RunWithin(double share, const WorkTask& task, const Search& search, bool* hasRunOut = nullptr)
    -> decltype(search()) {
  constexpr size_t Kept = 100;
  constexpr double MuchMore = 1.5;
  const double left = EditEffort::Left(EditEffort::Enough);
  const auto before = std::static_pointer_cast<double>(task.Kept());
  const double given = share * left;
  if (before && given < MuchMore * *before) {
    if (hasRunOut) *hasRunOut = true;
    return {};
  }
  decltype(search()) found{};
  std::exception_ptr refusal;
  bool isSpent = false;
  {
    const EditEffort effort(given);
    try {
      found = search();
    } catch (const KernelFailure&) {
      refusal = std::current_exception();
    }
    isSpent = !found && EditEffort::IsSpent() && !EditEffort::IsStopped();
  }
  if (hasRunOut) *hasRunOut = isSpent;
  if (isSpent) task.Keep(std::make_shared<double>(given), Kept);
  if (refusal && !isSpent) std::rethrow_exception(refusal);
  return found;
}

WorkTask TaskOf(const char* name, const FaceNet& net, const std::vector<int>& faces) {
  WorkTask task(name);
  for (const int face : faces) task << Handle(Standard_Transient)(net.Face(face).TShape());
  for (const Handle(TopoDS_TShape) & edge : EdgesEndingAt(net, faces)) task << Handle(Standard_Transient)(edge);
  return task;
}

// `group` gets the faces that have to go along.
std::optional<ClosedGap> CloseByNeighbours(const FaceNet& net, Group& group, bool forNow) {
  const std::vector<int> withEnds = forNow ? group.faces : WithPointedEnds(net, group.faces);
  if (withEnds.size() > group.faces.size())
    if (auto closed = CloseGap(net, withEnds)) return group.faces = withEnds, closed;
  auto closed = HopelessGaps::Run(
      GapOf(forNow ? HopelessGaps::By::NeighboursForNow : HopelessGaps::By::Neighbours, net, group.faces),
      [&] { return CloseGap(net, group.faces, forNow, &group.isTwisted); }, &group.isTwisted);
  const auto closeAll = [&](const std::vector<int>& faces) { return CloseGap(net, faces, forNow); };
  if (!closed) closed = CloseWithIslands(net, group.faces, closeAll);
  if (!closed) group.faces = withEnds;
  return closed;
}

// `tidy` stays true while only flat faces have changed: those are in normal form.
void TakeOver(FaceNet& net, const Group& group, const ClosedGap& closed, bool& tidy) {
  // All go before the new ones come: a neighbour may take over edges of another one.
  for (int face : group.faces) net.Exchange(face, {});
  for (const auto& [face, by] : closed.faces) {
    tidy = tidy && FormOf(net.Face(face)).kind == SurfaceKind::Plane;
    net.Exchange(face, {});
  }
  for (const auto& [face, by] : closed.faces) net.Exchange(face, by);
}

// Closes what can be closed; a gap may open the way for another one. The groups that are left are returned. For `tidy`
// see TakeOver. `beside` are edges where other faces meet now, `parted` the corners that gaps have left within edges.
// Without it, none may be left there: what comes off could not return. Where some may stay, the quick ones go first.
std::vector<Group> CloseAll(FaceNet& net, std::vector<Group> groups, bool forNow, bool someMayStay,
                            BRepTools_History& history, bool& tidy, std::vector<TopoDS_Shape>& beside,
                            std::vector<TopoDS_Shape>* parted = nullptr) {
  groups = Without(groups, [&](const auto& faces) { return DropInnerBorders(net, faces, history); });
  groups = Without(groups, [&](const auto& faces) { return DropPlainRibbons(net, faces, forNow, history, tidy); });
  std::ranges::stable_sort(groups, {}, [](const Group& group) { return group.faces.size(); });
  double share = groups.size() > 1 ? Little : Most;
  for (bool progress = true; progress && !groups.empty();) {
    progress = false;
    std::vector<Group> left;
    for (Group& group : groups) {
      std::erase_if(group.faces, [&](int face) { return net.Face(face).IsNull(); });  // gone with another gap
      if (group.faces.empty()) continue;
      if (someMayStay && EditEffort::IsSpent()) {
        left.push_back(group);
        continue;
      }
      EditEffort::RefuseWhenSpent();
      std::vector<Handle(TopoDS_TShape)> ending = EdgesEndingAt(net, group.faces);
      if (someMayStay && ending == group.triedAmong && (!group.hasRunOut || share <= group.triedWith)) {
        left.push_back(group);
        continue;
      }
      const auto close = [&] { return CloseByNeighbours(net, group, forNow); };
      auto closed =
          someMayStay ? RunWithin(share, TaskOf("CloseGap", net, group.faces), close, &group.hasRunOut) : close();
      if (closed && (TakesAll(net, group, *closed) || (!parted && closed->endsMidway))) closed.reset();
      group.isBlocked = closed && !forNow &&
                        (RunsThroughOthers(net, group.faces, *closed) || (someMayStay && MovesFaces(net, *closed)));
      group.triedAmong = closed || group.isTwisted ? std::vector<Handle(TopoDS_TShape)>() : std::move(ending);
      group.triedWith = share;
      if (!closed || group.isBlocked) {
        left.push_back(group);
        continue;
      }
      TakeOver(net, group, *closed, tidy);
      history.Merge(closed->history);
      beside.insert(beside.end(), closed->beside.begin(), closed->beside.end());
      if (parted) parted->insert(parted->end(), closed->parted.begin(), closed->parted.end());
      progress = true;
    }
    groups = left;
    if (!progress && share == Little && !EditEffort::IsSpent() && std::ranges::any_of(groups, &Group::hasRunOut))
      share = ShareOfEach(groups.size(), groups.size() > 1 ? Half : Most), progress = true;
  }
  return groups;
}

constexpr double PATIENCE_FOR_ALL = 10;  // of the gaps that one removal leaves

// What the neighbours have closed spoils the solid.
class SpoiltFailure : public CrossingFailure {
 public:
  using CrossingFailure::CrossingFailure;
};

// A rod that held two eyes together leaves them as two solids.
void RefuseToPart(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<TopoDS_Face>& faces) {
  if (after.NbChildren() <= before.NbChildren()) return;
  std::vector<TopoDS_Shape> solids, voids;
  for (const TopoDS_Shape& shell : EachPart(after)) {
    const bool isOuter = MeasureVolume(shell).amount > 0;
    const TopoDS_Shape outwards = isOuter ? shell : shell.Reversed();
    (isOuter ? solids : voids).push_back(BRepBuilderAPI_MakeSolid(TopoDS::Shell(outwards)).Solid());
  }
  if (solids.size() < 2) return;
  TopoDS_Shape parts = CompoundOf(solids);
  for (const TopoDS_Shape& inside : voids) parts = Boolean(BooleanKind::Difference, parts, inside).shape;
  throw ApartFailure(faces, parts);
}

constexpr const char* Crossing = "the faces around would run through others";
CrossingFailure CrossingOf(const std::vector<TopoDS_Face>& faces) {
  return CrossingFailure(Crossing, {faces.begin(), faces.end()});
}

// What the neighbours don't close is left to the kernel's own remover, gap by gap.
class RemovalByKernel {
 public:
  RemovalByKernel(const FaceNet& net, const std::map<int, TopoDS_Face>& given, bool forNow, bool someMayStay)
      : _Net(net), _Given(given), _ForNow(forNow), _SomeMayStay(someMayStay) {}

  // Tells the given faces that stay; only those of the first gap where not all have to be named.
  std::vector<TopoDS_Shape> Run(const std::vector<Group>& groups, bool namesAll, bool isHopeless, KernelResult& steps) {
    std::vector<TopoDS_Shape> stuck;
    const double end = EditEffort::Worked() + PATIENCE_FOR_ALL;
    for (const Group& group : groups) {
      if (!namesAll && !stuck.empty()) break;
      std::vector<TopoDS_Face> own, now;  // a search may have added others to the gap
      for (int index : group.faces)
        _Given.contains(index) ? own.push_back(_Given.at(index)) : now.push_back(_Net.Face(index));
      for (const TopoDS_Face& image : ImagesOf(own, *steps.history)) now.push_back(image);
      if (now.empty()) continue;  // gone with an earlier gap
      const bool isInVain = isHopeless || group.isBlocked || (_SomeMayStay && EditEffort::IsSpent()) ||
                            EditEffort::Worked() > end || RemoverHasNoEnd(_Net, group.faces);
      if (const auto removed = isInVain ? std::nullopt : Remove(group, now, steps, groups.size())) {
        steps.Then(*removed);
      } else {
        if (!_SomeMayStay) EditEffort::RefuseWhenSpent();
        stuck.insert(stuck.end(), own.begin(), own.end());
      }
    }
    return stuck;
  }

 private:
  std::optional<KernelResult> Remove(const Group& group, const std::vector<TopoDS_Face>& now, const KernelResult& steps,
                                     size_t gaps) const {
    const auto remove = [&] {
      auto removed = RemoveByKernel(steps.shape, now);
      if (removed || _ForNow || _SomeMayStay) return removed;
      std::vector<int> own = group.faces;
      return CloseWithIslands(_Net, own, [&](const std::vector<int>& all) {
        return RemoveByKernel(steps.shape, ImagesOf(FacesOf(_Net, all), *steps.history));
      });
    };
    const auto search = [&] { return HopelessGaps::Run(GapOf(HopelessGaps::By::Kernel, _Net, group.faces), remove); };
    return _SomeMayStay ? RunWithin(ShareOfEach(gaps, Half), TaskOf("ByKernel", _Net, group.faces), search) : search();
  }

  const FaceNet& _Net;
  const std::map<int, TopoDS_Face>& _Given;
  const bool _ForNow, _SomeMayStay;
};

// With `isJudged`, what comes out is sound, else a SpoiltFailure: what the neighbours have closed is judged before the
// kernel's remover takes the time for that.
KernelResult Remove(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces, std::vector<TopoDS_Face>* left,
                    bool forNow, bool namesAll = true, bool isJudged = false) {
  if (left) left->clear();
  if (faces.empty()) throw KernelFailure("no face to remove");
  const TopoDS_Shape solid = OnlySolidOf(body);
  if (solid.IsNull()) throw KernelFailure("faces come off one solid at a time");
  FaceNet net(solid);
  std::map<int, TopoDS_Face> given;
  std::set<int> waiting;
  for (const TopoDS_Face& face : faces) {
    const int index = face.IsNull() ? -1 : net.FindFace(face);
    if (index < 0) throw KernelFailure("the face does not belong to the solid", {face});
    given[index] = face, waiting.insert(index);
  }

  KernelResult steps;
  const std::vector<Group> groups = GroupsOf(net, waiting);
  const bool someMayStay = left && !forNow;
  std::optional<EditEffort> effort;  // what goes has to be judged in the end
  if (someMayStay) effort.emplace(Most * EditEffort::Left(EditEffort::Enough));
  bool tidy = true;
  std::vector<TopoDS_Shape> parted, beside;
  const std::vector<Group> hard =
      CloseAll(net, groups, forNow, someMayStay, *steps.history, tidy, beside, forNow || left ? nullptr : &parted);
  steps.shape = net.Solid();
  if (!forNow && !beside.empty()) {
    const TopTools_IndexedMapOfShape edges = CellsIn(steps.shape, TopAbs_EDGE);
    std::ranges::copy_if(beside, std::back_inserter(parted), [&](const auto& edge) { return edges.Contains(edge); });
  }
  RefuseToPart(solid, steps.shape, faces);
  if (!parted.empty()) steps.Then(Simplify(steps.shape, SameSurfaceGap, parted));
  if (isJudged && hard.size() < groups.size()) {
    effort.reset();
    if (!std::exchange(tidy, true)) steps.Then(ToNormalForm(steps.shape));
    if (!RemovalIsSound(body, steps, false)) throw SpoiltFailure(Crossing, {faces.begin(), faces.end()});
    effort.emplace(Most * EditEffort::Left(EditEffort::Enough));
  }
  const std::vector<TopoDS_Shape> stuck =
      RemovalByKernel(net, given, forNow, someMayStay).Run(hard, namesAll, isJudged, steps);
  effort.reset();
  if (!isJudged || EditEffort::IsStopped() || stuck.size() == given.size()) EditEffort::RefuseWhenSpent();
  if (!stuck.empty() && (!left || stuck.size() == given.size())) {
    if (std::all_of(hard.begin(), hard.end(), [](const Group& group) { return group.isBlocked || group.isTwisted; }))
      throw CrossingFailure(Crossing, stuck);
    throw KernelFailure("the faces around cannot close the gap", stuck);
  }
  for (const TopoDS_Shape& face : stuck) left->push_back(TopoDS::Face(face));
  if (!tidy) steps.Then(ToNormalForm(steps.shape));
  return steps;
}

// Some gaps seem closed and spoil the whole. So that they do not hold the others back, these are closed half by half,
// until the bad ones are alone or time is up.
KernelResult RemoveWhatCanGo(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces,
                             std::vector<TopoDS_Face>& left, double end) {
  std::exception_ptr reason;
  try {
    return Remove(body, faces, &left, false, true, true);
  } catch (const ApartFailure&) {
    reason = std::current_exception();
  } catch (const SpoiltFailure&) {
    reason = std::current_exception();
  }
  const FaceNet net(OnlySolidOf(body));
  std::set<int> waiting;
  for (const TopoDS_Face& face : faces) waiting.insert(net.FindFace(face));
  for (const TopoDS_Face& face : left) waiting.erase(net.FindFace(face));  // one try is enough
  const std::vector<Group> groups = GroupsOf(net, waiting);
  if (groups.size() < 2 || EditEffort::Worked() > end) std::rethrow_exception(reason);
  KernelResult steps{body};
  const auto middle = groups.begin() + groups.size() / 2;
  for (const auto& [first, last] : {std::pair(groups.begin(), middle), std::pair(middle, groups.end())}) {
    std::vector<TopoDS_Face> half, now, stuck;
    for (auto group = first; group != last; ++group)
      for (const int face : group->faces) {
        const TopoDS_Shape image = ImageOf(net.Face(face), *steps.history);
        if (!image.IsNull()) half.push_back(net.Face(face)), now.push_back(TopoDS::Face(image));
      }
    if (now.empty()) continue;
    try {
      steps.Then(RemoveWhatCanGo(steps.shape, now, stuck, end));
    } catch (const KernelFailure&) {  // what has gone stays gone, however long the others take
      if (EditEffort::IsStopped()) throw;
      stuck = now;
    }
    for (size_t i = 0; i < now.size(); i++)
      if (HasCell(stuck, now[i])) left.push_back(half[i]);
  }
  if (left.size() == faces.size()) std::rethrow_exception(reason);
  return steps;
}

// How far the faces that end at the given ones on both sides reach around their surface, as those beside the grooves of
// a shaft: the widest one alone, and with its like.
struct Ring {
  double widest = 0, together = 0;
};
Ring RingAround(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  constexpr double MostAround = 0.9;  // for the sides of a groove that winds around the axis
  const FaceGraph graph(solid);
  std::map<int, std::pair<double, double>> borders;  // where around the faces beside they lie along these
  for (const TopoDS_Face& face : faces) {
    const int own = graph.FindFace(face);
    if (own < 0) return {};
    for (const int link : graph.LinksOf(own)) {
      const int other = graph.Across(link, own);
      const auto [image, first, last] = other < 0 ? ImagePiece() : ImageOn(graph.Face(other), graph.Links()[link].edge);
      if (image.IsNull()) continue;
      const gp_Vec around = FirstDerivatives(graph.Face(other), image->Value((first + last) / 2)).u;
      const gp_Dir along = TangentAt(graph.Links()[link].edge, (first + last) / 2);
      if (std::abs(around * along) > MostAround * around.Magnitude()) continue;  // it only ends the face
      auto& [low, high] = borders.try_emplace(other, 1e100, -1e100).first->second;
      for (const double t : {first, (first + last) / 2, last})
        low = std::min(low, image->Value(t).X()), high = std::max(high, image->Value(t).X());
    }
  }
  constexpr double Slack = 1e-6;
  Ring ring;
  std::vector<std::pair<TopoDS_Face, double>> pieces;
  for (const auto& [index, reach] : borders) {
    const TopoDS_Face& beside = graph.Face(index);
    const GeomAbs_SurfaceType type = BRepAdaptor_Surface(beside, false).GetType();
    if (type != GeomAbs_Cylinder && type != GeomAbs_Cone) continue;
    const FaceRange range(beside);
    if (reach.first > range.u1 + Slack || reach.second < range.u2 - Slack) continue;
    const auto same =
        std::ranges::find_if(pieces, [&](const auto& piece) { return OnSameSurface(piece.first, beside); });
    double& together = same == pieces.end() ? pieces.emplace_back(beside, 0).second : same->second;
    together += range.Turn();
    ring.widest = std::max(ring.widest, range.Turn());
    ring.together = std::max(ring.together, together);
  }
  return ring;
}

constexpr double HALF_ROUND = M_PI + 1e-9;

// Divided, a ring can close its last gap. Where it was divided, it becomes one again as far as halves allow.
KernelResult CloseRing(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  KernelResult result = DivideWideFaces(solid);
  const TopTools_IndexedMapOfShape known = CellsIn(solid, TopAbs_EDGE);
  const FaceGraph divided(result.shape);
  std::vector<TopoDS_Edge> seams;
  for (const FaceGraph::Link& link : divided.Links())
    if (!known.Contains(link.edge) && PartsOneSurface(divided, link)) seams.push_back(link.edge);
  result.Then(Remove(result.shape, ImagesOf(faces, *result.history), nullptr, false));
  result.Then(WithoutSeams(result.shape, ImagesOf(seams, *result.history)));
  return result;
}

// Closes what stays of a ring once the other faces are gone.
KernelResult WithLastGapClosed(const TopoDS_Shape& solid, const KernelResult& removed,
                               const std::vector<TopoDS_Face>& standing) {
  const std::vector<TopoDS_Face> last = ImagesOf(standing, *removed.history);
  if (last.empty() || RingAround(removed.shape, last).widest < HALF_ROUND) throw CrossingOf(standing);
  KernelResult result;
  result.Then(removed);
  result.Then(CloseRing(removed.shape, last));
  if (!RemovalIsSound(solid, result, false)) throw CrossingOf(standing);
  return result;
}

KernelResult RemoveFromRing(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, bool isOnePiece) {
  KernelResult result{solid};
  std::vector<TopoDS_Face> last = faces;
  if (!isOnePiece) result = Remove(solid, faces, &last, false);
  return WithLastGapClosed(solid, result, last);
}

std::optional<KernelResult> RemoveByCells(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                          bool comeBack) {
  const std::optional<KernelResult> closed = CloseByCells(solid, faces);
  const bool isRight = closed && !OnlySolidOf(closed->shape).IsNull() && ChangeIsSound(solid, closed->shape) &&
                       !SpoilsOthers(solid, faces, *closed, comeBack) && RemovalIsSound(solid, *closed, false);
  return isRight ? closed : std::nullopt;
}

// Pieces of one round wall together: a hole that cut a rib in two down to its foot has left them, and neither goes
// alone. Groups without a like are left out.
std::vector<std::vector<int>> PartedWalls(const FaceNet& net, const std::vector<std::vector<int>>& groups) {
  std::vector<std::vector<int>> walls;
  std::set<size_t> joined;
  for (size_t i = 0; i < groups.size(); i++) {
    const TopoDS_Face& piece = net.Face(groups[i].front());
    if (joined.contains(i) || FormOf(piece).kind != SurfaceKind::Cylinder) continue;
    std::vector<int> wall = groups[i];
    for (size_t j = i + 1; j < groups.size(); j++)
      if (OnSameSurface(piece, net.Face(groups[j].front())) && joined.insert(j).second)
        wall.insert(wall.end(), groups[j].begin(), groups[j].end());
    if (wall.size() > groups[i].size()) walls.push_back(wall);
  }
  return walls;
}

// Pairs of flat walls that look at each other, as those of a slit that opens into a bore: neither goes alone.
std::vector<std::vector<int>> FacingWalls(const FaceNet& net, const std::vector<std::vector<int>>& groups) {
  std::vector<std::vector<int>> pairs;
  std::set<size_t> joined;
  for (size_t i = 0; i < groups.size(); i++) {
    const TopoDS_Face& wall = net.Face(groups[i].front());
    if (joined.contains(i) || !IsFlat(wall)) continue;
    const gp_Pnt from = InnerPoint(wall);
    const gp_Dir out = OutwardNormal(wall, from);
    double nearest = std::numeric_limits<double>::max();
    size_t opposite = i;
    for (size_t j = i + 1; j < groups.size(); j++) {
      const TopoDS_Face& other = net.Face(groups[j].front());
      if (joined.contains(j) || !IsFlat(other) || !out.IsOpposite(PlaneNear(other).Axis().Direction(), SameDirection))
        continue;
      const double apart = gp_Vec(from, InnerPoint(other)) * gp_Vec(out);
      if (apart <= 0 || apart >= nearest || LocateInFace(other, from.Translated(gp_Vec(out) * apart)) > 0) continue;
      nearest = apart, opposite = j;
    }
    if (opposite == i) continue;
    joined.insert(opposite);
    pairs.push_back(groups[i]);
    pairs.back().insert(pairs.back().end(), groups[opposite].begin(), groups[opposite].end());
  }
  return pairs;
}

// For gaps that the neighbours do not close: `left` keeps those that `close` does not close either. It gets the solid
// as it is now, its net and the faces in there.
template <class Close>
void RemoveRest(const TopoDS_Shape& before, KernelResult& removed, std::vector<TopoDS_Face>& left, HopelessGaps::By by,
                const Close& close) {
  const FaceNet net(OnlySolidOf(before));
  std::set<int> waiting = NumbersIn(net, left);
  if (waiting.empty()) return;
  const auto closes = [&](const std::vector<int>& group, size_t count) {
    const auto search = [&] {
      const FaceNet now(OnlySolidOf(removed.shape));
      const std::set<int> numbers = NumbersIn(now, ImagesOf(FacesOf(net, group), *removed.history));
      std::vector<int> own(numbers.begin(), numbers.end());
      const auto closeAll = [&](const std::vector<int>& all) -> std::optional<KernelResult> {
        return all.empty() ? std::nullopt : close(removed.shape, now, all);
      };
      const std::optional<KernelResult> closed = closeAll(own);
      return closed ? closed : CloseWithIslands(now, own, closeAll);
    };
    const auto closed = RunWithin(ShareOfEach(count, Most), TaskOf("CloseRest", net, group) << static_cast<int>(by),
                                  [&] { return HopelessGaps::Run(GapOf(by, net, group), search); });
    if (!closed) return false;
    removed.Then(*closed);
    for (const int face : group) waiting.erase(face);
    return true;
  };
  std::vector<std::vector<int>> standing;
  const std::vector<Group> groups = GroupsOf(net, waiting);
  for (const Group& group : groups)
    if (!closes(group.faces, groups.size())) standing.push_back(group.faces);
  for (const auto& join : {PartedWalls, FacingWalls}) {
    const std::vector<std::vector<int>> walls = join(net, standing);
    for (const std::vector<int>& wall : walls) closes(wall, walls.size());
  }
  left = FacesOf(net, {waiting.begin(), waiting.end()});
}

void RemoveRestByCells(const TopoDS_Shape& before, KernelResult& removed, std::vector<TopoDS_Face>& left,
                       bool comeBack) {
  const auto by = comeBack ? HopelessGaps::By::CellsBesideAll : HopelessGaps::By::Cells;
  RemoveRest(before, removed, left, by, [&](const TopoDS_Shape& solid, const FaceNet& net, const auto& faces) {
    return RemoveByCells(solid, FacesOf(net, faces), comeBack);
  });
}

void RemoveRestByKernel(const TopoDS_Shape& before, KernelResult& removed, std::vector<TopoDS_Face>& left, bool) {
  const auto close = [](const TopoDS_Shape& solid, const FaceNet& net, const auto& faces) {
    const auto closed = RemoverHasNoEnd(net, faces) ? std::nullopt : RemoveByKernel(solid, FacesOf(net, faces));
    return closed && RemovalIsSound(solid, *closed, false) ? closed : std::nullopt;
  };
  RemoveRest(before, removed, left, HopelessGaps::By::Kernel, close);
}

KernelResult RemoveAsFarAsPossible(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                   std::vector<TopoDS_Face>& left, bool comeBack);

// Where faces that touch cannot go together, the largest one stays, such as a side beside its rounds, and no longer
// holds the others back.
void RemoveBesideLargest(const TopoDS_Shape& before, KernelResult& removed, std::vector<TopoDS_Face>& left,
                         bool comeBack) {
  constexpr size_t Few = 12;  // each of them may take a search of its own
  const FaceNet net(OnlySolidOf(before));
  std::set<int> waiting = NumbersIn(net, left);
  if (waiting.empty()) return;
  left.clear();
  for (const Group& group : GroupsOf(net, waiting)) {
    std::vector<TopoDS_Face> faces = FacesOf(net, group.faces);
    if (faces.size() < 2 || faces.size() > Few) {
      left.insert(left.end(), faces.begin(), faces.end());
      continue;
    }
    std::ranges::iter_swap(faces.begin(), std::ranges::max_element(faces, {}, AreaOf));
    left.push_back(faces.front());
    const std::vector<TopoDS_Face> others(faces.begin() + 1, faces.end());
    const BRepTools_History steps = *removed.history;
    std::vector<TopoDS_Face> now = ImagesOf(others, steps), stuck;
    try {
      removed.Then(RemoveAsFarAsPossible(removed.shape, now, stuck, comeBack));
    } catch (const KernelFailure&) {
      EditEffort::RefuseWhenSpent();
      stuck = now;
    }
    std::ranges::copy(FacesThatBecame(stuck, others, steps), std::back_inserter(left));
  }
}

// Those that hang on one of the others, within its outer border, as the bore of a pipe does on its end.
std::set<int> WithinOthers(const FaceNet& net, const std::vector<int>& group) {
  const std::set<int> all(group.begin(), group.end());
  std::set<int> within;
  for (const int face : group) {
    const TopoDS_Wire outer = BRepTools::OuterWire(net.Face(face));
    std::vector<int> beyond;
    const auto add = [&](const TopoDS_Shape& borders, int from) {
      for (const TopoDS_Edge& edge : EachEdge(borders))
        if (const int next = net.Across(edge, from); next != face && all.contains(next) && within.insert(next).second)
          beyond.push_back(next);
    };
    for (const TopoDS_Shape& wire : EachPart(net.Face(face)))
      if (!wire.IsSame(outer)) add(wire, face);
    for (size_t i = 0; i < beyond.size(); i++) add(net.Face(beyond[i]), beyond[i]);
  }
  return within;
}

// A pipe on a dome both adds and takes away there: its bore closes first, then what is solid goes.
void RemoveFromWithin(const TopoDS_Shape& before, KernelResult& removed, std::vector<TopoDS_Face>& left,
                      bool comeBack) {
  const FaceNet net(OnlySolidOf(before));
  std::set<int> waiting = NumbersIn(net, left);
  if (waiting.empty()) return;
  for (const Group& group : GroupsOf(net, waiting)) {
    const std::set<int> within = WithinOthers(net, group.faces);
    if (within.empty() || within.size() == group.faces.size()) continue;
    KernelResult both;
    both.Then(removed);
    std::vector<TopoDS_Face> stuck;
    try {
      for (const bool isWithin : {true, false}) {
        std::vector<TopoDS_Face> part;
        for (const int face : group.faces)
          if (within.contains(face) == isWithin) part.push_back(net.Face(face));
        if (stuck.empty()) both.Then(RemoveAsFarAsPossible(both.shape, ImagesOf(part, *both.history), stuck, comeBack));
      }
    } catch (const KernelFailure&) {
      EditEffort::RefuseWhenSpent();
      continue;
    }
    if (!stuck.empty()) continue;
    removed = both;
    std::erase_if(left, [&](const TopoDS_Face& face) { return std::ranges::count(group.faces, net.FindFace(face)); });
  }
}

KernelResult RemoveAsFarAsPossible(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                   std::vector<TopoDS_Face>& left, bool comeBack) {
  KernelResult removed{solid};
  std::exception_ptr reason;
  try {
    removed = RemoveWhatCanGo(solid, faces, left, EditEffort::Worked() + PATIENCE_FOR_ALL);
  } catch (const KernelFailure&) {
    reason = std::current_exception();
    left = faces;
  }
  if (left.empty()) return removed;
  // What has gone stays gone, however long the others take.
  int way = 0;
  const auto removeMore = [&](const auto& remove) {
    const ToleranceGuard tolerances(removed.shape);  // in vain, a way changes nothing of what stays
    KernelResult more;
    more.Then(removed);
    std::vector<TopoDS_Face> rest = left;
    const auto work = [&] { return remove(more, rest), true; };
    const bool isDone = RunWithin(Most, WorkTask("RemoveMore") << removed.shape << left << way++, work);
    if (isDone && rest.size() < left.size()) removed = tolerances.Separated(more), left = rest;
  };
  try {
    removeMore([&](KernelResult& all, std::vector<TopoDS_Face>& rest) {
      all = WithLastGapClosed(solid, removed, rest);
      rest.clear();
    });
  } catch (const KernelFailure&) {  // most solids are no rings
  }
  if (left.empty()) return removed;
  for (const auto& way : {RemoveRestByKernel, RemoveFromWithin, RemoveRestByCells, RemoveBesideLargest})
    removeMore([&](KernelResult& more, std::vector<TopoDS_Face>& rest) { way(solid, more, rest, comeBack); });
  if (reason && left.size() == faces.size()) std::rethrow_exception(reason);
  return removed;
}

KernelResult RemoveFrom(const TopoDS_Shape& body, const std::vector<TopoDS_Face>& faces, std::vector<TopoDS_Face>* left,
                        bool forNow, bool comeBack, bool namesAll = true) {
  if (!IsSkin(body) || faces.empty()) {
    if (left && !forNow) return RemoveAsFarAsPossible(body, faces, *left, comeBack);
    try {
      const KernelResult removed = Remove(body, faces, left, forNow, namesAll);
      if (!RemovalIsSound(body, removed, forNow)) throw CrossingOf(faces);
      return removed;
    } catch (const KernelFailure&) {
      if (left || forNow) throw;
      try {
        const Ring ring = RingAround(body, faces);
        if (ring.together >= HALF_ROUND) return RemoveFromRing(body, faces, ring.widest >= HALF_ROUND);
      } catch (const KernelFailure&) {  // the first reason counts
      }
      KernelResult closed{body};
      std::vector<TopoDS_Face> rest = faces;
      RemoveRestByCells(body, closed, rest, comeBack);
      if (rest.empty()) return closed;
      throw;
    }
  }
  return RemoveFromSkin(body, faces, left, [&](const auto& solid, const auto& given, std::vector<TopoDS_Face>* stuck) {
    return Remove(solid, given, stuck, forNow);
  });
}

}  // namespace

// `removeFrom` takes faces off one solid.
template <class RemoveFrom>
static KernelResult RemoveFromOnlySolid(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                        std::vector<TopoDS_Face>* left, const RemoveFrom& removeFrom) {
  const ToleranceGuard tolerances(solid);
  KernelResult removed = tolerances.Separated(RemoveBesideOpenings(solid, faces, left, removeFrom));
  const TopoDS_Shape only = OnlySolidOf(solid);
  if (only.IsNull() || only.IsSame(solid)) return removed;
  std::vector<TopoDS_Shape> all{removed.shape};  // wires beside it stay
  for (const TopoDS_Shape& part : EachPart(solid))
    if (OnlySolidOf(part).IsNull()) all.push_back(part);
  if (all.size() > 1) removed.shape = CompoundOf(all);
  return removed;
}

KernelResult RemoveFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                         std::vector<TopoDS_Face>* left, bool comeBack) {
  const auto removeFrom = [&](const TopoDS_Shape& from, const std::vector<TopoDS_Face>& those,
                              std::vector<TopoDS_Face>* stuck) {
    return RemoveFrom(from, those, stuck, false, comeBack);
  };
  const auto remove = [&] { return RemoveFromOnlySolid(solid, faces, left, removeFrom); };
  return (WorkTask("RemoveFaces") << solid << faces << (left != nullptr) << comeBack).Answer(remove, left);
}

KernelResult RemoveQuickly(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                           std::vector<TopoDS_Face>& left) {
  const auto removeFrom = [&](const TopoDS_Shape& from, const std::vector<TopoDS_Face>& those,
                              std::vector<TopoDS_Face>* stuck) {
    return RemoveWhatCanGo(from, those, *stuck, EditEffort::Worked() + PATIENCE_FOR_ALL);
  };
  return RemoveFromOnlySolid(solid, faces, &left, removeFrom);
}

KernelResult RemoveUpToOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces) {
  return (WorkTask("RemoveUpToOthers") << solid << faces).Answer([&] {
    const KernelFailure refusal("the faces around cannot close the gap", {faces.begin(), faces.end()});
    const TopoDS_Shape only = OnlySolidOf(solid);
    if (only.IsNull() || IsSkin(solid)) throw refusal;
    const FaceNet net(only);
    KernelResult result{solid};
    for (const Group& group : GroupsOf(net, NumbersIn(net, faces))) {
      std::vector<TopoDS_Face> own;
      for (const int face : group.faces) own.push_back(net.Face(face));
      const std::vector<TopoDS_Face> now = ImagesOf(own, *result.history);
      if (now.empty()) continue;  // gone with an earlier gap, as the other side of a slit
      const auto closed = CloseUpToOthers(result.shape, now);
      if (!closed || OnlySolidOf(closed->shape).IsNull() || !ChangeIsSound(result.shape, closed->shape)) throw refusal;
      result.Then(*closed);
    }
    if (!RemovalIsSound(solid, result, false)) throw refusal;
    return result;
  });
}

std::optional<KernelResult> RemoveCrossedForms(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces,
                                               bool neighboursClose) {
  const TopoDS_Shape only = OnlySolidOf(solid);
  if (only.IsNull() || IsSkin(solid)) return {};
  const FaceNet net(only);
  KernelResult result{solid};
  std::vector<TopoDS_Face> others;
  for (const Group& group : GroupsOf(net, NumbersIn(net, faces))) {
    const std::vector<TopoDS_Face> own = FacesOf(net, group.faces), now = ImagesOf(own, *result.history);
    const auto closed = now.empty() ? std::nullopt : CloseAtOwnWalls(result.shape, now, neighboursClose);
    if (closed && !OnlySolidOf(closed->shape).IsNull() && ChangeIsSound(result.shape, closed->shape))
      result.Then(*closed);
    else
      others.insert(others.end(), own.begin(), own.end());
  }
  if (result.shape.IsSame(solid) || !RemovalIsSound(solid, result, false)) return {};
  faces = ImagesOf(others, *result.history);
  return result;
}

KernelResult RemoveFacesForNow(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, bool namesAll) {
  std::vector<TopoDS_Face> inAnyOrder = faces;  // the ways of an edit name the same ones in another
  std::ranges::sort(inAnyOrder, {}, [](const TopoDS_Face& face) { return face.TShape().get(); });
  return (WorkTask("RemoveFacesForNow") << solid << inAnyOrder << namesAll).Answer([&] {
    const ToleranceGuard tolerances(solid);
    const auto removeFrom = [&](const TopoDS_Shape& from, const std::vector<TopoDS_Face>& those, auto*) {
      return RemoveFrom(from, those, nullptr, true, true, namesAll);
    };
    return tolerances.Separated(RemoveBesideOpenings(solid, faces, nullptr, removeFrom));
  });
}

}  // namespace kernel
