/*
 * Explains free-form faces of a solid that do not lie on the border of another body, as prisms
 * that end at these faces. Steps first locates a point of each free-form face in the other body,
 * and Find joins neighbours that lie on the same side of it. StepAt then picks directions from the
 * simple faces around such a group, and Swept builds the prism along the best one that works. The
 * faces are known by their index in the graph, which has to outlive Steps.
 */
#include "FreeStepsKernel.h"

#include <gp_Lin.hxx>

#include "CompoundKernel.h"
#include "EditEffort.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "RaysKernel.h"
#include "SeenAlongKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t Many = 40;  // steps
constexpr double Beyond = 0.1;    // of the height of a step
// The least cosine between a normal and the direction: faces may stand almost along it, up to
// about 89.7 degrees, but not lean over.
constexpr double LeastRise = 0.005;

// Neighbours that run on into each other, all of which the other body lacks.
struct FreeForm {
  std::vector<int> faces;
  bool adds;  // there is too little of the other body
};

class Steps {
 public:
  Steps(const TopoDS_Shape& other, const TopoDS_Shape& solid, const FaceGraph& graph)
      : _Graph(graph), _Other(RaysThrough(other)), _Solid(RaysThrough(solid)) {
    // One entry for each face, so that a face's index finds its place. Zero stands both for faces
    // that are not free-form and for those the other body already has, and Find passes over both.
    for (int face = 0; face < graph.NbFaces(); ++face)
      _Places.push_back(
          FormOf(graph.Face(face)).kind == SurfaceKind::Free ? LocateInSolid(other, InnerPoint(graph.Face(face))) : 0);
  }

  std::vector<FreeForm> Find() const {
    std::vector<FreeForm> found;
    std::vector<bool> isKnown(_Graph.NbFaces());
    for (int first = 0; first < _Graph.NbFaces(); ++first) {
      if (isKnown[first] || _Places[first] == 0) continue;
      FreeForm form{{first}, _Places[first] > 0};
      isKnown[first] = true;
      // The list grows while it is walked, so neighbours of neighbours are reached too. Marking a
      // face as known when it is added keeps it from entering twice.
      for (std::size_t i = 0; i < form.faces.size(); ++i)
        for (const int next : _Graph.NeighboursOf(form.faces[i])) {
          if (next < 0 || isKnown[next] || _Places[next] != _Places[first]) continue;
          isKnown[next] = true, form.faces.push_back(next);
        }
      found.push_back(std::move(form));
    }
    return found;
  }

  // Along the direction that it is seen best from. Not where it runs on smoothly: the kernel takes minutes to find
  // where the sides of such a step leave the solid.
  std::optional<Extrusion> StepAt(const FreeForm& form) const {
    constexpr double Sharp = 0.1;
    for (const int face : form.faces)
      for (const auto& [link, next] : _Graph.Around(face))
        if (next < 0 ||
            (std::ranges::find(form.faces, next) == form.faces.end() && std::abs(BendAt(_Graph, link)) < Sharp))
          return {};
    std::vector<std::pair<double, gp_Dir>> ways;
    for (const gp_Dir& direction : DirectionsAt(form))
      for (const gp_Dir& out : {direction, direction.Reversed()})
        if (const double rise = RiseOf(form, out); rise > LeastRise) ways.emplace_back(rise, out);
    // The steepest rise comes first, and later ways are tried only when Swept gives nothing for
    // the earlier ones.
    std::ranges::stable_sort(ways, std::greater(), [](const auto& way) { return way.first; });
    for (const auto& [rise, out] : ways)
      if (std::optional<Extrusion> step = OrNone([&, out = out] { return Swept(form, out); })) return step;
    return {};
  }

