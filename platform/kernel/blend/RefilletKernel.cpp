/*
 * Takes fillets off a solid, keeps the bare edges and radii they had, and rounds those edges again
 * after an edit. Both constructors recognise the fillets and hand them to Lift, which removes
 * their faces and stores a Step for each group. Advance adds a later change to _Now and to the
 * history of each stored step, so that edges noted at a removal can still be found. PutBack works
 * from the last step to the first and empties the list, so SetDepth and Rounds have to come before
 * it.
 */
#include "RefilletKernel.h"

#include <TopTools_MapOfShape.hxx>
#include <cmath>
#include <map>
#include <ranges>
#include <tuple>

#include "Cells.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

// Start and end of an edge as it is oriented.
std::pair<gp_Pnt, gp_Pnt> EndsOf(const TopoDS_Edge& edge) {
  return {BRep_Tool::Pnt(TopExp::FirstVertex(edge, true)), BRep_Tool::Pnt(TopExp::LastVertex(edge, true))};
}

// The edges that came back where a ribbon was: new ones between its supports.
std::vector<TopoDS_Edge> EdgesUnder(const Fillets& fillets, const Ribbon& ribbon, const FaceGraph& before,
                                    const FaceGraph& after, const KernelResult& sinceInput,
                                    const KernelResult& removal) {
  std::vector<TopoDS_Edge> edges;
  for (int index : ribbon.bones) {
    const Bone& bone = fillets.bones[index];
    // The supports are faces of the input, so they go through two histories: up to the shape
    // before this removal, then through the removal itself, which the first does not contain yet.
    std::vector<TopoDS_Face> sides[2];
    for (int side : {0, 1})
      sides[side] = ImagesOf(ImagesOf(bone.supports[side], *sinceInput.history), *removal.history);
    const std::set<int> others = NumbersOf(after, sides[1]);
    for (const TopoDS_Face& face : sides[0]) {
      const int one = after.FindFace(face);
      if (one < 0) continue;
      for (const auto [link, other] : after.Around(one)) {
        const TopoDS_Edge& edge = after.Edge(link);
        // An edge known before the removal only borders on the gap, and a smooth one has no angle
        // to round.
        if (other >= 0 && other != one && others.contains(other) && before.FindLink(edge) < 0 &&
            KindOfEdge(after, link) != EdgeKind::Smooth)
          AddOnce(edges, edge);
      }
    }
  }
  return edges;
}

// The faces, and the supports of all fillets that run under those resting on them.
std::vector<TopoDS_Face> WithEarlier(const Fillets& fillets, const std::vector<FilletStep>& steps,
                                     std::vector<TopoDS_Face> supports) {
  for (const FilletStep& step : steps)
    for (const auto& [later, earlier] : fillets.over)
      if (std::find(step.ribbons.begin(), step.ribbons.end(), later) != step.ribbons.end()) {
        const std::vector<TopoDS_Face>& more = fillets.bones[fillets.ribbons[earlier].bones[0]].supports[0];
        supports.insert(supports.end(), more.begin(), more.end());
      }
  return supports;
}

}  // namespace

LiftedFillets::LiftedFillets(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& supports) {
  _Now.shape = solid;
  const Fillets fillets = RecogniseFillets(solid);
  const std::vector<FilletStep> steps = FilletsOn(fillets, supports);
  try {
    // Each step is removed from the solid that the one before it left; Lift follows the faces
    // there through _Now.
    for (const FilletStep& step : steps) Lift(fillets, {step});
  } catch (const KernelFailure&) {
    // Some can only go together with the earlier fillets that they run over.
    const std::vector<FilletStep> all = FilletsOn(fillets, WithEarlier(fillets, steps, supports));
    if (all.size() < 2) throw;
    // Some steps may have gone before one failed, so both the shape and the list start afresh;
    // otherwise those would be lifted twice.
    _Now = {solid};
    _Steps.clear();
    Lift(fillets, all);
  }
}

LiftedFillets::LiftedFillets(const TopoDS_Shape& solid) {
  _Now.shape = solid;
  const Fillets fillets = RecogniseFillets(solid);
  _Over = fillets.over;
  // Where fillets meet in a joint, the bone with the higher step counts as running over those with
  // a lower one.
  for (const Joint& joint : fillets.joints)
    for (std::size_t later = 0; later < joint.bones.size(); ++later)
      for (std::size_t earlier = 0; earlier < joint.bones.size(); ++earlier)
        if (joint.steps[later] > joint.steps[earlier])
          _Over.emplace_back(fillets.bones[joint.bones[later]].ribbon, fillets.bones[joint.bones[earlier]].ribbon);
  std::vector<FilletStep> steps = FilletsOn(fillets, FacesIn(solid));
  // One ribbon of varying radius keeps its whole step on the solid, with the ribbons of constant
  // radius in it.
  std::erase_if(steps, [&](const FilletStep& step) {
    return std::ranges::any_of(step.ribbons, [&](int ribbon) { return !fillets.ribbons[ribbon].radii.empty(); });
  });
  if (!steps.empty()) Lift(fillets, steps);
}

