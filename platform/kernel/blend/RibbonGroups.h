#pragma once
// Ribbons of a blend, group by group: solid by solid, those that cannot touch, one after the other. `Ribbon` is a
// FilletRibbon or a ChamferRibbon.

#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>

#include "BlendKernel.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinAsSolidKernel.h"

inline namespace kernel {

template <class Ribbon>
std::vector<TopoDS_Shape> EdgesOf(const std::vector<Ribbon>& ribbons) {
  std::vector<TopoDS_Shape> edges;
  for (const Ribbon& ribbon : ribbons) edges.insert(edges.end(), ribbon.edges.begin(), ribbon.edges.end());
  return edges;
}

// The edges, and those that run on from them smoothly, each once: all that gets rounds or bevels.
template <class Ribbon>
std::vector<TopoDS_Edge> AllEdgesOf(const FaceGraph& graph, const std::vector<Ribbon>& ribbons) {
  std::vector<TopoDS_Edge> edges;
  TopTools_MapOfShape seen;
  for (const Ribbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges)
      if (!seen.Contains(edge))
        for (const TopoDS_Edge& next : SmoothChain(graph, edge))
          if (seen.Add(next)) edges.push_back(next);
  return edges;
}

// The box around all that, and somewhat more.
template <class Ribbon>
Bnd_Box BoxAround(const FaceGraph& graph, const std::vector<Ribbon>& ribbons, double room) {
  Bnd_Box box;
  for (const TopoDS_Edge& next : AllEdgesOf(graph, ribbons)) box.Add(BoxOf(next));
  box.Enlarge(room);
  return box;
}

inline void Follow(FilletRibbon&, const BRepTools_History&) {}
inline void Follow(ChamferRibbon& ribbon, const BRepTools_History& way) {
  for (TopoDS_Face& face : ribbon.faces) face = TopoDS::Face(ImageOf(face, way));
}

// What stands beside each other in a body: solids, skins, wires.
inline std::vector<TopoDS_Shape> PartsOf(const TopoDS_Shape& body) {
  if (body.ShapeType() > TopAbs_COMPSOLID) return {body};
  std::vector<TopoDS_Shape> parts;
  for (const TopoDS_Shape& it : EachPart(body))
    for (const TopoDS_Shape& part : PartsOf(it)) parts.push_back(part);
  return parts;
}

// An edit may have cut a body into several solids; others have skins beside them.
template <class Ribbon>
KernelResult BlendParts(const std::vector<TopoDS_Shape>& parts, const std::vector<Ribbon>& ribbons,
                        const std::function<KernelResult(const TopoDS_Shape&, const std::vector<Ribbon>&)>& blend) {
  KernelResult steps;
  std::vector<TopoDS_Shape> all;
  for (const TopoDS_Shape& part : parts) {
    const TopTools_IndexedMapOfShape edges = CellsIn(part, TopAbs_EDGE);
    std::vector<Ribbon> own = ribbons;
    for (Ribbon& ribbon : own)
      std::erase_if(ribbon.edges, [&](const TopoDS_Edge& edge) { return !edges.Contains(edge); });
    std::erase_if(own, [](const Ribbon& ribbon) { return ribbon.edges.empty(); });
    if (!own.empty()) steps.Then(blend(part, own));
    all.push_back(own.empty() ? part : steps.shape);
  }
  steps.shape = CompoundOf(all);
  return steps;
}

// Whether earlier ribbons ran over an edge: it continues one of theirs, with a small bend or beyond a groove at most.
inline bool IsReachedBy(const std::vector<TopoDS_Edge>& done, const TopoDS_Edge& edge) {
  constexpr double Ahead = 0.9;  // the cosine of an angle
  const gp_Pnt middle = PointAt(edge, 0.5);
  const gp_Dir along = TangentAt(edge, ParameterAt(edge, 0.5));
  return std::ranges::any_of(done, [&](const TopoDS_Edge& other) {
    return std::ranges::any_of(std::array{0., 1.}, [&](double end) {
      const gp_Dir out = TangentAt(other, ParameterAt(other, end));
      const gp_Vec way(PointAt(other, end), middle);
      return std::abs(out.Dot(along)) > Ahead && std::abs(way.Dot(out)) > Ahead * way.Magnitude();
    });
  });
}

template <class Ribbon>
KernelResult InOrder(const TopoDS_Shape& solid, const std::vector<std::vector<Ribbon>>& groups,
                     const std::function<KernelResult(const TopoDS_Shape&, const std::vector<Ribbon>&)>& blend) {
  KernelResult steps{solid};
  std::vector<TopoDS_Edge> done;
  for (const std::vector<Ribbon>& group : groups) {
    std::vector<Ribbon> now;
    const TopTools_IndexedMapOfShape left = CellsIn(steps.shape, TopAbs_EDGE);
    for (const Ribbon& original : group) {
      Ribbon ribbon = original;
      ribbon.edges = ImagesOf(ribbon.edges, *steps.history);
      std::erase_if(ribbon.edges, [&](const TopoDS_Edge& edge) { return !left.Contains(edge); });
      if (ribbon.edges.empty()) {
        if (!std::ranges::all_of(original.edges, [&](const TopoDS_Edge& edge) { return IsReachedBy(done, edge); }))
          throw KernelFailure("other ribbons leave nothing of an edge", EdgesOf(group));
        continue;
      }
      Follow(ribbon, *steps.history);
      now.push_back(ribbon);
    }
    for (const Ribbon& ribbon : group) done.insert(done.end(), ribbon.edges.begin(), ribbon.edges.end());
    if (now.empty()) continue;
    try {
      steps.Then(blend(steps.shape, now));
    } catch (const KernelFailure& failure) {
      if (&group == &groups.front()) throw;
      throw KernelFailure(failure.reason, EdgesOf(group));  // what it names is not in the input
    }
  }
  return steps;
}

// Ribbons that cannot touch. The builder looks at all edges of a large face again for each ribbon on it, so that many
// groups are built sooner one by one, on what lies around each.
template <class Ribbon>
std::vector<std::vector<Ribbon>> GroupsApart(const FaceGraph& graph, const std::vector<Ribbon>& ribbons, double reach) {
  constexpr size_t FEW = 50;
  if (ribbons.size() <= FEW) return {ribbons};
  std::vector<std::pair<Bnd_Box, std::vector<Ribbon>>> groups;
  for (const Ribbon& ribbon : ribbons) {
    std::pair<Bnd_Box, std::vector<Ribbon>> joined{BoxAround<Ribbon>(graph, {ribbon}, 2 * reach), {ribbon}};
    for (size_t i = 0; i < groups.size();)
      if (groups[i].first.IsOut(joined.first)) {
        i++;
      } else {
        joined.first.Add(groups[i].first);
        joined.second.insert(joined.second.begin(), groups[i].second.begin(), groups[i].second.end());
        groups.erase(groups.begin() + static_cast<std::ptrdiff_t>(i));
        i = 0;  // it may reach further now
      }
    groups.push_back(std::move(joined));
  }
  std::vector<std::vector<Ribbon>> apart;
  for (auto& [box, members] : groups) apart.push_back(std::move(members));
  return apart;
}

// Ribbons that meet at corners, or across a side that both take something of, each time with all that meet them.
template <class Ribbon>
std::vector<std::vector<Ribbon>> GroupsThatMeet(const FaceGraph& graph, const std::vector<Ribbon>& ribbons,
                                                double reach) {
  struct Stretch {
    FaceGraph::Link link;
    Bnd_Box box;
  };
  const auto meet = [](const Stretch& a, const Stretch& b) {
    const auto ends = [&](int corner) { return corner == b.link.start || corner == b.link.end; };
    const auto bounds = [&](int face) { return face == b.link.first || face == b.link.second; };
    return ends(a.link.start) || ends(a.link.end) ||
           ((bounds(a.link.first) || bounds(a.link.second)) && !a.box.IsOut(b.box));
  };
  std::vector<std::vector<Stretch>> stretches;  // of each ribbon
  Groups joined(ribbons.size());
  for (const Ribbon& ribbon : ribbons) {
    std::vector<Stretch>& own = stretches.emplace_back();
    for (const TopoDS_Edge& next : AllEdgesOf<Ribbon>(graph, {ribbon})) {
      own.push_back({graph.Links()[graph.FindLink(next)], BoxOf(next)});
      own.back().box.Enlarge(reach);
    }
    const auto meetsOwn = [&](const Stretch& each) {
      return std::ranges::any_of(own, [&](const Stretch& one) { return meet(one, each); });
    };
    const int last = int(stretches.size()) - 1;
    for (int before = 0; before < last; before++)
      if (std::ranges::any_of(stretches[before], meetsOwn)) joined.Join(before, last);
  }
  std::vector<std::vector<int>> groups = joined.Members();
  std::ranges::sort(groups, {}, [](const std::vector<int>& members) { return members.back(); });
  std::vector<std::vector<Ribbon>> apart;
  for (const std::vector<int>& members : groups) {
    apart.emplace_back();
    for (const int i : members) apart.back().push_back(ribbons[i]);
  }
  return apart;
}

}  // namespace kernel