 private:
  std::vector<gp_Dir> DirectionsAt(const FreeForm& form) const {
    std::vector<gp_Dir> found;
    const auto add = [&](const gp_Dir& direction) {
      // Opposite directions count as the same here, since StepAt tries each one both ways.
      const auto isSame = [&](const gp_Dir& other) { return other.IsParallel(direction, SmoothAngle); };
      if (std::ranges::none_of(found, isSame)) found.push_back(direction);
    };
    for (const int face : form.faces)
      for (const int next : _Graph.NeighboursOf(face))
        if (next >= 0)
          if (const SurfaceForm own = FormOf(_Graph.Face(next)); own.kind != SurfaceKind::Free)
            add(own.frame.Direction());
    return found;
  }
  // The smallest cosine between the outward normals and the direction, over a grid on each face. A
  // single place that leans 60 degrees away brings it down to 0.5, and one that hangs over makes
  // it negative.
  double RiseOf(const FreeForm& form, const gp_Dir& out) const {
    double least = 1;
    for (const int face : form.faces)
      for (const gp_Pnt2d& at : FaceRange(_Graph.Face(face)).Grid({0.01, 0.25, 0.5, 0.75, 0.99}))
        least = std::min(least, OutwardNormal(_Graph.Face(face), at).Dot(out));
    return least;
  }

  std::optional<Extrusion> Swept(const FreeForm& form, const gp_Dir& out) const {
    std::vector<TopoDS_Face> faces;
    std::vector<TopoDS_Edge> border;
    std::vector<gp_Pnt> places;
    for (const int face : form.faces) {
      faces.push_back(_Graph.Face(face));
      places.push_back(InnerPoint(faces.back()));
      for (const gp_Pnt2d& at : FaceRange(faces.back()).Spread(3)) places.push_back(PointAt(faces.back(), at));
      // Edges between two faces of the form are left out: only its outer border may bound the
      // profile.
      for (const auto& [link, next] : _Graph.Around(face))
        if (std::ranges::find(form.faces, next) == form.faces.end()) border.push_back(_Graph.Edge(link));
    }
    const auto [low, high] = ExtentOf(faces, gp::Origin(), out);
    // Towards where the other body ends, or begins: cuts come from outside, what is put on stands in the solid.
    const gp_Dir away = form.adds ? out.Reversed() : out;
    constexpr double Far = 1e4;
    // Heights are measured along away from here on, hence the changed signs when material is
    // added. It starts at the far side of the form itself, in case no ray meets the other body.
    double reach = form.adds ? -low : high;
    for (const gp_Pnt& place : places)
      if (const std::vector<double> ends = _Other->Cross(gp_Lin(place, away), LengthTolerance, Far); !ends.empty())
        reach = std::max(reach, Along(place, away) + ends.front());
    // Goes a tenth further, so that the prism starts clear of the other body's border. For a cut
    // with low 0, high 2 and the other body ending at 3, reach becomes 3.3, and so does the depth
    // below.
    reach += Beyond * (reach - (form.adds ? -high : low));
    // Between the form and the profile the solid must have no border, else the prism would cut
    // into it or fill what is open. The rays start a little off the face, as they would otherwise
    // meet the face they stand on.
    for (const gp_Pnt& place : places)
      if (!_Solid->Cross(gp_Lin(place, away), 10 * LengthTolerance, reach - Along(place, away)).empty()) return {};
    const gp_Dir way = away.Reversed();
    const TopoDS_Face profile = FlatFaceWithin(border, way, -reach);
    if (profile.IsNull()) return {};
    const double depth = (form.adds ? high : -low) + reach;
    Extrusion step = SmallExtrusionOf(Prism{profile, way, depth}, form.adds, _Graph);
    // The prism runs on to the far side of the form, and this sheet of its faces bounds it there.
    step.between[1] = SweptSheet{CompoundOf(faces), gp_Ax1(gp::Origin(), way)};
    for (const TopoDS_Face& face : faces) AddOnce(step.blends, face);
    return step;
  }

  const FaceGraph& _Graph;
  const std::shared_ptr<Rays> _Other, _Solid;
  std::vector<int> _Places;  // of free forms in the other body
};

}  // namespace

std::vector<Extrusion> StepsAtFreeForms(const TopoDS_Shape& other, const TopoDS_Shape& solid, const FaceGraph& graph) {
  const Steps steps(other, solid, graph);
  const std::vector<FreeForm> forms = steps.Find();
  std::vector<Extrusion> found;
  if (forms.size() > Many) return found;
  for (const FreeForm& form : forms)
    if (std::optional<Extrusion> step = steps.StepAt(form)) found.push_back(std::move(*step));
  // Cuts come before what is added, and each kind keeps its order.
  std::ranges::stable_partition(found, std::logical_not(), &Extrusion::adds);
  return found;
}

}  // namespace kernel