std::vector<LiftedRound> LiftedFillets::Rounds() const {
  std::map<int, int> levels;  // of ribbons: above those that they run over
  for (const Step& step : _Steps)
    for (const int ribbon : step.of.ribbons) levels[ribbon] = 0;
  // Each pass lifts a ribbon above those it runs over, and as many passes as ribbons settle the
  // longest chain. If A runs over B and B over C, they end at levels 2, 1 and 0. The cap keeps the
  // levels in a ring from growing further.
  for (std::size_t i = 0; i < levels.size(); ++i)  // in a ring there is no order
    for (const auto& [later, earlier] : _Over)
      if (levels.contains(later) && levels.contains(earlier))
        levels[later] = std::min(std::max(levels[later], levels[earlier] + 1), static_cast<int>(levels.size()));
  // Inner corners are filled first: what takes off the outer ones may reach them. Large ones leave edges for small
  // ones.
  using Order = std::tuple<int, bool, double>;
  // The keys sort the rounds: low levels first, then inner before outer ones, then large before
  // small, since the size is negative.
  std::map<Order, LiftedRound> rounds;
  for (const Step& step : _Steps | std::views::reverse) {
    std::map<double, Order> orders;  // those of one radius that meet go on together
    const auto sizeOf = [](const Lifted& lifted) { return -std::round(lifted.ribbon.radius / LengthTolerance); };
    for (std::size_t i = 0; i < step.fillets.size(); ++i) {
      const double size = sizeOf(step.fillets[i]);
      // Fillets of one rounded radius within a step share a key, with the highest level among
      // them, and count as convex as soon as one of them is.
      auto& [level, isConvex, same] = orders[size];
      level = std::max(level, levels[step.of.ribbons[i]]), isConvex |= step.fillets[i].convex, same = size;
    }
    LiftedRound* last = nullptr;
    // What remains of these after the loop belongs to no single fillet, such as a patch between
    // several; it goes to the round of the last one.
    std::vector<TopoDS_Face> corners = step.of.faces;
    for (const Lifted& lifted : step.fillets) {
      last = &rounds[orders[sizeOf(lifted)]];
      last->radius = lifted.ribbon.radius;
      for (const TopoDS_Edge& edge : lifted.ribbon.edges)
        last->places.push_back({PointAt(edge, 0.5), PointAt(edge, 0.3), PointAt(edge, 0.7)});
      std::ranges::copy(lifted.faces, std::back_inserter(last->faces));
      std::erase_if(corners, [&](const TopoDS_Face& corner) { return HasCell(lifted.faces, corner); });
    }
    if (last) std::ranges::copy(corners, std::back_inserter(last->faces));
  }
  std::vector<LiftedRound> sorted;
  for (auto& [order, round] : rounds) sorted.push_back(std::move(round));
  return sorted;
}

void LiftedFillets::Lift(const Fillets& fillets, const std::vector<FilletStep>& steps) {
  std::vector<TopoDS_Face> faces;
  for (const FilletStep& step : steps) {
    faces.insert(faces.end(), step.faces.begin(), step.faces.end());
    for (int ribbon : step.ribbons)
      for (int bone : fillets.ribbons[ribbon].bones)
        if (const std::vector<TopoDS_Face>& chamfers = fillets.bones[bone].chamfers; !chamfers.empty())
          throw KernelFailure("a chamfer runs over the fillet", {chamfers.begin(), chamfers.end()});
  }
  const FaceGraph before(_Now.shape);
  const KernelResult removal = RemoveFacesForNow(_Now.shape, Follow(faces));
  const FaceGraph after(removal.shape);
  std::vector<Step> lifted;
  for (const FilletStep& step : steps) {
    lifted.emplace_back().of = step;
    lifted.back().since.shape = removal.shape;
    for (int index : step.ribbons) {
      const Ribbon& ribbon = fillets.ribbons[index];
      const std::vector<TopoDS_Edge> edges = EdgesUnder(fillets, ribbon, before, after, _Now, removal);
      // A failure up to here leaves _Now and _Steps untouched, since both change only at the end.
      if (edges.empty()) throw KernelFailure("the fillet left no edge", {step.faces.begin(), step.faces.end()});
      // The direction is taken from the end nearer to the start of the ribbon. With an edge from x
      // = 0 to x = 10 and a start near x = 10, it points to negative x.
      const auto [from, to] = EndsOf(edges[0]);
      const gp_Vec along =
          ribbon.start.Distance(from) < ribbon.start.Distance(to) ? gp_Vec(from, to) : gp_Vec(to, from);
      std::vector<TopoDS_Face> own;
      for (int bone : ribbon.bones)
        own.insert(own.end(), fillets.bones[bone].faces.begin(), fillets.bones[bone].faces.end());
      lifted.back().fillets.push_back({{edges, ribbon.radius, ribbon.radii}, ribbon.convex, along, own});
    }
  }
  // The new steps begin at the shape after the removal, so they join the list only after this;
  // otherwise the removal would enter their history a second time.
  Advance(removal);
  for (Step& step : lifted) _Steps.push_back(std::move(step));
}

