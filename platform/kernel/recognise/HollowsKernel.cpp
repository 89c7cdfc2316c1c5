#include "HollowsKernel.h"

#include <gp_Lin.hxx>

#include "AxialPlaces.h"
#include "GroupsKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Whether a pin stands between two rings about its own axis.
bool IsFloorOfGroove(const FormFeature& feature) {
  if (feature.kind != FormKind::Boss || feature.bases.size() != 1 || feature.exits.size() != 1) return false;
  const gp_Lin axis(feature.axis);
  for (const std::vector<TopoDS_Face>& side : {feature.bases, feature.exits})
    for (const TopoDS_Edge& edge : EachEdge(side[0])) {
      const CurveForm form = FormOf(edge);
      if (form.kind != CurveKind::Circle || axis.Distance(form.frame.Location()) > LengthTolerance) return false;
    }
  return true;
}

class HollowRecogniser {
 public:
  HollowRecogniser(const FaceGraph& graph, const std::vector<FormFeature>& known)
      : _Graph(graph), _IsKnown(graph.NbFaces()), _Bulge(graph.NbFaces()), _Touched(graph.NbFaces()) {
    for (const FormFeature& feature : known)
      if (!IsFloorOfGroove(feature))
        for (const TopoDS_Face& face : feature.faces) _IsKnown[graph.FindFace(face)] = true;
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (!_IsKnown[face]) _Bulge[face] = BulgeOf(graph.Face(face));
    for (int link = 0; link < static_cast<int>(graph.Links().size()); ++link) _Kinds.push_back(KindOf(link));
    _FeetEndingAt = CountFeetEndingAtFaces();
  }

  std::vector<FormFeature> Run() {
    const std::vector<std::vector<int>> hollows = PartsOf(EdgeKind::Concave, -1, {});
    std::vector<int> hollowOf(_Graph.NbFaces(), -1);
    for (size_t i = 0; i < hollows.size(); ++i)
      for (int face : hollows[i]) {
        hollowOf[face] = static_cast<int>(i);
        for (const auto [link, other] : _Graph.Around(face))
          if (other >= 0) _Touched[other].insert(i);
      }
    // What only hollows have is no ridge, but the ground between others that stand on it. In a pocket that several ribs
    // divide, these are ridges all the same.
    std::vector<std::vector<int>> ridges;
    std::vector<std::vector<std::vector<int>>> within(hollows.size());
    std::vector<int> hosts;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (IsHost(face)) hosts.push_back(face);
    for (const std::vector<int>& ridge : PartsOf(EdgeKind::Convex, 1, hosts)) {
      const int hollow = hollowOf[ridge[0]];
      if (std::ranges::any_of(ridge, [&](int face) { return hollowOf[face] < 0 && !IsFoot(face); }))
        ridges.push_back(ridge);
      else if (hollow >= 0 && std::ranges::all_of(ridge, [&](int face) { return hollowOf[face] == hollow; }))
        within[hollow].push_back(ridge);
    }
    std::vector<FormFeature> forms;
    AddWithRounds(hollows, 1, FormKind::Pocket, forms);
    for (const std::vector<int>& hollow : hollows) forms.push_back(FormFrom(hollow, FormKind::Pocket));
    for (const std::vector<std::vector<int>>& ribs : within) {
      if (ribs.size() < Several) continue;
      for (const std::vector<int>& part : PartsOf(EdgeKind::Concave, -1, FacesBesideSeveral(ribs)))
        if (hollowOf[part[0]] == hollowOf[ribs[0][0]]) forms.push_back(FormFrom(part, FormKind::Pocket));
      ridges.insert(ridges.end(), ribs.begin(), ribs.end());
    }
    AddWithRounds(ridges, -1, FormKind::Pad, forms);
    for (const std::vector<int>& ridge : ridges) forms.push_back(FormFrom(ridge, FormKind::Pad));
    return forms;
  }

 private:
  // 1 where the material bulges outwards, -1 where it is hollow.
  static int BulgeOf(const TopoDS_Face& face) {
    const SurfacePoint inside = EvaluateFace(face, InnerParameter(face));
    const bool first = std::abs(inside.curvature[0]) > std::abs(inside.curvature[1]);
    const double curvature = inside.curvature[first ? 0 : 1];
    return std::abs(curvature) < 1e-6 ? 0 : curvature < 0 ? 1 : -1;
  }
  EdgeKind KindOf(int link) const {
    const FaceGraph::Link& at = _Graph.Links()[link];
    const bool counts = at.second >= 0 && at.second != at.first && !_IsKnown[at.first] && !_IsKnown[at.second];
    return counts ? KindOfEdge(_Graph, link) : EdgeKind::Mixed;
  }
  static constexpr size_t Several = 3;
  // A face that several hollows open into holds them together, and so does one that pads on the same ground are flush
  // with: their feet end there.
  bool IsHost(int face) const { return _Touched[face].size() >= Several || _FeetEndingAt[face] >= 2 * Several; }
  std::vector<size_t> CountFeetEndingAtFaces() const {
    std::vector<size_t> feet(_Graph.NbFaces());
    for (size_t link = 0; link < _Kinds.size(); ++link) {
      if (_Kinds[link] != EdgeKind::Concave) continue;
      const FaceGraph::Link& foot = _Graph.Links()[link];
      for (const TopoDS_Vertex& corner : EachPart<TopoDS_Vertex>(foot.edge))
        for (const int face : _Graph.FacesAt(corner)) feet[face] += face != foot.first && face != foot.second;
    }
    return feet;
  }
  // The floor or the sides that ribs have in common.
  std::vector<int> FacesBesideSeveral(const std::vector<std::vector<int>>& ribs) const {
    std::vector<std::set<size_t>> beside(_Graph.NbFaces());
    for (size_t i = 0; i < ribs.size(); ++i)
      for (int face : ribs[i])
        for (const auto [link, other] : _Graph.Around(face))
          if (other >= 0) beside[other].insert(i);
    std::vector<int> common;
    for (int face = 0; face < _Graph.NbFaces(); ++face)
      if (beside[face].size() >= Several) common.push_back(face);
    return common;
  }