std::vector<TopoDS_Face> LiftedFillets::Follow(const std::vector<TopoDS_Face>& faces) const {
  return ImagesOf(faces, *_Now.history);
}

void LiftedFillets::Advance(const KernelResult& next) {
  _Now.Then(next);
  for (Step& step : _Steps) step.since.Then(next);
}

namespace {

// Faces of the input that a fillet had, and those that it has now.
struct Return {
  std::vector<TopoDS_Face> olds, news;
};

// Compares one inner point of each face; the list must not be empty.
const TopoDS_Face& Nearest(const std::vector<TopoDS_Face>& faces, const TopoDS_Face& to) {
  const auto distance = [middle = InnerPoint(to)](const TopoDS_Face& face) {
    return InnerPoint(face).Distance(middle);
  };
  return *std::ranges::min_element(faces, {}, distance);
}

// A fillet that is back on its edge is the same as before.
void Record(const std::vector<Return>& returns, BRepTools_History& history) {
  // First each new face gets the nearest old one as its origin, then each old face left over gets
  // the nearest new one. With two old faces and one new one, both lead to the new one.
  for (const auto& [olds, news] : returns) {
    if (olds.empty() || news.empty()) continue;
    TopTools_MapOfShape known;
    for (const TopoDS_Face& face : news) {
      const TopoDS_Face& old = Nearest(olds, face);
      history.AddModified(old, face);
      known.Add(old);
    }
    for (const TopoDS_Face& old : olds)
      if (!known.Contains(old)) history.AddModified(old, Nearest(news, old));
  }
}

}  // namespace

void LiftedFillets::SetDepth(double inwards) {
  for (Step& step : _Steps) {
    for (Lifted& lifted : step.fillets) {
      // Going inwards by 1 makes an outer radius of 5 into 4 and an inner one into 6.
      const double growth = lifted.convex ? -inwards : inwards;
      lifted.ribbon.radius += growth;
      for (auto& [at, radius] : lifted.ribbon.radii) radius += growth;
    }
    // One vanishing radius takes the whole fillet away: an outer one that varies from 3 to 0.5
    // would reach -0.5 after 1 inwards.
    std::erase_if(step.fillets, [](const Lifted& lifted) {
      const auto isNone = [](const auto& at) { return at.second < LengthTolerance; };
      return lifted.ribbon.radius < LengthTolerance || std::ranges::any_of(lifted.ribbon.radii, isNone);
    });
  }
}

KernelResult LiftedFillets::PutBack(const KernelResult& edit) {
  Advance(edit);
  std::vector<Return> returns;
  // The last step taken off goes on first, as its edges belong to the barest solid.
  for (; !_Steps.empty(); _Steps.pop_back()) {
    std::vector<FilletRibbon> ribbons;
    std::vector<Return> own;
    for (auto& [ribbon, convex, along, faces] : _Steps.back().fillets) {
      ribbon.edges = ImagesOf(ribbon.edges, *_Steps.back().since.history);
      if (ribbon.edges.empty()) continue;
      const auto [from, to] = EndsOf(ribbon.edges[0]);
      // Varying radii run along the edge, and an edit may have turned it; with a single edge no
      // neighbour shows the direction, so the stored one decides.
      if (ribbon.edges.size() == 1 && gp_Vec(from, to) * along < 0) ribbon.edges[0].Reverse();
      ribbons.push_back(ribbon);
      own.push_back({faces, {}});
    }
    if (ribbons.empty()) continue;
    const KernelResult rounded = Fillet(_Now.shape, ribbons);
    // Later rounds may trim or split faces that earlier ones made, so these are followed into the
    // new shape each time.
    for (Return& each : returns) each.news = ImagesOf(each.news, *rounded.history);
    for (size_t i = 0; i < ribbons.size(); i++)
      for (const TopoDS_Edge& edge : ribbons[i].edges)
        for (const TopoDS_Shape& face : rounded.history->Generated(edge))
          if (face.ShapeType() == TopAbs_FACE) AddOnce(own[i].news, TopoDS::Face(face));
    returns.insert(returns.end(), own.begin(), own.end());
    Advance(rounded);
  }
  // By now the new faces are those of the final shape, which the history from the input has to
  // lead to.
  Record(returns, *_Now.history);
  return _Now;
}

}  // namespace kernel