  // A round hollow whose borders are all sharp, as a hole leaves that is open to the side.
  bool IsScallop(int face) const {
    return _Bulge[face] < 0 &&
           std::ranges::all_of(_Graph.LinksOf(face), [&](int link) { return _Kinds[link] == EdgeKind::Convex; });
  }

  // A round at the foot of a form, which leads to ground that is none of the hollows looked for.
  bool IsFoot(int face) const {
    return _Bulge[face] < 0 && std::ranges::any_of(_Graph.LinksOf(face), [&](int link) {
             const int beside = _Graph.Across(link, face);
             return beside >= 0 && _IsKnown[beside] && KindOfEdge(_Graph, link) == EdgeKind::Smooth;
           });
  }

  // Faces that hang together over edges of one kind, and smoothly where they bend the same way or not at all; but not
  // over those that hold several together.
  std::vector<std::vector<int>> PartsOf(EdgeKind kind, int bulge, const std::vector<int>& hosts) const {
    Groups groups(_Graph.NbFaces());
    std::vector<bool> isHost(_Graph.NbFaces());
    for (int face : hosts) isHost[face] = true;
    for (int face = 0; face < _Graph.NbFaces() && kind == EdgeKind::Concave; ++face)
      if (IsFoot(face)) isHost[face] = true;
    for (size_t link = 0; link < _Kinds.size(); ++link) {
      const auto& [edge, first, second, start, end, crowded] = _Graph.Links()[link];
      if (_Kinds[link] == EdgeKind::Mixed || isHost[first] || isHost[second]) continue;
      const bool isSmooth = _Kinds[link] == EdgeKind::Smooth && _Bulge[first] != -bulge && _Bulge[second] != -bulge;
      if (isSmooth || _Kinds[link] == kind) groups.Join(first, second);
    }
    std::vector<std::vector<int>> parts = groups.Members();
    std::erase_if(parts, [&](const std::vector<int>& part) {
      return part.size() < 2 && !(kind == EdgeKind::Concave && IsScallop(part[0]));
    });
    return parts;
  }

  // Together with the rounds at their feet or mouths, which bend the other way.
  void AddWithRounds(const std::vector<std::vector<int>>& parts, int bulge, FormKind kind,
                     std::vector<FormFeature>& forms) const {
    for (const std::vector<int>& part : parts) {
      std::set<int> whole(part.begin(), part.end());
      for (int face : part)
        for (const auto [link, other] : _Graph.Around(face))
          if (_Kinds[link] == EdgeKind::Smooth && _Bulge[other] == bulge) whole.insert(other);
      if (whole.size() > part.size()) forms.push_back(FormFrom({whole.begin(), whole.end()}, kind));
    }
  }

  FormFeature FormFrom(const std::vector<int>& faces, FormKind kind) const {
    FormFeature form;
    form.kind = kind;
    for (int face : faces) {
      form.faces.push_back(_Graph.Face(face));
      for (const auto [link, other] : _Graph.Around(face))
        if (other >= 0 && IsHost(other)) AddOnce(form.bases, _Graph.Face(other));
    }
    return form;
  }

  const FaceGraph& _Graph;
  std::vector<bool> _IsKnown;
  std::vector<int> _Bulge;
  std::vector<std::set<size_t>> _Touched;  // hollows beside each face
  std::vector<size_t> _FeetEndingAt;       // each face: inner edges that end on its border
  std::vector<EdgeKind> _Kinds;            // of the links; mixed where they join nothing
};

}  // namespace

std::vector<FormFeature> RecogniseHollowsAndRidges(const FaceGraph& graph, const std::vector<FormFeature>& known) {
  return HollowRecogniser(graph, known).Run();
}

bool IsHollow(const TopoDS_Face& face) {
  const gp_Pnt place = InnerPoint(face);
  return FromAxis(FormOf(face).frame.Axis(), place).Dot(OutwardNormal(face, place)) < -LengthTolerance;
}

}  // namespace kernel
